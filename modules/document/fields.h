// The prompts of a document screen as its module sees them: texts, amounts, links and accounts, line by line.
//
//   const field shipped = m.at.shipped;                    a prompt's number, and usable as one
//   m.at.line_amount.put_amount(rounded_product(shipped.quantity(line), price, per), line);
//   if (m.at.customer.is_current()) ...
//
// A field that the screen lacks is 0, and so is all behind it: it reads as empty and takes nothing. Fields of
// the head have the one line 1. No amount passes through a binary fraction.
#pragma once
#include "corekit/corekit.h"
#include "fixed_amount.h"
#include "get/get.h"
#include "pws.h"
#include "screen/screen.h"
#include "slotio/accounts.h"
#include "slotio/items.h"
#include "textops/textops.h"

// Texts of records ------------------------------------------------------------------------------------------

// Documents keep quantities as they are typed: "2", "1.5".
inline amount quantity_of(const char* decimal_text) {
  char text[48];
  return text_to_int64(num_text_scale_up(text_copy_max(text, decimal_text, 39), quantity_decimals, 47));
}
inline std::string quantity_text(amount quantity) {
  char text[32];
  return num_text_trim_zeros(num_text_scale_down(int64_to_text(quantity, text, 31), quantity_decimals, 31));
}

constexpr int longest_account_text = 40;
inline std::string account_text(composite_account account) {
  char text[longest_account_text + 1] = "";
  return account == composite_account{} ? text : dspaccount(&account, text, sizeof text);
}

// Fields ----------------------------------------------------------------------------------------------------

struct field {
  std::uint16_t prompt = 0;
  record_buffer* copy = nullptr;  // of the screen's record; null: the screen itself

  operator int() const { return prompt; }
  field behind(int n) const { return {static_cast<std::uint16_t>(prompt ? prompt + n : 0), copy}; }
  field in(record_buffer* screen_copy) const { return {prompt, screen_copy}; }  // as a filing reads it
  record_handle data() const { return copy ? record_handle(copy) : record_handle(0); }

  // The cursor. After `go` it goes there when the running function has returned.
  bool is_current() const { return prompt && current_pws()->curprompt == prompt; }
  void go(int line = 1) const {
    if (!prompt) return;
    PWS* task = current_pws();
    task->curprompt = prompt;
    task->curline = static_cast<std::int16_t>(line);
    task->raise(flag::jump);
  }

  int lines() const { return prompt ? occ_count(data(), prompt) : 0; }  // up to the last text
  std::string text(int line = 1) const { return prompt ? text_in(data(), prompt, line) : ""; }
  bool empty(int line = 1) const { return !prompt || !text_length(occ_text(data(), prompt, line)); }
  amount number(int line = 1) const {
    return prompt ? number_in(data(), prompt, line) : 0;
  }  // decimals implied
  amount quantity(int line = 1, amount if_empty = 0) const {
    return empty(line) ? if_empty : quantity_of(occ_text(data(), prompt, line));
  }
  std::uint16_t day() const { return prompt ? date_text_to_day(occ_text(data(), prompt, 1)) : 0; }
  mlDMA link(int line = 1) const { return prompt ? occ_value(data(), prompt, line) : 0; }  // its record
  composite_account account(int line = 1) const {
    composite_account a;
    for (int n = 0; n < a.parts; ++n) a[n] = behind(n).link(line);
    return a;
  }

  void put(const std::string& text, int line = 1) const {
    if (prompt) occ_put_text2(data(), prompt, line, text.c_str());
  }
  void put_number(amount n, int line = 1) const { put(std::to_string(n), line); }
  void put_amount(amount n, int line = 1) const { put(n ? std::to_string(n) : "", line); }  // 0 is left empty
  void put_quantity(amount n, int line = 1) const { put(quantity_text(n), line); }
  void put_day(std::uint16_t day) const {
    char text[12] = "";
    put(day ? date_day_to_mmddyyyy(day, text) : text);
  }
  void put_link(mlDMA record, int line = 1) const {
    if (prompt && record != link(line)) occ_put_value(data(), prompt, line, record);
  }
  void put_linked(const std::string& text, mlDMA record, int line = 1) const {
    put(text, line);
    put_link(record, line);
  }
  void put_parts(const composite_account& a, int line = 1) const {  // the text stays
    for (int n = 0; n < a.parts; ++n) behind(n).put_link(a[n], line);
  }
  void put_account(const composite_account& a, int line = 1) const {
    put(account_text(a), line);
    put_parts(a, line);
  }
  void clear(int line = 1) const { put_linked("", 0, line); }
};

// Accounts of many lines, most of which have the same few: each is made into a text once.
struct account_texts {
  void put(field at, const composite_account& a, int line) {
    auto own = std::ranges::find(known, a, &std::pair<composite_account, std::string>::first);
    at.put(own != known.end() ? own->second : known.emplace_back(a, account_text(a)).second, line);
    at.put_parts(a, line);
  }
  std::vector<std::pair<composite_account, std::string>> known;
};

inline field labelled(const char* label) { return {static_cast<std::uint16_t>(find_label(label))}; }

// Another place is the current one for a while, for functions that work on the current field.
struct cursor_scope {
  explicit cursor_scope(int to_prompt, int to_line = 1) {
    task->curprompt = static_cast<std::uint16_t>(to_prompt);
    task->curline = static_cast<std::int16_t>(to_line);
  }
  ~cursor_scope() {
    task->curprompt = prompt;
    task->curline = line;
  }
  cursor_scope(const cursor_scope&) = delete;
  cursor_scope& operator=(const cursor_scope&) = delete;

  PWS* task = current_pws();
  std::uint16_t prompt = task->curprompt;
  std::int16_t line = task->curline;
};

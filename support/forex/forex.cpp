/*
 * Converts amounts between the home currency and that of the document on the screen, and keeps the
 * company's table of rates. A document goes by the rate kept beside its date while day and
 * currency still match, else by the table. Converting the screen walks the prompts that have a
 * twin: on the way out the home amount goes into the twin, on the way back it is taken from there
 * if it still fits. Both ways use the task's selected currency, so amounts must go home before
 * another one is selected.
 */
#include "forex.h"
#include <algorithm>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "exports.h"
#include "fixed_amount.h"
#include "pws.h"
#include "slotio/items.h"
#include "tables/exchange.h"
#include "tables/screen.h"

// Rates

std::vector<exchange_rate> exchange_rates(int database) {
  current_pws()->raise(flag::want_cache);  // there may be a rate for each day
  const record_ptr r(rcone(database, exchange::record));
  std::vector<exchange_rate> all;
  for (int n = 1, count = occ_count(r.get(), exchange::text::code); n <= count; ++n)
    all.push_back({text_in(r.get(), exchange::text::code, n), day_in(r.get(), exchange::text::first_day, n),
                   number_in(r.get(), exchange::text::rate, n)});
  return all;
}

bool put_exchange_rates(int database, const std::vector<exchange_rate>& all) {
  record_ptr r = lock_company_record(database, exchange::record);
  if (!r) return false;
  // Emptied first, since a list shorter than the one before would leave the old tail standing.
  for (int field : {exchange::text::code, exchange::text::first_day, exchange::text::rate})
    occ_put_text(r.get(), field, 0, "");
  int n = 0;
  for (const exchange_rate& e : all) {
    occ_put_text2(r.get(), exchange::text::code, ++n, e.code.c_str());
    put_day_in(r.get(), exchange::text::first_day, n, e.first_day);
    put_number_in(r.get(), exchange::text::rate, n, e.rate);
  }
  return rcwrtd(database, r) != 0;
}

namespace {

// 0: there is none.
amount rate_on(int database, std::uint16_t day, const char* code) {
  if (!day) day = today();
  if (!code) {
    code = current_pws()->fx_code;
    const int date = current_pws()->date_prompt;
    // Only a null code, the document's own currency, can go by the kept rate, and only for the
    // document's own day. Anything else goes to the table.
    if (const amount kept = fx_kept_rate(0, date, code); kept && day_in(0, date) == day) return kept;
  }
  exchange_rate latest{};
  // The latest start not after the day wins: with rates from days 100 and 200, day 150 gets that
  // of 100. Of two entries for the same day, >= lets the later one win.
  for (const exchange_rate& e : exchange_rates(database))
    if (!text_compare_nocase(e.code.c_str(), code) && e.first_day <= day && e.first_day >= latest.first_day)
      latest = e;
  return std::max<amount>(latest.rate, 0);
}

// Without a rate amounts stay as they are.
amount in_home(amount foreign, amount rate) {
  return rate ? rounded_product(foreign, rate, rate_one) : foreign;
}
// Not an exact inverse: at a rate of 1.5, 100 cents become 67, and 67 come back as 101. The twin
// makes up for that.
amount in_foreign(amount home, amount rate) { return rate ? rounded_product(home, rate_one, rate) : home; }

// The screen

bool is_foreign() { return current_pws()->has(flag::foreign_currency); }

bool has_twin(int prompt) {
  return prompt > 0 &&
         !text_compare(occ_text(current_pws()->screen_record, screen::text::label, prompt + 1), "$$");
}

bool is_filled(int prompt, int line) { return text_length(occ_text(0, prompt, line)); }

// Without a date prompt the 0 makes rate_on take today.
std::uint16_t document_day() {
  const int prompt = current_pws()->date_prompt;
  return prompt ? day_in(0, prompt) : 0;
}

void put_twin(int prompt, int line, amount home) {
  put_number_in(0, prompt + 1, line, scaled_product(home, fx::twin_factor, 1));
}

void show_foreign(int prompt, int line, amount rate) {
  // An empty amount stays empty rather than turning into 0, and a leftover twin goes with it.
  if (!is_filled(prompt, line)) {
    if (has_twin(prompt)) occ_put_text2(0, prompt + 1, line, "");
    return;
  }
  const amount home = number_in(0, prompt, line);
  if (has_twin(prompt)) put_twin(prompt, line, home);
  put_number_in(0, prompt, line, in_foreign(home, rate));
}

// The twin counts as long as it belongs to what the user sees. A foreign unit may be worth many at home, so
// that is tried both ways.
void show_home(int prompt, int line, amount rate) {
  const amount shown = number_in(0, prompt, line), converted = in_home(shown, rate);
  const amount kept = rounded_product(number_in(0, prompt + 1, line), 1, fx::twin_factor);
  // At a rate of 100, home 12345 is shown as 123, which converts back to 12300. The first test
  // gets 123 from 12345 again, so 12345 returns. Had the user typed 150, neither test would hold,
  // and 15000 would be put there.
  const bool belongs = in_foreign(kept, rate) == shown || std::abs(kept - converted) <= 1;
  if (is_filled(prompt, line)) put_number_in(0, prompt, line, belongs ? kept : converted);
  occ_put_text2(0, prompt + 1, line, "");
}

void convert_screen(bool those_with_twins, void (*convert)(int prompt, int line, amount rate)) {
  if (!is_foreign()) return;
  const amount rate = rate_on(0, document_day(), nullptr);
  for (int prompt = 1; prompt < current_pws()->maxprompt; ++prompt) {
    if (!has_twin(prompt)) continue;
    // The longer of both lists counts, as a twin may outlast an amount that was emptied. Lines
    // already in the wanted state are passed over.
    for (int line = std::max(occ_count(0, prompt), occ_count(0, prompt + 1)); line > 0; --line)
      if (is_filled(prompt + 1, line) == those_with_twins) convert(prompt, line, rate);
  }
}

int has_rate(int database, std::uint16_t day, const char* code) {
  if (rate_on(database, day, code)) return 1;
  show_alert(alert::refusal, "No exchange rate for this date");
  return 0;
}

// The books are kept in dollars, and no field calls them by a name. Where these have a rate of their own, the
// company's are another country's.
bool is_of_company(const char* code) {
  return !text_compare(code, "USD") && std::ranges::none_of(exchange_rates(0), [&](const exchange_rate& e) {
    return !text_compare_nocase(e.code.c_str(), code);
  });
}

// For a screen's currency prompt: what stands on the screen is shown in the currency that was typed.
int select_typed() {
  PWS* const task = current_pws();
  char code[20];
  text_upper(text_trim(text_copy_max(code, task->edit_text, sizeof code - 1)));
  if (is_of_company(code)) {
    *code = *task->edit_text = 0;
    occ_put_text2(0, task->curprompt, 1, "");
  }
  if (!text_compare(code, task->fx_code)) return 0;
  // Checked before anything is converted, so that a refused currency leaves amounts and selection
  // as they were.
  if (*code && !has_rate(0, document_day(), code)) {
    task->raise(flag::jump);
    return 0;
  }
  // Needs the old currency and its rate, so it comes before fx_select. The new one is applied by
  // fx_to_document below, which does nothing if the prompt was emptied.
  fx_to_home();
  fx_select(code);
  if (!*code) fx_keep_rate(0);  // the table's may have been put right since the document was filed
  fx_to_document();
  return 0;
}

}

int fx_convert(int database, std::uint16_t day, const char* code, std::int64_t* value, int direction) {
  const amount rate = rate_on(database, day, code);
  *value = direction == fx::to_home ? in_home(*value, rate) : in_foreign(*value, rate);
  return rate != 0;
}

// "CAD" as a number
static mlDMA number_of(const char* code) {
  mlDMA number = 0;
  // CAD gives 0x434144. Without the cast a char above 127 could be negative and overwrite the
  // letters before it.
  for (; *code; ++code) number = number << 8 | static_cast<unsigned char>(*code);
  return number;
}

// It lies beside the document's date, with the day and the currency that it is for.
void fx_keep_rate(std::int64_t rate) {
  const int date = current_pws()->date_prompt;
  if (!date || (!rate && !occ_value(0, date, 1))) return;
  occ_put_value(0, date, 1, rate);
  occ_put_value(0, date, 2, rate ? document_day() : 0);
  occ_put_value(0, date, 3, rate ? number_of(current_pws()->fx_code) : 0);
}

std::int64_t fx_kept_rate(record_handle screen, int date_prompt, const char* code) {
  const mlDMA rate = date_prompt ? occ_value(screen, date_prompt, 1) : 0;
  // A changed date or currency makes the kept rate void without its being erased.
  const bool holds = rate && occ_value(screen, date_prompt, 2) == day_in(screen, date_prompt) &&
                     occ_value(screen, date_prompt, 3) == number_of(code);
  return holds ? rate : 0;
}

int fx_select(const char* code) {
  PWS* const task = current_pws();
  const bool foreign = text_length(code);
  // With the highest day there is, the newest rate of the currency decides, not that of the
  // document's date.
  if (foreign && !has_rate(0, UINT16_MAX, code)) return 0;
  text_upper(text_copy_max(task->fx_code, code, sizeof task->fx_code - 1));
  task->set(flag::foreign_currency, foreign);
  return 1;
}

void fx_prompt_store(int database, std::uint16_t day, int prompt, int line) {
  if (!is_foreign() || !has_twin(prompt)) return;
  line = std::max(line, 1);
  if (!is_filled(prompt, line)) return occ_put_text2(0, prompt + 1, line, "");
  put_twin(prompt, line, in_home(number_in(0, prompt, line), rate_on(database, day, nullptr)));
}

void fx_prompt_show(int database, std::uint16_t day, int prompt, int line) {
  if (is_foreign() && prompt > 0) show_foreign(prompt, std::max(line, 1), rate_on(database, day, nullptr));
}

int fx_file_check(int database) { return !is_foreign() || has_rate(database, document_day(), nullptr); }
void fx_to_home() { convert_screen(true, show_home); }
void fx_to_document() { convert_screen(false, show_foreign); }

extern "C" const module_table* forex_exports() {
  // Static, because the caller gets a pointer to the table, and the table holds one to exports.
  static constexpr module_export exports[] = {{1, "fx_select", select_typed}};
  static constexpr module_table table{"forex", exports, std::size(exports)};
  return &table;
}

// What the fields of a variety do by themselves.
#include "alerts/alerts.h"
#include "grstk.h"
#include "key_codes.h"
#include "rightskit/rightskit.h"
#include "seedstock/picking.h"
#include "tables/gl.h"
#include "tables/variety.h"

static void take_lists(card& from, std::initializer_list<const char*> labels) {
  for (const char* label : labels) put_lines(0, find_label(label), from[label]);
}

// Of the variety that was typed or chosen, but not its accounts, its lots, nor what it costs.
int CopyDiscounts() {
  const field from{current_pws()->curprompt};
  seed_choice chosen;
  const mlDMA found = pick_seed_item({}, chosen);
  from.put("");
  if (!found) return 0;
  card other = read_card(current_database(), *current_cards().kind, found);
  if (ask_yes_no(message::plain, "Copy discount structure") == 1)
    take_lists(other, {"DISCOUNT", "DISCRATE", "DISCSUM", "DISCACCT"});
  if (ask_yes_no(message::plain, "Copy price array") == 1)
    take_lists(other, {"PRICE", "CLASS", "FROMQTY", "PRICEPKG", "PRICEPLS", "PRICEOFF", "PRICEHAD"});
  return 0;
}

// The company's settings "0" to "9" are units that are typed often.
int GetUoM() {
  PWS* task = current_pws();
  const std::string typed = task->edit_text;
  char unit[40] = "";
  if (typed.size() != 1 || !std::isdigit(static_cast<unsigned char>(typed[0]))) return 0;
  if (get_setting(nullptr, -1, typed.c_str(), unit, sizeof unit - 1))
    occ_put_text2(0, task->curprompt, task->curline, unit);
  return 0;
}

amount price_below(amount first, amount percent) {
  constexpr amount whole = 10000;
  return first - rounded_product(first, percent, whole);
}

// Prices that were so much below the first one still are when that changes.
static void follow_first_price(const field& price, const field& below) {
  const amount before = text_to_int64(current_pws()->before_text), now = price.number();
  for (int line = below.lines(); line > 1; --line)
    if (!below.empty(line) && price.number(line) == price_below(before, below.number(line)))
      price.put_number(price_below(now, below.number(line)), line);
}

// They were for the first price, which goes. The prices stay.
static void forget_percentages(const field& below, const field& before) {
  for (int line = below.lines(); line; --line)
    for (const field& column : {below, before}) column.put("", line);
}

// A price line can be so much below the first one. Its own price comes back when the percentage is deleted.
int price_pc() {
  const PWS* task = current_pws();
  const field price = labelled("PRICE"), below = labelled("PRICEOFF"), before = labelled("PRICEHAD");
  const int line = std::max<int>(task->curline, 1);
  if (task->reqevent == field_event::delete_line) {
    const bool first_goes = line == 1 && !price.empty() && price.number() != price.number(2);
    if (first_goes) forget_percentages(below, before);
    return 0;
  }
  if (price.is_current()) {
    if (line == 1) follow_first_price(price, below);
    return 0;
  }
  if (line == 1) {
    if (below.empty()) return 0;
    show_alert(alert::plain, "Can't use a percentage on the first line");
    below.put("");
    return 0;
  }
  const amount percent = text_to_int64(task->before_text);
  const bool is_own = !percent || price.number(line) != price_below(price.number(), percent);
  if (below.empty(line)) {
    if (!is_own && !before.empty(line)) price.put(before.text(line), line);
    before.put("", line);
    return 0;
  }
  if (is_own) before.put(price.text(line), line);
  price.put_number(price_below(price.number(), below.number(line)), line);
  return 0;
}

// Classes and accounts --------------------------------------------------------------------------------------

bool user_goes_on() {
  const PWS* task = current_pws();
  return task->reqevent != field_event::esc && task->reqevent != field_event::special_key;
}

static bool keeps_no_stock() { return list_shares_item(labelled("CLASSES").text().c_str(), "NDP"); }

static bool is_stock_account(const field& f) {
  composite_account named{};
  defaccount(f.text().c_str(), &named);
  const record_ptr account(rcred(0, named.account));
  return fixed_int(account.get(), gl::fixed::flags) & gl::flags::inventory;
}

int account() {
  const PWS* task = current_pws();
  const field typed{task->curprompt};
  cards::look_up_link();
  if (task->has(flag::jump) || !user_goes_on() || !keeps_no_stock() || !is_stock_account(typed)) return 0;
  show_alert(alert::plain, "Non-depleting items must not post to inventory GL");
  typed.go();
  return 0;
}

// The field with an account that goods without stock mustn't have. Null: there is none.
static const char* wrong_account() {
  if (!keeps_no_stock()) return nullptr;
  for (const char* label : {"STOCKACCT", "COSTACCT", "SALES"})
    if (is_stock_account(labelled(label))) return label;
  return nullptr;
}

int status() {
  const char* const label = user_goes_on() ? wrong_account() : nullptr;
  if (label) refuse_card({.why = stock_account_without_stock, .label = label});
  return 0;
}

// The account itself may have become one for stock since the variety was filed.
void tell_wrong_account() {
  if (wrong_account())
    show_alert(alert::plain,
               "This item is non-depleting but posts to inventory GL - select different account(s)");
}

// Customers may only buy so much of it, which its class tells.
int AllocationYear() {
  const field classes = labelled("CLASSES");
  char codes[200];
  text_copy_max(codes, classes.text().c_str(), sizeof codes - 1);
  if (labelled("ALLOWED").empty() || !num_text_to_double(labelled("ALLOWED").text().c_str())) return 0;
  list_add_item(codes, sizeof codes - 1, "ALC");
  classes.put(codes);
  return 0;
}

// A name with a star is looked for, unless it's meant for "Find by".
int desc() {
  const std::string typed = current_pws()->edit_text;
  const bool files = current_pws()->input.exit_key == key::f10;
  if (typed.find('*') == typed.npos || (!user_goes_on() && !files)) return 0;
  const card_block& m = current_cards();
  occ_put_text2(0, current_pws()->curprompt, 1, text_in(m.shown, current_pws()->curprompt).c_str());
  const mlDMA found = pick_by_name(typed);
  if (found && found != m.address && may_abandon_card()) show_card(found);
  return 0;
}

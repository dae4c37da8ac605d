#include "till.h"

#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "get/boxes.h"
#include "key_codes.h"
#include "keyin/keyin_block.h"
#include "screen/screen.h"
#include "tables/name.h"

namespace {

constexpr char paid_already[] = "This has been paid already. Void or adjust the card payment.";

constexpr struct {
  const char *type, *terms, *name;
  bool by_card;
} pay_types[] = {{pay_type::cash, "CASH", "Cash", false},
                 {pay_type::check, "CHECK", "Check", false},
                 {pay_type::card, "CC", "Card", true},
                 {pay_type::debit_card, "DC", "Debit card", true},
                 {pay_type::gift_card, "GC", "Gift card", true}};

bool is_card(const std::string& type) {
  return std::any_of(std::begin(pay_types), std::end(pay_types),
                     [&](auto& t) { return t.by_card && type == t.type; });
}

void remove_open_rows(const till_fields& at) {
  for (int row = tender_rows(at); row > settled_rows(at); --row) remove_tender_row(at, row);
}

// What the rows lack of the total goes into the last one, or behind it when that is the one just typed.
void cover_total(const till_fields& at, amount total, int typed_row) {
  const amount lacking = total - at.on_account.number() - tendered(at);
  if (total >= 0 ? lacking <= 0 : lacking >= 0) return;
  const int last = tender_rows(at);
  if (last > std::max(typed_row, settled_rows(at)))
    at.tendered.put_number(at.tendered.number(last) + lacking, last);
  else
    put_tender_row(at, last + 1, lacking, pay_type::cash);
}

// Takes an amount off the open rows, the last one first, down to a row that stays.
void take_off_rows(const till_fields& at, amount off, int kept_row) {
  for (int row = tender_rows(at); row > std::max(kept_row, settled_rows(at)) && off > 0; --row) {
    const amount held = at.tendered.number(row);
    if (held > off)
      at.tendered.put_number(held - off, row);
    else
      remove_tender_row(at, row);
    off -= held;
  }
}

// What is paid out needs no minus sign, and is never more than is owed.
void turn_into_refund(const till_fields& at, amount total, int row) {
  const amount owed = std::min<amount>(total - tendered_in(at, 1, row - 1), 0);
  at.tendered.put_amount(std::max(-std::abs(at.tendered.number(row)), owed), row);
  while (tender_rows(at) > row) remove_tender_row(at, tender_rows(at));
}

}

// Rows ------------------------------------------------------------------------------------------------------

void start_till(field paid_by) {
  current_pws()->raise(flag::search_on_keys);  // F4 and F6 don't browse here: what was typed counts
  for (const auto& t : pay_types)
    droplist_add(&t == pay_types ? drop_list::first : drop_list::entry,
                 (std::string(t.type) + "; - {" + t.name + "}").c_str(), paid_by);
}

std::string terms_of_payment(const std::string& type) {
  for (const auto& t : pay_types)
    if (type == t.type) return t.terms;
  return type.empty() ? "CASH" : type;
}

int tender_rows(const till_fields& at) {
  int row = std::max(at.tendered.lines(), at.payment_result.lines());
  while (row && at.tendered.empty(row) && at.payment_result.empty(row)) --row;
  return row;
}

bool is_approved(const till_fields& at, int row) {
  return !text_compare_nocase(at.payment_result.text(row).c_str(), "ACCEPT");
}

amount charged_by_terminal(const till_fields& at) {
  amount charged = 0;
  for (int row = settled_rows(at); row > 0; --row)
    if (is_approved(at, row)) charged += at.tendered.number(row);
  return charged;
}

int settled_rows(const till_fields& at) {
  int row = tender_rows(at);
  while (row && !is_approved(at, row)) --row;
  return row;
}

amount tendered_in(const till_fields& at, int first_row, int last_row) {
  amount sum = 0;
  for (int row = first_row; row <= last_row; ++row) sum += at.tendered.number(row);
  return sum;
}

amount tendered(const till_fields& at) { return tendered_in(at, 1, tender_rows(at)); }

bool is_paid_by_card(const till_fields& at, int row) { return is_card(at.paid_by.text(row)); }

amount paid_by_cards(const till_fields& at) {
  amount sum = 0;
  for (int row = tender_rows(at); row > 0; --row)
    if (is_paid_by_card(at, row)) sum += at.tendered.number(row);
  return sum;
}

amount post_card_share(journal_entry& e, const till_fields& own, record_buffer* screen, amount cash,
                       const composite_account& drawer, const composite_account& cards) {
  till_fields rows{};
  for (const auto column : {&till_fields::tendered, &till_fields::paid_by, &till_fields::payment_result})
    rows.*column = (own.*column).in(screen);
  const amount share = paid_by_cards(rows);
  if (!share || share == cash || !cards.account || drawer.account == cards.account) return 0;
  e.add(e.completed(cards), share);
  e.add(drawer, -share);
  return share;
}

void put_tender_row(const till_fields& at, int row, amount paid, const std::string& type,
                    const std::string& result, const std::string& reference) {
  at.tendered.put_number(paid, row);
  at.paid_by.put(type, row);
  at.payment_result.put(result, row);
  at.payment_reference.put(reference, row);
}

void remove_tender_row(const till_fields& at, int row) {
  for (const field f : {at.tendered, at.paid_by, at.payment_result, at.payment_reference})
    if (f) occ_delete(0, f, row);
}

// What is typed ---------------------------------------------------------------------------------------------

// A scanner without a lead character types wherever the cursor is.
bool refuses_scan(field money, int row, amount total) {
  constexpr amount most_change = 9'999'99;
  if (std::abs(money.number(row)) - std::abs(total) <= most_change) return false;
  money.put(current_pws()->before_text, row);
  show_alert(alert::refusal, "This is too much money. If it was an item, scan it again.");
  return true;
}

// What was typed in a row; the others follow, so that the total stays covered. `paid_before`, by receipts and
// credits, stays on the customer's account: who hands over more than the rest gets change.
static void tender_typed(const till_fields& at, amount total, int row, const may_charge& allowed,
                         amount paid_before) {
  if (total < 0) turn_into_refund(at, total, row);
  if (!at.tendered.number(row)) remove_tender_row(at, row--);
  for (int n = tender_rows(at); n > settled_rows(at); --n) {  // rows that the cursor has skipped
    if (!at.tendered.empty(n)) continue;
    remove_tender_row(at, n);
    if (n <= row) --row;
  }
  if (row && at.paid_by.empty(row)) at.paid_by.put(pay_type::cash, row);
  take_off_rows(at, tendered(at) + paid_before - total, row);
  const amount rest = total - tendered(at);
  // Nothing tendered means the account; so does the rest of a sale that is partly on it already.
  const bool charged =
      !tender_rows(at) ? total && allowed() : at.on_account.number() && (total > 0) == (rest > 0);
  const amount owed = charged ? rest : 0;
  at.on_account.put_amount(paid_before ? std::max(owed, paid_before) : owed);
  cover_total(at, total, row);
}

// Cashiers also type what they read: "CHECK", "CC".
static void number_type(field paid_by, int row) {
  const std::string typed = paid_by.text(row);
  for (const auto& t : pay_types)
    for (const char* word : {t.terms, t.name})
      if (!text_compare_nocase(typed.c_str(), word)) paid_by.put(t.type, row);
}

static bool is_listed(const std::string& type) {
  return type.empty() || std::ranges::any_of(pay_types, [&](auto& t) { return type == t.type; });
}

// What isn't on the list may be terms. A number alone is a type that was mistyped.
static bool reads_as_terms(const std::string& typed, terms_block& terms) {
  return typed.find_first_not_of("0123456789") != typed.npos &&
         terms_text(terms_mode::read, typed.c_str(), &terms, nullptr, 0) && !*terms.words;
}

static bool gives_credit(const terms_block& terms) {
  return terms.net_days && !(terms.flags & terms_flag::paid_at_once);
}

static void refuse_type(const till_fields& at, const std::string& typed, int row) {
  at.paid_by.put(current_pws()->before_text, row);
  at.paid_by.go(row);
  show_alert(alert::plain, ("There is no way to pay \"" + with_backslashes(typed) + "\"").c_str());
}

// "NET 30" is no way to pay: it means the customer's account.
static void charge_instead(const till_fields& at, amount total, int row, const may_charge& allowed) {
  at.paid_by.put(pay_type::cash, row);
  if (!allowed()) return;
  remove_tender_row(at, row);
  at.on_account.put_amount(total - tendered(at));
  at.on_account.go();
}

static void type_chosen(const till_fields& at, amount total, int row, const may_charge& allowed,
                        amount paid_before) {
  number_type(at.paid_by, row);
  const std::string type = at.paid_by.text(row);
  terms_block terms{};
  if (!is_listed(type) && !reads_as_terms(type, terms)) return refuse_type(at, type, row);
  at.payment_result.put("", row);
  if (gives_credit(terms)) return charge_instead(at, total, row, allowed);
  if (at.paid_by.empty(row) && !at.tendered.empty(row)) at.paid_by.put(pay_type::cash, row);
  if (!at.tendered.empty(row)) return;
  at.tendered.put_amount(at.on_account.number() - paid_before, row);
  tender_typed(at, total, row, allowed, paid_before);
}

// The buttons: how the open amount is paid.
void choose_payment(const till_fields& at, amount total, const std::string& how, const may_charge& allowed,
                    amount paid_before, bool keeps_rows) {
  if (how == "ACCOUNT" && !allowed()) return;
  if (how == "ACCOUNT") {
    const bool is_charged = at.on_account.number() != paid_before;  // what the customer pays now stays then
    if (!is_charged && tender_rows(at) > settled_rows(at)) remove_tender_row(at, tender_rows(at));
    at.on_account.put_amount(total - tendered(at));
    return at.on_account.go();
  }
  at.on_account.put_amount(paid_before);
  cover_total(at, total, keeps_rows ? tender_rows(at) : 0);
  const int last = tender_rows(at);
  if (last > settled_rows(at))
    put_tender_row(at, last, at.tendered.number(last), how == "CHECK" ? pay_type::check : pay_type::cash);
  at.tendered.go(std::max(last, 1));
}

void charge_to_account(const till_fields& at, amount total, const may_charge& allowed) {
  const amount open = total - tendered_in(at, 1, settled_rows(at));
  amount charged = std::clamp(at.on_account.number(), std::min<amount>(open, 0), std::max<amount>(open, 0));
  if (charged && !allowed()) charged = 0;
  at.on_account.put_amount(charged);
  if (open < 0)
    remove_open_rows(at);
  else if (charged)
    take_off_rows(at, tendered(at) + charged - total, 0);
  cover_total(at, total, 0);
}

// Another total ---------------------------------------------------------------------------------------------

using rest_goes = agreed_tender::rest_goes;

static void note_rows(agreed_tender& agreed, const till_fields& at, amount total) {
  agreed.total = total;
  agreed.on_account = at.on_account.number();
  agreed.rows = std::min(tender_rows(at), agreed_tender::most_rows);
  for (int row = 1; row <= agreed.rows; ++row) {
    agreed.row[row - 1].paid = at.tendered.number(row);
    const std::string type = at.paid_by.text(row);
    text_copy_max(agreed.row[row - 1].type, type.empty() ? pay_type::cash : type.c_str(),
                  sizeof agreed.row->type - 1);
  }
}

void note_tender(agreed_tender& agreed, const till_fields& at, amount total, bool owes_rest) {
  note_rows(agreed, at, total);
  agreed.rest = owes_rest ? rest_goes::on_account : rest_goes::into_drawer;
  agreed.is_typed = false;
}

void note_tender(agreed_tender& agreed, const till_fields& at, const sale_to_pay& sale) {
  note_tender(agreed, at, sale.total, at.on_account.number() != sale.paid_before);
  agreed.is_typed = true;
}

void charge_all(agreed_tender& agreed) {
  agreed.rest = rest_goes::on_account;
  agreed.on_account = agreed.total;
  agreed.rows = 0;
}

bool charges_rest(const agreed_tender& agreed, const sale_to_pay& sale) {
  const bool is_usual = sale.usually_owes && sale.total > 0;
  return sale.may_owe &&
         (agreed.rest == rest_goes::on_account || (agreed.rest == rest_goes::as_usual && is_usual));
}

// The goods have changed since a part was put down and the rest charged: F12 says that once more, and takes
// nothing of it back.
static bool deposit_stays(const agreed_tender& agreed, const sale_to_pay& sale) {
  return agreed.rows && sale.total != agreed.total && charges_rest(agreed, sale);
}

// One row for all that no card has paid.
static void put_one_row(const till_fields& at, const char* type, amount paid) {
  remove_open_rows(at);
  const int first = tender_rows(at) + 1;
  if (const amount open = paid - tendered(at))
    put_tender_row(at, first, open, first == 1 ? type : pay_type::cash);
}

// What becomes of the rows when they are to pay more or less than was agreed
enum class difference { begins_anew, is_change, in_last_rows, in_own_row };

// Change that was given for the former total counts as well, and is off the rows once more is owed.
static void put_rows(const till_fields& at, const agreed_tender& agreed, amount paid, difference goes) {
  remove_open_rows(at);
  for (int row = tender_rows(at) + 1; row <= agreed.rows; ++row)
    put_tender_row(at, row, agreed.row[row - 1].paid, agreed.row[row - 1].type);
  const amount former = agreed.total - agreed.on_account;
  const bool owes_more = at.on_account.number() > agreed.on_account;
  if (paid == former && owes_more) take_off_rows(at, tendered(at) - paid, 0);
  if (paid == former || (goes == difference::is_change && paid < former && !paid_by_cards(at))) return;
  const bool needs_row = goes == difference::in_own_row && paid > former && agreed.rows < agreed.most_rows;
  take_off_rows(at, tendered(at) - (needs_row ? former : paid), 0);
  const amount lacking = paid - tendered(at);
  const int last = tender_rows(at);
  const std::string type = last > settled_rows(at) ? at.paid_by.text(last) : pay_type::cash;
  if (lacking > 0 && last > settled_rows(at) && !needs_row)
    at.tendered.put_number(at.tendered.number(last) + lacking, last);
  else if (lacking)
    put_tender_row(at, last + 1, lacking, is_listed(type) ? type : pay_type::cash);
}

static void put_paid(const till_fields& at, const agreed_tender& agreed, amount paid, difference goes) {
  const amount former = agreed.total - agreed.on_account;
  if (agreed.rows && (paid == former || (goes != difference::begins_anew && paid > 0 && former > 0)))
    put_rows(at, agreed, paid, goes);
  else
    put_one_row(at, agreed.rows ? agreed.row[0].type : pay_type::cash, paid);
}

// The rule: a sale is paid as it was agreed last, whatever has stood there in between. What was handed over
// stays, and what the goods cost more or less goes where the rest does: to the customer's account, or into
// the rows. Who has handed over more than they cost gets it back. What is paid now, beside what was paid
// before, has a row of its own, since it may come in another way. For a new sale without an account nothing
// has changed hands yet: its rows are made anew.
void pay_as_agreed(const agreed_tender& agreed, const till_fields& at, const sale_to_pay& sale) {
  const bool charges = charges_rest(agreed, sale);
  const amount owed = sale.total - (agreed.total - agreed.on_account),
               charged = !charges                     ? sale.paid_before
                         : sale.total == agreed.total ? owed  // also what he has paid too much
                         : sale.total < 0             ? std::min<amount>(owed, 0)
                                                      : std::max(owed, sale.paid_before);
  at.on_account.put_amount(charged);
  put_paid(at, agreed, sale.total - charged,
           !sale.is_stored   ? (charges ? difference::is_change : difference::begins_anew)
           : agreed.is_typed ? difference::in_last_rows
                             : difference::in_own_row);
}

static const char* type_by_terms(const terms_block& terms) {
  return terms.flags & terms_flag::credit_card  ? pay_type::card
         : terms.flags & terms_flag::debit_card ? pay_type::debit_card
         : terms.flags & terms_flag::gift_card  ? pay_type::gift_card
                                                : pay_type::cash;
}

// Whoever corrects CASH to CC says that it was paid by card. What was given back before stays a row of its
// own.
bool pay_in_office(const agreed_tender& agreed, const till_fields& at, amount cash, amount before,
                   const terms_block& terms) {
  if (cash != before && at.on_account.number() > 0 && cash < tendered_in(at, 1, settled_rows(at)))
    return refuse_filing(paid_already, at.cash);
  const char* const type = type_by_terms(terms);
  const auto is_of_kind = [&](const std::string& paid_by) {
    return type == pay_type::cash ? !is_card(paid_by) : paid_by == type;
  };
  const bool is_same = !(terms.flags & terms_flag::paid_at_once) ||
                       (agreed.rows && is_of_kind(agreed.row[agreed.rows - 1].type));
  const bool was_given_back = agreed.rows && agreed.row[agreed.rows - 1].paid < 0;
  if (is_same)
    put_paid(at, agreed, cash, was_given_back ? difference::in_own_row : difference::in_last_rows);
  else
    put_one_row(at, type, cash);
  return true;
}

void put_missing_row(const till_fields& at, const terms_block& terms) {
  if (!tender_rows(at)) put_one_row(at, type_by_terms(terms), at.cash.number());
}

// A credit that stood on the account may have been paid out. Of a cash sale that is on account after all,
// nothing was handed over, also where the customer's own tax has changed its total.
amount changes_hands(const sale_money& before, const sale_money& now) {
  const int sign = now.cash + now.on_account < 0 ? -1 : 1;
  const auto owed = [&](const sale_money& m) { return std::max<amount>(sign * m.on_account, 0); };
  if (!now.cash && owed(now) && !owed(before)) return 0;
  const amount more = sign * (now.cash - before.cash);
  return sign * (more + std::clamp<amount>(owed(now) - owed(before), 0, std::max<amount>(-more, 0)));
}

bool makes_row(int event) {
  return event == field_event::insert_line || event == field_event::copy_line ||
         event == field_event::copy_text || event == field_event::join_lines;
}

// The row was paid already: what was typed is taken back.
static void keep_row(const till_fields& at, int row) {
  PWS* const task = current_pws();
  if (task->has(flag::changed))
    (at.tendered.is_current() ? at.tendered : at.paid_by).put(task->before_text, row);
  task->reqevent = 0;
  show_alert(alert::plain, paid_already);
}

amount added_by_key(const till_fields& at) {
  const PWS* task = current_pws();
  if (task->reqevent != field_event::exit_char) return 0;
  const auto key = task->input.exit_key;
  return key == '+' ? at.change.number() : key == '-' ? -at.change.number() : 0;
}

bool may_pay_out(const std::string& what, amount more) {
  const std::string question = "The " + what + " is worth " + money_text(more) + " more than the sale.\xFE" +
                               "The drawer pays that out - file anyway";
  return more <= 0 || ask_yes_no(message::caution, question.c_str());
}

bool may_overpay(const till_fields& at, amount stored_cash) {
  const amount more = -at.on_account.number(), cash = at.cash.number();
  if (more <= 0 || cash <= 0 || cash == stored_cash) return true;
  const std::string question = "The cash amount is " + money_text(more) + " more than the total.\xFE" +
                               "Leave that on the customer's account";
  return ask_yes_no(message::caution, question.c_str()) || refuse_filing(nullptr, at.cash);
}

// Change comes out of what was paid in cash or by check.
bool cards_give_no_change(const till_fields& at, amount total) {
  amount change = tendered(at) + at.on_account.number() - total, by_cards = 0;
  int last = 0;
  for (int row = 1; row <= tender_rows(at); ++row) {
    if (!is_card(at.paid_by.text(row))) {
      change -= at.tendered.number(row);
    } else if (!is_approved(at, row)) {
      by_cards += at.tendered.number(row);
      last = row;
    }
  }
  const char* const what = at.paid_by.text(last) == pay_type::gift_card ? "gift card" : "card";
  return total <= 0 || may_pay_out(what, std::min(change, by_cards)) ||
         refuse_filing(nullptr, at.tendered, last);
}

static bool leaves_to_finish() {
  const PWS* task = current_pws();
  return task->reqevent == field_event::special_key
             ? task->input.exit_key == key::f10
             : task->keyin_block->by_mouse && task->lasthot == labelled("FINISH");
}

// Too little was typed, and left by what finishes the sale: the cashier sees first which row has the rest.
static bool shows_rest(const till_fields& at, int row) {
  const int last = tender_rows(at);
  if (row >= last || !leaves_to_finish()) return false;
  tell_cashier(at, money_text(at.tendered.number(last)) + " is still to be paid");
  at.tendered.go(last);
  return true;
}

tender_entry take_tender(const till_fields& at, const agreed_tender& agreed, const sale_to_pay& sale,
                         const may_charge& allowed, bool keeps_rows, amount added,
                         const std::function<void()>& behind_row) {
  PWS* const task = current_pws();
  const std::string button = task->request_text;
  const int row = task->curline;
  const bool removes = task->reqevent == field_event::delete_line;
  if (button.empty() && row <= settled_rows(at)) {
    keep_row(at, row);
    return tender_entry::refused;
  }
  if (button == "ACCOUNT" && deposit_stays(agreed, sale)) {
    at.on_account.go();
    return tender_entry::refused;
  }
  if (!button.empty()) {
    choose_payment(at, sale.total, button, allowed, sale.paid_before, keeps_rows);
    return tender_entry::taken;
  }
  if (at.paid_by.is_current() && !removes) {
    type_chosen(at, sale.total, row, allowed, sale.paid_before);
    behind_row();
    return tender_entry::taken;
  }
  if (removes) task->reqevent = 0;  // the row goes here, before the others take up what it held
  at.tendered.put_amount(removes ? 0 : at.tendered.number(row) + added, row);
  if (refuses_scan(at.tendered, row, sale.total)) return tender_entry::scanned;
  tender_typed(at, sale.total, row, allowed, sale.paid_before);
  behind_row();
  return shows_rest(at, row) ? tender_entry::too_little : tender_entry::taken;
}

void show_paid_account(const till_fields& at, const composite_account& drawer,
                       const composite_account& cards) {
  const composite_account now = at.cash_account.account();
  const amount by_cards = paid_by_cards(at);
  const bool only_cards = by_cards && by_cards == at.cash.number() && cards.account;
  if (!now.account || now == drawer || now == cards) at.cash_account.put_account(only_cards ? cards : drawer);
}

// Cash that is typed later doesn't lie where the card's money would have come.
void put_account_by_terms(const till_fields& at, const terms_block& terms, const composite_account& drawer,
                          const composite_account& cards) {
  const bool is_owed = !(terms.flags & terms_flag::paid_at_once);
  if (!is_owed)
    at.cash_account.put_account(paid_account(terms, drawer, cards));
  else if (!at.cash.number() && at.cash_account.account() == cards)
    at.cash_account.put_account(drawer);
}

bool may_owe_cash(const document_block& m, const till_fields& at, bool was_cash_sale) {
  const bool is_proposed = was_cash_sale && !m.stored_loaded;
  return at.cash.number() && (is_proposed || ask_yes_no2(message::caution,
                                                         "Invoice shows a {Cash Amount}. Zero\xFE"
                                                         "this out and move it to {A/R}"));
}

int clear_sale(document_block& m, const till_fields& at) {
  if (m.changed && last_line(m) &&
      !ask_yes_no(message::caution | message::loses_work, "Abandon your changes")) {
    current_pws()->raise(flag::jump);
    return 0;
  }
  tell_cashier(at, "");
  clear_document(m);
  return 0;
}

bool is_sent_back() {
  const PWS* task = current_pws();
  const bool key_or_button =
      task->reqevent == field_event::special_key || task->reqevent == field_event::release;
  return key_or_button && task->has(flag::jump);
}

// The customer ----------------------------------------------------------------------------------------------

constexpr int terms_line = 6, rate_line = 7;

void name_in_box(const till_fields& at, const record_buffer* r) {
  const auto part = [&](int field, int line = 1) { return text_in(r, field, line); };
  std::vector<std::string> lines = {part(name::text::name)};
  for (const int n : {1, 2})
    if (const std::string street = part(name::text::address, n); !street.empty()) lines.push_back(street);
  const std::string city = part(name::text::city);
  lines.push_back(city.empty() ? "" : city + ", " + part(name::text::state) + " " + get::postal_code_of(r));
  lines.push_back(get::phone_text(part(name::text::phones)));
  lines.resize(terms_line - 1);
  for (int line = 1; line < terms_line; ++line) at.name_box.put(lines[line - 1], line);
}

void terms_in_box(const till_fields& at, const std::string& terms, amount tax_rate) {
  at.name_box.put("Terms: " + terms, terms_line);
  at.name_box.put(get::pictured("Sales tax rate: ##^####", tax_rate), rate_line);
}

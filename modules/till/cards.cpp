// Card payments. The rule: a card is charged only for an invoice that can be filed, it is filed at once, and
// a charge whose invoice then fails after all is taken back. Until one or the other has happened, the company
// holds a note of it (cardpay/open_payments.h).
#include <string.h>
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "cardpay/open_payments.h"
#include "key_codes.h"
#include "modules/selling/credits.h"
#include "printers/printers.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/nv.h"
#include "till.h"

namespace {

// Of both tables of invoices
constexpr std::int64_t voided = 1, paid_up = 2;
constexpr const char* not_paid = "!!! INVOICE NOT PAID !!!";
constexpr const char* not_by_card = "This invoice wasn't paid by credit card";
constexpr const char* not_above_zero = "Invoice total must be greater than zero for sale.";

int turn_down(std::uint32_t flags, const std::string& why) {
  show_alert(flags, why.c_str());
  return 0;
}

std::string with_point(amount cents) {
  char text[32];
  std::snprintf(text, sizeof text, "%s%ld.%02ld", cents < 0 ? "-" : "", std::abs(cents) / 100,
                std::abs(cents) % 100);
  return text;
}

// The request -----------------------------------------------------------------------------------------------

template <std::size_t size>
void put(char (&to)[size], const char* text) {
  text_copy_max(to, text, size - 1);
}

template <std::size_t size>
void put(char (&to)[size], field from) {
  put(to, from ? occ_text(0, from, 1) : "");
}

// A stripe reader types "%B4111...^NAME^YYMM..." or ";4111...=YYMM..." where a clerk types the number.
void put_card(card_txn& t, const till_fields& at) {
  const char* typed = at.card_number ? occ_text(0, at.card_number, 1) : "";
  put(t.expiry, at.card_expiry);
  if (*typed == '*') return put(t.card_number, typed);
  std::size_t digits = 0;
  for (; *typed && *typed != '^' && *typed != '='; ++typed)
    if (*typed >= '0' && *typed <= '9' && digits + 1 < sizeof t.card_number) t.card_number[digits++] = *typed;
  if (*typed == '^') typed = std::strchr(typed + 1, '^');
  if (typed && *typed && std::strlen(typed) > 4)
    std::snprintf(t.expiry, sizeof t.expiry, "%.2s%.2s", typed + 3, typed + 1);
}

struct request : card_txn {
  explicit request(const till_sale& sale) : card_txn{} {
    const till_fields& own = sale.own;
    const pos_settings& pos = task_printer_block().pos;
    put(user_id, pos.card_user);
    put(password, pos.card_password);
    put(merchant_id, pos.card_merchant);
    put(market_type, pos.card_market);
    put(clerk, pos.card_clerk);
    put(register_id, pos.register_id);
    put(address, own.card_address);
    put(postal_code, own.card_postal_code);
    put(card_type, own.card_type);
    put(holder, own.card_holder);
    put_card(*this, own);
  }
  ~request() { explicit_bzero(static_cast<card_txn*>(this), sizeof(card_txn)); }
  request(const request&) = delete;
  request& operator=(const request&) = delete;

  void ask(const char* what, ::amount cents, const std::string& earlier = "") {
    put(type, what);
    put(amount, with_point(cents).c_str());
    put(reference, earlier.c_str());
  }
  ::amount cents() const {
    char text[32];
    return text_to_int64(
        num_text_scale_up(text_copy_max(text, amount, sizeof amount - 1), money_decimals, 31));
  }
  std::string card() const { return get::trimmed((std::string(card_type) + " " + card_number).c_str()); }
};

// One payment -----------------------------------------------------------------------------------------------

// The open rows that a card is to pay: those of its type, else the last one. `due` leaves no change.
struct card_share {
  std::vector<int> rows;  // the last first
  amount due = 0;
  amount put_down = 0;  // in cash, on the standard screen, which makes no row for it
  bool takes_account = false;
};

// From the checks to the filing. Unless it ends filed, the screen is put back as it was.
struct payment {
  const till_sale& sale;
  document_block& m = sale.document;
  const charged_fields& at = sale.at;
  const till_fields& own = sale.own;
  request t{sale};
  const std::string seen = as_paid();  // when the cashier pressed the key
  record_ptr before, note;
  bool filed = false;

  explicit payment(const till_sale& s) : sale(s) { sale.state.paying_by_card = m.refile_unasked = true; }
  ~payment() { sale.state.paying_by_card = m.refile_unasked = false; }

  std::string as_paid() const {
    return at.total.text() + ' ' + own.card_reference.text() + ' ' + std::to_string(tender_rows(own));
  }
  bool may_begin(const card_share& = {});
  bool approved_by(void (*terminal)(card_txn*));
  void drop_note();
  bool take_back(amount to = 0);
  int refused();
  void add_row(amount, const char* type);
  int add_line(const std::string& description);
  bool file(amount paid_before = 0);
};

// Every question and every refusal of a filing comes before the terminal hears of the card.
bool payment::may_begin(const card_share& share) {
  if (sale.at_till && (is_sent_back() || !sells_as_of_today(sale))) return false;
  if (sale.terms.flags & (terms_flag::credit_memo | terms_flag::debit_memo))
    return turn_down(alert::refusal, "A debit or credit memo isn't paid by card");
  if (current_pws()->has(flag::foreign_currency))  // the terminal would take the figure for the home currency
    return turn_down(alert::refusal,
                     "A card is charged in the company's own currency.\rEmpty the field Currency first.");
  current_pws()->last_key = 0;  // after a key that browses, nothing counts as an edit
  if (!document_edited(m)) return false;
  // A colleague may have filed the sale anew: the card would pay, or get back, what it was before.
  if (as_paid() != seen)
    return turn_down(alert::plain, "Another user has just changed this.\rLook at it again before you go on.");
  if (last_line(m) + 2 > m.kind->lines.most)
    return turn_down(alert::plain, "Invoice can't have more than 500 lines");
  const amount limit = sale.credit_limit;
  if (share.takes_account) sale.credit_limit = 0;  // nothing will be left on the account
  const bool may_file = check_filing(m);
  if (share.takes_account && at.customer.link()) sale.credit_limit = limit;
  if (!may_file) return false;
  forget_card_data(own);
  before.reset(rctmp());
  rccpy(0, before.get());
  return true;
}

bool payment::approved_by(void (*terminal)(card_txn*)) {
  if (reserve_number(m)) {
    put(t.invoice, at.number);
    note = note_card_payment(m.database, t);
  }
  if (!note) {
    put(t.result, "ERROR");
    return false;
  }
  const std::string mode = at.mode.text();
  at.mode.put("Card...");
  if (sale.at_till) pole_totals(sale.state, own, at.tax, at.total);
  redisplay();
  terminal(&t);
  at.mode.put(mode);
  if (!card_approved(t)) {
    if (!m.doc_address) own.card_number.put("");
    if (card_in_doubt(t))
      turn_down(alert::refusal | alert::in_log, card_doubt);
    else
      drop_note();
    return false;
  }
  note_card_approval(m.database, note.get(), t);
  own.card_reference.put(t.reference);
  own.card_type.put(t.card_type);
  own.card_number.put(t.card_number);
  own.card_holder.put(t.holder);
  return true;
}

// Filing the invoice has closed the note meanwhile, in a buffer of its own.
void payment::drop_note() {
  sale.state.card_note = 0;
  record_ptr now(rcredl(m.database, head_of(note.get())->address));
  if (now && rcdel(m.database, now)) note.reset();
}

// Voids what was approved, or adjusts it to what it was before.
bool payment::take_back(amount to) {
  t.ask(to ? "ADJUSTMENT" : "VOID", to ? to : t.cents(), t.reference);
  put(t.password, task_printer_block().pos.card_password);
  if (to)
    card_adjust(&t);
  else
    card_void(&t);
  if (card_approved(t)) drop_note();
  return card_approved(t);
}

int payment::refused() {
  return card_in_doubt(t) ? 0
                          : turn_down(alert::refusal, "The card was not accepted: " + std::string(t.result));
}

void payment::add_row(amount paid, const char* type) {
  put_tender_row(own, tender_rows(own) + 1, paid, type, t.result, t.reference);
}

int payment::add_line(const std::string& description) {
  const int line = last_line(m) + 1;
  at.description.put(description, line);
  return line;
}

bool payment::file(amount paid_before) {
  sale.rules.settle(m);
  sale.state.card_note = head_of(note.get())->address;
  if ((filed = sale.rules.file(m))) {
    drop_note();
    return true;
  }
  const std::string charged = std::string(t.amount) + ", reference " + t.reference;
  const bool undone = take_back(paid_before);
  if (undone) rccpy(before.get(), 0);
  prompt(prompt_op::whole_screen, 0);
  return turn_down(alert::refusal | alert::in_log,
                   undone ? "The invoice was not filed. The card transaction has been taken back."
                          : "The invoice was not filed, and the card transaction still stands: $" + charged +
                                ".\rFile the invoice now, or void the transaction at the terminal.");
}

// What is charged -------------------------------------------------------------------------------------------

// Goods that are added to a paid sale are still to be paid. Only the till has a row for them alone.
bool has_grown(const till_sale& sale) {
  const document_block& m = sale.document;
  const amount before = posted_amount(m.working_record, m.stored_tj, nv::text::cash_posting) +
                        posted_amount(m.working_record, m.stored_tj, nv::text::account_posting);
  return sale.at_till && before > 0 && sale.at.total.number() > before;
}

bool is_open(const till_sale& sale, const std::string& nothing) {
  const document_block& m = sale.document;
  const auto flags = fixed_int(m.working_record, m.kind->flags);
  if (flags & paid_up && !has_grown(sale))
    return turn_down(alert::refusal, "Invoice is paid. " + nothing + ".");
  if (flags & voided) return turn_down(alert::refusal, "Invoice is voided. " + nothing + ".");
  return true;
}

card_share share_of_card(const till_sale& sale, const char* type) {
  const charged_fields& at = sale.at;
  const till_fields& own = sale.own;
  card_share share;
  const int last = tender_rows(own), settled = settled_rows(own);
  for (int row = last; row > settled; --row)
    if (own.paid_by.text(row) == type) share.rows.push_back(row);
  share.takes_account = share.rows.empty() && own.on_account.number();
  if (share.rows.empty() && !share.takes_account && last > settled) share.rows.push_back(last);
  amount others = tendered_in(own, 1, sale.at_till ? last : settled);
  for (const int row : share.rows) others -= sale.at_till ? own.tendered.number(row) : 0;
  if (!sale.at_till && share.takes_account) {
    others = own.cash.number();
    share.put_down = others - tendered(own);
  }
  share.due = at.total.number() - others -
              (sale.at_till && !share.takes_account ? own.on_account.number() : sale.paid_before);
  return share;
}

// The card's row goes to the end, which settles all before it.
void replace_rows(payment& p, const card_share& share, amount paid, const char* type) {
  for (const int row : share.rows) remove_tender_row(p.own, row);
  if (share.takes_account) p.own.on_account.put_amount(p.sale.paid_before);
  if (share.put_down) put_tender_row(p.own, tender_rows(p.own) + 1, share.put_down, pay_type::cash);
  p.add_row(paid, type);
}

// The refusal stands in a row of its own, which keeps the sale from being filed as paid by this card.
void show_refusal(payment& p, const card_share& share, const char* type) {
  if (!p.sale.at_till) return void(p.refused());
  tell_cashier(p.own, "Card not accepted: " + std::string(p.t.result));
  put(p.t.reference, "");
  replace_rows(p, share, share.due, type);
  p.sale.rules.tender_changed(p.m);
  p.own.paid_by.go(tender_rows(p.own));
}

// A terminal may approve less than it was asked for. The rest isn't paid, so the sale can't be filed yet.
bool approved_in_full(payment& p, amount asked) {
  if (p.t.cents() == asked) return true;
  const std::string approved = p.t.amount;
  const bool undone = p.take_back();
  rccpy(p.before.get(), 0);
  return turn_down(
      alert::refusal | alert::in_log,
      "The card was approved for $" + approved + " only. " +
          (undone ? "That has been taken back: tender this amount by card, and the rest in another way."
                  : "Void that at the terminal."));
}

amount paid_by_credit_card(const till_fields& at) {
  amount sum = 0;
  for (int row = tender_rows(at); row > 0; --row)
    if (at.paid_by.text(row) == pay_type::card && is_approved(at, row)) sum += at.tendered.number(row);
  return sum;
}

// The invoice keeps one reference, so a void or an adjustment reaches the last payment only.
bool has_one_payment(const till_sale& sale) {
  int payments = 0;
  for (int row = settled_rows(sale.own); row > 0; --row)
    payments += is_approved(sale.own, row) && sale.own.tendered.number(row);
  for (int line = last_line(sale.document); line > 0; --line)
    payments -= sale.at.description.text(line).starts_with("Adjust $");
  return payments <= 1 ||
         turn_down(alert::refusal,
                   "This invoice has several card payments. Enter a return, and refund that.");
}

}

int unpaid_line(field description) {
  for (int line = description.lines(); line > 0; --line)
    if (description.text(line) == not_paid) return line;
  return 0;
}

// The terminal's notes have no amount. "Refund $5 a month" with one is the user's own line, and stays.
bool drop_card_lines(const document_block& m, field description, field line_amount) {
  constexpr const char *notes[] = {"Paid $", "Refund $", "Pre-authorize $", "Adjust $", "Void $"},
                       *charges[] = {"Received Cash Back $", not_paid};
  const field item{static_cast<std::uint16_t>(m.common.item)};
  bool dropped = false;
  for (int line = last_line(m); line > 0; --line) {
    const std::string text = description.text(line);
    const auto begins_it = [&text](const char* words) { return text.starts_with(words); };
    const bool is_written = line_amount.number(line) ? std::ranges::any_of(charges, begins_it)
                                                     : std::ranges::any_of(notes, begins_it);
    if (!item.empty(line) || !is_written) continue;
    remove_line(m, line);
    dropped = true;
  }
  return dropped;
}

std::string terms_without_card(const std::string& terms, const std::string& usual) {
  const std::string agreed = terms.substr(0, terms.find(';'));
  terms_block read;
  terms_text(terms_mode::read, agreed.c_str(), &read, nullptr, 0);
  const bool by_card = read.flags & terms_flag::paid_at_once & ~terms_flag::cash;
  return by_card ? usual : agreed;
}

bool may_undo_card_sale(const document_block& m, const till_fields& own) {
  const amount charged = charged_by_terminal(own);
  if (fixed_int(m.working_record, m.kind->flags) & voided)
    return charged || !settled_rows(own) ||
           ask_yes_no(message::caution,
                      "The card payment of this invoice is void, and will stay so. Continue");
  return !charged ||
         ask_yes_no(message::caution, "The card payment of this invoice will NOT be taken back. Continue");
}

// A till asks about those of all stations, since the one that has died may never come back.
void tell_stray_cards(const document_block& m, bool at_till) {
  if (!m.screen) return;
  for (const stray_payment& stray : stray_card_payments(m.database)) {
    if (!at_till && stray.station != get::global.station_code) continue;
    std::string told = with_backslashes(stray.description);
    told.replace(told.find(" ("), 1, "\r");
    const std::string question = "A card payment has no invoice:\r" + told +
                                 "\r\rIf the terminal shows it, void it there, or enter the sale as paid by "
                                 "card\rand finish it without charging again. Has this been seen to";
    if (ask_yes_no(message::important | message::caution, question.c_str()) && ask_supervisor())
      dismiss_card_payment(m.database, stray.note);
  }
}

int credit_sale(const till_sale& sale) {
  constexpr const char* nothing = "Nothing to charge on credit card";
  payment p(sale);
  const charged_fields& at = p.at;
  const till_fields& own = p.own;
  const int reserved = unpaid_line(p.at.description);
  if (at.total.number() < 0 && !reserved) return turn_down(alert::refusal, not_above_zero);
  if (!reserved && !is_open(sale, nothing)) return 0;
  card_share share = share_of_card(sale, pay_type::card);
  if (reserved) share.due -= at.line_amount.number(reserved);
  if (share.due <= 0)
    return p.sale.at_till && !reserved ? turn_down(alert::plain, nothing)
                                       : turn_down(alert::refusal, not_above_zero);
  if (!p.may_begin(share)) return 0;

  if (reserved)
    p.t.ask("FORCE", share.due, own.card_reference.text());
  else
    p.t.ask("PURCHASE", share.due);
  if (!p.approved_by(card_sale)) {
    if (reserved)
      p.refused();
    else
      show_refusal(p, share, pay_type::card);
    return 0;
  }
  if (!approved_in_full(p, share.due)) return 0;
  replace_rows(p, share, share.due, pay_type::card);
  const int line = reserved ? reserved : last_line(p.m) + 1;
  for (const field f : {at.shipped, at.ordered, at.price, at.line_amount, at.taxable}) f.put("", line);
  at.sales_account.put_account({}, line);
  at.description.put("Paid $" + with_point(share.due) + " " + p.t.card(), line);
  return p.file();
}

int debit_sale(const till_sale& sale) {
  constexpr const char* nothing = "Nothing to charge on debit card";
  payment p(sale);
  if (!is_open(sale, nothing)) return 0;
  const card_share share = share_of_card(sale, pay_type::debit_card);
  const amount cash_back = std::max<amount>(p.own.cash_back.number(), 0);
  if (share.due <= 0) return turn_down(alert::plain, nothing);
  if (!p.may_begin(share)) return 0;

  p.t.ask("DEBITPURCHASE", share.due);
  if (cash_back) put(p.t.cash_back, with_point(cash_back).c_str());
  if (!p.approved_by(card_debit)) {
    if (p.sale.at_till) show_refusal(p, share, pay_type::debit_card);
    return turn_down(alert::once_here | alert::stops_keys, "Debit card transaction was declined");
  }
  if (!approved_in_full(p, share.due)) return 0;
  replace_rows(p, share, share.due + cash_back, pay_type::debit_card);
  p.add_line("Paid $" + with_point(share.due + cash_back) + " DebitCard " + p.t.card_number);
  if (cash_back)
    sale.rules.put_charge(p.m, p.add_line("Received Cash Back $" + with_point(cash_back)), cash_back,
                          sale.cash_account);
  if (p.file() && cash_back)
    show_alert(alert::stops_keys, ("Cash Back Due:\r\r$" + with_point(cash_back)).c_str());
  return p.filed;
}

int credit_return(const till_sale& sale) {
  payment p(sale);
  const card_share share = share_of_card(sale, pay_type::card);
  if (p.at.total.number() >= 0)
    return turn_down(alert::refusal, "Invoice total must be less than zero for refund.");
  if (!is_open(sale, "Nothing to refund on credit card")) return 0;
  if (share.due >= 0) return turn_down(alert::plain, "Nothing to refund on credit card");
  if (!p.may_begin(share)) return 0;

  p.t.ask("RETURN", share.due);
  if (!p.approved_by(card_return)) return p.refused();
  replace_rows(p, share, share.due, pay_type::card);
  p.add_line("Refund $" + with_point(share.due) + " " + p.t.card());
  return p.file();
}

// The goods leave and the amount is reserved; a line takes it off the total until a sale completes it.
int credit_authorize(const till_sale& sale) {
  constexpr const char* nothing = "Nothing to pre-authorize on credit card";
  payment p(sale);
  if (!is_open(sale, nothing)) return 0;
  const card_share share = share_of_card(sale, pay_type::card);
  if (share.due <= 0 || unpaid_line(p.at.description)) return turn_down(alert::plain, nothing);
  if (!p.may_begin(share)) return 0;

  p.t.ask("PREAUTH", share.due, p.own.card_reference.text());
  if (!p.approved_by(card_preauth)) return p.refused();
  if (!approved_in_full(p, share.due)) return 0;
  replace_rows(p, share, 0, pay_type::card);
  p.add_line("Pre-authorize $" + with_point(share.due) + " " + p.t.card());
  sale.rules.put_charge(p.m, p.add_line(not_paid), -share.due, sale.line_account);
  if (!p.file()) return 0;
  show_alert(alert::refusal,
             "!!! ATTENTION !!! This merchandise is not yet paid for.\rDo a Credit Sale on this invoice to "
             "complete and pay it.");
  return 1;
}

// The card takes over what has become open since it paid.
int credit_adjust(const till_sale& sale) {
  payment p(sale);
  const charged_fields& at = p.at;
  const till_fields& own = p.own;
  const int settled = settled_rows(own);
  const amount paid = paid_by_credit_card(own);
  if (!paid || own.card_reference.empty()) return turn_down(alert::plain, not_by_card);
  const amount more = at.total.number() - (sale.at_till ? own.on_account.number() : sale.paid_before) -
                      tendered_in(own, 1, settled);
  if (paid + more <= 0) return turn_down(alert::refusal, not_above_zero);  // that is a void, or a refund
  if (!has_one_payment(sale) || !p.may_begin()) return 0;

  p.t.ask("ADJUSTMENT", paid + more, own.card_reference.text());
  if (!p.approved_by(card_adjust)) return p.refused();
  while (tender_rows(own) > settled) remove_tender_row(own, tender_rows(own));
  p.add_row(more, pay_type::card);
  p.add_line("Adjust $" + with_point(paid + more) + " " + p.t.card());
  return p.file(paid);
}

int credit_void(const till_sale& sale) {
  payment p(sale);
  const charged_fields& at = p.at;
  const till_fields& own = p.own;
  const int reserved = unpaid_line(p.at.description);
  const amount paid = reserved ? -at.line_amount.number(reserved) : paid_by_credit_card(own);
  if (!paid || own.card_reference.empty() || !p.m.working_record) return turn_down(alert::plain, not_by_card);
  if (!has_one_payment(sale) || !may_void(p.m) || !p.may_begin()) return 0;

  p.t.ask("VOID", paid, own.card_reference.text());
  if (!p.approved_by(card_void)) return p.refused();
  p.add_row(reserved ? 0 : -paid, pay_type::card);
  p.add_line("Void $" + with_point(paid) + " " + p.t.card());
  p.m.stay_key = true;
  const key_lock held(p.m.database, p.m.doc_address);  // no other till changes the sale before it is void
  if (file_checked(p.m) && void_document(p.m)) {
    p.drop_note();
    return 1;
  }
  return turn_down(alert::refusal | alert::in_log,
                   "The card payment is void, but the invoice is not. Void it with F8.");
}

int cc_setup(const till_sale& sale) {
  PWS* const task = current_pws();
  if (!user_has_module(area::sales) ||
      !user_has_right(area::sales, sale.at_till ? right_to::point_of_sale : right_to::sales_invoices,
                      may::special)) {
    task->raise(flag::end_screen);
    return 0;
  }
  request t(sale);
  t.ask("SETUP", sale.at.total.number());
  card_setup(&t);
  return 0;
}

// Of the invoice that is shown, or else of the last one. At the till the next sale may have begun.
int print_receipt(const till_sale& sale) {
  if (!current_pws()->filed_state || (!sale.at_till && sale.document.changed))
    return show_alert(alert::plain, "File the invoice first");
  task_printer_block().pos.receipts_fail = false;  // who asks for one hears whether it comes
  return run_print({0, "prt115", "NV", {}, "pos_40"});
}

void forget_card_data(const till_fields& at) {
  std::string number = at.card_number.text();
  number.resize(std::max<std::size_t>(number.size(), 5));
  at.card_number.put(mask_card_number(number.data(), 5));
  at.card_expiry.put("");
  at.card_code.put("");
  PWS* const task = current_pws();
  if (!at.card_number.is_current() && !at.card_expiry.is_current() && !at.card_code.is_current()) return;
  for (char* text : {task->edit_text, task->before_text}) {
    explicit_bzero(text, std::strlen(text));
    text_copy_max(text, occ_text(0, task->curprompt, 1), 5);
  }
}

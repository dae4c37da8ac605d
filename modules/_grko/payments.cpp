// Orders that are paid in advance: by two cards, a check, and cash.
//
// The rule: the order is filed and the screen for the receipt is open before a card is charged, each charge
// is noted before the terminal hears of it (cardpay/open_payments.h), and the receipt closes the notes by the
// same change that lists it on the order.
#include <set>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "cardpay/open_payments.h"
#include "corekit/corekit.h"
#include "hidden.h"
#include "modules/document/finding.h"
#include "modules/document/journal.h"
#include "modules/document/labels.h"
#include "modules/document/stock_accounts.h"
#include "modules/document/unseen_form.h"
#include "modules/selling/selling.h"
#include "platform/plugins.h"
#include "seriesdefs/seriesdefs.h"
#include "station/start.h"
#include "storing.h"
#include "tables/cr.h"
#include "tables/defaults.h"
#include "tables/name.h"
#include "tables/tj.h"

namespace {

// The receipts ----------------------------------------------------------------------------------------------

// Of the order, each with the money that it has brought.
struct paid_receipt {
  std::string number;
  std::uint16_t day = 0;
  amount paid = 0;
  mlDMA payer = 0;
  bool stands = false;
};

paid_receipt read_receipt(int db, mlDMA address) {
  paid_receipt p;
  const record_ptr r = read_of(db, T_CR, address),
                   journal = read_of(db, T_TJ, occ_value(r.get(), cr::value::journal, 1));
  if (!r || !journal) return p;
  p.number = text_in(r.get(), cr::text::number);
  p.day = day_in(journal.get(), tj::fixed::date);
  p.payer = occ_value(journal.get(), tj::value::name, 1);
  p.stands = !(fixed_int(r.get(), cr::fixed::flags) & cr::flags::voided);
  std::set<int> banks{posting_in(r.get(), cr::text::receipt_posting)};
  for (int n = occ_count(r.get(), cr::text::bank_posting); n; --n)
    banks.insert(posting_in(r.get(), cr::text::bank_posting, n));
  banks.erase(0);
  for (const int posting : banks) p.paid += number_in(journal.get(), tj::text::amount, posting);
  return p;
}

constexpr const char* paid_totals[] = {"CCT", "PD"};

void put_receipts(const order_block& m, const std::vector<mlDMA>& receipts) {
  const field number = labelled("CCR"), day = labelled("CCD"), paid = labelled("CCA");
  for (const field f : {number, day, paid}) column().put_into(0, f);
  for (int n = occ_count_values(0, number); n; --n) number.put_link(0, n);
  amount total = 0;
  int line = 0;
  for (const mlDMA address : receipts) {
    const paid_receipt p = read_receipt(m.database, address);
    if (!p.stands) continue;
    number.put_linked(p.number, address, ++line);
    char text[12];
    day.put(p.day ? date_day_to_mmddyyyy(p.day, text) : "", line);
    paid.put_amount(p.paid, line);
    total += p.paid;
  }
  for (const char* label : paid_totals) labelled(label).put_amount(total);
}

std::vector<mlDMA> receipts_on_screen() {
  const field number = labelled("CCR");
  std::vector<mlDMA> all;
  for (int n = 1; n <= occ_count_values(0, number); ++n)
    if (const mlDMA address = number.link(n); address && !std::ranges::count(all, address))
      all.push_back(address);
  return all;
}

void tell_other_payer(const order_block& m, mlDMA receipt) {
  const paid_receipt p = read_receipt(m.database, receipt);
  if (p.payer == m.at.customer.link()) return;
  const record_ptr payer = get::read(T_NAME, p.payer);
  show_alert(alert::plain, ("CR# " + p.number + " belongs to " + text_in(payer.get(), name::text::code) +
                            "-" + text_in(payer.get(), name::text::name) + ".")
                               .c_str());
}

// The screen for the receipt --------------------------------------------------------------------------------

// Opened unseen before anything is charged. Its messages are held until the order can show them: the receipt
// has no window that could take the answer.
class receipt_screen {
 public:
  receipt_screen() : order(current_pws()), was_driven(order->has(flag::driven)) {
    order->raise(flag::driven);
    screen(opened::by_name | opened::functions_only, 1, 0, "CR");
    order->raise(flag::driven);  // the receipt asks its opener whether a program types
    receipt = order->child_pws;
    if (receipt) comes_to_rest(receipt);  // it may end again: the user has no right to it
    const pws_scope as(receipt);
    is_open = as.task && !as.task->has(flag::ended) && is_screen("CR");
  }
  ~receipt_screen() {
    {
      const pws_scope as(receipt);
      if (is_open && as.task) {
        blank_document(own_block<document_block>(M_PAYMENT));
        call_export("_grrc", "quit", "");
      }
      if (as.task) as.task->raise(flag::closed);
    }
    order->set(flag::driven, was_driven);
  }
  explicit operator bool() const { return is_open; }

  // What can be refused, and every question, comes before a card is charged. `fill` types the receipt.
  bool may_file(const std::function<void()>& fill) {
    const document_block& m = current_order();
    if (outside_period(m.today_day) &&
        !period_allows(m, "Document date is outside current period", "file", alert::plain))
      return false;
    const held_alerts over_the_order;
    const pws_scope as(receipt);
    if (!as.task || !typed(fill)) return false;
    told = over_the_order.texts;
    as.task->script_mode = 1;  // its day was asked about above, where the user can answer
    const bool may = check_filing(own_block<document_block>(M_PAYMENT));
    as.task->script_mode = 0;
    return may;
  }
  // Gives the receipt; 0: it wasn't filed, after a message.
  mlDMA file(const std::function<void()>& fill) const {
    held_alerts over_the_order;
    const pws_scope as(receipt);
    if (!as.task || !typed(fill)) return 0;
    std::erase_if(over_the_order.texts, [&](const auto& text) { return std::ranges::count(told, text); });
    document_block& b = own_block<document_block>(M_PAYMENT);
    b.stay_key = true;
    return file_checked(b) ? b.doc_address : 0;
  }
  static void type(const char* label, const std::string& text, const char* function, int line = 1) {
    type_into("_grrc", label, text, function, line);
  }

 private:
  static bool typed(const std::function<void()>& fill) {
    document_block& b = own_block<document_block>(M_PAYMENT);
    blank_document(b);
    fill();
    return document_edited(b);
  }
  PWS *const order, *receipt = nullptr;
  const bool was_driven;
  bool is_open = false;
  std::vector<std::pair<std::uint32_t, std::string>> told;  // before the cards were charged
};

// Cards -----------------------------------------------------------------------------------------------------

struct charged_card {
  amount cents;
  int series;  // its account: a setting of this kind
  record_ptr result, note;
};

// In the current prompt stands what is charged.
void cc_vantorq(record_buffer* result) {
  using charge = unsigned char (*)(PWS*, record_buffer*, record_buffer*);
  PWS* const task = current_pws();
  const std::string path = program_folder() + "../modules/VantorqBridge.so";
  void* const bridge = open_plugin(path.c_str());
  const auto entry = bridge ? reinterpret_cast<charge>(find_symbol(bridge, "bridge_charge")) : nullptr;
  if (!entry) return;
  constexpr char unreachable[] = "An error occured when trying to contact the payment system";
  const bool reached = entry(task, task->work_record, result);
  const std::string status = text_in(result, 1);
  if (!reached || status == "Error")
    show_alert(alert::error, unreachable);
  else if (status == "Declined")
    show_alert(alert::error, ("The payment was declined because " + text_in(result, 2)).c_str());
  else if (status == "None")
    show_alert(alert::plain, "No transaction was performed");
}

std::string with_point(amount cents) { return get::trimmed(get::pictured("########^##", cents)); }

bool charge_card(const order_block& m, const char* label, charged_card& card) {
  card_txn t{};
  text_copy_max(t.type, "PURCHASE", sizeof t.type - 1);
  text_copy_max(t.amount, with_point(card.cents).c_str(), sizeof t.amount - 1);
  text_copy_max(t.invoice, m.at.number.text().c_str(), sizeof t.invoice - 1);
  card.note = note_card_payment(m.database, t);
  if (!card.note) return false;
  card.result.reset(rctmp());
  {
    const cursor_scope on_amount(labelled(label));
    cc_vantorq(card.result.get());
  }
  const bool approved = !text_compare_nocase(occ_text(card.result.get(), 1, 1), "SUCCESS");
  text_copy_max(t.reference, occ_text(card.result.get(), 4, 1), sizeof t.reference - 1);
  text_copy_max(t.card_number, ("*" + text_in(card.result.get(), 8)).c_str(), sizeof t.card_number - 1);
  if (approved)
    note_card_approval(m.database, card.note.get(), t);
  else if (card_in_doubt(t))
    show_alert(alert::refusal | alert::in_log, card_doubt);
  else
    rcdel(m.database, card.note);
  return approved;
}

// Whoever pays again needn't show his card: the payment system knows it by this.
void keep_token(const order_block& m, const record_buffer* result) {
  const std::string token = text_in(result, 7), digits = text_in(result, 8);
  record_ptr who = token.empty() ? nullptr : lock_of(m.database, T_NAME, m.at.customer.link());
  if (!who) return;
  const column known(who.get(), name::text::card_digits);
  const auto at = std::ranges::find(known.texts, digits);
  const int line = static_cast<int>(at - known.texts.begin()) + 1;
  occ_put_text2(who.get(), name::text::card_tokens, line, token.c_str());
  occ_put_text2(who.get(), name::text::card_digits, line, digits.c_str());
  rcwrtd(m.database, who);
}

// The payment -----------------------------------------------------------------------------------------------

constexpr const char* paid_by[] = {"CC1", "CC2", "CC3", "CC4"};
constexpr std::size_t cards = 2;

// As it was typed. Nothing of it is part of the order, so filing that empties the fields.
struct payment {
  explicit payment(const order_block& order) : m(order), reference(labelled("CCN").text()) {
    for (const char* label : paid_by) parts.push_back(labelled(label).number());
  }
  void put_back() const;
  bool charge_cards();
  void fill_receipt();

  const order_block& m;
  const std::string reference;
  std::vector<amount> parts;  // what is still to be paid, as in paid_by
  std::vector<charged_card> charged = {};
  bool is_refused = false;     // a card
  std::string lost_bank = "";  // of a card; there is no such account any more

 private:
  int lines = 0, memos = 0;
  void add_memo(const std::string& text) { labelled("ME").put(text, ++memos); }
  void add_line(const std::string& what, amount cents, const std::string& bank = "");
  void add_card(const charged_card&);
  static int series_of(std::size_t card) { return static_cast<int>(card) + 2; }
  std::string bank_of(int series) const {
    char bank[100] = "";
    get_module_setting(m.database, "cr", "cc", series, nullptr, bank);
    return bank;
  }
};

void payment::put_back() const {
  for (std::size_t n = 0; n < parts.size(); ++n) labelled(paid_by[n]).put_amount(parts[n]);
  const bool has_rest = std::ranges::any_of(parts, [](amount part) { return part != 0; });
  labelled("CCN").put(has_rest ? reference : "");
  TotalPayments();
}

// False: nothing at all was charged, and one was refused. What is charged, or may be, isn't asked for again.
bool payment::charge_cards() {
  for (std::size_t n = 0; n < cards && !is_refused; ++n) {
    charged_card card{parts[n], series_of(n), nullptr, nullptr};
    if (!card.cents) continue;
    is_refused = !charge_card(m, paid_by[n], card);
    if (!is_refused || card.note) parts[n] = 0;
    if (!is_refused) charged.push_back(std::move(card));
  }
  return !is_refused || !charged.empty();
}

void payment::add_line(const std::string& what, amount cents, const std::string& bank) {
  labelled("DS").put(what, ++lines);
  receipt_screen::type("AM", std::to_string(cents), "amount", lines);
  const flag_scope no_list(current_pws(), flag::no_warnings);  // of accounts, when this one is gone
  if (bank.empty()) return;
  receipt_screen::type("BL", bank, "account", lines);
  if (!labelled("BL").account(lines).account) lost_bank = bank;
}

void payment::add_card(const charged_card& card) {
  constexpr std::pair<const char*, int> told[] = {
      {"Approval: ", 3}, {"CCLast4Digits: ", 8}, {"TransID: ", 4}, {"OrderID: ", 5}, {"Detail: ", 6}};
  for (const auto& [what, field] : told) add_memo(what + text_in(card.result.get(), field));
  add_line("Card *" + text_in(card.result.get(), 8), card.cents, bank_of(card.series));
  const field notes = labelled("CN");
  notes.put_linked(text_in(card.result.get(), 4), head_of(card.note.get())->address, notes.lines() + 1);
}

// A card that was charged gets its receipt even when the next one is refused. The rest is paid when the user
// knows how.
void payment::fill_receipt() {
  lines = memos = 0;
  const std::string number = text_in(m.working_record, seed_order::text::number);
  add_memo("Payment from KO#: " + number + ". ");
  labelled("KO").put_linked(number, m.doc_address);
  receipt_screen::type(
      "NM", get::number_of(T_NAME, occ_value(m.working_record, seed_order::value::customer, 1)), "name");
  for (const charged_card& card : charged) add_card(card);
  for (std::size_t n = 0; n < cards && charged.empty(); ++n)
    if (parts[n]) add_line("Card", parts[n], bank_of(series_of(n)));  // before it is charged
  const amount check = is_refused ? 0 : parts[2], cash = is_refused ? 0 : parts[3];
  if (check) {
    const std::string what = "Check#: " + reference;
    add_memo(what + " $" + with_point(check));
    add_line(what, check);
    labelled("CK").put(reference, lines);
  }
  if (cash) {
    const std::string what = reference.empty() ? "Cash Payment" : "Cash Payment: " + reference;
    add_memo(what + " $" + with_point(cash));
    add_line(what, cash);
  }
}

bool tell(const char* why) {
  show_alert(alert::plain, why);
  return false;
}

bool may_pay(const order_block& m) {
  if (!m.at.customer.link()) return tell("You must select a customer first.");
  if (!labelled("CCP").number()) return tell("Pay Amount can't be zero.");
  if (current_pws()->has(flag::foreign_currency))
    return tell(
        "It is paid in the company's own currency.\rMake its receipt on the screen CR, and type the number "
        "here.");
  for (const char* label : paid_by)
    if (labelled(label).number() < 0) return tell("Nothing is paid back here.");
  // The receipt has no window in which it could ask about its account.
  const mlDMA prepaid = company_account(m, defaults::accounts::receipts).account;
  return !prepaid || !is_account_of_stock(m, nullptr, prepaid) || wants_to_miss_stock(0, prepaid);
}

}

void tell_other_payers(const order_block& m) {
  for (const mlDMA receipt : receipts_on_screen()) tell_other_payer(m, receipt);
}

// Also when the cursor comes to their page: one of them may have been voided since the order was shown.
int FindCashReceipts() {
  const order_block& m = current_order();
  if (m.screen && labelled("CCR")) put_receipts(m, receipts_on_screen());
  return 0;
}

// The receipts know the order, too, and leave its list when they are voided.
bool relist_on_receipts(int db, mlDMA order, const record_buffer* stored, const record_buffer* now) {
  const auto listed = [](const record_buffer* r) {
    std::set<mlDMA> all;
    for (int n = occ_count_values(r, seed_order::value::receipts); n; --n)
      all.insert(occ_value(r, seed_order::value::receipts, n));
    all.erase(0);
    return all;
  };
  const std::set<mlDMA> before = listed(stored), after = listed(now);
  const auto relist = [&](mlDMA address, bool belongs) {
    record_ptr r = lock_of(db, T_CR, address);
    if (!r) return !read_of(db, T_CR, address);
    const bool changed = belongs ? add_link(r.get(), cr::value::orders, order)
                                 : remove_link(r.get(), cr::value::orders, order);
    return !changed || rcwrtd(db, r) != 0;
  };
  return std::ranges::all_of(before, [&](mlDMA at) { return after.contains(at) || relist(at, false); }) &&
         std::ranges::all_of(after, [&](mlDMA at) { return before.contains(at) || relist(at, true); });
}

int TotalPayments() {
  amount total = 0;
  for (const char* label : paid_by) total += labelled(label).number();
  labelled("CCP").put_amount(total);
  return 0;
}

// Filing empties the fields: money that was taken would be in no book.
bool may_leave_unpaid(const order_block& m) {
  if (m.is_being_paid || current_pws()->has(flag::driven) || !labelled("CCP")) return true;
  TotalPayments();
  const amount typed = labelled("CCP").number();
  if (!typed) return true;
  const std::string question = with_point(typed) + " was typed as paid in advance, but has no receipt.\xFE" +
                               "Pay makes it - file anyway";
  return ask_yes_no(message::caution, question.c_str()) || refuse_filing(nullptr, labelled(paid_by[0]));
}

// A receipt that was made elsewhere belongs to the order, too.
int EditCrList() {
  order_block& m = current_order();
  if (is_abandoned() || !was_edited() || !may_change(m)) return 0;
  const int line = current_pws()->curline;
  const field number = labelled("CCR");
  const std::string typed = get::upper(get::trimmed(number.text(line)));
  const mlDMA found = typed.empty() ? 0 : get::find_exact(T_CR, cr::index::number, typed);
  const bool stands = found && read_receipt(m.database, found).stands;
  if (typed.empty() || stands) number.put_link(found, line);  // else the one that was there stays
  if (stands)
    tell_other_payer(m, found);
  else if (!typed.empty())
    show_alert(alert::plain, found ? "This receipt is voided." : "There is no such receipt.");
  put_receipts(m, receipts_on_screen());
  return 0;
}

// Its row goes when this has run.
int receipt_deleted(int line) {
  if (!labelled("CCR").is_current()) return 0;
  const amount left = labelled("CCT").number() - labelled("CCA").number(line);
  for (const char* label : paid_totals) labelled(label).put_amount(left);
  return 0;
}

int MakeCashReceipt() {
  order_block& m = current_order();
  if (!m.screen) return 0;
  TotalPayments();
  if (!may_pay(m)) return 0;
  payment paid(m);
  m.stay_key = m.is_being_paid = true;
  const bool filed = file_document(m);
  m.is_being_paid = false;
  if (!filed || !m.doc_address) return 0;
  paid.put_back();
  const mlDMA order = m.doc_address;
  if (is_edited_elsewhere(m.database, order)) return 0;
  mlDMA receipt = 0;
  {
    receipt_screen cr;
    const auto fill = [&] { paid.fill_receipt(); };
    if (!cr || !cr.may_file(fill)) return 0;
    if (!paid.lost_bank.empty())
      return tell(
          ("There is no account " + paid.lost_bank + " any more. Choose another one for cards.").c_str());
    // While a card is charged nobody else begins to change the order: its receipt would wait for him, unseen.
    record_buffer* read = nullptr;
    const bool refused = TestLock(m.database, order, lock_mode::edit, nullptr, 0, &read);
    record_ptr held(read);
    if (refused) return 0;
    const bool charged = paid.charge_cards();
    held.reset();
    if (charged) receipt = cr.file(fill);
  }
  if (!receipt) paid.put_back();
  if (paid.charged.empty() && paid.is_refused) return 0;
  if (!receipt) {
    show_alert(paid.charged.empty() ? alert::refusal : alert::refusal | alert::in_log,
               paid.charged.empty()
                   ? "The receipt was not filed."
                   : "The card is charged, but its receipt was not filed. Make one on the screen CR.");
    return 0;
  }
  for (const charged_card& card : paid.charged) keep_token(m, card.result.get());
  if (!paid.is_refused) std::ranges::fill(paid.parts, 0);
  show_document(m, order);
  paid.put_back();
  return 0;
}

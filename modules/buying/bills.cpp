// The fields of a purchase invoice's head: its numbers, and who may have it paid.
#include "bills.h"

#include <set>

#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "bookkit/bookkit.h"
#include "labels.h"
#include "modules/document/background.h"
#include "modules/document/finding.h"
#include "modules/document/long_numbers.h"
#include "modules/document/payments.h"
#include "modules/document/records.h"
#include "modules/document/told_figures.h"
#include "printers/printers.h"
#include "rightskit/rightskit.h"
#include "tables/cd.h"
#include "tables/defaults.h"
#include "tables/tj.h"
#include "tables/vb.h"

// The block is marked as an invoice, and the prompts of the bill are found, before start_purchase
// runs.
void start_bill(purchase_block& m) {
  m.is_invoice = true;
  find_fields(m.bill, bill_labels);
  start_purchase(m);
  scanner_setup(current_pws());
  std::vector<field> scanned;
  // Walks the prompts in screen order from the quantity to the account, both included. A prompt
  // placed between them is scanned too, and the account has to stand behind the quantity or the
  // walk misses its end.
  for (field at = m.at.ordered; at <= m.at.account; at = at.behind(1)) scanned.push_back(at);
  listen_for_scanner(scanned);
}

// The vendor is read from the journal entry, not from the invoice. post_bill writes him there as
// the name of the entry and links the entry to the invoice.
mlDMA vendor_of(const record_buffer* invoice) {
  return occ_value(journal_of(invoice).get(), tj::value::name, 1);
}

// The invoices are found by the address of the order they receive. Voided ones have received
// nothing and are left out.
std::vector<mlDMA> receipts_of(const record_buffer* order) {
  std::vector<mlDMA> all;
  index_cursor invoices(order->database, get::index_in(T_VB, vb::index::order));
  for (mlDMA at = invoices.is(head_of(order)->address).first(); at; at = invoices.next())
    if (!(fixed_int(read_of(order->database, T_VB, at).get(), vb::fixed::flags) & vb::flags::voided))
      all.push_back(at);
  return all;
}

namespace {

using flags = vb::flags;
// The second word of flags takes the upper 16 bits of the 32 that are handled here, so a bit 0x1
// of more_flags is 0x10000 in this form.
constexpr std::uint32_t authorised = vb::more_flags::authorised << 16;
constexpr const char* check_mark = "X";

// The letters in the flags prompt are the state itself: flags_on reads them back each time, and
// show_flags is how they are changed.
std::uint32_t flags_on(const purchase_block& m) { return flags_from_text(m.bill.flags.text().c_str()); }
void show_flags(const purchase_block& m, std::uint32_t shown) {
  char letters[64];
  m.bill.flags.put(flags_to_text(shown, letters));
}

// Finding an invoice by one of its numbers ------------------------------------------------------------------

mlDMA pick_invoice(const purchase_block& m, int index, const std::string& begins_with) {
  // With a vendor on the screen only his invoices are offered, otherwise those of all vendors. A
  // search by our own number shows that number in the second column in place of what the row
  // function puts there, so number_column has to match the position in the kind's columns. The
  // callers take 0 to mean that nothing was chosen.
  const mlDMA vendor = m.at.vendor.link();
  const bool by_own = index == vb::index::number;
  constexpr int number_column = 1;
  std::vector<get::row_list::column> columns;
  for (const document_column& c : m.kind->columns) columns.push_back({c.title, c.width, c.format});
  if (by_own) columns[number_column].title = "Control";
  get::row_list list("Purchase invoices", "", columns);
  const pick_run run{
      .index = get::index_in(T_VB, index), .pattern = begins_with + '*', .takes = [&](record_buffer* r) {
        return !m.kind->refuses(m, r, true) && (!vendor || vendor_of(r) == vendor);
      }};
  const auto add_row = [&](record_buffer* r, std::vector<pick_row>& rows) {
    std::vector<std::string> cells = m.kind->row(m, r);
    if (by_own) cells[number_column] = text_in(r, vb::text::number);
    rows.push_back({.value = head_of(r)->address, .cells = cells});
  };
  return choose_or_tell(list, {current_database(), {run}, add_row, {run.index}},
                        "There are no such invoices.");
}

// Every star is dropped and one is added again for the pattern, so "ab*" looks for "AB*". If
// nothing is chosen, the star is taken back from the prompt.
void show_listed(purchase_block& m, int index, std::string begins_with) {
  std::erase(begins_with, '*');
  if (const mlDMA found = pick_invoice(m, index, in_capitals(begins_with)))
    show_found(m, found);
  else
    take_star_back(m);
}

// Vendors may use the same numbers. Without a vendor the first invoice is meant.
std::vector<mlDMA> with_vendors_number(const purchase_block& m, const std::string& number) {
  const mlDMA vendor = m.at.vendor.link();
  std::vector<mlDMA> all;
  key_run run(T_VB, vb::index::vendors_number, number);
  while (const mlDMA found = run.next()) {
    const record_ptr invoice = read_of(m.database, T_VB, found);
    // A key found in the index isn't enough: the number is compared with the one in the record
    // too, and then the vendor if there is one.
    if (has_number(invoice.get(), vb::text::vendors_number, number) &&
        (!vendor || vendor_of(invoice.get()) == vendor))
      all.push_back(found);
  }
  return all;
}

bool is_voided(const purchase_block& m, mlDMA invoice) {
  return fixed_int(read_of(m.database, T_VB, invoice).get(), vb::fixed::flags) & flags::voided;
}

// Whoever has typed no more than the vendor loses nothing. But he is told: what he types next would go onto
// the invoice that is shown.
bool shows_known(purchase_block& m, mlDMA found, const std::string& number) {
  // On a new invoice, changes count as work only once it has a line. Whoever would lose work is
  // asked, and hears in the question that the number is known. The alert after showing is for
  // those who weren't asked, so nobody is told twice. False means that the other invoice isn't
  // shown.
  const bool loses_work = m.doc_address ? m.stored_loaded : m.changed && last_line(m),
             begins_new = !m.doc_address && m.at.vendor.link();
  const std::string told = "Invoice " + number + " has been entered already.";
  if (loses_work) {
    const std::string question = told + "\xFE" + "Abandon your changes and show it";
    if (!ask_yes_no(message::caution | message::loses_work, question.c_str())) return false;
  }
  if (!show_document(m, found)) return false;
  if (begins_new && !loses_work) show_alert(alert::refusal, told.c_str());
  return true;
}

// No bill is filed twice, unless it was voided. The number that stood there before comes back.
void take_number_off(const purchase_block& m, const std::string& number) {
  const field numbers = m.bill.vendors_number;
  std::string others;
  for (const std::string& one : get::split(numbers.text(), ','))
    if (get::trimmed(one) != number) others += (others.empty() ? "" : ",") + get::trimmed(one);
  // While the cursor is in the prompt, its text from before the edit returns. Otherwise only the
  // one number goes: of "A1, B2" without A1, "B2" is left.
  numbers.put(numbers.is_current() ? current_pws()->before_text : others);
  numbers.go();
}

// A purchase may have several numbers, parted by commas: the first that is known counts.
void find_by_vendors_number(purchase_block& m, std::string numbers) {
  // Numbers that nobody has used are passed over. The first known one ends the search, whatever
  // comes of it, so numbers behind it aren't looked at in this round.
  while (!numbers.empty()) {
    const std::string number = get::trimmed(get::before(numbers, ','));
    numbers = get::behind(numbers, ',');
    // A bill that is still being filed wouldn't be found yet, so its filing is awaited before the
    // search.
    if (!number.empty() && is_filing(m, m.bill.vendors_number, number))
      await_filing(m, "The record is still filing...");
    const std::vector<mlDMA> found = number.empty() ? std::vector<mlDMA>() : with_vendors_number(m, number);
    if (found.empty()) continue;
    // The number belongs to the invoice on the screen, which is no duplicate.
    if (std::ranges::count(found, m.doc_address)) return;
    const bool may_be_any = found.size() > 1 && seed_mode();
    const mlDMA one = may_be_any ? pick_invoice(m, vb::index::vendors_number, number) : found[0];
    const bool may_come_again = std::ranges::all_of(found, [&](mlDMA a) { return is_voided(m, a); });
    // The number goes only if the other invoice wasn't shown, at least one bill with that number
    // isn't voided, and the vendor is known. Without a vendor, the same number may yet turn out to
    // be another vendor's.
    if ((!one || !shows_known(m, one, number)) && !may_come_again && m.at.vendor.link())
      take_number_off(m, number);
    return;
  }
}

// Authorising the payment -----------------------------------------------------------------------------------

bool may_authorise(const purchase_block& m) {
  // The setting holds a list of user names. Both sides are put in capitals, so the case in which a
  // name was entered doesn't matter.
  char users[500] = "";
  get_setting(m.system_defaults, -1, "AUTHORIZEPAYMENT", users, sizeof users - 1);
  char name[100];
  text_copy_max(name, get_global_record()->user_name, sizeof name - 1);
  return list_shares_item(text_upper(users), text_upper(name));
}

// The flag, the tick and the name beside it say the same thing and change together here. Clearing
// it removes the name too.
void show_authorised(const purchase_block& m, bool is) {
  show_flags(m, is ? flags_on(m) | authorised : flags_on(m) & ~authorised);
  m.bill.authorised.put(is ? check_mark : "");
  m.bill.authorised_by.put(is ? get_global_record()->user_name : "");
}

}

// Without authority the tick box refuses the edit before cell_edited hears of it.
bool bill_edited(purchase_block& m) {
  const bool refused = m.bill.authorised.is_current() && !may_authorise(m);
  return !refused && cell_edited(m);
}

int bill_number_field(purchase_block& m) {
  const std::string typed = typed_with_star();
  if (typed.ends_with('*'))
    show_listed(m, vb::index::number, typed);
  else
    number_entered(m);
  return 0;
}

// The star is looked at before was_edited, so a number that ends in one opens the list even if the
// text is unchanged.
int vendors_number_field(purchase_block& m) {
  const std::string typed = typed_with_star();
  if (is_abandoned() || typed.empty()) return 0;
  if (typed.ends_with('*')) {
    show_listed(m, vb::index::vendors_number, typed);
  } else if (was_edited()) {
    find_by_vendors_number(m, typed);
  }
  return 0;
}

// Looks up whatever the prompt holds. The cursor may be elsewhere, in which case take_number_off
// leaves the other numbers standing.
void find_vendors_invoice(purchase_block& m) { find_by_vendors_number(m, m.bill.vendors_number.text()); }

void bill_terms_field(purchase_block& m) {
  purchase_terms_field(m);
  if (!was_edited()) return;
  // The due date depends on the terms, and so does what counts as paid: store_paid takes cash and
  // card purchases as paid at once.
  renew_due_date(m);
  m.paid_settled = false;
}

// Memos can't be loaded on this screen, and what is void is told by the journal record.
int bill_flag_field(purchase_block& m) {
  const PWS* task = current_pws();
  if (is_abandoned() || !was_edited() || !may_change(m)) return 0;
  const std::uint32_t before = flags_from_text(task->before_text), typed = flags_from_text(task->edit_text);
  const std::uint32_t memo = flags::debit_memo | flags::credit_memo;
  std::uint32_t shown = typed & ~memo;
  // Only a void letter that is new is refused. One that stood there before the edit stays.
  if (typed & ~before & flags::voided) {
    show_alert(alert::plain, "You must use F8 to void a document");
    shown &= ~flags::voided;
  }
  if (typed & memo) show_alert(alert::plain, "Enter a credit as an invoice with a quantity below 0");
  // Exclusive or finds a change in either direction, so taking the authorisation away needs the
  // same authority as giving it. If that is refused, only this one bit goes back to what it was,
  // and the other letters typed are kept.
  const bool changes = (typed ^ before) & authorised, allowed = !changes || may_authorise(m);
  if (!allowed) {
    show_alert(alert::plain, "You don't have authority to change this flag");
    shown = (shown & ~authorised) | (before & authorised);
  }
  // The letters go first, because show_authorised starts from what the prompt holds. On a screen
  // with neither a stored invoice nor a vendor, the authorisation is taken off again.
  show_flags(m, shown);
  if (changes && allowed) show_authorised(m, shown & authorised && (m.doc_address || m.at.vendor.link()));
  return 0;
}

// The box has been ticked or cleared already.
int authorisation_field(purchase_block& m) {
  // The flag letters still tell the state from before the click, so a difference between them and
  // the box is the change. If it isn't allowed, or the invoice may not be changed, the box is set
  // back to agree with the letters. Without a vendor this happens without an alert.
  const bool was = flags_on(m) & authorised, ticked = !m.bill.authorised.empty();
  if (ticked == was) return 0;
  const bool has_invoice = m.at.vendor.link(), allowed = has_invoice && may_authorise(m);
  if (has_invoice && !allowed) show_alert(alert::refusal, "You don't have authority to authorize payments");
  if (allowed && may_change(m))
    show_authorised(m, ticked);
  else
    m.bill.authorised.put(was ? check_mark : "");
  return 0;
}

int control_total_field(purchase_block& m) {
  const PWS* task = current_pws();
  m.control_total = field{task->curprompt}.number();
  return 0;
}

// Notes the figures that somebody typed, has them changed to the new currency, and then makes the
// lines again through renew. If the currency isn't changed after all, nothing on the lines is
// touched.
void bill_currency_field(purchase_block& m, const std::vector<field>& columns,
                         const std::function<amount(int line)>& quantity,
                         const std::function<void(int line)>& renew) {
  told_figures told;
  told.note(m.bill.freight);
  std::set<int> lines, at_usual_price;
  for (int line = last_line(m); line; --line) {
    const bool has_told = has_told_price(m, line);
    for (const field at : columns) {
      // A price that was only proposed, and the amount it made, are not noted as told figures.
      const bool is_proposed = (at == m.at.price || at == m.at.amount) && !has_told;
      if (is_proposed || at.empty(line)) continue;
      told.note(at, line);
      lines.insert(line);
    }
    // Finds the lines whose amount is just price times quantity: 3 at 3.33 make 9.99, and a line
    // showing 9.99 counts. Those amounts are cleared once the currency has changed, so that renew
    // makes them from the new price.
    const amount by_price = rounded_product(m.at.price.number(line), quantity(line), units_in_cent);
    if (!has_told && by_price && m.at.amount.number(line) == by_price) at_usual_price.insert(line);
  }
  if (!told.change_currency(m, select_typed_currency)) return;
  // Cents that were rounded in the former currency would miss what the price makes in this one.
  for (const int line : at_usual_price) clear_money(m, m.at.amount, line);
  // A line may be in both sets. The merge keeps it once, and it is renewed once.
  lines.merge(at_usual_price);
  for (const int line : lines) renew(line);
}

// Another station may have filed the same bill since its number was typed here, or somebody has entered it
// again while it was voided.
bool is_only_entry(const purchase_block& m) {
  for (const std::string& one : get::split(m.bill.vendors_number.text(), ',')) {
    const std::string number = get::trimmed(one);
    if (number.empty()) continue;
    const std::vector<mlDMA> found = with_vendors_number(m, number);
    // The number is free if each invoice that has it is this one or is voided, which also holds
    // when none was found.
    if (std::ranges::all_of(found, [&](mlDMA a) { return a == m.doc_address || is_voided(m, a); })) continue;
    return refuse_filing(("Invoice " + number + " has been entered already.").c_str(), m.bill.vendors_number);
  }
  return true;
}

bool head_accepted(const purchase_block& m, const char* without_number) {
  if (m.name_refused.where || !m.at.vendor.link()) return refuse_filing("Name error", m.at.vendor);
  if (!lines_accepted(m, m.account_refused, m.item_refused)) return false;
  if (m.at.number.empty()) return refuse_filing(without_number, m.at.number);
  if (!m.at.date.day()) return refuse_filing("Date error", m.at.date);
  // The due date may be left empty, but what is typed there has to be a date.
  if (!m.at.due_date.empty() && !m.at.due_date.day()) return refuse_filing("Date error", m.at.due_date);
  // Two different cases: the stored invoice is void already, or somebody has typed the void
  // letter.
  if (fixed_int(m.working_record, vb::fixed::flags) & flags::voided)
    return refuse_filing("Can't alter voided document");
  if (flags_on(m) & flags::voided) return refuse_filing("You must use F8 to void a document", m.bill.flags);
  // Only a new invoice is checked for duplicates here. One that is stored already passes.
  return m.doc_address || is_only_entry(m);
}

// The question comes only for cash terms on a changed invoice. A no ends in a refusal without a
// text, since the user has just decided it himself.
bool may_be_for_cash(const purchase_block& m) {
  return !(m.terms.flags & terms_flag::cash) || !m.changed ||
         ask_yes_no(message::plain, "This is a CASH purchase invoice. File anyway") || refuse_filing(nullptr);
}

// Freight needs an account only if there is any. For the account of the whole bill, the terms
// choose which default is named in the refusal, and a credit card goes before cash if both are
// set.
bool foot_has_accounts(const purchase_block& m) {
  if (m.bill.freight.number() && !m.bill.freight_account.link())
    return refuse_without_account(defaults::accounts::freight, m.bill.freight_account);
  const int usual = m.terms.flags & terms_flag::credit_card ? defaults::accounts::purchase_card
                    : m.terms.flags & terms_flag::cash      ? defaults::accounts::purchase_cash
                                                            : defaults::accounts::payable;
  return m.at.header_account.link() || refuse_without_account(usual, m.at.header_account);
}

// Filing ----------------------------------------------------------------------------------------------------

mlDMA vendor_in(const filing& f) {
  // The notes know where the prompt is and the filing's screen has its content, so this is the
  // vendor being filed, even if the current screen has moved on.
  return static_cast<const purchase_block&>(f.notes).at.vendor.in(f.screen.get()).link();
}

mlDMA post_bill(filing& f, journal_entry& e) {
  // Read from the record, so store_paid has to have stored the flags before this is called.
  const bool is_paid = fixed_int(f.record.get(), vb::fixed::flags) & flags::paid_up;
  const posting_head head{
      .name = vendor_in(f),
      .kind = static_cast<std::uint16_t>(tj::flags::normal | (is_paid ? tj::flags::paid : 0)),
      .day = static_cast<const purchase_block&>(f.notes).at.date.in(f.screen.get()).day(),
      .source = tj::kind::purchase_invoice};
  // The filing gives up its journal record here. Whatever still needs it, such as
  // stored_version_stands, has to be asked earlier.
  const mlDMA journal = post_entry(f, e, head, f.journal.release());
  occ_put_value(f.record.get(), vb::value::journal, 1, journal);
  return journal;
}

// Another vendor's checks don't pay it. Gives what they had paid.
static amount release_if_not_his(const filing& f) {
  if (!f.old_record) return 0;
  if (vendor_of(f.old_record.get()) == vendor_in(f)) return 0;
  // Each deletion moves the next check to the first place, so the loop runs until none is left.
  while (occ_count_values(f.record.get(), vb::value::checks))
    occ_delete_value(f.record.get(), vb::value::checks, 1);
  return release_payments(f);
}

// A check that no longer pays it is forgotten.
static void drop_other_checks(const filing& f) {
  record_buffer* invoice = f.record.get();
  // Counts down because a removal moves up the checks behind it, and counting up would skip one. A
  // check goes if its record can't be read or doesn't list this invoice among those it pays.
  for (int n = occ_count_values(invoice, vb::value::checks); n > 0; --n) {
    const mlDMA address = occ_value(invoice, vb::value::checks, n);
    const record_ptr check = read_of(f.notes.database, T_CD, address);
    if (!check || !occ_locate_value(check.get(), cd::value::paid, f.address))
      remove_link(invoice, vb::value::checks, address);
  }
}

// A hold stays until the payment is authorised, whatever the letters say.
static bool is_held(const filing& f, std::uint32_t on_hold) {
  // With the same vendor the hold is read from the stored invoice. For a new invoice, or one moved
  // to another vendor, that vendor's record decides.
  const bool has_stood = f.old_record && vendor_of(f.old_record.get()) == vendor_in(f);
  return has_stood ? fixed_int(f.old_record.get(), vb::fixed::flags) & on_hold
                   : needs_approval(vendor_record(vendor_in(f)).get());
}

void store_paid(const filing& f, std::uint32_t shown, std::uint32_t on_hold, amount owed) {
  const auto& m = static_cast<const purchase_block&>(f.notes);
  const amount released = release_if_not_his(f);
  const bool at_once = m.terms.flags & (terms_flag::cash | terms_flag::credit_card);
  // What a former vendor's checks had paid no longer counts: if the prompt shows 100 and 100 were
  // released, nothing is paid. Cash and card purchases are paid in full by being filed.
  const amount paid = at_once ? owed : m.bill.paid.in(f.screen.get()).number() - released;
  if (paid) put_fixed_int(f.record.get(), vb::fixed::paid, paid);
  // A bill of 250 with 100 paid loses the paid flag, and with 250 paid it gets it. If both figures
  // are 0, the flag stays as the letters had it.
  if (paid || owed) shown = paid == owed ? shown | flags::paid_up : shown & ~flags::paid_up;
  if (f.refiling()) shown |= flags::refiled;
  if (is_held(f, on_hold)) shown |= on_hold;
  store_flags(f, shown);
  drop_other_checks(f);
}

// True if the invoice had been posted and neither it nor its journal entry is voided. The old
// record is read as soon as there is a journal, so a filing with a journal must have an old record
// too.
bool stored_version_stands(const filing& f) {
  return f.journal && !(fixed_int(f.old_record.get(), vb::fixed::flags) & flags::voided) &&
         !(fixed_int(f.journal.get(), tj::fixed::flags) & tj::flags::voided);
}

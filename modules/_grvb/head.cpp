// The fields of the head: vendor, dates, terms and accounts.
#include "alerts/alerts.h"
#include "grvb.h"
#include "modules/document/finding.h"
#include "modules/document/stock_accounts.h"
#include "rightskit/rightskit.h"
#include "tables/name.h"
#include "tables/seed_invoice.h"
#include "tables/tj.h"

// A day that the user has agreed on stays.
void take_terms_of_order(bill_block& m, const std::string& code) {
  // This is asked before the order's terms go in, so the answer tells of the date as the user left
  // it. A typed due date then outlives the new terms, and one that was only worked out follows
  // them.
  const bool is_agreed = has_typed_due_date(m);
  take_purchase_terms(m, code);
  if (!is_agreed) renew_due_date(m);
}

// Only a name that is linked to a vendor is kept, so a mistyped one doesn't replace the last good
// one. At most 39 characters fit, as the last byte of the 40 is left free.
void remember_vendor(bill_block& m) {
  if (m.at.vendor.link()) text_copy_max(m.last_vendor, m.at.vendor.text().c_str(), sizeof m.last_vendor - 1);
}

// The ship-to name comes here as well. What concerns orders, loads and the vendor's own invoice
// therefore hangs on `is_vendor`; for the other name there is just the common field handling and
// the totals.
int name_field() {
  bill_block& m = current_bill();
  const bool is_vendor = m.at.vendor.is_current();
  const bool is_new = is_vendor && was_edited() && !m.doc_address;
  // These are collected before `vendor_field` can change the vendor, since a load counts as priced
  // by contract only while its price still equals that of the present vendor's contract. For a
  // purchase that is already filed the list stays empty, and `price_loads` leaves its prices
  // alone.
  const std::vector<int> loads = is_new ? loads_at_contract_price(m) : std::vector<int>();
  if (is_vendor) repeat_last(m.last_vendor);
  vendor_field(m);
  if (is_vendor) remember_vendor(m);
  if (is_vendor && was_edited() && m.at.vendor.link()) {
    return_to_orders_of_vendor(m);
    // Somebody who types the filed vendor again over a wrong one gets his orders back above, and
    // the head stays as it was filed. Any other vendor goes through the questions about orders.
    const bool is_stored = m.doc_address && m.at.vendor.link() == vendor_of(m.working_record);
    if (!is_stored) keep_orders_of_vendor(m);
    if (!is_stored) take_head_of_orders(m);
    if (!m.doc_address) find_vendors_invoice(m);
    price_loads(m, loads);
  }
  calculate_totals(m);
  return 0;
}

int date_field() {
  bill_block& m = current_bill();
  if (is_abandoned()) return 0;
  // An emptied due date is worked out from the terms again, a typed one stays. Either way the
  // purchase date isn't looked at, so no variance changes here.
  if (m.at.due_date.is_current()) {
    if (!was_edited()) return 0;
    if (m.at.due_date.empty())
      renew_due_date(m);
    else
      show_alert(alert::plain, "Consider adjusting the purchase terms to match the due date");
    return 0;
  }
  if (m.at.date.is_current()) {
    date_entered(m);
    // At that day's rate the prices are others at home.
    if (was_edited() && current_pws()->has(flag::foreign_currency)) renew_variances(m);
  }
  // Passing through without an edit only fills a due date that is missing.
  if (was_edited() || m.at.due_date.empty()) renew_due_date(m);
  return 0;
}

int terms_field() {
  bill_block& m = current_bill();
  bill_terms_field(m);
  calculate_totals(m);
  return 0;
}

// Stock belongs to an inventory account, and nothing else does.
static void tell_wrong_type(const bill_block& m, int line) {
  // This only warns and refuses nothing. Stock that comes free may stand at another account, so
  // the flag for no value silences the second message.
  const mlDMA account = m.at.account.link(line);
  const seed_goods goods(m.at.item.link(line), m.database);
  if (!account || !goods || is_firm("KESTOVARN")) return;
  const bool is_stock = is_inventory(account);
  if (is_stock && !keeps_stock(goods)) show_alert(alert::plain, "G/L account can't be INVENTORY");
  const bool is_free = flags_from_text(m.bill.flags.text().c_str()) & bill_flag::no_value;
  if (!is_stock && keeps_stock(goods) && !is_free) show_alert(alert::plain, "G/L account must be INVENTORY");
}

// The clerk has emptied one.
static bool takes_usual_account(bill_block& m) {
  // The account is cleared first because `renew_variance` fills only an empty one. It puts the
  // company's account back if the line still has a variance, and leaves the field empty if that is
  // 0.
  const int line = current_pws()->curline;
  const field variance = m.own.variance_account;
  if (variance.is_current() && variance.empty(line) && was_edited() && !is_abandoned() && may_change(m)) {
    variance.put_account({}, line);
    renew_variance(m, line);
    return true;
  }
  if (!put_usual_seed_account(m)) return false;
  if (m.bill.freight_account.is_current()) m.freight_account = m.bill.freight_account.account();
  return true;
}

int account_field() {
  bill_block& m = current_bill();
  const bool edited = was_edited();
  if (takes_usual_account(m)) return 0;
  purchase_account_field(m);
  if (edited && m.at.account.is_current()) tell_wrong_type(m, current_pws()->curline);
  // That of the next invoices, too
  const field freight = m.bill.freight_account;
  // `blanked` puts this account into the next empty purchase.
  if (edited && freight.is_current() && freight.link()) m.freight_account = freight.account();
  return 0;
}

int flag_field() {
  bill_block& m = current_bill();
  const bool edited = was_edited();
  // The exclusive or leaves the letters that came or went. If no_value is there before and after,
  // its bit cancels out and the lines stay as they are; if it was just added, the variances of all
  // lines are worked out again.
  const std::uint32_t before = flags_from_text(current_pws()->before_text);
  bill_flag_field(m);
  constexpr std::uint32_t for_all_lines = bill_flag::no_value | bill_flag::without_quantity;
  if (edited && (before ^ flags_from_text(m.bill.flags.text().c_str())) & for_all_lines) renew_variances(m);
  return 0;
}

// The sales invoice for which the line was bought, shown with its customer.
int invoice_field() {
  bill_block& m = current_bill();
  const int line = current_pws()->curline;
  if (is_abandoned() || deletes_line(m) || !was_edited() || !may_change(m)) return 0;
  // The field shows number and customer together, as in "1234, Green Farm". Only what stands
  // before the comma is looked up, so a shown text can be edited without taking the name out.
  const std::string typed = get::trimmed(get::before(m.own.invoice.text(line), ','));  // behind it: his name
  const mlDMA found = typed.empty() ? 0 : get::find_exact(T_SEED_INVOICE, seed_invoice::index::number, typed);
  // A number that isn't found is wiped together with its link, so the line doesn't keep a text
  // that points to no invoice.
  m.own.invoice.put_linked(found ? typed : "", found, line);
  if (!found && !typed.empty()) {
    show_alert(alert::refusal, "Invoice not found");
    m.own.invoice.go(line);
  }
  // The customer is reached from the invoice by way of its journal entry. If there is none, the
  // bare number that was put above stays.
  const record_ptr invoice = read_of(m.database, T_SEED_INVOICE, found);
  const record_ptr journal =
      read_of(m.database, T_TJ, occ_value(invoice.get(), seed_invoice::value::journal, 1));
  const record_ptr customer = read_of(m.database, T_NAME, occ_value(journal.get(), tj::value::name, 1));
  if (customer) m.own.invoice.put(typed + ", " + text_in(customer.get(), name::text::name), line);
  return 0;
}

// The fields of the head: vendor, accounts, terms and dates.
#include "modules/document/centres.h"
#include "vb.h"

int date_field() {
  vb_block& m = bill();
  if (is_abandoned()) return 0;
  if (!m.at.due_date.is_current())
    date_entered(m);
  else if (m.at.due_date.empty() && was_edited())
    renew_due_date(m);  // without a day it would never be due
  if (m.at.date.is_current()) {
    follow_date(m);
    if (was_edited() && current_pws()->has(flag::foreign_currency))
      m.paid_settled = false;  // at another rate it is as much
  }
  return 0;
}

int name_field() {
  vb_block& m = bill();
  const mlDMA former = m.at.vendor.link();
  vendor_field(m);
  if (m.at.vendor.link() != former) tell_order_again(m);
  if (m.at.vendor.is_current() && was_edited() && m.at.vendor.link() && !m.doc_address)
    find_vendors_invoice(m);
  calculate_totals(m);
  return 0;
}

std::vector<posting_field> posted_accounts(const vb_block& m) {
  return {{m.at.account, lines_in_own_centres(m)}, m.at.header_account, m.bill.freight_account};
}

// Whoever empties what a line is billed to wants the item's own.
static void renew_job_accounts(const vb_block& m) {
  const field at{current_pws()->curprompt};
  const int line = current_pws()->curline;
  if ((at != m.own.job_cost_account && at != m.own.job_sales_account) || !was_edited() || !at.empty(line))
    return;
  if (const record_ptr item = get::read(T_ITEM, m.at.item.link(line))) take_job_accounts(m, item.get(), line);
}

int account_field() {
  vb_block& m = bill();
  if (put_usual_account(m)) return 0;
  if (!m.own.centres.is_current()) {
    purchase_account_field(m, centres_in(m.own.centres));
    renew_job_accounts(m);
    return 0;
  }
  composite_account a;
  if (!look_up_account(m, m.account_refused, look_up::empty_ok | account_look_up::only_centres, a)) return 0;
  take_typed_centres(m, m.account_refused, m.own.centres, a, posted_accounts(m));
  return 0;
}

int terms_field() {
  vb_block& m = bill();
  bill_terms_field(m);
  calculate_totals(m);
  return 0;
}

// Card payments of standard invoices, on the till and on the screen "NV". modules/till has their rules.
#include "cardpay/open_payments.h"
#include "tables/nv.h"
#include "till.h"

namespace {

// At the till the totals are left to add_up_paid_sale(). Elsewhere a sale paid before gets its
// cash from the rows of payments, and any other takes the terms "CC".
void settle(document_block& b) {
  nv_block& m = static_cast<nv_block&>(b);
  if (m.at_till) return add_up_paid_sale(m);
  if (paid_before(m)) {
    m.own.cash.put_amount(tendered_in(m.own, 1, settled_rows(m.own)));
    m.own.cash_account.put_account(m.card_account);
  } else {
    take_terms(m, "CC");
  }
  // Added to the terms that stand there by now, so it must come after take_terms().
  if (unpaid_line(m.at.description)) m.at.terms.put(m.at.terms.text() + ";PRE-AUTH");
  calculate_totals(m, totals::tax_as_it_stands);
  // Where the cards don't account for the whole cash amount, the accounts of the payments are
  // shown.
  if (paid_by_cards(m.own) != m.own.cash.number()) show_payment_accounts(m);
}

void put_charge(document_block& b, int line, amount cents, const composite_account& account) {
  // The casts here and in the rules below hold only because sale_at_till() passes an nv_block as
  // the document.
  const nv_block& m = static_cast<nv_block&>(b);
  // A price counts in units of quantity_one and an amount in units of money_one, hence the factor.
  // The line amount below takes the cents as they are.
  m.at.price.put_number(price_on_screen(m, cents * (quantity_one / money_one)), line);
  m.at.line_amount.put_number(cents, line);
  m.at.taxable.put("N", line);
  m.at.sales_account.put_account(account, line);
}

constexpr till_rules rules{
    .settle = settle,
    .tender_changed = [](document_block& b) { settle_tender(static_cast<nv_block&>(b)); },
    .file = [](document_block& b) { return file_paid_sale(static_cast<nv_block&>(b)); },
    .day_changed = [](document_block& b) { day_typed(static_cast<nv_block&>(b)); },
    .put_charge = put_charge};

}

// Document and state are the same block. The fields in .at go by position, so their order must
// match the struct, while paid_before is worked out once, at the call.
till_sale sale_at_till() {
  nv_block& m = invoice_block();
  const sale_fields& at = m.at;
  return {.document = m,
          .state = m,
          .own = m.own,
          .at = {m.own.mode, at.number, at.customer, at.tax, at.total, at.shipped, at.ordered, at.description,
                 at.price, at.line_amount, at.taxable, at.sales_account},
          .at_till = m.at_till,
          .terms = m.terms,
          .credit_limit = m.credit_limit,
          .cash_account = m.cash_account,
          .line_account = m.default_line_account,
          .rules = rules,
          .paid_before = paid_before(m)};
}

bool store_card_payment(const filing& f) {
  return close_card_payment(f.notes.database, static_cast<const nv_block&>(f.notes).card_note,
                            text_in(f.record.get(), nv::text::card_reference));
}

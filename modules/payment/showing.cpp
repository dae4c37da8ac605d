// A stored payment on the screen and in lists.
#include "modules/document/finding.h"
#include "payment.h"
#include "picformat/picformat.h"
#include "postings/postings.h"
#include "tables/name.h"
#include "tables/tj.h"

namespace {

// The payment keeps just the number of a posting for a line. The account is looked up by that
// number in the stored journal record, so the two records must belong together.
void show_account(const payment_block& b, field at, int posting, int line = 1) {
  at.put_account(posted_account(b.stored_tj, posting_in(b.working_record, posting, line)), line);
}

// The account of the head gets what no line sends elsewhere. When that is nothing, it isn't posted.
void show_bank(const payment_block& b) {
  const column banks(b.working_record, cr::text::bank_posting);
  // post_banks notes a posting number only for lines that name an account of their own, so an
  // empty entry means that the line's money went to the head's. A payment without lines leaves
  // this false.
  bool is_posted = false;
  for (int line = occ_count(b.working_record, cr::text::applied); line; --line)
    is_posted |= banks[line].empty();
  // When every line names its own account, receipt_posting holds the number of one of those, as
  // post_banks puts the first that it posted there. The head then shows the company's account for
  // this kind instead.
  if (is_posted)
    show_account(b, b.at.bank, cr::text::receipt_posting);
  else
    b.at.bank.put_account(company_account(b, kind_of(b).bank));
}

}

amount net_of(const payment_kind& kind, const record_buffer* payment, const record_buffer* journal,
              int line) {
  // The net isn't stored but reckoned back. store_payment posts a discount as side * (gross -
  // net), and multiplying by side again cancels the sign: 100 with a net of 98 posts 2 where side
  // is 1 and -2 where it is -1, and both give 98 here.
  return number_in(payment, cr::text::applied, line) -
         kind.side * posted_amount(journal, posting_in(payment, cr::text::discount_posting, line));
}

static amount payment_total(const payment_kind& kind, const record_buffer* payment,
                            const record_buffer* journal) {
  amount total = 0;
  for (int line = occ_count(payment, cr::text::applied); line; --line)
    total += net_of(kind, payment, journal, line);
  return total;
}

std::string show_payment(document_block& base) {
  payment_block& b = payment_of(base);
  b.refused = {};
  b.lowered = {};
  const payment_kind& kind = kind_of(b);
  const record_buffer* payment = b.working_record;
  put_payee(b, occ_value(b.stored_tj, tj::value::name, 1));
  show_bank(b);
  for (int line = 1; line <= occ_count(payment, cr::text::applied); ++line) {
    b.at.net.put_amount(net_of(kind, payment, b.stored_tj, line), line);
    show_account(b, b.at.account, cr::text::line_posting, line);
    show_account(b, b.at.own_bank, cr::text::bank_posting, line);
    // The payment holds the invoice's address, so the number is read from the invoice as it is
    // now. The link goes in with it, because line_accepted refuses a number that has none.
    if (const mlDMA paid = occ_value(payment, cr::value::paid, line))
      b.at.invoice.put_linked(owed_invoice(kind, b.database, paid).number(), paid, line);
  }
  calculate_total(base);
  return std::string(kind.caption) + " (" + b.at.number.text() + ", " + b.at.address.text() + ")";
}

std::vector<std::string> payment_row(const document_block& b, record_buffer* payment) {
  // The date and the payee are in the journal record, not in the payment.
  const record_ptr journal = read_of(b.database, T_TJ, occ_value(payment, cr::value::journal, 1));
  const record_ptr payee = read_of(b.database, T_NAME, occ_value(journal.get(), tj::value::name, 1));
  const bool voided = fixed_int(payment, cr::fixed::flags) & cr::flags::voided;
  return {short_date(fixed_int(journal.get(), tj::fixed::date)), text_in(payment, cr::text::number),
          text_in(payee.get(), name::text::name), text_in(payment, cr::text::description),
          voided ? "**VOID.**"
                 : get::trimmed(
                       get::pictured("###,###,###^##", payment_total(kind_of(b), payment, journal.get())))};
}

// With what was paid, of any line or of all together.
int compare_payment(document_block& b, int prompt, record_buffer* payment) {
  const payment_kind& kind = kind_of(b);
  const record_ptr journal = read_of(b.database, T_TJ, occ_value(payment, cr::value::journal, 1));
  if (prompt == payment_of(b).at.total.prompt)
    return compare_amounts(b.seek, {payment_total(kind, payment, journal.get())});
  // A prompt that is neither the total nor the amount is compared as a net.
  const bool gross = prompt == payment_of(b).at.amount.prompt;
  std::vector<amount> each;
  for (int line = occ_count(payment, cr::text::applied); line; --line)
    each.push_back(gross ? number_in(payment, cr::text::applied, line)
                         : net_of(kind, payment, journal.get(), line));
  return compare_amounts(b.seek, each);
}

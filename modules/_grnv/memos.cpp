// What becomes of an invoice's credit memos when it is put right: they go on bringing back what it has sold
// to where that was sold.
#include "get/common.h"
#include "modules/seed_sales/credited.h"
#include "modules/selling/credited_accounts.h"
#include "storing.h"

using text = seed_invoice::text;

namespace {

composite_account posted_on(const record_buffer* invoice, const record_buffer* journal, int posting, int line) {
  composite_account a;
  if (const auto n = static_cast<int>(number_in(invoice, posting, line)))
    trnaccount(journal, n, &a, nullptr, 0);
  return a;
}

}

bool move_memos(const filing& f, const record_buffer* former_journal) {
  const record_buffer *const before = f.old_record.get(), *const now = f.record.get();
  const record_ptr journal = journal_of(now);
  const auto corrected = [&](const record_buffer* memo, int line,
                             mlDMA account) -> std::optional<corrected_account> {
    const int from = line_credited(before, memo, line), to = line_credited(now, memo, line);
    for (const int posting : {text::sales_posting, text::cost_posting, text::stock_posting,
                              text::freight_income_posting, text::freight_expense_posting}) {
      if (!from || !to) break;
      corrected_account moved{posted_on(before, former_journal, posting, from),
                              posted_on(now, journal.get(), posting, to)};
      if (moved.before.account != account || !moved.now.account) continue;
      // Of costs and fees, the memo has the accounts from its seed, and only the departments from the invoice.
      if (posting != text::sales_posting) moved.now.account = account;
      return moved;
    }
    return {};
  };
  return follow_sale(f, {.centres = seed_invoice::value::centres, .of_line = corrected});
}

// While a memo is void --------------------------------------------------------------------------------------

static accounts_of_sale accounts_of_credited(const record_buffer* sale, const record_buffer* memo) {
  accounts_of_sale all = accounts_in_head(sale, seed_invoice::value::centres);
  const record_ptr journal = journal_of(sale);
  for (int line = 1; line <= column(memo, text::sales_posting).lines(); ++line) {
    const int sold = line_credited(sale, memo, line);
    all.lines.push_back({sold, posted_on(sale, journal.get(), text::sales_posting, sold)});
  }
  return all;
}

void note_where_sold(const filing& f) {
  if (const record_ptr sale = sale_of_voided(f))
    note_accounts(f, text::sold_there, accounts_of_credited(sale.get(), f.old_record.get()));
}

void go_where_sold(const filing& f) {
  const record_ptr sale = sale_of_voided(f);
  const accounts_of_sale former = noted_accounts(f, text::sold_there);
  if (!sale || former.lines.empty()) return;
  const invoice_block& m = invoice_of(f.notes);
  go_where_sold(f,
                {.centres = m.own.centres,
                 .sales = m.at.account,
                 .costs = {m.own.cost_account, m.own.stock_account, m.own.fee_income, m.own.fee_expense},
                 .owed = m.at.receivable_account,
                 .of_head = {m.own.tax_account, m.own.cash_account}},
                former, accounts_of_credited(sale.get(), f.old_record.get()));
}

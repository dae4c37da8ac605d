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

// What becomes of an invoice's credit memos when it is put right: they go on bringing back what it has sold
// to where that was sold.
#include "life.h"
#include "modules/document/payments.h"
#include "modules/selling/credited_accounts.h"

sold_before::sold_before(const filing& of) : f(of) {
  if (f.old_record && !memos_on(f.record.get()).empty())
    former.emplace(invoice_of(f.notes), f.old_record.get());
}

// A sale has its account from the invoice, and a cost only its department and job.
static std::optional<corrected_account> corrected_for(const credited_parts& before, const credited_parts& now,
                                                      const record_buffer* memo, int line, mlDMA account) {
  const auto sold = before.lines_of_memos.find(head_of(memo)->address);
  const mlDMA item = occ_value(memo, nv::value::item, line);
  if (!item || sold == before.lines_of_memos.end()) return {};
  const int from = sold->second[line];
  const composite_account* const sale = before.posted_for(item, 0, from);
  const composite_account* const sale_now = now.posted_for(item, 0, from);
  if (!sale || !sale_now) return {};
  if (account == sale->account) return corrected_account{*sale, *sale_now};
  corrected_account cost{*before.sold_for(item, account, from), *now.sold_for(item, account, from)};
  cost.before.account = cost.now.account = account;
  return cost;
}

bool sold_before::move_memos() const {
  if (!former) return true;
  const credited_parts now(invoice_of(f.notes), f.record.get());
  return follow_sale(f, nv::value::centres, [&](const record_buffer* memo, int line, mlDMA account) {
    return corrected_for(*former, now, memo, line, account);
  });
}

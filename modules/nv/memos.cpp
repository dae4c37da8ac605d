// What becomes of an invoice's credit memos when it is put right: they go on bringing back what it has sold
// to where that was sold.
#include "life.h"
#include "modules/document/payments.h"
#include "modules/selling/credited_accounts.h"

sold_before::sold_before(const filing& of) : f(of) {
  if (f.old_record && !memos_on(f.record.get()).empty())
    former.emplace(invoice_of(f.notes), f.old_record.get());
}

// Where a memo brings back goods for which its invoice has had a wrong name.
static composite_account usual_account(const nv_block& m, const credited_parts& sale,
                                       const record_buffer* memo, int line) {
  const journal_entry of_memo{.usual = with_usual_centre(department_of(memo))};
  composite_account a = of_memo.completed(sales_account_of_item(m, memo, line));
  if (!a.job) a.job = sale.job_of_all;
  return a;
}

// Lines above may have come or gone since: the second that sold an item is still the second. Where there are
// more of these now, or fewer, it is one that sells where that did.
static int line_now(const credited_parts& before, const credited_parts& now, mlDMA item, int from) {
  const auto lines_selling = [item](const credited_parts& sale) {
    std::vector<int> lines;
    for (int line = 1; line <= occ_count_values(sale.sold, nv::value::item); ++line)
      if (occ_value(sale.sold, nv::value::item, line) == item) lines.push_back(line);
    return lines;
  };
  const std::vector<int> former = lines_selling(before), lines = lines_selling(now);
  if (former.size() == lines.size()) return lines[std::ranges::find(former, from) - former.begin()];
  const auto sells_there = [&, sale = before.posted_for(item, 0, from)](int line) {
    const composite_account* const sale_now = now.posted_for(item, 0, line);
    return sale && sale_now && *sale_now == *sale;
  };
  const auto same = std::ranges::find_if(lines, sells_there);
  return same != lines.end() ? *same : 0;
}

// A sale has its account from the invoice, and a cost only its department and job.
static std::optional<corrected_account> corrected_for(const nv_block& m, const credited_parts& before,
                                                      const credited_parts& now, const record_buffer* memo,
                                                      int line, mlDMA account) {
  const mlDMA item = occ_value(memo, nv::value::item, line);
  if (!item) return {};
  const auto sold_on = [&](const credited_parts& sale) {
    const auto lines = sale.lines_of_memos.find(head_of(memo)->address);
    return lines == sale.lines_of_memos.end() ? 0 : lines->second[line];
  };
  const int from = sold_on(before);
  // More came back than that line has sold: some of it is from another one, which had a wrong name.
  const bool is_of_other = !from || before.left.at(from).quantity < 0;
  const int to = is_of_other ? sold_on(now) : line_now(before, now, item, from);
  const composite_account* const sale_now = now.posted_for(item, 0, to);
  if (!sale_now) return {};
  const composite_account* const former = before.posted_for(item, 0, from);
  const composite_account sale = former ? *former : usual_account(m, before, memo, line);
  if (account == sale.account) return corrected_account{sale, *sale_now};
  corrected_account cost{former ? *before.sold_for(item, account, from) : sale,
                         *now.sold_for(item, account, to)};
  cost.before.account = cost.now.account = account;
  return cost;
}

bool sold_before::move_memos() const {
  if (!former) return true;
  const credited_parts now(invoice_of(f.notes), f.record.get());
  const auto of_line = [&](const record_buffer* memo, int line, mlDMA account) {
    return corrected_for(invoice_of(f.notes), *former, now, memo, line, account);
  };
  return follow_sale(f, {.centres = nv::value::centres,
                         .tax_name = nv::text::tax_name,
                         .of_line = of_line,
                         .are_shared_out = departments_have_shares()}) &&
         share_payments_anew(f, nv::text::account_posting);
}

// While a memo is void --------------------------------------------------------------------------------------

static memo_accounts accounts_of_memo(const nv_block& m) {
  return {.noted = nv::text::sold_there,
          .centres = nv::value::centres,
          .postings = {nv::text::sales_posting, nv::text::cost_posting, nv::text::stock_posting},
          .head = m.own.centres,
          .of_lines = {m.at.sales_account, m.at.cost_account, m.at.stock_account},
          .of_foot = {m.at.receivable_account, m.own.tax_account, m.own.cash_account}};
}

void note_where_sold(const filing& f) {
  const record_buffer* const memo = f.old_record.get();
  const record_ptr sale = sale_of_voided(memo);
  if (!sale) return;
  const nv_block& m = invoice_of(f.notes);
  std::vector<int> lines = credited_parts(m, sale.get()).lines_back(m, memo, [&](int line) {
    const int posting = posting_in(memo, nv::text::sales_posting, line);
    return posted_account(f.journal.get(), posting).centres[0];
  });
  lines.erase(lines.begin());
  note_accounts(f, accounts_of_memo(m), lines);
}

// The invoice's lines above may have come or gone since.
void go_where_sold(const filing& f) {
  const record_ptr sale = sale_of_voided(f.old_record.get());
  if (!sale) return;
  const memo_accounts accounts = accounts_of_memo(invoice_of(f.notes));
  std::vector<int> lines = noted_lines(f, accounts);
  for (int n = 1; int& line : lines) {
    const mlDMA item = occ_value(f.old_record.get(), nv::value::item, n++);
    if (line && occ_value(sale.get(), nv::value::item, line) != item)
      line = occ_locate_value(sale.get(), nv::value::item, item);
  }
  go_where_sold(f, accounts, lines);
}

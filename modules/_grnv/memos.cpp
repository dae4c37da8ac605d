// What becomes of an invoice's credit memos when it is put right: they go on bringing back what it has sold
// to where that was sold.
#include "get/common.h"
#include "grkit/line_worth.h"
#include "grkit/packages.h"
#include "modules/document/payments.h"
#include "modules/seed_sales/credited.h"
#include "modules/selling/credited_accounts.h"
#include "storing.h"
#include "tables/tj.h"

using text = seed_invoice::text;
using value = seed_invoice::value;

namespace {

// The line keeps only the number of a journal line, so the record and the journal passed in must
// belong to the same state of the invoice.
composite_account posted_on(const record_buffer* invoice, const record_buffer* journal, int posting, int line) {
  return posted_account(journal, posting_in(invoice, posting, line));
}

// It only borrows both pointers, which must outlive it. A memo can stand in it as well: that is
// how `follow` reads the fee the memo itself has posted.
struct posted_invoice {
  const record_buffer *record, *journal;
};

// That `from` has, by the unit in which the memo's line brings it back.
amount fee_for(const record_buffer* memo, int line, const posted_invoice& invoice, int from) {
  const mlDMA lot = occ_value(memo, value::lot, line);
  const seed_goods goods(lot ? lot : occ_value(memo, value::variety, line), memo->database);
  // The unit and package come from the memo's line whichever document the fee is read from, so the
  // fees that `follow` compares are all by the same unit.
  const seed_unit unit{text_in(memo, text::unit, line),
                       SeparateHowpak(text_in(memo, text::package, line)).package};
  return fee_posted(invoice.record, invoice.journal, from, unit, goods);
}

// A memo whose trait fees follow those of its invoice. One that somebody has typed on the memo stays.
struct memo_with_fees {
  memo_with_fees(int db, mlDMA address)
      : record(lock_of(db, T_SEED_INVOICE, address)),
        journal(lock_of(db, T_TJ, occ_value(record.get(), value::journal, 1))),
        entry{.lines = postings_in(journal.get())} {}

  // Changes the journal line that this line already points at, whose account then stays, or adds
  // one and notes its number. Numbers count from 1: with 5 postings, 3 changes `lines[2]`, while 0
  // or 6 adds a new one on `a`.
  void post(int posting, int line, const composite_account& a, amount debit) {
    const auto n = static_cast<std::size_t>(number_in(record.get(), posting, line));
    if (n && n <= entry.lines.size())
      entry.lines[n - 1].amount = debit;
    else
      put_number_in(record.get(), posting, line, entry.add(a, debit));
  }

  // True: the line takes another fee back from now on.
  bool follow(int line, const posted_invoice& before, const posted_invoice& now) {
    const record_buffer* const memo = record.get();
    const int from = line_credited(before.record, memo, line), to = line_credited(now.record, memo, line);
    // Without a counterpart on the invoice both before and now, there is no fee to compare with.
    if (!from || !to) return false;
    const auto cents = [&](amount fee) {
      return rounded_product(fee, shipped_quantity(memo, line), units_in_cent * exact_units);
    };
    // Amounts are compared in whole cents, and one cent apart still counts as equal.
    constexpr amount rounding = 1;
    const amount fee = fee_for(memo, line, now, to), worth = cents(fee),
                 taken = cents(fee_for(memo, line, {memo, journal.get()}, line)),
                 charged = cents(fee_for(memo, line, before, from));
    // If the memo took 500 cents where the invoice had charged 520, its fee was typed and stays.
    // If both were 500 and the invoice now comes to 501, nothing changes; at 530 the memo follows.
    if (std::abs(charged - taken) > rounding || std::abs(worth - taken) <= rounding) return false;
    // Income and expense get opposite amounts, so the two cancel out within the entry.
    post(text::freight_income_posting, line,
         posted_on(now.record, now.journal, text::freight_income_posting, to), -worth);
    post(text::freight_expense_posting, line,
         posted_on(now.record, now.journal, text::freight_expense_posting, to), worth);
    put_number_in(record.get(), text::trait_fee, line, rounded_quotient(fee, exact_units));
    return true;
  }

  bool write() {
    // The head must be read before `journal.release()` gives the journal away, which also means
    // that this can be called only once. The record goes last, and only if the entry was posted,
    // since it holds the numbers of added postings.
    const posting_head head = head_of_entry(journal.get());
    const int db = record->database;
    return post_entry(db, head_of(record.get())->address, entry, head, journal.release()) &&
           rcwrtd(db, record);
  }

  // The order of these members matters: `entry` is filled from `journal`, which must be there
  // first.
  record_ptr record, journal;
  journal_entry entry;
};

bool follow_fees(const filing& f, const record_buffer* former_journal) {
  // An invoice stored for the first time has no earlier fees to compare with.
  if (!f.old_record) return true;
  const record_ptr journal = journal_of(f.record.get());
  for (const record_ptr& stored : memos_on(f.record.get())) {
    if (!occ_value(stored.get(), value::journal, 1)) continue;  // it has posted nothing
    memo_with_fees memo(f.notes.database, head_of(stored.get())->address);
    if (!memo.record || !memo.journal) return false;
    // When periods are kept, a memo dated outside is passed over, and this doesn't count as a
    // failure.
    if (keeps_to_period(f.notes) && outside_period(day_in(memo.journal.get(), tj::fixed::date))) continue;
    // Each line is followed, even after one has changed, and the memo is then written once for all
    // of them.
    bool follows = false;
    for (int line = occ_count_values(memo.record.get(), value::variety); line; --line)
      follows |= memo.follow(line, {f.old_record.get(), former_journal}, {f.record.get(), journal.get()});
    if (follows && !memo.write()) return false;
  }
  return true;
}
}

// Accounts are moved first; the fees follow only if that succeeded.
bool move_memos(const filing& f, const record_buffer* former_journal) {
  const record_buffer *const before = f.old_record.get(), *const now = f.record.get();
  const record_ptr journal = journal_of(now);
  const auto corrected = [&](const record_buffer* memo, int line,
                             mlDMA account) -> std::optional<corrected_account> {
    const int from = line_credited(before, memo, line), to = line_credited(now, memo, line);
    // The first posting that matches decides, so an account used for both sales and stock is
    // treated as that of sales.
    for (const int posting : {text::sales_posting, text::cost_posting, text::stock_posting,
                              text::freight_income_posting, text::freight_expense_posting}) {
      if (!from || !to) break;
      corrected_account moved{posted_on(before, former_journal, posting, from),
                              posted_on(now, journal.get(), posting, to)};
      // Passes over a posting if the invoice didn't have it on this account before, or has no
      // account for it now.
      if (moved.before.account != account || !moved.now.account) continue;
      // Of costs and fees, the memo has the accounts from its seed, and only the departments from the invoice.
      if (posting != text::sales_posting) moved.now.account = account;
      return moved;
    }
    return {};
  };
  return follow_sale(f, {.centres = seed_invoice::value::centres,
                         .tax_name = seed_invoice::text::tax_name,
                         .of_line = corrected}) &&
         follow_fees(f, former_journal);
}

// While a memo is void --------------------------------------------------------------------------------------

static memo_accounts accounts_of_memo(const invoice_block& m) {
  // `postings` and `of_lines` run in the same order: the third of each is for stock.
  return {.noted = text::sold_there,
          .centres = seed_invoice::value::centres,
          .postings = {text::sales_posting, text::cost_posting, text::stock_posting,
                       text::freight_income_posting, text::freight_expense_posting},
          .head = m.own.centres,
          .of_lines = {m.at.account, m.own.cost_account, m.own.stock_account, m.own.fee_income,
                       m.own.fee_expense},
          .of_foot = {m.at.receivable_account, m.own.tax_account, m.own.cash_account}};
}

static std::vector<int> lines_credited(const record_buffer* memo) {
  const record_ptr sale = sale_of_voided(memo);
  std::vector<int> lines;
  for (int line = 1; sale && line <= column(memo, text::sales_posting).lines(); ++line)
    lines.push_back(line_credited(sale.get(), memo, line));
  return lines;
}

void note_where_sold(const filing& f) {
  note_accounts(f, accounts_of_memo(invoice_of(f.notes)), lines_credited(f.old_record.get()));
}

// The trait fees, too, may have been put right on the invoice meanwhile.
static void take_fees_of_sale(const filing& f, const std::vector<int>& lines) {
  const invoice_block& m = invoice_of(f.notes);
  const record_buffer* const memo = f.old_record.get();
  const record_ptr sale = sale_of_voided(memo), journal = journal_of(sale.get());
  const field fees = m.own.fee.in(f.screen.get()), exact_fees = m.own.exact_fee.in(f.screen.get());
  for (int line = 1; line <= std::ssize(lines); ++line) {
    const int sold = lines[line - 1];
    // Several line numbers are separated by spaces, as in "2 5"; such a line has no single fee to
    // take over.
    const bool has_fee = number_in(memo, text::freight_income_posting, line),
               was_on_several = get::holds(text_in(memo, text::credited_lines, line), " ");
    // A typed fee stays, and a line that had posted none gets none.
    if (!sold || !has_fee || was_on_several || is_typed(fees, line)) continue;
    const amount fee = fee_for(memo, line, {sale.get(), journal.get()}, sold);
    // The rounded fee goes to both the screen and the record being stored, so that they agree; the
    // exact one is kept beside it on the screen.
    fees.put_amount(rounded_quotient(fee, exact_units), line);
    exact_fees.put_amount(fee, line);
    put_number_in(f.record.get(), text::trait_fee, line, rounded_quotient(fee, exact_units));
  }
}

// The lines are looked up once, from the voided memo as it was stored, and serve for both the fees
// and the accounts.
void go_where_sold(const filing& f) {
  const std::vector<int> lines = lines_credited(f.old_record.get());
  take_fees_of_sale(f, lines);
  go_where_sold(f, accounts_of_memo(invoice_of(f.notes)), lines);
}

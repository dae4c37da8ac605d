// A month of the whole firm: four stations do all kinds of work at once, by chance, and now and then one of
// them is switched off. Whatever they do, the balance sheet balances, and what customers and vendors owe, the
// stock, the work in progress and the payroll's liabilities are each what their accounts say. At its end all
// employees are paid, the next month is opened, and the balance sheet is printed. What is done then leaves
// the closed month as it was. With TEST_SECONDS each goes on for that long; TEST_SEED chooses another run.
#include <regex>

#include "jobcost/charges.h"
#include "payroll/paycheck.h"
#include "tests/fixtures/clerks/at_once.h"
#include "tests/fixtures/clerks/counter.h"
#include "tests/fixtures/clerks/jobs.h"
#include "tests/fixtures/clerks/journal.h"
#include "tests/fixtures/clerks/payments.h"
#include "tests/fixtures/clerks/payroll.h"
#include "tests/fixtures/clerks/purchases.h"
#include "tests/fixtures/clerks/sales.h"
#include "tests/fixtures/print_service.h"

namespace {

constexpr int stations = 4;

// Does everything. Only two people enter tickets: each employee that is paid by them has one who does.
struct station : clerk {
  sales_clerk sales{firm, garden_supplies, 1, place, of};
  buyer purchases{firm, 2, place, of};
  bookkeeper journal{firm, 3, place, of};
  cashier payments{firm, 4, place, of};
  foreman jobs{firm, 5, place, of};
  counter_clerk counter{firm, 8, place, of};
  paymaster payroll{firm, 6, place % 2, 2};
  std::string today = "06152026";

  station(const invoices& at, std::size_t n) : clerk(at, 7, n, stations) { purchases.order = "3002"; }

  std::string deed() {
    switch (roll(place < 2 ? 11 : 10)) {
      case 0:
      case 1:
      case 2: return sales.deed();
      case 3:
      case 4: return purchases.deed();
      case 5: return journal.deed();
      case 6: return payments.deed();
      case 7: return jobs.deed();
      case 8:
      case 9: return counter.deed();
      default: return payroll.deed();
    }
  }
  std::string day(int deeds) {
    sales.begin_sitting();
    purchases.begin_sitting();
    journal.begin_sitting();
    payments.begin_sitting();
    counter.begin_sitting();
    payroll.begin_sitting();
    std::string steps = "today " + today +
                        "\npass outside current period | N\npass Filing broke off\n"
                        "pass Another user has just changed\n" +
                        sales.may_hear + purchases.may_hear + journal.may_hear + payments.may_hear +
                        jobs.may_hear + counter.may_hear + payroll.may_hear();
    while (deeds--) steps += deed() + "press F9\n";
    return steps + jobs.bill() + "wait 300\n";
  }
};

struct month : invoice {
  amount stock_apart = 0;

  amount moved(const std::vector<std::string>& numbers) const {
    figures all = accounts();
    amount sum = 0;
    for (const std::string& number : numbers) sum += all[number];
    return sum;
  }
  amount stock_missing_in_ledger() const {
    return worth_of_stock() - moved({"1200", "1210", "1220", "1230", "1240"});
  }

  // A layaway isn't in the books before it is delivered.
  bool counts(const record_buffer* invoice) const {
    return invoice && !sales_clerk::is(invoice, nv::flags::voided | nv::flags::as_ordered);
  }

  // What was charged, less what was paid of it. What a memo takes off the account, its invoice shows as paid,
  // also while that is a layaway.
  amount open_invoices() const {
    amount open = -paid_on_account(T_CR, "1100", -1);
    for (const mlDMA at : all(T_INVOICE)) {
      const record_ptr r = read_of(db, T_INVOICE, at);
      if (!counts(r.get()))  // its receipts stay, to the customer's credit
        open += posted(r.get(), nv::text::cash_posting) - fixed_int(r.get(), nv::fixed::paid);
      if (!counts(r.get())) continue;
      if (sales_clerk::is(r.get(), nv::flags::credit_memo) &&
          read_of(db, T_INVOICE, occ_value(r.get(), nv::value::credited, 1)))
        continue;
      open += posted(r.get(), nv::text::account_posting) + posted(r.get(), nv::text::cash_posting) -
              fixed_int(r.get(), nv::fixed::paid);
    }
    return open;
  }
  amount open_bills() const {
    amount open = -paid_on_account(T_CD, "2010", 1);
    for (const mlDMA at : all(T_VB)) {
      const record_ptr r = read_of(db, T_VB, at);
      if (!(fixed_int(r.get(), vb::fixed::flags) & vb::flags::voided))
        open -= posted(r.get(), vb::text::account_posting);
      open -= fixed_int(r.get(), vb::fixed::paid);
    }
    return open;
  }
  amount unbilled_charges() const {
    amount open = 0;
    for (const mlDMA job : all(T_JOB))
      for_each_charging(db, read_of(db, T_JOB, job).get(), [&](const charging_document& d) {
        for (const job_charge& line : d.lines)
          open += counts(read_of(db, T_INVOICE, line.invoice).get()) ? 0 : line.booked;
      });
    return open;
  }
  // What statements of June show.
  figures posted_by_june() const {
    figures found;
    for (const mlDMA at : all(T_TJ)) {
      const record_ptr journal = read_of(db, T_TJ, at);
      const bool counts = day_in(journal.get(), tj::fixed::date) <= date_text_to_day("06302026") &&
                          !(fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided);
      for (int n = counts ? occ_count(journal.get(), tj::text::amount) : 0; n; --n)
        add(found, name_of(T_GL, occ_value(journal.get(), tj::value::account, n)),
            number_in(journal.get(), tj::text::amount, n));
    }
    return found;
  }

  // Withheld for others, and the employer's own share, less what was paid of it, by account.
  figures owed_by_payroll() const {
    figures owed;
    const auto add_to = [&](const composite_account& account, amount value) {
      const std::string number = name_of(T_GL, account.account);
      if (number.starts_with("22")) add(owed, number, -value);
    };
    for (const mlDMA at : all(T_PY)) {
      const record_ptr r = read_of(db, T_PY, at);
      if (fixed_int(r.get(), py::fixed::flags) & py::flags::voided) continue;
      const paycheck check = read_paycheck(db, r.get(), journal_of(r.get()).get());
      for (const paycheck_tax& tax : check.taxes) {
        add_to(tax.account, tax.withheld);
        add_to(tax.owed, tax.employer);
      }
      for (const auto* lines : {&check.before_tax, &check.after_tax, &check.employer})
        for (const deduction_line& line : *lines) add_to(line.owed, line.value);
    }
    for (const mlDMA at : all(T_CD)) {
      const record_ptr r = read_of(db, T_CD, at), journal = journal_of(r.get());
      if (fixed_int(r.get(), cd::fixed::flags) & cd::flags::voided) continue;
      for (int n = occ_count(journal.get(), tj::text::amount); n; --n)
        add_to({occ_value(journal.get(), tj::value::account, n)},
               -number_in(journal.get(), tj::text::amount, n));
    }
    return owed;
  }

  void expect_books_agree() const {
    EXPECT_EQ(company.check(), "");
    EXPECT_EQ(moved({"1100"}), open_invoices());
    EXPECT_EQ(-moved({"2010"}), open_bills());
    EXPECT_EQ(stock_missing_in_ledger(), stock_apart);
    EXPECT_EQ(moved({"1250", "1255"}), unbilled_charges());
    figures payroll = accounts();
    std::erase_if(payroll, [](const auto& account) { return !account.first.starts_with("22"); });
    EXPECT_EQ(payroll, owed_by_payroll());
  }

  void end_month() const {
    const std::size_t paid = all(T_PY).size();
    ASSERT_EQ(company.play(
                  "today 06302026\npass BOTH a timeticket\npass also settle taxes\nopen PYBATCH\npress F4\n"
                  "press F10\nmessage File now\nanswer YES\n"
                  "message numbers were assigned\nanswer\nexpect CN empty\npress F9\n"
                  "open PERIOD\nenter 06012026 | 06302026\npress F5\nexpect LAST = 07312026\npress F10\n"
                  "open STATEMENT\nenter BALANCE | 06302026\npress F3 F9\nexpect menu"),
              "");
    EXPECT_GT(all(T_PY).size(), paid + 5);
    expect_books_agree();
    std::string sheet;
    for (const auto& printed : std::filesystem::directory_iterator(company.folder / "Documents"))
      sheet += text_of_pdf(printed.path());
    const auto total = [&](const char* of) {
      std::smatch found;
      std::regex_search(sheet, found, std::regex(std::string("Total ") + of + " +(-?[0-9,.]+)"));
      return found.str(1);
    };
    EXPECT_NE(total("assets"), "") << sheet;
    EXPECT_EQ(total("assets"), total("liabilities and equity")) << sheet;
  }
};

TEST_F(month, of_all_work_at_once_leaves_the_books_right) {
  hire(stations);
  for (const char* number : {"SHED", "FENCE"}) add_job(number);
  fill_lots(garden_supplies.goods);
  stock_apart = stock_missing_in_ledger();
  ASSERT_EQ(company.play(foreman::first_day()), "");
  ASSERT_EQ(company.play("open BQ\nenter IRONWOOD | 1000 | HOSE | 1000 | RAKE\n" + filed), "");
  station at[] = {{*this, 0}, {*this, 1}, {*this, 2}, {*this, 3}};
  work_at_once(company, at, 8, 3.5, [&] { expect_books_agree(); });
  if (HasFailure()) return;
  end_month();

  // Whatever is put right in July, also what June's goods have cost, is July's.
  const figures june = posted_by_june();
  for (station& s : at) s.today = "07152026";
  work_at_once(company, at, 8, 3.5, [&] {
    expect_books_agree();
    EXPECT_EQ(posted_by_june(), june);
  });
}

}

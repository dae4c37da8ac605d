// Paychecks worked out by hand from the rates of 2026, and what they leave with the employee.
#include "bookkit/bookkit.h"
#include "payroll/inside.h"
#include "postings/postings.h"
#include "station/tables.h"
#include "tables/timeticket.h"
#include "tables/tj.h"
#include "tests/fixtures/books.h"

namespace {

// The fixture makes books with one employee, Ann, and the accounts that a paycheck posts to. Its
// helpers are the steps of a check's life: computed works one out without filing it, file_check
// files it, take_back voids it, and faults compares the employee's totals with the checks on file.
struct payroll : books {
  mlDMA wages, bank, taxes, plans, expenses, ann, anns_name;
  record_ptr company;
  int filed = 0;

  void SetUp() override {
    books::SetUp();
    keep_tables();
    wages = add_account("6010");
    bank = add_account("1030", gl::flags::cash);
    taxes = add_account("2310");
    plans = add_account("2320");
    expenses = add_account("6020");
    // Every payroll account gets a number first, so that no posting lacks one. The places go by
    // twos, and the two accounts that the tests tell apart are put over it afterwards, so the
    // order matters.
    for (int place = defaults::accounts::wages; place < defaults::accounts::su_expense + 2; place += 2)
      put_default_account(db, place, taxes);
    put_default_account(db, defaults::accounts::wages, wages);
    put_default_account(db, defaults::accounts::payroll_cash, bank);
    put_default_text(db, defaults::settings::state, "IA");
    // This date says which year the employee's totals belong to. Checks of 2026 count in them; a
    // test that moves it to 2027 makes them another year's.
    put_default_text(db, defaults::settings::totals_reposted, "01022026");
    // Read after the defaults are put, so that the pay rules made from it know them.
    company.reset(rcone(db, defaults::record));
    anns_name = add(name::table, {"ANN", "Ann Baker"});
    ann = add(emp::table, {"ANN"});
    // The name and the employee are two records that point to each other. Neither can name the
    // other before both have an address.
    edit(anns_name, [&](record_buffer* r) { occ_put_value(r, name::value::employee, 1, ann); });
    edit(ann, [&](record_buffer* r) { occ_put_value(r, emp::value::name, 1, anns_name); });
  }

  struct formula {
    const char *type, *text, *flags = "", *limit = "", *taken = "", *payrolls = "";
  };
  void pays_for(const std::vector<formula>& lines) {
    edit(ann, [&](record_buffer* r) {
      int n = 0;
      for (const formula& line : lines) {
        ++n;
        occ_put_text2(r, emp::text::deduction_type, n, line.type);
        occ_put_text2(r, emp::text::deduction_formula, n, line.text);
        occ_put_text2(r, emp::text::deduction_flags, n, line.flags);
        occ_put_text2(r, emp::text::deduction_limit, n, line.limit);
        occ_put_text2(r, emp::text::deduction_payrolls, n, line.payrolls);
        occ_put_text2(r, emp::text::deduction_taken, n, line.taken);
        occ_put_value(r, emp::value::deduction_account, 2 * n - 1, plans);
        occ_put_value(r, emp::value::expense_account, 2 * n - 1, expenses);
      }
    });
  }

  // Takes the employee as he stands for that day, not just as he is on file, since earlier checks
  // of the year decide what is still owed. change is called between beginning and computing, so it
  // can alter the wages that the taxes are then worked out from. Nothing is filed.
  paycheck computed(const char* day, bool batch = false, const std::function<void(paycheck&)>& change = {}) {
    const pay_rules rules = read_pay_rules(company.get(), batch);
    const record_ptr employee = employee_for_check(db, ann, date_text_to_day(day));
    paycheck check{.employee = ann, .check_day = date_text_to_day(day), .period_end = date_text_to_day(day)};
    begin_paycheck(check, rules, employee.get());
    if (change) change(check);
    EXPECT_EQ(compute_paycheck(check, rules, employee.get()), "");
    return check;
  }

  // The check is passed as a copy, so the same one can be filed twice under two numbers.
  mlDMA file_check(paycheck check) {
    check.number = std::to_string(++filed);
    const pay_rules rules = read_pay_rules(company.get());
    mlDMA at = 0;
    EXPECT_TRUE(all_or_nothing(db, [&] {
      // The empty record is written first because the check needs an address before its journal
      // and its ticket can refer to it. It is then read again, filled and written, all in one step
      // that is undone as a whole if store_paycheck fails.
      record_ptr first(rcalc(db, dadfil(db, py::table)));
      at = rcwrtd(db, first);
      const record_ptr r(rcredl(db, at));
      return store_paycheck(db, check, rules, r.get(), nullptr) && rcwrt(db, r.get());
    }));
    return at;
  }

  // The amounts are taken out of the employee's totals before the record is marked as voided. Both
  // changes to the check are made in the same buffer and written once.
  void take_back(mlDMA check) {
    record_ptr r(rcredl(db, check));
    EXPECT_TRUE(take_back_paycheck(db, r.get()));
    put_fixed_int(r.get(), py::fixed::flags, py::flags::voided);
    rcwrtd(db, r);
  }

  std::string faults() {
    std::string all;
    check_payroll(db, [&](const char* fault) { all += fault; });
    return all;
  }
};

using amounts = std::vector<amount>;

std::string trimmed_list(std::string column) {  // empty lines at its end are none
  // The lines of a list are divided by FF, so a list of one line may read as 4300 with some FF
  // behind it. If there is nothing but FF, the search returns npos, and npos + 1 is 0, which
  // erases everything.
  column.erase(column.find_last_not_of('\xFF') + 1);
  return column;
}

TEST_F(payroll, paychecks_come_out_as_worked_out_by_hand) {
  // clang-format off
  const struct {
    // Amounts are cents and hours are hundredths: 245000 is 2,450.00 and 8000 is 80 hours. In the
    // first case 2,450.00 less 210.15, 151.90, 35.53 and 74.10 leaves 1,978.32. In the last one a
    // loan of 50.00 is cut to the 30.00 that are still owed, and the health line takes nothing
    // from the net.
    const char* what;
    const char *filing, *state_filing, *period;
    amount salary, hourly, hours;  // cents, hundredths
    amount gross_before;           // of the year
    std::vector<formula> lines;
    amounts withheld;  // FI, FC, ME, NV
    amounts employer;  // FC, ME, FC3, SU
    amount net;
  } checks[] = {
    // 63,700 a year, less 8,600: 1,240 + 12 % of 35,200 = 5,464 / 26. Iowa: 3.8 % of 50,700 / 26.
    {"a salary every two weeks",
     "S", "S", "B", 245000, 0, 8000, 0, {}, {21015, 15190, 3553, 7410}, {15190, 3553, 1470, 2450}, 197832},
    // 80 hours at 17.75. 36,920 a year, less 12,900: 10 % of 4,720 / 26. Iowa: 3.8 % of 10,920 / 26.
    {"by the hour, married",
     "M", "M", "B", 0, 1775, 8000, 0, {}, {1815, 8804, 2059, 1596}, {8804, 2059, 852, 1420}, 127726},
    // 63,700 less two allowances of 4,300: 2,480 + 12 % of 11,000 = 3,800 / 26.
    {"a W-4 of before 2020",
     "OM2", "M", "B", 245000, 0, 8000, 0, {}, {14615, 15190, 3553, 5510}, {15190, 3553, 1470, 2450}, 206132},
    // 1,500 are left up to 184,500, and nothing of the two bases for unemployment.
    {"Social Security up to its wage base",
     "S", "S", "W", 500000, 0, 4000, 18300000, {}, {104815, 9300, 7250, 18050}, {9300, 7250, 0, 0}, 360585},
    // 2,000 lie above 200,000: 0.9 % more, from the employee alone.
    {"Medicare above 200,000, second job ticked",
     "HX", "H", "M", 300000, 0, 0, 19900000, {}, {22450, 0, 6150, 5225}, {0, 4350, 0, 0}, 266175},
    {"unemployment up to 7,000",
     "S", "S", "W", 100000, 0, 4000, 680000, {}, {7808, 6200, 1450, 2850}, {6200, 1450, 120, 1000}, 81692},
    // Both income taxes count 1,900, all else 2,000.
    {"a 401(k) of 5 %",
     "S", "S", "S", 200000, 0, 0, 0, {{"B", "5%", "A"}}, {13717, 12400, 2900, 5162}, {12400, 2900, 1200, 2000}, 155821},
    // All but the state's unemployment count 950.
    {"a cafeteria plan",
     "S", "S", "M", 100000, 0, 0, 0, {{"B", "50", "B"}}, {0, 5890, 1378, 0}, {5890, 1378, 570, 1000}, 87732},
    // 120 of 150 are paid back already; the employer's part costs the employee nothing.
    {"a loan up to its limit, and a health line",
     "S", "S", "M", 100000, 0, 0, 0, {{"A", "50", "", "15000", "12000"}, {"H", "200"}}, {0, 6200, 1450, 0}, {6200, 1450, 600, 1000}, 89350},
  };
  // clang-format on
  for (const auto& c : checks) {
    // Every case sets all of these fields, zeros as well, so that no salary or rate is left over
    // from the case before.
    edit(ann, [&](record_buffer* r) {
      occ_put_text2(r, emp::text::allowances, 1, c.filing);
      occ_put_text2(r, emp::text::allowances, 2, c.state_filing);
      occ_put_text2(r, emp::text::pay_period, 1, c.period);
      put_fixed_int(r, emp::fixed::salary, c.salary);
      put_fixed_int(r, emp::fixed::hourly_rate, c.hourly);
      put_fixed_int(r, emp::fixed::standard_hours, c.hours);
      put_fixed_int(r, emp::fixed::gross, c.gross_before);
    });
    pays_for(c.lines);
    // A batch may not differ from a single check as long as the pay covers the taxes, which it
    // does in all these cases.
    for (const bool batch : {false, true}) {
      const paycheck check = computed("06152026", batch);
      const auto& tax = check.taxes;
      EXPECT_EQ((amounts{tax[FI].withheld, tax[FC].withheld, tax[ME].withheld, tax[NV].withheld}), c.withheld)
          << c.what;
      EXPECT_EQ((amounts{tax[FC].employer, tax[ME].employer, tax[FC3].employer, tax[SU].employer}),
                c.employer)
          << c.what;
      EXPECT_EQ(check.net, c.net) << c.what;
    }
  }
}

// The federal tax of 2,450.00 every two weeks is 210.15.
TEST_F(payroll, an_employee_can_have_more_or_less_withheld) {
  edit(ann, [&](record_buffer* r) {
    put_fixed_int(r, emp::fixed::salary, 245000);
    occ_put_text(r, emp::text::pay_period, 1, "B");
  });
  // A sign adds or takes off cents, but not below zero. *110 takes 110 percent: 231.165, which
  // comes to 231.16. /50 divides by 50 percent, which doubles the tax to 420.30, and /0 leaves it
  // as it was. A plain number takes the place of the tax.
  const std::pair<const char*, amount> adjustments[] = {{"+500", 21515}, {"-500", 20515}, {"-99900", 0},
                                                        {"*110", 23116}, {"/50", 42030},  {"/0", 21015},
                                                        {"900", 900}};
  for (const auto& [text, expected] : adjustments) {
    edit(ann, [&](record_buffer* r) { occ_put_text2(r, emp::text::federal_adjustment, 1, text); });
    EXPECT_EQ(computed("06152026").taxes[FI].withheld, expected) << text;
  }
}

TEST_F(payroll, taxes_take_no_more_than_the_pay_but_in_a_batch) {
  const std::string before = tax_table_text(db, "FED");
  // The rates are made so high that 100.00 of pay can't cover them: 30.00, 50.00 and 40.00 come to
  // 120.00. The table is replaced by giving the text that stood there before.
  ASSERT_EQ(put_tax_table(
                db, "FED", before,
                "valid 2026-01-01 2026-12-31\nkind FI\nrate 30\nkind FC\nrate 50 50\nkind ME\nrate 40 40\n"),
            "");
  edit(ann, [&](record_buffer* r) { put_fixed_int(r, emp::fixed::salary, 10000); });
  const paycheck check = computed("06152026"), batch = computed("06152026", true);
  // After 30.00 and 50.00 there are 20.00 left, so the third tax gets 20.00 of its 40.00. A batch
  // takes the full 40.00 and lets the net fall to -20.00, and there the employer's state tax is
  // counted as well.
  EXPECT_EQ(check.taxes[ME].withheld, 2000);
  EXPECT_EQ(check.taxes[SU].employer, 0) << "no tax behind it is due";
  EXPECT_EQ(check.net, 0);
  EXPECT_EQ(batch.taxes[ME].withheld, 4000);
  EXPECT_EQ(batch.taxes[SU].employer, 100);
  EXPECT_EQ(batch.net, -2000);
  // The rate has four decimals, so -1000000 is -100.00. A check that takes back wages has no tax
  // to give back here, and its net is the whole amount.
  const paycheck taken_back = computed("06152026", false, [](paycheck& c) { c.wages[0].rate = -1000000; });
  EXPECT_EQ(taken_back.taxes[FI].withheld, 0);
  EXPECT_EQ(taken_back.net, -10000);
  // The changed tables are kept beside the books, under the same name with .taxes for its last
  // four characters. They are removed so that they don't outlive the test.
  std::filesystem::remove_all(file.substr(0, file.size() - 4) + ".taxes");
}

TEST_F(payroll, what_a_check_adds_is_taken_back_to_the_cent) {
  edit(ann, [&](record_buffer* r) {
    put_fixed_int(r, emp::fixed::hourly_rate, 2000);
    put_fixed_int(r, emp::fixed::standard_hours, 8000);
    put_number_in(r, emp::text::vacation_balance, 1, 4000);
  });
  // The lines cover different ways in which a check leaves something with the employee: a
  // deduction before tax, a loan of 150.00 in parts of 100.00, an hour of vacation earned for each
  // 20 worked, vacation paid by a formula, and a line for the second check of a month.
  pays_for({{"B", "5%", "A"},
            {"A", "100", "", "15000"},
            {"V", "HOURS/20", "", "", "4000"},
            {"E", "30"},
            {"W", "VACATION(25)"},
            {"A", "7", "", "", "", "2"}});
  // Puts what a check changes in the employee's record into one string, so that before and after
  // can be compared at once. Empty lines at the end of a list are cut off, since a list that has
  // grown and been emptied again is the same to the reader.
  const auto state = [&] {
    using text = emp::text;
    const record_ptr r(rcred(db, ann));
    std::string all;
    for (const int field : {text::vacation_balance, text::deduction_taken, text::year_end_code,
                            text::year_end_amount, text::other_taken})
      all += trimmed_list(occ_text(r.get(), field, 0)) + "|";
    for (const fixed_place place :
         {emp::fixed::gross, emp::fixed::net, emp::fixed::last_check, emp::fixed::checks_this_month})
      all += std::to_string(fixed_int(r.get(), place)) + "|";
    return all;
  };
  const std::string blank = state();
  const paycheck first = computed("06052026");
  EXPECT_EQ(first.sums.gross, 162500) << "80 hours at 20.00 and 25.00 by a formula";
  const mlDMA at = file_check(first);
  const std::string after_first = state();
  EXPECT_EQ(figure(ann, emp::fixed::gross), 162500);
  EXPECT_EQ(figure(ann, emp::fixed::checks_this_month), 1);
  // 40 hours and 4 earned by 80 hours of work, less the 1 that was paid, are 43, or 4300.
  EXPECT_EQ(text_in(record_ptr(rcred(db, ann)).get(), emp::text::vacation_balance), "4300")
      << "an hour of vacation is paid";

  const paycheck second = computed("06192026");
  EXPECT_EQ(first.after_tax.size(), 1u);
  EXPECT_EQ(second.after_tax.size(), 2u) << "one line is taken from the month's second check alone";
  EXPECT_EQ(second.after_tax[0].value, 5000) << "of a loan of 150.00, 100.00 are paid back";
  const mlDMA later = file_check(second);
  EXPECT_EQ(figure(ann, emp::fixed::checks_this_month), 2);
  // The loan is paid back with the second check, and this is the first check of July, so neither
  // line takes anything.
  EXPECT_EQ(computed("07032026").after_tax.size(), 0u);
  EXPECT_EQ(faults(), "");
  // The gross is spoiled on purpose. That the mending restores it, and all else, is seen below,
  // where taking back the second check must give the very state after the first.
  edit(ann, [&](record_buffer* r) { put_fixed_int(r, emp::fixed::gross, 1); });
  EXPECT_EQ(faults(), "The totals of employee ANN aren't those of the year's paychecks.");
  EXPECT_EQ(mend_payroll(db, [](const char*) {}), 0);

  // It is read as it was filed.
  const record_ptr stored(rcred(db, later)),
      journal(rcred(db, occ_value(stored.get(), py::value::journal, 1)));
  const paycheck read = read_paycheck(db, stored.get(), journal.get());
  EXPECT_EQ(read.net, second.net);
  EXPECT_EQ(read.wages.size(), second.wages.size());
  // The journal's amounts have signs, and a check that is posted whole adds up to zero.
  amount sum = 0;
  for (int n = 1; n <= occ_count(journal.get(), tj::text::amount); ++n)
    sum += number_in(journal.get(), tj::text::amount, n);
  EXPECT_EQ(sum, 0);

  // The checks are taken back in reverse order, and each time the state must be the one noted
  // before that check was filed, down to the loan, the leave and the last check's date.
  take_back(later);
  EXPECT_EQ(state(), after_first);
  EXPECT_TRUE(repost_payroll(db, 2026));
  EXPECT_EQ(state(), after_first) << "reposting changes nothing";
  take_back(at);
  EXPECT_EQ(state(), blank);
}

TEST_F(payroll, wages_are_shared_out_as_the_company_wants) {
  edit(ann, [&](record_buffer* r) {
    put_fixed_int(r, emp::fixed::hourly_rate, 1000);
    put_fixed_int(r, emp::fixed::standard_hours, 4000);
    // Wages under the code SHOP go to the account of the plans instead of the usual one.
    occ_put_text(r, emp::text::wage_code, 1, "SHOP");
    occ_put_value(r, emp::value::route_account, 1, plans);
  });
  pays_for({{"W", "50"}});
  using shares = std::vector<std::pair<mlDMA, amount>>;
  // The check has 40 hours at 10.00, 8 of SHOP at 10.00, boots for 20.00 and 50.00 by a formula.
  // With N, all but SHOP goes to the wages in one sum: 400.00, 20.00 and 50.00 are 470.00. The
  // other two ways keep a line for each and book the formula's 50.00 to its own expense account.
  const std::pair<char, shares> ways[] = {
      {'N', {{wages, 47000}, {plans, 8000}}},
      {'S', {{wages, 40000}, {plans, 8000}, {wages, 2000}, {expenses, 5000}}},
      {'Y', {{wages, 40000}, {plans, 8000}, {wages, 2000}, {expenses, 5000}}}};
  for (const auto& [detail, expected] : ways) {
    pay_rules rules = read_pay_rules(company.get());
    // The way is set in this copy of the rules, so the company's record needn't be changed for
    // each case.
    rules.detail = detail;
    const record_ptr employee = employee_for_check(db, ann, date_text_to_day("06152026"));
    paycheck check{.employee = ann, .check_day = date_text_to_day("06152026")};
    begin_paycheck(check, rules, employee.get());
    check.wages.push_back({800, true, 100000, 0, "Shop", "", "SHOP"});
    check.wages.push_back({0, false, 200000, pay_kind::reimbursement, "Boots"});
    EXPECT_EQ(compute_paycheck(check, rules, employee.get()), "");
    shares found;
    for (const distribution_line& line : check.distribution)
      found.push_back({line.account.account, line.value});
    EXPECT_EQ(found, expected) << detail;
  }
}

TEST_F(payroll, an_employees_second_check_of_a_batch_knows_the_first) {
  edit(ann, [&](record_buffer* r) { put_fixed_int(r, emp::fixed::salary, 600000); });
  pays_for({{"A", "100", "", "15000"}, {"A", "7", "", "", "", "2"}});
  const std::uint16_t day = date_text_to_day("06152026");
  const pay_rules rules = read_pay_rules(company.get(), true);
  // The employee is read once, before both checks, and neither of them is filed. What the second
  // knows of the first comes from this buffer alone.
  const record_ptr employee = employee_for_check(db, ann, day);
  const auto next = [&] {
    paycheck check{.employee = ann, .check_day = day};
    begin_paycheck(check, rules, employee.get());
    EXPECT_EQ(compute_paycheck(check, rules, employee.get()), "");
    // Adds the check to the employee in memory, which is what filing would do to the record.
    // Without it the second check would take 100.00 for the loan again and start at the beginning
    // of the 7,000.
    count_in(employee.get(), check);
    return check;
  };
  const paycheck first = next(), second = next();
  EXPECT_EQ(first.sums.after_tax, 10000);
  EXPECT_EQ(second.sums.after_tax, 5700)
      << "50.00 are left of the loan, and 7.00 are for the second of a month";
  // The first check counts 6,000.00 and pays 36.00, and the second has 1,000.00 left and pays
  // 6.00.
  EXPECT_EQ(first.taxes[FC3].employer + second.taxes[FC3].employer, 4200) << "0.6 % of 7,000";
}

// A stub that is printed once more says what it said when the check was paid.
TEST_F(payroll, a_check_knows_what_its_year_and_leave_were) {
  edit(ann, [&](record_buffer* r) {
    put_fixed_int(r, emp::fixed::hourly_rate, 2000);
    put_fixed_int(r, emp::fixed::standard_hours, 8000);
    put_number_in(r, emp::text::vacation_balance, 1, 4000);
  });
  pays_for({{"V", "HOURS/20"}});
  std::vector<mlDMA> checks;
  // Two checks have the same day, so the day alone can't tell which came first. The second must
  // not count the third.
  for (const char* day : {"06052026", "06192026", "06192026", "07032026"})
    checks.push_back(file_check(computed(day)));
  // The line is named after the checks were paid, and their stubs must go on showing it without a
  // name.
  edit(ann, [&](record_buffer* r) { occ_put_text2(r, emp::text::deduction_name, 1, "Days off"); });
  const amount gross[] = {160000, 320000, 480000, 640000};
  for (std::size_t n = 0; n < checks.size(); ++n) {
    // employee_with gives the employee as he was with this check, not as he is now. Each check
    // adds 1,600.00 and 4 hours of leave, so the balances run 44, 48, 52 and 56 although the
    // record has the last one.
    const record_ptr check(rcred(db, checks[n])), employee = employee_with(db, check.get());
    EXPECT_EQ(fixed_int(employee.get(), emp::fixed::gross), gross[n]);
    EXPECT_EQ(number_in(employee.get(), emp::text::vacation_balance), 4400 + 400 * n);
    EXPECT_EQ(text_in(employee.get(), emp::text::deduction_name, 1), "");
  }
}

// Federal unemployment counts 7,000.00 of the year, Social Security 184,500.00, and Medicare 0.9 % more above
// 200,000.00: whichever checks are taken back and paid again, or not at all, the year owes the same.
TEST_F(payroll, the_checks_of_a_year_together_owe_what_its_limits_say) {
  // Wages are in cents and the rate has four decimals, hence the factor of 100.
  const auto pay = [&](const char* day, amount wages, bool batch) {
    return file_check(computed(day, batch, [&](paycheck& c) { c.wages[0].rate = wages * 100; }));
  };
  edit(ann, [&](record_buffer* r) { put_fixed_int(r, emp::fixed::salary, 300000); });
  // The amount paid again is 0 where the first check isn't replaced. In the second row two checks
  // of 3,000.00 stay, and 4,000.00 and 3,000.00 follow: 13,000.00 at 6.2 % are 806.00. In the
  // fourth, 400,000.00 owe 5,800.00 for Medicare and 0.9 % of 200,000.00 more, 7,600.00 together.
  const struct {
    amount wages, first_again, last, unemployment, social_security, medicare;
  } years[] = {
      {300000, 300000, 300000, 4200, 74400, 17400}, {300000, 400000, 300000, 4200, 80600, 18850},
      {300000, 50000, 300000, 4200, 58900, 13775},  {10000000, 10000000, 10000000, 4200, 1143900, 760000},
      {250000, 0, 100000, 3600, 37200, 8700},       {10000000, 0, 5000000, 4200, 1143900, 407500}};
  for (const bool batch : {false, true})
    for (const auto& year : years) {
      std::vector<mlDMA> checks;
      for (const char* day : {"01152026", "02152026", "03152026"})
        checks.push_back(pay(day, year.wages, batch));
      take_back(checks[0]);
      // The voided check leaves the list, so that the loop at the end doesn't take it back a
      // second time.
      checks.erase(checks.begin());
      if (year.first_again) checks.push_back(pay("01162026", year.first_again, batch));
      checks.push_back(pay("04152026", year.last, batch));
      EXPECT_EQ(figure(ann, emp::fixed::fc3), year.unemployment) << year.first_again;
      EXPECT_EQ(figure(ann, emp::fixed::fc_tax), year.social_security) << year.first_again;
      EXPECT_EQ(figure(ann, emp::fixed::me_tax), year.medicare) << year.first_again;
      EXPECT_EQ(faults(), "");
      // Each year must begin with empty totals, so all checks still standing are taken back.
      for (const mlDMA check : checks) take_back(check);
    }
}

// 0.6 % of 1,488.00 are 8.928, and 6.2 % of 33,333.33 are 2,066.66646: rounded each, a year's checks would
// come to 42.01 and 11,439.02.
TEST_F(payroll, checks_of_odd_amounts_come_to_the_limits_of_the_year_to_the_cent) {
  for (const auto& [wages, social_security] : {std::pair{148800, 55356}, {3333333, 1143900}}) {
    edit(ann, [&](record_buffer* r) { put_fixed_int(r, emp::fixed::salary, wages); });
    std::vector<mlDMA> checks;
    // For 1,488.00, four checks pay 8.93 each, 35.72 together, and the fifth pays the 6.28 that
    // are missing to 42.00 instead of a rounded 6.29. Social Security stays below its limit there
    // and is six times 92.26. The larger wages reach that limit in the sixth check.
    for (int month = 1; month <= 6; ++month)
      checks.push_back(file_check(computed(("0" + std::to_string(month) + "152026").c_str())));
    EXPECT_EQ(figure(ann, emp::fixed::fc3), 4200);
    EXPECT_EQ(figure(ann, emp::fixed::fc_tax), social_security);
    for (const mlDMA check : checks) take_back(check);
  }
}

// The first of three was replaced, and stands again after that: the next check gives back what the year has
// paid too much, and pays what it owes.
TEST_F(payroll, the_next_check_settles_the_taxes_of_one_that_stands_again) {
  const struct {
    amount wages, unemployment, social_security, medicare;
  } years[] = {{300000, 4200, 93000, 21750}, {10000000, 4200, 1143900, 995000}};
  for (const bool batch : {false, true})
    for (const auto& year : years) {
      edit(ann, [&](record_buffer* r) { put_fixed_int(r, emp::fixed::salary, year.wages); });
      std::vector<mlDMA> checks;
      const auto pay = [&](const paycheck& check) { checks.push_back(file_check(check)); };
      // Computed once and filed twice: when it stands again, it brings the taxes it had when no
      // other check was before it. In the first row it pays 18.00 of federal unemployment, and the
      // April check had by then made up for that with 18.00 of its own. So the year has 60.00
      // until May gives 18.00 back.
      const paycheck first = computed("01152026", batch);
      const mlDMA voided = file_check(first);
      for (const char* day : {"02152026", "03152026"}) pay(computed(day, batch));
      take_back(voided);
      pay(computed("04152026", batch));
      pay(first);
      const paycheck next = computed("05152026", batch);
      // taxes_settled_by names the taxes in which the next check makes up for others. The smaller
      // wages go past the limit of one tax alone; the larger go past those of all four.
      EXPECT_EQ(tax_names(taxes_settled_by(next, read_pay_rules(company.get(), batch))),
                year.wages == 300000 ? "Federal unemployment"
                                     : "Social Security, Medicare, Federal unemployment, State unemployment");
      pay(next);
      EXPECT_EQ(figure(ann, emp::fixed::fc3), year.unemployment);
      EXPECT_EQ(figure(ann, emp::fixed::fc_tax), year.social_security);
      EXPECT_EQ(figure(ann, emp::fixed::me_tax), year.medicare);
      EXPECT_EQ(faults(), "");
      for (const mlDMA check : checks) take_back(check);
    }
}

// Ann moves to Iowa, where 20,400.00 of the year count: 10,000.00 beyond the limit of Illinois change
// nothing. A check that was forgotten there leaves less for Iowa, which her next one settles.
TEST_F(payroll, who_moves_to_another_state_comes_to_its_limit_by_all_wages_of_the_year) {
  // Illinois gets a limit of 5,000.00 at 1 %, so that its tax is used up by the first check and
  // differs clearly from Iowa's.
  ASSERT_EQ(put_tax_table(db, "IL", tax_table_text(db, "IL"),
                          "valid 2026-01-01 2026-12-31\nkind SU\nrate 0 1.0\nlimit 5000\n"),
            "");
  edit(ann, [](record_buffer* r) { put_fixed_int(r, emp::fixed::salary, 500000); });
  // In April 15,000.00 of the year are behind her, and 5,000.00 more still fit below 20,400.00:
  // 50.00 are due. In May 400.00 are left, 4.00. With the late check of March 30, 20,000.00 were
  // earned before Iowa, which leaves 4.00 for it instead of the 54.00 paid, and July gives back
  // 50.00. The rows are in the order of filing, not of their days.
  const struct {
    const char *day, *state;
    amount due;
  } checks[] = {{"01152026", "IL", 5000}, {"02152026", "IL", 0},     {"03152026", "IL", 0},
                {"04152026", "IA", 5000}, {"05152026", "IA", 400},   {"06152026", "IA", 0},
                {"03302026", "IL", 0},    {"07152026", "IA", -5000}, {"08152026", "IA", 0}};
  for (const auto& [day, state, due] : checks) {
    edit(ann, [&](record_buffer* r) { occ_put_text(r, emp::text::state, 1, state); });
    const paycheck check = computed(day);
    EXPECT_EQ(check.taxes[SU].employer, due) << day;
    file_check(check);
  }
  EXPECT_EQ(faults(), "");
  std::filesystem::remove_all(file.substr(0, file.size() - 4) + ".taxes");
}

// Wages and a bonus on one day: what the month's first check pays is still the first one's when it's
// corrected.
TEST_F(payroll, a_corrected_check_keeps_its_place_among_those_of_its_day) {
  edit(ann, [&](record_buffer* r) { put_fixed_int(r, emp::fixed::salary, 100000); });
  const std::uint16_t day = date_text_to_day("06152026");
  const mlDMA checks[] = {file_check(computed("06152026")), file_check(computed("06152026"))};
  for (int before = 0; before < 2; ++before) {
    const record_ptr itself(rcred(db, checks[before]));
    // The check that is being corrected is passed along, so that it and those filed after it on
    // that day aren't counted. The first finds 0 checks of the month before it, and the second
    // finds 1.
    const record_ptr employee = employee_for_check(db, ann, day, itself.get());
    EXPECT_EQ(fixed_int(employee.get(), emp::fixed::checks_this_month), before);
  }
}

TEST_F(payroll, another_years_check_leaves_the_totals_alone_and_goes_by_its_own_year) {
  edit(ann, [&](record_buffer* r) { put_fixed_int(r, emp::fixed::salary, 1000000); });
  pays_for({{"A", "100", "", "15000"}});
  file_check(computed("03022026"));
  // The totals now belong to 2027, and reposting that year empties them, as all checks so far are
  // of 2026.
  put_default_text(db, defaults::settings::totals_reposted, "01022027");
  EXPECT_TRUE(repost_payroll(db, 2027));
  EXPECT_EQ(figure(ann, emp::fixed::gross), 0);
  // A check of the old year, written when the totals are already the new year's. It must look at
  // the checks of 2026 for the tax limits. The loan runs on over the years, and 50.00 of it are
  // left.
  const paycheck late = computed("12312026");
  EXPECT_EQ(late.after_tax[0].value, 5000);
  EXPECT_EQ(late.taxes[FC3].employer, 0) << "the 7,000 of 2026 are used up";
  file_check(late);
  EXPECT_EQ(figure(ann, emp::fixed::gross), 0);
  EXPECT_TRUE(repost_payroll(db, 2026));
  // When 2026 is reposted, the late check counts along with the first: two of 10,000.00.
  EXPECT_EQ(figure(ann, emp::fixed::gross), 2000000);
  EXPECT_EQ(faults(), "");
}

// Paychecks told no state once where the employee's record told none.
TEST_F(payroll, reposting_gives_older_checks_the_companys_state) {
  edit(ann, [&](record_buffer* r) { put_fixed_int(r, emp::fixed::salary, 4000000); });
  const mlDMA at = file_check(computed("03022026"));
  const std::string added = occ_text(record_ptr(rcred(db, at)).get(), py::text::added, 0);
  std::string older = added;
  // Takes out every IA. After an erasure the search goes on at the same place, because what
  // followed has moved up there.
  for (std::size_t state = 0; (state = older.find("IA", state)) != older.npos;) older.erase(state, 2);
  // If there had been nothing to take out, the rest of the test would prove nothing.
  ASSERT_NE(older, added);
  edit(at, [&](record_buffer* r) {
    occ_put_text2(r, py::text::state, 1, "");
    occ_put_text(r, py::text::added, 0, older.c_str());
  });
  EXPECT_NE(faults(), "");
  EXPECT_EQ(mend_payroll(db, [](const char*) {}), 0);
  const record_ptr now(rcred(db, at));
  EXPECT_EQ(text_in(now.get(), py::text::state), "IA");
  // The mended list must be the one that the check was filed with, so the state is back in every
  // line where it was.
  EXPECT_EQ(occ_text(now.get(), py::text::added, 0), added);
}

TEST_F(payroll, a_time_ticket_is_paid_once) {
  edit(ann, [&](record_buffer* r) { put_fixed_int(r, emp::fixed::hourly_rate, 2000); });
  record_ptr ticket(rcalc(db, dadfil(db, timeticket::table)));
  // The ticket names Ann by her name record, while the paycheck uses her employee record.
  occ_put_value(ticket.get(), timeticket::value::employee, 1, anns_name);
  occ_put_text(ticket.get(), timeticket::text::hours, 1, "1000");
  occ_put_text(ticket.get(), timeticket::text::rate, 1, "2000");
  const mlDMA at = rcwrtd(db, ticket);
  // Both are worked out before either is filed, so both count the same open ticket, 10 hours at
  // 20.00. Whichever is filed second has to notice that the ticket has been paid since.
  const paycheck one = computed("06052026"), other = computed("06052026");
  EXPECT_EQ(one.ticket, at);
  EXPECT_EQ(one.ticket_pay, 20000);
  const mlDMA check = file_check(one);
  EXPECT_EQ(open_ticket(db, anns_name), 0u);
  const pay_rules rules = read_pay_rules(company.get());
  // store_paycheck returns false for the second check, which makes the whole step fail and take
  // the empty paycheck record with it.
  EXPECT_FALSE(all_or_nothing(db, [&] {
    record_ptr first(rcalc(db, dadfil(db, py::table)));
    const record_ptr r(rcredl(db, rcwrtd(db, first)));
    return store_paycheck(db, other, rules, r.get(), nullptr);
  }));
  EXPECT_EQ(shown_texts(), "The time ticket has been paid by another paycheck.");
  // The ticket is found through the check that paid it, and is open for another paycheck again.
  EXPECT_TRUE(reopen_ticket(db, record_ptr(rcred(db, check)).get()));
  EXPECT_EQ(open_ticket(db, anns_name), at);
}

}

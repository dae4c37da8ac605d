// Employees: what their card keeps for the payroll, what it refuses, and rates that follow the company's
// decimals.
#include <gtest/gtest.h>
#include "get/get.h"
#include "masters/masters.h"
#include "tables/emp.h"
#include "tables/name.h"
#include "tests/fixtures/session.h"

namespace {

// The members are initialized in the order written, so company must stand above db and kind, which
// need it open. GoogleTest builds this fixture anew for each test, so what one test files on a
// card isn't there in the next.
struct employees : testing::Test {
  sample_company company;
  const int db = company.open();
  const master_kind& kind = *master_kind_named("EMP");

  // Finds and reads the card again on each call, so a check after change() sees what was filed,
  // not what was handed in.
  card of(const char* code) const { return read_card(db, kind, find_master(db, kind, code)); }
  // Takes two steps: the card's own record holds the address of a second record in its first
  // employee value, and that second one is returned. The inner records are temporaries that last
  // until the whole expression is done, so the pointers taken from them stay good.
  record_ptr record_of(const char* code) const {
    return record_ptr(
        rcred(db, occ_value(record_ptr(rcred(db, of(code).address)).get(), name::value::employee, 1)));
  }
  using changes = std::vector<std::pair<const char*, card_lines>>;
  // "", or the field that was refused.
  std::string change(const char* code, const changes& all) const {
    // The lines given replace a field whole, and fields that aren't named go back as they were
    // read. file_card gets both states of the card.
    const card before = of(code);
    card now = before;
    for (const auto& [label, lines] : all) now[label] = lines;
    const card_result filed = file_card(db, before, now);
    // An address of zero means refusal, and the text then joins field and line, as in "DEDFORM:2".
    return filed.address ? "" : filed.label + (":" + std::to_string(filed.line));
  }
};

TEST_F(employees, a_card_keeps_what_the_payroll_reads) {
  ASSERT_EQ(change("GUS", {{"FEDADJ", {"+5"}},
                           {"STATEADJ", {"*110"}},
                           {"LOCALADJ", {"12.5"}},
                           {"NOME", {"Y"}},
                           {"BANKACCT", {"700455102"}},
                           {"TAXACCT", {"", "", "2210.10"}},
                           {"DEDTYPE", {"A", "E"}},
                           {"DEDFORM", {"5%", "20"}},
                           {"DEDOWED", {"2240", "2240.20"}},
                           {"DEDCOST", {"", "6030.10"}}}),
            "");
  // Amounts are expected without their point, in hundredths: "+5" becomes "+500" and "12.5"
  // becomes "1250", while the factor "*110" stays as typed.
  const record_ptr gus = record_of("GUS");
  EXPECT_EQ(text_in(gus.get(), emp::text::federal_adjustment), "+500");
  EXPECT_EQ(text_in(gus.get(), emp::text::state_adjustment), "*110");
  EXPECT_EQ(text_in(gus.get(), emp::text::local_adjustment), "1250");
  EXPECT_EQ(fixed_int(gus.get(), emp::fixed::more_tax_status), emp::more_tax_status::no_me_tax);
  EXPECT_EQ(occ_value(gus.get(), emp::value::tax_account, emp::tax_account::me_2),
            defaccount("2210", nullptr));
  // The account was typed on the second line of DEDCOST but is expected at occurrence 3, one
  // further than its line.
  EXPECT_EQ(occ_value(gus.get(), emp::value::expense_account, 3), defaccount("6030", nullptr));

  card again = of("GUS");
  EXPECT_EQ(again["FEDADJ"], card_lines{"+5.00"});
  // Only the last four digits come back. The next change() hands this masked text to file_card,
  // the same in both states of the card.
  EXPECT_EQ(again["BANKACCT"], card_lines{"****5102"});
  EXPECT_EQ(again["DEDOWED"], (card_lines{"2240", "2240.20"}));
  EXPECT_EQ(again["DEDCOST"], (card_lines{"", "6030.10"}));
  // The four fields are emptied together, because a DEDFORM without its DEDTYPE would be refused.
  ASSERT_EQ(change("GUS", {{"DEDTYPE", {}}, {"DEDFORM", {}}, {"DEDOWED", {}}, {"DEDCOST", {}}}), "");
  EXPECT_EQ(of("GUS")["DEDOWED"], card_lines{}) << "never paid: his lines may go";
}

TEST_F(employees, what_no_paycheck_could_use_is_refused) {
  // Each row starts from the same card of GUS, since a refused one stores nothing. The field named
  // can be one the row leaves out: DEPOSIT "Y" alone is refused at BANK:1. Rows with several
  // fields fill in what is needed to get to the mistake, so "W" with "5" goes before the wrong
  // DEDFLAGS.
  const struct {
    changes wrong;
    const char* where;
  } mistakes[] = {
      {{{"FEDERAL", {"Q"}}}, "FEDERAL:1"},
      {{{"FEDERAL", {"M2"}}}, "FEDERAL:1"},  // he would be taxed without the 2 allowances of OM2
      {{{"STATEALW", {"SX"}}}, "STATEALW:1"},
      {{{"TAXSTATE", {}}, {"STATEALW", {"SX"}}}, "STATEALW:1"},  // the company's state
      {{{"FEDADJ", {"5%"}}}, "FEDADJ:1"},
      {{{"LOCALADJ", {"+1234567.89"}}}, "LOCALADJ:1"},
      {{{"DEPOSIT", {"Y"}}}, "BANK:1"},
      {{{"LEFT", {"06302026"}}, {"REHIRED", {"05012026"}}}, "REHIRED:1"},
      {{{"DEDFORM", {"5%"}}}, "DEDTYPE:1"},
      {{{"DEDTYPE", {"A"}}}, "DEDFORM:1"},
      {{{"DEDTYPE", {"V", "A"}}, {"DEDFORM", {"HOURS/26", "GROS*5%"}}}, "DEDFORM:2"},
      {{{"DEDTYPE", {"W"}}, {"DEDFORM", {"5"}}, {"DEDFLAGS", {"FI"}}}, "DEDFLAGS:1"},
      {{{"DEDTYPE", {"W"}}, {"DEDFORM", {"5"}}, {"DEDCODE", {"401K"}}}, "DEDCODE:1"},
      {{{"DEDTYPE", {"A"}}, {"DEDFORM", {"5"}}}, "DEDOWED:1"},
      {{{"DEDTYPE", {"E"}}, {"DEDFORM", {"5"}}, {"DEDOWED", {"2240"}}}, "DEDCOST:1"},
      {{{"DEDTYPE", {"W"}}, {"DEDFORM", {"5"}}, {"DEDCHECKS", {"first"}}}, "DEDCHECKS:1"},
      {{{"DEDTYPE", {"A"}}, {"DEDFORM", {"5"}}, {"DEDOWED", {"2999"}}}, "DEDOWED:1"},
  };
  const card before = of("GUS");
  for (const auto& m : mistakes) EXPECT_EQ(change("GUS", m.wrong), m.where);
  // Comparing all the fields would also show a refusal that had stored part of a card.
  EXPECT_EQ(of("GUS").fields, before.fields);
}

TEST_F(employees, a_leave_line_has_reached_the_balance_wherever_it_stands) {
  ASSERT_EQ(of("MARCO")["DEDTAKEN"], (card_lines{"", "2400"}));
  ASSERT_EQ(change("MARCO", {{"VACATION", {"3000"}},
                             {"DEDTYPE", {"V", "A"}},
                             {"DEDFORM", {"HOURS/26", "50"}},
                             {"DEDOWED", {"", "1310"}}}),
            "");
  EXPECT_EQ(of("MARCO")["DEDTAKEN"], card_lines{"3000"});
}

TEST_F(employees, deductions_keep_their_places_once_somebody_was_paid) {
  record_ptr dana = record_of("DANA");
  dana.reset(rcredl(db, head_of(dana.get())->address));
  // This makes her somebody who was paid, which is what the refusal below depends on.
  put_fixed_int(dana.get(), emp::fixed::last_check, 46000);
  ASSERT_TRUE(rcwrtd(db, dana));
  card_lines types = of("DANA")["DEDTYPE"];
  types.pop_back();
  // Names and forms are cut down along with the types, so the two lines left agree with each
  // other. What is refused is the missing third line, hence DEDTYPE:3.
  EXPECT_EQ(change("DANA", {{"DEDTYPE", types}, {"DEDNAME", {}}, {"DEDFORM", {"5%", "210"}}}), "DEDTYPE:3");
  // Three types on three lines are accepted, as no line goes away.
  EXPECT_EQ(change("DANA", {{"DEDTYPE", {"B", "H", "W"}}}), "");
  EXPECT_EQ(of("DANA")["DEDTAKEN"], card_lines{}) << "hours of leave aren't money that was paid";
}

TEST_F(employees, hourly_rates_follow_the_companys_decimals) {
  // An empty result means that the whole script held. With 4 decimals 21.5 shows as 21.5000, and
  // 21.5075 can be entered. Going back to 3 is refused because the last 5 would be lost.
  EXPECT_EQ(company.play(R"(
    open SETTINGS
    go VALUE:25
    press Down x16
    expect at VALUE:41
    expect KEYWORD:41 = PAY_RATE_DECIMAL
    enter 4
    press F10
    open EMP
    enter MARCO
    expect RATE = 21.5000
    click Pay
    go RATE
    enter 21.5075
    press F10
    press F9
    open SETTINGS
    go VALUE:25
    press Down x16
    expect at VALUE:41
    enter 3
    press F10
    message The hourly rate of MARCO has too many digits for that.
    answer
    expect screen SETTINGS
  )"),
            "");
  // The refusal has left the rates at four decimals, so 215075 is 21.5075. PETRA's card was never
  // opened, yet her rate is also kept that way: 177500 is 17.75.
  EXPECT_EQ(fixed_int(record_of("MARCO").get(), emp::fixed::hourly_rate), 215075);
  EXPECT_EQ(fixed_int(record_of("PETRA").get(), emp::fixed::hourly_rate), 177500);
}

}

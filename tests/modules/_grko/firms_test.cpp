// What the order screen does otherwise for single firms. Each has a company of its own: the firm's code is
// read once for a program.
#include <gtest/gtest.h>
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/name.h"
#include "tables/seed_customer.h"
#include "tables/variety.h"
#include "tests/fixtures/session.h"

namespace {

struct firm_desk : testing::Test {
  sample_company company{"seed"};

  std::string serves(const char* firm, const std::string& steps) {
    const int db = company.open();
    EXPECT_TRUE(put_setting(db, "FIRM CODE", firm));
    record_ptr cup(rcalc(db, get_global_record()->tables[T_ITEM][db].number));
    const std::pair<int, const char*> texts[] = {{variety::text::number, "CUP1"},
                                                 {variety::text::variety_name, "Without a price"},
                                                 {variety::text::unit, "U"},
                                                 {variety::text::package, "XX12345678"}};
    for (const auto& [field, text] : texts) occ_put_text(cup.get(), field, 0, text);
    EXPECT_TRUE(rcwrtd(db, cup));
    const record_ptr cobb(rcred(db, index_cursor(db, name::table, name::index::code).is("COBB").first()));
    record_ptr customer(rcredl(db, occ_value(cobb.get(), name::value::customer, 1)));
    occ_put_text2(customer.get(), seed_customer::text::terms, 1, "NET 30");
    EXPECT_TRUE(rcwrtd(db, customer));
    company.close();
    return company.play("pass Calculate a discount | N\n" + steps);
  }
};

// The list has a price for each package, and a lower one from 500 on.
TEST_F(firm_desk, has_a_price_list_by_package) {
  std::ofstream(company.folder / "prices-qiv.csv") << "87654321,9,8,7,6,5\n12345678,5,4,3,2,1\n";
  EXPECT_EQ(serves("QIV",
                   "open KO\nenter LINDEN | | 750 | CUP1\nexpect UP:1 = 3.0000\n"
                   "expect AM:1 = 2,250.00\npress F10\nexpect ON = 26002"),
            "");
}

// Who may only buy for cash keeps his terms there.
TEST_F(firm_desk, leaves_terms_alone) {
  EXPECT_EQ(
      serves("PORVIK", "open KO\nenter COBB\nmessage prohibited from charging\nanswer\nexpect TE = NET 30"),
      "");
}

TEST_F(firm_desk, asks_nothing_about_credit_limits) {
  EXPECT_EQ(serves("DRUMBAL",
                   "pass exceeds credit limit\nopen KO\nenter OTTO | | 9000 | ALF301.A26\npress F10\n"
                   "expect ON = 26002"),
            "");
}

// VAT is told by the line, and part of what the customer will pay: 2,410.00 at 8.25 %.
TEST_F(firm_desk, tells_value_added_tax_by_line) {
  EXPECT_EQ(
      serves("",
             "open KO\nenter LINDEN | | 10 | CRN4210\nclick Figures\ngo VX:1\nenter Y | 8.25\n"
             "expect VT:1 = 198.83\nexpect WG = 198.83\nexpect GT = 2,608.83\n"
             "press F10\nexpect ON = 26002\ngo ON\nenter 26001\nexpect VT:1 = 198.83\n"
             "press F6\nenter LINDEN | | 10 | CRN4210\nclick Figures\ngo VR:1\nenter 8.25\nexpect VX:1 = Y\n"
             "expect VT:1 = 198.83\ngo VR:1\nenter 0\nexpect VX:1 = N\nexpect GT = 2,410.00"),
      "");
}

// 2,410.00 at the company's own rate, with all its decimals.
TEST_F(firm_desk, has_a_tax_rate_of_three_decimals) {
  const int db = company.open();
  EXPECT_TRUE(put_setting(db, "SEEDTAXRATE", "8.125"));
  company.close();
  EXPECT_EQ(
      company.play("pass Calculate a discount | N\nopen KO\nenter LINDEN | | 10 | CRN4210\n"
                   "click Figures\ngo VX:1\nenter Y\nexpect VT:1 = 195.81"),
      "");
}
}

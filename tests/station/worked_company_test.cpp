// The company that ./run makes, and those of other trades: three months of work stand in them, and nobody is
// signed on.
#include <gtest/gtest.h>

#include "bookkit/company.h"
#include "tables/nv.h"
#include "tests/fixtures/session.h"

TEST(worked_company, has_sound_books_and_an_administrator_in_whoever_comes_first) {
  for (const char* family : {"", " seed", " marketer", " nursery"}) {
    sample_company company;
    company.set_station("POS PREFS T1=PP=office,OD=27|112|0");  // a drawer at a printer that is off
    ASSERT_EQ(company.run(std::string("--worked-company worked") + family), "");
    company.file = company.folder / "worked" / "company.dat";
    EXPECT_EQ(company.check(), "");
    std::filesystem::rename(company.file, company.folder / "kept.lib");  // which can only be read
    EXPECT_EQ(company.run("--check kept.lib"), "");
    std::filesystem::rename(company.folder / "kept.lib", company.file);
    EXPECT_EQ(company.play("open USERS\nclose\nopen NV\npress F2\nexpect @ = Select:\n", "MARY"), "");
    int invoices = 0;
    for_each_record(company.open(), nv::table, [&](const record_buffer*) { ++invoices; });
    EXPECT_GT(invoices, 30);
  }
}

// The bookkeeper pays all employees of the sample company at once.
#include <gtest/gtest.h>

#include <future>
#include <set>

#include "bookkit/company.h"
#include "payroll/paycheck.h"
#include "slotio/items.h"
#include "tests/fixtures/session.h"

namespace {

const std::string batch = "today 06152026\nopen PYBATCH\npress F4\n";
const std::string file = "press F10\nmessage File now\nanswer YES\nmessage numbers were assigned\nanswer\n";

struct payroll_batch : testing::Test {
  sample_company company;

  // What each check has added to its employee, to the cent, by his code.
  static std::map<std::string, std::multiset<std::string>> paid_at(sample_company& firm) {
    std::map<std::string, std::multiset<std::string>> all;
    const int db = firm.open();
    for_each_record(db, py::table, [&](const record_buffer* check) {
      const record_ptr employee(rcred(db, occ_value(check, py::value::employee, 1)));
      auto& added = all[text_in(employee.get(), emp::text::code)];
      for (int n = 1; n <= occ_count(check, py::text::added); ++n)
        added.insert(text_in(check, py::text::added, n));
    });
    firm.close();
    return all;
  }
  std::set<std::string> numbers() {
    std::set<std::string> all;
    for_each_record(company.open(), py::table, [&](const record_buffer* check) {
      EXPECT_TRUE(all.insert(text_in(check, py::text::number)).second);
    });
    company.close();
    return all;
  }
};

TEST_F(payroll_batch, pays_everybody_what_the_paycheck_screen_pays_him) {
  ASSERT_EQ(company.play(batch + "expect CN = 9\n" + file + "expect CN empty"), "");
  sample_company other;
  std::string one_by_one = "today 06152026\nopen PY\n";
  for (const char* code : {"DANA", "ELI", "GUS", "JUNE", "LUCY", "MARCO", "OMAR", "PETRA", "TESS"})
    one_by_one += std::string("enter ") + code + "\npress F10\nexpect @ = Add:\n";
  ASSERT_EQ(other.play(one_by_one), "");
  const auto paid = paid_at(company);
  EXPECT_EQ(paid.size(), 9u);
  EXPECT_EQ(paid, paid_at(other));
  EXPECT_EQ(company.check(), "");
}

}

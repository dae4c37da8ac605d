// The bookkeeper pays the staff of the sample company.
#pragma once
#include <gtest/gtest.h>
#include <set>
#include "payroll/paycheck.h"
#include "slotio/items.h"
#include "tables/gl.h"
#include "tables/tj.h"
#include "tests/fixtures/session.h"

struct payday : testing::Test {
  sample_company company;
  const std::string june = "today 06152026\n";

  static std::string retyped(const std::string& field, const std::string& text) {
    return "go " + field + "\npress Home Delete x9\nenter " + text + "\n";
  }
  // On the screen of one paycheck, and on that of a batch. The steps begin with an employee's code.
  template <class Steps>
  void play_on_both(const Steps& steps) {
    for (const std::string screen : {"PY", "PYBATCH"})
      EXPECT_EQ(company.play("pass Quit anyway | Y\npass Abandon | Y\n" + june + "open " + screen +
                             "\ngo NM\nenter " + steps(screen) + "press F9\n"),
                "")
          << screen;
  }
  // What stands in the employee's record.
  record_ptr employee(const char* code) {
    const int db = company.open();
    return record_ptr(rcred(db, index_cursor(db, emp::table, emp::index::code).is(code).first()));
  }
  amount total(const char* code, fixed_place place) { return fixed_int(employee(code).get(), place); }
  // The numbers of the accounts, or profit centers, of its journal record; "" is a line without one.
  std::set<std::string> centres_of(const char* number) { return posted_to(number, tj::value::centre_1); }
  std::set<std::string> posted_to(const char* number, int field = tj::value::account) {
    const int db = company.open();
    const record_ptr check(rcred(db, index_cursor(db, py::table, py::index::number).is(number).first()));
    const record_ptr journal(rcred(db, occ_value(check.get(), py::value::journal, 1)));
    std::set<std::string> all;
    for (int line = occ_count(journal.get(), tj::text::amount); line; --line)
      all.insert(
          text_in(record_ptr(rcred(db, occ_value(journal.get(), field, line))).get(), gl::text::number));
    return all;
  }
  std::string checked(const std::string& said) {
    company.close();
    return said.empty() ? company.check() : said;
  }
  // The rates of 2026 hold for that year too.
  void enter_rates_of(const std::string& year) {
    std::filesystem::create_directories(company.folder / "company.taxes");
    for (const char* code : {"FED.tax", "IA.tax"}) {
      std::ifstream shipped(built("../taxes/") + code);
      std::string text((std::istreambuf_iterator<char>(shipped)), {});
      for (std::size_t at = 0; (at = text.find("2026-", at)) != std::string::npos; ++at)
        text.replace(at, 4, year);
      std::ofstream(company.folder / "company.taxes" / code) << text;
    }
  }
};

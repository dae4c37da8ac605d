// Somebody buys seed for a sample company.
#pragma once
#include <gtest/gtest.h>
#include <chrono>
#include <set>
#include "get/common.h"
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/tj.h"
#include "tests/fixtures/session.h"

// Most helpers only return script text, which does nothing until a test joins it with others and
// hands it to company.play; set and centres_of open the company's database themselves.
struct seed_buyer : testing::Test {
  sample_company company{"seed"};

  // Much is sold here before it comes. On the first of January its lots were counted: nobody buys until that
  // is over.
  seed_buyer() {
    // This is the day in UTC, which system_clock counts, not the local one.
    const std::chrono::year_month_day date =
        std::chrono::floor<std::chrono::days>(std::chrono::system_clock::now());
    company.before_sign_on = "pass are taken | Y\n";
    if (date.month() == std::chrono::January && date.day() == std::chrono::day(1))
      company.before_sign_on += "today 0102" + std::to_string(static_cast<int>(date.year())) + "\n";
  }

  // A setting that can't be put ends this method at once, but not the test that called it.
  void set(std::initializer_list<std::pair<const char*, const char*>> settings) {
    const int db = company.open();
    for (const auto& [keyword, value] : settings) ASSERT_TRUE(put_setting(db, keyword, value));
  }

  // As a script: "COST" of a lot, and "to come" of an order's line.
  static std::string cost_variance(const std::string& sum) {
    // The balance adds up over a test: 60 pounds that cost 1.60 and go back for 1.50 leave 6.00.
    // An empty sum expects an empty field, not 0.00.
    return "open GL\nenter 5300\nexpect BALANCE " + (sum.empty() ? "empty" : "= " + sum) + "\npress F9\n";
  }
  // Goes first in a script: with the cost of 2.15 left in place, purchases at other prices would
  // leave a variance.
  const std::string without_standard_cost =
      "pass Prebuy\npass add it now | Y\npass exceed | Y\nopen INVENTORY\nenter ALF301\n"
      "click Details\ngo STDCOST\nenter 0\npress F10\nexpect @ = Filed. Add:\npress F9\n";
  static std::string bought(const char* number, int pounds, double price) {
    // The price is cut, not rounded, to four characters: 1.60 is typed as 1.60, but 16.00 as 16.0.
    // Negative pounds go back to the vendor.
    return std::string("open VB\nenter BASIN | ") + number + " | " + std::to_string(pounds) +
           " | ALF301.K1\ngo UP:1\nenter " + std::to_string(price).substr(0, 4) +
           "\npress F10\nexpect NM empty\npress F9\n";
  }
  static std::string lot_costs(const char* lot, const char* cost) {
    return std::string("open LOT\nenter ") + lot + "\nexpect COST = " + cost + "\npress F9\n";
  }
  static std::string order_awaits(const char* line, const char* quantity) {
    return std::string("open BQ\ngo BQ\nenter 3001\nclick Receiving\nexpect ND:") + line + " = " + quantity +
           "\npress F9\n";
  }
  static std::string undone(const char* letter) {
    // Needs a filed record on the screen and leaves that screen open, so callers press F9
    // themselves.
    return std::string("press F8\nmessage or delete\nanswer ") + letter + "\nexpect @ = Add:\n";
  }
  // To which departments an account's postings belong.
  std::set<std::string> centres_of(const char* account) {
    std::set<std::string> centres;
    const int db = company.open();
    for (mlDMA at = mlfirst(db, dadfil(db, tj::table)); at; at = mlget(db, at, 1)) {
      const record_ptr r(rcred(db, at));
      for (int n = occ_count(r.get(), tj::text::amount); n; --n)
        if (get::number_of(T_GL, occ_value(r.get(), tj::value::account, n)) == account)
          centres.insert(get::number_of(T_GL, occ_value(r.get(), tj::value::centre_1, n)));
    }
    company.close();
    return centres;
  }
};
// Leaves the screen open for the next entry, unlike bought, which closes it.
inline const std::string filed = "press F10\nexpect NM empty\n";

// Seed of one lot is bought, sold and told to cost something else by chance, while its purchases and sales
// are corrected and voided. When all has followed, each sale has cost what the lot did then. TEST_SEED
// chooses other runs, TEST_ROUNDS how many.
#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <random>

#include "get/common.h"
#include "seedstock/recosting.h"
#include "tables/lot.h"
#include "tests/fixtures/session.h"

namespace {

int from_environment(const char* name, int usual) { return getenv(name) ? std::atoi(getenv(name)) : usual; }

struct lot_life {
  struct event {
    enum kind { purchase, sale, telling } what;
    double pounds, cost;   // of a pound
    bool is_more = false;  // than the documents told
  };
  std::mt19937 dice;
  std::vector<event> events = {};
  std::vector<std::size_t> purchases = {}, sales = {};
  int stock = 0;

  int upto(int n) { return static_cast<int>(dice() % static_cast<unsigned>(n)); }
  double price() { return (100 + upto(300)) / 100.0; }
  static std::string text(double price) { return std::to_string(price).substr(0, 4); }

  // The rule. Gives what the lot is worth at the end.
  double worth(std::vector<double>* sales = nullptr) const {
    double pounds = 0, money = 0;
    for (const event& e : events) {
      const double more = pounds * e.cost - money, part = pounds > 0 ? money * e.pounds / pounds : 0;
      if (e.what == event::purchase) money += e.pounds * e.cost;
      if (e.what == event::sale) money -= part;
      if (e.what == event::telling && (more > 0) == e.is_more) money += more;
      if (e.what == event::sale && sales) sales->push_back(part);
      pounds += e.what == event::purchase ? e.pounds : e.what == event::sale ? -e.pounds : 0;
    }
    return money;
  }

  std::string buy() {
    const int pounds = 10 + upto(1000);
    const double cost = price();
    purchases.push_back(events.size());
    events.push_back({event::purchase, 1.0 * pounds, cost});
    stock += pounds;
    return "open VB\nenter BASIN | K-" + std::to_string(purchases.size()) + " | " + std::to_string(pounds) +
           " | ALF301.K1\ngo UP:1\nenter " + text(cost) + "\npress F10\nexpect NM empty\npress F9\n";
  }
  std::string sell() {
    const int pounds = upto(3) ? 1 + upto(stock) : stock;
    sales.push_back(events.size());
    events.push_back({event::sale, 1.0 * pounds, 0});
    stock -= pounds;
    return "open NV\nenter RUSK\ngo QO:1\nenter " + std::to_string(pounds) +
           " | ALF301.K1\npress F10\nexpect NA empty\npress F9\n";
  }
  static std::string found(const char* screen, int number) {
    return std::string("go ") + screen + "\nenter " + std::to_string(number) + "\nexpect @ = Select:\n";
  }
  static std::string undone_for_a_while(const char* screen, int number) {
    const std::string undo = found(screen, number) + "press F8\nmessage or delete\nanswer ";
    return std::string("open ") + screen + "\n" + undo + "V\nexpect @ = Add:\n" + undo +
           "U\nexpect @ = Add:\npress F9\n";
  }
  std::string correct() {
    const int n = upto(static_cast<int>(purchases.size()));
    if (!upto(4)) return undone_for_a_while("VB", 6001 + n);
    const double cost = events[purchases[n]].cost = price();
    return "open VB\n" + found("VB", 6001 + n) + "go UP:1\nenter " + text(cost) +
           "\npress F10\nexpect NM empty\npress F9\n";
  }
  std::string sell_less() {
    const int n = upto(static_cast<int>(sales.size()));
    if (!upto(3)) return undone_for_a_while("NV", 1001 + n);
    event& sale = events[sales[n]];
    const int before = static_cast<int>(sale.pounds), pounds = 1 + upto(before);
    sale.pounds = pounds;
    stock += before - pounds;
    return "open NV\n" + found("NV", 1001 + n) + "go QO:1\nenter " + std::to_string(pounds) +
           "\npress F10\nexpect NA empty\npress F9\n";
  }
  std::string tell() {
    const double cost = price();
    events.push_back({event::telling, 0, cost, stock * cost > worth()});
    return "open LOTCOST\nenter ALF301.K1\npress F6\nmessage What does it cost\nanswer " + text(cost) +
           "\npress F9\n";
  }
  std::string step() {
    const int chance = stock ? upto(7) : 0;
    if (chance == 6 && !sales.empty()) return sell_less();
    return chance == 0 ? buy() : chance < 3 ? sell() : chance < 5 ? correct() : tell();
  }
};

TEST(lot_costs, follow_one_rule_whatever_is_corrected) {
  constexpr int steps = 14;
  const int first = from_environment("TEST_SEED", 1);
  for (int seed = first; seed < first + from_environment("TEST_ROUNDS", 2); ++seed) {
    lot_life life{std::mt19937(static_cast<unsigned>(seed))};
    std::string script =
        "pass Prebuy\npass this season\npass add it now | Y\npass exceed | Y\npass is below cost\n"
        "pass at its former cost\npass Correct them | Y\npass has cost what it should\n"
        "open INVENTORY\nenter ALF301\nclick Details\ngo STDCOST\nenter 0\npress F10\n"
        "expect @ = Filed. Add:\npress F9\n";
    for (int n = 0; n < steps; ++n) script += life.step();
    sample_company company{"seed"};
    EXPECT_EQ(company.play(script + "open LOTCOST\nenter ALF301.K1\npress F7 F7\n", "IRIS"), "") << script;
    EXPECT_EQ(company.check(), "");

    const int db = company.open();
    std::map<std::string, double> sales;  // by number
    double left = 0;
    for (const lot_line& l : lines_of_lot(db, get::find_exact(T_LOT, lot::index::number, "K1"))) {
      left += static_cast<double>(l.worth) / 100;
      if (l.kind == cost_of::invoice) sales[l.number] = static_cast<double>(-l.worth) / 100;
    }
    std::vector<double> due;
    EXPECT_NEAR(left, life.worth(&due), 0.05) << script;
    ASSERT_EQ(sales.size(), due.size());
    std::size_t n = 0;
    for (const auto& [number, cost] : sales) EXPECT_NEAR(cost, due[n++], 0.05) << number << "\n" << script;
    company.close();
  }
}

}

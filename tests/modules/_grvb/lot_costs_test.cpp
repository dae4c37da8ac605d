// Seed of one lot is bought, sold and told to cost something else by chance, while its purchases and sales
// are corrected and voided. When all has followed, each sale has cost what the lot did then. So it is when
// the seed has gone on through sheets. TEST_SEED chooses other runs, TEST_ROUNDS how many.
#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <numeric>
#include <random>
#include <set>

#include "get/common.h"
#include "seedstock/recosting.h"
#include "tables/lot.h"
#include "tests/fixtures/session.h"

namespace {

// A value that isn't a number counts as 0, as atoi reads it, and TEST_ROUNDS of 0 plays no round.
int from_environment(const char* name, int usual) { return getenv(name) ? std::atoi(getenv(name)) : usual; }

// std::to_string gives six decimals, and the first four characters of them stay: 2.150000 becomes
// 2.15 and 0 becomes 0.00. This needs a price below 10, which price() keeps with 1.00 to 3.99.
std::string text(double price) { return std::to_string(price).substr(0, 4); }
// The number only goes into the K- text. The bill itself is found later as 6000 plus its place in
// the order of filing, so scripts must be played in the order they were made. Negative pounds send
// seed back.
std::string bought(std::size_t number, int pounds, const std::string& lot, double cost,
                   const char* codes = "") {
  const std::string typed = *codes ? std::string("click Costs\ngo LC:1\nenter ") + codes + "\n" : "";
  return "open VB\nenter BASIN | K-" + std::to_string(number) + " | " + std::to_string(pounds) + " | " + lot +
         "\ngo UP:1\nenter " + text(cost) + "\n" + typed + "press F10\nexpect NM empty\npress F9\n";
}

std::string sold(int pounds, const std::string& lot) {
  return "open NV\nenter RUSK\ngo QO:1\nenter " + std::to_string(pounds) + " | " + lot +
         "\npress F10\nexpect NA empty\npress F9\n";
}
// Screen and number field share one name. The caller must have opened the screen.
std::string found(const char* screen, std::size_t number) {
  return std::string("go ") + screen + "\nenter " + std::to_string(number) + "\nexpect @ = Select:\n";
}
std::string repriced(std::size_t number, double cost) {
  return "open VB\n" + found("VB", number) + "go UP:1\nenter " + text(cost) +
         "\npress F10\nexpect NM empty\npress F9\n";
}
// Stands at the head of each script. Which of these messages come up depends on the dice, so they
// are passed beforehand instead of being expected at one place.
constexpr char without_standard_cost[] =
    "pass Prebuy\npass add it now | Y\npass exceed | Y\npass is below cost\n"
    "pass Quantity on Hand\npass at its former cost\npass Correct them | Y\npass has cost what it should\n"
    "open INVENTORY\nenter ALF301\nclick Details\ngo STDCOST\nenter 0\npress F10\n"
    "expect @ = Filed. Add:\npress F9\n";

// Each step changes this model and returns the keys that do the same in the program. Events are
// corrected in place and never removed, so the n-th purchase, counted from 0, stays bill 6001 + n
// and the n-th sale stays invoice 1001 + n.
struct lot_life {
  struct event {
    enum kind { purchase, gift, sale, giving_back, telling } what;
    double pounds, cost;   // of a pound
    // Compared again in worth(): when an earlier correction has turned the difference round, the
    // telling has no effect any more.
    bool is_more = false;  // than the documents told
    bool leaves() const { return what == sale || what == giving_back; }
  };
  // The standard fixes what mt19937 yields for a seed, and upto() takes a plain remainder, so a
  // seed gives the same script everywhere.
  std::mt19937 dice;
  std::vector<event> events = {};
  // Indexes into events, not pointers, since push_back may move the events. Gifts and seed given
  // back are purchases too, as they are typed on the same screen.
  std::vector<std::size_t> purchases = {}, sales = {};
  int stock = 0;

  // Gives 0 to n - 1. With n of 0 the remainder is undefined, so callers make sure there is stock,
  // a purchase or a sale first.
  int upto(int n) { return static_cast<int>(dice() % static_cast<unsigned>(n)); }
  double price() { return (100 + upto(300)) / 100.0; }

  // The rule, in whole cents, as the books have it. Gives what the lot is worth at the end.
  double worth(std::vector<double>* sales = nullptr) const {
    // Walks the events from the start with what lies there and what it is worth. 100 pounds at
    // 2.00 are 20000 cents; a sale of 30 takes 20000 * 30 / 100 = 6000, and 14000 stay for 70
    // pounds.
    double pounds = 0, cents = 0;
    for (const event& e : events) {
      // Both are worked out before the event changes anything. Told 2.50 for those 70 pounds, more
      // is 17500 - 14000 = 3500. An empty lot has no share to give, and the division by 0 is
      // avoided.
      const double more = std::round(100 * pounds * e.cost) - cents,
                   part = pounds > 0 ? std::round(cents * e.pounds / pounds) : 0;
      if (e.what == event::purchase) cents += std::round(100 * e.pounds * e.cost);
      if (e.what == event::gift) cents += part;
      // When all pounds leave, the part is all the cents, so no remainder of rounding stays in an
      // empty lot.
      if (e.leaves()) cents -= part;
      if (e.what == event::telling && (more > 0) == e.is_more) cents += more;
      // This is the parameter, which hides the member of that name. It gets dollars in the order
      // of the sales.
      if (e.what == event::sale && sales) sales->push_back(part / 100);
      pounds += e.leaves() ? -e.pounds : e.pounds;
    }
    return cents / 100;
  }

  std::string buy() {
    const int pounds = 10 + upto(1000);
    const double cost = upto(4) ? price() : 0;  // it isn't known yet
    purchases.push_back(events.size());
    events.push_back({event::purchase, 1.0 * pounds, cost});
    stock += pounds;
    return bought(purchases.size(), pounds, "ALF301.K1", cost);
  }
  // Free seed costs what the lot does.
  std::string get_free() {
    const int pounds = 10 + upto(300);
    const double cost = price();
    purchases.push_back(events.size());
    events.push_back({event::gift, 1.0 * pounds, cost});
    stock += pounds;
    return bought(purchases.size(), pounds, "ALF301.K1", cost, "V");
  }
  // So does seed that goes back to its vendor, whatever he pays.
  std::string give_back() {
    // A third of the time all goes back, otherwise 1 pound up to the whole stock. The model keeps
    // the pounds positive, and leaves() gives them their sign.
    const int pounds = upto(3) ? 1 + upto(stock) : stock;
    const double cost = price();
    purchases.push_back(events.size());
    events.push_back({event::giving_back, 1.0 * pounds, cost});
    stock -= pounds;
    return bought(purchases.size(), -pounds, "ALF301.K1", cost);
  }
  std::string sell() {
    const int pounds = upto(3) ? 1 + upto(stock) : stock;
    sales.push_back(events.size());
    events.push_back({event::sale, 1.0 * pounds, 0});
    stock -= pounds;
    return sold(pounds, "ALF301.K1");
  }
  // Void and un-void cancel out, so the model isn't touched. The document is looked up twice
  // because the screen is back at Add: after the first answer.
  static std::string undone_for_a_while(const char* screen, int number) {
    const std::string undo = found(screen, number) + "press F8\nmessage or delete\nanswer ";
    return std::string("open ") + screen + "\n" + undo + "V\nexpect @ = Add:\n" + undo +
           "U\nexpect @ = Add:\npress F9\n";
  }
  std::string correct() {
    const int n = upto(static_cast<int>(purchases.size()));
    if (!upto(4)) return undone_for_a_while("VB", 6001 + n);
    if (event& back = events[purchases[n]]; back.what == event::giving_back && upto(2)) {
      // Seed given back is only ever made less: from 40 to 25 pounds puts 15 into stock again. So
      // the stock can't fall below 0 at any later event.
      const int before = static_cast<int>(back.pounds), pounds = 1 + upto(before);
      back.pounds = pounds;
      stock += before - pounds;
      return "open VB\n" + found("VB", 6001 + n) + "go QO:1\nenter -" + std::to_string(pounds) +
             "\npress F10\nexpect NM empty\npress F9\n";
    }
    // Model and script get the same price in one step. For a gift or a return it changes only what
    // was typed, as worth() doesn't use their cost.
    return repriced(6001 + n, events[purchases[n]].cost = price());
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
    // worth() runs before the event is added, so it compares with the lot as it was. 100 pounds
    // worth 200.00 and told 2.50 make 250.00, which is more.
    events.push_back({event::telling, 0, cost, stock * cost > worth()});
    return "open LOTCOST\nenter ALF301.K1\npress F6\nmessage What does it cost\nanswer " + text(cost) +
           "\npress F9\n";
  }
  std::string step() {
    // Without stock only buy() is possible, so the first step buys and correct() has a purchase to
    // choose from. A 6 without any sales falls through to tell().
    const int chance = stock ? upto(9) : 0;
    if (chance == 8) return give_back();
    if (chance == 7) return get_free();
    if (chance == 6 && !sales.empty()) return sell_less();
    return chance == 0 ? buy() : chance < 3 ? sell() : chance < 5 ? correct() : tell();
  }
};

TEST(lot_costs, follow_one_rule_whatever_is_corrected) {
  constexpr int steps = 14;
  const int first = from_environment("TEST_SEED", 3);
  for (int seed = first; seed < first + from_environment("TEST_ROUNDS", 2); ++seed) {
    lot_life life{std::mt19937(static_cast<unsigned>(seed))};
    std::string script = without_standard_cost;
    for (int n = 0; n < steps; ++n) script += life.step();
    sample_company company{"seed"};
    EXPECT_EQ(company.play(script + "open LOTCOST\nenter ALF301.K1\npress F7 F7\n", "IRIS"), "") << script;
    EXPECT_EQ(company.check(), "");

    const int db = company.open();
    // The map sorts numbers as text. All have four digits from 1001 on, so this is the order of
    // filing, the same in which worth() fills due.
    std::map<std::string, double> sales;  // by number
    double left = 0;
    for (const lot_line& l : lines_of_lot(db, get::find_exact(T_LOT, lot::index::number, "K1"))) {
      left += static_cast<double>(l.worth) / 100;
      if (l.kind == cost_of::invoice) sales[l.number] = static_cast<double>(-l.worth) / 100;
    }
    std::vector<double> due;
    EXPECT_NEAR(left, life.worth(&due), 0.05) << script;
    // Stops the test when the sizes differ, as the loop below would read past the end of due.
    ASSERT_EQ(sales.size(), due.size());
    std::size_t n = 0;
    for (const auto& [number, cost] : sales) EXPECT_NEAR(cost, due[n++], 0.05) << number << "\n" << script;
    company.close();
  }
}

// Three lots are cleaned, moved, blended and sold, several on one sheet, some without postings.
struct seed_way {
  // Only names and pounds are followed. What the seed should cost comes from playing the same way
  // a second time with right prices.
  struct lot {
    std::string name;
    int pounds;
  };
  std::mt19937 dice;
  std::vector<lot> lots = {};

  int upto(int n) { return static_cast<int>(dice() % static_cast<unsigned>(n)); }
  // The reference is good only until fill() adds a lot, which may move them all.
  lot& any() { return lots[upto(static_cast<int>(lots.size()))]; }
  std::string fill(int pounds) {
    lots.push_back({"ALF301.K" + std::to_string(lots.size() + 1), std::max(pounds, 1)});
    return lots.back().name;
  }
  // Into a new lot, or one that may hold some.
  std::string put(int pounds, const std::set<std::string>& not_into) {
    // One time in three the seed joins a lot that exists, unless the sheet already uses it.
    // Otherwise the next K number is made.
    lot& there = any();
    if (upto(3) || not_into.contains(there.name)) return fill(pounds);
    there.pounds += std::max(pounds, 1);
    return there.name;
  }
  int take(lot& from) {
    const int pounds = upto(2) ? from.pounds : 1 + upto(from.pounds);
    from.pounds -= pounds;
    return pounds;
  }
  std::string sell() {
    lot& from = any();
    return from.pounds ? sold(take(from), from.name) : "";
  }
  static std::string line(const char* goods, const char* quantity, int n, const std::string& lot,
                          int pounds) {
    const std::string at = ":" + std::to_string(n) + "\nenter ";
    return "go I" + std::string(goods) + at + lot + "\ngo Q" + quantity + at + std::to_string(pounds) + "\n";
  }
  std::string work() {
    constexpr const char* types[] = {"1", "1,K", "7,T", "1,T", "8"};
    const int type = upto(6), yield = upto(2) ? 100 : 80 + upto(20), made = upto(4);
    std::string steps =
        type < 5 ? "open PROCESS\ngo PR\nenter " + std::string(types[type]) + "\n" : "open BLEND\n";
    std::vector<int> taken;
    std::set<std::string> used;
    // Up to three tries; one that hits an empty lot adds no row. Rows are numbered by what was
    // taken, so they have no gaps.
    for (int n = 1 + upto(3); n; --n)
      if (lot& from = any(); from.pounds) {
        used.insert(from.name);
        taken.push_back(take(from));
        steps += line("F", "F", static_cast<int>(taken.size()), from.name, taken.back());
      }
    if (taken.empty()) return "";
    // Whole pounds, rounded down: 7 pounds at 85 make 5. In two parts, 100 become 33 and 67, so
    // nothing is lost by the split.
    const int all = std::accumulate(taken.begin(), taken.end(), 0) * yield / 100;
    std::vector<int> out;
    if (made < 2)  // each beside its own
      for (const int pounds : taken) out.push_back(pounds * yield / 100);
    else if (made == 2)
      out = {all};
    else
      out = {all / 3, all - all / 3};
    for (std::size_t n = 0; n < out.size(); ++n) {
      const std::string lot = put(out[n], used);
      used.insert(lot);
      // A row of 0 pounds is typed as 1, just as fill() and put() count it.
      steps += line("T", "T", static_cast<int>(n) + 1, lot, std::max(out[n], 1));
    }
    return steps + "press F10\nexpect DE empty\npress F9\n";
  }
};

// What each lot is worth, and what each sale has cost.
std::map<std::string, double> costs_after(const std::string& script, std::size_t lots) {
  // A fresh company each time, so that both scripts start from the same books. Lots stand under
  // K1, K2 and so on, sales under their numbers, which can't clash in one map.
  sample_company company{"seed"};
  EXPECT_EQ(company.play(script, "IRIS"), "") << script;
  EXPECT_EQ(company.check(), "");
  const int db = company.open();
  std::map<std::string, double> costs;
  for (std::size_t n = 1; n <= lots; ++n) {
    const std::string lot = "K" + std::to_string(n);
    for (const lot_line& l : lines_of_lot(db, get::find_exact(T_LOT, lot::index::number, lot.c_str()))) {
      costs[lot] += static_cast<double>(l.worth) / 100;
      if (l.kind == cost_of::invoice) costs[l.number] = static_cast<double>(-l.worth) / 100;
    }
  }
  company.close();
  return costs;
}

TEST(lot_costs, are_those_of_the_right_prices_when_sheets_have_followed) {
  constexpr std::size_t bills = 3, deeds = 7;
  const int first = from_environment("TEST_SEED", 1);
  for (int seed = first; seed < first + from_environment("TEST_ROUNDS", 2); ++seed) {
    seed_way way{std::mt19937(static_cast<unsigned>(seed))};
    std::string wrong = without_standard_cost, right = wrong;
    // One slot before each deed and one after the last. A bill's right price is typed in a slot
    // drawn by the dice, so some sheets run before it and some after.
    std::string corrections[deeds + 1];
    for (std::size_t n = 1; n <= bills; ++n) {
      const int pounds = 100 + way.upto(2000);
      const std::string lot = way.fill(pounds);
      const double cost = (100 + way.upto(300)) / 100.0;
      const bool is_priced = way.upto(4);
      wrong += bought(n, pounds, lot, is_priced ? (100 + way.upto(300)) / 100.0 : 0);
      right += bought(n, pounds, lot, cost);
      corrections[way.upto(deeds + 1)] +=
          repriced(6000 + n, cost) + "open LOTCOST\nenter " + lot + "\npress F7 F7\npress F9\n";
    }
    for (std::size_t n = 0; n < deeds; ++n) {
      const std::string deed = way.upto(4) ? way.work() : way.sell();
      wrong += corrections[n] + deed;
      right += deed;
    }
    wrong += corrections[deeds];
    // The number of lots is read only now, when the sheets have made theirs.
    const auto followed = costs_after(wrong, way.lots.size()), due = costs_after(right, way.lots.size());
    // A lot or sale that is missing after the corrections counts as 0, so it fails unless it
    // should cost nearly nothing.
    for (const auto& [what, cost] : due)
      EXPECT_NEAR(followed.contains(what) ? followed.at(what) : 0, cost, 1) << what << "\n" << wrong;
  }
}
}

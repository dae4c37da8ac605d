// A lot is counted again and again, while its bills and sales are typed on the day or late, corrected or
// voided. Nothing ever gets lost. So when all is typed and it was counted once more, the counts have found
// nothing, and the lot is worth what its documents alone tell. TEST_SEED chooses other runs, TEST_ROUNDS how
// many.
#include <gtest/gtest.h>

#include <map>
#include <random>

#include "get/common.h"
#include "grkit/lot_moves.h"
#include "tables/gl.h"
#include "tables/lot.h"
#include "tests/fixtures/session.h"

namespace {

// Writes two scripts of one life: documents holds bills and sales only, script has the counts as
// well. type() feeds both and count() only the second, so any difference in the books comes from
// counting.
struct counted_lot {
  std::mt19937 dice;
  bool is_small;  // and often sold out
  std::string documents =
      "pass Prebuy\npass add it now | Y\npass exceed | Y\npass is below cost\n"
      "pass are taken | Y\npass counted on\npass was used at its former cost\n"
      "open INVENTORY\nenter ALF301\nclick Details\ngo STDCOST\nenter 0\npress F10\n"
      "expect @ = Filed. Add:\npress F9\n";
  // Copies the opening from documents, which therefore has to be declared before it.
  std::string script = documents;
  int day = 0, there = 0, bills = 0, sales = 0;
  std::vector<int> evenings = {0};                         // what there was when each day was over
  // Entries of one day keep the order in which they were added. They hold this pointer, so the lot
  // mustn't be copied or moved while any are waiting.
  std::multimap<int, std::function<void()>> to_type = {};  // by day

  void type(const std::string& steps) {
    documents += steps;
    script += steps;
  }
  int upto(int n) { return static_cast<int>(dice() % static_cast<unsigned>(n)); }
  // Month, day and year in one number: day 1 gives 12012026. The last busy day is 11, a document
  // follows up to 7 days later and its correction up to 7 more, so day 25 is the latest and
  // December is never left.
  static std::string date(int day) { return std::to_string(12002026 + day * 10000); }
  void later(const std::function<void()>& typing) { to_type.emplace(day + upto(8), typing); }

  void file(const char* screen, int& number, const char* name, int on, int pounds, const std::string& rest) {
    ++number;
    type(std::string("open ") + screen + "\nenter " + name + "\ngo DT\nenter " + date(on) +
         "\ngo QO:1\nenter " + std::to_string(pounds) + " | ALF301.K1\n" + rest + "press F10\nexpect " +
         (screen[0] == 'V' ? "NM" : "NA") + " empty\npress F9\n");
  }
  void correct(const std::string& screen, int number, const std::string& steps) {
    type("open " + screen + "\ngo " + screen + "\nenter " + std::to_string(number) +
         "\nexpect @ = Select:\n" + steps + "press F9\n");
  }
  // Of another quantity first, or of seed that never came.
  void type_bill(int on, int pounds, bool is_mistaken) {
    const bool is_wrong = !upto(4);
    // The text is made before file() raises the counter, hence bills + 1. A wrong bill has twice
    // the pounds until its correction is typed.
    file("VB", bills, ("BASIN | K-" + std::to_string(bills + 1)).c_str(), on, is_wrong ? 2 * pounds : pounds,
         "go UP:1\nenter " + std::to_string(1 + upto(300) / 100.0).substr(0, 4) + "\n");
    // Kept by value, since further bills raise the counter before the correction is typed.
    const int number = 6000 + bills;
    if (is_mistaken)
      later([=, this] { correct("VB", number, "press F8\nmessage or delete\nanswer V\nexpect @ = Add:\n"); });
    else if (is_wrong)
      later([=, this] {
        correct("VB", number, "go QO:1\nenter " + std::to_string(pounds) + "\npress F10\nexpect NM empty\n");
      });
  }
  void buy(bool is_mistaken = false) {
    const int pounds = is_small ? 5 + upto(50) : 10 + upto(500);
    // The seed is there today although its bill may be typed a week later. Seed that never came is
    // billed and voided, but not counted.
    if (!is_mistaken) there += pounds;
    later([=, this, on = day] { type_bill(on, pounds, is_mistaken); });
  }
  void type_sale(int on, int pounds, bool is_mistaken) {
    const bool is_wrong = !upto(4);
    file("NV", sales, "OTTO", on, is_wrong ? 2 * pounds : pounds, "");
    const int number = 1000 + sales;
    if (is_mistaken)
      later([=, this] { correct("NV", number, "press F8\nmessage or delete\nanswer V\nexpect @ = Add:\n"); });
    else if (is_wrong)
      later([=, this] {
        correct("NV", number, "go QO:1\nenter " + std::to_string(pounds) + "\npress F10\nexpect NA empty\n");
      });
  }
  void sell(bool is_mistaken = false) {
    // No more is sold than really lies there, whatever the bills say by then. With nothing left no
    // sale is made.
    const int pounds = std::min(there, 1 + upto(is_small ? 60 : 100));
    if (!pounds) return;
    if (!is_mistaken) there -= pounds;
    later([=, this, on = day] { type_sale(on, pounds, is_mistaken); });
  }
  void count(int on, int pounds) {
    script += "open LOT\nenter ALF301.K1\nclick Stock\ngo COUNTED\nenter " + std::to_string(pounds) +
              "\ngo COUNTDAY\nenter " + date(on) + "\npress F11\npress F9\n";
  }
  void type_what_is_due() {
    while (!to_type.empty() && to_type.begin()->first <= day) {
      // Taken out before it runs, because typing may add a correction to the map. One that is due
      // today is picked up by this same loop.
      const std::function<void()> typing = to_type.begin()->second;
      to_type.erase(to_type.begin());
      typing();
    }
  }
  void live() {
    constexpr int busy_days = 12;
    there = is_small ? 60 : 2000;
    day = 1;
    type("today " + date(day) + "\n");
    file("VB", bills, "BASIN | K-1", day, there, "go UP:1\nenter 2.00\n");
    // The condition raises the day even when it ends the loop, so afterwards day - 1 is the last
    // day lived. After each body its evening is added, which makes evenings[day - 1] yesterday's
    // stock.
    for (evenings.push_back(there); day++ < busy_days || !to_type.empty(); evenings.push_back(there)) {
      type("today " + date(day) + "\n");
      type_what_is_due();
      for (int n = day < busy_days ? upto(4) : 0; n; --n) {
        const int chance = upto(8);
        if (chance < 3)
          count(day, there);
        else if (chance == 3)  // its list had been left lying
          count(day - 1, evenings[day - 1]);
        else if (chance < 6)
          sell(chance == 5 && !upto(2));
        else
          buy(chance == 7 && !upto(2));
      }
      // Once more, for what today's purchases and sales have put down for today.
      type_what_is_due();
    }
    count(day - 1, there);
  }
};

struct books {
  amount offset;        // the account for balance offsets
  amount stock, worth;  // of the lot
};
books books_of(sample_company& company) {
  const int db = company.open();
  const record_ptr account(rcred(db, get::find_exact(T_GL, gl::index::number, "3020")));
  const seed_goods lot(get::find_exact(T_LOT, lot::index::number, "K1"), db);
  const books b{fixed_int(account.get(), gl::fixed::balance), stock_of(lot), total(worth_of_stock(lot))};
  company.close();
  return b;
}
struct history {
  books typed, followed;  // before and after "Correct what followed"

  explicit history(const std::string& script) {
    sample_company company{"seed"};
    EXPECT_EQ(company.play(script, "IRIS"), "") << script;
    typed = books_of(company);
    // Played in the same company, so followed has the very documents and counts of typed.
    EXPECT_EQ(company.play("pass Correct them | Y\npass has cost what it should\nopen LOTCOST\n"
                           "enter ALF301.K1\npress F7 F7\n",
                           "IRIS"),
              "");
    EXPECT_EQ(company.check(), "");
    followed = books_of(company);
  }
};

TEST(lot_counts, leave_nothing_in_the_books_when_nothing_was_lost) {
  const auto from_environment = [](const char* name, int usual) {
    return getenv(name) ? std::atoi(getenv(name)) : usual;
  };
  const int first = from_environment("TEST_SEED", 1);
  for (int seed = first; seed < first + from_environment("TEST_ROUNDS", 2); ++seed) {
    // Even seeds make the small lot. The usual two rounds, seeds 1 and 2, play one of each kind.
    counted_lot lot{std::mt19937(static_cast<unsigned>(seed)), seed % 2 == 0};
    lot.live();
    const history counted(lot.script), due(lot.documents);
    EXPECT_EQ(counted.typed.offset, due.typed.offset) << lot.script;
    EXPECT_EQ(counted.followed.offset, due.followed.offset) << lot.script;
    EXPECT_EQ(counted.typed.stock, due.typed.stock) << lot.script;
    // A lot without stock mustn't be worth anything, even before the costs have followed.
    EXPECT_TRUE(counted.typed.stock || !counted.typed.worth) << lot.script;
    EXPECT_NEAR(counted.followed.worth, due.followed.worth, 5) << lot.script;
  }
}
}

// A month of the whole seed firm: four stations order, buy, receive, clean, blend, sell and are paid, all at
// once and by chance, while a dealer's portal orders too, and now and then one of them is switched off.
// Whatever they do, customers and vendors owe what their accounts say, and each lot is worth what the
// inventory accounts have. At its end the employees are paid. With TEST_SECONDS it goes on for that long;
// TEST_SEED chooses another run.
#include <chrono>
#include <future>

#include "grkit/lot_moves.h"
#include "tables/lot.h"
#include "tables/seed_invoice.h"
#include "tables/seed_order.h"
#include "tables/seed_purchase.h"
#include "tests/fixtures/clerks/clerk.h"
#include "tests/fixtures/clerks/seed.h"
#include "tests/fixtures/portals.h"

namespace {

constexpr int stations = 4;

struct seed_station {
  static constexpr const seed_work* const kinds[] = {&seed_orders,   &seed_purchases, &seed_receiving,
                                                     &seed_cleaning, &seed_blending,  &seed_sales};
  std::vector<seed_clerk> clerks;
  std::mt19937 dice;

  // Each time with a name of its own: what a station did before it died is left alone.
  void begin(int name, int seed) {
    clerks.clear();
    for (const seed_work* kind : kinds) clerks.emplace_back(*kind, name, seed);
    dice.seed(static_cast<unsigned>(name + 100 * seed));
  }
  int upto(int n) { return static_cast<int>(dice() % static_cast<unsigned>(n)); }

  // Some money for an invoice that stands, or for a bill.
  std::string payment() {
    const bool of_customer = upto(2);
    const seed_clerk& c = clerks[of_customer ? 5 : 1];
    for (int n = 0; n < std::ssize(c.made); ++n)
      if (c.made[n] == seed_clerk::stands)
        return std::string(of_customer ? "open CR\nenter RUSK | " : "open CD\nenter BASIN | ") + c.number(n) +
               " | " + std::to_string(1 + upto(5)) + ".00\npress F10\npress F6\nexpect NM empty\npress F9\n";
    return "";
  }
  // What a lot has cost, or one of its lines, whoever has filed that.
  std::string cost() {
    constexpr const char *lots[] = {"CLV12.C3", "ALF301.A26", "SOY24.24-01"},
                         *keys[] = {"F5", "F5", "F6", "F7"};
    return std::string("open LOTCOST\nenter ") + lots[upto(std::size(lots))] +
           "\ngo DOC:" + std::to_string(1 + upto(9)) + "\npress " + keys[upto(std::size(keys))] +
           "\npress F9\n";
  }
  std::string day(int deeds) {
    std::string steps =
        "pass Filing broke off\npass Another user has just changed\npass exceed | Y\npass left to pay\npass "
        "Document is paid | Y\npass is paid.\n"
        "pass has code 7\npass Invoice not found\npass Abandon | Y\npass Correct them | Y\n"
        "pass has cost what it should\npass Nothing was corrected\npass Which line shall\n"
        "pass posted no cost\npass document was changed meanwhile\npass cost to | Y\npass What does it cost "
        "| " +
        std::to_string(1 + upto(3)) + "." + std::to_string(10 + upto(80)) + "\n";
    for (const seed_clerk& c : clerks) steps += c.work.may_hear;
    while (deeds--) {
      seed_clerk& c = clerks[upto(std::size(kinds))];
      steps += std::string("open ") + c.work.screen + "\n" + c.deed() + "press F9\n";
      if (!upto(4)) steps += payment();
      if (!upto(6)) steps += cost();
    }
    return steps;
  }
};

struct seed_month : invoice {
  seed_month() : invoice("seed") {}

  // What was charged, less what was paid of it. Part of an invoice may be paid at once, in cash. Of one that
  // is voided the other payments stay, to the customer's credit.
  amount open_invoices() const {
    using text = seed_invoice::text;
    amount open = -paid_on_account(T_CR, "1100", -1);
    for (const mlDMA at : all(T_SEED_INVOICE)) {
      const record_ptr r = read_of(db, T_SEED_INVOICE, at);
      constexpr auto not_posted = seed_invoice::flags::voided | seed_invoice::flags::no_stock;
      if (!(fixed_int(r.get(), seed_invoice::fixed::flags) & not_posted))
        open += posted(r.get(), text::account_posting);
      open += posted(r.get(), text::cash_posting) - fixed_int(r.get(), seed_invoice::fixed::paid);
    }
    return open;
  }
  amount open_bills() const {
    amount open = -paid_on_account(T_CD, "2010", 1);
    for (const mlDMA at : all(T_VB)) {
      const record_ptr r = read_of(db, T_VB, at);
      if (!(fixed_int(r.get(), seed_purchase::fixed::flags) & seed_purchase::flags::voided))
        open -= posted(r.get(), seed_purchase::text::account_posting);
      open -= fixed_int(r.get(), seed_purchase::fixed::paid);
    }
    return open;
  }
  // In lots, and loose.
  amount worth_of_seed() const {
    amount worth = 0;
    for (const table_slot table : {T_LOT, T_ITEM})
      for (const mlDMA at : all(table)) worth += total(::worth_of_stock(seed_goods(at)));
    return worth;
  }
  amount first_worth = worth_of_seed();

  void expect_books_agree() const {
    EXPECT_EQ(company.check(), "");
    figures moved = accounts();
    EXPECT_EQ(moved["1100"], open_invoices());
    EXPECT_EQ(-moved["2010"], open_bills());
    EXPECT_EQ(moved["1200"] + moved["1210"] + moved["1220"], worth_of_seed() - first_worth);
  }
  // What the portal was told is ordered stands there for its customer, with lines.
  void expect_received(const std::vector<std::string>& numbers) const {
    EXPECT_FALSE(numbers.empty());
    for (const std::string& number : numbers) {
      const record_ptr order = read(T_SEED_ORDER, number);
      EXPECT_TRUE(order && occ_value(order.get(), seed_order::value::customer, 1) &&
                  occ_count_values(order.get(), seed_order::value::variety))
          << number;
    }
  }
};

TEST_F(seed_month, of_all_work_at_once_leaves_the_books_right) {
  constexpr int days = 3, deeds = 8;
  ASSERT_EQ(
      company.play(std::string(seed_sales.may_hear) +
                   "open KO\nenter RUSK\ngo FL\nenter 3\ngo OQ:1\n"
                   "enter 9000 | ALF301.A26 | 900 | SOY24.24-01\npress F10\nexpect NA empty\npress F9\n"
                   "open BQ\nenter BASIN | 9000 | CLV12 | 900 | SOY24\npress F10\nexpect NM empty\npress F9\n"
                   "open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 50000 | WHT88\ngo UC:1\nenter 8.50\n"
                   "press F10\nexpect NM empty\npress F9\n"
                   "open RECEIVER\ngo GC\nenter 3002 | WHT88.W3\nmessage add it now\nanswer Y\n"
                   "enter 30000 | 18000\npress F10\nexpect GC empty\npress F9\n"
                   "open BLEND\ngo FL\nenter B\nmessage Blend Name\nanswer\ngo IF:1\nenter ALF301 | 5000\n"
                   "go IF:2\nenter CLV12 | 5000\ngo IT:1\nenter PLOT1\npress F10\nexpect DE empty\n"),
      "");
  const int seed = from_environment("TEST_SEED", 0);
  seed_station at[stations];
  int name = 0;
  std::vector<std::string> ordered;  // by the portal
  for (seed_station& s : at) s.begin(++name, seed);
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 0));
  for (int day = 1; day <= days || std::chrono::steady_clock::now() < end; ++day) {
    std::vector<std::future<std::string>> plays;
    std::string all_steps[stations];
    const int killed = day % 2 ? -1 : at[0].upto(stations);
    for (int n = 0; n < stations; ++n) {
      const std::string limit = n == killed ? "-s KILL " + std::to_string(2 + at[0].upto(3)) + ".5" : "250";
      all_steps[n] = at[n].day(n == killed ? 5 * deeds : deeds);
      plays.push_back(std::async(std::launch::async, [this, limit, steps = all_steps[n]] {
        return company.play(steps, "ANNA", limit);
      }));
    }
    const std::string folder = company.folder / "portal";
    {
      const portal_station answers(company, folder);
      for (std::string& number : portal_orders(folder, day + 100 * seed, 8))
        ordered.push_back(std::move(number));
    }
    for (int n = 0; n < stations; ++n) {
      const std::string said = plays[n].get();
      EXPECT_EQ(n == killed ? "" : said, "") << all_steps[n];
    }
    if (killed >= 0) at[killed].begin(++name, seed);
    expect_books_agree();
    expect_received(ordered);
    if (HasFailure()) return;
  }
  // Prices were mended all the time: what followed is corrected.
  std::string corrections = "pass Correct them | Y\npass has cost what it should\nopen LOTCOST\n";
  for (const char* lot : {"CLV12.C3", "SOY24.24-01", "WHT88.W3", "ALF301.A26", "PLOT1.P1"})
    corrections += std::string("go LOT\nenter ") + lot + "\npress F7\nexpect LOT = " + lot + "\n";
  EXPECT_EQ(company.play(corrections), "");
  expect_books_agree();
  ASSERT_EQ(company.play("open PYBATCH\npress F4 F10\nmessage File now\nanswer YES\n"
                         "message numbers were assigned\nanswer\nexpect CN empty"),
            "");
  EXPECT_FALSE(all(T_PY).empty());
  expect_books_agree();
}

}

// Two clerks enter, change, void, take up again and delete seed orders by chance and at once; half of them
// draw from one contract. What the contract has given is what standing orders took, and each lot and variety
// lists just the orders that commit it. TEST_ROUNDS and TEST_SEED choose another run.
#include <gtest/gtest.h>

#include <future>
#include <random>

#include "bookkit/company.h"
#include "slotio/items.h"
#include "tables/seed_order.h"
#include "tests/fixtures/session.h"

namespace {

using text = seed_order::text;
using value = seed_order::value;

// A variable that is set wins even if it holds no number: atoi makes 0 of it, and 0 rounds play
// nothing.
int from_environment(const char* name, int usual) { return getenv(name) ? std::atoi(getenv(name)) : usual; }

bool has_code(const record_buffer* order, const char* codes) {
  return list_shares_item(occ_text(order, text::status, 1), codes);
}

struct busy_desk {
  sample_company company{"seed"};
  std::mt19937 dice{static_cast<unsigned>(from_environment("TEST_SEED", 7))};

  // Gives 0 to sides - 1, so sides must be above zero and !roll(5) comes true about once in five.
  int roll(int sides) { return static_cast<int>(dice() % static_cast<unsigned>(sides)); }
  std::string one_of(const std::vector<std::string>& texts) {
    return texts[static_cast<std::size_t>(roll(static_cast<int>(texts.size())))];
  }
  std::string few() { return std::to_string(1 + roll(9)); }

  // What the other clerk holds just then is refused; F6 gives that up.
  static inline const std::string or_not = "press F6\nexpect @ = Add:\nclick Order\n";

  std::string new_order() {
    std::string steps = "enter LINDEN\n";
    if (roll(2)) steps += "click Shipping\ngo CS:1\nenter 26001\ngo OQ:1\nenter " + few() + "\nclick Order\n";
    const std::string line = roll(2) ? "2" : "3";
    steps += "go OQ:" + line + "\nenter " + few() + " | " +
             one_of({"CRN4210.4210-F", "ALF301.A26", "ALF301-B", "BRM40", "CLV12.C3"}) + "\n";
    return steps + "press F10\n" + or_not;
  }
  // The order of these cases sets the odds: a standing order is deleted in 1/5 of rolls, voided in
  // 4/15 and changed in 8/15. A void one is taken up again unless it is deleted.
  std::string change_of(const record_buffer* order) {
    const std::string shown = "go ON\nenter " + text_in(order, text::number) + "\n";
    if (!roll(5)) return shown + "press F8\nmessage or delete\nanswer D\n" + or_not;
    if (has_code(order, "0")) return shown + "press F8\nmessage or delete\nanswer U\n" + or_not;
    if (!roll(3)) return shown + "press F8\nmessage or delete\nanswer V\n" + or_not;
    const std::string line = std::to_string(1 + occ_count_values(order, value::variety) / 2);
    return shown + "go OQ:" + line + "\nenter " + few() + "\npress F10\n" + or_not;
  }
  // Contracts, code 3, are left out, so no clerk changes or deletes the one that the others draw
  // from.
  std::vector<mlDMA> orders() {
    std::vector<mlDMA> all;
    for_each_record(company.open(), seed_order::table, [&](const record_buffer* r) {
      if (!has_code(r, "3")) all.push_back(head_of(r)->address);
    });
    company.close();
    return all;
  }
  std::string deeds(std::size_t station, const std::vector<mlDMA>& orders) {
    std::string steps =
        "pass Calculate a discount | N\npass Abandon | Y\npass Try editing later\npass has "
        "been used\n"
        "pass has not been filed\npass Nothing was changed\npass greater than contract\npass still has "
        "quantities\n"
        "pass credit limit\npass Attempting to match | N\npass deleted by another\npass no variety | Y\nopen "
        "KO\n";
    for (int n = 0; n < 5; ++n) steps += new_order();
    const int db = company.open();
    // Of five orders, station 0 gets positions 0, 2 and 4, station 1 gets 1 and 3. The clerks thus
    // never change the same listed order, but still meet at the contract.
    for (std::size_t n = station; n < orders.size(); n += 2)
      if (roll(3)) steps += change_of(record_ptr(rcred(db, orders[n])).get());
    company.close();
    return steps;
  }

  // A contract line of 400 with 380 open has given 20, which must equal the open quantities of
  // lines with a source, say 12 and 8, in orders that aren't void.
  void expect_all_is_right() {
    EXPECT_EQ(company.check(), "");
    const int db = company.open();
    double given = 0, taken = 0;
    for_each_record(db, seed_order::table, [&](const record_buffer* r) {
      const bool is_contract = has_code(r, "3");
      for (int n = 1; n <= occ_count(r, text::open); ++n) {
        const double open = num_text_to_double(occ_text(r, text::open, n));
        if (is_contract) given += num_text_to_double(occ_text(r, text::ordered, n)) - open;
        if (!is_contract && occ_value(r, value::source, n) && !has_code(r, "0")) taken += open;
      }
    });
    EXPECT_EQ(given, taken);
    company.close();
  }
};

TEST(seed_desk, gives_from_a_contract_what_standing_orders_have_taken) {
  busy_desk desk;
  ASSERT_EQ(desk.company.play(
                "pass Calculate a discount | N\nopen KO\nenter LINDEN\ngo FL\nenter 3\n"
                "go OQ\nenter 400 | CRN4210\npress F10\nexpect @ = Add:"),
            "");
  for (int round = from_environment("TEST_ROUNDS", 3); round; --round) {
    const std::vector<mlDMA> orders = desk.orders();
    // Both scripts are written before the second thread starts, so the dice are rolled by one
    // thread only.
    const std::string first = desk.deeds(0, orders), second = desk.deeds(1, orders);
    // Without launch::async the call might be put off until get(), and the clerks would work one
    // after the other.
    auto other = std::async(std::launch::async, [&] { return desk.company.play(second); });
    EXPECT_EQ(desk.company.play(first), "") << first;
    EXPECT_EQ(other.get(), "") << second;
    // Totals are compared only after get() has seen the other clerk finish.
    desk.expect_all_is_right();
  }
}

}

// A nursery types on some lines of the marketer's order how much it can ship, while that changes by chance.
// What was typed stays with its line, also where the same flowers stand on several.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run.
#include <chrono>
#include <optional>
#include <random>

#include "trade.h"

namespace {

// One line of the order as both firms should show it. While shipped is empty, the nursery is
// expected to ship whatever is ordered. Once typed, it stays below ordered, since later changes
// raise a quantity but don't lower it.
struct sent_line {
  std::string item;
  int ordered = 0;
  std::optional<int> shipped = {};  // typed by the nursery
};

const std::string may_hear =
                      "pass Send it again | Y\npass have been sent\npass backorder\npass credit limit | Y\n",
                  sends = "press F10\nexpect screen QXF_POPUP_1\npress F10\nexpect NM empty\n",
                  at_nursery = accepts_it + may_hear + "press F9\nopen KO\ngo KO\nenter QX100-01\n";

struct changing_order {
  std::mt19937 dice;
  std::vector<sent_line> lines = {};

  // Gives 0 to sides - 1; sides must be above zero. The standard fixes the numbers of mt19937, so
  // with a plain remainder a seed repeats its run on other libraries too, which a standard
  // distribution doesn't promise.
  int roll(int sides) { return static_cast<int>(dice() % static_cast<unsigned>(sides)); }
  int any_line() { return roll(static_cast<int>(lines.size())); }
  sent_line line() { return {std::array{"ROSE-RED", "ROSE-PNK", "CASE-SUN"}[roll(3)], 2 + roll(12)}; }
  static std::string typed(const sent_line& l) {
    return "enter " + std::to_string(l.ordered) + " | " + l.item + "\n";
  }

  std::string begin() {
    std::string steps = "open KO\nenter GROVE\ngo QO:1\n";
    for (int n = 2 + roll(3); n; --n) steps += typed(lines.emplace_back(line()));
    return steps + sends;
  }
  std::string change() {
    const int n = any_line();
    const std::string at = ":" + std::to_string(n + 1) + "\n", begins = "open KO\ngo KO\nenter QX100\n";
    switch (roll(5)) {
      case 0:
        // An order keeps at least one line, or any_line would divide by zero; so the dice are
        // thrown again.
        if (lines.size() == 1) return change();
        lines.erase(lines.begin() + n);
        return begins + "go IN" + at + "press Ctrl+Delete\n" + sends;
      case 1:
        lines.insert(lines.begin() + n, line());
        return begins + "go QO" + at + "press Ctrl+B\ngo QO" + at + typed(lines[n]) + sends;
      case 2:
        lines.push_back(line());
        return begins + "go QO:" + std::to_string(lines.size()) + "\n" + typed(lines.back()) + sends;
      case 3:
        // Leaving out shipped empties it, as what was typed was meant for the old flowers.
        // ROSE-RED with 8 ordered and 5 typed becomes SUNRISE with 8, and ND should then say 8.
        lines[n] = {lines[n].item == "SUNRISE" ? "ROSE-RED" : "SUNRISE", lines[n].ordered};
        return begins + "go IN" + at + "enter " + lines[n].item + "\n" + sends;
      default:
        lines[n].ordered += 1 + roll(4);
        return begins + "go QO" + at + "enter " + std::to_string(lines[n].ordered) + "\n" + sends;
    }
  }

  std::string expected() const {
    std::string steps;
    int n = 0;
    for (const sent_line& l : lines) {
      const std::string at = ":" + std::to_string(++n) + " = ";
      steps += "expect IN" + at + l.item + "\nexpect QO" + at + std::to_string(l.ordered) + "\nexpect ND" +
               at + std::to_string(l.shipped.value_or(l.ordered)) + "\n";
    }
    // The row after the last must be blank, or a deleted line that stayed would go unnoticed.
    return steps + "expect IN:" + std::to_string(n + 1) + " empty\n";
  }
  std::string lacks_some() {
    const int n = any_line();
    // Gives 1 to ordered - 1. Lines start with at least 2, so roll doesn't get zero.
    lines[n].shipped = 1 + roll(lines[n].ordered - 1);
    return "go ND:" + std::to_string(n + 1) + "\nenter " + std::to_string(*lines[n].shipped) +
           "\npress F10\nexpect NM empty\n";
  }
};

TEST(nursery, ships_as_much_of_each_line_as_it_has_said) {
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 1));
  for (unsigned seed = from_environment("TEST_SEED", 1); std::chrono::steady_clock::now() < end; ++seed) {
    flower_trade firms;
    changing_order order{std::mt19937(seed)};
    std::string told = "TEST_SEED=" + std::to_string(seed) + "\n", steps = order.begin();
    // The first of the six rounds sends the new order, the other five a change.
    for (int changes = 6; changes; --changes, steps = order.change()) {
      told += steps;
      ASSERT_EQ(firms.marketer.play(may_hear + steps), "") << told;
      // The expected screen is put down before lacks_some alters the model, because it is compared
      // before the new quantity is typed.
      const std::string expected = order.expected(), types = order.roll(2) ? order.lacks_some() : "";
      told += types;
      ASSERT_EQ(firms.nursery.play(at_nursery + expected + types), "") << told;
    }
  }
}

}

// Whatever becomes of bills and of the checks that pay them, a vendor's card says what he is still owed, and
// each bill what was paid of it. The bills and checks that stand are kept here, too, as a clerk would on
// paper. With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run.
#include <chrono>

#include "payment.h"

namespace {

std::string money(amount cents) {
  // The size passed on is 31, one less than the 32 bytes of the buffer.
  char text[32];
  return num_text_scale_down(int64_to_text(cents, text, 31), money_decimals, 31);
}

// With a quantity of -2 the total is negative: such a bill lowers what the vendor is owed.
struct bill {
  std::string vendor;
  amount quantity, price;
  bool is_void = false;
  amount total() const { return quantity * price; }
};
// The discount is part of what is paid, not on top of it: 10.00 with 0.20 off settles 10.00 of the
// bill, for 9.80 in money.
struct paid_line {
  std::string bill;  // "": on account
  amount paid, discount;
};
struct check {
  std::string vendor;
  std::vector<paid_line> lines;
  bool is_void = false;
};

struct vendors : payment {
  const std::vector<std::string> names = {"IRONWOOD", "HOLLIS", "BADGER"};
  std::map<std::string, bill> bills;  // by number
  std::map<std::string, check> checks;
  // One seed gives one run, since names, prices and choices are drawn from here in a fixed order.
  // A roll that is added or moved changes all that follows it.
  std::mt19937 dice{static_cast<unsigned>(from_environment("TEST_SEED", 1))};
  int last_bill = 6000, last_check = 9000;

  // From 0 to sides - 1. Sides must not be 0, so any_of needs a map that isn't empty; deed() sees
  // to that.
  int roll(int sides) { return static_cast<int>(dice() % static_cast<unsigned>(sides)); }
  std::string any_name() { return names[roll(std::ssize(names))]; }
  amount any_price() { return 33 * (3 + roll(100)); }
  template <class Document>
  std::string any_of(const std::map<std::string, Document>& all) {
    return std::next(all.begin(), roll(std::ssize(all)))->first;
  }
  static std::string shown(const std::string& screen, const std::string& label, const std::string& number) {
    return "open " + screen + "\ngo " + label + "\nenter " + number + "\nexpect @ = Select:\n";
  }

  // Counts discounts too, as they are within the paid amounts. A void check pays nothing, but
  // keeps its lines for the day it is brought back.
  amount paid_of(const std::string& bill) const {
    amount paid = 0;
    for (const auto& [number, c] : checks)
      for (const paid_line& line : c.lines)
        if (line.bill == bill && !c.is_void) paid += line.paid;
    return paid;
  }
  // Its checks stay with the former vendor, as money that he has on account.
  void release_checks_of(const std::string& bill) {
    // Void checks are released as well, or they would pay the bill again once they are un-voided.
    // The discount lapses with the bill: 10.00 less 0.20 leaves 9.80 on account.
    for (auto& [number, c] : checks)
      for (paid_line& line : c.lines)
        if (line.bill == bill) line = {"", line.paid - line.discount, 0};
  }

  // What a bookkeeper does
  // --------------------------------------------------------------------------------------------

  std::string add_bill() {
    const std::string number = std::to_string(++last_bill);
    // One bill in six is for -2 pieces, the others for 1 to 9.
    const bill b{any_name(), roll(6) ? 1 + roll(9) : -2, any_price()};
    bills[number] = b;
    return "open VB\nenter " + b.vendor + " | V" + number + " | " + std::to_string(b.quantity) +
           " | HOSE\ngo UP:1\nenter " + money(b.price) + "\n" + filed;
  }

  std::string change_bill() {
    const std::string number = any_of(bills), found = shown("VB", "VB", number);
    bill& b = bills[number];
    // A void bill is only brought back; the changes below are for bills that stand.
    if (std::exchange(b.is_void, false)) return found + undone("U");
    switch (roll(4)) {
      case 0:
        release_checks_of(number);
        bills.erase(number);
        return found + undone("D");
      // The checks aren't released here: their lines still name the bill and go on counting as
      // paid on it.
      case 1: b.is_void = true; return found + undone("V");
      case 2: {
        // The draw may give the same vendor again, and then the checks keep paying the bill.
        const std::string former = std::exchange(b.vendor, any_name());
        if (b.vendor != former) release_checks_of(number);
        return found + "go NM\nenter " + b.vendor + "\npress F10\n";
      }
      default: b.price = any_price(); return found + "go UP:1\nenter " + money(b.price) + "\npress F10\n";
    }
  }

  // All or half of what is open, and something on account.
  std::string add_check() {
    const std::string number = std::to_string(++last_check);
    check c{any_name(), {}};
    std::string steps = "open CD\nenter " + c.vendor + "\n", at;
    // Rows count from 1, so this must run before the line is added to the check: with two lines
    // there, it points to row 3.
    const auto next_line = [&] { at = ':' + std::to_string(c.lines.size() + 1) + "\nenter "; };
    for (const auto& [bill_number, b] : bills) {
      // A bill that became cheaper after it was paid has a negative amount open. Half is cut to
      // whole cents, so that 0.99 gives 0.49, and a single cent gives 0 and is skipped.
      const amount open = b.total() - paid_of(bill_number), paid = roll(2) ? open : open / 2;
      if (b.vendor != c.vendor || b.is_void || !paid || !roll(3)) continue;
      const int percent = paid > 0 && !roll(3) ? 2 : 0;
      next_line();
      // The discount is entered twice, first as 9 and then as the percentage that is meant. Only
      // the latter is kept in our books, so the 9 must leave no trace.
      steps += "go NV" + at + bill_number + "\ngo AM" + at + money(paid) + "\ngo DI" + at + "9\ngo DI" + at +
               std::to_string(percent) + "\n";
      c.lines.push_back({bill_number, paid, rounded_quotient(wide_amount{paid} * percent, 100)});
    }
    next_line();
    steps += "go AM" + at + "5.00\ngo AC" + at + "2010\ngo NO\nenter " + number + "\npress F10\n";
    // This last line gives the check something to pay even when no bill was chosen.
    c.lines.push_back({"", 5'00, 0});
    checks[number] = c;
    return steps;
  }
  std::string change_check() {
    const std::string number = any_of(checks), found = shown("CD", "NO", number);
    if (!roll(4)) {
      checks.erase(number);
      return found + undone("D");
    }
    // Only what is asked for: note_what_was_refused() later puts the flag as the stored check has
    // it.
    checks[number].is_void ^= true;
    return found + undone(checks[number].is_void ? "V" : "U");
  }
  std::string deed() {
    // A third of the deeds are new bills and two ninths new checks, once there are some of both;
    // the rest change what is there. The tests for empty maps come first because any_of can't
    // choose from nothing.
    if (bills.empty() || !roll(3)) return add_bill();
    if (checks.empty() || !roll(3)) return add_check();
    return roll(2) ? change_bill() : change_check();
  }

  // What must hold
  // --------------------------------------------------------------------------------------------

  // A check isn't brought back when its bills have been paid otherwise.
  void note_what_was_refused() {
    for (auto& [number, c] : checks)
      c.is_void = fixed_int(read(T_CD, number).get(), cd::fixed::flags) & cd::flags::voided;
  }
  // Bills lower the balance and payments raise it: a bill of 29.70 takes it from 0 to -29.70, and
  // a check for all of it brings it back to 0. Money on account counts for the vendor of the
  // check, whoever has the bill now.
  void expect_cards_agree(const std::map<std::string, amount>& first) {
    std::map<std::string, amount> balances = first;
    for (const auto& [number, b] : bills)
      if (!b.is_void) balances[b.vendor] -= b.total();
    for (const auto& [number, c] : checks)
      for (const paid_line& line : c.lines)
        if (!c.is_void) balances[c.vendor] += line.paid;
    for (const auto& [name, balance] : balances) EXPECT_EQ(owed_to(name.c_str()), balance) << name;
    // Goes through the stored bills, not ours, so one that isn't in our books must show 0 as paid.
    for (const mlDMA at : all(T_VB)) {
      const record_ptr r = read_of(db, T_VB, at);
      const std::string number = text_in(r.get(), vb::text::number);
      EXPECT_EQ(fixed_int(r.get(), vb::fixed::paid), paid_of(number)) << number;
    }
  }
};

}

TEST_F(vendors, are_owed_what_their_bills_and_checks_say) {
  // The least number of deeds. Without TEST_SECONDS the time is up at once, and these are all.
  constexpr int deeds = 30;
  const std::string may_hear =
      "pass waits for less | Y\npass Document is paid | Y\npass will stay on that account | Y\n"
      "pass left to pay\npass a part of that | Y\npass for less than 0 | Y\npass Nothing was changed\npass "
      "is paid\npass Abandon | Y\n"
      "pass brings goods for less than 0 | Y\npass Negative cost\npass has a negative cost\n";
  // Balances from before the first deed, to which our books only add.
  std::map<std::string, amount> first;
  for (const std::string& name : names) first[name] = owed_to(name.c_str());
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 0));
  for (int n = 0; n < deeds || std::chrono::steady_clock::now() < end; ++n) {
    // Our books are changed here already, before the steps are played.
    const std::string steps = deed();
    SCOPED_TRACE(steps);
    ASSERT_EQ(company.play(may_hear + steps + "wait 20\npress F9\nexpect menu\n"), "");
    // Must come before the comparison, which leaves out the checks that are marked void.
    note_what_was_refused();
    expect_cards_agree(first);
    // Each deed builds on the ones before, so after a first difference the later ones would tell
    // nothing new. EXPECT_EQ alone doesn't end the loop.
    if (HasFailure()) return;
  }
}

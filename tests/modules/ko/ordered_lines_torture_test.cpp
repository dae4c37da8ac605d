// However an order's lines change, and whatever is invoiced of it, voided and un-voided in between: it waits
// for what was ordered less what the invoices that stand have brought.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run.
#include <chrono>
#include <set>

#include "tests/fixtures/clerks/clerk.h"
#include "tests/fixtures/invoices.h"

namespace {

// Plays random dealings with one order against the sample company and keeps a small model of that
// order beside them. deed() writes the script of one step, a changed order or an invoice made,
// voided or brought back, and alters lines, gone, invoices and is_standing to match. Once the
// whole script is played, awaited() reads what the order on file waits for, and rule() works it
// out from the model and the shipped quantities on file. The two must agree. The model runs ahead
// of the screens while the script is written, so the steps must be played complete and in the
// order they were made.
struct changing : invoice {
  std::mt19937 dice;
  std::vector<std::pair<amount, std::string>> lines;
  std::set<std::string>
      gone;  // of which nothing was ordered for a while: what has come then was something else
  std::vector<bool> invoices;  // stand
  bool is_standing = false;    // it waits for all again, whatever has come

  // Gives 0 to sides - 1. A plain remainder yields the same run for a seed with any standard
  // library, which the library's own distributions don't promise. Zero sides would divide by zero.
  int roll(int sides) { return static_cast<int>(dice() % static_cast<unsigned>(sides)); }
  std::string item() { return std::array{"RAKE", "RAKE", "HOSE", "GLOVES"}[roll(4)]; }
  static std::string at(const char* column, std::size_t n) {
    return std::string("go ") + column + ":" + std::to_string(n + 1) + "\n";
  }
  std::string add(std::size_t n) {
    lines.insert(lines.begin() + n, {1 + roll(9), item()});
    // With lines behind it the new one needs a gap first: the second of what are now three gets
    // Ctrl+B, the last of three is simply typed below the others.
    return at("QO", n) + (n + 1 < lines.size() ? "press Ctrl+B\n" + at("QO", n) : "") + "enter " +
           std::to_string(lines[n].first) + " | " + lines[n].second + "\n";
  }
  std::string change() {
    // Needs at least one line, which holds because the last one is never deleted below.
    const std::size_t n = roll(std::ssize(lines));
    if (!roll(8)) {
      is_standing = !is_standing;
      return std::string("click Details\ngo CY\n") +
             (is_standing ? "enter WEEKLY\n" : "press Home Shift+End Delete Enter\n");
    }
    switch (roll(6)) {
      case 0: lines[n].second = item(); return at("IN", n) + "enter " + lines[n].second + "\n";
      case 1: return lines.size() < 5 ? add(roll(std::ssize(lines) + 1)) : "";
      case 2:
      case 3:
        if (lines.size() < 2) return "";
        lines.erase(lines.begin() + n);
        return at("IN", n) + "press Ctrl+Delete\n";
      default:
        lines[n].first = 1 + roll(9);
        return at("QO", n) + "enter " + std::to_string(lines[n].first) + "\n";
    }
  }
  std::string deed() {
    if (roll(2)) {
      const std::string steps = change();
      // Looks at the lines as change() has left them, so it has to come after that call. Names are
      // not taken out again: an item ordered anew later stays out of both sums.
      for (const char* each : {"RAKE", "HOSE", "GLOVES"})
        if (std::ranges::none_of(lines, [&](const auto& l) { return l.second == each; })) gone.insert(each);
      return "open KO\ngo KO\nenter 2001\nexpect @ = Select:\n" + steps +
             "press F10\nexpect @ = Add:\nclose\n";
    }
    if (invoices.empty() || !roll(3)) {
      invoices.push_back(true);
      const std::string some = roll(2) ? "go QS:1\nenter " + std::to_string(1 + roll(9)) + "\n" : "";
      return "open NV\nenter BAKER\ngo KO\nenter 2001\ngo QO:9\nenter 1 | SHOVEL\n" + some +
             "press F10\nexpect @ = Add:\nclose\n";
    }
    const std::size_t n = roll(std::ssize(invoices));
    invoices[n] = !invoices[n];
    // Invoices are numbered from 1001 in the order they were made, and a voided one keeps its
    // place. The entry has been turned round already: true means that it was void until now.
    return "open NV\ngo NV\nenter " + std::to_string(1001 + n) + "\nexpect @ = Select:\npress F8\nmessage " +
           (invoices[n] ? "Un-void or delete\nanswer U" : "Void or delete\nanswer V") +
           "\nexpect @ = Add:\nclose\n";
  }

  figures awaited() {
    figures all;
    for (const mlDMA address : this->all(T_ORDER)) {
      const record_ptr r = read_of(db, T_ORDER, address);
      for (int n = occ_count_values(r.get(), ko::value::item); n; --n) {
        const amount open = quantity_of(occ_text(r.get(), ko::text::open, n));
        EXPECT_LE(open, quantity_of(occ_text(r.get(), ko::text::ordered, n))) << "line " << n;
        add_to(all, name_of(T_ITEM, occ_value(r.get(), ko::value::item, n)), open);
      }
    }
    return all;
  }
  void add_to(figures& all, const std::string& name, amount more) {
    if (!gone.contains(name)) ::add(all, name, more);
  }
  figures rule() {
    figures all;
    // Summed by item, since an invoice may fill either of two lines for the same goods: 3 RAKE and
    // 5 RAKE less 6 shipped leaves 2.
    for (const auto& [quantity, name] : lines) add_to(all, name, quantity * quantity_one);
    for (const mlDMA address : is_standing ? std::vector<mlDMA>() : this->all(T_INVOICE)) {
      const record_ptr r = read_of(db, T_INVOICE, address);
      if (fixed_int(r.get(), nv::fixed::flags) & nv::flags::voided) continue;
      for (int n = occ_count_values(r.get(), nv::value::item); n; --n)
        if (const std::string name = name_of(T_ITEM, occ_value(r.get(), nv::value::item, n));
            name != "SHOVEL")
          add_to(all, name, -quantity_of(occ_text(r.get(), nv::text::shipped, n)));
    }
    // When more came than was ordered, nothing is awaited, and the surplus is no debt of the
    // order.
    std::erase_if(all, [](const auto& item) { return item.second <= 0; });
    return all;
  }
  // A test fixture can't be created without a body. The test below makes its own, a new company
  // for each seed, and calls SetUp() itself.
  void TestBody() override {}
};

TEST(order, waits_for_what_no_invoice_has_brought_however_its_lines_change) {
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 5));
  for (unsigned seed = from_environment("TEST_SEED", 1); std::chrono::steady_clock::now() < end; ++seed) {
    changing firm;
    firm.SetUp();
    firm.dice.seed(seed);
    std::string steps =
        "pass backorder\npass has brought\npass credit limit | Y\npass waits for less | Y\n"
        "pass had another | Y\npass has been completed\nopen KO\nenter BAKER\n";
    for (std::size_t n = 0; n < 3; ++n) steps += firm.add(n);
    steps += "press F10\nexpect @ = Add:\nclose\n";
    for (int deeds = 3 + firm.roll(6); deeds; --deeds) steps += firm.deed();
    SCOPED_TRACE("TEST_SEED=" + std::to_string(seed) + "\n" + steps);
    ASSERT_EQ(firm.company.play(steps), "");
    EXPECT_EQ(firm.awaited(), firm.rule());
    // Stops at the first seed that fails, so that its trace is the last one printed.
    if (testing::Test::HasFailure()) return;
  }
}
}

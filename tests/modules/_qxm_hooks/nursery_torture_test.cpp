// Clerks of a nursery put orders right, make invoices of them, void some and let them count again, one after
// the other or at once. In the end the books are those of the invoices that stand, typed right at once.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run.
#include <chrono>

#include "tests/fixtures/at_stations.h"
#include "tests/fixtures/clerks/clerk.h"
#include "trade.h"

namespace {

// Lets random clerks, at one station or at three, change three orders, invoice them and void or
// restore invoices, and compares the result with a second company. That one gets only the invoices
// that still stand, each typed as an order of its own and invoiced at once. Stock has to agree
// exactly and accounts within a few cents. The clerks share one company, and a mutex guards the
// look at its invoices and the common log.
const std::string may_hear =
                      "pass waits for less | Y\npass credit limit | Y\npass has been corrected | Y\n"
                      "pass backorder\npass Un-void or delete | U\npass Void or delete | V\n",
                  converts = "press F12\n" + nursery_books::makes_invoice + "has become invoice\nclose\n",
                  another = "pass Is this another delivery | A\n",
                  put_right = "pass Is this another delivery | P\n";

std::string recalls(const std::string& order) {
  return "open KO\ngo KO\nenter " + order + "\nexpect @ = Select:\n";
}
// Files with F11 and waits for the order to come back before F12 turns it into an invoice. The
// number goes only into the customer's reference; the order's own number is given by the company.
std::string begins(int number, const std::string& lines, bool is_standing = false) {
  return "open KO\nenter DESMOTEK | PO-" + std::to_string(number) + "\ngo QO:1\n" + lines +
         (is_standing ? "click Details\ngo CY\nenter WEEKLY\nclick Order\n" : "") +
         "press F11\nexpect @ = Select:\n" + converts;
}

struct office_clerk {
  std::mt19937 dice;

  int roll(int sides) { return static_cast<int>(dice() % static_cast<unsigned>(sides)); }
  std::string quantity() { return std::to_string(1 + roll(5)); }
  std::string item() {
    // CASE-SUN stands here twice to come up twice as often, so that clerks meet more often over
    // the same stock.
    return std::array{"CASE-SUN", "CASE-SUN", "CASE-ROM", "SUNRISE", "MEADOW", "ROSE-RED"}[roll(6)];
  }
  std::string line() { return "enter " + quantity() + " | " + item() + "\n"; }
  // Touches one of the three first lines or types into the fourth. The default takes 3 and 4, so a
  // new quantity is twice as likely as any other change.
  std::string change() {
    const std::string at = ":" + std::to_string(1 + roll(3)) + "\n";
    switch (roll(5)) {
      case 0: return "go IN" + at + "enter " + item() + "\n";
      case 1: return "go IN" + at + "press Ctrl+Delete\n";
      case 2: return "go QO:4\n" + line();
      default: return "go QO" + at + "enter " + quantity() + "\n";
    }
  }
  // Needs at least one invoice, as roll(0) would divide by zero. The test makes three before any
  // clerk starts, and voided ones stay in the list so that they can be restored.
  std::string deed(const std::vector<std::string>& invoices) {
    const std::string order = recalls(std::to_string(2001 + roll(3)));
    const std::string& invoice = invoices[roll(std::ssize(invoices))];
    switch (roll(4)) {
      // The same key voids an invoice that stands and restores one that is void; may_hear has an
      // answer for either question.
      case 0: return "open NV\n" + recall(invoice) + "press F8\nexpect @ = Add:\n";
      case 1: return order + change() + "press F11\nexpect @ = Select:\n";
      case 2: return order + converts;
      default: return order + change() + "press F11\nexpect @ = Select:\n" + converts;
    }
  }
};

// What would have been typed, had everybody known it at once.
std::string typed_at_once(const nursery_books& firm) {
  std::map<std::string, std::string> standing;
  for (const mlDMA at : firm.all(T_INVOICE)) {
    const record_ptr r = read_of(firm.db, T_INVOICE, at);
    // Voided invoices leave no trace in the second company, which is just what the first one's
    // books have to show.
    if (fixed_int(r.get(), nv::fixed::flags) & nv::flags::voided) continue;
    std::string& lines = standing[text_in(r.get(), nv::text::number)];
    for (int n = 1; n <= occ_count_values(r.get(), nv::value::item); ++n)
      if (const mlDMA item = occ_value(r.get(), nv::value::item, n))
        lines +=
            "enter " + text_in(r.get(), nv::text::shipped, n) + " | " + firm.name_of(T_ITEM, item) + "\n";
  }
  std::string steps = may_hear;
  int number = 2000;
  for (const auto& [invoice, lines] : standing) steps += begins(++number, lines);
  return steps;
}

TEST(nursery, has_the_books_of_the_invoices_that_stand) {
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 1));
  for (unsigned seed = from_environment("TEST_SEED", 1); std::chrono::steady_clock::now() < end; ++seed) {
    nursery_books firm, always;
    office_clerk first{std::mt19937(seed)};
    std::string told = may_hear;
    for (int n = 1; n <= 3; ++n) told += begins(n, first.line() + first.line() + first.line(), n < 3);
    ASSERT_EQ(firm.company.play(told), "");
    std::mutex looking;
    const auto work = [&](int station) {
      // Each station has its own dice. Times 8 keeps the stations of one seed apart from those of
      // the next: seed 1 gives 8 and up, seed 2 gives 16 and up.
      office_clerk clerk{std::mt19937(seed * 8 + station)};
      for (int deeds = 5; deeds; --deeds) {
        std::unique_lock lock(looking);
        std::vector<std::string> invoices;
        for (const mlDMA at : firm.all(T_INVOICE)) invoices.push_back(firm.name_of(T_INVOICE, at));
        // The lock is let go before playing, or the stations would work one after the other. The
        // list may thus be out of date when the deed is done.
        lock.unlock();
        const std::string steps = may_hear + (clerk.roll(2) ? another : put_right) + clerk.deed(invoices),
                          refused = firm.company.play(steps, "ANNA", "30");  // a colleague has the order, say
        lock.lock();
        // A refusal is only noted, not counted as a failure, since clerks may get in each other's
        // way.
        told += "--- " + std::to_string(station) + "\n" + steps + refused + "\n";
      }
      return 0;
    };
    // Odd seeds work at three stations, even ones at a single station, where a fault is easier to
    // follow.
    at_stations(seed % 2 ? 3 : 1, work);
    for (const char* order : {"2001", "2002", "2003"})  // what was delivered twice may be completed
      told += firm.company.play(may_hear + another + recalls(order) + converts, "ANNA", "30");
    SCOPED_TRACE("TEST_SEED=" + std::to_string(seed) + "\n" + told);
    ASSERT_EQ(always.company.play(typed_at_once(firm)), "");
    EXPECT_EQ(firm.stock(), always.stock());
    figures off = firm.accounts();
    // Leaves the difference for each account. One of 3 cents is dropped below, one of 6 stays and
    // fails the test.
    for (const auto& [account, moved] : always.accounts()) add(off, account, -moved);
    std::erase_if(off, [](const auto& a) { return std::abs(a.second) <= 5; });  // cents, rounded elsewhere
    EXPECT_EQ(off, figures());
    EXPECT_EQ(firm.company.check(), "");
    if (testing::Test::HasFailure()) return;
  }
}

}

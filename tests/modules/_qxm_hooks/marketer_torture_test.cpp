// Orders of a marketer are put right and sent to their nurseries again, while the bills of these are
// corrected and colleagues deliver the flowers. In the end the books are those of what stands, typed right at
// once.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run.
#include <chrono>
#include <set>

#include "get/costing.h"
#include "marketer.h"
#include "tables/vb.h"
#include "tests/fixtures/at_stations.h"
#include "tests/fixtures/clerks/clerk.h"

namespace {

// An order is kept here as the test believes it to be, beside the steps that type it. Quantities
// and prices are texts, just as they are entered.
struct ordered_line {
  std::string item, quantity, price = "";  // what the nursery gets; "": what is usual
  std::string billed = "";                 // the price on its own bill, where that is another one
  int id = 0;                              // that of a line, wherever it moves
};
using order = std::vector<ordered_line>;

// An item decides which nursery gets its line, and with that how many purchase orders and bills an
// order has. The dice choose among these six, so roll in line() has to change with their number;
// an item that isn't listed makes at() throw.
const std::map<std::string, std::string> growers = {{"ROSE-RED", "01"}, {"ROSE-PNK", "01"},
                                                    {"ROSE-YEL", "01"}, {"CASE-SUN", "01"},
                                                    {"CARN-RED", "02"}, {"CARN-WHT", "02"}};

// These are answers for messages that may come up or not, depending on the dice. It ends with KO
// open, so steps for an order can follow directly.
const std::string
    may_hear =
        "station QX-1\npass Send it again | Y\npass processed locally\npass backorder\n"
        "pass credit limit | Y\npass has been used\npass waits for less | Y\n"
        "pass Un-void or delete | U\npass Void or delete | V\nopen KO\n",
    sends = "expect screen QXF_POPUP_1\npress F7\n", files = "press F10\nexpect NM empty\n";

// Select: shows that a record was found under the number. Without this check a wrong number would
// go on as a new record.
std::string recalls(const std::string& label, const std::string& number) {
  return "go " + label + "\nenter " + number + "\nexpect @ = Select:\n";
}
// Lines count from 0 in an order and from 1 on the screen: at("QO", 2) goes to QO:3.
std::string at(const std::string& label, std::size_t n) {
  return "go " + label + ":" + std::to_string(n + 1) + "\n";
}
std::string typed(const ordered_line& line) { return "enter " + line.quantity + " | " + line.item + "\n"; }
// The price stands on another page, so the steps return to Order, where the fields of the
// following steps are. An empty price clears the field, which brings back the usual one.
std::string put_price(std::size_t n, const std::string& price) {
  return "click Nurseries\n" + at("#5", n) +
         (price.empty() ? "press Home Shift+End Delete Enter\n" : "enter " + price + "\n") + "click Order\n";
}
// All lines are typed before any price, since prices need a change of page.
std::string typed(const order& o, const std::string& number) {
  std::string steps = "enter GROVE | " + number + "\ngo QO:1\n";
  for (const ordered_line& line : o) steps += typed(line);
  for (std::size_t n = 0; n < o.size(); ++n)
    if (!o[n].price.empty()) steps += put_price(n, o[n].price);
  return steps;
}
// The set is sorted, which std::ranges::includes in change() relies on.
std::set<std::string> nurseries_of(const order& o) {
  std::set<std::string> all;
  for (const ordered_line& line : o) all.insert(growers.at(line.item));
  return all;
}
// Each nursery has one popup, however many lines it gets: ROSE-RED with ROSE-PNK needs one,
// ROSE-RED with CARN-RED two.
std::string buys(const order& o) {
  std::string steps = "press F10\n";
  for (std::size_t n = nurseries_of(o).size(); n; --n) steps += sends;
  return steps + "expect NM empty\n";
}

// The clerk rolls what to do, returns it as steps for the screens, and keeps his own idea of the
// result. sent and bills are right only as long as the steps are played in the order in which they
// were made.
struct flower_clerk {
  std::mt19937 dice;
  std::map<std::string, std::string> bills = {};  // their numbers, by nursery
  order sent = {};                                // as the nurseries know it
  int last_id = 0;

  // The result is 0 to sides - 1. Sides must not be 0, so no caller may pass the size of an empty
  // order.
  int roll(int sides) { return static_cast<int>(dice() % static_cast<unsigned>(sides)); }
  // Each line gets a new id, even one with the same flowers as another, so send() can tell them
  // apart.
  ordered_line line() {
    return {.item = std::next(growers.begin(), roll(6))->first,
            .quantity = std::to_string(1 + roll(12)),
            .id = ++last_id};
  }
  order any_order() {
    order o;
    for (int n = 1 + roll(4); n; --n) o.push_back(line());
    if (!roll(3)) o[0].price = "7.50";
    return o;
  }
  // A price on a nursery's bill holds for the line that it was typed for. When that has gone, it holds for
  // another one with the same flowers.
  std::string send(order& o) {
    // The pointers lead into o, which doesn't grow or shrink during send(), so they stay good.
    std::vector<ordered_line*> typed_anew;
    // An old line is erased once it has been matched, so its price on the bill goes to one line at
    // most. If the order's price for the line has changed, the price on the bill no longer holds.
    const auto take_billed = [&](ordered_line& line, const auto& was) {
      line.billed = was != sent.end() && was->price == line.price ? was->billed : "";
      if (was != sent.end()) sent.erase(was);
    };
    // Lines that are still there are matched first. If a new ROSE-RED is put above one that was
    // billed at 3.33, the old line keeps 3.33 and the new one finds nothing left. In a single pass
    // the new one would take it.
    for (ordered_line& line : o) {
      // Nurseries get bill numbers in the order in which their flowers first appear, from 6001 on.
      // One that has a bill keeps its number.
      bills.try_emplace(growers.at(line.item), std::to_string(6001 + bills.size()));
      const auto was = std::ranges::find_if(
          sent, [&](const ordered_line& l) { return l.id == line.id && l.item == line.item; });
      if (was == sent.end())
        typed_anew.push_back(&line);
      else
        take_billed(line, was);
    }
    for (ordered_line* line : typed_anew)
      take_billed(*line, std::ranges::find(sent, line->item, &ordered_line::item));
    sent = o;
    return buys(o);
  }
  // A bill lists only its own nursery's lines. For ROSE-RED, CARN-RED, ROSE-PNK the third line is
  // the second on the bill of nursery 01, so its price goes to UP:2.
  std::string put_billed(const order& o, std::size_t n) const {
    const std::string nursery = growers.at(o[n].item);
    const auto above = std::count_if(o.begin(), o.begin() + static_cast<std::ptrdiff_t>(n),
                                     [&](const ordered_line& l) { return growers.at(l.item) == nursery; });
    return recalls("VB", bills.at(nursery)) + at("UP", above) + "enter " + o[n].billed + "\n" + files;
  }

  // A nursery whose flowers have all gone from the order keeps its purchase order, which the clerk is told.
  std::string change(order& o) {
    // The copy undoes a change that would leave a nursery without lines. Deleting the last line is
    // such a change, so the order never becomes empty and the roll below has something to choose
    // from.
    const order before = o;
    const std::size_t n = roll(std::ssize(o));
    std::string steps;
    switch (roll(6)) {
      case 0:
        o[n].quantity = line().quantity;
        steps = at("QO", n) + "enter " + o[n].quantity + "\n";
        break;
      case 1:
        // The id stays while the item changes, so send() has to compare both.
        o[n].item = line().item;
        steps = at("IN", n) + "enter " + o[n].item + "\n";
        break;
      case 2:
        o.insert(o.begin() + n, line());
        // Ctrl+B makes room at the line, and the steps go there again before they type into it.
        steps = at("QO", n) + "press Ctrl+B\n" + at("QO", n) + typed(o[n]);
        break;
      case 3:
        o.erase(o.begin() + n);
        steps = at("IN", n) + "press Ctrl+Delete\n";
        break;
      case 4:
        o[n].price = o[n].price.empty() ? "6.60" : "";
        steps = put_price(n, o[n].price);
        break;
      default: o.push_back(line()); steps = at("QO", o.size() - 1) + typed(o.back());
    }
    // A nursery may be added, but none may go. Empty steps mean that nothing is changed, on the
    // screen or in o.
    if (std::ranges::includes(nurseries_of(o), nurseries_of(before))) return steps;
    o = before;
    return "";
  }

  // Its first two lines stay, so that both nurseries do.
  std::string corrects_an_order() {
    const std::string line_3_to_5 = at("QO", 2 + roll(3));
    const std::string changes[] = {
        line_3_to_5 + "press Ctrl+Delete\n", "go QO:3\npress Ctrl+B\ngo QO:3\n" + typed(line()),
        "go IN:3\nenter " + line().item + "\n", "go QO:3\nenter " + line().quantity + "\n"};
    // Two nurseries are sure to be there, hence two popups, without asking what the order holds by
    // now.
    return recalls("KO", "QX10" + std::to_string(roll(3))) + changes[roll(4)] + "press F10\n" + sends +
           sends + "expect NM empty\n";
  }
  std::string delivers(const std::vector<std::string>& invoices) {
    const std::string other_quantity = at("QS", 2 + roll(3)) + "enter " + line().quantity + "\n",
                      recalled = invoices.empty() ? "" : recalls("NV", invoices[roll(std::ssize(invoices))]);
    // Without an invoice to recall, a new one is made. Otherwise 0 voids or brings back, 1
    // corrects, 2 delivers another quantity and 3 delivers as ordered.
    const int deed = recalled.empty() ? 2 : roll(4);
    if (deed == 0) return "open NV\n" + recalled + "press F8\nexpect @ = Add:\n";
    if (deed == 1) return "open NV\n" + recalled + other_quantity + files;
    return "open NV\nenter GROVE\ngo KO\nenter QX10" + std::to_string(roll(3)) + "\n" +
           (deed == 2 ? other_quantity : "") + files;
  }
};

// The bills are sorted by the vendor's number and not by their own, since the two firms may have
// numbered them differently.
std::string bills(const marketer_books& firm) {
  std::map<std::string, std::string> all;
  for (const mlDMA at : firm.all(T_VB)) {
    const record_ptr r = read_of(firm.db, T_VB, at);
    std::string& text = all[text_in(r.get(), vb::text::vendors_number)];
    for (int n = 1; n <= occ_count_values(r.get(), vb::value::item); ++n)
      text += text_in(r.get(), vb::text::received, n) + ' ' +
              firm.name_of(T_ITEM, occ_value(r.get(), vb::value::item, n)) + ' ' +
              text_in(r.get(), vb::text::unit_price, n) + '|';
  }
  std::string text;
  for (const auto& [number, lines] : all) text += number + ": " + lines + "\n";
  return text;
}

void expect_same(const marketer_books& firm, const marketer_books& always) {
  EXPECT_EQ(bills(firm), bills(always));
  EXPECT_EQ(firm.stock(), always.stock());
  EXPECT_EQ(firm.accounts(), always.accounts());
  EXPECT_EQ(firm.customers(), always.customers());
  EXPECT_EQ(firm.company.check(), "");
}

// The time is looked at only between trials, so one that has begun runs to its end. An ASSERT
// leaves just the trial, so the loop itself has to stop at a failure; the trace then names the
// seed for TEST_SEED.
template <class Trial>
void try_often(const Trial& trial) {
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 1));
  for (unsigned seed = from_environment("TEST_SEED", 1); std::chrono::steady_clock::now() < end; ++seed) {
    SCOPED_TRACE("TEST_SEED=" + std::to_string(seed));
    trial(seed);
    if (testing::Test::HasFailure()) return;
  }
}

TEST(marketer, buys_what_he_would_have_at_once) {
  try_often([](unsigned seed) {
    // The second clerk only sends and never rolls. He counts his own bills, because the final
    // order may name the nurseries in another order: where carnations were put above the first
    // roses, 6001 is theirs in his books.
    flower_clerk clerk{std::mt19937(seed)}, right{clerk.dice};
    order o = clerk.any_order();
    std::string steps = may_hear + typed(o, "PO-1") + clerk.send(o);
    for (int times = 1 + clerk.roll(3); times; --times) {
      if (const std::size_t n = clerk.roll(std::ssize(o)); clerk.roll(2)) {
        // After send() both orders are alike, line by line. The price goes into sent as well,
        // because the next send() looks for it there.
        o[n].billed = clerk.sent[n].billed = "3.33";
        steps += "open VB\n" + clerk.put_billed(o, n) + "close\n";
      }
      steps += recalls("KO", "QX100");
      for (int n = 1 + clerk.roll(2); n; --n) steps += clerk.change(o);
      steps += clerk.send(o);
    }
    // A copy is sent, since this clerk has no earlier order and send() would empty the billed
    // prices in o, which the loop below still needs.
    order known = o;
    std::string once = may_hear + typed(o, "PO-1") + right.send(known) + "open VB\n";
    for (std::size_t n = 0; n < o.size(); ++n)
      if (!o[n].billed.empty()) once += right.put_billed(o, n);
    SCOPED_TRACE(steps);
    marketer_books changed, always;
    constexpr int set_by_hand = 5;  // else bills tell what later ones cost
    for (const marketer_books* firm : {&changed, &always}) get::choose_costing(firm->db, set_by_hand);
    ASSERT_EQ(changed.company.play(steps), "");
    ASSERT_EQ(always.company.play(once), "");
    expect_same(changed, always);
  });
}

// What stands, typed by somebody who has known it all along.
std::string typed_at_once(const marketer_books& firm) {
  // The maps sort by number, so orders and invoices are typed in the sequence of their numbers,
  // wherever their records lie.
  std::map<std::string, std::string> orders, invoices;
  for (const mlDMA address : firm.all(T_ORDER)) {
    const record_ptr r = read_of(firm.db, T_ORDER, address);
    order o;
    for (int n = 1; n <= occ_count_values(r.get(), ko::value::item); ++n)
      if (const mlDMA item = occ_value(r.get(), ko::value::item, n))
        o.push_back({firm.name_of(T_ITEM, item), text_in(r.get(), ko::text::ordered, n)});
    const std::string number = text_in(r.get(), ko::text::number);
    orders[number] = typed(o, number) + buys(o);
  }
  for (const mlDMA address : firm.all(T_INVOICE)) {
    const record_ptr r = read_of(firm.db, T_INVOICE, address);
    // A voided invoice has no effect on the books that stand, so it isn't typed at all.
    if (fixed_int(r.get(), nv::fixed::flags) & nv::flags::voided) continue;
    std::string& steps = invoices[text_in(r.get(), nv::text::number)] = "enter GROVE\ngo IN:1\n";
    for (int n = 1; n <= occ_count_values(r.get(), nv::value::item); ++n)
      if (const mlDMA item = occ_value(r.get(), nv::value::item, n))
        steps +=
            "enter " + firm.name_of(T_ITEM, item) + " | " + text_in(r.get(), nv::text::shipped, n) + " |\n";
    steps += files;
  }
  std::string all = may_hear;
  for (const auto& [number, steps] : orders) all += steps;
  // The invoices follow when all orders are in, whatever the sequence was at the stations.
  all += "open NV\n";
  for (const auto& [number, steps] : invoices) all += steps;
  return all;
}

TEST(marketer, buys_and_sells_what_stands_though_several_work_on_it_at_once) {
  try_often([](unsigned seed) {
    marketer_books firm, always;
    flower_clerk first{std::mt19937(seed)};
    std::string told = may_hear;
    for (const char* number : {"PO-1", "PO-2", "PO-3"}) {
      // The first two lines belong to different nurseries and are never touched later, which is
      // why each sending can count on two popups.
      const order o{{"ROSE-PNK", "1"}, {"CARN-RED", "1"}, first.line(), first.line()};
      told += typed(o, number) + buys(o);
    }
    ASSERT_EQ(firm.company.play(told), "");
    // The lock guards the look at the invoices and the text in told. It is open while steps are
    // played, or the stations would only take turns.
    std::mutex looking;
    at_stations(3, [&](int station) {
      // Times 8 leaves room for the three stations, so none of them rolls like another one or like
      // one of the next seed.
      flower_clerk clerk{std::mt19937(seed * 8 + station)};
      for (int deeds = 6; deeds; --deeds) {
        std::unique_lock lock(looking);
        std::vector<std::string> invoices;
        for (const mlDMA address : firm.all(T_INVOICE)) invoices.push_back(firm.name_of(T_INVOICE, address));
        lock.unlock();
        // One station corrects orders and the others deliver. A refusal is no failure here, since
        // a colleague may have changed the record meanwhile; it is only noted for the trace.
        const std::string steps = station == 1 ? clerk.corrects_an_order() : clerk.delivers(invoices),
                          refused = firm.company.play(may_hear + steps, "ANNA", "30");  // as completed
        lock.lock();
        told += "--- " + std::to_string(station) + "\n" + steps + refused + "\n";
      }
      return 0;
    });
    SCOPED_TRACE(told);
    // The last sending of an order may have been refused, so all three are sent once more before
    // the books are compared.
    std::string again = may_hear;
    for (const char* number : {"QX100", "QX101", "QX102"})
      again += recalls("KO", number) + "press F10\n" + sends + sends + "expect NM empty\n";
    ASSERT_EQ(firm.company.play(again), "");
    ASSERT_EQ(always.company.play(typed_at_once(firm)), "");
    expect_same(firm, always);
  });
}

}

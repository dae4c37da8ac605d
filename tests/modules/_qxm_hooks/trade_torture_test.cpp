// A marketer's orders change by chance, also after his two nurseries have accepted or billed them. In the end
// each bills what he expects to owe it.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run.
#include <chrono>
#include <random>
#include <set>

#include "bookkit/bookkit.h"
#include "tables/defaults.h"
#include "tables/vb.h"
#include "trade.h"

namespace {

// Which of these messages come depends on the rolls, so the steps of marketer and nurseries alike
// are played with them in front.
const std::string may_hear =
    "pass Send it again | Y\npass have been sent\npass backorder\npass credit limit | Y\n"
    "pass has been corrected | Y\npass Is this another delivery | P\n";

// Adds a second nursery to the trade. Its members are built in the order they stand in: the box
// needs the company, and the server needs the box.
struct two_nurseries : flower_trade {
  sample_company oskern{"nursery"};
  std::filesystem::path to_oskern = box_of(oskern);
  ftp_server at_oskern{to_oskern};

  two_nurseries() {
    // accept relies on this: it types nothing itself, so what is pending has to be answered at
    // sign-on.
    for (sample_company* grower : {&nursery, &oskern})
      grower->before_sign_on = "pass An order is pending | A\n";
    set_station(oskern, "NUR-1");
    // These sample books call their owner 01, which is the other nursery's code here. Both the
    // name's record and the setting have to say 02 before the two firms are introduced.
    const int db = oskern.open();
    record_ptr own(rcredl(db, get::find_exact(T_NAME, name::index::code, "01")));
    occ_put_text(own.get(), name::text::code, 0, "02");
    rcwrtd(db, own);
    put_default_text(db, defaults::settings::own_name, "02");
    oskern.close();
    introduce(oskern, "DESMOTEK", at_marketer->address);
    introduce(marketer, "02", at_oskern.address);
    const int markets = marketer.open();
    record_ptr chain(rcredl(markets, get::find_exact(T_NAME, name::index::code, "GROVE-14")));
    occ_put_text(chain.get(), name::text::name, 0, "Breskan Markets");  // its nurseries see the whole order
    rcwrtd(markets, chain);
    marketer.close();
  }
};

// Unless is_named is set, the grower follows from the item. A line whose grower was named keeps it
// when its flowers change.
struct ordered_line {
  std::string item, grower;
  bool is_named = false;  // on the order
};
using order = std::vector<ordered_line>;

// A nursery charges for ice, and the marketer types that from its invoice.
constexpr char adds_ice[] =
    "expect @ = Select:\ngo DS:12\nenter Ice\ngo UP:12\nenter 4.00\npress F10\nexpect NM empty\n";

// Bills are indexed by the address of their order, so that is looked up by number first. The
// marketer's books are opened and closed here, so call it between two plays.
std::string bill_for(sample_company& marketer, const std::string& order) {
  marketer.open();
  index_cursor bills(current_database(), get::index_in(T_VB, vb::index::order));
  const mlDMA bill = bills.is(get::find_exact(T_BQ, bq::index::number, order)).first();
  const std::string number = text_in(get::read(T_VB, bill).get(), vb::text::number);
  marketer.close();
  return number;
}

// Element n of orders is QX10n, and element n of an order is row n + 1. Quantities and prices
// aren't kept: in the end the firms' books are compared with each other, not with this model.
struct changing_orders {
  std::mt19937 dice;
  std::vector<order> orders = {};

  int roll(int sides) { return static_cast<int>(dice() % static_cast<unsigned>(sides)); }
  ordered_line line() {
    const std::string item =
        std::array{"ROSE-RED", "ROSE-PNK", "CASE-SUN", "SUNRISE", "CARN-RED", "CARN-WHT"}[roll(6)];
    return {item, item.starts_with("CARN") ? "02" : "01"};
  }
  std::string typed(const ordered_line& l) {
    return "enter " + std::to_string(1 + roll(12)) + " | " + l.item + "\n";
  }
  static std::set<std::string> growers_of(const order& o) {
    std::set<std::string> all;
    for (const ordered_line& l : o) all.insert(l.grower);
    return all;
  }
  // One window comes for each nursery, not for each line: three lines of 01 and one of 02 make
  // two.
  static std::string send(const order& o) {
    std::string steps = "press F10\n";
    for (std::size_t n = growers_of(o).size(); n; --n) steps += "expect screen QXF_POPUP_1\npress F10\n";
    return steps + "expect NM empty\n";
  }
  std::string another() {
    order& o = orders.emplace_back();
    std::string steps =
        "open KO\nenter GROVE\n" + std::string(roll(3) ? "" : "go ST\nenter GROVE-14\n") + "go QO:1\n";
    for (int n = 1 + roll(4); n; --n) steps += typed(o.emplace_back(line()));
    return steps + send(o);
  }
  std::string change(int number) {
    order& o = orders[number];
    const order before = o;
    const int n = roll(static_cast<int>(o.size()));
    const std::string at = ":" + std::to_string(n + 1) + "\n";
    std::string steps = "open KO\ngo KO\nenter QX10" + std::to_string(number) + "\nexpect @ = Select:\n";
    switch (roll(7)) {
      case 0:
        // With a named grower, just the item of the new roll is used, so 01 may come to grow
        // CARN-RED. Otherwise the grower changes along with the flowers.
        o[n] = o[n].is_named ? ordered_line{line().item, o[n].grower, true} : line();
        steps += "go IN" + at + "enter " + o[n].item + "\n";
        break;
      case 1:
        o.push_back(line());
        steps += "go QO:" + std::to_string(o.size()) + "\n" + typed(o.back());
        break;
      case 2:
        o.erase(o.begin() + n);
        steps += "go IN" + at + "press Ctrl+Delete\n";
        break;
      case 3:
        o.insert(o.begin() + n, line());
        steps += "go QO" + at + "press Ctrl+B\ngo QO" + at + typed(o[n]);
        break;
      case 4:  // somebody else grows it this time
        o[n] = {o[n].item, o[n].grower == "01" ? "02" : "01", true};
        steps += "click Nurseries\ngo NU" + at + "enter " + o[n].grower + "\nclick Order\n";
        break;
      case 5:
        steps +=
            "click Nurseries\ngo #5" + at + "enter " + std::to_string(3 + roll(5)) + ".55\nclick Order\n";
        break;
      default: steps += "go QO" + at + "enter " + std::to_string(1 + roll(20)) + "\n";
    }
    // A nursery whose flowers have all gone keeps its order, which the clerk is told.
    if (std::ranges::includes(growers_of(o), growers_of(before))) return steps + send(o);
    // Going from 01 and 02 to 01 alone is undone, while gaining a nursery is sent. Deleting the
    // last line is undone too, so an order is never empty when roll gets its size. The empty
    // answer tells the caller that there is nothing to play.
    o = before;
    return "";
  }
};

// Where to find the same facts in the marketer's bills and in the nurseries' invoices, so that one
// function reads both. account is the one whose journal lines make up the total.
struct bill_fields {
  table_slot table, orders;
  int order, item, quantity;
  const char* account;
};
constexpr bill_fields owed = {.table = T_VB,
                              .orders = T_BQ,
                              .order = vb::value::order,
                              .item = vb::value::item,
                              .quantity = vb::text::received,
                              .account = "2010"},
                      charged = {.table = T_INVOICE,
                                 .orders = T_ORDER,
                                 .order = nv::value::order,
                                 .item = nv::value::item,
                                 .quantity = nv::text::shipped,
                                 .account = "1100"};

// By order: how many of each item, and the total in cents.
std::map<std::string, figures> bills(sample_company& firm, const bill_fields& at) {
  const int db = firm.open();
  const auto name = [&](table_slot table, mlDMA address) {
    return text_in(read_of(db, table, address).get(), 1);
  };
  std::map<std::string, figures> all;
  const int table = get_global_record()->tables[at.table][db].number;
  for (mlDMA address = mlfirst(db, table); address; address = mlget(db, address, 1)) {
    const record_ptr bill = read_of(db, at.table, address);
    // Bills for the same order add up here, so it doesn't matter whether one side has split what
    // the other has on a single document.
    figures& of_order = all[name(at.orders, occ_value(bill.get(), at.order, 1))];
    // A line without an item, such as the ice, has address 0 and is left out of the quantities;
    // its price still counts in the total.
    for (int n = occ_count_values(bill.get(), at.item); n; --n)
      if (const mlDMA item = occ_value(bill.get(), at.item, n))
        add(of_order, name(T_ITEM, item), quantity_of(occ_text(bill.get(), at.quantity, n)));
    // The journal is found by the invoice's field number for bills as well, so both tables must
    // keep it in the same place.
    const record_ptr journal = read_of(db, T_TJ, occ_value(bill.get(), nv::value::journal, 1));
    // A debt and the claim it answers have opposite signs in the two firms' journals, so the
    // amounts are compared without them.
    for (int n = occ_count(journal.get(), tj::text::amount); n; --n)
      if (name(T_GL, occ_value(journal.get(), tj::value::account, n)) == at.account)
        add(of_order, "total", std::abs(number_in(journal.get(), tj::text::amount, n)));
  }
  firm.close();
  return all;
}

// Until all that has come there is taken.
std::string accept(const sample_company& firm, const std::filesystem::path& box) {
  const auto waits = [&] {
    return std::ranges::any_of(std::filesystem::recursive_directory_iterator(box / "updates"),
                               [](const auto& file) { return file.path().extension() == ".KEL"; });
  };
  std::string refused;
  // Signing on and waiting is repeated up to five times. If a file is still there after the fifth,
  // that is reported; an empty answer means that the box has been emptied.
  for (int tries = 5; waits() && refused.empty(); --tries) {
    if (!tries) return "Something isn't taken.";
    refused = firm.play("wait 2000\n");
  }
  return refused;
}

TEST(nurseries, bill_what_their_marketer_expects_to_owe) {
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 1));
  for (unsigned seed = from_environment("TEST_SEED", 1); std::chrono::steady_clock::now() < end; ++seed) {
    two_nurseries firms;
    changing_orders clerk{std::mt19937(seed)};
    std::string told;
    const auto sent = [&](const std::string& steps) {
      told += steps;
      // A change that was undone has nothing to play.
      if (steps.empty()) return steps;
      const std::string refused = firms.marketer.play(may_hear + steps);
      // Both nurseries take what has come before the next deed, so that they don't bill an order
      // that is out of date.
      return refused + accept(firms.nursery, firms.to_nursery) + accept(firms.oskern, firms.to_oskern);
    };
    const auto billed = [&](int order) {
      std::string refused;
      for (const std::string& grower : clerk.growers_of(clerk.orders[order])) {
        // The nursery's order is the marketer's number with its own code, as in QX100-01. The text
        // ends before the invoice's number, as that depends on what was billed earlier.
        const std::string steps = "open KO\ngo KO\nenter QX10" + std::to_string(order) + "-" + grower +
                                  "\nexpect @ = Select:\npress F12\n" + nursery_books::makes_invoice +
                                  "has become invoice\n";
        told += steps;
        refused += (grower == "01" ? firms.nursery : firms.oskern).play(may_hear + steps);
      }
      return refused;
    };
    std::set<std::string> have_ice;
    const auto iced = [&](int order) -> std::string {
      const std::string grower = *clerk.growers_of(clerk.orders[order]).begin(),
                        number = "QX10" + std::to_string(order) + "-" + grower;
      // A nursery's order gets ice once, as a second time would type over the same row. If QX100
      // had lines of 02 alone and 01 joins later, QX100-01 can still get its own.
      if (!have_ice.insert(number).second) return "";
      // The same row is typed on the nursery's order and on the marketer's bill, so that their
      // totals still agree.
      const std::string sells = "open KO\ngo KO\nenter " + number + "\n" + adds_ice,
                        buys = "open VB\ngo VB\nenter " + bill_for(firms.marketer, number) + "\n" + adds_ice;
      told += sells + buys;
      return (grower == "01" ? firms.nursery : firms.oskern).play(may_hear + sells) +
             firms.marketer.play(may_hear + buys);
    };
    const int orders = 1 + clerk.roll(2);
    for (int n = 0; n < orders; ++n) ASSERT_EQ(sent(clerk.another()), "") << told;
    // Three to six deeds, each adding one line at most, to an order of up to four: that makes ten
    // lines, so row 12 stays free for the ice.
    for (int deeds = 3 + clerk.roll(4); deeds; --deeds) {
      const int order = clerk.roll(orders);
      const int deed = clerk.roll(6);
      // Of six rolls, one adds ice, two bill an order and three change it.
      ASSERT_EQ(deed == 0 ? iced(order) : deed < 3 ? billed(order) : sent(clerk.change(order)), "") << told;
    }
    // Changes may have come after the last billing, so each order is billed once more before the
    // books are compared.
    for (int n = 0; n < orders; ++n) ASSERT_EQ(billed(n), "") << told;
    // The checks below don't print the steps themselves; this adds them and the seed to whatever
    // fails.
    SCOPED_TRACE("TEST_SEED=" + std::to_string(seed) + "\n" + told);
    std::cout << seed << std::endl;
    std::map<std::string, figures> all = bills(firms.nursery, charged);
    // merge leaves out a key that is already there. The order numbers end in -01 or -02, so the
    // two nurseries share none and nothing is lost.
    all.merge(bills(firms.oskern, charged));
    EXPECT_EQ(all, bills(firms.marketer, owed));
    EXPECT_EQ(firms.marketer.check() + firms.nursery.check() + firms.oskern.check(), "");
    // EXPECT lets the test go on, so without this return further seeds would run after the one
    // that failed.
    if (testing::Test::HasFailure()) return;
  }
}
}

// A marketer's orders change by chance, also after his nursery has accepted or billed them. In the end it
// bills what he expects to owe.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run.
#include <chrono>
#include <random>

#include "tables/vb.h"
#include "trade.h"

namespace {

const std::string may_hear =
                      "pass Send it again | Y\npass have been sent\npass backorder\npass credit limit | Y\n"
                      "pass Using Special\npass has been corrected | Y\npass Is this another delivery | P\n",
                  sends = "press F10\nexpect screen QXF_POPUP_1\npress F10\nexpect NM empty\n";

struct changing_orders {
  std::mt19937 dice;
  std::vector<int> lines = {};  // of each order

  int roll(int sides) { return static_cast<int>(dice() % static_cast<unsigned>(sides)); }
  std::string item() {
    return std::array{"ROSE-RED", "ROSE-PNK", "ROSE-YEL", "CASE-SUN", "CASE-ROM", "SUNRISE"}[roll(6)];
  }
  std::string line() { return "enter " + std::to_string(1 + roll(12)) + " | " + item() + "\n"; }
  std::string another() {
    std::string steps = "open KO\nenter GROVE\ngo QO:1\n";
    lines.push_back(1 + roll(3));
    for (int n = lines.back(); n; --n) steps += line();
    return steps + sends;
  }
  std::string change(int order) {
    const std::string at = ":" + std::to_string(1 + roll(lines[order])) + "\n";
    std::string steps = "open KO\ngo KO\nenter QX10" + std::to_string(order) + "\nexpect @ = Select:\n";
    switch (roll(5)) {
      case 0: steps += "go IN" + at + "enter " + item() + "\n"; break;
      case 1: steps += "go QO:" + std::to_string(++lines[order]) + "\n" + line(); break;
      case 2:
        if (lines[order] > 1) {
          steps += "go IN" + at + "press Ctrl+Delete\n";
          --lines[order];
          break;
        }
        [[fallthrough]];
      case 3:
        steps +=
            "click Nurseries\ngo #5" + at + "enter " + std::to_string(3 + roll(5)) + ".55\nclick Order\n";
        break;
      default: steps += "go QO" + at + "enter " + std::to_string(1 + roll(20)) + "\n";
    }
    return steps + sends;
  }
};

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
    figures& of_order = all[name(at.orders, occ_value(bill.get(), at.order, 1))];
    for (int n = occ_count_values(bill.get(), at.item); n; --n)
      if (const mlDMA item = occ_value(bill.get(), at.item, n))
        add(of_order, name(T_ITEM, item), quantity_of(occ_text(bill.get(), at.quantity, n)));
    const record_ptr journal = read_of(db, T_TJ, occ_value(bill.get(), nv::value::journal, 1));
    for (int n = occ_count(journal.get(), tj::text::amount); n; --n)
      if (name(T_GL, occ_value(journal.get(), tj::value::account, n)) == at.account)
        add(of_order, "total", std::abs(number_in(journal.get(), tj::text::amount, n)));
  }
  firm.close();
  return all;
}

TEST(nursery, bills_what_its_marketer_expects_to_owe) {
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 1));
  for (unsigned seed = from_environment("TEST_SEED", 1); std::chrono::steady_clock::now() < end; ++seed) {
    flower_trade firms;
    changing_orders clerk{std::mt19937(seed)};
    std::string told;
    const auto sent = [&](const std::string& steps) {
      told += steps;
      if (const std::string refused = firms.marketer.play(may_hear + steps); !refused.empty()) return refused;
      const std::string refused = firms.nursery.play(std::string(accepts_it) + "press F9\n");
      const bool is_as_before = refused.find("Sending confirmation") != refused.npos;
      return is_as_before ? "" : refused;
    };
    const auto billed = [&](int order) {
      const std::string steps = "open KO\ngo KO\nenter QX10" + std::to_string(order) +
                                "-01\nexpect @ = Select:\npress F12\n" + nursery_books::makes_invoice +
                                "has become invoice\n";
      told += steps;
      return firms.nursery.play(may_hear + steps);
    };
    const int orders = 1 + clerk.roll(2);
    for (int n = 0; n < orders; ++n) ASSERT_EQ(sent(clerk.another()), "") << told;
    for (int deeds = 3 + clerk.roll(4); deeds; --deeds) {
      const int order = clerk.roll(orders);
      ASSERT_EQ(clerk.roll(3) ? sent(clerk.change(order)) : billed(order), "") << told;
    }
    for (int n = 0; n < orders; ++n) ASSERT_EQ(billed(n), "") << told;
    SCOPED_TRACE("TEST_SEED=" + std::to_string(seed) + "\n" + told);
    EXPECT_EQ(bills(firms.nursery, charged), bills(firms.marketer, owed));
    EXPECT_EQ(firms.marketer.check() + firms.nursery.check(), "");
    if (testing::Test::HasFailure()) return;
  }
}

}

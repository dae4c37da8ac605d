// Whatever a buyer does to orders and purchase invoices while the goods are being sold, stock, its value, the
// accounts and what is still to come agree with the invoices that stand.
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run.
#include <chrono>
#include <set>

#include "tables/ap.h"
#include "tables/bq.h"
#include "tables/tj.h"
#include "tests/fixtures/at_stations.h"
#include "tests/fixtures/clerks/purchases.h"
#include "tests/fixtures/dying_station.h"

namespace {

amount quantity_in(const record_buffer* r, int field, int line = 1) {
  return quantity_of(text_in(r, field, line).c_str());
}

// Goes after every deed in a script: the entry has to be cleared and F9 has to lead back to the
// menu, because the next deed starts from there.
const std::string done = "expect NM empty\npress F9\nexpect menu\n";

struct buying : invoice {
  buyer clerk{*this, 1};
  // Members are initialised in the order they are declared, so the gloves are already on account
  // 1220 when the figures below are taken and before a test files anything. The flag exists only
  // to make this write happen during construction.
  const bool gloves_lie_elsewhere = [this] {
    record_ptr gloves = lock_of(db, T_ITEM, address_of(T_ITEM, "GLOVES"));
    occ_put_value(gloves.get(), inventory::value::accounts, 1, address_of(T_GL, "1220"));
    return rcwrtd(db, gloves) != 0;
  }();
  // Taken before the first purchase, so that only the change in the balance is compared with the
  // bills.
  amount first_owed = owed();
  figures first_costs = [this] {
    figures costs;
    for (const char* item : {"HOSE", "RAKE", "GLOVES", "GD103"}) costs[item] = cost_of(item);
    return costs;
  }();

  // What must hold
  // --------------------------------------------------------------------------------------------

  amount owed() const {
    // The balance is kept in the vendor record, which is reached through an address in the name
    // record.
    const record_ptr who = read(T_NAME, "IRONWOOD");
    return fixed_int(read_of(db, T_VENDOR, occ_value(who.get(), name::value::vendor, 1)).get(),
                     ap::fixed::balance);
  }
  amount cost_of(const std::string& item) const {
    return fixed_int(read(T_ITEM, item.c_str()).get(), inventory::fixed::standard_cost);
  }
  // The latest bill that stands and brings goods for money tells it.
  void expect_costs_are_told() const {
    std::map<std::string, std::pair<std::string, amount>> last;  // by item: number of the bill, cost
    for (const mlDMA at : all(T_VB)) {
      const record_ptr r = read_of(db, T_VB, at);
      if (fixed_int(r.get(), vb::fixed::flags) & vb::flags::voided) continue;
      for (int line = 1; line <= occ_count_values(r.get(), vb::value::item); ++line) {
        const std::string item = text_in(read_of(db, T_ITEM, occ_value(r.get(), vb::value::item, line)).get(),
                                         1),
                          number = text_in(r.get(), vb::text::number);
        const amount price = number_in(r.get(), vb::text::unit_price, line);
        // A line without a price, or one that brings nothing or takes goods back, leaves the cost
        // as it was.
        if (!price || quantity_in(r.get(), vb::text::received, line) <= 0) continue;
        auto& known = last[item];
        // Numbers are compared as text, and on a tie the later line of the same bill wins. GD103
        // is priced by twelve but costed by one: a price of 1200 gives a cost of 100.
        if (number >= known.first) known = {number, item == "GD103" ? price / 12 : price};
      }
    }
    // An item that no standing bill has priced must be back at its first cost, as after its only
    // bill is voided.
    for (const auto& [item, cost] : first_costs)
      EXPECT_EQ(cost_of(item), last.contains(item) ? last[item].second : cost) << item;
  }
  // By account of the items
  figures value_missing_in_ledger() const {
    // Stock value less the ledger's movement, for accounts starting with 12. The difference need
    // not be zero, but it must not change: callers take it before the deeds and compare it
    // afterwards.
    figures missing;
    for (const mlDMA at : all(T_ITEM)) {
      const record_ptr r = read_of(db, T_ITEM, at);
      add(missing, name_of(T_GL, occ_value(r.get(), inventory::value::accounts, 1)), stock_value(r.get()));
    }
    for (const auto& [number, moved] : accounts())
      if (number.starts_with("12")) add(missing, number, -moved);
    return missing;
  }
  static void add_goods(figures& to, const std::string& item, amount quantity) {
    // STARTER is counted by its parts. Selling 3 adds -3 SHOVEL, -3 RAKE and, as GLOVES is listed
    // twice, -6 GLOVES.
    if (item != "STARTER") return add(to, item, quantity);
    for (const char* part : {"SHOVEL", "RAKE", "GLOVES", "GLOVES"}) add(to, part, quantity);
  }

  void expect_books_agree() const {
    figures received, still_to_come;
    // Indexed by order line, so element 0 stays unused.
    amount open[3] = {};
    // Order 3001 must have been filed before this is called.
    const record_ptr on_order = read(T_BQ, "3001");
    for (int line : {1, 2}) open[line] = quantity_in(on_order.get(), bq::text::ordered, line);
    amount billed = 0;
    for (const mlDMA at : all(T_VB)) {
      const record_ptr r = read_of(db, T_VB, at);
      if (fixed_int(r.get(), vb::fixed::flags) & vb::flags::voided) continue;
      const record_ptr journal = read_of(db, T_TJ, occ_value(r.get(), vb::value::journal, 1));
      // The bill names the journal line that holds the amount owed.
      billed += number_in(journal.get(), tj::text::amount,
                          static_cast<int>(number_in(r.get(), vb::text::account_posting)));
      for (int line = occ_count_values(r.get(), vb::value::item); line; --line) {
        const record_ptr goods = read_of(db, T_ITEM, occ_value(r.get(), vb::value::item, line));
        const std::string number = text_in(goods.get(), 1);
        // Bills count GD103 in twelves and stock counts single pieces, so 2 received are 24 in
        // stock.
        const int pack = number == "GD103" ? 12 : 1;
        const amount ordered = quantity_in(r.get(), vb::text::ordered, line),
                     came = quantity_in(r.get(), vb::text::received, line);
        add_goods(received, number, pack * came);
        // Without an order, 5 ordered and 3 received leave 2 to come; receiving more than was
        // ordered leaves 0. What an order still awaits is followed in open instead.
        if (!occ_value(r.get(), vb::value::order, 1))
          add(still_to_come, number, pack * std::max<amount>(ordered - came, 0));
        if (occ_value(r.get(), vb::value::order, 1))
          open[number == "HOSE" ? 1 : 2] -= quantity_in(r.get(), vb::text::received, line);
      }
    }
    for (const mlDMA at : all(T_INVOICE)) {
      const record_ptr r = read_of(db, T_INVOICE, at);
      // Only the first line of a sale is counted, so this holds only while sales have a single
      // line.
      const std::string number =
          text_in(read_of(db, T_ITEM, occ_value(r.get(), nv::value::item, 1)).get(), 1);
      add_goods(received, number, -quantity_in(r.get(), nv::text::shipped));
    }
    // No opening stock is allowed for: all goods must have come in on a bill.
    EXPECT_EQ(stock(), received);
    // Going through all items also catches a counter left on an item that no bill mentions.
    for (const mlDMA at : all(T_ITEM)) {
      const record_ptr r = read_of(db, T_ITEM, at);
      add(still_to_come, text_in(r.get(), 1), -fixed_int(r.get(), inventory::fixed::order_counter));
    }
    EXPECT_EQ(still_to_come, figures{});
    EXPECT_EQ(owed() - first_owed, billed);
    // Receipts may exceed the order: 1000 ordered and 1100 received give -100, for which the order
    // must show 0.
    for (int line : {1, 2})
      EXPECT_EQ(quantity_in(on_order.get(), bq::text::open, line), std::max<amount>(open[line], 0));
    expect_costs_are_told();
    EXPECT_EQ(company.check(), "");
  }
};

}

TEST_F(buying, in_any_order_leaves_the_books_right) {
  constexpr int sittings = 6, deeds = 6;
  ASSERT_EQ(company.play("open BQ\nenter IRONWOOD | 1000 | HOSE | 1000 | RAKE\n" + filed), "");
  // With the default of 0 the time is already up, so the loop ends after the fixed number of
  // sittings; a longer time only adds to them.
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 0));
  const figures missing = value_missing_in_ledger();
  for (int sitting = 0; sitting < sittings || std::chrono::steady_clock::now() < end; ++sitting) {
    std::string steps = clerk.may_hear;
    clerk.begin_sitting();
    for (int n = 0; n < deeds; ++n) steps += clerk.deed() + done;
    // A failure prints the whole script of its sitting.
    SCOPED_TRACE(steps);
    ASSERT_EQ(company.play(steps), "");
    expect_books_agree();
    EXPECT_EQ(value_missing_in_ledger(), missing);
    // The expectations above do not stop the test, and further sittings on wrong books would only
    // repeat the same failure.
    if (HasFailure()) return;
  }
}

TEST_F(buying, at_four_stations_at_once_leaves_the_books_right) {
  constexpr int stations = 4, deeds = 8;
  ASSERT_EQ(company.play("open BQ\nenter IRONWOOD | 1000 | HOSE | 1000 | RAKE\n" + filed), "");
  const figures missing = value_missing_in_ledger();
  std::string steps[stations];
  // All scripts are written before any station starts, as the stations share one clerk.
  for (std::string& all : steps) {
    all = "pass has been used\npass Insufficient\n";
    for (int n = 0; n < deeds; ++n) all += (clerk.roll(3) ? clerk.bought(false) : clerk.sold()) + done;
  }
  // Stations are numbered from 1, the scripts from 0.
  const auto work = [&](int n) { return company.play(steps[n - 1]); };
  EXPECT_EQ(at_stations(stations, work), std::vector<std::string>(stations));
  expect_books_agree();
  EXPECT_EQ(value_missing_in_ledger(), missing);
  // The set drops duplicates, so a smaller count means that two bills were given the same number.
  std::set<std::string> numbers;
  for (const mlDMA at : all(T_VB)) numbers.insert(text_in(read_of(db, T_VB, at).get(), vb::text::number));
  EXPECT_EQ(numbers.size(), all(T_VB).size());
}

// Killed while it holds the table's lock, in the midst of a receipt.
TEST_F(buying, of_a_station_that_dies_while_filing_leaves_whole_receipts_only) {
  ASSERT_EQ(company.play("open BQ\nenter IRONWOOD | 1000 | HOSE | 1000 | RAKE\n" + filed), "");
  std::string steps = "sign on ANNA secret\npass backordered\npass Filing broke off\nopen VB\n";
  for (int n = 0; n < 300; ++n)
    steps += "go BQ\nenter 3001\ngo QR:1\nenter 2\ngo QR:2\nenter 1\npress F10\nexpect NM empty\n";
  // The key of the lock on the bills' table, by which the station is caught in the act of filing.
  const std::uint64_t table_lock = chain_key(get_global_record()->tables[T_VB][db].number);
  for (int round = 0; round < 4; ++round) {
    // A round in which the station was not caught filing would prove nothing, so it fails.
    ASSERT_TRUE(dies_filing(company, steps, table_lock, round * 300)) << "it was never seen filing";
    // Half a receipt would show here as stock, debt or a reduced order that no standing bill
    // explains.
    expect_books_agree();
  }
}

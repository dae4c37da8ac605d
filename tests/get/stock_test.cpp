// Movements of stock: what they cost, what they leave, and that several stations lose none of them.
#include "tests/fixtures/stock.h"

#include <sys/wait.h>
#include <fstream>
#include <thread>
#include <utility>

#include "get/former_stock.h"

namespace {

using namespace stock_rule;
using stock = stocked_books;
using mark = inventoryaux::flags;

// Copies the whole record by its stored length and not up to the first zero byte, so two images
// differ if any byte of the record does.
std::string image_of(mlDMA address) {
  const record_ptr r(rcred(0, address));
  return {reinterpret_cast<char*>(r->record), static_cast<std::size_t>(head_of(r.get())->length)};
}

// Quantities and costs are whole ten-thousandths, so 24000 is 2.4000. Before the removal there are
// 3 at 2 and 4 at 3. Taking 5 oldest first costs (3 * 2 + 2 * 3) / 5 = 2.4, newest first (4 * 3 +
// 1 * 2) / 5 = 2.8, at average 18 / 7 = 2.5714, cut off and not rounded up. Taking 9 leaves two
// short, which are valued at 3, the cost of the goods used up last, and not at the standard 5: 24
// / 9 = 2.6666. A markup alters the told cost but not what is left: "*10" makes 2.4 into 2.64,
// "25" adds 0.25.
TEST_F(stock, a_removal_costs_what_the_rule_says_and_an_inquiry_tells_the_same) {
  const struct {
    std::uint32_t rules;
    const char* markup;
    amount quantity, cost;
    const char* left;
  } cases[] = {{oldest_first, "", 5, 24000, "2@3"},      {newest_first, "", 5, 28000, "2@2"},
               {standard_removals, "", 5, 50000, "2@3"}, {average_cost, "", 5, 25714, "2@2.5714"},
               {oldest_first, "", 7, 25714, ""},         {oldest_first, "", 9, 26666, "-2@3"},
               {markup, "*10", 5, 26400, "2@3"},         {markup, "/50", 5, 72000, "2@3"},
               {markup, "/0", 5, 24000, "2@3"},          {markup, "25", 5, 26500, "2@3"}};
  for (const auto& c : cases) {
    const mlDMA item = add_item("A");
    set(item, inventory::fixed::standard_cost, 5 * one);
    set(item, inventory::text::cost_markup, c.markup);
    move_stock(item, 3 * one, 2 * one, c.rules);
    move_stock(item, 4 * one, 3 * one, c.rules);
    const std::string before = image_of(item);
    // Stays on for both the inquiry and the real removal, so that the two are asked under the same
    // conditions.
    const flag_scope first(current_pws(), flag::first_entry_cost);
    {
      // Ends with this block. The same call after it must tell the same cost, but then does change
      // the entries.
      const flag_scope asks(current_pws(), flag::cost_inquiry);
      EXPECT_EQ(move_stock(item, -c.quantity * one, 0, c.rules), c.cost) << c.rules << c.markup;
      EXPECT_EQ(image_of(item), before);
    }
    EXPECT_EQ(move_stock(item, -c.quantity * one, 0, c.rules), c.cost) << c.rules << c.markup;
    EXPECT_EQ(held(item), c.left) << c.rules;
  }
}

// The first three are short at the standard cost of 2, so a receipt of 5 at 2 nets to 2@2. The
// later shortage of 2 at 2 stays beside a receipt at 3, because the costs differ. The next removal
// clears it away: 9 - 2 - 1 = 6.
TEST_F(stock, shortages_are_netted_and_short_lists_compacted) {
  const mlDMA item = add_item("A"), other = add_item("B");
  set(item, inventory::fixed::standard_cost, 2 * one);
  move_stock(item, -3 * one);
  move_stock(item, 5 * one, 2 * one);
  EXPECT_EQ(held(item), "2@2");
  move_stock(item, -4 * one);
  move_stock(item, 9 * one, 3 * one);
  EXPECT_EQ(held(item), "-2@2 9@3");
  move_stock(item, -one);
  EXPECT_EQ(held(item), "6@3");

  move_stock(other, -one, one);
  // One shortage and 18 receipts make 19 entries. Receipts of equal cost are not merged here, or
  // the count at the end would be lower.
  for (int n = 0; n < 18; ++n) move_stock(other, one, 7 * one);
  move_stock(other, one, 0, 0);  // would cancel the shortage, but is the twentieth
  EXPECT_EQ(entries_of(other).size(), 20u);
}

TEST_F(stock, what_is_taken_back_returns_at_its_own_cost) {
  const mlDMA item = add_item("A"), first = add_partner("V1"), second = add_partner("V2");
  move_stock(item, 3 * one, 2 * one, purchase, {}, first);
  move_stock(item, 4 * one, 3 * one, purchase, {}, second);
  EXPECT_EQ(figure(item, inventory::fixed::standard_cost), 3 * one);
  const amount cost = move_stock(item, -one);
  {
    // With this flag the unit comes back at the cost that its removal told, 2, and not at the
    // standard cost, which is 3 by now.
    const flag_scope keeps(current_pws(), flag::keep_caller_cost);
    EXPECT_EQ(move_stock(item, one, cost), 2 * one);
  }
  // Newest first alone would begin with the unit just returned at 2. The partner decides instead:
  // the four that came from V2 at 3 go, and both entries at 2 remain.
  move_stock(item, -4 * one, 0, purchase | standard_cost | newest_first, {}, second);
  EXPECT_EQ(held(item), "2@2 1@2");
}

// Each of 2,000 documents has found two units less at 2.00, in another entry. Now there are as many, half of
// them at 1.00.
TEST_F(stock, is_again_what_one_of_the_last_documents_found) {
  constexpr int documents = 2000;
  const record_ptr item(rcred(0, add_item("A")));
  // Document 1 finds 4,000 units, document 2,000 finds 2, so a quantity tells which document's
  // stock has been restored.
  const auto units_at = [](int n) { return 2 * (documents + 1 - n) * one; };
  for (int n = 1; n <= documents; ++n) {
    get::put_stock(item.get(), {{.cost = 2 * one, .quantity = units_at(n), .number = n}});
    get::note_former_stock(item.get(), n);
  }
  // That is less than eleven characters for each of the 2,000 documents. The loop below goes back
  // 250 documents at most and asks nothing about older ones.
  EXPECT_LT(std::strlen(occ_text(item.get(), inventory::text::former_stock, 0)), 21'000u);
  // Runs from the latest document backwards, because a return also drops what later documents have
  // noted, as the check for n + 1 shows.
  for (const int n : {documents, documents - 1, documents - 250}) {
    const amount half = units_at(n) / 2;
    // Half at 1 and half at 3 have the same quantity and the same total value as the units at 2
    // that document n found. Only the list of entries differs, and it must be a single entry
    // again.
    get::put_stock(item.get(), {{.cost = one, .quantity = half}, {.cost = 3 * one, .quantity = half}});
    get::return_to_former_stock(item.get(), n, true);
    EXPECT_TRUE(get::has_former_stock(item.get(), n));
    EXPECT_FALSE(get::has_former_stock(item.get(), n + 1));
    ASSERT_EQ(get::stock_of(item.get()).size(), 1u) << n;
    EXPECT_EQ(get::stock_of(item.get())[0].quantity, units_at(n));
  }
}

// 500 sales at an unchanged average must leave less than one character per sale in the text.
TEST_F(stock, tells_little_about_sales_at_its_average) {
  const mlDMA item = add_item("A");
  move_stock(item, 3000 * one, 2 * one, purchase | average_cost);
  for (int n = 0; n < 500; ++n) move_stock(item, -one, 0, average_cost);
  EXPECT_LT(std::strlen(occ_text(record_ptr(rcred(0, item)).get(), inventory::text::former_stock, 0)), 500u);
}

TEST_F(stock, loses_the_value_that_is_booked) {
  const struct {
    std::uint32_t rule;
    const char* sold;
  } cases[] = {{oldest_first, "4@3"}, {newest_first, "3@2 1@3"}, {average_cost, "4@2.5714"}};
  for (const auto& c : cases) {
    const mlDMA item = add_item("A");
    move_stock(item, 3 * one, 2 * one);
    move_stock(item, 4 * one, 3 * one);
    set(item, inventory::fixed::standard_cost, 5 * one);
    // Removed from 3 at 2 and 4 at 3, so the entries tell which goods went: the three at 2, three
    // of those at 3, or three at the average. The 4 given here is not used, as the flag that keeps
    // a caller's cost is not set yet.
    const amount cost = move_stock(item, -3 * one, 4 * one, c.rule);  // whatever the line believes
    EXPECT_EQ(held(item), c.sold);
    // From here on the given cost counts. Under oldest_first 4@3 gains three at 2 and must lose
    // just these again, a value of 6. Taking three at 3 would leave the right quantity with the
    // wrong value.
    const flag_scope keeps(current_pws(), flag::keep_caller_cost);
    move_stock(item, 3 * one, cost, c.rule);
    move_stock(item, -3 * one, cost, c.rule);
    EXPECT_EQ(held(item), c.sold);
  }
  const mlDMA item = add_item("B"), bill = add_partner("V1");
  move_stock(item, 3 * one, 2 * one, purchase | average_cost);
  // The average becomes (3 * 2 + 6) / 4 = 3. Taking the same unit back from the same partner
  // removes 6 and not 3, which leaves 6 for three units, 2 each again.
  move_stock(item, one, 6 * one, purchase | average_cost, {}, bill);
  move_stock(item, -one, 6 * one, purchase | average_cost, {}, bill);
  EXPECT_EQ(held(item), "3@2");
}

// The bolt comes in at 3 plus 1 freight, hence 4. A kit holds 1 nut and 2 bolts, but the last
// argument of compose names the second component, so two kits take 4 bolts and no nuts. The cost
// comes back per kit, 2 * 4 = 8, and the quantity comes back as 0.
TEST_F(stock, additions_and_components_can_be_posted_by_themselves) {
  mlDMA bolt = add_item("BOLT"), nut = add_item("NUT"), none = 0;
  mlDMA kit = add_kit("KIT", {nut, bolt},
                      "10000\xFF"
                      "20000");
  amount quantity = 10 * one, cost = 3 * one, freight = one;
  edit(bolt, [&](record_buffer* r) {
    invadd(db, 0, &quantity, &cost, &freight, r, &bolt, &none, &none, &none, 0);
  });
  quantity = -2 * one;
  edit(kit, [&](record_buffer* r) {
    EXPECT_TRUE(compose(db, &quantity, &cost, r, &kit, &none, &none, &none, 2));
  });
  EXPECT_EQ(std::tuple(held(bolt), held(nut), cost, quantity), std::tuple("6@4", "", 8 * one, 0));
}

// Only what has changed of a long list is written anew.
TEST_F(stock, of_many_receipts_is_kept_whatever_changes_in_it) {
  const mlDMA item = add_item("A");
  get::stock entries;
  // Quantities run 2, 3, 1 over and over while the costs rise from 1 to 200, so an entry that
  // slips by one place shows in the texts.
  for (int n = 1; n <= 200; ++n) entries.push_back({n * one, (n % 3 + 1) * one});
  // The changes build on one another, since they all work on the same entries. The first does
  // nothing, so that the full list is written to an item without stock. The others shorten,
  // lengthen and shift the list at its front, middle and end.
  const std::function<void()> changes[] = {[] {},
                                           [&] { entries[0].quantity = 7; },
                                           [&] { entries.erase(entries.begin(), entries.begin() + 3); },
                                           [&] {
                                             // A shortage at the end, so a minus sign has to
                                             // survive in the text too.
                                             entries.push_back({5, -12 * one});
                                           },
                                           [&] { entries[90].quantity = entries[90].cost = 1234567; },
                                           [&] { entries.insert(entries.begin(), entries[0]); },
                                           [&] { entries.back().quantity = 1; },
                                           [&] { entries.resize(60); },
                                           [&] { entries.resize(2); }};
  for (const auto& change : changes) {
    change();
    edit(item, [&](record_buffer* r) { get::put_stock(r, entries); });
    // Cost and quantity lie in two parallel texts with \xFF between values. The whole expected
    // text is rebuilt from the entries, so a part wrongly left as it was is found.
    std::string costs, quantities;
    for (const get::stock_entry& e : entries) {
      costs += (costs.empty() ? "" : "\xFF") + std::to_string(e.cost);
      quantities += (quantities.empty() ? "" : "\xFF") + std::to_string(e.quantity);
    }
    const record_ptr r(rcred(0, item));
    EXPECT_EQ(occ_text(r.get(), inventory::text::stock_cost, 0), costs);
    EXPECT_EQ(occ_text(r.get(), inventory::text::stock, 0), quantities);
  }
}

TEST_F(stock, purchase_units_counters_and_margin_prices) {
  mlDMA item = add_item("A"), none = 0, location = 0;
  // The call gives no location, so this one must be used. Its address comes back in the location
  // argument, and the entry carries it too.
  get_global_record()->default_location = add_mark("YARD", mark::location, 0);
  set(item, inventory::fixed::unit_ratio, 12 * one);
  set(item, inventory::fixed::cost, -1);
  set(item, inventory::text::markup,
      "2500\xFF\xFF"
      "10000");
  set(item, inventory::text::price,
      "1\xFF"
      "2\xFF"
      "3");
  amount dozens = 2 * one, open = one, cost = 24 * one, freight = 12 * one;
  // The arguments are converted in place from dozens to single units: 2 dozen become 24, the open
  // dozen 12, the cost 24 / 12 = 2 plus freight 12 / 12 = 1 makes 3. The standard cost takes the 2
  // without freight. The first price has a margin of 25 percent on 3: 3 / (1 - 0.25) = 4. An empty
  // margin and one of 100 percent, which would divide by zero, leave their prices alone.
  EXPECT_EQ(
      invmod(purchase, &item, &none, &none, &location, &dozens, &open, nullptr, &cost, &freight, nullptr, 0),
      item);
  EXPECT_EQ(std::tuple(dozens, open, cost, freight), std::tuple(24 * one, 12 * one, 3 * one, one));
  EXPECT_EQ(held(item), "24@3");
  EXPECT_EQ(figure(item, inventory::fixed::standard_cost), 2 * one);
  EXPECT_EQ(figure(item, inventory::fixed::order_counter), 12 * one);
  EXPECT_STREQ(occ_text(record_ptr(rcred(db, item)).get(), inventory::text::price, 0),
               "40000\xFF"
               "2\xFF"
               "3");
  // The exchange also puts the global default back to 0, so that it does not reach into other
  // tests.
  EXPECT_EQ(entries_of(item)[0].of.location, std::exchange(get_global_record()->default_location, 0));
  EXPECT_EQ(figure(location, inventoryaux::fixed::quantity), 24 * one);
}

TEST_F(stock, percentage_costs_and_items_moved_by_amount) {
  const mlDMA consigned = add_item("A"), voucher = add_item("B");
  set(consigned, inventory::fixed::kind, inventory::kind::cost_is_percentage | 70u << 25);
  move_stock(consigned, one, 0, 0, {}, 0, one);
  // The percentage is 70, held from bit 25 of the kind upwards, and the last argument is the
  // price: 70 percent of 50 is 35.
  EXPECT_EQ(move_stock(consigned, -one, 0, 0, {}, 0, 50 * one), 35 * one);
  set(voucher, inventory::fixed::kind, inventory::kind::moved_by_amount);
  const mlDMA number = add_mark("G1", mark::serial | mark::by_amount, voucher);
  // Here the amount is what moves, with the sign turned: one going out at 50 puts 50 on the
  // balance, one coming in at 20 takes 20 off. The item and its mark must both end at 30.
  move_stock(voucher, -one, 0, 0, {number}, 0, 50 * one);
  move_stock(voucher, one, 0, 0, {number}, 0, 20 * one);
  EXPECT_EQ(held(voucher), "30@0");
  EXPECT_EQ(figure(number, inventoryaux::fixed::quantity), 30 * one);
}

TEST_F(stock, marks_count_and_a_check_tells_when_they_leave_the_entries) {
  const mlDMA item = add_item("A"), serial = add_mark("S1", mark::serial, item),
              lot = add_mark("L1", mark::lot, item), bare = add_mark("L2", mark::lot, item);
  // Joins the lines told and the number of faults without a gap, so "0" means no line and no
  // fault.
  const auto checked = [] {
    std::string told;
    const int faults = check_stock(db, [&](const char* line) { told += line; });
    return told + std::to_string(faults);
  };
  move_stock(item, 5 * one, one, 0, {.lot = lot});
  move_stock(item, one, 9 * one, 0, {.lot = serial});  // sorted by its kind
  // Takes the unit at 9 and not the older ones at 1, because the mark decides which entry is
  // meant. Its count is then 0, which makes the serial dormant.
  EXPECT_EQ(move_stock(item, -one, 0, 0, {serial}), 9 * one);
  EXPECT_TRUE(figure(serial, inventoryaux::fixed::flags) & mark::dormant);
  EXPECT_EQ(checked(), "0");
  move_stock(item, -2 * one, 0, 0, {.lot = bare});
  EXPECT_EQ(held(item) + " " + checked(), "5@1 -2@0 0") << "another lot's goods stay where they lie";
  set(bare, inventoryaux::fixed::quantity, -3 * one);
  // The last 0 is the number of faults and the text before it ends in -2. A count that disagrees
  // is told, but is not counted as a fault.
  EXPECT_EQ(checked(), "Lot L2 counts -3, the stock entries hold -20");
  EXPECT_FALSE(figure(bare, inventoryaux::fixed::flags) & mark::dormant);
  put_setting(db, "ZERO LOT DORMANT", "Y");
  move_stock(item, -5 * one, 0, 0, {.lot = lot});
  EXPECT_TRUE(figure(lot, inventoryaux::fixed::flags) & mark::dormant);
  const auto counted = [=] { return mark_count(record_ptr(rcred(0, lot)).get()); };
  // 300,000 units are 3,000,000,000 ten-thousandths, more than a signed 32-bit number holds. The
  // count must go up and come back without loss, and the receipt must also wake the dormant lot.
  const amount much = 300'000 * one, before = counted();
  move_stock(item, much, one, 0, {.lot = lot});
  EXPECT_EQ(counted(), before + much);
  EXPECT_FALSE(figure(lot, inventoryaux::fixed::flags) & mark::dormant);
  move_stock(item, -much, 0, 0, {.lot = lot});
  EXPECT_EQ(counted(), before);
  set(item, inventory::text::stock, "1.5");
  // Unlike the differing count above, an entry that cannot be read does count as a fault.
  EXPECT_TRUE(checked().starts_with("Item A has a stock entry that is no number") &&
              checked().ends_with("1"));
}

// Three lie in no lot; the other two of the five that are sold come out of one, and go back there.
TEST_F(stock, what_is_sold_without_a_lot_returns_to_the_one_that_it_came_from) {
  mlDMA item = add_item("A"), none = 0;
  const mlDMA lot = add_mark("L1", mark::lot, item);
  move_stock(item, 3 * one, 2 * one);
  move_stock(item, 10 * one, 3 * one, 0, {.lot = lot});
  // Lives outside the loop, because a sale notes in it where the goods came from and the following
  // return reads it. If it were emptied in between, nothing would lead the two units back to their
  // lot.
  std::string taken;
  for (amount moved : {-5 * one, 5 * one, -5 * one, 5 * one}) {
    amount cost = 0;
    invmod(0, &item, &none, &none, &none, &moved, nullptr, nullptr, &cost, nullptr, nullptr, 0, &taken);
    // The five are worth 3 * 2 + 2 * 3 = 12, or 2.4 each, yet the cost told here is 2. That no
    // value is lost shows at the end: 3 * 2 + 10 * 3 = 36.00.
    EXPECT_EQ(cost, 2 * one);
    EXPECT_EQ(mark_count(record_ptr(rcred(0, lot)).get()), moved < 0 ? 8 * one : 10 * one);
  }
  amount in_lot = 0;
  for (const get::stock_entry& e : entries_of(item)) in_lot += e.of.lot == lot ? e.quantity : 0;
  EXPECT_EQ(in_lot, 10 * one) << held(item);
  EXPECT_EQ(stock_value(record_ptr(rcred(0, item)).get()), 36'00);
}

// An axle takes 4 bolts and 2 wheels, a cart 2 axles and 1 bolt, so a cart needs 9 bolts and 4
// wheels and costs 9 * 1 + 4 * 10 = 49. The bolt's own markup does not enter into that. Two carts
// leave 82 bolts and 2 wheels, and no entry for the cart itself.
TEST_F(stock, kits_post_their_components_also_within_kits) {
  const mlDMA bolt = add_item("BOLT"), wheel = add_item("WHEEL");
  const mlDMA axle = add_kit("AXLE", {bolt, wheel},
                             "40000\xFF"
                             "20000"),
              cart = add_kit("CART", {axle, bolt},
                             "20000\xFF"
                             "10000");
  const mlDMA number = add_mark("C1", mark::serial, cart);
  set(bolt, inventory::text::cost_markup, "*100");
  move_stock(bolt, 100 * one, one, purchase);
  move_stock(wheel, 10 * one, 10 * one, purchase);
  EXPECT_EQ(move_stock(cart, -2 * one), 49 * one);  // though it had no cost yet
  EXPECT_EQ(held(bolt) + " " + held(wheel) + held(cart), "82@1 2@10");
  EXPECT_EQ(figure(cart, inventory::fixed::standard_cost), 49 * one);
  EXPECT_EQ(move_stock(cart, 2 * one), 49 * one);
  EXPECT_EQ(held(bolt) + " " + held(wheel), "100@1 10@10");
  move_stock(cart, one, 0, 0, {number});
  move_stock(cart, -one, 0, 0, {number});
  EXPECT_EQ(figure(number, inventoryaux::fixed::quantity), 0);

  // Now the axle contains the cart in place of its bolts, a circle. The inner cart must post
  // nothing: one cart then takes its own single bolt and, through two axles, 4 wheels.
  set_links(axle, inventory::value::components, {cart});
  move_stock(cart, -one);
  EXPECT_EQ(held(bolt) + " " + held(wheel), "99@1 6@10");
  set(cart, inventory::fixed::flags, inventory::flags::no_stock | inventory::flags::open_kit);
  // With these flags the cart moves without its components, so the bolts stay at 99.
  move_stock(cart, -one);
  EXPECT_EQ(held(bolt), "99@1");
}

// A negative cost is only told: the removal is posted, as the last line shows. Without an item the
// given cost comes back unchanged. In the seed mode the cost is 0 and the entries stay as they
// were.
TEST_F(stock, refusals) {
  const mlDMA item = add_item("A");
  set(item, inventory::fixed::standard_cost, -one);
  move_stock(item, -one);
  EXPECT_EQ(shown_texts(), "?Item A has a negative cost");
  EXPECT_EQ(move_stock(0, one, 7), 7);
  get_global_record()->seed_mode = 0x80;
  EXPECT_EQ(move_stock(item, one, 7), 0);
  get_global_record()->seed_mode = 0;
  EXPECT_TRUE(shown_texts().starts_with("Attempt to adjust a seed variety"));
  EXPECT_EQ(held(item), "-1@-1");
}

// Several stations ------------------------------------------------------------------------------------------

// The first two are never short. A pack holds 2 PART and 1 SCARCE, a crate 3 packs and 1 PART.
enum { oldest, newest, scarce, part, pack, crate, item_count };
constexpr int stations = 4, tasks_each = 2;
// Each receipt of PART has this cost, so the value of the parts that kits use is known without
// asking.
constexpr amount part_cost = 3 * one;

// Written to a file as plain bytes by a station and read back by the test, so it must not hold
// pointers or strings.
struct totals {
  amount quantity[item_count] = {}, value[item_count] = {};  // in cents
  amount movements = 0;

  // Breaks kits down into what they use, so that pack and crate themselves stay at 0. One crate is
  // noted as 7 PART, 6 of them through its 3 packs, and 3 SCARCE. SCARCE gets no value from kits,
  // as its cost changes.
  void note(int item, amount moved, amount cost) {
    if (item == crate) {
      note(pack, 3 * moved, 0);
      note(part, moved, part_cost);
      return;
    }
    if (item == pack) {
      note(part, 2 * moved, part_cost);
      note(scarce, moved, 0);
      return;
    }
    quantity[item] += moved;
    value[item] += scaled_product(moved, cost, units_in_cent);
  }
};

// Moves items at random for the given time, but for at least 100 rounds, and notes what should
// have happened. A round counts as one movement even if it only inquires or also takes the goods
// back.
void work(const mlDMA* items, unsigned seed, std::uint32_t ms, totals& sum) {
  PWS* task = current_pws();
  const auto any = [&](int below) { return rand_r(&seed) % below; };
  for (const std::uint32_t begun = clock_ms(); clock_ms() - begun < ms || sum.movements < 100;
       ++sum.movements) {
    const int item = any(item_count), what = any(8);
    // From 0.25 to 10.00 in quarters.
    const amount quantity = (1 + any(40)) * one / 4;
    const auto move = [&](amount moved, amount cost, std::uint32_t rules = 0) {
      // Keeps its own copy of the cost, because the result goes into cost itself: a second run
      // must begin with the given cost and not with the result of the first.
      const auto body = [&, given = cost] {
        cost = move_stock(items[item], moved, given, rules);
        return true;
      };
      // A bit of the random state chooses between the two ways. A failure ends the whole station,
      // which the test sees in its exit status.
      if (!(seed & 0x100 ? all_or_nothing(0, body) : body())) std::abort();  // as a filing does, or by itself
      sum.note(item, moved, cost);
      return cost;
    };
    // Inquiries are not noted in the totals, so one that changed the stock would show up in the
    // final comparison.
    if (what == 0) {
      const flag_scope asks(task, flag::cost_inquiry);
      move_stock(items[item], -quantity);
    } else if (item < pack && what < 4) {
      // Kits are not bought: for them these draws fall through to a removal. A 7 also returns the
      // goods at the cost that their removal told.
      move(quantity, item == part ? part_cost : 1 + any(9 * one), purchase);
    } else if (const amount cost = move(-quantity, 0); what == 7) {
      const flag_scope keeps(task, flag::keep_caller_cost);
      move(quantity, cost);
    }
  }
}

// Expects the path of the books, the number of the station and then the item addresses in the
// order of the enum. Returns 0 only if the books could be opened and closed again.
int be_station(char** words) {
  if (!kelopen(system_library().c_str()) || !open_books(words[1])) return 1;
  keep_tables();
  mlDMA items[item_count];
  for (int n = 0; n < item_count; ++n) items[n] = std::stoull(words[3 + n]);
  const char* seconds = std::getenv("TEST_SECONDS");
  totals sums[tasks_each];
  {
    // The threads are joined when this block ends. Only then are the sums complete and ready to be
    // written.
    std::vector<std::jthread> tasks;
    // The seeds run from 0 to 7 over the four stations, so no two tasks draw the same series.
    for (int n = 0; n < tasks_each; ++n)
      tasks.emplace_back(work, items, std::stoul(words[2]) * tasks_each + n,
                         1000 * (seconds ? std::atoi(seconds) : 2), std::ref(sums[n]));
  }
  std::ofstream(std::string(words[1]) + words[2]).write(reinterpret_cast<char*>(sums), sizeof sums);
  std::fputs(shown_texts().c_str(), stderr);
  return !kelclose(company_slot);
}

TEST_F(stock, several_stations_lose_no_movement) {
  mlDMA items[item_count] = {add_item("OLDEST"), add_item("NEWEST", newest_first), add_item("SCARCE"),
                             add_item("PART")};
  items[pack] = add_kit("PACK", {items[part], items[scarce]},
                        "20000\xFF"
                        "10000");
  items[crate] = add_kit("CRATE", {items[pack], items[part]},
                         "30000\xFF"
                         "10000");
  totals all;
  // These start with so much that the tasks cannot use it up. SCARCE gets nothing and is to fall
  // below zero, which is checked at the end.
  for (const int item : {oldest, newest, part})
    all.note(item, 9'000'000 * one, move_stock(items[item], 9'000'000 * one, part_cost, purchase));
  std::vector<pid_t> running;
  for (int n = 0; n < stations; ++n) {
    std::vector<std::string> words{"station", file, std::to_string(n)};
    for (const mlDMA item : items) words.push_back(std::to_string(item));
    std::vector<char*> list;
    for (std::string& word : words) list.push_back(word.data());
    list.push_back(nullptr);
    // The child replaces itself with a fresh run of this program, and the name "station" leads
    // main to be_station. If that fails it must leave by _exit, or it would go on as a second copy
    // of the test.
    running.push_back(fork());
    if (running.back()) continue;
    execv("/proc/self/exe", list.data());
    _exit(127);
  }
  for (int n = 0; n < stations; ++n) {
    // Waits before reading, since a station writes its file shortly before it ends.
    int status = -1;
    waitpid(running[n], &status, 0);
    EXPECT_EQ(status, 0);
    totals sums[tasks_each];
    std::ifstream(file + std::to_string(n)).read(reinterpret_cast<char*>(sums), sizeof sums);
    std::filesystem::remove(file + std::to_string(n));
    for (const totals& sum : sums) {
      for (int item = 0; item < item_count; ++item) {
        all.quantity[item] += sum.quantity[item];
        all.value[item] += sum.value[item];
      }
      all.movements += sum.movements;
    }
  }
  for (int item = 0; item < item_count; ++item) {
    const record_ptr r(rcred(0, items[item]));
    EXPECT_EQ(on_hand(r.get()), all.quantity[item]) << item;
    // Only the quantity of SCARCE can be compared, because the totals note its use in kits without
    // a value.
    if (item != scarce) {
      EXPECT_EQ(stock_value(r.get()), all.value[item]) << item;
    }
  }
  EXPECT_LT(all.quantity[scarce], 0);
  EXPECT_GE(all.movements, 100 * stations * tasks_each);
  RecordProperty("movements", static_cast<int>(all.movements));
}

}

int main(int count, char** words) {
  // Must come before the tests are set up, or a station would run them all itself and start
  // further stations.
  if (!std::strcmp(words[0], "station")) return be_station(words);
  testing::InitGoogleTest(&count, words);
  return RUN_ALL_TESTS();
}

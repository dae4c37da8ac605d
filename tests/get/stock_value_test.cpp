// Whatever is moved, an item's stock is worth what was posted for it, to the cent.
#include <map>
#include <random>
#include <ranges>

#include "get/taken_goods.h"
#include "tests/fixtures/stock.h"

namespace {

using namespace stock_rule;

struct line {
  mlDMA item;
  get::marks of;
  amount quantity, cents;
  mlDMA document = 0;      // of a receipt
  std::string taken = {};  // of a sale: from which stock entries; of a bill's goods: their own
};

// Moves stock as documents do, and posts what they post.
struct stock_value : stocked_books {
  std::uint32_t costing = oldest_first;
  amount account = 0;  // inventory, in cents
  std::vector<mlDMA> items;

  amount move(std::uint32_t rule, line& l, amount quantity, amount unit_cost, amount* cents) {
    mlDMA item = l.item;
    get::marks of = l.of;
    invmod(rule, &item, &of.serial, &of.lot, &of.location, &quantity, nullptr, nullptr, &unit_cost, cents,
           nullptr, l.document, &l.taken);
    return unit_cost;
  }

  line receive(line l) {
    if (l.document && !get::entry_in(l.taken)) l.taken = get::text_of_entry(get::time_of_arrival());
    move(costing | purchase | posted_value, l, l.quantity, 0, &l.cents);
    account += l.cents;
    return l;
  }
  line sell(line l, amount unit_cost = 0) {
    if (!get::entry_in(l.taken)) l.taken.clear();  // it takes its goods anew
    const flag_scope keeps(current_pws(), flag::keep_caller_cost, unit_cost != 0);
    unit_cost = move(costing | books_follow, l, -l.quantity, unit_cost, nullptr);
    l.cents = scaled_product(l.quantity, unit_cost, units_in_cent);
    account -= l.cents;
    return l;
  }
  void take_back_receipt(line l) {
    amount cents = -l.cents;
    move(costing | purchase | posted_value, l, -l.quantity, 0, &cents);
    account -= l.cents;
  }
  void take_back_sale(line l) {
    move(costing | posted_value, l, l.quantity, 0, &l.cents);
    account += l.cents;
  }

  void settle() {
    for (const mlDMA item : items)
      edit(item, [this](record_buffer* r) {
        const amount cents = get::unsettled(r);
        if (cents) get::settle(r);
        account -= cents;
      });
  }

  amount worth() const {
    amount sum = 0;
    for (const mlDMA item : items) sum += ::stock_value(record_ptr(rcred(0, item)).get());
    return sum;
  }
  amount worth_once_settled() const {
    amount sum = worth();
    for (const mlDMA item : items) sum -= get::unsettled(record_ptr(rcred(0, item)).get());
    return sum;
  }
  mlDMA item_at_10() {
    const mlDMA item = add_item("A");
    set(item, inventory::fixed::standard_cost, 10 * one);
    items = {item};
    account = 0;
    return item;
  }
};

TEST_F(stock_value, is_what_the_books_have_after_overselling_refiling_and_voiding) {
  const struct {
    std::uint32_t costing;
    amount oversold, refiled, voided;
  } cases[] = {// Of 10 at 12.00, 5 were sold before and 2 go now.
               // 10 at 12.00 and 10 at 15.00, of which 6 go: 270 less 72, 90 or 81.
               {oldest_first, 36'00, 198'00, 78'00},
               {newest_first, 36'00, 180'00, 60'00},
               {average_cost, 36'00, 189'00, 69'00}};
  const mlDMA first_bill = add_partner("V1"), second_bill = add_partner("V2");
  for (const auto& c : cases) {
    SCOPED_TRACE(c.costing);
    costing = c.costing;
    mlDMA item = item_at_10();
    sell({item, {}, 5 * one});
    receive({item, {}, 10 * one, 120'00});
    settle();
    sell({item, {}, 2 * one});
    EXPECT_EQ(std::pair(account, worth()), std::pair(c.oversold, c.oversold));
    EXPECT_EQ(entries_of(item).size(), 1u);

    item = item_at_10();
    const line first = receive({item, {}, 10 * one, 120'00, first_bill});
    receive({item, {}, 10 * one, 150'00, second_bill});
    sell({item, {}, 6 * one});
    const get::stock before = entries_of(item);
    take_back_receipt(first);
    receive(first);
    EXPECT_EQ(std::pair(account, worth()), std::pair(c.refiled, c.refiled));
    EXPECT_EQ(entries_of(item).size(), before.size());
    take_back_receipt(first);
    EXPECT_EQ(std::pair(account, worth()), std::pair(c.voided, c.voided));
  }
}

TEST_F(stock_value, returns_to_the_entries_that_it_came_from) {
  const mlDMA hose = item_at_10(), reel = add_item("REEL"),
              set = add_kit("SET", {hose, reel},
                            "40000\xFF"
                            "10000");
  items = {hose, reel};
  receive({hose, {}, 10 * one, 220'00});
  receive({hose, {}, 40 * one, 960'00});
  receive({reel, {}, 5 * one, 50'00});
  const line first = sell({hose, {}, 10 * one}), kits = sell({set, {}, 3 * one}),
             last = sell({hose, {}, 35 * one});
  EXPECT_EQ(held(hose), "-7@24");
  take_back_sale(first);
  EXPECT_EQ(held(hose), "10@22 -7@24");
  take_back_sale(last);
  EXPECT_EQ(held(hose), "10@22 28@24");
  take_back_sale(kits);
  EXPECT_EQ(held(hose) + " " + held(reel), "10@22 40@24 5@10");
  EXPECT_EQ(worth(), account);
}

// Both bills of a lot are voided while a sale has some of it. What the hall gave for that lies there again
// when the sale is voided, too.
TEST_F(stock_value, at_average_cost_goods_are_back_in_their_place_when_what_they_made_up_for_is_gone) {
  costing = average_cost;
  const mlDMA item = item_at_10(), lot = add_mark("L7", inventoryaux::flags::lot, item),
              hall = add_mark("HALL", inventoryaux::flags::location, item);
  const line first = receive({item, {.lot = lot}, 10 * one, 100'00, add_partner("V1")}),
             second = receive({item, {.lot = lot}, 10 * one, 120'00, add_partner("V2")}),
             sale = sell({item, {.lot = lot}, 10 * one});
  take_back_receipt(first);
  take_back_receipt(second);
  receive({item, {.location = hall}, 10 * one, 110'00, add_partner("V3")});
  sell({item, {.location = hall}, one});
  take_back_sale(sale);
  const auto counted = [](mlDMA place) { return mark_count(record_ptr(rcred(0, place)).get()); };
  EXPECT_EQ(std::pair(counted(hall), counted(lot)), std::pair(9 * one, amount{0})) << held(item);
  EXPECT_EQ(worth(), account);
}

// 20 of 120 came with the first bill, at 20.00 each. The second one is dearer.
TEST_F(stock_value, at_average_cost_a_second_bill_changes_no_sale_that_has_its_goods) {
  costing = average_cost;
  const mlDMA item = item_at_10();
  receive({item, {}, 100 * one, 1000'00});
  sell({item, {}, 120 * one});
  for (const amount cents : {1000'00, 1500'00}) {
    receive({item, {}, 50 * one, cents, add_partner(std::to_string(cents).c_str())});
    settle();
  }
  EXPECT_EQ(account, 30 * 20'00 + 50 * 30'00);
  EXPECT_EQ(worth(), account);
}

// As if there had been none, also for the next one.
TEST_F(stock_value, is_right_when_an_oversold_sale_is_voided_after_goods_have_come) {
  for (const bool sold_since : {false, true}) {
    std::string found[2];
    for (const bool voided : {false, true}) {
      const mlDMA item = item_at_10();
      line sale{item, {}, 5 * one};
      if (voided) sale = sell(sale);
      receive({item, {}, 20 * one, 240'00});
      if (sold_since) sell({item, {}, 2 * one});
      if (voided) take_back_sale(sale);
      found[voided] = std::to_string(sell({item, {}, 3 * one}).cents) + " " + held(item);
      EXPECT_EQ(worth(), account);
    }
    EXPECT_EQ(found[true], found[false]) << sold_since;
  }
}

// 10 went at 10.00 when there were none, and then 12 came.
TEST_F(stock_value, is_what_the_rest_has_cost_once_the_cost_of_sales_has_the_difference) {
  for (const amount unit_cost : {16'00, 2'00}) {
    const mlDMA item = item_at_10();
    const line short_of = sell({item, {}, 10 * one});
    receive({item, {}, 12 * one, 12 * unit_cost});
    settle();
    EXPECT_EQ(worth(), 2 * unit_cost);
    const line next = sell({item, {}, one});
    EXPECT_EQ(next.cents, unit_cost);
    take_back_sale(short_of);
    EXPECT_EQ(held(item), std::string("11@") + (unit_cost == 2'00 ? "2" : "16"));
    EXPECT_EQ(sell({item, {}, 11 * one}).cents, 11 * unit_cost);
    settle();
    EXPECT_EQ(std::pair(worth(), account), std::pair(amount{0}, amount{0}));
  }
}

// One went at 10.00 before 300 came at 9.50. Then its sale is voided.
TEST_F(stock_value, leaves_no_cents_of_a_shortage_to_the_goods) {
  for (const std::uint32_t rule : {oldest_first, newest_first, average_cost}) {
    costing = rule;
    const mlDMA item = item_at_10();
    const line short_of = sell({item, {}, one});
    receive({item, {}, 300 * one, 300 * 9'50});
    settle();
    EXPECT_EQ(std::pair(worth(), account), std::pair(amount{299 * 9'50}, amount{299 * 9'50})) << rule;
    take_back_sale(short_of);
    settle();
    EXPECT_EQ(std::pair(worth(), account), std::pair(amount{300 * 9'50}, amount{300 * 9'50})) << rule;
  }
  costing = oldest_first;
}

// Three came at 10.50, and the standard is set by hand.
TEST_F(stock_value, leaves_nothing_that_sold_goods_have_cost_beside_their_standard_to_the_others) {
  costing = standard_cost;
  receive({item_at_10(), {}, 3 * one, 31'50});
  sell({items[0], {}, one});
  settle();
  EXPECT_EQ(std::pair(worth(), account), std::pair(amount{21'00}, amount{21'00}));
}

// 3 went at 10.00 before 11 came at 2.00, and now 20 go.
TEST_F(stock_value, leaves_nothing_of_a_former_shortage_to_the_next) {
  const mlDMA item = item_at_10();
  sell({item, {}, 3 * one});
  receive({item, {}, 11 * one, 22'00});
  settle();
  EXPECT_EQ(sell({item, {}, 20 * one}).cents, 40'00);
  const amount posted = account;
  settle();
  EXPECT_EQ(account, posted);
  EXPECT_EQ(held(item), "-12@2");
}

// What is told about one that was taken back is no stock.
TEST_F(stock_value, has_no_entry_for_a_shortage_that_is_gone) {
  const mlDMA item = item_at_10();
  take_back_sale(sell({item, {}, 2 * one}));
  EXPECT_EQ(occ_count(record_ptr(rcred(0, item)).get(), inventory::text::stock), 0);
}

TEST_F(stock_value, of_free_goods_is_0_until_they_are_sold_and_when_they_come_back) {
  const mlDMA item = item_at_10();
  receive({item, {}, 10 * one, 0});
  EXPECT_EQ(worth(), 0);
  const line sold = sell({item, {}, 3 * one});
  take_back_sale(sold);
  EXPECT_EQ(std::pair(sold.cents, worth()), std::pair(amount{0}, amount{0}));
  EXPECT_EQ(figure(item, inventory::fixed::standard_cost), 10 * one);
}

// Kits that came back may leave cents with a component.
TEST_F(stock_value, of_free_goods_is_not_below_0) {
  const mlDMA item = item_at_10();
  receive({item, {}, 3 * one, 0});
  edit(item, [](record_buffer* r) { get::change_worth(r, -60); });
  settle();
  EXPECT_EQ(worth(), 0);
}

TEST_F(stock_value, keeps_what_is_cut_from_a_cent_until_the_last_unit_goes) {
  const mlDMA item = item_at_10();
  receive({item, {}, 50 * one, 50'50});
  for (int n = 0; n < 99; ++n) EXPECT_EQ(sell({item, {}, one / 2}).cents, 50);
  EXPECT_EQ(std::pair(account, worth()), std::pair(amount{1'00}, amount{1'00}));
  EXPECT_EQ(sell({item, {}, one / 2}).cents, 1'00);
  EXPECT_EQ(worth(), 0);
}

TEST_F(stock_value, returns_to_a_kits_components_as_it_has_left_them) {
  const mlDMA bolt = add_item("BOLT"), wheel = add_item("WHEEL"),
              cart = add_kit("CART", {bolt, wheel},
                             "30000\xFF"
                             "10000");
  items = {bolt, wheel};
  receive({bolt, {}, 30 * one, 10'00});
  receive({wheel, {}, 10 * one, 70'00});
  receive({wheel, {}, 10 * one, 90'00});
  const line sold = sell({cart, {}, 12 * one});  // the last two wheels cost 9.00
  EXPECT_EQ(sold.cents, 10'00 + 2'00 + 70'00 + 18'00) << "six bolts are short, at what the others have cost";
  EXPECT_EQ(worth(), account);
  take_back_sale(sold);
  EXPECT_EQ(worth(), 170'00);
  sell({cart, {}, 30 * one});
  sell({cart, {}, -20 * one});  // just the 60 bolts that are short
  EXPECT_EQ(held(bolt), "");
  EXPECT_EQ(worth(), account);
}

// One bolt was free and is gone, and eight are short at 5.00, when forty come back at 0.50.
TEST_F(stock_value, of_a_kits_components_is_never_below_0) {
  const mlDMA bolt = add_item("BOLT"), cart = add_kit("CART", {bolt}, "10000");
  items = {bolt};
  const line free = receive({bolt, {}, one, 0, add_partner("V1")});
  sell({bolt, {}, one});
  take_back_receipt(free);
  set(bolt, inventory::fixed::standard_cost, 5 * one);
  sell({bolt, {}, 8 * one});
  set(bolt, inventory::fixed::standard_cost, one / 2);
  sell({cart, {}, -40 * one});
  EXPECT_GE(sell({cart, {}, 20 * one}).cents, 0) << held(bolt);
  EXPECT_EQ(worth(), account);
}

// What is found in a corner costs 9.00 whatever a sale of it does.
TEST_F(stock_value, is_restored_when_a_sale_at_another_cost_or_an_inventory_entry_is_voided) {
  for (const std::uint32_t rule : {markup, standard_removals, standard_cost}) {
    const mlDMA item = item_at_10();
    set(item, inventory::text::cost_markup, "*10");
    receive({item, {}, 3 * one, 6'00});
    receive({item, {}, 4 * one, 12'00});
    set(item, inventory::fixed::standard_cost, 5 * one);
    costing = rule;
    const line sold = sell({item, {}, 2 * one});
    EXPECT_EQ(sold.cents, rule == markup ? 4'40 : 10'00);
    EXPECT_EQ(worth_once_settled(), 14'00);
    take_back_sale(sold);
    EXPECT_EQ(worth(), 18'00);
    set(item, inventory::fixed::standard_cost, 7 * one);
    const line again = sell(sold, unit_cost_of(sold.cents, sold.quantity));
    EXPECT_EQ(again.cents, sold.cents) << "un-voided, it costs what it did";
    take_back_sale(again);
    if (rule != markup) {
      const line corrected = sell({item, {}, one}, 3 * one);
      EXPECT_EQ(held(item), "2@2 4@3") << "the oldest goes, not what has cost as much as the standard was";
      take_back_sale(corrected);
    }
    line found{item, {}, one, 9'00, 0, get::text_of_entry(get::time_of_arrival())};
    move(rule | posted_value, found, one, 0, &found.cents);
    EXPECT_EQ(worth(), 27'00);
    amount back = -found.cents;
    move(rule | posted_value, found, -one, 0, &back);
    EXPECT_EQ(worth(), 18'00);
    costing = oldest_first;
  }
}

// 4 had cost 15.00, and 30.00 was posted for each.
TEST_F(stock_value, is_restored_when_an_older_sale_at_standard_cost_is_voided) {
  const mlDMA item = item_at_10();
  receive({item, {}, 10 * one, 150'00});
  line sold = sell({item, {}, 4 * one});
  sold.cents = 120'00;
  sold.taken = "";
  costing = standard_removals;
  take_back_sale(sold);
  EXPECT_EQ(worth(), 150'00);
  costing = oldest_first;
}

// A lot that comes back has cost what the rest of it did.
TEST_F(stock_value, of_a_return_at_standard_cost_is_that_of_its_lot) {
  const mlDMA item = item_at_10(), lot = add_mark("L", inventoryaux::flags::lot, item);
  receive({item, {}, 3 * one, 6'00});
  receive({item, {0, lot, 0}, 3 * one, 24'00});
  costing = standard_cost;
  sell({item, {0, lot, 0}, -one, 0, 0, get::text_of_entry(get::time_of_arrival())});
  EXPECT_EQ(held(item), "3@2 3@8 1@8");
  costing = oldest_first;
}

// The books have cut its cost to cents, and other goods that came back cost the same.
TEST_F(stock_value, loses_the_very_goods_of_a_voided_return) {
  const mlDMA item = item_at_10();
  set(item, inventory::fixed::standard_cost, 18'3849);
  const line two = sell({item, {}, -2 * one}), sold = sell({item, {}, one}), another = sell({item, {}, -one});
  take_back_sale(two);
  receive({item, {}, 7 * one, 147'00});
  take_back_sale(another);
  const line next = sell({item, {}, one});
  take_back_sale(sold);
  take_back_sale(next);
  EXPECT_EQ(held(item), "7@21");
}

// Both cost the same, but the return's goods come back only to whom had them.
TEST_F(stock_value, keeps_a_sale_that_is_short_apart_from_a_voided_return) {
  const mlDMA item = item_at_10();
  const line back = sell({item, {}, -3 * one}), had = sell({item, {}, 3 * one});
  take_back_sale(back);
  const line was_short = sell({item, {}, 2 * one});
  sell(back, 10 * one);
  receive({item, {}, 5 * one, 105'00});
  const line next = sell({item, {}, one});
  take_back_sale(had);
  const line last = sell({item, {}, one});
  for (const line& l : {was_short, next, last}) take_back_sale(l);
  EXPECT_EQ(held(item), "3@10 5@21");
}

// Its vendor gives 9.00 for it.
TEST_F(stock_value, has_no_entry_for_a_serial_number_that_went_back) {
  const mlDMA item = item_at_10(), serial = add_mark("S1", inventoryaux::flags::serial, item);
  receive({item, {serial}, one, 10'00, add_partner("V1")});
  line back{item, {serial}, one, 9'00, add_partner("V2")};
  amount cents = -back.cents;
  move(costing | purchase | posted_value, back, -back.quantity, 0, &cents);
  EXPECT_EQ(held(item), "");
  move(costing | purchase | posted_value, back, back.quantity, 0, &back.cents);
  EXPECT_EQ(held(item), "1@10");
}

// A price with a typing error, seen when one more was sold. Nothing of it stays in the cost of sales.
TEST_F(stock_value, forgets_a_voided_bill_that_made_up_for_a_shortage) {
  const mlDMA item = item_at_10();
  const line was_short = sell({item, {}, 3 * one}),
             wrong = receive({item, {}, 5 * one, 1640'00, add_partner("V1")}), last = sell({item, {}, one});
  take_back_receipt(wrong);
  const amount posted = account;
  settle();
  EXPECT_EQ(account, posted);
  EXPECT_EQ(sell({item, {}, one}).cents, 10'00);
  receive(wrong);
  take_back_sale(was_short);
  take_back_sale(last);
  EXPECT_EQ(sell({item, {}, 4 * one}).cents, 4 * 328'00);
}

TEST_F(stock_value, is_short_as_before_when_a_long_bill_goes_back) {
  const mlDMA item = item_at_10(), bill = add_partner("V1");
  sell({item, {}, 300 * one});
  const amount arrival = get::time_of_arrival();
  std::vector<line> lines;
  for (int n = 1; n <= 200; ++n)
    lines.push_back(receive({item, {}, one, 12'00, bill, get::text_of_entry(arrival + n)}));
  for (const line& l : lines | std::views::reverse) take_back_receipt(l);
  EXPECT_EQ(held(item), "-300@10");
}

TEST_F(stock_value, keeps_nothing_of_a_voided_return_whose_goods_were_sold) {
  const mlDMA item = item_at_10();
  const line back = sell({item, {}, -one}), first = sell({item, {}, 9 * one});
  receive({item, {}, 7 * one, 147'00});
  take_back_sale(sell({item, {}, 5 * one}));
  take_back_sale(back);
  take_back_sale(first);
  EXPECT_EQ(held(item), "7@21");
}

// Who names a lot has it from whatever place it lies at.
TEST_F(stock_value, loses_the_goods_that_a_sale_has_named) {
  const mlDMA bill = add_partner("V1");
  for (const std::uint32_t rule : {oldest_first, newest_first, average_cost, standard_removals}) {
    SCOPED_TRACE(rule);
    costing = rule;
    const mlDMA item = item_at_10(), lot = add_mark("L1", inventoryaux::flags::lot, item),
                barn = add_mark("BARN", inventoryaux::flags::location, item);
    const auto expect_left = [=](amount of_lot, amount at_barn) {
      EXPECT_EQ(mark_count(record_ptr(rcred(0, lot)).get()), of_lot * one);
      EXPECT_EQ(mark_count(record_ptr(rcred(0, barn)).get()), at_barn * one);
    };
    receive({item, {}, 50 * one, 500'00, bill});
    receive({item, {.lot = lot, .location = barn}, 10 * one, 110'00, bill});
    receive({item, {.lot = lot}, 5 * one, 60'00, bill});
    const line of_lot = sell({item, {.lot = lot}, 12 * one});
    expect_left(3, 3);
    const line of_barn = sell({item, {.location = barn}, 2 * one});
    expect_left(1, 1);
    take_back_sale(of_lot);
    take_back_sale(of_barn);
    expect_left(15, 10);
    EXPECT_EQ(worth(), account);
  }
}

TEST_F(stock_value, keeps_a_serial_number_when_another_is_sold_before_its_bill_comes) {
  const mlDMA item = item_at_10(), bill = add_partner("V1"),
              first = add_mark("S1", inventoryaux::flags::serial, item),
              second = add_mark("S2", inventoryaux::flags::serial, item),
              barn = add_mark("BARN", inventoryaux::flags::location, item);
  receive({item, {.serial = first, .location = barn}, one, 280'00, bill});
  sell({item, {.serial = second}, one});
  receive({item, {.serial = second}, one, 300'00, bill});
  EXPECT_EQ(held(item), "1@280");
  EXPECT_EQ(sell({item, {.serial = first}, one}).cents, 280'00);
  settle();
  EXPECT_EQ(account, 0);
}

// Who names a place takes nothing from another.
TEST_F(stock_value, of_a_place_that_was_short_is_that_of_its_next_goods) {
  const mlDMA item = item_at_10(), bill = add_partner("V1"),
              hall = add_mark("HALL", inventoryaux::flags::location, item),
              yard = add_mark("YARD", inventoryaux::flags::location, item);
  const auto lies_in = [&](mlDMA place, amount quantity) {
    amount lying = 0;
    for (const get::stock_entry& e : entries_of(item)) lying += e.of.has(place) ? e.quantity : 0;
    EXPECT_EQ(lying, quantity * one);
    EXPECT_EQ(mark_count(record_ptr(rcred(0, place)).get()), quantity * one);
  };
  for (const std::uint32_t rule : {oldest_first, newest_first, average_cost}) {
    costing = rule;
    account = 0;
    const line in_hall = receive({item, {.location = hall}, 10 * one, 100'00, bill}),
               in_yard = receive({item, {.location = yard}, 20 * one, 240'00, bill}),
               sale = sell({item, {.location = hall}, 16 * one});
    lies_in(hall, -6);
    lies_in(yard, 20);
    const line more = receive({item, {.location = hall}, 8 * one, 88'00, bill});
    lies_in(hall, 2);
    lies_in(yard, 20);
    settle();
    EXPECT_EQ(worth(), account);
    take_back_sale(sale);
    lies_in(hall, 18);
    lies_in(yard, 20);
    for (const line& l : {in_hall, in_yard, more}) take_back_receipt(l);
    settle();
    EXPECT_EQ(held(item), "");
    EXPECT_EQ(account, 0);
  }
}

// By chance -------------------------------------------------------------------------------------------------

struct any_movement : stock_value {
  std::mt19937 dice;
  mlDMA kit = 0, bill = 0;
  get::marks lots[2];
  std::vector<line> receipts, sales;

  int roll(int sides) { return static_cast<int>(dice() % sides); }
  amount quantity() { return (1 + roll(40)) * one / (roll(3) ? 1 : 8); }

  void set_up(unsigned seed) {
    dice.seed(seed);
    account = 0;
    receipts.clear();
    sales.clear();
    const mlDMA plain = add_item("PLAIN"), marked = add_item("MARKED"), part = add_item("PART");
    items = {plain, marked, part};
    for (const mlDMA item : items) set(item, inventory::fixed::standard_cost, 1 + roll(20 * one));
    lots[0] = {.lot = add_mark("L1", inventoryaux::flags::lot, marked)};
    lots[1] = {.lot = add_mark("L2", inventoryaux::flags::lot, marked)};
    kit = add_kit("KIT", {part, plain},
                  "20000\xFF"
                  "15000");
  }
  line any_line() {
    const int n = roll(4);
    return {n < 3 ? items[n] : kit, n == 1 ? lots[roll(2)] : get::marks{}, quantity(), 0, 0};
  }
  line taken_from(std::vector<line>& list) {
    std::swap(list[roll(std::ssize(list))], list.back());
    const line l = list.back();
    list.pop_back();
    return l;
  }

  const char* deed() {
    switch (roll(9)) {
      case 0:
      case 1: {
        line l = any_line();
        l.cents = roll(9) ? scaled_product(l.quantity, 1 + roll(30 * one), units_in_cent) : 0;
        l.document = bill;
        receipts.push_back(receive(l));
        return "receipt";
      }
      case 2: {
        if (receipts.empty()) return "nothing";
        line l = taken_from(receipts);
        take_back_receipt(l);
        if (roll(2)) return "voided receipt";
        if (roll(2)) l.cents += roll(5'00);
        if (!roll(3)) l.quantity = quantity();
        receipts.push_back(receive(l));
        return "refiled receipt";
      }
      case 3: {
        line l = any_line();
        l.quantity = -l.quantity;
        sales.push_back(sell(l));
        return "return";
      }
      case 4:
      case 5: {
        if (sales.empty()) return "nothing";
        line l = taken_from(sales);
        // As before documents kept it. But those had taken something else from the stock at standard cost.
        if (!roll(3) && !(costing & (standard_removals | standard_cost))) l.taken.clear();
        take_back_sale(l);
        if (roll(2)) return "voided sale";
        const amount cost = unit_cost_of(l.cents, l.quantity);
        if (roll(2)) l.quantity = l.quantity < 0 ? -quantity() : quantity();
        sales.push_back(sell(l, cost));
        return "refiled sale";
      }
      default: sales.push_back(sell(any_line())); return "sale";
    }
  }
};

TEST_F(any_movement, leaves_the_stock_worth_what_is_posted) {
  constexpr int runs = 100, deeds = 40;
  bill = add_partner("V1");
  for (const std::uint32_t rule :
       {oldest_first, newest_first, average_cost, standard_removals, standard_cost})
    for (int run = 0; run < runs; ++run) {
      costing = rule;
      set_up(run);
      std::string done;
      for (int n = 0; n < deeds; ++n) {
        (done += deed()) += ", ";
        ASSERT_EQ(worth(), account) << "costing " << rule << ", run " << run << ": " << done;
        if (roll(3)) continue;
        settle();
        done += "settled, ";
        for (const mlDMA item : items) {
          const record_ptr r(rcred(0, item));
          const amount there = on_hand(r.get()), value = ::stock_value(r.get());
          ASSERT_TRUE(there < 0 || (there ? value >= 0 : !value)) << rule << ", run " << run << ": " << done;
        }
        ASSERT_EQ(worth(), account) << "costing " << rule << ", run " << run << ": " << done;
      }
    }
}

// All that has ever come has cost 35.00. So has what is left, whatever was short, corrected and voided since.
TEST_F(any_movement, at_average_cost_leaves_goods_at_the_price_that_all_have_cost) {
  struct document {
    bool is_bill;
    std::vector<line> lines = {};
    amount settled = 0;
  };
  constexpr int runs = 150, deeds = 15;
  bill = add_partner("V1");
  costing = average_cost;
  for (int run = 0; run < runs; ++run) {
    set_up(run);
    const mlDMA item = item_at_10();
    const get::marks places[] = {{},
                                 {.location = add_mark("HALL", inventoryaux::flags::location, item)},
                                 {.location = add_mark("YARD", inventoryaux::flags::location, item)}};
    std::vector<document> filed;
    std::string done;
    for (int n = 0; n < deeds; ++n) {
      document d{.is_bill = roll(5) < 2};
      const bool again = !filed.empty() && roll(2);
      if (again) {
        std::swap(filed[roll(std::ssize(filed))], filed.back());
        d = filed.back();
        filed.pop_back();
        edit(item, [&](record_buffer* r) { get::change_worth(r, d.settled); });
        account += d.settled;
        for (const line& l : d.lines) d.is_bill ? take_back_receipt(l) : take_back_sale(l);
        done += "corrected ";
      }
      done += d.is_bill ? "bill" : "sale";
      if (again && !roll(4)) {
        done += " voided, ";
        continue;
      }
      const std::size_t former = d.lines.size();
      d.lines.resize(std::max<std::size_t>(former, 1 + roll(3)), {item, places[run % 2 ? roll(3) : 0], 0, 0});
      for (line& l : d.lines) {
        if (!l.quantity || roll(2)) l.quantity = (1 + roll(9)) * one;
        if (d.is_bill) {
          l.cents = l.quantity / one * 35'00;
          l.document = bill;
          l = receive(l);
        } else {
          l = sell(l);
        }
        done += ' ' + std::to_string(l.quantity / one);
      }
      done += ", ";
      d.settled = get::unsettled(record_ptr(rcred(0, item)).get());
      settle();
      filed.push_back(d);
      const amount there = on_hand(record_ptr(rcred(0, item)).get()) / one;
      ASSERT_EQ(worth(), account) << "run " << run << ": " << done;
      if (there <= 0) continue;
      ASSERT_NEAR(worth(), there * 35'00, 5) << "run " << run << ": " << done << held(item);
    }
  }
  costing = oldest_first;
}

// No two bills' goods cost the same, so goods on hand tell whose they are. When no sale stands, all do lie
// there.
TEST_F(any_movement, never_leaves_more_goods_at_a_cost_than_have_come_at_it) {
  constexpr int runs = 60, deeds = 25;
  const mlDMA bills[] = {add_partner("V1"), add_partner("V2"), add_partner("V3")};
  for (int run = 0; run < runs; ++run) {
    set_up(run);
    const mlDMA item = items[1];
    items = {item};
    const auto any_lot = [this] { return roll(3) ? get::marks{} : lots[roll(2)]; };
    std::map<amount, amount> received;
    std::string done;
    for (int n = 1; n <= deeds; ++n) {
      const amount count = (1 + roll(9)) * one,
                   cost = (20 + n) * one;  // dearer than what is short or returned
      const int deed = roll(9);
      if (deed < 3) {
        line l{item, any_lot(), count, scaled_product(count, cost, units_in_cent),
               bills[n % std::size(bills)]};
        done += "bill, ";
        if (!deed && !receipts.empty()) {
          l = taken_from(receipts);
          take_back_receipt(l);
          received[unit_cost_of(l.cents, l.quantity)] -= l.quantity;
          l.cents = scaled_product(l.quantity, cost, units_in_cent);
          done += "at another price, ";
        }
        receipts.push_back(receive(l));
        received[cost] = l.quantity;
      } else if (sales.empty() || deed < 7) {
        sales.push_back(sell({item, any_lot(), roll(5) ? count : -count}));
        done += sales.back().quantity > 0 ? "sale, " : "return, ";
      } else {
        line l = taken_from(sales);
        take_back_sale(l);
        done += "voided sale, ";
        if (roll(2)) continue;
        const amount each = unit_cost_of(l.cents, l.quantity);
        if (roll(2)) l.quantity = l.quantity > 0 ? count : -count;
        sales.push_back(sell(l, each));
        done += "refiled sale, ";
      }
      get::stock there = entries_of(item);
      get::net_shortages(there);
      std::map<amount, amount> lying;
      for (const get::stock_entry& e : there) lying[e.cost] += e.quantity;
      for (const auto& [at, quantity] : lying)
        ASSERT_TRUE(at <= 20 * one || quantity <= received[at])
            << "at " << at << ", run " << run << ": " << done;
    }
    while (!sales.empty()) take_back_sale(taken_from(sales));
    get::stock there = entries_of(item);
    get::net_shortages(there);
    for (const get::stock_entry& e : there) received[e.cost] -= e.quantity;
    for (const auto& [at, missing] : received)
      ASSERT_EQ(missing, 0) << "at " << at << ", run " << run << ": " << done;
  }
}

// What a place or lot counts is what lies there, and without sales what has come there. Where sales name one
// that has too little, that's so when the next goods have come there.
TEST_F(any_movement, leaves_places_and_lots_the_goods_that_lie_there) {
  constexpr int runs = 60, deeds = 25;
  bill = add_partner("V1");
  for (int run = 0; run < runs; ++run) {
    costing = run % 2 ? average_cost : oldest_first;
    const bool sales_name_them = run % 4 > 1;
    set_up(run);
    const auto any_item = [this] { return roll(3) ? items[0] : kit; };
    const mlDMA places[] = {add_mark("P1", inventoryaux::flags::location, items[0]),
                            add_mark("L7", inventoryaux::flags::lot, items[0])};
    const get::marks named[] = {{.location = places[0]}, {.lot = places[1]}};
    const auto counted = [](mlDMA place) { return mark_count(record_ptr(rcred(0, place)).get()); };
    std::string done;
    for (int n = 0; n < deeds; ++n) {
      const int deed = roll(9);
      if (deed < 3) {
        line l{any_item(), named[roll(2)], quantity(), 1 + roll(300'00), bill};
        if (!deed && !receipts.empty()) {
          l = taken_from(receipts);
          take_back_receipt(l);
          l.quantity = quantity();
          done += "refiled ";
        }
        receipts.push_back(receive(l));
        done += "receipt, ";
      } else if (sales.empty() || deed < 7) {
        sales.push_back(sell({any_item(), sales_name_them ? named[roll(2)] : get::marks{}, quantity()}));
        done += "sale, ";
      } else {
        line l = taken_from(sales);
        take_back_sale(l);
        done += "voided sale, ";
        if (roll(2)) continue;
        sales.push_back(sell(l, unit_cost_of(l.cents, l.quantity)));
        done += "refiled sale, ";
      }
      if (sales_name_them) {
        if (n + 1 < deeds) continue;
        for (const get::marks& place : named)
          for (const mlDMA item : {items[0], kit})
            receipts.push_back(receive({item, place, 10'000 * one, 10'000'00, bill}));
      }
      for (const mlDMA place : places) {
        amount lying = 0;
        for (const mlDMA item : items)
          for (const get::stock_entry& e : entries_of(item)) lying += e.of.has(place) ? e.quantity : 0;
        ASSERT_EQ(counted(place), lying) << "run " << run << ": " << done;
      }
    }
    while (!sales.empty()) take_back_sale(taken_from(sales));
    for (const mlDMA place : places) {
      amount received = 0;
      for (const line& l : receipts)
        if (l.of.has(place)) received += l.item == kit ? l.quantity * 7 / 2 : l.quantity;
      ASSERT_EQ(counted(place), received) << "run " << run << ": " << done;
    }
  }
}
}

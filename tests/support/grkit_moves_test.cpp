// Movements of seed: lots, their worth, and the stock of their variety.
#include <map>
#include <random>
#include "bookkit/bookkit.h"
#include "tests/fixtures/seed_books.h"

namespace {

struct lot_moves : seed_books {
  mlDMA soy = 0, a = 0, b = 0;

  void SetUp() override {
    seed_books::SetUp();
    soy = add_variety("SOY", {{variety::text::package, "50LB BAG"}});
    a = add_lot("A", soy);
    b = add_lot("B", soy, {{lot::text::unit, "U"}});
  }

  // A document of one line, as a module files it: first without a stored version, then with it.
  struct document {
    mlDMA address;
    std::uint16_t day = today();
    std::string moved = "";  // as it stands in the record
    mlDMA lot = 0, of = 0;

    bool file(std::vector<lot_move> now) {
      std::vector<lot_move> stored;
      if (!moved.empty()) stored.push_back(stored_move(of, lot, moved));
      if (!post_lot_move(db, {address, "D" + std::to_string(address), day, true}, stored, now)) return false;
      moved = now.empty() ? "" : now[0].as_text();
      lot = now.empty() ? 0 : now[0].lot;
      of = now.empty() ? 0 : now[0].variety;
      return true;
    }
    bool receive(mlDMA into, amount quantity, amount cents, const char* place = "") {
      return file({{0, into, quantity * one, split_cents(cents, into), place}});
    }
    bool sell(mlDMA from, amount quantity, const char* place = "") {
      const lot_move before = stored_move(of, lot, moved);
      return file({{0, from, -quantity * one,
                    worth_of(from, -quantity * one, moved.empty() ? nullptr : &before), place}});
    }
  };

  // "150 at 2.0000 = 300.00"
  static std::string state(mlDMA lot) {
    const seed_goods goods(lot);
    char text[100];
    std::snprintf(text, sizeof text, "%g at %s = %.2f", static_cast<double>(stock_of(goods)) / one,
                  text_of(lot, lot::text::unit_cost).c_str(),
                  static_cast<double>(total(worth_of_stock(goods))) / 100);
    return text;
  }
  static std::string image_of(mlDMA address) {
    const record_ptr r(rcred(db, address));
    return {reinterpret_cast<char*>(r->record), static_cast<std::size_t>(head_of(r.get())->length)};
  }
};

TEST_F(lot_moves, change_a_lots_value_by_what_is_posted) {
  document first{1001}, second{1002}, sale{1003};
  ASSERT_TRUE(first.receive(a, 100, 10000) && second.receive(a, 100, 30000));
  EXPECT_EQ(state(a), "200 at 20000 = 400.00");
  const std::string before = image_of(a);
  ASSERT_TRUE(sale.sell(a, 50));
  EXPECT_EQ(state(a), "150 at 20000 = 300.00");
  EXPECT_EQ(figure(soy, variety::fixed::stock), 150 * one);

  const std::string sold = image_of(a);
  ASSERT_TRUE(first.receive(a, 100, 10000)) << "filed again unchanged";
  EXPECT_EQ(image_of(a), sold);
  ASSERT_TRUE(first.receive(a, 100, 13000)) << "the vendor's price was 1.30";
  EXPECT_EQ(state(a), "150 at 22000 = 330.00");
  ASSERT_TRUE(sale.sell(a, 60)) << "the first 50 keep their cost";
  EXPECT_EQ(state(a), "140 at 22000 = 308.00");
  ASSERT_TRUE(first.receive(a, 100, 10000) && sale.file({}));
  EXPECT_EQ(state(a), "200 at 20000 = 400.00") << "as before the sale";
}

TEST_F(lot_moves, leave_an_empty_lot_its_last_cost) {
  document bought{1001}, sale{1002}, more{1003}, freight{1004};
  ASSERT_TRUE(bought.receive(a, 3, 1000) && sale.sell(a, 3));
  EXPECT_EQ(state(a), "0 at 33333 = 0.00") << "the last of it takes the odd cent";
  ASSERT_TRUE(sale.sell(a, 5));
  EXPECT_EQ(state(a), "-2 at 33333 = -6.67");
  ASSERT_TRUE(more.receive(a, 10, 5000));
  EXPECT_EQ(state(a), "8 at 54163 = 43.33");
  ASSERT_TRUE(freight.file({{0, a, 0, split_cents(800, a, "HND")}}));
  EXPECT_EQ(state(a), "8 at 64163 = 51.33");
  EXPECT_EQ(text_of(a, lot::text::cost_handling), "10000");
}

TEST_F(lot_moves, tell_what_loose_packaging_costs) {
  const mlDMA bags = add_variety("BAGS", {{variety::text::classes, "NSD,PAK"}});
  document bought{1001}, used{1002};
  ASSERT_TRUE(bought.file({{bags, 0, 100 * one, split_cents(6200, bags)}}));
  ASSERT_TRUE(used.file({{bags, 0, -100 * one, worth_of(bags, -100 * one)}}));
  EXPECT_EQ(text_of(bags, variety::text::unit_cost), "6200") << "also when there is none left";
}

TEST_F(lot_moves, know_packages_locations_and_history) {
  document bought{1001}, sale{1002};
  const auto places = [&](mlDMA lot) {
    std::string all;
    const record_ptr r(rcred(db, lot));
    for (int n = 1; n <= occ_count(r.get(), lot::text::place); ++n)
      all += text_in(r.get(), lot::text::place, n) + " " + text_in(r.get(), lot::text::place_stock, n) + " ";
    return all;
  };
  ASSERT_TRUE(bought.receive(a, 100, 10000, "50 lb bag:WH1"));
  ASSERT_TRUE(sale.sell(a, 30, ":wh1"));
  EXPECT_EQ(places(a), "50LB BAG:WH1 700000 ");
  ASSERT_TRUE(bought.receive(a, 100, 10000, "50LB BAG:WH2"));
  EXPECT_EQ(places(a), "50LB BAG:WH1 -300000 50LB BAG:WH2 1000000 ");
  // Filled into bags before any had come
  document bagged{1003}, cleaned{1004};
  ASSERT_TRUE(bagged.sell(b, 30));
  ASSERT_TRUE(cleaned.receive(b, 100, 10000, "50LB BAG:WH1"));
  EXPECT_EQ(places(b), "50LB BAG:WH1 700000 ");
  ASSERT_TRUE(bagged.file({}));
  EXPECT_EQ(places(b), "50LB BAG:WH1 1000000 ");
  // Sold before somebody told where all lies
  ASSERT_TRUE(cleaned.file({}) && cleaned.receive(b, 100, 10000) && bagged.sell(b, 30) &&
              cleaned.receive(b, 100, 10000, "50LB BAG:WH2"));
  EXPECT_EQ(places(b), "50LB BAG:WH2 700000 ");
  EXPECT_EQ(text_of(a, lot::text::history, 1) + text_of(a, lot::text::history, 2), "D1001D1002");

  edit(a, [](record_buffer* r) { occ_put_text(r, lot::text::status, 1, "HLD,DRM"); });
  ASSERT_TRUE(settle_lot(db, a));
  EXPECT_EQ(link(soy, variety::value::lots), b);
  ASSERT_TRUE(bought.file({}));
  EXPECT_EQ(text_of(a, lot::text::status), "HLD") << "stock came back";
  EXPECT_EQ(text_of(a, lot::text::history, 1) + text_of(a, lot::text::history, 2), "D1002");
}

TEST_F(lot_moves, count_a_lot_in_its_varietys_unit) {
  document bought{1001};
  ASSERT_TRUE(bought.receive(b, 4, 10000));
  EXPECT_EQ(figure(soy, variety::fixed::stock), 200 * one);
  edit(b, [](record_buffer* r) { occ_put_text(r, lot::text::package, 1, "60LB BAG"); });
  ASSERT_TRUE(settle_lot(db, b));
  EXPECT_EQ(figure(soy, variety::fixed::stock), 240 * one);
  ASSERT_TRUE(bought.file({}));
  EXPECT_EQ(figure(soy, variety::fixed::stock), 0);
}

// Its journal record changes by the same cents, however old it is.
TEST_F(lot_moves, of_an_old_document_count_like_new_ones) {
  document old{1001, static_cast<std::uint16_t>(today() - 90)}, bought{1002};
  ASSERT_TRUE(bought.receive(a, 100, 20000) && old.receive(a, 50, 99900));
  EXPECT_EQ(state(a), "150 at 79933 = 1199.00");
  ASSERT_TRUE(old.receive(a, 50, 10000)) << "corrected";
  EXPECT_EQ(state(a), "150 at 20000 = 300.00");
  ASSERT_TRUE(old.file({}));
  EXPECT_EQ(state(a), "100 at 20000 = 200.00");
}

TEST_F(lot_moves, at_a_lots_own_cost_forget_what_the_document_said_before) {
  document first{1001}, gift{1002};
  ASSERT_TRUE(first.receive(a, 100, 20000) && gift.receive(a, 100, 90000));
  ASSERT_TRUE(gift.file({{.lot = a, .quantity = 100 * one, .at_own_cost = true}}));
  EXPECT_EQ(state(a), "200 at 20000 = 400.00");
}

// 1 of the 100 that were there before is left, and by the books it would be worth 96.05, or -344.50.
TEST_F(lot_moves, at_a_lots_own_cost_are_never_worth_what_sales_have_left_over) {
  for (const auto& [cents, expected] : {std::pair{1000, "101 at 19906 = 201.05"}, {90000, "101 at 20347 = 205.50"}}) {
    document first{1001}, gift{1002}, sale{1003};
    ASSERT_TRUE(first.receive(a, 100, 20000) && gift.receive(a, 100, cents) && sale.sell(a, 99));
    ASSERT_TRUE(gift.file({{.lot = a, .quantity = 100 * one, .at_own_cost = true}}));
    EXPECT_EQ(state(a), expected);
    ASSERT_TRUE(first.file({}) && gift.file({}) && sale.file({}));
  }
}

TEST_F(lot_moves, that_cannot_be_had_change_nothing) {
  const std::string before = image_of(a);
  document d{1001};
  EXPECT_FALSE(d.file({{0, a, one, {}}, {0, soy, one, {}}})) << "that is no lot";
  EXPECT_EQ(image_of(a), before);
  EXPECT_TRUE(shown_texts().starts_with("Inventory could not be posted for item SOY"));
}

TEST_F(lot_moves, add_up_after_any_mix_of_filing) {
  const mlDMA loose = add_variety("BAGS", {{variety::text::classes, "NSD,PAK"}});
  std::mt19937 dice(7);
  const auto upto = [&](int n) { return static_cast<int>(dice() % n); };
  std::vector<document> documents;
  std::vector<lot_move> standing(12);
  for (int n = 0; n < 12; ++n) documents.push_back({mlDMA(1001 + n)});
  for (int step = 0; step < 400; ++step) {
    const int n = upto(12);
    lot_move m;
    if (upto(5)) {
      const int which = upto(3);
      (which ? m.lot : m.variety) = which == 0 ? loose : which == 1 ? a : b;
      const seed_goods goods(which ? m.lot : m.variety);
      m.quantity = (upto(2) ? 1 : -1) * (1 + upto(3000000));
      m.cents = m.quantity > 0 ? split_cents(upto(500000), goods) : worth_of(goods, m.quantity);
    }
    ASSERT_TRUE(documents[n].file(m.quantity ? std::vector{m} : std::vector<lot_move>{}));
    standing[n] = m;
  }
  std::map<mlDMA, std::pair<amount, amount>> is;
  for (const lot_move& m : standing) {
    is[m.lot + m.variety].first += m.quantity;
    is[m.lot + m.variety].second += total(m.cents);
  }
  for (const mlDMA of : {a, b, loose}) {
    EXPECT_EQ(stock_of(of), is[of].first);
    EXPECT_EQ(total(worth_of_stock(of)), is[of].second);
  }
  EXPECT_EQ(figure(soy, variety::fixed::stock), stock_of(a) + 50 * stock_of(b));
}

}

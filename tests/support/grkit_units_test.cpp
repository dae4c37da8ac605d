// Units of seed: conversions, packages, prices, crop years.
#include <cmath>
#include <fstream>
#include "bookkit/bookkit.h"
#include "grkit/packages.h"
#include "grkit/prices.h"
#include "grkit/pure_seed.h"
#include "grkit/seasons.h"
#include "grkit/units.h"
#include "scriptcomp/bindings.h"
#include "scriptcomp/scriptcomp.h"
#include "tables/defaults.h"
#include "tests/fixtures/seed_books.h"

namespace {

struct units : seed_books {
  mlDMA soy = 0, tested = 0, plain = 0;

  void SetUp() override {
    seed_books::SetUp();
    soy = add_variety("SOY", {{variety::text::seed_count, "2500"},
                              {variety::text::package, "50LB BAG"},
                              {variety::text::seeding_rate, "60 LB"},
                              {variety::text::bushel_weight, "60LB"}});
    tested = add_lot("T1", soy,
                     {{lot::text::package, "100M PLS BAG"},
                      {lot::text::seed_count, "2000"},
                      {lot::text::germination, "7500"},
                      {lot::text::hard_seed, "500"},
                      {lot::text::purity, "10000"}});
    plain = add_lot("P1", add_variety("CORN"));
  }
};

TEST_F(units, convert_as_worked_out_by_hand_and_back) {
  const mlDMA by_bag = add_variety("RYE", {{variety::text::unit, "U"}, {variety::text::package, "80M BAG"}}),
              clover = add_variety("CLOVER", {{variety::text::seeding_rate, "1/2LB"}}),
              timothy = add_variety("TIMOTHY", {{variety::text::seeding_rate, "2 1/2 LB"}});
  const struct {
    double quantity;
    seed_unit from, to;
    double is;
    mlDMA of = 0;
  } cases[] = {
      {10, {"L"}, {"K"}, 4.5359237},
      {10, {"K"}, {"LB"}, 22.0462262185},
      {1, {"T"}, {"K"}, 907.18474},
      {16, {"O"}, {"L"}, 1},
      {3, {"Z"}, {"C"}, 30},
      {2, {"M"}, {"L"}, 0.8, soy},
      {1, {"L"}, {"S"}, 2500, soy},
      {1, {"L"}, {"S"}, 2000, tested},
      {10, {"U"}, {"L"}, 500, soy},
      {10, {"U", "4/25LB"}, {"L"}, 1000, soy},
      {3, {"E", "4/25LB"}, {"L"}, 75, soy},
      {10, {"U", "50LB8OZ"}, {"L"}, 505},
      {3, {"U", "50 lb bag"}, {"L"}, 150},
      {5, {"U", "80M"}, {"L"}, 160, soy},
      {10, {"U", "50LB"}, {"U", "25LB"}, 20, soy},
      {1, {"U"}, {"M"}, 125, tested},  // 100,000 that will grow, of 80 %
      {1, {"A"}, {"L"}, 60, soy},
      {10, {"A"}, {"L"}, 5, clover},
      {10, {"A"}, {"L"}, 25, timothy},
      {1, {"H"}, {"L"}, 148.26, soy},
      {1, {"H"}, {"A"}, 2.471},
      {2, {"B"}, {"U"}, 2.4, soy},
      {7, {"U"}, {"L"}, 7, plain},  // nothing tells what one holds
      {3, {"U", "BAG"}, {"L"}, 150, soy},
      {3, {"U", "bag"}, {"U"}, 3, by_bag},
      {3, {"U", "Tub"}, {"L"}, 3, soy},
      {3, {"U", "small bag"}, {"L"}, 3, soy},
      {3, {"U", "25LB TUB"}, {"L"}, 75, soy},
      {3, {"U", "25LBBAG"}, {"L"}, 75, soy},
      {2, {"U", "1 MT tote"}, {"K"}, 2000},
      {3, {"U", "40 UNIT TOTE"}, {"U"}, 120, by_bag},
      {3, {"U", "40 minibulk"}, {"M"}, 9600, by_bag},
  };
  for (const auto& c : cases) {
    double quantity = c.quantity, price = 12;
    ASSERT_TRUE(to_uomf(&quantity, c.from, c.to, c.of, &price));
    EXPECT_NEAR(quantity, c.is, 1e-9) << c.quantity << c.from.unit << c.from.package << " " << c.to.unit;
    EXPECT_NEAR(quantity * price, c.quantity * 12, 1e-9) << "the same money";
    ASSERT_TRUE(to_uomf(&quantity, c.to, c.from, c.of));
    EXPECT_NEAR(quantity, c.quantity, 1e-9);
  }
}

TEST_F(units, are_the_same_there_and_back_whatever_they_are) {
  const std::string letters = "LKGOTSMXCZUEAHB";
  for (const mlDMA of : {mlDMA{0}, soy, tested})
    for (const char* package : {"", "50LB BAG", "4/25LB", "80M PLS BAG", "BAG", "2A"})
      for (const char from : letters)
        for (const char to : letters) {
          const seed_unit a{std::string(1, from), package}, b{std::string(1, to)};
          double quantity = 1234.5678;
          ASSERT_TRUE(to_uomf(&quantity, a, b, of) && to_uomf(&quantity, b, a, of));
          EXPECT_NEAR(quantity, 1234.5678, 1e-8) << from << to << package;
        }
}

TEST_F(units, need_a_seed_count_for_a_lot) {
  double quantity = 5;
  EXPECT_FALSE(to_uomf(&quantity, {"L"}, {"M"}, plain));
  EXPECT_EQ(shown_texts(), "Seedcount is required for conversion\nCORN.P1");
  amount fixed = 5 * one;
  EXPECT_FALSE(to_uom(&fixed, {"L"}, {"M"}));
  take_shown();
  const quiet_units quiet;
  EXPECT_FALSE(ToLotUOMf(&quantity, {"M"}, plain));
  EXPECT_EQ(quantity, 5);
  amount most = INT64_MAX / 10;
  EXPECT_FALSE(to_uom(&most, {"T"}, {"G"})) << "it doesn't fit";
}

TEST_F(units, of_costs_and_prices_are_their_own) {
  const mlDMA lot = add_lot("C1", soy, {{lot::text::cost_unit, "M"}});
  double cost = 10;
  EXPECT_TRUE(FromLotCostf(&cost, {"L"}, lot));
  EXPECT_NEAR(cost, 25, 1e-9);
  EXPECT_TRUE(ToLotCostf(&cost, {"L"}, lot));
  EXPECT_NEAR(cost, 10, 1e-9);
  for (const char* package : {"50LB", "50#"}) {
    double price = 25;
    EXPECT_TRUE(FromLotPricef(&price, package, {"L"}, lot));
    EXPECT_NEAR(price, 0.5, 1e-9);
  }
  EXPECT_EQ(pls_to_bulk(tested, 80 * one), 100 * one);
  EXPECT_EQ(bulk_to_pls(tested, 100 * one, 8550), 855000);
}

TEST(typed_units, are_words_for_one) {
  for (const char* unit : {"L", "lbs", "Kilos", "ha", "Acres", "bu.", "M"})
    EXPECT_TRUE(names_unit(unit)) << unit;
  for (const char* other : {"BAG", "CWT", "MT", "Hand"}) EXPECT_FALSE(names_unit(other)) << other;
}

TEST(packages, have_one_spelling) {
  const struct {
    const char *typed, *kept;
  } cases[] = {{" 50 lb  bag ", "50LB BAG"}, {"50# Bag:wh 2", "50LB BAG:wh 2"},
               {"1,000 lbs", "1000LB"},      {"4 / 25 LB", "4/25LB"},
               {"2 tote", "2TOTE"},          {"80M BAG;EC4 EP12", "80M BAG;EC4 EP12"},
               {"50LB 8 oz", "50LB 8OZ"}};
  for (const auto& c : cases) {
    EXPECT_EQ(norm_package(c.typed), c.kept);
    EXPECT_EQ(norm_package(c.kept), c.kept);
  }
  const packing p = SeparateHowpak("50LB BAG:WH2;EC2");
  EXPECT_EQ(p.package + "|" + p.location, "50LB BAG;EC2|WH2");
  EXPECT_EQ(CombineHowpak(p.package, p.location), "50LB BAG:WH2;EC2");
  EXPECT_EQ(CombineHowpak("50LB BAG", ""), "50LB BAG");
  const package_words w = ParseHowpak("0050 LB BAG;TRT:north");
  EXPECT_EQ(w.quantity + "|" + w.unit + "|" + w.package + "|" + w.codes + "|" + w.location,
            "50|LB|BAG|TRT|NORTH");
  EXPECT_EQ(ParseHowpak("2 TOTE").package, "TOTE");
}

TEST_F(units, count_packages_cases_and_pallets) {
  const struct {
    double pounds;
    const char* package;
    double packages, cases, pallets, weight;
  } cases[] = {{1000, "50LB BAG;EC4 EP12", 20, 5, 2, 1000},
               {1010, "50LB BAG", 21, 21, 0, 1050},
               {1000, "4/25LB", 40, 10, 0, 1000},
               {1000, "4/25LB;EC2", 40, 10, 0, 1000},
               {100, "80M;EW33", 4, 4, 0, 132},
               {-1010, "50LB BAG;EC4 EP12", -21, -5, -2, -1050}};
  for (const auto& c : cases) {
    const package_count counted = to_packages(c.pounds, {"L", c.package}, soy);
    EXPECT_EQ(counted.packages, c.packages) << c.package;
    EXPECT_EQ(counted.cases, c.cases) << c.package;
    EXPECT_EQ(counted.pallets, c.pallets) << c.package;
    EXPECT_EQ(counted.weight, c.weight) << c.package;
    EXPECT_EQ(to_packagesf(c.pounds, {"L", c.package}, soy).packages, c.packages) << c.package;
  }
}

// A cost per 1,000 seeds is 2.5 times as much per pound; 1,000 pounds fill 20 bags, five cases and two
// pallets.
TEST_F(units, are_converted_by_programs) {
  static std::vector<double> told;
  zex_bind(
      "tell", +[](double figure) { told.push_back(figure); });
  const mlDMA lot = add_lot("C1", soy, {{lot::text::cost_unit, "M"}});
  const std::string program = "doubleint lot\nlot = " + std::to_string(lot) + R"(
double cases, pallets, weight
tell(ToLotCostf(25.0, "L", "", lot))
tell(FromLotCostf(10.0, "L", "", lot))
tell(FromLotPricef(25.0, "50LB", "L", lot))
tell(to_packages(1000.0, "L", "50LB BAG;EC4 EP12", lot, cases, pallets, weight))
tell(cases): tell(pallets): tell(weight)
tell(to_packagesf(1010.0, "L", "50LB BAG", lot)))";
  char cause[300] = "";
  const std::unique_ptr<zex_program, decltype(&zex_free)> p(
      zex_compile(program.c_str(), cause, sizeof cause - 1), zex_free);
  ASSERT_TRUE(p) << cause;
  zex_run_main(p.get());
  EXPECT_EQ(told, (std::vector<double>{10, 25, 0.5, 20, 5, 2, 1000, 21}));
}

TEST_F(units, are_priced_by_class_and_quantity) {
  const mlDMA lot = add_lot("L1", soy,
                            {{lot::text::price,
                              "100000\xFF"
                              "120000\xFF"
                              "90000"},
                             {lot::text::price_class, "A"},
                             {lot::text::price_minimum,
                              "\xFF\xFF"
                              "500"},
                             {lot::text::price_package,
                              "1LB\xFF"
                              "1LB\xFF"
                              "1LB"}});
  EXPECT_EQ(calc_price_line(lot, {{"L"}, 100, "A"}), 10);
  EXPECT_EQ(calc_price_line(lot, {{"L"}, 100, "B"}), 12);
  EXPECT_EQ(calc_price_line(lot, {{"L"}, 600, "A"}), 10);
  EXPECT_EQ(calc_price_line(lot, {{"L"}, 600, "B"}), 9);
  EXPECT_EQ(calc_price_line(lot, {{"L"}, -600, "B"}), 9);
  EXPECT_EQ(calc_price_line(lot, {{"L"}, 600, "B", 30, "L"}), 30) << "agreed with the customer";
  const mlDMA by_the_bag = add_lot("L2", soy,
                                   {{lot::text::price,
                                     "6000\xFF"
                                     "250000"},
                                    {lot::text::price_package,
                                     "1LB\xFF"
                                     "50LB"}});
  EXPECT_EQ(calc_price_line(by_the_bag, {{"L"}, 100}), 0.5) << "50 pounds at 25.00, not one at 0.60";
  const mlDMA bagged =
      add_variety("OATS", {{variety::text::price, "250000"}, {variety::text::price_package, "50LB"}});
  EXPECT_EQ(calc_price_line(bagged, {{"L"}, 1}), 0.5);
  const mlDMA by_the_pound = add_variety("CLEANING", {{variety::text::price, "300"}});
  EXPECT_EQ(calc_price_line(by_the_pound, {{"L", "50LB BAG"}, 100}), 0.03);
  EXPECT_EQ(calc_price_line(by_the_pound, {{"U", "50LB BAG"}, 2}), 1.5);
}

TEST_F(units, have_prices_in_a_customers_table) {
  const std::string name = "prices";
  std::ofstream(std::filesystem::path(file).replace_filename(name + ".csv"))
      << "UM=M,CORN,SOY\nCOATINGS:\nNONE,48.50,51.00\nXC1,52.00,0\nTREATMENTS:\nTR9,3.25,4.00\n";
  const mlDMA coated = add_lot("X1", soy, {{lot::text::coating, "xc1"}, {lot::text::treatment, "TR9"}});
  EXPECT_EQ(GetPriceFromTable(name, soy).price, 51);
  EXPECT_EQ(GetPriceFromTable(name, soy).unit, "M");
  EXPECT_EQ(GetPriceFromTable(name, coated).price, 56);
  EXPECT_EQ(GetPriceFromTable("../" + name, soy).price, 0) << "only in the company's folder";
  EXPECT_EQ(GetPriceFromTable(name, add_variety("RYE")).price, 0);
  EXPECT_EQ(shown_texts(), "Variety RYE not found in price table");

  std::ofstream(std::filesystem::path(file).replace_filename("sheet.csv"))
      << "\xEF\xBB\xBFUM=M,CORN,SOY\r\nNONE,\"$1,048.50\", $51.00 \r\n";
  EXPECT_EQ(GetPriceFromTable("sheet", soy).price, 51);
  EXPECT_EQ(GetPriceFromTable("sheet", add_variety("CORN")).price, 1048.5);
}

TEST_F(units, know_crop_years_and_ship_dates) {
  const auto day = [](const char* date) { return date_text_to_day(date); };
  const std::uint16_t ordered = day("12152026");
  const struct {
    const char *typed, *first, *last;
  } cases[] = {{"04152027", "04152027", "04152027"},       {"4/15", "04152027", "04152027"},
               {"4-15", "04152027", "04152027"},           {"APRIL", "04012027", "04302027"},
               {"EARLY MAR", "03012027", "03312027"},      {"3/2028", "03012028", "03312028"},
               {"4/15-5/1", "04152027", "05012027"},       {"DEC", "12012026", "12312026"},
               {"ASAP", "12152026", "12152026"},           {"MAR 15", "03152027", "03152027"},
               {"15 march, 2028", "03152028", "03152028"}, {"LATE MAR 28", "03012028", "03312028"},
               {"Mid-Mar.", "03012027", "03312027"},       {"MAR 15-APR 10", "03152027", "04102027"}};
  for (const auto& c : cases) {
    const ship_days days = ship_date_day(c.typed, ordered);
    EXPECT_EQ(days.first, day(c.first)) << c.typed;
    EXPECT_EQ(days.last, day(c.last)) << c.typed;
  }
  EXPECT_EQ(crop_year(ordered), 2026);
  put_default_text(db, defaults::settings::year_end, "08312026");
  std::uint16_t first = 0;
  EXPECT_EQ(crop_year(ordered, &first), 2027);
  EXPECT_EQ(first, day("09012026"));
}

}

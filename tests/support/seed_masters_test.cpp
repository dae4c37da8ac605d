// Varieties, lots, contracts and customers of a seed company, as its screens file them.
#include <gtest/gtest.h>
#include "bookkit/bookkit.h"
#include "grkit/lot_moves.h"
#include "masters/lot_counts.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/name.h"
#include "tables/seed_customer.h"
#include "tables/variety.h"
#include "tests/fixtures/session.h"

namespace {

// Each test opens a sample company of its own and files cards in it as the screens do. A card maps
// a label to its lines; quantities and unit costs have four decimals, account balances and the
// worth of lots are in cents. The helpers return texts, so that an expectation which fails shows
// the reason for the refusal.
struct seed_masters : testing::Test {
  sample_company company{"seed"};
  // Has to stand below company: members are initialised in the order of their declaration, and
  // this one opens it.
  const int db = company.open();

  // An empty key gives the card of a record still to be made, which is how change() files new
  // ones.
  card of(const char* screen, const std::string& key) const {
    const master_kind& kind = *master_kind_named(screen);
    return read_card(db, kind, find_master(db, kind, key));
  }
  // "": filed; else why not.
  std::string change(const char* screen, const std::string& key,
                     std::initializer_list<std::pair<const char*, card_lines>> changes) const {
    // The card as it was goes along with the changed one, so filing can tell what was altered.
    // Labels that the caller doesn't name keep their lines.
    const card before = of(screen, key);
    card now = before;
    for (const auto& [label, lines] : changes) now[label] = lines;
    const card_result filed = file_card(db, before, now);
    return filed.address ? "" : filed.why;
  }
  std::string remove(const char* screen, const char* key) const {
    const card c = of(screen, key);
    return delete_master(db, *c.kind, c.address).why;
  }
  // Counted is in whole units. The result is how much more was found than the books had, negative
  // if less, or the reason why the count was refused. An empty package or place leaves it to the
  // lot, which works as long as the answer is clear.
  std::string count(const std::string& lot, const char* package, const char* place, amount counted,
                    std::uint16_t day = today()) const {
    const lot_count_result r = count_lot(
        db, {find_master(db, *master_kind_named("LOT"), lot), package, place, counted * quantity_one, day});
    return r.address ? std::to_string(r.more / quantity_one) : r.why;
  }
  amount balance(const char* account) const { return std::stoll(of("GL", account)["BALANCE"].at(0)); }
};

TEST_F(seed_masters, stock_in_the_sample_company_is_worth_what_its_books_say) {
  const master_kind& lots = *master_kind_named("LOT");
  amount worth = 0;
  // Steps from lot to lot, starting from 0, until 0 comes back.
  for (mlDMA at = 0; (at = step_master(db, lots, at, "", 1));)
    for (card lot = read_card(db, lots, at); const std::string& value : lot["VALUE"])
      worth += std::stoll(value);
  // Without this the comparison below would also hold for a company with no stock at all.
  EXPECT_GT(worth, 0);
  EXPECT_EQ(worth, balance("1200") + balance("1210") + balance("1220"));
  EXPECT_EQ(company.check(), "");
}

// Cost, unit and variety decide what the stock is worth in the books, so they are refused while
// there is any. Seeds and package may change, and the worth must come out as before. What was
// typed is filed in one form: 40m bag as 40M BAG, 1,700 as 1700.
TEST_F(seed_masters, a_lot_with_stock_keeps_what_its_worth_hangs_on) {
  const std::string value = of("LOT", "CRN4210.4210-F")["VALUE"].at(0);
  EXPECT_EQ(change("LOT", "CRN4210.4210-F", {{"COST", {"2000000"}}}),
            "While it has stock on hand its cost is that of its documents.");
  EXPECT_NE(change("LOT", "CRN4210.4210-F", {{"UNIT", {"L"}}}), "");
  EXPECT_EQ(change("LOT", "CRN4210.4210-F", {{"VARIETY", {"SOY24"}}}),
            "It stays with its variety while it has stock on hand.");
  EXPECT_EQ(change("LOT", "CRN4210.4210-F", {{"SEEDS", {"1,700"}}, {"PACKAGE", {"40m bag"}}}), "");
  card lot = of("LOT", "CRN4210.4210-F");
  EXPECT_EQ(lot["PACKAGE"], card_lines{"40M BAG"});
  EXPECT_EQ(lot["SEEDS"], card_lines{"1700"});
  EXPECT_EQ(lot["VALUE"], card_lines{value});
  EXPECT_EQ(company.check(), "");
}

// It was told for a pound, at 1.79.
TEST_F(seed_masters, the_cost_of_a_lot_with_stock_is_told_for_another_package) {
  const std::string value = of("LOT", "CLV12.C3")["VALUE"].at(0);
  // 50 pounds at 1.79 are 89.50, filed with four decimals as 895000. Without a cost unit it's back
  // to 17900 for a pound.
  for (const auto& [unit, cost] : {std::pair{"50LB", "895000"}, {"", "17900"}}) {
    EXPECT_EQ(change("LOT", "CLV12.C3", {{"COSTUNIT", {unit}}}), "");
    EXPECT_EQ(of("LOT", "CLV12.C3")["COST"], card_lines{cost});
  }
  EXPECT_EQ(of("LOT", "CLV12.C3")["VALUE"], card_lines{value});
}

// The stock is told in the variety's package or unit, so the figure changes while the seed
// doesn't. One package as it was first makes two bags of 40 thousand, and these make 80 thousand
// seeds.
TEST_F(seed_masters, a_varietys_stock_follows_its_package_and_unit) {
  const amount before = std::stoll(of("INVENTORY", "CRN4210")["ONHAND"].at(0));
  EXPECT_EQ(change("INVENTORY", "CRN4210", {{"PACKAGE", {"40M BAG"}}}), "");
  EXPECT_EQ(of("INVENTORY", "CRN4210")["ONHAND"], card_lines{std::to_string(2 * before)});
  EXPECT_EQ(change("INVENTORY", "CRN4210", {{"UNIT", {"M"}}}), "");
  EXPECT_EQ(of("INVENTORY", "CRN4210")["ONHAND"], card_lines{std::to_string(80 * before)});
  EXPECT_EQ(company.check(), "");
}

// At 200,000 seeds a pound, 100 pounds hold 20,000 thousands, which at 0.0200 are worth 400.00.
// With half the seeds there are 10,000 thousands. The worth has been posted and may not move, so
// the cost doubles to 0.0400.
TEST_F(seed_masters, a_cost_for_a_thousand_seeds_follows_their_count) {
  const auto make = [&](const char* seeds) { return change("LOT", "ALF301.M1", {{"SEEDS", {seeds}}}); };
  ASSERT_EQ(change("LOT", "",
                   {{"CODE", {"M1"}},
                    {"VARIETY", {"ALF301"}},
                    {"PACKAGE", {"50LB BAG"}},
                    {"SEEDS", {"200000"}},
                    {"COST", {"200"}},
                    {"COSTUNIT", {"M"}}}),
            "");
  EXPECT_EQ(count("ALF301.M1", "", "WH1", 100), "100");
  EXPECT_EQ(of("LOT", "ALF301.M1")["VALUE"], card_lines{"40000"});
  EXPECT_EQ(make("100000"), "");
  EXPECT_EQ(of("LOT", "ALF301.M1")["COST"], card_lines{"400"});
  EXPECT_EQ(of("LOT", "ALF301.M1")["VALUE"], card_lines{"40000"});
}

TEST_F(seed_masters, seed_that_lies_in_no_named_place_is_listed) {
  ASSERT_EQ(change("LOT", "", {{"CODE", {"M2"}}, {"VARIETY", {"ALF301"}}}), "");
  EXPECT_EQ(count("ALF301.M2", "", "", 100), "100");
  EXPECT_EQ(of("LOT", "ALF301.M2")["STOCKAT"], card_lines{"No place named"});
  // 100 pounds with their four decimals.
  EXPECT_EQ(of("LOT", "ALF301.M2")["STOCK"], card_lines{"1000000"});
}

// The lot costs 2.05 a pound. WH1 has 22,500 pounds in the books, so counting 22,000 takes 500
// times 2.05 out of stock account 1210 and puts as much on 3020.
TEST_F(seed_masters, counting_a_lot_posts_the_difference_at_its_cost) {
  const amount stock = balance("1210"), offset = balance("3020");
  // Nothing is posted for a refused count, as the balances taken before it show.
  EXPECT_EQ(count("ALF301.A26", "", "", 20000), "It lies in several places. Which one was counted?");
  EXPECT_EQ(count("ALF301.A26", "", "wh1", 22000), "-500");
  EXPECT_EQ(balance("1210"), stock - 500 * 205);
  EXPECT_EQ(balance("3020"), offset + 500 * 205);
  // The first count has corrected the books, so the same figure now finds no difference. Naming
  // the package is the same as leaving it out here, since the lot has just one.
  EXPECT_EQ(count("ALF301.A26", "50 lb bag", "WH1", 22000), "0");
  EXPECT_EQ(count("ALF301.A26", "50 lb bag", "WH1", 22500), "500");
  // Nothing lay in WH3 before; the count makes it a place of the lot.
  EXPECT_EQ(count("ALF301.A26", "", "WH3", 50), "50");
  EXPECT_EQ(of("LOT", "ALF301.A26")["STOCKAT"], (card_lines{"50LB BAG:WH1", "50LB BAG:WH2", "50LB BAG:WH3"}));
  EXPECT_EQ(company.check(), "");
}

// 28,500 pounds, of which 22,500 lie there in 450 bags.
TEST_F(seed_masters, bags_are_counted_as_bags) {
  // BAG is no unit here; U counts packages. 449 bags of 50 pounds are 22,450, which is 50 less
  // than the books have in WH1, and the lot goes from 28,500 to 28,450.
  EXPECT_EQ(company.play("open LOT\nenter ALF301.A26\nclick Stock\ngo COUNTAT\nenter WH1 | 449 | BAG\n"
                         "press F11\nmessage no such unit\nanswer\nenter U\npress F11\n"
                         "expect @ = Found 50 L less\nexpect ONHAND = 28,450.0000"),
            "");
}

// 100 pounds are sold, and 50 of an older bill come for a higher price, on the day after the count.
TEST_F(seed_masters, counting_reckons_with_what_has_moved_since) {
  char tomorrow[12];
  date_day_to_mmddyyyy(today() + 1, tomorrow);
  // What files a document and leaves its screen, used for both the bill and the invoice.
  const std::string filed = "press F10\nexpect @ = Add:\npress F9\n";
  ASSERT_EQ(change("INVENTORY", "ALF301", {{"STDCOST", {}}}), "");
  ASSERT_EQ(
      company.play("pass outside current period | Y\nopen VB\nenter BASIN | X-1 | 50 | ALF301.A26\ngo "
                   "UP:1\nenter 20.00\ngo RD\n"
                   "enter " +
                   std::string(tomorrow) + "\n" + filed + "today " + tomorrow +
                   "\nopen NV\ngo NA\nenter OTTO\ngo QO:1\nenter 100\ngo IN:1\nenter ALF301.A26\n" + filed),
      "");
  // The count is for today and the documents are dated tomorrow, so it's compared with the 22,500
  // that lay there before them.
  EXPECT_EQ(count("ALF301.A26", "", "WH1", 22500), "0");
  const amount worth = balance("1210");
  EXPECT_EQ(count("ALF301.A26", "", "WH1", 22490), "-10");
  // The missing 10 are posted at the lot's 2.05, not at the higher price of the bill that came
  // later.
  EXPECT_EQ(balance("1210"), worth - 10 * 205);
  // 22,490 were counted, 100 were sold and 50 came: 22,440.
  EXPECT_EQ(of("LOT", "ALF301.A26")["STOCK"].at(0), "224400000");
  // That was a slip. Corrected, it tells what is there, whatever turns up about the day before. But on the
  // first of January the company had no lots the day before.
  EXPECT_EQ(count("ALF301.A26", "", "WH1", 22500), "10");
  if (std::string_view(tomorrow).starts_with("0102")) return;
  // The day before had 20 more in the books, and the count says so. But the later count stands, so
  // neither the stock nor the account may change: it's still 22,500 less 100 plus 50, which is
  // 22,450.
  EXPECT_EQ(count("ALF301.A26", "", "WH1", 22480, static_cast<std::uint16_t>(today() - 1)), "-20");
  EXPECT_EQ(balance("1210"), worth);
  EXPECT_EQ(of("LOT", "ALF301.A26")["STOCK"].at(0), "224500000");
  // So does one that has found what the books had.
  const std::string bromegrass = of("LOT", "BRM40.B7")["ONHAND"].at(0);
  const amount there = std::stoll(bromegrass) / quantity_one;
  EXPECT_EQ(count("BRM40.B7", "", "", there), "0");
  // Today's count found no difference, yet it fixes what was there today. A shortage of 20 on the
  // day before must leave the stock as it is.
  EXPECT_EQ(count("BRM40.B7", "", "", there - 20, static_cast<std::uint16_t>(today() - 1)), "-20");
  EXPECT_EQ(of("LOT", "BRM40.B7")["ONHAND"].at(0), bromegrass);
  EXPECT_EQ(company.check(), "");
}

// Of a lot that is sold out by now it's still clear where it lay.
TEST_F(seed_masters, what_was_counted_before_its_lot_was_sold_out_has_left_with_it) {
  const amount all = std::stoll(of("LOT", "BRM40.B7")["ONHAND"].at(0)) / quantity_one;
  // Sells the whole lot on the next day, so that it's empty now but was still full on the day of
  // the counts.
  ASSERT_EQ(
      company.play("pass outside current period | Y\npass credit limit | Y\ntoday TODAY+1\nopen NV\n"
                   "go NA\nenter OTTO\ngo QO:1\nenter " +
                   std::to_string(all) + "\ngo IN:1\nenter BRM40.B7\npress F10\nexpect @ = Add:\npress F9\n"),
      "");
  EXPECT_EQ(of("LOT", "BRM40.B7")["STOCKAT"], card_lines{});
  EXPECT_EQ(count("BRM40.B7", "", "", all, static_cast<std::uint16_t>(today() + 1)),
            "This day is still to come.");
  EXPECT_EQ(count("BRM40.B7", "", "", all, 0), "This is no date.");
  // Today the lot was still there, so counting all of it finds no difference. The place may be
  // left out although the lot lies nowhere any more.
  EXPECT_EQ(count("BRM40.B7", "", "", all), "0");
  EXPECT_EQ(count("BRM40.B7", "", "", all - 10), "-10");
  EXPECT_EQ(count("BRM40.B7", "", "", all), "10");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_masters, counting_finds_what_was_moved_without_a_place) {
  // Posts a sale that names no place, so the books can't know from which one the seed was taken.
  const auto sell = [&](const char* lot, amount quantity) {
    std::vector<lot_move> sold = {{.lot = of("LOT", lot).address, .quantity = -quantity * quantity_one}};
    ASSERT_TRUE(post_lot_move(db, {1, "S1", today()}, {}, sold));
  };
  const auto on_hand = [&](const char* lot) {
    return std::stoll(of("LOT", lot)["ONHAND"].at(0)) / quantity_one;
  };
  const amount bromegrass = on_hand("BRM40.B7"), alfalfa = on_hand("ALF301.A26"),
               second = std::stoll(of("LOT", "ALF301.A26")["STOCK"].at(1)) / quantity_one;
  sell("BRM40.B7", 10);
  EXPECT_EQ(count("BRM40.B7", "", "", bromegrass - 10), "0");
  EXPECT_EQ(on_hand("BRM40.B7"), bromegrass - 10);
  sell("ALF301.A26", 10);
  // 22,500 lay in WH1 and 6,000 in WH2, and 10 were sold from one of them. WH1 is found full, so
  // the 10 must have come from WH2: there 5,990 agree with the books as well. Charging them to WH1
  // at once would make the first count report 10 too many.
  EXPECT_EQ(count("ALF301.A26", "", "WH1", alfalfa - second), "0");
  EXPECT_EQ(count("ALF301.A26", "", "WH2", second - 10), "0");
  EXPECT_EQ(on_hand("ALF301.A26"), alfalfa - 10);
}

TEST_F(seed_masters, lots_are_listed_by_their_variety_until_they_are_dormant_or_gone) {
  // Looks in the variety's own record, which keeps the addresses of its lots. It's read anew for
  // each call, since filing a lot changes it.
  const auto is_listed = [&](const char* lot) {
    const record_ptr r(rcred(db, find_master(db, *master_kind_named("INVENTORY"), "CLV12")));
    return occ_locate_value(r.get(), variety::value::lots, of("LOT", lot).address) != 0;
  };
  // The number is free where it belongs to another variety.
  EXPECT_EQ(change("LOT", "", {{"CODE", {"A26"}}, {"VARIETY", {"CLV12"}}}), "");
  EXPECT_TRUE(is_listed("CLV12.A26"));
  // No cost was given for the new lot, so it has taken that of its variety, 1.85.
  EXPECT_EQ(of("LOT", "CLV12.A26")["COST"], card_lines{"18500"});
  EXPECT_EQ(change("LOT", "", {{"CODE", {"A26"}}, {"VARIETY", {"CLV12"}}}), "A26 is on file already.");
  EXPECT_EQ(change("LOT", "", {{"CODE", {"Z1"}}, {"VARIETY", {"ALF301-B"}}}),
            "That is a substitute. Its lots are those of ALF301.");
  EXPECT_EQ(change("LOT", "CLV12.A26", {{"DORMANT", {"Y"}}}), "");
  EXPECT_FALSE(is_listed("CLV12.A26"));
  EXPECT_EQ(change("LOT", "CLV12.A26", {{"DORMANT", {}}}), "");
  EXPECT_EQ(remove("LOT", "CLV12.A26"), "");
  // Its neighbour without stock could be deleted just before; this one has some, so it may only be
  // marked.
  EXPECT_EQ(remove("LOT", "CLV12.C3"),
            "C3 can't be deleted: it has stock on hand.\rMark it as dormant instead.");
  EXPECT_EQ(remove("INVENTORY", "ALF301-B"), "");
  EXPECT_EQ(company.check(), "");
}

// A cost that came from the variety is replaced along with it: under ALF301 the lot has 2.15. One
// that was typed, here 3.00, stays when the variety changes again.
TEST_F(seed_masters, a_lot_of_a_wrong_variety_takes_unit_and_cost_of_the_right_one) {
  const auto file = [&](const char* key, const char* variety) {
    return change("LOT", key, {{"CODE", {"Z2"}}, {"VARIETY", {variety}}});
  };
  ASSERT_EQ(file("", "CRN4210"), "");
  EXPECT_EQ(file("Z2", "ALF301"), "");
  EXPECT_EQ(of("LOT", "Z2")["UNIT"], card_lines{"L"});
  EXPECT_EQ(of("LOT", "Z2")["COST"], card_lines{"21500"});
  ASSERT_EQ(change("LOT", "Z2", {{"COST", {"30000"}}}), "");
  EXPECT_EQ(file("Z2", "CLV12"), "");
  EXPECT_EQ(of("LOT", "Z2")["COST"], card_lines{"30000"});
}

// It was typed where there was room, below the old one, and first with a wrong year.
TEST_F(seed_masters, the_newest_test_of_a_lot_counts) {
  // Puts the first lines of the three columns together, which is the test that counts.
  const auto shown = [&] {
    card lot = of("LOT", "ALF301.A26");
    return lot["GDATE"].at(0) + " " + lot["GERM"].at(0) + " " + lot["HARD"].at(0);
  };
  // The second test is entered with the year 2016 and so is older than the first. Once it's
  // corrected to 2026 it moves to the top.
  ASSERT_EQ(change("LOT", "ALF301.A26",
                   {{"GDATE", {"11052025", "11102016"}}, {"GERM", {"8500", "7000"}}, {"HARD", {"800"}}}),
            "");
  EXPECT_EQ(shown(), "11052025 8500 800");
  ASSERT_EQ(change("LOT", "ALF301.A26", {{"GDATE", {"11052025", "11102026"}}}), "");
  EXPECT_EQ(shown(), "11102026 7000 ");
  // A test moves as a whole row: 800 goes down with its own date, and the newer test, for which no
  // hard seed was typed, keeps a blank.
  EXPECT_EQ(of("LOT", "ALF301.A26")["HARD"], (card_lines{"", "800"}));
}

// Posts a purchase of today for a lot that has a date already. The document is added to those that
// moved the lot, but the day of its receipt isn't overwritten.
TEST_F(seed_masters, documents_leave_the_day_on_which_a_lot_was_received) {
  const mlDMA lot = of("LOT", "BRM40.B7").address;
  std::vector<lot_move> received = {{.lot = lot, .quantity = quantity_one}};
  const moving_document purchase{find_master(db, *master_kind_named("GL"), "1210"), "P1", today(), true};
  ASSERT_TRUE(post_lot_move(db, purchase, {}, received));
  card after = of("LOT", "BRM40.B7");
  EXPECT_EQ(after["RECEIVED"], card_lines{"08302025"});
  EXPECT_EQ(after["MOVEDBY"], (card_lines{"", "P1"}));
}

TEST_F(seed_masters, lists_of_the_company_follow_the_numbers_that_they_name) {
  const struct {
    const char *module, *key, *before, *after;
  } lists[] = {{"process", "CD", "|CLEAN|Cleaning|L|0.05|L|||4050.10\xFEWHEAT|CLEAN|4050|L|0.04|L|||4050",
                "|CLEANING|Cleaning|L|0.05|L|||4055.10\xFEWHEAT|CLEANING|4050|L|0.04|L|||4055"},
               {"ko", "TR",
                "CLEAN|CLEAN|CLEAN\xFE;end\xFE"
                "CLEAN|Clean",
                "CLEAN|CLEAN|CLEANING\xFE;end\xFE"
                "CLEAN|Clean"},
               {"inventory", "TX",
                "ALFALFA:2.5[4050]\xFE"
                "ALFALFA:4050",
                "ALFALFA:2.5[4055]\xFE"
                "ALFALFA:4050"}};
  for (const auto& l : lists) ASSERT_TRUE(put_module_setting(db, l.module, l.key, 0, nullptr, l.before));
  // The same kind of list in a variety's own record, which has to follow the account as well.
  ASSERT_EQ(change("INVENTORY", "ALF301", {{"COMMTAX", {"1.5[4050]"}}}), "");
  EXPECT_NE(remove("INVENTORY", "CLEAN"), "");
  ASSERT_EQ(change("INVENTORY", "CLEAN", {{"CODE", {"CLEANING"}}}), "");
  ASSERT_EQ(change("GL", "4050", {{"CODE", {"4055"}}}), "");
  for (const auto& l : lists) {
    char list[200];
    get_module_list(db, l.module, l.key, 0, nullptr, list, sizeof list - 1);
    EXPECT_STREQ(list, l.after);
  }
  EXPECT_EQ(of("INVENTORY", "ALF301")["COMMTAX"], card_lines{"1.5[4055]"});
}

TEST_F(seed_masters, what_a_customer_has_taken_stays_with_its_variety) {
  const record_ptr name(rcred(db, of("AR", "RUSK").address));
  record_ptr customer(rcredl(db, occ_value(name.get(), name::value::customer, 1)));
  // Written straight into the record: 10 for the first line and 650 pounds for the second.
  put_lines(customer.get(), seed_customer::text::allocation_used, {"100000", "6500000"});
  ASSERT_TRUE(rcwrtd(db, customer));
  ASSERT_EQ(
      change("AR", "RUSK",
             {{"ITEM", {"BRM40", "ALF301"}}, {"RULEUNIT", {"L", "T"}}, {"ALLOWED", {}}, {"MAYBUY", {}}}),
      "");
  // BRM40 now stands on the first line but must not inherit the 10 that another variety had there.
  // The 650 pounds of alfalfa are told in tons of 2,000 pounds: 0.3250.
  EXPECT_EQ(of("AR", "RUSK")["USED"], (card_lines{"", "3250"}));  // of alfalfa 650 pounds
}

// The star opens a list and Esc closes it. The number typed next has to be taken directly and
// bring up its card, not open the list again.
TEST_F(seed_masters, a_typed_number_needs_no_list_also_after_one_was_closed) {
  EXPECT_EQ(company.play("open INVENTORY\ntype *\npress Esc\nenter CRN4210\nexpect @ = Change:\npress F9\n"),
            "");
}

// A BAG isn't bushels, nor CWT 100,000 seeds. What a variety has from before may stay.
TEST_F(seed_masters, units_are_words_for_one) {
  const char* const none = "There is no such unit.";
  EXPECT_EQ(change("AR", "RUSK", {{"RULEUNIT", {"BAG"}}}), none);
  EXPECT_EQ(change("INVENTORY", "", {{"CODE", {"VET1"}}, {"NAME", {"Vetch"}}, {"UNIT", {"CWT"}}}), none);
  EXPECT_EQ(change("LOT", "", {{"CODE", {"V1"}}, {"VARIETY", {"ALF301"}}, {"UNIT", {"BAG"}}}), none);
  record_ptr alfalfa(rcredl(db, of("INVENTORY", "ALF301").address));
  // Goes past file_card, which would refuse this unit. The change below leaves the unit alone, so
  // it's accepted.
  occ_put_text2(alfalfa.get(), variety::text::unit, 1, "LOOSE");
  ASSERT_TRUE(rcwrtd(db, alfalfa));
  EXPECT_EQ(change("INVENTORY", "ALF301", {{"NAME", {"River"}}}), "");
}

TEST_F(seed_masters, a_customers_status_stands_in_both_forms) {
  EXPECT_EQ(change("AR", "RUSK", {{"HOLD", {"Y"}}, {"DELIVERY", {"Y"}}}), "");
  const record_ptr name(rcred(db, of("AR", "RUSK").address));
  const record_ptr customer(rcred(db, occ_value(name.get(), 1, 1)));
  // The codes are hexadecimal digits and name the bits of the number below: bits 2, 14 and 15 make
  // 0x0004 + 0x4000 + 0x8000 = 0xC004. Both forms have to be written together.
  EXPECT_EQ(text_in(customer.get(), seed_customer::text::status_codes), "2,E,F");
  EXPECT_EQ(fixed_int(customer.get(), seed_customer::fixed::status), 0xC004);
  // The amount is on the fourth line, where no variety stands. It's refused and not dropped
  // without a word.
  EXPECT_EQ(change("AR", "RUSK", {{"ALLOWED", {"", "", "", "50000"}}}), "Which variety is this line for?");
}

}

// Lots that are blended, on a sample company.
#include <gtest/gtest.h>
#include <chrono>
#include "bookkit/bookkit.h"
#include "grkit/lot_moves.h"
#include "grkit/pure_seed.h"
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/gl.h"
#include "tables/lot.h"
#include "tests/fixtures/clerks/seed.h"
#include "tests/fixtures/session.h"

namespace {

struct blender : testing::Test {
  sample_company company{"seed"};

  template <class Read>
  auto with_lot(const std::string& variety_and_lot, const Read& read) {
    const int db = company.open();
    index_cursor lots(db, lot::table, lot::index::number);
    lots.is(variety_and_lot.substr(variety_and_lot.find('.') + 1).c_str());
    const auto all = read(record_ptr(rcred(db, lots.first())).get());
    company.close();
    return all;
  }

  // Columns of a lot's record, the first line of each.
  std::vector<std::string> read_lot(const char* variety_and_lot) {
    return with_lot(variety_and_lot, [](const record_buffer* r) {
      std::vector<std::string> read;
      using text = lot::text;
      for (const int column : {text::purity, text::germination, text::hard_seed, text::weed_seed,
                               text::unit_cost, text::cost_packaging, text::weed_amount})
        read.push_back(text_in(r, column));
      read.push_back(text_in(r, text::weed_amount, 2));
      read.push_back(std::to_string(std::llround(lot_pls_pct(r) * 10000)));
      read.push_back(std::to_string(total(worth_of_stock(r))));
      return read;
    });
  }
  bool is_blended(const char* lot) {
    return with_lot(lot, [](const record_buffer* r) {
      return text_in(r, lot::text::status).find("BLN") != std::string::npos;
    });
  }

  void become(const char* firm) {
    ASSERT_TRUE(put_setting(company.open(), "FIRM CODE", firm));
    company.close();
  }
};
const std::string filed = "press F10\nexpect DE empty\n",
                  one_blend =
                      "pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 1000\ngo IT:1\n"
                      "enter PLOT1.F1\n" +
                      filed;

// The tenth of January, and what else is typed as a day.
std::string in_january(const char* day) {
  const auto today = std::chrono::floor<std::chrono::days>(std::chrono::system_clock::now());
  return "01" + std::string(day) +
         std::to_string(static_cast<int>(std::chrono::year_month_day(today).year())) + "\n";
}
const std::string on_the_tenth = "today " + in_january("10");

std::string undone(const std::string& letter) {
  return "press F8\nmessage or delete\nanswer " + letter + "\nexpect @ = Add:\n";
}

TEST_F(blender, ends_a_day_with_tests_and_costs_worked_out_beforehand) {
  std::ifstream in(source_folder() / "tests/scripts/seed_company/blending_day.script");
  ASSERT_EQ(company.play(std::string(std::istreambuf_iterator(in), {})), "");
  EXPECT_EQ(company.check(), "");
}

// Each blend is worked out by hand: pure, normal, hard and weed seed, cost, that of packaging, the first two
// weeds, pure live seed.
TEST_F(blender, gives_finished_lots_the_tests_and_costs_of_their_components) {
  const struct {
    const char *what, *finished, *quantity;
    std::vector<const char*> components;
    std::vector<std::string> expected;
  } blends[] = {
      {"into an empty lot, with bags",
       "PLOT1.T1",
       "400",
       {"ALF301.A26 | 300", "BRM40.B7 | 100", "BAG50.24 | 8"},
       {"9780", "8572", "610", "6", "21699", "124", "14", "5", "8980", "86796"}},
      {"into one that holds 400 pounds",
       "PLOT1.T1",
       "200",
       {"CLV12.C3 | 200"},
       {"9823", "8448", "740", "6", "20433", "83", "9", "3", "9025", "122596"}},
      {"out of a blend",
       "PLOT1.T2",
       "400",
       {"PLOT1.T1 | 300", "ALF301.A25 | 100"},
       {"9772", "8437", "779", "12", "19325", "62", "7", "2", "9006", "77299"}},
  };
  std::string taken_back;
  int number = 801;
  for (const auto& b : blends) {
    std::string steps =
        "pass add it now | Y\npass has a Quantity on Hand\npass Customer has Prebuy\n"
        "open BLEND\ngo NA\nenter RUSK\ngo IF:1\n";
    for (const char* component : b.components) steps += std::string("enter ") + component + "\n";
    steps += std::string("go IT:1\nenter ") + b.finished + "\nexpect QT:1 = " + b.quantity + "\n" + filed;
    ASSERT_EQ(company.play(steps), "") << b.what;
    EXPECT_EQ(read_lot(b.finished), b.expected) << b.what;
    taken_back = "go PN\nenter B" + std::to_string(number++) + "\n" + undone("V") + taken_back;
  }
  EXPECT_EQ(company.check(), "");
  EXPECT_EQ(company.play("open BLEND\n" + taken_back), "");
  EXPECT_EQ(company.check(), "");
  EXPECT_EQ(read_lot("PLOT1.T1")[0], "");
  EXPECT_EQ(read_lot("ALF301.A25")[4], "16000");
}

// 1000 pounds for 20 acres.
TEST_F(blender, tells_each_lot_how_much_of_the_whole_blend_an_acre_takes) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 600 | CLV12.C3 | 400\n"
                         "go AC\nenter 20\nmessage Multiply\nanswer N\ngo IT:1\n"
                         "enter ALF301.X1 | 700 | ALF301.X2 | 300\n" +
                         filed +
                         "press F9\nopen LOT\nenter ALF301.X1\nexpect RATE = 50 L\n"
                         "go CODE\nenter ALF301.X2\nexpect RATE = 50 L\n"),
            "");
}

// 1000 pounds lie there, of which the books know 100, and then 1900. Or there are 100, as the books have it,
// and then none. Of the alfalfa a pound has 9 seeds of dock, however much was found of it.
TEST_F(blender, is_told_to_count_again_when_a_blend_changes_that_was_counted_on_the_same_day) {
  const struct {
    const char *lot, *counted, *change, *weeds;
  } cases[] = {{"PLOT1.T1", "1000", "go QF:1\nenter 1000\npress F10\n", "9"},
               {"PLOT1.T2", "100", "press F8\nmessage or delete\nanswer V\n", ""}};
  int number = 801;
  for (const auto& c : cases) {
    const std::string lot = c.lot;
    EXPECT_EQ(company.play(
                  "pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 100\ngo IT:1\nenter " + lot +
                  "\n" + filed + "press F9\nopen LOT\nenter " + lot + "\nclick Stock\ngo COUNTED\nenter " +
                  c.counted + "\npress F11\npress F9\nopen BLEND\ngo PN\nenter B" + std::to_string(number++) +
                  "\n" + c.change + "message was counted on\nanswer\nexpect @ = Add:\n"),
              "");
    EXPECT_EQ(read_lot(c.lot)[6], c.weeds) << c.lot;
  }
}

// 500 pounds, less what the others get of them.
TEST_F(blender, takes_a_component_that_has_only_a_share_so_far) {
  EXPECT_EQ(company.play(R"(pass prohibited
open BLEND
go IF:1
enter ALF301.A26 | 500
go IF:2
enter CLV12.C3
go PF:2
enter 25
expect QF:2 = 125
go IF:3
enter BRM40.B7
go PF:3
enter 10
expect QF:3 = 50
go PF:1
enter 65
expect QF:1 = 325
expect QF:2 = 125
expect QT:1 = 500
expect PT:1 = 100.00)"),
            "");
}

// Three components of 500, 300 and 200 pounds.
TEST_F(blender, lets_the_rest_of_a_blend_follow_what_is_typed) {
  EXPECT_EQ(company.play(R"(open BLEND
go IF:1
enter ALF301.A26 | 500
enter CLV12.C3 | 300
enter BRM40.B7
message prohibited
answer
go QF:3
enter 200
expect PF:1 = 50.00
expect PF:3 = 20.00
go PF:1
enter 60
expect QF:1 = 500
expect QF:2 = 250
expect QF:3 = 166.6667
expect QT:1 = 916.6667
expect PT:1 = 110.00
go PF:2
enter 20
expect QF:1 = 500
expect QF:2 = 166.6667
expect PT:1 = 100.00
go LP
type X
go QT:1
enter 25000
expect QF:1 = 15000
go QF:2
enter 50
message Split
answer N
expect QF:1 = 150
expect QF:3 = 50
expect QT:1 = 250
go U1:1
enter U
expect UF:1 = 102.5000
expect QF:1 = 150
expect at FP:1
enter 25LB BAG
expect QF:1 = 300
expect UF:1 = 51.2500)"),
            "");
}

// 2, 2 and 3 parts of 1000 pounds, and then their lots. Of the bags each holds what is packed in its size.
TEST_F(blender, makes_as_much_as_was_told_and_packs_each_part_in_its_own_bags) {
  EXPECT_EQ(company.play(R"(pass add it now | Y
pass prohibited
open INVENTORY
enter BAG25
go NAME
enter Woven, 25 lb
go SPECIE
enter BAGS
click Details
go CLASSES
enter NSD,PAK
go HOLDS
enter 25LB
press F10
press F9
open BLEND
go FL
enter 3
go IF:1
enter ALF301 | 1 | CLV12 | 1 | BRM40 | 1.5
go LP
type X
go QT:1
enter 1000
expect QF:1 = 285.7143
go IF:1
enter ALF301.A26
press Enter
enter CLV12.C3
press Enter
enter BRM40.B7
press Enter
expect QT:1 = 1000
enter BAG50.24
press Enter
enter BAG25
go IT:1
enter PLOT1.S1 | 600
go TP:1
enter 50LB BAG
go IT:2
enter PLOT1.S2 | 400
go TP:2
enter 25LB BAG
click Packaging
expect QF:4 = 12
expect QF:5 = 16)"),
            "");
}

// A lot of alfalfa with 9 seeds of dock in a pound gets brome, which has 27 and another weed.
TEST_F(blender, takes_back_from_a_lot_what_a_changed_or_voided_blend_has_told_of_it) {
  const auto weeds = [&] {
    const std::vector<std::string> read = read_lot("PLOT1.W1");
    return read[6] + " " + read[7];
  };
  const std::string blend =
                        "pass add it now | Y\npass Quantity on Hand\npass prohibited\nopen BLEND\ngo IF:1\n",
                    finished = "\ngo IT:1\nenter PLOT1.W1\npress F10\nexpect IF:1 empty\n",
                    find = "open BLEND\ngo PN\nenter B802\nexpect @ = Select:\n";
  ASSERT_EQ(company.play(blend + "enter ALF301.A26 | 1000" + finished + "go IF:1\nenter BRM40.B7 | 1000" +
                         finished),
            "");
  EXPECT_EQ(weeds(), "18 9");
  ASSERT_EQ(company.play(find + "go QF:1\nenter 3000\npress F10\nexpect IF:1 empty\n"), "");
  EXPECT_EQ(weeds(), "23 14");
  ASSERT_EQ(company.play(find + undone("V")), "");
  EXPECT_EQ(weeds(), "9 ");
  ASSERT_EQ(company.play(find + undone("U")), "");
  EXPECT_EQ(weeds(), "23 14");
  EXPECT_EQ(company.play(find + undone("V")), "");
  EXPECT_TRUE(is_blended("PLOT1.W1"));
  EXPECT_EQ(company.play("open BLEND\ngo PN\nenter B801\nexpect @ = Select:\n" + undone("V")), "");
  EXPECT_FALSE(is_blended("PLOT1.W1"));
  // The other way round, too
  const std::string first = "open BLEND\ngo PN\nenter B801\nexpect @ = Select:\n";
  ASSERT_EQ(company.play(first + undone("U") + find + undone("U")), "");
  EXPECT_EQ(weeds(), "23 14");
  const std::string file_it = "press F10\nexpect IF:1 empty\n";
  ASSERT_EQ(company.play(first + "go FL\nenter 3\n" + file_it + find + undone("V")), "");
  EXPECT_EQ(weeds(), " ") << "an unfinished blend has told nothing";
  ASSERT_EQ(company.play(first + "go FL\npress Backspace x9\n" + file_it + find + undone("U")), "");
  EXPECT_EQ(weeds(), "23 14");
  ASSERT_EQ(company.play(first + undone("D") + find + undone("D")), "");
  EXPECT_EQ(weeds(), " ");
  EXPECT_FALSE(is_blended("PLOT1.W1"));
}

// A thousand pounds of alfalfa get twelve times twenty of brome, with less than half a seed to a pound each:
// 12.48 of dock, and 3.48 of the other weed, in the end. Then the laboratory counts nine of that.
TEST_F(blender, keeps_the_weeds_of_many_small_blends) {
  const auto blend = [](const char* component) {
    return "go IF:1\nenter " + std::string(component) +
           "\ngo IT:1\nenter PLOT1.W1\npress F10\nexpect IF:1 empty\n";
  };
  const std::string begin = "pass add it now | Y\npass Quantity on Hand\npass prohibited\nopen BLEND\n";
  std::string all = begin + blend("ALF301.A26 | 1000");
  for (int n = 0; n < 12; ++n) all += blend("BRM40.B7 | 20");
  const auto weeds = [&] {
    const std::vector<std::string> read = read_lot("PLOT1.W1");
    return read[6] + " " + read[7];
  };
  ASSERT_EQ(company.play(all), "");
  EXPECT_EQ(weeds(), "12 3");
  ASSERT_EQ(company.play("open LOT\nenter PLOT1.W1\nclick Tests\ngo WEEDQTY:2\npress Backspace\nenter "
                         "9\npress F10\npress F9\n" +
                         begin + blend("BRM40.B7 | 20")),
            "");
  EXPECT_EQ(weeds(), "13 9");
}

// Alfalfa, and brome later. Only the first blend's description is corrected.
TEST_F(blender, leaves_what_later_blends_have_told_when_no_seed_is_corrected) {
  const std::string blend =
      "pass add it now | Y\npass Quantity on Hand\npass prohibited\nopen BLEND\ngo IF:1\nenter ";
  const std::string finished = "\ngo IT:1\nenter PLOT1.W1\npress F10\nexpect IF:1 empty\npress F9\n";
  ASSERT_EQ(company.play(blend + "ALF301.A26 | 1000" + finished + blend + "BRM40.B7 | 500" + finished), "");
  const std::vector<std::string> told = read_lot("PLOT1.W1");
  ASSERT_EQ(
      company.play("open BLEND\ngo PN\nenter B801\nexpect @ = Select:\ngo DE\nenter Deer plots\n" + filed),
      "");
  EXPECT_EQ(read_lot("PLOT1.W1"), told);
}

// 600 pounds of alfalfa, then as many of clover and of brome. The first and the second blend change nothing
// of what the last one tells, and what they tell themselves is found again when that is voided.
TEST_F(blender, leaves_the_newest_analysis_when_older_blends_are_voided_unvoided_or_corrected) {
  const auto blend = [](const char* lot) {
    return std::string(
               "pass add it now | Y\npass Quantity on Hand\npass prohibited\nopen BLEND\ngo IF:1\nenter ") +
           lot + " | 600\ngo IT:1\nenter PLOT1.W1\npress F10\nexpect IF:1 empty\npress F9\n";
  };
  const auto find = [](const char* number) {
    return std::string("open BLEND\ngo PN\nenter ") + number + "\nexpect @ = Select:\n";
  };
  const auto told = [&] {
    return with_lot("PLOT1.W1", [](const record_buffer* r) {
      using text = lot::text;
      std::string all;
      for (const int column : {text::purity, text::germination, text::purity_date, text::component,
                               text::weed, text::weed_amount})
        all += std::string(occ_text(r, column, 0)) + "; ";
      return all;
    });
  };
  ASSERT_EQ(company.play(blend("ALF301.A26") + blend("CLV12.C3")), "");
  const std::string by_two = told();
  ASSERT_EQ(company.play(blend("BRM40.B7")), "");
  const std::string by_three = told();
  for (const char* number : {"B801", "B802"}) {
    ASSERT_EQ(company.play(find(number) + undone("V") + find(number) + undone("U")), "");
    EXPECT_EQ(told(), by_three) << number;
  }
  ASSERT_EQ(company.play(find("B801") + undone("V") + find("B803") + undone("V") + find("B801") +
                         undone("U") + find("B803") + undone("U")),
            "");
  EXPECT_EQ(told(), by_three);
  const std::string correct = "press F10\nexpect IF:1 empty\n";
  ASSERT_EQ(company.play("pass Split this line | N\n" + find("B801") + "go QF:1\nenter 900\n" + correct +
                         find("B801") + "go QF:1\nenter 600\n" + correct),
            "");
  EXPECT_EQ(told(), by_three);
  ASSERT_EQ(company.play(find("B803") + undone("V")), "");
  EXPECT_EQ(told(), by_two);
  // Most of the seed has gone since: what the last blend has found there counts as it did.
  ASSERT_EQ(company.play("pass used at its former cost\n" + find("B803") + undone("U") +
                         "press F9\npass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\n"
                         "enter PLOT1.W1 | 1500\ngo IT:1\nenter PLOT1.W2\n" +
                         correct + "press F9\n" + find("B803") + undone("V") + find("B803") + undone("U")),
            "");
  EXPECT_EQ(told(), by_three);
  EXPECT_EQ(company.check(), "");
}

// Its tests say nothing: the lot doesn't become impure by it.
TEST_F(blender, leaves_the_tests_of_a_lot_into_which_untested_seed_is_blended) {
  const std::vector<std::string> before = read_lot("PLOT1.P1");
  ASSERT_EQ(company.play("pass Quantity on Hand\nopen BLEND\ngo IF:1\nenter ALF301.A28 | 1000\ngo IT:1\n"
                         "enter PLOT1.P1\n" +
                         filed),
            "");
  const std::vector<std::string> now = read_lot("PLOT1.P1");
  for (const int test : {0, 1, 2}) EXPECT_EQ(now[test], before[test]);
}

// A cost that was told holds for the right lot, also when the blend has been filed with the wrong one. Told
// by the pound, it is 60 times as much by the bushel.
TEST_F(blender, keeps_a_told_cost_when_a_filed_component_is_corrected) {
  EXPECT_EQ(
      company.play("pass add it now | Y\npass at another cost\nopen BLEND\ngo IF:1\n"
                   "enter ALF301.A27 | 600\ngo UF:1\nenter 2.25\ngo U1:1\nenter B\nexpect UF:1 = 135.0000\n"
                   "go U1:1\nenter L\ngo IT:1\nenter PLOT1.W7\npress F10\n"
                   "expect IF:1 empty\npress F2\ngo IF:1\nenter ALF301.A26\nexpect UF:1 = 2.2500\n"
                   "press F10\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

namespace {
std::string blend(const std::string& components, const char* finished, const std::string& flags = "") {
  return "pass add it now | Y\npass Quantity on Hand\npass prohibited\nopen BLEND\n" + flags +
         "go IF:1\nenter " + components + "\ngo IT:1\nenter " + finished +
         "\npress F10\nexpect IF:1 empty\npress F9\n";
}
// The analysis of these lots, and how their components germinate
std::string told(sample_company& in, std::initializer_list<const char*> lots = {"W1", "V2"}) {
  const int db = in.open();
  std::string all;
  for (const char* number : lots) {
    const record_ptr lot(rcred(db, index_cursor(db, lot::table, lot::index::number).is(number).first()));
    using text = lot::text;
    for (const int column : {text::purity, text::germination, text::hard_seed, text::weed_seed, text::weed,
                             text::weed_amount, text::component_germination})
      all += std::string(occ_text(lot.get(), column, 0)) + "; ";
  }
  in.close();
  return all;
}
}

// 600 pounds of brome went in first, not 900 of alfalfa. What came to them later, and what was made of both,
// is told as if that had been right at once; also when the first blend is voided, and comes back.
TEST_F(blender, gives_later_blends_the_analysis_that_follows_from_a_corrected_one) {
  const std::string later = blend("CLV12.C3 | 600", "PLOT1.W1") +
                            blend("PLOT1.W1 | 400 | ALF301.A25 | 100", "PLOT1.V2"),
                    first = "open BLEND\ngo PN\nenter B801\nexpect @ = Select:\n";
  sample_company right("seed");
  ASSERT_EQ(right.play(blend("BRM40.B7 | 600", "PLOT1.W1") + later), "");
  ASSERT_EQ(company.play("pass Split this line | N\npass used at its former cost\n" +
                         blend("ALF301.A26 | 900", "PLOT1.W1") + later + first +
                         "go IF:1\nenter BRM40.B7 | 600\ngo QT:1\nenter 600\npress F10\nexpect IF:1 empty\n"),
            "");
  EXPECT_EQ(told(company), told(right));
  ASSERT_EQ(company.play("pass used at its former cost\n" + first + undone("V")), "");
  EXPECT_NE(told(company), told(right));
  ASSERT_EQ(company.play("pass used at its former cost\n" + first + undone("U")), "");
  EXPECT_EQ(told(company), told(right));
  EXPECT_EQ(company.check(), "");
}

// It took seed from a lot whose own blend was still planned, or had not been typed yet. Some was only
// cleaned, and has no analysis.
TEST_F(blender, tests_what_a_blend_was_made_of_when_that_is_finished_later) {
  const std::string first_components = "BRM40.B7 | 300 | ALF301.A26 | 300",
                    later = blend("ALF301.A25 | 400 | PLOT1.W1 | 100", "PLOT1.V2") +
                            "open PROCESS\ngo PR\nenter 1\ngo IF:1\nenter PLOT1.W1 | 50\ngo IT:1\n"
                            "enter PLOT1.V3 | 45\npress F10\nexpect DE empty\npress F9\n";
  sample_company right("seed");
  ASSERT_EQ(right.play(blend(first_components, "PLOT1.W1") + later), "");
  ASSERT_EQ(
      company.play(
          "pass used at its former cost\n" + blend(first_components, "PLOT1.W1", "go FL\nenter 3\n") + later +
          "open BLEND\ngo PN\nenter B801\nexpect @ = Select:\ngo FL\npress End Shift+Home Delete Enter\n"
          "press F10\nexpect IF:1 empty\n"),
      "");
  EXPECT_EQ(told(company, {"W1", "V2", "V3"}), told(right, {"W1", "V2", "V3"}));
  EXPECT_EQ(company.check(), "");
  sample_company other_way_round("seed");
  ASSERT_EQ(other_way_round.play(blend(first_components, "PLOT1.W1") +
                                 "open BLEND\ngo PN\nenter B801\nexpect @ = Select:\n" + undone("D") + later +
                                 blend(first_components, "PLOT1.W1")),
            "");
  EXPECT_EQ(told(other_way_round, {"W1", "V2", "V3"}), told(right, {"W1", "V2", "V3"}));
}

// 500 pounds of alfalfa had been sold when brome was blended with the rest: not 50, nor days later.
TEST_F(blender, tests_a_lot_anew_that_had_less_seed_when_it_was_blended) {
  const auto day = [](const std::string& sold, const std::string& date = "") {
    return on_the_tenth + "pass this season\npass Prebuy\n" + blend("ALF301.A26 | 600", "PLOT1.W1") +
           "open NV\nenter RUSK\ngo QO:1\nenter " + sold + " | PLOT1.W1\n" + date +
           "press F10\nexpect NA empty\npress F9\n" + blend("BRM40.B7 | 500", "PLOT1.W1");
  };
  sample_company right("seed");
  ASSERT_EQ(right.play(day("500")), "");
  for (const auto& [sold, correction] :
       {std::pair{day("50"), std::string("go QO:1\nenter 500\n")},
        {day("500", "go DT\nenter " + in_january("15")), "go DT\nenter " + in_january("10")}}) {
    sample_company corrected("seed");
    ASSERT_EQ(
        corrected.play(
            sold + "open NV\ngo NV\nenter 1001\nexpect @ = Select:\n" + correction +
            "press F10\nmessage type a quantity on Sheet B802 again and file it\nanswer\nexpect NA empty\n"
            "press F9\nopen BLEND\ngo PN\nenter B802\nexpect @ = Select:\ngo QF:1\nenter 500\npress F10\n"
            "expect IF:1 empty\n"),
        "");
    EXPECT_EQ(told(corrected, {"W1"}), told(right, {"W1"}));
  }
}

// They went into another blend: that sees to it itself, and has the seed that lay there then.
TEST_F(blender, tests_lots_anew_when_an_earlier_blend_had_other_components_or_another_date) {
  const auto day = [](const std::string& component, const std::string& date) {
    return on_the_tenth + "pass used at its former cost\npass Split this line | N\n" +
           blend("ALF301.A26 | 600", "PLOT1.W1") + blend(component + " | CLV12.C3 | 100", "PLOT1.V2", date) +
           blend("BRM40.B7 | 500", "PLOT1.W1");
  };
  const std::string right = "PLOT1.W1 | 500";
  ASSERT_EQ(company.play(day(right, "")), "");
  const struct {
    std::string component, date, correction;
  } mistakes[] = {{"PLOT1.W1 | 50", "", "go IF:1\nenter " + right + "\n"},
                  {"ALF301.A25 | 500", "", "go IF:1\nenter " + right + "\n"},
                  {right, "go DA\nenter " + in_january("15"), "go DA\nenter " + in_january("10")}};
  for (const auto& [component, date, correction] : mistakes) {
    SCOPED_TRACE(component + date);
    sample_company corrected("seed");
    ASSERT_EQ(corrected.play(day(component, date) + "open BLEND\ngo PN\nenter B802\nexpect @ = Select:\n" +
                             correction + "press F10\nexpect IF:1 empty\n"),
              "");
    EXPECT_EQ(told(corrected), told(company));
  }
}

// Clover came into the lot before some of it was blended with brome, though its date was mistyped.
TEST_F(blender, finds_the_same_seed_in_a_lot_when_its_date_is_put_right) {
  const auto day = [](const std::string& date) {
    return on_the_tenth + "pass used at its former cost\npass Split this line | N\n" +
           blend("ALF301.A27 | 600", "PLOT1.W1") + blend("CLV12.C3 | 400", "PLOT1.W1", date) +
           blend("PLOT1.W1 | 500 | BRM40.B7 | 100", "PLOT1.V2");
  };
  ASSERT_EQ(company.play(day("")), "");
  for (const char* wrong : {"15", "05"}) {
    sample_company corrected("seed");
    ASSERT_EQ(corrected.play(day("go DA\nenter " + in_january(wrong)) +
                             "open BLEND\ngo PN\nenter B802\nexpect @ = Select:\n"
                             "go DA\nenter " +
                             in_january("10") + "press F10\nexpect IF:1 empty\n"),
              "");
    EXPECT_EQ(told(corrected), told(company)) << wrong;
  }
}

// All on one day: alfalfa went into a lot, some was made into another blend, the rest was moved. Then clover
// came, which tells its own analysis. The laboratory's result is typed over that.
TEST_F(blender, leaves_what_others_have_tested_or_made_before_when_a_blend_is_corrected) {
  const auto tested = [&](const char* lot) {
    return with_lot(lot, [](const record_buffer* r) {
      return std::string(occ_text(r, lot::text::germination, 0)) + " " + occ_text(r, lot::text::purity, 0);
    });
  };
  const auto blend = [](const char* component, const char* finished) {
    return std::string("pass add it now | Y\npass Quantity on Hand\npass prohibited\nopen BLEND\ngo IF:1\n") +
           "enter " + component + "\ngo IT:1\nenter " + finished +
           "\npress F10\nexpect IF:1 empty\npress F9\n";
  };
  ASSERT_EQ(company.play(blend("ALF301.A26 | 600", "PLOT1.V1") + blend("PLOT1.V1 | 100", "PLOT1.V2") +
                         "open PROCESS\nenter 8\ngo IF:1\nenter PLOT1.V1 | 500\ngo IT:1\nenter PLOT1.V3\n"
                         "press F10\nexpect IF:1 empty\npress F9\n" +
                         blend("CLV12.C3 | 600", "PLOT1.V1")),
            "");
  EXPECT_EQ(tested("PLOT1.V1"),
            "8200\xFF"
            "8500 9910\xFF"
            "9950");
  const std::string find =
                        "pass Split this line | N\npass used at its former cost\nopen BLEND\ngo PN\nenter ",
                    correct = "press F10\nexpect IF:1 empty\npress F9\n";
  // Of the same seed as the first one, until that is corrected
  ASSERT_EQ(company.play(find + "B803\nexpect @ = Select:\ngo IF:1\nenter ALF301.A26 | 600\n" + correct +
                         find + "B803\nexpect @ = Select:\ngo IF:1\nenter CLV12.C3 | 600\n" + correct),
            "");
  EXPECT_EQ(tested("PLOT1.V1"),
            "8200\xFF"
            "8500 9910\xFF"
            "9950");
  EXPECT_EQ(tested("PLOT1.V2"), "8500 9950") << "made before the clover came";
  ASSERT_EQ(company.play("open LOT\nenter PLOT1.V1\nclick Tests\ngo GERM:1\nenter 70\ngo PURE:1\nenter 97\n"
                         "press F10\npress F9\n" +
                         find + "B801\nexpect @ = Select:\ngo QF:1\nenter 900\n" + correct),
            "");
  const std::string by_laboratory =
      "7000\xFF"
      "8500 9700\xFF"
      "9950";
  EXPECT_EQ(tested("PLOT1.V1"), by_laboratory);
  const std::string last = "open BLEND\ngo PN\nenter B803\nexpect @ = Select:\n";
  ASSERT_EQ(company.play(last + undone("V") + last + undone("U")), "");
  EXPECT_EQ(tested("PLOT1.V1"), by_laboratory);
}

// The first of two lots was a mistake.
TEST_F(blender, tests_the_finished_lot_that_is_left) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 1000\ngo IT:1\n"
                         "enter PLOT1.F1\ngo IT:2\nenter PLOT1.F2\ngo IT:1\npress Ctrl+Delete\n" +
                         filed),
            "");
  EXPECT_EQ(read_lot("PLOT1.F2")[0], "9950");
}

// Clover alone makes no alfalfa, nor does it come in its bags.
TEST_F(blender, makes_what_is_left_when_the_first_component_is_deleted) {
  EXPECT_EQ(
      company.play("open BLEND\ngo IF:1\nenter ALF301.A26\ngo U1:1\nenter U\ngo QF:1\nenter 2\ngo IF:2\n"
                   "enter CLV12.C3\ngo QF:2\nenter 10\nexpect IT:1 = ALF301\nexpect QT:1 = 2.2\ngo IF:1\n"
                   "press Ctrl+Delete\nexpect IT:1 = CLV12\nexpect U2:1 = L\nexpect QT:1 = 10\n"),
      "");
  // What two lots got in bags stays in bags.
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A26\ngo U1:1\nenter U\ngo QF:1\n"
                   "enter 2\ngo IF:2\nenter CLV12.C3 | 10\ngo IT:1\nenter PLOT1.F1 | 3\ngo IT:2\n"
                   "enter PLOT1.F2 | 1.4\ngo IF:1\npress Ctrl+Delete\nexpect QT:2 = 1.4\nexpect U2:1 = U\n"
                   "expect U2:2 = U\n"),
      "");
}

// 600 and 400 pounds of 1000, which were 1100.
TEST_F(blender, leaves_what_each_of_two_lots_got_when_a_component_is_corrected) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 1000\ngo IT:1\n"
                         "enter PLOT1.F1 | 600\ngo IT:2\nenter PLOT1.F2 | 400\n" +
                         filed +
                         "go PN\nenter B801\nexpect @ = Select:\ngo QF:1\nenter 1100\nexpect QT:1 = 600\n"
                         "expect QT:2 = 400\nexpect PT:1 = 54.55\nexpect UT:2 = 2.2550\n"
                         // A lot of which somebody has told how much it got isn't all that there is.
                         "press F6\ngo IF:1\nenter ALF301.A26 | 1000\n"
                         "enter ALF301.A25 | 50\ngo QT:1\nenter 990\ngo U1:2\nenter K\nexpect QT:1 = 990\n"),
            "");
}

// 400 pounds would come out of 300.
TEST_F(blender, drops_no_component_for_want_of_its_name) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 300\ngo QF:2\n"
                         "enter 100\ngo IT:1\nenter PLOT1.F1\npress F10\nmessage Variety must be specified\n"
                         "answer\nexpect at IF:2\n"),
            "");
}

// The newest test is the laboratory's, which corrects it, and adds another one, while the blend is voided.
TEST_F(blender, puts_its_tests_back_where_they_belong_whatever_was_tested_meanwhile) {
  const std::string lot = "open LOT\nenter PLOT1.F1\nclick Tests\n", done = "press F10\npress F9\n",
                    find = "open BLEND\ngo PN\nenter B801\nexpect @ = Select:\n",
                    add = "go GERM:1\npress Ctrl+B\ngo PURE:1\npress Ctrl+B\n";
  EXPECT_EQ(company.play(one_blend + "press F9\n" + lot + add + "go GERM:1\nenter 70\ngo PURE:1\nenter 97\n" +
                         done + find + undone("V") + "press F9\n" + lot + "go GERM:1\nenter 71\ngo PURE:1\n" +
                         "enter 96\n" + done + find + undone("U") + "press F9\n" + lot +
                         "expect GERM:1 = 71.00\nexpect GERM:2 = 85.00\nexpect PURE:1 = 96.00\n"
                         "expect PURE:2 = 99.50\npress F9\n" +
                         find + undone("V") + "press F9\n" + lot + add +
                         "go GERM:1\nenter 72\ngo PURE:1\nenter 98\n" + done + find + undone("U") +
                         "press F9\n" + lot +
                         "expect GERM:1 = 72.00\nexpect GERM:3 = 85.00\n"
                         "expect PURE:1 = 98.00\nexpect PURE:3 = 99.50\n"),
            "");
}

// What the lot was told by the blend isn't what went into it.
TEST_F(blender, shows_the_first_tests_of_a_component_that_it_has_filled) {
  const std::string tests = "click Analysis\nexpect WF:1 = 0.02\nexpect NF:1 = 0.40\n";
  EXPECT_EQ(company.play("pass has a Quantity on Hand\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 1000\n"
                         "enter ALF301.A25 | 1000\ngo IT:1\nenter ALF301.A26\n" +
                         tests + filed + "go PN\nenter B801\nexpect @ = Select:\n" + tests),
            "");
}

TEST_F(blender, leaves_a_component_where_it_lies_when_it_is_typed_again) {
  EXPECT_EQ(company.play("open BLEND\ngo IF:1\nenter CLV12.C3 | 40\nexpect FLO:1 = WH1\ngo IF:1\n"
                         "enter CLV12.C3\nexpect FLO:1 = WH1\n"),
            "");
}

// Lot A26 lies in WH1, WH2 and WH3, A27 only in WH2.
TEST_F(blender, takes_the_right_lot_from_where_it_lies) {
  EXPECT_EQ(company.play("open BLEND\ngo IF:1\nenter ALF301.A26 | 40\ngo FLO:1\nenter WH3\ngo IF:1\n"
                         "enter ALF301.A27\nexpect FLO:1 = WH2\ngo IF:1\nenter CLV12.C3\ngo FLO:1\n"
                         "enter WH2\ngo IF:1\nenter ALF301.A26\nexpect FLO:1 = WH2\n"),
            "");
}

// Twenty bags of 25 pounds out of the lot that comes in 50 pounds, treated for 25.00, into another new lot.
TEST_F(blender, keeps_what_was_told_while_a_wrong_lot_or_item_stood_there) {
  const std::string held = "expect FP:1 = 25LB BAG\nexpect QF:1 = 20\n";
  EXPECT_EQ(company.play("pass add it now | Y\npass at another cost\nopen BLEND\ngo IF:1\n"
                         "enter ALF301.A25 | 20\ngo U1:1\nenter U | 25LB BAG\ngo QF:1\nenter 20\ngo IF:1\n"
                         "enter ALF301.A26\n" +
                         held +
                         "go IF:2\nenter FRT | 1\ngo UF:2\nenter 25\ngo IF:2\nenter TREAT\n"
                         "expect UF:2 = 25.0000\ngo IT:1\nenter PLOT1.X2\ngo TLO:1\nenter WH7\ngo IT:1\n"
                         "enter PLOT1.X1\nexpect TLO:1 = WH7\n" +
                         filed +
                         "go PN\nenter B801\nexpect @ = Select:\nclick Analysis\ngo RF:1\nenter 91\n"
                         "click Blend\ngo IF:1\nenter ALF301.A25\nexpect RF:1 = 91.00\nexpect NF:1 = 8.30\n" +
                         held),
            "");
}

// Only the first one was brought to another place, when both stood there.
TEST_F(blender, leaves_a_further_finished_lot_where_it_lies_when_its_quantity_is_put_right) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter CLV12.C3 | 400\ngo IT:1\n"
                         "enter PLOT1.X1 | 200\ngo IT:2\nenter PLOT1.X2 | 180\nexpect TLO:2 empty\n"
                         "go TLO:1\nenter WH2\ngo QT:2\nenter 150\nexpect TLO:2 empty\ngo IT:2\n"
                         "enter PLOT1.X3\nexpect TLO:2 empty\ngo IT:3\nenter PLOT1.X4\nexpect TLO:3 = WH2\n"),
            "");
}

// A bag was meant, not seed: it has nothing pure in it. What isn't told by pure live seed like the line above
// it stays so when its variety is put right.
TEST_F(blender, counts_no_bag_as_pure_live_seed) {
  EXPECT_EQ(
      company.play("open BLEND\ngo IF:1\nenter CLV12.C3 | 40\ngo FS:1\ntype X\ngo IF:2\nenter ALF301.A25\n"
                   "expect FS:2 = X\ngo IF:2\nenter BAG50.24\nexpect FS:2 empty\ngo IF:2\n"
                   "enter ALF301.A25\nexpect FS:2 = X\ngo FS:2\npress Backspace\ngo IF:2\n"
                   "enter INDIAN.G1\nexpect FS:2 empty\n"),
      "");
}

// 70 pounds of pure live seed are 115.63, and 200 are 294.12 when only 80 % of 85 are pure: all of it comes
// out.
TEST_F(blender, weighs_pure_live_seed_anew_by_another_test) {
  const std::string components =
                        "go IF:1\nenter ALF301.A27\ngo FS:1\ntype X\ngo QF:1\nenter 70\ngo IF:2\n"
                        "enter INDIAN.G1 | 200\nexpect QT:1 = 383.0134\n",
                    tested = "click Analysis\ngo RF:2\nenter 80\nclick Blend\n";
  EXPECT_EQ(company.play("open BLEND\n" + components + tested +
                         "expect QT:1 = 409.7513\nexpect PF:2 = 71.78\nexpect UF:2 = 9.9265\npress F6\n" +
                         components + "go LP\ntype X\ngo QT:1\nenter 500\n" + tested +
                         "expect QF:2 = 237.354\nexpect PF:2 = 69.81\n"),
            "");
}

// Of ALF301.A27 that is 2.0514 for a pound of bulk, or 2.2501 back.
TEST_F(blender, shows_a_cost_for_pure_live_seed_as_it_was_told) {
  EXPECT_EQ(company.play("pass add it now | Y\npass taken at another cost\nopen BLEND\ngo IF:1\n"
                         "enter ALF301.A27\ngo FS:1\ngo QF:1\nenter 500\ngo UF:1\nenter 2.25\ngo IT:1\n"
                         "enter PLOT1.Z1\n" +
                         filed + "go PN\nenter B801\nexpect UF:1 = 2.2500\n"),
            "");
}

// 600 pounds at 2.25 went in, before they were counted as pure live seed and their lot was corrected.
TEST_F(blender, takes_as_much_of_the_right_lot_however_it_is_counted) {
  EXPECT_EQ(company.play("pass Split this line | N\nopen BLEND\ngo IF:1\nenter ALF301.A27 | 600\ngo UF:1\n"
                         "enter 2.25\ngo FS:1\ntype X\nexpect QF:1 = 363.216\nexpect UF:1 = 3.7168\ngo IF:1\n"
                         "enter ALF301.A26\nexpect QF:1 = 555.21\nexpect UF:1 = 2.4315\n"
                         "go FS:1\npress Backspace\nexpect QF:1 = 600\nexpect UF:1 = 2.2500\n"
                         // Told as pure live seed it is as much of that.
                         "go FS:1\ntype X\ngo QF:1\nenter 100\ngo IF:1\nenter ALF301.A27\n"
                         "expect QF:1 = 100\n"),
            "");
}

// 60 pounds of clover, and 40 of pure live alfalfa: of whichever lot.
TEST_F(blender, keeps_the_quantities_of_a_template_when_a_lot_is_put_right) {
  EXPECT_EQ(
      company.play("open BLEND\ngo FL\nenter 5\ngo IF:1\nenter CLV12.C3 | 60\ngo FS:1\ntype X\ngo IF:2\n"
                   "enter ALF301.A27 | 40\ngo IF:2\nenter ALF301.A26\nexpect QF:1 = 54.7032\n"
                   "expect QF:2 = 40\nexpect PF:1 = 58.12\n"),
      "");
}

// Whoever names the lot for it changes nothing about that.
TEST_F(blender, takes_as_much_pure_live_seed_as_a_bill_of_materials_tells) {
  EXPECT_EQ(company.play(
                "pass Split this line | N\npass Blend Name\nopen BLEND\ngo FL\nenter B\ngo IF:1\nenter "
                "ALF301\ngo FS:1\n"
                "type X\ngo QF:1\nenter 600\ngo IT:1\nenter PLOT1\n" +
                filed + "go BM\nenter B801\nexpect FS:1 = X\ngo IF:1\nenter ALF301.A27\nexpect QF:1 = 600\n"),
            "");
}

// 95 % and 5 % of 200 bags, whichever is told first. How many come of them in the end changes nothing of what
// went in.
TEST_F(blender, shares_out_the_quantity_that_is_told_first) {
  EXPECT_EQ(
      company.play(
          "pass add it now | Y\nopen BLEND\ngo IF:1\nenter CRN4210.4210-F\ngo PF:1\nenter 95\ngo IF:2\n"
          "enter CRN4210.4210-R\ngo PF:2\nenter 5\ngo IT:1\nenter CRN4210.M1 | 200\nexpect QF:1 = 190\n"
          "expect QF:2 = 10\nexpect RT:1 = 99.80\ngo QT:1\nenter 198\nexpect QF:1 = 190\nexpect PT:1 = "
          "99.00\n"
          "press F6\npass Abandon | Y\ngo IF:1\nenter CRN4210.4210-F\ngo IT:1\nenter CRN4210.M1 | 200\n"
          "go PF:1\nenter 95\ngo IF:2\nenter CRN4210.4210-R\ngo PF:2\nenter 5\nexpect QF:1 = 190\n"
          "expect QF:2 = 10\nexpect QT:1 = 200\nexpect PT:1 = 100.00\nexpect RT:1 = 99.80\n"
          "go PF:1\nenter 90\ngo PF:2\nenter 10\nexpect QF:1 = 180\nexpect QF:2 = 20\nexpect QT:1 = 200\n"),
      "");
}

// Bags of 80,000 seeds, of which a pound has 1580, 1490 or, in the new lot, 1600.
TEST_F(blender, makes_as_many_bags_or_bushels_as_go_in) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter CRN4210.4210-F | 10\n"
                         "enter CRN4210.4210-R | 5\nexpect PF:1 = 66.67\ngo IT:1\nenter CRN4210.M1\n"
                         "expect QT:1 = 15\nexpect PT:1 = 100.00\nexpect UT:1 = 115.0000\n"
                         // What comes out in pounds weighs what went in.
                         "go U2:1\nenter L\nexpect QT:1 = 774.7855\ngo U2:1\nenter U\nexpect QT:1 = 15\n"
                         "go TP:1\nenter 50LB BAG\nexpect QT:1 = 15.4957\ngo TP:1\nenter 40M BAG\n"
                         "expect QT:1 = 30\nexpect UT:1 = 57.5000\ngo TP:1\nenter 80M BAG\n"
                         "expect QT:1 = 15\n" +
                         filed +
                         "press F9\nopen LOT\nenter CRN4210.M1\nexpect ONHAND = 15.0000\n"
                         // A bushel of rye has 56 pounds, one of wheat 60.
                         "press F9\nopen BLEND\ngo IF:1\nenter WHT88.W2 | 10 | RYE7.R9 | 5\ngo IT:1\n"
                         "enter WHT88.M1\nexpect PF:1 = 66.67\nexpect QT:1 = 15\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// The laboratory has found 88 % alive. It was lot A26, not clover.
TEST_F(blender, keeps_what_was_tested_of_a_blend_when_a_wrong_component_is_put_right) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter CLV12.C3 | 600\ngo IT:1\n"
                         "enter PLOT1.F1\nclick Analysis\ngo GT:1\nenter 88\nclick Blend\ngo IF:1\n"
                         "enter ALF301.A26\nexpect RT:1 = 99.50\nexpect GT:1 = 88.00\n"),
            "");
}

// Rye comes by the bushel, alfalfa doesn't.
TEST_F(blender, makes_what_the_right_first_component_is) {
  EXPECT_EQ(
      company.play("pass prohibited\nopen BLEND\ngo IF:1\nenter RYE7.R9 | 470\nexpect IT:1 = RYE7\n"
                   "go IF:1\nenter ALF301.A25\nexpect IT:1 = ALF301\nexpect QT:1 = 470\nexpect U2:1 = L\n"
                   "expect UT:1 = 1.6000\npress F6\ngo IF:1\nenter RYE7.R9 | 470\ngo IT:1\n"
                   "enter PLOT1\ngo IF:1\nenter ALF301.A25\nexpect IT:1 = PLOT1\nexpect U2:1 = L\n"
                   "press F6\ngo IF:1\nenter RYE7.R9 | 470\ngo IT:1\nenter PLOT1 | 300 | PLOT1 | 170\n"
                   "expect U2:2 = B\ngo IF:1\nenter ALF301.A25\nexpect PT:1 = 63.83\nexpect U2:2 = L\n"),
      "");
}

TEST_F(blender, offers_templates_bills_and_what_there_is_of_a_component) {
  const std::string finished = "enter ALF301 | 60 | CLV12 | 40\ngo IT:1\nenter PLOT1\n" + filed;
  EXPECT_EQ(company.play("pass Blend Name\nopen BLEND\ngo FL\nenter 5\ngo BN\nenter DEER\ngo IF:1\n" +
                         finished + "go FL\nenter B\ngo NA\nenter RUSK\ngo IF:1\n" + finished +
                         "go BN\ntype *\npress Enter\nexpect BN = DEER\nexpect IF:2 = CLV12\npress F6\n"
                         "go BM\ntype *\npress Enter\nexpect BM = B802\nexpect NA = RUSK\nexpect QF:2 = 40\n"
                         "go BM\nenter B801\nmessage isn't a Bill of Materials\nanswer\ngo BM\nenter B8\n"
                         "expect BM = B802\ngo IF:1\npress F5\nmessage Available: 61,250 Lb\n"),
            "");
}

// Lines that somebody has typed, or given a lot, stay.
TEST_F(blender, brings_the_lines_of_another_bill_in_place_of_the_wrong_ones) {
  EXPECT_EQ(company.play(
                "pass Blend Name\npass prohibited\npass Multiply | Y\nopen BLEND\ngo FL\nenter B\ngo IF:1\n"
                "enter ALF301 | 600 | CLV12 | 400\ngo IT:1\nenter PLOT1\n" +
                filed + "go FL\nenter B\ngo IF:1\nenter BRM40 | 300\ngo IT:1\nenter PLOT1\n" + filed +
                "go BM\nenter B801\nexpect IF:2 = CLV12\ngo AC\nenter 2\nexpect QF:1 = 1200\n"
                "go BM\nenter B9\nmessage record not found\nanswer\n"
                "go BM\nenter B802\nexpect IF:1 = BRM40\nexpect IF:2 empty\nexpect QT:1 = 300\n"
                "go AC\nenter 3\nexpect QF:1 = 900\ngo IF:1\nenter BRM40.B7\ngo BM\nenter B801\n"
                "message lines stay as they are. B801\nanswer\nexpect BM = B801\nexpect IF:1 = BRM40.B7\n"),
            "");
}

TEST_F(blender, begins_anew_with_another_template_in_place_of_the_wrong_one) {
  const auto is_template = [](const std::string& name, const std::string& lines) {
    return "go FL\nenter 5\ngo BN\nenter " + name + "\ngo DE\nenter For " + name + "\ngo IF:1\nenter " +
           lines + "\ngo IT:1\nenter PLOT1\n" + filed;
  };
  EXPECT_EQ(
      company.play("pass Blend Name\npass prohibited\nopen BLEND\n" +
                   is_template("DEER", "ALF301 | 60 | CLV12 | 40") + is_template("QUAIL", "BRM40 | 30") +
                   "go BN\nenter DEER\nexpect IF:2 = CLV12\ngo QF:1\nenter 70\ngo BN\nenter deer,\n"
                   "expect QF:1 = 70\ngo BN\nenter QUAIL\nexpect IF:1 = BRM40\n"
                   "expect IF:2 empty\nexpect DE = For QUAIL, from blend template B802\n"
                   "go IF:1\nenter BRM40.B7\ngo BN\nenter DEER\nmessage lines stay as they are. DEER\n"
                   "answer\nexpect IF:1 = BRM40.B7\n"
                   // Also for a lot that was named first
                   "press F6\ngo IT:1\nenter PLOT1.T9\nmessage add it now\nanswer Y\ngo BN\n"
                   "enter QUAIL\nexpect IF:1 = BRM40\nexpect QF:1 = 30\nexpect IT:1 = PLOT1.T9\n"
                   "expect QT:1 = 1.2\ngo BN\nenter DEER\nexpect IF:2 = CLV12\nexpect IT:1 = PLOT1.T9\n"
                   "expect QT:1 = 4\nexpect U2:1 = A\n"),
      "");
}

TEST_F(blender, tells_that_a_filed_blend_keeps_its_lines_whatever_it_is_called) {
  const auto is_template = [](const std::string& name, const std::string& lines) {
    return "go FL\nenter 5\ngo BN\nenter " + name + "\ngo IF:1\nenter " + lines + "\ngo IT:1\nenter PLOT1\n" +
           filed;
  };
  const std::string told =
      "message lines stay as they are. QUAIL\nanswer\nexpect BN = QUAIL\n"
      "expect IF:1 = ALF301.A26\n";
  EXPECT_EQ(
      company.play("pass Blend Name\npass prohibited\npass add it now | Y\nopen BLEND\n" +
                   is_template("DEER", "ALF301 | 60") + is_template("QUAIL", "BRM40 | 30") +
                   "go BN\nenter DEER\ngo IF:1\nenter ALF301.A26\ngo IT:1\nenter PLOT1.Z1\npress F11\n"
                   "expect @ = Select:\ngo BN\nenter DEER, SMITH\nexpect BN = DEER, SMITH\ngo BN\n"
                   "enter QUAIL\n" +
                   told + "go BN\nenter SMITH\nexpect BN = SMITH\ngo BN\ntype *\npress Down Enter\n" + told),
      "");
}

// The first bill was the wrong one, and so was the customer whom it brought.
TEST_F(blender, lists_the_bills_of_others_and_keeps_the_right_one_when_another_is_refused) {
  const auto bill_for = [](const std::string& whom, const std::string& seed) {
    return "go FL\nenter B\ngo NA\nenter " + whom + "\ngo IF:1\nenter " + seed +
           " | 600\ngo IT:1\nenter PLOT1\n" + filed;
  };
  EXPECT_EQ(company.play("pass Blend Name\npass prohibited\npass Current balance\npass add it now | Y\n"
                         "open BLEND\n" +
                         bill_for("RUSK", "ALF301") + bill_for("LINDEN", "BRM40") +
                         "go BM\nenter B801\nexpect NA = RUSK\ngo BM\ntype *\npress Down Enter\n"
                         "expect BM = B802\nexpect NA = LINDEN\ngo NA\nenter SANDHILL\ngo BM\nenter B801\n"
                         "message Use anyway\nanswer N\nexpect BM = B802\ngo IF:1\nenter BRM40.B7\ngo IT:1\n"
                         "enter PLOT1.H1\n" +
                         filed + "go PN\nenter B802\nexpect @ = Select:\nexpect QF:1 empty\n"),
            "");
}

TEST_F(blender, files_no_blend_without_the_bill_order_or_customer_that_was_mistyped) {
  const std::string twice = "message not found\nanswer\nmessage not found\nanswer\n",
                    cleared = "press Ctrl+A Delete Enter\n";
  EXPECT_EQ(company.play("open BLEND\ngo IF:1\nenter ALF301.A26 | 60\ngo IT:1\nenter ALF301.A25\n"
                         "message already has\nanswer\ngo BM\ntype B999\npress F10\n" +
                         twice + "expect BM = B999\ngo BM\n" + cleared + "go KO\ntype 99999\npress F10\n" +
                         twice + "expect KO = 99999\ngo KO\n" + cleared + "go NA\ntype ZQXW\npress F10\n" +
                         "message add it now\nanswer N\nmessage Name error\nanswer\nexpect NA = ZQXW\n" +
                         "go NA\n" + cleared + filed),
            "");
}

// The stored blend was made by no bill, after all.
TEST_F(blender, forgets_whom_and_what_a_bill_has_brought_when_that_is_taken_off) {
  EXPECT_EQ(company.play("pass Blend Name\npass prohibited\npass add it now | Y\nopen BLEND\ngo FL\nenter B\n"
                         "go NA\nenter RUSK\ngo DE\nenter Spring\ngo IF:1\nenter ALF301 | 600\ngo IT:1\n"
                         "enter PLOT1\n" +
                         filed +
                         "go BM\nenter B801\nexpect NA = RUSK\nexpect DE = Spring\ngo IF:1\n"
                         "enter ALF301.A26\ngo IT:1\nenter PLOT1.Q7\npress F11\nexpect @ = Select:\ngo BM\n"
                         "press Ctrl+A Delete Enter\nexpect NA empty\nexpect CO empty\nexpect DE empty\n"),
            "");
}

TEST_F(blender, follows_another_package_and_no_other_place) {
  EXPECT_EQ(company.play("pass prohibited\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 60\ngo U1:1\nenter U\n"
                         "expect UF:1 = 102.5000\ngo FLO:1\nenter WH2\ngo FLO:1\nenter WH3\n"
                         "expect QF:1 = 60\nexpect UF:1 = 102.5000\n"
                         // Half as large a bag, also when the wrong one was emptied before
                         "go FP:1\npress Ctrl+A Delete Enter\ngo FP:1\nenter 25LB\nexpect QF:1 = 120\n"
                         "expect UF:1 = 51.2500\nexpect PT:1 = 100.00\n"),
            "");
}

// The laboratory has found less than follows from the components: of 500 pounds 431.2 are pure and alive.
TEST_F(blender, keeps_tests_that_were_typed_while_no_other_seed_goes_in) {
  EXPECT_EQ(company.play(R"(pass add it now | Y
pass prohibited
open BLEND
go IF:1
enter ALF301.A26 | 300 | CLV12.C3 | 200
go IT:1
enter PLOT1
click Analysis
expect GT:1 = 92.60
go RT:1
enter 98
go GT:1
enter 88
click Blend
go UF:1
enter 2.10
go IF:3
enter BAG50.24 | 10
click Packaging
go TP:1
enter 50LB
go IT:1
enter PLOT1.Z1
go FL
enter 3
go FL
press Backspace Enter
expect RT:1 = 98.00
expect GT:1 = 88.00
go TS:1
type X
expect QT:1 = 431.2
click Analysis
go GT:1
enter 80
expect QT:1 = 392
expect PT:1 = 100.00
)"),
            "");
}

TEST_F(blender, takes_all_comments_of_a_template_and_books_its_goods_where_they_are_now) {
  EXPECT_EQ(company.play("pass Blend Name\nopen BLEND\ngo FL\nenter 5\ngo BN\nenter DEER\nclick Work\ngo CO\n"
                         "type Clover last\npress Down\ntype No dust\nclick Blend\ngo IF:1\n"
                         "enter ALF301 | 60 | CLV12 | 40\ngo IT:1\nenter PLOT1\n" +
                         filed +
                         "press F9\nopen INVENTORY\nenter ALF301\nclick Details\ngo STOCKACCT\nenter 1220\n"
                         "press F10\nexpect @ = Filed. Add:\npress F9\nopen BLEND\nenter DEER\n"
                         "expect G2:1 = 1220\nexpect G2:2 = 1210\nexpect CO:1 = Clover last\n"
                         "expect CO:2 = No dust\n"),
            "");
}

// Half and half, and a blend has taken alfalfa alone off the bill.
TEST_F(blender, begins_with_the_shares_of_what_is_left_on_a_bill) {
  EXPECT_EQ(
      company.play("pass Blend Name\npass add it now | Y\nopen BLEND\ngo FL\nenter B\ngo IF:1\n"
                   "enter ALF301 | 500 | CLV12 | 500\ngo IT:1\nenter PLOT1\n" +
                   filed + "go IF:1\nenter ALF301.A26 | 250\ngo BM\nenter B801\ngo IT:1\nenter PLOT1.H1\n" +
                   filed +
                   "go BM\nenter B801\nexpect QF:1 = 250\nexpect QF:2 = 500\nexpect PF:1 = 33.33\n"
                   "expect PF:2 = 66.67\nexpect PT:1 = 100.00\ngo IF:1\nenter ALF301.A26\ngo IF:2\n"
                   "enter CLV12.C3\ngo IT:1\nenter PLOT1.H2\n" +
                   filed),
      "");
  EXPECT_EQ(company.check(), "") << "nothing is left on the bill";
  // It is told in ounces from now on.
  EXPECT_EQ(company.play(
                "pass add it now | Y\nopen BLEND\ngo PN\nenter B801\nexpect @ = Select:\ngo U1:1\nenter O\n" +
                filed + "go PN\nenter B803\nexpect @ = Select:\n" + undone("V") +
                "go PN\nenter B801\nexpect QF:1 = 4000\nexpect QF:2 = 500\nexpect QT:1 = 12000\n"
                // More than that
                "press F6\ngo IF:1\nenter ALF301.A26 | 1000\ngo BM\nenter B801\ngo IT:1\n"
                "enter PLOT1.H3\n" +
                filed +
                // Behind a number that none has
                "go PN\nenter B8015\npress F3\nmessage Abandon\nanswer Y\nexpect PN = B802\npress F9\n"
                "open INVENTORY\nenter PLOT1\nexpect TO = 125.0000\nexpect RE empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Two lines of clover, 54.7032 and 40 pounds of pure live seed; two of alfalfa, of which 800 pounds are done.
TEST_F(blender, adds_up_what_a_template_or_bill_names_twice) {
  EXPECT_EQ(
      company.play(
          "pass Blend Name\npass add it now | Y\nopen BLEND\ngo FL\nenter 5\ngo BN\nenter DEER\ngo IF:1\n"
          "enter CLV12.C3 | 60\ngo FS:1\ntype X\ngo IF:2\nenter CLV12.C3 | 40\ngo IT:1\nenter PLOT1\n" +
          filed + "go BN\nenter DEER\nexpect QF:1 = 94.7032\nexpect IF:2 empty\npress F6\n" +
          "go FL\nenter B\ngo IF:1\nenter ALF301 | 500 | CLV12 | 100 | ALF301 | 500\ngo IT:1\n"
          "enter PLOT1\n" +
          filed + "go IF:1\nenter ALF301.A26 | 800\ngo BM\nenter B802\ngo IT:1\nenter PLOT1.H1\n" + filed +
          "go BM\nenter B802\nexpect QF:1 = 200\nexpect QF:2 = 100\n"),
      "");
}

// 1000 pounds in thirds, by two halves: of 166.6666 pounds 166.6667 are taken.
TEST_F(blender, leaves_nothing_on_a_bill_that_is_done) {
  const std::string
      half =
          "go BM\nenter B801\ngo LP\ntype X\ngo QT:1\nenter 500\ngo IF:1\nenter ALF301.A26\n"
          "press Enter\nenter CLV12.C3\npress Enter\nenter BRM40.B7\ngo IT:1\nenter PLOT1.H1\n" +
          filed,
      bill = "go PN\nenter B801\nexpect @ = Select:\n",
      all = "expect QF:1 empty\nexpect QF:2 empty\nexpect QF:3 empty\nexpect QT:1 empty\n";
  EXPECT_EQ(company.play("pass add it now | Y\npass Quantity on Hand\npass prohibited\n"
                         "pass can't have a Blend Name\nopen BLEND\ngo FL\nenter B\ngo IF:1\n"
                         "enter ALF301 | 1 | CLV12 | 1 | BRM40 | 1\ngo LP\ntype X\ngo IT:1\nenter PLOT1\n"
                         "go QT:1\nenter 1000\n" +
                         filed + half + half + bill + all + "go PN\nenter B803\nexpect @ = Select:\n" +
                         undone("V") + bill + "expect QT:1 = 500\n"),
            "");
}

// What it has moved is no longer what is still to do.
TEST_F(blender, leaves_a_bill_alone_that_was_blended_itself) {
  EXPECT_EQ(company.play(
                "pass Blend Name\npass add it now | Y\npass Split | N\nopen BLEND\ngo FL\nenter B\ngo IF:1\n"
                "enter CLV12.C3 | 1000\ngo IT:1\nenter PLOT1.Q1\n" +
                filed + "go IF:1\nenter CLV12.C3 | 300\ngo BM\nenter B801\ngo IT:1\nenter PLOT1.Q2\n" +
                filed + "go PN\nenter B801\nexpect QF:1 = 700\ngo FL\npress Backspace\npress Enter\n" +
                filed + "go PN\nenter B802\ngo QF:1\nenter 200\n" + filed +
                "go PN\nenter B801\nexpect QF:1 = 700\npress F10\nexpect @ = Add:\n"),
            "");
}

TEST_F(blender, follows_when_a_line_is_deleted_or_copied_and_keeps_thirds_whole) {
  EXPECT_EQ(company.play(R"(pass prohibited
open BLEND
go IF:1
enter ALF301.A26 | 100
go IF:2
enter CLV12.C3 | 100
go IF:3
enter BRM40.B7 | 100
go LP
type X
go QF:2
enter 1000
expect QF:1 = 1000
go IT:1
enter PLOT1 | 3000
expect QF:1 = 1000
go IF:2
press Ctrl+Delete
expect IF:2 = BRM40.B7
expect PF:1 = 50.00
expect QT:1 = 2000
expect UT:1 = 2.2650
go QF:2
press Ctrl+R
expect QF:3 = 1000
expect QT:1 = 3000
expect PF:1 = 33.33
go IT:1
press Ctrl+R
expect QF:1 = 2000
go IT:1
press Ctrl+Delete
expect QF:1 = 1000
go IF:3
enter BAG50.24
expect PF:3 empty
expect PF:1 = 50.00)"),
            "");
}

TEST_F(blender, keeps_shares_that_are_told_before_any_quantity) {
  EXPECT_EQ(
      company.play("open BLEND\ngo FL\nenter 5\ngo BN\nenter DEER\ngo IF:1\nenter ALF301\ngo IF:2\n"
                   "enter CLV12\ngo PF:1\nenter 60\ngo PF:2\nenter 40\ngo IT:1\nenter PLOT1\n" +
                   filed +
                   "go BN\nenter DEER\ngo IF:1\nenter ALF301.A26\nexpect PF:1 = 60.00\ngo QF:1\nenter 600\n"
                   "expect QF:2 = 400\nexpect QT:1 = 1000\ngo QF:2\nenter 600\nexpect PF:1 = 50.00\n"),
      "");
}

TEST_F(blender, follows_when_acres_or_the_customer_are_corrected) {
  EXPECT_EQ(
      company.play("open BLEND\ngo IF:1\nenter ALF301.A26 | 2.5\nenter CLV12.C3 | 1\ngo AC\nenter 4\n"
                   "message Multiply\nanswer Y\nexpect QF:1 = 10\nexpect QT:1 = 14\ngo AC\nenter 40\n"
                   "message Multiply\nanswer Y\nexpect QF:1 = 100\nexpect QF:2 = 40\nexpect QT:1 = 140\n"
                   "go NA\nenter SANDHILL\nexpect ST = KS\ngo NA\nenter RUSK\nexpect ST = NE\n"
                   "go FL\nenter 3\ngo IT:1\nenter PLOT1\npress F11\nexpect @ = Select:\ngo AC\nenter 20\n"
                   "message Multiply\nanswer Y\nexpect QF:1 = 50\nexpect QF:2 = 20\n"
                   // It was for 40 acres, after all
                   "go AC\nenter 40\nmessage Multiply\nanswer N\ngo AC\nenter 20\nmessage Multiply\n"
                   "answer Y\nexpect QF:1 = 25\n"),
      "");
}

// Its postings would go, though it posts nothing from now on.
TEST_F(blender, asks_before_a_blend_of_a_closed_month_becomes_unfinished) {
  ASSERT_EQ(company.play(one_blend), "");
  ASSERT_TRUE(set_period(company.open(), date_text_to_day("01012040"), 0));
  company.close();
  EXPECT_EQ(company.play("open BLEND\ngo PN\nenter B801\ngo FL\nenter 3\npress F10\n"
                         "message Original document date is outside current period\nanswer N\n"),
            "");
}

TEST_F(blender, takes_date_and_customer_from_a_sales_order_and_tells_times_of_day) {
  EXPECT_EQ(company.play("pass this season\npass Customer has Prebuy\npass Calculate a discount | N\n"
                         "open KO\nenter LINDEN\ngo SD\nenter 01152027\ngo OQ\nenter 100 | CRN4210\n"
                         "press F10\nexpect NA empty\nenter RUSK\ngo OQ\nenter 100 | CRN4210\n"
                         "press F10\nexpect NA empty\npress F9\n"
                         "open BLEND\ngo KO\nenter 26002\nexpect NA = RUSK\n"
                         "go KO\nenter 9999\nmessage Sales order not found\nanswer\n"
                         "go KO\npress Ctrl+A\nenter 26001\nexpect NA = LINDEN\nexpect SH = 01152027\n"
                         // A customer who was typed isn't the wrong order's
                         "press F6\ngo NA\nenter RUSK\ngo KO\nenter 26002\ngo KO\npress Ctrl+A\n"
                         "enter 26001\nexpect NA = RUSK\nexpect ST = NE\nexpect SH = 01152027\n"
                         "go NA\npress Ctrl+A Backspace Enter\nexpect NA = LINDEN\n"
                         "click Work\ngo STM:1\nenter 930 | 1330\nexpect STM:1 = A930\nexpect ETM:1 = P130\n"
                         "expect ELT:1 = 4.00\ngo DN:1\nenter 430\nexpect ELT:1 empty\ngo STM:2\nenter "
                         "999\nmessage no time of day\nanswer\n"),
            "");
}

// Six hundred pounds loose and eight bags of fifty. The lot is tested once, and its weeds are counted once.
TEST_F(blender, fills_one_lot_with_bags_and_in_bulk) {
  const std::string steps =
                        "pass add it now | Y\npass Quantity on Hand\npass prohibited\npass exceeds 3 | Y\n",
                    find = "open BLEND\ngo PN\nenter B801\nexpect @ = Select:\n";
  const auto lot_has = [](const char* stock) {
    return std::string("press F9\nopen LOT\nenter PLOT1.Z9\nexpect ONHAND = ") + stock +
           "\nexpect COST = 2.2650\nexpect PURE:2 empty\nexpect GERM:2 empty\nexpect WEEDQTY:1 = 18\npress "
           "F9\n";
  };
  EXPECT_EQ(company.play(steps +
                         "open BLEND\ngo IF:1\nenter ALF301.A26 | 500 | BRM40.B7 | 500\n"
                         "go IT:1\nenter PLOT1.Z9 | 600 | PLOT1.Z9 | 400\ngo U2:2\nenter U\nenter 50LB BAG\n"
                         "go QT:2\nenter 8\nexpect PT:2 = 40.00\nexpect UT:2 = 113.2500\n" +
                         filed + lot_has("1000.0000") + find + "go DE\nenter Again\n" + filed +
                         lot_has("1000.0000") + find + undone("V") +
                         "press F9\nopen LOT\nenter PLOT1.Z9\nexpect ONHAND empty\nexpect PURE:1 empty\n"
                         "expect WEEDQTY:1 empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(blender, finishes_a_sheet_later_in_other_bags) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen BLEND\ngo FL\nenter 3\ngo IF:1\nenter ALF301.A26 | 1000\n"
                   "go IT:1\nenter PLOT1.U1\ngo U2:1\nenter U\nenter 25LB BAG\nexpect QT:1 = 40\n" +
                   filed +
                   "go PN\nenter B801\nexpect QT:1 = 40\ngo TP:1\npress Ctrl+A\nenter 50LB BAG\n"
                   "expect QT:1 = 20\ngo FL\npress Backspace\npress Enter\nexpect UT:1 = 102.5000\n" +
                   filed +
                   "press F9\nopen LOT\nenter PLOT1.U1\nexpect ONHAND = 1000.0000\nexpect COST = 2.0500\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 20 bags of 50 pounds of alfalfa become 40 of a blend that comes in 25 pounds.
TEST_F(blender, fills_the_bags_of_the_finished_lot) {
  EXPECT_EQ(
      company.play(
          "pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A25 | 1000\ngo U1:1\nenter U | 50LB BAG\n"
          "expect QF:1 = 20\ngo IT:1\nenter PLOT1.F1\nexpect QT:1 = 40\nexpect UT:1 = 40.0000\n"
          // They were pounds, after all.
          "go U1:1\nenter L\ngo QF:1\nenter 1000\nexpect TP:1 = 25LB BAG\n"),
      "");
}

TEST_F(blender, names_the_template_among_the_comments_for_one_firm) {
  become("FENLOW");
  EXPECT_EQ(
      company.play("open BLEND\ngo FL\nenter 5\ngo BN\nenter DEER\ngo IF:1\nenter ALF301 | 60\n"
                   "go IT:1\nenter PLOT1\n" +
                   filed + "go BN\nenter DEER\nexpect CO = From blend template B801\nexpect DE empty\n"),
      "");
}

TEST_F(blender, leaves_weeds_to_the_laboratory_of_one_firm) {
  become("TOLVANEX");
  EXPECT_EQ(company.play(one_blend), "");
  EXPECT_EQ(read_lot("PLOT1.F1")[6], "");
  EXPECT_EQ(read_lot("PLOT1.F1")[0], "9950");
}

// They are changed here all the same.
TEST_F(blender, shows_blends_among_processing_sheets_to_one_firm) {
  become("DALVERSTONE");
  EXPECT_EQ(company.play(
                one_blend + "go IF:1\nenter ALF301.A25 | 100 | ALF301.A26 | 100\ngo IT:1\nenter ALF301.F2\n" +
                filed + "go PN\nenter B802\nexpect @ = Select:\nexpect MB = B\ngo QF:1\nenter 120\n" + filed +
                "press F9\nopen PROCESS\ngo PN\nenter B802\nexpect @ = Select:\nexpect QF:1 = 120\npress F8\n"
                "message with the process screen\nanswer\ngo PN\nenter B801\nexpect IF:1 = ALF301.A26\n"),
            "");
}

// A mix that is only made to order has no stock that would tell what it was worth.
TEST_F(blender, books_a_changed_sheet_of_a_mix_without_stock_as_before) {
  const auto worth_of_inventory = [&] {
    const int db = company.open();
    const mlDMA account = index_cursor(db, gl::table, gl::index::number).is("1210").first();
    const std::int64_t cents = fixed_int(record_ptr(rcred(db, account)).get(), gl::fixed::balance);
    company.close();
    return cents;
  };
  const std::int64_t before = worth_of_inventory();
  ASSERT_EQ(company.play("open BLEND\ngo IF:1\nenter ALF301.A26 | 100\ngo IT:1\nenter PASTMIX\npress F10\n"
                         "message lot number\nanswer Z1\nexpect DE empty\ngo PN\nenter B801\n"
                         "expect @ = Select:\ngo DE\nenter For Rusk\n" +
                         filed),
            "");
  EXPECT_EQ(worth_of_inventory(), before - 20500);
}

// Each station blends, changes, voids and deletes by chance, all out of two lots into a third, by one bill.
// Without these blends lots and bill are what they were.
TEST_F(blender, leaves_lots_as_they_were_when_three_stations_have_taken_all_back) {
  ASSERT_EQ(
      company.play("open BLEND\ngo FL\nenter B\nmessage Blend Name\nanswer\ngo IF:1\nenter ALF301 | 5000\n"
                   "go IF:2\nenter CLV12 | 5000\ngo IT:1\nenter PLOT1\n" +
                   filed),
      "");
  work_and_take_all_back(company, seed_blending);
  const auto lot_is = [](const char* lot, const char* stock, const char* cost) {
    return std::string("open LOT\nenter ") + lot + "\nexpect ONHAND = " + stock + "\nexpect COST = " + cost +
           "\npress F9\n";
  };
  EXPECT_EQ(
      company.play(lot_is("ALF301.A26", "28500.0000", "2.0500") + lot_is("PLOT1.P1", "1875.0000", "1.2400") +
                   "open BLEND\ngo PN\nenter B801\nexpect QF:1 = 5000\nexpect QF:2 = 5000\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(blender, lets_each_finished_lot_cost_the_same_when_it_is_another_one) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 1000\ngo IT:1\n"
                         "enter PLOT1.X2 | 600\ngo IT:2\nenter CLV12.X3 | 400\ngo IT:2\nenter ALF301.X5\n"
                         "expect UT:2 = 2.0500\n"),
            "");
}

// The lot costs 1.6906 a pound, rounded.
TEST_F(blender, costs_the_same_by_pure_live_seed_when_the_lot_is_named_last) {
  EXPECT_EQ(company.play("pass add it now | Y\npass prohibited\npass was taken at\nopen BLEND\ngo IF:1\n"
                         "enter ALF301.A27 | 500 | BIGBLUE.N2 | 200\ngo UF:1\nenter 2.25\ngo IT:1\n"
                         "enter PLOT1.X1\n" +
                         filed +
                         "go IF:1\nenter BRM40.B7\ngo FS:1\ngo IF:1\nenter ALF301.A27\n"
                         "expect UF:1 = 2.7927\n"),
            "");
}

// 600 pounds are worth 979.00, whatever costs were typed by mistake.
TEST_F(blender, finds_costs_again_that_are_deleted) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A25 | 500 | CLV12.C3 | 100\n"
                         "go IT:1\nenter PLOT1.X1\ngo UF:1\nenter 3.00\ngo UF:1\npress Delete Enter\n"
                         "expect UF:1 = 1.6000\ngo UT:1\nenter 4.00\ngo UT:1\npress Delete Enter\n"
                         "expect UT:1 = 1.6317\n"),
            "");
}

TEST_F(blender, keeps_the_cost_that_was_told_for_its_lot_when_a_component_is_put_right) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter CLV12.C3 | 300 | BIGBLUE.N2 | 200\n"
                         "go IT:1\nenter PLOT1.X1\ngo UT:1\nenter 5.00\ngo IF:2\nenter INDIAN.G1\n"
                         "expect UT:1 = 5.0000\n"),
            "");
}

// 30 grass seeds a square foot on 40 acres, out of lots at their own costs. The variety is sown at 25 pounds
// an acre and counted by the acre; this mix has less.
TEST_F(blender, works_out_a_mix_for_so_many_acres) {
  EXPECT_EQ(company.play(
                "pass add it now | Y\nopen BLEND\ngo BN\nenter PRAIRIE\nmessage How many acres\nanswer 40\n"
                "message select lots\nanswer Y\nmessage 30.00 grass seeds per sqFt\nanswer\n"
                "expect IF:1 = INDIAN.G1\nexpect QF:1 = 179.224\nexpect UF:1 = 9.0241\ngo AC\nenter 7.3\n"
                "message Multiply\nanswer Y\nexpect QF:1 = 32.7084\ngo AC\nenter 40\nmessage Multiply\n"
                "answer Y\nexpect QF:1 = 179.224\ngo IF:4\n"
                "press Ctrl+Delete\ngo IT:1\nenter PLOT1.P9\nexpect U2:1 = L\nexpect PT:1 = 100.00\n" +
                filed),
            "");
  EXPECT_EQ(company.check(), "");
  EXPECT_EQ(company.play("open BLEND\ngo PN\nenter B801\nexpect @ = Select:\n" + undone("V")), "");
  EXPECT_EQ(company.check(), "");
}

// The poorest lots go first, but none that can't be sold: the user is told which. What was on hold may be
// released.
TEST_F(blender, takes_no_seed_into_a_mix_that_cant_be_sold) {
  EXPECT_EQ(
      company.play(
          "open LOT\nenter BIGBLUE.N1\ngo STOPSALE\ntype X\npress F10\nexpect CODE empty\n"
          "enter BIGBLUE.N2\ngo HOLD\ntype X\ngo RELEASED\ntype X\npress F10\n"
          "expect CODE empty\npress F9\nopen BLEND\ngo BN\nenter PRAIRIE\nmessage How many acres\nanswer 40\n"
          "message select lots\nanswer Y\nmessage left out for their status: BIGBLUE.N1\n"
          "answer\nexpect IF:2 = BIGBLUE.N2\n"),
      "");
}

// 100 pounds were blended before dearer seed came into their lot. With the finished quantity, or for more
// acres, more of that goes in.
TEST_F(blender, takes_more_at_what_it_costs_by_then) {
  const auto moved = [](const char* lot, const char* types, const char* pounds) {
    return std::string("open PROCESS\nenter ") + types + "\ngo IF:1\nenter " + lot + " | " + pounds +
           "\ngo IT:1\nenter ALF301.N1\ngo QT:1\nenter " + pounds + "\n" + filed + "press F9\n";
  };
  const std::string find = "go PN\nenter B801\nexpect @ = Select:\n";
  EXPECT_EQ(company.play("pass add it now | Y\n" + moved("ALF301.A25", "H", "200") +
                         "open BLEND\ngo IF:1\nenter ALF301.N1 | 100 | CLV12.C3 | 100\ngo IT:1\n"
                         "enter PLOT1.F1\ngo LP\n" +
                         filed + "press F9\n" + moved("ALF301.A27", "H,K", "900") + "open BLEND\n" + find +
                         "go QT:1\nenter 2000\nexpect QF:1 = 1000\nexpect UF:1 = 1.6972\n"
                         "expect UT:1 = 1.7436\npress F6\n" +
                         find +
                         "go AC\nenter 10\nmessage Multiply quantities\nanswer Y\nexpect QF:1 = 1000\n"
                         "expect UF:1 = 1.6972\nexpect UT:1 = 1.7436\n"),
            "");
}

// Only 56 pounds are left of the first lot.
TEST_F(blender, takes_no_lot_for_two_species_of_a_mix) {
  std::ofstream(company.folder / "two.mix")
      << "[NUMBEROFGRASSES]\n2\n[GRASSSEEDS/SQFT]\n20\n[GRASSES]\n"
         "BIG BLUESTEM,165000,0,50,,11.50\nBIG BLUESTEM,165000,0,50,,11.60\n";
  EXPECT_EQ(company.play("open BLEND\ngo BN\nenter TWO\nmessage How many acres\nanswer 100\n"
                         "message select lots\nanswer Y\nmessage 20.00 grass\nanswer\n"
                         "expect IF:1 = BIGBLUE.N1\nexpect QF:1 = 56\nexpect IF:2 = BIGBLUE.N2\n"
                         "expect IF:3 = BIGBLUE.N2\n"),
            "");
}

// The first lot has enough for 10 acres, not for 20. What somebody has added is multiplied, and so is a
// species whose lots he has changed; the others aren't his.
TEST_F(blender, selects_lots_anew_for_other_acres_unless_somebody_has_changed_them) {
  const auto mix_for = [](const char* acres) {
    return std::string("open BLEND\ngo BN\nenter PRAIRIE\nmessage How many acres\nanswer ") + acres +
           "\nmessage select lots\nanswer Y\nmessage grass seeds\nanswer\n";
  };
  const std::string for_20 = "go AC\nenter 20\nmessage Multiply\nanswer Y\n",
                    lots =
                        "expect IF:2 = BIGBLUE.N1\nexpect QF:2 = 56\nexpect IF:3 = BIGBLUE.N2\n"
                        "expect QF:3 = 7.358\n",
                    all = "expect QT:1 = 20\n";
  EXPECT_EQ(company.play(mix_for("20") + lots + all), "");
  EXPECT_EQ(company.play(mix_for("10") + for_20 + lots + all), "");
  EXPECT_EQ(company.play(mix_for("10") + "go IF:4\nenter CLV12.C3 | 5\n" + for_20 + lots +
                         "expect IF:5 = CLV12.C3\nexpect QF:5 = 10\n"),
            "");
  EXPECT_EQ(company.play(mix_for("10") + "go QF:2\nenter 40\n" + for_20 +
                         "expect QF:2 = 80\nexpect IF:3 = CONEFL\n"),
            "");
  EXPECT_EQ(
      company.play(mix_for("10") + "go IF:3\npress Ctrl+Delete\n" + for_20 + lots + "expect IF:4 empty\n"),
      "");
  EXPECT_EQ(company.play(mix_for("10") + "go IF:1\nenter CLV12.C3\n" + for_20 + lots +
                         "expect IF:1 = CLV12.C3\nexpect IF:4 = CONEFL\n"),
            "");
  EXPECT_EQ(company.play(mix_for("10") + "go IF:4\nenter BIGBLUE.N1 | 5\n" + for_20 +
                         "expect IF:2 = BIGBLUE.N1\nexpect QF:2 = 46\nexpect QF:3 = 17.358\n"
                         "expect IF:5 = BIGBLUE.N1\nexpect QF:5 = 10\n"),
            "");
}

// 100 pounds of the bluestem lie there, 56 of them alive. What a filed blend has taken is there for it.
TEST_F(blender, warns_when_a_lot_has_too_little) {
  ASSERT_TRUE(put_setting(company.open(), "NEG", "Y"));
  company.close();
  const std::string too_little = "message Lot has insufficient quantity\nanswer\n",
                    multiplied = "message Multiply\nanswer Y\n";
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo BN\nenter PRAIRIE\nmessage How many acres\n"
                         "answer 10\nmessage select lots\nanswer Y\nmessage grass seeds\nanswer\n"
                         "expect FLO:2 = WH2\ngo IF:3\npress Ctrl+Delete\ngo IT:1\nenter PLOT1.P9\n" +
                         filed + "go PN\nenter B801\nexpect @ = Select:\ngo AC\nenter 20\n" + multiplied +
                         too_little + "go AC\nenter 15\n" + multiplied + "expect QF:2 = 47.5185\n" + filed),
            "");
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter H\ngo IF:1\nenter BIGBLUE.N1 | 30\n" +
                         too_little + "go QF:1\nenter 10\ngo IF:2\nenter BIGBLUE.N1\n" + too_little),
            "");
  EXPECT_EQ(company.check(), "");
}

// Two species on 40 acres were meant, not one.
TEST_F(blender, works_out_another_mix_in_place_of_the_wrong_one) {
  const std::string head = "[DESCRIPTION]\nLawn\n[GRASSSEEDS/SQFT]\n20\n[NUMBEROFGRASSES]\n",
                    one = "[GRASSES]\nINDIANGRASS,175000,0,100,,9.25\n";
  std::ofstream(company.folder / "one.mix") << head + "1\n" + one;
  std::ofstream(company.folder / "two.mix")
      << "[GRASSSEEDS/SQFT]\n20\n[NUMBEROFGRASSES]\n2\n" + one + "BIG BLUESTEM,165000,20,50,,11.50\n";
  const std::string worked_out = "message select lots\nanswer Y\nmessage 20.00 grass\nanswer\n";
  EXPECT_EQ(company.play("open BLEND\ngo BN\nenter ONE\nmessage How many acres\nanswer 40\n" + worked_out +
                         "expect DE = Lawn\nexpect IF:2 empty\ngo BN\nenter TWO\n" + worked_out +
                         "expect DE empty\nexpect IF:2 = BIGBLUE.N1\nexpect QT:1 = 40\ngo IF:2\n"
                         "enter BIGBLUE.N2\ngo BN\nenter ONE\nmessage lines stay as they are\nanswer\n"
                         "expect IF:2 = BIGBLUE.N2\n"),
            "");
}

TEST_F(blender, tells_which_line_of_a_mix_it_cant_use_and_leaves_the_sheet_as_it_was) {
  const std::string good = "[NUMBEROFGRASSES]\n1\n[GRASSSEEDS/SQFT]\n20\n[GRASSES]\n";
  const std::pair<std::string, const char*> files[] = {
      {good + "INDIANGRASS,many,0,100,,9.25\n", "Line 6 of the mix BAD"},
      {good + "INDIANGRASS,175000,60,20,,9.25\n", "Line 6 of the mix BAD"},
      {good + "INDIANGRASS,175000,0,100,,9.25\n[GRASSSEEDS/SQFT]\ndense\n", "Line 8 of the mix BAD"},
      {good + "+MOON GRASS,175000,0,100,,9.25\n", "Can't find MOON GRASS"}};
  for (const auto& [text, told] : files) {
    std::ofstream(company.folder / "bad.mix") << text;
    EXPECT_EQ(company.play("open BLEND\ngo DE\nenter Mine\ngo BN\nenter BAD\nmessage " + std::string(told) +
                           "\nanswer\nexpect DE = Mine\nexpect IF:1 empty\nexpect QT:1 empty\n"),
              "");
  }
}

static std::string emptied(const std::string& field) {
  return "go " + field + "\npress Ctrl+A Backspace Enter\n";
}
static std::string mistyped(const std::string& field, const std::string& wrong, const std::string& usual) {
  return "go " + field + "\nenter " + wrong + "\n" + emptied(field) + "expect " + field + " = " + usual +
         "\n";
}

TEST_F(blender, has_the_usual_again_where_a_wrong_entry_was_emptied) {
  const std::string two =
      "open BLEND\ngo IF:1\nenter ALF301.A26 | 100\nenter CLV12.C3 | 50\ngo IT:1\nenter PLOT1.P1\n";
  EXPECT_EQ(
      company.play("pass Quantity on Hand\npass prohibited\n" + two + mistyped("FLO:1", "WH3", "WH1") +
                   mistyped("FP:1", "25LB BAG", "50LB BAG") + mistyped("U1:1", "B", "L") +
                   "click Analysis\n" + mistyped("GF:2", "50", "92.00") + mistyped("RF:1", "50", "99.50") +
                   mistyped("GT:1", "50", "92.67") + mistyped("2T:1", "50", "8.66") + "click Blend\n" +
                   mistyped("PF:2", "35", "33.33") + "expect QF:1 = 100\nexpect QF:2 = 50\n" +
                   "go UF:1\nenter 2.50\ngo FL\nenter 3\n" + emptied("FL") + "expect UF:1 = 2.5000\n" +
                   emptied("UF:1") + "expect UF:1 = 2.0500\n" +
                   "click Accounts\n" + mistyped("G1:1", "5200", "5300") +
                   // Brome that was named by mistake doesn't go in
                   "click Blend\ngo IF:3\nenter BRM40.B7 | 20\ngo IF:3\npress Ctrl+A Backspace Enter\n"
                   "press F10\nmessage Variety must be specified\nanswer\n" +
                   emptied("QF:3") + "expect QT:1 = 150\n" + filed +
                   "press F9\nopen LOT\nenter BRM40.B7\nexpect ONHAND = 14200.0000\n"),
      "");
}

// 200 and 100 pounds are still to be blended. So they are when a share or the acres were a mistake.
TEST_F(blender, blends_what_a_bill_says_again_where_a_wrong_entry_was_emptied) {
  const std::string as_told = "expect QF:1 = 200\nexpect QF:2 = 100\nexpect QT:1 = 300\n";
  EXPECT_EQ(
      company.play("pass Quantity on Hand\npass Blend Name\nopen BLEND\ngo FL\nenter B\ngo IF:1\n"
                   "enter ALF301 | 200\n"
                   "enter CLV12 | 100\ngo IT:1\nenter PLOT1\n" +
                   filed + "go BM\nenter B801\ngo PF:2\nenter 35\nexpect QF:1 = 190.4857\n" +
                   emptied("PF:2") + as_told + "go QF:2\nenter 1000\nexpect QT:1 = 1200\n" + emptied("QF:2") +
                   as_told + "go QF:2\nenter 1000\ngo AC\nenter 7\nmessage Multiply\n" +
                   "answer Y\nexpect QF:1 = 1400\nexpect QF:2 = 7000\n" + emptied("QF:2") +
                   "expect QF:2 = 700\n" + emptied("AC") + as_told +
                   "go QF:1\nenter 150\nmessage Split this line\nanswer Y\nexpect QF:2 = 50\n" +
                   emptied("QF:2") + "expect QF:2 empty\nexpect QT:1 = 250\n"),
      "");
}

// Shares and the finished quantity alone tell what goes in, whichever comes first. A slip isn't a loss.
TEST_F(blender, takes_the_right_quantity_in_place_of_a_slip) {
  EXPECT_EQ(company.play("pass Quantity on Hand\nopen BLEND\ngo IF:1\nenter ALF301.A26\ngo PF:1\nenter 60\n"
                         "go PF:2\nenter 40\ngo IT:1\nenter PLOT1.P1 | 1500\ngo IF:2\nenter CLV12.C3\n"
                         "expect QF:1 = 900\nexpect QF:2 = 600\ngo QT:1\nenter 150\nexpect QF:1 = 90\n"
                         "expect QF:2 = 60\nexpect PT:1 = 100.00\n"),
            "");
}
}

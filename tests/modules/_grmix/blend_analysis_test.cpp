// What a blend tells of its lots: tests, weeds, components.
#include "blender.h"

namespace {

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

TEST_F(blender, tests_a_later_blend_anew_when_all_that_had_filled_its_lot_is_taken_up_again) {
  ASSERT_EQ(company.play(blend("ALF301.A25 | 1000", "PLOT1.W1") + blend("CLV12.C3 | 700", "PLOT1.W1") +
                         blend("PLOT1.W1 | 800", "PLOT1.V2")),
            "");
  const std::string before = told(company);
  std::string steps = "pass Quantity on Hand\npass former cost\nopen BLEND\n";
  for (const char* letter : {"V", "U"})
    for (const char* number : {"B801", "B802"})
      steps += std::string("go PN\nenter ") + number + "\nexpect @ = Select:\n" + undone(letter);
  ASSERT_EQ(company.play(steps), "");
  EXPECT_EQ(told(company), before);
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
                    later = "pass are taken | Y\n" + blend("ALF301.A25 | 400 | PLOT1.W1 | 100", "PLOT1.V2") +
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
    return on_the_tenth + "pass Prebuy\n" + blend("ALF301.A26 | 600", "PLOT1.W1") +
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

// The laboratory has found 88 % alive. It was lot A26, not clover.
TEST_F(blender, keeps_what_was_tested_of_a_blend_when_a_wrong_component_is_put_right) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen BLEND\ngo IF:1\nenter CLV12.C3 | 600\ngo IT:1\n"
                         "enter PLOT1.F1\nclick Analysis\ngo GT:1\nenter 88\nclick Blend\ngo IF:1\n"
                         "enter ALF301.A26\nexpect RT:1 = 99.50\nexpect GT:1 = 88.00\n"),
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

TEST_F(blender, leaves_weeds_to_the_laboratory_of_one_firm) {
  become("TOLVANEX");
  EXPECT_EQ(company.play(one_blend), "");
  EXPECT_EQ(read_lot("PLOT1.F1")[6], "");
  EXPECT_EQ(read_lot("PLOT1.F1")[0], "9950");
}

}

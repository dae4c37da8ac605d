// Recommendations on the sample company's fields, and the import of the data that they count on.
#include <gtest/gtest.h>

#include "agrodata/agrodata.h"
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "platform/whole_files.h"
#include "seriesdefs/seriesdefs.h"
#include "slotio/items.h"
#include "tables/agronote.h"
#include "tables/chem.h"
#include "tables/crop.h"
#include "tables/defaults.h"
#include "tables/ee.h"
#include "tables/label.h"
#include "tables/nv.h"
#include "tables/pest.h"
#include "tests/fixtures/session.h"

namespace {

// The tests type scripts into a sample company, as an adviser would, and then look at the form or
// at the records behind it. play gives back an empty text where the whole script went as written,
// so "" is what each test expects of it. GoogleTest builds a new fixture for each test, so each
// one has its own sample_company.
struct recommendation : testing::Test {
  sample_company company;

  // Reads the record behind the first entry of the table's index 1 that matches the code. The
  // record belongs to the pointer that is returned, so what head_of points to may be used only
  // while that pointer lives.
  record_ptr find(const char* table, const char* code) {
    const int db = company.open();
    return record_ptr(rcred(db, index_cursor(db, table, 1).is(code).first()));
  }
  // Follows the crop's own list of recommendations, not an index, so it shows whether the link at
  // the crop was made, moved or taken away. The numbers come in the order of that list, and a crop
  // without any gives an empty vector.
  std::vector<std::string> listed_by(const char* crop) {
    std::vector<std::string> numbers;
    const record_ptr r = find(crop::table, crop);
    // Occurrences count from 1, so the last one is the count itself.
    for (int n = 1; n <= occ_count_values(r.get(), crop::value::recommendations); ++n)
      numbers.push_back(
          text_in(record_ptr(rcred(0, occ_value(r.get(), crop::value::recommendations, n))).get(), 1));
    return numbers;
  }
};

}

// R102 must be the one that the corn still names, while R101 lives on only as the log entry of its
// deletion.
TEST_F(recommendation, of_an_advisers_day) {
  std::ifstream in(source_folder() / "tests/scripts/sample_company/advisers_day.script");
  // The two iterators take the file up to its end, line breaks included. A file that can't be
  // opened would give an empty script here, not an error.
  ASSERT_EQ(company.play(std::string(std::istreambuf_iterator(in), {})), "");
  EXPECT_EQ(listed_by("M-CORN"), std::vector<std::string>{"R102"});
  const record_ptr left = find(agronote::table, "R102");
  EXPECT_EQ(text_in(left.get(), agronote::text::total, 1), "5000");
  EXPECT_EQ(fixed_int(left.get(), agronote::fixed::acres_adjustment), -8000);

  const int db = company.open();
  // The first record in the file of the log must be the deletion. Its old lines keep what R101
  // was, and begin with its number.
  const record_ptr entry(rcred(db, mlfirst(db, dadfil(db, ee::table))));
  EXPECT_EQ(fixed_int(entry.get(), ee::fixed::action), ee::action::deleted);
  EXPECT_EQ(text_in(entry.get(), ee::text::old_lines, 1), "Number: R101");
  EXPECT_EQ(company.check(), "");
}

// With the setting for its series emptied, the number comes from the last one that the defaults
// hold. None is there at first, which gives R1. Behind A770 comes A771: the letter stays and the
// digits go up by one.
TEST_F(recommendation, goes_on_behind_the_last_number_of_a_company_without_a_series) {
  const int db = company.open();
  put_module_setting(db, "agronote", "in", 0, "", "");
  ASSERT_EQ(company.play("open AGRONOTE\nexpect IN = R1"), "");
  record_ptr settings(rcone(db, defaults::record));
  occ_put_text(settings.get(), defaults::text::numbers, defaults::numbers::last_recommendation, "A770");
  ASSERT_TRUE(rcwrtd(db, settings));
  EXPECT_EQ(company.play("open AGRONOTE\nexpect IN = A771"), "");
}

TEST_F(recommendation, goes_from_one_field_to_another) {
  ASSERT_EQ(company.play("open AGRONOTE\nenter M-CORN\ngo DI\nenter 10\nenter D-ANY | 1\n"
                         "message Days to harvest\npress F10\nexpect CR empty\npress F2\n"
                         "enter V-ALFALFA\nexpect TQ:1 = 7.100\npress F10\nexpect CR empty"),
            "");
  EXPECT_EQ(listed_by("M-CORN"), std::vector<std::string>{});
  EXPECT_EQ(listed_by("V-ALFALFA"), std::vector<std::string>{"R101"});

  // Collects the crop lines of the log entries about recommendations, to see that the change of
  // crop was logged once, with both its sides.
  std::vector<std::string> logged;
  index_cursor entries(company.open(), ee::table, ee::index::day);
  for (mlDMA at = entries.all().first(); at; at = entries.next()) {
    const record_ptr entry(rcred(0, at));
    if (text_in(entry.get(), ee::text::kind) != "RECOMMENDATION") continue;
    // Old lines are read before new ones, which puts the former crop first in the expected list.
    for (const int version : {ee::text::old_lines, ee::text::new_lines})
      for (int line = 1; line <= occ_count(entry.get(), version); ++line)
        if (const std::string text = text_in(entry.get(), version, line); text.starts_with("Crop ID"))
          logged.push_back(text);
  }
  // Exactly two lines may come together. If the first filing had logged its crop as well, M-CORN
  // would be there twice.
  EXPECT_EQ(logged, (std::vector<std::string>{"Crop ID: M-CORN", "Crop ID: V-ALFALFA"}));
}

// The adviser is both growers', the supplier was typed, and Valley's fields are sprayed by FLYER.
TEST_F(recommendation, names_the_people_of_the_field_that_was_meant) {
  // The stream is a temporary, so the file is written out and closed at the end of this statement,
  // before the import reads it.
  std::ofstream(company.folder / "agro/grower.csv") << "names_code,applicator\nVALLEY,FLYER\n";
  ASSERT_EQ(import_agrodata(company.open(), company.folder / "agro/"), 1);
  company.close();
  // AP was filled in from the field and follows it from SPRAYER to FLYER and back, while BAKER was
  // typed and stays. This has to hold in three places: on a new recommendation, on one that was
  // filed and fetched again, and on a copy that is made for another crop.
  EXPECT_EQ(company.play(
                "open AGRONOTE\nenter M-CORN\nclick People\nexpect AP = SPRAYER\ngo CS\nenter BAKER\n"
                "go CR\nenter V-ALFALFA\nexpect FS = ADVISER\nexpect CS = BAKER\nexpect AP = FLYER\n"
                "press F10\nexpect CR empty\npress F2\ngo CR\nenter M-CORN\nclick People\n"
                "expect AP = SPRAYER\nexpect CS = BAKER\npress Alt+F10\nmessage copy this record\nanswer Y\n"
                "message Keep same crop\nanswer N\nenter V-ALFALFA\nexpect AP = FLYER\nexpect CS = BAKER\n"),
            "");
}

// 13 acres of the corn get 2 of D-ANY at 3.25.
TEST_F(recommendation, keeps_acres_and_dose_when_the_field_and_a_label_are_put_right) {
  // The acres that were typed go along from field to field, first 13 and then 14, and the dose and
  // price outlive a wrong label in between. Method A shows a coverage of 100.00 over the 75 that
  // was typed. The 75 is only covered, not lost: it is back with method G, and also when the
  // method is emptied.
  EXPECT_EQ(
      company.play("pass Days to harvest\npass not listed\nopen AGRONOTE\nenter M-CORN\ngo NA\nenter 13\n"
                   "go DI\nenter 10\nenter D-ANY | 2\ngo UC:1\nenter 3.25\ngo CR\nenter V-ALFALFA\n"
                   "go CR\nenter M-CORN\nexpect NA = 13.000\ngo CR\nenter V-ALFALFA\ngo NA\nenter 14\ngo CR\n"
                   "enter M-CORN\nexpect NA = 14.000\ngo LA:1\nenter B-CORN\ngo LA:1\n"
                   "enter D-ANY\nexpect RA:1 = 2.000\nexpect UC:1 = 3.25\ngo CV\nenter 75\ngo AM\nenter A\n"
                   "expect CV = 100.00\ngo AM\nenter G\nexpect CV = 75.00\ngo AM\nenter A\n"
                   "expect CV = 100.00\ngo AM\npress Home Shift+End Delete Enter\nexpect CV = 75.00\n"),
      "");
}

TEST_F(recommendation, has_the_usual_acres_and_cost_again_where_a_mistyped_one_is_emptied) {
  // Emptying a field asks for the usual value again, even after the mistake was filed. The field
  // has 40 acres, so a quart an acre is 10 gallons again. At 18.75 a gallon a quart costs 4.6875,
  // which shows as 4.69.
  EXPECT_EQ(
      company.play("pass Label Information\nopen AGRONOTE\nenter M-CORN\ngo DI\nenter 10\ngo NA\n"
                   "enter 7\ngo LA:1\nenter D-ANY | 1\ngo UC:1\nenter 77.77\npress F10\nexpect CR empty\n"
                   "press F2\nexpect @ = Select:\ngo NA\npress Home Shift+End Delete Enter\n"
                   "expect NA = 40.000\nexpect TQ:1 = 10.000\ngo UC:1\n"
                   "press Home Shift+End Delete Enter\nexpect UC:1 = 18.75\nexpect CC = 4.69\n"),
      "");
}

// It is for 20 acres of the corn, and 4 gallons of A-CORN at 30.00.
TEST_F(recommendation, holds_for_the_right_field_and_label_what_was_typed_for_wrong_ones) {
  // A-CORN goes by pints: 4 gallons are 32 pints, and on 20 acres that is a rate of 1.600. The
  // acres, total and price are typed for the wrong crop and label, and put_right expects all three
  // unchanged.
  const std::string wrong =
                        "open AGRONOTE\nenter V-ALFALFA\ngo NA\nenter 20\ngo DI\nenter 10\ngo LA:1\n"
                        "enter D-ANY\ngo TQ:1\nenter 4\ngo UC:1\nenter 30.00\n",
                    put_right =
                        "go CR\nenter M-CORN\ngo LA:1\nenter A-CORN\nexpect NA = 20.000\n"
                        "expect RA:1 = 1.600\nexpect TQ:1 = 4.000\nexpect UC:1 = 30.00\n";
  // Goes through the same correction twice, first on a form that was never filed and then on a
  // record fetched with F2. What was typed must therefore be told from what was filled in after
  // the filing, too.
  EXPECT_EQ(company.play("pass Days to harvest\npass Apply anyway | Y\n" + wrong + put_right +
                         "press F10\nexpect CR empty\n" + wrong +
                         "press F10\nexpect CR empty\npress F2\nexpect @ = Select:\n" + put_right),
            "");
}

TEST_F(recommendation, is_neither_copied_nor_filed_when_nobody_is_sure) {
  // After the answer N the form still has its crop. The next number is R102 once this one is
  // filed, so the copy that was refused has used up no number.
  EXPECT_EQ(company.play("open AGRONOTE\nenter M-CORN\npress Alt+F10\n"
                         "message Are you sure you want to copy this record\nanswer N\nexpect CR = M-CORN\n"
                         "press F10\nexpect CR empty\nexpect IN = R102\n"),
            "");
}

// A quart an acre is 10 gallons. Neither a total nor a rate that was a mistake leaves the line without one.
TEST_F(recommendation, goes_by_the_rate_again_when_a_mistyped_total_is_emptied) {
  const std::string emptied = "press Ctrl+A Delete Enter\n";
  // What was typed last rules, and what was typed before it comes back when that is emptied.
  // Without the total of 7 the rate of 1 counts again. Later a rate of 2 is emptied, and the total
  // of 8 returns: 32 quarts on 40 acres, or 0.800.
  EXPECT_EQ(company.play("open AGRONOTE\nenter M-CORN\ngo DI\nenter 10\ngo LA:1\nenter D-ANY | 1\ngo TQ:1\n"
                         "enter 7\npress F10\nexpect CR empty\npress F2\nexpect @ = Select:\ngo TQ:1\n" +
                         emptied + "expect RA:1 = 1.000\nexpect TQ:1 = 10.000\ngo TQ:1\nenter 8\ngo RA:1\n" +
                         "enter 2\ngo RA:1\n" + emptied + "expect RA:1 = 0.800\nexpect TQ:1 = 8.000\n"),
            "");
}

// 7.5 gallons are 1.5 pints an acre on 40 acres, but 15 on 4, where A-CORN allows 2.
TEST_F(recommendation, keeps_the_dose_that_was_typed_when_the_acres_or_the_label_are_put_right) {
  EXPECT_EQ(company.play(R"(pass Days to harvest
open AGRONOTE
enter M-CORN
go DI
enter 10
go NA
enter 4
go LA:1
enter A-CORN
go TQ:1
enter 7.500
expect RA:1 = 2.000
go NA
enter 40
expect RA:1 = 1.500
expect TQ:1 = 7.500
go LA:2
enter A-CORN | 9
expect RA:2 = 2.000
go LA:2
enter B-CORN
expect RA:2 = 9.000)"),
            "");
}

TEST_F(recommendation, leaves_the_applicator_who_was_typed_when_the_method_is_put_right) {
  // FLYER and SPRAYER come with the method and change with it. Once BAKER is typed, the method has
  // no more say in that field.
  EXPECT_EQ(company.play("open AGRONOTE\nenter M-CORN\ngo AM\nenter A\nclick People\nexpect AP = FLYER\n"
                         "go AM\nenter G\nexpect AP = SPRAYER\ngo AP\nenter BAKER\ngo AM\nenter A\n"
                         "expect AP = BAKER\n"),
            "");
}

TEST_F(recommendation, leaves_what_the_applicator_was_told_when_it_asks_for_the_night) {
  // NIGHT is put before the typed text and taken away without it, so the word and the text have to
  // be told apart in one field.
  EXPECT_EQ(company.play("open AGRONOTE\nenter M-CORN\ngo BL\nenter Y\nexpect AN = NIGHT\ngo BL\nenter N\n"
                         "expect AN empty\nclick Notes\ngo AN\nenter KEEP OFF THE HEDGE\ngo BL\nenter Y\n"
                         "expect AN = NIGHT KEEP OFF THE HEDGE\n"),
            "");
}

TEST_F(recommendation, asks_for_the_night_as_long_as_the_crop_blooms) {
  // While BL is Y the word comes back even when the field is emptied. After filing and fetching, N
  // must still find NIGHT in front and take it away together with its space, which leaves FROM THE
  // SOUTH alone.
  EXPECT_EQ(company.play("open AGRONOTE\nenter M-CORN\ngo BL\nenter Y\nclick Notes\n"
                         "go AN\npress Ctrl+Y Enter\nexpect AN = NIGHT\n"  // emptied
                         "go AN\npress End Space\nenter FROM THE SOUTH\nexpect AN = NIGHT FROM THE SOUTH\n"
                         "press F10\nexpect CR empty\npress F2\nexpect IN = R101\n"
                         "go BL\nenter N\nclick Notes\nexpect AN = FROM THE SOUTH\n"),
            "");
}

// The link to R101 is written straight into the invoice's record, past the form. The form then has
// to show it, keep it through a correction and open the recommendation from it.
TEST_F(recommendation, opens_from_an_older_invoice) {
  ASSERT_EQ(company.play("open AGRONOTE\nenter M-CORN\npress F10\nexpect CR empty\npress F9\n"
                         "open NV\nenter CASH\ngo QO:1\nenter 1 | MULCH\npress F10\nexpect NM empty"),
            "");
  const int db = company.open();
  record_ptr invoice(rcredl(db, index_cursor(db, "nv", 1).all().first()));
  // The record that find returns lives until the end of this statement, so its address is copied
  // out at once.
  occ_put_value(invoice.get(), nv::value::order, 1, head_of(find(agronote::table, "R101").get())->address);
  rcwrtd(db, invoice);
  company.close();
  // SV is changed first, so that RE is looked at after the invoice went through a correction.
  EXPECT_EQ(
      company.play("open NV\npress F2\nclick Details\ngo SV\nenter TRUCK\npress F11\nexpect @ = Select:\n"
                   "go RE\nexpect RE = R101\npress F1\n"
                   "expect screen AGRONOTE\nexpect IN = R101"),
      "");
}

// Each rule lets one label pass and holds up another.
TEST_F(recommendation, is_held_against_its_labels) {
  constexpr struct {
    // gallons may be empty but not null, for its first character is read below; empty means that
    // no water is typed. told is a part of the expected message, and null where the label passes
    // in silence. answer is set only where that message is a question.
    const char *crop, *method, *gallons, *label, *told, *answer;
  } rules[] = {
      {"M-CORN", "G", "10", "A-CORN", nullptr, nullptr},
      {"M-CORN", "G", "9", "A-CORN", "rate of 10.00 gallons per acre", nullptr},
      {"M-CORN", "A", "2", "A-CORN", nullptr, nullptr},
      {"M-CORN", "C", "", "A-CORN", nullptr, nullptr},
      {"M-CORN", "C", "20", "C-GROUND", "method is not allowed", nullptr},
      {"M-CORN", "H", "20", "C-GROUND", "method is not allowed", nullptr},
      {"M-CORN", "G", "20", "C-GROUND", nullptr, nullptr},
      {"M-CORN", "G", "20", "A-OLD", "has expired", nullptr},
      {"V-ALFALFA", "G", "20", "C-GROUND", "is not listed for Alfalfa", nullptr},
      {"V-ALFALFA", "G", "", "D-ANY", nullptr, nullptr},
      {"M-CORN", "G", "", "D-EXEMPT", "section 18 restriction", "Y"},
      {"M-CORN", "G", "", "D-EXEMPT", "section 18 restriction", "N"},
  };
  // All rules go into one script, so a failure in one of them ends the run for those behind it.
  std::string script = "open AGRONOTE\n";
  for (const auto& rule : rules) {
    script += std::string("enter ") + rule.crop + "\ngo AM\nenter " + rule.method + "\n";
    if (*rule.gallons) script += std::string("go DI\nenter ") + rule.gallons + "\n";
    script += std::string("go LA:1\nenter ") + rule.label + "\n";
    if (rule.told) script += std::string("message ") + rule.told + "\n";
    if (rule.answer) script += std::string("answer ") + rule.answer + "\n";
    // A label passes without a message, or with one that was answered Y. D-EXEMPT is there with
    // both answers and so takes both ways.
    const bool passes = !rule.told || (rule.answer && *rule.answer == 'Y');
    // Where it is filed all the same, the user is told once more.
    script +=
        passes ? "expect at RA:1\n" : std::string("expect at LA:1\npress F10\nmessage ") + rule.told + "\n";
    // The question comes again at F10 and gets the same N, so nothing is filed.
    if (!passes && rule.answer) script += std::string("answer ") + rule.answer + "\n";
    // Leaves the form, so that the next rule begins with its crop on an empty one.
    script += "press F6\n";
  }
  ASSERT_EQ(company.play(script), "");
}

// 40 acres: 1.999 pints an acre are 9.995 gallons, and 9.999 typed as the total give that rate, too.
TEST_F(recommendation, keeps_what_was_typed_until_something_else_is_right) {
  ASSERT_EQ(company.play(R"(open AGRONOTE
enter M-CORN
go AM
enter G
go DI
enter 10
enter A-CORN | 1
message Days to harvest
enter B-CORN | 8
message Days to harvest
expect CC = 10.21
go LA:2
press Ctrl+Delete
expect CC = 5.31
go TQ:1
enter 9.999
message Days to harvest
go NA
enter -40
press F10
message Acreage is required
answer
expect at NA
enter 40
go CV
enter 700
press F10
message This number is too large
answer
go CV
enter 100
go TQ:1
enter 9.999
message Days to harvest
# Less water than the label asks for: the doses wait until that is put right
go DI
enter 1
press F10
message requires dilution
go RA:1
enter 1
message requires dilution
expect RA:1 = 1.000
go TQ:1
enter 9.999
message requires dilution
go DI
enter 10
press F10
expect CR empty

# What a season allows is asked, and No takes the new rate back
press F2
go LA:2
enter B-CORN | 4
message Days to harvest
go RA:2
enter 16
message material allowed per season
answer N
message legal limits
expect RA:2 = 4.000
expect TQ:2 = 10.000
go AD
enter TODAY+45
message Harvest is too soon
go AD
enter TODAY
press F10
expect CR empty
press F2
expect RA:1 = 1.999
expect TQ:1 = 9.999
expect CC = 13.07)"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 9.999 gallons on 40 acres are 1.999 pints an acre.
TEST_F(recommendation, keeps_a_total_that_was_typed_before_the_acres) {
  // With 0 acres a total has no rate, so RA stays empty and the total waits as typed. When the
  // acres arrive the rate is worked out from it, and the total isn't worked out anew from that
  // rate, which would make it 9.995.
  EXPECT_EQ(company.play("open AGRONOTE\nenter M-CORN\ngo DI\nenter 10\ngo NA\nenter 0\ngo LA:1\n"
                         "enter A-CORN\ngo TQ:1\nenter 9.999\nexpect TQ:1 = 9.999\nexpect RA:1 empty\n"
                         "go NA\nenter 40\nexpect RA:1 = 1.999\nexpect TQ:1 = 9.999\n"
                         "press F10\nexpect CR empty\npress F2\nexpect TQ:1 = 9.999\n"),
            "");
}

// Corn that is harvested on the 46th day has 21 days to go after 2 pints of A-CORN, and 7 after one.
TEST_F(recommendation, warns_of_the_harvest_before_it_is_filed_whatever_was_typed_last) {
  // Spraying at TODAY+30 leaves fewer than the 21 days of 2 pints, but more than the 7 of one.
  // With type and F10 the value is filed straight from the field, without Enter. The warning must
  // come then as well and hold the cursor there; a second F10 files it all the same.
  EXPECT_EQ(
      company.play("open AGRONOTE\nenter M-CORN\ngo DI\nenter 10\ngo LA:1\nenter A-CORN | 2\n"
                   "message Days to harvest: 21\ngo AD\nenter TODAY+30\nmessage Harvest is too soon\n"
                   "go RA:1\nenter 1\nmessage Days to harvest: 7\ngo RA:1\ntype 2\npress F10\n"
                   "message Harvest is too soon\nexpect at RA:1\npress F10\nexpect CR empty\n"
                   "press F2\nexpect RA:1 = 2.000\ngo RA:1\ntype -1\npress F10\nmessage can't be below 0\n"
                   "enter 2\nmessage Harvest is too soon\ngo AD\ntype TODAY+40\npress F10\n"
                   "message Harvest is too soon\npress F10\nexpect CR empty\n"),
      "");
}

// Nothing is sprayed against the aphids. A rate lacks its label.
TEST_F(recommendation, keeps_a_pest_without_a_label_and_files_no_rate_without_one) {
  EXPECT_EQ(
      company.play("pass nformation\nopen AGRONOTE\nenter M-CORN\ngo LA:1\nenter D-ANY | 1\ngo PE:3\n"
                   "enter APHID\ngo RA:4\nenter 2\npress F10\nmessage A label must be specified\nanswer\n"
                   "expect at LA:3\nenter D-ANY\npress F10\nexpect CR empty\npress F2\n"
                   "expect PE:2 = Aphids\nexpect RA:3 = 2.000\n"),
      "");
}

TEST_F(recommendation, has_its_rates_again_when_the_field_was_a_wrong_one) {
  // Marks the whole crop code, so that the next one typed replaces it. On the way back to the corn
  // the dose has to return without being typed: 2 pints on 40 acres are 10 gallons, and at 42.50 a
  // gallon cost 10.625 an acre, shown as 10.63.
  const std::string retype = "go CR\npress Home Shift+End\n";
  EXPECT_EQ(company.play("open AGRONOTE\nenter M-CORN\ngo DI\nenter 10\ngo LA:1\nenter A-CORN | 2\n"
                         "message Days to harvest\n" +
                         retype + "enter V-ALFALFA\nmessage is not listed for Alfalfa\npress F10\n" +
                         "message is not listed for Alfalfa\n" + retype +
                         "enter M-CORN\nexpect RA:1 = 2.000\nexpect TQ:1 = 10.000\nexpect CC = 10.63\n"),
            "");
}

TEST_F(recommendation, picks_from_lists_and_is_found_by_its_plant) {
  // The crop and the pest are picked from lists instead of typed in full. The search is written in
  // small letters and must still find "Alfalfa, second cutting". It gives R101, though the corn
  // was filed after it, and then ends, because the corn doesn't match.
  ASSERT_EQ(company.play(R"(open AGRONOTE
type *
press Down Enter
expect PL = Alfalfa, second cutting
go DI
enter 25
go LA:1
enter C-ALFALFA
go PE:1
enter a
press Down Enter
expect PE:1 = Alfalfa weevil
press F10
expect CR empty
enter M-CORN
press F10
expect CR empty
click PL
press F4
message Search for
answer alfalfa*
press F2
expect IN = R101
press F2
message At beginning of file)"),
            "");
}

// 13 acres take 3.25 gallons of A-CORN at 2 pints; 12 are too many.
TEST_F(recommendation, has_cost_and_pest_of_a_label_that_lacked_water_at_first) {
  // Without water A-CORN is held up at first, with D-ANY's data already on the line. Once there is
  // water, the pest and the price must be those of A-CORN. 12 gallons would be more than 7 pints
  // an acre, so the rate stops at 2.000, and 3.25 gallons at 42.50 on 13 acres are 10.63 an acre.
  EXPECT_EQ(company.play("pass Label Information\npass requires dilution\nopen AGRONOTE\nenter M-CORN\n"
                         "go NA\nenter 13\ngo LA:1\nenter D-ANY\ngo LA:1\nenter A-CORN\ngo DI\nenter 10\n"
                         "go TQ:1\nenter 12\nexpect RA:1 = 2.000\nexpect TQ:1 = 3.250\n"
                         "expect PE:1 = Aphids\nexpect UC:1 = 42.50\nexpect CC = 10.63\n"),
            "");
}

// Three pints of A-CORN would be too much beside the B-CORN.
TEST_F(recommendation, asks_nothing_about_a_line_that_goes) {
  // Ctrl+G doubles the line with 1.5 pints, and Ctrl+Delete takes one of the two away before
  // anybody is asked about it. One A-CORN for 7.97 and the B-CORN for 2.45 remain, which is the
  // expected 10.42.
  EXPECT_EQ(company.play("pass Label Information\nopen AGRONOTE\nenter M-CORN\ngo DI\nenter 10\ngo LA:1\n"
                         "enter A-CORN | 1.5 | B-CORN | 4\ngo LA:1\npress Ctrl+G Ctrl+Delete\n"
                         "expect LA:2 = B-CORN\nexpect CC = 10.42\npress F10\nexpect CR empty\n"),
            "");
}

// Fourteen days must lie between two uses of A-CORN, and twenty do.
TEST_F(recommendation, is_corrected_when_the_label_was_used_again_much_later) {
  char later[12];
  // The buffer has room for the eight digits and the closing zero.
  date_day_to_mmddyyyy(today() + 20, later);
  const std::string used = "go CR\nenter M-CORN\ngo DI\nenter 10\ngo LA:1\nenter A-CORN | 1\n";
  // F2 twice goes back past the newer recommendation to R101. When its acres are corrected, the
  // later use lies 20 days ahead of it, and that distance has to count just as one in the past
  // would.
  EXPECT_EQ(company.play("pass Label Information\nopen AGRONOTE\n" + used +
                         "press F10\nexpect CR empty\ngo AD\nenter " + later + "\n" + used +
                         "press F10\nexpect CR empty\npress F2 F2\nexpect IN = R101\ngo NA\nenter 38\n"
                         "press F10\nexpect CR empty\n"),
            "");
}

// Nobody was asked when either was typed: the other one wasn't filed yet.
TEST_F(recommendation, is_held_against_one_that_a_colleague_has_filed_meanwhile) {
  const std::string typed = "open AGRONOTE\nenter M-CORN\ngo DI\nenter 10\ngo LA:1\nenter A-CORN | 1\n";
  // The same label is typed on two forms that are open at once. The upper one is filed and closed,
  // and only the F10 on the lower one can find it. N then leaves that form open at the label.
  EXPECT_EQ(company.play("pass Label Information\n" + typed + typed +
                         "press F10\nexpect CR empty\nclose\nexpect CR = M-CORN\npress F10\n"
                         "message for this label is 14 days\nanswer N\nexpect at LA:1\n"),
            "");
}

// The cursor stays with the rate, until he goes to change the day.
TEST_F(recommendation, warns_when_harvest_is_too_near) {
  char soon[12], later[12];
  date_day_to_mmddyyyy(today(), soon);
  date_day_to_mmddyyyy(today() + 6, later);
  // The warning must not lock the cursor in: it stays at the rate, but AD can still be reached,
  // and with today's date the recommendation is filed.
  ASSERT_EQ(
      company.play("open AGRONOTE\nenter V-ALFALFA\ngo DI\nenter 25\ngo AD\nenter " + std::string(later) +
                   "\ngo LA:1\nenter C-ALFALFA | 1\nmessage DANGER\nexpect at RA:1\ngo AD\nexpect at AD\n"
                   "enter " +
                   soon + "\npress F10\nexpect CR empty"),
      "");
}

// Whoever sprays that chemical posts the field. A notice that was typed stays.
TEST_F(recommendation, asks_for_a_notice_as_long_as_a_line_needs_one) {
  // BQ goes to Y with C-GROUND and back to N with D-ANY, as long as it was filled in. The typed Y
  // then survives a change of the rate. In the second half C-GROUND lacks water when it is
  // entered, so its notice can't come at once; it has to be there when the water is put right and
  // the record is filed.
  EXPECT_EQ(company.play(R"(
pass nformation
open AGRONOTE
enter M-CORN
go DI
enter 25
go AM
enter G
go LA:1
enter C-GROUND
go RA:1
enter 1.000
expect BQ = Y
go LA:1
press Home Shift+End
enter D-ANY
expect BQ = N
go BQ
press Home Shift+End
enter Y
go RA:1
press Home Shift+End
enter 0.500
expect BQ = Y
press F10
expect CR empty
enter M-CORN
go AM
enter G
go DI
enter 1
go LA:1
enter D-ANY | 1.000
go LA:1
press Home Shift+End
enter C-GROUND
message requires dilution
answer
go DI
press Home Shift+End
enter 25
press F10
expect CR empty
press F2
expect BQ = Y
)"),
            "");
}

TEST_F(recommendation, rounds_to_containers_only_as_far_as_the_label_goes) {
  // Leaves the rate with Tab, so the question about containers comes from going on to the next
  // field. Both cases below share these keys and differ only in acres.
  const char* const dose =
      "go AM\nenter G\ngo DI\nenter 10\ngo LA:1\nenter A-CORN\ntype 1\npress Tab\nmessage Containers "
      "required\n";
  // A pint on 40 acres is 5 gallons. On one acre it is 0.125, and even a single gallon there would
  // be 8 pints where A-CORN allows 2, so the total stays as it is. A rate below 0 is refused and
  // leaves the field empty.
  ASSERT_EQ(company.play(std::string("open AGRONOTE\nenter M-CORN\n") + dose +
                         "expect TQ:1 = 5.000\npress F6\nenter M-CORN\ngo NA\nenter 1\n" + dose +
                         "expect RA:1 = 1.000\nexpect TQ:1 = 0.125\n"
                         "go RA:1\ntype -1\npress Enter\nmessage can't be below 0\nexpect RA:1 empty"),
            "");
}

TEST_F(recommendation, data_comes_from_the_folder_beside_the_company) {
  // The folder is emptied first, so the one record that is counted can only come from the pest.csv
  // written here.
  std::filesystem::remove_all(company.folder / "agro");
  std::filesystem::create_directory(company.folder / "agro");
  std::ofstream(company.folder / "agro/pest.csv") << "id,name\nMITE,Mites\n";
  ASSERT_EQ(company.play("type import\npress Enter\nmessage 1 records were written\nanswer"), "");
  EXPECT_TRUE(find(pest::table, "MITE"));
}

TEST_F(recommendation, data_is_imported_but_for_bad_lines) {
  // The address is kept to see that the import changes the label in its place. Records that point
  // to it would otherwise lose it.
  const mlDMA known = head_of(find(label::table, "A-CORN").get())->address;
  const std::filesystem::path folder = company.folder / "agro";
  std::ofstream(folder / "label.csv")
      << "\xEF\xBB\xBFid,chem,max_rate,flags,notes\r\n"
         "A-CORN,SAMPLE-A,2.5,any_crop,\"!Keep away from \"\"bees\"\", {always}\"\r\n"
         "NEW,NOBODY,1,,\r\n"
         "\r\n"
         "SECOND,SAMPLE-A,1.2345,,\r\n"
         "THIRD,SAMPLE-A,1,harmless,\r\n";
  // Clears what was shown before, so that told has only the messages of this import. The answer is
  // laid ready beforehand because the message comes up inside the call.
  take_shown();
  answer_next("");
  EXPECT_EQ(import_agrodata(company.open(), folder / ""), 1);
  const std::vector<shown_text> told = take_shown();
  // back() may not be called on an empty vector, so the test has to stop here if nothing was
  // shown.
  ASSERT_FALSE(told.empty());
  EXPECT_EQ(told.back().text,
            "These lines were left out:\n\n"
            "agro/label.csv, line 3: unknown chem NOBODY\n"
            "agro/label.csv, line 5: 1.2345 has more than 3 decimals\n"
            "agro/label.csv, line 6: unknown flag harmless");
  const record_ptr changed = find(label::table, "A-CORN");
  EXPECT_EQ(head_of(changed.get())->address, known);
  // Rates are held in thousandths: 2.5 becomes 2500, and a fourth decimal as in 1.2345 has no
  // place.
  EXPECT_EQ(fixed_int(changed.get(), label::fixed::most_rate), 2500);
  EXPECT_EQ(fixed_int(changed.get(), label::fixed::interval), 14);  // its column isn't in the file
  EXPECT_EQ(text_in(changed.get(), label::text::notes), "!Keep away from \"bees\", (always)");

  // Above the last band of rates, that one's days count.
  company.close();
  EXPECT_EQ(company.play("open AGRONOTE\nenter M-CORN\ngo DI\nenter 10\ngo LA:1\nenter A-CORN | 2.5\n"
                         "message Days to harvest: 21"),
            "");

  // One unknown column stops the whole file. The line for A-CORN would be good by itself, but
  // nothing is written.
  std::ofstream(folder / "label.csv") << "id,max_rate,colour\nA-CORN,1,red\n";
  EXPECT_EQ(import_agrodata(company.open(), folder / ""), 0);
  // Columns without a name are passed over. The line for NEW is left out, as a new label needs a
  // chem, while the known A-CORN can do without that column.
  std::ofstream(folder / "label.csv") << "id,section18_to,,\nNEW,,,\nA-CORN,9/30/2027,,\n";
  EXPECT_EQ(import_agrodata(company.open(), folder / ""), 1);
  EXPECT_EQ(fixed_int(find(label::table, "A-CORN").get(), label::fixed::last_day),
            date_text_to_day("09302027"));
  // Takes the messages of both imports above at once: the first belongs to the unknown column and
  // the last to the missing chem.
  const std::vector<shown_text> later = take_shown();
  EXPECT_EQ(later.front().text,
            "These lines were left out:\n\nagro/label.csv, line 1: there is no column \"colour\"");
  EXPECT_EQ(later.back().text,
            "These lines were left out:\n\nagro/label.csv, line 2: NEW is new, and has no chem");

  // Whoever has many to mend finds all of them in a file.
  std::string many = "id,max_rate\n";
  for (int n = 0; n < 300; ++n) many += "NEW" + std::to_string(n) + ",1\n";
  std::ofstream(folder / "label.csv") << many;
  EXPECT_EQ(import_agrodata(company.open(), folder / ""), 0);
  EXPECT_NE(take_shown().back().text.find("... and 290 more. All are in\n"), std::string::npos);
  EXPECT_TRUE(read_whole((folder / "left out.txt").string(), 1 << 20)
                  .ends_with("agro/label.csv, line 301: NEW299 is new, and has no chem\r\n"));

  // Of a liquid it is pounds in a gallon, also where the file doesn't say again what the chemical is.
  std::filesystem::remove(folder / "label.csv");
  // The file has no more than the number, so the import must look up in the record that SAMPLE-A
  // is a liquid. Conversions are held in hundredths: 4.5 becomes 450.
  std::ofstream(folder / "chem.csv") << "id,conversion\nSAMPLE-A,4.5\n";
  EXPECT_EQ(import_agrodata(company.open(), folder / ""), 1);
  EXPECT_EQ(fixed_int(find(chem::table, "SAMPLE-A").get(), chem::fixed::conversion), 450);
}

TEST_F(recommendation, is_completed_though_its_label_has_changed_and_expired) {
  ASSERT_EQ(company.play("open AGRONOTE\nenter M-CORN\ngo DI\nenter 10\nenter A-CORN | 1\n"
                         "message Label Information\npress F10\nexpect CR empty"),
            "");
  // Against this label the filed pint breaks three rules: it is expired, allows only half a pint
  // and asks for 25 gallons of water where 10 were given.
  std::ofstream(company.folder / "agro/label.csv")
      << "id,flags,rates,max_rate,dilution\nA-CORN,expired,,0.5,25\n";
  EXPECT_EQ(import_agrodata(company.open(), company.folder / "agro/"), 1);
  company.close();
  // A recommendation that was already filed isn't held up by the changed label, neither for its
  // completion nor for new acres. The rate stays at 1.000 and isn't cut to 0.5, and 38 pints are
  // 4.750 gallons.
  EXPECT_EQ(
      company.play("open AGRONOTE\npress F2\nclick Notes\ngo CD\nenter 01152026\npress F10\nexpect CR empty\n"
                   "press F2\nexpect LA:1 = A-CORN\ngo NA\nenter 38\npress F10\nexpect CR empty\n"
                   "press F2\nexpect RA:1 = 1.000\nexpect TQ:1 = 4.750\n"),
      "");
}

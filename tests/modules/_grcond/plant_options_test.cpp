// What a company's options, its firm and a user's rights change on sheets.
#include "rightskit/rightskit.h"
#include "seed_plant.h"

namespace {

// Plays scripts of keystrokes and expectations against a seeded company; an empty string from play
// means that all went as told. One test goes through a table of settings, the other signs on a
// clerk with narrow rights. Both write their settings straight to the company's database and close
// it before the script that depends on them is played.
const std::string cleans = "open PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 1000\n";

struct option {
  const char *keyword, *value;
  std::string steps;
};

TEST(plant, does_as_its_options_and_its_firm_say) {
  const std::string load = "open RECEIVER\ngo IT:1\nenter WHT88.W2 | 10000 | 4000\n";
  // With DOCKEXCESSMOISTURE at N the 10 in DK:1 takes nothing off: 10000 less 4000 stays 6000.
  const option all[] = {
      {"COATGL", "5040", "open PROCESS\nenter 2\ngo IF:1\nenter ALF301.A26\nexpect G1:1 = 5040\n"},
      {"PDGL", "6000",
       "open PROCESS\nenter PD\ngo IF:1\nenter ALF301.A26\nexpect G1:1 = 6000\ngo IT:1\nenter ALF301.A25\n"
       "expect G4:1 = 5300\n"},
      {"INDIRTGL", "5100", load + "expect G4:1 = 5100\n"},
      {"DOCKEXCESSMOISTURE", "N", load + "go DK:1\nenter 10\nexpect QT:1 = 6000\n"},
      {"CLEANCHARGEUSEINDIRT", "Y",
       cleans + "click Charges\ngo TI\nenter 400\ngo CW:1\ntype +\nexpect CW:1 = 1000\n"},
      {"BILLCLEANING", "N", cleans + "expect CD:1 empty\nexpect TC empty\n"},
      {"MEMBERCLEANINGINCOME", "4020", "open PROCESS\nexpect CR = 4020\n"},
      {"BLENDADJGL", "5100", "open BLEND\ngo IF:1\nenter ALF301.A26\nexpect G1:1 = 5100\n"},
      {"FIRM CODE", "DRUMBAL", cleans + "expect G1:1 empty\nexpect G2:1 = 1210\n"},
      {"FIRM CODE", "KESTOVARN", "open PROCESS\nenter 8\nexpect FL = 3\n"},
      {"FIRM CODE", "DALVERSTONE", "open PROCESS\nenter 0\nexpect DE = Blend\n"},
  };
  for (const auto& [keyword, value, steps] : all) {
    // Made anew for each row, so that no setting reaches the next one; three rows set FIRM CODE.
    sample_company plant("seed");
    ASSERT_TRUE(put_setting(plant.open(), keyword, value));
    plant.close();
    EXPECT_EQ(plant.play(steps), "") << keyword;
  }
}

TEST_F(seed_plant, shows_and_moves_for_a_clerk_what_he_may_see_and_where_he_works) {
  // P501 has to be filed before the limits are set, because the clerk looks for it below.
  ASSERT_EQ(
      company.play("open PROCESS\nenter X\ngo IF:1\nenter ALF301.A26 | 10\ngo IT:1\nenter ALF301.A25 | 10\n" +
                   filed),
      "");
  const int db = company.open();
  ASSERT_TRUE(sign_on("ANNA", "secret"));
  ASSERT_TRUE(put_setting(db, "LIMITLOCATION", "WH2"));
  ASSERT_TRUE(
      put_user({"HANK",
                "",
                {area::inventory, area::seed},
                {{area::inventory, right_to::processing, may::open | may::file | may::own_salesman_only}},
                true},
               "secret"));
  company.close();
  // P501 is kept from him both by its number and when he searches with F3. He may begin a sheet of
  // his own, but WH3 is refused since only WH2 is allowed.
  EXPECT_EQ(
      company.play(
          "open PROCESS\ngo PN\nenter P501\nmessage not authorized to view\nanswer\n"
          "press F3\nmessage no more matches\nanswer\n"
          "enter 7\ngo IF:1\nenter ALF301.A26\ngo FLO:1\nenter WH3\nmessage limited to location(s) WH2\n",
          "HANK"),
      "");
}

}

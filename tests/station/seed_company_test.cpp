// The company of a seed firm: what tells it from a standard one.
#include <gtest/gtest.h>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/seed_invoice.h"
#include "tables/variety.h"
#include "tests/fixtures/session.h"

// An empty result from play means that the script went as written. JN is opened after the refusal
// of IC to show that the station goes on working once the message is answered.
TEST(seed_company, opens_with_its_own_menu_and_keeps_out_what_is_made_for_others) {
  sample_company company("seed");
  EXPECT_EQ(company.play("expect menu\n"
                         "open IC\n"
                         "message The screen IC isn't made for the company of a seed firm.\n"
                         "answer\n"
                         "open JN"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Orders read them in this form.
TEST(seed_company, sets_up_which_treatments_fit_which_seed) {
  sample_company company("seed");
  // The screen is opened a second time after F10, so the expected texts come from what was filed
  // and not from what was typed. They come back as capitals in the specie lines, and the meaning
  // has its code put in front.
  EXPECT_EQ(company.play("open TREATMENTS\n"
                         "enter CORN | | | | | FS,FSI\n"
                         "go SPECIE:2\n"
                         "enter ; as of this season\n"
                         "go CODE\n"
                         "enter FS | Fungicide, red\n"
                         "press F10\n"
                         "open TREATMENTS\n"
                         "expect SPECIE:2 = ; AS OF THIS SEASON\n"
                         "expect MEANING = FS; - Fungicide, red"),
            "");
  char list[1000];
  get_module_list(company.open(), "KO", "TR", 0, nullptr, list, sizeof list - 1);
  // The byte FE parts the entries, and an end entry stands between the species and the codes. The
  // literal is broken before FS because F would be read as a further digit of the escape.
  EXPECT_STREQ(list,
               "CORN|||||FS,FSI\xFE; AS OF THIS SEASON\xFE;end\xFE"
               "FS|FS; - Fungicide, red");
}

TEST(seed_company, has_tables_of_its_own_and_never_works_together_with_a_standard_one) {
  sample_company seed("seed"), standard;
  const int db = seed.open();
  EXPECT_TRUE(seed_mode());
  // Reads the tables anew at each call, so the same slot can be looked at again after the
  // companies have changed.
  const auto entry = [&](table_slot slot) { return get_global_record()->tables[slot][db]; };
  EXPECT_TRUE(entry(T_LOT).number);
  EXPECT_TRUE(entry(T_ITEM).index[variety::index::specie]);
  EXPECT_TRUE(entry(T_INVOICE).index[seed_invoice::index::variety_lot]);

  // Clears earlier messages, so that the one counted below is the refusal.
  take_shown();
  // A refused switch returns the company that was open before, and the standard one isn't left
  // open.
  EXPECT_EQ(switch_company(standard.file.c_str(), ""), db);
  ASSERT_EQ(take_shown().size(), 1u);
  EXPECT_EQ(find_database(standard.file.c_str()), 0);
  // The seed company has to be closed before a standard one can be opened.
  seed.close();

  standard.open();
  EXPECT_FALSE(seed_mode());
  EXPECT_EQ(entry(T_LOT).number, 0);
}

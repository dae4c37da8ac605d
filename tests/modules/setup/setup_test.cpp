// The screens that set a company up, used as their users do; and that passwords stay secret.
#include <gtest/gtest.h>
#include <sstream>
#include "bookkit/bookkit.h"
#include "forex/forex.h"
#include "levycalc/levycalc.h"
#include "rightskit/rightskit.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/defaults.h"
#include "tests/fixtures/session.h"
#include "textops/textops.h"

namespace {

// Drives the setup screens by scripts, mostly as the administrator and at times as a user with
// fewer rights, and then reads back settings, users and rates to see what was really stored.
// Several tests open the same screen twice, one above the other, to play two people who edit at
// once. Many scripts address lines of a form by number and so depend on the sample company's
// contents and their order. Each test has a company of its own, so what one files doesn't reach
// the next.
struct setup : testing::Test {
  sample_company company;
  // The empty second part passes over the full name, which stays as it is; the password is typed
  // twice.
  static constexpr char gives_petra_a_password[] = "open USERS\nenter petra | | secret | secret\n";

  // Of all files in the company's folder but the scripts.
  std::string files_that_hold(const char* text) const {
    // The names are strung together without a separator. Empty means that no file holds the text,
    // and a comparison with one name also fails when a second file holds it.
    std::string found;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(company.folder)) {
      // The scripts contain whatever is typed, passwords too, so they would be found every time.
      // For them and for folders the path is empty, the stream doesn't open, and nothing is
      // searched.
      std::ifstream in(entry.is_regular_file() && entry.path().extension() != ".script" ? entry.path() : "");
      std::ostringstream bytes;
      bytes << in.rdbuf();
      // The files may be binary: memmem goes by length and searches on past zero bytes, where
      // strstr would stop at the first one.
      if (memmem(bytes.view().data(), bytes.view().size(), text, std::strlen(text)))
        found += entry.path().filename();
    }
    return found;
  }
};

TEST_F(setup, screens_refuse_who_lacks_the_right_and_take_who_was_given_it) {
  ASSERT_EQ(company.play(std::string(gives_petra_a_password) + R"(
      click Rights
      click OWN:16
      message This right isn't asked for here
      expect OWN:16 empty
      click EDIT:16
      press Up Ctrl+Z
      press F10
      expect @ = PETRA is filed.
      enter Newmann | Nora New
      go USER
      press Home Shift+End
      enter Newman
      go PW
      enter one | two
      press F10
      message The passwords are not the same
      answer
      expect PW empty
      press F9
      message Abandon your changes
      answer Y
      expect menu)"),
            "");
  // RATES opens because of the one right Petra was given above; the seven screens in the loop must
  // each refuse her and lead back to the menu.
  std::string steps = "open RATES\npress F9\nexpect menu\n";
  for (const char* screen : {"USERS", "DEFAULTS", "SETTINGS", "PERIOD", "SERIES", "TAXES", "STATION"})
    steps += "open " + std::string(screen) + "\nmessage You don't have the right\nanswer\nexpect menu\n";
  steps += "open NV\nclick Costs\ngo UC:1\ntype 7\nexpect UC:1 empty\n";  // she sees no balances
  // A screen that is refused to a field tells so in front of the invoice, which waits for it.
  steps += "click Sale\ngo AC:1\npress F1\nmessage You don't have the right\nanswer\nexpect screen NV\n";
  EXPECT_EQ(company.play(steps, "PETRA"), "");
}

TEST_F(setup, who_is_deleted_authorises_no_payments_any_more) {
  ASSERT_EQ(company.play("open USERS\nenter june\npress F8\nmessage Delete the user JUNE\nanswer Y\n"
                         "expect @ = JUNE is deleted."),
            "");
  company.open();
  char users[100];
  // AUTHORIZEPAYMENT keeps its own list of users, so deleting a user has to take the name out of
  // there as well.
  get_setting(nullptr, -1, "AUTHORIZEPAYMENT", users);
  EXPECT_STREQ(users, "ANNA");
}

TEST_F(setup, who_may_file_invoices_may_sell_goods_until_an_administrator_takes_inventory_off) {
  ASSERT_EQ(company.play("open USERS\nenter TILDA | | secret | secret\nclick Rights\ngo OPEN:1\npress F5\n"
                         "expect @ = Inventory was ticked, too.\npress F10\nexpect @ = TILDA is filed."),
            "");
  // Tilda was given no right to inventory by hand, only the one that came along with the invoices.
  // Two rakes at 20.00 make the 40.00.
  ASSERT_EQ(company.play("open NV\nenter BAKER\ngo QO:1\nenter 2 | RAKE\nexpect SU = 40.00\npress F10\n"
                         "expect NM empty",
                         "TILDA"),
            "");
  // The same key that ticked inventory by itself before must leave it off once it was cleared by
  // hand, though further rights are ticked after that.
  EXPECT_EQ(company.play(R"(
      open USERS
      enter tilda
      click STOCK
      click Rights
      click OPEN:2
      go OPEN:4
      press F5 F10
      expect @ = TILDA is filed.
      enter tilda
      expect ORDERS = X
      expect STOCK empty)"),
            "");
}

TEST_F(setup, a_new_user_begins_with_his_password_whatever_page_the_last_one_was_left_on) {
  // F6 is pressed while the rights are showing. Unless the form turns back to its first page, the
  // name and passwords of OTTO have no fields to go to.
  EXPECT_EQ(company.play("open USERS\nenter june\nclick Rights\npress F6\nenter OTTO | | secret | secret\n"
                         "click Rights\nclick OPEN:7\npress F10\nexpect @ = OTTO is filed."),
            "");
}

TEST_F(setup, a_right_is_asked_for_again_at_filing_and_an_administrator_remains) {
  // Anna can't be deleted while she is the only administrator. Once Petra is one too, Anna may
  // give up the right, and from then on her own filing on this still open screen is refused.
  ASSERT_EQ(company.play(R"(
      open USERS
      enter anna
      press F8
      message Delete the user ANNA
      answer Y
      message The company needs an administrator
      answer
      press F6
      enter petra | | secret | secret
      click ADMIN
      press F10
      enter anna
      click ADMIN
      press F10
      enter anna
      click ADMIN
      press F10
      message You don't have the right
      answer)"),
            "");
  company.open();
  EXPECT_FALSE(all_users()[0].areas[0] & area::administrator);
}

TEST_F(setup, defaults_period_and_series_are_filed) {
  // Each refused value is put right on the same form, so the later F10 also files what was typed
  // before the refusal. The number 900 lies below the 1001 already reached and is taken only after
  // a Y.
  ASSERT_EQ(company.play(R"(
      open DEFAULTS
      go TERMS
      enter 2%10,net 45 | 82.5
      press F10
      message between 0 and 65 percent
      answer
      enter 8.25
      go COSTING
      enter av
      go AC:2
      enter 2100
      go AC:1
      enter 1020
      press F10
      message This is no receivable account
      answer
      enter 1100
      go AC:10
      press Delete Enter F10
      message from Inventory to Cost of goods sold
      answer
      enter 5040
      press F10
      open DEFAULTS
      expect AC:2 = 2100
      expect COSTING = AVERAGE
      press F9
      open PERIOD
      enter 01012028 | 12312027
      press F10
      message The period can't end before it begins
      answer
      enter 01312028
      press F5
      click LOCK
      press F10
      open SERIES
      enter 900 | W1
      go NEXT:2
      enter 999999999999
      press F10
      message Sales invoices have reached 1001
      answer Y
      expect menu)"),
            "");
  const int db = company.open();
  // The tax rate is stored with four decimals and no point, so 8.25 becomes 82500. The terms come
  // back in capitals, and AVERAGE is stored as 3.
  EXPECT_EQ(default_text(db, defaults::settings::sales_terms) + " " +
                default_text(db, defaults::settings::tax_rate) + " " +
                default_text(db, defaults::settings::costing),
            "2%10,NET 45 82500 3");
  std::uint16_t last;
  // January was typed, then F5 moved the period on by a month. The last day is the 29th because
  // 2028 is a leap year.
  EXPECT_EQ(current_period(&last), date_text_to_day("02012028"));
  EXPECT_EQ(last, date_text_to_day("02292028"));
  EXPECT_TRUE(setting_is_on("LOCK PERIOD"));
  std::string numbers;
  // A value for the whole company is followed by a blank and one for a single workstation by "
  // own". So 900 and W1 give "900 W1 own", and the other modules add nothing.
  for (const module_setting& s : module_settings(db))
    numbers += s.module == "nv" ? s.value + (s.workstation.empty() ? " " : " own") : "";
  EXPECT_EQ(numbers, "900 W1 own");
}

TEST_F(setup, rates_and_tax_places_are_checked_and_filed) {
  // The refused tax rate 0.055 would be a twentieth of a percent: rates are typed as percentages,
  // so 5.5 is what is meant.
  ASSERT_EQ(company.play(R"(
      open RATES
      go CODE:3
      enter cad | 01012026 | 0.712345
      press F10
      message CAD has two rates for this day
      answer
      enter 01012070
      press F10
      open TAXES
      go TAX:4
      enter wi | wisconsin | | | | 0.055 | 2110
      press F10
      message A state has two letters
      answer
      enter wi
      press F10
      message typed as 6, not as 0.06
      answer
      enter 5.5
      press F10
      expect menu)"),
            "");
  const int db = company.open();
  std::int64_t cents = 1000000;
  // The amount is converted in place. One million at 0.712345 gives 712345, so every decimal of
  // the rate shows in the result.
  fx_convert(db, date_text_to_day("01012070"), "CAD", &cents, fx::to_home);
  EXPECT_EQ(cents, 712345);
  const std::vector<tax_place> places = tax_places(db);
  // Ends the test here if the fourth place is missing, since places[3] is read next.
  ASSERT_EQ(places.size(), 4u);
  // 5.5 percent is stored as 55000. The account is compared with that of the place before it, so
  // the test needn't know how 2110 is stored.
  EXPECT_EQ(std::tie(places[3].state, places[3].rate, places[3].account[0]),
            std::tuple("WI", 55000, places[2].account[0]));
}

TEST_F(setup, an_option_that_names_an_account_names_one_that_there_is) {
  // The keyword is checked before a value is typed: should the options ever move, the script stops
  // there and doesn't fill in another one. A profit center is named with its point, so .10 is
  // taken where 1255 isn't.
  EXPECT_EQ(company.play(R"(
      open SETTINGS
      expect KEYWORD:13 = WIP G/L
      go VALUE:13
      press Home Shift+End
      enter 99999
      press F10
      message There is no account 99999
      answer
      expect at VALUE:13
      press Home Shift+End
      enter 1255.10
      expect KEYWORD:23 = DEFAULT CENTRE
      go VALUE:23
      enter 1255
      press F10
      message There is no profit center 1255
      answer
      press Home Shift+End
      enter .10
      press F10
      expect menu)"),
            "");
}

TEST_F(setup, an_option_is_a_yes_or_no_or_a_figure_with_a_decimal_point) {
  // Lines are reached by counting: 25 and 22 down is 47; Enter goes on to 48, and two more down is
  // 50. Hours are typed in hundredths, so 8, 12 and 40 hours are 800/1200/4000.
  EXPECT_EQ(company.play(R"(
      open SETTINGS
      enter on
      press F10
      message CONFIRM REFILE takes Y or N
      answer
      enter yes
      go VALUE:4
      enter 3
      press F10
      message UNIT PRICE DECIMALS takes 2 or 4
      answer
      enter 4
      go VALUE:25
      press Down x22
      expect KEYWORD:47 = OVE
      enter 8/12/40
      press F10
      message hundredths of an hour
      answer
      enter 800/1200/4000
      press Down x2
      expect KEYWORD:50 = LABORCHARGE
      enter 62,50
      press F10
      message Decimals stand behind a point
      answer
      expect at VALUE:50
      press Home Shift+End
      enter 62.50
      press F10
      expect menu)"),
            "");
}

TEST_F(setup, a_company_changes_fields_and_adds_menu_entries) {
  // The form is opened after filing to see the changes at work: it begins at TI, and the field
  // made required stops the filing at OW. After F8 it begins at NU again.
  ASSERT_EQ(company.play(R"(
      open FIELDS
      enter job | ti
      click Places
      go PAGE:2
      enter 90
      press F10
      message no such page
      answer
      press Home Ctrl+Y
      go DW:2
      press Home
      type 99
      press F10
      message No screen is as large
      answer
      press Home Delete x2
      click Fields
      go CAPTION:2
      press End
      type s
      click REQUIRED:4
      press F10
      expect @ = JOB is filed. It opens like this from now on.
      open JOB
      expect at TI
      type A barn
      press F10
      message require data
      expect at OW
      press F9
      message Abandon your changes
      answer Y
      enter job
      expect CAPTION:2 = Titles
      press F8
      message Undo all changes
      answer Y
      open JOB
      expect at NU
      open OWNMENU
      enter Daily | | My bills
      type nonsense
      press F10
      message There is no screen, report or function nonsense
      answer
      press Home Shift+End
      type NV
      press F10
      message from the next sign-on
      answer)"),
            "");
  // A second play signs on anew, which the new menu entry needs before it shows. It is found
  // although it is typed in small letters.
  EXPECT_EQ(company.play("type my bills\npress Enter\nexpect screen NV"), "");
}

TEST_F(setup, what_a_company_wants_in_fields_holds_for_new_customers_and_leaves_stored_ones_alone) {
  // The usual text fills new customers only. BAKER, stored before the change, must still show an
  // empty country; if it were filled in on opening, it would get into old records with the next
  // filing.
  ASSERT_EQ(company.play(R"(
      open FIELDS
      enter ar
      go VALUE:8
      type USA
      click REQUIRED:12
      press F10
      expect @ = AR is filed. It opens like this from now on.
      enter nv
      go NEXT:8
      type TR
      go VALUE:20
      type 4040
      press F10
      message has to be typed
      answer
      press Home Shift+End Delete
      go VALUE:19
      type N
      press F10
      message lines of a document have no usual text
      answer
      press Home Shift+End Delete
      go CAPTION:22
      press PgDown x2
      go VALUE:53
      type 1.234
      press F10
      message can't hold 1.234
      answer
      press Home Shift+End
      type 5.00
      press F10
      expect @ = NV is filed. It opens like this from now on.
      enter ko
      click CAPTION:1
      expect at CAPTION:1
      press F9
      open AR
      expect COUNTRY = USA
      enter ZED | Zed Zimmer
      press F10
      message require data
      expect at PHONE
      type 319 555 0000
      press F10
      expect CODE empty
      expect COUNTRY = USA
      open NV
      expect CA = 5.00
      enter BAKER | 77
      expect at TR
      go NM
      press F1
      expect screen AR
      expect CODE = BAKER
      expect COUNTRY empty)"),
            "");
}

TEST_F(setup, a_field_has_a_usual_text_or_a_list) {
  // Choices are separated by bars. A list fills in nothing by itself, so FO begins empty, and Home
  // and Down pick the second choice, FEDEX. When the list is switched off, its choices must go
  // too, or the whole text with its bars would become the usual text of FO.
  EXPECT_EQ(company.play(R"(
      open FIELDS
      enter emp
      go VALUE:16
      press Home Shift+End
      type W
      press F10
      message can't have a usual text
      answer
      click More
      go LIST:16
      press F10
      expect @ = EMP is filed. It opens like this from now on.
      open EMP
      click Pay
      expect PERIOD = W
      press F9
      open FIELDS
      enter nv
      go CAPTION:22
      press PgDown
      go VALUE:41
      type UPS|FEDEX|PICKUP
      click More
      click LIST:41
      press F10
      open NV
      click Details
      expect FO empty
      go FO
      press Ctrl+Down Home Down Enter
      expect FO = FEDEX
      press F9
      message Abandon your changes
      answer Y
      enter nv
      click More
      go LIST:22
      press PgDown
      click LIST:41
      press F10
      open NV
      click Details
      expect FO empty)"),
            "")
      << "a list goes with its choices";
}

TEST_F(setup, a_list_that_somebody_else_has_changed_is_not_written_over) {
  // The second form shows IA, not the X that is only typed on the first. Once Y is filed from it,
  // the first form is out of date and its F10 is refused, but the X stays on it if the clerk
  // doesn't abandon it.
  EXPECT_EQ(company.play(R"(
      open TAXES
      type X
      expect TAX = X
      open TAXES
      expect TAX = IA
      type Y
      press F10
      expect TAX = X
      press F10
      message Somebody else has changed this list
      answer
      press Escape
      message Abandon your changes
      answer N
      expect TAX = X)"),
            "");
}

TEST(seed_setup, tells_that_nobody_will_be_asked_as_long_as_the_supervisor_has_no_password) {
  sample_company company("seed");
  const std::string limits =
                        "open SETTINGS\ngo VALUE:25\npress Down x112\n"
                        "expect KEYWORD:137 = OVERCREDITLIMITPASSWORD\n",
                    file = "press F10\n", filed = "expect menu\n";
  // The message only informs: the option is filed all the same and the menu follows. An N brings
  // no message, nor does a Y once the supervisor has a password.
  EXPECT_EQ(company.play(limits + "enter Y\n" + file + "message no supervisor password yet\nanswer\n" +
                         filed + limits + "press Down\nenter N\n" + file + filed +
                         "open DEFAULTS\npress F7\nmessage New supervisor\nanswer boss\nmessage again\n"
                         "answer boss\npress F9\n" +
                         limits + "press Down\nenter Y\n" + file + filed),
            "");
}

TEST(seed_setup, has_places_of_blends_and_accounts_of_card_payments) {
  sample_company company("seed");
  // COLD is marked dormant, so the list of places offers DRY first. On the next opening DRY has
  // also moved ahead of COLD, and when its line is deleted COLD moves up and keeps its mark.
  EXPECT_EQ(company.play(R"(
      open BLEND
      click Work
      go LF
      press Ctrl+Down
      message There is nothing to choose from yet
      answer
      press F9
      open CODES
      enter COLD | Cold room | X | DRY | Dry store | | DRY
      press F10
      message DRY stands here twice
      answer
      expect at CODE:3
      press Delete x3
      press F10
      expect menu
      open BLEND
      click Work
      go LF
      press Ctrl+Down Enter
      expect LF = DRY
      open CODES
      expect CODE:1 = DRY
      press Ctrl+Delete F10
      open CODES
      expect CODE:1 = COLD
      expect DORMANT:1 = X
      expect CODE:2 empty
      open CARDACCT
      enter 9999
      message Account not found
      answer N
      enter 1030
      press F10
      open CARDACCT
      expect FIRST = 1030)"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(setup, what_was_not_changed_on_a_form_is_not_written_back) {
  // The lower form of each pair was loaded before the upper one was filed, so it still holds old
  // values. Its own filing may write only the fields changed on it: the name in USERS, the lock
  // and the last day in PERIOD.
  ASSERT_EQ(company.play(R"(
      open USERS
      enter petra
      press End
      type -Berg
      open USERS
      expect USER empty
      enter petra
      click ACTIVE
      click Rights
      click FILE:1
      press F10
      press F9
      expect NAME = Petra Lindgren-Berg
      press F10
      press F9
      open PERIOD
      click LOCK
      go LAST
      enter 02292028
      open PERIOD
      expect LOCK empty
      enter 01012028 | 01312028
      press F10
      expect LOCK = X
      press F10
      expect menu)"),
            "");
  company.open();
  const user_account petra = all_users().back();
  // The name comes from the first form and the lost sign-on from the second; both must have
  // survived.
  EXPECT_EQ(std::tie(petra.full_name, petra.may_sign_on), std::tuple("Petra Lindgren-Berg", false));
  // It is enough that no entry for sales invoices allows filing; the entry itself may be gone or
  // still be there with other rights.
  for (const user_right& given : petra.rights)
    EXPECT_FALSE(given.function == right_to::sales_invoices && given.rights & may::file);
  std::uint16_t last;
  // The first day was filed by the second form, the last day by the first.
  EXPECT_EQ(current_period(&last), date_text_to_day("01012028"));
  EXPECT_EQ(last, date_text_to_day("02292028"));
}

// January is typed like any other month. For a late bill December is opened once more.
TEST_F(setup, the_open_period_moves_on_into_the_new_year_and_back) {
  // On 5 January 2027 a date typed without a year isn't simply given the current one: 0101 becomes
  // 2027, but 1201 becomes December 2026, the month just past.
  ASSERT_EQ(company.play(R"(
      today 01052027
      open PERIOD
      enter 12012026 | 12312026
      press F10
      open PERIOD
      enter 0101 | 0131
      expect FIRST = 01012027
      expect LAST = 01312027
      press F10
      open PERIOD
      enter 1201 | 1231
      press F10
      expect menu)"),
            "");
  company.open();
  std::uint16_t last;
  EXPECT_EQ(current_period(&last), date_text_to_day("12012026"));
  EXPECT_EQ(last, date_text_to_day("12312026"));
}

TEST_F(setup, passwords_reach_no_file_and_no_output) {
  // This script is meant to end in an error: no step awaits the message about the two different
  // new passwords. The report of that is kept, since it is the output in which a password might
  // show.
  const std::string said = company.play(R"(
      open SETTINGS
      enter y
      go CARD
      type Card-4711
      press F10
      open DEFAULTS
      press F7
      message New supervisor password
      answer Boss-4711
      message Type it again
      answer Boss-4711
      press F9
      open PASSWORD
      enter Wrong-4711 | Mine-4711 | Mine-4711
      message Your present password is wrong
      answer
      enter secret | Mine-4711 | Mine-4711
      expect menu
      open PASSWORD
      enter Mine-4711 | Mine-4711 | Other-4711
      enter Mine-4711)");
  // Makes sure that there was a report at all; an empty one would pass the next check without
  // proving anything.
  EXPECT_NE(said.find("The passwords are not the same"), std::string::npos) << said;
  // Every password here ends in -4711, so one search covers them all.
  EXPECT_EQ(said.find("-4711"), std::string::npos) << said;
  for (const char* typed : {"Boss-4711", "Mine-4711", "Wrong-4711", "Other-4711"})
    EXPECT_EQ(files_that_hold(typed), "");
  // The card password, unlike the others, may be stored as typed, but in this one file alone.
  EXPECT_STRCASEEQ(files_that_hold("Card-4711").c_str(), "company.secrets");
  const int db = company.open();
  // Shows that the passwords and the option were really filed; had they been refused, their
  // absence from the files would mean nothing.
  EXPECT_TRUE(check_supervisor_password(db, "Boss-4711") && setting_is_on("CONFIRM REFILE") &&
              sign_on("anna", "Mine-4711"));
  // Ends the session that the sign_on in the check above began.
  sign_off();
}

}

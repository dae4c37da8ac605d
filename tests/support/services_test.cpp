// Number series, sales tax, exchange rates and the list of users.
#include "bookkit/bookkit.h"
#include "composite_account.h"
#include "customhooks/customhooks.h"
#include "forex/forex.h"
#include "levycalc/levycalc.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/defaults.h"
#include "tests/fixtures/books.h"

namespace {

// Asking does not use a number up: B and a call without a workstation can both be offered 101. The
// result is copied into a std::string because the buffer ends with the call.
std::string offered(const char* workstation, int kind = 0) {
  char number[100];
  get_module_setting(0, "nv", "NV", kind, workstation, number);
  return number;
}

// The numbers are put under kind 1 but filed and offered under kind 0, and names match in either
// case. The 100 put for B turns out to be the shared series, for A falls back on it once its own
// is gone.
TEST_F(books, a_workstation_has_its_own_series_only_when_it_was_given_one) {
  ASSERT_TRUE(put_module_setting(db, "NV", "nv", 1, "B", "100") &&
              put_module_entry(db, {"nv", "nv", 1, "A", "A500"}));
  EXPECT_TRUE(series_filed(db, "nv", "nv", 0, "B", "100") && series_filed(db, "nv", "nv", 0, "a", "A500"));
  // Four answers are joined, yet the text has room for three numbers only, A501, 101 and 101, so
  // one of the calls has to give an empty text.
  EXPECT_EQ(offered("A") + offered("B") + offered(nullptr) + offered("A", 2), "A501101101");
  ASSERT_TRUE(put_module_setting(db, "nv", "nv", 0, "A", ""));
  EXPECT_EQ(offered("A"), "101");
}

// A filed number moves the series if it is the expected 1000 or a little ahead of it: 1099 is
// followed by 1100. The number 1100 is already too far ahead, 999 lies behind and X1000 has
// another prefix, so these leave 1000 on offer.
TEST_F(books, a_series_follows_only_numbers_just_ahead_of_it) {
  const std::pair<const char*, const char*> cases[] = {
      {"1000", "1001"}, {"1099", "1100"}, {"1100", "1000"}, {"999", "1000"}, {"X1000", "1000"}};
  for (const auto& [filed, next] : cases) {
    // Set back in each round, since a case that was followed has moved the series.
    put_module_setting(db, "nv", "nv", 0, "", "1000");
    series_filed(db, "nv", "nv", 0, "", filed);
    EXPECT_EQ(offered(""), next) << filed;
  }
}

// Rates are stored in millionths: 70000 is 0.07 and the default 10000 is 0.01. On day 46009 Ames
// still gets CITY, as NEW starts on 46010. A matching postal code beats the city, and its first
// five digits are enough.
TEST_F(books, the_most_precise_place_gives_the_tax_of_the_day) {
  const mlDMA tax = add_account("2100"), own_tax = add_account("2110");
  ASSERT_TRUE(put_default_text(db, defaults::settings::tax_rate, "10000"));
  ASSERT_TRUE(put_tax_places(db, {{"OLD", "OR", "", "", 0, 1, {tax}}, {"OLD", "OR", "", "", 0, 2, {tax}}}));
  // The last case has no ship_to and a buyer in OR but expects no place name, so neither of the
  // OLD places put before may be found any more.
  ASSERT_TRUE(put_tax_places(db, {{"ZIP", "IA", "", "50010", 0, 80000},
                                  {"NEW", "IA", "Ames", "", 46010, 75000, {tax}},
                                  {"CITY", "IA", "Ames", "", 0, 70000, {tax}},
                                  {"STATE", "IA", "", "", 46005, 60000}}));
  const mlDMA buyer = add_partner("ANNA");
  edit(buyer, [](record_buffer* r) { occ_put_text(r, name::text::state, 1, "OR"); });
  edit(link(buyer, name::value::customer), [&](record_buffer* r) {
    // This account is expected where the place found names none, as with STATE and ZIP, and where
    // no place is found at all.
    occ_put_value(r, ar::value::tax_account, 1, own_tax);
    occ_put_text(r, ar::text::tax_exempt, 1, "Resale");
    put_fixed_int(r, ar::fixed::exempt_until, 46009);
  });
  const struct {
    const char *city, *postal_code;
    std::uint16_t day;
    const char* name;
    double rate;
    mlDMA account;
  } cases[] = {{"AMES", "", 46009, "CITY", 0.07, tax},
               {"Ames", "", 46010, "NEW", 0.075, tax},
               {"Boone", "", 46009, "STATE", 0.06, own_tax},
               {"Ames", "50010-1234", 46010, "ZIP", 0.08, own_tax},
               {"Ames", "500101234", 46010, "ZIP", 0.08, own_tax},
               {nullptr, "", 46009, "", 0.01, own_tax}};
  for (const auto& c : cases) {
    const mlDMA ship_to = c.city ? add(name::table, {"TO", "", "", "", c.city, "ia", c.postal_code}) : 0;
    composite_account account;
    std::uint16_t exempt;
    char name[10];
    // The rate comes back in full even while the buyer is exempt, so both results have to be
    // looked at. The last exempt day, 46009, is included.
    EXPECT_DOUBLE_EQ(sales_tax_rate(db, buyer, ship_to, c.day, &account, &exempt, name, 9), c.rate);
    EXPECT_STREQ(name, c.name);
    EXPECT_EQ(account, composite_account{c.account}) << c.name;
    EXPECT_EQ(exempt, c.day <= 46009);
  }
}

struct currency : books {
  enum { date = 1, price, twin };
  void SetUp() override {
    books::SetUp();
    ASSERT_TRUE(
        put_exchange_rates(db, {{"EUR", 46010, 1500000}, {"EUR", 46000, 1250000}, {"XAU", 0, 2400000000}}));
  }
  void TearDown() override {
    fx_select("");
    books::TearDown();
  }
  static std::string column(int prompt) { return occ_text(0, prompt, 0); }
};

// Halves are rounded away from zero: 2 * 1.25 = 2.5 gives 3, and -2.5 gives -3. The other way
// divides, 100 / 1.5 = 66.7, giving 67. Before the first rate the call fails and the amount stays
// as it was.
TEST_F(currency, is_converted_at_the_rate_of_the_day) {
  const struct {
    std::uint16_t day;
    int direction;
    std::int64_t from, to;
  } cases[] = {{46009, fx::to_home, 2, 3},
               {46009, fx::to_home, -2, -3},
               {46010, fx::to_document, 100, 67},
               {45999, fx::to_home, 7, 7}};
  for (const auto& c : cases) {
    std::int64_t value = c.from;
    EXPECT_EQ(fx_convert(db, c.day, "eur", &value, c.direction), c.day >= 46000);
    EXPECT_EQ(value, c.to);
  }
}

TEST_F(currency, leaves_what_was_loaded_as_it_is_to_the_cent) {
  const bare_screen screen({"DT", "UP", "$$"});
  const std::string stored = "1000001\xFF\xFF-4999";
  occ_put_text(0, price, 0, stored.c_str());
  fx_to_document();
  EXPECT_EQ(column(price), stored) << "in the home currency";
  ASSERT_TRUE(fx_select("XAU"));
  fx_to_document();
  fx_to_document();
  // 1000001 / 2400 is 416.7 and -4999 / 2400 is -2.1, while the empty line stays empty. The second
  // call must not divide again. Multiplying 417 back would give 1000800, so the stored amounts
  // have to be kept beside the shown ones.
  EXPECT_EQ(column(price), "417\xFF\xFF-2");
  fx_to_home();
  fx_to_home();
  EXPECT_EQ(column(price), stored);
}

TEST_F(currency, of_typed_amounts_is_filed_in_the_home_one) {
  const bare_screen screen({"DT", "UP", "$$"});
  screen.task->date_prompt = date;
  put_day_in(0, date, 1, 46010);
  ASSERT_TRUE(fx_select("EUR"));
  occ_put_text(0, price, 0,
               "1000\xFF"
               "10");
  for (int line : {1, 2}) fx_prompt_store(db, 46010, price, line);
  occ_put_text(0, price, 2, "2000");  // its twin is out of date
  fx_to_home();
  EXPECT_EQ(column(price),
            "1500\xFF"
            "3000");

  EXPECT_TRUE(fx_file_check(db));
  put_day_in(0, date, 1, 45999);
  // Day 45999 is before the first EUR rate, and YEN has none. Both calls run because the first one
  // is false, hence two messages; the refused choice leaves EUR selected.
  EXPECT_FALSE(fx_file_check(db) || fx_select("YEN"));
  EXPECT_EQ(take_shown().size(), 2u);
  EXPECT_STREQ(screen.task->fx_code, "EUR");
}

TEST_F(books, only_administrators_keep_users_and_one_of_them_remains) {
  user_account bert{"Bert",
                    "",
                    {area::sales | area::station_setup},
                    {{area::sales, 9, may::open}, {area::ledger, 7, may::open}}};
  ASSERT_TRUE(put_user(bert, "")) << "while the company is being made";
  EXPECT_FALSE(has_users() || sign_on("Bert", "") || sign_on("Bert", "nobody's"));
  ASSERT_TRUE(create_administrator("Anna", "pw") && sign_on("Anna", "pw") && put_user(bert, "pw"));
  // Anna is the only administrator, so neither barring nor removing her may succeed, even though
  // she asks for it herself.
  user_account anna = all_users()[0];
  anna.may_sign_on = false;
  EXPECT_FALSE(put_user(anna, "") || remove_user("anna"));
  EXPECT_TRUE(shown_texts().starts_with("The company needs an administrator"));

  ASSERT_TRUE(sign_on("Bert", "pw"));
  EXPECT_TRUE(user_has_right(area::sales, 9, may::open) &&
              user_has_right(0x1000005F, right_to::printers, may::setup));
  EXPECT_FALSE(user_has_right(area::sales | area::ledger, 7, may::open)) << "not one of his areas";
  // Bert is signed on here and tries to make himself administrator. The change stays in this local
  // copy, so Anna's later put_user files it along with the bar.
  bert.areas[0] |= area::administrator;
  EXPECT_FALSE(put_user(bert, "") || remove_user("Bert") || set_password("Anna", "mine"));

  ASSERT_TRUE(sign_on("Anna", "pw"));
  bert.may_sign_on = false;
  ASSERT_TRUE(put_user(bert, ""));
  // The name is set directly because a barred user could not get it by signing on. The right has
  // to be refused from his filed account, not from what held when he signed on.
  std::strcpy(get_global_record()->user_name, "Bert");
  EXPECT_FALSE(user_has_module(area::sales)) << "barred while he was signed on";
  take_shown();
}

TEST(hooks, run_only_where_one_is_installed) {
  EXPECT_FALSE(has_hook("display_carvosta"));
  // Static, because the registration is handed the address of the table, which must outlive this
  // test.
  static constexpr module_export hooks[] = {{1, "display_carvosta", [] { return 7; }}};
  static constexpr module_table table{"customhooks", hooks, 1};
  register_module(32, &table);
  EXPECT_TRUE(has_hook("display_carvosta"));
  EXPECT_EQ(run_hook("display_carvosta"), 7);
}

}

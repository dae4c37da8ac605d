/*
 * Looks up named options, which may stand in the company's defaults or in the record of the user
 * who is signed on. The test files both kinds in a small company, makes ann the user and asks in
 * either scope: -1 reads the company's options, 0 prefers the user's and falls back on the
 * company's.
 */
#include "rightskit/rightskit.h"

#include <gtest/gtest.h>

#include "pws.h"
#include "screen/screen.h"
#include "tables/defaults.h"
#include "tables/users.h"
#include "tests/fixtures/company.h"

TEST(settings, are_the_users_own_or_the_companys) {
  PWS* const task = CreatePWS(nullptr);
  const int db = make_company("rightskit_test.kel");
  task->task_database = static_cast<std::uint16_t>(db);
  ASSERT_TRUE(make_system_defaults(db));
  record_buffer* const company = rconel(db, defaults::record);
  // Blanks around a value are dropped, those inside it stay. PIM 2 must not be taken for PIM, nor
  // PI for either.
  occ_put_text(company, defaults::text::options, 1, "PIM=567\xFFpdf folder=  C:\\Our files \xFFPIM 2=no");
  rcwrtd(db, company);
  ASSERT_TRUE(make_table(db, 26, "USERS", {"1:49160:30"}));
  // One name begins with the other, so a lookup by the first letters could take the wrong user's
  // options.
  for (const char* name : {"Ann", "Anna"}) {
    record_buffer* const user = rcalc(db, 26);
    occ_put_text(user, users::text::name, 1, name);
    occ_put_text(user, users::text::settings, 1, (std::string("PIM=") + name).c_str());
    rcwrtd(db, user);
  }

  global_record& global = *get_global_record();
  std::strcpy(global.user_name, "ann");
  const struct {
    int scope;
    const char *keyword, *value;
  } cases[] = {{-1, "pim", "567"},    {0, "PIM", "Ann"}, {0, "PDF FOLDER", "C:\\Our files"},
               {-1, "PDFFOLDER", ""}, {0, "PI", ""},     {0, "", ""}};
  char value[100];
  for (const auto& c : cases) {
    // Filled beforehand to show that a miss empties the buffer.
    std::strcpy(value, "before");
    EXPECT_EQ(get_setting(nullptr, c.scope, c.keyword, value) != 0, *c.value != 0) << c.keyword;
    EXPECT_STREQ(value, c.value) << c.keyword;
  }
  // The limit counts characters without the closing zero: 4 leaves C:\O.
  get_setting(nullptr, 0, "PDF FOLDER", value, 4);
  EXPECT_STREQ(value, "C:\\O");
  *global.user_name = 0;
  kelclose(db);
  disk_remove("rightskit_test.kel");
  task->use_count = 0;
  PutPWS(nullptr);
}

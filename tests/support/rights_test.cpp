// Users, their rights, named options and passwords, on a new company.
#include <gtest/gtest.h>
#include <unistd.h>
#include <fstream>
#include <iterator>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "pws.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "slotio/slotio.h"
#include "tables/defaults.h"
#include "tables/users.h"
#include "tests/fixtures/built.h"

namespace {

// Each test works on a company file of its own. The process number in its name keeps test runs
// that go on side by side from deleting or opening each other's file.
struct rights : testing::Test {
  std::string file = temporary_folder() + "rights" + std::to_string(getpid()) + ".dat";

  // The order counts: the library is opened before the company, and the tests reach both by fixed
  // slots, so the company has to come out in company_slot. A file left by a broken run that had
  // the same process number goes first.
  void SetUp() override {
    ASSERT_TRUE(kelopen(system_library().c_str()));
    disk_remove(file.c_str());
    ASSERT_TRUE(new_company(file.c_str(), "Test"));
    ASSERT_EQ(kelopen(file.c_str()), company_slot);
    get_global_record()->main_database = company_slot;
    select_database(company_slot);
    // Drops the texts shown while the company was made, so that a test which counts them finds its
    // own.
    take_shown();
  }
  // The company has to be closed before its file is removed, and the user signs off while it's
  // still open.
  void TearDown() override {
    sign_off();
    kelclose(company_slot);
    kelclose(library_slot);
    disk_remove(file.c_str());
  }
};

// Names are compared whole but without regard to case, passwords with regard to it: ANNA signs on
// as Anna, while Ann fails, and so does a small z in the password. The global record then holds
// the name as it was filed, not as it was typed.
TEST_F(rights, the_first_user_is_the_administrator) {
  EXPECT_FALSE(has_users());
  EXPECT_FALSE(sign_on("Anna", "secret"));
  ASSERT_TRUE(create_administrator("Anna", "Zx81-secret"));
  EXPECT_FALSE(create_administrator("Bert", "other")) << "there's one already";
  EXPECT_FALSE(sign_on("Anna", "zx81-secret"));
  EXPECT_FALSE(sign_on("Ann", "Zx81-secret"));
  ASSERT_TRUE(sign_on("ANNA", "Zx81-secret"));
  EXPECT_STREQ(get_global_record()->user_name, "Anna");
  EXPECT_TRUE(user_has_module(area::payroll));
  EXPECT_TRUE(user_has_right(area::sales, 9, may::void_document));
  EXPECT_FALSE(user_has_right(area::sales, 9, may::own_salesman_only)) << "a limit";

  // Reads the raw bytes of the file, so that a password in clear text would be found wherever it
  // stood.
  std::ifstream in(file, std::ios::binary);
  const std::string bytes{std::istreambuf_iterator<char>(in), {}};
  EXPECT_EQ(bytes.find("Zx81"), std::string::npos);
}

TEST_F(rights, others_have_what_they_were_given) {
  char hash[100];
  ASSERT_TRUE(hash_password("pw", hash, 99));
  record_buffer* r = rcalc(company_slot, dadfil(company_slot, "users"));
  occ_put_text(r, users::text::name, 1, "Bert");
  occ_put_text(r, users::text::password, 1, hash);
  occ_put_text(r, users::text::areas, 1, std::to_string(area::sales).c_str());
  occ_put_text(r, users::text::rights, 1, "4,9,1");
  occ_put_text(r, users::text::settings, 1, "PIM=8");
  ASSERT_TRUE(rcwrtd(company_slot, r));
  ASSERT_TRUE(sign_on("bert", "pw"));

  // Asked for two rights at once, it's enough to hold one: open or file passes, though file alone
  // is refused on the next line.
  EXPECT_TRUE(user_has_right(area::sales, 9, may::open | may::file));
  EXPECT_FALSE(user_has_right(area::sales, 9, may::file));
  // Several questions were asked and one text was shown: a refusal tells the user, a granted right
  // says nothing.
  ASSERT_EQ(take_shown().size(), 1u);
  {
    // With the quiet flag raised the same kind of refusal shows nothing. The flag falls again at
    // the end of the block.
    const flag_scope quiet(current_pws(), flag::quiet);
    EXPECT_FALSE(user_has_module(area::payroll));
  }
  EXPECT_TRUE(take_shown().empty());
  EXPECT_FALSE(put_setting(company_slot, "PIM", "9")) << "only administrators may";
}

TEST_F(rights, the_administrator_sets_options) {
  ASSERT_TRUE(create_administrator("Anna", "pw") && sign_on("Anna", "pw"));
  char value[100];
  ASSERT_TRUE(put_setting(company_slot, "PIM", "89"));
  ASSERT_TRUE(put_setting(company_slot, "DIR FLOWER", "Y"));
  // A second value replaces the first instead of standing beside it: PIM is read back as 7, not
  // 89.
  ASSERT_TRUE(put_setting(company_slot, "PIM", "7"));
  EXPECT_TRUE(get_setting(nullptr, 0, "pim", value));
  EXPECT_STREQ(value, "7");
  // Putting an empty value takes the option away. The other one, filed between the two values of
  // PIM, has to survive that.
  ASSERT_TRUE(put_setting(company_slot, "PIM", ""));
  EXPECT_FALSE(get_setting(nullptr, -1, "PIM", value));
  EXPECT_TRUE(get_setting(nullptr, -1, "DIR FLOWER", value));
}

TEST_F(rights, the_supervisor_is_asked_twice_at_most) {
  ASSERT_TRUE(create_administrator("Anna", "pw") && sign_on("Anna", "pw"));
  EXPECT_TRUE(ask_supervisor()) << "there's no password yet";
  answer_next("Open1");
  answer_next("Open1");
  ASSERT_TRUE(change_supervisor_password());
  // One case per way out: right at once, right at the second try, wrong twice, and Esc, which ends
  // the asking after a single answer.
  const struct {
    std::vector<const char*> typed;
    bool granted;
  } cases[] = {{{"Open1"}, true}, {{"open1", "Open1"}, true}, {{"a", "b"}, false}, {{"\x1B"}, false}};
  for (const auto& c : cases) {
    // The answers are queued before the question, because ask_supervisor returns only when it has
    // been answered.
    for (const char* typed : c.typed) answer_next(typed);
    EXPECT_EQ(ask_supervisor() != 0, c.granted) << c.typed[0];
  }
}

TEST_F(rights, clear_passwords_of_an_older_database_work_once_more_and_are_hashed) {
  record_buffer* user = rcalc(company_slot, dadfil(company_slot, "users"));
  occ_put_text(user, users::text::name, 1, "Bert");
  occ_put_text(user, users::text::password, 1, "old");
  const mlDMA bert = rcwrtd(company_slot, user);
  record_ptr settings(rconel(company_slot, defaults::record));
  occ_put_text(settings.get(), defaults::text::settings, defaults::settings::supervisor_password, "older");
  ASSERT_TRUE(rcwrtd(company_slot, settings));

  // The first round compares with the clear text and leaves a hash in its place; the second has to
  // pass against that hash. A single round wouldn't show that the replacement still fits the
  // password.
  for (int n = 0; n < 2; ++n) EXPECT_TRUE(sign_on("Bert", "old") && check_supervisor_password(0, "older"));
  EXPECT_TRUE(is_password_hash(occ_text(record_ptr(rcred(0, bert)).get(), users::text::password, 1)));
  EXPECT_TRUE(is_password_hash(occ_text(record_ptr(rcone(0, defaults::record)).get(),
                                        defaults::text::settings, defaults::settings::supervisor_password)));
}

TEST_F(rights, the_installation_is_one_firm) {
  ASSERT_TRUE(create_administrator("Anna", "pw") && sign_on("Anna", "pw") &&
              put_setting(0, "FIRM CODE", "R&z"));
  // The code is compared without regard to case but as a whole: R&Z fits R&z, its beginning R
  // doesn't.
  EXPECT_TRUE(is_firm("R&Z"));
  EXPECT_FALSE(is_firm("R") || is_firm(""));
}

TEST_F(rights, a_crash_report_holds_nothing_that_was_typed) {
  const std::string log = file + ".log";
  put_log_into(log.c_str());
  // The password stands where a user's typing would be, in the edit text of the task, and is also
  // an argument of the call before the throw. The report may name the error but neither of these.
  std::strcpy(current_pws()->edit_text, "Zx81-secret");
  EXPECT_FALSE(run_guarded([] {
    sign_on("Anna", current_pws()->edit_text);
    throw std::runtime_error("while signing on");
  }));
  std::ifstream in(log);
  const std::string report{std::istreambuf_iterator<char>(in), {}};
  EXPECT_NE(report.find("while signing on"), std::string::npos);
  EXPECT_EQ(report.find("Zx81"), std::string::npos);
  disk_remove(log.c_str());
}

// Needs no company, so it stands outside the fixture. A value has to fit on one line: the line
// break in it comes back as a blank. Taking TEST ONE away must leave its neighbour TEST TWO.
TEST(station_settings, are_kept_line_by_line) {
  char value[20];
  ASSERT_TRUE(put_station_setting("TEST ONE", "caf\xE9\nbar"));
  ASSERT_TRUE(put_station_setting("TEST TWO", "2"));
  EXPECT_TRUE(get_station_setting("test one", value, sizeof value));
  EXPECT_STREQ(value, "caf\xE9 bar");
  ASSERT_TRUE(put_station_setting("TEST ONE", ""));
  EXPECT_FALSE(get_station_setting("TEST ONE", value, sizeof value));
  EXPECT_TRUE(get_station_setting("TEST TWO", value, sizeof value));
}

}

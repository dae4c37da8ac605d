#include "cardpay/cardpay.h"
#include <filesystem>
#include "global_record.h"
#include "pws.h"
#include "record/record.h"
#include "slotio/slotio.h"
#include "tables/defaults.h"

namespace {

struct cards : testing::Test {
  std::string file = std::filesystem::temp_directory_path() / ("cards" + std::to_string(getpid()) + ".dat");
  int db = 0;

  void SetUp() override {
    ASSERT_TRUE(make_filled_database(file.c_str(), make_system_defaults));
    db = current_pws()->task_database = get_global_record()->main_database = kelopen(file.c_str());
  }
  void TearDown() override {
    kelclose(db);
    std::filesystem::remove(file);
  }
  void use(const std::string& terminal) {
    record_ptr settings(rconel(db, defaults::record));
    occ_put_text(settings.get(), defaults::text::options, 0, ("CC TERMINAL=" + terminal).c_str());
    rcwrtd(db, settings);
    card_start();
  }
  static card_txn run(const char* type, const char* amount) {
    card_txn t{.result = "ACCEPT", .password = "secret", .card_number = "4111111111111234", .expiry = "1230"};
    std::strcpy(t.type, type);
    std::strcpy(t.amount, amount);
    card_sale(&t);
    EXPECT_STREQ(t.card_number, "*1234");
    EXPECT_EQ(*t.expiry | *t.password, 0);
    return t;
  }
};

TEST_F(cards, are_refused_unless_a_terminal_approves) {
  const char* const cases[][4] = {
      {"", "PURCHASE", "5.00", "NO TERM"},    {"OTHER", "PURCHASE", "5.00", "NO TERM"},
      {"test", "PURCHASE", "5.00", "ACCEPT"}, {"TEST", "PURCHASE", "5.01", "DECLINED"},
      {"TEST", "RETURN", "-5.02", "TIMEOUT"}, {"TEST", "PREAUTH", "5.03", "ERROR"},
      {"TEST", "VOID", "5.00", "DECLINED"}};
  for (const auto& c : cases) {
    use(c[0]);
    EXPECT_STREQ(run(c[1], c[2]).result, c[3]) << c[0] << ' ' << c[1] << ' ' << c[2];
  }
}

TEST_F(cards, stay_uncharged_when_the_terminal_dies_or_answers_too_late) {
  static struct failing : card_terminal {
    std::atomic<int> charged{0};
    event may_answer, entered, voided;
    const char* name() const override { return "FAILING"; }
    void run(card_txn& t) override {
      const bool undoes = !std::strcmp(t.type, "VOID");
      charged += undoes ? -1 : 1;
      if (!std::strcmp(t.amount, "1.00")) throw std::runtime_error(t.card_number);
      signal_event(undoes ? voided : entered);
      if (!undoes) wait_event(may_answer);
      std::strcpy(t.result, "ACCEPT");
    }
    void reverse(const card_txn&) override { --charged; }
  } terminal;
  add_card_terminal(&terminal, 1000);
  use("FAILING");
  const card_txn reversed = run("PURCHASE", "1.00"), late = run("PURCHASE", "2.00");
  EXPECT_STREQ(reversed.result, "ERROR");
  EXPECT_FALSE(card_in_doubt(reversed));
  EXPECT_STREQ(late.result, "TIMEOUT");
  EXPECT_TRUE(card_in_doubt(late));
  ASSERT_TRUE(wait_event(terminal.entered, 10'000));
  signal_event(terminal.may_answer);
  ASSERT_TRUE(wait_event(terminal.voided, 10'000));
  EXPECT_EQ(terminal.charged, 0);
}

TEST(card_numbers, keep_their_last_four_digits) {
  const char* const cases[][2] = {{"", ""},
                                  {"1234", "*"},
                                  {"*1234", "*1234"},
                                  {"4111 1111 1111 1234", "*1234"},
                                  {"%B4111111111111234^DOE/JO^3012101?", "*1234"},
                                  {";4111111111111234=3012101?", "*1234"}};
  for (const auto& c : cases) {
    char text[80];
    EXPECT_STREQ(mask_card_number(std::strcpy(text, c[0]), 79), c[1]);
  }
}

}

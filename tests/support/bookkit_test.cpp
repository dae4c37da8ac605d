#include "bookkit/bookkit.h"
#include <fstream>
#include "bookkit/company.h"
#include "tables/ee.h"
#include "tables/tj.h"
#include "tests/fixtures/books.h"
#include "tests/fixtures/print_service.h"
#include "tests/fixtures/scale.h"

TEST(flag_letters, stand_in_the_order_of_their_bits) {
  char text[64];
  EXPECT_STREQ(flags_to_text(0x40008021, text), "0,5,F,U");
  EXPECT_STREQ(flags_to_text(0, text), "");
  EXPECT_EQ(std::strlen(flags_to_text(0xFFFFFFFF, text)), 63u);
}

TEST(flag_letters, read_back_as_they_are_typed) {
  EXPECT_EQ(flags_from_text("0,5,F,U"), 0x40008021u);
  EXPECT_EQ(flags_from_text("17a"), 0x482u);
  EXPECT_EQ(flags_from_text("0 & 1%\xFF"
                            "2"),
            3u);
  EXPECT_EQ(flags_from_text(nullptr), 0u);
}

TEST(numbers, are_stepped_as_texts) {
  const struct {
    const char *from, *to;
    std::size_t max = 29;
  } cases[] = {{"0099", "0100"},  {"2024-1 ", "2024-2"},
               {"A99", "A100"},   {"A", "A1"},
               {"", "1"},         {"20240115000199999999999", "20240115000200000000000"},
               {"998", "999", 3}, {"999", "999", 3}};
  for (const auto& c : cases) {
    char number[40];
    std::strcpy(number, c.from);
    EXPECT_EQ(next_number_text(number, c.max), std::strcmp(c.from, c.to) != 0) << c.from;
    EXPECT_STREQ(number, c.to);
  }
}

TEST(numbers, get_their_check_digit) {
  char tag[] = "4006381333930";
  put_check_digit(tag);
  EXPECT_STREQ(tag, "4006381333931");
}

TEST(numbers, at_random_keep_their_width_and_never_repeat_at_once) {
  char text[9];
  std::string before;
  for (int n = 0; n < 50; ++n) {
    const std::string drawn = random_number_text(text, 8, "00007", "00009");
    EXPECT_TRUE(drawn != before && drawn >= "00007" && drawn <= "00009" && drawn.size() == 5) << drawn;
    before = drawn;
  }
}

TEST(terms, are_described_so_that_they_read_back) {
  const struct {
    const char *typed, *described;
    std::uint32_t flags = 0, discount = 0, discount_days = 0, net_days = 0;
  } cases[] = {{"net 30 , 2%10", "2%10,NET 30", 0, 20000, 10, 30},
               {"45", "NET 45", 0, 0, 0, 45},
               {"2% 10 days Net 30 Days", "2%10,NET 30", 0, 20000, 10, 30},
               {"2/10, n/30", "2%10,NET 30", 0, 20000, 10, 30},
               {"2/10 net 30", "2%10,NET 30", 0, 20000, 10, 30},
               {"50/50", "50/50"},
               {"NET 30 from May 5,DAYS", "NET 30 from May 5,DAYS"},
               {"CASH,CC", "CC", terms_flag::credit_card},
               {"check,1.5%10,NET 30", "CASH,1.5%", terms_flag::cash, 15000},
               {"by Friday,CRMEMO,layaway,DRMEMO,BY FRIDAY", "DRMEMO,LAYAWAY,by Friday",
                terms_flag::debit_memo | terms_flag::layaway},
               {"150%,NETWORK", "150%,NETWORK"},
               {"", ""}};
  for (const auto& c : cases)
    for (const char* code : {c.typed, c.described}) {
      terms_block t;
      char text[100];
      EXPECT_EQ(terms_text(terms_mode::read, std::strcpy(text, code), &t, text, sizeof text), *code != 0);
      EXPECT_STREQ(text, c.described);
      EXPECT_EQ(std::tie(t.flags, t.discount, t.discount_days, t.net_days),
                std::tie(c.flags, c.discount, c.discount_days, c.net_days))
          << code;
    }
}

TEST(terms, give_the_due_date) {
  terms_block terms{.net_days = 30};
  char date[12] = "12152026", packed[100];
  due_date(&terms, date);
  EXPECT_STREQ(date, "01142027");
  terms.flags = terms_flag::cash;
  due_date(&terms, date);
  EXPECT_STREQ(date, "01142027");
  EXPECT_STREQ(packed_terms_text(0x4343, packed), "CC");
  EXPECT_STREQ(packed_terms_text(0x0143, packed), "");
}

TEST(choices, are_letters_and_esc_quits) {
  char choice = 'Q';
  for (const char* typed : {"v", "\x1B", "", "2"}) answer_next(typed);
  EXPECT_EQ(ask_void_choice(&choice), 'V');
  EXPECT_EQ(ask_unvoid_choice(&choice), 'Q');
  EXPECT_EQ(ask_delete_choice(&choice), 'Q');
  EXPECT_STREQ(ask_choice("Which", 0, 0, "None", 20, 3, "N12", "One\xFFTwo"), "2");
  take_shown();
}

TEST(scale, gives_only_whole_and_steady_readings) {
  const struct {
    const char *line, *weight, *unit;
  } cases[] = {
      {"ST,GS,+  12.34 lb\r\n", "123400", "lb"}, {"-  .5\r", "-5000", ""}, {"US,GS,+ 7.0kg\r\n", "", ""}};
  for (const auto& c : cases) {
    const steady_scale scale(c.line);
    put_station_setting("SCALE PORT", scale.port.c_str());
    char weight[20], unit[10];
    EXPECT_EQ(scale_weight(weight, unit), *c.weight != 0);
    EXPECT_STREQ(weight, c.weight);
    EXPECT_STREQ(unit, c.unit);
  }
  put_station_setting("SCALE PORT", "");
}

TEST_F(books, the_change_log_keeps_whole_versions_in_their_order) {
  const mlDMA invoice = add("nv", {"1001", std::string(7000, 'x').c_str()});
  const record_ptr first(rctmp()), stored(rcredl(db, invoice)), as_filed(rcred(db, invoice));
  rccpy(stored.get(), first.get());
  occ_put_value(stored.get(), 2, 3, 0xFF00FF);
  ASSERT_TRUE(rcwrt(db, stored.get()) && log_change(first.get(), stored.get(), "NV", ee::action::refiled));
  for (const int action : {ee::action::voided, ee::action::unvoided, ee::action::deleted})
    ASSERT_TRUE(log_change(stored.get(), nullptr, "NV", action));
  EXPECT_FALSE(log_change(record_ptr(rcone(db, 10)).get(), nullptr, "DEFAULTS", ee::action::refiled));

  std::uint64_t entries[9];
  ASSERT_EQ(list_changes(db, invoice, entries, 9), 4);
  EXPECT_EQ(figure(entries[0], ee::fixed::action), ee::action::deleted);
  EXPECT_EQ(figure(entries[2], ee::fixed::action), ee::action::voided);
  EXPECT_EQ(rccmp(record_ptr(read_change(db, entries[3], 0)).get(), as_filed.get()), 0);
  EXPECT_EQ(rccmp(record_ptr(read_change(db, entries[3], 1)).get(), stored.get()), 0);
  EXPECT_FALSE(read_change(db, entries[0], 1));
  edit(entries[0], [](record_buffer* r) { occ_delete(r, ee::text::old_image, 2); });
  EXPECT_FALSE(read_change(db, entries[0], 0)) << "damaged";
}

TEST_F(books, records_know_their_kind) {
  const mlDMA account = add_account("4000");
  EXPECT_TRUE(record_is_kind(account, nullptr, "gl"));
  EXPECT_TRUE(record_is_kind(0, record_ptr(rcred(db, account)).get(), "GL"));
  EXPECT_FALSE(record_is_kind(account, nullptr, "NV") || record_is_kind(0, nullptr, "GL") ||
               record_is_kind(12, nullptr, "GL"));
}

TEST(files, are_found_where_they_are_named_or_where_the_company_was_moved) {
  const own_folder drive;
  const std::string here = drive.path + "/now/", plans = drive.path + "/plans/";
  for (const std::string& folder : {here, plans, here + "maps"}) std::filesystem::create_directory(folder);
  for (const std::string& file : {here + "a.pdf", plans + "a.pdf", plans + "b.pdf", here + "maps/c.pdf"})
    std::ofstream(file) << "%PDF";
  const std::pair<std::string, std::string> cases[] = {
      {"a.pdf", here + "a.pdf"},
      {"b.pdf", plans + "b.pdf"},
      {plans + "a.pdf", plans + "a.pdf"},
      {"C:\\old\\b.pdf", plans + "b.pdf"},
      {"/srv/old/a.pdf", here + "a.pdf"},
      {"maps/c.pdf", here + "maps/c.pdf"},
      {"none.pdf", ""},
      {"", ""},
  };
  for (const auto& [named, found] : cases)
    EXPECT_EQ(find_named_file(named, {"", here, plans}), found) << named;
}

TEST_F(books, employees_are_seen_by_those_whom_they_name) {
  const mlDMA person = add(name::table, {"JOE", "Joe",
                                         "Joe\xFF"
                                         "bert"}),
              employee = add("emp", {"JOE"});
  edit(employee, [&](record_buffer* r) { occ_put_value(r, 1, 1, person); });
  for (const char* user : {"BERT", "BER"}) {
    std::strcpy(get_global_record()->user_name, user);
    EXPECT_EQ(user_may_access(employee), user[3] == 'T');
  }
}

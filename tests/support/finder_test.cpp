// Search keys, stored and tested as a document module does it.
#include "finder/finder.h"
#include "tables/tj.h"
#include "tests/fixtures/books.h"

namespace {

constexpr std::uint32_t money = seek_flag::number | field_flag::two_decimals;

struct search : books {
  enum { first = 1, behind, user_field };
  bare_screen screen{{"NA", "", "#1"}};
  std::unique_ptr<seek_block> own = std::make_unique<seek_block>();
  seek_block* seek = own.get();

  void store(const std::vector<const char*>& keys, std::uint32_t flags, std::uint32_t high = 0,
             int prompt = first) {
    keys_clear(seek);
    screen.task->curprompt = static_cast<std::uint16_t>(prompt);
    for (const char* key : keys) keys_store(seek, key, flags, high);
  }
  void begin() {
    keys_compare(seek, seek_mode::begin);
    ASSERT_TRUE(keys_group(seek));
  }
  // The field has this text, and a look-up has left this record in it.
  void look_up(const char* text, mlDMA record, mlDMA part = 0) {
    occ_put_text(0, first, 1, text);
    occ_put_value(0, first, 1, record);
    occ_put_value(0, behind, 1, part);
  }
};

TEST_F(search, the_keys_of_a_prompt_are_one_test_of_all_lines) {
  const struct {
    std::vector<const char*> keys;
    std::uint32_t flags;
    int mode;
    std::vector<const char*> taken, rejected;
    std::uint16_t word = 0;
  } cases[] = {
      {{"RAKE", "HOSE"}, 0, seek_mode::text, {"rake", "Saw\xFFHose"}, {"Rakes", ""}},
      {{"*SEED?"}, 0, seek_mode::text, {"Corn seeds"}, {"Corn seed"}},
      {{"="}, 0, seek_mode::text, {""}, {"A"}},
      {{">999"}, 0, seek_mode::text, {"1000"}, {"999", ""}},
      {{"<>RAKE"}, 0, seek_mode::text, {"Saw", ""}, {"Saw\xFFRake", "Rake\xFFSaw"}},
      {{"SAW", "<>RAKE"}, 0, seek_mode::text, {"Saw\xFFHose"}, {"Hose", "Saw\xFFRake"}},
      {{">=12/01/2026", "<12312026"},
       seek_flag::date,
       seek_mode::number,
       {"12012026", "12302026"},
       {"11302026", "12312026", ""}},
      {{">12312026"}, seek_flag::date, seek_mode::text, {"01042027"}, {"12302026"}},
      {{">12.5", "<=2000"}, money, seek_mode::amount, {"1251", "2000"}, {"1250", "2001", "-1300"}},
      {{"1.5"}, seek_flag::number, seek_mode::amount, {"1.50"}, {"15"}, 16},
      {{"A,C"}, 0, seek_mode::list, {"B, c"}, {"B,AC"}},
  };
  for (const auto& c : cases) {
    store(c.keys, c.flags);
    for (const auto* texts : {&c.taken, &c.rejected})
      for (const char* text : *texts) {
        begin();
        seek->candidate_text = text;
        seek->text_kind = 1;
        seek->candidate_word = c.word;
        EXPECT_EQ(seek_status::rejects(keys_compare(seek, c.mode)), texts == &c.rejected)
            << c.keys[0] << ": " << text;
      }
  }
}

TEST_F(search, flags_must_all_be_there_or_none) {
  store({"0,1", "<>25"}, seek_flag::letters);
  for (const auto& [flags, status] :
       {std::pair{0xB, seek_status::so_far}, {1, seek_status::not_yet}, {0x23, seek_status::failed}}) {
    begin();
    seek->candidate_word16 = static_cast<std::uint16_t>(flags);
    EXPECT_EQ(keys_compare(seek, seek_mode::flags16), status);
  }
}

TEST_F(search, names_go_by_their_record_and_else_by_how_they_begin) {
  const mlDMA anna = add_partner("ANNA"), twin = add_partner("ANNA"), bert = add_partner("BERT");
  look_up("BE", 0);
  store({"BE"}, seek_flag::name);
  EXPECT_STREQ(seek->keys[1].text, "BE*");
  look_up("ANNA", anna);
  keys_store(seek, "ANNA", seek_flag::name, 0);
  for (const mlDMA name : {anna, twin, bert, mlDMA{0}}) {
    begin();
    ASSERT_EQ(seek->current_kind, seek_kind::equal);
    seek->candidate_address[0] = name;
    EXPECT_EQ(keys_compare(seek, seek_mode::address), name == anna || name == bert ? 0 : 1);
  }
}

TEST_F(search, accounts_are_those_of_the_posting_lines_and_items_those_of_any_line) {
  const mlDMA cash = add_account("1000", 0, "Cash"), sales = add_account("4000", 0, "Sales"),
              shop = add_account(".SHOP");
  const mlDMA posted = add(tj::table, {"5\xFF-5"}), corn = add("inventory", {"CORN", "Seed corn"}),
              lot = add("inventoryaux", {"L1"});
  edit(posted, [&](record_buffer* r) {
    occ_put_value(r, tj::value::account, 1, cash);
    occ_put_value(r, tj::value::account, 2, sales);
    occ_put_value(r, tj::value::centre_1, 2, shop);
  });
  const record_ptr invoice(rctmp());
  occ_put_value(invoice.get(), 1, 1, posted);
  occ_put_text(invoice.get(), 11, 1, "2");
  occ_put_value(invoice.get(), 2, 2, corn);
  occ_put_value(invoice.get(), 8, 2, lot);
  constexpr std::uint32_t account = seek_flag::account, item = seek_flag::item;
  const struct {
    std::uint32_t kind;
    const char* text;
    bool matches;
    mlDMA record = 0, part = 0;
  } cases[] = {{account, "4000", true, sales}, {account, "4000.X", false, sales, cash},
               {account, "1000", false, cash}, {account, "SAL", true},
               {account, ".SH", true},         {account, ">4000", false},
               {account, "4000.SH", true},     {account, "1000.SH", false},
               {item, "CORN", true, corn},     {item, "CORN.L2", false, corn, cash},
               {item, "CORN.L?", true},        {item, "SEED", true},
               {item, "<>CO", false}};
  for (const auto& c : cases) {
    look_up(c.text, c.record, c.part);
    store({c.text}, 0, c.kind);
    begin();
    const int status = c.kind == item ? keys_match_lines(db, seek, invoice.get(), 2, 8)
                                      : keys_match_value(db, seek, invoice.get(), 1, 11);
    EXPECT_NE(seek_status::rejects(status), c.matches) << c.text;
  }
}

TEST_F(search, a_map_and_accounts_in_the_document_itself_can_be_tested) {
  constexpr std::uint16_t prompts[] = {first}, fields[] = {7};
  const seek_map map{1, prompts, fields};
  const record_ptr sheet(rctmp());
  occ_put_text(sheet.get(), 7, 0,
               "Barn\xFF"
               "Fence");
  occ_put_value(sheet.get(), 5, 2, add_account("4000", 0, "Sales"));
  occ_put_value(sheet.get(), 6, 2, add_account(".SHOP"));
  seek->map = &map;
  for (const auto& [text, matches] : {std::pair{"fen*", true}, {"gate", false}, {"<>barn", false}}) {
    std::int16_t status;
    store({text}, 0);
    begin();
    ASSERT_TRUE(keys_take(seek, seek_take::compare, first, nullptr, &status, 37, sheet.get()));
    EXPECT_EQ(!seek_status::rejects(status), matches) << text;
  }
  for (const auto& [text, matches] : {std::pair{"40", true}, {".SH", true}, {"50", false}}) {
    store({text}, 0, seek_flag::account);
    begin();
    EXPECT_EQ(!seek_status::rejects(keys_match_value(db, seek, sheet.get(), 0, 5)), matches) << text;
  }
}

TEST_F(search, an_empty_field_of_the_user_asks_once_for_its_key) {
  const record_ptr prepared(seek->key_record = rctmp()), invoice(rctmp());
  screen.entries[user_field - 1].flags = money;
  char text[102];
  std::int16_t status;
  answer_next(">100");
  for (int n = 0; n < 2; ++n)
    EXPECT_TRUE(keys_take(seek, seek_take::ask, user_field, text, &status, 29, nullptr));
  EXPECT_EQ(status, 2);
  EXPECT_EQ(shown_texts(), "Search for");
  store({text}, money, 0, user_field);
  for (const char* cents : {"10000", "10001"}) {
    occ_put_text(invoice.get(), 30, 1, cents);
    begin();
    ASSERT_TRUE(keys_take(seek, seek_take::compare, user_field, text, &status, 29, invoice.get()));
    EXPECT_EQ(status, cents[4] == '0');
  }
  EXPECT_FALSE(keys_take(seek, seek_take::compare, first, text, &status, 29, nullptr));
  keys_view(seek);
  EXPECT_EQ(shown_texts(), "#1 > 100.00");
  store({"6.8750"}, seek_flag::number | field_flag::one_decimal << 3);
  keys_view(seek);
  EXPECT_EQ(shown_texts(), "NA = 6.875");
}

TEST_F(search, keys_stand_together_by_prompt_and_are_limited) {
  store({"A", "a"}, 0);
  for (const auto& [prompt, text] :
       {std::pair{behind, "B"}, {first, "C"}, {user_field, "D"}, {user_field, ""}}) {
    screen.task->curprompt = prompt;
    keys_store(seek, text, 0, 0);
  }
  std::string walked;
  char text[102];
  keys_compare(seek, seek_mode::begin);
  while (const int prompt = keys_group(seek)) walked += std::to_string(prompt);
  for (int next = 0; keys_next(seek, first, next, text); next = 1) walked += text;
  EXPECT_EQ(walked, "12AC");
  for (int n = 0; n < 49; ++n) keys_store(seek, std::to_string(n).c_str(), 0, 0);
  EXPECT_EQ(shown_texts(), "Too many search keys");
  EXPECT_EQ(keys_clear(seek), most_seek_keys);
}

}

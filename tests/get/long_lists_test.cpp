// The lists of the invoice screen over 100,000 customers, items and invoices: what they show, and how few
// records they read for it.
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <set>
#include <thread>
#include "keyin/key_queue.h"
#include "tables/gl.h"
#include "tables/inventoryaux.h"
#include "tables/job.h"
#include "tables/ko.h"
#include "tests/fixtures/large_company.h"

// Takes the place of the record manager's own for all libraries.
static std::atomic<int> records_read;
// The mangled name spells rcred(int, unsigned long) and has to change with the signature, or dlsym
// returns null and the first read crashes. RTLD_NEXT passes over this definition, which would
// otherwise call itself without end.
record_buffer* rcred(int db, mlDMA address) {
  static const auto read = reinterpret_cast<decltype(&rcred)>(dlsym(RTLD_NEXT, "_Z5rcredim"));
  ++records_read;
  return read(db, address);
}

namespace {

mlDMA named(const std::string& code) { return get::find_exact(T_NAME, name::index::code, code); }

// Its texts 1 and 2.
record_buffer* made(table_slot table, const std::string& number, const std::string& words) {
  // Not written yet: callers put in what else it needs and hand it to rcwrtd, and from then on use
  // the address instead of the buffer.
  record_buffer* r = rcalc(0, get::table_number(table));
  occ_put_text(r, 1, 1, number.c_str());
  occ_put_text(r, 2, 1, words.c_str());
  return r;
}

mlDMA add_customer(const std::string& code, const std::string& words) {
  record_buffer* r = made(T_NAME, code, words);
  occ_put_text(r, name::text::search_names, 1, words.c_str());
  // Links to the first record of the ar file instead of adding one, so that remove has just the
  // name to delete afterwards.
  occ_put_value(r, name::value::customer, 1, mlfirst(0, dadfil(0, "ar")));
  put_fixed_int(r, name::fixed::flags, name::flags::customer);
  return rcwrtd(0, r);
}

void remove(mlDMA address) {
  record_ptr r(rcredl(0, address));
  EXPECT_TRUE(r && rcdel(0, r));
}

// Accounts, jobs, serial numbers, orders of two customers, and invoices that BAKER owes.
void add_other_tables() {
  constexpr int each = 10'000;
  const mlDMA customers[] = {named("BAKER"), named("GREEN")};
  const mlDMA item = get::find_exact(T_ITEM, inventory::index::number, "RAKE");
  record_buffer* r = rcalc(0, get::table_number(T_TJ));
  occ_put_value(r, tj::value::name, 1, customers[0]);
  occ_put_text(r, tj::text::amount, 1, "500");
  const mlDMA posting = rcwrtd(0, r);
  all_or_nothing(0, [&] {
    for (int n = 0; n < each; ++n) {
      const std::string number = large_company::number(n), word = large_company::word(n);
      rcwrtd(0, made(T_GL, "A" + number, word));
      rcwrtd(0, made(T_JOB, "Z" + number, word));
      r = made(T_AUX, "Z" + number, word);
      occ_put_value(r, inventoryaux::value::items, 1, item);
      put_fixed_int(r, inventoryaux::fixed::flags, inventoryaux::flags::serial);
      rcwrtd(0, r);
      r = made(T_ORDER, "K" + number, "");
      // BAKER gets the even numbers, GREEN the odd ones, and those ending in 8 or 9 are completed.
      // So BAKER's open orders end in 0, 2, 4 or 6: K105001 is GREEN's, and K100019 is on nobody's
      // list.
      occ_put_value(r, ko::value::customer, 1, customers[n % 2]);
      put_fixed_int(r, ko::fixed::flags, n % 10 >= 8 ? ko::flags::completed : 0);
      rcwrtd(0, r);
      r = made(T_INVOICE, "M" + number, "");
      // The 10,000 invoices share the one posting from above, whose name is BAKER.
      occ_put_value(r, nv::value::journal, 1, posting);
      occ_put_text(r, nv::text::account_posting, 1, "1");
      occ_put_text(r, nv::text::customers_order, 1, ("Z" + number).c_str());
      rcwrtd(0, r);
    }
    return true;
  });
}

// The company is built once for the suite, so the tests share its records and its screen. Each
// deletes what it adds and ends with begin_anew, or the next would start among its leavings.
struct long_lists : testing::Test {
  static inline std::unique_ptr<large_company> clerk;
  static void SetUpTestSuite() {
    clerk = std::make_unique<large_company>();
    add_other_tables();
  }
  static void TearDownTestSuite() { clerk.reset(); }

  // Without a field: the invoices.
  static void open(const char* field, const std::string& text = "") {
    if (field) clerk->go(field);
    clerk->type(text);
    clerk->open_list([&] { field ? clerk->type("*") : clerk->press("Shift+F3"); });
  }
  static void close(const char* key) {
    // A question that follows would swallow the keys of the next step, so Esc is pressed until
    // none waits.
    clerk->press(key);
    while (clerk->task->has(flag::question_waits)) clerk->press("Esc");
  }
  static void begin_anew() {
    clerk->task->lower(flag::changed);
    clerk->press("F6");
    if (clerk->task->has(flag::question_waits)) clerk->type("y");
  }

  // `-` and `+` drag the thumb to the top and to the bottom, `=` drops it in the middle.
  static void act(const std::string& step) {
    // "'n154321" types n154321, "PgDown" is pressed as a key, and a single character such as "="
    // is a drag.
    if (step.starts_with('\'')) return clerk->type(step.substr(1));
    if (step.size() > 1) return clerk->press(step.c_str());
    const int down = step == "-" ? -1000 : step == "+" ? 1000 : 0;
    clerk->grip_thumb();
    clerk->drag_thumb(down);
    clerk->drop_thumb(down);
  }

  // The number of the record that these steps pick.
  static std::string picked(const char* field, const std::string& steps, const char* text = "") {
    constexpr int most_read = 2500;  // a row reads up to three, and each typed character jumps
    // Set back before the list opens, so that the reads for its first page count too; those made
    // after the choice do not.
    records_read = 0;
    open(field, text);
    for (const std::string& step : get::split(steps, ' ')) act(step);
    EXPECT_LT(records_read, most_read) << steps;
    // Keeps the limit above honest: if reads went past the counting rcred, the count would stay 0
    // and any limit would hold. A page has 22 rows.
    EXPECT_GT(records_read, 22);
    close("Return");
    const std::string number = text_in(record_ptr(rcred(0, clerk->task->pick_list.row_value)).get(), 1);
    begin_anew();
    return number;
  }
};

TEST_F(long_lists, every_jump_reads_only_the_rows_around_its_goal) {
  // From N154321, PgDown goes 22 rows on and Down one more, to N154344; four times PgUp goes 88
  // back, to N154233. The x in n154321x fits no row and leaves the cursor where it was.
  const struct {
    const char *field, *steps, *picked;
  } cases[] = {
      {nullptr, "End Up", "N199998"},
      {nullptr, "'n154321 PgDown Down", "N154344"},
      {nullptr, "'n154321x PgUp PgUp PgUp PgUp", "N154233"},
      {nullptr, "End Home 'm1 Down", "M100001"},
      {nullptr, "+ PgDown", "N199999"},
      {"IN", "'i177777 Up", "I177776"},
      {"IN", "End", "YARDKIT"},
      {"IN", "End -", "BEDKIT"},
      {"NM", "'c123456", "C123456"},
      {"NM", "End 'miller", "MILLER"},
      {"NM", "End", "WADE"},
  };
  for (const auto& c : cases) EXPECT_EQ(picked(c.field, c.steps), c.picked) << c.steps;
  // The 10,000 M invoices stand before the 100,000 N ones, so the middle, about row 55,000, is
  // near N145000. The range leaves room for an estimate.
  const std::string middle = picked(nullptr, "=");
  EXPECT_TRUE(middle > "N135000" && middle < "N160000") << middle;
}

TEST_F(long_lists, so_do_accounts_jobs_serial_numbers_orders_and_unpaid_invoices) {
  const struct {
    const char *customer, *field, *text, *steps, *picked;
  } cases[] = {
      {"", "CC", "", "End Up", "A109998"},
      {"", "CC", "", "'a104321", "A104321"},
      {"", "CC", "a109xx", "End", "A109999"},
      {"", "CC", "1000+", "End Up", "Z109998"},
      {"", "KO", "", "End 'k100001", "K100001"},
      {"BAKER", "KO", "", "End Home 'k105001", "K105000"},  // another's: the last digit is refused
      {"GREEN", "KO", "", "End 'k100019", "K100011"},       // completed
      {"BAKER", "BQ", "z105", "End Home Down", "M105001"},
      {"BAKER", "BQ", "", "End", "M109999"},
  };
  for (const auto& c : cases) {
    // picked ends with begin_anew, so the customer is entered again for each case that needs one.
    if (*c.customer) {
      clerk->go("NM");
      clerk->type(c.customer);
      clerk->press("Return");
    }
    EXPECT_EQ(picked(c.field, c.steps, c.text), c.picked) << c.field << ' ' << c.steps;
  }
  records_read = 0;
  open("IN", "rake.");
  // Kept now, because Return may move the cursor on to another field. End stands on Z109999, and
  // PgUp goes 22 rows back to Z109977.
  const int item = clerk->task->curprompt;
  for (const char* key : {"End", "PgUp"}) clerk->press(key);
  EXPECT_LT(records_read, 2500);
  close("Return");
  EXPECT_EQ(text_in(clerk->task->work_record, item), "RAKE.Z109977");
  begin_anew();
}

TEST_F(long_lists, the_serial_numbers_of_other_items_are_not_read) {
  // The one record beginning with Z that belongs to I100000. RAKE has it too, besides 10,000
  // serial numbers in Z; reading through those would break the limit of 100.
  record_buffer* r = made(T_AUX, "ZZ", "Shelf");
  put_fixed_int(r, inventoryaux::fixed::flags, inventoryaux::flags::location);
  for (int n = 0; const char* number : {"RAKE", "I100000"})
    occ_put_value(r, inventoryaux::value::items, ++n,
                  get::find_exact(T_ITEM, inventory::index::number, number));
  const mlDMA shared = rcwrtd(0, r);
  records_read = 0;
  open("IN", "i100000.z");
  EXPECT_LT(records_read, 100);
  ASSERT_EQ(clerk->task->pick_list.rows.size(), 1u);
  EXPECT_EQ(clerk->task->pick_list.rows[0].value, shared);
  close("Esc");
  begin_anew();
  remove(shared);
}

TEST_F(long_lists, typing_finds_the_very_row) {
  const mlDMA added[] = {add_customer("Q1001", "Johnson Brothers Dairy"),
                         add_customer("Q100", "Johnson Brothers Feed")};
  open("NM");
  clerk->type("johnson brothers f");  // the keys hold ten letters
  close("Return");
  EXPECT_EQ(clerk->task->pick_list.row_value, added[1]);
  begin_anew();
  open("NM", "johnson");
  // Q1001 begins with q100 as well and was added first, yet the exact code has to win.
  clerk->type("q100");
  close("Return");
  EXPECT_EQ(clerk->task->pick_list.row_value, added[1]);
  begin_anew();
  for (const mlDMA at : added) remove(at);
}

TEST_F(long_lists, a_row_that_was_deleted_meanwhile_is_no_choice) {
  const mlDMA gone = add_customer("GONE", "Gone away");
  open("NM");
  clerk->type("gone");
  // Deleted while its row is already on the screen, so the list can learn of it only when the row
  // is chosen.
  remove(gone);
  close("Return");
  EXPECT_EQ(clerk->task->pick_list.row_value, 0u);
  EXPECT_EQ(occ_locate_value(clerk->task->work_record, clerk->task->curprompt, gone), 0);
  begin_anew();
}

// Enough come and go between the rows that blocks of the index split and vanish.
TEST_F(long_lists, rows_that_stay_are_listed_once_and_in_order_while_others_come_and_go) {
  std::atomic<int> rounds = 0;
  // Declared after rounds and so destroyed before it: the thread is stopped and joined while its
  // counter still exists, also when an ASSERT leaves the test early.
  const std::jthread other([&](std::stop_token stop) {
    for (; !stop.stop_requested(); ++rounds) {
      std::vector<mlDMA> added;
      // Round 0 adds A100000X, A100007X and so on to A102093X, and the next rounds shift this by
      // one, up to six.
      for (int n = 0; n < 300; ++n)
        added.push_back(rcwrtd(0, made(T_GL, "A" + large_company::number(n * 7 + rounds % 7) + "X", "")));
      for (const mlDMA at : added) remove(at);
    }
  });
  // One pass goes down and one up, and more follow until the other thread has finished three
  // rounds.
  for (int pass = 0; pass < 2 || rounds < 3; ++pass) {
    open("CC", "a10");
    clerk->type("a101000");
    // 70 pages are 1,540 rows. Upwards from A101000 just 1,000 accounts stay, hence the limit of
    // 900 below.
    for (int page = 0; page < 70; ++page) clerk->press(pass % 2 ? "PgUp" : "PgDown");
    close("Esc");
    std::vector<std::string> stayed;
    for (const pick_row& row : clerk->task->pick_list.rows)
      if (!row.cells[0].ends_with('X')) stayed.push_back(row.cells[0]);
    ASSERT_GT(stayed.size(), 900u);
    const int first = std::stoi(stayed[0].substr(1));
    // A row that is missing, doubled or out of place breaks the count from the first number.
    for (int n = 0; n < std::ssize(stayed); ++n) ASSERT_EQ(stayed[n], "A" + std::to_string(first + n));
    begin_anew();
  }
}

// These are found by name, by code and by word, customers before others.
TEST_F(long_lists, from_either_end_the_same_rows_come_each_once) {
  std::vector<std::uint64_t> seen[2];
  for (const bool backwards : {false, true}) {
    open("NM", "mi");
    if (backwards) clerk->press("End");
    for (int page = 0; page < 70; ++page) clerk->press(backwards ? "PgUp" : "PgDown");
    close("Esc");
    // Without the whole list in both directions, the comparison below would be of different parts.
    EXPECT_TRUE(clerk->task->pick_list.flags & pick_flag::complete);
    for (const pick_row& row : clerk->task->pick_list.rows) seen[backwards].push_back(row.value);
    begin_anew();
  }
  EXPECT_EQ(seen[0], seen[1]);
  EXPECT_GT(seen[0].size(), 1000u);
  // A set drops repeats, so equal sizes mean that no record came twice, though one may match in
  // several ways.
  EXPECT_EQ(std::set(seen[0].begin(), seen[0].end()).size(), seen[0].size());
  EXPECT_EQ(get::number_of(T_NAME, seen[0].back()), "RIVERBEND");
}

// Behind the customers that have the word it looks for others among 100,000, which takes a while.
TEST_F(long_lists, a_key_overtakes_a_search_that_is_on_its_way) {
  open("NM", "farms");
  const int before = records_read;
  // Put straight into the queue, so that the later keys lie there while End is still searching.
  // Home and Down then lead to the second row, rows[1].
  for (const std::uint16_t code : {key::end, key::up, key::home, key::down}) put_key(clerk->task, {code});
  close("Return");
  EXPECT_EQ(clerk->task->pick_list.row_value, clerk->task->pick_list.rows[1].value);
  // Fewer reads than half the records: the search for the end was given up on the way.
  EXPECT_LT(records_read - before, large_company::records / 2);
  begin_anew();
}

}

// The journal and the balances: through the life of a document, and with stations that work and die at once.
#include "postings/postings.h"
#include <sys/resource.h>
#include <sys/wait.h>
#include <csignal>
#include <map>
#include <set>
#include <thread>
#include "bookkit/bookkit.h"
#include "pws.h"
#include "rebuild/rebuild.h"
#include "record/upkeep.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/jn.h"
#include "tables/tj.h"
#include "tests/fixtures/books.h"

namespace {

constexpr int db = company_slot;
// The test of faults expects this day in a report as 12/09/2025, so the two change together.
constexpr std::uint16_t some_day = 46000;

// Gives the address of the journal record, or 0 if the posting failed. With previous, the new
// lines replace those of that record, which is read with a lock and handed over in the block.
mlDMA post(std::vector<posting_line> lines, mlDMA name, mlDMA previous = 0, std::uint16_t day = some_day,
           std::uint16_t flags = tj::flags::normal) {
  // The end marker goes in before the block takes lines.data(), as growing the vector may move it.
  lines.push_back({0, end_of_postings});
  const posting_block block{
      name, 0, flags, day, tj::kind::sales_invoice, 0, lines.data(), rcredl(db, previous)};
  return tj_create(db, dadfil(db, tj::table), &block);
}

record_ptr locked(mlDMA address) { return record_ptr(rcredl(db, address)); }

struct ledger : books {
  mlDMA receivable, payable, sales, anna, bert;
  void SetUp() override {
    books::SetUp();
    receivable = add_account("1100", gl::flags::receivable);
    payable = add_account("2000", gl::flags::payable);
    sales = add_account("4000");
    anna = add_partner("ANNA");
    bert = add_partner("BERT");
  }
  // Debits are positive and credits negative, in cents: 500 puts 500 on receivables and -500 on
  // sales, which sum to zero.
  mlDMA sell(std::int64_t cents, mlDMA to, mlDMA previous = 0, std::uint16_t day = some_day) {
    return post({{cents, receivable}, {-cents, sales}}, to, previous, day);
  }
  std::int64_t owed_by(mlDMA name) { return figure(link(name, name::value::customer), ar::fixed::balance); }

  using figures = std::vector<std::int64_t>;
  // Each call first compares the balances on file with the journal, so a test that looks at four
  // figures also finds faults elsewhere.
  figures balances() {  // receivable, sales, Anna, Bert
    EXPECT_EQ(check_ledger(db, [](const char* fault) { ADD_FAILURE() << fault; }), 0);
    return {figure(receivable, gl::fixed::balance), figure(sales, gl::fixed::shown_balance), owed_by(anna),
            owed_by(bert)};
  }

  // What it prints, and "=" with its exit code.
  std::string kelmar(const char* command) {
    std::FILE* out = popen((built("kelmar") + " " + command + " " + file + "; echo =$?").c_str(), "r");
    std::string said;
    for (int c; (c = std::fgetc(out)) != EOF;) said += static_cast<char>(c);
    pclose(out);
    return said;
  }
};

TEST_F(ledger, balances_follow_the_life_of_a_document) {
  const mlDMA at = sell(500, anna);
  EXPECT_EQ(balances(), (figures{500, -500, 500, 0}));
  // Posting over the same address takes the 500 back and adds 700, so the balance is 700 and not
  // 1200.
  EXPECT_EQ(sell(700, anna, at), at);
  EXPECT_EQ(balances(), (figures{700, -700, 700, 0}));
  sell(700, bert, at);
  EXPECT_EQ(balances(), (figures{700, -700, 0, 700})) << "the same amounts under another name";

  const mlDMA reversal = tj_void(db, locked(at).get());
  EXPECT_EQ(balances(), (figures{0, 0, 0, 0}));
  EXPECT_STREQ(occ_text(locked(reversal).get(), tj::text::amount, 0),
               "-700\xFF"
               "700");
  EXPECT_EQ(figure(reversal, tj::fixed::flags), tj::flags::normal | tj::flags::voided | tj::flags::second);

  // The entry's amounts have been taken back by now, so the 300 posted over it must not subtract
  // them once more: 0 + 300 is 300.
  EXPECT_TRUE(tj_delete(db, locked(reversal).release()) && tj_take_back(db, locked(at).get()));
  sell(300, bert, at);
  EXPECT_EQ(balances(), (figures{300, -300, 0, 300}));
  EXPECT_TRUE(tj_delete(db, locked(at).release()));
  EXPECT_EQ(balances(), (figures{0, 0, 0, 0}));
  EXPECT_EQ(mlfirst(db, dadfil(db, tj::table)), 0u);
  EXPECT_FALSE(WarnPWSLockSet());
}

// A repeated call still succeeds but must not move the balances again: a second taking back would
// leave -500, a second write 180. An entry filed as voided does not count, so its 5 is not in the
// 90.
TEST_F(ledger, nothing_is_done_twice) {
  const record_ptr r = locked(sell(500, anna));
  EXPECT_TRUE(tj_take_back(db, r.get()) && tj_take_back(db, r.get()));
  EXPECT_EQ(balances(), (figures{0, 0, 0, 0}));
  occ_put_text(r.get(), tj::text::amount, 0, "90\xFF-90");
  EXPECT_TRUE(tj_write(db, r.get()) && tj_write(db, r.get()));
  post({{5, receivable}, {-5, sales}}, anna, 0, some_day, tj::flags::normal | tj::flags::voided);
  EXPECT_EQ(balances(), (figures{90, -90, 90, 0}));
}

TEST_F(ledger, every_line_keeps_its_number_and_vendors_are_owed_below_zero) {
  const record_ptr r = locked(post({{0, 0}, {40, sales, {0, 6}, 8}, {-40, payable}}, bert));
  EXPECT_STREQ(occ_text(r.get(), tj::text::amount, 0),
               "0\xFF"
               "40\xFF-40");
  EXPECT_EQ(occ_value(r.get(), tj::value::centre_2, 2), 6u);
  EXPECT_EQ(occ_value(r.get(), tj::value::job, 2), 8u);
  EXPECT_EQ(figure(link(bert, name::value::vendor), ap::fixed::balance), -40);
  EXPECT_EQ(balances(), (figures{0, 40, 0, 0}));
}

TEST_F(ledger, tells_what_a_document_has_posted_on_a_line) {
  const composite_account account{sales, {5, 6}, 8};
  const record_ptr r = locked(post({posting_to(account, 40), {-40, payable}}, bert)), document(rctmp());
  // Occurrence 2 of field 3 holds the journal line number 1. Read without that occurrence, the
  // field gives a number for which the amount is 0 and the account is empty.
  put_number_in(document.get(), 3, 2, 1);
  EXPECT_EQ(posting_in(document.get(), 3, 2), 1);
  EXPECT_EQ(posted_amount(r.get(), 1), 40);
  EXPECT_TRUE(posted_account(r.get(), 1) == account);
  const int none = posting_in(document.get(), 3);
  EXPECT_EQ(posted_amount(r.get(), none), 0);
  EXPECT_TRUE(posted_account(r.get(), none) == composite_account{});
}

TEST_F(ledger, a_posting_that_fails_changes_nothing) {
  // The address in gone outlives its record, which is deleted next. The failing posting is to
  // replace the one at this address, so the last check would show if the old 500 had been taken
  // back.
  const mlDMA at = sell(500, anna), gone = add_account("9999");
  ASSERT_TRUE(rcdel(db, rcredl(db, gone)));
  EXPECT_EQ(post({{9, receivable}, {-9, gone}}, bert, at), 0u);
  EXPECT_EQ(shown_texts(), "An account of this document is no longer on file.");
  EXPECT_EQ(sell(9, gone, at), 0u);
  EXPECT_EQ(shown_texts(), "The name of this document is no longer on file.");
  EXPECT_EQ(balances(), (figures{500, -500, 500, 0}));
}

TEST_F(ledger, a_full_disk_only_asks_for_room_and_then_files) {
  // A write beyond the file size limit raises SIGXFSZ, which would end the process; when it is
  // ignored, the write fails with an error, much as on a full disk.
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  // The soft limit is the present size, so the file cannot grow. The hard limit stays, which lets
  // the soft one be raised again.
  const rlimit full{std::filesystem::file_size(file), before.rlim_max};
  const std::string notes(100'000, 'x');
  // With 2 both tries meet the limit and nothing is filed; with 1 the second try has room. The 1
  // comes last so that the old limit is back in force when the test ends.
  for (const int full_tries : {2, 1}) {
    int tries = 0;
    const bool filed = all_or_nothing(db, [&] {
      setrlimit(RLIMIT_FSIZE, ++tries <= full_tries ? &full : &before);
      for (int n = 0; n < 200; ++n)
        if (!add(name::table, {("N" + std::to_string(n)).c_str(), notes.c_str()})) return false;
      return true;
    });
    EXPECT_EQ(filed, full_tries == 1);
    EXPECT_EQ(tries, 2);
    const auto shown = take_shown();
    ASSERT_EQ(shown.size(), static_cast<std::size_t>(full_tries)) << shown.back().text;
    EXPECT_TRUE(shown[0].text.starts_with("You are almost out of room")) << shown[0].text;
    if (!filed) {
      EXPECT_EQ(shown[1].text, "There is still no room on the drive. Nothing was changed.");
    }
  }
}

TEST_F(ledger, an_entry_may_touch_more_accounts_than_a_station_can_lock) {
  std::vector<posting_line> lines{{-150, sales}};
  for (int n = 0; n < 150; ++n) lines.push_back({1, add_account(std::to_string(5000 + n).c_str())});
  EXPECT_TRUE(post(lines, 0));
  EXPECT_EQ(balances(), (figures{0, -150, 0, 0}));
}

TEST_F(ledger, an_account_has_a_balance_for_each_day) {
  sell(1, anna, 0, some_day);
  const mlDMA second = post({{5, receivable}, {15, receivable}, {-20, sales}}, anna, 0, some_day + 1);
  sell(300, anna, 0, some_day + 300);
  // Balances run on from day to day: 1, then 1 + 5 + 15 = 21, then 321. Voiding the second entry
  // takes its 20 off from the entry's own day on.
  const auto by_day = [&] {
    figures all;
    for (int day : {-1, 0, 1, 300}) all.push_back(account_balance_at(receivable, some_day + day));
    return all;
  };
  EXPECT_EQ(by_day(), (figures{0, 1, 21, 321}));
  tj_void(db, locked(second).get());
  EXPECT_EQ(by_day(), (figures{0, 1, 1, 301}));
}

TEST_F(ledger, check_names_what_is_out_of_step_and_mend_sets_it_by_the_journal) {
  sell(500, anna);
  EXPECT_EQ(kelmar("--check"), "No faults.\n=0\n");
  edit(sales, [](record_buffer* r) { put_fixed_int(r, gl::fixed::balance, 1234); });
  edit(link(anna, name::value::customer), [](record_buffer* r) { put_fixed_int(r, ar::fixed::balance, 0); });
  edit(link(bert, name::value::vendor), [](record_buffer* r) { put_fixed_int(r, ap::fixed::balance, -100); });
  const std::string said = kelmar("--check");
  for (const char* fault :
       {"account 4000 is 12.34, the journal gives -5.00", "customer ANNA is 0.00, the journal gives 5.00",
        "vendor BERT is -1.00", "3 faults", "=1"})
    EXPECT_NE(said.find(fault), std::string::npos) << said;
  EXPECT_TRUE(kelmar("--mend").ends_with("No faults.\n=0\n"));
  EXPECT_EQ(balances(), (figures{500, -500, 500, 0}));

  // Mending the balances cannot help here, as the fault is in the entry itself: 1.00 debited, 0.70
  // credited.
  post({{100, receivable}, {-70, sales}}, anna);
  EXPECT_NE(kelmar("--mend").find("of 12/09/2025: debits and credits differ by 0.30\n1 faults remain."),
            std::string::npos);
  // An amount on a record flagged as a centre counts as posted to no account.
  post({{500, receivable}, {-500, add_account(".88", gl::flags::centre)}}, anna);
  EXPECT_NE(kelmar("--check").find(": 5.00 are posted to no account"), std::string::npos);
}

// The balance is all that is left of it.
TEST_F(ledger, tells_what_a_lost_record_has_posted_and_leaves_it_there) {
  const mlDMA lost = post({{500, receivable}, {-500, sales}}, anna);
  const DMA data = mlpdma(db, lost);
  std::int32_t length = 0;
  const std::int32_t none = 0;
  // The length at the start of the record's data is saved, then set to 0, which makes the record
  // count as damaged.
  ASSERT_TRUE(kelin(db, data, sizeof length, &length) && kelout(db, data, sizeof none, &none));
  const std::string said = kelmar("--mend");
  for (const std::string& told : {"the record " + std::to_string(lost) + " is damaged",
                                  std::string("customer ANNA is 5.00, the journal gives 0.00")})
    EXPECT_NE(said.find(told), std::string::npos) << said;
  // With the length back, everything agrees at once: the mending has left ANNA's 5.00 alone
  // instead of setting it to the journal's 0.00.
  kelout(db, data, sizeof length, &length);
  EXPECT_EQ(balances(), (figures{500, -500, 500, 0}));
}

// Stations --------------------------------------------------------------------------------------------------

std::vector<mlDMA> all_of(const char* table) {
  std::vector<mlDMA> all;
  for (mlDMA at = mlfirst(db, dadfil(db, table)); at; at = mlget(db, at, 1)) all.push_back(at);
  return all;
}

// A clerk works on documents that all stations share. Their field 1 leads to their journal records.
struct clerk {
  // Has to stay the first member, since keep_books sets it by position. Each clerk draws from a
  // seed of its own, so the tasks share no state through rand_r.
  unsigned seed;
  std::vector<mlDMA> accounts = all_of(gl::table), names = all_of(name::table), documents = all_of(jn::table);

  mlDMA any(const std::vector<mlDMA>& of) { return of[rand_r(&seed) % of.size()]; }
  mlDMA post_any(mlDMA previous) {
    // The first line takes the opposite of each line that follows, so the entry sums to zero:
    // after 300 and -120 it holds -180. One to six lines follow, of -5000 to 14999 cents.
    std::vector<posting_line> lines{{0, any(accounts)}};
    for (int n = rand_r(&seed) % 6; n >= 0; --n) {
      lines.push_back({rand_r(&seed) % 20000 - 5000, any(accounts)});
      lines[0].amount -= lines.back().amount;
    }
    return post(lines, any(names), previous);
  }

  // As documents do it without a change of their own round it, so that a station may die between two calls.
  void work() {
    // The document is read with a lock and written at the end, so that two clerks do not change
    // the same one at once.
    record_ptr document = locked(any(documents));
    mlDMA first = occ_value(document.get(), 1, 1), reversal = occ_value(document.get(), 1, 2);
    // A station may have died after deleting the entry but before writing the document, which then
    // leads to a record that is gone.
    if (!locked(first)) first = 0;
    // 0 voids, 1 deletes, 2 takes back and posts again, 3 and 4 post over the entry. A document
    // without an entry gets a new one in all five cases.
    const int what = rand_r(&seed) % 5;
    if (reversal) tj_delete(db, locked(std::exchange(reversal, 0)).release());
    if (first && what == 0) {
      reversal = tj_void(db, locked(first).get());
    } else if (first && what == 1) {
      tj_delete(db, locked(std::exchange(first, 0)).release());
    } else {
      if (what == 2) tj_take_back(db, locked(first).get());
      first = post_any(first);
    }
    occ_put_value(document.get(), 1, 1, first);
    occ_put_value(document.get(), 1, 2, reversal);
    rcwrtd(db, document);
  }

  // As a screen for master records files: it holds the account for a moment, and postings have to wait.
  void rename_account() {
    books::edit(any(accounts), [&](record_buffer* r) {
      std::this_thread::yield();
      occ_put_text(r, gl::text::name, 1, std::to_string(seed).c_str());
    });
  }
};

int keep_books(unsigned seed, int rounds) {
  std::atomic<int> complaints{0};
  std::vector<std::thread> tasks;
  for (unsigned n : {0, 1})
    tasks.emplace_back([&, n] {
      clerk c{seed * 2 + n};
      // Every eighth round, from the first on, renames an account. A count of -1 is not met by
      // counting up, so such a station works until it is killed.
      for (int round = 0; round != rounds; ++round) round % 8 ? c.work() : c.rename_account();
      // Having to wait is normal here. Any other text is a complaint, and their number becomes the
      // exit code of the station.
      for (const shown_text& shown : take_shown())
        if (shown.text.find("please wait") == std::string::npos) {
          std::puts(shown.text.c_str());
          ++complaints;
        }
    });
  for (auto& t : tasks) t.join();
  return complaints;
}

// The number that was offered may be taken by the time it is filed.
int file_numbers(int rounds) {
  const int table = dadfil(db, jn::table);
  const record_ptr by_number(ixopen(db, table, 1));
  const auto is_taken = [&](const char* number) {
    char key[most_key_bytes + 8] = {};
    put_key_text(key, by_number.get(), 1, number);
    return ixexac(db, by_number.get(), reinterpret_cast<std::uint8_t*>(key)) != 0;
  };
  for (long offered_before = 0; rounds--;) {
    char number[100];
    get_module_setting(db, "jn", "no", 0, "", number);
    if (std::atol(number) < std::exchange(offered_before, std::atol(number))) {
      std::puts("it ran back");
      return 1;
    }
    // The lock covers the test and the filing. Without it two stations could both find a number
    // free and both file it.
    rcdlok(db, chain_key(table));
    while (is_taken(number)) next_number_text(number);
    books::add(jn::table, {number});
    series_filed(db, "jn", "no", 0, "", number);
    rcdunlok(db, chain_key(table));
    // A station that was offered 1001 but filed 1002 reports the 1001 here; the next offer must
    // not go back because of it.
    series_filed(db, "jn", "no", 0, "", std::to_string(offered_before).c_str());  // one who was slow
  }
  return 0;
}

pid_t start_station(const char* work, const std::string& file, int seed, int rounds) {
  const std::string seed_text = std::to_string(seed), rounds_text = std::to_string(rounds);
  const pid_t child = fork();
  // The child starts this same program afresh, and the first word, station, leads main past the
  // tests.
  if (child) return child;
  execl("/proc/self/exe", "station", work, file.c_str(), seed_text.c_str(), rounds_text.c_str(), nullptr);
  // Reached if execl fails. _exit leaves without the exit handlers and buffers copied from the
  // parent, and 127 makes expect_success fail.
  _exit(127);
}

void expect_success(const std::vector<pid_t>& stations) {
  for (const pid_t p : stations) {
    int status = -1;
    waitpid(p, &status, 0);
    EXPECT_EQ(status, 0);
  }
}

// About a tenth of TEST_SECONDS each takes, on a machine that does nothing else.
int rounds_of(int usual) {
  const char* const seconds = std::getenv("TEST_SECONDS");
  // TEST_SECONDS of 60 gives ten times the usual rounds; unset or below 12 gives the usual number.
  return usual * std::max(seconds ? std::atoi(seconds) / 6 : 1, 1);
}

struct stations : ledger {
  void SetUp() override {
    ledger::SetUp();
    add_account("1110", gl::flags::receivable);
    dadfil(db, tj::table);
  }
  void add_documents() {
    for (int n = 0; n < 40; ++n) add(jn::table, {std::to_string(n).c_str()});
  }

  // Added up here once more, without the library.
  void expect_books_in_step() {
    std::map<mlDMA, std::int64_t> of_account, of_customer, of_vendor;
    int counted = 0;
    for (const mlDMA at : all_of(tj::table)) {
      const record_ptr r(rcred(db, at));
      // Voided entries have no part in the balances, so they are left out of the sums as well.
      if (fixed_int(r.get(), tj::fixed::flags) & tj::flags::voided) continue;
      ++counted;
      for (int n = occ_count(r.get(), tj::text::amount); n; --n) {
        const mlDMA account = occ_value(r.get(), tj::value::account, n), name = link(at, tj::value::name);
        const std::int64_t cents = number_in(r.get(), tj::text::amount, n),
                           flags = figure(account, gl::fixed::flags);
        of_account[account] += cents;
        if (flags & gl::flags::receivable) of_customer[name] += cents;
        if (flags & gl::flags::payable) of_vendor[name] += cents;
      }
    }
    std::int64_t debits_less_credits = 0;
    for (const mlDMA account : all_of(gl::table)) {
      EXPECT_EQ(figure(account, gl::fixed::balance), of_account[account]);
      debits_less_credits += figure(account, gl::fixed::balance);
    }
    for (const mlDMA name : {anna, bert}) {
      EXPECT_EQ(owed_by(name), of_customer[name]);
      EXPECT_EQ(figure(link(name, name::value::vendor), ap::fixed::balance), of_vendor[name]);
    }
    EXPECT_EQ(debits_less_credits, 0);
    // An empty journal would agree with empty balances; this makes sure that there was something
    // to compare.
    EXPECT_GT(counted, 5);
    EXPECT_EQ(kelmar("--check"), "No faults.\n=0\n");
  }
};

TEST_F(stations, four_with_two_tasks_each_keep_the_books_in_step) {
  add_documents();
  std::vector<pid_t> running;
  for (int n = 0; n < 4; ++n) running.push_back(start_station("books", file, n, rounds_of(400)));
  balances();  // also while they work
  expect_success(running);
  expect_books_in_step();
}

TEST_F(stations, that_are_killed_leave_them_in_step) {
  add_documents();
  constexpr int for_ever = -1;
  std::vector<pid_t> running;
  for (int n = 0; n < 4; ++n) running.push_back(start_station("books", file, n, for_ever));
  const int deaths = rounds_of(4) + 16;
  for (int n = 0; n < deaths; ++n) {
    // Waits until the sales balance has been seen to change 30 times, so that stations are at work
    // before the next one dies. After 20000 looks the wait ends anyway.
    for (int moves = 0, waits = 0; moves < 30 && waits < 20000; ++waits) {
      const std::int64_t before = figure(sales, gl::fixed::balance);
      thread_sleep(1);
      moves += figure(sales, gl::fixed::balance) != before;
    }
    pid_t& victim = running[n % 4];
    kill(victim, SIGKILL);
    waitpid(victim, nullptr, 0);
    // The last four are not replaced, so no station is left when the books are added up.
    if (n < deaths - 4) victim = start_station("books", file, n + 4, for_ever);
  }
  expect_books_in_step();
}

TEST_F(stations, eight_that_file_at_once_use_each_number_once) {
  const int each = rounds_of(60);
  ASSERT_TRUE(dadfil(db, jn::table) && put_module_setting(db, "jn", "no", 0, "", "1001"));
  std::vector<pid_t> running;
  for (int n = 0; n < 8; ++n) running.push_back(start_station("numbers", file, n, each));
  expect_success(running);
  std::set<std::int64_t> numbers;
  // The set drops duplicates, so its size shows that each number was used once. With 60 each, 480
  // numbers from 1001 end at 1480, and 1481 is offered next.
  for (const mlDMA at : all_of(jn::table)) numbers.insert(number_in(record_ptr(rcred(db, at)).get(), 1));
  ASSERT_EQ(std::ssize(numbers), 8 * each);
  char next[100];
  get_module_setting(db, "jn", "no", 0, "", next);
  EXPECT_EQ(*numbers.rbegin(), 1000 + 8 * each);
  EXPECT_EQ(std::atol(next), 1001 + 8 * each);
}

}

int main(int count, char** words) {
  // Comes before gtest, as a station runs no tests. Its words are station, work, file, seed and
  // rounds, in the order of start_station; exit code 2 means that the books did not open.
  if (!std::strcmp(words[0], "station")) {
    if (!open_books(words[2])) return 2;
    const int rounds = std::atoi(words[4]);
    const int result =
        std::strcmp(words[1], "books") ? file_numbers(rounds) : keep_books(std::atoi(words[3]), rounds);
    kelclose(db);
    return result;
  }
  testing::InitGoogleTest(&count, words);
  return RUN_ALL_TESTS();
}

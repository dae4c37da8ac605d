// Two bookkeepers make, change, void and delete entries of all three kinds, by chance and at once. Accounts,
// stock and its value agree with the entries that stand. TEST_ROUNDS and TEST_SEED choose another run.
#include <future>

#include "tables/tj.h"
#include "tests/fixtures/clerks/journal.h"

namespace {

using flags = jn::flags;

struct any_entry : invoice {
  amount first_value = worth_of_stock();

  // What must hold
  void expect_books_agree(std::size_t opening_records) const {
    figures ledger, moved;
    std::size_t journal_records = opening_records;
    for (const mlDMA at : all(T_JN)) {
      const record_ptr r = read_of(db, T_JN, at);
      const int journals = occ_count_values(r.get(), jn::value::journal);
      for (int n = journals; n; --n) journal_records += occ_value(r.get(), jn::value::journal, n) != 0;
      if (fixed_int(r.get(), jn::fixed::flags) & flags::voided) continue;
      for (int n = journals; n; --n) {
        const record_ptr journal = read_of(db, T_TJ, occ_value(r.get(), jn::value::journal, n));
        for (int line = occ_count(journal.get(), tj::text::amount); line; --line)
          add(ledger, name_of(T_GL, occ_value(journal.get(), tj::value::account, line)),
              number_in(journal.get(), tj::text::amount, line));
      }
      for (int line = occ_count(r.get(), jn::text::quantity); line; --line)
        if (const mlDMA item = occ_value(r.get(), jn::value::item, line))
          add(moved, name_of(T_ITEM, item), number_in(r.get(), jn::text::quantity, line));
    }
    EXPECT_EQ(accounts(), ledger);
    EXPECT_EQ(stock(), moved);
    EXPECT_EQ(all(T_TJ).size(), journal_records);
    amount posted = 0;
    for (const auto& [number, change] : accounts())
      if (number.starts_with("12") && number != "1250") posted += change;
    EXPECT_EQ(worth_of_stock() - first_value, posted);
    EXPECT_EQ(company.check(), "");
  }
};

}

TEST_F(any_entry, agrees_with_the_books_while_others_file) {
  for (const char* number : {"SHED", "FENCE"}) add_job(number);
  ASSERT_TRUE(
      put_user({"JUNE", "", {area::ledger | area::inventory | area::administrator}, {}, true}, "secret"));
  count_from_now();
  const std::size_t opening_records = all(T_TJ).size();
  bookkeeper clerks[] = {{*this, 3, 0, 2}, {*this, 3, 1, 2}};
  for (int round = from_environment("TEST_ROUNDS", 4); round && !HasFailure(); --round) {
    std::string steps[2];
    for (bookkeeper& clerk : clerks) {
      std::string& own = steps[clerk.place] = clerk.may_hear;
      clerk.begin_sitting();
      for (int n = 0; n < 5; ++n) own += clerk.deed() + "expect @ = Add:\n";
    }
    auto other = std::async(std::launch::async, [&] { return company.play(steps[1], "JUNE"); });
    EXPECT_EQ(company.play(steps[0]), "") << steps[0];
    EXPECT_EQ(other.get(), "") << steps[1];
    expect_books_agree(opening_records);
  }
  EXPECT_GT(all(T_JN).size(), 8U);
}

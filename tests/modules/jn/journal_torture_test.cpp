// Two bookkeepers make, change, void and delete entries of all three kinds, by chance and at once. Accounts,
// stock and its value agree with the entries that stand. TEST_ROUNDS and TEST_SEED choose another run.
#include <future>
#include <random>

#include "tables/jn.h"
#include "tables/job.h"
#include "tables/tj.h"
#include "tests/fixtures/invoices.h"

namespace {

using flags = jn::flags;

int from_environment(const char* name, int usual) { return getenv(name) ? std::atoi(getenv(name)) : usual; }

void add(figures& sums, const std::string& name, amount more) {
  if (!(sums[name] += more)) sums.erase(name);
}

struct any_entry : invoice {
  std::mt19937 dice{static_cast<unsigned>(from_environment("TEST_SEED", 3))};
  amount first_value = value_of_stock();

  int roll(int sides) { return static_cast<int>(dice() % sides); }
  std::string one_of(const std::vector<std::string>& texts) { return texts[roll(std::ssize(texts))]; }
  std::string name_of(table_slot table, mlDMA at) const { return text_in(read_of(db, table, at).get(), 1); }
  amount value_of_stock() const {
    amount value = 0;
    for (const mlDMA at : all(T_ITEM)) value += stock_value(read_of(db, T_ITEM, at).get());
    return value;
  }
  void add_jobs() const {
    for (const char* number : {"SHED", "FENCE"}) {
      record_ptr job(rcalc(db, get_global_record()->tables[T_JOB][db].number));
      occ_put_text(job.get(), job::text::number, 0, number);
      rcwrtd(db, job);
    }
  }

  // What they do
  std::string money() { return std::to_string(1 + roll(500)) + one_of({".00", ".05", ".99"}); }
  std::string count() { return one_of({"1", "2", "7", "0.5", "13"}); }
  std::string item() { return one_of({"HOSE", "HOSE", "SHOVEL", "GLOVES", "VS101"}); }
  std::string entry() {
    std::string steps = "open JN\n";
    if (!roll(4)) steps += "go RE\nenter 12312027\ngo AC:1\n";
    for (int n = roll(3); n >= 0; --n)
      steps += "enter " + one_of({"6100", "6310.10", "1020"}) + " | " + money() + " | Paid\n";
    return steps + "enter 2020\n";
  }
  std::string stock_change() {
    std::string steps = "open IC\n";
    for (int n = roll(3); n >= 0; --n)
      steps += (roll(3) ? "enter " + count() : "press Enter\nenter " + count()) + " | " + item() + "\n";
    return steps + "enter | | 5300\n";
  }
  std::string job_stock() {
    std::string steps = "open INVJOB\n";
    for (int n = roll(3); n >= 0; --n)
      steps += "enter " + count() + " | " + item() + " | 1230+" + one_of({"SHED", "FENCE"}) + "\n";
    return steps;
  }
  std::string change_of(const record_buffer* r) {
    const std::int64_t kind = fixed_int(r, jn::fixed::flags);
    const bool moves_stock = kind & (flags::inventory_change | flags::for_job);
    const std::string screen = kind & flags::for_job ? "INVJOB" : moves_stock ? "IC" : "JN";
    const std::string shown =
        "open " + screen + "\ngo NO\nenter " + text_in(r, jn::text::number) + "\nexpect @ = Select:\n";
    if (!roll(5)) return shown + undone("D");
    if (kind & flags::voided) return shown + undone("U");
    if (!roll(3)) return shown + undone("V");
    if (!roll(4)) return shown + "press Alt+F10\npress F10\n";
    const bool out = moves_stock && number_in(r, jn::text::quantity, 1) < 0;
    const std::string edit =
        !roll(3)       ? "go CM\nenter Seen\n"
        : !moves_stock ? "go DR:1\nenter " + money() + "\n"
        : roll(2)      ? "go " + std::string(out ? "CR" : "DR") + ":1\nenter " + money() + "\n"
                  : "go " + std::string(out ? "QO" : "QU") + ":1\npress Delete x9\nenter " + count() + "\n";
    return shown + edit + "press F10\n";
  }
  std::string deeds(int station, const std::vector<mlDMA>& entries) {
    std::string steps = "pass Copy this record | Y\npass Abandon | Y\npass has been used\n";
    for (int n = 0; n < 3; ++n)
      steps += (roll(3) ? roll(2) ? stock_change() : entry() : job_stock()) + "press F10\nexpect @ = Add:\n";
    for (std::size_t n = station; n < entries.size(); n += 2)
      if (!roll(3)) steps += change_of(read_of(db, T_JN, entries[n]).get()) + "expect @ = Add:\n";
    return steps;
  }

  // What must hold
  void expect_books_agree(std::size_t opening_records) const {
    figures ledger, moved;
    std::size_t journal_records = opening_records;
    for (const mlDMA at : all(T_JN)) {
      const record_ptr r = read_of(db, T_JN, at);
      const int journals = occ_count_values(r.get(), jn::value::journal);
      journal_records += journals;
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
    EXPECT_EQ(value_of_stock() - first_value, posted);
    EXPECT_EQ(company.check(), "");
  }
};

}

TEST_F(any_entry, agrees_with_the_books_while_others_file) {
  add_jobs();
  ASSERT_TRUE(
      put_user({"JUNE", "", {area::ledger | area::inventory | area::administrator}, {}, true}, "secret"));
  count_from_now();
  const std::size_t opening_records = all(T_TJ).size();
  for (int round = from_environment("TEST_ROUNDS", 4); round && !HasFailure(); --round) {
    const std::vector<mlDMA> entries = all(T_JN);
    const std::string steps[] = {deeds(0, entries), deeds(1, entries)};
    auto other = std::async(std::launch::async, [&] { return company.play(steps[1], "JUNE"); });
    EXPECT_EQ(company.play(steps[0]), "") << steps[0];
    EXPECT_EQ(other.get(), "") << steps[1];
    expect_books_agree(opening_records);
  }
  EXPECT_GT(all(T_JN).size(), 8U);
}

// Whatever a buyer does to orders and purchase invoices while the goods are being sold, stock, its value, the
// accounts and what is still to come agree with the invoices that stand.
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run.
#include <sys/wait.h>

#include <chrono>
#include <csignal>
#include <future>
#include <random>
#include <set>

#include "tables/ap.h"
#include "tables/bq.h"
#include "tables/tj.h"
#include "tables/vb.h"
#include "tests/fixtures/invoices.h"

namespace {

amount quantity_in(const record_buffer* r, int field, int line = 1) {
  return quantity_of(text_in(r, field, line).c_str());
}

int from_environment(const char* name, int usual) { return getenv(name) ? std::atoi(getenv(name)) : usual; }

struct buying : invoice {
  std::mt19937 dice{static_cast<unsigned>(from_environment("TEST_SEED", 1))};
  std::vector<mlDMA> untouched;  // in this sitting, so that their records say what the screen will show
  int filings = 0;
  amount first_owed = owed();

  int roll(int sides) { return static_cast<int>(dice() % sides); }
  std::string one_of(const std::vector<std::string>& texts) { return texts[roll(std::ssize(texts))]; }

  // What the buyer does
  // ---------------------------------------------------------------------------------------

  std::string quantity() { return roll(6) ? one_of({"1", "3", "7", "12", "0.5"}) : "-2"; }
  std::string item() { return one_of({"HOSE", "HOSE", "RAKE", "GLOVES", "GD103"}); }  // the last by the box
  std::string price(int line) {
    return "go UP:" + std::to_string(line) + "\nenter " + one_of({"0", "11.37", "24.00", "30.3333", "2.05"}) +
           "\n";
  }
  std::string filed_by_key() { return "press F10\nexpect NM empty\n"; }

  std::string bought(bool any_way = true) {
    std::string steps = "open VB\nenter IRONWOOD | IW" + std::to_string(++filings) + "\n";
    if (any_way && roll(2))
      steps += "go BQ\nenter 3001\ngo QR:1\nenter " + quantity() + "\ngo QR:2\nenter " + quantity() + "\n";
    else
      for (int line = 1, lines = 1 + roll(3); line <= lines; ++line)
        steps +=
            "go QO:" + std::to_string(line) + "\nenter " + quantity() + " | " + item() + "\n" + price(line);
    if (!roll(3)) steps += "go FA\nenter 17.00\nclick Spread\n";
    return steps + filed_by_key();
  }
  std::string sold() {
    return "open NV\nenter CASH | | " + one_of({"1", "5", "20"}) + " | " + item() + "\n" + filed_by_key();
  }
  std::string changed(const record_buffer* r) {
    const std::string shown =
        "open VB\ngo VB\nenter " + text_in(r, vb::text::number) + "\nexpect @ = Select:\n";
    const std::string line =
        ":" + std::to_string(1 + roll(std::max(occ_count_values(r, vb::value::item), 1)));
    if (fixed_int(r, vb::fixed::flags) & vb::flags::voided) return shown + undone("U");
    switch (roll(6)) {
      case 0: return shown + undone("D");
      case 1:
      case 2: return shown + undone("V");
      case 3: return shown + "go QR" + line + "\nenter " + quantity() + "\n" + filed_by_key();
      case 4: return shown + "go AM" + line + "\nenter " + one_of({"5.00", "33.33"}) + "\n" + filed_by_key();
      default: return shown + "go VI\nenter X" + std::to_string(++filings) + "\n" + filed_by_key();
    }
  }
  std::string deed() {
    if (!roll(4)) return sold();
    if (!roll(8))
      return "open BQ\ngo BQ\nenter 3001\ngo QO:1\nenter " + one_of({"10", "25", "1200"}) + "\n" +
             filed_by_key();
    if (untouched.empty() || roll(2)) return bought();
    std::swap(untouched[roll(std::ssize(untouched))], untouched.back());
    const record_ptr r = read_of(db, T_VB, untouched.back());
    untouched.pop_back();
    return changed(r.get());
  }

  // What must hold
  // --------------------------------------------------------------------------------------------

  amount owed() const {
    const record_ptr who = read(T_NAME, "IRONWOOD");
    return fixed_int(read_of(db, T_VENDOR, occ_value(who.get(), name::value::vendor, 1)).get(),
                     ap::fixed::balance);
  }
  amount value_missing_in_ledger() const {
    amount missing = 0;
    for (const mlDMA at : all(T_ITEM)) missing += stock_value(read_of(db, T_ITEM, at).get());
    for (const auto& [number, moved] : accounts())
      if (number.starts_with("12")) missing -= moved;
    return missing;
  }

  void expect_books_agree() const {
    figures received;
    amount open[3] = {};
    const record_ptr on_order = read(T_BQ, "3001");
    for (int line : {1, 2}) open[line] = quantity_in(on_order.get(), bq::text::ordered, line);
    amount billed = 0;
    for (const mlDMA at : all(T_VB)) {
      const record_ptr r = read_of(db, T_VB, at);
      if (fixed_int(r.get(), vb::fixed::flags) & vb::flags::voided) continue;
      const record_ptr journal = read_of(db, T_TJ, occ_value(r.get(), vb::value::journal, 1));
      billed += number_in(journal.get(), tj::text::amount,
                          static_cast<int>(number_in(r.get(), vb::text::account_posting)));
      for (int line = occ_count_values(r.get(), vb::value::item); line; --line) {
        const record_ptr goods = read_of(db, T_ITEM, occ_value(r.get(), vb::value::item, line));
        const std::string number = text_in(goods.get(), 1);
        received[number] += quantity_in(r.get(), vb::text::received, line) * (number == "GD103" ? 12 : 1);
        if (occ_value(r.get(), vb::value::order, 1))
          open[number == "HOSE" ? 1 : 2] -= quantity_in(r.get(), vb::text::received, line);
      }
    }
    for (const mlDMA at : all(T_INVOICE)) {
      const record_ptr r = read_of(db, T_INVOICE, at);
      received[text_in(read_of(db, T_ITEM, occ_value(r.get(), nv::value::item, 1)).get(), 1)] -=
          quantity_in(r.get(), nv::text::shipped);
    }
    std::erase_if(received, [](auto& entry) { return !entry.second; });
    EXPECT_EQ(stock(), received);
    EXPECT_EQ(owed() - first_owed, billed);
    for (int line : {1, 2})
      EXPECT_EQ(quantity_in(on_order.get(), bq::text::open, line), std::max<amount>(open[line], 0));
    EXPECT_EQ(company.check(), "");
  }
};

}

TEST_F(buying, in_any_order_leaves_the_books_right) {
  constexpr int sittings = 6, deeds = 6;
  ASSERT_EQ(company.play("open BQ\nenter IRONWOOD | 1000 | HOSE | 1000 | RAKE\n" + filed), "");
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 0));
  const amount missing = value_missing_in_ledger();
  for (int sitting = 0; sitting < sittings || std::chrono::steady_clock::now() < end; ++sitting) {
    std::string steps = "pass backordered\npass Insufficient\npass Document is paid | Y\n";
    untouched = all(T_VB);
    for (int n = 0; n < deeds; ++n) steps += deed() + "press F9\nexpect menu\n";
    SCOPED_TRACE(steps);
    ASSERT_EQ(company.play(steps), "");
    expect_books_agree();
    EXPECT_EQ(value_missing_in_ledger(), missing);
    if (HasFailure()) return;
  }
}

TEST_F(buying, at_four_stations_at_once_leaves_the_books_right) {
  constexpr int stations = 4, deeds = 8;
  ASSERT_EQ(company.play("open BQ\nenter IRONWOOD | 1000 | HOSE | 1000 | RAKE\n" + filed), "");
  const amount missing = value_missing_in_ledger();
  std::vector<std::future<std::string>> plays;
  for (int station = 0; station < stations; ++station) {
    std::string steps = "pass has been used\npass Insufficient\n";
    for (int n = 0; n < deeds; ++n) steps += (roll(3) ? bought(false) : sold()) + "press F9\nexpect menu\n";
    plays.push_back(std::async(std::launch::async, [this, steps] { return company.play(steps); }));
  }
  for (auto& play : plays) EXPECT_EQ(play.get(), "");
  expect_books_agree();
  EXPECT_EQ(value_missing_in_ledger(), missing);
  std::set<std::string> numbers;
  for (const mlDMA at : all(T_VB)) numbers.insert(text_in(read_of(db, T_VB, at).get(), vb::text::number));
  EXPECT_EQ(numbers.size(), all(T_VB).size());
}

// Killed while it holds the table's lock, in the midst of a receipt.
TEST_F(buying, of_a_station_that_dies_while_filing_leaves_whole_receipts_only) {
  ASSERT_EQ(company.play("open BQ\nenter IRONWOOD | 1000 | HOSE | 1000 | RAKE\n" + filed), "");
  std::string steps = "sign on ANNA secret\npass backordered\npass Filing broke off\nopen VB\n";
  for (int n = 0; n < 300; ++n)
    steps += "go BQ\nenter 3001\ngo QR:1\nenter 2\ngo QR:2\nenter 1\n" + filed_by_key();
  const std::string script = company.folder / "receipts.script", program = built("kelmar");
  std::ofstream(script) << steps;
  setenv("XDG_CONFIG_HOME", company.folder.c_str(), 1);
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  const std::uint64_t table_lock = chain_key(get_global_record()->tables[T_VB][db].number);
  for (int round = 0; round < 4; ++round) {
    const pid_t station = fork();
    if (!station)
      _exit(execl(program.c_str(), "kelmar", "--script", script.c_str(), company.file.c_str(), nullptr));
    while (!TestLock(db, table_lock, 0, nullptr, 0, nullptr)) {
      ASSERT_EQ(waitpid(station, nullptr, WNOHANG), 0) << "it was never seen filing";
      usleep(50);
    }
    usleep(round * 300);
    kill(station, SIGKILL);
    waitpid(station, nullptr, 0);
    expect_books_agree();
  }
}

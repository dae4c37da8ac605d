// Several stations file orders that draw from one contract, and sheets that fill and empty the same lots. Two
// are killed while they work.
#include <signal.h>
#include <sys/wait.h>
#include <map>
#include <thread>
#include "tables/seed_entry.h"
#include "tests/fixtures/seed_orders.h"

namespace {

// The test kills the first two and expects the others to finish, so this must stay above two.
constexpr int stations = 4;
constexpr mlDMA nothing = 0;

// What one station process knows. Lots 0 and 1 belong to varieties[0] and lot 2 to varieties[1],
// which is why the code below writes varieties[lot == 2]. The orders and sheets are those it filed
// itself; 0 marks a slot not yet used.
struct worker {
  mlDMA contract, varieties[2], lots[3];
  unsigned seed;
  mlDMA orders[5] = {}, sheets[5] = {};

  // Each station has its own seed, so its sequence of choices repeats from run to run, though the
  // interleaving with other stations doesn't.
  int any(int below) { return rand_r(&seed) % below; }
  void file_any_order();
  void file_any_sheet();
};

void worker::file_any_order() {
  mlDMA& order = orders[any(5)];
  std::vector<order_line> lines;
  // A new order gets one to three lines. An existing one gets none to three, and none withdraws
  // all that it had.
  for (int n = order ? any(4) : 1 + any(3); n; --n) {
    // 3 stands for no lot, and then the line is for varieties[0].
    const int lot = any(4);
    lines.push_back({varieties[lot == 2], lot < 3 ? lots[lot] : nothing, std::to_string(1 + any(40)),
                     any(3) ? "L" : "U", "", "", any(3) ? contract : nothing});
  }
  // When filing fails, the slot keeps the address it had, so the order can be tried again later.
  if (const mlDMA filed = file_order(order, "", lines)) order = filed;
}

// One line that comes out of the sheet, or goes into it.
void worker::file_any_sheet() {
  mlDMA& sheet = sheets[any(5)];
  const int lot = any(3);
  // One time in six the line moves nothing, which takes back what the sheet moved before.
  // Otherwise it is 1 to 4000 eighths, so 0.125 to 500, in either direction.
  const amount quantity = any(6) ? (any(2) ? 1 : -1) * (1 + any(4000)) * one / 8 : 0;
  mlDMA at = 0;
  const bool done = all_or_nothing(company_slot, [&] {
    using text = seed_entry::text;
    using value = seed_entry::value;
    const record_ptr r(sheet ? rcredl(0, sheet) : rcalc(0, dadfil(0, "jn")));
    std::vector<lot_move> stored, now;
    // The old move has to be read before rcclr empties the record, since posting needs it to undo
    // what the sheet did last time.
    if (sheet)
      stored.push_back(stored_move(occ_value(r.get(), value::variety, 1),
                                   occ_value(r.get(), value::lot, 1), text_in(r.get(), text::moved)));
    if (quantity) {
      const seed_goods goods(lots[lot]);
      now.push_back({varieties[lot == 2], lots[lot], quantity,
                     quantity > 0 ? split_cents(quantity / 50, goods) : worth_of(goods, quantity),
                     "50LB BAG:WH1"});
    }
    rcclr(r.get());
    occ_put_value(r.get(), value::variety, 1, varieties[lot == 2]);
    occ_put_value(r.get(), value::lot, 1, lots[lot]);
    // The first write gives the address under which the move is posted; the second stores the
    // move's text. A false return from any step makes all_or_nothing undo the whole sheet.
    at = rcwrt(0, r.get());
    if (!at || !post_lot_move(0, {at, "S", today(), true}, stored, now)) return false;
    if (quantity) occ_put_text2(r.get(), text::moved, 1, now[0].as_text().c_str());
    return rcwrt(0, r.get()) != 0;
  });
  // Set only after success, as an undone sheet leaves no record at that address.
  if (done) sheet = at;
}

// The life of a child process. Its words are "station", the books' file, the seed and six
// addresses; a result other than 0 fails the test in the parent.
int be_station(char** words) {
  if (!kelopen(system_library().c_str()) || !open_books(words[1]) || !take_family(company_slot, built("")))
    return 1;
  keep_tables();
  worker w{};
  w.seed = static_cast<unsigned>(std::atoi(words[2]));
  // The order must match that of known in the parent.
  mlDMA* const given[] = {&w.contract, &w.varieties[0], &w.varieties[1], &w.lots[0], &w.lots[1], &w.lots[2]};
  for (int n = 0; n < 6; ++n) *given[n] = std::stoull(words[3 + n]);
  const char* seconds = std::getenv("TEST_SECONDS");
  // Subtracting unsigned times stays right when the clock wraps. The default of 3 seconds outlasts
  // the kills at about 0.9 and 1.8 seconds.
  for (const std::uint32_t begun = clock_ms();
       clock_ms() - begun < 1000u * (seconds ? std::atoi(seconds) : 3);) {
    w.file_any_order();
    w.file_any_sheet();
  }
  return 0;
}

TEST_F(seed_books, of_several_stations_stay_whole) {
  const mlDMA soy = add_variety("SOY", {{variety::text::package, "50LB BAG"}}), corn = add_variety("CORN"),
              contract = file_order(0, "3,7", {{soy, 0, "100000"}, {corn, 0, "100000"}});
  const mlDMA known[] = {contract, soy, corn, add_lot("A", soy), add_lot("B", soy), add_lot("C", corn)};
  std::vector<pid_t> running;
  for (int n = 0; n < stations; ++n) {
    // The argument list is ready before fork, so the child only has to call execv. The pointers
    // lead into words, which must therefore live until then.
    std::vector<std::string> words{"station", file, std::to_string(n + 1)};
    for (const mlDMA address : known) words.push_back(std::to_string(address));
    std::vector<char*> list;
    for (std::string& word : words) list.push_back(word.data());
    list.push_back(nullptr);
    running.push_back(fork());
    if (running.back()) continue;
    execv("/proc/self/exe", list.data());
    // Reached only if execv fails; _exit keeps the child from running on as a second copy of the
    // test.
    _exit(127);
  }
  for (int n = 0; n < stations; ++n) {
    if (n < 2) {
      std::this_thread::sleep_for(std::chrono::milliseconds(900));
      kill(running[n], SIGKILL);
    }
    // Starts at -1, so a failed waitpid can't pass for a clean exit.
    int status = -1;
    waitpid(running[n], &status, 0);
    if (n >= 2) {
      EXPECT_EQ(status, 0);
    }
  }
  EXPECT_EQ(check(), "No faults.\n");

  // What the contract lacks is what standing orders took.
  double drawn = 0, orders = 0;
  for (mlDMA at = mlfirst(db, dadfil(db, seed_order::table)); at; at = mlget(db, at, 1)) {
    const record_ptr r(rcred(db, at));
    orders += at != contract;
    // Each line's text lists the contract lines that served it and how much each gave, so one
    // order line may add several parts.
    for (int n = 1; n <= occ_count(r.get(), seed_order::text::drawn); ++n)
      for (const serving& part : served_in(text_in(r.get(), seed_order::text::drawn, n)).by)
        drawn += part.quantity;
  }
  const double open = std::stod(text_of(contract, seed_order::text::open, 1)) +
                      std::stod(text_of(contract, seed_order::text::open, 2));
  // Both contract lines began with 100000. The tolerance allows for summing decimal fractions as
  // doubles.
  EXPECT_NEAR(200000 - open, drawn, 0.001);
  // Without any order filed, the comparison above would hold for no reason.
  EXPECT_GT(orders, 0);

  // The cents of the sheets that still stand must add up to the worth of each lot's stock; a sheet
  // half filed by a killed station would show here.
  std::map<mlDMA, amount> worth;
  for (mlDMA at = mlfirst(db, dadfil(db, "jn")); at; at = mlget(db, at, 1)) {
    const record_ptr r(rcred(db, at));
    const mlDMA lot = occ_value(r.get(), seed_entry::value::lot, 1);
    worth[lot] += total(stored_move(0, lot, text_in(r.get(), seed_entry::text::moved)).cents);
  }
  for (const auto& [lot, cents] : worth) EXPECT_EQ(total(worth_of_stock(lot)), cents);
}

}

int main(int count, char** words) {
  // The child gets "station" as its program name, and this must be checked before GoogleTest
  // starts, or the child would run the tests itself.
  if (!std::strcmp(words[0], "station")) return be_station(words);
  testing::InitGoogleTest(&count, words);
  return RUN_ALL_TESTS();
}

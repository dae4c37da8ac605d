// An adviser's waits with 50,000 labels: their import, the list of them, and a recommendation of 20 lines.
#include "agrodata/agrodata.h"
#include "alerts/alerts.h"
#include "figures.h"
#include "tests/fixtures/large_company.h"

namespace {

constexpr int labels = 50'000;

// Only `deed` is timed; `before` restores its starting point ahead of each round. The middle of
// the sorted times counts: index 10 of 21 rounds, or the single time when `rounds` is 1.
void measure(const char* what, double goal, int rounds, const std::function<void()>& before,
             const std::function<void()>& deed) {
  std::vector<double> times;
  for (int n = 0; n < rounds; ++n) {
    before();
    const double begun = now_ms();
    deed();
    times.push_back(now_ms() - begun);
  }
  std::ranges::sort(times);
  at_most(what, times[rounds / 2], "ms", goal);
}

}

int main() {
  // access() gives 0 on success, so this runs when /dev/shm can be written. It can only affect
  // temporary paths chosen later, hence its place before the company is made.
  if (!access("/dev/shm", W_OK)) setenv("TMPDIR", "/dev/shm", 1);
  put_log_into("/dev/null");
  large_company adviser;
  const std::filesystem::path folder = adviser.folder / "agro";
  {
    std::ofstream file(folder / "label.csv");
    file << "id,chem,plants,pest,rates,harvest_days,max_rate,season_material\n";
    for (int n = 1; n <= labels; ++n)
      file << "L" << n << ",SAMPLE-"
           << "ABCD"[n % 4] << ",CORN|SOY,APHID,1|2,7|14,2,100000\n";
  }
  const auto nothing = [] {};
  measure("50,000 labels imported", 5000, 1, nothing, [&] { import_agrodata(0, folder / ""); });

  adviser.open("AGRONOTE");
  adviser.enter("M-CORN");
  // Esc first, because every round but the first finds the list of the round before still open.
  const auto to_label = [&] {
    adviser.press("Esc");
    adviser.go("LA");
  };
  adviser.go("LA");
  measure("their list opened", 16, 21, to_label, [&] { adviser.press("*"); });
  if (adviser.task->pick_list.rows.empty()) throw std::runtime_error("the list isn't open");
  adviser.press("Esc");
  for (int line = 1; line <= 20; ++line) {
    adviser.go("LA", line);
    adviser.enter("L" + std::to_string(line));
    adviser.enter("1");
  }
  measure(
      "a recommendation of 20 lines filed", 2, 21,
      [&] {
        adviser.go("AD");
        adviser.enter("12312026");
      },
      [&] { adviser.press("F11"); });

  constexpr int earlier = 30;
  for (int n = 0; n < earlier; ++n) {
    adviser.press("F6");
    adviser.enter("M-CORN");
    for (int line = 1; line <= 20; ++line) {
      adviser.go("LA", line);
      adviser.enter("L" + std::to_string(line));
      adviser.enter("1");
    }
    // The last pass, n = 29, skips F10, so its 20 lines stay on the screen for the measurement
    // below.
    if (n + 1 < earlier) adviser.press("F10");
  }
  // Raised in each round, from 41 to 51, so that no round enters the value of the one before.
  int acres = 40;
  measure(
      "20 lines held against 30 recommendations", 50, 11, [&] { adviser.go("NA"); },
      [&] { adviser.enter(std::to_string(++acres)); });
  print_worst();
}

// The network breaks while something is filed, at each of the station's writes in turn.
#include "tests/fixtures/at_stations.h"
#include "tests/fixtures/session.h"

namespace {
// BREAK and NEXT are placeholders that file_through_breaks fills in anew each round. The second
// filing breaks while it corrects an invoice already filed, so NEXT must be the same before and
// after.
constexpr const char* filings[] = {
    "open POS\nenter RAKE\nBREAK\npress F7\nexpect NV = NEXT",  // paid by card
    "open NV\nenter MILLER | | 1 | RAKE\npress F10\nexpect NV = NEXT\npress F2\ngo QO:1\nenter 3\nBREAK\n"
    "press F10\nexpect NV = NEXT\npress F2\nexpect QO:1 = 3"};

void replace(std::string& text, const std::string& from, const std::string& to) {
  // The search resumes at the start of the inserted text, so this never ends if "to" contains
  // "from".
  for (std::size_t at = 0; (at = text.find(from, at)) != std::string::npos;)
    text.replace(at, from.size(), to);
}

// "": each was filed once, without a word.
std::string file_through_breaks(std::string filing, const std::string& how) {
  // All rounds share one company, and each may use up just one number: round 1 expects 1002 next,
  // round 2 expects 1003. An invoice lost or filed twice shows there.
  const sample_company company;
  const std::string drive = build_folder() / "tests/breaking_drive.so";
  for (int n = 1;; ++n) {
    const std::string mark = company.folder / std::to_string(n);
    std::string steps = filing;
    replace(steps, "BREAK", "screenshot " + mark);
    replace(steps, "NEXT", std::to_string(1001 + n));
    const std::string said =
        company.play(steps, "ANNA",
                     "250 env ASAN_OPTIONS=$ASAN_OPTIONS:verify_asan_link_order=0 LD_PRELOAD=" + drive +
                         " MARK=" + mark + " BREAK=" + std::to_string(n) + how);
    if (!said.empty()) return "write " + std::to_string(n) + how + ": " + said;
    // Without a break in round n, the filing has fewer than n writes and all were tried. In round
    // 1 it means that nothing was tested.
    if (!std::filesystem::exists(mark + ".broken")) return n > 1 ? company.check() : "it never broke";
  }
}

TEST(network_breaks, cost_nobody_what_he_files) {
  const auto said = at_stations(
      4, [](int station) { return file_through_breaks(filings[station % 2], station > 2 ? " LOST=1" : ""); });
  for (const std::string& of_station : said) EXPECT_EQ(of_station, "");
}
}

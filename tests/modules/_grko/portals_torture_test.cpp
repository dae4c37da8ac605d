// Portals order by chance through three stations at once, one of which is killed in the middle. What they
// leave behind is checked like any company: stock, lists, journal, and what each order and invoice says.
// TEST_SECONDS makes it longer.
#include <gtest/gtest.h>
#include <thread>
#include "tests/fixtures/session.h"

namespace {

int portal_orders(const std::string& folder, int seed, int seconds) {
  const std::string day = (source_folder() / "tests/modules/_grko/dealers_by_chance.py").string(),
                    command = "timeout 200 python3 -B " + day + " " + folder + "/dealers " +
                              std::to_string(seed) + " " + std::to_string(seconds);
  FILE* const out = popen(command.c_str(), "r");
  int made = 0;
  if (std::fscanf(out, "%d", &made) != 1) made = 0;
  pclose(out);
  return made;
}

// Killed after so many seconds.
void run_station(const sample_company& company, const std::string& folder, int seconds) {
  std::filesystem::create_directories(folder + "/quorvald");
  std::ofstream(folder + "/quorvald/station.ini")
      << "SYSTEM LIBRARY=" << system_library() << "\nDEALER SOCKET=" << folder << "/dealers\n";
  std::ofstream(folder + "/wait.script") << "sign on ANNA secret\nwait 200000\n";
  const std::string command = "XDG_CONFIG_HOME=" + folder + " XDG_RUNTIME_DIR=" + folder +
                              " QT_QPA_PLATFORM=offscreen timeout -s KILL " + std::to_string(seconds) + " " +
                              built("kelmar") + " --script " + folder + "/wait.script " + company.file +
                              " >/dev/null 2>&1";
  EXPECT_NE(std::system(command.c_str()), 0);
}

TEST(portals, leave_sound_books_whatever_becomes_of_their_stations) {
  const char* const asked = getenv("TEST_SECONDS");
  const int seconds = asked ? std::atoi(asked) : 4;
  const sample_company company("seed");
  ASSERT_EQ(company.play(""), "");  // ANNA is known from now on
  std::atomic<int> made{0};
  {
    std::vector<std::jthread> all;
    for (int n = 1; n <= 3; ++n) {
      const std::string folder = company.folder / ("station" + std::to_string(n));
      const int lives = n == 3 ? seconds / 2 + 2 : seconds + 4;
      all.emplace_back([&company, folder, lives] { run_station(company, folder, lives); });
      all.emplace_back([&made, folder, n, seconds] { made += portal_orders(folder, n, seconds + 2); });
    }
  }
  EXPECT_GT(made, 10);
  EXPECT_EQ(company.check(), "");
}

}

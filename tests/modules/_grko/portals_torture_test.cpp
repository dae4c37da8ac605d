// Portals order by chance through three stations at once, one of which is killed in the middle. What they
// leave behind is checked like any company: stock, lists, journal, and what each order and invoice says.
// TEST_SECONDS makes it longer.
#include <gtest/gtest.h>
#include <thread>
#include "tests/fixtures/portals.h"

namespace {

TEST(portals, leave_sound_books_whatever_becomes_of_their_stations) {
  const char* const asked = getenv("TEST_SECONDS");
  const int seconds = asked ? std::atoi(asked) : 4;
  const sample_company company("seed");
  ASSERT_EQ(company.play(""), "");  // ANNA is known from now on
  std::atomic<std::size_t> made{0};
  // On a busy machine stations may die before anybody could order.
  for (int lasts = seconds; !made && lasts < 100; lasts *= 3) {
    std::vector<std::jthread> all;
    for (int n = 1; n <= 3; ++n) {
      const std::string folder = company.folder / ("station" + std::to_string(n));
      const int lives = n == 3 ? lasts / 2 + 2 : lasts + 4;
      all.emplace_back([&company, folder, lives] {
        const portal_station answers(company, folder);
        std::this_thread::sleep_for(std::chrono::seconds(lives));
      });
      all.emplace_back([&made, folder, n, lasts] { made += portal_orders(folder, n, lasts + 2).size(); });
    }
  }
  EXPECT_GT(made, 0u);
  EXPECT_EQ(company.check(), "");
}

}

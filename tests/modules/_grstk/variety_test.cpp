// The screen on which a seed company keeps its varieties.
#include <gtest/gtest.h>
#include <thread>
#include "masters/masters.h"
#include "tables/variety.h"
#include "tests/fixtures/seed_orders.h"
#include "tests/fixtures/session.h"

namespace {

struct varieties : testing::Test {
  sample_company company{"seed"};
  const int db = company.open();

  card of(const std::string& number) const {
    const master_kind& kind = *master_kind_named("INVENTORY");
    return read_card(db, kind, find_master(db, kind, number));
  }
};

// While it stands on one station's screen, another files an order for it and changes its category.
TEST_F(varieties, nothing_is_lost_when_two_stations_work_on_one) {
  const std::filesystem::path typed = company.folder / "typed.png";
  std::string said = "never ran";
  std::thread desk([&] {
    said = company.play(R"(open INVENTORY
enter SOY24
click Details
go STDCOST
enter 33
screenshot typed.png
wait 1500
press F10
expect @ = Filed. Add:
enter SOY24
expect STDCOST = 33.0000
expect CATEGORY = BEANS)");
  });
  while (!std::filesystem::exists(typed) && said == "never ran") std::this_thread::sleep_for(std::chrono::milliseconds(5));
  const card before = of("SOY24");
  const mlDMA order = file_order(0, "S1", {{before.address, 0, "40", "U"}});
  card now = before;
  now["CATEGORY"] = {"BEANS"};
  EXPECT_TRUE(file_card(db, before, now).address);
  desk.join();
  ASSERT_EQ(said, "");

  EXPECT_EQ(of("SOY24")["STDCOST"], card_lines{"330000"});
  const record_ptr r(rcred(db, before.address));
  EXPECT_EQ(occ_value(r.get(), variety::value::orders, 1), order);
  EXPECT_EQ(of("SOY24")["ONHAND"], before.fields.back());
  EXPECT_EQ(company.check(), "");
}

}

// What the marketer's own screens gain: freight by the trucker's rates, and who gets what of a receipt.
#include "get/common.h"
#include "modules/document/records.h"
#include "tables/bq.h"
#include "tables/cd.h"
#include "tables/tj.h"
#include "tests/fixtures/session.h"

namespace {

struct marketer_screens : testing::Test {
  sample_company company{"marketer"};
  marketer_screens() {
    std::filesystem::create_directories(company.folder / "quorvald");
    std::ofstream(company.folder / "quorvald/station.ini") << "STATION ID=QX-1\n";
  }
};

// 40 x 16 x 12 inches are 4.44 cubic feet, at 1.85: 8.21 a box. A bucket costs 3.25. On all of it come 6 %.
TEST_F(marketer_screens, boxes_make_quantities_and_freight_which_the_trucker_bills) {
  EXPECT_EQ(company.play(R"(
open BQ
go NM
enter 01
go SV
enter FASTLANE
go #2:1
enter 3
go #3:1
enter 12
go IN:1
enter ROSE-RED
expect QO:1 = 36
expect ND:1 = 36
go #6:1
enter 40X16X12
go #2:2
enter 2
go #3:2
enter 10
go IN:2
enter BABYS
press F7
message Box dimensions missing on line 2
answer
go #6:2
enter BUCKET
press F7
expect #5 = 33.00
press F10
close
open VB
go BQ
enter 3001
expect #5 = 33.00
go VI
enter A-17
press F11
press F12
message Create a freight purchase invoice for Fastlane
answer Y
expect #5 empty
close
open VB
press F2
expect NM = FASTLANE
expect WG = 33.00
)"),
            "");
  EXPECT_EQ(company.check(), "");
}

constexpr char sells_and_is_paid[] = R"(
open KO
go NM
enter GROVE | PO-900 | 4 | CASE-SUN
click Shipping
go #4:1
enter 1.50
go #6:1
enter 0.75
press F10
expect screen QXF_POPUP_1
press F7
message processed locally
answer
close
open NV
go NM
enter GROVE
go KO
enter QX100
press F10
close
open CR
go NM
enter GROVE
go NV:1
enter 1001
expect GT = 336.00
press F10
)";

// The nursery's 205.20 less 5 %, freight 6.00, the broker's 3.00, and what is left for the marketer.
TEST_F(marketer_screens, a_receipt_is_shared_out_once) {
  ASSERT_EQ(company.play(std::string(sells_and_is_paid) + R"(
press F12
message 4 checks written
answer
press F12
message 0 checks written
answer
)"),
            "");
  EXPECT_EQ(company.check(), "");
  const int db = company.open();
  std::string checks;
  for (int number = 7001; number <= 7005; ++number) {
    const record_ptr check =
        get::read(T_CD, get::find_exact(T_CD, cd::index::number, std::to_string(number)));
    if (!check) continue;
    const record_ptr journal(rcred(db, occ_value(check.get(), cd::value::journal, 1)));
    const int posting = static_cast<int>(number_in(check.get(), cd::text::payment_posting));
    checks += text_in(check.get(), cd::text::memo) + ' ' +
              std::to_string(number_in(journal.get(), tj::text::amount, posting)) + '\n';
  }
  EXPECT_EQ(checks,
            "Receipt 5001 - 01 -19494\nReceipt 5001 - FASTLANE -600\nReceipt 5001 - BROKER -300\n"
            "Receipt 5001 - DESMOTEK -13206\n");
}

TEST_F(marketer_screens, an_order_that_no_nursery_has_answered_is_told_once) {
  ASSERT_EQ(company.play("open BQ\ngo NM\nenter 02\ngo QO:1\nenter 5 | RUSCUS\npress F10\nexpect BQ = 3002"), "");
  const int db = company.open();
  record_ptr order(rcredl(db, get::find_exact(T_BQ, bq::index::number, "3001")));
  ASSERT_TRUE(order);
  put_fixed_int(order.get(), bq::fixed::sent, std::time(nullptr) - 2000);
  rcwrtd(db, order);
  company.close();
  EXPECT_EQ(company.play("message BQ #3001 to Oskern\nanswer"), "");
  EXPECT_EQ(company.play("wait 1500"), "");
}

}

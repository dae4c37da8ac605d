// A floral marketer sells by the box: a day of his, how a category is shared out over its flowers, and work
// by chance whose books must agree with the invoices that stand.
#include "tests/fixtures/any_order.h"

namespace {

struct florist : invoices {
  florist() : invoices("marketer") {}

  void put_stock(const char* item, const char* quantity) const {
    const record_ptr r(rcredl(db, address_of(T_ITEM, item)));
    occ_put_text(r.get(), inventory::text::stock, 0, quantity);
    rcwrt(db, r.get());
  }
};

TEST_F(florist, has_a_day_whose_figures_were_worked_out_beforehand) {
  std::ifstream in(source_folder() / "tests/scripts/floral_company/marketers_day.script");
  ASSERT_EQ(company.play({std::istreambuf_iterator<char>(in), {}}), "");
  EXPECT_EQ(customers(), (figures{{"POSY", 397'54}}));
  EXPECT_EQ(stock(), (figures{{"BOX-Q", -1'0000},
                              {"BOX-H", -1'0000},
                              {"ROSE-PNK", -12'0000},
                              {"SUNRISE", -6'0000},
                              {"CARN-WHT", -15'0000},
                              {"CARN-RED", -20'0000},
                              {"CARNS", 350'0000},  // there were of all carnations
                              {"TULIP", -4'0000}}));
  const figures posted = accounts();
  EXPECT_EQ(posted.at("4030"), -7'00);    // the boxes
  EXPECT_EQ(posted.at("4020"), -47'94);   // bouquets
  EXPECT_EQ(posted.at("4010"), -342'60);  // flowers
  EXPECT_FALSE(posted.contains("1050"));  // the card has got its money back
}

TEST_F(florist, numbers_lines_by_the_box_above_them) {
  EXPECT_EQ(company.play(R"(open NV
enter GROVE
go IN:1
enter BOX-F | RUSCUS | 5 | 4.00 | BOX-H | BABYS | 2 | 4.00 | BOX-H | MEADOW | 3 | 6.00
expect BX:2 = 1
expect BX:3 = 2
expect BX:6 = 3
go IN:3
enter BOX-Q                          # another box: nothing moves
expect DS:3 = {{c=_ired}}----------BOX 2----------{{c=}} 40X10X8
expect AM:3 = 3.00
expect IN:4 = BABYS
go IN:3
enter SLEEVE                         # no box any more: its goods travel in the one above
expect BX:4 = 1
expect BX:6 = 2
expect DS:5 = {{c=_ired}}----------BOX 2----------{{c=}} 40X16X12
go IN:2
press Ctrl+Delete
expect BX:3 = 1
expect QT:2 = 6
go QO:6
expect at IN:6                       # an empty line begins with its item
press F11
expect @ = Select:
expect BX:5 = 2)"),
            "");
}

// Whole bunches in proportion, the rest with the last: together they are what was typed.
TEST_F(florist, shares_a_category_out_over_what_is_there) {
  for (const auto& [item, quantity] : {std::pair{"ROSE-RED", "300000"},
                                       {"ROSE-PNK", "100000"},
                                       {"ROSE-YEL", "0"},
                                       {"CARN-RED", "0"},
                                       {"CARN-WHT", "0"}})
    put_stock(item, quantity);
  EXPECT_EQ(company.play(R"(open NV
enter GROVE
go IN:1
enter ROSES | 10 | 9.00              # 2.5 and 7.5 of them
expect IN:1 = ROSE-PNK
expect QS:1 = 2
expect IN:2 = ROSE-RED
expect QS:2 = 8
expect AM:2 = 72.00
go IN:3
enter ROSES | 10 | 8.00              # of the 8 and 22 that those leave
expect QS:3 = 2
expect QS:4 = 8
go IN:5
enter ROSES | 2.5 | 8.00             # of 6 and 14
expect IN:5 = ROSE-RED
expect QS:5 = 2.5
expect IN:6 empty
go IN:2                              # the lines below move down
press Ctrl+B
go IN:2
enter ROSES | 4 | 8.00               # of 6 and 11.5
expect QS:2 = 1
expect QS:3 = 3
expect AM:4 = 72.00
go IN:8
enter CARNS | 5 | 4.00               # there are none
expect IN:8 = CARNS
expect QS:8 = 5
expect QT:2 = 31.5
press F11
expect @ = Select:)"),
            "");
}

const trade flowers{.family = "marketer",
                    .item_first = true,
                    .customers = {"GROVE", "GROVE", "PANTRY", "POSY"},
                    .goods = {"BOX-F", "BOX-H", "ROSE-RED", "ROSE-RED", "CARN-WHT", "SUNRISE", "TULIP.T0601"},
                    .ordered = {"ROSE-RED", "MEADOW"},
                    .at_many_costs = "ROSE-RED",
                    .last_line = "ROSES | 7 | "};

struct flower_market : any_order {
  flower_market() : any_order(flowers) {}
};

TEST_F(flower_market, has_right_books_after_any_order_of_deeds) { work_by_chance(); }

}

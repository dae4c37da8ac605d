// Sales orders as a clerk enters them: what they list, what invoices leave open of them.
#include "tests/fixtures/invoices.h"

namespace {

using namespace std::string_literals;

struct orders : invoices {
  // The orders that an item lists, by number.
  std::vector<std::string> open_orders_of(const char* item) const {
    const record_ptr r = read(T_ITEM, item);
    std::vector<std::string> numbers;
    for (int n = 1; n <= occ_count_values(r.get(), inventory::value::orders); ++n)
      numbers.push_back(
          text_in(read_of(db, T_ORDER, occ_value(r.get(), inventory::value::orders, n)).get(), 1));
    return numbers;
  }
  std::int64_t flags_of(const char* number) const {
    return fixed_int(read(T_ORDER, number).get(), ko::fixed::flags);
  }
};

TEST_F(orders, are_open_until_all_is_invoiced) {
  using numbers = std::vector<std::string>;
  const std::string taken =
      "open KO\nenter BAKER | PO-7 | 2 | SHOVEL | 10 | HOSE\nexpect GT = 481.50\n" + filed;
  const std::string mend =
      "open KO\ngo KO\nenter 2001\nexpect ND:2 = 6\ngo QO:2\nenter 12\nexpect ND:2 = 8\n" + filed;
  ASSERT_EQ(company.play(taken + "open NV\ngo KO\nenter 2001\ngo QS:2\nenter 4\npress F10\n" +
                         told("contains backordered") + mend),
            "");
  EXPECT_EQ(accounts()["1100"], 22470);  // 210.00 and 7 %
  EXPECT_EQ(open_orders_of("HOSE"), numbers{"2001"});
  EXPECT_EQ(flags_of("2001"), ko::flags::backordered | ko::flags::refiled);

  ASSERT_EQ(company.play("open NV\ngo KO\nenter 2001\nexpect QS = 8\nexpect IN:2 empty\n" + filed), "");
  EXPECT_EQ(open_orders_of("HOSE"), numbers{});
  EXPECT_TRUE(flags_of("2001") & ko::flags::completed);

  // More of it is ordered: it is open again. A copy begins with nothing shipped.
  ASSERT_EQ(company.play("open KO\ngo BQ\ntype PO-7\npress F4 F3\ngo QO:1\nenter 3\npress Alt+F10\n" +
                         told("Copy this record", "Y") + "expect KO = 2002\nexpect ND:2 = 12\npress F10\n" +
                         told("Ship date error") + "expect at SD\nenter 12312026\n" + filed),
            "");
  EXPECT_FALSE(flags_of("2001") & ko::flags::completed);
  EXPECT_EQ(open_orders_of("SHOVEL"), (numbers{"2002", "2001"}));
  ASSERT_EQ(company.play("open KO\ngo KO\nenter 2001\npress F8\n" + told("Delete", "D") + "expect @ = Add:"),
            "");
  EXPECT_EQ(open_orders_of("SHOVEL"), numbers{"2002"});
}

}

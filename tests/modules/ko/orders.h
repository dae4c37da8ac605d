// Quotations and sales orders of the sample company.
#pragma once
#include "corekit/corekit.h"
#include "exports.h"
#include "tests/fixtures/invoices.h"
#include "tests/fixtures/printed_papers.h"

// Lets the order tests look behind the screens, at the flags on file, the orders an item lists and
// the answers given to other modules. A test that wants printed papers calls print_when_filed()
// before it files anything.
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

  // What other modules ask of an order.
  std::string asked(const char* what, const char* number = "2001") const {
    load_modules((build_folder() / "modules").c_str());
    // The order is handed over before the call, and the answer is read from the same shared
    // structure after it, before another call can replace it.
    current_pws()->handover = address_of(T_ORDER, number);
    EXPECT_EQ(call_export("ko", what, ""), 0);
    return current_pws()->request_text;
  }

  const printed_papers printed{company};
  void print_when_filed(const char* letters) const {
    ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
    ASSERT_TRUE(printed.begin(db, letters));
  }
};

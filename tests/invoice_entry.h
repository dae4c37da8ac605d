// For tests of what a clerk sees while he enters an invoice.
#pragma once
#include <gtest/gtest.h>
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "rightskit/rightskit.h"
#include "session.h"
#include "slotio/items.h"
#include "tables/ar.h"
#include "tables/defaults.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/ko.h"
#include "tables/name.h"

using texts = std::vector<std::pair<int, std::string>>;  // by field; ';' parts the lines
using links = std::vector<std::pair<int, std::vector<mlDMA>>>;
using numbers = std::vector<std::pair<fixed_place, std::int64_t>>;

// The sample company, with what a test adds to it.
struct invoice_entry : testing::Test {
  // company must stay declared before db, since members are initialised in that order and db comes
  // from company.open().
  sample_company company;
  int db = company.open();

  static mlDMA find(table_slot table, const char* number) { return get::find_exact(table, 1, number); }
  static mlDMA item(const char* number) { return find(T_ITEM, number); }
  static mlDMA named(const char* code) { return find(T_NAME, code); }
  static mlDMA account(const char* number) { return find(T_GL, number); }
  // A code finds the name record first, whose customer value holds the address wanted here.
  static mlDMA customer(const char* code) {
    return occ_value(get::read(T_NAME, named(code)).get(), name::value::customer, 1);
  }

  mlDMA fill(record_buffer* r, const texts& t, const links& l, const numbers& n) const {
    for (auto [field, text] : t) occ_put_text(r, field, 0, text_replace_char(text.data(), ';', '\xFF'));
    for (const auto& [field, values] : l)
      for (std::size_t k = 0; k < values.size(); ++k)
        occ_put_value(r, field, static_cast<int>(k) + 1, values[k]);
    for (const auto& [place, value] : n) put_fixed_int(r, place, value);
    return rcwrtd(db, r);
  }
  mlDMA add(table_slot table, const texts& t, const links& l = {}, const numbers& n = {}) const {
    return fill(rcalc(db, get::table_number(table)), t, l, n);
  }
  // Only the fields given are put into the record that is there; the others keep what they hold.
  // fill writes the record back.
  void change(mlDMA record, const texts& t, const links& l = {}, const numbers& n = {}) const {
    fill(rcredl(db, record), t, l, n);
  }
  void set(const char* keyword, const char* value = "Y") const {
    ASSERT_TRUE(put_setting(db, keyword, value));
  }

  // The result is empty when every step went as expected, so tests compare it with "".
  std::string on_invoice(const std::string& steps) { return company.play("open NV\n" + steps); }
};

using it = inventory::text;

// Somebody takes seed orders for a sample company.
#pragma once
#include <gtest/gtest.h>
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/seed_order.h"
#include "tables/variety.h"
#include "tests/fixtures/session.h"

// Whitespace and line breaks are kept as they stand; a script that can't be opened yields an empty
// string.
inline std::string script(const char* name) {
  std::ifstream in(source_folder() / "tests/scripts/seed_company" / name);
  return {std::istreambuf_iterator<char>(in), {}};
}

struct seed_desk : testing::Test {
  sample_company company{"seed"};

  // Returns void because gtest's ASSERT macros leave by a bare return. The calling test goes on
  // after such a failure unless it asks HasFatalFailure().
  void serves(const char* firm) {
    const int db = company.open();
    ASSERT_TRUE(put_setting(db, "FIRM CODE", firm));
    record_ptr box(rcalc(db, get_global_record()->tables[T_ITEM][db].number));
    const std::pair<int, const char*> texts[] = {{variety::text::number, "CORNHARDBOX"},
                                                 {variety::text::variety_name, "Hard box deposit"},
                                                 {variety::text::price, "250000"},
                                                 {variety::text::classes, "NSD,NDP"}};
    for (const auto& [field, text] : texts) occ_put_text(box.get(), field, 0, text);
    ASSERT_TRUE(rcwrtd(db, box));
    company.close();
  }
  // Copies the texts of the first order found under the number, so that they outlast the record
  // and the open company.
  std::vector<std::string> stored(const char* number, int text) {
    const int db = company.open();
    const record_ptr order(
        rcred(db, index_cursor(db, seed_order::table, seed_order::index::number).is(number).first()));
    std::vector<std::string> lines;
    // Occurrences count from 1: three are read as n = 1, 2, 3, and none gives an empty list.
    for (int n = 1; n <= occ_count(order.get(), text); ++n) lines.push_back(text_in(order.get(), text, n));
    company.close();
    return lines;
  }
};

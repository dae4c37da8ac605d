// Seed is received, cleaned, composed and written down on a sample company.
#pragma once
#include <gtest/gtest.h>
#include "slotio/items.h"
#include "tables/process.h"
#include "tables/seed_entry.h"
#include "tables/tj.h"
#include "tests/fixtures/session.h"

struct seed_plant : testing::Test {
  sample_company company{"seed"};

  static std::string lot_is(const char* lot, const char* stock, const char* cost) {
    return std::string("open LOT\nenter ") + lot + "\nexpect ONHAND = " + stock + "\nexpect COST = " + cost +
           "\npress F9\n";
  }
  static std::string undone(const char* letter) {
    return std::string("press F8\nmessage or delete\nanswer ") + letter + "\nexpect @ = Add:\n";
  }
  // What each grower was charged, in cents
  std::vector<std::string> owed_for(const char* sheet) {
    const int db = company.open();
    index_cursor sheets(db, process::table, process::index::number);
    const record_ptr r(rcred(db, sheets.is(sheet).first()));
    const record_ptr entry(rcred(db, occ_value(r.get(), process::value::entry, 1)));
    std::vector<std::string> owed;
    for (int n = 2; n <= occ_count_values(entry.get(), seed_entry::value::journal); ++n)
      owed.push_back(
          text_in(record_ptr(rcred(db, occ_value(entry.get(), seed_entry::value::journal, n))).get(),
                  tj::text::amount));
    company.close();
    return owed;
  }
};
inline const std::string filed = "press F10\nexpect DE empty\n";

// Types a wrong entry, takes it away again, and tells what stands there then.
inline std::string mistyped(const std::string& field, const std::string& wrong, const std::string& usual) {
  return "go " + field + "\nenter " + wrong + "\ngo " + field + "\npress Ctrl+A Backspace Enter\nexpect " +
         field + " = " + usual + "\n";
}

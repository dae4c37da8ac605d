// Screens that a test brings itself, as texts (library/screens/README.md).
#pragma once
#include <gtest/gtest.h>
#include "record/record.h"
#include "slotio/slotio.h"
#include "tables/dd.h"
#include "tools/screens/screen_text.h"

// Compiles one into the database. What the compiler refuses fails the test.
inline bool store_screen(int db, const std::string& file, const std::string& words) {
  std::vector<std::string> errors;
  screen_text text = read_screen_text(file, words, {}, errors);
  lay_out(text, errors);
  for (const std::string& e : errors) ADD_FAILURE() << e;
  record_buffer* r = rcalc(db, dd::table);
  put_fixed_int(r, dd::fixed::type, dd::type::screen);
  put_fixed_int(r, dd::fixed::number, text.number);
  put_screen(r, text);
  return rcwrtd(db, r) && errors.empty();
}

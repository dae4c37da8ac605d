// Somebody blends seed on a sample company.
#pragma once
#include <gtest/gtest.h>
#include <chrono>
#include <cmath>
#include "grkit/lot_moves.h"
#include "grkit/pure_seed.h"
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "tests/fixtures/session.h"

// Googletest makes a new object of this for each test, so each begins with its own company. The
// scripts rely on that: the first sheet a test files is B801, the next B802.
struct blender : testing::Test {
  sample_company company{"seed"};

  // Whatever read returns must stand by itself, as a string or number does. The record is released
  // and the company closed before the caller gets it.
  template <class Read>
  auto with_lot(const std::string& variety_and_lot, const Read& read) {
    const int db = company.open();
    index_cursor lots(db, lot::table, lot::index::number);
    // "ALF301.A26" is looked up as "A26". Without a dot, find gives npos, which plus 1 is 0, so
    // the whole text is the lot number.
    lots.is(variety_and_lot.substr(variety_and_lot.find('.') + 1).c_str());
    const auto all = read(record_ptr(rcred(db, lots.first())).get());
    company.close();
    return all;
  }

  // Columns of a lot's record, the first line of each.
  std::vector<std::string> read_lot(const char* variety_and_lot) {
    return with_lot(variety_and_lot, [](const record_buffer* r) {
      std::vector<std::string> read;
      using text = lot::text;
      for (const int column : {text::purity, text::germination, text::hard_seed, text::weed_seed,
                               text::unit_cost, text::cost_packaging, text::weed_amount})
        read.push_back(text_in(r, column));
      read.push_back(text_in(r, text::weed_amount, 2));
      // Rounded to a whole number of ten-thousandths, so that results can be compared as text.
      read.push_back(std::to_string(std::llround(lot_pls_pct(r) * 10000)));
      read.push_back(std::to_string(total(worth_of_stock(r))));
      return read;
    });
  }
  bool is_blended(const char* lot) {
    return with_lot(lot, [](const record_buffer* r) {
      return text_in(r, lot::text::status).find("BLN") != std::string::npos;
    });
  }

  // Returns nothing, as ASSERT_TRUE demands of the function it stands in.
  void become(const char* firm) {
    ASSERT_TRUE(put_setting(company.open(), "FIRM CODE", firm));
    company.close();
  }
};
// An empty description shows that the sheet was taken and a new one begun, so more steps can
// follow directly.
inline const std::string filed = "press F10\nexpect DE empty\n",
                         one_blend =
                             "pass add it now | Y\nopen BLEND\ngo IF:1\nenter ALF301.A26 | 1000\ngo IT:1\n"
                             "enter PLOT1.F1\n" +
                             filed;

// The tenth of January, and what else is typed as a day.
inline std::string in_january(const char* day) {
  // The day, and with it the year, is that of UTC.
  const auto today = std::chrono::floor<std::chrono::days>(std::chrono::system_clock::now());
  return "01" + std::string(day) +
         std::to_string(static_cast<int>(std::chrono::year_month_day(today).year())) + "\n";
}
inline const std::string on_the_tenth = "today " + in_january("10");

// The letter answers the question that F8 brings. Add: means that the sheet is ready for a new
// blend.
inline std::string undone(const std::string& letter) {
  return "press F8\nmessage or delete\nanswer " + letter + "\nexpect @ = Add:\n";
}

// The flags are steps of a script, played on the open sheet before the first component is entered.
inline std::string blend(const std::string& components, const char* finished, const std::string& flags = "") {
  return "pass add it now | Y\npass Quantity on Hand\npass prohibited\nopen BLEND\n" + flags +
         "go IF:1\nenter " + components + "\ngo IT:1\nenter " + finished +
         "\npress F10\nexpect IF:1 empty\npress F9\n";
}

// The analysis of these lots, and how their components germinate
inline std::string told(sample_company& in, std::initializer_list<const char*> lots = {"W1", "V2"}) {
  const int db = in.open();
  std::string all;
  for (const char* number : lots) {
    // Held for one turn of the loop, so each record is released before the company is closed.
    const record_ptr lot(rcred(db, index_cursor(db, lot::table, lot::index::number).is(number).first()));
    using text = lot::text;
    for (const int column : {text::purity, text::germination, text::hard_seed, text::weed_seed, text::weed,
                             text::weed_amount, text::component_germination})
      all += std::string(occ_text(lot.get(), column, 0)) + "; ";
  }
  in.close();
  return all;
}

// Enter is what hands over the emptied field; tests then expect the bill's own figure in it.
inline std::string emptied(const std::string& field) {
  return "go " + field + "\npress Ctrl+A Backspace Enter\n";
}

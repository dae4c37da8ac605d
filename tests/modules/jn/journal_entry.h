// Journal entries of the sample company.
#pragma once
#include "tables/gl.h"
#include "tests/fixtures/invoices.h"

inline const std::string newest = "press F2\nexpect @ = Select:\n";

struct journal_entry : invoice {
  void SetUp() override {
    invoice::SetUp();
    count_from_now();
  }
  amount worth(const char* item) const { return stock_value(read(T_ITEM, item).get()); }
  void write(const char* file, const std::string& lines) const {
    std::ofstream(company.folder / file) << lines;
  }
  int journal_records() const { return static_cast<int>(all(T_TJ).size()); }
  // The costs of the sample company's three months, some of which may be last year's.
  std::string post_1063_30_to_6310() const {
    const amount lacks = 1'063'30 - fixed_int(read(T_GL, "6310").get(), gl::fixed::balance);
    if (!lacks) return "";
    return "open JN\nenter 6310 | " + std::to_string(lacks).insert(std::to_string(lacks).size() - 2, ".") +
           " | Last year's | 1010\n" + filed;
  }
};

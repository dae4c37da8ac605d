// A marketer of flowers and his nursery, each at a station of its own.
#pragma once
#include "modules/document/records.h"
#include "tables/bq.h"
#include "tests/fixtures/flower_trade.h"
#include "tests/fixtures/invoices.h"

struct trade : testing::Test {
  flower_trade firms;

  // What a document is, read while no station has the company open.
  template <class T>
  static T of(sample_company& at, table_slot table, const char* number, T (*read)(const record_buffer*)) {
    at.open();
    // The record's holder is a temporary that ends with this statement, so read must return a
    // value of its own and no pointer into the record.
    T value = read(get::read(table, get::find_exact(table, 1, number)).get());
    at.close();
    return value;
  }
  bool is_accepted() {
    // T is named here because it can't be deduced from a lambda.
    return of<bool>(firms.marketer, T_BQ, "QX100-01", [](const record_buffer* r) {
      return (fixed_int(r, bq::fixed::flags) & bq::flags::accepted) != 0;
    });
  }
};

// What a reader that isn't ours sees in a picture of a label.
inline std::string scanned(const std::string& picture) {
  std::string text;
  FILE* out = popen(("LC_ALL=C ZXingReader -1 '" + picture + "'").c_str(), "r");
  for (int c; (c = std::fgetc(out)) != EOF;) text += static_cast<char>(c);
  pclose(out);
  // Without a quote, find gives npos and adding 1 wraps to 0: then the whole output is returned.
  // For x "AB" y it is 3, and two characters are taken.
  const std::size_t from = text.find('"') + 1;
  return from ? text.substr(from, text.find('"', from) - from) : text;
}

struct nursery_books : invoices {
  nursery_books() : invoices("nursery") {}
  // A googletest fixture is abstract without a body. With this empty one, the books can also be
  // made as a plain object.
  void TestBody() override {}

  static inline const std::string no_steps =
                                      "expect screen QXF_POPUP_2\ngo STEP9\nenter X\ngo STEP9\nenter |\n",
                                  builds = "go STEP4\nenter X\npress F10\nmessage ",
                                  makes_invoice = no_steps + "go STEP1\nenter X\n" + builds;
  // makes_invoice breaks off after the word message, so ends completes that line. Pass another
  // text where the order should be refused or get another number.
  std::string convert(const std::string& order, const std::string& ends = "has become invoice 1001") const {
    return company.play("open KO\n" + order + "\npress F11\nexpect @ = Select:\npress F12\n" + makes_invoice +
                        ends);
  }
  figures posted_by(const std::string& invoice) const {
    figures all;
    const record_ptr journal = journal_of(read(T_INVOICE, invoice).get());
    for (int line = occ_count(journal.get(), tj::text::amount); line; --line)
      add(all, name_of(T_GL, occ_value(journal.get(), tj::value::account, line)),
          number_in(journal.get(), tj::text::amount, line));
    return all;
  }
};

// A document that was typed wrong, filed, and then corrected leaves the same records as one that was typed
// right at once: nothing of the first customer, date or figure stays anywhere.
#include <gtest/gtest.h>

#include <map>
#include <regex>
#include <span>

#include "bookkit/company.h"
#include "slotio/slotio.h"
#include "tests/fixtures/session.h"
#include "tools/tables/table_text.h"

namespace {

std::vector<table_text> tables_of(const char* family) {
  std::vector<std::string> errors;
  std::vector<table_text> all = read_table_texts((source_folder() / "library/tables").c_str(), errors);
  if (!*family) return all;
  for (table_text& own : read_table_texts((source_folder() / "library/seed/tables").c_str(), errors, all)) {
    std::erase_if(all, [&](const table_text& t) { return t.name == own.name; });
    all.push_back(std::move(own));
  }
  return all;
}

// What stands in the company, a line for each field that isn't empty. A link is shown as the record that it
// leads to, by its place in that table.
struct company_reader {
  int db;
  std::vector<table_text> tables;
  std::map<mlDMA, std::string> records;
  std::set<std::string> lines;

  company_reader(int db, const char* family) : db(db), tables(tables_of(family)) {
    std::erase_if(
        tables, [&](const table_text& t) { return !t.number || t.single || !has_table(db, t.name.c_str()); });
    for (const table_text& t : tables) {
      std::vector<mlDMA> all;
      for (mlDMA at = mlfirst(db, dadfil(db, t.name.c_str())); at; at = mlget(db, at, 1)) all.push_back(at);
      for (std::size_t n = 0; n < all.size(); ++n)
        records[all[n]] = t.name + "#" + std::to_string(all.size() - n);
    }
    for (const table_text& t : tables)
      for (mlDMA at = mlfirst(db, dadfil(db, t.name.c_str())); at; at = mlget(db, at, 1)) {
        const record_ptr r(rcred(db, at));
        for (const table_column& c : t.columns) add(records.at(at) + " " + c.name, r.get(), c);
      }
  }

  std::string shown(std::uint64_t value) const {
    const auto found = records.find(value);
    return found != records.end() ? found->second : std::to_string(static_cast<std::int64_t>(value));
  }
  void add(const std::string& name, const record_buffer* r, const table_column& c) {
    if (c.where == table_column::fixed) {
      if (const std::int64_t value = c.width <= 8 ? fixed_int(r, {c.field, c.width, c.kind->is_signed}) : 0)
        lines.insert(name + " = " + (c.width == 8 ? shown(value) : std::to_string(value)));
      return;
    }
    const bool texts = c.where == table_column::text;
    for (int n = texts ? occ_count(r, c.field) : occ_count_values(r, c.field); n; --n) {
      std::string text = texts ? occ_text(r, c.field, n) : shown(occ_value(r, c.field, n));
      text.resize(std::min(text.size(), text.find('\xFF')));
      if (!text.empty() && text != "0") lines.insert(name + ":" + std::to_string(n) + " = " + text);
    }
  }
};

struct document {
  const char *screen, *number, *wrong, *correction, *right;
};

constexpr document of_a_shop[] = {
    {"NV", "NV\nenter 1001", "enter CASH | | 3 | SHOVEL", "go NM\nenter BAKER\ngo DT\nenter 12012026",
     "enter BAKER\ngo DT\nenter 12012026\ngo QO:1\nenter 3 | SHOVEL"},
    {"NV", "NV\nenter 1002", "enter MILLER | | 3 | RAKE | 40 | FEED",
     "go IN:1\nenter CORN.L101\ngo QO:2\nenter 10", "enter MILLER | | 3 | CORN.L101 | 10 | FEED"},
    {"KO", "KO\nenter 2001", "enter LAKESIDE | | 5 | HOSE", "go NM\nenter BAKER\ngo QO:1\nenter 4",
     "enter BAKER | | 4 | HOSE"},
    {"VB", "VB\nenter 6001", "enter OLDMILL | X1\ngo QO:1\nenter 12 | RAKE\ngo UP:1\nenter 24.50",
     "go NM\nenter PRAIRIE\ngo IN:1\nenter HOSE\ngo UP:1\nenter 25.50",
     "enter PRAIRIE | X1\ngo QO:1\nenter 12 | HOSE\ngo UP:1\nenter 25.50"},
    {"CR", "NO\nenter 5001", "enter BAKER | 1001", "go NM\nenter MILLER\ngo NV:1\nenter 1002",
     "enter MILLER | 1002"},
    {"PY", "NO\nenter 9001", "enter MARCO\ngo UN:1\nenter 80", "go NM\nenter LUCY\ngo UN:1\nenter 60",
     "enter LUCY\ngo UN:1\nenter 60"},
};
constexpr document of_a_seed_firm[] = {
    {"VB", "VB\nenter 6001", "enter HOLM | B1\ngo QO:1\nenter 60 | CRN4210.4210-F\ngo UP:1\nenter 11.70",
     "go NM\nenter BASIN\ngo UP:1\nenter 117",
     "enter BASIN | B1\ngo QO:1\nenter 60 | CRN4210.4210-F\ngo UP:1\nenter 117"},
    {"NV", "NV\nenter 1001", "enter OTTO\ngo QO:1\nenter 30 | WHT88.W2 | 10 | CRN4210.4210-R",
     "go NA\nenter LINDEN\ngo IN:1\nenter ALF301.A27\ngo IN:2\nenter CRN4210.4210-F",
     "enter LINDEN\ngo QO:1\nenter 30 | ALF301.A27 | 10 | CRN4210.4210-F"},
    {"PROCESS", "PN\nenter P501", "enter 1\ngo IF:1\nenter ALF301.A25 | 200\ngo QT:1\nenter 190",
     "go PR\nenter 8", "enter 8\ngo IF:1\nenter ALF301.A25 | 200\ngo QT:1\nenter 190"},
    {"PROCESS", "PN\nenter P502",
     "enter H\ngo IF:1\nenter CLV12.C3 | 53 | RYE7.R9 | 78\ngo IT:1\nenter RYE7.N1 | 61",
     "go IF:1\npress Ctrl+Delete", "enter H\ngo IF:1\nenter RYE7.R9 | 78\ngo IT:1\nenter RYE7.N1 | 61"},
};

// Fields that tell when something was done, how often, and by whom.
bool tells_the_past(const std::string& line) {
  static const std::regex past(
      "(ee|users|screen|rep_vars)#.*|.*#\\d+ (flags|time|stock_numbers?|line_id|last_line_id|order_line)\\b.*");
  return std::regex_match(line, past);
}

std::set<std::string> filed(const char* family, std::span<const document> documents, bool wrong_first) {
  sample_company company(family);
  std::string steps =
      "today 12152026\n"
      "pass refile anyway | Y\npass Recompute paycheck | Y\npass Zero | Y\npass Calculate a discount | N\n"
      "pass add it now | Y\n";
  const std::string file = "\npress F10\nexpect @ = Add:\n";
  for (const document& d : documents) {
    steps += std::string("open ") + d.screen + "\n" + (wrong_first ? d.wrong : d.right) + file;
    if (wrong_first) steps += std::string("go ") + d.number + "\nexpect @ = Select:\n" + d.correction + file;
  }
  EXPECT_EQ(company.play(steps), "");
  EXPECT_EQ(company.check(), "");
  std::set<std::string> lines = company_reader(company.open(), family).lines;
  std::erase_if(lines, tells_the_past);
  return lines;
}

std::vector<std::string> difference(const char* family, std::span<const document> documents) {
  const std::set<std::string> corrected = filed(family, documents, true),
                              right = filed(family, documents, false);
  EXPECT_GT(right.size(), 1000);
  std::vector<std::string> out;
  std::set_symmetric_difference(corrected.begin(), corrected.end(), right.begin(), right.end(),
                                std::back_inserter(out));
  return out;
}

TEST(corrections, leave_nothing_of_what_was_typed_first) {
  EXPECT_EQ(difference("", of_a_shop), std::vector<std::string>());
  EXPECT_EQ(difference("seed", of_a_seed_firm), std::vector<std::string>());
}

}

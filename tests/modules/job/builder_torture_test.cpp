// A small builder charges two jobs with work, goods and purchases, and bills them. One of their customers has
// a discount. What was mistyped is put right while it is typed, when others have been filed since, or after
// the bills, which are deleted and made anew. The books, the stock and the bills are those of the same
// documents typed right at once.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run.
#include <chrono>
#include <regex>

#include "tests/fixtures/clerks/clerk.h"
#include "tests/fixtures/on_file.h"

namespace {

struct cell {
  std::string label;
  std::vector<std::string> texts;  // what may be typed there; # is the number of the line
  std::string page = "";           // to turn to; "": the first
  bool is_needed = true;
};
struct kind_of_document {
  std::string screen, number, page, shown;  // its label, its first page, and how one that is filed comes back
  std::vector<cell> head, line;
};

const std::string selected = "expect @ = Select:\n";
const std::vector<std::string> quantities = {"1", "2", "5", "12"}, prices = {"11.37", "20.00", "300.00"};
// Nobody works overtime: that would have lines of its own.
const kind_of_document kinds[] = {
    {"TIMETICKET",
     "NM",
     "Hours",
     "expect SD = 06012026\n",
     {{"SD", {"06012026"}}, {"ED", {"06142026"}}},
     {{"DT", {"060#2026"}},
      {"GL", {"6010+J1", "6010+J2", "+J1", "+J2", "6010"}, "", false},
      {"UN", {"8", "3", "7.5", "4.25"}},
      {"CA", {"REPAIR", "DIG", "WELD"}, "Jobs", false}}},
    {"INVJOB",
     "NO",
     "Entry",
     selected,
     {},
     {{"QO", quantities},
      {"IN", {"RAKE", "HOSE", "GLOVES", "SHOVEL", "STARTER"}},
      {"AC", {"1230+J1", "1230+J2"}},
      {"JAM", {"100.00", "35.00", "10.00+"}, "Billing", false}}},
    {"VB",
     "VB",
     "Goods",
     selected,
     {{"NM", {"IRONWOOD", "HOLLIS", "BADGER"}}, {"FA", {"12.00", "7.77"}, "", false}},
     {{"QO", {"1", "2", "5", "-2"}},
      {"DS", {"Planks", "Gravel", "Rent"}},
      {"UP", prices},
      {"AC", {"5100+J1", "5100+J2"}},
      {"JAM", {"100.00", "35.00", "10.00+"}, "Jobs", false}}},
    {"VB",
     "VB",
     "Goods",
     selected,
     {{"NM", {"IRONWOOD", "HOLLIS", "BADGER"}}},
     {{"QO", quantities}, {"IN", {"RAKE", "HOSE", "GLOVES", "SHOVEL"}}, {"UP", prices}}},
};

struct typed_text {
  std::string field, page, text, typed_first;
  bool is_mistaken() const { return text != typed_first; }
};
struct document {
  const kind_of_document* kind;
  std::string number;
  std::vector<typed_text> texts;
  enum { while_typing, at_last, once_billed, moments } put_right;
};
using weeks = std::vector<document>;

struct builder : testing::Test {
  const sample_company company;
  const std::string as_before = company.folder / "before.dat";
  std::mt19937 dice{static_cast<unsigned>(from_environment("TEST_SEED", 1))};

  void SetUp() override {
    const std::string filed = "press F10\nexpect @ = Add:\n";
    const auto work = [](const std::string& number, const std::string& price) {
      return "enter " + number +
             "\ngo NAME\nenter Work\ngo LABOR\npress F5\nclick Prices\ngo PRICE:1\nenter " + price +
             "\npress F10\nexpect CODE empty\n";
    };
    ASSERT_EQ(company.play("open INVENTORY\n" + work("DIG", "50.00") + work("WELD", "90.00") +
                           "close\nopen JOB\nenter J1 | Shed | BAKER\n" + filed +
                           "enter J2 | Fence | OAKS\n" + filed),
              "");
    std::filesystem::copy_file(company.file, as_before);
  }

  // What he does
  // ----------------------------------------------------------------------------------------------

  int roll(std::size_t sides) { return static_cast<int>(dice() % sides); }

  void add_texts(document& d, const std::vector<cell>& cells, int line) {
    const std::string number = std::to_string(line);
    for (const cell& c : cells) {
      if (!c.is_needed && roll(4)) continue;
      const auto any = [&] {
        return std::regex_replace(c.texts[roll(c.texts.size())], std::regex("#"), number);
      };
      const std::string text = any();
      d.texts.push_back({c.label + (line ? ":" + number : ""), c.page, text, roll(4) ? text : any()});
    }
  }
  weeks any_weeks() {
    weeks all;
    for (const char* worker : {"WADE", "GUS", "LUCY"}) {
      const kind_of_document& kind = kinds[roll(std::size(kinds))];
      const std::string number = kind.number == "NM" ? worker : std::to_string(9001 + all.size());
      document& d = all.emplace_back(&kind, number);
      d.put_right = static_cast<decltype(document::put_right)>(roll(document::moments));
      add_texts(d, kind.head, 0);
      for (int line = 1, lines = 1 + roll(3); line <= lines; ++line) add_texts(d, kind.line, line);
    }
    return all;
  }

  static std::string opened(const document& d) {
    return "open " + d.kind->screen + "\ngo " + d.kind->number + "\nenter " + d.number + '\n';
  }
  static std::string typed(const document& d, const typed_text& t, const std::string& text) {
    const std::string steps = "go " + t.field + "\npress End Shift+Home\nenter " + text + '\n';
    return t.page.empty() ? steps : "click " + t.page + '\n' + steps + "click " + d.kind->page + '\n';
  }
  static std::string put_right(const document& d) {
    std::string steps;
    for (const typed_text& t : d.texts)
      if (t.is_mistaken()) steps += typed(d, t, t.text);
    return steps;
  }
  static std::string put_right(const weeks& all, int moment) {
    std::string steps;
    for (const document& d : all)
      if (const std::string mended = put_right(d); d.put_right == moment && !mended.empty())
        steps += opened(d) + d.kind->shown + mended + filed;
    return steps;
  }
  static inline const std::string filed = "press F10\nexpect @ = Add:\nclose\n";

  static bool is_charged(const weeks& all, const std::string& job, std::string typed_text::*text) {
    return std::ranges::any_of(all, [&](const document& d) {
      return std::ranges::any_of(d.texts,
                                 [&](const typed_text& t) { return (t.*text).ends_with("+" + job); });
    });
  }
  static std::string billed(const weeks& all, std::string typed_text::*text) {
    std::string steps;
    for (const std::string job : {"J1", "J2"})
      if (is_charged(all, job, text))
        steps += "open JOB\ngo TI\ngo NU\nenter " + job + '\n' + selected +
                 "click Billing\ngo SA\npress F7\nexpect screen NV\nclose\nclose\n";
    return steps;
  }
  static std::string bills_deleted(const weeks& all) {
    std::string steps = "open NV\n";
    int number = 1001;
    for (const std::string job : {"J1", "J2"})
      if (is_charged(all, job, &typed_text::typed_first))
        steps += recall(std::to_string(number++)) + undone("D") + "expect @ = Add:\n";
    return steps + "close\n";
  }

  static std::string right_at_once(const weeks& all) {
    std::string steps;
    for (const document& d : all) {
      steps += opened(d);
      for (const typed_text& t : d.texts) steps += typed(d, t, t.text);
      steps += filed;
    }
    return steps + billed(all, &typed_text::text);
  }
  static std::string with_mistakes(weeks all) {
    std::string steps;
    for (document& d : all) {
      steps += opened(d);
      for (const typed_text& t : d.texts) steps += typed(d, t, t.typed_first);
      steps += (d.put_right == document::while_typing ? put_right(d) : "") + filed;
    }
    steps += put_right(all, document::at_last);
    for (document& d : all)
      if (d.put_right != document::once_billed)
        for (typed_text& t : d.texts) t.typed_first = t.text;
    const std::string late = put_right(all, document::once_billed);
    if (!late.empty()) steps += billed(all, &typed_text::typed_first) + bills_deleted(all) + late;
    return steps + billed(all, &typed_text::text);
  }

  // What comes of it
  // ------------------------------------------------------------------------------------------

  // Who was corrected late is billed on a later line, and under another number.
  static std::string in_any_order(const std::string& line) {
    const std::size_t column = line.find(' ', 3), begin = line.find(": ") + 2;
    std::vector<std::string> parts = parted(line.substr(begin), '|');
    std::ranges::sort(parts);
    std::string all = line.substr(column, begin - column);
    for (const std::string& part : parts)
      if (!part.empty() && part != "0") all += part + '|';
    return all;
  }
  std::multiset<std::string> outcome(const std::string& steps) const {
    const std::string hears = "pass Selected for this billing\npass Enter new billing\npass no price | Y\n";
    std::filesystem::copy_file(as_before, company.file, std::filesystem::copy_options::overwrite_existing);
    EXPECT_EQ(company.play("today 06152026\n" + hears + steps), "") << steps;
    EXPECT_EQ(company.check(), "") << steps;
    std::multiset<std::string> lines;
    const std::regex balances("(GL|AR|AP) .* BALANCE: .*|INVENTORY .* (STOCK|STOCK_COST): .*"),
        bills("NV 10.* (DESCRIPTION|SHIPPED|UNIT_PRICE): .*");
    for (const std::string& line : on_file(company.file, {"EE"}).lines)
      if (std::regex_match(line, balances))
        lines.insert(line);
      else if (std::regex_match(line, bills))
        lines.insert(in_any_order(line));
    return lines;
  }
};

TEST_F(builder, bills_what_his_jobs_have_cost_whatever_was_put_right) {
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 5));
  do {
    const weeks all = any_weeks();
    EXPECT_EQ(outcome(with_mistakes(all)), outcome(right_at_once(all))) << with_mistakes(all);
  } while (!HasFailure() && std::chrono::steady_clock::now() < end);
}

}

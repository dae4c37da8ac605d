// Sales, bills and changes of stock that were mistyped, and are put right in any order, leave the books as if
// each had been right at once.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run. What fails is told as a row of
// the table below.
#include <chrono>
#include <regex>
#include <sstream>

#include "tests/fixtures/clerks/clerk.h"
#include "tests/fixtures/costed_firm.h"

namespace {

// "sell 4 RAKE", "buy 4 RAKE 20.00", "take 4 RAKE" out of the stock, "find 4 RAKE 20.00" or without a cost.
// Sales and bills may have more lines: "sell 4 RAKE, 2 GLOVES".
struct document {
  std::string typed, meant = "";  // "": as it was typed, and it is voided and un-voided instead
};
struct mistakes {
  const char* costing;
  std::vector<document> documents;
  std::vector<std::size_t> put_right;  // in this order
};

const mistakes known[] = {
    // All that a wrong bill has made of the gloves' average goes with it.
    {average, {{"buy 130 GLOVES 26.00", "buy 130 RAKE 26.00"}, {"sell 60 GLOVES"}}, {0}},
    // Whatever goes back takes along the whole cents that it brought.
    {average, {{"find 7 RAKE 10.00"}, {"take 60 RAKE"}, {"buy 1 RAKE 20.00"}}, {0}},
    {average, {{"buy 7 RAKE 26.00"}, {"take 90 RAKE", "take 60 RAKE"}, {"sell 20 RAKE"}}, {0, 1}},
    // Sets that are found cost what their parts do, whatever others have cost, and share that as they would
    // have.
    {oldest_first, {{"find 90 STARTER", "find 1 STARTER"}, {"find 7 STARTER 10.00"}}, {0}},
    {average,
     {{"sell 4 STARTER"},
      {"buy 1 RAKE 20.00"},
      {"take 4 RAKE", "take 60 RAKE"},
      {"find 20 STARTER"},
      {"sell 1 STARTER"}},
     {2}},
    {average, {{"find 5 GLOVES 10.00", "find 5 STARTER 10.00"}, {"take 20 STARTER"}}, {0}},
    // Sets that were bought since share their cost anew, also with goods that the wrong bill didn't name.
    {newest_first,
     {{"buy 60 RAKE 260.00", "buy 60 RAKE 14.10"}, {"buy 130 STARTER 26.00"}, {"sell 20 RAKE"}},
     {0}},
    {average,
     {{"buy 10 SHOVEL 150.00", "buy 10 SHOVEL 15.00"}, {"buy 50 STARTER 60.00"}, {"sell 560 GLOVES"}},
     {0}},
    // Rakes that were there by mistake leave the entry short, until the next bill.
    {oldest_first,
     {{"buy 40 RAKE 11.37", "buy 3 RAKE 11.37"}, {"take 130 RAKE"}, {"buy 130 RAKE 26.00"}},
     {0}},
    // Goods of two costs, whose unit cost can't tell the last cent.
    {newest_first, {{"buy 130 RAKE 20.00"}, {"sell 150 RAKE", "sell 5 RAKE"}, {"sell 130 RAKE"}}, {1}},
    // More than the gloves can bear goes back with them, until that is put right.
    {average, {{"buy -9 GLOVES 260.00", "buy -9 GLOVES 11.37"}}, {0}},
    // Sets that were found share their right cost as they would have, to the cent.
    {average,
     {{"find 7 STARTER 2.60", "find 7 STARTER 10.00"},
      {"sell 20 GLOVES"},
      {"buy 130 GLOVES 10.00"},
      {"sell 20 GLOVES", "sell 20 RAKE"}},
     {0, 3}},
    // What gloves cost by now says nothing of those that were sold before.
    {standard, {{"sell 90 GLOVES", "sell 20 GLOVES"}, {"buy 1 GLOVES 11.37"}}, {0}},
    // Each line that was short costs what the invoice's screen had shown.
    {oldest_first, {{"find 1 RAKE 260.00", "find 1 RAKE 26.00"}, {"sell 130 RAKE, 3 RAKE"}}, {0}},
    // A set that was short costs what it was booked for until others come.
    {average, {{"sell 61 RAKE"}, {"sell 40 STARTER", "sell 7 STARTER"}, {"find 7 STARTER 26.00"}}, {1}},
    // Sets take the oldest goods, also where single ones are the newest. Who came later has others, too.
    {newest_first, {{"buy 20 STARTER 26.00"}, {"take 60 GLOVES", "take 60 STARTER"}}, {1}},
    {newest_first, {{"buy 70 GLOVES 26.00"}, {"sell 60 STARTER", "sell 60 GLOVES"}, {"take 60 GLOVES"}}, {1}},
    // Shovels that return with a set are there for another one that was short of them.
    {average, {{"sell 60 STARTER, 60 STARTER", "sell 60 RAKE, 60 STARTER"}, {"buy 7 SHOVEL 26.00"}}, {0}},
    // What goods cost on average before a bill, others or sets came is what it was, however many lines go
    // back.
    {average,
     {{"sell 40 RAKE", "sell 1 RAKE"}, {"buy 2 RAKE 26.00, 1 RAKE 26.00", "buy 1 RAKE 26.00, 1 RAKE 26.00"}},
     {1, 0}},
    {average,
     {{"buy 7 STARTER 26.00", "buy 7 GLOVES 26.00"},
      {"sell 20 STARTER"},
      {"find 3 STARTER 26.00", "find 3 GLOVES 26.00"}},
     {0, 2}},
    {average, {{"sell 61 RAKE"}, {"sell 40 RAKE", "sell 7 RAKE"}, {"find 7 RAKE 26.00"}}, {1}},
    {average,
     {{"sell 61 RAKE"}, {"sell 40 RAKE", "sell 7 RAKE"}, {"buy 7 RAKE 26.00, 3 RAKE 10.00"}, {"sell 2 RAKE"}},
     {1}},
    // An entry shows what its goods cost without the cent that it has settled for the wrong ones.
    {newest_first,
     {{"sell 130 STARTER, 130 RAKE", "sell 130 RAKE, 130 RAKE"},
      {"find 20 GLOVES 10.00"},
      {"take 130 STARTER", "take 130 GLOVES"}},
     {2, 0}},
};

std::string steps_of(const std::string& document, const std::string& number = "") {
  const std::string deed = document.substr(0, document.find(' '));
  const bool sells = deed == "sell", buys = deed == "buy";
  const std::string screen = sells ? "NV" : buys ? "VB" : "IC", label = sells || buys ? screen : "NO";
  std::string steps = "open " + screen + '\n';
  if (!number.empty())
    steps += "go " + label + "\nenter " + number + "\nexpect @ = Select:\n";
  else if (sells || buys)
    steps += sells ? "enter BAKER\n" : "enter IRONWOOD\n";
  static const std::regex parts(R"( ?(-?\d+) (\w+) ?(.*))");
  std::istringstream lines(document.substr(deed.size()));
  std::string line;
  for (int n = 1; std::getline(lines, line, ','); ++n) {
    std::smatch part;
    if (!std::regex_match(line, part, parts)) throw std::runtime_error(document);
    const std::string at = ":" + std::to_string(n) + "\nenter ", price = part[3];
    steps += (deed == "find" ? "go QU" : "go QO") + at + part[1].str() + " | " + part[2].str() + '\n';
    if (!price.empty()) steps += "go UP" + at + price + '\n';
  }
  if (!sells && !buys) steps += "go AC:2\nenter 5300\n";
  return steps + filed + "press F9\n";
}

std::string void_and_unvoid(const std::string& document, const std::string& number) {
  const std::string shown = steps_of(document, number).substr(0, steps_of(document, number).find("go Q"));
  return shown + undone("V") + "press F9\n" + shown + undone("U") + "press F9\n";
}

struct outcomes {
  outcome put_right, right_at_once;
  bool agree() const { return put_right == right_at_once; }
};

outcomes played(const mistakes& m) {
  std::string typed, meant;
  std::map<char, int> next = {{'s', 1001}, {'b', 6001}, {'j', 8501}};
  std::vector<std::string> numbers;
  for (const document& d : m.documents) {
    typed += steps_of(d.typed);
    meant += steps_of(d.meant.empty() ? d.typed : d.meant);
    const char series = d.typed[0] == 's' || d.typed[0] == 'b' ? d.typed[0] : 'j';
    numbers.push_back(std::to_string(next[series]++));
  }
  for (const std::size_t n : m.put_right) {
    const document& d = m.documents[n];
    typed += d.meant.empty() ? void_and_unvoid(d.typed, numbers[n]) : steps_of(d.meant, numbers[n]);
  }
  return {after(m.costing, typed), after(m.costing, meant)};
}

void PrintTo(const mistakes& m, std::ostream* out) {
  *out << "{\"" << m.costing << "\", {";
  for (const document& d : m.documents) {
    *out << "{\"" << d.typed;
    if (!d.meant.empty()) *out << "\", \"" << d.meant;
    *out << "\"}, ";
  }
  *out << "}, {";
  for (const std::size_t n : m.put_right) *out << n << ", ";
  *out << "}}";
}

struct choices {
  std::mt19937 dice;
  bool one_in(unsigned n) { return dice() % n == 0; }
  std::string one_of(const std::vector<std::string>& all) { return all[dice() % all.size()]; }
};

document of_one_line(choices& c, bool is_mistyped) {
  const std::string deed = c.one_of({"sell ", "sell ", "buy ", "take ", "find "}),
                    item = c.one_of({"RAKE", "RAKE", "GLOVES", "STARTER"}),
                    quantity = c.one_of({"1 ", "3 ", "7 ", "20 ", "60 ", "130 "});
  std::string price;
  if (deed == "buy ") price = c.one_of({" 9.00", " 11.37", " 26.00"});
  if (deed == "find ") price = c.one_of({"", " 10.00", " 26.00"});
  const std::string meant = deed + quantity + item + price;
  if (!is_mistyped) return {meant};
  const std::string typed = !price.empty() && c.one_in(3)
                                ? deed + quantity + item + c.one_of({" 1.41", " 260.00"})
                            : c.one_in(2) ? deed + c.one_of({"2 ", "40 ", "90 "}) + item + price
                                          : deed + quantity + c.one_of({"GLOVES", "SHOVEL"}) + price;
  return typed == meant ? document{meant} : document{typed, meant};
}

// The other lines are right, and often for the same goods.
document document_by_chance(choices& c, bool is_mistyped) {
  document d = of_one_line(c, is_mistyped);
  const std::string right = d.meant.empty() ? d.typed : d.meant;
  const bool may_have_more = right.starts_with("buy") || right.starts_with("sell");
  while (may_have_more && c.one_in(3)) {
    std::string other = right;
    while (!c.one_in(2) || other.substr(0, 3) != right.substr(0, 3)) other = of_one_line(c, false).typed;
    const std::string line = "," + other.substr(other.find(' '));
    d.typed += line;
    if (!d.meant.empty()) d.meant += line;
  }
  return d;
}

mistakes mistakes_by_chance(choices& c) {
  static const char* const rules[] = {oldest_first, newest_first, average, standard};
  mistakes m{rules[c.dice() % std::size(rules)], {}, {}};
  for (std::size_t count = 2 + c.dice() % 4, n = 0; n < count; ++n) {
    const bool is_mistyped = n == 0 || c.one_in(2);
    m.documents.push_back(document_by_chance(c, is_mistyped));
    if (is_mistyped) m.put_right.push_back(n);
  }
  std::ranges::shuffle(m.put_right, c.dice);
  return m;
}

// Without the documents that it fails without.
mistakes shortest(mistakes m) {
  for (std::size_t n = 0; n < m.documents.size();) {
    mistakes less = m;
    less.documents.erase(less.documents.begin() + static_cast<std::ptrdiff_t>(n));
    std::erase(less.put_right, n);
    for (std::size_t& other : less.put_right) other -= other > n;
    if (!less.put_right.empty() && !played(less).agree())
      m = less;
    else
      ++n;
  }
  return m;
}
}

TEST(mistyped_documents, leave_what_right_ones_would) {
  for (const mistakes& m : known) {
    const outcomes of = played(m);
    EXPECT_EQ(of.put_right, of.right_at_once) << testing::PrintToString(m);
  }
}

TEST(mistyped_documents, leave_what_right_ones_would_by_chance) {
  choices c{std::mt19937(static_cast<unsigned>(from_environment("TEST_SEED", 1)))};
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 0));
  do {
    const mistakes m = mistakes_by_chance(c);
    if (played(m).agree()) continue;
    const mistakes least = shortest(m);
    const outcomes of = played(least);
    EXPECT_EQ(of.put_right, of.right_at_once) << testing::PrintToString(least);
  } while (std::chrono::steady_clock::now() < end);
}

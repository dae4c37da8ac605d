// A document that was typed wrong, filed, and then corrected leaves the same records as one that was typed
// right at once: nothing of the first customer, date or figure stays anywhere. With TEST_SECONDS random
// documents go on for that long; TEST_SEED chooses others.
#include <gtest/gtest.h>

#include <chrono>
#include <map>
#include <random>
#include <regex>
#include <span>

#include "bookkit/company.h"
#include "slotio/slotio.h"
#include "tests/fixtures/clerks/clerk.h"
#include "tests/fixtures/session.h"
#include "tools/tables/table_text.h"

namespace {

// With a family, its tables replace those of the same name and the others stay. They are read with
// the general ones at hand and go to the end of the list, which does no harm because the reader
// sorts its lines.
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

  // Tables without a number, single ones and those that this company lacks are passed over, since
  // there are no records to walk.
  company_reader(int db, const char* family) : db(db), tables(tables_of(family)) {
    std::erase_if(
        tables, [&](const table_text& t) { return !t.number || t.single || !has_table(db, t.name.c_str()); });
    // All records get their labels before any field is read, because a link may lead to a table
    // that comes later.
    for (const table_text& t : tables) {
      std::vector<mlDMA> all;
      for (mlDMA at = mlfirst(db, dadfil(db, t.name.c_str())); at; at = mlget(db, at, 1)) all.push_back(at);
      // Counts backwards: of three records the first one read is #3 and the last is #1. Addresses
      // may differ between two companies, but these labels agree when the records do.
      for (std::size_t n = 0; n < all.size(); ++n)
        records[all[n]] = t.name + "#" + std::to_string(all.size() - n);
    }
    for (const table_text& t : tables)
      for (mlDMA at = mlfirst(db, dadfil(db, t.name.c_str())); at; at = mlget(db, at, 1)) {
        const record_ptr r(rcred(db, at));
        for (const table_column& c : t.columns) add(records.at(at) + " " + c.name, r.get(), c);
      }
  }

  // A value that isn't the address of a known record is shown as a signed number.
  std::string shown(std::uint64_t value) const {
    const auto found = records.find(value);
    return found != records.end() ? found->second : std::to_string(static_cast<std::int64_t>(value));
  }
  void add(const std::string& name, const record_buffer* r, const table_column& c) {
    if (c.where == table_column::fixed) {
      // Zero counts as empty and is left out, and so is a field wider than eight bytes. Only the
      // eight-byte ones can hold a link, so the narrower are shown as plain numbers.
      if (const std::int64_t value = c.width <= 8 ? fixed_int(r, {c.field, c.width, c.kind->is_signed}) : 0)
        lines.insert(name + " = " + (c.width == 8 ? shown(value) : std::to_string(value)));
      return;
    }
    const bool texts = c.where == table_column::text;
    for (int n = texts ? occ_count(r, c.field) : occ_count_values(r, c.field); n; --n) {
      std::string text = texts ? occ_text(r, c.field, n) : shown(occ_value(r, c.field, n));
      // Cuts the text at its first 0xFF. Without one, find gives npos and the size stays.
      text.resize(std::min(text.size(), text.find('\xFF')));
      if (!text.empty() && text != "0") lines.insert(name + ":" + std::to_string(n) + " = " + text);
    }
  }
};

// The last three are keys for a script: what is typed at first, what mends it once it is filed,
// and what a clerk without mistakes would type. The number holds the field to go to and the number
// to enter there, to call the document up again.
struct document {
  const char *screen, *number, *wrong, *correction, *right;
};

// The order matters. All of these go into one company, and the credit in CR names the invoices
// 1001 and 1002 that the first two rows file. The numbers aren't typed for new documents, so they
// must be those that the program gives out.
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
// The corrections reach further here: a price ten times too low, both lots of an invoice, and in
// P502 a line deleted with Ctrl+Delete, after which RYE7.R9 moves up from the second line to the
// first.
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

// Fields that tell when something was done, how often, by whom, in which cells, and from which entries of the
// stock.
bool tells_the_past(const std::string& line) {
  // The whole line has to match, in the form that company_reader gives it, such as "nv#3 time =
  // 5", so a change there needs one here. The first group drops whole tables, the second drops
  // fields in any table. The \b keeps longer names that merely begin like one of these. Of the ko
  // records just a first status of exactly 2 is dropped; other values are compared.
  static const std::regex past(
      "(ee|users|screen|rep_vars)#.*|.*#\\d+ "
      "(flags|time|stock_numbers?|stock_made_up|former_stock|taken|arrived|cost_told_by|line_id|line_number|"
      "last_line_id|come|"
      "last_number|order_line|(\\w+_)?typed)"
      "\\b.*"
      "|ko#.* status:1 = 2");
  return std::regex_match(line, past);
}

std::set<std::string> filed(const char* family, const std::string& steps) {
  // A new company for each script, so that nothing from the other version can be in it.
  sample_company company(family);
  // Both versions get the same opening lines. The fixed day keeps dates that the program fills in
  // alike, whenever the test is run.
  EXPECT_EQ(company.play("today 12152026\n"
                         "pass refile anyway | Y\npass Recompute paycheck | Y\npass Zero | Y\n"
                         "pass Calculate a discount | N\npass add it now | Y\npass credit limit | Y\n"
                         "pass Including this order\npass below cost\npass its former cost\npass un-pay | Y\n" +
                         steps),
            "");
  EXPECT_EQ(company.check(), "");
  std::set<std::string> lines = company_reader(company.open(), family).lines;
  std::erase_if(lines, tells_the_past);
  return lines;
}

std::vector<std::string> difference(const char* family, const std::string& corrected,
                                    const std::string& right) {
  const std::set<std::string> one = filed(family, corrected), other = filed(family, right);
  // Two empty readings would agree as well, so this makes sure that there was something to
  // compare.
  EXPECT_GT(other.size(), 1000);
  std::vector<std::string> out;
  for (const std::string& line : one)
    if (!other.contains(line)) out.push_back("corrected: " + line);
  for (const std::string& line : other)
    if (!one.contains(line)) out.push_back("right: " + line);
  return out;
}

// Both begin with a line break that ends the command before them, and end with one so that the
// next can follow at once. The expected prompts stop a script whose document wasn't filed or
// wasn't found.
const std::string file = "\npress F10\nexpect @ = Add:\n", found = "\nexpect @ = Select:\n";

// Joins all documents into one script for each version, so later ones can build on earlier ones.
// The wrong one is filed, called up by its number, corrected and filed again; the right one is
// filed once.
std::vector<std::string> difference(const char* family, std::span<const document> documents) {
  std::string corrected, right;
  for (const document& d : documents) {
    const std::string open = std::string("open ") + d.screen + "\n";
    corrected += open + d.wrong + file + "go " + d.number + found + d.correction + file;
    right += open + d.right + file;
  }
  return difference(family, corrected, right);
}

TEST(corrections, leave_nothing_of_what_was_typed_first) {
  EXPECT_EQ(difference("", of_a_shop), std::vector<std::string>());
  EXPECT_EQ(difference("seed", of_a_seed_firm), std::vector<std::string>());
}

// Random documents ------------------------------------------------------------------------------------------

struct kind {
  // Apart from the screen these are names of fields, which differ between the families: the order
  // screen has its quantity in QO for the shop and in OQ for the seed firm.
  const char *screen, *number, *name, *date, *quantity;
  int first;  // document's number
  std::vector<std::string> names, items;
  bool is_purchase() const { return std::string(screen) == "VB"; }
  bool sells_seed() const { return std::string(name) == "NA"; }
};

struct paper {
  struct line {
    std::string quantity, item, price;  // a price that was typed, or ""
    std::string unit = "", percent = "";
    bool is_pure = false;
    // Such a line has marks that lie outside the goods grid, and with_mistakes gives it mistakes
    // of another sort.
    bool is_special() const { return !unit.empty() || !percent.empty() || is_pure; }
    bool operator==(const line&) const = default;
  };
  std::string name, date;
  std::vector<line> lines;
};

struct typist {
  kind k;
  // Shared with the caller, so one seed settles the whole run. One more or one fewer draw anywhere
  // changes every document after it.
  std::mt19937& dice;

  // Gives 0 to n - 1, so n has to be at least 1.
  int below(int n) { return static_cast<int>(dice() % static_cast<unsigned>(n)); }
  const std::string& one_of(const std::vector<std::string>& all) { return all[below(std::ssize(all))]; }

  paper::line line() {
    // A purchase has a price on each line; of the sales about one line in four has one. The cents
    // run from 10 to 99, so they have two digits.
    const bool has_price = k.is_purchase() || below(4) == 0;
    const std::string item = one_of(k.items);
    return {std::to_string(1 + below(20)), item,
            has_price ? std::to_string(1 + below(90)) + "." + std::to_string(10 + below(90)) : ""};
  }
  paper any_paper() {
    // The dates run from the 10th to the 14th, so the 15th, used as the mistaken date, differs
    // from each of them.
    paper p{one_of(k.names), "12" + std::to_string(10 + below(5)) + "2026", {}};
    for (int n = 1 + below(4); n; --n) p.lines.push_back(line());
    for (paper::line& l : p.lines) {
      // Marks are given to seed sales alone, and to about half of their lines.
      if (!k.sells_seed() || below(2)) continue;
      if (below(2)) l.unit = below(2) ? "L" : "U";
      if (below(2)) l.percent = std::to_string(1 + below(9)) + ".25";
      l.is_pure = below(3) == 0;
    }
    return p;
  }

  std::string typed(const paper::line& l, std::size_t n) const {
    // Lines count from 0 here and from 1 on the screen, so n = 0 goes to QO:1.
    const std::string at = ":" + std::to_string(n + 1) + "\nenter ";
    return std::string("\ngo ") + k.quantity + at + l.quantity + " | " + l.item +
           (l.unit.empty() ? "" : "\ngo UM" + at + l.unit) +
           (l.price.empty() ? "" : "\ngo UP" + at + l.price) + (l.percent.empty() ? "" : percent(l, n)) +
           (l.is_pure ? pure(n) : "");
  }
  bool on_invoice() const { return std::string(k.screen) == "NV"; }
  std::string back() const { return on_invoice() ? "\nclick Sale" : "\nclick Order"; }
  // Serves to type a percentage and also to clear one: an empty one becomes Delete. It ends on the
  // page with the goods, where the next keys are meant to go.
  std::string percent(const paper::line& l, std::size_t n) const {
    return std::string("\nclick Fees\ngo ") + (on_invoice() ? "DS:" : "DI:") + std::to_string(n + 1) +
           (l.percent.empty() ? "\npress Delete Enter" : "\nenter " + l.percent) + back();
  }
  // Going to the field flips the mark, so the same keys set it and take it away.
  std::string pure(std::size_t n) const { return "\nclick Seed\ngo PL:" + std::to_string(n + 1) + back(); }
  // What was typed about a line beside its goods.
  std::string with_special_mistake(paper::line& wrong, const paper::line& right, std::size_t n) {
    const std::string at = ":" + std::to_string(n + 1) + "\nenter ";
    // Changes one thing in the wrong line and returns the keys that mend it. A pure line gets case
    // 2 or 3, so its quantity and unit are left alone.
    switch (right.is_pure ? 2 + below(2) : below(4)) {  // its figures changed with the mark
      // Quantities are drawn from 1 to 20, so 21 is sure to be wrong.
      case 0: wrong.quantity = "21"; return std::string("\ngo ") + k.quantity + at + right.quantity;
      case 1:
        // Without a unit there is nothing to swap, and the line gets a wrong pure mark instead,
        // below the switch.
        if (right.unit.empty()) break;
        wrong.unit = right.unit == "L" ? "U" : "L";
        // The price is typed again after the unit, in the order that typed uses too.
        return "\ngo UM" + at + right.unit + (right.price.empty() ? "" : "\ngo UP" + at + right.price);
      // Works both ways: a missing percentage becomes 3.5 and has to be deleted, while 4.25 is
      // forgotten and has to be typed.
      case 2: wrong.percent = right.percent.empty() ? "3.5" : ""; return percent(right, n);
    }
    wrong.is_pure = !right.is_pure;
    return pure(n);
  }
  std::string typed(const char* field, const std::string& text) const {
    return std::string("\ngo ") + field + "\nenter " + text;
  }
  std::string typed(const paper& p, const std::string& number) const {
    std::string steps = std::string("open ") + k.screen + typed(k.name, p.name);
    // A purchase also takes the supplier's own number, such as X6001, which is the same in both
    // versions.
    if (k.is_purchase()) steps += " | X" + number;
    steps += typed(k.date, p.date);
    for (std::size_t n = 0; n < p.lines.size(); ++n) steps += typed(p.lines[n], n);
    return steps;
  }

  // The same paper with a clerk's mistakes, and the keys that correct them. What was filed keeps its prices:
  // it only gets another customer who pays the same.
  std::pair<paper, std::string> with_mistakes(const paper& right, bool filed) {
    paper wrong = right;
    std::string steps;
    // A filed paper for MILLER keeps its name, and the next line keeps MILLER from being the wrong
    // name on a filed one. The draw may also hit the right name, and then there is nothing to
    // correct.
    if (!filed || right.name != "MILLER") wrong.name = one_of(k.names);
    if (filed && wrong.name == "MILLER") wrong.name = right.name;
    if (wrong.name != right.name) steps += typed(k.name, right.name);
    if (below(3) == 0) {
      wrong.date = "12152026";
      steps += typed(k.date, right.date);
    }
    const int place = below(std::ssize(right.lines));
    // Stops after "press ", so that each case can add its key.
    const std::string at_place =
        std::string("\ngo ") + k.quantity + ":" + std::to_string(place + 1) + "\npress ";
    paper::line& mistaken = wrong.lines[place];
    // Decided before the line is changed, while it is still a copy of the right one.
    if (mistaken.is_special())
      return {wrong, steps + with_special_mistake(wrong.lines[place], right.lines[place], place)};
    // With lines A, B, C and place 1, case 0 types A, X, B, C and deletes the second. Case 1 types
    // A, C and makes room with Ctrl+B before typing B. Both return at once, because the change to
    // the vector leaves mistaken dangling. The other cases go on to retype the line.
    switch (below(4)) {
      case 0:  // a line too many
        wrong.lines.insert(wrong.lines.begin() + place, line());
        return {wrong, steps + at_place + "Ctrl+Delete"};
      case 1:  // one that was forgotten
        // The only line can't be forgotten, so here it is just typed a second time.
        if (right.lines.size() == 1) break;
        wrong.lines.erase(wrong.lines.begin() + place);
        return {wrong, steps + at_place + "Ctrl+B" + typed(right.lines[place], place)};
      case 2:
        mistaken = line();
        // The correction types no price when the right line has none, so a mistaken one would stay
        // behind.
        if (right.lines[place].price.empty()) mistaken.price = "";
        break;
      case 3: mistaken.quantity = "21"; break;
    }
    return {wrong, steps + typed(right.lines[place], place)};
  }
};

// These must stand before the kinds, which copy them when the program starts.
const std::vector<std::string> goods = {"SHOVEL", "RAKE", "MULCH", "GLOVES", "FEED", "DELIVERY"},
                               lots = {"WHT88.W2", "ALF301.A27", "CRN4210.4210-F", "CLV12.C3"};
const std::vector<kind> random_of_a_shop = {
    {"NV", "NV", "NM", "DT", "QO", 1001, {"BAKER", "MILLER", "LAKESIDE", "CASH"}, goods},
    {"KO", "KO", "NM", "DT", "QO", 2001, {"BAKER", "MILLER", "LAKESIDE"}, goods},
    {"VB", "VB", "NM", "DT", "QO", 6001, {"OLDMILL", "PRAIRIE"}, goods}};
const std::vector<kind> random_of_a_seed_firm = {
    {"NV", "NV", "NA", "DT", "QO", 1001, {"OTTO", "LINDEN"}, lots},
    {"KO", "ON", "NA", "OD", "OQ", 26001, {"OTTO", "LINDEN"}, lots},
    {"VB", "VB", "NM", "DT", "QO", 6001, {"HOLM", "BASIN"}, lots}};

std::vector<std::string> difference_of_random(const char* family, const std::vector<kind>& kinds,
                                              unsigned seed) {
  std::mt19937 dice(seed);
  // Counts by screen, as each has numbers of its own: the third invoice is 1001 + 2 = 1003.
  // Documents that get corrected before filing count too, since they are filed in the end.
  std::map<std::string, int> filed_of;
  std::string corrected, right;
  for (int n = 0; n < from_environment("TEST_DOCUMENTS", 6); ++n) {
    const kind& k = kinds[dice() % kinds.size()];
    typist clerk{k, dice};
    const std::string number = std::to_string(k.first + filed_of[k.screen]++);
    const paper is = clerk.any_paper();
    // Half of the papers are corrected while still on the screen, the other half after they were
    // filed and called up again.
    const bool filed = dice() % 2;
    const auto [wrong, correction] = clerk.with_mistakes(is, filed);
    right += clerk.typed(is, number) + file;
    corrected += clerk.typed(wrong, number);
    if (filed) corrected += file + "go " + k.number + "\nenter " + number + found;
    corrected += correction + file;
    // Some documents are also called up twice more, answering V and then U. The right version has
    // no such steps, so the second answer must take back all that the first one did.
    if (k.screen != std::string("KO") && dice() % 4 == 0)
      for (const char* now : {"\nanswer V", "\nanswer U"})
        corrected += std::string("go ") + k.number + "\nenter " + number + found +
                     "press F8\nmessage Void or delete" + now + "\nexpect @ = Add:\n";
  }
  std::vector<std::string> out = difference(family, corrected, right);
  // A script that failed has already been reported by then, but it still needs the seed and the
  // keys below, even if no line differs.
  if (out.empty() && !testing::Test::HasFailure()) return out;
  out.push_back("TEST_SEED=" + std::to_string(seed));
  // Takes out the prompts and the F10 keys, so that the scripts can be read in the failure
  // message.
  const std::regex usual("\n(expect @.*|press F10)");
  out.push_back(std::regex_replace(corrected, usual, ""));
  out.push_back(std::regex_replace(right, usual, ""));
  return out;
}

TEST(corrections, of_random_documents_leave_nothing) {
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 0));
  auto seed = static_cast<unsigned>(from_environment("TEST_SEED", 1));
  // Runs once even with no seconds given. Each round takes the next seed, and the first failure
  // ends the loop, so the seed in the message is the one to try again.
  do {
    EXPECT_EQ(difference_of_random("", random_of_a_shop, seed), std::vector<std::string>());
    EXPECT_EQ(difference_of_random("seed", random_of_a_seed_firm, seed), std::vector<std::string>());
    ++seed;
  } while (!HasFailure() && std::chrono::steady_clock::now() < end);
}
}

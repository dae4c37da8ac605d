// Purchases, loads, sheets and sales of seed that were mistyped, and are put right in any order, leave the
// books and lots as if each had been right at once, when "Costs of a Lot" has corrected what followed.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run. What fails is told as a row of
// the table below, and left as a company and two scripts in the folder TEST_KEEP.
#include <chrono>
#include <random>
#include <sstream>
#include "grkit/lot_moves.h"
#include "seed_buyer.h"
#include "tables/gl.h"
#include "tables/lot.h"

namespace {

// "buy 1000 K1 2.00", "load 5000 K1 3001" by a grower's contract, "extras 1 K1 180.00" bill no seed, "clean
// 500 K1 450 K2", "spread 500 K1 450 K2" with all costs, "move 500 K1 500 K2", "sell 300 K1", or "sell 300
// K1 1.00" at a typed cost; "on 11" of June, else on the 15th. The lots K1 to K4 never had any before.
struct document {
  std::string typed, meant = "";  // "": as it was typed, and it is voided and un-voided instead
};
struct mistakes {
  bool loads_have_costs;
  std::vector<document> documents;
  std::vector<std::size_t> put_right;  // in this order
};

// The clerks have filed these though they were asked whether a lot had so much.
const mistakes known[] = {
    // Nothing ever came into the lot: what was taken costs nothing.
    {false, {{"buy 100 K1 1.00", "buy 100 K2 1.00"}, {"sell 300 K1"}}, {0}},
    {true, {{"load 1000 K1 3001", "load 1000 K2 3001"}, {"sell 2500 K1"}}, {0}},
    {false, {{"buy 300 K3 1.00", "buy 300 K1 1.00"}, {"clean 1000 K3 900 K2"}}, {0}},
    {true,
     {{"clean 100 K1 90 K2", "clean 100 K1 90 K4"}, {"extras 1 K2 50.00"}, {"spread 300 K2 270 K4"}},
     {0}},
    // Nor does what came back into its own lot bring any.
    {true,
     {{"move 300 A26 300 K1", "move 300 K1 300 K1"}, {"move 300 K1 300 K1 on 11"}, {"sell 300 K1"}},
     {0}},
    {true, {{"load 2500 K1 3002"}, {"move 300 K1 300 K4", "move 300 K1 300 K1"}, {"buy 1000 K1 1.00"}}, {1}},
    // What was put with it costs what went in, also when that is nothing.
    {false, {{"clean 1000 A26 900 K2", "clean 1000 K1 900 K2"}, {"clean 100 K3 90 K2"}}, {0}},
    // Seed for nothing costs what its lot does, once that is known.
    {true, {{"buy 100 A26 2.00", "buy 100 K2 2.00"}, {"move 300 K1 300 K2"}}, {0}},
    // The lot was filled by another document first than it seemed.
    {false,
     {{"clean 100 K2 90 K4", "clean 100 K2 90 K3"}, {"buy 2500 K3 3.00"}, {"move 2500 K3 2500 K4"}},
     {0}},
    // A load costs what its lot did last, also when a sale at a typed cost has left that less than nothing.
    {true,
     {{"load 5000 K1 3001"}, {"sell 2500 K1 4.00"}, {"load 300 K1 3001 on 12", "load 300 K1 3002 on 12"}},
     {2}},
    // A load is the first that has cost anything there.
    {true, {{"move 100 K1 100 K4", "move 100 K1 100 K3"}, {"load 2500 K3 3001"}, {"buy 100 K1 1.00"}}, {0}},
};

const std::string this_year = [] {
  const auto today = std::chrono::floor<std::chrono::days>(std::chrono::system_clock::now());
  return std::to_string(static_cast<int>(std::chrono::year_month_day(today).year()));
}();

struct deed {
  std::string verb, screen, number;  // where its number stands
  char letter;                       // of its number
  std::string date;
  std::string type = "";             // of a sheet
};
const deed deeds[] = {{"buy", "VB", "VB", 'B', "DT"},
                      {"load", "RECEIVER", "PN", 'R', "DA"},
                      {"extras", "VB", "VB", 'E', "DT"},
                      {"clean", "PROCESS", "PN", 'P', "DA", "1"},
                      {"spread", "PROCESS", "PN", 'P', "DA", "1,K"},
                      {"move", "PROCESS", "PN", 'P', "DA", "8"},
                      {"sell", "NV", "NV", 'S', "DT"}};
const deed& deed_of(const std::string& document) {
  return *std::ranges::find(deeds, document.substr(0, document.find(' ')), &deed::verb);
}

std::string typed_at(const std::string& field, const std::string& text) {
  return "go " + field + "\npress End Shift+Home\nenter " + text + '\n';
}

std::string steps_of(const std::string& document, std::size_t n, bool is_stored) {
  const deed& d = deed_of(document);
  std::istringstream words(document);
  std::vector<std::string> word;
  for (std::string w; words >> w;) word.push_back(w);
  std::string day;
  if (word[word.size() - 2] == "on") {
    day = word.back();
    word.resize(word.size() - 2);
  }
  word.resize(5);
  const std::string number = d.letter + std::to_string(n);
  std::string steps = "open " + d.screen + "\ngo " + d.number + "\nenter " + number + '\n';
  if (is_stored) steps += "expect @ = Select:\n";
  const std::string lot = "ALF301." + word[2], other_lot = "ALF301." + word[4];
  if (d.screen == "VB") {
    if (!is_stored) steps += "go NM\nenter BASIN | " + number + '\n';
    steps += typed_at("QO:1", word[1]) + typed_at("IN:1", lot);
    if (d.verb == "extras")
      steps += "click Costs\n" + typed_at("LC:1", "7") + "click Invoice\n" + typed_at("AM:1", word[3]);
    else
      steps += typed_at("UP:1", word[3]);
  } else if (d.screen == "RECEIVER") {
    steps += typed_at("GC", word[3]) + typed_at("IT:1", lot) +
             typed_at("GW:1", std::to_string(std::stoi(word[1]) + 4000)) + typed_at("TW:1", "4000");
  } else if (d.screen == "PROCESS") {
    if (!is_stored) steps += "go PR\nenter " + d.type + '\n';
    steps += typed_at("IF:1", lot) + typed_at("QF:1", word[1]) + typed_at("IT:1", other_lot) +
             typed_at("QT:1", word[3]);
  } else {
    if (!is_stored) steps += "go NA\nenter RUSK\n";
    steps += typed_at("QO:1", word[1]) + typed_at("IN:1", lot);
    if (!word[3].empty()) steps += "click Costs\n" + typed_at("UC:1", word[3]) + "click Sale\n";
  }
  if (!day.empty()) steps += typed_at(d.date, "06" + day + this_year);
  return steps + "press F10\nexpect @ = Add:\npress F9\n";
}

std::string undo(const char* letter, const std::string& document, std::size_t n) {
  const deed& d = deed_of(document);
  return "open " + d.screen + "\ngo " + d.number + "\nenter " + d.letter + std::to_string(n) +
         "\nexpect @ = Select:\npress F8\nmessage or delete\nanswer " + letter +
         "\nexpect @ = Add:\npress F9\n";
}

struct was_asked {};  // whether to take more seed than a lot has: the clerk sees his mistake

struct seed_firm : seed_buyer {
  const std::string as_before = company.folder / "before.dat";
  const std::string may_hear =
      "today 0615" + this_year +
      "\npass Prebuy\npass add it now | Y\npass exceed | Y\npass Quantity on Hand\n"
      "pass below cost\npass at its former cost\npass Correct them | Y\npass has cost what it should\n"
      "pass at another cost\npass than has come\npass Take the bill up again | Y\npass has been used\n"
      "pass No receiver has brought | Y\npass with receiver | N\npass If it is the bill | Y\npass has been "
      "changed, "
      "or used | Y\n";

  explicit seed_firm(bool loads_have_costs) {
    EXPECT_TRUE(put_setting(company.open(), "RECEIVERHASCOSTS", loads_have_costs ? "Y" : ""));
    company.close();
    std::string steps = "open GROWERCONTRACT\n";
    for (const char* terms : {"HOLM\ngo QO:1\nenter 1000000 | ALF301\ngo UC:1\nenter 1.50",
                              "MERCER\ngo QO:1\nenter 1000000 | ALF301\ngo UC:1\nenter 2.70"})
      steps += std::string("enter ") + terms + "\npress F10\nexpect NM empty\n";
    steps += "press F9\nopen LOT\n";
    for (const char* lot : {"K1", "K2", "K3", "K4"})
      steps += std::string("enter ") + lot + " | ALF301\npress F10\nexpect @ = Filed. Add:\n";
    EXPECT_EQ(company.play(without_standard_cost + steps + "press F9\n"), "");
    std::filesystem::copy_file(company.file, as_before);
    company.before_sign_on.clear();
  }
  void TestBody() override {}

  std::map<std::string, amount> figures(const std::string& steps) {
    std::filesystem::copy_file(as_before, company.file, std::filesystem::copy_options::overwrite_existing);
    std::string followed = "open LOTCOST\n";
    for (int round = 0; round < 2; ++round)
      for (const char* lot : {"K1", "K2", "K3", "K4"})
        followed += std::string("go LOT\nenter ALF301.") + lot + "\npress F7\n";
    const std::string said = company.play(may_hear + steps + followed);
    if (said.find("are taken") != said.npos) throw was_asked();
    if (!said.empty()) throw std::runtime_error(said + steps);
    EXPECT_EQ(company.check(), "");
    const int db = company.open();
    std::map<std::string, amount> all;
    for (mlDMA at = mlfirst(db, dadfil(db, gl::table)); at; at = mlget(db, at, 1)) {
      const record_ptr r(rcred(db, at));
      if (const amount balance = fixed_int(r.get(), gl::fixed::balance)) all[text_in(r.get(), 1)] = balance;
    }
    for (mlDMA at = mlfirst(db, dadfil(db, lot::table)); at; at = mlget(db, at, 1)) {
      const record_ptr r(rcred(db, at));
      const std::string name = text_in(r.get(), lot::text::number);
      if (const amount stock = stock_of(r.get())) all["stock " + name] = stock;
      if (const amount worth = total(worth_of_stock(r.get()))) all["worth " + name] = worth;
    }
    company.close();
    return all;
  }
};

struct outcomes {
  std::map<std::string, amount> put_right, right_at_once;
  // Each document may leave some cents of rounding.
  std::string differences() const {
    const int most = from_environment("TEST_CENTS", 50);
    std::map<std::string, amount> apart = put_right;
    for (const auto& [name, figure] : right_at_once) apart[name] -= figure;
    std::string told;
    for (const auto& [name, figure] : apart)
      if (std::abs(figure) > most) {
        const auto in = [&](const auto& all) { return all.contains(name) ? all.at(name) : 0; };
        told +=
            name + ": " + std::to_string(in(put_right)) + " for " + std::to_string(in(right_at_once)) + '\n';
      }
    return told;
  }
};

std::string played(const mistakes& m, const std::string& also_hears = "") {
  static seed_firm firms[] = {seed_firm(false), seed_firm(true)};
  std::string typed, meant;
  for (std::size_t n = 0; n < m.documents.size(); ++n) {
    const document& d = m.documents[n];
    typed += steps_of(d.typed, n, false);
    meant += steps_of(d.meant.empty() ? d.typed : d.meant, n, false);
  }
  for (const std::size_t n : m.put_right) {
    const document& d = m.documents[n];
    typed += d.meant.empty() ? undo("V", d.typed, n) + undo("U", d.typed, n) : steps_of(d.meant, n, true);
  }
  seed_firm& firm = firms[m.loads_have_costs];
  std::string differences;
  try {
    differences = outcomes{firm.figures(also_hears + typed), firm.figures(also_hears + meant)}.differences();
  } catch (const was_asked&) {
    return "";
  }
  if (const char* folder = getenv("TEST_KEEP"); folder && !differences.empty()) {
    const std::filesystem::path kept = folder;
    std::filesystem::copy_file(firm.as_before, kept / "company.dat",
                               std::filesystem::copy_options::overwrite_existing);
    for (const auto& [name, steps] : {std::pair{"typed.script", typed}, {"meant.script", meant}})
      std::ofstream(kept / name) << "sign on ANNA secret\n" << firm.may_hear << steps;
  }
  return differences;
}

std::string told(const mistakes& m) {
  std::string documents, put_right;
  for (const document& d : m.documents)
    documents +=
        (documents.empty() ? "{\"" : ", {\"") + d.typed + (d.meant.empty() ? "" : "\", \"" + d.meant) + "\"}";
  for (const std::size_t n : m.put_right) put_right += (put_right.empty() ? "" : ", ") + std::to_string(n);
  return std::string(m.loads_have_costs ? "{true, {" : "{false, {") + documents + "}, {" + put_right +
         "}},\n";
}

struct choices {
  std::mt19937 dice;
  bool one_in(unsigned n) { return dice() % n == 0; }
  std::string one_of(const std::vector<std::string>& all) { return all[dice() % all.size()]; }
};

document document_by_chance(choices& c, bool is_mistyped) {
  const std::string verb = c.one_of({"buy", "buy", "load", "load", "extras", "clean", "clean", "spread",
                                     "move", "sell", "sell"}),
                    quantity = verb == "extras" ? "1" : c.one_of({"100", "300", "1000", "2500"}),
                    lot = c.one_of({"K1", "K1", "K2", "K3"});
  std::vector<std::string> right = {verb, quantity, lot};
  if (verb == "buy") right.push_back(c.one_of({"1.00", "2.00", "3.00"}));
  if (verb == "load") right.push_back(c.one_of({"3001", "3002"}));
  if (verb == "extras") right.push_back(c.one_of({"50.00", "180.00"}));
  if (verb == "clean" || verb == "spread" || verb == "move") {
    right.push_back(verb == "move" ? quantity : std::to_string(std::stoi(quantity) * 9 / 10));
    do right.resize(4), right.push_back(c.one_of({"K2", "K3", "K4"}));
    while (right[4] <= lot);  // nobody gets back what never was there
    if (verb == "move" && c.one_in(3)) right[4] = lot;  // to another place
  }
  if (verb == "sell" && c.one_in(3)) right.push_back(c.one_in(2) ? "0.80" : "4.00");
  const bool on_another_day = c.one_in(4);
  const std::string day = c.one_of({"11", "12", "14"});
  std::vector<std::string> wrong = right;
  if (is_mistyped) {
    const bool is_sheet = right.size() == 5;
    switch (c.dice() % 3) {
      case 0:
        if (verb != "extras") wrong[1] = c.one_of({"200", "700", "1500"});
        break;
      case 1: wrong[2] = c.one_of({"K1", "K3", "A26"}); break;
      default:
        if (verb == "buy") wrong[3] = c.one_of({"1.50", "9.00"});
        if (verb == "load") wrong[3] = right[3] == "3001" ? "3002" : "3001";
        if (verb == "extras") wrong[3] = "500.00";
        if (is_sheet) wrong[4] = c.one_of({"K2", "K4"});
    }
    if (is_sheet && wrong[2] >= wrong[4] && (right[2] != right[4] || wrong[2] != wrong[4])) wrong = right;
  }
  for (std::vector<std::string>* words : {&wrong, &right})
    if (on_another_day) words->insert(words->end(), {"on", day});
  if (is_mistyped && c.one_in(5)) {
    wrong = right;
    if (on_another_day) wrong.resize(wrong.size() - 2);
    wrong.insert(wrong.end(), {"on", c.one_of({"10", "13", "15"})});
    if (!on_another_day) right.insert(right.end(), {"on", "15"});
  }
  const auto joined = [](const std::vector<std::string>& words) {
    std::string all;
    for (const std::string& w : words) all += (all.empty() ? "" : " ") + w;
    return all;
  };
  return {joined(wrong), wrong == right ? "" : joined(right)};
}

mistakes mistakes_by_chance(choices& c) {
  mistakes m{c.one_in(2), {}, {}};
  const std::size_t filled = 1 + c.dice() % 3, count = 2 + c.dice() % 5, first = c.dice() % count,
                    second = c.dice() % count,
                    third = c.dice() % (2 * count);  // voided and un-voided
  for (std::size_t n = 0; n < filled; ++n)
    m.documents.push_back({c.one_of({"buy", "load"}) + " 5000 K" + std::to_string(n + 1)});
  for (document& d : m.documents)
    d.typed += d.typed.starts_with("buy") ? c.one_of({" 1.00", " 2.00"}) : c.one_of({" 3001", " 3002"});
  for (std::size_t n = 0; n < count; ++n)
    m.documents.push_back(document_by_chance(c, n == first || n == second));
  m.put_right.push_back(first);
  if (second != first) m.put_right.push_back(second);
  if (third < count && third != first && third != second)
    m.put_right.insert(m.put_right.begin() + c.dice() % 2, third);
  for (std::size_t& n : m.put_right) n += filled;
  return m;
}

// Without the documents that it fails without.
mistakes shortest(mistakes m) {
  for (std::size_t n = 0; n < m.documents.size();) {
    mistakes less = m;
    less.documents.erase(less.documents.begin() + static_cast<std::ptrdiff_t>(n));
    std::erase(less.put_right, n);
    for (std::size_t& other : less.put_right) other -= other > n;
    if (!less.put_right.empty() && !played(less).empty())
      m = less;
    else
      ++n;
  }
  for (std::size_t n = 0; n < m.put_right.size();) {
    mistakes less = m;
    document& d = less.documents[m.put_right[n]];
    if (!d.meant.empty()) d = {d.meant};
    less.put_right.erase(less.put_right.begin() + static_cast<std::ptrdiff_t>(n));
    if (!less.put_right.empty() && !played(less).empty())
      m = less;
    else
      ++n;
  }
  return m;
}
}

TEST(mistyped_seed, leaves_what_right_one_would) {
  for (const mistakes& m : known) EXPECT_EQ(played(m, "pass are taken | Y\n"), "") << told(m);
}

TEST(mistyped_seed, leaves_what_right_one_would_by_chance) {
  choices c{std::mt19937(static_cast<unsigned>(from_environment("TEST_SEED", 1)))};
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 0));
  do {
    const mistakes m = mistakes_by_chance(c);
    try {
      if (played(m).empty()) continue;
      const mistakes least = shortest(m);
      ADD_FAILURE() << told(least) << played(least);
    } catch (const std::runtime_error& e) {
      ADD_FAILURE() << told(m) << e.what();
    }
  } while (std::chrono::steady_clock::now() < end);
}

// Two loads of a grower that come with their cost, and his two bills. Whatever was mistyped on them and is
// put right, and whichever was voided for a while: the books are as if each had been right at once, and
// nothing stays owed.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run. What fails is told as a row of
// the table below.
#include <algorithm>
#include <chrono>
#include <random>
#include "get/common.h"
#include "grkit/lot_moves.h"
#include "rightskit/rightskit.h"
#include "seed_plant.h"
#include "tables/gl.h"

namespace {

constexpr int none = -1;

struct document {
  char kind;  // a or b: that line of the receiver; 1 or 2: that bill
  std::string lot, bushels, price;

  bool is_load() const { return kind == 'a' || kind == 'b'; }
  std::string found() const {
    return is_load() ? "open RECEIVER\ngo PN\nenter R701\nexpect @ = Select:\n"
                     : std::string("open VB\ngo VB\nenter 600") + kind + "\nexpect @ = Select:\n";
  }
  std::string filed(bool is_there) const {
    if (!is_load())
      return (is_there ? found() : std::string("open VB\nenter HOLM | H-") + kind + "\n") +
             "go QO:1\nenter " + bushels + "\ngo IN:1\nenter WHT88." + lot + "\ngo QR:1\nenter " + bushels +
             "\ngo UM:1\nenter B\ngo UP:1\nenter " + price + "\npress F10\nexpect NM empty\npress F9\n";
    const std::string line = kind == 'a' ? ":1\n" : ":2\n";
    constexpr int pounds = 60, tare = 4000;
    return (is_there || kind == 'b' ? found() : "open RECEIVER\nenter 3001\n") + "go IT" + line +
           "enter WHT88." + lot + "\ngo GW" + line + "enter " +
           std::to_string(std::stoi(bushels) * pounds + tare) + " | " + std::to_string(tare) +
           "\nclick Accounts\ngo AT" + line + "enter " + price + "\npress F10\nexpect GC empty\npress F9\n";
  }
  std::string voided_for_a_while() const {
    const std::string undo = found() + "press F8\nmessage elete\nanswer ";
    return undo + "V\nexpect @ = Add:\npress F9\n" + undo + "U\nexpect @ = Add:\npress F9\n";
  }
};

struct mistake {
  int of;  // the documents
  document typed;
};
struct story {
  std::vector<document> documents;
  std::vector<mistake> mistakes;  // put right in this order
  int voided = none;              // at last
};

// Loads cost so much a pound, and bills say so much a bushel.
const story known[] = {
    // Load and bill had both named the lot of the others.
    {{{'a', "W3", "50", "0.16"},
      {'1', "W3", "50", "9.60"},
      {'b', "W5", "100", "0.17"},
      {'2', "W5", "100", "9.20"}},
     {{2, {'b', "W3", "100", "0.17"}}, {3, {'2', "W3", "100", "9.20"}}}},
    // The first bill had paid for the load of the second.
    {{{'a', "W3", "100", "0.16"},
      {'b', "W5", "100", "0.17"},
      {'1', "W3", "100", "9.60"},
      {'2', "W5", "100", "9.20"}},
     {{2, {'1', "W5", "100", "9.60"}}, {0, {'a', "W3", "100", "0.15"}}}},
    {{{'a', "W3", "100", "0.15"},
      {'b', "W3", "50", "0.16"},
      {'1', "W3", "100", "10.00"},
      {'2', "W3", "50", "9.60"}},
     {{2, {'1', "W3", "110", "10.00"}}, {3, {'2', "W5", "50", "9.60"}}},
     2},
};

struct grower_firm : seed_plant {
  const std::string as_before = company.folder / "before.dat";

  void SetUp() override {
    const int db = company.open();
    ASSERT_TRUE(put_setting(db, "RECEIVERHASCOSTS", "Y") &&
                put_setting(db, "RESERVEFORGROWERPAYABLES", "2150"));
    company.close();
    ASSERT_EQ(
        company.play("open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 1000 | WHT88\ngo UC:1\nenter 8.80\n"
                     "press F10\nexpect NM empty\npress F9\nopen LOT\nenter W3 | WHT88\npress F10\n"
                     "expect @ = Filed. Add:\nenter W5 | WHT88\npress F10\nexpect @ = Filed. Add:\n"),
        "");
    std::filesystem::copy_file(company.file, as_before);
  }

  std::map<std::string, amount> balances(const std::string& steps) {
    std::filesystem::copy_file(as_before, company.file, std::filesystem::copy_options::overwrite_existing);
    EXPECT_EQ(company.play("pass Is this the bill | Y\npass Take the bill up again | Y\npass Its bill has to "
                           "follow\npass at its former cost\npass at another cost\npass than has come\n" +
                           steps),
              "");
    EXPECT_EQ(company.check(), "");
    const int db = company.open();
    std::map<std::string, amount> all;
    for (mlDMA at = mlfirst(db, dadfil(db, gl::table)); at; at = mlget(db, at, 1)) {
      const record_ptr r(rcred(db, at));
      all[text_in(r.get(), gl::text::number)] = fixed_int(r.get(), gl::fixed::balance);
    }
    company.close();
    return all;
  }

  void play(const story& s) {
    std::string typed, right, told;
    for (int n = 0; n < std::ssize(s.documents); ++n) {
      const auto slip = std::ranges::find(s.mistakes, n, &mistake::of);
      const document& meant = s.documents[n];
      const document& first = slip == s.mistakes.end() ? meant : slip->typed;
      typed += first.filed(false);
      right += meant.filed(false);
      for (const document* d : {&meant, &first})
        told += std::string(d == &meant ? "\n" : " typed ") + d->kind + ' ' + d->lot + ' ' + d->bushels +
                ' ' + d->price;
    }
    for (const mistake& m : s.mistakes) {
      typed += s.documents[m.of].filed(true);
      told += "\nput right: " + std::to_string(m.of);
    }
    if (s.voided != none) typed += s.documents[s.voided].voided_for_a_while();
    told += "\nvoided: " + std::to_string(s.voided);
    const auto put_right = balances(typed), right_at_once = balances(right);
    constexpr amount rounding = 5;
    for (const auto& [account, balance] : right_at_once)
      EXPECT_NEAR(put_right.at(account), balance, rounding) << account << told;
    EXPECT_NEAR(put_right.at("2150"), 0, rounding) << told;
  }
};

struct choices {
  std::mt19937 dice{static_cast<unsigned>(from_environment("TEST_SEED", 1))};
  int upto(std::ptrdiff_t most) { return static_cast<int>(dice() % static_cast<unsigned>(most)); }
  std::string one_of(const std::vector<std::string>& all) { return all[upto(std::ssize(all))]; }
};

story story_by_chance(choices& c) {
  const document a{'a', "W3", c.one_of({"50", "100"}), c.one_of({"0.15", "0.16"})},
      b{'b', c.one_of({"W3", "W5"}), c.one_of({"50", "100"}), c.one_of({"0.15", "0.16", "0.17"})},
      first{'1', a.lot, a.bushels, c.one_of({"9.20", "9.60", "10.00"})},
      second{'2', b.lot, b.bushels, c.one_of({"9.20", "9.60"})};
  story s;
  s.documents = c.upto(2) ? std::vector{a, b, first, second} : std::vector{a, first, b, second};
  for (int n = 0; n < 2; ++n) {
    const int of = c.upto(std::ssize(s.documents));
    if (std::ranges::count(s.mistakes, of, &mistake::of)) continue;
    document typed = s.documents[of];
    const int what = c.upto(3);
    if (what == 0) typed.lot = typed.lot == "W3" ? "W5" : "W3";
    if (what == 1) typed.bushels = c.one_of({"60", "110"});
    if (what == 2) typed.price = typed.is_load() ? "0.18" : "8.00";
    s.mistakes.push_back({of, typed});
  }
  if (!c.upto(3)) s.voided = c.upto(std::ssize(s.documents));
  return s;
}

TEST_F(grower_firm, owes_nothing_for_loads_once_they_and_their_bills_are_right) {
  for (const story& s : known) play(s);
  choices c;
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 0));
  do play(story_by_chance(c));
  while (std::chrono::steady_clock::now() < end && !HasFailure());
}
}

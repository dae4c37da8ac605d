// Blends that stand on each other are mistyped and put right, or voided and taken up again, in any order.
// Their lots tell the same of their seed, and cost the same, as if nobody had.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run. What fails is told as a row of
// the table below.
#include <random>
#include <regex>
#include "blender.h"

namespace {

struct blend_typed {
  std::string typed, meant = "";  // "ALF301.A26 | 300 | CLV12.C3 | 100 > M1"; "": it is right
};
struct mistakes {
  std::vector<blend_typed> blends;
  // In this order: 0 puts the first one right, or voids it; the next time it is taken up again.
  std::vector<std::size_t> deeds;
};

// The clerk has taken some blends up again though he was asked whether a lot had so much.
const mistakes known[] = {
    // Who has taken seed finds the weeds of a blend that is taken up again after his.
    {{{"BRM40.B7 | 300 > M1"}, {"PLOT1.M1 | 300 > M2"}}, {1, 0, 1, 0}},
    // Also where none of that is left.
    {{{"ALF301.A26 | 100 > M1"}, {"PLOT1.M1 | 100 | CLV12.C3 | 400 > M2"}, {"CLV12.C3 | 400 > M1"}},
     {2, 0, 2, 0}},
    // A voided blend has the tests of what lies under it when it comes back.
    {{{"BRM40.B7 | 500 > M1"}, {"CLV12.C3 | 600 > M1"}, {"PLOT1.M1 | 600 | ALF301.A25 | 400 > M3"}},
     {0, 2, 0, 2}},
    {{{"ALF301.A25 | 400 > M1"}, {"PLOT1.M1 | 400 > M2"}, {"BRM40.B7 | 600 > M1"}}, {0, 1, 0, 1}},
    // Nor does it get those of blends that were typed after it.
    {{{"BRM40.B7 | 500 > M1"},
      {"PLOT1.M1 | 200 > M2"},
      {"BRM40.B7 | 600 > M1"},
      {"CLV12.C3 | 500 | ALF301.A25 | 300 > M1"},
      {"BRM40.B7 | 100 > M1"}},
     {3, 4, 3, 4}},
    // What went into a lot by mistake, or was missing there, others have found.
    {{{"BRM40.B7 | 400 | ALF301.A26 | 100 > M1"},
      {"ALF301.A26 | 300 > M2", "ALF301.A26 | 300 > M1"},
      {"PLOT1.M1 | 100 > M2"}},
     {1}},
};

const std::string may_hear =
    "pass add it now | Y\npass Quantity on Hand\npass prohibited\npass used at its former cost\n"
    "pass than has come\npass Split this line | N\npass at another cost\npass Correct them | Y\n"
    "pass has cost what it should\npass exceeds 3% | Y\npass type a quantity on\n";

std::string find(std::size_t n) { return "go PN\nenter M" + std::to_string(n) + "\nexpect @ = Select:\n"; }

std::string typed(const std::string& blend, std::size_t n, bool is_stored) {
  static const std::regex parts("(.*) > (.*)");
  std::smatch part;
  if (!std::regex_match(blend, part, parts)) throw std::runtime_error(blend);
  std::string steps = is_stored ? find(n) : "go PN\nenter M" + std::to_string(n) + '\n';
  std::string components = part[1];
  steps += "go IF:1\nenter " + components + "\ngo IT:1\nenter PLOT1." + part[2].str() + '\n';
  if (is_stored) {
    int pounds = 0;
    static const std::regex quantity(R"(\| (\d+))");
    for (std::sregex_iterator q(components.begin(), components.end(), quantity), end; q != end; ++q)
      pounds += std::stoi((*q)[1]);
    steps += "go QT:1\nenter " + std::to_string(pounds) + '\n';
  }
  return steps + "press F10\nexpect IF:1 empty\n";
}

struct outcome {
  std::string tests;
  std::map<std::string, amount> worth;
};

struct blending_firm : blender {
  const std::string as_before = company.folder / "before.dat";

  blending_firm() {
    std::string steps = "open LOT\n";
    for (const char* lot : {"M1", "M2", "M3"})
      steps +=
          std::string("enter ") + lot + " | PLOT1\ngo UNIT\nenter L\npress F10\nexpect @ = Filed. Add:\n";
    EXPECT_EQ(company.play(steps), "");
    std::filesystem::copy_file(company.file, as_before);
  }
  void TestBody() override {}
  std::string after(const std::string& steps) {
    std::filesystem::copy_file(as_before, company.file, std::filesystem::copy_options::overwrite_existing);
    std::string followed = "press F9\nopen LOTCOST\n";
    for (const char* lot : {"M1", "M2", "M3"})
      followed += std::string("go LOT\nenter PLOT1.") + lot + "\npress F7\n";
    const std::string said = company.play(may_hear + "open BLEND\n" + steps + followed);
    if (!said.empty()) throw std::runtime_error(said + steps);
    EXPECT_EQ(company.check(), "");
    std::string all;
    const int db = company.open();
    for (const char* number : {"M1", "M2", "M3"}) {
      const record_ptr lot(rcred(db, index_cursor(db, lot::table, lot::index::number).is(number).first()));
      if (!lot) continue;
      all += std::string(number) + ": ";
      using text = lot::text;
      for (const int column : {text::purity, text::germination, text::hard_seed, text::weed_seed, text::weed,
                               text::weed_amount, text::component_germination})
        all += std::string(occ_text(lot.get(), column, 0)) + "; ";
      all += std::to_string(std::lround(double(total(worth_of_stock(lot.get()))) / 20)) + '\n';
    }
    company.close();
    std::ranges::replace(all, '\xFF', '|');
    return all;
  }
};

// But for the last digit of each figure.
bool are_alike(const std::string& a, const std::string& b) {
  static const std::regex figure("\\d+");
  if (std::regex_replace(a, figure, "") != std::regex_replace(b, figure, "")) return false;
  const std::sregex_iterator end;
  for (std::sregex_iterator x(a.begin(), a.end(), figure), y(b.begin(), b.end(), figure);
       x != end && y != end; ++x, ++y)
    if (std::abs(std::stol(x->str()) - std::stol(y->str())) > 1) return false;
  return true;
}

std::string differences(const mistakes& m, const std::string& also_hears = "") {
  static blending_firm firm;
  std::string wrong, right;
  for (std::size_t n = 0; n < m.blends.size(); ++n) {
    const blend_typed& b = m.blends[n];
    wrong += typed(b.typed, n, false);
    right += typed(b.meant.empty() ? b.typed : b.meant, n, false);
  }
  std::vector<bool> is_void(m.blends.size());
  for (const std::size_t n : m.deeds) {
    if (!m.blends[n].meant.empty()) {
      wrong += typed(m.blends[n].meant, n, true);
    } else {
      wrong += find(n) + undone(is_void[n] ? "U" : "V");
      is_void[n] = !is_void[n];
    }
  }
  const std::string became = firm.after(also_hears + wrong), due = firm.after(right);
  return are_alike(became, due) ? "" : became + "for\n" + due;
}

std::string told(const mistakes& m) {
  std::string blends, deeds;
  for (const blend_typed& b : m.blends)
    blends +=
        (blends.empty() ? "{\"" : ", {\"") + b.typed + (b.meant.empty() ? "" : "\", \"" + b.meant) + "\"}";
  for (const std::size_t n : m.deeds) deeds += (deeds.empty() ? "" : ", ") + std::to_string(n);
  return "{{" + blends + "}, {" + deeds + "}},\n";
}

struct choices {
  std::mt19937 dice;
  bool one_in(unsigned n) { return dice() % n == 0; }
  std::string one_of(const std::vector<std::string>& all) { return all[dice() % all.size()]; }
};

// With another quantity, component or finished lot.
std::string mistyped(choices& c, const std::string& right) {
  static const std::regex component(R"(^\w+\.\w+)"), quantity(R"( \d+( \| | > ))"), finished("M.$");
  switch (c.dice() % 3) {
    case 0:
      return std::regex_replace(right, component, c.one_of({"ALF301.A26", "CLV12.C3", "BRM40.B7"}),
                                std::regex_constants::format_first_only);
    case 1:
      return std::regex_replace(right, quantity, c.one_of({" 200$1", " 350$1"}),
                                std::regex_constants::format_first_only);
    default: return std::regex_replace(right, finished, c.one_of({"M1", "M2", "M3"}));
  }
}

mistakes mistakes_by_chance(choices& c) {
  mistakes m;
  const std::size_t count = 2 + c.dice() % 4;
  int there[4] = {};  // pounds of the blended lots
  for (std::size_t n = 0; n < count; ++n) {
    const int into = 1 + static_cast<int>(n ? c.dice() % 3 : 0);
    std::string all;
    for (int parts = 1 + c.one_in(2); parts; --parts) {
      const int lot = 1 + static_cast<int>(c.dice() % 3), all_there = there[lot];
      int pounds = 100 + static_cast<int>(c.dice() % 6) * 100;
      std::string from = c.one_of({"ALF301.A26", "ALF301.A25", "CLV12.C3", "BRM40.B7"});
      if (lot < into && all_there) {
        from = "PLOT1.M" + std::to_string(lot);
        pounds = std::min(pounds, all_there);
        there[lot] -= pounds;
      }
      there[into] += pounds;
      all += (all.empty() ? "" : " | ") + from + " | " + std::to_string(pounds);
    }
    all += " > M" + std::to_string(into);
    m.blends.push_back({all});
    if (!c.one_in(3)) continue;
    const std::string wrong = mistyped(c, all);
    if (wrong != all) m.blends.back() = {wrong, all};
  }
  std::vector<std::size_t> undone;
  for (std::size_t n = 0; n < count; ++n)
    if (c.one_in(2)) undone.push_back(n);
  if (undone.empty()) undone.push_back(0);
  std::ranges::shuffle(undone, c.dice);
  m.deeds = undone;
  std::ranges::shuffle(undone, c.dice);
  for (const std::size_t n : undone)
    if (m.blends[n].meant.empty()) m.deeds.push_back(n);
  for (std::size_t n = 0; n < count; ++n)
    if (!m.blends[n].meant.empty() && !std::ranges::count(m.deeds, n)) m.deeds.push_back(n);
  return m;
}

bool fails(const mistakes& m) {
  try {
    return !m.deeds.empty() && !differences(m).empty();
  } catch (const std::runtime_error&) {
    return false;  // its blends don't fit together
  }
}

// Without the blends and deeds that it fails without.
mistakes shortest(mistakes m) {
  for (std::size_t n = 0; n < m.blends.size();) {
    mistakes less = m;
    less.blends.erase(less.blends.begin() + static_cast<std::ptrdiff_t>(n));
    std::erase(less.deeds, n);
    for (std::size_t& other : less.deeds) other -= other > n;
    const std::string lot = m.blends[n].typed.substr(m.blends[n].typed.size() - 2);
    const bool is_needed = std::ranges::any_of(
        less.blends, [&](const blend_typed& b) { return b.typed.find("PLOT1." + lot) != b.typed.npos; });
    if (!is_needed && fails(less))
      m = less;
    else
      ++n;
  }
  for (std::size_t n = 0; n < m.blends.size(); ++n) {
    mistakes less = m;
    std::erase(less.deeds, n);
    if (!less.blends[n].meant.empty()) less.blends[n] = {less.blends[n].meant};
    if (less.deeds != m.deeds && fails(less)) m = less;
  }
  return m;
}
}

TEST(blends, tell_what_they_did_before) {
  for (const mistakes& m : known) EXPECT_EQ(differences(m, "pass are taken | Y\n"), "") << told(m);
}

TEST(blends, tell_what_they_did_before_by_chance) {
  choices c{std::mt19937(static_cast<unsigned>(from_environment("TEST_SEED", 1)))};
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 0));
  do {
    const mistakes m = mistakes_by_chance(c);
    try {
      if (differences(m).empty()) continue;
      const mistakes least = shortest(m);
      ADD_FAILURE() << told(least) << differences(least);
    } catch (const std::runtime_error& e) {
      const bool was_asked = std::string(e.what()).find("are taken") != std::string::npos;
      if (!was_asked) ADD_FAILURE() << told(m) << e.what();  // else the clerk has seen his mistake
    }
  } while (std::chrono::steady_clock::now() < end);
}

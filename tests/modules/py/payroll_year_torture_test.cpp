// A bookkeeper pays the staff through a year, makes mistakes and puts them right, gives raises, sends people
// to work in another state, and voids and deletes checks, some of them in January. Then the employees' totals
// are those that follow from what they have earned: the taxes of each check alone, and yearly limits from the
// year as a whole.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run. A year that fails is made as
// short as possible, and told as a script.
#include <chrono>
#include <map>

#include "payday.h"
#include "tests/fixtures/clerks/clerk.h"

namespace {

// Just one of salary and rate is set, in cents, and a rate other than 0 marks who is paid by the
// hour. The script and the expected pay both branch on that.
struct worker {
  const char *code, *state_filing;
  amount salary, rate;  // every two weeks, or an hour
  int plan_percent = 0;
  amount cafeteria = 0;
  int free_line = 3;  // behind his usual ones
};
constexpr worker staff[] = {{"DANA", "M", 245000, 0, 5, 0},
                            {"ELI", "S", 210000, 0, 0, 0, 2},
                            {"JUNE", "H", 230000, 0, 0, 8500},
                            {"OMAR", "S", 0, 1925},
                            {"PETRA", "S", 0, 1775}};
constexpr int paydays = 26, quiet_ones = 2;  // the last ones settle what is left

// What states take beside income tax: percent, of so much of the year's wages.
struct levy {
  // The defaults stand for a tax that the state does not levy, or for one with practically no
  // limit.
  double percent = 0;
  amount limit = 9'999'999'99;
};
// These repeat the rates and limits of the two tables below, so that the expected sums do not rest
// on the program's own reading of them. A rate changed in one place must be changed in the other.
constexpr struct {
  const char* name;
  fixed_place total;
  levy in_iowa, in_nebraska;
} state_taxes[] = {{"state unemployment", emp::fixed::su_employer, {1, 20'400'00}, {3, 9'000'00}},
                   {"disability", emp::fixed::sd_tax, {}, {.5, 12'000'00}},
                   {"local tax", emp::fixed::local_tax, {1.5}, {1, 15'000'00}}};
// On the last payday, one of January may be typed by mistake.
constexpr char iowa[] = R"(valid 2026-01-01 2027-12-31
kind NV
yearly
reduce S 13000
reduce H 19500
reduce M 26000
rate 3.8
kind SU
rate 0 1
limit 20400
kind LI
rate 1.5
)",
               nebraska[] = R"(valid 2026-01-01 2027-12-31
kind NV
yearly
rate 5
kind SU
rate 0 3
limit 9000
kind SD
rate 0.5
limit 12000
kind LI
rate 1
limit 15000
)";
constexpr const char* works_in[] = {"IA", "NE", ""};  // the last one is the firm's own: Iowa, too
// Tests compare with this index and not with 0, because 0 and 2 both mean Iowa.
constexpr std::size_t in_nebraska = 1;

// The four from correct to remove must stay together and in this place: any_change picks one by
// adding 0 to 3 to correct.
enum class deed { pay, raise, move, correct, correct_state, take_back, remove, paydays_are_over };
// Those that begin with filed_ are put right only after the check is filed and opened again, the
// others while it is still being typed. The last one is no slip but their count, for the dice.
enum class slip {
  none,
  hours,
  name,
  date,
  tax,
  filed_name,
  filed_date,
  filed_hours,
  state,
  filed_state,
  slips
};
// What hours holds depends on the deed: hours for pay and correct, the source of the new pay for
// raise, an index into works_in for move, and odd or even for correct_state.
struct step {
  deed what;
  int payday = 0;
  std::size_t who = 0;
  int check = 0;  // the payday of one that is put right
  int hours = 0;  // 0: the usual ones; a salary of 30 dollars for each
  amount bonus = 0;
  slip by_mistake = slip::none;
};

// The rate and the state are those of its own payday, so a later raise or move leaves the check as
// it was.
struct check {
  amount pay, rate, bonus;
  std::size_t state;
  bool stands = true;
};
// The expected side of the books, kept up by played while it writes the script. The map keeps the
// checks in the order of their paydays, which the yearly limits in differences need.
struct earned {
  amount salary, rate;
  std::size_t state = 0;
  std::map<int, check> checks = {};
};

// Needs at least two digits: 245000 becomes 2450.00.
std::string dollars(amount cents) {
  const std::string all = std::to_string(cents);
  return all.substr(0, all.size() - 2) + "." + all.substr(all.size() - 2);
}
// Payday 0 is January 9, 2026, and payday 25 is December 25. Payday 26, when the late changes are
// made, is already January 8, 2027.
std::uint16_t day_of(int payday) {
  return static_cast<std::uint16_t>(date_text_to_day("01092026") + 14 * payday);
}
std::string date_of(int payday) {
  char text[12] = "";
  return date_day_to_mmddyyyy(day_of(payday), text);
}
// Payday 3 of the third employee gives 5032. The numbers stay distinct for up to ten employees,
// and later steps find a check by nothing else.
std::string number_of(int payday, std::size_t who) {
  return std::to_string(5000 + 10 * payday + static_cast<int>(who));
}

struct payroll_year : payday {
  const std::string as_before = company.folder / "before.dat";
  // Without TEST_SEED the run is the same each time. The dice are not reset between years, so a
  // longer run goes on to new ones.
  std::mt19937 dice{static_cast<unsigned>(from_environment("TEST_SEED", 1))};

  int roll(int sides) { return static_cast<int>(dice() % static_cast<unsigned>(sides)); }

  // The check is one of the nine latest before the given payday, or the first one where that would
  // go below 0. After the last payday these are 17 to 25.
  step any_change(int payday, std::size_t who) {
    return {static_cast<deed>(static_cast<int>(deed::correct) + roll(4)), payday, who,
            std::max(0, std::min(payday, paydays) - 1 - roll(9)), 40 + roll(60)};
  }
  std::vector<step> any_year() {
    std::vector<step> all;
    for (int payday = 0; payday < paydays; ++payday)
      for (std::size_t who = 0; who < std::size(staff); ++who) {
        // No raises, moves or corrections fall on the last two paydays, so that their checks can
        // still settle taxes that earlier changes left open.
        const bool is_quiet = payday >= paydays - quiet_ones;
        // A raise and a move come before the pay of the same day, and so count for that check
        // already. The 80 to 379 become 19.00 to 33.95 an hour, or a salary of 2,400.00 to
        // 11,370.00.
        if (!is_quiet && !roll(20)) all.push_back({deed::raise, payday, who, 0, 80 + roll(300)});
        if (!is_quiet && !roll(20)) all.push_back({deed::move, payday, who, 0, roll(std::size(works_in))});
        // The reference holds only until the next push_back, so the check has to be complete
        // before a change is added behind it.
        step& pay = all.emplace_back(deed::pay, payday, who);
        if (staff[who].rate && !roll(3)) pay.hours = 60 + roll(40);
        // From 100.00 to 8,000.00, which brings some employees to their yearly limits sooner.
        if (!roll(5)) pay.bonus = 10000 * (1 + roll(80));
        if (!roll(2)) pay.by_mistake = static_cast<slip>(roll(static_cast<int>(slip::slips)));
        if (!is_quiet && !roll(4)) all.push_back(any_change(payday, who));
      }
    all.push_back({deed::paydays_are_over, paydays});
    for (int n = 0; n < 10; ++n)
      all.push_back(any_change(paydays, static_cast<std::size_t>(roll(std::size(staff)))));
    return all;
  }

  // What she does -------------------------------------------------------------------------------------------

  static std::string chosen(const std::string& code) {
    return "go NM\npress Home Shift+End\nenter " + code + "\n";
  }
  static std::string found(const std::string& number) {
    return "open PY\ngo NO\nenter " + number + "\nexpect @ = Select:\n";
  }
  static constexpr const char* filed = "press F10\nexpect @ = Add:\n";
  // Where taxes are left open for good, other checks come up, one after the other. On a blank one F10 does
  // nothing.
  static std::string settled() {
    std::string all;
    for (int n = 0; n < 9; ++n) all += "press F10\n";
    return all + "expect NM empty\n";
  }

  static std::string in_state(std::size_t state) {
    return "click Details\ngo ST\npress Home Shift+End Delete\nenter " + std::string(works_in[state]) + "\n";
  }
  // Writes the script for one check: it is typed with its slip, given its number and filed. A slip
  // that was filed, and then a bonus, are each put right by opening the check again under that
  // number.
  std::string paid(const step& s, amount salary, std::size_t state) const {
    const worker& w = staff[s.who];
    const std::string number = number_of(s.payday, s.who), other = staff[(s.who + 1) % std::size(staff)].code,
                      hours = retyped("UN:1", std::to_string(s.hours ? s.hours : 80)),
                      shown = "close\n" + found(number);
    const auto by = [&](slip mistake) { return s.by_mistake == mistake; };
    std::string all =
        std::string("open PY\nenter ") + (by(slip::name) || by(slip::filed_name) ? other : w.code) + "\n";
    if (by(slip::name)) all += chosen(w.code);
    if (by(slip::hours)) all += retyped("UN:1", "99");
    // The wrong amount is filed here, 9 hours or a salary of 900.00. The right one follows only
    // after filing, so this branch must keep the usual hours from being typed now.
    if (by(slip::filed_hours))
      all += w.rate ? retyped("UN:1", "9") : retyped("RT:1", "900.00");
    else if (s.hours || by(slip::hours))
      all += hours;
    if (by(slip::state) || by(slip::filed_state)) all += in_state(state == in_nebraska ? 0 : in_nebraska);
    if (by(slip::state)) all += in_state(state);
    if (by(slip::date)) all += retyped("DT", date_of(s.payday + 1)) + retyped("DT", date_of(s.payday));
    // Two paydays too early, but not before the first one. On payday 0 the date is therefore right
    // after all.
    if (by(slip::filed_date)) all += retyped("DT", date_of(std::max(s.payday - 2, 0)));
    if (by(slip::tax))
      all += "click Taxes\n" + retyped("FI:1", "333.00") +
             "go FI:1\npress Home Shift+End Delete Enter\nclick Pay\n";
    all += retyped("NO", number) + filed;
    if (by(slip::filed_name)) all += shown + chosen(w.code) + settled();
    if (by(slip::filed_state)) all += shown + in_state(state) + settled();
    if (by(slip::filed_date)) all += shown + retyped("DT", date_of(s.payday)) + settled();
    if (by(slip::filed_hours)) all += shown + (w.rate ? hours : retyped("RT:1", dollars(salary))) + settled();
    const std::string line = std::to_string(w.free_line);
    if (s.bonus)  // it was forgotten
      all += shown + "go RT:" + line + "\nenter " + dollars(s.bonus) + " | 7\n" + settled();
    return all + "close\n";
  }

  // One step, unless it makes no sense any more.
  std::string played(const step& s, earned& his) const {
    const worker& w = staff[s.who];
    if (s.what == deed::paydays_are_over)
      return "open PAYMAINT\nenter 2027\npress F10\nmessage totals are those of 2027\nanswer\n";
    if (s.what == deed::move) {
      his.state = static_cast<std::size_t>(s.hours);
      return std::string("open EMP\nenter ") + w.code +
             "\nclick Pay\ngo TAXSTATE\npress Home Shift+End Delete\n" + "enter " + works_in[his.state] +
             "\npress F10\nexpect CODE empty\nclose\n";
    }
    if (s.what == deed::raise) {
      amount& pay = w.rate ? his.rate : his.salary;
      pay = w.rate ? 1500 + 5 * s.hours : 3000 * s.hours;
      return std::string("open EMP\nenter ") + w.code + "\nclick Pay\n" +
             retyped(w.rate ? "RATE" : "SALARY", dollars(pay)) + "press F10\nexpect CODE empty\nclose\n";
    }
    if (s.what == deed::pay) {
      // The pay is fixed at today's salary or rate: Omar's usual 80 hours at 19.25 are 1,540.00.
      // The rate is kept for later corrections.
      his.checks[s.payday] = {w.rate ? his.rate * (s.hours ? s.hours : 80) : his.salary, his.rate, s.bonus,
                              his.state};
      return paid(s, his.salary, his.state);
    }
    const auto at = his.checks.find(s.check);
    // The check may have been deleted before, or its pay step was left out while a failing year
    // was being shortened.
    if (at == his.checks.end()) return "";
    check& c = at->second;
    const std::string shown = found(number_of(s.check, s.who));
    if (s.what == deed::correct) {
      // Hours are paid at the rate of the check and not at today's. For a salary, 40 stands for
      // 1,200.00. The bonus is on a line of its own and stays.
      const amount pay = w.rate ? c.rate * s.hours : 3000 * s.hours;
      if (!c.stands || pay == c.pay) return "";
      c.pay = pay;
      return shown + (w.rate ? retyped("UN:1", std::to_string(s.hours)) : retyped("RT:1", dollars(pay))) +
             settled() + "close\n";
    }
    if (s.what == deed::correct_state) {
      const std::size_t to = static_cast<std::size_t>(s.hours) % 2;
      // Going from the firm's own state to Iowa is no change, since both are taxed alike.
      if (!c.stands || (to == in_nebraska) == (c.state == in_nebraska)) return "";
      c.state = to;
      return shown + in_state(to) + settled() + "close\n";
    }
    if (s.what == deed::remove) {
      his.checks.erase(at);
      return shown + "press F8\nmessage or delete\nanswer D\n" + settled() + "close\n";
    }
    // The same deed voids a check that stands and brings back one that is void, so two of them
    // cancel out.
    c.stands = !c.stands;
    return shown + "press F8\nmessage or delete\nanswer " + (c.stands ? "U\n" : "V\n") + settled() +
           "close\n";
  }

  // What it comes to ----------------------------------------------------------------------------------------

  static amount tax_of(const tax_tables& tables, std::uint16_t kind, amount wages,
                       const record_buffer* employee) {
    // Each check is taxed by itself, with no totals of the year handed over. The first payday
    // serves as the date for all of them, as the state tables above hold for the whole year.
    tax_request tax{
        .kind = kind, .taxable = wages, .period = 'B', .check_day = day_of(0), .employee = employee};
    EXPECT_EQ(compute_tax(tables, tax), "");
    return tax.amount;
  }

  std::string differences(const worker& w, const earned& his) {
    const int db = company.open();
    const tax_tables of_iowa = load_tax_tables(db, "IA"), of_nebraska = load_tax_tables(db, "NE");
    const mlDMA address = index_cursor(db, emp::table, emp::index::code).is(w.code).first();
    // The totals are asked for as of the last day of 2026, since the script has usually gone on to
    // 2027 by now.
    const record_ptr totals = employee_for_check(db, address, date_text_to_day("12312026"));
    amount gross = 0, covered = 0, federal = 0, state = 0;
    double levied[std::size(state_taxes)] = {};
    for (const auto& [payday, c] : his.checks) {
      if (!c.stands) continue;
      // Dana's 5 percent lower only the wages for income tax: of 2,450.00 she is taxed on
      // 2,327.50. June's 85.00 are also left out of the wages for Social Security, Medicare and
      // federal unemployment, but not out of the gross.
      const amount pay = c.pay + c.bonus, taxed = pay - pay * w.plan_percent / 100 - w.cafeteria;
      const bool is_away = c.state == in_nebraska;
      const tax_tables& tables = is_away ? of_nebraska : of_iowa;
      for (std::size_t n = 0; n < std::size(state_taxes); ++n) {
        const levy& tax = is_away ? state_taxes[n].in_nebraska : state_taxes[n].in_iowa;
        // Takes only the part of this check that lies below the limit. With 19,600.00 earned and
        // 2,450.00 to come, Iowa's limit of 20,400.00 leaves 800.00, and 1 percent of that is
        // 8.00. Wages from the other state use up the limit too.
        levied[n] += static_cast<double>(std::min(gross + pay, tax.limit) - std::min(gross, tax.limit)) *
                     tax.percent / 100;
      }
      // Must come after the loop above, which needs the gross before this check.
      gross += pay;
      covered += pay - w.cafeteria;
      federal += tax_of(tables, tax_kind::federal, taxed, totals.get());
      state += tax_of(tables, tax_kind::state, taxed, totals.get());
    }
    struct sum {
      const char* name;
      fixed_place place;
      amount wanted, tolerance;  // each check is rounded by itself
    };
    // The federal limits are applied once to the whole year: 6.2 percent up to 184,500.00, 1.45
    // percent with another 0.9 above 200,000.00, and 0.6 percent up to 7,000.00, which is 42.00 at
    // most. Half a cent on each of 26 checks makes 13 cents, within the 20 allowed.
    std::vector<sum> all = {
        {"gross pay", emp::fixed::gross, gross, 0},
        {"federal tax", emp::fixed::federal_tax, federal, 0},
        {"state tax", emp::fixed::state_tax, state, 0},
        {"Social Security", emp::fixed::fc_tax, std::min<amount>(covered, 18450000) * 62 / 1000, 20},
        {"Medicare", emp::fixed::me_tax,
         covered * 145 / 10000 + std::max<amount>(covered - 20000000, 0) * 9 / 1000, 20},
        {"federal unemployment", emp::fixed::fc3, std::min<amount>(covered, 700000) * 6 / 1000, 5}};
    for (std::size_t n = 0; n < std::size(state_taxes); ++n)
      all.push_back({state_taxes[n].name, state_taxes[n].total, std::llround(levied[n]), 20});
    std::string wrong;
    // The words before " is " name the employee and the total. The test cuts the message there to
    // recognize the same fault again, so the wording matters.
    for (const auto& each : all)
      if (const amount is = fixed_int(totals.get(), each.place); std::abs(is - each.wanted) > each.tolerance)
        wrong += std::string(w.code) + "'s " + each.name + " is " + std::to_string(is) + ", not " +
                 std::to_string(each.wanted) + "\n";
    return wrong;
  }

  // "", or what is wrong. `told`: the steps.
  std::string fault_of(const std::vector<step>& year, std::string& told) {
    std::vector<earned> all;
    for (const worker& w : staff) all.push_back({w.salary, w.rate});
    told =
        "pass the year's limits\npass Recompute paycheck | Y\npass already paid\npass settles taxes\n"
        "pass computed anew\npass still open\npass comes up\npass Name error\n";
    int payday = -1;
    for (const step& s : year) {
      // The date is set only when it changes, which relies on the steps being in order of payday.
      // Leaving some out keeps that order.
      if (s.payday != payday) told += "today " + date_of(payday = s.payday) + "\n";
      told += played(s, all[s.who]);
    }
    // The database is closed before its file is replaced, and each run starts from the same copy.
    // Otherwise the checks of the run before would still be there.
    company.close();
    std::filesystem::copy_file(as_before, company.file, std::filesystem::copy_options::overwrite_existing);
    std::string wrong = company.play(told);
    if (wrong.empty()) wrong = company.check();
    for (std::size_t who = 0; wrong.empty() && who < std::size(staff); ++who)
      wrong = differences(staff[who], all[who]);
    return wrong;
  }
};

TEST_F(payroll_year, comes_to_what_was_earned) {
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 0));
  const std::filesystem::path rates = company.folder / "company.taxes";
  std::ofstream(rates / "IA.tax") << iowa;
  std::ofstream(rates / "NE.tax") << nebraska;
  // Has to be made before the first year is played, as fault_of puts this copy back each time.
  std::filesystem::copy_file(company.file, as_before);
  do {
    std::vector<step> year = any_year();
    std::string told, wrong = fault_of(year, told);
    // In a do loop this goes on to the test of the time, so at least one year is played even when
    // TEST_SECONDS is 0.
    if (wrong.empty()) continue;
    const std::string fault = wrong.substr(0, wrong.find(" is "));
    // Tries to leave out half of the steps at a time, then a quarter, down to single ones. When a
    // piece can go, the position stays, because the next steps have moved up to it.
    for (std::size_t size = year.size() / 2; size; size /= 2)
      for (std::size_t at = 0; at < year.size();) {
        std::vector<step> shorter = year;
        const auto from = shorter.begin() + static_cast<std::ptrdiff_t>(at);
        shorter.erase(from, from + static_cast<std::ptrdiff_t>(std::min(size, year.size() - at)));
        // A shorter year counts only if it fails in the same way. Another amount for the same
        // employee's total will do, a different fault will not.
        if (fault_of(shorter, told).starts_with(fault))
          year = shorter;
        else
          at += size;
      }
    // Played once more, because the last attempt may have been one that was rejected, and the
    // script would then be that one's.
    wrong = fault_of(year, told);
    FAIL() << wrong << told;
  } while (std::chrono::steady_clock::now() < end);
}

}

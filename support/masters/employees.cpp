// What the screen EMP keeps of an employee beside his name, and what it refuses.
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "field_words.h"
#include "links.h"
#include "payroll/paycheck.h"
#include "rightskit/rightskit.h"
#include "rules.h"
#include "tables/defaults.h"
#include "tables/emp.h"
#include "tables/name.h"
#include "textops/textops.h"
#include "wagelevy/wagelevy.h"

using namespace master_words;

namespace {

using is = emp::text;

// Numbers that nobody sees whole ----------------------------------------------------------------------------

// A text that still has the stars is no new number.
void put_unless_masked(record_buffer* r, int field, const card_lines& typed) {
  // An empty card line gives an empty number, which has no star and so clears the field. One star
  // anywhere leaves the record as it was, so a masked number that comes back untouched does no
  // harm.
  std::string number = typed.empty() ? "" : typed[0];
  if (number.find('*') == number.npos) occ_put_text2(r, field, 1, number.c_str());
}

// Shows the last four digits: 123456789 becomes ***-**-6789. A number of four digits or fewer is
// shown as stars alone, since its last four would be all of it. Whatever the length, a number on
// file is shown with stars, and put_security_number relies on them to know it again.
card_lines security_number(int, const record_buffer* r) {
  const std::string digits = text_in(r, is::security_number);
  return {digits.empty() ? "" : "***-**-" + (digits.size() > 4 ? digits.substr(digits.size() - 4) : "****")};
}
// Hyphens go first, so 123-45-6789 is kept as 123456789. The masked ***-**-6789 turns into
// *****6789, which still has its stars and is therefore not stored.
void put_security_number(record_buffer* r, const card_lines& typed) {
  card_lines digits = typed;
  for (std::string& number : digits) std::erase(number, '-');
  put_unless_masked(r, is::security_number, digits);
}

// The stars stand there for a number of any length, four characters or fewer giving nothing but
// stars. Without them put_bank_account would take the shown rest for a new number and overwrite
// the full one.
card_lines bank_account(int, const record_buffer* r) {
  const std::string number = text_in(r, is::bank_account);
  return {number.empty() ? "" : "****" + (number.size() > 4 ? number.substr(number.size() - 4) : "")};
}
void put_bank_account(record_buffer* r, const card_lines& typed) {
  put_unless_masked(r, is::bank_account, typed);
}

// Rates -----------------------------------------------------------------------------------------------------

// Cards have four decimals, records as many as the company pays with.
amount factor_of(const std::string& option) {
  // The factor is how many units of the card make one unit of the record. A rate of 12.50 is
  // 125000 on the card; with three decimals the record has 12500 and the factor is 10, with two it
  // has 1250 and the factor is 100. An option that is empty or begins otherwise counts as two
  // decimals.
  return option.starts_with('4') ? 1 : option.starts_with('3') ? 10 : 100;
}
// Asks for the setting at each call, so a changed option applies at once to what is shown. The
// rates on file must then have been moved by convert_hourly_rates, or they would be read with the
// wrong factor.
amount rate_factor() {
  char decimals[100];
  get_setting(nullptr, -1, pay_rate_option, decimals);
  return factor_of(decimals);
}
// A rate of zero is shown as an empty field, as amount_text does it.
card_lines hourly_rate(int, const record_buffer* r) {
  return amount_text(fixed_int(r, emp::fixed::hourly_rate) * rate_factor());
}
void put_hourly_rate(record_buffer* r, const card_lines& typed) {
  const amount rate = typed.empty() ? 0 : num_text_to_long(typed[0].c_str()), factor = rate_factor();
  // Half a unit is added before dividing, so that a typed rate is rounded and not cut. With a
  // factor of 100, 125050 becomes 125100 / 100 = 1251, while 125049 becomes 1250. With a factor of
  // 1 the half is 0 and the rate is kept as typed.
  put_fixed_int(r, emp::fixed::hourly_rate, (rate + factor / 2) / factor);
}

// Adjustments of what is withheld ---------------------------------------------------------------------------

// Typed "+5", "-5" and "5" are dollars and kept as cents; "*110" and "/110" are percent and stay.
bool is_in_dollars(const std::string& text) { return !text.empty() && text[0] != '*' && text[0] != '/'; }
// The length of the sign, 1 or 0, and not just whether there is one: callers use it both as the
// place where the digits begin and as the number of characters to put back in front. An empty text
// gives 0.
std::size_t sign_of(const std::string& text) { return text[0] == '+' || text[0] == '-'; }

// The field is a template argument because a master_field takes plain functions for reading and
// writing, so each of the three adjustments needs a pair of its own.
template <int number>
card_lines adjustment(int, const record_buffer* r) {
  std::string text = text_in(r, number);
  // Percentages and an empty field go to the card as they are kept; scaling would turn *110 into
  // something else.
  if (!is_in_dollars(text)) return {text};
  char dollars[40];
  // The sign is left out of what is scaled and put back afterwards: of +500 the digits 500 become
  // five dollars, and the plus goes in front again. The scaling works within the buffer, hence the
  // copy.
  text_copy_max(dollars, text.c_str() + sign_of(text), sizeof dollars - 1);
  return {text.substr(0, sign_of(text)) + num_text_scale_down(dollars, money_decimals, sizeof dollars - 1)};
}

template <int number>
void put_adjustment(record_buffer* r, const card_lines& typed) {
  std::string text = typed.empty() ? "" : typed[0];
  // Someone may type "+ 5"; without the space the sign stands directly before the digits, where
  // sign_of and the scaling expect it.
  std::erase(text, ' ');
  char cents[40];
  text_copy_max(cents, text.c_str() + (text.empty() ? 0 : sign_of(text)), sizeof cents - 1);
  // Typed +5 is stored as +500, and *110 is passed over as a percentage. A text such as +5x is
  // stored unscaled, so that check_adjustments finds it in the record and can refuse it.
  if (is_in_dollars(text) && text_is_number(cents))  // what isn't, is refused below
    text = text.substr(0, sign_of(text)) + num_text_scale_up(cents, money_decimals, sizeof cents - 1);
  occ_put_text2(r, number, 1, text.c_str());
}

// Judges the text as put_adjustment stored it, not as it was typed. Dollars are whole cents by
// then and may have no point, while a percentage may. The sign, star or slash counts towards the
// nine characters, so +99999999 just fits, and such a mark with nothing behind it is refused. An
// empty text means no adjustment.
bool is_adjustment(const std::string& text) {
  constexpr std::size_t longest = 9;
  if (text.empty()) return true;
  const bool percent = !is_in_dollars(text);
  // Both conditions come down to 1 or 0, the one character to skip before the digits.
  const std::string number = text.substr(percent || sign_of(text));
  return text.size() <= longest && !number.empty() &&
         number.find_first_not_of(percent ? "0123456789." : "0123456789") == number.npos;
}

// Tax accounts ----------------------------------------------------------------------------------------------

card_lines authorities(int, const record_buffer*) { return {"Federal", "State"}; }

// Nothing but the order ties these captions to the accounts in TAXACCT: the first belongs to the
// first line there, and so on. A name put in between would move those after it to other accounts.
card_lines tax_account_names(int, const record_buffer*) {
  return {"Social Security, our share",
          "Social Security",
          "Medicare, our share",
          "Medicare",
          "State disability",
          "Federal income tax",
          "State income tax",
          "Local tax",
          "Federal unemployment",
          "State unemployment",
          "Cost: Social Security",
          "Cost: Medicare",
          "Cost: federal unemployment",
          "Cost: state unemployment",
          "Cost: state disability",
          "Other tax 1",
          "Other tax 2"};
}

// The 0 says that the second part has no field of its own. These column sets stay at namespace
// scope because the field list keeps their address.
constexpr account_columns tax_accounts{
    emp::value::tax_account,
    0,
    {emp::value::tax_centre_2, emp::value::tax_centre_3, emp::value::tax_centre_4},
    emp::value::tax_job};
// The account of line n is at place 2n - 1 of its field, as deduction_on counts it, so each line
// takes up two places there. The expense accounts below are laid out alike.
constexpr account_columns owed_accounts{
    emp::value::deduction_account,
    0,
    {emp::value::deduction_centre_2, emp::value::deduction_centre_3, emp::value::deduction_centre_4}};
constexpr account_columns cost_accounts{
    emp::value::expense_account,
    0,
    {emp::value::expense_centre_2, emp::value::expense_centre_3, emp::value::expense_centre_4}};
// Here the second part does have its own field, so an account and its centre share the same line
// number. The parts that aren't named are left zero.
constexpr account_columns wage_accounts{emp::value::route_account, emp::value::route_centre};

// The year --------------------------------------------------------------------------------------------------

constexpr struct {
  // The order of this table is the order on the card. Names and amounts are made by two separate
  // walks through it, which have to skip the same rows.
  const char* name;
  fixed_place place;
} totals[] = {
    {"Gross pay", emp::fixed::gross},
    {"Net pay", emp::fixed::net},
    {"Federal income tax", emp::fixed::federal_tax},
    {"Social Security", emp::fixed::fc_tax},
    {"Medicare", emp::fixed::me_tax},
    {"State income tax", emp::fixed::state_tax},
    {"State disability", emp::fixed::sd_tax},
    {"State unemployment", emp::fixed::su_tax},
    {"Local tax", emp::fixed::local_tax},
    {"Other tax 1", emp::fixed::ot1_tax},
    {"Other tax 2", emp::fixed::ot2_tax},
    {"Credit paid with the wages", emp::fixed::ei_tax},
    {"Deductions before tax", emp::fixed::before_tax},
    {"Other deductions", emp::fixed::other_deductions},
    {"Pre-paid wages", emp::fixed::prepaid},
    {"Reimbursements", emp::fixed::reimbursements},
    {"Health insurance", emp::fixed::health},
    {"401(k)", emp::fixed::before_tax_1},
    {"Cafeteria plan B", emp::fixed::before_tax_2},
    {"Cafeteria plan C", emp::fixed::before_tax_3},
    {"Cafeteria plan D", emp::fixed::before_tax_4},
    {"Cafeteria plan E", emp::fixed::before_tax_5},
    {"Employer: federal unemployment", emp::fixed::fc3},
    {"Employer: state unemployment", emp::fixed::su_employer},
    {"Employer: other tax 1", emp::fixed::ot1_employer},
    {"Employer: other tax 2", emp::fixed::ot2_employer},
    {"Without federal income tax", emp::fixed::exempt_federal},
    {"Free of Social Security", emp::fixed::exempt_fc},
    {"Free of Medicare", emp::fixed::exempt_me},
    {"Free of federal unemployment", emp::fixed::exempt_fc3},
    {"Without state income tax", emp::fixed::exempt_state},
    {"Free of state disability", emp::fixed::exempt_sd},
    {"Free of state unemployment", emp::fixed::exempt_su},
    {"Without local tax", emp::fixed::exempt_local},
};

// Those that there are, since most employees have few.
card_lines total_names(int, const record_buffer* r) {
  card_lines names;
  for (const auto& total : totals)
    if (fixed_int(r, total.place)) names.push_back(total.name);
  return names;
}
// Must leave out exactly the totals that total_names leaves out, those that are zero. With gross
// pay and Medicare alone, both lists have two lines and the second amount stands beside
// "Medicare"; with another test here the amounts would slip to the wrong names.
card_lines total_amounts(int, const record_buffer* r) {
  card_lines amounts;
  for (const auto& total : totals)
    if (const amount value = fixed_int(r, total.place)) amounts.push_back(std::to_string(value));
  return amounts;
}

// A total of zero gives no line at all, where amount_text gives an empty one.
card_lines one_total(const record_buffer* r, fixed_place place) {
  const amount value = fixed_int(r, place);
  return value ? card_lines{std::to_string(value)} : card_lines{};
}
card_lines gross_pay(int, const record_buffer* r) { return one_total(r, emp::fixed::gross); }
card_lines net_pay(int, const record_buffer* r) { return one_total(r, emp::fixed::net); }
template <int field>
card_lines texts(int, const record_buffer* r) {
  return lines_of(r, field);
}
// No occurrence is skipped, not even one without an account, since the amounts in OWED are listed
// separately and are matched to these numbers by line.
card_lines accounts_owed(int db, const record_buffer* r) {
  card_lines numbers;
  for (int n = 1; n <= occ_count_values(r, emp::value::other_account); ++n)
    numbers.push_back(text_of_link(db, T_GL, occ_value(r, emp::value::other_account, n)));
  return numbers;
}

// The record itself has the totals of one year, in January the last one's until they are reposted. This year
// is that of today, or the next once its totals have been posted.
constexpr int this_year = 0, last_year = 1;
// Wraps one of the readers above so that it sees the employee as of the wanted year. The reader
// isn't aware of it: it gets either the record at hand or one made for the end of that year.
template <int years_ago, auto read>
card_lines in(int db, const record_buffer* r) {
  char now[12] = "";
  date_day_to_mmddyyyy(today(), now);
  const int own = payroll_year(db);
  // The text of today is mmddyyyy, so the year starts at its fifth character. In January, while
  // the record still has last year's totals, today's year wins: last_year then is the record's own
  // and is read directly, and this_year goes the longer way. If the next year has been posted
  // already in December, the record's year wins instead.
  const int year = std::max(static_cast<int>(num_text_to_long(now + 4)), own) - years_ago;
  if (year == own) return read(db, r);
  const std::string last_day = "1231" + std::to_string(year);
  // The employee is asked for by his address, so this comes from what is on file and not from
  // changes in r. The record made here lives until the end of this statement, so a reader has to
  // return texts of its own and nothing that points into the record.
  return read(db, employee_for_check(db, address_on_file(r), date_text_to_day(last_day.c_str())).get());
}

// A deduction of which nothing was taken still gets an empty line; if it were left out, the
// amounts after it would stand beside other deductions.
card_lines taken_so_far(int db, const record_buffer* r) {
  card_lines amounts;
  for (const amount taken : deductions_taken(db, r, address_on_file(r)))
    amounts.push_back(taken ? std::to_string(taken) : "");
  return amounts;
}

// Rules -----------------------------------------------------------------------------------------------------

struct deduction {
  // What the rules need of one deduction line, copied out of the record; of the two accounts they
  // ask just whether there is one.
  std::string type, formula, checks;
  bool has_owed, has_cost;
  // Looks at the first letter of the type. The test for empty is needed, since strchr also finds
  // the closing null of the list and a line without a type would then belong to every group.
  bool is_one_of(const char* types) const { return !type.empty() && std::strchr(types, type[0]); }
};

// The longest of four fields counts, so a line with nothing but a name or a limit is still found
// and then refused for its missing type.
int count_deductions(const record_buffer* r) {
  int count = 0;
  for (const int field : {is::deduction_type, is::deduction_formula, is::deduction_name, is::deduction_limit})
    count = std::max(count, occ_count(r, field));
  return count;
}

deduction deduction_on(const record_buffer* r, int line) {
  const int account = 2 * line - 1;
  return {text_in(r, is::deduction_type, line), text_in(r, is::deduction_formula, line),
          text_in(r, is::deduction_payrolls, line), occ_value(r, emp::value::deduction_account, account) != 0,
          occ_value(r, emp::value::expense_account, account) != 0};
}

// An empty text passes and means that no checks were singled out; "1,3" passes, while a text that
// begins with a comma or a zero doesn't.
bool is_list_of_checks(const std::string& text) {
  return text.find_first_not_of("0123456789, ") == text.npos && !text.starts_with(',') &&
         !text.starts_with('0');
}

constexpr std::size_t longest_year_end_code = 3;

// Stops at the first thing that is wrong and names the field and line it is in, so that the card
// can point there. The type comes first because the rules on accounts further down depend on it.
// An empty why in the result means that the line may stay.
card_result check_deduction(const tax_tables& tables, const record_buffer* r, int line) {
  const deduction d = deduction_on(r, line);
  if (d.type.empty()) return refusal("Is this taken before tax, after tax, or what else?", "DEDTYPE", line);
  if (d.formula.empty())
    return refusal("How much? A formula such as 25, 5% or HOURS/30; 0 to stop this line.", "DEDFORM", line);
  // The formula is tried out against the tables and this record, and the result is thrown away;
  // what matters is whether it could be worked out, and if not, the reason is passed on.
  if (const std::string why = eval_deduction(tables, r, {}, d.formula.c_str()).why; !why.empty())
    return refusal(why + ".", "DEDFORM", line);
  if (!is_list_of_checks(d.checks))
    return refusal("The checks of the month are numbers such as 1,3.", "DEDCHECKS", line);
  if (text_in(r, is::deduction_flags, line).find_first_not_of("012345678ABCDE, ") != std::string::npos)
    return refusal("These letters have no meaning: press F1.", "DEDFLAGS", line);
  if (text_in(r, is::deduction_code, line).size() > longest_year_end_code)
    return refusal("A year-end code has three characters at most.", "DEDCODE", line);
  // Types beginning with W, P, S or V need no account that is owed, among them V and S, which
  // accrue leave. E and H are the ones that need a cost account, besides the one owed.
  if (!d.has_owed && !d.is_one_of("WPSV")) return refusal("To which account is this owed?", "DEDOWED", line);
  if (!d.has_cost && d.is_one_of("EH")) return refusal("Which account bears this cost?", "DEDCOST", line);
  return {};
}

// Stored checks know his deduction lines by their places, which therefore are for good once he was paid.
card_result check_deductions(const tax_tables& tables, const record_buffer* stored, const record_buffer* r) {
  const bool was_paid = fixed_int(r, emp::fixed::last_check) != 0;
  const int count = std::max(count_deductions(r), was_paid ? count_deductions(stored) : 0);
  for (int line = 1; line <= count; ++line)
    if (const card_result checked = check_deduction(tables, r, line); !checked.why.empty()) return checked;
  return {};
}

// The whole text has to be V or S, whereas is_one_of looks at the first letter alone.
bool accrues_leave(const record_buffer* r, int line) {
  const std::string type = text_in(r, is::deduction_type, line);
  return type == "V" || type == "S";
}

// A line that accrues leave has reached his balance, which its limit bounds. The others have reached nothing
// before he is paid, whichever line stood in their place, nor has one that has accrued leave until now.
void settle_what_was_reached(const record_buffer* before, record_buffer* r) {
  // Whether he was paid decides what becomes of the amounts reached by lines that don't accrue
  // leave: before his first check they are cleared, afterwards they are real and stay.
  const bool was_paid = fixed_int(r, emp::fixed::last_check) != 0;
  // Amounts can outlast the lines they belonged to, so their own count is included; otherwise the
  // amount of a removed line would wait there for the next one put in its place.
  const int count = std::max(count_deductions(r), occ_count(r, is::deduction_taken));
  for (int line = 1; line <= count; ++line) {
    const bool accrues = accrues_leave(r, line);
    // Left alone is an ordinary line of a paid employee that was ordinary before as well. One that
    // was V or S until now goes on, and its amount is cleared, because that was a balance of hours
    // and no money taken.
    if (!accrues && was_paid && !accrues_leave(before, line)) continue;
    const std::string type = text_in(r, is::deduction_type, line);
    const std::string balance = text_in(r, type == "V" ? is::vacation_balance : is::sick_balance);
    const std::string reached = accrues ? balance : "";
    // Writes only where something differs, so an unchanged card leaves the field as it was.
    if (text_in(r, is::deduction_taken, line) != reached)
      occ_put_text2(r, is::deduction_taken, line, reached.c_str());
  }
}

card_result check_filing_codes(const tax_tables& tables, const record_buffer* stored,
                               const record_buffer* r) {
  // The place in this table is the occurrence in the allowances: 1 federal, 2 state, 3 local. It
  // has to agree with the items FEDERAL, STATEALW and LOCALALW in employee_fields.
  constexpr struct {
    std::uint16_t kind;
    const char* label;
  } codes[] = {{tax_kind::federal, "FEDERAL"}, {tax_kind::state, "STATEALW"}, {tax_kind::local, "LOCALALW"}};
  // State and local codes depend on the state, so a new state has them checked again even if they
  // were not touched. The federal code means the same everywhere and is checked when it changes.
  const bool same_state = text_in(r, is::state) == text_in(stored, is::state);
  for (int n = 1; n <= std::ssize(codes); ++n) {
    // A code that was on file already is passed over, so one that today's tables would refuse
    // doesn't keep the user from changing, say, the department.
    const std::string code = text_in(r, is::allowances, n);
    if (code == text_in(stored, is::allowances, n) && (same_state || codes[n - 1].kind == tax_kind::federal))
      continue;
    const std::string why = filing_code_fault(tables, codes[n - 1].kind, today(), code);
    if (!why.empty()) return refusal(why + ".\rF1 in that field tells the codes.", codes[n - 1].label);
  }
  return {};
}

card_result check_adjustments(const record_buffer* r) {
  constexpr struct {
    int field;
    const char* label;
  } adjustments[] = {{is::federal_adjustment, "FEDADJ"},
                     {is::state_adjustment, "STATEADJ"},
                     {is::local_adjustment, "LOCALADJ"}};
  // The first bad adjustment is reported under its own label. By now the amounts are in cents,
  // which is the form is_adjustment expects.
  for (const auto& a : adjustments)
    if (!is_adjustment(text_in(r, a.field)))
      return refusal("Write +5.00 or -5.00, *110 for ten percent more, or an amount alone.", a.label);
  return {};
}

}

// The labels are also what the refusals above name, such as DEDTYPE or LOCALADJ, so one that is
// renamed here has to be renamed there. A derived field without a second function can be seen but
// not typed into.
std::vector<master_field> employee_fields() {
  // Fields with the same number are lines of one list, so all parts of a wage or deduction line
  // must have it. DEDTAKEN is without one, being worked out and not typed.
  constexpr int wages = 3, deductions = 4;
  constexpr fixed_place status = emp::fixed::tax_status;
  using spared = emp::tax_status;
  return name_with(
      name::flags::employee_dormant,
      {
          text("PERIOD", is::pay_period),
          number("HOURS", emp::fixed::standard_hours, 2),
          derived("RATE", quantity_decimals, hourly_rate, put_hourly_rate),
          number("SALARY", emp::fixed::salary, money_decimals),
          text("TAXSTATE", is::state),
          item("FEDERAL", is::allowances, 1),
          item("STATEALW", is::allowances, 2),
          item("LOCALALW", is::allowances, 3),
          derived("SSN", 0, security_number, put_security_number),
          text("DEPT", is::department),
          account("WAGES", emp::value::wage_account),
          code("DEPOSIT", is::direct_deposit, "Y"),
          text("BANK", is::bank),
          derived("BANKACCT", 0, bank_account, put_bank_account),
          code("PAIDCASH", is::paid_in_cash, "Y"),
          day("LEFT", emp::fixed::terminated),
          day("REHIRED", emp::fixed::rehired),
          text("JOB", is::default_job),
          text("LINECODE", is::default_line_code),
          text("CHARGE", is::labour_charge, money_decimals),
          text("BURDEN", is::burden),
          text("VACATION", is::vacation_balance, 2),
          text("SICK", is::sick_balance, 2),
          lines(text("PAYNOTES", is::notes)),
          shown(day("LASTPAID", emp::fixed::last_check)),
          derived("GROSS", money_decimals, in<this_year, gross_pay>),
          derived("NET", money_decimals, in<this_year, net_pay>),

          captions("AUTHORITY", authorities),
          lines(text("CREDITS", is::tax_credits, money_decimals)),
          lines(text("INCOME", is::other_income, money_decimals)),
          lines(text("DEDUCTS", is::tax_deductions, money_decimals)),
          derived("FEDADJ", 0, adjustment<is::federal_adjustment>, put_adjustment<is::federal_adjustment>),
          derived("STATEADJ", 0, adjustment<is::state_adjustment>, put_adjustment<is::state_adjustment>),
          derived("LOCALADJ", 0, adjustment<is::local_adjustment>, put_adjustment<is::local_adjustment>),
          mark("NOFEDERAL", status, spared::no_federal_tax),
          mark("NOFC", status, spared::no_fc_tax),
          mark("NOME", emp::fixed::more_tax_status, emp::more_tax_status::no_me_tax),
          mark("NOFC3", status, spared::no_fc3),
          mark("NOSTATE", status, spared::no_state_tax),
          mark("NOSD", status, spared::no_sd_tax),
          mark("NOSU", status, spared::no_su_tax),
          mark("NOLOCAL", status, spared::no_local_tax),
          mark("GETSEI", status, spared::gets_ei),
          captions("TAXFOR", tax_account_names),
          accounts("TAXACCT", tax_accounts),

          lines(text("DEDTYPE", is::deduction_type), deductions),
          names_line(lines(text("DEDNAME", is::deduction_name), deductions)),
          lines(text("DEDFORM", is::deduction_formula), deductions),
          lines(text("DEDLIMIT", is::deduction_limit, money_decimals), deductions),
          lines(text("DEDGOOD", is::deduction_for_good), deductions),
          lines(derived("DEDTAKEN", money_decimals, taken_so_far)),
          lines(text("DEDCHECKS", is::deduction_payrolls), deductions),
          lines(text("DEDFLAGS", is::deduction_flags), deductions),
          lines(text("DEDCODE", is::deduction_code), deductions),
          lines(accounts("DEDOWED", owed_accounts), deductions),
          lines(accounts("DEDCOST", cost_accounts), deductions),

          names_line(lines(text("WAGECODE", is::wage_code), wages)),
          lines(text("WAGENAME", is::wage_name), wages),
          lines(text("WAGERATE", is::wage_rate, quantity_decimals), wages),
          lines(text("WAGEHOURS", is::wage_hours, 2), wages),
          lines(text("WAGEFLAGS", is::wage_letters), wages),
          lines(text("WAGELINE", is::wage_line_code), wages),
          lines(accounts("WAGEACCT", wage_accounts), wages),

          lines(derived("TOTALOF", 0, in<this_year, total_names>)),
          lines(derived("TOTAL", money_decimals, in<this_year, total_amounts>)),
          lines(derived("YEARCODE", 0, in<this_year, texts<is::year_end_code>>)),
          lines(derived("YEARAMT", money_decimals, in<this_year, texts<is::year_end_amount>>)),
          lines(derived("OWEDTO", 0, in<this_year, accounts_owed>)),
          lines(derived("OWED", money_decimals, in<this_year, texts<is::other_taken>>)),

          lines(derived("LASTOF", 0, in<last_year, total_names>)),
          lines(derived("LAST", money_decimals, in<last_year, total_amounts>)),
          lines(derived("LASTCODE", 0, in<last_year, texts<is::year_end_code>>)),
          lines(derived("LASTAMT", money_decimals, in<last_year, texts<is::year_end_amount>>)),
      });
}

// Runs when the card's fields are in the record already. It refuses or completes: the checks come
// first, then what follows from the changes is filled in, and settle_name has the last word. An
// address of zero marks an employee who isn't on file yet.
card_result settle_employee(int db, const record_buffer* stored, record_buffer* name, record_buffer* r) {
  // The employee has a copy of the code in his name and is indexed by it, so it is taken over each
  // time.
  occ_put_text2(r, is::code, 1, text_in(name, name::text::code).c_str());
  // Read afresh, since r already has the changes and can't tell what was there before. Stays null
  // for a new employee.
  const record_ptr before(address_on_file(r) ? rcred(db, address_on_file(r)) : nullptr);
  const std::string state = text_in(r, is::state);
  // Without a state of his own he is checked against the tables of the company's default state.
  const tax_tables tables =
      load_tax_tables(db, (state.empty() ? default_text(db, defaults::settings::state) : state).c_str());
  // All three checks have run before the first result is looked at; their order decides which
  // refusal is seen when there are several.
  for (const card_result& checked : {check_filing_codes(tables, before.get(), r), check_adjustments(r),
                                     check_deductions(tables, before.get(), r)})
    if (!checked.why.empty()) return checked;

  // Waits for the checks, because it relies on types that they have accepted, and compares with
  // the record on file to see which lines accrued leave.
  settle_what_was_reached(before.get(), r);
  const bool has_bank = !text_in(r, is::bank).empty() && !text_in(r, is::bank_account).empty();
  if (!has_bank && text_in(r, is::direct_deposit) == "Y")
    return refusal("A direct deposit needs his bank and his account there.", "BANK");
  // No day of return, which is zero, needs no comparison. Coming back on the very day he left is
  // allowed.
  if (const auto back = fixed_int(r, emp::fixed::rehired);
      back && back < fixed_int(r, emp::fixed::terminated))
    return refusal("He can't come back before he has left.", "REHIRED");
  // Stands behind the checks above, so a card that they refuse never gets as far as his tickets. A
  // new employee is passed over.
  if (before && !put_open_tickets_right(before.get(), r))
    return refusal("His time ticket can't be changed now.");
  return settle_name(db, stored, name, r);
}

// Gives the reason why he must stay, or null if nothing here speaks against removing him. Either
// sign of pay is enough, a total for the year or the day of a last check.
const char* employee_in_use(const record_buffer*, const record_buffer* r) {
  return fixed_int(r, emp::fixed::gross) || fixed_int(r, emp::fixed::last_check)
             ? "the employee has been paid"
             : nullptr;
}

// Goes through all employees when the company changes the decimals it pays with. Empty means that
// all went well; otherwise the text says what stopped it, by which time the employees before that
// one have been written.
std::string convert_hourly_rates(int db, const std::string& option_before, const std::string& option_now) {
  const amount before = factor_of(option_before), now = factor_of(option_now);
  // Different texts can mean the same decimals, and then no record has to be touched.
  if (before == now) return "";
  index_cursor employees(db, emp::table, emp::index::code);
  for (employees.all(); const mlDMA address = employees.next();) {
    record_ptr r(rcredl(db, address));
    if (!r) return "An employee can't be read.";
    // Four decimals are the common ground. From two to four, 1250 becomes 125000 and is stored as
    // such; from four to two, 125050 would be stored as 1250.
    const amount rate = fixed_int(r.get(), emp::fixed::hourly_rate) * before;
    put_fixed_int(r.get(), emp::fixed::hourly_rate, rate / now);
    // Reads the rate back from the record and compares. In the second example 1250 * 100 is 125000
    // and not 125050, so the change is refused instead of losing half a cent. A rate that didn't
    // fit into its field would show up here too.
    if (fixed_int(r.get(), emp::fixed::hourly_rate) * now != rate)
      return "The hourly rate of " + text_in(r.get(), is::code) + " has too many digits for that.";
    if (!rcwrtd(db, r)) return "An employee can't be written.";
  }
  return "";
}

// Time tickets: the screen "TIMETICKET". An employee's hours of a period, line by line, which his next
// paycheck takes over (support/payroll). He has one open ticket at a time: whoever picks him goes on with it.
//
// A line costs its job what it pays, and the burden of its hours; the books get that as payroll/labour.h
// tells. The cost follows the line's hours, rate, kind and category, the charge its hours and category. Both
// can be typed over: a charge that was typed stays, a cost until overtime is split off its hours.
#pragma once
#include "bookkit/bookkit.h"
#include "modules/document/document.h"
#include "modules/document/fields.h"
#include "modules/document/lines.h"
#include "modules/document/records.h"
#include "payroll/labour.h"
#include "tables/timeticket.h"

// Accounts have their centres and job behind them.
struct ticket_fields {
  field employee, address, first_day, last_day, is_final, paycheck, entry, flags, total_hours, total_wages;
  field date, from, to, hours, rate, kind, wage_code, description, account;  // lines
  // "X": overtime of the line above; "W": overtime as a whole, "W5" of what was vacation, "W1" double time of
  // what was typed as overtime; "?": new times, whose overtime nobody has been offered.
  field split_off;
  field typed_together;  // a number that lines share which were typed for the same filing; "": not filed yet
  field category, work_code, cost, charge, cost_account, sales_account;  // what jobs are charged
  field charge_typed;          // not empty: the charge was, and doesn't follow from the hours
  field billed, billed_hours;  // not empty: the line was billed, or is a part of one that was
  field burden;                // of its hours, since the line was filed; "": not filed yet
};

inline bool is_split_off(const ticket_fields& at, int line) { return at.split_off.text(line) == "X"; }
inline bool is_overtime_as_whole(const ticket_fields& at, int line) {
  return at.split_off.text(line).starts_with('W');
}
inline std::uint32_t kind_of(const ticket_fields& at, int line) {  // pay_kind
  return flags_from_text(at.kind.text(line).c_str());
}
inline std::uint16_t day_of(const ticket_fields& at, int line) {
  return date_text_to_day(at.date.text(line).c_str());
}

// Hours a day and a week from which on they are paid as overtime; -1: never.
struct overtime_limits {
  amount day, double_day, week;
};

// What was typed to be billed for a line's regular hours, while their overtime is billed as usual. That stays
// so when the hours are typed again, also when there was no overtime in between: until then it goes with the
// line, as the values of two hidden columns, which no record keeps.
struct typed_charge {
  amount charge, hours;  // 0: there is none
};

struct wg_block : document_block {
  ticket_fields at;
  refusal account_refused;
  bool name_refused;
  bool came_by_itself;  // just now: the account of "+J100", or a rate in the place of one that was emptied
  mlDMA paid_as;            // whose rates the lines have: a name
  mlDMA went_on_with;       // the open ticket that picking its employee has brought
  pay_rules rules;
  labour_accounts accounts;
  overtime_limits limits;
  int copied_line;                     // by Ctrl+G, just now
  bool decimal_times;                  // a time is typed as hours and hundredths
  char usual_burden[100];              // as in emp::text::burden
  amount usual_charge;                 // an hour
  char first_text[12], last_text[12];  // the period, carried from one ticket to the next
};
inline wg_block& ticket_of(document_block& b) { return static_cast<wg_block&>(b); }
inline const wg_block& ticket_of(const document_block& b) { return static_cast<const wg_block&>(b); }
wg_block& ticket_screen();  // of the task

// What lines are worth (costing.cpp). Rates have 4 decimals here.
struct worker {
  explicit worker(const wg_block& b) : worker(b, b.at.employee.link()) {}  // that on the screen
  worker(const wg_block&, mlDMA name);

  composite_account account_with(mlDMA job) const {
    return {account.account,
            {account.centres[0], account.centres[1], account.centres[2], account.centres[3]},
            job};
  }

  record_ptr employee;  // null: none
  amount hourly = 0, salary = 0, salary_hours = 0;
  std::uint32_t exempt = 0;   // of which taxes, as pay_kind
  // Kinds of pay whose hours count for no limit of overtime. With a salary, those he is away for don't
  // either.
  std::uint32_t uncounted =
      pay_kind::salary | pay_kind::overtime | pay_kind::piecework | pay_kind::reimbursement;
  bool counts(std::uint32_t kind) const { return !(kind & uncounted); }
  bool has_pay() const { return hourly || salary; }  // else he earns what his work costs, or what is typed
  composite_account account;  // of his wages
};
mlDMA usual_category(const worker&);  // of his work; 0: none
wage_line line_on_screen(const wg_block&, int line, record_buffer* copy = nullptr);
void put_rate(const wg_block&, int line, amount base);  // base: of a regular hour
// What was typed for an hour at work holds for the lines behind it, too, that are typed for the same filing.
amount rate_typed_above(const wg_block&, int line);              // 0: none
// A clerk has typed the rate of the line itself, after its hours. One from above is marked as the older one.
bool has_rate_of_its_own(const ticket_fields&, int line);
void mark_rate_from_above(const ticket_fields&, int line);
bool is_paid_as_hour(const wg_block&, const worker&, int line);  // at his own hourly rate
amount own_rate(const wg_block&, const worker&, int line);       // of a regular hour; 0: his salary pays it
amount base_rate(const wg_block&, const worker&, int line, std::uint32_t kind);
// What his salary comes to by the hour, for that kind of pay: nobody has typed it.
bool has_share_of_salary(const wg_block&, const worker&, int line, std::uint32_t kind);
// Beside his salary he isn't paid once more for hours at work, nor for those he is away.
bool is_paid_by_salary(const worker&, std::uint32_t kind);
void cost_line(const wg_block&, const worker&, int line);
void renew_cost(const wg_block&, const worker&, int line);   // that is being emptied
void charge_line(const wg_block&, const worker&, int line);  // at the price of its hours
// What was typed is being emptied. Overtime that was split off had got its part of that.
void renew_charge_typed(const wg_block&, const worker&, int line);
void keep_burden(const wg_block&);                           // of the lines that are about to be filed
// What was typed stays, however many hours there are; so does all that is charged for hours without a price.
bool has_agreed_charge(const wg_block&, const worker&, int line);
// Another amount than its hours come to.
bool has_other_charge(const wg_block&, const worker&, int line);
// An hour may be charged more by now than when the line was filed. Then this gives what it was charged for so
// many hours, and `keep_price` charges it alike for those that it has got.
typed_charge charge_at_former_price(const wg_block&, const worker&, int line, amount hours);
void keep_price(const wg_block&, int line, const typed_charge& former);
void cost_pay(const wg_block&, const worker&,
              int line);  // the same hours, paid otherwise: their charge stays
// The line's kind of pay or its job has been put right, and with it the price of its hours: the miles of a
// reimbursement have none, and each customer has his own. `was`: the usual charge before; another one stays.
amount usual_charge(const wg_block&, const worker&, int line, std::uint32_t kind);
void renew_charge(const wg_block&, const worker&, int line, amount was);
void drop_charge(const wg_block&, const worker&, int line);  // that the price of an hour has made
typed_charge charge_without_overtime(const wg_block&, const worker&, int line, amount hours);
void charge_overtime_apart(const wg_block&, const worker&, int line, const typed_charge&);
void put_totals(const wg_block&);
std::string letters(std::uint32_t kind);

// Overtime (overtime.cpp)
// Gives how many lines it has made below. The line may stand higher then, as behind `refill`.
int offer_overtime(const wg_block&, const worker&, int& line);
// After a line has lost so many regular hours of that day, or overtime: others may count double then no
// longer. Gives where the line stands now: there may be less overtime above it.
int refill(const wg_block&, const worker&, int line, const std::string& date, amount lost);
amount regular_hours(const wg_block&, const worker&, int line);  // that count for the limits
// The line's kind of pay was another one, and may have counted otherwise. Hours that earn no overtime any
// more get back what was split off them; of those that do now, F10 offers it. Gives where the line stands
// now.
int recount_line(const wg_block&, const worker&, int line, std::uint32_t before);
void recount_ticket(const wg_block&, const worker&);  // likewise, when all lines are somebody else's
// The hours of `other` count for no limit any more. Gives where `line` stands now.
int stop_counting(const wg_block&, const worker&, int other, int line);
// To the day that the line has now, with what was split off it. F10 offers their overtime there. Gives where
// the line stands now.
int move_hours(const wg_block&, const worker&, int line, const std::string& before);
// The period begins on another day, and with it the weeks. F10 offers what is above their limit now.
void recount_weeks(const wg_block&, const worker&);
// The overtime that was split off a line goes by its rate, unless another one was typed. The lines behind the
// one in which a rate was typed have got that, too: whoever corrects it there means them all.
struct former_rate {
  amount shown;
  bool was_typed = false;
};
void pay_alike(const wg_block&, const worker&, int line, former_rate);
bool is_no_day(const wg_block&, int line);                         // it has more hours than that
bool is_paid_above(const ticket_fields&, int line, amount shown);  // a line above has that rate
bool take_overtime_back(const wg_block&, int line);            // false: none was split off
void drop_overtime(const wg_block&, const worker&, int line);  // that was split off a line which goes
// The lines that were split off. day: that which it had before; "": its own.
std::vector<int> overtime_of(const ticket_fields&, int line, std::string day = "");
void find_split_off(const ticket_fields&);                     // of an older ticket
amount hours_between(const std::string& from, const std::string& to);

// What modules/document calls (storing.cpp, showing.cpp)
bool check_ticket(document_block&);
bool prepare_ticket(document_block&, deed);
bool confirm_delete(document_block&);
std::vector<mlDMA> linked_records(const document_block&);
bool store_ticket(filing&);
bool unpost_ticket(filing&, undo);
std::string show_ticket(document_block&);
std::vector<std::string> ticket_row(const document_block&, record_buffer*);
int compare_ticket(document_block&, int prompt, record_buffer*);

// What happens in the fields --------------------------------------------------------------------------------

int current_line();
// Whoever changes a field of a stored ticket locks it first. False: nothing is to be done.
bool is_changed(wg_block&);
void refuse_field(field at, int line, const char* why);

// The employee (employee.cpp)
int name_field();

// The work of a line (entering.cpp)
// What he usually does, or what he has done in the line above, and the account that bears it.
void put_usual_work(const wg_block&, const worker&, int line);
void begin_line(const wg_block&, const worker&, int line);
void put_usual_account(const wg_block&, const worker&, int line);
// What bears the line unless an account is typed: that of its wage code, else that of his wages. With its
// job.
composite_account own_account(const wg_block&, const worker&, int line);
// Nobody has typed another one there, nor in the line above that it goes on with. "+J100" tells a job alone.
bool has_own_account(const ticket_fields&, int line);
void renew_own_account(const wg_block&, const worker&, int line);
void put_usual_description(const wg_block&, const worker&, int line);
// What a line is told to be, its overtime is, too, unless that was called something else before.
void give_to_overtime(const ticket_fields&, field what, const std::string& before, int line);
void drop_category(const wg_block&, int line);
int account_field();
int category_field();
int line_deleted();
int did_it_change();
int total_field();

// Its day and hours (times.cpp)
int date_field();
int time_field();
int find_by_field();

// What it pays (pay.cpp)
bool is_paid(const wg_block&);  // the ticket, by a check
void put_usual_rate(const wg_block&, const worker&, int line);
void renew_rate(const wg_block&, const worker&, int line);
void put_rate_of_code(const wg_block&, const wage_code&, int line);
void pay_copy_beside_salary(const wg_block&, int line);  // the copied day bears it already
void take_salary_up(const wg_block&, const worker&, int line);
int hand_salary_on(const wg_block&, const worker&, int line, amount rate);
int kind_field();
int rate_field();
int list_wage_codes();
int wage_code_field();

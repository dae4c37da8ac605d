// F10: every line becomes a filed paycheck. All questions come first; then each check is one change of the
// books, so that whatever ends the run leaves whole checks, and the next batch pays only the rest.
#include <map>
#include <set>
#include <utility>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "keyin/keyin.h"
#include "modules/document/journal.h"
#include "modules/document/typed.h"
#include "pybatch.h"
#include "record/keeping.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/cd.h"
#include "tables/defaults.h"
#include "tables/timeticket.h"

namespace {

// Numbers ---------------------------------------------------------------------------------------------------

constexpr int longest_number = 20, most_kinds = paid_by::cash + 1;

// `module` is a bare pointer: its text must outlive the series. `kind` also serves as the index
// into the numbers of a batch.
struct number_series {
  const char* module = "";
  int kind = 0;  // paid_by
};

// What the series gives next, without taking it. Empty if none is set for this station.
std::string next_of(int db, const number_series& series, const char* station = get::global.station_code) {
  char number[100] = "";
  get_module_setting(db, series.module, "no", series.kind, station, number);
  return number;
}

// Deposits and cash have numbers of their own only where a series is set; other checks may share theirs.
number_series series_for(int db, int way) {
  // Deposits without a series of their own fall back to one of the kind of checks. Both then have
  // the same `kind` and draw from the same run of numbers.
  const number_series own{"py", way}, paychecks{"py", paid_by::check}, all_checks{"cd", paid_by::check};
  const bool shared = get::global.company_flags & company_bit::shared_check_numbers;
  if (way != paid_by::check && !next_of(db, own).empty()) return own;
  if (shared && !next_of(db, all_checks).empty()) return all_checks;
  return next_of(db, paychecks).empty() ? all_checks : paychecks;
}

// A new company's first paycheck is number 1.
std::string offered_by(int db, const number_series& series) {
  const std::string next = next_of(db, series);
  return next.empty() ? "1" : next;
}

// The first from there on. "": there is none.
std::string free_from(int db, const std::string& number, bool behind_it) {
  char next[longest_number + 1];
  text_copy_max(next, number.c_str(), longest_number);
  // The number itself can be the answer unless behind_it is set. If 9003 and 9004 are used, 9003
  // leads to 9005; if 9003 is free, it comes back itself, or 9004 with behind_it.
  if (!*next || (behind_it && !next_number_text(next, longest_number))) return "";
  while (number_is_used(db, next))
    if (!next_number_text(next, longest_number)) return "";
  return next;
}

// One lock for all numbers of paychecks: between looking for a free number and taking it, no other
// station that keeps to this lock can take the same. If it can't be had, the body doesn't run and
// the result is false.
bool with_numbers_locked(int db, const std::function<bool()>& body) {
  const std::uint64_t numbering = chain_key(get::global.tables[T_PY][db].number);
  if (!rcdlok(db, numbering)) return false;
  const bool done = body();
  rcdunlok(db, numbering);
  return done;
}

// The series goes on with `next` again, unless others have gone on behind what was reserved.
bool give_back(int db, const number_series& series, const char* station, const std::string& next,
               const std::string& last) {
  // If 9003 to 9040 were reserved, the series must still stand at 9041 to be set back to 9020,
  // say. If it stands at 9042, another station has gone on, and setting it back would run into
  // that station's numbers.
  char behind[longest_number + 1];
  text_copy_max(behind, last.c_str(), longest_number);
  next_number_text(behind, longest_number);
  return !next.empty() && next_of(db, series, station) == behind &&
         put_module_setting(db, series.module, "no", series.kind, station, next.c_str());
}

// Notes -----------------------------------------------------------------------------------------------------

// As long as a batch is filed, the company has a note of the numbers that it has reserved, in a place that
// the batch has locked: "py|1|OFFICE|9003|9040". One in a free place is that of a station that has died.
constexpr char notes_of[] = "pybatch", reserved_by[] = "reserved";
constexpr int most_notes = 7;

// Places begin at 1, since place 0 would be the lock of the numbers themselves.
std::uint64_t key_of_place(int db, int place) {
  return chain_key(get::global.tables[T_PY][db].number) + static_cast<std::uint64_t>(place);
}

// Doesn't wait. A lock that is held counts as not taken, for its note belongs to a batch that is
// still running.
bool take_place(int db, int place) {
  const flag_scope no_waiting(current_pws(), flag::lock_test_only);
  const int taken = rcdlok(db, key_of_place(db, place));
  return taken && taken != lock_is_held;
}

// The place stays locked for the caller, who must unlock it. One that still has a note is let go,
// for settle_broken_batches to deal with.
int free_place(int db) {  // 0: none
  for (int place = 1; place <= most_notes; ++place) {
    if (!take_place(db, place)) continue;
    // Whether there is a note is all that matters, so one character is enough.
    char note[2] = "";
    if (!get_module_setting(db, notes_of, reserved_by, place, nullptr, note, 1)) return place;
    rcdunlok(db, key_of_place(db, place));
  }
  return 0;
}

// Gives which numbers are left over for good, or "".
std::string settle_reserved(int db, const std::string& note) {
  const std::vector<std::string> parts = get::split(note, '|');
  // Module, kind, station, first and last number; anything else isn't a note of this kind.
  if (parts.size() != 5) return "";
  const std::string &module = parts[0], &station = parts[2], &first = parts[3], &last = parts[4];
  // Checks that were filed have used up the beginning. Of 9003 to 9040 with all used up to 9019,
  // this finds 9020. The series goes on there if it can, and otherwise "9020 to 9040" is left
  // over.
  const std::string next = free_from(db, first, false);
  // Compared as numbers, since as text "10000" would come before "9999".
  const bool all_used = num_docno_to_long(next.c_str()) > num_docno_to_long(last.c_str());
  const number_series series{module.c_str(), std::atoi(parts[1].c_str())};
  if (next.empty() || all_used || give_back(db, series, station.c_str(), next, last)) return "";
  return next + " to " + last;
}

// The first number is that of the checks, or of direct deposits where the batch is for these alone.
number_series first_series(const pybatch_block& b) {
  const bool for_deposits = b.only.deposits.text() == "Y";
  return series_for(b.database, for_deposits ? paid_by::direct_deposit : paid_by::check);
}

// The batch -------------------------------------------------------------------------------------------------

struct given_numbers {
  std::string first, last;
  // Tells apart a number still to be used from one that a check has got. With 500 in `last`, the
  // next check gets 500 while this is set and 501 once it is cleared, if they are free.
  bool is_next = false;  // `last` is the number to begin with
  number_series series = {};
  std::string reserved = {};  // up to which no other station gives any
};

constexpr char already_paid[] = "Employee already paid for this period";

// Used in this order: is_sound and is_confirmed, which may still call it off, then
// reserve_numbers, run, return_numbers and tell. is_confirmed must come before the reserving, as
// declined lines get no number. `b` must stay the first member, because those behind it are
// initialized from it.
struct batch_filing {
  pybatch_block& b;
  const int db = b.database;
  const std::uint16_t day = b.at.check_date.day(), period_end = b.at.period_end.day();
  given_numbers numbers[most_kinds] = {};
  // An employee may have several checks in the batch. The second is compared with what the first
  // has left, not with what was seen when he was selected.
  std::map<mlDMA, pay_state> paid = {};    // employees, by this batch
  std::set<int> declined = {}, last = {};  // lines: without pay; of employees who leave
  std::vector<unpaid_employee> passed_over = {};
  std::string left_out = {};  // taxes whose employer's share has no account
  int filed = 0;
  int place = 0;  // of its note of reserved numbers

  bool is_sound();
  bool is_confirmed();
  void reserve_numbers();
  bool run();
  void return_numbers();
  void tell() const;

 private:
  void reserve(const number_series&, int count);
  bool note_reserved() const;
  std::string fault_of(int line);
  // A batch of time tickets may pay an employee more than once on a day.
  bool is_paid_already(const record_buffer* employee) const {
    return !b.rules.only_tickets && is_paid_on(day, employee);
  }
  std::string read_check(int line, paycheck&) const;
  std::string file_line(int line);
  composite_account cash_for(int way) const;
  bool write_check(int line, paycheck&, number_series, std::string& why);
  std::string free_number(const number_series&) const;
};

// Before anything is written --------------------------------------------------------------------------------

bool refuse_batch(const char* why, field where = {}) {
  // Gives false in any case, for the caller to pass on. Without a reason it just moves the cursor.
  current_pws()->raise(flag::jump);
  where.go();
  if (why) show_alert(alert::plain, why);
  return false;
}

bool period_is_open(const pybatch_block& b) {
  return !outside_period(b.at.check_date.day()) ||
         period_allows(b, "Document date is outside current period", "file", alert::plain);
}

// Whoever was told that an account is missing may have entered it since. All other settings stay those that
// the checks were computed by.
void take_missing_accounts(pybatch_block& b) {
  const record_ptr now(rcone(b.database, defaults::record));
  for (int n = occ_count_values(now.get(), defaults::value::accounts); n; --n)
    if (!occ_value(b.system_defaults, defaults::value::accounts, n))
      occ_put_value(b.system_defaults, defaults::value::accounts, n,
                    occ_value(now.get(), defaults::value::accounts, n));
}

// Stops at the first thing that is wrong, with the cursor there. Nothing is locked yet, so
// file_line looks at each check again when its turn comes.
bool batch_filing::is_sound() {
  const pay_fields& at = b.at;
  take_missing_accounts(b);
  if (b.refused.where) {
    b.refused.where.go(b.refused.line);
    return refuse_batch("Incorrect G/L account number");
  }
  if (!b.list->checks) return refuse_batch("There is no paycheck to file.");
  if (!list_is_current(b)) return false;
  if (!b.number_typed) include_deposits();  // others have filed meanwhile
  if (at.number.empty()) return refuse_batch("Blank check number is not allowed", at.number);
  // An offered number needs no test, since the first free one from there on is taken anyway.
  if (b.number_typed && number_is_used(db, at.number.text().c_str()))
    return refuse_batch("Check number has been used", at.number);
  if (!day || !period_end || period_end > day) return refuse_batch("Date error", at.check_date);
  for (int line = 1; line <= b.list->count(); ++line) {
    const std::string why = fault_of(line);
    if (why.empty()) continue;
    go_to_line(b, line);
    return refuse_batch(why.c_str());
  }
  if (ck_required()) return false;
  // Gathered by fault_of over all lines, so that it is told once and not for each check.
  tell_unposted_shares(left_out);
  return true;
}

// What the user can put right in the list, or by another date. Whom others have paid meanwhile is passed
// over.
std::string batch_filing::fault_of(int line) {
  const batch_line& of = (*b.list)[line];
  if (!of.employee) return "";
  // A net of zero passes here; is_confirmed asks about it.
  if (of.fault.empty() && of.net < 0)
    return "Check amount is less than zero. Correct all negative checks first";
  const record_ptr employee = read_of(db, T_EMPLOYEE, of.employee);
  // If the record has changed since, the employee isn't reported as paid here, which would hold up
  // the whole batch. write_check finds the change and passes over this one check.
  const bool is_as_seen = employee && pay_state_of(employee.get()) == of.seen;
  paycheck check;
  // A check that can't be read gives no fault here either, for the same reason: file_line will say
  // why it was left out.
  const std::string fault = !of.fault.empty()                               ? of.fault
                            : is_as_seen && is_paid_already(employee.get()) ? already_paid
                            : read_check(line, check).empty()               ? why_not_filed(check, &left_out)
                                                                            : "";
  return fault.empty() ? "" : name_of_employee(db, of.employee) + ": " + fault;
}

// Declining means different things. For a check on which something pays nothing, it calls off the
// filing and goes to that line. For a net of zero, it leaves out just that check. For a final
// paycheck, the check is filed but the employee isn't marked as leaving.
bool batch_filing::is_confirmed() {
  if (!period_is_open(b)) return false;
  for (int line = 1; line <= b.list->count(); ++line) {
    const batch_line& check = (*b.list)[line];
    const record_ptr employee = read_of(db, T_EMPLOYEE, check.employee);
    if (!employee) continue;
    const std::string name = name_of_employee(db, check.employee);
    const auto files_anyway = [&](const std::string& what) {
      return ask_yes_no(message::caution, (name + ": " + what + " - file anyway").c_str()) == 1;
    };
    paycheck_image image;
    b.list->read(line, image);
    const paycheck whole = check_in_image(image, check.marks, b.rules, employee.get());
    if (const std::string unpaid = what_pays_nothing(whole, employee.get());
        !unpaid.empty() && !files_anyway(unpaid)) {
      go_to_line(b, line);
      return false;
    }
    if (!check.net && !files_anyway("Check amount is less than or equal to zero")) declined.insert(line);
    // Without a check that is filed there is nothing to end his employment with.
    if (!image.is_final || declined.contains(line)) continue;
    const std::string leaves = "!!! Final paycheck for " + name + " !!! Terminate now";
    if (ask_yes_no(message::plain, leaves.c_str())) last.insert(line);
  }
  return true;
}

// One check -------------------------------------------------------------------------------------------------

// Behind the last one that the batch has given, or what the series offers.
std::string batch_filing::free_number(const number_series& series) const {
  // Three cases: nothing given yet, so the offer of the series counts; a first number that is set
  // but not used, which may be taken itself; or a number already given, behind which the search
  // goes on.
  const given_numbers& given = numbers[series.kind];
  const bool begins = given.last.empty() || given.is_next;
  return free_from(db, given.last.empty() ? offered_by(db, series) : given.last, !begins);
}

// The clerk prints his checks from the first number to the last: none of another station may lie between.
void batch_filing::reserve(const number_series& series, int count) {
  const char* station = get::global.station_code;
  given_numbers& given = numbers[series.kind];
  // A number that the user has typed may lie far from where the series stands, and the series has
  // to follow it.
  const bool begins_series = b.number_typed && given.is_next;
  const auto take = [&] {
    const std::string first = free_number(series);
    std::string last = first;
    // Used numbers are skipped and don't count: three checks from 9003 on, with 9004 used, reserve
    // 9003, 9005 and 9006, and `last` is 9006.
    for (int n = 1; n < count && !last.empty(); ++n) last = free_from(db, last, true);
    // Too few are free. Nothing is reserved then, and write_check looks for a number check by
    // check.
    if (last.empty()) return true;
    const auto goes_on_behind = [&](const std::string& number, bool however_far) {
      return series_filed(db, series.module, "no", series.kind, station, number.c_str(), however_far) != 0;
    };
    if (!goes_on_behind(first, begins_series) || (last != first && !goes_on_behind(last, true))) return true;
    given = {.last = first, .is_next = true, .series = series, .reserved = last};
    // In the same change as the series, so that a station that dies leaves no reserved numbers
    // without a note of them.
    return note_reserved();
  };
  all_or_nothing(db, [&] { return with_numbers_locked(db, take); });
}

void batch_filing::reserve_numbers() {
  number_series of_way[most_kinds];
  int wanted[most_kinds] = {};
  // Several ways of payment may end up with the same series.
  for (int way = paid_by::check; way < most_kinds; ++way) of_way[way] = series_for(db, way);
  // One that nobody has typed may have been given to others since it was shown.
  if (b.number_typed) numbers[first_series(b).kind] = {.last = b.at.number.text(), .is_next = true};
  for (int line = 1; line <= b.list->count(); ++line) {
    const record_ptr employee = read_of(db, T_EMPLOYEE, (*b.list)[line].employee);
    if (employee && !declined.contains(line)) ++wanted[of_way[way_of_payment(employee.get())].kind];
  }
  // The exchange sets the count to zero, so that a series shared by two ways is reserved once.
  // With 30 checks and 8 deposits in one series, the first turn reserves 38 and the second finds
  // 0.
  for (const number_series& series : of_way)
    if (const int count = std::exchange(wanted[series.kind], 0)) reserve(series, count);
}

// Writes the note anew for all series reserved so far. `last` still holds the first number here,
// as no check has been filed yet.
bool batch_filing::note_reserved() const {
  std::string all;
  for (const given_numbers& given : numbers)
    if (const number_series& of = given.series; !given.reserved.empty())
      all += (all.empty() ? "" : "\xFE") + std::string(of.module) + '|' + std::to_string(of.kind) + '|' +
             get::global.station_code + '|' + given.last + '|' + given.reserved;
  // Without a place the batch runs without a note, and true keeps the change from being undone.
  return !place || put_module_setting(db, notes_of, reserved_by, place, nullptr, all.c_str());
}

// What was reserved for checks that weren't filed.
void batch_filing::return_numbers() {
  // If 9003 to 9040 were reserved and 9030 was the last one given, the series goes on with 9031,
  // provided it still stands behind 9040. If no check got a number, the first one itself goes
  // back. The note is emptied in the same change.
  const auto settle = [&] {
    for (const given_numbers& given : numbers)
      if (!given.reserved.empty() && (given.is_next || given.last != given.reserved))
        give_back(db, given.series, get::global.station_code, free_from(db, given.last, !given.is_next),
                  given.reserved);
    return !place || put_module_setting(db, notes_of, reserved_by, place, nullptr, "");
  };
  all_or_nothing(db, [&] { return with_numbers_locked(db, settle); });
}

// Inside the change, with the numbers locked.
bool batch_filing::write_check(int line, paycheck& check, number_series series, std::string& why) {
  // Locked before it is compared, so that nobody can pay him between the comparison and the
  // writing.
  const record_ptr employee = lock_of(db, T_EMPLOYEE, check.employee);
  pay_state now = pay_state_of(employee.get());
  const auto by_us = paid.find(check.employee);
  // What his record must still say: what this batch left behind, or what was seen when he was
  // selected.
  const pay_state& before = by_us == paid.end() ? (*b.list)[line].seen : by_us->second;
  // An earlier check may have been put right: that matters where it has left too little for this one.
  if (now.limits != before.limits && lines_over_limit(db, check, nullptr).empty()) now.limits = before.limits;
  if (now != before) {
    // Finds out which reason to give. With the look of the record and the limits set equal, a
    // difference that remains lies in the last check, the checks of the month or the gross, so
    // somebody has paid him. If none remains, his record was edited.
    pay_state unpaid = now;
    unpaid.record = before.record;
    unpaid.limits = before.limits;
    why = unpaid == before ? "the employee's record has been changed. Select him again"
                           : "has been paid or changed by somebody else";
    return false;
  }
  // Asked just for the first check of this batch: after that he is paid on this day by the batch
  // itself.
  if (by_us == paid.end() && is_paid_already(employee.get())) {
    why = already_paid;
    return false;
  }
  // Chosen while the numbers are locked, and the check that uses it is written under the same
  // lock.
  check.number = free_number(series);
  if (check.number.empty()) {
    why = "there is no free check number";
    return false;
  }
  check.ends_employment = last.contains(line);
  record_ptr record(rcalc(db, get::global.tables[T_PY][db].number));
  // False at any step undoes the whole change. `why` stays empty then, and file_line looks for a
  // reason among the alerts.
  if (!rcwrt(db, record.get()) || !store_paycheck(db, check, b.rules, record.get(), nullptr)) return false;
  if (!rcwrtd(db, record)) return false;
  const bool begins_series = b.number_typed && numbers[series.kind].is_next;  // a new box of forms
  series_filed(db, series.module, "no", series.kind, get::global.station_code, check.number.c_str(),
               begins_series);
  return true;
}

// Deposits and cash may have accounts of their own, unless the user has named one for all.
composite_account batch_filing::cash_for(int way) const {
  return is_typed(b.at.cash) ? b.at.cash.account() : usual_cash(b, way);
}

// As it is to be filed. Gives why it can't be.
std::string batch_filing::read_check(int line, paycheck& check) const {
  // Builds the check from its image and the employee's record, with the typed deductions and taxes
  // put back. `check` is complete just when the result is empty.
  paycheck_image image;
  if (!b.list->read(line, image)) return "the check can't be read";
  const record_ptr employee = read_of(db, T_EMPLOYEE, image.employee);
  if (!employee) return "Can't read employee";
  check = check_in_image(image, (*b.list)[line].marks, b.rules, employee.get());
  (*b.list)[line].typed_over.keep_in(check);
  check.typed_taxes = (*b.list)[line].typed_taxes;
  const record_ptr ticket = read_of(db, T_TICKET, check.ticket);
  paycheck_image now;
  image_marks marks;
  // Put into an image a second time to compare it with the one kept: if the ticket looks different
  // or the sums differ, what would be filed isn't what the user has seen.
  put_into_image(check, b.rules, now, marks);
  const bool same_ticket = marks.ticket_look == (*b.list)[line].marks.ticket_look;
  if (!same_ticket || !same_sums(image, now)) return "the time ticket has been changed";
  check.paid_by = way_of_payment(employee.get());
  check.check_day = day;
  // A check from a time ticket has the period of its ticket, any other one that of the screen.
  check.period_end = ticket ? day_in(ticket.get(), timeticket::fixed::last_day) : period_end;
  // After paid_by, which decides the account.
  check.cash = cash_for(check.paid_by);
  complete_accounts(check, {.centres = {get::global.default_centre}});
  return "";
}

// Gives why it isn't filed.
std::string batch_filing::file_line(int line) {
  paycheck check;
  // Tested again although is_sound has done so, because time has passed with questions and with
  // the checks before this one.
  std::string why = read_check(line, check);
  if (why.empty()) why = why_not_filed(check);
  if (!why.empty()) return why;

  const number_series series = series_for(db, check.paid_by);
  // Gathers the alerts that come up during the writing. The last one gives the reason where
  // write_check has given none.
  held_alerts notes;
  const auto file = [&] {
    // Emptied at the start, so that no reason is left over from an earlier attempt.
    why.clear();
    return with_numbers_locked(db, [&] { return write_check(line, check, series, why); });
  };
  // A ticket that is being edited at another station isn't touched, and its check is passed over.
  const bool ticket_is_free = !check.ticket || !is_edited_elsewhere(db, check.ticket);
  const bool written = ticket_is_free && all_or_nothing(db, file);
  if (!written && why.empty()) why = notes.texts.empty() ? "it can't be written" : notes.texts.back().second;
  notes.texts.clear();
  if (!written) return why;

  // Changed after the writing has succeeded: a check that failed leaves its number to the next
  // one.
  given_numbers& given = numbers[series.kind];
  if (given.first.empty()) given.first = check.number;
  given.last = check.number;
  given.is_next = false;
  // Read again after the filing, as the filed check has changed the record. His next check in this
  // batch is compared with this.
  paid[check.employee] = pay_state_of(read_of(db, T_EMPLOYEE, check.employee).get());
  return "";
}

// All of them -----------------------------------------------------------------------------------------------

// False: the user has stopped it.
bool batch_filing::run() {
  progress so_far;
  // A key pressed before the run doesn't count.
  reset_ctrlc();
  for (int line = 1; line <= b.list->count(); ++line) {
    const mlDMA employee = (*b.list)[line].employee;
    if (!employee) continue;
    // Asked between two checks, so that stopping leaves the filed ones whole.
    if (ctrlc()) {
      if (ask_yes_no(message::caution, "^C interrupt - abort")) return false;
      reset_ctrlc();
    }
    const std::string why = declined.contains(line) ? "no pay" : file_line(line);
    filed += why.empty();
    // A check that fails doesn't stop the run; it is listed at the end with its reason.
    if (!why.empty()) passed_over.push_back({name_of_employee(db, employee), why});
    so_far.tell("Filing... " + std::to_string(line) + " of " + std::to_string(b.list->count()));
  }
  return true;
}

void batch_filing::tell() const {
  constexpr const char* headings[most_kinds] = {
      nullptr, "Regular check numbers:", "Direct deposit check numbers:", "Cash pay check numbers:"};
  std::string text = "These check numbers were assigned. Write them down.";
  for (int kind = paid_by::check; kind < most_kinds; ++kind)
    if (const given_numbers& given = numbers[kind]; !given.first.empty())
      text += std::string("\r\r") + headings[kind] + "\rStarting: " + given.first +
              "          Ending: " + given.last;
  if (filed) show_alert(alert::plain, text.c_str());
  tell_names("Not filed:", passed_over);
}

// For a screen that has called this one.
void note_numbers(const given_numbers& given) {
  PWS* task = current_pws();
  text_copy_max(task->filed_number[0], given.first.c_str(), sizeof task->filed_number[0] - 1);
  text_copy_max(task->filed_number[1], given.last.c_str(), sizeof task->filed_number[1] - 1);
  task->filed_state = !given.first.empty();
}

}

// An empty number doesn't count as used. Where numbers are shared, other checks are searched too.
bool number_is_used(int db, const char* number) {
  const bool shared = get::global.company_flags & company_bit::shared_check_numbers;
  return *number && (index_cursor(db, py::table, py::index::number).is(number).first() ||
                     (shared && get::find_exact(T_CD, cd::index::number, number)));
}

int include_deposits() {
  pybatch_block& b = batch_screen();
  const number_series series = first_series(b);
  // A typed number stays while the kind of series is the same. If the batch changes between checks
  // and deposits with a series of their own, the number is replaced by what the other series
  // offers and no longer counts as typed.
  if (b.number_typed && b.number_kind == series.kind) return 0;
  b.number_kind = series.kind;
  b.at.number.put(offered_by(b.database, series));
  b.number_typed = false;
  return 0;
}

void settle_broken_batches(const pybatch_block& b) {
  const int db = b.database;
  std::vector<std::string> left_over;
  for (const module_setting& note : module_settings(db)) {
    // A place that can be locked has no running batch, so its note was left by one that broke off.
    if (note.module != notes_of || note.key != reserved_by || !take_place(db, note.kind)) continue;
    std::vector<std::string> found;
    const auto settle = [&] {
      found.clear();
      for (const std::string& range : get::split(note.value, '\xFE'))
        if (const std::string left = settle_reserved(db, range); !left.empty()) found.push_back(left);
      return put_module_setting(db, notes_of, reserved_by, note.kind, nullptr, "") != 0;
    };
    // If the change fails, nothing is told and the note stays for another time.
    if (all_or_nothing(db, [&] { return with_numbers_locked(db, settle); }))
      left_over.insert(left_over.end(), found.begin(), found.end());
    rcdunlok(db, key_of_place(db, note.kind));
  }
  tell_names("A payroll batch broke off. These check numbers were set aside for it, and nobody uses them:",
             left_over);
}

int file_batch() {
  pybatch_block& b = batch_screen();
  PWS* task = current_pws();
  char answer[10] = "";
  task->raise(flag::jump);
  batch_filing batch{b};
  if (!batch.is_sound()) return 0;
  // Anything but YES leaves the batch as it is.
  if (!ask_text(message::plain, "File now? ({YES}/{NO})", 0, 0, answer, "YESNO", 3) ||
      text_compare(answer, "YES"))
    return 0;
  if (!batch.is_confirmed()) return 0;
  bool done = false;
  // Taken before the numbers are reserved and unlocked after they are returned. In between, the
  // lock tells other stations that the batch is alive.
  batch.place = free_place(b.database);
  in_one_run([&] {
    batch.reserve_numbers();
    done = batch.run();
    // Also after the user has stopped the run, as numbers may be left over then.
    batch.return_numbers();
    return true;
  });
  if (batch.place) rcdunlok(b.database, key_of_place(b.database, batch.place));
  // Noted and told before begin_batch starts a new batch on the same screen.
  note_numbers(batch.numbers[paid_by::check]);
  batch.tell();
  begin_batch(b);
  if (!done) quit_batch();
  return 0;
}

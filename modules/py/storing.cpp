// What must hold before a check is filed or undone, the last questions, and the change itself.
#include <utility>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "probe/probe.h"
#include "py.h"
#include "screen/screen.h"
#include "tables/name.h"
#include "tables/timeticket.h"
#include "tables/tj.h"

namespace {

constexpr std::uint32_t voided = py::flags::voided;

// False also without a stored check.
bool is_check_of(const record_buffer* stored, mlDMA employee) {
  return occ_value(stored, py::value::employee, 1) == employee;
}

std::uint32_t flags_of(const record_buffer* check) {
  return static_cast<std::uint32_t>(fixed_int(check, py::fixed::flags));
}

bool void_allows(const py_block& b) {
  // Two cases with two answers: a check stored as void can't be changed by filing at all, while a
  // void flag that was only typed is turned away because voiding has a key of its own, which also
  // takes the posting back.
  const bool stored_void = flags_of(b.working_record) & voided;
  if (stored_void) return refuse_filing("Can't alter voided document");
  const bool typed_void = flags_from_text(b.at.flags.text().c_str()) & voided;
  return !typed_void || refuse_filing("You must use F8 to void a document", b.at.flags);
}

bool change_confirmed(const py_block& b) {
  if (!b.stored_loaded) return true;
  constexpr std::uint32_t out_of_hand = py::flags::printed | py::flags::reconciled;
  if (flags_of(b.working_record) & out_of_hand &&
      !ask_yes_no(message::caution, "Check has been printed or reconciled - proceed with change"))
    return false;
  return may_change_exported(b);
}

bool head_is_complete(const py_block& b) {
  const pay_fields& at = b.at;
  if (ck_required()) return refuse_filing(nullptr);
  if (b.name_refused || !at.name.link() || !b.employee) return refuse_filing("Name error", at.name);
  if (is_refused(b.refused, "Account error")) return false;
  if (!at.check_date.day()) return refuse_filing("Date error", at.check_date);
  return !at.number.empty() || refuse_filing("Blank check number is not allowed", at.number);
}

// The limits of the year know nothing of a check that another station has filed or put right since. Amounts
// of a stored one that weren't computed anew don't go by them.
bool was_paid_since(const py_block& b, std::uint16_t check_day) {
  const bool was_computed = !b.doc_address || b.follows;
  return was_computed && look_of_other_checks(b, check_day) != b.totals_look;
}

// Whoever was told that a tax table has no rates may have entered them since. He sees the taxes before he
// files.
bool has_tax_rates(py_block& b) {
  if (!*b.fault) return true;
  // Copied, because compute_check may write another text into b.fault, and the two are compared
  // below.
  const std::string told = b.fault;
  compute_check(b);
  // Filing stops even though nothing is missing any more: the user has to see the new amounts
  // before they are booked. When he files once more, the first line lets him pass.
  if (!*b.fault) return refuse_filing("The tax rates are known now. These are the new amounts.");
  return refuse_filing(told == b.fault ? b.fault : nullptr);  // another fault was told by now
}

// Somebody may have corrected the time ticket since the taxes were reckoned. False: they are new now, and to
// be looked at first.
bool fits_ticket(py_block& b, const paycheck& check) {
  constexpr char changed[] = "The time ticket has been changed. These are the new amounts.";
  if (b.doc_address) {
    if (b.was_asked || pays_what_it_did(b.database, b.working_record, b.stored_tj)) return true;
    compute_check(b);
    // Where the amounts don't follow, the check keeps those it had and filing goes on. Where they
    // do, they are new, and he has to look at them first.
    return !b.follows || refuse_filing(changed);
  }
  const bool is_his = !check.ticket || is_ticket_of(b.database, check.name, check.ticket);
  if (is_his && look_of_ticket(check) == b.ticket_look) return true;
  if (is_his)
    b.at.ticket.put_linked(std::to_string(check.ticket_pay), check.ticket);
  else
    b.at.ticket.clear();
  compute_check(b);
  return refuse_filing(changed);
}

// Tax tables give nothing back for wages that are taken back: the employee would have paid for them twice.
void tell_taxes_stay(const paycheck& check) {
  const bool gives_back = std::ranges::any_of(
      check.taxes, [](const paycheck_tax& tax) { return tax.withheld < 0 || tax.employer < 0; });
  // Say -200.00 is taxable and 0.00 is free: that is less, and with no negative tax on the check
  // the user is told. A single tax of -10.00 keeps this quiet. It only tells; filing goes on.
  if (check.sums.taxable_gross >= free_of(check.sums, FC) || gives_back) return;
  show_alert(alert::plain,
             "This check takes wages back, but not the taxes on them.\r"
             "Type on \"Taxes\" what goes back, as -10.00, or change the check that was wrong.");
}
}

bool check_paycheck(document_block& base) {
  py_block& b = py_of(base);
  // The order goes from what needs no reckoning to what does. A step that brings new amounts
  // refuses, so that nothing is filed that the user hasn't seen. The questions come last, when no
  // other refusal is left.
  if (!head_is_complete(b) || !void_allows(b) || !has_tax_rates(b)) return false;
  paycheck check = check_on_screen(b);
  if (!fits_ticket(b, check)) return false;
  if (was_paid_since(b, check.check_day)) {
    compute_check(b);
    return refuse_filing("This employee has just been paid. These are the new amounts.");
  }
  if (is_paid_otherwise(b))
    return refuse_filing(
        "The employee's record or the System Defaults have been changed.\r"
        "These are the new amounts.");
  // Read again, since fits_ticket may have run compute_check and still let the check pass.
  check = check_on_screen(b);
  // Catches a net field that lags behind the lines: lines that come to 750.00 beside a net of
  // 740.00 are refused. store_check compares the two once more.
  if (check.net != b.at.net.number()) return refuse_filing("The net pay isn't what its lines come to.");
  if (const std::string why = why_not_filed(check); !why.empty()) return refuse_filing(why.c_str());
  if (!change_confirmed(b)) return false;
  tell_taxes_stay(check);
  const auto files_anyway = [](const std::string& what) {
    return ask_yes_no(message::caution, (what + " - file anyway").c_str()) == 1;
  };
  const std::string unpaid = what_pays_nothing(check, read_of(b.database, T_EMPLOYEE, b.employee).get());
  if (!unpaid.empty() && !files_anyway(unpaid)) return false;
  return check.net > 0 || files_anyway("Check amount is less than or equal to zero");
}

// The last questions ----------------------------------------------------------------------------------------

namespace {

bool pays_wages(const paycheck& check) {
  constexpr std::uint32_t wages =
      pay_kind::salary | pay_kind::overtime | pay_kind::other | pay_kind::piecework;
  return check.ticket || std::ranges::any_of(check.wages, [](const wage_line& line) {
           // A regular line has no bit of `any` in its kind and needs hours as well as a rate: 40
           // hours at 15.00 are wages, 40 hours without a rate aren't.
           const bool regular = !(line.kind & pay_kind::any) && line.has_hours && line.rate;
           return regular || line.kind & wages;
         });
}

std::string printed_name(const py_block& b) {
  const record_ptr name = read_of(b.database, T_NAME, b.at.name.link());
  return text_in(name.get(), name::text::name);
}

void ask_whether_it_counts(py_block& b, const paycheck& check) {
  b.counts_in_month =
      pays_wages(check) || ask_yes_no(message::plain,
                                      "This check has no wages or salary. Should this employee's\n"
                                      "\"Checks this month\" counter be incremented");
}

void ask_whether_he_leaves(py_block& b, const paycheck& check) {
  const std::string last = "!!! Final paycheck for " + printed_name(b) + " !!! Terminate now";
  // Without the final mark nobody is asked, and an answer given for an earlier check is cleared.
  // leaves_with looks at the answer again when the check is stored.
  b.terminates = check.is_final && ask_yes_no(message::plain, last.c_str());
}

// For the next check of this day. Whoever corrects those of the last one means both.
void keep_dates(py_block& b, const paycheck& check) {
  const record_buffer* stored = b.working_record;
  const bool is_last = is_check_of(stored, b.paid_last) && day_in(stored, py::fixed::check_date) == b.paid_on;
  // A correction changes the dates on offer only if it is of the check filed last: the same
  // employee and the same day. An older check that is put right leaves them alone.
  if (b.doc_address && !is_last) return;
  b.paid_on = check.check_day;
  b.paid_up_to = check.period_end;
  b.paid_last = check.employee;
  // Left alone by a correction, so one made on the day after doesn't bring yesterday's dates back
  // on offer.
  if (!b.doc_address) b.paid_today = b.today_day;
}

void tell_left_out(py_block& b, const paycheck& check) {
  std::string left_out;
  why_not_filed(check, &left_out);
  if (left_out.empty() || b.told_left_out) return;
  b.told_left_out = true;
  tell_unposted_shares(left_out);
}

std::string year_of(std::uint16_t day) {
  char date[12] = "";
  date_day_to_mmddyyyy(day, date);
  return date + 4;  // behind month and day
}
std::string year_of(const py_block& b) { return year_of(day_in(b.working_record, py::fixed::check_date)); }
std::string next_makes_up(const py_block& b) {
  return "The employee's next paycheck of " + year_of(b) + " makes up for that.";
}

// An amount was typed that other checks leave no room for, as when pay of earlier months is entered late.
void tell_typed_over_limit(const py_block& b, const paycheck& check) {
  if (!b.typed_over.amounts.any()) return;
  const std::string over = lines_over_limit(b.database, check, b.working_record);
  if (!over.empty())
    show_alert(alert::plain, ("With this check, there is more than the limit for " + over +
                              ".\rLower that line here, or on another of the employee's checks.")
                                 .c_str());
}

// It comes back as it was paid. Only the user knows whether its replacement stays, too.
void tell_limits_reached_since(py_block& b) {
  const std::string over = lines_over_limit(b.database, b.working_record);
  if (!over.empty())
    show_alert(alert::plain, ("With this check, there is more than the limit for " + over +
                              ".\rLower that line when the check stands again.")
                                 .c_str());
  tax_set taxes = taxes_due_otherwise(b.database, b.rules, b.working_record, b.stored_tj);
  const open_taxes open = taxes_left_open(b.database, b.rules, b.working_record, b.stored_tj, true);
  if (taxes.none()) taxes = open.for_good;
  if (taxes.none()) return;
  // Settled means that the next check makes up for it: nothing is open for good, and each tax
  // named is among those still open. With two taxes due and only one of them in open.all, the
  // other is left over, and this check comes up again.
  const bool is_settled = open.for_good.none() && (taxes & ~open.all).none();
  if (!is_settled) b.settles_year = b.doc_address;
  show_alert(alert::plain,
             ("Other paychecks have counted toward the year's limits since: " + tax_names(taxes) + ".\r" +
              (is_settled ? next_makes_up(b)
                          : "This one comes up again. Let its amounts be recomputed, and file it."))
                 .c_str());
}

// Another employee's by now, or another year's.
bool counts_elsewhere(const py_block& b, const paycheck& check) {
  return !is_check_of(b.working_record, check.employee) || year_of(check.check_day) != year_of(b);
}

// The stored check goes from its employee's year. Where there is no next one, an earlier one comes up.
void tell_limits_counted_on_it(py_block& b) {
  const open_taxes open = taxes_left_open(b.database, b.rules, b.working_record, b.stored_tj, false);
  if (open.all.none()) return;
  if (open.for_good.any()) b.settles_year = check_that_settles(b.database, b.working_record, open);
  const std::string way_out = b.settles_year
                                  ? "Another paycheck of " + year_of(b) +
                                        " comes up next. Let its amounts be recomputed, and file it."
                                  : next_makes_up(b);
  show_alert(alert::plain, ("Later paychecks have counted this one toward the year's limits: " +
                            tax_names(open.all) + ".\r" + way_out)
                               .c_str());
}

mlDMA payer_of(const py_block& b, const record_buffer* ticket) {
  const bool paid = fixed_int(ticket, timeticket::fixed::flags) & timeticket::flags::paid;
  // The address in a ticket counts only while its flag says paid. 0 means that no check holds it,
  // or that there is no ticket or no stored check.
  return ticket && paid && b.working_record ? occ_value(ticket, timeticket::value::paycheck, 1) : 0;
}

}

bool prepare_paycheck(document_block& base, deed what) {
  py_block& b = py_of(base);
  b.reopens_ticket = false;
  b.settles_year = 0;
  // Remembered for tell_limits_still_open, which runs after the filing. Only a stored check whose
  // amounts followed is of interest there; for the rest it is 0.
  b.computed = what == deed::file && b.follows ? b.doc_address : 0;
  if (what == deed::file) {
    const paycheck check = check_on_screen(b);
    // For a stored check the mark can only be added: wages turn it on, and without wages it stays
    // as it was.
    if (b.doc_address)
      b.counts_in_month |= pays_wages(check);  // it may have been filed without, by mistake
    else
      ask_whether_it_counts(b, check);
    if (!is_check_of(b.working_record, check.employee)) ask_whether_he_leaves(b, check);
    keep_dates(b, check);
    tell_left_out(b, check);
    tell_typed_over_limit(b, check);
    if (!b.doc_address) return true;
    if (counts_elsewhere(b, check)) tell_limits_counted_on_it(b);
    probe_note(b.employee, year_of(b).c_str());  // his totals of that year are made anew
    return true;
  }
  const mlDMA address = occ_value(b.working_record, py::value::time_ticket, 1);
  const record_ptr ticket = address ? read_of(b.database, T_TICKET, address) : nullptr;
  const mlDMA by = payer_of(b, ticket.get());
  // Two refusals stand before anything is told or asked: a ticket that another check has paid
  // meanwhile would be paid twice, and one that was changed wouldn't come to the amounts in the
  // old journal.
  if (what == deed::unvoid && by && by != b.doc_address) {
    show_alert(alert::plain, "Its time ticket has been paid by another paycheck since.");
    return false;
  }
  if (what == deed::unvoid && !pays_what_it_did(b.database, b.working_record, b.stored_tj)) {
    show_alert(alert::plain, "Its time ticket has been changed since. Make a new paycheck.");
    return false;
  }
  if (what == deed::unvoid) tell_limits_reached_since(b);
  const bool stands = !(flags_of(b.working_record) & voided);
  // A check that is void already counts toward no limit, so deleting it leaves nothing to tell.
  if (what != deed::unvoid && stands) tell_limits_counted_on_it(b);
  // Asked only while the ticket names this check as its payer. unpost_check carries the answer
  // out.
  if (what != deed::unvoid && by == b.doc_address && ticket)
    b.reopens_ticket = ask_yes_no(message::caution, "Reopen the timeticket for this paycheck");
  return true;
}

// A check that was put right may leave more than a single other one can make up for: where there is no next
// one, they come up one after the other, from the last one back.
void tell_limits_still_open(py_block& b) {
  const record_ptr filed = read_of(b.database, T_PY, std::exchange(b.computed, 0));
  const std::uint16_t day = day_in(filed.get(), py::fixed::check_date);
  if (!filed || b.settles_year) return;
  const record_ptr journal = read_of(b.database, T_TJ, occ_value(filed.get(), py::value::journal, 1));
  const open_taxes open = taxes_left_open(b.database, b.rules, filed.get(), journal.get(), true);
  if (open.for_good.none()) return;
  // check_that_settles is told whether the check just filed is the one that came up last, so that
  // it can go on from there. Reading came_up empties it as well.
  const bool came_up = head_of(filed.get())->address == std::exchange(b.came_up, 0);
  b.settles_year = check_that_settles(b.database, filed.get(), open, came_up);
  std::string way_out =
      "Another paycheck of that year comes up next. Let its amounts be recomputed, and file it.";
  if (b.changed)  // a copy is on the screen
    way_out = "Let the amounts of another paycheck of that year be recomputed, and file it.";
  // Stands behind the line about a copy because it has to win: where no check was found, there is
  // none to recompute.
  if (!b.settles_year) way_out = "Type them on one of the employee's paychecks of that year.";
  const std::string told =
      "By the limits of " + year_of(day) + ", taxes are still open: " + tax_names(open.for_good) + ".\r";
  show_alert(alert::plain, (told + way_out).c_str());
}

std::vector<mlDMA> linked_records(const document_block& base) {
  const py_block& b = py_of(base);
  std::vector<mlDMA> all;
  // Both sides are listed, what the screen names now and what the stored check names, since filing
  // may move the check from one employee or ticket to another. Zeros are left out; an unchanged
  // employee is in the list twice.
  for (const mlDMA each :
       {b.employee, b.at.ticket.link(), occ_value(b.working_record, py::value::employee, 1),
        occ_value(b.working_record, py::value::time_ticket, 1)})
    if (each) all.push_back(each);
  return all;
}

// The change ------------------------------------------------------------------------------------------------

// The answer about an employee's check holds as long as that stays his last one.
static bool leaves_with(const paycheck& check, const filing& f) {
  const py_block& b = py_of(f.notes);
  // A new check, or one that came from another employee, goes by the answer and the final mark.
  // One that was his already also has to pass leaves_again.
  return b.terminates && check.is_final &&
         (!is_check_of(f.old_record.get(), check.employee) ||
          leaves_again(b.database, f.old_record.get(), check.employee));
}

// Somebody may have filed another check of the employee while a question stood.
static bool limits_are_as_computed(const filing& f) {
  const py_block& b = py_of(f.notes);
  if (!was_paid_since(b, b.at.check_date.in(f.screen.get()).day())) return true;
  show_alert(alert::plain, "This employee has just been paid.");
  return false;
}

bool store_check(filing& f) {
  const py_block& b = py_of(f.notes);
  if (b.put_right.withholding && is_check_of(f.old_record.get(), b.employee) &&
      !put_paid_ticket_right(b.database, read_of(b.database, T_EMPLOYEE, b.employee).get(),
                             f.old_record.get()))
    return false;
  paycheck check = check_on_screen(b, f.screen.get());
  // The check is built from f.screen, and so is the net it is compared with. They differ if the
  // ticket comes to something else than when check_paycheck looked.
  if (check.net != b.at.net.in(f.screen.get()).number()) {
    show_alert(alert::plain, "The time ticket has been changed.");
    return false;
  }
  // A stored check is left out here, because unpost_check asks the same before it takes the old
  // posting back.
  if (!b.doc_address && !limits_are_as_computed(f)) return false;
  b.typed_over.keep_in(check);
  check.number = f.number;
  // Filed again for the same employee, a check keeps how it was paid and the terms stored with it.
  // Deductions or withholding that were put right in his record since aren't copied from the old
  // one. For another employee none of this is carried over.
  if (is_check_of(f.old_record.get(), check.employee)) {
    check.paid_by = static_cast<int>(number_in(f.old_record.get(), py::text::paid_by));
    column(f.old_record.get(), py::text::usual_pay).put_into(f.record.get(), py::text::usual_pay);
    if (!b.put_right.deductions)
      for (const int field : {py::text::formulas, py::text::deduction_terms})
        column(f.old_record.get(), field).put_into(f.record.get(), field);
    if (!b.put_right.withholding)
      column(f.old_record.get(), py::text::withholding).put_into(f.record.get(), py::text::withholding);
  }
  put_account_in(f.record.get(), py::value::usual_wages, b.wages_then);
  check.ends_employment = leaves_with(check, f);
  composite_account usual;
  // Part 0, the account itself, stays empty. Part 1 comes from behind(0), part 2 from behind(1),
  // and so on; complete_accounts gets them to fill in what the check's accounts leave out.
  for (int n = 1; n < usual.parts; ++n) usual[n] = b.at.centre.in(f.screen.get()).behind(n - 1).link();
  complete_accounts(check, usual);
  // Standing again after a void isn't a change, so that doesn't set the flag.
  if (f.refiling() && !f.unvoiding) check.flags |= py::flags::refiled;
  // Only a ticket that the check has given up is opened again. One that is on both the old and the
  // new check stays as it is.
  const mlDMA old_ticket = occ_value(f.old_record.get(), py::value::time_ticket, 1);
  if (old_ticket && old_ticket != check.ticket && !reopen_ticket(b.database, f.old_record.get()))
    return false;
  // release() hands the journal over; f.journal doesn't own it any more.
  return store_paycheck(b.database, check, b.rules, f.record.get(), f.journal.release());
}

bool unpost_check(filing& f, undo what) {
  const py_block& b = py_of(f.notes);
  // Has to come first: once the old posting is taken back, refusing would be too late.
  if (what == undo::refile && !limits_are_as_computed(f)) return false;
  if (!take_back_paycheck(b.database, f.old_record.get())) return false;
  // On a refile the ticket is left to store_check, which can tell whether the check names another
  // one now. A void leaves the ticket alone unless the user wanted it reopened. Other undos go on
  // to the last line whatever he answered, and the answer is passed on there.
  if (what == undo::refile || (what == undo::void_it && !b.reopens_ticket)) return true;
  return reopen_ticket(b.database, f.old_record.get(), !b.reopens_ticket);
}

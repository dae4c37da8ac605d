/*
 * Copies a paycheck into the fixed-size columns of a paycheck_image with its image_marks, and
 * builds a paycheck again from the two. put_into_image clears both targets and runs the put_
 * helpers, which share one filler that keeps the first thing that did not fit. check_in_image
 * starts from begin_paycheck, lays the stored lines, taxes and accounts over the result, and ends
 * with total_paycheck. Both directions go through the same tables and column helpers, so a column
 * is written and read at the same place.
 */
#include "image.h"

#include "bookkit/bookkit.h"
#include "modules/paying/paying.h"

namespace {

using word = paycheck_image::word;

// Where the taxes stand.
struct tax_words {
  payroll_tax tax;
  // Null where the image has no column for that side; both loops over tax_places test for it
  // before they use the pointer.
  word paycheck_image::*withheld;
  word paycheck_image::*employer;
};
constexpr tax_words tax_places[] = {
    {FI, &paycheck_image::federal, nullptr},
    {EI, &paycheck_image::credit, nullptr},
    {FC, &paycheck_image::fc, &paycheck_image::fc_employer},
    {ME, &paycheck_image::me, &paycheck_image::me_employer},
    {FC3, nullptr, &paycheck_image::fc3},
    {NV, &paycheck_image::state, nullptr},
    {SD, &paycheck_image::sd, &paycheck_image::sd_employer},
    {SU, &paycheck_image::su, &paycheck_image::su_employer},
    {OT1, &paycheck_image::ot1, &paycheck_image::ot1_employer},
    {OT2, &paycheck_image::ot2, &paycheck_image::ot2_employer},
    {LI, &paycheck_image::local, nullptr},
};
// The position here is the index in image.exempt: FI goes to slot 0 and LI to slot 7. A change of
// order moves the amounts to other slots. OT1 and OT2 have no slot.
constexpr payroll_tax exempt_order[] = {FI, FC, ME, FC3, NV, SD, SU, LI};

// Tax tables may name accounts of their own for these.
struct tax_accounts {
  payroll_tax tax;
  // Points to three accounts in a row inside the image: the tax's account, then owed, then cost.
  composite_account* in_image;
};
// The pointers lead into the image passed in, so writing through them changes it, and they last
// only as long as it does. OT1 has other_tax_accounts 0 to 2, OT2 has 3 to 5.
std::array<tax_accounts, 3> accounts_in(paycheck_image& image) {
  return {{{SD, image.sd_accounts}, {OT1, image.other_tax_accounts}, {OT2, image.other_tax_accounts + 3}}};
}

// Carries the fault through all the put_ helpers. Filling goes on after a fault, so the caller has
// to look at it at the end.
struct filler {
  std::string fault = {};

  // Only the first fault is kept; later ones may just follow from it.
  void fail(const std::string& what) {
    if (fault.empty()) fault = what;
  }
  word number(amount value) {
    // An amount that changes when cast to a word does not fit. The cut value is still returned,
    // and only the fault tells that it is wrong.
    if (value != static_cast<word>(value)) fail("an amount that is too large");
    return static_cast<word>(value);
  }
  // Cuts longer text without a fault, for text that may be shortened. One place in the array stays
  // back for the terminator.
  template <std::size_t room>
  void text(char (&to)[room], const std::string& from) {
    text_copy_max(to, from.c_str(), room - 1);
  }
  // For codes that would mean something else when cut. With room for 4, three letters pass and
  // four are a fault, since the terminator needs the last place.
  template <std::size_t room>
  void whole_text(char (&to)[room], const std::string& from, const char* what) {
    if (from.size() >= room) fail(what);
    text(to, from);
  }
  // Exactly `most` lines still fit. On false the caller must not write its columns, as the index
  // would run past their end.
  bool holds(std::size_t lines, std::size_t most, const char* what) {
    if (lines > most) fail("more than " + std::to_string(most) + " " + what);
    return lines <= most;
  }
};

void put_wages(const paycheck& check, const pay_rules& rules, paycheck_image& image, image_marks& marks,
               filler& to) {
  if (!to.holds(check.wages.size(), most_pay_lines, "wage lines")) return;
  std::size_t n = 0;
  for (const wage_line& line : check.wages) {
    image.hours[n] = to.number(line.hours);
    image.rate[n] = to.number(shown_rate(rules, line.rate));
    // Only lines with a deduction number store their pay here; the others get 0. take_wages does
    // not read this column.
    image.formula_pay[n] = line.deduction ? to.number(line.pay()) : 0;
    image.wage_by[n] = static_cast<std::int16_t>(line.deduction);
    image.wage_account[n] = line.account;
    to.whole_text(image.kind[n], letters(line.kind), "a wage line with too many letters");
    to.whole_text(image.line_code[n], line.line_code, "a line code that is too long");
    to.text(image.description[n], line.description);
    marks.has_hours[n] = line.has_hours;
    marks.taken_over[n] = line.taken_over;
    marks.hours_typed[n] = line.hours_typed;
    marks.rate_typed[n] = line.rate_typed;
    ++n;
  }
}

void put_shares(const paycheck& check, paycheck_image& image, image_marks& marks, filler& to) {
  if (!to.holds(check.distribution.size(), most_shares, "accounts for the wages")) return;
  std::size_t n = 0;
  for (const distribution_line& line : check.distribution) {
    image.share[n] = to.number(line.value);
    image.share_account[n] = line.account;
    // The index moves on only here, after every column of this share has used it.
    marks.by_hand[n++] = line.by_hand;
  }
}

// The columns of one kind of deduction.
struct deduction_columns {
  // Each pointer is the first element of a column in the image, and one index picks the same line
  // in all four.
  word* value;
  std::int16_t* by;
  composite_account* owed;
  char (*code)[4];
};

void put_deductions(const std::vector<deduction_line>& lines, const deduction_columns& at, const char* what,
                    filler& to) {
  if (!to.holds(lines.size(), most_pay_lines, what)) return;
  std::size_t n = 0;
  for (const deduction_line& line : lines) {
    at.value[n] = to.number(line.value);
    at.by[n] = static_cast<std::int16_t>(line.deduction);
    at.owed[n] = line.owed;
    to.whole_text(at.code[n++], line.year_end_code, "a year-end code that is too long");
  }
}

deduction_columns before_tax_in(paycheck_image& i) {
  return {i.before_tax, i.before_tax_by, i.before_tax_account, i.before_tax_code};
}
deduction_columns after_tax_in(paycheck_image& i) {
  return {i.after_tax, i.after_tax_by, i.after_tax_account, i.after_tax_code};
}
deduction_columns employer_in(paycheck_image& i) {
  return {i.employer, i.employer_by, i.employer_owed, i.employer_code};
}

// These totals are for readers of the image. check_in_image does not take them back but calls
// total_paycheck.
void put_sums(const paycheck& check, paycheck_image& image, filler& to) {
  const pay_sums& sums = check.sums;
  image.gross = to.number(check.wages_paid + check.ticket_pay);
  image.net = to.number(check.net);
  image.ticket_pay = to.number(check.ticket_pay);
  image.prepaid = to.number(sums.prepaid);
  image.reimbursement = to.number(sums.reimbursement);
  image.before_tax_total = to.number(sums.before_tax);
  image.after_tax_total = to.number(sums.after_tax);
  for (std::size_t n = 0; n < std::size(exempt_order); ++n)
    image.exempt[n] = to.number(free_of(sums, exempt_order[n]));
  for (std::size_t n = 0; n < sums.plans.size(); ++n) image.plans[n] = to.number(sums.plans[n]);
}

// `complete` adds what only this kind of line has.
template <class Complete>
std::vector<deduction_line> deductions_in(const deduction_columns& from, const Complete& complete) {
  std::vector<deduction_line> lines;
  for (int n = 0; n < most_pay_lines; ++n) {
    // A zero amount marks an empty slot, so gaps close up: amounts 500, 0, 200 give two lines, the
    // second from slot 2. That is why `complete` gets the slot n and not the place in the list.
    if (!from.value[n]) continue;
    lines.push_back({from.value[n], from.by[n], 0, "", from.code[n], from.owed[n]});
    complete(lines.back(), n);
  }
  return lines;
}

void take_deductions(paycheck_image& image, paycheck& check) {
  check.after_tax = deductions_in(after_tax_in(image), [](deduction_line&, int) {});
  check.before_tax = deductions_in(before_tax_in(image), [&](deduction_line& line, int n) {
    line.flags = static_cast<std::uint32_t>(image.before_tax_flags[n]);
  });
  check.employer = deductions_in(employer_in(image), [&](deduction_line& line, int n) {
    line.cost = image.employer_cost[n];
    line.description = image.employer_name[n];
    // Comes after cost and description, so that is_health_line is given the line with both filled
    // in.
    line.is_health = is_health_line(line);
  });
}

// An account or a line code alone does not make a line count as used.
bool is_used(const paycheck_image& image, int wage_line) {
  return image.hours[wage_line] || image.rate[wage_line] || *image.kind[wage_line] ||
         *image.description[wage_line] || image.wage_by[wage_line];
}

void take_wages(const paycheck_image& image, const image_marks& marks, const pay_rules& rules,
                paycheck& check) {
  int last = most_pay_lines;
  while (last && !is_used(image, last - 1)) --last;
  for (int n = 0; n < last; ++n) {
    wage_line line{image.hours[n],
                   marks.has_hours[n],
                   rate_as_shown(rules, image.rate[n]),
                   flags_from_text(image.kind[n]),
                   image.description[n],
                   image.line_code[n],
                   "",
                   image.wage_account[n]};
    line.deduction = image.wage_by[n];
    line.taken_over = marks.taken_over[n];
    line.hours_typed = marks.hours_typed[n];
    line.rate_typed = marks.rate_typed[n];
    check.wages.push_back(std::move(line));
  }
}

}

// Returns an empty string if everything fitted, otherwise the first fault; the image is then only
// partly filled and should not be used.
std::string put_into_image(const paycheck& check, const pay_rules& rules, paycheck_image& image,
                           image_marks& marks) {
  filler to;
  // Slots that are not written below must be zero, because reading back tells empty slots by that.
  image = {};
  marks = {};
  image.employee = check.employee;
  image.ticket = check.ticket;
  marks.number_in_month = check.number_in_month;
  marks.ticket_look = look_of_ticket(check);
  image.is_final = check.is_final;
  to.text(image.memo, check.memo);
  put_wages(check, rules, image, marks, to);
  put_shares(check, image, marks, to);
  put_deductions(check.before_tax, before_tax_in(image), "deductions before taxes", to);
  put_deductions(check.after_tax, after_tax_in(image), "other deductions", to);
  put_deductions(check.employer, employer_in(image), "lines that the firm pays", to);
  // After a fault there may be more lines than columns, since put_deductions then skips them; the
  // test for a fault keeps n within the arrays.
  for (std::size_t n = 0; to.fault.empty() && n < check.before_tax.size(); ++n)
    image.before_tax_flags[n] = static_cast<word>(check.before_tax[n].flags);
  for (std::size_t n = 0; to.fault.empty() && n < check.employer.size(); ++n) {
    image.employer_cost[n] = check.employer[n].cost;
    to.text(image.employer_name[n], check.employer[n].description);
  }
  for (const auto& [tax, withheld, employer] : tax_places) {
    if (withheld) image.*withheld = to.number(check.taxes[tax].withheld);
    if (employer) image.*employer = to.number(check.taxes[tax].employer);
  }
  for (const auto& [tax, accounts] : accounts_in(image)) {
    accounts[0] = check.taxes[tax].account;
    accounts[1] = check.taxes[tax].owed;
    accounts[2] = check.taxes[tax].cost;
  }
  for (int n = 0; n < payroll_taxes; ++n) marks.beyond_limit[n] = check.taxes[n].beyond;
  put_sums(check, image, to);
  return to.fault;
}

paycheck check_in_image(const paycheck_image& stored, const image_marks& marks, const pay_rules& rules,
                        const record_buffer* employee) {
  // The column helpers need an image they could write to, so they work on a copy and `stored`
  // stays as it is.
  paycheck_image image = stored;
  paycheck check{.employee = image.employee, .ticket = image.ticket};
  // Has to come first: what follows replaces its values, and the tax accounts it leaves stand
  // wherever the image has none.
  begin_paycheck(check, rules, employee);
  if (!image.ticket) {  // one that was handed in since belongs to his next check
    check.ticket = 0;
    check.ticket_lines.clear();
  }
  check.is_final = image.is_final;
  check.memo = image.memo;
  check.number_in_month = marks.number_in_month;
  check.wages.clear();
  take_wages(image, marks, rules, check);
  take_deductions(image, check);
  // Stands in for a share stored without an account. A slot counts if it has an amount or an
  // account, so an account with a zero share is kept too.
  const composite_account usual_wages = wage_account(rules, employee);
  for (int n = 0; n < most_shares; ++n)
    if (image.share[n] || image.share_account[n].account)
      check.distribution.push_back({image.share[n],
                                    image.share_account[n].account ? image.share_account[n] : usual_wages,
                                    marks.by_hand[n]});
  for (const auto& [tax, withheld, employer] : tax_places) {
    if (withheld) check.taxes[tax].withheld = image.*withheld;
    if (employer) check.taxes[tax].employer = image.*employer;
  }
  for (const auto& [tax, accounts] : accounts_in(image)) {
    // An empty account in the image leaves the one already in the check, each of the three on its
    // own.
    if (accounts[0].account) check.taxes[tax].account = accounts[0];
    if (accounts[1].account) check.taxes[tax].owed = accounts[1];
    if (accounts[2].account) check.taxes[tax].cost = accounts[2];
  }
  for (int n = 0; n < payroll_taxes; ++n) check.taxes[n].beyond = marks.beyond_limit[n];
  // Comes last, when the lines, taxes and marks it may draw on are all in place.
  total_paycheck(check);
  return check;
}

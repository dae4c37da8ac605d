// The accounts of a check, and how its wages are shared out to them.
#include <ranges>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "entering.h"
#include "get/common.h"
#include "get/get.h"
#include "inp_vals.h"
#include "modules/document/centres.h"
#include "modules/document/job_accounts.h"
#include "modules/document/journal.h"
#include "modules/document/typed.h"
#include "paying.h"
#include "tables/emp.h"

void put_usual_parts(const pay_block& b, const composite_account& a) {
  take_centres(b.at.centre, a);
  b.at.centre.put(account_text(a));
}

// Accounts that records and settings give a centre, as that of a department's wages: it isn't the head's.
static std::vector<composite_account> accounts_with_centre(const pay_block& b) {
  using own = emp::value;
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, b.employee);
  std::vector<composite_account> all;
  const auto add_pairs = [&](const record_buffer* r, int field) {
    for (int n = 1; n < occ_count_values(r, field); n += 2)
      all.push_back({occ_value(r, field, n), {occ_value(r, field, n + 1)}});
  };
  add_pairs(b.system_defaults, defaults::value::accounts);
  for (const int field : {own::wage_account, own::tax_account, own::deduction_account, own::expense_account})
    add_pairs(employee.get(), field);
  for (const wage_code& code : wage_codes(b.database, employee.get())) all.push_back(code.account);
  for (const int way : {paid_by::check, paid_by::direct_deposit, paid_by::cash})
    all.push_back(usual_cash(b, way));
  return all;
}

// The accounts of a stored check go with its head from the centres `before` to others, but for those that
// have theirs of their own.
static auto accounts_follow_head(const pay_block& b, const composite_account& before,
                                 const composite_account& now) {
  return [own = accounts_with_centre(b), before, now](const composite_account& a) {
    composite_account to = moved_to_centres(a, before, now);
    const bool has_own = std::ranges::any_of(own, [&](const composite_account& o) {
      return o.account == a.account && o.centres[0] == a.centres[0];
    });
    if (has_own) std::ranges::copy(a.centres, to.centres);
    return to;
  };
}

static int centre_field() {
  pay_block& b = pay_screen();
  const pay_fields& at = b.at;
  const composite_account before = centres_in(at.centre);
  const conversion stays_his(at.cash);
  composite_account now;
  if (!look_up_account(b, b.refused, look_up::empty_ok | account_look_up::only_centres, now)) return 0;
  put_usual_parts(b, now);
  if (!b.shows_posted) return 0;
  const auto moved = accounts_follow_head(b, before, now);
  for (const field accounts :
       {at.cash, at.account, at.before_account, at.after_account, at.employer_owed, at.employer_cost})
    move_accounts(accounts, moved);
  for (tax_account_set& tax : b.accounts)
    for (composite_account* a : {&tax.withheld, &tax.owed, &tax.cost}) *a = moved(*a);
  return 0;
}

void move_to_centres_of_head(const pay_block& b, paycheck& filed) {
  const composite_account now = centres_in(b.at.centre);
  if (!filed.employee || filed.usual_parts == now) return;
  const auto moved = accounts_follow_head(b, filed.usual_parts, now);
  filed.cash = moved(filed.cash);
  for (distribution_line& line : filed.distribution) line.account = moved(line.account);
  for (const auto lines : {&paycheck::before_tax, &paycheck::after_tax, &paycheck::employer})
    for (deduction_line& line : filed.*lines)
      for (composite_account* a : {&line.owed, &line.cost}) *a = moved(*a);
}

amount charge_elsewhere(const pay_block& b, paycheck& check, const composite_account& wrong,
                        const composite_account& right) {
  const journal_entry posted{centres_in(b.at.centre)};  // a stored check shows its centres in each account
  const composite_account from = posted.completed(wrong);
  if (from == posted.completed(right)) return 0;
  amount moved = 0;
  for (distribution_line& line : check.distribution) {
    if (line.by_hand || posted.completed(line.account) != from) continue;
    line.account = right;
    moved += line.value;
  }
  return moved;
}

// Who gets what the lines leave of the wages. After a smaller amount was typed it is the next line, so that
// wages can be shared out from top to bottom; else the first. Neither is one that was typed by hand.
static int line_for_rest(const pay_block& b, int typed_line, amount before) {
  const amount now = typed_line ? b.at.share.number(typed_line) : 0;
  const bool was_lowered = now < before;
  if (was_lowered && !now) return 1;
  const int last = b.at.share.lines();
  int line = was_lowered ? typed_line + 1 : 1;
  while (line == typed_line || (line <= last && !b.at.by_hand.empty(line))) ++line;
  return line > last && !typed_line ? 1 : line;
}

// A line that has less than it should give leaves the rest to the first. A stored check may pay what its wage
// lines came to before.
void share_rest(const pay_block& b, int typed_line, amount before) {
  const field share = b.at.share;
  const amount prepaid = b.rules.batch ? check_on_screen(b).sums.prepaid : 0;  // see put_totals
  amount left = b.at.gross.number() - prepaid - b.at.ticket.number();
  for (int n = 1; n <= share.lines(); ++n) left -= share.number(n);
  if (!left) return;
  const int other = line_for_rest(b, typed_line, before);
  const amount rest = share.number(other) + left;
  if (other > 1 && rest < 0) {
    if (other <= share.lines()) share.put_number(0, other);
    share.put_number(share.number(1) + rest, 1);
    return;
  }
  if (other > share.lines()) b.at.account.put_account(b.at.account.account(1), other);
  share.put_number(rest, other);
}

// What one line of the wages gets, another loses.
static void balance_shares(const pay_block& b, int line, amount before = 0) {
  b.at.by_hand.put("1", line);
  share_rest(b, line, before);
}

// What other lines leave of the wages, whatever these turn out to be.
static bool bears_the_rest(const pay_block& b, int line) {
  const field by_hand = b.at.by_hand;
  return by_hand.empty(line) && by_hand.lines() > 0;
}

// An account without an amount bears the wage line of its own number: so overtime in the second line goes to
// the second account.
static void propose_share(const pay_block& b, int line) {
  const amount value = b.at.share.number(line);
  if (value && bears_the_rest(b, line)) return;
  b.at.by_hand.put("1", line);
  if (value) return;
  const wage_line beside = line_on_screen(b, line);
  b.at.share.put_number(shared_pay(beside), line);
  balance_shares(b, line);
  if (beside.kind & pay_kind::prepaid)
    show_alert(alert::plain, "Prepaid wages can't be disbursed on paycheck");
}

// An account that was named for the wages of one line, and emptied, was a mistake: they are shared out again
// as if it had never been there.
static void renew_emptied_account(pay_block& b, field at, int line) {
  renew_emptied_term(b);
  put_usual(b, [&](const paycheck& check) {
    if (at == b.at.cash) at.put_account(check.cash, line);
    if (at == b.at.account && line <= std::ssize(check.distribution))
      at.put_account(check.distribution[line - 1].account, line);
  });
  if (at != b.at.account || line == 1) return;
  if (at.empty(line)) at.put_account(at.account(line - 1), line);
  b.at.by_hand.put("", line);
  compute_check(b);
}

int account_field() {
  pay_block& b = pay_screen();
  if (b.at.centre.is_current()) return centre_field();
  const field at{current_pws()->curprompt};
  const int line = current_line();
  composite_account a;
  if (!look_up_account(b, b.refused, look_up::empty_ok, a, centres_in(b.at.centre))) return 0;
  at.put_account(a, line);
  if (!a.account && was_edited()) {
    renew_emptied_account(b, at, line);
    return 0;
  }
  take_over_deduction(b, false);
  if (at != b.at.account || !a.account) return 0;
  if (a.job) show_alert(alert::plain, (misses_job(a.job) + "Hours on time tickets are.").c_str());
  if (line > 1)
    propose_share(b, line);
  else if (b.at.share.empty(line))
    b.at.share.put_number(0, line);
  return 0;
}

int share_field() {
  pay_block& b = pay_screen();
  if (!check_changed(b)) return 0;
  balance_shares(b, current_line(), text_to_int64(current_pws()->before_text));
  total_check(b);
  return 0;
}

// What happens in the fields.
#include "alerts/alerts.h"
#include "modules/document/typed.h"
#include "payment.h"
#include "tables/ap.h"
#include "tables/defaults.h"
#include "tables/gl.h"
#include "tables/name.h"
#include "tables/tj.h"

namespace {

// Whoever drives the screen has the texts in place.
bool was_entered() { return was_edited() || is_driven(); }

bool is_check(const payment_block& b) { return kind_of(b).source == tj::kind::disbursement; }

constexpr amount whole = 100'00;  // per cent, with 2 decimals

// The head --------------------------------------------------------------------------------------------------

// The account on which the line's amount pays what is owed without an invoice, as far as the lines above
// leave some of it. A vendor is also paid for what is owed nowhere: for that, when it is more than he is
// still owed. What he has got in advance is taken off again in the same way. What was kept back on invoices
// is paid by just that amount, of one of them or of all, or when it was chosen from the list: any other may
// be for the next job.
account_balance old_debt(const payment_block& b, int line, const std::vector<account_balance>& left_above) {
  const bool received = kind_of(b).source == tj::kind::receipt;
  const amount paid = b.at.amount.number(line);
  if (b.at.orders.link()) return {};  // an order that is paid in advance isn't what he owes
  const auto& listed = b.listed.of(line);
  for (const account_balance& debt : left_above) {
    const amount left = debt.left;
    const bool covers = paid && (paid < 0) == (left < 0) && std::abs(paid) <= std::abs(left),
               is_part = covers && std::ranges::count(debt.parts_kept_back, paid),
               is_chosen = listed.line == line && listed.is_chosen && listed.account == debt.account,
               is_old = left < 0 || left > debt.kept_back || paid == left || is_part || is_chosen;
    // A customer may give more than he owes, but never takes off more than he has in advance.
    const bool fits = received && paid >= 0 ? left > 0 : covers && (paid == left || !b.leaves_old_debt);
    if (is_old && fits) return debt;
  }
  return {};
}

account_balance old_debt(const payment_block& b, int line) {
  return old_debt(b, line, owed_without_invoice(b, line, less_paid_by::lines_above));
}

composite_account default_account(const payment_block& b) {
  if (const int place = kind_of(b).usual) return company_account(b, place);
  const record_ptr name = get::read(T_NAME, b.at.name.link());
  const record_ptr vendor = get::read(T_VENDOR, occ_value(name.get(), name::value::vendor, 1));
  return account_in(vendor.get(), ap::value::purchase_account);
}

composite_account usual_account(const payment_block& b, int line) {
  const composite_account owed = old_debt(b, line).account;
  return owed.account ? owed : default_account(b);
}

void put_address(const payment_block& b) {
  b.at.address.put(address_line(get::read(T_NAME, b.at.name.link()).get()));
}

// Lines -----------------------------------------------------------------------------------------------------

void put_account(const payment_block& b, const composite_account& account, int line) {
  b.at.account.put_account(account, line);
  forget_typed(b.at.account, line);
}

void put_usual_account(const payment_block& b, int line) {
  if (!b.at.account.link(line)) put_account(b, usual_account(b, line), line);
}

// Whoever is owed something may be paid for stamps, too.
void ask_about_old_debt(payment_block& b, int line) {
  const account_balance debt = old_debt(b, line);
  if (!debt.account.account || b.at.account.account(line) != debt.account) return;
  b.listed.of(line) = {line, debt.account, debt.left};
  if (b.at.amount.number(line) == debt.left) return;
  const std::string question = b.at.name.text() + " is owed " +
                               get::trimmed(get::pictured("###,###,###,###^##-", debt.left)) +
                               " without an invoice. Is this a part of that";
  b.leaves_old_debt = !ask_yes_no(message::plain, question.c_str());
  if (b.leaves_old_debt) put_account(b, usual_account(b, line), line);
}

void propose_account(payment_block& b, int line) {
  const composite_account former = b.at.account.account(line);
  put_account(b, usual_account(b, line), line);
  if (is_check(b) && b.at.account.account(line) != former) ask_about_old_debt(b, line);
}

// The account on which somebody is paid goes by the amount of its line, and by what those above leave owed.
// Gives the lines from this one on that have it so, and not from an invoice or by hand, also when the amount
// was wrong at first.
std::vector<int> accounts_by_amount(payment_block& b, int line) {
  const field amount = b.at.amount;
  const former_text before(amount, line);
  std::vector<int> lines;
  for (int n = line; n <= amount.lines(); ++n)
    if (!b.at.invoice.link(n) && !is_typed(b.at.account, n) && b.at.account.account(n) == usual_account(b, n))
      lines.push_back(n);
  return lines;
}

void calculate_net(payment_block& b, int line) {
  b.lowered = {};
  const amount gross = b.at.amount.number(line);
  b.at.net.put_amount(gross - rounded_product(gross, b.at.discount.number(line), whole), line);
}

amount open_on(const payment_block& b, int line) {
  const mlDMA invoice = b.at.invoice.link(line);
  return invoice ? invoice_on_screen(b, invoice, line).balance() : 0;
}

// What the money on the line settles with this discount
amount settled_by(const payment_block& b, amount discount, amount open, int line) {
  const amount net = b.at.net.number(line);
  if (open && net == open - rounded_product(open, discount, whole)) return open;
  return discount < whole ? rounded_product(net, whole, whole - discount) : net;
}

// The discount is what the money leaves of that.
void lower_discount(payment_block& b, amount gross, amount discount, int line) {
  const payment_fields& at = b.at;
  const amount given = gross - at.net.number(line), made = given ? rounded_product(given, whole, gross) : 0;
  b.lowered = {line, gross, made, discount};
  at.amount.put_amount(gross, line);
  if (given)
    at.discount.put_amount(made, line);
  else
    at.discount.clear(line);
}

// Another discount. Money that was typed has come, or is paid: it settles more with that, or less. Only where
// it was all that is open, less has come.
void follow_discount(payment_block& b, int line) {
  const payment_fields& at = b.at;
  const amount net = at.net.number(line), discount = at.discount.number(line), open = open_on(b, line),
               settled = settled_by(b, discount, open, line);
  const bool was_all = open && std::abs(net) >= std::abs(open);
  if (!is_typed_itself(at.net, at.amount, line) || discount >= whole || was_all)
    return calculate_net(b, line);
  if (open && std::abs(settled) > std::abs(open)) return lower_discount(b, open, discount, line);
  b.lowered = {};
  at.amount.put_amount(settled, line);
}

// Money that is typed pays just that much, and what is missing stays owed: no more is given away than the
// discount that stands there. It becomes less when more has come; who types another net then still has all of it.
void follow_net(payment_block& b, int line) {
  const payment_fields& at = b.at;
  const amount net = at.net.number(line), gross = at.amount.number(line), shown = at.discount.number(line);
  const bool was_lowered = b.lowered.line == line && b.lowered.gross == gross && b.lowered.to == shown;
  const amount discount = was_lowered ? b.lowered.from : shown;
  const amount given = gross - net, allowed = rounded_product(gross, discount, whole);
  b.lowered = {};
  if (!given || ((given < 0) == (allowed < 0) && std::abs(given) <= std::abs(allowed)))
    return lower_discount(b, gross, discount, line);
  const amount open = open_on(b, line), settled = settled_by(b, discount, open, line);
  if (std::abs(settled) > std::abs(open) && std::abs(net) <= std::abs(open))
    return lower_discount(b, open, discount, line);
  if (discount >= whole)
    at.discount.clear(line);
  else if (discount != shown)
    at.discount.put_amount(discount, line);
  at.amount.put_amount(settled, line);
}

std::string description_of(const owed_invoice& invoice) { return "Invoice " + invoice.number_on_paper(); }

// Not what an invoice has brought: that is all that is open. Older payments know no more than that.
bool is_amount_typed(const payment_block& b, int line) {
  const mlDMA invoice = b.at.invoice.link(line);
  return is_typed(b.at.amount, line) || is_typed(b.at.net, line) ||
         (invoice && b.at.amount.number(line) != invoice_on_screen(b, invoice, line).balance());
}

// What its terms give whoever pays all of it in time. What comes back to him is less in parts, too.
void offer_discount(const payment_block& b, const owed_invoice& invoice, int line) {
  const amount discount = invoice.discount_on(b.at.date.day());
  if (discount && !is_driven() && b.at.discount.empty(line) &&
      company_account(b, kind_of(b).discounts).account)
    b.at.discount.put_amount(discount, line);
}

// What was offered to whoever pays all goes when he pays a part. On a part, somebody has typed the discount.
void take_offer_back(const payment_block& b, int line) {
  const payment_fields& at = b.at;
  if (!at.invoice.link(line) || at.discount.empty(line) || at.discount.is_current()) return;
  const owed_invoice invoice = invoice_on_screen(b, at.invoice.link(line), line);
  if (invoice.is_overpaid()) return;
  const amount offered = invoice.discount_on(at.date.day()), open = invoice.balance();
  const auto pays_all = [&] {
    return at.net.is_current() ? at.net.number(line) >= open - rounded_product(open, offered, whole)
                               : at.amount.number(line) == open;
  };
  const auto paid_all = [&] {
    const former_text before({current_pws()->curprompt}, line);
    return pays_all();
  };
  if (!pays_all() && paid_all() && at.discount.number(line) == offered) at.discount.clear(line);
}

// The stored payment had paid just what stands on the line now: it pays it as it did.
bool pays_as_stored(const payment_block& b, int line) {
  const payment_fields& at = b.at;
  const record_buffer* const stored = b.working_record;
  const int before = occ_locate_value(stored, cr::value::paid, at.invoice.link(line));
  if (!before) return false;
  const amount gross = number_in(stored, cr::text::applied, before),
               net = net_of(kind_of(b), stored, b.stored_tj, before);
  if (at.net.is_current() ? at.net.number(line) != net : at.amount.number(line) != gross) return false;
  at.amount.put_amount(gross, line);
  at.discount.put(text_in(stored, cr::text::discount, before), line);
  return true;
}

// All of it is paid after all, less the discount: a part was mistyped, or all of it without that.
void offer_again(const payment_block& b, int line) {
  const payment_fields& at = b.at;
  const field typed{current_pws()->curprompt};
  const bool is_another =
      (typed == at.amount || typed == at.net) && typed.text(line) != current_pws()->before_text;
  if (!is_another || !at.invoice.link(line) || !at.discount.empty(line) || pays_as_stored(b, line)) return;
  const owed_invoice invoice = invoice_on_screen(b, at.invoice.link(line), line);
  const amount open = invoice.balance(), shown = at.amount.number(line),
               less_discount = open - rounded_product(open, invoice.discount_on(at.date.day()), whole);
  const bool is_slip = shown != open || was_typed(at.net, line);  // else he gives no discount
  const bool pays_all = typed == at.amount ? shown == open : is_slip && at.net.number(line) == less_discount;
  if (!pays_all) return;
  at.amount.put_amount(open, line);
  offer_discount(b, invoice, line);
}

// Money that came in stays, whichever invoice it is for. The discount goes by the terms of this one, unless
// it was typed.
void pay_invoice(payment_block& b, const owed_invoice& invoice, bool stays, int line) {
  const payment_fields& at = b.at;
  const amount open = invoice.balance();
  const bool is_net_told = stays && (is_typed(at.net, line) || !is_typed(at.amount, line));
  if (!is_typed(at.discount, line)) at.discount.clear(line);
  if (!stays) at.amount.put_amount(open, line);
  if (at.amount.number(line) == open || invoice.is_overpaid()) offer_discount(b, invoice, line);
  if (is_net_told)
    follow_net(b, line);
  else
    calculate_net(b, line);
}

// An amount that was emptied is all that is open again, and a typed discount what the terms give: who wants
// none types 0, or empties the one that was offered.
void take_emptied_figure(payment_block& b, int line) {
  const payment_fields& at = b.at;
  const field emptied{current_pws()->curprompt};
  if (!was_edited() || !emptied.empty(line) || !at.invoice.link(line)) return;
  const owed_invoice invoice = invoice_on_screen(b, at.invoice.link(line), line);
  constexpr bool stays = false;
  if (emptied != at.discount)
    pay_invoice(b, invoice, stays, line);
  else if (was_typed(emptied, line) && at.amount.number(line) == invoice.balance())
    offer_discount(b, invoice, line);
}

// Without an invoice, the amount and what is paid of it tell each other. What was mistyped into one of them
// gives the other one back. Gives the one that tells the line now.
field telling_figure(const payment_block& b, int line) {
  const field typed{current_pws()->curprompt}, other = typed == b.at.net ? b.at.amount : b.at.net;
  if (!was_edited() || typed == b.at.discount || b.at.invoice.link(line)) return typed;
  if (typed.empty(line)) return take_back(other, line) ? other : typed;
  give_way(other, typed, line);
  return typed;
}

void take_invoice(payment_block& b, mlDMA address, int line) {
  const payment_fields& at = b.at;
  const mlDMA former = at.invoice.link(line);
  const amount typed = is_amount_typed(b, line) ? at.amount.number(line) : 0;
  const owed_invoice invoice = invoice_on_screen(b, address, line);
  const bool is_first = !at.name.link(), is_only = line == 1 && at.amount.lines() <= 1;
  if (is_first || (b.came_with_invoice && is_only && !b.doc_address)) {
    put_payee(b, invoice.partner());
    b.came_with_invoice = true;
  }
  const amount open = invoice.balance();
  if (const std::string why = invoice.why_not(at.name.link(), open); !why.empty()) {
    show_alert(alert::refusal, why.c_str());
    at.invoice.put_link(0, line);
    return at.invoice.go(line);
  }
  at.invoice.put_linked(invoice.number(), address, line);
  const composite_account owed = invoice.account({});
  put_account(b, owed.account ? owed : usual_account(b, line), line);
  if (!is_typed(at.description, line)) at.description.put(description_of(invoice), line);
  const bool stays = typed && (typed < 0) == (open < 0);  // filing tells when it's too much
  const bool is_settled = former ? former == address : stays;
  if (!is_settled) pay_invoice(b, invoice, stays, line);
  calculate_total(b);
}

// What it has brought goes with it. An amount that was typed is paid for something else.
void let_invoice_go(payment_block& b, int line) {
  const payment_fields& at = b.at;
  if (at.invoice.link(line)) {
    if (!is_typed(at.description, line)) at.description.clear(line);
    if (!is_amount_typed(b, line))
      for (const field f : {at.amount, at.discount, at.net}) f.clear(line);
  }
  at.invoice.put_link(0, line);
  put_account(b, {}, line);
  if (at.amount.number(line)) put_usual_account(b, line);
  calculate_total(b);
}

// Money that he has paid in advance, or for an invoice that is gone, is taken off in this way, too: no more
// of it than the lines above are to be paid with.
void take_balance(payment_block& b, const composite_account& account, int line) {
  const payment_fields& at = b.at;
  let_invoice_go(b, line);
  const amount others = at.total.number() - at.net.number(line);
  for (const account_balance& owed : owed_without_invoice(b, line, less_paid_by::other_lines)) {
    if (owed.account != account) continue;
    put_account(b, owed.account, line);
    at.description.put("On account", line);
    b.listed.of(line) = {.line = line, .account = owed.account, .left = owed.left, .is_chosen = true};
    at.amount.put_amount(owed.left < 0 && others > 0 ? std::max(owed.left, -others) : owed.left, line);
    calculate_net(b, line);
    break;
  }
  calculate_total(b);
}
}

void put_payee(const payment_block& b, mlDMA name) {
  put_name(b.at.name, name);
  put_address(b);
}

// What is owed is looked up once: a good customer has thousands of entries.
void propose_accounts(payment_block& b) {
  constexpr auto owed = gl::flags::receivable | gl::flags::payable;
  const composite_account usual = default_account(b);
  std::vector<account_balance> left = owed_without_invoice(b, 1, less_paid_by::lines_above);
  for (int line = 1; line <= b.at.amount.lines(); ++line) {
    if (b.at.invoice.link(line)) continue;
    const composite_account own = b.at.account.account(line);
    const bool goes_by_debts =
        !is_typed(b.at.account, line) &&
        (own == usual || fixed_int(get::read(T_GL, own.account).get(), gl::fixed::flags) & owed);
    const composite_account old = goes_by_debts ? old_debt(b, line, left).account : composite_account{},
                            now = old.account ? old : usual;
    if (goes_by_debts && now != own) {
      put_account(b, now, line);
      if (is_check(b)) ask_about_old_debt(b, line);
    }
    for (account_balance& debt : left)
      if (b.at.account.account(line) == debt.account) debt.left -= b.at.amount.number(line);
  }
}

// A line of a receipt that is gone leaves more of an old debt to the others.
void follow_deleted_line(payment_block& b) {
  if (b.line_deleted && !is_check(b)) propose_accounts(b);
  b.line_deleted = false;
}

void calculate_total(document_block& base) {
  const payment_block& b = payment_of(base);
  b.at.total.put_amount(column(0, b.at.net).total());
}

// Nobody gave the line another account, or it lacks one, as after a name that there isn't. On a check that is
// also what was no part of what the former vendor is owed.
static bool follows_name(const payment_block& b, int line) {
  const composite_account own = b.at.account.account(line);
  if (b.at.invoice.link(line) || is_typed(b.at.account, line)) return false;
  if (!own.account) return b.at.amount.number(line);
  return b.at.name.link() && (own == usual_account(b, line) || (is_check(b) && own == default_account(b)));
}

int name_field() {
  payment_block& b = payment();
  const mlDMA former = b.at.name.link();
  std::vector<int> usual;
  for (int line = 1; was_edited() && line <= b.at.amount.lines(); ++line)
    if (follows_name(b, line)) usual.push_back(line);
  if (!look_up_name(b, kind_of(b).payee, was_entered())) return 0;
  put_address(b);
  if (was_edited()) b.came_with_invoice = false;
  if (b.at.name.link() != former) {
    b.leaves_old_debt = false;
    b.listed.forget();
  }
  for (const int line : usual)
    if (b.at.name.link() != former) propose_account(b, line);
  return 0;
}

// Whether the money came in time can change with the day. What a stored payment has brought doesn't.
int date_field() {
  payment_block& b = payment();
  const payment_fields& at = b.at;
  const std::uint16_t former = date_text_to_day(current_pws()->before_text);
  date_entered(b);
  for (int line = b.doc_address ? 0 : at.invoice.lines(); line; --line) {
    if (!at.invoice.link(line)) continue;
    const owed_invoice invoice = invoice_on_screen(b, at.invoice.link(line), line);
    const bool was_offered = at.amount.number(line) == invoice.balance() &&
                             at.discount.number(line) == invoice.discount_on(former);
    if (!was_offered || is_typed(at.discount, line)) continue;
    at.discount.clear(line);
    offer_discount(b, invoice, line);
    follow_discount(b, line);
  }
  calculate_total(b);
  return 0;
}

static void take_typed_invoice(payment_block& b, const std::string& typed, int line) {
  const bool listed = typed.ends_with('*');
  if (typed.empty()) return let_invoice_go(b, line);
  const unpaid_choice found = listed ? pick_unpaid(b) : unpaid_choice{.invoice = find_invoice(b, typed)};
  if (found.invoice) return take_invoice(b, found.invoice, line);
  if (found.account.account) return take_balance(b, found.account, line);
  if (listed) return take_star_back(b);
  show_alert(alert::refusal, "Invoice not found");
  b.at.invoice.put_link(0, line);
  b.at.invoice.go(line);
}

// A line that pays an invoice now, or no longer, leaves more or less of an old debt to those below.
int invoice_field() {
  payment_block& b = payment();
  const int line = current_pws()->curline;
  const std::string typed = typed_with_star();
  if (is_abandoned() || current_pws()->reqevent == field_event::delete_line || !may_change(b)) return 0;
  if (!typed.ends_with('*') && !was_edited()) return 0;
  const std::vector<int> below = accounts_by_amount(b, line + 1);
  take_typed_invoice(b, typed, line);
  for (const int n : below) propose_account(b, n);
  return 0;
}

int amount_field() {
  payment_block& b = payment();
  const int line = current_pws()->curline;
  if (is_abandoned() || !may_change(b) || !was_entered()) return 0;
  const std::vector<int> by_amount = accounts_by_amount(b, line);
  take_emptied_figure(b, line);
  take_offer_back(b, line);
  offer_again(b, line);
  if (telling_figure(b, line) == b.at.net)
    follow_net(b, line);
  else if (b.at.discount.is_current() && was_edited())
    follow_discount(b, line);
  else
    calculate_net(b, line);
  if (!b.at.account.link(line)) propose_account(b, line);
  for (const int n : by_amount) propose_account(b, n);
  calculate_total(b);
  return 0;
}

// An account that was emptied. No line needs a bank of its own.
static composite_account usual_again(payment_block& b, field emptied, int line) {
  if (emptied == b.at.bank) return company_account(b, kind_of(b).bank);
  if (emptied != b.at.account || !b.at.amount.number(line)) return {};
  if (b.at.invoice.link(line)) return usual_account(b, line);
  propose_account(b, line);
  return b.at.account.account(line);
}

// What is paid on another account leaves more of an old debt to the lines below, too.
int account_field() {
  payment_block& b = payment();
  const field f{current_pws()->curprompt};
  const int line = current_pws()->curline;
  const std::vector<int> below = f == b.at.account ? accounts_by_amount(b, line + 1) : std::vector<int>();
  composite_account a;
  if (!look_up_account(b, b.refused, look_up::empty_ok, a)) return 0;
  const bool is_emptied = a == composite_account{};
  if (is_emptied) a = usual_again(b, f, line);
  const mlDMA invoice = f == b.at.account ? b.at.invoice.link(line) : 0;
  const composite_account own = invoice ? invoice_on_screen(b, invoice).account(a) : a;
  if (a != own && !is_emptied)
    show_alert(alert::plain, "An invoice is paid on the account from which it is owed.");
  f.put_account(own, line);
  for (const int n : below) propose_account(b, n);
  const bool bank = fixed_int(get::read(T_GL, a.account).get(), gl::fixed::flags) & gl::flags::cash;
  if (f != b.at.account && a.account && !bank) show_alert(alert::plain, "Account is not cash in bank");
  return 0;
}

// Enter on an amount or its account. Whoever pays without an invoice goes on so, once the account is known.
int go_on_without_invoice() {
  const payment_block& b = payment();
  const int line = current_pws()->curline;
  if (!moves_on() || current_pws()->has(flag::jump) || b.at.invoice.link(line) || !b.at.amount.number(line))
    return 0;
  if (b.at.account.link(line))
    b.at.description.go(line + 1);
  else
    b.at.account.go(line);
  return 0;
}

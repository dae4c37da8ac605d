// What happens in the fields: accounts, amounts that balance, and what items are worth.
#include <map>
#include <set>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "jn.h"
#include "modules/document/centres.h"
#include "modules/document/job_bills.h"
#include "modules/document/typed.h"
#include "modules/selling/job_price.h"
#include "postings/parted.h"
#include "tables/defaults.h"
#include "tables/inventory.h"
#include "tables/job.h"
#include "tables/tj.h"

namespace {

constexpr int job_part = composite_account::parts - 1;

bool is_for_jobs(const jn_block& b) { return b.screen->mode == entry_kind::for_jobs; }

// Amounts ---------------------------------------------------------------------------------------------------

job_bill job_bill_of(const jn_block& b) { return {b.at.to_bill, b.at.margin}; }

void put_debit(const jn_block& b, amount debit, int line) {
  b.at.debit.put_amount(std::max<amount>(debit, 0), line);
  b.at.credit.put_amount(std::max<amount>(-debit, 0), line);
  b.at.later_cost.clear(line);
  renew_job_bill(job_bill_of(b), std::abs(debit), line);
}

void put_unit_price(const jn_block& b, int line) {
  const amount counted = std::abs(quantity_of(b.at, line)),
               quantity = !counted && b.at.item.link(line) ? quantity_one : counted;
  b.at.price.put_amount(unit_cost_of(std::abs(debit_of(b.at, line)), quantity), line);
}

// Of goods: what goes out is a credit.
void put_value(const jn_block& b, amount value, int line) {
  put_debit(b, quantity_of(b.at, line) < 0 || is_for_jobs(b) ? -value : value, line);
}

void follow_price(const jn_block& b, int line) {
  const amount quantity = std::abs(quantity_of(b.at, line));
  put_value(b, rounded_product(b.at.price.number(line), quantity ? quantity : quantity_one, units_in_cent),
            line);
}

field column_beside(const entry_fields& at, field typed) {
  if (typed == at.debit) return at.credit;
  if (typed == at.credit) return at.debit;
  return typed == at.quantity_in ? at.quantity_out : at.quantity_in;
}

// Only one of two columns has a figure on a line. What was mistyped into the other one gives it back.
void settle_columns(const entry_fields& at, field typed, int line) {
  const field other = column_beside(at, typed);
  if (!typed.empty(line)) {
    give_way(other, typed, line);
    other.clear(line);
  } else if (other.empty(line)) {
    take_back(other, line);
  }
}

// The line gets what those above it leave open.
void balance_on(const jn_block& b, int line) {
  const column debits(0, b.at.debit), credits(0, b.at.credit);
  amount open = 0;
  for (int n = 1; n < line; ++n) open += debits.number(n) - credits.number(n);
  put_debit(b, -open, line);
}

// The last line gets what is still open, or a new one when the last is the one that was edited. Goods have
// their own value. Where amounts are balances it's the last account, as another one would be brought to that.
void propose_balance(const jn_block& b, int edited) {
  const entry_fields& at = b.at;
  if (is_for_jobs(b)) return;
  int last = 0;
  for (const field f :
       {at.quantity_in, at.quantity_out, at.item, at.description, at.account, at.credit, at.debit})
    last = std::max(last, f.lines());
  if (last > 1 && edited < last && at.debit.empty(last) && at.credit.empty(last) && !is_of_balances(b))
    --last;
  if (edited >= last) last = edited + 1;
  while (at.item.link(last)) ++last;
  balance_on(b, last);
}

// An amount that was emptied behind the last account is what is open again. Below stands only what was
// proposed meanwhile.
bool is_open_again(const jn_block& b, int line) {
  const entry_fields& at = b.at;
  if (is_for_jobs(b) || debit_of(at, line) || at.item.link(line) || !at.account.link(line) ||
      line < at.account.lines())
    return false;
  for (int n = std::max(at.debit.lines(), at.credit.lines()); n > line; --n)
    if (is_typed(at.debit, n) || is_typed(at.credit, n)) return false;
  return true;
}

void balance_again(const jn_block& b, int line) {
  for (int n = std::max(b.at.debit.lines(), b.at.credit.lines()); n > line; --n) put_debit(b, 0, n);
  balance_on(b, line);
}

// Items -----------------------------------------------------------------------------------------------------

amount usual_bill(const jn_block& b, int line) {
  const record_ptr item = get::read(T_ITEM, b.at.item.link(line)),
                   job = read_of(b.database, T_JOB, b.at.account.behind(job_part).link(line));
  return job_price_of_all(b, item, occ_value(job.get(), job::value::owner, 1), b.at.date.day(),
                          std::abs(quantity_of(b.at, line)));
}

// Unless somebody has typed what the customer pays.
void bill_as_usual(const jn_block& b, int line) {
  if (is_for_jobs(b) && b.at.margin.empty(line)) b.at.to_bill.put_amount(usual_bill(b, line), line);
}

// Those to which an invoice of the job will book the goods, unless others were typed.
void put_account_of_job(field f, const record_buffer* item, int place, int line) {
  const mlDMA account = account_of_item(item, place).account;
  if (account && !f.link(line)) f.put_linked(get::number_of(T_GL, account), account, line);
}

void put_accounts_of_job(const jn_block& b, const record_buffer* item, int line) {
  put_account_of_job(b.at.job_cost, item, inventory::accounts::cost, line);
  put_account_of_job(b.at.job_sales, item, inventory::accounts::sales, line);
}

// What the clerk has typed for the goods of a line: the cost of a unit, or of all.
struct typed_cost {
  typed_cost(const jn_block& b, int line)
      : unit_cost(is_typed(b.at.price, line) ? b.at.price.number(line) : 0),
        value(is_typed(b.at.debit, line) || is_typed(b.at.credit, line) ? std::abs(debit_of(b.at, line))
                                                                        : 0) {}
  explicit operator bool() const { return unit_cost || value; }
  void put(const jn_block& b, int line) const {
    if (value) {
      put_value(b, value, line);
      put_unit_price(b, line);
    } else if (unit_cost) {
      b.at.price.put_amount(unit_cost, line);
      follow_price(b, line);
    }
  }
  amount unit_cost, value;
};

amount value_on(const jn_block& b, int line, amount* later = nullptr) {
  return value_of_stock(b, b.at.item.link(line), marks_of(b, line), quantity_of(b.at, line), line, later);
}

void put_value_on(const jn_block& b, int line) {
  amount later = 0;
  const amount value = value_on(b, line, is_for_jobs(b) ? &later : nullptr);
  put_debit(b, value - later, line);
  if (later) b.at.later_cost.put_number(later, line);
  put_unit_price(b, line);
}

// Lines below that take these goods out of the stock at the value that was proposed for them. That depends on
// what the lines above leave: whoever changes one of those asks before, and has them valued again afterwards.
std::vector<int> proposed_below(const jn_block& b, mlDMA item, int line) {
  std::vector<int> lines;
  for (int n = line + 1; item && n <= b.at.item.lines(); ++n)
    if (quantity_of(b.at, n) < 0 && shares_goods(b, b.at.item.link(n), item) && !typed_cost(b, n) &&
        posted_debit(b.at, n) == value_on(b, n))
      lines.push_back(n);
  return lines;
}

// What is proposed for the goods that come in, by their lines. As many as the entry takes out on other lines
// only go to another place or lot: they are worth what they were.
std::map<int, amount> proposed_values(const jn_block& b, mlDMA item) {
  amount out = 0, value_out = 0;
  std::vector<int> coming;
  for (int line = 1; item && line <= b.at.item.lines(); ++line) {
    if (b.at.item.link(line) != item) continue;
    const amount quantity = quantity_of(b.at, line);
    if (quantity > 0) {
      coming.push_back(line);
    } else if (quantity) {
      out -= quantity;
      value_out -= debit_of(b.at, line);
    }
  }
  std::map<int, amount> values;
  parted moved{value_out, out};
  for (const int line : coming) {
    const amount quantity = quantity_of(b.at, line),
                 found = std::max<amount>(moved.passed + quantity - out, 0);
    if (found < quantity) values[line] = moved.next(quantity - found);
    if (found) values[line] += rounded_product(value_on(b, line), found, quantity);
  }
  return values;
}

std::map<int, amount> proposed_unit_costs(const jn_block& b, mlDMA item) {
  std::map<int, amount> costs;
  for (const auto& [line, value] : proposed_values(b, item))
    costs[line] = unit_cost_of(value, quantity_of(b.at, line));
  return costs;
}

// After a line has changed. `former`: the unit costs that were proposed before. Lines that were filed at
// another one keep it, as those for which it was typed.
void propose_values(const jn_block& b, mlDMA item, const std::map<int, amount>& former) {
  if (types_own_values()) return;
  for (const auto& [line, value] : proposed_values(b, item)) {
    const auto own = former.find(line);
    const bool was_filed_so = own != former.end() && b.at.price.number(line) != own->second;
    if (was_filed_so || typed_cost(b, line)) continue;
    put_debit(b, value, line);
    put_unit_price(b, line);
  }
}

// With those that bring the same goods to another place or lot.
void value_again(const jn_block& b, const std::vector<int>& lines) {
  for (const int line : lines) {
    const mlDMA item = b.at.item.link(line);
    const std::map<int, amount> costs = proposed_unit_costs(b, item);
    put_value_on(b, line);
    propose_values(b, item, costs);
  }
}

// The line has another item from now on, or none: what it took out doesn't come in elsewhere any more, and is
// left for the lines below.
void change_item(const jn_block& b, mlDMA item, const marks& of, int line) {
  const mlDMA former = b.at.item.link(line);
  if (former == item) return put_item(b, item, of, line);
  const std::map<int, amount> costs = proposed_unit_costs(b, former);
  const std::vector<int> below = proposed_below(b, former, line);
  put_item(b, item, of, line);
  value_again(b, below);
  propose_values(b, former, costs);
}

void value_goods(const jn_block& b, int line) {
  const record_ptr item = get::read(T_ITEM, b.at.item.link(line));
  if (!item || types_own_values()) return;
  if (b.at.quantity_in.empty(line) && b.at.quantity_out.empty(line))
    (is_for_jobs(b) ? b.at.quantity_out : b.at.quantity_in).put_quantity(quantity_one, line);
  put_value_on(b, line);
  if (!is_for_jobs(b)) return;
  bill_as_usual(b, line);
  put_accounts_of_job(b, item.get(), line);
}

composite_account stock_account(const jn_block& b, const record_buffer* item, int line) {
  composite_account a = account_of_item(item, inventory::accounts::inventory);
  const composite_account company = company_account(b, defaults::accounts::inventory);
  if (!a.account) a.account = company.account;
  for (const mlDMA centre : {company.centres[0], b.at.centre.link()})
    if (!a.centres[0]) a.centres[0] = centre;
  a.job = b.at.account.behind(job_part).link(line);
  if (!a.job) a.job = opening_job();
  return a;
}

std::string description_of(const record_ptr& item) { return get::text_in(item, inventory::text::description); }

// Once it's filed, an entry has the description of a line also on those below it for which none was typed. So
// has a new one that is made from a template.
void repeat_description(const jn_block& b, const std::string& former, int line) {
  const field f = b.at.description;
  for (int n = line + 1; !former.empty() && f.text(n) == former && !is_typed(f, n) && !b.at.item.link(n); ++n)
    f.put(f.text(line), n);
}

// Words that were mistyped over what the item is called are emptied. Whoever empties that itself wants none.
void describe_anew(const jn_block& b, const std::string& former, int line) {
  const field f = b.at.description;
  const std::string usual = description_of(get::read(T_ITEM, b.at.item.link(line)));
  if (f.empty(line) && usual != former) f.put(usual, line);
  repeat_description(b, former, line);
}

// What the item has brought to its line goes with it.
void forget_item(const jn_block& b, int line) {
  if (!b.at.item.link(line)) return;
  for (const field f : {b.at.description, b.at.job_cost, b.at.job_sales})
    if (!is_typed(f, line)) f.clear(line);
}

void describe_item(const jn_block& b, const record_ptr& item, const std::string& former, int line) {
  const std::string text = description_of(item);
  if (text.empty() || is_typed(b.at.description, line)) return;
  b.at.description.put(text, line);
  repeat_description(b, former, line);
}

// The centres that were typed are those of its stock, too.
void book_to_stock(const jn_block& b, const record_buffer* item, int line) {
  const field f = b.at.account;
  const conversion stays_his(f, line);
  const composite_account typed = is_typed(f, line) ? f.account(line) : composite_account{};
  composite_account a = stock_account(b, item, line);
  for (std::size_t n = 0; n < std::size(a.centres); ++n)
    if (typed.centres[n]) a.centres[n] = typed.centres[n];
  f.put_account(a, line);
}

void take_item(const jn_block& b, mlDMA address, const marks& of, int line) {
  const typed_cost told(b, line);
  const record_ptr item = get::read(T_ITEM, address);
  std::map<int, amount> costs = proposed_unit_costs(b, address);
  costs.erase(line);  // it gets a new one
  const std::vector<int> below = proposed_below(b, address, line);
  const std::string former = b.at.description.text(line);
  if (b.at.item.link(line) != address) forget_item(b, line);
  change_item(b, address, of, line);
  describe_item(b, item, former, line);
  book_to_stock(b, item.get(), line);
  value_goods(b, line);
  told.put(b, line);
  value_again(b, below);
  propose_values(b, address, costs);
  if (!is_for_jobs(b) && !is_kept_in_stock(item.get()))
    show_alert(alert::plain, "This isn't kept in stock: no goods will be moved");
}

// What it was worth no longer leaves the stock's account, or comes to it.
void take_item_off(const jn_block& b, int line) {
  const entry_fields& at = b.at;
  const record_ptr former = get::read(T_ITEM, at.item.link(line));
  if (former && at.account.account(line) == stock_account(b, former.get(), line)) at.account.put_account({}, line);
  forget_item(b, line);
  change_item(b, 0, {}, line);
  if (!former) return;
  put_debit(b, 0, line);
  for (const field f : {at.price, at.to_bill, at.margin, at.job_cost, at.job_sales}) f.clear(line);
  propose_balance(b, line);
}

// As on invoices. F10 files it nevertheless: the goods may have come before their bill.
void tell_lacking_lot(const jn_block& b, int line) {
  if (lot_lacks_goods(b, line)) show_alert(alert::plain, "Insufficient quantity of Lot/Location");
}

// With Enter: an item of a job that isn't named yet needs that first, and goods that come in need a cost.
void go_on_behind_item(const jn_block& b, int line) {
  if (is_for_jobs(b) && !b.at.account.behind(job_part).link(line)) return b.at.account.go(line);
  if (comes_in_at_no_cost(b, line)) return b.at.price.go(line);
  b.at.quantity_out.go(line + 1);
}

// What was typed --------------------------------------------------------------------------------------------

// More or fewer goods come in at the unit cost that the line has, which may have been typed.
bool keeps_unit_cost(const jn_block& b, field typed, const std::string& before, int line) {
  return typed == b.at.quantity_in && typed.quantity(line) > 0 && b.at.price.number(line) &&
         quantity_of(before.c_str()) > 0;
}

void value_quantity(const jn_block& b, field typed, const std::string& before, bool has_own_cost, int line) {
  settle_columns(b.at, typed, line);
  if (typed.empty(line) && b.at.item.link(line) && column_beside(b.at, typed).empty(line))
    typed.put_quantity(quantity_one, line);  // what went out doesn't come in now
  const bool keeps_cost = has_own_cost || keeps_unit_cost(b, typed, before, line);
  const amount unit_cost = b.at.price.number(line);
  const conversion stays_his(b.at.price, line);
  value_goods(b, line);
  if (!keeps_cost) return;
  b.at.price.put_number(unit_cost, line);
  if (has_own_cost && !stays_his.was_typed) mark_typed(b.at.price, line);  // the value of all was typed
  follow_price(b, line);
}

// `before`: what stood there. The lines below get what this one leaves them.
void take_quantity(const jn_block& b, field typed, const std::string& before, int line) {
  const mlDMA item = b.at.item.link(line);
  const std::string now = typed.text(line);
  typed.put(before, line);
  const bool has_own_cost = item && typed_cost(b, line);
  const std::vector<int> below = proposed_below(b, item, line);
  const std::map<int, amount> costs = proposed_unit_costs(b, item);
  typed.put(now, line);
  value_quantity(b, typed, before, has_own_cost, line);
  if (!item) return;
  value_again(b, below);
  propose_values(b, item, costs);
}

// What was proposed for goods that come in before somebody typed what others are worth.
std::map<int, amount> unit_costs_before(const jn_block& b, field typed, const std::string& before, int line) {
  const conversion stays_his(typed, line);
  const std::string now = typed.text(line);
  typed.put(before, line);
  const std::map<int, amount> costs = proposed_unit_costs(b, b.at.item.link(line));
  typed.put(now, line);
  return costs;
}

// Goods cost what they do again. Those that are free cost 0.
bool has_emptied_cost(const jn_block& b, field typed, int line) {
  return b.at.item.link(line) && typed.empty(line) && (typed == b.at.price || !debit_of(b.at, line));
}

// 0 empties its own side alone.
void take_amount(const jn_block& b, field typed, int line) {
  if (typed.empty(line) || typed.number(line)) settle_columns(b.at, typed, line);
  put_debit(b, debit_of(b.at, line), line);
  give_way(b.at.price, typed, line);
  put_unit_price(b, line);
}

// What goods are worth. Those that go out, and only lie elsewhere then, are worth as much there, unless that
// was typed.
void take_worth(const jn_block& b, field typed, int line) {
  std::map<int, amount> costs = unit_costs_before(b, typed, current_pws()->before_text, line);
  const bool is_proposed = has_emptied_cost(b, typed, line);
  if (is_proposed) {
    costs.erase(line);  // it gets a new one
    value_goods(b, line);
    if (typed != b.at.price && take_back(b.at.price, line)) follow_price(b, line);
  } else if (typed == b.at.price) {
    follow_price(b, line);
  } else {
    take_amount(b, typed, line);
  }
  if (is_proposed || quantity_of(b.at, line) < 0) propose_values(b, b.at.item.link(line), costs);
}

// What was mistyped over an item's price is that again. Whoever empties the price itself takes it away.
void take_bill(const jn_block& b, int line) {
  const PWS* const task = current_pws();
  const amount usual = b.at.item.link(line) ? usual_bill(b, line) : 0;
  const bool is_emptied = b.at.to_bill.empty(line) && task->reqevent != field_event::exit_char;
  if (!is_emptied || !usual || usual == text_to_int64(task->before_text))
    return job_bill_typed(job_bill_of(b), std::abs(debit_of(b.at, line)), line);
  b.at.margin.clear(line);
  b.at.to_bill.put_amount(usual, line);
}

bool take_figure(const jn_block& b, field typed, int line) {
  const entry_fields& at = b.at;
  if (typed == at.to_bill) {
    take_bill(b, line);
    return true;
  }
  if (typed == at.quantity_in || typed == at.quantity_out) {
    if (is_for_jobs(b) && typed.quantity(line) < 0) {
      show_alert(alert::plain, "Quantity can't be negative");
      typed.go(line);
      return false;
    }
    take_quantity(b, typed, current_pws()->before_text, line);
    tell_lacking_lot(b, line);
    if (!at.item.link(line)) return true;
  } else {
    take_worth(b, typed, line);
  }
  if (typed.empty(line) && is_open_again(b, line))
    balance_again(b, line);
  else
    propose_balance(b, line);
  return true;
}

// Enter goes from an amount to the description, and from there to the next account. An amount below 0 stands
// on the other side by now.
void go_on_behind_amount(const jn_block& b, field from, int line, bool edited) {
  const entry_fields& at = b.at;
  const bool has_amount = edited && from != at.description && debit_of(at, line);
  if (b.screen->mode != entry_kind::general || (from.empty(line) && !has_amount) || types_own_values())
    return;
  if (from == at.description || !at.description.empty(line))
    at.account.go(line + 1);
  else if (from == at.debit || from == at.credit)
    at.description.go(line);
}

// A line is about to be deleted.
void let_line_go(jn_block& b, int line) {
  if (!is_in_lines(b) || !document_edited(b)) return;
  if (const std::string text = b.at.description.text(line); line > 1) {
    b.at.description.put(b.at.description.text(line - 1), line);
    repeat_description(b, text, line);
  }
  change_item(b, 0, {}, line);
  put_debit(b, 0, line);
  if (const int last = b.at.account.lines(); last < line && is_open_again(b, last))
    balance_again(b, last);
  else
    propose_balance(b, line);
}

}

void note_change(jn_block& b) {
  if (cell_edited(b) && is_in_lines(b) && current_pws()->reqevent == field_event::copy_line)
    b.copied_line = current_pws()->curline;
}

// The copy moves other goods of the same item.
static void value_copy(const jn_block& b, int line) {
  if (b.at.item.link(line))
    take_quantity(b, b.at.quantity_in.empty(line) ? b.at.quantity_out : b.at.quantity_in, "", line);
  propose_balance(b, line);
}

void follow_lines(jn_block& b) {
  const int copied = std::exchange(b.copied_line, 0);
  if (copied) value_copy(b, copied + 1);
  calculate_totals(b);
  // What is billed for goods as usual follows their quantity.
  if (!copied || b.at.margin.empty(copied)) return;
  redisplay();
  ask_for_price_of_copy(job_bill_of(b), copied + 1);
}

// The last line without goods bears what they are worth more or less than they were.
static void balance_copy(const jn_block& b) {
  amount open = 0;
  int last = 0;
  for (int line = 1; line <= b.at.account.lines(); ++line) {
    open += debit_of(b.at, line);
    if (debit_of(b.at, line) && !b.at.item.link(line)) last = line;
  }
  if (last && !is_for_jobs(b)) put_debit(b, debit_of(b.at, last) - open, last);
}

// What comes in at another cost than usual does so because that was typed for the original.
static void keep_typed_costs(const jn_block& b) {
  std::set<mlDMA> items;
  for (int line = b.at.item.lines(); line; --line)
    if (quantity_of(b.at, line) > 0) items.insert(b.at.item.link(line));
  for (const mlDMA item : items)
    for (const auto& [line, cost] : proposed_unit_costs(b, item))
      if (b.at.price.number(line) != cost) mark_typed(b.at.price, line);
}

void value_copied_goods(jn_block& b) {
  if (types_own_values() || !b.at.balances.empty()) return;
  bool some_go_out = false;
  for (int line = 1; line <= b.at.item.lines(); ++line) {
    const mlDMA item = b.at.item.link(line);
    if (!item || quantity_of(b.at, line) >= 0) continue;
    some_go_out = true;
    const std::map<int, amount> costs = proposed_unit_costs(b, item);
    value_again(b, {line});
    propose_values(b, item, costs);
  }
  keep_typed_costs(b);
  if (!some_go_out) return;
  balance_copy(b);
  calculate_totals(b);
}

int name_field() {
  jn_block& b = entry();
  if (look_up_name(b, name_kind::any))
    b.at.address.put(address_line(get::read(T_NAME, b.at.name.link()).get()));
  return 0;
}

// A filed entry was in the wrong center, and goes to this one where its accounts allow that. Those that goods
// have brought are posted as they are.
static bool take_centre(jn_block& b, mlDMA chosen) {
  const composite_account before{0, {b.at.centre.link()}}, now{0, {chosen}};
  for (int line = moves_all_lines(b) ? b.at.account.lines() : 0; line; --line) {
    const composite_account posted = b.at.account.account(line), a = moved_to_centres(posted, before, now);
    const bool comes_by_itself = b.at.item.link(line) && !is_typed(b.at.account, line);
    if (!(a == posted) && !comes_by_itself && !fits_account(a, now, b.account_refused, b.at.centre))
      return false;
  }
  remember_centre(chosen);
  if (moves_all_lines(b)) move_to_centres(b.at.account, before, now);
  return true;
}

int account_field() {
  jn_block& b = entry();
  const field f{current_pws()->curprompt};
  const int line = current_pws()->curline;
  const bool in_line = f == b.at.account;
  composite_account a;
  const std::uint32_t parts = f == b.at.centre ? account_look_up::only_centres : 0;
  if (!look_up_account(b, b.account_refused, look_up::empty_ok | parts, a, {.centres = {b.at.centre.link()}}))
    return 0;
  if (!in_line) {
    if (f == b.at.centre && (a.centres[1] || a.job)) {
      show_alert(alert::plain,
                 "Only one profit center fits here, and no job. Type the others with the account.");
      f.put_link(0);
      refuse(b.account_refused, f, line);
      return 0;
    }
    const mlDMA chosen = f == b.at.centre ? a.centres[0] : a.account;
    if (f == b.at.centre && !take_centre(b, chosen)) return 0;
    f.put_linked(get::number_of(T_GL, chosen), chosen, line);
    const record_ptr item = f == b.at.centre ? nullptr : get::read(T_ITEM, b.at.item.link(line));
    if (item && !chosen && was_edited())
      put_accounts_of_job(b, item.get(), line);  // it is the usual one again
    return 0;
  }
  if (refuses_line(b, line)) return 0;
  const record_ptr item = get::read(T_ITEM, b.at.item.link(line));
  if (item && !a.account) {  // the clerk has emptied it, or typed a job or a center alone
    const composite_account usual = stock_account(b, item.get(), line);
    if (a == composite_account{}) a = usual;
    a.account = usual.account;
  }
  if (a.account && !a.centres[0]) a.centres[0] = b.at.centre.link();
  const bool bills_usual =
      is_for_jobs(b) && item && b.at.margin.empty(line) && b.at.to_bill.number(line) == usual_bill(b, line);
  f.put_account(a, line);
  if (bills_usual) b.at.to_bill.put_amount(usual_bill(b, line), line);  // his price may be another
  if (line == b.kind->lines.most) show_alert(alert::refusal, "This is the last line allowed");
  return 0;
}

int amount_field() {
  jn_block& b = entry();
  const PWS* task = current_pws();
  const field typed{task->curprompt};
  const int line = task->curline;
  if (task->reqevent == field_event::delete_line) {
    let_line_go(b, line);
    return 0;
  }
  if (is_abandoned() || !may_change(b)) return 0;
  if (was_edited() && typed == b.at.description) describe_anew(b, task->before_text, line);
  const bool edited = was_edited() && typed != b.at.description;
  if (edited && (refuses_line(b, line) || !take_figure(b, typed, line))) return 0;
  if (edited) calculate_totals(b);
  if (moves_on()) go_on_behind_amount(b, typed, line, edited);
  return 0;
}

int item_field() {
  jn_block& b = entry();
  const field at = b.at.item;
  const int line = current_pws()->curline;
  if (current_pws()->reqevent == field_event::delete_line) return amount_field();
  if (is_abandoned() || !may_change(b)) return 0;
  const bool listed = star_typed();
  if ((!was_edited() && !listed) || refuses_line(b, line)) return 0;
  const std::string typed = at.text(line);
  mlDMA item = 0;
  marks of;
  amount quantity = 0;
  getinv(look_up::empty_ok, &item, &of.serial, &of.lot, &of.location, &quantity);
  if (!item && listed) {
    take_star_back(b);
    return 0;
  }
  b.item_refused = {};
  if (get::status_has(lookup_bit::nothing_chosen) || (!item && !typed.empty())) {
    forget_item(b, line);
    change_item(b, 0, {}, line);
    at.put_linked(typed, 0, line);
    refuse(b.item_refused, at, line);
    return 0;
  }
  if (item) {
    take_item(b, item, of, line);
    tell_lacking_lot(b, line);
    propose_balance(b, line);
    calculate_totals(b);
    if (moves_on()) go_on_behind_item(b, line);
  } else {
    take_item_off(b, line);
    calculate_totals(b);
  }
  return 0;
}

// As on invoices: what customers pay may be another price on another day, but filed documents keep theirs.
static void bill_by_day(const jn_block& b) {
  for (int line = b.doc_address ? 0 : b.at.item.lines(); line; --line)
    if (b.at.item.link(line)) bill_as_usual(b, line);
}

int date_field() {
  jn_block& b = entry();
  if (!b.at.reversing_date.is_current()) {
    date_entered(b);
    if (was_edited()) bill_by_day(b);
    return 0;
  }
  const std::uint16_t typed = b.at.reversing_date.day();
  if (typed && typed <= b.at.date.day() && !is_abandoned())
    show_alert(alert::plain, "Reversing date must be after date");
  return 0;
}

int flag_field() {
  jn_block& b = entry();
  if (is_abandoned() || !was_edited() || !may_change(b)) return 0;
  const std::uint32_t typed = flags_from_text(b.at.flags.text().c_str());
  if (!(typed & jn::flags::voided) || fixed_int(b.working_record, jn::fixed::flags) & jn::flags::voided)
    return 0;
  char letters[64];
  show_alert(alert::plain, "You must use F8 to void a document");
  b.at.flags.put(flags_to_text(typed & ~jn::flags::voided, letters));
  return 0;
}

// What a filed entry shows, or one that is made from it, are the amounts that were posted and no balances.
// They leave the screen while that is ticked, also where the line has got another account since: a year that
// was closed is closed again, up to date, by ticking it.
int balances_field() {
  jn_block& b = entry();
  if (is_abandoned() || !was_edited() || !may_change(b)) return 0;
  const bool ticked = !b.at.balances.empty();
  const record_ptr journal = read_of(b.database, T_TJ, b.shown_journal);
  const column amounts(journal.get(), tj::text::amount);
  std::vector<bool> found(amounts.texts.size());
  for (int line = 1; line <= b.at.account.lines(); ++line)
    for (int n = 1; n <= amounts.lines(); ++n) {
      const amount posted = amounts.number(n), debit = debit_of(b.at, line);
      const bool is_its =
          ticked ? debit == posted
                 : !debit && occ_value(journal.get(), tj::value::account, n) == b.at.account.link(line);
      if (found[n - 1] || !is_its) continue;
      found[n - 1] = true;
      put_debit(b, ticked ? 0 : posted, line);
      break;
    }
  calculate_totals(b);
  return 0;
}

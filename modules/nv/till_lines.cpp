// The lines of a sale at the till.
//
// A line comes to its price times the quantity, less what comes off. The clerk tells that as a percentage, in
// money, by the amount that is left, or for the whole sale; and what he has told last holds, however many
// goods there are by then (modules/document/line_figures.h). Where he has told nothing, the customer's own
// discount comes off: at the till no price contains it. `charge_line` puts that on the screen, whatever was
// typed.
//
// The office puts such a sale right by the same rule: `amount_at_till` tells what a line comes to. But it has
// no fields for discounts, and nothing comes off a price that is typed there.
#include <algorithm>
#include <optional>
#include <utility>
#include "life.h"
#include "modules/document/line_figures.h"
#include "modules/document/records.h"
#include "modules/selling/accounts.h"
#include "picformat/picformat.h"
#include "tables/inventory.h"
#include "tables/nv.h"
#include "till.h"

namespace {

constexpr amount whole_percent = 10000;  // discounts of the till have 2 decimals

// What comes off --------------------------------------------------------------------------------------------

amount quantity_sold(const nv_block& m, int line) { return m.at.shipped.quantity(line, quantity_one); }

amount gross_amount(const nv_block& m, int line) {
  return rounded_product(price_in_record(m, m.at.price.number(line)), quantity_sold(m, line), units_in_cent);
}

amount percent_off(const nv_block& m, int line) {
  return rounded_product(m.at.line_discount.number(line), whole_percent, gross_amount(m, line));
}

void take_off(const nv_block& m, amount off, int line) {
  const amount gross = gross_amount(m, line);
  m.at.line_discount.put_amount(gross ? off : 0, line);
  m.at.line_amount.put_amount(gross ? gross - off : 0, line);
  m.at.line_percent.put_amount(percent_off(m, line), line);
}

// What the list says for a customer with this discount.
amount listed_less(const nv_block& m, int line, amount percent) {
  return list_price_less(m, line, ordered_quantity(m, line), percent * (rate_one / whole_percent));
}

// A promotion holds where it is lower than what the customer's own discount leaves, and isn't lowered again.
amount customers_percent(const nv_block& m, int line) {
  const amount percent = m.own.discount.number(), price = m.at.price.number(line);
  if (!price || price != listed_less(m, line, 0)) return percent;
  const amount his = listed_less(m, line, percent);
  const bool is_promoted = his > rounded_product(price, whole_percent - percent, whole_percent) + 1;
  return is_promoted ? rounded_product(price - his, whole_percent, price) : percent;
}

bool takes_discounts(const nv_block& m, int line) {
  const record_ptr item(rcred(m.database, m.at.item.link(line)));
  return !m.at.price.empty(line) && line != unpaid_line(m.at.description) && !is_certificate(m, line) &&
         !(fixed_int(item.get(), inventory::fixed::kind) & inventory::kind::no_discounts);
}

// What comes off all lines comes off this one.
amount usual_percent(const nv_block& m, int line) {
  if (!takes_discounts(m, line)) return 0;
  return has_own_discount(m) ? m.own.discount.number() : customers_percent(m, line);
}

// Cents tell a percentage only roughly: 3.11 of 31.08 are 10.01.
struct discount {
  amount money;
  std::optional<amount> percent;  // none: it was told in money
};

amount amount_for(const nv_block& m, const told_cost& told, int line) {
  return rounded_product(told.figure, quantity_sold(m, line), told.quantity);
}

discount discount_on(const nv_block& m, int line) {
  const field money = m.at.line_discount, percent = m.at.line_percent;
  const told_cost told = last_told_cost(line_figures_of(m), line, {percent, money, m.own.discount});
  if (told.by == money) return {amount_for(m, told, line), {}};
  const amount off = told.by == percent ? told.figure : usual_percent(m, line);
  return {rounded_product(gross_amount(m, line), off, whole_percent), off};
}

// What the line comes to ------------------------------------------------------------------------------------

// The one that the clerk has told. An amount above the line's worth may have made another one since, which
// goes with it.
void put_own_price(nv_block& m, int line) {
  const told_cost told = last_told_cost(line_figures_of(m), line, {m.at.price, m.at.price_code});
  if (told.by == m.at.price) {
    m.at.price.put_number(told.figure, line);
    mark_agreed(m.at.price, line);
  } else if (how_agreed(m.at.price, line) == agreed::by_amount) {
    const bool busy = std::exchange(m.line_busy, true);
    m.at.price.put("", line);
    put_usual_price(m, agreed::no, line);
    m.line_busy = busy;
  }
}

// The discount of the whole sale doesn't count: it may come off a price that an amount has made.
told_cost told_on_line(const nv_block& m, int line) {
  const sale_fields& at = m.at;
  return last_told_cost(line_figures_of(m), line,
                        {at.price, at.price_code, at.line_amount, at.line_percent, at.line_discount});
}

// Less than the line's worth is a discount; anything else makes another price, in whole cents. A gift
// certificate loses what it is redeemed for.
bool leaves_discount(const nv_block& m, amount charged, int line) {
  const amount gross = gross_amount(m, line);
  const bool is_less = gross > 0 ? charged >= 0 && charged < gross : charged <= 0 && charged > gross;
  return is_less && !is_certificate(m, line);
}

// Without an item, the amount waits for another quantity.
void charge_amount(const nv_block& m, const told_cost& told, int line) {
  const amount sold = quantity_sold(m, line);
  if (!sold || !told.quantity) {
    if (!m.at.item.link(line)) m.at.price.put("", line);
    return take_off(m, 0, line);
  }
  const amount charged = amount_for(m, told, line);
  if (leaves_discount(m, charged, line)) return take_off(m, gross_amount(m, line) - charged, line);
  m.at.price.put_amount(price_of_amount(m, charged, sold), line);
  mark_agreed(m.at.price, line, agreed::by_amount);
  take_off(m, 0, line);
  if (sold == told.quantity) m.at.line_amount.put_amount(charged, line);
}

// What is charged with a kit has no amount of its own, and nothing is taken off it.
void charge_line(nv_block& m, int line) {
  const field charged = m.at.line_amount;
  if (is_paid_with_kit(m, line)) {
    for (const field f : {charged, m.at.line_discount, m.at.line_percent}) f.clear(line);
    return;
  }
  put_own_price(m, line);
  const told_cost of_line = told_on_line(m, line);
  if (of_line.by == charged) charge_amount(m, of_line, line);
  if (last_told_cost(line_figures_of(m), line).by == charged) return;
  const discount off = discount_on(m, line);
  take_off(m, off.money, line);
  if (off.percent) m.at.line_percent.put_amount(*off.percent, line);
}

// As if the clerk had typed it on the line, last of all. Nothing: he has emptied it.
void tell(const nv_block& m, field by, std::optional<amount> figure, int line) {
  last_told_cost(line_figures_of(m), line);  // reads what an earlier version has filed
  std::vector<kept_figure> told = kept_figures(m.at.price, line);
  std::erase_if(told, [by](const kept_figure& k) { return k.at == by; });
  if (figure) told.push_back({.at = by, .figure = *figure, .quantity = quantity_sold(m, line)});
  keep_figures(m.at.price, told, line);
}

void complete_line(const nv_block& m, int line) {
  const sale_fields& at = m.at;
  if (at.shipped.empty(line) && !at.price.empty(line)) at.shipped.put("1", line);
  // Nothing is left to deliver, but for what an invoice from the other screen still owes.
  const bool owes_more = m.doc_address && at.ordered.quantity(line) > at.shipped.quantity(line);
  if (!owes_more || at.shipped.is_current()) at.ordered.put(at.shipped.text(line), line);
  if (!at.line_amount.number(line)) return;
  if (at.taxable.empty(line)) at.taxable.put(std::string(1, m.default_taxable), line);
  put_default_account(m, line);
}

// The columns -----------------------------------------------------------------------------------------------

bool may_override(const nv_block& m, field f, int line) {
  const std::string before = current_pws()->before_text;
  const bool is_percent = f == m.at.line_percent || f == m.own.discount;
  const amount off = is_percent ? f.number(line) : f == m.at.line_discount ? percent_off(m, line) : 0;
  const bool too_much = off > whole_percent;
  if (too_much) show_alert(alert::refusal, "A discount can't be more than 100 percent.");
  if (!too_much && ask_supervisor()) return true;
  f.put(before, line);
  f.go(line);
  return false;
}

// The discount of the whole sale takes the place of a line's own, and of an amount that the clerk has told
// for the line. When it is emptied, what he had typed before holds again.
void discount_all_lines(nv_block& m) {
  for (agreed_line& note : m.typed_over) forget_told(note, m.own.discount);  // what was mistyped had another
  for (int line = last_line(m); line > 0; --line) {
    if (!takes_discounts(m, line)) continue;
    tell(m, m.own.discount, has_own_discount(m) ? std::optional(m.own.discount.number()) : std::nullopt,
         line);
    charge_line(m, line);
  }
}

// The price of a component may be added up to its kit's, and a kit whose own is emptied falls apart. False:
// it is a price like all others.
bool price_goes_into_kit(nv_block& m, int line) {
  const kit_role role = role_of(m, line);
  if (role != kit_role::rolled_up && (role != kit_role::kit || !m.at.price.empty(line))) return false;
  price_typed(m, line);
  return true;
}

void put_ordered_as_shipped(nv_block& m, int line) {
  const int kit = role_of(m, line) == kit_role::rolled_up ? kit_above(m, line) : 0;
  const bool kit_follows = kit && !has_typed_price(m, kit) && is_rolled_up(m, kit);
  m.at.ordered.put(m.at.shipped.text(line), line);
  if (kit_follows) roll_up_kit(m, kit);
}

void new_price_typed(nv_block& m, int line) {
  const agreed before = how_agreed(m.at.price, line);
  if (!m.at.price.empty(line)) return mark_agreed(m.at.price, line);
  forget_agreed(m, m.at.price, line);
  put_usual_price(m, before, line);
}

void quantity_typed(nv_block& m, int line) {
  const amount before = m.at.ordered.quantity(line) ? m.at.ordered.quantity(line) : quantity_one;
  put_ordered_as_shipped(m, line);
  follow_quantity(m, line, before);
  tell_lacking_marks(m, line);
}

// False: nothing has changed after all.
bool settle_column(nv_block& m, int line) {
  const sale_fields& at = m.at;
  for (const field guarded : {at.price, at.line_amount, at.line_discount, at.line_percent})
    if (guarded.is_current() && !may_override(m, guarded, line)) return false;
  if (at.price.is_current() && price_goes_into_kit(m, line)) return true;
  if (at.price.is_current() || at.line_amount.is_current())
    cap_gift_certificate(m, at.price.is_current() ? at.price : at.line_amount, line);
  note_typed_cost(line_figures_of(m), line);
  for (const field off : {at.line_amount, at.line_discount, at.line_percent})
    if (off.is_current() && off.empty(line)) forget_agreed(m, off, line);
  if (at.price.is_current()) new_price_typed(m, line);
  if (at.taxable.is_current()) taxable_typed(m, line);
  if (at.shipped.is_current()) quantity_typed(m, line);
  if (at.price_code.is_current()) {
    const bool busy = std::exchange(m.line_busy, true);
    price_code_typed(m, line);
    m.line_busy = busy;
  }
  charge_line(m, line);
  return true;
}

// Enter leads on to whatever the sale needs next.
void move_on(nv_block& m, int line) {
  const sale_fields& at = m.at;
  const PWS* task = current_pws();
  if (!moves_on() || task->has(flag::jump)) return;
  if (at.description.is_current() && at.item.empty(line) && at.description.empty(line)) {
    drop_untouched_lines(m);
    pole_totals(m);
    m.own.tendered.go(std::max(tender_rows(m.own), 1));
  } else if (at.description.is_current() && at.price.empty(line)) {
    at.price.go(line);
  } else if (at.price.is_current() && !at.price.number(line)) {
    at.line_amount.go(line);
  } else if (!at.line_amount.empty(line) && !at.description.empty(line)) {
    at.item.go(last_line(m) + 1);
  }
}

}

void line_changed(nv_block& m, int line) {
  if (m.at.customer.empty()) enter_cash_sale(m);
  if (role_of(m, line) == kit_role::rolled_up) charge_line(m, kit_above(m, line));
  complete_line(m, line);
  sum_up_hidden_lines(m);  // of an invoice of the office
  pole_item(m, line);
  enter_tender(m);
}

// A quantity alone sells nothing.
void drop_untouched_lines(const nv_block& m) {
  const sale_fields& at = m.at;
  for (int line = at.shipped.lines(); line > 0; --line)
    if (at.item.empty(line) && at.description.empty(line) && at.price.empty(line)) {
      at.shipped.put("", line);
      at.ordered.put("", line);
    }
}

bool has_own_discount(const nv_block& m) { return m.own.discount.link(); }

// Emptied, it is the customer's own again.
static void mark_sale_discount(const nv_block& m) {
  if (m.own.discount.empty()) m.own.discount.put_amount(m.customers_discount);
  const bool is_his = m.own.discount.number() == m.customers_discount;
  mark_agreed(m.own.discount, 1, is_his ? agreed::no : agreed::by_clerk);
}

void settle_till_line(nv_block& m, int line) {
  charge_line(m, line);
  if (!m.line_busy) line_changed(m, line);
}

bool charge_lines(nv_block& m) {
  bool changed = false;
  for (int line = last_line(m); line > 0; --line) {
    if (m.at.price.empty(line)) continue;
    const amount before = m.at.line_amount.number(line);
    charge_line(m, line);
    changed |= m.at.line_amount.number(line) != before;
  }
  return changed;
}

bool is_sold_at_till(const nv_block& m) {
  return m.at_till || (m.doc_address && text_in(m.working_record, nv::text::sold_at_till) == "Y");
}

void charge_typed_price(nv_block& m, int line) {
  const bool is_emptied = !*current_pws()->edit_text;  // the usual one stands there again
  if (is_emptied || !was_edited() || !is_sold_at_till(m)) return;
  const amount gross = gross_amount(m, line);
  if (amount_at_till(m, line) != gross) tell(m, m.at.line_amount, gross, line);
  settle_line(m, line);
}

std::optional<amount> amount_at_till(const sale_block& s, int line) {
  const auto& m = static_cast<const nv_block&>(s);
  if (!is_sold_at_till(m)) return {};
  const told_cost told = last_told_cost(line_figures_of(m), line);
  if (told.by != m.at.line_amount) return gross_amount(m, line) - discount_on(m, line).money;
  const amount sold = quantity_sold(m, line), charged = amount_for(m, told, line);
  if (sold == told.quantity || leaves_discount(m, charged, line)) return charged;
  return rounded_product(price_in_record(m, price_of_amount(m, charged, sold)), sold, units_in_cent);
}

void pos_line_entry(nv_block& m) {
  const sale_fields& at = m.at;
  PWS* const task = current_pws();
  const int line = task->curline;
  const bool in_lines = is_in_lines(m), scans = scanner_lead_typed();
  if (task->reqevent == field_event::delete_line) {
    if (!in_lines || !document_edited(m)) return;
    const int kit = role_of(m, line) == kit_role::rolled_up ? kit_above(m, line) : 0;
    line_deleted(m, line);
    if (kit) charge_line(m, kit);
    return enter_tender(m);
  }
  if (was_edited() && may_change(m)) {
    if (in_lines) {
      if (!refuses_line(m, line) && settle_column(m, line)) line_changed(m, line);
    } else if (m.own.on_account.is_current()) {
      if (refuses_scan(m.own.on_account, 1, at.total.number())) return at.item.go(last_line(m) + 1);
      charge_to_account(m);
    } else {
      if (m.own.discount.is_current() && may_override(m, m.own.discount, 1)) {
        mark_sale_discount(m);
        discount_all_lines(m);
      }
      enter_tender(m);
    }
  }
  if (scans) {
    m.scan_pending = true;
    at.item.go(in_lines && !at.item.link(line) && at.description.empty(line) ? line : last_line(m) + 1);
  } else if (in_lines) {
    move_on(m, line);
  }
}

void blank_at_till(nv_block& m) {
  for (const field f : {m.at.subtotal, m.at.tax, m.at.total, m.own.change_due}) f.put("000");
  if (screen_page(0) > 1) screen_page(1);
  pole_idle();
}

// The screen of invoices has the customer's discount in the prices. Here it would come off once more.
static void take_discount_out_of_price(const nv_block& m, amount discount, int line) {
  const field price = m.at.price;
  if (last_told_cost(line_figures_of(m), line, {price, m.at.line_amount}).by) return;
  if (!price.number(line) || gross_amount(m, line) != m.at.line_amount.number(line)) return;
  if (price.number(line) == listed_less(m, line, discount)) price.put_amount(listed_less(m, line, 0), line);
}

// No record keeps that an amount has made the price. It shows where that isn't the list's.
static void note_price_of_amount(const nv_block& m, int line) {
  const told_cost told = told_on_line(m, line);
  const amount price = m.at.price.number(line);
  if (told.by == m.at.line_amount && price == price_of_amount(m, told.figure, told.quantity) &&
      price != list_price(m, line, ordered_quantity(m, line)))
    mark_agreed(m.at.price, line, agreed::by_amount);
}

// A stored line may have come to something else than what was told here, as in the office. That is an amount
// like any other.
void tell_amounts_as_they_stand(nv_block& m) {
  for (int line = last_line(m); line > 0; --line) {
    const amount stands = m.at.line_amount.number(line);
    if (m.at.price.empty(line)) continue;
    if (amount_by_price(m, line) != stands) tell(m, m.at.line_amount, stands, line);
    if (!m.at_till) continue;
    note_price_of_amount(m, line);
    charge_line(m, line);
  }
}

void show_tills_prices(nv_block& m) {
  for (int line = last_line(m); line > 0 && m.customers_discount; --line)
    take_discount_out_of_price(m, m.customers_discount, line);
  tell_amounts_as_they_stand(m);
}

void show_at_till(nv_block& m) {
  const sale_fields& at = m.at;
  tell_cashier(m.own, has_memo_terms(m) ? "Credit memo" : "");  // its amounts look like those of a sale
  if (const record_ptr who = get::read(T_NAME, at.customer.link())) show_name_box(m, who.get());
  m.own.operation.put(m.terms.flags & terms_flag::repair    ? "R"
                      : m.terms.flags & terms_flag::layaway ? "L"
                                                            : "S");
  if (!(m.terms.flags & terms_flag::layaway))
    count_deposit_as_cash(m);  // older sales had their goods at once
  put_missing_row(m.own, m.terms);
  if (m.own.on_account.number()) m.own.change.put_amount(m.own.cash.number());
  m.tendered_total = at.total.number();
  m.tendered_customer = at.customer.link();
  const amount change =
      tendered_in(m.own, 1, tender_rows(m.own)) + m.own.on_account.number() - at.total.number();
  m.own.change_due.put(change > 0 ? std::to_string(change) : "000");
}

// The lines of a sale at the till.
#include <algorithm>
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

// Amounts of a line -----------------------------------------------------------------------------------------

amount units_to_cents(const nv_block& m) { return m.price_decimals == 2 ? quantity_one : quantity_one * 100; }
amount quantity_sold(const nv_block& m, int line) { return m.at.shipped.quantity(line, quantity_one); }

amount gross_amount(const nv_block& m, int line) {
  return rounded_product(m.at.price.number(line), quantity_sold(m, line), units_to_cents(m));
}

amount percent_off(const nv_block& m, int line) {
  return rounded_product(m.at.line_discount.number(line), whole_percent, gross_amount(m, line));
}

amount price_that_makes(const nv_block& m, amount total, int line) {
  return rounded_product(total, units_to_cents(m), quantity_sold(m, line));
}

void put_percent(const nv_block& m, int line) { m.at.line_percent.put_amount(percent_off(m, line), line); }

// The amount is the price times the quantity, less the discount.
void amount_from_discount(const nv_block& m, int line) {
  const amount gross = gross_amount(m, line);
  m.at.line_discount.put_amount(gross ? m.at.line_discount.number(line) : 0, line);
  m.at.line_amount.put_amount(gross - m.at.line_discount.number(line), line);
}

amount off_amount(const nv_block& m, int line, amount percent) {
  return rounded_product(gross_amount(m, line), percent, whole_percent);
}

// What the list says for a customer with this discount.
amount listed_less(nv_block& m, int line, amount percent) {
  m.name_rate = percent * (rate_one / whole_percent);
  const amount price = list_price(m, line, ordered_quantity(m, line));
  m.name_rate = 0;
  return price;
}

// A promotion holds where it is lower than what the customer's own discount leaves, and isn't lowered again.
amount own_percent(nv_block& m, int line, amount percent) {
  const amount price = m.at.price.number(line);
  if (!price || price != listed_less(m, line, 0)) return percent;
  const amount his = listed_less(m, line, percent);
  const bool is_promoted = his > rounded_product(price, whole_percent - percent, whole_percent) + 1;
  return is_promoted ? rounded_product(price - his, whole_percent, price) : percent;
}

void amount_from_percent(const nv_block& m, int line) {
  const amount percent = m.at.line_percent.number(line);
  m.at.line_percent.put_amount(percent, line);
  m.at.line_discount.put_amount(off_amount(m, line, percent), line);
  amount_from_discount(m, line);
}

// What a typed amount leaves off is so many cents, though a percentage is shown.
bool is_percent_off(const nv_block& m, int line) {
  const bool by_amount = has_typed_amount(m, line) && !m.at.line_percent.link(line);
  return m.at.line_percent.number(line) && !by_amount;
}

bool has_discount_in_money(const nv_block& m, int line) {
  return m.at.line_percent.link(line) == static_cast<mlDMA>(agreed::as_amount);
}

// Two dollars off stay two dollars when the item or its price is put right, as far as it costs that much.
bool keeps_cents_off(const nv_block& m, int line) {
  const amount off = std::abs(m.at.line_discount.number(line));
  return has_discount_in_money(m, line) && off && off <= std::abs(gross_amount(m, line));
}

void amount_from_price(const nv_block& m, int line) {
  if (is_percent_off(m, line) && !keeps_cents_off(m, line)) return amount_from_percent(m, line);
  amount_from_discount(m, line);
  if (has_discount_in_money(m, line)) put_percent(m, line);
}

told_cost told_price(const nv_block& m, int line) {
  return last_told_cost(line_figures_of(m), line, {m.at.price, m.at.price_code});
}

// An amount above the line's worth has made its price, to the cent. That goes when the amount was mistyped.
void take_back_price_of_amount(const nv_block& m, int line) {
  const amount stood = gross_amount(m, line) - m.at.line_discount.number(line);
  const bool has_made_price =
      !quantity_sold(m, line) || m.at.price.number(line) == price_that_makes(m, stood, line);
  if (!has_typed_amount(m, line) || !has_made_price) return;
  const told_cost own = told_price(m, line);
  m.at.price.put_amount(own.by == m.at.price ? own.figure : list_price(m, line, ordered_quantity(m, line)),
                        line);
}

// Less than the line's worth is a discount; anything else is another price. A gift certificate loses what it
// is redeemed for.
void price_from_amount(const nv_block& m, int line) {
  take_back_price_of_amount(m, line);
  const amount typed = m.at.line_amount.number(line), gross = gross_amount(m, line);
  if (!typed) return amount_from_price(m, line);
  mark_agreed(m.at.price, line, agreed::as_amount);
  const bool is_less = gross > 0 ? typed > 0 && typed <= gross : typed < 0 && typed >= gross,
             discounted = is_less && !is_certificate(m, line);
  m.at.line_discount.put_amount(discounted ? gross - typed : 0, line);
  if (!m.at.line_percent.empty(line)) put_percent(m, line);
  if (discounted || !quantity_sold(m, line)) return;
  m.at.price.put_amount(price_that_makes(m, typed, line), line);
}

bool takes_discounts(const nv_block& m, int line) {
  const record_ptr item(rcred(m.database, m.at.item.link(line)));
  return !m.at.price.empty(line) && line != unpaid_line(m.at.description) && !is_certificate(m, line) &&
         !(fixed_int(item.get(), inventory::fixed::kind) & inventory::kind::no_discounts);
}

// What comes off all lines comes off this one. The customer's own discount is shown there too: at the till no
// price contains it.
amount sale_percent(nv_block& m, int line) {
  const amount percent = m.own.discount.number();
  return has_own_discount(m) ? percent : own_percent(m, line, percent);
}

void take_sale_discount(nv_block& m, int line) {
  const bool is_typed = m.at.line_percent.link(line) || has_typed_amount(m, line);  // also that there is none
  if (m.at.line_percent.empty(line) && !is_typed && takes_discounts(m, line))
    m.at.line_percent.put_amount(sale_percent(m, line), line);
}

// The discount of the whole sale takes the place of a line's own, and of an amount that the clerk has told
// for the line, which is another way to give one. It is told there like any other figure: what he types on
// the line later holds, and when it is emptied, what he had typed before holds again.
void tell_sale_discount(const nv_block& m, int line) {
  const line_figures figures = line_figures_of(m);
  last_told_cost(figures, line);  // reads what an earlier version has filed
  std::vector<kept_figure> told = kept_figures(m.at.price, line);
  std::erase_if(told, [&](const kept_figure& k) { return k.at == m.own.discount; });
  if (has_own_discount(m))
    told.push_back({.at = m.own.discount, .figure = m.own.discount.number(), .quantity = 0});
  keep_figures(m.at.price, told, line);
}

void discount_line(nv_block& m, int line) {
  if (m.at.price.empty(line)) m.at.line_percent.clear(line);
  if (!takes_discounts(m, line)) return;
  if (has_typed_amount(m, line)) m.at.price.put_link(static_cast<mlDMA>(agreed::no), line);  // it gives way
  m.at.line_percent.put_amount(sale_percent(m, line), line);
  mark_agreed(m.at.line_percent, line, agreed::no);
  amount_from_percent(m, line);
}

// The price or the discount that a typed amount had made goes with it.
void forget_amount(nv_block& m, int line) {
  const agreed before = how_agreed(m.at.price, line);
  forget_typed_amount(m, line);
  if (m.at.price.is_current() || m.at.price_code.is_current()) return;
  m.at.price.put("", line);
  put_usual_price(m, before, line);
}

void put_told_price(nv_block& m, int line) {
  const told_cost told = told_price(m, line);
  if (told.by != m.at.price) return;
  m.at.price.put_number(told.figure, line);
  mark_agreed(m.at.price, line);
}

// The one that the clerk has told for the line last, or else that of the whole sale: whoever takes nothing
// off types 0.
void take_told_discount(nv_block& m, int line) {
  const field percent = m.at.line_percent, money = m.at.line_discount;
  const told_cost told = last_told_cost(line_figures_of(m), line, {percent, money, m.own.discount});
  for (const field f : {money, percent}) {
    if (f.is_current() && f.empty(line)) forget_agreed(m, f, line);
    f.clear(line);
  }
  if (told.by && told.by == m.own.discount) return discount_line(m, line);
  if (told.by) told.by.put_number(told.figure, line);
  if (told.by == money) {
    put_percent(m, line);
    mark_agreed(percent, line, agreed::as_amount);
    return amount_from_discount(m, line);
  }
  if (told.by)
    mark_agreed(percent, line);
  else
    take_sale_discount(m, line);
  amount_from_price(m, line);
}

// Without an item, the amount waits for another quantity.
void charge_told_amount(nv_block& m, const told_cost& told, int line) {
  const amount sold = quantity_sold(m, line);
  if ((!sold || !told.quantity) && m.at.item.link(line)) return amount_from_price(m, line);
  m.at.line_amount.put_amount(sold ? rounded_product(told.figure, sold, told.quantity) : 0, line);
  if (!sold) return m.at.price.put("", line);
  price_from_amount(m, line);
  if (sold != told.quantity) amount_from_discount(m, line);  // the price that it has made is in whole cents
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

void discount_all_lines(nv_block& m) {
  // What was mistyped had another discount. A price that was typed for it still holds.
  for (agreed_line& note : m.typed_over) {
    note.total = note.discount = note.percent = 0;
    forget_told(note, m.own.discount);
  }
  for (int line = last_line(m); line > 0; --line) {
    if (m.at.price.empty(line)) m.at.line_percent.clear(line);
    if (!takes_discounts(m, line)) continue;
    tell_sale_discount(m, line);
    const told_cost told = last_told_cost(line_figures_of(m), line);
    if (told.by == m.at.line_amount)
      charge_told_amount(m, told, line);
    else
      take_told_discount(m, line);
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

// What is charged with the kit has no amount of its own, and nothing is taken off it.
bool is_charged_with_kit(const nv_block& m, int line) {
  return is_paid_with_kit(m, line) && m.at.price.empty(line);
}

void put_ordered_as_shipped(nv_block& m, int line) {
  const int kit = role_of(m, line) == kit_role::rolled_up ? kit_above(m, line) : 0;
  const bool kit_follows = kit && !has_typed_price(m, kit) && is_rolled_up(m, kit);
  m.at.ordered.put(m.at.shipped.text(line), line);
  if (kit_follows) roll_up_kit(m, kit);
}

void new_price_typed(nv_block& m, int line) {
  const agreed before = how_agreed(m.at.price, line);
  forget_typed_amount(m, line);
  if (m.at.price.empty(line)) forget_agreed(m, m.at.price, line);
  mark_agreed(m.at.price, line);
  if (m.at.price.empty(line)) put_usual_price(m, before, line);
}

void quantity_typed(nv_block& m, int line) {
  note_agreed_quantity(m, line);
  share_typed_amount(m, line, quantity_of(current_pws()->before_text));
  const amount before = m.at.ordered.quantity(line) ? m.at.ordered.quantity(line) : quantity_one;
  put_ordered_as_shipped(m, line);
  follow_quantity(m, line, before);
  tell_lacking_marks(m, line);
}

// False: nothing has changed after all.
bool settle_column(nv_block& m, int line) {
  const sale_fields& at = m.at;
  for (const field guarded : {at.price, at.line_amount, m.at.line_discount, m.at.line_percent})
    if (guarded.is_current() && !may_override(m, guarded, line)) return false;
  if (at.price.is_current() && price_goes_into_kit(m, line)) return true;
  if (at.price.is_current() || at.line_amount.is_current())
    cap_gift_certificate(m, at.price.is_current() ? at.price : at.line_amount, line);
  const line_figures figures = line_figures_of(m);
  const told_cost of_goods = last_told_cost(figures, line, {at.price, at.price_code, at.line_amount});
  const bool went_by_amount = of_goods.by == at.line_amount && !at.shipped.is_current();
  note_typed_cost(figures, line);
  if (at.price.is_current()) new_price_typed(m, line);
  if (at.taxable.is_current()) taxable_typed(m, line);
  if (at.shipped.is_current()) quantity_typed(m, line);
  if (at.price_code.is_current()) {
    const bool busy = std::exchange(m.line_busy, true);
    price_code_typed(m, line);
    m.line_busy = busy;
    put_told_price(m, line);
  }
  if (is_charged_with_kit(m, line)) {
    for (const field f : {at.line_amount, at.line_discount, at.line_percent}) f.clear(line);
    return true;
  }
  if (at.description.is_current() || at.taxable.is_current()) return true;
  const told_cost told = last_told_cost(figures, line);
  const bool has_told_discount = last_told_cost(figures, line, {at.line_discount, at.line_percent}).by,
             tells_discount = at.line_discount.is_current() || at.line_percent.is_current() ||
                              (at.price_code.is_current() && has_told_discount);
  if (told.by == at.line_amount) {
    charge_told_amount(m, told, line);
  } else if (went_by_amount || tells_discount || at.line_amount.is_current()) {
    if (at.line_amount.is_current()) forget_agreed(m, at.line_amount, line);
    if (went_by_amount) forget_amount(m, line);
    put_told_price(m, line);
    take_told_discount(m, line);
  } else {
    if (!at.shipped.is_current()) take_sale_discount(m, line);
    amount_from_price(m, line);
    if (!at.price.is_current()) charge_agreed_quantity(m, line);
  }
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
  if (role_of(m, line) == kit_role::rolled_up) amount_from_price(m, kit_above(m, line));
  complete_line(m, line);
  sum_up_hidden_lines(m);  // of an invoice of the office
  pole_item(m, line);
  enter_tender(m);
}

void share_typed_amount(const nv_block& m, int line, amount before) {
  const amount off = m.at.line_discount.number(line);
  if (!before || !off || (is_percent_off(m, line) && !has_discount_in_money(m, line))) return;
  m.at.line_discount.put_amount(rounded_product(off, quantity_sold(m, line), before), line);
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
  take_sale_discount(m, line);
  amount_from_price(m, line);
  line_changed(m, line);
}

// A discount or an amount that was typed for a line stays. Of a stored one only the cents are known.
void follow_discount(nv_block& m, amount before) {
  if (m.own.discount.number() == before) return;
  for (int line = last_line(m); line > 0; --line) {
    if (has_typed_amount(m, line) || m.at.line_percent.link(line)) continue;
    const amount off = m.at.line_discount.number(line);
    if (off == off_amount(m, line, before) || off == off_amount(m, line, own_percent(m, line, before)))
      discount_line(m, line);
  }
}

// Two dollars off are two dollars for each customer, ten percent are ten percent, and a typed amount stays.
bool renew_till_prices(nv_block& m, const std::vector<int>& listed) {
  if (m.doc_address && listed.empty()) return false;
  const column before(0, m.at.price), charged(0, m.at.line_amount), off(0, m.at.line_discount);
  std::vector<bool> typed_amount(last_line(m) + 1);
  for (int line = last_line(m); line > 0; --line) typed_amount[line] = has_typed_amount(m, line);
  const bool changed = renew_prices(m, listed);
  for (int line = last_line(m); line > 0; --line) {
    if (typed_amount[line]) {
      m.at.line_amount.put(charged[line], line);
      price_from_amount(m, line);
      continue;
    }
    const bool same_price = m.at.price.number(line) == before.number(line);
    const bool same_cents =
        has_discount_in_money(m, line) && std::abs(off.number(line)) <= std::abs(gross_amount(m, line));
    if (same_price || same_cents) m.at.line_discount.put(off[line], line);
    if (same_price) {
      m.at.line_amount.put(charged[line], line);
    } else if (same_cents) {
      put_percent(m, line);
      amount_from_discount(m, line);
    } else {
      amount_from_price(m, line);
    }
  }
  return changed;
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
    if (kit) amount_from_price(m, kit);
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

void store_typed_discounts(const filing& f, const nv_block& m) {
  const field price = m.at.price.in(f.screen.get()), percent = m.at.line_percent.in(f.screen.get());
  column typed;
  for (int line = price.lines(); line > 0; --line) {
    if (price.link(line) == static_cast<mlDMA>(agreed::as_amount))
      typed.put(line, "A");
    else if (percent.link(line) == static_cast<mlDMA>(agreed::as_amount))
      typed.put(line, "D");
    else if (percent.link(line))
      typed.put_number(line, percent.number(line));
  }
  typed.put_into(f.record.get(), nv::text::typed_discount);
}

// The screen of invoices has the customer's discount in the prices. Here it would come off once more.
static void take_discount_out_of_price(nv_block& m, int line) {
  const field price = m.at.price;
  if (!price.number(line) || gross_amount(m, line) != m.at.line_amount.number(line)) return;
  if (price.number(line) == listed_less(m, line, m.customers_discount))
    price.put_amount(listed_less(m, line, 0), line);
}

// What comes off a line is what its amount lacks of price times quantity. That tells a percentage only
// roughly: 3.11 of 31.08 are 10.01.
static void show_discount(nv_block& m, int line, const std::string& typed) {
  if (typed.empty() && m.customers_discount) take_discount_out_of_price(m, line);
  const amount discount = gross_amount(m, line) - m.at.line_amount.number(line);
  if (m.at.price.empty(line) || (!discount && typed.empty())) return;
  m.at.line_discount.put_amount(discount, line);
  const bool as_amount = typed == "A", in_money = typed == "D";
  const amount percent = typed.empty() ? sale_percent(m, line) : text_to_int64(typed.c_str());
  if (!as_amount && !in_money && off_amount(m, line, percent) == discount)
    m.at.line_percent.put_amount(percent, line);
  else
    put_percent(m, line);
  if (as_amount)
    mark_agreed(m.at.price, line, agreed::as_amount);
  else if (!typed.empty())
    mark_agreed(m.at.line_percent, line, in_money ? agreed::as_amount : agreed::by_clerk);
}

void show_at_till(nv_block& m) {
  const sale_fields& at = m.at;
  tell_cashier(m.own, has_memo_terms(m) ? "Credit memo" : "");  // its amounts look like those of a sale
  const column typed(m.working_record, nv::text::typed_discount);
  for (int line = last_line(m); line > 0; --line) show_discount(m, line, typed[line]);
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

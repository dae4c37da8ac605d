// What follows when a column of a line is typed: quantities, units and packages, prices, pure live seed.
#include <cmath>
#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "firms.h"
#include "grkit/packages.h"
#include "grkit/pure_seed.h"
#include "grko.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"

namespace {

double decimal(amount n) { return static_cast<double>(n) / quantity_one; }

// A scanner may send a quantity right behind what stood there: 1.5.2 is 2.
void tidy(field column, int line) {
  const std::string typed = column.text(line);
  if (std::ranges::count(typed, '.') > 1) column.put(typed.substr(typed.rfind('.') + 1), line);
  tidy_quantity(column, line);
}

// Quantities ------------------------------------------------------------------------------------------------

// What is still open changes by as much as is ordered.
void ordered_typed(order_block& m, int line) {
  const seed_sale_fields& at = m.at;
  tidy(at.ordered, line);
  const amount before = quantity_of(current_pws()->before_text), now = at.ordered.quantity(line);
  if (at.ordered.empty(line))
    at.shipped.put("", line);
  else
    at.shipped.put_quantity(at.shipped.empty(line) ? now : at.shipped.quantity(line) + now - before, line);
  if (at.discount && m.name_rate && at.discount.empty(line)) {
    constexpr amount rate_of_percent = 100;  // two decimals of a percent in six of a rate
    at.discount.put_number(rounded_quotient(m.name_rate, rate_of_percent), line);
  }
  follow_with_discounts(m, line);
  settle_deposit(m, line);
  if (at.price.empty(line)) price_lines(m, line);
  tell_allocation(m, line);
}

void extra_typed(order_block& m, int line) {
  const seed_sale_fields& at = m.at;
  tidy(m.own.extra, line);
  const amount more = m.own.extra.quantity(line) - quantity_of(current_pws()->before_text);
  at.shipped.put_quantity(at.shipped.quantity(line) + more, line);
}

void open_typed(order_block& m, int line) {
  tidy(m.at.shipped, line);
  if (m.at.ordered.empty(line)) m.at.ordered.put(m.at.shipped.text(line), line);
}

// Prices ----------------------------------------------------------------------------------------------------

void price_typed(order_block& m, int line) {
  const seed_sale_fields& at = m.at;
  const std::string unit = ParseHowpak(at.package.text(line)).unit;
  if (was_edited() && !unit.empty() && setting_is_on("UPRICE_IS_PER_LB")) {
    double price = decimal(at.price.number(line));
    if (to_uomf(nullptr, {unit}, unit_of(m, line), goods_of(m, line), &price))
      at.price.put_amount(std::llround(price * quantity_one), line);
  }
  keep_twin(m, at.price, line);
}

// An amount that was typed tells the price.
void amount_typed(order_block& m, int line) {
  const seed_sale_fields& at = m.at;
  constexpr amount units_in_cent = quantity_one * quantity_one / money_one;
  const amount quantity = at.shipped.quantity(line, quantity_one), typed = at.amount.number(line);
  put_money_or_none(m, at.price, rounded_product(typed, units_in_cent, quantity ? quantity : quantity_one),
                    line);
  at.discount.put("", line);
}

void description_typed(order_block& m, int line) {
  if (!m.at.description.empty(line) && !m.at.item.link(line)) put_usual_account(m, line);
}

// Acres: the lines of mixes are sown on each of them
// ---------------------------------------------------------

void acres_typed(order_block& m, int) {
  constexpr amount one_acre = 100;
  constexpr std::uint32_t yes_proposed = 0x100420;
  const amount before = text_to_int64(current_pws()->before_text), now = m.at.acres.number();
  if (!was_edited() || !now || !ask_yes_no(yes_proposed, "Multiply quantities by acres", 10, 20)) return;
  bool in_mix = false;
  goods_at_hand known(m.database);
  for (int line = 1; line <= last_line(m); ++line) {
    const mlDMA variety = m.at.item.link(line);
    const bool is_head = variety && known[variety].has_class("OSM");
    in_mix = variety && (is_head || in_mix);
    if (!in_mix) continue;
    for (const field column : {m.at.ordered, m.at.shipped})
      column.put_quantity(
          rounded_product(column.quantity(line, quantity_one), now, before ? before : one_acre), line);
    if (!is_head) continue;
    std::string text = m.at.description.text(line);
    if (text_find_nocase(text.c_str(), "ACRES)")) text = get::trimmed(text.substr(0, text.rfind('(')));
    char acres[40];
    text_copy_max(acres, std::to_string(now).c_str(), sizeof acres - 1);
    num_text_trim_zeros(num_text_scale_down(acres, money_decimals, sizeof acres - 1));
    m.at.description.put(text + " (" + acres + " acres)", line);
  }
}

void tax_rate_typed(order_block& m, int) { m.tax_rate = m.at.tax_rate.number(); }

constexpr struct {
  field seed_sale_fields::*typed;
  void (*follow)(order_block&, int line);
} columns[] = {{&seed_sale_fields::ordered, ordered_typed},
               {&seed_sale_fields::shipped, open_typed},
               {&seed_sale_fields::price, price_typed},
               {&seed_sale_fields::amount, amount_typed},
               {&seed_sale_fields::description, description_typed},
               {&seed_sale_fields::acres, acres_typed},
               {&seed_sale_fields::tax_rate, tax_rate_typed}};

void line_deleted(order_block& m, int line) {
  for (refusal* r : {&m.item_refused, &m.account_refused})
    if (r->where && r->line == line) *r = {};
  m.line_below_cost = 0;
}

}

int quantity_field() {
  order_block& m = current_order();
  const PWS* task = current_pws();
  const int line = task->curline;
  if (m.screen && has_ended_with(m.scan_lead)) {
    m.at.item.go(line);
    return 0;
  }
  if (m.screen && has_ended_with(m.scan_end) && may_change(m)) {
    take_scanned_lot(m, line);
    return 0;
  }
  if (!m.screen || !may_change(m)) return 0;
  if (task->reqevent == field_event::delete_line) {
    line_deleted(m, line);
  } else {
    if (!was_edited() || (is_in_lines(m) && refuses_line(m, line))) return 0;
    if (m.own.extra.is_current()) extra_typed(m, line);
    for (const auto& c : columns)
      if ((m.at.*c.typed).is_current()) c.follow(m, line);
  }
  add_up_order(m);
  return 0;
}

// Units and packages ----------------------------------------------------------------------------------------

namespace {

void refuse_unit(const order_block& m, const char* why, int line) {
  show_alert(alert::refusal, why);
  m.at.unit.go(line);
}

// A digit stands for a package that the company has defined: UOM3 is 50LB BAG.
bool take_defined_unit(const order_block& m, int line) {
  const std::string typed = m.at.unit.text(line);
  if (typed.empty() || typed[0] < '0' || typed[0] > '9') return true;
  if (std::atoi(typed.c_str()) > 9) {
    refuse_unit(m, "Use 0 through 9", line);
    return false;
  }
  char package[100];
  if (!get_setting(m.system_defaults, 0, ("UOM" + typed.substr(0, 1)).c_str(), package)) {
    refuse_unit(m, "No definition for that unit of measure", line);
    return false;
  }
  m.at.unit.put("E", line);
  m.at.package.put(norm_package(package), line);
  return true;
}

void take_package(const order_block& m, int line) {
  const packing typed = SeparateHowpak(norm_package(m.at.package.text(line)));
  m.at.package.put(typed.package, line);
  if (!typed.location.empty()) m.at.location.put(typed.location, line);
}

// The price is for the new unit or package now.
void convert_price(const order_block& m, const seed_unit& before, int line) {
  const amount stored = m.at.price.number(line);
  const seed_unit now = unit_of(m, line);
  if (!stored || (now.unit == before.unit && now.package == before.package)) return;
  double price = decimal(stored);
  if (to_uomf(nullptr, before, now, goods_of(m, line), &price))
    put_money_or_none(m, m.at.price, std::llround(price * quantity_one), line);
}

}

int unit_field() {
  order_block& m = current_order();
  const PWS* task = current_pws();
  const int line = task->curline;
  if (is_abandoned() || !was_edited() || !may_change(m)) return 0;
  const std::string typed_over = task->before_text;
  seed_unit before = unit_of(m, line);
  (m.at.unit.is_current() ? before.unit : before.package) = typed_over;
  if (before.unit.empty()) before.unit = "L";
  if (m.at.unit.is_current() && !take_defined_unit(m, line)) return 0;
  if (m.at.package.is_current()) {
    take_package(m, line);
    if (refuses_place(m, line)) return 0;
  }
  settle_deposit(m, line);
  if (m.at.item.link(line)) {
    if (m.at.price.empty(line))
      price_lines(m, line);
    else
      convert_price(m, before, line);
    put_cost(m, line);
  }
  add_up_order(m);
  return 0;
}

// Pure live seed --------------------------------------------------------------------------------------------

namespace {

// The line is sold by the other measure from now on. Its worth stays.
void change_measure(const order_block& m, int line) {
  if (is_by_area(m.at.unit.text(line))) return;
  const seed_goods goods = goods_of(m, line);
  const amount fraction = m.at.pls_share.number(line);
  const bool by_pls = !m.at.is_pls.empty(line);
  for (const field column : {m.at.ordered, m.at.shipped}) {
    if (column.empty(line)) continue;
    const amount now = column.quantity(line);
    column.put_quantity(by_pls ? bulk_to_pls(goods, now, fraction) : pls_to_bulk(goods, now, fraction), line);
  }
  double price = decimal(m.at.price.number(line));
  (by_pls ? bulk_to_pls_f : pls_to_bulk_f)(goods, nullptr, &price, decimal(fraction));
  put_money_or_none(m, m.at.price, std::llround(price * quantity_one), line);
  put_cost(m, line);
}

}

int pls_field() {
  order_block& m = current_order();
  const int line = current_pws()->curline;
  if (!was_edited() || !may_change(m)) return 0;
  if (m.at.is_pls.is_current()) {
    change_measure(m, line);
  } else {
    const auto share = [&](field f) { return f.number(line) ? f.number(line) : quantity_one; };
    m.at.pls_share.put_number(rounded_product(share(m.at.germination), share(m.at.purity), quantity_one),
                              line);
  }
  add_up_order(m);
  return 0;
}

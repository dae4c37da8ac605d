// The lines: quantities, costs and amounts, what a variety brings, and the variance.
//
// An amount is the cost times the quantity received, rounded to the cent. Whoever types the amount itself
// gets the cost that makes it.
#include <cmath>
#include "alerts/alerts.h"
#include "get/items.h"
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "grkit/pure_seed.h"
#include "grvb.h"
#include "modules/document/line_figures.h"
#include "modules/document/stock_accounts.h"
#include "modules/seed_sales/seed_units.h"
#include "modules/sheets/sheets.h"
#include "printers/printers.h"
#include "seedstock/picking.h"
#include "seedstock/varieties.h"
#include "tables/lot.h"
#include "tables/variety.h"

namespace {

constexpr amount rate_one_6 = 1000000;

void fill_account(const bill_block& m, int line) {
  if (!m.at.account.link(line)) m.at.account.put_account(m.line_account, line);
}

// Tax -------------------------------------------------------------------------------------------------------

amount usual_tax_rate(const bill_block& m, int line) {
  const seed_goods goods(m.at.item.link(line), m.database);
  constexpr amount of_item_rate = 100;  // it has 4 decimals, the line's 6
  const amount own = fixed_int(goods.variety(), variety::fixed::tax_rate) * of_item_rate;
  const amount usual = !goods ? m.service_tax : goods.has_class("NSD") ? m.other_tax : m.seed_tax;
  return own ? own : usual;
}

// Commission that is kept back bears no tax unless somebody tells a rate for it.
void renew_tax(const bill_block& m, int line) {
  if (!m.has_tax || (m.own.tax_rate.empty(line) && has_commission(m, line - 1))) return;
  if (m.own.tax_rate.empty(line) && !m.at.price.empty(line))
    m.own.tax_rate.put_amount(usual_tax_rate(m, line), line);
  put_money_or_none(m, m.own.tax, tax_of_line(m, line), line);
}

// One function for each column ------------------------------------------------------------------------------

void ordered_typed(bill_block& m, int line) {
  tidy_seed_quantity(m.at.ordered, line);
  m.seed.second.put(m.at.ordered.text(line), line);
  clear_money(m, m.at.amount, line);
}

void received_typed(bill_block& m, int line) {
  tidy_seed_quantity(m.seed.second, line);
  if (!m.at.price.empty(line)) clear_money(m, m.at.amount, line);
}

// Where it was emptied: what the order says, or else what is usual. What only adds to the cost of seed has
// none.
void charge_as_usual(const bill_block& m, int line) {
  if (!m.at.price.empty(line) || !m.own.classes.empty(line)) return;
  if (const amount agreed = agreed_price(m, line))
    put_money(m, m.at.price, agreed, line);
  else
    put_usual_price(m, line);
}

// What the clerk has told last of the cost holds, whatever else is put right on the line. What a grower gets
// for all that he has brought is that much, whichever quantity is typed beside it.
void charge_as_told(const bill_block& m, int line) {
  told_cost told = last_told_cost(line_figures_of(m), line);
  if (!told.by) return;
  const bool by_amount = told.by == m.at.amount;
  const amount billed = line_quantity(m, line);
  if (by_amount && is_for_seed_at_hand(m, line)) told.quantity = billed;
  const amount price = !by_amount      ? told.figure
                       : told.quantity ? rounded_product(told.figure, units_in_cent, told.quantity)
                                       : 0;
  if (price != m.at.price.number(line)) clear_money(m, m.at.amount, line);
  if (by_amount && !told.quantity)
    clear_money(m, m.at.price, line);
  else
    put_told(m, m.at.price, price, line);
  if (by_amount && billed == told.quantity) put_told(m, m.at.amount, told.figure, line);
}

// The price or the amount
void figure_typed(bill_block& m, int line) {
  const field typed{current_pws()->curprompt};
  keep_twin(m, typed, line);
  note_typed_cost(line_figures_of(m), line);
  if (typed == m.at.price || typed.empty(line)) clear_money(m, m.at.amount, line);
  if (last_told_cost(line_figures_of(m), line).by) {
    charge_as_told(m, line);
  } else if (is_emptied(typed, line)) {  // who gets it for nothing types 0
    clear_money(m, m.at.price, line);
    charge_as_usual(m, line);
  }
  if (m.at.price.number(line) || m.at.amount.number(line))
    fill_account(m, line);
  else if (typed == m.at.price && moves_on())
    m.at.amount.go(line);
}

// Emptied, it goes by the usual rate again: where none is due somebody types 0.
void tax_typed(bill_block& m, int line) {
  keep_twin(m, m.own.tax, line);
  if (m.own.tax.empty(line)) {
    m.own.tax_rate.put("", line);
    return renew_tax(m, line);
  }
  const amount net = m.at.amount.number(line);
  // A rate of 0 stays in its field: an empty one would be filled again with the next quantity.
  if (net) m.own.tax_rate.put_number(rounded_product(m.own.tax.number(line), rate_one_6, net), line);
}

void freight_typed(bill_block& m, int) {
  keep_twin(m, m.bill.freight);
  if (m.bill.freight.number() && moves_on()) m.bill.freight_account.go();
}

void paid_typed(bill_block& m, int) {
  keep_twin(m, m.bill.paid);
  m.paid_settled = false;
}

// The rate isn't a matter of the cost, which an amount rounded to the cent doesn't give back exactly.
void tax_rate_typed(bill_block& m, int line) { renew_tax(m, line); }

// Whether the line comes to another sum. The tax that was typed stays, and a description changes nothing.
bool follow(bill_block& m, int line) {
  const std::pair<field, void (*)(bill_block&, int)> columns[] = {
      {m.at.ordered, ordered_typed},   {m.seed.second, received_typed}, {m.at.price, figure_typed},
      {m.at.amount, figure_typed},     {m.own.tax, tax_typed},          {m.own.tax_rate, tax_rate_typed},
      {m.bill.freight, freight_typed}, {m.bill.paid, paid_typed}};
  for (const auto& [column, settle] : columns)
    if (column.is_current()) settle(m, line);
  const field unrelated[] = {m.own.tax, m.own.tax_rate, m.at.description, m.own.classes, m.seed.pls_share};
  return is_in_lines(m) && std::ranges::none_of(unrelated, [](field f) { return f.is_current(); });
}

}

amount tax_of_line(const bill_block& m, int line) {
  return rounded_product(m.at.amount.number(line), m.own.tax_rate.number(line), rate_one_6);
}

bool is_for_seed_at_hand(const bill_block& m, int line) {
  return m.at.item.link(line) && keeps_stock(goods_of(m, line)) &&
         flags_from_text(m.own.classes.text(line).c_str()) & bill_flag::value_only;
}

// A line without any quantity is for one.
amount line_quantity(const bill_block& m, int line) {
  return m.seed.second.quantity(line, m.at.ordered.empty(line) ? quantity_one : 0);
}

// What was agreed for all that was ordered, or for a load, where its cost doesn't make that to the cent.
static amount worth_by_cost(const bill_block& m, amount quantity, int line) {
  const amount cost = m.at.price.number(line), by_cost = rounded_product(cost, quantity, units_in_cent);
  if (!quantity || is_typed(m.at.price, line)) return by_cost;
  const amount agreed = agreed_total(m, line);
  if (agreed && rounded_product(agreed, units_in_cent, quantity) == cost) return agreed;
  const double of_load = m.seed.is_pls.empty(line) ? cost_by_contract(m, line) : 0;
  return of_load != 0 && std::llround(of_load * quantity_one) == cost ? cents_for(quantity, of_load)
                                                                      : by_cost;
}

void balance_line(const bill_block& m, int line) {
  const amount quantity = line_quantity(m, line), sum = m.at.amount.number(line);
  if (sum) {
    const bool is_told = rounded_product(m.at.price.number(line), quantity, units_in_cent) == sum;
    if (quantity && !is_told)
      put_money_or_none(m, m.at.price, rounded_product(sum, units_in_cent, quantity), line);
  } else {
    put_money_or_none(m, m.at.amount, worth_by_cost(m, quantity, line), line);
  }
  renew_tax(m, line);
}

std::optional<amount> quantity_in_lot(const bill_block& m, int line) {
  const seed_goods goods = goods_of(m, line);
  amount quantity = line_quantity(m, line);
  if (!m.seed.is_pls.empty(line)) quantity = pls_to_bulk(goods, quantity, m.seed.pls_share.number(line));
  return to_lot_uom(&quantity, unit_of(m, line), goods) ? std::optional(quantity) : std::nullopt;
}

// What the lot loses by the line as it stands on the screen; filing settles several of one lot.
static std::optional<amount> worth_given_back(const bill_block& m, int line) {
  const seed_goods goods = goods_of(m, line);
  const bool goes_back = line_quantity(m, line) < 0 && m.variance_account.account;
  const std::optional<amount> quantity = goes_back ? quantity_in_lot(m, line) : std::nullopt;
  if (!quantity) return std::nullopt;
  const auto is_of_lot = [&](const lot_move& filed) {
    return filed.lot == m.lot().link(line) && filed.variety == m.at.item.link(line);
  };
  lot_stock there(goods);
  for (const lot_move& filed : moves_of(m.working_record))
    if (is_of_lot(filed)) there.move(filed, -1);
  const lot_move filed = filed_move(m.working_record, line);
  const bool was_filed = filed.lot && filed.quantity < 0 && is_of_lot(filed);
  const auto cents = worth_given_back(there, *quantity, was_filed ? &filed : nullptr);
  return cents ? std::optional(total(*cents)) : std::nullopt;
}

// What a line for freight, treating or a test costs is no matter of the seed's price. Seed that is free was
// cheaper by all that it should cost. Without an account for variances the lot costs what is paid.
void renew_variance(const bill_block& m, int line) {
  const field per_unit = m.own.variance, sum = m.own.variance_sum;
  const seed_goods goods = goods_of(m, line);
  const std::uint32_t classes = flags_from_text(m.own.classes.text(line).c_str()),
                      letters = flags_from_text(m.bill.flags.text().c_str());
  // The bill for seed that has come already, as growers' is: for one, it tells a sum and no price. So does
  // money that comes back.
  const bool is_value = (classes | letters) & bill_flag::value_only,
             is_sum = is_value && (line_quantity(m, line) == quantity_one || m.at.amount.number(line) < 0);
  const bool is_cost = is_sum || classes & bill_flag::part_of_cost ||
                       (classes | letters) & (bill_flag::freight | bill_flag::no_value);
  const bool can_vary = m.has_standard_costs && goods && !is_cost && keeps_stock(goods);
  double cost = can_vary ? lot_cost(goods).value_or(0) : 0;
  cost = cost_in_line_unit(m, line, cost);
  if (cost != 0 && !m.seed.is_pls.empty(line))
    bulk_to_pls_f(goods, nullptr, &cost, static_cast<double>(m.seed.pls_share.number(line)) / quantity_one);
  const amount price = in_home_currency(m, m.at.price.number(line)),
               usual = std::llround(cost * quantity_one);
  amount more = usual ? price - usual : 0,
         in_all = rounded_product(more, line_quantity(m, line), units_in_cent);
  if (goods && keeps_stock(goods)) {
    const bool may_go_back = !is_cost && !is_value;
    if (const auto worth = may_go_back ? worth_given_back(m, line) : owed_for_load(m, line)) {
      in_all = in_home_currency(m, m.at.amount.number(line)) - *worth;
      more = rounded_product(in_all, units_in_cent, line_quantity(m, line));
    }
  }
  per_unit.put_amount(more, line);
  sum.put_amount(in_all, line);
  const field account = m.own.variance_account;  // another one that somebody has told stays
  if (!more && !in_all)
    account.put_account({}, line);
  else if (!account.link(line))
    account.put_account(m.variance_account, line);
}

void renew_variances(const bill_block& m) {
  for (int line = last_line(m); line; --line) renew_variance(m, line);
}

// What follows from its quantity, unit or cost.
static void renew_line(const bill_block& m, int line) {
  balance_line(m, line);
  renew_variance(m, line);
  renew_commission(m, line);
}

std::vector<int> loads_at_contract_price(const bill_block& m) {
  std::vector<int> lines;
  for (int line = last_line(m); line; --line) {
    const bool is_settled = m.own.order.link(line) || has_told_price(m, line);
    const double agreed = is_settled ? 0 : cost_by_contract(m, line);
    if (agreed != 0 && std::llround(agreed * quantity_one) == m.at.price.number(line)) lines.push_back(line);
  }
  return lines;
}

void price_loads(const bill_block& m, const std::vector<int>& lines) {
  for (const int line : lines) {
    put_usual_price(m, line);
    renew_line(m, line);
  }
}

// Totals ----------------------------------------------------------------------------------------------------

void add_up_bill(document_block& b) {
  const bill_block& m = bill_of(b);
  const auto sum = [](field f) { return column(0, f).total(); };
  const amount tax = m.has_tax ? sum(m.own.tax) : 0;
  if (m.has_tax) put_money_or_none(m, m.own.tax_total, tax);
  put_money_or_none(m, m.bill.total, m.bill.freight.number() + tax + sum(m.at.amount));
}

void calculate_totals(bill_block& m) {
  add_up_bill(m);
  settle_paid_unless_shown(m);
}

// The fields ------------------------------------------------------------------------------------------------

int quantity_field() {
  bill_block& m = current_bill();
  const int line = current_pws()->curline;
  const bool scans = scanner_lead_typed() && is_in_lines(m);
  if (deletes_line(m)) return 0;
  if (!is_abandoned() && was_edited() && may_change(m) && !(is_in_lines(m) && refuses_line(m, line))) {
    const bool is_quantity = m.at.ordered.is_current() || m.seed.second.is_current();
    if (follow(m, line)) {
      const bool has_own_price = m.at.item.link(line) && !m.at.price.empty(line);
      if (is_quantity && (!has_own_price || is_for_seed_at_hand(m, line))) charge_as_told(m, line);
      keep_share_as_typed(m, line);
      renew_line(m, line);
      if (is_quantity) renew_shares(m);
    } else if (m.own.tax.is_current() || m.own.tax_rate.is_current()) {
      keep_share_as_typed(m, line);
    } else if (m.own.classes.is_current()) {
      keep_share_as_typed(m, line);
      renew_variance(m, line);
    } else if (m.seed.pls_share.is_current()) {  // as much pure live seed is another weight now
      const seed_goods lot = goods_of(m, line);
      if (m.seed.pls_share.empty(line) && lot.is_lot())  // emptied, it is the lot's again
        m.seed.pls_share.put_amount(std::llround(lot_pls_pct(lot) * quantity_one), line);
      renew_variance(m, line);
      renew_shares(m);
    }
    calculate_totals(m);
    if (is_in_lines(m) && !m.at.ordered.is_current()) spread_cost_line(m, line);
    const bool is_told = (m.at.price.is_current() || m.at.amount.is_current()) && m.at.amount.number(line);
    if (is_told && moves_on() && m.own.classes.empty(line)) m.at.ordered.go(line_behind(m, line));
  }
  if (scans) m.at.item.go(line);
  return 0;
}

int currency_field() {
  bill_block& m = current_bill();
  bill_currency_field(
      m, {m.at.price, m.at.amount}, [&](int line) { return line_quantity(m, line); },
      [&](int line) { renew_line(m, line); });
  renew_shares(m);
  calculate_totals(m);
  return 0;
}

void fill_seed_class(const bill_block& m, const seed_goods& goods, int line) {
  if (m.own.seed_class.empty(line)) m.own.seed_class.put(seed_class_of(goods), line);
}

static bool has_right_account(bill_block& m, int line) {
  const mlDMA account = m.at.account.link(line);
  if (!account || pays_for_load(m.own.classes.text(line))) return true;
  const bool must_be_stock = keeps_stock(seed_goods(m.at.item.link(line), m.database));
  if (is_inventory(account) == must_be_stock) return true;
  show_alert(alert::plain,
             must_be_stock ? "G/L account must be INVENTORY" : "G/L account can't be INVENTORY");
  m.account_refused = {m.at.account, line};
  return false;
}

// What its lot costs is what this very bill has told: the price is the vendor's, not a proposed one.
static bool is_billed_here(const bill_block& m, mlDMA lot) {
  return m.working_record && lot && occ_locate_value(m.working_record, seed_purchase::value::lot, lot);
}

// A scanner tells the lot alone, and ends it with a sign of its own.
static void take_scanned_lot(const bill_block& m, int line) {
  PWS* task = current_pws();
  const std::string code = "." + get::trimmed(task->edit_text);
  m.at.item.put(code, line);
  get::set_edit_text(task, code);
  task->reqevent = field_event::enter;
  task->raise(flag::changed);
}

// Its order may have the right one. A price that somebody has told stays.
static void put_seed_right(bill_block& m, int line) {
  const amount price = m.at.price.number(line);
  const bool is_told = price && has_told_price(m, line);
  return_to_order(m, line);
  if (is_told)
    put_money(m, m.at.price, price, line);
  else if (m.at.price.number(line) != price)
    clear_money(m, m.at.amount, line);
  keep_terms(m, line);
}

static void go_on_behind_seed(const bill_block& m, int line, bool has_right_account) {
  if (!has_right_account || !m.at.account.link(line))
    m.at.account.go(line);
  else if (!m.at.price.number(line))
    m.at.price.go(line);
  else
    m.at.ordered.go(line_behind(m, line));
}

int item_field() {
  bill_block& m = current_bill();
  int line = current_pws()->curline;
  if (scanner_lead_typed()) {
    m.at.item.go(line);
    return 0;
  }
  const bool is_scanned = has_ended_with(*task_printer_block().pos.barcode_suffix),
             is_one_bag = is_scanned && m.at.ordered.empty(line) && m.seed.second.empty(line);
  if (is_scanned) take_scanned_lot(m, line);
  if (is_one_bag) m.seed.unit.put("U", line);
  const std::string class_before = seed_class_of(goods_of(m, line));
  const mlDMA variety_before = m.at.item.link(line), lot_before = m.lot().link(line);
  const bool was_freight = seed_goods(variety_before, m.database).has_class("FRT");
  const bool has_usual_rate =
      m.own.tax_rate.empty(line) || m.own.tax_rate.number(line) == usual_tax_rate(m, line);
  const bool is_typed_here = was_edited() && !is_abandoned() && *current_pws()->edit_text;
  const auto typed_over = is_typed_here ? make_room_on_commission(m, line) : std::nullopt;
  const vendors_word agreed = m.own.order.link(line)          ? vendors_word::price_and_unit
                              : is_billed_here(m, lot_before) ? vendors_word::price
                                                              : vendors_word::none;
  const seed_taken taken = take_purchased_seed(m, line, agreed);
  if (taken == seed_taken::nothing) {
    if (typed_over) put_commission_back(m, *typed_over, line);
    if (is_one_bag) m.seed.unit.put("", line);
    return 0;
  }
  if (m.account_refused.where == m.at.account && m.account_refused.line == line) m.account_refused = {};
  // Its codes came with it: under them seed would only add to the lot's cost.
  if (was_freight && m.at.item.link(line) != variety_before && !is_typed(m.own.classes, line))
    m.own.classes.put("", line);
  const bool is_other_seed = taken == seed_taken::other_seed;
  if (is_other_seed && m.at.item.link(line) && m.at.item.link(line) != variety_before)
    put_seed_right(m, line);
  if (typed_over) {
    insert_line(m, line);
    put_commission_back(m, *typed_over, line);
  }
  const bool moved = typed_over || (!variety_before && return_commission(m, line));
  if (moved) ++line;
  forget_former_commission(m, line);
  if (m.own.seed_class.text(line) == class_before) m.own.seed_class.put("", line);
  if (m.at.item.link(line)) {
    put_usual_quantity(m, m.seed.second, line);
    fill_seed_class(m, goods_of(m, line), line);
    if (m.has_tax && has_usual_rate) m.own.tax_rate.put_amount(usual_tax_rate(m, line), line);
  }
  if (taken == seed_taken::put_right) charge_as_usual(m, line);
  charge_as_told(m, line);
  keep_share_as_typed(m, line);
  renew_line(m, line);
  if (lot_before != m.lot().link(line)) {
    move_typed_shares(m, line, lot_before);
    renew_shares(m);
  }
  calculate_totals(m);
  if (!m.at.item.link(line)) return 0;
  const bool fits = has_right_account(m, line);
  offer_commission(m, line);
  if (moves_on())
    go_on_behind_seed(m, line, fits);
  else if (moved)
    m.at.description.go(line);
  return 0;
}

int unit_field() {
  bill_block& m = current_bill();
  const int line = current_pws()->curline;
  const amount price_before = m.at.price.number(line);
  if (!unit_typed(m, line)) return 0;
  // Where the price stays, so does an amount that was typed, which it may not give to the cent.
  if (m.at.price.number(line) != price_before) clear_money(m, m.at.amount, line);
  keep_share_as_typed(m, line);
  renew_line(m, line);
  renew_shares(m);
  calculate_totals(m);
  return 0;
}

int place_field() {
  bill_block& m = current_bill();
  return location_field(m, m.seed.package, goods_of(m, current_pws()->curline));
}

int pls_field() {
  bill_block& m = current_bill();
  const int line = current_pws()->curline;
  if (deletes_line(m) || !was_edited() || !may_change(m)) return 0;
  pls_typed(m, line);
  renew_line(m, line);
  renew_shares(m);
  calculate_totals(m);
  return 0;
}

// What lies on the scale, in the line's unit.
int weigh() {
  bill_block& m = current_bill();
  const int line = current_pws()->curline;
  const field quantity{current_pws()->curprompt};
  char weight[20] = "", unit[10] = "";
  if (quantity != m.at.ordered && quantity != m.seed.second) return 0;
  if (!scale_weight(weight, unit) || !*weight || !document_edited(m)) return 0;
  const seed_unit of_scale{*unit ? unit : "L", m.seed.package.text(line)};
  if (m.seed.unit.empty(line)) m.seed.unit.put(of_scale.unit, line);
  double weighed = static_cast<double>(text_to_int64(weight)) / quantity_one;
  if (!to_uomf(&weighed, of_scale, unit_of(m, line), goods_of(m, line))) return 0;
  if (!m.seed.is_pls.empty(line) && !is_by_area(m.seed.unit.text(line)))
    bulk_to_pls_f(goods_of(m, line), &weighed, nullptr,
                  static_cast<double>(m.seed.pls_share.number(line)) / quantity_one);
  quantity.put_quantity(std::llround(weighed * quantity_one), line);
  mark_typed(quantity, line);
  if (quantity == m.at.ordered) m.seed.second.put(quantity.text(line), line);
  clear_money(m, m.at.amount, line);
  renew_line(m, line);
  renew_shares(m);
  calculate_totals(m);
  return 0;
}

int show_stock() {
  const bill_block& m = current_bill();
  const int line = current_pws()->curline;
  inv_popup(seed_goods(m.at.item.link(line), m.database), m.seed.unit.text(line), m.seed.package.text(line));
  return 0;
}

// The variety and lot of a line, and what these fill it with.
#include <cmath>
#include "alerts/alerts.h"
#include "credited.h"
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "grkit/pure_seed.h"
#include "modules/selling/selling.h"
#include "orders.h"
#include "screen/screen.h"
#include "seed_sales.h"
#include "seed_units.h"
#include "seedstock/picking.h"
#include "seedstock/varieties.h"
#include "sums.h"
#include "tables/lot.h"
#include "tables/seed_invoice.h"
#include "tables/seed_order.h"
#include "tables/variety.h"
#include "typed_over.h"

namespace {

std::string whole(double share) {
  return share != 0 ? std::to_string(std::llround(share * quantity_one)) : "";
}

// Unit, package, cost ---------------------------------------------------------------------------------------

void fill_packing(const seed_sale_block& m, const seed_goods& goods, const std::string& place, int line) {
  put_if_empty(m.at.unit, goods.unit(), line);
  offer_package(m.at.package, m.at.location, goods, place, line);
}

// Tax -------------------------------------------------------------------------------------------------------

// Another lot of the same variety is taxed as the line was: an order may have said how. What comes back is
// taxed as that lot was sold.
void fill_tax(const seed_sale_block& m, const seed_goods& goods, int line) {
  const auto is_renewed = [&](field mark) { return mark.empty(line) || credits_sale(m); };
  if (is_renewed(m.at.taxable)) m.at.taxable.put(usual_tax_mark(m, line), line);
  if (!m.at.vat_rate) return;
  if (is_renewed(m.at.vat_rate)) m.at.vat_rate.put_amount(usual_vat_rate(m, goods), line);
  take_vat_back(m, line);
}

bool is_without_return(const seed_goods& goods) {
  return goods.has_class("NOR") || list_shares_item(goods.text(lot::text::classes).c_str(), "NOR");
}

// The lot's tests and state ---------------------------------------------------------------------------------

void fill_analysis(const seed_sale_block& m, const seed_goods& goods, int line) {
  const seed_sale_fields& at = m.at;
  if (const double seeds = seeds_per_pound(goods); seeds != 0)
    at.seed_count.put(seedcount_show(quantity_text(std::llround(seeds * quantity_one))), line);
  if (!goods.is_lot()) return;
  const germination grows = germination_of(goods);
  at.germination.put(whole(grows.total), line);
  put_if_empty(at.tested, text_in(grows.test.lot, lot::text::germination_date, grows.test.line), line);
  const seed_test purity = purity_test(goods);
  constexpr std::pair<field seed_sale_fields::*, int> of_purity[] = {
      {&seed_sale_fields::purity, lot::text::purity},
      {&seed_sale_fields::inert, lot::text::inert},
      {&seed_sale_fields::other_crop, lot::text::other_crop},
      {&seed_sale_fields::weed_seed, lot::text::weed_seed}};
  for (const auto& [column, text] : of_purity)
    if (purity.lot) (at.*column).put(text_in(purity.lot, text, purity.line), line);
  constexpr std::pair<field seed_sale_fields::*, int> of_lot[] = {
      {&seed_sale_fields::tested, lot::text::germination_date},
      {&seed_sale_fields::treatment, lot::text::treatment},
      {&seed_sale_fields::coating, lot::text::coating},
      {&seed_sale_fields::origin, lot::text::rs},
      {&seed_sale_fields::seed_size, lot::text::seed_size},
      {&seed_sale_fields::label_note, lot::text::lbn}};
  for (const auto& [column, text] : of_lot) put_if_empty(at.*column, goods.text(text), line);
  at.pls_share.put(whole(live_share_of(m, line)), line);
  char classes[200];
  text_copy_max(classes, at.seed_class.text(line).c_str(), sizeof classes - 1);
  if (const std::string own = seed_class_of(goods); !own.empty())
    list_add_item(classes, sizeof classes - 1, own.c_str());
  at.seed_class.put(classes, line);
}

// The account -----------------------------------------------------------------------------------------------

composite_account account_in(const record_buffer* r, int accounts, int centres, int place) {
  return {occ_value(r, accounts, place), {occ_value(r, centres, place)}};
}

// Of the lot, else of the variety. It counts where the customer has none, and always for what is no seed.
composite_account account_of_goods(const seed_sale_block& m, const seed_goods& goods,
                                   const record_buffer* variety, const composite_account& customers) {
  composite_account a;
  if (customers.account && !goods.has_class("NSD")) return a;
  for (const record_buffer* of : {goods.is_lot() ? goods.record() : nullptr, goods.parent()})
    if (!a.account)
      a = account_in(of, lot::value::accounts, lot::value::account_centre, lot::accounts::sales);
  if (!a.account)
    a = account_in(variety, variety::value::accounts, variety::value::account_centre,
                   variety::accounts::sales);
  if (a.account && m.first_centre) a.centres[0] = m.first_centre;
  return a;
}

// The whole line --------------------------------------------------------------------------------------------

// What the former variety or lot has brought.
void forget_item(const seed_sale_block& m, bool another_variety, int line) {
  for (const auto column : brought_by_lot) (m.at.*column).put("", line);
  if (another_variety || credits_sale(m)) m.at.account.put_account({}, line);
  if (!another_variety) return;
  m.at.description.put("", line);
  for (const auto column : brought_by_variety) (m.at.*column).put("", line);
  if (m.at.vat_rate) m.at.vat_rate.put("", line);
  for (const field f : {m.at.price, m.at.unit_cost, m.at.amount}) clear_money(m, f, line);
}

// Another variety or lot ------------------------------------------------------------------------------------

// What the list says of its lot, or the credited invoice has charged for that. Another lot may cost something
// else.
bool costs_as_lot(const seed_sale_block& m, int line) {
  const bool is_order = !m.at.credited;
  if (m.at.price.empty(line)) return false;
  if (!m.doc_address && std::ranges::count(lines_at_list(m), line)) return true;
  return !is_order && was_charged(m, line, m.at.shipped, m.at.shipped.text(line));
}

bool has_usual_unit(const seed_sale_block& m, const seed_goods& of, int line) {
  return of && !is_typed(m.at.unit, line) && m.at.unit.text(line) == of.unit();
}

// It has come with the former seed, and goes with that.
void leave_usual_unit(const seed_sale_block& m, const seed_goods& former, int line) {
  if (has_usual_unit(m, former, line)) m.at.unit.put("", line);
}

// The right lot may be kept in another unit than the wrong one. An order has told its own, and so has a mix.
bool counts_as_lot(const seed_sale_block& m, const seed_goods& former, int line) {
  const bool has_quantity = !m.at.ordered.empty(line) || !m.at.shipped.empty(line);
  return former.is_lot() && has_usual_unit(m, former, line) && !m.at.source.link(line) &&
         !sold_lines(m).mix_above(line) &&
         is_in_unit_of_lot(goods_of(m, line), m.at.unit.text(line), has_quantity);
}

bool has_size(const std::string& package) { return package.find_first_of("0123456789.") == 0; }

// Another lot lies there in packages of its own. What an order has told stays, though, and ten bags stay ten
// bags. Ten units of BULK, which has no size, never were any.
void leave_lots_package(const seed_sale_block& m, const seed_goods& former, bool price_stays, int line) {
  if (!former.is_lot() || m.at.source.link(line)) return;
  const std::string package = m.at.package.text(line);
  const packing told = told_packing({.package = package, .location = ""}, former, m.at.unit.text(line),
                                    has_size(package) || price_stays);
  m.at.package.put(told.package, line);
}

// These ten units were ten pounds, at the price of one. Of a lot in bags they are ten bags.
bool becomes_bags(const seed_sale_block& m, mlDMA lot, int line) {
  const std::string unit = m.at.unit.text(line), package = m.at.package.text(line);
  return counts_packages(unit) && !package.empty() && !has_size(package) && has_size(main_place_of(lot)) &&
         !m.at.source.link(line) && !is_typed(m.at.price, line);
}

// On the line of its order one of these cells was typed after that was marked as pure live seed: it is for
// that, and not by weight. The mark may be that of the contract behind the order.
bool is_ordered_as_pure(const seed_sale_block& m, int line, std::initializer_list<const char*> labels) {
  const line_source source = credits_sale(m) ? line_source{} : source_of(m, line);
  if (!source.line) return false;
  const std::string own = text_in(source.order.get(), seed_order::text::lines_typed, source.line),
                    all = marks_of_line(source.order.get(), source.line),
                    oldest_first = all.substr(own.size()) + ',' + own;
  const auto place_of_mark = [&](const std::string& label) {
    return oldest_first.rfind(',' + label + '=') + 1;
  };
  const std::size_t marked = place_of_mark("PL");  // 0: never
  return marked &&
         std::ranges::any_of(labels, [&](const char* label) { return place_of_mark(label) > marked; });
}

// What a clerk has typed before he has marked the line as pure live seed was meant by weight.
void measure_what_was_by_weight(seed_sale_block& m, int line, bool by_pls) {
  const seed_sale_fields& at = m.at;
  if (is_by_area(at.unit.text(line))) return;
  put_live_share(m, line);
  const auto is_by_weight = [&](field f) { return was_by_weight(f, at.is_pls, line); };
  if (is_by_weight(at.ordered) && is_by_weight(at.shipped) && !is_ordered_as_pure(m, line, {"OQ", "QO"}))
    for (const field f : {at.ordered, at.shipped}) measure_quantity(m, f, line, by_pls);
  if (is_by_weight(at.extra)) measure_quantity(m, at.extra, line, by_pls);
  const bool price_stays = m.doc_address || is_typed(at.price, line);  // else the list has another one
  if (price_stays && !at.price.empty(line) && is_by_weight(at.price)) measure_price(m, line, by_pls);
  if (is_typed(at.unit_cost, line) && is_by_weight(at.unit_cost)) measure_cost(m, line, by_pls);
}

// Whether the list has another price for the lot that the line has had. A customer's own price for a bushel
// holds for any.
bool was_listed_otherwise(const seed_sale_block& m, const seed_goods& former, int line) {
  const flag_scope quiet(current_pws(), flag::quiet);
  const field lots = m.at.lot();
  const mlDMA lot = lots.link(line);
  const amount listed = listed_price(m, line);
  lots.put_link(former.is_lot() ? head_of(former.record())->address : 0, line);
  const bool is_other = listed_price(m, line) != listed;
  lots.put_link(lot, line);
  return is_other;
}

// What was agreed for a bushel is meant by its weight, which the lots may have of their own.
void price_by_weight(const seed_sale_block& m, const seed_goods& former, int line) {
  double price = static_cast<double>(exact_price(m, line));
  const bool is_agreed = !m.at.source.link(line) && !is_typed(m.at.price, line);
  if (price != 0 && is_agreed && m.at.unit.text(line).starts_with('B') &&
      was_listed_otherwise(m, former, line) && to_uomf(nullptr, {"B"}, {"L"}, former, &price) &&
      to_uomf(nullptr, {"L"}, {"B"}, goods_of(m, line), &price))
    put_exact_price(m, std::llround(price), line);
}

void put_seed(seed_sale_block& m, int line, const seed_choice& choice) {
  m.at.item.put_link(choice.variety, line);
  m.at.lot().put_link(choice.lot, line);
  m.at.typed_lot.put_link(choice.lot, line);
}

std::vector<int> other_lines_at_list(const seed_sale_block& m, int line) {
  std::vector<int> others = lines_at_list(m, line);
  std::erase(others, line);
  return others;
}

void replace_variety(seed_sale_block& m, int line, const seed_choice& choice) {
  const seed_goods former = goods_of(m, line);
  drop_discounts(m, line);
  const std::vector<int> others = other_lines_at_list(m, line);
  put_seed(m, line, choice);
  follow_list(m, others);
  leave_usual_unit(m, former, line);
  const bool price_holds = choice.variety && is_typed(m.at.price, line);
  const amount price = price_holds ? exact_price(m, line) : 0;
  const bool stays_free = price_holds && is_given_away(m, line);
  forget_item(m, true, line);
  if (price) put_exact_price(m, price, line);
  if (stays_free) give_away(m, line);
}

void replace_lot(seed_sale_block& m, int line, const seed_choice& choice) {
  const seed_goods former = goods_of(m, line);
  const bool is_typed_price = is_typed(m.at.price, line),
             is_listed_anew = costs_as_lot(m, line) || becomes_bags(m, choice.lot, line);
  const std::vector<int> others = is_listed_anew ? other_lines_at_list(m, line) : std::vector<int>();
  put_seed(m, line, choice);
  const bool is_in_other_unit = counts_as_lot(m, former, line);
  if (is_in_other_unit) m.at.unit.put(goods_of(m, line).unit(), line);
  follow_list(m, others);
  forget_item(m, false, line);
  leave_lots_package(m, former, !is_listed_anew && !is_typed_price, line);
  if (is_typed_price) return;
  if (is_listed_anew || is_in_other_unit)
    clear_money(m, m.at.price, line);
  else
    price_by_weight(m, former, line);
}

void replace_seed(seed_sale_block& m, int line, const seed_choice& choice) {
  if (m.at.line_codes && is_without_return(goods_of(m, line))) drop_line_code(m, "N", line);
  if (m.at.item.link(line) != choice.variety)
    replace_variety(m, line, choice);
  else if (m.at.lot().link(line) != choice.lot)
    replace_lot(m, line, choice);
  else
    put_seed(m, line, choice);  // now he has typed the lot himself
}

// "(20 acres)" behind the words for a mix or its component is there for the right one, too.
void keep_acres(const seed_sale_block& m, const seed_goods& former, amount acres, int line) {
  if (acres && former.has_class("OSM") == goods_of(m, line).has_class("OSM")) name_acres(m, acres, line);
}

// An invoice that has taken the last of a lot from its place still finds it there when it is corrected, and
// there it comes back.
std::string place_of(const seed_sale_block& m, mlDMA lot) {
  const std::string place = main_place_of(lot);
  const bool is_order = !m.at.credited;
  if (!place.empty() || !lot || is_order) return place;
  const record_ptr credited = read_of(m.database, T_SEED_INVOICE, m.at.credited.link());
  const record_buffer* const filed = m.doc_address ? m.working_record : nullptr;
  for (const record_buffer* const invoice : {filed, static_cast<const record_buffer*>(credited.get())})
    for (int n = invoice ? occ_count_values(invoice, seed_invoice::value::lot) : 0; n; --n)
      if (occ_value(invoice, seed_invoice::value::lot, n) == lot)
        return text_in(invoice, seed_invoice::text::package, n);
  return "";
}

// On the order an account goes on below the line where it is typed.
bool has_ordered_account(const seed_sale_block& m, const line_source& source, int line) {
  const record_buffer* const order = source.order.get();
  int typed = source.line;
  while (typed && !tells_typed(marks_of_line(order, typed), "LG")) --typed;
  const composite_account agreed = account_on(order, source.line);
  return typed && account_on(order, typed) == agreed && m.at.account.account(line) == agreed;
}

// On a filed document the order's variety or lot was wrong, too: what was typed for it there is meant for the
// right one.
void keep_typed_on_order(const seed_sale_block& m, int line) {
  using at = seed_sale_fields;
  constexpr std::pair<const char*, field at::*> cells[] = {
      {"UM", &at::unit},      {"PA", &at::package},   {"LOC", &at::location}, {"DE", &at::description},
      {"UP", &at::price},     {"TX", &at::taxable},   {"VX", &at::is_vat},    {"VR", &at::vat_rate},
      {"ZO", &at::agreement}, {"TR", &at::treatment}, {"CT", &at::coating}};
  const line_source source = m.doc_address && !credits_sale(m) ? source_of(m, line) : line_source{};
  if (!source.line) return;
  const std::string typed = marks_of_line(source.order.get(), source.line);
  for (const auto& [label, cell] : cells)
    if (tells_typed(typed, label)) mark_typed(m.at.*cell, line);
  if (has_ordered_account(m, source, line)) mark_typed(m.at.account, line);
}

// What was ordered as pure live seed is that of the right variety, too. Whatever was typed here came later.
void keep_pure_on_order(const seed_sale_block& m, int line) {
  const line_source source = credits_sale(m) ? line_source{} : source_of(m, line);
  if (source.line && !is_typed(m.at.is_pls, line) &&
      tells_typed(marks_of_line(source.order.get(), source.line), "PL"))
    mark_typed_first(m.at.is_pls, line);
}

// While the wrong seed still stands there. A price that was typed by weight, here or on the order, stays one.
void keep_ordered(const seed_sale_block& m, int line, bool another_variety) {
  const field price = m.at.price;
  const bool is_by_weight =
      is_typed(price, line) ? was_by_weight(price, m.at.is_pls, line) : !is_ordered_as_pure(m, line, {"UP"});
  keep_typed_on_order(m, line);
  if (another_variety) keep_pure_on_order(m, line);
  if (!m.at.is_pls.empty(line) && is_by_weight && is_typed(price, line)) mark_typed_first(price, line);
}

void refuse_item(seed_sale_block& m, int line) {
  m.at.item.put_link(0, line);
  m.at.lot().put_link(0, line);
  refuse(m.item_refused, m.at.item, line);
}

}

bool is_called_off(const seed_sale_block& m, int line) {
  const bool is_order = !m.at.credited;  // the codes of invoices say something else
  return is_order && list_shares_item(m.at.line_codes.text(line).c_str(), "C");
}

void add_line_code(const seed_sale_block& m, const char* code, int line) {
  char codes[200];
  text_copy_max(codes, m.at.line_codes.text(line).c_str(), sizeof codes - 1);
  if (list_add_item(codes, sizeof codes - 1, code)) m.at.line_codes.put(codes, line);
}

void drop_line_code(const seed_sale_block& m, const char* code, int line) {
  drop_code(m.at.line_codes, code, line);
}

bool is_taxed(const seed_sale_block& m, const seed_goods& goods) {
  return m.taxes_all ? !goods.has_class("NTX") : goods.has_class("TAX");
}

std::string usual_tax_mark(const seed_sale_block& m, int line) {
  if (const std::optional<std::string> before = tax_mark_before(m, line)) return *before;
  const seed_goods goods = goods_of(m, line);
  const bool taxed =
      goods ? is_taxed(m, goods) : !has_customers_money(m.at.account.link(line)) && !is_discount(m, line);
  return taxed && !m.is_exempt ? "Y" : "N";
}

amount usual_vat_rate(const seed_sale_block& m, const seed_goods& goods) {
  constexpr amount of_variety_rate = rate_one / quantity_one;  // it has 4 decimals, the line's 6
  const amount own = fixed_int(goods.variety(), variety::fixed::tax_rate) * of_variety_rate;
  if (own) return own;
  return goods.has_class("NSD") ? m.other_tax : m.seed_tax;
}

// Of one unit, as the line is sold.
amount cost_of(const seed_sale_block& m, int line, const seed_unit& sold_by) {
  const seed_goods goods = goods_of(m, line);
  double cost = 0;
  for (const record_buffer* lot : {goods.is_lot() ? goods.record() : nullptr, goods.parent()}) {
    if (!lot || cost != 0) continue;
    const seed_goods of(lot);
    // The lot may keep it for a thousand seeds, with as many decimals.
    cost = m.taken_at_typed_cost ? lots_cost_without(of, m.taken_at_typed_cost(m)) : unit_cost_of(of);
    if (cost != 0 && !to_uomf(nullptr, {of.unit(), own_package(of)}, sold_by, of, &cost)) cost = 0;
  }
  if (cost == 0) {
    const std::string standard = goods.variety_text(variety::text::standard_cost);
    cost = static_cast<double>(text_to_int64(
               standard.empty() ? goods.variety_text(variety::text::unit_cost).c_str() : standard.c_str())) /
           quantity_one;
    const std::string unit = variety_unit(goods.variety());
    if (!to_uomf(nullptr, {unit, own_package(seed_goods(goods.variety()))}, sold_by, goods, &cost)) cost = 0;
  }
  if (!m.at.is_pls.empty(line) && !is_by_area(sold_by.unit))
    bulk_to_pls_f(goods, nullptr, &cost, static_cast<double>(m.at.pls_share.number(line)) / quantity_one);
  return std::llround(cost * quantity_one);
}

void put_cost(const seed_sale_block& m, int line) {
  const seed_goods goods = goods_of(m, line);
  if (!m.at.unit_cost || !goods) return;
  if (goods.has_class("OSM"))
    if (sold_lines lines(m); lines.is_component(line + 1))
      return put_money_or_none(m, m.at.unit_cost, lines.cost_of_mix(line), line);
  put_home_money(m, m.at.unit_cost, cost_of(m, line, unit_of(m, line)), line);
}

void put_emptied_test(const seed_sale_block& m, int line) {
  const field emptied{current_pws()->curprompt};
  if (!emptied.empty(line) || !m.at.item.link(line)) return;
  std::vector<std::pair<field, std::string>> others;
  for (const auto column : brought_by_lot)
    if (const field f = m.at.*column; f && f != emptied) others.emplace_back(f, f.text(line));
  fill_analysis(m, goods_of(m, line), line);
  for (const auto& [f, text] : others) f.put(text, line);
}

void fill_line(seed_sale_block& m, const std::string& place, int line) {
  const record_ptr sold = get::read(T_ITEM, m.at.item.link(line));
  const seed_goods goods = goods_of(m, line);
  if (!sold || !goods) return;
  if (goods.has_class("NDS")) m.at.discount.put("", line);
  if (m.at.line_codes && is_without_return(goods)) add_line_code(m, "N", line);
  fill_packing(m, goods, place, line);
  fill_tax(m, goods, line);  // by the quantity in its unit, if it comes back
  if (!goods.has_class("NSD")) fill_analysis(m, goods, line);
  put_cost(m, line);  // of a pound of pure live seed: by the lot's test
  put_if_empty(m.at.description, SeedBuildDescription(sold.get()), line);
  if (account_of_goods(m, goods, sold.get(), m.customers_account).account) put_usual_account(m, line);
  if (m.at.ordered.empty(line) && !m.at.shipped.empty(line)) m.at.ordered.put(m.at.shipped.text(line), line);
  price_lines(m, line);
}

void put_lot(seed_sale_block& m, mlDMA lot, const std::string& place, int line) {
  const mlDMA variety = m.at.item.link(line);
  m.at.item.put_linked(get::number_of(T_ITEM, variety) + "." + get::number_of(T_LOT, lot), variety, line);
  m.at.lot().put_link(lot, line);
  forget_item(m, false, line);
  fill_line(m, place, line);
}

composite_account usual_account(const seed_sale_block& m, int line, const composite_account& customers) {
  composite_account a = account_before(m, line);
  if (a.account) return a;
  if (const record_ptr sold = get::read(T_ITEM, m.at.item.link(line)))
    a = account_of_goods(m, goods_of(m, line), sold.get(), customers);
  if (!a.account) a = customers.account ? customers : m.sales_account;
  if (!a.centres[0]) a.centres[0] = m.first_centre;
  return masked_account(a, m.account_mask);
}

composite_account account_of_seed(const seed_sale_block& m, int line) {
  const record_ptr sold = m.first_centre ? nullptr : get::read(T_ITEM, m.at.item.link(line));
  return sold ? account_of_goods(m, goods_of(m, line), sold.get(), m.customers_account) : composite_account{};
}

void put_usual_account(const seed_sale_block& m, int line) {
  if (m.at.account.link(line)) return;
  if (const composite_account a = usual_account(m, line, m.customers_account); a.account)
    m.at.account.put_account(a, line);
}

mlDMA buyer_of(const seed_sale_block& m) {
  const mlDMA ship_to = m.at.ship_to.link();
  return ship_to ? ship_to : m.at.customer.link();
}

void take_scanned_lot(seed_sale_block& m, int line, int (*item_field)()) {
  const seed_sale_fields& at = m.at;
  const std::string code = "." + trimmed(current_pws()->edit_text);
  for (const field f : {at.ordered, at.shipped})
    if (f.is_current()) f.put(current_pws()->before_text, line);
  {
    const cursor_scope on_item(at.item, line);
    on_item.task->reqevent = field_event::enter;
    on_item.task->raise(flag::changed);
    at.item.put(code, line);
    get::set_edit_text(on_item.task, code);
    item_field();
  }
  if (!at.lot().link(line) || !at.ordered.empty(line)) return;
  at.ordered.put("1", line);
  at.shipped.put("1", line);
  at.unit.put("U", line);
  tell_if_unmeasured(unit_of(m, line), goods_of(m, line));
  clear_money(m, at.price, line);
  price_lines(m, line);
  take_customers_discount(m, line);
  put_cost(m, line);
  m.kind->totals(m);
}

// Before another variety or lot comes: what the clerk has typed on the line is meant for that, too.
static typed_cells typed_for(seed_sale_block& m, int line, const seed_choice& choice) {
  const mlDMA before = m.at.item.link(line), lot_before = m.at.lot().link(line);
  const bool another_variety = before != choice.variety;
  if (before && (another_variety || lot_before != choice.lot)) keep_ordered(m, line, another_variety);
  if (goods_of(m, line)) measure_what_was_by_weight(m, line, false);
  if (another_variety)
    forget_words_of(SeedBuildDescription(get::read(T_ITEM, before).get()), m.at.description, line);
  return typed_on_line(m, line);
}

static bool sell(seed_sale_block& m, int line, seed_choice choice, const typed_cells& his) {
  const int mix = m.at.item.link(line) != choice.variety ? sold_lines(m).mix_above(line) : 0;
  const seed_goods former = goods_of(m, line);
  const amount acres = acres_named(m.at.description.text(line));
  const double price = price_as_typed(m, line);
  replace_seed(m, line, choice);
  if (choice.place.empty()) choice.place = place_of(m, choice.lot);  // typed once more
  const bool is_sold = may_buy(m, line);  // else it leaves nothing behind
  if (is_sold) {
    his.put(line);  // its price goes by the package
    measure_what_was_by_weight(m, line, true);
    const typed_cells as_measured = typed_on_line(m, line);
    fill_line(m, choice.place, line);
    as_measured.put(line);
    if (choice.variety) put_price_as_typed(m, line, price);
    keep_acres(m, former, acres, line);
    put_usual_account(m, line);
    tell_if_unmeasured(unit_of(m, line), goods_of(m, line));
  }
  if (mix && !sold_lines(m).is_component(mix + 1)) settle_mixes(m, {mix});  // that was its only component
  return is_sold;
}

bool sell_variety(seed_sale_block& m, mlDMA variety, int line) {
  const seed_choice choice{.variety = variety};
  if (!sell(m, line, choice, typed_for(m, line, choice))) return false;
  m.at.item.put_linked(get::number_of(T_ITEM, variety), variety, line);
  return true;
}

bool take_sold_seed(seed_sale_block& m, int line, const seed_pick& how) {
  if (is_abandoned()) {
    if (was_edited() && !m.at.item.link(line)) m.item_refused = {m.at.item, line};
    return false;
  }
  if ((!was_edited() && !star_typed()) || !may_change(m) || refuses_line(m, line)) return false;
  const bool listed = star_typed();
  seed_choice choice{m.at.item.link(line), m.at.lot().link(line)};
  note_typed_over(m, line);
  pick_seed_item(how, choice);
  if (!choice.variety && listed) {
    take_star_back(m);
    return false;
  }
  m.item_refused = {};
  const typed_cells his = typed_for(m, line, choice);
  const bool is_refused = get::status_has(lookup_bit::nothing_chosen);
  if (is_refused) {
    leave_usual_unit(m, goods_of(m, line), line);
    if (!his.has(m.at.package)) m.at.package.put("", line);
    refuse_item(m, line);
  }
  const bool is_sold = !is_refused && sell(m, line, choice, his);
  note_replaced(m, line);
  return is_sold;
}

// The variety was refused, or forgotten. An empty line stays: it may part a mix from what is below.
bool quantities_are_for_seed(const seed_sale_block& m, const std::string& document) {
  for (int line = 1; line <= last_line(m); ++line) {
    const bool says_what = m.at.item.link(line) || !m.at.description.empty(line) || m.at.price.number(line) ||
                           m.at.amount.number(line);
    if (says_what || (!m.at.shipped.quantity(line) && !m.at.ordered.quantity(line))) continue;
    const std::string question = "Line " + std::to_string(line) +
                                 " has a quantity, but no variety. File the " + document + " without it";
    if (!ask_yes_no(message::caution, question.c_str())) return refuse_filing(nullptr, m.at.item, line);
    for (const field f : {m.at.ordered, m.at.shipped}) f.put("", line);
  }
  return true;
}

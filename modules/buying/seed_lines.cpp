/*
 * Keeps a seed purchase line consistent while the clerk fills it in. When a variety or lot is
 * typed, take_purchased_seed notes how the line stands, has the seed picked, and then either puts
 * back what was typed over or lets the new seed bring its unit, packing, account and price. A
 * change of unit, package or measure converts the figures instead. What was typed over is kept in
 * seed_typed_over by line number, so it has to be forgotten before lines shift. The last two
 * functions pass lines between screen and records.
 */
#include "seed_lines.h"

#include <cmath>
#include <utility>
#include "alerts/alerts.h"
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "grkit/pure_seed.h"
#include "modules/document/line_figures.h"
#include "modules/seed_sales/seed_units.h"
#include "modules/selling/selling.h"
#include "rightskit/rightskit.h"
#include "seedstock/bulk_lines.h"
#include "seedstock/picking.h"
#include "seedstock/receipts.h"
#include "seedstock/varieties.h"
#include "tables/lot.h"
#include "tables/process.h"
#include "tables/seed_purchase_order.h"
#include "tables/variety.h"

namespace {

// Amounts are whole numbers scaled by quantity_one. Conversions run on the plain figure, and
// std::llround(x * quantity_one) leads back.
double decimal(amount n) { return static_cast<double>(n) / quantity_one; }

}

void start_seed_lines(seed_purchase_block& m) {
  // Both the user's own limit and the setting must be on. refuses_buyer reads the result, so this
  // has to run before it is asked about a document.
  m.own_buyer_only = m.own_salesman_only && setting_is_on("LSV", -1);
}

const char* refuses_buyer(const seed_purchase_block& m, const record_buffer* document, int buyer) {
  return m.own_buyer_only && !is_own_salesmans(document, buyer)
             ? "This invoice belongs to another\rsalesman. You may not view it."
             : nullptr;
}

seed_goods goods_of(const seed_purchase_block& m, int line) {
  const mlDMA lot = m.lot().link(line);
  // The lot stands for the goods where the line has one, otherwise the variety does. Callers tell
  // the two apart by is_lot().
  return {lot ? lot : m.at.item.link(line), m.database};
}

seed_unit unit_of(const seed_purchase_block& m, int line) {
  const std::string unit = m.seed.unit.text(line);
  // An empty unit counts as "L". unit_before does the same, so both sides of a price conversion
  // are read alike.
  return {unit.empty() ? "L" : unit, m.seed.package.text(line)};
}

bool deletes_line(const seed_purchase_block& m) {
  return current_pws()->reqevent == field_event::delete_line && is_in_lines(m);
}

line_figures line_figures_of(const seed_purchase_block& m) {
  // On an order the second quantity is what is still to come, which isn't what the line's amount
  // is for, so an empty field goes in its place.
  line_figures f = line_figures_of(m, m.is_invoice ? m.seed.second : field{});
  f.may_be_free = true;
  return f;
}

// The variety and its lot -----------------------------------------------------------------------------------

composite_account stock_account(const seed_purchase_block& m, const seed_goods& goods) {
  if (goods.has_class("NDP,OSM")) {  // a service is a cost, and so is a mix that is made to order
    const auto of_variety = [&](int field) {
      return occ_value(goods.variety(), field, variety::accounts::cost);
    };
    // Without a cost account of its own a service falls back on the line account, while goods
    // further down fall back on the inventory account.
    const mlDMA own = of_variety(variety::value::accounts);
    return own ? composite_account{own, {of_variety(variety::value::account_centre)}} : m.line_account;
  }
  const composite_account own = account_of(goods, lot::accounts::inventory, variety::accounts::inventory);
  return own.account ? own : m.inventory_account;
}

bool put_usual_seed_account(seed_purchase_block& m) {
  const int line = current_pws()->curline;
  const field account = m.at.account;
  const seed_goods goods = goods_of(m, line);
  // In another field, or on a line without seed, the general rule for purchases decides.
  if (!account.is_current() || !goods) return put_usual_account(m);
  // Only an emptied account is filled, and only if the clerk goes on from an edited field of a
  // document that may change. True tells the caller that an account was put.
  if (!account.empty(line) || !goes_on_edited() || !may_change(m)) return false;
  m.account_refused = {};
  account.put_account(stock_account(m, goods), line);
  return true;
}

double cost_by_contract(const seed_purchase_block& m, int line) {
  using order = seed_purchase_order::value;
  const seed_goods goods = goods_of(m, line);
  const quiet_units quiet;
  double cost = 0;
  // Goes from the last arrival to the first. On an order, or for a variety without a lot, n starts
  // at 0 and the result is 0.
  for (int n = m.is_invoice && goods.is_lot() ? occ_count_values(goods.record(), lot::value::arrivals) : 0; n;
       --n) {
    const record_ptr sheet = get::read(T_PROCESS, occ_value(goods.record(), lot::value::arrivals, n));
    const bool is_load = fixed_int(sheet.get(), process::fixed::flags) & process::flags::receiver;
    const record_ptr contract =
        get::read(T_BQ, is_load ? occ_value(sheet.get(), process::value::contract, 1) : 0);
    const bool is_vendors = occ_locate_value(contract.get(), order::vendor, m.at.vendor.link());
    const int of_variety = occ_locate_value(contract.get(), order::variety, m.at.item.link(line));
    // Another vendor's price is kept while the search goes on for this vendor's own. If arrival 3
    // is under a stranger's contract at 5.00 and arrival 2 under the vendor's at 4.80, 5.00 is
    // replaced by 4.80 and the search ends there.
    if (!of_variety || (cost != 0 && !is_vendors)) continue;
    cost = grower_price(contract.get(), of_variety, unit_of(m, line), goods).value_or(0);
    if (is_vendors) break;
  }
  return cost;
}

namespace {

// What was agreed, or what it should cost; else what the lot has cost, or the one from which it comes.
double usual_cost(const seed_purchase_block& m, const seed_goods& goods, int line) {
  // In each step 0 means unknown and leads on to the next source, down to the cost of the variety.
  if (const double agreed = cost_by_contract(m, line); agreed != 0) return agreed;
  if (goods.is_lot()) {
    double cost = cost_in_line_unit(m, line, lot_cost(goods).value_or(0));
    if (cost == 0) {  // the lot's own is exact, also where it keeps it for a thousand seeds
      cost = unit_cost_of(goods);
      // A cost that can't be converted to the line's unit is dropped, so that the parent's gets
      // its turn.
      if (cost != 0 && !to_uomf(nullptr, {goods.unit(), own_package(goods)}, unit_of(m, line), goods, &cost))
        cost = 0;
    }
    if (cost == 0)  // its parent's
      cost = cost_in_line_unit(m, line, decimal(text_to_int64(goods.text(lot::text::unit_cost).c_str())));
    if (cost != 0) return cost;
  }
  return cost_of_variety(goods, unit_of(m, line));
}

// What the line costs unless somebody tells another price: by pure live seed where it is bought so.
amount usual_price(const seed_purchase_block& m, int line) {
  const seed_goods goods = goods_of(m, line);
  double cost = usual_cost(m, goods, line);
  // Costs are by bulk weight. At 2.00 with four fifths alive, a pure unit has to cost 2.50.
  if (goods.is_lot() && !m.seed.is_pls.empty(line))
    bulk_to_pls_f(goods, nullptr, &cost, decimal(m.seed.pls_share.number(line)));
  return in_document_currency(m, std::llround(cost * quantity_one));
}

void measure_quantities(const seed_purchase_block& m, int line, bool by_pls) {
  for (const field quantity : {m.at.ordered, m.seed.second})
    measure_quantity(quantity, goods_of(m, line), m.seed.pls_share.number(line), by_pls, line);
}

// by_pls names the measure that the price gets, not the one it has. A caller that passes the
// measure already on the line would convert twice.
void measure_price(const seed_purchase_block& m, int line, bool by_pls) {
  double price = decimal(m.at.price.number(line));
  const conversion of_price(m.at.price, line);
  (by_pls ? bulk_to_pls_f : pls_to_bulk_f)(goods_of(m, line), nullptr, &price,
                                           decimal(m.seed.pls_share.number(line)));
  put_money_or_none(m, m.at.price, std::llround(price * quantity_one), line);
}

// What the line's amount is for.
amount priced_quantity(const seed_purchase_block& m, int line) {
  // An empty quantity counts as one, so a line with nothing but a price of 12.00 is worth 12.00.
  return (m.is_invoice ? m.seed.second : m.at.ordered).quantity(line, quantity_one);
}

// While the line gets another lot, what the clerk told of it before he marked it as pure live seed stands
// there by weight. So much of the right lot is meant.
struct told_by_weight {
  // Made after the new links are put but before the line gets the new lot's share: the way back to
  // weight needs the share that still stands there. put_pure must follow once the right share is
  // on the line.
  told_by_weight(const seed_purchase_block& m, mlDMA former_lot, int line) : mark(m.seed.is_pls.text(line)) {
    // Until a lot tells how much is alive, all is told of pure live seed.
    if (!former_lot) forget_typed(m.seed.is_pls, line);
    // Lines by area aren't weighed. Both flags stay false, and put_pure then gives back nothing
    // but the mark.
    if (is_by_area(m.seed.unit.text(line))) return;
    const auto is_by_weight = [&](field f) { return was_by_weight(f, m.seed.is_pls, line); };
    // Both quantities must have been told by weight. If one wasn't, neither is converted.
    quantity = is_by_weight(m.at.ordered) && is_by_weight(m.seed.second);
    price = is_by_weight(m.at.price);
    // An inoculant, named by mistake, left all as it was weighed.
    if (!m.seed.pls_share.empty(line)) measure(m, line, false);
    // The price is by weight now, so the mark goes until put_pure. A usual price that is put
    // meanwhile would otherwise come by pure live seed and be converted once more.
    if (price) m.seed.is_pls.put("", line);
    // If just one of the two is converted, quantity times price no longer gives the old amount, so
    // one that wasn't typed is cleared.
    if (quantity != price && !is_typed(m.at.amount, line)) clear_money(m, m.at.amount, line);
  }
  void put_pure(const seed_purchase_block& m, int line) const {
    m.seed.is_pls.put(mark, line);
    // The amount is worked out while both figures are still by weight. 100 at 2.00 gives 200.00
    // before four fifths alive makes it 80 at 2.50; where the converted figures need rounding,
    // their product could miss by cents.
    if (quantity && price && m.at.amount.empty(line))
      put_money_or_none(m, m.at.amount,
                        rounded_product(m.at.price.number(line), priced_quantity(m, line), units_in_cent),
                        line);
    measure(m, line, true);
  }

 private:
  void measure(const seed_purchase_block& m, int line, bool by_pls) const {
    const told_conversion told(line_figures_of(m), line);
    if (quantity) measure_quantities(m, line, by_pls);
    if (price) measure_price(m, line, by_pls);
  }
  const std::string mark;
  bool quantity = false, price = false;
};

// Apart from a renewed price, just empty cells are filled, so the caller first empties what is to
// give way. The order matters: the usual price is reckoned from the unit, package and share that
// the steps before it have put.
void fill_line(const seed_purchase_block& m, const std::string& place, bool renews_price, int line) {
  const seed_goods goods = goods_of(m, line);
  const record_ptr bought = get::read(T_ITEM, m.at.item.link(line));
  put_if_empty(m.at.description, SeedBuildDescription(bought.get()), line);
  put_if_empty(m.seed.unit, goods.unit(), line);
  offer_package(m.seed.package, m.seed.location, goods, place, line);
  if (goods.is_lot() && m.seed.pls_share.empty(line))
    m.seed.pls_share.put_amount(std::llround(lot_pls_pct(goods) * quantity_one), line);
  if (renews_price || m.at.price.empty(line)) put_usual_price(m, line);
  if (!m.at.account.link(line)) m.at.account.put_account(stock_account(m, goods), line);
}
}

void put_usual_price(const seed_purchase_block& m, int line) {
  const amount price = usual_price(m, line);
  // An unknown price doesn't wipe out the one that stands there, and an equal one leaves the
  // amount alone.
  if (!price || price == m.at.price.number(line)) return;
  put_money(m, m.at.price, price, line);
  // The amount was for the former price.
  clear_money(m, m.at.amount, line);
}

double cost_in_line_unit(const seed_purchase_block& m, int line, double cost) {
  // A failed conversion gives 0 as well, which usual_cost takes as a sign to try its next source.
  return cost != 0 && FromLotCostf(&cost, unit_of(m, line), goods_of(m, line)) ? cost : 0;
}

namespace {

seed_columns columns_on(const seed_purchase_block& m) {
  // These are the cells that the memory of a typed-over line handles by itself. Description,
  // quantity and money aren't among them, so note_typed_over and put_right see to those.
  return {.item = m.at.item,
          .unit = m.seed.unit,
          .package = m.seed.package,
          .location = m.seed.location,
          .account = m.at.account,
          .live_share = m.seed.pls_share};
}

// Has to run while the line still holds the former seed and its figures, before the new links are
// put.
void note_typed_over(seed_purchase_block& m, int line) {
  typed_over_purchase& over = m.seed_typed_over;
  if (!over.note(columns_on(m), line)) return;
  over.quantity = priced_quantity(m, line);
  over.price = m.at.price.number(line);
  over.total = m.at.amount.number(line);
  over.is_told = last_told_cost(line_figures_of(m), line).by;
  // At most 199 characters are taken, which leaves the last byte of the 200 for the terminator.
  text_copy_max(over.description, m.at.description.text(line).c_str(), sizeof over.description - 1);
}

}

void keep_terms(seed_purchase_block& m, int line) { m.seed_typed_over.keep(columns_on(m), line); }

// A price that the clerk has typed holds, whichever seed stood there then. One that he has emptied since was
// wrong, and the usual one is to come.
static void put_right(seed_purchase_block& m, int line, mlDMA wrong_variety, const told_by_weight& told) {
  // The memory is emptied as it is taken, so one slip isn't put right twice. take_purchased_seed
  // calls keep_terms afterwards for the line as it stands then.
  const typed_over_purchase over = std::exchange(m.seed_typed_over, {});
  // Unit and share of the right lot must be back before put_pure converts by them.
  over.put_back(columns_on(m), line);
  told.put_pure(m, line);
  // If just the lot was wrong, the description was for the same variety and stays.
  if (over.before.variety != wrong_variety) m.at.description.put(over.description, line);
  if (is_typed(m.at.price, line)) return;
  // The old total fits only the old quantity. 10 at 3.00 gets its 30.00 back, but if the clerk has
  // made it 12 meanwhile, the price returns and the amount is left empty.
  const bool is_same = !over.is_told && priced_quantity(m, line) == over.quantity;
  put_money_or_none(m, m.at.price, over.is_told ? 0 : over.price, line);
  put_money_or_none(m, m.at.amount, is_same ? over.total : 0, line);
}

void forget_typed_lines(seed_purchase_block& m) {
  constexpr std::uint16_t line_commands[] = {field_event::delete_line, field_event::insert_line,
                                             field_event::copy_line};
  // These commands change which line a number means. After any other event the memory still fits
  // its line.
  if (!std::ranges::count(line_commands, current_pws()->reqevent)) return;
  m.seed_typed_over = {};
}

// Something was typed into the current field that is to be looked up.
static bool is_seed_typed(seed_purchase_block& m, int line) {
  // A seed that was refused on this line is looked up again even if the clerk hasn't edited the
  // field this time.
  const bool was_refused = m.item_refused.where && m.item_refused.line == line;
  if (deletes_line(m)) {
    if (was_refused) m.item_refused = {};
    return false;
  }
  if (is_abandoned()) {
    // Text that was left behind without leading to an item is noted as refused, so that it is
    // looked up when the clerk comes back to it.
    if (was_edited() && !m.at.item.link(line)) m.item_refused = {m.at.item, line};
    return false;
  }
  return (was_edited() || was_refused || star_typed()) && may_change(m) && !refuses_line(m, line);
}

namespace {

packing typed_packing(const seed_purchase_block& m, int line) {
  // What wasn't typed comes out empty, and agreed_packing takes that as no word from the clerk.
  const auto typed = [line](field f) { return is_typed(f, line) ? f.text(line) : ""; };
  return {typed(m.seed.package), typed(m.seed.location)};
}

// What an order has told, and the clerk.
packing agreed_packing(const seed_purchase_block& m, int line) {
  const packing typed = typed_packing(m, line);
  packing told = told_packing({m.seed.package.text(line), m.seed.location.text(line)}, goods_of(m, line),
                              m.seed.unit.text(line), true);
  // The clerk's own word goes before the order's, for package and location separately.
  if (!typed.package.empty()) told.package = typed.package;
  if (!typed.location.empty()) told.location = typed.location;
  return told;
}

// A line as it stands while its seed is looked up.
struct former_seed {
  former_seed(const seed_purchase_block& m, int line, vendors_word agreed)
      : variety(m.at.item.link(line)),
        lot(m.lot().link(line)),
        place(m.seed.location.text(line)),
        typed(typed_packing(m, line)),
        told(agreed != vendors_word::none ? agreed_packing(m, line) : typed),
        has_told_price(::has_told_price(m, line)),
        has_usual_price(agreed == vendors_word::none && !has_told_price),
        has_usual_unit(variety && !is_typed(m.seed.unit, line) &&
                       m.seed.unit.text(line) == goods_of(m, line).unit()),
        has_lots_unit(has_usual_unit && lot && agreed != vendors_word::price_and_unit) {}

  // Members are initialised in the order of their declaration, and told, has_usual_price and
  // has_lots_unit read ones before them. Moving a declaration would let them read values that
  // aren't set yet.
  const mlDMA variety, lot;
  const std::string place;
  const packing typed, told;  // by the clerk; by him or an order
  const bool has_told_price, has_usual_price, has_usual_unit, has_lots_unit;
};

}

// The right lot may be kept in another unit than the wrong one.
static bool counts_as_lot(const seed_purchase_block& m, int line) {
  // Asked when the new lot is already linked but the unit is still the former one's, so it
  // compares the new lot with the old unit.
  const bool has_quantity = !m.at.ordered.empty(line) || !m.seed.second.empty(line);
  return is_in_unit_of_lot(goods_of(m, line), m.seed.unit.text(line), has_quantity);
}

// The line's price is for another unit or package from now on.
static void price_by_unit(const seed_purchase_block& m, const seed_unit& before, int line) {
  const seed_unit now = unit_of(m, line);
  const seed_goods goods = goods_of(m, line);
  const amount price = m.at.price.number(line);
  const amount converted = cost_in_unit(price, before, now, goods),
               usual = usual_price(m, line);  // with all its decimals
  // A price that already fits the new unit stays, so it isn't converted a second time.
  if (is_for_right_unit(decimal(price), decimal(converted), decimal(usual))) return;
  // Made before the price is put, while it can still tell whether the clerk typed the one that
  // stands there.
  const conversion of_price(m.at.price, line);
  const told_conversion told(line_figures_of(m), line);
  // The usual price is taken back to the former unit and may differ by one smallest step. If 1000
  // for a bag of three stood as 333 for one, the line gets the exact 1000 again instead of 999.
  const bool was_usual =
      !of_price.was_typed && std::abs(cost_in_unit(usual, now, before, goods) - price) <= 1;
  put_money_or_none(m, m.at.price, was_usual ? usual : converted, line);
}

// The line has other seed now: what the former one has brought gives way.
static void follow_seed(const seed_purchase_block& m, int line, const former_seed& former,
                        const std::string& picked_from) {
  const mlDMA variety = m.at.item.link(line), lot = m.lot().link(line);
  const bool is_other_variety = variety != former.variety, is_other_lot = lot != former.lot,
             is_new_lot = lot && is_other_lot;
  // Read before the unit is emptied below, because price_by_unit needs to know what the price was
  // for.
  const seed_unit unit_before = unit_of(m, line);
  const bool is_in_other_unit = !is_other_variety && former.has_lots_unit && counts_as_lot(m, line);
  if (is_in_other_unit || (is_other_variety && former.has_usual_unit)) m.seed.unit.put("", line);
  // fill_line leaves filled cells alone, so the former lot's share and packing have to go first.
  if (is_other_variety || is_other_lot)
    for (const field f : {m.seed.pls_share, m.seed.package, m.seed.location}) f.put("", line);
  if (!former.variety || (variety && (is_other_variety || is_other_lot))) {
    // A packing from the order was agreed for its variety. With another variety just what the
    // clerk typed stays; with another lot of the same one the order's stays too.
    const packing& stays = former.variety && is_other_variety ? former.typed : former.told;
    m.seed.package.put(stays.package, line);
    m.seed.location.put(stays.location, line);
  }
  if (is_other_variety) {
    // A price that was told outlives the change of variety. Any other is cleared, and fill_line
    // then finds the cell empty and puts the usual one.
    if (!former.has_told_price)
      for (const field f : {m.at.price, m.at.amount}) clear_money(m, f, line);
    m.at.description.put("", line);
    m.at.account.put_account({}, line);
  }
  // With a new lot the price is renewed only if the former was a usual one, which a vendor's word
  // isn't.
  if (variety) fill_line(m, picked_from, is_new_lot && former.has_usual_price, line);
  // This leaves the price that is the vendor's word: it holds, but has to be converted to the new
  // lot's unit.
  if (is_in_other_unit && !former.has_told_price && !former.has_usual_price) {
    price_by_unit(m, unit_before, line);
    clear_money(m, m.at.amount, line);
  }
  // A new lot lies nowhere yet: it is put where the other one would have been.
  if (is_new_lot && !is_other_variety) put_if_empty(m.seed.location, former.place, line);
}

// A new lot is kept in the unit that its line has then. One that was typed since the wrong lot was named
// isn't meant for that.
static std::string unit_of_new_lot(const seed_purchase_block& m, int line) {
  const seed_goods former = goods_of(m, line);
  // Called before the new links are put, so goods_of still gives the former seed.
  return former && is_typed_after(m.seed.unit, m.at.item, line) ? former.unit() : m.seed.unit.text(line);
}

seed_taken take_purchased_seed(seed_purchase_block& m, int line, vendors_word agreed) {
  if (!is_seed_typed(m, line)) return seed_taken::nothing;
  const bool listed = star_typed();
  // Both this and note_typed_over must come before the links change, since they read the line as
  // the former seed left it.
  const former_seed former(m, line, agreed);
  note_typed_over(m, line);
  seed_choice chosen{former.variety, former.lot};
  pick_seed_item({.with_lots = true,
                  .moves_stock = m.is_invoice,
                  .unit = unit_of_new_lot(m, line),
                  .package = former.told.package},
                 chosen);
  // The clerk asked for the list and chose nothing. The links haven't been touched yet, so the
  // line stays as it was.
  if (!chosen.variety && listed) {
    take_star_back(m);
    return seed_taken::nothing;
  }
  m.item_refused = {};
  // Compared before the links are put, while the line still shows the seed that may have been the
  // slip.
  const bool was_slip = m.seed_typed_over.is_of(columns_on(m), line, chosen.variety, chosen.lot);
  m.at.item.put_link(chosen.variety, line);
  m.lot().put_link(chosen.lot, line);
  if (get::status_has(lookup_bit::nothing_chosen)) {
    refuse(m.item_refused, m.at.item, line);
    // The memory outlasts a refusal, so that the next try can still be recognised as a return to
    // the right seed.
    keep_terms(m, line);
    return seed_taken::nothing;
  }
  const told_by_weight told(m, former.lot, line);
  // follow_seed empties description and account with another variety. What the clerk typed there
  // is set aside here and put back after either branch.
  const typed_cells his({m.at.description, m.at.account}, line);
  current_pws()->lower(flag::jump);
  if (was_slip) {
    put_right(m, line, former.variety, told);
  } else {
    follow_seed(m, line, former, chosen.place);
    told.put_pure(m, line);
  }
  his.put(line);
  // Comes last, so that all the cells filled above count as brought by the seed and not as typed.
  keep_terms(m, line);
  return was_slip ? seed_taken::put_right : seed_taken::other_seed;
}

// Units, packages, pure live seed ---------------------------------------------------------------------------

seed_unit unit_before(const seed_purchase_block& m, int line) {
  seed_unit before = unit_of(m, line);
  (m.seed.unit.is_current() ? before.unit : before.package) = current_pws()->before_text;
  if (before.unit.empty()) before.unit = "L";
  return before;
}

bool unit_typed(seed_purchase_block& m, int line) {
  if (is_abandoned() || deletes_line(m) || !was_edited() || !may_change(m)) return false;
  // Taken first, because the steps below may rewrite unit and package.
  const seed_unit before = unit_before(m, line);
  // Whoever empties the unit means the usual one, and so he did with a price that he has typed since.
  const bool is_priced_so =
      m.seed.unit.is_current() && m.seed.unit.empty(line) && is_typed_after(m.at.price, m.seed.unit, line);
  // An undefined unit ends it here, before the price could be converted to it.
  if (m.seed.unit.is_current() && !take_defined_unit(m, m.seed.unit, m.seed.package, line)) return false;
  // Has to come before the price is converted, or an emptied unit would count as "L" and not as
  // the seed's own.
  if (const seed_goods goods = goods_of(m, line)) put_if_empty(m.seed.unit, goods.unit(), line);
  if (m.seed.package.is_current()) {
    take_package(m.seed.package, m.seed.location, line);
    offer_place_again(m, m.seed.package, m.seed.location, goods_of(m, line), line);
  }
  tell_if_unmeasured(unit_of(m, line), goods_of(m, line));
  if (!m.at.price.empty(line) && !is_priced_so) price_by_unit(m, before, line);
  return true;
}

// The line is bought by the other measure from now on. Its worth stays.
void pls_typed(const seed_purchase_block& m, int line) {
  // By area there is nothing to weigh, and without a lot there is no share to convert by.
  if (is_by_area(m.seed.unit.text(line)) || !m.lot().link(line)) return;
  // The mark has changed already but the figures haven't, so they are converted towards what the
  // mark says now.
  const bool by_pls = !m.seed.is_pls.empty(line);
  const told_conversion told(line_figures_of(m), line);
  measure_quantities(m, line, by_pls);
  measure_price(m, line, by_pls);
}

// Records ---------------------------------------------------------------------------------------------------

static bulk_columns columns_of(const seed_line_columns& c) {
  return {{c.quantities[0], c.quantities[1]}, {c.price}, c.unit, c.is_pls, c.pls_share, c.lot, c.pure_price};
}

void store_seed_lines(const seed_purchase_block& m, record_buffer* screen, const record_buffer* stored,
                      record_buffer* now, const seed_line_columns& c) {
  store_packing(screen, m.seed.package, m.seed.location, now, c.package);
  store_bulk(stored, now, columns_of(c));
}

void show_seed_lines(const seed_purchase_block& m, const record_buffer* r, const seed_line_columns& c) {
  show_packing(r, c.package, m.seed.package, m.seed.location);
  // Lines after the last one with a lot are passed over, and so are those that have no pure
  // figures in the record.
  for (int line = occ_count_values(r, c.lot); line; --line) {
    const auto pure = pure_line_in(r, columns_of(c), line);
    if (!pure) continue;
    // The screen must hold the record's bulk figures at this point. The shown ones replace them in
    // the same cells, so a second run would convert them again.
    for (const field quantity : {m.at.ordered, m.seed.second})
      if (!quantity.empty(line)) quantity.put_quantity(pure->shown(quantity.quantity(line)), line);
    if (const amount price = m.at.price.number(line))
      m.at.price.put_number(pure->shown_price(price, number_in(r, c.pure_price, line)), line);
  }
}

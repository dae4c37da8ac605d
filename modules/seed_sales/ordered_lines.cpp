// One line of a stored seed order on the screen of another document: how it comes there, what it costs, and
// how it leaves that order again.
#include <cmath>
#include "grkit/packages.h"
#include "grkit/prices.h"
#include "grkit/pure_seed.h"
#include "modules/selling/currency.h"
#include "modules/selling/selling.h"
#include "orders.h"
#include "seedstock/order_links.h"
#include "seedstock/picking.h"
#include "sums.h"
#include "typed_head.h"

using text = seed_order::text;
using value = seed_order::value;

// What it costs ---------------------------------------------------------------------------------------------

namespace {

// Where a document keeps what was agreed.
struct agreed_columns {
  // These are field numbers, not values. With them, shown_price and price_for_line read an order
  // and an invoice by the same code.
  bulk_columns bulk;
  int variety, package, currency, foreign_price, exact_price;
};

constexpr agreed_columns in_orders{of_orders,      value::variety,      text::package,
                                   text::currency, text::foreign_price, text::exact_price};
constexpr agreed_columns in_invoices{of_invoices,
                                     seed_invoice::value::variety,
                                     seed_invoice::text::package,
                                     seed_invoice::text::currency,
                                     seed_invoice::text::foreign_price,
                                     seed_invoice::text::exact_price};

// To the last decimal, whatever the rate is today. 0: nothing was agreed in this document's currency.
amount foreign_price(const record_buffer* r, const agreed_columns& c, int line) {
  const PWS* task = current_pws();
  // The kept foreign price counts only if the task deals in a foreign currency and the record's
  // currency text equals the task's code. Otherwise 0 sends shown_price to the home price.
  const bool same = task->has(flag::foreign_currency) && text_in(r, c.currency) == task->fx_code;
  return same ? number_in(r, c.foreign_price, line) : 0;
}

// As the document shows it, with 10 decimals.
amount shown_price(const seed_sale_block& m, const record_buffer* r, const agreed_columns& c, int line) {
  const amount kept = number_in(r, c.exact_price, line);
  // A foreign price returns here because it already stands in the document's currency. The
  // conversion at the end is for home prices and would change it a second time.
  if (const amount foreign = foreign_price(r, c, line)) return exact_price(foreign, kept);
  const amount in_bulk = number_in(r, c.bulk.prices[0], line), agreed = number_in(r, c.bulk.pure_price, line);
  const auto pure = pure_line_in(r, c.bulk, line);
  // Three cases: a line not sold as pure seed costs its bulk price; a pure one with an agreed pure
  // price costs that; a pure one without has its price worked out from the bulk price. With 200 in
  // bulk and 250 agreed, a pure line gives 250 and any other 200.
  const amount home = !pure ? in_bulk : agreed ? agreed : pure->shown_price(in_bulk);
  return in_document_currency(m, exact_price(home, kept));
}

// Line `from` of the document, by the unit and measure of the line on the screen.
amount price_for_line(const seed_sale_block& m, int line, const record_buffer* r, const agreed_columns& c,
                      int from) {
  double price = static_cast<double>(shown_price(m, r, c, from));
  const seed_goods goods = goods_of(m, line);
  // A line marked as pure but sold by area counts as not pure, on both sides, so a price by area
  // is not converted by the share.
  const bool is_pure = !m.at.is_pls.empty(line) && !is_by_area(m.at.unit.text(line)),
             was_pure = !text_in(r, c.bulk.is_pls, from).empty() &&  // also where no lot was known yet
                        !is_by_area(text_in(r, c.bulk.unit, from));
  // Where just one side is pure, the price is first turned into the kind the screen line needs,
  // with the share of that line as a fraction. If both are pure or both are not, it stays as it
  // is.
  if (is_pure != was_pure)
    (is_pure ? bulk_to_pls_f : pls_to_bulk_f)(
        goods, nullptr, &price, static_cast<double>(m.at.pls_share.number(line)) / quantity_one);
  const seed_unit sold_by{text_in(r, c.bulk.unit, from), SeparateHowpak(text_in(r, c.package, from)).package};
  // The price is changed in place from the unit and package of the document to those of the screen
  // line. If the two units can't be converted, the result is 0, which a caller has to read as no
  // comparable price.
  return to_uomf(nullptr, sold_by, unit_of(m, line), goods, &price) ? std::llround(price) : 0;
}

}

// What the list says of a pound is another price for one of pure live seed where another lot is sold than was
// ordered. A price that somebody has typed for that stays.
static amount for_pure_of_lot(const seed_sale_block& m, int line, const record_buffer* order, int from,
                              amount agreed) {
  const auto ordered = pure_line_in(order, of_orders, from);
  const amount share = m.at.pls_share.number(line);
  const bool is_pure = !m.at.is_pls.empty(line) && !is_by_area(m.at.unit.text(line));
  // The agreed price stands if the order line isn't pure, this one isn't, its share is unknown or
  // 0, the lot is the one ordered, or the price was typed in the order. What follows thus has a
  // share and another lot.
  if (!ordered || !is_pure || !share || ordered->lot_address == m.at.lot().link(line) ||
      tells_typed(marks_of_line(order, from), "UP"))
    return agreed;
  const pure_line sold{goods_of(m, line), m.at.lot().link(line), share};
  // The agreed price is brought from exact units down to a shown price, turned into a bulk price
  // by the lot ordered, then into a pure one by the lot sold, and scaled up again. Decimals beyond
  // the shown price are rounded off on the way.
  return sold.shown_price(ordered->bulk_price(rounded_quotient(agreed, exact_units))) * exact_units;
}

amount price_in_order(const seed_sale_block& m, int line) {
  const auto [order, from] = source_of(m, line);
  // A line from no order gives its own price, so a caller that compares the two finds no
  // difference.
  if (!from) return exact_price(m, line);
  // Another variety than was ordered has no agreed price: 0.
  if (occ_value(order.get(), value::variety, from) != m.at.item.link(line)) return 0;
  return for_pure_of_lot(m, line, order.get(), from, price_for_line(m, line, order.get(), in_orders, from));
}

amount price_typed_in_order(const seed_sale_block& m, int line) {
  const auto [order, from] = source_of(m, line);
  // The price comes as the order has it, by the order's own unit, unlike that of price_in_order. 0
  // means that the line is from no order or that its price wasn't typed there.
  return from && tells_typed(marks_of_line(order.get(), from), "UP")
             ? shown_price(m, order.get(), in_orders, from)
             : 0;
}

amount price_in_invoice(const seed_sale_block& m, int line, const record_buffer* invoice, int from) {
  return price_for_line(m, line, invoice, in_invoices, from);
}

// In which currency -----------------------------------------------------------------------------------------

// They cost what their orders say: other lines of the order may stand here already, converted at today's
// rate.
static std::vector<int> lines_as_agreed(const seed_sale_block& m) {
  std::vector<int> lines;
  // A difference of up to exact_units, one step of the shown price, still counts as agreed, since
  // conversion and rounding can cost that much. Lines without a source or with an empty price are
  // left out.
  for (int line = m.at.source.lines(); line; --line)
    if (m.at.source.link(line) && !m.at.price.empty(line) &&
        std::abs(exact_price(m, line) - price_in_order(m, line)) <= exact_units)
      lines.push_back(line);
  return lines;
}

static void change_currency(seed_sale_block& m, const std::string& currency) {
  // This must be found before the currency changes: it compares the prices on the screen with
  // those of the orders while both are in the old currency.
  const std::vector<int> agreed = lines_as_agreed(m);
  // This is no recursion: the overload called here takes the switch itself as a callback.
  change_currency(
      m, [&] { take_currency(m, field{static_cast<std::uint16_t>(m.common.currency)}.text(), currency); });
  for (const int line : agreed) {
    // Now the order's price is read again in the new currency. Where the conversion gave something
    // else, the price is replaced, and the amount is worked out anew so that both still agree.
    const amount price = price_in_order(m, line);
    if (price == exact_price(m, line)) continue;
    put_exact_price(m, price, line);
    put_money_or_none(m, m.at.amount, worth_at_price(m, m.at.shipped.quantity(line, quantity_one), line),
                      line);
  }
}

static std::string currency_of(const seed_sale_block& m, mlDMA order) {
  return text_in(read_of(m.database, T_SEED_ORDER, order).get(), text::currency);
}

// No line is from the order any more that has brought the currency. Another one that has the same keeps it;
// else it is as if the lines had been typed so at once, and the first one that costs something decides.
// `coming` is about to stand on `line`.
static void leave_currency(seed_sale_block& m, mlDMA coming = 0, int line = 0) {
  // Nothing is to be done if no order brought the currency, or if another line still has that
  // order. A caller must therefore clear the source of the line that leaves before it calls this.
  if (!m.order_of_currency || occ_locate_value(0, m.at.source, m.order_of_currency)) return;
  const std::string shown = field{static_cast<std::uint16_t>(m.common.currency)}.text();
  std::vector<mlDMA> orders;  // of lines that cost something; 0: it is from none
  for (int n = 1; n <= std::max(m.at.amount.lines(), line); ++n)
    if (n == line || m.at.amount.number(n)) orders.push_back(n == line ? coming : m.at.source.link(n));
  const auto same =
      std::ranges::find_if(orders, [&](mlDMA order) { return order && currency_of(m, order) == shown; });
  // An order in the currency shown is preferred, so the currency can stay. Else the first entry
  // decides, which may be 0 for a line typed without an order. Of {0, 7, 9}, where only 9 has the
  // shown currency, 9 is taken; if none has it, 0.
  m.order_of_currency = same != orders.end() ? *same : orders.empty() ? 0 : orders[0];
  change_currency(m, currency_of(m, m.order_of_currency));
}

void take_currency(seed_sale_block& m, const record_buffer* order, bool by_mistake, int line) {
  const field shown{static_cast<std::uint16_t>(m.common.currency)};
  if (!shown) return;
  const mlDMA address = head_of(order)->address;
  // An order brings its currency only to a document that shows none yet and whose lines come to
  // nothing, so no amounts that stand there are reinterpreted.
  if (shown.empty() && !sum_of_lines(m)) {
    m.order_of_currency = address;
    change_currency(m, text_in(order, text::currency));
  } else if (by_mistake) {
    // Here the order replaces a wrong one. The wrong one may have brought the currency, so it is
    // decided anew with the coming order counted at its line.
    leave_currency(m, address, line);
  }
}

// It comes --------------------------------------------------------------------------------------------------

namespace {

// The target is a pointer to a member, so one table serves whatever document the block belongs to.
struct copied_column {
  field seed_sale_fields::*to;
  int from;
};
// These texts are copied as they stand. What is open fills both quantities. Prices and unit cost
// arrive here in the home currency, and copy_order_line puts them into the document's currency
// afterwards.
constexpr copied_column copied_columns[] = {{&seed_sale_fields::ordered, text::open},
                                            {&seed_sale_fields::shipped, text::open},
                                            {&seed_sale_fields::unit, text::unit},
                                            {&seed_sale_fields::is_pls, text::is_pls},
                                            {&seed_sale_fields::description, text::description},
                                            {&seed_sale_fields::price, text::unit_price},
                                            {&seed_sale_fields::exact_price, text::exact_price},
                                            {&seed_sale_fields::germination, text::ge},
                                            {&seed_sale_fields::purity, text::pu},
                                            {&seed_sale_fields::inert, text::ir},
                                            {&seed_sale_fields::other_crop, text::oc},
                                            {&seed_sale_fields::weed_seed, text::we},
                                            {&seed_sale_fields::tested, text::td},
                                            {&seed_sale_fields::pls_share, text::pls_share},
                                            {&seed_sale_fields::treatment, text::treatment},
                                            {&seed_sale_fields::discount, text::di},
                                            {&seed_sale_fields::agreement, text::agreement},
                                            {&seed_sale_fields::coating, text::coating},
                                            {&seed_sale_fields::trait, text::trait},
                                            {&seed_sale_fields::unit_cost, text::unit_cost},
                                            {&seed_sale_fields::seed_class, text::qu},
                                            {&seed_sale_fields::origin, text::rs},
                                            {&seed_sale_fields::seed_size, text::bs},
                                            {&seed_sale_fields::label_note, text::lbn},
                                            {&seed_sale_fields::taxable, text::taxable},
                                            {&seed_sale_fields::is_vat, text::vx},
                                            {&seed_sale_fields::vat_rate, text::vr}};

}

// What is sold to this customer may go to accounts of its own, also from somebody else's order.
static composite_account account_taken(const seed_sale_block& m, const record_buffer* order, int line) {
  const composite_account a = account_on(order, line);
  // The customer's own order keeps its account unchanged; from another customer's order it passes
  // through the document's mask.
  return is_customers_own(m, order) ? a : masked_account(a, m.account_mask);
}

static void copy_account(const seed_sale_block& m, const record_buffer* source, int from, int to) {
  const composite_account a = account_taken(m, source, from);
  // An order line without an account gets the usual one for the line.
  if (a.account)
    m.at.account.put_account(a, to);
  else
    put_usual_account(m, to);
}

// On a filed document or a copy it doesn't follow today's list.
static bool has_agreed_price(const seed_sale_block& m, int line) {
  const bool is_per_unit_of_seed = m.at.unit.text(line) == goods_of(m, line).unit();
  // True for a line not yet from an order, on a filed document or with an item that wasn't typed,
  // if its price is by a known unit: one that was typed, or the variety's own.
  return m.at.source_line.empty(line) && (m.doc_address || !is_typed(m.at.item, line)) &&
         (is_typed(m.at.unit, line) || is_per_unit_of_seed);
}

void copy_order_line(const seed_sale_block& m, const record_buffer* order, int from, int to) {
  const seed_sale_fields& at = m.at;
  // An empty source_line tells that the quantities are the line's own. Once name_source has filled
  // it, this test and has_agreed_price answer otherwise.
  if (at.source_line.empty(to)) mark_as_own(at.ordered, at.shipped, to);
  // The old price is set aside before the columns below overwrite it. take_typed_price_back
  // fetches it again if the order turns out to be the wrong one.
  if (is_typed(at.price, to) || has_agreed_price(m, to))
    for (const field f : {at.price, at.exact_price}) set_aside(f, to);
  for (const copied_column& c : copied_columns) (at.*c.to).put(text_in(order, c.from, from), to);
  // If the order tells an open quantity but nothing is open by count, both quantities become 0. An
  // order line with no text there leaves them blank.
  if (!text_in(order, text::open, from).empty() && !open_on_order(order, from))
    for (const field f : {at.ordered, at.shipped}) f.put("0", to);
  forget_told(line_figures_of(m), to, {at.price, at.amount});
  forget_typed(at.source_line, to);
  at.seed_count.put(seedcount_show(text_in(order, text::seed_count, from)), to);
  labelled("PRG").put(text_in(order, text::prg, from), to);
  show_as_sold(m, order, of_orders, from, to);
  // Records have the home currency.
  if (!at.unit_cost.empty(to)) put_home_money(m, at.unit_cost, at.unit_cost.number(to), to);
  const amount kept = number_in(order, text::exact_price, from);
  // A price agreed in this document's currency is taken with its kept decimals. Otherwise the home
  // price just copied is converted; an order line without a price leaves the field empty, not 0.
  if (const amount agreed = foreign_price(order, in_orders, from))
    put_exact_price(m, exact_price(agreed, kept), to);
  else if (!at.price.empty(to))
    put_exact_home_price(m, exact_price(at.price.number(to), kept), to);
  const mlDMA variety = occ_value(order, value::variety, from), lot = occ_value(order, value::lot, from);
  const packing p = SeparateHowpak(text_in(order, text::package, from));
  at.package.put(p.package, to);
  // The order's location holds on a filed document or where it was typed in the order. Otherwise
  // it is looked up anew for the lot.
  const bool is_told = m.doc_address || tells_typed(marks_of_line(order, from), "LOC");
  at.location.put(is_told ? p.location : location_by_now(p.location, lot), to);
  const auto number = [](table_slot table, mlDMA address) { return get::number_of(table, address); };
  // The text joins variety and lot, such as 4410.17, but the link goes to the variety alone. The
  // lot gets its own link on the next line.
  at.item.put_linked(number(T_ITEM, variety) + (lot ? "." + number(T_LOT, lot) : ""), variety, to);
  at.lot().put_link(lot, to);
  put_name(at.end_user, occ_value(order, value::end_user, from), to);
  copy_account(m, order, from, to);
}

void name_source(const seed_sale_block& m, const record_buffer* order, int from, int to) {
  const std::string number = text_in(order, text::line_number, from);
  m.at.source.put_linked(text_in(order, text::number), head_of(order)->address, to);
  // An order line without a number is named by its position: the third one becomes 3.
  m.at.source_line.put(number.empty() ? std::to_string(from) : number, to);
  if (has_given_way(m.at.price, to))
    mark_typed(m.at.source, to);  // what is typed from now on isn't the cause
}

static bool is_part_of_mix(const record_buffer* order, int line) {
  // The search goes up from the line itself, past ordinary varieties, until a mix (true) or an
  // empty line or one of the excluded classes (false). A mix is thus part of itself, and the first
  // line is the last one looked at.
  for (; line; --line) {
    const seed_goods goods(occ_value(order, value::variety, line), order->database);
    if (!goods || goods.has_class("NSD,NDP")) return false;
    if (goods.has_class("OSM")) return true;
  }
  return false;
}

int line_outside_mix(const seed_sale_block& m, const record_buffer* order, int from, int line) {
  const seed_goods sold(occ_value(order, value::variety, from), order->database);
  // The line can be used as it is if nothing stands above it, it is already taken, what comes
  // can't be mistaken for a component, or it belongs to a mix in its own order.
  if (line < 2 || m.at.item.link(line) || !sold || sold.has_class("NSD,NDP") || is_part_of_mix(order, from))
    return line;
  sold_lines lines(m);
  if (!lines.is_mix(line - 1) && !lines.mix_above(line - 1)) return line;
  insert_line(m, line);
  return line + 1;
}

// What is left of a mix may have other shares than all of it. It costs what its components do then, too,
// unless another price was agreed.
void settle_rest_of_mix(seed_sale_block& m, int line) {
  sold_lines lines(m);
  // A mix without components has nothing to be priced by, and a typed price stays.
  if (!lines.is_mix(line) || !lines.is_component(line + 1) || is_typed(m.at.price, line)) return;
  const line_source from = source_of(m, line);
  if (!from.line || !costs_its_parts(from.order.get(), from.line)) return;
  const column shipped(0, m.at.shipped);
  const bool ships_later = shipped[line].empty();  // some companies type it then
  // Without a shipped quantity the mix can't be weighed by its components, so the ordered ones
  // stand in for the whole column while it is priced. The copy taken above puts every line back
  // afterwards.
  if (ships_later) column(0, m.at.ordered).put_into(0, m.at.shipped);
  leave_agreed_price(m, line);
  if (ships_later) shipped.put_into(0, m.at.shipped);
}

// For which acres -------------------------------------------------------------------------------------------

static double share_taken(const seed_sale_block& m, const line_source& source, int line) {
  const auto& [order, from] = source;
  const bool is_order = !m.at.credited;
  const seed_goods goods = goods_of(m, line);
  const double ordered = num_text_to_double(occ_text(order.get(), text::ordered, from));
  // On an order, what is ordered counts; on an invoice, what is shipped.
  double taken = bulk_quantity(m, goods, line, is_order ? m.at.ordered : m.at.shipped);
  const seed_unit sold_by{text_in(order.get(), text::unit, from),
                          SeparateHowpak(text_in(order.get(), text::package, from)).package};
  // Quantities are compared in the order's unit. 30 of 120 gives 0.25. More than ordered, nothing
  // at all or units that can't be converted count as the whole, 1. An ordered quantity of 0 can't
  // pass the test, so it is not divided by.
  const bool is_part = to_uomf(&taken, unit_of(m, line), sold_by, goods) && taken > 0 && taken < ordered;
  return is_part ? taken / ordered : 1;
}

double acres_sown(const seed_sale_block& m, amount acres, int line) {
  const line_source source = source_of(m, line);
  if (!source.line) return static_cast<double>(acres);
  const record_buffer* const order = source.order.get();
  // An order whose acres were emptied still has them in a second field.
  const amount shown = number_in(order, text::acres),
               ordered = shown ? shown : number_in(order, text::emptied_acres);
  const double share = ordered ? share_taken(m, source, line) : 1;
  // For a part, the order's acres decide and those passed in are ignored: a quarter of 40 is 10.
  // For the whole, the larger number holds, so 55 typed against 40 ordered stays 55.
  return share < 1 ? static_cast<double>(ordered) * share : static_cast<double>(std::max(acres, ordered));
}

void name_acres_taken(const seed_sale_block& m, int line) {
  const amount named = acres_named(m.at.description.text(line));
  if (!named || !m.at.source.link(line)) return;
  const line_source source = source_of(m, line);
  const amount all =
      source.line ? acres_named(text_in(source.order.get(), text::description, source.line)) : 0;
  if (!all) return;
  const double share = share_taken(m, source, line);
  // With 80 acres in the order and half of it taken, 40 are named. If all is taken and 90 are
  // named, 90 stay; if 60 are named, they become 80.
  const bool is_whole = share == 1 && named >= all;  // more may have been typed
  const amount now = is_whole ? named : std::llround(static_cast<double>(all) * share);
  sold_lines lines(m);
  // The acres of the head follow unless they are empty or this line is a component, whose mix
  // speaks for them.
  if (!m.at.acres.empty() && !lines.mix_above(line)) m.at.acres.put_number(now);
  if (is_whole) return;
  name_acres(m, now, line);
  // Components repeat the acres of their mix, so those that name some have to change with it.
  for (int part = line + 1; lines.mix_above(part) == line; ++part)
    if (acres_named(m.at.description.text(part))) name_acres(m, now, part);
}

bool leave_acres(const seed_sale_block& m, const record_buffer* wrong) {
  // More acres than the wrong order has can't have come from it alone, so they stay.
  if (m.at.acres.number() > number_in(wrong, text::acres)) return false;
  const PWS* const task = current_pws();
  // While a line is being deleted it still stands on the screen, and must not count as a mix that
  // needs the acres.
  const int deleted = task->reqevent == field_event::delete_line ? task->curline : 0;
  sold_lines lines(m);
  // A mix that is from no order keeps the acres, whoever brought them.
  for (int line = 1; line <= lines.count; ++line)
    if (line != deleted && !m.at.source.link(line) && lines.is_mix(line)) return false;
  take_back(m, m.at.acres);
  return true;
}

// It leaves -------------------------------------------------------------------------------------------------

void drop_discounts_from(const seed_sale_block& m, mlDMA order, int line) {
  // Removal goes from the last discount upwards, so the lines still to be looked at keep their
  // numbers. Without an order nothing is removed; a link of 0 would match discounts that are from
  // none.
  for (int at = last_discount(m, line); order && at > line; --at)
    if (m.at.source.link(at) == order) remove_line(m, at);
}

void leave_agreed_price(seed_sale_block& m, int line) {
  sold_lines lines(m);
  if (lines.is_mix(line) && lines.is_component(line + 1)) {
    // A mix is priced through its components: once it no longer counts as agreed, settling it
    // gives the new price.
    m.agreed_mixes->erase(m.at.description.link(line));
    return settle_mixes(m, {line});
  }
  // The old price is kept before it is cleared, because follow_price needs it to see what changed.
  // The exact price has to go too, or its decimals would outlive the price they belong to.
  const amount stands = exact_price(m, line);
  clear_money(m, m.at.price, line);
  m.at.exact_price.put("", line);
  price_lines(m, line);
  take_customers_discount(m, line);
  follow_price(m, line, stands);
}

// The last one of a filed document leaves its head as that was agreed.
record_ptr untie_order(seed_sale_block& m, int line) {
  const mlDMA order = m.at.source.link(line);
  // The address is read first and the source cleared before the currency is settled, since
  // leave_currency looks for lines that still have the order.
  m.at.source.clear(line);
  m.at.source_line.put("", line);
  leave_currency(m);
  // The caller gets the order only when its last line has gone, to undo what it brought to the
  // head. A filed document left without any order gets nothing.
  if (occ_locate_value(0, m.at.source, order) || (m.doc_address && orders_on(m).empty())) return nullptr;
  return read_of(m.database, T_SEED_ORDER, order);
}

// What was typed before the wrong order came: that may have counted the line in another unit. False: nothing.
static bool take_typed_price_back(const seed_sale_block& m, int line) {
  const amount stands = exact_price(m, line);
  // This is asked before the price is taken back, as that changes what the fields remember about
  // who gave way.
  const bool is_in_typed_unit =
      is_typed(m.at.unit, line) && !has_given_way_before(m.at.price, m.at.unit, line);
  // A price typed after the order came stays. Otherwise the one set aside is fetched, and without
  // one the caller has to find a price.
  if (is_typed(m.at.price, line) || !take_back(m.at.price, line)) return false;
  const seed_goods goods = goods_of(m, line);
  const conversion of_price(m.at.price, line);
  m.at.exact_price.put("", line);
  take_back(m.at.exact_price, line);
  double price = static_cast<double>(exact_price(m.at.price.number(line), m.at.exact_price.number(line)));
  // A price from before a unit was typed is by the variety's own unit and package, so it is
  // converted to the unit that stands on the line now.
  if (!is_in_typed_unit)
    to_uomf(nullptr, {goods.unit(), own_package(goods)}, unit_of(m, line), goods, &price);
  put_exact_price(m, std::llround(price), line);
  follow_price(m, line, stands);
  return true;
}

static void leave_with_line(seed_sale_block& m, int line) {
  const auto [order, from] = source_of(m, line);
  const amount stands = exact_price(m, line);
  // This has to be known before the order is untied; after that price_in_order would just give
  // back the line's own price.
  const bool costs_as_agreed = stands && from && stands == price_in_order(m, line);
  drop_discounts_from(m, m.at.source.link(line), line);
  const bool was_there = is_typed(m.at.source_line, line),  // before the order: see note_asked_for
      has_own_quantity = was_ever_typed(m.at.ordered, line) || was_ever_typed(m.at.shipped, line);
  untie_order(m, line);
  // If the line named its order line before the order came and no quantity was ever typed, the
  // quantities are the order's and go with it. Typed ones stay.
  if (was_there && !has_own_quantity)
    for (const field f : {m.at.ordered, m.at.shipped}) f.put("", line);
  if (from && m.at.item.link(line)) {
    // Account and discount are reset only if they are still what the order gave. One that was
    // changed since belongs to the line. The order read above stays in hand, so it can be compared
    // after the tie is cut.
    if (m.at.account.account(line) == account_taken(m, order.get(), from)) {
      m.at.account.put_account({}, line);
      put_usual_account(m, line);
    }
    if (m.at.discount.text(line) == text_in(order.get(), text::di, from)) m.at.discount.put("", line);
    // First choice is the price typed before the order. Else a line that cost what was agreed gets
    // today's price, and any other price stays.
    if (!take_typed_price_back(m, line) && costs_as_agreed) leave_agreed_price(m, line);
    take_customers_discount(m, line);
  }
}

// A mix leaves its order with its components: from the last one up to the mix itself.
static std::vector<int> lines_that_leave(const seed_sale_block& m, mlDMA order, int line) {
  sold_lines lines(m);
  std::vector<int> leaving{line};
  for (int part = line + 1; lines.mix_above(part) == line; ++part)
    if (m.at.source.link(part) == order) leaving.insert(leaving.begin(), part);
  return leaving;
}

record_ptr leave_order(seed_sale_block& m, int line) {
  const mlDMA order = m.at.source.link(line);
  for (const int leaving : lines_that_leave(m, order, line)) leave_with_line(m, leaving);
  // Whether the order is gone is asked once all lines have left, so a mix with several lines of it
  // gives one answer.
  return occ_locate_value(0, m.at.source, order) ? nullptr : read_of(m.database, T_SEED_ORDER, order);
}

void leave_filed_order(const seed_sale_block& m, mlDMA order, int line) {
  for (const int leaving : lines_that_leave(m, order, line)) {
    // Here the ties alone are cut: quantities, prices, accounts and currency stay as filed, unlike
    // in leave_order.
    m.at.source.clear(leaving);
    m.at.source_line.put("", leaving);
  }
}

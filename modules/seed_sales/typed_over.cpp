// Another variety is typed over a line, and the first one was right after all.
#include "typed_over.h"
#include "credited.h"

#include <cmath>
#include <utility>
#include "modules/selling/selling.h"
#include "seed_units.h"
#include "sums.h"

typed_cells typed_on_line(const seed_sale_block& m, int line) {
  const seed_sale_fields& at = m.at;
  std::vector<field> columns{at.is_vat,  at.vat_rate,  at.unit_cost, at.account,    at.treatment,
                             at.coating, at.agreement, at.location,  at.description};
  for (const auto column : brought_by_variety) columns.push_back(at.*column);
  return {columns, line};
}

// What stood there ------------------------------------------------------------------------------------------

static std::size_t measure_of(const seed_sale_block& m, int line) {
  // The bars keep unit and package apart: without them "A" with "BC" would give the same hash as
  // "AB" with "C".
  const char* const by = m.at.is_pls.empty(line) ? "|" : "|PLS|";
  return std::hash<std::string>()(m.at.unit.text(line) + by + m.at.package.text(line));
}

// Not what the list says, nor what a mix has from its components. A stored document keeps its prices.
static bool has_agreed_price(const seed_sale_block& m, int line) {
  sold_lines lines(m);
  if (m.at.price.empty(line)) return false;
  if (lines.is_mix(line) && lines.is_component(line + 1)) return !lines.costs_its_parts(line);
  return m.doc_address || m.at.source.link(line) || !std::ranges::count(lines_at_list(m, line), line);
}

// Several wrong ones may follow each other.
void note_typed_over(seed_sale_block& m, int line) {
  // A line whose variety is gone but which still has a note gets that note's line set to 0 below,
  // and typed_over_on no longer finds it.
  const mlDMA variety = m.at.item.link(line);
  if (!variety && !typed_over_on(m, line)) return;
  const int mark = own_mark(m, line);
  sold_line_typed_over& over = m.typed_over.of(mark);
  // If B was typed over A, and now C over B, the variety on the line is the one in over.by. The
  // note of A then stays as it is, and only the two flags are brought up to date, so A can still
  // come back after C.
  if (over.line == mark && over.is_replaced && over.by == variety) {
    over.is_measured_anew |= over.measured != measure_of(m, line);
    sold_lines lines(m);
    over.is_in_agreed_mix = lines.has_agreed_price(lines.mix_above(line));
    return;
  }
  // The buffer is handed on to the new note and filled last. What is read from it later is read at
  // line over.from, wherever the line has moved meanwhile.
  over = {.line = variety ? mark : 0, .from = line, .screen = over.screen};
  if (!variety) return;
  over.customer = m.at.customer.link();
  over.variety = variety;
  over.lot = m.at.lot().link(line);
  over.is_agreed = has_agreed_price(m, line);
  over.is_listed = std::ranges::count(lines_at_list(m), line);
  rccpy(0, over.screen);
}

void note_replaced(seed_sale_block& m, int line) {
  sold_line_typed_over* const over = typed_over_on(m, line);
  if (!over) return;
  over->by = m.at.item.link(line);
  // Once set, this stays set through further varieties until put_back_typed_over clears it. A
  // variety that was refused leaves the old link, and so doesn't set it.
  over->is_replaced |= over->by != over->variety;
  over->measured = measure_of(m, line);
}

sold_line_typed_over* typed_over_on(seed_sale_block& m, int line) {
  const auto mark = static_cast<int>(m.at.description.link(line));
  sold_line_typed_over& over = m.typed_over.of(mark);
  // The slot may hold the note of another mark, so only one that names this mark counts. Mark 0
  // means that the line has none.
  return mark && over.line == mark ? &over : nullptr;
}

void note_typed_terms(seed_sale_block& m, int line) {
  const seed_sale_fields& at = m.at;
  sold_line_typed_over* const over = typed_over_on(m, line);
  // While the wrong seed stands there, a typed price goes into the noted screen as well, since
  // put_back_price takes it from there.
  if (!over || !over->is_replaced) return;
  const auto note = [&](field f) { f.in(over->screen).put(f.text(line), over->from); };
  if (at.discount.is_current()) note(at.discount);
  if (!at.price.is_current() && !at.amount.is_current()) return;
  // Who empties it means the usual one, also of the right seed.
  const bool is_usual =
      is_emptied({current_pws()->curprompt}, line) && !is_typed(at.price, line) && !is_typed(at.amount, line);
  for (const field f : {at.price, at.exact_price}) note(f);
  mark_typed(at.price.in(over->screen), over->from);
  if (over->measured != measure_of(m, line))  // which the clerk has chosen for this price
    for (const field f : {at.unit, at.is_pls}) note(f);
  over->is_agreed = !is_usual && !at.price.empty(line);
  // No longer a price from the list, it is kept even if the customer changes before the right seed
  // is back.
  over->is_listed = false;
}

int own_mark(seed_sale_block& m, int line) {
  const field marks = m.at.description;
  if (marks.link(line) && !shares_mark(m, marks, line)) return static_cast<int>(marks.link(line));
  // The old mark leads to the note, so it is looked up before put_link overwrites it. A line that
  // shares its mark with another gets a new one and its own copy of the note.
  const sold_line_typed_over* const known = typed_over_on(m, line);
  const int mark = ++m.lines_marked;
  marks.put_link(mark, line);
  if (!known) return mark;
  sold_line_typed_over& own = m.typed_over.of(mark);
  record_buffer* const screen = own.screen;
  if (known != &own) rccpy(known->screen, screen);
  own = *known;
  own.line = mark;
  // The assignment has copied the pointer, too. Without this, two notes would share one buffer,
  // and the next snapshot of one would overwrite the other's.
  own.screen = screen;
  return mark;
}

void forget_former_document(seed_sale_block& m) {
  m.typed_over.forget();
  m.allocated = {};
  m.agreed_mixes->clear();
}

// It stands there again -------------------------------------------------------------------------------------

// What the seed, its lot and the customer bring with them.
static void put_back_words(seed_sale_block& m, const sold_line_typed_over& over, int line) {
  const seed_sale_fields& at = m.at;
  const auto put_back = [&](field f) { f.put(over.text(f), line); };
  const bool has_same_lot = at.lot().link(line) == over.lot;
  // Taken before the loop over brought_by_variety overwrites both cells. If the customer has
  // changed, they go back in below.
  const std::string tax_mark = at.taxable.text(line), agreement = at.agreement.text(line);
  if (has_same_lot)
    for (const auto column : brought_by_lot) put_back(at.*column);
  const std::string package = at.package.text(line);
  for (const auto column : brought_by_variety) put_back(at.*column);
  if (over.is_measured_anew) at.package.put(package, line);
  put_back(at.description);
  if (over.customer == at.customer.link()) {
    for (const field f : {at.is_vat, at.vat_rate}) put_back(f);
    put_if_empty(at.discount, over.text(at.discount), line);
    if (has_same_lot || !credits_sale(m))
      at.account.put_account(at.account.in(over.screen).account(over.from), line);
  } else {  // that is for the right one
    at.taxable.put(tax_mark, line);
    at.agreement.put(agreement, line);
  }
  // If the field said 40 and the words "(40 acres)", and the field says 50 now, the words become
  // "(50 acres)". Words that differed from the field then are left as they were.
  const amount acres = at.acres.in(over.screen).number();
  if (acres && acres != at.acres.number() && acres_named(at.description.text(line)) == acres)
    name_acres(m, at.acres.number(), line);
}

static void put_back_cost(seed_sale_block& m, const sold_line_typed_over& over, int line) {
  if (!over.is_measured_anew) m.at.unit.put(over.text(m.at.unit), line);
  // The noted cost holds for the noted lot and unit only; otherwise it is found anew.
  if (m.at.lot().link(line) == over.lot && !over.is_measured_anew)
    put_money_or_none(m, m.at.unit_cost, over.number(m.at.unit_cost), line);
  else
    put_cost(m, line);
}

// One that was agreed on. Else the list's, which may be another one by now.
static void put_back_price(seed_sale_block& m, const sold_line_typed_over& over, int line) {
  const seed_sale_fields& at = m.at;
  const seed_unit sold_by{over.text(at.unit), over.text(at.package)};
  const amount listed = exact_price(m, line);
  double price = static_cast<double>(exact_price(over.number(at.price), over.number(at.exact_price)));
  // A price that was the list's for the former customer isn't carried over to another one.
  const bool was_anothers = over.is_listed && over.customer != at.customer.link();
  // to_uomf comes last because it changes price: the noted one is for the noted unit, and the line
  // may have another by now. If it can't be converted, the list's price is taken.
  const bool stays = over.is_agreed && !was_anothers &&
                     to_uomf(nullptr, sold_by, unit_of(m, line), goods_of(m, line), &price);
  if (!stays) {
    clear_money(m, at.price, line);
  } else {
    put_exact_price(m, std::llround(price), line);
    if (is_typed(at.price.in(over.screen), over.from)) mark_typed(at.price, line);
  }
  price_lines(m, line);
  follow_price(m, line, listed);
  put_money_or_none(m, at.amount, over.number(at.amount), line);
  if (!over.is_in_agreed_mix) return;
  sold_lines lines(m);
  lines.keep_agreed_price(lines.mix_above(line));
}

bool put_back_typed_over(seed_sale_block& m, int line) {
  sold_line_typed_over* const noted = typed_over_on(m, line);
  if (!noted || !noted->is_replaced || m.at.item.link(line) != noted->variety) return false;
  // From here on, the next variety typed over this line starts a new note.
  noted->is_replaced = false;
  const sold_line_typed_over& over = *noted;
  const seed_sale_fields& at = m.at;
  // Collected before anything is put back and written again at the end, so that what was typed
  // meanwhile wins over the snapshot.
  const typed_cells his = typed_on_line(m, line);
  put_back_words(m, over, line);
  put_back_cost(m, over, line);
  put_back_price(m, over, line);
  if (at.vat) put_money_or_none(m, at.vat, over.number(at.vat), line);
  // Marked as pure live seed while the wrong one stood there: what it had then was by weight.
  if (his.has(at.is_pls) && over.text(at.is_pls).empty() && !is_by_area(at.unit.text(line))) {
    measure_price(m, line, true);
    measure_cost(m, line, true);
  }
  his.put(line);
  // put_back_words may have restored the former mark, which needn't agree with the typed rate.
  if (his.has(at.vat_rate) && !his.has(at.is_vat)) at.is_vat.put(at.vat_rate.number(line) ? "Y" : "N", line);
  return true;
}

// The components of a mix have been reckoned anew, and rounded, with each quantity that was typed for it.
// Where they still have the shares that they had before one was mistyped, they get back what they had then.
static void put_back_shares(const seed_sale_block& m, const sold_line_typed_over& over, int mix, int line) {
  constexpr double rounding = 0.002;
  const field ordered = m.at.ordered, ordered_before = ordered.in(over.screen);
  // A line noted as 5 that is now 4 gives 1, which is added to find a part's place in the
  // snapshot.
  const int moved = over.from - line;  // since then
  const auto scale = [&](int part) {
    return static_cast<double>(ordered.quantity(part)) /
           static_cast<double>(ordered_before.quantity(part + moved));
  };
  if (mix + moved < 1) return;
  sold_lines lines(m);
  int last = mix;
  while (lines.mix_above(last + 1) == mix) {
    ++last;
    const bool is_same = m.at.item.in(over.screen).link(last + moved) == m.at.item.link(last);
    // Parts of 60 and 40 that now have 59.97 and 39.98 both scale by 0.9995 and get their old
    // figures back. With 60 and 39 the scales are 2.5 percent apart, and none is touched. A
    // quantity of 0 before gives no usable ratio, and "not less" refuses that, too.
    if (!is_same || !(std::fabs(scale(last) / scale(line) - 1) < rounding)) return;
  }
  for (int part = mix + 1; part <= last; ++part) ordered.put(ordered_before.text(part + moved), part);
}

int mix_typed_meanwhile(seed_sale_block& m, int line) {
  sold_line_typed_over* const over = typed_over_on(m, line);
  // The exchange leaves 0 behind, so the typed quantity is used up by one call, even if it ends
  // without a mix.
  const amount typed = over ? std::exchange(over->mix_ordered, 0) : 0;
  const int mix = typed ? sold_lines(m).mix_above(line) : 0;
  const auto stands = [&](field quantity) {  // the wrong component may have another unit
    constexpr amount rounding_share = 10000;
    // A typed 50000 allows a difference of 5; below 10000 the division gives 0, and the figures
    // must be equal.
    return std::abs(quantity.quantity(mix) - typed) <= std::abs(typed) / rounding_share;
  };
  const bool is_order = !m.at.credited;  // an invoice may ship less
  if (!mix || !stands(m.at.ordered) || (!is_order && !stands(m.at.shipped))) return 0;
  put_back_shares(m, *over, mix, line);
  m.at.ordered.put_quantity(typed, mix);
  return mix;
}

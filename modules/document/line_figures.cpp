/*
 * Works out which of the figures typed on a line decides its cost, and for how many goods that
 * figure counts. The figures are kept under the price field in the order of typing, and the last
 * one that passes the filters holds. note_typed_cost brings this list up to date, last_told_cost
 * asks it, forget_told takes cells out of it and told_conversion rescales it; all four read it
 * through figures_told and save it with keep_figures. note_typed_cost has to run while the cursor
 * is still in the typed cell, because it judges the current prompt and its edit text.
 */
#include "line_figures.h"
#include <algorithm>
#include <cstdlib>
#include "lines.h"

// Whether the screen has a charged column decides, not whether that cell is filled: an empty
// charged cell doesn't fall back on what was ordered.
static field counted(const line_figures& f) { return f.charged ? f.charged : f.ordered; }

// By the clerk, or by an order: the 1 that comes with an amount is nobody's.
static bool is_quantity_told(field quantity, int line) {
  const amount stands = quantity.quantity(line);
  // In the cell being edited even a typed 1 is told, and an emptied cell tells nothing.
  if (quantity.is_current() && was_edited()) return stands && *current_pws()->edit_text;
  return stands && (stands != quantity_one || is_typed(quantity, line));
}

// For how many goods the amount is that is being typed. 0: for all, however many.
static amount quantity_of_amount(const line_figures& f, int line) {
  // A linked item is enough here, even when nobody has touched the quantity.
  const bool is_told = f.item.link(line) || is_quantity_told(f.ordered, line) ||
                       (f.charged && is_quantity_told(f.charged, line));
  return is_told ? counted(f).quantity(line, quantity_one) : 0;
}

// Of an amount without an item, a part may be shipped of what was ordered.
static told_cost cost_by(const line_figures& f, const kept_figure& last, int line) {
  told_cost told{.by = last.at, .figure = last.figure, .quantity = last.quantity};
  if (last.at != f.amount || f.item.link(line)) return told;
  const amount now = counted(f).quantity(line, quantity_one), ordered = f.ordered.quantity(line);
  // With 10 ordered, 4 charged and an amount of 100 kept for quantity 0, the amount is for the 10,
  // not for all: the quantity becomes 10, and the 4 cost their share.
  const bool is_part = f.charged && is_quantity_told(f.ordered, line) && now != ordered;
  told.is_for_all = !is_part && (!last.quantity || !quantity_of_amount(f, line));
  if (told.is_for_all) {
    told.quantity = now;
    // For -3 goods an amount of 50 becomes -50, and one typed as -50 stays so.
    if (now < 0) told.figure = -std::abs(told.figure);
  } else if (!last.quantity) {
    told.quantity = ordered;
  }
  return told;
}

static bool is_for_quantity(const line_figures& f, field told) {
  return told == f.amount || told == f.discounts[0];
}

// An amount of 110 that includes 10 of freight is kept as 100.
static amount figure_in(const line_figures& f, field at, int line) {
  return at.number(line) - (at == f.amount ? f.freight.number(line) : 0);
}

// In the order in which they were typed. From the item on, an amount is for as many as there are by then. A
// document of an earlier version tells only what stands there.
static std::vector<kept_figure> figures_told(const line_figures& f, int line) {
  std::vector<kept_figure> kept = kept_figures(f.price, line);
  const bool has_item = f.item.link(line);
  const amount now = counted(f).quantity(line, quantity_one);
  // The amount is tried before the price, and the first that is marked as typed becomes the only
  // entry.
  if (kept.empty())
    for (const field at : {f.amount, f.price})
      if (kept.empty() && is_typed(at, line))
        kept.push_back({at, figure_in(f, at, line), at == f.amount ? now : 0});
  // This changes only the returned vector. The quantity stays fixed because the callers save the
  // list afterwards.
  for (kept_figure& k : kept)
    if (is_for_quantity(f, k.at) && has_item && !k.quantity) k.quantity = now;
  return kept;
}

told_cost last_told_cost(const line_figures& f, int line, std::initializer_list<field> among) {
  std::vector<kept_figure> kept = figures_told(f, line);
  // Saved before the filter below, which leaves entries out of this answer only and must not lose
  // them for later ones.
  keep_figures(f.price, kept, line);
  const bool has_item = f.item.link(line);  // without one, a price level says nothing
  std::erase_if(kept, [&](const kept_figure& k) {
    return (k.at == f.level && !has_item) || (among.size() && !std::ranges::count(among, k.at));
  });
  return kept.empty() ? told_cost{} : cost_by(f, kept.back(), line);
}

void forget_told(const line_figures& f, int line, std::initializer_list<field> cells) {
  std::vector<kept_figure> kept = figures_told(f, line);
  std::erase_if(kept, [&](const kept_figure& k) { return std::ranges::count(cells, k.at); });
  keep_figures(f.price, kept, line);
  // The typed marks must go too, or figures_told would make a new entry from a marked price or
  // amount once the list is empty.
  for (const field cell : cells) forget_typed(cell, line);
}

told_cost note_typed_cost(const line_figures& f, int line) {
  const std::initializer_list<field> cells = {f.price,  f.amount,       f.level,
                                              f.margin, f.discounts[0], f.discounts[1]};
  // Asked before the list changes, since the caller gets what held until now.
  const told_cost before = last_told_cost(f, line, cells);
  const field typed{current_pws()->curprompt};
  if (!was_edited() || !std::ranges::count(cells, typed)) return before;
  if (typed == f.level) keep_usual(typed, line);
  // Choosing the usual price level counts as emptying it. If an amount made the price and the
  // price is then emptied on a line with an item, the amount's entry goes as well; otherwise it
  // would make the same price again.
  const bool is_emptied = !*current_pws()->edit_text || (typed == f.level && is_usual(typed, line)),
             has_made_price = before.by && (before.by == f.amount || before.by == f.margin),
             has_usual_price = f.item.link(line) || before.by == f.margin,
             follows_from_it =
                 typed == f.discounts[0] || typed == f.discounts[1] || (typed == f.price && has_usual_price),
             made_wrong_price = has_made_price && (typed == before.by || (is_emptied && follows_from_it));
  std::vector<kept_figure> kept = figures_told(f, line);
  // A cell typed again loses its old entry and is added at the back, which makes it the last told.
  std::erase_if(
      kept, [&](const kept_figure& k) { return k.at == typed || (made_wrong_price && k.at == before.by); });
  if (!is_emptied && (typed != f.amount || typed.number(line) || f.may_be_free))
    kept.push_back(
        {typed, figure_in(f, typed, line), is_for_quantity(f, typed) ? quantity_of_amount(f, line) : 0});
  keep_figures(f.price, kept, line);
  if (made_wrong_price)
    for (const field figure : {f.price, f.amount}) forget_typed(figure, line);
  return before;
}

// The members are initialized in the order of their declaration, so f and line are ready when
// price and quantity are read through them.
told_conversion::told_conversion(const line_figures& figures, int on_line)
    : f(figures), line(on_line), price(f.price.number(line)), quantity(counted(f).quantity(line)) {}

// The amount is the same for the same goods: either there are more of them now, or each costs less.
told_conversion::~told_conversion() {
  const amount price_now = f.price.number(line), quantity_now = counted(f).quantity(line);
  // A 0 on either side rules the change out, which also keeps 0 from becoming a divisor below.
  const bool is_counted_anew = quantity && quantity_now && quantity != quantity_now,
             is_priced_anew = price && price_now && price != price_now;
  if (!is_counted_anew && !is_priced_anew) return;
  std::vector<kept_figure> kept = figures_told(f, line);
  // When 2 boxes at 12 become 24 pieces at 1, an amount kept for 2 is then for 24, and a kept
  // price of 12 becomes 1. If both quantity and price have changed, the quantity sets the ratio
  // for the amount.
  for (kept_figure& k : kept)
    if (k.at == f.amount)
      k.quantity = is_counted_anew ? rounded_product(k.quantity, quantity_now, quantity)
                                   : rounded_product(k.quantity, price, price_now);
    else if (k.at == f.price && is_priced_anew)
      k.figure = rounded_product(k.figure, price_now, price);
  keep_figures(f.price, kept, line);
}

// put_money leaves an equal value alone, but the mark is renewed in either case.
void put_told(const document_block& b, field f, amount told, int line) {
  put_money(b, f, told, line);
  renew_mark(f, line);
}

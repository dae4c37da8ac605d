#include "seed_figures.h"
#include <cstdlib>
#include "modules/document/lines.h"

// Before the clerk has typed into the current field.
static amount stood_in(field quantity, int line) {
  return quantity_of(quantity.is_current() ? current_pws()->before_text : quantity.text(line).c_str());
}

// By the clerk. Who types 0 hasn't told yet.
static bool was_told(field quantity, int line) {
  return stood_in(quantity, line) &&
         (quantity.is_current() ? was_typed(quantity, line) : is_typed(quantity, line));
}

// The 1 that comes with an amount is nobody's. Any other quantity is an order's.
static bool was_ordered(field ordered, int line) {
  const amount stood = stood_in(ordered, line);
  return was_told(ordered, line) || (stood && stood != quantity_one);
}

// Whoever has typed the amount knew how many it was for.
static bool is_for_so_many(const line_figures& f, int line) {
  return (was_ordered(f.ordered, line) && !is_older(f.amount, f.ordered, line)) ||
         (was_told(f.charged, line) && !is_older(f.amount, f.charged, line));
}

field amount_on_line(const line_figures& f) {
  const bool is_deleted = current_pws()->reqevent == field_event::delete_line;
  return is_deleted || f.price.is_current() ? field{} : f.amount;
}

// Who brings a service back has his money back, whichever sign was typed. Otherwise it is that of the price.
static amount with_sign_of(field quantity, const line_figures& f, int line) {
  const amount all = is_typed(f.amount, line) ? f.amount.number(line) : 0, price = f.price.number(line);
  const bool is_given_back = quantity.quantity(line) < 0 || (price ? price : all) < 0;
  return is_given_back ? -std::abs(all) : std::abs(all);
}

// The amount waits until a price or a price level that was mistyped beside it is emptied. Another quantity of
// the item costs as much for each.
static void follow_with_amount_aside(const line_figures& f, field quantity, int line) {
  const amount before = *current_pws()->before_text ? stood_in(quantity, line) : quantity_one,
               now = quantity.quantity(line, quantity_one);
  if (before && now) rescale_given_up(f.amount, now, before, line);
}

amount amount_for_all(const line_figures& f, int line) {
  const field typed{current_pws()->curprompt};
  if (typed != f.ordered && typed != f.charged) return 0;
  if (f.item.link(line)) {
    follow_with_amount_aside(f, typed, line);
    return 0;
  }
  if (is_typed_itself(f.price, f.amount, line)) return 0;
  const bool is_part = typed == f.charged && was_ordered(f.ordered, line);
  const bool is_untold = typed.empty(line) || f.price.empty(line);  // none was told, or 0
  if (is_untold && !is_part) {
    take_back(f.amount, line);
  } else if (is_part || has_given_way(f.amount, line) || is_for_so_many(f, line)) {
    give_way(f.amount, line);
    return 0;
  }
  return with_sign_of(typed, f, line);
}

// A price that only followed from the amount gives way to the item's own.
bool goes_by_amount_again(const line_figures& f, int line) {
  const bool was_mistyped = was_typed(f.price, line) && has_given_way(f.amount, line);
  give_way(f.amount, f.price, line);
  return f.price.empty(line) && (was_mistyped || !f.item.link(line)) && take_back(f.amount, line);
}

void set_amount_aside(const document_block& b, const line_figures& f, int line) {
  mark_typed(f.amount, line);  // also where it has changed its sign
  set_aside(f.amount, line);
  for (const field told : {f.price, f.amount}) clear_money(b, told, line);
}

void mark_price_of_amount(const line_figures& f, int line) {
  mark_typed(f.price, line);
  mark_typed(f.amount, line);
}

void take_price_of_amount(const line_figures& f, int line) {
  if (is_typed(f.amount, line) && !is_typed(f.price, line)) mark_price_of_amount(f, line);
}

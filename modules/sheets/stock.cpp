// Whether there is as much of the seed as shall go in.
#include "alerts/alerts.h"
#include "grkit/packages.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "seedstock/figures.h"
#include "sheets_inside.h"

// Adds up by the address of the goods' head record, so two lines of one lot give one figure, in
// the lot's own unit. A line whose unit can't be converted to that is left out of the sum.
void seed_going_in::add(const sheet_fields& from, int line, double quantity) {
  const seed_goods goods = from.goods(line);
  if (!goods.is_lot() && !goods.has_class("NSD")) return;  // its lot is still to be named
  const quiet_units quiet;
  amount in_lot = std::llround(quantity * quantity_one);
  if (to_lot_uom(&in_lot, from.in_unit(line), goods)) taken[head_of(goods.record())->address] += in_lot;
}

// `before` lives until the return, so going_in() counts the lines with the text that the current
// field had before it was changed.
static seed_going_in before_typed(const std::function<seed_going_in()>& going_in) {
  const former_text before({current_pws()->curprompt}, current_pws()->curline);
  return going_in();
}

// Moves out of a lot are negative, so the sign is turned: a filed sheet that took 300 gives 300
// here. One that isn't in the books has taken nothing.
static amount taken_before(const any_sheet& m, mlDMA goods) {
  return -stock_moved_by(is_in_books(m.working_record) ? m.working_record : nullptr, goods);
}

static bool is_insufficient(const any_sheet& m, const seed_goods& goods, amount taken,
                            std::set<mlDMA> promised_by) {
  // A hundredth of a unit is let go: 1000.01 is asked for as 1000.
  constexpr amount rounding = quantity_one / 100;  // of other units, and of pure live seed
  // The sheet's own entry in the lists of open documents must not count against it.
  promised_by.insert(m.doc_address);
  return is_insufficient(goods, {.quantity = static_cast<double>(taken - rounding) / quantity_one,
                                 .unit = {goods.unit()},
                                 .had = taken_before(m, head_of(goods.record())->address),
                                 .promised_by = std::move(promised_by)});
}

int tell_if_insufficient(const any_sheet& m, const std::function<seed_going_in()>& going_in,
                         int (*field_function)()) {
  if (!m.screen || !was_edited() || !m.warns_of_stock) return field_function();
  // Must come before field_function(), which may change the lines that going_in() adds up.
  const seed_going_in before = before_typed(going_in);
  const int result = field_function();
  const seed_going_in now = going_in();
  std::string lots, items;
  for (const auto& [address, taken] : now.taken) {
    const auto was = before.taken.find(address);
    // Only what this field has changed is told: a lot at 500 before and after stays silent even if
    // it is short, while one that goes from 500 to 600 is looked at.
    const bool is_as_before = was != before.taken.end() && was->second == taken;
    const seed_goods goods(address, m.database);
    if (is_as_before || !is_insufficient(m, goods, taken, now.promised_by)) continue;
    std::string& all = goods.is_lot() ? lots : items;
    all += (all.empty() ? "" : ", ") + number_on_sheet(goods.variety(), goods);
  }
  if (!lots.empty() || !items.empty()) redisplay();  // the user sees what the message is about
  if (!lots.empty()) tell_insufficient(true, lots);
  if (!items.empty()) tell_insufficient(false, items);
  return result;
}

bool may_go_in(const any_sheet& m, const sheet_fields& from, const seed_going_in& all) {
  return may_take(m, from.item, all.taken, [&](mlDMA lot) { return taken_before(m, lot); });
}

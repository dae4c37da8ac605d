// Quantities, shares, units and packages of both sides. Whatever is typed, the rest of the blend follows.
//
//   a component's quantity    its share, or the other quantities, when shares are kept or came first;
//                             then what comes out
//   a component's share       the other quantities
//   a finished quantity       the yield; with kept shares what goes in
#include <cmath>
#include "alerts/alerts.h"
#include "grkit/packages.h"
#include "grmix.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "prompt_entry.h"
#include "seedstock/picking.h"
#include "tables/variety.h"

namespace {

bool has_typed(const blend_block& m, field component) {
  int n = m.from.lines();
  while (n && !is_typed(component, n)) --n;
  return n;
}

// Those of a template hold when a quantity is typed. When a lot is put right they follow from the quantities,
// unless somebody has told them.
bool keeps_shares(const blend_block& m) {
  const bool is_template = letters_of(m) & process::flags::is_template;
  return m.keeps_shares || (is_template && (!m.from.item.is_current() || has_typed(m, m.from.share)));
}

void forget_finished_quantity(const blend_block& m) {
  for (int n = m.to.quantity.lines(); n; --n) m.to.quantity.put("", n);
}

// How much of it several lots got was told by somebody.
bool is_divided(const blend_block& m) {
  int lots = 0;
  for (int n = m.to.quantity.lines(); n; --n) lots += m.to.quantity.quantity(n) != 0;
  return lots > 1;
}

// Other components make more or less of one lot. What several got stays: the yield shows what is missing.
void forget_whole_quantity(const blend_block& m) {
  if (!is_divided(m)) forget_finished_quantity(m);
}

// Somebody has told what has come out. It stays when the quantity of a component was the mistake: then it is
// nearer to all that goes in.
bool explains_finished(const blend_block& m, int line) {
  const auto went_in = [&] { return blended(parts_of(m, m.from)).pounds; };
  const double before = [&] {
    const former_text typed_over(m.from.quantity, line);
    return went_in();
  }();
  return is_typed(m.to.quantity) && is_for_right_unit(went_in(), before, blended(parts_of(m, m.to)).pounds);
}

constexpr double usual_loss = 0.03;  // of all that goes in; F10 asks about more

// What somebody has told of the finished seed gives way to what mistyped components make, and comes back with
// the right ones.
void follow_other_total(const blend_block& m, int line) {
  if (is_divided(m) || explains_finished(m, line)) return;
  if (!is_typed(m.to.quantity) && take_back(m.to.quantity, 1)) {
    const double went_in = blended(parts_of(m, m.from)).pounds, told = blended(parts_of(m, m.to)).pounds;
    if (std::abs(went_in - told) <= went_in * usual_loss) return;
  }
  if (is_typed(m.to.quantity)) set_aside(m.to.quantity, 1);
  forget_finished_quantity(m);
}

// Components ------------------------------------------------------------------------------------------------

// What the smaller quantity leaves is to come from another lot.
bool splits_line(const blend_block& m, int line) {
  const amount before = quantity_of(current_pws()->before_text), now = m.from.quantity.quantity(line);
  if (!m.from.quantity.is_current() || is_emptied(m.from.quantity, line) || now >= before ||
      !m.from.item.link(line))
    return false;
  constexpr int row = 6, column = 20;
  if (!ask_yes_no(message::plain, "Split this line", row, column)) return false;
  split_off(m.from, line, before - now);
  for (const int part : {line, line + 1}) forget_usual(m.from.quantity, part);  // that was for both
  m.from.location.put("", line + 1);
  if (!m.from.unit.text(line).starts_with('U')) m.from.package.put("", line + 1);
  return true;
}

// Until now there were shares at most.
bool is_first_quantity(const blend_block& m, const std::vector<blend_part>& parts, const blend_part& p) {
  const bool was_empty =
      m.from.quantity.is_current() ? !quantity_of(current_pws()->before_text) : p.quantity == 0;
  return was_empty && blended(parts).pounds == p.pounds();
}

// Kept shares are those of the quantities that stood there until this one was typed: on the screen they are
// rounded.
void take_shares_before(const blend_block& m, int line, std::vector<blend_part>& parts) {
  if (!m.from.quantity.is_current()) return;
  const std::vector<blend_part> before = [&] {
    const former_text typed_over(m.from.quantity, line);
    return parts_of(m, m.from);
  }();
  for (std::size_t n = 0; n < std::min(parts.size(), before.size()); ++n) parts[n].share = before[n].share;
}

void follow_component(const blend_block& m, int line) {
  std::vector<blend_part> parts = parts_of(m, m.from);
  const auto at = static_cast<std::size_t>(line) - 1;
  if (at < parts.size() && parts[at].is_seed) {
    const bool was_split = splits_line(m, line);
    if (was_split) parts = parts_of(m, m.from);
    // Less than a hundredth of a percent is no share that the others could follow.
    const bool is_new = !m.from.share.number(line), is_blank = is_new && parts[at].quantity == 0;
    if (is_blank) return renew_blend(m);
    if (was_split || is_new || !(keeps_shares(m) || is_first_quantity(m, parts, parts[at]))) {
      share_out(parts);
      put_shares(m.from, parts);
    } else {
      take_shares_before(m, line, parts);
      if (parts[at].quantity != 0 && !has_its_share(parts, parts[at])) {
        fill_by_shares(parts, parts[at].pounds() / parts[at].share, line - 1);
        put_quantities(m, parts);
      }
    }
  } else if (at < parts.size() && parts[at].share != 0) {  // seed stood there before
    parts[at].share = 0;
    share_out(parts);
    put_shares(m.from, parts);
  } else if (at < parts.size()) {  // bags and the like only cost something
    return renew_blend(m, finding::all_but_tests);
  }
  renew_blend(m);
}

// Of all that have 100 %, as the other components tell it.
double pounds_of_whole(const std::vector<blend_part>& parts, std::size_t but_for) {
  double pounds = 0, shares = 0;
  for (std::size_t n = 0; n < parts.size(); ++n) {
    if (n == but_for || parts[n].pounds() == 0) continue;
    pounds += parts[n].pounds();
    shares += parts[n].share;
  }
  return ratio(pounds, shares);
}

}

bool is_told_by_finished(const blend_block& m) {
  return is_typed(m.to.quantity) && has_typed(m, m.from.share) && !has_typed(m, m.from.quantity);
}

namespace {

// Of each component goes in what its share of the finished seed is.
void fill_finished(const blend_block& m) {
  const double pounds = blended(parts_of(m, m.to)).pounds;
  if (pounds == 0) return;
  std::vector<blend_part> parts = parts_of(m, m.from);
  fill_by_shares(parts, pounds);
  put_quantities(m, parts);
}

// Quantities give way to the first share that is typed, and come back when that was a mistake and is emptied.
// The one beside it stays.
void give_way_to_shares(const blend_block& m, int line) {
  if (has_typed(m, m.from.share)) return;
  for (const blend_side* at : {&m.from, &m.to})
    for (int n = at->quantity.lines(); n; --n)
      if (at != &m.from || n != line) set_aside(at->quantity, n);
}

void take_quantities_back(const blend_block& m) {
  bool came_back = false;
  for (const blend_side* at : {&m.from, &m.to})
    for (int n = at->lines(); n; --n) came_back |= take_back(at->quantity, n);
  if (!came_back) return;
  std::vector<blend_part> parts = parts_of(m, m.from);
  share_out(parts);
  put_shares(m.from, parts);
  if (!is_typed(m.to.quantity)) forget_whole_quantity(m);
  renew_blend(m);
}

// The first share that is typed tells how large the blend is: its line keeps the quantity, also when the
// share is put right. For all others the blend stays as large as it is. Where only the finished quantity was
// told, they say what goes into that.
void follow_share(const blend_block& m, int line) {
  std::vector<blend_part> parts = parts_of(m, m.from);
  const auto at = static_cast<std::size_t>(line) - 1;
  if (m.from.share.empty(line) && !has_typed(m, m.from.share)) return take_quantities_back(m);
  if (at >= parts.size() || parts[at].share == 0) return;
  if (is_told_by_finished(m)) {
    fill_finished(m);
    return renew_blend(m);
  }
  const field quantity = m.from.quantity;
  const bool was_first = is_typed(quantity, line) && !has_given_way(quantity, line),
             is_first = parts[at].quantity != 0 && (was_first || !has_typed(m, m.from.share));
  const double as_before = is_first ? 0 : pounds_of_whole(parts, at),
               pounds = as_before != 0 ? as_before : parts[at].pounds() / parts[at].share;
  if (pounds == 0) return;
  give_way_to_shares(m, line);
  fill_by_shares(parts, pounds, as_before != 0 ? -1 : line - 1);
  put_quantities(m, parts);
  forget_finished_quantity(m);
  renew_blend(m, finding::all_but_yield);
  double shares = 0;
  for (const blend_part& p : parts) shares += p.is_seed ? p.share : 0;
  m.to.share.put_amount(std::llround(shares * quantity_one));
}
}

// Finished lots ---------------------------------------------------------------------------------------------

// The finished quantity alone has told what goes in, and was a slip: no blend loses or gains so much. A
// little less is what has come of it.
static bool tells_another_blend(const blend_block& m) {
  const bool is_put_right =
      m.to.quantity.is_current() && was_edited() && current_pws()->reqevent != field_event::delete_line;
  if (!is_put_right || m.to.lines() > 1 || !has_typed(m, m.from.share) || has_typed(m, m.from.quantity))
    return false;
  const amount before = quantity_of(current_pws()->before_text), now = m.to.quantity.quantity();
  return now && static_cast<double>(std::abs(now - before)) >= static_cast<double>(before) * usual_loss;
}

// Shares that were told before any quantity say what goes into the first one, and then how good the blend is.
void follow_finished(const blend_block& m) {
  const bool is_first = !m.from.quantity.lines();
  if (m.keeps_shares || is_first || tells_another_blend(m)) fill_finished(m);
  renew_blend(m, is_first ? finding::all : finding::all_but_tests);
}

namespace {

// A further finished lot is like the first, until something else is told. One that is put right stays where
// it lies.
void continue_first(const blend_side& at, int line) {
  if (*current_pws()->before_text) return;
  for (const field f : {at.unit, at.package, at.location, at.germination, at.hard, at.purity, at.weed,
                        at.other, at.inert, at.hard_inert})
    if (line > 1 && f.empty(line)) f.put(f.text(), line);
}

// A further lot changes nothing but what it costs itself, nor does another first one: what somebody has
// tested of the blend stays.
void follow_finished_item(const blend_block& m, int line) {
  continue_first(m.to, line);
  const bool is_tested = !m.to.purity.empty() || !m.to.germination.empty();
  if (line > 1 || is_tested) return renew_blend(m, finding::all_but_tests);
  if (!m.from.item.link() && m.to.item.link()) fill_line(m, m.from, m.to.item.link(), 0, 1);
  renew_blend(m);
}

void follow_components(const blend_block& m, bool is_seed) {
  std::vector<blend_part> parts = parts_of(m, m.from);
  if (is_seed) forget_whole_quantity(m);
  share_out(parts);
  put_shares(m.from, parts);
  renew_blend(m);
}

// The screen deletes the line, or copies it, when this has run. So the blend is worked out as it will be, and
// the lines put back.
void follow_line_command(const blend_block& m, const blend_side& at, int line, bool deletes) {
  const cursor_scope list(at.item);
  const bool is_seed = !at.no_seed.text(line).starts_with('Y'),
             has_quantity = at.quantity.quantity(line) != 0;
  const mlDMA variety = at.item.link(line);
  const std::string unit = at.unit.text(line);
  if (deletes)
    DeleteCoupledLine(list.task, line);
  else
    DupCoupledLine(list.task, line);
  if (deletes && &at == &m.from && line == 1 && !is_divided(m))
    forget_finished(m, m.from.item.link() == variety ? 0 : variety, unit);
  if (&at == &m.from)
    follow_components(m, is_seed);
  else if (has_quantity)
    follow_finished(m);
  else
    renew_blend(m, finding::all_but_tests);
  if (deletes)
    CreateCoupledLine(list.task, line);
  else
    DeleteCoupledLine(list.task, line + 1);
}

// By another test as much pure live seed weighs more or less, unless it was told by weight. As bulk it costs
// what it did.
void follow_test(const blend_block& m, const blend_side& at, int line) {
  const field typed{current_pws()->curprompt};
  const std::string now = typed.text(line);
  const double pounds = pounds_in_one(at, line), pure = bulk_in_pure(at, line);
  typed.put(current_pws()->before_text, line);
  const double pounds_before = pounds_in_one(at, line), pure_before = bulk_in_pure(at, line);
  const double weighed = note_by_weight(at, line).quantity;
  typed.put(now, line);
  if (typed == at.purity) fit_inert(at, tests_before(m.working_record, at.goods(line)), line);
  if (pounds == pounds_before) return renew_blend(m);
  if (!at.is_pls.empty(line) && !is_by_area(at.unit.text(line))) {
    const conversion of_cost(at.cost, line);
    const double told = at.unit_cost(line) / pure_before,
                 of_lot = std::round(told * quantity_one) / quantity_one;
    at.put_cost((of_cost.was_typed ? told : of_lot) * pure, line);
    put_by_weight(at, {.quantity = weighed}, line);
  }
  if (!m.keeps_shares && !has_typed(m, m.from.share)) return follow_components(m, gets_all(m));
  fill_finished(m);
  renew_blend(m);
}

// Somebody has tested the blend. All of it is still all, though less of that may be pure live seed.
void follow_finished_test(const blend_block& m, int line) {
  const bool tells_pls = !m.to.is_pls.empty(line) && !is_by_area(m.to.unit.text(line));
  if (tells_pls && m.to.lines() < 2 && m.to.share.number() == quantity_one) m.to.quantity.put("");
  const bool is_emptied = field{current_pws()->curprompt}.empty(line);
  renew_blend(m, is_emptied ? finding::all : finding::all_but_tests);
}

// Units and packages ----------------------------------------------------------------------------------------

// What the seed costs by the new unit; what somebody has told is as much by that.
void follow_unit_cost(const blend_block& m, const blend_side& at, int line) {
  const seed_unit before{current_pws()->before_text, at.package.text(line)};
  const bool is_told = at.unit.is_current() && is_typed(at.cost, line);
  if (!is_told) return put_own_cost(m, at, line);
  const seed_unit now = at.in_unit(line);
  const seed_goods goods = at.goods(line);
  const double cost =
      static_cast<double>(cost_in_unit(at.cost.number(line), before, now, goods)) / quantity_one;
  if (is_for_right_unit(at.unit_cost(line), cost, cost_of_variety(goods, now))) return;
  const conversion of_cost(at.cost, line);
  at.put_cost(cost, line);
}

// Further finished lots were counted like the first one, or like what goes in, while that had a wrong unit:
// now they are counted in the right one, unless that makes less sense of what somebody has told of them.
void count_finished_alike(const blend_block& m, const std::string& unit) {
  const std::string before = current_pws()->before_text;
  std::vector<int> alike;
  for (int n = m.to.lines(); n; --n)
    if (m.to.unit.text(n) == before && !is_typed(m.to.unit, n)) alike.push_back(n);
  const auto made = [&] { return blended(parts_of(m, m.to)).pounds; };
  const double made_before = made();
  for (const int n : alike) m.to.unit.put(unit, n);
  if (is_for_right_unit(made(), made_before, blended(parts_of(m, m.from)).pounds)) return;
  for (const int n : alike) m.to.unit.put(before, n);
}

// The quantity is as typed, only its cost follows. What comes out is counted alike, unless somebody has told
// something else. Finished seed is still all that there is, if it was that, or if it was told by the acres
// that it is for.
void follow_unit(const blend_block& m, const blend_side& at, int line) {
  constexpr amount all = quantity_one;
  if (&at == &m.from) {
    follow_unit_cost(m, at, line);
    const std::string finished = m.to.unit.text();
    const bool is_told = !finished.empty() && finished != current_pws()->before_text;
    if (line == 1 && m.to.lines() < 2 && m.to.unit.empty(2) && !is_told) {
      m.to.unit.put(at.unit.text());
      if (m.to.package.empty())
        for (const auto column : {&blend_side::package, &blend_side::location})
          (m.to.*column).put((at.*column).text());
    }
    if (line == 1 && m.to.lines() > 1) count_finished_alike(m, at.unit.text());
    if (m.to.share.number() == all) forget_whole_quantity(m);
    return follow_component(m, line);
  }
  if (is_told_by_finished(m)) {
    fill_finished(m);
    return renew_blend(m);
  }
  const bool was_told_before = is_typed(at.quantity, line) && was_typed(at.unit, line) &&
                               !is_typed_after(at.quantity, at.unit, line);  // acres are the slip
  const bool was_whole =
      at.share.number() == all || (is_by_area(current_pws()->before_text) && !was_told_before);
  if (line == 1 && m.to.lines() < 2 && was_whole) at.quantity.put("");
  if (line == 1 && m.to.lines() > 1) count_finished_alike(m, at.unit.text());
  renew_blend(m, finding::all_but_tests);
}

// As many bags as the same seed fills, unless they were counted since the wrong package stood there. Where no
// package stood it was the lot's own, if that has one.
void follow_package(const blend_block& m, const blend_side& at, int line) {
  take_package(at.package, at.location, line);
  tell_if_unmeasured(at.in_unit(line), at.goods(line));
  const std::string unit = at.unit.text(line), typed_before = norm_package(current_pws()->before_text),
                    before = typed_before.empty() ? own_package(at.goods(line)) : typed_before;
  if (!unit.starts_with('U') && !unit.starts_with('E')) return;
  if (before.empty()) return follow_unit(m, at, line);
  double quantity = at.in_units(line), cost = at.unit_cost(line);
  if (!to_uomf(&quantity, {unit, before}, at.in_unit(line), at.goods(line), &cost)) return;
  if (!is_typed_after(at.quantity, at.package, line)) {
    at.convert_kept(quantity, line);
    put_units(at.quantity, std::llround(quantity * quantity_one), line);
  }
  const conversion of_cost(at.cost, line);
  at.put_cost(cost, line);
  if (gets_all(m)) m.to.quantity.put("");  // and still does
  renew_blend(m, finding::all_but_tests);
}

}

// Of a list's line; other fields are only emptied.
void follow_line_event(const blend_block& m) {
  const PWS* const task = current_pws();
  const bool deletes = task->reqevent == field_event::delete_line;
  const prompt_entry* const current = task->entry(task->curprompt);
  if (!current || (!deletes && task->reqevent != field_event::copy_line)) return;
  for (const blend_side* at : {&m.from, &m.to})
    if (current->group_head == task->entry(at->item)->group_head)
      follow_line_command(m, *at, task->curline, deletes);
  for (const field worked : {m.work.start, m.work.task_time})
    if (deletes && worked && current->group_head == task->entry(worked)->group_head) {
      worked.put("", task->curline);
      renew_hours(m.work);
    }
}

// A share was typed before the seed was named: it tells how much of that goes in.
static bool is_told_by_share(const blend_block& m, int line) {
  const blend_side& at = m.from;
  return (at.item.is_current() || at.quantity.is_current()) && is_typed(at.share, line) &&
         (at.quantity.empty(line) || (at.item.is_current() && is_told_by_finished(m)));
}

static void follow_field(blend_block& m, field current, int line) {
  const blend_side& at = side_of(m, current);
  const bool is_component = &at == &m.from, is_share = current == m.from.share || is_told_by_share(m, line);
  if (current != at.quantity && current != at.cost) fill_emptied(m, at, line);
  if (current == at.unit && (!takes_unit(at.unit, line) || at.unit.text(line) == current_pws()->before_text))
    return;
  if (current == at.quantity) tidy_seed_quantity(at.quantity, line);
  if (current == m.from.quantity && at.quantity.empty(line))
    put_usual_back(at.quantity, line);
  else if (current == m.from.quantity)
    keep_usual(at.quantity, line);
  const bool forgets_cost = current == at.cost && at.cost.empty(line);
  if (forgets_cost && is_component) put_own_cost(m, at, line);
  if (is_share)
    follow_share(m, line);
  else if (current == at.unit)
    follow_unit(m, at, line);
  else if (current == at.package)
    follow_package(m, at, line);
  else if (current == m.to.item)
    follow_finished_item(m, line);
  else if (current == m.to.quantity) {
    continue_first(m.to, line);
    follow_finished(m);
  } else if (!is_component && std::ranges::count(at.tests(), current))
    follow_finished_test(m, line);
  else if (current == m.from.item || current == m.from.quantity) {
    const bool is_seed = !m.from.no_seed.text(line).starts_with('Y');
    if (current == m.from.quantity && is_seed) follow_other_total(m, line);
    if (current == m.from.quantity && at.is_pls.empty(line))
      renew_cost_of_more(m, at, line, quantity_of(current_pws()->before_text));
    follow_component(m, line);
  } else if (current == m.from.purity || current == m.from.germination) {
    follow_test(m, at, line);
  } else if (is_component || forgets_cost) {  // hard seed, a cost, a place
    renew_blend(m, current == m.from.hard ? finding::all : finding::all_but_tests);
  }
}

int line_field() {
  blend_block& m = current_blend();
  if (!m.screen || is_abandoned() || !was_edited() || !may_change(m)) return 0;
  if (current_pws()->reqevent == field_event::delete_line) return 0;  // follow_line_event
  const std::vector<int> packed = bags_as_packed(m);
  follow_field(m, {current_pws()->curprompt}, current_pws()->curline);
  pack_anew(m, packed);
  return 0;
}

// The mark says how quantity and cost are shown; the seed stays the same.
int pls_field() {
  blend_block& m = current_blend();
  const int line = current_pws()->curline;
  const field current{current_pws()->curprompt};
  if (!m.screen || !was_edited() || !may_change(m)) return 0;
  const blend_side& at = side_of(m, current);
  if (is_by_area(at.unit.text(line))) return 0;
  const double pure = bulk_in_pure(at, line), now = at.is_pls.empty(line) ? 1 / pure : pure;
  const conversion of_cost(at.cost, line);
  at.convert_kept(at.in_units(line) / now, line);
  put_units(at.quantity, std::llround(at.in_units(line) / now * quantity_one), line);
  at.put_cost(at.unit_cost(line) * now, line);
  return 0;
}

// Further ways to a quantity -------------------------------------------------------------------------------

int weigh() {
  blend_block& m = current_blend();
  const field current{current_pws()->curprompt};
  if (!m.screen || (current != m.from.quantity && current != m.to.quantity)) return 0;
  return weigh_line(m, side_of(m, current), current_pws()->curline) ? line_field() : 0;
}

int show_stock() {
  blend_block& m = current_blend();
  const int line = current_pws()->curline;
  if (!m.screen) return 0;
  const blend_side& at = side_of(m, {current_pws()->curprompt});
  inv_popup(at.goods(line), at.unit.text(line), at.package.text(line));
  return 0;
}

// Mixes tell what goes on an acre with 4 decimals: all of it is rounded, and would be once more.
static amount for_other_acres(amount quantity, amount before, amount acres) {
  const amount an_acre = rounded_product(quantity, quantity_one, before);
  const bool is_told_so =
      before >= quantity_one && rounded_product(an_acre, before, quantity_one) == quantity;
  return is_told_so ? rounded_product(an_acre, acres, quantity_one)
                    : rounded_product(quantity, acres, before);
}

// One lot may not have enough for more acres. What all of it comes to changes with the lots, unless somebody
// has told that, or the acres tell it.
static void follow_acres(blend_block& m, amount before, amount acres) {
  for (mixed_species& s : m.selected.all()) s.pounds = for_other_acres(s.pounds, before, acres);
  select_lots_anew(m);
  const bool is_by_acres = is_by_area(m.to.unit.text()) && m.to.quantity.quantity() == acres;
  follow_components(m, !is_by_acres && !is_typed(m.to.quantity));
}

// Acres that are corrected multiply what there was an acre. Without that, the quantities are right for them.
// Whoever empties them, since the blend is for none, has what there was an acre.
int multiply_by_acres() {
  blend_block& m = current_blend();
  if (!m.screen || is_abandoned() || !was_edited()) return 0;
  const bool is_slip =
      m.at.acres.empty() && m.multiplied_by && text_in(m.working_record, process::text::acres).empty();
  const amount acres = is_slip ? quantity_one : m.at.acres.quantity();
  const bool has_quantities = m.from.quantity.lines() || m.to.quantity.lines();
  if (!acres || !has_quantities) return 0;
  if (!is_slip && !ask_yes_no(message::caution, "Multiply quantities by acres")) {
    if (m.multiplied_by) m.multiplied_by = acres;
    return 0;
  }
  if (!may_change(m)) return 0;
  const amount before = m.multiplied_by ? m.multiplied_by : quantity_one;
  forget_changed_lots(m);
  const auto multiplied = [&](const std::string& kept) {
    return quantity_text(for_other_acres(quantity_of(kept.c_str()), before, acres));
  };
  bool cost_differs = false;
  for (int n = m.from.quantity.lines(); n; --n) {
    if (const amount now = m.from.quantity.quantity(n))
      cost_differs |= put_component(m, n, for_other_acres(now, before, acres));
    change_kept(m.from.quantity, n, multiplied);
  }
  for (int n = m.to.quantity.lines(); n; --n) {
    if (const amount now = m.to.quantity.quantity(n))
      put_units(m.to.quantity, for_other_acres(now, before, acres), n);
    change_kept(m.to.quantity, n, multiplied);
  }
  if (m.selected.count)
    follow_acres(m, before, acres);
  else if (cost_differs)
    renew_blend(m, finding::all_but_tests);
  if (m.from.quantity.lines()) m.multiplied_by = is_slip ? 0 : acres;
  redisplay();
  return 0;
}

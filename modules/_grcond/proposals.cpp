// What a process proposes: how much goes in, and what comes out beside it. It goes again when another lot or
// process is named, as long as nobody has told something else.
#include <utility>
#include "grcond.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "rightskit/rightskit.h"

namespace {

struct proposal {
  const char* types;
  bool copies_quantity, copies_line, also_supplies;
};
constexpr proposal proposals[] = {
    {"1,2,D", false, true, false},  // cleaned: less comes out
    {"7", true, true, true},        // moved, whatever it is
    {"8", true, true, false},      {"4,A,I", true, true, false}, {"3,5,H", false, false, false},
};

// It may come out in another unit or other packages, which somebody has told already: they have their own
// cost.
void copy_to_other_side(const sheet_block& m, int line) {
  put_goods(m.to, m.from.item.link(line), m.from.lot().link(line), line);
  if (!is_typed(m.to.unit, line)) m.to.unit.put(m.from.unit.text(line), line);
  put_if_empty(m.to.package, m.from.package.text(line), line);
  put_if_empty(m.to.location, m.from.location.text(line), line);
  const quiet_units quiet;
  double cost = m.from.unit_cost(line);
  if (m.to.cost.empty(line) &&
      to_uomf(nullptr, m.from.in_unit(line), m.to.in_unit(line), m.from.goods(line), &cost))
    m.to.put_cost(cost, line);
  put_accounts(m, m.to, line);
}

const proposal* proposal_of(const sheet_block& m) {
  const auto p = std::ranges::find_if(proposals, [&](const proposal& of) { return has_type(m, of.types); });
  return p == std::end(proposals) ? nullptr : p;
}

}

bool copies_quantity(const sheet_block& m) {
  const proposal* const p = proposal_of(m);
  return p && p->copies_quantity && !setting_is_on("PROCESSNOTOQTY", -1);
}

bool keeps_quantity(const sheet_block& m, int line) {
  return has_type(m, "7") || (has_type(m, "8") && !m.from.goods(line).has_class("NSD"));
}

bool comes_out(const sheet_block& m, int line) {
  const proposal* const p = proposal_of(m);
  return p && p->copies_line && (p->also_supplies || !m.from.goods(line).has_class("NSD"));
}

namespace {

// Nobody has told how much comes out. It may have become another lot, or other seed.
bool is_as_it_went_in(const sheet_block& m, int line) {
  const quiet_units quiet;
  const amount comes_out = m.to.quantity.quantity(line), went_in = m.from.quantity.quantity(line);
  return m.to.item.link(line) &&
         (!comes_out || comes_out == on_other_side(m, line, went_in) || is_clean_seed(m, line));
}

// Somebody has told how much is moved: that much comes out, also where nothing is proposed.
bool comes_out_whole(const sheet_block& m, int line) {
  return copies_quantity(m) || (keeps_quantity(m, line) && is_typed(m.from.quantity, line));
}

// The TO line is still what was proposed: the same lot, and as much of it.
bool is_copy_of(const sheet_block& m, int line, mlDMA variety, mlDMA lot) {
  return m.to.item.link(line) == variety && m.to.lot().link(line) == lot && is_as_it_went_in(m, line);
}
}

bool all_others_come_out(const sheet_block& m, int line) {
  for (int n = m.from.lines(); n; --n)
    if (n != line && m.from.item.link(n) && comes_out(m, n) && !is_as_it_went_in(m, n)) return false;
  return true;
}

void clear_other_side(const sheet_block& m, int line) {
  put_goods(m.to, 0, 0, line);
  for (const field f : {m.to.quantity, m.to.unit, m.to.cost, m.to.worth, m.to.classes, m.at.own_cost})
    f.put("", line);
  for (const field f : {m.to.account, m.to.offset}) f.put_account({}, line);
  for (const field f : {m.to.package, m.to.location}) f.clear(line);
}

proposed_line proposed_by(const sheet_block& m, int line) {
  const mlDMA variety = m.from.item.link(line), lot = m.from.lot().link(line);
  const proposal* const p = proposal_of(m);
  if (!variety || m.screen->mode != processing || !p) return {};
  const amount quantity = m.from.quantity.quantity(line);
  const bool is_all = !m.doc_address && quantity && quantity == on_hand(m.from, line),
             is_proposed_seed = m.to.item.link(line) == variety && m.to.lot().link(line) == lot &&
                                !is_typed(m.to.item, line);
  const auto told_out = [&](field sheet_fields::*place) {
    const field out = m.to.*place;
    return out.text(line) == (m.from.*place).text(line) && !is_typed(out, line) ? "" : out.text(line);
  };
  return {variety,
          lot,
          is_all,
          p->copies_line && is_proposed_seed,
          {told_out(&sheet_fields::package), told_out(&sheet_fields::location)},
          !is_all && !m.to.quantity.empty(line) && !is_clean_seed(m, line),
          !is_copy_of(m, line, variety, lot)};
}

// What comes out is other seed than was proposed. How much it is, in which unit, and what it costs, may have
// been told.
static void clear_proposed_seed(const sheet_block& m, const proposed_line& p, int line) {
  const std::string quantity = p.told_out ? m.to.quantity.text(line) : "",
                    cost = m.at.own_cost.empty(line) ? "" : m.to.cost.text(line),
                    unit = is_typed(m.to.unit, line) ? m.to.unit.text(line) : "";
  clear_other_side(m, line);
  m.to.package.put(p.told_place.package, line);
  m.to.location.put(p.told_place.location, line);
  if (!m.from.item.link(line) || !comes_out(m, line)) return;
  m.to.unit.put(unit, line);
  m.to.quantity.put(quantity, line);
  m.to.cost.put(cost, line);
  m.at.own_cost.put(cost.empty() ? "" : "Y", line);
}

// Another lot goes in than was picked first: so another comes out, too.
void take_proposal_back(const sheet_block& m, const proposed_line& p, int line) {
  if (!p.variety || (m.from.item.link(line) == p.variety && m.from.lot().link(line) == p.lot)) return;
  if (p.quantity) m.from.quantity.put("", line);
  if (p.other_side) clear_proposed_seed(m, p, line);
}

void propose(const sheet_block& m, int line, bool came_out) {
  const proposal* const p = proposal_of(m);
  if (!p) return;
  const bool is_seed = !m.from.goods(line).has_class("NSD");
  if (m.from.quantity.empty(line)) put_units(m.from.quantity, on_hand(m.from, line), line);
  if (!is_seed && !p->also_supplies) return;
  const bool comes_out_whole = (came_out || copies_quantity(m)) && m.to.quantity.empty(line);
  if (p->copies_line && !m.to.lot().link(line)) copy_to_other_side(m, line);
  if (comes_out_whole && m.to.item.link(line))
    put_units(m.to.quantity, on_other_side(m, line, m.from.quantity.quantity(line)), line);
  else if (comes_out_whole)
    m.to.quantity.put(m.from.quantity.text(line), line);
  propose_clean_seed(m, line);
  m.to.extend(line);
}

// Another process -------------------------------------------------------------------------------------------

// Filing closes the gaps beside bags that are used up. What comes out stands beside its line again.
void reopen_gaps(const sheet_block& m) {
  const proposal* const p = proposal_of(m);
  const int lines = p && p->copies_line ? m.from.lines() : 0;
  for (int n = 1; n < lines; ++n) {
    int next = n;  // out of which something comes
    while (next < lines && !comes_out(m, next)) ++next;
    if (next > n && comes_out(m, next) && m.to.item.link(n) == m.from.item.link(next) &&
        m.to.lot().link(n) == m.from.lot().link(next))
      CreateCoupledLine(cursor_scope(m.to.item).task, n);
  }
}

proposed_lines lines_as_proposed(const sheet_block& m) {
  if (m.screen->mode != processing) return {};
  const proposal* const p = proposal_of(m);
  reopen_gaps(m);
  const bool is_beside = (p && p->copies_line) || !m.to.item.link(first_filled(m.to));
  proposed_lines as;
  for (int n = 1; n <= m.from.lines(); ++n) {
    if (comes_out_whole(m, n)) as.whole.push_back(n);
    if (is_clean_seed(m, n)) as.cleaned.push_back(n);
    const mlDMA variety = m.from.item.link(n);
    const bool is_left_out = is_beside && !comes_out(m, n) && !m.to.item.link(n),
               is_copy = is_copy_of(m, n, variety, m.from.lot().link(n)) && !is_typed(m.to.item, n);
    if (variety && (is_left_out || is_copy)) as.lines.push_back(n);
  }
  return as;
}

// The sheet turned out to be for another process. Of seed that is dumped nothing comes out, of what is
// cleaned less, and of what is moved or bagged all.
void propose_anew(const sheet_block& m, const proposed_lines& before) {
  for (const int n : before.cleaned) m.to.quantity.put("", n);
  for (const int n : before.lines) {
    if (m.to.item.link(n) && !comes_out(m, n)) {
      const typed_cells his({m.to.package, m.to.location}, n);  // the process may be the slip
      clear_other_side(m, n);
      his.put(n);
    }
    if (!m.to.item.link(n)) {
      propose(m, n, false);
      propose_class(m, m.to, n);
    }
    m.to.extend(n);
  }
  for (int n = m.from.lines(); n; --n) {
    const bool is_whole = comes_out_whole(m, n);
    if (!is_whole && !std::ranges::count(before.whole, n)) continue;
    const bool is_told = is_typed(m.to.quantity, n) || (is_whole && !m.to.quantity.empty(n));
    if (is_told || !is_as_it_went_in(m, n)) continue;
    const amount went_in = m.from.quantity.quantity(n);
    put_units(m.to.quantity, is_whole ? on_other_side(m, n, went_in) : 0, n);
    m.to.extend(n);
  }
  for (int n = m.from.lines(); n; --n)
    if (m.to.item.link(n)) propose_clean_seed(m, n);
}

// Lines that are deleted, copied or put in ------------------------------------------------------------------

namespace {

// What is moved comes out as it went in. The only line may be about to be typed anew.
bool is_moved_on(const sheet_block& m, int line) {
  const bool is_deleted = current_pws()->reqevent == field_event::delete_line;
  return proposal_of(m)->copies_quantity && (m.from.lines() > 1 || !is_deleted) && is_as_it_went_in(m, line);
}

// What is to come out of a line stays beside it: it is deleted and copied along, and moves down with it,
// unless somebody has named that himself. So does the gap beside bags that are used up.
bool takes_along(const sheet_block& m, int line) {
  if (!proposal_of(m)) return false;
  if (!m.to.item.link(line)) return line < m.to.lines();
  const bool is_proposed =
      !is_typed(m.to.item, line) && is_copy_of(m, line, m.from.item.link(line), m.from.lot().link(line));
  return is_moved_on(m, line) || is_proposed;
}

void shift(std::vector<int>& lines, int at, bool is_deleted) {
  if (is_deleted) std::erase(lines, at);
  for (int& n : lines)
    if (n >= at) n += is_deleted ? -1 : 1;
}

using line_command = void (*)(PWS*, int line);

void take_along(const sheet_block& m, int line, line_command command, std::vector<int>& heirs) {
  const bool copies = command == DupCoupledLine, copies_heir = copies && std::ranges::count(heirs, line);
  command(cursor_scope(m.to.item).task, line);
  shift(heirs, copies ? line + 1 : line, command == DeleteCoupledLine);
  if (copies_heir) heirs.push_back(line + 1);
  redisplay();
}
}

// The screen does it when this has run. TO lines have other FROM lines beside them then: their costs are
// found as it will be, and the lines put back.
void follow_line_command(sheet_block& m, int line) {
  const PWS* const task = current_pws();
  const int event = task->reqevent;
  const bool deletes = event == field_event::delete_line, copies = event == field_event::copy_line;
  const bool is_from = is_in_list_of(m.from.item);
  if (m.screen->mode == composing && (deletes || copies) && is_in_list_of(m.to.item))
    follow_line_of_packets(m, line, deletes);
  if (deletes && line == 1 && is_in_list_of(m.to.item)) put_ip_codes(m, false, m.to.goods(1), m.to.goods(2));
  if (m.screen->mode != processing || (!deletes && !copies && event != field_event::insert_line) ||
      (!is_from && !is_in_list_of(m.to.item)))
    return;
  if (deletes && is_from && std::exchange(m.deleted_line, line) == line) return;
  std::vector<int> heirs = all_heirs(m);
  const line_command command = deletes ? DeleteCoupledLine : copies ? DupCoupledLine : CreateCoupledLine;
  if (is_from && takes_along(m, line)) take_along(m, line, command, heirs);
  const cursor_scope list(is_from ? m.from.item : m.to.item);
  command(list.task, line);
  if (!is_from) shift(heirs, line, deletes);
  inherit_anew(m, heirs);
  (deletes ? CreateCoupledLine : DeleteCoupledLine)(list.task, line);
}

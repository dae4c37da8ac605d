// The lines of both sides: the variety and its lot with what they bring, units, packages, quantities.
#include <cmath>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "grcond.h"
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "modules/seed_sales/seed_units.h"
#include "prompt_entry.h"
#include "rightskit/rightskit.h"
#include "seedstock/picking.h"
#include "seedstock/varieties.h"
#include "tables/lot.h"
#include "tables/seed_purchase_order.h"
#include "tables/variety.h"

namespace {

constexpr char cost_classes[] = "L,M,N,O,P,Q,R,ROY,TST,PKG,HND,MCA,Z";

// Accounts --------------------------------------------------------------------------------------------------

// Some processes have an adjustment account of their own.
composite_account account_of_process(const sheet_block& m, bool is_from) {
  if (has_type(m, "PD")) return is_from ? account_in_setting("PDGL") : composite_account{};
  if (has_type(m, "2")) return account_in_setting("COATGL");
  if (has_type(m, "6") && has_type(m, "G")) return account_in_setting("INDIRTGL");
  if (has_type(m, "7")) return account_in_setting("RELOCATEGL");
  return {};
}

composite_account adjustment_for(const sheet_block& m, const sheet_fields& at, int line) {
  const bool is_from = &at == &m.from;
  composite_account a = m.adjustment_account;
  if (!a.account) a = account_on(at.goods(line), variety::accounts::cost);
  if (m.screen->mode == receiving && m.at.contract.link())
    if (const composite_account reserve = account_in_setting("RESERVEFORGROWERPAYABLES"); reserve.account)
      a = reserve;
  if (const composite_account own = account_of_process(m, is_from); own.account) a = own;
  if (!is_from && has_type(m, "F"))  // a market write-down is a cost of the goods
    if (const composite_account cost = account_on(at.goods(line), variety::accounts::cost); cost.account)
      a = cost;
  return a;
}

}

void put_accounts(const sheet_block& m, const sheet_fields& at, int line) {
  const bool is_from = &at == &m.from;
  const field stock = is_from ? at.offset : at.account, adjustment = is_from ? at.account : at.offset;
  if (!stock.link(line)) stock.put_account(account_of_goods(m, at.goods(line)), line);
  const bool is_told = adjustment.link(line) && !account_of_process(m, is_from).account;
  if (!is_told) adjustment.put_account(adjustment_for(m, at, line), line);
  if (is_firm("DRUMBAL") && m.screen->mode == processing && !has_type(m, "2,7"))
    adjustment.put_account({}, line);
}

int first_filled(const sheet_fields& at) {
  int n = 1;
  while (n < at.lines() && !at.item.link(n)) ++n;
  return n;
}

std::vector<booked_line> booked_as_usual(const sheet_block& m) {
  std::vector<booked_line> lines;
  for (const sheet_fields* at : {&m.from, &m.to})
    for (int n = at->lines(); n; --n) {
      const field adjustment = at == &m.from ? at->account : at->offset;
      if (at->item.link(n) && adjustment.account(n) == adjustment_for(m, *at, n)) lines.push_back({at, n});
    }
  return lines;
}

void book_as_usual(const sheet_block& m, const std::vector<booked_line>& lines) {
  for (const auto& [at, n] : lines)
    (at == &m.from ? at->account : at->offset).put_account(adjustment_for(m, *at, n), n);
}

// The variety and its lot -----------------------------------------------------------------------------------

namespace {

// Whether the lot's seed had a cost already. For a filed load that is how it was then: the lot may have been
// billed since.
bool joins_costly_seed(const sheet_block& m, const sheet_fields& at, int line, double own) {
  const mlDMA lot = at.lot().link(line);
  for (const sheet_line& l : sheet_lines(m.working_record, sheet_side::to))
    if (lot && l.lot == lot && !l.moved.empty()) return stored_move(l.variety, lot, l.moved).like_lot;
  return own != 0 && stock_of(at.goods(line)) > 0;
}

// As the contract says; seed that lies there already keeps what it has cost.
double cost_from_grower(const sheet_block& m, const sheet_fields& at, int line, mlDMA under) {
  const record_ptr contract = read_of(m.database, T_BQ, under);
  const double own = cost_of_goods(m, at, line);
  if (!contract || joins_costly_seed(m, at, line, own)) return own;
  const int n = occ_locate_value(contract.get(), seed_purchase_order::value::variety, at.item.link(line));
  return n ? grower_price(contract.get(), n, at.in_unit(line), at.goods(line)).value_or(own) : own;
}
}

std::vector<int> loads_at_contract_price(const sheet_block& m) {
  std::vector<int> lines;
  for (int n = m.screen->mode == receiving && m.last_contract ? m.to.lines() : 0; n; --n)
    if (m.to.cost.number(n) == std::llround(cost_from_grower(m, m.to, n, m.last_contract) * quantity_one))
      lines.push_back(n);
  return lines;
}

void price_loads(const sheet_block& m, const std::vector<int>& lines) {
  for (const int n : lines) m.to.put_cost(cost_from_grower(m, m.to, n, m.at.contract.link()), n);
}

namespace {

// Empty: as they come without the contract, too.
std::string package_in_contract(const sheet_block& m, mlDMA variety) {
  const packing told = place_in_contract(m, variety, m.at.contract.link());
  return told_packing(told, {variety, m.database}, "L", false).package;
}

}

void pack_load(const sheet_block& m, int line) {
  if (!m.to.item.link(line)) return;
  m.to.package.put(package_in_contract(m, m.to.item.link(line)), line);
  offer_package(m.to.package, m.to.location, m.to.goods(line), "", line);
}

namespace {

// Loads go where all of them shall, else where their lot lies, else where the contract says; and are packed
// as that says.
void offer_place(const sheet_block& m, const sheet_fields& at, const std::string& place, int line) {
  const bool is_load = m.screen->mode == receiving && &at == &m.to;
  const mlDMA variety = at.item.link(line);
  if (is_load) {
    put_if_empty(at.location, m.load.place.text(), line);
    put_if_empty(at.package, package_in_contract(m, variety), line);
  }
  offer_package(at.package, at.location, at.goods(line), place, line);
  if (is_load) put_if_empty(at.location, place_in_contract(m, variety, m.at.contract.link()).location, line);
}

void fill_line(sheet_block& m, const sheet_fields& at, const std::string& place, int line) {
  const seed_goods goods = at.goods(line);
  const bool is_load = m.screen->mode == receiving && &at == &m.to;
  put_if_empty(at.unit, is_load ? "L" : goods.unit(), line);
  offer_place(m, at, place, line);
  if (at.cost.empty(line)) {
    offer_cost(m, at, line);
    if (is_load) at.put_cost(cost_from_grower(m, at, line, m.at.contract.link()), line);
  }
  put_accounts(m, at, line);
}

// On a new sheet: what goes in, and what probably comes out -------------------------------------------------

struct proposal {
  const char* types;
  bool copies_quantity, copies_line, also_supplies;
};
constexpr proposal proposals[] = {
    {"1,2,D", false, true, false},  // cleaned: less comes out
    {"7", true, true, true},        // moved, whatever it is
    {"8", true, true, false},      {"4,A,I", true, true, false}, {"3,5,H", false, false, false},
};

amount in_unit_of_line(const sheet_fields& at, int line, amount stock) {
  return from_lot_uom(&stock, at.in_unit(line), at.goods(line)) ? std::max<amount>(stock, 0) : 0;
}

amount stock_in_place(const sheet_fields& at, int line) {
  const seed_goods goods = at.goods(line);
  const std::string place = CombineHowpak(at.package.text(line), at.location.text(line));
  return goods.is_lot() ? stock_at(goods.record(), place) : 0;
}

amount on_hand(const sheet_fields& at, int line) {
  const amount there = stock_in_place(at, line);
  return in_unit_of_line(at, line, there ? there : stock_of(at.goods(line)));
}

void copy_to_other_side(const sheet_block& m, int line) {
  put_goods(m.to, m.from.item.link(line), m.from.lot().link(line), line);
  m.to.unit.put(m.from.unit.text(line), line);
  if (m.to.package.empty(line)) {
    m.to.package.put(m.from.package.text(line), line);
    m.to.location.put(m.from.location.text(line), line);
  }
  if (m.to.cost.empty(line)) m.to.cost.put(m.from.cost.text(line), line);
  put_accounts(m, m.to, line);
}

// How much seed a sample has found in what came is what cleaning will probably leave.
void propose_clean_weight(const sheet_block& m, int line) {
  const seed_goods lot = m.from.goods(line);
  std::string found;
  for (int n = 1; found.empty() && lot.is_lot() && n <= occ_count(lot.record(), lot::text::germination_88);
       ++n)
    found = text_in(lot.record(), lot::text::germination_88, n);
  std::erase(found, ',');
  const amount clean = quantity_of(found.c_str());
  if (!clean || !m.to.quantity.empty(line)) return;
  double pounds = static_cast<double>(clean) / quantity_one;
  if (!to_uomf(&pounds, m.from.in_unit(line), {"L"}, lot)) return;
  m.charge.clean.put_amount(static_cast<amount>(pounds));
  if (m.charge.in.empty()) m.charge.in.put_amount(static_cast<amount>(pounds));
  if (!setting_is_on("PROCESSNOTOQTY", -1)) put_units(m.to.quantity, clean, line);
}

const proposal* proposal_of(const sheet_block& m) {
  const auto p = std::ranges::find_if(proposals, [&](const proposal& of) { return has_type(m, of.types); });
  return p == std::end(proposals) ? nullptr : p;
}

bool copies_quantity(const sheet_block& m) {
  const proposal* const p = proposal_of(m);
  return p && p->copies_quantity && !setting_is_on("PROCESSNOTOQTY", -1);
}

// Whether the process lets what goes in come out again: bags are used up, unless they are moved.
bool comes_out(const sheet_block& m, int line) {
  const proposal* const p = proposal_of(m);
  return p && p->copies_line && (p->also_supplies || !m.from.goods(line).has_class("NSD"));
}

// The TO line is still what was proposed: the same lot, and as much of it.
bool is_copy_of(const sheet_block& m, int line, mlDMA variety, mlDMA lot) {
  amount went_in = m.from.quantity.quantity(line);
  const amount comes_out = m.to.quantity.quantity(line);
  return variety && m.to.item.link(line) == variety && m.to.lot().link(line) == lot &&
         (!comes_out || (to_uom(&went_in, m.from.in_unit(line), m.to.in_unit(line), m.to.goods(line)) &&
                         comes_out == went_in));
}

// What a FROM line has brought onto the sheet, as long as nobody has told something else. Of a stored one the
// quantity was agreed to.
struct proposed_line {
  mlDMA variety = 0, lot = 0;
  bool quantity = false, other_side = false, package = false;
  bool came_out = false;  // as much as somebody has told that went in
};
proposed_line proposed_by(const sheet_block& m, int line) {
  const mlDMA variety = m.from.item.link(line), lot = m.from.lot().link(line);
  const proposal* const p = proposal_of(m);
  if (!variety || m.screen->mode != processing || !p) return {};
  const amount quantity = m.from.quantity.quantity(line);
  const bool is_all = !m.doc_address && quantity && quantity == on_hand(m.from, line);
  return {variety,
          lot,
          is_all,
          p->copies_line && is_copy_of(m, line, variety, lot),
          m.from.package.text(line) == m.to.package.text(line) &&
              m.from.location.text(line) == m.to.location.text(line),
          !is_all && !m.to.quantity.empty(line)};
}

void clear_other_side(const sheet_block& m, int line, bool with_place) {
  put_goods(m.to, 0, 0, line);
  for (const field f : {m.to.quantity, m.to.unit, m.to.cost, m.to.worth}) f.put("", line);
  for (const field f : {m.to.account, m.to.offset}) f.put_account({}, line);
  if (with_place)
    for (const field f : {m.to.package, m.to.location}) f.put("", line);
}

// Another lot goes in than was picked first: so another comes out, too.
void take_proposal_back(const sheet_block& m, const proposed_line& p, int line) {
  if (!p.variety || (m.from.item.link(line) == p.variety && m.from.lot().link(line) == p.lot)) return;
  if (p.quantity) m.from.quantity.put("", line);
  if (p.other_side) clear_other_side(m, line, p.package);
}

void propose(const sheet_block& m, int line, bool came_out) {
  const proposal* const p = proposal_of(m);
  if (!p) return;
  const bool is_seed = !m.from.goods(line).has_class("NSD");
  if (has_type(m, "1")) propose_clean_weight(m, line);
  if (m.from.quantity.empty(line)) put_units(m.from.quantity, on_hand(m.from, line), line);
  if (!is_seed && !p->also_supplies) return;
  if ((came_out || copies_quantity(m)) && m.to.quantity.empty(line))
    m.to.quantity.put(m.from.quantity.text(line), line);
  if (p->copies_line && !m.to.lot().link(line)) copy_to_other_side(m, line);
  m.to.extend(line);
}

// By what part of a lot's cost the line counts.
void propose_class(const sheet_block& m, const sheet_fields& at, int line) {
  if (!at.item.link(line)) return;
  for (std::string rest = cost_classes; at.classes.empty(line) && !rest.empty();
       rest = get::behind(rest, ','))
    if (const std::string code = get::before(rest, ','); has_type(m, code.c_str()))
      at.classes.put(code, line);
  if (&at == &m.from || list_shares_item(at.classes.text(line).c_str(), cost_classes)) return;
  const bool is_made_here =
      m.at.types.empty() || (has_type(m, "1,H,3,4,D,7,8,A,E,9,Z,K,V,CMP") && m.from.lines());
  const char* const own = is_made_here ? "Z" : at.goods(line).has_class("PAK") ? "PKG" : "L";
  at.classes.put(add_codes(at.classes.text(line), own), line);
}

// A market write-down counts for all that there is. By how much is told, and holds for the right lot, too,
// when a wrong one was picked.
struct write_down {
  bool is_all;
  std::string told;
};
write_down written_down(const sheet_block& m, int line) {
  if (!has_type(m, "F") || !m.to.item.link(line)) return {false, ""};
  return {m.to.quantity.quantity(line) == on_hand(m.to, line), m.to.cost.text(line)};
}

void propose_write_down(const sheet_block& m, const write_down& before, int line) {
  if (!has_type(m, "F")) return;
  m.to.offset.put_account(adjustment_for(m, m.to, line), line);
  if (m.to.quantity.empty(line) || before.is_all) put_units(m.to.quantity, on_hand(m.to, line), line);
  m.to.cost.put(before.told, line);
  m.to.extend(line);
}

bool moves_stock(const sheet_block& m, const sheet_fields& at, int line) {
  return !(letters_of(m) & process::flags::unfinished) && !has_type(m, "S") &&
         !list_shares_item(at.classes.text(line).c_str(), "S");
}

// In which unit a lot is kept that is made here: loads are weighed, and a further lot of what comes out above
// is kept like that one.
std::string unit_of_new_lot(const sheet_block& m, const sheet_fields& at, int line) {
  const std::string unit = at.unit.text(line);
  if (!unit.empty() || &at != &m.to) return unit;
  if (m.screen->mode == receiving) return "L";
  const std::string typed = get::before(current_pws()->edit_text, '.');
  const bool is_further =
      line > 1 && get::same_text(typed, at.goods(line - 1).variety_text(variety::text::number));
  return is_further ? at.unit.text(line - 1) : "";
}

// What size packets have was told for them, not for the lot that was named by mistake, unless that has
// brought it. On a filed sheet nobody knows any more.
bool has_told_size(const sheet_block& m, const sheet_fields& at, int line) {
  if (m.screen->mode != composing || &at != &m.to) return false;
  const std::string place = main_place_of(at.lot().link(line)),
                    brought = place.empty() ? own_package(at.goods(line)) : place;
  return m.doc_address || at.package.text(line) != norm_package(SeparateHowpak(brought).package);
}

// The package that stays when another lot is named. Ten totes that are moved come out as ten totes, whatever
// the lot is packed in into which they go; and loads come as their contract says.
std::string kept_package(const sheet_block& m, const sheet_fields& at, int line) {
  const std::string unit = at.unit.text(line), package = at.package.text(line);
  if (&at != &m.to) return "";
  if (m.screen->mode == receiving && !at.item.link(line)) {
    const std::string typed = get::before(current_pws()->edit_text, '.');
    return package_in_contract(m, get::find_exact(T_ITEM, variety::index::number, typed));
  }
  if (m.screen->mode == receiving)
    return told_packing({package, at.location.text(line)}, at.goods(line), unit, false).package;
  const bool is_counted = m.screen->mode == processing && unit.starts_with('U') && !at.quantity.empty(line);
  return is_counted ? package : "";
}

// False: nothing was taken.
bool take_goods(sheet_block& m, const sheet_fields& at, int line, std::string* place) {
  seed_choice choice{at.item.link(line), at.lot().link(line)};
  const mlDMA variety_before = choice.variety, lot_before = choice.lot;
  const std::string unit = at.unit.text(line);
  const bool keeps_size = has_told_size(m, at, line);
  const std::string kept = kept_package(m, at, line);
  const bool is_usual_unit = unit == at.goods(line).unit(), listed = star_typed();
  pick_seed_item({.with_lots = true,
                  .moves_stock = moves_stock(m, at, line),
                  .unit = unit_of_new_lot(m, at, line),
                  .package = kept,
                  .package_filter = m.screen->mode == composing && &at == &m.from
                                        ? m.to.goods(1).variety_text(variety::text::second_package)
                                        : ""},
                 choice);
  if (!choice.variety && listed) {
    take_star_back();
    return false;
  }
  m.item_refused = {};
  if (get::status_has(lookup_bit::nothing_chosen)) {
    refuse(m.item_refused, at.item, line);
    return false;
  }
  current_pws()->lower(flag::jump);
  const bool was_slip = m.typed_over.is_of(at.columns(), line, choice.variety, choice.lot);
  at.item.put_link(choice.variety, line);
  at.lot().put_linked("", choice.lot, line);
  if (choice.variety != variety_before) {
    if (variety_before && (at.quantity.empty(line) || is_usual_unit)) at.unit.put("", line);
    for (const field account : {at.account, at.offset}) account.put_account({}, line);
  }
  if (choice.variety != variety_before || choice.lot != lot_before) {
    at.cost.put("", line);
    if (!keeps_size || choice.variety != variety_before)
      for (const field f : {at.package, at.location}) f.put("", line);
    if (&at == &m.to) m.at.own_cost.put("", line);
  }
  if (choice.variety == variety_before && choice.lot != lot_before && !kept.empty())
    at.package.put(kept, line);
  if (was_slip) {
    m.typed_over.put_back(at.columns(), line);
    at.cost.put_amount(m.typed_over.before.price, line);
    m.typed_over = {};
  }
  *place = choice.place;
  return true;
}

// Growers mark their loads with a code that tells lot and line of the parents: 251 for the female one of lot
// A25, 252 for the male.
std::string ip_code(const sheet_block& m, const seed_goods& goods, int grower) {
  std::string lot = text_in(goods.is_lot() ? goods.record() : nullptr, lot::text::number);
  std::erase_if(lot, [](char c) { return c < '0' || c > '9'; });
  return lot.empty() ? "" : lot + (m.load.male.text(grower).starts_with('M') ? "2" : "1");
}

// One that tells of another lot was typed.
void put_ip_codes(const sheet_block& m, bool all, const seed_goods& lot_before, const seed_goods& lot) {
  const field code = labelled("IP");
  if (!code || !m.at.contract.link()) return;
  for (int n = m.at.name.lines(); n; --n)
    if (m.at.name.link(n) && (all || !code.number(n) || code.text(n) == ip_code(m, lot_before, n)))
      code.put(ip_code(m, lot, n), n);
}

seed_goods first_load(const sheet_block& m) { return m.to.goods(first_filled(m.to)); }

void go_past_empty_line(sheet_block& m, const sheet_fields& at) {
  if (!moves_on()) return;
  if (&at == &m.from)
    m.to.item.go();
  else
    m.at.comments.go();
}

}

void put_missing_codes(const sheet_block& m) { put_ip_codes(m, false, first_load(m), m.to.goods(1)); }

void renew_packet(const sheet_block& m) {
  if (!m.work.grams) return;
  double grams = 1;
  const seed_unit one{m.to.package.empty(1) ? m.to.in_unit(1).unit : "U", m.to.package.text(1)};
  const bool is_known = m.to.item.link() && to_uomf(&grams, one, {"G"}, m.to.goods(1));
  const amount weight = is_known ? std::llround(grams * quantity_one) : 0;
  m.work.grams.put_amount(weight);
  m.work.with_over.put_amount(weight * 11 / 10);
}

bool is_in_list_of(field column) {
  const PWS* const task = current_pws();
  const prompt_entry* const current = task->entry(task->curprompt);
  return current && column && current->group_head == task->entry(column)->group_head;
}

std::vector<booked_line> classed_as_usual(const sheet_block& m) {
  std::vector<booked_line> lines;
  for (const sheet_fields* at : {&m.from, &m.to})
    for (int n = at->lines(); n; --n) {
      const std::string own = at->classes.text(n);
      at->classes.put("", n);
      propose_class(m, *at, n);
      if (at->classes.text(n) == own) lines.push_back({at, n});
      at->classes.put(own, n);
    }
  return lines;
}

void class_as_usual(const sheet_block& m, const std::vector<booked_line>& lines) {
  for (const auto& [at, n] : lines) {
    at->classes.put("", n);
    propose_class(m, *at, n);
  }
}

// Filing closes the gaps beside bags that are used up. What comes out stands beside its line again.
static void reopen_gaps(const sheet_block& m) {
  const int lines = m.from.lines();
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
  if (p && p->copies_line) reopen_gaps(m);
  const bool is_beside = (p && p->copies_line) || !m.to.item.link(first_filled(m.to));
  proposed_lines as{.copy_quantity = copies_quantity(m), .lines = {}};
  for (int n = 1; n <= m.from.lines(); ++n) {
    const mlDMA variety = m.from.item.link(n);
    const bool is_left_out = is_beside && !comes_out(m, n) && !m.to.item.link(n);
    if (variety && (is_left_out || is_copy_of(m, n, variety, m.from.lot().link(n)))) as.lines.push_back(n);
  }
  return as;
}

// The sheet turned out to be for another process. Of seed that is dumped nothing comes out, of what is
// cleaned less, and of what is moved or bagged all.
void propose_anew(const sheet_block& m, const proposed_lines& before) {
  for (const int n : before.lines) {
    if (m.to.item.link(n) && !comes_out(m, n)) clear_other_side(m, n, true);
    if (!m.to.item.link(n)) {
      propose(m, n, false);
      propose_class(m, m.to, n);
    } else if (before.copy_quantity && !copies_quantity(m)) {
      m.to.quantity.put("", n);
    }
    m.to.extend(n);
  }
  for (int n = copies_quantity(m) ? m.from.lines() : 0; n; --n) {
    if (!m.to.quantity.empty(n) || !is_copy_of(m, n, m.from.item.link(n), m.from.lot().link(n))) continue;
    amount quantity = m.from.quantity.quantity(n);
    if (to_uom(&quantity, m.from.in_unit(n), m.to.in_unit(n), m.to.goods(n)))
      put_units(m.to.quantity, quantity, n);
    m.to.extend(n);
  }
}

namespace {

// What is moved comes out as it went in, also in another lot. The only line may be about to be typed anew.
bool is_moved_on(const sheet_block& m, int line) {
  return proposal_of(m)->copies_quantity && m.from.lines() > 1 &&
         is_copy_of(m, line, m.to.item.link(line), m.to.lot().link(line));
}

// What was to come out of a line goes with it.
bool deletes_copy(const sheet_block& m, int line) {
  if (!proposal_of(m) || !m.from.item.link(line)) return false;
  if (!is_moved_on(m, line) && !is_copy_of(m, line, m.from.item.link(line), m.from.lot().link(line)))
    return false;
  DeleteCoupledLine(cursor_scope(m.to.item).task, line);
  redisplay();
  return true;
}

void shift(std::vector<int>& lines, int at, bool is_deleted) {
  if (is_deleted) std::erase(lines, at);
  for (int& n : lines)
    if (n >= at) n += is_deleted ? -1 : 1;
}

}

// The screen does it when this has run. TO lines have other FROM lines beside them then: their costs are
// found as it will be, and the lines put back.
void follow_line_command(const sheet_block& m, int line) {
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
  std::vector<int> heirs = all_heirs(m);
  if (deletes && is_from && deletes_copy(m, line)) shift(heirs, line, true);
  const cursor_scope list(is_from ? m.from.item : m.to.item);
  (deletes ? DeleteCoupledLine : copies ? DupCoupledLine : CreateCoupledLine)(list.task, line);
  if (!is_from) shift(heirs, line, deletes);
  inherit_anew(m, heirs);
  (deletes ? CreateCoupledLine : DeleteCoupledLine)(list.task, line);
}

// The FROM lines whose seed goes into the TO line: that beside it, else those of its variety.
static std::vector<int> seed_gone_into(const sheet_block& m, int line) {
  if (m.from.item.link(line) && comes_out(m, line)) return {line};
  std::vector<int> lines;
  for (int n = 1; n <= m.from.lines(); ++n)
    if (m.from.item.link(n) == m.to.item.link(line) && comes_out(m, n)) lines.push_back(n);
  return lines;
}

// "": in several places.
static std::string place_of_seed(const sheet_block& m, int line) {
  const std::vector<int> lines = seed_gone_into(m, line);
  const std::string place = lines.empty() ? "" : m.from.location.text(lines[0]);
  const bool is_one = std::ranges::all_of(lines, [&](int n) { return m.from.location.text(n) == place; });
  return is_one ? place : "";
}

// A new lot lies nowhere yet: it was put where the seed lay that goes into it.
static bool goes_where_it_lay(const sheet_block& m, int line, int from_line) {
  const mlDMA lot = m.to.lot().link(line);
  const auto is_made_of_it = [&] {
    return m.to.item.link(line) == m.from.item.link(from_line) &&
           seed_gone_into(m, line) == std::vector{from_line};
  };
  return m.screen->mode == processing && lot && m.to.location.text(line) == m.from.location.text(from_line) &&
         (line == from_line || is_made_of_it()) && main_place_of(lot).empty();
}

// What was left of a component in pounds tells nothing of bags that are typed in its place.
static bool is_counted(const sheet_block& m, mlDMA variety) {
  return seed_goods(variety, m.database).has_class("NSD");
}

int item_field() {
  sheet_block& m = current_sheet();
  const field current{current_pws()->curprompt};
  sheet_fields& at = side_of(m, current);
  const int line = current_pws()->curline;
  const bool refused_before =
      m.item_refused.where == at.item && m.item_refused.where && m.item_refused.line == line;
  if (!m.screen || current_pws()->reqevent == field_event::delete_line) return 0;
  if (&at == &m.to && line > 1) repeat_last(at.item.text(line - 1).c_str());
  if (is_abandoned()) {
    if (was_edited() && !at.item.link(line)) m.item_refused = {at.item, line};
    return 0;
  }
  if ((!was_edited() && !refused_before && !star_typed()) || !may_change(m)) return 0;
  std::string place;
  const mlDMA before = at.item.link(line);
  const seed_goods first_before = first_load(m);
  const bool is_new = !m.doc_address;
  const proposed_line proposed = &at == &m.from ? proposed_by(m, line) : proposed_line{};
  const std::vector<repeated_cell> loads =
      &at == &m.to ? repeated_below(m, line) : std::vector<repeated_cell>{};
  std::vector<int> heirs = all_heirs(m);
  const std::string location = at.location.text(line);
  if (m.typed_over.note(at.columns(), line)) {
    if (&at == &m.to && std::ranges::count(heirs, line))
      m.typed_over.before.price = 0;  // it follows what goes in
    for (int n = m.to.lines(); n; --n)
      m.at.own_cost.put_link(&at == &m.from && goes_where_it_lay(m, n, line), n);
  }
  std::vector<int> follow_place;
  if (&at == &m.from && m.typed_over.item == at.item && m.typed_over.line == line)
    for (int n = m.to.lines(); n; --n)
      if (m.at.own_cost.link(n) && m.to.location.text(n) == location) follow_place.push_back(n);
  if (&at == &m.to) std::erase(heirs, line);
  const write_down down = written_down(m, line);
  const bool is_in_packets = &at == &m.from && has_packed_quantity(m, line);
  const packet_lines packets = packets_on(m);
  if (!take_goods(m, at, line, &place)) return 0;
  const bool changes_kind = m.screen->mode == composing && &at == &m.from && before &&
                            is_counted(m, before) != is_counted(m, at.item.link(line));
  if (at.item.link(line) != before && (is_in_packets || changes_kind)) at.quantity.put("", line);
  take_proposal_back(m, proposed, line);
  const mlDMA variety = at.item.link(line);
  if (!variety) {
    m.typed_over.keep(at.columns(), line);
    inherit_anew(m, heirs);
    go_past_empty_line(m, at);
    return 0;
  }
  put_goods(at, variety, at.lot().link(line), line);
  fill_line(m, at, place, line);
  // A new lot lies nowhere yet: it is put where the other one would have been, and on a further line where
  // the seed lay that goes into it.
  if (&at == &m.to && m.screen->mode != receiving) put_if_empty(at.location, location, line);
  if (&at == &m.to && m.screen->mode == processing && !before)
    put_if_empty(at.location, place_of_seed(m, line), line);
  if (&at == &m.from && (is_new || proposed.other_side) && m.screen->mode != composing)
    propose(m, line, proposed.other_side && proposed.came_out);
  for (const int n : follow_place) m.to.location.put(at.location.text(line), n);
  if (&at == &m.from && m.screen->mode == composing && at.quantity.empty(line)) put_packed_quantity(m, line);
  inherit_anew(m, heirs);
  if (&at == &m.to) {
    inherit_cost(m, line);
    propose_write_down(m, down, line);
  } else {
    pass_cost_on(m, line);
  }
  if (&at == &m.from && is_new && has_type(m, "1")) put_contract_of_lot(m, line);
  if (&at == &m.to) count_safflower_by_loss(m, at.goods(line));
  for (const sheet_fields* side : {&m.from, &m.to}) propose_class(m, *side, line);
  at.extend(line);
  repeat_anew(m, line, loads);
  if (m.screen->mode == composing && &at == &m.to) {
    if (line == 1 && variety != before) forget_composition(m, before);
    if (m.to.quantity.quantity(line)) follow_packets(m, packets, packets_on(m));
    fill_composition(m);
  }
  if (&at == &m.to) put_ip_codes(m, variety != before, first_before, m.to.goods(1));
  renew_packet(m);
  follow_charges(m);
  charge_field();
  spread_costs(m);
  m.typed_over.keep(at.columns(), line);
  return 0;
}

// Units and packages ----------------------------------------------------------------------------------------

// In that unit it costs what the lot does.
static bool costs_its_own(const sheet_block& m, const sheet_fields& at, int line, const std::string& unit) {
  const std::string now = at.unit.text(line);
  at.unit.put(unit, line);
  const bool is_own = at.cost.number(line) == std::llround(cost_of_goods(m, at, line) * quantity_one);
  at.unit.put(now, line);
  return is_own;
}

// The line is for the same goods in another unit: the quantity follows, and the cost per unit. That of the
// lot, or of what went in, is found anew: a pound's, which has four decimals, wouldn't make a bushel's again.
// Packets for an acre hold as much of each component as is sown of that, others as much as they weigh.
int unit_field() {
  sheet_block& m = current_sheet();
  const int line = current_pws()->curline;
  sheet_fields& at = side_of(m, {current_pws()->curprompt});
  if (!m.screen || is_abandoned() || !was_edited() || !may_change(m) || !takes_unit(at.unit, line)) return 0;
  const std::string before = current_pws()->before_text;
  const bool packs =
      m.screen->mode == composing && &at == &m.to && is_by_area(before) != is_by_area(at.unit.text(line));
  const packet_lines packets = packs ? packets_before(m) : packet_lines{};
  double quantity = at.in_units(line), cost = at.unit_cost(line);
  if (!at.item.link(line) || before.empty()) return 0;
  const bool is_heir = &at == &m.to && std::ranges::count(heirs_before(m, at.unit, line), line);
  if (to_uomf(&quantity, {before, at.package.text(line)}, at.in_unit(line), at.goods(line), &cost)) {
    const bool is_own = &at == &m.from && costs_its_own(m, at, line, before);
    put_units(at.quantity, std::llround(quantity * quantity_one), line);
    at.put_cost(is_own ? cost_of_goods(m, at, line) : cost, line);
    if (is_heir) inherit_anew(m, {line});
  }
  if (packs) follow_packets(m, packets, packets_on(m));
  spread_costs(m);
  return 0;
}

// "WH1,WH2": somebody who may only work there.
bool is_within_limit(const std::string& limit, const std::string& place) {
  const std::vector<std::string> allowed = get::split(limit, ',');
  return limit.empty() || std::ranges::any_of(allowed, [&](const std::string& one) {
           return !get::trimmed(one).empty() && get::holds(place, get::trimmed(one));
         });
}

// As many bags as before. Only "BULK" has no size: 1000 bags of that may have been pounds, and are when
// otherwise more came out than went in.
static void follow_package(const sheet_block& m, const sheet_fields& at, int line) {
  const std::string unit = at.unit.text(line).substr(0, 1), before = norm_package(current_pws()->before_text);
  if (unit != "U" && unit != "E") return;
  double quantity = at.in_units(line), cost = at.unit_cost(line);
  if (!to_uomf(&quantity, {unit, before}, at.in_unit(line), at.goods(line), &cost)) return;
  at.put_cost(cost, line);
  const bool had_no_size = ParseHowpak(package_meant(before, at.goods(line))).quantity.empty();
  if (&at != &m.to || before.empty() || !had_no_size || pounds_on(at, line) <= all_pounds(m.from)) return;
  put_units(at.quantity, std::llround(quantity * quantity_one), line);
  at.extend(line);
}

// Whether somebody has told how much other seed comes out: it isn't what went in, in any unit.
static bool is_told_of_other_seed(const sheet_block& m, int line, amount went_in) {
  const quiet_units quiet;
  const amount out = m.to.quantity.quantity(line);
  amount same = went_in;
  return m.to.item.link(line) != m.from.item.link(line) && out && out != went_in &&
         !(to_uom(&same, m.from.in_unit(line), m.to.in_unit(line), m.to.goods(line)) && out == same);
}

// What is moved or bagged comes out as it went in. So does other seed, and what a stored sheet has moved,
// until somebody has told how much that was.
static void pass_quantity_on(const sheet_block& m, int line, amount before) {
  const auto on_other_side = [&](amount quantity) {
    return to_uom(&quantity, m.from.in_unit(line), m.to.in_unit(line), m.from.goods(line)) ? quantity : 0;
  };
  const bool is_same_goods = has_type(m, "7") || (has_type(m, "8") && !m.from.goods(line).has_class("NSD")),
             is_untold = before && m.to.quantity.quantity(line) == on_other_side(before),
             may_follow = !m.doc_address && !is_told_of_other_seed(m, line, before);
  const bool follows = is_same_goods ? is_untold || may_follow : is_untold && has_type(m, "4,A,I");
  if (!follows) return;
  put_units(m.to.quantity, on_other_side(m.from.quantity.quantity(line)), line);
  m.to.extend(line);
}

// Of what is moved or bagged: in the unit of the TO line. 0: it is for another quantity, or that can't be
// told.
static amount all_that_went_in(const sheet_block& m, int line) {
  const quiet_units quiet;
  amount quantity = m.from.quantity.quantity(line);
  return m.screen->mode == processing && copies_quantity(m) && comes_out(m, line) && m.to.item.link(line) &&
                 to_uom(&quantity, m.from.in_unit(line), m.to.in_unit(line), m.from.goods(line))
             ? quantity
             : 0;
}

// Before the package was typed. It may hold more now, or less: then there are more bags, or another weight.
static bool let_all_out(const sheet_block& m, field package, int line) {
  const std::string now = package.text(line);
  package.put(current_pws()->before_text, line);
  const amount all = all_that_went_in(m, line);
  package.put(now, line);
  return all && all == m.to.quantity.quantity(line);
}

// As much as there is of the lot, or lies in one of its places.
static bool is_all_of_a_place(const sheet_fields& at, int line, amount quantity) {
  const seed_goods lot = at.goods(line);
  if (quantity == in_unit_of_line(at, line, stock_of(lot))) return true;
  const column stocks(lot.record(), lot::text::place_stock);
  for (int n = lot.is_lot() ? stocks.lines() : 0; n; --n)
    if (quantity == in_unit_of_line(at, line, stocks.number(n))) return true;
  return false;
}

// All that lay in the place of the line was to go in: it is what lies in the right one. Where nothing lies
// the place was mistyped, and the quantity is still that of an earlier one.
static amount proposed_from_place(const sheet_block& m, int line, field typed) {
  if (m.doc_address || m.screen->mode != processing || (typed != m.from.package && typed != m.from.location))
    return 0;
  const std::string now = typed.text(line);
  typed.put(current_pws()->before_text, line);
  const amount quantity = m.from.quantity.quantity(line),
               there = in_unit_of_line(m.from, line, stock_in_place(m.from, line));
  const bool is_proposed = there ? there == quantity : is_all_of_a_place(m.from, line, quantity);
  typed.put(now, line);
  return is_proposed ? quantity : 0;
}

static void take_from_place(const sheet_block& m, int line, amount proposed) {
  const amount there = in_unit_of_line(m.from, line, stock_in_place(m.from, line));
  if (!proposed || !there || there == proposed) return;
  put_units(m.from.quantity, there, line);
  m.from.extend(line);
  if (m.to.item.link(line)) pass_quantity_on(m, line, proposed);
}

// The bin for all loads is another one now. Loads for which somebody has told a bin of their own stay there.
static void store_loads_elsewhere(const sheet_block& m) {
  const std::string now = m.load.place.text(), before = current_pws()->before_text;
  for (int n = m.to.lines(); n; --n) {
    const field location = m.to.location;
    const std::string own = location.text(n), of_lot = m.to.goods(n).text(lot::text::location);
    m.load.place.put("");
    location.put("", n);
    offer_place(m, m.to, main_place_of(m.to.lot().link(n)), n);
    m.load.place.put(now);
    const bool is_told = !own.empty() && own != before && own != of_lot && own != location.text(n);
    if (is_told || !now.empty()) location.put(is_told ? own : now, n);
  }
  redisplay();
}

int package_field() {
  sheet_block& m = current_sheet();
  const int line = current_pws()->curline;
  sheet_fields& at = side_of(m, {current_pws()->curprompt});
  if (!m.screen || is_abandoned() || !was_edited() || !may_change(m)) return 0;
  if (m.load.place && m.load.place.is_current()) {
    store_loads_elsewhere(m);
    return 0;
  }
  const bool is_location = at.location.is_current(),
             packs = m.screen->mode == composing && &at == &m.to && !is_location;
  const packet_lines packets = packs ? packets_before(m) : packet_lines{};
  const amount proposed = proposed_from_place(m, line, {current_pws()->curprompt});
  const bool lets_all_out = !is_location && let_all_out(m, at.package, line);
  if (!is_location) take_package(at.package, at.location, line);
  const std::string limit = limited_places(m);
  if (at.lot().link(line) && !at.location.empty(line) && !is_within_limit(limit, at.location.text(line))) {
    show_alert(alert::plain, ("You are limited to location(s) " + limit).c_str());
    field{current_pws()->curprompt}.go(line);
    return 0;
  }
  if (!is_location) follow_package(m, at, line);
  if (const amount all = lets_all_out ? all_that_went_in(m, line) : 0) {
    put_units(m.to.quantity, all, line);
    m.to.extend(line);
  }
  take_from_place(m, line, proposed);
  if (packs) follow_packets(m, packets, packets_on(m));
  renew_packet(m);
  charge_field();  // bags of another size weigh something else
  spread_costs(m);
  renew_times(m);
  return 0;
}

// Quantities ------------------------------------------------------------------------------------------------

namespace {

// False: what comes out shall keep its cost.
bool moved_cost_typed(const sheet_block& m, int line) {
  const mlDMA lot = m.from.lot().link(line);
  if (!lot || !m.to.item.link(line)) return true;
  constexpr std::uint32_t yes_proposed = 0x100420;
  if (!ask_yes_no(yes_proposed, "Adjust cost of TO INVENTORY line(s)")) return false;
  for (int n = m.from.lines(); n; --n) {
    double cost = m.from.unit_cost(line);
    if (m.from.lot().link(n) == lot && m.to.item.link(n) &&
        to_uomf(nullptr, m.from.in_unit(line), m.to.in_unit(n), m.to.goods(n), &cost))
      m.to.put_cost(cost, n);
  }
  return true;
}
}

int quantity_field() {
  sheet_block& m = current_sheet();
  const field current{current_pws()->curprompt};
  sheet_fields& at = side_of(m, current);
  const int line = current_pws()->curline;
  const bool is_deleted = current_pws()->reqevent == field_event::delete_line;
  if (!m.screen || is_deleted || is_abandoned() || !was_edited() || !may_change(m)) return 0;
  if (current == at.quantity) tidy_seed_quantity(at.quantity, line);
  at.extend(line);
  const bool is_from = &at == &m.from;
  const amount before = quantity_of(current_pws()->before_text);
  if (m.screen->mode == composing) {
    if (current == m.to.quantity) follow_packets(m, packets_before(m), packets_on(m));
    if (current == m.from.quantity) {
      renew_cost_of_more(m, at, line, before);
      split_component(m, line);
    }
  } else if (is_from) {
    const std::vector<int> heirs = heirs_before(m, current, line);
    if (current == at.quantity) renew_cost_of_more(m, at, line, before);
    const bool passes_on = current != at.cost || !has_type(m, "7") || moved_cost_typed(m, line);
    if (passes_on) inherit_anew(m, heirs);
    if (passes_on && current == at.cost && !text_to_int64(current_pws()->before_text)) pass_cost_on(m, line);
    if (current != at.cost && m.to.item.link(line)) pass_quantity_on(m, line, before);
  } else if (current == at.quantity) {
    inherit_anew(m, heirs_before(m, current, line));
  }
  charge_field();
  spread_costs(m);
  renew_times(m);
  return 0;
}

// What lies on the scale, in the line's unit.
int weigh() {
  sheet_block& m = current_sheet();
  const field current{current_pws()->curprompt};
  const bool is_load =
      m.load.gross && (current == m.load.gross || current == m.load.tare || current == m.load.net);
  if (!m.screen || (current != m.from.quantity && current != m.to.quantity && !is_load)) return 0;
  if (!weigh_line(m, is_load ? m.to : side_of(m, current), current_pws()->curline, is_load)) return 0;
  return is_load ? weight_field() : quantity_field();
}

int show_stock() {
  sheet_block& m = current_sheet();
  const int line = current_pws()->curline;
  const sheet_fields& at = side_of(m, {current_pws()->curprompt});
  if (m.screen)
    inv_popup(seed_goods(at.item.link(line), m.database), at.unit.text(line), at.package.text(line));
  return 0;
}

int show_places() {
  sheet_block& m = current_sheet();
  const int line = current_pws()->curline;
  if (m.screen) lots_popup(seed_goods(side_of(m, {current_pws()->curprompt}).item.link(line), m.database));
  return 0;
}

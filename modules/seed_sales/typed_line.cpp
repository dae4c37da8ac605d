/*
 * Carries what a clerk typed from the wrong seed on a line to the right one. The constructor
 * compares the cells with what is usual for the former seed and keeps those that differ, so it has
 * to run while that seed is still linked. put_measure then writes package, location and
 * quantities, and put_terms the tax, agreement, treatment, coating and account. An empty member
 * means that nothing was typed, and its cell is left alone.
 */
#include "typed_line.h"

#include <algorithm>
#include "customer.h"
#include "grkit/packages.h"
#include "modules/document/centres.h"
#include "orders.h"
#include "seed_units.h"
#include "tables/lot.h"

// Package and location, as far as they aren't those of the variety, nor of a place where the lot lies.
static packing typed_packing(const seed_sale_block& m, const seed_goods& goods, int line) {
  packing typed =
      told_packing({m.at.package.text(line), m.at.location.text(line)}, goods, m.at.unit.text(line), false);
  const column places(goods.is_lot() ? goods.record() : nullptr, lot::text::place);
  for (const std::string& place : places.texts) {
    const packing lies = SeparateHowpak(place);
    if (same_package(lies.package, typed.package)) typed.package = "";
    if (lies.location == typed.location) typed.location = "";
  }
  return typed;
}

typed_on_line::typed_on_line(const seed_sale_block& sale, int line) : m(sale) {
  const seed_sale_fields& at = m.at;
  const seed_goods goods = goods_of(m, line);
  // A line without goods, or one that has come from another document's line, leaves all members
  // empty, and both put methods then write nothing.
  if (!goods || source_of(m, line).line) return;
  const auto typed = [line](field f, const std::string& usual) {
    return f.text(line) == usual ? "" : f.text(line);
  };
  packed = typed_packing(m, goods, line);
  tax_mark = typed(at.taxable, usual_tax_mark(m, goods, line));
  agreement = typed(at.agreement, agreements_by_names(m)[line]);
  treatment = typed(at.treatment, goods.is_lot() ? goods.text(lot::text::treatment) : "");
  coating = typed(at.coating, goods.is_lot() ? goods.text(lot::text::coating) : "");
  constexpr amount of_percent = rate_one / 10000;  // a tax that was typed as an amount tells an odder rate
  const amount rate = at.vat_rate.number(line);
  const bool comes_back = at.credited.link();
  // An optional, since a typed rate of 0 differs from no rate at all.
  if (at.vat_rate && !comes_back && rate % of_percent == 0 && rate != usual_vat_rate(m, goods))
    vat_rate = rate;
  const composite_account now = at.account.account(line),
                          filled_by_head = m.doc_address ? now : composite_account{};
  if (now.account && !is_posted_to(now, usual_account(m, line, m.customers_account), filled_by_head))
    account = now;
  // Without is_pls, put_measure leaves the quantities alone, which is right for a unit by area.
  if (is_by_area(at.unit.text(line))) return;
  is_pls = at.is_pls.text(line);
  if (is_pls.empty()) return;
  ordered_in_bulk = typed_in_bulk(m, at.ordered, line);
  shipped_in_bulk = typed_in_bulk(m, at.shipped, line);
}

void typed_on_line::put_measure(int line) const {
  if (!packed.package.empty()) m.at.package.put(packed.package, line);
  if (!packed.location.empty()) m.at.location.put(packed.location, line);
  if (is_pls.empty()) return;
  const seed_goods goods = goods_of(m, line);
  if (goods && !goods.has_class("NSD")) m.at.is_pls.put(is_pls, line);
  // The weight is what was kept, so its live part is reckoned anew for the goods that the line has
  // now. Where the line isn't marked as pure live seed, the weight itself goes in.
  for (const auto& [column, in_bulk] :
       {std::pair{m.at.ordered, ordered_in_bulk}, {m.at.shipped, shipped_in_bulk}})
    if (in_bulk) column.put_quantity(m.at.is_pls.empty(line) ? in_bulk : as_pure(goods, in_bulk), line);
}

void typed_on_line::put_terms(int line) const {
  const seed_sale_fields& at = m.at;
  const std::pair<field, const std::string&> texts[] = {
      {at.taxable, tax_mark}, {at.agreement, agreement}, {at.treatment, treatment}, {at.coating, coating}};
  for (const auto& [column, typed] : texts)
    if (!typed.empty()) column.put(typed, line);
  if (vat_rate) at.vat_rate.put_amount(*vat_rate, line);
  if (account.account) at.account.put_account(account, line);
}

void leave_usual_measure(const seed_sale_block& m, int line) {
  const seed_goods goods = goods_of(m, line);
  if (!goods) return;
  // The comparison needs the former seed, so this has to run before its link is taken off the
  // line. A package that differs from the usual one stays.
  if (typed_packing(m, goods, line).package.empty()) m.at.package.put("", line);
  if (m.at.as_typed.empty(line) && m.at.unit.text(line) == goods.unit()) m.at.unit.put("", line);
}

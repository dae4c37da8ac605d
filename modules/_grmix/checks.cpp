// What must hold before a blend is filed, and what is asked then.
#include <cmath>
#include "alerts/alerts.h"
#include "grmix.h"
#include "modules/document/typed.h"
#include "seedstock/picking.h"
#include "tables/lot.h"

namespace {

using is = process::flags;

// Quantities may reach further down than items, so both columns set the end. With `needs_variety`,
// a line that has only a text, quantity or cost is refused, too.
bool has_accounts(const blend_side& at, bool needs_variety) {
  for (int n = 1; n <= std::max(at.lines(), at.quantity.lines()); ++n) {
    if (at.item.link(n)) {
      if (!at.account.link(n) || !at.offset.link(n))
        return refuse_filing("G/L account must be specified", at.item, n);
    } else if (needs_variety && (!at.item.empty(n) || !at.quantity.empty(n) || is_typed(at.cost, n))) {
      return refuse_filing("Variety must be specified", at.item, n);
    }
  }
  return true;
}

// What was weighed has gone into the finished lot, also where nobody has told yet what it is.
bool names_all_components(const blend_block& m) {
  for (int n = 1; n <= m.from.quantity.lines(); ++n)
    if (!m.from.item.link(n) && m.from.quantity.quantity(n))
      return refuse_filing("Variety must be specified", m.from.item, n);
  return true;
}

// Lines without a quantity pass, as do those whose variety has the class NSD.
bool has_lots(const blend_side& at) {
  for (int n = 1; n <= at.lines(); ++n)
    if (at.item.link(n) && !at.lot().link(n) && at.quantity.quantity(n) && !at.goods(n).has_class("NSD"))
      return refuse_filing("Lot number required.\r(Non-seed items require\ra variety status of NSD.)",
                           at.item, n);
  return true;
}

// Several varieties are a mix, whatever the sheet was begun as.
void tell_mix(const blend_block& m) {
  // All lines are compared with the first component. The kind is only ever set to a mix here,
  // never set back.
  for (const blend_side* at : {&m.from, &m.to})
    for (int n = at->lines(); n; --n)
      if (at->item.link(n) && at->item.link(n) != m.from.item.link() && !at->goods(n).has_class("NSD"))
        m.at.kind.put("M");
}

// A finished lot may have to be made.
bool name_lot(const blend_block& m, int line) {
  char answer[41] = "";
  if (!ask_text(message::plain, "Enter the lot number or [Esc]", 0, 0, answer, nullptr, sizeof answer - 1) ||
      !*answer)
    return refuse_filing("TO line must have a lot number", m.to.item, line);
  const mlDMA variety = m.to.item.link(line);
  std::string number = get::upper(get::trimmed(answer));
  // ".D1", or "PLOT1.D1" as everywhere else
  for (const std::string& before : {get::upper(get::number_of(T_ITEM, variety)) + ".", std::string(".")})
    if (number.starts_with(before)) number.erase(0, before.size());
  // If no lot comes of it, the line stays without one and true is returned; has_lots at the end of
  // name_lots then refuses a line that has a quantity.
  const mlDMA lot = make_lot(variety, number, m.to.unit.text(line));  // or the one that has the number
  const seed_goods goods(lot, m.database);
  if (lot && stock_of(goods) && !ask_yes_no(message::plain, "Lot has a quantity on hand - use anyway"))
    return refuse_filing("Select another lot number", m.to.item, line);
  if (lot) put_goods(m.to, variety, lot, line);
  return true;
}

bool name_lots(const blend_block& m) {
  for (int n = 1; n <= m.to.lines(); ++n)
    if (m.to.item.link(n) && !m.to.lot().link(n) && !m.to.goods(n).has_class("NSD") && !name_lot(m, n))
      return false;
  return has_lots(m.to);
}

bool is_complete(const blend_block& m) {
  // Shares are summed in hundredths of a percent. A total of 9701 passes without a question, 9700
  // is asked about.
  const amount yield = column(0, m.to.share).total();
  constexpr amount whole = 10000, tolerance = 300;
  return std::abs(yield - whole) < tolerance ||
         ask_yes_no(message::plain,
                    "Difference between components and finished blend exceeds 3%. File anyway");
}

}

// Checks that only look come first, then those that change the sheet, and the questions for lot
// numbers near the end, so that nobody has to answer them for a blend that is refused for a
// plainer reason.
bool check_blend(document_block& b) {
  blend_block& m = blend_of(b);
  const std::uint32_t letters = letters_of(m);
  // Bills of materials and unfinished sheets need no date, lots or yield. Accounts are spared only
  // for unfinished ones.
  const bool is_done = !(letters & (is::unfinished | is::bill_of_materials));
  if (!head_accepted(m, m.at.number, m.at.flags) || !is_found(m.at.bill, bill_not_found) ||
      !is_found(m.at.order, order_not_found) || !is_found(m.at.name, "Name error"))
    return false;
  if (!(letters & is::unfinished) && (!has_accounts(m.from, false) || !has_accounts(m.to, true)))
    return false;
  if (!names_all_components(m)) return false;
  if (is_done && m.at.date.empty())
    return refuse_filing("Completed blends must have a Completion Date", m.at.date);
  // Only after the checks above, which would otherwise not see lines that lack a variety. What
  // follows relies on the first finished line being a filled one.
  drop_empty_lines(m.from);
  drop_empty_lines(m.to);
  if (is_done && (!has_lots(m.from) || !accounts_fit(m, m.from, sheet_side::from) ||
                  !accounts_fit(m, m.to, sheet_side::to)))
    return false;
  tell_mix(m);
  if (!m.to.item.link()) return refuse_filing("TO line must have an item number", m.to.item);
  // The user has already been told or asked by then, so the refusal brings no message of its own.
  if (is_done && (!name_lots(m) || !is_complete(m))) return refuse_filing(nullptr);
  if (letters & is::is_template && !has_own_names(m, m.at.names, "Blend Name")) return false;
  if (!may_change_exported(m)) return false;
  return !ck_required() || refuse_filing(nullptr);
}

// Voiding and removing ask only whether the blend may be taken back. Any other deed must first
// pass the check of what goes in, and only filing goes on to tell of the invoice.
bool ask_about_blend(document_block& b, deed what) {
  const blend_block& m = blend_of(b);
  if (what == deed::void_it || what == deed::remove) return may_take_back(m);
  if (!may_go_in(m, m.from, going_in(m))) return false;
  if (what == deed::file) tell_of_invoice(m);
  return true;
}

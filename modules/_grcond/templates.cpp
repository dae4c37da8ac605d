// A new sheet that begins like another one: "CLEAN ALF" fills its lines, accounts and types.
//
// Templates are stored sheets with the letter 5; with /F behind the name any named sheet serves as one.
#include <cmath>
#include "alerts/alerts.h"
#include "grcond.h"
#include "grkit/packages.h"
#include "modules/document/finding.h"
#include "tables/name.h"
#include "tables/seed_entry.h"
#include "tables/tj.h"

using text = process::text;
using value = process::value;

namespace {

void take_line(const sheet_block& m, const sheet_fields& at, sheet_side side, const sheet_line& l) {
  if (!l.variety || adds_to_line(at, l)) return;
  const int n = at.lines() + 1;
  const packing p = SeparateHowpak(l.place);
  put_goods(at, l.variety, l.lot, n);
  at.unit.put(l.unit, n);
  at.package.put(norm_package(p.package), n);
  at.location.put(p.location, n);
  at.classes.put(l.classes, n);
  if (side == sheet_side::from) put_units(at.quantity, l.quantity, n);
  take_accounts(m, at, side, l, n);
  offer_cost(m, at, n);
}

void take_template(const sheet_block& m, const record_buffer* sheet) {
  m.at.types.put(text_in(sheet, text::types));
  m.at.template_name.put(names_of_sheet(sheet));
  take_comments(sheet, m.at.comments);
  std::string description;
  for (const std::string& part : {m.at.description.text(), text_in(sheet, text::description),
                                  "from blend template " + text_in(sheet, text::number)})
    if (!part.empty() && part != description) description += (description.empty() ? "" : ", ") + part;
  m.at.description.put(description);
  if (const mlDMA whose = owner_of_sheet(sheet); whose && !m.at.name.link()) {
    put_name(m.at.name, whose);
    m.at.address.put(address_line(read_of(m.database, T_NAME, whose).get()));
  }
  for (const sheet_line& l : sheet_lines(sheet, sheet_side::from)) take_line(m, m.from, sheet_side::from, l);
  // How much comes out of it is told when it has: only what stands there already has a quantity to add to.
  const bool has_quantities = m.to.lines();
  for (sheet_line l : sheet_lines(sheet, sheet_side::to)) {
    if (!has_quantities) l.quantity = 0;
    take_line(m, m.to, sheet_side::to, l);
  }
  inherit_costs(m);
}

// The lines of a side are still those that the template has brought.
bool is_untouched(const sheet_fields& at, const record_buffer* sheet, sheet_side side) {
  int n = 0;
  for (const sheet_line& l : sheet_lines(sheet, side)) {
    if (!l.variety) continue;
    ++n;
    const amount brought = side == sheet_side::from ? l.quantity : 0;
    if (at.item.link(n) != l.variety || at.lot().link(n) != l.lot || at.quantity.quantity(n) != brought)
      return false;
  }
  return n == at.lines();
}

// The wrong one was taken.
void drop_template(const sheet_block& m, const record_buffer* former) {
  for (const sheet_fields* at : {&m.from, &m.to})
    for (int n = at->lines(); n; --n) DeleteCoupledLine(cursor_scope(at->item).task, n);
  drop_template_head(former, m.at.description, m.at.comments, m.at.name);
  if (!m.at.name.link()) m.at.address.put("");
}
}

int template_field() {
  sheet_block& m = current_sheet();
  if (!m.screen || is_abandoned() || (!was_edited() && !star_typed()) || !may_change(m)) return 0;
  // Names that are given to a template of one's own stay as they are, and so do lines that somebody has
  // typed.
  const record_ptr former = m.doc_address ? nullptr : read_of(m.database, T_PROCESS, m.begun_like);
  const bool has_lines = m.from.item.link(),
             is_wrong_one = former && is_untouched(m.from, former.get(), sheet_side::from) &&
                            is_untouched(m.to, former.get(), sheet_side::to);
  if ((has_lines && !is_wrong_one) || letters_of(m) & process::flags::is_template) return 0;
  if (const record_ptr sheet = template_in(m.at.template_name)) {
    if (has_lines && head_of(sheet.get())->address == m.begun_like) return 0;  // named once more
    if (has_lines) drop_template(m, former.get());
    take_template(m, sheet.get());
    m.begun_like = head_of(sheet.get())->address;
    follow_charges(m);
    charge_field();
    redisplay();
  }
  return 0;
}

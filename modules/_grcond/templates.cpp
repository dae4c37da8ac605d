// A new sheet that begins like another one: "CLEAN ALF" fills its lines, accounts and types.
//
// Templates are stored sheets with the letter 5; with /F behind the name any named sheet serves as one.
#include <cmath>
#include "alerts/alerts.h"
#include "grcond.h"
#include "grkit/packages.h"
#include "modules/document/finding.h"
#include "modules/document/typed.h"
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

// `adds`: to what somebody has typed before there was any template.
void take_template(sheet_block& m, const record_buffer* sheet, bool adds) {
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
  const bool has_quantities = adds && m.to.lines();
  for (sheet_line l : sheet_lines(sheet, sheet_side::to)) {
    if (!has_quantities) l.quantity = 0;
    take_line(m, m.to, sheet_side::to, l);
  }
}

// What somebody has told to go in, line by line. 0: nothing.
std::vector<amount> told_to_go_in(const sheet_block& m) {
  std::vector<amount> told;
  for (int n = 1; n <= m.from.quantity.lines(); ++n)
    told.push_back(is_typed(m.from.quantity, n) ? m.from.quantity.quantity(n) : 0);
  return told;
}

// The wrong one was taken. What somebody has named to come out stays.
void drop_template(const sheet_block& m) {
  for (int n = m.from.lines(); n; --n) DeleteCoupledLine(cursor_scope(m.from.item).task, n);
  for (int n = m.to.lines(); n; --n)
    if (!is_typed(m.to.item, n)) DeleteCoupledLine(cursor_scope(m.to.item).task, n);
  if (const record_ptr former = read_of(m.database, T_PROCESS, m.begun_like))
    drop_template_head(former.get(), m.at.description, m.at.comments, m.at.name);
  if (!m.at.name.link()) m.at.address.put("");
}

void put_as_told(sheet_block& m, const std::vector<amount>& told) {
  for (int n = std::min(m.from.lines(), static_cast<int>(told.size())); n; --n) {
    if (!told[n - 1]) continue;
    take_quantity(m, m.from, n, told[n - 1]);
    mark_typed(m.from.quantity, n);
  }
}

void begin_anew(sheet_block& m, const record_buffer* sheet) {
  const std::vector<amount> told = told_to_go_in(m);
  drop_template(m);
  take_template(m, sheet, false);
  put_as_told(m, told);
}

// A quantity may have been typed before that.
void begin_first(sheet_block& m, const record_buffer* sheet) {
  const std::vector<amount> told = m.from.lines() ? std::vector<amount>() : told_to_go_in(m);
  take_template(m, sheet, true);
  put_as_told(m, told);
}
}

int template_field() {
  sheet_block& m = current_sheet();
  if (!m.screen || is_abandoned() || (!was_edited() && !star_typed()) || !may_change(m)) return 0;
  // Names that are given to a template of one's own, or to lines that somebody has typed, bring nothing.
  const bool has_lines = m.from.item.link(), listed = star_typed(),
             is_begun = m.begun_like || (m.doc_address && *current_pws()->before_text);
  if ((has_lines && !is_begun) || letters_of(m) & process::flags::is_template) {
    if (listed) take_star_back(m);
    return 0;
  }
  const record_ptr sheet = template_in(m, m.at.template_name);
  if (!sheet) return 0;
  const mlDMA address = head_of(sheet.get())->address;
  if (listed) m.at.template_name.put(names_of_sheet(sheet.get()));
  if (has_lines && address == m.begun_like) return 0;  // named once more
  if (has_lines && !may_bring_lines(m, m.from, text_in(sheet.get(), text::names))) return 0;
  if (has_lines)
    begin_anew(m, sheet.get());
  else
    begin_first(m, sheet.get());
  m.begun_like = address;
  renew_costs(m);
  follow_charges(m);
  charge_field();
  redisplay();
  return 0;
}

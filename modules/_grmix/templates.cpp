// A blend that begins like another one: its name, "PRAIRIE 5", brings its lines. Where no template has the
// name it may be that of a mix file.
#include <cmath>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "grkit/packages.h"
#include "grmix.h"
#include "modules/document/open_orders.h"
#include "modules/document/typed.h"
#include "rightskit/rightskit.h"

using text = process::text;

namespace {

void take_template(blend_block& m, const record_buffer* sheet) {
  m.at.names.put(names_of_sheet(sheet));
  take_comments(sheet, m.at.comments);
  const std::string own = text_in(sheet, text::description), number = text_in(sheet, text::number);
  std::string described = m.at.description.text() + ", " + own;
  if (is_firm("FENLOW"))
    m.at.comments.put("From blend template " + number, m.at.comments.lines() + 1);
  else
    described += ", from blend template " + number;
  while (described.starts_with(", ")) described.erase(0, 2);
  m.at.description.put(described);
  m.at.pl.put(text_in(sheet, text::blend_pl));
  if (const mlDMA owner = owner_of_sheet(sheet)) put_name(m.at.name, owner);
  take_lines(m, sheet);
}

// Another component of the same variety adds to the line that stands there, which may tell pure live seed.
bool adds_to_component(const blend_block& m, sheet_line l, double pure_live, amount share) {
  int n = m.from.lines();
  while (n && m.from.item.link(n) != l.variety) --n;
  if (!n) return false;
  if (!m.from.is_pls.empty(n) && !is_by_area(m.from.unit.text(n)))
    l.quantity = std::llround(static_cast<double>(l.quantity) * pure_live);
  m.from.share.put_amount(m.from.share.number(n) + share, n);
  return adds_to_line(m.from, l);
}

// A bill tells where its goods are booked. A template does so only for those that have no account of their
// own: theirs may have changed since.
sheet_line as_booked_now(const record_buffer* sheet, sheet_line l, const seed_goods& goods, sheet_side side) {
  const bool is_bill = fixed_int(sheet, process::fixed::flags) & process::flags::bill_of_materials;
  if (!is_bill && own_account_of(goods).account) (side == sheet_side::from ? l.offset : l.account) = {};
  return l;
}

void take_line(const blend_block& m, const blend_side& at, const record_buffer* sheet, const sheet_line& l,
               int from) {
  const bool is_component = &at == &m.from;
  const sheet_side side = is_component ? sheet_side::from : sheet_side::to;
  const amount share = is_component ? number_in(sheet, text::from_share, from) : 0;
  const double pure_live = tests_in(sheet, side, from).pure_live();
  if (!l.variety || (is_component && adds_to_component(m, l, pure_live, share))) return;
  const int n = is_component ? at.lines() + 1 : 1;
  const bool is_seed = !l.goods(sheet->database).has_class("NSD");
  const bool is_pls = !text_in(sheet, is_component ? text::from_is_pls : text::to_is_pls, from).empty();
  at.unit.put(l.unit, n);
  if (is_pls) at.is_pls.put(ticked, n);
  fill_line(m, at, l.variety, is_seed ? 0 : l.lot, n, l.place);
  take_accounts(m, at, side, as_booked_now(sheet, l, at.goods(n), side), n);
  if (!is_component) return;
  const double quantity = static_cast<double>(l.quantity) * pure_share_in(sheet, side, from);
  put_units(at.quantity, std::llround(quantity), n);
  if (is_seed) at.share.put_amount(share, n);
}

}

void drop_components(const blend_block& m) {
  for (int n = m.from.lines(); n; --n) DeleteCoupledLine(cursor_scope(m.from.item).task, n);
}

bool has_components(const blend_block& m) {
  const bool is_told = m.doc_address || is_typed(m.from.item) || !m.from.quantity.empty();
  return m.from.lines() > 1 || (m.from.item.link() && is_told);
}

void take_lines(blend_block& m, const record_buffer* sheet) {
  drop_components(m);
  m.multiplied_by = 0;
  m.selected.count = 0;
  int n = 0;
  for (const sheet_line& l : sheet_lines(sheet, sheet_side::from)) take_line(m, m.from, sheet, l, ++n);
  // Of a bill more may have been blended than it had: nothing is left then.
  for (n = m.from.lines(); n; --n)
    if (m.from.quantity.quantity(n) < 0) m.from.quantity.put("", n);
  const std::vector<sheet_line> finished = sheet_lines(sheet, sheet_side::to);
  if (!finished.empty() && !m.to.item.link()) take_line(m, m.to, sheet, finished[0], 1);
  m.keeps_shares = !text_in(sheet, text::shares_locked).empty();
  m.at.shares_kept.put(m.keeps_shares ? ticked : "");
  // Blends have taken their part off a bill: unless its shares are kept, they are those of what is left.
  std::vector<blend_part> left = parts_of(m, m.from);
  const bool is_bill = fixed_int(sheet, process::fixed::flags) & process::flags::bill_of_materials;
  if (is_bill && !m.keeps_shares && blended(left).pounds != 0) {
    share_out(left);
    put_shares(m.from, left);
  }
  renew_blend(m);
  if (is_typed(m.to.quantity)) return follow_finished(m);
  m.to.share.put_amount(column(0, m.from.share).total());
}

void drop_brought_lines(const blend_block& m) {
  drop_components(m);
  const typed_cells told({m.to.quantity});
  for (int n = m.to.lines(); n; --n) {
    if (!is_typed(m.to.quantity, n)) m.to.quantity.put("", n);
    if (!is_typed(m.to.item, n)) DeleteCoupledLine(cursor_scope(m.to.item).task, n);
  }
  if (m.to.lines() || !told.has(m.to.quantity)) return;
  told.put();
  mark_typed(m.to.quantity);
}

void drop_beginning(const blend_block& m) {
  drop_brought_lines(m);
  if (const record_ptr former = read_of(m.database, T_PROCESS, m.begun_like))
    drop_template_head(former.get(), m.at.description, m.at.comments, m.at.name);
  else if (!is_typed(m.at.description))
    m.at.description.put("");
}

int names_field() {
  blend_block& m = current_blend();
  if (!m.screen || is_abandoned() || (!was_edited() && !star_typed()) || !may_change(m)) return 0;
  const bool has_lines = has_components(m), listed = star_typed();
  // Names that are given to a template of one's own, or to lines that somebody has typed, bring nothing.
  if ((has_lines && !m.is_begun) || letters_of(m) & process::flags::is_template) {
    if (listed) take_star_back(m);
    return 0;
  }
  const auto first_of = [](const std::string& names) { return get::trimmed(get::before(names, ',')); };
  const std::string name = first_of(m.at.names.text());
  const bool is_same = get::upper(name) == get::upper(first_of(current_pws()->before_text));
  if (has_lines && !listed && is_same) return 0;
  if (const record_ptr sheet = template_in(m, m.at.names, true)) {
    const mlDMA address = head_of(sheet.get())->address;
    if (listed) m.at.names.put(names_of_sheet(sheet.get()));
    if (has_lines && address == m.begun_like) return 0;  // named once more
    if (has_lines && !may_bring_lines(m, m.from, text_in(sheet.get(), text::names))) return 0;
    if (has_lines) drop_beginning(m);
    take_template(m, sheet.get());
    m.begun_like = address;
    m.is_begun = true;
    redisplay();
  } else if (!listed && setting_is_on("USEMIXCALCULATOR", -1)) {
    calculate_mix(m, name);
  }
  return 0;
}

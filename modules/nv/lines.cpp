/*
 * Helpers that the handlers of an invoice's line fields share. The first ones read from the
 * current task how a field was left and what was typed; the later ones take the block and a line
 * number, counted from 1, and work on its columns. An item is linked together with its serial
 * number, lot and location, and description and cost are then drawn from those links. Kit
 * membership is partly inferred from the lines above, so the order of lines carries meaning. At
 * the end, key_run walks the index entries that agree in their first segment.
 */
#include "lines.h"

#include "dataset/dataset.h"
#include "key_codes.h"
#include "keyin/keyin_block.h"
#include "prompt_entry.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "till.h"

// The field that is being left ------------------------------------------------------------------------------

bool was_edited() {
  const PWS* task = current_pws();
  const int event = task->reqevent;
  // After these commands the changed flag alone doesn't count: the text must also differ from what
  // stood there before.
  const bool by_line_command =
      event == field_event::insert_line || event == field_event::copy_line || event == field_event::copy_text;
  return task->has(flag::changed) && (!by_line_command || text_compare(task->edit_text, task->before_text));
}

// A click on a button ends the field as Enter does, but is lost when the cursor is sent elsewhere.
bool moves_on() {
  const PWS* task = current_pws();
  return task->reqevent == field_event::enter && !task->goto_prompt && !task->keyin_block->by_mouse;
}

bool is_abandoned() {
  const PWS* task = current_pws();
  return get::escapes(task) || get::leaves_by_key(task) ||
         (task->reqevent == field_event::special_key && task->input.exit_key == key::f4);
}

bool star_typed() {
  const PWS* task = current_pws();
  return task->reqevent == field_event::exit_char && task->input.exit_key == '*';
}

// The changed flag goes down with the text, so was_edited() is false afterwards.
void take_star_back() {
  PWS* task = current_pws();
  get::put_into_field(task, task->before_text);
  get::set_edit_text(task, task->before_text);
  task->lower(flag::changed);
  task->raise(flag::jump);
}

std::string typed_with_star() {
  PWS* task = current_pws();
  if (star_typed()) get::take_star(task);
  return get::trimmed(task->edit_text);
}

// A new document may always be changed, a filed one only once its stored version is loaded. The
// typed text is kept aside, because document_edited() may load that version; it is then put back
// and marked as changed again.
bool may_change(nv_block& m) {
  PWS* task = current_pws();
  if (task->has(flag::changed)) {
    const std::string typed = task->edit_text;
    document_edited(m);
    if (m.stored_loaded) get::set_edit_text(task, typed), task->raise(flag::changed);
  }
  return !m.doc_address || m.stored_loaded;
}

void refuse(refusal& mark, field where, int line) {
  mark = {where, line};
  where.go(line);
}

// Lines -----------------------------------------------------------------------------------------------------

static std::array<field, 6> main_columns(const nv_fields& at) {
  return {at.ordered, at.shipped, at.item, at.description, at.price, at.line_amount};
}

int last_line(const nv_block& m) {
  int line = 0;
  for (const field column : main_columns(m.at)) line = std::max(line, column.lines());
  while (line && is_blank(m, line)) --line;
  return line;
}

bool is_blank(const nv_block& m, int line) {
  return std::ranges::all_of(main_columns(m.at), [&](field column) { return column.empty(line); });
}

bool is_in_lines(const nv_block& m) {
  const PWS* task = current_pws();
  const prompt_entry *current = task->entry(task->curprompt), *item = task->entry(m.at.item);
  return current && item && current->group_head == item->group_head;
}

bool refuses_line(const nv_block& m, int line) {
  if (line <= most_lines) return false;
  show_alert(say::remark, "Invoice can't have more than 500 lines");
  // Only a line at the end is removed; one with filled lines below stays.
  if (line >= last_line(m)) remove_line(m, line);
  PWS* task = current_pws();
  task->lower(flag::changed);
  field{task->curprompt}.go(line - 1);
  return true;
}

void insert_line(const nv_block& m, int before) { CreateCoupledLine(cursor_scope(m.at.item).task, before); }
void copy_line(const nv_block& m, int line) { DupCoupledLine(cursor_scope(m.at.item).task, line); }
void remove_line(const nv_block& m, int line) { DeleteCoupledLine(cursor_scope(m.at.item).task, line); }

// Falls back from ordered to shipped, and then to one piece, so the result is never 0.
amount ordered_quantity(const nv_block& m, int line) {
  const amount quantity = m.at.ordered.quantity(line, m.at.shipped.quantity(line));
  return quantity ? quantity : quantity_one;
}

void put_quantities(const nv_block& m, amount quantity, int line) {
  m.at.ordered.put_quantity(quantity, line);
  m.at.shipped.put_quantity(quantity, line);
}

void put_default_account(const nv_block& m, int line) {
  if (m.at.sales_account.link(line)) return;
  // The account of the last line goes before the general default, and an account that is already
  // linked stays.
  const bool has_own = m.last_line_account.account;
  put_line_account(m, m.at.sales_account, has_own ? m.last_line_account : m.default_line_account, line);
}

// The old amount is cleared in every case, even when a busy till line is left at that. Elsewhere a
// busy line is calculated, but the totals are not.
void settle_line(nv_block& m, int line) {
  clear_money(m, m.at.line_amount, line);
  if (m.at_till) return m.line_busy ? void() : settle_till_line(m, line);
  calculate_line(m, line);
  if (!m.line_busy) calculate_totals(m, totals::tax_from_rate);
}

// Items -----------------------------------------------------------------------------------------------------

marks marks_of(const nv_block& m, int line) {
  return {m.at.serial().link(line), m.at.lot().link(line), m.at.location().link(line)};
}

// The field shows the item number and those of its marks, joined by dots: item 100 with serial A7
// reads "100.A7". The links are stored separately, and a mark of 0 clears the one that was there.
void put_item(const nv_block& m, mlDMA item, const marks& of, int line) {
  std::string text = get::number_of(T_ITEM, item);
  for (const mlDMA mark : of.all())
    if (const record_ptr r = get::read(T_AUX, mark))
      text += '.' + text_in(r.get(), inventoryaux::text::number);
  m.at.item.put_linked(text, item, line);
  m.at.serial().put_link(of.serial, line);
  m.at.lot().put_link(of.lot, line);
  m.at.location().put_link(of.location, line);
}

// One of the given bits is enough; they needn't all be set.
bool has_flag(const record_ptr& item, std::uint32_t flags) {
  return fixed_int(item.get(), inventory::fixed::flags) & flags;
}

bool is_kind(const record_ptr& item, std::uint32_t kinds) {
  return fixed_int(item.get(), inventory::fixed::kind) & kinds;
}

mlDMA centre_of(const marks& of) {
  for (const mlDMA mark : of.all())
    if (mark) return occ_value(get::read(T_AUX, mark).get(), inventoryaux::value::centre, 1);
  return 0;
}

// A tool that is sharpened is sold once more each time, so its quantity runs below 0.
std::string times_sharpened(const record_ptr& serial) {
  const amount left = fixed_int(serial.get(), inventoryaux::fixed::quantity) / quantity_one;
  // With 1 in stock this gives 0, with 0 left it gives 1, and at -2 it gives 3.
  return ", Times Sharpened = " + std::to_string(1 - left);
}

void describe_line(const nv_block& m, const record_ptr& item, int line) {
  constexpr std::size_t longest_description = 599;
  std::string text = text_in(item.get(), inventory::text::description);
  // An item without a description leaves the line's text as it is.
  if (text.empty()) return;
  const marks of = marks_of(m, line);
  const std::pair<mlDMA, const char*> named[] = {{of.serial, "SERIAL IN DESCRIPTION"},
                                                 {of.lot, "LOT IN DESCRIPTION"},
                                                 {of.location, "LOCATION IN DESCRIPTION"}};
  for (const auto& [mark, setting] : named) {
    const record_ptr r = get::read(T_AUX, mark);
    if (!r || get::setting_begins(setting, 'N')) continue;
    const std::string words = text_in(r.get(), inventoryaux::text::description);
    text += ", " + (words.empty() ? text_in(r.get(), inventoryaux::text::number) : words);
    if (mark == of.serial && get::global.sharpening) text += times_sharpened(r);
  }
  m.at.description.put(text.substr(0, longest_description), line);
}

void put_issue_cost(const nv_block& m, int line) {
  mlDMA item = m.at.item.link(line);
  marks of = marks_of(m, line);
  // Negative, since the goods go out. The inquiry works on local copies, so the links in the line
  // stay as they are.
  amount quantity = -ordered_quantity(m, line), cost = 0;
  amount price = in_home_currency(m, nv_getup(m, m.at.price.number(line)));
  {
    // The flag is confined to this block, so that it covers the call of invmod and not the notice
    // below.
    const flag_scope inquiry(current_pws(), flag::cost_inquiry);
    invmod(m.posting_mode, &item, &of.serial, &of.lot, &of.location, &quantity, nullptr, nullptr, &cost,
           nullptr, &price, 0);
  }
  if (cost && role_of(m, line) == kit_role::kit) {
    show_notice(
        "Kit has a cost which will NOT be used.\xFE"
        "Cost of individual items will be used.",
        0, 0, 1);
    // The components bring their own costs, so the kit's would be counted twice.
    cost = 0;
  }
  put_home_money(m, m.at.cost, cost, line);
}

// Kits ------------------------------------------------------------------------------------------------------

// The column holds flag letters, and "3" has two meanings: a component that is charged by itself, and a line
// whose cost was typed.
static constexpr std::uint32_t bit_of(kit_role role) { return 1u << (static_cast<char>(role) - '0'); }
// The same bit as the role of a priced component, so only role_of() can tell which of the two is
// meant.
static constexpr std::uint32_t cost_typed = bit_of(kit_role::priced);

static std::uint32_t kit_flags(const nv_block& m, int line) {
  return flags_from_text(m.at.kit.text(line).c_str());
}

static void put_kit_flags(const nv_block& m, std::uint32_t flags, int line) {
  char letters[64];
  m.at.kit.put(flags_to_text(flags, letters), line);
}

kit_role role_of(const nv_block& m, int line) {
  std::uint32_t flags = kit_flags(m, line);
  for (const kit_role role : {kit_role::kit, kit_role::included, kit_role::rolled_up, kit_role::unpriced})
    if (flags & bit_of(role)) return role;
  while (flags == cost_typed && --line > 0) {
    flags = kit_flags(m, line);
    if (flags & bit_of(kit_role::kit) && !m.at.price.number(line)) return kit_role::priced;
  }
  return kit_role::none;
}

void put_role(const nv_block& m, kit_role role, int line) {
  // On a priced component the bit was its role and goes with it; on other lines it marks a typed
  // cost and is kept.
  const std::uint32_t kept = role_of(m, line) == kit_role::priced ? 0 : kit_flags(m, line) & cost_typed;
  put_kit_flags(m, kept | (role == kit_role::none ? 0 : bit_of(role)), line);
}

bool has_typed_cost(const nv_block& m, int line) {
  return kit_flags(m, line) & cost_typed && role_of(m, line) != kit_role::priced;
}

void mark_cost_typed(const nv_block& m, bool typed, int line) {
  // Here the bit is the role: lowering it would take the line out of its kit and cut off the
  // priced ones below.
  if (role_of(m, line) == kit_role::priced) return;
  put_kit_flags(m, (kit_flags(m, line) & ~cost_typed) | (typed ? cost_typed : 0), line);
}

// Relies on the order of kit_role, in which the roles of components come after kit.
bool is_component(const nv_block& m, int line) { return role_of(m, line) > kit_role::kit; }

// Gives 0 if there is no kit above. The lines between aren't checked, so a line outside of kits
// gets the nearest one too.
int kit_above(const nv_block& m, int line) {
  while (--line > 0 && role_of(m, line) != kit_role::kit) {
  }
  return line;
}

// Gives the kit's own line if it has no components.
int last_component(const nv_block& m, int kit) {
  while (is_component(m, kit + 1)) ++kit;
  return kit;
}

// For a line without a role right below a kit or component. It takes the role of the component
// below it; if none follows, its letters are cleared and it stays outside the kit.
void join_kit(const nv_block& m, int line) {
  if (line < 2 || role_of(m, line) != kit_role::none || role_of(m, line - 1) == kit_role::none) return;
  put_role(m, kit_role::priced, line);  // those below are known as such only through an unbroken row
  put_kit_flags(m, is_component(m, line + 1) ? bit_of(role_of(m, line + 1)) : 0, line);
}

// Keys ------------------------------------------------------------------------------------------------------

key_run::key_run(table_slot table, int number)
    : index(get::index_in(table, number)), compared(index ? key_bytes(index_of(index).segments[0]) : 0) {}

key_run::key_run(table_slot table, int number, const std::string& first) : key_run(table, number) {
  start_at(1, first);
}

key_run::key_run(table_slot table, int number, std::uint64_t first) : key_run(table, number) {
  if (index) put_key_number(text(), index, 1, first);
}

void key_run::start_at(int segment, const std::string& from) {
  if (index) put_key_text(text(), index, segment, from.c_str());
}

mlDMA key_run::next() {
  if (!index) return 0;
  // The step overwrites the key, so the first segment is saved to compare with. Once it differs,
  // the index is dropped and later calls give 0 without another step.
  const std::string first(text(), compared);
  const mlDMA found = ixstep(current_database(), index, key, std::exchange(started, true));
  if (found && !first.compare(0, compared, text(), compared)) return found;
  index = nullptr;
  return 0;
}

// Writes the wanted text into a copy of the key and sees whether that changes it, which spares
// reading the record. Ask only after next() has found an entry, as the index is null once the run
// is over.
bool key_run::holds(int segment, const std::string& wanted) const {
  char other[sizeof key];
  std::memcpy(other, key, sizeof key);
  put_key_text(other, index, segment, wanted.c_str());
  return !std::memcmp(other, key, sizeof key);
}

// Pallet tags. An item lists the pallets that hold it, and so does each of its lots, with their quantities. A
// tag typed on a line fills it from the pallet, a line for each lot.
#include "lines.h"
#include "modules/document/long_numbers.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"

namespace {

struct on_pallet {
  mlDMA record = 0;
  amount quantity = 0;
};

on_pallet item_on(const std::string& tag) {
  for (key_run run(T_ITEM, inventory::index::pallet_tag, tag); const mlDMA address = run.next();) {
    const record_ptr item = get::read(T_ITEM, address);
    if (is_same_number(text_in(item.get(), inventory::text::pallet_tags, run.line()), tag))
      return {address, number_in(item.get(), inventory::text::pallet_quantity, run.line()) * quantity_one};
  }
  return {};
}

std::vector<on_pallet> lots_on(const std::string& tag) {
  constexpr std::size_t most_lots = 10;
  std::vector<on_pallet> lots;
  for (key_run run(T_AUX, inventoryaux::index::pallet_tag, tag); lots.size() < most_lots;) {
    const mlDMA address = run.next();
    if (!address) break;
    const record_ptr lot = get::read(T_AUX, address);
    if (is_same_number(text_in(lot.get(), inventoryaux::text::pallet_tags, run.line()), tag))
      lots.push_back(
          {address, number_in(lot.get(), inventoryaux::text::pallet_quantity, run.line()) * quantity_one});
  }
  return lots;
}

// '+' or '-' in the empty field numbers on from the line above, and the last characters of a tag are enough
// where the others are the same as there.
std::string tag_meant(field tags, int line) {
  PWS* task = current_pws();
  const std::string typed = tags.text(line), above = line > 1 ? tags.text(line - 1) : "";
  const int key = task->reqevent == field_event::exit_char ? task->input.exit_key : 0;
  if (typed.empty() && !above.empty() && (key == '+' || key == '-')) {
    char next[30];
    next_number_text(text_copy_max(next, above.c_str(), sizeof next - 2));
    task->reqevent = field_event::enter;
    return next;
  }
  if (typed.empty() || typed.size() >= above.size() || item_on(typed).record) return typed;
  return above.substr(0, above.size() - typed.size()) + typed;
}

// What isn't shipped stays on backorder.
void put_shipped(const nv_block& m, amount quantity, amount backordered, int line) {
  put_quantities(m, quantity, line);
  if (backordered > 0) m.at.ordered.put_quantity(quantity + backordered, line);
}

// The line takes what the lot has. What it lacks then goes onto a copy below, without tag: true. An amount
// that was typed stays what both are charged.
bool take_from_lot(nv_block& m, amount in_lot, int line) {
  const amount charged = m.at.line_amount.number(line);
  const bool is_typed = charged && charged != amount_by_price(m, line);
  const amount wanted = m.at.shipped.quantity(line, in_lot),
               backordered = m.at.ordered.quantity(line, wanted) - wanted;
  const bool suffices = wanted <= in_lot;
  put_shipped(m, std::min(wanted, in_lot), suffices ? backordered : 0, line);
  if (!suffices || !is_typed) settle_line(m, line);
  if (suffices) return false;
  if (line < last_line(m) && is_blank(m, line + 1)) remove_line(m, line + 1);
  copy_line(m, line);
  m.at.columns[0].put("", line + 1);
  put_shipped(m, wanted - in_lot, backordered, line + 1);
  settle_line(m, line + 1);
  if (!is_typed) return true;
  put_money(m, m.at.line_amount, charged - m.at.line_amount.number(line), line + 1);
  calculate_line(m, line + 1);
  calculate_totals(m, totals::tax_from_rate);
  return true;
}

// An item that has come with its pallet: a mark beside the tag tells, which no record keeps.
void take_item_back(nv_block& m, int line) {
  const sale_fields& at = m.at;
  const record_ptr item = get::read(T_ITEM, at.item.link(line));
  if (at.description.text(line) == text_in(item.get(), inventory::text::description))
    at.description.put("", line);
  if (!has_typed_price(m, line)) clear_money(m, at.price, line);
  put_item(m, 0, {}, line);
}

// A wrong tag is typed over. What it has filled in goes with it: the lot, and the lines below for other lots
// and for the rest.
void take_back_pallet(nv_block& m, const std::string& former, int line) {
  const sale_fields& at = m.at;
  const field tags = at.columns[0];
  const mlDMA item = at.item.link(line);
  const std::vector<on_pallet> lots = lots_on(former);
  if (std::ranges::find(lots, at.lot().link(line), &on_pallet::record) == lots.end()) return;
  const auto has_typed_total = [&](int n) { return at.line_amount.number(n) != amount_by_price(m, n); };
  bool is_typed = has_typed_total(line);
  for (bool is_rest = false; !is_rest && at.item.link(line + 1) == item;) {
    is_rest = tags.empty(line + 1) && !marks_of(m, line + 1).any();
    if (!is_rest && tags.text(line + 1) != former) break;
    is_typed = is_typed || has_typed_total(line + 1);
    for (const field quantity : {at.ordered, at.shipped})
      quantity.put_quantity(quantity.quantity(line) + quantity.quantity(line + 1), line);
    put_money(m, at.line_amount, at.line_amount.number(line) + at.line_amount.number(line + 1), line);
    remove_line(m, line + 1);
  }
  put_item(m, item, {}, line);
  if (!is_typed) settle_line(m, line);
  if (tags.link(line) == item) take_item_back(m, line);
}

void stay_in_tags(const nv_block& m, int line) {
  current_pws()->lower(flag::changed);
  m.at.columns[0].go(line);
}

void fill_from_pallet(nv_block& m, const std::string& tag, const on_pallet& item, int line) {
  const std::vector<on_pallet> lots = lots_on(tag);
  amount total = 0;
  for (const on_pallet& lot : lots) total += lot.quantity;
  if (lots.empty()) return void(show_alert(alert::refusal, "Pallet tag has no lot"));
  if (total != item.quantity)
    return void(
        show_alert(alert::refusal, "This pallet tag's lot quantities\rdon't equal its item quantity"));
  if (item.quantity <= 0) return void(show_alert(alert::plain, "Pallet is empty"));

  if (m.at.shipped.empty(line)) put_quantities(m, item.quantity, line);
  if (!m.at.item.link(line)) {
    put_item(m, item.record, {}, line);
    m.at.columns[0].put_link(item.record, line);
    const flag_scope described(current_pws(), flag::keep_description, !m.at.description.empty(line));
    if (m.at.price.empty(line)) price_line(m, line);
  }
  for (const on_pallet& lot : lots) {
    m.at.columns[0].put(tag, line);
    put_item(m, item.record, {.lot = lot.record}, line);
    if (m.at.description.empty(line))
      m.at.description.put(text_in(get::read(T_ITEM, item.record).get(), inventory::text::description), line);
    if (!take_from_lot(m, lot.quantity, line)) break;
    put_item(m, item.record, {}, ++line);
  }
  stay_in_tags(m, line);
}

// The line names its lot already.
void take_own_lot(nv_block& m, const std::string& tag, const on_pallet& item, int line) {
  const std::vector<on_pallet> lots = lots_on(tag);
  const auto own = std::ranges::find(lots, m.at.lot().link(line), &on_pallet::record);
  if (own != lots.end() && item.quantity <= 0)
    show_alert(alert::plain, "Pallet is empty");
  else if (own == lots.end() || own->quantity <= 0)
    show_alert(alert::refusal, "Pallet doesn't contain this lot");
  else if (own->quantity >= item.quantity)
    show_alert(alert::refusal, "Pallet tag has invalid lot quantity");
  else if (take_from_lot(m, own->quantity, line))
    stay_in_tags(m, line + 1);
}

}

int pallet_tag() {
  nv_block& m = invoice_block();
  const PWS* task = current_pws();
  const int line = task->curline;
  if (task->reqevent == field_event::delete_line || is_abandoned()) return 0;
  if (!was_edited() && task->reqevent != field_event::exit_char) return 0;
  const std::string tag = tag_meant(m.at.columns[0], line);
  if (!tag.empty()) document_edited(m);
  if (tag.empty() || !may_change(m)) return 0;
  m.at.columns[0].put(tag, line);
  if (was_edited() && tag != task->before_text) take_back_pallet(m, task->before_text, line);
  const on_pallet item = item_on(tag);
  const mlDMA lines_item = m.at.item.link(line);
  if (!item.record)
    show_alert(alert::plain, "Pallet is empty");
  else if (lines_item && lines_item != item.record)
    show_alert(alert::refusal, "Pallet doesn't contain this item");
  else if (lines_item && m.at.lot().link(line))
    take_own_lot(m, tag, item, line);
  else
    fill_from_pallet(m, tag, item, line);
  return 0;
}

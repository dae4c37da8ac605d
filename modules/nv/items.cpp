// The item of a line: looked up or scanned, priced, and opened into its components when it is a kit.
#include <utility>
#include "customhooks/customhooks.h"
#include "get/items.h"
#include "goods.h"
#include "keyin/keyin.h"
#include "lines.h"
#include "modules/selling/orders.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/nv.h"
#include "till.h"

namespace {

// After the price -------------------------------------------------------------------------------------------

// The lot, or else the location, has less than the line sells. What needs none may lie anywhere.
bool lot_lacks_goods(const nv_block& m, int line) {
  const marks of = marks_of(m, line);
  const mlDMA address = of.lot ? of.lot : of.location;
  const amount sold = m.at.shipped.quantity(line);
  if (!address || m.credit_memo_terms || sold <= 0) return false;
  const record_ptr item = get::read(T_ITEM, m.at.item.link(line)), place = get::read(T_AUX, address);
  // A lot or location whose record can't be read counts as no shortage: a shortage is reported
  // just where there is a count to compare.
  if (!place || !needs_stock(item) || !has_flag(item, inventory::flags::mark_required)) return false;
  // One figure gives goods back and the other uses them up: with a count of 5, 3 from
  // taken_already and 2 from on_other_lines make 6 available, so a line selling 6 passes and one
  // selling 7 lacks goods. A lot is looked for in the lot column, a location in the location
  // column.
  const amount taken = taken_already(m, of.lot ? nv::value::lot : nv::value::location, address) -
                       on_other_lines(m, m.at.shipped, of.lot ? m.at.lot() : m.at.location(), address, line);
  return mark_count(place.get()) + taken < sold;
}

void tell_lacking_lot(const std::string& which = "") {
  show_alert(alert::plain, ("Insufficient quantity of Lot/Location" + which).c_str());
  unhelp();
}
}

// Florists type last how many they sell, and pick further lots then.
void tell_lacking_marks(const nv_block& m, int line) {
  // A warning and no more: the line stands as typed, whereas settle_marks refuses the item for the
  // same shortage.
  if (!refuses_serial(m, line) && !build.by_box && lot_lacks_goods(m, line)) tell_lacking_lot();
}

void tell_lacking_lots(const nv_block& m) {
  if (build.by_box || current_pws()->has(flag::driven)) return;
  std::string lacking;
  for (int line = 1, last = last_line(m); line <= last; ++line)
    if (lot_lacks_goods(m, line)) lacking += '\r' + m.at.item.text(line);
  if (!lacking.empty()) tell_lacking_lot(lacking);
}

// `last` grows with the lines that require_marks adds, so on success the caller's value covers
// them. On false the item at fault has been refused, and the lines behind it haven't been looked
// at.
bool settle_marks(nv_block& m, int first, int& last) {
  for (int line = first; line <= last; ++line) {
    if (refuses_serial(m, line)) {
      refuse(m.item_refused, m.at.item, line);
      return false;
    }
    const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
    if (!has_flag(item, inventory::flags::mark_required)) continue;
    const int before = line;
    if (!marks_of(m, line).any()) {
      if (!require_marks(m, line)) return false;
    } else if (lot_lacks_goods(m, line)) {
      tell_lacking_lot();
      refuse(m.item_refused, m.at.item, line);
      return false;
    }
    last += line - before;
  }
  return true;
}

namespace {

// The field -------------------------------------------------------------------------------------------------

// An item that is scanned once more is counted on its line. A serial number can be sold only once.
int line_scanned_before(const nv_block& m, mlDMA item, const marks& of, int typed_line) {
  if (of.serial) return 0;
  for (int line = 1, last = last_line(m); line <= last; ++line)
    if (line != typed_line && m.at.item.link(line) == item && marks_of(m, line) == of &&
        !is_component(m, line))
      return line;
  return 0;
}

void count_more(nv_block& m, int line, amount more) {
  const amount before = ordered_quantity(m, line);
  // Both columns grow alike, which keeps what is still to be delivered: 5 ordered and 3 shipped
  // become 6 and 4 after one more scan.
  for (const field column : {m.at.ordered, m.at.shipped})
    column.put_quantity(column.quantity(line, quantity_one) + more, line);
  follow_quantity(m, line, before);
  settle_line(m, line);
  m.at.item.go(last_line(m) + 1);
}

// An empty number passes, which is what lets a code such as .123 through to its mark: the part
// before the dot is empty and names no item.
bool has_number(table_slot table, std::initializer_list<int> indexes, const std::string& number) {
  return number.empty() ||
         std::ranges::any_of(indexes, [&](int index) { return get::find_exact(table, index, number); });
}

// A list of what comes close is no help: the next scan would pick from it. A serial number or lot may stand
// behind its item, or alone behind a dot.
bool turns_down_scan(nv_block& m, int line) {
  if (m.at.item.empty(line) || m.at.item.link(line)) return false;
  if (!m.scan_pending && !(m.at_till && get::looks_scanned(m.at.item.text(line)))) return false;
  const std::vector<std::string> code = get::split(m.at.item.text(line), '.');
  const auto is_mark = [](const std::string& number) {
    return has_number(T_AUX, {inventoryaux::index::number, inventoryaux::index::second_number}, number);
  };
  if (has_number(T_ITEM, {inventory::index::number, inventory::index::part_number, inventory::index::word},
                 code[0]) &&
      std::all_of(code.begin() + 1, code.end(), is_mark))
    return false;
  // Lowered here since item_left, which would clear it, isn't reached; left up, the next typed
  // code would be treated as a scan.
  m.scan_pending = false;
  m.at.item.put("", line);
  m.at.item.go(line);
  show_alert(alert::refusal, "No item has the code that was scanned.");
  return true;
}

std::vector<get::sold_goods> sold_before(const nv_block& m) {
  std::vector<get::sold_goods> sold;
  if (!m.working_record) return sold;
  const stock_lines stored(m.working_record);
  for (int n = occ_count_values(m.working_record, nv::value::item); n; --n)
    sold.push_back({occ_value(m.working_record, nv::value::item, n),
                    {.quantity = stored.of(n).taken, .of = marks_of(stored, n)}});
  return sold;
}

void item_left(nv_block& m, int line) {
  constexpr std::uint32_t for_sale = 0x80000000;
  const sale_fields& at = m.at;
  const amount wanted = at.shipped.quantity(line, quantity_one);
  amount quantity = m.credit_memo_terms ? 0 : wanted;
  // Cleared at once, so that none of the early returns below leaves it up for the next item.
  const bool scanned = std::exchange(m.scan_pending, false);
  const mlDMA former = former_item(m, line);
  const get::goods_coming_back counted(sold_before(m));
  const found_item found = look_up_item(m, for_sale | (m.at_till ? look_up::no_box : 0), quantity, line);
  if constexpr (build.by_box)
    if (!found.item) drop_box(m, line);
  if (!found.item) return;
  if constexpr (build.by_box)
    if (takes_box(m, found, former, line)) return;
  // Scans are merged, but an item typed twice keeps two lines. The new line is emptied first, and
  // removed if it is the last; then count_more gets `wanted`, not `quantity`, which starts at 0
  // under credit memo terms.
  if (const int before = scanned ? line_scanned_before(m, found.address, found.of, line) : 0) {
    for (const field column : {at.item, at.ordered, at.shipped}) column.put("", line);
    if (line >= last_line(m)) remove_line(m, line);
    current_pws()->lower(flag::changed);
    return count_more(m, before, wanted);
  }
  if (at.ordered.empty(line) && at.shipped.empty(line)) put_quantities(m, quantity_one, line);
  // The lookup may settle for another quantity: if 10 were wanted and it leaves 4, then 4 are
  // shipped and the ordered column stays. A 0, with which credit memos start, changes nothing.
  if (quantity > 0 && quantity != wanted) at.shipped.put_quantity(quantity, line);
  int last = sell_item(m, found, former, line);
  if (!settle_marks(m, line, last)) return;
  if (build.by_box && !m.at_till) return at.ordered.go(line);  // the goods are typed first, then how many
  place_cursor(m, found.item, line, last);
  if constexpr (build.by_box) share_out_category(m, line);
}

}

int sell_item(nv_block& m, const found_item& found, mlDMA former, int line) {
  if (former != found.address) leave_credited_line(m, line);
  if constexpr (build.by_box) follow_grower(m, former, found.address, line);
  const int last = take_item(m, found, line);
  const mlDMA meant = !former && order_waits_for(m, found.address) ? refused_item : former;
  // Called on its own line so that it runs in any case; as the right side of the || below it would
  // be skipped whenever charge_as_misnamed says yes.
  const bool is_agreed = charge_agreed_item(m, meant, m.own.order.link(), line);
  if (charge_as_misnamed(m, former, line) || is_agreed) {
    if (m.at_till) line_changed(m, line);
    charge_share_of_order(m, line);
    calculate_totals(m, totals::tax_from_rate);
  }
  return last;
}

bool require_marks(nv_block& m, int& line) {
  const int first = line;
  redisplay();
  if (!pick_marks(m, line)) {
    show_alert(alert::refusal, "Auxiliary record required");
    refuse(m.item_refused, m.at.item, line);
    return false;
  }
  // pick_marks may have spread the item over several lines and left `line` on the last, so each
  // from the first to there gets its cost before the totals are made.
  for (int n = first; n <= line; ++n) put_issue_cost(m, n);
  calculate_totals(m, totals::cost_only);
  return true;
}

// A line may have come without any: from a pallet that had too little, or while another was refused. What a
// stored line has gone without stays as it is.
bool marks_are_named(const nv_block& m) {
  mlDMA needs_none = 0;  // the last item that was read: a long invoice may have it on each line
  for (int line = 1, last = last_line(m); line <= last; ++line) {
    const mlDMA item = m.at.item.link(line);
    if (!item || item == needs_none || marks_of(m, line).any() ||
        !m.at.shipped.quantity(line, quantity_one) ||
        occ_value(m.working_record, nv::value::item, line) == item)
      continue;
    if (has_flag(get::read(T_ITEM, item), inventory::flags::mark_required))
      return refuse_filing("Auxiliary record required", m.at.item, line);
    // Just the latest such item is remembered: for items A, A, B, A the record of A is read twice.
    needs_none = item;
  }
  return true;
}

int inventory_field() {
  if (is_firm("ZEMLOT") && has_hook("inventory_nv_zemlot")) return run_hook("inventory_nv_zemlot");
  nv_block& m = invoice_block();
  PWS* task = current_pws();
  const int line = task->curline;
  if (task->reqevent == field_event::delete_line) return quantity_field();
  if (!may_use_items(m)) return 0;
  if (scanner_lead_typed()) {
    // This is just the lead; the code itself follows in the field. scan_pending carries the fact
    // to item_left, and a line that has an item already sends the scan to a new one below the
    // last.
    m.scan_pending = true;
    m.at.item.go(m.at.item.link(line) ? last_line(m) + 1 : line);
    return 0;
  }
  if (item_typed(m, line) && !turns_down_scan(m, line)) {
    item_left(m, line);
    sum_up_hidden_lines(m);
  }
  if constexpr (build.by_box) number_boxes(m);
  return 0;
}

/*
 * Sets item cards back for a while to the cost or the components of an earlier day, and restores
 * them afterwards. Both guards work alike: the constructor notes today's state in `today` and
 * writes the old one to the card, and the destructor writes back what was noted. Whatever moves
 * goods in between reads the cards as usual and so finds the old state. An empty `today` means
 * that nothing was changed and nothing is restored.
 */
#include "as_then.h"

#include <algorithm>
#include <iterator>

#include "get/taken_goods.h"
#include "modules/document/told_costs.h"
#include "stored_lines.h"
#include "tables/inventory.h"

// So many of an item, in goods that lie in stock themselves.
static void count_pieces(int db, mlDMA item, amount count, std::map<mlDMA, amount>& all, int depth = 0) {
  constexpr int deepest = 20;  // one that holds itself would never end
  const record_ptr r = read_of(db, T_ITEM, item);
  if (!r || depth > deepest) return;
  if (!has_flag(r, inventory::flags::no_stock)) {
    all[item] += count;
    return;
  }
  // Counts multiply on the way down. Two sets of three kits with four screws each are six kits and
  // 24 screws, and just the screws get into `all`. The first missing component ends the list.
  for (int n = 1; const mlDMA part = occ_value(r.get(), inventory::value::components, n); ++n)
    count_pieces(
        db, part,
        scaled_product(number_in(r.get(), inventory::text::component_quantity, n), count, quantity_one), all,
        depth + 1);
}

// An item without stock and without components, such as a service, adds nothing. set_of_then
// recognizes services by that.
void add_pieces(int db, mlDMA item, std::set<mlDMA>& all) {
  std::map<mlDMA, amount> pieces;
  count_pieces(db, item, quantity_one, pieces);
  for (const auto& [piece, count] : pieces) all.insert(piece);
}

void say_cost(int db, mlDMA address, amount cost) {
  record_ptr item = lock_of(db, T_ITEM, address);
  // An unchanged cost is not written, so restoring many items costs little where nothing differs.
  if (!item || fixed_int(item.get(), inventory::fixed::standard_cost) == cost) return;
  put_fixed_int(item.get(), inventory::fixed::standard_cost, cost);
  rcwrtd(db, item);
}

// The card of a set tells what the last one has cost that moved: those of the document say nothing there
// where another one has moved some since.
static std::set<mlDMA> sets_moved_since(const filing& f, amount arrival) {
  const int db = f.notes.database, item = f.notes.kind->lines.goods[0];
  std::set<mlDMA> sets;
  // last_with walks through whole tables, so a set found once isn't looked up again. The document
  // itself doesn't count as a later one, as its arrival is equal and not greater.
  for (int line = occ_count_values(f.record.get(), item); line; --line) {
    const mlDMA address = occ_value(f.record.get(), item, line);
    if (!sets.contains(address) && has_flag(read_of(db, T_ITEM, address), inventory::flags::no_stock) &&
        last_with(db, address).arrival > arrival)
      sets.insert(address);
  }
  return sets;
}

costs_of_then::costs_of_then(const filing& stored, const std::set<mlDMA>& items) : db(stored.notes.database) {
  const amount arrival = stored.refiling() ? arrival_of(stored.old_record.get()) : 0;
  if (!arrival) return;
  // The cost of these sets is noted but not changed. The document's movement may overwrite it, and
  // the destructor then puts back what the later one had told.
  for (const mlDMA set : sets_moved_since(stored, arrival))
    today[set] = fixed_int(read_of(db, T_ITEM, set).get(), inventory::fixed::standard_cost);
  for (const mlDMA address : items) {
    const record_ptr item = read_of(db, T_ITEM, address);
    today[address] = fixed_int(item.get(), inventory::fixed::standard_cost);
    // One less than the arrival gives the cost known just before the document came, without what
    // it has told itself.
    say_cost(db, address, cost_at(item.get(), arrival - 1));
  }
}

costs_of_then::~costs_of_then() {
  for (const auto& [address, cost] : today) say_cost(db, address, cost);
}

static set_of_then::parts parts_of(const record_buffer* set) {
  set_of_then::parts all;
  for (int n = 1; const mlDMA part = occ_value(set, inventory::value::components, n); ++n)
    all.emplace_back(part, number_in(set, inventory::text::component_quantity, n));
  return all;
}

static void put_parts(int db, mlDMA set, const set_of_then::parts& all) {
  record_ptr r = lock_of(db, T_ITEM, set);
  if (!r) return;
  // The old list is emptied first. Otherwise a shorter one would leave the last old components
  // standing behind it.
  occ_put_value(r.get(), inventory::value::components, 0, 0);
  occ_put_text(r.get(), inventory::text::component_quantity, 0, "");
  for (int n = 1; const auto& [part, count] : all) {
    occ_put_value(r.get(), inventory::value::components, n, part);
    put_number_in(r.get(), inventory::text::component_quantity, n++, count);
  }
  rcwrtd(db, r);
}

// Services among them have moved no stock, and are as they are today.
set_of_then::set_of_then(mlDMA of, const record_buffer* document, int line)
    : db(document ? document->database : 0), set(of) {
  const document_fields* const at = set ? fields_of(document) : nullptr;
  if (!at) return;
  if (occ_value(document, at->item, line) != set) line = occ_locate_value(document, at->item, set);
  const get::removal moved = get::removal_in(line ? text_in(document, at->taken, line) : "");
  // If the line has moved the set under its own number, it lay in stock itself then, and there are
  // no parts to go back to.
  if (moved.empty() || std::ranges::count(moved, set, &get::taken_goods::item)) return;
  // A line that takes goods out has a negative quantity, while its removal counts them as
  // positive, hence the sign.
  const amount sets = -stored_lines(document, *at).quantity(line);
  std::map<mlDMA, amount> then, now;
  for (const get::taken_goods& goods : moved)
    for (const get::stock_entry& part : goods.parts) then[goods.item] += part.quantity;
  count_pieces(db, set, sets, now);
  // No sets would mean a division by zero below. If today's components would have moved the same
  // goods, the card can stay as it is.
  if (!sets || then == now) return;
  // From the whole line to one set: six screws that went with two sets are three in each.
  for (auto& [item, quantity] : then) quantity = scaled_product(quantity, quantity_one, sets);
  today = parts_of(read_of(db, T_ITEM, set).get());
  parts all(then.begin(), then.end());
  std::ranges::copy_if(today, std::back_inserter(all), [&](const auto& part) {
    std::set<mlDMA> pieces;
    add_pieces(db, part.first, pieces);
    return pieces.empty();
  });
  put_parts(db, set, all);
}

set_of_then::~set_of_then() {
  if (!today.empty()) put_parts(db, set, today);
}

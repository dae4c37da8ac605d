// Master records by their numbers, and one after the other.
#include "links.h"
#include "tables/ar.h"
#include "tables/inventoryaux.h"
#include "tables/lot.h"
#include "tables/statement_form.h"

// mark_of_item and text_of_link use item_link for either table, which works only while both keep
// the item under the same field number.
static_assert(item_link == inventoryaux::value::items && item_link == lot::value::variety);

namespace {

// Copies share the index opened for statement forms, which is released with the last of them. Own
// has to be declared before index, whose start value depends on it.
struct number_key {
  std::shared_ptr<mem_block> own;  // of a table that isn't kept at hand
  index_handle index;
  std::uint8_t bytes[most_key_bytes + 8] = {};

  number_key(int db, table_slot slot, const std::string& number)
      : own(slot == T_STATEMENT_FORM ? ixopen(db, table_number(db, slot), 1) : nullptr, rcdmp),
        index(own                        ? own.get()
              : slot == T_STATEMENT_FORM ? nullptr
                                         : table_index(db, slot, 1)) {
    if (index) put_key_text(bytes, index, 1, number.c_str());
  }
  // Compares the first segment alone, since what follows in the key differs between records with
  // the same number.
  bool same_number(const number_key& other) const {
    return !std::memcmp(bytes, other.bytes, key_bytes(index_of(index).segments[0]));
  }
};

bool is_of_kind(int db, const master_kind& kind, mlDMA address) {
  if (!kind.part_link) return true;
  const record_ptr name(rcred(db, address));
  return occ_value(name.get(), kind.part_link, 1);
}

// The same serial number may exist for several items, so of all records with that number the one
// linked to this item is taken. Zero if there is none.
mlDMA mark_of_item(int db, table_slot slot, const std::string& item, const std::string& number) {
  const std::vector<mlDMA> items = records_numbered(db, T_ITEM, item);
  if (items.empty()) return 0;
  for (const mlDMA address : records_numbered(db, slot, number))
    if (const record_ptr r{rcred(db, address)}; occ_locate_value(r.get(), item_link, items[0])) return address;
  return 0;
}

}

// Statement forms have no slot among the tables kept at hand and are asked for separately.
int table_number(int db, table_slot slot) {
  if (slot == T_STATEMENT_FORM) return dadfil(db, statement_form::table);
  return get_global_record()->tables[slot][db].number;
}

std::string number_of(int db, table_slot slot, mlDMA address) {
  const record_ptr r(rcredf(db, address, table_number(db, slot)));
  return text_in(r.get(), number_field);
}

std::string text_of_link(int db, table_slot slot, mlDMA address) {
  const std::string number = number_of(db, slot, address);
  if (slot != T_LOT || number.empty()) return number;
  // Gives item and number as in CHAIR.17, the form that find_master takes apart at the first dot.
  return number_of(db, T_ITEM, occ_value(record_ptr(rcred(db, address)).get(), item_link, 1)) + '.' + number;
}

// Those whose numbers only begin alike have the same key, where that is shorter than a number may be.
std::vector<mlDMA> records_numbered(int db, table_slot slot, const std::string& number) {
  const number_key wanted(db, slot, number);
  std::vector<mlDMA> found;
  if (!wanted.index || number.empty()) return found;
  // If the number is longer than the key, equal keys prove nothing, and the full numbers are
  // compared regardless of case. The walk moves key along, so wanted stays as the measure.
  const bool is_cut = static_cast<int>(number.size()) > key_bytes(index_of(wanted.index).segments[0]);
  number_key key = wanted;
  for (mlDMA at = ixstep(db, key.index, key.bytes, 0); at && key.same_number(wanted);
       at = ixstep(db, key.index, key.bytes, 1))
    if (!is_cut || in_capitals(number_of(db, slot, at)) == in_capitals(number)) found.push_back(at);
  return found;
}

mlDMA find_master(int db, const master_kind& kind, const std::string& key) {
  if (const std::size_t dot = key.find('.'); is_numbered_by_item(kind.table) && dot != std::string::npos)
    return mark_of_item(db, kind.table, key.substr(0, dot), key.substr(dot + 1));
  const std::vector<mlDMA> found = records_numbered(db, kind.table, key);
  return found.empty() ? 0 : found[0];
}

// Leads from a customer, vendor or employee to the name behind it. A record of any other table
// than the wanted one gives zero.
mlDMA master_at(int db, const master_kind& kind, mlDMA any) {
  const record_ptr r(rcred(db, any));
  if (!r) return 0;
  const auto is_in = [&](table_slot slot) { return head_of(r.get())->file == table_number(db, slot); };
  if (is_in(kind.table)) return any;
  if (kind.table != T_NAME || !(is_in(T_CUSTOMER) || is_in(T_VENDOR) || is_in(T_EMPLOYEE))) return 0;
  return occ_value(r.get(), ar::value::name, 1);
}

// Starts at a record if there is one, else at a typed key, and passes over names that aren't of
// this kind. Zero means that the end was reached.
mlDMA step_master(int db, const master_kind& kind, mlDMA from, const std::string& key, int direction) {
  const number_key start(db, kind.table, from ? number_of(db, kind.table, from) : key);
  if (!start.index) return 0;
  number_key k = start;
  mlDMA at = from ? ixstep(db, k.index, k.bytes, 0) : 0;
  while (at && at != from && k.same_number(start))  // serial numbers of several items may be the same
    at = ixstep(db, k.index, k.bytes, 1);
  // If the record wasn't found among those with its number, the walk has moved the key too far, so
  // it is set back. Going forward then begins with the first at or after the key, which must not
  // be skipped.
  const bool stands_on_it = from && at == from;
  if (!stands_on_it) k = start;
  at = ixstep(db, k.index, k.bytes, direction > 0 && !stands_on_it ? 0 : direction);
  while (at && !is_of_kind(db, kind, at)) at = ixstep(db, k.index, k.bytes, direction);
  return at;
}

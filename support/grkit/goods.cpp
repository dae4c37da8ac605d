/*
 * Finds the records behind a lot or a variety and answers from them. record() is the root:
 * parent() and variety() follow its links, and the questions about text, unit, class and number go
 * through these three. What was read stays in mutable members, which const methods fill, so a
 * pointer to a record read here lives no longer than the object. account_of searches the same
 * chain for an account.
 */
#include "goods.h"

#include "global_record.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "tables/variety.h"

namespace {
bool belongs_to(const record_buffer* r, table_slot table) {
  return r && head_of(r)->file == get_global_record()->tables[table][r->database].number;
}

// An address may lead to a record of another table. That one is dropped, so the result is either
// of the table asked for or empty.
record_ptr linked(const record_buffer* from, int field, table_slot table) {
  const mlDMA address = from ? occ_value(from, field, 1) : 0;
  record_ptr r(address ? rcred(from->database, address) : nullptr);
  if (!belongs_to(r.get(), table)) r.reset();
  return r;
}
}

const record_buffer* seed_goods::record() const {
  if (given) return given;
  // Filled even when nothing is found: a null inside counts as read, so a missing record isn't
  // looked for again.
  if (!own) own.emplace(address ? rcred(db, address) : nullptr);
  return own->get();
}

bool seed_goods::is_lot() const { return belongs_to(record(), T_LOT); }

const record_buffer* seed_goods::parent() const {
  if (!behind_lot) behind_lot = is_lot() ? linked(record(), lot::value::parent, T_LOT) : nullptr;
  return behind_lot->get();
}

const record_buffer* seed_goods::variety() const {
  if (!behind_variety) {
    record_ptr of_lot = is_lot() ? linked(record(), lot::value::variety, T_ITEM) : nullptr;
    const record_buffer* named = is_lot() ? of_lot.get() : record();
    record_ptr master = linked(named, variety::value::master, T_ITEM);
    behind_variety = master ? std::move(master) : std::move(of_lot);
  }
  // For a lot of substitute S with master M this is M, for a lot of plain variety P it is P. A
  // variety without a master leaves it empty and stands for itself; a lot whose variety can't be
  // read has none.
  if (*behind_variety) return behind_variety->get();
  return is_lot() ? nullptr : record();
}

std::string seed_goods::text(int field, int line) const {
  if (!is_lot()) return "";
  // Decided line by line, and one step up at most: the parent's own parent isn't asked.
  const std::string own_text = text_in(record(), field, line);
  return own_text.empty() ? text_in(parent(), field, line) : own_text;
}

std::string seed_goods::variety_text(int field, int line) const { return text_in(variety(), field, line); }

std::string seed_goods::unit() const { return is_lot() ? lot_unit(record()) : variety_unit(variety()); }

bool seed_goods::has_class(const char* classes) const {
  return list_shares_item(occ_text(variety(), variety::text::classes, 1), classes);
}

bool seed_goods::has_status(const char* codes) const {
  return is_lot() && list_shares_item(occ_text(record(), lot::text::status, 1), codes);
}

std::string seed_goods::number() const {
  const std::string of_variety = variety_text(variety::text::number);
  return is_lot() ? of_variety + "." + text_in(record(), lot::text::number) : of_variety;
}

composite_account account_of(const seed_goods& goods, int place_on_lot, int place_on_variety) {
  const auto account_at = [](const record_buffer* r, int accounts, int centres, int place) {
    return composite_account{occ_value(r, accounts, place), {occ_value(r, centres, place)}};
  };
  composite_account a;
  // The lot goes before its parent. The centre comes from the same record as the account, so the
  // two are never mixed from different places.
  for (const record_buffer* r : {goods.is_lot() ? goods.record() : nullptr, goods.parent()})
    if (!a.account) a = account_at(r, lot::value::accounts, lot::value::account_centre, place_on_lot);
  if (!a.account)
    a = account_at(goods.variety(), variety::value::accounts, variety::value::account_centre,
                   place_on_variety);
  return a;
}

std::string variety_unit(const record_buffer* variety) {
  const std::string unit = text_in(variety, variety::text::unit);
  return unit.empty() ? "L" : unit;
}

std::string lot_unit(const record_buffer* lot) {
  const std::string unit = text_in(lot, lot::text::unit);
  return unit.empty() ? "L" : unit;
}

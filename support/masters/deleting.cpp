// A master record goes only when nothing refers to it.
#include <utility>
#include "bookkit/bookkit.h"
#include "links.h"
#include "pws.h"
#include "tables/ar.h"
#include "tables/dd.h"
#include "tables/defaults.h"
#include "tables/ee.h"
#include "tables/name.h"
#include "tables/variety.h"

namespace {

// What belongs to a name doesn't count as referring to it.
std::vector<mlDMA> own_records(int db, const record_buffer* r) {
  // The record itself must come first, as first_found compares own[0] with the settings. For a
  // name its parts follow, so more than 2 entries mean that it has another part besides the one to
  // be deleted.
  std::vector<mlDMA> own{head_of(r)->address};
  if (head_of(r)->file == table_number(db, T_NAME))
    for (const int link : {name::value::customer, name::value::vendor, name::value::employee})
      if (const mlDMA part = occ_value(r, link, 1)) own.push_back(part);
  // A variety lists its lots, and a master its substitutes.
  if (head_of(r)->file == table_number(db, T_LOT)) own.push_back(occ_value(r, item_link, 1));
  // A link that isn't set adds 0 to the list, which does no harm: chains end at 0, and log entries
  // without an address are skipped.
  if (seed_mode() && head_of(r)->file == table_number(db, T_ITEM))
    own.push_back(occ_value(r, variety::value::master, 1));
  return own;
}

std::string in_words(int db, const record_buffer* r) {
  constexpr struct {
    table_slot slot;
    const char* noun;
  } nouns[] = {{T_CUSTOMER, "customer"},
               {T_VENDOR, "vendor"},
               {T_EMPLOYEE, "employee"},
               {T_USER, "user"},
               {T_GL, "account"},
               {T_JOB, "job"},
               {T_ITEM, "item"},
               {T_INVOICE, "invoice"},
               {T_AUX, "serial number, lot or location"},
               {T_LOT, "lot"}};
  const int table = head_of(r)->file;
  if (table == table_number(db, T_TJ)) return "the journal";
  // Customers and vendors are called by the code of their name, which is found through their link
  // to it.
  const bool has_name = table == table_number(db, T_CUSTOMER) || table == table_number(db, T_VENDOR);
  const std::string number =
      has_name ? number_of(db, T_NAME, occ_value(r, ar::value::name, 1)) : text_in(r, number_field);
  for (const auto& known : nouns)
    if (table == table_number(db, known.slot)) return known.noun + (" " + number);
  return "document " + number;
}

// Looks for a record that refers to another. All values are looked at, not only those that a definition calls
// links: better to keep a record too many. The change log only tells of what has been.
//
// A second search reads, of documents, only those that were made since the first, or that the change log has
// met since: stations go on filing during the long one, and wait for the short one. Of all other tables,
// which are small, it reads every record again.
struct reference_search {
  // Tables are read by number up to this one; one more element than that lets the number be the
  // index.
  static constexpr int most_tables = 128, tax_places = 21;
  int db;
  table_slot slot;
  std::string number;  // "": it stays, and only ceases to be a customer, for instance
  // Records in `own` may refer to the targets without keeping them; any other record that holds a
  // target's address does keep it.
  std::vector<mlDMA> own, targets;
  // Where the last search began in each table and in the change log. 0 means not searched yet, so
  // the whole chain is read.
  mlDMA newest_read[most_tables + 1] = {}, newest_change = 0;
  bool is_second = false;

  bool refers(const record_buffer* r) const {
    // A record that could not be read refers to nothing.
    return r && std::ranges::any_of(targets, [r](mlDMA target) { return holds_value(r, target); });
  }

  bool is_of_documents(int table) const {
    // A table may stand here only if changes to its older records get into the change log.
    // Otherwise the second search would miss a reference that was added to one of them.
    constexpr table_slot logged[] = {T_ORDER, T_SEED_ORDER, T_INVOICE, T_SEED_INVOICE, T_BQ,
                                     T_VB,    T_TJ,         T_JN,      T_CD,           T_CR,
                                     T_PY,    T_TICKET,     T_PROCESS, T_SCHEDULE,     T_AGRONOTE};
    return std::ranges::any_of(logged, [&](table_slot of) { return table_number(db, of) == table; });
  }

  std::string found_in_changes() {
    // The newest entry is noted before any table is read, so changes made during the long search
    // lie behind this mark and are met by the second one.
    const mlDMA newest = mlfirst(db, table_number(db, T_AUDIT)), known = std::exchange(newest_change, newest);
    // The first search only sets the mark, since it reads all the records anyway.
    if (!std::exchange(is_second, true)) return "";
    for (mlDMA at = newest; at && at != known; at = mlget(db, at, 1)) {
      const record_ptr entry(rcred(db, at));
      const mlDMA changed = occ_value(entry.get(), ee::value::changed, 1);
      if (!changed || std::ranges::count(own, changed)) continue;
      const flag_scope quiet(current_pws(), flag::quiet);  // it may be gone
      if (const record_ptr r{rcred(db, changed)}; refers(r.get())) return in_words(db, r.get());
    }
    return "";
  }

  std::string first_found() {
    const global_record& global = *get_global_record();
    if (const std::string who = found_in_changes(); !who.empty()) return who;
    // The global record holds these two by address, and not in a table that is searched below.
    if (own[0] == global.default_centre || own[0] == global.default_location) return "the settings";
    if (const std::string who = found_in_settings(db, slot, number); !who.empty()) return who;
    if (refers(record_ptr(rcone(db, defaults::record)).get())) return "the System Defaults";
    if (refers(record_ptr(rcone(db, tax_places)).get())) return "a tax place";
    for (int table = dd::table + 1; table <= most_tables; ++table) {
      if (table == table_number(db, T_AUDIT)) continue;
      // Chains run from the newest record to older ones. If the first search began at record C and
      // D and E have come since, the second reads E and D and stops at C. For other tables `known`
      // is 0, and it runs to the end.
      const mlDMA newest = mlfirst(db, table), known = is_of_documents(table) ? newest_read[table] : 0;
      for (mlDMA at = newest; at && at != known; at = mlget(db, at, 1)) {
        if (std::ranges::count(own, at)) continue;
        if (const record_ptr r{rcred(db, at)}; refers(r.get())) return in_words(db, r.get());
      }
      // This is the newest from before the loop: a record made while it ran is left to the second
      // search, not lost.
      newest_read[table] = newest;
    }
    return "";
  }
};

card_result must_stay(const master_kind& kind, const record_buffer* record, const std::string& because) {
  // The advice is given only for kinds whose card has such a field.
  const bool may_rest = std::ranges::count(kind.fields, std::string_view("DORMANT"), &master_field::label);
  return refusal(text_in(record, number_field) + " can't be deleted: " + because +
                 (may_rest ? ".\rMark it as dormant instead." : "."));
}

card_result delete_locked(int db, const master_kind& kind, mlDMA address, reference_search& search) {
  // What delete_master has checked without locks may have changed since, so all of it is checked
  // again now that the record and its part are locked.
  record_ptr record(rcredlf(db, address, table_number(db, kind.table)));
  if (!record) return {};
  record_ptr part(kind.part_link ? rcredl(db, occ_value(record.get(), kind.part_link, 1)) : nullptr);
  if (kind.part_link && !part) return {};
  if (const char* why = kind.in_use(record.get(), part.get())) return must_stay(kind, record.get(), why);
  // The same search object as before, with its marks, makes this the short search.
  if (const std::string who = search.first_found(); !who.empty())
    return must_stay(kind, record.get(), "it is used by " + who);

  // Read before anything is changed, as follow needs the record as it was.
  const record_ptr stored(kind.follow ? rcred(db, address) : nullptr);
  if (stored && kind.logged_as) log_change(stored.get(), nullptr, kind.logged_as, ee::action::deleted);
  const bool name_stays = part && own_records(db, record.get()).size() > 2;
  if (part && name_stays) {
    // Occurrence 0 removes the link altogether. The name must not go on leading to a part that is
    // deleted below.
    occ_put_value(record.get(), kind.part_link, 0, 0);
    mark_kinds_of_name(record.get());
  }
  // A name that has other parts is written back without this one; otherwise it's deleted along
  // with its part.
  if (part && name_stays ? !rcwrtd(db, record) : !rcdel(db, record)) return {};
  // An address of 0 in place of a new one tells that the record is gone.
  if (stored && !kind.follow(db, stored.get(), 0)) return {};
  return !part || rcdel(db, part) ? card_result{address} : card_result{};
}

}

card_result delete_master(int db, const master_kind& kind, mlDMA address) {
  const record_ptr record(rcredf(db, address, table_number(db, kind.table)));
  if (!record) return refusal("Somebody else has deleted it already.");
  const record_ptr part(kind.part_link ? rcred(db, occ_value(record.get(), kind.part_link, 1)) : nullptr);
  if (kind.part_link && !part) return refusal(std::string("This name is no ") + kind.noun + ".");
  if (const char* why = kind.in_use(record.get(), part.get())) return must_stay(kind, record.get(), why);
  const std::vector<mlDMA> own = own_records(db, record.get());
  const bool name_stays = part && own.size() > 2;
  // With an empty number the settings aren't searched for the name's code when the name itself
  // stays.
  reference_search search{
      db, kind.table, name_stays ? "" : text_in(record.get(), number_field), own, {address}};
  if (part) search.targets.push_back(head_of(part.get())->address);  // paychecks name the employee's record
  // The long search runs before the deletion begins, without a lock on the record, so others can
  // go on working.
  if (const std::string who = search.first_found(); !who.empty())
    return must_stay(kind, record.get(), "it is used by " + who);
  card_result result;
  // The address is the sign of success here as well. It's cleared when the deletion as a whole
  // failed, even if delete_locked had come to its end.
  if (!all_or_nothing(db, [&] { return (result = delete_locked(db, kind, address, search)).address != 0; }))
    result.address = 0;
  return result;
}

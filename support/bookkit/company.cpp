// A company's tables, its System Defaults and its open period.
#include "company.h"
#include <utility>
#include "alerts/alerts.h"
#include "bookkit.h"
#include "dataset/dataset.h"
#include "period.h"
#include "platform/files.h"
#include "pws.h"
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/defaults.h"
#include "tables/emp.h"
#include "tables/name.h"
#include "tables/tj.h"

// Bound while the program's statics are set up, so get_global_record must already work before main
// begins.
static global_record& global = *get_global_record();

int database_or_current(int database) { return database > 0 ? database : current_database(); }

int company_table(int database, table_slot slot, const char* name) {
  // A number kept in the global record saves the lookup by name; 0 there means that the table
  // isn't among those at hand.
  const int kept = global.tables[slot][database_or_current(database)].number;
  return kept ? kept : dadfil(database, name);
}

// Borrows the index that the global record already holds, or else opens one. Only an opened one
// goes into `own` and is closed with the scope; a borrowed handle stays open for its other users.
company_index::company_index(int database, table_slot slot, const char* table, int number)
    : handle(global.tables[slot][database_or_current(database)].index[number]) {
  if (handle) return;
  if (const int file = company_table(database, slot, table))
    own.reset(ixopen(database_or_current(database), file, number));
  handle = own.get();
}

record_ptr lock_company_record(int database, int n) {
  PWS* const task = current_pws();
  const auto wanted = static_cast<std::uint16_t>(database_or_current(database));
  // The task is moved to the wanted database just for the call that locks the record, and put back
  // before anything else runs in it.
  const std::uint16_t own = std::exchange(task->task_database, wanted);
  record_ptr r(rconel(wanted, n));
  task->task_database = own;
  return r;
}

// Records

std::uint16_t record_file(const record_buffer* record) {
  return is_valid(record) && record->record ? head_of(record)->file : 0;
}

int record_is_kind(std::uint64_t address, const record_buffer* record, const char* kind) {
  // With a record given, its own file decides and `address` isn't looked at. The address counts
  // only when `record` is null.
  if (!kind || !*kind || (record ? !record_file(record) : !address)) return 0;
  const flag_scope quiet(current_pws(), flag::quiet);
  const char* table =
      record ? dadname(record->database, record_file(record), false) : dadname(0, address, true);
  return !text_compare_nocase(table, kind);
}

// Those who may see an employee stand among the search names of his name.
bool lists_user(int database, mlDMA address) {
  const record_ptr person(rcred(database, address));
  // With nobody signed on the name is empty and must match no entry, not even an empty one.
  if (!person || !*global.user_name) return false;
  for (const char* user = occ_text(person.get(), name::text::search_names, 1); user; user = list_next(user))
    if (!text_compare_nocase(user, global.user_name)) return true;
  return false;
}

int user_may_access(std::uint64_t employee) {
  const flag_scope quiet(current_pws(), flag::quiet);
  // The right is asked first, as it settles the matter without reading a record. Otherwise the way
  // leads from the employee's record to his name record, whose search names lists_user goes
  // through.
  if (user_has_right(area::administrator | area::station_setup, 0, may::special)) return 1;
  const record_ptr details(rcred(0, employee));
  return lists_user(0, occ_value(details.get(), emp::value::name, 1));
}

// System Defaults

static bool change_defaults(int database, const std::function<void(record_buffer*)>& change) {
  // The record is locked from reading to writing, so two stations changing different settings
  // don't undo each other's. `change` runs within that lock and should be short.
  record_ptr r(rconel(database, defaults::record));
  if (!r) return false;
  change(r.get());
  return rcwrtd(database, r) != 0;
}

std::string default_text(int database, int place) {
  // The password's place reads as empty here, and put_default_text refuses to write it; it has
  // functions of its own.
  if (place == defaults::settings::supervisor_password) return {};
  return text_in(record_ptr(rcone(database, defaults::record)).get(), defaults::text::settings, place);
}

std::string company_family(int database) { return default_text(database, defaults::settings::family); }
bool floral_mode() { return get_global_record()->seed_mode & 0x20; }
bool is_seed_company(int database) { return company_family(database) == "seed"; }

bool is_of_other_family(int database) {
  const flag_scope quiet(current_pws(), flag::quiet);
  const bool is_company = record_ptr(rcone(database, defaults::record)) != nullptr;
  // A database without the defaults record is no company and belongs to no other family. Otherwise
  // the two must agree: a seed company on a station with seed_mode() gives false.
  return is_company && is_seed_company(database) != (seed_mode() != 0);
}

bool put_default_text(int database, int place, const char* text) {
  return place > 0 && place != defaults::settings::supervisor_password &&
         change_defaults(database,
                         [&](record_buffer* r) { occ_put_text2(r, defaults::text::settings, place, text); });
}

bool put_default_account(int database, int place, std::uint64_t account, std::uint64_t centre) {
  return change_defaults(database, [&](record_buffer* r) {
    // Account and centre lie side by side, at `place` and `place + 1`, so the next pair starts at
    // `place + 2`. Leaving `centre` out writes 0 over the one that was there.
    occ_put_value(r, defaults::value::accounts, place, account);
    occ_put_value(r, defaults::value::accounts, place + 1, centre);
  });
}

// The open period

bool set_period(int database, std::uint16_t first, std::uint16_t last) {
  // Both ends go into one write, so nobody reads a new first day with an old last one.
  return change_defaults(database, [&](record_buffer* r) {
    put_day_in(r, defaults::text::settings, defaults::settings::period_begin, first);
    put_day_in(r, defaults::text::settings, defaults::settings::period_end, last);
  });
}

std::uint16_t current_period(std::uint16_t* last) {
  const record_ptr r(rcone(0, defaults::record));
  if (last) *last = day_in(r.get(), defaults::text::settings, defaults::settings::period_end);
  return day_in(r.get(), defaults::text::settings, defaults::settings::period_begin);
}

bool period_is_locked() { return setting_is_on("LOCK PERIOD", -1) && !setting_is_on("PERIOD OVERRIDE", -1); }

bool is_closed_to_user(std::uint16_t day) {
  std::uint16_t last = 0;
  // current_period fills `last` before the right side of the && reads it, so the order matters. A
  // `last` of 0 leaves the period open at its end: from day 100 with no last, day 500 is open and
  // day 99 isn't.
  const bool is_open = day >= current_period(&last) && (!last || day <= last);
  // The right to change periods is asked only for a day outside the period, and only while the
  // lock is in force.
  if (is_open || !period_is_locked()) return false;
  const flag_scope quiet(current_pws(), flag::quiet);
  return !user_has_right(area::ledger, right_to::periods, may::special);
}

std::string company_folder(int database) {
  const std::string path = text_in(get_global_record()->database_names, 1, database);
  // `/srv/acme.dat` gives `/srv/`. Without a slash npos + 1 is 0 and the folder is empty.
  return path.substr(0, path.find_last_of("\\/") + 1);
}

std::string file_beside_company(int database, const std::string& name) {
  // Slashes, colons and a leading dot are refused, so the name can't lead out of the folder:
  // `prices.txt` passes, `../prices.txt` doesn't.
  const bool is_plain = !name.empty() && name[0] != '.' && name.find_first_of("/\\:") == std::string::npos;
  return is_plain ? company_folder(database) + name : "";
}

std::string find_named_file(const std::string& name, const std::vector<std::string>& folders) {
  const std::string bare = name.substr(name.find_last_of("/\\:") + 1);
  const bool is_whole = name.find_first_of("/\\") == 0 || name.find(':') != std::string::npos;
  std::vector<std::string> places;
  for (const std::string& folder : folders) {
    // An empty folder would turn the search to the working directory, ahead of the folders that
    // follow.
    if (folder.empty()) continue;
    // Joined without a separator, so each folder must end with its slash, as company_folder gives
    // it.
    places.push_back(folder + name);
    if (bare != name) places.push_back(folder + bare);
  }
  // A whole path is tried first as it stands. For `pics/a.jpg` and the folder `/srv/` the order is
  // `/srv/pics/a.jpg`, `/srv/a.jpg`, then `pics/a.jpg` itself.
  places.insert(is_whole ? places.begin() : places.end(), name);
  const auto found =
      std::ranges::find_if(places, [](const std::string& p) { return disk_exists(p.c_str()); });
  return found == places.end() ? "" : *found;
}

std::string company_file(int own_database, std::string name) {
  const std::string path = text_in(get_global_record()->database_names, 1, own_database);
  // A dot before the last slash belongs to a folder's name and isn't taken for an extension, as in
  // `/old.v2/acme`.
  const std::size_t folder = path.find_last_of("\\/") + 1, dot = path.rfind('.');
  const std::string extension = dot != std::string::npos && dot >= folder ? path.substr(dot) : "";
  // With the own file `/srv/acme.dat`, `north` becomes `/srv/north.dat`, while `NORTH.DAT` already
  // ends right, since case doesn't count. Whole paths get the extension too.
  if (!in_capitals(name).ends_with(in_capitals(extension))) name += extension;
  return name.find_first_of("\\/") == 0 || name.find(':') == 1 ? name : path.substr(0, folder) + name;
}

bool has_table(int db, const char* table) {
  const flag_scope quiet(current_pws(), flag::quiet);
  return record_ptr(deffil(db, table)) != nullptr;
}

void for_each_record(int db, const char* table, const std::function<void(const record_buffer*)>& each) {
  // Asked before dadfil, which is then never called for a table that the company doesn't have.
  if (!has_table(db, table)) return;
  // Each record is freed as soon as `each` returns, so it must copy what it wants to keep. One
  // that can't be read is passed over. The next address is found from `at` after the call.
  for (mlDMA at = mlfirst(db, dadfil(db, table)); at; at = mlget(db, at, 1))
    if (const record_ptr r{rcred(db, at)}) each(r.get());
}

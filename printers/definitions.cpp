#include "definitions.h"
#include <ctime>
#include "bookkit/bookkit.h"
#include "global_record.h"
#include "printers.h"
#include "record/record.h"
#include "slotio/slotio.h"
#include "tables/ee.h"
#include "tables/printer_definitions.h"
#include "textops/textops.h"

using columns = printer_definitions::text;
static global_record& global = *get_global_record();

namespace {

std::uint32_t id_at(const record_buffer* r, int field, int line) {
  return static_cast<std::uint32_t>(num_text_to_long(occ_text(r, field, line)));
}

int line_of_id(const record_buffer* r, std::uint32_t id) {
  for (int n = occ_count(r, columns::id); n > 0 && id; --n)
    if (id_at(r, columns::id, n) == id) return n;
  return 0;
}

// Stations may each have their own definition of the same name.
int line_of(const record_buffer* r, const printer_row& row) {
  if (const int line = line_of_id(r, row.id)) return line;
  for (int n = occ_count(r, columns::system_name); n > 0; --n) {
    const printer_row stored = definition_at(r, n);
    if (stored.system_name == without_session(row.system_name) && stored.description == row.description &&
        same_text(stored.station, row.station))
      return n;
  }
  return 0;
}

std::uint32_t new_id(const record_buffer* r) {
  const printer_rows rows = printer_table();
  const auto taken = [&](std::uint32_t id) {
    return !id || line_of_id(r, id) ||
           std::any_of(rows.begin(), rows.end(), [id](auto& row) { return row.id == id; });
  };
  auto id = static_cast<std::uint32_t>(text_hash(global.user_name) + std::time(nullptr));
  while (taken(id)) ++id;
  return id;
}

// Those of remote sessions are of no use in the next one.
void remove_session_printers(record_buffer* r) {
  for (int n = occ_count(r, columns::system_name); n > 0; --n)
    if (const std::string name = item_text(r, columns::system_name, n); name != without_session(name))
      remove_definition(r, n);
}

// Links to definitions that are gone; and the user's own, once the station's setting tells instead.
void remove_links(record_buffer* r, bool own_too) {
  for (int n = occ_count(r, columns::link_id); n > 0; --n) {
    const bool own = same_text(item_text(r, columns::link_user, n), global.user_name) &&
                     same_text(item_text(r, columns::link_station, n), global.station_code);
    if (!(own && own_too) && line_of_id(r, id_at(r, columns::link_id, n))) continue;
    for (const int field : {columns::link_user, columns::link_id, columns::link_station})
      occ_delete(r, field, n);
  }
}

void log_definition(const std::string& before, const std::string& after, int action) {
  const int db = printer_database(), table = dadfil(db, ee::table);
  record_buffer* const entry = table ? rcalc(db, table) : nullptr;
  if (!entry) return;
  put_fixed_int(entry, ee::fixed::time, time_of_day());
  put_fixed_int(entry, ee::fixed::day, today());
  put_fixed_int(entry, ee::fixed::action, action);
  occ_put_text(entry, ee::text::user, 1, global.user_name);
  occ_put_text(entry, ee::text::kind, 1, "PRINTER");
  occ_put_text(entry, ee::text::old_lines, 0, before.c_str());
  occ_put_text(entry, ee::text::new_lines, 0, after.c_str());
  rcwrtd(db, entry);
}

std::string hidden_entry(const printer_row& row) { return "|" + without_session(row.system_name) + "|"; }

void set_hidden(const printer_row& row, bool hidden) {
  std::string names = hidden_printers();
  const std::string entry = hidden_entry(row);
  const int at = text_find_nocase(names.c_str(), entry.c_str());
  if (hidden == (at != 0)) return;
  put_station_setting("HIDE PRINTERS", (hidden ? names + entry : names.erase(at - 1, entry.size())).c_str());
  show_all_printers(false);
}

// The station's setting follows a definition that is, or has ceased to be, its default.
void keep_default(const record_buffer* definitions, std::uint32_t id, bool is_default) {
  char text[24];
  get_station_setting("DEFAULT PRINTER", text, sizeof text);
  const auto set = static_cast<std::uint32_t>(num_text_to_long(text));
  if (is_default)
    put_station_setting("DEFAULT PRINTER", std::to_string(id).c_str());
  else if (set && (set == id || !line_of_id(definitions, set)))
    put_station_setting("DEFAULT PRINTER", "");
  read_default_printer(definitions);
}

}

int apply_printer(printer_row row) {
  if (!row.id) row.id = new_id(nullptr);
  if (row.flags & print_flag::station_default)
    global.default_printer_id = row.id;
  else if (global.default_printer_id == row.id)
    global.default_printer_id = 0;
  row.applied = row.values_set = true;
  return put_printer_row(row);
}

int save_printer(printer_row row, bool hidden, const printer_row& shown) {
  printer_table();  // it may have to ask the print service: not while others wait for the record
  record_ptr definitions(rconel(printer_database(), printer_definitions::record));
  record_buffer* const r = definitions.get();
  if (!r) return 0;
  remove_session_printers(r);
  int line = line_of(r, row);
  const std::string before = line ? definition_lines(r, line) : "";
  if (line && shown.id && !shown.applied) take_unchanged(row, shown, definition_at(r, line));
  if (line && id_at(r, columns::id, line)) row.id = id_at(r, columns::id, line);
  if (!row.id) row.id = new_id(r);
  if (!line) line = occ_count(r, columns::system_name) + 1;
  put_definition(r, line, row);
  remove_links(r, row.flags & print_flag::station_default || row.id == global.default_printer_id);
  if (!rcwrt(printer_database(), r)) return 0;

  if (const std::string after = definition_lines(r, line); !before.empty() && after != before)
    log_definition(before, after, ee::action::refiled);
  keep_default(r, row.id, row.flags & print_flag::station_default);
  set_hidden(row, hidden);
  row.applied = false;
  for (const printer_row& other : printer_table())
    if (other.id == row.id && other.key != row.key) forget_printer_row(other.key);
  const int key = put_printer_row(row);
  rebuild_printer_table();
  return key;
}

bool is_defined(const printer_row& row) {
  const record_ptr definitions(rcone(printer_database(), printer_definitions::record));
  return line_of(definitions.get(), row);
}

bool is_hidden(const printer_row& row) {
  return text_find_nocase(hidden_printers().c_str(), hidden_entry(row).c_str());
}

bool delete_printer(const printer_row& row) {
  record_ptr definitions(rconel(printer_database(), printer_definitions::record));
  record_buffer* const r = definitions.get();
  const int line = line_of(r, row);
  if (!line) return false;
  const std::string before = definition_lines(r, line);
  remove_definition(r, line);
  remove_links(r, false);
  if (!rcwrt(printer_database(), r)) return false;
  log_definition(before, "", ee::action::deleted);
  keep_default(r, row.id, false);
  forget_printer_row(row.key);
  rebuild_printer_table();
  return true;
}

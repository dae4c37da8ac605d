/*
 * Builds the one list of printers that all tasks share, out of the stored definitions, the print
 * service's list and the station's settings. A request enters by printer_table; if the list no
 * longer stands, build_if_needed copies what it needs under the lock, asks service and database
 * without it, and lets take_rows merge the answer with the old rows. Changes to single rows take
 * effect at once, while rebuild_printer_table and show_all_printers only mark the list as
 * outdated. The functions before that translate between a line of the definitions' record and a
 * printer_row, led by one list of columns.
 */
#include "table.h"
#include <tuple>
#include <utility>
#include "bookkit/bookkit.h"
#include "global_record.h"
#include "platform/printers.h"
#include "printers.h"
#include "record/record.h"
#include "slotio/slotio.h"
#include "tables/printer_definitions.h"
#include "textops/textops.h"

using columns = printer_definitions::text;
// Bound while statics are initialized, so get_global_record must be able to give the record by
// then.
static global_record& global = *get_global_record();

bool same_text(const std::string& a, const std::string& b) {
  return !text_compare_nocase(a.c_str(), b.c_str());
}

std::string item_text(record_handle r, int field, int line) {
  const char* text = occ_text(r, field, line);
  return {text, static_cast<std::size_t>(text_length(text))};
}

// Cuts at the earliest mark. Positions count from 1 and 0 means not found: in "Laser (redirected
// 3)" the mark is at 6, which leaves the 5 characters of "Laser".
std::string without_session(const std::string& name) {
  std::size_t length = name.size();
  for (const char* mark : {" (FROM ", " IN SESSION", "/SESSION ", " (REDIRECTED "})
    if (const int at = text_find_nocase(name.c_str(), mark)) length = std::min<std::size_t>(length, at - 1);
  return name.substr(0, length);
}

// Definitions ----------------------------------------------------------------------------------------------

namespace {

// A column of the record and its place in a row, in the order of the change log.
struct column {
  const char* label;
  int field;
  // A column has a text or a number, or neither, as the attributes do: those are listed for the
  // change log only, and the functions below carry the flags themselves.
  std::string printer_row::*text = nullptr;
  int printer_row::*number = nullptr;
  int usual = 0;  // of a number that isn't told
};
constexpr column definition_columns[] = {
    {"Printer description: ", columns::description, &printer_row::description},
    {"Windows printer name: ", columns::system_name, &printer_row::system_name},
    {"Station ID: ", columns::station, &printer_row::station},
    {"Paper width: ", columns::paper_width, nullptr, &printer_row::paper_width},
    {"Paper length: ", columns::paper_length, nullptr, &printer_row::paper_length},
    {"Top margin: ", columns::top_margin, nullptr, &printer_row::top},
    {"Bottom margin: ", columns::bottom_margin, nullptr, &printer_row::bottom},
    {"Left margin: ", columns::left_margin, nullptr, &printer_row::left},
    {"Right margin: ", columns::right_margin, nullptr, &printer_row::right},
    {"Copies: ", columns::copies, nullptr, &printer_row::copies, 1},
    {"Attributes: ", columns::attributes},
    {"Lines per inch: ", columns::lines_per_inch, nullptr, &printer_row::lines_per_inch, 6},
    {"Pitch: ", columns::pitch, nullptr, &printer_row::pitch, 10},
    {"Paper bin: ", columns::paper_bin, &printer_row::paper_bin},
    {"Font: ", columns::font_face, &printer_row::font_face},
    {"Font size: ", columns::font_size, nullptr, &printer_row::font_size},
    {"Font quality: ", columns::font_quality, nullptr, &printer_row::font_quality, 3},
    {"Font width: ", columns::font_width, nullptr, &printer_row::font_width, 5},
    {"Font weight: ", columns::font_weight, nullptr, &printer_row::font_weight, 5},
};

}

// Pitch 10 and 6 lines have no flag of their own, and neither has a value that isn't listed here:
// pitch 12 with 8 lines gives chars_12 | lines_8, pitch 11 with 6 lines gives 0.
std::uint32_t spacing_flags(const printer_row& row) {
  using namespace print_flag;
  return (row.pitch == 12   ? chars_12
          : row.pitch == 15 ? chars_15
          : row.pitch == 17 ? chars_17
                            : 0) |
         (row.lines_per_inch == 8    ? lines_8
          : row.lines_per_inch == 10 ? lines_10
                                     : 0);
}

// A tuple of references: it compares all six values at once, and take_unchanged also assigns
// through it.
static auto page_of(auto& row) {
  return std::tie(row.paper_width, row.paper_length, row.top, row.bottom, row.left, row.right);
}

printer_row definition_at(const record_buffer* r, int line) {
  const auto number = [&](int field) { return num_text_to_long(occ_text(r, field, line)); };
  printer_row row;
  for (const column& c : definition_columns) {
    if (c.text) row.*c.text = item_text(r, c.field, line);
    // Empty, zero and negative numbers all become the usual one, so an empty pitch reads as 10 and
    // empty copies as 1.
    if (c.number) row.*c.number = number(c.field) > 0 ? static_cast<int>(number(c.field)) : c.usual;
  }
  row.flags = static_cast<std::uint32_t>(number(columns::attributes));
  row.id = static_cast<std::uint32_t>(number(columns::id));
  // One value other than 0 is enough: with only a top margin of 3, the definition's other five
  // count as set to 0.
  row.values_set = page_of(row) != std::tuple(0, 0, 0, 0, 0, 0);
  return row;
}

void put_definition(record_buffer* r, int line, const printer_row& row) {
  const auto put = [&](int field, const std::string& text) { occ_put_text2(r, field, line, text.c_str()); };
  for (const column& c : definition_columns) {
    if (c.text) put(c.field, row.*c.text);
    // A 0 is stored as empty text, which definition_at reads back as the usual value of the
    // column.
    if (c.number) put(c.field, row.*c.number ? std::to_string(row.*c.number) : "");
  }
  // Has to follow the loop, which has just written the name with its session. defined_rows
  // compares with names that have none.
  put(columns::system_name, without_session(row.system_name));
  put(columns::attributes, std::to_string(row.flags));
  put(columns::id, std::to_string(row.id));
  put(columns::saved_with, global.printer_text);
}

// Paper and margins are all a definition's own, or all the printer's.
void take_unchanged(printer_row& row, const printer_row& before, const printer_row& stored) {
  // The loop overwrites row, but the steps after it still need what was typed.
  const printer_row typed = row;
  const std::uint32_t changed = row.flags ^ before.flags;
  for (const column& c : definition_columns) {
    if (c.text && row.*c.text == before.*c.text) row.*c.text = stored.*c.text;
    if (c.number && row.*c.number == before.*c.number) row.*c.number = stored.*c.number;
  }
  // If the stored page is all 0 and one value was typed, the loop has set the other five back to
  // 0. With a width of 80 in before and only the top margin changed to 3, this brings the 80 back.
  if (!stored.values_set && page_of(typed) != page_of(before)) page_of(row) = page_of(typed);
  row.system_name = typed.system_name;  // it may be that of a session
  // Bits that the user changed come from row, the others from the stored definition. The stored
  // spacing bits are dropped and made anew from the merged pitch and lines, so that they agree
  // with those.
  row.flags = (stored.flags & ~changed & ~print_flag::spacing) | (row.flags & changed) | spacing_flags(row);
}

// Relies on the fields of a definition being numbered from system_name to font_weight. A field
// outside that range would stay behind.
void remove_definition(record_buffer* r, int line) {
  for (int field = columns::system_name; field <= columns::font_weight; ++field) occ_delete(r, field, line);
}

// Each column gives a line even if it is empty, cut to 199 characters with its label included.
std::string definition_lines(const record_buffer* r, int line) {
  constexpr std::size_t longest = 199;
  std::string lines;
  for (const column& c : definition_columns)
    lines += (lines.empty() ? "" : "\xFF") + (c.label + item_text(r, c.field, line)).substr(0, longest);
  return lines;
}

// The station's settings -----------------------------------------------------------------------------------

int printer_database() { return global.main_database; }

std::string hidden_printers() {
  char names[2000];
  get_station_setting("HIDE PRINTERS", names, sizeof names);
  return names;
}

void read_default_printer(const record_buffer* definitions) {
  char text[24];
  get_station_setting("DEFAULT PRINTER", text, sizeof text);
  auto id = static_cast<std::uint32_t>(num_text_to_long(text));
  // The station's own setting goes first. Only without one are the links searched, from the last
  // to the first, for this user at this station. If none fits, the id stays 0 and printer_table
  // turns to the print service's default.
  for (int n = occ_count(definitions, columns::link_id); n > 0 && !id; --n)
    if (same_text(item_text(definitions, columns::link_user, n), global.user_name) &&
        same_text(item_text(definitions, columns::link_station, n), global.station_code))
      id = static_cast<std::uint32_t>(num_text_to_long(occ_text(definitions, columns::link_id, n)));
  global.default_printer_id = id;
}

// The table ------------------------------------------------------------------------------------------------

namespace {

// Everything in here is read and changed under the lock only. The same thread may take it twice,
// as put_printer_row does when it calls forget_printer_row.
struct {
  owner_lock lock;
  printer_rows rows;
  std::vector<printer_entry> known;  // to the print service
  std::string company;
  // While stands is false, the next printer_table builds the rows anew.
  bool stands = false, show_all = false;
  bool answered = true;  // the print service, when it was asked last
  std::uint16_t last_key = 0;
} table;

// Sorts from Z to A, and rows of the same printer keep their order. The caller holds the lock.
void sort_rows() {
  std::stable_sort(table.rows.begin(), table.rows.end(), [](const printer_row& a, const printer_row& b) {
    return text_compare_nocase(a.system_name.c_str(), b.system_name.c_str()) > 0;
  });
}

// The definitions that are meant for this station. One for a printer of another session follows it here.
printer_rows defined_rows(const record_buffer* definitions, const std::vector<printer_entry>& known,
                          bool all) {
  printer_rows rows;
  for (int n = 1, count = occ_count(definitions, columns::system_name); n <= count; ++n) {
    printer_row row = definition_at(definitions, n);
    const auto device = std::find_if(known.begin(), known.end(), [&](const printer_entry& e) {
      return same_text(without_session(e.name), row.system_name);
    });
    row.exists = device != known.end();
    if (row.exists) row.system_name = device->name;
    // A definition without a station is for each station that has the printer. One that names this
    // station counts even if the print service doesn't know its printer.
    const bool ours = row.station.empty() ? row.exists : same_text(row.station, global.station_code);
    if (!row.system_name.empty() && (all || ours)) rows.push_back(row);
  }
  return rows;
}

printer_rows station_rows(const std::vector<printer_entry>& known, bool all, bool first_time) {
  const record_ptr definitions(printer_database() ? rcone(printer_database(), printer_definitions::record)
                                                  : nullptr);
  // Read only when the company has changed, so a later rebuild leaves the default printer as it
  // is.
  if (first_time) read_default_printer(definitions.get());
  printer_rows rows = defined_rows(definitions.get(), known, all);
  for (const printer_entry& device : known) {
    // Reports ask for the PDF printer by this description: it has to be there whatever else is defined.
    const std::string description = device.name == pdf_printer ? pdf_printer : "";
    // A printer without a definition gets a bare row. The PDF printer gets one even beside its
    // definition, if that has another description.
    if (std::none_of(rows.begin(), rows.end(), [&](const printer_row& r) {
          return r.system_name == device.name && (description.empty() || r.description == description);
        }))
      rows.push_back({.description = description, .system_name = device.name});
  }
  const std::string hidden = all ? "" : hidden_printers();
  // The bars around the name make it match as a whole: hiding "Laser" doesn't hide "Laser 2".
  std::erase_if(rows, [&](const printer_row& r) {
    return r.system_name != pdf_printer &&
           text_find_nocase(hidden.c_str(), ("|" + without_session(r.system_name) + "|").c_str());
  });
  return rows;
}

// Tasks remember their printers by key, and what was applied for the session outlasts a rebuild.
void take_rows(printer_rows rows, bool same_company) {
  for (const printer_row& old : table.rows) {
    // New rows come without a key, so one that has a key is already taken. A row with a definition
    // is recognized by its id, a bare one by its description, or by its name alone if the old row
    // was applied.
    const auto again = std::find_if(rows.begin(), rows.end(), [&](const printer_row& r) {
      return !r.key && r.system_name == old.system_name &&
             (r.id ? r.id == old.id : r.description == old.description || old.applied);
    });
    // Applied rows end with the company they were made for. Within it they replace the row just
    // read, or stay though nothing matches them; of other old rows only the key goes on.
    const bool keeps = old.applied && same_company;
    if (again == rows.end()) {
      if (keeps) rows.push_back(old);
    } else if (keeps) {
      *again = old;
    } else {
      again->key = old.key;
    }
  }
  // Keys start at 1, since 0 marks a row that has none yet.
  for (printer_row& row : rows)
    if (!row.key) row.key = ++table.last_key;
  table.rows = std::move(rows);
  sort_rows();
}

// Neither the print service nor the database is asked under the lock.
void build_if_needed(asking how) {
  const std::string company =
      printer_database() ? item_text(global.database_names, 1, printer_database()) : "";
  std::vector<printer_entry> known;
  bool all, first_time;
  {
    const lock_scope hold(table.lock);
    if (table.stands && table.company == company) return;
    all = table.show_all;
    first_time = table.company != company;
    known = table.known;
  }
  const bool answers = how == asking::patiently ? reach_print_service() : print_service_is_quick();
  // Without an answer, known is still the list from last time.
  if (answers) known = list_printers();
  // Taken out and put back, so that the PDF printer is there exactly once, whether or not the
  // service or the last list had it.
  std::erase_if(known, [](const printer_entry& e) { return same_text(e.name, pdf_printer); });
  known.push_back({pdf_printer});
  printer_rows rows = station_rows(known, all, first_time);

  const lock_scope hold(table.lock);
  // Must come before table.company is set, as it compares with the old one.
  take_rows(std::move(rows), table.company == company);
  table.known = std::move(known);
  table.company = company;
  // After a silence the rows can be used but don't stand, so the next request asks the service
  // again.
  table.stands = table.answered = answers;
}
}

// Tells how the last attempt went, without asking again. Before the first one it is true.
bool knows_printers() {
  const lock_scope hold(table.lock);
  return table.answered;
}

printer_rows printer_table(asking how) {
  build_if_needed(how);
  const lock_scope hold(table.lock);
  printer_rows rows = table.rows;
  // The default is marked on the copy at each call, so a change of default_printer_id shows
  // without a rebuild.
  auto chosen = std::find_if(rows.begin(), rows.end(),
                             [](const printer_row& r) { return r.id && r.id == global.default_printer_id; });
  const auto usual = std::ranges::find_if(table.known, &printer_entry::is_default);
  if (chosen == rows.end() && usual != table.known.end())
    chosen = std::find_if(rows.begin(), rows.end(), [&](const printer_row& r) {
      // Sessions are left out on both sides, as they may differ between the two names.
      return same_text(without_session(r.system_name), without_session(usual->name));
    });
  for (printer_row& row : rows) row.flags &= ~print_flag::station_default;
  if (chosen != rows.end()) chosen->flags |= print_flag::station_default;
  return rows;
}

// May build the table first, and then waits patiently for the print service.
std::optional<printer_row> printer_by_key(int key) {
  for (const printer_row& row : printer_table())
    if (row.key == key) return row;
  return {};
}

// The result points into the rows passed in, so these have to outlive it.
const printer_row* default_row(const printer_rows& rows) {
  for (const printer_row& row : rows)
    if (row.flags & print_flag::station_default) return &row;
  return nullptr;
}

// The row gets into the table as it is. It outlasts a rebuild only if applied is set.
int put_printer_row(printer_row row) {
  const lock_scope hold(table.lock);
  if (!row.key) row.key = ++table.last_key;
  forget_printer_row(row.key);
  table.rows.push_back(row);
  sort_rows();
  return row.key;
}

// An unknown key changes nothing. If the printer is still defined or known, the next rebuild lists
// it again under a new key.
void forget_printer_row(int key) {
  const lock_scope hold(table.lock);
  std::erase_if(table.rows, [key](const printer_row& r) { return r.key == key; });
}

void rebuild_printer_table() {
  // The old rows stay until then, since take_rows needs them for keys and applied values.
  const lock_scope hold(table.lock);
  table.stands = false;
}

void show_all_printers(bool on) {
  const lock_scope hold(table.lock);
  // Only a real change costs a rebuild.
  if (std::exchange(table.show_all, on) != on) table.stands = false;
}

bool shows_all_printers() {
  const lock_scope hold(table.lock);
  return table.show_all;
}

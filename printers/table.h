// The printers that this station can print on, sorted by the print service's name: its definitions, and the
// printers that have none. The table is made when it is first asked for, on the asking thread, since the
// print service may take its time. All tasks share it, so rows are handed out as copies.
#pragma once
#include <optional>
#include "mem_block.h"

struct printer_row {
  std::uint16_t key = 0;  // stays with the printer however the table is sorted or rebuilt
  std::uint32_t id = 0;   // of its definition, 0: it has none
  std::string description, system_name, station, paper_bin, font_face;
  std::uint32_t flags = 0;
  int top = 0, left = 0, right = 0, bottom = 0;
  int copies = 1, paper_length = 0, paper_width = 0;
  int font_size = 0, lines_per_inch = 6, pitch = 10, font_quality = 3, font_width = 5, font_weight = 5;
  bool values_set = false;  // else paper and margins are the printer's own
  bool applied = false;     // changed for this session only
  bool exists = true;       // the print service knows it

  bool operator==(const printer_row&) const = default;
  std::string label() const {
    return description.empty() || description == system_name ? system_name : description + ", " + system_name;
  }
};
std::uint32_t spacing_flags(const printer_row&);  // its pitch and lines as print_flag has them
using printer_rows = std::vector<printer_row>;

// Who can do without the print service asks briefly. As long as it doesn't answer, the printers are those
// that it had last.
enum class asking { patiently, briefly };
printer_rows printer_table(asking = asking::patiently);
bool print_service_is_quick();  // like reach_print_service, but waits no longer than a moment
std::optional<printer_row> printer_by_key(int key);
const printer_row* default_row(const printer_rows&);  // the station's, else the print service's; null: none

int put_printer_row(printer_row);  // replaces the row of its key, or is a new one; gives the key
void forget_printer_row(int key);

// With the next look the table is read anew. What was applied for the session stays.
void rebuild_printer_table();
void show_all_printers(bool on);  // those of other stations and hidden ones too
bool shows_all_printers();

int printer_database();  // where the definitions lie

// Lines of the definitions' record
printer_row definition_at(const record_buffer*, int line);
void put_definition(record_buffer*, int line, const printer_row&);
void remove_definition(record_buffer*, int line);
// What is the same in both rows is taken from the stored definition.
void take_unchanged(printer_row&, const printer_row& before, const printer_row& stored);
std::string definition_lines(const record_buffer*, int line);  // for the change log, separated by 0xFF

// A printer that is lent to a remote session has that behind its name, and another one each time.
std::string without_session(const std::string& system_name);

bool same_text(const std::string&, const std::string&);  // in any letter case
std::string item_text(record_handle, int field, int line);

// The station's settings
std::string hidden_printers();  // "|one||two|"
void read_default_printer(const record_buffer* definitions);

// The screen PRINTERS: one printer of the station at a time, changed for the session or saved for good.
#include <string.h>
#include <map>
#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "bookkit/bookkit.h"
#include "choice.h"
#include "dataset/dataset.h"
#include "definitions.h"
#include "global_record.h"
#include "platform/printers.h"
#include "report_area.h"
#include "rightskit/rightskit.h"
#include "rptout/rptout.h"
#include "screens.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

namespace {

// As it came onto the screen. Without a key it's a new definition.
thread_local printer_row shown;

// Fields ---------------------------------------------------------------------------------------------------

constexpr struct {
  const char* label;
  std::string printer_row::*member;
  std::size_t longest;
} text_fields[] = {{"DE", &printer_row::description, 39},
                   {"PR", &printer_row::system_name, 259},
                   {"ST", &printer_row::station, 39},
                   {"BIN", &printer_row::paper_bin, 59},
                   {"FACE", &printer_row::font_face, 39}};

constexpr struct {
  const char* label;
  int printer_row::*member;
  int least, most;
} number_fields[] = {
    {"TOP", &printer_row::top, 0, 9999},           {"BOTTOM", &printer_row::bottom, 0, 9999},
    {"LEFT", &printer_row::left, 0, 9999},         {"RIGHT", &printer_row::right, 0, 9999},
    {"WIDTH", &printer_row::paper_width, 0, 9999}, {"LENGTH", &printer_row::paper_length, 0, 9999},
    {"COPIES", &printer_row::copies, 1, 999},      {"CPI", &printer_row::pitch, 10, 17},
    {"LPI", &printer_row::lines_per_inch, 6, 10},  {"SIZE", &printer_row::font_size, 0, 99},
    {"QUALITY", &printer_row::font_quality, 1, 4}, {"FWIDTH", &printer_row::font_width, 1, 9},
    {"WEIGHT", &printer_row::font_weight, 1, 9}};

constexpr struct {
  const char* label;
  std::uint32_t bit;
} check_boxes[] = {{"DEFAULT", print_flag::station_default}, {"PORTRAIT", print_flag::portrait},
                   {"LANDSCAPE", print_flag::landscape},     {"BOLD", print_flag::bold},
                   {"UNDER", print_flag::underline},         {"ITALIC", print_flag::italic},
                   {"FIT", print_flag::fit_to_page},         {"WIDE", print_flag::wide},
                   {"ENDLESS", print_flag::continuous}};

printer_row row_on_screen() {
  printer_row row = shown;
  for (const auto& f : text_fields) row.*f.member = shown_text_of(f.label).substr(0, f.longest);
  for (const auto& f : number_fields)
    row.*f.member = std::clamp(std::atoi(shown_text_of(f.label).c_str()), f.least, f.most);
  for (const auto& box : check_boxes)
    row.flags = (row.flags & ~box.bit) | (is_checked(box.label) ? box.bit : 0);
  row.flags = (row.flags & ~print_flag::spacing) | spacing_flags(row);
  return row;
}

void show_paper_name() {
  const printer_row row = row_on_screen();
  const auto size = std::find_if(paper_sizes.begin(), paper_sizes.end(), [&](const paper_size& p) {
    return p.width == row.paper_width && p.length == row.paper_length;
  });
  show_text("PAPER", size == paper_sizes.end() ? "" : size->name);
}

void list_trays(printer_row& row) {
  std::vector<std::string> trays;
  take_own_page(row, &trays);
  droplist_add(drop_list::first, ";{As the printer is set}", pmtlbl("BIN"));
  for (const std::string& tray : trays) droplist_add(drop_list::entry, tray.c_str(), pmtlbl("BIN"));
}

void show_row(printer_row row) {
  list_trays(row);
  if (!row.id && !is_checked("ALL")) row.station = global.station_code;
  row.flags &= ~print_flag::portrait;
  if (!(row.flags & print_flag::landscape)) row.flags |= print_flag::portrait;
  for (const auto& f : text_fields) show_text(f.label, row.*f.member);
  for (const auto& f : number_fields) show_text(f.label, std::to_string(row.*f.member));
  if (!row.font_size) show_text("SIZE", "");
  for (const auto& box : check_boxes) show_check(box.label, row.flags & box.bit);
  show_check("HIDE", is_hidden(row));
  shown = row;
  shown = row_on_screen();
  show_paper_name();
  show_text("@", row.applied ? "Changed for this session"
                 : row.id    ? "Saved definition"
                 : row.key   ? "As the printer is set"
                             : "New definition");
}

// A new definition is to print elsewhere: the other printer's own values, but for what was typed.
void move_new_definition(const std::string& printer) {
  const printer_row typed = row_on_screen(), proposed = shown;
  show_row({.system_name = printer});
  for (const auto& f : text_fields)
    if (typed.*f.member != proposed.*f.member) show_text(f.label, typed.*f.member);
  for (const auto& f : number_fields)
    if (typed.*f.member != proposed.*f.member) show_text(f.label, std::to_string(typed.*f.member));
  for (const auto& box : check_boxes)
    if ((typed.flags ^ proposed.flags) & box.bit) show_check(box.label, typed.flags & box.bit);
  show_paper_name();
}

// A saved one prints elsewhere from now on, as it is: it was for a wrong printer, or that has been replaced.
void move_saved_definition(const std::string& printer) {
  show_text("PR", printer);
  printer_row row = row_on_screen();
  list_trays(row);
}

bool is_unchanged(const printer_row& row) { return row == shown && is_checked("HIDE") == is_hidden(shown); }

bool may_leave(const printer_row& row) {
  return is_unchanged(row) || ask_yes_no(message::caution | message::loses_work, "Abandon your changes") == 1;
}

// Looking at a printer chooses it.
void show_printer(int key) {
  const printer_rows rows = printer_table();
  const std::optional<printer_row> row = printer_by_key(key);
  show_row(row ? *row : *usual_printer(rows, task_printer_block()));
  if (knows_printers()) current_printer() = task_printer_block().task_printer = shown.key;
}

// Buttons --------------------------------------------------------------------------------------------------

void step(int by) {
  if (!may_leave(row_on_screen())) return;
  const printer_rows rows = printer_table();
  const auto here =
      std::find_if(rows.begin(), rows.end(), [](const printer_row& r) { return r.key == shown.key; });
  const int next = here == rows.end() ? 0 : static_cast<int>(here - rows.begin()) + by;
  show_printer(rows[std::clamp(next, 0, static_cast<int>(rows.size()) - 1)].key);
}

void pick(bool plain) {
  rebuild_printer_table();
  const std::optional<printer_row> row =
      printer_by_key(pick_printer(printer_table(), plain, shown_text_of("DE")));
  if (!row) return;
  if (plain && !shown.key) return move_new_definition(row->system_name);
  if (plain && shown.id) return move_saved_definition(row->system_name);
  printer_row typed = row_on_screen();
  typed.description = shown.description;  // the list was searched by it
  if (may_leave(typed)) show_printer(row->key);
}

void reset() {
  show_row({.system_name = shown.system_name});
  PWS* const task = current_pws();
  task->curprompt = static_cast<std::uint16_t>(pmtlbl("DE"));
  task->raise(flag::jump);
}

// Else every page would come out blank.
bool margins_fit(const printer_row& row) {
  const bool across = row.flags & print_flag::landscape;
  const int depth = across ? row.paper_width : row.paper_length,
            width = across ? row.paper_length : row.paper_width;  // 0: as the printer is set
  const bool too_deep = depth && row.top + row.bottom >= depth;
  if (!too_deep && (!width || row.left + row.right < width)) return true;
  show_alert(alert::plain, "These margins leave no room on the paper.");
  PWS* const task = current_pws();
  task->curprompt = static_cast<std::uint16_t>(pmtlbl(too_deep ? "TOP" : "LEFT"));
  task->raise(flag::jump);
  return false;
}

void apply() {
  if (!margins_fit(row_on_screen())) return;
  current_printer() = task_printer_block().task_printer =
      static_cast<std::uint16_t>(apply_printer(row_on_screen()));
  popscreen();
}

void save() {
  constexpr char instead[] =
      "\rClick the \"Apply\" button to make temporary changes which will\rremain in effect until you exit "
      "Varnex.";
  const printer_row row = row_on_screen();
  if (is_unchanged(row) && row.key && !row.applied) {
    show_notice("Printer Settings Did Not Change", 0, 0, 1);
    return;
  }
  const int key =
      margins_fit(row) && may_save_settings(instead) ? save_printer(row, is_checked("HIDE"), shown) : 0;
  if (!key) return;
  show_check("ALL", shows_all_printers());
  show_printer(key);
  redisplay();
  show_notice("Printer Settings Were Saved", 12, 20, 1);
}

void remove() {
  if (!is_system_operator()) {
    show_alert(alert::plain, "You must be a SYSOP to delete.");
    return;
  }
  if (!is_defined(shown)) {
    show_alert(alert::plain,
               "This is a windows printer, not a Varnex\rprinter profile. It can't be deleted.");
    return reset();
  }
  if (!ask_yes_no2(message::loses_work, "Delete this printer description") || !delete_printer(shown)) return;
  reset();
  redisplay();
  show_notice("Printer Definition Deleted", 12, 20, 1);
}

void set_station() {
  if (!is_system_operator()) {
    show_alert(alert::stops_keys, "You can't set or change Workstation ID unless you have SYSOP privilege.");
    return;
  }
  const auto told = [](const std::string& id) { return id.empty() ? "blank" : id; };
  const std::string id = row_on_screen().station;
  const std::string question =
      "Current ID is {" + told(global.station_code) + "}. Set the ID of this computer to {" + told(id) + "}";
  if (!ask_yes_no(message::caution, question.c_str(), 10, 4)) return;
  put_station_setting("STATION ID", id.c_str());
  text_copy_max(global.station_code, id.c_str(), sizeof global.station_code - 1);
  rebuild_printer_table();
}

void show_all() {
  static std::atomic<bool> warned;
  show_all_printers(is_checked("ALL"));
  if (is_checked("ALL") && !warned.exchange(true))
    show_alert(
        alert::refusal,
        "You have checked the Show All Printers checkbox.\rYou will see ALL Varnex printer definitions for "
        "all users\rand workstations. Some of these printers don't\rbelong to you, and they will fail if "
        "you attempt to\rprint to them.");
}

void driver_properties() {
  if (shown.system_name == pdf_printer)
    show_alert(alert::refusal, "This printer writes PDF files. It has no settings besides these.");
  else if (!open_printer_settings(shown.system_name.c_str()))
    show_alert(alert::refusal, "The printer's own settings can't be opened on this computer.");
}

}

bool is_system_operator() {
  const flag_scope quiet(current_pws(), flag::quiet);
  return user_has_right(area::administrator, 0, may::special) ||
         user_has_right(area::station_setup, 0, may::special);
}

bool may_set_up_printers() {
  constexpr std::uint32_t areas = area::administrator | area::station_setup | area::ledger | area::purchases |
                                  area::sales | area::inventory | area::payroll;
  return user_has_module(areas) && user_has_right(areas, right_to::printers, may::setup);
}

bool may_save_settings(const char* instead) {
  if (is_system_operator()) return true;
  const bool has_password = supervisor_password_set(0);
  char typed[100] = "";
  if (has_password)
    ask_text(message::masked | message::proposal_selected,
             "Enter supervisor password to save changes: ********************", 10, 20, typed, "",
             sizeof typed - 1);
  const bool right = has_password && check_supervisor_password(0, typed);
  explicit_bzero(typed, sizeof typed);
  if (right) return true;
  const std::string text = "You can't save printer settings unless you have Administrator privilege.";
  const char* const how =
      has_password ? "" : "\r\rSet a supervisor password in Defaults to allow non-Admin to save.";
  show_alert(alert::stops_keys, (text + instead + how).c_str());
  return false;
}

int ptr_enter() { return may_set_up_printers() ? 0 : popscreen(); }

int load_checks() {
  for (const paper_size& size : paper_sizes)
    droplist_add(&size == paper_sizes.data() ? drop_list::first : drop_list::entry, size.name,
                 pmtlbl("PAPER"));
  list_faces("FACE");
  rebuild_printer_table();  // others may have changed a definition
  show_printer(current_printer());
  return 1;
}

void press_button(const std::string& name) {
  static const std::map<std::string, void (*)()> buttons = {
      {"SAVE", save},
      {"TEMPORARY", apply},
      {"QUIT", [] { popscreen_if(may_leave(row_on_screen())); }},
      {"OURDIR", [] { pick(false); }},
      {"WINDIR", [] { pick(true); }},
      {"NEXT", [] { step(1); }},
      {"PREV", [] { step(-1); }},
      {"RESET",
       [] {
         if (!may_leave(row_on_screen())) return;
         reset();
         redisplay();
         show_notice("Printer Def Reset", 12, 20, 1);
       }},
      {"DELETE", remove},
      {"OTHER", driver_properties},
      {"SETSTATION", set_station},
      {"ALL", show_all},
      {"PORTRAIT",
       [] {
         show_check("PORTRAIT", true);  // it's left by choosing the other
         show_check("LANDSCAPE", false);
       }},
      {"LANDSCAPE", [] { show_check("PORTRAIT", !is_checked("LANDSCAPE")); }},
      {"SIZE", show_paper_name}};
  if (const auto button = buttons.find(name); button != buttons.end()) button->second();
}

int button_release() {
  press_button(current_pws()->request_text);
  return 0;
}

int papersize_listbox() {
  if (const paper_size* size = paper_named(shown_text_of("PAPER"))) {
    show_text("WIDTH", std::to_string(size->width));
    show_text("LENGTH", std::to_string(size->length));
  }
  show_paper_name();
  return 0;
}

// What the screen has chosen or changed holds for the task that opened it.
void ptr_setup() {
  if (!may_set_up_printers()) return;
  PWS* const task = current_pws();
  printers_block& block = task_printer_block();
  const std::uint16_t key = task->last_key;
  screen(opened::by_name | opened::waits, 1, 0, "printers");
  task->last_key = key;
  block.task_printer = current_printer();
  char name[printer_name_room] = "";
  if (ptr_select(name, choose::again) && task->report_area) say_printer(name);
}

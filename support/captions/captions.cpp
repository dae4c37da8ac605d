/*
 * Sets the caption of a task's window and fills the main window's menu from the record on a task's
 * screen. captions_task_start keeps a pointer to that record in the global record, and
 * main_menu_changed builds the menu from it again, on the main thread. An entry is a title with a
 * command; one whose command is empty heads a group. open_entry tells from the command's form what
 * to start.
 */
#include "captions.h"
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "platform/main_thread.h"
#include "record/record.h"
#include "screen/screen.h"
#include "scriptcomp/scriptcomp.h"
#include "slotio/slotio.h"
#include "station/main_window.h"
#include "station/station.h"
#include "tables/defaults.h"
#include "tables/screen.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

void set_caption(const char* text) {
  std::string plain = as_plain_text(text ? text : "");
  std::replace(plain.begin(), plain.end(), '\n', ' ');
  set_task_caption(current_pws(), plain.c_str());
}

// "NV" opens a screen, "run AGING" a report, "station,sign_off" calls a function.
static void open_entry(const menu_entry& e) {
  // Only the first comma divides: "station,sign_off" passes "station" and "sign_off", and later
  // commas stay in the second part.
  if (const std::size_t comma = e.command.find(','); comma != std::string::npos) {
    call_export(e.command.substr(0, comma).c_str(), e.command.c_str() + comma + 1, "");
    return;
  }
  if (!text_compare_nocase(e.command.c_str(), "PRINTERS") && ask_open_screen(menu_request::printers)) return;
  constexpr const char* report = "run ";
  // The blank is compared too, so a screen called "RUNNER" isn't taken for a report.
  const bool is_report = !text_compare_n_nocase(e.command.c_str(), report, 4);
  launch(e.command.c_str() + (is_report ? 4 : 0), is_report, 0);
}

// The company's own reports stand in the menu's group for them, or behind all else.
static void add_reports(std::vector<menu_entry>& entries) {
  std::vector<menu_entry> own;
  for (const offered_program& r : offered_programs(global.default_database))
    own.push_back({r.caption, "run " + r.name});
  if (own.empty()) return;
  const auto begins_group = [](const menu_entry& e) { return e.command.empty(); };
  auto group = std::ranges::find_if(
      entries, [&](const menu_entry& e) { return begins_group(e) && e.title == "Reports"; });
  if (group == entries.end()) group = entries.insert(entries.end(), {"Reports", ""});
  // The search starts behind the heading, which would otherwise match itself. The reports go after
  // the group's own entries and before the next heading.
  entries.insert(std::find_if(group + 1, entries.end(), begins_group), own.begin(), own.end());
}

static void show_main_menu() {
  const record_buffer* menu = global.menu_record;
  if (!is_valid(menu)) return;
  std::vector<menu_entry> entries;
  const int count = occ_count(menu, screen::text::patch_text);
  for (int n = 1; n <= count; ++n) {
    const auto item = [&](int field) {
      char text[100];
      return std::string(text_copy_max(text, occ_text(menu, field, n), sizeof text - 1));
    };
    // A row without a title is skipped; one without a command is kept, as a heading.
    if (const std::string title = item(screen::text::patch_text); !title.empty())
      entries.push_back({title, item(screen::text::command)});
  }
  add_reports(entries);
  const record_ptr settings(rcone(0, defaults::record));
  const char* company = occ_text(settings.get(), defaults::text::settings, defaults::settings::company);
  char name[100];
  // The copy fills `name` before it is looked at. With no company the window gets the fixed title,
  // and show_menu an empty name.
  set_title(global.main_window, *text_copy_max(name, company, sizeof name - 1) ? name : "Quorvald");
  show_menu(std::move(entries), open_entry, name);
}

void main_menu_changed() {
  post_to_main([] {
    // Tested when the main thread gets here, since the state may have changed after the call.
    if (global.global_flags & state_bit::menu_running) show_main_menu();
  });
}

void captions_task_start() {
  global.menu_record = current_pws()->screen_record;
  show_main_menu();
}

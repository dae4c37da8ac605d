// Opening screens: found by name, number or address, and run by a task of their own.
#include <iomanip>
#include <sstream>
#include <utility>
#include "alerts/alerts.h"
#include "captions/captions.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "interpreter.h"
#include "keyin/keyin.h"
#include "mouse.h"
#include "platform/code_page.h"
#include "platform/main_thread.h"
#include "platform/programs.h"
#include "platform/windows.h"
#include "record/directory.h"
#include "runner/runner.h"
#include "screen.h"
#include "slotio/slotio.h"
#include "tables/dd.h"
#include "tables/screen.h"
#include "task_pool.h"
#include "textops/textops.h"
#include "workspace.h"

using columns = ::screen::text;
static global_record& global = *get_global_record();

namespace {

// Finding
// -----------------------------------------------------------------------------------------------------

bool is_named(const record_buffer* r, const std::string& name) {
  char text[160];
  text_trim(text_copy_max(text, occ_text(r, columns::name, 1), sizeof text - 1));
  return !text_compare_nocase(text, name.c_str());
}

record_ptr find_by_name(int db, const std::string& name) {
  return find_in_directory(db, name.c_str(), dd::type::screen);
}

record_ptr find_by_number(int db, std::uint16_t number) {
  const index_handle numbers = global.slots[db].dd_index[dd::index::number];
  if (!numbers) return nullptr;
  std::uint8_t wanted[most_key_bytes + 8] = {}, key[sizeof wanted];
  put_key_number(reinterpret_cast<char*>(wanted), numbers, 1, dd::type::screen);
  put_key_number(reinterpret_cast<char*>(wanted), numbers, 3, number);
  std::memcpy(key, wanted, sizeof key);
  const mlDMA at = ixbest(db, numbers, key);
  if (!at || std::memcmp(key, wanted, index_of(numbers).key_length)) return nullptr;
  return record_ptr(rcred(db, at));
}

record_ptr find_in(int db, int mode, std::uint32_t number, const std::string& name) {
  if (mode & opened::by_name) return find_by_name(db, name);
  if (mode & opened::by_number) return find_by_number(db, static_cast<std::uint16_t>(number));
  return record_ptr(rcred(db, number));
}

record_ptr find_screen(const PWS* task, int mode, bool all, std::uint32_t number, const std::string& name) {
  int from = all ? 1 : std::max<int>(global.first_lookup_database, 1);
  while (const int db = next_database(nullptr, from, 0)) {
    if (record_ptr r = find_in(db, mode, number, name)) return r;
    from = db + 1;
  }
  if (task->has(flag::quiet_open)) return nullptr;
  const std::string what = mode & opened::by_name ? name : std::to_string(number);
  show_alert(0x30, ("?Can't find screen " + what).c_str());
  return nullptr;
}

// Some companies have modules of their own. The screen opens all the same.
void check_own_modules(const record_buffer* definition) {
  char list[160];
  text_copy_max(list, occ_text(definition, columns::name, 2), sizeof list - 1);
  if (text_compare_n(list, "DLL: ", 5)) return;
  std::string missing;
  for (const char* at = list + 5; *at;) {
    at += std::strspn(at, " \t,");
    const std::string module(at, std::strcspn(at, ","));
    at += module.size();
    global.version_bits = 0;
    if (!module.empty() && (call_export(module.c_str(), "version_info", "") || !(global.version_bits & 2)))
      missing += "\r" + module + ".DLL";
  }
  if (missing.empty()) return;
  show_alert(0x30, ("This installation of Quorvald requires one or more\r"
                    "customized .DLL programs. A search of your computer\r"
                    "found only standard (uncustomized) .DLL files. You\r"
                    "should exit now and reinstall your custom programs.\r"
                    "The following file(s) should be installed:" +
                    missing)
                       .c_str());
}

// Kinds of screens
// --------------------------------------------------------------------------------------------

int header_of(const record_buffer* definition) {
  return static_cast<int>(fixed_int(definition, ::screen::fixed::header));
}

// In the middle of the screen below it, or of the main window.
void place_popup(PWS* task, const record_buffer* definition) {
  const auto number = [definition](int field) { return num_text_to_short(occ_text(definition, field, 2)); };
  const int label_x = number(columns::patch_x), label_y = number(columns::patch_y);
  const int data_x = number(columns::mask_x), data_y = number(columns::mask_y);
  const bool has_data = number(columns::mask_width);
  const int left = has_data ? std::min(label_x, data_x) : label_x,
            top = has_data ? std::min(label_y, data_y) : label_y;
  const int right = std::max(number(columns::patch_width) + label_x, number(columns::mask_width) + data_x);
  const int bottom = std::max(number(columns::patch_depth) + label_y, number(columns::mask_depth) + data_y);
  if (!task->scale_x || !task->scale_y)
    task->scale_x = task->scale_y = static_cast<std::uint16_t>(global.main_window ? screen_scale() : 100);
  const int width = (right - left) * task->scale_y / 100, depth = (bottom - top) * task->scale_y / 100;

  window* const below = task->task_window ? task->task_window.load() : global.main_window;
  const box main = global.main_window ? place_of(global.main_window) : box{},
            area = below ? place_of(below) : box{};
  task->popup_rect[0] = area.x - main.x + (area.width - width) / 2;
  task->popup_rect[1] = area.y - main.y + (area.depth - depth) / 2;
  task->popup_rect[2] = task->popup_rect[0] + width;
  task->popup_rect[3] = task->popup_rect[1] + depth;
  task->popup_rect_valid = 1;
}

// A company adds entries of its own to the main menu.
void add_own_entries(record_buffer* menu) {
  const record_ptr own = [] {
    int db = 0;
    while ((db = next_database(nullptr, db + 1, 0)))
      if (record_ptr r = find_by_name(db, "CUSTOM MENU")) return r;
    return record_ptr();
  }();
  if (!own || num_text_to_short(occ_text(own.get(), 39, 2)) != 1) return;
  const int entries = occ_count(own.get(), columns::patch_text);
  for (int field = 1; field <= 98; ++field)
    for (int n = 2; n <= entries; ++n) {
      const char* text = occ_text(own.get(), field, n);
      occ_insert(menu, field, n, *text == 0xFF ? "" : text);
    }
}

bool is_menu(const record_buffer* definition, const char* name) {
  if (!text_compare_nocase(name, "CUSTOMMENU")) return false;
  return !text_compare_nocase(name, "ACCOUNTINGMENU") || !text_compare_nocase(name, "VARMENU") ||
         header_of(definition) & ::screen::header::menu;
}

// The main menu belongs to the thread that opens it, until the system ends.
void run_menu(PWS* task, record_ptr definition) {
  if (is_named(definition.get(), "ACCOUNTINGMENU")) add_own_entries(definition.get());
  task->screen_record = definition.release();
  text_copy_list(task->screen_name, occ_text(task->screen_record, columns::name, 1), 59);
  const flag_scope menu(task, flag::menu_or_start);
  loadscrfuncs(task->screen_record);
  captions_task_start();
  global.global_flags |= state_bit::menu_running;
  while (!(global.global_flags & state_bit::menu_ends)) serve_events(60000);
  global.global_flags &= ~(state_bit::menu_running | state_bit::menu_ends);
}

// Handing over
// ------------------------------------------------------------------------------------------------

// The opener needs nothing of its own meanwhile, not even its drawing lock.
void wait_for_child(PWS* task) {
  const auto closed = [task] { return !task->waiting_for_child || global.shutdown_state == 3; };
  const dc_yield rest(task->dc_lock);
  while (!closed()) {
    if (on_main_thread())
      serve_events(20);
    else
      wait_until({&task->waiting_for_child, &global.shutdown_state, &task->key_event},
                 [&] { return closed() || task->resize_pending; });
    follow_resize(task);
  }
}

void run_by_task(PWS* task, record_ptr definition, int mode, const std::string& name) {
  const int header = header_of(definition.get());
  opening o;
  o.parent = task;
  o.mode = mode;
  o.name = name;
  o.popup = header & ::screen::header::popup;
  const bool is_question = o.popup && mode & opened::by_name && !(mode & opened::beside);
  o.parent_waits = mode & opened::waits || (is_question && !on_main_thread());
  if (o.popup) place_popup(task, definition.get());
  o.handover = task->handover.exchange(0);
  o.special_right = task->has(flag::special_right);
  o.purpose = global.global_handover;
  o.definition = definition.release();
  o.definition->flags |= block_flag::screen_definition;
  task->waiting_for_child = o.parent_waits;
  bool started;
  {
    const dc_yield rest(task->dc_lock);
    started = start_task(o);
  }
  if (!started) {
    rcdmp(o.definition);
    task->waiting_for_child = 0;
    show_alert(0x30, "Maximum number of screens already open");
    return;
  }
  if (o.parent_waits) wait_for_child(task);
}

// The screen of the task gives way to the next one.
void run_in_place(PWS* task, record_ptr definition, int mode, const std::string& name) {
  end_task_databases();
  close_task_window(task);
  rcdmp(std::exchange(task->screen_record, definition.release()));
  rcclr(0);
  text_copy_max(task->screen_name, name.c_str(), sizeof task->screen_name - 1);
  task->screen_mode = static_cast<std::uint16_t>(mode);
  task->lower(flag::end_screen);
  task->lower(flag::painted);
  run_guarded([&] {
    char mods[160] = {};
    load_screen_mods(text_copy_max(mods, name.c_str(), 79));
    scrnexec();
  });
  end_task_databases();
  close_task_window(task);
  task->raise(flag::end_screen);  // nothing is left of the one that ran before
}

// Words are parted by blanks, or stand in quotes. No shell reads them.
void start_command_line(const char* line) {
  std::istringstream in(to_utf8(line));
  std::vector<std::string> words;
  for (std::string word; in >> std::quoted(word, '"', '\0');) words.push_back(word);
  if (!words.empty()) start_program_file(words[0].c_str(), {words.begin() + 1, words.end()}, false);
}

int depth_of(const PWS* task) {
  int depth = 0;
  for (; task; task = task->parent_pws) ++depth;
  return depth;
}

void open_one(PWS* task, int mode, bool all, std::uint32_t number, const std::string& name) {
  record_ptr definition = find_screen(task, mode, all, number, name);
  if (!definition) return;
  char stored[60];
  text_trim(text_copy_max(stored, occ_text(definition.get(), columns::name, 1), 59));
  if (const char* kept = occ_text(definition.get(), columns::saved_flags, 0); *kept)
    occ_put_text(definition.get(), columns::flags, 0, std::string(kept).c_str());

  const bool only_loaded = task->has(flag::load_only);
  const bool opens_hidden = task->has(flag::driven) && !(task->screen_mode & opened::functions_only);
  if (only_loaded || (mode & opened::functions_only && !opens_hidden)) {
    task->screen_mode |= opened::functions_only;
    rcdmp(std::exchange(task->screen_record, definition.release()));
    text_copy_max(task->screen_name, stored, 59);
    only_loaded ? nullscreenarrays(task->screen_record) : loadscrfuncs(task->screen_record);
    task->raise(flag::driven);
    return;
  }
  if (is_menu(definition.get(), stored) && !(global.global_flags & state_bit::menu_running))
    return run_menu(task, std::move(definition));
  note_screen_use(0, stored);
  check_own_modules(definition.get());
  if (task->help_popup) unhelp();
  if (task->take(flag::run_in_place))
    run_in_place(task, std::move(definition), mode, stored);
  else
    run_by_task(task, std::move(definition), mode, stored);
}

}

void screen(int mode, int all_databases, std::uint32_t number, const char* name) {
  trace_scope trace(566);
  PWS* const task = current_pws();
  const in_use busy(task);
  if (!task->screen_started) ini_G_screen();
  if (!task->task_database) task->task_database = global.default_database ? global.default_database : 1;
  if (depth_of(task) >= 50) {
    show_alert(0x30, "Maximum number of screens already open");
    return;
  }
  constexpr int finds = opened::by_name | opened::by_number | opened::by_address;
  if (!(mode & finds)) {
    if (mode & opened::program && name) start_command_line(name);
    return;
  }
  char wanted[160];
  text_upper(text_trim(text_copy_max(wanted, name ? name : "", sizeof wanted - 1)));
  bool all = all_databases;
  const std::uint16_t prompt = task->curprompt;
  const std::int16_t line = task->curline;
  for (;;) {
    if (task->take(flag::wait_for_next)) mode |= opened::waits;
    open_one(task, mode, all, number, wanted);
    PutPWS(task);
    task->pressed_keys = 0;
    task->reqevent = 0;
    task->input.exit_key = 0;
    task->dragprompt = task->lasthot = task->presshot = task->goto_prompt = 0;
    if (task->has(flag::closed) || !task->take(flag::reopen)) break;
    text_upper(text_copy_list(wanted, task->request_text, 99));
    mode = opened::by_name;
    all = true;
    number = 0;
    task->curprompt = prompt;
    task->curline = line;
    global.global_handover = task->saved_global_handover;
  }
  if (task->take(flag::to_main_database)) select_database(global.main_database);
  CleanupPWS();
}

// The screen works on the caller's report.
void screen_zex(int mode, int all_databases, std::uint32_t number, const char* name) {
  PWS* const task = current_pws();
  task->raise(flag::share_report);
  screen(mode | opened::waits | opened::same_report, all_databases, number, name);
}

void launch(const char* name, int report, int wait) {
  PWS* const task = current_pws();
  if (!report) return screen(opened::by_name | (wait ? opened::waits : 0), 1, 0, name);
  text_copy_max(task->request_text, name, sizeof task->request_text - 1);
  task->popup_word = !wait;
  start_program();
}

int do_task() {
  trace_scope trace(377);
  jmpscreen(1, 1, 600, 0);
  return popscreen();
}

int ini_G_screen() {
  PWS* const task = current_pws();
  register_version("14.2(D)", "SCREEN");
  return std::exchange(task->screen_started, 1);
}

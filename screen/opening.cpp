// Opening screens: found by name, number or address, and run by a task of their own.
#include <iomanip>
#include <sstream>
#include <utility>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "captions/captions.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "exports.h"
#include "global_record.h"
#include "interpreter.h"
#include "keyin/keyin.h"
#include "module_numbers.h"
#include "mouse.h"
#include "platform/code_page.h"
#include "platform/main_thread.h"
#include "platform/programs.h"
#include "platform/windows.h"
#include "record/directory.h"
#include "runner/runner.h"
#include "screen.h"
#include "slotio/items.h"
#include "station/station.h"
#include "station/task_windows.h"
#include "tables/dd.h"
#include "tables/screen.h"
#include "task_pool.h"
#include "textops/textops.h"
#include "workspace.h"

using columns = ::screen::text;
static global_record& global = *get_global_record();

namespace {

constexpr char too_many[] = "Maximum number of screens already open";

// What a caller asks for.
struct request {
  int mode;
  bool all_databases;
  std::uint32_t number;
  std::string name;
};

// Finding --------------------------------------------------------------------------------------------------

mlDMA address_by_number(int db, std::uint16_t number) {
  const index_handle numbers = global.slots[db].dd_index[dd::index::number];
  if (!numbers) return 0;
  std::uint8_t wanted[most_key_bytes + 8] = {}, key[sizeof wanted];
  put_key_number(wanted, numbers, 1, dd::type::screen);
  put_key_number(wanted, numbers, 3, number);
  std::memcpy(key, wanted, sizeof key);
  const mlDMA at = ixbest(db, numbers, key);
  return std::memcmp(key, wanted, index_of(numbers).key_length) ? 0 : at;
}

record_ptr refuse(const PWS* task, const std::string& why) {
  if (!task->has(flag::quiet_open)) show_alert(alert::warning, why.c_str());
  return nullptr;
}

record_ptr read_screen(const PWS* task, int db, mlDMA address, const request& r) {
  record_ptr found(rcred(db, address));
  const bool is_screen = found && head_of(found.get())->file == dd::table &&
                         fixed_int(found.get(), dd::fixed::type) == dd::type::screen;
  return is_screen ? std::move(found) : refuse(task, "?Can't read screen " + r.name);
}

// A company's own screen comes before that of the system library.
record_ptr find_screen(const PWS* task, const request& r) {
  int last = 0;
  for (int db = r.all_databases ? 1 : global.first_lookup_database; (db = next_database(db)); last = db++) {
    if (r.mode & opened::by_name) {
      if (record_ptr found = find_in_directory(db, r.name.c_str(), dd::type::screen)) return found;
    } else if (!(r.mode & opened::by_number)) {
      return read_screen(task, db, r.number, r);
    } else if (const mlDMA address = address_by_number(db, static_cast<std::uint16_t>(r.number))) {
      return read_screen(task, db, address, r);
    }
  }
  const std::string numbered = std::to_string(r.number) + " in db " + std::to_string(last);
  return refuse(task, "?Can't find screen " + (r.mode & opened::by_name ? r.name : numbered));
}

// Functions change the flags of prompts while a screen runs. Should the definition be stored so, it opens
// with those that it had at first.
void restore_flags(record_buffer* definition) {
  const std::string kept = occ_text(definition, columns::saved_flags, 0);
  if (kept.empty()) {
    occ_put_text(definition, columns::saved_flags, 0,
                 std::string(occ_text(definition, columns::flags, 0)).c_str());
    return;
  }
  occ_put_text(definition, columns::flags, 0, kept.c_str());
  occ_put_text(definition, columns::hidden, 0, "");
}

// Without its module a screen could do nothing but complain at each key.
bool lacks_module(const PWS* task, const record_buffer* definition) {
  for (const char* item = occ_text(definition, columns::modules, 0); item; item = list_next(item))
    for (const auto& module : module_numbers)
      if (module.number == num_text_to_short(item) && !find_module(module.name)) {
        refuse(task, "The screen " + text_in(definition, columns::name) + " can't be opened: the module " +
                         module.name + " isn't installed.");
        return true;
      }
  return false;
}

// It would take their records for something else.
bool is_of_other_family(const PWS* task, const record_buffer* definition) {
  if (!seed_mode() || !(fixed_int(definition, ::screen::fixed::header) & ::screen::header::standard))
    return false;
  refuse(task,
         "The screen " + text_in(definition, columns::name) + " isn't made for the company of a seed firm.");
  return true;
}

// Some companies have modules of their own. The screen opens all the same.
void check_own_modules(const record_buffer* definition) {
  char list[160];
  text_copy_max(list, occ_text(definition, columns::name, 2), sizeof list - 1);
  if (text_compare_n(list, "DLL: ", 5)) return;
  std::string missing;
  for (const char* at = list + 5; *at;) {
    at += std::strspn(at, " \t,");
    const std::string module(at, std::strcspn(at, " \t,"));
    at += module.size();
    global.version_bits = 0;
    if (!module.empty() && (call_export(module.c_str(), "version_info", "") || !(global.version_bits & 2)))
      missing += "\r" + module + ".DLL";
  }
  if (missing.empty()) return;
  show_alert(alert::warning, ("This installation of Quorvald requires one or more\r"
                              "customized .DLL programs. A search of your computer\r"
                              "found only standard (uncustomized) .DLL files. You\r"
                              "should exit now and reinstall your custom programs.\r"
                              "The following file(s) should be installed:" +
                              missing)
                                 .c_str());
}

// Kinds of screens -----------------------------------------------------------------------------------------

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
  if (!task->scale_x || !task->scale_y) take_scale(task, global.main_window ? screen_scale() : 100);
  const int width = (right - left) * scale_across(task->scale_y) / 100,
            depth = (bottom - top) * task->scale_y / 100;

  window* const below = task->task_window ? task->task_window.load() : global.main_window;
  const box main = global.main_window ? place_of(global.main_window) : box{},
            area = below ? place_of(below) : box{};
  task->popup_rect[0] = area.x - main.x + (area.width - width) / 2;
  task->popup_rect[1] = area.y - main.y + (area.depth - depth) / 2;
  task->popup_rect[2] = task->popup_rect[0] + width;
  task->popup_rect[3] = task->popup_rect[1] + depth;
}

// A company adds entries of its own at the head of the main menu.
void add_own_entries(PWS* task, record_buffer* menu) {
  constexpr int first_entry = 2, last_column = 98;
  const flag_scope quiet(task, flag::quiet_open);
  const record_ptr own = find_screen(task, {opened::by_name, true, 0, "custom menu"});
  if (!own || number_in(own.get(), columns::page, first_entry) != 1) return;
  const int last_entry = occ_count(own.get(), columns::patch_text);
  for (int column = 1; column <= last_column; ++column)
    for (int n = first_entry; n <= last_entry; ++n)
      occ_insert(menu, column, n, text_in(own.get(), column, n).substr(0, 39).c_str());
}

bool is_named(const std::string& name, const char* wanted) {
  return !text_compare_nocase(name.c_str(), wanted);
}

// What the definition says about the way in which it runs.
int kind_of(const record_buffer* definition, const std::string& name, int mode) {
  const int header = header_of(definition);
  const bool menu = is_named(name, "ACCOUNTINGMENU") || is_named(name, "VARMENU") ||
                    (header & ::screen::header::menu && !is_named(name, "CUSTOMMENU"));
  if (!(header & ::screen::header::popup)) return menu ? opened::as_menu : 0;
  const bool offers = header & ::screen::header::menu_popup && !(mode & opened::plain_popup);
  return opened::as_popup | (menu || offers ? opened::as_menu : 0);
}

// Ways of running ------------------------------------------------------------------------------------------

// The caller calls the functions himself.
void load_into(PWS* task, const opening& o) {
  rcdmp(std::exchange(task->screen_record, o.definition));
  task->screen_mode = static_cast<std::uint16_t>(o.mode);
  task->handover = o.handover;
  task->saved_global_handover = o.purpose;
  text_copy_max(task->screen_name, o.name.c_str(), sizeof task->screen_name - 1);
  if (task->has(flag::load_only))
    nullscreenarrays(o.definition);
  else
    loadscrfuncs(o.definition);
}

// The main menu belongs to the thread that opens it, until the user signs off.
void run_menu(PWS* task, const opening& o) {
  if (is_named(o.name, "ACCOUNTINGMENU")) add_own_entries(task, o.definition);
  const flag_scope menu(task, flag::menu_or_start);
  global.menu_record = nullptr;  // that of the last user goes now
  load_into(task, o);
  captions_task_start();
  task->at_main_menu = true;
  global.global_flags |= state_bit::menu_running;
  while (!(global.global_flags & state_bit::menu_ends)) serve_events(60000);
  global.global_flags &= ~(state_bit::menu_running | state_bit::menu_ends);
  task->at_main_menu = false;
}

// The opener needs nothing of its own meanwhile, not even its drawing lock.
void wait_for_child(PWS* task) {
  const auto closed = [task] { return !task->waiting_for_child || global.shutdown_state == 3; };
  while (!closed()) {
    if (on_main_thread())
      serve_events(1000);
    else
      wait_until({&task->waiting_for_child, &global.shutdown_state, &task->key_event},
                 [&] { return closed() || task->resize_pending; });
    follow_resize(task);
  }
}

// `works_it`: the caller goes on in the new screen's fields, so that has to be at rest first.
void run_by_task(PWS* task, const opening& o, bool works_it) {
  if (o.mode & opened::as_popup) place_popup(task, o.definition);
  const bool is_question = o.mode & opened::as_popup && o.mode & opened::by_name &&
                           !(o.mode & opened::beside) && !works_it && !on_main_thread();
  task->waiting_for_child = o.mode & opened::waits || is_question;
  const dc_yield rest(task->dc_lock);
  PWS* const child = start_task(o);
  if (!child) {
    task->waiting_for_child = 0;
    if (global.shutdown_state == 3) return;
    rcdmp(o.definition);
    show_alert(alert::warning, too_many);
    return;
  }
  if (works_it && !on_main_thread()) child->await(flag::waiting_for_keys);
  wait_for_child(task);
  task->await(flag::opener_waits, false);
}

// What one screen leaves in a task, and the next must not find.
void forget_screen(PWS* task) {
  const flag_scope in_use_further_up(task, flag::keep_prompts);
  end_task_databases();
  release_prompt_tools();
  close_task_window(task);
  for (const task_flag f : {flag::end_screen, flag::painted, flag::painted_once, flag::jump, flag::changed,
                            flag::special_right, flag::is_popup, flag::parent_scale})
    task->lower(f);
  *task->caption = 0;
  task->highest_page = task->page_count = 0;
  task->fitted_zoom = task->stop_word = 0;
  std::memset(task->page_memory, 0, sizeof task->page_memory);
}

// The screen of the task gives way to the next one. Who has waited for the former goes on.
void run_in_place(PWS* task, const opening& o) {
  if (o.mode & opened::as_popup) place_popup(task, o.definition);
  forget_screen(task);
  let_parent_go_on(task);
  if (o.mode & opened::as_popup) {
    task->raise(flag::is_popup);
    task->raise(flag::parent_scale);
  }
  take_screen(task, o);
  const std::uint16_t busy = task->dispatch_busy.exchange(0);
  run_screen(task);
  task->dispatch_busy += busy;
  forget_screen(task);
}

// Words are parted by blanks, or stand in quotes. No shell reads them.
void start_command_line(const char* line) {
  std::istringstream in(to_utf8(line));
  std::vector<std::string> words;
  for (std::string word; in >> std::quoted(word, '"', '\0');) words.push_back(word);
  if (!words.empty()) start_program_file(words[0].c_str(), {words.begin() + 1, words.end()}, false);
}

int screens_above(const PWS* task) {
  const lock_scope hold(global.use_count_lock);
  int count = 0;
  for (; task; task = task->parent_pws) count += !task->has(flag::ended);
  return count;
}

// True: it has run in the place of the task's own.
bool open_one(PWS* task, request r) {
  if (task->take(flag::wait_for_next)) r.mode |= opened::waits;
  if (task->has(flag::no_warnings) && !(r.mode & opened::functions_only)) return false;
  const bool works_it = r.mode & opened::functions_only, in_place = task->take(flag::run_in_place);
  // A screen that the user sees asks for one hidden screen at a time.
  const bool driven = task->task_window ? task->take(flag::driven) : task->has(flag::driven);
  if (driven) r.mode |= opened::functions_only;
  opening o{.parent = task, .handover = task->handover.exchange(0), .purpose = global.global_handover};
  record_ptr definition = find_screen(task, r);
  if (!definition || is_of_other_family(task, definition.get()) || lacks_module(task, definition.get()))
    return false;
  char name[60];
  o.name = text_trim(text_copy_max(name, occ_text(definition.get(), columns::name, 1), sizeof name - 1));
  o.mode = r.mode | kind_of(definition.get(), o.name, r.mode);
  restore_flags(definition.get());

  const bool loads_only = task->has(flag::load_only) || (works_it && !driven && !task->task_window);
  const bool is_menu = !loads_only && o.mode & opened::as_menu && !(o.mode & opened::as_popup);
  const bool menu_runs = global.global_flags & state_bit::menu_running;
  if (is_menu && menu_runs && is_named(o.name, text_in(global.menu_record, columns::name).c_str())) {
    post_to_main(activate_main_window);
    return false;
  }
  o.definition = definition.release();  // it belongs to whoever runs the screen
  if (loads_only) {
    load_into(task, o);
    if (task->has(flag::load_only)) task->raise(flag::driven);
    return false;
  }
  if (is_menu && !menu_runs) {
    run_menu(task, o);
    return false;
  }
  check_own_modules(o.definition);
  const bool unseen = r.mode & opened::functions_only;  // it covers no message
  if (task->help_popup && !unseen) unhelp();
  if (task->hotbitmap) zap_bitmap();
  if (in_place && !on_main_thread()) {
    run_in_place(task, o);
    return true;
  }
  const bool takes_over = !unseen && !(o.mode & opened::as_popup);
  if (takes_over) show_mouse(task, mouse_shape::wait);
  run_by_task(task, o, works_it);
  if (takes_over) show_mouse(task, mouse_shape::arrow);
  return false;
}

// The key or click that has opened a screen is used up.
void forget_input(PWS* task) {
  task->pressed_keys = 0;
  task->reqevent = 0;
  task->input.exit_key = 0;
  task->dragprompt = task->lasthot = task->presshot = task->goto_prompt = 0;
}

}

void screen(int mode, int all_databases, std::uint32_t number, const char* name) {
  constexpr int deepest = 50;
  trace_scope trace(566);
  PWS* const task = current_pws();
  const in_use busy(task);
  if (!task->screen_started) ini_G_screen();
  if (!task->task_database) task->task_database = global.default_database ? global.default_database : 1;
  if (screens_above(task) >= deepest) {
    show_alert(alert::warning, too_many);
    return;
  }
  if (!(mode & (opened::by_name | opened::by_number | opened::by_address))) {
    if (mode & opened::program && name) start_command_line(name);
    return;
  }
  char wanted[160];
  request r{mode, all_databases != 0, number, text_copy_max(wanted, name ? name : "", sizeof wanted - 1)};
  const std::uint16_t prompt = task->curprompt;
  const std::int16_t line = task->curline;
  const std::uint8_t page = task->page_byte;
  const bool has_own_screen = task->task_window || task->work_record;
  bool replaced = false;
  for (;;) {
    replaced |= open_one(task, r);
    PutPWS(task);
    forget_input(task);
    if (task->has(flag::closed) || !task->take(flag::reopen)) break;
    r = {opened::by_name, false, 0, text_copy_max(wanted, task->request_text, sizeof wanted - 1)};
    task->curprompt = prompt;
    task->curline = line;
    task->page_byte = page;
    global.global_handover = task->saved_global_handover;
  }
  if (replaced && has_own_screen) task->raise(flag::closed);  // nothing is left of it to end
  if (task->take(flag::to_main_database)) select_database(global.main_database);
  CleanupPWS();
}

void screen_zex(int mode, int all_databases, std::uint32_t number, const char* name) {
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

void force_display(PWS* task) { post_window_command(task, window_command::show); }

int ini_G_screen() {
  PWS* const task = current_pws();
  register_version("14.2(D)", "SCREEN");
  return std::exchange(task->screen_started, 1);
}

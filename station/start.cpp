#include "start.h"
#include <unistd.h>
#include <climits>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <utility>
#include "alerts/alerts.h"
#include "alerts/lost_drive.h"
#include "bookkit/bookkit.h"
#include "bookkit/clock.h"
#include "conduit/conduit.h"
#include "corekit/corekit.h"
#include "dealers.h"
#include "exports.h"
#include "get/common.h"
#include "get/get.h"
#include "global_record.h"
#include "platform/code_page.h"
#include "platform/drives.h"
#include "platform/heaps.h"
#include "platform/long_waits.h"
#include "platform/main_thread.h"
#include "platform/process_end.h"
#include "record/check.h"
#include "record/looks.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "slotio/items.h"
#include "station/closing.h"
#include "station/colours.h"
#include "station/main_window.h"
#include "station/task_windows.h"
#include "tables.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

namespace {

constexpr int design_width = 1024, design_depth = 700;  // for which screens are laid out

std::string setting(const char* key, const std::string& otherwise) {
  char text[260];
  return get_station_setting(key, text, sizeof text) ? text : otherwise;
}

std::uint16_t chosen_day = 0;  // 0: the clock's

// The clock: seconds, the time as texts show it, and the day, which may change while the program runs.
void tell_time() {
  const std::time_t now = std::time(nullptr);
  const std::uint16_t day = chosen_day ? chosen_day : day_of(now);
  global.tick = static_cast<std::uint64_t>(now);
  if (global.today.exchange(day) != day) wake(&global.today);
  time_minutes_to_text(time_of_day(), global.time_text);
}

void fill_global_record() {
  global.shared_heap = global.shared_heap ? global.shared_heap : create_heap();
  global.main_thread_id = thread_id();
  global.base_width = design_width;
  global.base_height = design_depth;
  global.default_font_size = global.second_font_size = 16;
  for (auto* face : {&global.default_face, &global.second_face})
    text_copy_max(*face, "ARIAL", sizeof *face - 1);
  global.main_database = global.default_database = global.first_lookup_database = company_slot;
  global.client_number = static_cast<std::uint32_t>(getpid());
  get_station_setting("STATION ID", global.station_code, sizeof global.station_code);
  if (!*global.station_code) gethostname(global.station_code, sizeof global.station_code - 1);
  global.default_printer_id = static_cast<std::uint32_t>(std::atoi(setting("DEFAULT PRINTER", "0").c_str()));
  const auto folder = [](const char* key, auto& member) {
    std::string path = setting(key, "");
    if (!path.empty() && !path.ends_with('/')) path += '/';
    text_copy_max(member, path.c_str(), sizeof member - 1);
  };
  folder("DATA FOLDER", global.base_folder);
  folder("ALTERNATIVE FOLDER", global.alternative_folder);
  tell_time();
}

bool open_databases(std::string company) {
  look_anew();
  if (company.empty()) company = setting("DATABASE", usual_company());
  const bool is_folder = ask_drive([&] {
    std::error_code unreadable;
    return std::filesystem::is_directory(host_path(company.c_str()), unreadable);
  });
  if (is_folder) company += "/company.dat";
  const std::string library = setting("SYSTEM LIBRARY", from_utf8(program_folder()) + "QUORVALD.LIB");
  if (!kelopen(library.c_str())) return false;
  const std::string libraries = library.substr(0, library.rfind('/') + 1),
                    old_library = libraries + "PRAXTON.LIB";
  if (disk_exists(old_library.c_str())) kelopen(old_library.c_str());
  if (kelopen(company.c_str()) != company_slot || !take_family(company_slot, libraries)) return false;
  make_tmpidx_lib();
  keep_tables();
  const bool is_company = global.tables[T_USER][company_slot].number;  // an empty file opens, too
  if (is_company) read_company_settings();
  if (failed_looks(company_slot)) {  // a table or setting that wasn't found would be missing all day
    take_shown();                    // all that has failed for that reason
    show_alert(alert::in_log, (company + " couldn't be read just now. Try again.").c_str());
    return false;
  }
  if (!is_company) {
    show_alert(alert::in_log, (company + " isn't the file of a company.").c_str());
    return false;
  }
  missing_functions(library_slot);
  return true;
}

// Until the company is open nothing has been done yet that would need an orderly end.
void ask_to_leave() {
  if (tell_waiting) end_process(0);
  leave_station();
}

// A station that stands still can keep this one waiting before there is a window.
void show_waiting_window(const char* text) {
  if (!global.main_window && !open_main_window(ask_to_leave)) return;
  show_menu({}, nullptr, text);
  serve_events(100);
}

// What was shown so far went to the log only.
void tell_failure(bool headless) {
  std::string text = "The company can't be opened.";
  for (const shown_text& s : take_shown()) text += '\n' + s.text;
  std::fprintf(stderr, "%s\n", to_utf8(text).c_str());
  if (!headless && (global.main_window || open_main_window([] {}))) show_alert(alert::error, text.c_str());
}

// Of a folder that the desktop has mounted, say, nobody knows what it does with locks and written bytes. Each
// company is told of once.
void warn_of_loose_drive() {
  constexpr char told[] = "LOOSE DRIVE";
  const std::string company = text_in(global.database_names, 1, company_slot);
  if (drive_of(global.slots[company_slot].file) != drive_kind::loose || setting(told, "") == company) return;
  show_alert(alert::plain,
             "The drive with the company's file isn't safe for several stations at once:\n"
             "what one of them files may be lost. Work with one station only, or\n"
             "let your administrator mount the drive by SMB or NFS.");
  put_station_setting(told, company.c_str());
}

// Else he would hear of it when he files what he has typed.
void warn_of_read_only_company() {
  if (!is_read_only(company_slot)) return;
  show_alert(alert::plain,
             "You can look things up, but not file anything: this company can only be read.\n"
             "Whoever looks after its drive can let you write.");
}

std::string written_date(std::uint16_t day) {
  char date[12];
  return get::pictured("' /  /   '", date_day_to_mmddyyyy(day, date));
}

// Each document gets the clock's day. That of a machine whose battery is empty lies years back.
void warn_of_slow_clock() {
  const std::int64_t changed = disk_changed_at(text_in(global.database_names, 1, company_slot).c_str());
  const std::uint16_t day = day_of(std::time(nullptr)), last = day_of(std::max<std::int64_t>(changed, 0));
  if (day >= last) return;
  show_alert(alert::plain,
             ("This computer's clock says " + written_date(day) + ",\nbut the company was last changed on " +
              written_date(last) + ".\nIf the clock is wrong, set it first: new documents get its date.")
                 .c_str());
}

// Ending ---------------------------------------------------------------------------------------------------

int leaving = 0;  // the timer that looks after the tasks on their way out
closing_screens closing;
bool next_user = false;

void wake_all_tasks() {
  lock_scope hold(global.use_count_lock);
  for (PWS* task = global.workspace_list; task; task = task->next_pws) signal_event(task->key_event);
}

void set_state(std::uint16_t state) {
  global.shutdown_state = state;
  wake(&global.shutdown_state);
  wake_all_tasks();
}

void stop_leaving() {
  stop_timer(leaving);
  leaving = 0;
}

void end_menu() {
  stop_leaving();
  if (!next_user) set_state(3);
  global.global_flags |= state_bit::menu_ends;
  wake(&global.global_flags);
  post_to_main([] {});
}

void end_without_questions() {
  if (!leaving) return;
  next_user = false;  // what is still running belongs to this one
  {
    lock_scope hold(global.use_count_lock);
    for (PWS* task = global.workspace_list; task; task = task->next_pws) {
      task->quit_requested = true;
      task->raise(flag::system_closing);
    }
  }
  end_menu();
}

void call_off() {
  next_user = false;
  stop_leaving();
  {
    lock_scope hold(global.use_count_lock);
    for (PWS* task = global.workspace_list; task; task = task->next_pws) task->quit_requested = false;
  }
  set_state(0);
}

// What doesn't answer may be in the middle of its work: only the user can give it up.
void ask_about_stuck_screens() {
  static bool asking = false;
  if (std::exchange(asking, true)) return;
  post_to_main([] {  // a timer that waits for an answer couldn't be stopped
    const std::string question =
        closing.stuck_screens() + "is still working, or doesn't answer.\nEnd Quorvald all the same";
    activate_main_window();
    const bool ends = ask_yes_no(message::caution | message::important, question.c_str());
    asking = false;
    if (ends)
      end_without_questions();
    else if (leaving)
      call_off();
  });
}

// A module whose user doesn't want to lose his work calls all of it off by setting the state back to 0.
void ask_next_task() {
  if (global.shutdown_state == 0) return call_off();
  switch (closing.go_on()) {
    case closing_screens::state::asking: break;
    case closing_screens::state::all_closed: return end_menu();
    case closing_screens::state::called_off: return call_off();
    case closing_screens::state::stuck: return ask_about_stuck_screens();
  }
}

void begin_leaving(bool urgent) {
  constexpr int look_every = 50;
  if (!leaving) {
    set_state(1);
    closing = {};
    leaving = run_every(look_every, ask_next_task);
  }
  if (urgent) end_without_questions();
}

// A lost database ends the system by itself. Between two users the state is still that of the sign-off.
void each_second() {
  tell_time();
  if (global.shutdown_state && !leaving && !next_user && global.shutdown_state != 3) begin_leaving(true);
}

void listen_for_outside_callers() {
  char path[260];
  if (get_station_setting("SOCKET", path, sizeof path) &&
      !open_conduit(to_utf8(path).c_str(), answer_directory_request))
    log_line(("Outside callers can't connect: no socket can be made at " + std::string(path)).c_str());
  if (seed_mode() && get_station_setting("DEALER SOCKET", path, sizeof path) &&
      !open_dealer_socket(to_utf8(path).c_str(), answer_dealer_call))
    log_line(("Dealers can't connect: no socket can be made at " + std::string(path)).c_str());
}

// All screens inherit it from the main task.
void guard_amounts() {
  PWS* const task = current_pws();
  const flag_scope quiet(task, flag::quiet);
  task->set(flag::hide_amounts, !user_has_module(area::balances));
}

// Task threads end by themselves once the state is 3. One that hangs doesn't keep the others from their end.
bool tasks_have_ended() {
  constexpr int patience = 5000;
  const std::uint32_t start = clock_ms();
  while (global.pool_total && clock_ms() - start < patience) {
    for (event& e : global.pool_events) signal_event(e);
    set_state(3);  // a screen whose question was broken off takes that for No, and calls the end off
    serve_events(20);
  }
  return !global.pool_total;
}

}

void set_station_day(std::uint16_t day) {
  chosen_day = day;
  tell_time();
}

std::string program_folder() {
  char path[PATH_MAX];
  const ssize_t length = readlink("/proc/self/exe", path, sizeof path);
  const std::string program(path, std::max<ssize_t>(length, 0));
  return program.substr(0, program.rfind('/') + 1);
}

std::string usual_company() {
  const char *data = std::getenv("XDG_DATA_HOME"), *home = std::getenv("HOME");
  const std::string folder = data && *data ? data : std::string(home ? home : "") + "/.local/share";
  return from_utf8(folder + "/quorvald/My company/company.dat");
}

bool start_station(const station_start& how) {
  if (!start_main_thread(how.headless)) {
    std::fprintf(stderr, "kelmar: there is no display to open a window on.\n");
    return false;
  }
  fill_global_record();
  tell_of_lost_drives();
  load_looks();
  global.home_pws = global.protected_pws = current_pws();
  load_modules((program_folder() + "../modules").c_str());
  if (!how.headless && !how.played) tell_waiting = show_waiting_window;
  const bool opened = open_databases(how.company);
  tell_waiting = nullptr;
  if (!opened) {
    tell_failure(how.headless || how.played);
    return false;
  }
  use_station_colours();
  if (!global.main_window && !open_main_window(ask_to_leave)) return false;
  if (!how.played) {
    warn_of_loose_drive();
    warn_of_read_only_company();
    warn_of_slow_clock();
  }
  listen_for_outside_callers();
  run_every(1000, each_second);
  on_end_signal([] {
    constexpr int time_for_answers = 10'000;
    begin_leaving(false);
    run_after(time_for_answers, end_without_questions);
  });
  return true;
}

void leave_station(bool urgent) {
  post_to_main([urgent] { begin_leaving(urgent); });
}

void sign_off_station() {
  post_to_main([] {
    next_user = true;
    begin_leaving(false);
  });
}

// When the drive breaks just then, the screen may not open: the program would end without a word.
static void let_sign_on() {
  std::uint32_t failed_before;
  do {
    failed_before = failed_looks(company_slot);
    screen(opened::by_name | opened::waits, 1, 0, "LOGIN");
  } while (!*global.user_name && !global.shutdown_state && failed_looks(company_slot) != failed_before);
}

void run_station() {
  while (!global.shutdown_state) {
    sign_off();
    *global.global_modules = *global.global_functions = 0;  // they might open something
    show_menu({}, nullptr);
    let_sign_on();
    if (!*global.user_name || global.shutdown_state) break;
    guard_amounts();
    load_global_functions();
    global.global_flags |= state_bit::menu_ready;
    begin_menu_task();
    screen(opened::by_name, 1, 0, "ACCOUNTINGMENU");
    end_menu_task();
    if (!std::exchange(next_user, false)) break;
    set_state(0);
  }
}

void end_station() {
  set_state(3);
  close_conduit();
  if (!tasks_have_ended()) {
    log_line("A task didn't end. The program ends without it.");
    _exit(1);
  }
  rcdunlok(-1, 0);
  for (int slot = 1; slot < database_slots; ++slot)
    if (global.slots[slot].number) kelclose(slot);
  close_main_window();
  stop_main_thread();
}

// What becomes of a finished file: an office program or the desktop's viewer opens it, or the mail program
// takes it. Names and texts go to them as arguments, and no shell reads those.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "key_codes.h"
#include "keyin/key_queue.h"
#include "outputs.h"
#include "platform/code_page.h"
#include "platform/programs.h"
#include "record/kept_files.h"
#include "rightskit/rightskit.h"
#include "run.h"
#include "textops/textops.h"

namespace {

struct office_program {
  const char *setting, *opened_by;
};
constexpr office_program spreadsheets{"EXCEL PATH", "a spreadsheet program"},
    word_processors{"WINWORD PATH", "a word processor"}, pdf_readers{"ACROBAT PATH", "a PDF viewer"};

// A station that runs without a display has nobody to show anything to.
bool has_desktop() {
  const char* platform = std::getenv("QT_QPA_PLATFORM");
  if (platform && !std::strcmp(platform, "offscreen")) return false;
  return std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY");
}

std::string as_argument(const char* file) {
  const std::string path = host_path(file);
  return path.starts_with('-') ? "./" + path : path;
}

// What prints may be worked by the screen that the user types into.
bool types_on(PWS* printing) {
  for (PWS* task = printing; task; task = task->parent_pws)
    if (user_goes_on(task)) return true;
  return printing->has(flag::closed) || get_global_record()->shutdown_state == 3;
}

// The desktop's helpers end as soon as they have handed a file on. One that knows no program for it looks for
// a browser first, which takes a busy station long. Nobody has to wait for that: a key or a click ends it.
bool start_helper(const char* helper, const std::vector<std::string>& arguments) {
  constexpr int most_ms = 20000;
  PWS* const task = current_pws();
  const dc_yield rest(task->dc_lock);
  const bool started = start_for_user(helper, arguments, most_ms, [task] { return types_on(task); });
  drop_first_key(task, key::esc);  // it meant the waiting, not the screen
  return started;
}

// The desktop would show a web page in a browser, so the office suite is asked first.
bool open_on_desktop(const char* file) {
  if (!has_desktop()) return true;
  const report_area* area = current_pws()->report_area;
  if (area && area->to_word && start_for_user("soffice", {"--writer", as_argument(file)})) return true;
  if (area && area->to_spreadsheet && start_for_user("soffice", {"--calc", as_argument(file)})) return true;
  return start_helper("xdg-open", {as_argument(file)});
}

bool mail_on_desktop(const char* file, const char* subject, const char* text) {
  return !has_desktop() || start_helper("xdg-email", {"--utf8", "--subject", to_utf8(subject), "--body",
                                                      to_utf8(text), "--attach", as_argument(file)});
}

// The program that the station names, or else the user. One that can't be started is forgotten.
bool open_with_named(const office_program& kind, const char* file) {
  char program[260] = "";
  if (!get_station_setting(kind.setting, program, sizeof program) && &kind == &spreadsheets &&
      current_database())
    get_setting(nullptr, 0, kind.setting, program, sizeof program - 1);
  if (!*program || !has_desktop()) return false;
  const bool started = start_for_user(program, {as_argument(file)});
  put_station_setting(kind.setting, started ? program : "");
  return started;
}

// The place that the user chooses may lie on another disk. What stands there is replaced by the whole file.
bool move_file(const char* from, const char* to) {
  if (is_kept_file(to)) return false;
  if (disk_rename(from, to)) return true;
  const std::string draft = draft_name(to);
  const disk_file in = disk_open(from, file_mode::read_only),
                  out = disk_open(draft.c_str(), file_mode::create | file_mode::must_be_new);
  std::vector<char> part(64 * 1024);
  std::int64_t at = 0, count;
  while ((count = disk_read(in, at, part.data(), part.size())) > 0 &&
         disk_write(out, at, part.data(), count) == count)
    at += count;
  const bool whole = !count && out != no_file;
  disk_close(in);
  disk_close(out);
  if (whole && disk_rename(draft.c_str(), to)) return disk_remove(from);
  disk_remove(draft.c_str());
  return false;
}

void save_elsewhere(report_area& area) {
  char chosen[sizeof area.out_file];
  text_copy_max(chosen, area.out_file, sizeof chosen - 1);
  const char* extension = area.to_word ? "HTM" : area.to_csv ? "CSV" : "XLSX";
  if (!choose_file(6, extension, chosen, sizeof chosen - 1) || !text_compare_nocase(chosen, area.out_file))
    return;
  if (move_file(area.out_file, chosen))
    text_copy_max(area.out_file, chosen, sizeof area.out_file - 1);
  else
    show_alert(alert::warning,
               (std::string("The report could not be copied there. It is in ") + area.out_file).c_str());
}

void send_by_mail(const char* file) {
  const PWS* task = current_pws();
  const std::string title = *task->caption ? task->caption : task->first_caption;
  if (report_desktop.mail_file(file, "Varnex Report",
                               ("Quorvald Varnex Report: " + title.substr(0, 89)).c_str()))
    return;
  beep(1);
  show_alert(alert::warning,
             (std::string("No mail program could be started. The report is in ") + file).c_str());
}

}

desktop_programs report_desktop{open_on_desktop, mail_on_desktop};

void hand_over_file(report_area& area) {
  const char* file = area.to_pdf ? area.pdf_file : area.out_file;
  if (area.to_email) return send_by_mail(file);
  if (area.state.state_flags & report_flag::leave_file_closed) return;
  const office_program* kind = area.to_pdf           ? &pdf_readers
                               : area.to_spreadsheet ? &spreadsheets
                               : area.to_word        ? &word_processors
                                                     : nullptr;
  if (!kind || open_with_named(*kind, file) || report_desktop.open_file(file)) return;
  if (!area.to_pdf && current_database() && setting_is_on("EXCEL TO FILE"))
    save_elsewhere(area);
  else
    show_alert(alert::plain,
               (std::string("The report is in ") + file + ".\rNo program here opens it: install " +
                kind->opened_by + ", then print once more.")
                   .c_str());
}

// The files that reports go to: the names that are proposed, and the screens on which the user changes them.
#include <ctime>
#include <map>
#include <utility>
#include "alerts/alerts.h"
#include "dataset/dataset.h"
#include "file_screens.h"
#include "global_record.h"
#include "key_codes.h"
#include "outputs.h"
#include "platform/devices.h"
#include "pointerkit/pointerkit.h"
#include "record/kept_files.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "run.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
#include "tables/defaults.h"
#include "textops/textops.h"

namespace {

constexpr int longest_name = 259;
constexpr const char* will_be_overwritten = "This file exists and will be overwritten";

// Prompts of the screens that ask for a file.
namespace field {
enum { name = 3, opens_file, as_csv, status, answer = 8 };
}

std::string text_of(record_handle r, int field) {
  const char* text = occ_text(r, field, 1);
  return std::string(without_outer_blanks({text, static_cast<std::size_t>(text_length(text))}));
}

// Names -----------------------------------------------------------------------------------------------------

std::string folder_of(const char* setting) {
  char folder[200] = "";
  if (current_database()) get_setting(nullptr, 0, setting, folder, sizeof folder - 1);
  for (const char* usual : {"MY DOCUMENTS", "MY_DOCUMENTS", "MYDOCUMENTS"})
    if (text_find_nocase(folder, usual)) *folder = 0;
  if (!*folder) return documents_folder();
  const char last = *text_last_char(folder);
  return last == '/' || last == '\\' ? folder : std::string(folder) + '/';
}

std::string numbered(const std::string& start, int number, const char* extension) {
  char digits[12];
  std::snprintf(digits, sizeof digits, "%05d", number % 100000);
  return start + digits + extension;
}

// "": it can be written.
std::string why_not_writable(const char* file, const std::string& advice = "") {
  if (is_device(file)) return "";
  if (is_kept_file(file)) return file + std::string(kept_file_text);
  if (is_open_elsewhere(file))
    return std::string(file) + "\ris open in another program. Close it there, or choose another name.";
  const disk_file there = disk_open(file, 0);
  const bool replaceable = there != no_file || errno == ENOENT;
  const disk_file beside = disk_open(draft_name(file).c_str(),
                                     file_mode::create | file_mode::must_be_new | file_mode::delete_on_close);
  disk_close(there);
  disk_close(beside);
  return replaceable && beside != no_file ? "" : "File path or directory error.\r" + advice;
}

std::size_t extension_at(const std::string& name) {
  const std::size_t at = name.find_last_of("./\\");
  return at != std::string::npos && name[at] == '.' ? at : name.size();
}

bool has_extension(const std::string& name, const char* extension) {
  return !text_compare_nocase(name.c_str() + extension_at(name), extension);
}

std::string in_working_folder(const std::string& name) {
  const global_record& global = *get_global_record();
  if (name.find_first_of(":/\\") != std::string::npos || is_device(name.c_str())) return name;
  const std::string folder = std::string(global.base_folder) + global.base_subfolder;
  return (folder.empty() ? documents_folder() : folder) + name;
}

// While a report is made, its name is taken for all stations that write into the folder. That tells an empty,
// locked file: for a PDF under its own name until the report replaces it, else under a hidden one.
struct taken_name {
  std::string name;
  disk_file file;
};
std::mutex taken_lock;
std::map<const report_area*, taken_name> taken_names;

void keep_taken(const report_area& area, taken_name&& taken) {
  const std::lock_guard hold(taken_lock);
  taken_names[&area] = std::move(taken);
}

std::string hidden(std::string name) { return name.insert(name.find_last_of("/\\") + 1, ".") + ".taken"; }

// What is older than a few minutes has been looked at, and its name serves again; until then the program that
// shows it may still be starting. A mail reads its PDF only when it is sent, which may be hours after it was
// begun: another report there would go to the wrong people.
bool is_still_needed(const std::string& report) {
  const int kept_seconds = has_extension(report, ".pdf") ? 24 * 60 * 60 : 6 * 60;
  const disk_file f = disk_open(report.c_str(), file_mode::read_only);
  const bool is_empty = !disk_size(f);
  disk_close(f);
  return !is_empty && std::abs(std::time(nullptr) - disk_changed_at(report.c_str())) < kept_seconds;
}

// A file of an earlier report is written anew, unless somebody still looks at it.
std::string first_free(const report_area& area, const char* setting, const char* stem,
                       const char* extension) {
  constexpr int most_tries = 1001;
  const std::string start = folder_of(setting) + stem;
  for (int n = 1; n <= most_tries; ++n) {
    const std::string name = numbered(start, n, extension), mark = hidden(name);
    if (is_still_needed(name) || !why_not_writable(name.c_str()).empty()) continue;
    const disk_file file = disk_open(mark.c_str(), file_mode::create | file_mode::exclusive);
    if (file == no_file && errno == EWOULDBLOCK) continue;
    keep_taken(area, {mark, file});
    return name;
  }
  return numbered(start, 1, extension);
}

// The text file of the report before, else the company's usual one.
std::string proposed_text_file(const report_area& area) {
  const auto is = [&](const char* extension) { return has_extension(area.out_file, extension); };
  if (*area.out_file && !is(".xlsx") && !is(".csv") && !is(".htm")) return area.out_file;
  const record_ptr company(current_database() ? rcone(current_database(), defaults::record) : nullptr);
  const char* usual = occ_text(company.get(), defaults::text::settings, defaults::settings::report_file);
  return in_working_folder(text_length(usual) ? std::string(usual, text_length(usual)) : "REPORT.TXT");
}

void take_name(report_area& area, std::string name) {
  if (area.to_spreadsheet) name = name.substr(0, extension_at(name)) + (area.to_csv ? ".csv" : ".xlsx");
  if (area.to_word && extension_at(name) == name.size()) name += ".HTM";
  text_copy_max(area.out_file, name.c_str(), longest_name);
}

// An export file's lines are separated already, as its report says: a spreadsheet of it is a csv file.
bool prints_data(const report_area* area) {
  return area && area->state.state_flags & report_flag::plain_text;
}

// Asking ----------------------------------------------------------------------------------------------------

bool ask_for_file(report_area& area) {
  PWS* const task = current_pws();
  const PWS* child_before = task->child_pws;
  const std::uint16_t key = task->last_key, event = task->reqevent;
  const std::uint64_t record = task->handover.exchange(0);
  screen(opened::by_name | opened::waits, 1, 0,
         area.to_spreadsheet ? "printtoexcel"
         : area.to_word      ? "printtoword"
                             : "printtofile");
  task->last_key = key;
  task->reqevent = event;
  task->handover = record;
  constexpr int child = 1;
  if (task->child_pws == child_before || text_of(child, field::answer) == "Q" ||
      text_of(child, field::name).empty())
    return false;

  area.to_csv = !area.to_word && text_of(child, field::as_csv) == "Y";
  take_name(area, in_working_folder(text_of(child, field::name)));
  if (area.to_spreadsheet || area.to_word) {
    area.state.state_flags &= ~report_flag::leave_file_closed;
    if (text_of(child, field::opens_file) != "Y") area.state.state_flags |= report_flag::leave_file_closed;
  }
  return true;
}
}

bool choose_output_file(report_area& area, const std::string& named) {
  area.to_csv = area.to_spreadsheet && (prints_data(&area) || has_extension(named, ".csv"));
  take_name(area, !named.empty() ? in_working_folder(named)
                  : area.to_spreadsheet
                      ? first_free(area, "EXCEL FOLDER", "varnex_excel_", area.to_csv ? ".csv" : ".xlsx")
                  : area.to_word ? first_free(area, "WORD FOLDER", "varnex_word_", ".htm")
                                 : proposed_text_file(area));
  for (bool asks = named.empty();; asks = true) {
    if (asks && !ask_for_file(area)) {
      release_name(area);
      return false;
    }
    const std::string why = why_not_writable(area.out_file, "Click [OK] to type correct path.");
    if (why.empty()) return true;
    show_alert(alert::warning, why.c_str());
    if (!current_pws()->task_window) return false;  // nobody is there to type another
  }
}

void name_pdf(report_area& area) {
  constexpr int most_numbers = 99999;
  const std::string start = folder_of("PDF FOLDER") + "varnex_pdf_";
  release_name(area);
  taken_name taken{"", no_file};
  for (int n = 1; n <= most_numbers && taken.file == no_file; ++n) {
    taken.name = numbered(start, n, ".pdf");
    const char* const name = taken.name.c_str();
    if (is_still_needed(name) || (disk_exists(name) && !why_not_writable(name).empty())) continue;
    taken.file = disk_open(name, file_mode::create | file_mode::exclusive);
    if (taken.file == no_file && errno != EWOULDBLOCK) break;  // the user is told when it is written
    // Another station may have been quicker, and be done with it by now.
    if (!disk_exists(name) || is_still_needed(name)) disk_close(std::exchange(taken.file, no_file));
  }
  text_copy_max(area.pdf_file, taken.name.c_str(), longest_name);
  keep_taken(area, std::move(taken));
}

bool choose_pdf_file(report_area& area, const std::string& named) {
  area.pdf_named = !named.empty();
  if (area.pdf_named)
    text_copy_max(area.pdf_file, in_working_folder(named).c_str(), longest_name);
  else {
    name_pdf(area);
    release_name(area);
  }
  const std::string why =
      why_not_writable(area.pdf_file, std::string("The PDF can't be written to ") + area.pdf_file);
  if (!why.empty()) show_alert(alert::warning, why.c_str());
  return why.empty();
}

void release_name(const report_area& area) {
  const std::lock_guard hold(taken_lock);
  const auto taken = taken_names.extract(&area);
  if (!taken) return;
  const auto& [name, file] = taken.mapped();
  const disk_file there = disk_open(name.c_str(), file_mode::read_only);
  if (!disk_size(there)) disk_remove(name.c_str());
  disk_close(there);
  disk_close(file);
}

// The screens' functions ------------------------------------------------------------------------------------

static bool tell_whether_there() {
  const std::string name = in_working_folder(text_of(0, field::name));
  const bool there = !is_device(name.c_str()) && disk_exists(name.c_str());
  occ_put_text(0, field::status, 1, there ? will_be_overwritten : "New file will be created");
  return there;
}

// Until the user goes on the answer is no, however the screen ends.
void load_disk_report() {
  PWS* const task = current_pws();
  const PWS* parent = task->parent_pws;
  const report_area* area = parent ? parent->report_area : nullptr;
  occ_put_text(0, field::name, 1, area ? area->out_file : "");
  occ_put_text(0, field::as_csv, 1, area && area->to_csv ? "Y" : "N");
  occ_put_text(0, field::opens_file, 1,
               area && area->state.state_flags & report_flag::leave_file_closed ? "N" : "Y");
  tell_whether_there();
  print_file_quit();
  task->last_key = 0;
  process_altkeys();
}

// A spreadsheet's name ends as its kind wants it, so that what is told is told of the file that will be
// written.
void check_dup_filename() {
  PWS* const task = current_pws();
  const bool text = !text_compare_nocase(task->screen_name, "PRINTTOFILE"),
             sheet = !text_compare_nocase(task->screen_name, "PRINTTOEXCEL");
  const PWS* const parent = task->parent_pws;
  const bool is_export = parent && prints_data(parent->report_area);
  const std::string typed = text_of(0, field::name);
  std::string name = typed;
  if (name.empty()) return;
  const bool names_kind = has_extension(typed, ".csv") || has_extension(typed, ".xlsx");
  if (sheet && is_export)
    occ_put_text2(0, field::as_csv, 1, "Y");
  else if (sheet && names_kind && task->curprompt == field::name)
    occ_put_text2(0, field::as_csv, 1, has_extension(typed, ".csv") ? "Y" : "N");
  if (text && task->curprompt == field::name && !is_export) {
    if (has_extension(typed, ".csv"))
      occ_put_text2(0, field::as_csv, 1, "Y");
    else if (has_extension(task->before_text, ".csv"))
      occ_put_text2(0, field::as_csv, 1, "N");
  }
  if (sheet)
    name = name.substr(0, extension_at(name)) + (text_of(0, field::as_csv) == "Y" ? ".csv" : ".xlsx");
  else if (name.find('.') == std::string::npos && !is_device(name.c_str()))
    name += text ? ".TXT" : ".HTM";
  occ_put_text2(0, field::name, 1, name.substr(0, longest_name).c_str());
  const bool quits = task->reqevent == field_event::esc || task->last_key == key::f9;
  if (!tell_whether_there() || quits) return;
  std::string question = will_be_overwritten;
  question += "\rGo on";
  if (ask_yes_no(message::plain, question.c_str())) return;
  occ_put_text2(0, field::name, 1, typed.c_str());  // as it stood: then it is asked about again
  task->raise(flag::jump);
  stop_funcs();
}

void print_file_continue() { occ_put_text(0, field::answer, 1, ""); }
void print_file_quit() { occ_put_text(0, field::answer, 1, "Q"); }

void process_altkeys() {
  PWS* const task = current_pws();
  const bool with_alt = std::exchange(task->alt_state, 0);
  if (!task->last_key) text_copy_max(task->alt_letters, "cp", sizeof task->alt_letters - 1);
  if (with_alt && task->last_key == 'c') {
    print_file_quit();
    queue_key(key::f9);
  }
  if (with_alt && task->last_key == 'p') {
    print_file_continue();
    queue_key(key::f10);
  }
}

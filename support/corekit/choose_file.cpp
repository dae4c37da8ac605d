// The dialog in which the user chooses a file: the popup CHOOSEFILE with its functions.
#include <fnmatch.h>
#include <sys/stat.h>
#include <filesystem>
#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "corekit.h"
#include "platform/code_page.h"
#include "platform/files.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

namespace {

namespace fs = std::filesystem;

// One line of the list. Size and time come from stat, which follows links, so a link to a folder
// counts as a folder. The entry for the folder above leaves both at zero.
struct listed_file {
  std::string name;  // as the system has it
  bool is_folder;
  std::int64_t size;
  std::time_t changed;
};

// Shared between whoever asks and the popup, which may outlive him when the program ends.
struct dialog {
  int mode;
  // These are UTF-8, like the paths and file names here. Texts of the screen are in the code page
  // and are converted on the way in and out.
  std::string extension, pattern, proposal;
  // `chosen` stays empty until take() accepts a file; choose_file reads an empty one as no choice.
  fs::path folder, chosen;
  std::vector<listed_file> files;
};

// files_start sets it and the other functions of the screen use it without asking whether it is
// there. Its share keeps the dialog alive even after choose_file has returned.
thread_local std::shared_ptr<dialog> shown;  // by the popup that runs on this thread
owner_lock asked_lock;
// Who asked, and for what. choose_file enters a pair before it opens the popup, and files_start
// finds it there by its parent task. The lock guards this list, not the dialogs in it.
std::vector<std::pair<const PWS*, std::shared_ptr<dialog>>> asked;

constexpr const char* folder_above = "..";

// Texts ----------------------------------------------------------------------------------------------------

std::string text_of(const fs::path& path) { return from_utf8(path.native()); }

std::string field_text(const char* label) {
  char text[600];
  return text_trim(text_copy_max(text, occ_text(0, pmtlbl(label), 1), sizeof text - 1));
}

void put_field(const char* label, const std::string& text) {
  occ_put_text2(0, pmtlbl(label), 1, from_utf8(text).c_str());
}

void go_to(const char* label, int line = 1) {
  PWS* task = current_pws();
  task->curprompt = static_cast<std::uint16_t>(pmtlbl(label));
  task->curline = static_cast<std::int16_t>(line);
  task->lower(flag::changed);
  task->raise(flag::jump);
}

// Turns what was typed, in the code page, into a normalized path. A leading ~ is the home folder;
// a text that begins with / or has a colon second, as in C:\docs, goes through host_path; anything
// else is taken from `folder`, so that ..\letters leads to its neighbour.
fs::path typed_path(const fs::path& folder, std::string text) {
  std::replace(text.begin(), text.end(), '\\', '/');
  if (const char* home = std::getenv("HOME"); home && (text == "~" || text.starts_with("~/")))
    return (fs::path(home) / to_utf8(text.substr(std::min<std::size_t>(2, text.size())))).lexically_normal();
  const bool whole = text.starts_with('/') || (text.size() > 1 && text[1] == ':');
  return (whole ? fs::path(host_path(text.c_str())) : folder / to_utf8(text)).lexically_normal();
}

bool is_folder(const fs::path& path) {
  std::error_code fault;
  return fs::is_directory(path, fault);
}

// Below 10 MB it counts in KB and rounds up, so that one byte shows as 1 KB and not as nothing.
// From 10,485,760 bytes on it counts in whole MB and rounds down.
std::string size_text(std::int64_t bytes) {
  constexpr std::int64_t kilo = 1024;
  const bool large = bytes >= 10 * kilo * kilo;
  return std::to_string(large ? bytes / (kilo * kilo) : (bytes + kilo - 1) / kilo) + (large ? " MB" : " KB");
}

// Eight digits without separators: month, day and year in local time.
std::string date_text(std::time_t when) {
  tm local;
  char text[12];
  return {text, std::strftime(text, sizeof text, "%m%d%Y", localtime_r(&when, &local))};
}

// The list -------------------------------------------------------------------------------------------------

// Folders first. What is hidden by its name isn't listed.
std::vector<listed_file> files_in(const dialog& d) {
  constexpr std::size_t most_lines = 30000;
  std::vector<listed_file> files;
  std::error_code fault;
  // The error code keeps an unreadable folder from throwing: the list then ends with what was read
  // so far, perhaps nothing.
  for (fs::directory_iterator at(d.folder, fault), end; !fault && at != end && files.size() < most_lines;
       at.increment(fault)) {
    const std::string name = at->path().filename();
    struct stat about;
    // An entry that stat can't reach, such as a link to nowhere, is left out too.
    if (name.starts_with('.') || stat(at->path().c_str(), &about)) continue;
    // Folders are listed whatever the pattern, or one couldn't walk through them to the files.
    // fnmatch gives 0 for a match.
    if (S_ISDIR(about.st_mode) || !fnmatch(d.pattern.c_str(), name.c_str(), FNM_CASEFOLD))
      files.push_back({name, S_ISDIR(about.st_mode), about.st_size, about.st_mtime});
  }
  std::sort(files.begin(), files.end(), [](const listed_file& a, const listed_file& b) {
    return a.is_folder != b.is_folder ? a.is_folder : strcasecmp(a.name.c_str(), b.name.c_str()) < 0;
  });
  // Entered after the sorting, so that it stays on the first line. The root has nothing above it.
  if (d.folder != d.folder.root_path()) files.insert(files.begin(), {folder_above, true});
  return files;
}

// Reads the folder and fills the three columns from it. Line n on the screen is files[n - 1],
// which current_file relies on, so list and columns must change together. Pointers into the old
// list end here.
void show_folder(dialog& d, fs::path folder) {
  // A normalized path may end in a slash, as /a/b/.. becomes /a/. Without cutting it, the parent
  // of /a/ would be /a again and files_up would stay where it is.
  d.folder = folder.has_filename() ? folder : folder.parent_path();
  d.files = files_in(d);
  std::string names, sizes, dates;
  for (const listed_file& f : d.files) {
    // Each value ends in the separator, an empty one too, which keeps the three columns in step;
    // the one after the last line is taken off below.
    names += (f.is_folder ? "{{a0}}" + from_utf8(f.name) + "/" : from_utf8(f.name)) + '\xFF';
    sizes += (f.is_folder ? "" : size_text(f.size)) + '\xFF';
    dates += (f.changed ? date_text(f.changed) : "") + '\xFF';
  }
  for (const auto& [label, column] : {std::pair{"NA", &names}, {"SI", &sizes}, {"CH", &dates}}) {
    if (!column->empty()) column->pop_back();
    occ_put_text(0, pmtlbl(label), 0, column->c_str());
  }
  put_topline(pmtlbl("NA"), 1);
  put_field("FO", d.folder);
}

const listed_file* current_file() {
  // Lines count from 1. A negative one becomes huge as an unsigned number and fails the test
  // against the size.
  const std::size_t line = current_pws()->curline;
  return line >= 1 && line <= shown->files.size() ? &shown->files[line - 1] : nullptr;
}

// The choice -----------------------------------------------------------------------------------------------

int refuse(const std::string& why, const char* label) {
  show_alert(alert::warning, why.c_str());
  go_to(label);
  return 0;
}

// Checks the file for the mode asked for and, if it will do, stores it and closes the popup. On
// every refusal the popup stays open with the cursor in the name.
int take(dialog& d, fs::path file) {
  std::error_code fault;
  // The extension is added when the name has none and no such file exists as typed: with "txt",
  // letter becomes letter.txt, but an existing file called letter is taken as it is.
  if (!file.has_extension() && !d.extension.empty() && !fs::exists(file, fault)) file += "." + d.extension;
  file = host_path(text_of(file).c_str());  // the one that is meant, in whichever letters it was typed
  // Asked only now, since the steps above may have changed the name.
  const bool exists = fs::exists(file, fault);
  const std::string name = text_of(file.filename());
  if (!is_folder(file.parent_path()))
    return refuse("There is no folder " + text_of(file.parent_path()), "FN");
  if (d.mode != file_choice::to_write && !exists) return refuse("There is no file " + name, "FN");
  if (d.mode == file_choice::to_write && exists &&
      !ask_yes_no(message::caution | message::loses_work,
                  ("{" + name + "} exists already.\nReplace it").c_str())) {
    go_to("FN");
    return 0;
  }
  d.chosen = file;
  return popscreen();
}

// Functions of the screen ----------------------------------------------------------------------------------

int files_start() {
  {
    const lock_scope hold(asked_lock);
    shown = nullptr;
    // The search runs to the end, so that of several entries for one parent the latest counts.
    for (const auto& [by, d] : asked)
      if (by == current_pws()->parent_pws) shown = d;
  }
  // Nobody is waiting for an answer, as when the screen was opened in another way.
  if (!shown) return popscreen();
  if (shown->mode == file_choice::to_write) PutPatch(pmtlbl("TI"), "{{c=Blue}}Save as");
  show_folder(*shown, shown->folder);
  put_field("FN", shown->proposal);
  return 0;
}

int files_folder() {
  const fs::path folder = typed_path(shown->folder, field_text("FO"));
  if (!is_folder(folder)) return refuse("There is no folder " + text_of(folder), "FO");
  show_folder(*shown, folder);
  return 0;
}

int files_name() {
  const std::string name = field_text("FN");
  if (name.empty()) {
    go_to("NA");
    return 0;
  }
  const fs::path path = typed_path(shown->folder, name);
  const bool is_pattern = name.find_first_of("*?") != std::string::npos;
  if (!is_pattern && !is_folder(path)) return take(*shown, path);
  // The pattern stays for the folders visited afterwards, until another is typed.
  if (is_pattern) shown->pattern = path.filename();
  show_folder(*shown, is_pattern ? path.parent_path() : path);
  put_field("FN", "");
  go_to("FN");
  return 0;
}

int files_line() {
  // On a folder the name typed so far is left alone.
  if (const listed_file* f = current_file(); f && !f->is_folder) put_field("FN", f->name);
  return 0;
}

// The cursor doesn't run out at the end of the list.
int files_step() {
  const PWS* task = current_pws();
  // An empty list counts as one line, because lines begin at 1.
  const int last = std::max<int>(shown->files.size(), 1);
  if (task->reqevent == field_event::down && task->curline >= last) go_to("NA", last);
  return 0;
}

int files_open() {
  const listed_file* f = current_file();
  if (!f) {
    go_to("FN");
    return 0;
  }
  // Built before show_folder runs, which replaces the list that `f` points into. For the entry ..
  // normalizing gives the folder above.
  const fs::path path = (shown->folder / f->name).lexically_normal();
  if (!f->is_folder) return take(*shown, path);
  show_folder(*shown, path);
  go_to("NA");
  return 0;
}

int files_up() {
  // The parent of the root is the root itself, so at the top this merely reads the list again.
  show_folder(*shown, shown->folder.parent_path());
  go_to("NA");
  return 0;
}

constexpr module_export exports[] = {{1, "files_start", files_start}, {2, "files_folder", files_folder},
                                     {3, "files_name", files_name},   {4, "files_line", files_line},
                                     {5, "files_step", files_step},   {6, "files_open", files_open},
                                     {7, "files_up", files_up}};
// The same labels that the functions above hand to pmtlbl.
constexpr module_label labels[] = {{"TI"}, {"FO"}, {"FN"}, {"NA"}, {"SI"}, {"CH"}};
constexpr module_table table{"corekit", exports, std::size(exports), labels, std::size(labels)};

// Works out where to begin. Unless a folder was asked for, a proposal that isn't an existing
// folder is split: ~/notes/letter.txt begins in notes with letter.txt as the name. An empty
// proposal begins in the documents folder.
std::shared_ptr<dialog> dialog_for(int mode, const char* extension, const char* proposal) {
  auto d = std::make_shared<dialog>(dialog{.mode = mode, .extension = to_utf8(extension)});
  for (char& c : d->extension) c = static_cast<char>(std::tolower(c));
  d->pattern = *extension ? "*." + d->extension : "*";
  const fs::path usual = host_path(documents_folder().c_str()), path = typed_path(usual, proposal);
  const bool names_file = mode != file_choice::in_folder && !is_folder(path);
  if (names_file) d->proposal = path.filename();
  d->folder = names_file ? path.parent_path() : path;
  // The name proposed is kept even when its folder doesn't exist.
  if (!is_folder(d->folder)) d->folder = usual;
  return d;
}

}

// load_modules looks for a built-in module by its name followed by _exports, so this needs C
// linkage to be found.
extern "C" const module_table* corekit_exports() { return &table; }

bool choose_file(int mode, const char* extension, char* path, int max) {
  const PWS* const task = current_pws();
  const std::shared_ptr<dialog> d = dialog_for(mode, extension, path);
  {
    const lock_scope hold(asked_lock);
    asked.emplace_back(task, d);
  }
  // The lock must not be held here: files_start takes it while this call waits.
  screen(opened::by_name | opened::waits, 1, 0, "CHOOSEFILE");
  {
    const lock_scope hold(asked_lock);
    // Removed by dialog and not by task, which leaves other entries of the same task alone.
    std::erase_if(asked, [&](const auto& one) { return one.second == d; });
  }
  // If the task still waits for its child, the popup hasn't ended and may yet write to `chosen`,
  // so it isn't read.
  const std::string chosen = task->waiting_for_child ? "" : text_of(d->chosen);
  if (chosen.empty()) return false;
  // A name that is cut, or has lost a letter, would be that of another file.
  if (static_cast<int>(chosen.size()) > max || to_utf8(chosen) != d->chosen) {
    show_alert(alert::warning, "This file's name is too long, or has letters that can't be used here.");
    return false;
  }
  // `path` needs room for `max` characters and the closing zero.
  text_copy_max(path, chosen.c_str(), max);
  return true;
}

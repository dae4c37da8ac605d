// Reports are files: the folder's list, loading, filing and deleting them.
#include "platform/files.h"
#include <cstring>
#include <utility>
#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "captions/captions.h"
#include "dataset/dataset.h"
#include "designer.h"
#include "global_record.h"
#include "keyin/keyin.h"
#include "platform/code_page.h"
#include "record/directory.h"
#include "record/kept_files.h"
#include "record/record.h"
#include "reportgen/amounts.h"
#include "reportgen/definition_file.h"
#include "reportgen/generator.h"
#include "reportgen/references.h"
#include "rightskit/rightskit.h"
#include "runner/runner.h"
#include "screen/screen.h"
#include "scriptcomp/scriptcomp.h"
#include "slotio/items.h"
#include "stepper/stepper.h"
#include "tables/dd.h"
#include "textops/textops.h"

using namespace report_field;

// Names ----------------------------------------------------------------------------------------------------

static std::string without_slash(std::string folder) {
  while (!folder.empty() && (folder.back() == '\\' || folder.back() == '/')) folder.pop_back();
  // Several slashes at the end go too, and a folder that is nothing but slashes becomes empty.
  return folder;
}

static std::string folder_on_screen() { return without_slash(trimmed(screen_text(folder))); }

static std::string report_name() {
  const std::string name = trimmed(screen_text(report_field::file));
  // The name ends at its first dot: "SALES.TXT" typed on the screen gives "SALES". Without a dot,
  // find gives npos and the whole name stays.
  return name.substr(0, name.find('.'));
}

std::string report_path(const char* extension) {
  return folder_on_screen() + "/" + report_name() + extension;
}

// Whoever steps through the report has "/D" behind its path.
static bool in_menu_room(const std::string& path) {
  // The comparison is strict because the closing zero needs a byte as well: in a buffer of 100
  // bytes, a path may have 97.
  return path.size() + std::strlen("/D") < sizeof PWS::request_text;
}

// The folder -----------------------------------------------------------------------------------------------

int working_dir() {
  designer_state& s = state();
  std::string in = folder_on_screen();
  if (in.empty()) {  // where programs are looked for that a company doesn't store
    in = without_slash(from_utf8(host_path(company_folder(s.database).c_str())));  // as it is spelt
    // The folder is read back from the screen afterwards, because later calls compare
    // listed_folder with what the screen gives.
    put_screen_text(folder, 1, in.empty() ? "." : in);
    in = folder_on_screen();
  }
  // The refresh flag is fetched and reset in one step, so a request that arrives between the two
  // isn't lost. If the folder has changed, the flag isn't looked at and the list is read in any
  // case.
  if (in == s.listed_folder && !get_global_record()->directory_refresh.exchange(0)) return 0;
  s.listed_folder = in;
  // A position counts in the list it was taken from, so it's dropped with the old list. Whoever
  // still needs it must keep it before calling.
  s.current_file = 0;
  s.directory = disk_list((in + "/*" + report_extension).c_str());
  std::ranges::sort(s.directory, {}, in_capitals);
  return 0;
}

// Gives at most the first bytes of a file. A file that can't be opened, can't be read or is empty
// gives "" alike, so callers can't tell these apart.
static std::string text_of_file(const std::string& path, std::size_t most) {
  const disk_file f = disk_open(path.c_str(), file_mode::read_only);
  if (f == no_file) return {};
  std::string text(std::min<std::int64_t>(std::max<std::int64_t>(disk_size(f), 0), most), 0);
  const std::int64_t read = disk_read(f, 0, text.data(), text.size());
  disk_close(f);
  // The text was made as long as the file claimed to be. It's cut to what was really read, and a
  // negative result counts as nothing.
  text.resize(std::max<std::int64_t>(read, 0));
  return text;
}

// Loading --------------------------------------------------------------------------------------------------

constexpr std::size_t largest = 16 << 20;

// Path and text are kept together: may_replace asks no question only while both still fit. It must
// be called again after each loading and filing.
void note_known_file(const std::string& path) {
  designer_state& s = state();
  s.known_path = path;
  s.known_text = text_of_file(path, largest);
}

// Another station may have filed its changes meanwhile, or the folder was changed to one that has such a
// file.
static bool may_replace(const std::string& path) {
  const designer_state& s = state();
  if (!disk_exists(path.c_str())) return true;
  // The contents are compared, not dates, so a file that was filed again unchanged raises no
  // question.
  if (path == s.known_path && text_of_file(path, largest) == s.known_text) return true;
  return ask_yes_no(message::caution,
                    "This file holds another report, or somebody has changed it meanwhile. Replace it") == 1;
}

// A damaged file leaves the screen as it is.
void formwright2_display(const std::string& path) {
  designer_state& s = state();
  if (!disk_exists(path.c_str())) return;
  report_definition d;
  std::string told;
  // The file is read into a local definition first. Up to here nothing on the screen has been
  // touched, so an error can simply return.
  if (!read_definition(text_of_file(path, largest), d, &told)) {
    tell(with_backslashes(path) + "\xFE" + told + ".");
    return;
  }
  // Folder, name and date come from where the file was found and from today, not from its text.
  // The folder is fetched before rcclr and goes back as part of the definition.
  const std::string in = screen_text(folder);
  // Without a slash find_last_of gives npos, and npos + 1 is 0, so the name starts at the front:
  // "x/SALES.OLD" gives 2 and the name "SALES".
  const std::size_t name_at = path.find_last_of("\\/") + 1;
  char date[20];
  d.put(folder, 1, in);
  d.put(report_field::file, 1, path.substr(name_at, path.rfind('.') - name_at));
  d.put(revised, 1, date_day_to_mmddyyyy(today(), date));
  name_own_company(d, s.database);
  show_amounts_with_point(d, s.lookup, s.database);
  rcclr(0);
  show_definition(d);
  to_first_lines();
  declare_names(d, s.database);
  add_mode();
  // Must follow add_mode, which writes its own words for a new report there.
  put_screen_text(mode, 1, "Select:");
  s.loaded = true;
  note_known_file(path);
  // Comes last, so that filling the screen doesn't count as a change made by the user.
  current_pws()->lower(flag::changed);
}

// Browsing -------------------------------------------------------------------------------------------------

// "06/30/2026", "SALES" and the report's own name; 0: none was chosen.
static int choose_report(designer_state& s) {
  constexpr std::size_t heading_bytes = 1000;
  using namespace pick_format;
  pick_list list{.column_count = 3,
                 .titles = {"Report Name", "File", "Revised"},
                 .widths = {300, 140, 100},
                 .formats = {visible | left, visible | left, visible | right | date}};
  for (std::size_t n = 0; n < s.directory.size() && !(list.state & pick_state::stopped); ++n) {
    const std::string text = text_of_file(s.listed_folder + "/" + s.directory[n], heading_bytes);
    // A file that gives no text is left out but keeps its place in the count. If the second of
    // three is empty, the rows carry 1 and 3, and the choice still fits the directory.
    if (text.empty()) continue;
    const report_heading heading = heading_of(text);
    const std::string name = s.directory[n].substr(0, s.directory[n].rfind('.'));
    list.texts[0] = heading.title.c_str();
    list.texts[1] = name.c_str();
    list.texts[2] = heading.revised.c_str();
    list.row_value = n + 1;
    picklist_show(&list);
  }
  const int chosen = static_cast<int>(picklist_choose(&list));
  print_end_hook();
  return chosen;
}

// The letter is N for the next file, P for the previous one, G to pick one.
static int formwright2_search(char letter) {
  designer_state& s = state();
  const std::string mode_before = screen_text(mode);
  put_screen_text(mode, 1, "Searching...");
  prompt(prompt_op::normal, mode);
  get_global_record()->directory_refresh = 1;  // others file reports too
  // Fetched before working_dir, which sets the position to 0 when it reads the folder again.
  const int here = s.current_file;
  working_dir();
  const int count = static_cast<int>(s.directory.size());
  // With 5 files, P goes from 3 to 2 and from 0, where none is shown, to 5; N goes from 0 to 1. P
  // from 1 gives 0 and N from 5 gives 6, both outside the list, as is a 0 from choose_report.
  int found = letter == 'G' ? choose_report(s) : letter == 'P' ? (here ? here : count + 1) - 1 : here + 1;
  put_screen_text(mode, 1, mode_before);  // stays when the file can't be read
  if (found >= 1 && found <= count) {
    formwright2_display(s.listed_folder + "/" + s.directory[found - 1]);
    // Set even if the file couldn't be shown, so that the next N or P goes on past a damaged file
    // instead of stopping at it.
    s.current_file = found;
  } else {
    // The list may have been read again, which cleared the position. Leaving the list of G without
    // a choice is no end of the reports, so the screen stays then and nothing is told.
    s.current_file = here;
    if (letter != 'G') {
      blank_report();
      show_prompt_message(message::error | message::about_record, 0, 0, "There are no more reports.", title);
    }
  }
  scrndspl(3);
  return 0;
}

static int browse(char letter) {
  designer_state& s = state();
  // Works from the first page alone: on a later one its number goes back to the caller and no
  // report is searched.
  if (const int page = screen_page(0); page > 1) return page;
  // Must be asked before the search, which replaces the screen. Any answer but 1 keeps the work.
  if (s.changed && ask_yes_no(message::loses_work, "Screen changed - Continue without saving") != 1) return 0;
  s.busy = true;
  formwright2_search(letter);
  s.busy = false;
  return 0;
}

int next() { return browse('N'); }
int previous() { return browse('P'); }
int group() { return browse('G'); }

// Filing ---------------------------------------------------------------------------------------------------

// The new file takes the old one's place in one step, when all of it is on the disk.
static bool write_file_whole(const std::string& text) {
  const std::string unfinished = report_path(unfinished_extension), path = report_path(report_extension);
  // Both names are tested before anything is created, as the first is written to and the second
  // replaced.
  for (const std::string& file : {unfinished, path}) {
    if (!is_kept_file(file.c_str())) continue;
    tell(with_backslashes(file) + kept_file_text);
    return false;
  }
  // Truncating drops what an earlier attempt may have left under this name.
  const disk_file f = disk_open(unfinished.c_str(), file_mode::create | file_mode::truncate);
  if (f == no_file) {
    constexpr std::size_t longest_shown = 104;
    tell("Can't create " + with_backslashes(unfinished).substr(0, longest_shown) + ".");
    return false;
  }
  // A short write counts as a failure, and the flush must succeed too before the rename. Otherwise
  // a half-written file could take the place of a good one.
  const bool written =
      disk_write(f, 0, text.data(), text.size()) == static_cast<std::int64_t>(text.size()) && disk_flush(f);
  disk_close(f);
  if (written && disk_rename(unfinished.c_str(), path.c_str())) return true;
  // Reached when writing or renaming has failed. Only the unfinished file goes; the report filed
  // before isn't touched.
  disk_remove(unfinished.c_str());
  tell("Error writing to disk file.");
  return false;
}

// The area of rights that a file belongs to, as the number of its module.
static std::string module_of(const std::string& file) {
  static constexpr struct {
    const char *files, *module;
  } modules[] = {{"GL,TJ,JN,BUDGET", "1"},
                 {"AP,VB,BQ,CD", "2"},
                 {"AR,NV,KO,CR,NAME", "3"},
                 {"INVENTORY,INVENTORYAUX", "4"},
                 {"EMP,PY,TIMETICKET,WAGE,TAXTABLE", "5"}};
  // The lists hold names between commas, and a file is looked for as one of these items. One that
  // stands in none gives "", and the module stays blank.
  for (const auto& m : modules)
    if (list_shares_item(m.files, file.c_str())) return m.module;
  return "";
}

// What isn't listed for a user can't be typed by him either.
static std::string file_without_right(const designer_state& s, const std::vector<std::string>& program) {
  // Looks at the finished statements, not at the prompts, so a file is noticed however the program
  // came to read it. The first one found is named.
  for (const std::string& file : s.lookup.files())
    if (!may_read(file) && reads_file(program, file)) return file;
  return "";
}

// A condition with what isn't asked for would let all records through.
static std::string missing_prompt(const report_definition& d, const std::vector<std::string>& program) {
  const std::string begins = "$$prompt ";
  // The launch screen's prompts are the lines of these fields, numbered from 1, so this count is
  // also the highest number that may be asked for.
  const int prompts = d.lines_between(label_row, prompt_code);
  for (const std::string& line : program)
    for (std::size_t at = 0; (at = line.find(begins, at)) != std::string::npos;) {
      at += begins.size();
      const int asked = std::atoi(line.c_str() + at);
      const bool exists = asked >= 1 && asked <= prompts;
      // The number must be followed directly by " of rg_report": with 5 prompts, "$$prompt 7 of
      // rg_report" is a fault, while the same number before another name is passed over. The mask
      // keeps bytes above 127 from reaching isdigit as negative numbers.
      if (!exists && std::isdigit(line[at] & 0xFF) && line.find(" of rg_report", at) == line.find(' ', at))
        return std::to_string(asked) + " OF SCREEN: the launch screen has no such field.";
    }
  return "";
}

static void show_revised(report_definition& d) {
  char date[20];
  date_day_to_mmddyyyy(today(), date);
  // The date of writing is put in once and then stays; the date of revision moves with each
  // filing.
  if (d.text(written).empty()) d.put(written, 1, date);
  d.put(revised, 1, date);
}

// Balance sheets, invoices and checks are printed by programs, too, and a company's own come before those of
// the system: a report that is called STATEMENT would be printed by whoever wants a balance sheet.
static bool may_take_name(const designer_state& s, const std::string& name) {
  // A name that the company already uses for a program of its own is taken without a question.
  if (find_in_directory(s.database, name.c_str(), dd::type::report)) return true;
  for (int slot = library_slot; slot < database_slots; ++slot)
    if (get_global_record()->slots[slot].number && find_in_directory(slot, name.c_str(), dd::type::report))
      return ask_yes_no(message::loses_work,
                        (name + " is a form of the system. Everybody would print this report instead. "
                                "Replace it")
                            .c_str()) == 1;
  return true;
}

// A stored program is what the menu runs: each saving renews it.
static bool renew_stored_program(designer_state& s, const std::string& name, const std::string& text,
                                 bool add) {
  const bool is_stored = find_in_directory(s.database, name.c_str(), dd::type::report) != nullptr;
  // Nothing stored and nothing to add is a success too, so false means just that storing has
  // failed.
  if (!is_stored && !add) return true;
  return store_program(s.database, name.c_str(), report_path(report_extension).c_str(), text);
}

static bool stands_in_menu(const designer_state& s, const std::string& name) {
  return std::ranges::count(offered_programs(s.database), in_capitals(name), &offered_program::name);
}

static void put_into_menu(designer_state& s, const std::string& name, const std::string& title) {
  constexpr std::size_t longest = 99;
  // A report without a title stands in the menu under its name. Longer captions are cut to 99
  // bytes.
  const std::string caption = (title.empty() ? name : title).substr(0, longest);
  if (put_program_caption(s.database, name.c_str(), caption.c_str())) main_menu_changed();
}

static void run_report(const std::string& name) {
  PWS* const task = current_pws();
  // start_program has no parameters, so the request must be in the task before the call. One byte
  // of the buffer is left for the closing zero.
  text_copy_max(task->request_text, (name + "\xFE-L").c_str(), sizeof task->request_text - 1);
  task->popup_word = 1;
  start_program();
}

// A subtotal shows a total whose column has been deleted.
static std::string missing_total(const report_definition& d, const char* error) {
  // The blank before the name makes it match as a whole word: a missing TOTAL1 isn't found in
  // "SUBTOTAL1 isn't declared". Pages count from 0 here and from 1 in the message.
  for (std::size_t page = 0; page < d.pages.size(); ++page)
    for (int n = 1; n <= d.pages[page].lines(item_data); ++n)
      if (const std::string name = trimmed(d.pages[page].text(item_data, n));
          is_program_name(name) && std::strstr(error, (" " + name + " isn't declared").c_str()))
        return "Subtotal " + std::to_string(page + 1) + " shows the total " + name + ", which no column has.";
  return "";
}

// Line and cause; the line itself helps who has written it.
static void tell_fault(const char* error, const std::string& text) {
  const std::vector<std::string> lines = parted(text, '\n');
  const char* blank = std::strchr(error, ' ');
  const std::size_t line = blank ? std::max(std::atoi(blank), 1) : 1;
  // The first ten characters of the line aren't shown. The smaller of 10 and its length is used
  // because substr throws when it starts behind the end.
  std::string shown = line <= lines.size()
                          ? trimmed(lines[line - 1].substr(std::min<std::size_t>(lines[line - 1].size(), 10)))
                          : "";
  std::erase(shown, '\r');
  tell("The report is saved, but it can't run yet:\xFE" + with_backslashes(error) + "\xFE" +
       with_backslashes(shown.substr(0, 100)));
}

// What the key that has filed the report asks for beside that.
static void go_on_after_filing(char wish, const std::string& name, const std::string& title,
                               const std::string& text) {
  designer_state& s = state();
  const bool runs = wish == 'R', to_menu = wish == 'M';
  // Just these two wishes can add a program to the company's own, so plain filing and stepping ask
  // nothing about the name.
  if ((runs || to_menu) && !may_take_name(s, name)) return;
  if (!renew_stored_program(s, name, text, runs || to_menu)) return tell("Error writing to disk file.");
  if (to_menu || stands_in_menu(s, name))
    put_into_menu(s, name, title);  // a mistyped title is put right there
  if (runs) return run_report(name);
  if (wish == 'S') {
    // The report is already filed at this point; without these rights the stepping is left out,
    // and nothing is told.
    const bool may_debug =
        user_has_module(area::reports) && user_has_right(area::administrator, 0, may::special);
    if (!may_debug) return;
    text_copy_max(current_pws()->request_text, report_path(unfinished_extension).c_str(),
                  sizeof PWS::request_text - 1);
    return debug_program();
  }
  show_notice(to_menu ? "Report Form Is Saved, and stands in the menu." : "Report Form Is Saved.", 13, 24,
              notice_kind::brief);
}

// Everything that can refuse the filing before the report is read from the screen. The tests that
// need no answer come first, so nobody is asked about a path that can't be used.
static bool may_file() {
  if (report_name().empty() || folder_on_screen().empty()) {
    tell("You must specify the File Name and Directory.");
    // The page with the field is brought up before the cursor is sent to it.
    screen_page(1);
    go_to(report_field::file);
    return false;
  }
  const std::string path = report_path(report_extension);
  if (!in_menu_room(path)) {
    tell("This path is too long: no menu could start the report.");
    return false;
  }
  // Asked if the company wants it, and may_replace can still ask its own question after it: one is
  // about refiling at all, the other about a file that isn't the one last seen.
  if (get_global_record()->company_flags & company_bit::ask_before_refiling && disk_exists(path.c_str()) &&
      ask_yes_no(message::caution | message::about_record, "You've altered this record - refile anyway") != 1)
    return false;
  return may_replace(path);
}

// Each way out of filing after busy was set, but before the file was written, must pass here;
// otherwise busy would stay set and "Filing..." would stay on the screen.
static void leave_unfiled(designer_state& s) {
  s.busy = false;
  put_screen_text(mode, 1, s.loaded ? "Change:" : "Add:");
}

// Gives what keeps the report from running.
static std::vector<std::string> complete_definition(const designer_state& s, report_definition& d) {
  // These steps change the definition in place, and the program is made from the result. Faults
  // are gathered, not returned at once, since a report with faults is filed all the same.
  show_revised(d);
  complete_typed_amounts(d, s.lookup, s.database);
  settle_subtotals(d, s.lookup);
  print_asked_as_typed(d);
  std::vector<std::string> faults = resolve_definition(d, s.lookup, s.database);
  if (d.text(module).empty()) d.put(module, 1, module_of(d.text(auto_select)));
  // Added behind the faults of resolve_definition, and file() tells just the first, so this one
  // shows when the others are mended.
  if (const std::string fault = index_fault(d, s.lookup, s.database); !fault.empty()) faults.push_back(fault);
  if (d.text(select_file).empty() && d.text(auto_select).empty() && d.is_empty(code))
    faults.emplace_back("It has no data. The page Body takes some.");
  return faults;
}

static void list_program(report_definition& d, const std::vector<std::string>& statements) {
  d.items[listing] = parted(program_text(statements), '\n');
  for (std::string& line : d.items[listing]) std::erase(line, '\r');
  if (!d.items[listing].empty()) d.items[listing].pop_back();
  d.items[declarations].clear();
}

static void show_filed(designer_state& s, const report_definition& d) {
  // From now on the file just written is the known one, so filing it again raises no question
  // unless somebody changes it.
  note_known_file(report_path(report_extension));
  get_global_record()->directory_refresh = 1;
  show_definition(d);
  // Must follow show_definition, as it settles what is on the screen at that moment.
  settle_proposals();
  put_screen_text(mode, 1, "Change:");
  s.changed = s.busy = false;
  s.loaded = true;
  current_pws()->lower(flag::changed);
  scrndspl(3);
}

// Its buttons tell by a letter what follows: R runs the report, M puts it into the menu, S steps through it.
int file() {
  designer_state& s = state();
  // Fetched at the start because running or stepping through the report later writes into the same
  // buffer.
  const char wish = *current_pws()->request_text;
  if (!may_file()) return 0;
  s.busy = true;
  // Must come before the screen is read, so that lines put in, copied or deleted are followed in
  // the definition.
  follow_lines();
  put_screen_text(mode, 1, "Filing...");
  prompt(prompt_op::normal, mode);

  report_definition d = definition_on_screen();
  std::vector<std::string> faults = complete_definition(s, d);
  const std::vector<std::string> statements = make_program(d, s.lookup, s.database);
  // Unlike the other faults, a missing right ends the filing before anything is written to the
  // disk.
  if (const std::string file = file_without_right(s, statements); !file.empty()) {
    leave_unfiled(s);
    tell("You have no right to make reports of " + file + ".");
    return 0;
  }
  if (const std::string fault = missing_prompt(d, statements); !fault.empty()) faults.push_back(fault);
  // Put together before list_program changes the definition. The same text is written, compiled
  // and stored, so a line number in an error counts from the start of the definition, not of the
  // program.
  const std::string text = definition_text(d) + program_text(statements);
  list_program(d, statements);
  if (!write_file_whole(text)) {
    leave_unfiled(s);
    return 0;
  }
  show_filed(s, d);

  char error[300];
  // A trial to learn whether the report compiles; the result is freed at once, and error is read
  // only if there is none.
  zex_program* const program = zex_compile(text.c_str(), error, sizeof error - 1);
  zex_free(program);
  // The file is on the disk by now, so a fault is told but undoes nothing. The known faults go
  // before the compiler's words, and the wish is carried out only if there are none of either
  // kind.
  if (!faults.empty())
    tell("The report is saved, but it can't run yet:\xFE" + faults.front());
  else if (const std::string total = program ? "" : missing_total(d, error); !total.empty())
    tell("The report is saved, but it can't run yet:\xFE" + total);
  else if (!program)
    tell_fault(error, text);
  else
    go_on_after_filing(wish, report_name(), d.text(title), text);
  return 0;
}

// Deleting -------------------------------------------------------------------------------------------------

int delet() {
  designer_state& s = state();
  if (const int page = screen_page(0); page > 1) return page;
  const std::string name = report_name();
  if (name.empty()) {
    tell("You must specify the File Name to delete.");
    return 0;
  }
  if (ask_yes_no(message::loses_work, with_backslashes("Delete " + name).c_str()) != 1) return 0;
  put_screen_text(mode, 1, "Deleting...");
  prompt(prompt_op::normal, mode);
  if (const record_ptr found = find_in_directory(s.database, name.c_str(), dd::type::report)) {
    // The directory gives just the place; the record itself is read from there before it's
    // deleted.
    record_ptr r(rcredl(s.database, head_of(found.get())->address));
    if (r) rcdel(s.database, r);
    main_menu_changed();
  } else {
    // The source file is offered for deletion only when no stored program has this name. Where one
    // was found, the file stays in the folder.
    tell("No report found to delete.");
    if (ask_yes_no(message::loses_work, "Delete source file from hard disk", 16, 20) == 1)
      disk_remove(report_path(report_extension).c_str());
    get_global_record()->directory_refresh = 1;
  }
  // Once the first question has been answered with yes, both ways end here, even if the source
  // file was kept.
  s.changed = false;
  return clear();
}

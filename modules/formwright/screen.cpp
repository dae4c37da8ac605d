// The designer's screen: its state, its start and end, and its fields as a definition.
#include "screen/screen.h"
#include <map>
#include <utility>
#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "designer.h"
#include "global_record.h"
#include "keyin/keyin.h"
#include "prompt_entry.h"
#include "record/record.h"
#include "reportgen/references.h"
#include "rightskit/rightskit.h"
#include "scriptcomp/scriptcomp.h"
#include "slotio/items.h"

// By task. One whose window was closed from outside leaves its state to the next that gets its place.
namespace {
// Held only while the map itself is read or changed, not while a state is in use. This is enough
// as long as a task works on its own state alone.
owner_lock states_lock;
// Each state lies on the heap, so references to it stay good when entries for other tasks come and
// go.
std::map<const PWS*, std::unique_ptr<designer_state>> states;
}

// Gives nullptr for a task without a state, so a caller that asks about another task has to test
// the result.
designer_state* state_of(const PWS* task) {
  const lock_scope hold(states_lock);
  const auto found = states.find(task);
  return found == states.end() ? nullptr : found->second.get();
}

// Dereferences without a test, and so may be called only between begin_state and end_state of the
// current task.
designer_state& state() { return *state_of(current_pws()); }

static void begin_state() {
  const lock_scope hold(states_lock);
  // Assigning, rather than inserting if absent, replaces a state left behind under the same key,
  // so the new screen doesn't inherit its values.
  states[current_pws()] = std::make_unique<designer_state>();
}

// References obtained from state() dangle after this.
void end_state() {
  const lock_scope hold(states_lock);
  states.erase(current_pws());
  script_release();
}

// Fields ---------------------------------------------------------------------------------------------------

std::string screen_text(int field, int line) { return text_in(0, field, line); }

void put_screen_text(int field, int line, const std::string& text) {
  if (screen_text(field, line) != text) occ_put_text2(0, field, line, text.c_str());
}

// Occurrence 0 of a field holds all its lines, joined by '\xFF'; parted makes a list of them.
// Stored pages hold one packed page per line and are unpacked apart.
report_definition definition_as_filled() {
  report_definition d;
  for (int field = report_field::title; field < report_field::count; ++field)
    if (field != report_field::stored_pages) d.items[field] = parted(occ_text(0, field, 0), '\xFF');
  const int shown = d.number(report_field::page_shown);
  for (const std::string& stored : parted(occ_text(0, report_field::stored_pages, 0), '\xFF'))
    d.pages.push_back(unpacked_page(stored));
  // The page on the screen is newer than its stored copy.
  subtotal_page own;
  for (int field = report_field::page; field <= report_field::item_justify; ++field)
    own.items[field] = d.items[field];
  // With three stored pages and page 2 shown, the fields on the screen replace d.pages[1]. With
  // page 4 shown they are appended as the fourth, unless they are blank.
  const bool exists = shown >= 1 && shown <= static_cast<int>(d.pages.size());
  if (exists)
    d.pages[shown - 1] = own;
  else if (!is_blank_page(own))
    d.pages.push_back(own);
  // Pages are numbered by their place in the list, from 1, whatever number they carried before.
  for (std::size_t n = 0; n < d.pages.size(); ++n)
    for (const int field : {report_field::page, report_field::page_shown})
      d.pages[n].items[field] = {std::to_string(n + 1)};
  return d;
}

report_definition definition_on_screen() {
  report_definition d = definition_as_filled();
  for (subtotal_page& page : d.pages) give_places(page);
  return d;
}

// Takes the fields without give_places, unlike definition_on_screen. Later changes are compared
// with this copy, so it must be taken once the fields are filled.
void settle_proposals() { state().settled = definition_as_filled(); }

void show_definition(const report_definition& d) {
  const auto put = [](int field, const std::vector<std::string>& items) {
    occ_put_text(0, field, 0, joined(items, '\xFF').c_str());
  };
  // Fields of a subtotal page are passed over here, since d.pages holds them; they reach the
  // screen through the stored pages and rg_load_subtot.
  for (int field = report_field::title; field < report_field::count; ++field) {
    const bool of_page = field >= report_field::page && field <= report_field::item_justify;
    if (!of_page) put(field, d.items[field]);
  }
  std::vector<std::string> stored;
  for (const subtotal_page& page : d.pages) stored.push_back(packed_page(page));
  put(report_field::stored_pages, stored);
  // A page that holds nothing yet isn't stored, and stays as it is.
  const int shown = std::max(std::atoi(screen_text(report_field::page_shown).c_str()), 1),
            count = static_cast<int>(stored.size());
  // With two stored pages and a blank third one shown, the count becomes 3 and nothing is loaded
  // below. An empty or zero page number counts as 1.
  put_screen_text(report_field::page_count, 1, std::to_string(std::max(count, shown)));
  for (const int field : {report_field::page, report_field::page_shown})
    put_screen_text(field, 1, std::to_string(shown));
  if (shown <= count) rg_load_subtot(shown);
}

void go_to(int prompt, int line) {
  PWS* const task = current_pws();
  task->curprompt = static_cast<std::uint16_t>(prompt);
  task->curline = static_cast<std::int16_t>(line);
  task->raise(flag::jump);
}

void to_first_lines(int from, int to) {
  const PWS* const task = current_pws();
  // Only the head of a group is scrolled, and only if it isn't at its first line already; entries
  // may be null.
  for (int n = from; n <= std::min<int>(to, task->maxprompt); ++n)
    if (const prompt_entry* p = task->entry(n); p && p->group_head == n && p->top_line > 1) put_topline(n, 1);
}

void tell(const std::string& text, int row, int column) {
  show_message(message::error, text.c_str(), row, column, nullptr, nullptr);
}

void note_change() {
  designer_state& s = state();
  // Only the first change since add_mode gets past this line. A report that wasn't loaded keeps
  // "Add:" as its mode.
  if (std::exchange(s.changed, true)) return;
  if (s.loaded) put_screen_text(report_field::mode, 1, "Change:");
}

// Start and end --------------------------------------------------------------------------------------------

void add_mode() {
  designer_state& s = state();
  unhelp();
  char date[20];
  put_screen_text(report_field::kept_text, 1, s.kept_text);
  put_screen_text(report_field::shown_date, 1, date_day_to_mmddyyyy(today(), date));
  // The colon goes behind the second character: 1430 becomes 14:30. The text needs at least two
  // characters, or insert throws.
  put_screen_text(report_field::shown_time, 1, std::string(time_text()).insert(2, ":"));
  put_screen_text(report_field::mode, 1, "Add:");
  s.loaded = s.changed = false;
  // Must come before note_selection, which reads the order and filters from the settled copy.
  settle_proposals();
  note_selection();
}

// A new report belongs to the company in which it's made.
void blank_report() {
  designer_state& s = state();
  // Read before rcclr empties the fields, and put back afterwards.
  const std::string folder = screen_text(report_field::folder);
  rcclr(0);
  load_defaults(0);
  put_screen_text(report_field::folder, 1, folder);
  put_screen_text(report_field::company, 1, database_name(s.database));
  put_screen_text(report_field::dot, 1, "{{b=dot_green,h1,v1,w=.115}}");
  put_screen_text(report_field::page, 1, "1");
  put_screen_text(report_field::page_shown, 1, "1");
  put_screen_text(report_field::page_count, 1, "1");
  s.current_file = 0;
  s.known_path.clear();
  to_first_lines();
  declare_names({}, s.database);
  // Comes last, because it settles the fields as filled above.
  add_mode();
}

int ini_G_formwright() {
  // Must come first, as state() is used from here on.
  begin_state();
  if (!user_has_module(area::reports)) return popscreen();
  register_version("14.2(C)", "FORMWRIGHT");
  designer_state& s = state();
  s.database = current_database();
  s.lookup = read_lookup(s.database);
  // Database, lookup and kept text must be set before blank_report: it clears the fields, and
  // add_mode writes the kept text back.
  s.kept_text = screen_text(report_field::kept_text);
  blank_report();
  working_dir();
  current_pws()->lower(flag::changed);
  return screen_page(1);
}

int quit() {
  PWS* const task = current_pws();
  designer_state& s = state();
  // Set only while the question is open; follow_selection reads it too, and doesn't hold filters
  // back meanwhile.
  s.busy = true;
  const bool leaves =
      !s.changed || ask_yes_no(message::caution | message::loses_work, "Abandon your changes") == 1;
  s.busy = false;
  if (!leaves) {
    // To stay, the pending shutdown and the requested event are both withdrawn, and the jump goes
    // to the prompt where the cursor already was.
    get_global_record()->shutdown_state = 0;
    task->reqevent = field_event::none;
    task->raise(flag::jump);
    return 0;
  }
  return popscreen();
}

int setkey() { return 0; }

int clear() {
  designer_state& s = state();
  // Any answer but 1 leaves the report as it is. Otherwise blank_report also resets the changed
  // mark, through add_mode.
  if (s.changed && ask_yes_no(message::loses_work, "Screen changed - Continue without saving") != 1) return 0;
  blank_report();
  screen_page(1);
  scrndspl(3);
  go_to(report_field::title);
  return 0;
}

// Name and folder say where the report is, not what it is.
int did_it_change() {
  // As note_change isn't called for these three, quit and clear don't ask when nothing else was
  // typed.
  const int prompt = current_pws()->curprompt;
  if (prompt != report_field::title && prompt != report_field::folder && prompt != report_field::file)
    note_change();
  return 0;
}

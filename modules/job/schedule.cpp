// The schedule: who works on which day, with what, on which part. Its cells are entered on popups.
//
// The records of a line's crew and equipment stand as a text in a hidden column behind it, "A0F8 B110", and
// so move with the line. A stored job has 50 and 25 places for each line, up to the first empty one.
#include "alerts/alerts.h"
#include "get/common.h"
#include "job.h"
#include "keyin/keyin.h"
#include "screen/screen.h"
#include "tables/inventory.h"
#include "tables/name.h"

namespace {

// Keeps two lists on a job, crew and equipment, with one set of functions; a schedule_list
// constant says which field, stored list and table each uses. Showing a job turns its links into a
// summary in the cell and a hexadecimal text in the column behind. A popup reads that text for its
// line of the parent screen and, when saved, rewrites both. Filing reads only the text behind, so
// whatever changes a line has to change that text and not just the summary.
struct schedule_list {
  field job_fields::*shown;
  int stored, places;
  table_slot table;
  int code, words;  // texts of its records
};
constexpr schedule_list crew{&job_fields::crew, job::value::workers, 50, T_NAME,
                             name::text::code,  name::text::name};
constexpr schedule_list equipment{&job_fields::equipment,  job::value::equipment,       25, T_ITEM,
                                  inventory::text::number, inventory::text::description};

// strtoull gives 0 for a word that isn't hexadecimal, and zeros are dropped, so "A0F8 0 B110"
// yields two links, 41208 and 45328, in that order.
std::vector<mlDMA> links_in(const std::string& text) {
  std::vector<mlDMA> links;
  for (const std::string& link : get::split(text, ' '))
    if (const mlDMA address = std::strtoull(link.c_str(), nullptr, 16)) links.push_back(address);
  return links;
}

std::string as_text(const std::vector<mlDMA>& links) {
  std::string all;
  for (const mlDMA link : links) {
    char digits[24];
    std::snprintf(digits, sizeof digits, "%llX", static_cast<unsigned long long>(link));
    all += (all.empty() ? "" : " ") + std::string(digits);
  }
  return all;
}

std::string summary(int db, const schedule_list& list, const std::vector<mlDMA>& links) {
  if (links.empty()) return "";
  // Only the first link is read; the others merely add " + more...". Whom or what the cell names
  // therefore depends on the order of the links.
  const record_ptr first = read_of(db, list.table, links.front());
  return text_in(first.get(), list.code) + ", " + text_in(first.get(), list.words) +
         (links.size() > 1 ? " + more..." : "");
}

void show_list(const job_block& b, const schedule_list& list) {
  const record_buffer* r = b.working_record;
  const int count = occ_count_values(r, list.stored);
  column shown, behind;
  for (int line = 1; (line - 1) * list.places < count; ++line) {
    std::vector<mlDMA> links;
    for (int n = 1; n <= list.places; ++n) {
      const mlDMA link = occ_value(r, list.stored, (line - 1) * list.places + n);
      if (!link) break;
      links.push_back(link);
    }
    shown.put(line, summary(b.database, list, links));
    behind.put(line, as_text(links));
  }
  shown.put_into(0, b.at.*list.shown);
  behind.put_into(0, (b.at.*list.shown).behind(1));
}

void store_list(const filing& f, const schedule_list& list) {
  const job_block& b = job_of(f.notes);
  const column lines(f.screen.get(), (b.at.*list.shown).behind(1));
  for (int line = lines.lines(); line; --line) {
    const std::vector<mlDMA> links = links_in(lines[line]);
    for (int n = std::min<int>(static_cast<int>(links.size()), list.places); n; --n)
      occ_put_value(f.record.get(), list.stored, (line - 1) * list.places + n, links[n - 1]);
  }
}

// The popups ------------------------------------------------------------------------------------------------

struct opener {
  opener() : task(current_pws()->parent_pws) {
    if (task) job = static_cast<const job_block*>(task->module_blocks[M_JOB]);
  }
  // Test this before line() or cell(): both use task, which is null when no screen lies under the
  // popup.
  explicit operator bool() const { return job && job->screen; }
  int line() const { return std::max<int>(task->curline, 1); }
  field cell() const { return field{task->curprompt}.in(task->work_record); }

  PWS* task;
  const job_block* job = nullptr;
};

void show_row(field chosen, field words, const schedule_list& list, mlDMA link, int row) {
  const record_ptr r = get::read(list.table, link);
  chosen.put_linked(text_in(r.get(), list.code), r ? link : 0, row);
  words.put(text_in(r.get(), list.words), row);
}

mlDMA look_up(const schedule_list& list) {
  if (list.table == T_NAME) {
    const mlDMA found = getnam(look_up::empty_ok, name_kind::employee);
    if (!get::status_has(lookup_bit::other_kind)) return found;
    show_alert(alert::plain, "Must be an employee");
    unhelp();  // whoever it is
    stop_funcs();
    return 0;
  }
  mlDMA item = 0;
  getinv(look_up::empty_ok | look_up::no_rules, &item, nullptr, nullptr, nullptr, nullptr);
  return item;
}

// With an argument the popup opens; without one a row was typed.
int load(const schedule_list& list) {
  const opener from;
  const PWS* task = current_pws();
  const field chosen = labelled("CO"), words = labelled("NA");
  if (!from) return popscreen();
  if (task->call_argument) {
    int row = 0;
    for (const mlDMA link : links_in(from.cell().behind(1).text(from.line())))
      show_row(chosen, words, list, link, ++row);
    return 0;
  }
  if (is_abandoned() || (!was_edited() && !star_typed())) return 0;
  const int row = std::max<int>(task->curline, 1);
  const mlDMA link = look_up(list);
  show_row(chosen, words, list, link, row);
  get::set_edit_text(current_pws(), chosen.text(row));
  return 0;
}

int save(const schedule_list& list) {
  const opener to;
  const field chosen = labelled("CO");
  std::vector<mlDMA> links;
  // Empty rows are closed up: links in rows 1 and 3 become the first and second. show_list stops
  // at the first empty place, so a gap would hide what follows it.
  for (int row = 1; row <= list.places; ++row)
    if (const mlDMA link = chosen.link(row)) links.push_back(link);
  if (!to) return popscreen();
  to.cell().behind(1).put(as_text(links), to.line());
  to.cell().put(summary(to.job->database, list, links), to.line());
  return popscreen();
}

constexpr char cell_break = '\xFE', line_break = '\xFF';

}

void show_schedule(const job_block& b) {
  show_list(b, crew);
  show_list(b, equipment);
}

void store_schedule(const filing& f) {
  store_list(f, crew);
  store_list(f, equipment);
}

int schedule_popup() {
  job_block& b = job_screen();
  PWS* task = current_pws();
  const std::pair<field, const char*> popups[] = {
      {b.at.crew, "JOBEMP"}, {b.at.equipment, "JOBEQ"}, {b.at.work, "JOBDESC"}, {b.at.group, "JOBGP"}};
  for (const auto& [at, popup] : popups) {
    if (!b.screen || !at.is_current() || !begin_edit(b)) continue;
    // The popup's opener finds its cell by this task's curprompt and curline, so they have to name
    // this cell while the popup is up.
    const cursor_scope here(at, std::max<int>(task->curline, 1));
    screen(opened::by_name | opened::waits, 1, 0, popup);
    // The popup changed the cell, not the edit text, which is fetched again here lest the old one
    // stay in the field.
    get::set_edit_text(task, at.text(task->curline));
    task->reqevent = field_event::none;
    return 0;
  }
  return 0;
}

int load_crew() { return load(crew); }
int save_crew() { return save(crew); }
int load_equipment() { return load(equipment); }
int save_equipment() { return save(equipment); }

int load_text() {
  const opener from;
  if (!from) return popscreen();
  std::string text = from.cell().text(from.line());
  // In a cell the lines of a text are parted by FE, in the popup's field by FF; save_text swaps
  // them back.
  std::ranges::replace(text, cell_break, line_break);
  occ_put_text(0, labelled("TX"), 0, text.c_str());
  return 0;
}

int save_text() {
  const opener to;
  std::string text = occ_text(0, labelled("TX"), 0);
  std::ranges::replace(text, line_break, cell_break);
  if (to) to.cell().put(text, to.line());
  return popscreen();
}

// Which printer a task prints on.
#include "choice.h"
#include <utility>
#include "alerts/alerts.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "pws.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

namespace {

template <class Test>
const printer_row* first_row(const printer_rows& rows, Test test) {
  const auto found = std::find_if(rows.begin(), rows.end(), test);
  return found == rows.end() ? nullptr : &*found;
}

const printer_row* row_of(const printer_rows& rows, int key) {
  return first_row(rows, [key](const printer_row& r) { return r.key == key; });
}

// "type=2" asks for a printer that is defined for a kind of form. 0: the name doesn't.
std::uint32_t type_asked(const char* name) {
  // The number after "=" is the index: "type=3" gives 0x10000. 0, 1 and numbers past 13 give
  // station_default, as does "type=-1", which turns into a huge unsigned number.
  constexpr std::uint32_t types[] = {0,        0,        0x8000,   0x10000,   0x20000, 0x80000,   0x100000,
                                     0x200000, 0x400000, 0x800000, 0x1000000, 0x80000, 0x2000000, 0x4000000};
  const int at = std::max(text_find_nocase(name, "type="), text_find_nocase(name, "type ="));
  if (!at) return 0;
  const auto n = static_cast<std::size_t>(std::atoi(std::strchr(name + at, '=') + 1));
  return n < std::size(types) && types[n] ? types[n] : print_flag::station_default;
}

// `rows` must not be empty. The task's own printer comes first, then the default row, the current
// printer, a row whose system name matches the block's, and the first that isn't the PDF printer.
// Failing all these the first row is taken, so the result is never null.
const printer_row* default_printer_of(const printer_rows& rows, const printers_block& block, int options) {
  for (const printer_row* row :
       {row_of(rows, block.task_printer), default_row(rows), row_of(rows, current_printer())})
    if (row) return row;
  const printer_row* same = first_row(rows, [&](const printer_row& r) {
    return same_text(without_session(r.system_name), without_session(block.system_name)) &&
           (!(options & choose::without_system_default) || r.description == block.description);
  });
  if (same) return same;
  // Whoever has a printer expects paper.
  const printer_row* device =
      first_row(rows, [](const printer_row& r) { return r.system_name != pdf_printer; });
  return device ? device : &rows.front();
}

const printer_row* printer_of_type(const printer_rows& rows, const printers_block& block,
                                   std::uint32_t type) {
  // The current printer stays when it serves this kind of form, or whatever its flags when
  // station_default is asked for. Otherwise the first row of the kind is taken, then the default.
  const printer_row* current = row_of(rows, current_printer());
  if (current && (current->flags & type || type == print_flag::station_default)) return current;
  const printer_row* typed = first_row(rows, [type](const printer_row& r) { return r.flags & type; });
  return typed ? typed : default_printer_of(rows, block, 0);
}

// A printer that was installed while the program runs is found at the second look.
const printer_row* printer_by_name(printer_rows& rows, const printers_block& block, const char* name,
                                   int options) {
  const char* other_than = options & choose::other_device ? block.device_name : "";
  if (const printer_row* row = printer_named(rows, name, other_than)) return row;
  rebuild_printer_table();
  // `rows` is the caller's own table, replaced here so that the pointer returned leads into what
  // the caller keeps. Pointers into the former table are void from here on.
  rows = printer_table(block.open_dc ? asking::patiently : asking::briefly);
  if (const printer_row* row = printer_named(rows, name, other_than)) return row;
  if (options & choose::tell_missing && knows_printers())
    show_alert(alert::refusal, ("Varnex could not find the printer named\r\t" + std::string(name) +
                                "\rDefine a Varnex printer of that name.")
                                   .c_str());
  return row_of(rows, current_printer());
}

const printer_row* wanted_printer(printer_rows& rows, const printers_block& block, const char* name,
                                  int options) {
  // The order of the tests decides: choose::again ignores the name and the other options,
  // choose::default_one ignores the name, and "type=" is looked for before a printer's name.
  // Without choose::by_name, a name counts for nothing but its type.
  if (options & choose::again) {
    // A report that changes its page stays on its printer, whatever other tasks have chosen meanwhile.
    const printer_row* own = row_of(rows, block.same_report ? block.open_key : block.task_printer);
    return own ? own : usual_printer(rows, block);
  }
  if (options & choose::default_one) return default_printer_of(rows, block, options);
  if (const std::uint32_t type = type_asked(name)) return printer_of_type(rows, block, type);
  if (*name && options & choose::by_name) return printer_by_name(rows, block, name, options);
  return usual_printer(rows, block);
}

// "$text" is anywhere in a name, "text*" at its start. Anything else lets all pass.
bool passes(const std::string& filter, const std::string& name) {
  // "$jet" passes "Inkjet 2"; "ink*" compares the first 3 characters and passes it too.
  if (filter.starts_with('$')) return text_find_nocase(name.c_str(), filter.c_str() + 1);
  if (!filter.ends_with('*')) return true;
  return !text_compare_n_nocase(name.c_str(), filter.c_str(), static_cast<int>(filter.size()) - 1);
}

void set_columns(pick_list& list, bool plain) {
  constexpr struct {
    const char* title;
    std::uint16_t width;
  } columns[] = {{"", 20}, {"Printer Name", 280}, {"Description", 200}, {"Station ID", 100}};
  list.flags = pick_flag::filling;
  text_copy_max(list.heading, "Printers", sizeof list.heading - 1);
  list.column_count = plain ? 1 : std::size(columns);
  for (int n = 0; n < list.column_count; ++n) {
    // `plain` counts as 1 here and skips the untitled first column, so a plain list shows the
    // printer names alone. add_to_list shifts its cells in the same way.
    list.titles[n] = columns[n + plain].title;
    list.widths[n] = columns[n + plain].width;
    list.formats[n] = pick_format::visible | pick_format::left;
  }
}

void add_to_list(pick_list& list, const printer_row& row, bool plain) {
  const std::string grey = row.exists ? "" : "{{c=rgb(172,172,172)}}";
  const std::string cells[] = {!row.exists                               ? "{{c=ired,cn6}}O{{cn6}}/"
                               : row.flags & print_flag::station_default ? "{{b=checkmark,w=.16,d=0,h=1,v=3}}"
                                                                         : "",
                               grey + row.system_name, grey + row.description, grey + row.station};
  // The list gets pointers into `cells`, which ends with this function, so picklist_show is called
  // while they're still good.
  for (int n = 0; n < list.column_count; ++n) list.texts[n] = cells[n + plain].c_str();
  list.row_value = row.key;
  picklist_show(&list);
}

}

const printer_row* printer_named(const printer_rows& rows, const std::string& name, const char* other_than) {
  const auto is_picked = [&](const printer_row& r) {  // from a list, which tells all of it
    return r.system_name != other_than && same_text(r.label(), name);
  };
  if (const printer_row* row = first_row(rows, is_picked)) return row;
  // "Desk, LP1" is description "Desk" and device "LP1"; without a comma the whole name is tried as
  // both. An empty description matches no row, so ", LP1" is found by its device.
  const std::size_t comma = name.find(',');
  const std::string description = trimmed(name.substr(0, comma));
  const std::string device = trimmed(comma == name.npos ? name : name.substr(comma + 1));
  const auto find = [&](bool by_description, bool by_device) {
    return first_row(rows, [&](const printer_row& r) {
      return r.system_name != other_than &&
             (!by_description || (!description.empty() && same_text(r.description, description))) &&
             (!by_device || same_text(r.system_name, device));
    });
  };
  // Both parts together win, then the description, then the device: for "Desk, LP9" a printer
  // described as "Desk" will do when no row has both.
  for (const printer_row* row : {find(true, true), find(true, false), find(false, true)})
    if (row) return row;
  return nullptr;
}

const printer_row* usual_printer(const printer_rows& rows, const printers_block& block) {
  const printer_row* current = row_of(rows, current_printer());
  return current ? current : default_printer_of(rows, block, 0);
}

int pick_printer(const printer_rows& rows, bool plain, const std::string& filter) {
  PWS* const task = current_pws();
  pick_list& list = task->pick_list;
  // Made anew, so that flags, state bits and texts of an earlier pick don't linger.
  std::destroy_at(&list);
  std::construct_at(&list);
  set_columns(list, plain);
  picklist_begin(&list);
  for (const printer_row& row : rows)
    if (!(list.state & pick_state::stopped) &&
        (passes(filter, row.system_name) || passes(filter, row.description)))
      add_to_list(list, row, plain);
  list.flags |= pick_flag::complete;
  // Adding the rows left the last key in row_value. Without clearing it, a list closed without a
  // choice would return that printer; a stopped list keeps its value.
  if (!(list.state & pick_state::stopped)) list.row_value = 0;
  picklist_show(&list);
  list.state |= pick_state::no_more_rows;
  wake(&list.state);
  const dc_yield rest(task->dc_lock);
  wait_until(&list.state, [&] { return (list.state & pick_state::closed) != 0; });
  list.flags = 0;
  return static_cast<int>(list.row_value);
}

namespace {
constexpr int no_service = 0xFFFF;  // in place of the key of a printer that couldn't be opened

// Marks the block as busy for as long as it lives. same_report is cleared at the end and so holds
// for one choice; has_settings stays set.
struct choosing {
  explicit choosing(printers_block& of) : block(of) { block.busy = block.has_settings = true; }
  ~choosing() { block.busy = block.same_report = false; }
  choosing(const choosing&) = delete;
  printers_block& block;
};
}

int ptr_select(char* name, int options) {
  printers_block& block = task_printer_block();
  if (block.busy) return 0;  // report output answers a new page size with a choice of its own
  // Comes after the test of `busy`: a nested call must return without ending the mark of the outer
  // one.
  const choosing scope(block);
  const bool needs_service = block.open_dc && !(options & choose::by_name && same_text(name, pdf_printer));
  printer_rows rows = printer_table(needs_service ? asking::patiently : asking::briefly);
  const printer_row* row = wanted_printer(rows, block, name, options);
  // Taken out and cleared, so a failure is remembered for the next choice alone.
  const int failed_before = std::exchange(block.failed_key, 0);
  if (!row) return 0;
  if (needs_service && !knows_printers()) {
    // Callers try the default printer next: once is enough.
    const bool is_told = options & choose::default_one && failed_before == no_service;
    // A choice by name fails, tells the user and leaves no_service in failed_key; the try with
    // choose::default_one that follows finds it there and stays silent.
    if (!is_told) show_alert(alert::error, "Nothing was printed: the print service doesn't answer.");
    if (!(options & choose::default_one)) block.failed_key = no_service;
    *name = 0;
    return 0;
  }
  // A report that is sent to a PDF file doesn't make that the place where all further ones go. Nor does one
  // that could only become a file, as the print service didn't answer.
  const bool for_once = block.same_report || !knows_printers() ||
                        (row->system_name == pdf_printer && options & choose::by_name);
  if (!for_once) current_printer() = block.task_printer = row->key;

  // Callers try the default printer after a failure; when that is the same one, the user knows already.
  if (!open_printer(*row, options & choose::default_one && row->key == failed_before)) {
    // If key 7 fails here and the next try with choose::default_one arrives at key 7 again,
    // open_printer gets true as its second argument.
    if (!(options & choose::default_one)) block.failed_key = row->key;
    *name = 0;
    return 0;
  }
  // `name` must have room for printer_name_room bytes. The wish in it is replaced by the label of
  // the printer found, which printer_named compares first when it comes back.
  text_copy_max(name, row->label().c_str(), printer_name_room - 1);
  return 1;
}

// Opens the default printer with fresh settings, but sets neither current_printer nor task_printer
// as ptr_select does. During a choice it does nothing.
void look_at_printer() {
  printers_block& block = task_printer_block();
  if (block.busy) return;
  const choosing scope(block);
  block.settings = {};
  block.open_dc = false;
  const printer_rows rows = printer_table(asking::briefly);
  // The task's own printer goes first here, while usual_printer would prefer the current one.
  open_printer(*default_printer_of(rows, block, 0));
}

int is_laser() { return task_printer_block().page_printer; }
int is_landscape() { return task_printer_block().in_landscape; }

// Tests the flag of the printer; is_landscape reads in_landscape, a separate value of the block.
bool prints_across() { return task_printer_block().printer_flags & print_flag::landscape; }

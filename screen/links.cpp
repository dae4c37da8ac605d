/*
 * Finds the link under the mouse in a prompt's line, lights it, and opens what it leads to. To
 * find it, the line is rendered once more with nothing showing, and the command in front of the
 * link is cut out of the text. The lit place is kept in the task, so that a repaint happens when
 * it changes. Following a link either runs a command or opens a record on a screen, which is
 * chosen by the kind in the link, the record's contents and the seed_mode. Records and tables are
 * looked up in the current database, so that of the link has to be selected first.
 */
#include "links.h"
#include <utility>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "keyin/markup.h"
#include "prompts.h"
#include "record/directory.h"
#include "record/record.h"
#include "report_area.h"
#include "screen.h"
#include "slotio/slotio.h"
#include "tables/ar.h"
#include "tables/dd.h"
#include "tables/jn.h"
#include "tables/ko.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "tables/process.h"
#include "tables/seed_purchase_order.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

namespace {

// Reading --------------------------------------------------------------------------------------------------

// What the last link command before a brace says: up to the end of its block.
std::string command_before(std::string text) {
  // The search runs on a copy in capitals, while the result is cut from the text as it was
  // written. Positions are the same in both.
  const std::string capitals = text_upper(std::string(text).data());
  std::size_t at = std::string::npos;
  // npos + 1 wraps to 0, so a mark that is missing loses to one that was found, and the rightmost
  // mark wins.
  for (const char* mark : {"{{DD", ",DD=", ",DDX="})
    if (const std::size_t found = capitals.rfind(mark); found + 1 > at + 1) at = found;
  if (at == std::string::npos) return "";
  // Skips the mark, then an X, equals signs and blanks: "{{DDX=AR,1234,2}" leaves "AR,1234,2".
  text.erase(0, text.find_first_not_of("= xX", at + (text[at] == ',' ? 3 : 4)));
  return text.substr(0, text.find('}'));
}

// Takes what stands before the first comma off the text.
std::string next_part(std::string& text) {
  // Without a comma the whole text is the part and nothing remains, so reading on gives empty
  // parts.
  const std::size_t comma = std::min(text.find(','), text.size());
  const std::string part = trimmed(text.substr(0, comma));
  text.erase(0, comma + 1);
  return part;
}

// A part that is missing or no number gives 0.
std::uint64_t next_number(std::string& text) { return std::strtoull(next_part(text).c_str(), nullptr, 10); }

// Which screen shows a record ------------------------------------------------------------------------------

constexpr std::uint8_t seed_family = 0x80;  // seed_mode

bool is_in(const record_ptr& r, table_slot table) {
  return head_of(r.get())->file == global.tables[table][current_database()].number;
}

// The screens of customers, vendors and employees are opened with the name.
void choose_for_name(destination& to, const record_ptr& r) {
  const int role = to.screen == "AR"   ? name::value::customer
                   : to.screen == "AP" ? name::value::vendor
                                       : name::value::employee;
  // The record may be a name or one that refers to a name. The latter is exchanged for its name; a
  // name without the wanted role goes to the general screen instead.
  if (!is_in(r, T_NAME))
    to.record = occ_value(r.get(), ar::value::name, 1);
  else if (!occ_value(r.get(), role, 1))
    to.screen = "NAME";
}

void choose_for_sale(destination& to, const record_ptr& r) {
  if (is_in(r, T_INVOICE) &&
      fixed_int(r.get(), nv::fixed::flags) & (nv::flags::credit_memo | nv::flags::debit_memo))
    to.screen = "ARMEMO";
}

void choose_for_sales_order(destination& to, const record_ptr& r) {
  const bool seeds = global.seed_mode & seed_family;
  if (!seeds && is_in(r, T_ORDER) && fixed_int(r.get(), ko::fixed::flags) & ko::flags::quoted)
    to.screen = "QUOTE";
}

// A sheet posts a journal entry of its own number. Other entries may have the number of a sheet, too.
record_ptr sheet_of(const record_ptr& entry) {
  const int db = current_database();
  const index_handle numbers = global.tables[T_PROCESS][db].index[process::index::number];
  if (!numbers) return nullptr;
  std::uint8_t key[most_key_bytes + 8] = {};
  put_key_text(key, numbers, 1, occ_text(entry.get(), jn::text::number, 1));
  record_ptr sheet(rcred(db, ixexac(db, numbers, key)));
  // The number alone proves nothing: the sheet must also point back to this entry.
  const bool posted_it = occ_value(sheet.get(), process::value::entry, 1) == head_of(entry.get())->address;
  return posted_it ? std::move(sheet) : nullptr;
}

void choose_for_sheet(destination& to, const record_buffer* sheet) {
  // The caller may have come from an entry, so the address is replaced along with the screen.
  to.record = head_of(sheet)->address;
  to.screen = list_shares_item(occ_text(sheet, process::text::types, 1), "0,B") ? "BLEND" : "PROCESS";
}

// The order decides: first a sheet itself, then the sheet that posted the entry, then the journal,
// and last the flags. An entry with both flags goes to IC, one with neither keeps the kind of the
// link.
void choose_for_entry(destination& to, const record_ptr& entry) {
  const std::int64_t kind = fixed_int(entry.get(), jn::fixed::flags);
  if (global.seed_mode & seed_family) {
    if (is_in(entry, T_PROCESS)) return choose_for_sheet(to, entry.get());
    if (const record_ptr sheet = sheet_of(entry)) return choose_for_sheet(to, sheet.get());
    // Counts of lots and corrected costs have no screen of their own, only their place in the books.
    const mlDMA journal = occ_value(entry.get(), jn::value::journal, 1);
    if (kind & jn::flags::inventory_change && journal) {
      to = {"TJ", journal};
      return;
    }
  }
  if (kind & jn::flags::inventory_change)
    to.screen = "IC";
  else if (kind & jn::flags::for_job)
    to.screen = "INVJOB";
}

void choose_for_contract(destination& to, const record_ptr& r) {
  if (global.seed_mode & seed_family)
    to.screen = is_in(r, T_SALES_CONTRACT) ? "SALES CONTRACT" : "GROWER CONTRACT";
}

void choose_for_order(destination& to, const record_ptr& r) {
  if (global.seed_mode & seed_family &&
      list_shares_item(occ_text(r.get(), seed_purchase_order::text::status, 1), "5"))
    to.screen = "GROWER CONTRACT";
}

// Kinds are compared exactly, in capitals. One that is not listed is itself the name of the screen
// and keeps its address.
constexpr struct {
  const char* kind;
  void (*choose)(destination&, const record_ptr&);
} choices[] = {{"AP", choose_for_name},           {"AR", choose_for_name},  {"EMP", choose_for_name},
               {"NV", choose_for_sale},           {"JN", choose_for_entry}, {"IC", choose_for_entry},
               {"CONTRACT", choose_for_contract}, {"BQ", choose_for_order}, {"KO", choose_for_sales_order}};

// Following ------------------------------------------------------------------------------------------------

void remember(const PWS* task, std::uint64_t link) {
  // Each link is entered once. When the list is full, further ones are not remembered.
  report_area* const report = task->report_area;
  if (report && !report->was_visited(link) && report->visited_count < std::size(report->visited))
    report->visited[report->visited_count++] = link;
}

void run_command(const PWS* task, const std::string& command) {
  constexpr std::string_view mark = "LINKID=";
  // The position counts from 1, and 0 means not found. In "X LINKID=57" it is 3, so the number is
  // read from offset 3 - 1 + 7 = 9.
  if (const int at = text_find_nocase(command.c_str(), mark.data()))
    remember(task, text_to_int64(command.c_str() + at - 1 + mark.size()));
  if (!command.empty()) do_link_command(command.c_str());
}

// Codes, crops, labels and some others are only listed in reports.
bool has_screen(const std::string& name) {
  // One database that has the screen is enough, whichever is current.
  for (int db = 1; (db = next_database(db)); ++db)
    if (find_in_directory(db, name.c_str(), dd::type::screen)) return true;
  return false;
}

// The numbers come in a fixed order: "1234,2,7,9,abc" is address 1234 in database 2, with 7 for
// handover_args[1], 9 for handover_args[0] and "abc" as link_rest. Database 0 or none means the
// current one.
void open_record(PWS* task, const std::string& kind, std::string numbers) {
  constexpr std::uint64_t to_be_shown = 4;
  const mlDMA address = next_number(numbers);
  const int database = static_cast<int>(next_number(numbers)), own = current_database();
  if (!address) return;
  task->handover_args[1] = static_cast<std::uint32_t>(next_number(numbers));
  task->handover_args[0] = static_cast<std::uint32_t>(next_number(numbers));
  text_copy_max(task->link_rest, numbers.c_str(), sizeof task->link_rest - 1);
  // In another database the same address is another record.
  if (database && !select_database(database)) return;
  const destination to = destination_of(kind, address);
  if (!has_screen(to.screen)) {
    select_database(own);
    show_alert(alert::plain, "No screen shows this: it is only in reports.");
    return;
  }
  // This is the address from the link, not to.record, which may have become that of a name, sheet
  // or journal.
  remember(task, address);
  task->handover = to.record;
  global.global_handover = to_be_shown;
  screen(opened::by_name, 1, 0, to.screen.c_str());
  // Cleared once the screen returns, so that a screen opened later does not find this record
  // handed over.
  global.global_handover = task->handover = 0;
  task->handover_args[0] = task->handover_args[1] = 0;
  select_database(own);
}

// Lighting -------------------------------------------------------------------------------------------------

text_link link_in_line(PWS* task, int n, int line) {
  const prompt_entry* p = task->entry(n);
  const char* const item = p && line > 0 && task->work_record ? occ_text(0, n, line) : "";
  const std::string text(item, text_length(item));
  // Has to stay ahead of the lines below: without a prompt the text is empty and leaves here,
  // before p is read.
  if (!text_find_nocase(text.c_str(), "dd") || task->has(flag::question_waits)) return {};
  const bool report = p->flags2 & prompt_flag2::report;
  const flag_scope view(task, flag::report_view, report || task->has(flag::report_view));
  const flag_scope rendering(task, flag::report_rendering, report || task->has(flag::report_rendering));
  const flag_scope layout(task, flag::page_layout, p->flags2 & prompt_flag2::page_layout);
  line_box at;
  get_display_xywd(0, 0, &p->mask, p->lines_shown, line - top_line_of(task, *p) + 1, &at);
  // The prompt under the mouse poses as the current one while it is rendered, then the cursor's
  // prompt is put back.
  const std::uint16_t current = std::exchange(task->curprompt, static_cast<std::uint16_t>(n));
  const text_link link = link_at(text.c_str(), p->mask, at, task->mousex);
  task->curprompt = current;
  return link;
}

void paint_line_of_link(PWS* task, int n) {
  if (!task->entry(n)) return;
  mark_repaint(task, n);
  redisplay();
}

}

text_link link_at(const char* text, const prompt_descriptor& place, const line_box& at, int x) {
  PWS* const task = current_pws();
  if (!task->output_dc) return {};
  const lock_scope hold(task->dc_lock);
  // Rendering is done for its measurements: with an empty clip the text is laid out but leaves no
  // mark on the window.
  const clip_scope nothing_shows(task->output_dc);
  clip_to(task->output_dc, {0, 0, 0, 0});
  inp_vals field;
  field.field_flags = field_flag::display_only;
  field.prompt_desc = &place;
  line_marks marks;
  marks.pointer_x = x;
  render_markup(&field, text, at, &marks);
  if (!marks.link) return {};
  // Just the text in front of the link is passed on, so the last command in it is the one that
  // belongs to this link.
  return {marks.link, command_before(std::string(text, marks.link_begins))};
}

destination destination_of(const std::string& kind, mlDMA address) {
  // If the record cannot be read, kind and address stay as the link gave them.
  destination to{kind, address};
  for (const auto& c : choices)
    if (kind == c.kind)
      if (const record_ptr r{rcred(current_database(), address)}) c.choose(to, r);
  return to;
}

void follow_link(const std::string& leads_to) {
  PWS* const task = current_pws();
  // Only the kind is taken off here; a DO command keeps its further commas.
  std::string rest = leads_to, kind = next_part(rest);
  text_upper(kind.data());
  *task->link_rest = 0;
  task->buttondown = 0;  // it comes up over the other window
  // The field with the cursor stays as it is.
  const std::uint16_t event = task->reqevent;
  if (kind == "DO")
    run_command(task, rest);
  else
    open_record(task, kind, rest);
  // Whatever the command or the other screen did to reqevent is undone.
  task->reqevent = event;
}

text_link light_link(PWS* task, int n, int line) {
  text_link link = link_in_line(task, n, line);
  std::string target = link.leads_to;
  next_part(target);
  // A link such as "AR,0" names no record and is treated as no link.
  if (target.empty() || target == "0") link = {};
  // Without a link the place becomes 0, 0, so the steps below also put out the one that was lit.
  if (!link.number) n = line = 0;
  // The mouse is still on the same link, so nothing is painted again.
  if (n == task->link_prompt && line == task->link_line && link.number == task->link_number) return link;
  const int before = std::exchange(task->link_prompt, static_cast<std::uint16_t>(n));
  task->link_line = static_cast<std::uint16_t>(line);
  task->link_number = static_cast<std::uint16_t>(link.number);
  task->set(flag::link_hover, n);
  // Within one prompt the paint below covers both links, so the old prompt needs its own only when
  // it is another.
  if (before != n && !task->has(flag::no_link_repaint)) paint_line_of_link(task, before);
  paint_line_of_link(task, n);
  return link;
}

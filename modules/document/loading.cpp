// A stored document comes onto the screen: to be looked at, or locked for a change.
#include <utility>

#include "alerts/alerts.h"
#include "background.h"
#include "bookkit/bookkit.h"
#include "captions/captions.h"
#include "forex/forex.h"
#include "inside.h"
#include "keyin/keyin.h"
#include "lines.h"
#include "records.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/tj.h"
#include "typed.h"

static bool may_edit(const document_block& b) {
  bool granted;
  {
    const flag_scope quiet(current_pws(), flag::quiet);
    granted = has_right(b, may::edit);
  }
  if (!granted) show_alert(alert::plain, "You have insufficient privileges to edit this record.");
  return granted;
}

// Into working_record and stored_tj, with their locks when it is for a change.
static bool read_stored(document_block& b, bool for_change) {
  constexpr int keep_and_tell = 3;
  forget_stored(b);
  if (!for_change) {
    b.working_record = read_of(b.database, b.kind->table, b.doc_address).release();
  } else if (!may_edit(b) ||
             TestLock(b.database, b.doc_address, keep_and_tell, nullptr, 0, &b.working_record)) {
    forget_stored(b);
  }
  if (!b.working_record) return false;
  b.stored_loaded = for_change;
  const record_buffer* links = b.working_record;
  if (b.kind->entry) {
    const mlDMA entry = occ_value(b.working_record, b.kind->entry, 1);
    links = b.stored_entry = (for_change ? lock_of : read_of)(b.database, T_JN, entry).release();
  }
  b.tj_address = b.kind->journal ? occ_value(links, journal_links, 1) : 0;
  b.stored_tj = (for_change ? lock_of : read_of)(b.database, T_TJ, b.tj_address).release();
  return true;
}

// What tells of the session and not of the document stays.
static void empty_screen(document_block& b) {
  const int staying[] = {b.common.bang, b.common.message, b.common.begun_day, b.common.begun_time,
                         b.common.currency};
  std::vector<std::string> texts;
  for (const int prompt : staying) texts.push_back(prompt_field(prompt).text());
  text_copy_max(b.bang_text, texts[0].c_str(), sizeof b.bang_text - 1);
  unhelp();
  rcclr(0);
  for (std::size_t n = 0; n < texts.size(); ++n) prompt_field(staying[n]).put(texts[n]);
  prompt_field(b.common.page).put_number(screen_page(0));
  if (const field begun = prompt_field(b.common.begun_day); begun.empty()) {
    begun.put_day(b.today_day);
    prompt_field(b.common.begun_time).put(time_text());
  }
}

static void show_field(const document_block& b, const document_field& f, field at) {
  const record_buffer* stored = b.working_record;
  if (f.text) occ_put_text(0, at, 0, occ_text(stored, f.text, 0));
  if (f.day.width) at.put_day(day_in(stored, f.day));
  for (int n = f.links ? occ_count_values(stored, f.links) : 0; n > 0; --n) {
    const mlDMA address = occ_value(stored, f.links, n);
    if (const record_ptr linked(rcred(b.database, address)); linked)
      at.put_linked(text_in(linked.get(), 1), address, n);
  }
}

void show_stored(const document_block& b, std::initializer_list<int> prompts) {
  for (std::size_t n = 0; n < b.kind->fields.size(); ++n) {
    if (!b.prompts[n] || !std::ranges::count(prompts, b.prompts[n])) continue;
    const field at = prompt_field(b.prompts[n]);
    if (is_typed(at) || is_emptied(at)) continue;  // since then, or it says so already
    at.clear();
    show_field(b, b.kind->fields[n], at);
  }
}

// An item with its marks reads "HOSE.S17.LOT4".
static void show_goods(const document_block& b) {
  const record_buffer* stored = b.working_record;
  const field item = prompt_field(b.common.item);
  const auto& from = b.kind->lines.goods;
  column texts;
  for (int line = from[0] ? occ_count_values(stored, from[0]) : 0; line > 0; --line) {
    std::string text;
    for (int n = 0; n < 4 && from[n]; ++n) {
      const mlDMA address = occ_value(stored, from[n], line);
      const record_ptr r = read_of(b.database, n ? b.kind->lines.marks : T_ITEM, address);
      if (!r && !n) break;
      if (!r) continue;
      text += (n ? "." : "") + text_in(r.get(), 1);
      item.behind(n).put_link(address, line);
    }
    texts.put(line, text);
  }
  texts.put_into(0, item);
}

void put_on_screen(document_block& b) {
  PWS* task = current_pws();
  const record_buffer* stored = b.working_record;
  empty_screen(b);
  for (std::size_t n = 0; n < b.kind->fields.size(); ++n)
    if (b.prompts[n]) show_field(b, b.kind->fields[n], prompt_field(b.prompts[n]));
  if (b.kind->lines.goods[0]) show_goods(b);
  prompt_field(b.common.flags)
      .put(codes_with_flags(*b.kind, flags_in(b, stored),
                            b.kind->flag_text ? text_in(stored, b.kind->flag_text) : ""));
  if (b.stored_tj) prompt_field(b.common.date).put_day(day_in(b.stored_tj, tj::fixed::date));
  b.memorized_source = b.kind->memorized ? occ_value(stored, b.kind->memorized, 1) : 0;
  show_void_stamp(b, is_voided(b, stored));

  std::string caption;
  {
    const flag_scope at_home(task, flag::foreign_currency, false);
    caption = b.kind->show(b);
  }
  fx_to_document();
  // Converted one by one, lines and totals would disagree, as if a line had been changed.
  if (task->has(flag::foreign_currency) && b.kind->totals) b.kind->totals(b);
  show_mode(b, b.stored_loaded ? "Change:" : "Select:");
  if (b.kind->shown) b.kind->shown(b);
  renew_marks();
  note_filed_number(prompt_field(b.common.number).text());
  set_caption(caption.c_str());
  task->raise(flag::loaded);
}

// A document that another screen shows opens there. This one stays as it was before.
static bool is_shown_elsewhere(document_block& b) {
  constexpr std::uint64_t showing = 4;
  const char* const other =
      b.kind->shown_on && !b.takes_any ? b.kind->shown_on(b, b.working_record) : nullptr;
  if (!other) return false;
  const mlDMA address = b.doc_address;
  blank_document(b);
  current_pws()->handover = address;
  get_global_record()->global_handover = showing;
  screen(opened::by_name, 1, 0, other);
  return true;
}

bool load_document(document_block& b) {
  const bool for_change = b.stored_loaded;
  if (!read_stored(b, for_change)) {
    if (!for_change) blank_document(b);
    return false;
  }
  if (const char* why =
          b.kind->refuses && !b.takes_any ? b.kind->refuses(b, b.working_record, false) : nullptr) {
    show_alert(alert::plain, why);
    blank_document(b);
    return false;
  }
  if (is_shown_elsewhere(b)) return false;
  put_on_screen(b);
  // What was typed into the current field is gone with the rest.
  PWS* task = current_pws();
  task->lower(flag::changed);
  text_copy_max(task->edit_text, occ_text(0, task->curprompt, task->curline), sizeof task->edit_text - 1);
  return true;
}

bool show_document(document_block& b, mlDMA address) {
  if (is_filing(b, address)) {
    await_filing(b, "The record is still filing...");
    if (bring_back_unfiled(b)) return false;
  }
  b.doc_address = address;
  b.stored_loaded = false;
  to_first_lines();
  return load_document(b);
}

static bool changes_lines(const PWS* task) {
  constexpr int commands[] = {field_event::delete_line, field_event::insert_line, field_event::join_lines,
                              field_event::copy_line, field_event::copy_text};
  return std::ranges::count(commands, task->reqevent);
}

// What he sees where he works: the figure, or the whole line that a command is for, and which goods, accounts
// or documents stand in so many lines. What he has picked for the field itself isn't looked at.
static std::pair<std::string, std::vector<mlDMA>> seen_at(const document_block& b, field edited, int line,
                                                          int lines) {
  const bool is_for_line = changes_lines(current_pws());
  std::pair<std::string, std::vector<mlDMA>> seen(edited.text(line), {});
  for (const std::uint16_t prompt : b.common.line_columns) {
    const field column = prompt_field(prompt);
    if (!prompt || !is_in_lines(prompt)) continue;
    if (is_for_line) seen.first += '\n' + column.text(line);
    for (int n = std::max(lines, line); n > 0; --n)
      seen.second.push_back(column == edited && n == line ? 0 : column.link(n));
  }
  return seen;
}

// Somebody has filed it since it was shown: the user goes on with that version, and with what he has typed.
// False: what he does was meant for another figure than stands there now, or for another line.
static bool renew_around_edit(document_block& b) {
  const PWS* task = current_pws();
  const field edited = prompt_field(task->curprompt);
  const int line = std::max<int>(task->curline, 1);
  int behind = 0;
  for (std::size_t n = 0; n < b.kind->fields.size(); ++n)
    if (b.prompts[n] == edited) behind = b.kind->fields[n].behind;
  const std::string text = edited.text(line);
  std::vector<mlDMA> values;
  for (int n = 0; n <= behind; ++n) values.push_back(edited.behind(n).link(line));
  const bool is_typed = task->has(flag::changed);
  if (is_typed) edited.put(task->before_text, line);
  const int lines = last_line(b);
  const auto seen = seen_at(b, edited, line, lines);
  put_on_screen(b);
  // More of them at the end move none, which only goods can tell.
  const int now = b.common.item ? std::min(last_line(b), lines) : last_line(b);
  if (!task->has(flag::driven) && (now != lines || seen_at(b, edited, line, lines) != seen)) return false;
  if (!is_typed) return true;
  edited.put(text, line);
  for (int n = 0; n <= behind; ++n) edited.behind(n).put_link(values[n], line);
  return true;
}

static bool show_unchanged(document_block& b) {
  PWS* task = current_pws();
  if (changes_lines(task)) task->reqevent = field_event::none;  // or a line would go all the same
  forget_stored(b);
  load_document(b);
  task->raise(flag::jump);
  stop_funcs();
  return false;
}

bool hold_for_change(document_block& b) {
  // What is filed in the background may change this document, too: it would take away what is typed now.
  if (!await_filing_of(b, b.doc_address)) return show_unchanged(b);
  const record_ptr shown(std::exchange(b.working_record, nullptr)),
      shown_tj(std::exchange(b.stored_tj, nullptr));
  if (!read_stored(b, true)) {
    if (!read_of(b.database, b.kind->table, b.doc_address))
      show_alert(alert::plain, "This document has been deleted by another user");
    return show_unchanged(b);
  }
  const auto same = [](const record_buffer* was, const record_buffer* is) {
    return was && is ? !rccmp(was, is) : was == is;
  };
  const bool is_as_shown = same(shown.get(), b.working_record) && same(shown_tj.get(), b.stored_tj);
  if (!is_as_shown && !renew_around_edit(b)) {
    show_alert(alert::plain, "Another user has just changed this.\rLook at it again before you edit it.");
    return show_unchanged(b);
  }
  show_mode(b, "Change:");
  return true;
}

void let_go(document_block& b) {
  read_stored(b, false);
  show_mode(b, "Select:");
}

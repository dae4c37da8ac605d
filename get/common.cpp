/*
 * Finds records by address or by index key in the task's current database, and takes a field
 * through a look-up, from the key pressed to the text put back or the record added. Table slots
 * become file numbers and index handles through the global record, which holds them for each
 * database. The field's own state is in the task's PWS: its texts, flags and requested event,
 * which the functions here read and change in place. What the last look-up left behind is kept as
 * status bits in the global record, and later decisions depend on it.
 */
#include "common.h"

#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "keyin/keyin.h"
#include "picformat/picformat.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "task_blocks.h"

void ini_G_get() {
  if (make_task_block<&PWS::get_block>()) register_version("14.2(D)", "GET");
}
[[maybe_unused]] static const bool entered =
    enter_task_block<&PWS::get_block>(task_block_order::get, ini_G_get);

namespace get {

// Sets up the task's block first, so callers needn't care whether that has happened yet.
get_block& block() {
  ini_G_get();
  return *current_pws()->get_block;
}

// Records ---------------------------------------------------------------------------------------------------

int table_number(table_slot table) { return global.tables[table][current_database()].number; }

index_handle index_in(table_slot table, int number) {
  return global.tables[table][current_database()].index[number];
}

// A record of another table counts as none, so an address of unknown kind can be tried against a
// table.
record_ptr read(table_slot table, mlDMA address) {
  record_ptr r(address ? rcred(current_database(), address) : nullptr);
  if (r && head_of(r.get())->file != table_number(table)) r.reset();
  return r;
}

std::string number_of(table_slot table, mlDMA address) { return text_in(read(table, address), 1); }

mlDMA find_exact(table_slot table, int index, const std::string& text) {
  const index_handle handle = index_in(table, index);
  std::uint8_t key[most_key_bytes + 8] = {}, wanted[sizeof key];
  if (!handle || !put_key_text(key, handle, 1, text.c_str())) return 0;
  // The search works on `key` itself, so what was wanted is kept aside to compare with what it
  // leaves there. Only the first segment counts; a nearest key that differs in it gives 0.
  std::memcpy(wanted, key, sizeof key);
  const mlDMA found = ixbest(current_database(), handle, key);
  return std::memcmp(key, wanted, key_bytes(index_of(handle).segments[0])) ? 0 : found;
}

// The database is fixed here, so a walk stays in it even if the task changes to another.
key_walk::key_walk(table_slot table, int index, const std::string& pattern) : db(current_database()) {
  search.index = index_in(table, index);
  text_copy_max(search.text, pattern.c_str(), sizeof search.text - 1);
}

bool key_walk::key_is(const std::string& text) const {
  char wanted[most_key_bytes + 8] = {};
  put_key_text(wanted, search.index, 1, text.c_str());
  return !std::memcmp(search.key, wanted, key_bytes(index_of(search.index).segments[0]));
}

// Segments count from 1. With segments of 4, 2 and 8 bytes, the third starts at byte 6. At most 8
// bytes are taken, and a shorter segment leaves the rest of the value zero.
std::uint64_t number_in_key(index_handle index, const std::uint8_t* key, int segment) {
  const index_segment* segments = index_of(index).segments;
  int at = 0;
  for (int n = 0; n < segment - 1; ++n) at += key_bytes(segments[n]);
  std::uint64_t value = 0;
  std::memcpy(&value, key + at, std::min<int>(key_bytes(segments[segment - 1]), sizeof value));
  return value;
}

// Texts -----------------------------------------------------------------------------------------------------

amount decimal_quantity(const char* text) {
  // Scaling up lengthens the text, so only 39 of the 47 characters are filled at first.
  char scaled[48];
  return text_to_int64(num_text_scale_up(text_copy_max(scaled, text, 39), quantity_decimals, 47));
}

std::string behind(const std::string& text, char c) {
  const std::size_t at = text.find(c);
  return at == std::string::npos ? "" : text.substr(at + 1);
}

// There is at least one part, even for an empty text, so parts[0] can be used unasked. Separators
// side by side give an empty part.
std::vector<std::string> split(const std::string& text, char c) {
  std::vector<std::string> parts(1);
  for (const char here : text) {
    if (here == c)
      parts.emplace_back();
    else
      parts.back() += here;
  }
  return parts;
}

bool same_text(const std::string& a, const std::string& b) {
  return !text_compare_nocase(a.c_str(), b.c_str());
}

bool holds(const std::string& text, const std::string& what) {
  return text_find_nocase(text.c_str(), what.c_str());
}

std::string pictured(const char* picture, const std::string& value) {
  char text[200];
  return format_picture(sizeof text - 1, picture, text, {value.c_str()});
}

std::string link_to(const std::string& words, const char* screen, mlDMA address) {
  std::string shown;  // a bare ';' would end it
  for (const char c : words) shown += c == ';' ? "\\;" : std::string(1, c);
  return "{{hot}}{" + shown + ";dd=" + screen + "," + std::to_string(address) + "}";
}

std::string setting(const char* keyword, int scope) {
  char value[100] = "";
  get_setting(nullptr, scope, keyword, value);
  return value;
}

// The field -------------------------------------------------------------------------------------------------

bool leaves_by_key(const PWS* task) {
  constexpr int browsing[] = {key::f2, key::f3, key::f6, key::shift_f1 + 2};
  if (task->reqevent != field_event::special_key) return false;
  // F9 leaves in any case; the browsing keys don't where the field itself searches on them.
  return task->last_key == key::f9 ||
         (!task->has(flag::search_on_keys) && std::ranges::count(browsing, task->last_key));
}

bool star_typed(const PWS* task, std::uint32_t flags) {
  return task->last_key == '*' && !(flags & look_up::direct);
}

// Where '*' was the first key, the editor has emptied the field. A text that began with one of `kept_starts`
// keeps that character: it tells what kind of record is wanted.
void take_star(PWS* task, const char* kept_starts) {
  // With ".20" in the field before and '.' among the kept starts, an emptied field becomes ".*"; a
  // typed "SM" becomes "SM*".
  std::string text = task->edit_text;
  const char first = *task->before_text;
  // star_exit is cleared whatever the other conditions say. `first` is tested because strchr would
  // also find the 0 that ends the string.
  if (task->star_exit.exchange(false) && text.empty() && first && std::strchr(kept_starts, first))
    text = first;
  set_edit_text(task, with_star(text));
  // The star is in the text now; left as the last key, it would count as typed again.
  task->last_key = 0;
  task->reqevent = field_event::enter;
}

void take_star_back(PWS* task) {
  put_into_field(task, task->before_text);
  set_edit_text(task, task->before_text);
  task->lower(flag::changed);
  task->lower(flag::picked);
  task->raise(flag::jump);
}

void set_edit_text(PWS* task, const std::string& text) {
  text_copy_max(task->edit_text, text.c_str(), sizeof task->edit_text - 1);
}

void put_into_field(PWS* task, const std::string& text) {
  if (task->work_record && task->curprompt)
    occ_put_text2(0, task->curprompt, std::max<int>(task->curline, 1), text.c_str());
}

// What was picked has been dealt with then: the next field hasn't changed by it.
void end_look_up(PWS* task, bool accepted) {
  if (!accepted) return task->raise(flag::jump);
  task->lower(flag::jump);
  task->lower(flag::picked);
  // An event that is already requested stays as it is.
  if (task->reqevent == field_event::none) task->reqevent = field_event::enter;
}

// The status is that of the look-up before this one; it counts no longer once the user has typed again.
bool is_selection_to_check(const PWS* task) {
  if (task->has(flag::driven) || escapes(task) || !*task->edit_text) return false;
  for (const char* word : {"(FIRST)", "(LAST)", "(ALL)"})
    if (same_text(task->edit_text, word)) return false;
  // An unchanged text is checked again unless the look-up before it ended with nothing chosen.
  return task->has(flag::changed) || !status_has(lookup_bit::nothing_chosen);
}

void close_box_of_empty_field(const PWS* task) {
  if (task->reqevent != field_event::none && !*task->edit_text) unhelp();
}

// Other screens ---------------------------------------------------------------------------------------------

// Whoever closes a list hasn't looked for what isn't there, nor has '*' alone over a field that holds
// something.
static bool only_looks_around(const PWS* task) {
  const char* const text = task->edit_text;
  // Steps over a leading '.' or '+', so that ".*" and "+*" count as a star alone.
  const bool lists_all = !std::strcmp(text + (*text == '.' || *text == '+'), "*");
  return (lists_all && *task->before_text) || (has_wildcard(text) && !task->pick_list.rows.empty());
}

bool may_ask_to_add(const PWS* task) {
  return !is_closing(task) && !only_looks_around(task) && !task->has(flag::no_add_question) &&
         !task->has(flag::no_warnings);
}

bool wants_to_add(std::uint32_t flags, const char* question) {
  // The question is shown even if the caller wants no boxes, since an answer is needed.
  return ask_yes_no((flags & ~look_up::no_box) | message::caution, question) == 1;
}

// The numbers of the document filed last are this screen's; the other one would leave its own there.
void open_for_field(PWS* task, const char* screen_name, bool wait) {
  char numbers[sizeof task->filed_number];
  std::memcpy(numbers, task->filed_number, sizeof numbers);
  const bool guarded = task->has(flag::hide_amounts);
  task->return_prompt = task->curprompt;
  task->return_line = static_cast<std::uint16_t>(task->curline);
  screen(opened::by_name | (wait ? opened::waits : 0), 1, 0, screen_name);
  // Only after waiting is the way back used up; a screen left open keeps the prompt and line to
  // return to.
  if (wait) task->return_prompt = task->return_line = 0;
  if (guarded) task->raise(flag::hide_amounts);
  std::memcpy(task->filed_number, numbers, sizeof numbers);
}

// The screen hands over its record in `handover`, which is emptied beforehand so that nothing
// older is taken for the answer, and again on reading. The requested event is put back, and the
// look-up status is cleared because it told of the search before the adding.
mlDMA add_record(PWS* task, const char* screen_name) {
  const std::uint16_t event = task->reqevent;
  global.global_handover = opened_for::adding;
  task->lower(flag::changed);
  task->lower(flag::picked);
  task->handover = 0;
  open_for_field(task, screen_name, true);
  task->raise(flag::changed);
  task->raise(flag::jump);
  task->reqevent = event;
  global.lookup_status() = 0;
  global.global_handover = 0;
  return task->handover.exchange(0);
}

}

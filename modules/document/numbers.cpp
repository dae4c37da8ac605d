// The number of a document: from its series, made unique when it is filed.
#include <ctime>
#include <utility>

#include "alerts/alerts.h"
#include "background.h"
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "inside.h"
#include "lines.h"
#include "screen/screen.h"
#include "seriesdefs/seriesdefs.h"

static const global_record& global = *get_global_record();

// Series ----------------------------------------------------------------------------------------------------

static std::string next_number_of(const document_block& b, const document_series& s) {
  char number[100] = "";
  if (s.module)
    get_module_setting(b.database, s.module, s.key ? s.key : b.kind->series_key, s.kind, global.station_code,
                       number);
  return number;
}

static const document_series& series_of(const document_block& b) {
  const int kind = b.kind->series_kind ? b.kind->series_kind(b) : 0;
  const document_series* first = nullptr;
  for (const document_series& s : b.screen->series) {
    if (!s.module || (s.kind && s.kind != kind)) continue;
    if (!next_number_of(b, s).empty()) return s;
    if (!first) first = &s;
  }
  return first ? *first : b.screen->series[0];
}

std::string next_number(const document_block& b) {
  const std::string own = b.kind->makes_number ? b.kind->makes_number(b) : "";
  const document_series& series = series_of(b);
  const std::string next = own.empty() ? next_number_of(b, series) : own;
  return next.empty() && series.module ? series.begins : next;
}

// What the numbers of a series have in common: Q of Q401.
static std::string stem_of(const std::string& number) {
  return number.substr(0, number.find_last_not_of("0123456789") + 1);
}

// An empty series begins with the first number that is filed, but not with a mere word.
void advance_series(const document_block& b, const std::string& number) {
  const document_series& s = series_of(b);
  const bool begins = next_number_of(b, s).empty() && stem_of(number) != number;
  if (s.module)
    series_filed(b.database, s.module, s.key ? s.key : b.kind->series_key, s.kind, global.station_code,
                 number.c_str(), begins);
}

// On the screen ---------------------------------------------------------------------------------------------

mlDMA find_number(const document_block& b, const char* number) {
  const index_handle index = table_of(b).index[number_index];
  std::uint8_t wanted[most_key_bytes + 8] = {}, key[sizeof wanted];
  if (!index) return 0;
  put_key_text(wanted, index, 1, number);
  std::memcpy(key, wanted, sizeof key);
  const mlDMA found = ixbest(b.database, index, key);
  return std::memcmp(wanted, key, key_bytes(index_of(index).segments[0])) ? 0 : found;
}

static bool has_kept_number(const document_block& b, const std::string& typed) {
  return b.working_record && typed == text_in(b.working_record, b.number_text);
}

// Besides the field in which he looks for another document.
static bool has_typed_more(const document_block& b) {
  return b.edited_prompt != current_pws()->curprompt && (b.stored_loaded || b.changed);
}

// Nobody loses his work for a document that this screen doesn't show after all.
static bool is_refused_beside_work(const document_block& b, mlDMA found) {
  if (!has_typed_more(b) || !b.kind->refuses) return false;
  const record_ptr r = read_of(b.database, b.kind->table, found);
  const char* why = r ? b.kind->refuses(b, r.get(), false) : nullptr;
  if (why) show_alert(alert::plain, why);
  return why;
}

// What a longer one has behind that no index would tell apart: it would bring another document.
constexpr int longest_number = 20;

void number_entered(document_block& b) {
  PWS* task = current_pws();
  if (!task->has(flag::changed)) return;
  const bool was_typed = std::exchange(b.number_typed, *task->edit_text != 0);
  if (!b.number_typed) return;
  char number[longest_number + 1];
  if (text_length(task->edit_text) > longest_number) {
    show_alert(alert::plain, "A number has up to 20 characters.");
    task->edit_text[longest_number] = 0;
    prompt_field(task->curprompt).put(task->edit_text);
  }
  text_trim(text_copy_max(number, task->edit_text, longest_number));
  if (is_filing(b, b.common.number, number)) await_filing(b, "The record is still filing...");
  const mlDMA shown = b.doc_address, found = find_number(b, number);
  browse_from_number(b, number, found != 0);
  const bool is_other = found && found != shown, is_refused = is_other && is_refused_beside_work(b, found);
  const bool goes_on = is_other && !is_refused && !show_found(b, found) && shown && b.doc_address == shown;
  // A stored document that is edited further would get a new number for one that was only looked for.
  if (is_refused || goes_on) {
    take_star_back();
    b.number_typed = was_typed;
  }
  if (has_kept_number(b, task->edit_text)) task->lower(flag::changed);  // the number that is shown
}

bool show_found(document_block& b, mlDMA found) {
  return (!has_typed_more(b) || may_abandon(b)) && show_document(b, found);
}

// It may have been deleted, and made anew under its number.
void show_anew(document_block& b) {
  if (!b.doc_address || b.stored_loaded) return;
  const mlDMA now = find_number(b, prompt_field(b.common.number).text().c_str());
  show_document(b, now ? now : b.doc_address);
}

// A blank document gets the new day, also where yesterday's documents had another date.
void follow_day(document_block& b) {
  const std::uint16_t day = today();
  const field date = prompt_field(b.common.date);
  if (!b.screen || (b.changed && !b.doc_address) || is_filing(b) || day == b.today_day || date.is_current())
    return;
  const std::uint16_t yesterday = std::exchange(b.today_day, day);
  date_day_to_mmddyyyy(day, b.today_text);
  if (b.doc_address) return;
  if (date) date.put_day(day);
  std::vector<field> others;
  for (std::size_t n = 0; n < b.kind->fields.size(); ++n)
    if (b.kind->fields[n].search == found_by::date) others.push_back(prompt_field(b.prompts[n]));
  for (const field& other : others)
    if (other && !other.is_current() && other.day() == yesterday) other.put_day(day);
  if (b.kind->day_changed) b.kind->day_changed(b);
  others.push_back(date);
  for (const field& changed : others)
    if (changed && !changed.is_current()) prompt(prompt_op::normal | prompt_op::data, changed);
}

void refresh_number(document_block& b) {
  constexpr std::uint32_t pause = 3;  // seconds
  remind_of_filing(b);
  follow_day(b);
  const field shown = prompt_field(b.common.number);
  if (!b.screen || b.doc_address || b.number_typed || shown.is_current() || is_filing(b)) return;
  const auto now = static_cast<std::uint32_t>(std::time(nullptr));
  b.number_refresh_time = std::min(b.number_refresh_time, now);
  if (now - b.number_refresh_time < pause) return;
  b.number_refresh_time = now;
  const std::string number = next_number(b);
  if (number.empty() || number == shown.text()) return;
  shown.put(number);
  prompt(prompt_op::normal | prompt_op::data, shown);
}

// Used numbers ----------------------------------------------------------------------------------------------

// The entry of a document has its number, which no other entry may have.
static bool other_entry_has(const document_block& b, const char* number) {
  if (!b.kind->entry) return false;
  const mlDMA found = get::find_exact(T_JN, number_index, number);
  return found && found != occ_value(b.working_record, b.kind->entry, 1);
}

// What kind of document has the number already; null: none.
static const char* owner_of_number(const document_block& b, index_handle index, const char* number) {
  std::uint8_t wanted[most_key_bytes + 8] = {}, key[sizeof wanted];
  put_key_text(wanted, index, 1, number);
  std::memcpy(key, wanted, sizeof key);
  const mlDMA found = ixbest(b.database, index, key);
  if (found && found != b.doc_address && !std::memcmp(key, wanted, key_bytes(index_of(index).segments[0])))
    return b.kind->called ? b.kind->called : "Document";
  if (other_entry_has(b, number)) return "Document";
  return b.kind->number_taken ? b.kind->number_taken(b, number) : nullptr;
}

// False, after the module's words, where a used number isn't replaced by the next one.
bool may_have_number(const document_block& b, const std::string& typed) {
  const char* why = b.kind->refuses_used_number ? b.kind->refuses_used_number(b) : nullptr;
  const index_handle index = table_of(b).index[number_index];
  if (!why || !index || has_kept_number(b, typed) || !owner_of_number(b, index, typed.c_str())) return true;
  // One that was only offered has gone to another station meanwhile: here is the next.
  if (const std::string next = b.number_typed ? "" : next_number(b); !next.empty())
    prompt_field(b.common.number).put(next);
  return refuse_filing(why, b.common.number);
}

struct free_number {
  std::string text;
  const char* owner = nullptr;  // of the number that was typed; null: that is free
};

// A number that was only offered is another station's once its series has gone on. Gives what the series has
// next; "" as long as the offer holds.
static std::string offered_since(const document_block& b, const std::string& before) {
  const std::string next = b.number_typed || b.kind->makes_number ? "" : next_number(b);
  const bool is_ahead = num_docno_to_long(next.c_str()) > num_docno_to_long(before.c_str());
  return is_ahead && stem_of(next) == stem_of(before) ? next : "";
}

// "": there is none that an index tells apart.
static free_number next_free(const document_block& b, const std::string& typed) {
  const index_handle index = table_of(b).index[number_index];
  if (!b.common.number || !index || has_kept_number(b, typed)) return {typed};
  const int length = key_bytes(index_of(index).segments[0]);
  const std::string next = offered_since(b, typed);
  char number[most_key_bytes + 1];
  text_copy_max(number, next.empty() ? typed.c_str() : next.c_str(), length);
  free_number result{next.empty() ? typed : number, next.empty() ? nullptr : "Document"};
  while (const char* owner = owner_of_number(b, index, number)) {
    if (!result.owner) result.owner = owner;
    if (!next_number_text(number, length)) return {"", owner};
    result.text = number;
  }
  return result;
}

std::string first_free_number(table_slot table, const std::string& first) {
  const index_handle index = get::index_in(table, number_index);
  const int length = index ? key_bytes(index_of(index).segments[0]) : 0;
  if (first.empty() || std::ssize(first) > length) return "";
  char number[most_key_bytes + 1];
  text_copy_max(number, first.c_str(), length);
  while (get::find_exact(table, number_index, number))
    if (!next_number_text(number, length)) return "";
  return number;
}

static bool tell_used_number(const free_number& number, const std::string& typed) {
  const std::string used = std::string(number.owner) + " number ";
  if (number.text.empty()) {
    show_alert(alert::plain, (used + "has been used").c_str());
    return false;
  }
  if (!current_pws()->has(flag::no_warnings))
    show_alert(alert::plain,
               (used + typed + " has been used.\rAssigning " + number.text + " instead.").c_str());
  return true;
}

std::string make_unique(const document_block& b, const std::string& typed) {
  if (!may_have_number(b, typed)) return "";
  const free_number number = next_free(b, typed);
  return number.owner && !tell_used_number(number, typed) ? "" : number.text;
}

bool reserve_number(document_block& b) {
  const field number = prompt_field(b.common.number);
  if (b.doc_address) return true;
  std::string own;
  const bool is_reserved = all_or_nothing(b.database, [&] {
    const table_lock numbering(b.database, b.kind->table);
    if (!numbering.held) return false;
    own = make_unique(b, b.number_typed ? number.text() : next_number(b));
    advance_series(b, own);
    return !own.empty();
  });
  if (!is_reserved) return false;
  number.put(own);
  b.number_typed = true;
  return true;
}

// Finding stored documents: the user's search keys, the next and the previous that fit them, and their list.
#include <bitset>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "by_name.h"
#include "dataset/dataset.h"
#include "dataset/pick_source.h"
#include "inside.h"
#include "keyin/keyin.h"
#include "lines.h"
#include "records.h"
#include "screen/screen.h"
#include "tables/name.h"
#include "tables/tj.h"

namespace {

// Does a record fit? ----------------------------------------------------------------------------------------

const document_field* searchable(const document_block& b, int prompt) {
  for (std::size_t n = 0; n < b.kind->fields.size(); ++n)
    if (b.prompts[n] == prompt && b.kind->fields[n].search != found_by::nothing) return &b.kind->fields[n];
  return nullptr;
}

bool names_a_record(const seek_block& seek) {
  return seek.current_kind == seek_kind::equal || seek.current_kind == seek_kind::not_equal;
}

int compare_text(seek_block& seek, const char* text, int text_kind, int mode = seek_mode::text) {
  seek.candidate_text = text;
  seek.text_kind = static_cast<std::uint16_t>(text_kind);
  return keys_compare(&seek, mode);
}
constexpr int one_item = 0, whole_field = 1, one_of_several = 2, decimal_text = 16;

int compare_number(seek_block& seek, std::int64_t number) {
  seek.candidate_number = static_cast<std::uint32_t>(number);
  return keys_compare(&seek, seek_mode::number);
}

int compare_address(seek_block& seek, mlDMA address) {
  seek.candidate_address[0] = address;
  return keys_compare(&seek, seek_mode::address);
}

int compare_name(document_block& b, mlDMA address) {
  if (names_a_record(b.seek)) return compare_address(b.seek, address);
  const record_ptr who = read_of(b.database, T_NAME, address);
  int status = seek_status::untested;
  for (const int text : {name::text::name, name::text::search_names, name::text::code})
    if (status > 0) status = compare_text(b.seek, occ_text(who.get(), text, 0), whole_field);
  return status;
}

// Each line may have its own. What belongs to a single one lies behind it.
int compare_names(document_block& b, const record_buffer* r, int source, bool is_single) {
  int status = compare_name(b, occ_value(r, source, 1));
  for (int n = 2; !is_single && n <= occ_count_values(r, source) && status > 0; ++n)
    status = compare_name(b, occ_value(r, source, n));
  return status;
}

int compare_linked(document_block& b, mlDMA address) {
  if (names_a_record(b.seek)) return compare_address(b.seek, address);
  constexpr int number_text = 1;  // of all documents that others link to
  const record_ptr other(rcred(b.database, address));
  return compare_text(b.seek, occ_text(other.get(), number_text, 1), one_item);
}

// Each beside its first centre, and its job, which lies behind a single account; `second` 0: all that there
// are.
int compare_accounts(seek_block& seek, const record_buffer* r, const document_field& f) {
  const int stored = (occ_count_values(r, f.source) + 1) / 2;
  const int count = f.second ? std::min(stored, f.second) : stored;
  const bool is_whole = f.second == 1 && f.behind == composite_account::parts - 1;
  int status = seek_status::untested;
  for (int n = 1; n <= std::max(count, 1) && status > 0; ++n) {
    seek.candidate_address[0] = occ_value(r, f.source, 2 * n - 1);
    seek.candidate_address[1] = occ_value(r, f.source, 2 * n);
    seek.candidate_address[2] = is_whole ? occ_value(r, f.source, composite_account::parts)
                                : f.jobs ? occ_value(r, f.jobs, n)
                                         : 0;
    status = keys_compare(&seek, seek_mode::account);
  }
  return status;
}

int compare_lines(seek_block& seek, const column& lines) {
  int status = seek_status::untested;
  for (int n = 1; n <= lines.lines() && status > 0; ++n)
    if (!lines[n].empty()) status = compare_text(seek, lines[n].c_str(), one_of_several);
  return status;
}

// Letters of each line, as kinds of pay have them.
int compare_letters(seek_block& seek, const column& lines) {
  int status = seek_status::untested;
  for (int n = 1; n <= std::max(lines.lines(), 1) && status > 0; ++n) {
    seek.candidate_number = flags_from_text(lines[n].c_str());
    status = keys_compare(&seek, seek_mode::flags32);
  }
  return status;
}

int compare_prices(seek_block& seek, const column& prices, int prompt) {
  const amount per_shown = action(prompt) & field_flag::two_decimals ? quantity_one / money_one : 1;
  std::vector<amount> shown;
  for (int n = 1; n <= prices.lines(); ++n)
    if (!prices[n].empty()) shown.push_back(rounded_quotient(prices.number(n), per_shown));
  return compare_amounts(seek, shown);
}

int compare_numbers(seek_block& seek, const column& numbers) {
  std::vector<amount> shown;
  for (int n = 1; n <= numbers.lines(); ++n)
    if (!numbers[n].empty()) shown.push_back(numbers.number(n));
  return compare_amounts(seek, shown);
}

int compare_posted(seek_block& seek, const column& posting_lines, const record_buffer* journal, int sign) {
  const column amounts(journal, tj::text::amount);
  std::vector<amount> posted;
  for (int n = 1; n <= posting_lines.lines(); ++n)
    if (const amount at = posting_lines.number(n))
      posted.push_back(sign * amounts.number(static_cast<int>(at)));
  if (posted.empty()) posted.push_back(0);
  return compare_amounts(seek, posted);
}

int compare_quantities(seek_block& seek, const record_buffer* r, int source, int sign) {
  std::string turned;
  if (sign < 0)
    for (const std::string& text : column(r, source).texts)
      turned += (text.empty() ? "" : quantity_text(-quantity_of(text.c_str()))) + '\xFF';
  seek.candidate_word = decimal_text;
  return compare_text(seek, sign < 0 ? turned.c_str() : occ_text(r, source, 0), whole_field,
                      seek_mode::amount);
}

int compare_field(document_block& b, const document_field& f, int prompt, record_buffer* r) {
  seek_block& seek = b.seek;
  const int source = f.source ? f.source : f.text ? f.text : f.links ? f.links : f.day.field;
  const int sign = b.kind->turned && b.kind->turned(r) ? -1 : 1;
  const auto journal = [&] {
    const record_ptr entry = entry_of(b, r);
    return read_of(b.database, T_TJ, occ_value(entry ? entry.get() : r, journal_links, 1));
  };
  switch (f.search) {
    case found_by::text: return compare_text(seek, occ_text(r, source, 0), whole_field);
    case found_by::quantity: return compare_quantities(seek, r, source, sign);
    case found_by::price: return compare_prices(seek, column(r, source), prompt);
    case found_by::each_text: return compare_lines(seek, column(r, source));
    case found_by::each_number: return compare_numbers(seek, column(r, source));
    case found_by::date: return compare_number(seek, day_in(r, fixed_place{source, 2, false}));
    case found_by::fixed_amount: return compare_amounts(seek, {sign * fixed_int(r, source, 8)});
    case found_by::flags:
      if (f.source) return compare_letters(seek, column(r, source));
      seek.candidate_number = flags_in(b, r);
      return keys_compare(&seek, seek_mode::flags32);
    case found_by::journal_date: return compare_number(seek, day_in(journal().get(), tj::fixed::date));
    case found_by::journal_name: return compare_name(b, occ_value(journal().get(), tj::value::name, 1));
    case found_by::posted_amount: return compare_posted(seek, column(r, source), journal().get(), sign);
    case found_by::posted_credit: return compare_posted(seek, column(r, source), journal().get(), -sign);
    case found_by::posted_account: return keys_match_value(b.database, &seek, r, journal_links, source);
    case found_by::line_account: return keys_match_value(b.database, &seek, r, 0, source);
    case found_by::name: return compare_names(b, r, source, f.behind != 0);
    case found_by::account: return compare_accounts(seek, r, f);
    case found_by::document: {
      int status = compare_linked(b, occ_value(r, source, 1));
      for (int n = 2; n <= occ_count_values(r, source) && status > 0; ++n)
        status = compare_linked(b, occ_value(r, source, n));
      return status;
    }
    case found_by::item: return keys_match_lines(b.database, &seek, r, source, f.second);
    default: return b.kind->compare(b, prompt, r);
  }
}

int take_own_column(document_block& b, int mode, int prompt, std::int16_t& status,
                    record_buffer* r = nullptr) {
  char text[longest_seek_text + 1];
  return keys_take(&b.seek, mode, prompt, text, &status, b.kind->first_own_column, r);
}

// Other records are read only for prompts that have keys, and only as long as it may still fit. What has
// nothing to compare, as an order without lines, is empty there: that fits a key that only excludes others.
bool fits_keys(document_block& b, record_buffer* r) {
  if (!b.seek.key_count) return true;
  keys_compare(&b.seek, seek_mode::begin);
  while (const int prompt = keys_group(&b.seek)) {
    std::int16_t status = seek_status::untested;
    if (const document_field* f = searchable(b, prompt))
      status = static_cast<std::int16_t>(compare_field(b, *f, prompt, r));
    else if (!take_own_column(b, seek_take::compare, prompt, status, r))
      return false;
    if (status == seek_status::untested)
      status = static_cast<std::int16_t>(compare_text(b.seek, "", one_item));
    if (seek_status::rejects(status)) return false;
  }
  return true;
}

// Walking ---------------------------------------------------------------------------------------------------
//
// Documents follow each other by the value of their numbers: 999, 1000, 10000. The index holds texts, in
// which 10000 stands before 999. So the walk goes through the numbers of one length after the other. Behind
// these come all others as texts: those that begin with a letter, such as QX100, and those of a length that
// only somebody has typed.

void forget_position(document_block& b) { std::ranges::fill(b.seek.browse_key, 0); }

bool is_found(document_block& b, record_buffer* r, bool browsing) {
  if (browsing && b.kind->refuses && b.kind->refuses(b, r, true)) return false;
  if (browsing && b.kind->shown_on && b.kind->shown_on(b, r)) return false;
  return fits_keys(b, r);
}

index_handle browsed_index(const document_block& b) { return table_of(b).index[b.kind->browsing.index]; }

// Nothing: the user doesn't look for names, or for those of very many documents.
std::optional<documents> documents_of_sought_names(document_block& b, std::size_t most) {
  const auto is_sought = [&](mlDMA name) {
    keys_compare(&b.seek, seek_mode::begin);
    while (const int prompt = keys_group(&b.seek))
      if (const document_field* f = searchable(b, prompt); f && f->search == found_by::journal_name)
        return !seek_status::rejects(compare_name(b, name));
    return true;
  };
  return b.seek.key_count ? documents_by_name(b, is_sought, most) : std::nullopt;
}

mlDMA position_of(const document_block& b, index_handle index) {
  mlDMA address;
  std::memcpy(&address, b.seek.browse_key + index_of(index).key_length, sizeof address);
  return address;
}

key_range::element position(const document_block& b) {
  key_range::element at;
  std::memcpy(at.data(), b.seek.browse_key, at.size());
  return at;
}

// Of an index that several kinds of documents share, the walk keeps to their own leading number.
key_range documents_that(const document_block& b, index_handle index, key_range::key_test takes,
                         const key_range::element* before = nullptr) {
  return {b.database, index, "*", std::move(takes), nullptr, b.kind->browsing.leading, before};
}

class number_order {
 public:
  // Beside the lengths, which are 1 to 9
  static constexpr int before_all = 0, others = 10, behind_all = 11;

  number_order(const document_block&, index_handle);

  int length_of(const std::uint8_t* key) const {
    const int digits = digits_in(key);
    return is_used[digits] ? digits : others;
  }
  int next(int length, int way) const {
    length += way;
    while (length > before_all && length < behind_all && !is_used[length]) length += way;
    return length;
  }
  // Of `wanted` documents all others are passed over without being read; null: all are wanted.
  key_range::key_test holds(int length, const documents* wanted) const {
    return [this, length, wanted](const std::uint8_t* key) {
      return length_of(key) == length && (!wanted || leads_to(*wanted, index, key));
    };
  }
  // No number of a length stands behind this; null: there is no such place.
  const key_range::element* end_of(int length) const { return length == others ? nullptr : &behind_digits; }

 private:
  int digits_in(const std::uint8_t* key) const {
    int digits = 0;
    while (digits < others && key[number_at + digits] >= '0' && key[number_at + digits] <= '9') ++digits;
    return digits;
  }

  index_handle index;
  int number_at;
  std::bitset<behind_all> is_used;
  key_range::element behind_digits{};
};

// To look for a length in all keys would be to read the whole index. But numbers come from a series: where
// that passes from 999 to 1000 it has some nearby, and where it never does it has one length, that of its
// first text.
number_order::number_order(const document_block& b, index_handle browsed)
    : index(browsed),
      number_at(browsed && b.kind->browsing.leads ? key_bytes(index_of(browsed).segments[0]) : 0) {
  is_used.set(others);
  if (!index || !b.kind->number) return;
  if (number_at) put_key_number(behind_digits.data(), index, 1, b.kind->browsing.leading);
  behind_digits[number_at] = '9' + 1;
  const key_range all = documents_that(b, index, nullptr);
  for (const int way : {1, -1}) {
    key_range::element at = all.edge(way);
    if (all.step(at, way) == key_range::step_result::found) is_used.set(digits_in(at.data()));
  }
  is_used.reset(0);
  for (int length = 1; length < others; ++length)
    for (char last = '0'; last <= '9' && !is_used[length]; ++last) {
      std::string low(length, '0'), high(length, '9');
      low.front() = '1';
      low.back() = high.back() = last;
      is_used[length] = find_number(b, low.c_str()) || find_number(b, high.c_str());
    }
}

// An untouched position is before the first document, or behind the last one.
mlDMA step(document_block& b, const number_order& order, index_handle index, bool back,
           const documents* wanted = nullptr) {
  const int way = back ? -1 : 1;
  key_range::element at = position(b);
  bool enters = at == key_range::element{};
  int length = !enters ? order.length_of(at.data()) : back ? order.behind_all : order.before_all;
  for (;; enters = true) {
    if (enters) length = order.next(length, way);
    if (length == order.before_all || length == order.behind_all) return 0;
    const key_range keys = documents_that(b, index, order.holds(length, wanted), order.end_of(length));
    if (enters) at = keys.edge(way);
    auto came = key_range::step_result::on_the_way;
    while (came == key_range::step_result::on_the_way && !ctrlc()) came = keys.step(at, way);
    if (came == key_range::step_result::on_the_way) return 0;
    if (came == key_range::step_result::at_the_end) continue;
    std::memcpy(b.seek.browse_key, at.data(), at.size());
    return keys.address_in(at);
  }
}

// Null at the end, and when the user has had enough. The next document of a customer is mostly near; where it
// isn't, the journal tells which ones are his.
record_ptr step_to_match(document_block& b, bool back, bool browsing) {
  constexpr int near = 500;
  const index_handle index = browsed_index(b);
  if (!index) return nullptr;
  const number_order order(b, index);
  std::optional<documents> wanted;
  for (int passed = 0;; ++passed) {
    if (passed == near) wanted = documents_of_sought_names(b, SIZE_MAX);
    const mlDMA address = step(b, order, index, back, wanted ? &*wanted : nullptr);
    if (!address || ctrlc()) break;
    record_ptr r = read_of(b.database, b.kind->table, address);
    if (r && is_found(b, r.get(), browsing)) return r;
  }
  return nullptr;
}

// Gives the length of the key up to the end of the number; 0: there is no such index.
int put_number_key(document_block& b, const char* number) {
  const index_handle index = browsed_index(b);
  const browse_order& by = b.kind->browsing;
  forget_position(b);
  if (!index) return 0;
  if (by.leads) put_key_number(b.seek.browse_key, index, 1, by.leading);
  return put_key_text(b.seek.browse_key, index, by.leads ? 2 : 1, number);
}

// Without keys, "previous" is the one before the number on the screen.
void start_at_number(document_block& b) {
  if (put_number_key(b, prompt_field(b.common.number).text().c_str()))
    b.seek.browse_key[index_of(browsed_index(b)).key_length] = 1;  // an address below all others
  else
    forget_position(b);
}

// The one that a blank document without a number has followed; 0: none, or it is gone.
mlDMA step_back_to_left(document_block& b, index_handle index) {
  const mlDMA left = position_of(b, index);
  forget_position(b);
  const number_order order(b, index);
  mlDMA at = left ? step(b, order, index, true) : 0;
  while (at && at != left) at = step(b, order, index, true);
  return at;
}

void set_up_list(const document_block& b, pick_list& list) {
  constexpr int rows_shown = 22;
  std::destroy_at(&list);
  std::construct_at(&list);
  list.flags = pick_flag::filling;
  list.height = rows_shown;
  for (const document_column& c : b.kind->columns) {
    list.titles[list.column_count] = c.title;
    list.widths[list.column_count] = c.width;
    list.formats[list.column_count++] = c.format;
  }
}

std::int64_t state_of_company(const document_block& b) {
  return disk_state(text_in(get_global_record()->database_names, 1, b.database).c_str());
}

// Those behind the one that was found last, or all when it was the last. Typing finds a document's number.
void pick_from_index(document_block& b, pick_list& list) {
  const std::uint64_t begin_at = list.flags & pick_flag::still_valid ? list.row_value : 0;
  const index_handle index = browsed_index(b);
  const key_range::element found_last = position(b);
  const bool from_start = found_last == key_range::element{};
  // Of a customer who has more, the first rows come sooner without.
  constexpr std::size_t few = 1000;
  const std::optional<documents> wanted = documents_of_sought_names(b, few);
  const auto takes = [&](record_buffer* r) { return is_found(b, r, true); };
  const auto add_row = [&](record_buffer* r, std::vector<pick_row>& rows) {
    rows.push_back({.value = head_of(r)->address, .cells = b.kind->row(b, r)});
  };
  const number_order order(b, index);
  const auto runs_behind = [&](const key_range::element* behind) {
    const int first = behind ? order.length_of(behind->data()) : order.next(order.before_all, 1);
    std::vector<pick_run> runs;
    for (int length = first; length != order.behind_all; length = order.next(length, 1))
      runs.push_back({.index = index,
                      .takes_key = order.holds(length, wanted ? &*wanted : nullptr),
                      .takes = takes,
                      .behind = length == first ? behind : nullptr,
                      .before = order.end_of(length),
                      .number = b.kind->browsing.leading});
    return runs;
  };
  pick_source source{b.database,
                     runs_behind(from_start ? nullptr : &found_last),
                     add_row,
                     {table_of(b).index[number_index]}};
  if (!from_start && !has_rows(source)) source.runs = runs_behind(nullptr);
  set_up_list(b, list);
  list.row_value = begin_at;
  b.listed_from = state_of_company(b);
  picklist_walk(&list, source);
  if (list.flags & pick_flag::complete) list.flags |= pick_flag::still_valid;
}

// Until the keys change, or anybody files something, a list that was read whole comes again without a search.
mlDMA pick_from_list(document_block& b) {
  pick_list& list = current_pws()->pick_list;
  if (list.flags & pick_flag::still_valid && b.listed_from == state_of_company(b)) {
    list.flags |= pick_flag::shown_again;
    picklist_choose(&list);
  } else {
    pick_from_index(b, list);
  }
  forget_position(b);
  return list.row_value;
}

// Keys ------------------------------------------------------------------------------------------------------

std::string key_text(document_block& b, const field& at, int line) {
  std::string text = text_in(b.seek.key_record, 1, at);
  if (!text.empty()) return text;
  text = at.text(line);
  if (!text.empty()) return text_upper(text.data());
  std::int16_t decimals;
  take_own_column(b, seek_take::ask, at, decimals);
  return text_in(b.seek.key_record, 1, at);
}

struct key_flags {
  std::uint32_t low, high;
};

key_flags flags_of(document_block& b, int prompt, found_by search) {
  constexpr std::uint32_t one_decimal = 0x100000;
  const auto own = static_cast<std::uint32_t>(action(prompt)) & seek_flag::of_prompt;
  switch (search) {
    case found_by::name:
    case found_by::journal_name: return {own | seek_flag::name, 0};
    case found_by::flags: return {own | seek_flag::letters, 0};
    case found_by::item: return {own, seek_flag::item};
    case found_by::account:
    case found_by::line_account:
    case found_by::posted_account: return {own, seek_flag::account};
    case found_by::nothing: {
      std::int16_t decimals = 0;
      const bool scaled =
          take_own_column(b, seek_take::ask, prompt, decimals) && decimals >= 1 && decimals <= 5;
      return {scaled ? own | one_decimal << (decimals - 1) : own, 0};
    }
    default: return {own, 0};
  }
}

bool is_looked_up(found_by search) {  // when its field is left
  constexpr found_by of_records[] = {found_by::name,    found_by::journal_name, found_by::item,
                                     found_by::account, found_by::line_account, found_by::posted_account};
  return std::ranges::count(of_records, search);
}

// The number of a document stands for the first such record that isn't below it.
void resolve_key(document_block& b, table_slot table) {
  const index_handle index = get_global_record()->tables[table][b.database].index[number_index];
  *b.seek.current_width = 0;
  if (!index || !names_a_record(b.seek)) return;
  std::uint8_t key[most_key_bytes + 8] = {};
  put_key_text(key, index, 1, b.seek.current_text);
  *b.seek.current_value = ixbest(b.database, index, key);
  *b.seek.current_width = sizeof(mlDMA);
}

}

// Whoever came to it by "next" goes on from there, and not with the first of all.
void note_left(document_block& b) {
  const index_handle index = browsed_index(b);
  if (!index || position_of(b, index) == b.doc_address) return;
  forget_position(b);
  std::memcpy(b.seek.browse_key + index_of(index).key_length, &b.doc_address, sizeof b.doc_address);
}

void browse_from_number(document_block& b, const char* number, bool is_stored) {
  if (put_number_key(b, number) && is_stored)
    ixbest(b.database, browsed_index(b), reinterpret_cast<std::uint8_t*>(b.seek.browse_key));
}

int compare_amounts(seek_block& seek, const std::vector<amount>& amounts) {
  int status = seek_status::untested;
  for (std::size_t n = 0; n < amounts.size() && status > 0; ++n) {
    seek.candidate_amount = amounts[n];
    seek.candidate_word = amounts.size() > 1;
    status = compare_text(seek, nullptr, amounts.size() > 1 ? one_of_several : one_item, seek_mode::amount);
  }
  return status;
}

void set_key(document_block& b) {
  PWS* task = current_pws();
  const field at = prompt_field(task->curprompt);
  const document_field* known = searchable(b, at);
  std::int16_t status;
  task->raise(flag::jump);  // the cursor stays
  if (!known && !take_own_column(b, seek_take::compare, at, status)) {
    // Next would show any document.
    if (!at.empty(std::max<int>(task->curline, 1)))
      show_alert(alert::plain, "Nothing is found by this field");
    return;
  }
  task->pick_list.flags &= ~pick_flag::still_valid;
  forget_position(b);

  // What was overtyped keeps its record: the key is looked for by its text, and the field gets its own back.
  const int line = std::max<int>(task->curline, 1);
  const mlDMA record = at.link(line);
  const bool overtyped = record && task->has(flag::changed) && at.text(line) != task->before_text;
  if (overtyped) at.put_link(0, line);

  const found_by search = known ? known->search : found_by::nothing;
  const std::string text = key_text(b, at, line).substr(0, longest_seek_text);
  const key_flags flags = flags_of(b, at, search);
  keys_store(&b.seek, text.c_str(), flags.low, flags.high);
  char stored[longest_seek_text + 1];
  for (int next = 0; keys_next(&b.seek, at, next, stored); next = 1) {
    if (search == found_by::document)
      resolve_key(b, static_cast<table_slot>(known->second));
    else if (!known && !take_own_column(b, seek_take::prepare, at, status))
      *b.seek.current_width = 0;
  }
  if (overtyped) at.put_linked(task->before_text, record, line);
  if (!b.doc_address && (b.edited_prompt == at || !b.edited_prompt)) {
    forget_stored(b);
    if (is_looked_up(search) && !overtyped)
      b.sought = {at, text_hash(at.text(line).c_str())};
    else
      task->lower(flag::changed);
  } else if (b.doc_address && !b.stored_loaded && task->has(flag::changed)) {
    load_document(b);
  }
}

// By the search keys; the caller frees it.
static record_buffer* next_match(document_block& b, bool from_start) {
  if (from_start) {
    forget_position(b);
    reset_ctrlc();
  }
  return step_to_match(b, false, false).release();
}

void hand_over_next(document_block& b) {
  PWS* task = current_pws();
  const record_ptr found(next_match(b, task->call_argument || text_to_int64(task->request_text)));
  task->handover = found ? head_of(found.get())->address : 0;
}

void clear_document(document_block& b) {
  PWS* task = current_pws();
  if (!task->take(flag::keep_keys)) {
    keys_clear(&b.seek);
    task->pick_list.flags &= ~pick_flag::still_valid;
  }
  forget_position(b);
  if (screen_page(0) != 1) screen_page(1);
  blank_document(b);
  note_filed_number("");
}

// What is typed into a stored document opens it for change when the field is left. F2 or F3 would lose it
// without a word. A number is typed to look for it.
static bool is_half_typed(const document_block& b) {
  const PWS* task = current_pws();
  return b.doc_address && !b.stored_loaded && was_edited() && task->curprompt != b.common.number &&
         text_compare(task->edit_text, task->before_text);
}

// Before or behind the one that was shown; 0: none.
static mlDMA find_beside(document_block& b, bool back, mlDMA shown) {
  const bool goes_by_number = back && !b.seek.key_count;
  if (goes_by_number && b.kind->number) {
    start_at_number(b);
  } else if (goes_by_number && !shown) {  // else the walk goes on from where it has found that
    if (const mlDMA left = step_back_to_left(b, browsed_index(b))) return left;
  }
  record_ptr r = step_to_match(b, back, true);
  // The number of a new document may come before all others: those that a marketer sends are QX100 and so on.
  if (!r && goes_by_number && !shown) {
    forget_position(b);
    r = step_to_match(b, true, true);
  }
  return r ? head_of(r.get())->address : 0;
}

void browse_documents(document_block& b, browse way) {
  PWS* task = current_pws();
  task->raise(flag::jump);  // the cursor stays
  if (is_half_typed(b) ? !wants_to_abandon() : !may_abandon(b)) return;
  const mlDMA shown = b.doc_address;
  end_change(b);
  show_mode(b, "Searching...");
  redisplay();
  task->pick_list.state = 0;
  reset_ctrlc();

  const bool lists = way == browse::list, back = way == browse::previous;
  if (lists && (shown || !b.number_typed))
    forget_position(b);  // a list has them all; behind a number that was only typed, those from there
  if (const mlDMA found = lists ? pick_from_list(b) : find_beside(b, back, shown)) {
    show_document(b, found);
    return;
  }
  // Whoever only closes the list goes on where he was.
  if (lists && !task->pick_list.rows.empty()) {
    show_mode(b, "Add:");
    if (shown) show_document(b, shown);
    return;
  }
  show_alert(alert::plain, back ? "At beginning of file - no more matches" : "At end of file - no more matches");
  task->raise(flag::keep_keys);
  clear_document(b);
}

// Going through a table by one of its indexes, or by the program's temporary one; in the task's own company
// or in others.
#include <bit>
#include <utility>
#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "platform/files.h"
#include "program.h"
#include "pws.h"
#include "rightskit/other_companies.h"
#include "slotio/items.h"
#include "slotio/slotio.h"
#include "tables/name.h"
#include "tables/vb.h"
#include "textops/textops.h"
#include "tokens.h"

// Keys of a table's index ----------------------------------------------------------------------------------

static bool is_word(const zex_value& v, const char* word) {
  // An empty text passes for whatever word is asked, so a start or end left blank works like
  // "(FIRST)" or "(LAST)". Numbers never match.
  return v.kind == zex_value::is_text && (!compare(v, "") || !compare(in_capitals(v.text), word));
}

// The selection must have an index; one that goes through the temporary index has none, and
// callers test for that first.
static int first_kind(const selection& s) {
  return index_of(s.index.get()).segments[0].type & segment_type::kind;
}

// Writes the value into the first segment alone, in the form that the segment's type asks for, so
// that the key can be sought or compared.
static void put_first_segment(std::uint8_t* key, const selection& s, const zex_value& v) {
  const mem_block* index = s.index.get();
  const int bytes = key_bytes(index_of(index).segments[0]);
  // The greatest value that fits the segment: 255 for one byte, 65535 for two, and the signed
  // maximum for four and eight.
  const std::int64_t most = bytes >= 8   ? INT64_MAX
                            : bytes == 4 ? INT32_MAX
                                         : (1 << 8 * std::min(bytes, 2)) - 1;
  switch (first_kind(s)) {
    case segment_type::text: put_key_text(key, index, 1, as_typed(v.as_text()).c_str()); break;
    case segment_type::word:  // dates of fixed place are such
    case segment_type::date:
      // A number too large for the segment becomes its greatest value instead of wrapping round to
      // an early day. Texts go to day_of whatever their size.
      put_key_number(key, index, 1, v.kind == zex_value::is_text || v.as_whole() <= most ? day_of(v) : most);
      break;
    case segment_type::float32:
      // The key takes whole numbers, so the bit pattern of the float is handed over, not its
      // rounded value.
      put_key_number(key, index, 1, std::bit_cast<std::uint32_t>(static_cast<float>(v.as_real())));
      break;
    case segment_type::float64:
      put_key_number(key, index, 1, std::bit_cast<std::uint64_t>(v.as_real()));
      break;
    // One and two byte segments hold nothing below 0, wider ones do. In two bytes 70000 becomes
    // 65535 and -5 becomes 0.
    default: put_key_number(key, index, 1, std::clamp(v.as_whole(), bytes >= 4 ? -most : 0, most));
  }
}

// Numbers of documents are texts, and 999 would stand behind 1000. So of those that begin with digits, the
// ones with fewer digits come first.
static std::size_t digits_before(const std::string& text) {
  // A text of nothing but digits gives npos, which the minimum turns into its length.
  return std::min(text.find_first_not_of("0123456789"), text.size());
}

// The text that sorts so: "03999", "041000".
static zex_value value_order(zex_program& p, const node& n) {
  const std::string text = text_of(p, n.parts[0]);
  // The count has to fit the two digits put in front. "12A" has two and becomes "0212A"; a text
  // that begins with no digit comes back as it is.
  const std::size_t digits = std::min<std::size_t>(digits_before(text), 99);
  return digits ? std::to_string(digits / 10) + std::to_string(digits % 10) + text : text;
}

// Of a text `bytes` count, or as many as the other one has: a range may end with a long name.
static int compare_first_segment(const selection& s, const zex_value& v, std::size_t bytes) {
  // Below 0 means that the selection's current key stands before the value, above 0 behind it. The
  // value is put into a copy of the current key, so the later segments are alike and can't decide.
  const index_data& index = index_of(s.index.get());
  std::uint8_t other[sizeof s.key];
  std::memcpy(other, s.key, sizeof other);
  put_first_segment(other, s, v);
  if (first_kind(s) != segment_type::text) return -index.order.compare(s.key, other);
  // A value longer than `bytes` is compared in full, up to the width of the segment: with `bytes`
  // 5 and "SMITHSON" eight characters count, or six if the segment has no more.
  const std::size_t told = v.as_text().size();
  if (s.counts_digits) {
    // Must decide before the bytes do: 999 has three digits against four of 1000 and so comes
    // first, though "9" is behind "1". With equal counts the bytes give the right order anyway.
    const std::size_t digits = digits_before({s.key, std::end(s.key)}),
                      wanted = digits_before({other, std::end(other)});
    if (digits && wanted && digits != wanted) return digits < wanted ? -1 : 1;
  }
  return std::memcmp(s.key, other,
                     std::min<std::size_t>(std::max(bytes, told), key_bytes(index.segments[0])));
}

// Keys of the temporary index ------------------------------------------------------------------------------

std::string as_sorted(const std::string& text) {
  // For a text of blanks find_last_not_of gives npos, and adding 1 makes it 0, so the result is
  // empty.
  const std::string whole = as_typed(text.c_str());
  return in_capitals(whole.substr(0, whole.find_last_not_of(' ') + 1));
}

// Numbers by their value, texts whole.
static void add_segment(std::string& key, int type, const zex_value& v) {
  // Segments are written so that comparing the finished keys byte by byte gives the order of the
  // values. Whoever changes the form here changes it for stored entries and sought values alike,
  // as both come through this function.
  constexpr std::uint64_t sign = 1ull << 63;
  if (type == key_type::text || type == key_type::buffer) {
    // The closing zero byte keeps "AB" before "ABC" whatever the next segment holds.
    key += as_sorted(v.as_text()) + '\0';
    return;
  }
  // Flipping the sign bit puts negative numbers first: -1 becomes 7FFF...FF and 0 becomes
  // 8000...00.
  std::uint64_t ordered = static_cast<std::uint64_t>(v.as_whole()) ^ sign;
  if (type == key_type::float32 || type == key_type::float64) {
    // Adding 0.0 turns -0.0 into 0.0, so that both get one key. Among negative numbers the larger
    // bit pattern is the smaller value, hence all their bits are inverted; the others just get the
    // sign bit set.
    const auto real = std::bit_cast<std::uint64_t>(v.as_real() + 0.0);
    ordered = real & sign ? ~real : real | sign;
  }
  // Highest byte first, otherwise 256 would sort before 1.
  for (int shift = 56; shift >= 0; shift -= 8) key += static_cast<char>(ordered >> shift);
}

static std::string first_segment_of(const temporary_index& t, const zex_value& v) {
  std::string key;
  add_segment(key, t.segments.empty() ? key_type::text : t.segments[0], v);
  return key;
}

// Lines that are sorted alike stay with their document, and the documents in the order that they had.
static std::int64_t place_of_record(zex_program& p, mlDMA address) {
  // The first document met gets 1, the next one 2, and one met before keeps its number. The
  // database belongs to the key because two companies may use the same address.
  auto& places = p.sorted.places;
  return places.try_emplace({p.database, address}, static_cast<int>(places.size()) + 1).first->second;
}

static void add_entry(zex_program& p, const node& n) {
  constexpr std::size_t most_bytes = 1 << 29;
  temporary_index& t = p.sorted;
  sort_entry entry{{}, 0, 1, static_cast<std::uint16_t>(p.database)};
  // The parts are pairs of value and size, then the address and one part more. With six parts
  // address_at is 2: the values are parts 0 and 2, the address is part 4.
  const std::size_t address_at = (n.parts.size() - 2) / 2;
  // Read before the values, since a sub_number segment needs the address for the document's place.
  entry.address = whole_of(p, n.parts[2 * address_at]);
  for (std::size_t k = 0; k < address_at; ++k) {
    const zex_value v = value_of(p, n.parts[2 * k]);
    // Values beyond the declared types are sorted by what they are, text or number.
    const int type = k < t.segments.size()          ? t.segments[k]
                     : v.kind == zex_value::is_text ? key_type::text
                                                    : key_type::float64;
    if (type == key_type::sub_number) add_segment(entry.key, type, place_of_record(p, entry.address));
    add_segment(entry.key, type, v);
    if (type == key_type::sub_number)
      entry.subfield = static_cast<std::uint16_t>(std::max<std::int64_t>(v.as_whole(), 1));
    // Such a segment sorts by company and also tells in which database next_record has to read the
    // address.
    if (type == key_type::database) entry.database = static_cast<std::uint16_t>(v.as_whole());
  }
  // The tally runs over all entries since the index was begun, and the program is halted beyond
  // 512 MB.
  if ((t.bytes += sizeof entry + entry.key.size()) > most_bytes) return halt(p, "there is too much to sort");
  t.entries.push_back(std::move(entry));
  // Sorting waits until a selection starts from the beginning. An entry added while one is under
  // way stands at the end until then.
  t.sorted = false;
}

// With 0 first it begins anew, with the types that follow; else it takes pairs of value and size.
static zex_value tmpidx(zex_program& p, const node& n) {
  // Only a 0 written as a constant begins anew. An expression that happens to come out as 0 is a
  // value to sort by, and so is a constant text.
  if (n.parts[0]->evaluate != constant || n.parts[0]->type == zex_type::text ||
      is_true(n.parts[0]->constant)) {
    add_entry(p, n);
    return 0;
  }
  std::vector<int> segments;
  // The types stand at the odd places, each followed by its size: of five parts, parts 1 and 3 are
  // read.
  for (std::size_t k = 1; k + 1 < n.parts.size(); k += 2) segments.push_back(clamped(p, n.parts[k], 0, 100));
  // Replaces the index as a whole, so the entries, the documents' places and the byte tally go
  // with the old types.
  p.sorted = {segments};
  return 0;
}

// Other companies ------------------------------------------------------------------------------------------

bool change_database(zex_program& p, int database) {
  // Keeps the current records and linked data when nothing changes; select_next depends on this,
  // as it comes here for each step.
  if (database == p.database) return true;
  // A program can reach its own database and those it opened, no others.
  if (database != p.own_database && !std::count(p.other_databases.begin(), p.other_databases.end(), database))
    return false;
  // On failure nothing has been touched yet, and the program goes on in the database it had.
  if (!select_database(database)) return false;
  p.database = database;
  // Links, settings and current records were read from the database being left. Kept on, they
  // would be taken for those of the new one.
  p.linked.clear();
  p.settings.reset();
  for (used_table& t : p.tables) t.current.reset();
  return true;
}

static void close_other(zex_program& p, int database) {
  // The program has to leave the database before it is closed.
  if (p.database == database) change_database(p, p.own_database);
  // A database that isn't on the list stays open. open_company never lists the program's own one,
  // so asking to close that does nothing.
  if (!std::erase(p.other_databases, database)) return;
  for (selection& s : p.selections)
    if (s.index && s.database == database) s = {};
  for (used_table& t : p.tables) t.database = 0;
  // Rights are remembered by database number. Left here, they would count for a company opened
  // later under the same number.
  std::erase_if(p.table_rights, [=](const auto& r) { return r.database == database; });
  close_database(database);
}

// Each call takes the last number off the list, which is what ends the loop.
void close_other_databases(zex_program& p) {
  while (!p.other_databases.empty()) close_other(p, p.other_databases.back());
}

// The record manager would take an empty file for a new database and write into it, and would cut the ending
// off too long a name.
static bool is_no_company(const std::string& path) {
  constexpr std::size_t longest_path_name = 259;
  if (path.size() > longest_path_name) return true;
  const disk_file file = open_file(path.c_str(), open_mode::read_only);
  // A file that can't be opened is not judged here; open_company then leaves it to open_database.
  if (file == no_file) return false;
  const bool empty = disk_size(file) <= 0;
  close_handle(file);
  return empty;
}

static zex_value open_company(zex_program& p, const node& n) {
  const std::string file =
      company_file(p.own_database, as_typed(text_of(p, n.parts[0])).substr(0, 200).c_str());
  if (is_cancelled(p)) return 0;
  // A company that is open already has a number and needs no look at its file.
  int database = find_database(file.c_str());
  if (!database && is_no_company(file)) {
    fault(p, file + " is no company");
    return 0;
  }
  // The program's own database is open for as long as it runs, so it isn't opened again, nor is
  // the right to sign on asked for it below.
  if (database != p.own_database) database = open_database(file.c_str());
  if (!database) return 0;
  if (database != p.own_database && !user_may_sign_on(database)) {
    // p.database hasn't changed yet, so change_database would return at once without selecting
    // anything. The direct call puts the former database back before the refused one is closed.
    select_database(p.database);
    close_database(database);
    fault(p, "you may not sign on to " + file);
    return 0;
  }
  // Kept on the list once, however often the program opens it.
  if (database != p.own_database && !std::count(p.other_databases.begin(), p.other_databases.end(), database))
    p.other_databases.push_back(database);
  return change_database(p, database) ? database : 0;
}

// Selections -----------------------------------------------------------------------------------------------

static selection* selection_of(zex_program& p, std::int64_t handle) {
  // Handles count from 1, so 0, which open_selection returns on failure, finds nothing, as does a
  // closed one. The pointer leads into a vector that open_selection may enlarge: evaluate the
  // program's expressions first and fetch the pointer last.
  const bool there = handle >= 1 && handle <= static_cast<std::int64_t>(p.selections.size());
  return there && p.selections[handle - 1].open ? &p.selections[handle - 1] : nullptr;
}

static record_ptr open_index(zex_program& p, int table, const std::string& name) {
  const std::string& table_name = p.tables[table].name;
  record_ptr index(
      ixopen(p.database, table_number(p, table), find_item(p.database, "INDEX", name, table_name)));
  if (index)
    index->owner = nullptr;
  else
    fault(p, "there is no index " + name + " of " + table_name);
  return index;
}

zex_value open_selection(zex_program& p, const node& n) {
  constexpr std::size_t most_selections = 100;
  // The tests go from table to right to index to free place. An early return drops the index with
  // the local selection, and no slot is taken.
  if (!table_number(p, n.number)) {
    fault(p, "there is no file " + p.tables[n.number].name);
    return 0;
  }
  if (!may_read(p, table_number(p, n.number))) return 0;
  selection s{.open = true, .table = n.number, .database = p.database};
  // The constant holds the name of the index. When it isn't a text the selection has no index and
  // goes through the temporary one.
  if (n.constant.kind == zex_value::is_text && !(s.index = open_index(p, n.number, n.constant.text)))
    return 0;
  auto& all = p.selections;
  // The first closed slot is used again, so the handle of a closed selection may later stand for
  // another. When none is closed, this is the size of the list.
  const std::size_t free =
      std::find_if(all.begin(), all.end(), [](auto& other) { return !other.open; }) - all.begin();
  if (free == most_selections) {
    fault(p, "too many selections are open");
    return 0;
  }
  if (free == all.size()) all.emplace_back();
  all[free] = std::move(s);
  return free + 1;
}

// Nothing is read here. The next step sees at_start and then sets up the key or position, so
// entries added before that step still count.
static void start_over(selection& s, bool backwards, std::optional<zex_value> from) {
  s.at_start = true;
  s.at_end = false;
  s.backwards = backwards;
  s.from = std::move(from);
}

zex_value restart_selection(zex_program& p, const node& n) {
  const std::int64_t handle = whole_of(p, n.parts[0]);
  std::optional<zex_value> from;
  // Evaluated before the selection is fetched, as the expression may itself open a selection and
  // move the list.
  if (n.parts.size() > 1) from = value_of(p, n.parts[1]);
  if (from && is_word(*from, "(FIRST)")) from.reset();
  if (selection* s = selection_of(p, handle)) start_over(*s, false, std::move(from));
  return 0;
}

static zex_value reverse(zex_program& p, const node& n) {
  // Going backwards has no starting value; a former one is dropped and the walk begins at the last
  // entry.
  if (selection* s = selection_of(p, whole_of(p, n.parts[0]))) start_over(*s, true, {});
  return 0;
}

// Whether the program prints the form of a document, or of several; their numbers come into the selection.
static bool read_form(selection& s) {
  const PWS* const task = current_pws();
  // On false the selection stays as it was, with form_from empty, which next_record takes for no
  // limit.
  if (!task->has(flag::driven) || !*task->filed_number[0]) return false;
  s.form_from = in_capitals(task->filed_number[0]);
  // A single document is a range from its number to the same number.
  s.form_to = *task->filed_number[1] ? in_capitals(task->filed_number[1]) : s.form_from;
  return true;
}

// A report that is printed as the form of a document has that one alone; of checks, those that were filed
// together. The documents' tables have their number first. Other companies have other documents.
static zex_value keep_to_form(zex_program& p, const node& n) {
  selection* const s = selection_of(p, whole_of(p, n.parts[0]));
  if (!s || !read_form(*s)) return 0;
  if (s->database != p.own_database) {
    // With at_end set, select_next returns 0 until the selection is started anew.
    s->at_end = true;
    return 0;
  }
  record_ptr index(ixopen(s->database, table_number(p, s->table), 1));
  if (!index) return 0;
  index->owner = nullptr;
  s->index = std::move(index);
  s->counts_digits = false;
  // As texts 999 stands behind 1000.
  start_over(*s, false, {});
  // Starting at the first number works only when both have the same length. For 998 to 1002 a
  // start at "998" would miss "1000", so the whole index is walked and place_in_form picks; 1001
  // to 1005 can start at 1001.
  if (s->form_from.size() == s->form_to.size()) s->from = as_data(s->form_from);
  return 0;
}

enum class form_place { within, outside, behind };
// Numbers are compared by length first, then as text, so that 1000 lies within 998 to 1002.
// "Behind" lets the caller stop and is given only with a starting value. For 1001 to 1005, 1006 is
// behind, but 10010 is just outside, since as text it still stands before "1005".
static form_place place_in_form(const selection& s, const std::string& number) {
  const auto in_order = [](const std::string& text) { return std::pair(text.size(), in_capitals(text)); };
  const auto at = in_order(number);
  if (at >= in_order(s.form_from) && at <= in_order(s.form_to)) return form_place::within;
  return s.from && in_capitals(number) > s.form_to ? form_place::behind : form_place::outside;
}

// by_value(open_select(NV by NUMBER)): an index of texts, with its numbers by their value.
static zex_value by_value(zex_program& p, const node& n) {
  // The handle comes back even if nothing was changed, so the call can be wrapped round
  // open_select. Indexes of other types are left in their own order.
  const std::int64_t handle = whole_of(p, n.parts[0]);
  selection* const s = selection_of(p, handle);
  if (s && s->index && first_kind(*s) == segment_type::text) s->counts_digits = true;
  return handle;
}

// Reads the whole index into memory and reorders it there. The list is a picture of that moment:
// later changes to the index show after the selection is started over.
static void read_by_value(selection& s) {
  index_key key = {};
  s.by_value.clear();
  while (const mlDMA at = ixstep(s.database, s.index.get(), key, 1))
    s.by_value.push_back({{key, key + index_of(s.index.get()).key_length}, at});
  const auto digits = [](const selection::element& e) { return digits_before(e.key); };
  // In an index of texts the keys that begin with digits stand together. That stretch alone is
  // sorted by its count of digits; being stable, the sort keeps the index's order among equal
  // counts, and the keys around it stay in place.
  const auto numbers = std::ranges::find_if(s.by_value, digits);
  std::ranges::stable_sort(numbers, std::find_if_not(numbers, s.by_value.end(), digits), {}, digits);
  // One place outside the list, because step_by_value moves before it reads.
  s.position = s.backwards ? s.by_value.size() + 1 : 0;
}

static mlDMA step_by_value(selection& s) {
  s.position += s.backwards ? -1 : 1;
  if (s.position < 1 || s.position > s.by_value.size()) return 0;
  const selection::element& e = s.by_value[s.position - 1];
  // Copied into the selection's key, as current_key and compare_first_segment look there and not
  // at the list.
  std::ranges::copy(e.key, s.key);
  return e.address;
}

// The next one of the index, or the previous one.
static mlDMA step_further(selection& s) {
  if (s.counts_digits) return step_by_value(s);
  return ixstep(s.database, s.index.get(), s.key, s.backwards ? -1 : 1);
}

static mlDMA step_index(zex_program& p, selection& s) {
  // The program may have changed to another company since the last step.
  if (!change_database(p, s.database)) return 0;
  // When digits are counted, the index's own order is not the one wanted, so there is no seeking:
  // the list is walked from its first entry up to the starting value.
  const bool starts_from = s.at_start && s.from, seeks = starts_from && !s.counts_digits;
  if (s.at_start) std::memset(s.key, 0, sizeof s.key);
  if (s.at_start && s.counts_digits) read_by_value(s);
  if (seeks) put_first_segment(s.key, s, *s.from);
  // The seek may land on a key before the starting value; the loop below passes over those. It
  // runs on the first step alone, as starts_from needs at_start.
  mlDMA at = seeks ? ixstep(s.database, s.index.get(), s.key, 0) : step_further(s);
  // A key of zeroes stands for the very first, which may be a number below 0.
  while (starts_from && at && compare_first_segment(s, *s.from, most_key_bytes) < 0) at = step_further(s);
  if (at) p.subfield = std::max(index_sub(s.index.get(), s.key), 1);
  return at;
}

static const sort_entry* step_sorted(zex_program& p, selection& s) {
  auto& entries = p.sorted.entries;
  if (s.at_start) {
    // Sorts only if entries came since the last sort. Being stable, it leaves entries with equal
    // keys in the order in which they were added.
    if (!std::exchange(p.sorted.sorted, true)) std::ranges::stable_sort(entries, {}, &sort_entry::key);
    const std::string from = s.from ? first_segment_of(p.sorted, *s.from) : "";
    // Set one place before the entry to be read. If the third entry is the first not below `from`,
    // lower_bound gives 2, the step below makes it 3, and entries[2] is returned. An empty `from`
    // gives the first entry.
    s.position = s.backwards
                     ? entries.size() + 1
                     : std::ranges::lower_bound(entries, from, {}, &sort_entry::key) - entries.begin();
  }
  s.position += s.backwards ? -1 : 1;
  return s.position >= 1 && s.position <= entries.size() ? &entries[s.position - 1] : nullptr;
}

// Address 0 clears the table's current record. A record that belongs to another table is dropped
// too, so that fields are never read by the wrong layout.
static bool make_current(zex_program& p, int table, mlDMA address) {
  record_ptr& current = p.tables[table].current;
  current = address ? read_record(p, address) : nullptr;
  if (current && head_of(current.get())->file != table_number(p, table)) current.reset();
  return current != nullptr;
}

// By which users know it.
static std::string number_of_record(const zex_program& p, const record_buffer* r) {
  const bool is_purchase = head_of(r)->file == company_table(p.database, T_VB, vb::table);
  return text_in(r, is_purchase ? vb::text::number : 1);
}

// For a report that finds its documents by the index of another table.
static zex_value is_of_form(zex_program& p, const node& n) {
  selection form;
  // When no form is being printed, each record belongs.
  if (!read_form(form)) return 1;
  const record_ptr r = read_record(p, whole_of(p, n.parts[0]));
  return r && p.database == p.own_database &&
         place_in_form(form, number_of_record(p, r.get())) == form_place::within;
}

// A record that somebody has deleted meanwhile is passed over.
static mlDMA next_record(zex_program& p, selection& s) {
  // at_start is cleared after each record passed over; otherwise the next round would begin at the
  // start again and never get on.
  for (;; s.at_start = false) {
    const sort_entry* entry = s.index ? nullptr : step_sorted(p, s);
    const mlDMA at = s.index ? step_index(p, s) : entry ? entry->address : 0;
    // An entry with address 0 is not the end. It fails in make_current and is passed over like a
    // deleted record.
    if (!at && !entry) return 0;
    if (entry) p.subfield = entry->subfield;
    if ((!entry || change_database(p, entry->database)) && make_current(p, s.table, at)) {
      if (s.form_from.empty()) return at;
      const form_place place = place_in_form(s, number_of_record(p, p.tables[s.table].current.get()));
      // Outside the form the search goes on; behind it nothing more can follow, and 0 ends the
      // selection.
      if (place != form_place::outside) return place == form_place::within ? at : 0;
    }
    // Many records may be passed over within one statement, so a cancel is looked for here, every
    // thousandth time.
    if (++p.jumps % 1000 == 0) look_for_cancel(p);
    if (is_cancelled(p)) return 0;
  }
}

static zex_value select_next(zex_program& p, const node& n) {
  const std::int64_t handle = whole_of(p, n.parts[0]);
  selection* const s = selection_of(p, handle);
  if (!s || s->at_end || is_cancelled(p)) return 0;
  p.linked.clear();
  // current_key and compare_key work on the selection that was stepped last.
  p.last_handle = static_cast<int>(handle);
  p.record_count += !p.counts_records_itself;
  const mlDMA at = next_record(p, *s);
  // next_record leaves at_start set when its first try succeeds.
  s->at_start = false;
  // The end holds: further calls return 0 without another step until the selection is started
  // over.
  s->at_end = !at;
  return at;
}

static zex_value dma(zex_program& p, const node& n) {
  const std::int64_t handle = whole_of(p, n.parts[0]), link = whole_of(p, n.parts[1]);
  const selection* s = selection_of(p, handle);
  if (s) make_current(p, s->table, link);
  return s ? link : 0;
}

static zex_value close_select(zex_program& p, const node& n) {
  // An empty selection isn't open, so its slot is free for open_selection.
  if (selection* s = selection_of(p, whole_of(p, n.parts[0]))) *s = {};
  return 0;
}

// What counts a record only once asks this: 1 when the record is met under this name for the first time.
// Without a record the name begins anew, and with it those of its parts, "NAME/1". With a line it is 1 for
// that line, however often it is asked.
static zex_value first_time(zex_program& p, const node& n) {
  constexpr std::size_t most_records = 1 << 24;
  constexpr int company_at = 56;  // no address is as long
  const std::string name = text_of(p, n.parts[0]);
  if (n.parts.size() == 1) {
    p.met.erase(name);
    // The slash is part of the test, so that "TOTAL" takes "TOTAL/1" with it but not "TOTALS".
    const auto is_part = [&](const auto& met) { return met.first.starts_with(name + "/"); };
    std::erase_if(p.met, is_part);
    if (const auto lately = p.met_lately.find(name); lately != p.met_lately.end()) lately->second.clear();
    return 0;
  }
  auto& met = p.met[name];
  if (met.size() >= most_records) halt(p, "there are too many records to tell apart");
  // The company goes into the bits above the address, so equal addresses in two companies count as
  // two records.
  const auto company = static_cast<std::uint64_t>(p.database) << company_at;
  const auto record = company ^ static_cast<std::uint64_t>(whole_of(p, n.parts[1]));
  const bool has_line = n.parts.size() > 2;
  const int line = has_line ? static_cast<int>(whole_of(p, n.parts[2])) : 0;
  const auto [first, is_new] = met.try_emplace(record, line);
  // Parts are noted under the name before the slash, "TOTAL/1" under "TOTAL", and only once
  // keep_met has been called for that name.
  if (const auto lately = p.met_lately.find(name.substr(0, name.find('/')));
      is_new && lately != p.met_lately.end())
    lately->second.emplace_back(name, record);
  return is_new || (has_line && first->second == line);
}

// Records that were met under the name since it was asked last stay so, or may be met for the first time
// again: they stood in a group that isn't printed.
static zex_value keep_met(zex_program& p, const node& n) {
  const std::string name = text_of(p, n.parts[0]);
  // Creates the list when it is missing, and that switches on the noting in first_time. The first
  // call for a name therefore has nothing to take back.
  auto& lately = p.met_lately[name];
  if (!whole_of(p, n.parts[1]))
    for (const auto& [part, record] : lately) p.met[part].erase(record);
  lately.clear();
  return 0;
}

// The current key ------------------------------------------------------------------------------------------

static std::string_view sorted_key(const zex_program& p, const selection& s) {
  const auto& entries = p.sorted.entries;
  // The view points into the entries and holds only until the index is changed.
  return s.position >= 1 && s.position <= entries.size() ? entries[s.position - 1].key : std::string_view();
}

std::string current_key(zex_program& p) {
  const selection* s = selection_of(p, p.last_handle);
  if (!s) return "";
  // The bytes are those of the stored key, numbers in their sortable form, and not a text to show.
  return s->index ? std::string(s->key, s->key + index_of(s->index.get()).key_length)
                  : std::string(sorted_key(p, *s));
}

int compare_key(zex_program& p, const zex_value& other, std::size_t bytes) {
  const selection* s = selection_of(p, p.last_handle);
  // Before an open end each key counts as earlier, so a range up to "(LAST)", "(ALL)" or an empty
  // text runs to the end. This must come before the test for "(FIRST)", which an empty text would
  // pass as well.
  if (!s || is_word(other, "(LAST)") || is_word(other, "(ALL)")) return -1;
  if (is_word(other, "(FIRST)")) return 1;
  if (s->index) return compare_first_segment(*s, other, bytes);
  const std::string key = first_segment_of(p.sorted, other);
  // Compares as many bytes as the value's key has. The closing zero byte of a text counts, so
  // "SMITHSON" is behind "SMITH" and not equal to it.
  return sorted_key(p, *s).substr(0, key.size()).compare(key);
}

// Records by their code ------------------------------------------------------------------------------------

static mlDMA find_by_code(zex_program& p, const char* table, const std::string& code) {
  const record_ptr index(ixopen(p.database, dadfil(p.database, table), 1));
  std::uint8_t key[most_key_bytes + 8] = {};
  // Without the index, or when the code can't be put into the key, the answer is 0, as for a code
  // that isn't there.
  if (!index || !put_key_text(key, index.get(), 1, as_typed(code).c_str())) return 0;
  return ixexac(p.database, index.get(), key);
}

static zex_value find_gl(zex_program& p, const node& n) {
  return find_by_code(p, "gl", text_of(p, n.parts[0]));
}
static zex_value find_inv(zex_program& p, const node& n) {
  return find_by_code(p, "inventory", text_of(p, n.parts[0]));
}
static zex_value find_name(zex_program& p, const node& n) {
  return find_by_code(p, "name", text_of(p, n.parts[0]));
}

// A customer, vendor or employee has the code of his name.
template <int link>
static zex_value find_behind_name(zex_program& p, const node& n) {
  // Goes from the code to the name's address, from there to its record, and takes the first
  // occurrence of the link as the result.
  return occ_value(read_record(p, find_name(p, n).as_whole()).get(), link, 1);
}

// Of links that may lead to any table.
static zex_value record_number(zex_program& p, const node& n) {
  const record_ptr r = read_record(p, whole_of(p, n.parts[0]));
  return r ? as_data(number_of_record(p, r.get())) : "";
}

static zex_value get_file_id(zex_program& p, const node& n) {
  const record_ptr r = read_record(p, whole_of(p, n.parts[0]));
  return r ? head_of(r.get())->file : 0;
}

static zex_value table_named(zex_program& p, const node& n) {
  const int told = clamped(p, n.parts[0], 0, database_slots);
  // A database number that the program hasn't opened is not used; the table is then looked up in
  // the current database.
  const bool ours =
      told == p.own_database || std::count(p.other_databases.begin(), p.other_databases.end(), told);
  return dadfil(ours ? told : p.database, text_of(p, n.parts[1]).c_str());
}

// The two numbers are the fewest and the most arguments. The functions index n.parts up to the
// fewest without a test, so lowering one needs a change in its function too.
const std::vector<own_function> record_functions = {
    {"SELECT", zex_type::doubleint, 1, 1, select_next},
    {"BY_VALUE", zex_type::word, 1, 1, by_value},
    {"VALUE_ORDER", zex_type::text, 1, 1, value_order},
    {"KEEP_TO_FORM", zex_type::none, 1, 1, keep_to_form},
    {"IS_OF_FORM", zex_type::word, 1, 1, is_of_form},
    {"REVERSE", zex_type::none, 1, 1, reverse},
    {"DMA", zex_type::doubleint, 2, 2, dma},
    {"CLOSE_SELECT", zex_type::none, 1, 1, close_select},
    {"FIRST_TIME", zex_type::word, 1, 3, first_time},
    {"KEEP_MET", zex_type::none, 2, 2, keep_met},
    {"TMPIDX", zex_type::none, 2, any_number, tmpidx},
    {"GET_FILE_ID", zex_type::word, 1, 1, get_file_id},
    {"RECORD_NUMBER", zex_type::text, 1, 1, record_number},
    {"DADFIL", zex_type::word, 2, 2, table_named},
    {"OPEN_DATABASE", zex_type::word, 1, 2, open_company},
    {"CLOSE_DATABASE", zex_type::none, 0, 0,
     [](zex_program& p, const node&) {
       // The number is passed by value, so close_other still knows which one to close after it has
       // changed p.database.
       close_other(p, p.database);
       return zex_value();
     }},
    {"CLOSE_ALL_DATABASES", zex_type::none, 0, 0,
     [](zex_program& p, const node&) {
       close_other_databases(p);
       return zex_value();
     }},
    {"FIND_GL", zex_type::doubleint, 1, 1, find_gl},
    {"FIND_INV", zex_type::doubleint, 1, 1, find_inv},
    {"FIND_NAME", zex_type::doubleint, 1, 1, find_name},
    {"FIND_MMD", zex_type::lword, 1, 1, find_name},
    {"FIND_AR", zex_type::doubleint, 1, 1, find_behind_name<name::value::customer>},
    {"FIND_AP", zex_type::doubleint, 1, 1, find_behind_name<name::value::vendor>},
    {"FIND_EMP", zex_type::doubleint, 1, 1, find_behind_name<name::value::employee>},
};

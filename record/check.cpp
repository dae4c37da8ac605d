/*
 * Goes through a whole database and gathers its damage in a survey: the faults as texts, the areas
 * of the file that are taken, and for each table its records, lost records and bad indexes. The
 * chains of the tables are followed first, because the index definitions and the records are then
 * found through them. Each later step adds the areas it reaches, and at the end these are sorted
 * to find any that overlap or lie outside the part in use. check_database runs all this as one
 * look, tries to keep others from changing anything meanwhile, and hands the faults to the caller
 * one by one.
 */
#include "check.h"

#include <bit>
#include <cstdarg>
#include <map>

#include "corekit/corekit.h"

#include "databases.h"
#include "index_tree.h"
#include "slotio/slotio.h"
#include "stored_record.h"
#include "textops/textops.h"

namespace {
using number = unsigned long long;
using area = survey::area;
constexpr int dictionary = 1;
// Indexed by area::kind, so the order must follow that enumeration.
constexpr const char* area_names[] = {"a master element", "a record",    "a one-of-a-kind record",
                                      "an index",         "the journal", "free space"};

// The record r is shared by the steps: each read overwrites it, so whatever is needed longer must
// be copied out first.
struct surveyor {
  view& v;
  survey found;
  stored_record r;

  [[gnu::format(printf, 2, 3)]] void fault(const char* format, ...) {
    char text[300];
    std::va_list values;
    va_start(values, format);
    std::vsnprintf(text, sizeof text, format, values);
    va_end(values);
    // The list stops at 1000, so a badly damaged file can't fill the memory.
    if (found.faults.size() < 1000) found.faults.emplace_back(text);
  }

  void note(DMA from, std::uint64_t size, area::kind what) {
    // The end is exclusive: 512 bytes at 4096 reach to 4608, where the next area may begin without
    // overlapping.
    found.areas.push_back({from, from + size, what});
  }

  // Tables -------------------------------------------------------------------------------------------------

  // The records of a table by its chain.
  void chain(int n) {
    survey::table& table = found.tables[n];
    table.name = "table " + std::to_string(n);
    // Each element must point back to the one before it, and the first to the head of the chain.
    DMA previous = chain_head(n);
    for (mlDMA at = v.header()->table_chain[n]; at;) {
      // An odd address can't be an element. The limit on the number of records ends a chain that
      // runs in circles: there can't be more elements than fit below the high water mark.
      const auto* element = at & 1 ? nullptr : v.at<master_element>(at);
      if (!element || is_released(*element) || element->previous != previous ||
          element->tag != n + table_tag || table.records.size() > v.header()->high_water / sizeof *element) {
        fault("%s: its chain is broken at %llu", table.name.c_str(), number{at});
        table.broken = true;
        break;
      }
      note(at, sizeof *element, area::element);
      if (element->data) note(element->data, static_cast<std::uint64_t>(element->size), area::record);
      table.records.push_back(at);
      previous = at;
      at = element->next;
      // Pages are let go only after next has been read, since element points into them.
      if (table.records.size() % 1000 == 0) v.let_go();
    }
    const number counted = v.header()->record_count[n - 1];
    if (!table.broken && counted != table.records.size()) {
      fault("%s: it has %zu records, but %llu are counted", table.name.c_str(), table.records.size(),
            counted);
      table.broken = true;
    }
  }

  bool read(mlDMA address) {
    const auto* e = v.at<master_element>(address);
    if (!e) return false;
    // A copy, so that reading the record doesn't depend on the element's page. The record must
    // name this element and its table in turn, or it counts as damaged.
    const master_element element = *e;
    return r.read(v, element.data, element.size) && r.head().address == address &&
           r.head().file + table_tag == element.tag;
  }

  // The definitions are read by their chain, since an index may be what is damaged.
  std::vector<std::vector<mem_block*>> open_indexes() {
    // One list for each table number, with 0 left empty. The caller owns the indexes and frees
    // them. The dictionary's own two are opened by number, the others from their definitions.
    std::vector<std::vector<mem_block*>> all(most_tables + 1);
    for (int n : {1, 2})
      if (mem_block* index = ixopen(v.db, dictionary, n)) all[dictionary].push_back(index);
    for (mlDMA at : found.tables[dictionary].records) {
      if (!read(at) || fixed_int(r.get(), -2, 2) != table_definition) continue;
      const auto n = fixed_int(r.get(), -6, 2);
      // The number comes from a record, so it's checked before it's used as a place in the lists.
      if (n <= dictionary || n > most_tables) continue;
      const std::string name = occ_text(r.get(), 1, 1);
      // The name ends at the first byte 0xFF: PARTS, that byte and more text give "table 7
      // (PARTS)".
      found.tables[n].name += " (" + name.substr(0, name.find('\xFF')) + ")";
      found.tables[n].definition = at;
      for (int i = 1; i <= most_indexes; ++i)
        if (mem_block* index = ixopen_def(r.get(), i)) all[n].push_back(index);
    }
    return all;
  }

  // A record that can't be read is still known by what the indexes have of it.
  void name_damaged(const survey::table& table, const std::vector<mem_block*>& indexes,
                    const std::vector<mlDMA>& records) {
    std::map<mlDMA, std::string> names;
    for (const mem_block* index : indexes) {
      const index_data& i = index_of(index);
      // Only an index that begins with text has something readable at the start of its elements.
      if (records.empty() || (i.segments[0].type & segment_type::kind) != segment_type::text) continue;
      survey_tree(v, index, [&](const std::uint8_t* element) {
        if (!std::ranges::count(records, address_in(i, element))) return;
        const auto* key = reinterpret_cast<const char*>(element);
        // The first name found for a record stays. A key may fill its segment without a closing
        // zero, hence the limit.
        names.try_emplace(address_in(i, element), key, strnlen(key, i.segments[0].length));
      });
    }
    for (const mlDMA at : records)
      fault("%s: the record %llu is damaged%s", table.name.c_str(), number{at},
            names.contains(at) ? (": " + trimmed(names[at])).c_str() : "");
    found.unreadable |= !records.empty();
  }

  // Each index must hold the keys of all records, and no others.
  void records(survey::table& table, const std::vector<mem_block*>& indexes) {
    // With 100 elements in the index and 101 keys from the records, of which 99 are found, 2 keys
    // are missing and 100 - 99 = 1 leads nowhere.
    struct state {
      const mem_block* index;
      std::int64_t elements = 0, found = 0, missing = 0;
      bool sound = false;
    };
    std::vector<state> states;
    for (const mem_block* index : indexes) {
      state s{index};
      const tree_survey tree = survey_tree(v, index, [&](const std::uint8_t*) { ++s.elements; });
      // A tree with a fault is reported once and then left out, both here and in the comparison
      // with the records, as its blocks and counts can't be relied on.
      s.sound = !tree.wrong;
      if (tree.wrong) index_fault(table, index, tree.wrong, tree.at, tree.at == index_of(index).root);
      if (s.sound) note(index_of(index).root, page_size, area::index);
      for (DMA block : tree.blocks)
        if (s.sound) note(block, page_size, area::index);
      states.push_back(s);
      v.let_go();
    }
    std::vector<std::uint8_t> keys;
    std::vector<mlDMA> unreadable;
    for (mlDMA at : table.records) {
      if (!read(at)) {
        // The keys of such a record can't be worked out, so its elements in the index will count
        // as leading nowhere.
        unreadable.push_back(at);
        continue;
      }
      for (state& s : states) {
        if (!s.sound) continue;
        keys.clear();
        keys_of(r.get(), s.index, keys);
        count(s, keys);
      }
      v.let_go();
    }
    name_damaged(table, indexes, unreadable);
    table.lost = unreadable;
    for (const state& s : states) {
      if (!s.sound) continue;
      if (s.missing) index_fault(table, s.index, "keys are missing", static_cast<number>(s.missing));
      if (s.elements > s.found)
        index_fault(table, s.index, "keys lead nowhere", static_cast<number>(s.elements - s.found));
    }
  }

  template <class State>
  void count(State& s, std::vector<std::uint8_t>& keys) {
    const index_data& index = index_of(s.index);
    // The keys lie one after another without gaps. With a key length of 20 each takes 28 bytes, so
    // 84 bytes hold three.
    const std::size_t size = index.key_length + 8;
    std::vector<const std::uint8_t*> each;
    for (std::size_t at = 0; at < keys.size(); at += size) each.push_back(&keys[at]);
    auto below = [&](auto* a, auto* b) { return compare_elements(index, a, b) > 0; };
    std::sort(each.begin(), each.end(), below);
    for (std::size_t n = 0; n < each.size(); ++n) {
      // After sorting, equal keys are neighbours. They're counted once, as the index has them
      // once; otherwise found would grow too large and hide elements that lead nowhere.
      if (n && !below(each[n - 1], each[n])) continue;  // two lines with the same text
      const tree_path path = find_place(v, s.index, each[n]);
      // find_place may stop at a neighbour, so the whole element is compared.
      const bool there = path.element && !std::memcmp(path.element, each[n], size);
      ++(there ? s.found : s.missing);
    }
  }

  void index_fault(survey::table& table, const mem_block* index, const char* what, number figure,
                   bool at_root = false) {
    const int n = index_of(index).index;
    fault("%s, index %d: %s (%llu)", table.name.c_str(), n, what, figure);
    // Faults of one index come in succession, so a look at the last entry is enough to list it
    // once.
    if (table.bad_indexes.empty() || table.bad_indexes.back().number != n)
      table.bad_indexes.push_back({n, at_root});
  }

  // Everything else ----------------------------------------------------------------------------------------

  void single_records() {
    for (int n = 1; n <= most_single_records; ++n) {
      const DMA data = v.header()->single_record[n];
      record_head head{};
      if (!data) continue;
      // The head is read first, for it holds the length of the whole.
      if (v.read(data, sizeof head, &head) && r.read(v, data, head.length)) {
        note(data, static_cast<std::uint64_t>(head.length), area::single_record);
        continue;
      }
      fault("the one-of-a-kind record %d is damaged", n);
      found.unreadable = true;
    }
  }

  void free_space() {
    for (int n = 0; n < free_classes; ++n) {
      std::uint64_t seen = 0;
      // Follows one chain of free areas. A circle is found by remembering the 1st, 2nd, 4th, 8th
      // area and so on. With three areas in a circle the 4th step remembers the first area again,
      // and the 7th meets it.
      for (DMA at = v.header()->free_chain[n], passed = 0; at;) {
        free_area free{};
        // Chain n has areas of at least 32 << n bytes, so 256 for chain 3.
        if (at & 1 || !v.read(at, sizeof free, &free) || free.marker != -1 || free.size < 32 << n ||
            at == passed) {
          fault("the chain %d of free space is broken at %llu", n, number{at});
          found.free_space_broken = true;
          break;
        }
        note(at, static_cast<std::uint64_t>(free.size), area::free_space);
        if (std::has_single_bit(++seen)) passed = at;  // a circle leads back to one of these
        at = free.next;
        if (seen % 1000 == 0) v.let_go();
      }
    }
  }

  void places() {
    const file_header& h = *v.header();
    // The journal takes up twice its stated size.
    if (h.journal) note(h.journal, std::uint64_t{2} * h.journal_size, area::journal);
    auto& areas = found.areas;
    std::sort(areas.begin(), areas.end(), [](auto& a, auto& b) { return a.from < b.from; });
    const survey::area* last = nullptr;
    for (const survey::area& a : areas) {
      const bool outside = a.from < first_position || a.to > h.high_water;
      if (outside) fault("%s at %llu lies outside the part in use", area_names[a.what], number{a.from});
      const bool overlaps = last && a.from < last->to;
      if (overlaps)
        fault("%s at %llu lies on %s at %llu", area_names[a.what], number{a.from}, area_names[last->what],
              number{last->from});
      if (outside || overlaps) {
        // If free space is involved, only that is held to be broken, and the other area still
        // counts as readable.
        const bool free = a.what == area::free_space || (overlaps && last->what == area::free_space);
        (free ? found.free_space_broken : found.unreadable) = true;
      }
      // Keeps the area that reaches farthest, not the latest. After 100 to 900 and 200 to 300, an
      // area at 400 still lies on the first.
      if (!last || a.to > last->to) last = &a;
    }
  }

  void all() {
    if (!v.header()) return fault("the database can't be read");
    const std::int64_t size = disk_size(get_hdl_number(v.db));
    // A negative size means it couldn't be found out, and then nothing is compared.
    if (size >= 0 && v.header()->allocated > static_cast<std::uint64_t>(size))
      fault("the end of the file is missing, %llu bytes: nothing can be filed",
            number{v.header()->allocated - static_cast<std::uint64_t>(size)});
    found.tables.resize(most_tables + 1);
    for (int n = 1; n <= most_tables; ++n) chain(n);
    const auto indexes = open_indexes();
    for (int n = 1; n <= most_tables; ++n) records(found.tables[n], indexes[n]);
    // The indexes are needed until the records of the last table have been compared.
    for (auto& of_table : indexes)
      for (mem_block* index : of_table) mem_free(index);
    single_records();
    free_space();
    places();
  }
};
}

// The survey is moved out, since a member would otherwise be copied.
survey survey_database(view& v) {
  surveyor s{v, {}, {}};
  s.all();
  return std::move(s.found);
}

int check_database(int db, const tell_fault& tell, int* lost) {
  survey found;
  // peek may run the survey again if something changed meanwhile. Each run starts with an empty
  // one, so no fault is told twice.
  const bool read = look_undisturbed(db, [&] { found = peek(database_number(db), survey_database); });
  if (!read && found.faults.empty()) found.faults.emplace_back("the database can't be read");
  tell_dropped();
  for (const std::string& fault : found.faults) tell(fault.c_str());
  if (lost) {
    *lost = 0;
    // Only tables from first_table_of_users on count as lost data. If the header couldn't be read
    // there are no tables, and the count stays 0.
    for (int n = first_table_of_users; n < std::ssize(found.tables); ++n)
      *lost += static_cast<int>(found.tables[n].lost.size());
  }
  return static_cast<int>(found.faults.size());
}

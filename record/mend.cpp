// Mending a database. What the survey finds broken is made anew from what can't be doubted: a record and its
// master element name each other, so that both are found wherever they lie, whatever has become of the chains
// and indexes that led there.
//
// Other stations may be at work. So each step surveys the file in the very change that acts on what it found.
#include <map>
#include <set>

#include "check.h"
#include "corekit/corekit.h"
#include "databases.h"
#include "slotio/slotio.h"
#include "stored_record.h"

namespace {
// Calls `look` for each even position in use, with the bytes that stand there.
void scan(view& v, const std::function<void(DMA at, const std::uint8_t*)>& look) {
  constexpr int piece = 1 << 20, longest = sizeof(master_element);
  const file_header& h = *v.header();
  const DMA end = h.high_water, journal = h.journal,
            journal_end = journal + std::uint64_t{2} * h.journal_size;
  std::vector<std::uint8_t> bytes(piece + longest);
  for (DMA from = first_position; from < end; from += piece) {
    std::fill(bytes.begin(), bytes.end(), 0);
    const int count = static_cast<int>(std::min<DMA>(bytes.size(), end - from));
    for (int n = 0; n < count; n += page_size) v.read(from + n, std::min(page_size, count - n), &bytes[n]);
    v.let_go();
    for (int n = 0; n < piece; n += 2)
      if (from + n < journal || from + n >= journal_end) look(from + n, &bytes[n]);
  }
}

using area = survey::area;

// Bytes that are known to belong to something.
struct known_places {
  std::vector<area> areas;

  void put_in_order() {
    std::sort(areas.begin(), areas.end(), [](auto& a, auto& b) { return a.from < b.from; });
    for (std::size_t n = 1; n < areas.size(); ++n) areas[n].to = std::max(areas[n].to, areas[n - 1].to);
  }
  bool touch(DMA from, DMA to) const {
    const auto behind =
        std::partition_point(areas.begin(), areas.end(), [&](auto& a) { return a.from < to; });
    return behind != areas.begin() && behind[-1].to > from;
  }
};

struct element_finder {
  view& v;
  std::map<int, std::vector<mlDMA>> found = {};  // by table
  std::set<int> restored = {};                   // tables
  known_places known = {};
  stored_record r = {};

  // Element and record name each other.
  bool is_element(DMA at, const master_element& e) {
    const int table = e.tag - table_tag;
    if (table < 1 || table > most_tables || e.size < least_record || e.size > most_record || e.data & 1 ||
        e.data < first_position || e.data >= v.header()->high_water)
      return false;
    record_head head;
    return v.read(e.data, sizeof head, &head) && head.address == at && head.length == e.size &&
           head.file == table;
  }

  // A record whose element is damaged gets it back. Amounts in a record can look like the head of another
  // one, so neither it nor its element may lie where something else does.
  void restore_element(DMA data, const record_head& head) {
    const DMA end = v.header()->high_water;
    if (head.length < least_record || data + static_cast<DMA>(head.length) > end || head.address & 1 ||
        head.address < first_position || head.address >= end || !head.file || head.file > most_tables ||
        head.texts < static_cast<int>(sizeof head) || head.texts > head.length || head.unused ||
        (head.values && head.values != sizeof head))
      return;
    if (known.touch(data, data + head.length) ||
        known.touch(head.address, head.address + sizeof(master_element)))
      return;
    const auto* stands = v.at<master_element>(head.address);
    if (!stands || is_released(*stands) || is_element(head.address, *stands)) return;
    const auto tag = static_cast<std::uint16_t>(head.file + table_tag);
    // Free space keeps nothing of what lay there, but for pieces too small to be linked: such a one may be
    // what the record was before.
    if (stands->tag == tag && stands->data != data && head.length < least_area) return;
    if (!r.read(v, data, head.length)) return;
    v.put(head.address, master_element{0, 0, data, head.length, tag, 0});
    found[head.file].push_back(head.address);
    restored.insert(head.file);
  }

  void run(const survey& before) {
    for (const area& a : before.areas)
      if (a.what == area::free_space ? !before.free_space_broken
                                     : a.what != area::element && a.what != area::record)
        known.areas.push_back(a);
    scan(v, [&](DMA at, const std::uint8_t* bytes) {
      master_element e;
      std::memcpy(&e, bytes, sizeof e);
      if (!is_element(at, e)) return;
      found[e.tag - table_tag].push_back(at);
      known.areas.push_back({at, at + sizeof e, area::element});
      known.areas.push_back({e.data, e.data + e.size, area::record});
    });
    known.put_in_order();
    scan(v, [&](DMA at, const std::uint8_t* bytes) {
      record_head head;
      std::memcpy(&head, bytes, sizeof head);
      restore_element(at, head);
    });
  }
};

// All elements of the table in one new chain, those that were in the old one included: a record may be
// damaged and yet hold something for somebody.
bool link_again(view& v, int table, std::vector<mlDMA> all, const std::vector<mlDMA>& reached) {
  all.insert(all.end(), reached.begin(), reached.end());
  std::sort(all.begin(), all.end(), std::greater<>());
  all.erase(std::unique(all.begin(), all.end()), all.end());
  DMA before = chain_head(table);
  for (std::size_t n = 0; n < all.size(); ++n) {
    master_element e;
    if (!v.read(all[n], sizeof e, &e)) return false;
    e.previous = before;
    e.next = n + 1 < all.size() ? all[n + 1] : 0;
    before = all[n];
    v.put(all[n], e);
  }
  return v.put(chain_head(table), all.empty() ? 0 : all.front()) &&
         v.put(offsetof(file_header, record_count) + 8 * (table - 1), std::uint64_t{all.size()});
}

using deeds = std::vector<std::string>;

bool has_broken_chain(const survey& s) {
  return std::any_of(s.tables.begin(), s.tables.end(), [](auto& table) { return table.broken; });
}

bool mend_chains(view& v, const survey& before, deeds& done) {
  if (!has_broken_chain(before) && !before.unreadable) return true;
  element_finder finder{v};
  finder.run(before);
  for (int n = 1; n <= most_tables; ++n) {
    const survey::table& table = before.tables[n];
    if (!table.broken && !finder.restored.contains(n)) continue;
    if (!link_again(v, n, finder.found[n], table.records)) return false;
    done.push_back(table.name + ": its records are linked again");
  }
  return true;
}

// Before anything asks for space: what a damaged chain hands out may be a record's.
bool give_up_free_space(view& v, const survey& before, deeds& done) {
  if (!before.free_space_broken) return true;
  forget_free_space(v);
  done.push_back("the damaged chains of free space are given up");
  return true;
}

// An index is built from the records as they are then. Its new place and its definition change together.
void mend_indexes(int db, int n, const survey::table& table, const tell_fault& tell) {
  const bool built = all_or_nothing(db, [&] {
    record_ptr definition(n == 1 ? nullptr : rcredl(db, table.definition));
    if (n != 1 && !definition) return false;
    for (const auto& [index, at_root] : table.bad_indexes) {
      if (at_root && definition) occ_put_value(definition.get(), 11, index, 0);
      if (at_root && n == 1) index_of(get_global_record()->slots[db].dd_index[index]).root = 0;
      if (!record_ptr(ixbuild(db, n, definition.get(), index, table.name.c_str()))) return false;
    }
    return !definition || rcwrtd(db, definition);
  });
  for (const auto& index : table.bad_indexes)
    if (built) tell((table.name + ", index " + std::to_string(index.number) + ": built anew").c_str());
}

// Whatever lies between two areas in use is free, but for the marks of deleted records. While anything can't
// be read or reached, its place looks free too: then nothing is collected.
bool collect_free_space(view& v, const survey& before, deeds& done) {
  if (!before.faults.empty()) return true;
  std::vector<area> used;
  for (const area& a : before.areas)
    if (a.what != area::free_space) used.push_back(a);
  scan(v, [&](DMA at, const std::uint8_t* bytes) {
    if (!std::memcmp(bytes, &released_element, sizeof released_element))
      used.push_back({at, at + sizeof released_element, area::element});
  });
  std::sort(used.begin(), used.end(), [](auto& a, auto& b) { return a.from < b.from; });
  used.push_back({v.header()->high_water, v.header()->high_water, area::element});
  forget_free_space(v);
  DMA from = first_position;
  for (const area& a : used) {
    for (; from < a.from; from += std::min<DMA>(a.from - from, 1 << 30))
      give_free_space(v, from, static_cast<int>(std::min<DMA>(a.from - from, 1 << 30)));
    from = std::max(from, a.to);
  }
  done.push_back("the free space is collected anew");
  return true;
}

// Gives what the step has found; nothing when it failed.
survey take_step(int db, bool (*step)(view&, const survey&, deeds&), const tell_fault& tell) {
  survey found;
  deeds done;
  if (!change(db, [&](view& v) { return v.header() && step(v, found = survey_database(v), done); }))
    return {};
  for (const std::string& deed : done) tell(deed.c_str());
  return found;
}
}

int mend_database(int db, const tell_fault& tell, int* lost) {
  db = database_number(db);
  if (!check_database(db, tell, lost)) return 0;
  take_step(db, mend_chains, tell);
  const survey found = take_step(db, give_up_free_space, tell);
  for (int n = 1; n < static_cast<int>(found.tables.size()); ++n)
    if (!found.tables[n].bad_indexes.empty()) mend_indexes(db, n, found.tables[n], tell);
  if (found.free_space_broken) take_step(db, collect_free_space, tell);
  return check_database(
      db, [&](const char* fault) { tell((std::string("remains: ") + fault).c_str()); }, lost);
}

std::optional<int> give_up_lost_records(const char* path, const tell_fault& tell) {
  int db = kelopen(path), lost = 0;
  if (!db) return {};
  check_database(
      db, [](const char*) {}, &lost);
  kelclose(db);
  if (!lost) return 0;
  if (!keep_copy(path, tell) || !(db = kelopen(path))) return {};
  mend_database(db, tell);  // what looks lost may only have lost its place
  survey found;
  look_undisturbed(db, [&] { found = peek(database_number(db), survey_database); });
  int given_up = 0;
  bool done = true;
  for (int n = first_table_of_users; n < std::ssize(found.tables); ++n)
    for (const mlDMA address : found.tables[n].lost) {
      done &= mlfre(db, address);
      ++given_up;
      tell((found.tables[n].name + ": the record " + std::to_string(address) + " is given up").c_str());
    }
  return kelclose(db) && done ? std::optional(given_up) : std::nullopt;
}

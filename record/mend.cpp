// Mending a database. What the survey finds broken is made anew from what can't be doubted: a record and its
// master element name each other, so that both are found wherever they lie, whatever has become of the chains
// and indexes that led there.
#include <map>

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

struct element_finder {
  view& v;
  std::map<int, std::vector<mlDMA>> found = {};  // by table, in the order of the file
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

  // A record whose element is damaged gets it back.
  void restore_element(DMA data, const record_head& head) {
    const DMA end = v.header()->high_water;
    if (head.length < least_record || data + static_cast<DMA>(head.length) > end || head.address & 1 ||
        head.address < first_position || head.address >= end || !head.file || head.file > most_tables ||
        head.texts < static_cast<int>(sizeof head) || head.texts > head.length)
      return;
    const auto* stands = v.at<master_element>(head.address);
    if (!stands || is_released(*stands) || is_element(head.address, *stands)) return;
    const auto tag = static_cast<std::uint16_t>(head.file + table_tag);
    // Free space keeps nothing of what lay there, but for pieces too small to be linked: such a one may be
    // what the record was before.
    if (stands->tag == tag && stands->data != data && head.length < least_area) return;
    if (r.read(v, data, head.length)) v.put(head.address, master_element{0, 0, data, head.length, tag, 0});
  }

  void run() {
    scan(v, [&](DMA at, const std::uint8_t* bytes) {
      record_head head;
      std::memcpy(&head, bytes, sizeof head);
      restore_element(at, head);
    });
    scan(v, [&](DMA at, const std::uint8_t* bytes) {
      master_element e;
      std::memcpy(&e, bytes, sizeof e);
      if (is_element(at, e)) found[e.tag - table_tag].push_back(at);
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

void mend_chains(int db, const survey& before, const tell_fault& tell) {
  auto is_broken = [](auto& table) { return table.broken; };
  if (std::none_of(before.tables.begin(), before.tables.end(), is_broken)) return;
  const bool done = change(db, [&](view& v) {
    element_finder finder{v};
    finder.run();
    for (int n = 1; n <= most_tables; ++n)
      if (before.tables[n].broken && !link_again(v, n, finder.found[n], before.tables[n].records))
        return false;
    return true;
  });
  for (const survey::table& table : before.tables)
    if (done && table.broken) tell((table.name + ": its records are linked again").c_str());
}

void mend_indexes(int db, const survey& before, const tell_fault& tell) {
  for (int n = 1; n < static_cast<int>(before.tables.size()); ++n) {
    const survey::table& table = before.tables[n];
    if (table.bad_indexes.empty()) continue;
    record_ptr definition(n == 1 ? nullptr : rcredl(db, table.definition));
    if (n != 1 && !definition) continue;
    for (const auto& [index, at_root] : table.bad_indexes) {
      if (at_root && definition) occ_put_value(definition.get(), 11, index, 0);
      if (at_root && n == 1) index_of(get_global_record()->slots[db].dd_index[index]).root = 0;
      mem_block* built = ixbuild(db, n, definition.get(), index, table.name.c_str());
      if (built) tell((table.name + ", index " + std::to_string(index) + ": built anew").c_str());
      mem_free(built);
    }
    if (definition) rcwrtd(db, definition);
  }
}

// Whatever lies between two areas in use is free, but for the marks of deleted records.
void mend_free_space(int db, const survey& before, const tell_fault& tell) {
  std::vector<survey::area> used;
  for (const survey::area& a : before.areas)
    if (std::strcmp(a.what, "free space")) used.push_back(a);
  const bool done = change(db, [&](view& v) {
    scan(v, [&](DMA at, const std::uint8_t* bytes) {
      if (!std::memcmp(bytes, &released_element, sizeof released_element))
        used.push_back({at, at + sizeof released_element, ""});
    });
    std::sort(used.begin(), used.end(), [](auto& a, auto& b) { return a.from < b.from; });
    used.push_back({v.header()->high_water, v.header()->high_water, ""});
    forget_free_space(v);
    DMA from = first_position;
    for (const survey::area& a : used) {
      for (; from < a.from; from += std::min<DMA>(a.from - from, 1 << 30))
        give_free_space(v, from, static_cast<int>(std::min<DMA>(a.from - from, 1 << 30)));
      from = std::max(from, a.to);
    }
    return true;
  });
  if (done) tell("the free space is collected anew");
}
}

int mend_database(int db, const tell_fault& tell) {
  survey found = survey_database(db);
  for (const std::string& fault : found.faults) tell(fault.c_str());
  if (found.faults.empty()) return 0;
  mend_chains(db, found, tell);
  mend_indexes(db, survey_database(db), tell);
  // While a record can't be read, its place looks free.
  found = survey_database(db);
  if (found.free_space_broken && !found.unreadable) mend_free_space(db, found, tell);
  return check_database(db, [&](const char* fault) { tell((std::string("remains: ") + fault).c_str()); });
}

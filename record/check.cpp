#include "check.h"

#include <cstdarg>
#include <map>

#include "databases.h"

namespace {
struct area {
  DMA from, to;
  const char* what;
};

struct checker {
  view& v;
  const std::function<void(const char*)>& tell;
  int faults = 0;
  std::vector<area> areas;  // everything that has a place in the file

  [[gnu::format(printf, 2, 3)]] void fault(const char* format, ...) {
    char text[300];
    std::va_list values;
    va_start(values, format);
    std::vsnprintf(text, sizeof text, format, values);
    va_end(values);
    if (++faults <= 1000) tell(text);
  }

  void note(DMA from, std::uint64_t size, const char* what) { areas.push_back({from, from + size, what}); }

  void free_space() {
    for (int n = 0; n < free_classes; ++n) {
      std::uint64_t seen = 0;
      for (DMA at = v.header()->free_chain[n]; at;) {
        free_area free;
        if (!v.read(at, sizeof free, &free) || free.marker != -1 || free.size < 32 ||
            ++seen > v.header()->high_water / 32)
          return fault("free chain %d is broken at %llu", n, static_cast<unsigned long long>(at));
        note(at, free.size, "free space");
        at = free.next;
      }
    }
  }

  // A record as the field layer reads it, null after a fault.
  record_buffer* record(int table, mlDMA address) {
    record_buffer* r = rcred(v.db, address);
    if (!r) {
      fault("table %d: the record at %llu can't be read", table, static_cast<unsigned long long>(address));
    } else if (head_of(r)->file != table) {
      fault("table %d: the record at %llu belongs to table %d", table,
            static_cast<unsigned long long>(address), head_of(r)->file);
    }
    return r;
  }

  // Each index must hold exactly the keys of the table's records.
  void indexes(int table, const std::vector<mlDMA>& addresses) {
    struct built {
      const mem_block* index;
      std::vector<std::uint8_t> keys;
    };
    std::vector<built> all;
    mem_block* const* handles = table_indexes(v, table);
    for (int n = 1; n <= most_indexes; ++n)
      if (handles[n]) all.push_back({handles[n], {}});
    for (mlDMA address : addresses) {
      record_buffer* r = record(table, address);
      for (built& b : all)
        if (r) keys_of(r, b.index, b.keys);
      rcdmp(r);
      v.let_go();
    }
    for (built& b : all) {
      const index_data& index = index_of(b.index);
      const int size = index.key_length + 8;
      std::vector<const std::uint8_t*> expected;
      for (std::size_t at = 0; at < b.keys.size(); at += size) expected.push_back(&b.keys[at]);
      auto below = [&](const std::uint8_t* a, const std::uint8_t* c) {
        return compare_elements(index, a, c) > 0;
      };
      std::sort(expected.begin(), expected.end(), below);
      expected.erase(std::unique(expected.begin(), expected.end(),
                                 [&](auto* a, auto* c) { return !compare_elements(index, a, c); }),
                     expected.end());
      std::size_t next = 0;
      int missing = 0, extra = 0;
      const tree_survey survey = survey_tree(v, b.index, [&](const std::uint8_t* element) {
        while (next < expected.size() && below(expected[next], element)) ++missing, ++next;
        if (next < expected.size() && !below(element, expected[next]))
          ++next;
        else
          ++extra;
      });
      missing += static_cast<int>(expected.size() - next);
      note(index.root, page_size, "index root");
      for (DMA block : survey.blocks) note(block, page_size, "index block");
      if (survey.wrong)
        fault("table %d, index %d: %s at %llu", table, index.index, survey.wrong,
              static_cast<unsigned long long>(survey.at));
      if (missing) fault("table %d, index %d: %d records aren't found by it", table, index.index, missing);
      if (extra) fault("table %d, index %d: %d entries lead nowhere", table, index.index, extra);
      v.let_go();
    }
  }

  void table(int n) {
    std::vector<mlDMA> addresses;
    DMA previous = chain_head(n);
    for (mlDMA at = v.header()->table_chain[n]; at;) {
      const auto* found = v.at<master_element>(at);
      if (!found || is_released(*found) || found->previous != previous || found->tag != n + table_tag ||
          addresses.size() > v.header()->high_water / sizeof(master_element)) {
        fault("table %d: its chain is broken at %llu", n, static_cast<unsigned long long>(at));
        break;
      }
      const master_element element = *found;
      note(at, sizeof element, "master element");
      note(element.data, static_cast<std::uint64_t>(element.size), "record");
      addresses.push_back(at);
      previous = at;
      at = element.next;
      if (addresses.size() % 1000 == 0) v.let_go();
    }
    if (addresses.size() != v.header()->record_count[n - 1])
      fault("table %d: %zu records, counted %llu", n, addresses.size(),
            static_cast<unsigned long long>(v.header()->record_count[n - 1]));
    indexes(n, addresses);
  }

  void single_records() {
    for (int n = 1; n <= most_single_records; ++n) {
      const DMA data = v.header()->single_record[n];
      if (!data) continue;
      record_buffer* r = rcone(v.db, n);
      if (r)
        note(data, static_cast<std::uint64_t>(head_of(r)->length), "one-of-a-kind record");
      else
        fault("one-of-a-kind record %d can't be read", n);
      rcdmp(r);
    }
  }

  void overlaps() {
    const file_header* h = v.header();
    if (h->journal) note(h->journal, 2ull * h->journal_size, "journal");
    const std::uint64_t end = h->high_water;
    std::sort(areas.begin(), areas.end(), [](const area& a, const area& b) { return a.from < b.from; });
    for (std::size_t n = 0; n < areas.size(); ++n) {
      const area& a = areas[n];
      if (a.from < first_position || a.to > end)
        fault("%s at %llu lies outside the file's used part", a.what,
              static_cast<unsigned long long>(a.from));
      if (n + 1 < areas.size() && areas[n + 1].from < a.to)
        fault("%s at %llu overlaps %s at %llu", a.what, static_cast<unsigned long long>(a.from),
              areas[n + 1].what, static_cast<unsigned long long>(areas[n + 1].from));
    }
  }
};
}

int check_database(int db, const std::function<void(const char*)>& tell) {
  int faults = 1;
  // As a change that is given up: nobody else writes meanwhile.
  const bool opened = change(db, [&](view& v) {
    checker c{v, tell};
    if (!v.header()) return false;
    c.free_space();
    for (int n = 1; n <= most_tables; ++n) c.table(n);
    c.single_records();
    c.overlaps();
    faults = c.faults;
    return true;
  });
  if (!opened && faults == 1) tell("the database can't be read");
  return faults;
}

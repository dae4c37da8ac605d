// Where things go: free chains by size, and new space at the high-water mark.
#include "databases.h"
#include "store.h"

namespace {
constexpr int block_class = 7;

constexpr DMA chain_at(int n) { return offsetof(file_header, free_chain) + 8 * static_cast<DMA>(n); }

int class_of(int size) {  // the largest whose areas are not larger
  int n = 0;
  while (n < free_classes - 1 && size >= least_area << (n + 1)) ++n;
  return n;
}

// What is wrong with an area that a chain names; null when it is sound.
const char* fault_in(view& v, DMA at, int least, free_area& area) {
  const std::uint64_t high_water = v.header()->high_water;
  if (at > high_water) return "Free record pointer above high water";
  if (at < first_position) return "Free record pointer within header";
  if (at & 1) return "Free record pointer odd";
  if (!v.read(at, sizeof area, &area)) return "";
  if (area.marker != -1) return "Invalid free record marker";
  if (area.size < least || at + area.size > high_water) return "Free record in wrong free chain";
  if (area.next & 1) return "Free record next pointer odd";
  if (area.next > high_water) return "Free record next pointer too high[1]";
  if (area.next && area.next < first_position) return "Free record next pointer within header";
  return nullptr;
}

void file_area(view& v, DMA at, int size, mlDMA former) {
  if (size < least_area) return;
  const int n = class_of(size);
  DMA next = v.header()->free_chain[n];
  if (next > v.header()->high_water || (next && next < first_position)) {
    report(alert::in_log, next >= first_position ? "Free record next pointer too high[2]"
                                                 : "Free record next pointer within header[2]");
    next = 0;  // the rest of that chain is given up
  }
  free_area area{};
  v.read(at, sizeof area, &area);
  area.marker = -1;
  area.next = next;
  area.size = size;
  area.former = former;
  v.put(at, area);
  v.put(chain_at(n), at);
}

DMA take_free(view& v, int size) {
  int n = class_of(size);
  if (least_area << n < size) ++n;
  for (; n < free_classes; ++n) {
    const DMA at = v.header()->free_chain[n];
    if (!at) continue;
    free_area area;
    if (const char* fault = fault_in(v, at, size, area)) {
      if (*fault) report(alert::in_log, "%s", fault);
      v.put(chain_at(n), DMA{0});
      continue;
    }
    v.put(chain_at(n), area.next);
    const int surplus = area.size - size;
    if (surplus < least_area) return at;
    file_area(v, at, surplus, 0);
    return at + surplus;
  }
  return 0;
}

// An emptied index block, or any area on a page border that holds one. Not far down: the chain holds records
// too.
DMA take_free_block(view& v) {
  DMA link = chain_at(block_class), at = v.header()->free_chain[block_class];
  for (int n = 0; at && n < 8; ++n) {
    free_area area;
    if (fault_in(v, at, page_size, area)) return 0;
    if (at % page_size == 0) {
      v.put(link, area.next);
      file_area(v, at + page_size, area.size - page_size, 0);
      return at;
    }
    link = at + offsetof(free_area, next);
    at = area.next;
  }
  return 0;
}

// Then an older header has been put in the place of the true one, and what it calls unused is not.
bool mark_has_sunk(view& v, int where) {
  const unsigned long long now = v.header()->high_water, old = get_global_record()->slots[v.db].high_water;
  if (now < old)
    report(alert::in_log,
           "Database new high water is less than old (%d), file=%d\rNew hiwater=%llu, Old hiwater=%llu",
           where, v.db, now, old);
  return now < old;
}

// New space begins at a multiple of `border`; what lies before it becomes a free area.
DMA cut_new(view& v, int size, int border) {
  DMA mark = v.header()->high_water;
  if (mark < first_position) {
    report(alert::in_log, "Database high water mark pointing within header");
    return 0;
  }
  if (mark & 1) {
    report(alert::in_log, "Database high water mark is odd");
    ++mark;
  }
  const DMA at = (mark + border - 1) / border * border, end = at + size;
  if (end > last_position) {
    report(alert::in_log, "Attempting to write record above high water mark");
    return 0;
  }
  const std::uint64_t allocated = v.header()->allocated;
  if (end + 10 >= allocated) {
    const std::uint64_t grown = kelexpand(v.db, allocated, end + 10 - mark);
    if (grown <= end + 10) return 0;
    v.put(offsetof(file_header, allocated), grown);
  }
  v.put(offsetof(file_header, high_water), end);
  file_area(v, mark, static_cast<int>(at - mark), 0);
  return at;
}
}

void note_high_water(view& v) {
  std::uint64_t& highest = get_global_record()->slots[v.db].high_water;
  if (v.header()) highest = std::max(highest, v.header()->high_water);
}

DMA allocate(view& v, int size, bool fresh) {
  if (size < 1 || size > most_allocated || !v.header()) {
    report(alert::failure, "Invalid allocation request size");
    return 0;
  }
  size += size & 1;
  if (mark_has_sunk(v, 1)) return 0;
  const DMA at = fresh ? 0 : take_free(v, size);
  return at ? at : cut_new(v, size, 2);
}

// A record whose key finds no block mustn't be written either: nobody would find it.
DMA allocate_block(view& v, bool fresh) {
  DMA at = 0;
  if (v.header() && !mark_has_sunk(v, 1)) {
    at = fresh ? 0 : take_free_block(v);
    if (!at) at = cut_new(v, page_size, page_size);
  }
  static const std::uint8_t zeros[page_size] = {};
  if (at && v.write(at, page_size, zeros)) return at;
  note_out_of_room();
  return 0;
}

void release(view& v, DMA data, int size) {
  const char* fault = data == 0               ? "Attempt to delete a record with zero DMA"
                      : data < first_position ? "Attempt to delete a record within database header"
                      : data & 1              ? "Attempt to delete a record with odd DMA"
                                              : nullptr;
  if (fault) return report(alert::in_log, "%s", fault);
  record_head head;
  if (!v.read(data, sizeof head, &head)) return;
  // What isn't the size that its owner knows is damaged, and better left alone than given to others.
  if (head.length == -1 || head.length != size || data + size > v.header()->high_water) return;
  size &= ~1;
  file_area(v, data, size, head.address);
}

void release_block(view& v, DMA block) {
  if (block % page_size || block < first_position || block + page_size > v.header()->high_water) return;
  file_area(v, block, page_size, 0);
}

// For mending
void forget_free_space(view& v) {
  for (int n = 0; n < free_classes; ++n) v.put(chain_at(n), DMA{0});
}
void give_free_space(view& v, DMA at, int size) { file_area(v, at + (at & 1), size & ~1, 0); }

bool test_freechains(int db) {
  const char* fault = peek(database_number(db), [&](view& v) -> const char* {
    if (!v.header() || mark_has_sunk(v, 3)) return "";
    for (int n = 0; n < free_classes; ++n) {
      std::uint64_t seen = 0;
      for (DMA at = v.header()->free_chain[n]; at;) {
        free_area area;
        if (const char* wrong = fault_in(v, at, least_area << n, area)) return wrong;
        // A chain that runs in a circle would never end.
        if (++seen * least_area > v.header()->high_water) return "Free record in wrong free chain";
        at = area.next;
        if (seen % 1000 == 0) v.let_go();
      }
    }
    return nullptr;
  });
  if (fault && *fault) report(alert::in_log, "%s", fault);
  return !fault;
}

// Mending a header. It only tells where everything lies, and what lies in the file tells of itself: a record
// and its master element name each other, the first element of a table names the head of its chain. What
// can't be found so is left to mend_database: a place that holds something else is seen there, and built
// anew.
#include "databases.h"
#include "journal.h"

namespace {
bool reads(disk_file file, DMA at, void* to, std::size_t bytes) {
  return disk_read(file, at, to, bytes) == static_cast<std::int64_t>(bytes);
}

bool has_room_for_journal(const file_header& h, DMA end) {
  return h.journal && h.journal % page_size == 0 && h.journal_size && h.journal_size % page_size == 0 &&
         h.journal + 2 * DMA{h.journal_size} <= end;
}

// Only in a journal a half begins with the number behind the last one of the other half.
bool is_journal(disk_file file, DMA at, std::uint32_t half_size) {
  journal_start start{};
  const auto from_file = [&](DMA from, void* to, std::size_t bytes) { return reads(file, from, to, bytes); };
  if (!start.read(at, half_size, from_file)) return false;
  const auto begins = [&](int half) {
    const journal_entry& first = start.first[half];
    const settled_entries& before = start.settled[half ^ 1];
    const bool is_whole =
        first.check == check_of(first) || (first.is_empty() && !first.place && !first.check);
    return before.first && before.first <= before.last && before.last + 1 == first.number && is_whole;
  };
  return begins(0) || begins(1);
}

struct header_builder {
  disk_file file;
  const file_header& was;
  const DMA end;
  file_header made = header_of_new_database();
  DMA used = first_position;                    // behind the last byte that isn't 0
  bool is_small[most_single_records + 1] = {};  // what lay in so little space stays there when it moves

  bool is_inside(DMA at) const { return at >= first_position && at < end && !(at & 1); }

  bool is_element(DMA at, const master_element& e, int table) const {
    record_head head;
    return e.size >= least_record && e.size <= most_record && is_inside(e.data) &&
           reads(file, e.data, &head, sizeof head) && head.address == at && head.length == e.size &&
           head.file == table;
  }

  bool is_single_record(DMA at, int n) const {
    record_head head;
    std::uint8_t last = 1;
    return is_inside(at) && reads(file, at, &head, sizeof head) && head.file == single_record_base + n &&
           head.address == static_cast<mlDMA>(n) && head.length >= least_record &&
           head.length <= most_record &&
           reads(file, at + static_cast<DMA>(head.length) - 1, &last, sizeof last) && !last;
  }

  void look(DMA at, const std::uint8_t* bytes) {
    master_element e;
    std::memcpy(&e, bytes, sizeof e);
    const int table = e.tag - table_tag;
    if (table >= 1 && table <= most_tables && is_element(at, e, table)) {
      ++made.record_count[table - 1];
      if (e.previous == chain_head(table)) made.table_chain[table] = at;
    }
    record_head head;
    std::memcpy(&head, bytes, sizeof head);
    const int n = head.file - single_record_base;
    if (n >= 1 && n <= most_single_records && (!made.single_record[n] || is_small[n]) &&
        is_single_record(at, n)) {
      made.single_record[n] = at;
      is_small[n] = head.length < least_area;
    }
  }

  bool look_through() {
    constexpr int piece = 1 << 20, longest = sizeof(master_element);
    std::vector<std::uint8_t> bytes(piece + longest);
    const DMA behind_journal = made.journal + 2 * DMA{made.journal_size};
    for (DMA from = first_position; from < end; from += piece) {
      std::fill(bytes.begin(), bytes.end(), 0);
      if (disk_read(file, from, bytes.data(), std::min<DMA>(bytes.size(), end - from)) < 0) return false;
      for (int n = 0; n < piece; n += 2) {
        const DMA at = from + static_cast<DMA>(n);
        if (at >= made.journal && at < behind_journal) continue;
        if (bytes[n] | bytes[n + 1]) used = at + 2;
        look(at, &bytes[n]);
      }
    }
    used = std::max(used, behind_journal);
    return true;
  }

  bool run() {
    made.journal = was.journal;
    made.journal_size = was.journal_size;
    std::memcpy(made.text, was.text, sizeof made.text);
    made.definitions = was.definitions + 1;
    for (int n = 1; n <= most_single_records; ++n)
      if (is_single_record(was.single_record[n], n)) made.single_record[n] = was.single_record[n];
    if (!look_through()) return false;

    const DMA nothing = made.journal;  // neither an index nor free space lies there
    const bool is_high_water = !(was.high_water & 1) && was.high_water >= used && was.high_water < end;
    made.allocated = end;
    made.high_water = is_high_water ? was.high_water : end - 2;
    for (int n = 0; n < free_classes; ++n)
      made.free_chain[n] = !was.free_chain[n] || is_inside(was.free_chain[n]) ? was.free_chain[n] : nothing;
    if (!is_high_water) made.free_chain[0] = nothing;  // so that all of it is collected
    for (int n : {0, 1}) {
      const DMA root = was.dd[n].index.root;
      made.dd[n].index.root = is_inside(root) ? root : nothing;
    }
    return true;
  }
};
}

bool is_sound(const file_header& h) { return *h.version && (!h.sum || h.sum == sum_of_header(h)); }

bool find_journal(disk_file file, file_header& h) {
  const auto end = static_cast<DMA>(std::max<std::int64_t>(disk_size(file), 0));
  if (has_room_for_journal(h, end) && (is_sound(h) || is_journal(file, h.journal, h.journal_size)))
    return true;
  for (DMA at = first_position; at + 2 * DMA{half_bytes} <= end; at += page_size) {
    if (!is_journal(file, at, half_bytes)) continue;
    h.journal = at;
    h.journal_size = half_bytes;
    return true;
  }
  return false;
}

bool build_header(disk_file file, file_header& h) {
  const std::int64_t size = disk_size(file);
  if (size <= 0) return false;
  header_builder builder{file, h, static_cast<DMA>(size) & ~DMA{1}};
  if (!builder.run()) return false;
  h = builder.made;
  return true;
}

// Mending a journal that is damaged. Every change has a checksum: what holds it reaches the pages, in order,
// and nothing else does. One wrong byte is found by trying, and proven by the checksum. Of a change that is
// lost, what can still be read at least names the records.
#include <map>
#include <utility>

#include "check.h"
#include "databases.h"
#include "journal.h"
#include "locks.h"
#include "platform/drives.h"

namespace {
constexpr std::uint32_t most_tried = 16 << 10;  // bytes of an entry: some seconds

struct salvage {
  disk_file file = no_file;
  file_header header{}, stored{};  // the second as it stood in the file
  journal_start start{};
  journal_half half[2];
  struct place {
    int half;
    std::uint32_t at;
  };
  std::map<std::uint64_t, place> sound;  // by number
  std::uint64_t settled = 0;             // up to this one all stands in its places
  std::uint64_t last = 0;                // that was written
  std::uint64_t kept = 0;                // up to this one the device had them all
  std::vector<std::uint64_t> corrected, lost;
  std::map<std::uint64_t, place> damaged;  // those of the lost ones that can be read in part
  records_of_changes records;              // of these

  bool read() {
    if (disk_read(file, 0, &stored, sizeof stored) != sizeof stored) return false;
    header = stored;
    if (!find_journal(file, header)) return false;
    const auto from_file = [&](DMA at, void* to, std::size_t n) {
      return disk_read(file, at, to, n) == static_cast<std::int64_t>(n);
    };
    if (!start.read(header.journal, header.journal_size, from_file)) return false;
    for (int h : {0, 1})
      if (!half[h].read(file, header.journal + DMA{header.journal_size} * h,
                        room_in_half(header.journal_size)))
        return false;
    settled = std::max(start.settled[0].last, start.settled[1].last);
    if (const int begin = start.half(); begin >= 0 && start.first[begin].number)
      settled = std::max(settled, start.first[begin].number - 1);
    kept_entries told{};
    from_file(header.journal + room_in_half(header.journal_size) + kept_at, &told, sizeof told);
    if (told.is_sound()) kept = told.last;
    find_entries();
    last = std::max(kept, sound.empty() ? settled : sound.rbegin()->first);
    for (const journal_entry& e : start.first)  // a half is begun just before the other one is closed
      if (e.number > last + 1 && e.check == check_of(e)) last = e.number - 1;
    for (std::uint64_t n = settled + 1; n <= last; ++n)
      if (!sound.contains(n) && !correct(n)) lost.push_back(n);
    return true;
  }

  // Whatever is older than what stands in its places was left behind by an earlier round. The bytes of its
  // entries are looked through, too, and some read like the head of one: addresses and figures, whose check
  // of 0 comes out right.
  void find_entries() {
    const std::uint64_t most = settled + std::uint64_t{2} * header.journal_size / journal_slot;
    for (int h : {0, 1})
      for (std::uint32_t at = 0; half[h].holds(at, sizeof(journal_entry));) {
        const journal_entry e = half[h].head(at);
        const std::uint64_t n = e.number;
        const bool is_new = n > settled && n <= most,
                   has_place = e.place % page_size == 0 && (!e.place || e.sum);
        const bool whole = is_new && has_place && half[h].has_entry(at, n);
        if (whole) sound.try_emplace(n, h, at);
        if (is_new && e.tells_of_kept()) kept = std::max(kept, n - 1 - e.loose);
        at += whole && e.bytes != go_to_other_half ? room_of(e) : journal_slot;
      }
  }

  // Entry n, whose place follows from the one before it.
  bool correct(std::uint64_t n) {
    place p{};
    if (const auto before = sound.find(n - 1); before != sound.end()) {
      p = before->second;
      const journal_entry e = half[p.half].head(p.at);
      p = e.bytes == go_to_other_half ? place{p.half ^ 1, 0} : place{p.half, p.at + room_of(e)};
    } else if (n != settled + 1) {
      return false;
    } else {
      p.half = settled && start.settled[0].last == settled;
    }
    journal_half& in = half[p.half];
    if (!in.holds(p.at, sizeof(journal_entry))) return false;
    // For the check of a head, a wrong length can be made up for by a wrong place. Its bytes tell them apart.
    const auto has_head = [&] { return in.has_head(p.at, n); };
    const auto whole = [&] { return in.has_entry(p.at, n); };
    const auto has_bytes = [&] {
      return whole() && (!in.head(p.at).place || !bytes_elsewhere(in.head(p.at)).empty());
    };
    if (!has_head() && !correct_byte(in, p.at, sizeof(journal_entry), has_bytes) &&
        !correct_byte(in, p.at, sizeof(journal_entry), has_head))
      return false;
    const journal_entry e = in.head(p.at);
    if (!whole()) {
      if (e.place || !in.holds(p.at + sizeof e, e.bytes) || e.bytes > most_tried ||
          !correct_byte(in, p.at + sizeof e, e.bytes, whole)) {
        damaged[n] = p;
        return false;
      }
    }
    corrected.push_back(n);
    sound[n] = p;
    return true;
  }

  template <class Test>
  static bool correct_byte(journal_half& in, std::uint32_t from, std::uint32_t count, Test is_right) {
    for (std::uint32_t at = from; at < from + count; ++at) {
      const std::uint8_t was = in.bytes[at];
      for (int other = 1; other < 256; ++other) {
        in.bytes[at] = static_cast<std::uint8_t>(was ^ other);
        if (is_right()) return true;
      }
      in.bytes[at] = was;
    }
    return false;
  }

  // Of an entry whose bytes don't follow it. None: something else stands there by now.
  std::vector<std::uint8_t> bytes_elsewhere(const journal_entry& e) const {
    if (e.bytes % 8 || e.place + e.bytes > static_cast<DMA>(disk_size(file))) return {};
    std::vector<std::uint8_t> bytes(e.bytes);
    const bool read = disk_read(file, e.place, bytes.data(), e.bytes) == e.bytes;
    return read && sum_of(bytes.data(), e.bytes) == e.sum ? bytes : std::vector<std::uint8_t>{};
  }

  using writer = std::function<bool(DMA at, const std::uint8_t* from, std::uint16_t bytes)>;

  static bool apply(const std::uint8_t* from, std::uint32_t bytes, const writer& write) {
    for (std::uint32_t done = 0; done + sizeof(journal_piece) <= bytes;) {
      journal_piece piece;
      std::memcpy(&piece, from + done, sizeof piece);
      done += sizeof piece;
      const DMA at = DMA{piece.page} * page_size + (piece.at & ~7);
      if (!write(at, from + done, piece.count)) return false;
      done += padded(piece.count);
    }
    return true;
  }

  // After all others have reached the pages.
  void name_lost_records() {
    records.file_size = static_cast<DMA>(disk_size(file));
    records.read_page = [&](std::uint32_t number, std::uint8_t* to) {
      disk_read(file, DMA{number} * page_size, to, page_size);
    };
    for (const auto& [n, p] : damaged) {
      const journal_entry e = half[p.half].head(p.at);
      if (e.place || !half[p.half].holds(p.at + sizeof e, e.bytes)) continue;
      records.add(&half[p.half].bytes[p.at + sizeof e], e.bytes);
    }
  }

  bool apply_all(const writer& write) {
    for (const auto& [n, p] : sound) {
      const journal_entry e = half[p.half].head(p.at);
      if (e.bytes == go_to_other_half) continue;
      const std::vector<std::uint8_t> elsewhere = e.place ? bytes_elsewhere(e) : std::vector<std::uint8_t>{};
      if (e.place && elsewhere.empty()) {
        if (!sound.contains(n + 1)) lost.push_back(n);  // else it stands in its places
        continue;
      }
      if (!apply(e.place ? elsewhere.data() : &half[p.half].bytes[p.at + sizeof e], e.bytes, write))
        return false;
    }
    return true;
  }

  // Changes that are still to reach their places may put it right. Its sum says nothing when one of them is
  // lost.
  bool lacks_header() {
    if (is_sound(stored)) return false;
    file_header now = stored;
    apply_all([&](DMA at, const std::uint8_t* from, std::uint16_t bytes) {
      if (at < sizeof now) std::memcpy(reinterpret_cast<std::uint8_t*>(&now) + at, from, bytes);
      return true;
    });
    return !lost.empty() || !is_sound(now);
  }

  bool write_pages() {
    DMA highest = 0;
    const DMA journal = header.journal;
    const std::uint32_t journal_size = header.journal_size;
    const bool builds_header = lacks_header();
    const bool written = apply_all([&](DMA at, const std::uint8_t* from, std::uint16_t bytes) {
      highest = std::max(highest, at + bytes);
      return disk_write(file, at, from, bytes) == bytes;
    });
    if (!written || disk_read(file, 0, &header, sizeof header) != sizeof header) return false;
    header.journal = journal;
    header.journal_size = journal_size;
    return (!builds_header || build_header(file, header)) && write_header(highest);
  }

  // What a lost change had entered there may be missing. No record may be written over.
  bool write_header(DMA highest) {
    const std::uint64_t known = header.high_water, needed = (highest + page_size - 1) / page_size * page_size;
    header.high_water = std::max(known, needed);
    header.allocated = static_cast<std::uint64_t>(disk_size(file));
    header.sum = sum_of_header(header);
    return disk_write(file, 0, &header, sizeof header) == sizeof header;
  }

  // An empty one. Its numbers begin where no station expects them, so that all read it anew.
  bool write_journal() {
    const std::uint64_t next = last + 1'000'000;
    const std::vector<std::uint8_t> zeros(1 << 20);
    const DMA all = header.journal + 2 * DMA{header.journal_size};
    for (DMA at = header.journal; at < all; at += zeros.size()) {
      const std::size_t count = std::min<DMA>(zeros.size(), all - at);
      if (disk_write(file, at, zeros.data(), count) != static_cast<std::int64_t>(count)) return false;
    }
    const settled_entries before{next - 1, next - 1};
    const journal_entry first{.number = next};
    return disk_write(file, all - journal_slot, &before, sizeof before) == sizeof before &&
           disk_write(file, header.journal, &first, sizeof first) == sizeof first;
  }
};

std::string changes(std::size_t n) { return std::to_string(n) + (n == 1 ? " change" : " changes"); }

void tell_what_is_left(const salvage& found, const tell_fault& tell) {
  const std::size_t whole = found.sound.size() - found.corrected.size();
  tell((changes(whole) + " of the newest " + std::to_string(found.sound.size() + found.lost.size()) +
        " are whole")
           .c_str());
  if (!found.corrected.empty())
    tell((changes(found.corrected.size()) + " had one wrong byte, which can be put right").c_str());
  if (!found.lost.empty())
    tell((changes(found.lost.size()) + " can't be saved: look through what was filed last").c_str());
}

std::string copy_name(const char* path) {
  for (int n = 1;; ++n) {
    const std::string name = std::string(path) + ".damaged" + (n > 1 ? std::to_string(n) : "");
    if (!disk_exists(name.c_str())) return name;
  }
}

// Zeros take no room in the copy.
bool copy_file(disk_file from, const std::string& name) {
  const disk_file to = disk_open(name.c_str(), file_mode::create | file_mode::must_be_new);
  const std::int64_t size = disk_size(from);
  std::vector<std::uint8_t> bytes(1 << 20);
  const std::vector<std::uint8_t> zeros(bytes.size());
  bool done = to != no_file && size >= 0 && disk_resize(to, static_cast<std::uint64_t>(size));
  for (std::int64_t at = 0, count; done && at < size; at += count) {
    count = disk_read(from, static_cast<std::uint64_t>(at), bytes.data(), bytes.size());
    done = count > 0 && (!std::memcmp(bytes.data(), zeros.data(), static_cast<std::size_t>(count)) ||
                         disk_write(to, static_cast<std::uint64_t>(at), bytes.data(),
                                    static_cast<std::size_t>(count)) == count);
  }
  done = done && disk_flush(to);
  disk_close(to);
  if (!done) disk_remove(name.c_str());
  return done;
}

// These two give what is wrong, or null.
const char* hold_alone(disk_file file) {
  if (file == no_file) return "The file can't be written.";
  for (const std::uint64_t key : {settling_key, change_key})
    if (!lock_range(file, lock_position + key, 1, 10'000)) return "Another station holds the file.";
  return nullptr;
}

const char* keep_copy(disk_file file, const char* path, const tell_fault& tell) {
  const std::string copy = copy_name(path);
  if (!copy_file(file, copy))
    return "There is no room for a copy of the file, or it can't be read. It stays as it was.";
  tell(("The damaged file is kept as " + copy).c_str());
  return nullptr;
}
}

bool keep_copy(const char* path, const tell_fault& tell) {
  const disk_file file = disk_open(path, file_mode::database);
  const char* fault = hold_alone(file);
  if (!fault) fault = keep_copy(file, path, tell);
  disk_close(file);
  if (fault) tell(fault);
  return !fault;
}

int check_journal(const char* path, const tell_fault& tell) {
  salvage found;
  found.file = disk_open(path, file_mode::database | file_mode::read_only);
  const bool read = found.file != no_file && found.read();
  disk_close(found.file);
  if (!read) return 0;
  const auto faults = static_cast<int>(found.lost.size() + found.corrected.size());
  const bool has_header = is_sound(found.stored);
  if (faults) tell_what_is_left(found, tell);
  if (!has_header) tell("The first page, which tells where everything lies, can be mended");
  return faults + !has_header;
}

int mend_journal(const char* path, const tell_fault& tell) {
  salvage found;
  found.file = disk_open(path, file_mode::database);
  const auto give_up = [&](const char* why) {
    disk_close(found.file);
    tell(why);
    return 0;
  };
  if (const char* const fault = hold_alone(found.file)) return give_up(fault);
  if (!found.read()) return give_up("The journal can't be read.");
  if (const char* const fault = keep_copy(found.file, path, tell)) return give_up(fault);
  if (!found.lost.empty() || !found.corrected.empty()) tell_what_is_left(found, tell);
  const bool done =
      found.write_pages() && disk_flush(found.file) && found.write_journal() && disk_flush(found.file);
  if (!done) return give_up("The file can't be written. Use the copy.");
  found.name_lost_records();
  disk_close(found.file);
  const int db = kelopen(path);
  for (const auto& [address, r] : found.records.found)
    if (db)
      tell((std::string("not saved, or only as it was before: ") + dadname(db, r.table, false) + " " + r.text)
               .c_str());
  return db;
}

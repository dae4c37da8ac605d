// Opening, closing and growing databases.
#include "databases.h"

#include <cerrno>
#include <utility>

#include "alerts/alerts.h"
#include "check.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "kept_files.h"
#include "platform/drives.h"
#include "platform/main_thread.h"
#include "rightskit/rightskit.h"
#include "slotio/slotio.h"
#include "station/station.h"
#include "store.h"
#include "textops/textops.h"

namespace {
constexpr int path_size = 260, least_size = 2000;

global_record& global = *get_global_record();

// Runs before any file is opened. keldad and kelclose tell by no_file that a slot is closed, so
// zeros left in the slots wouldn't do.
[[maybe_unused]] const bool attached = [] {
  for (database_slot& slot : global.slots) slot.file = no_file;
  return true;
}();

char paths[database_slots][path_size];  // as written: what messages show and what is opened again

// The shared list of names is made with the first name. When it can't be had, the database opens
// all the same, only its name isn't listed.
void keep_name(int slot, const char* path) {
  if (!global.database_names) {
    global.database_names = rctmp();
    current_pws()->lower(flag::keep_locked);
    if (!global.database_names) return;
    global.database_names->owner = nullptr;
  }
  char name[path_size];
  text_upper(text_copy_max(name, path, path_size - 1));
  occ_put_text(global.database_names, 1, slot, name);
}

bool ends_in(const char* path, const char* name) {
  // The length is compared first, since a shorter path would make the comparison start before its
  // beginning.
  const std::size_t all = std::strlen(path), end = std::strlen(name);
  return all >= end && !text_compare_nocase(path + all - end, name);
}

// Drive, folder and file name; what is missing comes from the station's settings. A path from the root is
// whole.
void complete(const char* given, char* path) {
  // "x.dat" gets the base folder and subfolder, "sub/x.dat" only the base folder, and "C:\x.dat"
  // just becomes "C:/x.dat".
  char name[path_size];
  text_replace_char(text_copy_max(name, given, path_size - 1), '\\', '/');
  const bool whole = name[0] == '/' || (name[0] && name[1] == ':');
  std::string all = whole ? "" : global.base_folder;
  if (!whole && !std::strchr(name, '/')) all += global.base_subfolder;
  text_copy_max(path, (all + name).c_str(), path_size - 1);
}

void report_open(const char* path, int why) {
  // complete() copies at most path_size - 1 characters, so a path of exactly that length, 259, is
  // taken for one that was cut.
  const bool is_cut = std::strlen(path) == path_size - 1;
  const char* const advice =
      why == ENOENT && is_cut
          ? "\rIts path is too long. Move the folder further up, or give it a shorter name."
      : why == ENOENT ? "\rThere is no such file. Perhaps its drive isn't connected."
      : why == EACCES ? "\rYou aren't allowed to use this file. Whoever looks after its drive can let you."
                      : "";
  report(alert::error, "CreateFile() failed for %s\rwith error %d%s", path, why, advice);
}

// A station that is alone with a file on this machine lets others in as soon as they knock. One that stands
// still doesn't, and the system opens the file without it after a while.
disk_file open_shared(const char* path, unsigned mode) {
  constexpr std::uint32_t patience = 1500;
  // Without tell_waiting this starts as true: nothing is told, and the loop just sleeps between
  // its tries.
  bool told = !tell_waiting;
  const auto rest = [&] {  // what has been told may stand in a window
    if (told && tell_waiting)
      serve_events(10);
    else
      thread_sleep(1);
  };
  for (const std::uint32_t since = clock_ms();; rest()) {
    const disk_file f = disk_open(path, mode | file_mode::database);
    // Only EWOULDBLOCK is worth another try, and that without limit. Any other failure returns at
    // once, with errno still set for the caller's message.
    if (f != no_file || errno != EWOULDBLOCK) return f;
    if (told || clock_ms() - since < patience) continue;
    tell_waiting(books_are_held);
    told = true;
  }
}

// Tries the path for writing, then for reading only, then the same file name in the alternative
// folder in both ways. `path` is overwritten with the place tried last, so that the caller's
// messages and the slot name the right file. After a failure errno belongs to the last try.
disk_file open_existing(char* path, bool& read_only) {
  for (bool alternative = false;; alternative = true) {
    for (read_only = false;; read_only = true) {
      const disk_file f = open_shared(path, read_only ? file_mode::read_only : 0);
      if (f != no_file) return f;
      if (read_only) break;
    }
    if (alternative || !global.alternative_folder[0]) break;
    // The name must be copied out first, because snprintf writes over the very buffer that it lies
    // in.
    const std::string name = std::strrchr(path, '/') ? std::strrchr(path, '/') + 1 : path;
    std::snprintf(path, path_size, "%s%s", global.alternative_folder, name.c_str());
  }
  return no_file;
}

// A slot is taken as long as its number isn't 0. The two library slots go to files of those names
// alone; a second one of the same name gets an ordinary slot. 0 means that none is free.
int free_slot(const char* path) {
  if (!global.slots[library_slot].number && ends_in(path, "QUORVALD.LIB")) return library_slot;
  if (!global.slots[old_library_slot].number && ends_in(path, "PRAXTON.LIB")) return old_library_slot;
  for (int n = 1; n < temporary_slot; ++n)
    if (!global.slots[n].number) return n;
  return 0;
}

// Whether every position in a header lies inside the file. Random bytes don't.
bool makes_sense(const file_header& h, std::uint64_t size) {
  // The larger of the two, because the file may have been cut short or may have grown without its
  // header saying so. Neither makes the positions wrong.
  const std::uint64_t end = std::max(h.allocated, size);
  // 0 stands for "none". Every other position must be even and lie between first_position and the
  // end.
  auto inside = [&](DMA at) { return !at || (at >= first_position && at < end && !(at & 1)); };
  const bool has_version = *h.version || size <= page_size;  // a page that was lost reads as zeros
  // The lowest bit of high_water is masked out for the test of evenness, so an odd value doesn't
  // condemn the header.
  bool sound = has_version && h.allocated <= last_position + most_record && h.high_water <= end &&
               inside(h.high_water & ~1ull) && inside(h.journal);
  for (DMA at : h.free_chain) sound = sound && inside(at);
  for (int n = 1; n <= most_tables; ++n) sound = sound && inside(h.table_chain[n]);
  for (int n = 1; n <= most_single_records; ++n) sound = sound && inside(h.single_record[n]);
  for (auto& directory : h.dd)
    sound = sound && inside(directory.index.root) && directory.index.key_length <= most_key_bytes;
  return sound;
}

constexpr char damaged_header[] =
    "The header of database %s is damaged.\rNobody can use it before it is mended:\rkelmar --mend %s";

thread_local bool out_of_room = false;
}

// By the file's name: a company may lie in a folder "My.Library".
bool is_library(const char* path) {
  // Without any separator find_last_of gives npos, and adding 1 makes that 0: the whole path is
  // then the name.
  const std::size_t name = std::string_view(path).find_last_of("/\\") + 1;
  return text_find_nocase(path + name, ".LIB") != 0;
}

const char* database_path(int db) { return db > 0 && db < database_slots ? paths[db] : ""; }

const char* network_text() {
  return network_up() ? ", Network connection OK" : ", Network connection failed";
}

bool is_out_of_room() { return out_of_room; }
bool take_out_of_room() { return std::exchange(out_of_room, false); }
void note_out_of_room() { out_of_room = true; }

disk_file get_hdl_number(int db) {
  return db < database_slots ? global.slots[database_number(db)].file : no_file;
}

// Opening ---------------------------------------------------------------------------------------------------

// Of a file that has just been opened. False, after a message: it is no database.
static bool read_header(disk_file f, const char* path, file_header& header) {
  std::int64_t size = disk_size(f);
  if (size < 0 || disk_read(f, 0, &header, sizeof header) < 0) {
    // Kept at once, since network_text() and the report could change errno before it is shown.
    const int why = errno;
    report(alert::failure, "The header of database %s can't be read\rwith error %d%s", path, why,
           network_text());
    return false;
  }
  // One that says how long it was has been cut short.
  if (size < least_size && !header.allocated && disk_resize(f, least_size)) size = least_size;
  // Still too short here means that the header states a length of its own, or that the file
  // couldn't be lengthened. A file of 1200 bytes whose allocated is 0 has just become one of 2000.
  if (size < least_size) {
    report(alert::failure, "Database size error, measured size:%lld: %s", static_cast<long long>(size), path);
    return false;
  }
  const bool sound = makes_sense(header, static_cast<std::uint64_t>(size));
  if (!sound) report(alert::failure, damaged_header, path, path);
  return sound;
}

// Has to come before open_store and is_usable: kelclose, which the latter calls when the database
// is of no use, finds the file through the slot.
static void take_slot(int slot, disk_file f, const char* path) {
  database_slot& s = global.slots[slot];
  text_copy_max(paths[slot], path, path_size - 1);
  keep_name(slot, path);
  s.file = f;
  s.position = 0;
  s.writable = slot <= temporary_slot && !is_library(path);
  s.name_hash = 0;
  // Weighted by place, so that swapped letters count: "ab" gives 97 + 2 * 98 = 293, "ba" gives
  // 292.
  for (int n = 0; path[n]; ++n) s.name_hash += static_cast<std::uint8_t>(path[n]) * (n + 1);
  s.number = static_cast<std::uint16_t>(slot);
}

// With all changes that its journal has. False, after a message: it's closed again. One that was cut short
// can still be read.
static bool is_usable(int slot, disk_file f, const char* path, std::uint64_t allocated) {
  // The header is read again through the view, because the journal may hold a newer one than the
  // file's first bytes. Its allocated then replaces the value passed in. A sum of 0 means that
  // there is none to compare.
  bool readable = false;
  const bool sound = peek(slot, [&](view& v) {
    const file_header* h = v.header();
    readable = h;
    if (h) allocated = h->allocated;
    return h && (!h->sum || h->sum == sum_of_header(*h));
  });
  const std::int64_t size = disk_size(f);
  const bool cut = allocated > static_cast<std::uint64_t>(size);
  const bool lost_changes = has_lost_changes(slot);  // which has been told
  if (cut)
    report(alert::failure, "Database size error, DB size:%llu, measured size:%lld",
           static_cast<unsigned long long>(allocated), static_cast<long long>(size));
  // Lost changes and a cut file have been reported by now, so the messages below are only for what
  // has no explanation yet. `path` is the caller's own buffer and outlives kelclose, which empties
  // the slot's copy.
  if (!sound || lost_changes) {
    kelclose(slot);
    if (!lost_changes && !cut && readable) report(alert::failure, damaged_header, path, path);
    if (!lost_changes && !cut && !readable)
      report(alert::failure, "The header of database %s can't be read", path);
    return false;
  }
  // A cut file that got this far has a sound header. It stays open, but nothing may be written to
  // it any more.
  if (cut)
    never_write(slot);
  else
    clear_doubt(slot);
  return true;
}

// Gives the slot, or 0 after closing whatever was opened. The order matters: the raw header is
// judged before a slot is taken, the store is opened before the journal can be looked into, and
// keldad, which may write, comes only after is_usable has agreed.
int kelopen(const char* given) {
  trace_scope trace(79);
  char path[path_size];
  complete(given, path);
  const int slot = free_slot(path);
  // Noted before opening, so this is the path that was asked for, even when the file is then found
  // in the alternative folder.
  if (slot == library_slot) text_copy_max(global.system_library_path, path, path_size - 1);
  if (slot == old_library_slot) text_copy_max(global.old_library_path, path, path_size - 1);

  bool read_only = false;
  const disk_file f = open_existing(path, read_only);
  if (f == no_file) {
    report_open(path, errno);
    return 0;
  }
  file_header header{};
  if (!slot || !read_header(f, path, header)) {
    disk_close(f);
    return 0;
  }
  take_slot(slot, f, path);
  open_store(slot, f, true, !read_only);
  // is_usable has closed the file and freed the slot by itself, so there is no disk_close here.
  if (!is_usable(slot, f, path, header.allocated)) return 0;
  keldad(slot);
  text_copy_max(global.shared_text(), path, 499);
  if (slot == company_slot && !global.data_drive[0] && path[1] == ':')
    std::snprintf(global.data_drive, sizeof global.data_drive, "%.2s", path);
  database_opened(slot);
  return slot;
}

// Brings a database of the former version up to the current one. Both indexes of the data
// dictionary are built first, since the second one then leads to the table definitions, whose own
// indexes are built one table after another.
static void convert(int slot) {
  PWS* task = current_pws();
  flag_scope loud(task, flag::quiet, false), upgrading(task, flag::menu_or_start);
  // The whole field is written, so the bytes behind the version become zeros.
  char version[10] = {};
  std::memcpy(version, current_version, sizeof current_version);
  change(slot, [&](view& v) { return v.write(offsetof(file_header, version), sizeof version, version); });
  for (int n : {1, 2}) mem_free(ixbuild(slot, 1, nullptr, n, "DD"));
  // Needed after ixbuild and before the loop, which takes the second directory's handle from the
  // slot.
  load_directories(slot);

  mem_block* by_number = global.slots[slot].dd_index[2];
  index_key key = {};
  put_key_number(key, by_number, 1, table_definition);
  for (mlDMA at = ixbest(slot, by_number, key); at; at = ixstep(slot, by_number, key, 1)) {
    std::uint16_t type, number;
    // This key consists of three words of two bytes: the type lies at byte 0, the table's number
    // at byte 4.
    std::memcpy(&type, key, 2);
    std::memcpy(&number, key + 4, 2);
    // The keys are in order of type, so the first other type ends the definitions.
    if (type != table_definition) break;
    record_buffer* definition = rcredlf(slot, at, 1);
    if (!definition) continue;
    const std::string name = occ_text(definition, 1, 1);
    const int indexes = occ_count(definition, 11);
    for (int n = 1; n <= indexes; ++n) mem_free(ixbuild(slot, number, definition, n, name.c_str()));
    // Written only after the last index, since each ixbuild was handed this same definition.
    rcwrtd(slot, definition);
  }
}

// Makes an open slot known to the rest of the program: its directories, the default database, its
// high water and, where writing is allowed, its id and version.
void keldad(int slot) {
  trace_scope trace(67);
  if (slot < 1 || slot >= database_slots || global.slots[slot].file == no_file) return;
  global.slots[slot].number = static_cast<std::uint16_t>(slot);
  load_directories(slot);

  auto make_default = [&] {
    global.default_database = static_cast<std::uint16_t>(slot);
    select_database(slot);
  };
  // A library becomes the default when it is opened while none of its kind is known. The company
  // takes over only from a library, so a default among the ordinary slots stays.
  if (slot == old_library_slot && !global.old_library) {
    global.old_library = old_library_slot;
    make_default();
  }
  if (slot == library_slot && !global.system_library) {
    global.system_library = library_slot;
    make_default();
  }
  if (slot == company_slot && global.default_database >= library_slot) make_default();

  file_header header{};
  const bool there = peek(slot, [&](view& v) { return v.read(0, sizeof header, &header); });
  if (!there) return;
  global.slots[slot].high_water = header.high_water;
  if (slot == old_library_slot) text_copy_max(global.old_library_text, header.text, 9);
  // Everything below writes, so libraries and databases that can only be read are done here.
  if (!global.slots[slot].writable || is_read_only(slot)) return;
  if (!header.id && header.high_water) {
    // 0 means "no id yet". The lowest bit is set so that the id can't be 0 even when the clock's
    // lower 16 bits are.
    const auto id = static_cast<std::uint16_t>(clock_ms() | 1);
    change(slot, [&](view& v) { return v.put(offsetof(file_header, id), id); });
  }
  if (!std::memcmp(header.version, former_version, sizeof former_version)) convert(slot);
}

// The result tells whether the device has kept all changes. The slot is closed and free again in
// either case.
bool kelclose(int slot) {
  trace_scope trace(451);
  if (slot < 1 || slot >= database_slots) {
    report(alert::in_log, "Invalid KELMAR file handle in KELCLOSE");
    return false;
  }
  database_slot& s = global.slots[slot];
  // Taken before the file is tested, so that of two threads closing the same slot the second finds
  // no_file and leaves.
  const lock_scope undisturbed(registry_guard(slot));
  if (s.file == no_file) return false;
  // Store, locks and tables are given up while the handle is still open; disk_close comes after
  // all of them.
  const bool kept = close_store(slot);
  forget_locks(slot);
  drop_tables(slot);
  const disk_file f = std::exchange(s.file, no_file);
  if (global.database_names) occ_put_text(global.database_names, 3, slot, "");
  s.number = 0;
  paths[slot][0] = 0;
  if (slot == library_slot) global.system_library = 0;
  if (slot == old_library_slot) global.old_library = 0;
  disk_close(f);
  if (!kept) report(alert::failure, "The drive has failed to keep the last changes of file %d", slot);
  return kept;
}

// After an error of the network the old handle may be of no use. Its locks are taken again on the new one.
bool reopen_database(int slot, disk_file& file) {
  // The slot's path already names the place where the file was found, so no alternative folder is
  // tried. `file` holds the new handle even when the locks couldn't be moved and the result is
  // false.
  const disk_file fresh = open_shared(paths[slot], is_library(paths[slot]) ? file_mode::read_only : 0);
  if (fresh == no_file) {
    report(alert::error, "The drive with %s can't be reached\r(error %d)", paths[slot], errno);
    return false;
  }
  file = fresh;
  if (move_locks(slot, fresh)) return true;
  report(alert::failure, "Record locking failed, file=%d%s", slot, network_text());
  return false;
}

// New files -------------------------------------------------------------------------------------------------

void report_no_room(const char* path) {
  const int why = errno;
  report(alert::failure, "Error expanding database %s\r%s", path, std::strerror(why));
}

// Its two directories are described; ixbuild makes them.
file_header header_of_new_database() {
  file_header header{};
  header.allocated = 1 << 20;
  header.high_water = first_position;
  std::memcpy(header.version, current_version, sizeof current_version);
  header.id = static_cast<std::uint16_t>(clock_ms() | 1);
  constexpr std::uint16_t name_type =
      segment_type::text | segment_type::keep_blanks | segment_type::each_occurrence;
  // The casts turn -2, -4 and -6 into 65534, 65532 and 65530, as the field is unsigned.
  constexpr stored_segment name{1, name_type, 30, 0},
      words[3] = {{static_cast<std::uint16_t>(-2), segment_type::word, 2, 0},
                  {static_cast<std::uint16_t>(-4), segment_type::word, 2, 0},
                  {static_cast<std::uint16_t>(-6), segment_type::word, 2, 0}};
  // The key lengths are the sums of the segments: 30 for the name and three words of 2 make 36,
  // and the three words alone make 6. They must change together with the segments.
  header.dd[0].index = {1, 1, 0, 0, 36, 0, {name, words[0], words[1], words[2]}};
  header.dd[1].index = {1, 2, 0, 0, 6, 0, {words[0], words[1], words[2]}};
  return header;
}

// A database without anything in it.
bool make_database(const char* path) {
  // An existing file is never overwritten, because of must_be_new. The first 1 MiB is reserved
  // before the header goes in, so a full drive shows now and not with the first record.
  const file_header header = header_of_new_database();
  const disk_file f = disk_open(path, file_mode::create | file_mode::must_be_new);
  if (f == no_file) {
    report_open(path, errno);
    return false;
  }
  const bool made =
      disk_reserve(f, header.allocated) && disk_write(f, 0, &header, sizeof header) == sizeof header;
  // Before disk_close, because the report reads errno. The unfinished file is removed only after
  // it is closed.
  if (!made) report_no_room(path);
  disk_close(f);
  if (!made) disk_remove(path);
  return made;
}

// The work is done under another name, "QUORVALD.new" for "QUORVALD.LIB", and gets its real name
// only when it has been filled and closed without failure. Until then nothing stands at `path`
// that wasn't there before.
bool make_filled_database(const char* path, const std::function<bool(int db)>& fill) {
  std::string making = path;  // without ".LIB": libraries are only read
  making.replace(std::min(making.rfind('.'), making.size()), std::string::npos, ".new");
  // What an earlier attempt left behind would make make_database fail.
  disk_remove(making.c_str());
  if (!make_database(making.c_str())) return false;
  const int db = kelopen(making.c_str());
  bool done = db != 0;
  for (int directory : {1, 2}) {
    mem_block* made = done ? ixbuild(db, 1, nullptr, directory, "DD") : nullptr;
    done = made != nullptr;
    mem_free(made);
  }
  done = done && fill(db);
  // kelclose stands first so that it runs even when filling failed. Its own result counts too, as
  // false means that changes were not kept.
  if (db) done = kelclose(db) && done;
  if (done && disk_rename(making.c_str(), path)) return true;
  disk_remove(making.c_str());
  return false;
}

// Replaces the temporary database by an empty one. The client number in its name keeps stations
// apart that share a folder, and the file vanishes when it is closed.
void make_tmpidx_lib() {
  trace_scope trace(468);
  if (global.slots[temporary_slot].number) kelclose(temporary_slot);
  char name[40], path[path_size];
  std::snprintf(name, sizeof name, "TIX%u.TIX", global.client_number);
  constexpr unsigned mode = file_mode::create | file_mode::truncate | file_mode::delete_on_close;
  std::snprintf(path, sizeof path, "%s%s", temporary_folder().c_str(), name);
  disk_file f = disk_open(path, mode);
  if (f == no_file && global.alternative_folder[0]) {
    std::snprintf(path, sizeof path, "%s%s", global.alternative_folder, name);
    f = disk_open(path, mode);
  }
  file_header header{};
  // Both end at the same place, so there is no free room yet and kelexpand has to provide the
  // first.
  header.allocated = header.high_water = first_position;
  if (f == no_file || disk_write(f, 0, &header, sizeof header) != sizeof header) {
    disk_close(f);
    report(alert::failure, "%s\rTemp index database (tixlib) could not be created", path);
    return;
  }
  database_slot& s = global.slots[temporary_slot];
  s.file = f;
  s.position = 0;
  s.writable = 1;
  s.number = temporary_slot;
  s.high_water = first_position;
  text_copy_max(paths[temporary_slot], path, path_size - 1);
  keep_name(temporary_slot, path);
  // Not shared, unlike the databases that kelopen opens.
  open_store(temporary_slot, f, false, true);
}

// Growing ---------------------------------------------------------------------------------------------------

constexpr char out_of_room_text[] =
    "You are almost out of room on the Varnex drive!\nMAKE MORE SPACE NOW! DON'T CLOSE VARNEX!\n"
    "Minimize Varnex and free as much space as possible\non the drive where Varnex is installed!\n"
    "Delete unneeded large files or other temporary\nfiles. When you have freed as much space as\n"
    "possible, press [Enter]. Consider replacing the\ndrive with a larger one soon.";

// The lack of room is noted twice besides the report: in the running change, if there is one, and
// for this thread, where take_out_of_room() fetches it.
void ask_for_room() {
  report(alert::error, "%s", out_of_room_text);
  if (running_change) running_change->out_of_room = true;
  note_out_of_room();
}

bool tells_of_room(held_alerts& alerts, bool was_asked) {
  // Recognised by the text itself, which is why ask_for_room passes it on whole through "%s". A
  // different wording there would no longer be found here.
  const auto asks = [](const auto& alert) { return alert.second == out_of_room_text; };
  if (std::ranges::none_of(alerts.texts, asks)) return false;
  alerts.texts = {{alert::error, was_asked ? "There is still no room on the drive. Nothing was changed."
                                           : out_of_room_text}};
  return true;
}

// Within the change that needs the room: gives the new size, 0 when there is none. The caller enters it in
// the header. A file longer than its header says was grown by a station that then died.
std::uint64_t kelexpand(int slot, std::uint64_t allocated, std::uint64_t needed) {
  trace_scope trace(80);
  const char* kind = slot == temporary_slot ? "temporary index file"
                     : slot >= library_slot ? "library"
                                            : "database";
  const std::int64_t measured = disk_size(global.slots[slot].file);
  if (measured <= 0) {
    report(alert::failure, "Database file handle for (%d) is invalid", slot);
    return 0;
  }
  const auto size = static_cast<std::uint64_t>(measured);
  // The file has lost its end. Growing it would put empty space where records were, and the loss
  // would no longer show.
  if (allocated > size) {
    report(alert::failure, "Database size error, DB size:%llu, measured size:%llu",
           static_cast<unsigned long long>(allocated), static_cast<unsigned long long>(size));
    return 0;
  }
  // What a previous growth left unused is enough, so nothing is reserved and the header only has
  // to catch up.
  if (size > allocated + needed) return size;
  // An eighth of the present size, between 1 and 100 MiB, plus twice what is needed. With 80 MiB
  // allocated and 1000 bytes needed that is 10,487,760. Each refusal halves it: a small database
  // needing 1000 tries 1,050,576, 525,288, 262,644 and 131,322, then gives up, as 65,661 is below
  // 100,000.
  const std::uint64_t first = std::clamp<std::uint64_t>(allocated / 8, 1 << 20, 100 << 20) + 2 * needed;
  for (std::uint64_t growth = first; growth >= std::max<std::uint64_t>(needed + 100, 100'000); growth /= 2) {
    // Counted from the measured size, not from allocated, and rounded up so that the file ends
    // with a whole page.
    const std::uint64_t grown = (size + growth + page_size - 1) / page_size * page_size;
    if (!disk_reserve(global.slots[slot].file, grown)) continue;
    store_grew(slot);
    if (slot != temporary_slot && global.station_code[0]) {
      char notice[400];
      std::snprintf(notice, sizeof notice,
                    "Expand database, file=%d: %s\rOrig size=%llu, Add bytes=%llu, New size=%llu", slot,
                    database_path(slot), static_cast<unsigned long long>(size),
                    static_cast<unsigned long long>(grown - size), static_cast<unsigned long long>(grown));
      log_line(notice);
    }
    return grown;
  }
  log_line(("Error expanding " + std::string(kind) + ' ' + std::to_string(slot) + ", " + database_path(slot))
               .c_str());
  ask_for_room();
  return 0;
}

// Plain files for the other libraries, and small services.
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "databases.h"
#include "kept_files.h"
#include "keyin/keyin.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

// Files -----------------------------------------------------------------------------------------------------

static std::int64_t positions[0x10000];  // by handle: where the next read or write begins

static std::int64_t* position_of(disk_file f) {
  return f >= 0 && f < static_cast<int>(std::size(positions)) ? &positions[f] : nullptr;
}

disk_file open_file(const char* path, int mode) {
  const bool library = is_library(path) || is_kept_file(path);
  unsigned how = 0;
  if (mode & open_mode::create && !library) how |= file_mode::create | file_mode::truncate;
  if (mode & open_mode::exclusive) how |= file_mode::exclusive;
  if (mode & open_mode::delete_on_close) how |= file_mode::delete_on_close;
  if (mode & open_mode::append) how |= file_mode::append;
  const bool read_only = library || mode & open_mode::read_only;
  disk_file f = disk_open(path, how | (read_only ? file_mode::read_only : 0));
  if (f == no_file && !library && !(how & file_mode::truncate))
    f = disk_open(path, how | (read_only ? 0 : file_mode::read_only));
  if (std::int64_t* at = position_of(f)) *at = 0;
  return f;
}

int read_file(disk_file f, void* to, int bytes) {
  std::int64_t* at = position_of(f);
  const std::int64_t got = at && bytes > 0 ? disk_read(f, *at, to, bytes) : 0;
  if (got <= 0) return 0;
  *at += got;
  return static_cast<int>(got);
}

int write_file(disk_file f, const void* from, int bytes) {
  std::int64_t* at = position_of(f);
  const std::int64_t done = at && bytes > 0 ? disk_write(f, *at, from, bytes) : 0;
  if (done <= 0) return 0;
  *at += done;
  return static_cast<int>(done);
}

std::int64_t lseek_file(disk_file f, std::int64_t offset, int origin) {
  std::int64_t* at = position_of(f);
  if (!at) return -1;
  const std::int64_t from = origin == 0 ? 0 : origin == 1 ? *at : disk_size(f);
  if (from < 0 || from + offset < 0) return -1;
  return *at = from + offset;
}

bool truncate_file(disk_file f) { return lseek_file(f, 0, 0) == 0 && disk_resize(f, 0); }

disk_file dup_file(disk_file f) {
  const disk_file twin = disk_duplicate(f);
  if (!position_of(twin)) return 0;
  *position_of(twin) = *position_of(f);
  return twin;
}

bool close_handle(disk_file f) {
  if (f < 0) return false;
  disk_close(f);
  return true;
}

bool delete_file(const char* path) { return disk_remove(path); }

// One search a thread, from the last name to the first.
static thread_local std::vector<std::string> names_found;

bool find_file(const char* pattern, char* name) {
  names_found = disk_list(pattern);
  std::reverse(names_found.begin(), names_found.end());
  return next_file(name);
}

bool next_file(char* name) {
  *name = 0;
  if (names_found.empty()) return false;
  text_copy_max(name, names_found.back().c_str(), 259);
  names_found.pop_back();
  return true;
}

// Services --------------------------------------------------------------------------------------------------

int CountFields(int db, mlDMA address, record_buffer* r, int* fields, int* items, int* value_fields,
                int* values) {
  record_buffer* own = nullptr;
  if (!r && !(r = own = rcred(db, address))) return 0;
  int counts[4] = {1, 0, 1, 0};
  bool past_end = false;
  for (; occ_text_at(r, counts[0], 0, &past_end), !past_end; ++counts[0])
    counts[1] = std::max(counts[1], occ_count(r, counts[0]));
  for (; occ_value_at(r, counts[2], 0, &past_end), !past_end; ++counts[2])
    counts[3] = std::max(counts[3], occ_count_values(r, counts[2]));
  mem_free(own);

  int* const out[4] = {fields, items, value_fields, values};
  for (int n = 0; n < 4; ++n)
    if (out[n]) *out[n] = counts[n];
  return std::any_of(counts, counts + 4, [](int n) { return n > 1000; }) ? beep(0) : 1000;
}

int ststs(char* text) {
  char typed[30];
  text_upper(text_copy_max(typed, text, 29));
  if (const int other = text_compare(typed, ".ZUR.KYVAO.IRHV?")) return other;
  show_message(message::plain, "Quorvald\xFEwith its record manager,\xFEmade for people who keep books", 7,
               14, "", "");
  delay_ms(3000);
  *text = 0;
  return unhelp();
}

// Exports that older screens name.
void start_delayed_write() {}
void end_delayed_write() {}
void server_report_data() {}

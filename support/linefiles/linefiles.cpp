/*
 * Reads text files line by line for callers that know them by a number. The number is a slot in
 * open_files, which all tasks share: seq_open fills a free one, seq_read moves that file on by one
 * line, and seq_close empties it. Each file keeps its own buffer and place, and the block of the
 * task that opened it, so that close_files_of can close what is still open when the block is
 * released.
 */
#include "linefiles/linefiles.h"

#include "platform/code_page.h"
#include "platform/files.h"
#include "task_blocks.h"
#include "textops/textops.h"

// Nothing but an identity: a file remembers the block of the task that opened it.
struct linefiles_block {
  // Counts openings and isn't lowered by seq_close; it only spares tasks that never opened a file
  // the search through all slots.
  int files_opened;
};

namespace {
constexpr std::size_t longest_line = 1 << 20;  // of a file that isn't a text file

struct text_file {
  disk_file file;
  linefiles_block* owner;
  bool utf8 = false;
  std::uint64_t read_up_to = 0;  // position of the buffer's end in the file
  int at = 0, filled = 0;
  std::string line;
  char buffer[32 * 1024];

  // The next byte to be read: with 32768 bytes filled from the start and `at` at 100 it is 100.
  std::uint64_t position() const { return read_up_to - filled + at; }

  void go_to(std::uint64_t position) {
    read_up_to = position;
    at = filled = 0;
  }

  bool fill() {
    at = 0;
    filled = static_cast<int>(std::max<std::int64_t>(disk_read(file, read_up_to, buffer, sizeof buffer), 0));
    read_up_to += filled;
    return filled > 0;
  }

  // -1 at the end, also at the mark that old programs put there.
  int peek() {
    if (at == filled && !fill()) return -1;
    return buffer[at] == 0x1A ? -1 : buffer[at];
  }

  void rewind() {
    go_to(0);
    fill();
    utf8 = std::string_view(buffer, filled).starts_with("\xEF\xBB\xBF");
    if (utf8) at = 3;
  }

  // Reads the next line into `line`; what would end a text or an item there becomes a blank.
  bool next_line() {
    line.clear();
    int c = peek();
    if (c < 0) return false;
    for (; c >= 0 && c != '\r' && c != '\n'; c = peek()) {
      at++;
      // What goes beyond the limit is still read, but dropped, so the next call begins at a new
      // line.
      if (line.size() < longest_line) line += static_cast<char>(c == 0 || (c == 0xFF && !utf8) ? ' ' : c);
    }
    if (c >= 0) at++;
    // Peeking refills the buffer when needed, so a pair of \r and \n split between two fills still
    // counts as one line end.
    if (c == '\r' && peek() == '\n') at++;
    // In a file without the mark each line is judged by itself.
    if (utf8 || is_utf8(line)) line = from_utf8(line);
    return true;
  }
};

std::atomic<text_file*> open_files[1000];

text_file* file_of(int handle) {
  return handle >= 0 && handle < static_cast<int>(std::size(open_files)) ? open_files[handle].load()
                                                                         : nullptr;
}

void close_files_of(void* block) {
  if (static_cast<linefiles_block*>(block)->files_opened)
    for (int handle = 0; handle < static_cast<int>(std::size(open_files)); handle++)
      if (text_file* file = file_of(handle); file && file->owner == block) seq_close(handle);
}

const bool entered = enter_task_block<&PWS::linefiles_block>(task_block_order::linefiles, ini_G_linefiles,
                                                             {.release = close_files_of, .copied = false});
}

void ini_G_linefiles() { make_task_block<&PWS::linefiles_block>(); }

int file_exists(const char* name) { return name && *name && disk_exists(name); }

int seq_open(const char* name) {
  if (!file_exists(name)) return -1;
  const disk_file disk = disk_open(name, file_mode::read_only);
  if (disk == no_file) return -1;
  ini_G_linefiles();
  linefiles_block* block = current_pws()->linefiles_block;
  auto* file = new text_file{disk, block};
  file->rewind();
  for (int handle = 0; handle < static_cast<int>(std::size(open_files)); handle++) {
    // Set anew for each slot, because a failed exchange writes the file it found there into
    // `none`, and the next comparison would then look for that one.
    text_file* none = nullptr;
    if (!open_files[handle].compare_exchange_strong(none, file)) continue;
    if (block) block->files_opened++;
    return handle;
  }
  disk_close(disk);
  delete file;
  return -1;
}

// An empty line gives 0 and the end -1. `line` gets a text in both cases, also for a handle that
// isn't open.
int seq_read(int handle, char* line, int max) {
  text_file* file = file_of(handle);
  const bool found = file && file->next_line();
  text_copy_list(line, found ? file->line.c_str() : "", max);
  return found ? text_length_list(line) : -1;
}

int seq_close(int handle) {
  if (!file_of(handle)) return 0;
  // Of two calls that close the same handle at once, only one gets the pointer, so the file is
  // deleted once.
  text_file* file = open_files[handle].exchange(nullptr);
  if (!file) return 0;
  disk_close(file->file);
  delete file;
  return 1;
}

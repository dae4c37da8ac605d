/*
 * Holds the one global_record and the task blocks, ready before any code runs, so that other files
 * can bind references to them in their own static initializers. Answers of lookups are kept for
 * each thread, so a reference to one belongs to the calling thread.
 */
#include "global_record.h"
#include "task_blocks.h"

static constinit global_record the_record{};
constinit task_block task_blocks[static_cast<int>(task_block_order::count)]{};

global_record* get_global_record() { return &the_record; }

namespace {
struct thread_answers {
  std::uint64_t lookup_status, ttf_slot;
  std::uint32_t ttf_result;
  bool library_lookup;
  void* file_search;
  char shared_text[500];
};
thread_local constinit thread_answers answers{};
}

std::uint64_t& global_record::lookup_status() { return answers.lookup_status; }
bool& global_record::library_lookup() { return answers.library_lookup; }
char* global_record::shared_text() { return answers.shared_text; }
void*& global_record::file_search() { return answers.file_search; }
std::uint64_t& global_record::ttf_slot() { return answers.ttf_slot; }
std::uint32_t& global_record::ttf_result() { return answers.ttf_result; }

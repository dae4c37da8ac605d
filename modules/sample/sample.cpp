// A small document that is never stored: a number, a customer, and lines with a total. The tests of the
// screen framework work with it, and a new module can begin as its copy.
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "exports.h"
#include "global_record.h"
#include "platform/heaps.h"
#include "prompt_entry.h"
#include "pws.h"
#include "record/record.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

namespace {
struct sample_block {
  int number, quantity, price, amount, total;  // prompts
  int next_number;
  bool changed;  // and not yet filed
};

sample_block& block() {
  PWS* task = current_pws();
  void*& own = task->module_blocks[M_SAMPLE];
  if (!own) own = heap_alloc(task->private_heap, sizeof(sample_block));
  return *static_cast<sample_block*>(own);
}

std::int64_t number_at(int field, int line) { return text_to_int64(occ_text(0, field, line)); }

void put_number(int field, int line, std::int64_t v) {
  char text[24];
  occ_put_text2(0, field, line, v ? int64_to_text(v, text, 23) : "");
}

// Also whenever the cursor enters a field: a line may have been deleted.
int add_up() {
  const sample_block& b = block();
  std::int64_t sum = 0;
  for (int line = occ_count(0, b.amount); line > 0; --line) sum += number_at(b.amount, line);
  put_number(b.total, 1, sum);
  return 0;
}

int blank() {
  sample_block& b = block();
  PWS* task = current_pws();
  b.changed = false;
  rcclr(0);
  put_number(b.number, 1, b.next_number);
  load_defaults(0);
  task->curprompt = b.number;
  task->curline = 1;
  task->raise(flag::jump);
  return 0;
}

int ini() {
  block() = {pmtlbl("NU"), pmtlbl("QO"), pmtlbl("UP"), pmtlbl("AM"), pmtlbl("TO"), 1};
  return blank();
}

// The next document goes on from the number typed.
int number() {
  sample_block& b = block();
  b.next_number = static_cast<int>(text_to_int64(current_pws()->edit_text));
  return 0;
}

// What the user has typed is in the record before any function runs.
int amount() {
  const sample_block& b = block();
  const int line = current_pws()->curline;
  put_number(b.amount, line, number_at(b.quantity, line) * number_at(b.price, line));
  return add_up();
}

int note_change() {
  block().changed = true;
  return 0;
}

int choose() {
  char path[260];
  text_copy_max(path, occ_text(0, pmtlbl("NA"), 1), sizeof path - 1);
  if (choose_file(file_choice::to_write, "TXT", path, sizeof path - 1))
    occ_put_text2(0, pmtlbl("NA"), 1, path);
  return 0;
}

int file() {
  if (ck_required()) return 0;
  ++block().next_number;
  return blank();
}

// Work that a user wants to keep also keeps the program from ending.
int quit() {
  if (block().changed && !ask_yes_no(0, "Abandon your changes")) {
    get_global_record()->shutdown_state = 0;
    return 0;
  }
  popscreen();
  return 0;
}

constexpr module_export exports[] = {
    {1, "ini", ini},       {2, "blank", blank}, {3, "number", number},           {4, "amount", amount},
    {5, "file", file},     {6, "quit", quit},   {7, "note_change", note_change}, {8, "choose_file", choose},
    {9, "add_up", add_up},
};
constexpr module_label labels[] = {{"NU"}, {"NA"}, {"QO"}, {"UP"}, {"AM"}, {"TO"}};
constexpr module_table table{"sample", exports, std::size(exports), labels, std::size(labels)};
}

extern "C" [[gnu::visibility("default")]] const module_table* module_exports() { return &table; }

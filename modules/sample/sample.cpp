// A whole module on the bare framework: a document with a number, a customer and lines, which is filed, found
// again, listed and deleted. Its screen is library/screens/sample.screen, its table
// library/tables/sample.table. The framework's tests work with it, and a new module can begin as its copy.
#include "tables/sample.h"

#include <array>
#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "dataset/dataset.h"
#include "dataset/pick_source.h"
#include "exports.h"
#include "fixed_amount.h"
#include "global_record.h"
#include "record/record.h"
#include "screen/screen.h"
#include "slotio/items.h"
#include "task_blocks.h"

namespace {

// Each open screen has its own.
struct sample_block {
  int number, date, customer, quantity, price, amount, remark,
      total;             // prompts: the fields of record 0, the screen
  record_buffer* filed;  // the document as it was on file when it came onto the screen; null for a new one
  bool changed;          // since then
};
sample_block& block() { return module_block<sample_block>(M_SAMPLE); }

// Texts that are kept as they stand on the screen. Item 0 of a field is all its lines.
struct stored_text {
  int prompt, field;
};
std::array<stored_text, 4> stored(const sample_block& m) {
  return {{{m.customer, sample::text::customer},
           {m.quantity, sample::text::quantity},
           {m.price, sample::text::price},
           {m.remark, sample::text::remark}}};
}

index_cursor by_number() { return {0, sample::table, sample::index::number}; }

std::int64_t number_of(const record_buffer* document) { return fixed_int(document, sample::fixed::number); }

// The lines -------------------------------------------------------------------------------------------------

void put_amount(int prompt, int line, amount cents) {
  if (cents)
    put_number_in(0, prompt, line, cents);
  else
    occ_put_text2(0, prompt, line, "");
}

void price_line(const sample_block& m, int line) {
  put_amount(m.amount, line, scaled_product(number_in(0, m.quantity, line), number_in(0, m.price, line), 1));
}

// Also whenever the cursor enters a field: a line may have been deleted.
int add_up() {
  const sample_block& m = block();
  amount sum = 0;
  for (int line = occ_count(0, m.amount); line > 0; --line) sum += number_in(0, m.amount, line);
  put_amount(m.total, 1, sum);
  return 0;
}

// What the user has typed is in the screen's record before any function runs.
int line_changed() {
  price_line(block(), current_pws()->curline);
  return add_up();
}

// What is on the screen -------------------------------------------------------------------------------------

// A number alone is nothing to keep.
int note_change() {
  if (current_pws()->curprompt != block().number) block().changed = true;
  return 0;
}

bool may_leave() {
  return !block().changed || ask_yes_no(message::caution | message::loses_work, "Abandon your changes");
}

// A filed document, or for address 0 a new one.
int show(mlDMA address) {
  sample_block& m = block();
  rcdmp(m.filed);
  m.filed = rcred(0, address);
  m.changed = false;
  rcclr(0);
  if (m.filed) {
    put_number_in(0, m.number, 1, number_of(m.filed));
    put_day_in(0, m.date, 1, static_cast<std::uint16_t>(fixed_int(m.filed, sample::fixed::day)));
    for (const auto [prompt, field] : stored(m)) occ_put_text(0, prompt, 0, occ_text(m.filed, field, 0));
    for (int line = occ_count(0, m.quantity); line > 0; --line) price_line(m, line);
    add_up();
  } else {
    const record_ptr last(rcred(0, by_number().all().last()));
    put_number_in(0, m.number, 1, number_of(last.get()) + 1);  // without a record, fields read as 0
    load_defaults(0);
  }
  PWS* task = current_pws();
  task->curprompt = m.number;
  task->curline = 1;
  task->raise(flag::jump);
  task->lower(flag::changed);  // what was being typed is gone with the rest
  return 0;
}

int blank() { return may_leave() ? show(0) : 0; }

int ini() {
  block() = {pmtlbl("NU"), pmtlbl("DT"), pmtlbl("NA"), pmtlbl("QO"),
             pmtlbl("UP"), pmtlbl("AM"), pmtlbl("RE"), pmtlbl("TO")};
  return show(0);
}

// Work that the user wants to keep also keeps the program from ending.
int quit() { return may_leave() ? popscreen() : 0; }

// Finding ---------------------------------------------------------------------------------------------------

// A free number becomes the document's.
int number() {
  const mlDMA found = by_number().is(number_in(0, block().number)).first();
  if (!found || !may_leave()) return 0;
  show(found);
  return stop_funcs();  // the key that ended the number, F8 perhaps, wasn't meant for this document
}

// The screen tells which way: sample.browse(P).
int browse() {
  const std::int64_t here = std::max<std::int64_t>(number_in(0, block().number), 1);
  const mlDMA found = *current_pws()->request_text == 'P' ? by_number().from(here - 1).last()
                                                          : by_number().from(here + 1).first();
  return found && may_leave() ? show(found) : 0;
}

int list() {
  const record_ptr index(ixopen(0, dadfil(0, sample::table), sample::index::customer));
  pick_source from{.database = current_database(), .runs = {{index.get()}}, .finds_by = {index.get()}};
  from.rows = [](record_buffer* r, std::vector<pick_row>& rows) {
    rows.push_back(
        {head_of(r)->address, {}, {text_in(r, sample::text::customer), std::to_string(number_of(r))}});
  };
  using namespace pick_format;
  pick_list documents{.column_count = 2,
                      .titles = {"Customer", "Number"},
                      .widths = {280, 80},
                      .formats = {visible | left, visible | right}};
  return picklist_walk(&documents, from) && documents.row_value && may_leave() ? show(documents.row_value)
                                                                               : 0;
}

// Filing ----------------------------------------------------------------------------------------------------

// Nothing is locked while the user types. So only the version that he has seen may be replaced or deleted.
record_ptr lock_filed(const sample_block& m) {
  record_ptr now(rcredl(0, head_of(m.filed)->address));
  if (now && !rccmp(now.get(), m.filed)) return now;
  show_alert(alert::plain, "Somebody else has changed this document meanwhile.");
  return nullptr;
}

// No other station writes during all_or_nothing: the number that is found free stays so.
int file() {
  if (ck_required()) return 0;
  const sample_block& m = block();
  const std::int64_t number = number_in(0, m.number);
  const bool done = all_or_nothing(0, [&] {
    record_ptr r = m.filed ? lock_filed(m) : record_ptr(rcalc(0, dadfil(0, sample::table)));
    if (!r) return false;
    if (const mlDMA other = by_number().is(number).first(); other && other != head_of(r.get())->address) {
      show_alert(alert::plain, "Another document has this number.");
      return false;
    }
    put_fixed_int(r.get(), sample::fixed::number, number);
    put_fixed_int(r.get(), sample::fixed::day, day_in(0, m.date));
    for (const auto [prompt, field] : stored(m)) occ_put_text(r.get(), field, 0, occ_text(0, prompt, 0));
    return rcwrtd(0, r) != 0;
  });
  return done ? show(0) : 0;
}

int delet() {
  const sample_block& m = block();
  if (!m.filed || !ask_yes_no(message::caution | message::loses_work, "Delete this document")) return 0;
  record_ptr r = lock_filed(m);
  return r && rcdel(0, r) ? show(0) : 0;
}

// For the screen GALLERY, which also borrows note_change and quit.
int choose() {
  char path[260];
  text_copy_max(path, occ_text(0, pmtlbl("NA"), 1), sizeof path - 1);
  if (choose_file(file_choice::to_write, "TXT", path, sizeof path - 1))
    occ_put_text2(0, pmtlbl("NA"), 1, path);
  return 0;
}

constexpr module_export exports[] = {
    {1, "ini", ini},
    {2, "blank", blank},
    {3, "number", number},
    {4, "amount", line_changed},
    {5, "file", file},
    {6, "quit", quit},
    {7, "note_change", note_change},
    {8, "choose_file", choose},
    {9, "add_up", add_up},
    {10, "browse", browse},
    {11, "list", list},
    {12, "delet", delet},
};
constexpr module_label labels[] = {{"NU"}, {"DT"}, {"NA"}, {"QO"}, {"UP"}, {"AM"}, {"RE"}, {"TO"}};
constexpr module_table table{"sample", exports, std::size(exports), labels, std::size(labels)};

}

extern "C" [[gnu::visibility("default")]] const module_table* module_exports() { return &table; }

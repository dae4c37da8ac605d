/*
 * Files a document on a second thread, so that the screen can take up the next one if that lasts
 * longer than a moment. may_file_in_background starts the thread, file_in_background hands it a
 * copy of the block, and either end_in_time or, later, settle takes the outcome. Both sides share
 * one background_filing, where `now` tells whose turn it is to change the job, the notes and the
 * outcome. A failed filing that the screen has left stays there with what was typed until
 * bring_back_unfiled puts it on the screen again.
 */
#include "background.h"

#include <optional>
#include <utility>

#include "alerts/alerts.h"
#include "forex/forex.h"
#include "inside.h"
#include "key_codes.h"
#include "keyin/keyin.h"
#include "platform/threads.h"
#include "record/give_record.h"
#include "record/keeping.h"
#include "record/threads_at_work.h"
#include "screen/painter.h"
#include "screen/workspace.h"

namespace {

// Whose turn it is with what lies in background_filing.
enum class stage : int {
  starting,
  resting,  // the screen's
  at_work,  // the thread's
  done,     // the screen's, which looks at the outcome
  ending
};

// The module's block, byte for byte. It holds values and no memory of its own (labels.h), but for the stored
// version, which goes with it.
struct block_copy {
  explicit block_copy(const document_block& b) : bytes(new std::max_align_t[units_of(b)]) { take(b); }
  // Later copies go into the same bytes, so the thread's pointers into them stay good; no later
  // block may be larger than the first.
  void take(const document_block& b) { std::memcpy(bytes.get(), static_cast<const void*>(&b), b.block_size); }
  document_block& get() const { return *reinterpret_cast<document_block*>(bytes.get()); }
  // Rounds up: with units of 16 bytes, a block of 100 takes (100 + 15) / 16 = 7 of them, which is
  // 112 bytes.
  static std::size_t units_of(const document_block& b) {
    return (b.block_size + sizeof(std::max_align_t) - 1) / sizeof(std::max_align_t);
  }
  std::unique_ptr<std::max_align_t[]> bytes;
};

}

struct background_filing {
  explicit background_filing(const document_block& b) : screen(current_pws()), notes(b) {}

  PWS* const screen;
  PWS* thread = nullptr;  // its workspace
  std::atomic<stage> now{stage::starting};
  std::atomic<bool> left{false};  // the screen goes on without it

  block_copy notes;
  std::optional<filing> job;
  bool filed = false, may_be_filed = false, reminded = false;
  mlDMA address = 0;
  std::string number;
  std::vector<std::pair<std::uint32_t, std::string>> told;

  // Of a document that the screen has left: what the user gets back if need be.
  record_ptr typed;
  char currency[sizeof PWS::fx_code] = "";
  bool unfiled = false;

  void pass_on(stage next) {
    // Stored before the wake, or the waiting side would find the old stage and sleep on.
    now = next;
    wake(&now);
  }
};

namespace {

// The thread ------------------------------------------------------------------------------------------------

void file_now(background_filing& w) {
  held_alerts told;
  w.filed = false;
  w.thread->work_record = w.job->screen.get();  // fields without a copy are those of the filing, too
  run_guarded([&] { w.filed = write_filing(*w.job); });
  w.may_be_filed = told_to_look;
  w.thread->work_record = nullptr;
  w.address = w.job->address;
  w.number = w.job->number;
  w.job.reset();
  if (w.filed) forget_stored(w.notes.get());
  w.told = std::exchange(told.texts, {});
}

// The screen may be waiting for keys.
void tell_screen(PWS* screen) {
  screen->raise(flag::back_from_child);
  screen->refresh_pending = true;
  signal_event(screen->key_event);
}

void run_thread(void* given) {
  const in_use kept(static_cast<background_filing*>(given)->screen);  // what it has left goes after `w`
  const std::unique_ptr<background_filing> w(static_cast<background_filing*>(given));
  const document_block& notes = w->notes.get();
  w->thread = current_pws();
  w->thread->task_database = static_cast<std::uint16_t>(notes.database);
  w->thread->module_code = notes.kind->code;
  w->thread->module_blocks[notes.block_slot] = &w->notes.get();
  w->thread->raise(flag::driven);  // nothing of it is seen
  // Last of the setup: thread_of waits for this, and begin then uses `thread`.
  w->pass_on(stage::resting);
  for (;;) {
    wait_until({&w->now, &w->screen->state_flags}, [&] {
      return w->now == stage::at_work || w->now == stage::ending || w->screen->has(flag::ended);
    });
    // Work already given is filed even if the screen has ended; the next round of the loop then
    // leaves.
    if (w->now != stage::at_work) return;
    file_now(*w);
    // Off the list before `done` is told, so whoever sees that stage no longer finds this work
    // there.
    end_work(w.get());
    w->pass_on(stage::done);
    // A screen that sets `left` just after this test is not told here; remind_of_filing makes up
    // for that.
    if (w->left) tell_screen(w->screen);
  }
}

// The screen ------------------------------------------------------------------------------------------------

background_filing* thread_of(document_block& b) {
  if (b.background) return b.background;
  auto made = std::make_unique<background_filing>(b);
  // Once the thread runs, it owns the object and deletes it. If it cannot be started, the object
  // is freed here, and null makes may_file_in_background refuse.
  if (!start_thread("filing", run_thread, made.get())) return nullptr;
  b.background = made.release();
  wait_until(&b.background->now, [&] { return b.background->now != stage::starting; });
  return b.background;
}

void give_stored(document_block& b, PWS* to) {
  for (record_buffer* r : {b.working_record, b.stored_entry, b.stored_tj}) give_record(r, to);
}

std::vector<mlDMA> written_with(const document_block& b) {
  std::vector<mlDMA> all = b.kind->linked ? b.kind->linked(b) : std::vector<mlDMA>();
  if (b.doc_address) all.push_back(b.doc_address);
  return all;
}

// The document with its locks is the thread's from now on.
void begin(document_block& b, background_filing& w) {
  // The copy comes first: the job is built on it, not on `b`, which the screen may blank
  // meanwhile, and it keeps the pointers to the stored version that are cleared in `b` below.
  w.notes.take(b);
  w.job.emplace(begin_filing(w.notes.get()));
  // Listed before the thread gets its turn, so that others can wait for it by address or by
  // number, in capitals as await_filing_of compares it.
  begin_work({&w, b.database, in_capitals(w.job->number), written_with(b)});
  give_stored(b, w.thread);
  b.working_record = b.stored_entry = b.stored_tj = nullptr;
  w.left = w.reminded = false;
  w.pass_on(stage::at_work);
}

void tell_outcome(background_filing& w) {
  held_alerts told;
  told.texts = std::exchange(w.told, {});
}

bool end_in_time(document_block& b, background_filing& w) {
  w.now = stage::resting;
  tell_outcome(w);
  if (w.filed) {
    finish_filing(b, w.address, std::string(w.number));
    return true;
  }
  told_to_look = w.may_be_filed;
  const document_block& notes = w.notes.get();
  // The screen goes on with the same document, so it gets back the stored version that begin took
  // from it.
  b.working_record = notes.working_record;
  b.stored_entry = notes.stored_entry;
  b.stored_tj = notes.stored_tj;
  give_stored(b, w.screen);
  return false;
}

// The series still offers the number of the document that is being filed.
void offer_next_number(document_block& b, const std::string& taken) {
  const field number = prompt_field(b.common.number);
  if (taken.empty() || number.text() != taken) return;
  char next[100];
  text_copy_max(next, taken.c_str(), sizeof next - 1);
  if (next_number_text(next, static_cast<int>(taken.size()))) number.put(next);
}

// Not while the user types there: he may be looking for another document.
void renew_number(const document_block& b) {
  const field number = prompt_field(b.common.number);
  if (b.doc_address || b.number_typed || number.is_current()) return;
  if (const std::string next = next_number(b); !next.empty()) number.put(next);
}

void leave(document_block& b, background_filing& w) {
  // The number, the fields and the currency are taken before go_on_with_blank replaces them.
  const std::string number = prompt_field(b.common.number).text();
  w.typed = copy_of_screen();
  std::memcpy(w.currency, w.screen->fx_code, sizeof w.currency);
  note_filed_number(number);
  if (!b.doc_address || is_last_entered(b)) note_day(b);
  go_on_with_blank(b);
  offer_next_number(b, number);
}

// What has come of a document that the screen has left.
void settle(document_block& b, background_filing& w) {
  w.now = stage::resting;
  current_pws()->pick_list.flags &= ~pick_flag::still_valid;
  tell_outcome(w);
  renew_number(b);
  if (w.filed) {
    w.typed.reset();
    return;
  }
  // From here may_file_in_background refuses until bring_back_unfiled has run, because another
  // filing would overwrite the notes and `typed`.
  w.unfiled = true;
  give_stored(w.notes.get(), w.screen);
  const std::string number = text_in(w.typed.get(), b.common.number);
  // With may_be_filed set, it is not certain that nothing was changed, so the user is not told
  // that.
  if (!w.may_be_filed)
    show_alert(alert::plain, ("Document " + number + " has not been filed. Nothing was changed.").c_str());
}

}

// A filing that is done but not yet settled does not count.
bool is_filing(const document_block& b) { return b.background && b.background->now == stage::at_work; }
bool is_filing(const document_block& b, mlDMA address) {
  return address && is_filing(b) && b.background->notes.get().doc_address == address;
}

bool is_filing(const document_block& b, int prompt, const std::string& text) {
  return is_filing(b) && b.background->typed &&
         list_shares_item(occ_text(b.background->typed.get(), prompt, 1), text.c_str());
}

// Asks for the thread last, so none is started for a document that the other conditions rule out.
// Must have returned true before file_in_background, which uses b.background untested.
bool may_file_in_background(document_block& b) {
  constexpr int print_key = key::shift_f1 + 9;
  const PWS *const task = current_pws(), *const opener = task->parent_pws;
  return b.kind->in_background && b.block_size && !(b.background && b.background->unfiled) && !b.copy_key &&
         !b.stay_key && !b.memorize_key && !b.refile_unasked && !(opener && opener->return_prompt) &&
         !task->has(flag::driven) && !is_scripted() && task->last_key != print_key && !prints_anything(b) &&
         thread_of(b);
}

bool file_in_background(document_block& b) {
  constexpr int patience = 100;  // ms
  background_filing& w = *b.background;
  begin(b, w);
  const auto is_done = [&w] { return w.now == stage::done; };
  {
    const dc_yield painting(w.screen->dc_lock);
    wait_until(&w.now, is_done, patience);
  }
  // Set before the second look: a filing that ends between the two still goes to end_in_time, and
  // the thread's signal then finds nothing left to settle.
  w.left = !is_done();
  if (is_done()) return end_in_time(b, w);
  leave(b, w);
  return true;
}

// Tells the user after a second what is waited for. False: he has given that up.
static bool ends_in_time(const void* word, const std::function<bool()>& is_over, const char* told) {
  constexpr int patience = 1000, look = 100;
  const dc_yield painting(current_pws()->dc_lock);
  if (wait_until(word, is_over, patience)) return true;
  reset_ctrlc();
  show_message(message::about_record, told, 0, 0, "", "Press [F9] or [Esc] to stop trying.");
  bool is_done = false;
  while (!is_done && !ctrlc()) is_done = wait_until(word, is_over, look);
  unhelp();
  return is_done;
}

// Giving up does not leave the filing behind: Esc is pressed in the thread's workspace every 100
// ms until it is done. So a filing under way is settled on return, whether it succeeded or not.
void await_filing(document_block& b, const char* told) {
  constexpr int look = 100;
  background_filing* const w = b.background;
  if (!w || w->now == stage::resting) return;
  const auto is_done = [w] { return w->now == stage::done; };
  if (!ends_in_time(&w->now, is_done, told)) {
    const dc_yield painting(w->screen->dc_lock);
    do w->thread->pressed_keys |= pressed_key::esc;
    while (!wait_until(&w->now, is_done, look));
  }
  settle(b, *w);
}

void await_new_filings() {
  constexpr std::uint32_t patience = 1000;
  // Only the rest of the second is waited for: if work was given 300 ms ago, at most 700 ms, and
  // after 1000 ms nothing.
  const std::uint32_t passed = clock_ms() - work_given_at;
  if (!threads_at_work || passed >= patience) return;
  const dc_yield painting(current_pws()->dc_lock);
  wait_until(
      &threads_at_work, [] { return threads_at_work == 0; }, static_cast<int>(patience - passed));
}

static bool await_those(const std::function<bool(const work_of_thread&)>& are_meant) {
  return ends_in_time(
      &threads_at_work, [&] { return !any_at_work(are_meant); }, "The record is still filing...");
}

void await_filing_of(document_block& b, const std::string& number) {
  if (is_filing(b, b.common.number, number)) return await_filing(b, "The record is still filing...");
  await_those([&, wanted = in_capitals(number)](const work_of_thread& f) {
    return f.database == b.database && f.number == wanted;
  });
}

// False only if the user stops waiting in await_those. The block's own document is settled in
// either case, so that gives true even if its filing failed.
bool await_filing_of(document_block& b, mlDMA address) {
  if (is_filing(b, address)) {
    await_filing(b, "The record is still filing...");
    return true;
  }
  return await_those([&](const work_of_thread& f) {
    return f.database == b.database && std::ranges::count(f.written, address);
  });
}

bool bring_back_unfiled(document_block& b) {
  background_filing* const w = b.background;
  if (!w || !w->unfiled) return false;
  w->unfiled = false;
  // Lets go of the stored version that `b` holds before the copy overwrites the pointers to it.
  forget_stored(b);
  const document_block& notes = w->notes.get();
  const seek_block seek = b.seek;
  const bool stamp = b.void_stamp;
  std::memcpy(static_cast<void*>(&b), &notes, b.block_size);
  b.seek = seek;
  b.void_stamp = stamp;
  b.background = w;
  show_void_stamp(b, notes.void_stamp);
  fx_select(w->currency);
  rccpy(std::exchange(w->typed, nullptr).get(), 0);
  renew_number(b);
  show_mode(b, b.doc_address ? "Change:" : "Add:");
  note_filed_number(prompt_field(b.common.number).text());
  scrndspl(paint::label | paint::data);
  current_pws()->raise(flag::jump);
  return true;
}

// Brings a failed document back only onto an untouched blank; otherwise it stays in the notes
// until bring_back_unfiled is called.
void look_after_filing(document_block& b) {
  if (!b.background || b.background->now != stage::done) return;
  settle(b, *b.background);
  const bool is_free = !b.changed && !b.doc_address && !current_pws()->has(flag::changed);
  if (is_free) bring_back_unfiled(b);
}

// The thread may have told so while the screen was still busy with the key that had filed the document.
void remind_of_filing(document_block& b) {
  background_filing* const w = b.background;
  // `reminded` is set only once the filing is done, so each gets one reminder at most; begin
  // clears it.
  if (w && w->now == stage::done && !std::exchange(w->reminded, true)) tell_screen(w->screen);
}

void end_background(document_block& b) {
  // Taken out of the block first, for the thread deletes the object when it sees `ending`.
  if (background_filing* const w = std::exchange(b.background, nullptr)) w->pass_on(stage::ending);
}

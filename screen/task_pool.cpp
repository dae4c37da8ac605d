#include "task_pool.h"

#include <optional>
#include <utility>
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "interpreter.h"
#include "keyin/key_queue.h"
#include "keyin/key_source.h"
#include "keyin/keyin.h"
#include "platform/main_thread.h"
#include "record/record.h"
#include "runner/runner.h"
#include "screen.h"
#include "station/station.h"
#include "station/tables.h"
#include "textops/textops.h"
#include "workspace.h"

static global_record& global = *get_global_record();

namespace {

struct hand_over {
  opening what;
  std::atomic<PWS*> taken_by{};
};

constexpr int most_threads = std::extent_v<decltype(global_record::pool_events)>;
owner_lock pool_lock;  // guards which thread is idle, and what each is to do next
std::shared_ptr<hand_over> next_work[most_threads];

// A task begins with what its opener has left for it -------------------------------------------------------

void take_place(PWS* task, const opening& o) {
  const PWS* parent = o.parent;
  if (!(o.mode & opened::as_popup)) return;
  std::copy(std::begin(parent->popup_rect), std::end(parent->popup_rect), task->popup_rect);
  task->popup_word = 1;
  take_scale(task, parent->scale_y);
  task->raise(flag::is_popup);
  task->raise(flag::parent_scale);
}

void take_settings(PWS* task, const opening& o) {
  PWS* const parent = o.parent;
  if (!task->task_database) task->task_database = global.default_database ? global.default_database : 1;
  if (parent->take(flag::share_report) || o.mode & opened::same_report)
    task->report_area = parent->report_area;
  if (parent->has(flag::no_warnings)) task->raise(flag::no_warnings);
  if (parent->has(flag::share_background)) task->background_work = parent->background_work.load();
  if (parent->has(flag::hide_amounts)) task->raise(flag::hide_amounts);
  std::memcpy(task->filed_number, parent->filed_number, sizeof task->filed_number);  // what a form prints
  task->release_parent_wait = parent->waiting_for_child.load();
  std::copy_n(parent->handover_args, std::size(task->handover_args), task->handover_args);
  text_copy_max(task->link_rest, parent->link_rest, sizeof task->link_rest - 1);
}

// Its end --------------------------------------------------------------------------------------------------

// A screen may name the one that follows it. An opener that waits opens that itself.
void open_successor(PWS* task) {
  if (!task->take(flag::reopen) || task->has(flag::closed) || global.shutdown_state) return;
  if (!task->release_parent_wait) return screen(opened::by_name | opened::beside, 1, 0, task->request_text);
  PWS* const parent = task->parent_pws;
  text_copy_max(parent->request_text, task->request_text, sizeof parent->request_text - 1);
  parent->raise(flag::reopen);
}

// Where the user goes on after a screen has closed: in what was opened from it; in its opener, or in what
// that has opened since; in an earlier screen of the same opener; further up; where he was last.
PWS* next_to_use(const PWS* task) {
  const auto is_open = [task](const PWS* p) {
    return p && p != task && p->task_window && !p->has(flag::ended);
  };
  for (PWS* p = task->child_pws; p; p = p->child_pws) {
    if (is_open(p)) return p;
    const bool comes_by_itself = p->starting && !p->has(flag::driven);
    if (comes_by_itself) return nullptr;
  }
  PWS* const parent = task->parent_pws;
  if (parent && !parent->at_main_menu) {
    PWS* const last = parent->child_pws;
    if (PWS* p = last == task ? parent : last; is_open(p)) return p;
  }
  for (PWS* p = task->next_pws; p && parent; p = p->next_pws)
    if (p->parent_pws == parent && is_open(p)) return p;
  for (PWS* p = parent; p; p = p->parent_pws)
    if (is_open(p)) return p;
  return is_open(global.home_pws) ? global.home_pws : nullptr;
}

// On the main thread, where windows open too, and before the opener goes on: a screen that opens about now
// must not lose the keyboard to an older one. What was typed after the key that has closed the screen goes
// there.
void activate_next_window(PWS* task) {
  trace_scope trace(644);
  call_on_main([task] {
    const PWS* const front = front_task();  // the window system may have left the keyboard with the opener
    if (front != task && !(task->release_parent_wait && front == task->parent_pws))
      return;  // the user works elsewhere meanwhile
    std::optional<in_use> next;
    if (const lock_scope hold(global.use_count_lock); PWS* const found = next_to_use(task))
      next.emplace(found);
    if (!next) return;
    send_window_command(next->task, window_command::activate);
    hand_on_keys(task, next->task);
  });
}

void end_task(PWS* task) {
  task->raise(flag::ended);
  task_end_hook();
  end_task_program();
  wait_until(&task->repaint_flags, [task] {
    return (!task->has(flag::end_waits) && !task->has(flag::hold)) || global.shutdown_state == 3;
  });
  if (task->help_popup) unhelp();
  end_script(task);
  end_task_databases();
  end_task_locks();
  if (task->task_window && !global.shutdown_state) activate_next_window(task);
  close_task_window(task);
  let_parent_go_on(task);
}

void run_task(hand_over& work) {
  PWS* const task = CreatePWS(work.what.parent);
  const in_use busy(task);
  if (work.what.mode & opened::functions_only) task->raise(flag::driven);  // before it seems to take keys
  take_screen(task, work.what);
  take_place(task, work.what);
  take_settings(task, work.what);
  if (!task->has(flag::driven)) hand_on_keys(work.what.parent, task);
  work.taken_by = task;
  wake(&work.taken_by);

  select_database(task->task_database);
  follow_company_settings();
  run_screen(task);
  run_guarded([&] { open_successor(task); });
  run_guarded([&] { end_task(task); });
  let_parent_go_on(task);  // whatever has failed before
}

// Threads --------------------------------------------------------------------------------------------------

std::shared_ptr<hand_over> work_of(int slot) {
  lock_scope hold(pool_lock);
  return std::exchange(next_work[slot], nullptr);
}

void run_thread(void* argument) {
  const int slot = static_cast<int>(reinterpret_cast<std::intptr_t>(argument));
  event& woken = global.pool_events[slot];
  while (global.shutdown_state != 3) {
    if (const std::shared_ptr<hand_over> work = work_of(slot)) {
      run_task(*work);
      PutPWS(nullptr);
      CleanupPWS();  // before it counts as idle: it may have something to tell, and wait for the user
      lock_scope hold(pool_lock);
      global.pool_idle_flags[slot] = 1;
      ++global.pool_free_count;
      continue;
    }
    wait_until({&woken, &global.shutdown_state},
               [&] { return woken.signalled.exchange(0) || global.shutdown_state == 3; });
  }
  lock_scope hold(pool_lock);
  if (global.pool_idle_flags[slot].exchange(0)) --global.pool_free_count;
  --global.pool_total;
  wake(&global.pool_total);
}

int idle_slot() {
  for (int slot = 0; slot < most_threads; ++slot)
    if (global.pool_idle_flags[slot].exchange(0)) {
      --global.pool_free_count;
      return slot;
    }
  return -1;
}

bool hand_to_thread(const std::shared_ptr<hand_over>& work) {
  lock_scope hold(pool_lock);
  if (const int slot = idle_slot(); slot >= 0) {
    next_work[slot] = work;
    signal_event(global.pool_events[slot]);
    return true;
  }
  const int slot = global.pool_total;
  if (slot >= most_threads) return false;
  next_work[slot] = work;
  if (!start_thread("task", run_thread, reinterpret_cast<void*>(static_cast<std::intptr_t>(slot)))) {
    next_work[slot] = nullptr;
    return false;
  }
  ++global.pool_total;
  return true;
}

}

PWS* start_task(const opening& what) {
  const auto work = std::make_shared<hand_over>();
  work->what = what;
  main_busy(1);
  if (hand_to_thread(work))
    wait_until({&work->taken_by, &global.shutdown_state},
               [&] { return work->taken_by || global.shutdown_state == 3; });
  main_busy(0);
  return work->taken_by;
}

void take_screen(PWS* task, const opening& o) {
  rcdmp(std::exchange(task->screen_record, o.definition));
  o.definition->owner = task;
  o.definition->flags |= block_flag::screen_definition;
  if (task->work_record)
    rcclr(task->work_record);
  else
    task->work_record = rctmp();
  text_copy_max(task->screen_name, o.name.c_str(), sizeof task->screen_name - 1);
  task->screen_mode = static_cast<std::uint16_t>(o.mode);
  task->handover = o.handover;
  task->saved_global_handover = o.purpose;
  task->at_main_menu = !text_compare_nocase(task->screen_name, "MAIN MENU");  // a company's own
  task->starting = true;
}

void run_screen(PWS* task) {
  run_guarded([task] {
    load_screen_mods(task->screen_name);
    scrnexec();
  });
  task->starting = false;  // also when it didn't get that far
  wake(&task->starting);
}

void let_parent_go_on(PWS* task) {
  if (!task->release_parent_wait.exchange(0)) return;
  lock_scope hold(global.use_count_lock);
  PWS* const parent = task->parent_pws;
  if (!parent) return;
  parent->waiting_for_child = 0;
  wake(&parent->waiting_for_child);
  if (parent->own_thread == global.main_thread_id) post_to_main([] {});  // it sleeps among its events
}

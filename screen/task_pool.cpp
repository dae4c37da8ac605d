#include "task_pool.h"

#include <utility>
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "interpreter.h"
#include "keyin/key_source.h"
#include "keyin/keyin.h"
#include "record/record.h"
#include "runner/runner.h"
#include "screen.h"
#include "station/station.h"
#include "textops/textops.h"
#include "workspace.h"

static global_record& global = *get_global_record();

namespace {

struct hand_over {
  opening what;
  std::atomic<bool> taken{false};
};

constexpr int most_threads = std::extent_v<decltype(global_record::pool_events)>;
owner_lock pool_lock;  // guards which thread is idle, and what each is to do next
std::shared_ptr<hand_over> next_work[most_threads];

// A task begins with what its opener has left for it
// -----------------------------------------------------------

void take_definition(PWS* task, const opening& o) {
  task->screen_record = o.definition;
  o.definition->owner = task;
  task->work_record = rctmp();
  text_copy_max(task->screen_name, o.name.c_str(), sizeof task->screen_name - 1);
  task->screen_mode = static_cast<std::uint16_t>(o.mode);
  if (!task->task_database) task->task_database = global.default_database ? global.default_database : 1;
}

void take_place(PWS* task, const opening& o) {
  const PWS* parent = o.parent;
  if (!o.popup) return;
  std::copy(std::begin(parent->popup_rect), std::end(parent->popup_rect), task->popup_rect);
  task->popup_rect_valid = task->popup_word = 1;
  task->window_style = parent->window_style;
  task->scale_x = task->scale_y = parent->scale_y;
  task->raise(flag::is_popup);
  task->raise(flag::parent_scale);
}

void take_settings(PWS* task, const opening& o) {
  PWS* const parent = o.parent;
  if (parent->take(flag::share_report) || o.mode & 0x100) task->report_area = parent->report_area;
  if (parent->inherit_word) task->inherit_word = 1;
  // A screen that the user sees asks for one hidden screen at a time.
  if (parent->task_window ? parent->take(flag::driven) : parent->has(flag::driven)) task->raise(flag::driven);
  if (parent->has(flag::share_background)) task->background_work = parent->background_work.load();
  if (parent->has(flag::hide_amounts)) task->raise(flag::hide_amounts);
  std::memcpy(task->filed_number, parent->filed_number, sizeof task->filed_number);  // what a form prints
  task->release_parent_wait = o.parent_waits;
  if (o.special_right) task->raise(flag::special_right_kept);
  task->handover = o.handover;
  std::copy_n(parent->handover_args, std::size(task->handover_args), task->handover_args);
  text_copy_max(task->link_rest, parent->link_rest, sizeof task->link_rest - 1);
  task->saved_global_handover = o.purpose;
}

// Its end
// -----------------------------------------------------------------------------------------------------

void let_parent_go_on(PWS* task) {
  if (!task->release_parent_wait.exchange(0)) return;
  lock_scope hold(global.use_count_lock);
  if (PWS* parent = task->parent_pws) {
    parent->waiting_for_child = 0;
    wake(&parent->waiting_for_child);
  }
}

// Where the user goes on after a screen has closed: in what was opened from it, in its opener, or in another
// screen of the same opener.
PWS* next_to_use(const PWS* task) {
  for (PWS* p = task->child_pws; p; p = p->child_pws)
    if (p->task_window) return p;
  PWS* const parent = task->parent_pws;
  if (parent && parent->task_window) return parent;
  for (PWS* p = task->next_pws; p && parent; p = p->next_pws)
    if (p->parent_pws == parent && p->task_window) return p;
  for (PWS* p = parent; p; p = p->parent_pws)
    if (p->task_window) return p;
  return nullptr;
}

void activate_next_window(const PWS* task) {
  PWS* next;
  {
    lock_scope hold(global.use_count_lock);
    next = next_to_use(task);
    if (next) ++next->use_count;
  }
  if (!next) return;
  post_window_command(next, window_command::activate);
  lock_scope hold(global.use_count_lock);
  --next->use_count;
}

void end_task(PWS* task) {
  task->raise(flag::ended);
  wake(&task->state_flags);
  task_end_hook();
  end_task_program();
  wait_until(&task->repaint_flags, [task] {
    return (!task->has(flag::end_waits) && !task->has(flag::hold)) || global.shutdown_state == 3;
  });
  if (task->help_popup) unhelp();
  end_script(task);
  end_task_databases();
  end_task_locks();
  const bool had_window = task->task_window;
  close_task_window(task);
  let_parent_go_on(task);
  if (had_window && !global.shutdown_state) activate_next_window(task);
  note_screen_use(1, task);
}

void run_task(hand_over& work) {
  PWS* const task = CreatePWS(work.what.parent);
  const in_use busy(task);
  take_definition(task, work.what);
  take_place(task, work.what);
  take_settings(task, work.what);
  const std::string name = work.what.name;
  work.taken = true;
  wake(&work.taken);

  select_database(task->task_database);
  run_guarded([&] {
    char screen_mods[160] = {};
    load_screen_mods(text_copy_max(screen_mods, name.c_str(), 79));
    scrnexec();
  });
  run_guarded([&] { end_task(task); });
  let_parent_go_on(task);  // whatever has failed before
}

// Threads
// -----------------------------------------------------------------------------------------------------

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

bool start_task(const opening& what) {
  const auto work = std::make_shared<hand_over>();
  work->what = what;
  main_busy(1);
  const bool started = hand_to_thread(work);
  if (started)
    wait_until({&work->taken, &global.shutdown_state},
               [&] { return work->taken || global.shutdown_state == 3; });
  main_busy(0);
  return started;
}

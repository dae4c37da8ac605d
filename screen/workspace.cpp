/*
 * Keeps the list of task workspaces and the binding of threads to them. A new workspace is bound
 * to the thread that makes it, then gets any library blocks, and is listed last; from then on its
 * use count helps to decide whether it may go. Ending takes two steps: under `use_count_lock` it
 * leaves the list and the references to it, and after the lock is released its blocks and its heap
 * are freed. The list and the links between parent and child are changed under that lock.
 */
#include "workspace.h"

#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "keyin/key_queue.h"
#include "platform/heaps.h"
#include "screen.h"
#include "station/station.h"
#include "task_blocks.h"

static global_record& global = *get_global_record();

// Finding and changing the thread's own --------------------------------------------------------------------

static bool exists(const PWS* task) {
  // Compares addresses only and never reads `task`, so a pointer to a freed workspace may be asked
  // about. Callers hold `use_count_lock`, or the answer could be out of date at once.
  for (const PWS* p = global.workspace_list; p; p = p->next_pws)
    if (p == task) return true;
  return false;
}

static void bind(PWS* task) { own_trace.task = own_trace.current = task; }

// Null takes away only the current workspace; the next find_pws puts back the one that the thread
// is bound to.
void PutPWS(PWS* task) {
  trace_scope trace(649);
  if (task)
    bind(task);
  else
    own_trace.current = nullptr;
}

static PWS* create(PWS* parent, std::int16_t users);

// The workspace that a thread got because it had none stays in use until the thread ends, and from the start:
// another thread may sweep as soon as it is listed.
PWS* find_pws() {
  trace_scope trace(650);
  struct own_root {
    PWS* task = nullptr;
    ~own_root() {
      if (task) --task->use_count;
    }
  };
  static thread_local own_root root;

  // The binding comes first, so within a pws_scope the other task's workspace is found. A thread
  // without a binding goes back to its root, and only one without a root gets a new workspace.
  if (PWS* bound = own_trace.task) {
    own_trace.current = bound;
  } else if (root.task) {
    bind(root.task);
  } else {
    root.task = create(nullptr, 1);
  }
  return own_trace.current;
}

pws_scope::pws_scope(PWS* other) : task(nullptr), before(own_trace.task) {
  lock_scope hold(global.use_count_lock);
  if (!exists(other)) return;
  ++other->use_count;
  bind(task = other);
}

// `before` may have been destroyed while the scope lasted. Then the thread is left unbound, and
// its next find_pws falls back on the root.
pws_scope::~pws_scope() {
  if (!task) return;
  lock_scope hold(global.use_count_lock);
  bind(exists(before) ? before : nullptr);
  --task->use_count;
}

in_use::in_use(PWS* p) : task(p) {
  lock_scope hold(global.use_count_lock);
  ++task->use_count;
}

in_use::~in_use() {
  lock_scope hold(global.use_count_lock);
  --task->use_count;
}

bool PWS::await(task_flag f, bool up, int ms) {
  const in_use kept(this);
  const dc_yield rest(current_pws()->dc_lock);
  // The wait also ends when the task has ended, at shutdown state 3, or after `ms`. So the flag is
  // read once more, and false means that it isn't in the wanted state.
  wait_until(
      {&(this->*f.word), &state_flags, &global.shutdown_state},
      [&] { return has(f) == up || has(flag::ended) || global.shutdown_state == 3; }, ms);
  return has(f) == up;
}

int lock_DC(PWS* task) {
  if (holds_lock(task->dc_lock)) return -1;
  if (try_lock(task->dc_lock) == taken::now) return 0;
  return global.shutdown_state ? 0 : 1;
}

// Making one -----------------------------------------------------------------------------------------------

static bool installed(int place) {
  return place != static_cast<int>(task_block_order::grkit) || global.seed_mode & 0x80;
}

static void start_blocks() {
  for (int place = 0; place < static_cast<int>(task_block_order::count); ++place)
    if (task_blocks[place].start && installed(place)) task_blocks[place].start();
}

// A copy owns nothing of its original and goes with the child's heap.
static void copy_blocks(const PWS* parent, PWS* child) {
  for (int place = 0; place < static_cast<int>(task_block_order::count); ++place) {
    const task_block& library = task_blocks[place];
    if (!library.start || !library.copied || !installed(place)) continue;
    const void* original = library.block_of(parent);
    void* copy = original ? heap_alloc(child->private_heap, library.size) : nullptr;
    if (!copy) {
      library.start();
      continue;
    }
    std::memcpy(copy, original, library.size);
    if (library.disown) library.disown(copy);
    library.put_block(child, copy);
  }
}

PWS* CreatePWS(PWS* parent) { return create(parent, 0); }

static PWS* create(PWS* parent, std::int16_t users) {
  trace_scope trace(648);
  if (static_cast<std::int64_t>(global.tick - global.last_sweep) > 60) {
    // The difference becomes 5: enough to pass the limit of 2 in CleanupPWS, too little for
    // another thread to get past the 60 here.
    global.last_sweep = global.tick - 5;
    CleanupPWS();
  }

  auto* task = new PWS;
  task->use_count = users;
  task->private_heap = create_heap();
  // A look at an idle workspace takes one away, so four looks pass it by and the fifth is the
  // first that can end it.
  task->sweep_grace = 4;
  task->own_thread = thread_id();
  task->dc_lock.give_up = &global.shutdown_state;
  constexpr std::uint8_t looks[] = {look::display, look::prompt, look::line, look::current_line};
  for (int n = 0; n < 4; ++n) task->colours[n] = global.colour_blocks[looks[n]];
  bind(task);

  if (parent && parent->task_database < temporary_slot) task->task_database = parent->task_database;
  if (global.init_allowed) {
    if (parent)
      copy_blocks(parent, task);
    else
      start_blocks();
  }

  // Listed only now, when its blocks are in place: from here on sweeps and other threads can find
  // it.
  lock_scope hold(global.use_count_lock);
  task->next_pws = global.workspace_list;
  global.workspace_list = task;
  task->parent_pws = parent;
  if (parent) parent->child_pws = task;
  return task;
}

// Ending them ----------------------------------------------------------------------------------------------

// Takes a workspace out of the list and out of every reference, so that nobody can find it any more.
static void unlink(PWS* task) {
  // The caller holds the lock. Neighbours are joined past the one that goes: in a chain P, T, C
  // the loss of T leaves P with C as its child and C with P as its parent.
  task->raise(flag::being_destroyed);
  if (global.workspace_list == task) global.workspace_list = task->next_pws;
  for (PWS* other = global.workspace_list; other; other = other->next_pws) {
    if (other->next_pws == task) other->next_pws = task->next_pws.load();
    if (other->child_pws == task) other->child_pws = task->child_pws.load();
    if (other->parent_pws == task) other->parent_pws = task->parent_pws.load();
  }
  for (PWS** kept : {&global.font_probe_pws, &global.home_pws, &global.spare_pws_ref})
    if (*kept == task) *kept = nullptr;
}

// Frees an unlinked workspace and all that it owns. What is called here works for it.
static void dismantle(PWS* task) {
  PWS *const bound = own_trace.task, *const current = own_trace.current;
  bind(task);
  release_prompt_tools();
  drop_keys(task);
  for (const task_block& library : task_blocks)
    if (void* block = library.release ? library.block_of(task) : nullptr) library.release(block);
  mem_free_all(task);
  own_trace.task = bound;
  own_trace.current = current;
  trace_forget(task);
  destroy_heap(task->private_heap);
  delete task;
}

int DestroyPWS(PWS* task, PWS*) {
  trace_scope trace(676);
  {
    // Test and removal are one step under the lock, so of two callers only one gets to dismantle
    // it.
    lock_scope hold(global.use_count_lock);
    if (!exists(task)) return 0;
    if (task->use_count > 0) return 1;
    unlink(task);
  }
  dismantle(task);
  return 1;
}

// One look at a workspace, under the lock. True when its time has come.
static bool sweep(PWS* task) {
  if (task->use_count > 0) return false;
  if (PWS* parent = task->parent_pws) {
    // A parent that has since opened another child no longer points here, and then doesn't hold
    // this one back.
    if (parent->child_pws == task) {
      if (parent->use_count > 0) return false;  // it may still read what its child left
      parent->child_pws = nullptr;
    }
    task->parent_pws = nullptr;
  }
  if (!exists(task->child_pws)) task->child_pws = nullptr;
  const int state = global.shutdown_state;
  // A shutdown state other than 0 and 3 ends nothing, though the grace still runs down. A child or
  // a window keeps an idle workspace for as long as it's there.
  if (task->sweep_grace <= 0 && !task->child_pws && !task->task_window && (state == 0 || state == 3) &&
      task != global.protected_pws)
    return true;
  if (task->sweep_grace > 0) --task->sweep_grace;
  return false;
}

void CleanupPWS() {
  trace_scope trace(643);
  static std::atomic<PWS*> reported_use{};
  static std::atomic<bool> reported_count{};
  if (static_cast<std::int64_t>(global.tick - global.last_sweep) <= 2) return;
  global.last_sweep = global.tick.load();

  std::vector<PWS*> ended;
  bool overused = false, crowded = false;
  {
    lock_scope hold(global.use_count_lock);
    // Further rounds run only while it's crowded and `sweep_again` is set. Each uses up grace, so
    // that idle workspaces can go within this one call.
    for (int round = 0; round < 10; ++round) {
      global.pws_count = 0;
      int at_work = 0;
      for (PWS *task = global.workspace_list, *next; task; task = next) {
        next = task->next_pws;
        const bool on_its_way_out = task->sweep_grace > 0;
        if (sweep(task)) {
          unlink(task);
          ended.push_back(task);
          continue;
        }
        ++global.pws_count;
        at_work += task->use_count > 0 || !on_its_way_out;
        if (task->use_count > 100 && reported_use.exchange(task) != task) overused = true;
      }
      crowded = at_work > 100 && !global.shutdown_state;  // while the user leaves, idle ones stay
      if (!crowded || !(global.global_flags & state_bit::sweep_again)) break;
    }
  }
  for (PWS* task : ended) {
    forget_pws(task);
    dismantle(task);
  }

  // The alert on use isn't repeated while the same workspace is the last one reported; the one on
  // crowding comes once in a program run.
  if (overused) show_alert(alert::failure, "PWS use count >100");
  if (crowded && !reported_count.exchange(true))
    show_alert(alert::failure, "More than 100 active PWS structs. Exit Varnex now.");
}

/*
 * Checks the life of a workspace: how a thread gets one and is bound to another, when a sweep or
 * DestroyPWS takes it away, and what goes with it. Most cases run on a new thread, because the
 * binding belongs to the thread. The list, the tick, the shutdown state and the table of blocks
 * belong to the process, so a case that changes the state or the table puts it back for the next.
 */
#include "screen/workspace.h"
#include <gtest/gtest.h>
#include <thread>
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "task_blocks.h"

static global_record& global = *get_global_record();

// On a thread of its own, so that each case starts unbound.
static void on_new_thread(const std::function<void()>& body) { std::thread(body).join(); }

// The lock keeps the list still while it is walked. The task is compared but not followed, so this
// may be asked about one that has been destroyed.
static bool listed(const PWS* task) {
  lock_scope hold(global.use_count_lock);
  for (const PWS* p = global.workspace_list; p; p = p->next_pws)
    if (p == task) return true;
  return false;
}

static void sweep() {
  // CleanupPWS does nothing when it comes too soon after the last one, so the tick has to move on
  // first.
  global.tick += 3;
  CleanupPWS();
}

TEST(workspace, a_thread_keeps_the_one_it_got_at_its_first_call) {
  PWS* const own = current_pws();
  EXPECT_EQ(current_pws(), own);
  on_new_thread([&] {
    PWS* const other = current_pws();
    EXPECT_NE(other, own);
    // This undoes the binding, but the thread still remembers its own workspace, and the next
    // current_pws binds it again.
    PutPWS(nullptr);
    EXPECT_EQ(own_trace.current, nullptr);
    EXPECT_EQ(current_pws(), other);
    for (int n = 0; n < 10; ++n) sweep();  // used by its thread, however idle it looks
    EXPECT_EQ(current_pws(), other);
    EXPECT_TRUE(listed(other));
  });
  EXPECT_EQ(current_pws(), own);
}

TEST(workspace, an_idle_one_survives_four_sweeps) {
  on_new_thread([] {
    PWS* const own = current_pws();
    PWS* const task = CreatePWS(nullptr);
    EXPECT_EQ(current_pws(), task);
    // A use count above zero holds off the sweeps, and the ten made meanwhile don't shorten the
    // four that it survives once idle.
    ++task->use_count;
    for (int n = 0; n < 10; ++n) sweep();
    --task->use_count;
    for (int n = 0; n < 4; ++n) sweep();
    CleanupPWS();  // too soon after the last
    ASSERT_TRUE(listed(task));
    sweep();
    EXPECT_FALSE(listed(task));
    // The swept workspace was the current one, so the thread falls back to its own.
    EXPECT_EQ(current_pws(), own);
  });
}

TEST(workspace, what_a_sweep_leaves_alone) {
  on_new_thread([] {
    PWS* const parent = CreatePWS(nullptr);
    PWS* const child = CreatePWS(parent);
    // Without grace an idle workspace goes at the next sweep, so each check below needs a single
    // one.
    parent->sweep_grace = child->sweep_grace = 0;
    PutPWS(nullptr);

    ++parent->use_count;  // the parent still reads what its child left
    sweep();
    EXPECT_TRUE(listed(child));
    EXPECT_EQ(parent->child_pws, child);
    --parent->use_count;

    global.protected_pws = child;
    sweep();
    EXPECT_TRUE(listed(child));
    // The parent is idle now and goes, and its child must not keep a link to it.
    EXPECT_EQ(child->parent_pws, nullptr);
    EXPECT_FALSE(listed(parent));
    global.protected_pws = nullptr;

    // The address is made up: a sweep asks whether there is a window and doesn't look into it.
    child->task_window = reinterpret_cast<window*>(64);
    sweep();
    EXPECT_TRUE(listed(child));
    child->task_window = nullptr;

    // In state 1 a sweep removes nothing; in state 3 it works again, and clears home_pws when that
    // workspace goes.
    global.shutdown_state = 1;
    sweep();
    EXPECT_TRUE(listed(child));
    global.shutdown_state = 3;
    global.home_pws = child;
    sweep();
    EXPECT_FALSE(listed(child));
    EXPECT_EQ(global.home_pws, nullptr);
    global.shutdown_state = 0;
  });
}

TEST(workspace, only_those_at_work_are_a_crowd) {
  on_new_thread([] {
    std::vector<PWS*> tasks;
    for (int n = 0; n < 101; ++n) {
      tasks.push_back(CreatePWS(nullptr));
      tasks.back()->sweep_grace = 1;
    }
    // Throws away messages left by earlier cases, so that the counts below are of this one.
    take_shown();
    // Uses up the grace of 1. The sweep in state 1 then leaves all 101 in place, so they are still
    // there to be counted as busy.
    sweep();
    global.shutdown_state = 1;
    sweep();
    global.shutdown_state = 0;
    EXPECT_TRUE(take_shown().empty());
    // With all of them in use the sweep reports the crowd, in one message rather than one for each
    // task.
    for (PWS* task : tasks) ++task->use_count;
    sweep();
    EXPECT_EQ(take_shown().size(), 1u);
    for (PWS* task : tasks) --task->use_count;
    sweep();
    EXPECT_FALSE(listed(tasks[0]));
  });
}

TEST(workspace, takes_its_memory_blocks_along_and_leaves_those_of_others) {
  on_new_thread([] {
    PWS* const own = current_pws();
    mem_block* const of_own = mem_alloc(10);
    PWS* const task = CreatePWS(nullptr);
    mem_block *const of_task = mem_alloc(10), *const handed_over = mem_alloc(10),
                     *const shared = mem_alloc(10);
    EXPECT_EQ(of_task->owner, task);
    handed_over->owner = own;
    shared->owner = nullptr;
    ++task->use_count;
    // A workspace in use is known, hence 1, but it stays in the list. Once its count is back to
    // zero the same call removes it, and a further call finds nothing and returns 0.
    EXPECT_EQ(DestroyPWS(task), 1);
    EXPECT_TRUE(listed(task));
    --task->use_count;
    EXPECT_EQ(DestroyPWS(task), 1);
    EXPECT_EQ(DestroyPWS(task), 0);
    EXPECT_EQ(current_pws(), own);
    EXPECT_FALSE(is_valid(of_task));
    // These three outlive the task, by belonging to another workspace or to none, so the test has
    // to free them.
    for (mem_block* b : {of_own, handed_over, shared}) {
      EXPECT_TRUE(is_valid(b));
      mem_free(b);
    }
  });
}

TEST(workspace, destroying_one_links_its_parent_and_its_child) {
  on_new_thread([] {
    PWS* const parent = CreatePWS(nullptr);
    PWS* const middle = CreatePWS(parent);
    PWS* const child = CreatePWS(middle);
    EXPECT_EQ(DestroyPWS(middle), 1);
    EXPECT_EQ(parent->child_pws, child);
    EXPECT_EQ(child->parent_pws, parent);
  });
}

// Stands in for a library with a block.
struct linefiles_block {
  int setting, owned;
};
struct postings_block {
  int setting, owned;
};
static int released;

TEST(workspace, a_child_gets_copies_of_its_parents_blocks) {
  // The table serves the whole process, so the two entries are kept here and put back at the end.
  const task_block before[] = {task_blocks[int(task_block_order::linefiles)],
                               task_blocks[int(task_block_order::postings)]};
  // A copy still holds what its original owns; disown clears that, so that it isn't released
  // twice. Here owned goes from 8 to 0 while setting stays 7.
  enter_task_block<&PWS::postings_block>(
      task_block_order::postings, [] { make_task_block<&PWS::postings_block>(); },
      {.disown = [](void* copy) { static_cast<postings_block*>(copy)->owned = 0; }});
  enter_task_block<&PWS::linefiles_block>(
      task_block_order::linefiles, [] { make_task_block<&PWS::linefiles_block>(); },
      {.release = [](void* block) { released += static_cast<linefiles_block*>(block)->owned; },
       .copied = false});
  on_new_thread([] {
    PWS* const parent = CreatePWS(nullptr);
    ASSERT_TRUE(parent->postings_block && parent->linefiles_block);
    *parent->postings_block = {7, 8};
    parent->linefiles_block->owned = 5;
    parent->task_database = 3;

    PWS* const child = CreatePWS(parent);
    ASSERT_TRUE(child->postings_block);
    EXPECT_NE(child->postings_block, parent->postings_block);
    EXPECT_EQ(child->postings_block->setting, 7);
    EXPECT_EQ(child->postings_block->owned, 0);
    EXPECT_EQ(child->linefiles_block, nullptr);
    EXPECT_EQ(child->task_database, 3);

    // A number in the temporary slot isn't passed on, unlike the 3 above. With no block in the
    // parent to copy, the child gets a newly made one.
    parent->task_database = temporary_slot;
    parent->postings_block = nullptr;
    PWS* const second = CreatePWS(parent);
    EXPECT_EQ(second->task_database, 0);
    ASSERT_TRUE(second->postings_block);
    EXPECT_EQ(second->postings_block->setting, 0);

    // While this is 0 no block is made, with or without a parent.
    global.init_allowed = 0;
    EXPECT_EQ(CreatePWS(parent)->postings_block, nullptr);
    EXPECT_EQ(CreatePWS(nullptr)->postings_block, nullptr);
    global.init_allowed = 1;

    EXPECT_EQ(DestroyPWS(parent), 1);
    EXPECT_EQ(released, 5);
  });
  task_blocks[int(task_block_order::linefiles)] = before[0];
  task_blocks[int(task_block_order::postings)] = before[1];
}

TEST(workspace, a_thread_works_for_another_task_and_comes_back) {
  PWS* const own = current_pws();
  on_new_thread([&] {
    PWS* const mine = current_pws();
    const int before = own->use_count;
    {
      // For as long as it lives the scope binds the thread to the other task and raises its use
      // count, which keeps sweeps away from it.
      pws_scope as(own);
      EXPECT_EQ(as.task, own);
      EXPECT_EQ(current_pws(), own);
      EXPECT_EQ(own->use_count, before + 1);
    }
    EXPECT_EQ(own->use_count, before);
    EXPECT_EQ(current_pws(), mine);

    PWS* const gone = CreatePWS(nullptr);
    PutPWS(mine);
    DestroyPWS(gone);
    // The pointer leads to a destroyed workspace. The scope notices, leaves task null and keeps
    // the thread where it was.
    pws_scope as(gone);
    EXPECT_EQ(as.task, nullptr);
    EXPECT_EQ(current_pws(), mine);
  });
}

TEST(workspace, the_drawing_lock_tells_who_has_it) {
  PWS* const task = current_pws();
  EXPECT_EQ(lock_DC(task), 0);
  // 0 means taken just now, -1 that this thread has it already, and 1 that another has it. The
  // second call adds no further hold, so the one release below is enough.
  EXPECT_EQ(lock_DC(task), -1);
  on_new_thread([&] {
    EXPECT_EQ(lock_DC(task), 1);
    global.shutdown_state = 1;
    EXPECT_EQ(lock_DC(task), 0);
    // During shutdown the 0 doesn't mean that the lock was taken. A release from a thread that
    // doesn't hold it changes nothing, as the 1 below shows.
    release_lock(task->dc_lock);  // not taken
    global.shutdown_state = 0;
    EXPECT_EQ(lock_DC(task), 1);
  });
  release_lock(task->dc_lock);
  on_new_thread([&] {
    EXPECT_EQ(lock_DC(task), 0);
    release_lock(task->dc_lock);
  });
}

TEST(workspace, threads_come_and_go_while_others_sweep) {
  std::vector<std::thread> threads;
  for (int t = 0; t < 4; ++t)
    threads.emplace_back([] {
      for (int n = 0; n < 200; ++n) {
        on_new_thread([] {
          PWS* const own = current_pws();
          PWS* const child = CreatePWS(own);
          // Any of the four sweeping threads may now take the child, with the block allocated
          // below, while own must stay as long as its thread runs.
          child->sweep_grace = 0;
          mem_alloc(100);
          PutPWS(own);
          sweep();
          EXPECT_EQ(current_pws(), own);
          EXPECT_TRUE(listed(own));
        });
      }
    });
  for (auto& t : threads) t.join();
}

// What modules and libraries keep for each task. Nothing that belongs to one open screen may be a static
// variable: the same module runs in several tasks at once.
//
//   voucher_block& m = module_block<voucher_block>(M_SAMPLE);
#pragma once
#include <new>
#include "platform/heaps.h"
#include "pws.h"

// A module's block for the calling task: made, zeroed, at the first call; it goes with the task. So do the
// records and memory blocks that it points to. A screen opened from this one has its own, and finds this one
// in parent_pws->module_blocks.
template <class block>
block& module_block(module_slot slot) {
  static_assert(std::is_trivially_destructible_v<block>, "no destructor runs");
  PWS* const task = current_pws();
  void*& kept = task->module_blocks[slot];
  if (!kept) {
    void* const room = heap_alloc(task->private_heap, sizeof(block));
    if (!room) throw std::bad_alloc();
    kept = new (room) block{};
  }
  return *static_cast<block*>(kept);
}

// The rest is for libraries. Each enters its block once, when it is loaded; CreatePWS walks the table in the
// order below. A root workspace gets its blocks from `start`, a child copies of its parent's.
//
//   static const bool entered = enter_task_block<&PWS::alerts_block>(task_block_order::alerts, ini_G_alerts);
enum class task_block_order {
  dataset,
  get,
  keyin,
  keytrees,
  printers,
  record,
  linefiles,
  postings,
  ledger,
  alerts,
  grkit,
  statements,
  count
};

struct task_block {
  void (*start)();  // makes the block on the task's private heap when the slot is empty
  void* (*block_of)(const PWS*);
  void (*put_block)(PWS*, void*);
  std::size_t size;
  void (*disown)(void* copy);    // clears what a child's copy must not own
  void (*release)(void* block);  // gives back what the block owns beside memory blocks, before it goes
  bool copied;                   // into a child; else the child makes its own at first use
};

extern task_block task_blocks[static_cast<int>(task_block_order::count)];  // in rootrec

struct task_block_options {
  void (*disown)(void* copy) = nullptr;
  void (*release)(void* block) = nullptr;
  bool copied = true;
};

template <class T>
struct pointed_to;
template <class T>
struct pointed_to<T * PWS::*> {
  using type = T;
};

template <auto member>
bool enter_task_block(task_block_order place, void (*start)(), task_block_options options = {}) {
  using block = typename pointed_to<decltype(member)>::type;
  static_assert(std::is_trivially_copyable_v<block>, "blocks are copied byte for byte, no destructor runs");
  task_blocks[static_cast<int>(place)] = {start,
                                          [](const PWS* p) -> void* { return p->*member; },
                                          [](PWS* p, void* b) { p->*member = static_cast<block*>(b); },
                                          sizeof(block),
                                          options.disown,
                                          options.release,
                                          options.copied};
  return true;
}

// The usual `start`: a zeroed block in the calling task's slot. True when it was made just now.
template <auto member>
bool make_task_block() {
  PWS* task = current_pws();
  if (task->*member) return false;
  using block = typename pointed_to<decltype(member)>::type;
  return (task->*member = static_cast<block*>(heap_alloc(task->private_heap, sizeof(block))));
}

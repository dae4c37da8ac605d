// The blocks that each library keeps for every task.
//
// A library enters its block once, when it is loaded; CreatePWS walks the table in the order below. A root
// workspace gets its blocks from `start`, a child copies of its parent's.
//
//   static const bool entered = enter_task_block<&PWS::alerts_block>(task_block_order::alerts, ini_G_alerts);
#pragma once
#include "pws.h"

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
  count
};

struct task_block {
  void (*start)();  // makes the block when the slot is empty
  void* (*block_of)(const PWS*);
  void (*put_block)(PWS*, void*);
  std::size_t size;
  void (*disown)(void* copy);  // clears what a copy must not own; null: nothing
  bool copied;                 // into a child; else `start` runs there too, on first use
};

extern task_block task_blocks[static_cast<int>(task_block_order::count)];  // in rootrec

template <class T>
struct pointed_to;
template <class T>
struct pointed_to<T * PWS::*> {
  using type = T;
};

template <auto member>
bool enter_task_block(task_block_order place, void (*start)(), void (*disown)(void*) = nullptr,
                      bool copied = true) {
  using block = typename pointed_to<decltype(member)>::type;
  task_blocks[static_cast<int>(place)] = {start,
                                          [](const PWS* p) -> void* { return p->*member; },
                                          [](PWS* p, void* b) { p->*member = static_cast<block*>(b); },
                                          sizeof(block),
                                          disown,
                                          copied};
  return true;
}

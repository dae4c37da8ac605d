/*
 * Makes the task's ledger_block, and enters its maker at program start under
 * task_block_order::ledger.
 */
#include "ledger.h"
#include "task_blocks.h"

struct ledger_block {
  std::uint64_t words[8];
};

void ini_G_ledger() { make_task_block<&PWS::ledger_block>(); }
[[maybe_unused]] static const bool entered =
    enter_task_block<&PWS::ledger_block>(task_block_order::ledger, ini_G_ledger);

// The settings that a task prints with.
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "printers.h"
#include "record/record.h"
#include "task_blocks.h"

void ini_G_printers() {
  if (!make_task_block<&PWS::printers_block>()) return;
  register_version("14.1(B)", "PRINTERS");
  if (get_global_record()->printer_record_at_start) current_pws()->printers_block->notes = rctmp();
}

static const bool entered = enter_task_block<&PWS::printers_block>(
    task_block_order::printers, ini_G_printers, {.disown = [](void* copy) {
      auto* block = static_cast<printers_block*>(copy);
      block->information = nullptr;
      block->notes = nullptr;
    }});

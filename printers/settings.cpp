// The settings that a task prints with.
#include "alerts/alerts.h"
#include "printers.h"
#include "task_blocks.h"

void ini_G_printers() {
  if (make_task_block<&PWS::printers_block>()) register_version("14.1(B)", "PRINTERS");
}

printers_block& task_printer_block() {
  ini_G_printers();
  return *current_pws()->printers_block;
}

static const bool entered =
    enter_task_block<&PWS::printers_block>(task_block_order::printers, ini_G_printers);

// Printers: what is known of them, and the settings that a task prints with.
#pragma once
#include "mem_block.h"

struct printers_block {
  mem_block* information;  // of the printers that the system knows; a child task has none of its own
  record_buffer* notes;
  std::uint16_t width_step, weight_step;  // of printed letters, 1 to 9; 5 is normal, 0 not chosen yet
};

void ini_G_printers();

// Tips for the rows of a directory. For each kind of record there is an export "get_KIND_tooltip", which
// shows the tip of the record in the task's block.
#pragma once
#include "pws.h"

struct hover_block {
  std::uint64_t record;  // address of the record under the mouse
};

void ini_G_hovertext();  // makes the block when the task has none

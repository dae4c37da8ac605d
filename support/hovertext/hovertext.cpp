#include "hovertext.h"
#include "task_blocks.h"

void ini_G_hovertext() { make_task_block<&PWS::hover_block>(); }

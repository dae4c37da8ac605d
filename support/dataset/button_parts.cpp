// The part of a button that the mouse is on.
#include "button_entry.h"
#include "dataset.h"
#include "screen/screen.h"

void hot_prompt_hook(button_entry* button, const colour_block* colours, int part) {
  if (part < 1 || part > button->lines()) return;
  prompt_descriptor row = button->box_of(part);
  row.normal_look = row.current_look = 0;
  colour_block ground = *colours;
  ground.lower = ground.upper = ground.fill;
  DisplayPrompt(0, &row, &ground, "", first_button, 0);
}

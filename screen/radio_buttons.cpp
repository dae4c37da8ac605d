// Of the radio buttons that follow each other on a screen one is marked. What they hold is their picture.
#include "mouse.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

constexpr const char *marked = "{{b=radio_black}}", *clear = "{{b=radio_clear}}";

static bool is_radio(const PWS* task, int n) {
  return n > 0 && n <= task->maxprompt && text_find_nocase(occ_text(0, n, 1), "b=radio_");
}

// The module's own functions find it in hot_prompt, also when the keyboard has chosen it.
int choose_radio() {
  PWS* const task = current_pws();
  const int chosen = task->hot_prompt = task->curprompt;
  int first = chosen;
  while (is_radio(task, first - 1)) --first;
  for (int n = first; n == chosen || is_radio(task, n); ++n)
    occ_put_text2(0, n, 1, n == chosen ? marked : clear);
  text_copy_max(task->edit_text, marked, sizeof task->edit_text - 1);
  task->raise(flag::jump);  // the cursor stays
  return 0;
}

// What the screen framework itself asks of the prompts; modules find theirs in screen.h.
#pragma once
#include "prompt_entry.h"
#include "screen.h"

void fit_prompts();  // to the zoom as it is now
// For an entry that was read anew: what functions have hidden, shown or moved to another page stays so.
void keep_presence(prompt_entry&, const prompt_entry& was);
// Only a function or the definition hides a prompt for good; the page decides anew each time.
inline bool is_hidden_for_good(const prompt_entry& p) {
  return p.flags & prompt_flag::hidden || (!p.page && p.hidden == 1);
}
int label_in(const record_buffer* definition, const char* label);  // as find_label, in any definition
void resolve_dates(int prompt);  // keywords in its data become days

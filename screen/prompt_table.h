// What the screen framework itself asks of the prompts; modules find theirs in screen.h.
#pragma once
#include "prompt_entry.h"
#include "screen.h"

void fit_prompts();  // to the zoom as it is now
// For an entry that was read anew: what functions have hidden, shown or moved to another page stays so.
void keep_presence(prompt_entry&, const prompt_entry& was);
void resolve_dates(int prompt);  // keywords in its data become days

// What the screen framework itself asks of the prompts; modules find theirs in screen.h.
#pragma once
#include "prompt_entry.h"
#include "pws.h"

void loadpmtfuncs(record_buffer* definition);  // after each change of curprompt: its functions
void fit_prompts();                            // to the zoom as it is now
// For an entry that was read anew: what functions have hidden, shown or moved to another page stays so.
void keep_presence(prompt_entry&, const prompt_entry& was);
int get_pmt_level(int prompt);  // how many popups were open when it was built
void set_prompt_page(int prompt, int page);
int ck_whichpage(int prompt);                  // a page that it stands on, if possible the current one
int get_rowcol();                              // x of the current prompt's data
void resolve_dates(int prompt);                // keywords in its data become days
int pmtlbl_ext(int which, const char* label);  // 0 own screen, -1 the parent's

// What screens may bind to events without a module.
#include "exports.h"

#include "bookkit/bookkit.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "dispatch.h"
#include "interpreter.h"
#include "keyin/keyin.h"
#include "keyin/keyin_block.h"
#include "mouse.h"
#include "prompt_entry.h"
#include "pws.h"
#include "screen.h"
#include "slotio/items.h"
#include "slotio/slotio.h"
#include "tables/screen.h"
#include "textops/textops.h"

template <void (*function)()>
static int done() {
  function();
  return 0;
}

static int show_page() { return screen_page(current_pws()->call_argument); }

static int launch_named() {
  launch(current_pws()->request_text, 0, 0);
  return 0;
}

// Of a field that '*' or a wrong text has ended: what stood there stays, unless the user picks something
// else.
static int open_list() {
  PWS* const task = current_pws();
  take_back_text(task);
  task->raise(flag::jump);
  put_auto_spec_key(task, key::ctrl_down);
  return stop_funcs();
}

// What was typed stands for the first choice that begins so. Anything else opens the list.
static int take_choice() {
  PWS* const task = current_pws();
  if (!*task->edit_text || droplist_complete(task->curprompt, task->edit_text, sizeof task->edit_text - 1)) {
    occ_put_text2(0, task->curprompt, task->curline, task->edit_text);
    return 0;
  }
  beep(1);
  return open_list();
}

// Enter passes over the fields that are seldom typed; Tab visits them all. A column that lies further left is
// meant in the next line. A place that another function or the mouse has chosen holds, and so does the field
// that the definition names behind this one: a company may do that on the screen FIELDS.
static int go_on() {
  PWS* const task = current_pws();
  const int to = pmtlbl(task->request_text);
  if (!to || task->has(flag::jump) || task->goto_prompt || task->keyin_block->by_mouse) return 0;
  if (task->entry(task->curprompt)->next_prompt) return 0;
  const int list = task->entry(to)->group_head;
  const bool same_list = list && list == task->entry(task->curprompt)->group_head;
  task->curline = static_cast<std::int16_t>(same_list ? task->curline + (to <= task->curprompt) : 1);
  task->curprompt = static_cast<std::uint16_t>(to);
  task->raise(flag::jump);
  return 0;
}

static bool holds_more(const PWS* task, int line) {
  for (int n = task->curprompt; n < behind_list(task, task->curprompt); ++n)
    if (!(task->entry(n)->flags & prompt_flag::hidden) && text_length(occ_text(0, n, line))) return true;
  return false;
}

// The same, but below the lines that are filled from that column on: what is typed or scanned next is for a
// line of its own, and takes no other's place.
static int go_below() {
  PWS* const task = current_pws();
  if (task->has(flag::jump)) return 0;
  go_on();
  while (task->has(flag::jump) && holds_more(task, task->curline)) ++task->curline;
  return 0;
}

// Enter on a line that holds nothing goes on behind the list, as Down does. leave_empty_line(2) stays on the
// first line: there something is to be typed.
static int leave_empty_line() {
  PWS* const task = current_pws();
  if (task->curline < task->call_argument) return 0;
  for (int n = first_column(task, task->curprompt); n < behind_list(task, task->curprompt); ++n)
    if (text_length(occ_text(0, n, task->curline))) return 0;
  task->reqevent = field_event::down;
  return stop_funcs();
}

// For the button of a look-up field: its list opens with this key.
template <int code>
static int type_for_list() {
  PWS* const task = current_pws();
  task->reqevent = field_event::none;
  put_auto_spec_key(task, code);
  return stop_funcs();
}

// A customer who has several places brings a list of them. Without one the button opens the look-up.
static int own_list_or_star() {
  const PWS* const task = current_pws();
  const bool has_own = !text_in(task->screen_record, screen::text::default_text, task->curprompt).empty();
  return has_own ? 0 : type_for_list<'*'>();
}

static constexpr module_export exports[] = {
    {1, "vert_scrollbar_block", done<vert_scrollbar_block>},
    {40, "connect_scrollbar", done<connect_scrollbar>},
    {42, "tooltip", done<tooltip>},
    {43, "begin_pages", begin_pages},
    {44, "choose_radio", choose_radio},
    {2, "show_page", show_page},
    {3, "launch", launch_named},
    {4, "menu", done<menu>},
    {5, "to_last_prompt", done<to_last_prompt>},
    {6, "popscreen", popscreen},
    {7, "stop_funcs", stop_funcs},
    {8, "take_choice", take_choice},
    {9, "do_task", do_task},
    {20, "go_on", go_on},
    {46, "go_below", go_below},
    {10, "leave_empty_line", leave_empty_line},
    {21, "type_star", type_for_list<'*'>},
    {45, "type_f5", type_for_list<key::f5>},
    {47, "open_list", open_list},
    {48, "own_list_or_star", own_list_or_star},
    {31, "redisplay", done<redisplay>},
};
static constexpr module_table table{"screen", exports, std::size(exports)};

extern "C" const module_table* screen_exports() { return &table; }

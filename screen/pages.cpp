// Pages of a screen, the window of lines that a list shows, labels, and tips.
#include <utility>
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "hovertext/hovertext.h"
#include "interpreter.h"
#include "keyin/keyin.h"
#include "mouse.h"
#include "painter.h"
#include "platform/drawing.h"
#include "screen.h"
#include "slotio/slotio.h"
#include "tables/screen.h"
#include "textops/textops.h"

using columns = ::screen::text;
static global_record& global = *get_global_record();

// Lists ----------------------------------------------------------------------------------------------------

static int head_of(const PWS* task, int n) {
  const prompt_entry* p = task->entry(n);
  return p && p->group_head ? p->group_head : n;
}

// The columns of the list that a prompt belongs to; itself when it belongs to none.
template <class Each>
static void each_column(const PWS* task, int n, const Each& each) {
  const int head = task->entry(n) ? task->entry(n)->group_head : 0;
  if (!head) return each(n);
  for (int column = head; column <= task->maxprompt && task->entry(column)->group_head == head; ++column)
    each(column);
}

int get_topline(int n) {
  trace_scope trace(371);
  const PWS* task = current_pws();
  const prompt_entry* head = task->entry(head_of(task, n));
  return head ? std::max<int>(head->top_line, 1) : 1;
}

// The list shows it with the next redisplay.
void put_topline(int n, int line) {
  trace_scope trace(374);
  PWS* const task = current_pws();
  const int head = head_of(task, n);
  if (!task->entry(head)) return;
  task->entry(head)->top_line = static_cast<std::int16_t>(line);
  occ_put_text2(task->screen_record, columns::top_line, head, std::to_string(line).c_str());
  each_column(task, n, [&](int column) {
    task->repaint_bitmap[column / 32] |= 1u << column % 32;
    if (prompt_entry& bar = *task->entry(column); moves_list(bar)) bar.mask.scroll = std::max(line, 1) - 1;
  });
  task->repaint_bitmap[0] |= 1;
}

// After a move to another line the cursor stays inside the data.
int stayfield() {
  trace_scope trace(373);
  PWS* const task = current_pws();
  if (task->reqevent == field_event::up && task->curline < 2) {
    task->curline = 1;
    task->raise(flag::jump);
  }
  if (task->reqevent != field_event::down && task->reqevent != field_event::next) return 0;
  int lines = 0;
  const auto count = [&](int n) { lines = std::max(lines, occ_count(0, n)); };
  const prompt_entry* p = task->entry(task->curprompt);
  if (p && p->group_head)
    each_column(task, task->curprompt, count);
  else
    for (int n = 5; n <= 24; ++n) count(n);
  if (lines > task->curline) return 0;
  task->curline = static_cast<std::int16_t>(lines);
  task->raise(flag::jump);
  return 0;
}

void PutPatch(int n, const char* label) {
  PWS* const task = current_pws();
  if (!task->screen_record) return;
  occ_put_text2(task->screen_record, columns::patch_text, n, label);
  prompt(prompt_op::label, n);
}

// Pages ----------------------------------------------------------------------------------------------------

constexpr int remembered_pages = 10;

static bool remembers(int page) { return page >= 1 && page <= remembered_pages; }

static bool stands_on(const PWS* task, int n, int page) {
  const prompt_entry* p = task->entry(n);
  constexpr int several = 255;
  if (!p || p->page != several) return p && (!p->page || p->page == page);
  return list_shares_item(occ_text(task->screen_record, columns::page, n), std::to_string(page).c_str());
}

static void remember_place(PWS* task) {
  const int page = std::max<int>(task->page_byte, 1);
  if (remembers(page) && stands_on(task, task->curprompt, page))
    task->page_memory[page - 1] = {task->curprompt, static_cast<std::uint16_t>(task->curline)};
}

static void go_on_at(PWS* task, int n, int line) {
  task->curprompt = static_cast<std::uint16_t>(n);
  task->curline = static_cast<std::int16_t>(std::max(line, 1));
  task->raise(flag::jump);
}

// A list that goes on over several pages: the column that stands nearest to where the user was.
static bool go_to_column(PWS* task, int page) {
  const prompt_entry* current = task->entry(task->curprompt);
  if (!current || !current->group_head) return false;
  int nearest = 0, best = INT32_MAX;
  each_column(task, task->curprompt, [&](int n) {
    const prompt_entry& p = *task->entry(n);
    if (!stands_on(task, n, page) || !may_enter(p)) return;
    const int distance = std::abs(p.mask.x - current->mask.x);
    if (distance < best) {
      best = distance;
      nearest = n;
    }
  });
  if (nearest) go_on_at(task, nearest, task->curline);
  return nearest;
}

// From that prompt on; 0: there is none.
static int first_field(const PWS* task, int page, int from = 1) {
  for (int n = from; n <= task->maxprompt; ++n) {
    const prompt_entry& p = *task->entry(n);
    if (stands_on(task, n, page) && may_enter(p) && !(p.flags & prompt_flag::only_by_jump)) return n;
  }
  return 0;
}

static void choose_place(PWS* task, int page) {
  if (remembers(page)) {
    if (go_to_column(task, page)) return;
    if (!task->has(flag::jump) || !stands_on(task, task->curprompt, page)) {
      task->lower(flag::jump);
      const auto& before = task->page_memory[page - 1];
      if (before.prompt)  // another document may have fewer lines
        return go_on_at(task, before.prompt,
                        std::min<int>(before.line, filled_lines(task, before.prompt) + 1));
    }
  }
  if (task->has(flag::jump)) return;
  if (const int first = first_field(task, page)) return go_on_at(task, first, 1);
  task->curprompt = 0;
  task->curline = 1;
  task->reqevent = field_event::enter;
}

// Who turns to a page wants to work there, not in what stands above the tabs.
int begin_pages() {
  PWS* const task = current_pws();
  for (int page = 1; page <= remembered_pages; ++page) {
    int n = first_field(task, page);
    while (n && !task->entry(n)->page) n = first_field(task, page, n + 1);
    task->page_memory[page - 1] = {static_cast<std::uint16_t>(n), 1};
  }
  return 0;
}

void swap_page_3(int page) {
  trace_scope trace(266);
  PWS* const task = current_pws();
  if (global.shutdown_state == 3 || task->has(flag::ended)) return;
  if (!task->curprompt) task->curprompt = 1;
  page = std::clamp<int>(page, 1, std::max<int>(task->highest_page, 1));
  remember_place(task);
  if (task->help_popup) unhelp();

  const lock_scope hold(task->dc_lock);
  if (task->output_dc) set_clip(task->output_dc, nullptr);
  mouse_highlight(0);
  shrink_big_prompt();
  zap_bitmap();
  hi_lo_bar(0, 0);
  task->same_group = task->shown_group = task->lit_column = 0;
  task->page_byte = static_cast<std::uint8_t>(page);
  scr_disply(paint::label | paint::data);
  choose_place(task, page);
}

// Tips -----------------------------------------------------------------------------------------------------

// The bar goes to the line, the cursor stays where it is.
static void show_bar_at(PWS* task, int n, int line) {
  const std::uint16_t current = std::exchange(task->curprompt, static_cast<std::uint16_t>(n));
  const std::int16_t current_line = std::exchange(task->curline, static_cast<std::int16_t>(line));
  hi_lo_bar(0, paint::bar_at_cursor);
  hi_lo_bar(1, paint::bar_at_cursor);
  task->curprompt = current;
  task->curline = current_line;
}

// The fields that the first prompts' tips would have hold something else.
static int field_of_tips(int n) {
  const int field = columns::tooltips + n;
  return field > columns::saved_flags ? field : field + most_prompts + 2;
}

void put_tip(int n, int line, const char* text) {
  const PWS* task = current_pws();
  if (task->entry(n)) occ_put_text2(task->screen_record, field_of_tips(n), line, text);
}

// The tip of a record in a directory is told by what kind of records the caller lists.
static void show_record_tip(PWS* task) {
  const PWS* parent = task->parent_pws;
  if (!parent || !*parent->directory_kind) return;
  ini_G_hovertext();
  task->hover_block->record = occ_value(0, 1, task->rclickline);
  const std::string name = "get_" + std::string(parent->directory_kind) + "_tooltip";
  call_export("hovertext", name.substr(0, 59).c_str(), "");
}

// Only these keys close a tip, and do no more than that. What the mouse or the window wants goes on.
static bool closes_tip(int key) {
  constexpr int keys[] = {key::none, key::enter,   key::esc,       key::up,
                          key::down, key::page_up, key::page_down, key::null_plain};
  return std::ranges::count(keys, key);
}

static bool goes_through_tip(int key) {
  return key == key::mouse_down || key == key::mouse_right || key == key::f9 || key == key::refresh;
}

// It stands under its line.
static void show_tip(PWS* task, int n, int line, const std::string& tip) {
  constexpr int least_pixels = 61;  // less would be a row of characters
  const prompt_entry& p = *task->entry(n);
  line_box at;
  get_display_xywd(0, 0, p.mask.width ? &p.mask : &p.patch, p.lines_shown, line - get_topline(n) + 1, &at);
  if (!show_notice(tip.c_str(), std::max(at.y + at.depth + 2, least_pixels), at.x, 0)) return;
  const std::uint8_t mode = std::exchange(task->mouse_mode, 1);
  int key;
  do key = wait_for_key();
  while (!closes_tip(key) && !goes_through_tip(key));
  task->mouse_mode = mode;
  unhelp();
  if (!goes_through_tip(key)) return;
  const bool scripting = task->scripting_now.exchange(true);
  put_auto_spec_key(task, key);
  task->scripting_now = scripting;
}

void tooltip() {
  trace_scope trace(372);
  PWS* const task = current_pws();
  const int n = task->rclickhot, line = task->rclickline;
  if (!text_compare(task->screen_name, "DIRECTORY")) show_record_tip(task);
  const int field = field_of_tips(n);
  const bool has_tips = n <= task->maxprompt && task->entry(n);
  const char* text = has_tips ? occ_text(task->screen_record, field, line) : "";
  const std::string tip(text, text_length(text));
  if (n <= task->maxprompt && task->entry(n) && task->entry(n)->group_head) show_bar_at(task, n, line);
  if (!tip.empty()) {
    occ_put_text2(task->screen_record, field, line, "");  // it's shown once
    show_tip(task, n, line, tip);
    stop_funcs();
  }
  task->rclickhot = task->rclickline = 0;
}

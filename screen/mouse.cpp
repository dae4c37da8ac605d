// What an event of the mouse means on the screen.
//
// A click counts where the button went down and comes up again in the same place. Fields take the cursor when
// the button goes down, so that a drag selects their text at once; buttons work when it comes up.
#include "mouse.h"
#include <utility>
#include "alerts/alerts.h"
#include "box_look.h"
#include "keyin/keyin.h"
#include "links.h"
#include "painter.h"
#include "platform/code_page.h"
#include "platform/windows.h"
#include "popup_record.h"
#include "screen.h"
#include "slotio/items.h"
#include "slotio/slotio.h"
#include "station/tips.h"
#include "tables/screen.h"
#include "textops/textops.h"

using columns = ::screen::text;
using namespace mouse_result;

namespace {

constexpr int popup_spot = 10000;
constexpr int drag_begins = 4;   // pixels from where the button went down
constexpr int same_place = 10;   // the two presses of a double click lie nearer
constexpr int thumb_reach = 30;  // further beside its bar the thumb goes back

// Events that no device gives, only programs.
enum : std::uint16_t { mouse_choose = 506, mouse_select = 525, mouse_drag = 526, mouse_still = 529 };

struct pointer {
  PWS* task;
  int spot = 0, line = 0;
  std::uint16_t part = hot_area::none;

  const prompt_entry* prompt() const {
    return spot > 0 && spot <= task->maxprompt ? task->entry(spot) : nullptr;
  }
  bool on_bar() const { return prompt() && is_scroll_bar(*prompt()); }
  bool on_hot_spot() const { return prompt() && prompt()->flags & prompt_flag::hot_spot && !on_bar(); }
  bool on_data() const {
    return prompt() && !on_bar() && (part == hot_area::data || part == hot_area::data_edge);
  }
  bool on_popup() const { return spot >= popup_spot; }
};

pointer under_mouse(PWS* task) {
  pointer at{task};
  const std::uint32_t found = is_hot_spot(&at.part);
  at.spot = found & 0xFFFF;
  at.line = static_cast<std::int16_t>(found >> 16);
  at.part &= 0xF;
  if (at.spot >= first_button && !at.on_popup())
    task->button_part = static_cast<std::uint16_t>(at.line < 0 ? -at.line : at.line != 0);
  return at;
}

bool holds_mouse(const PWS* task, box b) {
  return task->mousex >= b.x && task->mousex < b.x + b.width && task->mousey >= b.y &&
         task->mousey < b.y + b.depth;
}

int row_of(int prompt, int line) { return line - get_topline(prompt) + 1; }

// The ground and other things that only show something take no click, unless they are a line of a list or
// have functions for it.
bool takes_click(const pointer& at) {
  const prompt_entry* p = at.prompt();
  if (!p || !(p->flags & prompt_flag::display_only) || p->group_head || p->lines_shown > 1) return p;
  const char* functions = occ_text(at.task->screen_record, columns::prompt_modules, at.spot);
  return *functions && *functions != 0xFF;
}

int go_to(pointer& at) {
  at.task->curprompt = static_cast<std::uint16_t>(at.spot);
  at.task->curline = static_cast<std::int16_t>(std::max(at.line, 1));
  return go_there;
}

// Labels of buttons look pressed as long as the mouse is on them.
void paint_pressed(PWS* task, int n) {
  const prompt_entry* p = n <= task->maxprompt ? task->entry(n) : nullptr;
  if (!p || is_scroll_bar(*p) || !(p->flags & prompt_flag::hot_spot)) return;
  const std::uint16_t current = std::exchange(task->curprompt, static_cast<std::uint16_t>(n));
  const std::int16_t line = std::exchange(task->curline, 1);
  display_prompt(paint::label | (task->buttondown && task->lasthot == n ? paint::current : 0));
  task->curprompt = current;
  task->curline = line;
}

// Scroll bars ----------------------------------------------------------------------------------------------

// A bar stands on the line that its thumb shows.
void take_line_of(pointer& at, int bar) {
  at.spot = bar;
  at.line = get_thumb_position(bar) + 1;
}

bool far_from(const PWS* task, const prompt_descriptor& bar) {
  return task->mousex < bar.x - thumb_reach || task->mousex > bar.x + bar.width + thumb_reach ||
         task->mousey < bar.y - thumb_reach || task->mousey > bar.y + bar.depth + thumb_reach;
}

int action_at(const PWS* task, const prompt_entry& bar) {
  using namespace bar_action;
  const prompt_descriptor &track = bar.patch, &thumb = bar.mask;
  if (bar.flags & prompt_flag::horizontal) {
    const int x = task->mousex;
    if (x <= track.x + track.frame_left) return bar_action::left;
    if (x >= track.x + track.width - track.frame_right) return bar_action::right;
    return x < thumb.x ? page_left : x > thumb.x + thumb.width ? page_right : drag;
  }
  const int y = task->mousey;
  if (y <= track.y + track.frame_top) return bar_action::up;
  if (y >= track.y + track.depth - track.frame_bottom) return bar_action::down;
  return y < thumb.y ? page_up : y > thumb.y + thumb.depth ? page_down : drag;
}

int use_bar(pointer& at, int bar, int action) {
  PWS* const task = at.task;
  const std::int32_t before = task->entry(bar)->mask.scroll;
  do_scrollbar(bar, action);
  take_line_of(at, bar);
  if (action >= bar_action::left && action != bar_action::put_back)
    prompt(prompt_op::normal, bar);  // its arrow
  const bool moved = action != bar_action::drag || task->entry(bar)->mask.scroll != before;
  return moved && !task->scroll_stop ? run_event : nothing;
}

int drag_thumb_on(pointer& at) {
  const int bar = at.task->thumbprompt;
  return use_bar(at, bar,
                 far_from(at.task, at.task->entry(bar)->patch) ? bar_action::put_back : bar_action::drag);
}

int let_go_of_bar(pointer& at, int bar) {
  PWS* const task = at.task;
  const bool dragged = task->thumbprompt;
  task->thumbprompt = task->scroll_stop = task->repeat_key = 0;
  if (task->reqevent >= bar_event::dragged && task->reqevent <= bar_event::put_back) task->reqevent = 0;
  if (dragged) task->reqevent = bar_event::dragged;
  set_thumb_position(bar, -1, -1);
  take_line_of(at, bar);
  return dragged ? run_event : nothing;
}

// Fields with a choice -------------------------------------------------------------------------------------

bool same_letter(char a, char b) { return upper_case[a] == upper_case[b]; }

// The next of the letters that the field allows. Digits among those of an answer stand for further ones.
char next_choice(const char* choices, char now, bool answer) {
  const char* at = choices;
  while (now && *at && *at != 0xFF && !same_letter(*at, now)) ++at;
  for (; now && *at && *at != 0xFF; ++at)
    if (!same_letter(*at, now) && !(answer && *at >= '0' && *at <= '9')) return *at;
  return *choices;
}

// A click on a field of one letter steps through its choices. A column's heading belongs to none of its
// lines.
void step_choice(const pointer& at) {
  PWS* const task = at.task;
  const prompt_entry* p = at.prompt();
  if (!p || (at.spot != task->curprompt && !at.on_hot_spot())) return;
  if (!(p->flags & (field_flag::answer | field_flag::upper_case)) || (p->lines_shown > 1 && !at.on_data()))
    return;
  const char* picture = occ_text(task->screen_record, columns::picture, at.spot);
  const char* choices = occ_text(task->screen_record, columns::choices, at.spot);
  const bool one_letter = *picture == '@' || (*picture == '*' && text_length(picture) == 1);
  if (!one_letter || !text_length(choices) || p->flags & field_flag::no_changes) return;
  const int line = std::max(at.line, 1);
  const bool here = at.spot == task->curprompt && line == task->curline;
  if (p->flags2 & prompt_flag2::needs_supervisor && !here) return;  // he is asked when the field is left
  const char* now = occ_text(0, at.spot, line);
  const char next[] = {next_choice(choices, *now == 0xFF ? 0 : *now, p->flags & field_flag::answer), 0};
  occ_put_text2(0, at.spot, line, next);
  task->raise(flag::changed);
  task->raise(flag::jump);
  // What is being typed somewhere else stays.
  if (here && !task->has(flag::keep_edit)) task->raise(flag::reload_edit);
  task->curprompt = static_cast<std::uint16_t>(at.spot);
  loadpmtfuncs(task->screen_record);
}

// Links ----------------------------------------------------------------------------------------------------

text_link link_under(const pointer& at) { return light_link(at.task, at.on_data() ? at.spot : 0, at.line); }

bool on_message_link(const pointer& at) {
  const popup_record* popup = at.on_popup() ? at.task->help_popup : nullptr;
  return popup && std::ranges::any_of(
                      popup->links, [&](const popup_link& link) { return holds_mouse(at.task, link.place); });
}

// Presses --------------------------------------------------------------------------------------------------

void begin_press(PWS* task) {
  withdraw_tip();  // a quick click was there before the move that offered it had been handled
  task->buttondown = 1;
  task->press_x = task->mousex;
  task->press_y = task->mousey;
  task->press_time = clock_ms();
  task->drag_flag = 0;
  if (std::exchange(task->dragprompt, 0)) task->sel_start = task->same_group = 0;
}

// The key reaches the field that the cursor is in by then.
void type_key(PWS* task, int key) {
  const bool scripting = task->scripting_now.exchange(true);
  put_auto_spec_key(task, key);
  task->scripting_now = scripting;
}

// The list that is open closes, and the click is made again where it fell.
int close_list(pointer& at) {
  PWS* const task = at.task;
  task->reqevent = field_event::esc;
  task->buttondown = 0;
  type_key(task, key::mouse_down);
  if (!task->has(flag::cancel_button)) task->lbxprompt = task->lbxline = 0;
  at.spot = at.line = 0;
  return run_event;
}

// The button does what the key for lists does in its field. In another field than the current one that is
// left to whoever takes the cursor there: it may never arrive.
bool press_list_button(const pointer& at) {
  PWS* const task = at.task;
  const prompt_entry* p = at.prompt();
  if (!p || task->lbxprompt || !(p->flags & prompt_flag::list_button) || p->flags & prompt_flag::display_only)
    return false;
  const int row = row_of(at.spot, at.line);
  if (!touching_lbx_button(at.spot, row)) return false;
  task->lbxprompt = static_cast<std::uint16_t>(at.spot);
  task->lbxline = static_cast<std::uint16_t>(at.line);
  paint_lbx_button(1, at.spot, row);
  if (at.spot == task->curprompt && at.line == task->curline) type_key(task, key::ctrl_down);
  return true;
}

// The first click has chosen from a list or a box that lay here: the second isn't meant for what was under
// it.
bool began_elsewhere(const PWS* task) {
  return task->mousekey == key::mouse_double && std::max(std::abs(task->mousex - task->press_x),
                                                         std::abs(task->mousey - task->press_y)) > same_place;
}

// Many press buttons with a double click. The second one must not file or print what has come since the
// first.
bool works_once(const pointer& at) {
  return at.task->mousekey == key::mouse_double && at.on_hot_spot() &&
         text_in(at.task->screen_record, columns::patch_text, at.spot).find("F10}") != std::string::npos;
}

// It may lie over the very line that the user wants. The click isn't meant for what he couldn't see.
bool closes_message(const pointer& at) {
  if (!at.on_popup() || at.task->has(flag::buttons_only) || on_message_link(at)) return false;
  const dc_yield rest(at.task->dc_lock);
  unhelp();
  return true;
}

int press(pointer& at) {
  PWS* const task = at.task;
  const bool repeated = task->repeat_key && task->buttondown;
  if (!repeated && (began_elsewhere(task) || works_once(at))) return nothing;
  if (!repeated && closes_message(at)) return nothing;
  // A held bar repeats as long as the mouse is on it, and presses nothing that it meets beside it.
  if (repeated && at.spot != task->presshot) return nothing;
  if (!repeated) begin_press(task);
  task->hot_area = at.part;
  if (task->has(flag::buttons_only) && (at.spot < first_button || at.on_popup())) at.spot = at.line = 0;
  if (at.on_popup()) return nothing;
  if (task->lbx_open &&
      !((at.spot >= first_button || at.spot == task->maxprompt) && task->has(flag::cancel_button)))
    return close_list(at);
  if (!task->lbx_open) task->lbxprompt = 0;

  prompt_mouse_turnon(hot_mode::off, task->lasthot);
  task->lasthot = task->presshot = static_cast<std::uint16_t>(at.spot);
  if (!at.spot) {
    task->overlay_mode = !task->hot_display_only && task->label_colours && task->overlay_top;
    return nothing;
  }
  if (at.spot >= first_button) {
    display_button(at.spot, button_state::pressed);
    return nothing;
  }
  if (at.on_bar()) return use_bar(at, at.spot, action_at(task, *at.prompt()));
  if (const text_link link = link_under(at); link.number) {
    if (task->mousekey != key::mouse_double) follow_link(link.leads_to);  // one screen is enough
    light_link(task, 0, 0);
    task->presshot = task->buttondown = 0;
    return nothing;
  }
  // The screen may want the click.
  if (!takes_click(at)) {
    at.spot = at.line = task->presshot = 0;
    return nothing;
  }

  task->hot_prompt = static_cast<std::uint16_t>(at.spot);
  task->hot_line = static_cast<std::uint16_t>(at.line);
  if (!press_list_button(at)) step_choice(at);
  paint_pressed(task, at.spot);
  return go_to(at);
}

// Moves ----------------------------------------------------------------------------------------------------

// A selection goes on when the mouse leaves its field: as if an arrow key were held.
bool leaves_selection(pointer& at) {
  PWS* const task = at.task;
  const prompt_entry* p = task->entry(task->dragprompt);
  task->dragging = 0;
  if (!task->buttondown || !p || !task->drag_flag || at.spot == task->dragprompt) return false;
  const prompt_descriptor& m = p->mask;
  const int left = m.x + m.frame_left, right = m.x + m.width - m.frame_right, top = m.y + m.frame_top,
            bottom = m.y + m.depth - m.frame_bottom;
  task->dragging = 1;
  if (task->mousex < left) task->mousekey = key::left;
  if (task->mousex > right) task->mousekey = key::right;
  if (task->mousey < top) task->mousekey = key::up;
  if (task->mousey > bottom) task->mousekey = key::down;
  at.spot = task->dragprompt;
  at.line = task->dragline;
  return true;
}

// The field editor selects up to the mouse while it shows the line that is under it.
void select_to_mouse(PWS* task, int line) {
  const flag_scope by_mouse(task, flag::mouse_paint);
  inp_vals shown = task->input;
  shown.field_flags |= field_flag::display_only;
  if (line == task->curline) {
    keyin(&shown);
    task->input.caret = shown.caret;
    task->input.mark = static_cast<std::int16_t>(shown.caret);
    return;
  }
  char text[2050];
  shown.text = text_copy_max(text, occ_text(0, task->curprompt, line), 2048);
  shown.row = static_cast<std::int16_t>(shown.row + line - task->curline);
  shown.first_visible = 1;
  shown.lit = false;
  const std::int16_t edited = std::exchange(task->curline, static_cast<std::int16_t>(line));
  keyin(&shown);
  task->curline = edited;
  task->input.caret = task->caret_column = task->sel_start;  // the caret stays in the line that is edited
}

void select_text_under(const pointer& at) {
  PWS* const task = at.task;
  const bool began = task->drag_flag || std::abs(task->mousex - task->press_x) >= drag_begins ||
                     std::abs(task->mousey - task->press_y) >= drag_begins;
  if (!began || at.part != hot_area::data || at.spot != task->presshot || at.spot != task->curprompt ||
      at.on_hot_spot() || task->label_colours || !task->input.text || task->has(flag::no_select_paint))
    return;
  task->drag_flag = 1;
  task->dragprompt = static_cast<std::uint16_t>(at.spot);
  task->dragline = static_cast<std::uint16_t>(at.line);
  // It begins where the button went down. In a column of a list it stays in its line: a hand that slips while
  // it clicks must not empty the next ones.
  const bool one_line = at.prompt()->group_head;
  if (!task->sel_start || one_line) select_to_mouse(task, task->curline);
  if (!one_line) select_to_mouse(task, at.line);
}

void change_tip(const pointer& at) {
  const PWS* task = at.task;
  const char* tip = at.prompt() ? occ_text(task->screen_record, columns::tip, at.spot) : "";
  if (!text_length(tip) || task->buttondown || !task->task_window) return withdraw_tip();
  const std::string text(tip, text_length(tip));
  offer_tip(task->task_window, task->mousex, task->mousey, task->scale_y, as_plain_text(text.c_str()));
}

void change_highlight(const pointer& at) {
  PWS* const task = at.task;
  const int before = task->lasthot, now = at.on_popup() ? 0 : at.spot;
  if (at.prompt() || at.on_popup()) {
    task->hot_prompt = static_cast<std::uint16_t>(now);
    task->hot_line = static_cast<std::uint16_t>(now ? at.line : 0);
  }
  const button_entry* b = now >= first_button ? get_button_xyz(now) : nullptr;
  const bool other_part = b && b->style & button_style::parts && b->part != task->button_part;
  if (now == before && !other_part) return;
  task->lasthot = static_cast<std::uint16_t>(now);
  change_tip(at);
  if (task->buttondown) {
    for (const int spot : {before, now}) {
      if (!spot || spot != task->presshot) continue;
      if (spot >= first_button)
        display_button(spot, spot == now ? button_state::pressed : button_state::normal);
      else
        paint_pressed(task, spot);
    }
    return;
  }
  if (now != before) prompt_mouse_turnon(hot_mode::off, before);
  if (now && !task->no_hot_highlight) prompt_mouse_turnon(hot_mode::on, now);
}

// A button's picture answers to the mouse on all of the button; that of a field where it stands, and only
// while the field has the cursor.
bool on_picture(const pointer& at) {
  const prompt_entry* p = at.prompt();
  if (!p || !p->pictures[1] || at.on_hot_spot()) return p && p->pictures[1];
  const prompt_descriptor& label = p->patch;
  return at.spot == at.task->curprompt &&
         holds_mouse(at.task,
                     {label.x + label.frame_left + p->picture_x, label.y + label.frame_top + p->picture_y,
                      p->picture_width ? p->picture_width : label.width,
                      p->picture_depth ? p->picture_depth : label.depth});
}

void change_picture(const pointer& at) {
  PWS* const task = at.task;
  const int lit = on_picture(at) && !task->buttondown && !task->no_hot_highlight ? at.spot : 0;
  if (lit == task->hotbitmap) return;
  if (task->hotbitmap) unhot_bitmap();
  task->hotbitmap = static_cast<std::uint16_t>(lit);
  if (lit) paint_label_of(task, lit);
}

void follow_list_button(const PWS* task) {
  if (!task->lbxprompt || task->lbx_open || !task->buttondown) return;
  const int row = row_of(task->lbxprompt, task->lbxline);
  const int on = touching_lbx_button(task->lbxprompt, row);
  if (on != task->has(flag::lbx_pressed)) paint_lbx_button(on, task->lbxprompt, row);
}

// A choice of a message that the mouse points at may have a help text of its own.
void show_choice_help(PWS* task) {
  if (task->has(flag::no_mouse_help) || !task->take(flag::hot_text_found)) return;
  *task->hot_text = 0;
  const flag_scope box(task, flag::box_up);
  help();
}

int move(pointer& at) {
  PWS* const task = at.task;
  if (at.on_popup() || (task->mousekey == mouse_select && task->has(flag::move_525)))
    task->mousekey = key::mouse_move;
  if (task->buttondown && task->thumbprompt)
    return task->mousekey == mouse_still ? nothing : drag_thumb_on(at);
  follow_list_button(task);
  if (task->mousekey != mouse_still && leaves_selection(at)) return nothing;
  change_picture(at);
  change_highlight(at);
  if (task->buttondown)
    select_text_under(at);
  else if (link_under(at).number || on_message_link(at))
    show_mouse(task, mouse_shape::hand);
  show_choice_help(task);
  return nothing;
}

// Releases -------------------------------------------------------------------------------------------------

// A question is answered by a click beside its buttons too.
void take_default_answer(pointer& at) {
  at.spot = at.task->default_answer ? first_button : first_button + 1;
  at.line = at.task->default_answer ? 'Y' : 'N';
}

int release(pointer& at) {
  PWS* const task = at.task;
  const int pressed = std::exchange(task->presshot, 0);
  const bool selected = task->drag_flag && task->dragprompt;
  task->buttondown = task->dragging = 0;
  task->drag_flag = 0;
  const prompt_entry* held = task->entry(pressed);
  if (task->thumbprompt) return let_go_of_bar(at, task->thumbprompt);
  if (held && is_scroll_bar(*held)) return let_go_of_bar(at, pressed);
  task->repeat_key = 0;
  if (task->lbxprompt && !task->lbx_open) {
    paint_lbx_button(0, task->lbxprompt, row_of(task->lbxprompt, task->lbxline));
    task->lbxprompt = 0;
  }
  if (task->has(flag::buttons_only) && (at.spot < first_button || at.on_popup())) {
    take_default_answer(at);
    return go_there;
  }
  if (pressed >= first_button)
    display_button(pressed, pressed == at.spot ? button_state::under_mouse : button_state::normal);
  else
    paint_pressed(task, pressed);

  if (selected) {
    at.spot = task->curprompt;
    at.line = task->curline;
    return nothing;
  }
  if (at.on_popup()) {
    follow_message_link(task);
    return nothing;
  }
  if (at.prompt() && !takes_click(at)) at.spot = at.line = 0;
  if (!at.spot || at.spot != pressed) return nothing;
  if (at.spot >= first_button) {
    const button_entry* b = get_button_xyz(at.spot);
    const bool between_parts = b && b->style & button_style::parts && !at.line;
    return b && !(b->style & button_style::disabled) && !between_parts ? go_there : nothing;
  }
  if (!at.on_hot_spot() && at.spot == task->curprompt && at.line == task->curline) return nothing;
  return go_to(at);
}

int right_click(pointer& at) {
  at.task->rclickhot = static_cast<std::uint16_t>(at.spot);
  at.task->rclickline = static_cast<std::uint16_t>(std::abs(at.line));
  at.spot = at.line = 0;
  return go_there;
}

int handle(pointer& at) {
  switch (at.task->mousekey) {
    case key::mouse_right: return right_click(at);
    case key::mouse_up: return release(at);
    case key::mouse_down:
    case key::mouse_double: return press(at);
    case key::wheel_up:
    case key::wheel_down: return wheel;
    case mouse_choose: return at.prompt() && !at.on_bar() ? go_to(at) : nothing;
    case key::mouse_move:
    case mouse_select:
    case mouse_drag:
    case mouse_still: return move(at);
    default: return nothing;
  }
}

}

int standard_mouse(std::int16_t* hot, std::int16_t* line) {
  trace_scope trace(331);
  PWS* const task = current_pws();
  if (!task->paint_done || task->paint_done == 0xFFFF) return nothing;
  pointer at = under_mouse(task);
  const int result = handle(at);
  *hot = static_cast<std::int16_t>(at.spot);
  *line = static_cast<std::int16_t>(at.line);
  return result;
}

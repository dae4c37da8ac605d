// The windows of the tasks.
#include <deque>
#include <utility>
#include "global_record.h"
#include "kelhue/kelhue.h"
#include "keyin/key_queue.h"
#include "main_window.h"
#include "platform/main_thread.h"
#include "screen/workspace.h"
#include "station.h"
#include "task_windows.h"
#include "textops/textops.h"
#include "tips.h"

static global_record& global = *get_global_record();

namespace {

struct task_view {
  window* shown;
  PWS* task;
  const window* below;  // of a popup
  box opened;           // its size then,
  int zoom;             // and that of its screen
};
std::atomic<bool> main_in_front{false};  // the user went back to the menu and leaves the tasks open

// The window system takes its time to hand the keyboard on, and tells of it now too early, now too late. So
// keys are for the window that we asked for last, until the user goes to another one: a click says so, and so
// does word of another window, unless that is an echo of an earlier request. It may refuse: then time ends
// the wait.
std::atomic<window*> coming_to_front{nullptr};
std::atomic<bool> told_of_coming{false};
std::atomic<std::uint32_t> coming_since{0};
constexpr std::uint32_t echo_ms = 500, coming_ms = 3000;

void expect_in_front(window* w) {
  coming_since = clock_ms();
  told_of_coming = false;
  coming_to_front = w;
}

// Where the user has pressed a key or button last, or what he was led to since. On the main thread.
const PWS* works_in = nullptr;

void note_in_front(PWS* task) {
  global.home_pws = task;
  works_in = task;
  main_in_front = false;
  expect_in_front(task->task_window);
}

owner_lock views_lock;         // held for a moment only, by whoever works with a task of the list
std::vector<task_view> views;  // in the order in which they opened

struct waiting_command {
  PWS* task;
  window_command command;
  int argument;
};
owner_lock commands_lock;
std::deque<waiting_command> commands;

PWS* task_of(const window* w) {
  for (const task_view& v : views)
    if (v.shown == w) return v.task;
  return nullptr;
}

int percent(int part, std::uint32_t whole) { return whole ? static_cast<int>(part * 100ll / whole) : 100; }

int widest_scale(int down) { return down * 4 / 3; }

// The zoom at which the screen fits into its window: scale_y, which letters and pictures follow. In a wide
// window the fields stretch by up to a third more. Popups have the zoom of the screen below them.
void fit_zoom(PWS* task, window* w) {
  if (task->has(flag::parent_scale)) return;
  const box place = place_of(w);
  const int across = std::max(percent(place.width, task->design_width), 1);
  const int zoom = std::clamp(percent(place.depth, task->design_height), 1, across);
  task->scale_x = static_cast<std::uint16_t>(std::min(across, widest_scale(zoom)));
  task->scale_y = static_cast<std::uint16_t>(zoom);
}

// Input ----------------------------------------------------------------------------------------------------

std::atomic<int> breaks{0};

void note_pressed(PWS* task, const user_input& i) {
  constexpr struct {
    std::uint16_t code;
    std::uint8_t bit;
  } noted[] = {{key::f2, pressed_key::f2},
               {key::f3, pressed_key::f3},
               {key::f4, pressed_key::f4},
               {key::f9, pressed_key::f9},
               {key::esc, pressed_key::esc}};
  if (i.code == key::null_ctrl) {
    task->pressed_keys |= pressed_key::ctrl_break;
    ++breaks;
  }
  if (task->has(flag::waiting_for_keys) && !(task->script_mode && i.code == key::esc)) return;
  for (const auto& n : noted)
    if (n.code == i.code) task->pressed_keys |= n.bit;
}

// A task that sees the mark of a key finds that key in its queue as well, and takes it out.
void queue_input(PWS* task, const user_input& i) {
  const lock_scope hold(task->key_lock);
  if (i.repeated && task->key_count >= key_room) return;  // nobody means so many
  note_pressed(task, i);
  if (i.code >= ' ' && i.code < 128) task->typed_char = i.code;
  const queued_key k{i.code, i.shift, static_cast<std::int16_t>(i.x), static_cast<std::int16_t>(i.y),
                     i.typed_at};
  put_key(task, k);
}

// F10 files; with Shift, Ctrl or Alt it also prints, memorizes or copies.
bool files(int code) {
  constexpr int tenth = key::f10 - key::f1;
  return code == key::f10 || code == key::shift_f1 + tenth || code == key::ctrl_f1 + tenth ||
         code == key::alt_f1 + tenth;
}

// Once more, with nothing between, it means what the user saw when he pressed it first: not the document or
// copy that has come since, nor the screen behind. Until he can have seen those it does nothing.
bool files_unseen(PWS* task, const user_input& i) {
  static int before = 0;
  if (i.code == key::mouse_move || i.code == key::mouse_up) return false;
  const bool again = std::exchange(before, i.code) == i.code && files(i.code);
  if (!again || !i.typed_at) return false;
  if (has_been_seen(task) && clock_ms() - coming_since >= reading_ms) return false;
  ring_bell();
  return true;
}

// A key that is held down too long means the screen where it was pressed, and not the one behind that: F10
// would file that too. So one that may close a screen isn't typed ahead by itself, and closes no message that
// has come since.
bool comes_by_itself(PWS* task, const user_input& i) {
  static const PWS* pressed_in = nullptr;
  if (files_unseen(task, i)) return true;
  if (!i.repeated) {
    if (i.code < key::mouse_down) pressed_in = task;
    if (i.code <= key::mouse_down) works_in = task;
    return false;
  }
  const bool may_close =
      i.code == key::enter || i.code == key::esc || (i.code >= key::f1 && i.code <= key::f16);
  return task != pressed_in || (may_close && (!waits_for_keys(task) || task->has(flag::question_waits)));
}

// The open screen that the task waits for. A print program that it works unseen may have opened that, to show
// the user what it prints.
PWS* child_in_front(const PWS* task) {
  bool waits = task->waiting_for_child;
  PWS* child = task->child_pws;
  for (; child && !child->task_window && !child->has(flag::ended); child = child->child_pws) waits = true;
  return waits && child && !child->has(flag::ended) ? child : nullptr;
}

// The screen in which work goes on: the task's own, or the one opened from it that it waits for.
PWS* waited_for(PWS* task) {
  const lock_scope stays(global.use_count_lock);
  while (PWS* const child = child_in_front(task)) task = child;
  return task;
}

// A click is meant for what the user sees, and must not act when the popup has gone.
bool is_covered(PWS* task) { return waited_for(task) != task; }
bool is_click(const user_input& i) {
  return i.code >= key::mouse_down && i.code <= key::wheel_down && i.code != key::mouse_up &&
         i.code != key::mouse_move;
}

// The window for which an input is meant that has come to `w`.
window* meant_for(window* w, const user_input& i) {
  if (i.code >= key::mouse_down && !is_click(i)) return w;
  window* const coming = coming_to_front;
  const std::uint32_t since = clock_ms() - coming_since;
  if (!is_click(i) && w == coming && since <= echo_ms) {
    told_of_coming = true;  // an earlier one may still come in front of it
    return w;
  }
  if (!is_click(i) && w != coming && is_open(coming) && since < coming_ms) return coming;
  coming_to_front = nullptr;
  return w;
}

void queue_in(const window* w, const user_input& i) {
  lock_scope hold(views_lock);
  PWS* const task = task_of(w);
  if (!task || (is_click(i) && is_covered(task))) return;
  const lock_scope stays(global.use_count_lock);
  PWS* const child = typed_into(task);
  const bool has_box_here = !child->task_window && child->has(flag::question_waits);
  const bool takes_it = i.code < key::mouse_down || has_box_here;
  PWS* const taker = takes_it ? child : task;
  if (comes_by_itself(taker, i)) return;
  if (taker != task) hand_on_keys(task, taker);
  queue_input(taker, i);
}

// The way back to the menu has to work while the task is busy, or hangs.
void window_input(window* w, const user_input& i) {
  if (i.code != key::mouse_move) withdraw_tip();
  if (i.code == key::alt_home) return activate_main_window();
  window* const meant = meant_for(w, i);
  if (meant != global.main_window) return queue_in(meant, i);
  main_window_input(i);
  window* none = nullptr;
  if (meant != w) coming_to_front.compare_exchange_strong(none, meant);  // no key has come to it by itself
}

// The task paints its screen anew as soon as it waits for keys.
void ask_to_refit(PWS* task) {
  task->resize_pending = true;
  task->refresh_pending = true;
  signal_event(task->key_event);
}

void window_resized(window* w) {
  lock_scope hold(views_lock);
  PWS* task = task_of(w);
  if (!task) return;
  fit_zoom(task, w);
  ask_to_refit(task);
}

// The user comes back to a screen that waits for one opened from it: that one is where work goes on.
void window_activated(window* w, bool active) {
  if (!active || !has_come_to_front(w)) return;
  window* wanted = nullptr;
  {
    lock_scope hold(views_lock);
    PWS* task = task_of(w);
    if (!task) return;
    global.home_pws = task;
    main_in_front = false;
    if (works_in == global.protected_pws) works_in = task;  // chosen in the menu
    wanted = waited_for(task)->task_window;
  }
  if (wanted && wanted != w) bring_to_front(wanted);
}

void window_close_asked(window* w) {
  lock_scope hold(views_lock);
  PWS* const task = task_of(w);
  if (!task) return;
  if (is_covered(task)) return bring_to_front(waited_for(task)->task_window);
  const lock_scope stays(global.use_count_lock);
  queue_input(typed_into(task), {.code = key::f9});
}

// Making and closing ---------------------------------------------------------------------------------------

// The beginning is seen in any case.
int kept_within(int from, int room, int place, int length) {
  return std::max(std::min(place, from + room - length), from);
}

// The window below may reach over the edge of the desktop: a popup has no frame by which it could be moved.
window_request as_popup(const PWS* task) {
  const auto& [left, top, right, bottom] = task->popup_rect;
  const PWS* const opener = task->parent_pws;
  window* const below = opener && opener->task_window ? opener->task_window.load() : global.main_window;
  const box desktop = desktop_place(below), main = place_of(global.main_window);
  const int width = right - left, depth = bottom - top;
  return {.width = width,
          .depth = depth,
          .x = kept_within(desktop.x, desktop.width, main.x + left, width),
          .y = kept_within(desktop.y, desktop.depth, main.y + top, depth),
          .owner = below,
          .framed = false};
}

// Screens open over the main window, each a little below the one before, as large as the desktop allows. They
// have no owner: the main window can come in front of them, so that its menu is seen.
window_request as_screen(const PWS* task) {
  const box desktop = desktop_place(global.main_window), main = place_of(global.main_window);
  const int frame = 40 * screen_scale() / 100, step = 26 * screen_scale() / 100;
  const int zoom = std::min({screen_scale(), percent(desktop.width - frame / 2, task->design_width),
                             percent(desktop.depth - frame, task->design_height)});
  // Rounded up: the screen fits itself into the window by whole percents, rounded down.
  const int wanted = (task->design_width * scale_across(zoom) + 99) / 100,
            depth = (task->design_height * zoom + 99) / 100;
  const int width = std::min(wanted, desktop.width - frame / 2);
  const int place = step * static_cast<int>(1 + views.size() % 6);
  return {.width = width,
          .depth = depth,
          .x = kept_within(desktop.x, desktop.width, main.x + place, width),
          .y = kept_within(desktop.y + frame, desktop.depth - frame, main.y + frame + place, depth)};
}

// Where the user has gone on while this screen was on its way: what he types there is not for this one. Null:
// he waits for it, in its opener or in what that has opened before.
window* works_elsewhere(const PWS* task) {
  const PWS* const opener = task->parent_pws;
  if (!opener || !opener->task_window) return nullptr;
  if (works_in && works_in == global.protected_pws) return global.main_window;
  const lock_scope hold(views_lock), stays(global.use_count_lock);
  const auto used = std::ranges::find(views, works_in, &task_view::task);
  if (used == views.end()) return nullptr;
  for (const PWS* p = works_in; p; p = p->parent_pws)
    if (p == opener) return nullptr;
  return used->shown;
}

window* window_for(PWS* task, bool activated) {
  const bool popup = task->has(flag::is_popup) && task->popup_rect[2] > task->popup_rect[0];
  window_request wanted = popup ? as_popup(task) : as_screen(task);
  wanted.title = task->first_caption;
  wanted.activated = activated;
  window* made = open_window(wanted, {.input = window_input,
                                      .resized = window_resized,
                                      .placed = take_popups_along,
                                      .close_asked = window_close_asked,
                                      .activated = window_activated});
  lock_scope hold(views_lock);
  views.push_back({made, task, wanted.owner, place_of(made), task->scale_y});
  return made;
}

void make_window(PWS* task) {
  if (!task->design_width || !task->design_height) {
    task->design_width = global.base_width;
    task->design_height = global.base_height;
  }
  text_copy_max(task->first_caption, *task->caption ? task->caption : task->screen_name,
                sizeof task->first_caption - 1);
  window* const elsewhere = works_elsewhere(task);
  if (!task->task_window) task->task_window = window_for(task, !elsewhere);
  if (elsewhere)
    bring_to_front(elsewhere);
  else
    note_in_front(task);
  fit_zoom(task, task->task_window);
  refresh_task_dc(task);
  task->raise(flag::window_made);
  wake(&task->paint_flags);
  windows_changed();
}

void drop_contexts(PWS* task) {
  for (device_context* dc : {task->window_dc, task->measure_dc})
    if (dc) destroy_context(dc);
  task->window_dc = task->output_dc = task->buffer_dc = task->measure_dc = nullptr;
}

// What the task hasn't taken was typed for the menu. That may hand it back: where it waits for this screen.
void type_into_menu(PWS* task) {
  std::vector<user_input> typed;
  for (queued_key k; take_key(task, &k);)
    if (k.code < key::mouse_down) typed.push_back({.code = k.code, .shift = k.shift, .typed_at = k.typed_at});
  for (const user_input& i : typed) main_window_input(i);
}

void close_task_window(PWS* task) {
  window* w = task->task_window;
  bool last;
  {
    lock_scope hold(views_lock);
    std::erase_if(views, [&](auto& v) { return v.task == task; });
    last = views.empty();
  }
  if (last && w) {
    bring_to_front(global.main_window);
    type_into_menu(task);
  }
  window* own = w;
  coming_to_front.compare_exchange_strong(own, nullptr);
  is_open(coming_to_front) ? leave_window(w) : close_window(w);
  drop_contexts(task);
  task->task_window = nullptr;
  wake(&task->task_window);
  windows_changed();
}

void carry_out(PWS* task, window_command command, int argument) {
  window* w = task->task_window;
  switch (command) {
    case window_command::make: make_window(task); break;
    case window_command::close: close_task_window(task); break;
    case window_command::activate:
      note_in_front(task);
      activate_window(w);
      break;
    case window_command::cursor: set_mouse_shape(w, static_cast<mouse_shape>(argument)); break;
    case window_command::show: break;  // the screen follows each change of the picture by itself
  }
}

bool next_command() {
  waiting_command next;
  {
    lock_scope hold(commands_lock);
    if (commands.empty()) return false;
    next = commands.front();
    commands.pop_front();
  }
  const pws_scope as(next.task);
  if (as.task) carry_out(next.task, next.command, next.argument);
  return true;
}

// Without a main thread nobody shall wait for a window.
void answer_at_once(PWS* task, window_command command) {
  if (command == window_command::make) {
    task->raise(flag::window_made);
    wake(&task->paint_flags);
  } else if (command == window_command::close) {
    task->task_window = nullptr;
    wake(&task->task_window);
  }
}

}

void post_window_command(PWS* task, window_command command, int argument) {
  {
    lock_scope hold(commands_lock);
    commands.push_back({task, command, argument});
  }
  if (post_to_main([] { next_command(); })) return;
  lock_scope hold(commands_lock);
  commands.clear();
  answer_at_once(task, command);
}

void send_window_command(PWS* task, window_command command, int argument) {
  const dc_yield rest(task->dc_lock);
  post_window_command(task, command, argument);
  if (!on_main_thread()) {
    call_on_main([] {});
    return;
  }
  while (next_command()) {
  }
}

// Contexts -------------------------------------------------------------------------------------------------

// One context serves as window and back buffer: what is painted stays in the window's picture.
void refresh_task_dc(PWS* task) {
  window* w = task->task_window;
  if (!w) return;
  if (!task->window_dc) task->window_dc = create_window_context(w);
  if (!task->output_dc) task->output_dc = task->window_dc;
  if (!task->buffer_dc) task->buffer_dc = task->window_dc;
  if (!task->measure_dc) task->measure_dc = create_context_beside(task->window_dc);
}

void paint_background_hook(device_context* dc) {
  fill_box(dc, clip_bounds(dc), find_brush(plain_colour(global.colour_blocks[look::display].fill)));
}

// Captions -------------------------------------------------------------------------------------------------

void set_task_caption(PWS* task, const char* text) {
  std::string title;
  {
    lock_scope hold(views_lock);
    text_copy_max(task->caption, text, sizeof task->caption - 1);
    title = *text ? text : task->first_caption;
  }
  window* w = task->task_window;
  if (!w) return;
  set_title(w, title.c_str());
  post_to_main(windows_changed);
}

std::vector<task_caption> task_captions() {
  lock_scope hold(views_lock);
  std::vector<task_caption> all;
  for (const task_view& v : views)
    if (!v.task->has(flag::is_popup))
      all.push_back({v.shown, *v.task->caption ? v.task->caption : v.task->first_caption});
  return all;
}

// For scripts, and for the end -----------------------------------------------------------------------------

void activate_main_window() {
  main_in_front = true;
  works_in = global.protected_pws;
  bring_to_front(global.main_window);
}

void back_to_menu(PWS* task) {
  call_on_main([task] {
    activate_main_window();
    type_into_menu(task);
  });
}

void bring_to_front(window* w) {
  expect_in_front(w);
  activate_window(w);
}

// With a key of the desktop, since the last window was asked for.
static bool user_switches() {
  const std::uint32_t since = clock_ms() - coming_since;
  return switch_key_pressed_at() && clock_ms() - switch_key_pressed_at() <= since;
}

bool has_come_to_front(window* w) {
  if (w == coming_to_front) {
    told_of_coming = true;
  } else if ((told_of_coming && (clock_ms() - coming_since > echo_ms || user_switches())) ||
             !is_open(coming_to_front)) {
    coming_to_front = nullptr;
  } else {
    if (told_of_coming) activate_window(coming_to_front);  // which `w` has covered
    return false;
  }
  main_in_front = w == global.main_window;
  return true;
}

bool queue_for_coming_screen(const user_input& i) {
  if (const window* w = meant_for(global.main_window, i); w != global.main_window) {
    queue_in(w, i);
    return true;
  }
  const lock_scope stays(global.use_count_lock);
  PWS *const main = current_pws(), *const task = i.code < key::mouse_down ? typed_into(main) : main;
  if (!comes_by_itself(task, i) && task != main) queue_input(task, i);
  return task != main;
}

bool queue_for_message(const user_input& i) {
  PWS* task = global.message_pws;
  if (task) queue_input(task, i);
  return task;
}

void take_popups_along(window* below) {
  lock_scope hold(views_lock);
  const box place = place_of(below);
  const PWS* const screen_below = task_of(below);
  for (const task_view& v : views) {
    if (v.below != below || !v.zoom) continue;
    if (screen_below && v.task->has(flag::parent_scale)) take_scale(v.task, screen_below->scale_y);
    const int zoom = v.task->has(flag::parent_scale) ? v.task->scale_y : v.zoom;
    const int width = v.opened.width * zoom / v.zoom, depth = v.opened.depth * zoom / v.zoom;
    move_window(v.shown,
                {place.x + (place.width - width) / 2, place.y + (place.depth - depth) / 2, width, depth});
  }
}

PWS* front_task() {
  if (main_in_front) return nullptr;
  {
    lock_scope hold(views_lock);
    if (!views.empty()) {
      const auto home =
          std::find_if(views.begin(), views.end(), [](auto& v) { return v.task == global.home_pws; });
      return waited_for(home == views.end() ? views.back().task : home->task);
    }
  }
  return nullptr;
}

int scale_across(int down) {
  constexpr int usual_size = 16;
  const int largest = std::max<int>({usual_size, global.default_font_size, global.second_font_size});
  return std::min(down * largest / usual_size, widest_scale(down));
}

void take_scale(PWS* task, int down) {
  task->scale_x = static_cast<std::uint16_t>(scale_across(down));
  task->scale_y = static_cast<std::uint16_t>(down);
}

window* window_of_opener(PWS* task) {
  const lock_scope stays(global.use_count_lock);
  if (task->task_window) return nullptr;
  while (task && !task->task_window)
    task = task->starting && !task->has(flag::driven) ? task->parent_pws.load() : nullptr;
  return task ? task->task_window.load() : nullptr;
}

PWS* typed_into(PWS* task) {
  const lock_scope stays(global.use_count_lock);
  for (;;) {
    PWS* const child = task->child_pws;
    if (!child || child->has(flag::driven) || child->has(flag::ended)) return task;
    const bool takes_keys = child->task_window ? task->waiting_for_child != 0 : child->starting.load();
    if (!takes_keys) return task;
    task = child;
  }
}

bool waits_for_keys(PWS* task) {
  lock_scope hold(task->key_lock);
  return task->has(flag::waiting_for_keys) && !task->key_count && !task->script_mode && !task->resize_pending;
}

bool ask_open_screen(int request) {
  const auto has_time = [](PWS* task) {
    return waits_for_keys(task) && !task->dispatch_busy && !task->has(flag::question_waits);
  };
  if (std::ranges::none_of(tasks_with_windows(), has_time)) return false;
  works_in = nullptr;  // he waits for what he has chosen
  global.hot_request = static_cast<std::int16_t>(request);
  wake(&global.hot_request);
  return true;
}

std::vector<PWS*> tasks_with_windows() {
  lock_scope hold(views_lock);
  std::vector<PWS*> all;
  for (const task_view& v : views) all.push_back(v.task);
  return all;
}

// Ends -----------------------------------------------------------------------------------------------------

int breaks_pressed() { return breaks; }

void task_end_hook() { post_to_main(windows_changed); }

void main_busy(int busy) {
  const auto hold = [busy] { hold_menu(busy); };
  if (on_main_thread())
    hold();
  else
    post_to_main(hold);
}

void forget_pws(PWS* task) {
  {
    lock_scope hold(commands_lock);
    std::erase_if(commands, [&](auto& c) { return c.task == task; });
  }
  lock_scope hold(views_lock);
  std::erase_if(views, [&](auto& v) { return v.task == task; });
}

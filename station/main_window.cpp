#include "main_window.h"
#include <utility>
#include "global_record.h"
#include "platform/code_page.h"
#include "platform/main_thread.h"
#include "platform/windows.h"
#include "task_windows.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

namespace {

constexpr colour strip = rgb(251, 252, 253), edge = rgb(205, 212, 221), ground = rgb(232, 236, 241);
constexpr colour name_ink = rgb(205, 213, 223), card = rgb(255, 255, 255), heading_ink = rgb(52, 92, 148);
constexpr colour entry_ink = rgb(28, 38, 50), under_mouse = rgb(236, 243, 251),
                 chosen_ground = rgb(36, 99, 176);
constexpr colour chosen_ink = rgb(255, 255, 255);

std::vector<menu_entry> menu;
std::function<void(const menu_entry&)> chosen;
std::vector<task_caption> open_windows;
std::vector<user_input> kept_inputs;  // while the menu is held
int held = 0;
int current = -1, touched = -1;  // places on the board: the keyboard's and the mouse's

int scaled(int length) {
  static const int percent = screen_scale();
  return length * percent / 100;
}

// A line of the board: an entry of the menu, or behind them an open window.
struct board_line {
  std::string title;
  bool heading = false;
  box place{};
};
std::vector<board_line> board;

int menu_lines() { return static_cast<int>(menu.size()); }
bool can_choose(int line) {
  return line >= 0 && line < static_cast<int>(board.size()) && !board[line].heading;
}

// Each heading begins a card. Cards stand below each other while there's room, then in the next column.
void lay_out_board(int width, int depth) {
  board.clear();
  for (const menu_entry& e : menu) board.push_back({e.title, e.command.empty()});
  if (!open_windows.empty()) board.push_back({"Open windows", true});
  for (const task_caption& w : open_windows) board.push_back({w.caption});

  const int margin = scaled(22), gap = scaled(14), line_depth = scaled(26), top = scaled(30) + margin;
  const int columns = std::max((width - 2 * margin + gap) / scaled(250), 1);
  const int column_width = (width - 2 * margin - (columns - 1) * gap) / columns;
  int x = margin, y = top;
  for (std::size_t first = 0, end; first < board.size(); first = end) {
    for (end = first + 1; end < board.size() && !board[end].heading;) ++end;
    const int needed = static_cast<int>(end - first) * line_depth + gap;
    if (y > top && y + needed > depth - margin) {
      x += column_width + gap;
      y = top;
    }
    for (std::size_t n = first; n < end; ++n, y += line_depth)
      board[n].place = {x, y, column_width, line_depth};
    y += gap;
  }
}

void paint_line(device_context* dc, const board_line& line, int n) {
  const box& b = line.place;
  const bool lit = n == current && !line.heading;
  fill_box(dc, b, find_brush(lit ? chosen_ground : n == touched && !line.heading ? under_mouse : card));
  text_style& style = style_of(dc);
  const int height = scaled(line.heading ? 17 : 18);
  style.face = find_font({.height = height, .weight = line.heading ? 700 : 400});
  style.ink = lit ? chosen_ink : line.heading ? heading_ink : entry_ink;
  const int x = b.x + scaled(12), fits = how_many_fit(dc, line.title.c_str(), b.width - scaled(20));
  put_text(dc, x, b.y + (b.depth - height) / 2, line.title.c_str(), fits);
  if (line.heading) fill_box(dc, {b.x, b.y + b.depth - 1, b.width, 1}, find_brush(edge));
}

void paint_name(device_context* dc, const box& all, int top) {
  constexpr const char* name = "Quorvald";
  style_of(dc).face = find_font({.height = scaled(54)});
  style_of(dc).ink = name_ink;
  put_text(dc, (all.width - width_of(dc, name)) / 2, top + (all.depth - top) / 6, name);
}

void paint_strip(device_context* dc, int width, int depth) {
  fill_box(dc, {0, 0, width, depth}, find_brush(strip));
  fill_box(dc, {0, depth, width, 1}, find_brush(edge));
  text_style& style = style_of(dc);
  style.face = find_font({.height = scaled(17)});
  style.ink = entry_ink;
  const int y = (depth - scaled(17)) / 2;
  if (*global.user_name)
    put_text(dc, width - scaled(14) - width_of(dc, global.user_name), y, global.user_name);
}

void paint_main_window() {
  const box all = place_of(global.main_window);
  device_context* dc = global.main_window_dc;
  const paint_scope together(dc);
  const int strip_depth = scaled(30);
  fill_box(dc, {0, strip_depth + 1, all.width, all.depth}, find_brush(ground));
  paint_strip(dc, all.width, strip_depth);
  if (menu.empty()) return paint_name(dc, all, strip_depth);
  lay_out_board(all.width, all.depth);
  for (std::size_t n = 0; n < board.size(); ++n) paint_line(dc, board[n], static_cast<int>(n));
}

// Choosing -------------------------------------------------------------------------------------------------

void choose(int line) {
  if (!can_choose(line)) return;
  current = line;
  paint_main_window();
  if (line < menu_lines()) return chosen(menu_entry(menu[line]));
  activate_window(open_windows[line - menu_lines() - 1].shown);
}

void step(int by) {
  const int count = static_cast<int>(board.size());
  for (int n = 1, line = current < 0 && by < 0 ? 0 : current; n <= count; ++n) {
    line = (line + by + count) % count;
    if (can_choose(line)) return void(current = line);
  }
}

// The line at the same height in the next column.
void step_aside(int direction) {
  if (!can_choose(current)) return step(1);
  const box from = board[current].place;
  int best = -1, least = INT32_MAX;
  for (int n = 0; n < static_cast<int>(board.size()); ++n) {
    const box& b = board[n].place;
    if (!can_choose(n) || (b.x - from.x) * direction <= 0) continue;
    const int distance = std::abs(b.x - from.x) * 10 + std::abs(b.y - from.y);
    if (distance < least) least = distance, best = n;
  }
  if (best >= 0) current = best;
}

void step_to_letter(std::uint16_t letter) {
  const int count = static_cast<int>(board.size());
  for (int n = 1; n <= count; ++n) {
    const int line = (std::max(current, 0) + n) % count;
    if (can_choose(line) && upper_case[board[line].title[0]] == upper_case[letter])
      return void(current = line);
  }
}

int line_at(int x, int y) {
  for (std::size_t n = 0; n < board.size(); ++n) {
    const box& b = board[n].place;
    if (x >= b.x && x < b.x + b.width && y >= b.y && y < b.y + b.depth) return static_cast<int>(n);
  }
  return -1;
}

void use_menu(const user_input& i) {
  if (board.empty()) return;
  switch (i.code) {
    case key::mouse_move: {
      const int line = line_at(i.x, i.y);
      if (line == touched) return;
      touched = line;
      break;
    }
    case key::mouse_up: return choose(line_at(i.x, i.y));
    case key::enter: return choose(current);
    case key::up: step(-1); break;
    case key::down:
    case key::tab: step(1); break;
    case key::left: step_aside(-1); break;
    case key::right: step_aside(1); break;
    case key::home: current = -1, step(1); break;
    case key::end: current = 0, step(-1); break;
    default:
      if (i.code <= ' ' || i.code > 255) return;
      step_to_letter(i.code);
  }
  paint_main_window();
}

void take_input(window*, const user_input& i) {
  if (queue_for_message(i)) return;
  if (held && i.code != key::mouse_move)
    kept_inputs.push_back(i);
  else
    use_menu(i);
}

}

bool open_main_window(std::function<void()> close_asked) {
  const box desktop = desktop_place();  // the frame needs room too
  window* w = open_window({.title = "Quorvald",
                           .width = std::min(scaled(1180), desktop.width * 19 / 20),
                           .depth = std::min(scaled(806), desktop.depth * 9 / 10)},
                          {.input = take_input,
                           .resized = [](window*) { paint_main_window(); },
                           .close_asked = [close_asked](window*) { close_asked(); }});
  if (!w) return false;
  global.main_window = global.command_window = w;
  global.main_window_dc = create_window_context(w);
  paint_main_window();
  for (std::atomic<window*>& place : global.program_windows) {  // the last one tells that all are there
    place = w;
    wake(&place);
  }
  return true;
}

void close_main_window() {
  close_window(std::exchange(global.main_window, nullptr));
  destroy_context(global.main_window_dc.exchange(nullptr));
  global.command_window = nullptr;
  for (std::atomic<window*>& place : global.program_windows) place = nullptr;
  menu.clear();
  board.clear();
}

void show_menu(std::vector<menu_entry> entries, std::function<void(const menu_entry&)> when_chosen) {
  menu = std::move(entries);
  chosen = std::move(when_chosen);
  current = touched = -1;
  windows_changed();
}

void hold_menu(bool hold) {
  held += hold ? 1 : -1;
  if (held) return;
  for (const user_input& i : std::exchange(kept_inputs, {})) use_menu(i);
}

void windows_changed() {
  if (!global.main_window) return;
  open_windows = task_captions();
  paint_main_window();
  if (menu.empty() || can_choose(current)) return;
  current = -1;  // the window that was marked has closed
  step(1);
  paint_main_window();
}

/*
 * Draws the main window and turns keys and mouse into the choice of a menu entry or an open
 * window. `board` has a line for each of them; paint_main_window rebuilds it from `menu` and
 * `open_windows`, lays it out and draws it, so a change of state shows once it's painted again.
 * main_window_input offers input to queue_for_message, keeps it while the menu is held, and
 * otherwise offers it to queue_for_coming_screen before use_menu acts on it. An entry is opened by
 * a function posted to the main thread, and kept input is replayed when the last hold ends.
 */
#include "main_window.h"
#include <sstream>
#include <utility>
#include "global_record.h"
#include "platform/main_thread.h"
#include "platform/windows.h"
#include "station/station.h"
#include "task_windows.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

namespace {

constexpr colour strip = rgb(251, 252, 253), edge = rgb(205, 212, 221), ground = rgb(232, 236, 241);
constexpr colour name_ink = rgb(205, 213, 223), card = rgb(255, 255, 255), heading_ink = rgb(52, 92, 148);
constexpr colour entry_ink = rgb(28, 38, 50), under_mouse = rgb(236, 243, 251),
                 chosen_ground = rgb(36, 99, 176);
constexpr colour chosen_ink = rgb(255, 255, 255), faint_ink = rgb(158, 168, 181);

std::vector<menu_entry> menu;
std::function<void(const menu_entry&)> chosen;
std::vector<task_caption> open_windows;
std::vector<user_input> kept_inputs;  // while the menu is held, or only comes
int held = 0;
int current = -1, touched = -1;  // places on the board: the keyboard's and the mouse's
int pressed = -1;                // where the button went down; the second click of a double click isn't one
int scrolled = 0, most_scrolled = 0;
std::string company_name;
std::string typed;  // of the title that the user looks for

// Lengths are given for a scale of 100 percent and rounded down: 17 at 150 percent gives 25.
int scaled(int length) {
  static const int percent = screen_scale();
  return length * percent / 100;
}
int strip_depth() { return scaled(36); }
int margin() { return scaled(18); }

// A line of the board: an entry of the menu, or behind them an open window.
struct board_line {
  std::string title;
  bool heading = false;
  box place{};  // as if the board weren't scrolled
};
// The menu's lines come first, with the same numbers as in `menu`, then the heading of the open
// windows, then these. choose counts on this order.
std::vector<board_line> board;

int menu_lines() { return static_cast<int>(menu.size()); }
int board_lines() { return static_cast<int>(board.size()); }
bool can_choose(int line) { return line >= 0 && line < board_lines() && !board[line].heading; }

// An empty `text` begins every title, so before anything is typed every line that can be chosen
// fits.
bool begins_with(const std::string& title, const std::string& text) {
  return !text_compare_n_nocase(title.c_str(), text.c_str(), static_cast<int>(text.size()));
}

// The blank before it makes sure that a word begins there: "ord" is found in "Sales Orders" but
// not in "Records".
bool has_word(const std::string& title, const std::string& beginning) {
  return begins_with(title, beginning) || text_find_nocase(title.c_str(), (" " + beginning).c_str());
}

// 2: the title begins with what was typed; 1: words of it or of its heading do. "pur" and "pur or" are the
// Orders below Purchases.
int fit_of(int line) {
  // Takes -1 too and gives 0, which look_for needs for its first comparison.
  if (!can_choose(line)) return 0;
  const std::string& title = board[line].title;
  if (begins_with(title, typed)) return 2;
  int heading = line;
  while (heading > 0 && !board[heading].heading) --heading;
  std::istringstream words(typed);
  for (std::string word; words >> word;)
    if (!has_word(title, word) && !has_word(board[heading].title, word)) return 0;
  return 1;
}

// Places ---------------------------------------------------------------------------------------------------

// Each heading begins a card. Cards stand below each other up to `depth`, then in the next column. Gives how
// many columns they take.
int place_cards(int first, int end, box column) {
  const int gap = scaled(14), line_depth = scaled(26);
  int y = 0, columns = 1;
  for (int behind; first < end; first = behind) {
    for (behind = first + 1; behind < end && !board[behind].heading;) ++behind;
    // A card that begins a column stays there even if it's too long. At 100 percent and a depth of
    // 200, a heading with five entries leaves y at 176; a card of three lines would then need 264
    // and goes to the next column.
    if (y && y + (behind - first) * line_depth + scaled(10) > column.depth) {
      column.x += column.width + gap;
      y = 0;
      ++columns;
    }
    for (int n = first; n < behind; y += board[n++].place.depth)
      board[n].place = {column.x, column.y + y, column.width,
                        line_depth + (board[n].heading ? scaled(6) : 0)};
    y += gap;
  }
  return columns;
}

// The menu's columns are about equally long. Open windows have one of their own, so that no entry moves when
// a screen opens.
void lay_out_board(int width, int depth) {
  board.clear();
  for (const menu_entry& e : menu) board.push_back({e.title, e.command.empty()});
  board.push_back({"Open windows", true});
  for (const task_caption& w : open_windows) board.push_back({w.caption});

  // Columns have one gap fewer than their number, so one is added here. At 100 percent a width of
  // 1180 gives a room of 1158 and 5 columns, each 217 wide.
  const int gap = scaled(14), room = width - 2 * margin() + gap;
  // At least 2: the last is for open windows, and the depth grows until the menu fits in the
  // others. With 1 column that loop would never end, since place_cards gives at least 1.
  const int columns = std::clamp(room / scaled(225), 2, 7);
  box column{margin(), strip_depth() + margin(), room / columns - gap, scaled(200)};
  while (place_cards(0, menu_lines(), column) >= columns) column.depth += scaled(13);
  column.x += (columns - 1) * (column.width + gap);
  place_cards(menu_lines(), board_lines(), column);

  most_scrolled = 0;
  for (const board_line& line : board)
    most_scrolled = std::max(most_scrolled, line.place.y + line.place.depth + margin() - depth);
  // The board may have become shorter, and the wheel and scroll_to_current set `scrolled` without
  // regard to its ends.
  scrolled = std::clamp(scrolled, 0, most_scrolled);
}

void scroll_to_current() {
  if (!can_choose(current)) return;
  const box& b = board[current].place;
  // The line above, which may be the heading, should be seen too. If the window is too low for
  // both bounds, the later one wins and keeps the lower edge of the current line in view.
  const int highest = b.y - (current ? board[current - 1].place.depth : 0) - strip_depth() - margin();
  scrolled = std::min(scrolled, highest);
  scrolled = std::max(scrolled, b.y + b.depth + margin() - place_of(global.main_window).depth);
}

// Painting -------------------------------------------------------------------------------------------------

void paint_line(device_context* dc, int n) {
  const board_line& line = board[n];
  box b = line.place;
  b.y -= scrolled;
  const bool lit = n == current && !line.heading, last = n + 1 == board_lines() || board[n + 1].heading;
  const int above = line.heading, below = line.heading || last;
  fill_box(dc, {b.x - 1, b.y - above, b.width + 2, b.depth + above + below}, find_brush(edge));
  fill_box(dc, {b.x, b.y, b.width, b.depth - (line.heading && !last)},
           find_brush(lit            ? chosen_ground
                      : line.heading ? strip
                      : n == touched ? under_mouse
                                     : card));
  text_style& style = style_of(dc);
  const int height = scaled(17);
  style.face = find_font({.height = height, .weight = line.heading ? 700 : 400});
  style.ink = lit ? chosen_ink : line.heading ? heading_ink : fit_of(n) ? entry_ink : faint_ink;
  std::string title = line.title;
  const int room = b.width - scaled(20);
  if (width_of(dc, title.c_str()) > room)
    title = title.substr(0, how_many_fit(dc, title.c_str(), room - width_of(dc, "\x85"))) + '\x85';
  put_text(dc, b.x + scaled(12), b.y + (b.depth - height) / 2, title.c_str());
}

void paint_thumb(device_context* dc, const box& all) {
  if (!most_scrolled) return;
  // The thumb takes the share of the track that the window shows of the whole. With a strip of 36,
  // a track of 770 and 230 to scroll it's 592 long; fully scrolled it starts at 214 and ends at
  // the window's lower edge, 806.
  const int track = all.depth - strip_depth(), length = track * track / (track + most_scrolled);
  const int y = strip_depth() + (track - length) * scrolled / most_scrolled;
  fill_box(dc, {all.width - scaled(8), y, scaled(5), length}, find_brush(faint_ink));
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
  const int user_at = width - margin() - width_of(dc, global.user_name);
  put_text(dc, user_at, y, global.user_name);
  const auto plain = std::exchange(style.face, find_font({.height = scaled(17), .weight = 700}));
  put_text(dc, margin(), y, company_name.c_str());
  if (menu.empty()) return;
  // Measured while the bold face is still set, in which the name was drawn.
  const int hint_at = margin() + width_of(dc, company_name.c_str()) + (company_name.empty() ? 0 : scaled(32));
  style.face = plain;
  style.ink = typed.empty() ? faint_ink : heading_ink;
  std::string hint = "Type to find an entry.  Alt+Home comes back here from any screen.";
  if (hint_at + width_of(dc, hint.c_str()) > user_at - margin()) hint.erase(hint.find('.') + 1);
  put_text(dc, hint_at, y, (typed.empty() ? hint : "Find: " + typed).c_str());
}

void paint_main_window() {
  const box all = place_of(global.main_window);
  device_context* dc = global.main_window_dc;
  const paint_scope together(dc);
  fill_box(dc, {0, 0, all.width, all.depth}, find_brush(ground));
  if (menu.empty()) {
    // An empty board tells use_menu that there is no menu yet to act on.
    board.clear();
    paint_name(dc, all, strip_depth());
  } else {
    lay_out_board(all.width, all.depth);
    for (int n = 0; n < board_lines(); ++n) paint_line(dc, n);
    paint_thumb(dc, all);
  }
  // Last, to cover the lines that have been scrolled up under the strip.
  paint_strip(dc, all.width, strip_depth());
}

// Choosing -------------------------------------------------------------------------------------------------

// What it opens may wait for the user: not while his key is still being handed over. What he types next is
// meant for it.
void open_entry(const menu_entry& e) {
  hold_menu(true);
  // The entry is copied, since `menu` may be replaced before the function runs.
  post_to_main([e] {
    if (chosen) chosen(e);
    hold_menu(false);
  });
}

void choose(int line) {
  if (!can_choose(line)) return;
  current = line;
  typed.clear();
  paint_main_window();
  if (line < menu_lines()) return open_entry(menu[line]);
  bring_to_front(open_windows[line - menu_lines() - 1].shown);
}

void step(int by) {
  const int count = static_cast<int>(board.size());
  for (int n = 1, line = current < 0 && by < 0 ? 0 : current; n <= count; ++n) {
    line = (line + by + count) % count;
    if (fit_of(line)) {
      current = line;
      return;
    }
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
    // Sideways counts ten times as much, so that the next column wins over farther ones: with 231
    // from column to column it costs 2310, the one behind it 4620.
    const int distance = std::abs(b.x - from.x) * 10 + std::abs(b.y - from.y);
    if (distance < least) {
      least = distance;
      best = n;
    }
  }
  if (best >= 0) current = best;
}

// Where nothing fits, nothing is marked: Enter must not open what was never meant.
void look_for(const std::string& text) {
  typed = text;
  int best = -1;
  for (int n = 0; n < board_lines(); ++n)
    if (fit_of(n) > fit_of(best)) best = n;
  if (best < 0) ring_bell();
  // When the last typed character is deleted, everything fits again and the mark is left as it is.
  if (best < 0 || !typed.empty()) current = best;
}

void open_marked() {
  if (can_choose(current)) return choose(current);
  ring_bell();
  typed.clear();  // what is typed next is looked for anew
  paint_main_window();
}

int line_at(int x, int y) {
  if (y <= strip_depth()) return -1;
  y += scrolled;
  for (std::size_t n = 0; n < board.size(); ++n) {
    const box& b = board[n].place;
    if (x >= b.x && x < b.x + b.width && y >= b.y && y < b.y + b.depth) return static_cast<int>(n);
  }
  return -1;
}

void use_menu(const user_input& i) {
  if (board.empty()) {
    if (*global.user_name && i.code < key::mouse_down) kept_inputs.push_back(i);  // who has just signed on
    return;
  }
  switch (i.code) {
    case key::mouse_move:
      if (const int line = line_at(i.x, i.y); line != std::exchange(touched, line)) paint_main_window();
      return;
    case key::wheel_up:
    case key::wheel_down:
      scrolled += scaled(i.code == key::wheel_up ? -78 : 78);
      touched = -1;
      return paint_main_window();
    case key::mouse_down: pressed = line_at(i.x, i.y); return;
    case key::mouse_up:
      // Counts only when the button is released on the line where it went down. Outside the lines
      // both are -1, which choose ignores.
      if (const int line = line_at(i.x, i.y); line == std::exchange(pressed, -1)) choose(line);
      return;
    case key::enter: return i.repeated ? void() : open_marked();
    case key::shift_f1: return open_entry({"", "TASK"});
    case key::up: step(-1); break;
    case key::down: step(1); break;
    case key::tab: step(i.shift & shift_state::shift ? -1 : 1); break;
    case key::left:
      typed.clear();
      step_aside(-1);
      break;
    case key::right:
      typed.clear();
      step_aside(1);
      break;
    case key::home:
      typed.clear();
      current = -1;
      step(1);
      break;
    case key::end:
      typed.clear();
      current = 0;
      step(-1);
      break;
    case key::esc: typed.clear(); break;
    case key::backspace: look_for(typed.substr(0, typed.size() - !typed.empty())); break;
    default:
      // A blank can follow typed text but not begin it: the lowest code is 33 while `typed` is
      // empty, else 32.
      if (i.code < ' ' + typed.empty() || i.code > 255) return;
      look_for(typed + static_cast<char>(i.code));
  }
  scroll_to_current();
  paint_main_window();
}

void use_kept_inputs() {
  // The list is emptied before it's replayed, since an input may open an entry and hold the menu
  // again; those behind it are then kept anew, in their order.
  for (const user_input& i : std::exchange(kept_inputs, {})) main_window_input(i);
}

}

void main_window_input(const user_input& i) {
  if (queue_for_message(i)) return;
  if (held && i.code != key::mouse_move) {
    // Repeats are dropped, so a key held down doesn't go on working later.
    if (!i.repeated) kept_inputs.push_back(i);
  } else if (!queue_for_coming_screen(i))
    use_menu(i);
}

bool open_main_window(std::function<void()> close_asked) {
  const box desktop = desktop_place();  // the frame needs room too
  window* w = open_window({.title = "Quorvald",
                           .width = std::min(scaled(1180), desktop.width * 19 / 20),
                           .depth = std::min(scaled(806), desktop.depth * 9 / 10)},
                          {.input = [](window*, const user_input& i) { main_window_input(i); },
                           .resized = [](window*) { paint_main_window(); },
                           .placed = take_popups_along,
                           .close_asked = [close_asked](window*) { close_asked(); },
                           .activated =
                               [](window* own, bool active) {
                                 if (active) has_come_to_front(own);
                               }});
  if (!w) return false;
  // Painting reads the window and its context from the record, so both are set first.
  global.main_window = w;
  global.main_window_dc = create_window_context(w);
  global.frame_dcs[0] = create_window_context(w);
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
  destroy_context(std::exchange(global.frame_dcs[0], nullptr));
  for (std::atomic<window*>& place : global.program_windows) place = nullptr;
  menu.clear();
  board.clear();
}

void show_menu(std::vector<menu_entry> entries, std::function<void(const menu_entry&)> when_chosen,
               const char* company) {
  company_name = company;
  menu = std::move(entries);
  chosen = std::move(when_chosen);
  current = touched = -1;
  scrolled = 0;
  typed.clear();
  windows_changed();
  // Only now is there a board that can take them. While the menu is held, hold_menu sees to it
  // later.
  if (!held) use_kept_inputs();
}

void hold_menu(bool hold) {
  // A counter, so holds may overlap; each true needs its false, or the menu goes on keeping input
  // and doesn't act on it.
  held += hold ? 1 : -1;
  if (!held) use_kept_inputs();
}

void windows_changed() {
  if (!global.main_window) return;
  open_windows = task_captions();
  paint_main_window();
  // Asked after painting, which has rebuilt the board from the new captions.
  if (menu.empty() || can_choose(current)) return;
  current = -1;  // the window that was marked has closed
  step(1);
  paint_main_window();
}

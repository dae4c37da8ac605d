// The list of rows from which the user picks. It lies over the task's window and has a thread of its own that
// takes the task's keys: the task goes on adding rows meanwhile, but no further than a few hundred ahead of
// the user. So a list over any table opens at once, and reads only what he comes to see.
#include <unordered_set>
#include <utility>
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "dataset.h"
#include "global_record.h"
#include "hovertext/hovertext.h"
#include "kelhue/kelhue.h"
#include "keyin/key_source.h"
#include "list_cells.h"
#include "platform/code_page.h"
#include "platform/windows.h"
#include "screen/mouse.h"
#include "screen/workspace.h"

static global_record& global = *get_global_record();

namespace {

constexpr int rows_ahead = 500, rows_at_a_time = 10000;  // while a typed text is looked for

struct shown_column {
  int cell, x, width;
};

// One for each task that has ever shown a list; it stays for the next one.
struct picker {
  explicit picker(PWS* t) : task(t) {}
  PWS* const task;
  pick_list* list = nullptr;
  owner_lock rows_lock;  // the rows and all that is shown of them
  std::unordered_set<std::uint64_t> values;
  std::atomic<bool> complete{false};
  std::atomic<std::uint32_t> changes{0};
  std::atomic<bool> running{false}, end_asked{false};
  std::atomic<int> wanted{rows_ahead};  // rows
  std::atomic<bool> filler_rests{false};
  std::atomic<bool> finishing{false};  // the task has its answer, the thread is about to end

  // Only the list's thread
  std::vector<shown_column> columns;
  int marked = 0, top = 0, rows = 0, row_depth = 0, sorted_by = -1;
  bool pressed = false;  // the mouse, since the list stands
  std::string typed;
  bool unmatched = false;  // no row begins so yet,
  int searched = 0;        // of the first so many
  box place{}, window_place{};
  layer* over = nullptr;
  device_context* paper = nullptr;
  std::vector<int> needed;  // width of each cell in the rows measured so far
  int measured = 0;
  bool tip_stands = false;

  int count() const { return static_cast<int>(list->rows.size()); }
  bool marks() const { return list->options[1] & pick_flag::rows_may_be_marked; }
  int first_row_y() const { return 1 + 2 * row_depth; }  // under heading and titles
  void forget();
  font* letters(bool strong) const {
    return find_font({.height = row_depth * 8 / 10, .weight = strong ? 700 : 400});
  }
  void measure();
  void fit_columns(int percent, int margin);
  void lay_out();
  void show_tip();
  void close_tip();
  void close();
  void paint();
  void paint_cells(int y, const std::function<std::string(int)>& text, colour ink, bool strong);
  void move_to(int row);
  void sort_by(int column);
  void find_typed();
  int column_at_mouse() const;
  int row_at_mouse() const;
  enum class answer { goes_on, taken, mark, none };
  answer answer_click();
  answer answer_key(int code);
  bool still_fills() const { return !complete && !(list->state & pick_state::no_more_rows); }
  bool waits_for_rows(int code);
  void want(int count);
  bool may_repaint_screen() const { return task->resize_pending && (filler_rests || !still_fills()); }
  answer ask();
  void finish(answer);
};

void picker::forget() {
  values.clear();
  complete = false;
  wanted = rows_ahead;
  marked = top = 0;
  sorted_by = -1;
}

// Place and looks -------------------------------------------------------------------------------------------

// The first rows tell how wide the columns should be; later ones would only make them jump.
void picker::measure() {
  constexpr int enough_rows = 200;
  device_context* dc = create_context(0, 0);
  style_of(dc).face = letters(false);
  const int cells = std::min<int>(list->column_count, std::size(list->widths));
  needed.resize(cells);
  for (int n = 0; n < cells; ++n)
    needed[n] = std::max(needed[n], cell_width(dc, list->titles[n] ? list->titles[n] : "", list->formats[n]));
  for (; measured < std::min(count(), enough_rows); ++measured)
    for (int n = 0; n < cells; ++n)
      needed[n] = std::max(needed[n], cell_width(dc, list->rows[measured].cells[n], list->formats[n]));
  destroy_context(dc);
}

// Each is as wide as it was asked for or as its texts need. In a narrow window they first give up what they
// don't need, then the widest text does: a figure is never cut.
void picker::fit_columns(int percent, int margin) {
  columns.clear();
  for (int n = 0; n < static_cast<int>(needed.size()); ++n)
    if (!(list->formats[n] & pick_format::hidden) && list->widths[n])
      columns.push_back({n, 0, std::max(list->widths[n] * percent / 100, needed[n])});
  int too_much = margin * (static_cast<int>(columns.size()) + 2) - window_place.width;
  for (const shown_column& c : columns) too_much += c.width;
  const auto can_spare = [&](const shown_column& c) {
    return std::pair(c.width - std::min(needed[c.cell], c.width),
                     is_figure(list->formats[c.cell]) ? 0 : c.width);
  };
  for (; too_much > 0 && !columns.empty(); --too_much)
    --std::ranges::max_element(columns, {}, can_spare)->width;
  for (int x = margin; shown_column & c : columns) {
    c.x = x;
    x += c.width + margin;
  }
}

// Anew whenever rows have come or the window has changed. A complete list is no longer than its rows.
void picker::lay_out() {
  const lock_scope hold(rows_lock);
  const box before = place;
  window_place = room_for_layers(task->task_window);
  const int percent = std::max<int>(task->scale_y, 50), margin = 10 * percent / 100;
  if (std::exchange(row_depth, 22 * percent / 100) != row_depth || !over) needed.clear(), measured = 0;
  measure();
  fit_columns(percent, margin);
  const int room = window_place.depth / row_depth - 3;
  const int most = std::clamp<int>(list->height ? list->height : 16, 1, std::max(room, 1));
  rows = still_fills() ? most : std::clamp(count(), std::min(most, 3), most);
  const int right = columns.empty() ? 0 : columns.back().x + columns.back().width;
  place.width = std::min(std::max(right + 2 * margin, 220 * percent / 100), window_place.width);
  place.depth = first_row_y() + rows * row_depth + 1;
  place.x = window_place.x + (window_place.width - place.width) / 2;
  place.y = window_place.y + std::max((window_place.depth - place.depth) * 2 / 5, 0);
  if (over && !std::memcmp(&before, &place, sizeof place)) return;
  close();
  over = add_layer(task->task_window, place);
  paper = create_layer_context(over);
}

void picker::close() {
  if (!over) return;
  destroy_context(paper);
  remove_layer(std::exchange(over, nullptr));
}

void picker::paint_cells(int y, const std::function<std::string(int)>& text, colour ink, bool strong) {
  style_of(paper).face = letters(strong);
  for (const shown_column& c : columns)
    paint_cell(paper, {c.x, y, c.width, row_depth}, text(c.cell), list->formats[c.cell], ink);
}

void picker::paint() {
  const lock_scope hold(rows_lock);
  const paint_scope together(paper);
  const colour_block &plain = task->colours[task_look::line],
                     &current = task->colours[task_look::current_line];
  const colour frame = plain_colour(current.upper), ink = plain_colour(plain.text);
  fill_box(paper, {0, 0, place.width, place.depth}, find_brush(plain_colour(plain.lower)));
  fill_box(paper, {0, 0, place.width, row_depth}, find_brush(frame));
  style_of(paper).face = find_font({.height = row_depth * 8 / 10});
  style_of(paper).ink = plain_colour(plain.lower);
  const std::string heading = as_plain_text(*list->heading ? list->heading : task->first_caption);
  put_text(paper, columns.empty() ? 8 : columns[0].x, row_depth / 10, heading.c_str());
  const std::string state = !typed.empty()   ? "Find: " + typed
                            : still_fills()  ? "Searching..."
                            : count() > rows ? std::to_string(count()) + " rows"
                            : marks()        ? "Space marks"
                                             : "";
  const int state_x = place.width - row_depth / 2 - width_of(paper, state.c_str());
  if (state_x > row_depth + width_of(paper, heading.c_str()))
    put_text(paper, state_x, row_depth / 10, state.c_str());
  blend_box(paper, {0, row_depth, place.width, row_depth}, frame, 28);
  const auto title = [&](int n) { return as_plain_text(list->titles[n] ? list->titles[n] : ""); };
  paint_cells(row_depth, title, ink, false);
  for (int n = top; n < std::min(top + rows, count()); ++n) {
    const pick_row& row = list->rows[n];
    const int y = first_row_y() + (n - top) * row_depth;
    if (n == marked)
      fill_box(paper, {1, y, place.width - 2, row_depth}, find_brush(plain_colour(current.fill)));
    const auto cell = [&](int c) {
      if (list->formats[c] & pick_format::mark) return std::string(row.marked ? "\x95" : "");
      return row.cells[c];
    };
    paint_cells(y, cell, n == marked ? plain_colour(current.text) : ink, row.marked);
  }
  outline_box(paper, {0, 0, place.width, place.depth}, find_pen(frame));
  if (count() <= rows) return;
  const int track = rows * row_depth, length = std::max(track * rows / count(), 8);
  const int y =
      first_row_y() + static_cast<int>(static_cast<long long>(track - length) * top / (count() - rows));
  fill_box(paper, {place.width - 6, y, 4, length}, find_brush(frame));
}

// Moving, searching, sorting --------------------------------------------------------------------------------

void picker::move_to(int row) {
  marked = std::clamp(row, 0, std::max(count() - 1, 0));
  top = std::clamp(top, std::max(marked - rows + 1, 0), marked);
}

void picker::want(int count) {
  if (count <= wanted) return;
  wanted = count;
  wake(&wanted);
}

void picker::find_typed() {
  const bool more_come = still_fills();
  if (!unmatched) searched = 0;
  unmatched = false;
  const auto worded =
      std::ranges::find_if(columns, [&](auto& c) { return !(list->formats[c.cell] & pick_format::mark); });
  const int column = worded == columns.end() ? 0 : worded->cell;
  for (int n = std::exchange(searched, 0); n < count(); ++n) {
    const std::string cell = as_plain_text(list->rows[n].cells[column].c_str());
    const auto same = [](char a, char b) { return upper_case[a] == upper_case[b]; };
    if (cell.size() >= typed.size() && std::equal(typed.begin(), typed.end(), cell.begin(), same))
      return move_to(n);
  }
  if (more_come) {
    unmatched = true;
    searched = count();
    return want(count() + rows_at_a_time);
  }
  typed.pop_back();
  ring_bell();
  if (!typed.empty()) find_typed();
}

// What rows are ordered by: numbers by their value, dates (month, day, year) from the year on.
std::pair<double, std::string> order_of(const std::string& cell, std::uint32_t format) {
  std::string plain = as_plain_text(cell.c_str());
  if (format & pick_format::date) {
    std::erase_if(plain, [](char c) { return c < '0' || c > '9'; });
    if (plain.size() < 6) return {0, ""};
    std::string year = plain.substr(4);
    if (year.size() == 2) year.insert(0, year < "50" ? "20" : "19");
    return {0, year + plain.substr(0, 4)};
  }
  for (char& c : plain) c = static_cast<char>(upper_case[c]);
  const bool lettered = std::ranges::any_of(plain, [](char c) { return c >= 'A' && c <= 'Z'; });
  if (format & (pick_format::number | pick_format::money) && !lettered) {
    std::ranges::replace(plain, '<', '-');
    std::erase_if(plain, [](char c) { return (c < '0' || c > '9') && c != '.' && c != '-'; });
    const bool behind = !plain.empty() && plain.back() == '-';
    const double value = std::strtod(plain.c_str(), nullptr);
    return {behind ? -value : value, ""};
  }
  return {0, plain};
}

void picker::sort_by(int column) {
  const std::uint64_t here = count() ? list->rows[marked].value : 0;
  const bool back = sorted_by == column;
  sorted_by = back ? -1 : column;
  std::vector<std::pair<std::pair<double, std::string>, pick_row>> sorted;
  for (pick_row& r : list->rows)
    sorted.emplace_back(order_of(r.cells[column], list->formats[column]), std::move(r));
  std::stable_sort(sorted.begin(), sorted.end(),
                   [back](auto& a, auto& b) { return back ? b.first < a.first : a.first < b.first; });
  for (std::size_t n = 0; n < sorted.size(); ++n) list->rows[n] = std::move(sorted[n].second);
  for (int n = 0; n < count(); ++n)
    if (list->rows[n].value == here) return move_to(n);
}

// Keys ------------------------------------------------------------------------------------------------------

int picker::column_at_mouse() const {
  const int x = task->mousex - place.x;
  for (const shown_column& c : columns)
    if (x >= c.x && x < c.x + c.width) return c.cell;
  return -1;
}

int picker::row_at_mouse() const {
  const int x = task->mousex - place.x, y = task->mousey - place.y - first_row_y();
  if (x < 0 || x >= place.width || y < 0 || y >= rows * row_depth) return -1;
  const int row = top + y / row_depth;
  return row < count() ? row : -1;
}

picker::answer picker::answer_click() {
  const int column = column_at_mouse(), y = task->mousey - place.y;
  if (column >= 0 && y >= row_depth && y < first_row_y()) return sort_by(column), answer::goes_on;
  const int row = row_at_mouse();
  if (row < 0) return answer::goes_on;
  marked = row;
  return marks() && column >= 0 && list->formats[column] & pick_format::mark ? answer::mark : answer::taken;
}

// The task lends itself to this once it only waits for the choice.
void picker::show_tip() {
  const int row = row_at_mouse();
  if (row < 0 || still_fills() || !*task->directory_kind) return;
  marked = row;
  const pws_scope as(task);
  ini_G_hovertext();
  task->hover_block->record = list->rows[row].value;
  tip_stands =
      !call_export("hovertext", ("get_" + std::string(task->directory_kind) + "_tooltip").c_str(), "");
}

void picker::close_tip() {
  if (std::exchange(tip_stands, false)) close_message(task);
}

picker::answer picker::answer_key(int code) {
  const lock_scope hold(rows_lock);
  const bool had_tip = tip_stands;
  if (code != key::mouse_move && code != key::mouse_up) close_tip();
  if (had_tip && (code == key::esc || code == key::mouse_down)) return answer::goes_on;
  if (code == ' ' && marks() && typed.empty()) return count() ? answer::mark : answer::goes_on;
  if (code >= ' ' && code < 0xFF) return typed += static_cast<char>(code), find_typed(), answer::goes_on;
  if (code != key::mouse_move) typed.clear(), unmatched = false;
  switch (code) {
    case key::enter: return count() ? answer::taken : answer::none;
    case key::esc:
    case key::f9: return answer::none;
    case key::up: move_to(marked - 1); break;
    case key::down: move_to(marked + 1); break;
    case key::page_up: move_to(marked - rows); break;
    case key::page_down: move_to(marked + rows); break;
    case key::home: move_to(0); break;
    case key::end: move_to(count() - 1); break;
    case key::wheel_up: top = std::max(top - 3, 0); break;
    case key::wheel_down: top = std::clamp(top + 3, 0, std::max(count() - rows, 0)); break;
    case key::mouse_right: show_tip(); break;
    case key::mouse_down:
    case key::mouse_double: pressed = true; break;
    case key::mouse_up: return std::exchange(pressed, false) ? answer_click() : answer::goes_on;
    default: break;
  }
  return answer::goes_on;
}

// Keys that were quicker than the rows mean the rows to come.
bool picker::waits_for_rows(int code) {
  const lock_scope hold(rows_lock);
  if (unmatched) find_typed();
  if (!still_fills()) return unmatched;  // the last rows came just now
  const int y = task->mousey - place.y;
  const bool sorts =
      code == key::mouse_up && pressed && column_at_mouse() >= 0 && y >= row_depth && y < first_row_y();
  if (code == key::end || sorts) return want(INT32_MAX), true;
  return (code == key::down && marked + 1 >= count()) || (code == key::enter && (unmatched || !count()));
}

picker::answer picker::ask() {
  constexpr int rows_together_ms = 30;  // those that come fast appear together
  queued_key k;
  bool held = false;             // k waits for rows; only Esc comes before it
  constexpr int at_once_ms = 3;  // a list that is complete by then opens in its own size
  const auto size_is_known = [this] {
    const lock_scope hold(rows_lock);
    return !still_fills() || count() > list->height || end_asked;
  };
  wait_until({&changes, &list->state}, size_is_known, at_once_ms);
  for (;;) {
    const std::uint32_t seen = changes;
    if (may_repaint_screen()) {
      const pws_scope as(task);
      follow_resize(task);
    }
    want(std::max(top, marked) + rows_ahead);
    lay_out();
    if (unmatched) {
      const lock_scope hold(rows_lock);
      find_typed();
    }
    paint();
    const auto has_key = [&] {
      // What a program types means the same rows, however slowly they come.
      if (!held) return (size_is_known() && take_scripted_key(task, &k.code)) || take_key(task, &k);
      if (!drop_first_key(task, key::esc)) return false;
      k.code = key::esc;
      return true;
    };
    const auto ends = [&] {
      return global.shutdown_state == 3 || task->quit_requested || end_asked || task->has(flag::closed) ||
             !task->task_window;
    };
    bool taken = false;
    const auto look = [&] { return (taken = taken || has_key()) || ends(); };
    task->raise(flag::waiting_for_keys);
    wake(&task->open_flags);
    if (!wait_until({&task->key_event, &global.shutdown_state}, look, rows_together_ms) && !held)
      wait_until({&task->key_event, &global.shutdown_state, &changes},
                 [&] { return look() || changes != seen || may_repaint_screen(); });
    task->lower(flag::waiting_for_keys);
    if (ends()) return answer::none;
    if (!taken && !held) continue;
    held = waits_for_rows(k.code);
    if (held) continue;
    const answer a = answer_key(k.code);
    if (a == answer::mark && still_fills()) {  // the task would take it for the end
      const lock_scope hold(rows_lock);
      list->rows[marked].marked = !list->rows[marked].marked;
    } else if (a != answer::goes_on) {
      return a;
    }
  }
}

// The choice ------------------------------------------------------------------------------------------------

// The task takes the choice when it has stopped adding rows: until then it uses the list itself.
void picker::finish(answer a) {
  const auto task_waits = [this] { return !still_fills() || end_asked || global.shutdown_state == 3; };
  if (!task_waits()) list->state |= pick_state::stopped;
  want(INT32_MAX);
  constexpr int look_ms = 10;  // not every task wakes those who wait for its last word
  while (!wait_until({&changes, &list->state}, task_waits, look_ms)) {
  }
  std::uint16_t state = pick_state::closed;
  {
    const lock_scope hold(rows_lock);
    pick_row* row = a == answer::none || !count() ? nullptr : &list->rows[marked];
    if (a == answer::mark) {
      row->marked = !row->marked;
      state |= pick_state::mark_changed;
    }
    const auto is_marked = [](const pick_row& r) { return r.marked; };
    const auto many = std::count_if(list->rows.begin(), list->rows.end(), is_marked);
    list->flags &= ~pick_flag::several_marked;
    if (a == answer::taken && row && many > row->marked) list->flags |= pick_flag::several_marked;
    list->row_value = row ? row->value : 0;
    for (int n = 0; n < 3; ++n) list->more_values[n] = row ? row->more_values[n] : 0;
  }
  finishing = true;
  list->state |= state;
  wake(&list->state);
}

void run_picker(void* argument) {
  picker& p = *static_cast<picker*>(argument);
  const in_use busy(p.task);
  const picker::answer a = p.ask();
  p.close_tip();
  p.close();
  p.finish(a);
  p.running = false;
  wake(&p.running);
}

picker* picker_of(PWS* task, bool wanted) {
  static owner_lock lock;
  static std::vector<std::unique_ptr<picker>> all;
  const lock_scope hold(lock);
  for (const auto& p : all)
    if (p->task == task) return p.get();
  return wanted ? all.emplace_back(std::make_unique<picker>(task)).get() : nullptr;
}

void tell(picker& p) {
  ++p.changes;
  wake(&p.changes);
}

void wait_for_end(picker& p) {
  const dc_yield rest(p.task->dc_lock);
  wait_until(&p.running, [&] { return !p.running; });
}

void end_open_list(picker& p) {
  if (!p.running) return;
  p.end_asked = true;
  tell(p);
  wait_for_end(p);
}

// Where nobody can choose, nothing is chosen.
void start(picker& p, pick_list* list) {
  p.list = list;
  p.finishing = p.end_asked = p.pressed = false;
  p.typed.clear();
  p.unmatched = false;
  p.running = true;
  if (p.task->task_window && start_thread("pick list", run_picker, &p)) return;
  p.running = false;
  list->row_value = 0;
  list->state |= pick_state::stopped | pick_state::closed;
  wake(&list->state);
}

void add_row(picker& p, pick_list* list) {
  const lock_scope hold(p.rows_lock);
  pick_row row{.value = list->row_value};
  std::copy_n(list->more_values, 3, row.more_values);
  for (int n = 0; n < std::min<int>(list->column_count, std::size(list->texts)); ++n)
    row.cells.emplace_back(list->texts[n] ? list->texts[n] : "");
  p.values.insert(row.value);
  list->rows.push_back(std::move(row));
}

}

void picklist_begin(pick_list* list) {
  picker& p = *picker_of(current_pws(), true);
  end_open_list(p);
  list->rows.clear();
  list->state = 0;
  p.forget();
  start(p, list);
}

void picklist_show(pick_list* list) {
  picker& p = *picker_of(current_pws(), true);
  if (p.finishing) wait_for_end(p);
  if (p.running && p.list != list) end_open_list(p);
  const bool complete = list->flags & pick_flag::complete;
  if (!(list->state & (pick_state::stopped | pick_state::closed))) {
    if (!p.running && list->rows.empty()) p.forget();
    if (list->row_value && !complete) add_row(p, list);
    if (!p.running) start(p, list);
  }
  p.complete = complete;
  tell(p);
  if (complete || !p.running || p.count() < p.wanted) return;
  const dc_yield rest(p.task->dc_lock);
  p.filler_rests = true;
  tell(p);
  wait_until({&p.wanted, &p.running}, [&] { return p.count() < p.wanted || !p.running; });
  p.filler_rests = false;
}

int picklist_has(pick_list* list, std::uint64_t value) {
  const picker* p = list->rows.empty() ? nullptr : picker_of(current_pws(), false);
  return p && p->values.contains(value);
}

void print_end_hook() {
  if (picker* p = picker_of(current_pws(), false)) end_open_list(*p);
}

// The list of rows from which the user picks: its keys, and where its rows come from.
//
// One that the task fills row by row has a thread of its own that takes the task's keys: the task goes on
// adding rows meanwhile, but no further than a few hundred ahead of the user. One over indexes runs on the
// task's thread, and reads for a few milliseconds at a time between looks at the keyboard.
#include <deque>
#include <utility>
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "dataset.h"
#include "global_record.h"
#include "hovertext/hovertext.h"
#include "index_rows.h"
#include "keyin/key_source.h"
#include "list_cells.h"
#include "list_view.h"
#include "platform/code_page.h"
#include "screen/mouse.h"
#include "screen/workspace.h"

static global_record& global = *get_global_record();

namespace {

constexpr int rows_ahead = 500, rows_at_a_time = 10000;  // of a task that fills; while a text is looked for
constexpr int rows_around = 50, first_rows = 200;        // of indexes; a list so short is read whole
constexpr int slice_ms = 3;                              // of reading, and of waiting for a list's size
constexpr int rows_together_ms = 30;                     // those that come fast appear together
constexpr std::uint32_t was_shown = 0x800;  // among a list's flags: it keeps its place when it comes again

bool moves_bar(int code) {
  return code == key::up || code == key::down || code == key::page_up || code == key::page_down;
}

// One for each task that has ever shown a list; it stays for the next one.
struct picker : list_view {
  using list_view::list_view;
  index_rows* walk = nullptr;  // null: the task fills it
  owner_lock rows_lock;        // the rows and all that is shown of them
  std::atomic<bool> complete{false};
  std::atomic<std::uint32_t> changes{0};
  std::atomic<bool> running{false}, end_asked{false};
  std::atomic<int> wanted{rows_ahead};  // rows
  std::atomic<bool> filler_rests{false};
  std::atomic<bool> finishing{false};  // the task has its answer, the thread is about to end

  // Only the thread that takes the keys. What the user has asked for may need rows that aren't there yet.
  enum class aim { none, first_row, last_row, thumb, typed, order } goal = aim::none;
  std::deque<int> held;  // keys that mean those rows
  std::string typed;
  int searched = 0;              // so many rows don't begin with it
  blind_typing hasty, mistyped;  // of who hasn't seen the list yet, or what it has found
  bool comes_unasked = false, bar_moved = false, typed_by_hand = false;
  int sort_column = 0, sorted_by = -1;
  bool pressed = false, dragged = false;  // the mouse, since the list stands; the thumb
  bool leaving = false;                   // it was pressed beside the list
  double dragged_to = 0;
  bool tip_stands = false;

  enum class answer { goes_on, taken, mark, none };
  void forget();
  void begin(pick_list*, index_rows* = nullptr);
  answer ask(std::uint64_t begin_at = 0);  // the value of a row
  void finish(answer);

  bool marks() const { return !walk && list->options[1] & pick_flag::rows_may_be_marked; }
  bool task_fills() const { return !walk && !complete && !(list->state & pick_state::no_more_rows); }
  bool has_more(int way) const { return walk ? walk->has_more(way) : way > 0 && task_fills(); }
  bool is_whole() const { return !has_more(1) && !has_more(-1); }

 private:
  void want(int count);
  int lacking(int way) const;
  void read_around();
  void aim_at(aim);
  void find_typed();
  void miss_typed();
  void sort();
  void travel();
  void work();

  void show_tip();
  void close_tip();
  answer mark_row();
  answer answer_mouse(const queued_key&);
  bool is_for_fields(const queued_key&);
  answer answer_key(const queued_key&);
  answer answer_held();
  bool size_is_known();
  bool take(queued_key*);
  bool must_end() const;
  bool may_repaint_screen() const { return task->resize_pending && (filler_rests || !task_fills()); }
  void show();
  answer take_keys();
};

void picker::forget() {
  complete = false;
  wanted = rows_ahead;
  marked = top = 0;
  sorted_by = -1;
}

void picker::begin(pick_list* shown, index_rows* from) {
  list = shown;
  list->flags |= was_shown;
  walk = from;
  finishing = end_asked = pressed = dragged = false;
  goal = aim::none;
  held.clear();
  typed.clear();
  hasty = mistyped = {};
  const bool left = task->last_key == key::enter || task->last_key == key::tab;
  comes_unasked = left && !std::strchr(task->edit_text, '*');
  bar_moved = false;
}

// Getting rows ----------------------------------------------------------------------------------------------

void picker::want(int count) {
  if (count <= wanted) return;
  wanted = count;
  wake(&wanted);
}

// Rows that should be at hand on that side, and aren't.
int picker::lacking(int way) const {
  if (!has_more(way)) return 0;
  if (goal == aim::order) return INT32_MAX;
  if (way < 0) return std::max(rows + rows_around - std::min(top, marked), 0);
  const int around = std::max(top, marked) + rows + rows_around;
  return std::max((has_more(-1) || !rows ? around : std::max(around, first_rows)) - count(), 0);
}

// Each side has its time, so that one on which nothing is found doesn't starve the other.
void picker::read_around() {
  walk->read(1, lacking(1), clock_ms() + slice_ms);
  const int earlier = walk->read(-1, lacking(-1), clock_ms() + slice_ms);
  marked += earlier;
  top += earlier;
}

// Moving, searching, sorting --------------------------------------------------------------------------------

// What was on the way counts no longer.
void picker::aim_at(aim a) {
  goal = a;
  held.clear();
  searched = 0;
  if (a == aim::first_row && !has_more(-1)) {
    goal = aim::none;
    return move_to(0);
  }
  if (a == aim::last_row && !has_more(1)) {
    goal = aim::none;
    return move_to(count() - 1);
  }
  if (!walk || is_whole()) return;
  if (a == aim::typed) walk->leave_for(typed);
  if (a == aim::thumb) walk->leave_for(dragged_to);
  if (a == aim::first_row || a == aim::last_row) walk->leave_for(a == aim::first_row ? 0.0 : 1.0);
}

// The last character is refused, and the Enter behind it means no row.
void picker::miss_typed() {
  typed.pop_back();
  std::deque<int> waiting = std::move(held);
  aim_at(typed.empty() ? aim::none : aim::typed);
  if (typed_by_hand) return (typed.empty() ? hasty : mistyped).note(0);
  ring_bell();
  held = std::move(waiting);
}

// In the first column; the others count when no row begins so there. "100" comes before "1001", wherever it
// stands.
void picker::find_typed() {
  const auto same = [](char a, char b) { return upper_case[a] == upper_case[b]; };
  const bool more_come = !is_whole();
  for (const int column : searched_columns()) {
    int found = -1;
    for (int n = std::exchange(searched, 0); n < count(); ++n) {
      const std::string cell = cell_text(list->rows[n].cells[column]);
      if (cell.size() < typed.size() || !std::equal(typed.begin(), typed.end(), cell.begin(), same)) continue;
      if (found < 0 || cell.size() == typed.size()) found = n;
      if (cell.size() == typed.size()) break;
    }
    if (found >= 0) {
      goal = aim::none;
      return move_to(found);
    }
    if (more_come) {
      searched = count();
      return want(count() + rows_at_a_time);
    }
  }
  miss_typed();
}

// The bar stays on its row; several may have the same value.
void picker::sort() {
  const int column = sort_column, here = marked;
  const bool back = sorted_by == column;
  sorted_by = back ? -1 : column;
  std::vector<std::pair<std::pair<double, std::string>, int>> order;
  for (int n = 0; n < count(); ++n)
    order.emplace_back(order_of(list->rows[n].cells[column], list->formats[column]), n);
  std::stable_sort(order.begin(), order.end(),
                   [back](auto& a, auto& b) { return back ? b.first < a.first : a.first < b.first; });
  std::vector<pick_row> before = std::exchange(list->rows, {});
  list->rows.reserve(before.size());
  for (const auto& [by, n] : order) {
    if (n == here) marked = count();
    list->rows.push_back(std::move(before[n]));
  }
  move_to(marked);
}

// A row that was found by typing gets some of those before it above it.
void picker::travel() {
  int row = 0;
  const index_rows::journey went = walk->travel(clock_ms() + slice_ms, &row);
  if (went == index_rows::journey::goes_on) return;
  if (went == index_rows::journey::in_vain && goal == aim::typed) return miss_typed();
  if (went == index_rows::journey::arrived) {
    marked = row;
    top = goal == aim::typed ? row - rows / 3 : row;
  }
  goal = aim::none;
}

// One short step towards the goal, and towards the rows around those in sight.
void picker::work() {
  const lock_scope hold(rows_lock);
  if (walk && !is_whole()) {
    if (goal != aim::none && goal != aim::order) travel();
    if (goal == aim::none || goal == aim::order) read_around();
    return;
  }
  want(std::max(top, marked) + rows_ahead);
  if (goal == aim::typed) return find_typed();
  if ((goal == aim::last_row || goal == aim::order) && !is_whole()) return want(INT32_MAX);
  if (goal == aim::last_row) move_to(count() - 1);
  if (goal == aim::order) sort();
  if (goal == aim::thumb) {
    scroll_to(static_cast<int>(dragged_to * last_top() + 0.5));
    move_to(std::clamp(marked, top, top + rows - 1));
  }
  goal = aim::none;
}

// Keys ------------------------------------------------------------------------------------------------------

// The task lends itself to this once it only waits for the choice.
void picker::show_tip() {
  if (task_fills() || !*task->directory_kind) return;
  const pws_scope as(task);
  ini_G_hovertext();
  task->hover_block->record = list->rows[marked].value;
  tip_stands =
      !call_export("hovertext", ("get_" + std::string(task->directory_kind) + "_tooltip").c_str(), "");
}

void picker::close_tip() {
  if (std::exchange(tip_stands, false)) close_message(task);
}

// A task that still fills would take the news of it for the end.
picker::answer picker::mark_row() {
  if (!count()) return answer::goes_on;
  if (!task_fills()) return answer::mark;
  list->rows[marked].marked = !list->rows[marked].marked;
  return answer::goes_on;
}

// A click means the row that is seen, whatever is on the way. One beside the list closes it: it's the mouse's
// Esc. The second one of a double click on the list's button isn't meant so, nor may marks be lost by it.
picker::answer picker::answer_mouse(const queued_key& k) {
  const bool down = k.code == key::mouse_down || k.code == key::mouse_double;
  if (down) {
    pressed = true;
    leaving = k.code == key::mouse_down && is_beside(k.x, k.y) && !marks();
    dragged = is_on_track(k.x, k.y);
  }
  if (down && dragged) grip_thumb(k.y);
  if (k.code == key::mouse_up) let_go_of_button(task);
  const bool clicked = k.code == key::mouse_up && std::exchange(pressed, false);
  if (dragged) {
    const double before = std::exchange(dragged_to, share_at(k.y));
    if (down || dragged_to != before) aim_at(aim::thumb);
    dragged = pressed;
    return answer::goes_on;
  }
  if (clicked && leaving && is_beside(k.x, k.y)) return answer::none;
  const int row = row_at(k.x, k.y), column = column_at(k.x);
  if (clicked && column >= 0 && is_on_titles(k.y)) {
    sort_column = column;
    aim_at(aim::order);
  }
  if (row >= 0 && down) aim_at(aim::none);  // the rows stay until the button comes up
  if (row < 0 || !(clicked || k.code == key::mouse_right)) return answer::goes_on;
  aim_at(aim::none);
  marked = row;
  if (!clicked) {
    show_tip();
    return answer::goes_on;
  }
  return marks() && column >= 0 && list->formats[column] & pick_format::mark ? mark_row() : answer::taken;
}

// A list comes unasked when a name that was typed isn't the only one of its kind: what was typed on behind it
// is for other fields, unless that begins with an arrow, of who knows the list. In one that was asked for, a
// text and the arrows may be quicker than the rows; but an Enter alone would take a row that nobody has seen.
bool picker::is_for_fields(const queued_key& k) {
  const bool enter = k.code == key::enter, arrow = moves_bar(k.code) && hasty.is_early(k);
  const bool behind_text = hasty.has_text && hasty.follows_text(k);
  if ((enter && mistyped.follows_text(k)) || (arrow && behind_text)) {
    mistyped.note(k.code);
    return true;
  }
  const bool takes_unseen = enter && typed.empty();
  return ((!bar_moved && (comes_unasked || takes_unseen)) || hasty.last) && hasty.goes_on(k);
}

// Keys that mean the same wherever the bar is act at once; the others go in their order.
picker::answer picker::answer_key(const queued_key& k) {
  const lock_scope hold(rows_lock);
  if (is_for_fields(k)) return answer::goes_on;
  const int code = k.code;
  const bool had_tip = tip_stands, passing = code == key::mouse_move || code == key::mouse_up;
  if (!passing) close_tip();
  if (had_tip && (code == key::esc || code == key::mouse_down)) return answer::goes_on;
  const bool letter = code >= ' ' && code < 0xFF && !(code == ' ' && marks() && typed.empty());
  if (letter || (code == key::backspace && !typed.empty())) {
    typed_by_hand = k.typed_at;
    if (letter)
      typed.push_back(static_cast<char>(code));
    else
      typed.pop_back();
    aim_at(typed.empty() ? aim::none : aim::typed);
    return answer::goes_on;
  }
  switch (code) {
    case key::esc:
    case key::f9: return answer::none;
    case key::home:
    case key::ctrl_home: aim_at(aim::first_row); break;
    case key::end:
    case key::ctrl_end: aim_at(aim::last_row); break;
    case key::wheel_up: scroll_to(top - 3); break;
    case key::wheel_down: scroll_to(top + 3); break;
    case key::up:
    case key::down:
    case key::page_up:
    case key::page_down:
      bar_moved = true;
      hasty.last = 0;
      [[fallthrough]];
    case key::enter:
    case ' ': held.push_back(code); return answer::goes_on;
    default:
      if (code < key::mouse_down || code > key::wheel_down) break;
      if (const answer a = answer_mouse(k); a != answer::goes_on) return a;
  }
  if (!passing && goal != aim::typed) typed.clear();
  return answer::goes_on;
}

// Keys that were quicker than the rows mean the rows to come.
picker::answer picker::answer_held() {
  const lock_scope hold(rows_lock);
  for (; !held.empty() && goal == aim::none; held.pop_front()) {
    const int code = held.front();
    const int to = marked + (code == key::up          ? -1
                             : code == key::down      ? 1
                             : code == key::page_up   ? -rows
                             : code == key::page_down ? rows
                                                      : 0);
    if ((to >= count() && has_more(1)) || (to < 0 && has_more(-1))) break;
    typed.clear();
    if (code == key::enter) return count() ? answer::taken : answer::none;
    if (code == ' ' && mark_row() == answer::mark) return answer::mark;
    if (code == key::page_up || code == key::page_down) top += to - marked;
    move_to(to);
  }
  return answer::goes_on;
}

bool picker::size_is_known() {
  const lock_scope hold(rows_lock);
  return !has_more(1) || has_more(-1) || count() > list->height || end_asked;
}

// What stands behind a key that may end the list is meant for the screen; only Esc comes before it. What a
// program types means the same rows, however slowly they come.
bool picker::take(queued_key* k) {
  *k = {};
  if (!held.empty() && (held.back() == key::enter || held.back() == ' '))
    return drop_first_key(task, k->code = key::esc);
  return (held.empty() && size_is_known() && take_scripted_key(task, &k->code)) || take_key(task, k);
}

bool picker::must_end() const {
  return global.shutdown_state == 3 || task->quit_requested || end_asked || task->has(flag::closed) ||
         !task->task_window;
}

void picker::show() {
  if (may_repaint_screen()) {
    const pws_scope as(task);
    follow_resize(task);
  }
  const lock_scope hold(rows_lock);
  const bool whole = is_whole();
  lay_out(whole);
  const bool searching = goal != aim::none || !held.empty() || (!whole && count() < rows);
  const std::string state = !typed.empty()            ? "Find: " + typed
                            : searching               ? "Searching..."
                            : whole && count() > rows ? std::to_string(count()) + " rows"
                            : marks()                 ? "Space marks"
                                                      : "";
  thumb t{last_top() ? 1.0 * top / last_top() : 0, 1.0 * rows / std::max(count(), 1)};
  if (walk && !whole && (count() > rows || has_more(-1)))
    t = {top == last_top() && !has_more(1) ? 1 : top || has_more(-1) ? walk->share_of(top) : 0, 0};
  if (dragged) t.share = dragged_to;
  paint(state, t);
}

picker::answer picker::take_keys() {
  std::uint32_t shown_at = clock_ms();
  queued_key k;
  for (bool taken = false, new_to_see = true; !must_end();) {
    const std::uint32_t seen = changes;
    if (const answer a = taken ? answer_key(k) : answer::goes_on; a != answer::goes_on) return a;
    new_to_see |= taken || goal != aim::none || !held.empty();
    if (const answer a = answer_held(); a != answer::goes_on) return a;
    work();
    if (const answer a = answer_held(); a != answer::goes_on) return a;
    const bool answered = goal == aim::none && held.empty();
    const bool reads_on = (walk && (!answered || lacking(1) || lacking(-1))) || (!answered && is_whole());
    if (!reads_on || (new_to_see && answered) || clock_ms() - shown_at >= rows_together_ms) {
      show();
      shown_at = clock_ms();
      new_to_see = false;
    }
    if (answered) {
      task->raise(flag::waiting_for_keys);
      wake(&task->open_flags);
    }
    taken = false;
    const auto look = [&] { return (taken = taken || take(&k)) || must_end(); };
    const auto has_news = [&] { return look() || changes != seen || may_repaint_screen(); };
    const bool gathers = task_fills() && !filler_rests;
    if (!look() && !reads_on && !(gathers && wait_until(&task->key_event, look, rows_together_ms)))
      wait_until({&task->key_event, &global.shutdown_state, &changes}, has_news);
    if (taken || !reads_on) task->lower(flag::waiting_for_keys);
  }
  return answer::none;
}

// A list that is whole within a moment opens in its own size.
picker::answer picker::ask(std::uint64_t begin_at) {
  if (walk) walk->read(1, first_rows, clock_ms() + slice_ms);
  for (int n = 0; begin_at && n < count(); ++n)
    if (list->rows[n].value == begin_at) move_to(n);
  if (!walk)
    wait_until(
        {&changes, &list->state}, [this] { return size_is_known(); }, slice_ms);
  if (!must_end()) show();
  hasty.shown_at = clock_ms();
  const answer a = take_keys();
  task->lower(flag::waiting_for_keys);
  close_tip();
  close();
  return a;
}

// The choice ------------------------------------------------------------------------------------------------

// The task takes the choice when it has stopped adding rows: until then it uses the list itself.
void picker::finish(answer a) {
  const auto task_waits = [this] { return !task_fills() || end_asked || global.shutdown_state == 3; };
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
  p.finish(p.ask());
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
  p.begin(list);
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
    if (!p.running && (list->rows.empty() || !(list->flags & was_shown))) p.forget();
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

std::uint64_t picklist_choose(pick_list* list, bool* mark_changed) {
  list->flags |= pick_flag::complete;
  list->row_value = 0;
  picklist_show(list);
  list->state |= pick_state::no_more_rows;
  wake(&list->state);
  const dc_yield rest(current_pws()->dc_lock);
  wait_until(&list->state, [&] { return (list->state & pick_state::closed) != 0; });
  const std::uint16_t state = list->state.exchange(0);
  if (mark_changed) *mark_changed = state & pick_state::mark_changed;
  return list->row_value;
}

bool picklist_walk(pick_list* list, const pick_source& source) {
  PWS* const task = current_pws();
  picker& p = *picker_of(task, true);
  end_open_list(p);
  const std::uint64_t begin_at = std::exchange(list->row_value, 0);
  index_rows walk(source, list->rows);
  if (!find_first(walk)) return false;
  if (!task->task_window) return true;
  const dc_yield rest(task->dc_lock);
  p.forget();
  p.begin(list, &walk);
  p.finish(p.ask(begin_at));
  if (list->row_value && !record_ptr(rcred(source.database, list->row_value)))
    list->row_value = 0;
  else if (p.is_whole())
    list->flags |= pick_flag::complete;
  list->state = 0;
  p.walk = nullptr;
  task->pressed_keys &= ~(pressed_key::esc | pressed_key::f9);  // they were meant for the list
  return true;
}

void print_end_hook() {
  if (picker* p = picker_of(current_pws(), false)) end_open_list(*p);
}

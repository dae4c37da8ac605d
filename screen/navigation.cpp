// Where the cursor goes next.
//
// Each event makes one step, from field to field or from line to line. Where the cursor can't stop, the same
// step is made again from there, so that it never matters how many prompts lie between.
#include <cmath>
#include <utility>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "interpreter.h"
#include "key_codes.h"
#include "painter.h"
#include "prompt_table.h"
#include "screen.h"
#include "slotio/slotio.h"

// Prompts and lists -----------------------------------------------------------------------------------------

bool is_list(const prompt_entry& p) {
  return !is_scroll_bar(p) && (p.flags & prompt_flag::list_column || p.lines_shown > 1);
}

int first_column(const PWS* task, int n) {
  const int head = task->entry(n)->group_head;
  return head > 0 && head <= task->maxprompt ? head : n;
}

int behind_list(const PWS* task, int n) {
  const int head = task->entry(n)->group_head;
  if (!head) return n + 1;
  for (n = first_column(task, n); n <= task->maxprompt && task->entry(n)->group_head == head;) ++n;
  return n;
}

int filled_lines(const PWS* task, int n) {
  int lines = 0;
  for (int column = first_column(task, n); column < behind_list(task, n); ++column)
    if (!is_scroll_bar(*task->entry(column))) lines = std::max(lines, occ_count(0, column));
  return lines;
}

bool may_enter(const prompt_entry& p) {
  return !is_hidden_for_good(p) && !(p.flags & (prompt_flag::display_only | prompt_flag::hot_spot)) &&
         !is_scroll_bar(p);
}

static bool is_hidden(const PWS* task, int n) {
  const prompt_entry& p = *task->entry(n);
  const int page = ck_whichpage(n);
  const bool elsewhere = page && page != std::max<int>(task->page_byte, 1);
  return elsewhere || p.hidden == 1 || (p.flags & prompt_flag::hidden && p.hidden != 255);
}

static bool is_guarded(const PWS* task, const prompt_entry& p) {
  return p.flags2 & prompt_flag2::guarded_amount && task->has(flag::hide_amounts);
}

static bool has_place_for_cursor(const PWS* task, int n) {
  const prompt_entry& p = *task->entry(n);
  return !is_hidden(task, n) && !(p.flags & prompt_flag::hot_spot) && !is_scroll_bar(p) &&
         !is_guarded(task, p);
}

static bool takes_text(const PWS* task, int n) {
  return has_place_for_cursor(task, n) && !(task->entry(n)->flags & prompt_flag::display_only);
}

// A list that only shows its lines is walked through, once a function has put the cursor into it.
static bool is_walked(const PWS* task, int n) {
  const int head = task->entry(n)->group_head;
  const prompt_entry* current = task->entry(task->curprompt);
  if (!head || !current || current->group_head != head) return false;
  for (int column = first_column(task, n); column < behind_list(task, n); ++column)
    if (takes_text(task, column)) return false;
  return has_place_for_cursor(task, n);
}

bool can_stop(const PWS* task, int n) { return takes_text(task, n) || is_walked(task, n); }

// Whether the cursor comes to a prompt by itself.
static bool takes_cursor(const PWS* task, int n) {
  return n > 0 && n <= task->maxprompt && can_stop(task, n) &&
         !(task->entry(n)->flags & prompt_flag::only_by_jump);
}

namespace {

using place = screen_place;

struct stepper {
  PWS* task;
  int event;
  bool by_wheel;         // three lines at a time
  bool passing = false;  // the step begins where the cursor can't stop

  const prompt_entry& entry(int n) const { return *task->entry(n); }
  bool in_group(int n) const { return entry(n).group_head; }
  bool has_lines(int n) const { return is_list(entry(n)) || (in_group(n) && is_scroll_bar(entry(n))); }
  int head(int n) const { return first_column(task, n); }
  bool same_list(int a, int b) const {
    return a == b || (in_group(a) && entry(a).group_head == entry(b).group_head);
  }

  bool has_room(int n, int line) const {
    const int limit = entry(head(n)).line_limit;
    return limit <= 0 || line <= limit;
  }
  bool holds_data(int n, int line) const {
    for (int column = head(n); column < behind_list(task, n); ++column)
      if (!is_scroll_bar(entry(column)) && *occ_text(0, column, line) && *occ_text(0, column, line) != 0xFF)
        return true;
    return false;
  }
  bool list_takes_cursor(int n) const {
    for (int column = head(n); column < behind_list(task, n); ++column)
      if (takes_cursor(task, column)) return true;
    return false;
  }
  int end_of_data(int n) const {  // the first empty line, where there is room for one
    const int filled = filled_lines(task, n);
    return has_room(n, filled + 1) ? filled + 1 : filled;
  }
  // Whoever comes back into a list from below it stands on its last filled line.
  place before(int n) const {
    const bool enters_list = n > 1 && in_group(n - 1) && list_takes_cursor(n - 1);
    return {n - 1, enters_list ? std::max(filled_lines(task, n - 1), 1) : 1};
  }
  int top_line(int n) const { return std::max<int>(entry(head(n)).top_line, 1); }
  int last_shown(int n) const { return top_line(n) + entry(n).lines_shown - 1; }

  int first_stop(int from) const {
    for (int n = from; n <= task->maxprompt; ++n)
      if (takes_cursor(task, n)) return n;
    return from;
  }

  place enter(place at) const;
  place down(place at) const;
  place up(place at) const;
  place back(place at) const;
  place tab(place at) const;
  place in_list(place at) const;
  place by_sight(place at) const;
  place on_shown_page(place at) const;
  place step(place at) const;
};

// Through the columns of a line, and on to the next line as long as this one holds something. A list that is
// only shown, or stands on another page, is left with its first line: it may have thousands.
place stepper::enter(place at) const {
  if (!has_lines(at.prompt)) return {at.prompt + 1, 1};
  const int next = behind_list(task, at.prompt);
  if (at.prompt + 1 < next) return {at.prompt + 1, at.line};
  if (passing && !list_takes_cursor(at.prompt)) return {next, 1};
  if (!has_room(at.prompt, at.line + 1) || !holds_data(at.prompt, at.line)) return {next, 1};
  return {head(at.prompt), task->take(flag::keep_line) ? at.line : at.line + 1};
}

constexpr int wheel_lines = 3;

place stepper::down(place at) const {
  if (by_wheel) return {at.prompt, std::clamp(end_of_data(at.prompt), at.line, at.line + wheel_lines)};
  if (has_lines(at.prompt) && has_room(at.prompt, at.line + 1) && holds_data(at.prompt, at.line))
    return {at.prompt, at.line + 1};
  return {behind_list(task, at.prompt), 1};
}

place stepper::up(place at) const {
  if (passing && in_group(at.prompt)) return {at.prompt - 1, at.prompt > head(at.prompt) ? at.line : 1};
  if (by_wheel) return {at.prompt, std::max(at.line - wheel_lines, 1)};
  if (has_lines(at.prompt) && at.line > 1) return {at.prompt, at.line - 1};
  if (in_group(at.prompt) || !has_lines(at.prompt))
    for (int n = task->maxprompt; n > 0; --n)
      if (entry(n).next_prompt == at.prompt) return {n, 1};
  if (!in_group(at.prompt)) return before(at.prompt);
  const int above = head(at.prompt) - 1;
  if (above < 1 || !in_group(above)) return {above, 1};
  for (int n = head(above); n <= above; ++n)
    if (takes_cursor(task, n)) return {n, 1};
  return {above, 1};
}

place stepper::tab(place at) const {
  const bool more = has_lines(at.prompt) && at.prompt + 1 < behind_list(task, at.prompt);
  return {at.prompt + 1, more ? at.line : 1};
}

place stepper::back(place at) const {
  if (!in_group(at.prompt)) return before(at.prompt);
  if (!has_lines(at.prompt)) return {at.prompt - 1, 1};
  if (at.prompt > head(at.prompt)) return {at.prompt - 1, at.line};
  return at.line > 1 ? place{behind_list(task, at.prompt) - 1, at.line - 1} : place{at.prompt - 1, 1};
}

// By pages, and to the ends of the data.
place stepper::in_list(place at) const {
  const int top = top_line(at.prompt), shown = entry(at.prompt).lines_shown,
            filled = filled_lines(task, at.prompt);
  switch (event) {
    case field_event::top:
      if (at.line > 1) return {at.prompt, top == at.line ? 1 : top};
      if (const int first = first_stop(head(at.prompt)); first < at.prompt) return {first, at.line};
      return {first_stop(1), 1};
    case field_event::page_up:
      return {at.prompt, std::max(in_group(at.prompt) && top < at.line ? top : at.line - shown, 1)};
    case field_event::page_down: {
      const int last = last_shown(at.prompt), limit = entry(head(at.prompt)).line_limit;
      int line = std::min(in_group(at.prompt) && last > at.line ? last : at.line + shown, filled);
      if (limit > 0) line = std::min(line, limit);
      return {at.prompt, std::max(line, 1)};
    }
    default: return {at.prompt, end_of_data(at.prompt)};
  }
}

// The nearest prompt in a direction, as it looks on the screen: one that lies straight ahead is preferred.
int nearest_prompt(const PWS* task, int event, place from) {
  const prompt_descriptor& here = task->entry(from.prompt)->mask;
  const int rows = std::max<int>(task->entry(from.prompt)->lines_shown, 1);
  const int top = std::max<int>(task->entry(first_column(task, from.prompt))->top_line, 1);
  const double row = (here.depth - here.frame_top - here.frame_bottom) / static_cast<double>(rows);
  const double line_y = here.y + here.frame_top + (from.line - top) * row;
  int best = from.prompt;
  double lowest = 10000;
  for (int n = task->maxprompt; n > 0; --n) {
    const prompt_descriptor& d = task->entry(n)->mask;
    if (n == from.prompt || !d.width || !can_stop(task, n)) continue;
    double score;
    if (event == field_event::alt_up || event == field_event::alt_down) {
      const double gap = event == field_event::alt_up
                             ? here.y + here.frame_top - (d.y + d.depth - d.frame_bottom)
                             : d.y + d.frame_top - line_y;
      if (gap <= 0) continue;
      score = 4 * gap + std::abs(here.x + here.frame_left - d.x - d.frame_left);
    } else {
      if (event == field_event::alt_right ? d.x <= here.x : d.x >= here.x) continue;
      const double middle = line_y + row / 2;
      double miss = middle > d.y + d.depth ? middle - d.y - d.depth : std::max(d.y - middle, 0.0);
      if (miss > d.depth) miss *= 10;
      score = 16 * miss + std::abs(here.x - d.x);
    }
    if (score >= lowest) continue;
    lowest = score;
    best = n;
  }
  return best;
}

place stepper::by_sight(place at) const {
  const bool up = event == field_event::alt_up, down = event == field_event::alt_down;
  const int line = at.line + (down ? 1 : up ? -1 : 0);
  if (has_lines(at.prompt) && line != at.line && line >= top_line(at.prompt) &&
      line <= last_shown(at.prompt) && has_room(at.prompt, line))
    return {at.prompt, line};
  const int n = nearest_prompt(task, event, at);
  return {n, same_list(n, at.prompt) || (!down && has_room(n, at.line)) ? at.line : 1};
}

// Another page may be shown when a screen opened from this one has closed.
place stepper::on_shown_page(place at) const {
  if (task->has(flag::changed) && can_stop(task, at.prompt)) return at;  // the user is typing there
  for (int n = 0; n < task->maxprompt; ++n) {
    const int candidate = (at.prompt - 1 + n) % task->maxprompt + 1;
    if (takes_cursor(task, candidate)) return {candidate, candidate == at.prompt ? at.line : 1};
  }
  return at;
}

place stepper::step(place at) const {
  switch (event) {
    case field_event::enter: return enter(at);
    case field_event::exit_char: return task->input.exit_key == key::f1 ? at : enter(at);
    case field_event::down: return down(at);
    case field_event::up: return up(at);
    case field_event::next: return tab(at);
    case field_event::previous: return back(at);
    case field_event::top:
      if (!has_lines(at.prompt)) return {first_stop(1), 1};
      [[fallthrough]];
    case field_event::page_up:
    case field_event::page_down:
    case field_event::bottom: return has_lines(at.prompt) ? in_list(at) : at;
    case field_event::alt_up:
    case field_event::alt_down:
    case field_event::alt_left:
    case field_event::alt_right: return by_sight(at);
    case field_event::refresh: return on_shown_page(at);
    default: return at;
  }
}

bool goes_by_sight(int event) { return event >= field_event::alt_up && event <= field_event::alt_left; }

// After a prompt that doesn't take the cursor, the way goes on in the same direction.
int event_behind(int event) {
  using namespace field_event;
  if (event == down) return next;
  return event == up || event == next || event == previous || goes_by_sight(event) ? event : enter;
}

constexpr int most_rounds = 5, most_steps = 4000;

// False: no prompt takes the cursor.
bool find_place(stepper s, bool jumped, place& at) {
  PWS* const task = s.task;
  const place from = at;
  if (!jumped) at = s.step(at);
  // A field that is only reached on purpose keeps the cursor on its other lines, when nothing has
  // happened, and when the typing was only interrupted.
  bool meant = jumped || s.event == field_event::none ||
               (at.prompt == from.prompt && (at.line != from.line || task->has(flag::changed)));
  for (int steps = 0, rounds = 0; steps < most_steps; ++steps, meant = false) {
    if (at.prompt > task->maxprompt || at.prompt < 1) {
      if (++rounds >= most_rounds) return false;
      at = {at.prompt < 1 ? task->maxprompt : 1, 1};
    }
    const bool stops = meant ? can_stop(task, at.prompt) : takes_cursor(task, at.prompt);
    if (!task->take(flag::step_on) && stops) return true;
    s.event = event_behind(s.event);
    s.passing = true;
    s.by_wheel = false;
    const place passed = std::exchange(at, s.step(at));
    if (at != passed || !goes_by_sight(s.event)) continue;
    // Nothing lies further that way.
    if (!jumped && can_stop(task, from.prompt)) {
      at = from;
      return true;
    }
    s.event = field_event::enter;
  }
  return false;
}

void show_page_of(PWS* task, int n) {
  const int page = ck_whichpage(n);
  if (!page || page == std::max<int>(task->page_byte, 1)) return;
  screen_page(page);
  task->curprompt = static_cast<std::uint16_t>(n);  // not the place that the page has chosen
  task->lower(flag::jump);
}

// A screen may name the prompt that comes behind another one, also on another page.
void go_to_named(const stepper& s, place from, place& at) {
  using namespace field_event;
  const bool forward = s.event == enter || s.event == down || s.event == next || s.event == exit_char;
  const int named = s.entry(from.prompt).next_prompt;
  if (!forward || named <= 0 || named > s.task->maxprompt || at.prompt == from.prompt) return;
  const bool in_list = s.same_list(at.prompt, from.prompt);
  if (in_list && !s.same_list(named, from.prompt)) return;
  const prompt_entry& p = s.entry(named);
  if (!can_stop(s.task, named) && (!may_enter(p) || is_guarded(s.task, p))) return;
  at = {named, in_list ? at.line : 1};
  show_page_of(s.task, named);
}

// A bar keeps no cursor: that goes back, or to the line of its list that the thumb shows.
place beside_bar(const PWS* task, int bar) {
  const place last{task->last_prompt, std::max<int>(task->last_line, 1)};
  const prompt_entry* before = task->entry(last.prompt);
  if (task->entry(bar)->flags & prompt_flag::horizontal)
    return last.prompt == bar - 1 ? last : place{bar - 1, 1};
  const int own = task->entry(bar)->group_head;
  if (before && (!own || own == before->group_head)) return last;
  if (task->list_bar <= task->maxprompt && task->entry(task->list_bar)) bar = task->list_bar;
  const int head = task->entry(bar)->group_head;
  if (before && (!head || head == before->group_head)) return last;
  return {head ? head : bar, get_thumb_position(bar) + 1};
}

// Where the mouse, a script or a function wants the cursor, in this order.
bool asked_place(PWS* task, place& at) {
  const int wanted = std::exchange(task->goto_prompt, 0) % 1000, line = std::exchange(task->goto_line, 0);
  bool jumps = task->take(flag::jump);
  const prompt_entry* p = wanted <= task->maxprompt ? task->entry(wanted) : nullptr;
  if (p && (is_scroll_bar(*p) ? !jumps : !(p->flags & prompt_flag::hot_spot))) {
    at = {wanted, std::max(line, 1)};
    jumps = true;
  }
  if (!jumps) return false;
  task->lower(flag::keep_line);
  if (is_scroll_bar(*task->entry(at.prompt))) at = beside_bar(task, at.prompt);
  return true;
}

}

void move_cursor(PWS* task) {
  if (!task->entry(task->curprompt) || task->curprompt > task->maxprompt) task->curprompt = 1;
  const place from{task->curprompt, std::max<int>(task->curline, 1)};
  place at = from;
  if (task->take(flag::repaint_all)) {
    scrndspl(paint::label | paint::data | paint::defaults);
    task->shown_group = 0;
  }
  const stepper s{task, task->reqevent, task->take(flag::column_move)};
  const bool asked = asked_place(task, at);
  if (asked) show_page_of(task, at.prompt);
  if (!find_place(s, asked, at)) {
    task->raise(flag::end_screen);
    return;
  }
  if (!asked) go_to_named(s, from, at);
  if (at.prompt != from.prompt && !s.same_list(at.prompt, from.prompt)) task->same_group = 0;
  if (!s.has_lines(at.prompt)) at.line = 1;
  if (at != from) {
    task->caret_column = 0;
    cursor_has_moved(task);
  }
  put_cursor(task, at);
}

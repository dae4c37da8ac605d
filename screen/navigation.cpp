// Where the cursor goes next.
//
// Each event makes one step, from field to field or from line to line. Where the cursor can't stop, the same
// step is made again from there, so that it never matters how many prompts lie between.
#include <cmath>
#include <utility>
#include "bookkit/bookkit.h"
#include "interpreter.h"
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

static bool is_hidden(const PWS* task, int n) {
  const prompt_entry& p = *task->entry(n);
  const int page = ck_whichpage(n);
  const bool elsewhere = page && page != std::max<int>(task->page_byte, 1);
  return elsewhere || p.hidden == 1 || (p.flags & prompt_flag::hidden && p.hidden != 255);
}

static bool is_guarded(const PWS* task, const prompt_entry& p) {
  return p.flags2 & prompt_flag2::guarded_amount && task->has(flag::hide_amounts);
}

bool can_stop(const PWS* task, int n) {
  const prompt_entry& p = *task->entry(n);
  constexpr std::uint32_t passed_over = prompt_flag::display_only | prompt_flag::hot_spot;
  return !is_hidden(task, n) && !(p.flags & passed_over) && !is_scroll_bar(p) && !is_guarded(task, p);
}

bool takes_cursor(const PWS* task, int n) {
  return n > 0 && n <= task->maxprompt && can_stop(task, n) &&
         !(task->entry(n)->flags & prompt_flag::only_by_jump);
}

namespace {

struct place {
  int prompt, line;
  bool operator==(const place&) const = default;
};

struct stepper {
  PWS* task;
  int event;
  bool jumped = false;        // the place was asked for
  bool on_next_line = false;  // of the same list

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
  int top_line(int n) const { return std::max<int>(entry(head(n)).top_line, 1); }
  int last_shown(int n) const { return top_line(n) + entry(n).lines_shown - 1; }

  int first_stop(int from) const {
    for (int n = from; n <= task->maxprompt; ++n)
      if (takes_cursor(task, n)) return n;
    return from;
  }

  place enter(place at);
  place down(place at);
  place up(place at) const;
  place back(place at) const;
  place tab(place at) const;
  place in_list(place at) const;
  place by_sight(place at);
  place on_shown_page(place at) const;
  place step(place at);
};

// Through the columns of a line, and on to the next line as long as this one holds something.
place stepper::enter(place at) {
  if (!has_lines(at.prompt)) return {at.prompt + 1, 1};
  const int next = behind_list(task, at.prompt);
  if (at.prompt + 1 < next) return {at.prompt + 1, at.line};
  if (!has_room(at.prompt, at.line + 1) || !holds_data(at.prompt, at.line)) return {next, 1};
  on_next_line = true;
  return {head(at.prompt), task->take(flag::keep_line) ? at.line : at.line + 1};
}

constexpr int wheel_lines = 3;

place stepper::down(place at) {
  if (!has_lines(at.prompt)) return {behind_list(task, at.prompt), 1};
  const int lines = task->take(flag::column_move) ? wheel_lines : 1;
  const int line = lines == 1 ? at.line + 1 : std::min(at.line + lines, filled_lines(task, at.prompt) + 1);
  if (lines > 1 && line <= at.line) return at;
  if (has_room(at.prompt, line) && (lines > 1 || holds_data(at.prompt, at.line))) {
    on_next_line = true;
    return {at.prompt, line};
  }
  return {behind_list(task, at.prompt), 1};
}

place stepper::up(place at) const {
  if (has_lines(at.prompt) && at.line > 1)
    return {at.prompt, std::max(at.line - (task->take(flag::column_move) ? wheel_lines : 1), 1)};
  task->lower(flag::column_move);
  for (int n = task->maxprompt; n > 0; --n)
    if (entry(n).next_prompt == at.prompt) return {n, 1};
  const int before = head(at.prompt) - 1;
  if (before < 1 || !in_group(before)) return {before, 1};
  for (int n = head(before); n <= before; ++n)
    if (takes_cursor(task, n)) return {n, 1};
  return {before, 1};
}

place stepper::tab(place at) const {
  const bool more = has_lines(at.prompt) && at.prompt + 1 < behind_list(task, at.prompt);
  return {at.prompt + 1, more ? at.line : 1};
}

place stepper::back(place at) const {
  if (!has_lines(at.prompt) || !in_group(at.prompt)) return {at.prompt - 1, 1};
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
    case field_event::page_up: return {at.prompt, std::max(top < at.line ? top : at.line - shown, 1)};
    case field_event::page_down: {
      const int last = last_shown(at.prompt), limit = entry(head(at.prompt)).line_limit;
      int line = std::min(last > at.line ? last : at.line + shown, filled);
      if (limit > 0) line = std::min(line, limit);
      return {at.prompt, std::max(line, 1)};
    }
    default: return {at.prompt, has_room(at.prompt, filled + 1) ? filled + 1 : filled};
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

place stepper::by_sight(place at) {
  const bool up = event == field_event::alt_up, down = event == field_event::alt_down;
  const int line = at.line + (down ? 1 : up ? -1 : 0);
  if (has_lines(at.prompt) && line != at.line && line >= top_line(at.prompt) &&
      line <= last_shown(at.prompt)) {
    on_next_line = true;
    return {at.prompt, line};
  }
  const int n = nearest_prompt(task, event, at);
  return {n, same_list(n, at.prompt) ? at.line : has_lines(n) ? top_line(n) : 1};
}

// Another page may be shown when a screen opened from this one has closed.
place stepper::on_shown_page(place at) const {
  for (int n = 0; n < task->maxprompt; ++n) {
    const int candidate = (at.prompt - 1 + n) % task->maxprompt + 1;
    if (takes_cursor(task, candidate)) return {candidate, candidate == at.prompt ? at.line : 1};
  }
  return at;
}

place stepper::step(place at) {
  switch (event) {
    case field_event::enter:
    case field_event::exit_char: return enter(at);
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

// After a prompt that doesn't take the cursor, the way goes on in the same direction.
int event_behind(int event) {
  switch (event) {
    case field_event::down:
    case field_event::up:
    case field_event::next:
    case field_event::previous: return event;
    default: return field_event::enter;
  }
}

constexpr int most_rounds = 5, most_steps = 2000;

// False: no prompt takes the cursor.
bool find_place(stepper& s, place& at) {
  PWS* const task = s.task;
  const auto stops_here = [&](int n) {
    if (!can_stop(task, n)) return false;
    return !(task->entry(n)->flags & prompt_flag::only_by_jump) || s.jumped || s.on_next_line;
  };
  if (!s.jumped) at = s.step(at);
  for (int steps = 0, rounds = 0; steps < most_steps; ++steps) {
    if (at.prompt > task->maxprompt || at.prompt < 1) {
      if (++rounds >= most_rounds) return false;
      at = {at.prompt < 1 ? task->maxprompt : 1, 1};
    }
    if (stops_here(at.prompt) && !task->take(flag::step_on)) return true;
    s.jumped = s.on_next_line = false;
    s.event = event_behind(s.event);
    // Up and down leave a column that can't be entered as a whole.
    at = s.event == field_event::down ? place{at.prompt + 1, 1}
         : s.event == field_event::up ? place{at.prompt - 1, 1}
                                      : s.step(at);
  }
  return false;
}

// A screen may name the prompt that comes behind another one.
void follow_link(const stepper& s, place from, place& at) {
  const bool by_sight = s.event >= field_event::alt_up && s.event <= field_event::alt_left;
  const int link = s.entry(from.prompt).next_prompt;
  if (link <= 0 || link > s.task->maxprompt || at.prompt == from.prompt || s.event == field_event::up ||
      s.event == field_event::previous || by_sight)
    return;
  const bool leaves_list =
      s.in_group(from.prompt) && s.same_list(at.prompt, from.prompt) && !s.same_list(link, from.prompt);
  if (!leaves_list && can_stop(s.task, link)) at = {link, 1};
}

void show_page_of(PWS* task, int n) {
  const int page = ck_whichpage(n);
  if (!page || page == std::max<int>(task->page_byte, 1)) return;
  screen_page(page);
  task->lower(flag::jump);  // to the place that the page would have chosen
}

// Where the mouse, a script or a function wants the cursor.
bool asked_place(PWS* task, place& at) {
  const int wanted = std::exchange(task->goto_prompt, 0), line = std::exchange(task->goto_line, 0);
  const bool jumps = task->take(flag::jump);
  const prompt_entry* p = wanted <= task->maxprompt ? task->entry(wanted) : nullptr;
  if (!jumps && p && !(p->flags & prompt_flag::hot_spot) && !is_scroll_bar(*p)) {
    at = {wanted, std::max(line, 1)};
    return true;
  }
  if (jumps) task->lower(flag::keep_line);
  return jumps;
}

}

void move_cursor(PWS* task) {
  if (!task->entry(task->curprompt) || task->curprompt > task->maxprompt) task->curprompt = 1;
  const place from{task->curprompt, std::max<int>(task->curline, 1)};
  place at = from;
  if (task->take(flag::repaint_all)) {
    scrndspl(7);
    task->shown_group = 0;
  }
  stepper s{task, task->reqevent};
  s.jumped = asked_place(task, at);
  if (s.jumped) show_page_of(task, at.prompt);
  const bool asked = s.jumped;
  if (!find_place(s, at)) {
    task->raise(flag::end_screen);
    return;
  }
  if (!asked) follow_link(s, from, at);
  if (at.prompt != from.prompt && !s.same_list(at.prompt, from.prompt)) task->same_group = 0;
  if (!s.has_lines(at.prompt)) at.line = 1;
  if (at != from) task->caret_column = 0;
  if (at.prompt != from.prompt) {
    task->prev_prompt = static_cast<std::uint16_t>(from.prompt);
    task->prev_line = static_cast<std::uint16_t>(from.line);
  }
  task->curprompt = static_cast<std::uint16_t>(at.prompt);
  task->curline = static_cast<std::int16_t>(at.line);
}

// Scroll bars. The box of the label is the bar, its outer frames the arrows; the box of the data is the
// thumb. A bar knows its range and its position; the thumb's place follows from them, but for the time in
// which the mouse holds it.
#include "box_look.h"
#include "interpreter.h"
#include "mouse.h"
#include "painter.h"
#include "platform/drawing.h"
#include "platform/windows.h"
#include "screen.h"
#include "slotio/slotio.h"

namespace {

// The bar along its length.
struct bar_track {
  // The room left for the thumb's near edge is the track less the thumb and both frames. A level
  // bar 200 wide with a thumb of 20 and frames of 16 leaves a travel of 148, so the thumb's x runs
  // from patch.x + 16 to patch.x + 164. A bar too short for its thumb gets a travel of 0, so check
  // it before dividing by it.
  explicit bar_track(prompt_entry& bar)
      : level(bar.flags & bar_flag::level),
        thumb(level ? bar.mask.x : bar.mask.y),
        start(level ? bar.patch.x + bar.patch.frame_left : bar.patch.y + bar.patch.frame_top),
        travel(std::max(level
                            ? bar.patch.width - bar.mask.width - bar.patch.frame_left - bar.patch.frame_right
                            : bar.patch.depth - bar.mask.depth - bar.patch.frame_top - bar.patch.frame_bottom,
                        0)) {}
  void put_thumb(int offset) { thumb = static_cast<std::int16_t>(start + offset); }

  // Members are initialised in the order of declaration, and the three below read this one, so it
  // has to stay first.
  const bool level;
  // A reference into the entry's data box: writing it moves the thumb itself, and a value read
  // earlier must be copied if it is needed after a move.
  std::int16_t& thumb;
  const int start, travel;
};

// Gives null both for a number without an entry and for an entry that is no bar, so callers can
// pass on whatever number they were given.
prompt_entry* bar_of(const PWS* task, int n) {
  prompt_entry* p = task->entry(n);
  return p && is_scroll_bar(*p) ? p : nullptr;
}

// Why the bar that the mouse holds goes no further: PWS::scroll_stop.
enum : std::uint8_t { goes_on, upright_arrived, level_arrived, thumb_stays };

// The direction is part of the answer, so a stop noted for an upright bar doesn't keep a level one
// from starting in do_scrollbar.
int arrived(const prompt_entry& bar) { return bar.flags & bar_flag::level ? level_arrived : upright_arrived; }

// Some bars count from their far end.
std::int32_t turned(const prompt_entry& bar, std::int32_t position) {
  // Turning twice gives the first number back: with a range of 10, 3 becomes 7 and 7 becomes 3. It
  // uses the range stored at that moment, so a new range has to be stored before a position is
  // turned.
  return bar.flags & bar_flag::reversed ? bar.patch.scroll - position : position;
}

int mouse_along(const PWS* task, const bar_track& track) { return track.level ? task->mousex : task->mousey; }

void paint_bar(int n) { prompt(prompt_op::normal, n); }

// While an arrow or the track is held, the bar moves on until its end is reached or the thumb is under the
// mouse.
bool has_arrived(const PWS* task, const prompt_entry& bar, const bar_track& track, int thumb_before) {
  // Turned back to the distance from the near end, so the tests against 0 and the range hold for
  // reversed bars too.
  const std::int32_t position = turned(bar, bar.mask.scroll);
  switch (task->reqevent) {
    case bar_event::up:
    case bar_event::left: return position <= 0;
    case bar_event::down:
    case bar_event::right: return position >= bar.patch.scroll;
    case bar_event::page_up:
    case bar_event::page_left:
    case bar_event::page_down:
    case bar_event::page_right: break;
    default: return false;
  }
  // One page can carry the thumb right over the mouse, so the whole stretch between its old and
  // new place counts. With a thumb of 20 that went from 40 to 90, a mouse at 70 lies within 40 to
  // 110 and ends the movement, though the thumb is no longer under it.
  const int mouse = mouse_along(task, track), length = track.level ? bar.mask.width : bar.mask.depth;
  const int first = std::min<int>(thumb_before, track.thumb), last = std::max<int>(thumb_before, track.thumb);
  return position <= 0 || position >= bar.patch.scroll || (mouse >= first && mouse <= last + length);
}

}

// Position and range ---------------------------------------------------------------------------------------

bool moves_list(const prompt_entry& p) {
  return is_scroll_bar(p) && (p.flags & (bar_flag::upright | bar_flag::own_lines)) == bar_flag::upright;
}

// The position of a list's bar is the cursor's line. While the list shows all of its lines there's nothing to
// scroll, and the thumb stays at the top.
static bool shows_all_lines(const prompt_entry& bar) {
  // The position may be one line behind the last, and that line needs room as well: with 5 lines
  // and position 5 the list must show 6 before the thumb rests at the top.
  const prompt_entry* head = bar.group_head ? current_pws()->entry(bar.group_head) : nullptr;
  return head && moves_list(bar) && std::max(bar.patch.scroll, bar.mask.scroll + 1) <= head->lines_shown;
}

// Turns the stored position into a place: position 4 of 10 with a travel of 150 puts the thumb 60
// from its start. The range counts as at least 1, which avoids a division by zero, and a position
// outside it lands at an end. Nothing is painted here.
void place_thumb(prompt_entry& bar) {
  bar_track track(bar);
  const double range = std::max(bar.patch.scroll, 1);
  const double at = shows_all_lines(bar) ? 0 : std::clamp<double>(turned(bar, bar.mask.scroll), 0, range);
  track.put_thumb(static_cast<int>(at / range * track.travel));
}

// Only the number is stored. The thumb stays where it is and the position isn't fitted to the new
// range until set_thumb_position or place_thumb runs.
void set_scrollbar_range(int n, std::int32_t range) {
  trace_scope trace(309);
  if (prompt_entry* bar = bar_of(current_pws(), n)) bar->patch.scroll = range;
}

std::int32_t get_thumb_position(int n) {
  trace_scope trace(313);
  const prompt_entry* bar = current_pws()->entry(n);
  return bar ? bar->mask.scroll : 0;
}

std::int32_t get_thumb_range(int n) {
  trace_scope trace(314);
  const prompt_entry* bar = current_pws()->entry(n);
  return bar ? bar->patch.scroll : 0;
}

void set_thumb_position(int n, std::int32_t position, std::int32_t range) {
  trace_scope trace(315);
  PWS* const task = current_pws();
  if (task->take(flag::keep_thumb)) return;
  prompt_entry* const bar = bar_of(task, n);
  const bool only_shown = task->has(flag::bar_unstored);
  // While the mouse holds this thumb, a position from elsewhere would pull it away, so the call is
  // dropped. With bar_unstored it goes on, because the numbers are put back at the end.
  if (!bar || (task->thumbprompt == n && task->buttondown && !only_shown)) return;
  const lock_scope hold(task->dc_lock);

  const std::int32_t had_range = bar->patch.scroll, had_position = bar->mask.scroll;
  const std::int32_t most = std::max(range < 0 ? had_range : range, 0);
  // Stored before the position is turned, since turned() counts from it: on a reversed bar with
  // the new range 20, position 5 becomes 15.
  bar->patch.scroll = most;
  // A position of -1 keeps the old one, which is already in its stored form and so isn't turned
  // again. Either is fitted to the new range: 14 becomes 10 when the range shrinks to 10.
  bar->mask.scroll = std::clamp(position == -1 ? had_position : turned(*bar, position), 0, most);
  // An empty range is kept as 1, but only after the position has been held to 0 by the real one.
  bar->patch.scroll = std::max(most, 1);

  bar_track track(*bar);
  // Has to be read before place_thumb, which writes through the same reference; has_arrived needs
  // both places.
  const int before = track.thumb;
  place_thumb(*bar);
  if (!task->buttondown) task->scroll_stop = goes_on;
  // Only the bar being held can end the repetition. The reason is noted along with it, so that
  // do_scrollbar doesn't start it again while the button stays down.
  if (task->repeat_key && task->scroll_bar == n && has_arrived(task, *bar, track, before)) {
    task->scroll_stop = static_cast<std::uint16_t>(arrived(*bar));
    task->repeat_key = 0;
  }
  if (range != bar_unpainted) paint_bar(n);
  if (!only_shown) {
    task->scroll_position = bar->mask.scroll;
    return;
  }
  // The thumb has been placed and perhaps painted for the passed values, while the stored numbers
  // go back to what they were.
  bar->patch.scroll = had_range;
  bar->mask.scroll = had_position;
}

// With the mouse -------------------------------------------------------------------------------------------

// The thumb goes where the mouse takes it, also between two positions.
void drag_thumb(int n) {
  trace_scope trace(311);
  PWS* const task = current_pws();
  prompt_entry* const bar = bar_of(task, n);
  if (!bar || !task->buttondown) return;
  const lock_scope hold(task->dc_lock);
  bar_track track(*bar);
  const int mouse = mouse_along(task, track);
  // The first call of a drag notes where it began: the position for put_thumb_back, and how far
  // into the thumb the mouse took hold. Later calls must not renew these, or the thumb would slip
  // under the mouse.
  if (task->thumbprompt != n) {
    task->thumbprompt = static_cast<std::uint16_t>(n);
    task->thumb_from = bar->mask.scroll;
    task->thumb_grip = std::max(mouse - track.thumb, 0);
  }
  // With the mouse at 95, a grip of 5 and a start of 20 the offset is 70; of a travel of 140 and a
  // range of 10 that makes position 5.
  const int offset = std::clamp(mouse - task->thumb_grip - track.start, 0, track.travel);
  const double range = bar->patch.scroll;
  const int position = track.travel ? static_cast<int>(offset * range / track.travel) : 0;
  const int before = track.thumb;
  bar->mask.scroll = turned(*bar, position);
  // The thumb is put at the offset itself. place_thumb would make it snap to the place of the
  // rounded position.
  track.put_thumb(offset);
  task->scroll_position = bar->mask.scroll;
  task->scroll_stop = track.thumb == before ? thumb_stays : goes_on;
  if (!task->scroll_stop) paint_bar(n);
}

// The fullest visible column decides: columns with 3 and 7 lines give 7, even if a hidden one has
// 9. An empty list counts as 1. The walk relies on the entries of a list standing next to each
// other, from its head on.
static int lines_of_list(const PWS* task, int head) {
  int lines = 1;
  for (int n = head; n <= task->maxprompt && task->entry(n)->group_head == head; ++n)
    if (const prompt_entry& p = *task->entry(n); !is_scroll_bar(p) && !(p.flags & prompt_flag::hidden))
      lines = std::max(lines, occ_count(0, n));
  return lines;
}

static void put_thumb_back(PWS* task, prompt_entry& bar, int n) {
  trace_scope trace(312);
  bar.mask.scroll = task->thumb_from;
  place_thumb(bar);
  paint_bar(n);
  task->scroll_stop = goes_on;
}

void do_scrollbar(int n, int action) {
  trace_scope trace(310);
  static constexpr std::uint16_t events[bar_action::count] = {
      bar_event::dragged, bar_event::page_left, bar_event::page_right, bar_event::left, bar_event::right,
      bar_event::page_up, bar_event::page_down, bar_event::up,         bar_event::down, bar_event::put_back};
  PWS* const task = current_pws();
  prompt_entry* const bar = bar_of(task, n);
  if (!bar || action < 0) return;
  const bool held = action == bar_action::drag || action == bar_action::put_back;
  // During a drag the range stays as it was, since the thumb's place is being measured against it.
  if (!task->thumbprompt && bar->group_head && moves_list(*bar))  // lines may have come since
    bar->patch.scroll = lines_of_list(task, bar->group_head);
  if (action == bar_action::drag) drag_thumb(n);
  if (action == bar_action::put_back) put_thumb_back(task, *bar, n);
  if (held) {
    task->reqevent = events[action];
  } else if (action >= bar_action::count || task->scroll_stop != arrived(*bar)) {
    if (action < bar_action::count) task->reqevent = events[action];
    // An arrow or the track sets the repetition going, which set_thumb_position ends on arrival.
    // Dragging and putting back set only their event. An action beyond the table repeats with the
    // event already there.
    task->repeat_key = key::mouse_down;
    task->scroll_stop = goes_on;
  }
  task->scroll_position = bar->mask.scroll;
  task->scroll_bar = static_cast<std::uint16_t>(n);
}

// Lists and their bars -------------------------------------------------------------------------------------

void connect_scrollbar() {
  trace_scope trace(317);
  const PWS* task = current_pws();
  const prompt_entry* current = task->entry(task->curprompt);
  const int head = current ? current->group_head : 0, line = task->curline;
  if (!head || !line) return;
  for (int n = head; n <= task->maxprompt && task->entry(n)->group_head == head; ++n) {
    const prompt_entry& p = *task->entry(n);
    if (!moves_list(p)) continue;
    const int lines = lines_of_list(task, head);
    if (p.mask.scroll != line - 1 || p.patch.scroll != lines) set_thumb_position(n, line - 1, lines);
  }
}

void scroll_list(int column, int lines) {
  const PWS* task = current_pws();
  const int filled = filled_lines(task, column), bar = behind_list(task, column) - 1;
  const int hidden = std::max(filled - task->entry(column)->lines_shown, 0);
  const int above = std::clamp(get_topline(column) - 1 + lines, 0, hidden);
  put_topline(column, above + 1);
  if (hidden && moves_list(*task->entry(bar))) set_thumb_position(bar, above * filled / hidden, filled);
  redisplay();
}

// A bar can't take the cursor, so a column stands in for it: the lit one if it belongs to this
// list, else the first one before the bar that isn't passed over, else the head.
int column_for_bar(const PWS* task, int bar) {
  constexpr std::uint32_t passed_over =
      prompt_flag::display_only | prompt_flag::hot_spot | prompt_flag::hidden | prompt_flag::special;
  const int head = task->entry(bar)->group_head;
  const prompt_entry* lit = task->entry(task->lit_column);
  if (lit && lit->group_head == head) return task->lit_column;
  for (int n = head; n < bar; ++n)
    if (!(task->entry(n)->flags & passed_over)) return n;
  return head;
}

void vert_scrollbar_block() {
  trace_scope trace(318);
  PWS* const task = current_pws();
  const int n = task->scroll_bar;
  const prompt_entry *bar = bar_of(task, n), *current = task->entry(task->curprompt);
  if (!bar || !current || bar->group_head != current->group_head || !moves_list(*bar)) return;
  const prompt_entry* head = task->entry(bar->group_head);
  const int page = head ? head->lines_shown : bar->lines_shown;
  // A range of 0 hasn't been set yet. This has to come before the position is read, because it may
  // change both.
  if (!bar->patch.scroll) connect_scrollbar();
  std::int32_t position = bar->mask.scroll;
  switch (task->reqevent) {
    case bar_event::up: position -= 1; break;
    case bar_event::down: position += 1; break;
    case bar_event::page_up: position -= page; break;
    case bar_event::page_down: position += page; break;
    default: break;
  }
  // Behind the last line comes an empty one, unless the list is full.
  const int limit = head ? head->line_limit : 0;
  position = std::clamp(position, 0, limit > 0 ? std::min(bar->patch.scroll, limit - 1) : bar->patch.scroll);
  if (task->reqevent >= bar_event::dragged && task->reqevent <= bar_event::page_down) {
    if (position + 1 == task->curline && !task->buttondown) return;
    task->curline = static_cast<std::int16_t>(position + 1);
  }
  set_thumb_position(n, position);
  if (task->goto_prompt == n) {
    task->goto_prompt = 0;
    task->goto_line = static_cast<std::uint16_t>(task->curline);
  }
  if (task->curprompt == n && bar->group_head)
    task->curprompt = static_cast<std::uint16_t>(column_for_bar(task, n));
  task->raise(flag::jump);
}

// The screen's own bars ------------------------------------------------------------------------------------

static void lay_out_bar(prompt_entry& bar, bool level, int x, int y, int length, int thickness) {
  // A thickness of 16 gives a thumb 20 long with frames of 9. Both boxes start at the same corner,
  // so place_thumb has to follow to move the thumb past the first arrow.
  const auto half = static_cast<std::int16_t>(thickness / 2 + 1), t = static_cast<std::int16_t>(thickness),
             longer = static_cast<std::int16_t>(thickness + 4), l = static_cast<std::int16_t>(length);
  prompt_descriptor &track = bar.patch, &thumb = bar.mask;
  track.x = thumb.x = static_cast<std::int16_t>(x);
  track.y = thumb.y = static_cast<std::int16_t>(y);
  track.width = level ? l : t;
  track.depth = level ? t : l;
  track.frame_left = track.frame_right = level ? t : 2;
  track.frame_top = track.frame_bottom = level ? 2 : t;
  track.normal_look = track.current_look = level ? 0 : box_look::edge(box_look::plain, side::left);
  thumb.width = level ? longer : t;
  thumb.depth = level ? t : longer;
  thumb.frame_top = thumb.frame_bottom = thumb.frame_left = thumb.frame_right = half;
  thumb.normal_look = thumb.current_look =
      box_look::raised | box_look::twofold | box_look::shaded | box_look::no_outline;
}

int make_scrollbar(int shown, int horizontal, int x, int y, int length, int thickness) {
  trace_scope trace(353);
  PWS* const task = current_pws();
  const int n = horizontal ? task->maxprompt - 1 : task->maxprompt;
  prompt_entry* const bar = task->entry(n);
  if (!bar) return 0;
  // The old bar is wiped while its old boxes are still in the entry. After lay_out_bar its former
  // area would no longer be known.
  if (bar->hidden != 1 && bar->patch.width) VanishPrompt(n);
  if (!shown) {
    bar->flags = prompt_flag::hidden | prompt_flag::display_only;
    bar->flags2 = 0;
    bar->hidden = 1;
    return 0;
  }
  // The flags are assigned as a whole, which also drops the hidden flag that VanishPrompt has set.
  bar->flags = prompt_flag::special | (horizontal ? bar_flag::level : bar_flag::upright);
  bar->flags2 = prompt_flag2::scroll_bar;
  bar->hidden = 0;
  bar->level = task->overlay_top;
  lay_out_bar(*bar, horizontal, x, y, length, thickness);
  place_thumb(*bar);
  paint_bar(n);
  return n;
}

// What keys and the mouse do in the preview.
#include "preview.h"

#include <utility>
#include "dataset/dataset.h"
#include "global_record.h"
#include "keyin/keyin.h"
#include "keyin/keyin_block.h"
#include "printers/printers.h"
#include "rptout.h"
#include "runner/runner.h"
#include "screen/screen.h"
#include "screen/workspace.h"

namespace {

// Turns keys and mouse events into changes of one preview, which is painted once no more keys
// wait. run takes a code from next_key, which puts mouse events through use_mouse first; a clicked
// tool comes back as its key, so obey treats it like a keystroke. obey tries move and then the
// commands, and its false ends the loop. Scrolling goes through scroll_axis::go_to, which keeps a
// position between 0 and the axis's range, so callers add and subtract without looking at the
// ends.
constexpr int tab_tenths = 8, shift_f10 = key::shift_f1 + 9, ctrl_f10 = key::ctrl_f1 + 9;

// Moving ----------------------------------------------------------------------------------------------------

void step_zoom(preview& p, int direction) {
  static constexpr int steps[] = {25, 50, 63, 75, 88, 100, 125, 150, 200, 300};
  const int now = zoom_shown(p);
  // A zoom between two steps goes to its neighbour: from 70 up to 75 or down to 63. Both searches
  // need the steps in ascending order.
  const int* next =
      direction > 0 ? std::ranges::upper_bound(steps, now) : std::ranges::lower_bound(steps, now) - 1;
  if (next >= steps && next < std::end(steps)) p.zoom = *next;
}

// The lines that were in sight: the titles may cover some.
int window_step(const preview& p) {
  // Rounded down to whole lines, but at least one: 805 uncovered pixels at 16 a line give 50
  // lines, so 800 pixels.
  return std::max((p.desk.depth - titles_depth(p)) / p.line_height(), 1) * p.line_height();
}

bool move(preview& p, int code) {
  const auto by = [](scroll_axis& axis, std::int64_t pixels) { axis.go_to(axis.at + pixels); };
  const int tenth = p.per_inch / 10, held = p.task->last_key_shift;
  switch (code) {
    case key::enter:
    case key::page_down: by(p.down, window_step(p)); break;
    case key::page_up: by(p.down, -window_step(p)); break;
    case key::home:
    case key::ctrl_home: p.down.go_to(0); break;
    case key::end:
    case key::ctrl_end: go_to_end(p); break;
    case key::up: by(p.down, -p.line_height()); break;
    case key::down: by(p.down, p.line_height()); break;
    case key::left: by(p.across, -tenth); break;
    case key::right: by(p.across, tenth); break;
    case key::tab: by(p.across, tab_tenths * tenth); break;
    case key::shift_tab: by(p.across, -tab_tenths * tenth); break;
    case key::wheel_up:
    case key::wheel_down: {
      const int direction = code == key::wheel_down ? 1 : -1;
      // Wheel up has direction -1, which scrolls back but has to enlarge, so zooming takes the
      // opposite sign.
      if (held & shift_state::ctrl)
        step_zoom(p, -direction);
      else
        by(held & shift_state::shift ? p.across : p.down, direction * p.line_height());
      break;
    }
    case '+':
    case '=': step_zoom(p, 1); break;
    case '-': step_zoom(p, -1); break;
    case '0': p.zoom = 0; break;
    default: return false;
  }
  return true;
}

// Commands --------------------------------------------------------------------------------------------------

void show_tabs(preview& p) {
  const pws_scope as(p.painter.own);
  ini_G_keyin();
  as.task->keyin_block->tabs_as_tildes ^= true;
  draw_anew(p);
}

// The sheets are those of the printer that the user leaves it with.
void choose_printer(preview& p) {
  rpt_setup("D");
  ptr_setup();
  // The paper goes into the link first, because take_sheet_size reads it from there; the other way
  // round the sheets would keep the former size.
  take_paper(*p.link);
  take_sheet_size(p);
}

// False: the preview ends.
bool obey(preview& p, int code) {
  p.status.clear();
  if (move(p, code)) return true;
  switch (code) {
    case key::esc:
    case key::f9: return false;
    case key::f3: send_pages(p, "D"); break;
    case key::f4: send_pages(p, "F"); break;
    case key::f11: send_pages(p, "A"); break;
    case shift_f10: send_pages(p, "W"); break;
    case ctrl_f10: send_pages(p, "E"); break;
    case key::f12:
    case key::f13: send_pages(p, p.last_destination); break;
    case key::f10: rerun_for_spreadsheet(p); break;
    case key::f5: choose_printer(p); break;
    case key::f6: ask_and_find(p); break;
    case key::f7:
    case key::f8: find_again(p, code == key::f8); break;
    case key::insert: correct_match(p); break;
    case key::ctrl_insert: show_tabs(p); break;
    case key::shift_f1: return jmpscreen(0, 0, 0, 0);
    default:
      // Function keys that nothing above has taken are offered to the printing task; other codes
      // are dropped, and the preview stays open.
      if (code >= key::f1 && code < key::shift_left) pass_to_screen(p, code);
  }
  return true;
}

// The mouse -------------------------------------------------------------------------------------------------

int along(const scroll_axis& axis, int x, int y) {
  // The longer side of the track tells its direction: one of 400 by 16 counts x, one of 16 by 400
  // counts y.
  return axis.track.width > axis.track.depth ? x - axis.track.x : y - axis.track.y;
}

// On the thumb it takes hold of it; beside it, it goes a window's worth, again and again while the button is
// held.
void press_bar(preview& p, scroll_axis& axis, int x, int y) {
  const box thumb = axis.thumb();
  // Measured from where the thumb begins: with the thumb at 100, a press at 112 gives 12, which
  // drag_bar keeps under the mouse, and one at 90 gives -10, whose sign below means going back.
  p.grip = along(axis, x, y) - along(axis, thumb.x, thumb.y);
  if (holds(thumb, x, y)) {
    p.dragged = &axis;
    p.task->repeat_key = 0;
    return;
  }
  p.paged_at = clock_ms();
  // Only the first press sets press_time; the repeats find buttondown set already.
  if (!p.task->buttondown.exchange(1)) p.task->press_time = p.paged_at;
  // By this use_mouse knows the next mouse_down as a repeat. Once the thumb has come under the
  // mouse, the branch above clears it, and paging turns into dragging.
  p.task->repeat_key = key::mouse_down;
  const int step = &axis == &p.down ? window_step(p) : axis.room / 2;
  axis.go_to(axis.at + (p.grip < 0 ? -step : step));
}

void drag_bar(preview& p, int x, int y) {
  scroll_axis& axis = *p.dragged;
  const box thumb = axis.thumb();
  // The pixels that the thumb can move, at least 1 so that a thumb filling its track doesn't
  // divide by zero. With a track of 400, a thumb of 100 and a range of 3000, moving it to 150
  // scrolls to 150 * 3000 / 300 = 1500.
  const int travel = std::max({axis.track.width - thumb.width, axis.track.depth - thumb.depth, 1});
  axis.go_to((along(axis, x, y) - p.grip) * axis.range() / travel);
}

// True: something else is lit now.
bool light(preview& p, int x, int y) {
  const int page = page_at(p, y);
  const auto sheet = p.drawn.find(page);
  page_link link;
  if (holds(p.desk, x, y) && sheet != p.drawn.end() && sheet->second.page.look.lines_per_inch) {
    const box at = place_of_sheet(p, page);
    const report_page& shown = sheet->second.page;
    const context_ptr ruler = blank_sheet(p, at.width, 1);
    link = p.painter.link_under(ruler.get(), shown, frame_of(p, shown), x - at.x, y - at.y);
  }
  // The same link on another page counts as another one. Without a link the page doesn't matter,
  // or each crossing from sheet to sheet would draw all anew.
  const bool other_link = !link.is(p.lit_link) || (link.line >= 0 && page != p.lit_page);
  if (other_link) draw_anew(p);
  p.lit_page = page;
  p.lit_link = link;
  const int tool = tool_at(p, x, y);
  // The exchange stands first because || would skip it after a changed link, and lit_tool would
  // stay old.
  return std::exchange(p.lit_tool, tool) != tool || other_link;
}

void press_bars(preview& p, int x, int y) {
  for (scroll_axis* axis : {&p.down, &p.across})
    if (axis->range() && holds(axis->track, x, y)) press_bar(p, *axis, x, y);
}

// Relies on light having just run for this point, as lit_tool and lit_link are taken from there. A
// link is followed at the first press only; a double press beside links is noted, and the
// correction waits until the button is released.
void press(preview& p, int x, int y, bool twice) {
  p.pressed_tool = p.lit_tool;
  press_bars(p, x, y);
  p.pressed_twice = twice && p.lit_link.line < 0;
  if (twice || p.lit_link.line < 0) return;
  follow_link(std::exchange(p.lit_link, {}).link.leads_to);
  draw_anew(p);
}

// Gives the key of a tool that was clicked, key::refresh when there is only something to show, else
// key::none.
int use_mouse(preview& p, int code) {
  constexpr std::uint32_t repeat_ms = 150;
  const int x = p.task->mousex, y = p.task->mousey;
  if (code == key::mouse_move && p.dragged) {
    drag_bar(p, x, y);
    return key::refresh;
  }
  // Repeats that come within 150 ms of the last paging give key::none, so they neither scroll nor
  // cause painting.
  if (code == key::mouse_down && p.task->repeat_key)
    return clock_ms() - p.paged_at < repeat_ms ? key::none : (press_bars(p, x, y), key::refresh);
  const bool changed = light(p, x, y);
  if (code == key::mouse_up) {
    p.dragged = nullptr;
    p.task->buttondown = p.task->repeat_key = 0;
    if (std::exchange(p.pressed_twice, false)) correct_text_at(p, x, y);
    // A tool counts only when the button goes up over the one on which it went down; moving off it
    // before letting go cancels the click.
    const int tool = std::exchange(p.pressed_tool, 0);
    return tool && tool == p.lit_tool ? tool : key::refresh;
  }
  if (code != key::mouse_down && code != key::mouse_double) return changed ? key::refresh : key::none;
  press(p, x, y, code == key::mouse_double);
  return key::refresh;
}

int next_key(preview& p) {
  constexpr int own_mouse = 1;
  inp_vals nothing;
  p.task->mouse_mode = own_mouse;
  const int code = getachar(&nothing);
  p.task->mouse_mode = 0;
  // Wheel codes lie beyond this range and go on as they are, to be handled in move.
  const bool of_mouse = code >= key::mouse_down && code < key::wheel_up;
  return of_mouse ? use_mouse(p, code) : code;
}

// Keys that wait are done before anything is painted, so that holding one never runs on.
void run(preview& p) {
  PWS* const task = p.task;
  const auto must_end = [&] {
    return p.link->withdrawn || task->has(flag::closed) || task->has(flag::end_screen) ||
           get_global_record()->shutdown_state == 3;
  };
  paint(p);
  for (bool stale = false; !must_end();) {
    if (stale && !task->key_count) {
      paint(p);
      stale = false;
    }
    const int code = next_key(p);
    stale |= code != key::none;
    if (p.link->rerun_done.exchange(false)) p.status = "Report Done";
    if (code == key::none || code == key::refresh) continue;
    // Painting may have been skipped for waiting keys, so the measures are brought up to date
    // here; otherwise a step after a zoom would count with the old size.
    arrange(p);
    if (!obey(p, code)) break;
  }
}

}

void show_report() {
  PWS* const task = current_pws();
  // Declared before the guard below, so the link still exists when that calls leave_report. The
  // guard runs on the early return too, and there popscreen is called even without a link.
  const std::shared_ptr<preview_link> link = shown_report();
  struct leaves {
    preview_link* link;
    ~leaves() {
      if (link) leave_report(*link);
      popscreen();
    }
  } at_end{link.get()};
  report_page first;
  if (!link || !task->window_dc || !link->pages->read(0, first)) return;

  const flag_scope own_painting(task, flag::resizing), shows_report(task, flag::report_view);
  // A zoom of 0 is kept, as it means fitting the window; others are forced into the span of
  // step_zoom, so 500 becomes 300.
  preview p{.task = task,
            .link = link,
            .look = first.look,
            .zoom = link->zoom ? std::clamp(link->zoom, 25, 300) : 0};
  take_sheet_size(p);
  if (!knows_printers()) p.status = "The print service doesn't answer: on paper the pages may end elsewhere.";
  p.painter.links = make_report_area();
  run(p);
  print_end_hook();
}

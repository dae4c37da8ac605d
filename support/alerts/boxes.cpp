/*
 * Puts boxes with a text, buttons or a field over a task's window and waits for the answer.
 * make_message breaks the text and has place reckon the size, the buttons and the layer; paint
 * then draws into popup.paper. choose_in_box and type_in_box hold an asker for as long as they
 * ask, take keys from next_key, and let is_for_text or is_scanned sort out what was typed for the
 * screen beneath. open_box and open_box_over don't wait: the popup_record they return must go to
 * close_box, which frees the context and the layer or window.
 */
#include "boxes.h"
#include <climits>
#include <optional>
#include <utility>
#include "alerts.h"
#include "box_lines.h"
#include "global_record.h"
#include "keyin/key_source.h"
#include "platform/code_page.h"
#include "platform/main_thread.h"
#include "prompt_entry.h"
#include "screen/mouse.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "slotio/slotio.h"
#include "station/station.h"

static global_record& global = *get_global_record();

namespace {

constexpr colour paper = rgb(255, 255, 255), edge = rgb(120, 138, 160), ink = rgb(28, 38, 50);
constexpr colour shade = rgb(240, 243, 247), blue = rgb(36, 99, 176);
// Indexed by box_kind, so the order must stay that of its values.
constexpr colour kind_colours[] = {blue, rgb(226, 144, 24), rgb(196, 44, 44)};

// Measures -------------------------------------------------------------------------------------------------

struct measures {
  int percent;
  int operator()(int length) const { return length * percent / 100; }
};

// A percentage: the window's own scale, held between 80 and 400, or the screen's for a task
// without a window or a scale. At 150 a length of 18 becomes 27.
measures measures_for(const PWS* task) {
  return {task->task_window && task->scale_y ? std::clamp<int>(task->scale_y, 80, 400) : screen_scale()};
}

void choose_letters(device_context* dc, measures scaled, bool strong, colour c) {
  style_of(dc).face = find_font({.height = scaled(18), .weight = strong ? 700 : 400});
  style_of(dc).ink = c;
}

// The box itself -------------------------------------------------------------------------------------------

struct open_message {
  PWS* task;
  window* below;
  measures scaled;
  box_lines lines;
  box_kind kind;
  popup_record popup{};
  std::vector<box_button> buttons;
  // One for each of `buttons`, in the same order, counted from the box's corner.
  std::vector<box> button_places;
  int marked = 0;
  int text_depth = 0;  // what the window has no room for is cut, never a button
  box field{};

  int margin() const { return scaled(18); }
  void place(const box_text&, int field_width);
  void open_above_all(box desktop, int width, int depth);
  void paint() const;
  void paint_button(std::size_t n) const;
};

// A negative x or y centres the box, in depth a little above the middle: 100 deep in a window of
// 600 it begins at 500 * 2 / 5 = 200.
box place_in(window* w, const box_text& t, int width, int depth) {
  const box all = place_of(w);
  box where{t.x < 0 ? (all.width - width) / 2 : t.x, t.y < 0 ? (all.depth - depth) * 2 / 5 : t.y, width,
            depth};
  // The upper bound is applied first and the lower last, so that a box larger than the room begins
  // at its left or top edge and keeps its beginning in view.
  const box room = room_for_layers(w);
  where.x = std::max(std::min(where.x, room.x + room.width - width), room.x);
  where.y = std::max(std::min(where.y, room.y + room.depth - depth), room.y);
  return where;
}

struct wanted_part {
  box place;
  int weight;
};

// What the user may want to see: fields, captions and buttons, of a list its filled lines and the next one.
// Fields that he may still fill in count more, and most of all the line with the cursor and the one below.
std::vector<wanted_part> wanted_parts(const PWS* task, int window_width) {
  constexpr int of_cursor = 50, of_open_field = 3;
  std::vector<wanted_part> parts;
  for (int n = 1; n <= task->maxprompt && task->entry(n); ++n) {
    const prompt_entry& p = *task->entry(n);
    const bool on_page = !p.page || p.page == 255 || p.page == task->page_byte;
    if (!on_page || p.hidden == 1 || p.flags & (prompt_flag::hidden | prompt_flag::backdrop) ||
        is_scroll_bar(p))
      continue;
    const int lines = std::max<int>(p.lines_shown, 1), each = p.mask.depth / lines,
              top = std::max<int>(p.top_line, 1);
    // Five lines shown from occurrence 3, with 4 in use: 4 - 3 + 1 = 2 are filled, and the next
    // one is the third. The clamp keeps that next line inside the field when the list is full.
    const int filled = std::clamp(occ_count(task->work_record, n) - top + 1, 0, lines - 1);
    parts.push_back(
        {{p.patch.x, p.patch.y, p.patch.width, lines > 1 ? p.mask.y - p.patch.y : p.patch.depth}, 1});
    parts.push_back({{p.mask.x, p.mask.y, p.mask.width, filled * each}, 1});
    const bool is_open =
        !(p.flags & prompt_flag::display_only) && !*occ_text(task->work_record, n, top + filled);
    parts.push_back({{p.mask.x, p.mask.y + filled * each, p.mask.width, each}, is_open ? of_open_field : 1});
    if (n == task->curprompt)
      parts.push_back(
          {{0, p.mask.y + each * std::clamp(task->curline - top, 0, lines - 1), window_width, 2 * each},
           of_cursor});
  }
  return parts;
}

// Where it covers least of that; among equal places the lowest, at the right. A screen with a prompt "@BOX"
// wants it to begin there, while nothing lies under it.
box place_aside(const PWS* task, box room, int width, int depth) {
  const int gap = measures_for(task)(8), right = std::max(room.width - width - 5 * gap, 0);
  const std::vector<wanted_part> parts = wanted_parts(task, room.width);
  // The length that two stretches have in common: 10 to 30 and 20 to 50 give 10, and two that lie
  // apart give 0.
  const auto shared = [](int a, int a_length, int b, int b_length) {
    return std::max(std::min(a + a_length, b + b_length) - std::max(a, b), 0);
  };
  box best{right, 0, width, depth};
  long least = LONG_MAX;
  // The order decides between equal places, as a later one must cover less to win; a column for
  // "@BOX" is therefore put in front.
  std::vector<int> columns{right, right / 2, std::min(2 * gap, right)};
  if (const prompt_entry* corner = task->entry(find_label("@BOX")))
    columns.insert(columns.begin(), std::min<int>(corner->mask.x, right));
  for (const int x : columns)
    for (int y = room.depth - depth - gap; y >= gap; y -= gap) {
      // A gap above and below the box counts as covered too, so that it doesn't stand right
      // against a field it could keep away from.
      long covered = 0;
      for (const auto& [b, weight] : parts)
        covered +=
            long{weight} * shared(x, width, b.x, b.width) * shared(y - gap, depth + 2 * gap, b.y, b.depth);
      if (covered < least) {
        least = covered;
        best = {x, y, width, depth};
      }
    }
  return best;
}

// High on the desktop: a question may follow in the middle.
void open_message::open_above_all(box desktop, int width, int depth) {
  // The window is as large as the box, so the box begins at its corner. On a desktop 1080 deep its
  // lower edge is at 180, and one deeper than that begins at the top.
  popup.place = {0, 0, width, depth};
  popup.own = open_window({.width = width,
                           .depth = depth,
                           .x = desktop.x + (desktop.width - width) / 2,
                           .y = desktop.y + std::max(desktop.depth / 6 - depth, 0),
                           .framed = false,
                           .resizable = false,
                           .on_top = true,
                           .activated = false},
                          {});
  popup.paper = popup.own ? create_window_context(popup.own) : create_context(width, depth);
}

void open_message::place(const box_text& t, int field_width) {
  device_context* dc = create_context(0, 0);
  const box room = t.on_top ? desktop_place(below) : t.aside ? place_of(below) : room_for_layers(below);
  // Must agree with the depths added further down: 34 for the field, 12 + 30 for the row of
  // buttons.
  const int under_text = (field_width ? scaled(34) : 0) + (buttons.empty() ? 0 : scaled(42));
  const int most = std::max(room.depth - 2 * margin() - under_text, scaled(23));
  // Before the width and depth are read, as this may drop lines and their links.
  lines.fit_into(most);
  text_depth = std::min(lines.depth, most);
  int width = std::max({field_width, scaled(220), lines.width}), depth = text_depth;
  if (field_width) depth += scaled(34);
  const int row_y = margin() + depth + scaled(12), button_depth = scaled(30);
  // Begins one gap short, since gaps lie between buttons only: two of 86 make -8 + 94 + 94 = 180.
  int buttons_width = -scaled(8);
  for (const box_button& b : buttons) {
    choose_letters(dc, scaled, false, ink);
    const int own = std::max(width_of(dc, b.caption.c_str()) + scaled(28), scaled(86));
    button_places.push_back({0, row_y, own, button_depth});
    buttons_width += own + scaled(8);
  }
  destroy_context(dc);
  width = std::max(width, buttons_width) + 2 * margin();
  if (!buttons.empty()) depth += scaled(12) + button_depth;
  // A narrow field, as for one letter, keeps its width; a wider one is stretched to the margins.
  if (field_width)
    field = {margin(), margin() + text_depth + scaled(6),
             field_width < scaled(100) ? field_width : width - 2 * margin(), scaled(28)};
  // From the right, the last button first; this waits until the width is settled.
  for (int x = width - margin(), n = static_cast<int>(buttons.size()) - 1; n >= 0; --n) {
    x -= button_places[n].width;
    button_places[n].x = x;
    x -= scaled(8);
  }
  depth += 2 * margin();
  if (t.on_top) return open_above_all(room, width, depth);
  popup.place = t.aside ? place_aside(task, room, width, depth) : place_in(below, t, width, depth);
  popup.links = lines.links(popup.place.x + margin(), popup.place.y + margin());
  popup.over = add_layer(below, popup.place);
  popup.paper = create_layer_context(popup.over);
}

void open_message::paint_button(std::size_t n) const {
  const box& b = button_places[n];
  const bool lit = static_cast<int>(n) == marked;
  fill_box(popup.paper, b, find_brush(lit ? blue : shade));
  outline_box(popup.paper, b, find_pen(lit ? blue : edge));
  choose_letters(popup.paper, scaled, false, lit ? paper : ink);
  const std::string& caption = buttons[n].caption;
  const int x = b.x + (b.width - width_of(popup.paper, caption.c_str())) / 2,
            y = b.y + (b.depth - scaled(18)) / 2;
  put_text(popup.paper, x, y, caption.c_str());
  const auto letter = std::ranges::find_if(caption, [&](char c) { return upper_case[c] == buttons[n].key; });
  if (letter == caption.end() || buttons.size() == 1) return;
  const int at = static_cast<int>(letter - caption.begin());
  const int from = at ? width_of(popup.paper, caption.c_str(), at) : 0,
            to = width_of(popup.paper, caption.c_str(), at + 1);
  // Below 100 percent scaled(1) is 0, and the line would vanish.
  fill_box(popup.paper, {x + from, y + scaled(17), to - from, std::max(scaled(1), 1)},
           find_brush(lit ? paper : ink));
}

void open_message::paint() const {
  device_context* dc = popup.paper;
  const paint_scope together(dc);
  const box all{0, 0, popup.place.width, popup.place.depth};
  fill_box(dc, all, find_brush(paper));
  fill_box(dc, {0, 0, scaled(5), all.depth}, find_brush(kind_colours[static_cast<int>(kind)]));
  outline_box(dc, all, find_pen(edge));
  // The buttons come before the clip, which ends below the text and would cut them off.
  for (std::size_t n = 0; n < buttons.size(); ++n) paint_button(n);
  const clip_scope clip(dc);
  clip_to(dc, {0, 0, all.width - 1, margin() + text_depth + scaled(4)});
  lines.paint(dc, margin(), margin(), all.width - 2 * margin());
}

open_message make_message(PWS* task, const box_text& t, std::vector<box_button> buttons,
                          int field_width = 0) {
  open_message m{.task = task,
                 .below = window_for_messages(task),
                 .scaled = measures_for(task),
                 .lines = {t.text, measures_for(task).percent, measures_for(task)(800)},
                 .kind = t.kind};
  m.buttons = std::move(buttons);
  m.place(t, field_width);
  return m;
}

// For the window's new size.
void make_again(open_message& m, const box_text& t, int field_width = 0) {
  // make_message starts with mark 0, so the user's choice is carried over.
  const int marked = m.marked;
  close_box(m.popup);
  m = make_message(m.task, t, m.buttons, field_width);
  m.marked = marked;
  m.paint();
}

// Keys -----------------------------------------------------------------------------------------------------

// Who waits for the answer. A thread that works for a task in the background must not take the keys that the
// user types there: it asks in the main window, as a task without a window does, and has that window's keys
// for as long as its box stands. A screen that has none yet gets what is typed in its opener's.
struct asker {
  explicit asker(PWS* caller) : task(caller) {
    if (works_in_background(caller)) {
      task = CreatePWS(nullptr);
      PutPWS(caller);
      ring_bell();
    }
    in_main_window = !task->task_window && !window_of_opener(task);
    if (in_main_window) {
      // The previous one is kept and put back by the destructor, so that boxes may be nested as
      // long as the last to open is the first to go.
      before = global.message_pws.exchange(task);
      busy.emplace(task);
    }
  }
  ~asker() {
    if (in_main_window) global.message_pws = before;
  }
  PWS *task, *before = nullptr;
  std::optional<in_use> busy;
  bool in_main_window;
};

bool is_character(int code) { return code >= ' ' && code < 0xFF; }

// The next key for the box. The system's end answers like Esc.
queued_key next_key(PWS* task, bool* by_program = nullptr) {
  const dc_yield rest(task->dc_lock);
  const flag_scope asks(task, flag::question_waits);
  queued_key k;
  reset_event(task->key_event);  // of keys long taken: the task would seem to wait, and look once more
  bool scripted;
  while (!(scripted = take_scripted_key(task, &k.code)) && !take_key(task, &k)) {
    // Both early returns leave `by_program` as the caller set it, and aren't counted in
    // questions_asked.
    if (global.shutdown_state == 3 || task->has(flag::closed)) return {key::esc};
    if (follow_resize(task)) return {key::refresh};
    task->raise(flag::waiting_for_keys);
    wake(&task->open_flags);
    // The main thread goes on serving events while it waits; another thread sleeps on the task's
    // event.
    if (on_main_thread())
      serve_events(1000);
    else
      wait_event(task->key_event);
    task->lower(flag::waiting_for_keys);
  }
  if (k.code == key::alt_home) {
    back_to_menu(task);
    return next_key(task, by_program);
  }
  if (by_program) *by_program = scripted;
  if (k.code == key::mouse_up) let_go_of_button(task);
  ++task->questions_asked;
  if (k.code == key::f9) k.code = key::esc;  // as the window is closed
  return k;
}

// The first key of the keyboard behind so many others, if it comes in time.
queued_key next_within(PWS* task, int behind, std::uint32_t until) {
  const dc_yield rest(task->dc_lock);
  // The signed difference survives the clock's wrap: at 4294967290 with `until` 5 it is 11, and
  // once the time is past it's negative and becomes 0.
  const auto left = [&] { return std::max(static_cast<int>(until - clock_ms()), 0); };
  queued_key next;
  const auto has_come = [&] { return (next = typed_ahead(task, behind)).code != 0; };
  if (on_main_thread())
    while (!has_come() && left()) serve_events(left());
  else
    wait_until(&task->key_event.signalled, has_come, left());
  return next;
}

// Who answers by habit does so before he can have read the question. What comes behind the letter, or behind
// the Enter for a message, tells it from a text for the fields, or from what a scanner reads.
bool begins_text(PWS* task, const queued_key& k, bool early, int behind = 0) {
  if (!k.typed_at) return false;
  const auto leaves_field = [](int code) { return code == key::enter || code == key::tab; };
  const auto is_digit = [](int code) { return code >= '0' && code <= '9'; };
  const std::uint32_t most = early ? reading_ms : scanning_ms;
  // Waits no longer than `most` after the key itself; if that is past, it goes by what is already
  // there.
  const queued_key next = next_within(task, behind, k.typed_at + most);
  const std::uint32_t between = next.typed_at - k.typed_at;
  if (!next.code || between >= most) return false;
  // A letter followed by a letter begins a text; a letter followed by a digit, or a digit by a
  // letter, does so only at the speed of a scanner.
  if (!leaves_field(k.code))
    return is_character(next.code) && (is_digit(next.code) == is_digit(k.code) || between < scanning_ms);
  // Behind an Enter a digit is enough. A letter could itself be an answer, so it must be followed
  // by more: Enter, A, B in quick succession is a text, Enter and a single A isn't.
  return is_digit(next.code) ||
         ((is_character(next.code) || leaves_field(next.code)) && begins_text(task, next, early, behind + 1));
}

// The key isn't meant for the box, and is used up. `answers`: it's a letter that was asked for, or the Enter
// that closes a message. `expected`: who types it knows that he is asked.
bool is_for_text(PWS* task, blind_typing& typing, const queued_key& k, bool answers, bool must_be_read,
                 bool expected = false) {
  const bool early = typing.is_early(k);
  // A key that answers nothing, or comes too early for a text that must be read, isn't weighed by
  // what follows it; `typing` alone decides.
  if (!answers || typing.follows_text(k) || (early && must_be_read)) return typing.goes_on(k);
  // Holds the answer back until the next key has come or the time is up. For an expected answer
  // that is the scanner's time, even if it was typed early.
  if (!begins_text(task, k, early && !expected)) return false;
  typing.note(0);
  return true;
}

// The answer to a question that one knows may be typed before it appears, but what a scanner reads by then is
// for the screen.
bool is_scanned(PWS* task, blind_typing& typing, const queued_key& k) {
  if (typing.last) return typing.goes_on(k);
  // An early character is tested at the scanner's pace, so that an answer typed ahead by hand gets
  // through.
  if (!is_character(k.code) || !typing.is_early(k) || !begins_text(task, k, false)) return false;
  typing.note(0);
  return true;
}

int button_at(const open_message& m, const queued_key& k) {
  const int x = k.x - m.popup.place.x, y = k.y - m.popup.place.y;
  for (std::size_t n = 0; n < m.button_places.size(); ++n) {
    const box b =
        m.buttons.size() == 1 ? box{0, 0, m.popup.place.width, m.popup.place.depth} : m.button_places[n];
    if (x >= b.x && x < b.x + b.width && y >= b.y && y < b.y + b.depth) return static_cast<int>(n);
  }
  return -1;
}

}

char as_allowed(const char* allowed, char typed) {
  // With "YN" a typed y comes back as Y; for an x the search stops at the closing zero, and that
  // is returned as the 0.
  if (!allowed || !*allowed) return typed;
  while (*allowed && upper_case[*allowed] != upper_case[typed]) ++allowed;
  return *allowed;
}

window* window_for_messages(PWS* task) {
  if (!global.main_window || task->has(flag::no_warnings)) return nullptr;
  window* own = task->task_window;
  if (!own) own = window_of_opener(task);
  return own ? own : global.main_window;
}

bool works_in_background(const PWS* task) {
  return task->task_window && task->own_thread != thread_id() && !on_main_thread();
}

popup_record open_box(PWS* task, const box_text& t) {
  // The layer outlives `m`, as open_message closes nothing by itself; the copy of `popup` is the
  // handle to it.
  const open_message m = make_message(task, t, {});
  m.paint();
  return m.popup;
}

popup_record open_box_over(window* below, box_text t) {
  const measures scaled{screen_scale()};
  open_message m{.task = nullptr,
                 .below = below,
                 .scaled = scaled,
                 .lines = {t.text, scaled.percent, scaled(800)},
                 .kind = t.kind};
  t.on_top = !below;
  m.place(t, 0);
  m.paint();
  return m.popup;
}

void close_box(popup_record& popup) {
  // The context goes before the layer or window that it paints on.
  destroy_context(popup.paper);
  if (popup.over) remove_layer(popup.over);
  if (popup.own) close_window(popup.own);
  popup = {};
}

// Counted by choose_in_box alone, and per thread, so that a caller can compare before and after
// without seeing another thread's boxes.
static thread_local int escaped = 0;
int boxes_escaped() { return escaped; }

int choose_in_box(PWS* caller, const box_text& t, const std::vector<box_button>& buttons, int marked,
                  const char* other_keys) {
  const asker asks(caller);
  PWS* const task = asks.task;
  open_message m = make_message(task, t, buttons);
  // Must not be 0: the marks are taken modulo `count`, and buttons[0] is read.
  const int count = static_cast<int>(buttons.size());
  m.marked = marked;
  int chosen = 0, pressed = -1;  // the button on which the mouse went down
  blind_typing typing;
  for (bool open = true; open;) {
    m.paint();
    bool by_program = false;
    const queued_key k = next_key(task, &by_program);
    // Buttons' keys are capitals, so a letter is compared as one; codes from 256 up stay as they
    // are.
    const int key = k.code < 256 ? upper_case[k.code] : k.code;
    const bool answers = std::ranges::count(buttons, key, &box_button::key) ||
                         (*other_keys && key < 256 && as_allowed(other_keys, static_cast<char>(key)));
    // What someone might press without reading: with several buttons a character that answers,
    // with one the Enter.
    const bool by_habit = count > 1 ? answers && is_character(k.code) : k.code == key::enter;
    const int proposed = m.marked;
    // Painted before is_for_text, which may wait for the next key; if this one turns out to be
    // text, the old mark comes back.
    if (const auto b = std::ranges::find(buttons, key, &box_button::key); by_habit && b != buttons.end()) {
      m.marked = static_cast<int>(b - buttons.begin());  // the user sees at once that it's taken
      m.paint();
    }
    const bool expected = t.expected && key == buttons[0].key;
    if (!by_program && is_for_text(task, typing, k, by_habit, t.must_be_read, expected)) {
      m.marked = proposed;
      continue;
    }
    switch (k.code) {
      case key::refresh: make_again(m, t); break;
      case key::enter:
      case ' ':
        chosen = buttons[m.marked].key;
        open = false;
        break;
      case key::esc:
        open = false;
        ++escaped;
        break;
      // Adding count - 1 steps back without going below 0: of three buttons, 0 becomes 2 % 3 = 2.
      case key::tab: m.marked = (m.marked + (k.shift & shift_state::shift ? count - 1 : 1)) % count; break;
      case key::right:
      case key::down: m.marked = (m.marked + 1) % count; break;
      case key::left:
      case key::up: m.marked = (m.marked + count - 1) % count; break;
      case key::mouse_down:
      case key::mouse_double:
        pressed = button_at(m, k);
        if (pressed >= 0) m.marked = pressed;
        break;
      case key::mouse_up:
        // A click counts when the mouse goes up over the button where it went down; moving away
        // first calls it off.
        if (pressed >= 0 && button_at(m, k) == pressed) {
          chosen = buttons[pressed].key;
          open = false;
        }
        pressed = -1;
        break;
      default:
        if (answers) {
          chosen = key;
          open = false;
        } else if (key >= ' ' && key <= 0xFF && !by_program) {
          // A character that answers nothing leaves the box open but is noted, as those behind it
          // may belong to the same text.
          typing.note(key);
        }
    }
  }
  close_box(m.popup);
  return chosen;
}

// The field ------------------------------------------------------------------------------------------------

static void paint_field(const open_message& m, const box_field& f, std::size_t caret) {
  device_context* dc = m.popup.paper;
  const paint_scope together(dc);
  fill_box(dc, m.field, find_brush(paper));
  outline_box(dc, m.field, find_pen(blue));
  const clip_scope clip(dc);
  clip_to(dc, {m.field.x + 2, m.field.y + 2, m.field.width - 4, m.field.depth - 4});
  constexpr char bullet = '\x95';
  // One bullet for each character, so that `caret` points to the same place in both.
  const std::string shown = f.masked ? std::string(f.text.size(), bullet) : f.text;
  choose_letters(dc, m.scaled, false, ink);
  // With the caret at 250 and room for 200 the text moves 50 to the left, which keeps the caret in
  // view; the clip hides what sticks out.
  const int at = width_of(dc, shown.c_str(), static_cast<int>(caret)), room = m.field.width - m.scaled(16);
  const int x = m.field.x + m.scaled(7) - std::max(at - room, 0),
            y = m.field.y + (m.field.depth - m.scaled(18)) / 2;
  if (f.selected && !shown.empty())
    fill_box(dc, {x, y, width_of(dc, shown.c_str()), m.scaled(18)}, find_brush(rgb(190, 214, 242)));
  put_text(dc, x, y, shown.c_str());
  fill_box(dc, {x + at, y, 2, m.scaled(18)}, find_brush(ink));
}

static bool is_refused(const box_field& f, int code) {
  return is_character(code) && !as_allowed(f.allowed, static_cast<char>(code));
}

// True: it was the one letter that is asked for.
static bool edit(box_field& f, std::size_t& caret, int code) {
  if (is_refused(f, code)) {  // what stands there, stays
    ring_bell();
    return false;
  }
  const bool character = is_character(code);
  const char c = character ? as_allowed(f.allowed, static_cast<char>(code)) : 0;
  // Any key that isn't refused ends the selection, but just a character, backspace or del clears
  // the text. Clearing sets the caret to 0, so that the same backspace finds nothing more to
  // delete.
  if (std::exchange(f.selected, false) && (character || code == key::backspace || code == key::del)) {
    f.text.clear();
    caret = 0;
  }
  if (code == key::backspace && caret) f.text.erase(--caret, 1);
  if (code == key::del) f.text.erase(caret, 1);
  if (code == key::left && caret) --caret;
  if (code == key::right && caret < f.text.size()) ++caret;
  if (code == key::home) caret = 0;
  if (code == key::end) caret = f.text.size();
  // As in the screens' fields, but only the whole text.
  f.selected = (code == key::shift_home && caret == f.text.size()) || (code == key::shift_end && !caret);
  if (!character) return false;
  if (!f.one_letter && f.text.size() >= f.longest) {
    ring_bell();
    return false;
  }
  if (f.one_letter) {
    f.text.clear();
    caret = 0;
  }
  f.text.insert(caret++, 1, c);
  return f.one_letter;
}

bool type_in_box(PWS* caller, const box_text& t, box_field& f) {
  const asker asks(caller);
  PWS* const task = asks.task;
  const int width = f.one_letter ? 60 : f.longest > 20 ? 380 : 200;
  std::vector<box_button> buttons = f.buttons;
  buttons.insert(buttons.end(), {{"OK", key::enter}, {"Cancel", key::esc}});
  open_message m = make_message(task, t, buttons, measures_for(task)(width));
  m.marked = static_cast<int>(f.buttons.size());
  m.paint();
  std::size_t caret = f.text.size();
  blind_typing typing;
  int code = 0;
  for (int pressed = -1; code != key::enter && code != key::esc;) {
    paint_field(m, f, caret);
    const queued_key k = next_key(task);
    code = k.code;
    if (code == key::refresh) make_again(m, t, measures_for(task)(width));
    if (code == key::mouse_down || code == key::mouse_double) pressed = button_at(m, k);
    // A click turns into the key of its button and then goes the way of a typed one.
    if (code == key::mouse_up && pressed >= 0 && std::exchange(pressed, -1) == button_at(m, k))
      code = buttons[button_at(m, k)].key;
    const bool answers = is_character(code) && !is_refused(f, code);
    // One letter is an answer and is judged like a button's; a longer text gives way just to a
    // scanner.
    const bool for_screen =
        f.one_letter ? is_for_text(task, typing, k, answers, t.must_be_read) : is_scanned(task, typing, k);
    if (for_screen) code = 0;
    // Noted here and dropped, so that edit rings no bell for it: it may be the start of a text for
    // the screen.
    if (f.one_letter && is_refused(f, code)) {
      typing.note(code);
      code = 0;
    }
    // From edit, true means that the one letter has come, and the box closes as after Enter.
    if (code && code < key::refresh && edit(f, caret, code)) code = key::enter;
  }
  close_box(m.popup);
  // `f.text` is edited in place and keeps what was typed even after Esc; callers go by the result.
  return code == key::enter;
}

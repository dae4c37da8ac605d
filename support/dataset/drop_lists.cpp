// The lists that open under a field: what they offer, and the user's choice.
//
// The entries of a prompt stand in the screen's definition, where other fields have their default.
#include <utility>
#include "alerts/alerts.h"
#include "dataset.h"
#include "event_list.h"
#include "kelhue/kelhue.h"
#include "keyin/key_queue.h"
#include "keyin/keyin.h"
#include "platform/code_page.h"
#include "platform/windows.h"
#include "pws.h"
#include "screen/mouse.h"
#include "screen/painter.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
#include "tables/screen.h"
#include "textops/textops.h"

using columns = ::screen::text;

namespace {

// The tab stands at the head of a stored title: droplist_add puts it there, entry_of takes it off.
constexpr char separator = '\xFE', title_mark = '\t';
// The limit is for the joined text of a whole list, separators and hidden parts included.
constexpr std::size_t most_characters = 3999;
constexpr int most_rows = 14;

// `code` goes into the field, `shown` is what gets painted and searched by typing. A title has an
// empty code, so test `title` before comparing codes, or it passes for the empty choice.
struct list_entry {
  std::string code, shown;
  bool title;
};

std::string without_end_blanks(std::string text) {
  // For a text of blanks alone find_last_not_of gives npos, and npos + 1 wraps to 0, which leaves
  // it empty.
  text.resize(text.find_last_not_of(' ') + 1);
  return text;
}

// "A1; - {First}" shows A1 - First. What stands in [[ ]] belongs to the code, but nobody needs to see it.
list_entry entry_of(std::string text) {
  const bool title = !text.empty() && text[0] == title_mark;
  if (title) return {"", text.substr(1), true};
  // Without ";" `end` is npos: the whole text is then the code as well as what is shown.
  const std::size_t end = text.find(';');
  // The code is cut out before the brackets go, so it keeps them: "12[[x]]; - {Y}" has the code
  // "12[[x]]" and shows "12 - {Y}". The braces stay in `shown`, where droplist_complete looks for
  // them.
  std::string code = without_end_blanks(text.substr(0, end));
  if (end != std::string::npos) text.erase(end, 1);
  for (std::size_t from; (from = text.find("[[")) != std::string::npos;) {
    const std::size_t to = text.find("]]", from);
    // Each pass removes at least the opening brackets, so the loop ends. Without closing ones
    // everything from "[[" on is dropped.
    text.erase(from, to == std::string::npos ? to : to + 2 - from);
  }
  return {std::move(code), std::move(text), false};
}

std::string list_text(const PWS* task, int prompt) {
  const std::string text = occ_text(task->screen_record, columns::default_text, prompt);
  // Only what stands before the first 0xFF belongs to the list; mark_current cuts a field's text
  // in the same way.
  return text.substr(0, text.find('\xFF'));
}

std::vector<list_entry> entries_of(const PWS* task, int prompt) {
  std::vector<list_entry> entries;
  const std::string text = list_text(task, prompt);
  // An empty text means no entries at all, whereas a lone ";" makes one entry, the empty choice.
  if (text.empty()) return entries;
  // With <= a text that ends in a separator still gives its last, empty entry.
  for (std::size_t from = 0; from <= text.size();) {
    const std::size_t end = std::min(text.find(separator, from), text.size());
    entries.push_back(entry_of(text.substr(from, end - from)));
    from = end + 1;
  }
  return entries;
}

// Compares without regard to case. An empty `typed` fits every text, so callers for whom that
// matters must exclude it themselves.
bool begins_with(const std::string& text, const std::string& typed) {
  return text.size() >= typed.size() &&
         std::equal(typed.begin(), typed.end(), text.begin(), [](char a, char b) {
           return upper_case[static_cast<unsigned char>(a)] == upper_case[static_cast<unsigned char>(b)];
         });
}

// The open list ---------------------------------------------------------------------------------------------

class open_list {
 public:
  open_list(PWS* t, int p, int l) : task(t), prompt(p), line(l), entries(entries_of(t, p)) {}
  // The result points into `entries`, so it may be used only as long as this object lives.
  const list_entry* choose();  // null: the user wants none

 private:
  PWS* const task;
  const int prompt, line;
  const std::vector<list_entry> entries;
  // `marked` is an index into `entries`, -1 until mark_current has run; `top` is the entry in the
  // first row. `rows` never exceeds the number of entries, and 0 <= top <= count() - rows holds,
  // so paint_row needs no check.
  int marked = -1, top = 0, rows = 0, row_depth = 0;
  // What has been typed to search the list; it isn't the field's text.
  std::string typed;
  bool dragged = false;  // the thumb
  box place{};
  prompt_descriptor letters{};
  layer* over = nullptr;
  device_context* paper = nullptr;

  bool was_asked_for() const;
  int count() const { return static_cast<int>(entries.size()); }
  int row_in_window() const { return line - std::max(get_topline(prompt), 1) + 1; }
  void find_place();
  void mark_current();
  void move_to(int entry, int step);
  void find_typed();
  int entry_at_mouse() const;
  bool on_list() const;
  bool follows_thumb(int key);
  void paint_row(int row);
  void paint();
  bool answer(int key, bool* taken);
};

// Under the field, or above it where there's more room.
void open_list::find_place() {
  const prompt_descriptor& field = task->entry(prompt)->mask;
  line_box at;
  get_display_xywd(0, 0, &field, task->entry(prompt)->lines_shown, row_in_window(), &at);
  const box window = room_for_layers(task->task_window);
  // A copy, so that taking off the frame and the scroll leaves the field itself as it is.
  letters = field;
  letters.frame_top = letters.frame_bottom = letters.frame_left = letters.frame_right = 0;
  letters.further[0] = letters.further[1] = 0;
  letters.scroll = 0;
  // With scale_y 100 the margin is 6. A text 80 wide asks for a list of 104, in which the letters
  // get 92: two margins lie beside them and two remain spare.
  const int margin = std::max<int>(task->scale_y * 6 / 100, 4);
  int width = field.width;
  for (const list_entry& e : entries)
    width = std::max(width, measure_text_xyz(1, e.shown.c_str(), &letters) + 4 * margin);
  // The least depth also keeps row_depth from being 0, since rows and mouse positions are found by
  // dividing by it.
  row_depth = std::max<int>(at.depth, 12);
  // Say the window is 400 deep from 0, and the field lies at 300, 20 deep: 76 remain below and 296
  // above. Ten rows of 20 need 202, so the list goes above, with y = 300 - 202 - 2 = 96.
  const int below = window.y + window.depth - at.y - at.depth - 4, above = at.y - window.y - 4;
  const int wanted = std::min(count(), most_rows);
  const bool under = below >= wanted * row_depth + 2 || below >= above;
  // `wanted` is at least 1, because choose has turned back lists without a choice; std::clamp
  // needs its lower bound not to exceed the upper one.
  rows = std::clamp((under ? below : above) / row_depth, 1, wanted);
  // Limiting the width first keeps the bounds of the next clamp but one in order.
  place.width = std::min(width, window.width);
  place.depth = rows * row_depth + 2;
  place.x = std::clamp<int>(field.x, window.x, window.x + window.width - place.width);
  place.y = under ? at.y + at.depth + 2 : at.y - place.depth - 2;
  letters.x = static_cast<std::int16_t>(margin);
  letters.width = static_cast<std::int16_t>(place.width - 2 * margin);
  letters.depth = static_cast<std::int16_t>(row_depth);
}

// The nearest entry that can be chosen, in the direction of the step, else in the other one.
void open_list::move_to(int entry, int step) {
  entry = std::clamp(entry, 0, count() - 1);
  // `step` is 1 or -1. Moving up from the first choice to the title above it finds nothing further
  // up, turns round and marks the same choice again.
  for (const int way : {step, -step})
    for (int n = entry; n >= 0 && n < count(); n += way)
      if (!entries[n].title) {
        marked = n;
        // Titles above the first entry come into sight with it.
        int first = n;
        while (first > 0 && entries[first - 1].title) --first;
        // Scrolls no further than needed. With 5 rows, entry 9 and top 2, top becomes 5. With
        // entry 3 under a title at 2 and top 6, it becomes 2. When the titles alone would fill the
        // rows, the entry has precedence.
        top = std::clamp(top, n - rows + 1, std::max(std::min(first, n), n - rows + 1));
        top = std::clamp(top, 0, count() - rows);
        return;
      }
}

void open_list::mark_current() {
  // While the field is being edited its text is in edit_text, which the record may not have yet.
  const std::string now = without_end_blanks(
      prompt == task->curprompt && line == task->curline ? task->edit_text : occ_text(0, prompt, line));
  const std::string text = now.substr(0, now.find('\xFF'));
  move_to(0, 1);
  // The first pass wants the exact code, the second one that begins with the text in either case.
  // "w" with the codes "WA" and "W" marks "WA", since "w" equals neither. An empty text finds only
  // the empty choice; in the second pass it would fit everything.
  for (int pass = 0; pass < 2; ++pass)
    for (int n = 0; n < count(); ++n)
      if (!entries[n].title &&
          (pass ? !text.empty() && begins_with(entries[n].code, text) : entries[n].code == text))
        return move_to(n, 1);
}

// `typed` must not be empty, or pop_back is undefined. A letter that leads nowhere is taken back,
// and the mark stays where it was.
void open_list::find_typed() {
  for (int n = 0; n < count(); ++n)
    if (!entries[n].title && begins_with(entries[n].shown, typed)) return move_to(n, 1);
  typed.pop_back();
  ring_bell();
}

bool open_list::on_list() const {
  const int x = task->mousex - place.x, y = task->mousey - place.y;
  return x >= 0 && x < place.width && y >= 0 && y < place.depth;
}

int open_list::entry_at_mouse() const {
  // The clamp gives the frame's lines to the nearest row. With place.y 100, rows of 20 and the
  // mouse at 145, (145 - 100 - 1) / 20 is 2, the third row.
  const int n = on_list() ? top + std::clamp((task->mousey - place.y - 1) / row_depth, 0, rows - 1) : -1;
  return n >= 0 && n < count() && !entries[n].title ? n : -1;
}

// The track lies at the right edge of a list that has more entries than rows.
bool open_list::follows_thumb(int code) {
  // A press decides whether the thumb is held, and that lasts until the button is released, even
  // when the mouse leaves the list. With rows of 20 the right 12 pixels take hold of it.
  if (code == key::mouse_down || code == key::mouse_double)
    dragged = rows < count() && on_list() && task->mousex >= place.x + place.width - row_depth * 6 / 10;
  if (!dragged || (code != key::mouse_down && code != key::mouse_double && code != key::mouse_move &&
                   code != key::mouse_up))
    return false;
  // Puts the middle of the visible part under the mouse: halfway down a list 200 deep, with 40
  // entries and 10 rows, 100 * 40 / 200 - 5 gives top 15. The mark doesn't move along.
  top = std::clamp((task->mousey - place.y) * count() / place.depth - rows / 2, 0, count() - rows);
  if (code == key::mouse_up) {
    dragged = false;
    let_go_of_button(task);
  }
  return true;
}

void open_list::paint_row(int row) {
  const list_entry& e = entries[top + row];
  const colour_block &plain = task->colours[task_look::line],
                     &current = task->colours[task_look::current_line];
  const bool lit = top + row == marked;
  const colour ground = plain_colour(lit ? current.fill : plain.lower);
  // Coordinates count from the layer's own corner; the 1 leaves room for the frame.
  const box at{1, 1 + row * row_depth, place.width - 2, row_depth};
  fill_box(paper, at, find_brush(ground));
  letters.y = static_cast<std::int16_t>(at.y);
  print_text_xyz(e.shown.c_str(),
                 e.title ? plain.dark_40
                 : lit   ? current.text
                         : plain.text,
                 ground, &letters);
}

void open_list::paint() {
  const lock_scope hold(task->dc_lock);
  const paint_scope together(paper);
  const flag_scope on_its_ground(task, flag::over_picture);
  // print_text_xyz is handed no device context, so the task's own is exchanged while the rows are
  // painted and put back directly after.
  device_context* const window = std::exchange(task->output_dc, paper);
  for (int row = 0; row < rows; ++row) paint_row(row);
  task->output_dc = window;
  zap_current_pen();
  const colour frame = plain_colour(task->colours[task_look::current_line].upper);
  outline_box(paper, {0, 0, place.width, place.depth}, find_pen(frame));
  // With every entry in sight there is no track, and count() - rows, the divisor below, would be
  // 0.
  if (rows == count()) return;
  const int track = place.depth - 2, thick = std::max(task->scale_y * 4 / 100, 3);
  // For a track of 200 with 10 of 40 entries in sight the thumb is 50 long; at top 15 it starts at
  // 150 * 15 / 30 = 75.
  const int length = std::max(track * rows / count(), 8);
  const int y = (track - length) * top / (count() - rows);
  fill_box(paper, {place.width - thick - 2, 1 + y, thick, length}, find_brush(frame));
}

// False: the list closes.
bool open_list::answer(int code, bool* taken) {
  // This goes first, so that releasing the thumb above an entry doesn't choose it.
  if (follows_thumb(code)) return true;
  if (code >= ' ' && code < 0xFF) {
    typed += static_cast<char>(code);
    find_typed();
    return true;
  }
  if (code == key::backspace) {
    if (!typed.empty()) typed.pop_back();
    if (!typed.empty()) find_typed();
    return true;
  }
  // Any other key starts a new search, but moving or releasing the mouse doesn't disturb what is
  // being typed.
  if (code != key::mouse_move && code != key::mouse_up) typed.clear();
  switch (code) {
    case key::enter:
    case key::tab: *taken = true; return false;
    case key::up: move_to(marked - 1, -1); return true;
    case key::down: move_to(marked + 1, 1); return true;
    case key::page_up: move_to(marked - rows, -1); return true;
    case key::page_down: move_to(marked + rows, 1); return true;
    case key::home: move_to(0, 1); return true;
    case key::end: move_to(count() - 1, -1); return true;
    // The wheel moves only what is in sight. The marked entry may scroll away, and Enter still
    // takes it.
    case key::wheel_up: top = std::max(top - 3, 0); return true;
    case key::wheel_down: top = std::min(top + 3, count() - rows); return true;
    case key::mouse_move:
      // Set directly and not through move_to, so the list doesn't scroll under the mouse.
      if (const int n = entry_at_mouse(); n >= 0) marked = n;
      return true;
    case key::mouse_up:
      let_go_of_button(task);
      // The release chooses, not the press: one may press, slide to another entry and let go
      // there. Released elsewhere, the list stays open.
      if (const int n = entry_at_mouse(); n >= 0) {
        marked = n;
        *taken = true;
        return false;
      }
      return true;
    case key::mouse_down:
    case key::mouse_double:
      if (on_list()) return true;
      // Elsewhere the click does there what it always does; on the list's own button it only closes.
      if (!touching_lbx_button(prompt, row_in_window())) {
        const bool scripting = task->scripting_now.exchange(true);
        put_auto_spec_key(task, key::mouse_down);
        task->scripting_now = scripting;
      }
      return false;
    // `taken` remains false here, so choose gives null.
    case key::esc:
    case key::ctrl_down:
    case key::null_plain: return false;
    case key::f9: put_auto_spec_key(task, key::f9); return false;
    default: return true;
  }
}

// A field that opens its list by itself, or by a function, has shown what there is.
bool open_list::was_asked_for() const {
  return !(task->entry(prompt)->flags & prompt_flag::opens_list) &&
         !binds_key(task->prompt_lists, event_key::list) && !binds_key(task->screen_lists, event_key::list);
}

const list_entry* open_list::choose() {
  if (!task->task_window) return nullptr;
  // all_of is true for no entries too. From here on at least one entry can be chosen, on which
  // find_place and the index at the end rely.
  if (std::ranges::all_of(entries, &list_entry::title)) {
    if (was_asked_for()) show_alert(alert::refusal, "There is nothing to choose from yet.");
    return nullptr;
  }
  // The order matters: mark_current scrolls by the `rows` that find_place works out, and the layer
  // needs `place`.
  find_place();
  mark_current();
  over = add_layer(task->task_window, place);
  paper = create_layer_context(over);
  const std::uint8_t mouse = std::exchange(task->mouse_mode, 1);
  const std::pair zoom(task->scale_x, task->scale_y);
  bool taken = false, repaint_later = false;
  for (bool open = true; open;) {
    paint();
    inp_vals in;
    const int code = getachar(&in);
    if (code == key::refresh) {
      repaint_later = true;
      // All measures were taken at the old scale, so the list closes without a choice when that
      // has changed. The repaint itself waits until the layer is gone.
      open = std::pair(task->scale_x, task->scale_y) == zoom;
    } else {
      open = answer(code, &taken);
    }
    // A task that is closing overrides a choice made with the same key.
    if (task->has(flag::closed) || task->has(flag::end_screen)) open = taken = false;
  }
  task->mouse_mode = mouse;
  if (repaint_later) task->refresh_pending = true;
  destroy_context(paper);
  remove_layer(over);
  return taken ? &entries[marked] : nullptr;
}

}

void listbox_hook() {
  PWS* const task = current_pws();
  const int prompt = task->lbxprompt, line = std::max<int>(task->lbxline, 1);
  if (!task->entry(prompt)) return;
  open_list list(task, prompt, line);
  const list_entry* chosen = list.choose();
  if (!chosen) {
    task->reqevent = 53;
    return;
  }
  occ_put_text2(0, prompt, line, chosen->code.c_str());
  // The field being edited has its text twice, and both must agree.
  if (prompt == task->curprompt && line == task->curline)
    text_copy_max(task->edit_text, chosen->code.c_str(), sizeof task->edit_text - 1);
  task->raise(flag::changed);
  task->reqevent = field_event::enter;
}

bool droplist_complete(int prompt, char* typed, int max) {
  const std::vector<list_entry> entries = entries_of(current_pws(), prompt);
  // Takes the first entry in list order that fits, and writes to `typed` only then.
  const auto take = [&](const auto& fits) {
    for (const list_entry& e : entries)
      if (!e.title && fits(e)) {
        text_copy_max(typed, e.code.c_str(), max);
        return true;
      }
    return false;
  };
  // Exact codes go before beginnings, so "A" finds "A" even if "AB" stands earlier. Last comes the
  // meaning after "{"; without a brace npos + 1 is 0 and all that is shown is compared. An empty
  // `typed` gives the empty choice, or failing that the first entry.
  return take([&](const list_entry& e) { return !text_compare_nocase(e.code.c_str(), typed); }) ||
         take([&](const list_entry& e) { return begins_with(e.code, typed); }) ||
         take([&](const list_entry& e) { return begins_with(e.shown.substr(e.shown.find('{') + 1), typed); });
}

// Adding entries --------------------------------------------------------------------------------------------

// The value beside a prompt's list tells that functions have filled it: until then it's the one of the
// definition, which the first entry replaces.
static bool begins_anew(PWS* task, int kind, int prompt) {
  const bool filled = occ_value(task->screen_record, columns::default_text, prompt);
  if (!filled) occ_put_value(task->screen_record, columns::default_text, prompt, 1);
  // Of the kinds, 1, 9 and 33 are odd and begin a new list; 4, 8 and 32 append once the prompt has
  // been filled.
  return kind & 1 || !filled;
}

int droplist_add(int kind, const char* text, int prompt) {
  PWS* const task = current_pws();
  if (!prompt) prompt = task->curprompt;
  if (!task->screen_record || !task->entry(prompt)) return 0;
  std::string list = begins_anew(task, kind, prompt) ? "" : list_text(task, prompt);
  std::string added = text;
  if (kind & 32) added.insert(added.begin(), title_mark);
  // Stored as an empty text, a first empty entry would read as no list. Later ones are told by
  // their separators.
  if (list.empty() && added.empty()) added.push_back(';');  // the empty choice
  // An addition that doesn't fit is left out whole, and the count returned is that of the list
  // without it.
  if (list.size() + 1 + added.size() <= most_characters) {
    if (!list.empty()) list += separator;
    list += added;
    occ_put_text2(task->screen_record, columns::default_text, prompt, list.c_str());
    if (prompt != task->curprompt) mark_repaint(task, prompt);  // it shows what its code means
  }
  // Two entries have one separator between them: 1 + 1 = 2. An empty list gives 0.
  return static_cast<int>(std::count(list.begin(), list.end(), separator)) + !list.empty();
}

// Only the field itself is painted, and all of it at once: ground, text, selection.
#include "box_look.h"
#include "field.h"
#include "global_record.h"
#include "kelhue/kelhue.h"
#include "keyin.h"
#include "markup.h"
#include "platform/drawing.h"
#include "prompt_entry.h"
#include "screen/choices.h"
#include "screen/screen.h"

static global_record& global = *get_global_record();

line_box box_of(const inp_vals& in) {
  line_box box;
  get_display_xywd(0, 0, in.prompt_desc, std::max<int>(in.rows, 1), std::max(std::abs(in.row), 1), &box);
  return box;
}

namespace {

constexpr int caret_room = 3;  // kept free at the right edge of a text that scrolls

// Looks of boxes whose ground isn't one colour. The box painter has just painted them.
constexpr std::uint64_t painted_ground = 0x0004800040000000;

line_box moved_right(line_box box, int by) {
  box.x = static_cast<std::int16_t>(box.x + by);
  box.width = static_cast<std::int16_t>(box.width - by);
  return box;
}

// Draws a line, or only measures it. Positions of the marks are bytes of the shown text.
int draw(inp_vals& in, const shown_field& shown, const line_box& box, line_marks* marks, bool measuring) {
  inp_vals drawn = in;
  drawn.measuring = measuring;
  drawn.edit_state &= ~edit_bit::right_aligned;  // it is aligned here
  if (shown.right_from < 0) {
    const int width = render_markup(&drawn, shown.text, box, marks);
    in.text_height = drawn.text_height;
    return width;
  }
  const char* const right = shown.text + shown.right_from;
  drawn.measuring = true;
  const int width = render_markup(&drawn, right, box);
  in.text_height = drawn.text_height;
  drawn.measuring = measuring;
  if (shown.right_from) {
    const std::string left(shown.text, shown.right_from);
    render_markup(&drawn, left.c_str(), box);
  }
  const line_box there_box = moved_right(box, box.width - width - 2 - 2 * in.prompt_desc->text_x);
  if (!marks) {
    render_markup(&drawn, right, there_box);
    return width;
  }
  line_marks there = *marks;
  there.selected_from = std::max(marks->selected_from - shown.right_from, 0);
  there.selected_to = std::max(marks->selected_to - shown.right_from, 0);
  if (marks->caret >= 0) there.caret = std::max(marks->caret - shown.right_from, 0);
  render_markup(&drawn, right, there_box, &there);
  marks->caret_x = there.caret_x;
  marks->pointed_at = there.pointed_at < 0 ? -1 : there.pointed_at + shown.right_from;
  return width;
}

int measured(const inp_vals& in, const char* text, const line_box& box) {
  inp_vals line = in;
  line.measuring = true;
  return render_markup(&line, text, box);
}

void drop_commas(shown_field* shown) {
  for (int n = shown->length - 1; n > 0; --n) {
    char* const before = shown->text + shown->place[n] - 1;
    if (*before != ',') continue;
    std::memmove(before, before + 1, std::strlen(before));
    for (int later = n; later <= shown->length; ++later) --shown->place[later];
  }
}

// Quantities are free texts that stand at the right. While one is edited it scrolls.
bool shows_figure(const inp_vals& in, const field_picture& picture, const shown_field& shown) {
  constexpr std::int32_t at_right = 0x10;  // of the box's text style
  if (!picture.free_text) return picture.digits_only || is_number(in, picture);
  return in.field_flags & field_flag::display_only && in.prompt_desc->further[in.lit] & at_right &&
         !current_pws()->has(flag::report_rendering) &&
         !shown.text[std::strspn(shown.text, "0123456789.,- ")];
}

// A number or a date never loses a digit at the edge: first its commas go, then stars stand for it.
void fit_number(const inp_vals& in, const field_picture& picture, const line_box& box, shown_field* shown) {
  constexpr int most_digits = 40;  // more are a pattern that shows how much room there is
  if (!shown->length || shown->length > most_digits || box.width <= 0 || !shows_figure(in, picture, *shown))
    return;
  const int room = box.width - in.prompt_desc->text_x - 1;
  char* const number = shown->text + std::max(shown->right_from, 0);
  const auto fits = [&] {
    const int digits_end = shown->place[shown->length - 1] + 1;
    const std::string head = picture.right_aligned ? number : std::string(shown->text, digits_end);
    return measured(in, head.c_str(), box) <= room;
  };
  if (fits() || (drop_commas(shown), fits())) return;
  char* const stars = number + (skip_markup(shown->text, number) - number);
  int count = static_cast<int>(std::strlen(stars));
  std::memset(stars, '*', count);
  while (count > 1 && measured(in, number, box) > room) stars[--count] = 0;
  std::fill_n(shown->place + 1, shown->length, static_cast<std::uint16_t>(stars + count - shown->text));
  shown->place[0] = static_cast<std::uint16_t>(stars - shown->text);
}

// Of 70,298 pounds in stock the decimals tell nothing. Those of a list stand below each other, and stay, as
// do those of a field that can be typed into.
void drop_zeros(const inp_vals& in, shown_field* shown) {
  constexpr std::string_view zeros = ".0000";
  const std::string_view text = shown->text;
  if (in.lit || in.rows > 1 || !(in.field_flags & field_flag::no_changes) || !text.ends_with(zeros)) return;
  const auto end = static_cast<std::uint16_t>(text.size() - zeros.size());
  shown->text[end] = 0;
  for (int n = 0; n <= shown->length; ++n) shown->place[n] = std::min(shown->place[n], end);
}

// The same dots for every amount: not even its length shows.
void conceal(const PWS* task, const inp_vals& in, shown_field* shown) {
  if (!is_guarded(task, in) || !shown->length) return;
  std::strcpy(shown->text, "\x95\x95\x95\x95");
  shown->right_from = std::min(shown->right_from, 0);
  std::fill_n(shown->place, shown->length + 1, 0);
}

// A free text leaves the outline of its box alone, which may be wider.
int width_for_text(const inp_vals& in, const field_picture& picture, const line_box& at) {
  if (!picture.free_text) return at.width;
  const bool outlined = in.colours && in.colours->upper != in.colours->lower;
  const int inside = at.width - outlined;
  return in.max_width ? std::min(inside, in.max_width + 2 * in.prompt_desc->text_x + caret_room) : inside;
}

// A text that goes on behind the edge of its field ends in dots there, until the cursor is in it.
void shorten(const inp_vals& in, const field_picture& picture, const line_box& box, shown_field* shown) {
  const int room = width_for_text(in, picture, box) - in.prompt_desc->text_x - 1;
  const bool is_plain = picture.free_text && !std::strpbrk(shown->text, "{[\r");
  if (!*shown->text || !is_plain || room <= 0 || current_pws()->has(flag::report_rendering)) return;
  if (measured(in, shown->text, box) <= room) return;
  const std::string whole = shown->text;
  const auto cut_to = [&](std::size_t letters) { return whole.substr(0, letters) + '\x85'; };
  std::size_t fits = 0, too_many = whole.size();
  while (too_many - fits > 1) {
    const std::size_t middle = (fits + too_many) / 2;
    (measured(in, cut_to(middle).c_str(), box) <= room ? fits : too_many) = middle;
  }
  std::strcpy(shown->text, cut_to(fits).c_str());
  for (int n = 0; n <= shown->length; ++n)
    shown->place[n] = std::min(shown->place[n], static_cast<std::uint16_t>(fits + 1));
}

// Ground ---------------------------------------------------------------------------------------------------

const colour_block& colours_of(const inp_vals& in, colour_block* plain) {
  if (in.colours) return *in.colours;
  plain->fill = plain->lower = plain->upper = global.text_colour[1];
  plain->text = plain->lit_text = global.text_colour[0];
  if (in.field_flags & field_flag::highlight && !(in.field_flags2 & field_flag2::no_highlight)) {
    const colour lit = plain->fill == global.highlight_norm ? global.highlight_alt : global.highlight_norm;
    plain->fill = plain->lower = plain->upper = lit;
    if (plain->text == lit) plain->text = plain->lit_text = ~lit & 0xFFFFFF;
  }
  return *plain;
}

void paint_ground(const PWS* task, const inp_vals& in, const line_box& at) {
  if (task->has(flag::over_picture) || in.dc == task->printer_dc) return;
  if (task->has(flag::report_rendering)) {  // its lines lie on their paper; the cursor's is shown anew
    if (task->has(flag::report_view) && !(in.field_flags & field_flag::display_only))
      fill_box(in.dc, {at.x, at.y, at.width, at.depth}, want_brush(global.palette[tone::white]));
    return;
  }
  const bool on_new_box = in.field_flags & field_flag::display_only && !task->has(flag::lines_only);
  if (on_new_box && (in.prompt_desc->normal_look | in.prompt_desc->current_look) & painted_ground) return;
  // The lines of a long text stand in a common outline.
  const int inset = (in.prompt_desc->current_look & box_look::no_outline) != 0;
  const box where{at.x + inset, at.y + inset, at.width - 2 * inset, at.depth - 2 * inset};
  fill_box(in.dc, where, want_brush(in.colours->lower));
  const bool framed = !inset && !task->has(flag::plain_boxes) && !task->has(flag::no_outline);
  if (in.colours->upper != in.colours->lower && framed)
    outline_box(in.dc, where, want_pen(in.colours->upper, 1));
}

// Labels may be longer than their box, fields never.
void clip_field(const PWS* task, const inp_vals& in, const field_picture& picture, const line_box& at) {
  if (picture.capacity && at.width > 0 && at.depth > 0) clip_to(in.dc, {at.x, at.y, at.width, at.depth});
  const prompt_entry* page = task->has(flag::report_view) ? task->entry(task->curprompt) : nullptr;
  if (!page || (task->curprompt != task->report_prompts[0] && task->curprompt != task->report_prompts[1]))
    return;
  const prompt_descriptor& m = page->mask;
  clip_to(in.dc, {m.x + m.frame_left, m.y + m.frame_top, m.width - m.frame_left - m.frame_right,
                  m.depth - m.frame_top - m.frame_bottom});
}

// In a list the tick stands in the middle of its cell. "B" is a pale one: what it stands for is over.
void paint_tick(const inp_vals& in, const line_box& at) {
  if (!in.text || !*in.text || std::strchr(" Nn0", *in.text)) return;
  const int opacity = *in.text == 'B' ? 90 : 255;
  const double size = std::min(at.width, at.depth), x = at.x + (at.width - size) / 2, y = at.y;
  const auto stroke = [&](double x1, double y1, double x2, double y2) {
    blend_line(in.dc, x + x1 * size, y + y1 * size, x + x2 * size, y + y2 * size, size / 8,
               plain_colour(in.colours->text), opacity);
  };
  stroke(0.22, 0.50, 0.42, 0.70);
  stroke(0.38, 0.70, 0.76, 0.26);
}

int paint(const PWS* task, inp_vals& in, const field_picture& picture, const shown_field& shown,
          const line_box& at, line_marks* marks) {
  paint_scope together(in.dc);
  clip_scope narrowed(in.dc);
  clip_field(task, in, picture, at);
  paint_ground(task, in, at);
  if (in.field_flags2 & field_flag2::check_box) {
    paint_tick(in, at);
    return 0;
  }
  if (const int width = width_for_text(in, picture, at); width < at.width)
    clip_to(in.dc, {at.x, at.y, width, at.depth});
  return draw(in, shown, at, marks, false);
}

line_marks selection_marks(const PWS* task, const inp_vals& in, const shown_field& shown) {
  text_range range;
  line_marks marks;
  const bool is_blank = !in.text || !*in.text;  // as a label is, which has its words in its picture
  if (is_blank || task->has(flag::report_rendering) || !selected_range(task, &range)) return marks;
  // Other columns are painted along with the current one.
  for (int n = 1; n <= task->maxprompt; ++n)
    if (n != task->curprompt && task->entry(n) && in.prompt_desc == &task->entry(n)->mask) return marks;
  const int line = line_of(task, in), length = shown.length;
  if (line < range.first_line || line > range.last_line) return marks;
  const int first = line == range.first_line ? std::min(range.from, length) : 0;
  marks.selected_from = shown.place[first];
  // The whole of 0.05 is marked, though its text is "5".
  while (!first && marks.selected_from && std::strchr("0.", shown.text[marks.selected_from - 1]))
    --marks.selected_from;
  marks.selected_to = shown.place[line == range.last_line ? std::min(range.to, length) : length];
  return marks;
}

}

void show_field(PWS* task, inp_vals& in) {
  follow_drag(task, in);
  field_picture picture;
  shown_field shown;
  colour_block plain{};
  inp_vals line = in;
  line.colours = &colours_of(in, &plain);
  read_picture(in, &picture);
  lay_out(in, picture, &shown);
  const line_box at = box_of(in);
  if (in.measuring) {
    in.render_pos = static_cast<std::uint16_t>(draw(line, shown, at, nullptr, true));
    return;
  }
  if (!in.dc) return;
  // Strokes and dashes of a picture help to type; without a text they tell nothing.
  if (picture.capacity && in.text && !*in.text && !in.fill_char && !in.lit && !in.show_template) {
    *shown.text = 0;
    shown.right_from = -1;
  }
  drop_zeros(line, &shown);
  fit_number(line, picture, at, &shown);
  shorten(line, picture, at, &shown);
  conceal(task, in, &shown);
  line_marks marks = selection_marks(task, in, shown);
  in.render_pos = static_cast<std::uint16_t>(paint(task, line, picture, shown, at, &marks));
  in.text_height = line.text_height;
}

// The field that is edited ---------------------------------------------------------------------------------

// A free text that is longer than its field begins where the caret stays inside, and shows as much as it can.
static void scroll_to_caret(editing& e, const line_box& at) {
  inp_vals& in = e.in;
  if (!in.first_visible) in.first_visible = 1;
  if (!e.picture.free_text) return;
  const int room = width_for_text(in, e.picture, at) - caret_room -
                   (e.picture.length ? measured(in, e.picture.shape, at) : 0),
            length = static_cast<int>(std::strlen(in.text)), caret = e.caret();
  const auto width = [&](int from, int to) {
    std::string piece(in.text + from, to - from);
    if (in.field_flags & field_flag::hidden_text)
      piece.assign(piece.size(), in.field_flags & field_flag::stars ? '*' : ' ');
    return measured(in, piece.c_str(), at);
  };
  const auto first_that_fits = [&](int to) {  // smallest start from which [start, to) has room
    int low = 0, high = to;
    while (low < high) {
      const int middle = (low + high) / 2;
      if (width(middle, to) <= room)
        high = middle;
      else
        low = middle + 1;
    }
    return low;
  };
  int first = std::min(in.first_visible - 1, caret);
  if (caret && first == caret && caret < length)
    first = std::max(caret - 3, 0);  // what's before it shows too
  if (width(first, caret) > room) first = first_that_fits(caret);
  if (first && width(first, length) < room) first = std::min(first, first_that_fits(length));
  if (first) first = static_cast<int>(skip_markup(in.text, in.text + first) - in.text);
  in.first_visible = static_cast<std::uint16_t>(std::min(first, caret) + 1);
}

// The cursor has gone to another prompt, and what was selected in several lines of a list isn't any more.
static void unmark_lines_left_behind(const editing& e) {
  const keyin_block& block = e.block;
  if (block.marked_prompt && block.marked_prompt != e.task->curprompt && block.marked_from <= block.marked_to)
    prompt(prompt_op::normal | prompt_op::data, block.marked_prompt);
}

// Other lines of a list are painted when the selection comes to them or leaves them.
static void show_selected_lines(editing& e) {
  PWS* const task = e.task;
  keyin_block& block = e.block;
  unmark_lines_left_behind(e);
  const int window = std::max<int>(task->window_start, 1);
  text_range now{1, 0, 0, 0}, before{block.marked_from, block.marked_to, 0, 0};
  if (e.in.rows < 2 || block.marked_prompt != task->curprompt) before = {1, 0, 0, 0};
  if (e.in.rows > 1) selected_range(task, &now);
  block.marked_prompt = task->curprompt;
  block.marked_from = static_cast<std::uint16_t>(now.first_line);
  block.marked_to = static_cast<std::uint16_t>(now.last_line);
  if (now.first_line == before.first_line && now.last_line == before.last_line) return;
  for (int row = 1; row <= e.in.rows; ++row) {
    const int line = window + row - 1;
    const auto marks = [line](const text_range& r) { return line >= r.first_line && line <= r.last_line; };
    if (line == line_of(task, e.in) || (!marks(now) && !marks(before))) continue;
    std::string text = text_of_line(e, line);
    inp_vals other = e.in;
    other.text = text.data();
    other.row = static_cast<std::int16_t>(row);
    other.first_visible = 1;
    other.field_flags |= field_flag::display_only;
    other.colours = has_lines(e) ? e.in.colours : &task->colours[task_look::line];
    show_field(task, other);
  }
}

// Behind the code of a choice, as in its list. It is no part of the text that is edited.
static void add_meaning(const editing& e, const line_box& at, shown_field* shown) {
  const prompt_entry* entry = e.task->entry(e.task->curprompt);
  if (!entry || e.in.prompt_desc != &entry->mask || !*e.in.text || shown->right_from >= 0) return;
  const std::string meaning = meaning_of_choice(e.task, e.task->curprompt, e.in.text);
  const std::string both = shown->text + (" - " + meaning);
  if (!meaning.empty() && both.size() < sizeof shown->text && measured(e.in, both.c_str(), at) <= at.width)
    std::strcpy(shown->text, both.c_str());
}

void show_edited(editing& e) {
  PWS* const task = e.task;
  inp_vals& in = e.in;
  if (!in.dc) return;
  show_selected_lines(e);
  colour_block plain{};
  inp_vals line = in;
  line.colours = &colours_of(in, &plain);
  const line_box at = box_of(in);
  scroll_to_caret(e, at);
  line.first_visible = in.first_visible;

  shown_field shown;
  lay_out(line, e.picture, &shown);
  fit_number(line, e.picture, at, &shown);
  conceal(task, in, &shown);
  line_marks marks = selection_marks(task, in, shown);
  marks.caret = shown.place[e.caret()];
  const bool before_point =
      e.picture.decimals && !e.behind_point && marks.caret && e.caret() == shown.length - e.picture.decimals;
  if (before_point && shown.text[marks.caret - 1] == '.') --marks.caret;
  add_meaning(e, at, &shown);
  paint(task, line, e.picture, shown, at, &marks);

  // What is selected tells by itself where the next key goes: a caret would only cover its first letter.
  text_range selected;
  const bool hidden = selected_range(task, &selected);
  const int height = hidden ? 0 : std::min<int>(line.text_height ? line.text_height : at.depth, at.depth - 2);
  task->caret_x = static_cast<std::int16_t>(std::clamp(marks.caret_x, at.x + 0, at.x + at.width - 2));
  task->caret_y = static_cast<std::int16_t>(at.y + (at.depth - height) / 2);
  task->caret_height = static_cast<std::int16_t>(in.field_flags & field_flag::no_caret ? -1 : height);
  SetCaretPosKeyin();
}

// The place between two characters that is nearest.
void place_caret_near(editing& e, int x) {
  if (!e.in.dc) return;
  shown_field shown;
  lay_out(e.in, e.picture, &shown);
  line_marks marks;
  marks.pointer_x = x;
  colour_block plain{};
  inp_vals line = e.in;
  line.colours = &colours_of(e.in, &plain);
  fit_number(line, e.picture, box_of(e.in), &shown);
  clip_scope nothing_shows(line.dc);
  clip_to(line.dc, {0, 0, 0, 0});
  draw(line, shown, box_of(e.in), &marks, false);
  if (marks.pointed_at < 0) return;
  int at = 0;
  while (at < shown.length && shown.place[at] < marks.pointed_at) ++at;
  e.put_caret(at);
}

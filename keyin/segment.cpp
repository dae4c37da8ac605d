// Draws a stretch of plain characters with the letters chosen before.
#include "kelhue/kelhue.h"
#include "renderer.h"

static global_record& global = *get_global_record();

// Raised and sunken letters: the text stands several times, darker and lighter than the ground, around the
// place where its face goes.
struct copy_of_text {
  int x, y, shade;  // percent lighter than the ground
};
static constexpr copy_of_text deeper[] = {{-1, 0, -35}, {-1, -1, -35}, {0, -1, -35}, {1, 1, 35},   {2, 1, 35},
                                          {2, 2, 35},   {1, 2, 35},    {0, 2, 35},   {-1, -1, -35}};
static constexpr copy_of_text deep[] = {{-1, 0, -35}, {-1, -1, -35}, {0, -1, -35}, {1, 0, 35},
                                        {1, 1, 35},   {0, 1, 35},    {-1, -1, -35}};
static constexpr copy_of_text flat_raised[] = {{0, -1, 35}, {-1, -1, 35}, {-1, 0, 35}};
static constexpr copy_of_text flat_sunken[] = {{1, 0, 35}, {1, 1, 35}, {0, 1, 35}};

static colour ground_at(const line_state& l, int x, int y) {
  if (x < 0) x = 10;
  if (y < 0) y = 10;
  const box clip = clip_bounds(l.dc);
  const auto look = [&](int at) {
    return colour_at(l.dc, std::clamp(at, clip.x, std::max(clip.x + clip.width - 1, clip.x)),
                     std::clamp(y + 6, clip.y, std::max(clip.y + clip.depth - 1, clip.y)));
  };
  const colour first = look(x + 6);
  if (look(x) == first) return first;
  const colour others[] = {look(x), look(x + 30), look(x - 10), look(x + 20)};
  for (int i = 0; i < 4; ++i)  // two pixels that agree are no letter or edge by chance
    for (int j = i + 1; j < 4; ++j)
      if (others[i] == others[j]) return others[i];
  return first;
}

static void draw_relief(const line_state& l, const char* text, int length, int x, int y) {
  const colour ground = ground_at(l, x, y);
  const bool raised = l.now.style & style_bit::raised;
  text_style& style = style_of(l.dc);
  const colour ink = style.ink;
  const auto stand = [&](const auto& copies, bool turned) {
    for (const copy_of_text& copy : copies) {
      style.ink = rgb_adjust(ground, turned ? -copy.shade : copy.shade);
      put_text(l.dc, x + copy.x, y + copy.y, text, length);
    }
  };
  if (l.now.style & style_bit::deeper)
    stand(deeper, raised);
  else if (l.now.style & style_bit::deep)
    stand(deep, raised);
  else if (raised)
    stand(flat_raised, false);
  else
    stand(flat_sunken, false);
  style.ink = ink;
}

// A guarded figure stands as ones, and other digits are printed over them: nothing can be read.
static void blot_ones(const line_state& l, const char* text, int length, int x, int y) {
  for (int n = 0; n < length; ++n)
    if (text[n] == '1')
      for (const char* digit : {"2", "5"}) put_text(l.dc, x + width_of(l.dc, text, n), y, digit, 1);
}

static void draw_letters(const line_state& l, const char* text, int length, int x, int y, bool selected) {
  if (length <= 0) return;
  text_style& style = style_of(l.dc);
  if (selected) {
    const colour ink = style.ink;
    const int width = width_of(l.dc, text, length);
    fill_box(l.dc, {x, l.box->y + 1, width, l.box->depth - 2}, find_brush(global.palette[tone::blue]));
    style.ink = global.palette[tone::white];
    put_text(l.dc, x, y, text, length);
    style.ink = ink;
    return;
  }
  if (l.now.style & (style_bit::raised | style_bit::sunken)) {
    draw_relief(l, text, length, x, y);
    const colour ink = style.ink;
    if (!(l.now.style & style_bit::own_ink)) style.ink = plain_colour(l.own.ink);
    put_text(l.dc, x, y, text, length);
    style.ink = ink;
    return;
  }
  put_text(l.dc, x, y, text, length);
  if (l.field->paint_mode == 1) blot_ones(l, text, length, x, y);
}

static int cut_to(const line_state& l, const char*& text, int length, int width) {
  if (!l.cut_front) return how_many_fit(l.dc, text, width, length);
  for (int excess = width_of(l.dc, text, length) - width; length && excess > 0; ++text, --length)
    excess -= width_of(l.dc, text, 1);
  return length;
}

// Answers where the caret goes and what the pointer is at.
static void find_marks(line_state& l, const char* text, int length, int x) {
  if (text < l.text || text > l.end || !l.marks) return;  // characters that stand for others
  line_marks& m = *l.marks;
  const int first = static_cast<int>(text - l.text);
  if (m.caret >= first && m.caret <= first + length)
    m.caret_x = x + width_of(l.dc, text, m.caret - first);
  else if (m.caret >= 0 && m.caret < first && m.caret_x < 0)  // within commands: before what they belong to
    m.caret_x = x;
  if (m.pointer_x < 0) return;
  const int before = how_many_fit(l.dc, text, std::max(m.pointer_x - x, 0), length);
  for (int n = before; n <= std::min(before + 1, length); ++n) {
    const int distance = std::abs(x + width_of(l.dc, text, n) - m.pointer_x);
    if (distance >= l.nearest) continue;
    l.nearest = distance;
    m.pointed_at = first + n;
  }
}

int draw_segment(line_state& l, const char* text, int length, int x, int y) {
  trace_scope trace(385);
  const int whole = length;
  if (l.limit) length = cut_to(l, text, length, std::max(l.limit, 0));
  const int width = width_of(l.dc, text, length);
  const int gap = l.cut_front && length < whole ? std::max(l.limit - width, 0) : 0;  // it ends in its column
  x += gap;
  l.characters += length;
  l.blanks += static_cast<int>(std::count(text, text + length, ' '));
  if (l.limit) l.limit = l.limit > width ? l.limit - width : -1;
  if (l.measuring) return gap + width;

  find_marks(l, text, length, x);
  const line_box& box = *l.box;
  const bool outside = box.width > 0 && (x >= box.x + box.width || x + width <= box.x);
  if (!outside || l.has(flag::report_rendering)) {
    if (l.has(flag::hot_look))  // drawn once more, in another colour
      fill_box(l.dc, {x, y, width, l.height}, want_brush(l.field->colours->fill));
    const line_marks none, &m = l.marks && text >= l.text && text <= l.end ? *l.marks : none;
    const int first = static_cast<int>(text - l.text);
    const int from = std::clamp(m.selected_from - first, 0, length),
              to = std::clamp(m.selected_to - first, from, length);
    const int x_from = x + width_of(l.dc, text, from), x_to = x + width_of(l.dc, text, to);
    draw_letters(l, text, from, x, y, false);
    draw_letters(l, text + from, to - from, x_from, y, true);
    draw_letters(l, text + to, length - to, x_to, y, false);
  }
  return gap + width;
}

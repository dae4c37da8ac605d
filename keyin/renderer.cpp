// Draws one line of marked-up text: the stretches between commands, and what the commands ask for.
#include "renderer.h"

#include <utility>

#include "keyin_block.h"

static global_record& global = *get_global_record();

// Lengths --------------------------------------------------------------------------------------------------

static int on_screen(int n, int percent) { return percent ? (n * percent + 50) / 100 : n; }

static int on_sheet(int hundredths, std::uint32_t scale) {
  return static_cast<int>(std::clamp<std::int64_t>(std::int64_t{hundredths} * scale / 10000, -32000, 32000));
}

int across(const line_state& l, const char* value) {
  if (!l.on_paper) return on_screen(number_of(value), l.task->scale_x);
  if (!l.task->printer_x_scale) return number_of(value);
  return on_sheet(decimal_of(value, 2), l.task->printer_x_scale);
}

int down(const line_state& l, const char* value) {
  if (!l.on_paper) return on_screen(number_of(value), l.task->scale_y);
  if (!l.task->printer_y_scale) return number_of(value);
  return on_sheet(decimal_of(value, 2), l.task->printer_y_scale);
}

// Texts end at the far side of their column.
int end_of_column(const line_state& l, const char* value) {
  if (!l.on_paper || !l.task->printer_x_scale) return across(l, value) + 1;
  return on_sheet(decimal_of(value, 2) + (l.task->has(flag::report_units) ? 0 : 100),
                  l.task->printer_x_scale);
}

// Letters --------------------------------------------------------------------------------------------------

void choose_letters(line_state& l) {
  const int room = l.measuring ? 0 : std::max(l.box->depth - 2 * l.box->gap - 2, 0);
  const bool changed = l.now.size != l.own.size || l.now.style != l.own.style;
  const int face = l.now.face == as_it_is && changed ? another_size : l.now.face;
  l.height = want_font(l.dc, l.now.ink, face, l.now.style & 0x7FFF, l.now.size, room);
  text_style& style = style_of(l.dc);
  if (l.fit.on()) {
    style.face = fitted_face(l);
    l.height = metrics_of(style.face).height;
  }
  const std::uint32_t s = l.now.style;
  const int relief = !(s & (style_bit::raised | style_bit::sunken)) ? 0
                     : s & style_bit::deeper                        ? 3
                     : s & style_bit::deep                          ? 1
                                                                    : 0;
  style.character_extra = l.task->char_extra + relief + l.fit.extra;
  style.blank_extra = l.fit.blank_extra;
  style.blanks = l.fit.blanks;
  style.opaque = l.now.opaque && !l.measuring;
  if (l.field->colours) style.paper = l.field->colours->fill;
}

// What a command needs to know before it can place or fit the text behind it.
text_extent extent_between(const line_state& l, const char* from, const char* to) {
  if (from >= to) return {};
  line_state part = l;
  part.measuring = part.nested = true;
  part.marks = nullptr;
  part.end = to;
  part.x = part.limit = 0;
  part.rule_across = part.rule_down = {};
  part.frame = {};
  part.picture = {};
  part.characters = part.blanks = 0;
  const int lines = 1 + static_cast<int>(std::count(from, to, '\n'));
  draw_stretch(part, from);
  line_state again = l;
  choose_letters(again);
  return {part.x, lines * l.height, part.characters, part.blanks};
}

// Lines, boxes and pictures --------------------------------------------------------------------------------

static int top_of_line(const line_state& l) {
  int top = (l.has_top ? l.top : l.box->y) + l.drop;
  if (l.task->has(flag::report_rendering) && !l.task->has(flag::enlarge_current)) top -= l.own_drop;
  return top;
}

static int top_of_letters(const line_state& l) {
  if (l.has_top) return l.top + l.drop;
  if (l.task->has(flag::keep_y)) return l.box->y + l.drop;
  const int top = l.box->y + (l.box->depth - l.height) / 2;
  return (l.task->has(flag::report_sizes) ? top : std::max(top, 0)) + l.drop;
}

static void draw_bar(const line_state& l, box where, int transparency = 0) {
  if (l.measuring) return;
  if (transparency)
    blend_box(l.dc, where, l.now.ink, transparency - 1);
  else
    fill_box(l.dc, where, want_brush(l.now.ink));
}

static void draw_frame(line_state& l, const char* next) {
  frame_box f = l.frame;
  l.frame = {};
  int margin = 0, y = f.around_text || l.on_paper ? top_of_line(l) : top_of_letters(l);
  if (f.around_text) {
    if (l.nested) return;
    margin = l.on_paper ? static_cast<int>(l.task->printer_x_scale * 50 / 10000) : 0;
    f.width = width_between(l, next, l.end) + margin;
    y += (l.box->depth - f.depth) / 2;
  }
  int x = l.left + l.x;
  if (f.around_text) {  // the edges stand beside the letters
    x -= f.down + 1;
    f.width += 2 * f.down + 2;
  }
  draw_bar(l, {x, y, f.width, f.across});
  draw_bar(l, {x + f.width - f.down, y, f.down, f.depth + f.across});
  draw_bar(l, {x, y + f.depth, f.width, f.across});
  draw_bar(l, {x, y, f.down, f.depth + f.across});
  l.x += f.around_text ? margin : f.width;
}

// Pictures stand in the middle of the letters beside them, or as far below their top as the text says: a dot
// lies on its circle then, and a checkmark in its box. Their sizes are 1/10,000 inch, or pixels; one that
// isn't told follows from the other.
static int depth_of_picture(const line_state& l, const char* name) {
  const named_picture& p = l.picture;
  int depth = p.depth;
  if (!depth) {
    std::uint16_t width = 0, natural = 0;
    bitmap_wd(name, 0, 1, &width, &natural);
    if (!p.width || !width) return on_screen(natural, l.task->scale_y);
    depth = p.width * natural / width;
  }
  if (p.in_pixels) return depth;
  depth = depth * size_of(l.dc).per_inch_y / 10000;
  return l.on_paper ? depth : on_screen(depth, l.task->scale_y);
}

static void draw_picture(line_state& l) {
  char name[290];
  std::snprintf(name, sizeof name, "%s%s%s", l.picture.name, *l.picture.suffix ? "/" : "", l.picture.suffix);
  const named_picture& p = l.picture;
  const int lower = l.drop == l.own_drop ? (l.height - depth_of_picture(l, name)) / 2 : 0;
  box where{l.left + l.x, top_of_letters(l) + lower, p.width, p.depth};
  int options = p.in_pixels ? 0 : 3;
  if (p.fill_width || p.fill_depth) {
    where.x = l.box->x + 1;
    where.y = l.box->y + 1;
    if (p.fill_width) where.width = l.box->width - 2;
    if (p.fill_depth) where.depth = l.box->depth - 2;
    options = 4;
  }
  if (l.task->has(flag::report_rendering)) options |= 4;
  flag_scope pixels(l.task, flag::device_pixels, p.in_pixels);
  flag_scope quiet(l.task, flag::measuring, l.measuring || l.task->has(flag::measuring));
  device_context* const before = std::exchange(l.task->output_dc, l.dc);
  l.x += paint_bitmap(name, where.x, where.y, where.width, where.depth, options);
  l.task->output_dc = before;
  l.picture = {};
}

static void draw_waiting(line_state& l, const char* next) {
  const int y = top_of_line(l);
  if (line_rule& r = l.rule_across; r.length) {
    draw_bar(l, {l.left + l.x, y, r.length, r.thickness}, r.transparency);
    l.x += r.length;
    r = {};
  }
  if (line_rule& r = l.rule_down; r.length) {
    draw_bar(l, {l.left + l.x, y, r.thickness, r.length}, r.transparency);
    l.x += r.thickness;
    r = {};
  }
  if (l.frame.wanted) draw_frame(l, next);
  if (*l.picture.name) draw_picture(l);
}

// Stretches of text ----------------------------------------------------------------------------------------

static const char* without_blanks(const char* from, const char* to) {
  while (to > from && to[-1] == ' ') --to;
  return to;
}

// A text that is centred or stands on the right as a whole. With commands between its parts, each is centred
// by itself.
static void align(line_state& l, const char*& from, const char* to) {
  const std::uint32_t how = l.own.style & (style_bit::right | style_bit::centred);
  if (!how || l.measuring || l.placed) return;
  const bool commands = end_of_run(l, l.text) != l.end;
  if (how & style_bit::centred && commands) {
    l.x = l.text_x + (l.box->width - width_between(l, from, without_blanks(from, to))) / 2;
    return;
  }
  l.placed = true;
  const char* stop = commands ? to : l.end;
  if (how & style_bit::right) {
    while (from < to && *from == ' ') ++from;
    l.cut_front = true;
    l.x = l.box->width - l.text_x - 1 - width_between(l, from, without_blanks(from, stop));
  } else {
    l.x = l.text_x + (l.box->width - width_between(l, from, without_blanks(from, stop))) / 2;
  }
}

static void draw_run(line_state& l, const char* from, const char* to) {
  align(l, from, to);
  int y = top_of_letters(l), widest = 0;
  if (const auto further = std::count(from, to, '\n');
      further && !l.has_top)  // all lines stand in the middle
    y = std::max(y - static_cast<int>(further) * l.height / 2, std::min<int>(y, l.box->y + l.drop));
  for (;;) {
    const char* line_end = find_pair(from, to, "\r\n");
    const char* stop = line_end ? line_end : to;
    widest = std::max(widest, draw_segment(l, from, static_cast<int>(stop - from), l.left + l.x, y));
    if (!line_end) break;
    from = line_end + 2;
    y += l.height;
  }
  l.x += widest;
}

// Tabs go to the next sixth column, columns being as wide as the letters are on average.
static const char* pass_tabs(line_state& l, const char* at) {
  const char* const first = at;
  int tabs = 0;
  for (; at < l.end && *at == '\t'; ++at) ++tabs;
  const keyin_block* block = l.task->keyin_block;
  if (block && block->tabs_as_tildes) {
    for (int i = 0; i < tabs; ++i) l.x += draw_segment(l, "~", 1, l.left + l.x, top_of_letters(l));
    return at;
  }
  const int stop = 6 * metrics_of(style_of(l.dc).face).average_width;
  l.x = std::min((l.x / stop + tabs) * stop, 32000);
  if (l.marks && l.marks->caret > first - l.text && l.marks->caret < at - l.text)
    l.marks->caret_x = l.left + l.x;
  return at;
}

// Texts in braces: words in another colour, links and choices ----------------------------------------------

static bool under_mouse(const line_state& l, const char* from, const char* to) {
  const int x = l.left + l.x, y = top_of_letters(l), mouse_x = l.task->mousex, mouse_y = l.task->mousey;
  if (l.measuring || l.task->hot_click || mouse_x < x || mouse_y < y || mouse_y > y + l.height) return false;
  return mouse_x <= x + width_between(l, from, to);
}

// The choice that the mouse points at is kept for whoever shows messages; a click on it is told at once.
static void take_choice(line_state& l, const char* from, const char* to) {
  PWS* task = l.task;
  const std::size_t length = std::min<std::size_t>(to - from, sizeof task->hot_text - 1);
  std::memcpy(task->hot_text, from, length);
  task->hot_text[length] = 0;
  task->hot_text_x = static_cast<std::int16_t>(l.left + l.x);
  task->hot_text_y = static_cast<std::int16_t>(top_of_letters(l));
  task->raise(flag::hot_text_found);
  if (task->last_key != 501 || task->has(flag::report_view)) return;
  task->hot_click = true;
  prompt(4, task->curprompt);
  alert_state(1);
  *task->hot_text = 0;
  task->hot_click = false;
}

static colour colour_of_link(line_state& l, const char* from, const char* to) {
  const colour_block& colours = *l.field->colours;
  const bool lit = l.links == l.task->hot_link;
  if (!l.hot && !l.task->has(flag::report_view)) return lit ? colours.lit_text : colours.text;
  if (lit) return global.palette[tone::bright_red];
  if (l.hot) {
    const char* shown = from;
    while (shown < to && (*shown != ';' || shown[-1] == '\\')) ++shown;
    if (under_mouse(l, from, shown)) {
      take_choice(l, from, to);
      return global.palette[tone::bright_red];
    }
  }
  return global.palette[l.next_link == link_kind::visited ? tone::bright_blue : tone::green];
}

static const char* closing_brace(const char* at, const char* end) {
  for (int open = 1; at < end; ++at) {
    if (*at == '{') ++open;
    if (*at == '}' && --open == 0) break;
  }
  return at;
}

static void open_brace(line_state& l, const char* inside) {
  if (l.braces++) return;
  l.ink_outside = l.now.ink;
  const bool leads_on = l.next_link != link_kind::none || l.hot;
  l.links += leads_on;
  l.link_x = l.left + l.x;
  l.link_brace = inside - 1;
  if (!l.one_colour) {
    const char* close = closing_brace(inside, l.end);
    l.now.ink = leads_on ? colour_of_link(l, inside, close) : l.field->colours->lit_text;
  }
  l.style_outside = l.now.style;
  if (l.hot || (leads_on && l.links == l.task->hot_link)) l.now.style |= style_bit::underline;
  l.in_link = leads_on;
  l.hot = false;
  l.next_link = link_kind::none;
  choose_letters(l);
}

static void close_brace(line_state& l) {
  if (--l.braces) return;
  if (l.in_link && l.marks && l.marks->pointer_x >= l.link_x && l.marks->pointer_x <= l.left + l.x) {
    l.marks->link = l.links;
    l.marks->link_begins = static_cast<int>(l.link_brace - l.text);
  }
  l.in_link = false;
  l.now.ink = l.ink_outside;
  l.now.style = l.style_outside;
  choose_letters(l);
}

// The line -------------------------------------------------------------------------------------------------

void draw_stretch(line_state& l, const char* at) {
  for (;;) {
    const found_group next = next_group(l, at);
    draw_waiting(l, at);
    if (next.at > at) draw_run(l, at, next.at);
    at = next.at;
    switch (next.kind) {
      case group::end: return;
      case group::block: at = read_blocks(l, at); break;
      case group::brace: open_brace(l, ++at); break;
      case group::closing:
        close_brace(l);
        ++at;
        break;
      case group::tab: at = pass_tabs(l, at); break;
      case group::hidden: at = find_pair(at + 2, l.end, "]]") + 2; break;
      case group::cut:  // what a link leads to
        at = closing_brace(at, l.end);
        break;
      case group::backslash:  // before a ';' that is text
        ++at;
        break;
    }
  }
}

static bool prints(const PWS* task, const device_context* dc) {
  return dc == task->printer_dc || dc == task->printer_measure_dc || task->has(flag::printer_metrics) ||
         (task->has(flag::report_rendering) && task->curprompt &&
          (task->curprompt == task->report_prompts[0] || task->curprompt == task->report_prompts[1]));
}

int render_markup(inp_vals* field, const char* text, const line_box& box, line_marks* marks) {
  trace_scope trace(384);
  static constexpr colour_block no_colours{};
  PWS* task = current_pws();
  const prompt_descriptor& place = *field->prompt_desc;
  if (!field->colours) field->colours = &no_colours;

  line_state l{.task = task,
               .field = field,
               .dc = field->dc ? field->dc : task->output_dc,
               .box = &box,
               .marks = marks};
  if (!l.dc) return 0;
  l.text = text;
  l.end = text + strnlen(text, longest_line);
  l.one_colour = field->field_flags & field_flag::highlight &&
                 !(field->field_flags2 & (field_flag2::no_highlight | field_flag2::two_state));
  l.on_paper = prints(task, l.dc);
  l.measuring = field->measuring;
  l.own = {place.font > 100 ? as_it_is : place.font, place.font_size,
           static_cast<std::uint32_t>(place.further[field->lit]) & 0xFFFF, field->colours->text};
  if (l.own.face == as_it_is) l.own.size = task->current_font.size;
  l.now = l.own;
  l.left = box.x + !l.on_paper;
  if (!l.measuring) {
    l.x = l.text_x = place.text_x;
    l.drop = l.own_drop = place.text_y;
  }

  choose_letters(l);
  draw_stretch(l, text);
  if (marks && marks->caret >= 0 && marks->caret_x < 0) marks->caret_x = l.left + l.x;
  if (marks && marks->pointer_x >= 0 && marks->pointed_at < 0)
    marks->pointed_at = static_cast<int>(l.end - text);
  task->escapement = 0;
  text_style& style = style_of(l.dc);
  style.character_extra = task->char_extra;
  style.blank_extra = style.blanks = 0;
  style.opaque = false;

  field->render_pos = static_cast<std::uint16_t>(std::clamp(l.x, 0, 0xFFFF));
  field->text_height = static_cast<std::uint16_t>(l.height);
  return l.x;
}

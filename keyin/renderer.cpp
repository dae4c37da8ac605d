// Draws one line of marked-up text: the stretches between commands, and what the commands ask for.
#include "renderer.h"

#include <utility>

#include "kelhue/kelhue.h"
#include "key_codes.h"
#include "keyin_block.h"

// Turns a text with braces, tabs and commands into letters, drawn or merely measured, by passing
// one line_state through each step. render_markup does so for a prompt, draw_marked for a device
// context with a look of its own. Both fill the state, call choose_letters and then draw_stretch,
// whose loop draws the run up to the next group and lets that group change the state. After a
// change of ink, style, size or fit, choose_letters must run again before the next run, as it
// carries them over to the context. Measuring sends a copy of the state through the same loop.
static global_record& global = *get_global_record();

// Lengths --------------------------------------------------------------------------------------------------

static int on_screen(int n, int percent) { return (n * percent + (n < 0 ? -50 : 50)) / 100; }

// Multiplied in 64 bits and clamped before the cast, so a huge length ends at 32000 instead of
// overflowing. The fraction is dropped: 150 hundredths at a scale of 6000 give 90.
static int on_sheet(int hundredths, std::uint32_t scale) {
  return static_cast<int>(std::clamp<std::int64_t>(std::int64_t{hundredths} * scale / 10000, -32000, 32000));
}

int across(const line_state& l, const char* value) {
  if (!l.on_paper) return on_screen(number_of(value), l.scale_x);
  // Without a printer scale the number counts as dots and its decimals have no say; with one, two
  // decimals are kept.
  if (!l.task->printer_x_scale) return number_of(value);
  return on_sheet(decimal_of(value, 2), l.task->printer_x_scale);
}

int down(const line_state& l, const char* value) {
  if (!l.on_paper) return on_screen(number_of(value), l.scale_y);
  if (!l.task->printer_y_scale) return number_of(value);
  return on_sheet(decimal_of(value, 2), l.task->printer_y_scale);
}

// Texts end at the far side of their column.
int end_of_column(const line_state& l, const char* value) {
  if (!l.on_paper || !l.task->printer_x_scale) return across(l, value) + 1;
  // The far side lies one whole unit, 100 hundredths, further on, except in report units. At a
  // scale of 6000, column 10 ends at 1100 * 6000 / 10000 = 660, in report units at 600.
  return on_sheet(decimal_of(value, 2) + (l.has(flag::report_units) ? 0 : 100), l.task->printer_x_scale);
}

// Letters --------------------------------------------------------------------------------------------------

static void take_task_letters(line_state& l) {
  // A depth of 20 with a gap of 3 leaves 12. While measuring, the room is 0 whatever the box.
  const int room = l.measuring ? 0 : std::max(l.box->depth - 2 * l.box->gap - 2, 0);
  // Must be compared before the slope is written to the task below, or a new slope would go
  // unnoticed and the face would stay as it is.
  const bool changed =
      l.now.size != l.own.size || l.now.style != l.own.style || l.slope != l.task->escapement;
  const int face = l.now.face == font_number::as_it_is && changed ? +font_number::another_size : l.now.face;
  const flag_scope natural(l.task, flag::natural_width, l.low_rows || l.has(flag::natural_width));
  const flag_scope rows(l.task, flag::quarter_height, l.low_rows || l.has(flag::quarter_height));
  l.task->escapement = static_cast<std::int16_t>(l.slope);
  l.height = want_font(l.dc, l.now.ink, face, l.now.style & 0x7FFF, l.now.size, room);
}

static void take_context_letters(line_state& l) {
  // Begins from the context's first letters each time, not from those chosen last, so repeated
  // calls don't add up.
  font_request wanted = request_of(l.usual_letters);
  if (*l.now.face_name) wanted.face = l.now.face_name;
  // Sizes are relative to 16: letters 20 high at size 24 become 20 * 24 / 16 = 30.
  wanted.height = std::max(wanted.height * l.now.size / usual_size, 2);
  if (l.now.size != usual_size) wanted.width = 0;
  if (l.now.style & style_bit::bold) wanted.weight = 700;
  // Underlining and slant are only added; what the context's letters had already stays, even where
  // the text doesn't ask for it.
  wanted.underline |= (l.now.style & style_bit::underline) != 0;
  wanted.italic |= (l.now.style & style_bit::italic) != 0;
  wanted.escapement = l.slope;
  style_of(l.dc).face = find_font(wanted);
  style_of(l.dc).ink = plain_colour(l.now.ink);
  l.height = wanted.height;
}

void choose_letters(line_state& l) {
  if (l.look)
    take_context_letters(l);
  else
    take_task_letters(l);
  text_style& style = style_of(l.dc);
  // Fitting starts from the face just chosen and may change its height, so it has to come after
  // the choice and read the height anew.
  if (l.fit.on()) {
    style.face = fitted_face(l, style.face);
    l.height = metrics_of(style.face).height;
  }
  const std::uint32_t s = l.now.style;
  // Room between the letters for their relief: 3 when deeper, which wins over deep with 1. Without
  // raised or sunken, both bits count for nothing.
  const int relief = !(s & (style_bit::raised | style_bit::sunken)) ? 0
                     : s & style_bit::deeper                        ? 3
                     : s & style_bit::deep                          ? 1
                                                                    : 0;
  style.character_extra = (l.look ? 0 : l.task->char_extra) + relief + l.fit.extra;
  style.blank_extra = l.fit.blank_extra;
  style.blanks = l.fit.blanks;
  style.opaque = l.now.opaque && !l.measuring;
  style.paper = plain_colour(l.field->colours->fill);
}

// Goes through a part of the text without drawing, and leaves the letters as they were.
static line_state rehearse(line_state part, const char* from, const char* to) {
  // The state is a copy, but the device context is shared with the caller. This second copy keeps
  // the letters as they were, to put them back into the context at the end.
  line_state before = part;
  part.measuring = part.nested = true;
  // These two point at the caller's results, which a rehearsal would otherwise overwrite with
  // positions counted from 0.
  part.marks = nullptr;
  part.found = nullptr;
  part.end = to;
  part.x = part.furthest = part.characters = part.blanks = 0;
  draw_stretch(part, from);
  choose_letters(before);
  return part;
}

// What a command needs to know before it can place or fit the text behind it.
text_extent extent_between(const line_state& l, const char* from, const char* to) {
  if (from >= to) return {};
  line_state part = l;
  // Limits, rules, frames and pictures that wait in the caller's state belong to its own next
  // drawing and must not count in this extent.
  part.limit = 0;
  part.one_row = false;
  part.rule_across = part.rule_down = {};
  part.frame = {};
  part.picture = {};
  part = rehearse(part, from, to);
  int lines = 1;  // a break at the end begins none
  // In "ab\r\ncd\r\n" the first break leads to more text and makes 2 lines; after the second,
  // nothing is left, so it stays at 2.
  for (const char* at = from; (at = find_pair(at, to, "\r\n")) && (at += 2) < to;) ++lines;
  // The depth counts with the height of the caller's letters, even if the stretch changes to
  // others inside.
  return {part.x, lines * l.height, part.characters, part.blanks};
}

// Stretches of text ----------------------------------------------------------------------------------------

static const char* without_blanks(const char* from, const char* to) {
  while (to > from && to[-1] == ' ') --to;
  return to;
}

int top_of_letters(const line_state& l) {
  if (l.has_top) return l.top + l.drop;
  if (l.has(flag::keep_y)) return l.box->y + l.drop;
  // In the middle of the box: y 10, depth 20 and letters 14 high give 13. Letters higher than the
  // box begin above it, but outside of report sizes not above 0; the drop is added after that
  // limit.
  const int top = l.box->y + (l.box->depth - l.height) / 2;
  return (l.has(flag::report_sizes) ? top : std::max(top, 0)) + l.drop;
}

// In a prompt that centres its text or sets it right, what follows stays together, up to a command that gives
// a place or goes to another row.
static void align(line_state& l, const char* from) {
  // Cleared even where nothing is aligned, so the question comes up once for each row.
  l.row_begins = false;
  if (l.measuring || !(l.own.style & (style_bit::right | style_bit::centred))) return;
  // With both bits set, centring wins.
  const bool right = !(l.own.style & style_bit::centred);
  l.cut_front = right;
  line_state row = l;
  row.one_row = true;
  // Blanks at the end don't count, or they would push the visible text to the left.
  const int width = rehearse(row, from, without_blanks(from, l.end)).furthest;
  // In a box 200 wide with text_x 4, a text of 60 begins at 200 - 4 - 1 - 60 = 135 when set right,
  // and at 4 + 140 / 2 = 74 when centred.
  l.x = right ? l.box->width - l.text_x - 1 - width : l.text_x + (l.box->width - width) / 2;
}

static void draw_run(line_state& l, const char* from, const char* to) {
  int y = top_of_letters(l), widest = 0;
  if (const auto further = std::count(from, to - 1, '\n');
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
  // Moved on only now, so that all lines of the run begin at the same x; what follows stands to
  // the right of the widest.
  l.x += widest;
  l.furthest = std::max(l.furthest, l.x);
  if (l.found) l.found->height = std::max(l.found->height, l.height);
}

// Tabs stop at each sixth pixel of a prompt; on paper and in boxes, where that would part no words, at each
// sixth letter.
static const char* pass_tabs(line_state& l, const char* at) {
  const char* const first = at;
  int tabs = 0;
  for (; at < l.end && *at == '\t'; ++at) ++tabs;
  const keyin_block* block = l.task->keyin_block;
  if (!l.look && block && block->tabs_as_tildes) {
    for (int i = 0; i < tabs; ++i) l.x += draw_segment(l, "~", 1, l.left + l.x, top_of_letters(l));
    return at;
  }
  const int percent = l.on_paper || l.look ? 100 * metrics_of(style_of(l.dc).face).average_width : l.scale_x;
  // Counts the stops already reached, with half a pixel added for those that rounding moved left.
  // At 40 percent the first stop, 2.4, lies at 2: from there 5 * 50 / 240 is 1, and one tab leads
  // to the second stop at 5. Without the half, the tab would stay at 2.
  const int stops = (2 * l.x + 1) * 50 / (6 * percent) + tabs;
  l.x = std::min(on_screen(6 * stops, percent), 32000);
  // A caret between two tabs of the run is shown behind the last one, as the run is passed in one
  // step.
  if (l.marks && l.marks->caret > first - l.text && l.marks->caret < at - l.text)
    l.marks->caret_x = l.left + l.x;
  return at;
}

// Texts in braces: words in another colour, links and choices ----------------------------------------------

static bool under_mouse(const line_state& l, const char* from, const char* to) {
  const int x = l.left + l.x, y = top_of_letters(l), mouse_x = l.task->mousex, mouse_y = l.task->mousey;
  // These tests come before the width, which takes a rehearsal of the text. While a click is being
  // told, nothing counts as under the mouse.
  if (l.measuring || l.task->hot_click || mouse_x < x || mouse_y < y || mouse_y > y + l.height) return false;
  return mouse_x <= x + width_between(l, from, to);
}

// The choice that the mouse points at is kept for whoever shows messages; a click on it is told at once.
static void take_choice(line_state& l, const char* from, const char* to) {
  PWS* task = l.task;
  // A longer choice is cut to leave room for the closing zero.
  const std::size_t length = std::min<std::size_t>(to - from, sizeof task->hot_text - 1);
  std::memcpy(task->hot_text, from, length);
  task->hot_text[length] = 0;
  task->raise(flag::hot_text_found);
  if (task->last_key != key::mouse_down || task->has(flag::report_view)) return;
  // Stays set during the call: if that draws this line again, under_mouse says no and the choice
  // isn't taken a second time.
  task->hot_click = true;
  prompt(prompt_op::current_look, task->curprompt);
  *task->hot_text = 0;
  task->hot_click = false;
}

static colour colour_of_link(line_state& l, const char* from, const char* to) {
  const colour_block& colours = *l.field->colours;
  if (l.look) return l.hot ? l.look->link : colours.text;
  // open_brace has counted this link already, so the first one has number 1.
  const bool lit = l.links == l.task->hot_link;
  if (!l.hot && !l.has(flag::report_view)) return lit ? colours.lit_text : colours.text;
  if (lit) return global.palette[tone::bright_red];
  if (l.hot) {
    // The mouse must be on the part before the first ';' without a backslash, though the choice is
    // taken whole: in "Yes;1" only "Yes" reacts. For the first character, shown[-1] is the opening
    // brace.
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
  // Only the outermost brace changes the letters; inner ones are merely counted, so that the right
  // closing brace ends it.
  if (l.braces++) return;
  l.ink_outside = l.now.ink;
  // Read before hot and next_link are cleared below: a command sets them for the next brace alone.
  const bool leads_on = l.next_link != link_kind::none || l.hot;
  l.links += leads_on;
  l.link_x = l.left + l.x;
  l.link_brace = inside - 1;
  if (!l.one_colour) {
    const char* close = closing_brace(inside, l.end);
    l.now.ink = leads_on ? colour_of_link(l, inside, close) : l.field->colours->lit_text;
  }
  const bool underlined = l.hot || (leads_on && !l.look && l.links == l.task->hot_link);
  const bool strong = l.look && l.look->strong;
  // Holds only what the text didn't have yet. In bold text, a brace that asks for bold and
  // underline adds 3 & ~1 = 2, so closing it takes away the underline and leaves the bold.
  l.style_inside = ((underlined ? style_bit::underline : 0) | (strong ? style_bit::bold : 0)) & ~l.now.style;
  l.now.style |= l.style_inside;
  l.was_hot = l.hot;
  l.in_link = leads_on;
  l.hot = false;
  l.next_link = link_kind::none;
  choose_letters(l);
}

static void close_brace(line_state& l, const char* at) {
  if (--l.braces) return;
  // For "{Open;dd=12}" this keeps "12" with the place and width of the link. It needs l.x as it
  // stands at the closing brace.
  if (const std::string_view inside(l.link_brace, at); l.in_link && l.found)
    if (const std::size_t target = inside.find(";dd="); target != inside.npos)
      l.found->links.push_back({l.link_x, l.left + l.x - l.link_x, std::string(inside.substr(target + 4))});
  // Both edges count, so where two links touch, the later one gets the pointer.
  if (l.in_link && l.marks && l.marks->pointer_x >= l.link_x && l.marks->pointer_x <= l.left + l.x) {
    l.marks->link = l.links;
    l.marks->link_begins = static_cast<int>(l.link_brace - l.text);
  }
  l.in_link = false;
  l.now.ink = l.ink_outside;
  l.now.style &= ~l.style_inside;
  choose_letters(l);
}

// The line -------------------------------------------------------------------------------------------------

void draw_stretch(line_state& l, const char* at) {
  for (;;) {
    const found_group next = next_group(l, at);
    const bool shapes = shapes_wait(l);
    // Waits until there is something to show, so that commands at the beginning of a row are read
    // before its width is measured. It comes before the shapes, as it moves the x they start from.
    if (l.row_begins && (shapes || next.at > at)) align(l, at);
    if (shapes) draw_shapes(l, at);
    if (next.at > at) draw_run(l, at, next.at);
    at = next.at;
    switch (next.kind) {
      case group::end: return;
      case group::block: at = read_blocks(l, at); break;
      case group::brace: open_brace(l, ++at); break;
      case group::closing: close_brace(l, at++); break;
      case group::tab: at = pass_tabs(l, at); break;
      case group::hidden: at = find_pair(at + 2, l.end, "]]") + 2; break;
      case group::cut:  // what a link leads to
        // Stops on the brace, not behind it, so that the next round closes the link in the usual
        // way.
        at = closing_brace(at, l.end);
        break;
      case group::backslash:  // before a ';' that is text
        ++at;
        break;
    }
  }
}

static bool prints(const PWS* task, const device_context* dc) {
  // Besides the printer's own contexts, printer metrics and the two prompts of a report being
  // rendered count as paper, so lengths follow the printer's scales there too.
  return dc == task->printer_dc || dc == task->printer_measure_dc || task->has(flag::printer_metrics) ||
         (task->has(flag::report_rendering) && task->curprompt &&
          (task->curprompt == task->report_prompts[0] || task->curprompt == task->report_prompts[1]));
}

int render_markup(inp_vals* field, const char* text, const line_box& box, line_marks* marks) {
  trace_scope trace(384);
  // Static because the field keeps a pointer to it after this function has returned.
  static constexpr colour_block no_colours{};
  PWS* task = current_pws();
  const prompt_descriptor& place = *field->prompt_desc;
  if (!field->colours) field->colours = &no_colours;

  line_state l{.task = task,
               .field = field,
               .dc = field->dc ? field->dc : task->output_dc,
               .box = &box,
               .marks = marks};
  // Without a context the field's position and height stay as they were.
  if (!l.dc) return 0;
  l.text = text;
  l.end = text + strnlen(text, longest_line);
  l.one_colour = field->field_flags & field_flag::highlight &&
                 !(field->field_flags2 & (field_flag2::no_highlight | field_flag2::two_state));
  l.on_paper = prints(task, l.dc);
  l.in_report = task->has(flag::report_sizes);
  l.measuring = field->measuring;
  if (task->scale_x) l.scale_x = task->scale_x;
  if (task->scale_y) l.scale_y = task->scale_y;
  l.slope = task->escapement;
  l.own = {place.font > 100 ? +font_number::as_it_is : place.font, place.font_size,
           static_cast<std::uint32_t>(place.further[field->lit]) & 0xFFFF, field->colours->text};
  if (l.own.face == font_number::as_it_is) l.own.size = task->current_font.size;
  l.now = l.own;
  l.left = box.x + !l.on_paper;
  // While measuring, x counts from 0 and the result is the bare width; otherwise it includes
  // text_x.
  if (!l.measuring) {
    l.x = l.text_x = place.text_x;
    l.drop = l.own_drop = place.text_y;
  }

  choose_letters(l);
  draw_stretch(l, text);
  // Still below 0 when no step has placed the caret, as when it stands at the end of the text.
  if (marks && marks->caret >= 0 && marks->caret_x < 0) {
    // An empty text has no run that would have aligned the row.
    if (!*text) align(l, text);  // what is typed next begins there
    marks->caret_x = l.left + l.x;
  }
  if (marks && marks->pointer_x >= 0 && marks->pointed_at < 0)
    marks->pointed_at = static_cast<int>(l.end - text);
  // The slope holds for one line; it was copied to the state at the beginning. The spacing goes
  // back to the task's as well, while face and ink stay chosen.
  task->escapement = 0;
  text_style& style = style_of(l.dc);
  style.character_extra = task->char_extra;
  style.blank_extra = style.blanks = 0;
  style.opaque = false;

  field->render_pos = static_cast<std::uint16_t>(std::clamp(l.x, 0, 0xFFFF));
  field->text_height = static_cast<std::uint16_t>(l.height);
  return l.x;
}

marked_extent draw_marked(device_context* dc, const char* text, box where, const marked_look& look) {
  const text_style before = style_of(dc);
  const colour_block colours{.fill = before.paper, .text = before.ink, .lit_text = look.emphasis};
  const line_box line{.x = static_cast<std::int16_t>(where.x),
                      .y = static_cast<std::int16_t>(where.y),
                      .width = static_cast<std::int16_t>(where.width),
                      .depth = static_cast<std::int16_t>(where.depth)};
  inp_vals field{.colours = &colours};
  marked_extent found;
  line_state l{.task = current_pws(),
               .field = &field,
               .dc = dc,
               .box = &line,
               .text = text,
               .end = text + std::strlen(text),
               .look = &look,
               .found = &found,
               .usual_letters = before.face,
               .scale_x = std::max(look.percent, 1),
               .scale_y = std::max(look.percent, 1),
               .measuring = !where.depth,
               .left = where.x};
  // Size 16 stands for the context's own letters, so they keep their height until a command
  // changes the size.
  l.now = l.own = {.face = font_number::as_it_is, .size = usual_size, .ink = before.ink};
  choose_letters(l);
  draw_stretch(l, text);
  // Puts back the whole style, face and ink included, so the caller can go on drawing as before.
  style_of(dc) = before;
  // The furthest point reached, which may lie to the right of the end if a command has moved back.
  found.width = l.furthest;
  found.end = l.x;
  return found;
}

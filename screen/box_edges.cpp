// Lines around boxes, and the small buttons of bars and lists. All is drawn, so that it's sharp in every
// size.
#include "boxes.h"
#include "global_record.h"
#include "kelhue/kelhue.h"
#include "mouse.h"
#include "screen.h"

// Draws the lines around a painted box and the small arrow buttons of scroll bars and list fields.
// The box's look bits say, side by side, which bevel and flat line it has; edge_width counts their
// lines and draw_bevel relies on that count, so the two have to agree. paint_edges puts the layers
// on in a fixed order, from the button's outline to the flat lines. The arrow painters take their
// place from the frame of the box and read the task's buttondown and reqevent to tell whether
// they're pressed.
static global_record& global = *get_global_record();

namespace {

void draw_edge(const painted_box& p, int edge, int inset, colour c) {
  const int x = p.at.x + inset, y = p.at.y + inset, width = p.at.width - 2 * inset,
            depth = p.at.depth - 2 * inset;
  const box lines[side::count] = {
      {x, y, width, 1}, {x, y + depth - 1, width, 1}, {x, y, 1, depth}, {x + width - 1, y, 1, depth}};
  if (width > 0 && depth > 0) fill_box(p.dc, lines[edge], want_brush(c));
}

// Buttons have a thin outline with soft corners, and a light line under their upper edge until they're
// pressed.
void draw_button_outline(const painted_box& p, colour outline, colour light) {
  // The light line goes first and the outline after it, then the corners are painted over. A box
  // under 8 pixels in either direction keeps square corners.
  device_context* const dc = p.dc;
  const box at = p.whole();
  const int right = at.x + at.width - 1, low = at.y + at.depth - 1;
  const struct {
    int x, y, inward, down;
  } corners[] = {{at.x, at.y, 1, 1}, {right, at.y, -1, 1}, {at.x, low, 1, -1}, {right, low, -1, -1}};
  fill_box(dc, {at.x + 1, at.y + 1, at.width - 2, 1}, find_brush(light));
  outline_box(dc, at, find_pen(outline));
  if (at.width < 8 || at.depth < 8) return;
  for (const auto& c : corners) {
    // The ground beside the button shows through; beside a thumb lies its list, under it the track.
    const colour ground =
        p.in_bar() ? plain_colour(p.colours.fill) : colour_at(dc, c.x - c.inward, c.y - c.down);
    const colour soft = mixed(ground, outline, 50);
    // The corner pixel takes the ground and its three neighbours inside the box a half mixture.
    // For a corner at 10, 10 the ground is read at 9, 9, so unless the box is in a bar, one pixel
    // around it must already hold the right picture.
    fill_box(dc, {c.x, c.y, 1, 1}, find_brush(ground));
    fill_box(dc, {c.x + c.inward, c.y, 1, 1}, find_brush(soft));
    fill_box(dc, {c.x, c.y + c.down, 1, 1}, find_brush(soft));
    fill_box(dc, {c.x + c.inward, c.y + c.down, 1, 1}, find_brush(soft));
  }
}

// One sort of bevel, with its colours named as members of colour_block, so that the same table
// serves whatever colours the box has.
struct edge_kind {
  std::uint64_t bit;
  colour colour_block::*upper_left, colour_block::*lower_right;  // null: black
  bool twice;
};
// The order is the rank: bevel_on takes the first that matches. A side that is both sunken and
// bevelled comes out sunken, so adding bevelled to a look doesn't change the bevels it already
// has.
constexpr edge_kind bevels[] = {{box_look::sunken, &colour_block::dark_40, &colour_block::light_40, true},
                                {box_look::bevelled_black, &colour_block::light_40, nullptr, true},
                                {box_look::bevelled_black_2, &colour_block::light_40, nullptr, true},
                                {box_look::bevelled, &colour_block::light_40, &colour_block::dark_40, false}};

const edge_kind* bevel_on(std::uint64_t look, int s) {
  for (const edge_kind& kind : bevels)
    if (look & box_look::edge(kind.bit, s)) return &kind;
  return nullptr;
}

// Gives 0 or 1, whichever of the three kinds are set. It serves both as a count of lines and as
// the inset at which the bevel starts.
int flat_lines(std::uint64_t look, int s) {
  return (look & box_look::edge(box_look::plain | box_look::black | box_look::white, s)) != 0;
}

// If several kinds are set on a side, white goes before black and black before the task's accent.
void draw_flat_line(const painted_box& p, int s) {
  const auto has = [&](std::uint64_t kind) { return p.look & box_look::edge(kind, s); };
  if (!flat_lines(p.look, s)) return;
  draw_edge(p, s, 0,
            has(box_look::white)   ? global.palette[tone::white]
            : has(box_look::black) ? global.palette[tone::black]
                                   : p.task->colours[task_look::line].accent);
}

void draw_bevel(const painted_box& p, int s) {
  const edge_kind* kind = bevel_on(p.look, s);
  if (!kind) return;
  const auto part = s == side::top || s == side::left ? kind->upper_left : kind->lower_right;
  // The bevel starts inside the flat line. With a flat line and a sunken side edge_width gives 3,
  // so the insets are 1 and 2; with single lines it gives 2 and just inset 1 is drawn.
  for (int inset = flat_lines(p.look, s); inset < edge_width(p.look, s); ++inset)
    draw_edge(p, s, inset, part ? p.colours.*part : global.palette[tone::black]);
}

// It lies on the frame as far as that has room: the inside belongs to the field editor.
void draw_inner_frame(const painted_box& p) {
  if (!(p.look & (box_look::inner_thick | box_look::inner_light | box_look::inner_line))) return;
  const int thick = p.look & box_look::inner_thick ? 2 : 1;
  // On a side whose frame is narrower than the line, the outline moves out just as far as the
  // frame goes. Without a frame it lies on the edge of the inside.
  const auto out = [&](int s) { return std::min(thick, p.frame[s]); };
  const box in = p.inner();
  outline_box(p.dc,
              {in.x - out(side::left), in.y - out(side::top), in.width + out(side::left) + out(side::right),
               in.depth + out(side::top) + out(side::bottom)},
              want_pen(p.look & box_look::inner_light ? p.colours.light_40 : p.colours.dark_40, thick));
}

// One that the cursor has come to has the outline of the current field.
void draw_button(const painted_box& p) {
  const colour_block& c = p.colours;
  const colour touch = p.task->colours[task_look::current_line].upper;
  const bool pressed = p.pressed();
  // The second line lies next to the outline, at the lower right, and changes to the upper left
  // when pressed. That fits the pixel that set_frames adds to the frame on those sides.
  if (p.look & box_look::twofold)
    for (const int s : {pressed ? side::top : side::bottom, pressed ? side::left : side::right})
      draw_edge(p, s, 1, mixed(c.dark_20, c.lower, 50));
  draw_button_outline(p,
                      plain_colour(pressed   ? c.dark_40
                                   : p.lit() ? touch
                                             : c.dark_30),
                      plain_colour(pressed ? c.dark_20 : c.upper));
  if (!(p.mode & paint::second_ring) || p.look & box_look::no_outline || p.task->has(flag::no_outline))
    return;
  // The ring keeps clear of the outline and the second line, which take insets 0 and 1.
  for (int s = 0; s < side::count; ++s) draw_edge(p, s, p.look & box_look::deep ? 5 : 3, touch);
}

}

// Counts the lines on one side: a sunken side with a flat line has 1 + 2 = 3, a bevelled one alone
// has 1, and a bare one 0. The flag keeps_lines overrules single_lines.
int edge_width(std::uint64_t look, int s) {
  const edge_kind* kind = bevel_on(look, s);
  const bool single = look & box_look::single_lines && !(look & box_look::keeps_lines);
  return flat_lines(look, s) + (!kind ? 0 : kind->twice && !single ? 2 : 1);
}

// Flat lines come last: a bevel that has none beside it would cut through theirs at the corners.
void paint_edges(const painted_box& p) {
  if (p.look & box_look::no_ground) return;
  if (p.look & box_look::raised) draw_button(p);
  draw_inner_frame(p);
  // Lines run the full length of a side, so a later one takes the shared corner. Bottom and right
  // come last and give the lower left and upper right corners their colour.
  for (const int s : {side::top, side::left, side::bottom, side::right}) draw_bevel(p, s);
  for (int s = 0; s < side::count; ++s) draw_flat_line(p, s);
}

// Small buttons --------------------------------------------------------------------------------------------

enum direction { up, down, left, right };

// An open arrow, in the middle of its button.
static void draw_arrow(const painted_box& p, box at, direction to, colour c) {
  // The arrow is sized by the shorter side, and 4 pixels or less hold none. A room of 20 gives
  // strokes 4.4 to either side of the middle, 2.2 before and behind it, and 2 thick; a room of 12
  // keeps the least thickness of 1.4.
  const int room = std::min(at.width, at.depth);
  if (room <= 4) return;
  const double across = room * 0.22, along = across / 2, thick = std::max(room / 10.0, 1.4);
  const double x = at.x + at.width / 2.0, y = at.y + at.depth / 2.0;
  const double towards = to == up || to == left ? -along : along;
  const auto line = [&](double from) {
    if (to == up || to == down)
      blend_line(p.dc, x + from, y - towards, x, y + towards, thick, plain_colour(c), 255);
    else
      blend_line(p.dc, x - towards, y + from, x + towards, y, thick, plain_colour(c), 255);
  };
  // The two strokes start on opposite sides and meet in the tip.
  line(-across);
  line(across);
}

// The arrows lie in the frame of the bar, so the width of its frame is also the length of the
// arrow's button.
void paint_bar_arrows(const painted_box& p) {
  const prompt_descriptor& d = p.at;
  const bool level = p.prompt.flags & prompt_flag::horizontal;
  const struct {
    box at;
    direction to;
    int event;
  } arrows[] = {{{d.x, d.y, d.width, d.frame_top}, up, bar_event::up},
                {{d.x, d.y + d.depth - d.frame_bottom, d.width, d.frame_bottom}, down, bar_event::down},
                {{d.x, d.y, d.frame_left, d.depth}, left, bar_event::left},
                {{d.x + d.width - d.frame_right, d.y, d.frame_right, d.depth}, right, bar_event::right}};
  for (const auto& arrow : arrows) {
    // A level bar has the left and right arrows, an upright one the other two.
    if ((arrow.to == left || arrow.to == right) != level) continue;
    const bool pressed = p.task->buttondown && p.task->reqevent == arrow.event;
    const colour_block& c = p.colours;
    fill_box(p.dc, arrow.at, want_brush(pressed ? c.dark_20 : mixed(c.upper, c.lower, 50)));
    draw_arrow(p, arrow.at, arrow.to, pressed ? p.colours.text : p.colours.dark_40);
  }
}

// Beside the data, where its frame is wide enough: on the right, else on the left.
box list_button_at(const prompt_entry& p, int line) {
  const prompt_descriptor& d = p.mask;
  // The least width grows with the scale, 15 at 150 percent, but doesn't go below 8.
  const int least = std::max(current_pws()->scale_x * 10 / 100, 8);
  // The right side must also be at least as wide as the left, or the left is tried. If that is too
  // narrow as well, the empty box tells the caller that there's no button.
  const bool on_right = d.frame_right >= least && d.frame_right >= d.frame_left;
  const int frame = on_right ? d.frame_right : d.frame_left;
  if (frame < least) return {};
  line_box at;
  get_display_xywd(0, 0, &d, p.lines_shown, line, &at);
  const int edge = p.group_head ? 1 : std::max<int>(d.frame_top, 1);  // stays free around the field
  // The button overlaps the data by one pixel, so that its outline closes the gap. A right frame
  // of 16 with edge 1 gives a button 16 wide that starts on the last column of the line.
  return {on_right ? at.x + at.width - 1 : d.x + edge, at.y, frame - edge + 1, at.depth};
}

void paint_list_buttons(const painted_box& p) {
  constexpr std::uint32_t both = prompt_flag::list_button | prompt_flag::opens_list;
  // A prompt that also has opens_list gets no button here, nor does a scroll bar.
  if ((p.prompt.flags & both) != prompt_flag::list_button || is_scroll_bar(p.prompt)) return;
  const bool one = p.task->has(flag::button_only) || p.mode & paint::one_line;
  if (p.prompt.group_head && !one) return;  // a list has them where the cursor is
  const colour_block& button = global.colour_blocks[look::button];
  // A single line is painted when asked for; otherwise the shown lines are gone through, with 0
  // counted as 1.
  for (int line = one ? p.line : 1; line <= (one ? p.line : std::max<int>(p.prompt.lines_shown, 1)); ++line) {
    const box at = list_button_at(p.prompt, line);
    if (!at.width) return;
    // When just the button is painted, the mode tells whether it's down. Otherwise the mouse must
    // be held, with the request for this prompt's list under way.
    const bool pressed = p.task->has(flag::button_only)
                             ? p.mode & paint::current
                             : p.task->buttondown && p.task->reqevent == field_event::open_list &&
                                   p.task->lbxprompt == p.number;
    // In a list of several lines a button at rest is a bare arrow; it gets a box when pressed or
    // painted alone.
    const bool boxed = p.prompt.lines_shown < 2 || one || pressed;
    if (boxed) {
      shade_box(p.dc, at, plain_colour(pressed ? button.lower : button.upper),
                plain_colour(pressed ? button.upper : button.lower));
      outline_box(p.dc, at, want_pen(p.lit() ? p.colours.upper : button.dark_30, 1));
    }
    draw_arrow(p, at, down, boxed ? button.text : button.dark_40);
  }
}

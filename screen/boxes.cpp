// The boxes of labels, fields and buttons: what stands behind their texts.
#include "boxes.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "kelhue/kelhue.h"
#include "painter.h"
#include "screen.h"

// Paints the box of a label, field or button together with its text. DisplayPrompt gathers what is
// asked into one painted_box, settles its colours, look and frames, and hands it to paint_box,
// which lays ground, edges, small buttons and text over each other in that order. The frames must
// be set before painting, because the inside is worked out from them. Some of the task's settings
// hold for a single call and are cleared at its end, and a box that isn't to be seen is erased
// there.
static global_record& global = *get_global_record();

bool painted_box::lit() const { return mode & paint::any_current; }
// Needs a raised look, so a current label or field that isn't raised is lit but not pressed.
bool painted_box::pressed() const { return look & box_look::raised && mode & paint::current; }
bool painted_box::in_bar() const { return is_scroll_bar(prompt); }

// A hot box always counts as seen. The unseen bits are compared as a whole, so having some of them
// isn't enough, while no_ground alone is.
bool is_unseen(std::uint64_t look) {
  return !(look & box_look::hot) &&
         ((look & box_look::unseen) == box_look::unseen || look & box_look::no_ground);
}

namespace {

// The low 16 bits of the answer hold the prompt's number. Prompt 0 is ruled out first, or it would
// match an answer of 0.
bool under_mouse(int prompt) { return prompt && static_cast<int>(is_hot_spot(nullptr) & 0xFFFF) == prompt; }

// Some looks bring their own colours.
const colour_block& colours_for(const painted_box& p, const colour_block& asked) {
  // The order matters for boxes that have several of these: a bar goes before a button and a
  // button before a hot spot.
  if (p.in_bar()) return global.colour_blocks[look::scroll_bar];
  if (p.look & box_look::raised) return global.colour_blocks[look::button];
  if (p.look & box_look::hot)
    return global.colour_blocks[under_mouse(p.number) ? look::hot_spot_2 : look::hot_spot];
  return asked;
}

// Grounds --------------------------------------------------------------------------------------------------

void tint(const painted_box& p, box where) {
  if (p.task->tint_colour) blend_box(p.dc, where, plain_colour(p.task->tint_colour), p.task->tint);
}

void fill(const painted_box& p, box where, colour c) {
  // Frames of width 0 give empty strips in paint_frame, which are dropped here.
  if (where.width <= 0 || where.depth <= 0) return;
  fill_box(p.dc, where, want_brush(c));
  tint(p, where);
}

// A hot box loses its shade while the mouse is on it, unless something else calls for one.
bool is_shaded(const painted_box& p) {
  using namespace paint;
  return p.look & (box_look::shaded | box_look::raised) ||
         p.mode & (button_shade | background_shade | veneer_shade) ||
         (p.look & box_look::hot && !under_mouse(p.number));
}

const colour_block& shade_of(const painted_box& p) {
  const auto& blocks = global.colour_blocks;
  if (p.mode & paint::background_shade) return blocks[look::patch_3d];
  if (p.mode & paint::veneer_shade) return blocks[look::label_patch];
  if (p.in_bar() || p.look & box_look::raised) return p.colours;
  return p.task->colours[p.mode & paint::current ? task_look::prompt : task_look::display];
}

void paint_shade(const painted_box& p) {
  const colour_block& shade = shade_of(p);
  const bool pressed = p.pressed();
  // Pressed, light and dark change places, so the button seems to sink.
  shade_box(p.dc, p.whole(), plain_colour(pressed ? shade.lower : shade.upper),
            plain_colour(pressed ? shade.upper : shade.lower));
  tint(p, p.whole());
  if (p.mode & paint::inner_ground) fill(p, p.inner(), p.colours.lower);
}

void paint_frame(const painted_box& p, colour c) {
  // The upper and lower strips run the full width and the others fit between them, so the inside
  // stays untouched.
  const box whole = p.whole(), inner = p.inner();
  const int below = inner.y + inner.depth, behind = inner.x + inner.width;
  fill(p, {whole.x, whole.y, whole.width, inner.y - whole.y}, c);
  fill(p, {whole.x, inner.y, inner.x - whole.x, inner.depth}, c);
  fill(p, {behind, inner.y, whole.x + whole.width - behind, inner.depth}, c);
  fill(p, {whole.x, below, whole.width, whole.y + whole.depth - below}, c);
}

void paint_inside(const painted_box& p) {
  const box inner = p.inner();
  if (p.mode & paint::frame_only || inner.width <= 0 || inner.depth <= 0) return;
  fill(p, inner, p.colours.lower);
  const bool plain = p.task->has(flag::plain_boxes) || p.task->has(flag::no_outline);
  // The line around the inside is for fields whose two colours differ; the task can turn it off.
  if (p.colours.lower == p.colours.upper || p.mode & paint::inner_ground || plain) return;
  outline_box(p.dc, inner, want_pen(p.colours.upper, 1));
}

colour darker(colour c) { return rgb(red_of(c) * 75 / 100, green_of(c) * 75 / 100, blue_of(c) * 75 / 100); }

void paint_ground(const painted_box& p) {
  // A shaded box is finished here. Without gradients it goes on below with a plain ground, and
  // replace_shade has given it edges where it needed them.
  if (is_shaded(p) && !global.no_gradient) return paint_shade(p);
  const bool dark = p.look & box_look::darker;
  const colour ground = dark ? darker(plain_colour(p.colours.fill)) : p.colours.fill;
  // Framed means that frame and inside differ, so the two are filled separately unless the whole
  // ground is wanted.
  const bool framed = dark || p.colours.lower != p.colours.fill || p.mode & paint::frame_only;
  if (p.in_bar() || !framed || p.mode & paint::whole_ground) {
    box where = p.whole();
    // paint_box lets a box with no_ground come here only if it's hot. Its ground then stays one
    // pixel inside: 38 by 18 for a box of 40 by 20.
    if (p.look & box_look::no_ground && p.look != box_look::no_ground)
      where = {where.x + 1, where.y + 1, where.width - 2, where.depth - 2};
    fill(p, where, ground);
    if (p.in_bar() || !framed) return;
  } else if (!(p.look & box_look::hot)) {
    paint_frame(p, ground);
  }
  paint_inside(p);
}

// A box that would be shaded has edges instead for those who want no shades.
void replace_shade(painted_box& p) {
  // Raised boxes are left out, as draw_button gives them an outline anyway.
  if (global.no_gradient && is_shaded(p) && !(p.look & (box_look::no_ground | box_look::raised)))
    p.look |= box_look::all_edges(box_look::bevelled);
}

// One box --------------------------------------------------------------------------------------------------

void set_frames(painted_box& p) {
  int(&f)[side::count] = p.frame;
  f[side::top] = p.at.frame_top;
  f[side::bottom] = p.at.frame_bottom;
  f[side::left] = p.at.frame_left;
  f[side::right] = p.at.frame_right;
  if (!(p.look & box_look::raised && p.look & box_look::twofold)) return;
  // Pressed, its contents move down and right.
  const bool pressed = p.pressed();
  // One pixel is added on either side, so the inside keeps its size and just moves. Frames of 4
  // become left 4 and right 5 at rest, left 5 and right 4 when pressed. With a right frame under 2
  // it doesn't move sideways.
  ++f[pressed && f[side::right] >= 2 ? side::left : side::right];
  ++f[pressed && f[side::bottom] >= 2 ? side::top : side::bottom];
}

void put_box_text(const painted_box& p, const char* text) {
  const std::uint32_t style = p.at.further[p.mode & paint::current ? 1 : 0];
  const int height = want_font(p.dc, p.colours.text, p.at.font, style, p.at.font_size, 0);
  box room = p.inner();
  if (p.mode & (paint::inner_ground | paint::one_line)) {
    line_box line;
    get_display_xywd(0, 0, &p.at, p.prompt.lines_shown, p.line, &line);
    room = {line.x, line.y, line.width, line.depth};
  }
  // The margin that centres the text in the depth is also used at the left: a room 20 deep and a
  // text 14 high give 3 for both. It's at least 1, even if the text is too high.
  const int margin = std::max((room.depth - height) / 2, 1);
  // Two signed 16-bit shifts share one number, the lower half across and the upper half down.
  // 0xFFFE0003 moves the text 3 to the right and 2 up.
  const auto scroll = static_cast<std::uint32_t>(p.at.scroll);
  put_text(p.dc, room.x + margin + static_cast<std::int16_t>(scroll),
           room.y + margin + static_cast<std::int16_t>(scroll >> 16), text);
}

void paint_box(const painted_box& p, const char* text) {
  const paint_scope together(p.dc);
  // Comes before the test for unseen boxes, so the background is laid under those too.
  if (p.task->has(flag::background_first)) fill_background(p.at.x, p.at.y, p.at.width, p.at.depth);
  if (is_unseen(p.look)) return;
  const bool with_ground = !(p.mode & paint::one_line), on_label = p.mode & paint::label;
  // A single line or a lone button is painted onto a box that already stands, so ground and edges
  // are left out.
  const bool whole = with_ground && !p.task->has(flag::button_only);
  if (whole) paint_ground(p);
  if (p.in_bar() && on_label && !p.task->has(flag::no_arrows)) paint_bar_arrows(p);
  if (whole) paint_edges(p);
  if (!on_label) paint_list_buttons(p);
  if (text && *text) put_box_text(p, text);
}

// What lies under a box that isn't seen shows in its place.
void erase(PWS* task, int prompt, bool label) {
  const flag_scope part(task, label ? flag::vanish_patch : flag::vanish_mask);
  // The state of the mouse button is put back after the call, so erasing doesn't end a press.
  const std::uint8_t held = task->buttondown;
  VanishPrompt(prompt);
  task->buttondown = held;
  if (!task->curline) task->curline = 1;
}

}

void DisplayPrompt(std::uint32_t mode, const prompt_descriptor* d, const colour_block* colours,
                   const char* text, int prompt, int line) {
  // Stands in for a number that has no entry, so that p.prompt can always be a reference.
  static const prompt_entry no_prompt{};
  PWS* const task = current_pws();
  const lock_scope hold(task->dc_lock);
  const prompt_entry* const entry = task->entry(prompt);
  const bool lit = mode & paint::any_current;
  painted_box p{.task = task,
                .dc = task->output_dc,
                .prompt = entry ? *entry : no_prompt,
                .number = prompt,
                .line = line ? line : 1,
                .at = *d,
                .colours = *colours,
                .mode = static_cast<int>(mode),
                .look = lit ? d->current_look : d->normal_look,
                .frame = {}};
  // Without a context or a size nothing is painted, but the settings below are still cleared.
  if (p.dc && d->width > 0 && d->depth > 0) {
    task->current_look = lit;
    // Needs the look and the prompt, so it can't be done before p is built.
    p.colours = colours_for(p, *colours);
    // A bar always has its inside painted.
    if (p.in_bar()) p.mode &= ~paint::frame_only;
    replace_shade(p);
    set_frames(p);
    paint_box(p, text);
  }
  // Both hold for one call; left standing, they would spoil the next box.
  task->lower(flag::button_only);
  task->tint_colour = 0;
  if (is_unseen(p.look) && entry) erase(task, prompt, mode & paint::label);
}

// The lines, boxes and pictures that a block has asked for. They stand before the text behind it.
#include <utility>

#include "kelhue/kelhue.h"
#include "renderer.h"
#include "screen/pictures.h"

static int top_of_line(const line_state& l) {
  int top = (l.has_top ? l.top : l.box->y) + l.drop;
  if (l.has(flag::report_rendering) && !l.has(flag::enlarge_current)) top -= l.own_drop;
  return top;
}

// Texts place their tick boxes and dots for a line 14 pixels deep. In one with more air around its letters,
// that band lies in the middle.
static int top_of_band(const line_state& l, int depth) {
  const int band = down(l, "14");
  if (l.on_paper || l.has_top || l.has(flag::keep_y) || l.box->depth > 2 * band) return top_of_line(l);
  return top_of_line(l) + std::max(l.box->depth - std::max(band, depth - down(l, "2")), 0) / 2;
}

static void draw_bar(const line_state& l, box where, int transparency = 0) {
  if (l.measuring) return;
  if (transparency)
    blend_box(l.dc, where, plain_colour(l.now.ink), transparency - 1);
  else
    fill_box(l.dc, where, l.look ? find_brush(plain_colour(l.now.ink)) : want_brush(l.now.ink));
}

static void draw_frame(line_state& l, const char* next) {
  frame_box f = std::exchange(l.frame, {});
  int x = l.left + l.x, y = top_of_band(l, f.depth + f.across), moves = f.width;
  if (!l.on_paper && y > top_of_line(l)) y += down(l, "1");  // a tick in it clears its lower edge
  if (f.around_text) {                                       // the edges stand beside the letters
    if (l.nested) return;
    moves = l.on_paper ? static_cast<int>(l.task->printer_x_scale * 50 / 10000) : 0;
    f.width = width_between(l, next, l.end) + moves + 2 * f.down + 2;
    x -= f.down + 1;
    y = top_of_line(l) + (l.box->depth - f.depth) / 2;
  }
  draw_bar(l, {x, y, f.width, f.across});
  draw_bar(l, {x + f.width - f.down, y, f.down, f.depth + f.across});
  draw_bar(l, {x, y + f.depth, f.width, f.across});
  draw_bar(l, {x, y, f.down, f.depth + f.across});
  l.x += moves;
}

// A picture stands in the middle of the letters beside it, unless the text tells how low. One that is deeper
// than the line hangs down from it.
static int top_of_picture(const line_state& l, int depth) {
  if (l.drop != l.own_drop) return top_of_band(l, depth);
  const int letters = top_of_letters(l);
  return std::max(letters + (l.height - depth) / 2, std::min(letters, top_of_line(l)));
}

static int draw_picture(const line_state& l, const named_picture& p) {
  char name[290];
  std::snprintf(name, sizeof name, "%s%s%s", p.name, *p.suffix ? "/" : "", p.suffix);
  if (l.has(flag::centre_pictures)) return l.measuring ? 0 : paint_bitmap(name, 0, 0, 0, 0, 0);
  picture_entry* const e = l.look || may_be_painted(name) ? find_picture(name, 1, l.on_paper) : nullptr;
  if (!e) return 0;
  picture_size size{.width = p.width, .depth = p.depth, .inches = !p.in_pixels, .on_paper = l.on_paper};
  const bool fills = p.fill_width || p.fill_depth;
  if (p.fill_width) size.width = l.box->width - 2;
  if (p.fill_depth) size.depth = l.box->depth - 2;
  if (!fills && !l.has(flag::report_rendering)) {
    size.scale_x = l.scale_x;
    size.scale_y = l.scale_y;
  }
  const picture_room room = room_for(*e, l.dc, size);
  if (l.measuring) return room.width;
  if (fills)
    paint_picture(*e, l.dc, l.box->x + 1, l.box->y + 1, room);
  else
    paint_picture(*e, l.dc, l.left + l.x, top_of_picture(l, room.depth), room);
  return room.width;
}

bool shapes_wait(const line_state& l) {
  return l.rule_across.length || l.rule_down.length || l.frame.wanted || *l.picture.name;
}

void draw_shapes(line_state& l, const char* next) {
  const int y = top_of_line(l);
  if (const line_rule r = std::exchange(l.rule_across, {}); r.length) {
    draw_bar(l, {l.left + l.x, y, r.length, r.thickness}, r.transparency);
    l.x += r.length;
  }
  if (const line_rule r = std::exchange(l.rule_down, {}); r.length) {
    draw_bar(l, {l.left + l.x, y, r.thickness, r.length}, r.transparency);
    l.x += r.thickness;
  }
  if (l.frame.wanted) draw_frame(l, next);
  if (*l.picture.name) l.x += draw_picture(l, std::exchange(l.picture, {}));
  l.furthest = std::max(l.furthest, l.x);
}

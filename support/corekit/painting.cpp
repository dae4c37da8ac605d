// What the screen libraries paint and keep of the calling task's window, under its drawing lock.
#include "corekit.h"
#include "global_record.h"
#include "platform/drawing.h"
#include "pws.h"
#include "textops/textops.h"

// Kept areas ------------------------------------------------------------------------------------------------

// The picture comes first: mem_free releases it with the block.
struct kept_area {
  picture* pixels;
  box place;
};

// Cuts the box to the window and keeps its pixels. A box at x = -10 with width 50 becomes x = 0
// with width 40, since the right edge is worked out from the uncut place. Nothing left inside
// gives null.
static saved_area* keep(device_context* dc, box wanted) {
  const device_size window = size_of(dc);
  const int left = std::max(wanted.x, 0), top = std::max(wanted.y, 0);
  const int right = std::min(wanted.x + wanted.width, window.width),
            bottom = std::min(wanted.y + wanted.depth, window.depth);
  if (right <= left || bottom <= top) return nullptr;
  const box place{left, top, right - left, bottom - top};
  picture* pixels = take_picture(dc, place);
  saved_area* area = pixels ? mem_alloc(sizeof(kept_area)) : nullptr;
  if (!area) {
    destroy_picture(pixels);
    return nullptr;
  }
  *reinterpret_cast<kept_area*>(area->data) = {pixels, place};
  // Raised once the picture is in the block, because mem_free follows the flag and destroys what
  // the first pointer names. From here on the block owns the picture.
  area->flags |= block_flag::drawing_object;
  return area;
}

// Putting back uses the place stored with the area, not the one passed in. The area is freed even
// when there is no window to paint on.
saved_area* screen_area(int op, saved_area* area, int top, int left, int width, int depth) {
  device_context* dc = current_pws()->window_dc;
  if (op == area_op::keep) return dc ? keep(dc, {left, top, width, depth}) : nullptr;
  if (!is_valid(area)) return nullptr;
  const kept_area& kept = *reinterpret_cast<kept_area*>(area->data);
  if (dc && (op == area_op::put_back || op == area_op::put_back_popup))
    put_picture(dc, kept.place, kept.pixels);
  // Last, since `kept` refers into this block.
  mem_free(area);
  return nullptr;
}

// Plain text in character cells -----------------------------------------------------------------------------

static thread_local struct { int column, row; } cell;

void text_position(int column, int row) { cell = {column, row}; }

void text_out(const char* text) {
  device_context* dc = current_pws()->output_dc;
  // Without an output the position doesn't move either.
  if (!dc) return;
  const global_record& global = *get_global_record();
  font* const face = global.terminal_font ? global.terminal_font : find_font({.fixed_pitch = true});
  const font_metrics& size = metrics_of(face);
  text_style& style = style_of(dc);
  // The style belongs to the device context, so it is saved and put back for whoever draws next.
  const text_style before = style;
  style = {.face = face, .ink = global.text_colour[0], .paper = global.text_colour[1], .opaque = true};
  const int length = text_length(text);
  // Cells become pixels by the font's measures: column 5 at an average width of 8 begins at x =
  // 40.
  put_text(dc, cell.column * size.average_width, cell.row * size.height, text, length);
  style = before;
  cell.column += length;
}

// Backgrounds and pictures ----------------------------------------------------------------------------------

void fill_background(int x, int y, int width, int depth) {
  const brush* ground = get_global_record()->background_brush;
  if (device_context* dc = current_pws()->output_dc)
    fill_box(dc, {x, y, width, depth}, ground ? ground : find_brush(rgb(255, 255, 255)));
}

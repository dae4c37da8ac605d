#include "box_look.h"
#include "prompt_entry.h"
#include "screen.h"

// Whoever paints a line of a prompt or looks what lies under the mouse asks here, so that all agree. Lines -1
// asks for the whole box of the current prompt's line, with its share of the frame.
void get_display_xywd(std::uint32_t look1, std::uint32_t look2, const prompt_descriptor* d, int lines,
                      int line, line_box* out) {
  trace_scope trace(333);
  const PWS* task = current_pws();
  const bool whole = lines == -1;
  if (whole) {
    const prompt_entry* entry = task->entry(task->curprompt);
    lines = entry ? entry->lines_shown : 1;
  }
  lines = std::max(lines, 1);
  if (line == 0 && !task->has(flag::report_sizes)) line = 1;

  const std::uint64_t looks = d->normal_look | d->current_look | look1 | look2;
  const int gap = lines == 1                         ? 0
                  : looks & box_look::two_separators ? 2
                  : looks & box_look::one_separator  ? 1
                                                     : 0;
  const int height = (d->depth - gap * (lines - 1) - d->frame_bottom - d->frame_top) / lines;
  int x = d->x + d->frame_left, width = d->width - d->frame_left - d->frame_right;
  int y = d->y + d->frame_top + (line - 1) * (gap + height), depth = height;
  if (whole) {
    x = d->x;
    width = d->width;
    if (lines == 1) {
      y = d->y;
      depth = d->depth;
    } else {
      depth = height + 1;
      if (line == lines) depth = height + d->frame_bottom + 1;
      if (line == 1) {
        y = d->y;
        depth = height + d->frame_top + 1;
      }
    }
  }
  const auto short_int = [](int v) { return static_cast<std::int16_t>(v); };
  *out = {short_int(x),  short_int(y),   short_int(width),         short_int(depth),         short_int(gap),
          d->frame_left, d->frame_right, short_int(x + width / 2), short_int(y + depth / 2), d->font_size,
          d->font};
}

// Wallpapers: the two pictures that the main program may have opened, seen through the boxes of prompts.
#include "global_record.h"
#include "kelhue/kelhue.h"
#include "platform/drawing.h"
#include "prompt_entry.h"
#include "screen.h"

static global_record& global = *get_global_record();

using image = std::shared_ptr<picture>;

// A wallpaper's file, whose file header the main program has passed over.
static image read_wallpaper(wallpaper& paper, std::uint8_t other_palette) {
  std::string bytes(paper.length, 0);
  if (disk_read(paper.file, 14, bytes.data(), bytes.size()) != static_cast<std::int64_t>(bytes.size()))
    return nullptr;
  picture* const opened = open_picture(bytes.data(), bytes.size());
  if (!opened) return nullptr;
  const image read(opened, destroy_picture);
  std::uint32_t header = 0, colours = 0;
  std::uint16_t bits = 0;
  std::memcpy(&header, bytes.data(), 4);
  std::memcpy(&bits, bytes.data() + (header == 12 ? 10 : 14), 2);
  if (header >= 36) std::memcpy(&colours, bytes.data() + 32, 4);
  if (!colours || colours > 256) colours = 256;
  if (bits == 8 && !paper.palette_value && header >= 36 && header + 4 * colours <= bytes.size()) {
    std::uint32_t table[256];
    std::memcpy(table, bytes.data() + header, 4 * colours);
    paper.palette_value = palette_from_colors(table, static_cast<int>(colours), other_palette);
  } else if (bits == 24) {
    palette_reset();
  }
  const box b = extent_of(read.get());
  paper.width = static_cast<std::uint16_t>(b.width);
  paper.height = static_cast<std::uint16_t>(b.depth);
  paper.bits = static_cast<std::uint8_t>(bits);
  return read;
}

// It lies under the whole window, tile by tile from the corner; a box shows the part behind it.
static void paint_wallpaper(int which, const prompt_descriptor& in, bool whole, bool again) {
  static image pictures[2];
  static owner_lock reading;
  wallpaper& paper = global.wallpapers[which];
  box area{in.x, in.y, in.width, in.depth};
  if (!whole)
    area = {in.x + in.frame_left, in.y + in.frame_top, in.width - in.frame_left - in.frame_right,
            in.depth - in.frame_top - in.frame_bottom};
  if (paper.file <= 0 || area.width <= 0 || area.depth <= 0) return;
  image tile;
  {
    lock_scope hold(reading);
    if (!paper.bitmap || again)
      pictures[which] = read_wallpaper(paper, global.wallpapers[!which].palette_value);
    tile = pictures[which];
    paper.bitmap = tile.get();
  }
  if (!tile) return;
  PWS* task = current_pws();
  lock_scope hold(task->dc_lock);
  clip_scope clip(task->output_dc);
  clip_to(task->output_dc, area);
  const box b = extent_of(tile.get());
  for (int y = area.y / b.depth * b.depth; y < area.y + area.depth; y += b.depth)
    for (int x = area.x / b.width * b.width; x < area.x + area.width; x += b.width)
      put_picture(task->output_dc, {x, y, b.width, b.depth}, tile.get());
}

// The first wallpaper belongs to labels, the second to data (flag 1); one stands for the other that isn't
// open. Flag 8 covers a prompt that goes, 4 and 2 read the file again.
void display_wallpaper(int prompt, int flags) {
  trace_scope trace(364);
  const PWS* task = current_pws();
  const prompt_entry* p = prompt > 0 && prompt <= most_prompts ? task->prompts[prompt - 1] : nullptr;
  if (!p || !task->output_dc) return;
  const bool again = flags & 6;
  if (flags & 8) {
    paint_wallpaper(1, p->patch, true, again);
    paint_wallpaper(1, p->mask, true, false);
    return;
  }
  int which = flags & 1;
  if (global.wallpapers[which].file <= 0) which = !which;
  paint_wallpaper(which, which ? p->mask : p->patch, false, again);
}

// How the preview looks: a row of tools, the sheets on a desk, and a line that tells where one is.
#include "key_codes.h"
#include "platform/printers.h"
#include "platform/windows.h"
#include "preview.h"
#include "report_area.h"
#include "screen/screen.h"
#include "slotio/slotio.h"

namespace {

constexpr colour white = rgb(255, 255, 255), strip = rgb(251, 252, 253), edge = rgb(205, 212, 221),
                 desk_ground = rgb(226, 231, 237), shadow = rgb(40, 52, 68), ink = rgb(28, 38, 50),
                 faint_ink = rgb(122, 134, 150), unusable_ink = rgb(186, 194, 205), accent = rgb(36, 99, 176),
                 lit_ground = rgb(228, 238, 250), pressed_ground = rgb(204, 221, 243),
                 thumb_ground = rgb(166, 177, 191), marker = rgb(255, 208, 40);

// Pixels at 100 percent.
constexpr int tools_depth = 52, status_depth = 26, bar_width = 14, sheet_gap = 18, least_thumb = 36,
              title_air = 4;
// The largest own zoom limits the fitted size alone. A zoom that was chosen is not held to it.
constexpr int screen_dots = 96, largest_own_zoom = 115;

int scaled(const preview& p, int pixels) { return pixels * p.scale / 100; }
int true_size() { return screen_dots * screen_scale() / 100; }  // pixels of an inch

// In a larger window things grow, but only half as much as it does: it is to show more of the report too.
int scale_for(const device_size& window) {
  // With a screen scale of 100, a window of 1536 by 1050 gives 150 both ways, and the result is
  // (100 + 150) / 2 = 125. The narrower direction decides, and a small window never goes below the
  // screen's own scale.
  constexpr int usual_width = 1024, usual_depth = 700;
  const int zoom = std::min(window.width * 100 / usual_width, window.depth * 100 / usual_depth);
  return std::max(screen_scale(), (screen_scale() + zoom) / 2);
}

// Paper is measured in hundredths of an inch: a width of 850 at 96 pixels per inch is 816 pixels.
int pixels_of(const preview& p, int hundredths) { return hundredths * p.per_inch / 100; }
int stride_of(const preview& p) { return pixels_of(p, p.room.length) + scaled(p, sheet_gap); }

// Texts -----------------------------------------------------------------------------------------------------

void choose(const preview& p, device_context* dc, int height, colour c, bool bold = false) {
  style_of(dc) = {.face = find_font({.height = scaled(p, height), .weight = bold ? 700 : 400}), .ink = c};
}

void put_centred(device_context* dc, const box& in, int y, const std::string& text) {
  put_text(dc, in.x + (in.width - width_of(dc, text.c_str())) / 2, y, text.c_str());
}

// Without the very corners it looks rounded.
void fill_soft(device_context* dc, box b, colour c) {
  fill_box(dc, {b.x + 2, b.y, b.width - 4, b.depth}, find_brush(c));
  fill_box(dc, {b.x + 1, b.y + 1, b.width - 2, b.depth - 2}, find_brush(c));
  fill_box(dc, {b.x, b.y + 2, b.width, b.depth - 4}, find_brush(c));
}

// Tools -----------------------------------------------------------------------------------------------------

struct tool {
  // A tool that sends is greyed when the report forbids redirection. One that ends a group is
  // followed by a wider gap with a line in it. The width is in pixels at 100 percent, and the key
  // is what tool_at gives back.
  const char *caption, *keys;
  int key, width;
  bool sends = false, ends_group = false;
};
// The order counts: the first entry is painted as the main button, and the last is pinned to the
// right edge by place_of_tool.
constexpr tool tools[] = {{"Print", "F3", key::f3, 64, true},
                          {"Printer...", "F5", key::f5, 72, false, true},
                          {"PDF", "F11", key::f11, 52, true},
                          {"Spreadsheet", "F10", key::f10, 94, true},
                          {"Document", "Shift+F10", key::shift_f1 + 9, 82, true},
                          {"Text", "F4", key::f4, 50, true},
                          {"E-mail", "Ctrl+F10", key::ctrl_f1 + 9, 64, true, true},
                          {"Find", "F6", key::f6, 50},
                          {"Next", "F7", key::f7, 50},
                          {"Previous", "F8", key::f8, 70},
                          {"Correct", "Insert", key::insert, 62, false, true},
                          {"Smaller", "-", '-', 64},
                          {"Fit", "0", '0', 40},
                          {"Larger", "+", '+', 60},
                          {"Quit", "F9", key::f9, 56}};

// The last stands at the right edge. In a narrow window those before it give way, and keep their keys.
box place_of_tool(const preview& p, const tool& wanted) {
  // Places are added up in unscaled pixels and scaled at the end, so rounding doesn't pile up.
  // Print starts at 8 and is 64 wide, so the second tool starts at 74; that one is 72 wide and
  // ends a group, so the third starts at 161.
  constexpr int margin = 8, gap = 2, group_gap = 15;
  const tool& last = std::end(tools)[-1];
  const int last_x = size_of(p.task->window_dc).width - scaled(p, margin + last.width);
  int x = margin;
  for (const tool* t = tools; t != &wanted; ++t) x += t->width + (t->ends_group ? group_gap : gap);
  // An empty box means that the tool would run into the last one. paint_tools skips it, and
  // holds() finds no point in it, so it can't be hit either.
  if (&wanted != &last && scaled(p, x + wanted.width) > last_x) return {};
  return {&wanted == &last ? last_x : scaled(p, x), scaled(p, 5), scaled(p, wanted.width),
          scaled(p, tools_depth - 11)};
}

void paint_tools(const preview& p, device_context* dc) {
  const int width = size_of(dc).width, depth = scaled(p, tools_depth);
  fill_box(dc, {0, 0, width, depth}, find_brush(strip));
  fill_box(dc, {0, depth - 1, width, 1}, find_brush(edge));
  for (const tool& t : tools) {
    const box at = place_of_tool(p, t);
    if (!at.width) continue;
    // A greyed tool gets no lit ground, but it keeps its place, and tool_at still gives its key.
    const bool usable = !t.sends || !(p.look.flags & report_flag::no_redirection), lit = t.key == p.lit_tool;
    const bool first = &t == tools && usable;
    if (first)
      fill_soft(dc, at, lit ? rgb_adjust(accent, -15) : accent);
    else if (lit && usable)
      fill_soft(dc, at, t.key == p.pressed_tool ? pressed_ground : lit_ground);
    choose(p, dc, 16, first ? white : usable ? ink : unusable_ink, first);
    put_centred(dc, at, at.y + scaled(p, 5), t.caption);
    choose(p, dc, 13, first ? pressed_ground : usable ? faint_ink : unusable_ink);
    put_centred(dc, at, at.y + scaled(p, 23), t.keys);
    if (t.ends_group)
      fill_box(dc, {at.x + at.width + scaled(p, 7), at.y + scaled(p, 6), 1, at.depth - scaled(p, 12)},
               find_brush(edge));
  }
}

// Sheets ----------------------------------------------------------------------------------------------------

// Lines and rules meet where each is a whole number of pixels.
int resolution_for(const preview& p) {
  // This is the resolution at which the widest sheet fills the desk between two gaps. A desk of
  // 1000 pixels with gaps of 18 and a sheet of 850 gives 964 * 100 / 850 = 113.
  const int fitting = (p.desk.width - 2 * scaled(p, sheet_gap)) * 100 / p.room.width;
  // The bounds are in order for std::clamp because arrange makes p.scale at least the screen's
  // scale. It must therefore be set before this is called.
  const int wanted =
      p.zoom ? true_size() * p.zoom / 100
             : std::clamp(fitting, true_size() / 2, scaled(p, screen_dots) * largest_own_zoom / 100);
  // Rounded down to a multiple of the lines per inch: 113 with 6 lines becomes 18 * 6 = 108, so a
  // line takes 18 pixels exactly. A line gets at least 2 pixels.
  return std::max(wanted / p.look.lines_per_inch, 2) * p.look.lines_per_inch;
}

// Across the paper there is no room for a whole page's lines, and it shows as it will be printed.
bool shrinks_across(const report_page& page) { return page.look.landscape && shrinks(page.look); }

// The sheets grow for a page that needs it: all that a report prints can be seen.
bool make_room(preview& p, const report_page& page) {
  // The page is measured at a fixed fine resolution, so the sheet doesn't depend on the zoom. A
  // line of 5100 dots needs 5100 * 100 / 600 = 850 hundredths of an inch. A page that is fitted to
  // its width needs nothing.
  constexpr int dots = 600, widest_sheet = 4000;
  sheet_size &sheet = p.sheets[page.look.landscape], &room = p.room;
  const sheet_size sheet_before = sheet, room_before = room;
  const context_ptr ruler(create_context(0, 0));
  set_resolution(ruler.get(), dots);
  const int needed = page.look.fit_to_page ? 0 : p.painter.widest_line(ruler.get(), page) * 100 / dots;
  // A sheet grows when the text passes its right edge, and then it gets a margin on both sides.
  // Text that merely enters the right margin changes nothing.
  const int width = needed + p.link->left_margin > sheet.width
                        ? std::min(needed + 2 * p.link->left_margin, widest_sheet)
                        : 0;
  // A page of 66 lines at 6 per inch with a top margin of 25 needs 1100 + 50 = 1150. A page that
  // shrinks across the paper asks for no length.
  const int length = shrinks_across(page)
                         ? 0
                         : page.look.page_lines * 100 / page.look.lines_per_inch + 2 * p.link->top_margin;
  // Sizes only grow here, so one page can't take back what another needed. The room covers both
  // orientations, which lets upright and landscape sheets share one stride.
  sheet = {std::max(sheet.width, width), std::max(sheet.length, length)};
  room = {std::max(room.width, sheet.width), std::max(room.length, sheet.length)};
  return sheet != sheet_before || room != room_before;
}

// Reads the pages that have come into sight. False: they need larger sheets, and all lies elsewhere.
bool read_sheets(preview& p) {
  const int first = page_at(p, p.desk.y), last = page_at(p, p.desk.y + p.desk.depth);
  // Pages out of sight are dropped together with their pictures, so memory follows what the desk
  // shows and not the length of the report.
  std::erase_if(p.drawn, [&](const auto& sheet) { return sheet.first < first || sheet.first > last; });
  bool grown = false;
  // The entry is made before the read is tried. A page that fails keeps an entry without lines per
  // inch, which paint_sheet passes over, and it isn't read again while it stays in p.drawn.
  for (int n = first; n <= last; ++n)
    if (!p.drawn.contains(n) && p.link->pages->read(n, p.drawn[n].page))
      grown |= make_room(p, p.drawn[n].page);
  if (grown) draw_anew(p);
  return !grown;
}

void paint_shadow(device_context* dc, const box& b, int spread) {
  // The strips overlap, and this makes the shadow fade. With a spread of 4, the pixel beside the
  // sheet is blended four times and the outermost once. Everything is moved down by 2, so the
  // strip below is n + 1 deep and the one above n - 2, or nothing.
  constexpr int opacity = 12;
  for (int n = 1; n <= spread; ++n) {
    const int x = b.x - n, y = b.y - n + 2, depth = b.depth + 2 * n - 1;
    for (const box side : {box{x, y, n, depth}, box{b.x + b.width, y, n, depth},
                           box{b.x, b.y + b.depth, b.width, n + 1}, box{b.x, y, b.width, std::max(n - 2, 0)}})
      blend_box(dc, side, shadow, opacity);
  }
}

void paint_sheet(preview& p, device_context* dc, int number, drawn_sheet& sheet) {
  const box at = place_of_sheet(p, number);
  if (!sheet.page.look.lines_per_inch) return;  // it couldn't be read
  const page_frame frame = frame_of(p, sheet.page);
  // The picture is kept until draw_anew or a change of pages drops it. The lit link is drawn into
  // it, so a newly lit link shows only after the picture has been dropped.
  if (!sheet.picture) {
    sheet.picture = blank_sheet(p, at.width, at.depth);
    p.painter.draw(sheet.picture.get(), sheet.page, frame, number == p.lit_page ? p.lit_link : page_link{});
  }
  paint_shadow(dc, at, scaled(p, 4));
  copy_box(dc, at, sheet.picture.get(), {0, 0, at.width, at.depth});
  if (number != p.found.page) return;
  const box match = p.painter.place_of(sheet.picture.get(), sheet.page, frame, p.found.part);
  // The found text is marked on the window and not in the picture, so the mark can move on without
  // the sheet being drawn again.
  blend_box(dc, {at.x + match.x - 2, at.y + match.y, match.width + 4, match.depth}, marker, 84);
}

// The titles of the columns stay in sight while those of the page have scrolled away.
void paint_titles(preview& p, device_context* dc) {
  // Relies on read_sheets having run first, since the page at the top of the desk is taken from
  // p.drawn.
  const int number = page_at(p, p.desk.y);
  const report_page& below = p.drawn[number].page;
  report_page titles{below.look};
  {
    // The titles are copied in a block of their own because titles_depth below takes the same
    // lock.
    const std::lock_guard hold(p.link->lock);
    titles.lines = p.link->titles;
  }
  const box sheet = place_of_sheet(p, number);
  const int rows = static_cast<int>(titles.lines.size()), air = scaled(p, title_air), depth = titles_depth(p);
  const page_frame frame = frame_of(p, below);
  // The strip appears once the page's own headings have gone up behind the place where it would
  // lie. It is left out while the top of the sheet is in sight, and when less than twice the
  // strip's depth remains of the sheet.
  const int own_bottom = sheet.y + frame.top + below.look.heading_lines * p.line_height();
  if (!rows || !below.look.lines_per_inch || sheet.y >= p.desk.y || own_bottom >= p.desk.y + depth - air ||
      sheet.y + sheet.depth < p.desk.y + 2 * depth)
    return;
  const context_ptr picture = blank_sheet(p, sheet.width, depth);
  p.painter.draw(picture.get(), titles, {frame.left, air, frame.width});
  copy_box(dc, {sheet.x, p.desk.y, sheet.width, depth}, picture.get(), {0, 0, sheet.width, depth});
  // The shadow under the strip halves with each row: 56, 28, 14 and 7 for four rows.
  for (int n = 0; n < scaled(p, 4); ++n)
    blend_box(dc, {sheet.x, p.desk.y + depth + n, sheet.width, 1}, shadow, 56 >> n);
}

void paint_bar(const preview& p, device_context* dc, const scroll_axis& axis) {
  const box thumb = axis.thumb();
  const int inset = scaled(p, 3);
  fill_box(dc, axis.track, find_brush(desk_ground));
  if (thumb.width)
    fill_soft(dc, {thumb.x + inset, thumb.y + inset, thumb.width - 2 * inset, thumb.depth - 2 * inset},
              p.dragged == &axis ? faint_ink : thumb_ground);
}

}

// Places ----------------------------------------------------------------------------------------------------

bool holds(const box& b, int x, int y) {
  // The right and lower edges don't belong to the box, so neighbours share no pixel and an empty
  // box holds none.
  return x >= b.x && x < b.x + b.width && y >= b.y && y < b.y + b.depth;
}

box scroll_axis::thumb() const {
  // Without a range there is nothing to scroll. The early return also keeps the divisions below
  // from a zero.
  if (!range()) return {};
  const bool level = track.width > track.depth;
  const int whole = level ? track.width : track.depth;
  // A track of 700 with a room of 700 in an extent of 2800 gives a thumb of 175. The lower limit
  // grows with the thickness of the bar: 36 for 14 pixels, 54 for 21. It never exceeds the track.
  const int length = std::min(std::max(static_cast<int>(whole * std::int64_t{room} / extent),
                                       least_thumb * std::min(track.width, track.depth) / bar_width),
                              whole);
  // The thumb moves over what the track leaves free, so with at equal to range() it ends flush:
  // 700 - 175 = 525.
  const int start = static_cast<int>((whole - length) * at / range());
  return level ? box{track.x + start, track.y, length, track.depth}
               : box{track.x, track.y + start, track.width, length};
}

void arrange(preview& p) {
  const device_size window = size_of(p.task->window_dc);
  // The scale comes first because the desk is measured with it, and the desk comes before
  // resolution_for, which needs its width.
  p.scale = scale_for(window);
  const int bar = scaled(p, bar_width), gap = scaled(p, sheet_gap);
  p.desk = {0, scaled(p, tools_depth), std::max(window.width - bar, 1),
            std::max(window.depth - scaled(p, tools_depth) - scaled(p, status_depth), 1)};
  // The place is kept in pages while the stride changes: 1500 pixels at a stride of 1000 is 1.5
  // pages, which at 1200 becomes 1800. On the first call the extent is zero and no stride exists
  // to divide by.
  const double pages_above = p.down.extent ? static_cast<double>(p.down.at) / p.stride : 0;
  const int width_before = static_cast<int>(p.across.extent), stride_before = p.stride;
  p.per_inch = resolution_for(p);
  p.stride = stride_of(p);
  p.across.extent = pixels_of(p, p.room.width) + 2 * gap;
  p.down.extent = std::int64_t{p.stride} * p.page_count() + gap;
  // Pictures made for another resolution no longer fit their sheets.
  if (p.across.extent != width_before || p.stride != stride_before) {
    draw_anew(p);
    p.down.at = static_cast<std::int64_t>(pages_above * p.stride);
  }
  // The room across is set first, because it decides whether a lower bar is needed. That bar takes
  // its depth from the desk, so the room downwards can be set only after it.
  p.across.room = p.desk.width;
  if (p.across.range()) p.desk.depth = std::max(p.desk.depth - bar, 1);
  p.down.room = p.desk.depth;
  p.down.track = {p.desk.width, p.desk.y, bar, p.desk.depth};
  p.across.track = {0, p.desk.y + p.desk.depth, p.desk.width, p.across.range() ? bar : 0};
  p.across.go_to(p.across.at);
  p.down.go_to(p.down.at);
}

// In the middle of its room.
box place_of_sheet(const preview& p, int page) {
  // A page that hasn't been read yet is taken to lie as the report's own look says.
  const auto shown = p.drawn.find(page);
  const page_look& look = shown == p.drawn.end() ? p.look : shown->second.page.look;
  const sheet_size& sheet = p.sheets[look.landscape];
  // Where the widest sheet has 1100 pixels and this one 850, it stands 125 further in, so narrow
  // and wide sheets share a middle line.
  const int width = pixels_of(p, sheet.width), room = pixels_of(p, p.room.width), gap = scaled(p, sheet_gap);
  const int left = p.across.range() ? gap - static_cast<int>(p.across.at) : (p.desk.width - room) / 2;
  return {left + (room - width) / 2,
          p.desk.y + gap + static_cast<int>(std::int64_t{p.stride} * page - p.down.at), width,
          pixels_of(p, sheet.length)};
}

int page_at(const preview& p, int y) {
  // The border between two pages lies in the middle of the gap between their sheets. Places above
  // the first page or below the last give the nearest page, so there must be at least one.
  const std::int64_t from_top = p.down.at + y - p.desk.y - scaled(p, sheet_gap) / 2;
  return static_cast<int>(std::clamp<std::int64_t>(from_top / p.stride, 0, p.page_count() - 1));
}

page_frame frame_of(const preview& p, const report_page& page) {
  // A width or depth of zero means that the text isn't fitted in that direction. Otherwise it is
  // what remains of the sheet between two equal margins.
  const int left = pixels_of(p, p.link->left_margin), top = pixels_of(p, p.link->top_margin);
  const sheet_size& sheet = p.sheets[page.look.landscape];
  return {left, top, page.look.fit_to_page ? pixels_of(p, sheet.width) - 2 * left : 0,
          shrinks_across(page) ? pixels_of(p, sheet.length) - 2 * top : 0};
}

int line_height_of(const preview& p, const report_page& page) {
  // 66 lines of 16 pixels need 1056. In a room of 800 each gets 800 / 66 = 12. A page without
  // lines never reaches the division.
  const int room = frame_of(p, page).depth, lines = static_cast<int>(page.lines.size());
  return room > 0 && lines * p.line_height() > room ? room / lines : p.line_height();
}

context_ptr blank_sheet(const preview& p, int width, int depth) {
  context_ptr picture(create_context(width, depth));
  set_resolution(picture.get(), p.per_inch);
  return picture;
}

void draw_anew(preview& p) {
  // The pages that were read stay; their pictures are made again when they are next painted.
  for (auto& [number, sheet] : p.drawn) sheet.picture.reset();
}

void take_sheet_size(preview& p) {
  const int width = p.link->paper_width, length = p.link->paper_length;
  // The index is the landscape flag, so the second entry is the same paper turned. Whatever
  // make_room had added is lost here, and clearing p.drawn makes read_sheets read and measure the
  // pages anew.
  p.sheets[false] = {width, length};
  p.sheets[true] = {length, width};
  p.room = p.sheets[p.look.landscape];
  p.drawn.clear();
}

int titles_depth(const preview& p) {
  // Takes the link's lock, so a caller must not hold it.
  const std::lock_guard hold(p.link->lock);
  const int rows = static_cast<int>(p.link->titles.size());
  return rows ? rows * p.line_height() + 2 * scaled(p, title_air) : 0;
}

// For a fitted report the zoom is worked out from the resolution: 108 pixels per inch on a screen
// of 96 shows as 112.
int zoom_shown(const preview& p) { return p.zoom ? p.zoom : p.per_inch * 100 / true_size(); }

int tool_at(const preview& p, int x, int y) {
  for (const tool& t : tools)
    if (holds(place_of_tool(p, t), x, y)) return t.key;
  return 0;
}

// Painting --------------------------------------------------------------------------------------------------

// The screen's prompts hold the same, for whoever reads a screen without seeing it.
void paint_status(preview& p, const std::string& status) {
  device_context* const dc = p.task->window_dc;
  const device_size window = size_of(dc);
  const box at{0, window.depth - scaled(p, status_depth), window.width, scaled(p, status_depth)};
  // A page counts as reached when its first line stands fully above the lower edge of the desk,
  // not when its sheet begins to show.
  const int margins =
      scaled(p, sheet_gap) / 2 + frame_of(p, {}).top + p.line_height();  // to a page's first line
  const std::string page = "Page " + std::to_string(page_at(p, p.desk.y + p.desk.depth - margins) + 1);
  const std::string count = std::to_string(p.page_count()), zoom = std::to_string(zoom_shown(p)) + "%";
  occ_put_text2(0, find_label("@L"), 1, (status.empty() ? page : status).c_str());
  // The prompt for the count stays empty while the report is spooling, for the number would still
  // change.
  occ_put_text2(0, find_label("@P"), 1, p.link->whole ? count.c_str() : "");

  // paint comes here with dc_lock already held, so it has to be a lock that the same thread can
  // take again.
  const lock_scope hold(p.task->dc_lock);
  const paint_scope together(dc);
  fill_box(dc, at, find_brush(strip));
  fill_box(dc, {0, at.y, at.width, 1}, find_brush(edge));
  const int y = at.y + scaled(p, 6), margin = scaled(p, 14);
  choose(p, dc, 15, ink);
  put_text(dc, margin, y, (page + " of " + count + (p.link->whole ? "" : "   Spooling")).c_str());
  put_text(dc, at.width - margin - width_of(dc, zoom.c_str()), y, zoom.c_str());
  choose(p, dc, 15, accent, true);
  put_centred(dc, at, y, status);
}

void paint(preview& p) {
  // Reading a page can enlarge the sheets, which changes the stride and with it the pages in
  // sight. So places and pages are worked out in turn until nothing grows, and this is done before
  // the lock on the window is taken.
  do arrange(p);
  while (!read_sheets(p));
  device_context* const dc = p.task->window_dc;
  const lock_scope hold(p.task->dc_lock);
  const paint_scope together(dc);
  const device_size window = size_of(dc);
  fill_box(dc, {0, p.desk.y, window.width, window.depth - p.desk.y}, find_brush(desk_ground));
  {
    const clip_scope on_desk(dc);
    clip_to(dc, p.desk);
    // The clip keeps sheets and shadows off the tools and the status line. The titles come after
    // the sheets because they lie on top of them.
    for (auto& [number, sheet] : p.drawn) paint_sheet(p, dc, number, sheet);
    paint_titles(p, dc);
  }
  paint_bar(p, dc, p.down);
  paint_bar(p, dc, p.across);
  paint_tools(p, dc);
  paint_status(p, p.status);
}

// Drawing: contexts that any thread paints into, pens, brushes, fonts, texts, clips and pictures.
//
//   device_context* dc = task->output_dc;
//   paint_scope together(dc);                                 shown at once, not piece by piece
//   fill_box(dc, {10, 10, 200, 24}, find_brush(rgb(255, 255, 255)));
//   style_of(dc).face = find_font({.face = "ARIAL", .height = 16});
//   put_text(dc, 14, 14, "Customer");
//
// A context paints on a window's picture, on a picture in memory, or on a page of a printer or PDF file: the
// same calls serve all. Lengths are pixels of the device, x to the right and y down. Of a colour, only red,
// green and blue count. Texts are Windows-1252. What lies outside the device or the clip isn't painted.
//
// One thread at a time uses a context; contexts on the same picture may be used by several at once.
#pragma once
#include "colours.h"

struct device_context;
struct pen;
struct brush;
struct font;
struct region;
struct picture;

struct box {
  int x, y, width, depth;
};

// Contexts. A window's comes from platform/windows.h, a printer's from platform/printers.h. One made here
// paints on a white picture of its own in memory; `like` gives its resolution (null: the screen's). A size of
// 0 makes one that only measures.
device_context* create_context(int width, int depth, const device_context* like = nullptr);
device_context* create_context_beside(const device_context*);  // a second one on the same picture
void destroy_context(device_context*);

struct device_size {
  int width, depth;  // what can be painted on
  int per_inch_x, per_inch_y;
};
device_size size_of(const device_context*);

// What is painted while it lives appears on the screen together. Never held across a wait.
struct paint_scope {
  explicit paint_scope(device_context*);
  ~paint_scope();
  paint_scope(const paint_scope&) = delete;
  paint_scope& operator=(const paint_scope&) = delete;
  device_context* dc;
};

// Clips. A context begins without one. clip_to narrows to a box, clip_out leaves a box out; set_clip replaces
// (null: none). clip_scope puts the clip back that it found.
region* create_region(box);
void destroy_region(region*);
void set_clip(device_context*, const region*);
region* copy_clip(const device_context*);  // null: none. The caller destroys it
void clip_to(device_context*, box);
void clip_out(device_context*, box);
box clip_bounds(const device_context*);
struct clip_scope {
  explicit clip_scope(device_context*);
  ~clip_scope();
  clip_scope(const clip_scope&) = delete;
  clip_scope& operator=(const clip_scope&) = delete;
  device_context* dc;
  region* before;
};

// Tools. They live as long as the process and belong to all threads: whoever asks for the same gets the same,
// at the cost of a look-up, and nobody frees or counts them.
pen* find_pen(colour, int width = 1);
brush* find_brush(colour);
brush* hollow_brush();                          // paints nothing
brush* hatched_brush(colour);                   // vertical lines; between them all stays as it is
brush* checked_brush(colour even, colour odd);  // pixels in turn, as on a chessboard

// Boxes and lines. A box covers exactly width x depth pixels.
void fill_box(device_context*, box, const brush*);
void outline_box(device_context*, box, const pen*);                             // inside the box
void shade_box(device_context*, box, colour top, colour bottom);
void blend_box(device_context*, box, colour, int opacity);  // 0 invisible to 255 opaque
void blend_line(device_context*, double x1, double y1, double x2, double y2, double width, colour,
                int opacity);
colour colour_at(const device_context*, int x, int y);  // white outside, and on a printer

// Fonts. Each face that texts name is stood for by one that all machines have: a sans one, a serif one for
// faces like Times, a fixed one for faces like Courier. "BARCODE UPC", "BARCODE 39", "BARCODE 128" and
// "BARCODE PDF417" draw the characters that keyin/barcodes.h makes as bars of whole dots.
struct font_request {
  const char* face = "ARIAL";
  int height = 16;     // of the whole line, from the highest to the lowest letter
  int width = 0;       // 0, or the usual 0.40 of the height: natural; else narrower or wider by as much
  int weight = 400;    // 700 bold
  int escapement = 0;  // tenths of a degree, turning left
  bool italic = false;
  bool underline = false;
  bool fixed_pitch = false;  // the fixed face, each character as wide as `width` says
  int percent_wide = 100;    // on top of `width`; bars get as many whole dots as that allows
};
font* find_font(const font_request&);
font_request request_of(const font*);   // that gives it again; null: the standard one
std::vector<std::string> font_faces();  // a name for each face that there is

struct font_metrics {
  int height, ascent, descent;  // height = ascent + descent
  int internal_leading;         // room for accents within the ascent
  int external_leading;         // gap that the face asks for between lines
  int average_width, widest;
  std::uint16_t advance[256];  // width of each character, the same in measuring, fitting, painting and caret
};
const font_metrics& metrics_of(const font*);

// Texts. The style is plain data that the caller changes and may copy and put back.
struct text_style {
  font* face = nullptr;  // null: the standard one
  colour ink = 0, paper = 0xFFFFFF;
  bool opaque = false;      // paper is painted behind the text
  int character_extra = 0;  // after each character
  int blank_extra = 0;      // spread over this many blanks
  int blanks = 0;
};
text_style& style_of(device_context*);

// The text's upper left corner is at (x, y). A length of -1 takes the text to its end.
void put_text(device_context*, int x, int y, const char* text, int length = -1);
int width_of(const device_context*, const char* text, int length = -1);
int how_many_fit(const device_context*, const char* text, int width, int length = -1);  // characters

// Pictures, and copies from one context to another. A target of another size than the source stretches.
struct copy_look {
  int opacity = 255;
  bool leave_out = false;  // pixels of the colour `left_out` aren't copied
  colour left_out = 0xFFFFFF;
};
void copy_box(device_context* to, box where, const device_context* from, box what, const copy_look& = {});

picture* create_picture(int width, int depth);                // all transparent; null without memory
picture* open_picture(const void* bytes, std::size_t count);  // a BMP (its file header may lack), JPEG, PNG
                                                              // or GIF; null when it can't be read
picture* stretch_picture(const picture*, int width, int depth);
picture* take_picture(const device_context*, box);
void put_picture(device_context*, box where, const picture*, const copy_look& = {});
box extent_of(const picture*);
std::uint32_t* pixels_of(picture*);  // 0xAARRGGBB, row after row from the top
std::string png_of(const picture*);  // as a file's bytes
void destroy_picture(picture*);

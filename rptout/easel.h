// Draws the pages of a report, the same on paper and in the preview.
//
// The renderer keeps its letters and scales in a workspace. An easel has one of its own, so that it draws on
// any thread while the task that prints goes on with its screen.
#pragma once
#include "platform/drawing.h"
#include "pws.h"
#include "screen/links.h"
#include "spool.h"

struct context_destroyer {
  void operator()(device_context* dc) const { destroy_context(dc); }
};
using context_ptr = std::unique_ptr<device_context, context_destroyer>;

// Where a page's lines go on its context, in dots.
struct page_frame {
  int left, top;
  int width = 0, depth = 0;  // that there is room for; 0: any
};

// Whether a page that is too long for its paper shrinks. Measures told in inches hold as they are, and so do
// the places of a page that may go to a printed form.
bool shrinks(const page_look&);

// A link of a page, and which of its line's it is.
struct page_link {
  int line = -1;
  text_link link;
  bool is(const page_link& other) const { return line == other.line && link.number == other.link.number; }
};

// Characters of a line, as bytes of its text.
struct line_part {
  int line = -1, from = 0, to = 0;
};

struct easel {
  easel();  // for the calling task's database
  ~easel();
  easel(const easel&) = delete;
  easel& operator=(const easel&) = delete;

  void draw(device_context*, const report_page&, page_frame, const page_link& under_mouse = {});
  page_link link_under(device_context*, const report_page&, page_frame, int x, int y);
  int widest_line(device_context*, const report_page&);
  box place_of(device_context*, const report_page&, page_frame, line_part);

  report_area* links = nullptr;  // not null: links show as such, visited ones as this area knows them
  PWS* const own;
};

// What the renderer has to know to place things as a report counts, for a device of that resolution.
void set_report_scales(PWS*, std::uint16_t report_flags, int per_inch, int chars_per_inch,
                       int lines_per_inch);

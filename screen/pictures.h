// Pictures by their names: stored ones of the databases ("checkmark"), and files ("logo.jpg").
//
// A picture is read when it is first wanted and then shared by all tasks, in each size that it is shown in.
// Entries stay for good, so that prompts can point to them; their pixels go when room is short, and come back
// when they are painted again.
#pragma once
#include "mem_block.h"
#include "platform/drawing.h"

struct picture_entry;

// Null when there is none. A name with a point, a backslash or a drive is a file: BMP, JPEG, PNG or GIF,
// where the name says or in the company's or the picture folder; else a stored picture of that name stands
// for it. Behind the name may stand "(2", its type, and "/50" or "/t=red": how much it covers in percent, or
// the colour that isn't painted. On the screen that is LtGray for a BMP file, unless told.
picture_entry* find_picture(const char* name, int type = 1, bool for_paper = false);
bool may_be_painted(const char* name);  // not a file while the task has flag::no_picture_files

// Painting on any context; paint_bitmap (screen.h) does all this with the task's own.
struct picture_size {
  int width = 0, depth = 0;  // 0 follows from the other one; both: as the picture is
  bool inches = false;       // in ten-thousandths of an inch, not pixels
  int scale_x = 100, scale_y = 100;
  bool on_paper = false;  // no zoom there
};
// In a window that is zoomed more one way than the other, a picture keeps its shape in the middle of its
// room.
struct picture_room {
  int width, depth, own_width, own_depth;
  bool on_paper;
};
picture_room room_for(const picture_entry&, const device_context*, const picture_size&);
void paint_picture(picture_entry&, device_context*, int x, int y, const picture_room&);

// Enters a picture in a database's name directory. `left_out` is the colour that isn't painted, or empty. One
// that shall stay sharp on fine screens and on paper has more pixels than it is drawn with: `density` times
// as many, across and down.
mlDMA store_picture(int db, const char* name, int type, const std::string& file_bytes,
                    const char* left_out = "", int density = 1);

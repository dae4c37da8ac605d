// Pictures by their names: stored ones of the databases ("checkmark"), and files ("logo.jpg").
//
// A picture is read when it is first wanted and then shared by all tasks, in each size that it is shown in.
// Entries stay for good, so that prompts can point to them; their pixels go when room is short, and come back
// when they are painted again.
#pragma once
#include "mem_block.h"
#include "platform/drawing.h"

struct picture_entry;

// Null when there is none. Behind the name may stand "(2", its type, and "/50" or "/t=red": how much it
// covers in percent, or the colour that isn't painted.
picture_entry* find_picture(const char* name, int type = 1);

// Enters a picture in a database's name directory. `left_out` is the colour that isn't painted, or empty. One
// that shall stay sharp on fine screens and on paper has more pixels than it is drawn with: `density` times as
// many, across and down.
mlDMA store_picture(int db, const char* name, int type, const std::string& file_bytes,
                    const char* left_out = "", int density = 1);

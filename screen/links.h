// Links in texts lead to a record or run a command (keyin/markup.md):
//
//   {{dd=NV,4711}}{Invoice 1001}                  the screen for that kind of record, with the record
//   {{ddx=JN,4711,2,7,9,March}}{Entry 12}         in database 2, with handover_args 9, 7 and a link_rest
//   {{dd=DO,AGING,LINKID=42}}{Aging}              a command (do_link_command)
//
// The kind is a screen's name. A name's address goes with NAME, or for its customer, vendor and employee with
// AR, AP and EMP; an item's with INVENTORY. In a field a link looks like the rest: {{a1,dd=AR,4711}}{Baker}
// is underlined.
//
// In fields and lists the mouse lights and follows them by itself. Whoever paints texts of his own asks
// link_at, and prints the line with hot_link set to the link's number.
#pragma once
#include <string>
#include "inp_vals.h"
#include "mem_block.h"

struct PWS;

struct text_link {
  int number = 0;        // among those of its line, from 1; 0: none
  std::string leads_to;  // "NV,4711"
};
text_link link_at(const char* text, const prompt_descriptor&, const line_box&, int x);

// The screen opens beside the calling one. A report remembers which of its links were followed.
void follow_link(const std::string& leads_to);

// What a kind of record is shown by: a sale that is a credit memo has a screen of its own.
struct destination {
  std::string screen;
  mlDMA record;
};
destination destination_of(const std::string& kind, mlDMA record);

// For the mouse: lights the link that it's on, in a line of a prompt's data (0: it's elsewhere).
text_link light_link(PWS*, int prompt, int line);

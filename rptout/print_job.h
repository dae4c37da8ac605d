// The document that a report has open on the task's printer, and small services around a report.
#pragma once
#include "mem_block.h"

struct region;

// Mode 0 opens what lacks of context, document and page; every mode works out the page's measures. A failure
// is told to the user and sets `abort`: callers test `page_started`.
void setup_printer(int mode);

// Ends the open page and the document: now it goes to the printer, or becomes the PDF file. True also when
// none was open. A failure is told and sets `abort`. Takes `print_lock`.
bool finish_document();

void end_print();   // waits for the spool thread, then finishes the document
void kill_print();  // drops the document of a report that has failed, and the cancel button
void ini_report();  // before each report

// Kind 0: dots of a character, 1: of an inch, 3: characters to the inch, else dots of a millimetre.
int get_pix_per_unit(int kind);
void get_cpi_lpi(std::uint16_t* chars_per_inch, std::uint16_t* lines_per_inch);
void set_fit_to_page(int on);

// Markup that makes a text a link to a record. `out` takes hotspot_room bytes.
constexpr int hotspot_room = 100;
void get_hotspot(char* out, mlDMA, const char* kind);
void get_hotspot_ex(char* out, mlDMA, const char* kind, int a, int b, int c);

const char* get_current_printer_name();  // of the destination; never null
region* set_clip_rgn_report();           // the inside of the current prompt; the task keeps it

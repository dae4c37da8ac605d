// Printers, and documents that are painted with the calls of platform/drawing.h.
//
//   device_context* dc = create_printer_context("office", {.copies = 2});   or create_pdf_context(file, {})
//   start_document(dc, "Invoice 1001");
//   start_page(dc);
//   put_text(dc, 300, 300, "Invoice");                                      dots from the printable corner
//   end_page(dc);
//   end_document(dc);                                                       now it goes to the printer
//   close_printer(dc);
//
// Any thread may do this, one at a time for each context. Texts are Windows-1252; lengths of paper are
// hundredths of an inch. Asking a printer may take a moment: never on the main thread. When the print service
// hangs it takes minutes, so ask print_service_answers first.
#pragma once
#include "platform/drawing.h"

// Waits for the print service as long as `go_on` gives true, which is asked now and then. False: given up.
// Where there is no print service, true comes at once, and the other calls fail at once.
bool print_service_answers(const std::function<bool()>& go_on);

struct printer_entry {
  std::string name, description;
  bool is_default;
};
std::vector<printer_entry> list_printers();  // empty where there is no print service

struct paper {
  int width = 850, length = 1100;
  int top = 0, left = 0, bottom = 0, right = 0;  // edges that the printer can't reach
};

// What a printer tells about itself.
struct printer_facts {
  paper usual;
  int per_inch = 600;              // dots
  std::vector<std::string> trays;  // as users read them
};
bool ask_printer(const char* name, printer_facts&);  // false: no such printer

bool open_printer_settings(const char* name);  // the print service's own page about it, for the user

struct printer_settings {
  int paper_width = 0, paper_length = 0;  // 0: the printer's usual paper
  bool landscape = false;
  int copies = 1;
  int quality = 0;   // 1 draft to 4 high; 0 as the printer is set
  std::string tray;  // "" as the printer is set; so is everything that isn't told here, like both sides
  int per_inch = 0;  // 0: the printer's own
};

// Null: no such printer. A PDF file appears at the end of its document, whole or not at all.
device_context* create_printer_context(const char* printer, const printer_settings&);
device_context* create_pdf_context(const char* file, const printer_settings&);
void name_pdf_file(device_context*, const char* file);        // another one, for the document that ends next
bool change_paper(device_context*, const printer_settings&);  // of a PDF file, from its next page on
paper page_of(const device_context*);                         // as it's painted: in landscape it's wide
void close_printer(device_context*);                          // a document that is open is dropped

// A page at another scale, on any context: letters and pictures are sized by this resolution from now on.
void set_resolution(device_context*, int per_inch);

// False when it couldn't be done; print_error tells why. A context serves one document after the other.
bool start_document(device_context*, const char* title);
bool start_page(device_context*);
bool end_page(device_context*);
bool end_document(device_context*);
void abort_document(device_context*);  // nothing is printed

// Bytes that go to the device as they are: what opens a cash drawer, or a label in the printer's own
// language.
bool print_raw(const char* printer, const void* bytes, std::size_t count);

// Why the last call of this thread failed.
struct print_failure {
  int number = 0;
  std::string text;
};
print_failure print_error();

// Labels for items and boxes: their formats, jobs that the marketer sends to a nursery, and the print program
// PRT202.
#pragma once
#include "exchange/exchange.h"
#include "record/record.h"

// One-of-a-kind record 8 has an item for each format. Its lines are texts with markup, in which names in
// brackets stand for what the label is about: "[NAME]", "Box [BOX] of [BOXES]". Beside each line stands the
// size of its letters, or the kind of the bar code that it becomes.
namespace label_format {
constexpr int record = 8, key = 1, title = 2, texts = 24, sizes = 25, printer = 27, last_field = 32;
}
struct label_line {
  std::string text, size;
};
std::vector<label_line> lines_of_format(const std::string& name);
void list_formats(int prompt);                               // their names drop down from it
std::string destination_of_format(const std::string& name);  // "P;ZEBRA"; "": as the station prints

// Beside an item's part numbers stand marks: which of them is the format for its boxes, or for itself. There
// may be one for each customer.
namespace label_mark {
constexpr char box[] = "BOXL", item[] = "UPCL";
}
bool has_label_mark(const record_buffer* item, const char* mark);
std::string label_of_item(const record_buffer* item, const char* mark, const std::vector<mlDMA>& firms);

// The item of each box of a document, that of box 1 first.
bool is_boxed(const record_buffer* item);
std::vector<mlDMA> boxes_in_order(const record_buffer*);
std::vector<mlDMA> boxes_in_invoice(const record_buffer*);
// An invoice has come in the place of `before`: what was scanned of boxes that hold the same still stands.
bool keep_scans(const record_buffer* before, mlDMA invoice);

// What a field of the launch screen is called in a job that travels.
struct job_field {
  const char* label;
  int sent;
  bool lines = false;
};
extern const job_field job_fields[11];

void register_prints();  // PRT202 and RECIPE

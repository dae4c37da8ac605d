// The popups that ask in the middle of a flow. Whoever opens one hands it a record and finds the answers
// there.
#pragma once
#include "modules/document/fields.h"
#include "record/record.h"

// Opens a popup over the calling task's screen, or over the main window, and returns when it has closed.
record_ptr ask_in_popup(const char* name, record_ptr asked);

namespace send_popup {  // qxf_popup_1
enum { answer = 1, notes, prints_upc_labels, prints_box_labels, label_text, summary = 20 };
constexpr char name[] = "qxf_popup_1";
constexpr char sends[] = "A", only_here[] = "P";  // answers
}
namespace steps_popup {  // qxf_popup_2: "X" for each step, from `first_step` on
enum { answer = 1, first_step, number = 20 };
constexpr char name[] = "qxf_popup_2";
}
// Flags of an order: the steps that aren't proposed again. The marketer may set them, too.
namespace printed_once {
constexpr std::uint32_t item_labels = 0x80, box_labels = 0x100, bill_of_lading = 0x200;
}
namespace labels_popup {  // qxf_popup_3 and 4: how many labels of each line, and of which format in 3
enum { answer = 1, texts, counts, formats, number = 20 };
constexpr char of_items[] = "qxf_popup_3", of_boxes[] = "qxf_popup_4";
}

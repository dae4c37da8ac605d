// What the look-ups tell about a record: in the box that follows a look-up, and as the tip of a row in a
// list. The texts have markup.
#pragma once
#include "composite_account.h"
#include "stock_entries.h"

// With the kind of a customer or vendor it tells the balance. `has_notes` may be null.
std::string name_box_text(const record_buffer* name, int kind, bool of_employee, bool* has_notes);
std::string account_box_text(const composite_account&);
std::string item_box_text(mlDMA item, const get::marks&, bool price_breaks);

namespace get {
bool has_status_letter(const record_buffer* name, const char* letter);  // of its customer record
std::string postal_code_of(const record_buffer* name);                  // "12345-6789"
std::string phone_text(const std::string& number);                      // "(319) 555-0100"
}

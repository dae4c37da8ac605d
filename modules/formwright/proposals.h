// What goes with data that was typed is proposed: how it looks, where it stands, by what the records are
// sorted, and which of them are left out.
//
// Looks and places are worked out from the report alone. After a change, whatever still stands as it would
// have been proposed for the report before (designer_state::settled) becomes what is proposed for the report
// now. What the user has typed stays. The order and the filters that were proposed are remembered instead:
// there they stand among the user's own.
#pragma once
#include "designer.h"

// Data or its looks were typed here, and what goes with them follows. What else has changed, such as a line
// that was deleted, is seen when the cursor moves on (follow_lines).
void follow_change(int prompt, int line);

// For follow_change ----------------------------------------------------------------------------------------

struct changed_place {
  int prompt = 0, line = 0;
  bool in_list(int first, int last) const { return prompt >= first && prompt <= last; }
};

// How data looks (looks.cpp)
constexpr const char* any_text = "~";
std::string usual_mask(const report_definition&, const std::string& told);
std::string usual_title(const report_definition&, const report_fields& columns, int line);
std::string usual_side(const std::string& mask);  // figures stand at the right
// Of a quotient or product; empty: it is neither.
std::string reckoned_shape(const report_definition&, const std::string& text, bool of_totals);
bool is_part_of_date(const translated&);

// Where columns stand (places.cpp). Those behind a wider one give way, with what subtotals print below them.
int end_of_item(int at, const std::string& mask);  // with the gap behind it
int length_of(const std::string& mask);            // as printed
std::string shape_in_column(const report_definition&, int line);
int free_column(const report_definition&, int line);
void make_room(report_definition&, int line, int end_before);
void close_up_column(report_definition&, const report_definition& before, int gone);

// Which records come, and in which order (selection.cpp)
void follow_selection(report_definition&, const report_definition& before, const changed_place&);
void type_over_filter(int line);  // when the user has typed data there, and nothing has followed yet
// By which group, if any, the records no longer stand together because this line of the order comes first.
std::string parted_group(const report_definition&, int line);
// A customer's invoices differ in their totals, but not in his balance.
bool differs_in_group(const data_words&, const report_fields& subtotal, const std::string& value);

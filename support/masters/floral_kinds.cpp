// What floral firms enter besides: the items' labels and pictures, and who grows them.
#include "field_words.h"
#include "links.h"
#include "tables/inventory.h"

using namespace master_words;

namespace {

// Of each part number: BOXL where it names the label of boxes, UPCL that of bouquets.
card_lines label_marks(int, const record_buffer* r) {
  const std::string marks = text_in(r, inventory::text::label_marks);
  card_lines lines;
  for (std::size_t at = 0; at < marks.size();) {
    const std::size_t end = std::min(marks.find('|', at), marks.size());
    lines.push_back(marks.substr(at, end - at));
    at = end + 1;
  }
  return lines;
}

void put_label_marks(record_buffer* r, const card_lines& lines) {
  std::string marks;
  for (const std::string& line : lines) marks += (&line == lines.data() ? "" : "|") + line;
  occ_put_text(r, inventory::text::label_marks, 0, marks.c_str());
}

// Beside each part number stand its mark and a name.
void add_labels(fields& of_item) {
  constexpr int part_numbers = 3;  // no other list of an item has this number
  std::ranges::find(of_item, std::string_view("PARTNO"), &field::label)->list = part_numbers;
  of_item.push_back(lines(derived("LABELMARK", 0, label_marks, put_label_marks), part_numbers));
  of_item.push_back(lines(link("FORNAME", inventory::value::role_names, T_NAME), part_numbers));
  of_item.push_back(lines(text("PHOTO", inventory::text::photos)));
}

std::vector<master_kind> with_labels() {
  const std::span<const master_kind> standard = standard_master_kinds();
  std::vector<master_kind> all(standard.begin(), standard.end());
  for (master_kind& kind : all)
    if (kind.table == T_ITEM) add_labels(kind.fields);
  return all;
}

}

std::span<const master_kind> floral_master_kinds() {
  static const std::vector<master_kind> all = with_labels();
  return all;
}

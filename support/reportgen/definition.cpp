/*
 * Looks up a report's fields by number and line, and turns subtotal pages and prompt codes into
 * compact text or bits and back. Lines count from 1 and the vectors beneath from 0, so text and
 * put shift by one. A packed page joins items within a field, then the fields in the order of one
 * table, which unpacking follows to put them back.
 */
#include "definition.h"
#include "bookkit/bookkit.h"
#include "textops/textops.h"

using namespace report_field;

// text returns a reference, so its answer for an absent line must outlive the call.
static const std::string no_text;

const std::string& report_fields::text(int field, int line) const {
  return line >= 1 && line <= lines(field) ? items[field][line - 1] : no_text;
}

int report_fields::number(int field, int line) const {
  constexpr std::int64_t largest = 32000;
  // Clamped while still 64 bits wide: 40000 becomes 32000, and a larger value can't wrap in the
  // cast.
  return static_cast<int>(std::clamp(num_text_to_long(text(field, line).c_str()), -largest, largest));
}

int report_fields::lines_between(int first, int last) const {
  int most = 0;
  for (int field = first; field <= last; ++field) most = std::max(most, lines(field));
  return most;
}

bool report_fields::is_empty(int field) const {
  return std::all_of(items[field].begin(), items[field].end(), [](auto& item) { return item.empty(); });
}

bool report_fields::begins(int field, char letter, int line) const {
  const std::string& item = text(field, line);
  return !item.empty() && in_capitals(item.substr(0, 1))[0] == letter;
}

void report_fields::put(int field, int line, std::string item) {
  if (line > lines(field)) items[field].resize(line);
  items[field][line - 1] = std::move(item);
}

std::string joined(const std::vector<std::string>& items, char separator) {
  std::string all;
  for (std::size_t n = 0; n < items.size(); ++n) {
    if (n) all += separator;
    all += items[n];
  }
  return all;
}

std::vector<std::string> parted(std::string_view text, char separator) {
  std::vector<std::string> items;
  if (text.empty()) return items;
  // The bound includes text.size() so that a closing separator yields an empty last item: "a,"
  // gives "a" and "".
  for (std::size_t at = 0; at <= text.size();) {
    const std::size_t end = std::min(text.find(separator, at), text.size());
    items.emplace_back(text.substr(at, end - at));
    at = end + 1;
  }
  return items;
}

// Subtotal pages -------------------------------------------------------------------------------------------

static constexpr int packed[] = {
    page_shown,         controls,   break_data, break_translation, break_operator, target_data,
    target_translation, break_link, item_row,   item_column,       item_data,      item_translation,
    item_hot_data,      item_total, item_mask,  item_hot_spot,     item_justify};
// No text holds these: '\xFE' and '\xFD' would be letters of names.
constexpr char between_fields = '\x1E', between_items = '\x1F';

std::string packed_page(const subtotal_page& page) {
  std::string all;
  for (const int field : packed) {
    // Written for empty fields too, as unpacking knows a field by its position alone.
    if (field != packed[0]) all += between_fields;
    std::string items = joined(page.items[field], between_items);
    while (items.ends_with(between_items)) items.pop_back();
    all += items;
  }
  return all;
}

subtotal_page unpacked_page(std::string_view text) {
  subtotal_page page;
  std::size_t n = 0;
  for (const std::string& items : parted(text, between_fields))
    if (n < std::size(packed)) page.items[packed[n++]] = parted(items, between_items);
  page.items[report_field::page] = page.items[page_shown];
  return page;
}

bool is_blank_page(const subtotal_page& page) {
  // A page that holds only translations, operators, links, totals or justification counts as
  // blank.
  for (const int field : {controls, break_data, target_data, item_row, item_column, item_data, item_mask})
    if (!page.is_empty(field)) return false;
  return true;
}

std::uint32_t controls_of(const subtotal_page& page) {
  return flags_from_text(page.text(report_field::controls).c_str());
}

// Launch prompts -------------------------------------------------------------------------------------------

static constexpr const char* code_names[] = {
    "IMG", "NIP", "NEC", "UCS", "ULC", "INS", "REQ", "DTE", "NRD", "YN",  "UNI", "KBL", "MSG", "EDT", "FIL",
    "NGP", "SKP", "VAN", "MUL", "TME", "DC1", "DC2", "DC3", "DC4", "DC5", "GL",  "NSH", "UCL", "DIM", "NCR"};

std::uint32_t prompt_bits(const std::string& codes) {
  std::uint32_t bits = 0;
  // A code's place in the table is its bit: REQ at 6 gives 64, DTE at 7 gives 128.
  for (std::size_t n = 0; n < std::size(code_names); ++n)
    if (codes.find(code_names[n]) != std::string::npos) bits |= 1u << n;
  return bits;
}

std::string prompt_codes(std::uint32_t bits) {
  std::string codes;
  // Codes come out in table order, so 192 gives "REQ,DTE"; bits beyond the table are dropped.
  for (std::size_t n = 0; n < std::size(code_names); ++n)
    if (bits >> n & 1) codes += (codes.empty() ? "" : ",") + std::string(code_names[n]);
  return codes;
}

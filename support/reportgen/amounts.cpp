// Amounts are whole numbers for a program, and typed with their point: beside an invoice's total 50.00 means
// 5000.
#include "generator.h"
#include "references.h"
#include "textops/textops.h"

using namespace report_field;

static int decimals_of(const std::string& shape) {
  const std::size_t point = shape.find('^');
  return point == std::string::npos ? 0 : static_cast<int>(shape.size() - point - 1);
}

std::string shape_of_data(const data_words& words, const report_definition& d, const std::string& text) {
  data_words quiet = words;
  if (const std::string shape = translate(quiet, text).mask; !shape.empty()) return shape;
  for (int n = 1; n <= d.lines(total); ++n)
    if (const std::string name = trimmed(d.text(total, n));
        is_program_name(name) && names_variable(text, name))
      return translate(quiet, d.text(data, n)).mask;
  return "";
}

std::string amount_for_program(const std::string& text, const std::string& shape) {
  const bool is_decimal = text.find('.') != std::string::npos && text_is_number(text.c_str());
  if (!is_decimal || !decimals_of(shape)) return text;
  char scaled[40];
  text_copy_max(scaled, text.c_str(), 30);
  return num_text_scale_up(scaled, decimals_of(shape), sizeof scaled - 1);
}

std::string amount_as_typed(const std::string& text, const std::string& shape) {
  const bool is_figure = text.find_first_of("0123456789") != std::string::npos &&
                         text.find_first_not_of("-0123456789.,") == std::string::npos;
  if (!is_figure || shape.find('#') == std::string::npos) return text;
  std::string amount = text;
  std::erase(amount, ',');
  if (!decimals_of(shape) || amount.find('.') != std::string::npos) return amount;
  return amount + "." + std::string(decimals_of(shape), '0');
}

static void show_point(const data_words& words, const report_definition& d, report_fields& in, int data_field,
                       int target_field) {
  for (int n = 1; n <= in.lines(target_field); ++n) {
    const std::string& told = in.text(target_field, n);
    if (told.empty() || told.find_first_not_of("-0123456789") != std::string::npos) continue;
    const int decimals = decimals_of(shape_of_data(words, d, in.text(data_field, n)));
    char amount[40];
    text_copy_max(amount, told.c_str(), 30);
    if (decimals) in.put(target_field, n, num_text_scale_down(amount, decimals, sizeof amount - 1));
  }
}

void show_amounts_with_point(report_definition& d, const data_lookup& lookup, int database) {
  const std::string file = data_lookup::plain(d.text(auto_select));
  const data_words words{lookup, database, file};
  show_point(words, d, d, filter_data, filter_target);
  for (subtotal_page& page : d.pages) show_point(words, d, page, break_data, target_data);
}

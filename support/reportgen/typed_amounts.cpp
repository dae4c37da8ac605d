// Amounts as people write them, with their point, and as programs have them: 50.00 is 5000.
#include <cmath>
#include <cstring>
#include "amounts.h"
#include "generator.h"
#include "picformat/picformat.h"
#include "scriptcomp/bindings.h"
#include "textops/textops.h"

using namespace report_field;

// Only characters count: at least one digit, and nothing but digits, minus, point and comma, so
// "-" or "12A" is no amount. A shape without '#' isn't one of figures, and nothing is an amount
// for it.
static bool is_typed_amount(const std::string& text, const std::string& shape) {
  return shape.find('#') != std::string::npos && text.find_first_of("0123456789") != std::string::npos &&
         text.find_first_not_of("-0123456789.,") == std::string::npos;
}

// The same beginning as the shape that shape_of_asked gives to a prompt with strokes in its mask.
bool is_date_shape(const std::string& shape) { return shape.starts_with("' /"); }

// "12/29" or "2026" would be a number, and come before all days. 0 asks whether there is one at all, and
// 46387 is a day as programs count them.
static bool is_part_of_day(const std::string& text) {
  // "12/29" has five characters too, so the strokes are looked for as well as the length. Text in
  // quotes never matches below, because the quotation mark is neither a digit nor a stroke.
  const bool has_strokes = text.find('/') != std::string::npos, is_counted = text.size() == 5;
  return !text.empty() && text != "0" && (has_strokes || !is_counted) &&
         text.find_first_not_of("0123456789/") == std::string::npos;
}

// Returns the message for the user, or an empty text where none of the tests objects. The tests
// run from dates to figures, and the first that fails decides.
std::string value_fault(const std::string& text, const std::string& shape) {
  // More than two characters, so that an empty pair of quotes isn't taken for a literal; it keeps
  // its quotes in value.
  const bool is_literal = text.size() > 2 && text.starts_with('"') && text.ends_with('"');
  const std::string value = is_literal ? text.substr(1, text.size() - 2) : text;
  if (is_date_shape(shape) && is_literal && !date_keyword_to_day(value.c_str()))
    return "Date error: " + value;
  // Asks about text and not value: a date in quotes was settled by the test above, and only one
  // without quotes can be refused here.
  if (is_date_shape(shape) && is_part_of_day(text))
    return "Date error: " + value + ". Write it as 12/31/2026.";
  // '#' alone isn't enough to insist on a number in quotes; the shape must also have a '^' or a
  // comma.
  const bool is_figure = shape.find_first_of("^,") != shape.npos && shape.find('#') != shape.npos;
  if (is_literal && is_figure && !text_is_number(value.c_str())) return "This is no amount: " + value;
  if (is_typed_amount(value, shape) && !commas_part_thousands(value))
    return "Decimals stand behind a point, not behind a comma: " + value;
  return "";
}

// The way back is amount_with_point. Only a number with a point is scaled: for a shape with two
// decimals 50.00 becomes 5000, but 5000 stays as it is, being taken for the program's form
// already.
std::string amount_for_program(const std::string& text, const std::string& shape) {
  const bool is_decimal = text.find('.') != std::string::npos && text_is_number(text.c_str());
  if (!is_decimal || !decimals_of(shape)) return text;
  char scaled[40];
  // The copy is held to 30 characters in a buffer of 40, which leaves room for the zeros that
  // scaling may add.
  text_copy_max(scaled, text.c_str(), 30);
  return num_text_scale_up(scaled, decimals_of(shape), sizeof scaled - 1);
}

// Enters the shape of each total under its name in capitals. Has to run before shapes are asked
// for with these words, and after any step that rewrites the formulas the shapes are taken from.
void know_totals(data_words& words, const report_definition& d) {
  const auto know = [&](const report_fields& in, int name_field, int data_field) {
    for (int n = 1; n <= in.lines(name_field); ++n)
      if (const std::string name = in_capitals(trimmed(in.text(name_field, n))); is_program_name(name))
        words.total_shapes.emplace(name, shape_of_data(words, d, in.text(data_field, n)));
  };
  // The report's own totals go in before those of its subtotal pages.
  know(d, total, data);
  for (const subtotal_page& page : d.pages) know(page, item_total, item_data);
}

// Behind its point.
static int decimals_typed(const std::string& mask) {
  // Counts each '#' from the last point on: "#,###.##" gives 2, and "#,###" gives 0 as it has no
  // point. Masks of prompts have a '.' here, where shapes of data have a '^'.
  const std::size_t point = mask.rfind('.');
  return point == std::string::npos ? 0 : static_cast<int>(std::count(mask.begin() + point, mask.end(), '#'));
}

// Changes two kinds of defaults, a date in quotes for a mask with strokes and a plain number.
// Whatever is neither comes back as it was.
std::string default_for_prompt(const std::string& text, const std::string& mask) {
  const bool is_day = text.starts_with('"') && text.find('/') != text.npos && mask.find('/') != mask.npos;
  char date[20];
  // A day of 0 means that the text was no date, and it goes on to the test for numbers.
  if (const int day = is_day ? date_keyword_to_day(text.substr(1, text.size() - 2).c_str()) : 0)
    return quoted(date_day_to_mmddyyyy(day, date));
  char number[40];
  // Text of 20 characters or more is left alone, so that the scaled number still fits into the
  // buffer of 40.
  if (text.empty() || text.size() >= sizeof number / 2 || !text_is_number(text.c_str())) return text;
  text_copy_max(number, text.c_str(), sizeof number - 1);
  const bool is_figure = mask.find('#') != mask.npos;
  // With the mask "#,###.##" a default of 5.00 becomes "500": the mask supplies the point, and the
  // digits fill it from behind. Without a '#' the number is only put in quotes.
  return quoted(is_figure ? num_text_scale_up(number, decimals_typed(mask), sizeof number - 1) : number);
}

// Gives 3 for "3 OF SCREEN", in capitals or not, and 0 for text that names no prompt. Callers use
// the 0 as their sign to leave a field alone.
int asked_prompt(const std::string& text) {
  const std::string words = in_capitals(trimmed(text));
  const std::size_t digits = words.find_first_not_of("0123456789");
  // Digits must come first and something must follow them, so both 0 and npos are ruled out before
  // the rest is compared.
  const bool is_asked = digits && digits != std::string::npos && trimmed(words.substr(digits)) == "OF SCREEN";
  return is_asked ? std::atoi(words.c_str()) : 0;
}

// A prompt that takes any text gets "$1,200.00" as people write it: as a number that would be 0, or 1 without
// the sign.
static std::string typed_amount(const std::string& typed) {
  // Trimmed first, or a blank in front would hide the dollar sign. Commas go only where they part
  // thousands: "$1,200.00" becomes "1200.00", but "1,50" keeps its comma.
  std::string amount = trimmed(typed);
  if (amount.starts_with('$')) amount.erase(0, 1);
  if (commas_part_thousands(amount)) std::erase(amount, ',');
  return amount;
}

// Makes the function known to scripts by the name that amount_from_prompt writes into a
// translation; the two have to stay the same. It is bound while the program starts, and nothing
// reads the variable.
[[maybe_unused]] static const bool typed_amount_bound = zex_bind("typed_amount", typed_amount);

// Brings what a prompt returns to the decimals of the data it is used with, by adding a factor to
// the translated formula.
std::string amount_from_prompt(const report_definition& d, const std::string& text,
                               const std::string& translation, const std::string& shape) {
  const std::string& mask = d.text(field_mask, asked_prompt(text));
  // Data with two decimals and a prompt for "#,###" miss two, which gives " * 100". A prompt with
  // three decimals has one too many, which gives " / 10.0".
  const int missing = decimals_of(shape) - decimals_typed(mask);
  if (mask.empty() || !missing) return translation;
  const std::string scale = "1" + std::string(std::abs(missing), '0');
  // A mask without '#' takes free text, so its sign and commas have to go before the script can
  // reckon with it.
  const bool is_text = mask.find('#') == std::string::npos;
  const std::string typed = is_text ? "typed_amount(" + translation + ")" : translation;
  return typed + (missing > 0 ? " * " + scale : " / " + scale + ".0");
}

// Strokes are looked for first, as they make a date of the mask. A mask without decimals gives
// "~", whether it is for whole numbers or for text.
std::string shape_of_asked(const std::string& mask) {
  if (mask.find('/') != std::string::npos) return "' /  /   '";
  const int decimals = decimals_typed(mask);
  return decimals ? shape_with(decimals) : "~";
}

void print_asked_as_typed(report_definition& d) {
  const auto settle = [&](report_fields& in, int data_field, int mask_field) {
    for (int n = 1; n <= in.lines(data_field); ++n) {
      std::string shown = in.text(mask_field, n);
      const int prompt = asked_prompt(in.text(data_field, n));
      // Only a bare "~", apart from its style, is replaced; a mask that the user chose stays.
      if (!prompt || without_style(shown) != "~") continue;
      // The "~" is the last character, so replacing just that one keeps the style in front of it.
      in.put(mask_field, n, shown.replace(shown.size() - 1, 1, shape_of_asked(d.text(field_mask, prompt))));
    }
  };
  settle(d, head_data, head_mask);
  settle(d, data, mask);
  for (subtotal_page& page : d.pages) settle(page, item_data, item_mask);
}

// Dates are typed without strokes everywhere else.
static std::string day_as_typed(const std::string& text) {
  // Six or eight digits and nothing else. 12312026 becomes 12/31/2026, while text that isn't a
  // valid day comes back unchanged.
  const bool is_whole =
      (text.size() == 6 || text.size() == 8) && text.find_first_not_of("0123456789") == std::string::npos;
  const std::uint16_t day = is_whole ? date_text_to_day(text.c_str()) : 0;
  if (!day) return text;
  char date[20];
  const std::string digits = date_day_to_mmddyyyy(day, date);
  return digits.substr(0, 2) + "/" + digits.substr(2, 2) + "/" + digits.substr(4);
}

// Puts a date or an amount into the form in which it is shown again. With two decimals "$1,200"
// becomes 1200.00; 5.5 has its point and gets no zeros, and "1,50" stays for value_fault to
// report.
std::string amount_as_typed(const std::string& text, const std::string& shape) {
  if (is_date_shape(shape)) return day_as_typed(text);
  // The sign is dropped only where an amount follows, so other text that begins with a dollar
  // keeps it.
  if (text.starts_with('$') && is_typed_amount(text.substr(1), shape))
    return amount_as_typed(text.substr(1), shape);
  if (!is_typed_amount(text, shape) || !commas_part_thousands(text)) return text;
  std::string amount = text;
  std::erase(amount, ',');
  if (!decimals_of(shape) || amount.find('.') != std::string::npos) return amount;
  return amount + "." + std::string(decimals_of(shape), '0');
}

void complete_typed_amounts(report_definition& d, const data_lookup& lookup, int database) {
  data_words words{lookup, database, data_lookup::plain(d.text(auto_select))};
  // The totals must be known before the shapes below are asked for, as filters and breaks may
  // compare with them.
  know_totals(words, d);
  const auto complete = [&](report_fields& in, int data_field, int target_field) {
    for (int n = 1; n <= in.lines(target_field); ++n)
      if (const std::string told = in.text(target_field, n); !told.empty())
        in.put(target_field, n, amount_as_typed(told, shape_of_typed(words, d, in.text(data_field, n))));
  };
  complete(d, filter_data, filter_target);
  for (subtotal_page& page : d.pages) complete(page, break_data, target_data);
}

// Reports of older versions --------------------------------------------------------------------------------

static std::string amount_with_point(const std::string& told, const std::string& shape) {
  // The opposite of amount_for_program: 5000 becomes 50.00 for a shape with two decimals. A point,
  // a comma or a letter in the text leaves it alone, so an amount that has its point isn't scaled
  // again.
  const int decimals = decimals_of(shape);
  if (!decimals || told.find_first_not_of("-0123456789") != std::string::npos) return told;
  char amount[40];
  text_copy_max(amount, told.c_str(), 30);
  return num_text_scale_down(amount, decimals, sizeof amount - 1);
}

// Up to version 11, "0.95" was how a margin of 95 percent was told.
static void show_point(const data_words& words, const report_definition& d, report_fields& in, int data_field,
                       int target_field) {
  const bool is_old = program_version(joined(d.items[listing], '\n')) < 12;
  for (int n = 1; n <= in.lines(target_field); ++n) {
    const std::string &compared = in.text(data_field, n), &target = in.text(target_field, n);
    if (target.empty()) continue;
    // Old targets take two steps, as the two shapes may differ. With four decimals in the data and
    // two as typed, 0.95 becomes 9500 and then 95.00.
    const std::string told = is_old ? amount_for_program(target, shape_of_data(words, d, compared)) : target;
    in.put(target_field, n, amount_with_point(told, shape_of_typed(words, d, compared)));
  }
}

// "IF TOTAL OF NV > 50000 DATA = 1"
static void show_points_within(const data_words& words, report_fields& in) {
  for (const int field : {head_data, data, filter_data, break_data, item_data})
    for (std::string& text : in.items[field]) text = with_amounts_changed(words, text, amount_with_point);
}

// STOCK OF LOT / 100: data, a total or a sum of them, and nothing else but numbers.
static bool is_part_of_data(const data_words& words, const report_definition& d, const std::string& told,
                            const std::string& shape) {
  // Tells whether a formula is one piece of data, changed by nothing but numbers, so that a factor
  // at its end can be a mere scale.
  constexpr const char* of_numbers = "0123456789.*/ ";
  std::string text = mark_references(words, told), numbers = text;
  for (const std::string& name : names_of_totals(d)) {
    numbers = with_variable(numbers, name, "");
    // Totals are marked like references to data, so that references_in finds both. In numbers they
    // are taken out instead, to see whether anything but figures is left.
    text = with_variable(text, name, "$" + name + "$");
  }
  if (shape.find('^') == std::string::npos) return false;
  if (numbers.find_first_not_of(of_numbers) == std::string::npos) return true;  // SHARE * 100 / SALES
  int data_factors = 0;
  for (std::string factor : parts_of(text, "*/")) {
    const std::vector<std::string> named = references_in(factor);
    for (const std::string& data : named) factor.erase(factor.find(data), data.size());
    data_factors += !named.empty();
    // A factor with data may keep only signs, brackets and blanks once its names are gone; one
    // without data must be a number.
    if (factor.find_first_not_of(named.empty() ? of_numbers : "*+-() ") != std::string::npos) return false;
  }
  // STOCK OF LOT / 100 has one factor with data and passes. Two such factors multiplied make a new
  // amount, whose last factor says nothing about decimals.
  return data_factors == 1 && parts_of(text, "+-").size() == 1;
}

// Up to version 30, UNIT PRICE OF NV / 100 as "#,###^##" was the price itself: its user had taken away the
// two decimals that the mask hasn't.
static std::string without_scale(const data_words& words, const report_definition& d, const std::string& text,
                                 const std::string& shape) {
  const std::size_t sign = text.find_last_of("*/");
  if (sign == std::string::npos || !is_part_of_data(words, d, text, shape)) return text;
  const std::string factor = trimmed(text.substr(sign + 1)), scaled = trimmed(text.substr(0, sign));
  // How many decimals the mask has beyond those of the formula without its last factor. Four
  // reckoned and two in the mask give -2, which is just what "/ 100" takes away, so that factor is
  // dropped.
  const int more = decimals_of(shape) - decimals_reckoned(words, d, scaled);
  const double number = text[sign] == '*' ? std::atof(factor.c_str()) : 1 / std::atof(factor.c_str());
  // Compared with a tolerance, since 1 / 100 isn't exact in binary. A factor that changes the
  // amount by anything else is a real part of the formula and stays.
  return is_scale(factor) && std::abs(number / std::pow(10, more) - 1) < 1e-9 ? scaled : text;
}

static void drop_scales(const data_words& words, report_definition& d) {
  // Each formula is judged by the report as it was, so the outcome doesn't depend on which columns
  // have already been changed.
  const report_definition told = d;
  const auto drop = [&](report_fields& in, int data_field, int mask_field) {
    for (int n = 1; n <= in.lines(data_field); ++n)
      in.put(data_field, n, without_scale(words, told, in.text(data_field, n), in.text(mask_field, n)));
  };
  drop(d, data, mask);
  for (subtotal_page& page : d.pages) drop(page, item_data, item_mask);
}

// Up to version 60, 500 was how a prompt for amounts was told to begin with 5.00.
static void show_points_of_defaults(report_definition& d) {
  // Shapes come from the prompt's own mask, as a default has no data to take them from. Empty
  // defaults stay empty.
  for (int n = 1; n <= d.lines(default_data); ++n)
    if (const std::string& told = d.text(default_data, n); !told.empty())
      d.put(default_data, n, amount_with_point(told, shape_of_asked(d.text(field_mask, n))));
}

// Each step is tied to the version that the listing tells, so that newer reports skip the
// conversions they don't need.
void show_amounts_with_point(report_definition& d, const data_lookup& lookup, int database) {
  const std::string file = data_lookup::plain(d.text(auto_select));
  const int version = program_version(joined(d.items[listing], '\n'));
  data_words words{lookup, database, file};
  // Before know_totals, which takes shapes from these formulas: the other way round it would keep
  // the shapes of formulas that still have their scale.
  if (version < 31) drop_scales(words, d);
  if (version < 61) show_points_of_defaults(d);
  know_totals(words, d);
  show_point(words, d, d, filter_data, filter_target);
  show_points_within(words, d);
  for (subtotal_page& page : d.pages) {
    // Targets go first, while the data they are compared with still reads as it did; the next call
    // may rewrite amounts within it.
    show_point(words, d, page, break_data, target_data);
    show_points_within(words, page);
  }
}

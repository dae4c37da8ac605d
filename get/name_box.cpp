// What the box tells about a name.
#include "bookkit/bookkit.h"
#include "boxes.h"
#include "common.h"
#include "scriptcomp/bindings.h"
#include "tables/ap.h"
#include "tables/ar.h"
#include "tables/emp.h"
#include "tables/name.h"

using namespace get;

// True of an empty text too, so callers check the length themselves.
static bool only_digits(const std::string& text) {
  return text.find_first_not_of("0123456789") == std::string::npos;
}

// The status is held as bits and is spelled out as letters for the comparison; in seed mode the
// letters come from a text of the customer record instead.
bool get::has_status_letter(const record_buffer* name, const char* letter) {
  constexpr int seed_status = 63;
  const record_ptr customer = read(T_CUSTOMER, occ_value(name, name::value::customer, 1));
  char letters[64];
  flags_to_text(static_cast<std::uint32_t>(fixed_int(customer.get(), ar::fixed::status)), letters);
  return list_shares_item(seed_mode() ? occ_text(customer.get(), seed_status, 1) : letters, letter);
}

std::string get::postal_code_of(const record_buffer* name) {
  std::string code = trimmed(text_in(name, name::text::postal_code));
  // "123456789" becomes "12345-6789"; five digits, or a code that has a dash or letters, stay as
  // they are.
  if (code.size() > 5 && only_digits(code)) code.insert(5, "-");
  return code;
}

// A number that was typed with signs of its own, or isn't of this country, stays as it is.
std::string get::phone_text(const std::string& number) {
  constexpr std::size_t local = 7, with_area = 10;
  if (!only_digits(number) || (number.size() != local && number.size() != with_area)) return number;
  // Either 3 or 0: "5551234567" becomes "(555) 123-4567", and "1234567" becomes "123-4567".
  const std::size_t area = number.size() - local;
  return (area ? "(" + number.substr(0, area) + ") " : "") + number.substr(area, 3) + '-' +
         number.substr(area + 3);
}

// For reports.
static std::string phone_for_program(const std::string& number) {
  return get::phone_text(trimmed(number));
}
// Nothing reads the variable: its initialisation is what binds the function to this name.
[[maybe_unused]] static const bool bound = zex_bind("phone_text", phone_for_program);

namespace {

const std::string next_line = line_break, next_section = next_line + "[line]" + next_line;

std::string address_lines(const record_buffer* r) {
  std::string text = "{{c=blue,a=0,s=16}}" + text_in(r, name::text::name, 1);
  if (const std::string second = text_in(r, name::text::name, 2); !second.empty()) text += ", " + second;
  text += "{{a=}}";
  for (const int n : {1, 2})
    if (const std::string line = text_in(r, name::text::address, n); !line.empty()) text += next_line + line;
  // State and postal code share the city's line, so without a city neither appears.
  if (const std::string city = text_in(r, name::text::city); !city.empty())
    text += next_line + city + ", " + cut(text_in(r, name::text::state), 2) + " " + postal_code_of(r);
  return text;
}

// The first phone opens a section and is labelled "Phone" when it has no kind; the second goes on
// a new line, bare if it has none. Without a number there is no line.
std::string phone_line(const record_buffer* r, int n) {
  const std::string number = trimmed(text_in(r, name::text::phones, n));
  if (number.empty()) return "";
  std::string label = trimmed(text_in(r, name::text::phone_kinds, n));
  if (label.empty() && n == 1) label = "Phone";
  return (n == 1 ? next_section : next_line) + (label.empty() ? "" : label + ": ") + phone_text(number);
}

// The first note that isn't empty opens the section, whatever its place, so gaps leave no blank
// lines.
std::string note_lines(const record_buffer* r, int field, int most) {
  std::string text;
  for (int n = 1; n <= most; ++n)
    if (const std::string note = text_in(r, field, n); !note.empty())
      text += (text.empty() ? next_section : next_line) + "{{c=green}}" + note;
  return text;
}

// Only the end of the number is shown: whoever looks over the clerk's shoulder sees this box.
std::string employee_lines(const record_buffer* name) {
  const record_ptr r = read(T_EMPLOYEE, occ_value(name, name::value::employee, 1));
  const std::string number = text_in(r, emp::text::security_number);
  constexpr std::size_t shown = 4;
  // A number of fewer than four characters is left out whole: size() - shown would wrap around and
  // substr would throw.
  return (number.size() < shown ? "" : "    SS No.: xxx-xx-" + number.substr(number.size() - shown)) +
         note_lines(r.get(), emp::text::notes, 2);
}

// Empty when the task hides amounts, which differs from a balance of 0: that gets a text of its
// own.
std::string balance_line(amount balance) {
  if (current_pws()->has(flag::hide_amounts)) return "";
  return next_line + "{{c=ired}}" +
         (balance ? "Current balance is " + trimmed(pictured("$$##,###,###^##-", balance))
                  : "[ No current balance ]");
}

// Credit limit and discount are kept as texts, so an empty one drops its line while a typed "0"
// still shows.
std::string customer_lines(const record_buffer* name) {
  const record_ptr r = read(T_CUSTOMER, occ_value(name, name::value::customer, 1));
  if (!r) return "";
  std::string text = next_line + "{{c=}}Price code: " + text_in(r, ar::text::price_code) +
                     balance_line(fixed_int(r.get(), ar::fixed::balance));
  if (const std::string limit = text_in(r, ar::text::credit_limit); !limit.empty())
    text += next_line + "Credit limit is " + trimmed(pictured("$$##,###,###^##", limit));
  if (const std::string discount = text_in(r, ar::text::discount); !discount.empty())
    text += next_line + "Blanket discount is " + trimmed(pictured("###^####%", discount));
  if (has_status_letter(name, "0")) text += next_line + "{*** Customer is Inactive ***}";
  return text;
}

std::string vendor_lines(const record_buffer* name) {
  const record_ptr r = read(T_VENDOR, occ_value(name, name::value::vendor, 1));
  // Negated: -500 in the vendor's record shows as 500, whereas a customer's balance keeps its
  // sign.
  return r ? next_line + "{{c=}}Price code: " + balance_line(-fixed_int(r.get(), ap::fixed::balance)) : "";
}

}

// has_notes may be null. It tells of the name's own notes alone, not of an employee's, and the
// look-up uses it to decide whether the box waits for an answer. With of_employee the second phone
// gives way to the employee's lines.
std::string name_box_text(const record_buffer* r, int kind, bool of_employee, bool* has_notes) {
  const std::string notes = note_lines(r, name::text::notes, 4);
  if (has_notes) *has_notes = !notes.empty();
  std::string text = address_lines(r) + phone_line(r, 1);
  text += (of_employee ? employee_lines(r) : phone_line(r, 2)) + notes;
  if (kind == name_kind::customer) text += customer_lines(r);
  if (kind == name_kind::vendor) text += vendor_lines(r);
  return text;
}

/*
 * Measures, shortens and paints the text of one cell, and turns it into a key by which rows can be
 * compared. Measuring and drawing both go through put_cell, so a width from cell_width holds for
 * what paint_cell draws later, as long as the context has the same face. paint_cell measures
 * first, cuts what is too wide, and only then sets the ink and draws.
 */
#include "list_cells.h"

#include "alerts/alerts.h"
#include "global_record.h"
#include "keyin/markup.h"
#include "platform/code_page.h"

namespace {

constexpr char ellipsis[] = "\x85";

// `at` is left on the `#`, so a backslash that stood before the erased one isn't looked at again.
std::string unescaped(std::string text) {
  for (std::size_t at = 0; (at = text.find("\\#", at)) != std::string::npos;) text.erase(at, 1);
  return text;
}

// A tick alone is drawn in the row's ink, so that it shows on the bar too.
bool is_checked(const std::string& cell) {
  return cell.find("b=checkmark") != std::string::npos && as_plain_text(cell.c_str()).empty();
}

// Gives the width; a box without depth only measures. Places in the text grow with the letters.
int put_cell(device_context* dc, const std::string& text, box in) {
  const int height = metrics_of(style_of(dc).face).height;
  if (text.find_first_of("{[") != std::string::npos) {
    const colour emphasis = get_global_record()->palette[tone::blue];
    return draw_marked(dc, text.c_str(), in, {height * 100 / 14, emphasis, emphasis}).width;
  }
  if (in.depth) put_text(dc, in.x, in.y + (in.depth - height) / 2, text.c_str());
  return width_of(dc, text.c_str());
}

// Of its commands only those at its beginning stay.
std::string shortened(device_context* dc, const std::string& cell, int width) {
  // Commands further on are dropped with the rest of the markup, as a cut could fall inside one.
  // The dots are measured behind the first command because they are drawn behind it.
  const std::size_t close = cell.starts_with("{{") ? cell.find("}}") : std::string::npos;
  const std::string first = close == std::string::npos ? "" : cell.substr(0, close + 2);
  const std::string text = as_plain_text(cell.c_str());
  const int room = width - put_cell(dc, first + ellipsis, {});
  return first + text.substr(0, how_many_fit(dc, text.c_str(), room)) + ellipsis;
}

// Amounts below 0 stand in angle brackets; the digits of all stay in line.
int room_behind(device_context* dc, const std::string& text, std::uint32_t format) {
  return format & pick_format::on_point && !text.ends_with('>') ? width_of(dc, ">") : 0;
}

void paint_check(device_context* dc, box in, colour ink) {
  const double unit = in.depth / 22.0, x = in.x + in.width / 2.0, y = in.y + in.depth / 2.0;
  blend_line(dc, x - 5 * unit, y, x - 2 * unit, y + 4 * unit, 2 * unit, ink, 255);
  blend_line(dc, x - 2 * unit, y + 4 * unit, x + 5 * unit, y - 4 * unit, 2 * unit, ink, 255);
}

}

std::string cell_text(const std::string& cell) { return unescaped(as_plain_text(cell.c_str())); }

int cell_width(device_context* dc, const std::string& cell, std::uint32_t format) {
  return put_cell(dc, unescaped(cell), {}) + room_behind(dc, cell_text(cell), format);
}

void paint_cell(device_context* dc, box in, const std::string& cell, std::uint32_t format, colour ink) {
  if (is_checked(cell)) return paint_check(dc, in, ink);
  std::string text = unescaped(cell);
  if (put_cell(dc, text, {}) > in.width) text = shortened(dc, text, in.width);
  const int free = std::max(in.width - cell_width(dc, text, format), 0);
  // In a box 100 wide a text of 40 begins 60 in as a figure, 30 in when centred, and otherwise at
  // the left edge.
  const int x = in.x + (is_figure(format) ? free : format & pick_format::centred ? free / 2 : 0);
  style_of(dc).ink = ink;
  put_cell(dc, text, {x, in.y, 0, in.depth});
}

std::pair<double, std::string> order_of(const std::string& cell, std::uint32_t format) {
  std::string plain = cell_text(cell);
  if (format & pick_format::date) {
    std::erase_if(plain, [](char c) { return c < '0' || c > '9'; });
    if (plain.size() < 6) return {0, ""};
    // 03/07/24 is 030724 by now: the year 24 gives 2024 and the whole 20240307, while a year 87
    // would give 1987.
    std::string year = plain.substr(4);
    if (year.size() == 2) year.insert(0, year < "50" ? "20" : "19");
    return {0, year + plain.substr(0, 4)};
  }
  for (char& c : plain) c = static_cast<char>(upper_case[c]);
  // A cell with letters in a column of numbers is compared as text. Its number is 0, so it comes
  // after the negative amounts and before the positive ones.
  const bool lettered = std::ranges::any_of(plain, [](char c) { return c >= 'A' && c <= 'Z'; });
  if (format & (pick_format::number | pick_format::money) && !lettered) {
    // <1,250.00> becomes -1250.00. strtod doesn't read a minus that stands behind, as in 1250.00-,
    // so `behind` turns the sign.
    std::ranges::replace(plain, '<', '-');
    std::erase_if(plain, [](char c) { return (c < '0' || c > '9') && c != '.' && c != '-'; });
    const bool behind = !plain.empty() && plain.back() == '-';
    const double value = std::strtod(plain.c_str(), nullptr);
    return {behind ? -value : value, ""};
  }
  return {0, plain};
}

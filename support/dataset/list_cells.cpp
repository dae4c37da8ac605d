#include "list_cells.h"

#include "alerts/alerts.h"
#include "alerts/box_lines.h"
#include "platform/code_page.h"

namespace {

constexpr char ellipsis[] = "\x85";

// The value of the cell's first command with this name: "c=".
std::string told(const std::string& cell, const char* command) {
  if (!cell.starts_with("{{")) return "";
  const std::string block = ',' + cell.substr(2, cell.find("}}") - 2) + ',';
  const std::size_t at = block.find(std::string(",") + command);
  if (at == std::string::npos) return "";
  const std::size_t value = at + 1 + std::strlen(command);
  const std::size_t end = block.compare(value, 4, "rgb(") ? value : block.find(')', value);
  return block.substr(value, block.find(',', end) - value);
}

bool is_checked(const std::string& cell) { return told(cell, "b=").starts_with("checkmark"); }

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

std::string cell_text(const std::string& cell) {
  std::string text = as_plain_text(cell.c_str());
  for (std::size_t at = 0; (at = text.find("\\#", at)) != std::string::npos;) text.erase(at, 1);
  return text;
}

int cell_width(device_context* dc, const std::string& cell, std::uint32_t format) {
  const std::string text = cell_text(cell);
  return width_of(dc, text.c_str()) + room_behind(dc, text, format);
}

void paint_cell(device_context* dc, box in, const std::string& cell, std::uint32_t format, colour ink) {
  if (is_checked(cell)) return paint_check(dc, in, ink);
  std::string text = cell_text(cell);
  if (width_of(dc, text.c_str()) > in.width)
    text = text.substr(0, how_many_fit(dc, text.c_str(), in.width - width_of(dc, ellipsis))) + ellipsis;
  const int free = std::max(in.width - width_of(dc, text.c_str()) - room_behind(dc, text, format), 0);
  const int x = in.x + (is_figure(format) ? free : format & pick_format::centred ? free / 2 : 0);
  style_of(dc).ink = ink_named(told(cell, "c="), ink);
  put_text(dc, x, in.y + (in.depth - metrics_of(style_of(dc).face).height) / 2, text.c_str());
}

std::pair<double, std::string> order_of(const std::string& cell, std::uint32_t format) {
  std::string plain = cell_text(cell);
  if (format & pick_format::date) {
    std::erase_if(plain, [](char c) { return c < '0' || c > '9'; });
    if (plain.size() < 6) return {0, ""};
    std::string year = plain.substr(4);
    if (year.size() == 2) year.insert(0, year < "50" ? "20" : "19");
    return {0, year + plain.substr(0, 4)};
  }
  for (char& c : plain) c = static_cast<char>(upper_case[c]);
  const bool lettered = std::ranges::any_of(plain, [](char c) { return c >= 'A' && c <= 'Z'; });
  if (format & (pick_format::number | pick_format::money) && !lettered) {
    std::ranges::replace(plain, '<', '-');
    std::erase_if(plain, [](char c) { return (c < '0' || c > '9') && c != '.' && c != '-'; });
    const bool behind = !plain.empty() && plain.back() == '-';
    const double value = std::strtod(plain.c_str(), nullptr);
    return {behind ? -value : value, ""};
  }
  return {0, plain};
}

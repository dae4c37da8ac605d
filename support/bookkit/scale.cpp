// The weighing scale at a serial port of the station. Scales send lines such as "ST,GS,+  12.34 lb".
#include "bookkit.h"
#include "fixed_amount.h"
#include "platform/programs.h"
#include "platform/threads.h"
#include "textops/textops.h"

namespace {

constexpr int longest_wait = 2000, longest_weight = 19;
constexpr char digits[] = "0123456789";

// A scale that sends all the time may be in the middle of a line, whose rest would be another weight.
std::string read_line(serial_port* port) {
  constexpr int under_way = 30;  // ms
  const std::uint32_t start = clock_ms();
  const auto ends_line = [](char c) { return c == '\r' || c == '\n'; };
  char c;
  bool whole = serial_read(port, &c, 1, under_way) != 1 || ends_line(c);
  for (std::string line;;) {
    const int left = longest_wait - static_cast<int>(clock_ms() - start);
    if (left <= 0 || serial_read(port, &c, 1, left) != 1) return {};
    if (ends_line(c) && !line.empty()) return line;
    if (ends_line(c))
      whole = true;
    else if (whole)
      line += c;
  }
}

// "US" unstable and "OL" overloaded stand in front, '?' or an "M" for motion behind.
bool is_steady(const std::string& line, std::size_t number, std::size_t end) {
  const std::string before = line.substr(0, number), behind = line.substr(end) + ' ';
  return before.find("US") == std::string::npos && before.find("OL") == std::string::npos &&
         line.find('?') == std::string::npos && behind.find(" M ") == std::string::npos;
}

bool read_weight(const std::string& line, char* weight, char* unit) {
  std::size_t from = line.find_first_of(digits);
  if (from == std::string::npos) return false;
  if (from && line[from - 1] == '.') --from;
  const std::size_t to = std::min(line.find_first_not_of("0123456789.", from), line.size());
  const bool negative = line.rfind('-', from) != std::string::npos;
  const std::string number = (negative ? "-" : "") + line.substr(from, to - from);
  if (number.size() > longest_weight - quantity_decimals || !text_is_number(number.c_str()) ||
      !is_steady(line, from, to))
    return false;
  num_text_scale_up(text_copy_max(weight, number.c_str(), longest_weight), quantity_decimals, longest_weight);
  std::sscanf(line.c_str() + to, " %9[A-Za-z]", unit);
  return true;
}

}

int scale_weight(char* weight, char* unit) {
  *weight = *unit = 0;
  char setting[200], device[200], speed[12];
  if (!get_station_setting("SCALE PORT", setting, sizeof setting)) return 0;
  text_trim(text_get_token(setting, ',', 1, device, sizeof device - 1));
  serial_settings line;
  if (const int baud = std::atoi(text_get_token(setting, ',', 2, speed, sizeof speed - 1))) line.baud = baud;
  serial_port* const port = open_serial(device, line);
  if (!port) return 0;
  const std::string reading = read_line(port);
  close_serial(port);
  return read_weight(reading, weight, unit);
}

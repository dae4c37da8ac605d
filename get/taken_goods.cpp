#include "taken_goods.h"

#include <charconv>
#include <chrono>
#include <sstream>
#include <utility>

#include "bookkit/clock.h"
#include "corekit/corekit.h"

namespace get {

std::string text_of(const removal& all) {
  std::ostringstream text;
  for (const taken_goods& goods : all) {
    text << (text.tellp() ? " " : "") << goods.item << ' ' << goods.cents << ' ' << goods.parts.size();
    for (const stock_entry& e : goods.parts)
      text << ' ' << e.number << ' ' << e.quantity << ' ' << e.cost << ' ' << e.of.serial << ' ' << e.of.lot
           << ' ' << e.of.location << ' ' << e.document;
  }
  return text.str();
}

namespace {
// A correction reads thousands of these texts: a stream takes as long as reading the record.
struct number_reader {
  const char *at, *const end;
  bool read(auto&... numbers) { return (read_one(numbers) && ...); }

 private:
  bool read_one(auto& number) {
    while (at != end && *at == ' ') ++at;
    const auto [behind, error] = std::from_chars(at, end, number);
    at = behind;
    return error == std::errc{};
  }
};
}

// A text that breaks off holds nothing: better the usual way than half of the goods.
removal removal_in(const std::string& text) {
  number_reader in{text.data(), text.data() + text.size()};
  removal all;
  taken_goods goods{};
  for (std::size_t count; in.read(goods.item, goods.cents, count); all.push_back(goods)) {
    goods.parts.clear();
    for (stock_entry e; count; --count) {
      if (!in.read(e.number, e.quantity, e.cost, e.of.serial, e.of.lot, e.of.location, e.document)) return {};
      goods.parts.push_back(e);
    }
  }
  return all;
}

std::string text_of_entry(amount number, amount cost) {
  return "#" + std::to_string(number) + (cost ? " " + std::to_string(cost) : "");
}
amount entry_in(const std::string& text) {
  return text.starts_with('#') ? text_to_int64(text.c_str() + 1) : 0;
}
amount cost_of_entry_in(const std::string& text) {
  const std::size_t behind = text.find(' ');
  return entry_in(text) && behind != text.npos ? text_to_int64(text.c_str() + behind) : 0;
}
std::string text_of_corrected(const std::string& removal, amount arrival, int line) {
  return arrival ? removal + " @" + std::to_string(arrival + line - 1) : removal;
}
amount sold_at(const std::string& text) {
  const std::size_t time = text.find('@');
  return time == text.npos ? 0 : text_to_int64(text.c_str() + time + 1);
}
std::string place_of(const std::string& text) {
  const removal all = removal_in(text);
  const bool has_place = !all.empty() && !all[0].parts.empty() && !is_shortage(all[0].parts[0]);
  return has_place ? text_of_entry(all[0].parts[0].number) : "";
}

static thread_local amount supposed_time = 0;
moved_then::moved_then(amount arrival) : before(std::exchange(supposed_time, arrival + 1)) {}
moved_then::~moved_then() { supposed_time = before; }

amount time_of_arrival() {
  using namespace std::chrono;
  if (supposed_time) return supposed_time;
  return duration_cast<microseconds>(system_clock::now().time_since_epoch()).count();
}

std::uint16_t day_of_arrival(amount number) { return day_of(number / 1'000'000); }
}

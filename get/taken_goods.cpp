/*
 * Turns the stock entries behind a line's goods into text and back, and supplies the times at
 * which goods move. A removal is plain numbers, an entry that came in is marked by '#', the time
 * of a corrected sale by '@'. text_of and removal_in depend on the same order of numbers.
 * moved_then sets two values of its thread, which time_of_arrival and time_of_document give
 * instead of the present unless they are 0.
 */
#include "taken_goods.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "bookkit/clock.h"
#include "corekit/corekit.h"
#include "record/times.h"

namespace get {

namespace {
struct number_writer {
  std::string text = {};
  void write(auto number) {
    // A 64-bit number takes at most 20 characters with its sign; to_chars adds no terminating
    // zero.
    char digits[24];
    if (!text.empty()) text += ' ';
    text.append(digits, std::to_chars(digits, std::end(digits), number).ptr);
  }
};
}

std::string text_of(const removal& all) {
  number_writer out;
  for (const taken_goods& goods : all) {
    out.write(goods.item);
    out.write(goods.cents);
    // The count goes ahead of the parts, seven numbers each, so that removal_in knows where the
    // next item begins.
    out.write(goods.parts.size());
    for (const stock_entry& e : goods.parts) {
      for (const amount number : {e.number, e.quantity, e.cost}) out.write(number);
      for (const mlDMA link : {e.of.serial, e.of.lot, e.of.location, e.document}) out.write(link);
    }
  }
  return out.text;
}

namespace {
// A correction reads thousands of these texts: a stream takes as long as reading the record.
struct number_reader {
  const char *at, *const end;
  // Stops at the first number that fails; those behind it keep their old values.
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

bool was_short(const removal& all) {
  return std::ranges::any_of(all, [](auto& goods) { return std::ranges::any_of(goods.parts, is_shortage); });
}

bool is_of_set(const removal& all, mlDMA item) {
  // One other item is enough; an empty removal gives false.
  return std::ranges::any_of(all, [&](const taken_goods& goods) { return goods.item != item; });
}

std::string text_of_entry(amount number, amount cost) {
  return "#" + std::to_string(number) + (cost ? " " + std::to_string(cost) : "");
}
amount entry_in(const std::string& text) {
  return text.starts_with('#') ? text_to_int64(text.c_str() + 1) : 0;
}
amount cost_of_entry_in(const std::string& text) {
  const std::size_t behind = text.find(' ');
  // A removal's text has blanks too: without the '#' its second number would pass for a cost.
  return entry_in(text) && behind != text.npos ? text_to_int64(text.c_str() + behind) : 0;
}
std::string text_of_corrected(amount arrival, int line) {
  return arrival ? "@" + std::to_string(arrival + line - 1) : "";
}
amount sold_at(const std::string& text) {
  const std::size_t time = text.find('@');
  return time == text.npos ? 0 : text_to_int64(text.c_str() + time + 1);
}
static thread_local amount supposed_arrival = 0, supposed_time = 0;
moved_then::moved_then(amount arrival, int line)
    : arrival_before(std::exchange(supposed_arrival, arrival)),
      time_before(std::exchange(supposed_time, arrival + line)) {}
// Puts back what the constructor found, so these may nest if the inner one ends first, on the same
// thread.
moved_then::~moved_then() {
  supposed_arrival = arrival_before;
  supposed_time = time_before;
}

amount time_of_arrival() { return supposed_time ? supposed_time : time_of_change(0); }

amount time_of_document() { return supposed_arrival ? supposed_arrival : time_of_arrival(); }

// Microseconds become whole seconds for day_of.
std::uint16_t day_of_arrival(amount number) { return day_of(number / 1'000'000); }
}

#include "former_stock.h"

#include <algorithm>
#include <cstring>
#include <map>

#include "slotio/items.h"
#include "slotio/slotio.h"
#include "stock_movement.h"
#include "tables/inventory.h"

namespace get {
namespace {

constexpr int list = inventory::text::former_stock;
constexpr int beside_entries[] = {inventory::text::stock_left_over, inventory::text::stock_numbers,
                                  inventory::text::stock_made_up};

// The entries, and what stands beside them: all in one line.
std::string stock_as_text(const record_buffer* item) {
  std::string text = text_of(removal{{.item = 0, .cents = 0, .parts = stock_of(item)}});
  for (const int field : beside_entries) text += std::string("|") + occ_text(item, field, 0);
  std::ranges::replace(text, '\xFF', ',');
  return text;
}

void put_stock_from(record_buffer* item, std::string text) {
  std::ranges::replace(text, ',', '\xFF');
  std::size_t end = text.find('|');
  const removal entries = removal_in(text.substr(0, end));
  put_stock(item, entries.empty() ? stock{} : entries[0].parts);
  for (const int field : beside_entries) {
    const std::size_t begin = end + 1;
    end = text.find('|', begin);
    occ_put_text(item, field, 0, text.substr(begin, end - begin).c_str());
  }
}

// Most of a stock stands in that which the next document found, too: a line only tells the rest, between so
// many characters that both begin and end with.
struct former_stock {
  amount time;
  std::string stock;
};

std::string line_for(const former_stock& former, const std::string& next) {
  const std::string& own = former.stock;
  const std::size_t shorter = std::min(own.size(), next.size());
  std::size_t begin = 0, end = 0;
  while (begin < shorter && own[begin] == next[begin]) ++begin;
  while (end < shorter - begin && own.rbegin()[end] == next.rbegin()[end]) ++end;
  return std::to_string(former.time) + ' ' + std::to_string(begin) + ' ' + std::to_string(end) + ' ' +
         own.substr(begin, own.size() - begin - end);
}

former_stock former_in(const std::string& line, const std::string& next) {
  char* at = nullptr;
  const amount time = std::strtoll(line.c_str(), &at, 10);
  const std::size_t begin = std::strtoull(at, &at, 10), end = std::strtoull(at, &at, 10);
  return {time, next.substr(0, begin) + (*at ? at + 1 : "") + next.substr(next.size() - end)};
}

amount time_of(const record_buffer* item, int line) { return text_to_int64(occ_text(item, list, line)); }

// What no correction may change by itself: how much lies where, and what all of it is worth.
struct holdings {
  std::map<std::array<mlDMA, 3>, amount> places;
  amount cents;
  bool operator==(const holdings&) const = default;
};

holdings holdings_of(const record_buffer* item) {
  holdings all{{}, stock_value(item)};
  for (const stock_entry& e : stock_of(item)) all.places[e.of.all()] += e.quantity;
  std::erase_if(all.places, [](const auto& place) { return !place.second; });
  return all;
}
}

// Once for all lines of the document. The oldest ones go where the list gets long, and all where an item has
// many entries: its record is read and written with each sale.
void note_former_stock(record_buffer* item, amount arrival) {
  constexpr std::size_t longest = 3000;
  constexpr int most_entries = 25;
  const char *const before = occ_text(item, list, 0), *const behind_others = std::strrchr(before, '\xFF'),
                    *const last = behind_others ? behind_others + 1 : before;
  if (*last && arrival <= text_to_int64(last)) return;
  std::string lines;
  if (occ_count(item, inventory::text::stock) <= most_entries) {
    const former_stock now{arrival, stock_as_text(item)};
    if (*last) lines = std::string(before, last) + line_for(former_in(last, ""), now.stock) + '\xFF';
    lines += line_for(now, "");
  }
  if (lines.size() > longest) {
    const std::size_t end = lines.find('\xFF', lines.size() - longest);
    lines.erase(0, std::min(end, lines.rfind('\xFF')) + 1);
  }
  occ_put_text(item, list, 0, lines.c_str());
}

void return_to_former_stock(record_buffer* item, amount arrival) {
  int last = occ_count(item, list);
  former_stock then{0, ""};
  for (; last && time_of(item, last) >= arrival; --last) {
    then = former_in(text_in(item, list, last), then.stock);
    occ_delete(item, list, last);
  }
  if (!then.time) return;
  if (last) {
    const former_stock before = former_in(text_in(item, list, last), then.stock);
    occ_put_text(item, list, last, line_for(before, "").c_str());
  }
  const std::string now = stock_as_text(item);
  const holdings there = holdings_of(item);
  put_stock_from(item, then.stock);
  if (holdings_of(item) == there)
    forget_averages(item, arrival);
  else
    put_stock_from(item, now);
}

}

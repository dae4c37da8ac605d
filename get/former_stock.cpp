#include "former_stock.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <map>

#include "common.h"
#include "slotio/items.h"
#include "slotio/slotio.h"
#include "stock_movement.h"
#include "tables/inventory.h"

namespace get {
namespace {

constexpr int list = inventory::text::former_stock;
constexpr int beside_entries[] = {inventory::text::stock_left_over, inventory::text::stock_numbers,
                                  inventory::text::stock_made_up};

// The entries by what they tell: all costs, for instance, and "=" for one that is like that above. So an
// average changes no more than the first. Then what stands beside the entries.
constexpr std::size_t columns = 7, part_count = columns + std::size(beside_entries);
using stock_texts = std::vector<std::string>;

stock_texts texts_of(const record_buffer* item) {
  constexpr std::size_t first = 3;  // behind the item, the cents and the number of entries
  const std::vector<std::string> words =
      split(text_of(removal{{.item = 0, .cents = 0, .parts = stock_of(item)}}), ' ');
  stock_texts all(columns);
  for (std::size_t n = first; n < words.size(); ++n) {
    std::string& column = all[(n - first) % columns];
    if (n < first + columns)
      column = words[n];
    else
      column += ' ' + (words[n] == words[n - columns] ? "=" : words[n]);
  }
  for (const int field : beside_entries) all.emplace_back(occ_text(item, field, 0));
  for (std::string& text : all) std::ranges::replace(text, '\xFF', ',');
  return all;
}

void put_stock_from(record_buffer* item, stock_texts all) {
  std::vector<std::vector<std::string>> words;
  for (std::size_t n = 0; n < columns; ++n) words.push_back(split(all[n], ' '));
  const std::size_t count = all[0].empty() ? 0 : words[0].size();
  std::string entries = "0 0 " + std::to_string(count);
  for (std::size_t entry = 0; entry < count; ++entry)
    for (std::vector<std::string>& column : words) {
      if (column[entry] == "=") column[entry] = column[entry - 1];
      entries += ' ' + column[entry];
    }
  put_stock(item, removal_in(entries).at(0).parts);
  for (std::size_t n = columns; const int field : beside_entries) {
    std::ranges::replace(all[n], ',', '\xFF');
    occ_put_text(item, field, 0, all[n++].c_str());
  }
}

// The last document stands in the first line: a record grows at its front (record/format.md), so what others
// found stays where it is, and needn't be written with each sale.
//
// Most of each text is that which the next document found, too: a line only tells the rest, between so many
// characters that both begin and end with, and nothing where they are the same.
constexpr char separator = ';';

struct former_stock {
  amount time;
  stock_texts stock;
};

std::string rest_of(const std::string& own, const std::string& next) {
  if (own == next) return "";
  const std::size_t shorter = std::min(own.size(), next.size());
  std::size_t begin = 0, end = 0;
  while (begin < shorter && own[begin] == next[begin]) ++begin;
  while (end < shorter - begin && own.rbegin()[end] == next.rbegin()[end]) ++end;
  return std::to_string(begin) + ' ' + std::to_string(end) + ' ' +
         own.substr(begin, own.size() - begin - end);
}

std::string whole_of(const std::string& rest, const std::string& next) {
  if (rest.empty()) return next;
  char* at = nullptr;
  const std::size_t begin = std::strtoull(rest.c_str(), &at, 10), end = std::strtoull(at, &at, 10);
  return next.substr(0, begin) + (at + 1) + next.substr(next.size() - end);
}

std::string line_for(const former_stock& former, const stock_texts& next) {
  std::string line = std::to_string(former.time);
  for (std::size_t n = 0; n < part_count; ++n) line += separator + rest_of(former.stock[n], next[n]);
  return line;
}

former_stock former_in(const std::string& line, const stock_texts& next) {
  former_stock former{text_to_int64(line.c_str()), next};
  const std::vector<std::string> rests = split(line, separator);
  for (std::size_t n = 0; n < part_count; ++n) former.stock[n] = whole_of(rests[n + 1], next[n]);
  return former;
}

const stock_texts nothing_known(part_count);

// Older versions wrote such lists otherwise: they tell nothing any more.
bool is_readable(const std::string& line) { return std::ranges::count(line, separator) == part_count; }

// What no correction may change by itself: how much there is, and what all of it is worth. Nor how much lies
// where, but that goods of another place may have made up for what was short.
struct holdings {
  std::map<std::array<mlDMA, 3>, amount> places;
  amount cents;

  bool is_same(const holdings& other, bool wherever_it_lies) const {
    return cents == other.cents && (wherever_it_lies ? pieces() == other.pieces() : places == other.places);
  }
  std::map<mlDMA, amount> in_marks() const {
    std::map<mlDMA, amount> all;
    for (const auto& [place, quantity] : places)
      for (const mlDMA mark : {place[1], place[2]})
        if (mark) all[mark] += quantity;
    return all;
  }

 private:
  std::map<mlDMA, amount> pieces() const {  // by serial number
    std::map<mlDMA, amount> all;
    for (const auto& [place, quantity] : places) all[place[0]] += quantity;
    std::erase_if(all, [](const auto& piece) { return !piece.second; });
    return all;
  }
};

holdings holdings_of(const record_buffer* item) {
  holdings all{{}, stock_value(item)};
  for (const stock_entry& e : stock_of(item)) all.places[e.of.all()] += e.quantity;
  std::erase_if(all.places, [](const auto& place) { return !place.second; });
  return all;
}
}

// What a document found that has only taken goods away, at average cost, follows from what the next one
// found: it goes back from there by itself. What was short doesn't.
static bool needs_no_line(const stock_texts& found, const stock_texts& left) {
  constexpr std::size_t quantities = 1, left_over = columns;
  if (found[quantities].find('-') != std::string::npos || left[quantities].find('-') != std::string::npos)
    return false;
  for (std::size_t n = 0; n < part_count; ++n)
    if (n != quantities && n != left_over && found[n] != left[n]) return false;
  return true;
}

static std::string lines_with(const former_stock& now, std::string older) {
  const auto next_older = [&](const stock_texts& next) {
    const std::string line = older.substr(0, older.find('\xFF'));
    older.erase(0, line.size() + 1);
    return is_readable(line) ? former_in(line, next) : former_stock{0, nothing_known};
  };
  std::string lines = line_for(now, nothing_known);
  former_stock last = next_older(nothing_known);
  if (last.time && needs_no_line(last.stock, now.stock)) last = next_older(last.stock);
  if (last.time) lines += '\xFF' + line_for(last, now.stock);
  if (last.time && !older.empty()) lines += '\xFF' + older;
  return lines;
}

// Once for all lines of the document. The oldest ones go where the list gets long, many at once, and all
// where an item has many entries: its record is read and written with each sale.
void note_former_stock(record_buffer* item, amount arrival) {
  constexpr std::size_t longest = 20'000, kept = 16'000;
  constexpr int most_entries = 50;
  std::string older = occ_text(item, list, 0);
  if (arrival <= text_to_int64(older.c_str())) return;
  std::string lines;
  if (occ_count(item, inventory::text::stock) <= most_entries)
    lines = lines_with({arrival, texts_of(item)}, std::move(older));
  if (lines.size() > longest) lines.resize(std::min(lines.size(), lines.find('\xFF', kept)));
  occ_put_text(item, list, 0, lines.c_str());
}

bool has_former_stock(const record_buffer* item, amount arrival) {
  return std::strstr(occ_text(item, list, 0), (std::to_string(arrival) + separator).c_str());
}

// Gives what the first of the documents found whose lines go. Time 0: there are none.
static former_stock forget_since(record_buffer* item, amount arrival) {
  former_stock first{0, nothing_known};
  const std::vector<std::string> lines = split(occ_text(item, list, 0), '\xFF');
  if (lines.empty() || !is_readable(lines[0])) return first;
  auto line = lines.begin();
  for (; line != lines.end() && text_to_int64(line->c_str()) >= arrival; ++line)
    first = former_in(*line, first.stock);
  if (!first.time) return first;
  std::string older;
  if (line != lines.end()) older = line_for(former_in(*line++, first.stock), nothing_known);
  for (; line != lines.end(); ++line) older += '\xFF' + *line;
  occ_put_text(item, list, 0, older.c_str());
  return first;
}

void forget_former_stock(record_buffer* item, amount since) { forget_since(item, since); }

void keep_first_stock(record_buffer* item, amount since, amount changed, amount first) {
  former_stock found = forget_since(item, since);
  if (!found.time) return;
  if (found.time >= changed) found.time = first;
  occ_put_text(item, list, 0, lines_with(found, occ_text(item, list, 0)).c_str());
}

void keep_first_stock(record_buffer* item, amount since) {
  constexpr amount never = std::numeric_limits<amount>::max();
  keep_first_stock(item, since, never, never);
}

// What the document found stays known, also while it is void.
void return_to_former_stock(record_buffer* item, amount arrival, bool is_all_back) {
  forget_since(item, arrival + 1);
  const std::string line = text_in(item, list);
  if (!is_readable(line) || text_to_int64(line.c_str()) != arrival) return;
  const stock_texts now = texts_of(item);
  const holdings there = holdings_of(item);
  put_stock_from(item, former_in(line, nothing_known).stock);
  const holdings former = holdings_of(item);
  if (!former.is_same(there, is_all_back)) {
    put_stock_from(item, now);
    forget_since(item, arrival);
    return;
  }
  forget_averages(item, arrival);
  std::map<mlDMA, amount> more = former.in_marks();
  for (const auto& [mark, quantity] : there.in_marks()) more[mark] -= quantity;
  count_in_marks(item->database, more);
}
}

/*
 * Turns the parallel columns of an item's record (costs, quantities, marks, documents, numbers)
 * into one list of entries and back, and works out from them what is on hand, what it is worth and
 * which cents are still to be posted. stock_of reads the columns and put_stock writes them; both
 * use a copy per thread of the last long cost and quantity texts, which put_stock fills.
 * net_shortages works on a list in memory, so unsettled can net its own copy and leave the record
 * as it is. settle builds on unsettled and writes the left-over back.
 */
#include "stock_entries.h"

#include <algorithm>
#include <charconv>
#include <cstring>

#include "corekit/corekit.h"
#include "get.h"
#include "named_marks.h"
#include "slotio/columns.h"
#include "slotio/slotio.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"

// What an item notes that stands for its category is the stock of others.
static bool notes_others(const record_buffer* item) {
  return fixed_int(item, inventory::fixed::flags) & inventory::flags::no_stock && stands_for_category(item);
}

// Shortages count with their minus, so the sum may be below 0.
amount on_hand(const record_buffer* item) {
  if (notes_others(item)) return 0;
  amount total = 0;
  for (const char* quantity = occ_text(item, inventory::text::stock, 1); quantity;
       quantity = list_next(quantity))
    total += text_to_int64(quantity);
  return total;
}

amount stock_value(const record_buffer* item) {
  // The left-over has the scale of quantity times cost, so both add up before the sum is rounded
  // once.
  wide_amount value = text_to_int64(occ_text(item, inventory::text::stock_left_over, 1));
  for (const get::stock_entry& e : get::stock_of(item)) value += wide_amount{e.cost} * e.quantity;
  return rounded_quotient(value, units_in_cent);
}

bool stands_for_category(const record_buffer* item) {
  const std::string number = occ_text(item, inventory::text::number, 1);
  // Without the check for empty, an item with neither number nor category would stand for one.
  return !number.empty() && number == occ_text(item, inventory::text::category, 1);
}

amount mark_count(const record_buffer* mark) {
  const char* const large = occ_text(mark, inventoryaux::text::large_quantity, 1);
  // The text, where there is one, goes before the fixed number.
  return *large ? text_to_int64(large) : fixed_int(mark, inventoryaux::fixed::quantity);
}

namespace get {

static bool lies_elsewhere(const stock_entry& e, const marks& place) {
  const auto differs = [&](mlDMA marks::*kind) {
    // A kind of mark tells them apart only where both have one: goods without a lot may fill a
    // shortage in lot 7, those of lot 5 may not.
    return place.*kind && e.of.*kind && e.of.*kind != place.*kind;
  };
  return differs(&marks::serial) || differs(&marks::lot) || differs(&marks::location);
}

void net_shortages(stock& entries, const std::function<void(const stock_entry&, const stock&)>& tell,
                   bool in_place) {
  // These point into `entries`, so nothing may be inserted there or erased until the last shortage
  // is done.
  std::vector<stock_entry*> goods;
  for (stock_entry& e : entries)
    if (e.quantity > 0) goods.push_back(&e);
  for (std::size_t n = 0; n < entries.size() && !goods.empty(); ++n) {
    // A copy, because the entry shrinks below while `tell` is to hear of the whole shortage.
    const stock_entry shortage = entries[n];
    if (shortage.quantity >= 0) continue;
    std::vector<stock_entry*> others;
    std::ranges::copy_if(goods, std::back_inserter(others), [&](const stock_entry* e) {
      return !(in_place && lies_elsewhere(*e, shortage.of));
    });
    // Sales name no document, nor do goods that have come back: that doesn't bring those nearer. What was
    // taken back, and is received again, has the number of what is missing.
    std::ranges::stable_sort(others, {}, [&](const stock_entry* e) {
      // The lowest rank goes first: the very number that is missing, then the same marks (with
      // another document behind), then marks that has_named accepts, then the rest. The sort is
      // stable, so within a rank the order of the list stays.
      if (e->of == shortage.of && e->number && e->number == shortage.number) return -1;
      if (e->of != shortage.of) return has_named(e->of, shortage.of) ? 2 : 3;
      return shortage.document && e->document != shortage.document ? 1 : 0;
    });
    stock used;
    for (stock_entry* e : others) {
      // A shortage of -5 takes 3 from goods of 3 and 2 from goods of 4, which keep 2. Used-up
      // goods have left the list, so a count of 0 means that the shortage is filled.
      const amount count = std::min(e->quantity, -entries[n].quantity);
      if (!count) break;
      used.push_back(*e);
      used.back().quantity = count;
      e->quantity -= count;
      entries[n].quantity += count;
    }
    std::erase_if(goods, [](const stock_entry* e) { return !e->quantity; });
    if (tell && !used.empty()) tell(shortage, used);
  }
  // A shortage that found too little stays, with what it still lacks.
  std::erase_if(entries, [](auto& e) { return !e.quantity; });
}

value cut_from_cents(const stock& entries) {
  value most = value{quantity_one} * quantity_one;
  // A unit cost that is cut to a whole number leaves out less than the quantity: 1000 for 3 pieces
  // gives 333 and leaves 1.
  for (const stock_entry& e : entries) most += std::abs(e.quantity);
  return most;
}

static amount left_over(const record_buffer* item, int part) {
  return text_to_int64(occ_text(item, inventory::text::stock_left_over, part));
}

static void put_left_over(record_buffer* item, int part, value v) {
  occ_put_text(item, inventory::text::stock_left_over, part, std::to_string(static_cast<amount>(v)).c_str());
}

void change_worth(record_buffer* item, amount cents, amount meant_for_goods) {
  put_left_over(item, 1, left_over(item, 1) + cents * cent);
  if (meant_for_goods) put_left_over(item, 2, left_over(item, 2) + meant_for_goods * cent);
}

static bool is_short(const record_buffer* item) {
  // Occurrence 0 is the whole column, so one minus in it shows a shortage without reading the
  // numbers.
  return std::strchr(occ_text(item, inventory::text::stock, 0), '-');
}

amount settle(record_buffer* item) {
  // This has to come before part 2 is written, since unsettled compares with the old one. With
  // goods there, no shortage, 5 cents left over and 3 of them for goods, 5 are posted, nothing is
  // left to bear, and the result is 3.
  change_worth(item, -unsettled(item));
  const amount rest = left_over(item, 1), for_goods = left_over(item, 2);
  const amount borne = is_short(item) ? 0 : rest;  // cut from cents
  put_left_over(item, 2, borne);
  return rounded_quotient(for_goods - borne, cent);
}

amount unsettled(const record_buffer* item) {
  const auto is_below_cent = [](value v) { return v < cent && v > -cent; };
  const bool lacks_some = is_short(item);
  value off = left_over(item, 1);
  // Without shortages netting changes nothing, so the left-over is already the whole difference
  // and the entries needn't be read.
  if (!lacks_some && is_below_cent(off)) return 0;  // as nearly always
  stock entries = stock_of(item);
  // The worth in the books, shortages included, less that of the goods left after netting. With 2
  // short at 5 and 3 there at 6, the books have 8 and the one piece left is worth 6: the
  // difference of 2 is what the two sold pieces cost beyond 5 each.
  for (const stock_entry& e : entries) off += value{e.cost} * e.quantity;
  if (lacks_some) net_shortages(entries);
  value goods = 0;
  for (const stock_entry& e : entries) goods += value{e.cost} * e.quantity;
  off -= goods;
  const bool is_for_goods = is_below_cent(off - left_over(item, 2)),
             may_wait = !lacks_some && !entries.empty() && is_for_goods &&
                        goods + off >= 0;  // no goods are worth less than 0
  // Where it may not wait, one whole cent is enough to be posted.
  const value limit = may_wait ? cut_from_cents(entries) : cent - 1;
  return off <= limit && off >= -limit ? 0 : rounded_quotient(off, cent);
}

mlDMA& marks::place_for(const record_buffer* mark) {
  // A mark flagged as both serial and location counts as a serial; one with neither flag is a lot.
  const std::int64_t kind = fixed_int(mark, inventoryaux::fixed::flags);
  return kind & inventoryaux::flags::serial ? serial : kind & inventoryaux::flags::location ? location : lot;
}

namespace {
// The costs and quantities of the last item with many entries: a document may have many lines of it.
struct column {
  std::string text;
  std::vector<amount> numbers;

  // Compares the text itself, not the item, so a copy that no longer fits is simply not used and
  // needs no clearing.
  bool holds(const record_buffer* item, int field) const { return text == occ_text(item, field, 0); }
};
thread_local column last_costs, last_quantities;
constexpr std::size_t many = 50;

column& last_column(int field) {
  // Whatever isn't the cost column gets the one for quantities, so pass no third field.
  return field == inventory::text::stock_cost ? last_costs : last_quantities;
}

// Of each entry, read in one pass.
std::vector<amount> numbers_of(const record_buffer* item, int field, std::size_t count) {
  const column& last = last_column(field);
  // Reading doesn't fill the copy; put_stock does.
  if (count >= many && last.numbers.size() == count && last.holds(item, field)) return last.numbers;
  std::vector<amount> numbers(count);
  const char* at = occ_text(item, field, 0);
  for (amount& number : numbers) {
    const char* const from = at;
    const bool negative = *at == '-';
    for (at += negative; *at >= '0' && *at <= '9'; ++at) number = number * 10 + (*at - '0');
    if (negative) number = -number;
    // Up to 18 digits fit into 64 bits. What is longer, sign included, or stops at some other
    // character goes to text_to_int64, and the rest of it is skipped up to the separator.
    if ((*at && *at != '\xFF') || at - from > 18) {
      number = text_to_int64(from);
      while (*at && *at != '\xFF') ++at;
    }
    // At the end of the text it stays there, so entries for which the column has no value get 0.
    if (*at) ++at;
  }
  return numbers;
}

std::vector<mlDMA> links_of(const record_buffer* item, int field, std::size_t count) {
  std::vector<mlDMA> links(count);
  occ_copy_values(item, field, links.data(), static_cast<int>(count));
  return links;
}
}

stock stock_of(const record_buffer* item) {
  // The quantities decide how many entries there are; the other columns are read to that length.
  stock entries(occ_count(item, inventory::text::stock));
  const auto costs = numbers_of(item, inventory::text::stock_cost, entries.size()),
             quantities = numbers_of(item, inventory::text::stock, entries.size());
  const auto links = [&](int field) { return links_of(item, field, entries.size()); };
  const auto serials = links(inventory::value::stock_serial), lots = links(inventory::value::stock_lot),
             locations = links(inventory::value::stock_location),
             sources = links(inventory::value::stock_source),
             numbers = links(inventory::value::stock_number);
  for (std::size_t n = 0; stock_entry & e : entries) {
    e = {costs[n], quantities[n], {serials[n], lots[n], locations[n]}, sources[n], static_cast<amount>(numbers[n])};
    ++n;
  }
  // Only now, when the columns have been joined by position: dropped earlier, later entries would
  // get their neighbours' costs and marks. Positions in the list may thus differ from those in the
  // record.
  std::erase_if(entries, [](const stock_entry& e) { return !e.quantity; });
  return entries;
}

// Column by column, and only those that have changed: an item may have thousands of entries. Who sells the
// oldest goods changes the first few, and the text behind them is taken as it was. The last value goes first,
// so that the record grows once.
void put_stock(record_buffer* item, const stock& entries) {
  const auto put_texts = [&](int field, amount stock_entry::*member) {
    column& last = last_column(field);
    const bool known = last.holds(item, field);
    // The record has just this text, so there is nothing to write.
    if (known && std::ranges::equal(entries, last.numbers, {}, member)) return;
    std::size_t same = 0, behind = 0;  // so many entries at the end stand in the last text from there
    if (known)
      while (same < std::min(entries.size(), last.numbers.size()) &&
             entries.rbegin()[same].*member == last.numbers.rbegin()[same])
        ++same;
    // Skips the separators of the values in front of the common end. From 7, 8, 9 to 6, 8, 9 two
    // are the same, so one separator is passed and the copy starts at the 8.
    for (std::size_t n = last.numbers.size(); same && n > same; --n)
      behind = last.text.find('\xFF', behind) + 1;
    constexpr std::size_t longest = 21;  // with its separator
    const auto text = std::make_unique_for_overwrite<char[]>(entries.size() * longest + 1);
    char* end = text.get();
    for (std::size_t n = 0; n < entries.size() - same; ++n) {
      if (n) *end++ = '\xFF';
      end = std::to_chars(end, end + longest, entries[n].*member).ptr;
    }
    if (same) {
      // When the oldest entries are gone and nothing new stands in front, the text starts with the
      // old end, without a separator.
      if (end != text.get()) *end++ = '\xFF';
      end = std::copy(last.text.begin() + behind, last.text.end(), end);
    }
    *end = 0;
    if (std::strcmp(text.get(), occ_text(item, field, 0))) occ_put_text(item, field, 0, text.get());
    // A short list leaves the copy of the last long one in place.
    if (entries.size() < many) return;
    // Text and numbers change together, as numbers_of takes the numbers on the word of the text.
    last.text.assign(text.get(), end);
    last.numbers.resize(entries.size());
    std::ranges::transform(entries, last.numbers.begin(), member);
  };
  const auto put_values = [&](int field, auto value_of) {
    std::vector<mlDMA> before = links_of(item, field, occ_count_values(item, field));
    // Values behind the new last entry would otherwise stay, so the field is emptied and written
    // anew.
    if (before.size() > entries.size()) {
      occ_put_value(item, field, 0, 0);
      before.clear();
    }
    // Filled up with 0, so that an entry without a mark, where none stood before, writes nothing.
    before.resize(entries.size());
    for (std::size_t n = entries.size(); n > 0; --n)
      if (const mlDMA value = value_of(entries[n - 1]); value != before[n - 1])
        occ_put_value(item, field, static_cast<int>(n), value);
  };
  put_texts(inventory::text::stock_cost, &stock_entry::cost);
  put_texts(inventory::text::stock, &stock_entry::quantity);
  put_values(inventory::value::stock_serial, [](const stock_entry& e) { return e.of.serial; });
  put_values(inventory::value::stock_lot, [](const stock_entry& e) { return e.of.lot; });
  put_values(inventory::value::stock_location, [](const stock_entry& e) { return e.of.location; });
  put_values(inventory::value::stock_source, [](const stock_entry& e) { return e.document; });
  put_values(inventory::value::stock_number, [](const stock_entry& e) { return mlDMA(e.number); });
}

}

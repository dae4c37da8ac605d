// What the box tells about an item: what it is, how much there is and where, its prices, its last purchase.
#include "boxes.h"
#include "dataset/dataset.h"
#include "items.h"
#include "picformat/picformat.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/name.h"
#include "tables/tj.h"
#include "tables/vb.h"

using namespace get;

namespace {

const std::string next_line = line_break;

// Blank occurrences are left out together with their separator, so none stands twice in a row.
std::string joined(const record_buffer* r, int field, const char* between) {
  std::string text;
  for (int n = 1, count = occ_count(r, field); n <= count; ++n)
    if (const std::string item = trimmed(text_in(r, field, n)); !item.empty())
      text += (text.empty() ? "" : between) + item;
  return text;
}

// Each line with a break in front, and dots where there is more.
std::string wrapped(std::string text, int most_lines,
                    const std::function<std::string(char*, char*)>& cut_off) {
  // cut_off takes the front off `text` in place and uses `line` as its scratch space, which is
  // large enough for the whole text. The loop ends when nothing is left or the lines are used up.
  std::string lines, line(text.size() + 1, '\0');
  for (int n = 0; n < most_lines && text[0]; ++n) lines += next_line + cut_off(text.data(), line.data());
  return text[0] ? lines + "..." : lines;
}

// For marks without an item: first the numbers in one row, each behind a dot, then a line for each
// description. A mark that can't be read is left out.
std::string marks_alone(const marks& of) {
  std::string numbers, descriptions;
  for (const mlDMA mark : of.all())
    if (const record_ptr r = read(T_AUX, mark)) {
      numbers += '.' + text_in(r, inventoryaux::text::number);
      descriptions += next_line + "{{a=1}}" + text_in(r, inventoryaux::text::description);
    }
  return "{{a=0}}" + numbers + descriptions;
}

std::string heading(const record_buffer* item, const marks& of) {
  constexpr int pixels = 350, letter_depth = 18, most_lines = 3;
  std::string text = link_to(text_in(item, inventory::text::number), "inventory", head_of(item)->address);
  for (const mlDMA mark : of.all())
    if (mark) text += '.' + link_to(number_of(T_AUX, mark), "inventoryaux", mark);
  const std::string description =
      wrapped(joined(item, inventory::text::description, ", "), most_lines, [](char* rest, char* line) {
        return std::string("{{c=blue,a=0}}") + cut_line_measured(rest, line, pixels, "Arial", letter_depth);
      });
  // wrapped puts a break in front of the first line too; dropping one character lets the
  // description start beside the number. Of an empty description nothing is dropped, as substr(1)
  // would throw there.
  return text + " - " + description.substr(!description.empty()) + "{{c=,a=}}";
}

// Quantities ------------------------------------------------------------------------------------------------

// `place` is a command that tells where it stands.
std::string quantity_at(const std::string& place, amount quantity) {
  // The sign isn't left to the picture: a quantity of -25000, which is -2.5, shows as <2.5> in
  // red.
  std::string digits = pictured("###,###,###^####", std::abs(quantity));
  digits = trimmed(num_text_trim_zeros(digits.data()));
  if (!quantity) digits = "0";
  return quantity < 0 ? "{{" + place + ",c=ired}}<" + digits + "{{}}>{{c=}}" : "{{" + place + "}}" + digits;
}

bool has_given(const marks& own, const marks& given) {
  // A given mark of 0 asks for nothing. So a lot alone fits its entries at every location, and no
  // marks at all fit every entry.
  return std::ranges::all_of(given.all(), [&](mlDMA mark) { return !mark || own.has(mark); });
}

amount total_of(const stock& entries, const std::function<bool(const marks&)>& counts) {
  amount total = 0;
  for (const stock_entry& e : entries) total += counts(e.of) ? e.quantity : 0;
  return total;
}

// Entries with the same three marks become one, in the order in which they first appear. Only
// marks and quantity mean something in a group: the rest is that of its first entry.
stock groups_of(const stock& entries, const marks& given) {
  stock groups;
  for (const stock_entry& e : entries) {
    if (!has_given(e.of, given)) continue;
    if (const auto same = std::ranges::find(groups, e.of, &stock_entry::of); same != groups.end())
      same->quantity += e.quantity;
    else
      groups.push_back(e);
  }
  return groups;
}

// Only the kinds of marks that occur get a column.
std::string table_of(const stock& groups, const stock& committed) {
  constexpr std::size_t most_rows = 6;
  constexpr int room = 250;
  constexpr const char* titles[] = {"S/N", "Lot", "Location"};
  std::vector<int> kinds;
  // The numbers index both titles and marks::all(), so the two must keep the same order.
  for (const int kind : {0, 1, 2})
    if (std::ranges::any_of(groups, [&](const stock_entry& g) { return g.of.all()[kind]; }))
      kinds.push_back(kind);
  const auto row = [&](const auto& cell) {
    std::string text;
    // The columns share the room evenly: two start at 0 and 125, three at 0, 83 and 166.
    // Multiplying first keeps the division from rounding too early.
    for (std::size_t n = 0; n < kinds.size(); ++n)
      text += "{{x" + std::to_string(n * room / kinds.size()) + "}}" + cell(kinds[n]);
    return text;
  };
  std::string text = next_line + "{{a=0}}" + row([&](int kind) { return titles[kind]; }) +
                     "{{r320}}Quantity{{x0,y15,hl320}}{{a=}}";
  amount rest = 0;
  for (std::size_t n = 0; n < groups.size(); ++n) {
    const stock_entry& g = groups[n];
    // Groups past the sixth are only summed, so that the rows with the "..." line still add up to
    // what is on hand.
    if (n >= most_rows) {
      rest += g.quantity;
      continue;
    }
    text += next_line + row([&](int kind) { return number_of(T_AUX, g.of.all()[kind]); }) +
            quantity_at("r320", g.quantity);
    // Only what is promised with exactly these marks shows under the row. What is promised with
    // fewer marks has no row here, but still lowers Available in quantities().
    if (const amount promised = total_of(committed, [&](const marks& of) { return of == g.of; }))
      text += next_line + "{{x10}}[Committed]" + quantity_at("r320", -promised);
  }
  if (groups.size() > most_rows) text += next_line + "..." + quantity_at("r320", rest);
  return text + "{{x200,y15,hl120}}";
}

std::string quantities(const record_buffer* item, const marks& given) {
  const auto fits = [&](const marks& of) { return has_given(of, given); };
  const stock groups = groups_of(stock_of(item), given), committed = committed_stock(item);
  // With 10 held, 3 committed and 5 on order, 12 are available. All three sums go by the same
  // given marks.
  const amount held = total_of(groups, fits),
               available = held - total_of(committed, fits) + total_of(ordered_stock(item), fits);
  // Without marks there is nothing to tell groups apart by, and the two totals stand alone,
  // further left.
  const bool table = std::ranges::any_of(groups, [](const stock_entry& g) { return g.of.any(); });
  const std::string start = next_line + (table ? "{{200}}" : ""), place = table ? "r320" : "x60";
  return (table ? table_of(groups, committed) : "") + start + "{On Hand:}" + quantity_at(place, held) +
         start + "{Available:}" + quantity_at(place, available);
}

// What is left on a gift certificate.
std::string money_left(const marks& given) {
  // The caller has checked that at least one mark is given. The serial number goes before the lot,
  // and that before the location.
  const mlDMA first = given.serial ? given.serial : given.lot ? given.lot : given.location;
  return next_line + "{On Hand:}" + quantity_at("x60", mark_count(read(T_AUX, first).get()));
}

// Prices and history ----------------------------------------------------------------------------------------

std::string price_breaks_of(const record_buffer* item) {
  constexpr int most_rows = 10;
  std::string rows;
  // Blank prices are skipped but count among the ten.
  for (int n = 1; n <= std::min(occ_count(item, inventory::text::price), most_rows); ++n) {
    if (text_in(item, inventory::text::price, n).empty()) continue;
    const amount from = number_in(item, inventory::text::break_quantity, n);
    std::string least = from ? trimmed(pictured("######^##", from)) : "";
    const amount price = number_in(item, inventory::text::price, n);
    // Prices have 4 decimals: 125000 ends in two zeros and shows as 12.50, while 123456 shows as
    // 12.3456.
    const bool in_cents = price % 100 == 0;  // else all decimals that it has
    rows += next_line + "{{10}}" + cut(text_in(item, inventory::text::price_code, n), 2) + "{{r76}}" +
            num_text_trim_zeros(least.data()) + "{{d116}}" +
            trimmed(pictured(in_cents ? "###,###^##" : "###,###^####", in_cents ? price / 100 : price));
  }
  if (rows.empty()) return "";
  return next_line + "[line]" + next_line + "{{a=0}}Code{{r76}}Break{{r131}}Price{{a=}}" + rows;
}

std::string sharpenings(mlDMA serial) {
  const record_ptr r = global.sharpening ? read(T_AUX, serial) : nullptr;
  if (!r) return "";
  // The sign is turned, so a quantity of -3 shows as 3 times; the division drops a fraction.
  return next_line + text_in(r, inventoryaux::text::number) + " - " +
         number_of(T_ITEM, occ_value(r.get(), inventoryaux::value::items, 1)) + next_line +
         "Times Sharpened = " +
         std::to_string(-fixed_int(r.get(), inventoryaux::fixed::quantity) / quantity_one);
}

// Without a purchase, none was found. The journal is kept as well, since the vendor is read from
// it later.
struct dated_purchase {
  record_ptr purchase, journal;
  std::int64_t day = 0;
};

// What only goes back to the vendor is no purchase.
bool goes_back(const record_buffer* purchase, mlDMA item) {
  // One line of the item that doesn't start with '-' is enough to make it a purchase, even one
  // with nothing received yet. A document without a line of the item counts as going back.
  for (int line = occ_count_values(purchase, vb::value::item); line; --line)
    if (occ_value(purchase, vb::value::item, line) == item &&
        !text_in(purchase, vb::text::received, line).starts_with('-'))
      return false;
  return true;
}

// Among those that stand. The index has them by the day on which they are due, which is no earlier than their
// own: once that lies no later than the latest one found, none further back can be later. Of goods that come
// many times a month, a few tell it.
dated_purchase latest_purchase_of(mlDMA item) {
  constexpr int last_day = 0xFFFF, enough = 8;
  dated_purchase latest;
  const index_handle by_item = index_in(T_VB, vb::index::item);
  if (!by_item) return latest;
  std::uint8_t key[most_key_bytes + 8] = {};
  put_key_number(key, by_item, 1, item);
  // With the highest day in the key, the search starts behind the item's last entry, and steps of
  // -1 lead from the latest due day backwards.
  put_key_number(key, by_item, 2, last_day);
  const int db = current_database();
  ixbest(db, by_item, key);
  int standing = 0;
  // ixstep leaves the entry's key in `key`. The item stands first in it, so once these bytes
  // differ the walk has reached another item.
  for (mlDMA at; standing < enough && (at = ixstep(db, by_item, key, -1)) &&
                 !std::memcmp(key, &item, sizeof item);) {
    // If the latest found is of day 100, an entry due on day 99 can't be later, nor can those
    // behind it.
    if (static_cast<std::int64_t>(number_in_key(by_item, key, 2)) <= latest.day) break;
    record_ptr r = read(T_VB, at);
    // These don't count towards the eight, so a row of returns doesn't hide the purchase before
    // them.
    if (!r || fixed_int(r.get(), vb::fixed::flags) & vb::flags::voided || goes_back(r.get(), item)) continue;
    ++standing;
    record_ptr journal = read(T_TJ, occ_value(r.get(), vb::value::journal, 1));
    const std::int64_t day = fixed_int(journal.get(), tj::fixed::date);
    // The first one that stands is taken whatever its day. On equal days the one found first
    // stays, which is due no earlier.
    if (!latest.purchase || day > latest.day) latest = {std::move(r), std::move(journal), day};
  }
  return latest;
}

std::string last_purchase(mlDMA item) {
  const dated_purchase last = latest_purchase_of(item);
  if (!last.purchase) return "";
  const record_ptr vendor = read(T_NAME, occ_value(last.journal.get(), tj::value::name, 1));
  char date[12];
  date_day_to_mmddyyyy(static_cast<std::uint16_t>(last.day), date);
  return next_line + "Last Purch: " + pictured("' /  /   '", date) + " VB:" +
         link_to(text_in(last.purchase, vb::text::number), "vb", head_of(last.purchase.get())->address) +
         " - " + text_in(vendor, name::text::name);
}

}

std::string item_box_text(mlDMA item, const marks& of, bool price_breaks) {
  constexpr int note_width = 40, note_lines = 10;
  const record_ptr r = read(T_ITEM, item);
  if (!r) return of.any() ? marks_alone(of) : "";
  // Despite its name this holds the item's flags; the field called kind is read separately below.
  const std::int64_t kind = fixed_int(r.get(), inventory::fixed::flags);
  std::string text = heading(r.get(), of);
  // Such an item is counted in money, so with a mark given the box tells what is left on that mark
  // instead of the stock.
  if (of.any() && fixed_int(r.get(), inventory::fixed::kind) & inventory::kind::moved_by_amount)
    text += money_left(of);
  else if (!(kind & inventory::flags::no_stock))
    text += quantities(r.get(), of);
  if (price_breaks) text += price_breaks_of(r.get());
  // The notes run together as one text before they are wrapped, so their own line ends are lost.
  text += wrapped(joined(r.get(), inventory::text::notes, " "), note_lines,
                  [](char* rest, char* line) { return cut_line(rest, line, note_width); });
  text += sharpenings(of.serial);
  // Asked last and only for goods, as it has to walk the index and read purchases.
  if (!(kind & (inventory::flags::no_stock | inventory::flags::labour))) text += last_purchase(item);
  return text;
}

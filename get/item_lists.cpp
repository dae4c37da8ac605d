// The lists of items, of their marks, and of the stock that can supply a line.
#include <optional>
#include <unordered_set>
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "items.h"
#include "row_list.h"
#include "screen/screen.h"
#include "tables/bq.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/ko.h"

namespace get {

// Gathers the stock, open orders and pick-list rows through which a user chooses an item, a mark
// or the stock for a line. Item rows show what is on hand and what remains after open orders, and
// may be followed by rows for the item's marks. item_pick_list is the way into the lists of items
// and marks: it hands requests for marks to pick_mark and builds an item_list for the rest.
// entry_pick_list works later, on an item already found: it compares the wanted quantity with the
// stock entries and asks which group of marks to take when they don't settle it. Goods held by a
// goods_coming_back object count as stock on the same thread while that object lives.
std::string quantity_cell(amount quantity) { return trimmed(pictured("###,###,###^##", quantity / 100)); }

namespace {

// Field numbers that let one loop read two kinds of order. The callers fill it by position, so the
// order of the members must match their braces.
struct order_layout {
  int orders;  // in the item
  table_slot table;
  // These are fields of the order record, with one value per line; the same line number ties them
  // together.
  int item, open, serial, lot, location;
};

// Goes from the item to its orders and, in each, picks the lines that name the item. The result
// has one entry per matching line, so several may carry the same marks.
stock open_lines(const record_buffer* item, const order_layout& in) {
  stock lines;
  std::unordered_set<mlDMA> seen;
  for (int n = 1, count = occ_count_values(item, in.orders); n <= count; ++n) {
    const mlDMA address = occ_value(item, in.orders, n);
    // All matching lines of an order are collected on its first visit. An order listed twice in
    // the item would otherwise have its quantities counted twice.
    if (!seen.insert(address).second) continue;
    const record_ptr order = read(in.table, address);
    const record_buffer* r = order.get();
    for (int line = occ_count_values(r, in.item); line > 0; --line)
      if (occ_value(r, in.item, line) == head_of(item)->address)
        lines.push_back({.quantity = decimal_quantity(occ_text(r, in.open, line)),
                         .of = {occ_value(r, in.serial, line), occ_value(r, in.lot, line),
                                occ_value(r, in.location, line)}});
  }
  return lines;
}

}

stock committed_stock(const record_buffer* item) {
  return open_lines(item, {inventory::value::orders, T_ORDER, ko::value::item, ko::text::open,
                           ko::value::serial, ko::value::lot, ko::value::location});
}

// They are ordered in packs where the item is bought so, and its stock counts pieces.
stock ordered_stock(const record_buffer* item) {
  stock lines = open_lines(item, {inventory::value::purchase_orders, T_BQ, bq::value::item, bq::text::open,
                                  bq::value::serial, bq::value::lot, bq::value::location});
  // A ratio of zero means there is nothing to convert, and the quantities stay as the order has
  // them.
  if (const amount pieces = fixed_int(item, inventory::fixed::unit_ratio))
    for (stock_entry& line : lines) line.quantity = scaled_product(line.quantity, pieces, quantity_one);
  return lines;
}

namespace {

using is = inventoryaux::flags;
using columns = std::vector<row_list::column>;
constexpr std::uint32_t figure = shown_as::figure;

// The cells that add_mark and row_of build must follow the order of these headings.
const columns of_marks{
    {"Invent Aux#", 150}, {"Description", 120}, {"Serial#", 80}, {"Location", 80}, {"On Hand", 80, figure}};
const columns of_flowers{{"Invent#", 100}, {"Type", 140}, {"Description", 200}, {"Available", 90, figure}};
const columns of_locations{{"Location", 100}, {"Invent#", 120},        {"Description", 180},
                           {"Part#", 120},    {"On Hand", 80, figure}, {"Available", 80, figure}};
const columns of_items{{"Invent#", 140},
                       {"Description", 200},
                       {"Part#", 140},
                       {"On Hand", 80, figure},
                       {"Available", 80, figure}};

std::string description_of(const record_buffer* r, bool dormant) {
  return (dormant ? "[DORMANT] " : "") + text_in(r, inventory::text::description);
}

// The later of the two dates counts, and a mark with neither never expires. With a last day of
// 1000 the mark still passes on day 1014 and has expired from day 1015.
bool has_expired(const record_buffer* mark) {
  constexpr int days_of_grace = 14;
  const std::int64_t last_day = std::max(fixed_int(mark, inventoryaux::fixed::sold_until),
                                         fixed_int(mark, inventoryaux::fixed::sold_until_2));
  return last_day && last_day + days_of_grace < today();
}

// Marks -----------------------------------------------------------------------------------------------------

bool is_of_wanted_kind(const PWS* task, std::int64_t kind) {
  // The flags add up: with serials and lots both asked for, either kind passes. With none raised,
  // every kind does.
  const std::int64_t wanted = (task->has(flag::serials_only) ? is::serial : 0) |
                              (task->has(flag::lots_only) ? is::lot : 0) |
                              (task->has(flag::locations_only) ? is::location : 0);
  return !wanted || kind & wanted;
}

// Keeps a serial number from being picked for two lines of one document. The current line is left
// out, so that its own serial can be chosen again.
bool is_on_another_line(const PWS* task, mlDMA serial) {
  if (!task->work_record) return false;
  // The serial number's field comes directly behind the item's, which is the current prompt;
  // taken_by_lines relies on the same layout.
  const int serials = task->curprompt + 1;
  for (int line = occ_count_values(0, serials); line > 0; --line)
    if (line != task->curline && occ_value(0, serials, line) == serial) return true;
  return false;
}

void add_mark(const record_buffer* r, std::vector<pick_row>& rows) {
  const std::string item = number_of(T_ITEM, occ_value(r, inventoryaux::value::items, 1));
  // The location of a mark is itself a record of the same table, so its description takes a second
  // read.
  const record_ptr location = read(T_AUX, occ_value(r, inventoryaux::value::location, 1));
  const bool dormant = fixed_int(r, inventoryaux::fixed::flags) & is::dormant;
  rows.push_back({.value = head_of(r)->address,
                  .cells = {text_in(r, inventoryaux::text::number),
                            description_of(r, dormant) + (item.empty() ? "" : " (" + item + ")"),
                            text_in(r, inventoryaux::text::second_number),
                            text_in(location, inventoryaux::text::description),
                            quantity_cell(mark_count(r))}});
}

// The key of a mark names only its first item; lots and locations may have more.
std::unordered_set<mlDMA> lots_and_locations_of(mlDMA item) {
  // Serials are ruled out by the flags in the key itself, before their addresses are collected.
  constexpr int flags_segment = 2;
  std::unordered_set<mlDMA> marks;
  const index_handle by_item = index_in(T_AUX, inventoryaux::index::item);
  if (!item || !by_item) return marks;
  const auto no_serial = [=](const std::uint8_t* key) {
    return !(number_in_key(by_item, key, flags_segment) & is::serial);
  };
  const key_range keys(current_database(), by_item, "", no_serial, nullptr, item);
  key_range::element at = keys.edge(1);
  // A step may also end at a key that isn't accepted. Such a step adds nothing, but the walk has
  // to go on until the end is reported.
  for (key_range::step_result came; (came = keys.step(at, 1)) != key_range::step_result::at_the_end;)
    if (came == key_range::step_result::found) marks.insert(keys.address_in(at));
  return marks;
}

// The keys tell most of those that are another item's or another customer's.
mlDMA pick_mark(const PWS* task, mlDMA item, const std::string& pattern) {
  constexpr int item_segment = 2, customer_segment = 3;
  const mlDMA customer = is_screen("KO") ? sharpening_customer() : 0;
  const index_handle by_number = index_in(T_AUX, inventoryaux::index::number);
  // Fetched once before the list opens, because takes_key needs it for keys that name another item
  // first.
  const std::unordered_set<mlDMA> shared = lots_and_locations_of(item);
  const auto takes_key = [&](const std::uint8_t* key) {
    // Zero on either side is no conflict: a request without an item or customer takes any key, and
    // a key that names none fits any request.
    const auto names_other = [&](int segment, mlDMA wanted) {
      const mlDMA named = number_in_key(by_number, key, segment);
      return wanted && named && named != wanted;
    };
    // The record's address lies directly behind the key. It is copied out bytewise because that
    // place need not be aligned for an mlDMA.
    mlDMA mark;
    std::memcpy(&mark, key + index_of(by_number).key_length, sizeof mark);
    // A key that names another item still passes if its mark is a lot or location listed under the
    // wanted one. Serials aren't in that set, so another item's serial is dropped here without
    // reading its record.
    return !names_other(customer_segment, customer) &&
           (!names_other(item_segment, item) || shared.contains(mark));
  };
  // The final test, on the record itself. It repeats the question of the item because a key that
  // names no item passes takes_key, and belongs_to settles whether such a mark serves the wanted
  // one.
  const auto takes = [&](const record_buffer* r) {
    const std::int64_t kind = fixed_int(r, inventoryaux::fixed::flags);
    return (!item || belongs_to(r, item)) && is_of_wanted_kind(task, kind) && !has_expired(r) &&
           (!(kind & is::dormant) || task->has(flag::dormant_ok)) &&
           !(kind & is::serial && is_on_another_line(task, head_of(r)->address));
  };
  row_list list("Serial numbers, lots and locations", "", of_marks);
  return list.choose({current_database(), {{by_number, pattern, takes_key, takes}}, add_mark, {by_number}});
}

// Items -----------------------------------------------------------------------------------------------------

struct item_list {
  item_list(PWS*, const item_request&);
  mlDMA choose_match(const std::string& text);
  void add_reply(const std::string& text);

  PWS* task;
  std::uint32_t flags;
  // These two must stay declared ahead of the list, whose columns depend on them, and behind the
  // task they read. Locations take precedence over flowers.
  bool flowers = setting_begins("DIR FLOWER", 'Y'), locations = task->has(flag::directory_reply);
  row_list list{"Items", "inventory", locations ? of_locations : flowers ? of_flowers : of_items};

 private:
  bool fits_category(const std::string&) const;
  bool is_listed(const record_buffer*) const;
  pick_row row_of(mlDMA item, const marks&, const std::string& number, const record_buffer* shown,
                  amount on_hand, std::optional<amount> available) const;
  void add_item(const record_buffer*, std::vector<pick_row>&) const;
  void add_marks(mlDMA item, std::vector<pick_row>&) const;

  // Set from the screen's setting first; the constructor may replace it.
  std::string category = category_filter();
  bool hide_empty = false;
};

item_list::item_list(PWS* t, const item_request& asked) : task(t), flags(asked.flags) {
  // A bar code names definite items, so those found by it are listed even if they are marked as
  // unlisted.
  if (asked.by_code) flags &= ~(item_look_up::no_unlisted_1 | item_look_up::no_unlisted_2);
  const bool dormant = task->has(flag::dormant_ok);
  // Both flags are taken before the early return below, so that screens without a category filter
  // use them up too.
  const bool boxes = task->take(flag::box_items), cases = task->take(flag::case_items);
  hide_empty = !dormant && !asked.by_code && (is_screen("NV") || is_screen("KO")) &&
               setting_begins("DIR ZERO ON HAND", 'N');
  if (!flowers || !filters_by_category()) return;
  if (boxes || cases) hide_empty = false;
  // Replaces the category from the settings. Boxes win over cases, and without either option boxes
  // are left out. When dormant items are wanted and no option was given, the filter from the
  // settings stays.
  if (boxes || cases || !dormant) category = boxes ? "BOX" : cases ? "CASE" : "!BOX";
}

// An item without a category is kept out by no filter.
bool item_list::fits_category(const std::string& own) const {
  if (task->has(flag::by_category) &&
      text_match_wild(in_capitals(task->request_text).c_str(), in_capitals(own).c_str()))
    return false;
  if (category.empty() || own.empty()) return true;
  // A leading "!" turns the filter round. With "!BOX" an item of category "BOX" matches the name,
  // and true != true keeps it out; with plain "BOX" true != false lets it in.
  const bool all_but = category[0] == '!';
  const std::string named = category.substr(all_but);
  // The comparison runs both ways, so it doesn't matter which of the two names is the longer.
  return (holds(own, named) || holds(named, own)) != all_but;
}

// Kits and services are never sold out.
bool item_list::is_listed(const record_buffer* r) const {
  // Collects the flags that bar an item under this request; a single one of them set in the item
  // is enough.
  const std::int64_t left_out = (task->has(flag::dormant_ok) ? 0 : inventory::flags::dormant) |
                                (flags & item_look_up::no_unlisted_1 ? inventory::flags::unlisted_1 : 0) |
                                (flags & item_look_up::no_unlisted_2 ? inventory::flags::unlisted_2 : 0);
  const std::int64_t flags_of_item = fixed_int(r, inventory::fixed::flags);
  // The stock on hand is asked for last, and just for items that passed the other tests while
  // empty ones are being hidden.
  return !(flags_of_item & left_out) && fits_category(text_in(r, inventory::text::category)) &&
         (!(flags & item_look_up::labour_only) || is_labour(r)) &&
         (!hide_empty || flags_of_item & inventory::flags::no_stock || on_hand(r));
}

// `shown` is the item; null for the row of a mark.
pick_row item_list::row_of(mlDMA item, const marks& of, const std::string& number, const record_buffer* shown,
                           amount on_hand, std::optional<amount> available) const {
  const std::string description =
      description_of(shown, fixed_int(shown, inventory::fixed::flags) & inventory::flags::dormant);
  pick_row row{item, {of.serial, of.lot, of.location}};
  // Flowers have a single figure: what is available or, in a mark's row, which has no such figure,
  // the count of the mark.
  if (flowers && !locations)
    row.cells = {number, text_in(shown, inventory::text::category), description,
                 quantity_cell(available.value_or(on_hand))};
  else
    row.cells = {number, description, text_in(shown, inventory::text::part_numbers), quantity_cell(on_hand),
                 available ? quantity_cell(*available) : ""};
  // The locations list has the same columns as the items list with the station in front, so one
  // inserted cell is enough.
  if (locations) row.cells.insert(row.cells.begin(), global.station_code);
  return row;
}

void item_list::add_marks(mlDMA item, std::vector<pick_row>& to) const {
  const index_handle by_item = index_in(T_AUX, inventoryaux::index::item);
  if (!by_item) return;
  const int db = current_database();
  std::vector<std::tuple<std::string, marks, amount>> rows;
  // The extra 8 bytes leave room for the record address that follows a key.
  std::uint8_t key[most_key_bytes + 8] = {};
  put_key_number(key, by_item, 1, item);
  // ixbest and ixstep leave the key they reached in the buffer. Its first bytes are the item, so a
  // difference there shows that the item's marks are at an end.
  for (mlDMA at = ixbest(db, by_item, key); at && !std::memcmp(key, &item, sizeof item);
       at = ixstep(db, by_item, key, 1)) {
    const record_ptr r = read(T_AUX, at);
    const std::int64_t kind = fixed_int(r.get(), inventoryaux::fixed::flags);
    marks of;
    of.place_for(r.get()) = at;
    // Lots are held to their dates here, whereas pick_mark applies has_expired to every kind.
    if (!r || (kind & is::dormant && !task->has(flag::dormant_ok)) || (of.lot && has_expired(r.get())))
      continue;
    const char* label = of.serial ? "{{c=green}}S/N: " : of.lot ? "{{c=green}}Lot: " : "{{c=green}}Loc: ";
    rows.emplace_back(label + text_in(r, inventoryaux::text::number), of, mark_count(r.get()));
  }
  // The label is part of the sorted text, so it groups the kinds: "Loc" comes before "Lot" and
  // both before "S/N", each group then running by its numbers.
  std::ranges::sort(rows, {}, [](const auto& row) -> const std::string& { return std::get<0>(row); });
  for (const auto& [number, of, count] : rows) to.push_back(row_of(item, of, number, nullptr, count, {}));
}

namespace {

struct item_figures {
  amount held, available;
};
// What is available is the stock on hand less the open lines of orders: 10 on hand with open lines
// of 4 and 3 leaves 3. It goes below zero when more is ordered than there is.
item_figures own_figures(const record_buffer* item) {
  item_figures f{on_hand(item), on_hand(item)};
  for (const stock_entry& line : committed_stock(item)) f.available -= line.quantity;
  return f;
}

// There are as many "Roses, assorted" as there are roses.
item_figures figures_of(const record_buffer* item) {
  item_figures all = own_figures(item);
  if (!(fixed_int(item, inventory::fixed::flags) & inventory::flags::no_stock) || !stands_for_category(item))
    return all;
  index_cursor goods(current_database(), inventory::table, inventory::index::category);
  for (mlDMA at = goods.is(occ_text(item, inventory::text::category, 1)).first(); at; at = goods.next()) {
    // The item itself belongs to the category too. It is already in the sum and must not be added
    // again.
    const record_ptr r = at == head_of(item)->address ? nullptr : read(T_ITEM, at);
    if (!r) continue;
    const item_figures its = own_figures(r.get());
    all.held += its.held;
    all.available += its.available;
  }
  return all;
}

}

// The item's row goes in before those of its marks, so they stand beneath it.
void item_list::add_item(const record_buffer* r, std::vector<pick_row>& to) const {
  const mlDMA at = head_of(r)->address;
  const auto [held, available] = figures_of(r);
  to.push_back(row_of(at, {}, text_in(r, inventory::text::number), r, held, available));
  if (!(flags & item_look_up::no_mark_rows)) add_marks(at, to);
}

mlDMA item_list::choose_match(const std::string& text) {
  std::optional<word_search> words;
  // In this mode the text is a set of words to search for. Without a word there is nothing to look
  // up, and the list opens without a source.
  if (task->has(flag::directory_mode) && words.emplace(text).is_empty()) return list.choose();
  pick_source from{.database = current_database()};
  from.rows = [this](record_buffer* r, std::vector<pick_row>& to) { add_item(r, to); };
  for (const int index : {inventory::index::number, inventory::index::word, inventory::index::part_number})
    from.finds_by.push_back(index_in(T_ITEM, index));
  const bool labour = flags & item_look_up::labour_only;
  const int first = labour ? inventory::index::labour : inventory::index::number;
  // Up to one character is looked up by item number alone, since it would match too much
  // elsewhere. Longer texts and words run through all indexes from number to labour, which relies
  // on their numbers being consecutive.
  const int last = !labour && !words && text.size() <= 1 ? first : inventory::index::labour;
  for (int number = first; number <= last; ++number) {
    pick_run run{index_in(T_ITEM, number), words ? "*" : with_star(text)};
    // With words the pattern lets every key through and the word test decides. The index is
    // captured by value because the run is moved away at the end of this pass.
    if (words)
      run.takes_key = [&, index = run.index](const std::uint8_t* key) { return words->fits_key(index, key); };
    // The key may show just part of what was searched for, so the words are tested once more
    // against the whole record.
    run.takes = [&](record_buffer* r) { return is_listed(r) && (!words || words->fits(r)); };
    from.runs.push_back(std::move(run));
  }
  return list.choose(from);
}

// The rows are another party's: none of them is an item of this company.
constexpr std::uint64_t foreign_row = 10000;

void item_list::add_reply(const std::string& text) {
  const record_ptr reply = reply_of_caller(text);
  // The first field of a row must be filled: the first empty one ends the reply.
  for (int n = 1; !text_in(reply, 1, n).empty(); ++n) {
    std::vector<std::string> cells;
    for (std::size_t field = 1; field <= of_locations.size(); ++field)
      cells.push_back(text_in(reply, static_cast<int>(field), n));
    // All these rows share one value. It says that something was chosen, and item_pick_list turns
    // it into 0 before it can be taken for an item's address.
    list.add(foreign_row, std::move(cells));
  }
  *task->directory_kind = 0;
}

}

// Returns the chosen item, or the mark if marks were asked for; 0 means that nothing usable was
// chosen. `mark` is written for item lists alone, so callers must set it beforehand.
mlDMA item_pick_list(const item_request& asked, const std::string& text, mlDMA* mark) {
  if (seed_mode()) return 0;
  PWS* task = current_pws();
  const bool outside = task->has(flag::directory_mode);
  if (!outside) task->raise(flag::picked);
  if (asked.of_marks) return pick_mark(task, asked.item, with_star(text));
  item_list items(task, asked);
  // The flag may be taken only after the item_list is built, since its constructor reads it to
  // choose the columns.
  const bool replied = task->take(flag::directory_reply) && !outside;
  if (replied) items.add_reply(text);
  const mlDMA chosen = replied ? items.list.choose() : items.choose_match(text);
  const marks of = items.list.further_values();
  // A mark's row has one of the three set and an item's row none, so joining them by "or" gives
  // that mark or 0.
  if (mark) *mark = chosen ? of.serial | of.lot | of.location : 0;
  return replied ? 0 : chosen;
}

// Stock for a line ------------------------------------------------------------------------------------------

namespace {

// Filled and emptied by goods_coming_back, one list per thread.
thread_local std::vector<sold_goods> coming_back;

// Returning goods are added as entries of their own, even where the stock has an entry with the
// same marks; groups_to_offer joins them.
stock stock_for_document(mlDMA item) {
  stock entries = stock_of(read(T_ITEM, item).get());
  for (const sold_goods& sold : coming_back)
    if (sold.item == item) entries.push_back(sold.entry);
  return entries;
}

// One shared mark is enough, and an entry counts once however many it shares. With no marks given
// the total is 0, which entry_pick_list relies on to go on asking.
amount held_with(const stock& entries, const marks& given) {
  amount total = 0;
  for (const stock_entry& e : entries)
    if (std::ranges::any_of(given.all(), [&](mlDMA mark) { return mark && e.of.has(mark); }))
      total += e.quantity;
  return total;
}

// What the lines of the document on the screen take already. Behind its item each keeps its three marks.
amount taken_by_lines(const PWS* task, mlDMA item, const marks& of) {
  constexpr struct {
    const char *screen, *label;
  } quantities[] = {{"NV", "QS"}, {"KO", "ND"}, {"ARMEMO", "QA"}, {"APMEMO", "QA"}, {"IC", "QU"}};
  // On a screen that isn't in the table the column stays 0, the loop doesn't run and nothing
  // counts as taken.
  const auto here = std::ranges::find_if(quantities, [](const auto& q) { return is_screen(q.screen); });
  const int column = here == std::end(quantities) ? 0 : find_label(here->label), items = task->curprompt;
  amount total = 0;
  for (int line = column ? occ_count_values(0, items) : 0; line > 0; --line)
    if (occ_value(0, items, line) == item &&
        of == marks{occ_value(0, items + 1, line), occ_value(0, items + 2, line),
                    occ_value(0, items + 3, line)})
      total += decimal_quantity(occ_text(0, column, line));
  return total;
}

// The entries that have the given marks, those with the same three as one.
stock groups_to_offer(const PWS* task, mlDMA item, const stock& entries, const marks& given) {
  constexpr std::size_t most = 800;
  stock groups;
  for (std::size_t n = 0; n < std::min(entries.size(), most); ++n) {
    const stock_entry& e = entries[n];
    // Stricter than held_with: an entry is offered if it has all the given marks, not just one of
    // them.
    if (!std::ranges::all_of(given.all(), [&](mlDMA mark) { return e.of.has(mark); })) continue;
    if (const auto same = std::ranges::find(groups, e.of, &stock_entry::of); same != groups.end())
      same->quantity += e.quantity;
    else
      groups.push_back({.quantity = e.quantity - taken_by_lines(task, item, e.of), .of = e.of});
  }
  // Has to wait until all entries are in, because a group can start below zero and be lifted by a
  // later entry: 3 - 4 = -1, then -1 + 7 = 6.
  std::erase_if(groups, [](const stock_entry& group) { return group.quantity <= 0; });
  return groups;
}

}

// Replaces the thread's whole list, so such objects must not be nested: the end of an inner one
// empties the list for the outer one too.
goods_coming_back::goods_coming_back(std::vector<sold_goods> sold) { coming_back = std::move(sold); }
goods_coming_back::~goods_coming_back() { coming_back.clear(); }

// True means that `of`, and perhaps `quantity`, were changed and the caller has to write the field
// anew. False leaves both as they were.
bool entry_pick_list(std::uint32_t flags, mlDMA item, marks& of, amount& quantity) {
  PWS* task = current_pws();
  const stock entries = stock_for_document(item);
  // Without marks typed there is nothing to choose if the rules are off or no entry carries a
  // mark.
  if (!of.any() && (flags & look_up::no_rules ||
                    std::ranges::none_of(entries, [](const stock_entry& e) { return e.of.any(); })))
    return false;
  if (held_with(entries, of) >= quantity) return false;
  const record_ptr first = read(T_AUX, of.serial ? of.serial : of.lot ? of.lot : of.location);
  if (fixed_int(first.get(), inventoryaux::fixed::flags) & is::by_amount) return false;
  // The default location is taken without asking if it can supply the whole quantity by itself.
  if (const marks usual{.location = global.default_location};
      !of.any() && usual.any() && held_with(entries, usual) >= quantity) {
    of = usual;
    return true;
  }

  const stock groups = groups_to_offer(task, item, entries, of);
  const std::uint64_t status = global.lookup_status();  // tells of the item, whatever is chosen here
  row_list list(("Stock of " + number_of(T_ITEM, item)).c_str(), "",
                {{"Serial#", 100}, {"Lot#", 100}, {"Location", 100}, {"On Hand", 90, figure}});
  // Rows are numbered from 1 in the order of the groups, so 0 stays free for "nothing chosen" and
  // row 1 is groups[0].
  for (const stock_entry& group : groups)
    list.add(list.count() + 1, {number_of(T_AUX, group.of.serial), number_of(T_AUX, group.of.lot),
                                number_of(T_AUX, group.of.location), quantity_cell(group.quantity)});
  const std::uint64_t row = list.choose();
  global.lookup_status() = status;
  if (!row) {
    // Tells the caller that the user declined to choose; showinv looks for this flag.
    if (task->parent_pws) task->raise(flag::no_stock_choice);
    return false;
  }
  of = groups[row - 1].of;
  // The line gets what the group can give: 12 wanted from a group of 9 becomes 9, and the user is
  // told.
  if (groups[row - 1].quantity < quantity) {
    quantity = groups[row - 1].quantity;
    show_alert(alert::refusal, "Insufficient quantity");
  }
  return true;
}

}

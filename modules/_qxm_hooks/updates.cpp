/*
 * Turns an order's items, customer and receivers into numbered exchange records, and files such
 * records in the database that receives them. Addresses don't travel: links go out as item numbers
 * or name codes and are looked up again on arrival. So the order of lines matters: components
 * stand before the item made of them, and ship-tos are filed before the customer who lists them.
 * Sending and taking share the tables of field numbers and the joints, so both sides change
 * together. Taking runs inside all_or_nothing, and one line that fails makes the whole update
 * fail.
 */
#include "updates.h"

#include <array>
#include <set>

#include "alerts/alerts.h"
#include "get/common.h"
#include "masters/masters.h"
#include "tables/ar.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/name.h"

namespace {

// Items use the first, names the second. A text must be split by the one it was joined with, or it
// stays a single piece.
constexpr char joint = '^', line_joint = '\xFE';  // between texts that travel as one item
using columns = inventory::text;

// Replaces one for one, so empty lines keep their places: "A", "" and "B" become "A^^B".
std::string joined(std::string lines, char by) {
  std::ranges::replace(lines, '\xFF', by);
  return lines;
}
// Occurrence 0 means all lines of the field in one string, with '\xFF' between them.
std::string whole(const record_buffer* r, int field) { return occ_text(r, field, 0); }

// The fields of an item as the update numbers them, copied as they are.
constexpr struct {
  int sent, stored;
  // With lines set, the field travels joined and is put back whole; otherwise only its first line
  // is written. Those with is_figure are tested before anything is filed.
  bool lines = false, is_figure = false;
} item_texts[] = {
    {2, columns::description},
    {3, columns::part_numbers, true},
    {5, columns::price, true, true},
    {6, columns::weight, false, true},
    {7, columns::weight_part, false, true},
    {8, columns::weight_divisor, false, true},
    {9, columns::product},
    {10, columns::category},
    {11, columns::unit},
    {12, columns::exchanged},
};
namespace sent {
// Together with item_texts this numbers the fields without overlap: 4 fills the gap between 3 and
// 5, and those after photos run from 14 to 17.
enum { number = 1, role_names = 4, photos = 13, components, component_names, quantities, component_texts };
}

bool is_bouquet(const record_buffer* item) {
  return get::same_text(text_in(item, columns::category), "BOUQUET");
}

// Items -----------------------------------------------------------------------------------------------------

struct item_collector {
  item_update update;
  std::set<mlDMA> seen;  // an item that holds itself ends there
  // The line last written. It rises only when an item is put, so the lines have no gaps;
  // take_items stops at the first line without a number.
  int count = 0;

  // Goes down first and writes on the way back. For A made of B and C the lines are B, C, A, so
  // whoever takes them in order has the components before the recipe that links to them.
  void add(mlDMA address) {
    // The address is noted before the components are visited; that ends a circle, and also keeps
    // an item used twice from being sent twice.
    const record_ptr item = seen.insert(address).second ? get::read(T_ITEM, address) : nullptr;
    if (!item) return;
    const int components = occ_count_values(item.get(), inventory::value::components);
    for (int n = 1; n <= components; ++n) add(occ_value(item.get(), inventory::value::components, n));
    put(item.get(), ++count);
  }

  void put(const record_buffer* item, int line) {
    exchange_record& to = update.file.record;
    to.put(sent::number, line, text_in(item, columns::number));
    for (const auto& t : item_texts)
      to.put(t.sent, line, t.lines ? joined(whole(item, t.stored), joint) : text_in(item, t.stored));
    // An address means something only in its own database, so role names go as codes and
    // components as item numbers.
    to.put(sent::role_names, line, numbers(item, inventory::value::role_names, T_NAME));
    to.put(sent::components, line, numbers(item, inventory::value::components, T_ITEM));
    // Names, quantities and texts stand beside the components by position, so all four lists must
    // keep their empty places.
    to.put(sent::component_names, line, joined(whole(item, columns::component_name), joint));
    to.put(sent::quantities, line, joined(whole(item, columns::component_quantity), joint));
    to.put(sent::component_texts, line, joined(whole(item, columns::component_text), joint));
    if (!is_bouquet(item)) return;
    to.put(sent::photos, line, joined(whole(item, columns::photos), joint));
    // The record gets the stored paths, the list of files only bare names. Without a slash
    // find_last_of gives npos, and npos + 1 is 0, so the whole text is kept; a path that ends in a
    // slash gives nothing and is left out.
    for (const std::string& path : column(item, columns::photos).texts)
      if (const std::string bare = path.substr(path.find_last_of("/\\") + 1); !bare.empty())
        update.photos.push_back(bare);
  }

  // The joint depends on n and not on what has been gathered, so even an empty first number keeps
  // its place.
  static std::string numbers(const record_buffer* item, int links, table_slot table) {
    std::string all;
    for (int n = 1, last = occ_count_values(item, links); n <= last; ++n)
      all += (n > 1 ? std::string(1, joint) : "") + get::number_of(table, occ_value(item, links, n));
    return all;
  }
};

// Replaces all links of the field: the old ones go first, so a shorter list leaves none of them
// behind.
void put_links(record_buffer* item, int field, const std::string& numbers, table_slot table, int index) {
  occ_put_value(item, field, 0, 0);
  int n = 0;
  for (const std::string& number : get::split(numbers, joint)) {
    const mlDMA found = number.empty() ? 0 : get::find_exact(table, index, number);
    // n also counts numbers that are empty or not found. "A^^C" sets links 1 and 3, and C stays
    // beside its own quantity.
    if (++n; found) occ_put_value(item, field, n, found);
  }
}

// Costs and stock go down from an item to its components, so no item may come back to itself.
bool holds_item(mlDMA item, mlDMA wanted, int depth = 0) {
  // Recipes nested this deep count as circular. It also ends the search when stored recipes
  // already form a circle that doesn't include the wanted item.
  constexpr int deepest = 20;
  if (item == wanted || depth == deepest) return true;
  const record_ptr r = get::read(T_ITEM, item);
  for (int n = occ_count_values(r.get(), inventory::value::components); n > 0; --n)
    if (holds_item(occ_value(r.get(), inventory::value::components, n), wanted, depth + 1)) return true;
  return false;
}

// Asks whether any component leads back to the item: if A is to get B, and B holds C, which holds
// A, the answer is no. Unknown numbers get no link and so can't close a circle.
bool is_sound_recipe(const std::string& numbers, mlDMA item) {
  return std::ranges::none_of(get::split(numbers, joint), [=](const std::string& number) {
    const mlDMA component = number.empty() ? 0 : get::find_exact(T_ITEM, inventory::index::number, number);
    return component && holds_item(component, item);
  });
}

mlDMA item_named(const std::string& number, const std::string& description) {
  if (const mlDMA found = get::find_exact(T_ITEM, inventory::index::number, number)) return found;
  // A new item goes through the master's card, like one typed in. The blank card has all fields of
  // its kind and serves as the state before, so only CODE and NAME differ.
  card blank{.kind = master_kind_named("INVENTORY")};
  blank.fields.resize(blank.kind->fields.size());
  card made = blank;
  made["CODE"] = {number};
  // Without a description the number serves as the name.
  made["NAME"] = {description.empty() ? number : description};
  return file_card(current_database(), blank, made).address;
}

// A photo comes under its bare name, and lies where partners put them.
std::string own_photos(const std::string& sent_photos) {
  // Cuts the sender's folders off and puts this side's in front. Nothing is added between
  // exchange_folder() and "photos/", so the former must end in its own separator. The '\xFF'
  // between paths makes them lines of one field.
  std::string all;
  for (const std::string& path : get::split(sent_photos, joint))
    if (const std::string bare = path.substr(path.find_last_of("/\\") + 1); !bare.empty())
      all += (all.empty() ? "" : "\xFF") + exchange_folder() + "photos/" + bare;
  return all;
}

// Prices, weights and what a recipe takes: whole numbers, whose last digits are decimals. What else has come
// would be read as another figure.
bool has_sound_figures(const exchange_record& r, int line) {
  // A field may hold several figures, "120^95" for instance; each piece is tested alone, and one
  // bad piece refuses the line.
  const auto are_whole = [&](int field) {
    return std::ranges::all_of(get::split(r.text(field, line), joint),
                               [](const std::string& text) { return is_figure(text, true); });
  };
  // Quantities aren't in item_texts, so they are tested on their own.
  return are_whole(sent::quantities) &&
         std::ranges::all_of(item_texts, [&](const auto& t) { return !t.is_figure || are_whole(t.sent); });
}

bool take_item(const exchange_record& r, int line) {
  // The cut number serves both to find the item and to create it, so a long one finds the same
  // item the next time.
  const std::string number = r.text(sent::number, line).substr(0, 20);
  const mlDMA address = item_named(number, r.text(2, line));
  // Read after item_named, which may just have created the item; it is what the changed record is
  // compared with at the end.
  const record_ptr before = get::read(T_ITEM, address);
  record_ptr item = lock_of(current_database(), T_ITEM, address);
  if (!item || !before) return false;
  for (const auto& t : item_texts) {
    std::string text = r.text(t.sent, line);
    if (t.lines) std::ranges::replace(text, joint, '\xFF');
    occ_put_text(item.get(), t.stored, t.lines ? 0 : 1, text.c_str());
  }
  put_links(item.get(), inventory::value::role_names, r.text(sent::role_names, line), T_NAME,
            name::index::code);
  // Only bouquets are sent with photos; for other items the text is empty, and so the field is
  // emptied.
  occ_put_text(item.get(), columns::photos, 0, own_photos(r.text(sent::photos, line)).c_str());
  // A circular recipe is passed over: components, names, quantities and texts all stay as they
  // were, while the rest of the item is still taken. The four change together or not at all, since
  // they belong together by position.
  if (const std::string components = r.text(sent::components, line); is_sound_recipe(components, address)) {
    put_links(item.get(), inventory::value::components, components, T_ITEM, inventory::index::number);
    constexpr std::pair<int, int> beside[] = {{sent::component_names, columns::component_name},
                                              {sent::quantities, columns::component_quantity},
                                              {sent::component_texts, columns::component_text}};
    for (const auto& [from, to] : beside) {
      std::string text = r.text(from, line);
      std::ranges::replace(text, joint, '\xFF');
      occ_put_text(item.get(), to, 0, text.c_str());
    }
  }
  // An unchanged record counts as success without being written, so taking the same update again
  // writes nothing here.
  return !rccmp(before.get(), item.get()) || rcwrtd(current_database(), item);
}

// Names -----------------------------------------------------------------------------------------------------

constexpr std::int64_t dormant_bits = name::flags::vendor_dormant | name::flags::customer_dormant |
                                      name::flags::employee_dormant | name::flags::dormant |
                                      name::flags::other_dormant;

// Sending reads the record by stored, taking fills the card by label; a new row serves both.
constexpr struct {
  int sent;
  const char* label;
  int stored;
} name_texts[] = {
    {3, "SEARCH", name::text::search_names},
    {5, "CITY", name::text::city},
    {6, "STATE", name::text::state},
    {7, "ZIP", name::text::postal_code},
    {8, "COUNTRY", name::text::country},
    {9, "PHONE", name::text::phones},
    {10, "PHONEKIND", name::text::phone_kinds},
    {11, "NOTES", name::text::notes},
};
namespace sent_name {
// The numbers left out here, 3 and 5 to 11, are those of name_texts; search is in both.
enum { code = 1, names, search, addresses, emails = 12, exchanged, flags, buyer, ship_via, terms = 18, once };
}

// Where a partner's files go is each company's own affair.
card_lines without_sites(card_lines emails) {
  // Applied when sending and again when taking, so a site passes in neither direction, whatever
  // the other side sends.
  std::erase_if(emails, [](const std::string& line) { return is_site(line); });
  return emails;
}

// The first line is told by its address, not by an empty result, so an empty first line still gets
// its joint.
std::string as_one(const card_lines& lines) {
  std::string all;
  for (const std::string& line : lines)
    all += (&line == lines.data() ? "" : std::string(1, line_joint)) + line;
  return all;
}

void send_name(exchange_record& to, int line, const record_buffer* who) {
  to.put(sent_name::code, line, text_in(who, name::text::code));
  to.put(sent_name::names, line, joined(whole(who, name::text::name), line_joint));
  to.put(sent_name::addresses, line, joined(whole(who, name::text::address), line_joint));
  for (const auto& t : name_texts) to.put(t.sent, line, joined(whole(who, t.stored), line_joint));
  to.put(sent_name::emails, line, as_one(without_sites(lines_of(who, name::text::emails))));
  to.put(sent_name::exchanged, line, joined(whole(who, name::text::exchanged), line_joint));
  // All flags are sent as one decimal number; put_rest picks out the dormant bits.
  to.put(sent_name::flags, line, std::to_string(fixed_int(who, name::fixed::flags)));
}

card_lines sent_lines(const exchange_record& r, int field, int line) {
  // An empty text means no lines, not one empty line. Empty lines at the end are dropped, those
  // between others stay: "a", "", "b", "" gives three.
  card_lines lines = r.text(field, line).empty() ? card_lines{} : get::split(r.text(field, line), line_joint);
  while (!lines.empty() && lines.back().empty()) lines.pop_back();
  return lines;
}

void fill_card(card& c, const exchange_record& r, int line) {
  const auto put_pair = [&](int field, const char* first, const char* second) {
    card_lines lines = sent_lines(r, field, line);
    // Makes sure that both can be read below. A missing or empty one clears its card field, and
    // lines after the second aren't taken.
    lines.resize(std::max<std::size_t>(lines.size(), 2));
    for (int n = 0; n < 2; ++n)
      c[n ? second : first] = lines[n].empty() ? card_lines{} : card_lines{lines[n]};
  };
  c["CODE"] = {r.text(sent_name::code, line)};
  put_pair(sent_name::names, "NAME", "NAME2");
  put_pair(sent_name::addresses, "STREET", "STREET2");
  for (const auto& t : name_texts) c[t.label] = sent_lines(r, t.sent, line);
  card_lines emails = without_sites(sent_lines(r, sent_name::emails, line));
  // The sites already on the card are added to the addresses that came. This has to happen before
  // EMAIL is overwritten, or they would be lost.
  for (const std::string& own : c["EMAIL"])
    if (is_site(own)) emails.push_back(own);
  c["EMAIL"] = emails;
}

// What no card shows.
bool put_rest(mlDMA address, const exchange_record& r, int line) {
  record_ptr who = lock_of(current_database(), T_NAME, address);
  if (!who) return false;
  // Only the dormant bits are taken from the sender. If they were 6, a stored 13 and a sent 3
  // would give 9 | 2 = 11. Without sent flags atoll gives 0, and the name is no longer dormant.
  const std::int64_t sent = std::atoll(r.text(sent_name::flags, line).c_str()) & dormant_bits,
                     stored = fixed_int(who.get(), name::fixed::flags);
  const std::string exchanged = as_one(sent_lines(r, sent_name::exchanged, line));
  if (stored == ((stored & ~dormant_bits) | sent) && whole(who.get(), name::text::exchanged) == exchanged)
    return true;
  put_fixed_int(who.get(), name::fixed::flags, (stored & ~dormant_bits) | sent);
  occ_put_text(who.get(), name::text::exchanged, 0, exchanged.c_str());
  return rcwrtd(current_database(), who);
}

bool take_name(const master_kind& kind, const exchange_record& r, int line,
               const std::function<void(card&)>& more = nullptr) {
  const int db = current_database();
  // The new card starts as a copy of the stored one, so fields that the update doesn't bring keep
  // their contents.
  const card before = read_card(db, kind, find_name(r.text(sent_name::code, line)));
  card now = before;
  fill_card(now, r, line);
  // Runs after fill_card, so what it sets prevails.
  if (more) more(now);
  const card_result filed = file_card(db, before, now);
  if (!filed.address) show_alert(alert::error, (r.text(sent_name::code, line) + ": " + filed.why).c_str());
  // The address comes from the filing, because a new name had none before. When the card was
  // refused, put_rest isn't tried.
  return filed.address && put_rest(filed.address, r, line);
}

}

item_update items_of(const record_buffer* order) {
  // One collector for the whole order: an item on two of its lines, or in two recipes, is sent
  // once.
  item_collector all;
  for (int line = 1, last = occ_count_values(order, ko::value::item); line <= last; ++line)
    all.add(occ_value(order, ko::value::item, line));
  // A member isn't moved on return by itself; without std::move the record and the photo list
  // would be copied.
  return std::move(all.update);
}

bool take_items(const exchange_record& r) {
  // All lines are tested before the first is filed, so a bad figure is told before any change has
  // begun.
  for (int line = 1; !r.text(sent::number, line).empty(); ++line)
    if (!has_sound_figures(r, line)) {
      show_alert(alert::error, (r.text(sent::number, line) + ": One of its figures is none.").c_str());
      return false;
    }
  return all_or_nothing(current_database(), [&] {
    for (int line = 1; !r.text(sent::number, line).empty(); ++line)
      if (!take_item(r, line)) return false;
    return true;
  });
}

exchange_file customer_update_of(const record_buffer* order) {
  exchange_file file{exchange_kind::customer};
  exchange_record& to = file.record;
  const record_ptr who = get::read(T_NAME, occ_value(order, ko::value::customer, 1));
  // Without a customer the record stays empty; take_customer then finds no code and succeeds
  // without a change.
  if (!who) return file;
  send_name(to, 1, who.get());
  const record_ptr account = get::read(T_CUSTOMER, occ_value(who.get(), name::value::customer, 1));
  to.put(sent_name::buyer, 1, joined(whole(account.get(), ar::text::ordered_by), line_joint));
  to.put(sent_name::ship_via, 1, text_in(account.get(), ar::text::ship_via));
  to.put(sent_name::terms, 1, text_in(account.get(), ar::text::terms));
  int line = 1;
  for (int n = 1, last = occ_count_values(account.get(), ar::value::ship_to); n <= last; ++n)
    if (const record_ptr ship_to = get::read(T_NAME, occ_value(account.get(), ar::value::ship_to, n));
        ship_to)
      send_name(to, ++line, ship_to.get());
  const mlDMA goes_to = occ_value(order, ko::value::ship_to, 1);
  const record_ptr receiver = get::read(T_NAME, goes_to);
  const bool is_sent =
      goes_to == head_of(who.get())->address || occ_locate_value(account.get(), ar::value::ship_to, goes_to);
  if (!receiver || is_sent) return file;
  send_name(to, ++line, receiver.get());
  // Tells take_customer that this receiver belongs to the one order and must not join the
  // customer's ship-tos.
  to.put(sent_name::once, line, "Y");
  return file;
}

// What is known of this company itself, of its customers, vendors and employees is its own affair.
static bool is_known_better_here(const std::string& code) {
  const record_ptr who = get::read(T_NAME, find_name(code));
  return code == own_code() ||
         std::ranges::any_of(std::array{name::value::customer, name::value::vendor, name::value::employee},
                             [&](int account) { return occ_value(who.get(), account, 1) != 0; });
}

bool take_customer(const exchange_record& r) {
  return all_or_nothing(current_database(), [&] {
    card_lines ship_tos;
    // Begins behind the customer: his card lists these codes as SHIPTO, so their names are filed
    // first.
    for (int line = 2; !r.text(sent_name::code, line).empty(); ++line) {
      const std::string& code = r.text(sent_name::code, line);
      const bool is_his = r.text(sent_name::once, line).empty();
      // Only a receiver for one order is passed over; the customer's own ship-tos are always
      // taken. The other lines go on.
      if (!is_his && is_known_better_here(code)) continue;
      if (!take_name(*master_kind_of(T_NAME), r, line)) return false;
      if (is_his) ship_tos.push_back(code);
    }
    if (r.text(sent_name::code).empty()) return true;
    return take_name(*master_kind_named("AR"), r, 1, [&](card& c) {
      const auto put = [&](const char* label, int field) { c[label] = sent_lines(r, field, 1); };
      put("BUYER", sent_name::buyer);
      put("SHIPVIA", sent_name::ship_via);
      put("TERMS", sent_name::terms);
      // A list that came replaces the stored one entirely; when none came, the stored one stays.
      if (!ship_tos.empty()) c["SHIPTO"] = ship_tos;
    });
  });
}

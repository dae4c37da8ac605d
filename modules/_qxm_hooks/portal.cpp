// Orders of retail customers from an order portal: a clerk copies the page, and it becomes a sales order that
// he looks over and files. The page is a text with labels; what they lead to is looked up in the books.
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "arriving.h"
#include "bookkit/bookkit.h"
#include "driver.h"
#include "get/common.h"
#include "modules/document/long_numbers.h"
#include "orders.h"
#include "platform/windows.h"
#include "screen/screen.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/name.h"

namespace {

// The page --------------------------------------------------------------------------------------------------

struct portal_page {
  std::string text, upper;  // the second for finding labels in any letter case

  explicit portal_page(const std::string& copied) : text(copied), upper(get::upper(copied)) {}

  std::size_t find(const char* label, std::size_t from = 0) const {
    return upper.find(get::upper(label), from);
  }
  bool has(const char* label) const { return find(label) != text.npos; }

  // What stands behind a label, up to the end of its line or to one of `ends`; "" without the label.
  std::string behind(const char* label, std::initializer_list<const char*> ends = {},
                     std::size_t longest = 40) const {
    std::size_t at = find(label);
    if (at == text.npos) return "";
    at = text.find_first_not_of(" :\t\r\n", at + std::strlen(label));
    if (at == text.npos) return "";
    std::string value = text.substr(at, std::min(text.find_first_of("\r\n", at), text.size()) - at);
    for (const char* end : ends) value.resize(std::min(value.find(end), value.size()));
    return trimmed(plain_text(value.substr(0, longest)));
  }

  // All lines behind it, up to the next label.
  std::string address_behind(const char* label) const {
    constexpr std::size_t longest = 399;
    const std::size_t at = find(label) + std::strlen(label);
    std::size_t end = std::min(at + longest, text.size());
    for (const char* next : {"VENDOR:", "CARRIER", "SHIP TO", "PO NUMBER"})
      end = std::min(end, find(next, at));
    std::string lines;
    for (const std::string& line : get::split(text.substr(at, end - at), '\n'))
      if (const std::string shown = trimmed(plain_text(line)); !shown.empty()) lines += "\n" + shown;
    return lines;
  }
};

// "6/3/2026" becomes 06032026. A day without its year is none.
std::string digits_of(const std::string& date) {
  std::string digits;
  for (const std::string& part : get::split(date, '/')) digits += (part.size() == 1 ? "0" : "") + part;
  std::erase_if(digits, [](char c) { return c < '0' || c > '9'; });
  return digits.size() > 4 ? digits : "";
}

// Parties ---------------------------------------------------------------------------------------------------

// By its code, or else by its name. Only customers are billed.
mlDMA party(const portal_page& page, const char* label, const char* title, bool customer, bool& faulty) {
  const std::string key = get::upper(page.behind(label, {" CUSTOMER"}, 20));
  if (key.empty()) return 0;
  const auto fits = [=](mlDMA at) {
    const record_ptr who = get::read(T_NAME, at);
    return who && (!customer || occ_value(who.get(), name::value::customer, 1));
  };
  if (const mlDMA coded = find_name(key); fits(coded)) return coded;
  if (const mlDMA known = find_called(key, fits)) return known;
  faulty = true;
  show_alert(alert::error,
             (std::string("Qorbiq: Can't find ") + title + ":" + with_backslashes(page.address_behind(label)))
                 .c_str());
  return 0;
}

// Items -----------------------------------------------------------------------------------------------------

struct portal_line {
  std::string item, quantity, note;
  std::string stray_number;  // that leads to no item by itself
  amount cents = 0;
  bool has_unclear_price = false;
  mlDMA nursery = 0, ships_from = 0, cross_dock = 0;
};

// "Make at" may have more behind it.
mlDMA role_of(const record_buffer* item, std::initializer_list<const char*> words) {
  const column roles(item, inventory::text::part_numbers);
  for (int n = 1; n <= roles.lines(); ++n)
    for (const char* word : words)
      if (get::holds(roles[n], word)) return occ_value(item, inventory::value::role_names, n);
  return 0;
}

// What stands before an item's figures, behind its "n/a".
std::string description_before(const portal_page& page, std::size_t from, std::size_t at) {
  constexpr std::size_t longest = 200;
  constexpr std::string_view family = "FRESH CUT BOUQUETS";
  std::string block = page.text.substr(from, at - from);
  std::ranges::replace(block, '\t', ' ');
  const std::size_t mark = get::upper(block).rfind("N/A ");
  if (mark == block.npos) return "";
  block = block.substr(mark + 4, longest);
  std::string text = trimmed(plain_text(block.substr(0, block.find_first_of("\r\n"))));
  if (get::upper(text).starts_with(family)) text = trimmed(text.substr(family.size()));
  for (const char* end : {" - ALL AREAS,", " (E), "}) text.resize(std::min(text.find(end), text.size()));
  return text;
}

// Cases alone are sold there. Two of the same number are told apart by their description.
record_ptr case_with(const std::string& sku, const std::string& description, std::string& error) {
  index_cursor items(current_database(), get::index_in(T_ITEM, inventory::index::part_number));
  std::vector<mlDMA> found;
  for (mlDMA at = items.is(sku.c_str()).first(); at; at = items.next())
    if (const record_ptr item = get::read(T_ITEM, at);
        get::upper(text_in(item.get(), inventory::text::category)).starts_with("CASE"))
      found.push_back(at);
  if (found.size() == 1) return get::read(T_ITEM, found[0]);
  mlDMA best = 0;
  std::size_t longest = 0;  // "Sunrise bouquets" stands in "Sunrise bouquets, large", too
  for (const mlDMA at : found) {
    const std::string own = text_in(get::read(T_ITEM, at).get(), inventory::text::description);
    if (own.size() <= longest || !get::holds(description, own)) continue;
    best = at;
    longest = own.size();
  }
  if (best) return get::read(T_ITEM, best);
  error = found.empty() ? "***BAD ITEM CODE*** ITEM: " : "***DUPLICATE ITEM CODE*** ITEM: ";
  return nullptr;
}

// Thousands may be parted by commas: "1,006". In "1,5" it would be another one.
bool parts_thousands(const std::string& figure) {
  for (std::size_t at = figure.find(','); at != figure.npos; at = figure.find(',', at + 1))
    if (std::min(figure.find_first_of(",.", at + 1), figure.size()) - at != 4) return false;
  return true;
}

// The figure behind the last `label` before a place: "0" without one, "" when it can't be read, as "1O" or
// "-6".
std::string figure_before(const portal_page& page, const char* label, std::size_t from, std::size_t before) {
  constexpr std::size_t most_between = 10;
  const std::size_t found = page.upper.rfind(label, before);
  if (found == page.text.npos || found < from) return "0";
  const std::string behind = page.text.substr(found + std::strlen(label));
  const std::size_t at = behind.find_first_of("0123456789");
  if (at > most_between) return "0";
  const std::size_t begin = behind.find_last_of(" :$\t\r\n", at) + 1;
  std::string figure = behind.substr(begin, behind.find_first_of(" /\t\r\n", at) - begin);
  if (!parts_thousands(figure)) return "";
  std::erase(figure, ',');
  return is_figure(figure) && figure[0] != '-' ? figure : "";
}

// What a clerk has said it is when the page came before.
constexpr char stray_numbers[] = "#7";

record_ptr case_named_for(const std::string& sku, const record_buffer* order) {
  if (!order || sku.empty()) return nullptr;
  const column numbers(order, ko::text::column_7);
  const auto own = std::ranges::find(numbers.texts, sku);
  if (own == numbers.texts.end()) return nullptr;
  return get::read(T_ITEM,
                   occ_value(order, ko::value::item, static_cast<int>(own - numbers.texts.begin()) + 1));
}

portal_line read_line(const portal_page& page, std::size_t from, std::size_t at, std::size_t next,
                      const record_buffer* order) {
  portal_line line;
  const std::string price = figure_before(page, "PRICE", from, at);
  line.cents = in_hundredths(price);
  line.has_unclear_price = price.empty();
  const std::size_t priced = page.upper.rfind("PRICE", at);  // the quantity stands before that
  const bool has_price = priced != page.text.npos && priced >= from;
  const amount quantity = quantity_of(figure_before(page, "QTY", from, has_price ? priced : at).c_str());
  line.quantity = quantity % quantity_one ? "0" : std::to_string(quantity / quantity_one);
  const portal_page block(page.text.substr(at, next - at));
  const std::string sku = get::before(block.behind("/SKU", {}, 20), ' ');
  const std::string description = description_before(page, from, at);
  std::string error;
  record_ptr item = case_with(sku, description, error);
  if (!item) {
    line.stray_number = sku;
    item = case_named_for(sku, order);
  }
  if (!item) {
    line.note = error + sku + " Desc: " + description;
    show_alert(alert::error, with_backslashes(line.note).c_str());
    return line;
  }
  line.item = text_in(item.get(), inventory::text::number);
  line.nursery = role_of(item.get(), {"MAKE AT", "MAKEAT", "NURSERY"});
  line.ships_from = role_of(item.get(), {"SHIP FROM", "SHIPFROM"});
  if (!line.ships_from) line.ships_from = line.nursery;
  line.cross_dock = role_of(item.get(), {"X DOCK", "XDOCK"});
  return line;
}

std::vector<portal_line> lines_of(const portal_page& page, const record_buffer* order) {
  constexpr char block[] = "VEN QTY";
  std::vector<portal_line> lines;
  std::size_t from = page.find("View File Format");
  if (from == page.text.npos) from = 0;
  for (std::size_t at = page.find(block, from); at != page.text.npos;) {
    const std::size_t next = page.find(block, at + 1);
    lines.push_back(read_line(page, from, at, std::min(next, page.text.size()), order));
    from = at + std::strlen(block);
    at = next;
  }
  return lines;
}

// The order -------------------------------------------------------------------------------------------------

// One that the customer has given that number already is changed.
std::string known_order(const std::string& customers_number, mlDMA customer) {
  index_cursor orders(current_database(), get::index_in(T_ORDER, ko::index::customers_order));
  for (const int completed : {0, 1})
    for (mlDMA at = orders.is(completed).is(customers_number.c_str()).first(); at; at = orders.next())
      if (const record_ptr r = get::read(T_ORDER, at);
          r && occ_value(r.get(), ko::value::customer, 1) == customer &&
          has_number(r.get(), ko::text::customers_order, customers_number) &&
          !(fixed_int(r.get(), ko::fixed::flags) & (ko::flags::quoted | ko::flags::voided)))
        return text_in(r.get(), ko::text::number);
  return "";
}

// Whoever has copied a part of the page doesn't mean to take the other lines off.
bool is_whole(const std::string& known, const record_buffer* order, int lines) {
  int before = std::max(occ_count_values(order, ko::value::item), occ_count(order, ko::text::description));
  while (before && !occ_value(order, ko::value::item, before) &&
         text_in(order, ko::text::description, before).empty())
    --before;
  const own_lines own(order);
  for (int line = before; line > 0; --line) before -= own.is_component(line);
  return lines >= before ||
         ask_yes_no(message::caution,
                    ("Order " + known + " has " + std::to_string(before) +
                     " lines, but the copied page only " + std::to_string(lines) + ".\xFETake the others off")
                        .c_str());
}

// A haulier from whose yard the flowers leave carries them, whatever the page says, and is their cross dock.
constexpr struct {
  const char *name, *carrier;
} hauliers[] = {{"HORNVEK", "HORNVEK TRANSPORT"}, {"HORN-VEK", "HORNVEK TRANSPORT"}};

std::string carrier_of(const portal_page& page, mlDMA& cross_dock) {
  const std::string from = get::upper(page.behind("SHIP FROM", {}, 20)), carrier = page.behind("CARRIER");
  for (const auto& h : hauliers) {
    if (carrier.empty() || !from.starts_with(h.name)) continue;
    cross_dock = find_called(h.name);
    return h.carrier;
  }
  return carrier;
}

std::string file_portal_order(const portal_page& page, bool& faulty) {
  const mlDMA customer = party(page, "BILL TO", "BILL TO", true, faulty),
              ship_to = party(page, "SHIP TO: RW/H", "SHIP TO", false, faulty);
  if (!customer) return "";
  const std::string number = get::before(page.behind("PO NUMBER", {}, 20), ' ');
  const std::string known = known_order(number, customer);
  const record_ptr before =
      get::read(T_ORDER, known.empty() ? 0 : get::find_exact(T_ORDER, ko::index::number, known));
  const std::vector<portal_line> lines = lines_of(page, before.get());
  if (!known.empty() && !is_whole(known, before.get(), static_cast<int>(lines.size()))) return "";
  mlDMA usual_dock = 0;
  const std::string carrier = carrier_of(page, usual_dock);
  driven_screen ko("KO", "ko");
  if (!known.empty()) ko.put("KO", known);
  ko.put_as_agreed("NM", get::number_of(T_NAME, customer));
  const std::string arrival = digits_of(page.behind("ARRIVAL DATE REQUEST", {" "}, 11)),
                    shipping = digits_of(page.behind("SHIP DATE REQUEST", {" "}, 11));
  const std::pair<const char*, std::string> head[] = {{"ST", get::number_of(T_NAME, ship_to)},
                                                      {"BQ", number},
                                                      {"SD", shipping.empty() ? arrival : shipping},
                                                      {"CD", arrival},
                                                      {"SV", carrier},
                                                      {"FO", page.behind("ROUTING", {"   ", "  SO Number"})},
                                                      {"#0", "P"}};
  for (const auto& [label, text] : head)
    if (!text.empty()) ko.put(label, text);
  std::vector<known_line> sent;
  for (const portal_line& line : lines) sent.push_back({.goods = line.item});
  move_lines(ko, sent);
  int n = 0;
  for (const portal_line& line : lines) {
    n = own_lines(ko).behind(n);
    begin_line(ko, line.item, n);
    const bool is_known = !line.item.empty(),
               was_there = ko.text("IN", n) == line.item;  // perhaps with firms that a clerk has named since
    ko.put("QO", line.quantity, n);
    if (is_known)
      ko.put("IN", line.item, n);
    else
      ko.put_quietly("DS", line.note, n);  // until the clerk says what it is
    ko.put_quietly(stray_numbers, line.stray_number, n);
    faulty |= !is_known || line.quantity == "0" || line.has_unclear_price;
    if (line.cents || line.has_unclear_price) ko.put_price("UP", line.cents * (quantity_one / money_one), n);
    const std::pair<const char*, mlDMA> firms[] = {{"NU", line.nursery},
                                                   {"SF", line.ships_from},
                                                   {"XD", line.cross_dock ? line.cross_dock : usual_dock}};
    for (const auto& [label, who] : firms)
      if (who && !(was_there && !ko.text(label, n).empty()))
        ko.put_linked(label, get::number_of(T_NAME, who), who, n);
  }
  remove_lines_below(ko, n);
  if (ko.file()) return ko.number;
  show_alert(alert::error, ("The order of the portal has not been filed.\n" + ko.why()).c_str());
  return "";
}

}

// A page leaves the clipboard as soon as it is read: where the clerk had to mend something first, he copies
// it once more. One that lay there before the station began is none of today's. All else stays where it is.
void import_portal_order() {
  static std::string seen;  // beside the menu alone
  static bool has_looked = false;
  const bool lay_there = !std::exchange(has_looked, true);
  const std::string copied = clipboard_text();
  if (copied.empty() || copied == seen) return;
  seen = copied;
  const portal_page page(copied);
  if (!page.has("SHIP TO") || !page.has("BILL TO") || !page.has("Order Details")) return;
  put_clipboard("");
  seen.clear();
  if (lay_there) return;
  bool faulty = false;
  const std::string number = file_portal_order(page, faulty);
  if (number.empty()) return;
  // The clerk looks it over, and files it: then it goes to the nurseries.
  PWS* const task = current_pws();
  const flag_scope visible(task, flag::driven, false);
  task->handover = get::find_exact(T_ORDER, ko::index::number, number);
  screen(opened::by_name, 1, 0, "KO");
  if (faulty) show_alert(alert::plain, ("Order " + number + " has faults, which its lines tell.").c_str());
}

// The print programs of labels (PRT202) and recipes (RECIPE).
//
// Labels for boxes number them: box 1 to n of an order or invoice. The bar code on each says which it is, and
// the handheld terminals of the packing area read it.
#include <map>
#include <utility>

#include "alerts/alerts.h"
#include "batchrun/batchrun.h"
#include "get/common.h"
#include "handheld/handheld.h"
#include "keyin/barcodes.h"
#include "labels.h"
#include "modules/document/fields.h"
#include "modules/document/kit_roles.h"
#include "modules/document/lines.h"
#include "modules/document/records.h"
#include "partners.h"
#include "platform/braces.h"
#include "report_area.h"
#include "rptout/rptout.h"
#include "runner/runner.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "tables/tj.h"

namespace {

using values = std::map<std::string, std::string>;

// A record's text prints as it was typed, braces and all: only a label's format has commands.
std::string as_text(std::string value) {
  std::ranges::transform(value, value.begin(), as_letter);
  return value;
}

// "[NAME]" and its kin give way to what they stand for; other brackets stay.
std::string filled(const std::string& text, const values& known) {
  std::string result;
  // A bracket whose text is not known copies only itself, and the search goes on right behind it:
  // "[[NAME]" gives "[" and then the name. What has been filled in is not searched again, so a
  // name with brackets of its own keeps them.
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t end = text[at] == '[' ? text.find(']', at) : text.npos;
    const auto found = end == text.npos ? known.end() : known.find(text.substr(at + 1, end - at - 1));
    result += found == known.end() ? std::string(1, text[at]) : as_text(found->second);
    at = found == known.end() ? at + 1 : end + 1;
  }
  return result;
}

// A PDF417 code has as many rows as its text needs. Each is a quarter as high as letters of that size.
int lines_of_rows(std::string text) {
  constexpr int points_of_line = 12;
  const int size = std::atoi(barcode_font_for(PDF417).size);
  char rows[8000];
  // The values have been through as_letter in filled(). The rows are counted on a copy that goes
  // through shown_as, while print_label prints the text it had.
  std::ranges::transform(text, text.begin(), shown_as);
  pdf417_encode(text.c_str(), rows, -1, -1, 3);
  // The line breaks count the rows. At size 12, 20 rows come to 20 * 12 / 48 = 5 lines, and the
  // one added covers what the division drops.
  return static_cast<int>(std::ranges::count(std::string_view(rows), '\n')) * size / (4 * points_of_line) + 1;
}

// A page is a label. Letters and bars that are higher than a line stand in the middle of those that they
// need: they would reach into the line above. Rows of bars go down from the first.
void print_label(const std::vector<label_line>& format, const values& known) {
  constexpr int usual_size = 12, lines_of_bars = 3;
  for (const label_line& line : format) {
    const std::string text = filled(line.text, known);
    const int size = std::clamp(std::atoi(line.size.c_str()), 0, 72);
    // A size without a number at its start, such as "CODEPDF417", gives 0 and is taken for the
    // name of a bar code. An empty one gives 0 too, but prints as a plain line without a command.
    const bool is_code = !line.size.empty() && !size,
               has_rows = get::upper(line.size).starts_with("CODEPDF417");
    // Sizes up to 12 take one line, 13 to 24 take two, and 72, the largest let through, takes 71 /
    // 12 + 1 = 6.
    const int lines = has_rows  ? lines_of_rows(text)
                      : is_code ? lines_of_bars
                                : std::max(size - 1, 0) / usual_size + 1;
    // This is half of the lines beyond the first: 3 lines give ",v1", 2 give ",v0.5" and 6 give
    // ",v2.5". The division drops the half, so an even count adds it back.
    const std::string lower = lines > 1 && !has_rows
                                  ? ",v" + std::to_string((lines - 1) / 2) + (lines % 2 ? "" : ".5")
                                  : "",
                      begin = is_code ? "{{bc=" + line.size + lower + "}}"
                              : size  ? "{{s=" + line.size + lower + "}}"
                                      : "";
    rm_rprint({.text = (begin + text + (is_code ? "{{z}}" : "")).c_str()});
    // The lines that a high one covers are printed empty, so that the next line of the format
    // starts below it.
    for (int n = 1; n < lines; ++n) rm_rprint({.text = ""});
  }
  rm_rprint(print_kind::page_end);
}

// Boxes -----------------------------------------------------------------------------------------------------

struct labelled_document {
  bool is_order;
  table_slot table;
  // Items and quantities share their line numbers, boxes and marks their box numbers. The marks
  // are the columns that scanning.cpp uses as packed, loaded and packer, so both tables of fields
  // must change together. A customer of 0 means that the document has no such field, and
  // print_boxes goes to the journal for it.
  int number_index, items, quantities, customer, ship_to, reference, boxes, marks[3];
};
constexpr labelled_document orders{true,
                                   T_ORDER,
                                   ko::index::number,
                                   ko::value::item,
                                   ko::text::ordered,
                                   ko::value::customer,
                                   ko::value::ship_to,
                                   ko::text::customers_order,
                                   ko::text::boxes_1,
                                   {ko::text::boxes_2, ko::text::boxes_3, ko::text::boxes_4}};
constexpr labelled_document invoices{false,
                                     T_INVOICE,
                                     nv::index::number,
                                     nv::value::item,
                                     nv::text::shipped,
                                     0,
                                     nv::value::ship_to,
                                     nv::text::customers_order,
                                     nv::text::boxes,
                                     {nv::text::packed, nv::text::on_pallet, nv::text::packer}};

struct packed_goods {
  mlDMA item;
  amount quantity;
  bool is_component = false;  // of the kit above it
};

// What other nurseries have grown, they pack themselves.
bool is_packed_here(const record_buffer* r, const labelled_document& d, int line) {
  // An invoice line carries its grower. An empty one counts as our own, and where our own code is
  // the marketer's, every line passes.
  if (d.is_order) return is_grown_here(r, line);
  const std::string grower = text_in(r, nv::text::column_0, line), own = own_code();
  return grower.empty() || own == marketer || grower == own;
}

// Assorted flowers are packed as they were ordered. The invoice lists what they have become.
std::vector<packed_goods> packed_goods_of(const record_buffer* r, const labelled_document& d) {
  // Only an invoice looks back at its order: its lines name those of the order by id, and that
  // leads to the item as it was ordered.
  const record_ptr order = d.is_order ? nullptr : get::read(T_ORDER, occ_value(r, nv::value::order, 1));
  const column numbers(order.get(), ko::text::line_id), named(order ? r : nullptr, nv::text::order_line);
  std::map<std::string, std::size_t> assorted;  // their places among the goods, by line of the order
  const column kits(d.is_order ? nullptr : r, nv::text::kit_code), prices(r, nv::text::unit_price);
  std::vector<packed_goods> goods;
  for (int line = 1, last = occ_count_values(r, d.items); line <= last; ++line) {
    mlDMA item = occ_value(r, d.items, line);
    if (!item || !is_packed_here(r, d, line)) continue;
    const amount quantity = quantity_of(occ_text(r, d.quantities, line));
    // The texts count from 0 and a record's lines from 1, hence the 1 added below. If the order
    // has no line of that id, the ordered item is 0.
    const auto own = std::ranges::find(numbers.texts, named[line]);
    const mlDMA ordered =
        own == numbers.texts.end()
            ? 0
            : occ_value(order.get(), ko::value::item, static_cast<int>(own - numbers.texts.begin()) + 1);
    if (stands_for_category(get::read(T_ITEM, ordered).get())) {
      // goods.size() is the place that the push_back below will fill. emplace leaves an earlier
      // entry alone, so later lines add to the first: 10 assorted that became 6 red and 4 white
      // make one entry of 10, under the item ordered.
      const auto [place, is_first] = assorted.emplace(named[line], goods.size());
      if (!is_first) {
        goods[place->second].quantity += quantity;
        continue;
      }
      item = ordered;
    }
    const kit_role role = role_of(kits, prices, line);
    // A kit and a line outside of kits are goods of their own, any other role is a component.
    // Assorted lines that were merged keep the role of the first.
    goods.push_back({item, quantity, role != kit_role::none && role != kit_role::kit});
  }
  return goods;
}

// The item of each box: every case is one. Flowers that an invoice lists by the box lie in those, which
// follow the cases, and without any of either each line is a box.
std::vector<mlDMA> boxes_in(const record_buffer* r, const labelled_document& d) {
  // The order of the list returned is the numbering of the boxes: place 0 is box 1 on the label,
  // in the document and for the scans. Sorting it otherwise would give labelled boxes other
  // contents.
  std::vector<mlDMA> cases, boxes, lines, beside_cases;
  // Its quantity counts boxes, already divided by quantity_one, unlike that of the goods.
  packed_goods box{};  // the last one that nothing but cases stands below
  const auto add = [](std::vector<mlDMA>& all, amount count, mlDMA item) {
    constexpr std::size_t most = 9'999;
    // A list stops at 9,999: 9,990 cases and 20 boxes beside them fill it. A count of 0 changes
    // nothing, which the call for beside_cases relies on.
    all.resize(std::min<std::size_t>(all.size() + count, most), item);
  };
  for (const auto& [address, quantity, is_component] : packed_goods_of(r, d)) {
    const record_ptr item = get::read(T_ITEM, address);
    const amount count = quantity / quantity_one;
    if (!item || count <= 0) continue;
    lines.push_back(address);
    if (is_boxed(item.get())) {
      add(cases, count, address);
    } else if (!d.is_order && text_in(item.get(), inventory::text::category) == "BOX") {
      // An order never comes this way, so its box stays at 0 and beside_cases stays empty: it
      // yields its cases or, without any, its lines.
      add(boxes, count, address);
      if (!is_component) box = {address, count};
    } else if (!is_component) {
      // The first loose line below a box line claims its boxes, and the exchange leaves 0 for
      // those that follow. 3 boxes, two lines of flowers and 5 cases make 5 + 3 = 8; 3 boxes with
      // only the 5 cases below them make 5. Components claim none.
      add(beside_cases, std::exchange(box.quantity, 0), box.item);
    }
  }
  // The lines have one entry each whatever their quantity, components included.
  if (cases.empty()) return !boxes.empty() ? boxes : lines;
  for (const mlDMA filled : beside_cases) add(cases, 1, filled);
  return cases;
}

column items_in(const std::vector<mlDMA>& boxes) {
  column items;
  for (int n = 1; const mlDMA item : boxes) items.put(n++, get::number_of(T_ITEM, item));
  return items;
}

// A box that was labelled before the document kept what each of them holds has its own number there.
bool holds_the_same(const column& before, const column& now, int box) {
  // Boxes past the end of the new list lose their scans. A box 7 whose old entry is "7" keeps
  // them, whatever item it has now.
  return box <= now.lines() && (before[box] == now[box] || before[box] == std::to_string(box));
}

// Scans stay with the boxes that still hold the same.
bool list_boxes(mlDMA address, const labelled_document& d, const std::vector<mlDMA>& boxes) {
  return all_or_nothing(current_database(), [&] {
    // The boxes come from an earlier reading, but the marks are taken from the locked record, so
    // scans made in between are not lost.
    record_ptr r = lock_of(current_database(), d.table, address);
    if (!r) return false;
    const column before(r.get(), d.boxes), now = items_in(boxes);
    // Printing an unchanged document again ends here, without a write.
    if (before.texts == now.texts) return true;
    now.put_into(r.get(), d.boxes);
    for (const int mark : d.marks) {
      const column scanned(r.get(), mark);
      // Marks stay at their box numbers: if only box 2 of 3 holds something else now, 1 and 3 keep
      // theirs.
      column kept;
      for (int box = 1; box <= scanned.lines(); ++box)
        if (holds_the_same(before, now, box)) kept.put(box, scanned[box]);
      occ_put_text(r.get(), mark, 0, "");
      kept.put_into(r.get(), mark);
    }
    return rcwrtd(current_database(), r) != 0;
  });
}

// Beside it stand the words that name firms and labels.
std::string bar_code_of(const record_buffer* item) {
  const column numbers(item, inventory::text::part_numbers);
  const std::vector<std::string> labels = get::split(text_in(item, inventory::text::label_marks), '|');
  // Numbers, names and marks belong together by position. The marks count from 0 and may be fewer
  // than the numbers, so their length is asked before labels[n - 1] is read.
  for (int n = 1; n <= numbers.lines(); ++n)
    if (!occ_value(item, inventory::value::role_names, n) &&
        (n > std::ssize(labels) || labels[n - 1].empty()))
      return numbers[n];
  return "";
}

values of_item(mlDMA address) {
  const record_ptr item = get::read(T_ITEM, address);
  return {{"ITEM", text_in(item.get(), inventory::text::number)},
          {"NAME", text_in(item.get(), inventory::text::description)},
          {"UPC", bar_code_of(item.get())}};
}

// `from` and `to`: the only boxes; 0: all.
void print_boxes(const labelled_document& d, const std::vector<label_line>& format, values known, int copies,
                 int from, int to) {
  const mlDMA address = get::find_exact(d.table, d.number_index, known["NUMBER"]);
  const record_ptr r = get::read(d.table, address);
  if (!r) return void(show_alert(alert::plain, ("There is no document " + known["NUMBER"]).c_str()));
  const std::vector<mlDMA> boxes = boxes_in(r.get(), d);
  // The whole list is stored before the first label, even if only some boxes are printed, because
  // scans are kept by box number in the document. If it cannot be stored, no label comes out.
  if (!list_boxes(address, d, boxes)) return;
  const mlDMA place = occ_value(r.get(), d.ship_to, 1);
  const mlDMA customer = d.customer ? occ_value(r.get(), d.customer, 1)
                                    : occ_value(journal_of(r.get()).get(), tj::value::name, 1);
  // What the user typed for CUSTOMER or REF stands, and the document fills them only when empty.
  // SHIPTO and BOXES come from the document in any case.
  if (known["CUSTOMER"].empty()) known["CUSTOMER"] = get::number_of(T_NAME, customer);
  const record_ptr ship_to = get::read(T_NAME, place ? place : customer);
  known["SHIPTO"] = text_in(ship_to.get(), name::text::name);
  if (known["REF"].empty()) known["REF"] = text_in(r.get(), d.reference);
  known["BOXES"] = std::to_string(boxes.size());
  // The limits count from 1 and n from 0: boxes 3 to 5 are n = 2, 3 and 4. A limit beyond the last
  // box ends at that box.
  for (int n = std::max(from - 1, 0), last = static_cast<int>(boxes.size()); n < last && (!to || n < to);
       ++n) {
    values box = of_item(boxes[n]);
    box["BOX"] = std::to_string(n + 1);
    box["CODE"] = box_code(d.is_order, known["NUMBER"], n + 1);
    box.insert(known.begin(), known.end());
    for (int copy = 0; copy < copies; ++copy) print_label(format, box);
  }
}

// False: there is none of them.
bool print_items(const std::vector<label_line>& format, const values& known, const std::string& from,
                 const std::string& to, int copies) {
  bool printed = false;
  index_cursor items(current_database(), get::index_in(T_ITEM, inventory::index::number));
  for (mlDMA at = items.from(from.c_str()).first(); at; at = items.next()) {
    values item = of_item(at);
    // Without an upper limit, only the first item's own number passes. With both empty, any item
    // that has a number is already past the end, and label_entry asks for one.
    if (get::upper(item["ITEM"]) > get::upper(to.empty() ? from : to)) break;
    item.insert(known.begin(), known.end());
    // filled() leaves unknown brackets standing, so "[BOX]" itself would appear on an item's
    // label. An empty value makes it vanish.
    for (const char* of_box : {"BOX", "BOXES", "CODE", "SHIPTO"}) item.emplace(of_box, "");
    for (int copy = 0; copy < copies; ++copy) print_label(format, item);
    printed = true;
  }
  return printed;
}

// The lines on the launch screen count: the user, or the marketer's job, may have changed them.
std::vector<label_line> format_on_screen() {
  const field text = labelled("TEXT"), size = labelled("SIZE");
  std::vector<label_line> lines;
  for (int n = 1; n <= text.lines(); ++n) lines.push_back({text.text(n), size.text(n)});
  // If the stored format has no lines either, label_entry prints nothing and says why.
  return lines.empty() ? lines_of_format(labelled("LABEL").text()) : lines;
}

int label_entry(int entry) {
  constexpr int lines_on_label = 24, most_copies = 99'999;
  if (entry == program_entry_number::screen_starts) {
    set_page_shape(lines_on_label, lines_on_label, 2000);
    list_formats(labelled("LABEL"));
    labelled("KIND").put("P");
  }
  if (entry != program_entry_number::print) return 0;
  const std::vector<label_line> format = format_on_screen();
  if (format.empty()) {
    const std::string name = labelled("LABEL").text();
    show_alert(alert::plain, name.empty() ? "Name a label, or write its lines into the list."
                                          : ("There is no label " + name).c_str());
    return 0;
  }
  const auto shown = [](const char* label) { return labelled(label).text(); };
  const values known{{"NUMBER", shown("NUMBER")},
                     {"REF", shown("REF")},
                     {"CUSTOMER", shown("CUST")},
                     {"THEIRS", shown("THEIRS")}};
  // An empty count reads as 0 and so gives one copy.
  const int copies = std::clamp(std::atoi(shown("COUNT").c_str()), 1, most_copies);
  const std::string kind = shown("KIND");
  if (kind == "O" || kind == "I")
    print_boxes(kind == "O" ? orders : invoices, format, known, copies, std::atoi(shown("FROM").c_str()),
                std::atoi(shown("TO").c_str()));
  else if (!print_items(format, known, shown("FROM"), shown("TO"), copies))
    show_status(shown("FROM").empty() ? "Type an item first" : "Nothing to print");
  return 0;
}

// Recipes ---------------------------------------------------------------------------------------------------

void print_recipe(const record_buffer* item, amount quantity, int depth = 0) {
  // Parts print down to depth 5, and what those consist of is left out. This also ends a recipe
  // that leads back to itself.
  constexpr int deepest = 5;
  const auto line = [&](const record_buffer* r, amount of) {
    // Each level is set in by 3 spaces, so depth 2 by 6. The places 14 and 32 are those of Item
    // and Description in recipe_heading and must change with them.
    rm_rprint({.text = ((depth ? std::string(depth * 3, ' ') : "{{a0}}") + quantity_text(of) + " " +
                        as_text(text_in(r, inventory::text::unit)) + "{{x14}}" +
                        as_text(text_in(r, inventory::text::number)) + "{{x32}}" +
                        as_text(text_in(r, inventory::text::description)))
                           .c_str()});
  };
  line(item, quantity);
  // A part's quantity is for all that is made above it: 2 pieces with 3 stems each need 6 stems,
  // and the next level is reckoned from those 6. A part that cannot be read is left out with
  // everything below it.
  for (int n = 1, last = occ_count_values(item, inventory::value::components); n <= last && depth < deepest;
       ++n)
    if (const record_ptr part = get::read(T_ITEM, occ_value(item, inventory::value::components, n)); part)
      print_recipe(
          part.get(),
          scaled_product(quantity, number_in(item, inventory::text::component_quantity, n), quantity_one),
          depth + 1);
}

// On top of each page: the sheets of several orders lie on one table.
void recipe_heading(int) {
  const std::string number = labelled("ORDER").text();
  rm_rprint(
      {.text =
           ("{{s15,a0,c=rgb(25,60,110)}}Recipes" + (number.empty() ? "" : " for order " + number)).c_str()});
  rm_rprint({.text = ""});
  rm_rprint(
      {.text = "{{v-.06,c=rgb(228,234,243),hl80,1.04}}{{v0,c=,x0,a0}}Quantity{{x14}}Item{{x32}}Description"});
}

// As a list, or a card for each item that is made.
int recipe_entry(int entry) {
  if (entry == program_entry_number::screen_starts) {
    set_page_shape(66, 60, 2000);
    labelled("FORM").put("F");
  }
  if (entry != program_entry_number::print) return 0;
  const bool cards = labelled("FORM").text() == "R";
  const int copies = std::clamp(std::atoi(labelled("COPIES").text().c_str()), 1, 99);
  const std::string number = labelled("ORDER").text(), wanted = labelled("ITEM").text();
  const record_ptr order = get::read(T_ORDER, get::find_exact(T_ORDER, ko::index::number, number));
  // It owns the records, since each copy goes through them again.
  std::vector<std::pair<record_ptr, amount>> made;
  const auto add = [&](mlDMA address, amount quantity) {
    record_ptr item = get::read(T_ITEM, address);
    if (item && occ_count_values(item.get(), inventory::value::components))
      made.emplace_back(std::move(item), quantity);
  };
  // Without an order, the recipe is for one of the item.
  if (number.empty()) add(get::find_exact(T_ITEM, inventory::index::number, wanted), quantity_one);
  // An empty ITEM takes the lines grown here; a named one takes its lines whoever grows them. Two
  // lines of one item stay two recipes, each with its own quantity.
  for (int line = 1, last = occ_count_values(order.get(), ko::value::item); line <= last; ++line)
    if (wanted.empty() ? is_grown_here(order.get(), line)
                       : get::number_of(T_ITEM, occ_value(order.get(), ko::value::item, line)) == wanted)
      add(occ_value(order.get(), ko::value::item, line),
          quantity_of(occ_text(order.get(), ko::text::ordered, line)));
  if (made.empty())
    show_status(number.empty() && wanted.empty() ? "Type an order first" : "Nothing to print");
  current_pws()->report_area->state.heading_section = first_section;
  // Copies come set by set: two of A and B print as A, B, A, B. Cards end the page after each
  // item, the list after each set.
  for (int copy = 0; copy < copies && !made.empty(); ++copy) {
    for (const auto& [item, quantity] : made) {
      print_recipe(item.get(), quantity);
      rm_rprint({.text = ""});
      if (cards) rm_rprint(print_kind::page_end);
    }
    if (!cards) rm_rprint(print_kind::page_end);
  }
  return 0;
}

}

bool is_boxed(const record_buffer* item) {
  const std::string category = get::upper(text_in(item, inventory::text::category));
  // "Cases" passes as well, since only the beginning counts, but PACK must be the whole category.
  // The box mark makes a case of an item of any category.
  return category.starts_with("CASE") || category == "PACK" || has_label_mark(item, label_mark::box);
}
std::vector<mlDMA> boxes_in_order(const record_buffer* r) { return boxes_in(r, orders); }
std::vector<mlDMA> boxes_in_invoice(const record_buffer* r) { return boxes_in(r, invoices); }

bool keep_scans(const record_buffer* before, mlDMA invoice) {
  if (!occ_count(before, invoices.boxes)) return true;
  record_ptr r = lock_of(current_database(), T_INVOICE, invoice);
  if (!r) return false;
  // Both lists are worked out from the invoices' lines, not from the stored column, and compared
  // place by place: A, A, B against A, B, B keeps the marks of boxes 1 and 3.
  const std::vector<mlDMA> had = boxes_in_invoice(before), has = boxes_in_invoice(r.get());
  for (const int field : invoices.marks) {
    const column scanned(before, field);
    column kept;
    for (std::size_t n = 0; n < std::min(had.size(), has.size()); ++n)
      if (had[n] == has[n]) kept.put(static_cast<int>(n) + 1, scanned[static_cast<int>(n) + 1]);
    kept.put_into(r.get(), field);
  }
  // With the new list stored, list_boxes finds nothing changed at the next print and leaves the
  // marks alone, as long as the boxes stay the same.
  items_in(has).put_into(r.get(), invoices.boxes);
  return rcwrtd(current_database(), r) != 0;
}

void register_prints() {
  // Labels are registered without a heading, and print_label fills their pages from the format
  // alone.
  runner_register("PRT202", label_entry);
  runner_register("RECIPE", recipe_entry, recipe_heading);
}

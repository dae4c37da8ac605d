// An order of the marketer arrives at its nursery: the user accepts it, and it becomes a sales order under
// the marketer's number. So it is known again, should it come twice.
#include "arriving.h"

#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "button_entry.h"
#include "driver.h"
#include "get/common.h"
#include "keyin/keyin.h"
#include "modules/document/typed.h"
#include "modules/selling/selling.h"
#include "orders.h"
#include "popups.h"
#include "screen/screen.h"
#include "tables/ar.h"
#include "tables/inventory.h"
#include "tables/ko.h"

// Takes in an order that the marketer has sent, and separately runs print jobs for a fax station.
// take_order checks the record, compares it with the books, asks the user, fills the order screen
// as a clerk would, then sends an answer and prints. own_lines is the shared view of an order's
// lines, read from a record or from the screen; it passes over kit components and lines that a
// clerk has added, so that comparing and filling count the sent lines alike. The marks in this
// column tell a sent line from an added or copied one.
static constexpr char sent_mark[] = "#9";

namespace {

// The question ----------------------------------------------------------------------------------------------

// [A]ccept and [W]ait, in the question's own row.
void accept_wait_buttons() {
  static int handles[2];  // the one question of the station that has them
  PWS* const task = current_pws();
  // The old buttons go before the test of box_dismiss, so a call for a dismissed box just removes
  // them. Setting each handle to 0 keeps it from being killed twice.
  for (int& handle : handles)
    if (handle) kill_button(std::exchange(handle, 0));
  if (task->box_dismiss) return;
  constexpr struct {
    char key;
    const char* caption;
    std::uint32_t style;
  } buttons[] = {{'A', "[{A}]ccept", button_style::takes_enter}, {'W', "[{W}]ait", 0}};
  // The buttons stand side by side: the first at 245 and, being 80 wide, the second at 325.
  for (int n = 0; n < 2; ++n) {
    button_request b{.x = 245 + 80 * n,
                     .y = 310,
                     .width = 80,
                     .depth = 30,
                     .value = buttons[n].key,
                     .style = buttons[n].style,
                     .texts = {buttons[n].caption}};
    handles[n] = button(&b);
  }
}

// An item unknown here, or one that another nursery is to deliver, gives "" and is_accepted leaves
// it out of the box.
std::string line_in_box(const exchange_record& r, int line) {
  const mlDMA item = get::find_exact(T_ITEM, inventory::index::number, r.text(sent_order::items, line));
  if (!item || r.text(sent_order::nurseries, line) != own_code()) return "";
  return "  " + with_backslashes(r.text(sent_order::items, line)) + "{{x120,l180}}" +
         with_backslashes(text_in(get::read(T_ITEM, item).get(), inventory::text::description)) + "{{r340}}" +
         with_backslashes(r.text(sent_order::quantities, line)) + " \n";
}

bool is_accepted(const exchange_record& r) {
  std::string notes, lines;
  for (int n = 1; n <= std::min(r.count(sent_order::notes), 2); ++n)
    if (!r.text(sent_order::notes, n).empty())
      notes += "  " + with_backslashes(r.text(sent_order::notes, n)) + "\n";
  constexpr int most_lines = 20;
  int shown = 0, more = 0;
  for (int line = 1; line <= r.count(sent_order::items); ++line) {
    const std::string text = line_in_box(r, line);
    if (text.empty()) continue;
    // Only lines that would have been shown count towards the rest: of 25 lines for this nursery,
    // 20 appear and the box says "and 5 more".
    if (shown == most_lines) {
      ++more;
      continue;
    }
    lines += text;
    ++shown;
  }
  if (more) lines += "  and " + std::to_string(more) + " more\n";
  const std::string question =
      " {{s=16,a=0}}An order is pending from Desmotek Marketing {{s=,a=}}\n\n  For: " +
      with_backslashes(r.text(sent_order::ship_to_name)) +
      "\n  Customer BQ: " + with_backslashes(r.text(sent_order::customers_order)) +
      "    Desmotek BQ: " + with_backslashes(r.text(sent_order::number)) + "\n" + notes +
      "  Item No{{x120}}Description{{r340}}Quantity{{x342}}    \n" + lines +
      "\n Please select an option:\n {Accept}: Create and print the order\n"
      " {Wait}: This message will display again in 10 minutes\n \n *";
  // The proposal is to accept; ask_text overwrites it with the key chosen. Whatever is not 'A' in
  // the end means waiting.
  char answer[2] = "A";
  current_pws()->box_buttons = accept_wait_buttons;
  ask_text(message::own_buttons | message::proposal_selected | message::important, question.c_str(), 0, 0,
           answer, "AW", 1);
  return *answer == 'A';
}

// The sales order -------------------------------------------------------------------------------------------

bool has_sound_figures(const exchange_record& r) {
  // An empty date is allowed, since fill_head leaves the screen's own date then.
  for (const int date : {sent_order::ship_date, sent_order::arrival_date})
    if (!r.text(date).empty() && !date_text_to_day(r.text(date).c_str())) return false;
  // Runs to the longer of both columns, so that a quantity standing below the last item is noticed
  // as one without an item.
  for (int line = 1; line <= std::max(r.count(sent_order::items), r.count(sent_order::quantities)); ++line) {
    const std::string &quantity = r.text(sent_order::quantities, line),
                      &price = r.text(sent_order::prices, line);
    const bool lacks_item = r.text(sent_order::items, line).empty() && !quantity.empty();
    if (lacks_item || !is_figure(quantity) || !is_figure(price)) return false;
  }
  return true;
}

// Without its items an order would be another one. `before` has its number already. "": it can be taken.
std::string why_not(const exchange_record& r, const record_buffer* before) {
  // An order of another customer may already have this number, and filing would write over it. The
  // marketer may be known under either of two name records, so both are accepted.
  const mlDMA owner = occ_value(before, ko::value::customer, 1);
  if (owner && owner != find_name(marketer) && owner != find_marketer())
    return "Its number is that of an order of " + get::number_of(T_NAME, owner);
  for (int line = 1; line <= r.count(sent_order::items); ++line) {
    const std::string item = r.text(sent_order::items, line);
    // A line without an item is plain text and needs no record.
    if (!item.empty() && !get::find_exact(T_ITEM, inventory::index::number, item))
      return "There is no item " + item;
  }
  const std::string ship_to = r.text(sent_order::ship_to);
  return !ship_to.empty() && !find_name(ship_to) ? "There is no name " + ship_to : "";
}

// Shared by is_in_books and fill_head, so that a cell that is filled is also compared. A new entry
// takes effect in both.
constexpr struct {
  const char* label;
  int sent, stored;
} head_texts[] = {{"OB", sent_order::ordered_by, ko::text::ordered_by},
                  {"FO", sent_order::fo, ko::text::fo},
                  {"SV", sent_order::ship_via, ko::text::ship_via},
                  {"#0", sent_order::freight_terms, ko::text::column_0},
                  {"TN", sent_order::label_text, ko::text::tn}};

// What the marketer leaves open is open here, too, unless a clerk has filled it in: an earlier version may
// have named it by mistake. `marks`: which cells he has typed.
bool is_open(const std::string& marks, const char* label, const std::string& stored) {
  // The mark is made of the label together with the text. If the cell has since got another text,
  // the clerk's mark no longer fits it, and the cell counts as the marketer's.
  return stored.empty() || std::ranges::count(get::split(marks, ','), marks_of(label, stored));
}

// The marketer's notes for an order stand among its comments. What a clerk has typed there stays in its line.
std::vector<std::string> notes_in(const record_buffer* order) {
  const column comments(order, ko::text::comments), typed(order, ko::text::head_typed);
  std::vector<std::string> notes;
  for (int line = 1; line <= comments.lines(); ++line)
    if (!is_open(typed[line], "CO", comments[line])) notes.push_back(comments[line]);
  return notes;
}

// Blank notes are dropped here as they are when reading the order, so a gap between two notes
// doesn't make the same order look changed.
std::vector<std::string> notes_in(const exchange_record& r) {
  std::vector<std::string> notes;
  for (int n = 1; n <= r.count(sent_order::notes); ++n)
    if (const std::string& note = r.text(sent_order::notes, n); !note.empty()) notes.push_back(note);
  return notes;
}

void put_notes(driven_screen& ko, const std::vector<std::string>& notes) {
  auto next = notes.begin();
  for (int line = 1; next != notes.end() || line <= ko.lines("CO"); ++line)
    if (!ko.is_typed("CO", line)) ko.put_quietly("CO", next == notes.end() ? "" : *next++, line);
}

// Only how his orders are usually shipped is known without him.
std::string usual_text(int stored) {
  if (stored != ko::text::ship_via) return "";
  return text_in(customer_record(find_marketer()).get(), ar::text::ship_via);
}

// A text line has a description but no item, so the item column alone could end too early.
int lines_in(const exchange_record& r) {
  return std::max(r.count(sent_order::items), r.count(sent_order::descriptions));
}

// It has been taken before, and a station was switched off before its file was deleted; or it was sent twice.
bool is_in_books(const exchange_record& r, const record_buffer* order) {
  if (!order) return false;
  // Used for cells where an empty sent text means that the marketer says nothing, so whatever is
  // stored agrees.
  const auto is = [&](int field, const std::string& stored, int line = 1) {
    return r.text(field, line).empty() || r.text(field, line) == stored;
  };
  constexpr amount cent = quantity_one / money_one;
  const bool has_cents_only = get::setting("UNIT PRICE DECIMALS") != "4";
  const own_lines own(order);
  // Where prices are kept in cents, a sent 1.234 is stored as 1.23. Without the rounded comparison
  // such an order would never be recognised as taken.
  const auto is_price = [&](int line, int at) {
    const amount sent = price_of(r.text(sent_order::prices, line)), stored = own.prices.number(at);
    return r.text(sent_order::prices, line).empty() || sent == stored ||
           (has_cents_only && rounded_quotient(sent, cent) * cent == stored);
  };
  // Mirrors fill_line: a firm unknown here is left as it stands and so can't count as a
  // difference, while an empty one asks for a cell that is empty or typed by a clerk.
  const auto has_firms = [&](int line, int at) {
    return std::ranges::all_of(firm_columns, [&](const firm_column& c) {
      const mlDMA firm = find_name(r.text(c.sent, line)), stored = occ_value(order, c.link, at);
      return r.text(c.sent, line).empty()
                 ? is_open(text_in(order, ko::text::lines_typed, at), c.label, get::number_of(T_NAME, stored))
                 : !firm || firm == stored;
    });
  };
  const column texts(order, ko::text::description);
  const int sent = lines_in(r), last = std::max(own.items.lines(), texts.lines());
  // `line` counts the sent lines, `at` follows them through the order's own. Both must run out: if
  // 3 were sent and the order's 4th was added by a clerk, behind(3) gives 5, an empty line that
  // matches the missing 4th. A leftover line of the marketer's would differ instead.
  for (int line = 1, at = 0; line <= sent || at < last; ++line) {
    at = own.behind(at);
    const bool is_text = own.items[at].empty();  // an item's own words may be others here
    // A text line is nothing but its description, so that must match even when empty; for an item
    // only a description that was sent is compared.
    if (own.items[at] != r.text(sent_order::items, line) ||
        own.quantities.quantity(at) != quantity_of(r.text(sent_order::quantities, line).c_str()) ||
        (is_text ? r.text(sent_order::descriptions, line) != texts[at]
                 : !is(sent_order::descriptions, texts[at], line)) ||
        !is_price(line, at) || !has_firms(line, at))
      return false;
  }
  const std::string typed = text_in(order, ko::text::head_typed);
  for (const auto& t : head_texts) {
    const std::string &sent_text = r.text(t.sent), stored = text_in(order, t.stored);
    // An empty sent text agrees with the customer's usual one or with what a clerk typed, since
    // fill_head leaves just these behind.
    const bool stands_open = stored == usual_text(t.stored) || is_open(typed, t.label, stored);
    if (sent_text.empty() ? !stands_open : sent_text != stored) return false;
  }
  // The marketer's arrival date is kept as the order's cancel date, as fill_head puts it under
  // "CD".
  return text_in(order, ko::text::customers_order) == r.text(sent_order::customers_order) &&
         notes_in(r) == notes_in(order) && is(sent_order::ship_date, mmddyyyy(order, ko::fixed::ship_date)) &&
         is(sent_order::arrival_date, mmddyyyy(order, ko::fixed::cancel_date)) &&
         r.text(sent_order::ship_to) == get::number_of(T_NAME, occ_value(order, ko::value::ship_to, 1));
}

// Where the flowers go, and under which number, is the marketer's affair, also when he has changed his mind.
void fill_head(driven_screen& ko, const exchange_record& r) {
  constexpr std::pair<const char*, int> dates[] = {{"SD", sent_order::ship_date},
                                                   {"CD", sent_order::arrival_date}};
  // These two are put even when empty, so that a withdrawn ship-to or order number disappears from
  // the screen. Dates below are left alone when none was sent.
  for (const auto& [label, from] :
       {std::pair("ST", +sent_order::ship_to), {"BQ", +sent_order::customers_order}})
    if (ko.text(label) != r.text(from)) ko.put(label, r.text(from));
  for (const auto& [label, from] : dates)
    if (!r.text(from).empty()) ko.put(label, r.text(from));
  // A text from the marketer replaces even the clerk's. If he sent none, the cell goes back to its
  // usual text, unless a clerk has typed there.
  for (const auto& t : head_texts)  // as nothing that a clerk has typed
    if (const std::string& text = r.text(t.sent); !text.empty() || !ko.is_typed(t.label))
      ko.put_quietly(t.label, text.empty() ? usual_text(t.stored) : text);
  char letters[64];
  constexpr std::uint32_t by_marketer = printed_once::item_labels | printed_once::box_labels;
  const auto flags = static_cast<std::uint32_t>(std::atoi(r.text(sent_order::flags).c_str()));
  // Only the two label flags are taken over from the sent ones; other bits are masked out.
  ko.put("FL", flags_to_text(flags & by_marketer, letters));
  put_notes(ko, notes_in(r));
}

// Empties the cells one by one but keeps the line in its place, for begin_line to reuse or
// remove_lines_below to take out.
void empty_line(driven_screen& ko, int line) {
  for (const char* label : {"IN", "DS", "UP", "QO", "AC"})  // what has a price is sold at least once
    if (!ko.text(label, line).empty()) ko.put(label, "", line);
  for (const char* label : {"ND", "PC", "TX", "#4", "#5", "#6"}) ko.put_quietly(label, "", line);
  for (const firm_column& c : firm_columns) ko.put_linked(c.label, "", 0, line);
}

// `sent` is the line in the marketer's record, `line` its place on the screen; they differ as soon
// as components or added lines stand between.
void fill_line(driven_screen& ko, const exchange_record& r, int sent, int line) {
  const std::string item = r.text(sent_order::items, sent), quantity = r.text(sent_order::quantities, sent),
                    price = r.text(sent_order::prices, sent);
  begin_line(ko, item, line);
  if (!item.empty()) {
    // An item sent without a quantity gets "0", which agrees with the empty quantity when
    // stands_as_sent compares the two.
    ko.put("QO", quantity.empty() ? "0" : quantity, line);
    ko.put("IN", item, line);
  }
  // Compared after the item is in, against whatever the cell holds by then. An empty description
  // that was sent empties the cell.
  if (ko.text("DS", line) != r.text(sent_order::descriptions, sent))
    ko.put("DS", r.text(sent_order::descriptions, sent), line);
  if (!price.empty()) ko.put_price("UP", price_of(price), line);
  // A firm that was named but is unknown here leaves the cell untouched. An unnamed one clears it,
  // unless a clerk has typed there.
  for (const firm_column& c : firm_columns)
    if (const mlDMA firm = find_name(r.text(c.sent, sent));
        firm || (r.text(c.sent, sent).empty() && !ko.is_typed(c.label, line)))
      ko.put_linked(c.label, r.text(c.sent, sent), firm, line);
}

// Compares by record and not by text: two spellings that the index finds as one item count as the
// same.
mlDMA item_called(const std::string& number) {
  return get::find_exact(T_ITEM, inventory::index::number, number);
}

// The screen may have refused something.
bool stands_as_sent(const driven_screen& ko, const exchange_record& r, int sent_line, int line) {
  // A text line has nothing to check here. For an item, the item itself and its quantity must have
  // arrived; a different price does not stop the filing.
  const std::string& sent = r.text(sent_order::items, sent_line);
  return sent.empty() || (item_called(ko.text("IN", line)) == item_called(sent) &&
                          quantity_of(ko.text("QO", line).c_str()) ==
                              quantity_of(r.text(sent_order::quantities, sent_line).c_str()));
}

// Returns "" once the order is filed, otherwise the reason for the user. Number and customer go in
// first, then the head, then the lines; until ko.file() at the end, every way out leaves the order
// unfiled by this call.
std::string file_sales_order(const exchange_record& r) {
  driven_screen ko("KO", "ko");
  if (!ko) return "The order screen can't be opened.";
  ko.put("KO", r.text(sent_order::number));
  if (!ko.put_as_agreed("NM", get::number_of(T_NAME, find_marketer()))) return ko.why();
  fill_head(ko, r);
  std::vector<known_line> sent;
  for (int line = 1; line <= lines_in(r); ++line)
    sent.push_back({.mark = r.text(sent_order::marks, line), .goods = r.text(sent_order::items, line)});
  // Lines are brought into the sent order before they are filled. Otherwise fill_line would meet
  // another item at a line's place and empty it, along with what a clerk had added to it.
  move_lines(ko, sent);
  // The leading 0 makes behind() start at the first line, and lets at[line] be used with lines
  // counted from 1.
  std::vector<int> at = {0};
  for (int line = 1; line <= lines_in(r); ++line) {
    // Read from the screen again for each line, because filling the one before may have changed
    // the lines below it.
    at.push_back(own_lines(ko).behind(at.back()));
    fill_line(ko, r, line, at.back());
  }
  remove_lines_below(ko, at.back());
  ko.put_whole(sent_mark, "");  // a line that a clerk has copied still had that of the original
  // Marks are set after all lines have their final places. A line sent without a mark gets its
  // number, since is_added would take an unmarked line for a clerk's.
  for (int line = 1; line <= lines_in(r); ++line) {
    const std::string& mark = sent[line - 1].mark;
    ko.put_quietly(sent_mark, mark.empty() ? std::to_string(line) : mark, at[line]);
  }
  // Checked after the last change to the lines and before filing, so an order that the screen took
  // only in part is not filed.
  for (int line = 1; line <= r.count(sent_order::items); ++line)
    if (!stands_as_sent(ko, r, line, at[line]))
      return "Line " + std::to_string(line) + " can't be taken as it was sent.\n" + ko.why();
  return ko.file() ? "" : ko.why();
}

// "1" leaves out the order itself, "2" its recipes.
void print_order(const std::string& order) {
  // A setting of "12" prints neither, an empty one prints both.
  const std::string left_out = get::setting("QX SKIP PRINT");
  if (left_out.find('1') == left_out.npos) run_print_program("prt185", {{"FROM", order}, {"TO", ""}}, "");
  if (left_out.find('2') == left_out.npos)
    run_print_program("recipe", {{"ORDER", order}, {"COPIES", "1"}, {"FORM", "F"}}, "P;RECIPE LIST");
}

}

// The record holds items as links, so their numbers are looked up to match what the marketer sends
// and what the screen shows.
own_lines::own_lines(const record_buffer* order)
    : kits(order, ko::text::kit_code),
      prices(order, ko::text::unit_price),
      quantities(order, ko::text::ordered),
      texts(order, ko::text::description),
      marks(order, ko::text::column_9) {
  for (int line = occ_count_values(order, ko::value::item); line > 0; --line)
    items.put(line, get::number_of(T_ITEM, occ_value(order, ko::value::item, line)));
}

// Reads the same columns from the screen, so that the methods below work alike on a filed order
// and on one being filled.
own_lines::own_lines(const driven_screen& ko)
    : kits(ko.texts("KT")),
      prices(ko.texts("UP")),
      items(ko.texts("IN")),
      quantities(ko.texts("QO")),
      texts(ko.texts("DS")),
      marks(ko.texts(sent_mark)) {}

// Relies on the order of kit_role: roles greater than `kit` are those of a kit's parts.
bool own_lines::is_component(int line) const { return role_of(kits, prices, line) > kit_role::kit; }

// A component shares the fate of its kit, so the kit's mark decides. A line is added if it has no
// mark or repeats one from above: with marks 1, 2, 2 the third line finds its mark first at index
// 1 instead of 2. An order without any marks has no added lines by this rule, and an empty line is
// not one either.
bool own_lines::is_added(int line) const {
  while (is_component(line)) --line;  // to its kit
  if (!marks.lines() || (items[line].empty() && texts[line].empty())) return false;
  const auto first = std::ranges::find(marks.texts, marks[line]);
  return marks[line].empty() || first - marks.texts.begin() != line - 1;
}

// Gives the next line that answers to a sent one; 0 leads to the first. The result may lie beyond
// the last line, so callers compare it with their own end.
int own_lines::behind(int line) const {
  do ++line;
  while (is_component(line) || is_added(line));
  return line;
}

void move_lines(driven_screen& ko, const std::vector<known_line>& sent) {
  const own_lines own(ko);
  int last = std::max(own.items.lines(), own.texts.lines());
  std::vector<known_line> before;
  std::vector<int> places, lines;
  for (int line = own.behind(0); line <= last; line = own.behind(line)) {
    before.push_back({.mark = own.marks[line], .goods = own.items[line]});
    places.push_back(line);
  }
  // Each place is an index into `places`, counted from 0. One beyond its end means a line that the
  // order doesn't have yet, which gets a new number below the last.
  for (const int place : all_places(sent, before)) {
    int line = place < std::ssize(places) ? places[place] : ++last;
    do lines.push_back(line);  // and those that belong to it
    while (own.is_component(++line) || own.is_added(line));
  }
  // Lines that were not sent this time follow at the end, where remove_lines_below finds them. The
  // sequence must name every line once.
  for (int line = 1; line <= last; ++line)
    if (std::ranges::find(lines, line) == lines.end()) lines.push_back(line);
  // Ascending numbers mean that nothing moves, so the screen is spared the reordering.
  if (!std::ranges::is_sorted(lines)) ko.reorder("IN", lines);
}

// The same item keeps its line, and with it what a clerk has typed there. A text line is emptied
// each time, as it has no item to be recognised by.
void begin_line(driven_screen& ko, const std::string& item, int line) {
  const bool is_text = item.empty();
  if (is_text || item_called(ko.text("IN", line)) != item_called(item)) empty_line(ko, line);
}

void remove_lines_below(driven_screen& ko, int last) {
  const own_lines own(ko);
  const int first = own.behind(last);
  // Goes upwards, so that removing a line doesn't shift those still to be looked at; `own` was
  // read before and its numbers stay true for them. Lines added by a clerk remain.
  for (int line = std::max(own.items.lines(), own.texts.lines()); line >= first; --line) {
    if (own.is_added(line)) continue;
    empty_line(ko, line);
    ko.remove_line("IN", line);
  }
}

// Nobody is interrupted in the middle of his work.
bool is_at_main_menu() {
  // The list of tasks is shared, so the lock is held until the answer is known.
  const lock_scope hold(get::global.use_count_lock);
  for (const PWS* task = get::global.workspace_list; task; task = task->next_pws)
    if (task->task_window && !task->has(flag::ended)) return false;
  return true;
}

// Tests run from those that need nobody to those that disturb the user, and the question comes
// last. Unusable records are refused; whatever can be mended here, such as a missing item, lets
// the order wait and be tried again.
outcome take_order(const exchange_file& file) {
  const exchange_record& r = file.record;
  const std::string number = r.text(sent_order::number);
  constexpr std::size_t longest_number = 20;
  if (number.empty() || number.size() > longest_number || !r.count(sent_order::items) ||
      !has_sound_figures(r))
    return outcome::refused;
  const record_ptr before = get::read(T_ORDER, get::find_exact(T_ORDER, ko::index::number, number));
  // The answer is sent once more, since the first may not have got out before the file came back.
  // The user isn't asked about an order that he already has.
  if (is_in_books(r, before.get())) {
    send_answer(number, 'A', file.version);
    return outcome::done;
  }
  if (!find_marketer()) {
    show_alert(alert::plain,
               "Desmotek name record not found.\nAdd it now, with correct FTP address,\n"
               "login and password in the email field.\nThis order will retry in 10 minutes.");
    return outcome::waits;
  }
  // Filling drives the order screen, so it starts only when no other task has a window open.
  if (!is_at_main_menu()) {
    show_notice("{{s=18}}Please exit to the Quorvald Main Menu to receive an order from Desmotek{{s=}}", 0, 0,
                notice_kind::above_all);
    return outcome::for_menu;
  }
  if (const std::string why = why_not(r, before.get()); !why.empty()) {
    show_alert(alert::error, ("An order from Desmotek, " + with_backslashes(number) + ", can't be taken.\n" +
                              with_backslashes(why) + ".")
                                 .c_str());
    return outcome::waits;
  }
  if (!is_accepted(r)) return outcome::waits;
  // It may have come twice, and another station may have accepted the other one meanwhile.
  const station_turn turn(company_folder(), "arriving order " + number, 0);
  if (!turn) return outcome::waits;
  // Reads the order afresh: `before` dates from ahead of the question, which may have stood open
  // for long.
  if (is_in_books(r, get::read(T_ORDER, get::find_exact(T_ORDER, ko::index::number, number)).get())) {
    send_answer(number, 'A', file.version);
    return outcome::done;
  }
  show_notice("{{s=24}}PROCESSING ORDER{{s=}}", 0, 0, notice_kind::stays);
  const std::string why = file_sales_order(r);
  // Takes the standing notice away on success and failure alike, before an alert can appear.
  unhelp();
  if (!why.empty()) {
    show_alert(alert::error,
               ("The order " + with_backslashes(number) + " has not been filed.\n" + why).c_str());
    return outcome::waits;
  }
  text_copy_max(current_pws()->filed_number[0], number.c_str(), sizeof current_pws()->filed_number[0] - 1);
  // The answer goes out as soon as the order is filed, ahead of printing, so trouble with a
  // printer doesn't make the marketer's order look untaken.
  send_answer(number, 'A', file.version);
  print_order(number);
  return outcome::keeps_on;
}

// A fax station prints what others ask it to: two programs, and nothing else that a file might name.
outcome take_fax_job(const std::string& bytes) {
  // The job has fields of 20 bytes: the program from 0, the number from 20 and a text from 40.
  constexpr int part = 20;
  const auto text = [&](int n) {
    // Passing through c_str() ends the field at its first zero byte, so what stands behind that is
    // dropped before blanks are trimmed.
    return trimmed(plain_text(std::string(bytes.substr(part * n, part).c_str())));
  };
  const std::string program = get::upper(text(0)), number = text(1);
  if (program != "PRT173" && program != "PRT185") return outcome::refused;
  text_copy_max(current_pws()->print_job_text, text(2).c_str(), sizeof current_pws()->print_job_text - 1);
  // The same number as start and end limits the print to one document. If printing fails, the job
  // waits for another try.
  const bool printed = run_print_program(program.c_str(), {{"FROM", number}, {"TO", number}}, "");
  return printed ? outcome::done : outcome::waits;
}

// What a variety's screen shows beside its fields: what there is of it and what is free, its lots, and the
// open documents behind these figures.
#include <cmath>
#include "grkit/packages.h"
#include "grstk.h"
#include "lots.h"
#include "rightskit/rightskit.h"
#include "seedstock/bookings.h"
#include "seedstock/picking.h"

namespace {

// A column of a list, written at once. A screen may do without it.
struct column_on_screen {
  explicit column_on_screen(const char* label) : prompt(find_label(label)) {}
  void add(const std::string& text) { texts.push_back(text); }
  void put() const {
    if (prompt) put_lines(0, prompt, texts);
  }
  int prompt;
  card_lines texts;
};

// The texts come from plain function pointers, so a list of columns can be constexpr and its
// lambdas mustn't capture anything.
template <class Row>
struct shown_column {
  const char* label;
  std::string (*text)(const Row&);
};

// Beside the texts, the first column gets the address of the record behind each line, read from
// the member that is passed as record. Texts and addresses are matched by line number alone, so
// both must follow the order of rows. If the screen lacks the first column, the others are still
// written, but no addresses.
template <class Row, std::size_t count>
void put_list(const shown_column<Row> (&columns)[count], const std::vector<Row>& rows, mlDMA Row::*record) {
  for (const shown_column<Row>& c : columns) {
    column_on_screen on(c.label);
    for (const Row& r : rows) on.add(c.text(r));
    on.put();
  }
  const int first = find_label(columns[0].label);
  if (!first) return;
  int line = 0;
  for (const Row& r : rows) occ_put_value(0, first, ++line, r.*record);
  put_topline(first, 1);
}

// Texts of figures -----------------------------------------------------------------------------------------

std::string with_decimals(double number, int decimals) {
  // The field gets a whole number whose last digits are the decimals: 12.5 with two of them
  // becomes "1250". Only an exact zero gives a blank; 0.001 with two decimals is rounded to "0".
  return number == 0 ? "" : std::to_string(std::llround(number * std::pow(10, decimals)));
}
// "1,250 U"
std::string in_unit(double quantity, const std::string& unit) {
  return quantity == 0 ? "" : quantity_in_list(quantity, unit);
}

// The setting may be typed in percent or in hundredths of one: "95" and "9500" both give 9500. Up
// to 100 it's taken as percent. Without the setting the usual limit stands, which must be in
// hundredths already.
int germination_limit(const char* keyword, int usual) {
  char text[20] = "";
  if (!get_setting(nullptr, -1, keyword, text, sizeof text - 1)) return usual;
  const auto limit = static_cast<int>(num_text_to_long(text));
  return limit <= 100 ? limit * 100 : limit;
}

// The limits are read from the settings when an object is made, so put_lots makes one for the
// whole list and not one for each line.
struct germination_colours {
  int green = germination_limit("GERMGREEN", 9800), yellow = germination_limit("GERMYELLOW", 9500);
  std::string of(double germination) const {
    // Hundredths of a percent, to compare with the limits: 0.97 becomes 9700, which with the usual
    // limits is gold and shown as 97. The division below cuts off, so 0.9799 is shown as 97, too.
    // What rounds to zero stays blank, without a colour.
    const int share = static_cast<int>(std::lround(germination * 10000));
    if (!share) return "";
    const char* colour = share >= green ? "green" : share >= yellow ? "gold" : "red";
    return std::string("{{c=") + colour + "}}" + std::to_string(share / 100);
  }
};

// Lists ----------------------------------------------------------------------------------------------------

constexpr shown_column<lot_of_variety> lot_columns[] = {
    {"LO", [](const lot_of_variety& l) { return l.number; }},
    {"LC", [](const lot_of_variety& l) { return l.location; }},
    {"UM", [](const lot_of_variety& l) { return l.package; }},
    {"UN", [](const lot_of_variety& l) { return in_unit(l.on_hand, l.unit); }},
    {"CI", [](const lot_of_variety& l) { return in_unit(l.committed, l.unit); }},
    {"EX", [](const lot_of_variety& l) { return in_unit(l.expected, l.unit); }},
    {"UC", [](const lot_of_variety& l) { return with_decimals(l.cost, quantity_decimals); }},
    {"UP", [](const lot_of_variety& l) { return with_decimals(l.price, money_decimals); }},
    {"CD", [](const lot_of_variety& l) { return (l.is_held ? "{{c=red}}" : "") + l.status; }},
    {"DT", [](const lot_of_variety& l) { return l.tested; }},
    {"SC",
     [](const lot_of_variety& l) {
       return l.seeds == 0 ? "" : seedcount_show(std::to_string(std::llround(l.seeds)));
     }},
    {"BW", [](const lot_of_variety& l) { return with_decimals(l.package_weight, 2); }},
    {"PT", [](const lot_of_variety& l) { return with_decimals(l.purity, quantity_decimals); }},
    {"SZ", [](const lot_of_variety& l) { return l.size; }},
    {"OR", [](const lot_of_variety& l) { return l.origin; }},
    {"RCD", [](const lot_of_variety& l) { return l.received; }},
    {"DE", [](const lot_of_variety& l) { return l.description; }},
};

void put_ticks(const std::vector<lot_of_variety>& lines) {
  constexpr std::pair<const char*, const char*> states[] = {{"LF1", "CRT"}, {"LF2", "REG"}, {"LF3", "FOU"},
                                                            {"LF4", "BRE"}, {"LF5", "STK"}, {"LF6", "RLS"}};
  for (const auto& [label, code] : states) {
    column_on_screen ticks(label);
    // A lot without the code still gets an empty text, or the ticks of the lots below it would
    // move up a line.
    for (const lot_of_variety& l : lines) ticks.add(list_shares_item(l.codes.c_str(), code) ? "X" : "");
    ticks.put();
  }
}

// A lot stands once, with ditto marks below it.
void put_lots(std::vector<lot_of_variety> lines) {
  mlDMA above = 0;
  for (lot_of_variety& l : lines) {
    // Only the line just above is compared, so the lines of one lot must follow each other. The
    // address stays in the row, and put_list puts it on a line with ditto marks as well.
    if (l.lot == above) l.number = "\"";
    above = l.lot;
  }
  put_list(lot_columns, lines, &lot_of_variety::lot);
  const germination_colours colours;
  column_on_screen germination("PG");
  for (const lot_of_variety& l : lines) germination.add(colours.of(l.germination));
  germination.put();
  put_ticks(lines);
}

// Five columns side by side; what is apart is grey, and in no total.
void put_bookings(const char* label, const booking_list& list, const std::string& unit) {
  // Only the first of the five columns is found by its label. The others are taken to be the four
  // prompts after it, so they must stay together on the screen in this order.
  const int first = find_label(label);
  if (!first) return;
  card_lines columns[5];
  for (const booking& b : list.rows) {
    const std::string cells[] = {b.number, b.is_marked ? "." : "", b.name, b.date,
                                 (b.is_apart ? "{{c=gray}}" : "") + in_unit(b.quantity, unit)};
    for (int n = 0; n < 5; ++n) columns[n].push_back(cells[n]);
  }
  for (int n = 0; n < 5; ++n) put_lines(0, first + n, columns[n]);
  int line = 0;
  for (const booking& b : list.rows) occ_put_value(0, first, ++line, b.document);
  put_topline(first, 1);
}

// Used for the list of lots and for the totals alike, so that both leave out by the same codes.
std::string left_out_of_list() {
  char codes[200] = "";
  get_setting(nullptr, 0, "EXCLUDE FROM LOT LIST", codes, sizeof codes - 1);
  return codes;
}

// Booked and coming are sums the caller has already made. If 500 are available in stock and 120
// are booked, 380 are shown as available; with 200 coming and SHOWEXPECTED on, it's 580.
shown_totals totals_of(const seed_goods& variety, const open_lines& committing, double booked,
                       double coming) {
  variety_figures stock = stock_on_hand(variety, "", left_out_of_list().c_str());
  // What isn't among the bookings isn't taken off, so there is nothing to give back for it.
  if (!setting_is_on("NOLOTSONBOOKINGLIST"))
    stock.consigned_committed =
        committed_of_consigned(committing, {variety.unit(), own_package(variety)}, current_database());
  const bool counts_expected = setting_is_on("SHOWEXPECTED") && coming != 0;
  // Filled by position: seven doubles in a row, so two that changed places would still compile.
  // Keep the order of shown_totals.
  return {stock.on_hand,
          booked,
          coming,
          stock.consigned,
          stock.rejected,
          stock.non_saleable,
          stock.available() - booked + (counts_expected ? coming : 0),
          counts_expected};
}

// One list serves to show, clear and find the totals, so an entry here is enough for another
// field. CM and BO show the same total.
constexpr std::pair<const char*, double shown_totals::*> total_fields[] = {
    {"TO", &shown_totals::on_hand},   {"CM", &shown_totals::committed},    {"BO", &shown_totals::committed},
    {"RE", &shown_totals::expected},  {"CN", &shown_totals::consigned},    {"RJ", &shown_totals::rejected},
    {"NS", &shown_totals::non_saleable}, {"OH", &shown_totals::available}};

void put_total(const char* label, double quantity) {
  if (const int prompt = find_label(label))
    occ_put_text2(0, prompt, 1, with_decimals(quantity, quantity_decimals).c_str());
}

// With a star where it has what is expected, too.
void mark_available(bool counts_expected) {
  if (const int mark = find_label("AS")) occ_put_text2(0, mark, 1, counts_expected ? "*" : "");
  if (const int available = find_label("OH"))
    PutPatch(available, counts_expected ? "Available *" : "Available");
}

}

// Gives the member and not its value, so the caller can read it from whichever shown_totals he
// has. The prompt must be that of a real field, since find_label gives 0 for a label that the
// screen lacks.
double shown_totals::*total_at(int prompt) {
  for (const auto& [label, total] : total_fields)
    if (find_label(label) == prompt) return total;
  return nullptr;
}

shown_totals totals_of(const record_buffer* variety) {
  // The same totals without writing to the screen. The committing lines are gathered once, as they
  // serve both the bookings and what is consigned.
  const seed_goods goods(variety);
  const open_lines committing = lines_for(goods, stock_role::commits);
  return totals_of(goods, committing, bookings_of(goods, stock_role::commits, committing).total,
                   bookings_of(goods, stock_role::expected).total);
}

// A new variety has no stock, nor has a copy.
void clear_figures() {
  // Goes the same way as showing, with no rows and with totals of 0, which with_decimals turns
  // into blanks.
  put_lots({});
  for (const char* label : {"BS", "RP"}) put_bookings(label, {}, "");
  for (const auto& [label, total] : total_fields) put_total(label, 0);
  mark_available(false);
}

// The open lines are gathered once and handed to the lots, the bookings and the totals, so that
// these agree. If there is no record, the screen stays as it is.
void show_figures(mlDMA address) {
  const seed_goods shown(address, current_database());
  const record_buffer* const r = shown.variety();  // a substitute shows its master's stock
  if (!r) return;
  const quiet_units quiet;
  const seed_goods goods(r);
  const open_lines committing = lines_for(goods, stock_role::commits),
                   expecting = lines_for(goods, stock_role::expected);
  std::vector<lot_of_variety> lots = lots_of(shown, committing, expecting, left_out_of_list().c_str());
  // The places narrow the list alone. The totals below aren't made from it, so they don't change
  // with the places.
  if (const std::string places = text_in(0, find_label("LF")); !places.empty())
    std::erase_if(lots, [&](const lot_of_variety& l) { return !is_in_places(l.location, places); });
  put_lots(std::move(lots));

  const booking_list booked = bookings_of(goods, stock_role::commits, committing),
                     coming = bookings_of(goods, stock_role::expected, expecting);
  put_bookings("BS", booked, goods.unit());
  put_bookings("RP", coming, goods.unit());

  const shown_totals totals = totals_of(goods, committing, booked.total, coming.total);
  for (const auto& [label, total] : total_fields) put_total(label, totals.*total);
  mark_available(totals.counts_expected);
}

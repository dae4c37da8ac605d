/*
 * Turns what a clerk types or a scanner sends into a variety, a lot and the place where it lies,
 * and shows what there is of them. pick_seed_item() splits the text at the point, lets a
 * seed_search find or add the parts, and writes the full number back into the field, by which a
 * later call sees that nothing has changed. The list of lots and the boxes both draw on rows_of(),
 * which takes open commitments off the stock. For a driven task seed_search opens no list and the
 * popups show no box.
 */
#include "picking.h"

#include <array>
#include <cmath>
#include <map>
#include <utility>
#include "alerts/texts.h"
#include "bookkit/company.h"
#include "dataset/dataset.h"
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "tables/lot.h"
#include "tables/variety.h"
#include "varieties.h"

using namespace get;

namespace {
constexpr char no_sale[] = "RJT,RTN,DMP,STP";

double decimal(amount q) { return static_cast<double>(q) / quantity_one; }

// Lots, with the sum of what open lines take of each --------------------------------------------------------

struct lot_row {
  mlDMA lot;
  std::string number, place, status;
  double on_hand, available;
  std::string unit;
};

// Sums are in each lot's own unit. Lines without a lot, outside the current season or in a unit
// that can't be converted are left out, so they don't lower what a lot has available.
std::map<mlDMA, double> committed_by_lot(const seed_goods& variety) {
  std::map<mlDMA, double> all;
  const current_season now;
  goods_at_hand lots(current_database());
  for (const open_line& l : lines_for(variety, stock_role::commits)) {
    double quantity = l.quantity;
    // The conversion changes `quantity` itself, so it must have succeeded before the line below
    // adds it.
    if (l.lot && now.has(l, stock_role::commits) && ToLotUOMf(&quantity, l.unit, lots[l.lot]))
      all[l.lot] += quantity;
  }
  return all;
}

// A row for each package and location, and one for what lies nowhere in particular. All commitments are taken
// off the first.
void add_rows_of(std::vector<lot_row>& rows, const seed_goods& lot, double committed, const seed_unit& unit) {
  const record_buffer* const r = lot.record();
  const std::string number = text_in(r, lot::text::number), status = text_in(r, lot::text::status);
  const auto add = [&](const std::string& place, double quantity) {
    // The exchange leaves 0 behind, so the later rows lose nothing. With 100 and 50 in two places
    // and 30 committed, the rows have 70 and 50 available. The commitments are in the lot's unit,
    // so they must come off before the conversion below.
    double available = quantity - std::exchange(committed, 0);
    const bool fits = FromLotUOMf(&quantity, unit, lot) && FromLotUOMf(&available, unit, lot);
    rows.push_back(
        {head_of(r)->address, number, place, status, quantity, available, fits ? unit.unit : lot.unit()});
  };
  // Stock without a named place is shown under the lot's own package and location, put together in
  // the same form as a place's name, so that readers of the row can split both alike.
  for (const stocked_place& p : stocked_places(r))
    add(p.name.empty() ? CombineHowpak(own_package(lot), text_in(r, lot::text::location)) : p.name,
        decimal(p.stock));
}

// Lots that lack a seed count are listed in their own unit. The clerk hears of it when he takes one.
std::vector<lot_row> rows_of(const seed_goods& variety, const std::string& unit, const char* left_out) {
  // Held until the return, so it covers the conversions for the commitments as well as those for
  // the rows.
  const quiet_units quiet;
  std::vector<lot_row> rows;
  const record_buffer* const r = variety.variety();
  if (!r) return rows;
  // Made from the variety's record, so that unit, package and commitments are the variety's even
  // if the caller passed a lot.
  const seed_goods goods(r);
  const std::map<mlDMA, double> committed = committed_by_lot(goods);
  const seed_unit shown{unit.empty() ? goods.unit() : unit, own_package(goods)};
  const int lots = occ_count_values(r, variety::value::lots);
  for (int n = 1; n <= lots; ++n) {
    const seed_goods lot(occ_value(r, variety::value::lots, n), r->database);
    if (!lot.is_lot() || lot.has_status(left_out)) continue;
    // Looked up with find(), since a lot without commitments has no entry and the map is const.
    const auto taken = committed.find(head_of(lot.record())->address);
    add_rows_of(rows, lot, taken == committed.end() ? 0 : taken->second, shown);
  }
  return rows;
}

mlDMA lot_numbered(const seed_goods& variety, const std::string& number) {
  const record_buffer* const r = variety.variety();
  const index_handle by_number = index_in(T_LOT, lot::index::number_variety);
  if (!r || !by_number || number.empty()) return 0;
  // The number comes first and the variety second, as other varieties may have a lot of the same
  // number.
  return index_cursor(0, by_number).is(number.c_str()).is(head_of(r)->address).first();
}

// Varieties -------------------------------------------------------------------------------------------------

bool has_package(const record_buffer* r, const std::string& wanted) {
  // Either package will do, and a beginning is enough. `wanted` must have been through
  // norm_package() already, as in pick_variety(), or the comparison is between two different
  // spellings.
  for (const int field : {variety::text::second_package, variety::text::package})
    if (const std::string package = text_in(r, field); !package.empty())
      return norm_package(package).starts_with(wanted);
  return false;
}

// The number in full, or the only one that begins so.
mlDMA find_variety(const std::string& text, bool* several) {
  // An exact number wins even if longer ones begin with it. `several` isn't written in that case,
  // so the caller has to set it beforehand.
  if (const mlDMA exact = find_exact(T_ITEM, variety::index::number, text)) return exact;
  key_walk walk(T_ITEM, variety::index::number, with_star(text));
  // Two steps are enough to tell one match from several; the rest of the index isn't read.
  const mlDMA first = walk.next();
  *several = first && walk.next();
  return *several ? 0 : first;
}

// The whole text --------------------------------------------------------------------------------------------

struct seed_search {
  PWS* task;
  const seed_pick& asked;
  mlDMA before = 0;  // the variety that the line has had
  seed_choice found = {};

  // The result is false in every case, so that callers can return it directly. An empty text
  // refuses in silence, for a clerk who has just turned down a list or a question himself.
  bool refuse(const char* why) {
    if (*why) show_alert(alert::refusal, why);
    set_status(lookup_bit::nothing_chosen);
    return false;
  }
  bool find_variety_in(const std::string& text);
  mlDMA add_variety(const std::string& number) const;
  bool find_lot_in(const std::string& number);
  bool find_lot_alone(const std::string& number);
  void offer_lots();
};

// On its own screen, which begins with the number.
mlDMA seed_search::add_variety(const std::string& number) const {
  const std::string typed = task->edit_text;  // the lot, too
  set_edit_text(task, number);
  const mlDMA added = add_record(task, "INVENTORY");
  // Restored whether or not a variety was added, because the lot behind the point is still needed.
  set_edit_text(task, typed);
  return added;
}

bool seed_search::find_variety_in(const std::string& text) {
  // A text with a wildcard skips the direct search and goes to the list. Otherwise find_variety()
  // sets this when several numbers begin with the text.
  bool is_open = has_wildcard(text);
  if (!is_open) found.variety = find_variety(text, &is_open);
  const bool may_list = !escapes(task) && !task->has(flag::driven);
  if (!found.variety && may_list) found.variety = pick_variety(text, asked.package_filter);
  if (found.variety) return true;
  const bool was_offered = is_open || !task->pick_list.rows.empty();  // and he wants none of them
  if (was_offered || !may_list) return refuse("");
  // Only callers that take lots may have a variety added here. The others get the alert, as does a
  // task that can't be asked.
  if (!asked.with_lots || !may_ask_to_add(task)) return refuse("Item not found");
  if (wants_to_add(0, "?Item not found - add it now")) found.variety = add_variety(text);
  return found.variety || refuse("");
}

bool seed_search::find_lot_in(const std::string& number) {
  const seed_goods variety(found.variety, current_database());
  found.lot = lot_numbered(variety, number);
  if (found.lot) return true;
  const bool may_make = asked.moves_stock && !asked.selling && may_ask_to_add(task);
  // The line's unit and package suit a new lot only if the line had no variety or keeps the same
  // one. Otherwise make_lot() gets empty texts and takes the variety's own. With keeps_unit the
  // unit is handed on in any case, the package is not.
  const bool is_same = !before || before == found.variety;
  if (may_make && wants_to_add(0, "?Lot not found - add it now"))
    found.lot = make_lot(head_of(variety.variety())->address, number,
                         asked.keeps_unit || is_same ? asked.unit : "", is_same ? asked.package : "");
  found.is_new = found.lot != 0;
  if (found.lot) return true;
  // If the question could be asked, the clerk has said no or the making has failed, and no second
  // message follows.
  return refuse(may_make ? "" : "Lot not found");
}

// As scanners send it. Lots of several varieties may have the number.
bool seed_search::find_lot_alone(const std::string& number) {
  index_cursor lots(0, index_in(T_LOT, lot::index::number));
  row_list list(("Lots " + number).c_str(), "lot", {{"Lot", 160}, {"Description", 300}});
  lots.is(number.c_str());
  // After the loop found.lot is the last match, which is right if there was just one. With more of
  // them the next step replaces it.
  for (mlDMA at = lots.first(); at; at = lots.next()) {
    const seed_goods goods(at, current_database());
    list.add(at, {goods.number(), SeedBuildDescription(goods.variety())});
    found.lot = at;
  }
  // A driven task can't choose among several, so it ends with no lot and a silent refusal.
  if (list.count() > 1) found.lot = task->has(flag::driven) ? 0 : list.choose();
  if (!found.lot) return refuse(list.count() ? "" : "Lot not found");
  // The variety must come from the lot, since nothing was typed before the point.
  found.variety = occ_value(seed_goods(found.lot, current_database()).record(), lot::value::variety, 1);
  return true;
}

void seed_search::offer_lots() {
  const seed_goods variety(found.variety, current_database());
  if (!asked.moves_stock || task->has(flag::driven) || variety.has_class("NSD,NDP,OSM")) return;
  // Choosing none isn't a refusal: the lot stays 0 and the search ends well with the variety
  // alone.
  found.lot = pick_lot(variety, asked, &found.place);
}

}

std::string main_place_of(mlDMA lot, const std::vector<lot_move>& but_for) {
  const seed_goods goods(lot, current_database());
  struct lot_place {
    std::string name;
    amount stock;
    bool is_told = false;  // by those moves
  };
  std::vector<lot_place> places;
  for (int n = 1; n <= occ_count(goods.record(), lot::text::place); ++n)
    places.push_back(
        {text_in(goods.record(), lot::text::place, n), number_in(goods.record(), lot::text::place_stock, n)});
  // Takes these moves back, to see the places as they would be without them. Moves of other lots
  // and those without a quantity don't matter.
  for (const lot_move& moved : but_for) {
    if (moved.lot != lot || !moved.quantity) continue;
    auto at = std::ranges::find_if(places, [&](const lot_place& p) {
      return !text_compare_nocase(moved.place.c_str(), p.name.c_str());
    });
    // A place that was emptied may no longer be on the record. If a move took 40 from it, it is
    // added with 0 and the subtraction below makes that 0 - (-40) = 40. A move into an unknown
    // place has nothing to be taken from and is skipped.
    const bool has_taken_all = at == places.end() && moved.quantity < 0;
    if (has_taken_all) at = places.insert(at, {moved.place, 0});
    if (at == places.end()) continue;
    at->stock -= moved.quantity;
    at->is_told = true;
  }
  // A place that comes to nothing without these moves has its stock from them alone and can't be
  // the main one. Empty places that no move mentions stay.
  std::erase_if(places, [](const lot_place& p) { return p.is_told && !p.stock; });
  // A single place is taken whatever its package or stock. Among several, only those in the lot's
  // own package count, and the fullest wins; with equal stock it is the first. If none has that
  // package, the result is empty.
  if (places.size() == 1) return places[0].name;
  const lot_place* main = nullptr;
  for (const lot_place& p : places)
    if (same_package(SeparateHowpak(p.name).package, own_package(goods)) && (!main || p.stock > main->stock))
      main = &p;
  return main ? main->name : "";
}

// Keeps the location while the lot still has stock there, or if no other named location has any.
// Only when the stock is known to lie elsewhere does the main place's location replace it.
std::string location_by_now(const std::string& location, mlDMA lot) {
  if (location.empty() || !lot) return location;
  bool lies_elsewhere = false;
  for (const stocked_place& place : stocked_places(seed_goods(lot, current_database()).record())) {
    const std::string there = SeparateHowpak(place.name).location;
    // Used-up places and those without a location prove nothing about where the lot has gone.
    if (place.stock <= 0 || there.empty()) continue;
    if (!text_compare_nocase(there.c_str(), location.c_str())) return location;
    lies_elsewhere = true;
  }
  return lies_elsewhere ? SeparateHowpak(main_place_of(lot)).location : location;
}

row_list list_of_varieties() {
  return {"Varieties",
          "inventory",
          {{"Number", 120},
           {"Description", 300},
           {"On Hand", 110, shown_as::figure},
           {"Available", 110, shown_as::figure}}};
}

mlDMA pick_variety(const std::string& typed, const std::string& package) {
  const std::string wanted = norm_package(package), pattern = with_star(typed);
  pick_source from{.database = current_database()};
  from.finds_by = {index_in(T_ITEM, variety::index::number), index_in(T_ITEM, variety::index::specie)};
  for (const index_handle index : from.finds_by) {
    pick_run run{index, pattern};
    if (!wanted.empty()) run.takes = [wanted](record_buffer* r) { return has_package(r, wanted); };
    from.runs.push_back(run);
  }
  // If no variety has the wanted package, the filter is dropped and the list shows what matches
  // the text alone, rather than nothing.
  if (!wanted.empty() && !has_rows(from))
    for (pick_run& run : from.runs) run.takes = nullptr;
  from.rows = [](record_buffer* r, std::vector<pick_row>& rows) {
    rows.push_back({head_of(r)->address, {}, variety_row(r)});
  };
  row_list list = list_of_varieties();
  const mlDMA chosen = list.choose(from);
  list.tell_if_empty();
  return chosen;
}

// A substitute has its own number, and its master's lots.
static std::string text_of(const seed_choice& c) {
  // This is the form that pick_seed_item() takes apart again, so both have to agree on the point.
  return number_of(T_ITEM, c.variety) + (c.lot ? "." + number_of(T_LOT, c.lot) : "");
}

mlDMA pick_seed_item(const seed_pick& asked, seed_choice& choice) {
  PWS* const task = current_pws();
  global.lookup_status() = 0;
  if (leaves_by_key(task)) return choice.variety;
  if (star_typed(task, 0)) take_star(task);
  const std::string text = in_capitals(trimmed(task->edit_text));
  if (text.empty()) {
    choice = {};
    return 0;
  }
  // Text that still stands for the present choice needs no search. This keeps the lot and also the
  // place, which the text doesn't show and a new search might settle differently.
  if (choice.variety && in_capitals(text_of(choice)) == text) return choice.variety;

  seed_search s{task, asked, choice.variety};
  const std::string number = get::before(text, '.'), lot = behind(text, '.');
  // "AB12.077" asks for lot 077 of variety AB12, and ".077" for a lot of that number in whatever
  // variety has it.
  const bool lot_alone = number.empty() && !lot.empty() && asked.with_lots;
  bool done = lot_alone ? s.find_lot_alone(lot) : s.find_variety_in(number);
  // Without a lot, or with a pattern for one, the clerk is offered the lots. A lot typed in full
  // must exist or be made, or the whole search fails.
  const bool lists_lots = lot.empty() || has_wildcard(lot);
  if (done && asked.with_lots && !lists_lots && !lot_alone) done = s.find_lot_in(lot);
  if (done && asked.with_lots && lists_lots) s.offer_lots();
  if (done) {
    const std::string shown = text_of(s.found);
    put_into_field(task, shown);
    set_edit_text(task, shown);
    // A place picked from the list is kept, as the clerk chose that row. A lot found by number
    // alone gets its main place.
    if (s.found.place.empty() && s.found.lot) s.found.place = main_place_of(s.found.lot);
    set_status(lookup_bit::one_record);
  }
  // A failed search clears the former choice too, so that the line doesn't keep a variety that its
  // text no longer names.
  choice = done ? s.found : seed_choice{};
  end_look_up(task, done);
  return choice.variety;
}

mlDMA pick_lot(const seed_goods& variety, const seed_pick& asked, std::string* place) {
  // Which statuses are left out depends on whether the lot is to be sold. The list isn't opened at
  // all if no lot remains.
  const std::vector<lot_row> rows = rows_of(variety, asked.unit, asked.selling ? no_sale : "DRM");
  if (rows.empty()) return 0;
  row_list list(("Lots of " + variety.variety_text(variety::text::number)).c_str(), "lot",
                {{"Lot", 110},
                 {"Package", 110},
                 {"Location", 100},
                 {"On Hand", 100, shown_as::figure},
                 {"Available", 100, shown_as::figure},
                 {"Status", 90}});
  for (std::size_t n = 0; n < rows.size(); ++n) {
    const lot_row& r = rows[n];
    const packing p = SeparateHowpak(r.place);
    // A lot has one row for each of its places, so the key is the row's position and not the lot.
    // It starts at 1 because 0 means that nothing was chosen; hence the chosen - 1 further down.
    list.add(n + 1, {r.number, p.package, p.location, quantity_in_list(r.on_hand, r.unit),
                     quantity_in_list(r.available, r.unit), r.status});
  }
  const std::uint64_t chosen = list.choose();
  if (!chosen) return 0;
  if (place) *place = rows[chosen - 1].place;
  return rows[chosen - 1].lot;
}

mlDMA make_lot(mlDMA variety, const std::string& number, const std::string& unit,
               const std::string& package) {
  mlDMA made = 0;
  const int db = current_database();
  const seed_goods goods(variety, db);
  // Search and writing are one change, so that a lot is either filed and settled or not there at
  // all. A variety that can't be read ends this before the change begins.
  const bool done =
      goods && all_or_nothing(db, [&] {
        // Another station may have made it meanwhile.
        const mlDMA keeper = head_of(goods.variety())->address;
        const company_index by_number(db, T_LOT, lot::table, lot::index::number_variety);
        made = index_cursor(db, by_number.handle).is(number.c_str()).is(keeper).first();
        // A lot that is already there is used as it stands; the unit and package passed in aren't
        // written to it.
        if (made) return true;
        record_ptr r(rcalc(db, table_number(T_LOT)));
        if (!r) return false;
        occ_put_text2(r.get(), lot::text::number, 1, number.c_str());
        occ_put_text2(r.get(), lot::text::package, 1,
                      (package.empty() ? own_package(goods) : package).c_str());
        occ_put_text2(r.get(), lot::text::unit, 1, (unit.empty() ? goods.unit() : unit).c_str());
        occ_put_value(r.get(), lot::value::variety, 1, keeper);
        made = rcwrtd(db, r);
        return made && settle_lot(db, made);
      });
  // If settling fails, `made` still holds the address of a lot that was undone, so it mustn't be
  // returned by itself.
  return done ? made : 0;
}

std::string quantity_in_list(double quantity, const std::string& unit) {
  std::string digits = trimmed(pictured("###,###,###,###^####", std::llround(quantity * quantity_one)));
  return num_text_trim_zeros(digits.data()) + (" " + uomtoa(unit));
}

// The texts must be in the order of the columns in list_of_varieties(). The figures are in the
// variety's own unit.
std::vector<std::string> variety_row(const record_buffer* r) {
  const seed_goods goods(r);
  const variety_figures f = get_inv_consignedf(goods);
  return {text_in(r, variety::text::number), SeedBuildDescription(r),
          quantity_in_list(f.on_hand, goods.unit()), quantity_in_list(f.available(), goods.unit())};
}

// Boxes -----------------------------------------------------------------------------------------------------

// Whoever looks up what there is wants to see it at a glance: 440,120 and not 440,119.9980, which a
// conversion of bushels gives.
static std::string quantity_in_box(double quantity, const std::string& unit) {
  // Below 100 every decimal is kept; from there on quantities are rounded to hundredths.
  // 440,119.9980 becomes 440,120.00 and, without its zeros, 440,120, while 99.1234 stays as it is.
  const amount step = std::abs(quantity) < 100 ? 1 : quantity_one / 100;
  const amount rounded = std::llround(quantity * quantity_one / static_cast<double>(step)) * step;
  std::string digits = rounded ? trimmed(pictured("###,###,###^####", rounded)) : "0";
  return num_text_trim_zeros(digits.data()) + (" " + uomtoa(unit));
}

using box_row = std::array<std::string, 6>;

// The first row has the titles. A column that has nothing below its title is left out.
static std::string table_of(const std::vector<box_row>& rows) {
  constexpr int letter = 8, gap = 14;
  // Positions within box_row, counted from 0: On Hand and Available. They have to move along if
  // the columns change.
  constexpr std::size_t first_figure = 3, last_figure = 4;
  box_row place;
  int left = 0;
  for (std::size_t column = 0; column < place.size(); ++column) {
    std::size_t longest = 0;
    for (std::size_t n = 1; n < rows.size(); ++n) longest = std::max(longest, rows[n][column].size());
    if (!longest) continue;
    // The title counts for the width as well. If the longest lot number has 5 letters against 3 in
    // "Lot", the column ends at 8 * 5 = 40 and the next begins at 40 + 14 = 54.
    const int right = left + letter * static_cast<int>(std::max(longest, rows[0][column].size()));
    const bool is_figure = column >= first_figure && column <= last_figure;
    // Figures are placed by their right edge, so that their last digits line up, and texts by
    // their left. An omitted column keeps an empty entry, by which the loop below skips it.
    place[column] = is_figure ? "{{r" + std::to_string(right) + "}}" : "{{x" + std::to_string(left) + "}}";
    left = right + gap;
  }
  std::string text;
  for (const box_row& row : rows) {
    const bool titles = &row == &rows[0];
    text += std::string(line_break) + (titles ? "{{a=0}}" : "");
    for (std::size_t column = 0; column < row.size(); ++column)
      if (!place[column].empty()) text += place[column] + row[column];
    // `left` is already one gap past the last column used, so taking the gap off ends the rule
    // where the table ends.
    if (titles) text += "{{x0,y15,hl" + std::to_string(left - gap) + "}}{{a=}}";
  }
  return text;
}

static std::string table_of_lots(const seed_goods& variety, const std::string& unit,
                                 const std::string& place) {
  std::vector<box_row> rows{{"Lot", "Package", "Location", "On Hand", "Available", "Status"}};
  for (const lot_row& r : rows_of(variety, unit, "DRM")) {
    const packing p = SeparateHowpak(r.place);
    // Only the package of `place` narrows the table; the same package at other locations is still
    // shown.
    if (place.empty() || same_package(p.package, SeparateHowpak(place).package))
      rows.push_back({r.number, p.package, p.location, quantity_in_box(r.on_hand, r.unit),
                      quantity_in_box(r.available, r.unit), r.status});
  }
  // Titles alone give an empty text, by which the callers know that there are no lots to show.
  return rows.size() > 1 ? table_of(rows) : "";
}

static void show_box(const record_buffer* variety, const std::string& text) {
  show_message(
      message::about_record,
      with_backslashes("{{a=0,c=blue}}" + SeedBuildDescription(variety) + "{{a=,c=}}" + text).c_str(), 0, 0,
      "", "");
}

void inv_popup(const seed_goods& of, const std::string& unit, const std::string& place) {
  if (!of.variety() || current_pws()->has(flag::driven)) return;
  // Taken from the variety's record, so a caller with a lot sees the figures of the whole variety.
  const seed_goods variety(of.variety());
  const std::string in = unit.empty() ? variety.unit() : unit;
  const variety_figures f = get_inv_consignedf(variety, in);
  const std::string lots = table_of_lots(variety, in, place);
  const auto line = [&](const char* title, double quantity) {
    return std::string(line_break) + "{" + title + "} {{r190}}" + quantity_in_box(quantity, in);
  };
  show_box(of.variety(), line("On Hand:", f.on_hand) + line("Committed:", f.committed) +
                             line("Expected:", f.expected) + line("Available:", f.available()) +
                             (lots.empty() ? "" : line_break + lots));
}

void lots_popup(const seed_goods& of) {
  if (!of.variety() || current_pws()->has(flag::driven)) return;
  // With no unit and no place given, the table has lots in every package, in the variety's unit
  // where they can be converted.
  const std::string lots = table_of_lots(seed_goods(of.variety()), "", "");
  show_box(of.variety(), lots.empty() ? std::string(line_break) + "No lots" : lots);
}

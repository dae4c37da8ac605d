/*
 * Builds the list of a variety's lots, with stock, open orders and prices brought to the unit in
 * which each line is shown. The open lines are first grouped by lot; then, for each lot that
 * counts, `lot_lines` opens a line per stocked place, takes in the committed and the expected
 * quantities, and is finished last. Quantities stay in the lot's own unit until `finish` converts
 * them, adds the money and moves the lines into the result. What doesn't depend on the place is
 * worked out once per lot and copied to its lines. A separate check matches a location against
 * patterns.
 */
#include "lots.h"

#include <map>
#include <tuple>
#include "bookkit/bookkit.h"
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "grkit/prices.h"
#include "grkit/pure_seed.h"
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "tables/name.h"
#include "tables/variety.h"
#include "textops/textops.h"

namespace {

double decimal(amount q) { return static_cast<double>(q) / quantity_one; }

// An empty package gives false too, since element 0 of an empty string is its closing null.
bool tells_size(const std::string& package) {
  return std::isdigit(static_cast<unsigned char>(package[0]));
}  // not "BULK"

// Stock is shown in packages unless the company wants one unit for all.
struct shown_units {
  bool lots_own = setting_is_on("SHOWPRIMARYUOM"), varietys = setting_is_on("SHOWVARIETYUOM"),
       less_committed = setting_is_on("SHOWCOMMITTED");

  // The first setting that is on decides. With both off, a lot kept in L with package 50 is shown
  // in U of 50, while its BULK stays in L, and a lot kept in E stays in E.
  seed_unit of(const seed_goods& lot, const std::string& package) const {
    const std::string own = lot.unit();
    if (lots_own) return {own, package};
    if (varietys) return {variety_unit(lot.variety()), package};
    return {own != "E" && tells_size(package) ? "U" : own, package};
  }
};

// How a lot is described, the same on all of its lines -----------------------------------------------------

std::string first_of(const record_buffer* r, std::initializer_list<int> fields) {
  for (const int field : fields)
    if (const std::string text = text_in(r, field); !text.empty()) return text;
  return "";
}

// Its own place, its warehouse, then those of the lot that it was taken from.
std::string location_of(const seed_goods& lot) {
  if (const std::string own = lot.text(lot::text::location); !own.empty()) return own;
  for (const record_buffer* r : {lot.record(), lot.parent()}) {
    const mlDMA warehouse = r ? occ_value(r, lot::value::place_record, 1) : 0;
    const record_ptr place(warehouse ? rcred(r->database, warehouse) : nullptr);
    if (const std::string name = first_of(place.get(), {name::text::name, name::text::code}); !name.empty())
      return name;
  }
  return lot.text(lot::text::last_location);
}

// "trt(fsi),ctd(clay34),rls"
std::string status_of(const seed_goods& lot) {
  // A copy, because codes that get a fuller text below are struck from it; otherwise they would
  // stand twice. With codes RLS,TRT and treatment FSI, TRT(FSI) is put first, RLS is what remains,
  // and the result is trt(fsi),rls.
  char codes[200];
  text_copy_max(codes, occ_text(lot.record(), lot::text::status, 1), sizeof codes - 1);
  const std::string coating = text_in(lot.record(), lot::text::coating),
                    treatment = text_in(lot.record(), lot::text::treatment);
  const bool is_coated = list_shares_item(codes, "CTD") || !coating.empty() ||
                         !text_in(lot.record(), lot::text::is_coated).empty();
  std::string all;
  if (!treatment.empty()) {
    // A treatment that only says yes is no name, so it gives a bare TRT.
    const bool is_named = !list_shares_item("Y,YES,TREATED", treatment.c_str());
    all += is_named ? "TRT(" + treatment + ")," : "TRT,";
    list_remove_items(codes, "TRT");
  }
  if (is_coated) {
    all += coating.empty() ? "CTD," : "CTD(" + coating + "),";
    list_remove_items(codes, "CTD");
  }
  all += codes;
  while (all.ends_with(',') || all.ends_with(' ')) all.pop_back();
  std::ranges::transform(all, all.begin(), [](unsigned char c) { return std::tolower(c); });
  return all;
}

std::string tested_in(const seed_goods& lot) {
  int line = 1;
  for (int n = occ_count(lot.record(), lot::text::germination_used); n > 0; --n)
    if (!text_in(lot.record(), lot::text::germination_used, n).empty()) line = n;
  const std::string date = lot.text(lot::text::germination_date, line);
  // Keeps the first two and last two characters: 03/15/24 becomes 03/24. A date of another length
  // gives nothing.
  return date.size() == 8 ? date.substr(0, 2) + "/" + date.substr(6) : "";
}

// When the newest of it came.
std::string received_in(const seed_goods& lot) {
  for (const record_buffer* r : {lot.record(), lot.parent()})
    if (const int newest = occ_count(r, lot::text::history_date))
      return text_in(r, lot::text::history_date, newest);
  return "";
}

std::string description_of(const seed_goods& lot) {
  constexpr int most_lines = 9;
  std::string all;
  for (int n = 1; n <= most_lines; ++n) {
    const std::string line = lot.text(lot::text::description, n);
    // The first empty line ends the text, so nothing after a gap is shown.
    if (line.empty()) break;
    all += (n > 1 ? " " : "") + line;
  }
  return all;
}

lot_of_variety describe(const seed_goods& lot) {
  // These values fill the first four members in the order of their declaration, so reordering the
  // struct means changing this too.
  lot_of_variety l{head_of(lot.record())->address, text_in(lot.record(), lot::text::number), own_package(lot),
                   location_of(lot)};
  l.status = status_of(lot);
  l.codes = text_in(lot.record(), lot::text::status);
  l.is_held = lot.has_status("HLD,TST") && !lot.has_status("RLS");
  l.germination = germination_of(lot).total;
  l.tested = tested_in(lot);
  l.received = received_in(lot);
  l.origin = lot.text(lot::text::origin);
  l.size = lot.text(lot::text::seed_size);
  l.description = description_of(lot);
  l.seeds = seeds_per_pound(lot);
  if (const seed_test t = purity_test(lot); t.lot)
    l.purity = decimal(number_in(t.lot, lot::text::purity, t.line));
  return l;
}

// Its lines ------------------------------------------------------------------------------------------------

// For whoever has no price code. Where there are only prices for such codes, the first of these.
double shown_price(const seed_goods& lot, const seed_unit& unit, const record_buffer* sold_as) {
  const std::string first_code = lot.text(lot::text::price).empty()
                                     ? text_in(sold_as, variety::text::price_class)
                                     : lot.text(lot::text::price_class);
  const auto price_for = [&](const std::string& code) {
    return calc_price_line(lot, {.unit = unit, .quantity = 1, .price_class = code, .sold_as = sold_as});
  };
  // A price of 0 counts as none and leads to a second try with the first code.
  const double for_all = price_for("");
  return for_all != 0 || first_code.empty() ? for_all : price_for(first_code);
}

void put_money(lot_of_variety& l, const seed_goods& lot, const seed_unit& unit,
               const record_buffer* sold_as) {
  for (const record_buffer* r : {lot.record(), lot.parent()}) {
    // The parent is asked only while the cost is still 0, and its cost is converted as that of its
    // own goods, not of this lot.
    if (!r || l.cost != 0) continue;
    l.cost = decimal(number_in(r, lot::text::unit_cost));
    FromLotCostf(&l.cost, unit, seed_goods(r));
  }
  l.price = shown_price(lot, unit, sold_as);
  double weight = 1;
  if (tells_size(l.package) && to_uomf(&weight, {"U", l.package}, {"L"}, lot)) l.package_weight = weight;
}

enum class figure { on_hand, committed, expected };

// Of one lot, while its lines are collected in the lot's own unit.
class lot_lines {
 public:
  // Keeps a reference, so the goods must outlive this object. Each stocked place opens a line of
  // its own.
  explicit lot_lines(const seed_goods& of) : lot(of), usual(describe(of)) {
    for (const stocked_place& p : stocked_places(lot.record())) line_at(p.name).on_hand += decimal(p.stock);
  }

  // What an order says of package and place may be less than the lot knows: then the first line that suits
  // has it.
  void add(const open_line& l, figure which) {
    double quantity = l.quantity;
    // A quantity that can't be brought to the lot's unit adds nothing and opens no line.
    if (!ToLotUOMf(&quantity, l.unit, lot)) return;
    lot_of_variety& at = line_for(l.place);
    (which == figure::committed ? at.committed : at.expected) += quantity;
  }

  // To be called once, after the last `add`, as it moves the lines away.
  void finish(const shown_units& units, const record_buffer* sold_as, std::vector<lot_of_variety>& all) {
    const auto is_empty = [](const lot_of_variety& l) { return l.is_empty(); };
    // A lot that is still to come stands only where it is expected.
    if (!std::ranges::all_of(lines, is_empty)) std::erase_if(lines, is_empty);
    for (lot_of_variety& l : lines) {
      seed_unit shown = units.of(lot, l.package);
      if (!units_in({lot.unit(), own_package(lot)}, shown, lot)) shown.unit = lot.unit();  // no seed count
      l.unit = shown.unit;
      // Has to come before the conversion, while both are in the lot's own unit. With 10 on hand
      // and 12 committed, -2 is shown.
      if (units.less_committed) l.on_hand -= l.committed;
      for (double* q : {&l.on_hand, &l.committed, &l.expected}) FromLotUOMf(q, shown, lot);
      put_money(l, lot, shown, sold_as);
      all.push_back(std::move(l));
    }
  }

 private:
  // Appends without looking for an equal line. The reference holds only until the next line is
  // added, since the vector may then move its elements.
  lot_of_variety& line_at(const std::string& place) {
    const packing p = SeparateHowpak(place);
    lot_of_variety l = usual;
    if (!p.package.empty()) l.package = norm_package(p.package);
    if (!p.location.empty()) l.location = p.location;
    return lines.emplace_back(std::move(l));
  }

  lot_of_variety& line_for(const std::string& place) {
    const packing p = SeparateHowpak(place);
    for (lot_of_variety& l : lines)
      if ((p.package.empty() || same_package(l.package, p.package)) &&
          (p.location.empty() || !text_compare_nocase(l.location.c_str(), p.location.c_str())))
        return l;
    return line_at(place);
  }

  const seed_goods& lot;
  const lot_of_variety usual;
  std::vector<lot_of_variety> lines;
};

using lines_by_lot = std::map<mlDMA, std::vector<const open_line*>>;

// Holds pointers into `all`, which must therefore stay alive and unchanged as long as the map is
// used. Open lines without a lot are dropped.
lines_by_lot by_lot(const open_lines& all, stock_role role, const current_season& season) {
  lines_by_lot sorted;
  for (const open_line& l : all)
    if (l.lot && season.has(l, role)) sorted[l.lot].push_back(&l);
  return sorted;
}

}

std::vector<lot_of_variety> lots_of(const seed_goods& variety, const open_lines& committing,
                                    const open_lines& expected, const char* left_out) {
  std::vector<lot_of_variety> list;
  // The lots are read from this record, but `finish` gets `variety.record()` for the prices.
  const record_buffer* const r = variety.variety();
  if (!r) return list;
  const quiet_units quiet;
  const shown_units units;
  const current_season season;
  const lines_by_lot committed = by_lot(committing, stock_role::commits, season),
                     coming = by_lot(expected, stock_role::expected, season);
  const int lots = occ_count_values(r, variety::value::lots);
  for (int n = 1; n <= lots; ++n) {
    const seed_goods lot(occ_value(r, variety::value::lots, n), r->database);
    if (!lot.is_lot() || lot.has_status("DRM") || lot.has_status(left_out)) continue;
    lot_lines lines(lot);
    const mlDMA address = head_of(lot.record())->address;
    // A line opened here for a committed quantity can then also take an expected one, so both
    // loops must be done before `finish`.
    if (const auto own = committed.find(address); own != committed.end())
      for (const open_line* l : own->second) lines.add(*l, figure::committed);
    if (const auto own = coming.find(address); own != coming.end())
      for (const open_line* l : own->second) lines.add(*l, figure::expected);
    lines.finish(units, variety.record(), list);
  }
  // False sorts before true, which puts the empty lines last. Lines with equal number and location
  // keep the order in which their lot gave them.
  std::ranges::stable_sort(list, [](const lot_of_variety& a, const lot_of_variety& b) {
    return std::tuple(a.is_empty(), a.number, a.location) < std::tuple(b.is_empty(), b.number, b.location);
  });
  return list;
}

bool is_in_places(const std::string& location, const std::string& patterns) {
  std::string place = location;
  text_upper(place.data());
  bool only_some = false;
  char pattern[60];
  // The first empty item ends the list. Only the location is put in capitals, so letters in the
  // patterns must already be capitals.
  for (int n = 1; *text_trim(text_get_token(patterns.c_str(), ',', n, pattern, sizeof pattern - 1)); ++n) {
    const bool excludes = *pattern == '#';
    const std::string wanted = excludes ? pattern + 1 : pattern;
    const std::size_t star = wanted.find('*');
    // Without a star the whole location must be equal; with one, only what stands before it
    // counts.
    if (star == wanted.npos ? place == wanted : place.starts_with(wanted.substr(0, star))) return !excludes;
    only_some |= !excludes;
  }
  // Reached when nothing fits. With #B1,B* the location A5 is refused, as B* asks for certain
  // places; with #B1 alone, or no patterns, it is accepted.
  return !only_some;
}

/*
 * Backs the entry and filing of seed lines: it checks typed units and shares, converts quantities
 * and costs between units, and keeps package and location in step with the goods on a line. A
 * record stores package and location as one text per line, while the screen has a field for each,
 * so texts are split on the way in and joined on the way out. Checks return false once they have
 * refused, and the caller has to stop there. Nothing is kept between calls, but several functions
 * read the task being worked on through current_pws(), so they depend on which field is being
 * edited. The last functions compare stored packing and crop years with what a search asks for.
 */
#include "seed_units.h"

#include <cmath>
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "get/common.h"
#include "grkit/pure_seed.h"
#include "grkit/seasons.h"
#include "modules/document/records.h"
#include "modules/document/typed.h"
#include "rightskit/rightskit.h"
#include "seedstock/line_matching.h"
#include "seedstock/picking.h"
#include "tables/process.h"
#include "tables/seed_invoice.h"
#include "tables/seed_purchase.h"
#include "tables/variety.h"

// Without the setting, the account is returned just as its default constructor leaves it.
composite_account account_in_setting(const char* keyword, int scope) {
  composite_account a;
  if (const std::string number = get::setting(keyword, scope); !number.empty()) defaccount(number.c_str(), &a);
  return a;
}

static amount rate_setting(const char* keyword) {
  char percent[100] = "";
  get_setting(nullptr, -1, keyword, percent);
  return text_to_int64(num_text_scale_up(percent, 4, sizeof percent - 1));
}

// Zero counts as not set. The first rate that isn't zero fills the gaps: 0, 7 and 0 become 7, 7
// and 7. The keywords in otherwise are read in their order, and only while all three rates are
// zero. The pointers must come in the order of the keywords below.
void read_tax_rates(const std::array<amount*, 3>& rates, std::initializer_list<const char*> otherwise) {
  constexpr const char* keywords[] = {"SEEDTAXRATE", "NONSEEDTAXRATE", "NONINVTAXRATE"};
  amount usual = 0;
  for (std::size_t n = 0; n < rates.size(); ++n) {
    *rates[n] = rate_setting(keywords[n]);
    if (!usual) usual = *rates[n];
  }
  for (const char* keyword : otherwise)
    if (!usual) usual = rate_setting(keyword);
  for (amount* rate : rates)
    if (!*rate) *rate = usual;
}

// The text put back is the one the current task held before the edit, so unit has to be the field
// being edited. The result is always false, which lets a check return this call directly.
static bool refuse_unit(field unit, const char* why, int line) {
  show_alert(alert::refusal, why);
  unit.put(current_pws()->before_text, line);
  unit.go(line);
  return false;
}

// A leading digit passes here without a look at what it refers to; take_defined_unit resolves it.
bool takes_unit(field unit, int line) {
  const std::string typed = unit.text(line);
  return typed.empty() || std::isdigit(static_cast<unsigned char>(typed[0])) || names_unit(typed) ||
         refuse_unit(unit, "No definition for that unit of measure", line);
}

void drop_code(field codes, const char* code, int line) {
  char left[200];
  text_copy_max(left, codes.text(line).c_str(), sizeof left - 1);
  list_remove_items(left, code);
  codes.put(left, line);
}

// Exactly 100 % passes. Lines are checked from the last one up, so with several wrong lines the
// cursor goes to the lowest.
bool can_be_alive(field live_share) {
  for (int n = live_share.lines(); n; --n)
    if (live_share.number(n) > quantity_one)
      return refuse_filing("No more than 100 % can be alive.", live_share, n);
  return true;
}

bool can_be_taken_off(field discount) {
  for (int n = 1; n <= discount.lines(); ++n)
    if (discount.number(n) > quantity_one)
      return refuse_filing("The discount is more than 100 %", discount, n);
  return true;
}

// A digit is shorthand for a package defined in the settings: 3 looks up UOM3, puts E as the unit
// and the defined text as the package. A number such as 12 is refused, and so is a digit without a
// definition. Empty and named units stay as typed, and the package is left alone.
bool take_defined_unit(const document_block& b, field unit, field package, int line) {
  const std::string typed = unit.text(line);
  if (!takes_unit(unit, line)) return false;
  if (typed.empty() || typed[0] < '0' || typed[0] > '9') return true;
  if (std::atoi(typed.c_str()) > 9) return refuse_unit(unit, "Use 0 through 9", line);
  char defined[100] = "";
  if (!get_setting(b.system_defaults, 0, ("UOM" + typed.substr(0, 1)).c_str(), defined))
    return refuse_unit(unit, "No definition for that unit of measure", line);
  unit.put("E", line);
  package.put(norm_package(defined), line);
  return true;
}

// Whether one side counts seeds, and the other one weighs them.
static bool needs_seed_count(const std::string& unit, const std::string& other) {
  // Only the first letter of a unit decides. L against S needs a count, L against K doesn't, and a
  // unit in neither list, such as E, doesn't either.
  constexpr std::string_view weights = "LKGOT", counts = "SMXCZ";
  const auto is = [](std::string_view letters, const std::string& of) {
    return !of.empty() && letters.find(of[0]) != std::string_view::npos;
  };
  return (is(weights, unit) && is(counts, other)) || (is(counts, unit) && is(weights, other));
}

// Only warns; the line stays as it is. The first warning leaves out lots, the second covers them
// as well.
void tell_if_unmeasured(const seed_unit& unit, const seed_goods& goods) {
  if (goods && !goods.is_lot() && needs_seed_count(unit.unit, goods.unit()) && seeds_per_pound(goods) == 0)
    show_alert(alert::refusal, ("Seedcount is required for conversion\n" + goods.number()).c_str());
  if (!goods || !counts_packages(unit.unit) || counts_packages(goods.unit())) return;
  const std::string package = package_meant(unit.package.empty() ? own_package(goods) : unit.package, goods);
  // A size is recognized by a digit or a point at the very start: 50LB BAG passes, BAG 50LB gets
  // the warning.
  if (package.empty() || package.find_first_of("0123456789.") == 0) return;
  show_alert(alert::plain,
             (in_capitals(package) + " doesn't begin with a size, as 50LB BAG does: each unit counts as 1 " +
              uomtoa(goods.unit()))
                 .c_str());
}

// True means that the line should go by the lot's unit. Without a quantity there is nothing to
// misread, so nobody is asked.
bool is_in_unit_of_lot(const seed_goods& lot, const std::string& unit, bool has_quantity) {
  const std::string of_lot = lot.unit();
  if (!lot.is_lot() || unit == of_lot) return false;
  const std::string question = "This lot is kept in " + uom_name(of_lot) + ", the other one in " +
                               uom_name(unit) + ".\rIs this line in " + uom_name(of_lot) + ", too";
  return !has_quantity || ask_yes_no(message::plain, question.c_str()) == 1;
}

// Tries whole numbers first, then tenths, hundredths and so on, and takes the first one the test
// accepts. For 12.4987 that is 12, then 12.5. If none passes, the exact amount comes back, so the
// caller always gets a usable value.
amount roundest(amount exact, const std::function<bool(amount)>& is_as_much) {
  for (amount unit = quantity_one; unit > 1; unit /= 10)
    if (const amount round = rounded_quotient(exact, unit) * unit; is_as_much(round)) return round;
  return exact;
}

// Gives the roundest cost that converts back to precisely the one passed in, so switching units to
// and fro doesn't make it drift. Where no conversion is possible in either direction, the cost
// comes back unchanged.
amount cost_in_unit(amount cost, const seed_unit& from, const seed_unit& to, const seed_goods& goods) {
  const auto converted = [&goods](amount of, const seed_unit& before, const seed_unit& now) {
    double price = static_cast<double>(of) / quantity_one;
    return to_uomf(nullptr, before, now, goods, &price) ? std::llround(price * quantity_one) : of;
  };
  return roundest(converted(cost, from, to),
                  [&](amount round) { return converted(round, to, from) == cost; });
}

// Compares ratios, not differences, so that double and half the usual cost are equally far off.
// With a usual cost of 10, a told 12 beats a converted 600 and gives true; told 600 against
// converted 12 gives false. A tie is false too.
bool is_for_right_unit(double told, double converted, double usual) {
  // Also keeps the logarithms below to positive ratios; two negative costs still compare.
  if (told * usual <= 0 || converted * usual <= 0) return false;  // nobody knows what it usually costs
  return std::abs(std::log(told / usual)) < std::abs(std::log(converted / usual));
}

// The unit cost steps in only where the standard cost is empty; a standard cost written as 0
// stands. The stored cost is per unit of the variety, hence the conversion from the variety's own
// unit and package. A failed conversion gives 0, which is_for_right_unit takes as unknown.
double cost_of_variety(const seed_goods& goods, const seed_unit& unit) {
  const std::string standard = goods.variety_text(variety::text::standard_cost),
                    last = goods.variety_text(variety::text::unit_cost);
  double cost =
      static_cast<double>(text_to_int64((standard.empty() ? last : standard).c_str())) / quantity_one;
  const seed_goods variety(goods.variety());
  return to_uomf(nullptr, {variety.unit(), own_package(variety)}, unit, goods, &cost) ? cost : 0;
}

// What stands for pure live seed was rounded itself (pure_line::shown).
static amount by_other_measure(const seed_goods& goods, amount now, amount live_share, bool by_pls) {
  const auto to = by_pls ? bulk_to_pls : pls_to_bulk, back = by_pls ? pls_to_bulk : bulk_to_pls;
  // A bulk amount has to come back exactly, while an amount of pure live seed may be off by one in
  // its last digit.
  const amount rounding = by_pls ? 0 : 1;
  return roundest(to(goods, now, live_share),
                  [&](amount round) { return std::abs(back(goods, round, live_share) - now) <= rounding; });
}

// An empty line stays empty and doesn't turn into a zero.
void measure_quantity(field quantity, const seed_goods& goods, amount live_share, bool by_pls, int line) {
  if (quantity.empty(line)) return;
  const conversion of_quantity(quantity, line);
  quantity.put_quantity(by_other_measure(goods, quantity.quantity(line), live_share, by_pls), line);
}

// True if the line's is_pls was typed and f wasn't typed after it, so what f holds predates that
// choice.
bool was_by_weight(field f, field is_pls, int line) {
  return is_typed(is_pls, line) && !is_typed_after(f, is_pls, line);
}

// The package field accepts both parts in one text. A location in it replaces the one on the line
// and counts as typed; without one, the present location stays.
void take_package(field package, field location, int line) {
  const packing typed = SeparateHowpak(norm_package(package.text(line)));
  package.put(typed.package, line);
  if (typed.location.empty()) return;
  location.put(typed.location, line);
  mark_typed(location, line);
}

// Keeps only what differs from the usual packing of the goods that were on the line before.
// Whatever merely matches is blanked, which leaves room for offer_package to fill in that of the
// new goods. A lot's main place is the usual one, or else the package of its variety.
packing told_packing(const packing& on_line, const seed_goods& before, const std::string& unit, bool agreed) {
  if (!before) return on_line;
  const std::string place = before.is_lot() ? main_place_of(head_of(before.record())->address) : "";
  const packing usual = SeparateHowpak(place.empty() ? own_package(seed_goods(before.variety())) : place);
  packing told = on_line;
  // Here the quantity is a number of these packages, so the package is kept even if it is the
  // usual one.
  const bool is_counted = agreed && counts_packages(unit);
  if (same_package(told.package, usual.package) && !is_counted) told.package = "";
  if (!text_compare_nocase(told.location.c_str(), usual.location.c_str())) told.location = "";
  return told;
}

// Fills only empty fields, so anything already on the line wins.
void offer_package(field package, field location, const seed_goods& goods, const std::string& place,
                   int line) {
  const packing found = SeparateHowpak(place.empty() ? own_package(goods) : place);
  put_if_empty(package, norm_package(found.package), line);
  put_if_empty(location, found.location, line);
}

std::string place_of_lot(const document_block& b, mlDMA lot) {
  using invoice = seed_invoice;
  using purchase = seed_purchase;
  // A process has two sides that each name a lot, so its table is listed twice with different
  // columns.
  constexpr struct {
    table_slot table;
    int variety, lot, moved;
  } lines[] = {{T_SEED_INVOICE, invoice::value::variety, invoice::value::lot, invoice::text::moved},
               {T_VB, purchase::value::variety, purchase::value::lot, purchase::text::moved},
               {T_PROCESS, process::value::from_variety, process::value::from_lot, process::text::from_moved},
               {T_PROCESS, process::value::to_variety, process::value::to_lot, process::text::to_moved}};
  // Gathers the moves of the record being worked on, so that main_place_of can take them into
  // account. The table check comes first because these column numbers mean something only in their
  // own table. Without a lot the result is empty, and offer_package then falls back on the goods'
  // own package.
  std::vector<lot_move> own;
  for (const auto& columns : lines)
    for (int n = belongs_to(b.working_record, columns.table) ? occ_count(b.working_record, columns.moved) : 0;
         n; --n)
      own.push_back(stored_move(occ_value(b.working_record, columns.variety, n),
                                occ_value(b.working_record, columns.lot, n),
                                text_in(b.working_record, columns.moved, n)));
  return lot ? main_place_of(lot, own) : "";
}

void offer_place_again(const document_block& b, field package, field location, const seed_goods& goods,
                       int line) {
  const mlDMA lot = goods.is_lot() ? head_of(goods.record())->address : 0;
  if (goods) offer_package(package, location, goods, place_of_lot(b, lot), line);
}

// Runs for the location being edited: the current prompt serves as the field and the current line
// as its line.
int location_field(document_block& b, field package, const seed_goods& goods) {
  const PWS* const task = current_pws();
  if (b.screen && goes_on_edited() && may_change(b))
    offer_place_again(b, package, {task->curprompt}, goods, task->curline);
  return 0;
}

// Lines with a quantity of zero or less keep their location.
void take_from_present_place(record_buffer* screen, field location, field lot, field quantity) {
  const field at = location.in(screen);
  for (int n = at.lines(); n; --n)
    if (quantity.in(screen).quantity(n) > 0) at.put(location_by_now(at.text(n), lot.in(screen).link(n)), n);
}

// Goes by the longer of the two columns, so that a location without a package, or the reverse,
// isn't lost at the end.
void store_packing(record_buffer* screen, field package, field location, record_buffer* r, int text) {
  const column packages(screen, package), locations(screen, location);
  column places;
  for (int line = std::max(packages.lines(), locations.lines()); line; --line)
    places.put(line, CombineHowpak(packages[line], locations[line]));
  places.put_into(r, text);
}

void show_packing(const record_buffer* r, int text, field package, field location) {
  const column places(r, text);
  column packages, locations;
  for (int line = 1; line <= places.lines(); ++line) {
    const packing p = SeparateHowpak(places[line]);
    packages.put(line, p.package);
    locations.put(line, p.location);
  }
  packages.put_into(0, package);
  locations.put_into(0, location);
}

// Empty counts stay empty, without going through the conversion.
void store_seed_counts(record_buffer* r, int text) {
  column counts(r, text);
  for (std::string& count : counts.texts) count = count.empty() ? "" : seedcount_store(count);
  counts.put_into(r, text);
}

void show_seed_counts(const record_buffer* r, int text, field at) {
  column counts(r, text);
  for (std::string& count : counts.texts) count = seedcount_show(count);
  counts.put_into(0, at);
}

static bool may_take_from(const seed_goods& lot, amount taken, amount before) {
  constexpr amount rounding = quantity_one / 100;  // of other units, and of pure live seed
  // What this document took before is already out of the stock, so it is added back. With 20 in
  // stock and 30 taken before, 45 passes without a question and 60 asks.
  const amount there = stock_of(lot) + before;
  const bool is_short_already = there < 0;
  // A lot that was short even without this document raises no question. Nor does taking as much as
  // before, even if there is less by now: that is what the larger of the two is for.
  if (is_short_already || lot.has_class("NDP,OSM") || taken <= std::max(there, before) + rounding)
    return true;
  const auto shown = [](amount quantity) {
    return quantity_text(static_cast<double>(quantity) / quantity_one);
  };
  // The literal is split after \xFE because the F of File is a hex digit and would be read as part
  // of the escape.
  const std::string question = lot.number() + " has " + shown(there) + ' ' + uom_name(lot.unit()) + ", and " +
                               shown(taken) + " are taken.\xFE" + "File anyway";
  return ask_yes_no(message::caution, with_backslashes(question).c_str());
}

bool may_take(const document_block& b, field item, std::map<mlDMA, amount> taken,
              const std::function<amount(mlDMA)>& before) {
  const bool is_told_otherwise = !get::setting("NEG", -1).empty() || current_pws()->has(flag::driven);
  for (int n = 1; n <= item.lines() && !is_told_otherwise; ++n) {
    const mlDMA lot = item.behind(1).link(n);
    const auto by_all = taken.extract(lot);  // once for all of its lines
    // The refusal has no message of its own, since the user has just answered the question.
    if (by_all && !may_take_from({lot, b.database}, by_all.mapped(), before(lot)))
      return refuse_filing(nullptr, item, n);
  }
  return true;
}

// The seek block gets a pointer into texts, not a copy, so candidate_text is good only during this
// call.
static int compare_texts(seek_block& seek, const std::string& texts) {
  constexpr int whole_field = 1;
  seek.candidate_text = texts.c_str();
  seek.text_kind = whole_field;
  return keys_compare(&seek, seek_mode::text);
}

// Compares just the package or just the location, as part selects. The parts of all lines are
// joined with \xFF into one text, so that a single comparison covers them.
int compare_places(seek_block& seek, const record_buffer* r, int text, std::string packing::*part) {
  std::string parts;
  const column places(r, text);
  for (int n = 1; n <= places.lines(); ++n) parts += (n > 1 ? "\xFF" : "") + SeparateHowpak(places[n]).*part;
  return compare_texts(seek, parts);
}

// For equal and not equal, a year is offered in both spellings: 2024 becomes 2024\xFF24, and a
// search finds either. Ranges compare the four digits alone, as 24 would sort apart from 2024.
// Text that gives no year is compared as told.
int compare_crop_year(seek_block& seek, const std::string& told) {
  const int year = told_crop_year(told);
  if (!year) return compare_texts(seek, told);
  std::string names = std::to_string(year);
  const bool is_range = seek.current_kind != seek_kind::equal && seek.current_kind != seek_kind::not_equal;
  if (!is_range) names += "\xFF" + names.substr(2);
  return compare_texts(seek, names);
}

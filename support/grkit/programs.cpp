// What print and report programs call of this library: functions of plain numbers and texts, without
// messages. `of` is the address of a lot or variety.
#include <cmath>
#include <utility>
#include "packages.h"
#include "prices.h"
#include "pure_seed.h"
#include "scriptcomp/bindings.h"
#include "seasons.h"
#include "slotio/items.h"
#include "tables/lot.h"

namespace {
// Each conversion that ends in noted() sets this anew, so a later success hides an earlier
// failure: a program has to ask GetConvertError right after the call it cares about. With one flag
// per thread, a conversion on one thread doesn't answer for another.
thread_local bool failed = false;

// 0: the seed count lacks, see GetConvertError.
double noted(bool converted, const double* quantity) {
  // The callers pass the address and not the number, because the arguments of a call may be
  // evaluated in either order. Read through the pointer here, the quantity is surely the converted
  // one.
  failed = !converted;
  return converted ? *quantity : 0;
}

// Converts *quantity in place and returns it as well. On failure the answer is 0, while *quantity
// and *price stay as they were. `price` may be null, `quantity` may not, since noted() reads it
// back.
double to_uom_zex(double* quantity, const std::string& from, const std::string& to, double* price,
                  std::uint64_t of, const std::string& from_package, const std::string& to_package) {
  // The object needs a name: without one it would end at this semicolon, and a lacking seed count
  // would raise the alert during the conversion.
  const quiet_units quiet;
  return noted(to_uomf(quantity, {from, from_package}, {to, to_package}, of, price), quantity);
}

double to_lot(double quantity, const std::string& unit, const std::string& package, std::uint64_t of) {
  const quiet_units quiet;
  return noted(ToLotUOMf(&quantity, {unit, package}, of), &quantity);
}
double from_lot(double quantity, const std::string& unit, const std::string& package, std::uint64_t of) {
  const quiet_units quiet;
  return noted(FromLotUOMf(&quantity, {unit, package}, of), &quantity);
}
// The cost travels as the price of the conversion, so it is divided by the factor: 80.00 for a
// package of 40 pounds is 2.00 a pound.
double cost_from_lot(double cost, const std::string& unit, const std::string& package, std::uint64_t of) {
  const quiet_units quiet;
  return noted(FromLotCostf(&cost, {unit, package}, of), &cost);
}
double cost_to_lot(double cost, const std::string& unit, const std::string& package, std::uint64_t of) {
  const quiet_units quiet;
  return noted(ToLotCostf(&cost, {unit, package}, of), &cost);
}
// 25.00 per "50LB" is 0.50 a pound.
double price_per_unit(double price, const std::string& per, const std::string& unit, std::uint64_t of) {
  const quiet_units quiet;
  return noted(FromLotPricef(&price, per, {unit}, of), &price);
}
// Weights need nothing of the lot: 2 tons are 4,000 pounds. For packages, bushels, acres and seed
// counts `of` supplies what one of them holds.
double to_pounds(double quantity, const std::string& unit, std::uint64_t of) {
  const quiet_units quiet;
  return noted(to_uomf(&quantity, {unit}, {"L"}, of), &quantity);
}
double from_pounds(double quantity, const std::string& unit, std::uint64_t of) {
  const quiet_units quiet;
  return noted(to_uomf(&quantity, {"L"}, {unit}, of), &quantity);
}
// Between packages: 10 of "4/25LB" are 20 of "50LB".
double conv_uom(double quantity, const std::string& from, const std::string& to, std::uint64_t of) {
  const quiet_units quiet;
  // "U" on both sides makes the packs inside a package count: 4 times 25 pounds are 100, against
  // 50, so the factor is 2.
  return noted(to_uomf(&quantity, {"U", from}, {"U", to}, of), &quantity);
}
// Lines of one variety add up when all are counted as its stock is: 2 bags of 50 pounds are 100.
amount in_variety_unit(double quantity, const std::string& unit, const std::string& package,
                       std::uint64_t variety, std::uint64_t lot) {
  const quiet_units quiet;
  // The lot, where one is given, lends the conversion its package and seed count. The variety
  // alone decides the unit and package that the answer is counted in.
  const seed_goods goods(lot ? lot : variety), counts_in(variety);
  to_uomf(&quantity, {unit, package}, {counts_in.unit(), own_package(counts_in)}, goods);
  // Rounds to the nearest step of the fixed amount. A product of doubles may fall a hair short,
  // and cutting it off would lose a step.
  return std::llround(quantity * quantity_one);
}

// Asking clears the flag, so the second of two calls in a row gives 0.
int GetConvertError() { return std::exchange(failed, false); }

// Doesn't pass through noted(), so GetConvertError tells nothing about this call.
double packages_in(double quantity, const std::string& unit, const std::string& package, std::uint64_t of) {
  const quiet_units quiet;
  return to_packagesf(quantity, {unit, package}, of).packages;
}
// Whole ones, with the cases and pallets that they make up, and their weight.
double whole_packages(double quantity, const std::string& unit, const std::string& package, std::uint64_t of,
                      double* cases, double* pallets, double* weight) {
  const quiet_units quiet;
  // The results below are written without a check for null, so a program has to pass all three
  // addresses.
  const package_count c = to_packages(quantity, {unit, package}, of);
  *cases = c.cases;
  *pallets = c.pallets;
  *weight = c.weight;
  return c.packages;
}
// The number becomes a seed_goods on the way into the call. What isn't a lot gives 0.
double pls_of(std::uint64_t lot) { return lot_pls_pct(lot); }

// Gives germination the same shape as purity_test, so that the templates below can take either one
// as `test`.
seed_test germination_test(const seed_goods& lot) { return germination_of(lot).test; }

// Reports show all tests of a lot, here the figure `own` of one. A lot that has none of a kind has its
// parent's, the one that counts.
template <auto test, auto read, int column,
          class figure = std::invoke_result_t<decltype(read), record_handle, int, int>>
figure tested(figure own, std::uint64_t of) {
  const seed_goods goods(of);
  const seed_test counts = test(goods);
  // `own` is replaced when the counting test stands in the parent's record. The first check is for
  // lots without a test: a null there must not pass for a parent that is null too.
  return counts.lot && counts.lot == goods.parent() ? read(counts.lot, column, counts.line) : own;
}
template <auto test>
std::int64_t is_tested(std::uint64_t of) {
  // 1 or 0; a test taken over from the parent counts as well.
  return test(seed_goods(of)).lot != nullptr;
}
double seed_count_of(std::uint64_t of) { return seeds_per_pound(of); }
template <int column>
std::string text_of(std::uint64_t of) {
  return seed_goods(of).text(column);
}

// `customer` is his record of the table ar, 0: nobody's prices.
double seed_price(std::uint64_t of, std::uint64_t customer, double quantity, const std::string& unit,
                  const std::string& package) {
  const quiet_units quiet;
  // Holds the customer's record until the price is found. For customer 0 it is empty, and
  // GetSeedPrice gets a null.
  const record_ptr terms(customer ? rcred(0, customer) : nullptr);
  return GetSeedPrice(of, terms.get(), quantity, {unit, package});
}

std::int64_t open_orders(std::uint64_t customer) { return GetOpenSalesOrderBalance(customer); }
// Each call builds a new crop_calendar and so reads the company's setting again.
std::uint16_t crop_year_of(std::uint16_t day) { return date_crop_year(day); }

// Filling this array is what registers the functions, during static initialization; its values
// aren't read. The texts are the names that programs call by, and they may differ from the
// function's: "ToLotUOMf" runs to_lot, "to_packages" runs whole_packages. Changing a text cuts off
// the programs that use it.
[[maybe_unused]] const bool bound[] = {
    zex_bind("to_uom_zex", to_uom_zex),
    zex_bind("ToLotUOMf", to_lot),
    zex_bind("FromLotUOMf", from_lot),
    zex_bind("FromLotCostf", cost_from_lot),
    zex_bind("ToLotCostf", cost_to_lot),
    zex_bind("FromLotPricef", price_per_unit),
    zex_bind("to_pounds", to_pounds),
    zex_bind("from_pounds", from_pounds),
    zex_bind("conv_uom", conv_uom),
    zex_bind("in_variety_unit", in_variety_unit),
    zex_bind("GetConvertError", GetConvertError),
    zex_bind("uomtoa", uomtoa),
    zex_bind("uom_name", uom_name),
    zex_bind("to_packages", whole_packages),
    zex_bind("to_packagesf", packages_in),
    zex_bind("lot_pls_pct", pls_of),
    zex_bind("lot_germination", tested<germination_test, number_in, lot::text::germination>),
    zex_bind("lot_hard_seed", tested<germination_test, number_in, lot::text::hard_seed>),
    zex_bind("lot_germination_total", tested<germination_test, number_in, lot::text::germination_total>),
    zex_bind("lot_germination_date", tested<germination_test, day_in, lot::text::germination_date>),
    zex_bind("lot_purity", tested<purity_test, number_in, lot::text::purity>),
    zex_bind("lot_weed_seed", tested<purity_test, number_in, lot::text::weed_seed>),
    zex_bind("lot_other_crop", tested<purity_test, number_in, lot::text::other_crop>),
    zex_bind("lot_inert", tested<purity_test, number_in, lot::text::inert>),
    zex_bind("lot_purity_date", tested<purity_test, day_in, lot::text::purity_date>),
    zex_bind("lot_has_germination", is_tested<germination_test>),
    zex_bind("lot_has_purity", is_tested<purity_test>),
    zex_bind("lot_origin", text_of<lot::text::origin>),
    zex_bind("lot_treatment", text_of<lot::text::treatment>),
    zex_bind("lot_coating", text_of<lot::text::coating>),
    zex_bind("lot_package", text_of<lot::text::package>),
    zex_bind("lot_seed_count", seed_count_of),
    zex_bind("lot_seed_size", text_of<lot::text::seed_size>),
    zex_bind("GetSeedPrice", seed_price),
    zex_bind("GetOpenSalesOrderBalance", open_orders),
    zex_bind("date_crop_year", crop_year_of),
};
}

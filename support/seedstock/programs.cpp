// What print and report programs call of this library. `of` is the address of a lot or variety.
#include "figures.h"
#include "grkit/seasons.h"
#include "moved_after.h"
#include "scriptcomp/bindings.h"
#include "slotio/items.h"
#include "tables/seed_invoice.h"
#include "tables/seed_purchase.h"
#include "tables/seed_purchase_order.h"
#include "tables/tj.h"
#include "tables/variety.h"
#include "varieties.h"

namespace {
// Gives empty text for address 0 and for a record that can't be read, so a program may pass on a
// link that is empty.
std::string description_of(std::uint64_t variety) {
  const record_ptr r(variety ? rcred(0, variety) : nullptr);
  return r ? SeedBuildDescription(r.get()) : "";
}

void lot_stock(std::uint64_t of, double* on_hand, double* expected, double* committed) {
  const lot_figures f = get_lot_committedf(of);
  *on_hand = f.on_hand;
  *expected = f.expected;
  *committed = f.committed;
}

void variety_stock(std::uint64_t of, double* on_hand, double* non_saleable, double* rejected,
                   double* expected, double* committed) {
  const variety_figures f = get_inv_consignedf(of);
  *on_hand = f.on_hand;
  *non_saleable = f.non_saleable;
  *rejected = f.rejected;
  *expected = f.expected;
  *committed = f.committed;
}
double free_stock(std::uint64_t variety) { return get_inv_consignedf(variety).available(); }
void held(std::uint64_t of, double* non_saleable, double* rejected, double* consigned) {
  const held_stock h = LotNsRjCn(of);
  *non_saleable = h.non_saleable;
  *rejected = h.rejected;
  *consigned = h.consigned;
}

void allocation_of(std::uint64_t variety, std::uint64_t customer, double* ordered, double* invoiced,
                   double* allocated, std::string& unit, std::uint16_t day) {
  const allocation a = GetAllocation(variety, customer, day);
  *ordered = a.ordered;
  *invoiced = a.invoiced;
  *allocated = a.allocated;
  unit = a.unit;
}

// Day 0 forgets what was collected.
double cutoff_date(std::uint16_t day, std::uint64_t of, const std::string& place, const std::string& unit) {
  // For day 0 the other arguments aren't looked at, and the 0 that comes back says nothing about
  // stock.
  if (day) return quantity_moved_after(day, of, place, unit);
  stock_moved_after(0);
  return 0;
}

// What there was of a variety at the end of a day that lay in none of its lots.
double stock_without_lot(std::uint16_t day, std::uint64_t variety) {
  const record_ptr r(variety ? rcred(0, variety) : nullptr);
  // Counts back from what is loose now: moves after the day that name no lot are taken off again.
  // With 500 loose now and 200 brought since, 300 lay there; with 200 taken since, a move of -200,
  // it was 700.
  amount loose = number_in(r.get(), variety::text::loose_stock);
  for (const moved_stock& m : stock_moved_after(day))
    if (!m.lot && m.variety == variety) loose -= m.quantity;
  // The sum is kept in whole parts of quantity_one, so nothing is rounded until it becomes a
  // double here.
  return static_cast<double>(loose) / quantity_one;
}

// What a purchase has brought becomes a quantity in the variety's unit, when it counts in this allocation
// year.
void bought_this_year(std::uint64_t variety, double* quantity, std::uint64_t purchase,
                      const std::string& unit) {
  const record_ptr bill(purchase ? rcred(0, purchase) : nullptr);
  const mlDMA order = occ_value(bill.get(), seed_purchase::value::order, 1);
  const record_ptr ordered(order ? rcred(0, order) : nullptr),
      journal(rcred(0, occ_value(bill.get(), seed_purchase::value::journal, 1)));
  // The order's date goes before the journal's: seed ordered in one crop year and billed in the
  // next counts for the year of the order.
  const auto day =
      static_cast<std::uint16_t>(ordered ? fixed_int(ordered.get(), seed_purchase_order::fixed::date)
                                         : fixed_int(journal.get(), tj::fixed::date));
  const seed_goods goods(variety);
  // What has no date, no readable variety or another crop year leaves the quantity as the caller
  // passed it, in the purchase's own unit.
  if (!day || !goods || *quantity == 0 || crop_year(day) != crop_year(0)) return;
  const quiet_units quiet;
  to_uomf(quantity, {unit}, {goods.unit()}, goods);
}

// The weight of an invoice's seed.
double pounds_of_invoice(std::uint64_t address) {
  using text = seed_invoice::text;
  using value = seed_invoice::value;
  const record_ptr invoice(address ? rcred(0, address) : nullptr);
  const quiet_units quiet;
  double sum = 0;
  for (int n = invoice ? occ_count_values(invoice.get(), value::variety) : 0; n; --n) {
    const mlDMA variety = occ_value(invoice.get(), value::variety, n),
                lot = occ_value(invoice.get(), value::lot, n);
    // The conversion works from the lot when the line has one. A line without a variety is passed
    // over below even if it has a lot.
    const seed_goods goods(lot ? lot : variety);
    if (!variety || !goods || goods.has_class("NSD,OSM")) continue;
    const std::string shipped = text_in(invoice.get(), text::shipped, n);
    // An empty text counts as 1 of the line's unit, while a typed 0 adds nothing.
    double pounds = shipped.empty() ? 1 : num_text_to_double(shipped.c_str());
    // A line whose unit can't be turned into pounds is left out, or its bare number would be added
    // to the weight.
    if (to_uomf(&pounds, {text_in(invoice.get(), text::unit, n), text_in(invoice.get(), text::package, n)},
                {"L"}, goods))
      sum += pounds;
  }
  return sum;
}

// The array is there for its initialisers, which run while static objects are set up and bind the
// functions to the names that programs call. A function may be renamed here freely, but its text
// must stay.
[[maybe_unused]] const bool bound[] = {
    zex_bind("SeedBuildDescriptionZEX", description_of),
    zex_bind("GetVarietyAvailable", GetVarietyAvailable),
    zex_bind("LotOhExCm", lot_stock),
    zex_bind("VarOhNsRjExCm", variety_stock),
    zex_bind("LotNsRjCn", held),
    zex_bind("free_stock", free_stock),
    zex_bind("GetAllocation", allocation_of),
    zex_bind("cutoff_date", cutoff_date),
    zex_bind("stock_without_lot", stock_without_lot),
    zex_bind("VendAllocation", bought_this_year),
    zex_bind("TotalNVPounds", pounds_of_invoice),
};
}

// What print and report programs call of this library. `of` is the address of a lot or variety.
#include "figures.h"
#include "moved_after.h"
#include "scriptcomp/bindings.h"
#include "varieties.h"

namespace {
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
  if (day) return quantity_moved_after(day, of, place, unit);
  stock_moved_after(0);
  return 0;
}

[[maybe_unused]] const bool bound[] = {
    zex_bind("SeedBuildDescriptionZEX", description_of),
    zex_bind("GetVarietyAvailable", GetVarietyAvailable),
    zex_bind("LotOhExCm", lot_stock),
    zex_bind("VarOhNsRjExCm", variety_stock),
    zex_bind("LotNsRjCn", held),
    zex_bind("GetAllocation", allocation_of),
    zex_bind("cutoff_date", cutoff_date),
};

}

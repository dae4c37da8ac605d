// A variety is put right when some of it has come already. What its documents have booked stays as it was,
// and the clerk is told.
#include <cmath>
#include <functional>
#include <set>
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "get/common.h"
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "grstk.h"
#include "seedstock/lot_entries.h"
#include "seedstock/lot_lines.h"
#include "seedstock/open_lines.h"
#include "tables/lot.h"
#include "tables/variety.h"

namespace {

using lot_test = std::function<bool(const seed_goods& lot)>;

// Walks the variety's list of lots and joins the numbers of those that have stock and pass `fits`.
// An empty text means there are none, and both keeps_stock_on_its_account and tell go by that.
std::string lots_in_stock(const record_buffer* variety, const lot_test& fits) {
  std::string lots;
  for (int n = 1, count = occ_count_values(variety, variety::value::lots); n <= count; ++n) {
    const seed_goods lot(occ_value(variety, variety::value::lots, n), variety->database);
    if (stock_of(lot) && fits(lot))
      lots += (lots.empty() ? "" : ", ") + text_in(lot.record(), lot::text::number);
  }
  return lots;
}

// Open ones that count its packages: ten bags of another size are another quantity.
std::string orders_in(const seed_goods& variety, const std::string& package) {
  // A set, because an order may have several lines of the variety: its number is told once.
  std::set<std::string> numbers;
  for (const stock_role role : {stock_role::commits, stock_role::expected})
    for (const open_line& l : lines_for(variety, role))
      if (counts_packages(l.unit.unit) && same_package(SeparateHowpak(l.place).package, package))
        numbers.insert(get::number_of(l.kind, l.document));
  std::string all;
  for (const std::string& number : numbers) all += (all.empty() ? "" : ", ") + number;
  return all;
}

void tell(const std::string& what, const std::string& lots, const char* advice) {
  if (!lots.empty()) show_alert(alert::plain, (with_backslashes(what + ": " + lots) + "\r" + advice).c_str());
}

// What has come by the pound has its cost rounded for that: 9.0016 a bushel for 9.00.
bool costs(const seed_goods& lot, double cost) {
  double own = static_cast<double>(number_in(lot.record(), lot::text::unit_cost)) / quantity_one;
  const auto is_same = [&] { return std::llround(cost * quantity_one) == std::llround(own * quantity_one); };
  const quiet_units quiet;
  // First as they stand, then both by the pound, converted in place, which is_same sees through
  // its references. With 32 pounds to the bushel and four places kept, 9.00 is 0.28125, rounded to
  // 0.2813, and that times 32 is 9.0016: by the pound the two are equal again. If either can't be
  // converted, they count as different.
  return is_same() || (FromLotCostf(&cost, {"L"}, lot) && FromLotCostf(&own, {"L"}, lot) && is_same());
}

std::string text_before(const char* label) { return text_in(current_cards().shown, labelled(label)); }

}

bool keeps_stock_on_its_account(card& now) {
  const record_ptr r(now.address ? rcred(current_database(), now.address) : nullptr);
  // A new variety, or one whose account is still the stored one, needs no further look.
  if (!r || read_card(current_database(), *now.kind, now.address)["STOCKACCT"] == now["STOCKACCT"])
    return true;
  const mlDMA former = occ_value(r.get(), variety::value::accounts, variety::accounts::inventory);
  const auto is_there = [former](const seed_goods& lot) {  // a lot may have an account of its own
    return account_of(lot, lot::accounts::inventory, variety::accounts::inventory).account == former;
  };
  // Only worth on the former account matters: loose worth, or a lot in stock that resolves to that
  // account. Without either the change goes through; otherwise may_change_stock_account decides.
  const bool has_value =
      number_in(r.get(), variety::text::loose_worth) || !lots_in_stock(r.get(), is_there).empty();
  return !has_value || may_change_stock_account();
}

// Compares the variety as current_cards().shown has it with what the screen says now, so it must
// run before `shown` is brought up to date.
void tell_what_lots_keep(mlDMA variety) {
  const record_ptr r(rcred(current_database(), variety));
  const std::string package = text_before("PACKAGE"), standard = text_before("STDCOST");
  if (!package.empty() && !same_package(package, labelled("PACKAGE").text())) {
    tell("Still in " + package,
         lots_in_stock(r.get(),
                       [&](const seed_goods& lot) {
                         return same_package(text_in(lot.record(), lot::text::package), package);
                       }),
         "If that is wrong, put it right on the lots first, then on their documents.");
    tell("Still ordered in " + package, orders_in(seed_goods(r.get()), package),
         "If that is wrong, put it right on these, too.");
  }
  if (const std::string weight = text_before("BUSHEL"); weight != labelled("BUSHEL").text())
    tell_which_keep_bushels(lots_in_stock(r.get(),
                                          [](const seed_goods& lot) {
                                            // A lot with a weight of its own is left out; one
                                            // without is named only if it has converted bushels.
                                            return lot.text(lot::text::bushel_weight).empty() &&
                                                   has_converted_bushels(current_database(),
                                                                         head_of(lot.record())->address);
                                          }),
                            weight);

  const bool counts = standard_cost_account(current_database()).account;  // else a lot costs what was paid
  // This leaves the whole function, so whatever doesn't depend on the standard cost has to stand
  // above it.
  if (!counts || standard.empty() || standard == labelled("STDCOST").text()) return;
  const seed_goods of(r.get());
  tell("Still at the former standard cost",
       lots_in_stock(r.get(),
                     [&](const seed_goods& lot) {
                       // Begun anew for each lot, as ToLotCostf turns it into the lot's terms in
                       // place. Only lots that still cost what the former standard comes to are
                       // named; one that can't be converted is passed over.
                       double cost = static_cast<double>(text_to_int64(standard.c_str())) / quantity_one;
                       return ToLotCostf(&cost, {of.unit(), own_package(of)}, lot) && costs(lot, cost);
                     }),
       "\"Costs of a Lot\" can put that right.");
}

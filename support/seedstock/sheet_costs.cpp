/*
 * Works out what the TO lines of a sheet should cost once the seed that went in, or a lot, costs
 * something else. read_flow follows the sheet to its entry and journal, and measures both sides in
 * pounds, since shares go by weight. The caller then fills in `now` of the FROM lines, which
 * read_flow leaves at 0. costs_now makes its passes over one list of costs, indexed like the TO
 * lines: what a line costs by itself, the spreading, the costs typed by hand, and last what moves
 * without postings.
 */
#include "sheet_costs.h"

#include <cmath>
#include <numeric>
#include "bookkit/bookkit.h"
#include "grkit/packages.h"
#include "inside.h"
#include "postings/postings.h"
#include "receipts.h"
#include "slotio/items.h"
#include "slotio/slotio.h"
#include "tables/process.h"
#include "tables/seed_entry.h"
#include "tables/seed_purchase_order.h"
#include "tables/tj.h"

namespace {

// In the record ---------------------------------------------------------------------------------------------

struct sheet_place {
  // from_columns and to_columns are filled by position, and all of these are int: two that change
  // places here go unnoticed by the compiler.
  int variety, lot, stock_account, quantity, cost, unit, package, classes, moved;
};
constexpr sheet_place from_columns{
    process::value::from_variety, process::value::from_lot,    process::value::from_offset,
    process::text::from_quantity, process::text::from_cost,    process::text::from_unit,
    process::text::from_package,  process::text::from_classes, process::text::from_moved},
    to_columns{process::value::to_variety, process::value::to_lot,    process::value::to_account,
               process::text::to_quantity, process::text::to_cost,    process::text::to_unit,
               process::text::to_package,  process::text::to_classes, process::text::to_moved};

// Either column may be the longer one, as a line can have a variety and no lot. The number of FROM
// lines also goes into the posting numbers of the TO side (sheet_reader::part).
int lines_in(const record_buffer* sheet, const sheet_place& side) {
  return std::max(occ_count_values(sheet, side.variety), occ_count_values(sheet, side.lot));
}

// 0 as well when the unit can't be turned into pounds: the line then counts as one without seed.
double pounds_by(const seed_goods& goods, const sheet_part& p) {
  const quiet_units quiet;
  return static_cast<double>(p.quantity) / quantity_one * units_in(p.unit, {"L"}, goods).value_or(0);
}

// The lot is asked before the variety, and no unit at all counts as pounds. The quantity must be
// set before, as pounds_by multiplies by it.
void measure_seed(int db, sheet_part& p, const std::string& unit, const std::string& package) {
  p.goods = std::make_shared<const seed_goods>(p.line.lot ? p.line.lot : p.variety, db);
  p.unit = {unit.empty() ? "L" : unit, SeparateHowpak(package).package};
  if (p.unit.package.empty() && (unit.starts_with('U') || unit.starts_with('E')))
    p.unit.package = own_package(*p.goods);
  // What has the class NSD keeps 0 pounds, so lines_gone_into doesn't take it for seed.
  if (!p.goods->has_class("NSD")) p.pounds = pounds_by(*p.goods, p);
}

// A bushel is one in each lot, and so is a bag of 80,000 seeds, whatever it weighs there.
double pounds_in_lot_of(const sheet_part& made, const sheet_part& p) {
  // Ten bags in and ten bags out have to make a share of 1. Weighed each by its own lot, at 50 and
  // 40 pounds a bag, they would make 400 / 500 = 0.8, and a fifth of the cost would be left
  // behind. Pounds need no such care.
  const bool is_same = p.pounds == 0 || p.variety != made.variety || p.unit.unit.starts_with('L');
  return is_same ? p.pounds : pounds_by(*made.goods, p);
}

// What a load comes to by its grower's contract. 0: that doesn't tell.
double contract_worth(int db, mlDMA address, const sheet_part& p, const seed_unit& unit) {
  const record_ptr contract = read(db, address);
  const int n =
      contract ? occ_locate_value(contract.get(), seed_purchase_order::value::variety, p.variety) : 0;
  if (!n) return 0;
  const quiet_units quiet;
  const seed_goods goods(p.line.lot ? p.line.lot : p.variety, db);
  // Not rounded here: cost_by_itself knows a contract's price by its being equal to this.
  return grower_price(contract.get(), n, unit, goods).value_or(0) * static_cast<double>(p.quantity) /
         quantity_one * money_one;
}

// Members are initialised in the order of their declaration, and each record is found through the
// one before it: sheet, entry, journal, then the day. Another order would read through a pointer
// that isn't set yet.
struct sheet_reader {
  int db;
  record_ptr sheet, entry, journal;
  std::uint16_t day;

  sheet_reader(int database, mlDMA address)
      : db(database),
        sheet(read(db, address)),
        entry(read(db, occ_value(sheet.get(), process::value::entry, 1))),
        journal(read(db, occ_value(entry.get(), seed_entry::value::journal, 1))),
        day(static_cast<std::uint16_t>(fixed_int(journal.get(), tj::fixed::date))) {}

  bool has_code(const char* codes, int field, int line = 1) const {
    return list_shares_item(text_in(sheet.get(), field, line).c_str(), codes) != 0;
  }
  sheet_part part(bool is_from, int n) const;
  std::vector<sheet_part> parts(bool is_from) const {
    std::vector<sheet_part> all;
    for (int n = 1; n <= lines_in(sheet.get(), is_from ? from_columns : to_columns); ++n)
      all.push_back(part(is_from, n));
    return all;
  }
};

sheet_part sheet_reader::part(bool is_from, int n) const {
  const record_buffer* const r = sheet.get();
  const sheet_place& at = is_from ? from_columns : to_columns;
  sheet_part p{.row = n, .variety = occ_value(r, at.variety, n)};
  const std::string moved = text_in(r, at.moved, n);
  const lot_move m = stored_move(0, 0, moved);
  // Lines have the odd numbers in their entry, those of the TO side after those of the FROM side.
  // With two FROM lines these are 1 and 3, and the first TO line is 2 * (1 + 2) - 1 = 5.
  p.line = {.kind = is_from ? cost_of::sheet : cost_of::sheet_made,
            .document = head_of(r)->address,
            .line = 2 * (n + (is_from ? 0 : lines_in(r, from_columns))) - 1,
            .day = day,
            .number = "Sheet " + text_in(r, process::text::number),
            .quantity = m.quantity,
            .lot = occ_value(r, at.lot, n),
            .journal = head_of(journal.get())->address};
  p.line.cents = m.cents;
  p.line.is_like_lot = m.like_lot;
  p.line.is_at_usual_cost = m.at_usual_cost;
  const int posting = posting_in(entry.get(), seed_entry::text::line_posting, p.line.line);
  // The stored move tells the worth where there is one, otherwise the journal does, with its sign
  // turned for FROM lines. A move without a posting stays within its stock account, by which
  // pass_unposted_on groups the lines.
  p.line.worth = moved.empty() ? (is_from ? -1 : 1) * posted_amount(journal.get(), posting) : posted_by(m);
  p.cents = std::abs(p.line.worth);
  if (!moved.empty() && !posting) p.unposted_in = occ_value(r, at.stock_account, n);
  const auto has = [&](const char* code) {
    return has_code(code, process::text::types) || has_code(code, at.classes, n);
  };
  // A code counts on the whole sheet or on this line alone. This isn't final yet: read_flow takes
  // it back where cost is passed on within the account.
  p.has_no_value = has("T") && !has("ALC");
  p.quantity = std::abs(number_in(r, at.quantity, n));
  // Unposted lines need both sums: `shown` gives the proportions in which cost is shared out,
  // `cents` what the line has really been given.
  p.shown = p.unposted_in ? rounded_product(p.quantity, number_in(r, at.cost, n), units_in_cent) : p.cents;
  measure_seed(db, p, text_in(r, at.unit, n), text_in(r, at.package, n));
  if (!is_from && p.line.is_like_lot && has_code("G", process::text::types))
    p.under_contract =
        contract_worth(db, occ_value(r, process::value::contract, n), p,
                       {text_in(r, at.unit, n), SeparateHowpak(text_in(r, at.package, n)).package});
  p.is_told = !is_from && !text_in(r, process::text::to_own_cost, n).empty();
  p.is_spread =
      !is_from && !p.is_told && (has_code("0,B,K,CMP", process::text::types) || has_code("K", at.classes, n));
  return p;
}

// The rule --------------------------------------------------------------------------------------------------

amount sum(const std::vector<sheet_part>& parts, amount sheet_part::*of) {
  return std::accumulate(parts.begin(), parts.end(), amount{},
                         [&](amount all, const sheet_part& p) { return all + p.*of; });
}

double part_of(const sheet_part& source, amount cents, const sheet_part& made) {
  return static_cast<double>(cents) * made.pounds / source.pounds;
}

bool is_close(double cents, amount to, amount rounding) {
  return std::abs(cents - static_cast<double>(to)) <= static_cast<double>(rounding);
}

// It costs for a pound what the seed did of which it was made.
bool has_inherited(const sheet_part& source, const sheet_part& made) {
  // The source's cost was rounded, too, and that error goes along with the share: for half of the
  // pounds, half of it is allowed.
  const double ratio = made.pounds / source.pounds;
  const auto rounding = std::llround(ratio * static_cast<double>(rounding_of_cost(source.quantity)));
  return is_close(part_of(source, source.cents, made), made.shown,
                  rounding_of_cost(made.quantity) + rounding);
}

// What a bushel or a pound of seeds is in a lot is often told when that was filled: then it counted as usual.
void weigh_as_filed(const sheet_flow& flow, sheet_part& made) {
  const auto inherits = [&](const sheet_part& p) {
    const std::optional<sheet_part> source = flow.source_of(p);
    return source && source->pounds > 0 && has_inherited(*source, p);
  };
  if (made.pounds == 0 || !made.goods->is_lot() || inherits(made)) return;
  const record_buffer* const parent = made.goods->parent();
  // Tries the weights of the lot's parent record, or else of the variety. source_of measures by
  // the goods of the line it is given, so the source is weighed anew along with it. The other
  // weights are kept only if the recorded cost then matches; if not, the line stays as it was
  // measured.
  sheet_part then = made;
  then.goods = std::make_shared<const seed_goods>(parent ? head_of(parent)->address : made.variety,
                                                  made.goods->record()->database);
  then.pounds = pounds_by(*then.goods, made);
  if (inherits(then)) made = then;
}

// A cost has four decimals, and a line comes to that.
amount by_its_cost(double cents, amount quantity) {
  if (!quantity) return std::llround(cents);
  // 100.00 for 30,000 units is 0.0033 a unit, and the line then comes to 99.00, not 100.00.
  const amount cost = std::llround(cents * double{units_in_cent} / static_cast<double>(quantity));
  return rounded_product(quantity, cost, units_in_cent);
}

// Holds a reference to the flow, which has to outlive it. The passes share `costs`, where place n
// belongs to flow.to[n].
struct working {
  const sheet_flow& flow;
  std::vector<sheet_cost> costs = {};
  std::vector<std::size_t> told = {};  // by hand, without a mark

  explicit working(const sheet_flow& f) : flow(f) {}
  void cost_by_itself(const sheet_part&);
  void share(const std::vector<std::size_t>& lines, amount before, amount now);
  void spread();
  void keep_whole();
  void pass_unposted_on();
};

// The first that applies wins: the lot's cost, the source's, cost_alone. Otherwise the line keeps
// what it shows, and if nobody has marked that and it isn't spread, keep_whole may still change
// it. costs.size() serves as the index in `told`, so this must be called once for each TO line, in
// their order.
void working::cost_by_itself(const sheet_part& p) {
  const std::optional<sheet_part> source = flow.source_of(p);
  double cents = static_cast<double>(p.shown);
  if (p.leans_on_lot && p.at_lots_cost > 0)
    cents = p.at_lots_cost;
  else if (source && !p.is_told && (has_inherited(*source, p) || flow.only_goes_round(p)))
    cents = part_of(*source, source->now, p);
  else if (p.cost_alone)
    cents = *p.cost_alone;
  else if (!p.is_told && !p.is_spread && p.shown)
    told.push_back(costs.size());
  // A result within the rounding leaves the shown sum as it is, so that nothing moves when nothing
  // has changed. A contract's price is kept to the cent; other sums must be ones that a cost per
  // unit can give.
  const amount due = is_close(cents, p.shown, rounding_of_cost(p.quantity)) ? p.shown
                     : cents == p.under_contract                            ? std::llround(cents)
                                                                            : by_its_cost(cents, p.quantity);
  costs.push_back({due, due});
}

// These lines were worth `before` together, and are worth `now`, to the cent: by weight when they were, or
// cost nothing. What they were worth otherwise tells what they cost.
void working::share(const std::vector<std::size_t>& lines, amount before, amount now) {
  double pounds = 0;
  amount given = 0, rounding = rounding_of_cost(0);
  for (const std::size_t n : lines) {
    pounds += flow.to[n].pounds;
    given += flow.to[n].shown;
    rounding += rounding_of_cost(flow.to[n].line.quantity);
  }
  for (const sheet_part& p : flow.from) rounding += rounding_of_cost(p.line.quantity);
  // The costs found so far stay if these lines didn't account for `before`, but for rounding, or
  // if there is neither cost nor weight to share by.
  if (lines.empty() || std::abs(before - given) > rounding || (!given && pounds == 0)) return;
  const auto by_weight = [&](amount all, std::size_t n) {
    return std::llround(static_cast<double>(all) * flow.to[n].pounds / pounds);
  };
  // Lines of 600 and 400 pounds that showed 60.00 and 40.00 went by weight: 120.00 now makes 72.00
  // and 48.00. Had they shown 80.00 and 20.00, those proportions would hold, and make 96.00 and
  // 24.00.
  const bool is_even = pounds > 0 && std::ranges::all_of(lines, [&](std::size_t n) {
                         return std::abs(by_weight(given, n) - flow.to[n].shown) <= rounding;
                       });
  amount rest = now;
  std::size_t largest = lines[0];
  for (const std::size_t n : lines) {
    // With the same total, the recorded sums come back untouched: shares worked out anew could
    // move a cent from one line to another.
    if (now == given) {
      costs[n] = {flow.to[n].cents, flow.to[n].shown};
      continue;
    }
    const amount part = is_even ? by_weight(now, n) : rounded_product(now, flow.to[n].shown, given);
    costs[n] = {part, part};
    rest -= part;
    if (part > costs[largest].cents) largest = n;
  }
  if (now == given) return;
  // Rounded parts needn't add up: 10.00 over three equal lines gives 3.33 each. The cent that is
  // left goes to the largest, the first among equals, so that the sum is `now` exactly.
  costs[largest].cents += rest;
  costs[largest].shown += rest;
}

// Lines with a marked cost keep it, and are taken off both sums first. If 1,000.00 went in and
// such a line had 100.00, the others shared 900.00; with 1,100.00 now, they share 1,000.00.
void working::spread() {
  std::vector<std::size_t> lines;
  amount told_before = 0, told_now = 0;
  for (std::size_t n = 0; n < flow.to.size(); ++n) {
    if (flow.to[n].is_spread) lines.push_back(n);
    if (!flow.to[n].is_told) continue;
    told_before += flow.to[n].shown;
    told_now += costs[n].cents;
  }
  share(lines, sum(flow.from, &sheet_part::cents) - told_before, sum(flow.from, &sheet_part::now) - told_now);
}

// Costs typed without a mark follow only where the sheet came out even, which share() checks. If
// 500.00 went in and the one line was typed at 500.00, 550.00 now makes it 550.00; typed at
// 600.00, it stays so. What the other lines cost by now is taken off, so spread() has to come
// first.
void working::keep_whole() {
  amount others_before = 0, others_now = 0;
  for (std::size_t n = 0; n < flow.to.size(); ++n) {
    if (std::ranges::count(told, n)) continue;
    others_before += flow.to[n].shown;
    others_now += costs[n].cents;
  }
  share(told, sum(flow.from, &sheet_part::cents) - others_before,
        sum(flow.from, &sheet_part::now) - others_now);
}

// Within each account. What has no cost by which it could be shared out goes to the last line. Growers'
// loads, for which nothing went in, wait for their bill.
void working::pass_unposted_on() {
  // The loop over the accounts doesn't reach these again: read_flow leaves the mark only where no
  // FROM line shares their account.
  for (std::size_t n = 0; n < flow.to.size(); ++n)
    if (flow.to[n].has_no_value) costs[n].cents = 0;
  // Taken from the FROM side only. A TO line in an account out of which nothing was taken keeps
  // its cents from the earlier passes.
  std::vector<mlDMA> accounts;
  for (const sheet_part& p : flow.from)
    if (p.unposted_in && !std::ranges::count(accounts, p.unposted_in)) accounts.push_back(p.unposted_in);
  for (const mlDMA account : accounts) {
    const auto is_in = [&](const sheet_part& p) { return p.unposted_in == account; };
    amount taken = 0, all = 0;
    for (const sheet_part& p : flow.from) taken += is_in(p) ? p.now : 0;
    std::vector<std::size_t> lines;
    for (std::size_t n = 0; n < flow.to.size(); ++n)
      if (is_in(flow.to[n])) {
        lines.push_back(n);
        all += costs[n].shown;
      }
    amount rest = taken, former = taken;
    bool is_same = true;
    for (const std::size_t n : lines) {
      // The last line takes what is left, so the parts always add up to `taken`: 10.00 over three
      // equal lines is 3.33, 3.33 and 3.34.
      const amount part = n == lines.back() ? rest : all ? rounded_product(taken, costs[n].shown, all) : 0;
      costs[n].cents = part;
      rest -= part;
      former -= flow.to[n].cents;
      is_same &= std::abs(part - flow.to[n].cents) <= rounding_of_cost(flow.to[n].quantity);
    }
    // Recorded parts that add up to `taken` already, and differ by rounding only, stay: 3.34, 3.33
    // and 3.33 aren't rewritten just to move the odd cent.
    if (is_same && !former)
      for (const std::size_t n : lines) costs[n].cents = flow.to[n].cents;
  }
}

}

// Without a sheet or its journal the flow is empty, and costs_now then returns no costs.
sheet_flow read_flow(int db, mlDMA address) {
  const sheet_reader reader(db, address);
  if (!reader.sheet || !reader.journal) return {};
  sheet_flow flow{reader.parts(true), reader.parts(false)};
  for (sheet_part& p : flow.to) weigh_as_filed(flow, p);
  // What a FROM line takes out of an account without posting has to arrive on some TO line there,
  // so the codes for no value don't hold in that account.
  for (sheet_part& p : flow.to)
    p.has_no_value &=
        !p.unposted_in || !std::ranges::count(flow.from, p.unposted_in, &sheet_part::unposted_in);
  return flow;
}

std::vector<int> lines_gone_into(int line, mlDMA variety, const std::vector<mlDMA>& from,
                                 const std::vector<mlDMA>& to) {
  std::vector<int> all, of_variety;
  bool are_paired = true;
  for (int n = 1; n <= std::ssize(from); ++n) {
    if (!from[n - 1]) continue;
    all.push_back(n);
    if (from[n - 1] == variety) of_variety.push_back(n);
    are_paired &= n <= std::ssize(to) && to[n - 1];
  }
  const bool is_one_variety = all == of_variety;
  return std::ranges::count(all, line) && (are_paired || !is_one_variety) ? std::vector{line} : of_variety;
}

// All that was taken of one lot has cost the same; the last line only bears the cents that the others have
// left.
std::optional<sheet_part> sheet_flow::source_of(const sheet_part& made) const {
  const auto varieties = [](const std::vector<sheet_part>& parts) {
    std::vector<mlDMA> all;
    for (const sheet_part& p : parts) all.push_back(p.pounds != 0 ? p.variety : 0);
    return all;
  };
  const std::vector<int> lines = lines_gone_into(made.row, made.variety, varieties(from), varieties(to));
  if (lines.empty()) return std::nullopt;
  const auto is_of_same_lot = [&](const sheet_part& p) {
    return p.line.lot &&
           std::ranges::any_of(lines, [&](int n) { return from[n - 1].line.lot == p.line.lot; });
  };
  // Only the four sums below are filled in; the rest of this part says nothing about the source.
  sheet_part all{};
  for (const sheet_part& p : from) {
    if (!std::ranges::count(lines, p.row) && !is_of_same_lot(p)) continue;
    all.pounds += pounds_in_lot_of(made, p);
    all.quantity += p.quantity;
    all.cents += p.cents;
    all.now += p.now;
  }
  return all;
}

// Also true when no seed went in, so cost_by_itself asks for a source first. Seed that returns to
// its own lot follows the cost of what was taken even if its recorded cost didn't match that.
bool sheet_flow::only_goes_round(const sheet_part& made) const {
  return made.line.lot && std::ranges::all_of(from, [&](const sheet_part& p) {
           return p.pounds == 0 || p.line.lot == made.line.lot;
         });
}

// The order matters: spread and keep_whole read the `cents` of other lines, which pass_unposted_on
// replaces, so that comes last.
std::vector<sheet_cost> sheet_flow::costs_now() const {
  working w(*this);
  for (const sheet_part& p : to) w.cost_by_itself(p);
  w.spread();
  w.keep_whole();
  w.pass_unposted_on();
  return std::move(w.costs);
}

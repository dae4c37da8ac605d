// A sheet in the books: what its lines move, and its entry with the journal record.
#include <cmath>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "grkit/packages.h"
#include "modules/document/journal.h"
#include "seedstock/lot_entries.h"
#include "seedstock/order_links.h"
#include "seedstock/recosting.h"
#include "seedstock/when_filed.h"
#include "sheets.h"
#include "sheets_inside.h"
#include "tables/gl.h"
#include "tables/lot.h"
#include "tables/seed_entry.h"
#include "tables/tj.h"
#include "tables/variety.h"

using text = process::text;

bool is_inventory(int db, mlDMA account) {
  return fixed_int(read_of(db, T_GL, account).get(), gl::fixed::flags) & gl::flags::inventory;
}

void spread_to_the_cent(amount taken, std::vector<amount>& cents, const std::vector<bool>& told,
                        amount rounding) {
  amount given = 0;
  for (std::size_t n = 0; n < cents.size(); ++n) {
    if (told[n])
      taken -= cents[n];
    else
      given += cents[n];
  }
  if (!given || std::abs(taken - given) > rounding) return;  // somebody has told another cost
  amount rest = taken;
  std::size_t largest = cents.size();
  for (std::size_t n = 0; n < cents.size(); ++n) {
    if (told[n]) continue;
    cents[n] = rounded_product(taken, cents[n], given);
    rest -= cents[n];
    if (largest == cents.size() || cents[n] > cents[largest]) largest = n;
  }
  cents[largest] += rest;
}

namespace {

bool has_value(const record_buffer* sheet, const sheet_line& l) {
  return !is_in_class(sheet, l, sheet_class::without_value) || is_in_class(sheet, l, sheet_class::with_value);
}

struct worked_line {
  sheet_line line;
  const sheet_line* before = nullptr;  // the line as it was stored
  seed_goods goods = {};
  bool posts = false, has_moved = false;
  bool is_unposted = false;  // it moves, and the accounts don't hear of it
  double exact_cost = 0;     // per unit; 0: the line's own is
  amount cents = 0;          // what the line posts
  lot_move move = {};
  cost_split carried = {};  // how the costs of a FROM line are made up where they go
};

// Both sides of a sheet, from its lines to what they move. Costs are made up of categories: a lot that is
// cleaned out of another inherits them.
struct working {
  const sheet_posting& p;
  std::vector<sheet_line> stored[2];
  std::vector<worked_line> lines[2];

  explicit working(const sheet_posting&);
  bool work_out(sheet_side);
  void begin(worked_line&, sheet_side, int n);
  bool find_quantity(worked_line&, sheet_side) const;
  void take_rounding_along(worked_line&) const;
  bool comes_back(const worked_line&) const;
  double cost_in_lot(const worked_line&) const;
  void follow_offered_cost(worked_line&, int n) const;
  amount find_cents(const worked_line&, sheet_side) const;
  amount cents_before_void(const worked_line&) const;
  struct stock {
    amount quantity, cents, rounding;
  };
  stock left_for(const worked_line&) const;
  bool takes_the_last(const worked_line&, const stock&) const;
  bool spreads_costs() const;
  std::vector<amount> find_spread_cents() const;
  amount own_worth(const worked_line&) const;
  void pass_unposted_on();
  void split_taken(worked_line&) const;
  void split_given(worked_line&, int n);
  void settle_class(worked_line&) const;
  cost_split worth_before(const worked_line&) const;
  cost_split like_own(const worked_line&, amount cents) const;
  void put_moves() const;
};

constexpr sheet_side sides[] = {sheet_side::from, sheet_side::to};
constexpr int number_of(sheet_side side) { return static_cast<int>(side); }

bool is_same_goods(const sheet_line& a, const sheet_line& b) {
  return a.variety == b.variety && a.lot == b.lot;
}

bool is_same_quantity(const sheet_line& a, const sheet_line& b) {
  return a.quantity == b.quantity && a.unit == b.unit && same_package(a.place, b.place);
}

working::working(const sheet_posting& posting) : p(posting) {
  for (const sheet_side side : sides) {
    if (is_in_books(p.stored)) stored[number_of(side)] = sheet_lines(p.stored, side);
    for (const sheet_line& l : sheet_lines(p.now, side)) lines[number_of(side)].push_back({.line = l});
  }
}

// Line n, or the one that stood elsewhere before lines were put in or deleted.
const sheet_line* stored_line(const std::vector<sheet_line>& former, const sheet_line& now, int n) {
  const auto is_unchanged = [&](const sheet_line& l) {
    return is_same_goods(l, now) && is_same_quantity(l, now) && l.cost == now.cost;
  };
  const bool has_place = n < std::ssize(former);
  if (has_place && is_unchanged(former[n])) return &former[n];
  if (const auto moved = std::ranges::find_if(former, is_unchanged); moved != former.end()) return &*moved;
  return has_place && is_same_goods(former[n], now) ? &former[n] : nullptr;
}

void working::begin(worked_line& w, sheet_side side, int n) {
  w.goods = w.line.goods(p.db);
  w.before = stored_line(stored[number_of(side)], w.line, n);
  w.posts = w.line.quantity && !is_in_class(p.now, w.line, sheet_class::only_commits);
  w.has_moved = w.posts && !w.goods.has_class("NDP,OSM");
  if (side == sheet_side::to && n < std::ssize(p.exact_costs)) w.exact_cost = p.exact_costs[n];
}

// As the lot counts it. A line that stays as it was keeps what it has moved, whatever a pound of seeds counts
// by now.
bool working::find_quantity(worked_line& w, sheet_side side) const {
  w.move = {w.line.variety, w.line.lot};
  w.move.place = norm_package(w.line.place);
  if (is_in_class(p.now, w.line, sheet_class::only_value)) return true;
  if (w.before && !w.before->moved.empty() && is_same_quantity(*w.before, w.line)) {
    w.move.quantity = stored_move(w.line.variety, w.line.lot, w.before->moved).quantity;
    if (w.move.quantity) return true;
  }
  w.move.quantity = side == sheet_side::from ? -w.line.quantity : w.line.quantity;
  if (!to_lot_uom(&w.move.quantity, w.line.in_unit(), w.goods)) return false;
  if (side == sheet_side::from) take_rounding_along(w);
  return true;
}

// All of a lot in another unit may come to a ten-thousandth more or less than there is.
void working::take_rounding_along(worked_line& w) const {
  if (!w.line.quantity || w.move.quantity == -w.line.quantity) return;
  const amount left = left_for(w).quantity, last_digit = std::abs(w.move.quantity / w.line.quantity) + 1;
  if (left > 0 && std::abs(left + w.move.quantity) <= last_digit) w.move.quantity = -left;
}

// What a FROM line finds: what there is without the stored version, less what the lines above it take.
working::stock working::left_for(const worked_line& w) const {
  stock left{stock_of(w.goods), total(worth_of_stock(w.goods)), rounding_of_cost(w.line.quantity)};
  for (const std::vector<sheet_line>& side : stored)
    for (const sheet_line& l : side)
      if (is_same_goods(l, w.line) && !l.moved.empty()) {
        const lot_move m = stored_move(l.variety, l.lot, l.moved);
        left.quantity -= m.quantity;
        left.cents -= total(m.cents);
      }
  for (const worked_line* above = lines[number_of(sheet_side::from)].data(); above != &w; ++above)
    if (is_same_goods(above->line, w.line) && above->has_moved) {
      left.quantity += above->move.quantity;
      left.cents -= above->cents;
      left.rounding += rounding_of_cost(above->line.quantity);
    }
  return left;
}

// At the cost that the lot shows: what its four decimals leave would stay in the books of an empty lot for
// good.
bool working::takes_the_last(const worked_line& w, const stock& left) const {
  return w.move.quantity && left.quantity == -w.move.quantity &&
         std::abs(left.cents - sheet_amount(w.line)) <= left.rounding;
}

amount working::find_cents(const worked_line& w, sheet_side side) const {
  const bool is_from = side == sheet_side::from, was_posted = w.before && has_value(p.stored, *w.before);
  if (was_posted && is_same_quantity(*w.before, w.line) && w.before->cost == w.line.cost &&
      (is_from || has_value(p.now, w.line)))
    if (const lot_move m = stored_move(0, 0, w.before->moved); total(m.cents))
      return is_from ? -total(m.cents) : posted_by(m);
  if (!is_from && w.exact_cost != 0) return cents_for(w.line.quantity, w.exact_cost);
  if (!is_from) return sheet_amount(w.line);
  const stock left = left_for(w);
  return takes_the_last(w, left) ? left.cents : cents_before_void(w);
}

// An un-voided sheet takes to the cent what it took before: it may have been the last of its lot, and others
// have counted on that since.
amount working::cents_before_void(const worked_line& w) const {
  const amount own = sheet_amount(w.line, p.is_blend);
  if (p.stored || !p.former) return own;
  for (const sheet_line& l : sheet_lines(p.former, sheet_side::from))
    if (is_same_goods(l, w.line) && is_same_quantity(l, w.line) && l.cost == w.line.cost)
      if (const amount taken = -total(stored_move(0, 0, l.moved).cents);
          taken && std::abs(taken - own) <= rounding_of_cost(l.quantity))
        return taken;
  return own;
}

bool has_spreading_type(const record_buffer* sheet) {
  return list_shares_item(occ_text(sheet, text::types, 1), "K,CMP");
}

// Type K: what went in is spread over what comes out, and so it is for packets.
bool working::spreads_costs() const {
  const auto is_posted = [&](const worked_line& w) { return has_value(p.now, w.line); };
  return p.is_blend || (has_spreading_type(p.now) && std::ranges::all_of(lines[0], is_posted) &&
                        std::ranges::all_of(lines[1], is_posted));
}

std::vector<amount> working::find_spread_cents() const {
  const auto& [from, to] = lines;
  const auto is_kept = [](const worked_line& w, const sheet_line& before) {
    return is_same_goods(w.line, before) && is_same_quantity(w.line, before) && w.line.cost == before.cost;
  };
  // What has no stock of its own has moved nothing that would tell.
  const auto was_posted = [&](const sheet_line& l) { return has_value(p.stored, l); };
  const bool has_moved = !stored[1].empty() && (p.is_blend || has_spreading_type(p.stored)) &&
                         std::ranges::none_of(stored[1], &std::string::empty, &sheet_line::moved) &&
                         std::ranges::all_of(stored[0], was_posted) &&
                         std::ranges::all_of(stored[1], was_posted);
  std::vector<amount> cents;
  if (has_moved && std::ranges::equal(from, stored[0], is_kept) &&
      std::ranges::equal(to, stored[1], is_kept)) {
    for (const sheet_line& l : stored[1]) cents.push_back(posted_by(stored_move(0, 0, l.moved)));
    return cents;
  }
  std::vector<bool> told;  // costs that somebody has told for one line
  amount taken = 0, rounding = 0;
  for (const worked_line& w : from) taken += w.cents;
  for (const worked_line& w : to) {
    const bool only_commits = is_in_class(p.now, w.line, sheet_class::only_commits);
    cents.push_back(only_commits ? 0 : sheet_amount(w.line, p.is_blend));
    told.push_back(!p.is_blend &&
                   !text_in(p.now, text::to_own_cost, static_cast<int>(told.size()) + 1).empty());
  }
  for (const auto& side : lines)
    for (const worked_line& w : side) rounding += rounding_of_cost(w.line.quantity);
  spread_to_the_cent(taken, cents, told, rounding);
  return cents;
}

// What there is of the goods without the stored version.
cost_split working::worth_before(const worked_line& w) const {
  cost_split worth = worth_of_stock(w.goods);
  for (const std::vector<sheet_line>& side : stored)
    for (const sheet_line& l : side)
      if (is_same_goods(l, w.line) && !l.moved.empty()) {
        const lot_move m = stored_move(l.variety, l.lot, l.moved);
        for (int c = 0; c < cost_category::count; ++c) worth[c] -= m.cents[c];
      }
  return worth;
}

// The sheet has taken seed out of the same lot.
bool working::comes_back(const worked_line& made) const {
  return std::ranges::any_of(lines[0], [&](const worked_line& w) { return w.line.lot == made.line.lot; });
}

// Cents for a ten-thousandth of the lot's unit, without what the stored version has brought. 0: it has cost
// nothing. A lot in which that hasn't stood tells what it cost then.
double working::cost_in_lot(const worked_line& w) const {
  const std::vector<lot_move> own = stored_moves(p.stored);
  if (p.stored && !std::ranges::count(own, w.line.lot, &lot_move::lot))
    return costs_when_filed(p.db, w.goods, p.journal ? head_of(p.journal)->address : 0, own).whole_cost() *
           money_one / quantity_one;
  amount there = stock_of(w.goods);
  for (const sheet_line& l : stored[1])
    if (l.lot == w.line.lot) there -= stored_move(0, 0, l.moved).quantity;
  if (there > 0) return static_cast<double>(total(worth_before(w))) / static_cast<double>(there);
  const record_buffer* const lot = w.goods.record();
  const bool came_first = p.stored && occ_value(lot, lot::value::arrivals, 1) == p.address;
  const double last = came_first
                          ? static_cast<double>(number_in(lot, lot::text::cost_before)) / double{quantity_one}
                          : unit_cost_of(w.goods);
  return last * money_one / quantity_one;
}

// The line's cost is that, but for its rounding.
bool comes_to(const worked_line& w, double cost_in_lot) {
  return std::abs(cost_in_lot * static_cast<double>(w.move.quantity) -
                  static_cast<double>(sheet_amount(w.line))) <=
         static_cast<double>(rounding_of_cost(w.line.quantity));
}

// The cost on the screen is what the lot cost when its number was typed. Somebody may have mended a price
// since.
void working::follow_offered_cost(worked_line& w, int n) const {
  const amount offered = n < std::ssize(p.offered_costs) ? p.offered_costs[n] : 0;
  if (!offered || w.exact_cost != 0 || w.before || !w.line.lot || w.move.quantity <= 0 || comes_back(w) ||
      is_in_class(p.now, w.line, sheet_class::from_all))
    return;
  const double now = cost_in_lot(w);
  const bool is_told = !comes_to(w, static_cast<double>(offered) / offered_one * money_one / quantity_one);
  if (is_told || now <= 0 || comes_to(w, now)) return;
  w.line.cost = std::llround(now * static_cast<double>(w.move.quantity) * double{units_in_cent} /
                             static_cast<double>(w.line.quantity));
  put_number_in(p.now, text::to_cost, n + 1, w.line.cost);
}

// As the lot's own cost is made up, or was when the line was filed first. Of a few pounds the cents tell that
// only roughly: as long as the lot agrees with them, a larger quantity goes by the lot.
cost_split working::like_own(const worked_line& w, amount cents) const {
  cost_split of_lot = worth_before(w);
  if (total(of_lot) <= 0) of_lot = worth_of(w.goods, quantity_one * 1000000);
  // Under another class, or type, the line may have been booked as another kind of cost.
  const bool was_told =
      w.before && category_of((w.before->classes + "," + text_in(p.stored, text::types)).c_str());
  const cost_split filed = w.before && !was_told ? stored_move(0, 0, w.before->moved).cents : cost_split{};
  const amount filed_cents = total(filed);
  if (!filed_cents) return split_like(cents, of_lot);
  const auto is_close = [](amount a, amount b) { return std::abs(a - b) <= 2; };
  const bool agrees = std::ranges::equal(split_like(filed_cents, of_lot), filed, is_close);
  return split_like(cents, agrees && cents != filed_cents ? of_lot : filed);
}

void working::split_taken(worked_line& w) const {
  const std::optional<int> told =
      p.is_blend ? std::nullopt : category_of((w.line.classes + "," + text_in(p.now, text::types)).c_str());
  if (told)
    w.move.cents[*told] = -w.cents;
  else
    w.move.cents = like_own(w, -w.cents);
  const std::optional<int> of_goods = category_of(w.goods.variety_text(variety::text::classes).c_str());
  if (of_goods)
    w.carried[*of_goods] = w.cents;
  else
    for (int c = 0; c < cost_category::count; ++c) w.carried[c] = -w.move.cents[c];
}

// A TO line without a class of cost gets one: of the FROM line beside it, or of the only one there is.
void working::settle_class(worked_line& w) const {
  constexpr char known[] = "Z,L,M,N,O,J,P,Q,ROY,TST,PKG,HND,MCA,R";
  if (p.is_blend || is_in_class(p.now, w.line, known)) return;
  w.line.classes += w.line.classes.empty() ? "" : ",";
  w.line.classes += lines[number_of(sheet_side::from)].size() > 1 ? sheet_class::from_line : "L";
}

void working::split_given(worked_line& w, int n) {
  const std::vector<worked_line>& from = lines[number_of(sheet_side::from)];
  const auto has = [&](const char* codes) { return is_in_class(p.now, w.line, codes); };
  const bool is_receiver = fixed_int(p.now, process::fixed::flags) & process::flags::receiver;
  const bool is_made_of = p.is_blend || (has(sheet_class::from_line) && !has(sheet_class::only_value));
  if (is_receiver) {
    w.move.cents[cost_category::m] = w.cents;
  } else if (!p.is_blend && w.line.cost && has("F,MCA")) {
    w.move.cents[cost_category::market] = w.cents;
  } else if (is_made_of && (p.is_blend || has(sheet_class::from_all))) {
    cost_split all = {};
    for (const worked_line& f : from)
      for (int c = 0; c < cost_category::count; ++c) all[c] += f.carried[c];
    w.move.cents = split_like(w.cents, all);
  } else if (is_made_of && n < std::ssize(from) && from[n].line.quantity) {
    w.move.cents = split_like(w.cents, from[n].carried);
  } else if (const auto told = category_of((w.line.classes + "," + text_in(p.now, text::types) + "," +
                                            w.goods.variety_text(variety::text::classes))
                                               .c_str())) {
    w.move.cents[*told] = w.cents;
  } else {
    w.move.cents = p.no_averaging ? split_like(w.cents, {}) : like_own(w, w.cents);
  }
}

// What a FROM line is worth in its lot, whatever cost somebody has told: also when the stored sheet still
// posted that.
amount working::own_worth(const worked_line& w) const {
  if (w.before && !has_value(p.stored, *w.before) && is_same_quantity(*w.before, w.line))
    if (const lot_move m = stored_move(0, 0, w.before->moved); total(m.cents)) return -total(m.cents);
  const stock left = left_for(w);
  return left.quantity > 0 ? rounded_product(left.cents, -w.move.quantity, left.quantity)
                           : -total(worth_of(w.goods, w.move.quantity));
}

// Seed whose move isn't posted takes its worth along: what FROM lines take out of the lots of an account
// comes into those that TO lines fill. Where nothing comes out of it, or nothing went in, only quantities
// move.
void working::pass_unposted_on() {
  auto& [from, to] = lines;
  const auto account_of = [&](const worked_line& w, bool is_from) {
    return (is_from ? w.line.offset : w.line.account).account;
  };
  for (worked_line& first : from) {
    const mlDMA account = account_of(first, true);
    std::vector<worked_line*> taking, filling;
    for (worked_line& w : from)
      if (w.is_unposted && account_of(w, true) == account) taking.push_back(&w);
    for (worked_line& w : to)
      if (w.is_unposted && account_of(w, false) == account) filling.push_back(&w);
    if (taking.empty() || taking[0] != &first) continue;
    if (filling.empty()) {
      for (worked_line* w : taking) w->move.cents = {};
      continue;
    }
    cost_split taken = {};
    for (const worked_line* w : taking)
      for (int c = 0; c < cost_category::count; ++c) taken[c] -= w->move.cents[c];
    amount all = 0, rest = total(taken);
    for (const worked_line* w : filling) all += w->cents;
    for (worked_line* w : filling) {
      const amount part = w == filling.back() ? rest : all ? rounded_product(total(taken), w->cents, all) : 0;
      w->move.cents = split_like(part, taken);
      rest -= part;
    }
  }
}

bool working::work_out(sheet_side side) {
  std::vector<worked_line>& all = lines[number_of(side)];
  const bool is_spread = side == sheet_side::to && spreads_costs();
  const std::vector<amount> spread = is_spread ? find_spread_cents() : std::vector<amount>{};
  for (int n = 0; n < std::ssize(all); ++n) {
    worked_line& w = all[n];
    begin(w, side, n);
    if (side == sheet_side::to && w.line.quantity) settle_class(w);
    if (!w.posts || w.line.is_blank()) continue;
    if (!find_quantity(w, side)) return false;
    if (side == sheet_side::to && !is_spread) follow_offered_cost(w, n);
    const bool is_posted = has_value(p.now, w.line);
    w.is_unposted = !is_posted && w.has_moved;
    w.cents = is_spread                                   ? spread[n]
              : w.is_unposted && side == sheet_side::from ? own_worth(w)
                                                          : find_cents(w, side);
    const mlDMA stock_account = (side == sheet_side::from ? w.line.offset : w.line.account).account;
    if (side == sheet_side::from)
      split_taken(w);
    else
      split_given(w, n);
    // A grower's seed comes without its cost, which his bill will bring.
    const bool takes_worth =
        is_posted ? !w.cents || is_inventory(p.db, stock_account) : side == sheet_side::from;
    if (!takes_worth) w.move.cents = {};
  }
  return true;
}

void working::put_moves() const {
  for (const sheet_side side : sides) {
    column moved, classes;
    const std::vector<worked_line>& all = lines[number_of(side)];
    for (int n = 1; n <= std::ssize(all); ++n) {
      if (all[n - 1].has_moved) moved.put(n, all[n - 1].move.as_text());
      classes.put(n, all[n - 1].line.classes);
    }
    moved.put_into(p.now, columns_of(side).moved);
    if (!p.is_blend) classes.put_into(p.now, columns_of(side).classes);
  }
}

std::uint16_t day_of(const record_buffer* sheet) {
  const std::uint16_t own = day_in(sheet, process::fixed::rcd);
  return own ? own : day_in(sheet, process::fixed::date);
}

moving_document document_of(const record_buffer* sheet, mlDMA address) {
  const bool tells_origin = list_shares_item(occ_text(sheet, text::types, 1), "0,6,B");
  return {address, text_in(sheet, text::document) + "/" + text_in(sheet, text::number), day_of(sheet),
          tells_origin};
}

std::vector<lot_move> moves_of(const record_buffer* sheet) {
  std::vector<lot_move> moves;
  for (const sheet_side side : sides)
    for (const sheet_line& l : sheet_lines(sheet, side))
      if (!l.moved.empty()) {
        moves.push_back(stored_move(l.variety, l.lot, l.moved));
        moves.back().tells_origin = side == sheet_side::to;
      }
  return moves;
}

}

std::vector<lot_move> stored_moves(const record_buffer* sheet) {
  return is_in_books(sheet) ? moves_of(sheet) : std::vector<lot_move>();
}

namespace {

// Blends and cleaned seed are often sold before their sheet is filed.
void settle_late_costs(working& w, const std::vector<lot_move>& former) {
  std::vector<lot_move*> given;
  for (worked_line& l : w.lines[number_of(sheet_side::to)])
    if (l.has_moved && !l.is_unposted && total(l.move.cents)) given.push_back(&l.move);
  settle_oversold(w.p.db, w.p.journal ? head_of(w.p.journal)->address : 0, former, stored_moves(w.p.stored),
                  given);
}

// `lot`: whose seeds a pound has.
double cost_of_pound(const worked_line& w, const seed_goods& lot) {
  double cost = static_cast<double>(w.line.cost) / quantity_one;
  seed_unit unit = w.line.in_unit();
  const bool is_packed = unit.unit.starts_with('U') || unit.unit.starts_with('E');
  if (is_packed && unit.package.empty()) unit.package = own_package(w.goods);
  const quiet_units quiet;
  return to_uomf(nullptr, unit, {"L"}, lot, &cost) ? cost : 0;
}

// A bag of 80,000 seeds is one in each lot, whatever it weighs there.
bool costs_what_went_in(const working& w, const worked_line& made) {
  constexpr double last_digit = 0.00011;
  return std::ranges::any_of(w.lines[0], [&](const worked_line& from) {
    const bool is_same_variety = from.line.variety == made.line.variety;
    return std::abs(cost_of_pound(from, is_same_variety ? made.goods : from.goods) -
                    cost_of_pound(made, made.goods)) <= last_digit;
  });
}

// A TO line costs what its lot does, or what went in where that has cost nothing: nobody has told another
// cost. One that was filed before does if it did so then, whatever lies there by now.
bool leans_on_lot(const working& w, const worked_line& made) {
  if (!made.line.lot || made.move.quantity <= 0 || w.comes_back(made)) return false;
  bool has_leant = false;
  for (const sheet_line& l : sheet_lines(w.p.former ? w.p.former : w.p.stored, sheet_side::to)) {
    if (l.lot != made.line.lot || l.moved.empty()) continue;
    has_leant = stored_move(0, 0, l.moved).like_lot;
    if (l.cost == made.line.cost) return has_leant;
  }
  const double due = w.cost_in_lot(made);
  if (due > 0) return comes_to(made, due) || (has_leant && costs_what_went_in(w, made));
  if (!sheet_amount(made.line)) return occ_count(made.goods.record(), lot::text::worth) > 0;  // it was filled
  return costs_what_went_in(w, made);
}

// A load at its grower's price that fills its lot. One that was filed before does if it did so then.
bool is_at_usual_cost(const working& w, const worked_line& made) {
  if (!made.line.lot || made.move.quantity <= 0 || made.exact_cost == 0) return false;
  amount others = stock_of(made.goods);
  for (const sheet_line& l : sheet_lines(w.p.former ? w.p.former : w.p.stored, sheet_side::to)) {
    if (l.lot != made.line.lot || l.moved.empty()) continue;
    const lot_move before = stored_move(0, 0, l.moved);
    if (before.at_usual_cost) return true;
    if (w.p.stored) others -= before.quantity;
  }
  return others <= 0;
}

// Somebody has told what the seed costs. Or a price was mended, or other seed has come into the lot, while
// the sheet was typed.
std::string lots_at_another_cost(const working& w) {
  std::string names;
  for (const worked_line& l : w.lines[number_of(sheet_side::from)]) {
    const bool takes_seed = l.has_moved && l.move.quantity && !l.is_unposted;
    if (!takes_seed || !l.line.lot || w.left_for(l).quantity <= 0) continue;
    if (std::abs(l.cents - w.own_worth(l)) > rounding_of_cost(l.line.quantity))
      names += (names.empty() ? "" : ", ") + l.goods.number();
  }
  return names;
}

bool move_lots(working& w) {
  const std::string at_another_cost = w.p.former || w.p.stored ? "" : lots_at_another_cost(w);
  const std::vector<lot_move> former = moves_of(w.p.former ? w.p.former : w.p.stored);
  settle_late_costs(w, former);
  std::vector<worked_line*> moving;
  std::vector<lot_move> moves;
  for (const sheet_side side : sides)
    for (worked_line& l : w.lines[number_of(side)]) {
      if (!l.has_moved || l.line.is_blank()) continue;
      l.move.tells_origin = side == sheet_side::to;
      l.move.like_lot = side == sheet_side::to && leans_on_lot(w, l);
      l.move.at_usual_cost = side == sheet_side::to && is_at_usual_cost(w, l);
      moving.push_back(&l);
      moves.push_back(l.move);
    }
  const std::vector<lot_move> before = stored_moves(w.p.stored);
  if (!post_lot_move(w.p.db, document_of(w.p.now, w.p.address), before, moves)) return false;
  // What lies there now tells nothing about a sheet that is un-voided.
  if (before.empty() && !former.empty())
    for (std::size_t n = 0; n < moves.size(); ++n) moves[n].like_lot = moving[n]->move.like_lot;
  refiled_moves refiled{moved_by::sheet,
                        w.p.address,
                        w.p.journal ? head_of(w.p.journal)->address : 0,
                        former,
                        before,
                        moves,
                        day_in(w.p.now, process::fixed::date)};
  refiled.is_blend = w.p.is_blend;
  if (!w.p.is_part) {
    if (!explain_corrections(w.p.db, refiled)) return false;
    tell_of_followers(w.p.db, refiled);
  }
  if (!at_another_cost.empty()) tell_other_cost(at_another_cost, "taken at another cost than it has");
  for (std::size_t n = 0; n < moves.size(); ++n) moving[n]->move = moves[n];
  return true;
}

// The entry -------------------------------------------------------------------------------------------------

struct entry_columns {
  column quantity, posting, unit, package, cost, without_postings;
};

void enter_line(const sheet_posting& p, const worked_line& w, sheet_side side, int at, entry_columns& c,
                journal_entry& journal) {
  const sheet_line& l = w.line;
  if (l.is_blank()) return;
  occ_put_value(p.entry, seed_entry::value::variety, at, l.variety);
  if (l.lot) occ_put_value(p.entry, seed_entry::value::lot, at, l.lot);
  c.quantity.put_number(at, side == sheet_side::from ? -l.quantity : l.quantity);
  c.unit.put(at, l.unit);
  c.package.put(at, l.place);
  c.cost.put_number(at, l.cost);
  if (!w.posts || !is_in_books(p.now)) return;
  if (!has_value(p.now, l)) {
    c.without_postings.put_number(at, w.cents);
    c.without_postings.put_number(at + 1, -w.cents);
    return;
  }
  if (w.cents || l.account.account)
    c.posting.put_number(at, journal.add(journal.completed(l.account), w.cents));
  if (w.cents || l.offset.account)
    c.posting.put_number(at + 1, journal.add(journal.completed(l.offset), -w.cents));
  if (!w.move.late.cents) return;
  journal.add(journal.completed(l.account), -w.move.late.cents);
  journal.add(journal.completed(variance_account(p.db)), w.move.late.cents);
}

bool fill_entry(const working& w) {
  const sheet_posting& p = w.p;
  journal_entry journal{usual_parts({}, p.journal)};
  entry_columns c;
  int at = 1;
  for (const sheet_side side : sides)
    for (const worked_line& l : w.lines[number_of(side)]) {
      enter_line(p, l, side, at, c, journal);
      at += 2;
    }
  occ_put_text2(p.entry, seed_entry::text::kind, 1, "PROCESS");
  c.quantity.put_into(p.entry, seed_entry::text::quantity);
  c.posting.put_into(p.entry, seed_entry::text::line_posting);
  c.unit.put_into(p.entry, seed_entry::text::unit);
  c.package.put_into(p.entry, seed_entry::text::package);
  c.without_postings.put_into(p.entry, seed_entry::text::amount);
  c.cost.put_into(p.entry, seed_entry::text::unit_cost);
  using is = seed_entry::flags;
  const bool no_value = list_shares_item(occ_text(p.now, text::types, 1), sheet_class::without_value);
  put_fixed_int(p.entry, seed_entry::fixed::flags,
                is::inventory_change | (no_value ? is::without_value : 0) | (p.stored ? is::refiled : 0));
  const mlDMA written = post_on_entry(p, journal, p.name, day_in(p.now, process::fixed::date), p.journal);
  if (written) occ_put_value(p.entry, seed_entry::value::journal, 1, written);
  return written;
}

}

const record_buffer* standing_version(const filing& f) {
  const bool is_voided = fixed_int(f.old_record.get(), process::fixed::flags) & process::flags::voided;
  return is_voided ? nullptr : f.old_record.get();
}

mlDMA post_on_entry(const sheet_posting& p, journal_entry& journal, mlDMA name, std::uint16_t day,
                    record_buffer* previous) {
  return post_entry(p.db, head_of(p.entry)->address, journal,
                    {.name = name, .kind = tj::flags::normal, .day = day, .source = tj::kind::entry},
                    previous);
}

bool post_sheet(const sheet_posting& p) {
  working w(p);
  if (is_in_books(p.now)) {
    if (!w.work_out(sheet_side::from) || !w.work_out(sheet_side::to)) return false;
    w.pass_unposted_on();
    if (!move_lots(w)) return false;
    w.put_moves();
  } else if (!unpost_lots(p.db, p.address, p.stored)) {
    return false;
  }
  return receive_contracts(p) && relist_document(p.db, p.address, p.stored, p.now) && fill_entry(w);
}

bool unpost_lots(int db, mlDMA address, const record_buffer* stored, bool is_part) {
  if (!is_in_books(stored)) return true;
  std::vector<lot_move> none;
  const std::vector<lot_move> before = stored_moves(stored);
  refiled_moves undone{
      moved_by::sheet, address, 0, before, before, none, day_in(stored, process::fixed::date)};
  undone.is_blend = list_shares_item(occ_text(stored, text::types, 1), "0,B");
  if (!post_lot_move(db, document_of(stored, address), before, none)) return false;
  if (is_part) return true;
  if (!explain_corrections(db, undone)) return false;
  tell_of_followers(db, undone);
  return true;
}

bool unpost_sheet(int db, mlDMA address, const record_buffer* stored, bool is_part) {
  return unpost_lots(db, address, stored, is_part) &&
         receive_contracts({.db = db, .address = address, .stored = stored}) &&
         relist_document(db, address, stored, nullptr);
}

bool add_charge(const sheet_posting& p, mlDMA name, std::uint16_t day, std::vector<posting_line> lines) {
  for (posting_line& l : lines)
    if (!l.part[0]) l.part[0] = get_global_record()->default_centre;
  journal_entry journal{.lines = std::move(lines)};
  const mlDMA written = post_on_entry(p, journal, name, day, nullptr);
  const int next = std::max(occ_count_values(p.entry, seed_entry::value::journal), 1) + 1;
  if (written) occ_put_value(p.entry, seed_entry::value::journal, next, written);
  return written;
}

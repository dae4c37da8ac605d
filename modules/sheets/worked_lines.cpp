#include "worked_lines.h"

#include <cmath>
#include "grkit/packages.h"
#include "seedstock/when_filed.h"
#include "tables/lot.h"
#include "tables/variety.h"

using text = process::text;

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

bool has_value(const record_buffer* sheet, const sheet_line& l) {
  return !is_in_class(sheet, l, sheet_class::without_value) || is_in_class(sheet, l, sheet_class::with_value);
}

static bool is_same_goods(const sheet_line& a, const sheet_line& b) {
  return a.variety == b.variety && a.lot == b.lot;
}

static bool is_same_quantity(const sheet_line& a, const sheet_line& b) {
  return a.quantity == b.quantity && a.unit == b.unit && same_package(a.place, b.place);
}

worked_sheet::worked_sheet(const sheet_posting& posting) : p(posting) {
  for (const sheet_side side : sides) {
    if (is_in_books(p.stored)) stored[number_of(side)] = sheet_lines(p.stored, side);
    for (const sheet_line& l : sheet_lines(p.now, side)) lines[number_of(side)].push_back({.line = l});
  }
}

// Line n, or the one that stood elsewhere before lines were put in or deleted.
static const sheet_line* stored_line(const std::vector<sheet_line>& former, const sheet_line& now, int n) {
  const auto is_unchanged = [&](const sheet_line& l) {
    return is_same_goods(l, now) && is_same_quantity(l, now) && l.cost == now.cost;
  };
  const bool has_place = n < std::ssize(former);
  if (has_place && is_unchanged(former[n])) return &former[n];
  if (const auto moved = std::ranges::find_if(former, is_unchanged); moved != former.end()) return &*moved;
  return has_place && is_same_goods(former[n], now) ? &former[n] : nullptr;
}

void worked_sheet::begin(worked_line& w, sheet_side side, int n) {
  w.goods = w.line.goods(p.db);
  w.before = stored_line(stored[number_of(side)], w.line, n);
  w.posts = w.line.quantity && !is_in_class(p.now, w.line, sheet_class::only_commits);
  w.has_moved = w.posts && !w.goods.has_class("NDP,OSM");
  if (side == sheet_side::to && n < std::ssize(p.exact_costs)) w.exact_cost = p.exact_costs[n];
}

// As the lot counts it. A line that stays as it was keeps what it has moved, whatever a pound of seeds counts
// by now.
bool worked_sheet::find_quantity(worked_line& w, sheet_side side) const {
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
void worked_sheet::take_rounding_along(worked_line& w) const {
  if (!w.line.quantity || w.move.quantity == -w.line.quantity) return;
  const amount left = left_for(w).quantity, last_digit = std::abs(w.move.quantity / w.line.quantity) + 1;
  if (left > 0 && std::abs(left + w.move.quantity) <= last_digit) w.move.quantity = -left;
}

// What a FROM line finds: what there is without the stored version, less what the lines above it take.
worked_sheet::stock worked_sheet::left_for(const worked_line& w) const {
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
bool worked_sheet::takes_the_last(const worked_line& w, const stock& left) const {
  return w.move.quantity && left.quantity == -w.move.quantity &&
         std::abs(left.cents - sheet_amount(w.line)) <= left.rounding;
}

amount worked_sheet::find_cents(const worked_line& w, sheet_side side) const {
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
amount worked_sheet::cents_before_void(const worked_line& w) const {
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
bool worked_sheet::spreads_costs() const {
  const auto is_posted = [&](const worked_line& w) { return has_value(p.now, w.line); };
  return p.is_blend || (has_spreading_type(p.now) && std::ranges::all_of(lines[0], is_posted) &&
                        std::ranges::all_of(lines[1], is_posted));
}

std::vector<amount> worked_sheet::find_spread_cents() const {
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
cost_split worked_sheet::worth_before(const worked_line& w) const {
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
bool worked_sheet::comes_back(const worked_line& made) const {
  return std::ranges::any_of(lines[0], [&](const worked_line& w) { return w.line.lot == made.line.lot; });
}

// Cents for a ten-thousandth of the lot's unit, without what the stored version has brought. 0: it has cost
// nothing. A lot in which that hasn't stood tells what it cost then.
double worked_sheet::cost_in_lot(const worked_line& w) const {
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

bool comes_to(const worked_line& w, double cost_in_lot) {
  return std::abs(cost_in_lot * static_cast<double>(w.move.quantity) -
                  static_cast<double>(sheet_amount(w.line))) <=
         static_cast<double>(rounding_of_cost(w.line.quantity));
}

// The cost on the screen is what the lot cost when its number was typed. Somebody may have mended a price
// since.
void worked_sheet::follow_offered_cost(worked_line& w, int n) const {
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
cost_split worked_sheet::like_own(const worked_line& w, amount cents) const {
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

void worked_sheet::split_taken(worked_line& w) const {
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
void worked_sheet::settle_class(worked_line& w) const {
  constexpr char known[] = "Z,L,M,N,O,J,P,Q,ROY,TST,PKG,HND,MCA,R";
  if (p.is_blend || is_in_class(p.now, w.line, known)) return;
  w.line.classes += w.line.classes.empty() ? "" : ",";
  w.line.classes += lines[number_of(sheet_side::from)].size() > 1 ? sheet_class::from_line : "L";
}

void worked_sheet::split_given(worked_line& w, int n) {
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
amount worked_sheet::own_worth(const worked_line& w) const {
  if (w.before && !has_value(p.stored, *w.before) && is_same_quantity(*w.before, w.line))
    if (const lot_move m = stored_move(0, 0, w.before->moved); total(m.cents)) return -total(m.cents);
  const stock left = left_for(w);
  return left.quantity > 0 ? rounded_product(left.cents, -w.move.quantity, left.quantity)
                           : -total(worth_of(w.goods, w.move.quantity));
}

// Seed whose move isn't posted takes its worth along: what FROM lines take out of the lots of an account
// comes into those that TO lines fill. Where nothing comes out of it, or nothing went in, only quantities
// move.
void worked_sheet::pass_unposted_on() {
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

bool worked_sheet::work_out(sheet_side side) {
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

void worked_sheet::put_moves() const {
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

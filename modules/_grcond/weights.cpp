// Loads of a receiver: what was weighed, and how much of it is clean seed.
//
// Either the sheet has a percentage for all loads, what is lost in cleaning or what is left; or each load is
// docked for its own moisture and dirt. What was typed last counts. How much of a load is clean may be told,
// too: that holds until its own weight or loss is typed.
#include <cmath>
#include "alerts/alerts.h"
#include "grcond.h"
#include "grkit/packages.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "modules/seed_sales/sums.h"
#include "rightskit/rightskit.h"

namespace {

constexpr double whole = 1000000;  // percentages have 4 decimals

double share_left(const sheet_block& m) {
  const bool is_lost = letters_of(m) & process::flags::by_clean_out;
  const double share = is_lost ? 1 - static_cast<double>(m.at.clean_out.number()) / whole
                               : static_cast<double>(m.at.yield.number()) / whole;
  return share > 0 ? share : 1;
}

double percent(const std::string& typed) { return num_text_to_double(typed.c_str()) / 100; }

// Seed dries until it has the moisture that it may have; the weight of its dry matter stays.
double dock_moisture(double net, double moisture, double dockage) {
  char allowed_text[100] = "";
  get_setting(nullptr, -1, "BASEMOISTURE", allowed_text);
  net *= 1 - dockage;
  const double allowed = percent(allowed_text);
  if (*allowed_text && moisture > allowed) net *= (1 - moisture) / (1 - allowed);
  return std::max(net, 0.0);
}

// Loads are weighed in pounds, and go into their lots in the unit of the line.
void put_clean(const sheet_block& m, int line, double pounds) {
  const quiet_units quiet;
  to_uomf(&pounds, {"L"}, m.to.in_unit(line), m.to.goods(line));
  put_units(m.to.quantity, std::llround(pounds), line);
  m.to.extend(line);
}

// Lines in bushels have four decimals: their pounds are right to a hundredth.
amount clean_pounds(const sheet_block& m) {
  constexpr amount hundredth = quantity_one / 100;
  return std::llround(all_pounds(m.to) * 100) * hundredth;
}

amount sum_of(field f) {
  amount sum = 0;
  for (int n = f.lines(); n; --n) sum += f.quantity(n);
  return sum;
}

void put_share_left(const sheet_block& m, amount left) {
  m.at.clean_out.put_amount(static_cast<amount>(whole) - left);
  m.at.yield.put_amount(left);
}

// Of a load, by its own moisture and dirt. What was weighed in whole pounds is docked by whole pounds.
double docked_weight(const sheet_block& m, int line) {
  char answer[100] = "";
  get_setting(nullptr, -1, "DOCKEXCESSMOISTURE", answer);
  const amount net = m.load.net.quantity(line);
  if (*answer == 'N' || *answer == 'n') return static_cast<double>(net);
  const double left = dock_moisture(static_cast<double>(net), percent(m.load.moisture.text(line)),
                                    percent(m.load.dockage.text(line)));
  return net % quantity_one ? left : std::round(left / quantity_one) * quantity_one;
}

// What all loads have lost together is the sheet's percentage.
amount docked_share(const sheet_block& m) {
  double clean = 0;  // a line in another unit rounds its own
  for (int n = m.load.net.lines(); n; --n) clean += docked_weight(m, n);
  const amount net = sum_of(m.load.net);
  return std::llround(net ? clean * whole / static_cast<double>(net) : whole);
}

void dock_loads(const sheet_block& m) {
  for (int n = m.load.net.lines(); n; --n)
    if (!is_typed(m.to.quantity, n)) put_clean(m, n, docked_weight(m, n));
  if (sum_of(m.load.net)) put_share_left(m, docked_share(m));
}

bool is_docked(const sheet_block& m) {
  for (const field f : {m.load.moisture, m.load.dockage})
    for (int n = f.lines(); n; --n)
      if (!f.empty(n)) return true;
  return false;
}

void clean_by_percentage(const sheet_block& m) {
  for (int n = m.load.net.lines(); n; --n)
    if (!is_typed(m.to.quantity, n))
      put_clean(m, n, static_cast<double>(m.load.net.quantity(n)) * share_left(m));
}

// Two of the three weights tell the third.
void balance_weights(const sheet_block& m, int line) {
  const field gross = m.load.gross, tare = m.load.tare, net = m.load.net;
  const bool is_emptied = net.is_current() && net.empty(line),
             came_of_net = net.is_current() && was_typed(net, line) && !is_typed(gross, line),
             finds_gross = (!gross.quantity(line) || came_of_net) && !gross.is_current() && !is_emptied,
             finds_tare = net.is_current() && !is_emptied && !finds_gross;
  if (came_of_net && is_emptied) return gross.put("", line);
  if (is_emptied) take_back(tare, line);
  if (finds_tare) give_way(tare, net, line);
  if (finds_tare)
    put_units(tare, gross.quantity(line) - net.quantity(line), line);
  else if (finds_gross)
    put_units(gross, net.quantity(line) + tare.quantity(line), line);
  else
    put_units(net, gross.quantity(line) - tare.quantity(line), line);
}

void repeat_goods(const sheet_block& m, int from, int line) {
  put_goods(m.to, m.to.item.link(from), m.to.lot().link(from), line);
  for (const field f : {m.to.account, m.to.offset}) f.put_account(f.account(from), line);
}

std::array<field, 5> repeated(const sheet_block& m) {
  return {m.to.unit, m.to.package, m.to.location, m.to.cost, m.to.classes};
}

// The load above may not have come yet.
void offer_date(const sheet_block& m, int line) {
  const std::string above = line > 1 ? m.load.date.text(line - 1) : "";
  put_if_empty(m.load.date, above.empty() ? m.at.date.text() : above, line);
}

// One load follows the other: the same seed into the same lot, but for what has been told of it already.
void continue_load(const sheet_block& m, int line) {
  offer_date(m, line);
  if (line < 2 || m.to.item.link(line)) return;
  repeat_goods(m, line - 1, line);
  for (const field f : repeated(m)) put_if_empty(f, f.text(line - 1), line);
}
}

bool is_like_load_above(const sheet_block& m, int line) {
  if (m.screen->mode != receiving || line < 2 || !m.load.net.quantity(line)) return false;
  const std::array<field, 5> all = repeated(m);
  const typed_cells his({all.begin(), all.end()}, line);
  continue_load(m, line);
  his.put(line);
  m.to.extend(line);
  return m.to.item.link(line);
}

// One load follows the other, unless somebody has named its goods himself.
static bool repeats_goods(const sheet_block& m, int of, int line) {
  return m.to.item.link(of) && m.to.item.link(line) == m.to.item.link(of) &&
         m.to.lot().link(line) == m.to.lot().link(of) && !is_typed(m.to.item, line);
}

std::vector<repeated_cell> repeated_below(const sheet_block& m, int line) {
  std::vector<repeated_cell> cells;
  const bool repeats = line > 1 && repeats_goods(m, line - 1, line) && !was_typed(m.to.item, line);
  if (m.screen->mode != receiving || repeats) return cells;
  for (int n = line + 1; repeats_goods(m, line, n); ++n) {
    cells.push_back({m.to.item, n});
    for (const field f : repeated(m))
      if (f.text(n) == f.text(line)) cells.push_back({f, n});
  }
  return cells;
}

void measure_anew(const sheet_block& m, mlDMA wrong_variety, int line) {
  const std::string unit = m.to.unit.text(line);
  const bool was_told = !m.load.net.quantity(line) || is_typed(m.to.quantity, line);
  if (wrong_variety == m.to.item.link(line) || was_told) return;
  if (!wrong_variety) return clean_load(m, line);  // nobody could tell how many bushels that was
  if (is_packed(unit)) return;
  const quiet_units quiet;
  double quantity = m.to.in_units(line);
  if (to_uomf(&quantity, {unit}, {"L"}, {wrong_variety, m.database}) &&
      to_uomf(&quantity, {"L"}, {unit}, m.to.goods(line)))
    put_units(m.to.quantity, std::llround(quantity * quantity_one), line);
  m.to.extend(line);
}

void repeat_anew(const sheet_block& m, int line, const std::vector<repeated_cell>& cells) {
  for (const auto& [at, n] : cells) {
    if (at == m.to.item) {
      const mlDMA wrong_variety = m.to.item.link(n);
      repeat_goods(m, line, n);
      measure_anew(m, wrong_variety, n);
    } else {
      at.put(at.text(line), n);
    }
    m.to.extend(n);
  }
  // A load whose price differs has its own, which the right seed has, too; or that of the wrong seed.
  for (const auto& [at, n] : cells)
    if (at == m.to.item && m.to.cost.text(n) != m.to.cost.text(line) && !is_told_of_load(m, m.to.cost, n))
      price_loads(m, {n});
}

// The load is counted in the unit of the one above, and costs as much for one.
static void count_like_load_above(const sheet_block& m, int above, int line) {
  if (!is_typed(m.to.quantity, line)) clean_load(m, line);
  if (!is_typed(m.to.cost, line)) m.to.cost.put(m.to.cost.text(above), line);
}

void correct_repeated(const sheet_block& m, field at, int line) {
  const std::string slip = current_pws()->before_text;
  const auto goes_on = [&](int n) {  // loads of other seed came on the same day, too
    return at == m.load.date ? n <= at.lines() : repeats_goods(m, line, n);
  };
  for (int n = line + 1; was_typed(at, line) && goes_on(n); ++n) {
    if (at.text(n) != slip || is_typed(at, n)) continue;
    if (at == m.to.account || at == m.to.offset)
      at.put_account(at.account(line), n);
    else
      at.put(at.text(line), n);
    if (at == m.to.unit) count_like_load_above(m, line, n);
    m.to.extend(n);
  }
}

bool is_told_of_load(const sheet_block& m, field at, int line) {
  int first = line;
  while (!is_typed(at, first) && first > 1 && repeats_goods(m, first - 1, first) &&
         at.text(first - 1) == at.text(line))
    --first;
  return is_typed(at, first);
}

double pounds_on(const sheet_fields& at, int line) {
  const quiet_units quiet;
  const seed_goods goods = at.goods(line);
  double quantity = at.in_units(line);
  return !goods.has_class("NSD") && to_uomf(&quantity, at.in_unit(line), {"L"}, goods) ? quantity : 0;
}

double all_pounds(const sheet_fields& at) {
  double all = 0;
  for (int n = std::max(at.lines(), at.quantity.lines()); n; --n) all += pounds_on(at, n);
  return all;
}

void add_up_loads(const sheet_block& m) {
  const auto put = [](field f, amount sum) {
    f.put(sum ? pounds_text(static_cast<double>(sum) / quantity_one) : "");
  };
  put(m.load.gross_sum, sum_of(m.load.gross));
  put(m.load.tare_sum, sum_of(m.load.tare));
  put(m.load.net_sum, sum_of(m.load.net));
  if (m.screen->mode == receiving) put(m.charge.total, clean_pounds(m));
}

// What all loads have lost together is another part without one of them, or with one more.
void line_of_loads_changes(sheet_block& m) { m.docks_again = m.undocked_share; }

void renew_loads(sheet_block& m) {
  if (m.docks_again) clean_loads(m);
  m.docks_again = false;
  add_up_loads(m);
}

void clean_load(const sheet_block& m, int line) {
  const bool is_docked_itself = m.undocked_share && is_docked(m);
  put_clean(m, line,
            is_docked_itself ? docked_weight(m, line)
                             : static_cast<double>(m.load.net.quantity(line)) * share_left(m));
}

// The percentage that was told for all holds again when the last moisture or dirt has gone.
void clean_loads(sheet_block& m) {
  if (m.undocked_share && is_docked(m)) {
    dock_loads(m);
  } else {
    if (m.undocked_share == static_cast<amount>(whole))  // nobody had told any
      for (const field f : {m.at.clean_out, m.at.yield}) f.put("");
    else if (m.undocked_share)
      put_share_left(m, m.undocked_share);
    m.undocked_share = 0;
    clean_by_percentage(m);
  }
  add_up_loads(m);
}

// On an older sheet moisture and dirt count if its percentage came of them. What was told before them nobody
// knows any more.
void keep_docking(sheet_block& m) {
  m.undocked_share = number_in(m.working_record, process::text::undocked_share);
  m.undocked_before = number_in(m.working_record, process::text::undocked_before);
  if (m.undocked_share || m.undocked_before) return;
  constexpr double last_digit = 0.0001;  // of older sheets
  const bool counts = m.screen->mode == receiving && is_docked(m) &&
                      std::abs(share_left(m) - static_cast<double>(docked_share(m)) / whole) < last_digit;
  m.undocked_share = counts ? static_cast<amount>(whole) : 0;
}

int weight_field() {
  sheet_block& m = current_sheet();
  const int line = current_pws()->curline;
  if (!m.screen || is_abandoned()) return 0;
  if (m.at.date.is_current()) {  // loads came on the day of the sheet, until another one was told
    for (int n = was_edited() && may_change(m) ? m.load.date.lines() : 0; n; --n)
      if (m.load.date.text(n) == current_pws()->before_text) m.load.date.put(m.at.date.text(), n);
    return 0;
  }
  if (m.load.date.is_current()) {
    if (proposal_typed() && may_change(m)) m.load.date.put(m.today_text, line);
    if (!was_edited() || !may_change(m)) return 0;
    offer_date(m, line);
    correct_repeated(m, m.load.date, line);
    return 0;
  }
  if (!was_edited() || !may_change(m)) return 0;
  tidy_seed_quantity({current_pws()->curprompt}, line);
  forget_typed(m.to.quantity, line);
  if (!m.load.moisture.is_current() && !m.load.dockage.is_current()) {
    continue_load(m, line);
    balance_weights(m, line);
    put_clean(m, line, static_cast<double>(m.load.net.quantity(line)) * share_left(m));
  }
  const bool tells_loss = m.load.moisture.is_current() || m.load.dockage.is_current();
  if (tells_loss && !m.undocked_share && is_docked(m)) m.undocked_share = std::llround(share_left(m) * whole);
  if (tells_loss || m.undocked_share)
    clean_loads(m);
  else
    add_up_loads(m);
  return 0;
}

int clean_out_field() {
  sheet_block& m = current_sheet();
  if (!m.screen || !was_edited() || !may_change(m)) return 0;
  const field typed = m.at.yield.is_current() ? m.at.yield : m.at.clean_out;
  (m.at.yield.is_current() ? m.at.clean_out : m.at.yield).put("");  // it may be what loads have lost
  // Once it is deleted, moisture and dirt count again, and behind them what was told before them.
  const amount before = m.undocked_share ? 0 : m.undocked_before;
  if (!typed.empty() && m.undocked_share) m.undocked_before = m.undocked_share;
  m.undocked_share = !typed.empty() || !is_docked(m) ? 0 : before ? before : static_cast<amount>(whole);
  clean_loads(m);
  return 0;
}

// A sample of a packet that was filled: too much or too little in it?
int sample_field() {
  sheet_block& m = current_sheet();
  const amount weighed = m.work.sample.number();
  if (!m.screen || !was_edited() || !may_change(m) || !weighed) return 0;
  // In the unit of the packet itself; small ones are weighed in grams.
  const std::string typed = m.to.unit.text(1), package = m.to.package.text(1);
  const std::string unit = is_packed(typed) ? ParseHowpak(package).unit : typed;
  const bool in_grams = unit.empty() || unit.starts_with('M');
  double expected = 1;
  if (!to_uomf(&expected, {"U", package}, {in_grams ? "G" : unit}, m.to.goods(1))) return 0;
  const double too_much = 100 - expected * quantity_one * 100 / static_cast<double>(weighed);
  if (too_much > 10) show_alert(alert::refusal, "Sample weight is too high");
  if (too_much < -10) show_alert(alert::refusal, "Sample weight is too low");
  return 0;
}

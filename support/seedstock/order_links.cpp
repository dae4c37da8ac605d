#include "order_links.h"

#include <cmath>
#include <map>
#include <numeric>
#include <utility>
#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "dataset/dataset.h"
#include "grkit/packages.h"
#include "grkit/prices.h"
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "tables/sales_contract.h"
#include "tables/seed_invoice.h"
#include "tables/seed_order.h"
#include "tables/seed_purchase_order.h"
#include "tables/tj.h"
#include "tables/variety.h"

using text = seed_order::text;
using value = seed_order::value;

int numbered_line_of(const record_buffer* order, int number) {
  const int lines = occ_count(order, text::line_number);
  for (int n = 1; n <= lines; ++n)
    if (std::atoi(occ_text(order, text::line_number, n)) == number) return n;
  return 0;
}

static double pure_share_of(const record_buffer* order, int n) {
  const double share = num_text_to_double(occ_text(order, text::pls_share, n)) / quantity_one;
  return occ_value(order, value::lot, n) ? share : 0;
}

static bool is_for_pure(const record_buffer* order, int n) {
  return !text_in(order, text::is_pls, n).empty() && !is_by_area(text_in(order, text::unit, n));
}

bool is_open_in_pure(const record_buffer* order, int n) {
  return is_for_pure(order, n) && pure_share_of(order, n) == 0;
}

bool has_rest(const record_buffer* order) {
  for (int n = occ_count_values(order, value::variety); n; --n) {
    const std::string open = text_in(order, text::open, n);
    if (occ_value(order, value::variety, n) && !is_called_off(order, n) &&
        (open.empty() || num_text_to_double(open.c_str()) > 0))
      return true;
  }
  return false;
}

namespace {

int table_of(int db, table_slot table) {
  return get_global_record()->tables[table][db ? db : current_database()].number;
}

// The newest comes first. Where nothing changes the record isn't even locked: somebody may be editing it.
bool put_listed(int db, const document_list& where, mlDMA document, bool is_listed) {
  const record_ptr seen(rcred(db, where.record));
  if (!seen || (occ_locate_value(seen.get(), where.field, document) != 0) == is_listed) return true;
  const record_ptr r(rcredlf(db, where.record, table_of(db, where.table)));
  if (!r) return false;
  if (is_listed) {
    occ_insert_value(r.get(), where.field, 1, document);
  } else {
    while (const int at = occ_locate_value(r.get(), where.field, document))
      occ_delete_value(r.get(), where.field, at);
  }
  return rcwrt(db, r.get());
}

bool relist(int db, mlDMA document, const std::set<document_list>& before,
            const std::set<document_list>& after) {
  for (const document_list& where : before)
    if (!after.contains(where) && !put_listed(db, where, document, false)) return false;
  return std::ranges::all_of(
      after, [&](const document_list& where) { return put_listed(db, where, document, true); });
}

// Sources ---------------------------------------------------------------------------------------------------

bool is_quotation(const record_buffer* order) {
  return list_shares_item(occ_text(order, text::status, 1), "5,A");
}
bool draws(const record_buffer* order) {
  return order && !is_quotation(order) && !list_shares_item(occ_text(order, text::status, 1), "0");
}

matched_line line_in(const record_buffer* order, int n) {
  const std::string open = text_in(order, text::open, n);
  return {occ_value(order, value::variety, n),
          occ_value(order, value::lot, n),
          open.empty() ? 1 : num_text_to_double(open.c_str()),
          {text_in(order, text::unit, n)},
          text_in(order, text::package, n),
          text_in(order, text::description, n),
          text_in(order, text::ship_date, n),
          std::atoi(occ_text(order, text::line_number, n)),
          is_called_off(order, n),
          is_open_in_pure(order, n),
          pure_share_of(order, n),
          is_for_pure(order, n)};
}

int lines_in(const record_buffer* order) {
  return std::max(occ_count_values(order, value::variety), occ_count(order, text::description));
}

// Line n as far as it matters for what it draws.
std::string drawing_of(const record_buffer* order, int n) {
  std::string all = std::to_string(occ_value(order, value::source, n)) + "|" +
                    std::to_string(occ_value(order, value::variety, n)) + "|" +
                    std::to_string(occ_value(order, value::lot, n));
  for (const int field : {text::open, text::unit, text::package, text::source_line, text::line_codes})
    all += "|" + text_in(order, field, n);
  return all;
}

bool is_closed_contract(const record_buffer* source) {
  const char* const status = occ_text(source, text::status, 1);
  return list_shares_item(status, "1") && list_shares_item(status, "3");
}

struct drawing {
  int db;
  mlDMA order;
  match_rules rules;
  bool is_trial;
  std::map<mlDMA, record_ptr> sources = {};  // with their locks
  std::map<mlDMA, std::set<document_list>> listed = {};
  const shipment* shipped = nullptr;  // the document is an invoice
  std::set<mlDMA> closed_by_hand = {};  // sources that had a rest all the same
  // The lines that the stored version has drawn from, by their numbers, also if it was voided since. One that
  // was closed meanwhile still gives what the document turns out to have taken.
  std::set<std::pair<mlDMA, int>> drawn_before = {};
  std::map<std::pair<mlDMA, int>, double> open_when_read = {};  // of a source's closed lines
  // What an invoice has given back to lines of orders that are for another variety or lot by now: by the
  // former one, less what it has taken again.
  std::map<std::pair<mlDMA, int>, std::map<mlDMA, double>> back_as_former = {};

  record_buffer* source(mlDMA);
  void has_drawn(const record_buffer* document, int line);
  served return_parts(mlDMA source, const matched_line&, served);
  served give_back(mlDMA source, const matched_line&, served);
  void draw(record_buffer* now, int n, served before, double quantity);
  void settle_status(mlDMA source, bool is_drawn_from, bool was_drawn_from);
  void settle_ship_date(record_buffer* source, bool is_drawn_from);
  void note_former(const record_buffer* source, int line, const matched_line& seed, double quantity);
  void count_as_own(record_buffer* order, int line, mlDMA former, double quantity);
  bool follow_varieties();
  void follow_closed_lines();
  bool finish(const std::set<mlDMA>& still_drawn_from);
};

record_buffer* drawing::source(mlDMA address) {
  auto& r = sources[address];
  if (!r) {
    r.reset(is_trial ? rcredf(db, address, table_of(db, T_SEED_ORDER))
                     : rcredlf(db, address, table_of(db, T_SEED_ORDER)));
    if (!is_trial) listed[address] = lists_of(db, r.get(), true);
    if (r && is_closed_contract(r.get()) && has_rest(r.get())) closed_by_hand.insert(address);
    for (int n = draws(r.get()) ? occ_count_values(r.get(), value::source) : 0; n; --n)
      if (occ_value(r.get(), value::source, n) && is_called_off(r.get(), n))
        open_when_read[{address, n}] = line_in(r.get(), n).quantity;
  }
  return r.get();
}

void drawing::has_drawn(const record_buffer* document, int line) {
  const mlDMA from = occ_value(document, value::source, line);
  if (const int named = std::atoi(occ_text(document, text::source_line, line)))
    drawn_before.emplace(from, named);
  for (const serving& part : served_in(text_in(document, text::drawn, line)).by)
    drawn_before.emplace(from, part.number);
}

// How far a part and the rest of its line may differ though they are as much: each is rounded in its own
// unit.
double rounding_of(const serving& part, double in_unit_of_line) {
  constexpr double one = 1.0 / quantity_one;
  return part.quantity == in_unit_of_line ? one / 100
                                          : one * (1 + std::fabs(part.quantity / in_unit_of_line));
}

// Of the same seed, where both lots are known.
bool is_other_lot(const matched_line& now, const matched_line& before) {
  return now.variety == before.variety && now.lot && before.lot && now.lot != before.lot;
}

void drawing::note_former(const record_buffer* r, int n, const matched_line& seed, double quantity) {
  if (!shipped || !occ_value(r, value::source, n)) return;
  const matched_line now = line_in(r, n);
  if (now.variety == seed.variety && !is_other_lot(now, seed)) return;
  const mlDMA former = now.variety != seed.variety ? seed.variety : seed.lot;
  back_as_former[{head_of(r)->address, now.number}][former] += quantity;
}

// Leaves what isn't open any more. The parts that were taken last go back first, just as they were taken.
served drawing::return_parts(mlDMA from, const matched_line& line, served s) {
  record_buffer* const r = source(from);
  const auto line_of = [r](const serving& part) { return r ? numbered_line_of(r, part.number) : 0; };
  std::vector<double> sizes;  // in the line's unit
  for (serving part : s.by) {
    if (const int n = part.unit.unit.empty() ? line_of(part) : 0) part.unit = unit_of(line_in(r, n));
    sizes.push_back(exact_quantity_for(db, line, part));
  }
  const double share = s.quantity != 0 ? std::min(line.quantity / s.quantity, 1.0) : 1;
  double rest = share * std::accumulate(sizes.begin(), sizes.end(), 0.0);
  s.quantity -= s.quantity * share;
  for (std::size_t at = s.by.size(); at-- > 0;) {
    serving& part = s.by[at];
    if (sizes[at] == 0) continue;
    const double rounding = rounding_of(part, sizes[at]), wanted = part.quantity * rest / sizes[at];
    if (std::fabs(wanted) < rounding) break;
    const bool is_whole = rest / sizes[at] > 0 && std::fabs(wanted) > std::fabs(part.quantity) - rounding;
    const double returned = is_whole ? part.quantity : std::round(wanted * quantity_one) / quantity_one;
    rest = is_whole ? rest - sizes[at] : 0;
    part.quantity -= returned;
    const int n = line_of(part);
    if (!n) continue;
    const double left = num_text_to_double(occ_text(r, text::open, n)),
                 more = quantity_for(db, line_in(r, n), {part.number, returned, part.unit, part.is_pure});
    const bool is_for_one = text_in(r, text::ordered, n).empty() && left + more == 1;  // freight, say
    occ_put_text2(r, text::open, n, is_for_one ? "" : quantity_text(left + more).c_str());
    note_former(r, n, line, more);
  }
  return s;
}

// Another seed may have been typed over the line when a part was shipped. What is open is of the line's own.
served drawing::give_back(mlDMA from, const matched_line& line, served s) {
  const record_buffer* const r = source(from);
  const auto others = std::stable_partition(s.by.begin(), s.by.end(), [&](const serving& part) {
    const int n = r ? numbered_line_of(r, part.number) : 0;
    return !n || same_specie(db, occ_value(r, value::variety, n), line.variety);
  });
  if (others == s.by.begin() || others == s.by.end() || std::fabs(line.quantity) >= std::fabs(s.quantity))
    return return_parts(from, line, s);
  served own{0, {s.by.begin(), others}};
  for (const serving& part : own.by) own.quantity += quantity_for(db, line, part);
  const double shipped = s.quantity - own.quantity;
  s.by.erase(s.by.begin(), others);
  own = return_parts(from, line, own);
  s.by.insert(s.by.begin(), own.by.begin(), own.by.end());
  s.quantity = shipped + own.quantity;
  return s;
}

// What a line draws in several steps is as much as if it drew that at once: each step was rounded. A source
// that is used up stays so.
void round_at_once(int db, const match_rules& rules, const served& before, const matched_line& wanted,
                   serving& part, matched_line& source) {
  if (source.quantity == 0) return;
  double drawn = part.quantity;
  for (const serving& earlier : before.by) {
    const bool is_same = earlier.number == part.number && earlier.is_pure == part.is_pure &&
                         earlier.unit.unit == part.unit.unit && earlier.unit.package == part.unit.package;
    if (!is_same) return;
    drawn += earlier.quantity;
  }
  matched_line whole = wanted;
  whole.quantity += before.quantity;
  std::vector<matched_line> alone{source};
  alone[0].quantity = std::max(0.0, source.quantity) + drawn + 1;
  alone[0].rounding = 0;
  bool is_short = false;
  const std::vector<serving> at_once = match_line(db, alone, whole, rules, &is_short);
  const double lacks = at_once.size() == 1 ? at_once[0].quantity - drawn : 0;
  if (std::fabs(lacks) > (1.5 + static_cast<double>(before.by.size())) / quantity_one) return;
  part.quantity += lacks;
  source.quantity -= lacks;
}

void drawing::draw(record_buffer* now, int n, served all, double quantity) {
  if (!is_trial) occ_put_text2(now, text::drawn, n, text_of(all).c_str());
  record_buffer* const r = source(occ_value(now, value::source, n));
  matched_line wanted = line_in(now, n);
  wanted.quantity = quantity;
  if (!r || wanted.quantity == 0 || (!wanted.variety && wanted.description.empty())) return;
  wanted.number = std::atoi(occ_text(now, text::source_line, n));
  std::vector<matched_line> lines;
  for (int at = 1; at <= lines_in(r); ++at) {
    matched_line line = line_in(r, at);
    line.closed = line.closed && !drawn_before.contains({head_of(r)->address, line.number});
    line.documents = occ_count_values(r, value::followers) + n - 1;  // earlier lines count like those
    lines.push_back(line);
  }
  bool is_short = false;
  std::vector<serving> parts = match_line(db, lines, wanted, rules, &is_short);
  if (const auto from =
          std::ranges::find(lines, parts.size() == 1 ? parts[0].number : -1, &matched_line::number);
      !all.by.empty() && from != lines.end())
    round_at_once(db, rules, all, wanted, parts[0], *from);
  for (std::size_t at = 0; at < lines.size(); ++at)
    for (const serving& part : parts)
      if (part.number == lines[at].number) {
        occ_put_text2(r, text::open, static_cast<int>(at) + 1, quantity_text(lines[at].quantity).c_str());
        note_former(r, static_cast<int>(at) + 1, wanted, -part.quantity);
      }
  if (is_trial) return;
  all.quantity += wanted.quantity;
  all.by.insert(all.by.end(), parts.begin(), parts.end());
  occ_put_text2(now, text::drawn, n, text_of(all).c_str());
  if (!is_short) return;
  const seed_goods goods(wanted.lot ? wanted.lot : wanted.variety, db);
  const std::string what = "Quantity of " + goods.number();
  const bool is_order = std::ranges::any_of(sources, [now](const auto& s) { return s.second.get() == now; });
  if (shipped && !is_order)
    show_alert(alert::plain, (what + " on invoice greater than order").c_str());
  else
    show_alert(alert::plain, (what + " on order greater than contract").c_str());
}

// A contract (code 3) stays open while it has a quantity left; an order from which another one was made, or
// an invoice, doesn't, unless code 7 says so, or somebody has ordered more since. What somebody has closed
// with a rest, an invoice opens only when asked to. A quotation stays answered while some order follows it.
void drawing::settle_status(mlDMA address, bool is_drawn_from, bool was_drawn_from) {
  record_buffer* const source = sources[address].get();
  std::string status = text_in(source, text::status);
  const bool has_left = has_rest(source), keeps_closed = shipped && is_drawn_from && !shipped->reopens &&
                                                         closed_by_hand.contains(address);
  const bool is_open_again = was_drawn_from && !list_shares_item(status.c_str(), "1");
  const bool is_answered = list_shares_item(status.c_str(), "5") && occ_value(source, value::followers, 1),
             is_let_go = !is_drawn_from && !is_answered;
  const bool stays_open =
      !keeps_closed && (list_shares_item(status.c_str(), shipped ? "7,A" : "7") ||
                        (has_left && (list_shares_item(status.c_str(), "3") || is_let_go || is_open_again)));
  status.resize(status.size() + 3);
  if (stays_open) {
    list_remove_items(status.data(), "1");
  } else if (list_add_item(status.data(), static_cast<int>(status.size()) - 1, "1")) {
    if (has_left && !shipped) show_alert(alert::plain, "This order is closed, but still has quantities");
  }
  occ_put_text2(source, text::status, 1, status.c_str());
  if (shipped) settle_ship_date(source, is_drawn_from);
}

// An order without a ship date has that of its first invoice, as long as this ships it, and then that of the
// next one.
void drawing::settle_ship_date(record_buffer* source, bool is_drawn_from) {
  const mlDMA dated_by = occ_value(source, value::dated_by, 1);
  const bool has_date = fixed_int(source, seed_order::fixed::ship_date_first);
  if (dated_by != order && (has_date || !is_drawn_from)) return;
  std::int64_t day = is_drawn_from ? shipped->day : 0;
  mlDMA invoice = is_drawn_from ? order : 0;
  for (int n = 1; !invoice && n <= occ_count_values(source, value::followers); ++n) {
    const record_ptr r(rcred(db, occ_value(source, value::followers, n)));
    if (!r || head_of(r.get())->file != table_of(db, T_SEED_INVOICE)) continue;
    day = fixed_int(r.get(), seed_invoice::fixed::ship_date);
    if (!day) {
      const record_ptr journal(rcred(db, occ_value(r.get(), seed_invoice::value::journal, 1)));
      day = fixed_int(journal.get(), tj::fixed::date);
    }
    invoice = head_of(r.get())->address;
  }
  put_fixed_int(source, seed_order::fixed::ship_date_first, day);
  occ_put_value(source, value::dated_by, 1, invoice);
}

// An order's line got its right variety or lot, `former` is the wrong one, before the invoice did. The
// contract behind the order still counts what was shipped as the wrong one, until that comes back.
void drawing::count_as_own(record_buffer* r, int n, mlDMA former, double quantity) {
  const mlDMA from = occ_value(r, value::source, n);
  const record_buffer* const contract = source(from);
  served left = served_in(text_in(r, text::drawn, n));
  const auto own = std::stable_partition(left.by.begin(), left.by.end(), [&](const serving& part) {
    const int at = numbered_line_of(contract, part.number);
    return at && (occ_value(contract, value::variety, at) == former ||
                  occ_value(contract, value::lot, at) == former);
  });
  served wrong{left.quantity, {left.by.begin(), own}};
  if (wrong.by.empty()) return;
  left.by.erase(left.by.begin(), own);
  matched_line line = line_in(r, n);
  for (const serving& part : left.by) wrong.quantity -= quantity_for(db, line, part);
  has_drawn(r, n);
  line.variety = former;
  line.lot = 0;
  line.quantity = quantity;
  const served kept = return_parts(from, line, wrong);
  const double returned = wrong.quantity - kept.quantity;
  left.quantity -= returned;
  left.by.insert(left.by.begin(), kept.by.begin(), kept.by.end());
  draw(r, n, left, returned);
}

// False: somebody is working on such a contract.
bool drawing::follow_varieties() {
  // Nobody is asked any more whether another variety of the specie will do.
  const auto any_of_specie = [](auto...) { return !setting_is_on("NOSPECIEMATCH"); };
  const match_rules asked = std::exchange(rules, {any_of_specie});
  for (const auto& [line, quantities] : std::exchange(back_as_former, {})) {
    record_buffer* const r = sources[line.first].get();
    const int n = numbered_line_of(r, line.second);
    for (const auto& [former, quantity] : quantities) {
      if (quantity <= 0 || text_in(r, text::drawn, n).empty()) continue;
      if (!source(occ_value(r, value::source, n))) return false;
      count_as_own(r, n, former, quantity);
    }
  }
  rules = asked;
  return true;
}

// An order's closed line has drawn what was delivered of it, and no rest. When a document turns out to have
// taken more of that, or less, the contract behind the order follows.
void drawing::follow_closed_lines() {
  while (!open_when_read.empty()) {
    const auto [line, open] = *open_when_read.begin();
    open_when_read.erase(open_when_read.begin());
    record_buffer* const r = sources[line.first].get();
    const int n = line.second;
    matched_line closed = line_in(r, n);
    const double taken_more = open - closed.quantity;
    const served drawn = served_in(text_in(r, text::drawn, n));
    if (taken_more == 0) continue;
    has_drawn(r, n);
    if (taken_more > 0) {
      draw(r, n, drawn, taken_more);
    } else {
      closed.quantity = -taken_more;
      const served left = give_back(occ_value(r, value::source, n), closed, drawn);
      occ_put_text2(r, text::drawn, n, text_of(left).c_str());
    }
  }
}

bool drawing::finish(const std::set<mlDMA>& still_drawn_from) {
  if (!follow_varieties()) return false;
  follow_closed_lines();
  for (auto& [address, r] : sources) {
    if (!r) continue;
    const bool is_drawn_from = still_drawn_from.contains(address);
    const int follows = occ_locate_value(r.get(), value::followers, order);
    if (is_drawn_from && !follows)
      occ_put_value(r.get(), value::followers, occ_count_values(r.get(), value::followers) + 1, order);
    if (!is_drawn_from && follows) occ_delete_value(r.get(), value::followers, follows);
    // One behind an order that is shipped stays as closed as that order has left it, but for contracts.
    if (is_drawn_from || follows || list_shares_item(occ_text(r.get(), text::status, 1), "3"))
      settle_status(address, is_drawn_from, follows);
    if (!relist(db, address, listed[address], lists_of(db, r.get(), false)) || !rcwrt(db, r.get()))
      return false;
  }
  return true;
}

// The lines of the new version that go on from a stored one, with that. Lines know each other by their
// number.
std::map<int, int> continued_lines(const record_buffer* stored, const record_buffer* now) {
  std::map<int, int> numbered, continued;
  for (int n = stored && now ? occ_count(stored, text::line_number) : 0; n; --n)
    numbered[std::atoi(occ_text(stored, text::line_number, n))] = n;
  numbered.erase(0);
  for (int n = numbered.empty() ? 0 : occ_count(now, text::line_number); n; --n)
    if (const auto at = numbered.find(std::atoi(occ_text(now, text::line_number, n))); at != numbered.end())
      continued[n] = at->second;
  return continued;
}

// What stays taken is told in the unit of the line, which may be sold by another one from now on. Another
// seed that was typed over it is as many of that: bags of corn don't become bags of soybeans.
served in_unit_of(const matched_line& now, const matched_line& before, served s, int db) {
  if (s.quantity != 0 && same_specie(db, now.variety, before.variety))
    to_uomf(&s.quantity, unit_of(before), unit_of(now), {now.lot ? now.lot : now.variety, db});
  return s;
}

// What invoices and other orders have of a line, in its unit. `lot`: only what they have of that; 0: all.
double taken_from(int db, const record_buffer* order, const matched_line& line, mlDMA lot = 0) {
  double all = 0;
  for (int n = occ_count_values(order, value::followers); n; --n) {
    const record_ptr r(rcred(db, occ_value(order, value::followers, n)));
    if (!r) continue;
    const bool is_order = head_of(r.get())->file == table_of(db, T_SEED_ORDER);
    if (!is_order && head_of(r.get())->file != table_of(db, T_SEED_INVOICE)) continue;
    const int links = is_order ? value::source : seed_invoice::value::order,
              taken = is_order ? text::drawn : seed_invoice::text::taken,
              lots = is_order ? value::lot : seed_invoice::value::lot;
    for (int at = occ_count_values(r.get(), links); at; --at)
      if (occ_value(r.get(), links, at) == head_of(order)->address &&
          (!lot || occ_value(r.get(), lots, at) == lot))
        for (const serving& part : served_in(text_in(r.get(), taken, at)).by)
          if (part.number == line.number) all += exact_quantity_for(db, line, part);
  }
  return std::round(all * quantity_one) / quantity_one;
}

// What the stored version has drawn goes back, and the new one draws. One of the two may be missing.
struct redrawing {
  redrawing(drawing&, const record_buffer* stored, record_buffer* now, const line_quantities& shipped);
  void count_right_lots();
  void give_back();
  void pass_shipped_on();
  std::set<mlDMA> draw();  // gives the orders from which it draws

  drawing& d;
  const record_buffer* stored;
  record_buffer* now;
  const bool drew = draws(stored), draws_now = draws(now);
  const int lines = now ? occ_count_values(now, value::source) : 0;
  std::map<int, int> former;             // of lines that go on
  std::map<int, int> corrected;          // of those that have another source now
  std::set<int> kept;                    // stored lines that stay as they were
  std::map<int, served> left;            // of stored lines: what stays taken
  std::map<int, double> shipped_before;  // of corrected lines, and of those that were told so
  std::map<int, double> as_right_lot;    // of stored lines: shipped as the lot that the line has only now
};

redrawing::redrawing(drawing& all, const record_buffer* filed, record_buffer* after,
                     const line_quantities& shipped)
    : d(all), stored(filed), now(after), shipped_before(shipped) {
  for (const auto& [n, before] : continued_lines(stored, now)) {
    const mlDMA was = occ_value(stored, value::source, before), is = occ_value(now, value::source, n);
    if (was != is) {
      if (draws_now) corrected[n] = before;
      continue;
    }
    former[n] = before;
    if (drew && draws_now && drawing_of(stored, before) == drawing_of(now, n)) kept.insert(before);
  }
}

// An order's line gets the lot that its invoices have shipped already. A contract may have a line for each
// lot: what was drawn from the wrong one's comes from the right one's.
void redrawing::count_right_lots() {
  if (d.shipped || !drew || !draws_now) return;
  for (const auto& [n, before] : former) {
    if (!occ_value(now, value::source, n) || kept.contains(before)) continue;
    const matched_line is = line_in(now, n), was = line_in(stored, before);
    if (!is_other_lot(is, was)) continue;
    as_right_lot[before] = taken_from(d.db, stored, was, is.lot);
    shipped_before[n] += in_unit_of(is, was, {as_right_lot[before]}, d.db).quantity * pure_factor(was, is);
  }
}

void redrawing::give_back() {
  for (int n = d.shipped && d.shipped->is_back ? lines : 0; n; --n) d.has_drawn(now, n);
  for (int n = 1; stored && n <= occ_count_values(stored, value::source); ++n) {
    const mlDMA from = occ_value(stored, value::source, n);
    if (!from) continue;
    left[n] = served_in(text_in(stored, text::drawn, n));
    d.has_drawn(stored, n);
    if (!drew || kept.contains(n)) continue;
    matched_line was = line_in(stored, n);
    if (was.closed) was.quantity = 0;  // its rest went back when it was closed
    was.quantity += as_right_lot[n];
    left[n] = d.give_back(from, was, left[n]);
  }
}

// What was delivered of a line counts for its new source.
void redrawing::pass_shipped_on() {
  for (const auto& [n, before] : corrected) {
    matched_line line = line_in(stored, before);
    served shipped = std::exchange(left[before], {});
    if (const mlDMA from = occ_value(stored, value::source, before)) {
      line.quantity = shipped.quantity;
      d.return_parts(from, line, shipped);
    } else if (!d.shipped) {
      shipped.quantity = taken_from(d.db, stored, line);
    }
    shipped_before[n] += in_unit_of(line_in(now, n), line, shipped, d.db).quantity;
  }
}

// What was shipped while the line had another source, or another variety, comes from this one as well.
std::set<mlDMA> redrawing::draw() {
  std::set<mlDMA> sources;
  for (int n = 1; n <= lines; ++n) {
    const mlDMA from = occ_value(now, value::source, n);
    if (!from) continue;
    const served before =
        former.contains(n) ? in_unit_of(line_in(now, n), line_in(stored, former[n]), left[former[n]], d.db)
                           : served{};
    if (draws_now) sources.insert(from);
    if (draws_now && !(former.contains(n) && kept.contains(former[n]))) {
      const matched_line line = line_in(now, n);
      d.draw(now, n, before, (line.closed ? 0 : line.quantity) + shipped_before[n]);
    } else if (!d.is_trial) {
      occ_put_text2(now, text::drawn, n, text_of(before).c_str());
    }
  }
  return sources;
}

bool redraw(drawing& d, const record_buffer* stored, record_buffer* now,
            const line_quantities& shipped = {}) {
  redrawing r(d, stored, now, shipped);
  r.count_right_lots();
  r.give_back();
  r.pass_shipped_on();
  const std::set<mlDMA> sources = r.draw();
  return d.is_trial || d.finish(sources);
}

std::string question_about(const record_buffer* wanted, const record_buffer* offered) {
  const auto name = [](const record_buffer* r) { return text_in(r, variety::text::variety_name); };
  return "Attempting to match sales order lines with sales contract.\xFEInsufficient {{c=blue}}" +
         name(wanted) + "{{c=}} found on order, but\xFESpecie {{c=blue}}" +
         text_in(offered, variety::text::specie) + " (" + name(offered) + "){{c=}} matches. Adjust it";
}
}

std::set<document_list> lists_of(int db, const record_buffer* document, bool closed_too) {
  std::set<document_list> all;
  if (!document) return all;
  for (const stock_role role : {stock_role::commits, stock_role::expected})
    for (const open_line& l : closed_too ? all_lines_of(document, role) : lines_of(document, role)) {
      const seed_goods goods(l.variety, db);
      if (!goods || goods.has_class("NDP,OSM")) continue;
      const bool commits = role == stock_role::commits;
      all.insert({head_of(goods.variety())->address, T_ITEM,
                  commits ? variety::value::orders : variety::value::purchase_orders});
      if (l.lot && commits) all.insert({l.lot, T_LOT, lot::value::orders});
    }
  return all;
}

bool relist_document(int db, mlDMA address, const record_buffer* stored, const record_buffer* now) {
  return relist(db, address, lists_of(db, stored, true), lists_of(db, now, false));
}

bool relist_documents_of(int db, mlDMA variety, mlDMA keeper) {
  std::set<mlDMA> documents;
  std::set<document_list> before;
  const record_ptr r(rcred(db, keeper));
  for (const int field : {variety::value::orders, variety::value::purchase_orders}) {
    before.insert({keeper, T_ITEM, field});
    for (int n = occ_count_values(r.get(), field); n; --n) documents.insert(occ_value(r.get(), field, n));
  }
  for (const company_index& lines :
       {company_index(db, T_SEED_ORDER, seed_order::table, seed_order::index::variety),
        company_index(db, T_BQ, seed_purchase_order::table, seed_purchase_order::index::variety)}) {
    index_cursor all(db, lines.handle);
    for (mlDMA at = all.is(variety).first(); at; at = all.next()) documents.insert(at);
  }
  return std::ranges::all_of(documents, [&](mlDMA address) {
    const record_ptr document(rcred(db, address));
    std::set<document_list> with_lots = before;
    for (const open_line& l : document ? all_lines_of(document.get(), stock_role::commits) : open_lines())
      if (l.lot) with_lots.insert({l.lot, T_LOT, lot::value::orders});
    return !document || relist(db, address, with_lots, lists_of(db, document.get()));
  });
}

double pure_factor(double share, const record_buffer* order, int line) {
  matched_line of_lot;
  of_lot.pure_share = share;
  return pure_factor(of_lot, line_in(order, line));
}

bool source_answers::accepts(const record_buffer* wanted, const record_buffer* offered) const {
  return accepted.contains({head_of(wanted)->address, head_of(offered)->address});
}

bool source_answers::ask(const record_buffer* wanted, const record_buffer* offered,
                         const std::string& question) {
  const std::pair pair{head_of(wanted)->address, head_of(offered)->address};
  if (accepted.contains(pair) || refused.contains(pair)) return accepted.contains(pair);
  const bool yes = ask_yes_no(message::caution, question.c_str()) == 1;
  (yes ? accepted : refused).insert(pair);
  return yes;
}

void ask_about_sources(int db, const record_buffer* stored, const record_buffer* now, source_answers& answers,
                       const line_quantities& shipped) {
  if (setting_is_on("NOSPECIEMATCH") || !now) return;
  const record_ptr trial(rctmp());
  rccpy(now, trial.get());
  drawing d{db, 0, {}, true};
  d.rules.accepts = [&](const record_buffer* wanted, const record_buffer* offered) {
    return answers.ask(wanted, offered, question_about(wanted, offered));
  };
  redraw(d, stored, trial.get(), shipped);
}

bool draw_from_sources(int db, mlDMA address, const record_buffer* stored, record_buffer* now,
                       const source_answers& answers, const line_quantities& shipped) {
  drawing d{db, address, {}, false};
  d.rules.accepts = [&](const record_buffer* wanted, const record_buffer* offered) {
    return answers.accepts(wanted, offered);
  };
  return redraw(d, stored, now, shipped);
}

// Another variety will do when it has the same name.
static bool same_name(const record_buffer* wanted, const record_buffer* offered) {
  return !text_compare_nocase(text_in(wanted, variety::text::variety_name).c_str(),
                              text_in(offered, variety::text::variety_name).c_str());
}

// Orders that have their ship date from an invoice that is of another day now.
static void take_orders_to_date(drawing& d, const record_buffer* invoice) {
  for (int n = invoice ? occ_count_values(invoice, value::source) : 0; n; --n) {
    const mlDMA address = occ_value(invoice, value::source, n);
    const record_ptr order(address ? rcred(d.db, address) : nullptr);
    if (order && occ_value(order.get(), value::dated_by, 1) == d.order &&
        fixed_int(order.get(), seed_order::fixed::ship_date_first) != d.shipped->day)
      d.source(address);
  }
}

bool ship_from_orders(int db, mlDMA invoice, const record_buffer* stored, record_buffer* now, const shipment& s) {
  drawing d{db, invoice, {same_name}, false};
  d.shipped = &s;
  take_orders_to_date(d, now);
  return redraw(d, stored, now);
}

record_ptr order_without(int db, mlDMA order, const record_buffer* stored) {
  const shipment none;
  drawing d{db, 0, {same_name}, true};
  d.shipped = &none;
  redraw(d, stored, nullptr);
  return std::move(d.sources[order]);
}

bool has_closed_rest(int db, const record_buffer* stored, const record_buffer* now) {
  const record_ptr trial(rctmp());
  rccpy(now, trial.get());
  const shipment none;
  drawing d{db, 0, {same_name}, true};
  d.shipped = &none;
  redraw(d, stored, trial.get());
  return std::ranges::any_of(d.closed_by_hand, [&](mlDMA order) {
    return has_rest(d.sources[order].get()) && !(stored && occ_locate_value(stored, value::source, order));
  });
}

std::vector<std::string> orders_served_since(int db, const record_buffer* now) {
  const record_ptr trial(rctmp());
  rccpy(now, trial.get());
  const shipment none;
  drawing d{db, 0, {same_name}, true};
  d.shipped = &none;
  redraw(d, nullptr, trial.get());
  std::vector<std::string> served;
  for (const auto& [address, order] : d.sources)
    if (order && gets_too_much(record_ptr(rcred(db, address)).get(), order.get(), text::ordered, text::open))
      served.push_back(text_in(order.get(), text::number));
  return served;
}

bool relist_in_sales_contracts(int db, mlDMA address, const record_buffer* stored, const record_buffer* now) {
  const auto contracts = [](const record_buffer* order) {
    std::set<document_list> all;
    for (int n = 1; order && n <= occ_count_values(order, value::sales_contracts); ++n)
      if (const mlDMA contract = occ_value(order, value::sales_contracts, n))
        all.insert({contract, T_SALES_CONTRACT, sales_contract::value::orders});
    return all;
  };
  return relist(db, address, contracts(stored), contracts(now));
}

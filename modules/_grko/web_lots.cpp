// Portals order by variety. Here their orders get lots, the oldest first.
#include <cmath>
#include <map>
#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "dataset/dataset.h"
#include "dealers.h"
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "grkit/prices.h"
#include "hidden.h"
#include "modules/seed_sales/orders.h"
#include "prompt_entry.h"
#include "rightskit/rightskit.h"
#include "seedstock/figures.h"
#include "tables/lot.h"
#include "tables/variety.h"
#include "web_invoice.h"

using text = seed_order::text;
using value = seed_order::value;

namespace {

constexpr double least = 0.00005;  // what four decimals can't tell

double decimal(amount q) { return static_cast<double>(q) / quantity_one; }
double stock(const seed_goods& lot) { return decimal(stock_of(lot)); }

std::vector<mlDMA> lots_of(const record_buffer* variety) {
  std::vector<mlDMA> lots;
  for (int n = 1; n <= occ_count_values(variety, variety::value::lots); ++n)
    lots.push_back(occ_value(variety, variety::value::lots, n));
  return lots;
}

std::uint16_t day_of(const seed_goods& lot, int entry) {
  return date_text_to_day(occ_text(lot.record(), lot::text::history_date, entry));
}

// Lots for a quantity of a variety --------------------------------------------------------------------------

struct lot_choice {
  std::vector<std::pair<mlDMA, double>> taken;  // in the unit that was asked for
  bool covers = false;
};

// Without codes in the setting every lot is for sale online; otherwise the lot's status must match
// them.
bool is_sold_online(const seed_goods& lot) {
  char codes[100] = "";
  get_setting(nullptr, -1, "ONLINELOTFLAG", codes, sizeof codes - 1);
  return !*codes || lot.has_status(codes);
}

// `promised`: of each lot, in its unit, what the same answer has chosen before.
lot_choice SelectLots(const record_buffer* variety, double wanted, const seed_unit& unit,
                      std::map<mlDMA, double>& promised) {
  // Takes the oldest lots in turn until the quantity is reached: 120 from lots with 100 and 50
  // gives 100 and 20. After ten lots it stops, and `covers` stays false if something is still
  // wanted.
  constexpr std::size_t most = 10;
  struct candidate {
    std::uint16_t day;
    mlDMA lot;
    double free, available;  // in the lot's unit, and in the one that was asked for
  };
  std::vector<candidate> all;
  for (const mlDMA address : lots_of(variety)) {
    const seed_goods lot(address, variety->database);
    if (!lot.is_lot() || !is_sold_online(lot) || stock(lot) <= 0) continue;
    // What earlier requests of the same answer were given is still in stock, so it is taken off
    // here. A lot not yet promised starts at 0 in the map.
    const double free = stock(lot) - get_lot_committedf(lot).committed - promised[address];
    double available = free;  // in whatever package
    const int newest = std::max(occ_count(lot.record(), lot::text::history_date), 1);
    // `least` is measured in the lot's unit, before the conversion. A lot whose unit can't be
    // converted is passed over.
    if (available > least && FromLotUOMf(&available, unit, lot))
      all.push_back({day_of(lot, newest), address, free, available});
  }
  std::ranges::stable_sort(all, {}, &candidate::day);
  lot_choice choice;
  for (const candidate& c : all) {
    if (wanted <= least || choice.taken.size() == most) break;
    const double taken = std::min(wanted, c.available);
    choice.taken.emplace_back(c.lot, taken);
    // Turned back into the lot's unit by proportion: of 50 free that make 2500 in the unit asked
    // for, 500 taken book 50 * 500 / 2500 = 10.
    promised[c.lot] += c.free * taken / c.available;
    wanted -= taken;
  }
  choice.covers = wanted <= least;
  return choice;
}

// The lines of a stored order -------------------------------------------------------------------------------

// Those of its fields that have an item for each line, as the order screen tells.
struct line_fields {
  // Copied whatever the screen shows. A field must come up once in these lists: repeat inserts an
  // item for each mention, and a second one would push the lines below out of step.
  std::vector<int> texts{text::package, text::drawn, text::pure_price, text::foreign_price, text::foreign_amount},
      values{value::variety, value::lot};

  explicit line_fields(const order_block& m) {
    const PWS* const task = current_pws();
    const auto group_of = [task](int prompt) {
      return task->entry(prompt) ? task->entry(prompt)->group_head : 0;
    };
    // The group of the prompt labelled IN is that of the lines; a field belongs to them if its
    // prompt has the same group head.
    const int lines = group_of(m.kind ? find_label("IN") : 0);
    for (std::size_t n = 0; n < m.kind->fields.size(); ++n) {
      const document_field& f = m.kind->fields[n];
      if (!m.prompts[n] || group_of(m.prompts[n]) != lines) continue;
      if (f.text) texts.push_back(f.text);
      if (f.links) values.push_back(f.links);
    }
    for (int part = 0; part < composite_account::parts - 1; ++part)
      values.push_back(value::line_account + part);
  }

  // The same line once more, at `to` below it. It has a number of its own, and has drawn nothing yet.
  void repeat(record_buffer* order, int line, int to) const {
    for (const int field : texts) {
      column c(order, field);
      if (c.lines() < line) continue;
      const bool is_own = field == text::line_number || field == text::drawn;
      const std::string copy = is_own ? "" : c[line];
      c.texts.resize(std::max(c.lines(), to - 1));
      c.texts.insert(c.texts.begin() + to - 1, copy);
      c.put_into(order, field);
    }
    for (const int field : values) {
      const int count = occ_count_values(order, field);
      if (count < line) continue;
      const mlDMA copy = occ_value(order, field, line);
      if (count < to)
        occ_put_value(order, field, to, copy);
      else
        occ_insert_value(order, field, to, copy);
    }
  }
};

// `line` stays right to the end, since later splits insert below it; `quantity` is what that line
// still lacks.
struct uncovered_line {
  mlDMA variety;
  int line;
  std::string quantity;
};

// "50LB BAG:WH1". A lot may lie in several.
struct lot_place {
  std::string place;
  double free;
};

// One run over the order. What it assigns is kept in the two maps, because the record is written
// at the very end and the stock can't show it before. Lots are given out through take, which books
// both maps.
struct web_order {
  record_buffer* order;
  mlDMA address;
  const line_fields& fields;
  std::map<mlDMA, double> assigned = {};                             // in the lot's unit
  std::map<std::pair<mlDMA, std::string>, double> assigned_at = {};  // likewise, by place
  std::vector<uncovered_line> uncovered = {};

  double available(const seed_goods& lot, mlDMA at) {
    return stock(lot) - assigned[at] - get_lot_committedf(lot, "", "", {address}).committed;
  }
  mlDMA choose_lot(const record_buffer* variety, int line);
  lot_place choose_place(const seed_goods& lot, mlDMA at, const std::string& package);
  double take(const seed_goods& lot, mlDMA at, int line);
  int split(int line, amount covered, amount rest);
  int cover(int line);
};

// Both tell the same size, however they are written.
bool is_packed_so(const seed_goods& lot, const std::string& package) {
  const std::string own = text_in(lot.record(), lot::text::package);
  if (package.empty() || same_package(own, package)) return true;
  // The texts differ, so the sizes decide: 50 fits 50, with the same unit or with one of them
  // missing. Without a size there is no match, or all unsized packages would fit each other.
  const package_words a = ParseHowpak(own), b = ParseHowpak(package);
  const double size = num_text_to_double(a.quantity.c_str());
  return size != 0 && size == num_text_to_double(b.quantity.c_str()) &&
         (a.unit == b.unit || a.unit.empty() || b.unit.empty());
}

// A lot that the line names already is left to it.
mlDMA web_order::choose_lot(const record_buffer* variety, int line) {
  constexpr char not_sold[] =
      "ATQ,BRE,CNS,CUS,DRM,FOU,GRD,HLD,IND,LOQ,NOW,NOX,PMT,PRD,REG,RJT,RTN,STK,STP,TRL,WHL";
  const std::string package = SeparateHowpak(text_in(order, text::package, line)).package;
  const mlDMA named = occ_value(order, value::lot, line);
  mlDMA chosen = 0;
  int oldest = INT_MAX;
  for (const mlDMA at : lots_of(variety)) {
    const seed_goods lot(at, order->database);
    // A barred status rules out even the lot that the line names, while the package test is waived
    // for that one.
    if (!lot.is_lot() || lot.has_status(not_sold) || (at != named && !is_packed_so(lot, package))) continue;
    // -1 comes before any day, which is unsigned, so the named lot wins while it has something
    // left.
    const int day = at == named ? -1 : day_of(lot, 1);
    if (day >= oldest || available(lot, at) <= least) continue;
    chosen = at;
    oldest = day;
  }
  return chosen;
}

// The first that has some left in such packages. Without one, all is taken from where the lot lies mainly.
lot_place web_order::choose_place(const seed_goods& lot, mlDMA at, const std::string& package) {
  for (const std::string& place : column(lot.record(), lot::text::place).texts) {
    // The place's stock less what this run has taken there; `assigned` alone would not tell which
    // place is used up.
    const double free = decimal(stock_at(lot.record(), place)) - assigned_at[{at, place}];
    const bool fits = package.empty() || same_package(SeparateHowpak(place).package, package);
    if (fits && free > least) return {place, free};
  }
  return {text_in(lot.record(), lot::text::place), available(lot, at)};
}

// Gives what it has covered of the line, in the line's unit.
double web_order::take(const seed_goods& lot, mlDMA at, int line) {
  const packing place = SeparateHowpak(text_in(order, text::package, line));
  const seed_unit unit{text_in(order, text::unit, line), place.package};
  const lot_place from = choose_place(lot, at, place.package);
  const double wanted = num_text_to_double(occ_text(order, text::open, line)),
               free = std::min(available(lot, at), from.free);
  double needed = wanted;
  // Left before anything is booked: without a conversion the line counts as not covered.
  if (!ToLotUOMf(&needed, unit, lot)) return 0;
  const double taken = std::min(needed, free);
  assigned[at] += taken;
  assigned_at[{at, from.place}] += taken;
  const packing lies = SeparateHowpak(from.place);
  if (!lies.location.empty()) {
    const std::string package = place.package.empty() ? lies.package : place.package;
    occ_put_text2(order, text::package, line, CombineHowpak(package, lies.location).c_str());
  }
  occ_put_value(order, value::lot, line, at);
  double covered = taken;
  // A full cover returns `wanted` itself, so that converting there and back can't leave a tiny
  // rest to be split off. Of 10 needed with 4 free, the 4 are converted back.
  return needed <= free + least ? wanted : FromLotUOMf(&covered, unit, lot) ? covered : 0;
}

// What the customer gets on top comes last. Each part has its own discounts below it. Without any, both cost
// together what the one line did: code "+". Gives the line of the rest.
int web_order::split(int line, amount covered, amount rest) {
  // With 100 ordered, 10 extra, 60 covered and a rest of 50, the second line gets all 10 extra and
  // 40 ordered, the first 60 and no extra. With 106 covered and a rest of 4, the second gets 4
  // extra and 0 ordered, and the first keeps 100 and 6.
  const amount ordered = quantity_of(occ_text(order, text::ordered, line)),
               extra = quantity_of(occ_text(order, text::pro, line)), late_extra = std::min(extra, rest),
               late = rest - late_extra, early_extra = extra - late_extra;
  const std::vector<int> discounts = discounts_in(order, line);
  const int second = (discounts.empty() ? line : discounts.back()) + 1;
  // Divides a discount's figure in the ratio of its line. The second part is what remains, so the
  // two add up to the old figure whatever the rounding; if the whole is 0, the first keeps all.
  const auto share = [&](int field, int first, int next, amount whole, amount early) {
    const amount all = quantity_of(occ_text(order, field, first)),
                 part = whole ? rounded_product(all, early, whole) : all;
    occ_put_text2(order, field, first, quantity_text(part).c_str());
    occ_put_text2(order, field, next, quantity_text(all - part).c_str());
  };
  fields.repeat(order, line, second);
  for (int next = second; const int discount : discounts) {
    fields.repeat(order, discount, ++next);
    share(text::open, discount, next, covered + rest, covered);
    share(text::ordered, discount, next, ordered, ordered - late);
  }
  for (const auto& [field, at, quantity] :
       {std::tuple{text::open, line, covered},
        {text::ordered, line, std::max(ordered - late, covered - early_extra)},
        {text::open, second, rest},
        {text::ordered, second, late}})
    occ_put_text2(order, field, at, quantity_text(quantity).c_str());
  if (extra) {
    occ_put_text2(order, text::pro, line, early_extra ? quantity_text(early_extra).c_str() : "");
    occ_put_text2(order, text::pro, second, quantity_text(late_extra).c_str());
  }
  char codes[200];
  text_copy_max(codes, occ_text(order, text::line_codes, line), sizeof codes - 1);
  if (discounts.empty())
    list_add_item(codes, sizeof codes - 1, "+");
  else
    list_remove_items(codes, "+");
  occ_put_text2(order, text::line_codes, second, codes);
  return second;
}

// Gives the last line that it has become.
int web_order::cover(int line) {
  const seed_goods variety(occ_value(order, value::variety, line), order->database);
  const std::string open = text_in(order, text::open, line);
  const amount wanted = quantity_of(open.empty() ? occ_text(order, text::ordered, line) : open.c_str());
  const bool needs_lot =
      variety && wanted > 0 && !variety.has_class("NSD,NDP,OSM") && !is_called_off(order, line);
  if (!needs_lot) return line;
  // take reads the quantity from the record, so it must be there first.
  occ_put_text2(order, text::open, line, quantity_text(wanted).c_str());
  // Kept now, because take may write a location into it.
  const std::string place = text_in(order, text::package, line);
  const mlDMA lot = choose_lot(variety.variety(), line);
  const amount covered =
      lot ? std::llround(take(seed_goods(lot, order->database), lot, line) * quantity_one) : 0;
  // Without a lot or a conversion the line is reported with all that it still wants, and nothing
  // more is tried for it.
  if (covered <= 0) {
    uncovered.push_back({occ_value(order, value::variety, line), line, quantity_text(wanted)});
    return line;
  }
  const amount rest = wanted - covered;
  if (rest <= 0) return line;
  const int second = split(line, covered, rest);
  occ_put_text2(order, text::package, second, place.c_str());  // not where the first lot lies
  // The lot may have more in another place. Naming it on the second line makes choose_lot prefer
  // it; otherwise 0 clears the name that was copied.
  const bool has_more = available(seed_goods(lot, order->database), lot) > least;  // elsewhere
  occ_put_value(order, value::lot, second, has_more ? lot : 0);
  // The rest is covered the same way, until a line is full or no lot is left for it.
  return cover(second);
}

bool assign_lots(int db, mlDMA address, const line_fields& fields, std::vector<uncovered_line>& uncovered) {
  const record_ptr stored = read_of(db, T_SEED_ORDER, address);
  record_ptr order = lock_of(db, T_SEED_ORDER, address);
  if (!order) return false;
  web_order web{order.get(), address, fields};
  // Goes on behind the last part, so that no part is covered twice. The count is read anew each
  // time because splits add lines.
  for (int line = 1; line <= occ_count_values(order.get(), value::variety); ++line) line = web.cover(line);
  // Replaced, not added to: a change that is run again must not report the lines of the first
  // attempt.
  uncovered = web.uncovered;
  number_lines(order.get(), order.get(), text::line_number, text::last_number,
               occ_count_values(order.get(), value::variety));
  return relist_document(db, address, stored.get(), order.get()) &&
         draw_from_sources(db, address, stored.get(), order.get(), {}) && rcwrtd(db, order);
}

}

// Each request is a variety with a quantity, a unit and a package; the answer has a line for each lot.
int web_add_lots() {
  record_buffer* const answer = current_pws()->work_record;
  const hidden_order screen;
  if (!screen) return 0;
  // Request and answer share one record, so the request is copied before that is cleared.
  const record_ptr asked(rctmp());
  rccpy(answer, asked.get());
  const int requests = std::max(occ_count_values(asked.get(), 1), occ_count(asked.get(), 1));
  // All figures are checked before the answer is cleared; one bad figure ends the call with 0.
  for (int n = 1; n <= requests; ++n)
    if (!is_figure(get::trimmed(text_in(asked.get(), 1, n)), n)) return 0;
  rcclr(answer);
  // Shared by all requests: if two ask 60 of one lot with 100 free, the second gets 40 of it.
  std::map<mlDMA, double> promised;
  int line = 0;
  for (int n = 1; n <= requests; ++n) {
    mlDMA address = occ_value(asked.get(), 1, n);
    if (!address)
      address = get::find_exact(T_ITEM, variety::index::number, get::upper(text_in(asked.get(), 4, n)));
    const record_ptr variety = read_of(current_database(), T_ITEM, address);
    if (!variety) continue;
    const std::string unit = get::upper(text_in(asked.get(), 2, n));
    const lot_choice choice =
        SelectLots(seed_goods(variety.get()).variety(), num_text_to_double(occ_text(asked.get(), 1, n)),
                   {unit.empty() ? "L" : unit, norm_package(text_in(asked.get(), 3, n))}, promised);
    for (const auto& [lot, quantity] : choice.taken) {
      occ_put_value(answer, 1, ++line, address);
      occ_put_text2(answer, 1, line,
                    quantity_text(static_cast<amount>(std::llround(quantity * quantity_one))).c_str());
      occ_put_value(answer, 2, line, lot);
    }
  }
  return 1;
}

int AddLotsToWebSalesorder() {
  constexpr int done = 0, is_short = 1, is_closed = 3, failed = 4;
  record_buffer* const answer = current_pws()->work_record;
  // Read first, since clearing the answer wipes the request.
  const mlDMA address = order_in_request(answer);
  hidden_order screen;
  rcclr(answer);
  if (!address || !screen || !screen.show(address, change::no)) return failed;
  const order_block& m = screen.block();
  if (list_shares_item(occ_text(m.working_record, text::status, 1), "0,1,5,A")) return is_closed;
  const int db = m.database;
  if (!user_has_right(area::sales, right_to::sales_orders, may::edit) || is_edited_elsewhere(db, address))
    return failed;
  const line_fields fields(m);
  std::vector<uncovered_line> uncovered;
  const paid_invoice invoice;
  // Lots and invoice stand or fall together. An order with uncovered lines is still stored, but
  // gets no invoice. It is read again because the invoice has to start from the lines as just
  // written.
  const bool written = all_or_nothing(db, [&] {
    return assign_lots(db, address, fields, uncovered) &&
           (!uncovered.empty() || invoice.file_for(read_of(db, T_SEED_ORDER, address).get()));
  });
  if (!written) return failed;
  int n = 0;
  for (const uncovered_line& u : uncovered) {
    // The second item pairs the quantity with the line of the order, which stands where an address
    // would.
    occ_put_text2(answer, 1, ++n, get::number_of(T_ITEM, u.variety).c_str());
    occ_put_value(answer, 1, n, u.variety);
    occ_put_text2(answer, 2, n, u.quantity.c_str());
    occ_put_value(answer, 2, n, static_cast<mlDMA>(u.line));
  }
  return uncovered.empty() ? done : is_short;
}

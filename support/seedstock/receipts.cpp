/*
 * Books the lines of a purchase document on the seed orders that they name, and takes them off
 * again when the document changes. A run compares the stored lines with the new ones, gives back
 * what changed or vanished, and then matches the changed lines with what is open; the text in
 * `taken` records which order lines served, so that this can be undone later. The orders touched
 * are held once in a shared map, so that lines of one document see each other's effect. finish
 * comes after the run and writes status, date and document list. Trials take the same course on
 * copies that aren't written.
 */
#include "receipts.h"

#include <cmath>
#include <map>
#include <set>
#include "alerts/alerts.h"
#include "dataset/dataset.h"
#include "get/common.h"
#include "grkit/packages.h"
#include "masters/links.h"
#include "order_links.h"
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "tables/process.h"
#include "tables/seed_purchase_order.h"
#include "tables/tj.h"
#include "tables/variety.h"

using text = seed_purchase_order::text;
using value = seed_purchase_order::value;

// Seed that is to go back is ordered below 0.
bool awaits_more(const record_buffer* order, int line) {
  const double open = num_text_to_double(occ_text(order, text::open, line));
  // The sign of what was ordered decides. With -50 ordered, an open -20 still waits and 0 doesn't;
  // with 50 ordered, an open -5 means that too much has come, and nothing is awaited.
  return num_text_to_double(occ_text(order, text::ordered, line)) < 0 ? open < 0 : open > 0;
}

// Code C ends a line whatever is still open on it, so the order can count as whole without the
// rest.
bool is_closed_line(const record_buffer* order, int line) {
  return list_shares_item(occ_text(order, text::line_codes, line), "C");
}

// Lines without a variety have no say, and an order that has no other lines isn't whole.
bool has_come_whole(const record_buffer* order) {
  int lines = 0;
  for (int n = occ_count_values(order, value::variety); n; --n) {
    if (!occ_value(order, value::variety, n)) continue;
    // An empty open quantity isn't 0: nothing is known to have come, so the line isn't done.
    const bool is_done = !text_in(order, text::open, n).empty() && !awaits_more(order, n);
    if (!is_done && !is_closed_line(order, n)) return false;
    ++lines;
  }
  return lines > 0;
}

// A price listed in the settings under the line's price code goes before the line's own cost. One
// that reads as 0 counts as not listed.
static amount price_in_contract(const record_buffer* contract, int line) {
  if (const std::string code = text_in(contract, text::price_code, line); !code.empty())
    if (const double listed = num_text_to_double(get::setting(("GROWERPRICE " + code).c_str(), -1).c_str());
        listed != 0)
      return std::llround(listed * quantity_one);
  return number_in(contract, text::unit_cost, line);
}

// Turns the contract's price, which is per its own unit and package, into one per `unit`. No
// quantity is passed, so the price alone is converted; without a way between the units there is no
// result.
std::optional<double> grower_price(const record_buffer* contract, int line, const seed_unit& unit,
                                   const seed_goods& goods) {
  const seed_unit per{text_in(contract, text::unit, line),
                      SeparateHowpak(text_in(contract, text::package, line)).package};
  double price = static_cast<double>(price_in_contract(contract, line)) / quantity_one;
  return to_uomf(nullptr, per, unit, goods, &price) ? std::optional(price) : std::nullopt;
}

namespace {

// `before` stays as it was read, and the changes go into `now`. was_whole is settled before the
// first change, as settle_status must know whether this run opened the order again.
struct named_order {
  record_ptr before, now;
  bool was_whole = false;
  bool is_named = false;  // by the new version
};

// Positions shift when lines are split or joined, but numbers stay. So servings keep the number,
// and the position is looked up anew after such a change. 0: there is no such line.
int line_numbered(const record_buffer* order, int number) {
  for (int n = occ_count(order, text::line_number); n; --n)
    if (std::atoi(occ_text(order, text::line_number, n)) == number) return n;
  return 0;
}

// An order has bulk. But what was ordered without a lot, whose fraction nobody knew, is pure live seed as it
// was typed, also when the lot that has come stands there by now.
bool awaits_pure_seed(const record_buffer* order, int n) {
  const bool has_bulk = occ_value(order, value::lot, n) && number_in(order, text::pls_share, n);
  return !has_bulk && !text_in(order, text::is_pls, n).empty() && !is_by_area(text_in(order, text::unit, n));
}

// The values go in by position, so they must follow the order of the fields in matched_line. The
// quantity is what is open, not what was ordered.
matched_line line_in(const record_buffer* order, int n) {
  return {occ_value(order, value::variety, n),
          occ_value(order, value::lot, n),
          num_text_to_double(occ_text(order, text::open, n)),
          {text_in(order, text::unit, n)},
          text_in(order, text::package, n),
          text_in(order, text::description, n),
          "",
          std::atoi(occ_text(order, text::line_number, n)),
          is_closed_line(order, n),
          awaits_pure_seed(order, n)};
}

// Another variety will do when it has the same name.
bool same_name(const record_buffer* wanted, const record_buffer* offered) {
  // Specie and name must both agree, regardless of case. This is the test when the caller gives no
  // `accepts` of its own.
  return !text_compare_nocase(text_in(wanted, variety::text::specie).c_str(),
                              text_in(offered, variety::text::specie).c_str()) &&
         !text_compare_nocase(text_in(wanted, variety::text::variety_name).c_str(),
                              text_in(offered, variety::text::variety_name).c_str());
}

// Compares what the line asks for and leaves out `taken`, which is the outcome: when this holds,
// run may copy the stored outcome to the new line.
bool is_same(const receipt_line& a, const receipt_line& b) {
  const matched_line &x = a.wanted, &y = b.wanted;
  return a.order == b.order && x.variety == y.variety && x.lot == y.lot && x.quantity == y.quantity &&
         x.unit.unit == y.unit.unit && x.place == y.place && x.description == y.description &&
         x.number == y.number;
}

// Lines that are split ------------------------------------------------------------------------------------

// What both parts of a line have in common, but for its lot.
constexpr int common_texts[] = {
    text::description, text::unit_cost, text::pure_cost, text::column_0,  text::column_1,  text::column_2,
    text::unit,        text::column_3,  text::is_pls,    text::package,   text::ship_date, text::line_date,
    text::years,       text::column_4,  text::column_5,  text::pls_share, text::column_6,  text::price_code,
    text::zone,        text::column_7,  text::column_8,  text::column_9,  text::column_10, text::column_11,
    text::column_12,   text::column_13, text::line_codes};
// The lot is missing here as the two parts differ in it. A field kept per line that is in none of
// these lists would not move along when a line is inserted or deleted, and would then stand beside
// the wrong line.
constexpr int common_links[] = {value::variety,       value::line_account,  value::line_centre,
                                value::line_centre_2, value::line_centre_3, value::line_centre_4,
                                value::line_job,      value::column_0_link, value::column_1_link,
                                value::column_2_link};
// Copied like the others so that the new line has its place in each list; split_off then puts the
// part's own figures and number over them. are_parts_of_one doesn't compare these.
constexpr int own_texts[] = {text::ordered, text::open, text::line_total, text::line_number,
                             text::lines_typed};

// Gives the number of the new line, which stands behind line n.
int split_off(record_buffer* r, int n, double quantity) {
  int last = std::atoi(occ_text(r, text::last_number, 1));  // a deleted line may have had it
  // The highest number in use may lie above the stored one, and a number given twice would lead
  // servings to the wrong line.
  for (int at = occ_count(r, text::line_number); at; --at)
    last = std::max(last, std::atoi(occ_text(r, text::line_number, at)));
  const auto copy_text = [&](int field) {
    // A list that ends before line n has nothing to copy and nothing behind it to shift.
    if (occ_count(r, field) >= n) occ_insert_after(r, field, n, text_in(r, field, n).c_str());
  };
  std::ranges::for_each(common_texts, copy_text);
  std::ranges::for_each(own_texts, copy_text);
  for (const int field : common_links)
    if (occ_count_values(r, field) >= n) occ_insert_value_after(r, field, n, occ_value(r, field, n));
  if (occ_count_values(r, value::lot) >= n) occ_insert_value_after(r, value::lot, n, 0);
  const double ordered = num_text_to_double(occ_text(r, text::ordered, n));
  // With 100 ordered and 40 come, line n keeps 60 and the new line has 40, with nothing open. The
  // open quantity of line n isn't touched, as take has already lowered it to 60.
  occ_put_text2(r, text::ordered, n, quantity_text(ordered - quantity).c_str());
  occ_put_text2(r, text::ordered, n + 1, quantity_text(quantity).c_str());
  occ_put_text2(r, text::open, n + 1, "0");
  occ_put_text2(r, text::line_number, n + 1, std::to_string(last + 1).c_str());
  if (const amount total = number_in(r, text::line_total, n); total && ordered != 0) {
    // The first line gets what is left after rounding, so both parts add up to the old total: 100
    // split 1 to 2 gives 33 and 67.
    const amount part = std::llround(static_cast<double>(total) * quantity / ordered);
    put_number_in(r, text::line_total, n, total - part);
    put_number_in(r, text::line_total, n + 1, part);
  }
  return last + 1;
}

// Unless somebody has changed one of them since.
bool are_parts_of_one(const record_buffer* r, int a, int b) {
  // undo_split has cleared the part's lot before it asks this. A line that has since got a lot
  // itself stays apart.
  return !occ_value(r, value::lot, a) && !occ_value(r, value::lot, b) &&
         std::ranges::all_of(common_texts, [&](int f) { return text_in(r, f, a) == text_in(r, f, b); }) &&
         std::ranges::all_of(common_links, [&](int f) { return occ_value(r, f, a) == occ_value(r, f, b); });
}

// The reverse of split_off: 60 and 40 ordered are 100 again, and open quantities and totals are
// added likewise. Lines behind the part move up by one, so positions found earlier no longer hold.
void join(record_buffer* r, int line, int part) {
  for (const int field : {text::ordered, text::open})
    occ_put_text2(r, field, line,
                  quantity_text(num_text_to_double(occ_text(r, field, line)) +
                                num_text_to_double(occ_text(r, field, part)))
                      .c_str());
  if (const amount total = number_in(r, text::line_total, part))
    put_number_in(r, text::line_total, line, number_in(r, text::line_total, line) + total);
  for (const int field : common_texts) occ_delete(r, field, part);
  for (const int field : own_texts) occ_delete(r, field, part);
  for (const int field : common_links) occ_delete_value(r, field, part);
  occ_delete_value(r, value::lot, part);
}

// The lot in which a line has come isn't the one that was ordered: when all of it goes back, the line is a
// part of the other one again.
void undo_split(record_buffer* r, const serving& part, mlDMA lot) {
  const int n = part.split_from ? line_numbered(r, part.number) : 0;
  const auto quantity = [&](int field) { return num_text_to_double(occ_text(r, field, n)); };
  // give_back must have raised the open quantity before this. With 40 ordered and 25 open,
  // something else has still come on the line and it keeps its lot. The test of n stands first
  // because the quantities are read at that position.
  if (!n || occ_value(r, value::lot, n) != lot || quantity(text::open) != quantity(text::ordered)) return;
  // The lot goes even if the lines can't be joined; the part then remains as a line that awaits
  // any lot.
  occ_put_value(r, value::lot, n, 0);
  const int whole = line_numbered(r, part.split_from);
  // When the rest of a line took the lot itself, split_from is its own number: `whole` is n, and
  // there is nothing to join.
  if (whole && whole != n && are_parts_of_one(r, whole, n)) join(r, whole, n);
}

// The state of one run over one document. For a trial the records are read by rcredf and finish
// isn't called, so the orders on file stay as they are.
struct receiving {
  const order_receipt& head;
  bool is_trial;
  std::map<mlDMA, named_order> orders = {};
  std::map<std::pair<mlDMA, int>, double> roundings = {};  // of each line of an order, by its number
  // Those that the stored version has served. One that was closed since is still served by what has come.
  std::set<std::pair<mlDMA, int>> served_before = {};

  named_order& order(mlDMA);
  bool is_still_served(const receipt_line&);
  void was_served(const receipt_line&);
  void give_back(const receipt_line&);
  void take(receipt_line&);
  void split(record_buffer* order, const matched_line&, std::vector<serving>&) const;
  void tell(const receipt_line&, const record_buffer* order, bool is_found) const;
  void run(const std::vector<receipt_line>& stored, std::vector<receipt_line>& now);
  // Status 1 stands although the order neither was nor is whole, so it doesn't come from its
  // lines: settle_status adds 1 for a whole order alone.
  bool leaves_closed_rest(const named_order& o) const {
    return !o.was_whole && !has_come_whole(o.now.get()) &&
           list_shares_item(occ_text(o.now.get(), text::status, 1), "1");
  }
  void settle_status(const named_order&) const;
  bool finish();
};

named_order& receiving::order(mlDMA address) {
  // The first call for an address reads the order, later ones give the same copy with the changes
  // so far. The reference stays valid while other orders are added, as a map doesn't move its
  // elements.
  const auto [at, is_new] = orders.try_emplace(address);
  named_order& o = at->second;
  if (!is_new) return o;
  const int table = get_global_record()->tables[T_BQ][head.db].number;
  o.before.reset(rcredf(head.db, address, table));
  // Without `before` the order is gone and is passed over. With `before` but no `now` it couldn't
  // be had for writing, and finish fails.
  if (o.before) o.now.reset((is_trial ? rcredf : rcredlf)(head.db, address, table));
  o.was_whole = o.now && has_come_whole(o.now.get());
  return o;
}

// A negative quantity takes from the line, and the open quantity may fall below 0 when more comes
// than was ordered.
void add_to_open(record_buffer* order, int line, double quantity) {
  const double open = num_text_to_double(occ_text(order, text::open, line));
  occ_put_text2(order, text::open, line, quantity_text(open + quantity).c_str());
}

// The order may have got the line that it lacked, or have lost the one that it had. A contract may turn out
// to be for clean seed, of which less has come.
bool receiving::is_still_served(const receipt_line& l) {
  const record_buffer* const r = order(l.order).now.get();
  // An order that is gone or a quantity of 0 leaves nothing to match again, so the stored outcome
  // is kept.
  if (!r || l.wanted.quantity == 0) return true;
  const served s = served_in(l.taken);
  // Compared as texts, so that differences too small to be written don't count. A line that
  // nothing has served is tried again.
  return !s.by.empty() && quantity_text(s.quantity) == quantity_text(l.wanted.quantity) &&
         std::ranges::all_of(s.by, [&](const serving& part) { return line_numbered(r, part.number); });
}

void receiving::was_served(const receipt_line& l) {
  served_before.emplace(l.order, l.wanted.number);
  // The line from which a part was split counts as served too, so what comes back or is changed
  // may still go there after it was closed.
  for (const serving& part : served_in(l.taken).by)
    for (const int number : {part.number, part.split_from}) served_before.emplace(l.order, number);
  // 0 stands for no number, as in split_from of a part that wasn't split. Left in, it would open
  // closed lines that have no number.
  served_before.erase({l.order, 0});
}

void receiving::give_back(const receipt_line& l) {
  record_buffer* const r = order(l.order).now.get();
  if (!r) return;
  const served given = served_in(l.taken);
  // The quantity is worked out for the line as it stands now, not as it was when the seed came.
  for (const serving& part : given.by)
    if (const int n = line_numbered(r, part.number))
      add_to_open(r, n, quantity_for(head.db, line_in(r, n), part));
  // A loop of its own, after everything is open again: undo_split compares open with ordered, and
  // a joined line's number is gone, so a later serving of it would find no line.
  for (const serving& part : given.by) undo_split(r, part, l.wanted.lot);
}

void receiving::tell(const receipt_line& l, const record_buffer* order, bool is_found) const {
  const seed_goods goods(l.wanted.variety, head.db);
  const std::string number = text_in(order, text::number);
  if (!goods) {
    // Without a readable variety there is no name to tell, and a line that wasn't found either is
    // passed over in silence.
    if (is_found)
      show_alert(alert::plain, ("Quantity of \non invoice greater than on order " + number).c_str());
    return;
  }
  const record_buffer* const v = goods.record();
  std::string told = (is_found ? "Quantity of " : "") + text_in(v, variety::text::specie) + ", " +
                     text_in(v, variety::text::variety_name);
  if (l.wanted.lot)
    told += " (Lot: " + text_in(seed_goods(l.wanted.lot, head.db).record(), lot::text::number) + ")";
  told += (is_found ? "\non invoice greater than on order " : "\nnot found on order ") + number;
  show_alert(alert::plain, told.c_str());
}

// The part that has come in a lot becomes a line of its own, for which nothing is open.
void receiving::split(record_buffer* r, const matched_line& wanted, std::vector<serving>& parts) const {
  const seed_goods goods(wanted.variety, head.db);
  if (!wanted.lot || !setting_is_on("SPLITBQLINE", -1) || goods.has_class("NSD,NDP")) return;
  for (serving& part : parts) {
    const int n = line_numbered(r, part.number);
    // A line that already has a lot stays whole, and so does one from which seed goes back.
    if (!n || occ_value(r, value::lot, n) || part.quantity <= 0) continue;
    part.split_from = part.number;
    // take has already lowered the open quantity. If 60 of 100 came first, they became a line of
    // their own; when the other 40 come, nothing is open, and the old line takes the lot and keeps
    // its number.
    const bool is_rest = num_text_to_double(occ_text(r, text::open, n)) <= 0;
    if (!is_rest) part.number = split_off(r, n, part.quantity);
    occ_put_value(r, value::lot, is_rest ? n : n + 1, wanted.lot);
  }
}

void receiving::take(receipt_line& l) {
  // Cleared first, so that a line which can't be served doesn't keep an outcome from before.
  l.taken = "";
  named_order& o = order(l.order);
  record_buffer* const r = o.now.get();
  if (!r || l.wanted.quantity == 0 || (!l.wanted.variety && l.wanted.description.empty())) return;
  std::vector<matched_line> lines;
  // A line may have a description and no variety, so the longer of the two lists tells how many
  // there are.
  const int count = std::max(occ_count_values(r, value::variety), occ_count(r, text::description));
  for (int n = 1; n <= count; ++n) {
    matched_line line = line_in(r, n);
    // A closed line is still offered if the document was served by it before; else correcting that
    // document would lose its place on the order.
    line.closed = line.closed && !served_before.contains({l.order, line.number});
    line.documents = occ_count_values(r, value::purchases);
    line.rounding = roundings[{l.order, line.number}];
    lines.push_back(line);
  }
  bool is_short = false;
  std::vector<serving> parts =
      match_line(head.db, lines, l.wanted, {head.accepts ? head.accepts : same_name}, &is_short);
  // The lines are built anew for the next receipt line, so the roundings that match_line leaves in
  // them are carried over here.
  for (const matched_line& line : lines) roundings[{l.order, line.number}] = line.rounding;
  for (const serving& part : parts)
    if (const int n = line_numbered(r, part.number)) add_to_open(r, n, -part.quantity);
  // A trial needs the open quantities alone. It gives no messages, splits nothing and leaves
  // `taken` empty.
  if (is_trial) return;
  if (is_short && !head.is_silent) tell(l, r, !parts.empty());
  // Before the text is made: splitting changes the numbers in `parts`, and give_back must later
  // find the new lines.
  split(r, l.wanted, parts);
  l.taken = text_of({l.wanted.quantity, parts});
}

void receiving::run(const std::vector<receipt_line>& stored, std::vector<receipt_line>& now) {
  std::vector<const receipt_line*> former;
  for (const receipt_line& l : stored) {
    if (!l.order) continue;
    former.push_back(&l);
    was_served(l);
  }
  // Seed that goes back may return to a closed line that the new version names, though no stored
  // version was served by it.
  if (head.is_back) std::ranges::for_each(now, [this](const receipt_line& l) { was_served(l); });
  std::vector<receipt_line*> changed;
  for (receipt_line& l : now) {
    if (!l.order) continue;
    order(l.order).is_named = true;
    const auto same = std::ranges::find_if(former, [&](const receipt_line* s) { return is_same(*s, l); });
    // A stored line is used up by the new line that it matches, so two equal lines need two stored
    // ones. One that is no longer served stays in `former` and is given back below.
    if (same == former.end() || !is_still_served(**same)) {
      changed.push_back(&l);
    } else {
      l.taken = (*same)->taken;
      former.erase(same);
    }
  }
  // Everything is given back before anything is taken. If 40 of 100 become 50, the open 60 rises
  // to 100 and then falls to 50; the other way round, a raise beyond the open quantity would seem
  // too much.
  for (const receipt_line* l : former) give_back(*l);
  for (receipt_line* l : changed) take(*l);
}

void receiving::settle_status(const named_order& o) const {
  record_buffer* const r = o.now.get();
  std::string status = text_in(r, text::status);
  // The list functions work in place, so the text gets room for one more code. Storing it by c_str
  // drops the unused zeros at the end.
  status.resize(status.size() + 5);
  const int room = static_cast<int>(status.size()) - 1;
  if (has_come_whole(r)) {
    if (!head.is_credit && !list_shares_item(status.c_str(), "7")) list_add_item(status.data(), room, "1");
  } else if (o.was_whole) {
    // Taken away only if the order was whole before this run; a 1 that stood there for another
    // reason stays, unless the caller asks to reopen it.
    list_remove_items(status.data(), "1");
  } else if (head.reopens && leaves_closed_rest(o)) {
    list_remove_items(status.data(), "1");
    list_add_item(status.data(), room, "3");
  }
  occ_put_text2(r, text::status, 1, status.c_str());
}

// Of the purchases and receivers in its list. A purchase has its date in its journal record.
std::uint16_t last_receipt_of(int db, const record_buffer* order) {
  std::int64_t last = 0;
  for (int n = occ_count_values(order, value::purchases); n; --n) {
    const record_ptr r(rcred(db, occ_value(order, value::purchases, n)));
    if (!r) continue;
    const bool is_sheet = head_of(r.get())->file == table_number(db, T_PROCESS);
    // A purchase names its journal in the first occurrence of its first link field. A document
    // that can't be read is passed over, and without any the day is 0.
    const record_ptr journal(is_sheet ? nullptr : rcred(db, occ_value(r.get(), 1, 1)));
    last = std::max(last, is_sheet ? fixed_int(r.get(), process::fixed::date)
                                   : fixed_int(journal.get(), tj::fixed::date));
  }
  return static_cast<std::uint16_t>(last);
}

bool receiving::finish() {
  for (const auto& [address, o] : orders) {
    if (!o.before) continue;  // deleted meanwhile
    record_buffer* const r = o.now.get();
    if (!r) return false;
    // Every mention goes, so that the document isn't listed twice and its former date doesn't
    // count among the others.
    while (const int listed = occ_locate_value(r, value::purchases, head.document))
      occ_delete_value(r, value::purchases, listed);
    const std::uint16_t others = last_receipt_of(head.db, r);  // this one isn't on file yet
    // An order that the new version no longer names falls back to the latest date of the remaining
    // documents.
    put_fixed_int(r, seed_purchase_order::fixed::last_receipt,
                  o.is_named ? std::max(others, head.day) : others);
    if (o.is_named) occ_insert_value(r, value::purchases, 1, head.document);
    settle_status(o);
    // The former order is handed over as well, as relist_document gets both states. The first
    // failure ends the loop with false.
    if (!relist_document(head.db, address, o.before.get(), r) || !rcwrt(head.db, r)) return false;
  }
  return true;
}

}

// `now` gets its `taken` texts here, which the caller must store with the document: they are what
// the next run gives back from.
bool receive_on_orders(const order_receipt& head, const std::vector<receipt_line>& stored,
                       std::vector<receipt_line>& now) {
  receiving all{head, false};
  all.run(stored, now);
  return all.finish();
}

bool misses_its_line(const record_buffer* order, const receipt_line& l) {
  // True when nothing served the line, or when its own line is there with the same variety and
  // some of it still went elsewhere. A part split from its own line is no miss: for number 3, a
  // serving by 7 with split_from 3 is right.
  const int own = l.wanted.number, n = line_numbered(order, own);
  const served s = served_in(l.taken);
  const bool is_there = n && l.wanted.variety && occ_value(order, value::variety, n) == l.wanted.variety;
  return l.wanted.quantity != 0 &&
         (s.by.empty() || (is_there && std::ranges::any_of(s.by, [own](const serving& part) {
                             return part.number != own && part.split_from != own;
                           })));
}

void receive_again(int db, record_buffer* order, const std::vector<receipt_line*>& lines) {
  const order_receipt head{.db = db, .document = 0, .is_silent = true};
  receiving all{head, false};
  for (const receipt_line* l : lines) {
    // The caller's record is put in the map, so order() finds it and reads nothing. The map owns
    // it for now, so the lines must name one order; with two, the same record would have two
    // owners.
    if (record_ptr& shared = all.orders[l->order].now; !shared) shared.reset(order);
    all.was_served(*l);
    all.give_back(*l);
  }
  for (receipt_line* l : lines) all.take(*l);
  // Gives the record back to the caller, who still owns it; otherwise it would be freed at the end
  // of this function.
  for (auto& [address, o] : all.orders) (void)o.now.release();
}

// The order as it would stand if these lines hadn't come, for the caller to look at. Nothing is
// written, and the result is empty when the order can't be read.
record_ptr order_without(int db, mlDMA order, const std::vector<receipt_line>& taken) {
  const order_receipt head{db, 0};
  receiving trial{head, true};
  record_ptr& without = trial.order(order).now;
  for (const receipt_line& l : taken)
    if (l.order == order) trial.give_back(l);
  return std::move(without);
}

// Tells whether the document would newly name an order that has status 1 and is still not whole.
// Orders which the stored version named don't count.
bool has_closed_rest(const order_receipt& head, const std::vector<receipt_line>& stored,
                     const std::vector<receipt_line>& now) {
  receiving trial{head, true};
  std::vector<receipt_line> lines = now;
  trial.run(stored, lines);
  return std::ranges::any_of(trial.orders, [&](const auto& one) {
    const bool was_named =
        std::ranges::any_of(stored, [&](const receipt_line& l) { return l.order == one.first; });
    return one.second.now && !was_named && trial.leaves_closed_rest(one.second);
  });
}

std::vector<std::string> orders_served_since(const order_receipt& head,
                                             const std::vector<receipt_line>& now) {
  receiving trial{head, true};
  std::vector<receipt_line> lines = now;
  // With no stored lines, the whole document is taken anew from the orders as they are on file,
  // and what that changes is then compared with `before`.
  trial.run({}, lines);
  std::vector<std::string> served;
  for (const auto& [address, o] : trial.orders)
    if (o.now && gets_too_much(o.before.get(), o.now.get(), text::ordered, text::open))
      served.push_back(text_in(o.now.get(), text::number));
  return served;
}

void try_to_receive(const order_receipt& head, const std::vector<receipt_line>& stored,
                    const std::vector<receipt_line>& now) {
  std::vector<receipt_line> lines = now;
  // Lines and orders are copies and are dropped. What the caller gets is what happens on the way,
  // as match_line is handed head.accepts.
  receiving{head, true}.run(stored, lines);
}

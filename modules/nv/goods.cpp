/*
 * Finds out which lines of a refiled invoice leave the stock as it is, and gives back what the
 * stored version took on the others. lines_of_refiled compares both versions line by line, in
 * goods, quantity, price, cost and account. serials_are_there and give_stock_back take a list of
 * staying lines and pass over those. Lines count from 1, so entry 0 of such a list stands for no
 * line. stored_version_stands decides beforehand whether the stored version has moved stock at
 * all; if it hasn't, nothing stays and nothing is given back.
 */
#include "goods.h"
#include <array>
#include <map>
#include <ranges>
#include <set>
#include <utility>
#include "alerts/alerts.h"
#include "modules/document/serial_numbers.h"
#include "modules/document/settling.h"
#include "modules/document/told_costs.h"
#include "modules/following/as_then.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/tj.h"

// Quantities are left out here; moves_same compares them itself.
bool sells_same(const stock_lines& before, const stock_lines& now, int line) {
  return std::ranges::all_of(
      std::array{nv::value::item, nv::value::serial, nv::value::lot, nv::value::location}, [&](int value) {
        return occ_value(before.invoice, value, line) == occ_value(now.invoice, value, line);
      });
}

// Another price changes nothing about the goods of a line, but where they cost a part of it or are counted by
// what they are sold for, or with a kit whose components are listed.
static bool moves_by_price(const stock_lines& lines, int line) {
  constexpr std::uint32_t kinds = inventory::kind::cost_is_percentage | inventory::kind::moved_by_amount;
  const int db = lines.invoice->database;
  const auto counts_amounts = [db](mlDMA mark) {
    const record_ptr r = read_of(db, T_AUX, mark);
    return r && fixed_int(r.get(), inventoryaux::fixed::flags) & inventoryaux::flags::by_amount;
  };
  // A line without a readable item counts as moved by its price. That is the cautious answer:
  // moves_same then lets the line stay only if its price is unchanged.
  const record_ptr item = read_of(db, T_ITEM, occ_value(lines.invoice, nv::value::item, line));
  return !item || is_kind(item, kinds) || role_of(lines.kits, lines.prices, line) != kit_role::none ||
         std::ranges::any_of(marks_of(lines, line).all(), counts_amounts);
}

// As many of the same goods, which cost what they did if nobody has typed another cost.
static bool moves_same(const stock_lines& before, const stock_lines& now, int line) {
  // An equal price settles the matter without reading the item. Otherwise both versions are asked,
  // since a line may have a role in a kit in just one of them.
  return before.of(line) == now.of(line) && sells_same(before, now, line) &&
         (before.prices[line] == now.prices[line] ||
          (!moves_by_price(before, line) && !moves_by_price(now, line)));
}

get::marks marks_of(const stock_lines& lines, int line) {
  const auto value = [&](int field) { return occ_value(lines.invoice, field, line); };
  return {value(nv::value::serial), value(nv::value::lot), value(nv::value::location)};
}

// At a typed cost, or no longer, or at another one.
static bool has_retyped_cost(const filing& f, const stock_lines& stored, const stock_lines& now,
                             const column& costs, int line) {
  // The shown cost is held against kept_cost, not against a stored unit cost: as long as it still
  // multiplies out to the posted amount, it doesn't count as retyped.
  const bool is_typed = now.has_typed_cost(line);
  const amount shown = costs.number(line);
  return is_typed != stored.has_typed_cost(line) || (is_typed && kept_cost(f, stored, line, shown) != shown);
}

// The components of an opened kit move on lines of their own.
static void add_goods(const stock_lines& lines, int line, std::set<mlDMA>& all) {
  if (!lines.of(line).taken || role_of(lines.kits, lines.prices, line) == kit_role::kit) return;
  // Both the pieces of the item and the goods noted in the taken text are gathered, as the text
  // may name others than the item has now.
  add_pieces(lines.invoice->database, occ_value(lines.invoice, nv::value::item, line), all);
  for (const get::taken_goods& goods : get::removal_in(text_in(lines.invoice, nv::text::taken, line)))
    all.insert(goods.item);
}

std::set<mlDMA> goods_of(const stock_lines& lines) {
  std::set<mlDMA> all;
  for (int line = occ_count_values(lines.invoice, nv::value::item); line; --line) add_goods(lines, line, all);
  return all;
}

// A memo that credits another invoice than it did brings other costs.
static bool credits_another(const filing& f) {
  // Only a document with memo terms can answer yes. The screen has the new link and the stored
  // record the former one.
  const nv_block& m = invoice_of(f.notes);
  return has_memo_terms(m) &&
         m.own.credited.in(f.screen.get()).link() != occ_value(f.old_record.get(), nv::value::credited, 1);
}

// What a line was short of has cost its accounts more since, or less, if it came at another price.
static bool takes_a_shortage_elsewhere(const filing& f, const stock_lines& stored, int line) {
  // No posting, or no shortage when the goods were taken, means no later cost to follow. Otherwise
  // the account that the screen would give the line now is compared with the one posted, and a
  // difference makes the line move.
  const int posting = posting_in(stored.invoice, nv::text::cost_posting, line);
  if (!posting || !get::was_short(get::removal_in(text_in(stored.invoice, nv::text::taken, line))))
    return false;
  const nv_block& m = invoice_of(f.notes);
  const journal_entry now{.usual =
                              usual_parts(centres_in(m.own.centres.in(f.screen.get())), f.journal.get())};
  return now.completed(m.at.cost_account.in(f.screen.get()).account(line)) !=
         posted_account(f.journal.get(), posting);
}

refiled_lines lines_of_refiled(const filing& f, const stock_lines& now, const column& costs, int last) {
  // A new invoice has no stored version, so no line stays and there are no goods to tell of.
  if (!f.old_record) return {std::vector<bool>(last + 1), {}};
  const stock_lines before(f.old_record.get());
  const bool may_stay = stored_version_stands(f) && !credits_another(f);
  std::vector<bool> same(last + 1);
  std::vector<std::set<mlDMA>> goods(std::max(last, occ_count_values(before.invoice, nv::value::item)) + 1);
  for (int line = 1; line < std::ssize(goods); ++line) {
    add_goods(before, line, goods[line]);
    if (line > last) continue;
    add_goods(now, line, goods[line]);
    // A line that shows no cost never stays, even if nothing else about it has changed.
    same[line] = may_stay && costs.number(line) && moves_same(before, now, line) &&
                 !has_retyped_cost(f, before, now, costs, line) &&
                 !takes_a_shortage_elsewhere(f, before, line);
  }
  return lines_that_move(std::move(same), goods);
}

// Costs -----------------------------------------------------------------------------------------------------

bool is_kit(const nv_block& m, mlDMA address) {
  const record_ptr item = read_of(m.database, T_ITEM, address);
  // Either the costing rule or the item itself can make it a kit. One mask tests both, so the bit
  // must mean the same in the two sets of flags.
  return item && (costing_rule(m) | fixed_int(item.get(), inventory::fixed::flags)) & stock_rule::kit;
}

std::optional<amount> posted_cost(const filing& f, const stock_lines& stored, int line) {
  const int posting = posting_in(stored.invoice, nv::text::cost_posting, line);
  // A line without a posting gives nothing, which differs from a posted cost of zero.
  return posting ? std::optional(posted_amount(f.journal.get(), posting)) : std::nullopt;
}

amount kept_cost(const filing& f, const stock_lines& stored, int line, amount shown) {
  const auto posted = posted_cost(f, stored, line);
  const amount quantity = stored.of(line).taken;
  // The shown cost is kept while it still yields the posted amount. For 2 pieces posted at 10.00,
  // a shown 5.00 stays; a shown 6.00 makes 12.00, so the unit cost is worked out from 10.00 and 2
  // instead.
  if (!posted || scaled_product(quantity, shown, units_in_cent) == *posted) return shown;
  return unit_cost_of(*posted, quantity);
}

// On file ---------------------------------------------------------------------------------------------------

static bool serial_is_there(const stock_lines& stock, int line) {
  const record_ptr serial =
      read_of(stock.invoice->database, T_AUX, occ_value(stock.invoice, nv::value::serial, line));
  if (!has_gone(serial.get())) return true;
  const std::string number = text_in(serial.get(), inventoryaux::text::number);
  // The alert is given here, and both callers stop at the first serial number that has gone, so
  // the user sees one alert at a time.
  show_alert(alert::plain, ("Serial number " + number + " isn't available.").c_str());
  return false;
}

bool serials_are_there(const nv_block& m, const stock_lines& now, const std::vector<bool>& staying) {
  for (int line = occ_count_values(now.invoice, nv::value::serial); line > 0; --line) {
    // On a memo, an empty shipped column means that the goods come in, so their serial number
    // needn't be in stock. The list of staying lines is read without a look at its length and must
    // reach the last line with a serial number.
    const bool comes = has_memo_terms(m) && now.shipped[line].empty();
    if (!staying[line] && !comes && now.of(line).taken > 0 && !serial_is_there(now, line)) return false;
  }
  return true;
}

// The stored version ----------------------------------------------------------------------------------------

static bool has_stock(int db, mlDMA address) {
  const record_ptr item = read_of(db, T_ITEM, address);
  return item && !(fixed_int(item.get(), inventory::fixed::flags) & inventory::flags::no_stock);
}

bool sells_stock(const filing& f, int line) {
  return has_stock(f.notes.database, occ_value(f.record.get(), nv::value::item, line));
}

// A layaway's journal record never counts, though its goods are set aside.
bool stored_version_stands(const filing& f) {
  const std::int64_t flags = fixed_int(f.old_record.get(), nv::fixed::flags);
  if (!f.journal || flags & nv::flags::voided) return false;
  // The as_ordered flag is asked first, so such an invoice stands even when its journal record is
  // voided.
  return flags & nv::flags::as_ordered || !(fixed_int(f.journal.get(), tj::fixed::flags) & tj::flags::voided);
}

bool returned_goods_are_there(const filing& f) {
  if (!stored_version_stands(f)) return true;
  const stock_lines stock(f.old_record.get());
  // Undoing a return takes the goods out again, so a serial number that came in with it must still
  // be there. Lines that sold something need no check.
  for (int line = occ_count_values(stock.invoice, nv::value::serial); line > 0; --line)
    if (stock.of(line).taken < 0 && !serial_is_there(stock, line)) return false;
  return true;
}

// A typed cost is the invoice's own: the stock has lost something else. Only what comes back comes in at it,
// but for the components of a kit.
void give_stock_back(const filing& f, const std::vector<bool>& staying) {
  if (!stored_version_stands(f)) return;
  take_back_settled(f, nv::text::settled);
  const stock_lines stock(f.old_record.get());
  // The cost posting of an invoice line is the number of the journal line that holds its amount; 0
  // means that no cost was posted.
  const column cost_lines(stock.invoice, nv::text::cost_posting), posted(f.journal.get(), tj::text::amount);
  const std::uint32_t rule = costing_rule(f.notes);
  for (int line = 1, last = occ_count_values(stock.invoice, nv::value::item); line <= last; ++line) {
    // The list may be shorter than the stored invoice, or empty: lines beyond its end are given
    // back.
    if (line < std::ssize(staying) && staying[line]) continue;
    // Both signs turn: 5 taken and 2 ordered go back as -5 and -2, while a return of 3 takes 3 out
    // again.
    const movement moved = stock.of(line), back{-moved.taken, -moved.ordered};
    const auto cost_line = static_cast<int>(cost_lines.number(line));
    std::string taken = text_in(stock.invoice, nv::text::taken, line);
    amount cost = posted.number(cost_line);
    // An item that wasn't kept in stock then may be by now.
    const bool was_service = moved.taken > 0 && !cost_line && taken.empty();
    // Such a line sold something but has neither a cost nor goods noted. The kit bit is added for
    // it alone, so that the item's present kind doesn't decide what comes back.
    const std::uint32_t as_then = was_service ? rule | stock_rule::kit : rule;
    // A sale of 5 at a typed cost goes back without that cost. A return at a typed cost, posted as
    // a negative amount for an item with stock, is undone at the very amount that it came in at.
    const bool is_stocks_cost =
        !stock.has_typed_cost(line) ||
        (moved.taken < 0 && cost < 0 &&
         has_stock(f.notes.database, occ_value(stock.invoice, nv::value::item, line)));
    if (cost_line && is_stocks_cost)
      stock.move(rule | stock_rule::posted_value, line, back, 0, taken, &cost);
    else
      stock.move(as_then, line, back, 0, taken);
  }
}

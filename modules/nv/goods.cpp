#include "goods.h"
#include <array>
#include <map>
#include <ranges>
#include <set>
#include <utility>
#include "alerts/alerts.h"
#include "lines.h"
#include "modules/document/arrival.h"
#include "modules/document/serial_numbers.h"
#include "modules/document/settling.h"
#include "modules/document/told_costs.h"
#include "modules/following/later_document.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/tj.h"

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
  const record_ptr item = read_of(db, T_ITEM, occ_value(lines.invoice, nv::value::item, line));
  return !item || is_kind(item, kinds) || role_of(lines.kits, lines.prices, line) != kit_role::none ||
         std::ranges::any_of(marks_of(lines, line).all(), counts_amounts);
}

// As many of the same goods, which cost what they did if nobody has typed another cost.
static bool moves_same(const stock_lines& before, const stock_lines& now, int line) {
  return before.of(line) == now.of(line) && sells_same(before, now, line) &&
         (before.prices[line] == now.prices[line] ||
          (!moves_by_price(before, line) && !moves_by_price(now, line)));
}

bool has_turned(const nv_block& m, const stock_lines& stored, const stock_lines& now, amount quantity,
                int line) {
  const amount before = stored.of(line).taken;
  const bool was_memo = is_credit_memo(stored.invoice);
  return was_memo == has_memo_terms(m) && sells_same(stored, now, line) &&
         ((before < 0 && quantity > 0) || (before > 0 && quantity < 0));
}

bool is_new_on(const nv_block& m, const stock_lines& stored, const stock_lines& now, amount quantity,
               int line) {
  const mlDMA item = occ_value(now.invoice, nv::value::item, line);
  if (!item || has_memo_terms(m) || is_credit_memo(stored.invoice)) return false;
  const auto moves_it = [&](const stock_lines& version, int at) {
    return occ_value(version.invoice, nv::value::item, at) == item &&
           (version.of(at).taken < 0) == (quantity < 0);
  };
  if (moves_it(stored, line)) return false;
  for (int at = occ_count_values(stored.invoice, nv::value::item); at; --at)
    if (moves_it(stored, at) && !moves_it(now, at)) return false;
  return true;
}

get::marks marks_of(const stock_lines& lines, int line) {
  const auto value = [&](int field) { return occ_value(lines.invoice, field, line); };
  return {value(nv::value::serial), value(nv::value::lot), value(nv::value::location)};
}

std::string place_of_return(amount arrival, const stock_lines* stored, const stock_lines& now, int line) {
  const std::string before =
      stored && sells_same(*stored, now, line) ? text_in(stored->invoice, nv::text::taken, line) : "";
  return get::entry_in(before) ? before : place_in_stock(arrival, line);
}

// Who came later --------------------------------------------------------------------------------------------

// With a kit goods go as their own record says, whatever the company's rule, but for an average.
static std::uint32_t costing_of(const nv_block& m, const record_buffer* item, bool in_kit = false) {
  const auto own = static_cast<std::uint32_t>(fixed_int(item, inventory::fixed::flags));
  return own | (in_kit ? m.posting_mode & stock_rule::average_cost : m.posting_mode);
}

// What the stored version took: by itself, or in a kit, which may take other goods.
static get::stock parts_taken(const stock_lines& stored, mlDMA item, bool in_kit, const get::marks& of) {
  get::stock parts;
  for (int line = 1; line <= occ_count_values(stored.invoice, nv::value::item); ++line) {
    const bool is_in_kit = occ_value(stored.invoice, nv::value::item, line) != item;
    if (is_in_kit != in_kit || marks_of(stored, line) != of) continue;
    for (const get::taken_goods& goods : get::removal_in(text_in(stored.invoice, nv::text::taken, line)))
      if (goods.item == item && !goods.came_in()) std::ranges::copy(goods.parts, std::back_inserter(parts));
  }
  return parts;
}

// What a credit memo has brought since without naming an invoice: it cost as much as the next goods did then.
static amount returned_since(const get::stock& lying, amount arrival) {
  amount count = 0;
  for (const get::stock_entry& e : lying)
    if (!e.document && e.number > arrival && e.quantity > 0) count += e.quantity;
  return count;
}

// Nearly always: the stock entry from which the invoice took last still has goods, enough for what it sells
// beside that now. So whoever came later has had no others than he would have. One that was void finds all
// that it had taken where that lay.
static bool leaves_others_alone(const filing& f, const stock_lines& stored, mlDMA address, bool in_kit,
                                amount more, const get::marks& of) {
  const record_ptr item = read_of(f.notes.database, T_ITEM, address);
  const std::uint32_t rules = costing_of(invoice_of(f.notes), item.get(), in_kit);
  if (rules & stock_rule::average_cost && get::has_other_average(item.get(), arrival_of(stored.invoice)))
    return false;
  const get::stock parts = parts_taken(stored, address, in_kit, of), lying = get::stock_of(item.get());
  const auto has = [&](amount number, amount quantity) {
    return std::ranges::any_of(lying, [&](const get::stock_entry& e) {
      return e.number == number && e.quantity > 0 && e.quantity >= quantity;
    });
  };
  const amount for_memos =
      rules & stock_rule::average_cost ? 0 : returned_since(lying, arrival_of(stored.invoice));
  if (parts.empty() || parts.back().quantity < -more ||
      !has(parts.back().number, std::max<amount>(more, 0) + for_memos))
    return false;
  if (stored_version_stands(f)) return true;
  std::map<amount, amount> wanted;  // by entry
  for (const get::stock_entry& part : parts) wanted[part.number] += part.quantity;
  return std::ranges::all_of(wanted, [&](auto& part) { return has(part.first, part.second); });
}

// At a typed cost, or no longer, or at another one.
static bool has_retyped_cost(const filing& f, const stock_lines& stored, const stock_lines& now,
                             const column& costs, int line) {
  const bool is_typed = now.has_typed_cost(line);
  const amount shown = costs.number(line);
  return is_typed != stored.has_typed_cost(line) || (is_typed && kept_cost(f, stored, line, shown) != shown);
}

bool is_averaged(const nv_block& m, mlDMA address) {
  const record_ptr item = read_of(m.database, T_ITEM, address);
  return item && costing_of(m, item.get()) & stock_rule::average_cost;
}

std::map<mlDMA, amount> changing_goods(const filing& f, const stock_lines* now, const column* costs,
                                       const std::vector<bool>& staying) {
  if (!arrival_of(f.old_record.get())) return {};  // new, or too old to tell what came later
  using goods = std::array<mlDMA, 4>;              // an item, with its marks
  std::map<goods, amount> sold;
  const auto add = [&](const stock_lines& version, int direction) {
    for (int line = occ_count_values(version.invoice, nv::value::item); line; --line) {
      const get::marks of = marks_of(version, line);
      const mlDMA item = occ_value(version.invoice, nv::value::item, line);
      if (item) sold[{item, of.serial, of.lot, of.location}] += direction * version.of(line).taken;
    }
  };
  const stock_lines stored(f.old_record.get());
  const bool is_credited = occ_value(stored.invoice, nv::value::credited, 1);  // at its own costs
  if (stored_version_stands(f)) add(stored, -1);
  if (now) add(*now, 1);
  std::map<mlDMA, amount> changing;
  for (const auto& [of, more] : sold) {
    std::map<mlDMA, amount> pieces;
    if (more) add_pieces(f.notes.database, of[0], more, pieces);
    for (const auto& [item, count] : pieces)
      if (is_credited || !leaves_others_alone(f, stored, item, item != of[0], count, {of[1], of[2], of[3]}))
        changing[item] = count;
  }
  for (int line = now && costs ? occ_count_values(now->invoice, nv::value::item) : 0; line; --line) {
    const mlDMA sold_item = occ_value(now->invoice, nv::value::item, line);
    const bool goes_at_average = !staying[line] && is_averaged(invoice_of(f.notes), sold_item),
               costs_otherwise = (goes_at_average && now->has_typed_cost(line)) ||
                                 has_retyped_cost(f, stored, *now, *costs, line);
    if (!costs_otherwise && !goes_at_average) continue;
    std::map<mlDMA, amount> pieces;
    add_pieces(f.notes.database, sold_item, quantity_one, pieces);
    const auto is_left = [&](mlDMA item) {  // a set that moves again takes all its parts anew
      return item == sold_item || leaves_others_alone(f, stored, item, true, 0, marks_of(*now, line));
    };
    for (const auto& [item, count] : pieces)
      if (costs_otherwise || !is_left(item)) changing.try_emplace(item, 0);
  }
  return changing;
}

// With the parts of sets.
static std::set<mlDMA> goods_at_typed_cost(const filing& f, const stock_lines& now) {
  std::map<mlDMA, amount> pieces;
  const stock_lines stored(f.old_record.get());
  for (const stock_lines* version : {&stored, &now})
    for (int line = occ_count_values(version->invoice, nv::value::item); line; --line)
      if (version->has_typed_cost(line))
        add_pieces(f.notes.database, occ_value(version->invoice, nv::value::item, line), quantity_one,
                   pieces);
  const auto items = std::views::keys(pieces);
  return {items.begin(), items.end()};
}

std::set<mlDMA> bearing_goods(const filing& f, const stock_lines& now,
                              const std::map<mlDMA, amount>& changing) {
  if (!f.old_record) return {};
  std::set<mlDMA> bearing = goods_at_typed_cost(f, now);
  std::erase_if(bearing, [&](mlDMA item) {
    return !changing.contains(item) || !is_averaged(invoice_of(f.notes), item);
  });
  return bearing;
}

// Costs -----------------------------------------------------------------------------------------------------

constexpr std::uint32_t at_standard = stock_rule::standard_cost | stock_rule::standard_removals;

bool is_kit(const nv_block& m, mlDMA address) {
  const record_ptr item = read_of(m.database, T_ITEM, address);
  return item && costing_of(m, item.get()) & stock_rule::kit;
}

// It doesn't follow from its components, its price or a markup.
static bool has_cost_of_its_own(const nv_block& m, const record_buffer* item) {
  return item && !(costing_of(m, item) & (stock_rule::kit | stock_rule::markup)) &&
         !(fixed_int(item, inventory::fixed::kind) & inventory::kind::cost_is_percentage);
}

amount cost_of_corrected(const nv_block& m, mlDMA address, amount quantity, amount arrival) {
  const record_ptr item = read_of(m.database, T_ITEM, address);
  if (!arrival || !has_cost_of_its_own(m, item.get())) return 0;
  const bool is_standard = costing_of(m, item.get()) & at_standard, by_item = quantity < 0 || is_standard;
  if (is_standard && on_hand(item.get()) <= 0)  // it costs what was booked for those that are short
    if (const get::stock lying = get::stock_of(item.get()); !lying.empty()) return lying.front().cost;
  return by_item ? cost_at(m.database, address, arrival) : 0;
}

bool credits_another(const filing& f) {
  const nv_block& m = invoice_of(f.notes);
  return f.old_record && has_memo_terms(m) &&
         m.own.credited.in(f.screen.get()).link() != occ_value(f.old_record.get(), nv::value::credited, 1);
}

bool goes_at_same_cost(const nv_block& m, const stock_lines& stored, const stock_lines& now, amount quantity,
                       int line) {
  const amount before = stored.of(line).taken;
  const bool comes_back = quantity < 0;
  if (!before || comes_back != (before < 0) || !sells_same(stored, now, line)) return false;
  const record_ptr item = read_of(m.database, T_ITEM, occ_value(now.invoice, nv::value::item, line));
  const bool keeps_average = comes_back || stored.of(line) == now.of(line);
  return has_cost_of_its_own(m, item.get()) && !stored.has_typed_cost(line) &&
         costing_of(m, item.get()) & (at_standard | (keeps_average ? stock_rule::average_cost : 0));
}

bool goes_at_average_then(const nv_block& m, const stock_lines& stored, const stock_lines& now, int line) {
  const record_ptr item = read_of(m.database, T_ITEM, occ_value(now.invoice, nv::value::item, line));
  const bool is_same = now.of(line) == stored.of(line) && sells_same(stored, now, line);
  return now.of(line).taken > 0 && !is_same && item && costing_of(m, item.get()) & stock_rule::average_cost;
}

std::vector<bool> staying_lines(const filing& f, const stock_lines& now, const column& costs, int last) {
  std::vector<bool> staying(last + 1);
  if (!stored_version_stands(f) || credits_another(f)) return staying;
  const stock_lines before(f.old_record.get());
  std::vector<get::removal> taken(last + 1);
  std::set<mlDMA> moving;
  const auto move = [&](int line) {
    staying[line] = false;
    for (const get::taken_goods& goods : taken[line]) moving.insert(goods.item);
    std::map<mlDMA, amount> pieces;
    add_pieces(f.notes.database, occ_value(now.invoice, nv::value::item, line), quantity_one, pieces);
    for (const auto& [item, count] : pieces) moving.insert(item);
  };
  for (int line = 1; line <= last; ++line) {
    taken[line] = get::removal_in(text_in(before.invoice, nv::text::taken, line));
    std::erase_if(taken[line], [](const get::taken_goods& goods) { return goods.came_in(); });
    staying[line] =
        costs.number(line) && moves_same(before, now, line) && !has_retyped_cost(f, before, now, costs, line);
    if (!staying[line]) move(line);
  }
  const std::set<mlDMA> at_typed_cost = goods_at_typed_cost(f, now);
  const auto goes_otherwise = [&](const get::taken_goods& goods) {
    return moving.contains(goods.item) &&
           (at_typed_cost.contains(goods.item) || !is_averaged(invoice_of(f.notes), goods.item));
  };
  const auto comes_otherwise = [&](int line) {  // at standard cost: at what the others lie there
    const mlDMA item = occ_value(now.invoice, nv::value::item, line);
    return now.of(line).taken < 0 && moving.contains(item) &&
           is_sold_at_standard(f.notes, read_of(f.notes.database, T_ITEM, item).get());
  };
  for (std::size_t count = 0; count != moving.size();) {
    count = moving.size();
    for (int line = 1; line <= last; ++line)
      if (staying[line] && (std::ranges::any_of(taken[line], goes_otherwise) || comes_otherwise(line)))
        move(line);
  }
  return staying;
}

std::optional<amount> posted_cost(const filing& f, const stock_lines& stored, int line) {
  const auto posting = static_cast<int>(number_in(stored.invoice, nv::text::cost_posting, line));
  return posting ? std::optional(number_in(f.journal.get(), tj::text::amount, posting)) : std::nullopt;
}

amount kept_cost(const filing& f, const stock_lines& stored, int line, amount shown) {
  const auto posted = posted_cost(f, stored, line);
  const amount quantity = stored.of(line).taken;
  if (!posted || scaled_product(quantity, shown, units_in_cent) == *posted) return shown;
  return unit_cost_of(*posted, quantity);
}

// On file ---------------------------------------------------------------------------------------------------

static bool serial_is_there(const stock_lines& stock, int line) {
  const record_ptr serial =
      read_of(stock.invoice->database, T_AUX, occ_value(stock.invoice, nv::value::serial, line));
  if (!has_gone(serial.get())) return true;
  const std::string number = text_in(serial.get(), inventoryaux::text::number);
  show_alert(alert::plain, ("Serial number " + number + " isn't available.").c_str());
  return false;
}

bool serials_are_there(const nv_block& m, const stock_lines& now, const std::vector<bool>& staying) {
  for (int line = occ_count_values(now.invoice, nv::value::serial); line > 0; --line) {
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
  return flags & nv::flags::as_ordered || !(fixed_int(f.journal.get(), tj::fixed::flags) & tj::flags::voided);
}

bool returned_goods_are_there(const filing& f) {
  if (!stored_version_stands(f)) return true;
  const stock_lines stock(f.old_record.get());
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
  const column cost_lines(stock.invoice, nv::text::cost_posting), posted(f.journal.get(), tj::text::amount);
  const std::uint32_t rule = invoice_of(f.notes).posting_mode;
  for (int line = 1, last = occ_count_values(stock.invoice, nv::value::item); line <= last; ++line) {
    if (line < std::ssize(staying) && staying[line]) continue;
    const movement moved = stock.of(line), back{-moved.taken, -moved.ordered};
    const auto cost_line = static_cast<int>(cost_lines.number(line));
    std::string taken = text_in(stock.invoice, nv::text::taken, line);
    amount cost = posted.number(cost_line);
    // An item that wasn't kept in stock then may be by now.
    const bool was_service = moved.taken > 0 && !cost_line && taken.empty();
    const std::uint32_t as_then = was_service ? rule | stock_rule::kit : rule;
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

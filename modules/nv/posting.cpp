// An invoice in the books: its journal record and the stock that it moves.
//
// The rule: sales and tax are credited with what the lines say; what is charged is debited to the customer,
// and cash takes whatever is left, so that the entry balances. Each cost is debited and credited alike, and
// is what leaves the stock, unless it was typed. Goods that an invoice has had before keep their cost.
#include <array>
#include <map>
#include <optional>
#include <set>
#include <utility>

#include "alerts/alerts.h"
#include "get/taken_goods.h"
#include "jobcost/charges.h"
#include "life.h"
#include "modules/document/arrival.h"
#include "modules/document/journal.h"
#include "modules/document/payments.h"
#include "modules/document/settling.h"
#include "modules/document/told_costs.h"
#include "modules/till/payment_days.h"
#include "postings/parted.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "till.h"

namespace {

constexpr amount per_cent = quantity_one * quantity_one / money_one;  // of a quantity times a unit cost

// Stock -----------------------------------------------------------------------------------------------------

struct movement {
  amount taken;    // from the stock
  amount ordered;  // counted as ordered and not yet delivered
  bool operator==(const movement&) const = default;
};

// What the lines of a stored invoice do to their items: filing and taking back ask the same.
struct stock_lines {
  explicit stock_lines(const record_buffer* r)
      : invoice(r),
        ordered(r, nv::text::ordered),
        shipped(r, nv::text::shipped),
        prices(r, nv::text::unit_price),
        kits(r, nv::text::kit_code),
        layaway(fixed_int(r, nv::fixed::flags) & nv::flags::as_ordered),
        from_order(occ_value(r, nv::value::order, 1)) {}

  movement of(int line) const {
    const amount quantity = shipped.quantity(line, ordered[line].empty() ? quantity_one : 0);
    if (layaway) return {0, quantity};
    const amount wanted = ordered.quantity(line, quantity < 0 ? quantity : quantity_one);
    return {quantity, from_order ? 0 : std::max<amount>(wanted - quantity, 0)};
  }

  bool has_typed_cost(int line) const { return ::has_typed_cost(kits, prices, line); }

  // Gives the unit cost of what has moved. `posted`: the cents of stock_rule::posted_value.
  amount move(std::uint32_t rule, int line, movement by, amount unit_cost, std::string& taken,
              amount* posted = nullptr) const {
    mlDMA item = occ_value(invoice, nv::value::item, line);
    if (!item || (!by.taken && !by.ordered)) return unit_cost;
    mlDMA serial = occ_value(invoice, nv::value::serial, line),
          lot = occ_value(invoice, nv::value::lot, line),
          location = occ_value(invoice, nv::value::location, line);
    amount added = -by.taken, price = prices.number(line);
    if (role_of(kits, prices, line) > kit_role::kit) rule |= stock_rule::whole_kit;
    invmod(rule, &item, &serial, &lot, &location, &added, nullptr, &by.ordered, &unit_cost, posted, &price, 0,
           &taken);
    return unit_cost;
  }

  const record_buffer* invoice;
  column ordered, shipped, prices, kits;
  bool layaway, from_order;
};

bool sells_same(const stock_lines& before, const stock_lines& now, int line) {
  return std::ranges::all_of(
      std::array{nv::value::item, nv::value::serial, nv::value::lot, nv::value::location}, [&](int value) {
        return occ_value(before.invoice, value, line) == occ_value(now.invoice, value, line);
      });
}

// A quantity below 0 that was meant as a sale, or the other way round: what it has cost says nothing about
// the goods that move now. Whoever makes a credit memo of a sale takes back the very same goods.
bool has_turned(const nv_block& m, const stock_lines& stored, const stock_lines& now, amount quantity,
                int line) {
  const amount before = stored.of(line).taken;
  const bool was_memo = is_credit_memo(stored.invoice);
  return was_memo == has_memo_terms(m) && sells_same(stored, now, line) &&
         ((before < 0 && quantity > 0) || (before > 0 && quantity < 0));
}

// Goods that the stored version neither sold nor took back, as now: another item, or a line that was added.
// Others may have moved here from a line that is gone.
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

// Where goods that a line brings stand in the stock. An older invoice doesn't tell when it was filed, but
// where those stood that it has brought.
std::string place_of_return(amount arrival, const stock_lines* stored, const stock_lines& now, int line) {
  const std::string before =
      stored && sells_same(*stored, now, line) ? text_in(stored->invoice, nv::text::taken, line) : "";
  return get::entry_in(before) ? before : place_in_stock(arrival, line);
}

// What the lines of the stored version have taken from the stock and give back. The new ones get that first,
// in their order: so each has what it would have, had all been typed right at once.
struct goods_given_back {
  struct part {
    get::marks of;
    get::taken_goods goods;
  };
  std::vector<part> parts;

  void add(const stock_lines& stored, int line) {
    for (get::taken_goods& goods : get::removal_in(text_in(stored.invoice, nv::text::taken, line)))
      parts.push_back({marks_of(stored, line), std::move(goods)});
  }
  // Of a kit, its components go, or come in.
  std::string for_line(int db, mlDMA item, const get::marks& of, bool comes_in) const {
    const bool is_kit =
        !parts.empty() && occ_value(read_of(db, T_ITEM, item).get(), inventory::value::components, 1);
    get::removal fitting;
    for (const part& p : parts)
      if ((is_kit || (p.goods.item == item && !comes_in)) && p.of == of && p.goods.came_in() == comes_in)
        fitting.push_back(p.goods);
    return get::text_of(fitting);
  }
  void take(const std::string& taken) {
    for (const get::taken_goods& goods : get::removal_in(taken))
      for (get::stock_entry gone : goods.parts)
        for (part& p : parts)
          for (get::stock_entry& e : p.goods.parts) {
            if (p.goods.item != goods.item || e.number != gone.number || e.of != gone.of) continue;
            if (e.quantity < 0 || gone.quantity < 0) continue;
            const amount again = std::min(e.quantity, gone.quantity);
            e.quantity -= again;
            gone.quantity -= again;
          }
  }
};

constexpr std::uint32_t at_standard = stock_rule::standard_cost | stock_rule::standard_removals;

std::uint32_t costing_of(const nv_block& m, const record_buffer* item) {
  return m.posting_mode | static_cast<std::uint32_t>(fixed_int(item, inventory::fixed::flags));
}

// Where each sale costs what its own goods have cost.
bool goes_by_entries(const nv_block& m, mlDMA address) {
  const record_ptr item = read_of(m.database, T_ITEM, address);
  return item && !(costing_of(m, item.get()) & (at_standard | stock_rule::average_cost));
}

bool is_kit(const nv_block& m, mlDMA address) {
  const record_ptr item = read_of(m.database, T_ITEM, address);
  return item && costing_of(m, item.get()) & stock_rule::kit;
}

// It doesn't follow from its components, its price or a markup.
bool has_cost_of_its_own(const nv_block& m, const record_buffer* item) {
  return item && !(costing_of(m, item) & (stock_rule::kit | stock_rule::markup)) &&
         !(fixed_int(item, inventory::fixed::kind) & inventory::kind::cost_is_percentage);
}

}

// A kit goes at what its components have cost.
bool sells_at_own_cost(const nv_block& m, mlDMA address) {
  const record_ptr item = read_of(m.database, T_ITEM, address);
  return item && !(costing_of(m, item.get()) & (at_standard | stock_rule::markup)) &&
         !(fixed_int(item.get(), inventory::fixed::kind) & inventory::kind::cost_is_percentage);
}

namespace {

// Of what a correction moves: what comes back, and what is sold at standard cost, costs what the item did
// when the invoice was filed first. 0: what its goods have cost.
amount cost_of_corrected(const nv_block& m, mlDMA address, amount quantity, amount arrival) {
  const record_ptr item = read_of(m.database, T_ITEM, address);
  if (!arrival || !has_cost_of_its_own(m, item.get())) return 0;
  const bool by_item = quantity < 0 || costing_of(m, item.get()) & at_standard;
  return by_item ? cost_at(m.database, address, arrival) : 0;
}

// Goods that come back cost what they did on the invoice that is credited: a memo that credits another one
// than it did brings other costs.
bool credits_another(const filing& f) {
  const nv_block& m = invoice_of(f.notes);
  return f.old_record && has_memo_terms(m) &&
         m.own.credited.in(f.screen.get()).link() != occ_value(f.old_record.get(), nv::value::credited, 1);
}

// The same goods come back as before, at standard or average cost: another quantity may have shown what that
// is today.
bool returns_at_same_cost(const nv_block& m, const stock_lines& stored, const stock_lines& now,
                          amount quantity, int line) {
  if (quantity >= 0 || stored.of(line).taken >= 0 || !sells_same(stored, now, line)) return false;
  const record_ptr item = read_of(m.database, T_ITEM, occ_value(now.invoice, nv::value::item, line));
  return has_cost_of_its_own(m, item.get()) && !stored.has_typed_cost(line) &&
         costing_of(m, item.get()) & (at_standard | stock_rule::average_cost);
}

// Lines that a refiling leaves as they were keep their goods: handed in and taken anew, those might come
// from stock of another cost than the books have for them. But where another line gets more or less of the
// same goods, both take them anew: the first line has the oldest.
std::vector<bool> staying_lines(const filing& f, const stock_lines& now, const column& costs, int last) {
  std::vector<bool> staying(last + 1);
  if (!stored_version_stands(f) || credits_another(f)) return staying;
  const stock_lines before(f.old_record.get());
  std::vector<get::removal> taken(last + 1);
  std::set<mlDMA> moving;
  const auto move = [&](int line) {
    staying[line] = false;
    for (const get::taken_goods& goods : taken[line])
      if (goes_by_entries(invoice_of(f.notes), goods.item)) moving.insert(goods.item);
  };
  for (int line = 1; line <= last; ++line) {
    taken[line] = get::removal_in(text_in(before.invoice, nv::text::taken, line));
    std::erase_if(taken[line], [](const get::taken_goods& goods) { return goods.came_in(); });
    staying[line] = costs.number(line) && before.of(line) == now.of(line) &&
                    before.prices[line] == now.prices[line] && sells_same(before, now, line) &&
                    before.has_typed_cost(line) == now.has_typed_cost(line);
    if (!staying[line]) move(line);
  }
  for (std::size_t count = 0; count != moving.size();) {
    count = moving.size();
    for (int line = 1; line <= last; ++line)
      if (staying[line] &&
          std::ranges::any_of(taken[line], [&](auto& goods) { return moving.contains(goods.item); }))
        move(line);
  }
  return staying;
}

std::optional<amount> posted_cost(const filing& f, const stock_lines& stored, int line) {
  const auto posting = static_cast<int>(number_in(stored.invoice, nv::text::cost_posting, line));
  return posting ? std::optional(number_in(f.journal.get(), tj::text::amount, posting)) : std::nullopt;
}

// A line that keeps its goods keeps what they have cost, whatever they would cost today.
amount kept_cost(const filing& f, const stock_lines& stored, int line, amount shown) {
  const auto posted = posted_cost(f, stored, line);
  return posted ? unit_cost_of(*posted, stored.of(line).taken) : shown;
}

bool serial_is_there(const stock_lines& stock, int line) {
  const record_ptr serial =
      read_of(stock.invoice->database, T_AUX, occ_value(stock.invoice, nv::value::serial, line));
  if (!is_gone(serial.get())) return true;
  const std::string number = text_in(serial.get(), inventoryaux::text::number);
  show_alert(alert::plain, ("Serial number " + number + " isn't available.").c_str());
  return false;
}

// Another station may have deleted one while the invoice stood on the screen.
bool goods_are_on_file(int db, const record_buffer* invoice) {
  constexpr std::pair<int, table_slot> links[] = {{nv::value::item, T_ITEM},
                                                  {nv::value::serial, T_AUX},
                                                  {nv::value::lot, T_AUX},
                                                  {nv::value::location, T_AUX}};
  std::set<mlDMA> found{0};
  for (const auto& [field, table] : links)
    for (int line = occ_count_values(invoice, field); line > 0; --line)
      if (const mlDMA at = occ_value(invoice, field, line);
          found.insert(at).second && !read_of(db, table, at)) {
        const std::string why = "What line " + std::to_string(line) + " sells is no longer on file.";
        show_alert(alert::plain, why.c_str());
        return false;
      }
  return true;
}

// The entry -------------------------------------------------------------------------------------------------

bool is_layaway(const record_buffer* invoice) {
  return fixed_int(invoice, nv::fixed::flags) & nv::flags::as_ordered;
}

charge_line charge_on(const filing& f, int line) {
  return {occ_value(f.record.get(), nv::value::billed, line),
          static_cast<int>(number_in(f.record.get(), nv::text::billed_line, line))};
}

struct entry : journal_entry {
  explicit entry(const filing& of) : f(of), m(invoice_of(of.notes)) {
    for (int n = 1; n < usual.parts; ++n) usual[n] = m.own.centres.behind(n - 1).in(f.screen.get()).link();
    if (!usual.centres[0]) usual.centres[0] = get_global_record()->default_centre;
    if (!credited) return;
    costs_sold = costs_left(m, credited.get());
    follows_departments = usual.centres[0] == department_of(credited.get()).centres[0];
    lines_sold = sold_for.lines_back(m, f.record.get(), [&](int line) {
      const mlDMA named = account(m.at.sales_account, line).centres[0];
      return named == usual.centres[0] ? 0 : named;
    });
  }

  composite_account account(field at, int line = 1) const {
    return completed(at.in(f.screen.get()).account(line));
  }
  // The line of the invoice that is credited; 0: none.
  int sold_on(int line) const { return line < std::ssize(lines_sold) ? lines_sold[line] : 0; }
  // What a memo gives back is taken off the job that was charged for it, and off the department of its line.
  composite_account as_sold(composite_account a, int line) const {
    const mlDMA item = occ_value(f.record.get(), nv::value::item, line);
    const composite_account* sold = sold_for.posted_for(item, a.account, sold_on(line));
    if (follows_departments && sold && sold->centres[0] && std::ranges::equal(a.centres, usual.centres))
      std::ranges::copy(sold->centres, a.centres);
    if (!a.job) a.job = sold_for.job_of(item, sold_on(line));
    return a;
  }
  // What a job's bill sells stands in the journal under the job whose screen counts it.
  composite_account as_billed(composite_account a, int line) {
    if (occ_value(f.record.get(), nv::value::job, 1)) a.job = billed_for.of(charge_on(f, line), a.job);
    return a;
  }

  // What goods that a memo brings have cost on the invoice that it credits.
  std::optional<amount> cost_credited(const stock_lines& lines, int line, amount quantity, amount unit_cost) {
    const get::marks of = marks_of(lines, line);
    const mlDMA item = occ_value(lines.invoice, nv::value::item, line);
    const auto own = costs_sold.find({item, of.serial, of.lot});
    if (own == costs_sold.end() || own->second.quantity <= 0 || quantity >= 0) return std::nullopt;
    const bool typed = lines.has_typed_cost(line);
    const amount cents = own->second.give_back_at(unit_cost, -quantity, typed);
    return sells_at_own_cost(m, item) && !typed ? std::optional(-cents) : std::nullopt;
  }

  const filing& f;
  const nv_block& m;
  const record_ptr credited = read_of(
      m.database, T_INVOICE, has_memo_terms(m) ? occ_value(f.record.get(), nv::value::credited, 1) : 0);
  credited_parts sold_for{m, credited.get()};
  costs_of_sold costs_sold;
  bool follows_departments = false;
  jobs_of_bill billed_for{m.database, f.record.get()};
  std::vector<int> lines_sold;                  // of the invoice that is credited, for each of the memo's
  column sales_lines, cost_lines, stock_lines;  // for each of the invoice's, its lines here
  column last_cost_lines;                       // behind those of a kit's components
  beside_cost beside_costs;
};

// A line that was shipped without posting a cost doesn't get one by being filed again.
bool was_shipped_before(const filing& f, int line) {
  const record_buffer* before = f.old_record.get();
  return before && !(fixed_int(before, nv::fixed::flags) & nv::flags::as_ordered) &&
         occ_value(before, nv::value::item, line) == occ_value(f.record.get(), nv::value::item, line) &&
         quantity_of(text_in(before, nv::text::shipped, line).c_str());
}

// A line that a job has billed takes out of the work in progress what lies there for it, to the cent and
// whatever quantity the customer is told.
std::optional<cost_in_progress> cost_of_job(const filing& f, int line) {
  const charge_line charge = charge_on(f, line);
  if (!charge.document) return std::nullopt;
  return cost_of_charge(f.notes.database, charge);
}

void post_cost(entry& e, int line, const composite_account& cost_account, const composite_account& from,
               amount cost) {
  e.cost_lines.put_number(line, e.add(e.as_billed(cost_account, line), cost));
  e.stock_lines.put_number(line, e.add(from, -cost));
  e.last_cost_lines.put_number(line, std::ssize(e.lines));
}

// A typed cost says nothing about the goods: the others stay worth what they have cost.
void sell_at_typed_cost(entry& e, std::string& taken, amount posted) {
  for (const get::taken_goods& goods : get::removal_in(taken)) posted -= goods.cents;
  if (posted) e.beside_costs.add(taken, posted);
}

// Goods that have cost nothing are posted too: whoever takes them back must know it. `goes_at_typed`: they
// are sold at a cost that somebody has typed.
void add_cost(entry& e, int line, amount quantity, amount unit_cost, std::optional<amount> cents,
              std::string& taken, bool goes_at_typed) {
  const nv_block& m = e.m;
  composite_account cost_account = e.account(m.at.cost_account, line),
                    stock = e.account(m.at.stock_account, line);
  if (const auto of_job = cost_of_job(e.f, line)) {
    if (!cost_account.account) cost_account = e.completed(m.default_cogs_account);
    if (of_job->booked) post_cost(e, line, cost_account, of_job->account, of_job->booked);
    return;
  }
  if (!quantity || (!unit_cost && !sells_stock(e.f, line)) || cost_account.account == no_cost_posting) return;
  if (!cost_account.account && !was_shipped_before(e.f, line))
    cost_account = e.completed(m.default_cogs_account);
  if (!cost_account.account) return;
  if (!stock.account) stock = e.completed(m.default_inventory_account);
  if (const record_ptr item = read_of(m.database, T_ITEM, occ_value(e.f.record.get(), nv::value::item, line));
      item && !is_kept_in_stock(item.get()) && stock.account == m.default_inventory_account.account)
    return;  // a service: what it costs was no stock's when it was bought
  if (unit_cost < 0) show_alert(alert::warning, "?Negative cost encountered (NV)");
  cost_account = e.as_sold(cost_account, line);
  stock = e.as_sold(stock, line);
  const amount cost = cents.value_or(scaled_product(quantity, unit_cost, per_cent));
  post_cost(e, line, cost_account, stock, cost);
  if (goes_at_typed) sell_at_typed_cost(e, taken, cost);
  post_components(e.f, e, taken, occ_value(e.f.record.get(), nv::value::item, line), stock);
  e.last_cost_lines.put_number(line, std::ssize(e.lines));
}

// Another station may have sold one since the invoice was checked.
bool serials_are_there(const entry& e, const stock_lines& now, const std::vector<bool>& staying) {
  for (int line = occ_count_values(now.invoice, nv::value::serial); line > 0; --line) {
    const bool comes = has_memo_terms(e.m) && now.shipped[line].empty();
    if (!staying[line] && !comes && now.of(line).taken > 0 && !serial_is_there(now, line)) return false;
  }
  return true;
}

// Gives their sum; nothing when they can't be sold.
std::optional<amount> add_lines(entry& e, const column& amounts) {
  const nv_block& m = e.m;
  const stock_lines stock(e.f.record.get());
  const column costs(e.f.screen.get(), m.at.cost);
  column taken;
  const amount arrival = arrival_of(e.f, nv::text::arrived);
  std::optional<stock_lines> stored;
  if (e.f.old_record) stored.emplace(e.f.old_record.get());
  const int last =
      std::max({amounts.lines(), costs.lines(), occ_count_values(stock.invoice, nv::value::item)});
  const std::vector<bool> staying = staying_lines(e.f, stock, costs, last);
  give_stock_back(e.f, staying);
  goods_given_back former;
  for (int line = 1; stored && line <= occ_count_values(stored->invoice, nv::value::item); ++line)
    if (line > last || !staying[line]) former.add(*stored, line);
  if (!serials_are_there(e, stock, staying)) return {};
  amount sum = 0;
  for (int line = 1; line <= last; ++line) {
    if (const amount sold = amounts.number(line)) {
      const composite_account sales = e.as_sold(e.account(m.at.sales_account, line), line);
      e.sales_lines.put_number(line, e.add(e.as_billed(sales, line), -sold));
      sum += sold;
    }
    const bool typed_cost = stock.has_typed_cost(line);
    movement moved = stock.of(line);
    if (has_memo_terms(m) && stock.shipped[line].empty()) moved.taken = -moved.taken;
    const bool turned = stored && !typed_cost && has_turned(m, *stored, stock, moved.taken, line);
    const std::uint32_t rule = m.posting_mode | (typed_cost ? 0 : stock_rule::books_follow);
    const mlDMA item = occ_value(stock.invoice, nv::value::item, line);
    std::string from = staying[line]
                           ? text_in(stored->invoice, nv::text::taken, line)
                           : former.for_line(m.database, item, marks_of(stock, line), moved.taken < 0);
    if (!staying[line] && moved.taken < 0 && from.empty())
      from =
          components_of_sold(e.credited.get(), e.sold_on(line), get::entry_in(place_in_stock(arrival, line)));
    if (!staying[line] && moved.taken < 0 && from.empty())
      from = place_of_return(arrival, stored ? &*stored : nullptr, stock, line);
    const bool had_them = stored && (!from.empty() || sells_same(*stored, stock, line));
    if (stored && item && moved.taken > 0 && !staying[line]) from = get::text_of_corrected(from, arrival);
    const bool is_new = stored && !typed_cost && is_new_on(m, *stored, stock, moved.taken, line);
    const amount cost_then = turned || is_new ? cost_of_corrected(m, item, moved.taken, arrival) : 0;
    amount cost = turned || cost_then ? cost_then : costs.number(line);
    const bool keeps_cost = staying[line] || (stored && stored_version_stands(e.f) && !credits_another(e.f) &&
                                              returns_at_same_cost(m, *stored, stock, moved.taken, line));
    if (keeps_cost && !typed_cost) cost = kept_cost(e.f, *stored, line, cost);
    const bool may_cost = build.costs_without_item || item;
    if (!may_cost && !typed_cost && !staying[line]) cost = 0;
    const flag_scope as_it_was(current_pws(), flag::keep_caller_cost,
                               typed_cost || (e.f.refiling() && (cost_then || (had_them && !turned))));
    // Of many pieces a unit cost can't tell the cents.
    std::optional<amount> cents = e.cost_credited(stock, line, moved.taken, cost);
    if (staying[line] && !typed_cost) cents = posted_cost(e.f, *stored, line);
    if (cents == scaled_product(moved.taken, cost, per_cent) && !is_kit(m, item)) cents.reset();
    amount worth = -cents.value_or(0);
    const amount unit_cost = stock.move(rule | (cents ? stock_rule::posted_value : 0), line,
                                        staying[line] ? movement{} : moved, cost, from, &worth);
    if (!staying[line]) former.take(from);
    // The cost of a kit whose components are listed is on their lines.
    const bool is_opened_kit = role_of(stock.kits, stock.prices, line) == kit_role::kit;
    if (!is_opened_kit || costs.number(line))
      add_cost(e, line, moved.taken, unit_cost, cents, from, typed_cost && moved.taken > 0);
    taken.put(line, from);
  }
  taken.put_into(e.f.record.get(), nv::text::taken);
  e.beside_costs.lose(m.database);
  return sum;
}

// Departments -----------------------------------------------------------------------------------------------

struct department {
  amount sales = 0, taxed = 0;
  std::map<mlDMA, amount> costs;  // by account: what was posted without a centre
};

std::vector<std::pair<mlDMA, department>> departments_of(const entry& e, const column& amounts,
                                                         const column& taxable) {
  std::vector<std::pair<mlDMA, department>> all;
  for (int line = 1; line <= std::max(amounts.lines(), e.cost_lines.lines()); ++line) {
    const mlDMA centre = e.as_sold(e.account(e.m.at.sales_account, line), line).centres[0];
    if (!centre) continue;
    auto own = std::ranges::find(all, centre, &std::pair<mlDMA, department>::first);
    department& d = (own != all.end() ? *own : all.emplace_back(centre, department{})).second;
    d.sales += amounts.number(line);
    if (taxable[line].starts_with('Y')) d.taxed += amounts.number(line);
    for (amount n = e.cost_lines.number(line); n && n <= e.last_cost_lines.number(line); ++n)
      if (!e.lines[n - 1].part[0]) d.costs[e.lines[n - 1].account] += e.lines[n - 1].amount;
  }
  return all;
}

// Each department gets its costs, the tax on what it has sold and its share of the payment, which were posted
// to none. So each balances by itself.
void spread_by_department(entry& e, const invoice_amounts& a, amount cash, amount by_card) {
  const nv_block& m = e.m;
  const composite_account tax_account = e.account(m.own.tax_account);
  const column taxable(e.f.record.get(), nv::text::taxable);
  amount taxed = 0;
  for (int line = 1; line <= a.lines.lines(); ++line)
    if (taxable[line].starts_with('Y')) taxed += a.lines.number(line);
  parted taxes{tax_account.centres[0] ? 0 : a.tax, taxed}, in_cash{cash, cash + a.on_account},
      in_drawer{cash - by_card, cash + a.on_account};
  centre_shares shares{e};
  for (const auto& [centre, d] : departments_of(e, a.lines, taxable)) {
    const amount tax = taxes.next(d.taxed), owed = d.sales + tax,
                 paid = a.on_account ? in_cash.next(owed) : owed,
                 card = by_card ? paid - in_drawer.next(owed) : 0;
    for (const auto& [account, cost] : d.costs) shares.give(account, centre, cost);
    shares.give(tax_account.account, centre, -tax);
    shares.give(e.account(m.own.cash_account).account, centre, paid - card);
    shares.give(m.card_account.account, centre, card);
    shares.give(e.account(m.at.receivable_account).account, centre, owed - paid);
  }
  shares.take_from_none();
}

// The foot --------------------------------------------------------------------------------------------------

void add_foot(entry& e, const invoice_amounts& a, amount open) {
  const nv_block& m = e.m;
  const auto add = [&](int posting_field, field account, amount debit) {
    occ_put_text(e.f.record.get(), posting_field, 0,
                 std::to_string(e.add(e.account(account), debit)).c_str());
    open -= debit;
  };
  if (a.tax || e.account(m.own.tax_account).account) add(nv::text::tax_posting, m.own.tax_account, -a.tax);
  const bool charged = open ? a.on_account != 0 : m.terms.flags && !(m.terms.flags & terms_flag::cash);
  if (charged || a.on_account) add(nv::text::account_posting, m.at.receivable_account, a.on_account);
  const amount cash = open;
  if (!charged || cash) add(nv::text::cash_posting, m.own.cash_account, cash);
  const bool spreads = m.spreads_by_centre && !e.lines.back().part[0];
  const amount by_card =
      cash || !a.on_account || m.at_till
          ? post_card_share(e, m.own, e.f.screen.get(), cash, e.account(m.own.cash_account), m.card_account)
          : 0;
  if (spreads) spread_by_department(e, a, cash, by_card);
}

composite_account receivable_of(const entry& e) {
  const composite_account shown = e.account(e.m.at.receivable_account);
  if (shown.account) return shown;
  return e.m.customers_ar_account.account ? e.m.customers_ar_account : e.m.default_ar_account;
}

money_of_sale money_in(const entry& e, const invoice_amounts& a, const posting_head& head) {
  const nv_block& m = e.m;
  return {.head = head,
          .usual = e.usual,
          .drawer = e.account(m.own.cash_account),
          .cards = m.card_account,
          .owed = receivable_of(e),
          .in_advance = m.receipts_account,
          .cash = a.cash,
          .on_account = a.on_account,
          .takes_money = m.at_till || m.paying_by_card,
          .payment_result = nv::text::payment_result,
          .was_layaway = is_layaway(e.f.old_record.get()),
          .is_layaway = is_layaway(e.f.record.get())};
}
}

static bool has_stock(int db, mlDMA address) {
  const record_ptr item = read_of(db, T_ITEM, address);
  return item && !(fixed_int(item.get(), inventory::fixed::flags) & inventory::flags::no_stock);
}

bool sells_stock(const filing& f, int line) {
  return has_stock(f.notes.database, occ_value(f.record.get(), nv::value::item, line));
}

bool post_invoice(filing& f, const invoice_amounts& amounts) {
  record_buffer* invoice = f.record.get();
  entry e(f);
  if (!goods_are_on_file(e.m.database, invoice)) return false;
  const std::optional<amount> sum = add_lines(e, amounts.lines);
  if (!sum) return false;
  const bool layaway = is_layaway(invoice);
  if (!layaway && !settle_stock(f, e, nv::text::taken, nv::text::settled)) return false;
  add_foot(e, amounts, *sum);
  move_payments(f, nv::text::account_posting, e);
  e.sales_lines.put_into(invoice, nv::text::sales_posting);
  e.cost_lines.put_into(invoice, nv::text::cost_posting);
  e.stock_lines.put_into(invoice, nv::text::stock_posting);

  const bool paid_up = fixed_int(invoice, nv::fixed::flags) & nv::flags::paid_up;
  posting_head head{.name = e.m.at.customer.in(f.screen.get()).link(),
                    .kind = static_cast<std::uint16_t>(tj::flags::normal | (paid_up ? tj::flags::paid : 0)),
                    .day = e.m.at.date.in(f.screen.get()).day(),
                    .source = tj::kind::sales_invoice};
  money_of_sale money = money_in(e, amounts, head);
  note_later_payments(f, money);
  if (layaway) head.kind |= tj::flags::voided;
  const mlDMA journal = post_entry(f, e, head, f.journal.release());
  occ_put_value(invoice, nv::value::journal, 1, journal);
  return journal && post_later_payments(f, money);
}

bool post_refund(filing& f) {
  const nv_block& m = invoice_of(f.notes);
  return post_refund_of_voided(
      f, {.cards = m.card_account,
          .in_advance = m.receipts_account.account ? m.receipts_account : m.default_ar_account,
          .takes_money = m.at_till || m.paying_by_card,
          .payment_result = nv::text::payment_result});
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

// A category of flowers that is sold as such: "30 ROSES, whichever there are". The item that stands for the
// category has its name as its number. What was ordered of it is shared out over the goods of the category,
// in proportion to what is there of each.
#include <array>
#include <numeric>
#include <optional>

#include "modules/document/records.h"
#include "modules/nv/life.h"
#include "modules/nv/lines.h"
#include "modules/selling/orders.h"
#include "slotio/typed_marks.h"
#include "tables/defaults.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/nv.h"

namespace {

struct goods {
  mlDMA item;
  amount available;  // beyond what the invoice's other lines take
  std::string number;
};

std::vector<goods> goods_of(const nv_block& m, const record_ptr& master, int line) {
  const std::string category = text_in(master.get(), inventory::text::category);
  std::vector<goods> all;
  index_cursor by_category(m.database, inventory::table, inventory::index::category);
  for (mlDMA at = by_category.is(category.c_str()).first(); at; at = by_category.next()) {
    const record_ptr item = get::read(T_ITEM, at);
    if (!item || at == head_of(master.get())->address) continue;
    const amount available = on_hand(item.get()) + taken_already(m, nv::value::item, at) -
                             on_other_lines(m, m.at.ordered, m.at.item, at, line);
    if (available > 0) all.push_back({at, available, text_in(item.get(), inventory::text::number)});
  }
  std::ranges::sort(all, {}, &goods::number);  // wherever their records lie
  return all;
}

// Whole pieces, and what is left over goes to the last that gets any. Together they are what was ordered.
std::vector<amount> shares_of(amount ordered, const std::vector<goods>& all, amount available) {
  std::vector<amount> shares;
  for (const goods& g : all)
    shares.push_back(static_cast<amount>(wide_amount{ordered} * g.available / available) / quantity_one *
                     quantity_one);
  const amount rest = ordered - std::accumulate(shares.begin(), shares.end(), amount{0});
  const auto last = std::find_if(shares.rbegin(), shares.rend(), [](amount share) { return share > 0; });
  if (last != shares.rend())
    *last += rest;
  else
    shares[std::ranges::max_element(all, {}, &goods::available) - all.begin()] = rest;
  return shares;
}

// Lists of items show what there is of the whole category. One that has stock of its own keeps its count.
void note_available(const nv_block& m, mlDMA master, amount available) {
  const std::string shown = std::to_string(available);
  if (text_in(get::read(T_ITEM, master).get(), inventory::text::stock) == shown) return;
  record_ptr item = lock_of(m.database, T_ITEM, master);
  if (!item || !has_flag(item, inventory::flags::no_stock)) return;
  occ_put_text(item.get(), inventory::text::stock, 0, shown.c_str());
  rcwrtd(m.database, item);
}

// `price`: none leaves them their own. `worth`: 0 is what the price makes. Where fewer are there than that,
// they cost their part of it.
void sell_share(nv_block& m, mlDMA address, amount quantity, std::optional<amount> price, amount worth,
                int line) {
  put_quantities(m, quantity, line);
  put_item(m, address, {}, line);
  price_item(m, get::read(T_ITEM, address), line);
  if (price) put_money(m, m.at.price, *price, line);
  settle_line(m, line);
  worth = rounded_product(worth, m.at.shipped.quantity(line), quantity);
  if (!worth || worth == m.at.line_amount.number(line)) return;
  put_money(m, m.at.line_amount, worth, line);
  calculate_line(m, line);
}

// Who grows, ships and carries what was ordered does so for each of the goods, at the same price level and
// for the same line of the order.
void name_same_firms(const nv_block& m, int from, int line) {
  for (const field f : {m.at.columns[0], m.own.sf, m.own.s2, m.own.xd, m.at.price_code, m.at.order_line})
    if (f && !f.empty(from)) f.put_linked(f.text(from), f.link(from), line);
}

// Who goes back from the price puts the item or the quantity right, and comes by the price again.
bool goes_back(const nv_block& m, int line) {
  const PWS* task = current_pws();
  return task->reqevent == field_event::previous ||
         (task->goto_line == line &&
          std::ranges::any_of(std::array{m.at.item, m.at.ordered, m.at.shipped},
                              [&](field f) { return f.prompt == task->goto_prompt; }));
}

// The price is typed last. At the till it is known as soon as the item is, or the flowers have their own.
bool is_complete(const nv_block& m, int line) {
  return (m.at_till || (m.at.price.is_current() && !goes_back(m, line))) && m.at.ordered.quantity(line) > 0;
}

// At the till: a price that is still to be typed, else the next item.
void go_on_at_till(const nv_block& m, int line, int last) {
  while (line <= last && m.at.price.number(line)) ++line;
  if (line <= last)
    m.at.price.go(line);
  else
    m.at.item.go(last_line(m) + 1);
}

bool has_item(const record_buffer* invoice, mlDMA item) {
  for (int n = occ_count_values(invoice, nv::value::item); n; --n)
    if (occ_value(invoice, nv::value::item, n) == item) return true;
  return false;
}

// Gives the last line that it has filled; 0: the line stays as it is. What a memo takes back of a category
// that its invoice sold as such has never left the goods in it.
int share_out(nv_block& m, int line) {
  const amount ordered = m.at.ordered.quantity(line);
  const mlDMA address = m.at.item.link(line);
  const record_ptr master = get::read(T_ITEM, address);
  if (!master || !stands_for_category(master.get())) return 0;
  if (const record_ptr credited = credited_sale(m); credited && has_item(credited.get(), address)) return 0;
  const std::vector<goods> all = goods_of(m, master, line);
  amount available = 0;
  for (const goods& g : all) available += g.available;
  note_available(m, address, available);
  if (!available) return 0;

  // Where an amount was agreed on, its price may have been rounded: the goods cost that amount together.
  const bool typed = has_typed_price(m, line),
             listed = m.at.price.link(line) == static_cast<mlDMA>(agreed::no),
             by_amount = !m.at_till && m.at.shipped.quantity(line) == ordered;
  std::optional<amount> price = m.at.price.number(line);
  if (!*price && !typed) price.reset();
  amount unshared = by_amount ? m.at.line_amount.number(line) : 0, left = ordered;
  const std::vector<amount> shares = shares_of(ordered, all, available);
  const auto filled = static_cast<int>(shares.size() - std::ranges::count(shares, 0));
  if (const int most = m.kind->lines.most; last_line(m) + filled - 1 > most) {
    refuses_line(m, most + 1);
    return 0;
  }
  int last = line - 1;
  for (std::size_t n = 0; n < all.size(); ++n) {
    if (!shares[n]) continue;
    if (++last > line) {
      insert_line(m, last);
      name_same_firms(m, line, last);
    }
    const amount worth = rounded_product(unshared, shares[n], left);
    sell_share(m, all[n].item, shares[n], price, worth, last);
    unshared -= worth;
    left -= shares[n];
    if (typed || (price && listed))
      mark_agreed(m.at.price, last, typed ? agreed::by_clerk : agreed::as_category);
  }
  return last;
}

}

bool share_out_category(nv_block& m, int line) {
  const PWS* task = current_pws();
  if (is_abandoned() || task->reqevent == field_event::delete_line || !is_complete(m, line)) return false;
  int last = share_out(m, line);
  if (!last || !settle_marks(m, line, last)) return last;
  if (m.at_till)
    go_on_at_till(m, line, last);
  else
    m.at.item.go(last + 1);  // not to the first: what is typed next would take its place
  return last;
}

void follow_grower(const nv_block& m, mlDMA former, mlDMA item, int line) {
  const field grower = m.at.columns[0];
  if (!grower || grower.empty(line) || is_typed(grower, line) || former == item) return;
  const record_ptr order = get::read(T_ORDER, m.own.order.link());
  const int ordered_on = line_on_order(m, order.get(), line);
  if (ordered_on && tells_typed(text_in(order.get(), ko::text::lines_typed, ordered_on), "NU")) return;
  if (grower.text(line) == get::number_of(T_NAME, grower_of(former)))
    grower.put(get::number_of(T_NAME, grower_of(item)), line);
}

// The same flowers may stand on two lines of the invoice, each from its own nursery. A memo that is put right
// has another one where nobody has typed that which its invoice told at first.
void name_growers_of_credited(const nv_block& m) {
  const field grower = m.at.columns[0];
  const record_ptr sale = grower ? credited_sale(m) : nullptr;
  if (!sale) return;
  const mlDMA former = m.doc_address ? occ_value(m.working_record, nv::value::credited, 1) : 0;
  const column told(read_of(m.database, T_INVOICE, former).get(), nv::text::column_0);
  credited_parts sold_for(m, sale.get());
  for (int line = 1; line <= last_line(m); ++line) {
    const std::string shown = grower.text(line);
    const bool was_told =
        std::ranges::count(told.texts, shown) && !is_typed(grower, line) && !is_as_filed(m, line);
    const std::string named = was_told ? "" : shown;
    const marks of = marks_of(m, line);
    const int sold_on = sold_for.take(m, {.item = m.at.item.link(line),
                                          .serial = of.serial,
                                          .lot = of.lot,
                                          .quantity = m.at.shipped.quantity(line, quantity_one),
                                          .price = m.at.price.number(line),
                                          .department = 0,
                                          .grower = named});
    if (named.empty() && sold_on) grower.put(text_in(sale.get(), nv::text::column_0, sold_on), line);
  }
}

// There were none of its goods then, or its price was never seen. What is filed already stays as it is.
static bool was_filed_as_such(const nv_block& m, int line) {
  return m.doc_address && has_item(m.working_record, m.at.item.link(line));
}

// What the order says of account and tax holds for all of them. What another firm grows for the order comes
// from there, and is bought as it was ordered.
bool share_out_categories(nv_block& m, bool as_shipped) {
  bool shared = false;
  const field grower = m.at.columns[0];
  const std::string own = default_text(m.database, defaults::settings::own_name);
  for (int line = last_line(m); line > 0; --line) {
    if (grower && !grower.empty(line) && grower.text(line) != own) continue;
    if (was_filed_as_such(m, line)) continue;
    const composite_account account = m.at.sales_account.account(line);
    const std::string taxable = m.at.taxable.text(line);
    const amount ordered = m.at.ordered.quantity(line),
                 wanted = as_shipped ? m.at.shipped.quantity(line) : ordered;
    if (wanted <= 0) continue;
    if (wanted != ordered) m.at.ordered.put_quantity(wanted, line);
    int last = share_out(m, line);
    if (!last) {
      if (wanted != ordered) m.at.ordered.put_quantity(ordered, line);
      continue;
    }
    if (ordered > wanted)  // the rest is still to come
      m.at.ordered.put_quantity(m.at.ordered.quantity(last) + ordered - wanted, last);
    shared = true;
    for (int n = line; n <= last; ++n) {
      m.at.sales_account.put_account(account, n);
      m.at.taxable.put(taxable, n);
    }
    settle_marks(m, line, last);
  }
  return shared;
}

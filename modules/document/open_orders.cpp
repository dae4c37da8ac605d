#include "open_orders.h"

#include <array>
#include <chrono>
#include <set>

#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "tables/bq.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/ko.h"
#include "tables/nv.h"
#include "tables/vb.h"

const order_kind sales_orders{
    .invoices = T_INVOICE,
    .order = {ko::text::ordered,
              ko::text::open,
              ko::text::description,
              ko::text::unit_price,
              {ko::value::item, ko::value::serial, ko::value::lot, ko::value::location},
              ko::text::kit_mark},
    .invoice = {nv::text::ordered,
                nv::text::shipped,
                nv::text::description,
                nv::text::unit_price,
                {nv::value::item, nv::value::serial, nv::value::lot, nv::value::location},
                nv::text::kit_mark},
    .left = ko::text::invoices_left,
    .untracked = ko::text::standing,
    .accounts = ko::value::line_account,
    .centres = {ko::value::line_centre_2, ko::value::line_centre_3, ko::value::line_centre_4},
    .job = ko::value::line_job,
    .flags = ko::fixed::flags,
    .completed = ko::flags::completed,
    .backordered = ko::flags::backordered,
    .last_used = ko::fixed::last_invoiced,
    .items_list = inventory::value::orders,
    .marks_list = inventoryaux::value::orders,
    .line_id = ko::text::line_id,
    .last_line_id = ko::text::last_line_id,
    .excess = ko::text::excess,
    .closed_by_hand = ko::text::closed_by_hand,
    .served_line = nv::text::order_line,
    .served_quantity = nv::text::order_quantity,
    .rest_when_voided = nv::text::order_rest,
    .invoice_flags = nv::fixed::flags,
    .voided = nv::flags::voided,
    .contains_backorders = "Sales Order contains backordered items",
};

const order_kind purchase_orders{
    .invoices = T_VB,
    .order = {bq::text::ordered,
              bq::text::open,
              bq::text::description,
              bq::text::unit_cost,
              {bq::value::item, bq::value::serial, bq::value::lot, bq::value::location}},
    .invoice = {vb::text::ordered,
                vb::text::received,
                vb::text::description,
                vb::text::unit_price,
                {vb::value::item, vb::value::serial, vb::value::lot, vb::value::location}},
    .left = bq::text::receipts_left,
    .untracked = bq::text::untracked,
    .accounts = bq::value::line_account,
    .centres = {bq::value::line_centre_2, bq::value::line_centre_3, bq::value::line_centre_4},
    .job = bq::value::line_job,
    .flags = bq::fixed::flags,
    .completed = bq::flags::closed,
    .backordered = bq::flags::backordered,
    .never_completed = bq::flags::never_closed,
    .last_used = bq::fixed::last_receipt,
    .items_list = inventory::value::purchase_orders,
    .marks_list = inventoryaux::value::purchase_orders,
    .line_id = bq::text::line_id,
    .last_line_id = bq::text::last_line_id,
    .excess = bq::text::excess,
    .closed_by_hand = bq::text::closed_by_hand,
    .served_line = vb::text::order_line,
    .served_quantity = vb::text::order_quantity,
    .rest_when_voided = vb::text::order_rest,
    .invoice_flags = vb::fixed::flags,
    .voided = vb::flags::voided,
    .contains_backorders = "Purchase Order contains backordered items",
};

namespace {

// Lines -----------------------------------------------------------------------------------------------------

struct goods {
  mlDMA item, marks[3];  // serial number, lot, location
  std::string description;
  amount price;
  bool is_summary;  // of hidden lines, or its reversal
};

bool has_code(const column& codes, const char* code, int line) {
  return list_shares_item(codes[line].c_str(), code);
}

std::vector<goods> goods_of(const record_buffer* r, const goods_fields& at, int lines) {
  const column texts(r, at.description), prices(r, at.price), codes(r, at.codes);
  std::vector<goods> all(lines + 1);
  for (int line = 1; line <= lines; ++line) {
    all[line] = {
        occ_value(r, at.goods[0], line), {}, texts[line], prices.number(line), has_code(codes, "S,R", line)};
    for (int n = 0; n < 3 && all[line].item; ++n) all[line].marks[n] = occ_value(r, at.goods[n + 1], line);
  }
  return all;
}

// Floral firms take orders for a whole category, "30 ROSES", and deliver whichever roses there are. What was
// delivered so stays delivered when the item that stood for the category has got another number since.
bool stands_for(int db, mlDMA ordered, mlDMA sent, bool stood_for_it) {
  if (!floral_mode() || !ordered || !sent) return false;
  const record_ptr item(rcred(db, ordered));
  const std::string category = text_in(record_ptr(rcred(db, sent)).get(), inventory::text::category);
  return !category.empty() && (category == text_in(item.get(), inventory::text::number) ||
                               (stood_for_it && category == text_in(item.get(), inventory::text::category)));
}

// Of what is left, which is below 0 when too many have come.
amount still_awaited(amount rest, amount ordered) {
  return ordered < 0 ? std::min<amount>(rest, 0) : std::max<amount>(rest, 0);
}

// What an order waits for, by line from 1.
struct open_lines {
  open_lines(const order_kind& kind, const record_buffer* order)
      : ordered(order, kind.order.ordered),
        open(order, kind.order.delivered),
        excess(order, kind.excess),
        codes(order, kind.order.codes) {}

  int lines() const { return open.lines(); }
  amount rest(int line) const { return open.quantity(line) - excess.quantity(line); }
  void put_rest(int line, amount rest) {
    const amount waits = still_awaited(rest, ordered.quantity(line));
    if (waits != open.quantity(line)) open.put(line, quantity_text(waits));
    if (waits - rest != excess.quantity(line))
      excess.put(line, waits == rest ? "" : quantity_text(waits - rest));
  }
  void take(int line, amount quantity) {
    if (quantity) put_rest(line, rest(line) - quantity);
  }
  bool is_summary(int line) const { return has_code(codes, "S,R", line); }
  void settle_summaries() {
    bool waits = false;  // a hidden line above
    for (int line = 1; line <= codes.lines(); ++line) {
      const bool begins_group = line > 1 && is_summary(line - 1);
      if (!is_summary(line))
        waits = (waits && !begins_group) || (has_code(codes, "H", line) && open.quantity(line));
      else if (const amount rest = waits ? ordered.quantity(line) : 0; rest != this->rest(line))
        put_rest(line, rest);
    }
  }
  void put_into(const order_kind& kind, record_buffer* order) {
    settle_summaries();
    open.put_into(order, kind.order.delivered);
    excess.put_into(order, kind.excess);
  }

  column ordered, open, excess, codes;
};

// The lines of an invoice beside those of its order, both from 1.
struct delivery {
  delivery(const order_kind& kind, const record_buffer* invoice, const record_buffer* order)
      : db(order->database),
        ordered(invoice, kind.invoice.ordered),
        delivered(invoice, kind.invoice.delivered),
        order(kind, order),
        last(std::max(delivered.lines(), occ_count_values(invoice, kind.invoice.goods[0]))),
        sent(goods_of(invoice, kind.invoice, last)),
        wanted(goods_of(order, kind.order, this->order.lines())) {}

  // An item without any quantity is one piece, as it is for the stock.
  amount quantity(int line) const {
    if (sent[line].is_summary) return 0;
    return delivered.quantity(line, sent[line].item && ordered[line].empty() ? quantity_one : 0);
  }

  static bool names(const goods& g, const goods& w) {
    return g.item ? g.description.starts_with(w.description) : g.description == w.description;
  }

  // The descriptions tell the lines for one item apart, and those without an item. One that the clerk has
  // changed on the invoice belongs to a line that no other names; without an item, to one of the same price.
  std::vector<int> order_lines_for(int line) const {
    const goods& g = sent[line];
    std::vector<int> named, others, taken;
    for (int n = 1; n <= order.lines(); ++n) {
      const goods& w = wanted[n];
      const bool fits = g.item ? w.item == g.item && (!w.marks[0] || w.marks[0] == g.marks[0])
                               : names(g, w) || (!w.item && g.price && w.price == g.price);
      if (!fits || w.is_summary) continue;
      const bool has_own = std::any_of(sent.begin() + 1, sent.end(),
                                       [&](const goods& s) { return s.item == g.item && names(s, w); });
      (names(g, w) ? named : has_own ? taken : others).push_back(n);
    }
    if (!named.empty()) return named;
    if (g.item) std::ranges::copy(taken, std::back_inserter(others));
    return others;
  }

  // They get what the lines for just that item don't wait for.
  std::vector<int> category_lines_for(int line) const {
    const mlDMA item = sent[line].item;
    std::vector<int> lines;
    for (int n = 1; n <= order.lines(); ++n)
      if (wanted[n].item != item && stands_for(db, wanted[n].item, item, has_got_others.contains(n)))
        lines.push_back(n);
    return lines;
  }

  // An item that stands there twice, by itself and in a kit, is delivered line by line, as the invoice has
  // taken over those that were open.
  std::vector<int> open_lines_for(int line, const column& open_before) const {
    std::vector<int> lines = order_lines_for(line);
    if (lines.size() < 2) return lines;
    auto earlier = std::count_if(sent.begin() + 1, sent.begin() + line, [&](const goods& g) {
      return g.item == sent[line].item && g.marks[0] == sent[line].marks[0] &&
             g.description == sent[line].description;
    });
    const auto own =
        std::ranges::find_if(lines, [&](int n) { return open_before.quantity(n) && !earlier--; });
    if (own != lines.end()) std::rotate(lines.begin(), own, own + 1);
    return lines;
  }

  int db;
  column ordered, delivered;
  open_lines order;
  int last;  // line of the invoice
  std::vector<goods> sent, wanted;
  std::set<int> has_got_others;  // lines of the order that the invoice had served without their own item
};

// Gives what each line of the order has got. An invoice that comes again gives to the lines that it had
// served, by `before`: each of its lines first to its own, so that none takes the share of another. What no
// line waits for is the first one's excess.
std::vector<amount> lower_open_quantities(delivery& d, std::vector<amount> before, bool& backordered) {
  const column open_before = d.order.open;
  std::vector<amount> got(d.order.lines() + 1);
  struct sent_line {
    amount left;
    std::vector<int> lines;  // of the order, its own first
    std::set<int> served = {};
  };
  std::vector<sent_line> sent;
  for (int line = 1; line <= d.last; ++line) {
    sent.push_back({d.quantity(line), d.open_lines_for(line, open_before)});
    std::ranges::copy(d.category_lines_for(line), std::back_inserter(sent.back().lines));
  }
  const auto give = [&](sent_line& s, int n, amount wanted) {
    const amount part =
        s.left > 0 ? std::clamp<amount>(wanted, 0, s.left) : std::clamp<amount>(wanted, s.left, 0);
    if (!part) return amount{0};
    d.order.take(n, part);
    got[n] += part;
    s.left -= part;
    s.served.insert(n);
    return part;
  };
  const auto give_again = [&](sent_line& s, int n) { before[n] -= give(s, n, before[n]); };
  const auto give_rest = [&](sent_line& s, int n) { give(s, n, d.order.rest(n)); };
  for (sent_line& s : sent)
    if (!s.lines.empty()) give_again(s, s.lines.front());
  for (sent_line& s : sent)
    if (!s.served.empty()) give_rest(s, s.lines.front());
  for (sent_line& s : sent)
    for (const int n : s.lines) give_again(s, n);
  for (sent_line& s : sent)
    for (const int n : s.lines) give_rest(s, n);
  for (sent_line& s : sent)
    if (!s.lines.empty()) give(s, s.lines.front(), s.left);
  for (int line = 1; line <= d.last; ++line)
    backordered |= d.ordered.quantity(line) > d.quantity(line) &&
                   std::ranges::any_of(sent[line - 1].served, [&](int n) { return d.order.rest(n) > 0; });
  return got;
}

std::set<int> served_with_others(const order_kind& kind, const record_buffer* invoice,
                                 const std::vector<goods>& wanted, const std::vector<amount>& served) {
  std::set<int> lines;
  for (int n = 1; n < std::min(std::ssize(wanted), std::ssize(served)); ++n)
    if (served[n] && !occ_locate_value(invoice, kind.invoice.goods[0], wanted[n].item)) lines.insert(n);
  return lines;
}

// A line has its number from its first delivery on. Those of an order begin at the clock, so that no two
// orders have the same. The order keeps the last one, and behind it the first.
column numbered_lines(const order_kind& kind, record_buffer* order) {
  column ids(order, kind.line_id);
  amount last = number_in(order, kind.last_line_id);
  if (!last) {
    last = std::chrono::system_clock::now().time_since_epoch() / std::chrono::milliseconds(1);
    put_number_in(order, kind.last_line_id, 2, last);
  }
  for (int line = 1, lines = column(order, kind.order.delivered).lines(); line <= lines; ++line)
    if (ids[line].empty()) ids.put_number(line, ++last);
  ids.put_into(order, kind.line_id);
  put_number_in(order, kind.last_line_id, 1, last);
  return ids;
}

// One that the clerk has copied still has the number of the original, and what that waits for.
void begin_copied_lines(const order_kind& kind, record_buffer* order, open_lines& lines) {
  column ids(order, kind.line_id);
  for (int line = ids.lines(); line > 1; --line) {
    const auto own = ids.texts.begin() + line - 1, original = std::find(ids.texts.begin(), own, *own);
    if (own->empty() || original == own) continue;
    const auto of = static_cast<int>(original - ids.texts.begin()) + 1;
    if (lines.open[line] == lines.open[of]) lines.open.put(line, lines.ordered[line]);
    lines.excess.put(line, "");
    own->clear();
  }
  ids.put_into(order, kind.line_id);
}

// The line of the stored order that has this number. 0: nothing has come of it yet.
int line_numbered(const order_kind& kind, const record_buffer* order, const std::string& id) {
  const column ids(order, kind.line_id);
  const auto own = std::ranges::find(ids.texts, id);
  return id.empty() || own == ids.texts.end() ? 0 : static_cast<int>(own - ids.texts.begin()) + 1;
}

// What has come was another item.
void begin_lines_of_other_items(const order_kind& kind, record_buffer* order, const record_buffer* before) {
  column ids(order, kind.line_id);
  for (int line = 1; line <= ids.lines(); ++line)
    if (const int was = line_numbered(kind, before, ids[line]);
        was && occ_value(before, kind.order.goods[0], was) != occ_value(order, kind.order.goods[0], line))
      ids.put(line, "");
  ids.put_into(order, kind.line_id);
}

void note_served_lines(const order_kind& kind, record_buffer* invoice, const column& ids,
                       const std::vector<amount>& got) {
  column lines, quantities;
  for (int n = 1; n < std::ssize(got); ++n)
    if (got[n]) {
      lines.put(lines.lines() + 1, ids[n]);
      quantities.put(quantities.lines() + 1, quantity_text(got[n]));
    }
  if (lines.texts.empty()) lines.put(1, "0");  // it has served none
  lines.put_into(invoice, kind.served_line);
  quantities.put_into(invoice, kind.served_quantity);
}

// By line of the order. Without an invoice, none.
std::vector<amount> served_by(const order_kind& kind, const record_buffer* invoice, const column& ids) {
  std::vector<amount> quantities(ids.lines() + 1);
  if (!invoice) return quantities;
  const column served(invoice, kind.served_line), each(invoice, kind.served_quantity);
  for (int n = 1; n <= served.lines(); ++n)
    if (const auto own = std::ranges::find(ids.texts, served[n]); own != ids.texts.end())
      quantities[own - ids.texts.begin() + 1] += each.quantity(n);
  return quantities;
}

// What a line gets back of `left`: no more than was ordered. `left` is below 0 for a credit memo, and for
// goods that were ordered to go back.
amount given_back(amount left, amount open, amount ordered) {
  if (ordered < 0) return std::max(left, std::min<amount>(ordered - open, 0));
  return std::max(std::min(left, std::max<amount>(ordered - open, 0)), std::min<amount>(-open, 0));
}

// An older invoice doesn't say which lines it has served. That of the same number gets it first.
void take_back_from_likely_lines(delivery& d) {
  for (int line = 1; line <= d.last; ++line) {
    std::vector<int> lines = d.order_lines_for(line);
    std::stable_partition(lines.begin(), lines.end(), [&](int n) { return n == line; });
    std::ranges::copy(d.category_lines_for(line), std::back_inserter(lines));
    amount left = d.quantity(line);
    for (const int n : lines) {
      const amount open = d.order.open.quantity(n);
      const amount ordered = d.order.ordered.quantity(n, std::max<amount>(open + left, 0));
      const amount back = given_back(left, open, ordered);
      left -= back;
      d.order.take(n, -back);
    }
  }
}

bool are_the_same(const goods& one, const goods& other) {
  return one.item == other.item && one.marks[0] == other.marks[0] &&
         (one.item || one.description == other.description);
}

// What has come too many on one line serves another that waits for the same goods.
void share_excess(open_lines& lines, const std::vector<goods>& wanted) {
  const auto same = [&](int a, int b) { return are_the_same(wanted[a], wanted[b]); };
  for (int from = 1; from <= lines.lines(); ++from)
    for (int to = 1; to <= lines.lines() && lines.excess.quantity(from) > 0; ++to)
      if (lines.open.quantity(to) > 0 && same(from, to)) {
        const amount moved = std::min(lines.excess.quantity(from), lines.open.quantity(to));
        lines.take(from, -moved);
        lines.take(to, moved);
      }
  // The rest stays with the first of them: wherever it came about, the order looks the same.
  for (int from = lines.lines(); from > 1; --from)
    for (int to = 1; to < from && lines.excess.quantity(from) > 0; ++to)
      if (lines.ordered.quantity(to) >= 0 && same(from, to)) {
        const amount moved = lines.excess.quantity(from);
        lines.take(from, -moved);
        lines.take(to, moved);
      }
}

// Once excess was shared, a line may get back more than was ordered on it, and another one that much less.
void share_what_came_back(open_lines& lines, const std::vector<goods>& wanted) {
  for (int from = 1; from <= lines.lines(); ++from) {
    const amount ordered = lines.ordered.quantity(from);
    amount surplus = ordered > 0 ? lines.rest(from) - ordered : 0;
    for (int to = 1; surplus > 0 && to <= lines.lines(); ++to) {
      const amount moved = std::min(surplus, lines.ordered.quantity(to) - lines.rest(to));
      if (moved <= 0 || !are_the_same(wanted[from], wanted[to])) continue;
      lines.take(from, moved);
      lines.take(to, -moved);
      surplus -= moved;
    }
  }
}

// The order -------------------------------------------------------------------------------------------------

// An earlier version that counts. Null: there is none.
bool stands(const order_kind& kind, const record_buffer* before) {
  return before && !(fixed_int(before, kind.invoice_flags) & kind.voided);
}

bool have_same_texts(const record_buffer* one, const record_buffer* other,
                     std::initializer_list<int> fields) {
  return std::ranges::all_of(
      fields, [&](int field) { return column(one, field).texts == column(other, field).texts; });
}

// Then its order isn't on backorder for another reason.
bool is_as_before(const order_kind& kind, const record_buffer* invoice, const record_buffer* before) {
  return stands(kind, before) &&
         have_same_texts(invoice, before, {kind.invoice.ordered, kind.served_line, kind.served_quantity});
}

// An invoice that is filed again with the same goods tells nothing new, as long as the order has the lines
// that these went to.
bool brings_the_same(const order_kind& kind, const record_buffer* order, const record_buffer* invoice,
                     const record_buffer* before) {
  const int lines = std::max(occ_count_values(invoice, kind.invoice.goods[0]),
                             occ_count_values(before, kind.invoice.goods[0]));
  for (const int field : kind.invoice.goods)
    for (int line = 1; line <= lines; ++line)
      if (occ_value(invoice, field, line) != occ_value(before, field, line)) return false;
  const column served(before, kind.served_line), ids(order, kind.line_id);
  const auto is_there = [&](const std::string& id) { return std::ranges::count(ids.texts, id) != 0; };
  return served.lines() && std::ranges::all_of(served.texts, is_there) &&
         have_same_texts(invoice, before,
                         {kind.invoice.ordered, kind.invoice.delivered, kind.invoice.description});
}

// It was the invoice that has put the order on backorder, and no other has brought anything. `got`, by line:
// what the order has of the invoice now. The clerk may say so, too, and is left alone.
bool had_it_on_backorder(const order_kind& kind, const record_buffer* invoice, const open_lines& lines,
                         const std::vector<amount>& got) {
  if (!invoice) return false;
  for (int line = 1; line <= lines.lines(); ++line)
    if (!lines.is_summary(line) && lines.rest(line) + got[line] != lines.ordered.quantity(line)) return false;
  return leaves_a_rest(kind, invoice);
}

void complete(const order_kind& kind, record_buffer* order) {
  if (!(fixed_int(order, kind.flags) & kind.never_completed))
    put_flags(order, kind.flags, kind.completed, true);
}

bool has_quantities(const record_buffer* order, int field) {
  return std::ranges::any_of(column(order, field).texts,
                             [](const std::string& text) { return quantity_of(text.c_str()); });
}
bool has_open_quantities(const order_kind& kind, const record_buffer* order) {
  return has_quantities(order, kind.order.delivered);
}

bool is_completed(const order_kind& kind, const record_buffer* order) {
  return fixed_int(order, kind.flags) & kind.completed;
}

bool has_had_its_last(const order_kind& kind, const record_buffer* order) {
  return is_completed(kind, order) && text_in(order, kind.left) == "0";
}

// With a rest, which may have come since. An order that has had its last delivery may have a rest too.
bool is_closed_by_hand(const order_kind& kind, const record_buffer* order) {
  return is_completed(kind, order) && !has_had_its_last(kind, order) &&
         (has_open_quantities(kind, order) || text_length(occ_text(order, kind.closed_by_hand, 1)));
}

void open_again(const order_kind& kind, record_buffer* order) {
  put_flags(order, kind.flags, kind.completed, false);
  list_as_open(kind, order, true);
}

void deliver_lines(const order_kind& kind, record_buffer* order, record_buffer* invoice,
                   const record_buffer* before, bool tells) {
  const bool stays_closed = is_closed_by_hand(kind, order);
  const column ids = numbered_lines(kind, order);
  delivery d(kind, invoice, order);
  bool backordered = false;
  const std::vector<amount> served = served_by(kind, before, ids);
  d.has_got_others = served_with_others(kind, before, d.wanted, served);
  const std::vector<amount> got = lower_open_quantities(d, served, backordered);
  const bool was_short = had_it_on_backorder(kind, before, d.order, got);
  note_served_lines(kind, invoice, ids, got);
  share_excess(d.order, d.wanted);
  d.order.put_into(kind, order);
  occ_put_text(order, kind.closed_by_hand, 0, stays_closed ? "Y" : "");
  if (!has_open_quantities(kind, order)) {
    put_flags(order, kind.flags, kind.backordered, false);
    complete(kind, order);
    list_as_open(kind, order, false);
  } else if (!stays_closed) {
    if ((backordered || was_short) && !is_as_before(kind, invoice, before))
      put_flags(order, kind.flags, kind.backordered, backordered);
    if (is_completed(kind, order) && !has_had_its_last(kind, order))
      open_again(kind, order);  // goods go back
    if (tells) show_alert(alert::plain, kind.contains_backorders);
  }
}

// Of an order for so many deliveries; 0: it has had its last. -1: it is for any number.
amount deliveries_left(const order_kind& kind, const record_buffer* order) {
  constexpr amount any_number = 0xFFFF;
  const amount left = number_in(order, kind.left);
  return left < 0 || left == any_number ? -1 : left;
}

void put_deliveries_left(const order_kind& kind, record_buffer* order, amount left) {
  occ_put_text(order, kind.left, 0, std::to_string(left).c_str());
}

}

std::size_t state_of_order(const order_kind& kind, const record_buffer* order) {
  static_assert(ko::flags::voided == bq::flags::voided);
  if (!order) return 0;
  const std::int64_t flags = fixed_int(order, kind.flags) & (kind.completed | ko::flags::voided);
  return std::hash<std::string>()(std::string(occ_text(order, kind.order.delivered, 0)) + ' ' +
                                  occ_text(order, kind.order.price, 0) + ' ' + std::to_string(flags) + ' ' +
                                  std::to_string(fixed_int(order, kind.last_used)));
}

bool order_is_as_noted(std::size_t& noted, std::size_t now, const std::string& order) {
  if (!noted || now == noted) return true;
  const std::string question =
      order + (now ? " has been changed, or used for another document,\xFE" : " has been deleted ") +
      "since it was taken over - file anyway";
  if (!ask_yes_no(message::caution, question.c_str())) return refuse_filing(nullptr);
  noted = now;
  return true;
}

void note_order(noted_orders& noted, field named, mlDMA order, std::size_t state, std::size_t prices) {
  const auto at =
      std::ranges::find_if(noted, [&](const noted_order& n) { return !n.order || n.order == order; });
  if (at != noted.end() && (!at->order || !occ_locate_value(0, named, order))) *at = {order, state, prices};
}

bool orders_are_as_noted(int db, noted_orders& noted, const noted_kind& kind, field named) {
  for (auto& [order, state, prices] : noted) {
    const int line = order ? occ_locate_value(0, named, order) : 0;
    if (!line) continue;
    const record_ptr now = read_of(db, kind.table, order);
    if (now && kind.serves && kind.serves(now.get(), prices)) continue;
    const std::string name = now ? kind.name(now.get()) : named.text(line);
    if (!order_is_as_noted(state, now ? kind.state(now.get()) : 0, name)) return false;
  }
  return true;
}

bool leaves_a_rest(const order_kind& kind, const record_buffer* invoice) {
  const column ordered(invoice, kind.invoice.ordered), delivered(invoice, kind.invoice.delivered);
  for (int line = 1; line <= ordered.lines(); ++line)
    if (ordered.quantity(line) > delivered.quantity(line)) return true;
  return false;
}

static amount too_many(const open_lines& lines) {
  amount sum = 0;
  for (int line = 1; line <= lines.excess.lines(); ++line) sum += std::abs(lines.excess.quantity(line));
  return sum;
}

// Of the lines that the invoice has served, in its order. "": the line is gone.
static std::vector<std::string> rests_of(const order_kind& kind, const record_buffer* order,
                                         const record_buffer* invoice) {
  const open_lines lines(kind, order);
  std::vector<std::string> rests;
  for (const std::string& id : column(invoice, kind.served_line).texts) {
    const int line = line_numbered(kind, order, id);
    rests.push_back(line ? quantity_text(lines.rest(line)) : "");
  }
  return rests;
}

void note_rest(const order_kind& kind, const record_buffer* order, record_buffer* invoice) {
  column rests;
  rests.texts = rests_of(kind, order, invoice);
  rests.put_into(invoice, kind.rest_when_voided);
}

static bool waits_for_all_of(const order_kind& kind, const record_buffer* order,
                             const record_buffer* invoice) {
  if (has_another_order(kind, order, invoice)) return true;
  if (has_had_its_last(kind, order)) return false;
  if (!is_tracked(kind, order)) return true;
  const column noted(invoice, kind.rest_when_voided);
  if (noted.lines() && noted.texts == rests_of(kind, order, invoice)) return true;  // nothing has come since
  open_lines lines(kind, order);
  const amount before = too_many(lines);
  const std::vector<amount> brought = served_by(kind, invoice, column(order, kind.line_id));
  for (int line = 1; line < std::ssize(brought); ++line) {  // what came too many came so the first time, too
    const amount ordered = lines.ordered.quantity(line);
    lines.take(line, std::clamp(brought[line], std::min<amount>(ordered, 0), std::max<amount>(ordered, 0)));
  }
  share_excess(lines, goods_of(order, kind.order, lines.lines()));
  return too_many(lines) <= before;
}

bool may_deliver_again(const order_kind& kind, const record_buffer* order, const record_buffer* invoice,
                       const std::string& name) {
  return waits_for_all_of(kind, order, invoice) || delivers_too_much_again(name);
}

bool delivers_too_much_again(const std::string& name) {
  return ask_yes_no(message::caution,
                    (name + " waits for less than this invoice brings - unvoid anyway").c_str());
}

bool has_another_order(const order_kind& kind, const record_buffer* order, const record_buffer* invoice) {
  const column served(invoice, kind.served_line), ids(order, kind.line_id);
  if (const amount first = number_in(order, kind.last_line_id, 2))
    return served.number(1) && served.number(1) < first;
  return served.number(1) && std::ranges::none_of(served.texts, [&](const std::string& id) {
           return std::ranges::find(ids.texts, id) != ids.texts.end();
         });
}

bool is_tracked(const order_kind& kind, const record_buffer* order) {
  return !text_length(occ_text(order, kind.untracked, 1));
}

void list_as_open(const order_kind& kind, const record_buffer* order, bool open) {
  const int db = order->database;
  const mlDMA address = head_of(order)->address;
  for (const int value : kind.order.goods) {
    const bool items = value == kind.order.goods[0];
    const int list = items ? kind.items_list : kind.marks_list;
    for (int line = occ_count_values(order, value); line; --line) {
      const mlDMA goods = occ_value(order, value, line);
      if (occ_locate_value(order, value, goods) != line) continue;  // a popular item's list is long
      record_ptr r = lock_of(db, items ? T_ITEM : T_AUX, goods);
      if (r && (open ? add_link(r.get(), list, address, true) : remove_link(r.get(), list, address)))
        rcwrtd(db, r);
    }
  }
}

void keep_delivery(const order_kind& kind, record_buffer* invoice, const record_buffer* before) {
  for (const int field : {kind.served_line, kind.served_quantity})
    column(before, field).put_into(invoice, field);
}

void take_back_delivery(const order_kind& kind, record_buffer* order, const record_buffer* invoice,
                        undo why) {
  const bool tracked = is_tracked(kind, order);
  if ((!tracked && why == undo::refile) || has_another_order(kind, order, invoice)) return;
  const bool stays_closed = is_closed_by_hand(kind, order);
  if (const amount left = deliveries_left(kind, order); left > 0 || has_had_its_last(kind, order))
    put_deliveries_left(kind, order, left + 1);
  if (!tracked) {
    if (!stays_closed) open_again(kind, order);
    return;
  }
  delivery d(kind, invoice, order);
  if (text_length(occ_text(invoice, kind.served_line, 1))) {
    const std::vector<amount> served = served_by(kind, invoice, column(order, kind.line_id));
    for (int line = 1; line < std::ssize(served); ++line) d.order.take(line, -served[line]);
  } else {
    take_back_from_likely_lines(d);
  }
  share_excess(d.order, d.wanted);
  share_what_came_back(d.order, d.wanted);
  d.order.put_into(kind, order);
  if (why != undo::refile &&
      had_it_on_backorder(kind, invoice, d.order, std::vector<amount>(d.order.lines() + 1)))
    put_flags(order, kind.flags, kind.backordered, false);
  const bool has_all = has_quantities(order, kind.order.ordered) && !has_open_quantities(kind, order);
  if (!stays_closed && !has_all) open_again(kind, order);
}

// An untracked order counts an invoice once, however often that is filed, and only while it stands.
static void deliver_anew(const order_kind& kind, record_buffer* order, record_buffer* invoice,
                         const record_buffer* before, bool tells) {
  const bool tracked = is_tracked(kind, order), again = stands(kind, before);
  if (again) take_back_delivery(kind, order, before, undo::refile);
  if (const amount left = deliveries_left(kind, order); left > 0 && (tracked || !again)) {
    put_deliveries_left(kind, order, left - 1);
    if (left == 1) {
      complete(kind, order);
      if (is_completed(kind, order)) list_as_open(kind, order, false);
    }
  }
  if (tracked) deliver_lines(kind, order, invoice, before, tells);
}

void deliver_order(const order_kind& kind, record_buffer* order, record_buffer* invoice,
                   const record_buffer* before, bool tells) {
  if (before && has_another_order(kind, order, before)) return keep_delivery(kind, invoice, before);
  if (!stands(kind, before) || !is_tracked(kind, order) || !brings_the_same(kind, order, invoice, before))
    return deliver_anew(kind, order, invoice, before, tells);
  keep_delivery(kind, invoice, before);
  if (tells && has_open_quantities(kind, order) && !is_closed_by_hand(kind, order))
    show_alert(alert::plain, kind.contains_backorders);
}

void settle_summaries(const order_kind& kind, record_buffer* order) {
  open_lines(kind, order).put_into(kind, order);
}

static void show_rest(field ordered, field open, amount rest, int line) {
  const amount waits = still_awaited(rest, ordered.quantity(line));
  open.put_quantity(waits, line);
  labelled("XS").put(waits == rest ? "" : quantity_text(waits - rest), line);
}

void follow_ordered(field ordered, field open, amount before, int line) {
  const amount rest = open.quantity(line) - labelled("XS").quantity(line);
  show_rest(ordered, open, rest + ordered.quantity(line) - before, line);
}

// The copy of a line has the number of the original, which has got it all.
amount delivered_of(const order_kind& kind, const record_buffer* stored, field item, int line) {
  const column ids(0, labelled("LN"));
  const int was = line_numbered(kind, stored, ids[line]);
  if (!was || occ_value(stored, kind.order.goods[0], was) != item.link(line) ||
      std::ranges::find(ids.texts, ids[line]) != ids.texts.begin() + line - 1)
    return 0;
  const open_lines before(kind, stored);
  return before.ordered.quantity(was) - before.rest(was);
}

void follow_item(const order_kind& kind, const record_buffer* stored, field item, field ordered, field open,
                 int line) {
  const field id = labelled("LN");
  const int was = line_numbered(kind, stored, id.text(line));
  if (!was) return;
  const open_lines before(kind, stored);
  const column ids(stored, kind.line_id);
  const auto is_back = [&](int n) {
    return item.link(line + n) == occ_value(stored, kind.order.goods[0], was + n);
  };
  const auto show = [&](int n, amount came) {
    show_rest(ordered, open, ordered.quantity(line + n) - came, line + n);
  };
  const auto came = [&](int n) { return before.ordered.quantity(was + n) - before.rest(was + n); };
  show(0, is_back(0) ? came(0) : 0);
  // The components of a kit have come back with it
  for (int n = 1; is_back(0) && item.link(line + n) && id.empty(line + n) && is_back(n); ++n) {
    const std::vector<std::string> shown = column(0, id).texts;
    if (ids[was + n].empty() || std::ranges::count(shown, ids[was + n])) break;
    id.put(ids[was + n], line + n);
    show(n, came(n));
  }
}

// A quantity that the clerk has typed holds, whatever has come too many before.
void cap_open_quantities(const order_kind& kind, record_buffer* order, const record_buffer* before) {
  if (before) begin_lines_of_other_items(kind, order, before);
  open_lines lines(kind, order);
  begin_copied_lines(kind, order, lines);
  for (int line = 1; line <= lines.lines(); ++line)
    if (const amount typed = lines.open.quantity(line)) {
      lines.excess.put(line, "");
      lines.put_rest(line, typed);
    }
  if (lines.excess.lines()) share_excess(lines, goods_of(order, kind.order, lines.lines()));
  lines.put_into(kind, order);
}

// Lines that its invoices may know: they are gone, or for other goods.
static bool has_lost_lines(const order_kind& kind, const record_buffer* order, const record_buffer* before) {
  const column ids(before, kind.line_id);
  const std::vector<goods> were = goods_of(before, kind.order, ids.lines()),
                           are = goods_of(order, kind.order, column(order, kind.line_id).lines());
  for (int line = 1; line <= ids.lines(); ++line) {
    if (ids[line].empty()) continue;
    const int now = line_numbered(kind, order, ids[line]);
    if (!now || !are_the_same(were[line], are[now])) return true;
  }
  return false;
}

// An older invoice doesn't say what the lines had.
static bool brings_more_than_they_had(const order_kind& kind, const record_buffer* order,
                                      const record_buffer* invoice) {
  if (!text_length(occ_text(invoice, kind.served_line, 1))) return false;
  const delivery d(kind, invoice, order);
  amount rest = 0;
  for (int line = 1; line <= d.last; ++line) rest += d.quantity(line);
  for (const amount had : served_by(kind, invoice, column(order, kind.line_id))) rest -= had;
  return rest;
}

static std::vector<mlDMA> invoices_for_new_lines(const order_kind& kind, const record_buffer* order,
                                                 const record_buffer* before, invoices_of_order invoices_of) {
  if (!is_tracked(kind, order) || !day_in(before, kind.last_used) || !has_lost_lines(kind, order, before))
    return {};
  std::vector<mlDMA> invoices = invoices_of(before);
  std::erase_if(invoices, [&](mlDMA address) {
    const record_ptr invoice = read_of(before->database, kind.invoices, address);
    return has_another_order(kind, before, invoice.get()) ||
           !brings_more_than_they_had(kind, order, invoice.get());
  });
  return invoices;
}

void deliver_to_new_lines(const order_kind& kind, record_buffer* order, const record_buffer* before,
                          invoices_of_order invoices_of) {
  const int db = order->database;
  for (const mlDMA address : invoices_for_new_lines(kind, order, before, invoices_of)) {
    const record_ptr as_before = read_of(db, kind.invoices, address);
    record_ptr invoice = lock_of(db, kind.invoices, address);
    if (!invoice) return;
    deliver_anew(kind, order, invoice.get(), as_before.get(), false);
    rcwrtd(db, invoice);
  }
}

bool may_deliver_to_new_lines(const order_kind& kind, document_block& b, invoices_of_order invoices_of) {
  if (!b.doc_address || !day_in(b.working_record, kind.last_used)) return true;
  const filing f = draft_filing(b);
  cap_open_quantities(kind, f.record.get(), f.old_record.get());
  return std::ranges::none_of(invoices_for_new_lines(kind, f.record.get(), f.old_record.get(), invoices_of),
                              [&](mlDMA invoice) { return is_edited_elsewhere(b.database, invoice); });
}

std::uint32_t completed_or_reopened(const order_kind& kind, const record_buffer* order,
                                    const record_buffer* before, std::uint32_t flags) {
  const bool open = has_open_quantities(kind, order);
  if (!is_tracked(kind, order) || open == has_open_quantities(kind, before)) return flags;
  if (open) return flags & ~kind.completed;
  flags &= ~kind.backordered;
  return flags & kind.never_completed ? flags : flags | kind.completed;
}

composite_account order_account(const order_kind& kind, const record_buffer* order, int line) {
  composite_account a{occ_value(order, kind.accounts, 2 * line - 1),
                      {occ_value(order, kind.accounts, 2 * line)}};
  for (int n = 0; n < 3; ++n) a.centres[n + 1] = occ_value(order, kind.centres[n], line);
  a.job = occ_value(order, kind.job, line);
  return a;
}

void store_accounts(const order_kind& kind, const filing& f, field accounts) {
  const auto put = [&](int field, int place, mlDMA part) {
    if (part) occ_put_value(f.record.get(), field, place, part);
  };
  for (int line = occ_count_values(f.screen.get(), accounts); line > 0; --line) {
    const composite_account a = accounts.in(f.screen.get()).account(line);
    put(kind.accounts, 2 * line - 1, a.account);
    put(kind.accounts, 2 * line, a.centres[0]);
    for (int n = 0; n < 3; ++n) put(kind.centres[n], line, a.centres[n + 1]);
    put(kind.job, line, a.job);
  }
}

void show_accounts(const order_kind& kind, const record_buffer* order, field accounts) {
  account_texts texts;
  for (int line = (occ_count_values(order, kind.accounts) + 1) / 2; line > 0; --line)
    texts.put(accounts, order_account(kind, order, line), line);
}

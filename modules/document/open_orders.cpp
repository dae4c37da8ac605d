// What an invoice does to its order when it is stored, and when that is undone.
#include "open_orders.h"

#include <set>

#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "order_lines.h"
#include "tables/inventory.h"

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

bool leaves_a_rest(const record_buffer* invoice, int ordered, int delivered) {
  const column wanted(invoice, ordered), brought(invoice, delivered);
  for (int line = 1; line <= wanted.lines(); ++line)
    if (wanted.quantity(line) > brought.quantity(line)) return true;
  return false;
}

bool leaves_a_rest(const order_kind& kind, const record_buffer* invoice) {
  return leaves_a_rest(invoice, kind.invoice.ordered, kind.invoice.delivered);
}

namespace {

// The lines of both -----------------------------------------------------------------------------------------

// Floral firms take orders for a whole category, "30 ROSES", and deliver whichever roses there are. What was
// delivered so stays delivered when the item that stood for the category has got another number since.
bool stands_for(int db, mlDMA ordered, mlDMA sent, bool stood_for_it) {
  if (!floral_mode() || !ordered || !sent) return false;
  const record_ptr item(rcred(db, ordered));
  const std::string category = text_in(record_ptr(rcred(db, sent)).get(), inventory::text::category);
  return !category.empty() && (category == text_in(item.get(), inventory::text::number) ||
                               (stood_for_it && category == text_in(item.get(), inventory::text::category)));
}

// The lines of an invoice beside those of its order, both from 1.
struct delivery {
  delivery(const order_kind& kind, const record_buffer* invoice, const record_buffer* order)
      : db(order->database),
        ordered(invoice, kind.invoice.ordered),
        delivered(invoice, kind.invoice.delivered),
        order(kind, order),
        last(std::max(delivered.lines(), occ_count_values(invoice, kind.invoice.goods[0]))),
        sent(goods_on_lines(invoice, kind.invoice, last)),
        wanted(goods_on_lines(order, kind.order, this->order.lines())) {}

  // An item without any quantity is one piece, as it is for the stock.
  amount quantity(int line) const {
    if (sent[line].is_summary) return 0;
    return delivered.quantity(line, sent[line].item && ordered[line].empty() ? quantity_one : 0);
  }

  static bool names(const line_goods& g, const line_goods& w) {
    return g.item ? g.description.starts_with(w.description) : g.description == w.description;
  }

  bool sends_piece(const line_goods& w) const {
    return std::any_of(sent.begin() + 1, sent.end(),
                       [&](const line_goods& s) { return s.item == w.item && s.marks[0] == w.marks[0]; });
  }

  // Goods in a kit are for that kit. A line that has none of its own on the invoice also gets what no other
  // line is for, and what was in its kit before the clerk dissolved that.
  bool is_for(const line_goods& g, const line_goods& w) const {
    const auto has = [](const std::vector<line_goods>& lines, mlDMA item, mlDMA kit) {
      return std::any_of(lines.begin() + 1, lines.end(), [&](const line_goods& l) {
        return l.item == item && l.kit == kit && !l.is_summary;
      });
    };
    if (g.kit == w.kit) return true;
    const bool is_dissolved = w.kit && !g.kit && has(sent, w.kit, 0);
    return !has(sent, w.item, w.kit) && (is_dissolved || !has(wanted, g.item, g.kit));
  }

  // The descriptions tell the lines for one item apart, and those without an item. One that the clerk has
  // changed on the invoice belongs to a line that no other names; without an item, to one of the same price.
  // A piece with another serial number than was ordered comes in place of one that doesn't.
  std::vector<int> order_lines_for(int line) const {
    const line_goods& g = sent[line];
    std::vector<int> named, others, taken, for_other_pieces;
    for (int n = 1; n <= order.lines(); ++n) {
      const line_goods& w = wanted[n];
      const bool fits = g.item ? w.item == g.item : names(g, w) || (!w.item && g.price && w.price == g.price);
      if (!fits || w.is_summary || !is_for(g, w)) continue;
      if (g.item && w.marks[0] && w.marks[0] != g.marks[0]) {
        if (!sends_piece(w)) for_other_pieces.push_back(n);
        continue;
      }
      const bool has_own = std::any_of(sent.begin() + 1, sent.end(), [&](const line_goods& s) {
        return s.item == g.item && s.kit == g.kit && names(s, w);
      });
      (names(g, w) ? named : has_own ? taken : others).push_back(n);
    }
    if (!named.empty()) return named;
    if (g.item) std::ranges::copy(taken, std::back_inserter(others));
    return others.empty() ? for_other_pieces : others;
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

  int db;
  column ordered, delivered;
  open_lines order;
  int last;  // line of the invoice
  std::vector<line_goods> sent, wanted;
  std::set<int> has_got_others;  // lines of the order that the invoice had served without their own item
};

// What an invoice brings is shared out among the lines of its order.
//
// The rule: an invoice that comes again gives to the lines that it had served, and each of its own lines
// first to the one that it is for, so that none takes the share of another. What nobody waits for is the
// excess of that one.
class sharing {
 public:
  sharing(delivery& both, std::vector<amount> served_before)
      : got(both.order.lines() + 1), d(both), before(std::move(served_before)) {
    std::vector<std::vector<int>> possible(1);
    for (int line = 1; line <= d.last; ++line) {
      possible.push_back(d.order_lines_for(line));
      std::ranges::copy(d.category_lines_for(line), std::back_inserter(possible.back()));
    }
    const std::vector<int> own = own_lines(possible);
    for (int line = 1; line <= d.last; ++line) {
      std::vector<int>& lines = possible[line];
      if (const auto first = std::ranges::find(lines, own[line]); first != lines.end())
        std::rotate(lines.begin(), first, first + 1);
      sent.push_back({d.quantity(line), std::move(lines)});
    }
    share_out();
  }

  // The invoice has brought less of a line than it names, and the order still waits for that.
  bool leaves_backorder() const {
    const auto waits = [this](int n) { return d.order.rest(n) > 0; };
    for (int line = 1; line <= d.last; ++line)
      if (d.ordered.quantity(line) > d.quantity(line) && std::ranges::any_of(sent[line - 1].served, waits))
        return true;
    return false;
  }

  std::vector<amount> got;  // by line of the order

 private:
  struct sent_line {
    amount left;
    std::vector<int> lines;  // of the order, the one that it is for first
    std::set<int> served = {};
  };

  // An invoice takes over the lines that are open, as they stand in the order. Gives the one that this line
  // of the invoice is for if the clerk has taken none off. 0: there is none.
  int line_in_turn(const std::vector<std::vector<int>>& possible, int line) const {
    std::vector<int> lines = possible[line];
    std::ranges::sort(lines);
    auto above = std::count(possible.begin() + 1, possible.begin() + line, possible[line]);
    const auto own = std::ranges::find_if(lines, [&](int n) { return d.order.open.quantity(n) && !above--; });
    return own == lines.end() ? 0 : *own;
  }

  // Several lines of the invoice may be for the same ones of the order, such as two boxes of a size. The
  // price tells which is whose, and the others are delivered in their order. Those that stand as they were
  // taken over come first, as the price of another may have been put right to theirs. What was ordered as a
  // category comes on several lines, at its price. By line of the invoice; 0: none is open.
  std::vector<int> own_lines(const std::vector<std::vector<int>>& possible) const {
    std::vector<int> own(possible.size());
    for (int line = 1; line <= d.last; ++line)
      if (const int n = line_in_turn(possible, line); d.wanted[n].price == d.sent[line].price) own[line] = n;
    for (const bool by_price : {true, false})
      for (int line = 1; line <= d.last; ++line) {
        const auto is_own = [&](int n) {
          const line_goods &w = d.wanted[n], &s = d.sent[line];
          if (!d.order.open.quantity(n) || (by_price && w.price != s.price)) return false;
          const bool is_category = w.item != s.item;
          return is_category ? by_price : !std::ranges::count(own, n);
        };
        const auto found = std::ranges::find_if(possible[line], is_own);
        if (!own[line] && found != possible[line].end()) own[line] = *found;
      }
    return own;
  }

  void share_out() {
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
  }
  void give_again(sent_line& s, int n) { before[n] -= give(s, n, before[n]); }
  void give_rest(sent_line& s, int n) { give(s, n, d.order.rest(n)); }

  // As much of that as the line has left. Below 0 it is a credit memo's, or goods that go back.
  amount give(sent_line& s, int n, amount wanted) {
    const amount part =
        s.left > 0 ? std::clamp<amount>(wanted, 0, s.left) : std::clamp<amount>(wanted, s.left, 0);
    if (!part) return 0;
    d.order.take(n, part);
    got[n] += part;
    s.left -= part;
    s.served.insert(n);
    return part;
  }

  delivery& d;
  std::vector<amount> before;  // what the invoice had brought, by line of the order
  std::vector<sent_line> sent;
};

std::set<int> served_with_others(const order_kind& kind, const record_buffer* invoice,
                                 const std::vector<line_goods>& wanted, const std::vector<amount>& served) {
  std::set<int> lines;
  for (int n = 1; n < std::min(std::ssize(wanted), std::ssize(served)); ++n)
    if (served[n] && !occ_locate_value(invoice, kind.invoice.goods[0], wanted[n].item)) lines.insert(n);
  return lines;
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

// With a rest, which may have come since. An order that has had its last delivery may have a rest too.
bool is_closed_by_hand(const order_kind& kind, const record_buffer* order) {
  return is_completed(kind, order) && !has_had_its_last(kind, order) &&
         (has_open_quantities(kind, order) || text_length(occ_text(order, kind.closed_by_hand, 1)));
}

void open_again(const order_kind& kind, record_buffer* order) {
  put_flags(order, kind.flags, kind.completed, false);
  list_as_open(kind, order, true);
}

}

came_of_it bring_to_lines(const order_kind& kind, record_buffer* order, record_buffer* invoice,
                          const record_buffer* before) {
  const column ids = numbered_lines(kind, order);
  delivery d(kind, invoice, order);
  const std::vector<amount> served = served_by(kind, before, ids);
  d.has_got_others = served_with_others(kind, before, d.wanted, served);
  const sharing shared(d, served);
  const came_of_it came{shared.leaves_backorder(), had_it_on_backorder(kind, before, d.order, shared.got)};
  note_served_lines(kind, invoice, ids, shared.got);
  share_excess(d.order, d.wanted);
  d.order.put_into(kind, order);
  return came;
}

namespace {

void deliver_lines(const order_kind& kind, record_buffer* order, record_buffer* invoice,
                   const record_buffer* before, bool tells) {
  const bool stays_closed = is_closed_by_hand(kind, order);
  const auto [backordered, was_short] = bring_to_lines(kind, order, invoice, before);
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

amount quantity_brought(const order_kind& kind, const record_buffer* order, const record_buffer* invoice) {
  const delivery d(kind, invoice, order);
  amount sum = 0;
  for (int line = 1; line <= d.last; ++line) sum += d.quantity(line);
  return sum;
}

void keep_delivery(const order_kind& kind, record_buffer* invoice, const record_buffer* before) {
  for (const int field : {kind.served_line, kind.served_quantity})
    column(before, field).put_into(invoice, field);
}

void reopen_lines(const order_kind& kind, record_buffer* order, const record_buffer* invoice) {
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
}

record_ptr order_without(const document_block& b, const order_kind& kind, record_ptr order, int link) {
  const bool is_delivered =
      b.doc_address && order && occ_value(b.working_record, link, 1) == head_of(order.get())->address;
  if (is_delivered && is_tracked(kind, order.get())) reopen_lines(kind, order.get(), b.working_record);
  return order;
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
  reopen_lines(kind, order, invoice);
  const open_lines lines(kind, order);
  if (why != undo::refile &&
      had_it_on_backorder(kind, invoice, lines, std::vector<amount>(lines.lines() + 1)))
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

void part_from_order(const order_kind& kind, const document_block& copy, field order, field ordered,
                     field delivered) {
  if (!order.link()) return;
  const record_ptr r(rcred(copy.database, order.link()));
  const bool is_standing = r && !is_tracked(kind, r.get());
  if (is_standing && !copy.memorized_source) return;
  for (int line = ordered.lines(); line > 0; --line)
    if (ordered.quantity(line) > delivered.quantity(line)) ordered.put(delivered.text(line), line);
  order.clear();
}

// What an invoice does to its order when it is stored, and when that is undone.
#include "open_orders.h"

#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "order_lines.h"
#include "tables/inventory.h"

bool has_another_order(const order_kind& kind, const record_buffer* order, const record_buffer* invoice) {
  const amount first = number_in(order, kind.last_line_id, 2);
  const column served(invoice, kind.served_line);
  for (int line = 1; line <= served.lines(); ++line)
    if (const amount number = served.number(line); number > 0 && number < first) return true;
  return false;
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

// What an invoice brings ------------------------------------------------------------------------------------

// For goods that the clerk has typed himself: the first line of the order that names them, at the same price
// if possible. 0: none.
int line_for(int db, const open_lines& order, const line_goods& sent) {
  int best = 0, line = 0;
  for (int n = order.lines(); n > 0; --n) {
    const line_goods& wanted = order.goods[n];
    const int fits =
        are_the_same(wanted, sent) ? 2 + (wanted.price == sent.price) : is_one_of(db, wanted, sent);
    if (!fits || fits < best) continue;
    best = fits;
    line = n;
  }
  return line;
}

// The lines of an invoice, from 1.
struct invoice_lines {
  invoice_lines(const order_kind& kind, const record_buffer* invoice)
      : ordered(invoice, kind.invoice.ordered),
        delivered(invoice, kind.invoice.delivered),
        served(invoice, kind.served_line),
        last(std::max({delivered.lines(), column(invoice, kind.invoice.description).lines(),
                       occ_count_values(invoice, kind.invoice.goods[0])})),
        goods(goods_on_lines(invoice, kind.invoice, std::max(last, served.lines()))) {}

  // An item without any quantity is one piece, as it is for the stock.
  amount quantity(int line) const {
    if (goods[line].is_summary) return 0;
    return delivered.quantity(line, goods[line].item && ordered[line].empty() ? quantity_one : 0);
  }

  column ordered, delivered;
  column served;  // the numbers of the order's lines
  int last;
  std::vector<line_goods> goods;
};

// The invoice keeps with each of its lines for which one of the order that is, and how much it brings. One
// that the order has brought is for the same line, also when its item is put right: the order's may be wrong,
// too. The components of a kit that takes the place of something else are for that line.
void note_served_lines(const order_kind& kind, const open_lines& order, record_buffer* invoice) {
  const invoice_lines sent(kind, invoice);
  column served, quantities;
  for (int line = 1, above = 0; line <= sent.last; ++line) {
    int own = order.line_numbered(sent.served.number(line));
    if (!own) own = line_for(invoice->database, order, sent.goods[line]);
    if (!sent.goods[line].kit)
      above = own;
    else if (!own)
      own = above;
    served.put_number(line, order.numbers[own]);
    quantities.put(line, quantity_text(sent.quantity(line)));
  }
  served.put_into(invoice, kind.served_line);
  quantities.put_into(invoice, kind.served_quantity);
}
}

// An older invoice lists what it has brought of each line of the order, or doesn't tell that. What comes back
// with it and wasn't ordered is no delivery.
std::vector<sent_goods> goods_sent(const order_kind& kind, const open_lines& order,
                                   const record_buffer* invoice) {
  const invoice_lines sent(kind, invoice);
  const column quantities(invoice, kind.served_quantity);
  std::vector<sent_goods> all;
  for (int line = 1; line < std::ssize(sent.goods); ++line) {
    const amount number = sent.served.number(line), quantity = quantities.quantity(line, sent.quantity(line));
    const bool is_ordered = number || !sent.served.lines();
    if (!quantity || (!is_ordered && quantity < 0)) continue;
    const line_goods& wanted = order.goods[order.line_numbered(number)];
    const bool is_category = is_one_of(invoice->database, wanted, sent.goods[line]);
    all.push_back({.line = is_ordered ? number : not_ordered,
                   .quantity = quantity,
                   .goods = sent.goods[line],
                   .category = is_category ? wanted.item : 0});
  }
  return all;
}

void show_order_lines(const order_kind& kind, const record_buffer* order, const record_buffer* invoice,
                      field order_line) {
  const invoice_lines sent(kind, invoice);
  if (!order || sent.served.lines() == sent.last || has_another_order(kind, order, invoice)) return;
  const open_lines lines(kind, order);
  column likely;
  for (int line = 1; line <= sent.last; ++line)
    likely.put_number(line, lines.numbers[line_for(order->database, lines, sent.goods[line])]);
  likely.put_into(0, order_line);
}

// The order -------------------------------------------------------------------------------------------------

namespace {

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

// An invoice that is filed again with the same goods tells nothing new.
bool brings_the_same(const order_kind& kind, const record_buffer* invoice, const record_buffer* before) {
  const int lines = std::max(occ_count_values(invoice, kind.invoice.goods[0]),
                             occ_count_values(before, kind.invoice.goods[0]));
  for (const int field : kind.invoice.goods)
    for (int line = 1; line <= lines; ++line)
      if (occ_value(invoice, field, line) != occ_value(before, field, line)) return false;
  return have_same_texts(invoice, before,
                         {kind.invoice.ordered, kind.invoice.delivered, kind.invoice.description});
}

// It was the invoice that has put the order on backorder, when no other has brought anything. The clerk may
// say so, too, and is left alone.
bool had_it_on_backorder(const order_kind& kind, const record_buffer* invoice, const open_lines& without) {
  const bool is_only = std::ranges::none_of(
      without.sent, [](const sent_goods& s) { return s.quantity && s.line != not_ordered; });
  return is_only && leaves_a_rest(kind, invoice);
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

// It has brought less of a line than it names, and the order still waits for that.
bool leaves_backorder(const order_kind& kind, const open_lines& order, const record_buffer* invoice) {
  const invoice_lines sent(kind, invoice);
  for (int line = 1; line <= sent.last; ++line)
    if (const int own = order.line_numbered(sent.served.number(line));
        own && order.rest(own) > 0 && sent.ordered.quantity(line) > sent.quantity(line))
      return true;
  return false;
}

void deliver_lines(const order_kind& kind, record_buffer* order, record_buffer* invoice,
                   const record_buffer* before, bool tells) {
  const bool stays_closed = is_closed_by_hand(kind, order);
  give_numbers(kind, order);
  open_lines lines(kind, order);
  const bool was_short = had_it_on_backorder(kind, before, lines);
  note_served_lines(kind, lines, invoice);
  lines.add(goods_sent(kind, lines, invoice));
  lines.put_into(kind, order);
  if (!lines.are_tracked) return;
  occ_put_text(order, kind.closed_by_hand, 0, stays_closed ? "Y" : "");
  if (!has_open_quantities(kind, order)) {
    put_flags(order, kind.flags, kind.backordered, false);
    complete(kind, order);
    list_as_open(kind, order, false);
  } else if (!stays_closed) {
    const bool backordered = leaves_backorder(kind, lines, invoice);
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

void keep_delivery(const order_kind& kind, record_buffer* invoice, const record_buffer* before) {
  for (const int field : {kind.served_line, kind.served_quantity})
    column(before, field).put_into(invoice, field);
}

static open_lines reopen_lines(const order_kind& kind, record_buffer* order, const record_buffer* invoice) {
  open_lines lines(kind, order);
  lines.take_back(goods_sent(kind, lines, invoice));
  lines.put_into(kind, order);
  return lines;
}

record_ptr order_without(const document_block& b, const order_kind& kind, record_ptr order, int link) {
  const bool is_delivered = b.doc_address && order &&
                            occ_value(b.working_record, link, 1) == head_of(order.get())->address &&
                            stands(kind, b.working_record);
  if (is_delivered) reopen_lines(kind, order.get(), b.working_record);
  return order;
}

void take_back_delivery(const order_kind& kind, record_buffer* order, const record_buffer* invoice,
                        undo why) {
  if (has_another_order(kind, order, invoice)) return;
  const bool stays_closed = is_closed_by_hand(kind, order);
  const open_lines lines = reopen_lines(kind, order, invoice);
  if (!lines.are_tracked && why == undo::refile) return;
  if (const amount left = deliveries_left(kind, order); left > 0 || has_had_its_last(kind, order))
    put_deliveries_left(kind, order, left + 1);
  if (lines.are_tracked && why != undo::refile && had_it_on_backorder(kind, invoice, lines))
    put_flags(order, kind.flags, kind.backordered, false);
  const bool has_all =
      lines.are_tracked && has_quantities(order, kind.order.ordered) && !has_open_quantities(kind, order);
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
  deliver_lines(kind, order, invoice, before, tells);
}

void deliver_order(const order_kind& kind, record_buffer* order, record_buffer* invoice,
                   const record_buffer* before, bool tells) {
  if (before && has_another_order(kind, order, before)) return keep_delivery(kind, invoice, before);
  if (!stands(kind, before) || !is_tracked(kind, order) || !brings_the_same(kind, invoice, before))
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

void put_days_of_copy(field date, field ship_date) {
  ship_date.put(date.text());
  if (const field last_day = labelled("CD"); last_day.day() < date.day()) last_day.put("");
}

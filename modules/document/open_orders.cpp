#include "open_orders.h"

#include "alerts/alerts.h"
#include "tables/bq.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/ko.h"
#include "tables/nv.h"
#include "tables/vb.h"

const order_kind sales_orders{
    .order = {ko::text::ordered,
              ko::text::open,
              ko::text::description,
              {ko::value::item, ko::value::serial, ko::value::lot, ko::value::location}},
    .invoice = {nv::text::ordered,
                nv::text::shipped,
                nv::text::description,
                {nv::value::item, nv::value::serial, nv::value::lot, nv::value::location}},
    .left = ko::text::invoices_left,
    .untracked = ko::text::standing,
    .accounts = ko::value::line_account,
    .centres = {ko::value::line_centre_2, ko::value::line_centre_3, ko::value::line_centre_4},
    .job = ko::value::line_job,
    .flags = ko::fixed::flags,
    .completed = ko::flags::completed,
    .backordered = ko::flags::backordered,
    .items_list = inventory::value::orders,
    .marks_list = inventoryaux::value::orders,
    .contains_backorders = "Sales Order contains backordered items",
};

const order_kind purchase_orders{
    .order = {bq::text::ordered,
              bq::text::open,
              bq::text::description,
              {bq::value::item, bq::value::serial, bq::value::lot, bq::value::location}},
    .invoice = {vb::text::ordered,
                vb::text::received,
                vb::text::description,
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
    .items_list = inventory::value::purchase_orders,
    .marks_list = inventoryaux::value::purchase_orders,
    .contains_backorders = "Purchase Order contains backordered items",
};

namespace {

// Lines -----------------------------------------------------------------------------------------------------

struct goods {
  mlDMA item, marks[3];  // serial number, lot, location
  std::string description;
};

std::vector<goods> goods_of(const record_buffer* r, const goods_fields& at, int lines) {
  const column texts(r, at.description);
  std::vector<goods> all(lines + 1);
  for (int line = 1; line <= lines; ++line) {
    all[line] = {occ_value(r, at.goods[0], line), {}, texts[line]};
    for (int n = 0; n < 3 && all[line].item; ++n) all[line].marks[n] = occ_value(r, at.goods[n + 1], line);
  }
  return all;
}

// The lines of an invoice beside those of its order, both from 1.
struct delivery {
  delivery(const order_kind& kind, const record_buffer* invoice, const record_buffer* order)
      : ordered(invoice, kind.invoice.ordered),
        delivered(invoice, kind.invoice.delivered),
        open(order, kind.order.delivered),
        last(std::max(delivered.lines(), occ_count_values(invoice, kind.invoice.goods[0]))),
        sent(goods_of(invoice, kind.invoice, last)),
        wanted(goods_of(order, kind.order, open.lines())) {}

  // An item without any quantity is one piece, as it is for the stock.
  amount quantity(int line) const {
    return delivered.quantity(line, sent[line].item && ordered[line].empty() ? quantity_one : 0);
  }

  // Where the order has just that item and serial number, the descriptions tell its lines apart.
  std::vector<int> order_lines_for(int line) const {
    const goods& g = sent[line];
    const bool occurs = std::any_of(wanted.begin() + 1, wanted.end(), [&](const goods& w) {
      return w.item == g.item && w.marks[0] == g.marks[0];
    });
    std::vector<int> lines;
    for (int n = 1; n <= open.lines(); ++n) {
      const goods& w = wanted[n];
      const bool fits = !g.item ? w.description == g.description
                                : w.item == g.item && (!w.marks[0] || w.marks[0] == g.marks[0]) &&
                                      (!occurs || g.description.starts_with(w.description));
      if (fits) lines.push_back(n);
    }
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

  column ordered, delivered, open;
  int last;  // line of the invoice
  std::vector<goods> sent, wanted;
};

// True: the invoice itself says that more is to come.
bool lower_open_quantities(delivery& d) {
  const column open_before = d.open;
  bool backordered = false;
  for (int line = 1; line <= d.last; ++line) {
    amount left = d.quantity(line);
    for (const int n : d.open_lines_for(line, open_before)) {
      const amount open = d.open.quantity(n);
      const bool is_return = left < 0 && open < 0;
      if (!left || (open <= 0 && !is_return)) continue;
      const amount taken = is_return ? std::max(left, open) : std::min(left, open);
      left -= taken;
      d.open.put(n, quantity_text(open - taken));
      backordered |= open > taken && d.ordered.quantity(line) > d.quantity(line);
    }
  }
  return backordered;
}

// What a line gets back of `left`: no more than was ordered. `left` is below 0 for a credit memo, and for
// goods that were ordered to go back.
amount given_back(amount left, amount open, amount ordered) {
  if (ordered < 0) return std::max(left, std::min<amount>(ordered - open, 0));
  return std::max(std::min(left, std::max<amount>(ordered - open, 0)), std::min<amount>(-open, 0));
}

// To the lines from which it was taken, that of the same number first.
void raise_open_quantities(delivery& d, const column& on_order) {
  for (int line = 1; line <= d.last; ++line) {
    std::vector<int> lines = d.order_lines_for(line);
    std::stable_partition(lines.begin(), lines.end(), [&](int n) { return n == line; });
    amount left = d.quantity(line);
    for (const int n : lines) {
      const amount open = d.open.quantity(n);
      const amount back = given_back(left, open, on_order.quantity(n, std::max<amount>(open + left, 0)));
      left -= back;
      if (back) d.open.put(n, quantity_text(open + back));
    }
  }
}

// The order -------------------------------------------------------------------------------------------------

void complete(const order_kind& kind, record_buffer* order) {
  if (!(fixed_int(order, kind.flags) & kind.never_completed))
    put_flags(order, kind.flags, kind.completed, true);
}

bool has_open_quantities(const order_kind& kind, const record_buffer* order) {
  return std::ranges::any_of(column(order, kind.order.delivered).texts,
                             [](const std::string& text) { return quantity_of(text.c_str()); });
}

void deliver_lines(const order_kind& kind, record_buffer* order, const record_buffer* invoice, bool tells) {
  delivery d(kind, invoice, order);
  const bool backordered = lower_open_quantities(d);
  d.open.put_into(order, kind.order.delivered);
  if (backordered) put_flags(order, kind.flags, kind.backordered, true);
  if (backordered || has_open_quantities(kind, order)) {
    if (tells) show_alert(alert::plain, kind.contains_backorders);
    return;
  }
  put_flags(order, kind.flags, kind.backordered, false);
  complete(kind, order);
  list_as_open(kind, order, false);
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

// An untracked order gets nothing back from an invoice, so it counts each only once.
void deliver_order(const order_kind& kind, record_buffer* order, const record_buffer* invoice, bool counted,
                   bool tells) {
  const bool tracked = is_tracked(kind, order);
  if (const amount left = deliveries_left(kind, order); left > 0 && (tracked || !counted)) {
    put_deliveries_left(kind, order, left - 1);
    if (left == 1) {
      complete(kind, order);
      if (fixed_int(order, kind.flags) & kind.completed) list_as_open(kind, order, false);
    }
  }
  if (tracked) deliver_lines(kind, order, invoice, tells);
}

void take_back_delivery(const order_kind& kind, record_buffer* order, const record_buffer* invoice,
                        bool refiled) {
  if (!is_tracked(kind, order)) return;
  const amount left = deliveries_left(kind, order);
  const bool completed = fixed_int(order, kind.flags) & kind.completed;
  const bool had_its_last = completed && text_in(order, kind.left) == "0";
  const bool closed_by_hand = completed && !had_its_last && has_open_quantities(kind, order);
  if (left > 0 || had_its_last) put_deliveries_left(kind, order, left + 1);
  delivery d(kind, invoice, order);
  raise_open_quantities(d, column(order, kind.order.ordered));
  d.open.put_into(order, kind.order.delivered);
  if (refiled && closed_by_hand) return;  // nobody wants the rest
  put_flags(order, kind.flags, kind.completed, false);
  list_as_open(kind, order, true);
}

void cap_open_quantities(const order_kind& kind, record_buffer* order) {
  const column ordered(order, kind.order.ordered);
  column open(order, kind.order.delivered);
  for (int line = 1; line <= open.lines(); ++line)
    if (open.quantity(line) < 0 && ordered.quantity(line) >= 0) open.put(line, "0");
  open.put_into(order, kind.order.delivered);
}

std::uint32_t completed_or_reopened(const order_kind& kind, const record_buffer* order,
                                    const record_buffer* before, std::uint32_t flags) {
  const bool open = has_open_quantities(kind, order);
  if (!is_tracked(kind, order) || open == has_open_quantities(kind, before)) return flags;
  if (open) return flags & ~kind.completed;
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

// What an invoice does to the sales order or the quotation that it delivers.
#include "alerts/alerts.h"
#include "life.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/ko.h"
#include "tables/nv.h"
#include "tables/tj.h"

namespace {

constexpr int invoice_values[] = {nv::value::item, nv::value::serial, nv::value::lot, nv::value::location};
constexpr int order_values[] = {ko::value::item, ko::value::serial, ko::value::lot, ko::value::location};

struct goods {
  mlDMA item, marks[3];  // serial number, lot, location
  std::string description;
};

std::vector<goods> goods_of(const record_buffer* r, const int (&values)[4], int descriptions, int lines) {
  const column texts(r, descriptions);
  std::vector<goods> all(lines + 1);
  for (int line = 1; line <= lines; ++line) {
    all[line] = {occ_value(r, values[0], line), {}, texts[line]};
    for (int n = 0; n < 3 && all[line].item; ++n) all[line].marks[n] = occ_value(r, values[n + 1], line);
  }
  return all;
}

// The lines of an invoice beside those of its order, both from 1.
struct delivery {
  delivery(const record_buffer* invoice, const record_buffer* order)
      : ordered(invoice, nv::text::ordered),
        shipped(invoice, nv::text::shipped),
        open(order, ko::text::open),
        sent(goods_of(invoice, invoice_values, nv::text::description, shipped.lines())),
        wanted(goods_of(order, order_values, ko::text::description, open.lines())) {}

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

  column ordered, shipped, open;
  std::vector<goods> sent, wanted;
};

// True: the invoice itself says that more is to come.
bool lower_open_quantities(delivery& d) {
  bool backordered = false;
  for (int line = 1; line <= d.shipped.lines(); ++line) {
    amount left = d.shipped.quantity(line);
    for (const int n : d.order_lines_for(line)) {
      const amount open = d.open.quantity(n);
      if (!left || open <= 0) continue;
      const amount taken = std::min(left, open);
      left -= taken;
      d.open.put(n, quantity_text(open - taken));
      backordered |= (open > taken || left) && d.ordered.quantity(line) > d.shipped.quantity(line);
    }
  }
  return backordered;
}

// To the lines from which it was taken, that of the same number first; none gets more than was ordered.
void raise_open_quantities(delivery& d, const column& on_order) {
  for (int line = 1; line <= d.shipped.lines(); ++line) {
    std::vector<int> lines = d.order_lines_for(line);
    std::stable_partition(lines.begin(), lines.end(), [&](int n) { return n == line; });
    amount left = d.shipped.quantity(line);
    for (const int n : lines) {
      const amount open = d.open.quantity(n);
      const amount room = on_order[n].empty() ? left : std::max<amount>(on_order.quantity(n) - open, 0);
      const amount back = std::max(std::min(left, room), std::min<amount>(-open, 0));  // a memo's is below 0
      left -= back;
      if (back) d.open.put(n, quantity_text(open + back));
    }
  }
}

// Items, serial numbers, lots and locations know the open orders that name them.
void list_order(int db, const record_buffer* order, bool open) {
  const mlDMA address = head_of(order)->address;
  for (const int value : order_values) {
    const bool items = value == ko::value::item;
    const int list = items ? int{inventory::value::orders} : int{inventoryaux::value::orders};
    for (int line = occ_count_values(order, value); line; --line) {
      record_ptr r = lock_of(db, items ? T_ITEM : T_AUX, occ_value(order, value, line));
      if (r && (open ? add_link(r.get(), list, address, true) : remove_link(r.get(), list, address)))
        rcwrtd(db, r);
    }
  }
}

void deliver_lines(const filing& f, record_buffer* order) {
  constexpr std::uint32_t notice = 0x800;
  delivery d(f.record.get(), order);
  const bool backordered = lower_open_quantities(d);
  d.open.put_into(order, ko::text::open);
  if (backordered) put_flags(order, ko::fixed::flags, ko::flags::backordered, true);
  if (backordered || std::ranges::any_of(d.open.texts, [](auto& text) { return quantity_of(text.c_str()); }))
    return void(show_alert(notice, "Sales Order contains backordered items"));
  put_flags(order, ko::fixed::flags, ko::flags::backordered, false);
  put_flags(order, ko::fixed::flags, ko::flags::completed, true);
  list_order(f.notes.database, order, false);
}

// Of an order for so many invoices; 0: it is for any number, or has had its last.
amount invoices_left(const record_buffer* order) {
  constexpr amount any_number = 0xFFFF;
  const amount left = number_in(order, ko::text::invoices_left);
  return left < 0 || left == any_number ? -1 : left;
}

void put_invoices_left(record_buffer* order, amount left) {
  occ_put_text(order, ko::text::invoices_left, 0, std::to_string(left).c_str());
}

bool is_standing(const record_buffer* order) { return text_length(occ_text(order, ko::text::standing, 1)); }

void accept_quotation(const filing& f, record_ptr& quotation) {
  const nv_block& m = invoice_of(f.notes);
  if (fixed_int(quotation.get(), ko::fixed::flags) & ko::flags::stays_open ||
      occ_value(quotation.get(), ko::value::customer, 1) != m.at.customer.in(f.screen.get()).link())
    return;
  put_flags(quotation.get(), ko::fixed::flags, ko::flags::completed, true);
  add_link(quotation.get(), ko::value::quotation, f.address);
  rcwrtd(m.database, quotation);
}

}

shipped_from ship_order(filing& f, mlDMA address) {
  const nv_block& m = invoice_of(f.notes);
  record_ptr order = lock_of(m.database, T_ORDER, address);
  if (!order) return shipped_from::no_order;
  occ_put_value(f.record.get(), nv::value::order, 1, address);
  if (fixed_int(order.get(), ko::fixed::flags) & ko::flags::quoted)
    return accept_quotation(f, order), shipped_from::no_order;

  if (!f.refiling()) put_fixed_int(order.get(), ko::fixed::last_invoiced, m.at.date.in(f.screen.get()).day());
  const bool standing = is_standing(order.get());
  // A standing order gets nothing back from an invoice, so it counts each only once.
  const bool counted = standing && occ_value(f.old_record.get(), nv::value::order, 1) == address;
  if (const amount left = invoices_left(order.get()); left > 0 && !counted) {
    put_invoices_left(order.get(), left - 1);
    if (left == 1) put_flags(order.get(), ko::fixed::flags, ko::flags::completed, true);
  }
  if (!standing) deliver_lines(f, order.get());
  rcwrtd(m.database, order);
  return standing ? shipped_from::standing_order : shipped_from::order;
}

void reopen_order(const filing& f) {
  const int db = f.notes.database;
  record_ptr order(rcredl(db, occ_value(f.old_record.get(), nv::value::order, 1)));
  const std::int64_t flags = fixed_int(order.get(), ko::fixed::flags);
  if (!belongs_to(order.get(), T_ORDER) || flags & ko::flags::quoted || is_standing(order.get())) return;
  const amount left = invoices_left(order.get());
  const bool had_its_last =
      text_in(order.get(), ko::text::invoices_left) == "0" && flags & ko::flags::completed;
  if (left > 0 || had_its_last) put_invoices_left(order.get(), left + 1);
  delivery d(f.old_record.get(), order.get());
  raise_open_quantities(d, column(order.get(), ko::text::ordered));
  d.open.put_into(order.get(), ko::text::open);
  put_flags(order.get(), ko::fixed::flags, ko::flags::completed, false);
  list_order(db, order.get(), true);
  rcwrtd(db, order);
}

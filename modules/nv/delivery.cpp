// What an invoice does to the sales order or the quotation that it delivers.
#include "life.h"
#include "modules/document/open_orders.h"
#include "modules/selling/orders.h"
#include "tables/ko.h"
#include "tables/nv.h"

static void accept_quotation(const filing& f, record_ptr& quotation) {
  const nv_block& m = invoice_of(f.notes);
  if (fixed_int(quotation.get(), ko::fixed::flags) & ko::flags::stays_open ||
      occ_value(quotation.get(), ko::value::customer, 1) != m.at.customer.in(f.screen.get()).link())
    return;
  if (!add_link(quotation.get(), ko::value::quotation, f.address)) return;  // reopened since, it stays open
  put_flags(quotation.get(), ko::fixed::flags, ko::flags::completed, true);
  rcwrtd(m.database, quotation);
}

shipped_from ship_order(filing& f, mlDMA address) {
  const nv_block& m = invoice_of(f.notes);
  const mlDMA before = occ_value(f.old_record.get(), nv::value::order, 1);
  if (before != address) leave_quotation(f, before);
  if (address)
    occ_put_value(f.record.get(), nv::value::order, 1, address);
  else if (belongs_to(record_ptr(rcred(m.database, before)).get(), T_AGRONOTE))  // which older invoices have
    occ_put_value(f.record.get(), nv::value::order, 1, before);
  record_ptr order = lock_of(m.database, T_ORDER, address);
  if (!order) {  // deleted since, with its rest
    if (address && before == address) keep_delivery(sales_orders, f.record.get(), f.old_record.get());
    return address ? shipped_from::order : shipped_from::no_order;
  }
  if (is_quotation(order.get())) {
    accept_quotation(f, order);
    return shipped_from::no_order;
  }
  if (!f.refiling()) put_fixed_int(order.get(), ko::fixed::last_invoiced, m.at.date.in(f.screen.get()).day());
  deliver_order(sales_orders, order.get(), f.record.get(), before == address ? f.old_record.get() : nullptr);
  const bool standing = !is_tracked(sales_orders, order.get());
  rcwrtd(m.database, order);
  return standing ? shipped_from::standing_order : shipped_from::order;
}

void reopen_order(const filing& f) {
  const int db = f.notes.database;
  record_ptr order(rcredl(db, occ_value(f.old_record.get(), nv::value::order, 1)));
  if (!belongs_to(order.get(), T_ORDER) || is_quotation(order.get()) ||
      !is_tracked(sales_orders, order.get()))
    return;
  take_back_delivery(sales_orders, order.get(), f.old_record.get());
  rcwrtd(db, order);
}

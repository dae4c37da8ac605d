// What an invoice does to the sales order or the quotation that it delivers.
#include "life.h"
#include "modules/document/open_orders.h"
#include "modules/selling/orders.h"
#include "tables/ko.h"
#include "tables/nv.h"
#include "tables/tj.h"

// Links the quotation to the invoice and completes it, in the record that ship_order has locked.
// One flagged stays_open, or made out to another customer than the screen shows, is left as it
// was, without even a link.
static void accept_quotation(const filing& f, record_ptr& quotation) {
  const nv_block& m = invoice_of(f.notes);
  if (fixed_int(quotation.get(), ko::fixed::flags) & ko::flags::stays_open ||
      occ_value(quotation.get(), ko::value::customer, 1) != m.at.customer.in(f.screen.get()).link())
    return;
  if (!add_link(quotation.get(), ko::value::quotation, f.address)) return;  // reopened since, it stays open
  put_flags(quotation.get(), ko::fixed::flags, ko::flags::completed, true);
  rcwrtd(m.database, quotation);
}

// The order's invoices that stand, but for this one.
struct other_invoices {
  std::uint16_t last_day = 0;  // 0: there is none
  bool leave_a_rest = false;
};

// Each visit overwrites last_day, so it ends as the day of the invoice visited last and depends on
// the order in which for_each_invoice_of goes. For leave_a_rest, one invoice with a rest is
// enough.
static other_invoices find_others(const filing& f, const record_buffer* order) {
  other_invoices others;
  for_each_invoice_of(order, day_in(f.journal.get(), tj::fixed::date),
                      [&](const record_buffer* journal, const record_buffer* invoice) {
                        if (head_of(invoice)->address == f.address) return;
                        others.last_day = day_in(journal, tj::fixed::date);
                        others.leave_a_rest |= leaves_a_rest(sales_orders, invoice);
                      });
  return others;
}

// The order tells when it was last invoiced.
static void note_last_day(const filing& f, record_buffer* order, std::uint16_t day) {
  // An earlier day counts only if the noted one was this invoice's own. If the order says 120,
  // this invoice moves from 120 to 110 and another stands at 115, the order gets 115; had it said
  // 130, it would keep that. The journal record must still carry the former date here.
  const std::uint16_t noted = day_in(order, ko::fixed::last_invoiced),
                      before = f.refiling() ? day_in(f.journal.get(), tj::fixed::date) : 0;
  if (day >= noted)
    put_fixed_int(order, ko::fixed::last_invoiced, day);
  else if (noted == before)
    put_fixed_int(order, ko::fixed::last_invoiced, std::max(day, find_others(f, order).last_day));
}

// As if the invoice had never been.
static void forget_delivery(const filing& f, record_buffer* order) {
  const other_invoices others = find_others(f, order);
  // Another invoice of the same day puts the same day back; with no other left, the order gets 0.
  if (day_in(order, ko::fixed::last_invoiced) == day_in(f.journal.get(), tj::fixed::date))
    put_fixed_int(order, ko::fixed::last_invoiced, others.last_day);
  // The flag is touched only where this invoice or another leaves a rest. It is cleared if this
  // invoice alone left one.
  if (is_tracked(sales_orders, order) && !(fixed_int(order, ko::fixed::flags) & ko::flags::completed) &&
      (others.leave_a_rest || leaves_a_rest(sales_orders, f.old_record.get())))
    put_flags(order, ko::fixed::flags, ko::flags::backordered, others.leave_a_rest);
}

// The invoice brings all that it names now. What others have left is still on backorder.
static void forget_rest(const filing& f, record_buffer* order, const record_buffer* before) {
  // A stored version that is voided, or that didn't deliver this order, has no rest to forget.
  // find_others stands last in the condition below, so the order's other invoices are gone through
  // only when the flag may really go.
  const bool counted = before && !(fixed_int(before, nv::fixed::flags) & nv::flags::voided);
  if (counted && is_tracked(sales_orders, order) && leaves_a_rest(sales_orders, before) &&
      !leaves_a_rest(sales_orders, f.record.get()) && !find_others(f, order).leave_a_rest)
    put_flags(order, ko::fixed::flags, ko::flags::backordered, false);
}

shipped_from ship_order(filing& f, mlDMA address) {
  const nv_block& m = invoice_of(f.notes);
  const mlDMA before = occ_value(f.old_record.get(), nv::value::order, 1);
  if (before != address) leave_quotation(f, before);
  if (address)
    occ_put_value(f.record.get(), nv::value::order, 1, address);
  else if (belongs_to(record_ptr(rcred(m.database, before)).get(), T_AGRONOTE))  // which older invoices have
    occ_put_value(f.record.get(), nv::value::order, 1, before);
  // The lock comes before the order is read for changes: note_last_day, deliver_order and
  // forget_rest all work on this one record, and a single rcwrtd writes the outcome.
  record_ptr order = lock_of(m.database, T_ORDER, address);
  if (!order) {  // deleted since, with its rest
    if (address && before == address) keep_delivery(sales_orders, f.record.get(), f.old_record.get());
    return address ? shipped_from::order : shipped_from::no_order;
  }
  if (is_quotation(order.get())) {
    accept_quotation(f, order);
    return shipped_from::no_order;
  }
  // reopen_order does nothing when an invoice is refiled with the same order, so the stored
  // version is handed on here for deliver_order to reckon with. For another order it is null.
  const record_buffer* delivered = before == address ? f.old_record.get() : nullptr;
  if (!delivered || !has_another_order(sales_orders, order.get(), delivered))
    note_last_day(f, order.get(), m.at.date.in(f.screen.get()).day());
  deliver_order(sales_orders, order.get(), f.record.get(), delivered);
  forget_rest(f, order.get(), delivered);
  const bool standing = !is_tracked(sales_orders, order.get());
  rcwrtd(m.database, order);
  return standing ? shipped_from::standing_order : shipped_from::order;
}

// An order that the invoice delivers again gets back in ship_order what that no longer brings.
void reopen_order(const filing& f, undo why) {
  const int db = f.notes.database;
  const mlDMA address = occ_value(f.old_record.get(), nv::value::order, 1);
  const field named = invoice_of(f.notes).own.order;
  // Without an order field on the screen, or with the same order in it, nothing is taken back
  // here. Naming another order, or none, counts as removing the invoice from the former one.
  if (why == undo::refile) {
    if (!named || named.in(f.screen.get()).link() == address) return;
    why = undo::remove;
  }
  record_ptr order(rcredl(db, address));
  if (!belongs_to(order.get(), T_ORDER) || is_quotation(order.get()) ||
      has_another_order(sales_orders, order.get(), f.old_record.get()))
    return;
  take_back_delivery(sales_orders, order.get(), f.old_record.get(), why);
  if (why == undo::void_it) note_rest(sales_orders, order.get(), f.record.get());
  if (why != undo::refile) forget_delivery(f, order.get());
  rcwrtd(db, order);
}

bool may_deliver_again(const nv_block& m) {
  const record_buffer* invoice = m.working_record;
  const record_ptr order = read_of(m.database, T_ORDER, occ_value(invoice, nv::value::order, 1));
  // No order, or only a quotation, means there is no delivery to check, and the answer is yes.
  return !order || is_quotation(order.get()) ||
         may_deliver_again(sales_orders, order.get(), invoice,
                           "Order " + text_in(order.get(), ko::text::number));
}

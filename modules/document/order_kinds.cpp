// The two kinds of orders: which fields of their records hold what, and the accounts of their lines.
#include "open_orders.h"
#include "tables/bq.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/ko.h"
#include "tables/nv.h"
#include "tables/vb.h"

// Two constant tables let one body of code handle both sales and purchase orders: functions take
// an order_kind and look up in it which field, flag bit or goods list to use, so a wrong entry
// misdirects reads and writes without any compile error. Inside the braces of a goods_fields the
// entries go by position, and the item has to be the first of its goods, since list_as_open tells
// items from the other goods by that place. The functions below carry a line's account from the
// screen into the record and back, both ways through the table's accounts.
const order_kind sales_orders{
    .invoices = T_INVOICE,
    .order = {ko::text::ordered,
              ko::text::open,
              ko::text::description,
              ko::text::unit_price,
              {ko::value::item, ko::value::serial, ko::value::lot, ko::value::location},
              ko::text::kit_mark,
              ko::text::kit_code,
              ko::text::taxable,
              {ko::value::nursery, ko::value::second_nursery, ko::value::line_name_1,
               ko::value::line_name_2}},
    .invoice = {nv::text::ordered,
                nv::text::shipped,
                nv::text::description,
                nv::text::unit_price,
                {nv::value::item, nv::value::serial, nv::value::lot, nv::value::location},
                nv::text::kit_mark,
                nv::text::kit_code},
    .left = ko::text::invoices_left,
    .untracked = ko::text::standing,
    .accounts = {ko::value::line_account,
                 {ko::value::line_centre_2, ko::value::line_centre_3, ko::value::line_centre_4},
                 ko::value::line_job},
    .flags = ko::fixed::flags,
    .completed = ko::flags::completed,
    .backordered = ko::flags::backordered,
    .last_used = ko::fixed::last_invoiced,
    .items_list = inventory::value::orders,
    .marks_list = inventoryaux::value::orders,
    .line_id = ko::text::line_id,
    .last_line_id = ko::text::last_line_id,
    .excess = ko::text::excess,
    .come = ko::text::come,
    .closed_by_hand = ko::text::closed_by_hand,
    .served_line = nv::text::order_line,
    .served_quantity = nv::text::order_quantity,
    .rest_when_voided = nv::text::order_rest,
    .invoice_flags = nv::fixed::flags,
    .voided = nv::flags::voided,
    .contains_backorders = "Sales Order contains backordered items",
    .heads_open = "To ship",
};

// Members that are left out become zero, here those for folded lines, kits, tax and names. The
// reverse holds for never_completed: only purchase orders name a bit for it, and with the zero of
// sales orders the test in complete() never holds an order back.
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
    .accounts = {bq::value::line_account,
                 {bq::value::line_centre_2, bq::value::line_centre_3, bq::value::line_centre_4},
                 bq::value::line_job},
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
    .come = bq::text::come,
    .closed_by_hand = bq::text::closed_by_hand,
    .served_line = vb::text::order_line,
    .served_quantity = vb::text::order_quantity,
    .rest_when_voided = vb::text::order_rest,
    .invoice_flags = vb::fixed::flags,
    .voided = vb::flags::voided,
    .contains_backorders = "Purchase Order contains backordered items",
    .heads_open = "To come",
};

composite_account order_account(const order_kind& kind, const record_buffer* order, int line) {
  return account_in_pairs(order, kind.accounts, line);
}

// Copies from the screen into the filing's record in memory; nothing is written to the file here.
void store_accounts(const order_kind& kind, const filing& f, field accounts) {
  const field typed = accounts.in(f.screen.get());
  // Runs over the lines of the screen's column only. With no lines nothing is put, and what the
  // record has beyond the last one isn't touched by this loop.
  for (int line = typed.lines(); line > 0; --line)
    put_account_in_pairs(f.record.get(), kind.accounts, line, typed.account(line));
}

void show_accounts(const order_kind& kind, const record_buffer* order, field accounts) {
  account_texts texts;
  // A line's account takes two values, and the last pair may be half filled: 5 values are 3 lines,
  // where plain halving would lose the third.
  const int accounts_stored = (occ_count_values(order, kind.accounts.pairs) + 1) / 2,
            jobs_stored = occ_count_values(order, kind.accounts.job);  // a line may name its job alone
  for (int line = std::max(accounts_stored, jobs_stored); line > 0; --line)
    texts.put(accounts, order_account(kind, order, line), line);
}

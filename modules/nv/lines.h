// What the fields of an invoice's lines call of each other, beyond what all documents and all sales share.
#pragma once
#include <span>
#include "exports.h"
#include "get/common.h"
#include "modules/document/finding.h"
#include "nv.h"

// A gift certificate: what it is sold or redeemed for is the price, which nothing is taken off.
bool is_certificate(const nv_block&, int line);
void cap_gift_certificate(nv_block&, field typed, int line);
bool certificates_suffice(const nv_block&);  // else it tells which doesn't, and the cursor goes there
// What the invoice no longer sells of one, or redeems once more, may have been redeemed by others.
bool certificates_stay_covered(const nv_block&, deed);

// Serial numbers, lots and locations. Picking them may add lines, and `last` moves down with them. False: a
// line was refused.
bool settle_marks(nv_block&, int first, int& last);
void tell_lacking_marks(const nv_block&, int line);  // once another quantity was typed
void tell_lacking_lots(const nv_block&);             // that an order has brought
bool pick_marks(nv_block&, int& line);     // further ones get lines below; `line` becomes the last
bool require_marks(nv_block&, int& line);  // the same, and without any the line is refused
// After a message: the invoice sells it more than once, or another one has sold it.
bool refuses_serial(const nv_block&, int line);

// By the stored version, of an item, lot or location
amount taken_already(const nv_block&, int value, mlDMA);
// By the lines that link to it, but for one
amount on_other_lines(const nv_block&, field quantities, field links, mlDMA, int own_line);

// What a job has billed is billed once: the copy of its line is a sale that costs nothing.
void part_from_job(const nv_block&, int copy);
// Apart from what this invoice has brought. An item that is typed anew then costs what was agreed.
bool order_waits_for(const nv_block&, mlDMA item);
void charge_share_of_order(nv_block&, std::span<const int> lines);  // that names them
inline void charge_share_of_order(nv_block& m, int line) { charge_share_of_order(m, {&line, 1}); }

// Where the company says so, no more is shipped than there is; the user is told. It gives the first line that
// had too much.
void keep_to_stock(nv_block&, int line);
int keep_to_stock(nv_block&);
// Others may have sold what an un-voided sale wants back, or what a return brought that is to count no more.
bool goods_are_there_for(const nv_block&, deed);

// Priced, and charged as was agreed while the former item stood there by mistake. Gives the last line that it
// has filled.
int sell_item(nv_block&, const found_item&, mlDMA former, int line);

extern const sale_kind invoice_sale;

// Boxes, for floral firms alone (modules/_blnv)
// It was one, and heads the lines below from now on. `former`: the item that stood there.
bool takes_box(nv_block&, const found_item&, mlDMA former, int line);
void mark_boxes(nv_block&);                              // on lines that an order has brought
void drop_box(nv_block&, int line);                      // that has lost its item
// What an order has brought was mistyped there: the right item comes from its own nursery, unless another was
// named.
void follow_grower(const nv_block&, mlDMA former, mlDMA item, int line);
void name_growers_of_credited(const nv_block&);  // who has grown what a memo gives back bears his part
void number_boxes(nv_block&);                  // each line gets the number of its box, and the totals follow
bool share_out_category(nv_block&, int line);  // one that is sold as such becomes lines of the goods in it
// Likewise, all that stand there with their prices: what was ordered of them, or only what is shipped now.
bool share_out_categories(nv_block&, bool as_shipped = false);
extern const std::span<const module_export> box_exports;

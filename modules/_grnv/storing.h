// What the files that store and show an invoice call of each other.
#pragma once
#include "grnv.h"
#include "modules/document/journal.h"
#include "modules/seed_sales/orders.h"
#include "modules/selling/credits.h"
#include "modules/selling/currency.h"

// Both words of flags together, as invoice_flag names them.
std::uint32_t letters_of(const record_buffer* invoice);
mlDMA sheet_of_charges(const record_buffer* invoice);  // whose cleaning charges it bills; 0: none
std::vector<int> lines_of_cleaning(const record_buffer* invoice);            // that bill these
std::vector<int> charges_billed(const record_buffer* sheet, mlDMA invoice);  // in the same order
bool stored_version_stands(const filing&);  // what it has taken and delivered hasn't been given back

currency_figures figures_of(const invoice_block&);

// In bulk, in the line's unit. Without any quantity a line is for one.
amount shipped_quantity(const record_buffer* invoice, int line);

// shipping.cpp: the orders, which have that much less open
bool ship_orders(filing&, std::uint32_t letters);
bool return_to_orders(const filing&);
bool may_ship_again(const invoice_block&);  // when it is un-voided: others may have shipped its orders
record_ptr order_at_hand(const invoice_block&, record_ptr order);
record_ptr order_before(const invoice_block&,
                        record_ptr order);  // without what the filed invoice has shipped
bool leaves_closed_orders(const filing&, std::uint32_t letters);  // a dry run

// posting.cpp: the lots, what he has used of his allocations, and the journal
bool move_goods(filing&, std::uint32_t letters);  // writes what the lines have cost
bool return_goods(const filing&);
bool post_invoice(filing&, std::uint32_t letters);

// memos.cpp, once it is posted. `former_journal`: how it was posted until now
bool move_memos(const filing&, const record_buffer* former_journal);
void note_where_sold(const filing&);  // of a memo that is voided
void go_where_sold(const filing&);

// items.cpp: what a filed line has as its trait fee, for that unit of the goods and with 10 decimals. The
// books have the cents of the whole line.
amount fee_posted(const record_buffer* invoice, const record_buffer* journal, int from, const seed_unit&,
                  const seed_goods&);

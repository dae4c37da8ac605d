// Purchase invoices: the screen "VB", and "RECEIVER" for whoever unpacks the goods.
//
// The rule: a line's goods enter the stock with exactly the cents that the line posts, its share of the
// freight among them. What all lines post is owed to the vendor, or paid at once.
#pragma once
#include "modules/buying/bills.h"
#include "modules/buying/receipts.h"
#include "modules/document/centres.h"
#include "modules/document/journal.h"
#include "modules/document/open_orders.h"
#include "modules/document/records.h"
#include "modules/selling/currency.h"
#include "tables/vb.h"

// The prompts that only purchase invoices have. An account has its centres and job behind it.
struct vb_fields {
  // Head
  field order;
  field centres;  // for all accounts that have none

  // Lines
  field order_line, received, freight_share, job_amount, job_margin, job_billing, job_cost_account,
      job_sales_account;
};

struct vb_block : purchase_block {
  vb_fields own;

  // The company's settings, read when the screen opens
  composite_account freight_account, job_cost_account, job_sales_account;
  bool uses_wip;           // what is bought for a job is work in progress
  bool takes_empty_lines;  // of an order: texts without an open quantity
  bool spreads_by_centre;  // what is owed is shared out among the departments

  int copied_line;          // by Ctrl+G, just now
  bool in_stored_currency;  // a stored invoice is shown in its own
  std::size_t order_state;  // of the purchase order when it was taken over
  mlDMA brought_by;         // the order that the lines come from, even when it is no longer named

  struct mark_sheet* marks;  // while the screen "vb serial" is open
};

inline vb_block& bill_of(document_block& b) { return static_cast<vb_block&>(b); }
inline const vb_block& bill_of(const document_block& b) { return static_cast<const vb_block&>(b); }
vb_block& bill();  // of the calling task
extern const document purchase_invoice;

// head.cpp
int date_field();
int name_field();
int account_field();
std::vector<posting_field> posted_accounts(const vb_block&);
int terms_field();

// orders.cpp
int order_field();
void tell_order_again(vb_block&);                    // once the bill has its right vendor
void take_lines_as_from(vb_block&, mlDMA order);     // those that stand there; 0: from none
void take_ordered_terms(const vb_block&, int line);  // for an item that the order has, too
void put_ordered_price(const vb_block&, int line);   // likewise
bool order_is_as_taken(vb_block&);        // else the user decides: another station may have received it since
bool may_receive_again(const vb_block&);  // likewise, before a voided invoice comes back

// lines.cpp
int quantity_field();
int item_field();
int currency_field();
amount line_quantity(const vb_block&, int line);
void take_job_accounts(const vb_block&, const record_buffer* item, int line);
amount goods_amount(const vb_block&, int line);  // price times quantity
void renew_amount(const vb_block&, int line);    // from these and the freight
void add_to_amount(const vb_block&, int line, amount freight);
void add_up(document_block&);
void calculate_totals(vb_block&);

// freight.cpp. What is spread stays whole, whatever becomes of the lines.
int spread_freight();
// When a line's item or quantity is corrected, freight that was spread goes by its right weight, and a line
// that was forgotten bears some, too. Shares that were typed stay. `quantity`: what the line had before.
bool bears_by_weight(const vb_block&, int line, amount quantity);
void share_by_weight(const vb_block&);
amount freight_spread(const vb_block&);                     // over all lines
void spread_on_new_lines(const vb_block&, amount freight);  // that have taken the place of those that bore it
void share_among_pieces(const vb_block&, int first, int last);  // of a line that has become several
void note_change(vb_block&);
void follow_lines(vb_block&);

// checks.cpp
bool check_invoice(document_block&);
bool may_undo_invoice(document_block&);
std::vector<mlDMA> linked_documents(const document_block&);

// storing.cpp, receiving.cpp
bool store_invoice(filing&);
bool unpost_invoice(filing&, undo);
bool receive_goods(const filing&, const column& amounts, journal_entry&);  // of the new version
// But for those of `staying` lines.
void take_goods_back(const filing&, const std::vector<bool>& staying = {});
bool name_new_marks(filing&);  // serial numbers and lots that are on no file yet

// showing.cpp
std::string show_invoice(document_block&);
void show_in_its_currency(document_block&);
currency_figures figures_of(const vb_block&);
const char* refuses_invoice(const document_block&, const record_buffer*, bool browsing);
std::vector<std::string> invoice_row(const document_block&, record_buffer*);

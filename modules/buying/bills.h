// What the purchase invoices of standard and of seed companies share: finding them by their numbers, authorising
// the payment, and what has been paid. Both keep these in the same fields of their records.
#pragma once
#include <functional>

#include "buying.h"
#include "modules/document/journal.h"
#include "modules/document/records.h"

void start_bill(purchase_block&);  // in place of start_purchase

bool bill_edited(purchase_block&);  // cell_edited; whoever may not authorise changes nothing by trying to

int bill_number_field(purchase_block&);
int vendors_number_field(purchase_block&);
void find_vendors_invoice(purchase_block&);  // by the number that stands there, when the vendor is typed after it
int bill_flag_field(purchase_block&);
void bill_terms_field(purchase_block&);
int authorisation_field(purchase_block&);
int control_total_field(purchase_block&);
// Freight, and the prices that the clerk has typed, are the vendor's own figures, in whatever currency his
// bill turns out to be. Prices that the program has proposed are worth the same in each. `renew` works a line
// out again: one that has such figures in `columns`, or costs what its proposed price makes.
void bill_currency_field(purchase_block&, const std::vector<field>& columns,
                         const std::function<amount(int line)>& quantity,
                         const std::function<void(int line)>& renew);

void show_paid(purchase_block&, amount);  // of a stored one, when its terms and account are shown
void settle_paid(purchase_block&);  // with what the payments say
void settle_paid_unless_shown(purchase_block&);

mlDMA vendor_of(const record_buffer* invoice);
std::vector<mlDMA> receipts_of(const record_buffer* order);  // the invoices of a purchase order that stand

bool head_accepted(const purchase_block&, const char* without_number);  // for `check`
bool may_be_for_cash(const purchase_block&);                            // asks
bool foot_has_accounts(const purchase_block&);
bool is_only_entry(const purchase_block&);  // of the vendor's bill; before it is un-voided, too

// For `store` and `unpost`
mlDMA vendor_in(const filing&);
mlDMA post_bill(filing&, journal_entry&);  // once its flags are stored. Gives the journal record's address
bool stored_version_stands(const filing&);
// What is paid of it, and the flags with what follows from that. `on_hold`: its flag until it is authorised.
void store_paid(const filing&, std::uint32_t flags, std::uint32_t on_hold, amount owed);

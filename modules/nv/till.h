// The till: the screen "POS", where an invoice is paid on the spot, and card payments on both screens.
#pragma once
#include "lines.h"
#include "modules/selling/accounts.h"

// till_lines.cpp, with pos_line_entry
void settle_till_line(nv_block&, int line);            // it has been priced
void line_changed(nv_block&, int line);                // what is to be paid follows
bool has_own_discount(const nv_block&);  // "% off all" was typed for this sale, and outlasts another customer
bool charge_lines(nv_block&);            // anew. True: they come to something else
// At the till, or a stored sale that the office puts right: its lines come to what they would at the till.
bool is_sold_at_till(const nv_block&);
std::optional<amount> amount_at_till(const sale_block&, int line);
void charge_typed_price(nv_block&, int line);  // by the office, on such a sale
// Of a sale that is copied, since what was typed isn't, or whose discounts are others now
void tell_amounts_as_they_stand(nv_block&);
void show_tills_prices(nv_block&);  // of a stored sale, before what was taken off
void show_at_till(nv_block&);  // what the till adds to an invoice that was loaded
void blank_at_till(nv_block&);
void drop_untouched_lines(const nv_block&);

// till_devices.cpp
void pole_item(const nv_block&, int line);
void pole_totals(const nv_block&);
void pole_idle();
int read_stripe();
int no_stripe();

// tender.cpp
void enter_tender(nv_block&);      // the lines have changed: totals, and the rows follow
void note_stored_tender(nv_block&);
void add_up_paid_sale(nv_block&);  // a card has added its lines and its row
void charge_to_account(nv_block&);
void settle_tender(nv_block&);  // the rows have changed: change due, terms and account follow
void show_payment_accounts(const nv_block&);
int row_of_layaway(const nv_block&);  // cashiers type "LAYAWAY" beside what is put down; 0: nobody has
void count_deposit_as_cash(nv_block&);  // of goods that are sold
// In the office, when a sale of the till gets another customer: nobody has paid, or been given back, what his
// tax makes of it. What the former one still owed, whoever buys for cash pays now.
void owe_beyond_paid(nv_block&);
amount paid_before(const nv_block&);  // by receipts and credits: only the rest is to be paid
bool may_overpay(const nv_block&);    // asks who has typed more cash than the invoice comes to
bool check_payments(nv_block&);       // before every filing; false after telling why
bool file_paid_sale(nv_block&);       // file_checked, and what follows a sale at the till
void undo_sale(nv_block&);            // void_or_delete, at the till
int by_field();
int finish_sale();
int clear_sale();

// cards.cpp: what modules/till needs to know of this invoice
till_sale sale_at_till();
bool store_card_payment(const filing&);

// The till: the screen "POS", where an invoice is paid on the spot, and card payments on both screens.
#pragma once
#include "lines.h"

// till_lines.cpp, with pos_line_entry
void settle_till_line(nv_block&, int line);  // it has been priced
void show_at_till(nv_block&);                // what the till adds to an invoice that was loaded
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
void add_up_paid_sale(nv_block&);  // a card has added its lines and its row
void charge_to_account(nv_block&);
void settle_tender(nv_block&);            // the rows have changed: change due, terms and account follow
void forget_card_data(const nv_fields&);  // but for the last digits of its number
bool check_payments(nv_block&);           // before every filing; false after telling why
bool file_paid_sale(nv_block&);           // file_checked, and what follows a sale at the till
int by_field();
bool is_sent_back();  // the key that pays has first ended a field, and that needs a second look
int finish_sale();
int clear_sale();

// cards.cpp
bool may_undo_card_sale(const nv_block&);  // the user is told that the card stays charged
bool store_card_payment(const filing&);
int tell_stray_cards();
int credit_sale();
int credit_return();
int credit_void();
int credit_adjust();
int credit_authorize();
int debit_sale();
int cc_setup();
int print_receipt();
int unpaid_line(const nv_block&);  // that stands for a pre-authorisation; 0: none

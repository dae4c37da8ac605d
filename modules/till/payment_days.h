// On which day an invoice's money came.
//
// The rule: the invoice's journal record has all that was paid, on the invoice's own day. What the till has
// taken or given back on a later one, when that day's drawer was counted already, is moved there by journal
// records behind it. So is what was put down for a layaway that is fetched, and dated, later.
#pragma once
#include "modules/document/journal.h"

struct department_part {
  composite_account department;  // without an account
  amount charged;                // paid or owed
};

// As it goes into the books: what is given back is below 0.
struct money_of_sale {
  posting_head head;        // of the invoice's own journal record
  composite_account usual;  // parts that the accounts lack
  composite_account drawer, cards, owed, in_advance;
  composite_account usual_drawer;  // the company's
  amount cash, on_account;
  bool takes_money;              // who files it is at the till, or charges a card
  bool was_sold_at_till;         // the stored version
  std::uint16_t payment_result;  // the field of the invoice's record
  bool was_layaway = false, is_layaway = false;
  std::vector<department_part> departments = {};  // of the journal record; found here
};

// Before a sale is deleted whose money was counted on a former day: the clerk is asked, since a voided one
// leaves that as it was.
bool may_delete_counted(const document_block&);
// While the stored version's journal record is there.
void note_later_payments(const filing&, money_of_sale&);
// Behind the new one.
bool post_later_payments(const filing&, money_of_sale);
// Behind the one that reverses a voided invoice's: what was paid stays on its days, and is given back today.
// Of `money_of_sale` it needs `cards`, `in_advance`, `usual_drawer`, `takes_money`, `was_sold_at_till` and
// `payment_result`.
bool post_refund_of_voided(const filing&, money_of_sale);

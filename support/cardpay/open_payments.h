// The rule: no card is charged without a trace in the company. A payment is noted before the terminal hears
// of it, and the note is closed by the same change of the database that files its invoice. A note that is
// open while nobody works on it is a stray: its station has died, or the terminal has left it in doubt.
#pragma once
#include "cardpay.h"
#include "record/check.h"
#include "record/record.h"

// Written and locked; null after a message, and then the terminal mustn't be asked. The caller deletes it
// when the payment is refused, taken back or filed.
record_ptr note_card_payment(int db, const card_txn&);
void note_card_approval(int db, record_buffer* note, const card_txn&);

// Inside the change that files the invoice with this reference; another invoice leaves the note open.
bool close_card_payment(int db, mlDMA note, const std::string& reference);

struct stray_payment {
  mlDMA note;
  std::string station, description;
};
std::vector<stray_payment> stray_card_payments(int db);
bool dismiss_card_payment(int db, mlDMA note);       // the user has dealt with it; the note keeps his name
int check_card_payments(int db, const tell_fault&);  // names the strays, and gives their number

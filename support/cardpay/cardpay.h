// Card payments. The caller fills a card_txn, runs it, and reads it back:
//
//   card_txn t{};                       wiped by whoever made it, when he is done
//   ... amount, invoice, type "PURCHASE" ...
//   card_sale(&t);
//   if (card_approved(t)) ...           t.reference names it from now on; else t.result tells why not
//
// The setting "CC TERMINAL" names the terminal. Without one, every card is refused with "NO TERM"; "TEST" is
// built in and never charges: by the cents of the amount it answers .01 "DECLINED", .02 "TIMEOUT", .03
// "ERROR", else "ACCEPT".
//
// Whatever the answer, the card's number comes back as "*1234", its expiry and the password empty.
#pragma once

struct card_txn {
  char result[10];
  char address[60];
  char amount[12];  // "12.34", negative for a return
  char unused_1[20];
  char cash_back[10];  // of a debit sale
  char unused_2[22];
  char clerk[20];
  char unused_3[30];
  char merchant_id[20];
  char market_type[4];
  char password[20];
  char invoice[20];
  char unused_4[104];
  char type[30];
  char user_id[20];
  char unused_5[20];
  char reference[20];  // in: the earlier transaction; out: this one
  char postal_code[10];
  char card_number[20];  // as typed, or empty: the terminal reads the card
  char card_type[20];
  char expiry[10];
  char holder[60];
  char unused_6[30];
  char register_id[10];
  char unused_7[80];
};
static_assert(sizeof(card_txn) == 682);

void card_start();  // chooses the terminal that the company has set

// Each waits for the terminal's answer, at most two minutes, and for other tasks that use it.
void card_sale(card_txn*);     // "PURCHASE", or "FORCE" of what was reserved
void card_return(card_txn*);   // "RETURN"
void card_void(card_txn*);     // "VOID"
void card_preauth(card_txn*);  // "PREAUTH": reserves the amount
void card_adjust(card_txn*);   // "ADJUSTMENT"
void card_debit(card_txn*);    // "DEBITPURCHASE"
void card_setup(card_txn*);    // "SETUP": tells which terminal is in use
bool card_approved(const card_txn&);
bool card_in_doubt(const card_txn&);  // not approved, but the terminal is still at it, or couldn't reverse it
constexpr const char* card_doubt =
    "The terminal hasn't told whether the card was charged.\rLook at it before you take another payment.";

// "*" and the last four digits of a card's number, also out of what a stripe reader has typed.
char* mask_card_number(char* text, int max);

// A terminal that an installation brings; it lives as long as the process. `run` is called on a thread of its
// own and sets `result`. What it approves after the time is up, it is asked to void.
struct card_terminal {
  virtual ~card_terminal() = default;
  virtual const char* name() const = 0;
  virtual void run(card_txn&) = 0;
  // After "ERROR" or "TIMEOUT" nobody knows whether the card was charged: sees to it that it wasn't, or
  // throws.
  virtual void reverse(const card_txn&) {}
};
constexpr int card_patience_ms = 120'000;
void add_card_terminal(card_terminal*, int patience_ms = card_patience_ms);

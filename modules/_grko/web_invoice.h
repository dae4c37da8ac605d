// The invoice of an order that a portal has got paid: made on the screen for invoices, which nobody sees.
#pragma once
#include "record/record.h"

struct PWS;

class paid_invoice {
 public:
  paid_invoice();  // opens the screen. Not inside a change: other threads work on that
  ~paid_invoice();
  paid_invoice(const paid_invoice&) = delete;
  // All of the order that is open, delivered and paid in cash on its day. False, after a message: it can't be
  // filed.
  bool file_for(const record_buffer* order) const;

 private:
  PWS* invoice;
};

// What an invoice comes to. The screen, the till and the journal go by these figures.
#include "grnv.h"

void add_up_invoice(document_block& b) {
  const invoice_block& m = invoice_of(b);
  amount sum = 0;
  for (int line = last_line(m); line; --line) sum += m.at.amount.number(line);
  put_money(m, m.at.total, sum);
  const bool at_once = m.terms.flags & terms_flag::paid_at_once;
  put_money_or_none(m, m.own.cash, at_once ? sum : 0);
  put_money_or_none(m, m.own.on_account, at_once ? 0 : sum);
}

amount discounts_of(const invoice_block&, record_handle) { return 0; }
std::vector<int> mixes_of(const invoice_block&, record_handle) { return {}; }

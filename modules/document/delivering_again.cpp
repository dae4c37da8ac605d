// A voided invoice is to count again. Its order may have got from others what it brought, or be another order
// by now.
#include "alerts/alerts.h"
#include "order_lines.h"

static amount too_many(const open_lines& lines) {
  amount sum = 0;
  for (int line = 1; line <= lines.excess.lines(); ++line) sum += std::abs(lines.excess.quantity(line));
  return sum;
}

// Of the lines that the invoice has served, in its order.
static column rests_of(const order_kind& kind, const record_buffer* order, const record_buffer* invoice) {
  const open_lines lines(kind, order);
  const column served(invoice, kind.served_line);
  column rests;
  for (int n = 1; n <= served.lines(); ++n)
    rests.put(n, quantity_text(lines.rest(lines.line_numbered(served.number(n)))));
  return rests;
}

void note_rest(const order_kind& kind, const record_buffer* order, record_buffer* invoice) {
  rests_of(kind, order, invoice).put_into(invoice, kind.rest_when_voided);
}

static bool waits_for_all_of(const order_kind& kind, const record_buffer* order,
                             const record_buffer* invoice) {
  if (has_another_order(kind, order, invoice)) return true;
  if (has_had_its_last(kind, order)) return false;
  if (!is_tracked(kind, order)) return true;
  const column noted(invoice, kind.rest_when_voided);
  if (noted.lines() && noted.texts == rests_of(kind, order, invoice).texts)
    return true;  // nothing has come since
  open_lines lines(kind, order);
  const amount before = too_many(lines);
  lines.add(goods_sent(kind, lines, invoice));
  return too_many(lines) <= before;
}

bool may_deliver_again(const order_kind& kind, const record_buffer* order, const record_buffer* invoice,
                       const std::string& name) {
  return waits_for_all_of(kind, order, invoice) || delivers_too_much_again(name);
}

bool delivers_too_much_again(const std::string& name) {
  return ask_yes_no(message::caution,
                    (name + " waits for less than this invoice brings - unvoid anyway").c_str());
}

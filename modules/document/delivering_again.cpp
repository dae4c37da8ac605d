// A voided invoice is to count again. Its order may have got from others what it brought, or be another order
// by now.
#include "alerts/alerts.h"
#include "order_lines.h"

static amount too_many(const open_lines& lines) {
  amount sum = 0;
  for (int line = 1; line <= lines.excess.lines(); ++line) sum += std::abs(lines.excess.quantity(line));
  return sum;
}

// Of the lines that the invoice has served, in its order. "": the line is gone.
static std::vector<std::string> rests_of(const order_kind& kind, const record_buffer* order,
                                         const record_buffer* invoice) {
  const open_lines lines(kind, order);
  std::vector<std::string> rests;
  for (const std::string& id : column(invoice, kind.served_line).texts) {
    const int line = line_numbered(kind, order, id);
    rests.push_back(line ? quantity_text(lines.rest(line)) : "");
  }
  return rests;
}

void note_rest(const order_kind& kind, const record_buffer* order, record_buffer* invoice) {
  column rests;
  rests.texts = rests_of(kind, order, invoice);
  rests.put_into(invoice, kind.rest_when_voided);
}

static bool waits_for_all_of(const order_kind& kind, const record_buffer* order,
                             const record_buffer* invoice) {
  if (has_another_order(kind, order, invoice)) return true;
  if (has_had_its_last(kind, order)) return false;
  if (!is_tracked(kind, order)) return true;
  const column noted(invoice, kind.rest_when_voided);
  if (noted.lines() && noted.texts == rests_of(kind, order, invoice)) return true;  // nothing has come since
  open_lines lines(kind, order);
  const amount before = too_many(lines);
  const std::vector<amount> brought = served_by(kind, invoice, column(order, kind.line_id));
  for (int line = 1; line < std::ssize(brought); ++line) {  // what came too many came so the first time, too
    const amount ordered = lines.ordered.quantity(line);
    lines.take(line, std::clamp(brought[line], std::min<amount>(ordered, 0), std::max<amount>(ordered, 0)));
  }
  share_excess(lines, goods_on_lines(order, kind.order, lines.lines()));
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

// The screen "INVOICEWEIGHT": what the goods of an invoice weigh, and the freight that is charged for them.
#include "screen/screen.h"
#include "selling.h"
#include "tables/inventory.h"

namespace {

// is_freight compares with this text exactly, and charge_freight writes it: with another text, the
// freight lines of stored documents would no longer be found, and a second one would be added.
constexpr char freight_text[] = "Freight";

amount weight_of(const record_buffer* item) {
  // The weight is a whole number of units plus a fraction: a part of 8 with a divisor of 16 adds
  // half a unit.
  return number_in(item, inventory::text::weight) +
         rounded_product(number_in(item, inventory::text::weight_part), quantity_one,
                         number_in(item, inventory::text::weight_divisor));
}

// 0: the invoice has none yet.
int freight_line(const sale_fields& at, record_buffer* invoice) {
  // The search goes upwards, so the lowest of several freight lines counts.
  int line = at.description.in(invoice).lines();
  while (line && !is_freight(at, invoice, line)) --line;
  return line;
}

// Freight is charged without tax, so the tax stands.
void charge_freight(sale_block& m, amount freight) {
  int line = freight_line(m.at, nullptr);
  // No line counts as 0, so from here on a freight of 0 means that there is a line to remove. The
  // same freight again leaves the document unedited.
  if (freight == (line ? m.at.line_amount.number(line) : 0)) return;
  document_edited(m);
  if (!may_change(m)) return;
  if (!freight) return remove_line(m, line);
  if (!line) {
    line = last_line(m) + 1;
    m.at.description.put(freight_text, line);
    m.at.taxable.put("N", line);
    put_quantities(m, quantity_one, line);  // an order without one would never be complete
    put_default_account(m, line);
  }
  put_money(m, m.at.line_amount, freight, line);
  calculate_line(m, line);
}

}

bool is_freight(const sale_fields& at, record_buffer* invoice, int line) {
  return !at.item.in(invoice).link(line) && at.description.in(invoice).text(line) == freight_text;
}

// The weight screen leaves the freight in our request_text, and nothing when the user has quit it.
int open_weight_screen(sale_block& m, weighed kind) {
  // Emptied first, or an old text would be charged as freight. An empty answer changes nothing,
  // while "0" takes the freight line away.
  char* answer = current_pws()->request_text;
  *answer = 0;
  get::global.global_handover = static_cast<std::uint64_t>(kind);
  screen(opened::by_name | opened::waits, 1, 0, "INVOICEWEIGHT");
  if (*answer) charge_freight(m, text_to_int64(answer));
  if (m.changed) m.sale->totals(m);
  return 0;
}

// The cast holds only because a module's block begins with its sale_block. Any other kind is read
// as an invoice.
static const sale_block* weighed_document(const PWS* opener) {
  if (!opener) return nullptr;
  const auto kind = static_cast<weighed>(current_pws()->saved_global_handover);
  const int module = kind == weighed::order ? M_KO : kind == weighed::quotation ? M_QUOTE : M_NV;
  return static_cast<const sale_block*>(opener->module_blocks[module]);
}

// A kit's components are weighed in its place.
int weight_ini() {
  const PWS* parent = current_pws()->parent_pws;
  const sale_block* m = weighed_document(parent);
  if (!m) return popscreen();
  record_buffer* invoice = parent->work_record;
  const sale_fields& at = m->at;
  const field quantities = labelled("QS"), items = labelled("IN"), descriptions = labelled("DS"),
              each = labelled("EA"), weights = labelled("WT");
  amount total = 0;
  for (int line = 1, row = 0, lines = at.item.in(invoice).lines(); line <= lines; ++line) {
    const record_ptr item = get::read(T_ITEM, at.item.in(invoice).link(line));
    if (!item || has_flag(item, inventory::flags::open_kit)) continue;
    const amount quantity = (at.*m->sale->charged).in(invoice).quantity(line, quantity_one),
                 one = weight_of(item.get());
    // Both factors are scaled by quantity_one, so it is divided out once: 2.5 times 4 gives 10.
    const amount weight = rounded_product(one, quantity, quantity_one);
    quantities.put_quantity(quantity, ++row);
    items.put(at.item.in(invoice).text(line), row);
    descriptions.put(at.description.in(invoice).text(line), row);
    each.put(one ? quantity_text(one) : "", row);
    weights.put(one ? quantity_text(weight) : "", row);
    total += weight;
  }
  labelled("TW").put_quantity(total);
  // Shown again, so that closing the screen hands back the same amount and charge_freight finds
  // nothing to change.
  if (const int line = freight_line(at, invoice)) labelled("FR").put(at.line_amount.in(invoice).text(line));
  return 0;
}

int weight_file() {
  if (PWS* parent = current_pws()->parent_pws)
    int64_to_text(labelled("FR").number(), parent->request_text, sizeof parent->request_text - 1);
  return popscreen();
}

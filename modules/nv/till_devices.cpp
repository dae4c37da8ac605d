// A stripe reader in the keyboard of a till, and what its pole display shows.
#include "till.h"

void pole_item(const nv_block& m, int line) {
  pole_item(invoice_block(), m.own, m.at.description.text(line), m.at.shipped.text(line),
            rounded_quotient(m.at.price.number(line), m.price_decimals == 2 ? 1 : 100));
}
void pole_totals(const nv_block& m) { pole_totals(invoice_block(), m.own, m.at.tax, m.at.total); }
void pole_idle() { pole_idle(invoice_block(), invoice_block().own); }

// It types wherever the cursor is, and begins with one of these. They end the fields in which the cursor
// rests during a sale, so that the stripe goes to the card's number, where nobody sees it.
static constexpr std::string_view stripe_leads = "%;";

int read_stripe() {
  const nv_block& m = invoice_block();
  const PWS* task = current_pws();
  if (task->reqevent == field_event::exit_char) {
    const bool begins = stripe_leads.find(static_cast<char>(task->input.exit_key)) != stripe_leads.npos;
    if (begins && !scanner_lead_typed()) m.own.card_number.go();
  } else if (std::strpbrk(task->edit_text, "^=")) {
    m.at.item.go(last_line(m) + 1);
    tell_cashier(m.own, "The card has been read");
  }
  return 0;
}

// Further on in an item's number they are characters like all others.
int no_stripe() {
  if (!current_pws()->has(flag::changed)) return 0;
  char* const ends = current_pws()->field_exits;
  *std::remove_if(ends, ends + std::strlen(ends),
                  [](char c) { return stripe_leads.find(c) != stripe_leads.npos; }) = 0;
  return 0;
}

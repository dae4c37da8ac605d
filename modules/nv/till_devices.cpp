// What stands around the till: the pole display, the cash drawer, and a stripe reader in the keyboard. One
// that fails is named once, and the sales go on without it.
#include <utility>
#include "printers/printers.h"
#include "till.h"

void tell_cashier(const nv_block& m, const std::string& text) {
  if (m.own.last_sale) PutPatch(m.own.last_sale, text.c_str());
}

// The pole display ------------------------------------------------------------------------------------------

static std::string from_right(const std::string& text) {
  const std::size_t width = task_printer_block().pos.pole_width;
  return text.size() >= width ? text.substr(text.size() - width)
                              : std::string(width - text.size(), ' ') + text;
}

static void show_customer_lines(const std::string& first, const std::string& second) {
  nv_block& m = invoice_block();
  const bool fails = !show_on_pole(first.c_str(), second.c_str());
  if (!std::exchange(m.pole_fails, fails) && fails) tell_cashier(m, "The pole display doesn't answer");
}

void pole_item(const nv_block& m, int line) {
  if (m.at.description.empty(line)) return;
  const std::string price =
      money_text(rounded_quotient(m.at.price.number(line), m.price_decimals == 2 ? 1 : 100));
  const std::string times = m.at.shipped.empty(line) ? "" : m.at.shipped.text(line) + " @ ";
  show_customer_lines(m.at.description.text(line), from_right(times + price));
}

void pole_totals(const nv_block& m) {
  const auto told = [](const char* what, field f) {
    return f.empty() ? "" : from_right(what + money_text(f.number()));
  };
  show_customer_lines(told("Sales Tax ", m.at.tax), told("Total ", m.at.total));
}

void pole_idle() {
  const pos_settings& pos = task_printer_block().pos;
  show_customer_lines(pos.idle_lines[0], pos.idle_lines[1]);
}

// The drawer ------------------------------------------------------------------------------------------------

void open_drawer_for_sale(nv_block& m) {
  if (!task_printer_block().pos.drawer_kick.count) return;
  const std::string failure = kick_drawer();
  if (std::exchange(m.drawer_fails, !failure.empty()) || failure.empty()) return;
  redisplay();
  show_alert(alert::in_log, failure.c_str());
}

int open_drawer() {
  if (const std::string failure = kick_drawer(); !failure.empty()) show_alert(alert::plain, failure.c_str());
  return 0;
}

// The stripe reader -----------------------------------------------------------------------------------------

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
    tell_cashier(m, "The card has been read");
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

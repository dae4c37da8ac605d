/*
 * Shows sales on the pole display, kicks the cash drawer and words the short messages that the
 * cashier sees after filing or undoing a sale. Filing settles the message and the need for the
 * drawer first, then refreshes the number, files, and only after success reports and opens the
 * drawer. Undoing likewise collects its figures before it voids. The till state remembers whether
 * the pole and the drawer failed last time, so that a device that stays broken is reported once
 * and not at each sale.
 */
#include <utility>
#include "alerts/alerts.h"
#include "get/common.h"
#include "picformat/picformat.h"
#include "printers/printers.h"
#include "screen/screen.h"
#include "till.h"

std::string money_text(amount cents) {
  char text[40];
  return text_trim(
      format_picture(sizeof text - 1, "$$###,###,###^##", text, {std::to_string(cents).c_str()}));
}

void tell_cashier(const till_fields& at, const std::string& text) {
  if (at.last_sale) PutPatch(at.last_sale, text.c_str());
}

// The pole display ------------------------------------------------------------------------------------------

static std::string from_right(const std::string& text) {
  // The last characters are kept, so the amount at the end survives: at a width of 20, a text of
  // 14 gets 6 spaces in front, and one of 23 loses its first 3.
  const std::size_t width = task_printer_block().pos.pole_width;
  return text.size() >= width ? text.substr(text.size() - width)
                              : std::string(width - text.size(), ' ') + text;
}

static void show_on_pole(till_state& m, const till_fields& at, const std::string& first,
                         const std::string& second) {
  const bool fails = !show_on_pole(first.c_str(), second.c_str());
  // The flag takes each result, so a success in between makes the next failure be told again.
  if (!std::exchange(m.pole_fails, fails) && fails) tell_cashier(at, "The pole display doesn't answer");
}

void pole_item(till_state& m, const till_fields& at, const std::string& description,
               const std::string& quantity, amount price) {
  if (description.empty()) return;
  show_on_pole(m, at, description,
               from_right((quantity.empty() ? "" : quantity + " @ ") + money_text(price)));
}

void pole_totals(till_state& m, const till_fields& at, field tax, field total) {
  const auto told = [](const char* what, field f) {
    return f.empty() ? "" : from_right(what + money_text(f.number()));
  };
  // An empty field gives an empty line, while a total of zero is still shown as an amount.
  show_on_pole(m, at, told("Sales Tax ", tax), told("Total ", total));
}

void pole_idle(till_state& m, const till_fields& at) {
  const pos_settings& pos = task_printer_block().pos;
  show_on_pole(m, at, pos.idle_lines[0], pos.idle_lines[1]);
}

// The drawer ------------------------------------------------------------------------------------------------

static void open_drawer_for_sale(till_state& m) {
  if (!task_printer_block().pos.drawer_kick.count) return;
  const std::string failure = kick_drawer();
  // The exchange has to come first: it also clears the flag after a success, which the early
  // return would otherwise skip.
  if (std::exchange(m.drawer_fails, !failure.empty()) || failure.empty()) return;
  redisplay();
  show_alert(alert::in_log, failure.c_str());
}

// Asked for by hand, so every failure is shown and the flag for sales stays as it is.
int open_drawer() {
  if (const std::string failure = kick_drawer(); !failure.empty()) show_alert(alert::plain, failure.c_str());
  return 0;
}

// Another till may have taken the offered number a moment ago: a customer waits, and nobody has noted it yet.
static void take_next_number(document_block& b) {
  b.number_refresh_time = 0;
  refresh_number(b);
}

bool sells_as_of_today(const till_sale& sale) {
  document_block& b = sale.document;
  const field date{static_cast<std::uint16_t>(b.common.date)};
  const std::uint16_t day = today();
  const amount before = sale.at.total.number();
  // A stored sale, or one whose date isn't the day noted as today, keeps its date.
  if (b.doc_address || date.day() != b.today_day || day == b.today_day) return true;
  date.put_day(day);
  // With the new day noted, a second call returns true, so the cashier can go on after seeing the
  // changed total.
  b.today_day = day;
  sale.rules.day_changed(b);
  if (sale.at.total.number() == before) return true;
  tell_cashier(sale.own, "This is the total of today");
  return false;
}

bool file_at_till(document_block& b, till_state& m, const till_fields& at, amount total,
                  const std::function<bool()>& file, amount more) {
  const amount change = at.change_due.number();
  const bool needs_drawer =
      at.cash.number() != paid_by_cards(at) || at.cash_back.number() || (more < 0 && !m.paying_by_card);
  // With a total of -20.00 and -5.00 on account, 15.00 is refunded; with all -20.00 on account it
  // is 0, and the message says credit.
  const amount refund =  // the rest is on his account
      more < 0 ? -more : std::max<amount>(at.on_account.number() - total, 0);
  const bool is_settled = b.doc_address && !more;  // its change, or refund, was given when it was sold
  const std::string told = is_settled                ? money_text(0)
                           : change > 0              ? "change " + money_text(change)
                           : more > 0                ? money_text(more)
                           : total >= 0 && more == 0 ? money_text(total)
                           : refund > 0              ? "refund " + money_text(refund)
                                                     : "credit " + money_text(-total);
  take_next_number(b);
  if (!file()) return false;
  tell_cashier(at, "Sale " + std::string(current_pws()->filed_number[0]) + ": " + told);
  if (needs_drawer) open_drawer_for_sale(m);
  return true;
}

void undo_at_till(document_block& b, till_state& m, const till_fields& at, amount paid) {
  const bool was_stored = b.working_record;
  const std::string number = field{static_cast<std::uint16_t>(b.common.number)}.text();
  // Of 50.00 paid with 30.00 charged by the terminal, 20.00 goes back by hand.
  const amount back = paid ? paid - charged_by_terminal(at) : 0;
  void_or_delete(b);
  // A record that is still there means that nothing was undone, so neither message nor drawer
  // follows.
  if (!was_stored || b.working_record) return;
  const std::string refund = back > 0 ? "refund " : "";
  tell_cashier(at, back ? "Sale " + number + " undone: " + refund + money_text(std::abs(back)) : "");
  if (back) open_drawer_for_sale(m);
}

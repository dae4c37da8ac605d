// The way from a seed order to the card terminal. An installation that takes cards otherwise puts a library
// of the same name in its place; the entry and what it fills stay as they are here.
#include <string.h>
#include "cardpay/cardpay.h"
#include "corekit/corekit.h"
#include "printers/printers.h"
#include "pws.h"
#include "screen/screen.h"
#include "slotio/items.h"
#include "textops/textops.h"

namespace {

template <std::size_t size>
void put(char (&to)[size], const std::string& text) {
  text_copy_max(to, text.c_str(), size - 1);
}

void take_settings(card_txn& t, PWS* task) {
  pos_setup(task);
  const pos_settings& pos = task_printer_block().pos;
  put(t.user_id, pos.card_user);
  put(t.password, pos.card_password);
  put(t.merchant_id, pos.card_merchant);
  put(t.market_type, pos.card_market);
  put(t.clerk, pos.card_clerk);
  put(t.register_id, pos.register_id);
}

std::string with_point(std::int64_t cents) {
  char text[32];
  std::snprintf(text, sizeof text, "%ld.%02ld", cents / 100, cents % 100);
  return text;
}

bool is(const char* text, const char* what) { return !text_compare_nocase(text, what); }

const char* status_of(const card_txn& t) {
  return card_approved(t)           ? "Success"
         : is(t.result, "NO TERM")  ? "None"
         : is(t.result, "DECLINED") ? "Declined"
                                    : "Error";
}

}

// Charges the amount in the current prompt of the order's screen. 0: the payment system couldn't be reached.
extern "C" [[gnu::visibility("default")]] unsigned char bridge_charge(PWS* task, record_buffer* order,
                                                                      record_buffer* result) {
  const std::int64_t cents = number_in(order, task->curprompt);
  if (cents <= 0 || !result) return 0;
  card_txn t{};
  take_settings(t, task);
  put(t.type, "PURCHASE");
  put(t.amount, with_point(cents));
  put(t.invoice, text_in(order, find_label("ON")));
  card_sale(&t);
  const char* const digits = *t.card_number == '*' ? t.card_number + 1 : t.card_number;
  const std::pair<int, std::string> answers[] = {{1, status_of(t)}, {2, t.result},  {3, t.result},
                                                 {4, t.reference},  {5, t.invoice}, {6, t.card_type},
                                                 {8, digits}};  // 7, a token for further payments: terminals
                                                                // give none
  for (const auto& [field, text] : answers) occ_put_text2(result, field, 1, text.c_str());
  explicit_bzero(&t, sizeof t);
  return 1;
}

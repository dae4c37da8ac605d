/*
 * Tells whether the account of a document's line fits its item: goods kept in stock belong to an
 * account of the stock, and nothing else does. misses_stock and sells_into_stock only test, and
 * pass over what is already posted the same way. The functions that ask the user don't repeat
 * those tests, so a caller has to test first.
 */
#include "stock_accounts.h"

#include "alerts/alerts.h"
#include "lines.h"
#include "postings/postings.h"
#include "tables/defaults.h"
#include "tables/gl.h"
#include "tables/inventory.h"
#include "tables/tj.h"

// Compares with the stored journal, through the posting number that the working record has for the
// line. Without a stored document or a posting number nothing counts as posted. Where the kind of
// document has no goods column, the account alone decides.
static bool is_posted_so(const document_block& b, mlDMA item, mlDMA account, int line, int posting) {
  if (!b.doc_address) return false;
  const int goods = b.kind->lines.goods[0], n = posting_in(b.working_record, posting, line);
  return n && occ_value(b.stored_tj, tj::value::account, n) == account &&
         (!goods || occ_value(b.working_record, goods, line) == item);
}

bool is_inventory(mlDMA account) {
  return fixed_int(get::read(T_GL, account).get(), gl::fixed::flags) & gl::flags::inventory;
}

static bool is_goods(const record_ptr& item) { return item && is_kept_in_stock(item.get()); }

bool is_account_of_stock(const document_block& b, const record_ptr& item, mlDMA account) {
  // An item that isn't goods gives 0 here, which account 0 would match; is_new_here keeps that
  // from both tests below.
  const mlDMA own = is_goods(item) ? account_of_item(item.get(), inventory::accounts::inventory).account : 0;
  return account == own || account == company_account(b, defaults::accounts::inventory).account ||
         is_inventory(account);
}

static bool is_new_here(const document_block& b, mlDMA item, mlDMA account, int line, int posting) {
  return account && !b.memorize_key && !current_pws()->script_mode &&
         !is_posted_so(b, item, account, line, posting);
}

bool misses_stock(const document_block& b, mlDMA item, field account, int line, int posting) {
  const mlDMA posted = account.link(line);
  if (!is_new_here(b, item, posted, line, posting)) return false;
  const record_ptr goods = get::read(T_ITEM, item);
  // Both mismatches count: goods on an expense account (true, false), and a service on an
  // inventory account (false, true).
  return is_goods(goods) != is_account_of_stock(b, goods, posted);
}

bool sells_into_stock(const document_block& b, mlDMA item, field account, int line, int posting) {
  const mlDMA posted = account.link(line);
  return is_new_here(b, item, posted, line, posting) &&
         is_account_of_stock(b, get::read(T_ITEM, item), posted);
}

bool wants_to_miss_stock(mlDMA item, mlDMA account) {
  const record_ptr goods = get::read(T_ITEM, item);
  const std::string number = get::number_of(T_GL, account),
                    why = is_goods(goods)
                              ? get::text_in(goods, inventory::text::number) + " lies in the stock, and " +
                                    number + " isn't an account of that."
                              : number + " is worth what the stock is, and here no goods come or go.",
                    question = why + "\xFE" + "File anyway";
  return ask_yes_no(message::caution, question.c_str());
}

bool may_sell_into_stock(field account, int line) {
  const std::string question = get::number_of(T_GL, account.link(line)) +
                               " is worth what the stock is. What a sale brings, or has\xFE" +
                               "cost, belongs to another account - file anyway";
  // Only a no gets as far as refuse_filing, whose result is then the answer.
  return ask_yes_no(message::caution, question.c_str()) || refuse_filing(nullptr, account, line);
}

bool may_miss_stock(mlDMA item, field account, int line) {
  return wants_to_miss_stock(item, account.link(line)) || refuse_filing(nullptr, account, line);
}

// The lines of a sale that turns out to be another customer's: he may have prices, a sales account or a mask
// of his own. They become what they would be had he been typed at once, but for what the clerk has typed.
//
//   const auto listed = filed_at_list(m);
//   const auto typed = typed_accounts(m, former_customer);
//   take_conditions(m, customer);
//   renew_prices(m, listed);
//   renew_accounts(m, typed);
#pragma once
#include "selling.h"

void take_sales_accounts(sale_block&, const record_buffer* customer);  // his account and his mask alone
std::vector<typed_account> typed_accounts(sale_block&, mlDMA former_customer);
void renew_accounts(sale_block&, const std::vector<typed_account>&);
std::vector<typed_account> typed_accounts_on(sale_block&, int line);
void put_typed_account(const sale_block&, const typed_account&);  // of a sale: the costs follow
// Costs and stock are booked to the centres and the job of the sale, unless the item has its own. What is
// paid for with its kit is sold where that is.
composite_account booked_with_sale(const sale_block&, composite_account, int line);
// Into a line's column, or it was emptied. What follows below has the account that was typed above, or its
// department: when that was wrong, it follows the right one. True: something is taxed otherwise now.
bool line_account_typed(sale_block&, const composite_account&, int line);
// That of an item's cost or stock: it is the usual one again.
void cost_account_emptied(sale_block&, field column, int line);

// Their account has its centres from the item or the customer, whatever the document's head says.
std::vector<int> lines_in_own_centres(sale_block&);

// What is sold next has the account that was typed above this line, or its department, also when it is added
// to a filed document. False: none was.
bool take_account_above(sale_block&, int line);

// An account that was typed is the usual one of what is sold next, but not of the lines that stand.
struct untyped_default {
  untyped_default(sale_block&, mlDMA customer);
  ~untyped_default();
  untyped_default(const untyped_default&) = delete;
  untyped_default& operator=(const untyped_default&) = delete;
  sale_block& m;
  const composite_account typed;
};

// While this lives, the line gets another item and what follows from that. An account that the clerk has
// typed there stays whole. Of all others the job and the centres stay, unless they are the former item's own.
class accounts_of_line {
 public:
  accounts_of_line(sale_block&, int line);
  ~accounts_of_line();
  accounts_of_line(const accounts_of_line&) = delete;
  accounts_of_line& operator=(const accounts_of_line&) = delete;

 private:
  sale_block& m;
  const composite_account last;
  std::vector<typed_account> told = {};
  std::optional<untyped_default> as_begun = {};
};

// Another price code, which may have an account of its own. One that was typed stays.
void price_by_code(sale_block&, int line, const std::string& former_code);

// What the clerk has typed was agreed on, and so were the prices of lines that are stored or copied. But
// those that are `listed`, since they cost what the list has for the former customer, cost what it has
// for this one. True: a price has changed. Add up then. Promotions and the customer's own prices hold for
// some days only: so it is for the document's date, too.
std::vector<int> filed_at_list(const sale_block&);
bool renew_prices(sale_block&, const std::vector<int>& listed = {});
bool follow_list_of_day(sale_block&);  // the date was typed: a promotion may have begun or ended

// Sales orders and quotations, which stand in one table and differ by a flag. An order is of goods that are
// to be shipped, a quotation is none yet.
//
//   const order_lines lines = told_lines_of(order);
//   const order_sums sums = add_up(lines, tax_rate_of(order), false);
//
// An amount is the price times the quantity, and like the tax it is rounded once, as on an invoice: whoever
// pays in advance owes no cent more in the end.
#pragma once
#include <functional>
#include "dataset/pick_source.h"
#include "modules/document/open_orders.h"
#include "modules/document/records.h"
#include "selling.h"

// Figures ---------------------------------------------------------------------------------------------------

struct order_lines {
  column quantities, prices, taxable;
  column amounts;  // that were typed, of lines whose price is cut off and doesn't make them
};
order_lines lines_on_screen(const sale_block&);
order_lines lines_of(const record_buffer* order);
order_lines told_lines_of(const record_buffer* order);  // in the currency that the customer was told
// That many of a line, when those `before` are shipped. All parts together cost what was ordered, to the
// cent.
void take_part(order_lines&, int line, const std::string& quantity, amount before);
amount shipped_before(const record_buffer* order, int line);

struct order_sums {
  amount subtotal = 0, tax = 0, total = 0;
};
amount worth_of(const order_lines&, int line);
order_sums add_up(const order_lines&, amount tax_rate, bool blank_is_taxed);

bool is_quotation(const record_buffer* order);
void note_order(sale_block&, const record_buffer* order);  // as it is taken over: see open_orders.h
bool order_is_as_noted(sale_block&, field order);          // before a new document from it is filed
// Those that stand, with their journal records, by date. One may be dated back, but hardly by a year before
// `day`.
void for_each_invoice_of(const record_buffer* order, int day,
                         const std::function<void(const record_buffer* journal, const record_buffer*)>&);
void leave_quotation(const filing&, mlDMA quotation);  // the document is no longer made from it
amount quoted_rate(const record_buffer* customer, amount companys_rate);  // his own, if he has one
amount tax_rate_of(
    const record_buffer* order);  // of the place that it goes to; of a quotation the quoted one

// In the company's currency.
order_sums total_of(const record_buffer* order);
order_sums rest_of(const record_buffer* order);  // of what is still to be shipped

// The screen (order_screen.cpp) -----------------------------------------------------------------------------

inline shown_order shown_order_of(const sale_block& m) {
  return {sales_orders, m.working_record, m.at.item, m.at.ordered, m.at.shipped};
}
void add_up_screen(sale_block&);
void settle_order_line(sale_block&, int line);  // for sale_kind
void follow_column(sale_block&);                // the current one was typed, or its line is deleted
// An invoice takes over what is still to be shipped, so whatever costs something has a quantity.
void count_as_one(const sale_block&, int line);
void put_terms(const sale_block&, const std::string& code);  // in words
std::string typed_terms(const sale_block&);                  // "": nobody has typed them here
// The order or quotation that the document is made from. Null: there is none, or it is another customer's.
record_ptr agreed_with_customer(const sale_block&);
std::string usual_terms(const sale_block&);  // of that, or else his own
// What the customer brings, but for what the clerk has typed. Whoever may not charge has his own terms.
void fill_order_head(const sale_block&, const record_buffer* customer);
// A new document loses what its customer has brought. False: it had none.
bool empty_order_head(const sale_block&);
void store_order(const filing&, const sale_block&);  // prices, and the accounts of the lines and the head
void show_order(sale_block&);
// As the stored order has it, but for its customer. What the clerk has emptied there is his own.
void show_head_again(const sale_block&, const record_buffer* customer);
void print_order(sale_block&);  // the one that is shown, or was filed last
// The lines of an order or a quotation that this one may have come from, as long as it stands as was agreed
// on. Its price may be a cent off: there it has more decimals, or was cut off where an amount was typed. So
// the line whose price comes closest is the first.
std::vector<int> lines_agreed_for(const sale_block&, int line, const record_buffer* order,
                                  const order_lines&);
// To the cent
void charge_as_agreed(sale_block&, const order_lines& told, int from, int line);
bool is_in_orders_currency(const record_buffer* order);
// What the order, or the credited invoice, says of each line, in the currency that is shown. 0: nothing.
std::vector<amount> told_prices(const sale_block&);
// False: the order has none.
bool put_agreed_price(const sale_block&, const record_buffer* order, int from, int line);
// For a line whose item was mistyped, and is put right: `former` stood there, or one that was refused.
bool charge_agreed_price(sale_block&, mlDMA order, mlDMA former, int line);
// Then what his customer was told beside the price: words of its own, whether it is taxed; and its account.
// False: nothing.
bool take_agreed_terms(sale_block&, mlDMA order, mlDMA former, int line);
// Of a line whose tax mark or account the clerk has emptied: the order's is the usual one.
void follow_order_where_emptied(const sale_block&, field column, int line);
// The customer's exemption may have begun since he ordered, or ended: he is taxed as he is by now.
void follow_exemption_since(const sale_block&, const record_buffer* order);
// A filed document has its right customer now. What the wrong one has paid by the list (`listed`), he pays as
// his order or quotation says; the rest of a line holds in any case. Add up then.
void sell_as_agreed(sale_block&, const std::vector<int>& listed);
constexpr mlDMA refused_item = ~0ULL;
mlDMA former_item(const sale_block&, int line);
std::vector<std::string> order_row(const sale_block&, record_buffer* order);  // in a list
// The line of the order that has brought this one of its invoice, or of a quotation that one of its order. 0:
// the clerk has typed it himself.
int line_on_order(const sale_block&, const record_buffer* order, int line);
// Another item goes in place of what was ordered at a price of its own: "The order has RAKE at 4.40." If that
// was a mistake, the price is meant for the right one. "": there is nothing to tell.
std::string price_of_ordered_item(const sale_block&, int line);

// Finding one -----------------------------------------------------------------------------------------------

enum class wanted { any, orders, quotations };
bool has_expired(const document_block&, const record_buffer* order);
mlDMA find_order(const std::string& number, wanted);  // 0, after a message: there is none
pick_run open_orders_of(mlDMA customer, wanted);      // of all, when he is 0
extern const customers_numbers orders_by_customers_number;

// Stored seed orders whose lines are taken onto the screen of another order, or of an invoice.
#pragma once
#include "modules/document/finding.h"
#include "modules/document/records.h"
#include "seed_sales.h"
#include "seedstock/bulk_lines.h"
#include "tables/seed_invoice.h"
#include "tables/seed_order.h"

constexpr bulk_columns of_orders{{seed_order::text::ordered, seed_order::text::open},
                                 {seed_order::text::unit_price, seed_order::text::unit_cost},
                                 seed_order::text::unit,
                                 seed_order::text::is_pls,
                                 seed_order::text::pls_share,
                                 seed_order::value::lot,
                                 seed_order::text::pure_price};
constexpr bulk_columns of_invoices{{seed_invoice::text::ordered, seed_invoice::text::shipped},
                                   {seed_invoice::text::unit_price, seed_invoice::text::unit_cost},
                                   seed_invoice::text::unit,
                                   seed_invoice::text::is_pls,
                                   seed_invoice::text::pls_share,
                                   seed_invoice::value::lot,
                                   seed_invoice::text::pure_price};

mlDMA find_order(seed_sale_block&, const std::string& number);  // 0, after a message: there is none
record_ptr order_to_take(seed_sale_block&,
                         mlDMA order);  // as it is after its filing; null: nobody waits for that
bool has_code(const record_buffer* order, const char* codes);  // one of "0,1"
bool has_expired(const record_buffer* order);                  // a quotation
int lines_in(const record_buffer* order);
// It still has something to draw from, or is only words. With a variety, of that.
bool is_offered(const record_buffer* order, int line, mlDMA variety);
bool offers_any(const record_buffer* order, mlDMA variety);
bool stands_already(const seed_sale_block&, const record_buffer* order, int from);  // on the document
void tell_nothing_open(const record_buffer* order, mlDMA variety);  // others may be
// The variety's line for that lot, else one for any, else the first.
int line_for_lot(const record_buffer* order, mlDMA variety, mlDMA lot);

// The stored line that one on the screen is from.
struct line_source {
  record_ptr order;
  int line = 0;  // none, or it is gone
};
line_source source_of(const seed_sale_block&, int line);
// Its variety has: nobody has asked for that alone. When somebody has, its lines are noted.
bool has_come_with_order(const seed_sale_block&, int line);
void note_asked_for(const seed_sale_block&, std::span<const int> lines);
// All that a wrong order has brought beside the line goes with it, with the lots that were chosen for it:
// gives those lines, from the last one up. If somebody has changed some more of that, he is told, and goes on
// line by line.
std::vector<int> others_from_wrong(const seed_sale_block&, mlDMA wrong, int line);
// The price, and what else the clerk has typed on a line that a wrong order has brought: they are meant for
// the right one's line, too. Its fees are still to follow.
class typed_terms {
 public:
  typed_terms(const seed_sale_block&, int line);
  void put(const seed_sale_block&, int line) const;

 private:
  const typed_cells cells;
  const amount price;  // the exact one; 0: nobody has typed it
};
std::vector<record_ptr> orders_on(const seed_sale_block&);  // each once, as the lines name them
// For `tells_typed`: what was typed there, or on the contract or quotation that the line was made from.
std::string marks_of_line(const record_buffer* order, int line);
// Into the field with this label in the head of one of them, or of what that was made from. It is meant for
// what is made of it, too.
bool is_typed_on_orders(const seed_sale_block&, const char* label);
composite_account account_on(const record_buffer* order, int line);
// Or nobody's. What an order has only from its customer doesn't go on to another one.
bool is_customers_own(const seed_sale_block&, const record_buffer* order);

// Its discounts, below it. Words may stand between them.
std::vector<int> discounts_in(const record_buffer* order, int line);

// Somebody else's is taken when the user says so. `what`: "Order", "Contract"; `deed`: "Use" it anyway?
bool takes_anothers(const seed_sale_block&, mlDMA owner, const char* what, const char* deed = "Process");
// But not what a customer on hold has ordered. Where no customer is named yet, or only documents that were
// named by mistake have brought him, `enter` enters the owner. `wrong`: the one that is being replaced;
// `contracts`: the column of sales contracts.
bool takes_order_of(const seed_sale_block&, mlDMA owner, const char* what, mlDMA wrong, field contracts,
                    const std::function<bool(mlDMA)>& enter);

// Before its lines are copied. Several stations may take the same order over. Whoever files a new document
// from it after another one has used it is asked first. From a contract, code 3, several may draw at once, as
// long as that has enough.
void note_order(seed_sale_block&, const record_buffer* order);
bool orders_are_as_noted(seed_sale_block&);
std::vector<mlDMA> orders_used_since(const seed_sale_block&);

// So much of the goods, in bulk, as the order's line counts it. 0: nobody knows.
double counted_by_order(const record_buffer* order, int from, const seed_goods&, double quantity,
                        const seed_unit&, amount pure_share);
// What is shipped on the line for that. Without an order, or with something left there, it is `by_price`.
amount worth_shipped(const seed_sale_block&, int line, amount by_price);
// A line that goes on with those above has what it adds to their discount.
amount less_discount(const seed_sale_block&, int line, amount worth);

// By how much a new document lowers what his open orders come to, when it is filed. An order of somebody
// else, or a quotation, isn't among them.
amount taken_from_open_orders(const seed_sale_block&, amount open_orders);

// The order with this number, or after a star what the user marks in the list of the customer's open orders;
// without any mark, the order that he stands on.
std::vector<offered_line> orders_typed(seed_sale_block&, const std::string& typed, int line);

// Of the order, on a document that has no amounts yet, or has got that of an order which was named by mistake
// on this line, and is on no other. Lines that have come before then cost what was agreed in its currency.
void take_currency(seed_sale_block&, const record_buffer* order, bool by_mistake, int line);
// The line for seed that its order has beside a mix. Right below the mix on the screen it would become a part
// of that, so an empty line comes between.
int line_outside_mix(const seed_sale_block&, const record_buffer* order, int from, int line);
// What another document says that the line costs, for the unit by which it is sold now, in this document's
// currency, with 10 decimals. 0: that one has other seed.
amount price_in_order(const seed_sale_block&, int line);  // where the order is gone: what stands
// Whatever the seed and the unit: one of them was wrong, and is put right there already. 0: nobody has.
amount price_typed_in_order(const seed_sale_block&, int line);
amount price_in_invoice(const seed_sale_block&, int line, const record_buffer* invoice, int from);
// The line isn't from its order after all, and was never filed so. Both give the order when no line is from
// that any more: the head has to forget it, too.
record_ptr leave_order(seed_sale_block&, int line);   // it is sold as if it had been typed
record_ptr untie_order(seed_sale_block&, int line);   // it is about to go
void leave_filed_order(const seed_sale_block&, mlDMA order, int line);  // of a stored document: prices stay
void leave_agreed_price(seed_sale_block&, int line);  // it costs what the list says, or its components
void settle_rest_of_mix(seed_sale_block&, int line);  // once its components have come, too
void drop_discounts_from(const seed_sale_block&, mlDMA order, int line);
// All but the link to the order itself, and what the line costs.
void copy_order_line(const seed_sale_block&, const record_buffer* order, int from, int to);
void name_source(const seed_sale_block&, const record_buffer* order, int from, int to);  // that link
// A mix that was ordered for 200 acres, and of which this document takes a tenth, is for 20. So is the
// document.
void name_acres_taken(const seed_sale_block&, int line);
// For how many the mix on this line has its quantities, when the document's field says `acres`.
double acres_sown(const seed_sale_block&, amount acres, int line);
// Those of a wrong order go with it, unless a mix that is for them stays without an order.
bool leave_acres(const seed_sale_block&, const record_buffer* wrong);

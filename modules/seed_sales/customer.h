// The customer of a seed order or invoice, in the order in which a field's function needs it.
#pragma once
#include "modules/document/records.h"
#include "seed_sales.h"
#include "seedstock/line_fees.h"

bool is_welcome(const seed_sale_block&, const record_buffer* customer);  // false, after a message
// Another customer comes: the comments, names and salesman of the one on the screen go, but for what somebody
// has typed.
void forget_what_he_brought(const seed_sale_block&);
// Each line that isn't there yet, as often as the others have it.
column joined(column comments, const column& others);
// What an order or a quotation says joins the comments that the customer has on all his documents.
struct joined_comments {
  joined_comments(column customers, const column& of_document);
  void take(const seed_sale_block&) const;   // unless other words stand there
  void leave(const seed_sale_block&) const;  // it was named by mistake
  const column customers, all;
};
// A ship-to was chosen: the seed comes from its warehouse, and a wrong one that was named before leaves
// neither its warehouse nor its salesman. Gives the customer's record of the place.
record_ptr take_place(const seed_sale_block&, mlDMA wrong_place);
mlDMA salesman_of(const record_buffer* customer);
void put_customer(seed_sale_block&, mlDMA);
void remember_customer(const seed_sale_block&);
void repeat_last_customer();  // on "+": whoever was remembered last, on any screen of the module
void leave_ship_to(const seed_sale_block&);  // his, when he goes
void forget_conditions(seed_sale_block&);  // all else that the last one has brought
void take_conditions(seed_sale_block&, const record_buffer* customer);
// A single one is where he gets it, unless a stored document says otherwise.
void list_ship_tos(const seed_sale_block&, const record_buffer* customer, bool is_another);
amount usual_tax_rate(const seed_sale_block&);
void note_tax(seed_sale_block&);  // its rate is what the filed document says, or the clerk
// Of the place that the seed goes to, unless somebody has typed another one. Gives its account.
composite_account take_tax_rate(seed_sale_block&, char* tax_name = nullptr, int tax_name_max = 0);
// The lines were for somebody who was exempt, or wasn't.
void follow_exemption(seed_sale_block&, bool was_exempt);
// These have come from the order, which may be that of another customer.
void follow_exemption(const seed_sale_block&, const record_buffer* order, std::span<const int> lines);
void find_exemption(seed_sale_block&);  // of a stored document's customer, for lines to come
bool tell_notes(const record_buffer* customer);  // false: he may not charge
bool may_owe(const record_buffer* customer);
// A trait costs what was agreed with whoever sows the seed, or else gets it, or buys it.
column agreements_by_names(const seed_sale_block&);
// What an invoice owes or charges for the line, under that agreement; "": that of the first name that has
// one.
line_fees fees_of(const seed_sale_block&, int line, const std::string& agreement);
// What the variety tells for one of its units, as a fee or a discount, for that by which the line is sold,
// with 10 decimals.
amount exact_sum_for(const seed_sale_block&, amount per_unit, int line);
amount fee_for_unit(const seed_sale_block&, const line_fee&, int line);   // by which the line is sold
amount exact_fee_for(const seed_sale_block&, const line_fee&, int line);  // likewise, with 10 decimals
// Other names, other agreements: gives the lines whose fees follow. One that was typed stays, and so does
// what the line's order says.
std::vector<int> drop_agreements(const seed_sale_block&, const column& by_names_before);

// Any other name, that was typed into the current field: ship-to, salesman, end user. The lines below an end
// user that was corrected are for the right one, too. False: there is no new one.
bool take_other_name(seed_sale_block&);
// Before its line goes: those below that had the name from there are for whom the line above is for. That of
// the first line stays with the others. Gives the lines whose fees follow.
std::vector<int> end_user_deleted(seed_sale_block&, int line);

composite_account sales_account_of(const seed_sale_block&, const record_buffer* customer);
std::string next_pallet_tag(const std::string&);                // they end in a check digit

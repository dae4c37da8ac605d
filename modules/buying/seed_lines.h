// Lines of seed purchases: varieties with their lots, units and packages, and prices by pure live seed. Purchase
// orders and purchase invoices have the same.
//
// Records hold quantities and prices in bulk, with the fraction that was used. A line that is bought by pure live
// seed shows the other figures.
#pragma once
#include "buying.h"
#include "grkit/units.h"
#include "modules/document/records.h"
#include "modules/seed_sales/slips.h"

// The prompts that the lines of a standard company's purchases don't have.
struct seed_line_fields {
  field second;  // what is still to come of an order, or what an invoice has received
  field unit, package, location, is_pls, pls_share;
};

// A line whose variety was typed over, perhaps by a slip.
struct typed_over_purchase : typed_over_line {
  char description[200];
  amount quantity, price, total;
  bool is_told;  // the clerk has typed the price, or an amount
};

struct seed_purchase_block : purchase_block {
  seed_line_fields seed;
  bool own_buyer_only;  // the user sees only what he has ordered himself
  typed_over_purchase seed_typed_over;

  field lot() const { return at.item.behind(1); }
};

void start_seed_lines(seed_purchase_block&);
// Null: the user may see it. `buyer` is the value that leads to whoever has ordered.
const char* refuses_buyer(const seed_purchase_block&, const record_buffer*, int buyer);

seed_goods goods_of(const seed_purchase_block&, int line);
seed_unit unit_of(const seed_purchase_block&, int line);

// The fields' functions -------------------------------------------------------------------------------------

// By the key that the field was left with: what stands in it is no matter any more.
bool deletes_line(const seed_purchase_block&);
line_figures line_figures_of(const seed_purchase_block&);
// The variety and lot that were typed into the current field stand on the line afterwards, with what they
// bring. Another variety or lot is bought at the price that the clerk has told; another lot also at one that
// is the vendor's word, and in the unit that an order has told.
// `put_right`: they had been typed over, and all is as it was told before.
enum class seed_taken { nothing, other_seed, put_right };
enum class vendors_word { none, price, price_and_unit };
seed_taken take_purchased_seed(seed_purchase_block&, int line, vendors_word);
// What stands on the line has come with its seed, and wasn't typed. For whoever adds to that.
void keep_terms(seed_purchase_block&, int line);
// Before the screen inserts, copies or deletes a line: what was told of one by its number.
void forget_typed_lines(seed_purchase_block&);
bool unit_typed(seed_purchase_block&, int line);  // or its package: the price is for the new one now
seed_unit unit_before(const seed_purchase_block&, int line);  // that was typed into the current field
void pls_typed(const seed_purchase_block&, int line);
composite_account stock_account(const seed_purchase_block&, const seed_goods&);  // of a service: its cost
bool put_usual_seed_account(seed_purchase_block&);  // where the clerk has emptied one
void put_usual_price(const seed_purchase_block&, int line);  // as if nobody had told another
// In the line's unit, on the bill for a lot that receivers have brought: what their contract says, the
// vendor's own if there are several. 0: there is none.
double cost_by_contract(const seed_purchase_block&, int line);
// In the line's unit; 0: it isn't known.
double cost_in_line_unit(const seed_purchase_block&, int line, double cost_of_lot);

// Records ---------------------------------------------------------------------------------------------------

// Where a kind of document keeps them.
struct seed_line_columns {
  int quantities[2], price, pure_price, unit, package, is_pls, pls_share;  // texts
  int lot;                                                                 // value
};
void store_seed_lines(const seed_purchase_block&, record_buffer* screen, const record_buffer* stored,
                      record_buffer* now, const seed_line_columns&);
void show_seed_lines(const seed_purchase_block&, const record_buffer*, const seed_line_columns&);

// What an order or invoice charges on top of a variety's price: for its trait, for the treatment and the
// coating.
//
// A trait costs what was agreed with the grower. His record, that of the place it is shipped to, or the
// customer's names the agreement; the variety says what the trait costs under it.
#pragma once
#include "composite_account.h"
#include "fixed_amount.h"
#include "grkit/goods.h"

struct line_fee {
  amount charged = 0;  // for one of the variety, 4 decimals
  composite_account income = {}, expense = {};
  amount further = 0;  // the second fee of treatments and coatings, which goes with `expense`
};
struct line_fees {
  std::string trait, agreement;
  line_fee for_trait, for_treatment, for_coating;
};
// `names` are asked in their order: end user, ship-to, customer; 0 is nobody. An agreement that was typed
// holds, and so does one of the variety's further traits.
line_fees GetTrait(const record_buffer* variety, std::initializer_list<mlDMA> names,
                   const std::string& treatment = "", const std::string& coating = "",
                   const std::string& typed_agreement = "", const std::string& typed_trait = "");

// What an invoice owes for all traits of the variety: each under that agreement, else under its first one.
line_fee fee_for_traits(const record_buffer* variety, const std::string& agreement);

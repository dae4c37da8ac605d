// What a wrong variety or lot leaves on a line of a seed sale, and what goes with it.
//
// The rule: what a clerk has typed on a line is meant for the right seed, too, and all that the wrong one has
// brought goes with that, also a test result that was typed: it is of that lot. The price of a variety that
// is typed once more is what it was before.
#pragma once
#include "seed_sales.h"

inline constexpr field seed_sale_fields::*brought_by_lot[] = {
    &seed_sale_fields::seed_count, &seed_sale_fields::germination, &seed_sale_fields::purity,
    &seed_sale_fields::inert,      &seed_sale_fields::other_crop,  &seed_sale_fields::weed_seed,
    &seed_sale_fields::tested,     &seed_sale_fields::pls_share,   &seed_sale_fields::treatment,
    &seed_sale_fields::coating,    &seed_sale_fields::seed_class,  &seed_sale_fields::label_note,
    &seed_sale_fields::location,   &seed_sale_fields::origin,      &seed_sale_fields::seed_size};
inline constexpr field seed_sale_fields::*brought_by_variety[] = {
    &seed_sale_fields::package, &seed_sale_fields::trait, &seed_sale_fields::agreement,
    &seed_sale_fields::taxable, &seed_sale_fields::is_pls};

typed_cells typed_on_line(const seed_sale_block&, int line);  // that is meant for the right seed, too
void note_typed_over(seed_sale_block&, int line);             // before another variety is looked up
void note_replaced(seed_sale_block&, int line);               // that one stands there now, or was refused

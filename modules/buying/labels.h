// The labels by which purchase orders and purchase invoices find the prompts that both have. start_purchase
// does; a module's own tables hold the rest.
#pragma once
#include "buying.h"
#include "modules/document/labels.h"

// clang-format off
constexpr known_label<purchase_fields> purchase_labels[] = {
    {"DT",  &purchase_fields::date},
    {"NM",  &purchase_fields::vendor},
    {"TR",  &purchase_fields::terms},
    {"#",   &purchase_fields::address,  optional},
    {"ST",  &purchase_fields::remit_to, optional},
    {"SV",  &purchase_fields::ship_via, optional},

    {"QO",  &purchase_fields::ordered},
    {"IN",  &purchase_fields::item,     !optional, item_values},
    {"DS",  &purchase_fields::description},
    {"AC",  &purchase_fields::account,  !optional, account_values},
};
// clang-format on

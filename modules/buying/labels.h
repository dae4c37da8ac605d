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
    {"@AM", &purchase_fields::agreed_total, optional},
};
constexpr known_label<bill_fields> bill_labels[] = {
    {"VI",  &bill_fields::vendors_number},
    {"FL",  &bill_fields::flags},
    {"PB",  &bill_fields::checks,           optional},
    {"AP",  &bill_fields::authorised,       optional},
    {"AB",  &bill_fields::authorised_by,    optional},
    {"FA",  &bill_fields::freight},
    {"FC",  &bill_fields::freight_account,  !optional, account_values},
    {"WG",  &bill_fields::total},
    {"PD",  &bill_fields::paid},
};
// clang-format on

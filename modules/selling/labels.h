// The labels by which invoices, orders and quotations find the prompts that all of them have. start_sale does;
// a module's own tables hold the rest.
#pragma once
#include "modules/document/labels.h"
#include "selling.h"

// clang-format off
constexpr known_label<sale_fields> sale_labels[] = {
    {"DT",  &sale_fields::date},
    {"NM",  &sale_fields::customer},
    {"TR",  &sale_fields::terms},
    {"FL",  &sale_fields::flags},
    {"#",   &sale_fields::address,       optional},
    {"ST",  &sale_fields::ship_to,       optional},
    {"SM",  &sale_fields::salesman,      optional},
    {"SV",  &sale_fields::ship_via,      optional},
    {"OB",  &sale_fields::ordered_by,    optional},

    {"IN",  &sale_fields::item,          !optional, item_values},
    {"DS",  &sale_fields::description},
    {"PC",  &sale_fields::price_code},
    {"UP",  &sale_fields::price},
    {"TX",  &sale_fields::taxable},
    {"AC",  &sale_fields::sales_account, !optional, account_values},
    {"GT",  &sale_fields::total},
};
// clang-format on

// The labels by which seed orders and seed invoices find the prompts that both have. The modules' own tables
// hold the rest.
#pragma once
#include "modules/document/labels.h"
#include "seed_sales.h"

// clang-format off
constexpr known_label<seed_sale_fields> seed_sale_labels[] = {
    {"NA",  &seed_sale_fields::customer},
    {"#",   &seed_sale_fields::address,       optional},
    {"SA",  &seed_sale_fields::salesman},
    {"OB",  &seed_sale_fields::ordered_by,    optional},
    {"TE",  &seed_sale_fields::terms},
    {"SV",  &seed_sale_fields::ship_via,      optional},
    {"CO",  &seed_sale_fields::comments,      optional},
    {"WA",  &seed_sale_fields::warehouse,     optional},
    {"AC",  &seed_sale_fields::acres,         optional},
    {"GT",  &seed_sale_fields::total},
    {"TP",  &seed_sale_fields::pounds,        optional},
    {"IN",  &seed_sale_fields::item,          !optional, 1},
    {"UM",  &seed_sale_fields::unit},
    {"LOC", &seed_sale_fields::location},
    {"DE",  &seed_sale_fields::description},
    {"UP",  &seed_sale_fields::price},
    {"UPX", &seed_sale_fields::exact_price,   optional},
    {"QOX", &seed_sale_fields::before_emptied, optional},
    {"LOX", &seed_sale_fields::typed_lot,     optional},
    {"AM",  &seed_sale_fields::amount},
    {"GE",  &seed_sale_fields::germination,   optional},
    {"PU",  &seed_sale_fields::purity,        optional},
    {"TD",  &seed_sale_fields::tested,        optional},
    {"QU",  &seed_sale_fields::seed_class,    optional},
    {"ZO",  &seed_sale_fields::agreement,     optional},
    {"EU",  &seed_sale_fields::end_user,      optional},
    {"LG",  &seed_sale_fields::account,       !optional, account_values},
    {"LB",  &seed_sale_fields::weight,        optional},
    {"PP",  &seed_sale_fields::price_of_pound, optional},
    {"VX",  &seed_sale_fields::is_vat,        optional},
    {"VR",  &seed_sale_fields::vat_rate,      optional},
    {"VT",  &seed_sale_fields::vat,           optional},
    {"PDF", &seed_sale_fields::pdf,           optional},
};
// clang-format on

// The labels by which the module finds its fields, and the block that each screen has.
#include "modules/selling/labels.h"

#include "nv.h"

namespace {

// clang-format off
using s = sale_fields;
// Pairs each label with a pointer to member, so the table holds for whichever block is passed. The
// count of values comes after the optional flag, so a row that needs a count has to spell out
// !optional, while a plain required row such as QS leaves both out.
constexpr known_label<sale_fields> of_sales[] = {
    {"NV",  &s::number},
    {"OO",  &s::one_time_name,      optional},
    {"BQ",  &s::customers_order,    optional},

    {"+-",  &s::line_codes,         optional},
    {"QO",  &s::ordered,            optional},
    {"QS",  &s::shipped},
    {"LN",  &s::order_line,         optional},
    {"AM",  &s::line_amount},
    {"KT",  &s::kit,                optional},
    {"KP",  &s::component_price,    optional},
    {"UC",  &s::cost,               optional},
    {"UD",  &s::line_discount,      optional},
    {"DP",  &s::line_percent,       optional},
    {"HC",  &s::cost_account,       !optional, account_values},
    {"HI",  &s::stock_account,      !optional, account_values},

    {"SU",  &s::subtotal,           optional},
    {"XR",  &s::tax_rate,           optional},
    {"TA",  &s::tax},
    {"TN",  &s::receivable_account, !optional, account_values},
};

using f = nv_fields;
// GP takes one value fewer than the account rows. The label of the tendered field comes from
// `build`, as does that of its row in life.cpp; a literal in either place could part the two.
constexpr known_label<nv_fields> of_invoices[] = {
    {"@",   &f::mode},
    {"%",   &f::page,               optional},
    {"@D",  &f::begun_date,         optional},
    {"@T",  &f::begun_time,         optional},
    {"!",   &f::carried_note,       optional},
    {"#M",  &f::operator_text,      optional},
    {"SID", &f::station,            optional},
    {"BV",  &f::void_stamp,         optional},

    {"KO",  &f::order,              optional},
    {"OD",  &f::order_date,         optional},
    {"SD",  &f::ship_date,          optional},
    {"DD",  &f::due_date,           optional},
    {"TO",  &f::credited,           optional},
    {"CR",  &f::receipts,           optional},
    {"RE",  &f::recommendation,     optional},
    {"GP",  &f::centres,            optional, account_values - 1},
    {"XC",  &f::vat_code,           optional},
    {"FO",  &f::fo,                 optional},
    {"FP",  &f::fp,                 optional},
    {"SF",  &f::sf,                 optional},
    {"S2",  &f::s2,                 optional},
    {"XD",  &f::xd,                 optional},
    {"BX",  &f::box_number,         optional},
    {"QT",  &f::quantity_totals,    optional},
    {"T1",  &f::t1,                 optional},
    {"T2",  &f::t2,                 optional},
    {"T3",  &f::t3,                 optional},
    {"LP",  &f::lp,                 optional},
    {"LD",  &f::ld,                 optional},
    {"CS",  &f::cs,                 optional},

    {"CA",  &f::cash},
    {"WG",  &f::on_account},
    {"PD",  &f::paid},
    {"CT",  &f::cost_total,         optional},
    {"CU",  &f::cost_code,          optional},
    {"TC",  &f::tax_account,        !optional, account_values},
    {"CC",  &f::cash_account,       !optional, account_values},

    {"DN",  &f::name_box,           optional},
    {"OP",  &f::operation,          optional},
    {"DI",  &f::discount,           optional},
    {build.tendered, &f::tendered,           optional},
    {"BY",  &f::paid_by,            optional},
    {"LAST", &f::last_sale,         optional},
    {"AN",  &f::payment_result,     optional},
    {"BN",  &f::payment_reference,  optional},
    {"CH",  &f::change,             optional},
    {"CD",  &f::change_due,         optional},
    {"CCT", &f::card_type,          optional},
    {"CCN", &f::card_number,        optional},
    {"CN",  &f::card_holder,        optional},
    {"EX",  &f::card_expiry,        optional},
    {"CV",  &f::card_code,          optional},
    {"ZC",  &f::card_postal_code,   optional},
    {"AD",  &f::card_address,       optional},
    {"CTR", &f::card_reference,     optional},
    {"CB",  &f::cash_back,          optional},
};
// clang-format on

constexpr auto all_labels = labels_of(sale_labels, of_sales, of_invoices);

}

// The pointer carries no length, so it has to be used together with nv_label_count.
const module_label* const nv_labels = all_labels.data();
// Counted from the same array, so a row added to any of the three tables is included without a
// number to keep up.
const int nv_label_count = all_labels.size();

// Fills two parts of the block from their own tables, `at` and `own`. `started` calls it before
// the scanner, the till and the tax code ask for their fields. An optional field may be missing
// from a screen, so test it first, as `started` does with vat_code.
void find_fields(nv_block& m) {
  find_fields(m.at, of_sales);
  find_fields(m.own, of_invoices);
}

// Gives a reference, so what one field function changes in the block is there for the next. The
// functions that serve the screen's fields fetch it this way instead of being passed one.
nv_block& invoice_block() { return own_block<nv_block>(M_NV); }

// The labels by which the module finds its fields, and the block that each screen has.
#include <array>
#include "nv.h"
#include "platform/heaps.h"
#include "screen/screen.h"

namespace {

constexpr bool optional = true;
constexpr int account_values = composite_account::parts - 1, item_values = 3;

struct known_label {
  const char* name;
  field nv_fields::*member;
  bool optional = false;
  int behind = 0;
};

using f = nv_fields;
// clang-format off
constexpr known_label known_labels[] = {
    {"@",   &f::mode},
    {"%",   &f::page,               optional},
    {"@D",  &f::begun_date,         optional},
    {"@T",  &f::begun_time,         optional},
    {"!",   &f::carried_note,       optional},
    {"#M",  &f::operator_text,      optional},
    {"SID", &f::station,            optional},
    {"BV",  &f::void_stamp,         optional},

    {"NV",  &f::number},
    {"DT",  &f::date},
    {"NM",  &f::customer},
    {"TR",  &f::terms},
    {"FL",  &f::flags},
    {"OO",  &f::one_time_name,      optional},
    {"#",   &f::address,            optional},
    {"ST",  &f::ship_to,            optional},
    {"SM",  &f::salesman,           optional},
    {"SV",  &f::ship_via,           optional},
    {"OB",  &f::ordered_by,         optional},
    {"BQ",  &f::customers_order,    optional},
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
    {"T1",  &f::t1,                 optional},
    {"T2",  &f::t2,                 optional},
    {"T3",  &f::t3,                 optional},
    {"LP",  &f::lp,                 optional},
    {"LD",  &f::ld,                 optional},
    {"CS",  &f::cs,                 optional},

    {"+-",  &f::line_codes,         optional},
    {"QO",  &f::ordered,            optional},
    {"QS",  &f::shipped},
    {"IN",  &f::item,               !optional, item_values},
    {"DS",  &f::description},
    {"PC",  &f::price_code},
    {"UP",  &f::price},
    {"AM",  &f::line_amount},
    {"TX",  &f::taxable},
    {"KT",  &f::kit,                optional},
    {"KP",  &f::component_price,    optional},
    {"UC",  &f::cost,               optional},
    {"AC",  &f::sales_account,      !optional, account_values},
    {"HC",  &f::cost_account,       !optional, account_values},
    {"HI",  &f::stock_account,      !optional, account_values},

    {"SU",  &f::subtotal,           optional},
    {"XR",  &f::tax_rate,           optional},
    {"TA",  &f::tax},
    {"GT",  &f::total},
    {"CA",  &f::cash},
    {"WG",  &f::on_account},
    {"PD",  &f::paid},
    {"CT",  &f::cost_total,         optional},
    {"CU",  &f::cost_code,          optional},
    {"TN",  &f::receivable_account, !optional, account_values},
    {"TC",  &f::tax_account,        !optional, account_values},
    {"CC",  &f::cash_account,       !optional, account_values},

    {"DN",  &f::name_box,           optional},
    {"OP",  &f::operation,          optional},
    {"DI",  &f::discount,           optional},
    {"UD",  &f::line_discount,      optional},
    {"DP",  &f::line_percent,       optional},
    {"TEN", &f::tendered,           optional},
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

// As the build asks for them, when it compiles a screen of this module.
constexpr auto screen_labels = [] {
  std::array<module_label, std::size(known_labels)> all{};
  for (std::size_t n = 0; n < all.size(); ++n)
    all[n] = {known_labels[n].name, known_labels[n].behind, known_labels[n].optional};
  return all;
}();

}

const module_label* const nv_labels = screen_labels.data();
const int nv_label_count = screen_labels.size();

void find_fields(nv_fields& at) {
  for (const known_label& label : known_labels) at.*label.member = labelled(label.name);
  char label[] = "#0";
  for (field& column : at.columns) column = labelled(label), ++label[1];
}

nv_block& invoice_block() {
  static_assert(std::is_trivially_destructible_v<nv_block>, "it goes with the task's heap");
  PWS* task = current_pws();
  void*& own = task->module_blocks[M_NV];
  if (!own) own = heap_alloc(task->private_heap, sizeof(nv_block));
  return *static_cast<nv_block*>(own);
}

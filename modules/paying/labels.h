// The labels of a check's lines, taxes and sums, which both payroll screens have. Those of its head are PY's
// own.
#pragma once
#include "modules/document/labels.h"
#include "paying.h"

// clang-format off
constexpr known_label<pay_fields> check_labels[] = {
    {"NM",  &pay_fields::name},
    {"MO",  &pay_fields::memo,            optional},
    {"WG",  &pay_fields::ticket},
    {"TE",  &pay_fields::is_final},

    {"UN",  &pay_fields::hours,           !optional, account_values},
    {"UD",  &pay_fields::description},
    {"RT",  &pay_fields::rate},
    {"CD",  &pay_fields::kind},
    {"CM",  &pay_fields::line_code},
    {"WC",  &pay_fields::wage_code,       optional},
    {"MW",  &pay_fields::made_by},
    {"T1",  &pay_fields::taken_over},

    {"GP",  &pay_fields::share},
    {"GA",  &pay_fields::account,         !optional, account_values},
    {"LL",  &pay_fields::by_hand},

    {"TL",  &pay_fields::tax_lines},

    {"BT",  &pay_fields::before_tax},
    {"BA",  &pay_fields::before_account,  !optional, account_values},
    {"BL",  &pay_fields::before_line},
    {"PC",  &pay_fields::before_flags},
    {"W21", &pay_fields::before_code},

    {"OD",  &pay_fields::after_tax},
    {"OA",  &pay_fields::after_account,   !optional, account_values},
    {"OL",  &pay_fields::after_line},
    {"W23", &pay_fields::after_code},

    {"EA",  &pay_fields::employer},
    {"EG",  &pay_fields::employer_cost,   !optional, account_values},
    {"EC",  &pay_fields::employer_owed,   !optional, account_values},
    {"ES",  &pay_fields::employer_name},
    {"EO",  &pay_fields::employer_line},
    {"W22", &pay_fields::employer_code},

    {"GW",  &pay_fields::gross},
    {"NP",  &pay_fields::net},
    {"CT",  &pay_fields::in_words,        optional},
    {"NA",  &pay_fields::cash,            !optional, account_values},
};

// A pointer to member can name a whole member but not one element of the array
// `pay_fields::taxes`, so each tax that has a label gets a member of its own here, just for the
// search.
struct tax_fields { field fi, ei, fc, me, nv, sd, su, ot1, ot2, li; };
// A further tax needs a member above, a row here and a place in `in_order` below; without that
// place its field is looked up but never reaches `pay_fields`.
constexpr known_label<tax_fields> tax_labels[] = {
    {"FI",  &tax_fields::fi},  {"EI",  &tax_fields::ei},  {"FC",  &tax_fields::fc}, {"ME", &tax_fields::me},
    {"NV",  &tax_fields::nv},  {"SD",  &tax_fields::sd},  {"SU",  &tax_fields::su},
    {"OT1", &tax_fields::ot1}, {"OT2", &tax_fields::ot2}, {"LI",  &tax_fields::li},
};
// clang-format on

inline void find_check_fields(pay_fields& at) {
  // This table has no row for `taxes`, which are filled in below, nor for fields of the head such
  // as `number`.
  find_fields(at, check_labels);
  tax_fields found;
  find_fields(found, tax_labels);
  // The position decides which tax a field belongs to: "FI" goes to `taxes[0]`, "ME" to
  // `taxes[3]`, "NV" to `taxes[5]`. The fifth has no label, and its empty field keeps the later
  // ones from moving up by one.
  const field in_order[payroll_taxes] = {found.fi, found.ei, found.fc,  found.me,  {},      found.nv,
                                         found.sd, found.su, found.ot1, found.ot2, found.li};
  // Replaces the whole array, `taxes[4]` with an empty field too.
  std::ranges::copy(in_order, at.taxes);
}

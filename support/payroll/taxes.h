// The taxes of a paycheck: what each is called, whom it spares, where it is booked and where it is summed up.
//
// An account is the employee's own where his record names one, else the company's. Both are told by places.
// The employee's k-th tax account is emp::value::tax_account 2k - 1 with its first centre behind it; the
// other centres stand in tax_centre_2 to tax_centre_4 and the job in tax_job, each at k. The company's are
// places of defaults::accounts, a first centre behind each.
#pragma once
#include <bitset>
#include "tables/defaults.h"
#include "tables/emp.h"
#include "tables/py.h"
#include "wagelevy/wagelevy.h"

// In the order in which they are computed.
enum payroll_tax : std::uint8_t { FI, EI, FC, ME, FC3, NV, SD, SU, OT1, OT2, LI, payroll_taxes };
using tax_set = std::bitset<payroll_taxes>;

struct account_places {
  int employee = 0;  // 0: he has none of his own
  int company = 0;
};

struct payroll_tax_data {
  const char* name;      // as users know it
  std::uint16_t kind;    // tax_kind of wagelevy.h
  std::uint32_t spares;  // bit of the employee's status: he doesn't pay it
  std::uint32_t exempt;  // bit of a before-tax line that is free of it; of a wage line 12 bits higher

  // The withheld tax is a credit; the employer's share is a credit of what is owed and a debit of its cost.
  account_places withheld, owed, cost;
  int withheld_posting, owed_posting;                        // py::text: the lines of the journal record
  int cost_posting;                                          // item of py::text::employer_posting
  fixed_place withheld_total, employer_total, exempt_total;  // of the employee's year; {}: isn't kept
};

// clang-format off
constexpr payroll_tax_data payroll_tax_table[payroll_taxes] = {
    {"Federal income tax", tax_kind::federal, 0x20, 0x2,
     {6, defaults::accounts::federal_tax}, {}, {},
     py::text::federal_posting, 0, 0,
     emp::fixed::federal_tax, {}, emp::fixed::exempt_federal},
    {"Credit paid with the wages", tax_kind::credit, 0, 0,
     {6, defaults::accounts::federal_tax}, {}, {},
     py::text::ei_posting, 0, 0,
     emp::fixed::ei_tax, {}, {}},
    {"Social Security", tax_kind::fc, 0x100, 0x4,
     {2, defaults::accounts::fc_tax}, {1, defaults::accounts::fc_tax_2}, {11, defaults::accounts::fc_tax_3},
     py::text::fc_posting, py::text::fc_employer_posting, 1,
     emp::fixed::fc_tax, {}, emp::fixed::exempt_fc},
    {"Medicare", tax_kind::me, 0x20000, 0x8,
     {4, defaults::accounts::me_tax}, {3, defaults::accounts::me_tax_2}, {12, defaults::accounts::me_tax_3},
     py::text::me_posting, py::text::me_employer_posting, 2,
     emp::fixed::me_tax, {}, emp::fixed::exempt_me},
    {"Federal unemployment", tax_kind::fc3, 0x200, 0x10,
     {}, {9, defaults::accounts::fc3_liability}, {13, defaults::accounts::fc3_expense},
     0, py::text::fc3_posting, 3,
     {}, emp::fixed::fc3, emp::fixed::exempt_fc3},
    {"State income tax", tax_kind::state, 0x40, 0x20,
     {7, defaults::accounts::state_tax}, {}, {},
     py::text::state_posting, 0, 0,
     emp::fixed::state_tax, {}, emp::fixed::exempt_state},
    {"State disability", tax_kind::sd, 0x800, 0x40,
     {5, defaults::accounts::sd_tax}, {5, defaults::accounts::sd_tax}, {15, defaults::accounts::sd_tax_3},
     py::text::sd_posting, py::text::sd_employer_posting, 6,
     emp::fixed::sd_tax, {}, emp::fixed::exempt_sd},
    {"State unemployment", tax_kind::su, 0x400, 0x100,
     {10, defaults::accounts::su_liability}, {10, defaults::accounts::su_liability},
     {14, defaults::accounts::su_expense},
     py::text::su_posting, py::text::su_employer_posting, 5,
     emp::fixed::su_tax, emp::fixed::su_employer, emp::fixed::exempt_su},
    {"Other tax 1", tax_kind::ot1, 0x400, 0x100,
     {16, defaults::accounts::ot1_tax}, {16, defaults::accounts::ot1_tax}, {0, defaults::accounts::ot1_tax_3},
     py::text::ot1_posting, py::text::ot1_employer_posting, 7,
     emp::fixed::ot1_tax, emp::fixed::ot1_employer, {}},
    {"Other tax 2", tax_kind::ot2, 0x400, 0x100,
     {17, defaults::accounts::ot2_tax}, {17, defaults::accounts::ot2_tax}, {0, defaults::accounts::ot2_tax_3},
     py::text::ot2_posting, py::text::ot2_employer_posting, 8,
     emp::fixed::ot2_tax, emp::fixed::ot2_employer, {}},
    {"Local tax", tax_kind::local, 0x80, 0x80,
     {8, defaults::accounts::local_tax}, {}, {},
     py::text::local_posting, 0, 0,
     emp::fixed::local_tax, {}, emp::fixed::exempt_local},
};
// clang-format on

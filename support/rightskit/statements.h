// The right to financial statements, their forms and budgets: of the ledger, beside those of rightskit.h.
#pragma once

namespace right_to {
constexpr int statements = 18;
}

// What the fields of a paycheck share: wage_lines.cpp, shares.cpp and entering.cpp.
#pragma once
#include "paying.h"

int current_line();  // of the cursor
// The stored check that is being changed, as it was filed; a new one has none.
paycheck filed_check(const pay_block&);
void move_to_centres_of_head(const pay_block&, paycheck& filed);  // which were put right since

// Wage lines
wage_line line_on_screen(const pay_block&, int line);
amount shared_pay(const wage_line&);  // what accounts bear of it
// An hour of overtime pays half more than a regular one, also when that has another rate now. What was typed
// for it stays, and so it does while other regular hours are paid as before.
void pay_overtime_by(const pay_rules&, std::vector<wage_line>&, amount rate, amount before);
// The share of the wages that an account was named for to bear just the pay of this line, before that changed
// or went. It stands beside the line; where each paid line has a share of its own, it is that one. Elsewhere
// it is known by its amount, unless another line pays as much. `rest` is the share that bears what the others
// leave.
distribution_line* share_of(const pay_block&, paycheck& check, const distribution_line& rest, int line,
                            amount pay);

// Deductions
void take_over_deduction(pay_block&, bool amount_changed);
void renew_emptied_term(const pay_block&);

// Accounts
void share_rest(const pay_block&, int typed_line, amount before = 0);

// The functions of the screen BUDGETS (budgets.cpp).
#pragma once

int begin_budget();
int find_budget();
int file_budget();
int delete_budget();
int leave_budget();
int add_up_budget();
int first_day_typed();

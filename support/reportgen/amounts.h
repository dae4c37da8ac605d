// Amounts in a report's definition and in its program. People write 50.00, for a program that is 5000; prices
// have four decimals, and stock times cost has eight. How many an amount has is told by its shape:
// "#,###^##".
#pragma once
#include "references.h"

// Decimals and shapes (decimals.cpp)
// -------------------------------------------------------------------------

std::string shape_of_data(const data_words&, const report_definition&, const std::string& text);
// The same for a number that is typed: a margin of 20 percent is 20, not 20.00, and behind "/ 100" it means
// what it says.
std::string shape_of_typed(const data_words&, const report_definition&, const std::string& compared);
// What is multiplied or divided has its own decimals, and the time between two days is a number; empty: it is
// neither, or there's no telling.
std::string shape_of_product(const data_words&, const report_definition&, const std::string& text,
                             bool has_fractions);

// "DATE OF NV > 30", but for what stands in further brackets. "->" leads from file to file.
bool compares(const std::string& text);
std::string without_comparisons(std::string text);  // those in brackets: they only choose

void fit_products(const data_words&, report_definition&);  // to the decimals with which they are printed
// AMOUNT OF NV - SHIPPED OF NV * COST OF INVENTORY takes ten thousandths from cents: those are multiplied. So
// is what cents divided by a quantity would lose.
std::string with_terms_alike(const data_words&, const report_definition&, const std::string& text);
// What a formula is compared with: in PROFIT * 100 / SALES > 20 stands 20, in TOTAL OF NV > 20.00 are 2000
// cents, and a price has more decimals than an amount. False: there is no telling, and both stay.
bool make_sides_alike(const data_words&, const report_definition&, std::string& left, std::string& right);
// The same between two that are compared: `value` is what the program has for `text`.
std::string as_exact_as(const data_words&, const report_definition&, const std::string& text,
                        const std::string& other, const std::string& value);

bool is_figure(const data_words&, const report_definition&, int column);  // not a code, text or date
bool is_code(const data_words&, const report_definition&, int column);    // or a text, whatever it looks like
// Printed as "#,###", or with other decimals than it has, 1,234.56 is the same amount all the same: `value`
// is what the program prints of a column, or of what was told as `text`.
std::string column_as_printed(const data_words&, const report_definition&, int column,
                              const std::string& value);
std::string data_as_printed(const data_words&, const report_definition&, const std::string& text,
                            const std::string& shape, const std::string& value);

// Numbers beside data (compared_amounts.cpp)
// -----------------------------------------------------------------

std::string with_amounts_compared(const data_words&, const std::string& marked);  // "$TOTAL OF NV$ > 500.00"
// "IF TOTAL OF NV > 300 DATA = 1" asks for 300.00, and says so.
std::string with_amounts_typed(const data_words&, const std::string& text);
// In "(DATE OF NV >= 11/1/2026) * TOTAL OF NV" stands a day, and no division.
std::string with_days_quoted(const std::string& text);
std::string fault_of_compared_days(const data_words&, const std::string& text);  // "DATE OF NV >= 12/29"

// As they are typed (typed_amounts.cpp)
// ----------------------------------------------------------------------

std::string amount_as_typed(const std::string& text, const std::string& shape);  // "1,000" becomes "1000.00"
std::string amount_for_program(const std::string& text, const std::string& shape);  // and that 100000
// "SALES > 300" asks for 300.00, also where the total got its name after that was typed.
void complete_typed_amounts(report_definition&, const data_lookup&, int database);
// What a date is compared with must be one: else it's before all days, and the report shows everything. And
// an amount of 500,50 isn't 50050.
std::string value_fault(const std::string& text, const std::string& shape);  // empty: it is sound
void know_totals(data_words&, const report_definition&);  // for amounts that they are compared with

int asked_prompt(const std::string& text);  // the number in "1 OF SCREEN"; 0: the text is something else
// What was typed into such a prompt, which may take fewer decimals than the data has, or any text.
std::string amount_from_prompt(const report_definition&, const std::string& text,
                               const std::string& translation, const std::string& shape);
// How a value prints that is typed into a prompt with this mask, and all that the report prints of them: the
// launch screen may be made last.
std::string shape_of_asked(const std::string& mask);
void print_asked_as_typed(report_definition&);
// 100.00 as the default of a prompt that takes ">###.##", which holds "10000" then, and 12/31/2026
// "12312026".
std::string default_for_prompt(const std::string& text, const std::string& mask);

// A file may hold "100000", as a program has it. On the screen that would read as another amount.
void show_amounts_with_point(report_definition&, const data_lookup&, int database);

// Between these files
// ----------------------------------------------------------------------------------------

int decimals_of(const std::string& shape);
std::string shape_with(int decimals);
bool is_date_shape(const std::string& shape);
int decimals_reckoned(const data_words&, const report_definition&, const std::string& text);  // -1: unknown
// Likewise, but -1 also for a number that was typed, and where its user has thought of the decimals.
int decimals_told(const data_words&, const report_definition&, const std::string& text);
// "/ 100", "* 0.01": that may take away the decimals which a program's amounts have.
bool is_scale(const std::string& factor);

// Each number that data or a total is compared with, or that is added to it, changed by its shape.
using amount_change = std::function<std::string(const std::string& amount, const std::string& shape)>;
std::string with_amounts_changed(const data_words&, const std::string& text, const amount_change&);

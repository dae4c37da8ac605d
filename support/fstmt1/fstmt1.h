// Financial statements. A form (tables/statement_form.h) says which accounts, centres and formulas a
// statement has. This library builds it from the journal, and hands it out line by line.
//
//   statement_request& asked = new_statement();        the task's own; the former one is forgotten
//   asked.columns = {{}, {}, {march_1, march_31}};     by form column
//   fin_1(0, form);
//   statement_row row;
//   while (get_famt(&row)) print(row.text, row.amounts);
//
// Print programs call these by name; library/reports/statement.zex is one. They read three answers from the
// screen that is open: the print level (prompt 6), whether closing entries are left out (37) and the
// parameters of formulas (40).
#pragma once
#include "fixed_amount.h"
#include "mem_block.h"

// The letters of form lines, columns and options as bits (flags_from_text).
namespace line_letter {
constexpr std::uint32_t plain = 1,  // 0: a text
    formula = 2,                    // 1: a total or formula
    accounts = 4,                   // 2: accounts, and below them their sum
    grouped = 8,                    // 3
    only_sum = 0x10,                // 4
    hidden = 0x20,                  // 5
    blank_before = 0x40, blank_after = 0x80, rule_before = 0x200, rule_after = 0x400, double_before = 0x1000,
                        double_after = 0x2000, page_before = 0x4000, page_after = 0x8000, blank_below = 0x100,
                        rule_below = 0x800,  // when the level drops behind the line
    marked_if_deeper = 0x10000,              // G: its level has a mark
    marked_at_end = 0x20000,                 // H
    never_marked = 0x40000,                  // I
    turned = 0x80000,                        // J: the sign, in print
    shown_empty = 0x800000,                  // N: also when all its amounts are 0
    held_level = 0x2000000,                  // P
    no_column_formula = 0x10000000,          // S
    column_formula_last = 0x20000000;        // T: only on its last two entries
}
namespace column_letter {
constexpr std::uint32_t account_number = 1, account_name = 2, centre_number = 4, centre_name = 8, texts = 15,
                        schedule = 0x20, no_line_formula = 0x40000, line_formula_last = 0x80000,
                        no_centre_totals = 0x400000, activity = 0x40000000, balance = 0x80000000;
}
namespace statement_option {
constexpr std::uint32_t hide_empty = 0x40000,  // I
    parents = 0x200000,                        // L: accounts stand under the account that they are a part of
    key_accounts = 0x1000000;                  // O: only documents that have posted to a line marked X
}

struct statement_company {   // one of several
  std::string name, folder;  // its database; "(THIS COMPANY)"; one that begins with '!' is passed over
  std::string title, short_title;
};
struct statement_days {
  std::uint16_t first = 0, last = 0;
  std::uint32_t kind = 0;  // 2 a balance, 4 an activity, whatever the column's letters say
};
struct statement_request {
  std::vector<statement_days> columns;       // by form column, from its first
  std::vector<statement_company> companies;  // none: the task's own
  std::string company;                       // as shown; empty: from the System Defaults
  std::string centres;                       // beside those of the form, empty: all
};
statement_request& new_statement();
statement_request& statement_asked();  // the same again

// Builds the statement. False, after a message where there is something to tell: nothing was built, or the
// user has stopped it, and get_famt then gives no line.
bool fin_1(int database, const record_buffer* form);

namespace row_flag {
constexpr std::uint16_t heading = 1,  // of what follows
    opens_group = 2, ends_group = 4, deeper = 8, first_of_line = 0x10, shallower_follows = 0x20,
                        deeper_too = 0x40, shallower = 0x80, text_line = 0x100, formula_line = 0x200,
                        first_of_level = 0x400, marked_level = 0x800, level_held = 0x1000,
                        centre_under_account = 0x2000;
}
namespace around {  // what stands before and after a row
constexpr std::uint16_t blank = 1, rule = 2, double_rule = 4, new_page = 8;
}
constexpr std::uint64_t all_centres = ~std::uint64_t{0}, no_centre = all_centres - 1;

struct statement_row {
  std::vector<double> amounts;  // by amount column, as the ledger has them: revenue is below 0
  mlDMA record = 0;             // the account, or the centre on a line of one centre; 0 none
  int database = 0;             // in which it is
  std::uint16_t level = 0, form_line = 0;
  std::uint32_t line_flags = 0;
  std::uint16_t flags = 0, before = 0, after = 0;
  std::string company, short_company;
  std::uint64_t parent = 0;  // the account that this one is a part of; 1: `text` is a form line's description
  std::string text;          // of a heading
  // For print: what the row is, its words, and how far it is set in.
  enum kinds : std::uint8_t { figures, title, only_rules } kind = figures;
  std::string caption;
  int indent = 0;
  bool total_follows = false;  // the row below is the sum that this one belongs to
};
bool get_famt(statement_row* row);  // false: there are no more

// Of the row given last.
struct statement_header {
  mlDMA record = 0;
  std::string number, name, company, short_company;
};
void get_header_gl(bool account, statement_header* header);  // of its account, else of its centre

std::int32_t get_units(int column, std::string* label);  // of the selected centres; four decimals implied
std::uint32_t line_flag(const std::string& letters);     // with those for the print level
void forget_statement();

// The first item of a selection that no account answers, "" when there is none.
std::string unknown_account(int database, const std::string& accounts, bool by_name);

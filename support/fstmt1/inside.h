// What the files of this library share.
#pragma once
#include <map>
#include <set>
#include "formulas.h"
#include "fstmt1.h"
#include "record/record.h"
#include "selections.h"
#include "slotio/items.h"
#include "tables/gl.h"
#include "tables/statement_form.h"

using form_text = statement_form::text;

struct account_entry {
  std::string key;
  mlDMA address, parent;
  std::uint32_t flags;
  amount balance;
  int company;
};
struct centre_entry {
  std::string key, code;  // the code with its dot
  std::string name;       // as a key, where accounts go by their names
  mlDMA address, parent;
  std::vector<mlDMA> groups;
  std::vector<std::string> unit_values, unit_labels;
  int company;
};

// What a form line has produced: an account, one centre of it, a total, or a text.
struct line_entry {
  mlDMA account = 0, parent = 0;
  mlDMA centre = 0;  // 0: the whole account; no_centre; all_centres: the sum of the lines before it
  int form_line = 0;
  std::uint32_t type = 0;  // the low letters of its line
  int level = 0;
  int total = 0;    // index of the entry that this one is a part of, 0 none: a total stands behind its parts
  int company = 0;  // 0: combined
  bool headed = false;
  bool only_heads = false;  // its form line doesn't select it: it sums up those that are a part of it
  int rows = 0;  // accounts that will be seen in it
};

struct open_company {
  int db = 0;
  bool skipped = false;
  std::string title, short_title;
};

struct form_column {
  std::uint32_t type = 0;
  int amounts = -1;         // which column of the amounts; -1: it shows texts
  int sign = 0;             // 1 debits alone, 2 credits alone
  std::uint32_t kinds = 0;  // bit n: documents of kind n; 0 all
  std::string centres;
  statement_days days;
  std::vector<bool> companies;  // by company
};

// A line's letters that hold at the print level that is asked for.
std::string letters_now(const std::string& letters);

struct statement {
  statement_request asked;
  record_ptr form;
  std::uint32_t options = 0;
  bool by_name = false, cash_basis = false;
  int own_db = 0, print_level = 0;

  std::vector<open_company> companies;  // [0] is unused
  bool several = false;
  std::vector<account_entry> accounts;  // by key, then company
  std::size_t key_length = 0;           // of names only the beginning is kept
  std::vector<centre_entry> centres;
  std::map<std::pair<int, mlDMA>, std::size_t> account_at, centre_at;
  std::set<std::pair<int, mlDMA>> selected;  // centres; none: no restriction
  std::set<std::pair<int, mlDMA>> key_accounts;
  std::string unit_labels[20];
  std::int64_t unit_totals[20] = {};
  std::map<std::pair<int, int>, std::int64_t> company_units;  // the same by company, and by column from 1

  int form_lines = 0;
  std::string stand_in;  // told to the user: a line shows another account than it asks for
  std::vector<line_entry> lines;
  std::vector<form_column> columns;  // [0] is unused
  int amount_columns = 0;
  std::vector<std::vector<amount>> sums;     // by amount column and line entry
  std::vector<std::vector<amount>> of_parts;  // what heading accounts with centres have from their parts
  std::vector<std::vector<double>> amounts;  // the same, from the formulas on
  std::vector<double> z = std::vector<double>(registers);

  // Handing it out
  statement_row row;  // the last one that a print program got
  int cursor = -1, last_line = 0, last_level = 0, last_form_line = 0;
  mlDMA last_shown = 0;
  std::uint32_t line_flags = 0;
  std::string letters;
  bool first_given = false, closed = false;  // of the current form line
  bool level_seen[20] = {};

  std::string text(int field, int n) const { return text_in(form.get(), field, n); }
  std::uint32_t flags_of_line(int n) const { return line_flag(text(form_text::line_letters, n)); }
  bool has_letter(int line, char letter) const {
    return letters_now(text(form_text::line_letters, line)).find(letter) != std::string::npos;
  }
  // With the letters 4 and W a line shows what each centre has in all its accounts, and no single account.
  bool sums_centres(int line) const {
    return flags_of_line(line) & line_letter::only_sum && has_letter(line, 'W');
  }
  // The line of the whole account, which stands behind those of its single centres.
  int whole_account(int n) const {
    while (lines[n].account && lines[n].centre && lines[n].centre != all_centres) ++n;
    return n;
  }
  // A line of one account has no sum.
  bool is_in_sum(const line_entry& e) const { return e.account && e.total && !lines[e.total].account; }
  const account_entry* account(int company, mlDMA address) const {
    const auto found = account_at.find({company, address});
    return found == account_at.end() ? nullptr : &accounts[found->second];
  }
  const centre_entry* centre(int company, mlDMA address) const {
    const auto found = centre_at.find({company, address});
    return found == centre_at.end() ? nullptr : &centres[found->second];
  }
  bool lists_company(const std::string& list, int company) const;  // "1,3" or "*"
};

statement& this_statement();  // the task's

// The steps of fin_1, in their order. False ends it.
bool open_companies(statement&);
void read_accounts(statement&, bool with_progress = true);
bool select_centres(statement&);
void build_lines(statement&);
void arrange_lines(statement&);
void set_up_columns(statement&);
bool sum_postings(statement&);
void apply_formulas(statement&);
void begin_rows(statement&);

// Centres that a selection takes, with those that belong to them.
std::set<std::pair<int, mlDMA>> centres_of(const statement&, const std::string& text);
// By its code, or by its name where accounts go by theirs.
bool takes_centre(const statement&, const selection&, const centre_entry&);

// Journal entries: the screens "JN", the general journal, "IC", changes of stock, and "INVJOB", stock that is
// taken for jobs. All three keep their entries in one table, under numbers that are never the same.
//
// The rule: a line with an item moves stock that is worth just the cents that the line posts. Its account is
// that of the stock, so goods that come in are a debit, and goods that go out a credit. What is taken back
// was worth what the stored version has posted.
#pragma once
#include "bookkit/bookkit.h"
#include "modules/document/document.h"
#include "modules/document/fields.h"
#include "modules/document/journal.h"
#include "modules/document/lines.h"
#include "modules/document/records.h"
#include "modules/following/followers.h"
#include "postings/postings.h"
#include "tables/jn.h"

// An account has its centres and job behind it, an item its marks.
struct entry_fields {
  field number, date, reversing_date, name, address, flags, comment;
  field centre;        // for accounts without one
  field balances;      // "X": amounts are balances
  field updates_cost;  // "Y": what comes in sets its item's cost
  field account, debit, credit, description, quantity_in, quantity_out, item, price;  // lines
  field to_bill, margin, billed, job_cost, job_sales;                                 // what a job is charged
  field later_cost;  // of the credit: what goods that came later have cost more, which is posted by itself
  field total_debit, total_credit, import_file;
};

namespace entry_kind {  // document_screen::mode
constexpr int general = 0, stock_change = 1, for_jobs = 2;
}

struct import_file {
  bool running;
  int handle, line;  // the number of the one in `next`, which isn't on the screen yet
  int left_out;      // the first one that an empty line keeps out; 0: none
  char next[5000];
};

struct jn_block : document_block {
  entry_fields at;
  refusal account_refused, item_refused;
  mlDMA shown_journal;  // the journal record whose amounts the screen has got; 0: a new entry
  import_file importing;
  bool has_import_faults;  // which were told, and may not have been put right
  int copied_line;         // by Ctrl+G, just now
  char shown_answer;       // of updates_cost, on a stored entry that nobody has changed
};
inline jn_block& entry_of(document_block& b) { return static_cast<jn_block&>(b); }
inline const jn_block& entry_of(const document_block& b) { return static_cast<const jn_block&>(b); }
jn_block& entry();                   // of the task
void remember_centre(mlDMA centre);  // for new entries

inline amount debit_of(const entry_fields& at, int line) {
  return at.debit.number(line) - at.credit.number(line);
}
inline amount posted_debit(const entry_fields& at, int line) {
  return debit_of(at, line) + at.later_cost.number(line);
}
inline bool is_of_balances(const jn_block& b, record_buffer* copy = nullptr) {
  return b.at.balances.in(copy).text().starts_with('X');
}
inline bool types_own_values() { return is_firm("QXM"); }      // the firm: goods don't tell theirs
inline amount quantity_of(const entry_fields& at, int line) {  // below 0: it goes out
  const amount in = at.quantity_in.quantity(line);
  return in ? in : -at.quantity_out.quantity(line);
}

// Stock (stock.cpp) -----------------------------------------------------------------------------------------

bool shares_goods(const document_block&, mlDMA item, mlDMA other);  // the same, or a kit and a part of it
amount value_of_stock(const jn_block&, mlDMA item, const marks&, amount quantity, int line,
                      amount* later = nullptr);       // cents, signed alike
bool lot_lacks_goods(const jn_block&, int line);      // that the line takes from it, or from a location
bool comes_in_at_no_cost(const jn_block&, int line);  // as nobody has told one, not even 0
// Gives back what was stored. What has moved the goods since follows once the entry is posted.
bool move_stock(filing&, const column& postings, journal_entry&, std::optional<cost_followers>&);
bool leave_stock(const filing&, undo);              // of an entry that is voided or deleted
void show_whether_costs_were_set(const jn_block&);  // by the stored entry
void forget_jobs(const filing&);

// What modules/document calls (storing.cpp, showing.cpp) ----------------------------------------------------

bool check_entry(document_block&);
bool may_move_again(document_block&, deed);  // the goods of a voided entry
std::vector<mlDMA> jobs_of(const document_block&);
bool store_entry(filing&);
bool unpost_entry(filing&, undo);
std::string show_entry(document_block&);
std::vector<std::string> entry_row(const document_block&, record_buffer*);
int compare_entry(document_block&, int prompt, record_buffer*);

void calculate_totals(document_block&);

// Import (importing.cpp) ------------------------------------------------------------------------------------

void show_import_field(const jn_block&);  // where the firm has one
void go_on_importing(jn_block&);          // with the next entry of the file, on a blank screen
void ask_about_import(jn_block&);         // whether to go on
void stop_import(import_file&);
int import_filename();

void note_change(jn_block&);   // of a field or a line
void follow_lines(jn_block&);  // then: the copy of a line stands below it

// An entry that begins as the copy of another, or from a template, takes its goods at what they cost now.
void value_copied_goods(jn_block&);

// Exports (entering.cpp)
int name_field();
int account_field();
int amount_field();
int item_field();
int date_field();
int flag_field();
int balances_field();

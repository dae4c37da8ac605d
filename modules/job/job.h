// Jobs: the screen "JOB". What is made for somebody, with its estimate and schedule, what it was charged, and
// the invoices that bill that. A job has sub-jobs; a class is a pattern from which a tree of them is made.
//
// The rule: a job posts nothing itself. Its charges lie in the work in progress until an invoice made here
// takes them out of it, each once (jobcost/charges.h).
#pragma once
#include <map>
#include <set>

#include "jobcost/charges.h"
#include "modules/document/document.h"
#include "modules/document/fields.h"
#include "modules/document/lines.h"
#include "modules/document/records.h"
#include "tables/job.h"

// The lines of one kind of charge, one for each document.
struct charge_panel {
  field document, text, hours, cost, to_bill, billed;  // not all have a text and hours
};
// The same line by line, on a page of its own.
struct charge_lines {
  field document, text, quantity, cost, to_bill, billed, cost_account, sales_account, line;
  field quantity_total, cost_total, to_bill_total;
};

struct job_fields {
  field number, title, description, comment, whole_comment, terms;
  field owner, location, architect, contractor, ship_to;  // all but the last have the name behind
  field bid_day, start_day, completion_day, promised_day;
  field estimate, contract, changes, contract_total, invested, retained, percent_done;
  field cost, to_bill, billed;  // of the job and all its sub-jobs
  field flags, wip_account, labour_account, centres;
  field master, sub_job, job_class, picture;  // with the title behind, and the sub-job's number

  field quantity, item, line_text, line_code, unit_price, extension;  // estimate
  field parts, labour, other, estimated;

  field day, crew, equipment, work, group, mark;  // schedule; crew and equipment have their records behind

  charge_panel tickets, entries, purchases;
  field order, order_closed, invoice, invoice_total;
  charge_lines ticket_lines, entry_lines, purchase_lines;

  // Billing: lines, then what is listed
  field kind, document, source_line, charge, charge_quantity, charge_cost, charge_to_bill, cost_account,
      sales_account, ticked;
  field show_billed, show_stock, show_labour, show_purchases, with_sub_jobs, tick_all;
};

// A line of the billing page.
struct bill_line {
  charge_kind kind;
  job_charge charge;
  mlDMA job;  // the one on the screen, or a sub-job
  std::string document, text;
};
using charge_key = std::pair<mlDMA, int>;  // document and line
struct billing {
  mlDMA job = 0;
  std::vector<bill_line> lines;
  std::set<charge_key> ticked;  // stays while the page is built anew
  bool lists_billed = true, lists_stock = true, lists_labour = true, lists_purchases = true;
  bool with_sub_jobs = false, ticks_all = false;
};

struct job_block : document_block {
  job_fields at;
  refusal account_refused, name_refused;
  bool number_refused;
  mlDMA own_owner;        // the customer whom that of the master job has replaced; 0: none
  billing* bill;          // the screen's own
  bool deletes_sub_jobs;  // the user has said so
  bool deletes_copies;    // likewise, of unused_copies
  bool line_copied;       // of the estimate, just now
  int page;               // where the cursor has been
};
inline job_block& job_of(document_block& b) { return static_cast<job_block&>(b); }
inline const job_block& job_of(const document_block& b) { return static_cast<const job_block&>(b); }
job_block& job_screen();  // of the calling task

constexpr int billing_page = 4, comment_page = 6, labour_page = 7, stock_page = 8, purchase_page = 9;

// life.cpp
bool file_and_stay(job_block&);  // unasked, before others work with the job. False: nothing is stored

// entering.cpp
bool may_edit(job_block&);    // false, after a message, for a closed one
bool begin_edit(job_block&);  // the same without a text that was typed
int did_it_change();
int number_field();
int name_field();
int account_field();
int amount_field();
int item_field();
// What the customer pays today, in cents.
amount usual_price(const job_block&, const record_ptr& item, mlDMA owner, amount quantity);
void put_owner(const job_block&, mlDMA owner);  // with his terms and prices; 0: nobody is known yet
void add_up_estimate(const job_block&);
void add_up_contract(const job_block&);

// showing.cpp
std::string show_job(document_block&);
std::vector<std::string> job_row(const document_block&, record_buffer*);
void put_master(const job_block&, const record_buffer* master);
void put_sub_job(const job_block&, const record_buffer* sub, int line);
void put_centres(field, const composite_account&);

// storing.cpp
void show_amounts(const job_block&);
bool check_job(document_block&);
bool store_job(filing&);
bool unpost_job(filing&, undo);
bool confirm_delete(document_block&);
std::vector<mlDMA> linked_jobs(const document_block&);

// tree.cpp
inline bool is_class(const record_buffer* job) {
  return fixed_int(job, job::fixed::flags) & job::flags::class_job;
}
inline bool is_closed(const record_buffer* job) {
  return fixed_int(job, job::fixed::flags) & job::flags::closed;
}
bool is_above(int db, mlDMA above, mlDMA job);  // one of its masters, or the job itself
bool link_tree(filing&);                        // master and sub-jobs name each other
mlDMA owner_of(const record_buffer* job);
void tell_of_masters_owner(int db, mlDMA owner);
std::string terms_of_owner(int db, mlDMA owner);
bool unlink_tree(filing&, bool with_sub_jobs);
// Sub-jobs that were made from a class for this job, have charged nothing, and aren't named on it any more:
// it was a wrong class.
std::vector<mlDMA> unused_copies(const job_block&, const record_buffer* stored, record_handle screen);
bool has_activity(int db, mlDMA job);  // or one of its sub-jobs

// customer.cpp
// The estimate asks for what the customer pays, but where somebody has typed a price.
void price_estimate(const job_block&, record_buffer* job, mlDMA owner_before);
using job_owners = std::map<mlDMA, mlDMA>;  // whom each job is for
// Of the job and all below it, also below what is named there for the first time or no longer.
job_owners owners_in_tree(const job_block&, record_handle screen);
std::vector<mlDMA> priced_for_owner(const job_block&);  // documents that filing it may change
bool price_for_owners(const filing&, const job_owners& before);

// activity.cpp
struct charge_names {  // each read once
  std::string of(mlDMA name);
  std::string of(const charging_document&);  // "06/15/2026-Wade Hutchins"
  std::string of_account(mlDMA);

  int db;
  std::map<mlDMA, std::string> names = {}, accounts = {};
};
void show_on(const char* screen, mlDMA document);
void show_activity(job_block&);
void clear_activity(const job_block&);
int expand_comment();
int shrink_comment();
int comment_field();
int expand_labour();
int expand_stock();
int expand_purchases();
int shrink_lines();
int open_row();

// billing.cpp
void forget_bill(job_block&);
void show_bill(job_block&);
std::vector<bill_line> lines_to_bill(const job_block&);  // ticked, and listed
// The documents that have charged the job, and its sub-jobs where they are wanted.
void read_bill(const job_block&, const std::function<void(const charging_document&, mlDMA job)>&);
int load_bill();
int arrive();  // by whatever way: the billing page is built, and a line that was copied counts
int tick_field();

// invoice.cpp
std::string in_dollars(amount cents);
int make_invoice();

// schedule.cpp
void show_schedule(const job_block&);
void store_schedule(const filing&);
int schedule_popup();
int load_crew();
int save_crew();
int load_equipment();
int save_equipment();
int load_text();
int save_text();

// status.cpp
constexpr char open_sub_jobs[] = "This job has open sub-jobs. It can't be closed.";
bool has_open_sub_jobs(const job_block&);
int picture_field();
int status_field();
int sub_job_field();

// conversion.cpp
bool convert_account(job_block&, const std::string& dotted);  // an order's account becomes a job

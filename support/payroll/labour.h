// What time tickets cost jobs, in the books. A ticket whose lines name jobs has a journal entry of its own:
//
//   debit    work in progress      what the line costs its job
//   credit   the line's account    its wages, which the paycheck charges there
//   credit   overhead              the rest, the burden
//
//   const labour_accounts accounts = read_labour_accounts(company);        settings, once for a screen
//   all_or_nothing(db, [&] {
//     const std::string number = take_back_labour(db, stored_ticket);      "" for a new one
//     return post_labour(db, ticket, accounts, number) && rcwrt(db, ticket);
//   });
//
// Whoever calls them sees to it that jobs and tickets name each other (job::value::time_tickets).
#pragma once
#include "paycheck.h"

struct labour_accounts {
  bool uses_wip = true;  // else the cost stays on the line's own account
  composite_account in_progress, overhead;
};
labour_accounts read_labour_accounts(const record_buffer* company);
mlDMA account_of_progress(const record_buffer* company, bool of_labour);  // that the settings name; 0: none
composite_account labour_in_progress(const record_buffer* job, const labour_accounts&);

struct job_labour {  // one line of a ticket
  mlDMA job = 0;
  composite_account account;  // of its wages
  amount cost = 0, wages = 0;
  bool by_salary = false;  // wages are what the employee's record says on the day of filing
};
std::vector<job_labour> labour_of_ticket(const record_buffer* ticket);  // lines without job or cost left out
amount wages_for_job(const record_buffer* ticket, const wage_line&);    // its pay, or its part of the salary

// Inside the change. The ticket has its address, and gets the entry, or none when no line costs a job
// anything. `number` is the entry's; "": the next one of the journal's. False, after a message.
bool post_labour(int db, record_buffer* ticket, const labour_accounts&, const std::string& number = "");

mlDMA labour_entry_of(int db, const record_buffer* ticket);  // 0: none, or a bookkeeper has deleted it

// Inside the change: deletes the stored ticket's entry and gives its number, for the next one.
std::string take_back_labour(int db, const record_buffer* ticket);

// For `kelmar --check`: tickets against their entries, jobs and paychecks.
int check_tickets(int db, const std::function<void(const char* fault)>&);

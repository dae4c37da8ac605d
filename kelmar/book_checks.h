// What `kelmar --check` tests of the books, beside what the libraries test of their own records: each rule
// has its file. All name what they find, and give the number of faults.
#pragma once
#include "record/check.h"

// The invoices that aren't wholly in the journal. Filing never leaves one so; a file that was damaged, or
// that another program wrote, may have them.
int check_invoices(int db, const tell_fault&);

// Holds what invoices count as paid against the receipts, checks and credit memos that stand. A payment that
// its invoice doesn't name is a fault; other differences are only told.
int check_payments(int db, const tell_fault&);

// A job and the entries of stock that was taken for it name each other.
int check_job_stock(int db, const tell_fault&);

// Which orders wait for goods that have been delivered already, and which the records of their items forget
// or still list. No faults: whoever edits an order may mean it so, and a person has to judge.
int check_orders(int db, const tell_fault&);

// A variety's stock is that of its lots; lots hold what the standing documents have moved, and packages and
// locations no more. Open documents stand in the lists of what they commit, and lists name nothing else.
// Numbers are unique, and no document is only a number.
int check_seed(int db, const tell_fault&);

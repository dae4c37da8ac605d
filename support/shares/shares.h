// What a floral marketer has paid and billed for an order. Whoever shares out a receipt needs all checks that
// concern its orders, and there are years of them. So the table "share" tells where they are. It is made from
// the documents when the first receipt is shared out, and kept with each that is filed from then on.
//
// It only says where to look: what counts is read from the documents. An entry too many does no harm, one
// too few would pay somebody twice, and is a fault that `kelmar --check` names.
//
// A subject is an order's number, "Credit taken on 1005" or "Receipt 501".
#pragma once
#include <map>
#include <set>

#include "record/check.h"
#include "record/record.h"

// By their descriptions the lines of checks are found again -------------------------------------------------

inline const std::string memo_begins = "Receipt ", memo_goes_on = " - ",
                         order_begins = "QX Order: ", customers_begins = ", Customer BQ: ",
                         its_order_begins = ", BQ: ", costs_begin = "Costs corrected, BQ: ",
                         more_begins = "Paid for more, BQ: ", line_freight_begins = "Line item freight",
                         credit_begins = "Credit taken on ";

// The order's region and the customer's number for it may have been corrected since, and more cases have
// come.
std::string known_by(const std::string& description);
std::string order_in(const std::string& known);    // number of the order that the line is for; "": for none
std::string subject_of(const std::string& known);  // "": of none
std::string receipt_in(const std::string& memo);   // that the check shares out; "": none
std::set<std::string> orders_in(const std::string& memo);
std::set<std::string> orders_paid_by(const record_buffer* receipt);

// Keeping it ------------------------------------------------------------------------------------------------

// For each change of a document, in the same change of the database. `before`: null for a new one.
bool note_shares(int db, mlDMA document, const record_buffer* before);
// Unless it is there. Years of documents take a while: `tell` hears how far it is.
bool make_shares(int db, const std::function<void(int percent)>& tell = nullptr);
int check_shares(int db, const tell_fault&);
int mend_shares(int db, const tell_fault&);

// Looking there ---------------------------------------------------------------------------------------------

std::vector<mlDMA> checks_for(int db, const std::string& subject);
std::vector<mlDMA> checks_on_account(int db, mlDMA payee);  // with lines that no standing invoice asks for
std::vector<mlDMA> invoices_for(int db, mlDMA order);
std::set<std::string> subjects_noted_for(int db, mlDMA check);  // also orders that it doesn't tell itself

// What has changed since somebody was paid for it, as long as nobody has found it settled.
std::multimap<std::string, mlDMA> changed_subjects(int db);
bool forget_changes(int db, const std::vector<mlDMA>&);

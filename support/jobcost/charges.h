// What a job was charged: lines of time tickets, of stock entries and of purchase invoices, and which sales
// invoice has billed each of them. All who show, add up or bill charges read them here.
//
//   for_each_charging(db, job, [&](const charging_document& d) {
//     for (const job_charge& line : d.lines) cost += line.cost;
//   });
//
// The rule: a line is billed by one invoice at most. bill_charges refuses one that is billed already, so two
// stations that bill the same job can't both succeed.
//
// A billed line may be divided later. So each keeps in billed_quantity what an invoice has billed with it:
// hours, pieces of an item, or else cents of cost; the copy of a billed line has a 0 there. What the billed
// lines of a document have no longer was billed for such copies, and the next invoice charges the rest of
// them; a "+" marks what was billed as such a rest.
#pragma once
#include <optional>
#include <set>

#include "composite_account.h"
#include "fixed_amount.h"
#include "record/record.h"

struct posting_line;

enum class charge_kind : std::uint8_t { labour, stock, purchase };

struct job_charge {
  mlDMA document = 0;
  int line = 0;         // of the document
  amount quantity = 0;  // hours, for labour
  amount charged = 0;   // of it: the bill of another line may have had the rest
  amount cost = 0;      // cents
  amount booked = 0;    // of it, what the books have: labour without a job cost is in none
  amount worth = 0;     // to the customer, as it stands
  amount to_bill = 0;   // by the next invoice, or what its own has charged
  bool is_priced = false;                     // also where somebody has typed 0, or taken the price away
  amount billed = 0;                          // by its invoice, which may ask for another amount
  mlDMA sales_account = 0, cost_account = 0;  // 0: the company's
  mlDMA invoice = 0;                          // that has billed it
  bool operator==(const job_charge&) const = default;
};

struct charging_document {
  charge_kind kind;
  record_ptr record, journal;  // a time ticket has no journal record
  std::vector<job_charge> lines;
};

// All that have lines for the job itself, each once; its sub-jobs have their own. Voided ones don't count.
void for_each_charging(int db, const record_buffer* job,
                       const std::function<void(const charging_document&)>&);

// Of one job or several. Billed is what customers were charged for them: invoices may ask for more or less
// than the charges are worth, credit memos give some of it back. Goods that come back with those cost the job
// nothing, while what is sold with its invoices beside the charges does.
//
// The rule: each line of a bill counts for one job, whatever account it is posted to. What bills a charge
// counts for the job that was charged. Anything else counts for the job of its account if the invoice bills
// charges of that one, too, or else for the job that the invoice was made from.
struct charge_totals {
  amount cost = 0, worth = 0, billed = 0;
  void add(const record_buffer* job);
  void add(const charging_document&);
  void add_invoices(int db);  // at last

 private:
  std::set<mlDMA> jobs, invoices;
};

// The job, then its sub-jobs and theirs, each once, however they are linked.
void for_each_in_tree(int db, mlDMA job, const std::function<void(const record_buffer*)>&);

// The account that the line's document has debited with `booked`, which whoever bills the line credits. None:
// a bookkeeper has taken that out of the books.
composite_account account_in_progress(int db, charge_kind, const job_charge&);

// Inside a change. `date`: MMDDYYYY. `again`: the invoice stands already, and has billed of each line what it
// did before. False: one of them is billed already, or gone.
struct charge_line {
  mlDMA document;
  int line;
  auto operator<=>(const charge_line&) const = default;
};
std::vector<charge_line> charges_on(const record_buffer* invoice);  // line by line; 0: the line bills none
// For which job a line of an invoice that was made from one counts: as charge_totals has it. `typed`: that of
// the line's account.
class jobs_of_bill {
 public:
  jobs_of_bill(int db, const record_buffer* invoice);
  mlDMA of(const charge_line&, mlDMA typed);

 private:
  int db;
  const record_buffer* invoice;
  mlDMA made_from;
  std::optional<std::set<mlDMA>> charged;  // seldom asked for
};
// Where those that the invoice has billed stand now: their documents may have got lines above them since.
void follow_charges(int db, mlDMA invoice, std::vector<charge_line>&);
bool bill_charges(int db, std::vector<charge_line>, mlDMA invoice, const char* date, bool again = false);
void release_charges(int db, mlDMA document, mlDMA invoice);  // all lines that it has billed
mlDMA job_billed_with(const record_buffer* invoice);          // 0: none

// By hand: its invoice stands, and charges the customer as before. What the line has cost goes back from
// there into the work in progress, for whoever bills it next.
bool release_charge(int db, const charge_line&);

// For documents that charge jobs, when they are filed again: what was billed stays so, and the copy of such a
// line is a charge of its own. False after a message: a line that was billed is gone, or for another job now,
// or has more hours or goods than were billed, or was billed at an agreed price and is divided.
// `postings`: of their new journal record, if they have one. `is_agreed`: of a time ticket, whose lines don't
// tell whether what they are billed follows from their hours.
using agreed_price = std::function<bool(int line)>;
bool keeps_billing(record_buffer* now, const record_buffer* before,
                   const std::vector<posting_line>* postings = nullptr, const agreed_price& is_agreed = {});
// Then, when they are posted again: the invoices that have billed them take out of the work in progress what
// lies there now, and book it as a cost, and the sale, where the lines say so. They call it what the lines
// do. Name those among the documents that filing changes.
bool renew_billed_costs(int db, const record_buffer* document, const record_buffer* before = nullptr);
std::vector<mlDMA> invoices_billing(const record_buffer* document);
// A customer reads it on his bill: hours that nobody has described are those of their category.
std::string text_of_charge(const record_buffer* document, int line);
// When they are voided or deleted. False after a message: an invoice has billed some of it.
bool may_take_back(const record_buffer* document);

// What the books have in progress for it, and where. 0: nothing, or its document is gone or voided.
struct cost_in_progress {
  amount booked = 0;
  composite_account account = {};
};
cost_in_progress cost_of_charge(int db, const charge_line&);

// Pieces of the item that the invoice has billed, and that the entries which had taken them for the job have
// put back into stock since.
amount put_back(int db, const record_buffer* invoice, mlDMA item);

// Its quantity, cost and text, and what was billed with it: by these a voided invoice finds out whether the
// line is still the one that it had billed. Empty: as above.
std::string look_of_charge(int db, const charge_line&);

// For `kelmar --check`: the faults that it has told
int check_jobs(int db, const std::function<void(const char* fault)>&);

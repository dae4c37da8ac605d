// The lines of a ticket, a stock entry or a purchase alike, and how much of each an invoice has billed. Only
// for the sources of this folder; everybody else reads charges.h.
#pragma once
#include <map>

#include "charges.h"

struct billing_fields {
  charge_kind kind;
  int invoice, sales_account, cost_account;  // values of each line
  int date;                                  // a text of each line
  int text, quantity, cost;                  // with a journal record, `cost` is the line's posting there
  int to_bill, margin;                       // the second tells how that follows from the cost
  int billed_quantity;
  int item, journal;  // values; 0: there is none
  int sign = 1;       // of that posting: a stock entry has credited the stock
  int cost_since = 0;  // a text: what the line's goods have cost more; 0: nobody takes any before they came
};
billing_fields fields_of(const record_buffer* document);

record_ptr journal_of(int db, const record_buffer*, int journal);
amount quantity_charged(const record_buffer*, charge_kind, int line);  // with 4 decimals, as invoices have it

// What the lines of a document are for, and what they cost: the journal record tells it, or what will be
// posted there.
struct charged_lines {
  const record_buffer* document;
  const billing_fields& fields;
  const std::vector<posting_line>* postings;
  const record_buffer* journal;

  mlDMA job(int line) const;
  mlDMA item(int line) const;
  amount cost(int line) const;
  amount quantity(int line) const;
  // A job is charged for hours, and for goods from stock by the piece. What was bought for it, or has no
  // item, is charged by its cost: two halves of a vendor's bill are one piece each.
  bool has_pieces(int line) const;
  amount measure(int line) const;
};

// Hours and goods that were billed may get a line of their own later: some are paid otherwise, or were for
// something else. A job is charged for each hour, each piece of an item, and each cent of a purchase, once.
// So what the billed lines have got from one whose invoice is void, that one is charged for beside its own.
struct charged_goods {
  mlDMA job, item;
  bool goes_back;
  auto operator<=>(const charged_goods&) const = default;
};

constexpr amount most_rounded = 2;  // cents, where a price was divided
constexpr char in_part = '+';  // behind what was billed with a line that had more: another bill has the rest

struct divided_lines {
  const charged_lines& lines;
  const record_buffer* r = lines.document;
  const billing_fields& fields = lines.fields;

  int last() const;
  bool is_known(int line) const;
  bool was_billed_in_part(int line) const;
  amount billed(int line) const;
  charged_goods of(int line) const;
  std::map<int, amount> charged() const;  // of each known line, by an invoice or the next one
};

// Lines of a document that the invoice has billed, in their order.
std::vector<int> lines_billed_by(const record_buffer* document, int invoices, mlDMA invoice);

// Billed lines that are for another job now. The jobs of a bill have the same customer.
struct moved_line {
  mlDMA invoice;
  std::size_t place;  // among the document's lines that this invoice has billed
  int line, former_line;
};
std::vector<moved_line> lines_for_other_jobs(const charged_lines& now, const charged_lines& before);

// Whoever puts the job of a billed line right: the sale and its cost are posted to that, too, unless somebody
// has named another one on the invoice.
bool renew_billed_jobs(const charged_lines& now, const charged_lines& before);

// What the customer was charged for a line is told by its invoice: the line may have changed since, and the
// invoice, too. Each invoice is read once.
struct billed_amounts {
  int db;
  std::map<mlDMA, std::map<mlDMA, std::vector<amount>>> by_invoice = {};  // by document, in its lines' order

  amount of(const record_buffer* document, const job_charge&);

 private:
  std::map<mlDMA, std::vector<amount>>& on(mlDMA invoice);
};

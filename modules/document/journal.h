// The journal record of a document, line by line. `store` fills one and posts it:
//
//   journal_entry entry{.usual = the head's centres and job};
//   const int n = entry.add(entry.completed(account), debit);   n goes into the document's own line
//   occ_put_value(record, 1, 1, post_entry(f, entry, {.name = customer, .day = day, .source = tj::kind::...},
//                                          f.journal.release()));
//
// The lines must add up to 0.
#pragma once
#include <map>

#include "composite_account.h"
#include "document.h"
#include "postings/postings.h"

constexpr int journal_links = 1;  // the field whose values are a document's journal records, or its entry's

struct journal_entry {
  composite_account usual;  // parts that a line's account lacks
  std::vector<posting_line> lines;

  composite_account completed(composite_account) const;  // no part stands behind an empty one
  int add(const composite_account&, amount debit);       // gives the line's number, from 1
  void add_unless_0(mlDMA account, mlDMA centre, amount debit);
};

// Amounts that were posted to no centre, given to those that they belong to. What an account gets with a
// centre it loses without: no balance changes.
struct centre_shares {
  journal_entry& entry;
  std::map<mlDMA, amount> given = {};  // by account

  void give(mlDMA account, mlDMA centre, amount debit);
  void take_from_none();  // at the end
};

// What accounts get that lack a part: that of the document's `head`, or else the company's usual centre. A
// stored document that was posted when the company had none stays without. `previous`: its journal record,
// without accounts as long as a sheet is unfinished; null: the document is new.
composite_account usual_parts(composite_account head, const record_buffer* previous);

// The user's firm shares out what was posted to no department.
bool departments_have_shares();

struct posting_head {
  mlDMA name;
  std::uint16_t kind = 0;  // tj::flags
  std::uint16_t day = 0;
  std::uint16_t source = 0;  // tj::kind
};

// Gives the record's address; 0 after a message when a line lacks its account. `previous` is freed.
mlDMA post_entry(const filing&, journal_entry&, const posting_head&, record_buffer* previous);
mlDMA post_entry(int db, mlDMA document, journal_entry&, const posting_head&, record_buffer* previous);

// A journal record as it was posted, its lines from `first` on.
posting_head head_of_entry(const record_buffer* journal);
std::vector<posting_line> postings_in(const record_buffer* journal, amount first = 1);
bool stands_there(const posting_line&, const posting_line&);  // whatever the amounts are
void sum_up(std::vector<posting_line>&);                      // one for each account, none of 0.00
bool same_lines(const std::vector<posting_line>&, const std::vector<posting_line>&);

// Outside the open period a day is refused with `what`, or asked about with "`what` - `verb` anyway". For a
// document with a journal record of its own that is done already.
bool outside_period(std::uint16_t day);
// On which day it belongs that something posted then has come out differently: on the same one, unless its
// period is over.
std::uint16_t day_of_correction(std::uint16_t posted);
bool keeps_to_period(const document_block&);  // the user has no choice
bool period_allows(const document_block&, const std::string& what, const char* verb, std::uint32_t flags);

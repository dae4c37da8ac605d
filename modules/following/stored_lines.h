// The lines of a stored sale, bill or change of stock, and what each of them has moved.
#pragma once
#include <optional>
#include <set>

#include "found_documents.h"
#include "get/taken_goods.h"
#include "modules/buying/receipts.h"
#include "modules/document/records.h"

struct stored_lines {
  stored_lines(const record_buffer* document, const document_fields&);

  int count() const { return occ_count_values(document, at.item); }
  mlDMA item(int line) const { return occ_value(document, at.item, line); }
  get::marks marks_on(int line) const;
  amount quantity(int line) const;                         // by which the stock has changed
  void add_goods(int line, std::set<mlDMA>& goods) const;  // also the components of kits
  bool has_typed_worth(int line) const;
  bool sells_at_typed_cost(int line) const;
  bool is_credited(int line) const;  // on an invoice that has sold the goods
  bool is_billed(int line) const;    // of a sale: a job was charged with the goods
  bool goes_both_ways(int line) const;

  const record_buffer* document;
  const document_fields& at;
  const column taken, stock_postings;
  column shipped, ordered, kit_codes, prices;  // of a sale
  std::optional<receipt> bill;
};

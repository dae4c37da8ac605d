/*
 * Searches the tables of documents that move goods for those that moved certain items, by the time
 * of their arrival. Each table is read from its newest record on, so a search can stop at the
 * first one that is too old. documents_since also widens the set of items it is given by what
 * moved together with them, and the callers go on with the wider set.
 */
#include "found_documents.h"

#include <algorithm>
#include <cstring>

#include "get/taken_goods.h"
#include "modules/document/lines.h"
#include "modules/document/records.h"
#include "rightskit/rightskit.h"
#include "tables/jn.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "tables/vb.h"

namespace {

// By its lines, or as a component of their kits. Or they had named it by mistake, and the document has
// settled what that has cost.
bool moves_any(const record_buffer* document, const document_fields& at, const std::set<mlDMA>& items) {
  const auto tells_of = [&](int field, mlDMA item) {
    return std::strstr(occ_text(document, field, 0), std::to_string(item).c_str()) != nullptr;
  };
  return std::ranges::any_of(items, [&](mlDMA item) {
    return occ_locate_value(document, at.item, item) || tells_of(at.taken, item) ||
           tells_of(at.settled, item);
  });
}
}

// An entry whose lines all name goods, and that brings some that it hasn't taken out.
static bool turns_goods_into_others(const record_buffer* document) {
  if (!belongs_to(document, T_JN)) return false;
  const column quantities(document, jn::text::quantity), postings(document, jn::text::line_posting);
  std::set<mlDMA> gone, come;
  for (int line = 1; line <= postings.lines(); ++line) {
    const mlDMA item = occ_value(document, jn::value::item, line);
    // A line that posts without naming goods makes it more than an exchange of goods, so its lines
    // don't count as one.
    if (!item && postings.number(line)) return false;
    (quantities.number(line) < 0 ? gone : come).insert(item);
  }
  // Item 7 out and item 9 in turns goods into others. Item 7 out and in again merely carries it.
  return !gone.empty() && std::ranges::any_of(come, [&](mlDMA item) { return !gone.contains(item); });
}

// What has moved in a kit with one of the items, or was made of it, goes back with it.
static void add_what_moved_with(std::set<mlDMA>& items, const record_buffer* document,
                                const document_fields& at) {
  const column taken(document, at.taken);
  const bool moves_as_one = turns_goods_into_others(document);
  // What is found is gathered apart and joined to `items` at the end, so each line is held against
  // the items known before this document.
  std::set<mlDMA> all;
  for (int line = occ_count_values(document, at.item); line; --line) {
    std::set<mlDMA> goods{occ_value(document, at.item, line)};
    for (const get::taken_goods& of : get::removal_in(taken[line])) goods.insert(of.item);
    if (moves_as_one || std::ranges::any_of(goods, [&](mlDMA item) { return items.contains(item); }))
      all.merge(goods);
  }
  items.merge(all);
  // Lines without an item have put 0 among them.
  items.erase(0);
}

// A table has the record first that was made last.
std::vector<found_document> documents_since(int db, amount arrival, std::set<mlDMA>& items) {
  std::vector<found_document> all;
  // One pass may add items that documents already skipped have moved, so it starts over until
  // nothing is added. From item 7, a kit brings in item 8, and the second pass finds what moved
  // just 8. An empty set finds nothing.
  for (std::size_t known = 0; known < items.size();) {
    known = items.size();
    all.clear();
    for (const document_fields& at : goods_movers) {
      const int table = get_global_record()->tables[at.table][db].number;
      for (mlDMA address = table ? mlfirst(db, table) : 0; address; address = mlget(db, address, 1)) {
        current_pws()->raise(flag::reuse_buffer);
        const record_buffer* const document = rcred(db, address);
        const amount arrived = number_in(document, at.arrived);
        // The rest of the table is older still. A document without an arrival says nothing about
        // the order, so it is passed over and doesn't end the search.
        if (arrived && arrived <= arrival) break;
        if (!arrived || !moves_any(document, at, items)) continue;
        add_what_moved_with(items, document, at);
        all.push_back({&at, address, arrived});
      }
    }
  }
  // Each table came in its own order. cost_followers needs one order over all of them, newest
  // first, to take back and move again.
  std::ranges::sort(all, std::greater{}, &found_document::arrival);
  return all;
}

static bool stands(const record_buffer* document) {
  // A document without a journal counts as little as one whose journal is voided, so a set's cost
  // isn't taken from it.
  const record_ptr journal = journal_of(document);
  return journal && !(fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided);
}

bool names_goods(const record_buffer* document, mlDMA item) {
  const document_fields* const at = document ? fields_of(document) : nullptr;
  return at && moves_any(document, *at, {item});
}

found_document last_with(int db, mlDMA item) {
  found_document last{nullptr, 0, 0};
  for (const document_fields& at : goods_movers) {
    const int table = get_global_record()->tables[at.table][db].number;
    for (mlDMA address = table ? mlfirst(db, table) : 0; address; address = mlget(db, address, 1)) {
      current_pws()->raise(flag::reuse_buffer);
      const record_buffer* const document = rcred(db, address);
      const amount arrived = number_in(document, at.arrived);
      // Holds across the tables too: once one has given a document, the next is searched just as
      // long as it could offer a later one.
      if (arrived && arrived <= last.arrival) break;
      const int line = arrived ? occ_locate_value(document, at.item, item) : 0;
      // The set must stand on a line of its own that has really moved something. To be a component
      // of another kit isn't enough.
      if (!line || text_in(document, at.taken, line).empty() || !stands(document)) continue;
      last = {&at, address, arrived};
      break;
    }
  }
  // Address 0 tells that no document has moved it.
  return last;
}

bool is_edited(int db, const found_document& found) {
  return TestLock(db, found.address, 0, nullptr, 0, nullptr);
}

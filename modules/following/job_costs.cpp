/*
 * Brings what jobs were charged for goods taken while the stock was short into line with what
 * those goods have turned out to cost. charge_jobs_anew collects the entries concerned by way of
 * the items on the document, and charge_anew works out for their lines the whole extra cost as of
 * now. What is posted is the difference from the amount already kept in cost_since, so a second
 * run doesn't start from zero. The record is locked once a difference turns up, and the charges
 * are written together after the last line.
 */
#include "job_costs.h"

#include <algorithm>
#include <cstring>
#include <ranges>
#include <tuple>

#include "as_then.h"
#include "get/costing.h"
#include "later_document.h"
#include "modules/document/finding.h"
#include "modules/document/movers.h"
#include "modules/selling/costs_since.h"
#include "tables/inventory.h"
#include "tables/jn.h"
#include "tables/tj.h"
#include "tables/vb.h"

namespace {

// Points into a record that it doesn't own: `before` in charge_anew has to outlive it. Day,
// arrival and line together give its place among those that took the same shortage.
struct short_line {
  const record_buffer* entry;
  std::uint16_t day;
  int line;
};

// What documents after the line have taken of the same shortage.
amount taken_later(const short_line& of, mlDMA item, amount shortage) {
  // The name is a quick filter on the raw text and may also match inside a longer number, so the
  // parsed parts are compared again below.
  const std::string name = std::to_string(shortage);
  const std::tuple own(of.day, arrival_of(of.entry), of.line);
  amount later = 0;
  for_movers_back(of.entry->database, of.day, UINT16_MAX, [&](std::uint16_t day, const record_buffer* other) {
    const document_fields* const at = fields_of(other);
    if (!at || !std::strstr(occ_text(other, at->taken, 0), name.c_str())) return true;  // nearly always
    const column lines(other, at->taken);
    for (int line = lines.lines(); line; --line) {
      // The walk starts on the line's own day, so this drops what came earlier that day, and the
      // line itself.
      if (std::tuple(day, arrival_of(other), line) <= own) continue;
      for (const get::taken_goods& goods : get::removal_in(lines[line]))
        for (const get::stock_entry& part : goods.parts)
          if (goods.item == item && part.number == shortage) later += part.quantity;
    }
    return true;
  });
  return later;
}

// What came first is for those that were short first. `came`: for all of them.
get::value dearer_for(const short_line& of, mlDMA item, const get::stock_entry& part,
                      const get::stock& came) {
  // When the entries cost the same it doesn't matter which of them the others had, so the walk
  // through the documents is spared.
  const bool cost_the_same = std::ranges::all_of(came, [&](auto& e) { return e.cost == came[0].cost; });
  amount later = cost_the_same ? 0 : taken_later(of, item, part.number), missing = part.quantity;
  get::value dearer = 0;
  // From the last entry back, later takers are served first. Say 5 were missing at 10, then 4 came
  // at 12 and 6 at 15, and others took 3 later: of the 6, 3 go to them and 3 are ours (3 * 5 =
  // 15), and the other 2 come from the 4 (2 * 2 = 4), which makes 19.
  for (const get::stock_entry& e : came | std::views::reverse) {
    const amount of_others = std::min(later, e.quantity), own = std::min(missing, e.quantity - of_others);
    later -= of_others;
    missing -= own;
    dearer += get::value{e.cost - part.cost} * own;
  }
  return dearer;
}

// What unit costs couldn't tell of the last goods there were.
amount rest_for(const short_line& of, mlDMA item) {
  const document_fields& at = *fields_of(of.entry);
  amount quantity = 0;
  // One line bears the whole rest, the last to take the item; the others get 0, or the entry would
  // be charged with it several times.
  return last_to_take(of.entry, at.taken, item, quantity) == of.line
             ? rest_settled_for(of.entry, at.settled, item, quantity)
             : 0;
}

bool go_at_average_cost(const document_block& b, const record_buffer* item) {
  // Either the company's rule or the item's own is enough.
  return (costing_rule(b) | get::rules_of(item)) & stock_rule::average_cost;
}

// The line's goods have cost so much more than was booked for them. Nothing: another rule tells what they
// cost, or what it was short of came so long ago that the item doesn't know.
std::optional<amount> dearer_by_now(const document_block& b, const short_line& of, mlDMA item,
                                    const std::string& taken) {
  const record_ptr r = read_of(b.database, T_ITEM, item);
  const get::removal gone = get::removal_in(taken);
  if (!r || get::is_of_set(gone, item) || !sells_at_own_cost(b, item)) return std::nullopt;
  const amount rest = rest_for(of, item);
  if (go_at_average_cost(b, r.get())) return rest;
  get::value more = 0;
  for (const get::taken_goods& goods : gone)
    for (const get::stock_entry& part : goods.parts) {
      if (!get::is_shortage(part)) continue;
      const get::stock came = goods_since(r.get(), part);
      // One shortage that can't be traced gives up the whole line, and what is booked for it
      // stays.
      if (came.empty()) return std::nullopt;
      more += dearer_for(of, item, part, came);
    }
  // Rounded once, after the sum, so that fractions of a cent from several parts add up first.
  return rounded_quotient(more, get::cent) + rest;
}

// What was moved before is put right on its day, while that is open. Else it is that of the bill, unless the
// goods were taken later.
std::uint16_t day_of_charge(int db, const record_buffer* entry, std::uint16_t billed, std::uint16_t taken) {
  const int last = occ_count_values(entry, journal_links);
  const record_ptr before = last > 2 ? read_of(db, T_TJ, occ_value(entry, journal_links, last)) : nullptr;
  return day_of_correction(before ? day_in(before.get(), tj::fixed::date) : std::max(billed, taken));
}

// An entry that fails this is passed over by charge_anew and counts as done, not as a failure.
bool may_be_charged(int db, const found_document& found, const record_buffer* entry) {
  const std::int64_t flags = fixed_int(entry, jn::fixed::flags);
  return flags & jn::flags::for_job && !(flags & jn::flags::voided) && !is_edited(db, found) &&
         bills_may_change(db, entry);
}

// False means that the record couldn't be locked or the charges couldn't be written. An entry with
// nothing to change gives true.
bool charge_anew(const document_block& b, mlDMA address, std::uint16_t billed) {
  const int db = b.database;
  const record_ptr before = read_of(db, T_JN, address);
  const found_document found{fields_of(before.get()), address, 0};
  if (!before || !may_be_charged(db, found, before.get())) return true;
  filing stored = stored_version(b, found);
  const stored_lines lines(before.get(), *found.at);
  line_postings postings(b, stored, lines);
  const get::moved_then then(arrival_of(before.get()));  // by which method the company valued its goods
  const std::uint16_t day = day_in(stored.journal.get(), tj::fixed::date);
  for (int line = 1; line <= lines.count(); ++line) {
    const int taken = postings.to_stock(line);
    if (!taken || !postings.to_others(line) || lines.has_typed_worth(line)) continue;
    const short_line of{.entry = before.get(), .day = day, .line = line};
    // With 300 cents booked and 500 due now, 200 are added; with 100 due, 200 are taken back.
    // Where dearer_by_now has no answer, `had` stands in for it and the difference is 0.
    const amount had = number_in(before.get(), jn::text::cost_since, line),
                 more = dearer_by_now(b, of, lines.item(line), lines.taken[line]).value_or(had) - had;
    journal_entry like_line{.usual = posted_account(stored.journal.get(), taken)};
    like_line.usual.job = 0;
    const auto accounts = accounts_to_settle(b, read_of(db, T_ITEM, lines.item(line)).get(), like_line);
    if (!more || !accounts) continue;
    // Taken at the first line that differs, and kept for those after it. Entries without a
    // difference are neither locked nor written.
    if (!stored.record) stored.record = lock_of(db, T_JN, address);
    if (!stored.record) return false;
    postings.charge_job(line, more, accounts->cost);
  }
  return !stored.record || postings.write_charges(day_of_charge(db, before.get(), billed, day));
}

// What the item was short of, as entries name it that have taken more than there was.
std::vector<std::string> shortages_of(const record_buffer* item) {
  std::vector<std::string> names;
  for (const get::taken_goods& came : get::removal_in(text_in(item, inventory::text::stock_made_up)))
    names.push_back('-' + std::to_string(came.item));
  // An entry numbered 41 that stands at -3 gives the name "-41".
  for (const get::stock_entry& missing : get::stock_of(item))
    if (missing.quantity < 0) names.push_back('-' + std::to_string(missing.number));
  return names;
}

// Those that have taken some of the document's goods for jobs before they were there. When it is put right,
// others may have had that need instead.
std::set<mlDMA> entries_short_of_goods(const filing& f) {
  // `item` is the number of the field that holds the goods, not the address of an item.
  const int db = f.notes.database, item = f.notes.kind->lines.goods[0];
  std::set<mlDMA> goods, entries;
  if (belongs_to(f.record.get(), T_JN) && *occ_text(f.record.get(), jn::text::settled, 0))
    entries.insert(f.address);
  // Both versions count, since goods that were dropped from the document may have filled a
  // shortage too.
  for (const record_buffer* version : {f.old_record.get(), f.record.get()})
    for (int line = occ_count_values(version, item); line; --line)
      add_pieces(db, occ_value(version, item, line), goods);
  for (const mlDMA address : goods) {
    const std::vector<std::string> shortages = shortages_of(read_of(db, T_ITEM, address).get());
    // With an older version the search goes on even if nothing is short now: that version may have
    // filled the shortage, and entries charged for it are known by their own cost_since or settled
    // text.
    if (shortages.empty() && !f.old_record) continue;  // nearly always
    const auto was_short = [&](const record_buffer* entry) {
      const char* const taken = occ_text(entry, jn::text::taken, 0);
      return *occ_text(entry, jn::text::cost_since, 0) || *occ_text(entry, jn::text::settled, 0) ||
             std::ranges::any_of(shortages, [&](auto& name) { return std::strstr(taken, name.c_str()); });
    };
    key_run run(T_JN, jn::index::item, address);
    while (const mlDMA entry = run.next())
      if (was_short(read_of(db, T_JN, entry).get())) entries.insert(entry);
  }
  return entries;
}

}

amount dearer_for_job(const document_block& b, mlDMA item, const std::string& taken) {
  const record_ptr r = read_of(b.database, T_ITEM, item);
  // Sets, goods at average cost and those not sold at their own cost give 0. Unlike dearer_by_now,
  // this leaves out the rest of the last goods.
  const bool is_settled = r && !get::is_of_set(get::removal_in(taken), item) && sells_at_own_cost(b, item) &&
                          !go_at_average_cost(b, r.get());
  return is_settled ? dearer_since(b.database, taken) : 0;
}

bool charge_jobs_anew(const filing& f) {
  // A deleted document has no current record, so its old one tells the day.
  const record_buffer* const document = f.record ? f.record.get() : f.old_record.get();
  const bool only_takes = belongs_to(document, T_INVOICE) && !f.old_record;
  if (only_takes) return true;
  const std::uint16_t day = day_in(journal_of(document).get(), tj::fixed::date);
  // Stops at the first entry that fails; those after it aren't tried.
  return std::ranges::all_of(entries_short_of_goods(f),
                             [&](mlDMA entry) { return charge_anew(f.notes, entry, day); });
}

/*
 * Sums the stock movements up to a day and writes the result as journal entries.
 * carry_stock_forward checks the day and the account, locks the journal's numbers and does the
 * rest inside all_or_nothing: it refuses a day that was carried before, gathers the lines and
 * hands them to write_entry in portions. These steps share `done`, whose `why` tells a refusal
 * from a write that failed.
 */
#include "carried_forward.h"

#include <map>
#include <span>
#include "batchrun/batchrun.h"
#include "bookkit/bookkit.h"
#include "global_record.h"
#include "grkit/packages.h"
#include "lot_entries.h"
#include "moved_after.h"
#include "postings/postings.h"
#include "pws.h"
#include "slotio/items.h"
#include "tables/defaults.h"
#include "tables/seed_entry.h"
#include "tables/tj.h"
#include "tables/variety.h"

namespace {

constexpr std::size_t most_lines = 101;

struct carried_line {
  seed_goods lot, variety;
  mlDMA lot_address, variety_address;
  std::string package;
  amount quantity, worth;
};

// By variety, lot and package, in the order of the varieties' numbers. Stock without a lot counts only where
// there are never lots.
std::vector<carried_line> lines_until(int db, std::uint16_t day) {
  // The number leads the key and so sets the order; the address behind it keeps varieties with the
  // same number apart. The sums are quantity and worth.
  std::map<std::tuple<std::string, mlDMA, mlDMA, std::string>, std::pair<amount, amount>> sums;
  for (const moved_stock& m : stock_moved(0, day)) {
    const seed_goods variety(m.variety, db);
    if (!variety || (!m.lot && !variety.has_class("NSD"))) continue;
    // Only the package is taken from the place, so stock of one lot in several places adds up to
    // one line.
    auto& [quantity, worth] = sums[{variety.number(), m.variety, m.lot, SeparateHowpak(m.place).package}];
    quantity += m.quantity;
    worth += m.worth;
  }
  std::vector<carried_line> lines;
  for (const auto& [key, sum] : sums) {
    const auto& [number, variety, lot, package] = key;
    // Where 500 came in and 500 went out there is nothing to carry.
    if (sum.first) lines.push_back({{lot, db}, {variety, db}, lot, variety, package, sum.first, sum.second});
  }
  return lines;
}

bool is_carried_already(int db, std::uint16_t day) {
  index_cursor by_date(db, tj::table, tj::index::date);
  for (mlDMA at = by_date.is(day).is(tj::kind::entry).first(); at; at = by_date.next()) {
    const record_ptr r(rcred(db, at));
    // write_entry posts with this flag and day, which is how a second run finds the first.
    if (fixed_int(r.get(), tj::fixed::flags) & tj::flags::balance_forward) return true;
  }
  return false;
}

std::string text_of(const carried_line& l) {
  const std::string specie = l.variety.variety_text(variety::text::specie);
  return l.lot_address ? specie + " - " + text_in(l.lot.record(), 1) : specie;
}

// Its lines and their counterpart stand on one account, so that no balance changes.
bool write_entry(int db, const carrying& c, std::span<const carried_line> lines, carried_result& done) {
  using columns = seed_entry::text;
  const global_record& global = *get_global_record();
  const record_ptr entry(rcalc(db, global.tables[T_JN][db].number));
  const std::string number = next_entry_number(db);
  occ_put_text2(entry.get(), columns::number, 1, number.c_str());
  occ_put_text2(entry.get(), columns::kind, 1, entry_of::forward);
  put_fixed_int(entry.get(), seed_entry::fixed::flags, seed_entry::flags::inventory_change);
  // The entry is written twice: now for its address, which the journal record must name, and at
  // the end with its lines and the journal's address. The lock has to last until then.
  current_pws()->raise(flag::keep_locked);
  const mlDMA address = rcwrt(db, entry.get());

  const mlDMA account = company_account(db, defaults::accounts::balance_offset).account;
  std::vector<posting_line> postings;  // behind the entry's kind stand the texts of its lines
  amount sum = 0;
  int n = 0;
  for (const carried_line& l : lines) {
    ++n;
    occ_put_value(entry.get(), seed_entry::value::variety, n, l.variety_address);
    occ_put_value(entry.get(), seed_entry::value::lot, n, l.lot_address);
    put_number_in(entry.get(), columns::quantity, n, l.quantity);
    put_number_in(entry.get(), columns::line_posting, n, n);
    occ_put_text2(entry.get(), columns::unit, n, (l.lot_address ? l.lot : l.variety).unit().c_str());
    occ_put_text2(entry.get(), columns::package, n, l.package.c_str());
    // The first `kind` is the entry's own, so texts stand one further on than their lines. With
    // two lines they are at 2 and 3, the counterpart's posting is 3 and the remark, its text, is
    // at 4.
    occ_put_text2(entry.get(), columns::kind, n + 1, text_of(l).c_str());
    postings.push_back({l.worth, account});
    sum += l.worth;
  }
  occ_put_text2(entry.get(), columns::kind, n + 2, c.remark.c_str());
  put_number_in(entry.get(), columns::line_posting, n + 1, n + 1);
  // Worths of 300 and 200 are met by -500, so the entry comes to zero.
  postings.push_back({-sum, account});
  // Ends the list for tj_create, which gets only a pointer. Nothing may be added after data() is
  // taken.
  postings.push_back({0, end_of_postings});
  const posting_block block{.document = address,
                            .kind = tj::flags::balance_forward,
                            .day = c.day,
                            .source = tj::kind::entry,
                            .lines = postings.data()};
  // Without an address there is no journal record, and the result below is false.
  const mlDMA journal = address ? tj_create(db, global.tables[T_TJ][db].number, &block) : 0;
  occ_put_value(entry.get(), seed_entry::value::journal, 1, journal);
  done.last_number = number;
  return journal && rcwrt(db, entry.get());
}

}

carried_result carry_stock_forward(int db, const carrying& c) {
  if (c.day > today()) return {.why = "This day is still to come."};
  if (!company_account(db, defaults::accounts::balance_offset).account)
    return {.why = "The company's defaults have no account for the offset of balance adjustments"};
  const global_record& global = *get_global_record();
  show_status("Balance forward entries for inventory...");
  const std::uint64_t numbers = chain_key(global.tables[T_JN][db].number);
  carried_result done;
  // Taken before the search for an earlier run, so that two runs at once can't both find none, and
  // held while entry numbers are given out.
  if (!rcdlok(db, numbers)) return {.why = "The journal is busy."};
  const bool written = all_or_nothing(db, [&] {
    done = {};
    if (is_carried_already(db, c.day)) {
      done.why = "Stock was carried forward to this day already.";
      // Set although nothing is written, so that the caller can tell this refusal from others.
      done.is_carried = true;
      return false;
    }
    const std::vector<carried_line> lines = lines_until(db, c.day);
    // 250 lines make entries of 101, 101 and 48. Each has its own counterpart.
    for (std::size_t from = 0; from < lines.size(); from += most_lines) {
      const std::size_t count = std::min(most_lines, lines.size() - from);
      if (!write_entry(db, c, {lines.data() + from, count}, done)) return false;
      ++done.entries;
    }
    done.lines = static_cast<int>(lines.size());
    // Without any stock no entry is written, and that is a success too.
    return done.is_carried = true;
  });
  rcdunlok(db, numbers);
  show_status("");
  // A failed write leaves `why` empty. Then a fresh result is returned, as `done` may still count
  // entries that weren't kept.
  if (written || !done.why.empty()) return done;
  return {.why = "Nothing was carried forward."};
}

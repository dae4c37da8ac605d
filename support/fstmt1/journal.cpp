/*
 * Walks the journal by its date index and turns records into ledger entries. read_days finds the
 * first day, reads record by record through read_entry and hands over what isn't voided, while
 * journal_progress tells it whether to go on. One entry is filled again for each record, so a
 * callback must copy what it wants to keep.
 */
#include "journal.h"
#include "batchrun/batchrun.h"
#include "bookkit/company.h"
#include "keyin/keyin.h"
#include "platform/threads.h"
#include "pws.h"
#include "slotio/columns.h"
#include "tables/tj.h"

void read_entry(const record_buffer* r, ledger_entry& e) {
  constexpr int most = 256, columns = 5;
  static_assert(tj::value::centre_4 == tj::value::account + 4);
  e.address = head_of(r)->address;
  e.document = occ_value(r, tj::value::document, 1);
  e.day = static_cast<std::uint16_t>(fixed_int(r, tj::fixed::date));
  e.kind = static_cast<std::uint16_t>(fixed_int(r, tj::fixed::kind));
  e.flags = static_cast<std::uint16_t>(fixed_int(r, tj::fixed::flags));
  e.postings.clear();
  // The amounts set the number of postings; an empty one ends the list.
  for (const char* text = occ_text(r, tj::text::amount, 1); text && text_length(text); text = list_next(text))
    e.postings.push_back({text_to_int64(text)});
  std::uint64_t some[most];
  std::vector<std::uint64_t> more(e.postings.size() > most ? e.postings.size() : 0);
  std::uint64_t* const values = more.empty() ? some : more.data();
  for (int column = 0; column < columns; ++column) {
    // Column 0 is the account, 1 to 4 are the centres, which the assertion above keeps adjacent.
    // Postings beyond `count` keep 0.
    const int count =
        occ_copy_values(r, tj::value::account + column, values, static_cast<int>(e.postings.size()));
    // The lowest bit isn't part of the address: 7 becomes 6.
    for (int n = 0; n < count; ++n)
      (column ? e.postings[n].centres[column - 1] : e.postings[n].account) = values[n] & ~std::uint64_t{1};
  }
}

bool journal_progress::goes_on() {
  constexpr int between_looks = 64;
  constexpr std::uint32_t between_words_ms = 250;
  // Only each 64th call looks at the clock and the keyboard. Once stopped, it stays so.
  if (++read % between_looks || stopped) return !stopped;
  // Unsigned, so the difference holds when the clock wraps: 5 - 4294967290 is 11.
  if (const std::uint32_t now = clock_ms(); !silent && now - shown_at > between_words_ms) {
    shown_at = now;
    show_status((std::to_string(read) + " documents read. Esc stops.").c_str());
  }
  return !(stopped = ctrlc());
}

static int day_in_key(const std::uint8_t* key) {
  std::uint16_t day;
  std::memcpy(&day, key, sizeof day);
  return day;
}

bool read_days(int db, int first, int last, journal_progress& progress,
               const std::function<bool(const ledger_entry&)>& each) {
  const company_index by_date(db, T_TJ, tj::table, tj::index::date);
  if (!by_date.handle || first > last) return true;
  PWS* const task = current_pws();
  ledger_entry entry;
  std::uint8_t key[most_key_bytes + 8] = {};
  put_key_number(key, by_date.handle, 1, first);
  // The key carries the position from step to step and must not be changed in the loop.
  for (mlDMA at = ixstep(db, by_date.handle, key, 0); at && day_in_key(key) <= last;
       at = ixstep(db, by_date.handle, key, 1)) {
    if (!progress.goes_on()) return false;
    task->raise(flag::reuse_buffer);
    const record_buffer* const r = rcred(db, at);
    if (!r) continue;
    read_entry(r, entry);
    // An end that `each` asks for still gives true, unlike a stop by the user.
    if (!(entry.flags & tj::flags::voided) && !each(entry)) break;
  }
  return true;
}

// The day comes from the key alone, without reading the record, so voided documents count here
// too.
static int edge_day(int db, int direction) {
  const company_index by_date(db, T_TJ, tj::table, tj::index::date);
  std::uint8_t key[most_key_bytes + 8] = {};
  return by_date.handle && ixstep(db, by_date.handle, key, direction) ? day_in_key(key) : 0;
}
int first_day_of(int db) { return edge_day(db, 1); }
int last_day_of(int db) { return edge_day(db, -1); }

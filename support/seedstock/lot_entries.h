// What changes a lot without a document of its own: a count, or a cost that was corrected. Each is an entry
// in the journal's table, with one line and its own journal record. Nobody edits them; another one corrects
// them.
//
//   rcdlok(db, chain_key(entries))                       numbers are given out under the lock of that table
//   post_lot_entry(db, {.kind = entry_of::count, .day = day, ...});
#pragma once
#include <functional>
#include <optional>
#include <set>
#include "composite_account.h"
#include "grkit/lot_moves.h"

namespace entry_of {
constexpr char count[] = "COUNT", cost[] = "COST", forward[] = "FORWARD";
// Texts of a cost that somebody has told, more or less than the documents had it, and of what it has changed
// by when they were corrected. Of what the seed that was sold has cost beside that.
constexpr char told_more[] = "Told more", told_less[] = "Told less", kept[] = "Kept", sold[] = "Sold";
}

struct known_to_count {  // see counted.h
  amount moved;
  bool whole_day;
};
struct lot_entry {
  const char* kind;
  std::uint16_t day;
  lot_move moved;  // its cents are posted to the lot's inventory account
  composite_account against;
  const char* told = "";  // the line's text
  amount cost = 0;        // that was told
  std::optional<known_to_count> known = {};
};
// Inside a change that holds the lock of their table, since numbers are given out under that.
bool post_lot_entry(int db, const lot_entry&);
bool posting_lot_entries(int db, const std::function<bool()>& change);  // such a one

// What somebody has told that a lot costs holds for the documents as they are by now (following.h). Inside
// the change that files one of them, when its lots have been moved: its record still tells the last version.
enum class moved_by { purchase, sheet, sale };
struct refiled_moves {
  moved_by kind;
  mlDMA document, journal;                   // 0: a new one
  // `before`: the last version, also a voided one. `standing`: what of that had moved until now.
  const std::vector<lot_move>&before, &standing, &now;
  std::uint16_t day;
  std::uint16_t moved_on = 0;  // the seed, when that was another day
  bool is_blend = false;       // a sheet that sees to the tests of its lots itself
};
bool explain_corrections(int db, const refiled_moves&);
// What others have taken from a wrong place was taken from the right one (places.cpp). explain_corrections
// does so.
bool follow_place(int db, mlDMA lot, const refiled_moves&);
void tell_of_counts(int db, const refiled_moves&);  // that know of them already. explain_corrections does so
// Inside a change that files, voids or un-voids a document: tells of which lots others, or a corrected sale
// itself, have taken seed that has cost something else by now. `tells_late`: also of seed that was sold
// before it came.
void tell_of_followers(int db, const refiled_moves&, bool tells_late = false);

composite_account company_account(int db, int place);
// Of what seed costs more or less than it should. None: it costs what is paid.
composite_account standard_cost_account(int db);
composite_account variance_account(int db);  // the same, else that of what is sold

// The next number of the journal's series that no entry has. Callers hold the lock of its table.
std::string next_entry_number(int db);

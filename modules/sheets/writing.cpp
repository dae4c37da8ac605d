// Sheets that other documents write, without a screen.
#include "alerts/alerts.h"
#include "modules/document/document.h"
#include "postings/postings.h"
#include "seriesdefs/seriesdefs.h"
#include "sheets.h"
#include "tables/seed_entry.h"

using text = process::text;

namespace {

constexpr std::pair of_sheets{"process", "pn"};
// Tried from left to right by number_sheet, and the first series with a setting that yields a free
// number wins. The receiver series is kept for sheets with the receiver flag.
constexpr std::pair<const char*, const char*> series[] = {
    {"receiver", "pn"}, of_sheets, {"ic", "no"}, {"jn", "no"}};

// Free for the sheet and for its entry.
std::string free_number(const std::string& first) {
  // Each table in turn pushes the number on until both agree. If 100 is proposed, sheets are free
  // from 103 and entries from 105, the search starts again at 105 and ends once neither table
  // moves it.
  for (std::string number = first;;) {
    const std::string of_sheet = first_free_number(T_PROCESS, number),
                      of_both = first_free_number(T_JN, of_sheet);
    if (of_both == of_sheet) return of_both;
    number = of_both;
  }
}

bool number_sheet(int db, record_buffer* sheet) {
  const bool is_receiver = fixed_int(sheet, process::fixed::flags) & process::flags::receiver;
  const char* const station = get_global_record()->station_code;
  const auto take = [&](const char* module, const char* key, const std::string& next) {
    const std::string number = free_number(next);
    if (number.empty()) return false;
    occ_put_text2(sheet, text::number, 1, number.c_str());
    // The series hears of the number really taken, which may lie beyond the one it proposed.
    series_filed(db, module, key, 0, station, number.c_str());
    return true;
  };
  for (const auto& [module, key] : series) {
    char next[100] = "";
    // The address comparison picks out the receiver row. It works because the loop binds by
    // reference: with a copy it would never match, and every sheet could draw on the receiver
    // series.
    if ((&module == &series[0].first && !is_receiver) ||
        !get_module_setting(db, module, key, 0, station, next))
      continue;
    if (take(module, key, next)) return true;
  }
  const auto& [module, key] = of_sheets;  // a new company's first one
  if (take(module, key, number_unseen(db, module, key, station))) return true;
  show_alert(alert::plain, "Process number error");
  return false;
}

// Both records must have been written once already, since the sheet stores the address of its
// entry. Posting comes first, then the entry, then the sheet; a failure at any step gives 0.
mlDMA post_and_write(sheet_posting p, record_ptr& sheet, record_ptr& entry) {
  p.now = sheet.get();
  p.entry = entry.get();
  const std::string number = text_in(p.now, text::number);
  occ_put_text2(p.entry, seed_entry::text::number, 1, number.c_str());
  occ_put_value(p.now, process::value::entry, 1, head_of(p.entry)->address);
  return post_sheet(p) && rcwrtd(p.db, entry) ? rcwrtd(p.db, sheet) : 0;
}

record_buffer* new_record(int db, table_slot table) {
  return rcalc(db, get_global_record()->tables[table][db].number);
}

// The first time. It is written once more when it has been posted.
mlDMA write_locked(int db, const record_ptr& r) {
  current_pws()->raise(flag::keep_locked);
  return rcwrt(db, r.get());
}

bool delete_later_charges(int db, const record_buffer* entry, int from) {
  // Backwards from the last journal row; the first failed deletion ends it, and the caller gives
  // up the whole transaction.
  for (int n = occ_count_values(entry, seed_entry::value::journal); n >= from; --n)
    if (record_ptr r = lock_of(db, T_TJ, occ_value(entry, seed_entry::value::journal, n));
        r && !tj_delete(db, r.release()))
      return false;
  return true;
}

}

mlDMA write_sheet(int db, const record_buffer* filled, mlDMA name, const source_answers* contract_answers) {
  mlDMA written = 0;
  const bool done = all_or_nothing(db, [&] {
    // Held from the choice of the number until both records are written, so that no one else takes
    // it in between.
    const table_lock entries(db, T_JN), sheets(db, T_PROCESS);
    record_ptr sheet(new_record(db, T_PROCESS)), entry(new_record(db, T_JN));
    if (!entries.held || !sheets.held || !sheet || !entry) return false;
    rccpy(filled, sheet.get());
    // Must follow the copy, which brings the receiver flag and would overwrite a number set
    // earlier.
    if (!number_sheet(db, sheet.get())) return false;
    occ_put_text2(entry.get(), seed_entry::text::number, 1, occ_text(sheet.get(), text::number, 1));
    const mlDMA address = write_locked(db, sheet);
    if (!address || !write_locked(db, entry)) return false;
    return (written = post_and_write({.db = db,
                                      .address = address,
                                      .name = name,
                                      .contract_answers = contract_answers,
                                      .is_part = true},
                                     sheet, entry)) != 0;
  });
  // An address set inside counts only if the transaction as a whole succeeded.
  return done ? written : 0;
}

bool delete_sheet(int db, mlDMA address) {
  constexpr bool is_part = true;
  return all_or_nothing(db, [&] {
    record_ptr sheet = lock_of(db, T_PROCESS, address);
    if (!sheet || !unpost_sheet(db, address, sheet.get(), is_part)) return false;
    // The sheet holds the only link used here to its entry, so it is deleted last. A sheet without
    // an entry is simply deleted.
    record_ptr entry = lock_of(db, T_JN, occ_value(sheet.get(), process::value::entry, 1));
    if (entry && (!delete_later_charges(db, entry.get(), 1) || !rcdel(db, entry))) return false;
    return rcdel(db, sheet);
  });
}

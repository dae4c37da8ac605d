/*
 * Keeps a note in the company's database for each card payment, from before the terminal is asked
 * until the invoice is filed. note_card_payment writes it, note_card_approval adds what the
 * terminal answered, and close_card_payment closes it if the invoice has the same reference. The
 * lock on a note is the sign that somebody works on it: stray_card_payments gathers the open notes
 * whose lock is free, for a user to dismiss or for check_card_payments to report.
 */
#include "open_payments.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "pws.h"
#include "record/keeping.h"
#include "slotio/items.h"
#include "tables/card_payment.h"
#include "textops/textops.h"

using text = card_payment::text;
using fixed = card_payment::fixed;
static global_record& global = *get_global_record();

namespace {

// The caller's record has the whole number until the terminal has answered.
void put_card(record_buffer* note, const card_txn& t) {
  char number[sizeof t.card_number];
  // Masking changes the text in place, so it is done on a copy.
  text_copy_max(number, t.card_number, sizeof number - 1);
  occ_put_text(note, text::card, 1, mask_card_number(number, sizeof number - 1));
}

bool is_open(const record_buffer* note) {
  return note && !(fixed_int(note, fixed::flags) & card_payment::flags::closed);
}

bool write_closed(int db, record_ptr note) {
  put_fixed_int(note.get(), fixed::flags, card_payment::flags::closed);
  return rcwrtd(db, note);
}

std::string description_of(const record_buffer* note) {
  // An empty field drops out together with the words before it, so a note without a card number
  // shows no ", card ".
  const auto told = [note](const char* before, int field) {
    const std::string value = text_in(note, field);
    return value.empty() ? "" : before + value;
  };
  char day[12], when[40];
  date_day_to_mmddyyyy(static_cast<std::uint16_t>(fixed_int(note, fixed::day)), day);
  const auto minutes = static_cast<int>(fixed_int(note, fixed::time));
  // The day comes as eight digits, cut here into two, two and four. The time is in minutes since
  // midnight: 845 gives 14:05.
  std::snprintf(when, sizeof when, "%.2s/%.2s/%.4s %02d:%02d", day, day + 2, day + 4, minutes / 60,
                minutes % 60);
  const std::string approval = told("approved as ", text::reference);
  return text_in(note, text::kind) + told(" $", text::amount) + told(", card ", text::card) + ", " +
         (approval.empty() ? "answer unknown" : approval) + " (" + when + told(", sale ", text::invoice) +
         told(", ", text::user) + told(" at ", text::station) + ")";
}

}

record_ptr note_card_payment(int db, const card_txn& t) {
  const int table = dadfil(db, card_payment::table);
  // Without the table there is no note, and the null returned forbids the payment.
  record_ptr note(table ? rcalc(db, table) : nullptr);
  if (!note) return note;
  const std::pair<int, const char*> texts[] = {{text::kind, t.type},
                                               {text::amount, t.amount},
                                               {text::invoice, t.invoice},
                                               {text::user, global.user_name},
                                               {text::station, global.station_code}};
  for (const auto& [field, value] : texts) occ_put_text(note.get(), field, 1, value);
  put_card(note.get(), t);
  put_fixed_int(note.get(), fixed::day, today());
  put_fixed_int(note.get(), fixed::time, time_of_day());
  // The terminal may charge the card only when a power cut can't take the note any more.
  if (!rcwrt(db, note.get()) || !keep_changes()) note.reset();
  return note;
}

void note_card_approval(int db, record_buffer* note, const card_txn& t) {
  // The amount is written again, as the terminal may have changed it. The note stays open until
  // its invoice is filed.
  occ_put_text(note, text::amount, 1, t.amount);
  occ_put_text(note, text::reference, 1, t.reference);
  put_card(note, t);
  rcwrt(db, note);
}

bool close_card_payment(int db, mlDMA address, const std::string& reference) {
  // Address 0 means that no payment was noted, so there is nothing to close and nothing has
  // failed.
  if (!address) return true;
  record_ptr note(rcredl(db, address));
  // Another reference also gives true and leaves the note as it is. False means that the note
  // couldn't be read or written.
  return note && (text_in(note.get(), text::reference) != reference || write_closed(db, std::move(note)));
}

// Other stations write and delete notes meanwhile: one counts as it is once its lock is seen to be free.
std::vector<stray_payment> stray_card_payments(int db) {
  const flag_scope quiet(current_pws(), flag::quiet);
  std::vector<stray_payment> strays;
  for_each_record(db, card_payment::table, [&](const record_buffer* seen) {
    const mlDMA address = head_of(seen)->address;
    if (!is_open(seen) || TestLock(db, address, 0, nullptr, 0, nullptr)) return;
    // Read again, because its station may have closed or deleted the note between the scan and the
    // test of the lock. is_open takes a missing note as not open.
    const record_ptr note(rcredf(db, address, head_of(seen)->file));
    if (is_open(note.get()))
      strays.push_back({address, text_in(note.get(), text::station), description_of(note.get())});
  });
  // The notes found last come first.
  std::ranges::reverse(strays);
  return strays;
}

bool dismiss_card_payment(int db, mlDMA address) {
  record_ptr note(rcredlf(db, address, dadfil(db, card_payment::table)));
  if (!note) return false;
  // The name goes into the record before write_closed, so one write stores both it and the flag.
  occ_put_text(note.get(), text::closed_by, 1, global.user_name);
  return write_closed(db, std::move(note));
}

int check_card_payments(int db, const tell_fault& tell) {
  const std::vector<stray_payment> strays = stray_card_payments(db);
  for (const stray_payment& stray : strays)
    tell(("A card payment has no invoice: " + stray.description + ". The till asks about it.").c_str());
  return static_cast<int>(strays.size());
}

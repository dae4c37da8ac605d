// From the copy of the screen to the invoice's record, and back.
#include "storing.h"

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "cardpay/open_payments.h"
#include "modules/document/payments.h"
#include "modules/seed_sales/seed_units.h"
#include "tables/cr.h"
#include "tables/process.h"
#include "tables/tj.h"

using text = seed_invoice::text;
using value = seed_invoice::value;
using fixed = seed_invoice::fixed;

// What others ask of a record -------------------------------------------------------------------------------

std::uint32_t letters_of(const record_buffer* invoice) {
  // Two stored fields make up one set of flags: the second is moved up by 16 bits, so a 1 in it
  // counts as 65536. The shift binds tighter than the bar before it.
  return static_cast<std::uint32_t>(fixed_int(invoice, fixed::flags) | fixed_int(invoice, fixed::more_flags)
                                                                           << 16);
}

// A blank quantity has two meanings. If something was ordered, nothing has gone yet: ordered 5 and
// shipped blank give 0. If neither was typed, the line counts as one piece, such as a charge with
// just a price.
amount shipped_quantity(const record_buffer* invoice, int line) {
  const std::string shipped = text_in(invoice, text::shipped, line);
  if (!shipped.empty()) return quantity_of(shipped.c_str());
  return text_in(invoice, text::ordered, line).empty() ? quantity_one : 0;
}

// The last entry speaks for all, as follow_charges writes the same sheet to each line that bills
// cleaning.
mlDMA sheet_of_charges(const record_buffer* invoice) {
  return occ_value(invoice, value::cleaned, occ_count_values(invoice, value::cleaned));
}

// Entries are kept by line, so there are gaps where seed or other charges stand. The line numbers
// come in rising order, which follow_charges needs to pair them with the charges.
std::vector<int> lines_of_cleaning(const record_buffer* invoice) {
  std::vector<int> lines;
  for (int n = 1; n <= occ_count_values(invoice, value::cleaned); ++n)
    if (occ_value(invoice, value::cleaned, n)) lines.push_back(n);
  return lines;
}

// The address alone isn't enough: free_charges blanks the mark but leaves the address, so a charge
// that was given back still names this invoice.
std::vector<int> charges_billed(const record_buffer* sheet, mlDMA invoice) {
  std::vector<int> charges;
  for (int n = 1; n <= occ_count_values(sheet, process::value::charge_invoice); ++n)
    if (occ_value(sheet, process::value::charge_invoice, n) == invoice &&
        !text_in(sheet, process::text::billed, n).empty())
      charges.push_back(n);
  return charges;
}

// One that doesn't count in the books (code 7) has a journal record that never does.
bool stored_version_stands(const filing& f) {
  // Without a journal record, or when voided, there is nothing to take back. For an invoice that
  // is not posted, the void flag of its journal record says nothing and isn't asked for.
  const std::uint32_t letters = letters_of(f.old_record.get());
  const record_ptr journal = journal_of(f.old_record.get());
  if (!journal || letters & invoice_flag::voided) return false;
  return letters & invoice_flag::not_posted ||
         !(fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided);
}

namespace {

// Lines -----------------------------------------------------------------------------------------------------

void store_lines(const filing& f) {
  const invoice_block& m = invoice_of(f.notes);
  record_buffer *invoice = f.record.get(), *screen = f.screen.get();
  // A line may consist of a description, a price or a quantity alone, so the longest of these
  // columns tells how many there are. The numbers given here are needed later: charge_numbered
  // finds the lines of cleaning by them.
  const int lines =
      std::max({occ_count_values(invoice, value::variety), occ_count(invoice, text::description),
                occ_count(invoice, text::ordered), occ_count(invoice, text::unit_price)});
  number_lines(invoice, text::line_number, lines);
  store_packing(screen, m.at.package, m.at.location, invoice, text::package);
  store_seed_counts(invoice, text::seed_count);
  // Ordered but with nothing shipped is written out as "0", so that the record doesn't depend on
  // how a blank is read. Lines where neither was typed stay blank.
  for (int line = 1; line <= lines; ++line)
    if (text_in(invoice, text::shipped, line).empty() && !text_in(invoice, text::ordered, line).empty())
      occ_put_text2(invoice, text::shipped, line, "0");
  store_bulk(f.old_record.get(), invoice, of_invoices);
}

// Converted one by one, the parts may miss their sum by a cent: what is owed or paid follows the lines.
void settle_rounding(const filing& f) {
  const invoice_block& m = invoice_of(f.notes);
  record_buffer* const screen = f.screen.get();
  const field owed = m.own.on_account.in(screen), cash = m.own.cash.in(screen), paid = m.own.paid.in(screen);
  // This is the sum of the lines and the tax, less discounts, less what is owed and paid in cash.
  // Lines of 3333 and 3334 with tax of 100 make 6767; if 6766 is owed, 1 is missing.
  amount missing = m.at.tax.in(screen).number() - discounts_of(m, screen) - owed.number() - cash.number();
  for (const column amounts(screen, m.at.amount); const std::string& worth : amounts.texts)
    missing += text_to_int64(worth.c_str());
  // The difference goes to the amount owed, or to the cash if nothing is owed. What is paid
  // contains the cash, so it is worked out again after that.
  const field rounded = owed.number() ? owed : cash;
  rounded.put_number(rounded.number() + missing);
  paid.put_number(cash.number() + m.prior_paid);
}

// The head --------------------------------------------------------------------------------------------------

void store_head(const filing& f) {
  const invoice_block& m = invoice_of(f.notes);
  record_buffer *invoice = f.record.get(), *screen = f.screen.get();
  // Each centre keeps its own place, counted from 1 in the record and from 0 on the screen. A
  // blank one is skipped and doesn't move the next one up.
  for (int n = 0; n < composite_account::parts - 1; ++n)
    if (const mlDMA centre = m.own.centres.behind(n).in(screen).link())
      occ_put_value(invoice, value::centres, n + 1, centre);
  // The record holds the rate in coarser steps than the screen, so it is divided and rounded.
  // Digits beyond the stored ones are lost when the invoice is opened again.
  put_fixed_int(invoice, fixed::tax_rate,
                rounded_quotient(m.at.tax_rate.in(screen).number(), per_stored_rate));
  put_fixed_int(invoice, fixed::time, time_of_day());
  occ_put_text(invoice, text::tax_name, 0, m.tax_name);
  // The number is masked in a copy and that goes into the record in place of what was typed. An
  // invoice without a card number is left as it is.
  char card[100];
  if (*text_copy_max(card, occ_text(invoice, text::card_number, 1), sizeof card - 1))
    occ_put_text(invoice, text::card_number, 0, mask_card_number(card, sizeof card - 1));
}

// Whoever is billed now hasn't paid what another customer has. A receipt that no longer pays it is forgotten.
amount settle_receipts(const filing& f) {
  record_buffer* const invoice = f.record.get();
  // The former customer is read from the journal record of the stored version, the new one from
  // the screen. Payments are released if the two differ, and the sum goes back to the caller, who
  // takes it off what is paid.
  const mlDMA customer = invoice_of(f.notes).at.customer.in(f.screen.get()).link(),
              before = occ_value(journal_of(f.old_record.get()).get(), tj::value::name, 1);
  amount released = 0;
  if (f.old_record && before != customer) released = release_payments(f);
  // Counted down, because deleting an entry moves up those behind it.
  for (int n = occ_count_values(invoice, value::receipts); n; --n) {
    const record_ptr receipt = read_of(f.notes.database, T_CR, occ_value(invoice, value::receipts, n));
    if (!receipt || !occ_locate_value(receipt.get(), cr::value::paid, f.address))
      occ_delete_value(invoice, value::receipts, n);
  }
  return released;
}

// Also a credit, which is below 0.
bool is_paid_up(amount total, amount paid) {
  // A credit of -50 is paid up at -50 but not at 0, so the comparison turns round below 0. A total
  // of 0 is paid up as long as nothing was paid.
  return total > 0 ? paid >= total : total < 0 ? paid <= total : !paid;
}

std::uint32_t store_flags_and_payment(const filing& f) {
  // These flags follow from the state of the invoice and not from what is typed, so they are
  // cleared first and set again below where they hold. Voided isn't set again: what is filed here
  // stands.
  constexpr std::uint32_t told_here =
      invoice_flag::voided | invoice_flag::paid_up | invoice_flag::refiled | invoice_flag::backordered;
  const invoice_block& m = invoice_of(f.notes);
  record_buffer* const screen = f.screen.get();
  std::uint32_t letters = typed_letters(m, screen) & ~told_here;
  // On the screen for memos, one that has no letter of a memo yet becomes a credit memo.
  if (m.only_memos && !(letters & invoice_flag::memo)) letters |= invoice_flag::credit_memo;
  const amount total = m.own.on_account.in(screen).number() + m.own.cash.in(screen).number();
  amount paid = m.own.paid.in(screen).number() - settle_receipts(f);
  // The amount on account is below 0 for a credit and is handed over with its sign turned: -80
  // gives a credit of 80. One that is not posted has no credit to give.
  store_credits(f,
                {.customer = m.at.customer.in(screen).link(),
                 .is_memo = (letters & invoice_flag::memo) != 0,
                 .is_credit = (letters & invoice_flag::credit_memo) != 0,
                 .named = m.at.credited.in(screen).link(),
                 .credit = letters & invoice_flag::not_posted ? 0 : -m.own.on_account.in(screen).number()},
                paid);
  if (paid) put_fixed_int(f.record.get(), fixed::paid, paid);
  const bool gives_back = letters & invoice_flag::memo && total <= 0;  // nobody is asked for money
  if (gives_back || is_paid_up(total, paid)) letters |= invoice_flag::paid_up;
  if (f.refiling() && !f.unvoiding) letters |= invoice_flag::refiled;
  if (leaves_a_rest(f.record.get(), text::ordered, text::shipped)) letters |= invoice_flag::backordered;
  if (m.at_till) letters |= invoice_flag::at_till;
  store_flags(f, letters);
  return letters;
}

// The sheet that it bills -----------------------------------------------------------------------------------

// Its own mark has been taken back by now: what is billed still, another invoice has billed meanwhile.
bool mark_sheet(const filing& f, const record_buffer* invoice, bool billed) {
  // An invoice without a sheet has nothing to mark, which counts as success. The sheet is locked
  // from the check to the writing, so that two invoices can't both find it unbilled.
  record_ptr sheet = lock_of(f.notes.database, T_PROCESS, occ_value(invoice, value::sheet, 1));
  if (!sheet) return true;
  if (billed && fixed_int(sheet.get(), process::fixed::flags) & process::flags::billed_up) {
    show_alert(alert::refusal, "Process is billed already");
    return false;
  }
  put_flags(sheet.get(), process::fixed::flags, process::flags::billed_up, billed);
  return rcwrtd(f.notes.database, sheet);
}

// Cleaning charges that it bills are free for another invoice while it is voided.
bool free_charges(const filing& f) {
  // Blanks the mark but keeps the address of the invoice at the charge. By that address
  // take_charges_again finds the same charge when the invoice comes back.
  record_ptr sheet = lock_of(f.notes.database, T_PROCESS, sheet_of_charges(f.old_record.get()));
  if (!sheet) return true;
  for (int n = occ_count_values(sheet.get(), process::value::charge_invoice); n; --n)
    if (occ_value(sheet.get(), process::value::charge_invoice, n) == f.address)
      occ_put_text2(sheet.get(), process::text::billed, n, "");
  return rcwrtd(f.notes.database, sheet);
}

// The invoice was corrected, or the sheet while that was voided.
void show_as_billed(const filing& f, int line, record_buffer* sheet, int charge) {
  const amount sum = invoice_of(f.notes).at.amount.in(f.screen.get()).number(line);
  // An unchanged sum ends it here, and the weight and unit on the sheet are then left alone even
  // if the line has others.
  if (number_in(sheet, process::text::charge, charge) == sum) return;
  put_number_in(sheet, process::text::charge, charge, sum);
  if (text_in(sheet, process::text::charge_weight, charge).empty()) return;
  const record_buffer* const invoice = f.record.get();
  // Quantities are counted in parts of quantity_one, and the division drops any fraction: 2.5
  // becomes 2.
  const amount weight = column(invoice, text::shipped).quantity(line) / quantity_one;
  put_number_in(sheet, process::text::charge_weight, charge, weight);
  occ_put_text2(sheet, process::text::cm, charge, text_in(invoice, text::unit, line).c_str());
}

// 0: it was deleted. Seed that has its number now was typed in its place.
int charge_numbered(const record_buffer* invoice, const std::string& number) {
  int line = occ_count(invoice, text::line_number);
  while (line &&
         (text_in(invoice, text::line_number, line) != number || occ_value(invoice, value::variety, line)))
    --line;
  return line;
}

// Lines that bill cleaning may have been put right, moved or deleted. The sheet tells what is charged by now,
// and a charge whose line has gone may be billed again.
bool follow_charges(const filing& f) {
  const record_buffer* const stored = f.old_record.get();
  record_buffer* const invoice = f.record.get();
  record_ptr sheet = lock_of(f.notes.database, T_PROCESS, sheet_of_charges(stored));
  if (!sheet) return true;
  // Both lists run in rising order, and the nth charge is taken to belong to the nth line of the
  // stored version. The line numbers of that version then lead to where each line stands now.
  const std::vector<int> charges = charges_billed(sheet.get(), f.address), lines = lines_of_cleaning(stored);
  // The entries are kept by line and the lines may have moved, so all are removed before they are
  // written at their new places.
  while (const int last = occ_count_values(invoice, value::cleaned))
    occ_delete_value(invoice, value::cleaned, last);
  for (std::size_t n = 0; n < lines.size(); ++n) {
    const int line = charge_numbered(invoice, text_in(stored, text::line_number, lines[n]));
    if (line) occ_put_value(invoice, value::cleaned, line, head_of(sheet.get())->address);
    // With three lines but two charges still marked, nobody can tell which belongs to which. The
    // lines keep their link to the sheet, but its charges aren't touched.
    if (charges.size() != lines.size()) continue;  // somebody has marked one as not billed
    if (line)
      show_as_billed(f, line, sheet.get(), charges[n]);
    else
      occ_put_text2(sheet.get(), process::text::billed, charges[n], "");
  }
  return rcwrtd(f.notes.database, sheet);
}

// Coming back, it must find each of them free: the one that it had, or another of the same name.
bool take_charges_again(const filing& f) {
  const record_buffer* const invoice = f.record.get();
  record_ptr sheet = lock_of(f.notes.database, T_PROCESS, sheet_of_charges(invoice));
  if (!sheet) return true;
  // Looks from the last charge back and gives 0 if none fits. A charge with a mark is passed over,
  // including one taken for an earlier line in the loop below, so two lines of the same name get
  // two charges.
  const auto find_free = [&](const std::function<bool(int)>& serves) {
    int n = occ_count(sheet.get(), process::text::charge_name);
    while (n && (!text_in(sheet.get(), process::text::billed, n).empty() || !serves(n))) --n;
    return n;
  };
  for (int line = occ_count_values(invoice, value::cleaned); line; --line) {
    if (!occ_value(invoice, value::cleaned, line)) continue;
    // The charge that still has the address of this invoice comes first; one with the same name
    // will do if that has been billed elsewhere.
    int n = find_free(
        [&](int at) { return occ_value(sheet.get(), process::value::charge_invoice, at) == f.address; });
    if (!n)
      n = find_free([&](int at) {
        return text_in(sheet.get(), process::text::charge_name, at) ==
               text_in(invoice, text::description, line);
      });
    // Leaves before the sheet is written, so charges marked for other lines in this loop aren't
    // kept on file.
    if (!n) {
      show_alert(alert::plain, "Process is billed already");
      return false;
    }
    occ_put_text2(sheet.get(), process::text::billed, n, "B");
    occ_put_value(sheet.get(), process::value::charge_invoice, n, f.address);
    show_as_billed(f, line, sheet.get(), n);
  }
  return rcwrtd(f.notes.database, sheet);
}

}

// Tells store_currency whether the totals are still those on file. Both the whole amount and what
// is paid must agree, as a payment can change without the total.
static bool has_stored_totals(const filing& f) {
  const invoice_block& m = invoice_of(f.notes);
  record_buffer* const screen = f.screen.get();
  return m.own.cash.in(screen).number() + m.own.on_account.in(screen).number() ==
             posted_total(f.old_record.get(), f.journal.get()) &&
         m.own.paid.in(screen).number() == fixed_int(f.old_record.get(), fixed::paid);
}

// In the invoice's currency, as store_currency keeps the lines.
static void store_foreign_discounts(const filing& f) {
  const invoice_block& m = invoice_of(f.notes);
  record_buffer* const invoice = f.record.get();
  if (text_in(invoice, text::currency).empty()) return;
  // Discounts typed in the foreign currency are added up as they are, with no conversion that
  // could shift them.
  if (f.typed) {
    put_number_in(invoice, text::foreign_discount, 1, discounts_of(m, f.typed.get()));
    return;
  }
  // If the home sum is the posted one, the stored foreign figure is kept, as converting back could
  // miss it by a cent. Otherwise it is divided by the rate: at half of rate_one, 1000 becomes
  // 2000. The rate is taken as at least 1, so the divisor is never 0.
  const amount home = discounts_of(m, f.screen.get()), rate = number_in(invoice, text::exchange_rate);
  if (home == posted_amount(f.old_record.get(), f.journal.get(), text::discount_posting))
    occ_put_text2(invoice, text::foreign_discount, 1, occ_text(f.old_record.get(), text::foreign_discount, 1));
  else
    put_number_in(invoice, text::foreign_discount, 1, rounded_product(home, rate_one, std::max<amount>(rate, 1)));
}

// The screen is put right first, then the record is filled from it, and then orders, goods, books
// and sheet follow. store_lines has to number the lines before follow_charges looks for them, and
// the flags must be known before anything is shipped, moved or posted.
bool store_invoice(filing& f) {
  const invoice_block& m = invoice_of(f.notes);
  if (f.unvoiding) {
    go_where_sold(f);
    take_from_present_place(f.screen.get(), m.at.location, m.at.lot(), m.at.shipped);
  }
  // The amounts must be back in home currency before settle_rounding compares them, and the record
  // takes its currency figures after that.
  if (f.foreign) {
    give_back_at_home(f, takes_discounts(m), m.with_vat);
    column(f.screen.get(), m.at.told_discount).put_into(f.record.get(), text::told_discount);
    settle_rounding(f);
  }
  store_lines(f);
  store_currency(f, figures_of(m), m.in_stored_currency, has_stored_totals(f));
  store_foreign_discounts(f);
  store_head(f);
  const std::uint32_t letters = store_flags_and_payment(f);
  // The first step that fails ends the chain and the result is false, so the card payment is
  // closed last, when all the others have succeeded. mark_sheet counts on unpost_invoice having
  // cleared the mark of the stored version; otherwise it would refuse the invoice's own sheet.
  return receive_missing(f) && ship_orders(f, letters) && move_goods(f, letters) &&
         post_invoice(f, letters) && mark_sheet(f, f.record.get(), true) &&
         (f.unvoiding ? take_charges_again(f) : follow_charges(f)) &&
         close_card_payment(f.notes.database, invoice_of(f.notes).card_note,
                            text_in(f.record.get(), text::card_reference));
}

// What an invoice that is filed again has moved and shipped is compared with its new version.
bool unpost_invoice(filing& f, undo why) {
  // Done for each kind of undoing, also before filing again, since mark_sheet refuses a sheet that
  // is still marked when the new version is stored.
  if (stored_version_stands(f) && !mark_sheet(f, f.old_record.get(), false)) return false;
  if (why == undo::void_it) note_where_sold(f);
  take_credits_back(f, why);
  // Charges, orders and goods stay as they are when filing again: follow_charges, ship_orders and
  // move_goods start from the stored version. What follows here is for an invoice that is voided
  // or removed.
  if (why == undo::refile) return true;
  if (stored_version_stands(f) && !free_charges(f)) return false;
  if (stored_version_stands(f) && (!return_to_orders(f) || !return_goods(f) || !return_receipt(f)))
    return false;
  // A voided invoice keeps its payments and may come back with them; one that is removed lets them
  // go.
  if (why == undo::remove) release_payments(f);
  return true;
}

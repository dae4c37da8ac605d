// Cleaning charges become a sales invoice: the ticked ones, each once.
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "grcond.h"
#include "modules/document/journal.h"
#include "modules/selling/bills.h"
#include "modules/selling/selling.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/defaults.h"
#include "tables/seed_customer.h"
#include "tables/seed_invoice.h"
#include "tables/tj.h"

using text = seed_invoice::text;
using value = seed_invoice::value;

namespace {

// The two marks share one field. A tick is the user's choice for the next invoice, while the
// billed mark is stored by `bill` and keeps the line out of later ones.
constexpr char ticked[] = "X", billed[] = "B";

// Gives the line numbers in rising order, which is also the order of the lines on the invoice.
// Billed lines carry the other mark and so are left out.
std::vector<int> ticked_lines(const sheet_block& m) {
  std::vector<int> lines;
  for (int n = 1; n <= m.charge.billed.lines(); ++n)
    if (m.charge.billed.text(n) == ticked) lines.push_back(n);
  return lines;
}

void tick_all(const sheet_block& m) {
  const bool on = !m.charge.all_billed.empty();
  // Billed lines stay untouched both ways. Ticking passes over charges of zero, but unticking
  // clears them too. With sums of 50, 0 and 20, the last one billed, only the first gets a tick.
  for (int n = m.charge.sum.lines(); n; --n)
    if (m.charge.billed.text(n) != billed && (!on || m.charge.sum.number(n)))
      m.charge.billed.put(on ? ticked : "", n);
}

// While an invoice stood its charges stayed as they were billed, whatever was corrected. Now it is voided,
// and they may be for a weight that the sheet doesn't have any more.
bool still_weighs_that(const sheet_block& m) {
  for (const int n : ticked_lines(m)) {
    // A ticked line whose mark has no link gives 0 and passes without a question, and so does one
    // for which the sheet has no weight now. If 1,000 was charged and the sheet now has 950, the
    // user is asked, and a single no ends the billing.
    const amount now = m.charge.billed.link(n) ? weight_to_charge(m, n) : 0;
    if (now && now != m.charge.weight.number(n) &&
        !ask_yes_no(message::plain,
                    (with_backslashes(m.charge.name.text(n)) + " is charged for " + m.charge.weight.text(n) +
                     ", but the sheet has " + std::to_string(now) + ".\xFEInvoice it anyway")
                        .c_str()))
      return false;
  }
  return true;
}

// Plain refusals come before the questions, so nobody is asked about a sheet that can't be billed
// anyway.
bool may_bill(const sheet_block& m) {
  const auto refuse_with = [](const char* why) {
    show_alert(alert::plain, why);
    return false;
  };
  const auto flags = fixed_int(m.working_record, process::fixed::flags);
  if (flags & process::flags::unfinished) return refuse_with("Process must be completed before invoicing");
  // `bill` works on the stored sheet, so what is on the screen must have been stored first.
  if (!m.working_record || m.changed || flags & process::flags::voided)
    return refuse_with("Save any changes to the Process before invoicing");
  if (!m.at.name.link()) return refuse_with("Customer is required");
  if (flags & process::flags::grower_charged && m.charge.total.number() &&
      !ask_yes_no(message::plain,
                  "The growers have been charged for this process.\xFE"
                  "Invoice it, too"))
    return false;
  // The questions are asked in turn, and the first no skips the rest. The period is looked at only
  // when today lies outside it.
  return (!ticked_lines(m).empty() ||
          ask_yes_no(message::caution, "You haven't selected anything to bill. Continue anyway")) &&
         still_weighs_that(m) &&
         (!outside_period(today()) ||
          period_allows(m, "Document date is outside current period", "file", alert::plain));
}

// The invoice -----------------------------------------------------------------------------------------------

struct new_invoice {
  // `m` must stay ahead of `customer`, whose initialiser reads it, because members are initialised
  // in the order of their declaration. The record `r` is only borrowed, and the caller keeps it
  // alive and writes it.
  const sheet_block& m;
  record_buffer* r;
  record_ptr customer = customer_record(read_of(m.database, T_NAME, m.at.name.link()).get());
  journal_entry journal = {};
  amount total = 0;

  void take_charge(int charge, int line);
  void put_terms() const;
  composite_account receivable() const;
};

// `charge` is the line on the sheet and `line` the one on the invoice, and the two seldom agree.
void new_invoice::take_charge(int charge, int line) {
  const charge_fields& c = m.charge;
  // A charge without a weight is sold as one unit. 50.00 for 1,000 units gives a price of 0.05
  // each, and without a weight it is one unit at 50.00.
  const amount sum = c.sum.number(charge), weight = c.weight.number(charge), units = weight ? weight : 1;
  for (const int field : {text::ordered, text::shipped})
    occ_put_text2(r, field, line, std::to_string(units).c_str());
  occ_put_text2(r, text::unit, line, c.unit.text(charge).c_str());
  occ_put_text2(r, text::description, line, c.name.text(charge).c_str());
  put_number_in(r, text::unit_price, line, rounded_product(sum, quantity_one / money_one, units));
  composite_account a = c.account.account(charge);
  // The charge's own account goes first, and the company's sales account is the fallback. The sum
  // is posted as a negative amount, against the positive receivable that write_invoice adds at the
  // end.
  if (!a.account) a = company_account(m, defaults::accounts::sales);
  put_number_in(r, text::sales_posting, line, journal.add(journal.completed(a), -sum));
  occ_put_value(r, value::cleaned, line, m.doc_address);
  total += sum;
}

// With the day on which it is due.
void new_invoice::put_terms() const {
  // This code in the customer's status makes `may_charge` false when his terms are chosen.
  constexpr char no_charges[] = "3";
  const bool may_charge =
      !list_shares_item(occ_text(customer.get(), seed_customer::text::status_codes, 1), no_charges);
  const std::string terms = terms_of_bill(m, customer.get(), may_charge);
  occ_put_text2(r, text::terms, 1, terms.c_str());
  terms_block block = {};
  char words[200], due[12];
  terms_text(0, terms.c_str(), &block, words, sizeof words);
  // `due` goes in as today's date, and due_date turns it into the day of payment in the same
  // buffer. The block must have been filled from the terms before.
  date_day_to_mmddyyyy(today(), due);
  due_date(&block, due);
  put_fixed_int(r, seed_invoice::fixed::du, date_text_to_day(due));
}

// The customer's own account goes before the company's receivables.
composite_account new_invoice::receivable() const {
  const composite_account own = account_in(customer.get(), seed_customer::value::account);
  return journal.completed(own.account ? own : company_account(m, defaults::accounts::receivable));
}

// Call it with the table of invoices locked, or two users could find the same number free. It
// gives an empty text when no number is free, and the number isn't reported to the series here.
std::string next_invoice_number(int db) {
  const std::string next = number_unseen(db, "", "nv", get_global_record()->station_code);
  const std::string number = first_free_number(T_SEED_INVOICE, next);
  if (!number.empty() && number != next)
    show_alert(alert::plain,
               ("Document number " + next + " has been used.\rAssigning " + number + " instead.").c_str());
  return number;
}

mlDMA write_invoice(const sheet_block& m, const std::vector<int>& charges) {
  const int db = m.database;
  // Held until the function returns, so the number found stays free until the invoice has been
  // written with it. Without the lock there is no record and no number, and the result is 0.
  const table_lock numbering(db, T_SEED_INVOICE);
  record_ptr r(numbering.held ? rcalc(db, get_global_record()->tables[T_SEED_INVOICE][db].number) : nullptr);
  const std::string number = r ? next_invoice_number(db) : "";
  if (number.empty()) return 0;
  occ_put_text2(r.get(), text::number, 1, number.c_str());
  current_pws()->raise(flag::keep_locked);  // it is written once more with its lines
  // The first writing gives the address that the journal entry must refer to. The lines and the
  // journal follow with the second one.
  const mlDMA address = rcwrt(db, r.get());
  new_invoice invoice{m, r.get()};
  const mlDMA centre = get_global_record()->default_centre;
  invoice.journal.usual.centres[0] = centre;
  if (centre) occ_put_value(r.get(), value::centres, 1, centre);
  invoice.put_terms();
  occ_put_text2(
      r.get(), text::description, 1,
      ("Charges from Process Number: " + m.at.number.text() + ", " + m.at.description.text()).c_str());
  int line = 1;
  for (const int charge : charges) invoice.take_charge(charge, ++line);
  for (int n = line; n; --n) put_number_in(r.get(), text::line_number, n, n);
  // Charges that come to zero, or no charges, leave nothing for the customer to owe, so no
  // receivable is posted.
  if (invoice.total)
    put_number_in(r.get(), text::account_posting, 1,
                  invoice.journal.add(invoice.receivable(), invoice.total));
  const mlDMA journal = post_entry(db, address, invoice.journal,
                                   {.name = m.at.name.link(),
                                    .kind = tj::flags::normal,
                                    .day = today(),
                                    .source = tj::kind::sales_invoice},
                                   nullptr);
  // The 0 reaches `bill`, which then reports failure to all_or_nothing. The series is told of the
  // number only after this test.
  if (!address || !journal) return 0;
  occ_put_value(r.get(), value::journal, 1, journal);
  series_filed(db, "", "nv", 0, get_global_record()->station_code, number.c_str());
  return rcwrtd(db, r);
}

// What another user has billed or changed since the sheet came onto the screen isn't billed.
bool is_as_shown(const sheet_block& m, const record_buffer* sheet) {
  // Both sides are stored records. The ticks on the screen would make a comparison with it fail.
  // Comparing the flags also catches a sheet that was voided or reopened meanwhile.
  const auto is_same = [&](int field) {
    return !text_compare(occ_text(sheet, field, 0), occ_text(m.working_record, field, 0));
  };
  using shown = process::text;
  return is_same(shown::billed) && is_same(shown::charge) && is_same(shown::charge_name) &&
         fixed_int(sheet, process::fixed::flags) == fixed_int(m.working_record, process::fixed::flags);
}

bool bill(const sheet_block& m, const std::vector<int>& charges, mlDMA& invoice) {
  // Locked before it is compared, so nobody can change the sheet between the comparison and the
  // marks.
  record_ptr sheet = lock_of(m.database, T_PROCESS, m.doc_address);
  if (!sheet) return false;
  if (!is_as_shown(m, sheet.get())) {
    show_alert(alert::plain, "Another user has changed this process. Look at it again before you bill it.");
    return false;
  }
  invoice = write_invoice(m, charges);
  // The marks and the link to the invoice go into the locked record in memory. It is written only
  // if there is an invoice, so a failed one leaves the stored sheet unmarked.
  for (const int n : charges) {
    occ_put_text2(sheet.get(), process::text::billed, n, billed);
    occ_put_value(sheet.get(), process::value::charge_invoice, n, invoice);
  }
  return invoice && rcwrtd(m.database, sheet);
}

}

// Ticking is no change of the sheet: only taking back a mark is, since that is stored.
int bill_field() {
  sheet_block& m = current_sheet();
  const int line = current_pws()->curline;
  if (!m.screen) return 0;
  // The tick for all lines is dealt with first, because it belongs to no single line.
  if (m.charge.all_billed.is_current()) {
    tick_all(m);
    redisplay();
    return 0;
  }
  // The text from before the entry tells whether the line was billed, as the user has already
  // typed over it. The mark goes only after a yes and if document_edited allows the change. After
  // a no it is put back.
  if (!text_compare(current_pws()->before_text, billed)) {
    const bool frees = ask_yes_no(message::caution, "This line has already been billed. Mark it un-billed");
    if (frees && document_edited(m)) m.charge.billed.put("", line);
    if (!frees) m.charge.billed.put(billed, line);
  } else if (!m.at.name.link() && !m.charge.billed.empty(line)) {
    show_alert(alert::plain, "This process must have a customer before billing");
    m.charge.billed.put("", line);
  }
  return 0;
}

int bill_charges() {
  sheet_block& m = current_sheet();
  if (!m.screen || !m.charge.billed || !user_has_right(area::sales, right_to::sales_invoices, may::file) ||
      !may_bill(m))
    return 0;
  // The ticks are collected before the sheet is shown again, which replaces what is on the screen.
  const std::vector<int> charges = ticked_lines(m);
  mlDMA invoice = 0;
  // The invoice, its journal and the marks on the sheet stand or fall together. `invoice` is
  // filled in by `bill` and means something only when this gives true.
  const bool done = all_or_nothing(m.database, [&] { return bill(m, charges, invoice); });
  if (!done) show_alert(alert::plain, "Nothing was changed.");
  // Shown again after a failure too, so the screen has the stored state, with any changes by
  // others.
  show_document(m, m.doc_address);
  if (!done) return 0;
  // Must be set before the screen is opened, which is to start with this invoice.
  current_pws()->handover = invoice;
  screen(opened::by_name, 1, 0, "NV");
  return 0;
}

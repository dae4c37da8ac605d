// The invoice of the lines that are ticked on the billing page.
//
//   credit   sales               what each line is billed with
//   debit    cost of sales       what it has cost
//   credit   work in progress    the same, on the account that its document has debited
//   debit    receivables         the sum
//
// An amount that was typed is what the customer owes: a line of its own makes up the difference. Questions
// come first, and the whole is one change. In it the charges are read again, so that of two stations which
// bill the same line only one succeeds.
#include <cmath>
#include <optional>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "job.h"
#include "key_codes.h"
#include "levycalc/levycalc.h"
#include "modules/document/journal.h"
#include "modules/document/typed.h"
#include "modules/selling/bills.h"
#include "modules/selling/credits.h"
#include "modules/selling/selling.h"
#include "rightskit/rightskit.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/ar.h"
#include "tables/defaults.h"
#include "tables/nv.h"
#include "tables/tj.h"

// The padding is trimmed off so that the amount can stand in the middle of a sentence, as it does
// in the question of ask_amount.
std::string in_dollars(amount cents) { return get::trimmed(get::pictured("$$###,###,###,###^##", cents)); }

namespace {

// Counts the job's texts and the line for a typed amount as well as the charges. The message in
// accepted spells the number out, so both have to change together.
constexpr std::size_t most_invoice_lines = 500;

// Passes from the questions to the change. The lines are a copy taken before the first question,
// and charges_stand compares them with what is on file when the invoice is written.
struct job_invoice {
  const job_block& b;
  std::vector<bill_line> lines;
  std::uint16_t day = today();  // the screen may have been open since yesterday
  // Empty means that nothing was typed, which is not the same as a typed 0. With 50000 selected, a
  // typed 0 makes a difference line of -50000 and a receivable of 0.
  std::optional<amount> typed = std::nullopt;
  // Set by write as soon as the invoice has its record. The journal, the billed charges and the
  // job's list of invoices all refer to it.
  mlDMA address = 0;
  const char* refused = nullptr;  // why nothing was written

  // In cents. The question shows this sum and add_lines takes the difference from it, so both must
  // come from the same lines.
  amount sum() const {
    amount all = 0;
    for (const bill_line& line : lines) all += line.charge.to_bill;
    return all;
  }
};

// Questions -------------------------------------------------------------------------------------------------

// False: the user has quit.
bool ask_amount(job_invoice& i) {
  // All three are in cents, and one that is zero is left out of the question.
  const amount estimate = i.b.at.estimate.number(), contract = i.b.at.contract.number(), selected = i.sum();
  std::string question;
  const auto add = [&](const std::string& text) { question += (question.empty() ? "" : ", ") + text; };
  if (estimate) add("Estimate: " + in_dollars(estimate));
  if (contract) add("{{c=ired}}Contract: " + in_dollars(contract) + "{{c=}}");
  if (selected) add("Selected for this billing: " + in_dollars(selected));
  if (!question.empty()) question += "\r\r";
  question += "[Q]uit, Enter new billing amount or [Enter] without changing";
  char answer[40] = "";
  // The permitted characters have no minus sign, so a credit can't be typed here.
  const bool answered = ask_text(message::plain, question.c_str(), 10, 20, answer, "Qq0123456789.", 20);
  // Esc leaves the answer empty, just as a plain Enter does. Without this test, quitting would go
  // on and bill the selected sum.
  if (current_pws()->reqevent == field_event::esc && !answered) return false;
  if (*answer == 'Q' || *answer == 'q') return false;
  // The text is scaled before it is read as a whole number, so cents are never held as a fraction:
  // "150.25" becomes 15025. An empty answer leaves typed unset.
  if (*answer) i.typed = text_to_int64(num_text_scale_up(answer, money_decimals, sizeof answer - 1));
  return true;
}

// They would count as billed. An agreed amount pays for them, too.
bool may_bill_unpriced(const job_invoice& i) {
  // The question names the first such line as an example. It is looked at only after the end of
  // the list has been ruled out.
  const auto found =
      std::ranges::find_if(i.lines, [](const bill_line& line) { return !line.charge.is_priced; });
  return i.typed || found == i.lines.end() ||
         ask_yes_no(message::caution,
                    ("Some lines have no price, such as " + found->text + " of " + found->document +
                     ".\rType it on that document, under \"To bill\".\rBill them for nothing")
                        .c_str());
}

bool accepted(job_invoice& i) {
  // Terms, receivable account and tax place are all found through the customer, so nothing can go
  // on without one.
  if (!i.b.at.owner.link()) {
    show_alert(alert::plain, "Customer is required");
    return false;
  }
  // An empty selection is allowed because an amount may still be typed. The invoice then has the
  // job's texts and one line for that amount.
  if (i.lines.empty() &&
      !ask_yes_no(message::caution, "You haven't selected anything to bill. Continue anyway"))
    return false;
  if (!ask_amount(i) || !may_bill_unpriced(i)) return false;
  // One for the line with the job number, and the rest for the description, as add_texts writes
  // them.
  const std::size_t texts = 1 + static_cast<std::size_t>(i.b.at.description.lines());
  // A typed amount counts as one line more. With 480 charges and a description of 18 lines that
  // makes 480 + 19 + 1 = 500, which still passes.
  if (i.lines.size() + texts + i.typed.has_value() > most_invoice_lines) {
    show_alert(alert::plain, "Invoice can't have more than 500 lines");
    return false;
  }
  if (outside_period(i.day) &&
      !period_allows(i.b, "Document date is outside current period", "file", alert::plain))
    return false;
  // The change writes to the job and to the documents that are charged, so none of them may be
  // open for editing elsewhere.
  const auto is_edited = [&](mlDMA document) { return is_edited_elsewhere(i.b.database, document); };
  return !is_edited(i.b.doc_address) && std::ranges::none_of(i.lines, [&](const bill_line& line) {
    return is_edited(line.charge.document);
  });
}

// The change ------------------------------------------------------------------------------------------------

bool refuse(job_invoice& i, const char* why) {
  // Just the pointer is kept until make_invoice shows it, after the change has been given up. Pass
  // a text that lives that long, such as a literal.
  i.refused = why;
  return false;
}

// Reads the job's charges afresh and finds each line by document and line number. A line that is
// gone fails just as a changed one does; an empty selection stands.
bool charges_stand(const job_invoice& i) {
  std::map<charge_key, job_charge> now;
  read_bill(i.b, [&](const charging_document& d, mlDMA) {
    for (const job_charge& line : d.lines) now[{line.document, line.line}] = line;
  });
  return std::ranges::all_of(i.lines, [&](const bill_line& line) {
    const auto found = now.find({line.charge.document, line.charge.line});
    return found != now.end() && found->second == line.charge;
  });
}

// Collected in memory while the lines are made. The same line number in each column belongs to one
// line of the invoice, and the texts tell which number is next.
struct invoice_columns {
  column quantities, texts, prices, taxable, typed, sales, costs, stock, source_lines;

  void add(const std::string& text) { texts.put(texts.lines() + 1, text); }
  void put_into(record_buffer* r) const {
    // The quantities go to two fields, since what is ordered on this invoice also counts as
    // shipped.
    const std::pair<const column*, int> all[] = {
        {&quantities, nv::text::ordered},  {&quantities, nv::text::shipped},
        {&texts, nv::text::description},   {&prices, nv::text::unit_price},
        {&taxable, nv::text::taxable},     {&typed, nv::text::lines_typed},
        {&sales, nv::text::sales_posting}, {&costs, nv::text::cost_posting},
        {&stock, nv::text::stock_posting}, {&source_lines, nv::text::billed_line}};
    for (const auto& [from, to] : all) from->put_into(r, to);
  }
};

// Makes the postings and the invoice's columns side by side. The number that add gives for a
// posting is stored on the line it belongs to.
struct entry : journal_entry {
  const job_invoice& i;
  invoice_columns& to;

  composite_account account(mlDMA own, int usual, mlDMA job) const {
    composite_account a = company_account(i.b, usual);
    // Replaces the whole composite, so centres that came with the company's account don't stay
    // with another one. The job's own centres are laid over either.
    if (own) a = {own};
    a.job = job;
    for (int n = 0; n < 4; ++n)
      if (const mlDMA centre = i.b.at.centres.behind(n).link()) a.centres[n] = centre;
    return a;
  }
  // In cents and decimal quantities: the price is what they give, cut to its decimals.
  int add_sale(const std::string& text, amount quantity, amount sold, mlDMA own_account, mlDMA job) {
    const int line = to.texts.lines() + 1;
    // The price is divided by this, so a missing quantity counts as one.
    const amount count = quantity ? quantity : quantity_one;
    // The next line number is taken from the texts, so a sale without a text leaves a blank there.
    to.texts.put(line, text.empty() ? " " : text);
    to.quantities.put(line, quantity_text(count));
    // For 100.00 and a quantity of 3 the price is a rounded third. The posting below takes the
    // 100.00 itself, so the rounding never reaches the books.
    to.prices.put_number(line, rounded_product(sold * price_units_in_cent, quantity_one, count));
    to.taxable.put(line, "N");
    to.typed.put(line, marks_of("TX", "N"));  // also for another account or customer
    // Credits are negative. share_receivable later finds the sale through the posting number
    // stored here.
    to.sales.put_number(line, add(account(own_account, defaults::accounts::sales, job), -sold));
    return line;
  }
  // Debits the cost and credits the work in progress with the same amount, so the pair adds up to
  // zero: 8000 booked gives 8000 and -8000. Without a booked cost or an account in progress, the
  // line has neither posting.
  void add_cost(const bill_line& from, int line) {
    const job_charge& charge = from.charge;
    const composite_account in_progress = account_in_progress(i.b.database, from.kind, charge);
    if (!charge.booked || !in_progress.account) return;
    to.costs.put_number(
        line, add(account(charge.cost_account, defaults::accounts::cost_of_sales, from.job), charge.booked));
    to.stock.put_number(line, add(in_progress, -charge.booked));
  }
};

// Runs before add_lines, so these texts stand above the charges. The number of lines must agree
// with what accepted has counted.
void add_texts(const job_invoice& i, invoice_columns& to) {
  const job_fields& at = i.b.at;
  const std::string title = at.title.text();
  to.add("Job Number: " + at.number.text() + (title.empty() ? "" : ", " + title));
  for (int line = 1; line <= at.description.lines(); ++line) {
    const std::string text = at.description.text(line);
    to.add(text.empty() ? " " : text);
  }
}

// Gives what the customer owes.
amount add_lines(const job_invoice& i, record_buffer* invoice, entry& e) {
  mlDMA first_account = 0;
  for (const bill_line& line : i.lines) {
    const job_charge& charge = line.charge;
    // The charged quantity goes before the one on the document. If both are zero, add_sale counts
    // one.
    const int n = e.add_sale(line.text, charge.charged ? charge.charged : charge.quantity, charge.to_bill,
                             charge.sales_account, line.job);
    e.add_cost(line, n);
    // Together with the document stored at the same place n, this names the charge that the line
    // bills.
    e.to.source_lines.put_number(n, charge.line);
    occ_put_value(invoice, nv::value::billed, n, charge.document);
    if (&line == &i.lines.front()) first_account = charge.sales_account;
  }
  const amount selected = i.sum(), owed = i.typed.value_or(selected);
  // With 120000 selected and 100000 typed, the extra line is -20000 and the sales add up to the
  // 100000 owed. It goes to the first line's sales account, or to the usual one if that has none.
  if (owed != selected)
    e.add_sale("Contract amount", quantity_one, owed - selected, first_account, i.b.doc_address);
  return owed;
}

// Each department is owed what it has sold, so that it balances by itself.
void share_receivable(entry& e, const composite_account& receivable) {
  // A receivable that already has a department is not divided.
  if (receivable.centres[0] || !departments_have_shares()) return;
  // Sales are negative postings, so subtracting them gives what is owed: -3000 and -2000 in two
  // departments become 3000 and 2000. Posting numbers start at 1 and the entry's lines at 0; a
  // line of mere text has no number and is passed over.
  std::map<mlDMA, amount> sold;
  for (int line = e.to.sales.lines(); line; --line)
    if (const auto posting = static_cast<std::size_t>(e.to.sales.number(line)))
      sold[e.lines[posting - 1].part[0]] -= e.lines[posting - 1].amount;
  // What was sold without a department gets no share.
  sold.erase(0);
  centre_shares shares{e};
  for (const auto& [centre, owed] : sold) shares.give(receivable.account, centre, owed);
  shares.take_from_none();
}

record_ptr customer_of(const job_invoice& i) {
  return customer_record(read_of(i.b.database, T_NAME, i.b.at.owner.link()).get());
}

composite_account receivable_for(const job_invoice& i) {
  const record_ptr customer = customer_of(i);
  // With an account of his own, the customer's centre is used too, and those of the job are not
  // put over it.
  const mlDMA own = occ_value(customer.get(), ar::value::account, 1);
  return own ? composite_account{own, {occ_value(customer.get(), ar::value::first_centre, 2)}}
             : company_account(i.b, defaults::accounts::receivable);
}

// No line is taxed, but the sale belongs to the place where it was made, as any other does. Gives the account
// of that place's tax.
composite_account put_tax_place(const job_invoice& i, record_buffer* invoice) {
  composite_account account;
  char place[10] = "";
  // The place is read from the invoice, so put_conditions has to have run before. The call also
  // fills in the account and the name of the place.
  const double rate =
      sales_tax_rate(i.b.database, i.b.at.owner.link(), occ_value(invoice, nv::value::ship_to, 1), i.day,
                     &account, nullptr, place, sizeof place - 1);
  put_fixed_int(invoice, nv::fixed::tax_rate,
                rounded_quotient(std::llround(rate * rate_one), per_stored_rate));
  occ_put_text(invoice, nv::text::tax_name, 0, place);
  return account.account ? account : company_account(i.b, defaults::accounts::sales_tax);
}

// What the customer brings to any sale. The job may say itself where things go.
void put_conditions(const job_invoice& i, record_buffer* invoice) {
  const record_ptr customer = customer_of(i);
  const mlDMA salesman = occ_value(customer.get(), ar::value::salesman, 1), site = i.b.at.ship_to.link();
  // The flag forbids charges, hence the negation.
  const bool may_charge = !(fixed_int(customer.get(), ar::fixed::status) & ar::status::no_charges);
  occ_put_text(invoice, nv::text::terms, 0, terms_of_bill(i.b, customer.get(), may_charge).c_str());
  occ_put_value(invoice, nv::value::salesman, 1, salesman);
  occ_put_value(invoice, nv::value::ship_to, 1,
                site ? site : occ_value(customer.get(), ar::value::ship_to, 1));
}

// Under the lock of the invoices' table: the next number that is free.
std::string take_number(const job_invoice& i) {
  const char* station = get_global_record()->station_code;
  const std::string next = number_unseen(i.b.database, "nv", "nv", station);
  // May differ from the proposed number if that is taken already. The user is told, and the series
  // continues from the one really used.
  const std::string number = first_free_number(T_INVOICE, next);
  if (number.empty()) return "";
  if (number != next)
    show_alert(alert::plain,
               ("Document number " + next + " has been used.\rAssigning " + number + " instead.").c_str());
  series_filed(i.b.database, "nv", "nv", 0, station, number.c_str());
  return number;
}

bool list_on_job(const job_invoice& i) {
  // If the job can't be locked, the result is false and the whole change is given up.
  record_ptr job = lock_of(i.b.database, T_JOB, i.b.doc_address);
  return job && add_link(job.get(), job::value::invoices, i.address) && rcwrtd(i.b.database, job);
}

bool write(job_invoice& i) {
  const int db = i.b.database;
  // Held until the function returns. The charges are checked under it, so a second station that
  // bills the same lines waits and then finds them changed.
  const table_lock numbering(db, T_INVOICE);
  i.refused = nullptr;
  if (!numbering.held) return false;
  if (!charges_stand(i))
    return refuse(i, "These lines have been billed or changed by another user. Nothing was billed.");
  const std::string number = take_number(i);
  if (number.empty()) return refuse(i, "The sales invoices have no next number");
  record_ptr invoice(rcalc(db, get_global_record()->tables[T_INVOICE][db].number));
  occ_put_text(invoice.get(), nv::text::number, 0, number.c_str());
  put_conditions(i, invoice.get());
  occ_put_value(invoice.get(), nv::value::job, 1, i.b.doc_address);
  // The first writing gives the address that the journal entry needs. Lines and posting numbers
  // follow with the second one at the end.
  i.address = rcwrt(db, invoice.get());
  if (!i.address) return false;

  invoice_columns columns;
  add_texts(i, columns);
  entry e{{}, i, columns};
  // The sales add up to -owed and each cost pair to zero, so the receivable of owed below balances
  // the entry.
  const amount owed = add_lines(i, invoice.get(), e);
  // Has to follow add_lines, since the columns are in memory until now.
  columns.put_into(invoice.get());
  // Posted with zero, so that the invoice names the tax account although nothing is taxed.
  if (const composite_account tax = put_tax_place(i, invoice.get()); tax.account)
    put_number_in(invoice.get(), nv::text::tax_posting, 1, e.add(tax, 0));
  const composite_account receivable = receivable_for(i);
  put_number_in(invoice.get(), nv::text::account_posting, 1, e.add(receivable, owed));
  share_receivable(e, receivable);
  const posting_head head{.name = i.b.at.owner.link(),
                          .kind = tj::flags::normal,
                          .day = i.day,
                          .source = tj::kind::sales_invoice};
  const mlDMA journal = post_entry(db, i.address, e, head, nullptr);
  if (!journal) return false;
  occ_put_value(invoice.get(), nv::value::journal, 1, journal);

  std::vector<charge_line> charges;
  for (const bill_line& line : i.lines) charges.push_back({line.charge.document, line.charge.line});
  char date[12];
  date_day_to_mmddyyyy(i.day, date);
  // Stops at the first step that fails; the caller then undoes the earlier ones as well.
  return rcwrtd(db, invoice) && bill_charges(db, charges, i.address, date) && list_on_job(i);
}

}

int make_invoice() {
  job_block& b = job_screen();
  if (!b.screen || !user_has_right(area::sales, right_to::sales_invoices, may::file)) return 0;
  // From another page the first call merely turns to the billing page. The invoice is made when
  // the user calls again from there.
  if (screen_page(0) != billing_page) {  // what will be billed is to be seen first
    screen_page(billing_page);
    return arrive();
  }
  // The invoice links to the job's record, so the job must be on file before the lines are
  // gathered.
  if (!file_and_stay(b)) return 0;
  job_invoice i{b, lines_to_bill(b)};
  if (!accepted(i)) return 0;
  labelled("@").put("Filing...");
  const bool written = all_or_nothing(b.database, [&] { return write(i); });
  // After a failure the ticks stay, so that the user can try again.
  if (written) b.bill->ticked.clear();
  b.bill->ticks_all = false;
  // Also after a failure, so that the page shows what another user may have changed.
  load_document(b);
  if (written)
    show_on("NV", i.address);
  else
    show_alert(alert::plain, i.refused ? i.refused : "The document has not been filed. Nothing was changed.");
  return 0;
}

// The billing page: what the job was charged and which of that the next invoice bills. Ticks and what is
// listed lie in the screen's block; the fields only show them.
#include <utility>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "job.h"
#include "modules/document/journal.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/bq.h"
#include "tables/nv.h"
#include "tables/tj.h"

namespace {

// Both marks are also read back: line_ticked compares the text in the field with them to learn
// what the user did.
constexpr char tick[] = "X", billed_mark[] = "B";  // the second is shown in grey

// A tick is kept by document and line number and not by its place in the list, so it survives when
// show_bill builds the list anew.
charge_key key_of(const bill_line& line) { return {line.charge.document, line.charge.line}; }

// A line with an invoice never counts as ticked, even if its key is still in the set, so it cannot
// be billed a second time.
bool is_ticked(const billing& bill, const bill_line& line) {
  return !line.charge.invoice && bill.ticked.contains(key_of(line));
}

bool has_open_orders(int db, const record_buffer* job) {
  constexpr auto over = bq::flags::closed | bq::flags::voided;
  // Stops at the first order that is neither closed nor voided. Orders that cannot be read are
  // passed over.
  for (int n = occ_count_values(job, job::value::purchase_orders); n; --n)
    if (const record_ptr order = read_of(db, T_BQ, occ_value(job, job::value::purchase_orders, n));
        order && !(fixed_int(order.get(), bq::fixed::flags) & over))
      return true;
  return false;
}

bool lists(const billing& bill, const charging_document& d, const job_charge& line) {
  // Must stand in the order of charge_kind, which is the index. A labour line with quantity 0 is
  // left out, while a stock or purchase line with quantity 0 is still listed.
  const bool kinds[] = {bill.lists_labour, bill.lists_stock, bill.lists_purchases};
  return kinds[static_cast<int>(d.kind)] && (!line.invoice || bill.lists_billed) &&
         (line.quantity || d.kind != charge_kind::labour);
}

void show_lines(const job_block& b) {
  constexpr const char* kinds[] = {"Labr", "Invt", "Prch"};
  const job_fields& at = b.at;
  charge_names names{b.database};
  column kind, documents, source_lines, texts, quantities, costs, to_bill, cost_accounts, sales_accounts,
      ticks;
  int n = 0;
  for (const bill_line& line : b.bill->lines) {
    // Row n shows lines[n - 1], and line_ticked relies on this to find the line again. No line may
    // be skipped in this loop.
    ++n;
    kind.put(n, kinds[static_cast<int>(line.kind)]);
    documents.put(n, line.document);
    source_lines.put_number(n, line.charge.line);
    texts.put(n, line.text);
    quantities.put(n, quantity_text(line.charge.quantity));
    costs.put_number(n, line.charge.cost);
    to_bill.put_number(n, line.charge.to_bill);
    cost_accounts.put(n, names.of_account(line.charge.cost_account));
    sales_accounts.put(n, names.of_account(line.charge.sales_account));
    // The invoice decides first: a billed line shows its mark whatever the ticks say.
    ticks.put(n, line.charge.invoice ? billed_mark : is_ticked(*b.bill, line) ? tick : "");
  }
  const std::pair<const column*, field> columns[] = {{&kind, at.kind},
                                                     {&documents, at.document},
                                                     {&source_lines, at.source_line},
                                                     {&texts, at.charge},
                                                     {&quantities, at.charge_quantity},
                                                     {&costs, at.charge_cost},
                                                     {&to_bill, at.charge_to_bill},
                                                     {&cost_accounts, at.cost_account},
                                                     {&sales_accounts, at.sales_account},
                                                     {&ticks, at.ticked}};
  for (const auto& [rows, to] : columns) rows->put_into(0, to);
}

// Ties each field to its switch. show_choices goes through the pairs to fill the fields,
// tick_field to find which switch was changed.
constexpr std::pair<field job_fields::*, bool billing::*> choices[] = {
    {&job_fields::show_billed, &billing::lists_billed},
    {&job_fields::show_stock, &billing::lists_stock},
    {&job_fields::show_labour, &billing::lists_labour},
    {&job_fields::show_purchases, &billing::lists_purchases},
    {&job_fields::with_sub_jobs, &billing::with_sub_jobs},
    {&job_fields::tick_all, &billing::ticks_all},
};

void show_choices(const job_block& b) {
  for (const auto& [at, choice] : choices) (b.at.*at).put(b.bill->*choice ? tick : "");
}

// Billed lines ----------------------------------------------------------------------------------------------

bool may_release() {
  // Asked quietly, because release gives its own message if the right is missing.
  const flag_scope quiet(current_pws(), flag::quiet);
  return user_has_right(area::sales, right_to::job_billing, may::special);
}

// The cost leaves the entry of the invoice on the day on which it stands there.
bool period_is_open(const job_block& b, mlDMA address) {
  const record_ptr invoice = read_of(b.database, T_INVOICE, address),
                   journal = read_of(b.database, T_TJ, occ_value(invoice.get(), nv::value::journal, 1));
  // The user is only troubled if there is a journal and its date lies outside the period; then
  // period_allows decides.
  return !journal || !outside_period(day_in(journal.get(), tj::fixed::date)) ||
         period_allows(b, "Date is outside current period", "un-bill", alert::plain);
}

void release(job_block& b, const bill_line& line) {
  // The right, the two questions, the period and other editors are all checked before anything is
  // written, and each can end the matter with nothing changed.
  if (!may_release()) {
    show_alert(alert::plain, "You must have full privileges to un-bill a line");
    return;
  }
  if (!ask_yes_no(message::caution, "Do you want to un-bill this line") ||
      !ask_yes_no(message::caution, "This line will be un-billed immediately! Continue"))
    return;
  const charge_line charge{line.charge.document, line.charge.line};
  if (!period_is_open(b, line.charge.invoice)) return;
  // Both the invoice and the charging document must be free, as the release concerns the two of
  // them.
  for (const mlDMA document : {line.charge.invoice, line.charge.document})
    if (is_edited_elsewhere(b.database, document)) return;
  if (!all_or_nothing(b.database, [&] { return release_charge(b.database, charge); }))
    show_alert(alert::plain, "Nothing was changed.");
  // Loaded again whether or not the release went through, so that the screen shows what is stored.
  load_document(b);
}

void line_ticked(job_block& b, int n, const std::string& shown) {
  // A tick below the last line has nothing behind it. tick_field passes 1 or more, so n - 1 is a
  // valid index from here on.
  if (n > std::ssize(b.bill->lines)) return;
  // A copy, since release loads the document again and a reference into the list might not outlive
  // that.
  const bill_line line = b.bill->lines[n - 1];
  if (!line.charge.invoice) {
    if (shown == tick)
      b.bill->ticked.insert(key_of(line));
    else
      b.bill->ticked.erase(key_of(line));
  } else if (shown != billed_mark) {
    // The mark of a billed line was removed or typed over, which is taken as the wish to un-bill
    // it.
    release(b, line);
  }
  // Puts the right marks back in every case: a billed line whose release was refused gets its "B"
  // again.
  show_lines(b);
}

void tick_every_line(billing& bill) {
  // Reaches only the lines now listed. Ticks on lines hidden by the choices stay as they are, and
  // billed lines are passed over.
  for (const bill_line& line : bill.lines) {
    if (line.charge.invoice) continue;
    if (bill.ticks_all)
      bill.ticked.insert(key_of(line));
    else
      bill.ticked.erase(key_of(line));
  }
}

}

std::vector<bill_line> lines_to_bill(const job_block& b) {
  std::vector<bill_line> lines;
  // Picks from the listed lines, so a ticked line that the choices hide is not billed until it is
  // listed again.
  std::ranges::copy_if(b.bill->lines, std::back_inserter(lines),
                       [&](const bill_line& line) { return is_ticked(*b.bill, line); });
  return lines;
}

void forget_bill(job_block& b) {
  *b.bill = {};
  show_choices(b);
  show_lines(b);
}

void read_bill(const job_block& b, const std::function<void(const charging_document&, mlDMA job)>& each) {
  const auto read = [&](const record_buffer* job) {
    for_each_charging(b.database, job, [&](const charging_document& d) { each(d, head_of(job)->address); });
  };
  // Without sub-jobs the job is read from the database and not taken from the screen, which is why
  // load_bill files changes first. Each document is passed on with the address of the job it was
  // charged to, which may be a sub-job.
  if (b.bill->with_sub_jobs)
    for_each_in_tree(b.database, b.doc_address, read);
  else
    read(read_of(b.database, T_JOB, b.doc_address).get());
}

// The ticks of another job mean nothing here.
void show_bill(job_block& b) {
  billing& bill = *b.bill;
  // Stores the new job and compares the old one in one step: going from job 7 to job 9 clears the
  // ticks, while listing job 9 again keeps them.
  if (std::exchange(bill.job, b.doc_address) != b.doc_address) bill.ticked.clear();
  bill.lines.clear();
  charge_names names{b.database};
  read_bill(b, [&](const charging_document& d, mlDMA job) {
    const std::string name = names.of(d);
    for (const job_charge& line : d.lines)
      if (lists(bill, d, line))
        bill.lines.push_back({d.kind, line, job, name, text_of_charge(d.record.get(), line.line)});
  });
  show_choices(b);
  show_lines(b);
}

int load_bill() {
  job_block& b = job_screen();
  if (!b.screen) return 0;
  const bool has_changed = (b.changed || b.stored_loaded) && !b.at.centres.is_current();
  // If the changes cannot be filed, the list is not read, as it would not match the screen.
  if (has_changed && !file_and_stay(b)) return 0;
  // Tested only after filing, since a new job may get its address there.
  if (!b.doc_address) return 0;
  show_bill(b);
  // Brings the list onto the screen before any alert about open orders covers it.
  redisplay();
  const auto tell = [&](const record_buffer* job) {
    // Only a warning, given once for each job with an open order; the list stays loaded and can be
    // billed.
    if (has_open_orders(b.database, job))
      show_alert(alert::refusal, ("Job " + text_in(job, job::text::number) + " has open POs").c_str());
  };
  if (b.bill->with_sub_jobs)
    for_each_in_tree(b.database, b.doc_address, tell);
  else
    tell(b.working_record);
  return 0;
}

int arrive() {
  job_block& b = job_screen();
  if (!b.screen) return 0;
  // Reads the flag and resets it in one step, so the estimate is added up once after a line was
  // copied and not at every arrival.
  if (std::exchange(b.line_copied, false)) add_up_estimate(b);
  const int page = screen_page(0);
  // The page is remembered whichever it is, but the bill is loaded only on a change to the billing
  // page. Arriving there again from the same page loads nothing.
  return std::exchange(b.page, page) != page && page == billing_page ? load_bill() : 0;
}

// A tick has been set or taken away; leaving the field changes none.
int tick_field() {
  job_block& b = job_screen();
  PWS* task = current_pws();
  const field at{task->curprompt};
  // Rows count from 1, so a current line of 0 is taken as the first.
  const int line = std::max<int>(task->curline, 1);
  if (!b.screen) return 0;
  const bool wanted = !at.empty(line);
  if (!task->take(flag::changed)) return 0;
  if (at == b.at.ticked) {
    line_ticked(b, line, at.text(line));
    return 0;
  }
  for (const auto& [shown, choice] : choices) {
    // A choice that already has the wanted value is no change, and nothing is read again for it.
    if (at != b.at.*shown || b.bill->*choice == wanted) continue;
    b.bill->*choice = wanted;
    // Ticking all works on the lines at hand, while every other choice alters which lines are
    // listed and so needs a new reading.
    if (shown == &job_fields::tick_all) {
      tick_every_line(*b.bill);
      show_lines(b);
    } else {
      // The new list may hold lines that were never ticked, so "tick all" no longer holds. The
      // single ticks remain.
      b.bill->ticks_all = false;
      show_bill(b);
    }
    return 0;
  }
  return 0;
}

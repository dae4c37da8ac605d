// At GRELMOOR jobs were once centers of the accounts, numbered as their sales order: ".1001". Such a one
// becomes a job, with the time tickets, purchases and orders that were charged to the center.
//
// What is to be changed is searched for first, while the others go on working. Then it is one change.
#include "alerts/alerts.h"
#include "batchrun/batchrun.h"
#include "bookkit/company.h"
#include "get/common.h"
#include "job.h"
#include "payroll/labour.h"
#include "tables/bq.h"
#include "tables/gl.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/timeticket.h"
#include "tables/tj.h"
#include "tables/vb.h"

namespace {

// Where the lines of a document have their centres: the first beside the account, or as the journal has them.
struct centre_fields {
  // Zero means there is no such field, and lines_with() passes over it. So of_journal has a 0 for
  // its first field, and an order, which fills three of its centres, leaves the fourth at 0.
  int beside_account, centres[4];
};
constexpr centre_fields of_tickets{
    timeticket::value::account,
    {timeticket::value::centre_2, timeticket::value::centre_3, timeticket::value::centre_4}};
constexpr centre_fields of_orders{
    bq::value::line_account, {bq::value::line_centre_2, bq::value::line_centre_3, bq::value::line_centre_4}};
constexpr centre_fields of_journal{
    0, {tj::value::centre_1, tj::value::centre_2, tj::value::centre_3, tj::value::centre_4}};

// Gives the numbers of the lines that name the centre in any of the fields, counted from 1 and in
// ascending order. The set keeps a line that names it twice from being counted twice.
std::vector<int> lines_with(const record_buffer* r, const centre_fields& in, mlDMA centre) {
  std::set<int> lines;
  const auto look = [&](int field, int first, int step) {
    for (int n = first, line = 1; n <= occ_count_values(r, field); n += step, ++line)
      if (occ_value(r, field, n) == centre) lines.insert(line);
  };
  if (in.beside_account) look(in.beside_account, 2, 2);
  for (const int field : in.centres)
    if (field) look(field, 1, 1);
  return {lines.begin(), lines.end()};
}

// One conversion from search to writing. search() fills the three lists, begin_job() sets job, and
// the take functions put that job on the lines; before begin_job() they would put 0 there.
struct conversion {
  int db;
  mlDMA order, centre;
  std::string number;
  labour_accounts accounts;
  std::vector<mlDMA> tickets = {}, purchases = {}, orders = {};
  mlDMA job = 0;

  // The search reads the journal without a lock. take_purchase() asks for it locked, since it
  // writes it back.
  record_ptr journal_of(const record_buffer* purchase, bool locked) const {
    const mlDMA journal = occ_value(purchase, vb::value::journal, 1);
    return locked ? lock_of(db, T_TJ, journal) : read_of(db, T_TJ, journal);
  }
  void search();
  bool begin_job();
  bool take_ticket(mlDMA) const;
  bool take_purchase(mlDMA) const;
  bool take_order(mlDMA) const;
  bool write();
};

// Keeps addresses only, not records or line numbers. Between search and write others may change a
// document, so each take function reads it again and looks for its lines anew.
void conversion::search() {
  const auto collect = [this](const char* what, const char* table, std::vector<mlDMA>& found,
                              const std::function<bool(const record_buffer*)>& counts) {
    show_status(what);
    for_each_record(db, table, [&](const record_buffer* r) {
      if (counts(r)) found.push_back(head_of(r)->address);
    });
  };
  collect("Finding timeslips...", timeticket::table, tickets,
          [this](auto* r) { return !lines_with(r, of_tickets, centre).empty(); });
  // The centres of a purchase are in its journal, yet it is the address of the purchase that is
  // kept: the job lists purchases, and take_purchase() finds the journal from there again. A
  // purchase whose journal can't be read is left out.
  collect("Finding purchases...", vb::table, purchases, [this](auto* r) {
    const record_ptr journal = journal_of(r, false);
    return journal && !lines_with(journal.get(), of_journal, centre).empty();
  });
  collect("Finding purchase orders...", bq::table, orders,
          [this](auto* r) { return !lines_with(r, of_orders, centre).empty(); });
  show_status("");
}

// Makes the job from the sales order and lists in it the documents found. False if the order can't
// be read, if the number is already a job's, or if the job could not be written.
bool conversion::begin_job() {
  const record_ptr from = read_of(db, T_ORDER, order);
  if (!from || get::find_exact(T_JOB, job::index::number, number)) return false;
  record_ptr r(rcalc(db, get_global_record()->tables[T_JOB][db].number));
  occ_put_text(r.get(), job::text::number, 0, number.c_str());
  occ_put_text(r.get(), job::text::title, 0, text_in(from.get(), ko::text::description).c_str());
  occ_put_value(r.get(), job::value::owner, 1, occ_value(from.get(), ko::value::customer, 1));
  for (const fixed_place day : {job::fixed::bd, job::fixed::sd})
    put_fixed_int(r.get(), day, fixed_int(from.get(), ko::fixed::date));
  // Values count from 1, so n is raised before it is used, and starts again at 0 for each list.
  int n = 0;
  for (const mlDMA ticket : tickets) occ_put_value(r.get(), job::value::time_tickets, ++n, ticket);
  n = 0;
  for (const mlDMA purchase : purchases) occ_put_value(r.get(), job::value::purchase_invoices, ++n, purchase);
  n = 0;
  for (const mlDMA bought : orders) occ_put_value(r.get(), job::value::purchase_orders, ++n, bought);
  // The address is known only after writing. The lines of tickets, journals and orders need it,
  // and 0 is taken as a failure.
  job = rcwrtd(db, r);
  return job;
}

// Its labor moves into the work in progress, under the number of the entry that it had.
bool conversion::take_ticket(mlDMA address) const {
  using text = timeticket::text;
  using value = timeticket::value;
  const record_ptr ticket = lock_of(db, T_TICKET, address);
  if (!ticket) return false;
  const std::vector<wage_line> wages = lines_of_ticket(ticket.get());
  for (const int line : lines_with(ticket.get(), of_tickets, centre)) {
    occ_put_value(ticket.get(), value::job, line, job);
    // Without a labor category the line still gets the job, but its job accounts stay as they
    // were.
    const record_ptr category = read_of(db, T_ITEM, occ_value(ticket.get(), value::labour_category, line));
    if (category) {
      occ_put_value(ticket.get(), value::job_cost_account, line,
                    account_of_item(category.get(), inventory::accounts::cost).account);
      occ_put_value(ticket.get(), value::job_sales_account, line,
                    account_of_item(category.get(), inventory::accounts::sales).account);
    }
    // A ticket can have more lines than wages; a line beyond them gets no job cost.
    if (line <= std::ssize(wages))
      put_number_in(ticket.get(), text::job_cost, line, wages_for_job(ticket.get(), wages[line - 1]));
  }
  // The old entry is taken back before the new one is posted, and hands on the number that
  // post_labour() uses again. If posting fails, the ticket is not written and the whole conversion
  // is given up.
  const std::string kept = take_back_labour(db, ticket.get());
  return post_labour(db, ticket.get(), accounts, kept) && rcwrt(db, ticket.get());
}

bool conversion::take_purchase(mlDMA address) const {
  // Only the journal is locked, as the purchase itself is not changed. The purchase has to stand
  // first in this declaration, because the journal is found through it.
  const record_ptr purchase = read_of(db, T_VB, address), journal = journal_of(purchase.get(), true);
  if (!journal) return false;
  for (const int line : lines_with(journal.get(), of_journal, centre))
    occ_put_value(journal.get(), tj::value::job, line, job);
  return rcwrt(db, journal.get());
}

bool conversion::take_order(mlDMA address) const {
  // Here the job goes on the lines of the order itself; there is no journal between, as there is
  // with purchases.
  const record_ptr bought = lock_of(db, T_BQ, address);
  if (!bought) return false;
  for (const int line : lines_with(bought.get(), of_orders, centre))
    occ_put_value(bought.get(), bq::value::line_job, line, job);
  return rcwrt(db, bought.get());
}

bool conversion::write() {
  // Held to the end of the function, so that nobody can take the number between the check in
  // begin_job() and the writing of the job. The steps stop at the first that fails, and false
  // makes all_or_nothing() drop the rest.
  const table_lock numbering(db, T_JOB);
  return numbering.held && begin_job() &&
         std::ranges::all_of(tickets, [this](mlDMA at) { return take_ticket(at); }) &&
         std::ranges::all_of(purchases, [this](mlDMA at) { return take_purchase(at); }) &&
         std::ranges::all_of(orders, [this](mlDMA at) { return take_order(at); });
}

}

// Takes the number with its dot: ".1001" is the center, "1001" the sales order and the coming job.
// True only when everything has been written.
bool convert_account(job_block& b, const std::string& dotted) {
  const std::string number = dotted.substr(1);
  const mlDMA order = get::find_exact(T_ORDER, ko::index::number, number);
  // Where no account has the dotted number, the center is the second value of line_account in the
  // order. Without an order or a center nothing is begun.
  mlDMA centre = get::find_exact(T_GL, gl::index::number, dotted);
  if (!centre) centre = occ_value(read_of(b.database, T_ORDER, order).get(), ko::value::line_account, 2);
  if (!order || !centre) {
    show_alert(alert::plain, "Can't find the job");
    return false;
  }
  conversion c{b.database, order, centre, number, read_labour_accounts(b.system_defaults)};
  // The search runs outside all_or_nothing(), so the one change lasts no longer than the writing.
  c.search();
  if (all_or_nothing(b.database, [&c] { return c.write(); })) return true;
  show_alert(alert::plain, "The document has not been filed. Nothing was changed.");
  return false;
}

// What a job was charged: a list for each kind of document, and each of them line by line.
#include <map>

#include "bookkit/bookkit.h"
#include "get/common.h"
#include "job.h"
#include "screen/screen.h"
#include "tables/bq.h"
#include "tables/inventory.h"
#include "tables/jn.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "tables/timeticket.h"
#include "tables/tj.h"
#include "tables/vb.h"

namespace {

constexpr char tick[] = "X";

// Lists are put onto the screen column by column: a long one would take too long cell by cell.
struct linked_column {
  column texts;
  // The link of row n is links[n - 1], as rows count from 1. The two lists stay level only if rows
  // are added through add alone.
  std::vector<mlDMA> links;

  void add(const std::string& text, mlDMA link) {
    // The link goes in first, so that the new size is already the row number for the text: the
    // first row gets 1, not 0.
    links.push_back(link);
    texts.put(static_cast<int>(links.size()), text);
  }
  void put_into(field at) const {
    texts.put_into(0, at);
    occ_put_value(0, at, 0, 0);
    // Goes from the last row down to 1 and does nothing for an empty list, which is what
    // clear_activity puts.
    for (int n = static_cast<int>(links.size()); n; --n) at.put_link(links[n - 1], n);
  }
};

// One row for each charging document, with its lines added up. The linked column counts the rows,
// and the plain columns take their row number from it.
struct panel_rows {
  linked_column documents;
  column texts, hours, costs, to_bill, billed;

  // d must have at least one line: the link is taken from the first, and with none at all the
  // document would also count as fully billed.
  void add(const std::string& name, const std::string& text, const charging_document& d) {
    amount quantity = 0, cost = 0, bill = 0;
    bool some = false, all = true;
    for (const job_charge& line : d.lines) {
      quantity += line.quantity;
      cost += line.cost;
      bill += line.worth;
      // Of three lines with invoices 7, 0 and 9, some ends true and all ends false, which shows as
      // "Part". Only when no line has an invoice does it show "No".
      some |= line.invoice != 0;
      all &= line.invoice != 0;
    }
    documents.add(name, d.lines.front().document);
    // Read after documents.add, so it is the number of the row just made.
    const auto n = static_cast<int>(documents.links.size());
    texts.put(n, text);
    // Brings the quantity from its own scale to that of money. If quantity_one were 10000 and
    // money_one 100, a quantity of 25000 would become 250, which is 2.50 at the money scale.
    hours.put_number(n, quantity / (quantity_one / money_one));
    costs.put_number(n, cost);
    to_bill.put_number(n, bill);
    billed.put(n, all ? "Yes" : some ? "Part" : "No");
  }
  void put_into(const charge_panel& at) const {
    documents.put_into(at.document);
    const std::pair<const column*, field> columns[] = {{&texts, at.text},
                                                       {&hours, at.hours},
                                                       {&costs, at.cost},
                                                       {&to_bill, at.to_bill},
                                                       {&billed, at.billed}};
    for (const auto& [rows, to] : columns) rows->put_into(0, to);
  }
};

// The panels and pages, by charge_kind.
constexpr struct {
  // Pointers to members let one constant table serve any job_block: b.at.*kind.panel picks the
  // fields. The entries must stand in the order of the enum, since the kind is cast to an index
  // here and show_activity casts the index back.
  charge_panel job_fields::*panel;
  charge_lines job_fields::*lines;
  int page;
  // The screen on which open_row shows a document of this kind.
  const char* screen;
} kinds[] = {
    {&job_fields::tickets, &job_fields::ticket_lines, labour_page, "TIMETICKET"},
    {&job_fields::entries, &job_fields::entry_lines, stock_page, "INVJOB"},
    {&job_fields::purchases, &job_fields::purchase_lines, purchase_page, "VB"},
};

void show_orders(const job_block& b) {
  constexpr auto over = bq::flags::closed | bq::flags::voided;
  const record_buffer* r = b.working_record;
  linked_column orders;
  column closed;
  charge_names names{b.database};
  // Two passes put the open orders before those closed or voided, each group in the order the job
  // holds them. Orders 11 (closed), 12 (open) and 13 (voided) are listed as 12, 11, 13, with ticks
  // in rows 2 and 3.
  for (const bool wanted_closed : {false, true})
    for (int n = 1; n <= occ_count_values(r, job::value::purchase_orders); ++n) {
      const mlDMA address = occ_value(r, job::value::purchase_orders, n);
      const record_ptr order = read_of(b.database, T_BQ, address);
      const bool is_over = fixed_int(order.get(), bq::fixed::flags) & over;
      if (!order || is_over != wanted_closed ||
          !occ_locate_value(order.get(), bq::value::line_job, b.doc_address))
        continue;
      orders.add(text_in(order.get(), bq::text::number) + "-" +
                     names.of(occ_value(order.get(), bq::value::vendor, 1)),
                 address);
      closed.put(static_cast<int>(orders.links.size()), is_over ? tick : "");
    }
  orders.put_into(b.at.order);
  closed.put_into(0, b.at.order_closed);
}

// The postings of the invoice are line numbers in its journal. The amounts of those lines are
// subtracted from zero, so that sales posted as negative amounts come out positive: postings 2 and
// 3 with -300 and -50 give 350.
amount sales_of(int db, const record_buffer* invoice) {
  const record_ptr journal = read_of(db, T_TJ, occ_value(invoice, nv::value::journal, 1));
  const column amounts(journal.get(), tj::text::amount), postings(invoice, nv::text::sales_posting);
  amount sum = 0;
  for (int line = 1; line <= postings.lines(); ++line)
    sum -= amounts.number(static_cast<int>(postings.number(line)));
  return sum;
}

void show_invoices(const job_block& b) {
  linked_column invoices;
  column totals;
  for (int n = 1; n <= occ_count_values(b.working_record, job::value::invoices); ++n) {
    const mlDMA address = occ_value(b.working_record, job::value::invoices, n);
    const record_ptr invoice = read_of(b.database, T_INVOICE, address);
    // An invoice that cannot be read gets no row. The total below therefore takes its row from the
    // links and not from n, or the two columns would drift apart.
    if (!invoice) continue;
    invoices.add(text_in(invoice.get(), nv::text::number), address);
    totals.put_number(static_cast<int>(invoices.links.size()), sales_of(b.database, invoice.get()));
  }
  invoices.put_into(b.at.invoice);
  totals.put_into(0, b.at.invoice_total);
}

// Line by line ----------------------------------------------------------------------------------------------

void show_lines(const job_block& b, charge_kind kind) {
  const charge_lines& at = b.at.*kinds[static_cast<int>(kind)].lines;
  linked_column documents, cost_accounts, sales_accounts;
  column texts, quantities, costs, to_bill, billed, lines;
  charge_names names{b.database};
  amount quantity = 0, cost = 0, bill = 0;
  int n = 0;
  // Goes through the charges of the job on the screen only; those of sub-jobs are not listed here,
  // though show_activity counts them in its totals.
  for_each_charging(b.database, b.working_record, [&](const charging_document& d) {
    if (d.kind != kind) return;
    const std::string name = names.of(d);
    for (const job_charge& line : d.lines) {
      // Counts only lines of the wanted kind, over all documents. The three linked columns count
      // for themselves, so each line must add to all of them to stay level with n.
      ++n;
      documents.add(name, line.document);
      cost_accounts.add(names.of_account(line.cost_account), line.cost_account);
      sales_accounts.add(names.of_account(line.sales_account), line.sales_account);
      texts.put(n, text_of_charge(d.record.get(), line.line));
      quantities.put(n, kind == charge_kind::labour
                            ? std::to_string(line.quantity / (quantity_one / money_one))
                            : quantity_text(line.quantity));
      costs.put_number(n, line.cost);
      to_bill.put_number(n, line.worth);
      billed.put(n, line.invoice ? tick : "");
      lines.put_number(n, line.line);
      quantity += line.quantity;
      cost += line.cost;
      bill += line.worth;
    }
  });
  documents.put_into(at.document);
  cost_accounts.put_into(at.cost_account);
  sales_accounts.put_into(at.sales_account);
  const std::pair<const column*, field> columns[] = {{&texts, at.text},    {&quantities, at.quantity},
                                                     {&costs, at.cost},    {&to_bill, at.to_bill},
                                                     {&billed, at.billed}, {&lines, at.line}};
  for (const auto& [rows, to] : columns) rows->put_into(0, to);
  // The totals are put even if no line was found, so that those of a job shown before do not stay.
  at.quantity_total.put_amount(quantity / (quantity_one / money_one));
  at.cost_total.put_amount(cost);
  at.to_bill_total.put_amount(bill);
}

// The same key leads there and back.
int expand(charge_kind kind) {
  job_block& b = job_screen();
  const auto& own = kinds[static_cast<int>(kind)];
  if (!b.screen || !b.doc_address) return 0;
  // Page 0 turns nothing and only tells which page is up. If it is this kind's own page, the key
  // leads back.
  if (screen_page(0) == own.page) return shrink_lines();
  // Filled before the page is turned, so that it comes up with the lines of this kind and this
  // job.
  show_lines(b, kind);
  screen_page(own.page);
  return 0;
}

}

// Looks up and enters the name in one step, and reads the record only if the entry is new. Entries
// last as long as this object; the lists make a fresh one each time, so a changed name appears at
// the next showing.
std::string charge_names::of(mlDMA name) {
  const auto [known, is_new] = names.try_emplace(name);
  if (is_new) known->second = text_in(read_of(db, T_NAME, name).get(), name::text::name);
  return known->second;
}

// Each kind is named from other data: stock by its number alone, a purchase by its number and the
// first name in its journal, labour by its date and employee. Stock number 1047 gives
// "1047-Inventory allocation".
std::string charge_names::of(const charging_document& d) {
  const record_buffer* r = d.record.get();
  if (d.kind == charge_kind::stock) return text_in(r, jn::text::number) + "-Inventory allocation";
  if (d.kind == charge_kind::purchase)
    return text_in(r, vb::text::number) + "-" + of(occ_value(d.journal.get(), tj::value::name, 1));
  return get::trimmed(get::pictured("' /  /   '", text_in(r, timeticket::text::date))) + "-" +
         of(occ_value(r, timeticket::value::employee, 1));
}

// Works like the lookup of names, but in a map of its own, so that an account and a name with
// equal addresses are not mixed up.
std::string charge_names::of_account(mlDMA account) {
  const auto [known, is_new] = accounts.try_emplace(account);
  if (is_new) known->second = account_text({account});
  return known->second;
}

// Fills the activity page in one walk over the job and its sub-jobs, then adds the orders and
// invoices of the job itself. The panels show the job's own charges, while the three totals cover
// the whole tree.
void show_activity(job_block& b) {
  panel_rows rows[std::size(kinds)];
  charge_names names{b.database};
  charge_totals all;
  for_each_in_tree(b.database, b.doc_address, [&](const record_buffer* job) {
    // Compares addresses to tell the job itself from its sub-jobs. A sub-job's documents go into
    // the totals but get no row.
    const bool is_own = head_of(job)->address == b.doc_address;
    all.add(job);
    for_each_charging(b.database, job, [&](const charging_document& d) {
      all.add(d);
      if (is_own)
        rows[static_cast<int>(d.kind)].add(names.of(d), text_of_charge(d.record.get(), d.lines.front().line),
                                           d);
    });
  });
  for (std::size_t n = 0; n < std::size(kinds); ++n) rows[n].put_into(b.at.*kinds[n].panel);
  // Has to follow the walk, which hands over the jobs and documents, and to come before the totals
  // are put.
  all.add_invoices(b.database);
  b.at.cost.put_amount(all.cost);
  b.at.to_bill.put_amount(all.worth);
  b.at.billed.put_amount(all.billed);
  show_orders(b);
  show_invoices(b);
  // If a page of single lines is up, it is filled again too. Otherwise its lines wait until expand
  // fills them.
  for (std::size_t n = 0; n < std::size(kinds); ++n)
    if (screen_page(0) == kinds[n].page) show_lines(b, static_cast<charge_kind>(n));
}

void clear_activity(const job_block& b) {
  // An empty set of rows is put over each panel. The pages of single lines are left alone, as
  // expand fills them before it turns to them.
  for (const auto& kind : kinds) panel_rows{}.put_into(b.at.*kind.panel);
  for (const field at : {b.at.order, b.at.invoice}) linked_column{}.put_into(at);
  for (const field at : {b.at.order_closed, b.at.invoice_total, b.at.cost, b.at.to_bill, b.at.billed})
    occ_put_text(0, at, 0, "");
}

int expand_labour() { return expand(charge_kind::labour); }
int expand_stock() { return expand(charge_kind::stock); }
int expand_purchases() { return expand(charge_kind::purchase); }

int shrink_lines() {
  constexpr int activity_page = 3;
  screen_page(activity_page);
  return 0;
}

// The comment on a page of its own. Whatever is typed there stands in the job at once, so that any way leads
// back.
int expand_comment() {
  job_block& b = job_screen();
  if (!b.screen) return 0;
  if (screen_page(0) == comment_page) return shrink_comment();
  // Copied before the page is turned, so that the large field starts with what the job holds now.
  occ_put_text(0, b.at.whole_comment, 0, occ_text(0, b.at.comment, 0));
  screen_page(comment_page);
  return 0;
}

int comment_field() {
  job_block& b = job_screen();
  // The way back, taken only if the job may be edited: otherwise text typed on the large page
  // never reaches the job.
  if (b.screen && may_edit(b)) occ_put_text(0, b.at.comment, 0, occ_text(0, b.at.whole_comment, 0));
  return 0;
}

int shrink_comment() {
  // Nothing needs copying here, since comment_field has already passed the text on.
  screen_page(1);
  return 0;
}

// The document in the line that was clicked.
int open_row() {
  job_block& b = job_screen();
  const PWS* task = current_pws();
  if (!b.screen || !task->hot_line) return 0;
  const auto of_row = [&](field document) { return document.link(task->hot_line); };
  std::pair<const char*, mlDMA> wanted{};
  const auto look = [&](std::initializer_list<field> columns, const char* screen) {
    // The link sits in the first column named, whichever column was clicked: a click on the text
    // in row 3 of a panel opens the document linked in row 3.
    if (std::ranges::count(columns, task->hot_prompt, &field::prompt))
      wanted = {screen, of_row(*columns.begin())};
  };
  for (const auto& kind : kinds) {
    const charge_panel& panel = b.at.*kind.panel;
    look({panel.document, panel.text}, kind.screen);
    look({(b.at.*kind.lines).document}, kind.screen);
  }
  look({b.at.order}, "BQ");
  look({b.at.invoice}, "NV");
  // A row without a link opens nothing. The job is filed before the other screen opens, and if
  // that fails the user stays here.
  if (wanted.second && file_and_stay(b)) show_on(wanted.first, wanted.second);
  return 0;
}

void show_on(const char* name, mlDMA document) {
  constexpr std::uint64_t showing = 4;
  // Address and mode must both be in place before screen is called, as the new screen takes over
  // from there.
  current_pws()->handover = document;
  get_global_record()->global_handover = showing;
  screen(opened::by_name, 1, 0, name);
}

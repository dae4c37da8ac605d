// An invoice in the books: its journal record and the stock that it moves.
//
// The rule: sales and tax are credited with what the lines say; what is charged is debited to the customer,
// and cash takes whatever is left, so that the entry balances. Each cost is debited and credited alike, and
// is what leaves the stock, unless it was typed.
#include <map>
#include <optional>
#include "alerts/alerts.h"
#include "get/taken_goods.h"
#include "goods.h"
#include "jobcost/charges.h"
#include "modules/document/arrival.h"
#include "modules/document/journal.h"
#include "modules/document/payments.h"
#include "modules/document/settling.h"
#include "modules/following/as_then.h"
#include "modules/following/followers.h"
#include "modules/selling/costs_since.h"
#include "modules/selling/department_shares.h"
#include "modules/till/payment_days.h"
#include "tables/defaults.h"
#include "tables/inventory.h"
#include "tables/nv.h"
#include "tables/tj.h"

namespace {

// The entry -------------------------------------------------------------------------------------------------

bool is_layaway(const record_buffer* invoice) {
  return fixed_int(invoice, nv::fixed::flags) & nv::flags::as_ordered;
}

charge_line charge_on(const filing& f, int line) {
  return {occ_value(f.record.get(), nv::value::billed, line),
          static_cast<int>(number_in(f.record.get(), nv::text::billed_line, line))};
}

struct entry : journal_entry {
  explicit entry(const filing& of) : f(of), m(invoice_of(of.notes)) {
    usual = usual_parts(centres_in(m.own.centres.in(f.screen.get())), f.journal.get());
    if (!credited) return;
    costs_sold = costs_left(m, credited.get());
    follows_departments = usual.centres[0] == department_of(credited.get()).centres[0];
    lines_sold = sold_for.lines_back(m, f.record.get(), [&](int line) {
      const mlDMA named = account(m.at.sales_account, line).centres[0];
      return named == usual.centres[0] ? 0 : named;
    });
  }

  composite_account account(field at, int line = 1) const {
    return completed(at.in(f.screen.get()).account(line));
  }
  // The line of the invoice that is credited; 0: none.
  int sold_on(int line) const { return line < std::ssize(lines_sold) ? lines_sold[line] : 0; }
  // What a memo gives back is taken off the job that was charged for it, and off the department of its line.
  composite_account as_sold(composite_account a, int line) const {
    const mlDMA item = occ_value(f.record.get(), nv::value::item, line);
    const composite_account* const sold = sold_for.sold_for(item, a.account, sold_on(line));
    if (follows_departments && sold && sold->centres[0] && std::ranges::equal(a.centres, usual.centres))
      std::ranges::copy(sold->centres, a.centres);
    if (!a.job) a.job = sold_for.job_of(item, sold_on(line));
    return a;
  }
  // What a job's bill sells stands in the journal under the job whose screen counts it.
  composite_account as_billed(composite_account a, int line) {
    if (occ_value(f.record.get(), nv::value::job, 1)) a.job = billed_for.of(charge_on(f, line), a.job);
    return a;
  }

  // What goods that a memo brings have cost on the invoice that it credits.
  cost_of_sold* sold_goods_of(const stock_lines& lines, int line, amount quantity) {
    const get::marks of = marks_of(lines, line);
    const auto own = costs_sold.find({occ_value(lines.invoice, nv::value::item, line), of.serial, of.lot});
    return own == costs_sold.end() || own->second.quantity <= 0 || quantity >= 0 ? nullptr : &own->second;
  }
  std::optional<amount> cost_credited(const stock_lines& lines, int line, amount quantity, amount unit_cost) {
    cost_of_sold* const own = sold_goods_of(lines, line, quantity);
    if (!own) return std::nullopt;
    const mlDMA item = occ_value(lines.invoice, nv::value::item, line);
    const bool typed = lines.has_typed_cost(line);
    const amount cents = own->give_back_at(unit_cost, -quantity, typed);
    return sells_at_own_cost(m, item) && !typed ? std::optional(-cents) : std::nullopt;
  }

  const filing& f;
  const nv_block& m;
  const record_ptr credited = read_of(
      m.database, T_INVOICE, has_memo_terms(m) ? occ_value(f.record.get(), nv::value::credited, 1) : 0);
  credited_parts sold_for{m, credited.get()};
  costs_of_sold costs_sold;
  bool follows_departments = false;
  jobs_of_bill billed_for{m.database, f.record.get()};
  std::vector<int> lines_sold;                  // of the invoice that is credited, for each of the memo's
  column sales_lines, cost_lines, stock_lines;  // for each of the invoice's, its lines here
  column last_cost_lines;                       // behind those of a kit's components
  beside_cost beside_costs;
  std::optional<cost_followers> followers;  // once the lines have moved their goods
};

// A line that was shipped without posting a cost doesn't get one by being filed again.
bool posted_no_cost(const filing& f, int line) {
  const record_buffer* before = f.old_record.get();
  return before && !number_in(before, nv::text::cost_posting, line) &&
         !(fixed_int(before, nv::fixed::flags) & nv::flags::as_ordered) &&
         occ_value(before, nv::value::item, line) == occ_value(f.record.get(), nv::value::item, line) &&
         quantity_of(text_in(before, nv::text::shipped, line).c_str());
}

// A line that a job has billed takes out of the work in progress what lies there for it, to the cent and
// whatever quantity the customer is told.
std::optional<cost_in_progress> cost_of_job(const filing& f, int line) {
  const charge_line charge = charge_on(f, line);
  if (!charge.document) return std::nullopt;
  return cost_of_charge(f.notes.database, charge);
}

void post_cost(entry& e, int line, const composite_account& cost_account, const composite_account& from,
               amount cost) {
  e.cost_lines.put_number(line, e.add(e.as_billed(cost_account, line), cost));
  e.stock_lines.put_number(line, e.add(from, -cost));
  e.last_cost_lines.put_number(line, std::ssize(e.lines));
}

// The bill for what a line without an item sells has stood on the purchases. They give it to the cost of
// sales, and the stock keeps its worth.
composite_account account_of_bought_work(const nv_block& m) {
  const composite_account purchases = company_account(m, defaults::accounts::purchases);
  return purchases.account ? purchases : m.default_inventory_account;
}

// Goods that have cost nothing are posted too: whoever takes them back must know it. `goes_at_typed`: they
// are sold at a cost that somebody has typed.
void add_cost(entry& e, int line, amount quantity, amount unit_cost, std::optional<amount> cents,
              std::string& taken, bool goes_at_typed) {
  const nv_block& m = e.m;
  composite_account cost_account = e.account(m.at.cost_account, line),
                    stock = e.account(m.at.stock_account, line);
  if (const auto of_job = cost_of_job(e.f, line)) {
    if (!cost_account.account) cost_account = e.completed(m.default_cogs_account);
    if (of_job->booked) post_cost(e, line, cost_account, of_job->account, of_job->booked);
    return;
  }
  if (!quantity || (!unit_cost && !sells_stock(e.f, line)) || cost_account.account == no_cost_posting) return;
  if (!cost_account.account && !posted_no_cost(e.f, line)) cost_account = e.completed(m.default_cogs_account);
  if (!cost_account.account) return;
  const record_ptr item = read_of(m.database, T_ITEM, occ_value(e.f.record.get(), nv::value::item, line));
  if (!stock.account) stock = e.completed(item ? m.default_inventory_account : account_of_bought_work(m));
  if (item && !is_kept_in_stock(item.get()) && stock.account == m.default_inventory_account.account)
    return;  // a service: what it costs was no stock's when it was bought
  if (unit_cost < 0) show_alert(alert::warning, "?Negative cost encountered (NV)");
  cost_account = e.as_sold(cost_account, line);
  stock = e.as_sold(stock, line);
  const amount cost = cents.value_or(scaled_product(quantity, unit_cost, units_in_cent));
  post_cost(e, line, cost_account, stock, cost);
  // A service in a set has a cost, but was never in the stock.
  const bool is_set =
      get::is_of_set(get::removal_in(taken), occ_value(e.f.record.get(), nv::value::item, line));
  if (goes_at_typed || is_set) e.beside_costs.sell_at(taken, cost);
  post_components(e.f, e, taken, occ_value(e.f.record.get(), nv::value::item, line), stock);
  e.last_cost_lines.put_number(line, std::ssize(e.lines));
}

// What the lines sell ---------------------------------------------------------------------------------------

// The goods of the lines leave the stock or come in, and what they cost is posted. A refiling first gives
// back what the stored version had, but for lines that stay as they were. The others go as if the invoice
// were new.
struct moving_goods {
  moving_goods(entry& of, int amounts)
      : e(of), last(std::max({amounts, costs.lines(), occ_count_values(now.invoice, nv::value::item)})) {}
  void give_back();
  void move(int line);
  void keep(int line);  // as the stored version has them

  movement moved_on(int line) const;
  void note_first_costs();
  std::string place_for(int line, amount quantity) const;
  void post(int line, amount quantity, amount unit_cost, std::optional<amount> cents, std::string& from);

  entry& e;
  const filing& f = e.f;
  const nv_block& m = e.m;
  const stock_lines now{f.record.get()};
  const column costs{f.screen.get(), m.at.cost};
  const int last;
  const amount arrival = arrival_of(f, nv::text::arrived);
  const refiled_lines lines = lines_of_refiled(f, now, costs, last);
  const costs_of_then as_then{f, lines.goods};
  std::map<int, amount> first_costs = {};  // by line, of a unit
  column taken = {};
};

void moving_goods::give_back() {
  e.followers.emplace(f, lines.goods);
  give_stock_back(f, lines.staying);
  e.followers->start_anew();
  if (f.old_record) note_first_costs();
}

movement moving_goods::moved_on(int line) const {
  movement moved = now.of(line);
  if (has_memo_terms(m) && now.shipped[line].empty()) moved.taken = -moved.taken;
  return moved;
}

// What the screen would have shown when the invoice was filed first, before any line had taken its goods:
// what it shows today says nothing of those.
void moving_goods::note_first_costs() {
  const flag_scope only_asked(current_pws(), flag::cost_inquiry);
  const flag_scope oldest(current_pws(), flag::first_entry_cost);
  for (int line = 1; line <= last; ++line) {
    if (lines.staying[line] || now.has_typed_cost(line) || !sells_stock(f, line)) continue;
    const amount quantity = moved_on(line).taken;
    std::string nowhere;
    first_costs[line] =
        now.move(costing_rule(m), line,
                 {.taken = has_memo_terms(m) ? std::abs(quantity) : quantity, .ordered = 0}, 0, nowhere);
  }
}

// A memo's goods come in as they were sold.
std::string moving_goods::place_for(int line, amount quantity) const {
  if (quantity > 0) return f.refiling() ? get::text_of_corrected(arrival, line) : "";
  const std::string place = place_in_stock(f, arrival, nv::text::taken, line),
                    components = goods_of_sold(e.credited.get(), e.sold_on(line), get::entry_in(place));
  return components.empty() ? place : components;
}

void moving_goods::post(int line, amount quantity, amount unit_cost, std::optional<amount> cents,
                        std::string& from) {
  // The cost of a kit whose components are listed is on their lines.
  const bool is_opened_kit = role_of(now.kits, now.prices, line) == kit_role::kit;
  if (!is_opened_kit || costs.number(line))
    add_cost(e, line, quantity, unit_cost, cents, from, now.has_typed_cost(line) && quantity > 0);
  taken.put(line, from);
}

void moving_goods::keep(int line) {
  const stock_lines stored(f.old_record.get());
  const bool typed_cost = now.has_typed_cost(line);
  const amount quantity = moved_on(line).taken, shown = costs.number(line),
               cost = typed_cost ? shown : kept_cost(f, stored, line, shown);
  std::optional<amount> cents = e.cost_credited(now, line, quantity, cost);
  if (!typed_cost) cents = posted_cost(f, stored, line);
  std::string from = text_in(stored.invoice, nv::text::taken, line);
  post(line, quantity, cost, cents, from);
}

void moving_goods::move(int line) {
  e.followers->at_line(line);
  const mlDMA item = occ_value(now.invoice, nv::value::item, line);
  const movement moved = moved_on(line);
  const amount quantity = moved.taken;
  const bool typed_cost = now.has_typed_cost(line);
  const auto first_cost = first_costs.find(line);
  amount cost = first_cost != first_costs.end() ? first_cost->second : costs.number(line);
  if (!typed_cost && !item && !build.costs_without_item) cost = 0;
  if (f.old_record && !typed_cost && sells_at_own_cost(m, item))
    if (const cost_of_sold* const sold = e.sold_goods_of(now, line, quantity))
      cost = unit_cost_of(sold->cost_of(-quantity), -quantity);

  // Of many pieces a unit cost can't tell the cents.
  std::optional<amount> cents = e.cost_credited(now, line, quantity, cost);
  if (cents == scaled_product(quantity, cost, units_in_cent) && !is_kit(m, item)) cents.reset();
  amount worth = -cents.value_or(0);
  const std::uint32_t rule =
      costing_rule(m) | (typed_cost ? 0 : stock_rule::books_follow) | (cents ? stock_rule::posted_value : 0);
  std::string from = place_for(line, quantity);
  const flag_scope as_typed(current_pws(), flag::keep_caller_cost, typed_cost);
  const record_buffer* const sale = e.credited ? e.credited.get() : f.old_record.get();
  const set_of_then as_sold(item, sale, e.credited ? e.sold_on(line) : line);
  const amount unit_cost = now.move(rule, line, moved, cost, from, &worth);
  post(line, quantity, unit_cost, cents, from);
}

// What is on backorder sells nothing yet. Posted with 0.00, it keeps the account that it was given.
bool keeps_account(const entry& e, int line) {
  const record_buffer* invoice = e.f.record.get();
  const composite_account a = e.account(e.m.at.sales_account, line);
  return a.account && number_in(invoice, nv::text::unit_price, line) &&
         !(a == e.completed(sales_account_of_item(e.m, invoice, line)));
}

// Gives their sum; nothing when they can't be sold.
std::optional<amount> add_lines(entry& e, const column& amounts) {
  moving_goods goods(e, amounts.lines());
  goods.give_back();
  if (!serials_are_there(e.m, goods.now, goods.lines.staying)) return {};
  amount sum = 0;
  for (int line = 1; line <= goods.last; ++line) {
    if (const amount sold = amounts.number(line); sold || keeps_account(e, line)) {
      const composite_account sales = e.as_sold(e.account(e.m.at.sales_account, line), line);
      e.sales_lines.put_number(line, e.add(e.as_billed(sales, line), -sold));
      sum += sold;
    }
    if (goods.lines.staying[line])
      goods.keep(line);
    else
      goods.move(line);
  }
  goods.taken.put_into(e.f.record.get(), nv::text::taken);
  e.beside_costs.lose(e.m);
  return sum;
}

// Departments -----------------------------------------------------------------------------------------------

void spread_by_department(entry& e, const invoice_amounts& a, amount cash, amount by_card) {
  const nv_block& m = e.m;
  const column taxable(e.f.record.get(), nv::text::taxable);
  std::vector<department_sale> lines;
  for (int line = 1; line <= std::max(a.lines.lines(), e.cost_lines.lines()); ++line) {
    lines.push_back({.centre = e.as_sold(e.account(m.at.sales_account, line), line).centres[0],
                     .sold = a.lines.number(line),
                     .is_taxed = taxable[line].starts_with('Y'),
                     .costs = {}});
    for (amount n = e.cost_lines.number(line); n && n <= e.last_cost_lines.number(line); ++n)
      lines.back().costs.push_back(e.lines[n - 1]);
  }
  const auto posted = [&](field account, amount debit) {
    const composite_account at = e.account(account);
    return posting_line{debit, at.account, {at.centres[0]}};
  };
  share_out_sale(e, lines,
                 {.tax = posted(m.own.tax_account, -a.tax),
                  .paid = posted(m.own.cash_account, cash),
                  .by_card = {by_card, m.card_account.account},
                  .owed = posted(m.at.receivable_account, a.on_account)});
}

// The foot --------------------------------------------------------------------------------------------------

void add_foot(entry& e, const invoice_amounts& a, amount open) {
  const nv_block& m = e.m;
  const auto add = [&](int posting_field, field account, amount debit) {
    occ_put_text(e.f.record.get(), posting_field, 0,
                 std::to_string(e.add(e.account(account), debit)).c_str());
    open -= debit;
  };
  if (a.tax || e.account(m.own.tax_account).account) add(nv::text::tax_posting, m.own.tax_account, -a.tax);
  const bool charged = open ? a.on_account != 0 : m.terms.flags && !(m.terms.flags & terms_flag::cash);
  if (charged || a.on_account) add(nv::text::account_posting, m.at.receivable_account, a.on_account);
  const amount cash = open;
  if (!charged || cash) add(nv::text::cash_posting, m.own.cash_account, cash);
  const bool spreads = m.spreads_by_centre && !e.lines.back().part[0];
  const amount by_card =
      cash || !a.on_account || m.at_till
          ? post_card_share(e, m.own, e.f.screen.get(), cash, e.account(m.own.cash_account), m.card_account)
          : 0;
  if (spreads) spread_by_department(e, a, cash, by_card);
}

composite_account receivable_of(const entry& e) {
  const composite_account shown = e.account(e.m.at.receivable_account);
  if (shown.account) return shown;
  return e.m.customers_ar_account.account ? e.m.customers_ar_account : e.m.default_ar_account;
}

bool was_sold_at_till(const filing& f) { return text_in(f.old_record.get(), nv::text::sold_at_till) == "Y"; }

money_of_sale money_in(const entry& e, const invoice_amounts& a, const posting_head& head) {
  const nv_block& m = e.m;
  return {.head = head,
          .usual = e.usual,
          .drawer = e.account(m.own.cash_account),
          .cards = m.card_account,
          .owed = receivable_of(e),
          .in_advance = m.receipts_account,
          .usual_drawer = e.completed(m.cash_account),
          .cash = a.cash,
          .on_account = a.on_account,
          .takes_money = m.at_till || m.paying_by_card,
          .was_sold_at_till = was_sold_at_till(e.f),
          .payment_result = nv::text::payment_result,
          .was_layaway = is_layaway(e.f.old_record.get()),
          .is_layaway = is_layaway(e.f.record.get())};
}
}

bool post_invoice(filing& f, const invoice_amounts& amounts) {
  record_buffer* invoice = f.record.get();
  const sold_before before(f);
  entry e(f);
  const std::optional<amount> sum = add_lines(e, amounts.lines);
  if (!sum) return false;
  e.sales_lines.put_into(invoice, nv::text::sales_posting);
  e.cost_lines.put_into(invoice, nv::text::cost_posting);
  e.stock_lines.put_into(invoice, nv::text::stock_posting);
  const bool layaway = is_layaway(invoice);
  if (!layaway &&
      !settle_stock(f, e, tj::kind::sales_invoice, nv::text::taken, nv::text::settled, e.followers->goods()))
    return false;
  add_foot(e, amounts, *sum);
  move_payments(f, nv::text::account_posting, e);

  const bool paid_up = fixed_int(invoice, nv::fixed::flags) & nv::flags::paid_up;
  posting_head head{.name = e.m.at.customer.in(f.screen.get()).link(),
                    .kind = static_cast<std::uint16_t>(tj::flags::normal | (paid_up ? tj::flags::paid : 0)),
                    .day = e.m.at.date.in(f.screen.get()).day(),
                    .source = tj::kind::sales_invoice};
  money_of_sale money = money_in(e, amounts, head);
  note_later_payments(f, money);
  if (layaway) head.kind |= tj::flags::voided;
  const mlDMA journal = post_entry(f, e, head, f.journal.release());
  occ_put_value(invoice, nv::value::journal, 1, journal);
  return journal && post_later_payments(f, money) && e.followers->follow() && before.move_memos();
}

bool post_refund(filing& f) {
  const nv_block& m = invoice_of(f.notes);
  return post_refund_of_voided(
      f, {.cards = m.card_account,
          .in_advance = m.receipts_account.account ? m.receipts_account : m.default_ar_account,
          .usual_drawer = m.cash_account,
          .takes_money = m.at_till || m.paying_by_card,
          .was_sold_at_till = was_sold_at_till(f),
          .payment_result = nv::text::payment_result});
}

// All that follows for a line from its item, its customer and its quantity: price, cost, tax, accounts.
#include <utility>
#include "accounts.h"
#include "bookkit/company.h"
#include "keyin/keyin.h"
#include "modules/document/typed.h"
#include "orders.h"
#include "prices.h"
#include "selling.h"
#include "slotio/typed_marks.h"
#include "tables/defaults.h"
#include "tables/gl.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/ko.h"
#include "tables/name.h"

namespace {

// Bundles what prices.h wants to know about a customer. The terms only point to the customer's
// record and to the figures of the sale, so this object has to live for as long as they are used.
// A temporary does where the result is copied out within the same expression, as in
// usual_price_code.
struct customers_terms {
  // Reckons with the discount that the document gives, while list_price_less passes another one
  // through the longer form.
  explicit customers_terms(const sale_block& m) : customers_terms(m, m.name_rate) {}
  customers_terms(const sale_block& m, amount discount)
      : customer(customer_record(m.at.customer.link())),
        terms{m.sale->prices, customer.get(), discount, m.at.date.day(), m.category_pricing} {}
  // Has to stand before the terms: members are initialized in the order of their declaration, and
  // the terms take the pointer of this record.
  record_ptr customer;
  price_terms terms;
};

// Accounts --------------------------------------------------------------------------------------------------

// A centre counts only behind another one.
void take_centres(composite_account& a, const composite_account& from) {
  // Whoever has a first centre keeps his own centres and job, and nothing is mixed in. Otherwise
  // the centres are copied up to the first gap: from 5, 0, 7, 0 comes 5, 0, 0, 0. The job is taken
  // only where there is none yet.
  if (a.centres[0]) return;
  for (int n = 0; n < 4; ++n) a.centres[n] = !n || a.centres[n - 1] ? from.centres[n] : 0;
  if (!a.job) a.job = from.job;
}

// What was charged before holds for the whole line or not at all. If 10 were charged and the
// charge isn't good for more, a line of 12 gets nothing from here and is priced like any other. A
// kind of sale without the callback has no former charge either.
std::optional<former_charge> charged_before(const sale_block& m, int line, amount quantity) {
  const auto charged = m.sale->charged_before ? m.sale->charged_before(m, line) : std::nullopt;
  return charged && (charged->for_more || quantity <= charged->quantity) ? charged : std::nullopt;
}

// Each part comes from the first that has it: the sale whose goods come back, the column, the item, the
// customer, the company.
composite_account sales_account(const sale_block& m, const item_price& p, mlDMA marks_centre, int line) {
  // This chooses only where the account and centre of the column are read. The general sales
  // account further down comes from p.columns() in either case, which is the category where that
  // has the prices.
  const record_buffer* columns = m.sale->column_accounts_of_item ? p.item.get() : p.columns();
  const auto charged = charged_before(m, line, ordered_quantity(m, line));
  // The centre of the column is set at once, even behind an account that was charged before. Where
  // there is one, take_centres leaves the centres and the job of all later sources alone.
  composite_account a{charged ? charged->account : 0,
                      {occ_value(columns, inventory::value::column_centre, p.column)}};
  if (!a.account) a.account = occ_value(columns, inventory::value::column_account, p.column);
  // A copy, so the centre from the marks replaces the company's first one for this line alone. As
  // the company comes last, that centre counts only if neither the item nor the last line has one.
  composite_account company = m.default_line_account;
  if (marks_centre) company.centres[0] = marks_centre;
  for (const composite_account& from :
       {account_of_item(p.columns(), inventory::accounts::sales), m.last_line_account, company}) {
    // Account and centres are filled apart from each other: the account may come from the item and
    // the centres from the last line.
    if (!a.account) a.account = from.account;
    take_centres(a, from);
  }
  return a;
}

// The line's sales account has to be there already, because booked_with_sale reads its centres and
// job from the column.
void put_stock_account(const sale_block& m, field column, composite_account a,
                       const composite_account& company, int line) {
  // Without a default account or centre, and without a centre on the last line, the item's account
  // goes in as it is. Only the centre from the marks may then be added.
  if (company.account || company.centres[0] || m.last_line_account.centres[0]) {
    if (!a.account) a.account = company.account;
    a = booked_with_sale(m, a, line);
    // Has an effect only if neither the item's account nor the sales account brought a first
    // centre. The last line goes before the company here too.
    take_centres(a, m.last_line_account.centres[0] ? m.last_line_account : company);
  }
  if (!a.centres[0]) a.centres[0] = centre_of(marks_of(m, line));
  put_line_account(m, column, a, line);
}

// Any column but that of the costs is taken for the stock account.
void put_account_of_goods(const sale_block& m, const record_buffer* item, field column, int line) {
  if (column == m.at.cost_account)
    put_stock_account(m, column, account_of_item(item, inventory::accounts::cost), m.default_cogs_account,
                      line);
  else
    put_stock_account(m, column, account_of_item(item, inventory::accounts::inventory),
                      m.default_inventory_account, line);
}

// The sales account goes first, since the accounts of costs and stock take centres and job from
// it. A part that is paid with its kit gets no sales account of its own; its costs look at the
// kit's.
void put_accounts(const sale_block& m, const item_price& p, int line) {
  if (!is_paid_with_kit(m, line))
    put_line_account(m, m.at.sales_account, sales_account(m, p, centre_of(marks_of(m, line)), line), line);
  for (const field column : {m.at.cost_account, m.at.stock_account})
    put_account_of_goods(m, p.item.get(), column, line);
}

// The line --------------------------------------------------------------------------------------------------

// A price that was typed before the item stays where the item has none.
void write_price(sale_block& m, const item_price& p, amount price, int line) {
  const sale_fields& at = m.at;
  // Clears the mark of whatever price stood here, so a caller who wants to keep such a mark has to
  // read it before and set it again, as renew_price does.
  mark_agreed(at.price, line, agreed::no);
  const kit_role role = role_of(m, line);
  // Tells an empty price from a listed zero. Both give the amount 0, but only a kit whose price is
  // empty, on the item and on the line, has its money cleared.
  const bool has_none = !price && text_in(p.columns(), inventory::text::price, p.column).empty();
  if (role == kit_role::rolled_up) {
    at.component_price.put_number(price, line);
    clear_money(m, at.price, line);
    roll_up_from(m, line);
  } else if (role == kit_role::included || (role == kit_role::kit && has_none && !at.price.number(line))) {
    clear_money(m, at.price, line);
  } else if (price_on_screen(m, price) || !at.price.number(line)) {
    // Reached if the new price isn't zero on the screen, or if the line has none. So a zero from
    // the list never wipes out a price that is there.
    put_price(m, price, line);
  }
}

// A tool that is sharpened may have its own price for that, in cents.
amount price_of_sharpening(const sale_block& m, int line) {
  // Without the setting for sharpening the link is 0, and no serial is looked up.
  const record_ptr serial = get::read(T_AUX, get::global.sharpening ? m.at.serial().link(line) : 0);
  // The amount is kept in a field that is named for something else. It is brought from cents to
  // the 4 decimals of a price: 12.50 is 1250 there and 125000 here.
  return number_in(serial.get(), inventoryaux::text::pallet_quantity) * (quantity_one / money_one);
}

// Writes the code on the line as well as returning it. The rule's code replaces what stands there,
// unless the column is the current one; the default only fills an empty column. With no rule, a
// line that has "C" keeps it, which is why renew_price empties the column first.
std::string price_code_of(const sale_block& m, const price_rule& rule, int line) {
  const field column = m.at.price_code;
  if (!rule.price_code.empty() && !column.is_current()) column.put(rule.price_code, line);
  if (column.empty(line)) column.put(m.default_price_code, line);
  return column.text(line);
}

// Only an "N" in the price's column exempts; an empty mark means taxed. The flag is read from the
// item itself, even where its category has the prices.
bool is_taxed(const item_price& p) {
  return text_in(p.columns(), inventory::text::column_taxable, p.column) != "N" &&
         !has_flag(p.item, inventory::flags::never_taxed);
}

void price_for(sale_block& m, const record_ptr& item, amount quantity, int line) {
  const sale_fields& at = m.at;
  const customers_terms his(m);
  const price_rule rule = rule_for(his.terms, item);
  m.rule_discount = rule.discount;
  // The optional is asked and not its amount, so a rule that sets a price of 0 makes the price
  // special too.
  m.special_price = rule.price || !rule.price_code.empty();
  // price_code_of puts the code on the line before the price is looked up, so the price and the
  // code shown belong together.
  const item_price p = price_of(his.terms, item, price_code_of(m, rule, line), quantity, rule);
  write_price(m, p, p.price ? p.price : price_of_sharpening(m, line), line);
  const auto charged = charged_before(m, line, quantity);
  // The former price goes over the one just written. A price that write_price has cleared, as for
  // a part included in its kit, stays empty.
  if (charged && !at.price.empty(line)) put_money_or_none(m, at.price, charged->price, line);
  const bool is_same_item = current_pws()->has(flag::keep_description);
  if (!is_same_item) describe_line(m, item, line);
  // A typed cost survives only while the item is the same; with another item it is replaced.
  if (!is_same_item || !has_typed_cost(m, line)) put_issue_cost(m, line);
  if (!is_paid_with_kit(m, line) && !is_typed(at.taxable, line)) {
    // What was charged before decides alone. Otherwise the item's column and the document's
    // default both have to allow the tax.
    const bool taxed = charged ? charged->taxed : is_taxed(p) && m.default_taxable != 'N';
    at.taxable.put_linked(taxed ? "Y" : "N", 0, line);
  }
  put_accounts(m, p, line);
}
}

// A part that is paid with its kit looks at the account of the kit's line, as it has no sales
// account itself. An account with a first centre of its own comes back unchanged.
composite_account booked_with_sale(const sale_block& m, composite_account a, int line) {
  take_centres(a, m.at.sales_account.account(is_paid_with_kit(m, line) ? kit_above(m, line) : line));
  return a;
}

// The link of the price column is read here as one of the agreed marks, not as the number of a
// record.
static bool costs_as_category(const sale_block& m, int line) {
  return m.at.price.link(line) == static_cast<mlDMA>(agreed::as_category);
}

// The item that a line's price is that of.
static record_ptr priced_item(const sale_block& m, int line) {
  // Null only if the line has no item. A category is itself filed as an item, whose number is the
  // category's text; if none is found, the item stands for itself.
  record_ptr item = get::read(T_ITEM, m.at.item.link(line));
  if (!item || !costs_as_category(m, line)) return item;
  const std::string category = text_in(item.get(), inventory::text::category);
  record_ptr all = get::read(T_ITEM, get::find_exact(T_ITEM, inventory::index::number, category.c_str()));
  return all ? std::move(all) : std::move(item);
}

// The result keeps a reference to the item, so the caller's record_ptr has to outlive it. A
// temporary is good only where the price is taken in the same expression, as in put_list_price.
// Without an item an empty rule is used.
static item_price price_on_line(const sale_block& m, const record_ptr& item, int line, amount quantity,
                                amount discount) {
  const customers_terms his(m, discount);
  const price_rule rule = item ? rule_for(his.terms, item) : price_rule{};
  return price_of(his.terms, item, m.at.price_code.text(line), quantity, rule);
}

static item_price price_on_line(const sale_block& m, const record_ptr& item, int line, amount quantity) {
  return price_on_line(m, item, line, quantity, m.name_rate);
}

amount list_price(const sale_block& m, int line, amount quantity) {
  return list_price_less(m, line, quantity, m.name_rate);
}

// Gives 0 without an item. A former charge is returned as it stands, while a list price is
// converted and rounded as the screen shows it, so that it can be compared with the price on a
// line.
amount list_price_less(const sale_block& m, int line, amount quantity, amount discount) {
  const record_ptr item = priced_item(m, line);
  if (!item) return 0;
  if (const auto charged = charged_before(m, line, quantity)) return charged->price;
  return price_on_screen(m, in_document_currency(m, price_on_line(m, item, line, quantity, discount).price));
}

void put_list_price(const sale_block& m, int line, amount quantity) {
  // The former price is already money of the document and goes in by put_money. The list price is
  // handed to put_price unconverted, as write_price does.
  if (charged_before(m, line, quantity))
    put_money(m, m.at.price, list_price(m, line, quantity), line);
  else
    put_price(m, price_on_line(m, priced_item(m, line), line, quantity).price, line);
}

bool has_customers_money(mlDMA account) {
  constexpr std::int64_t kinds = gl::flags::receivable | gl::flags::prepayment | gl::flags::prepayment_2;
  return fixed_int(get::read(T_GL, account).get(), gl::fixed::flags) & kinds;
}

bool is_taxed(const sale_block& m, int line) {
  const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
  // A text or a mere amount is taxed unless it is freight or goes to an account that holds
  // customers' money, such as a prepayment.
  if (!item) return !is_freight(m.at, nullptr, line) && !has_customers_money(m.at.sales_account.link(line));
  // The price is worked out though only its column is wanted: a quantity break may have moved it
  // to another column, which has a taxable mark of its own.
  return is_taxed(price_on_line(m, item, line, ordered_quantity(m, line)));
}

static const char* usual_taxable(const sale_block& m, int line) {
  const auto charged = charged_before(m, line, ordered_quantity(m, line));
  const bool taxed = charged ? charged->taxed : m.default_taxable != 'N' && is_taxed(m, line);
  return taxed ? "Y" : "N";
}

bool is_taxed_as_usual(const sale_block& m, int line) {
  return m.at.taxable.text(line) == usual_taxable(m, line);
}

void mark_taxed(const sale_block& m, int line) { m.at.taxable.put_linked(usual_taxable(m, line), 0, line); }

// Another account was typed: a line without an item is taxed by that. True: it has to be added up again.
static bool follow_account(const sale_block& m, int line) {
  // Remembered before the mark is renewed, as only a real change calls for new totals. Empty and
  // typed marks are left alone.
  const std::string before = m.at.taxable.text(line);
  if (m.at.item.link(line) || before.empty() || is_typed(m.at.taxable, line)) return false;
  mark_taxed(m, line);
  return m.at.taxable.text(line) != before;
}

static bool is_taxed_as_ordered(const sale_block& m, const record_buffer* order, int line) {
  // 0 stands for a line that isn't on the order, or for no order; then nothing was typed there.
  const int from = order ? line_on_order(m, order, line) : 0;
  return from && tells_typed(text_in(order, ko::text::lines_typed, from), "TX");
}

// A stored line doesn't tell whether its mark was typed, nor does one that an order has brought: then it
// isn't what followed from the customer, or the order tells.
void follow_exemption(const sale_block& m, char taxable_before) {
  if (m.default_taxable == taxable_before) return;
  const record_ptr order = get::read(T_ORDER, m.sale->made_from ? m.sale->made_from(m).link() : 0);
  const bool may_be_agreed = m.doc_address || order;
  for (int line = last_line(m); line > 0; --line) {
    const std::string mark = m.at.taxable.text(line);
    if (mark.empty() || is_typed(m.at.taxable, line)) continue;
    // The usual mark is worked out with the former default, because the document already has the
    // new one. If the former was 'N' and the line says "Y", somebody has decided that, and on a
    // filed document or one from an order the mark is kept as agreed.
    const char* usual = taxable_before != 'N' && is_taxed(m, line) ? "Y" : "N";
    if (may_be_agreed && (mark != usual || is_taxed_as_ordered(m, order.get(), line)))
      mark_agreed(m.at.taxable, line);
    else
      mark_taxed(m, line);
  }
}

void keep_untaxed(const sale_block& m, int line) {
  if (has_flag(get::read(T_ITEM, m.at.item.link(line)), inventory::flags::never_taxed))
    m.at.taxable.put("N", line);
}

// Another customer ------------------------------------------------------------------------------------------

// A text that has no account charges nothing.
static void put_usual_accounts(const sale_block& m, int line) {
  // The accounts go by the item's own prices here, not by priced_item, so a line sold as its
  // category still asks for its own item.
  if (const record_ptr item = get::read(T_ITEM, m.at.item.link(line))) {
    put_accounts(m, price_on_line(m, item, line, ordered_quantity(m, line)), line);
  } else if (m.at.sales_account.link(line)) {
    // Emptied first, so that no centre or job of the old account is left when the default is put.
    m.at.sales_account.put_account({}, line);
    put_default_account(m, line);
  }
}

static void begin_with_usual_account(sale_block& m, mlDMA customer) {
  // The reset comes first, so that it can't undo what take_sales_accounts brings from the
  // customer.
  m.default_line_account = m.usual_line_account;
  take_sales_accounts(m, customer_record(customer).get());
}

bool take_account_above(sale_block& m, int line) {
  // 0 means that no account was typed above; then last_line_account stays as it is.
  const int typed = account_typed_above(m.at.sales_account, line);
  if (typed) m.last_line_account = m.at.sales_account.account(typed);
  return typed;
}

// A mistyped account holds no longer for what is sold next: that has the one that was typed above, or else
// the customer's or the company's.
static void account_emptied(sale_block& m, int line) {
  composite_account wrong = m.at.sales_account.account(line);
  // The job is left out of the comparison, as the usual account is kept without the one that was
  // typed for this line.
  wrong.job = 0;
  if (m.usual_line_account == wrong)  // since the document was filed with it
    m.usual_line_account = company_account(m, defaults::accounts::sales);
  begin_with_usual_account(m, m.at.customer.link());
  if (take_account_above(m, line)) m.default_line_account = m.last_line_account;
}

// For as long as this object lives, lines are reckoned as if no account had been typed. The
// default is saved before the body replaces it.
untyped_default::untyped_default(sale_block& b, mlDMA customer) : m(b), typed(m.default_line_account) {
  begin_with_usual_account(m, customer);
}

untyped_default::~untyped_default() {
  // More than a restoring: a default that isn't the usual account also becomes that of the last
  // line. Whoever must leave last_line_account as it was saves it before and puts it back after
  // this object is gone, not earlier.
  if (!(typed == m.usual_line_account)) m.last_line_account = typed;
  m.default_line_account = typed;
}

// Finds out what was typed by trying: it puts the usual accounts on the line, compares, and puts
// back what stood there. The caller has to set up the defaults first, mostly by an
// untyped_default, since they decide what is usual.
static void note_typed_accounts(const sale_block& m, int line, std::vector<typed_account>& typed) {
  std::vector<typed_account> stood;
  for (const field column : {m.at.sales_account, m.at.cost_account, m.at.stock_account})
    if (column) stood.push_back({column, line, column.account(line), false});
  // Done for all columns before any is put back, because the usual accounts of costs and stock
  // depend on the sales account.
  put_usual_accounts(m, line);
  for (typed_account& a : stood) {
    const composite_account usual = a.column.account(line);
    const bool is_usual = usual == a.account;
    // The same account with other centres or another job. If 4000 is usual and 4000 with job J100
    // stood there, only the job is kept: where 4100 is usual later, the line gets 4100 with J100.
    a.parts_alone = !is_usual && usual.account == a.account.account;
    a.column.put_account(a.account, line);
    // An account marked as typed is noted even if it equals the usual one, and is then kept whole.
    if (!is_usual || is_typed(a.column, line)) typed.push_back(a);
  }
}

static void move_costs_of(const sale_block& m, const composite_account& before, const composite_account& now,
                          int line) {
  const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
  for (const auto& [column, place] : {std::pair{m.at.cost_account, inventory::accounts::cost},
                                      {m.at.stock_account, inventory::accounts::inventory}}) {
    composite_account a = column.account(line);
    // Costs move only if they still had the centres and the job of the sale, and the item
    // prescribes no centre for them. Their account stays; only centres and job are replaced.
    if (!a.account || a.job != before.job || !std::ranges::equal(a.centres, before.centres) ||
        account_of_item(item.get(), place).centres[0])
      continue;
    std::ranges::copy(now.centres, std::begin(a.centres));
    a.job = now.job;
    column.put_account(a, line);
  }
}

// The sale goes to another account, and so does what it costs.
static void move_costs(const sale_block& m, const composite_account& before, const composite_account& now,
                       int line) {
  move_costs_of(m, before, now, line);
  if (role_of(m, line) != kit_role::kit) return;
  // The parts stand right below their kit, so the first line that isn't paid with it ends the
  // search.
  for (int part = line + 1; is_paid_with_kit(m, part); ++part) move_costs_of(m, before, now, part);
}

// A job that is typed alone belongs to the usual account of the item, or to the one that a mere text has got.
static void sales_account_typed(const sale_block& m, const composite_account& typed, int line) {
  const field column = m.at.sales_account;
  // Read before the column is overwritten; move_costs needs it to tell which costs had followed
  // the sale.
  const composite_account before = column.account(line);
  column.put_parts(typed, line);
  // Something was typed, but no account: a centre or a job alone.
  if (!typed.account && !(typed == composite_account{})) {
    if (before.account && !m.at.item.link(line)) {
      composite_account now = typed;
      now.account = before.account;
      column.put_account(now, line);
    }
    put_default_account(m, line);
    current_pws()->lower(flag::changed);  // he hasn't typed the account that stands there now
  }
  // An emptied account is filled again only where the line charges something.
  if (typed == composite_account{} && m.at.line_amount.number(line)) {
    put_default_account(m, line);
    follow_order_where_emptied(m, column, line);
  }
  // Read from the column again, since a default may have replaced what was typed.
  move_costs(m, before, column.account(line), line);
}

void put_typed_account(const sale_block& m, const typed_account& typed) {
  const composite_account before = typed.column.account(typed.line);
  composite_account now = typed.account;
  // Only centres and job are laid over the account that is usual now.
  if (typed.parts_alone) now.account = before.account;
  typed.column.put_account(now, typed.line);
  if (typed.column == m.at.sales_account) move_costs(m, before, now, typed.line);
}

// To be called with the former customer, so that his usual accounts don't pass for typed ones. The
// result is for renew_accounts, once the document has the new customer.
std::vector<typed_account> typed_accounts(sale_block& m, mlDMA former_customer) {
  const untyped_default as_begun(m, former_customer);
  std::vector<typed_account> typed;
  for (int line = 1, last = last_line(m); line <= last; ++line) note_typed_accounts(m, line, typed);
  return typed;
}

void renew_accounts(sale_block& m, const std::vector<typed_account>& typed) {
  const untyped_default as_begun(m, m.at.customer.link());
  // From the top down, so that a kit has its sales account before its parts take centres from it.
  // The typed accounts follow only when all lines are done, as that of a kit may move the costs of
  // parts below.
  for (int line = 1, last = last_line(m); line <= last; ++line) put_usual_accounts(m, line);
  for (const typed_account& a : typed) put_typed_account(m, a);
}

namespace {

// Those that have followed the account which was typed on the line, while that stands there.
class lines_below_account {
 public:
  // Has to be made while the old account still stands on the line, for the followers are known by
  // having just that account.
  lines_below_account(sale_block& b, int line) : m(b) {
    const field column = m.at.sales_account;
    if (!was_typed(column, line)) return;
    const composite_account last = m.last_line_account, next = m.default_line_account;
    // With the line's account as last and as default, note_typed_accounts takes it for the usual
    // one. Both are put back below.
    m.last_line_account = m.default_line_account = column.account(line);
    for (int below = line + 1, end = last_line(m); below <= end && !is_typed(column, below); ++below) {
      std::vector<typed_account> own;
      note_typed_accounts(m, below, own);
      // Another sales account stands there although it wasn't marked as typed; such a line doesn't
      // follow.
      if (std::ranges::count(own, column, &typed_account::column)) continue;
      lines.push_back(below);
      typed.insert(typed.end(), own.begin(), own.end());
    }
    m.last_line_account = last;
    m.default_line_account = next;
  }
  bool follow() const {
    bool is_taxed_otherwise = false;
    for (const int line : lines) {
      put_usual_accounts(m, line);
      follow_order_where_emptied(m, m.at.sales_account, line);
      // With |= each line gets its new mark, even after one has already changed.
      is_taxed_otherwise |= follow_account(m, line);
    }
    for (const typed_account& a : typed) put_typed_account(m, a);
    return is_taxed_otherwise;
  }

 private:
  sale_block& m;
  std::vector<int> lines = {};
  std::vector<typed_account> typed = {};  // for costs and stock
};
}

bool line_account_typed(sale_block& m, const composite_account& typed, int line) {
  // The order matters. The followers are gathered and account_emptied reads the wrong account
  // before sales_account_typed overwrites it; only then can the others follow.
  const lines_below_account below(m, line);
  if (typed == composite_account{}) account_emptied(m, line);
  sales_account_typed(m, typed, line);
  const bool others_are = below.follow();
  return follow_account(m, line) || others_are;
}

void cost_account_emptied(sale_block& m, field column, int line) {
  const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
  if (!item) return;
  const composite_account last = m.last_line_account;
  {
    const untyped_default as_begun(m, m.at.customer.link());
    put_account_of_goods(m, item.get(), column, line);
  }
  // After the block, because the end of as_begun may have changed it.
  m.last_line_account = last;
}

std::vector<typed_account> typed_accounts_on(sale_block& m, int line) {
  const composite_account last = m.last_line_account;
  std::vector<typed_account> typed;
  {
    const untyped_default as_begun(m, m.at.customer.link());
    note_typed_accounts(m, line, typed);
  }
  m.last_line_account = last;
  return typed;
}

// The lines whose centre came by itself, not by typing. A part goes with its kit, which is already
// in the list because the lines are taken from the top.
std::vector<int> lines_in_own_centres(sale_block& m) {
  const field column = m.at.sales_account;
  const auto has_usual_account = [&](int line) {
    return !std::ranges::count(typed_accounts_on(m, line), column, &typed_account::column);
  };
  std::vector<int> lines;
  for (int line = 1, last = last_line(m); line <= last; ++line) {
    const bool is_own = is_paid_with_kit(m, line)
                            ? std::ranges::count(lines, kit_above(m, line)) != 0
                            : column.account(line).centres[0] && has_usual_account(line);
    if (is_own) lines.push_back(line);
  }
  return lines;
}

accounts_of_line::accounts_of_line(sale_block& b, int line) : m(b), last(m.last_line_account) {
  bool is_as_begun = m.at.item.link(line);
  for (typed_account a : typed_accounts_on(m, line)) {
    // Any sales account that was noted, typed or not, keeps the usual defaults from being set for
    // the line.
    if (a.column == m.at.sales_account) is_as_begun = false;
    const bool is_his = is_typed(a.column, line);
    // Behind an account that another line has left here, the clerk has typed "+J100" alone.
    a.parts_alone |=
        a.account.account == m.default_line_account.account && !(a.account == m.default_line_account);
    if (!is_his && !a.parts_alone) continue;
    // An account that the clerk typed is put back whole; of any other only centres and job are,
    // over the account that the line has by then.
    a.parts_alone = !is_his;
    told.push_back(a);
  }
  if (is_as_begun) as_begun.emplace(m, m.at.customer.link());
}

accounts_of_line::~accounts_of_line() {
  // The typed accounts go back while the usual defaults still hold. Then as_begun ends, which may
  // change last_line_account, and so that is restored last.
  for (const typed_account& a : told) put_typed_account(m, a);
  as_begun.reset();
  m.last_line_account = last;
}

void price_by_code(sale_block& m, int line, const std::string& former_code) {
  const field code = m.at.price_code;
  const std::string now = code.text(line);
  const composite_account last = m.last_line_account;
  {
    const untyped_default as_begun(m, m.at.customer.link());
    std::vector<typed_account> typed;
    // The former code comes back for a moment, since accounts and tax mark may depend on the
    // price's column. With the new code, what followed from the old one would pass for typed.
    code.put(former_code, line);
    note_typed_accounts(m, line, typed);
    // A mark that isn't the usual one was agreed on, here or on the order.
    const std::string agreed_mark = is_taxed_as_usual(m, line) ? "" : m.at.taxable.text(line);
    code.put(now, line);
    price_again(m, line);
    if (!agreed_mark.empty()) m.at.taxable.put(agreed_mark, line);
    std::erase_if(typed, [](const typed_account& a) { return !a.account.account; });  // it had no price yet
    for (const typed_account& a : typed) put_typed_account(m, a);
  }
  m.last_line_account = last;
}

// At the till an amount may have been typed over the price, which stands all the same.
static bool has_own_price(const sale_block& m, int line) {
  return how_agreed(m.at.price, line) == agreed::by_clerk || is_typed(m.at.price, line);
}

// A stored part of an order has the price of the whole.
static amount priced_quantity(const sale_block& m, int line) {
  // If 100 were ordered and 40 are on this filed document, the price is that for 100, with its
  // quantity break. A whole of 0 falls back on the line's own quantity.
  const bool may_be_part = m.doc_address && m.sale->quantity_on_order;
  const amount whole = may_be_part ? m.sale->quantity_on_order(m, line) : 0;
  return whole ? whole : ordered_quantity(m, line);
}

// The list may have changed since a document was filed: then its price stays.
static bool costs_as_listed(const sale_block& m, int line) {
  const record_ptr item = priced_item(m, line);
  if (!item || has_own_price(m, line)) return false;
  if (how_agreed(m.at.price, line) == agreed::by_amount) return true;  // it goes with that
  const amount quantity = priced_quantity(m, line);
  const kit_role role = role_of(m, line);
  // A part that is rolled up has its price apart and unconverted, as write_price puts it, so it is
  // compared before conversion.
  if (role == kit_role::rolled_up)
    return m.at.component_price.number(line) == price_on_line(m, item, line, quantity).price;
  const bool has_none = role == kit_role::included || role == kit_role::unpriced;
  return has_none || m.at.price.number(line) == list_price(m, line, quantity);
}

// No record keeps that flowers were sold as any of their category: their price tells it.
static bool costs_as_its_category(const sale_block& m, int line) {
  if (!floral_mode() || how_agreed(m.at.price, line) != agreed::no) return false;
  // The mark is set on trial, because priced_item looks at it to choose the category. It stays if
  // the price fits and is taken back if not, so filed_at_list may leave new marks on the lines.
  mark_agreed(m.at.price, line, agreed::as_category);
  if (costs_as_listed(m, line)) return true;
  mark_agreed(m.at.price, line, agreed::no);
  return false;
}

std::vector<int> filed_at_list(const sale_block& m) {
  std::vector<int> lines;
  for (int line = m.doc_address || m.is_copy ? last_line(m) : 0; line > 0; --line)
    if (costs_as_listed(m, line) || costs_as_its_category(m, line)) lines.push_back(line);
  return lines;
}

static bool renew_price(sale_block& m, int line, bool is_listed) {
  const record_ptr item = priced_item(m, line);
  if (!item) return false;
  const bool own_code = how_agreed(m.at.price_code, line) == agreed::by_clerk,
             is_settled = m.doc_address || how_agreed(m.at.price, line) == agreed::by_document;
  // A settled price that wasn't the list's stays. Its code is then marked as the former
  // customer's, unless the clerk chose it.
  if (is_settled && !is_listed && !has_own_price(m, line)) {
    if (!own_code) mark_agreed(m.at.price_code, line, agreed::with_former_customer);
    return false;
  }
  const bool as_category = costs_as_category(m, line);
  const amount quantity = priced_quantity(m, line);
  const customers_terms his(m);
  const price_rule rule = rule_for(his.terms, item);
  // Emptied so that the new rule or default can fill it; this happens even if the price itself
  // stays because of the next test.
  if (!own_code) m.at.price_code.put("", line);
  const std::string code = own_code ? m.at.price_code.text(line) : price_code_of(m, rule, line);
  if (has_own_price(m, line) || charged_before(m, line, quantity)) return false;
  const auto charged = [&] {  // with its kit, or by itself
    return std::pair{m.at.component_price.number(line), m.at.line_amount.number(line)};
  };
  const auto before = charged();
  const item_price p = price_of(his.terms, item, code, quantity, rule);
  write_price(m, p, p.price, line);
  // write_price has cleared this mark, and without it the next look would price the item by
  // itself.
  if (as_category) mark_agreed(m.at.price, line, agreed::as_category);
  settle_line(m, line);
  // Only a change of the component price or of the line's amount counts; then the cost follows and
  // the caller adds up again.
  if (charged() == before) return false;
  follow_price_with_cost(m, line);
  return true;
}

bool renew_prices(sale_block& m, const std::vector<int>& listed) {
  bool changed = false;
  // The former state is kept and put back, so this may run inside another step that is busy
  // already.
  const bool busy = std::exchange(m.line_busy, true);
  for (int line = last_line(m); line > 0; --line)
    changed |= renew_price(m, line, std::ranges::count(listed, line));
  if (changed) sum_up_hidden_lines(m);
  m.line_busy = busy;
  return changed;
}

static std::string usual_price_code(const sale_block& m, int line) {
  const record_ptr item = priced_item(m, line);
  const std::string of_rule = item ? rule_for(customers_terms(m).terms, item).price_code : "";
  return of_rule.empty() ? m.default_price_code : of_rule;
}

// What a filed document has sold at the list of the wrong day is sold at that of the right one. An order's
// prices are agreed, and a price code that isn't the usual one was typed.
static std::vector<int> at_list_of_wrong_day(const sale_block& m) {
  if (m.sale->made_from && m.sale->made_from(m).link()) return {};
  const auto has_usual_code = [&m](int line) {
    return m.at.price_code.text(line) == usual_price_code(m, line);
  };
  const std::string right = m.at.date.text();
  // Prices and rules go by the date in this column, so the former day is put there while the lines
  // are compared. The codes have to be compared before the right date returns, too.
  m.at.date.put(current_pws()->before_text);
  std::vector<int> lines = filed_at_list(m), with_usual_code;
  std::ranges::copy_if(lines, std::back_inserter(with_usual_code), has_usual_code);
  m.at.date.put(right);
  // A line drops out if its price is also that of the right day, unless its code was the usual one
  // on the wrong day and no longer is.
  std::erase_if(lines, [&](int line) {
    const bool has_another_code = std::ranges::count(with_usual_code, line) && !has_usual_code(line);
    return !has_another_code && costs_as_listed(m, line);
  });
  return lines;
}

bool follow_list_of_day(sale_block& m) {
  const bool busy = std::exchange(m.line_busy, true);
  bool changed = follow_rate_of_day(m);
  const std::vector<int> lines = m.doc_address ? at_list_of_wrong_day(m) : std::vector<int>();
  if (!m.doc_address) changed |= renew_prices(m);
  // Passed as listed, or renew_price would leave the price of a filed document alone.
  for (const int line : lines) changed |= renew_price(m, line, true);
  if (changed) sum_up_hidden_lines(m);
  m.line_busy = busy;
  return changed;
}

bool may_be_unpriced(field item, field price, int line, bool comes_back) {
  const char* const nothing = comes_back ? "Take it back for nothing" : "Give it away";
  return may_file_anyway(item.text(line) + " has no price yet. " + nothing, price, line);
}

// The item may be missing.
composite_account column_account(const sale_block& m, const record_ptr& item, int line) {
  constexpr mlDMA no_marks_centre = 0;
  const item_price price = price_on_line(m, item, line, ordered_quantity(m, line));
  return sales_account(m, price, no_marks_centre, line);
}

void price_line(sale_block& m, int line) {
  // Cleared before the line is known to have an item, so that a text doesn't keep the discount of
  // the line priced before it.
  m.rule_discount = m.special_price = false;
  const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
  if (!item) return;
  price_for(m, item, ordered_quantity(m, line), line);
  test_stock(m, line);
  settle_line(m, line);
}

// Sales orders and quotations that are taken over, and the customer's own order number.
#include "modules/selling/orders.h"
#include <optional>
#include "dataset/dataset.h"
#include "get/row_list.h"
#include "keyin/keyin.h"
#include "life.h"
#include "lines.h"
#include "modules/document/by_name.h"
#include "modules/document/open_orders.h"
#include "modules/document/order_lines.h"
#include "modules/document/typed.h"
#include "modules/selling/accounts.h"
#include "rightskit/rightskit.h"
#include "tables/ar.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/ko.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "till.h"

namespace {

// Finding the order -----------------------------------------------------------------------------------------

record_ptr order_at(const nv_block& m, mlDMA address) {
  return order_without(m, sales_orders, get::read(T_ORDER, address), nv::value::order);
}

bool is(const record_buffer* order, std::uint32_t flags) {
  return fixed_int(order, ko::fixed::flags) & flags;
}

// "1001/O" is an order, "1001/Q" a quotation.
wanted take_kind(std::string& typed) {
  const bool star = typed.ends_with('*');
  for (const auto& [mark, kind] : {std::pair{"/O", wanted::orders}, {"/Q", wanted::quotations}})
    if (const int at = text_find_nocase(typed.c_str(), mark)) {
      typed.resize(at - 1);
      if (star) typed += '*';
      return kind;
    }
  return wanted::any;
}

// Those of the invoice's customer, or all while it has none.
mlDMA pick_order(const nv_block& m, wanted kind) {
  using namespace get::shown_as;
  get::row_list list("Open orders and quotations", "",
                     {{"Order", 100, get::shown_as::key},
                      {"Date", 70, visible | centred | date},
                      {"O/Q", 30, visible | centred},
                      {"CycleCd", 80},
                      {"Exp", 60},
                      {"Description", 250}});
  const auto add_row = [&](const record_buffer* r, std::vector<pick_row>& rows) {
    const bool quoted = is(r, ko::flags::quoted);
    const std::string cycle = text_in(r, ko::text::standing);
    const std::string expiry = !quoted ? cycle : has_expired(m, r) ? "{{c=ired}}expired{{c=}}" : "";
    rows.push_back({.value = head_of(r)->address,
                    .cells = {text_in(r, ko::text::number), short_date(fixed_int(r, ko::fixed::date)),
                              quoted ? "Q" : "O", cycle, expiry, text_in(r, ko::text::description)}});
  };
  return choose_sorted_or_tell(
      list,
      {current_database(),
       {open_orders_of(m.at.customer.link(), kind)},
       add_row,
       {get::index_in(T_ORDER, ko::index::number)}},
      kind == wanted::quotations ? "Customer has no open quotes" : "Customer has no open orders");
}

void warn_of_state(const nv_block& m, const record_buffer* order) {
  if (is(order, ko::flags::completed))
    show_alert(alert::plain, is(order, ko::flags::quoted) ? "This quote has been completed"
                                                          : "This sales order has been completed");
  if (has_expired(m, order)) show_alert(alert::plain, "This quote has expired");
  unhelp();
}

// The head --------------------------------------------------------------------------------------------------

// A floral invoice goes by the days of its order: when it ships, and until when. One that the clerk has typed
// stays: it isn't the day that an order has brought, which stands behind the field.
using day_of_order = std::pair<field, fixed_place>;
std::array<day_of_order, 2> days_of_order(const nv_block& m) {
  return {{{m.own.ship_date, ko::fixed::ship_date}, {m.own.due_date, ko::fixed::cancel_date}}};
}

void copy_days(const nv_block& m, const record_buffer* order) {
  for (const auto& [to, from] : days_of_order(m)) {
    const std::uint16_t day = day_in(order, from);
    if (!to.empty() && to.day() != to.link()) continue;
    to.put_day(day);
    to.put_link(day);
  }
}

void drop_days(const nv_block& m, const record_buffer* order) {
  for (const auto& [to, from] : days_of_order(m))
    if (to.day() == day_in(order, from)) to.put("");
}

// What the order leaves open stays as it is. So does what the clerk has typed since the invoice had an order,
// also when this one replaces a wrong one.
void copy_head(nv_block& m, const record_buffer* order) {
  const sale_fields& at = m.at;
  const auto stays = [&m](field f) { return m.headed_by && is_typed(f); };
  for (const auto& [to, from] :
       {std::pair{at.ship_to, ko::value::ship_to}, {at.salesman, ko::value::salesman}}) {
    const mlDMA address = occ_value(order, from, 1);
    const std::string code = get::number_of(T_NAME, address);
    if (!code.empty() && !stays(to)) to.put_linked(code, address);
  }
  look_up_tax(m);
  const std::pair<field, int> texts[] = {
      {at.one_time_name, ko::text::one_time_name}, {m.own.fo, ko::text::fo},
      {at.ship_via, ko::text::ship_via},           {at.customers_order, ko::text::customers_order},
      {at.ordered_by, ko::text::ordered_by},       {m.own.t1, ko::text::tn}};
  for (const auto& [to, from] : texts)  // the address of a new customer stands below his name
    if (const column lines(order, from); lines.lines() && !stays(to)) lines.put_into(0, to);
  if (build.by_box) copy_days(m, order);
  if (const std::string terms = text_in(order, ko::text::terms); !terms.empty() && !stays(at.terms))
    take_terms(m, m.cash_terms_forced == cash_terms::forced ? "CASH," + terms : terms);
  // A quotation has the company's, whatever the customer's own is.
  const mlDMA receivable = is_quotation(order) ? 0 : occ_value(order, ko::value::account, 1);
  if (receivable && !stays(at.receivable_account))
    at.receivable_account.put_account({receivable, {occ_value(order, ko::value::account, 2)}});
  const auto day = static_cast<std::uint16_t>(fixed_int(order, ko::fixed::date));
  if (day && text_in(order, ko::text::standing).empty()) m.own.order_date.put_day(day);
}

// The lines -------------------------------------------------------------------------------------------------

// The order's own account holds; what it lacks is found as for a typed line. A mark's centre comes first.
void copy_accounts(nv_block& m, const record_buffer* order, int from, const record_ptr& item, int line) {
  const mlDMA marks_centre = centre_of(marks_of(m, line));
  composite_account sales = masked_account(column_account(m, item, line), m.account_mask);
  const composite_account own = order_account(sales_orders, order, from);
  for (int n = 0; n < own.parts; ++n)
    if (own[n]) sales[n] = own[n];
  if (marks_centre) sales.centres[0] = marks_centre;
  m.at.sales_account.put_account(sales, line);
  if (!item) {
    const bool is_typed_there = tells_typed(text_in(order, ko::text::lines_typed, from), "AC");
    if (is_typed_there) mark_typed(m.at.sales_account, line);  // texts below follow it
    return;
  }
  for (const auto& [column, place] : {std::pair{m.at.cost_account, inventory::accounts::cost},
                                      {m.at.stock_account, inventory::accounts::inventory}}) {
    const mlDMA account = occ_value(item.get(), inventory::value::accounts, place);
    const mlDMA centre =
        marks_centre ? marks_centre : occ_value(item.get(), inventory::value::accounts, place + 1);
    if (!account) continue;
    const composite_account cost = booked_with_sale(m, {account, {centre}}, line);
    column.put_account(masked_account(cost, m.account_mask), line);
  }
}

void note_sharpening(const nv_block& m, int line) {
  const record_ptr serial = get::read(T_AUX, m.at.serial().link(line));
  const std::string text = m.at.description.text(line);
  if (serial && get::global.sharpening && !get::holds(text, "TIMES SHARPENED"))
    m.at.description.put(text + times_sharpened(serial), line);
}

// The floral invoice says for each line whom the order names for it, and which nursery is paid for it.
void copy_names(const nv_block& m, const record_buffer* order, int from, int line) {
  for (const auto& [to, value] : {std::pair{m.own.sf, ko::value::second_nursery},
                                  {m.own.s2, ko::value::line_name_1},
                                  {m.own.xd, ko::value::line_name_2}})
    put_name(to, occ_value(order, value, from), line);
  m.at.columns[0].put(get::number_of(T_NAME, occ_value(order, ko::value::nursery, from)), line);
}

// In the currency of the invoice. Of an order in another one only the prices are converted.
order_lines agreed_lines(const record_buffer* order) {
  if (is_in_orders_currency(order)) return told_lines_of(order);
  return current_pws()->has(flag::foreign_currency) ? order_lines{} : lines_of(order);
}

// Gives the last line that it has filled.
int copy_order_line(nv_block& m, const record_buffer* order, const order_lines& lines, int from, int line) {
  const sale_fields& at = m.at;
  const auto text = [&](int field) { return text_in(order, field, from); };
  const auto value = [&](int field) { return occ_value(order, field, from); };
  const std::pair<field, int> columns[] = {
      {at.ordered, ko::text::open},          {at.shipped, ko::text::open},
      {at.line_codes, ko::text::kit_mark},   {at.kit, ko::text::kit_code},
      {at.price_code, ko::text::price_code}, {at.component_price, ko::text::component_price}};
  for (const auto& [to, field] : columns) to.put(text(field), line);
  at.order_line.put(number_of_line(sales_orders, order, from), line);
  if (is_firm("ZEMLOT")) at.columns[2].put(text(ko::text::column_2), line);
  if (at.price_code.empty(line)) at.price_code.put(m.default_price_code, line);
  const record_ptr item = get::read(T_ITEM, value(ko::value::item));
  if (item)
    put_item(m, value(ko::value::item),
             {value(ko::value::serial), value(ko::value::lot), value(ko::value::location)}, line);

  if (!put_agreed_price(m, order, from, line) && at.kit.empty(line)) price_line(m, line);
  if (!at.sales_account.link(line)) copy_accounts(m, order, from, item, line);
  if (item)
    put_issue_cost(m, line);
  else if (const amount cost = number_in(order, ko::text::unit_cost, from))
    put_home_money(m, at.cost, cost, line);
  if (!text(ko::text::taxable).empty()) at.taxable.put(text(ko::text::taxable), line);
  if (is_quotation(order)) keep_untaxed(m, line);
  const std::string description = text(ko::text::description);
  at.description.put(description.empty() ? text_in(item.get(), inventory::text::description) : description,
                     line);
  settle_line(m, line);
  charge_as_agreed(m, lines, from, line);
  if (build.by_box) copy_names(m, order, from, line);

  const int first = line;
  if (has_flag(item, inventory::flags::mark_required) && !marks_of(m, line).any()) require_marks(m, line);
  for (int n = first; n <= line; ++n) note_sharpening(m, n);
  return line;
}

// What is still open of each line. A standing order also brings those that never had a quantity.
std::vector<int> lines_to_ship(const record_buffer* order) {
  const bool standing = !text_in(order, ko::text::standing).empty();
  int count = occ_count_values(order, ko::value::item);
  for (const int field : {ko::text::open, ko::text::unit_price, ko::text::description})
    count = std::max(count, occ_count(order, field));
  std::vector<int> lines;
  for (int from = 1; from <= count; ++from)
    if (quantity_of(occ_text(order, ko::text::open, from)) ||
        (standing && !quantity_of(occ_text(order, ko::text::ordered, from))))
      lines.push_back(from);
  return lines;
}

// In front of what the clerk has added to a wrong order's lines, but for what he has put `ahead` of them:
// they are in his box.
void copy_lines(nv_block& m, const record_buffer* order, int ahead) {
  const int added = last_line(m);
  int line = added;
  m.line_busy = true;
  order_lines told = agreed_lines(order);
  for (const int from : lines_to_ship(order)) {
    take_part(told, from, text_in(order, ko::text::open, from), shipped_before(order, from));
    line = copy_order_line(m, order, told, from, line + 1);
  }
  put_behind(m, added);
  if constexpr (build.by_box) {
    mark_boxes(m);
    share_out_categories(m);
  }
  sum_up_hidden_lines(m);  // of which only a part may come
  m.line_busy = false;
  const int brought = last_line(m) - added;
  mark_agreed_lines(m, brought);
  put_first(m, brought, ahead);
}

// With an order, where that may have lost its line since.
bool has_come(const nv_block& m, int line) { return m.at.order_line.number(line) != 0; }

// That the clerk has added, or given another item. Components go with their kit.
std::vector<int> lines_beside(const nv_block& m, const record_buffer* order) {
  const open_lines ordered(sales_orders, order);
  std::vector<int> added;
  bool is_added = false;
  for (int line = 1, last = last_line(m); line <= last; ++line) {
    if (is_blank(m, line)) continue;
    const int from = ordered.line_numbered(m.at.order_line.number(line));
    if (!is_component(m, line))
      is_added = !has_come(m, line) ||
                 (from && ordered.goods[from].item != m.at.item.link(line) && is_typed(m.at.item, line));
    if (is_added) added.push_back(line);
  }
  return added;
}

// A wrong order was named first. Its lines go again, and so does what an account that was typed there has
// meant for the next ones. Gives how many lines of the clerk's own stood ahead of them; none: all stay. A
// filed invoice keeps them where the right one has nothing to ship. And where that has goods that the clerk
// has added, he may have made the lines into its own already; or it is the same order, changed since, and he
// has given one of its lines another item.
std::optional<int> drop_lines_of_former(nv_block& m, const record_buffer* right) {
  const record_ptr order = get::read(T_ORDER, m.brought_by);
  const bool would_be_empty = m.doc_address && lines_to_ship(right).empty();
  if (!order || would_be_empty) return {};
  const std::vector<int> added = lines_beside(m, order.get());
  const auto is_ordered = [&](int line) {
    return m.at.item.link(line) && occ_locate_value(right, ko::value::item, m.at.item.link(line));
  };
  const bool is_same = m.brought_by == head_of(right)->address;
  const auto is_own_by_now = [&](int line) { return is_ordered(line) || (is_same && has_come(m, line)); };
  if (std::ranges::any_of(added, is_own_by_now)) return {};
  int ahead = 0;
  while (ahead < std::ssize(added) && added[ahead] == ahead + 1) ++ahead;
  for (int line = last_line(m); line > 0; --line)
    if (std::ranges::find(added, line) == added.end()) remove_line(m, line);
  m.default_line_account = m.usual_line_account;
  take_sales_accounts(m, customer_record(m.at.customer.link()).get());
  return ahead;
}

// So does what it has put into the head, filed or not.
void drop_head_of_former(nv_block& m) {
  constexpr int all_lines = 0;
  const sale_fields& at = m.at;
  const record_ptr order = get::read(T_ORDER, m.headed_by);
  if (!order) return;
  for (const auto& [to, from] : {std::pair{at.customers_order, ko::text::customers_order},
                                 {at.ordered_by, ko::text::ordered_by},
                                 {at.one_time_name, ko::text::one_time_name},
                                 {m.own.fo, ko::text::fo},
                                 {m.own.t1, ko::text::tn}})
    if (!is_typed(to) && to.text() == text_in(order.get(), from)) to.put("", all_lines);
  if (build.by_box) drop_days(m, order.get());
  fill_head(m, customer_record(m.at.customer.link()).get());
}

// The lines of another customer's quotation are taxed and booked as those of the invoice's customer.
void adopt_lines(nv_block& m, mlDMA its_customer) {
  renew_accounts(m, typed_accounts(m, its_customer));
  for (int line = last_line(m); line > 0; --line)
    if (!m.at.taxable.empty(line)) mark_taxed(m, line);
}

// Another customer's quotation may serve as a pattern for the lines, but isn't linked. Where it would have
// gone and how he pays are his own.
void take_order(nv_block& m, mlDMA address) {
  const record_ptr held = order_at(m, address);
  const record_buffer* order = held.get();
  if (!order) return;
  const mlDMA its_customer = occ_value(order, ko::value::customer, 1),
              wrong_ones = occ_value(get::read(T_ORDER, m.brought_by).get(), ko::value::customer, 1);
  const bool is_another = its_customer && its_customer != m.at.customer.link(),
             brings_him =
                 !m.at.customer.link() || (is_another && goes_with_wrong(m, m.at.customer, wrong_ones));
  if (brings_him && !enter_customer(m, its_customer)) return;
  const bool is_his = m.at.customer.link() == its_customer;
  if (!is_his && !(its_customer && is(order, ko::flags::quoted) &&
                   ask_yes_no(message::plain, "Quote does not belong to customer. Use anyway"))) {
    show_alert(alert::plain, "Order does not belong to customer");
    return;
  }
  warn_of_state(m, order);
  // Named again after it was changed, it brings its lines as they are now.
  const bool has_changed =
      m.brought_by == address && m.order_state && m.order_state != state_of_order(sales_orders, order);
  std::optional<int> ahead;
  if (m.brought_by != address || has_changed) ahead = drop_lines_of_former(m, order);
  if (m.headed_by != address || has_changed) drop_head_of_former(m);
  drop_untouched_lines(m);
  if (!last_line(m) && !current_pws()->has(flag::driven))
    take_currency(m, text_in(get::read(T_ORDER, m.brought_by).get(), ko::text::currency),
                  text_in(order, ko::text::currency));
  if (is_his) copy_head(m, order);
  m.headed_by = is_his ? address : 0;
  const bool brings_lines = ahead || !last_line(m);
  if (!has_changed || brings_lines) note_order(m, order);
  if (brings_lines) {
    settle_summaries(sales_orders, held.get());
    copy_lines(m, order, ahead.value_or(0));
    m.brought_by = is_his ? address : 0;
    if (!is_his) adopt_lines(m, its_customer);
  } else if (m.brought_by && (m.brought_by != address || (has_changed && !m.doc_address))) {
    tell_lines_stay(text_in(order, ko::text::number));
  }
  m.own.order.put_linked(is_his ? text_in(order, ko::text::number) : "", is_his ? address : 0);
  if (brings_lines && is_his) follow_exemption_since(m, order);
  calculate_totals(m, totals::tax_from_rate);
  if (!keep_to_stock(m)) tell_lacking_lots(m);
}

// The customer's order number -------------------------------------------------------------------------------

pick_run invoices_of(const sale_block& m, mlDMA customer) {
  const index_handle index = get::index_in(T_INVOICE, nv::index::number);
  const auto is_his = [customer](mlDMA name) { return name == customer; };
  return {.index = index,
          .takes_key = [his = documents_by_name(m, is_his, SIZE_MAX).value_or(documents{}),
                        index](const std::uint8_t* key) { return leads_to(his, index, key); }};
}

amount balance_of(const record_buffer* invoice) {
  return posted_total(invoice, journal_of(invoice).get()) - fixed_int(invoice, nv::fixed::paid);
}

constexpr customers_numbers invoices_by_customers_number{
    .table = T_INVOICE,
    .index = nv::index::customers_order,
    .number_index = nv::index::number,
    .title = "Invoice",
    .description = nv::text::description,
    .listed =
        [](const record_buffer* invoice, mlDMA customer) {
          return customer_of(invoice) == customer && number_in(invoice, nv::text::account_posting) &&
                 !(fixed_int(invoice, nv::fixed::flags) & nv::flags::voided) && balance_of(invoice);
        },
    .day = [](const record_buffer* invoice) { return day_in(journal_of(invoice).get(), tj::fixed::date); },
    .balance = balance_of,
    .all_of = invoices_of,
};

}

void tell_order_again(nv_block& m) {
  if (const record_ptr order = agreed_with_customer(m)) copy_head(m, order.get());
}

bool order_waits_for(const nv_block& m, mlDMA item) {
  record_ptr order = agreed_with_customer(m);
  if (!occ_locate_value(order.get(), ko::value::item, item)) return false;
  order = order_without(m, sales_orders, std::move(order), nv::value::order);
  const open_lines ordered(sales_orders, order.get());
  for (int line = ordered.lines(); line; --line)
    if (ordered.goods[line].item == item && ordered.rest(line) > 0) return true;
  return false;
}

// Whether the stored version of a line costs its share of the order's line, to the cent.
static bool was_charged_as_agreed(const nv_block& m, order_lines told, int from, int line, amount before) {
  const record_buffer* stored = m.working_record;
  take_part(told, from, text_in(stored, nv::text::shipped, line), before);
  const int posting = posting_in(stored, nv::text::sales_posting, line);
  const amount charged = current_pws()->has(flag::foreign_currency)
                             ? number_in(stored, nv::text::foreign_amount, line)
                             : -number_in(m.stored_tj, tj::text::amount, posting) * sign_of(m);
  return posting && charged == worth_of(told, from);
}

amount quantity_on_order(const sale_block& sale, int line) {
  const record_ptr order = get::read(T_ORDER, invoice_of(sale).own.order.link());
  const mlDMA item = sale.at.item.link(line);
  int from = line_on_order(sale, order.get(), line);
  if (occ_value(order.get(), ko::value::item, from) != item)
    from = occ_locate_value(order.get(), ko::value::item, item);
  return from ? column(order.get(), ko::text::ordered).quantity(from, quantity_one) : 0;
}

ordered_component component_on_order(const sale_block& sale, int kit, int line) {
  const nv_block& m = invoice_of(sale);
  const record_ptr held = order_at(m, m.own.order.link());
  const record_buffer* const order = held.get();
  const column ordered(order, ko::text::ordered), open(order, ko::text::open),
      codes(order, ko::text::kit_code), prices(order, ko::text::unit_price);
  const auto has_item_of = [&](int from, int on_line) {
    return occ_value(order, ko::value::item, from) == m.at.item.link(on_line);
  };
  const int its_kit = line_on_order(m, order, kit);
  if (!its_kit || !has_item_of(its_kit, kit)) return {};
  for (int from = its_kit + 1; role_of(codes, prices, from) > kit_role::kit; ++from)
    if (has_item_of(from, line))
      return {.kits = ordered.quantity(its_kit),
              .quantity = ordered.quantity(from),
              .open_kits = open.quantity(its_kit),
              .open_quantity = open.quantity(from)};
  return {};
}

static void charge_share(nv_block& m, const record_buffer* order, const order_lines& told, int line) {
  const agreed price = how_agreed(m.at.price, line);
  if (price != agreed::by_document && (price != agreed::no || !m.doc_address)) return;
  for (const int from : lines_agreed_for(m, line, order, told)) {
    const amount before = shipped_before(order, from);
    if (price == agreed::no && !was_charged_as_agreed(m, told, from, line, before)) continue;
    order_lines part = told;
    take_part(part, from, m.at.shipped.text(line), before);
    return charge_as_agreed(m, part, from, line);
  }
}

// Another quantity is shipped than the order has brought: it costs its share of what was agreed on.
void charge_share_of_order(nv_block& m, std::span<const int> lines) {
  const record_ptr order = lines.empty() ? nullptr : order_at(m, m.own.order.link());
  if (!order) return;
  const order_lines told = agreed_lines(order.get());
  for (const int line : lines) charge_share(m, order.get(), told, line);
}

static void order_left(nv_block& m) {
  const field number = m.own.order;
  std::string typed = typed_with_star();
  if (is_abandoned() || !may_change(m)) return;
  const wanted kind = take_kind(typed);
  const bool listed = typed.ends_with('*');
  if (number.link() && !was_edited() && !listed) return;
  const mlDMA order = listed ? pick_order(m, kind) : typed.empty() ? 0 : find_order(typed, kind);
  if (listed && !order) {
    take_star_back(m);
    return;
  }
  number.put_link(0);
  take_order(m, order);
}

int order_field() {
  nv_block& m = invoice_block();
  order_left(m);
  if constexpr (build.by_box) number_boxes(m);
  return 0;
}

// A new memo credits the invoice that is picked.
int purchase_invoice() {
  nv_block& m = invoice_block();
  customers_numbers of = invoices_by_customers_number;
  if (m.screen->mode == invoice_screen::memos && !m.doc_address && typed_with_star().ends_with('*')) {
    of.listed = [](const record_buffer* invoice, mlDMA customer) {
      return !is_memo(invoice) && invoices_by_customers_number.listed(invoice, customer);
    };
    of.open = [](sale_block& b, mlDMA picked) {
      const record_ptr invoice = read_of(b.database, T_INVOICE, picked);
      b.at.customers_order.put(text_in(invoice.get(), nv::text::customers_order));
      if (!document_edited(b)) return;
      nv_block& memo = invoice_of(b);
      memo.own.credited.put(text_in(invoice.get(), nv::text::number));
      credit_sale(memo, picked);
    };
  }
  customers_order_field(m, of);
  return 0;
}

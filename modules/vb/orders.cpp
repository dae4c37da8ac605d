// The purchase order that the invoice receives: its head and what is still open of its lines.
#include <optional>

#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "bookkit/order_worth.h"
#include "modules/document/finding.h"
#include "modules/document/order_lines.h"
#include "modules/document/terms.h"
#include "serials.h"
#include "tables/ap.h"
#include "tables/bq.h"
#include "tables/defaults.h"
#include "tables/inventory.h"
#include "tables/name.h"
#include "vb.h"

namespace {

bool is_closed(const record_buffer* order) {
  return fixed_int(order, bq::fixed::flags) & (bq::flags::closed | bq::flags::voided);
}

record_ptr order_to_receive(const vb_block& m, mlDMA address) {
  return order_without(m, purchase_orders, read_of(m.database, T_BQ, address), vb::value::order);
}

mlDMA pick_order(const vb_block& m) {
  using namespace get::shown_as;
  const bool of_all = !m.at.vendor.link();
  const index_handle index = get::index_in(T_BQ, of_all ? bq::index::number : bq::index::vendor);
  get::row_list list("Open orders", "",
                     {{"Invoice", 120},
                      {"Date", 75, visible | centred | date},
                      {"Description", 250},
                      {"Vendor", 170, of_all ? visible : 0}});
  const pick_run open{
      .index = index, .takes = [](record_buffer* r) { return !is_closed(r); }, .number = m.at.vendor.link()};
  const auto add_row = [](record_buffer* r, std::vector<pick_row>& rows) {
    const record_ptr vendor = get::read(T_NAME, occ_value(r, bq::value::vendor, 1));
    rows.push_back({.value = head_of(r)->address,
                    .cells = {text_in(r, bq::text::number), short_date(fixed_int(r, bq::fixed::date)),
                              text_in(r, bq::text::description), get::text_in(vendor, name::text::name)}});
  };
  return choose_sorted_or_tell(
      list, {current_database(), {open}, add_row, {get::index_in(T_BQ, bq::index::number)}},
      "Vendor has no open orders");
}

// Lines -----------------------------------------------------------------------------------------------------

// A text of the order, or a line that has come whole, is only taken where the company wants it.
bool is_taken(const vb_block& m, const column& open, const column& texts, int line) {
  return open[line].empty() || open.quantity(line) || (m.takes_empty_lines && !texts[line].empty());
}

void copy_price_of_line(const vb_block& m, const record_buffer* order, int from, int line) {
  if (const amount cost = number_in(order, bq::text::unit_cost, from))
    put_home_money(m, m.at.price, cost, line);
}

// What the order says of the goods.
void copy_terms_of_line(const vb_block& m, const record_buffer* order, int from, int line) {
  m.at.description.put(text_in(order, bq::text::description, from), line);
  copy_price_of_line(m, order, from, line);
  m.at.account.put_account(order_account(purchase_orders, order, from), line);
  const bool is_typed_there = tells_typed(text_in(order, bq::text::lines_typed, from), "AC");
  if (is_typed_there && !m.at.item.link(line)) mark_typed(m.at.account, line);  // texts below follow it
}

// What was agreed for the whole line, where its cost doesn't make that to the cent. 0: it does.
amount agreed_amount(const record_buffer* order, int line) {
  const amount cost = number_in(order, bq::text::unit_cost, line),
               typed = number_in(order, bq::text::line_amount, line);
  const column ordered(order, bq::text::ordered), open(order, bq::text::open);
  const amount quantity = ordered.quantity(line, quantity_one);
  const bool holds =
      typed && open.quantity(line) == quantity && purchase_worth(cost, quantity, typed) == typed;
  return holds ? typed : 0;
}

// Gives the last line that it has become.
int copy_order_line(vb_block& m, const record_buffer* order, int from, int line) {
  const purchase_fields& at = m.at;
  const std::string open = text_in(order, bq::text::open, from);
  for (const field column : {at.ordered, m.own.received}) column.put(open, line);
  m.own.order_line.put(number_of_line(purchase_orders, order, from), line);
  const record_ptr item = get::read(T_ITEM, occ_value(order, bq::value::item, from));
  if (item) {
    put_item(m, head_of(item.get())->address,
             {occ_value(order, bq::value::serial, from), occ_value(order, bq::value::lot, from),
              occ_value(order, bq::value::location, from)},
             line);
    take_job_accounts(m, item.get(), line);
  }
  copy_terms_of_line(m, order, from, line);
  if (item && m.at.price.empty(line)) put_home_money(m, m.at.price, 0, line);  // as where it is typed
  renew_amount(m, line);
  if (const amount agreed = agreed_amount(order, from)) put_home_money(m, m.at.amount, agreed, line);
  const bool needs_marks = has_flag(item, inventory::flags::mark_required) && !marks_of(m, line).any();
  return needs_marks && line_quantity(m, line) ? enter_marks(m, line) : line;
}

std::vector<int> lines_to_copy(const vb_block& m, const record_buffer* order) {
  const column open(order, bq::text::open), texts(order, bq::text::description),
      costs(order, bq::text::unit_cost);
  const int last =
      std::max({open.lines(), texts.lines(), costs.lines(), occ_count_values(order, bq::value::item)});
  std::vector<int> lines;
  for (int from = 1; from <= last; ++from)
    if (is_taken(m, open, texts, from)) lines.push_back(from);
  return lines;
}

// In front of what the clerk has added to a wrong order's lines.
void copy_lines(vb_block& m, const record_buffer* order) {
  const int added = last_line(m);
  int line = added;
  for (const int from : lines_to_copy(m, order)) line = copy_order_line(m, order, from, line + 1);
  put_behind(m, added);
}

// A line that has come with an order, and what the clerk has made of it since.
struct brought_line {
  mlDMA item;
  std::string description, ordered, received;  // "": the quantity is the order's
  amount price, quantity, goods;               // 0: the price is the order's
};

brought_line line_as_told(const vb_block& m, const record_buffer* order, int from, int line) {
  const std::string open = text_in(order, bq::text::open, from);
  const auto typed = [&](field quantity) { return quantity.text(line) == open ? "" : quantity.text(line); };
  const amount price = m.at.price.number(line),
               agreed = in_document_currency(m, number_in(order, bq::text::unit_cost, from));
  return {m.at.item.link(line),
          m.at.description.text(line),
          typed(m.at.ordered),
          typed(m.own.received),
          price == agreed ? 0 : price,
          line_quantity(m, line),
          m.at.amount.number(line) - m.own.freight_share.number(line)};
}

// The lines of an order that was named by mistake go, whatever quantities the clerk has typed there since,
// and what he has added stays. Null: all stay. Where the `right` order has goods that he has added, he may
// have made the lines into its own already; or it is the same order, changed since, and he has given one of
// its lines another item. Goods of the right order that a filed bill has received are a fact, and so is what
// they have cost.
std::optional<std::vector<brought_line>> take_off(const vb_block& m, const record_buffer* order,
                                                  const record_buffer* right) {
  const bool is_same = head_of(order)->address == head_of(right)->address;
  const auto has_come = [&](mlDMA item) { return occ_locate_value(m.working_record, vb::value::item, item); };
  const open_lines ordered(purchase_orders, order);
  std::vector<int> gone;
  std::vector<brought_line> brought;
  for (int line = 1; line <= last_line(m); ++line) {
    const mlDMA item = m.at.item.link(line);
    const amount id = m.own.order_line.number(line);  // the order may have lost that line since
    const int from = ordered.line_numbered(id);
    const bool is_other = from && ordered.goods[from].item != item && is_typed(m.at.item, line),
               is_added = !is_blank(m, line) && (!id || is_other),
               is_of_right = item && occ_locate_value(right, bq::value::item, item);
    if (is_added ? is_of_right || (is_same && is_other) : is_of_right && has_come(item)) return std::nullopt;
    if (is_added) continue;
    gone.push_back(line);
    const bool is_marked = m.at.item.text(line).find('.') != std::string::npos;
    if (from && !is_marked) brought.push_back(line_as_told(m, order, from, line));
  }
  for (auto line = gone.rbegin(); line != gone.rend(); ++line) remove_line(m, *line);
  return brought;
}

// What has come, and what it costs, is the same when it was ordered with another order.
void tell_again(const vb_block& m, std::vector<brought_line> brought) {
  for (int line = 1; line <= last_line(m); ++line) {
    const auto same = std::ranges::find_if(brought, [&](const brought_line& b) {
      return b.item == m.at.item.link(line) && (b.item || b.description == m.at.description.text(line));
    });
    if (same == brought.end()) continue;
    if (!same->ordered.empty()) m.at.ordered.put(same->ordered, line);
    if (!same->received.empty()) m.own.received.put(same->received, line);
    if (same->price) put_money(m, m.at.price, same->price, line);
    if (!same->ordered.empty() || !same->received.empty() || same->price) renew_amount(m, line);
    if (same->price && same->quantity == line_quantity(m, line))
      put_money_or_none(m, m.at.amount, same->goods, line);
    brought.erase(same);
  }
}

// Head ------------------------------------------------------------------------------------------------------

std::string terms_of(const record_buffer* order) {
  return terms_in(order, bq::text::terms, bq::fixed::terms_number);
}

void copy_terms(vb_block& m, const record_buffer* order, const record_buffer* wrong) {
  const bool are_typed = wrong && m.at.terms.text() != terms_in_words(terms_of(wrong));
  const std::string typed = are_typed ? typed_terms(m) : "",
                    due_date = wrong && has_typed_due_date(m) ? m.at.due_date.text() : "";
  take_purchase_terms(m, terms_of(order));
  renew_due_date(m);
  if (const composite_account a = account_in(order, bq::value::account); a.account)
    m.at.header_account.put_account(a);
  keep_typed_terms(m, typed, due_date);
}

// Orders of floral firms name where the goods go to, not where their vendor is paid.
void copy_remit_to(const vb_block& m, const record_buffer* order, const record_buffer* wrong) {
  if (floral_mode()) return;
  const mlDMA stands = m.at.remit_to.link(), told = occ_value(order, bq::value::ship_to, 1),
              told_wrongly = occ_value(wrong, bq::value::ship_to, 1),
              usual = occ_value(vendor_record(m.at.vendor.link()).get(), ap::value::remit_to, 1);
  const bool is_typed = wrong && stands && stands != told_wrongly && stands != usual;
  if (is_typed) return;
  if (told || (told_wrongly && stands == told_wrongly)) put_name(m.at.remit_to, told ? told : usual);
}

// That of the vendor or the company has come by itself.
bool is_usual_way(const vb_block& m, const std::string& ship_via) {
  return get::same_text(ship_via, text_in(vendor_record(m.at.vendor.link()).get(), ap::text::ship_via)) ||
         get::same_text(ship_via, company_text(m, defaults::settings::ship_via));
}

// What the clerk has typed since a `wrong` order was named holds for the right one.
void copy_head(vb_block& m, const record_buffer* order, const record_buffer* wrong) {
  copy_terms(m, order, wrong);
  copy_remit_to(m, order, wrong);
  const std::pair<field, int> texts[] = {{labelled("OO"), bq::text::one_time_name},
                                         {labelled("OB"), bq::text::ordered_by},
                                         {m.at.ship_via, bq::text::ship_via}};
  for (const auto& [f, text] : texts) {
    const bool has_come = f.empty() || get::same_text(f.text(), text_in(wrong, text)) ||
                          (f == m.at.ship_via && is_usual_way(m, f.text()));
    const bool is_typed = wrong && !has_come;
    if (!is_typed) f.put(text_in(order, text));
  }
}

// The same questions are asked about a vendor who comes with his order.
bool is_from_vendor(vb_block& m, const record_buffer* order) {
  const mlDMA vendor = occ_value(order, bq::value::vendor, 1),
              wrong_ones = occ_value(read_of(m.database, T_BQ, m.brought_by).get(), bq::value::vendor, 1);
  if (m.at.vendor.link() == vendor && vendor) return true;
  if (!m.at.vendor.link() || (vendor && goes_with_wrong(m, m.at.vendor, wrong_ones)))
    return enter_vendor(m, vendor);
  show_alert(alert::plain, "Order does not belong to vendor");
  return false;
}

void take_order(vb_block& m, mlDMA address) {
  const record_ptr order = order_to_receive(m, address);
  if (!order || !is_from_vendor(m, order.get())) return;
  // Named again after it was changed, it brings its lines as they are now.
  const std::size_t state = state_of_order(purchase_orders, order.get());
  const bool has_changed = m.brought_by == address && m.order_state && m.order_state != state;
  const record_ptr former = order_to_receive(m, m.brought_by);
  std::optional<std::vector<brought_line>> brought;
  const amount freight = freight_spread(m);
  if (former && (m.brought_by != address || has_changed)) brought = take_off(m, former.get(), order.get());
  copy_head(m, order.get(), former.get());
  m.own.order.put_linked(text_in(order.get(), bq::text::number), address);
  const bool brings_lines = brought || !last_line(m);
  if (!has_changed || brings_lines) m.order_state = state;
  if (!brings_lines) {
    if (former && (m.brought_by != address || (has_changed && !m.doc_address)))
      tell_lines_stay(m.own.order.text());
    return;
  }
  copy_lines(m, order.get());
  if (brought && !has_changed) tell_again(m, *brought);
  spread_on_new_lines(m, freight);
  m.brought_by = address;
}

}

// The order has got the right vendor, and now the bill has him, too.
void tell_order_again(vb_block& m) {
  const mlDMA vendor = m.at.vendor.link();
  const record_ptr order = read_of(m.database, T_BQ, m.own.order.link());
  const bool is_filed_so = m.doc_address && vendor == vendor_of(m.working_record);
  if (order && !is_filed_so && occ_value(order.get(), bq::value::vendor, 1) == vendor)
    copy_head(m, order.get(), order.get());
}

void take_lines_as_from(vb_block& m, mlDMA order) {
  m.brought_by = order;
  m.order_state = 0;
}

static bool is_on_another_line(const vb_block& m, const open_lines& ordered, int from, int line) {
  for (int n = last_line(m); n > 0; --n)
    if (n != line && ordered.line_numbered(m.own.order_line.number(n)) == from) return true;
  return false;
}

static void copy_typed_words_and_account(const vb_block& m, const record_buffer* order,
                                         const std::string& typed, int from, int line) {
  if (tells_typed(typed, "DS")) m.at.description.put(text_in(order, bq::text::description, from), line);
  if (tells_typed(typed, "AC")) m.at.account.put_account(order_account(purchase_orders, order, from), line);
}

// `copy`: what the order says of the line's item or service, if it has that.
//
// The order may name a wrong item, which is put right on its filed bill first: what was typed beside it is
// meant for the right one. What another line of the bill has from the order was agreed for that line.
static void copy_of_order(const vb_block& m, int line, decltype(copy_terms_of_line) copy) {
  const record_ptr order = read_of(m.database, T_BQ, m.own.order.link());
  if (!order) return;
  const mlDMA item = m.at.item.link(line);
  const open_lines ordered(purchase_orders, order.get());
  const int own = ordered.line_numbered(m.own.order_line.number(line));
  if (item && ordered.goods[own].item == item) return copy(m, order.get(), own, line);
  const bool is_wrong_there = own && item && m.doc_address;
  const std::string typed = is_wrong_there ? text_in(order.get(), bq::text::lines_typed, own) : "";
  if (copy == copy_terms_of_line) copy_typed_words_and_account(m, order.get(), typed, own, line);
  if (tells_typed(typed, "UC")) return copy_price_of_line(m, order.get(), own, line);
  const int from =
      item ? occ_locate_value(order.get(), bq::value::item, item)
           : line_with_words(purchase_orders, order.get(), m.at.description.text(line), own ? own : line);
  if (!from) return;
  if (item && is_on_another_line(m, ordered, from, line)) {
    if (is_wrong_there) return;
    copy = copy_price_of_line;
  }
  copy(m, order.get(), from, line);
}

void take_ordered_terms(const vb_block& m, int line) { copy_of_order(m, line, copy_terms_of_line); }
void put_ordered_price(const vb_block& m, int line) { copy_of_order(m, line, copy_price_of_line); }

bool order_is_as_taken(vb_block& m) {
  if (!m.own.order.link()) return true;
  const record_ptr order = order_to_receive(m, m.own.order.link());
  return order_is_as_noted(m.order_state, order ? state_of_order(purchase_orders, order.get()) : 0,
                           "Order " + m.own.order.text());
}

bool may_receive_again(const vb_block& m) {
  const record_ptr order = read_of(m.database, T_BQ, occ_value(m.working_record, vb::value::order, 1));
  return !order || may_deliver_again(purchase_orders, order.get(), m.working_record,
                                     "Order " + text_in(order.get(), bq::text::number));
}

// Goods that came before their bill: entered once more, they would be owed twice.
static void tell_whether_all_has_come(const vb_block& m) {
  const record_ptr order = read_of(m.database, T_BQ, m.doc_address ? 0 : m.own.order.link());
  bool has_come = false;
  for (int line = occ_count(order.get(), bq::text::ordered); line > 0; --line) {
    if (quantity_of(occ_text(order.get(), bq::text::open, line))) return;
    has_come |= quantity_of(occ_text(order.get(), bq::text::ordered, line)) != 0;
  }
  if (has_come)
    show_prompt_message(message::error | message::about_record, 0, 0,
                        "All of it has been received. Type the bill's number on that receipt.");
}

int order_field() {
  vb_block& m = bill();
  const std::string typed = typed_with_star();
  if (is_abandoned() || !may_change(m)) return 0;
  const bool listed = typed.ends_with('*');
  if (!listed && !was_edited()) return 0;
  const mlDMA order = listed ? pick_order(m) : get::find_exact(T_BQ, bq::index::number, typed);
  if (listed && !order) {
    take_star_back(m);
    return 0;
  }
  m.own.order.put_link(0);
  if (order)
    take_order(m, order);
  else if (!typed.empty())
    show_alert(alert::plain, "Order not found");
  if (!m.own.order.link() && !typed.empty()) {
    m.own.order.put("");
    m.own.order.go();
  }
  m.paid_settled = false;
  calculate_totals(m);
  tell_whether_all_has_come(m);
  return 0;
}

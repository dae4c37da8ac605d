// Sales orders that are shipped: their open lines become lines of the invoice, and fill its head.
#include "modules/seed_sales/orders.h"

#include <optional>
#include <utility>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "grkit/packages.h"
#include "grnv.h"
#include "modules/document/background.h"
#include "modules/seed_sales/credited.h"
#include "modules/seed_sales/seed_units.h"
#include "modules/seed_sales/typed_head.h"
#include "modules/selling/selling.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "seedstock/order_links.h"
#include "storing.h"
#include "tables/name.h"
#include "tables/seed_customer.h"

using text = seed_order::text;
using value = seed_order::value;

namespace {

// Lines -----------------------------------------------------------------------------------------------------

// Also one that has nothing open any more, when the next is combined with it.
bool is_shipped(const record_buffer* order, int line, mlDMA variety) {
  if (variety && occ_value(order, value::variety, line) != variety) return false;
  return is_offered(order, line, variety) ||
         list_shares_item(occ_text(order, text::line_codes, line + 1), "+");
}

// What stood on the line in which the order was typed.
struct typed_line {
  typed_line(const invoice_block& m, int line)
      : former(m.at.source.link(line)),
        wrong(former),
        variety(m.at.item.link(line)),
        lot(m.at.lot().link(line)),
        place(CombineHowpak(m.at.package.text(line), m.at.location.text(line))),
        unit(unit_of(m, line)),
        has_typed_unit(is_typed(m.at.unit, line)),
        has_come_with_order(::has_come_with_order(m, line)) {
    auto [order, from] = source_of(m, line);
    if (from) order = order_before(m, std::move(order));
    if (from && occ_value(order.get(), value::lot, from) == lot) lot = 0;  // it has come with that
    if (const mlDMA typed = m.at.typed_lot.link(line)) lot = typed;
    const bool is_counted_so = from && m.at.unit.text(line) == text_in(order.get(), text::unit, from);
    amount open = from ? quantity_of(occ_text(order.get(), text::open, from)) : 0;
    if (const auto pure = from ? pure_line_in(order.get(), of_orders, from) : std::nullopt)
      open = pure->shown(open);
    for (const auto& [typed, column] : {std::pair{&ordered, m.at.ordered}, {&shipped, m.at.shipped}}) {
      const bool is_his = is_typed(m.at.ordered, line) || is_typed(column, line);
      const bool is_orders = is_counted_so && !is_his && column.quantity(line) == open;
      if (!column.empty(line) && !is_orders) *typed = column.quantity(line);
    }
    if (former) terms.emplace(m, line);
  }
  bool is_meant() const { return variety && !has_come_with_order && (ordered || shipped); }

  mlDMA former;  // 0 as soon as another has come for it
  const mlDMA wrong;
  mlDMA variety, lot;
  std::string place;
  seed_unit unit;
  std::optional<amount> ordered, shipped;  // none: what the order has open
  std::optional<typed_terms> terms;        // since the wrong order came
  const bool has_typed_unit, has_come_with_order;
  bool is_kept = false;
  std::vector<typed_line> left_with_it;  // other lines that only the wrong order had brought
};

void count_in(const invoice_block& m, const seed_unit& unit, int line) {
  const amount before = exact_price(m, line);
  m.at.unit.put(unit.unit, line);
  m.at.package.put(unit.package, line);
  put_exact_price(m, price_in_order(m, line), line);
  follow_price(m, line, before, true);
  renew_fees(m, line);
  put_cost(m, line);
}

// Whoever has typed 10 bags of an order for 40 wants 10. It is counted as in the order, but for a unit that
// he has typed, too.
void keep_quantities(const invoice_block& m, int line, typed_line& typed) {
  const quiet_units quiet;
  if (!typed.variety || m.at.item.link(line) != typed.variety || !(typed.ordered || typed.shipped)) return;
  const seed_unit in_order = unit_of(m, line);
  if (typed.has_typed_unit) count_in(m, typed.unit, line);
  for (const auto& [quantity, column] :
       {std::pair{&typed.ordered, m.at.ordered}, {&typed.shipped, m.at.shipped}}) {
    if (!*quantity && column.empty(line)) continue;
    amount wanted = quantity->value_or(column.quantity(line));
    if (!to_uom(&wanted, *quantity ? typed.unit : in_order, unit_of(m, line), goods_of(m, line))) continue;
    column.put_quantity(wanted, line);
    quantity->reset();
    typed.is_kept = true;
  }
}

// A quantity without its seed can only be meant for the single line that comes.
void mean_single_line(const invoice_block& m, const std::vector<int>& taken, typed_line& typed) {
  if (typed.variety || typed.wrong || last_discount(m, taken[0]) != taken.back()) return;
  typed.variety = m.at.item.link(taken[0]);
  const seed_unit in_order = unit_of(m, taken[0]);
  if (!typed.has_typed_unit) typed.unit.unit = in_order.unit;
  if (typed.unit.package.empty()) typed.unit.package = in_order.package;
}

void keep_terms(const invoice_block& m, int line, typed_line& typed) {
  if (!typed.terms || m.at.item.link(line) != typed.variety) return;
  typed.terms->put(m, line);
  if (is_typed(m.at.end_user, line))
    renew_agreement(m, line);
  else
    renew_fees(m, line);
  typed.terms.reset();
}

// Where the order doesn't say which lot, the one that was typed is shipped.
void keep_lot(invoice_block& m, int line, typed_line& typed) {
  if (typed.lot && m.at.item.link(line) == typed.variety && !m.at.lot().link(line))
    put_lot(m, std::exchange(typed.lot, 0), typed.place, line);
}

void take_line(invoice_block& m, const record_buffer* order, int from, int to, typed_line& typed) {
  const seed_sale_fields& at = m.at;
  copy_order_line(m, order, from, to);
  if (at.item.link(to) != typed.variety) {
    at.typed_lot.clear(to);
    forget_typed(at.unit, to);
    forget_cost_accounts(m, to);
  }
  keep_lot(m, to, typed);
  for (typed_line& other : typed.left_with_it) keep_lot(m, to, other);
  at.combined.put(list_shares_item(occ_text(order, text::line_codes, from), "+") && to > 1 ? "+" : "", to);
  constexpr std::pair<const char*, int> told[] = {{"HQ", text::hq}, {"HT", text::ht}, {"CH", text::ch}};
  for (const auto& [label, told_at] : told) labelled(label).put(text_in(order, told_at, from), to);
  name_source(m, order, from, to);
  renew_fees(m, to);
  put_cost(m, to);
  if (at.item.link(to)) put_cost_accounts(m, to);
}

// The head --------------------------------------------------------------------------------------------------

// "^" marks those that an invoice takes over; the setting takes them all.
column comments_in(const record_buffer* order) {
  const bool all = setting_is_on("KOCOMMENTSTONV", -1);
  column taken;
  for (std::string comment : column(order, text::comments).texts) {
    if (!all && !comment.starts_with('^')) continue;
    if (!comment.empty() && std::strchr(";|~?&^:>", comment[0])) comment.erase(0, 1);
    taken.put(taken.lines() + 1, comment);
  }
  return taken;
}

joined_comments comments_beside(const record_buffer* customer, const record_buffer* order) {
  return {comments_for_invoices(customer), comments_in(order)};
}

// When the customer first ordered it: the order may have been made from a contract, and that from a
// quotation.
std::uint16_t first_day(const record_buffer* order) {
  record_ptr earlier;
  for (int step = 0; step < 2; ++step) {
    record_ptr found;
    for (int n = 1; !found && n <= occ_count_values(order, value::source); ++n)
      found = read_of(order->database, T_SEED_ORDER, occ_value(order, value::source, n));
    if (!found) break;
    earlier = std::move(found);
    order = earlier.get();
  }
  return day_in(order, seed_order::fixed::date);
}

// Not that on which its first part was shipped.
std::uint16_t ship_day(const record_buffer* order) {
  return occ_value(order, value::dated_by, 1) ? 0 : day_in(order, seed_order::fixed::ship_date_first);
}

void put_day_if_empty(field f, std::uint16_t day) {
  if (f.empty()) f.put_day(day);
}

constexpr std::uint32_t carried = 0xE200;  // flags: 9, D, E, F

void take_flags(const invoice_block& m, const record_buffer* order) {
  const std::uint32_t flags = flags_from_text(occ_text(order, text::status, 1)) & carried;
  char letters[64];
  if (flags) m.own.flags.put(flags_to_text(flags | flags_from_text(m.own.flags.text().c_str()), letters));
}

constexpr std::pair<const char*, int> taken_if_empty[] = {
    {"OO", text::os},           {"SF", text::sf}, {"FO", text::fo},        {"CN", text::cn},
    {"BI", text::label_number}, {"SN", text::sn}, {"BQ", text::bq},        {"PR", text::customers_order},
    {"OB", text::ordered_by},   {"PH", text::ph}, {"WA", text::warehouse}, {"BNM", text::bn}};

// Of an order that was named by mistake. What the customer brings counts again.
void forget_head(invoice_block& m, const record_buffer* wrong) {
  const seed_sale_fields& at = m.at;
  const record_ptr customer = customer_record(at.customer.link());
  if (const std::string terms = text_in(wrong, text::terms);
      customer && !terms.empty() && at.terms.text() == terms_in_words(terms))
    take_terms_of_order(
        m, typed_into(m, at.terms) ? typed_into(m, at.terms)->text : terms_code_of(m, customer.get()));
  leave_ship_via(m, text_in(wrong, text::ship_via));
  if (const mlDMA salesman = occ_value(wrong, value::salesman, 1);
      salesman && salesman == at.salesman.link()) {
    take_back(m, at.salesman);
    if (!at.salesman.link())
      put_name(at.salesman, occ_value(customer.get(), seed_customer::value::salesman, 1));
  }
  if (const composite_account owed = account_in(wrong, value::account);
      owed.account && owed == at.receivable_account.account())
    at.receivable_account.put_account(receivable_of(m, customer.get()));
  for (const auto& [label, from] : taken_if_empty)
    if (const field f = labelled(label); f.text() == text_in(wrong, from)) take_back(m, f);
  leave_acres(m, wrong);
  if (at.ordered_by.empty()) at.ordered_by.put(text_in(customer.get(), seed_customer::text::ordered_by));
  const std::pair<field, std::uint16_t> days[] = {
      {m.own.order_date, first_day(wrong)},
      {at.ship_date, ship_day(wrong)},
      {m.own.delivery_date, day_in(wrong, seed_order::fixed::dd)}};
  for (const auto& [f, day] : days)
    if (f.day() == day) take_back(m, f);
  comments_beside(customer.get(), wrong).leave(m);
  if (m.own.broker.link() == occ_value(wrong, value::broker, 1)) take_back(m, m.own.broker);
  if (const std::uint32_t flags = flags_from_text(occ_text(wrong, text::status, 1)) & carried) {
    char letters[64];
    m.own.flags.put(flags_to_text(typed_letters(m) & ~flags, letters));
  }
  leave_place(m, occ_value(wrong, value::ship_to, 1));
}

// What the orders say that stand now counts, as if it had never been named.
void leave_head(invoice_block& m, const record_buffer* wrong, mlDMA coming = 0) {
  const column agreed = agreements_by_names(m);
  if (!occ_locate_value(0, m.at.source, head_of(wrong)->address)) forget_head(m, wrong);
  follow_orders(m, true, coming);
  follow_names(m, agreed);
}

// In place of a wrong one, or beside what stands.
void take_head(invoice_block& m, const record_buffer* order, bool replaces_wrong = false) {
  const seed_sale_fields& at = m.at;
  const record_ptr customer = customer_record(at.customer.link());
  const std::string usually_by = text_in(customer.get(), seed_customer::text::ordered_by);
  const bool is_his = is_customers_own(m, order);
  if (is_his && at.ordered_by.text() == usually_by && !typed_into(m, at.ordered_by)) at.ordered_by.put("");
  for (const auto& [label, from] : taken_if_empty)
    if (const field f = labelled(label); f.empty()) f.put(text_in(order, from));
  put_if_empty(at.acres, text_in(order, text::acres));
  put_if_empty(at.ordered_by, usually_by);
  const mlDMA address = head_of(order)->address;
  if (!replaces_wrong) document_comes(m, address);
  if (const std::string via = text_in(order, text::ship_via);
      !via.empty() && gives_way(m, at.ship_via, address))
    at.ship_via.put(via);
  if (const mlDMA place = occ_value(order, value::ship_to, 1); place && gives_way(m, at.ship_to, address))
    ship_to(m, place);
  if (const mlDMA salesman = occ_value(order, value::salesman, 1);
      salesman && gives_way(m, at.salesman, address))
    put_name(at.salesman, salesman);
  if (const mlDMA broker = occ_value(order, value::broker, 1); broker && gives_way(m, m.own.broker, address))
    put_name(m.own.broker, broker);
  if (const composite_account owed = account_in(order, value::account);
      owed.account && gives_way(m, at.receivable_account, address))
    at.receivable_account.put_account(owed);
  put_day_if_empty(m.own.order_date, first_day(order));
  put_day_if_empty(at.ship_date, ship_day(order));
  put_day_if_empty(m.own.delivery_date, day_in(order, seed_order::fixed::dd));
  if (is_his || !at.comments.lines()) comments_beside(customer.get(), order).take(m);
  put_customers_comments(m, '|');
  take_flags(m, order);
  if (const std::string terms = text_in(order, text::terms);
      !terms.empty() && gives_way(m, at.terms, address))
    take_terms_of_order(m, terms);
}

// The order -------------------------------------------------------------------------------------------------

// A line that is empty, or only says which variety is wanted, is used; further ones come below it, and push
// down what stands there. 0: there is no room for another.
int place_for(const invoice_block& m, int line) {
  const bool names_variety = m.at.item.link(line),
             is_empty = m.at.description.empty(line) && m.at.price.empty(line);
  const bool is_free = !m.at.source.link(line) && (names_variety || is_empty);
  if (is_free) return line;
  if (last_line(m) >= m.kind->lines.most) return 0;
  insert_line(m, line + 1);
  return line + 1;
}

// What the stored version has taken of it is there for the lines of the new one.
bool has_given(const invoice_block& m, const record_buffer* order, int from) {
  const record_buffer* const stored = m.doc_address ? m.working_record : nullptr;
  int n = stored ? occ_count_values(stored, seed_invoice::value::order) : 0;
  while (n &&
         (occ_value(stored, seed_invoice::value::order, n) != head_of(order)->address ||
          numbered_line_of(order, std::atoi(occ_text(stored, seed_invoice::text::order_line, n))) != from))
    --n;
  return n;
}

bool may_be_shipped(invoice_block& m, const record_buffer* order, mlDMA wrong) {
  if (has_code(order, "0")) {
    show_alert(alert::plain, "Order is voided");
    return false;
  }
  if (m.own_salesman_only && !is_own_salesmans(order, value::salesman)) {
    show_alert(alert::refusal, "This order belongs to another\rsalesman. You may not process it.");
    return false;
  }
  return takes_order_of(m, occ_value(order, value::customer, 1), "Order", wrong, {},
                        [&m](mlDMA owner) { return enter_customer(m, owner); });
}

void leave_rest_of_wrong(const invoice_block& m, typed_line& typed, int& line) {
  for (const int n : others_from_wrong(m, typed.wrong, line)) {
    typed.left_with_it.emplace_back(m, n);
    const int lines = last_line(m);
    drop_discounts(m, n);
    remove_line(m, n);
    if (n < line) line -= lines - last_line(m);
  }
}

// A line that names the wrong order gives way to the right one, if that has anything to ship that isn't there
// yet, or the line was typed. Its variety needn't be on that one, unless somebody has typed it.
void leave_wrong_order(const invoice_block& m, const record_buffer* order, int wanted, typed_line& typed,
                       int& line) {
  const auto ships = [&](mlDMA variety) {
    int from = wanted ? wanted : lines_in(order);
    while (from &&
           (!is_shipped(order, from, variety) || (!typed.is_meant() && stands_already(m, order, from))))
      from = wanted ? 0 : from - 1;
    return from != 0;
  };
  if (typed.has_come_with_order && !wanted && ships(0)) leave_rest_of_wrong(m, typed, line);
  if (ships(typed.variety)) {
    drop_discounts_from(m, typed.former, line);
  } else if (typed.has_come_with_order && ships(0)) {
    drop_discounts(m, line);
    remove_line(m, line);
    insert_line(m, line);
    typed.variety = typed.lot = 0;
  }
}

// Of the order: that which was picked, or all that can be shipped, of the line's variety if it names one; for
// a quantity that was typed, too, only one. In place of a wrong order's last line comes all that isn't there
// yet.
std::vector<int> lines_to_ship(const invoice_block& m, const record_buffer* order, int wanted,
                               const typed_line& typed, bool by_mistake, bool with_discounts) {
  const auto can_come = [&](int from) {
    return !by_mistake || typed.is_meant() || !stands_already(m, order, from);
  };
  const bool comes_whole = typed.has_come_with_order && !occ_locate_value(0, m.at.source, typed.former);
  const mlDMA variety = comes_whole ? 0 : typed.variety;
  const bool takes_one = variety && (typed.ordered || typed.shipped);
  const auto is_open = [&](int from) {
    return is_shipped(order, from, variety) ||
           (takes_one && occ_value(order, value::variety, from) == variety && has_given(m, order, from));
  };
  std::vector<int> all, discounts;
  const int first = wanted      ? wanted
                    : takes_one ? line_for_lot(order, variety, typed.lot)
                                : 1,
            last = wanted ? wanted : lines_in(order);
  for (int from = first; from <= last; ++from) {
    const bool is_discount = std::ranges::count(discounts, from);
    const bool comes =
        is_discount ? is_shipped(order, from, 0) : (wanted || is_open(from)) && (!takes_one || all.empty());
    if (!comes || !can_come(from)) continue;
    if (with_discounts && !is_discount) discounts = discounts_in(order, from);
    all.push_back(from);
  }
  return all;
}

// A filed invoice says in its head what its order did, also when the last line of that is gone.
mlDMA order_left_in_head(const invoice_block& m) {
  const record_buffer* const stored = m.doc_address && orders_on(m).empty() ? m.working_record : nullptr;
  int n = stored ? occ_count_values(stored, seed_invoice::value::order) : 0;
  while (n && !occ_value(stored, seed_invoice::value::order, n)) --n;
  return n ? occ_value(stored, seed_invoice::value::order, n) : 0;
}

// Gives where the order's lines stand now, as many as there is room for.
std::vector<int> put_lines(invoice_block& m, const record_buffer* order, const std::vector<int>& coming,
                           typed_line& typed, int& line) {
  std::vector<int> taken;
  for (const int from : coming) {
    const int place = place_for(m, line);
    if (!place) {
      show_alert(alert::error, "Invoice can't have more than 500 lines");
      break;
    }
    line = line_outside_mix(m, order, from, place);
    take_line(m, order, from, line, typed);
    taken.push_back(line);
  }
  return taken;
}

// What the clerk had typed there before holds for the order's lines, too.
void settle_taken(invoice_block& m, const std::vector<int>& taken, typed_line& typed, bool has_discounts) {
  const bool is_paid = current_pws()->has(flag::driven);  // the order of a portal, see _grko/web_invoice.h
  const bool is_asked_for = typed.variety && !typed.has_come_with_order;
  mean_single_line(m, taken, typed);
  for (const int one : taken) {
    keep_quantities(m, one, typed);
    for (typed_line& other : typed.left_with_it) keep_quantities(m, one, other);
    keep_terms(m, one, typed);
    if (m.ships_nothing_from_orders && !is_paid) m.at.shipped.put("", one);
  }
  if (has_discounts || typed.is_kept) follow_with_discounts(m, taken[0]);
  follow_list(m);
  for (const int one : taken) {  // a mix goes by the lines below it
    if (goods_of(m, one).has_class("OSM")) put_cost(m, one);
    settle_rest_of_mix(m, one);
    renew_line(m, one);
  }
  if (is_asked_for) note_asked_for(m, taken);
}

// False: nothing more shall be taken. The discounts of a line come with it, unless there are some already.
bool take_order(invoice_block& m, const offered_line& wanted, typed_line& typed, bool by_mistake, int& line) {
  record_ptr stored = order_to_take(m, wanted.order);
  if (!stored) return true;
  const record_ptr order = order_at_hand(m, std::move(stored));
  if (!may_be_shipped(m, order.get(), typed.wrong)) return false;
  if (by_mistake) leave_wrong_order(m, order.get(), wanted.line, typed, line);
  const bool needs_discounts = last_discount(m, line) == line;
  const std::vector<int> coming =
      lines_to_ship(m, order.get(), wanted.line, typed, by_mistake, needs_discounts);
  if (coming.empty()) {
    tell_nothing_open(order.get(), typed.variety);
    return true;
  }
  const record_ptr former =
      read_of(m.database, T_SEED_ORDER, typed.former ? typed.former : order_left_in_head(m));
  take_currency(m, order.get(), by_mistake, line);
  note_order(m, order.get());
  const std::vector<int> taken = put_lines(m, order.get(), coming, typed, line);
  if (taken.empty()) return false;
  settle_taken(m, taken, typed, !needs_discounts);
  typed.former = 0;
  if (by_mistake) document_replaces(m, typed.wrong, wanted.order);
  if (former)
    leave_head(m, former.get(), wanted.order);
  else
    take_head(m, order.get(), by_mistake);
  for (const int one : taken) name_acres_taken(m, one);
  follow_exemption(m, order.get(), taken);
  return taken.size() == coming.size();
}
}

void order_deleted(invoice_block& m, int line) {
  if (!m.at.source.link(line)) return;
  if (const record_ptr wrong = untie_order(m, line)) leave_head(m, wrong.get());
}

void follow_orders(invoice_block& m, bool for_wrong, mlDMA coming) {
  for (const record_ptr& order : orders_on(m))
    if (is_customers_own(m, order.get()) || head_of(order.get())->address == coming)
      take_head(m, order.get(), for_wrong);
}

std::string usual_terms(const invoice_block& m) {
  const record_ptr customer = customer_record(m.at.customer.link());
  std::string usual = terms_code_of(m, customer.get());
  for (const record_ptr& order : orders_on(m))
    if (const std::string agreed = text_in(order.get(), text::terms);
        !agreed.empty() && is_customers_own(m, order.get()))
      usual = agreed;
  return usual;
}

// It has come with an order that no line names any more.
void follow_order_day(const invoice_block& m) {
  const auto day_of = [&](mlDMA order) {
    const record_ptr r = read_of(m.database, T_SEED_ORDER, order);
    return r ? first_day(r.get()) : std::uint16_t{0};
  };
  std::vector<mlDMA> former;
  for (const noted_order& noted : m.orders_noted) former.push_back(noted.order);
  const record_buffer* const stored = m.doc_address ? m.working_record : nullptr;
  for (int n = stored ? occ_count_values(stored, seed_invoice::value::order) : 0; n; --n)
    former.push_back(occ_value(stored, seed_invoice::value::order, n));
  const std::uint16_t day = m.own.order_date.day();
  const auto has_left = [&](mlDMA order) {
    return order && !occ_locate_value(0, m.at.source, order) && day_of(order) == day;
  };
  if (!day || std::ranges::none_of(former, has_left)) return;
  int line = m.at.source.lines();
  while (line && !m.at.source.link(line)) --line;
  m.own.order_date.put_day(line ? day_of(m.at.source.link(line)) : 0);
}

// Where others have shipped some of an order since it was taken over, the parts here may be worth a cent more
// or less: see worth_shipped.
void follow_used_orders(invoice_block& m) {
  const std::vector<mlDMA> used = m.doc_address ? std::vector<mlDMA>() : orders_used_since(m);
  if (used.empty()) return;
  for (int line = 1; line <= m.at.source.lines(); ++line)
    if (std::ranges::count(used, m.at.source.link(line)) && !m.at.amount.empty(line)) renew_line(m, line);
  add_up_invoice(m);
}

void cost_as_ordered(const invoice_block& m, int line) {
  const amount before = exact_price(m, line), ordered = price_in_order(m, line);
  if (!ordered || ordered == before) return;
  put_exact_price(m, ordered, line);
  follow_price(m, line, before);
}

void return_to_order(const invoice_block& m, int line) {
  const auto [order, from] = source_of(m, line);
  if (!from || credits_sale(m) || occ_value(order.get(), value::variety, from) != m.at.item.link(line))
    return;
  const bool is_as_ordered = !typed_line(m, line).ordered;
  if (is_as_ordered) {  // or somebody counts it in another unit
    m.at.unit.put(text_in(order.get(), text::unit, from), line);
    m.at.package.put(SeparateHowpak(text_in(order.get(), text::package, from)).package, line);
    m.at.is_pls.put(text_in(order.get(), text::is_pls, from), line);
  }
  if (!is_typed(m.at.price, line)) put_exact_price(m, price_in_order(m, line), line);
  if (!is_typed(m.at.unit_cost, line)) put_cost(m, line);
  const composite_account a =
      is_customers_own(m, order.get()) ? account_on(order.get(), from) : composite_account{};
  if (a.account && !is_typed(m.at.account, line)) m.at.account.put_account(a, line);
}

int order_field() {
  invoice_block& m = current_invoice();
  int line = current_pws()->curline;
  if (!m.screen || current_pws()->reqevent == field_event::delete_line) return 0;
  const std::string typed = typed_with_star();
  if (is_abandoned() || (!was_edited() && !typed.ends_with('*')) || !may_change(m)) return 0;
  await_new_filings();
  const bool by_mistake = !m.at.source_line.empty(line);
  typed_line before(m, line);
  if (m.doc_address && before.former && get::upper(typed) == get::number_of(T_SEED_ORDER, before.former))
    return 0;  // what is filed has been shipped from it
  const line_source named = source_of(m, line);
  const bool is_filed = m.doc_address && (!named.order || has_given(m, named.order.get(), named.line));
  if (by_mistake && typed.empty() && !is_filed) {
    if (const record_ptr wrong = leave_order(m, line)) leave_head(m, wrong.get());
    m.at.agreement.put("", line);
    renew_fees(m, line);
    renew_line(m, line);
    add_up_invoice(m);
    return 0;
  }
  const std::vector<offered_line> chosen = orders_typed(m, typed, line);
  if (chosen.empty() && typed.ends_with('*')) {
    take_star_back(m);
    return 0;
  }
  m.at.source.put_link(0, line);
  if (typed.empty()) {
    leave_filed_order(m, before.former, line);
    return 0;
  }
  m.at.source.put("", line);
  if (!before.variety && chosen.size() > 1) before.ordered = before.shipped = {};  // of which one?
  for (const offered_line& one : chosen)
    if (!take_order(m, one, before, by_mistake, line)) break;
  if (before.former)  // nothing was taken
    m.at.source.put_linked(get::number_of(T_SEED_ORDER, before.former), before.former, line);
  add_up_invoice(m);
  redisplay();
  current_pws()->lower(flag::changed);
  m.at.source.go(chosen.empty() ? line : last_line(m) + 1);
  return 0;
}

/*
 * Brings what a customer and his shipping place entail into a seed sale: account, prices, credit,
 * taxes, comments, warehouse, salesman and agreements, and takes it out again when another one is
 * named. Nearly all of it is kept in the `seed_sale_block` and the fields of its screen. What the
 * former customer brought has to be withdrawn while his name is still on the screen, and the
 * conditions forgotten before new ones are taken. Exemption and agreements are compared with their
 * state before the change, so callers note that first. What a clerk has typed generally outranks
 * what is proposed.
 */
#include "customer.h"

#include <cmath>
#include <utility>
#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "credited.h"
#include "grkit/line_worth.h"
#include "levycalc/levycalc.h"
#include "modules/document/records.h"
#include "modules/selling/credits.h"
#include "modules/selling/selling.h"
#include "orders.h"
#include "rightskit/rightskit.h"
#include "slotio/typed_marks.h"
#include "tables/defaults.h"
#include "tables/gl.h"
#include "tables/name.h"
#include "tables/seed_customer.h"
#include "typed_head.h"

using text = seed_customer::text;
using value = seed_customer::value;

// His sales account may be a centre alone, or have only one: the account is the company's then.
composite_account sales_account_of(const seed_sale_block& m, const record_buffer* customer) {
  composite_account own = account_in(customer, value::sales_account);
  const record_ptr named = get::read(T_GL, own.account);
  // The bit test binds tighter than `&&`, so this is false both for an account that wasn't found
  // and for one that isn't a centre.
  const bool is_centre = named && fixed_int(named.get(), gl::fixed::flags) & gl::flags::centre;
  if (!is_centre && own.account) return own;
  const mlDMA centre = is_centre ? own.account : own.centres[0];
  // A centre is joined to the account in the block. With neither account nor centre the result is
  // empty, and the caller has to provide one.
  return centre ? composite_account{m.sales_account.account, {centre}} : composite_account{};
}

void forget_conditions(seed_sale_block& m) {
  m.customers_account = {};
  // `take_conditions` fills this only while it is 0, so without the reset the former customer's
  // centre would stay.
  m.first_centre = 0;
  *m.account_mask = *m.price_class = 0;
  m.name_rate = m.credit_limit = m.balance = 0;
  m.open_orders = -1;
  m.needs_order_number = m.is_exempt = m.credit_warned = false;
  m.name_refused = m.account_refused = m.item_refused = {};
  const bool is_memo = credits_sale(m);
  // A line number of 0 drops the entry. On a memo all of them go, otherwise those whose line was
  // taken from another document.
  for (sold_line_typed_over& over : m.typed_over)  // what a document says is for that customer
    if (is_memo || (over.line && m.at.source.in(over.screen).link(over.from))) over.line = 0;
  if (is_memo || m.at.source.lines()) m.agreed_mixes->clear();
  m.unknown_end_user = {};
  forget_names(m.at.ship_to);
  if (m.at.end_user) forget_names(m.at.end_user);
}

static std::string without_marks(const std::string& comment) {
  // If the comment has nothing but marks, the search finds no position, and the smaller of the two
  // is the size: the result is "" and not an exception. "~&Call first" becomes "Call first".
  return comment.substr(std::min(comment.find_first_not_of(";|~?&^:>"), comment.size()));
}

// Has to run before the new name is put, because it finds the former customer by the link on the
// screen. A field is emptied only if it still has what his record says.
void forget_what_he_brought(const seed_sale_block& m) {
  const record_ptr former = customer_record(m.at.customer.link());
  if (!former) return;
  column comments(0, m.at.comments);
  for (const std::string& his : column(former.get(), text::comments).texts)
    std::erase_if(comments.texts, [&his, words = without_marks(his)](const std::string& comment) {
      // Marks may have been changed on the document, so the words decide. A comment of marks alone
      // has no words and would match every other such comment, so it is compared whole.
      return !his.empty() && (words.empty() ? comment == his : without_marks(comment) == words);
    });
  comments.put_into(0, m.at.comments);
  constexpr std::pair<field seed_sale_fields::*, int> words[] = {
      {&seed_sale_fields::ordered_by, text::ordered_by},
      {&seed_sale_fields::warehouse, text::warehouse},
      {&seed_sale_fields::ship_via, text::ship_via}};
  for (const auto& [column, his] : words)
    if ((m.at.*column).text() == text_in(former.get(), his) && !is_typed(m.at.*column))
      take_back(m, m.at.*column);
  // Comes after the loop, which may just have emptied the field: the company's own way of shipping
  // fills the gap.
  if (m.at.ship_via.empty()) m.at.ship_via.put(company_text(m, defaults::settings::ship_via));
  if (m.at.terms.text() == terms_in_words(terms_code_of(m, former.get()))) m.at.terms.put("");
  const record_ptr place = customer_record(m.at.ship_to.link());  // it goes with him
  if (m.at.warehouse.text() == text_in(place.get(), text::warehouse)) take_back(m, m.at.warehouse);
  for (const record_buffer* brought_by : {former.get(), place.get()})
    if (m.at.salesman.link() == occ_value(brought_by, value::salesman, 1) && !typed_into(m, m.at.salesman))
      m.at.salesman.clear();
}

// Each comment of the customer can absorb one equal comment of the document, since a match is
// struck from `there`. From A, B and the document's B, B, C come A, B, B, C: the second B was put
// there on purpose and stays.
column joined(column comments, const column& others) {
  std::vector<std::string> there = comments.texts;
  for (const std::string& comment : others.texts) {
    if (const auto same = std::ranges::find(there, comment); same != there.end())
      there.erase(same);
    else
      comments.put(comments.lines() + 1, comment);
  }
  return comments;
}

joined_comments::joined_comments(column of_customer, const column& of_document)
    : customers(std::move(of_customer)), all(joined(customers, of_document)) {}

void joined_comments::take(const seed_sale_block& m) const {
  // Only while the screen has exactly the customer's comments. Once anything was changed there,
  // joining would overwrite it. `leave` goes the other way under the same condition.
  if (column(0, m.at.comments).texts == customers.texts) all.put_into(0, m.at.comments);
}

void joined_comments::leave(const seed_sale_block& m) const {
  if (column(0, m.at.comments).texts == all.texts) customers.put_into(0, m.at.comments);
}

void take_conditions(seed_sale_block& m, const record_buffer* customer) {
  // The sizes passed are those of arrays in the block: `sizeof` would give the size of a pointer
  // if one of them became one. One character is left for the closing zero.
  const auto keep = [&](char* to, std::size_t size, int field) {
    text_copy_max(to, occ_text(customer, field, 1), static_cast<int>(size) - 1);
  };
  keep(m.price_class, sizeof m.price_class, text::price_code);
  // A price code on the document outranks the customer's, so it is copied second.
  if (!m.at.price_code.empty())
    text_copy_max(m.price_class, m.at.price_code.text().c_str(), sizeof m.price_class - 1);
  keep(m.account_mask, sizeof m.account_mask, text::sales_mask);
  m.name_rate = number_in(customer, text::discount);
  m.balance = fixed_int(customer, seed_customer::fixed::balance);
  m.credit_limit = number_in(customer, text::credit_limit);
  m.customers_account = sales_account_of(m, customer);
  if (!m.first_centre) m.first_centre = m.customers_account.centres[0];
  m.needs_order_number = list_shares_item(occ_text(customer, text::status_codes, 1), "4");
}

void list_ship_tos(const seed_sale_block& m, const record_buffer* customer, bool is_another) {
  const name_list places{.from = setting_is_on("FORCESHIPTODROPBOX") ? 1 : 2, .has_addresses = true};
  list_names(m.at.ship_to, customer, value::ship_to, is_another || !m.doc_address, places);
  list_names(m.at.end_user, customer, value::ship_to, false, places);
}

// That of the place, or of the invoice that is credited. Records have a decimal less.
amount usual_tax_rate(const seed_sale_block& m) {
  // A stored 7250 and a place's 7253 are the same rate if a step of the record is 10, and the
  // finer 7253 is taken. A difference of a full step or more is a real one, and the sale's rate
  // wins.
  const amount before = tax_rate_before(m).value_or(m.places_rate);
  return std::abs(before - m.places_rate) < per_stored_rate ? m.places_rate : before;
}

// The rate is noted with both names, because it holds for this pair only: as soon as either
// changes, `has_agreed_tax` no longer accepts it.
void note_tax(seed_sale_block& m) { m.agreed_tax = {m.at.customer.link(), m.at.ship_to.link(), m.tax_rate}; }

static bool has_agreed_tax(const seed_sale_block& m) {
  return m.agreed_tax.customer && m.agreed_tax.customer == m.at.customer.link() &&
         m.agreed_tax.ship_to == m.at.ship_to.link();
}

composite_account take_tax_rate(seed_sale_block& m, char* tax_name, int tax_name_max) {
  composite_account account;
  std::uint16_t exempt = 0;
  const double rate = sales_tax_rate(m.database, m.at.customer.link(), m.at.ship_to.link(), m.at.date.day(),
                                     &account, &exempt, tax_name, tax_name_max);
  m.is_exempt = exempt;
  // Has to be set before the rate is chosen below, as `usual_tax_rate` reads it.
  m.places_rate = std::llround(rate * rate_one);
  const bool is_agreed =
      has_agreed_tax(m) && m.agreed_tax.rate && !credits_sale(m) && !is_emptied(m.at.tax_rate);
  // A typed rate comes first, then the one a filed document already has, then the one noted for
  // these names, and last the usual one. A filed document with a rate of 0 is treated like a new
  // one.
  if (is_typed(m.at.tax_rate))
    m.tax_rate = m.at.tax_rate.number();
  else if (!m.doc_address || !m.tax_rate)
    m.tax_rate = is_agreed ? m.agreed_tax.rate : usual_tax_rate(m);
  m.at.tax_rate.put_number(m.tax_rate);
  return account;
}

static bool is_taxed_as_ordered(const seed_sale_block& m, int line) {
  const auto [order, from] = source_of(m, line);
  return from && tells_typed(marks_of_line(order.get(), from), "TX");
}

static void tax_as_usual(const seed_sale_block& m, int line) {
  // An empty mark stays empty, and one that was typed here or on the order stays as it is.
  if (!m.at.taxable.empty(line) && !is_typed(m.at.taxable, line) && !is_taxed_as_ordered(m, line))
    m.at.taxable.put(usual_tax_mark(m, line), line);
}

// Of the filed document, where that had the same seed. "": there is none.
static std::string filed_tax_mark(const seed_sale_block& m, int line) {
  // This asks whether the screen has such a field at all, not whether an invoice is named in it:
  // the screen of an order has none.
  const bool is_order = !m.at.credited;
  const auto [varieties, marks] = is_order
                                      ? std::pair{seed_order::value::variety, seed_order::text::taxable}
                                      : std::pair{seed_invoice::value::variety, seed_invoice::text::taxable};
  const record_buffer* const filed = m.doc_address ? m.working_record : nullptr;
  // Lines may have been moved or replaced since filing, so the mark at this number counts only if
  // the same variety is still there.
  return occ_value(filed, varieties, line) == m.at.item.link(line) ? text_in(filed, marks, line) : "";
}

// What stood there for the same seed before somebody who is taxed otherwise was named. "": nothing.
static std::string former_tax_mark(const seed_sale_block& m, int line) {
  const auto& before = m.taxed_otherwise;
  const bool is_same = before.is_noted && m.at.item.in(before.screen).link(line) == m.at.item.link(line);
  return is_same && !credits_sale(m) ? m.at.taxable.in(before.screen).text(line) : "";
}

// `was_exempt` is the state before the new name was looked up, which the caller has to have kept.
// If it hasn't changed, no mark is touched.
void follow_exemption(seed_sale_block& m, bool was_exempt) {
  if (m.is_exempt == was_exempt) return;
  std::vector<std::string> marks;
  for (int line = 1; line <= m.at.taxable.lines(); ++line) {
    // All marks are collected before the screen is copied: `former_tax_mark` reads the earlier
    // copy, which `rccpy` replaces. So if a wrong customer is named and then the right one again,
    // the marks from before the mistake come back for lines with the same seed.
    marks.push_back(has_agreed_tax(m) && !is_emptied(m.at.taxable, line) ? filed_tax_mark(m, line) : "");
    if (marks.back().empty()) marks.back() = former_tax_mark(m, line);
  }
  rccpy(0, m.taxed_otherwise.screen);
  m.taxed_otherwise.is_noted = true;
  for (int line = m.at.taxable.lines(); line; --line) {
    if (const std::string& mark = marks[line - 1]; mark.empty())
      tax_as_usual(m, line);
    else
      m.at.taxable.put(mark, line);
  }
}

// His exemption may have begun since he ordered, or ended.
static bool was_exempt(const seed_sale_block& m, const record_buffer* order) {
  column typed(order, seed_order::text::lines_typed);
  for (int line = typed.lines(); line; --line)
    if (!typed[line].empty()) typed.put(line, marks_of_line(order, line));
  // If the marks show that he was taxed, that settles it without a look at his exemption.
  if (was_taxed_when_ordered(column(order, seed_order::text::taxable), typed)) return false;
  // The order's date counts only if the order is this customer's own. For somebody else's, the day
  // of the document is taken, though with the names on the order.
  const std::uint16_t day =
      is_customers_own(m, order) ? day_in(order, seed_order::fixed::date) : m.at.date.day();
  return sales_tax_on(day, m.database, occ_value(order, seed_order::value::customer, 1),
                      occ_value(order, seed_order::value::ship_to, 1))
      .is_exempt;
}

void follow_exemption(const seed_sale_block& m, const record_buffer* order, std::span<const int> lines) {
  if (m.is_exempt == was_exempt(m, order)) return;
  for (const int line : lines) tax_as_usual(m, line);
}

// The same lookup as in `take_tax_rate`, but the rate of the document and the one on the screen
// stay as they are.
void find_exemption(seed_sale_block& m) {
  std::uint16_t exempt = 0;
  const double rate = sales_tax_rate(m.database, m.at.customer.link(), m.at.ship_to.link(), m.at.date.day(),
                                     nullptr, &exempt, nullptr, 0);
  m.is_exempt = exempt;
  m.places_rate = std::llround(rate * rate_one);
}

// An order always has the first trait of its variety.
static std::string typed_trait(const seed_sale_block& m, int line) {
  const bool is_order = !m.at.credited;
  return is_order ? "" : m.at.trait.text(line);
}

// What the names alone would give, as treatment, coating and agreement are passed empty. Taken
// before and after a name changes, two such columns show which lines are affected: see
// `drop_agreements`.
column agreements_by_names(const seed_sale_block& m) {
  column agreed;
  for (int line = last_line(m); line; --line)
    if (!m.at.trait.empty(line))
      agreed.put(line, GetTrait(goods_of(m, line).variety(),
                                {m.at.end_user.link(line), m.at.ship_to.link(), m.at.customer.link()}, "", "",
                                "", typed_trait(m, line))
                           .agreement);
  return agreed;
}

line_fees fees_of(const seed_sale_block& m, int line, const std::string& agreement) {
  const seed_goods goods = goods_of(m, line);
  line_fees fees =
      GetTrait(goods.variety(), {m.at.end_user.link(line), m.at.ship_to.link(), m.at.customer.link()},
               m.at.treatment.text(line), m.at.coating.text(line), agreement, typed_trait(m, line));
  // Goes by the agreement that `GetTrait` has returned, which needn't be the one passed in, so it
  // can't be moved ahead of that call.
  fees.for_trait = fee_for_traits(goods.variety(), fees.agreement);
  return fees;
}

// Varieties tell it for one of theirs, as a bag of 80,000 seeds, however the lot is kept.
amount exact_sum_for(const seed_sale_block& m, amount per_unit, int line) {
  // Scaled up before the conversion, so that a fraction of a cent survives it. `fee_for_unit`
  // rounds once, at the end.
  amount exact = per_unit * exact_units;
  const seed_goods goods = goods_of(m, line), variety(goods.variety());
  // The sum is converted in place. 0 stands both for no fee and for a unit that can't be
  // converted, and callers can't tell the two apart.
  return exact && to_uom(nullptr, {variety.unit(), own_package(variety)}, unit_of(m, line), goods, &exact)
             ? exact
             : 0;
}

amount exact_fee_for(const seed_sale_block& m, const line_fee& fee, int line) {
  return exact_sum_for(m, fee.charged + fee.further, line);
}

amount fee_for_unit(const seed_sale_block& m, const line_fee& fee, int line) {
  return rounded_quotient(exact_fee_for(m, fee, line), exact_units);
}

// `before` has to come from `agreements_by_names` ahead of the change of name. The lines whose
// agreement was replaced are returned from the bottom up.
std::vector<int> drop_agreements(const seed_sale_block& m, const column& before) {
  const column now = agreements_by_names(m);
  std::vector<int> lines;
  for (int line = now.lines(); line; --line) {
    // Three reasons to leave a line alone: the names give the same as before, the agreement on it
    // didn't come from them, or it was typed.
    if (now[line] == before[line] || m.at.agreement.text(line) != before[line] ||
        is_typed(m.at.agreement, line))
      continue;
    const line_source from = source_of(m, line);
    const bool was_agreed = from.line && is_customers_own(m, from.order.get());
    const std::string agreed =
        was_agreed ? text_in(from.order.get(), seed_order::text::agreement, from.line) : "";
    // The customer's own order has this very agreement, so it holds whatever the names now give.
    // If the order has another one, that is put instead, and without any the field is emptied.
    if (!agreed.empty() && agreed == before[line]) continue;
    m.at.agreement.put(agreed, line);
    lines.push_back(line);
  }
  return lines;
}

static struct {
  owner_lock lock;
  char name[40];
} last_customer;

void remember_customer(const seed_sale_block& m) {
  const lock_scope hold(last_customer.lock);
  text_copy_max(last_customer.name, m.at.customer.text().c_str(), sizeof last_customer.name - 1);
}

void repeat_last_customer() {
  std::string name;
  {
    // The name is copied under the lock, which is released before `repeat_last` is called, so
    // others needn't wait for that.
    const lock_scope hold(last_customer.lock);
    name = last_customer.name;
  }
  repeat_last(name.c_str());
}

static bool has_place(mlDMA customers_name, mlDMA place) {
  const record_ptr customer = customer_record(customers_name);
  return place && occ_locate_value(customer.get(), value::ship_to, place);
}

void put_customer(seed_sale_block& m, mlDMA address) {
  // A place of the right customer was meant for him.
  if (m.at.customer.link() != address && !has_place(address, m.at.ship_to.link())) leave_ship_to(m);
  put_name(m.at.customer, address);
  remember_customer(m);
}

// Of the place, else of whoever buys. That of a wrong place goes with it.
static void take_warehouse(const seed_sale_block& m, const record_buffer* place,
                           const record_buffer* wrong_place, const record_buffer* buyer) {
  if (is_typed(m.at.warehouse) || is_typed_on_orders(m, "WA")) return;
  const auto of = [](const record_buffer* r) { return text_in(r, text::warehouse); };
  // Without a new place, the warehouse is replaced only if it is the one the wrong place brought.
  // A place that has none of its own gets the buyer's.
  if (place || (wrong_place && m.at.warehouse.text() == of(wrong_place)))
    m.at.warehouse.put(of(of(place).empty() ? buyer : place));
}

mlDMA salesman_of(const record_buffer* customer) { return occ_value(customer, value::salesman, 1); }

record_ptr take_place(const seed_sale_block& m, mlDMA wrong_place) {
  record_ptr place = customer_record(m.at.ship_to.link());
  const record_ptr wrong = customer_record(wrong_place), buyer = customer_record(m.at.customer.link());
  take_warehouse(m, place.get(), wrong.get(), buyer.get());
  const mlDMA wrong_salesman = salesman_of(wrong.get());
  // The salesman of the wrong place gives way to the buyer's. One typed here or on the orders
  // stays, even if he happens to be the same.
  if (wrong_salesman && wrong_salesman == m.at.salesman.link() && !is_typed(m.at.salesman) &&
      !is_typed_on_orders(m, "SA"))
    put_name(m.at.salesman, salesman_of(buyer.get()));
  return place;
}

// One that a clerk has typed was meant for the right customer, too, unless it is a place of the wrong one.
void leave_ship_to(const seed_sale_block& m) {
  const mlDMA customer = m.at.customer.link();
  const bool is_his =
      !has_place(customer, m.at.ship_to.link()) && (is_typed(m.at.ship_to) || is_typed_on_orders(m, "ST"));
  // Without a customer nothing shows whose place it is, so it stays.
  if (!customer || is_his) return;
  m.at.ship_to.clear();
}

bool is_welcome(const seed_sale_block& m, const record_buffer* customer) {
  if (list_shares_item(occ_text(customer, text::status_codes, 1), "0")) {
    show_alert(alert::refusal, "Customer is inactive");
    return false;
  }
  const bool is_held = fixed_int(customer, seed_customer::fixed::status) & seed_customer::status::on_hold;
  // The supervisor is asked last, and only for a customer on hold where the block wants it: if
  // `passes_hold` refuses, nobody is bothered.
  return passes_hold(m, customer) && (!is_held || !m.asks_supervisor_for_holds || ask_supervisor());
}

bool may_owe(const record_buffer* customer) {
  return !list_shares_item(occ_text(customer, text::status_codes, 1), "3") || is_firm("PORVIK");
}

bool tell_notes(const record_buffer* customer) {
  constexpr struct {
    const char *code, *text, *not_at = nullptr;
  } notes[] = {
      {"3",
       "Customer is prohibited from charging on account.\nThis must be a CASH or CREDIT/DEBIT CARD sale."},
      {"4", "Customer requires Purchase Order"},
      {"9", "Customer requires ORGANIC seed when available"},
      {"E", "Customer has Prebuy", "KESTOVARN"},
      {"F", "See special instructions for Delivery Ticket"},
  };
  const char* const codes = occ_text(customer, text::status_codes, 1);
  // Every note that applies is shown, one after another. A note without `not_at` is told at all
  // firms. The result says whether he may buy on account.
  for (const auto& note : notes)
    if (list_shares_item(codes, note.code) && !(note.not_at && is_firm(note.not_at)))
      show_alert(alert::plain, note.text);
  return may_owe(customer);
}

// He has come to the lines below from this one, without being typed. Whom their own orders name stays.
static void correct_end_user_below(seed_sale_block& m, int line, mlDMA former) {
  const mlDMA right = m.at.end_user.link(line);
  const auto unknown = std::exchange(m.unknown_end_user, {});
  if (!former && unknown.line == line) former = unknown.before;
  if (!right && !m.at.end_user.empty(line)) {  // he will type it once more
    m.unknown_end_user = {line, former};
    return;
  }
  const auto is_from_order = [&](int n) {
    const line_source from = source_of(m, n);
    return from.line && occ_value(from.order.get(), seed_order::value::end_user, from.line) == former;
  };
  const auto has_followed = [&](int n) {
    return m.at.end_user.link(n) == former && !is_typed(m.at.end_user, n) && !is_from_order(n);
  };
  // Stops at the first line that has another end user, a typed one or one from its own order, even
  // if lines further down have the former name. Without a former one, nothing below is changed.
  for (int n = line + 1; former && has_followed(n); ++n)
    m.at.end_user.put_linked(m.at.end_user.text(line), right, n);
}

bool take_other_name(seed_sale_block& m) {
  const PWS* task = current_pws();
  const field chosen{task->curprompt};
  const int line = task->curline;
  const bool listed = star_typed();
  if (!was_edited() && !listed) return false;
  const mlDMA found = getnam(look_up::empty_ok, name_kind::any);
  // The list was left without a choice: the star is taken out again, and the name counts as
  // unchanged.
  if (listed && !found) {
    take_star_back(m);
    return false;
  }
  // Read before the new link is put, since the lines below are recognised by the former one.
  const mlDMA former = chosen.link(line);
  chosen.put_link(found, line);
  if (chosen == m.at.end_user) correct_end_user_below(m, line, former);
  return true;
}

std::vector<int> end_user_deleted(seed_sale_block& m, int line) {
  const field named = m.at.end_user;
  // The first line has none above it to take a name from, and a name that wasn't typed has nothing
  // to undo.
  if (line < 2 || !is_typed(named, line)) return {};
  // The agreements have to be noted before the name changes, or `drop_agreements` would find no
  // difference.
  const column agreed = agreements_by_names(m);
  const mlDMA former = named.link(line);
  named.put_linked(named.text(line - 1), named.link(line - 1), line);
  correct_end_user_below(m, line, former);
  return drop_agreements(m, agreed);
}

std::string next_pallet_tag(const std::string& tag) {
  char number[40];
  // The last character is the check digit and doesn't count. "1239" gives "123", then "124", then
  // "1240", whose 0 only keeps the place in which `put_check_digit` works.
  text_copy_max(number, tag.substr(0, tag.size() - 1).c_str(), sizeof number - 2);
  next_number_text(number, sizeof number - 2);
  std::string next = std::string(number) + '0';
  put_check_digit(next.data());
  return next;
}

// Lines that are tied to an earlier document of the customer, an order, a contract or a quotation: they are
// copied from it.
#include "copying.h"

#include <set>
#include <utility>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "firms.h"
#include "grkit/line_worth.h"
#include "grkit/packages.h"
#include "grkit/prices.h"
#include "modules/document/background.h"
#include "modules/document/finding.h"
#include "modules/seed_sales/orders.h"
#include "modules/seed_sales/seed_units.h"
#include "modules/seed_sales/typed_head.h"
#include "modules/selling/selling.h"
#include "storing.h"
#include "tables/defaults.h"
#include "tables/seed_customer.h"

using text = seed_order::text;
using value = seed_order::value;

// No value means that the line is to be left alone; an empty string means that the number was
// deleted. Callers must tell the two apart. A star at the end counts even if nothing was edited,
// because it asks for the list.
std::optional<std::string> document_typed(order_block& m) {
  const std::string typed = typed_with_star();
  if (is_abandoned() || (!was_edited() && !typed.ends_with('*')) || !may_change(m)) return {};
  return typed;
}

bool takes_customer(order_block& m, mlDMA owner, const char* what, mlDMA wrong) {
  return takes_order_of(m, owner, what, wrong, m.own.contract,
                        [&m](mlDMA he) { return enter_customer(m, he); });
}

// The terms are left only while they still read as the document's do, both compared in words.
// Terms that were typed before come back; otherwise the customer's own are put, or CASH if he has
// none or may not owe.
void leave_terms(const order_block& m, const std::string& agreed) {
  const record_ptr customer = customer_record(m.at.customer.link());
  if (!customer || agreed.empty() || m.at.terms.text() != terms_in_words(agreed)) return;
  if (typed_into(m, m.at.terms)) return take_back(m, m.at.terms);
  const std::string own = terms_in_words(terms_code_of(m, customer.get()));
  m.at.terms.put(own.empty() || !may_owe(customer.get()) ? "CASH" : own);
}

void leave_name(const order_block& m, field f, mlDMA agreed) {
  // Without the first test an empty field would match a document that names nobody, as both links
  // are 0.
  if (f.link() && f.link() == agreed) take_back(m, f);
}

namespace {

// Lines -----------------------------------------------------------------------------------------------------

void copy_line(order_block& m, const record_buffer* source, int from, int to) {
  // The general copy comes first; what follows adds to it or writes over it, so new fields belong
  // below this line.
  copy_order_line(m, source, from, to);
  m.own.ship_days.put(text_in(source, text::ship_date, from), to);
  char codes[200];
  text_copy_max(codes, occ_text(source, text::line_codes, from), sizeof codes - 1);
  list_remove_items(codes, "+,-");
  m.at.line_codes.put(codes, to);
  name_source(m, source, from, to);
  // Only while the order has no acres: the first such mix decides, and a later one doesn't change
  // them. The two numbers belong together and are taken from the same document.
  if (m.at.acres.empty() && seed_goods(m.at.item.link(to), m.database).has_class("OSM")) {
    m.at.acres.put(text_in(source, text::acres));  // for which the mix has its quantities
    m.emptied_acres = number_in(source, text::emptied_acres);
  }
  name_acres_taken(m, to);
  put_fees(m, to);
}

// The head --------------------------------------------------------------------------------------------------

constexpr std::pair<const char*, int> copied_if_empty[] = {
    {"SV", text::ship_via},   {"CP", text::customers_order},
    {"OB", text::ordered_by}, {"FT", text::ft},
    {"BQ", text::bq},         {"OS", text::os},
    {"SF", text::sf},         {"FO", text::fo},
    {"LA", text::la},         {"CM", text::cm},
    {"CN", text::cn},         {"SN", text::sn},
    {"PH", text::ph}};

// Used for copying these flags and for taking them off again. Both must use the same mask, or a
// wrong document would leave flags behind.
constexpr std::uint32_t copied_flags = 0xE000;  // D, E, F

// What the customer, or else the company, has usually: it gives way to what his first document says, but not
// what was typed.
struct usual_head {
  // Members are initialised in the order of their declaration, not of this list: `m` must stay
  // declared before `customer`, and `customer` before the three that are read from it. The values
  // are those of the customer at this moment, so a new object is needed once he changes.
  explicit usual_head(const order_block& order)
      : m(order),
        customer(customer_record(m.at.customer.link())),
        salesman(occ_value(customer.get(), seed_customer::value::salesman, 1)),
        ordered_by(text_in(customer.get(), seed_customer::text::ordered_by)),
        ship_via(text_in(customer.get(), seed_customer::text::ship_via)) {
    if (ship_via.empty()) ship_via = company_text(m, defaults::settings::ship_via);
  }
  // A value that the user typed stays, even if it happens to be the usual one.
  void leave() const {
    const auto stands = [this](field f, const std::string& usual) {
      return f.text() == usual && !typed_into(m, f);
    };
    if (stands(m.at.ship_via, ship_via)) m.at.ship_via.put("");
    if (stands(m.at.ordered_by, ordered_by)) m.at.ordered_by.put("");
    if (m.at.salesman.link() == salesman && !typed_into(m, m.at.salesman)) m.at.salesman.clear();
  }
  // Fills only what is empty, so it may be called again at any time. It has to come after the
  // document's own values, or these would find their places taken.
  void fill() const {
    put_if_empty(m.at.ship_via, ship_via);
    put_if_empty(m.at.ordered_by, ordered_by);
    if (!m.at.salesman.link()) put_name(m.at.salesman, salesman);
  }

  const order_block& m;
  const record_ptr customer;

 private:
  const mlDMA salesman;
  const std::string ordered_by;
  std::string ship_via;
};

joined_comments comments_beside(const record_buffer* customer, const record_buffer* source) {
  return {comments_for_orders(customer), column(source, text::comments)};
}

bool is_first(const order_block& m, const record_buffer* source) {
  int line = 1;
  while (line < m.at.source.lines() && !m.at.source.link(line)) ++line;
  return m.at.source.link(line) == head_of(source)->address;
}

// With `by_mistake` the head is built again from a document that stood on the order already, so it
// isn't announced as a new one. Most fields are filled only where they are empty: of several
// documents the one copied first wins.
void copy_head(order_block& m, const record_buffer* source, bool by_mistake) {
  const seed_sale_fields& at = m.at;
  const mlDMA address = head_of(source)->address;
  if (!by_mistake) document_comes(m, address);
  const usual_head usual(m);
  const bool is_his = is_customers_own(m, source);
  const bool was_filed_for_him =
      m.doc_address && occ_value(m.working_record, value::customer, 1) == m.at.customer.link();
  // On an order that was filed for the same customer the usual values are left alone, unless a
  // wrong document is being replaced: they may have been filed on purpose.
  if (is_his && (by_mistake || !was_filed_for_him) && is_first(m, source)) usual.leave();
  // Another customer's document gives its comments only to an order that has none yet.
  if (is_his || !at.comments.lines()) comments_beside(usual.customer.get(), source).take(m);
  if (const std::string terms = text_in(source, text::terms);
      !terms.empty() && gives_way(m, at.terms, address))
    at.terms.put(terms_in_words(terms));
  for (const auto& [label, from] : copied_if_empty)
    if (const field own = labelled(label); own.empty()) own.put(text_in(source, from));
  if (!at.salesman.link()) put_name(at.salesman, occ_value(source, value::salesman, 1));
  usual.fill();
  if (const field broker = labelled("BR"); !broker.link())
    put_name(broker, occ_value(source, value::broker, 1));
  if (const mlDMA ship_to = occ_value(source, value::ship_to, 1);
      ship_to && ship_to != at.ship_to.link() && gives_way(m, at.ship_to, address)) {
    // The agreements must be noted under the old names, before the new ship-to party is put:
    // follow_names needs that earlier state to compare with. The tax is renewed last, for the new
    // place.
    const column agreed = agreements_by_names(m);
    put_name(at.ship_to, ship_to);
    follow_names(m, agreed);
    renew_tax(m, m.is_exempt);
  }
  // Flags are added to those that the order has: 0x2000 from the document and 0x8001 on the order
  // make 0xA001. If the document has none of the three, the status isn't written at all.
  const std::uint32_t flags = flags_from_text(occ_text(source, text::status, 1)) & copied_flags;
  char codes[64];
  if (flags) m.own.status.put(flags_to_text(flags | flags_from_text(m.own.status.text().c_str()), codes));
}

// Of a document that was named by mistake.
void forget_head(order_block& m, const record_buffer* wrong) {
  const column agreed = agreements_by_names(m);
  const record_ptr customer = customer_record(m.at.customer.link());
  // A field is taken back only if it still says what the wrong document says; one that was changed
  // since stays.
  for (const auto& [label, from] : copied_if_empty)
    if (const field own = labelled(label); own.text() == text_in(wrong, from)) take_back(m, own);
  if (leave_acres(m, wrong)) m.emptied_acres = 0;
  leave_terms(m, text_in(wrong, text::terms));
  comments_beside(customer.get(), wrong).leave(m);
  leave_name(m, labelled("BR"), occ_value(wrong, value::broker, 1));
  leave_name(m, m.at.salesman, occ_value(wrong, value::salesman, 1));
  if (const std::uint32_t flags = flags_from_text(occ_text(wrong, text::status, 1)) & copied_flags) {
    char codes[64];
    // 0xA001 without 0x2000 is 0x8001. A flag that another document on the order has, too, goes as
    // well, and comes back when renew_head copies that document.
    m.own.status.put(flags_to_text(flags_from_text(m.own.status.text().c_str()) & ~flags, codes));
  }
  if (const mlDMA ship_to = occ_value(wrong, value::ship_to, 1); ship_to && m.at.ship_to.link() == ship_to) {
    m.at.ship_to.clear();
    list_ship_tos(m, customer.get(), true);
    if (typed_into(m, m.at.ship_to)) take_back(m, m.at.ship_to);
    renew_tax(m, m.is_exempt);
  }
  follow_names(m, agreed);
}

// What the documents say that stand now counts, as if no other had ever been named. One of a former customer
// has no say any more, unless it comes just now.
void renew_head(order_block& m, const std::vector<offered_line>& coming = {}) {
  // The fields of a wrong document must be empty by now, as copy_head doesn't write over what it
  // finds there.
  for (const record_ptr& source : orders_on(m))
    if (is_customers_own(m, source.get()) ||
        std::ranges::count(coming, head_of(source.get())->address, &offered_line::order))
      copy_head(m, source.get(), true);
  // Needed if no document is left to be copied, which would have filled these itself.
  usual_head(m).fill();
}

// The line must have been untied from the wrong document before this is called, or renew_head
// could find that document on the order and copy it back.
void leave_head(order_block& m, const record_buffer* wrong) {
  forget_head(m, wrong);
  renew_head(m);
}

// The discounts that the line has from its document leave that with it. Once something was delivered they
// stay.
std::vector<int> untie_discounts(const order_block& m, int line) {
  std::vector<int> untied;
  const mlDMA source = m.at.source.link(line);
  for (int at = last_discount(m, line); source && at > line && !delivered(m, line); --at) {
    if (m.at.source.link(at) != source) continue;
    m.at.source.clear(at);
    m.at.source_line.put("", at);
    untied.push_back(at);
  }
  return untied;
}

bool has_taken(const order_block& m, const record_buffer* source, int from) {
  const record_buffer* const stored = m.doc_address ? m.working_record : nullptr;
  int n = stored ? occ_count_values(stored, value::source) : 0;
  // The stored text is the number of a line, not its place, so it is resolved in the source before
  // it is compared. The result is the place on the stored order, or 0 if it took nothing from
  // there.
  while (n && (occ_value(stored, value::source, n) != head_of(source)->address ||
               numbered_line_of(source, std::atoi(occ_text(stored, text::source_line, n))) != from))
    --n;
  return n;
}

// Also what the stored version has taken of it: the line may have named a wrong document since.
bool gives(const order_block& m, const record_buffer* source, int from, mlDMA variety) {
  // With variety 0 only what is offered now counts; what was taken before is looked at only for a
  // known seed.
  return is_offered(source, from, variety) ||
         (variety && occ_value(source, value::variety, from) == variety && has_taken(m, source, from));
}

bool gives_any(const order_block& m, const record_buffer* source, mlDMA variety) {
  int line = lines_in(source);
  while (line && !gives(m, source, line, variety)) --line;
  return line;
}

// What was typed on the line, before another document is named for it: how much, by which measure, and of
// which lot. Of a new order it may only be what the wrong document had.
struct typed_line {
  typed_line(const order_block& m, const record_buffer* former, int line, mlDMA seed = 0)
      : asked_for(seed),
        lot(m.at.lot().link(line)),
        variety(m.at.item.link(line)),
        unit(m.at.unit.text(line)),
        package(m.at.package.text(line)),
        location(m.at.location.text(line)),
        is_pls(m.at.is_pls.text(line)) {
    const int from = former ? numbered_line_of(former, std::atoi(m.at.source_line.text(line).c_str())) : 0;
    // The lot that the former document named isn't the user's wish, so any lot will do. One that
    // he typed himself overrides this on the next line.
    if (from && lot == occ_value(former, value::lot, from)) lot = 0;
    if (const mlDMA typed = m.at.typed_lot.link(line)) lot = typed;
    // On a new order a quantity equal to what is open on the former document is taken for a copy:
    // with 50 open there, 50 is dropped and 40 is kept as typed. On a filed order the quantity is
    // kept in any case.
    const bool is_copied =
        !m.doc_address && from && m.at.ordered.quantity(line) == open_on_order(former, from);
    if (!is_copied) quantity = m.at.ordered.text(line);
    if (former) terms.emplace(m, line);
  }
  bool has_quantity() const { return !quantity.empty(); }
  // A quantity without its seed can only be meant for the single line that comes.
  void mean_single_line(const order_block& m, int line) {
    // Does nothing if the seed was known or no quantity was typed. Otherwise it takes over the
    // seed that came, and also the unit, package and PLS mark where they were left empty, so that
    // put_quantity doesn't blank them on the line.
    if (variety || quantity.empty()) return;
    variety = m.at.item.link(line);
    if (unit.empty()) unit = m.at.unit.text(line);
    if (package.empty()) package = m.at.package.text(line);
    if (is_pls.empty()) is_pls = m.at.is_pls.text(line);
  }
  void put_back(order_block& m, int line) const {
    // If another seed stands here now, the old quantity and terms say nothing about it, and the
    // line keeps what the document gave.
    if (m.at.item.link(line) != variety) return;
    if (!quantity.empty()) put_quantity(m, line);
    if (!terms) return;
    terms->put(m, line);
    if (is_typed(m.at.end_user, line))
      take_agreement(m, line);
    else
      put_fees(m, line);
  }

  const mlDMA asked_for;  // 0: no variety, or it has come with the former document
  mlDMA lot;              // 0: any

 private:
  void put_quantity(order_block& m, int line) const {
    const seed_sale_fields& at = m.at;
    // On a new order the document's lot goes before the typed one, which is put only where the
    // document names none. On a filed order the typed lot replaces it.
    if (lot && lot != at.lot().link(line) && (m.doc_address || !at.lot().link(line))) {
      put_lot(m, lot, CombineHowpak(package, location), line);
      take_agreement(m, line);
    }
    if (at.unit.text(line) != unit || at.package.text(line) != package || at.is_pls.text(line) != is_pls) {
      // The price must be read before the unit, package or PLS mark changes, because follow_price
      // is given the old one to compare with. Cost and fees come after the new price.
      const amount before = exact_price(m, line);
      at.unit.put(unit, line);
      at.package.put(package, line);
      at.is_pls.put(is_pls, line);
      put_exact_price(m, price_in_order(m, line), line);
      follow_price(m, line, before, true);
      put_cost(m, line);
      put_fees(m, line);
    }
    // The quantity goes in when its unit is settled, and put_open follows because what is open
    // depends on it.
    at.ordered.put(quantity, line);
    put_open(m, line);
  }

  mlDMA variety;
  std::string unit, package, location, is_pls, quantity;
  std::optional<typed_terms> terms;  // since the former document came
};

// Deposit and discounts are found by the line's number, so they go while the line is still there.
void drop_line(const order_block& m, int line) {
  drop_deposit(m, line);
  drop_discounts(m, line);
  remove_line(m, line);
}

// The new empty line gets the same number, so callers can go on using `line`.
void blank_line(const order_block& m, int line) {
  drop_line(m, line);
  insert_line(m, line);
}

void leave_rest_of_wrong(const order_block& m, mlDMA wrong, int& line) {
  for (const int n : others_from_wrong(m, wrong, line)) {
    const int lines = last_line(m);
    drop_line(m, n);
    if (n < line) line -= lines - last_line(m);
  }
}

// One line of the document, or with 0 all that fit the line's variety, but only one for a quantity that was
// typed. The variety of a line that is there by mistake, from a wrong document, needn't be on this one. The
// first takes the current line, and each further one a new line below it. The discounts of a line come with
// it, in place of the former document's, which are given from the last on.
void take_lines(order_block& m, const offered_line& wanted, bool replaces_wrong, const typed_line& typed,
                std::vector<int>& former_discounts, int& line) {
  const auto [address, only] = wanted;
  const record_ptr source = order_to_take(m, address);
  if (!source || address == m.doc_address) return;
  mlDMA variety = only ? 0 : m.at.item.link(line);
  note_order(m, source.get());
  // The old discounts go only if this document has something to give; otherwise they stay for the
  // next one in the list. The exchange empties the caller's list, so that no later document
  // removes the same line numbers again.
  if (only || gives_any(m, source.get(), replaces_wrong ? 0 : variety))
    for (const int discount : std::exchange(former_discounts, {})) remove_line(m, discount);
  // The document has other seed but not this one: the line is emptied, and with variety 0 all that
  // is offered may come.
  if (replaces_wrong && variety && !offers_any(source.get(), variety) && offers_any(source.get(), 0)) {
    blank_line(m, line);
    variety = 0;
  }
  // True if no discount stands below the line any more. Discounts that the user gave himself would
  // keep the document's away.
  const bool needs_discounts = last_discount(m, line) == line, takes_one = variety && typed.has_quantity();
  const int first = only ? only : takes_one ? line_for_lot(source.get(), variety, typed.lot) : 1;
  std::vector<int> discounts, taken;
  for (int from = first; from <= (only ? only : lines_in(source.get())); ++from) {
    const bool is_discount = std::ranges::count(discounts, from);
    // A discount is tested without the variety, since it needn't carry the seed of its line.
    if (!only && !gives(m, source.get(), from, is_discount ? 0 : variety)) continue;
    if (replaces_wrong && !only && !variety && stands_already(m, source.get(), from)) continue;
    if (takes_one && !taken.empty() && !is_discount) continue;
    if (needs_discounts && !is_discount) discounts = discounts_in(source.get(), from);
    if (taken.empty()) take_currency(m, source.get(), replaces_wrong, line);
    // The current line is used if it is tied to nothing; from then on each copy needs a new line.
    // `line` belongs to the caller, who finds it at the last line that was taken.
    if (m.at.source.link(line)) insert_line(m, ++line);
    line = line_outside_mix(m, source.get(), from, line);
    copy_line(m, source.get(), from, line);
    taken.push_back(line);
  }
  // Nothing has been copied so far, so neither the head nor the currency of the order has been
  // touched.
  if (taken.empty()) {
    tell_nothing_open(source.get(), variety);
    return;
  }
  for (const int one : taken) settle_rest_of_mix(m, one);
  if (typed.asked_for) note_asked_for(m, taken);
  // In place of a wrong document the head waits: contract() renews it once from all documents when
  // every line has come.
  if (!replaces_wrong) copy_head(m, source.get(), false);
  follow_exemption(m, source.get(), taken);
}

bool may_take(order_block& m, mlDMA address, mlDMA wrong) {
  const record_ptr source = order_to_take(m, address);
  if (!source || address == m.doc_address) return true;  // take_lines passes it over
  if (has_code(source.get(), "0") && !ask_yes_no(message::caution, "Order is voided. Process anyway"))
    return false;
  if (has_expired(source.get()) && !ask_yes_no(message::caution, "Quotation is expired. Process anyway"))
    return false;
  return takes_customer(m, occ_value(source.get(), value::customer, 1), "Order", wrong);
}

// Up to the first document that may not be taken, or that the clerk doesn't want after all.
std::vector<offered_line> accepted(order_block& m, std::vector<offered_line> chosen, mlDMA wrong) {
  // Each document is asked about once, even if several of its lines were chosen. With A1, A2, B1
  // and C1, and B refused, A1 and A2 remain and C is never asked about. The set is held by
  // reference, so copies of the predicate share it.
  std::set<mlDMA> asked;
  const auto is_refused = [&](const offered_line& o) {
    return asked.insert(o.order).second && !may_take(m, o.order, wrong);
  };
  chosen.erase(std::ranges::find_if(chosen, is_refused), chosen.end());
  return chosen;
}

bool has_more(const order_block& m, const record_buffer* source) {
  int from = lines_in(source);
  while (from && (!gives(m, source, from, 0) || stands_already(m, source, from))) --from;
  return from;
}

// In place of a wrong document's line: nothing is open on this one, or not the seed that the clerk has typed,
// or all of it stands on the order already. He must mean another one.
bool has_nothing_for_line(order_block& m, const std::vector<offered_line>& chosen, mlDMA typed_seed,
                          int line) {
  const record_ptr source = chosen.size() == 1 ? order_to_take(m, chosen[0].order) : nullptr;
  // Only a whole document is judged here. A line picked from it, or the document that the line is
  // tied to already, passes.
  if (!source || chosen[0].line || chosen[0].order == m.at.source.link(line)) return false;
  const mlDMA variety = m.at.item.link(line);
  // A seed that was typed or filed must be found on the document. On a new order a seed that came
  // with the wrong document doesn't matter: any line that isn't on the order yet will do.
  const bool keeps_seed = typed_seed || m.doc_address;
  if (keeps_seed && gives_any(m, source.get(), variety)) return false;
  if (!typed_seed && has_more(m, source.get())) return false;
  tell_nothing_open(source.get(), variety);
  return true;
}

}

void document_deleted(order_block& m, int line) {
  if (!m.at.source.link(line)) return;
  // The head is left only if untie_order hands a document back.
  if (const record_ptr wrong = untie_order(m, line)) leave_head(m, wrong.get());
}

void follow_document(order_block& m, int line) {
  const record_ptr source = read_of(m.database, T_SEED_ORDER, m.at.source.link(line));
  if (!source || m.at.ordered.empty(line)) return;
  const mlDMA variety = m.at.item.link(line), lot = m.at.lot().link(line);
  const int own = source_of(m, line).line;  // which may have got the right seed already
  // The document's own line is kept if it has the right seed by now; otherwise one is looked for
  // by seed and lot.
  const bool is_own = own && occ_value(source.get(), value::variety, own) == variety;
  const int from = is_own ? own : line_for_lot(source.get(), variety, lot);
  const mlDMA agreed = occ_value(source.get(), value::lot, from);
  // The line stays as it is if nothing of this seed is offered there, or if the document insists
  // on another lot.
  if (!is_offered(source.get(), from, variety) || (agreed && agreed != lot)) return;
  // Must be noted before copy_line writes over the line. Without a former document no quantity is
  // taken for a copy, so the present one is put back below.
  const typed_line wanted(m, nullptr, line);
  const conversion is_asked_for_as_before(m.at.source_line, line);
  copy_line(m, source.get(), from, line);
  follow_exemption(m, source.get(), {&line, 1});
  wanted.put_back(m, line);
}

void follow_own_documents(order_block& m) {
  for (const record_ptr& source : orders_on(m))
    if (is_customers_own(m, source.get())) copy_head(m, source.get(), true);
}

bool takes_orders_of_others(order_block& m) {
  std::set<mlDMA> owners;
  // Starts at 0, and so asks nothing, unless the flag is up. The set makes sure that an owner with
  // several orders is asked about once.
  for (int line = m.may_have_others_orders ? m.at.source.lines() : 0; line; --line)
    if (const record_ptr order = read_of(m.database, T_SEED_ORDER, m.at.source.link(line)))
      owners.insert(occ_value(order.get(), value::customer, 1));
  owners.erase(0);
  for (const mlDMA owner : owners)
    if (!takes_anothers(m, owner, "Order")) return refuse_filing(nullptr, m.at.customer);
  // Lowered only when all owners were accepted; after a refusal the next filing asks again.
  m.may_have_others_orders = false;
  return true;
}

// What the number that was typed brings, or the choice from the list. Nothing: the line stays as it was.
static std::optional<std::vector<offered_line>> orders_for_line(order_block& m, const std::string& typed,
                                                                const record_buffer* former, mlDMA typed_seed,
                                                                int line) {
  std::vector<offered_line> chosen = orders_typed(m, typed, line);
  if (chosen.empty() && typed.ends_with('*')) {
    take_star_back(m);
    return {};
  }
  if (former && has_nothing_for_line(m, chosen, typed_seed, line)) chosen.clear();
  chosen = accepted(m, std::move(chosen), former ? head_of(former)->address : 0);
  // An empty list is passed on if there was no former document or the number was deleted;
  // contract() handles both.
  if (!former || typed.empty() || !chosen.empty()) return chosen;
  // Nothing usable was named, so the former number and its link return and the cursor stays on the
  // line for another try.
  m.at.source.put_linked(text_in(former, text::number), head_of(former)->address, line);
  current_pws()->lower(flag::changed);
  m.at.source.go(line);
  return {};
}

int contract() {
  order_block& m = current_order();
  int line = current_pws()->curline;
  if (current_pws()->reqevent == field_event::delete_line) return 0;
  const auto typed = document_typed(m);
  if (!typed) return 0;
  const line_source named = source_of(m, line);
  const bool is_filed = m.doc_address && (!named.order || has_taken(m, named.order.get(), named.line)),
             is_from_one = !m.at.source_line.empty(line), by_mistake = !m.doc_address && is_from_one;
  // The number was deleted on a line that was never filed with it. For a filed line the deletion
  // goes on to leave_filed_order further down.
  if (is_from_one && !is_filed && typed->empty()) {
    if (const record_ptr wrong = leave_order(m, line)) leave_head(m, wrong.get());
    take_agreement(m, line);
    add_up_order(m);
    return 0;
  }
  await_new_filings();
  const record_ptr former = read_of(m.database, T_SEED_ORDER, m.at.source.link(line));
  const bool replaces_wrong = by_mistake || former;
  // A seed that came with the document isn't the user's, and mustn't limit what the next document
  // may bring.
  const mlDMA typed_seed = has_come_with_order(m, line) ? 0 : m.at.item.link(line);
  const auto found = orders_for_line(m, *typed, former.get(), typed_seed, line);
  if (!found) return 0;
  const std::vector<offered_line>& chosen = *found;
  // Reads the line's source, lot and quantity, so it must be made before any of them is cleared
  // below.
  typed_line wanted(m, former.get(), line, typed_seed);
  // A whole document replaces the wrong one on a new order, so the wrong one's other lines go,
  // too. They are found by the link of this line, which blank_line then removes.
  if (by_mistake && !typed_seed && !chosen.empty() && !chosen[0].line) {
    leave_rest_of_wrong(m, m.at.source.link(line), line);
    blank_line(m, line);
  }
  // Needs the line's link, which is cleared right after.
  std::vector<int> discounts = untie_discounts(m, line);
  m.at.source.put_link(0, line);
  if (typed->empty()) {
    leave_filed_order(m, former ? head_of(former.get())->address : 0, line);
    return 0;
  }
  // Asked only now that this line's link is cleared: if another line still names the former
  // document, its head stays.
  if (former && !occ_locate_value(0, m.at.source, head_of(former.get())->address))
    forget_head(m, former.get());
  // take_lines moves `line` on; what was typed belongs to the first line.
  const int first = line;
  m.at.source.put("", line);
  for (const offered_line& o : chosen) take_lines(m, o, replaces_wrong, wanted, discounts, line);
  for (const offered_line& o : chosen)
    if (former) document_replaces(m, head_of(former.get())->address, o.order);
  if (replaces_wrong) renew_head(m, chosen);
  // True if nothing but the first line and its discounts has come, so a quantity typed without a
  // seed can only be meant for it.
  if (!replaces_wrong && last_discount(m, first) == line) wanted.mean_single_line(m, first);
  wanted.put_back(m, first);
  follow_with_discounts(m, first);
  add_up_order(m);
  current_pws()->lower(flag::changed);
  m.at.source.go(chosen.empty() ? line : line + 1);
  return 0;
}

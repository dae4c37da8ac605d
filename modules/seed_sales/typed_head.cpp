#include "typed_head.h"
#include <tuple>
#include "bookkit/company.h"
#include "modules/selling/selling.h"
#include "orders.h"
#include "tables/defaults.h"
#include "tables/name.h"
#include "tables/seed_customer.h"
#include "tables/seed_order.h"

static typed_field* find(typed_head& all, field f) {
  const auto end = all.fields + all.count;
  const auto found =
      std::find_if(all.fields, end, [f](const typed_field& t) { return t.prompt == f.prompt; });
  return f && found != end ? found : nullptr;
}

static void note(seed_sale_block& m, field f) {
  if (!f) return;
  typed_field* typed = find(m.typed, f);
  if (!typed && m.typed.count < static_cast<int>(std::size(m.typed.fields)))
    typed = &m.typed.fields[m.typed.count++];
  if (!typed) return;
  *typed = {.prompt = f.prompt, .turn = m.typed.turn, .link = f.link()};
  text_copy_max(typed->text, f.text().c_str(), sizeof typed->text - 1);
}

void note_typed(seed_sale_block& m, field f) {
  if (!m.doc_address) note(m, f);
}

void note_typed_head(seed_sale_block& m) {
  const field f{current_pws()->input_prompt};  // its functions may have moved the cursor on
  const cursor_scope typed_there(f);
  if (is_in_lines(m)) return;
  note_typed(m, f);
  if (typed_field* const typed = find(m.typed, f)) typed->stays = m.at.customer.link();
}

void note_copied_head(seed_sale_block& m) {
  for (const field f : {m.at.terms, m.at.salesman, m.at.ship_via, m.at.ship_to}) note_typed(m, f);
}

// The order's counts before that which the customer has usually, but for somebody else's order.
void note_typed_beside(seed_sale_block& m, const record_buffer* wrong) {
  using text = seed_order::text;
  using value = seed_order::value;
  using his = seed_customer;
  const record_ptr customer = customer_record(get::read(T_NAME, m.at.customer.link()).get());
  const bool is_own = is_customers_own(m, wrong);
  const std::vector<record_ptr> others = orders_on(m);
  const auto note_other = [&](field f, const auto& stands, const auto& usual, const auto& said_by) {
    const auto ordered = said_by(wrong);
    const bool is_usual = stands == usual && (!is_own || ordered == std::decay_t<decltype(ordered)>());
    const auto says_so = [&](const record_ptr& order) { return said_by(order.get()) == stands; };
    if (stands != ordered && !is_usual && std::ranges::none_of(others, says_so)) note(m, f);
  };
  std::string via = text_in(customer.get(), his::text::ship_via);
  if (via.empty()) via = company_text(m, defaults::settings::ship_via);
  note_other(m.at.ship_via, m.at.ship_via.text(), via,
             [](const record_buffer* order) { return text_in(order, text::ship_via); });
  note_other(m.at.terms, m.at.terms.text(), terms_in_words(terms_code_of(m, customer.get())),
             [](const record_buffer* order) { return terms_in_words(text_in(order, text::terms)); });
  const auto usually = [&customer](int link) { return occ_value(customer.get(), link, 1); };
  const std::tuple<field, int, mlDMA> names[] = {
      {m.at.salesman, value::salesman, usually(his::value::salesman)},
      {m.at.ship_to, value::ship_to, usually(his::value::ship_to)},
      {m.at.receivable_account, value::account, usually(his::value::account)},
      {labelled("BR"), value::broker, 0}};
  for (const auto& [f, ordered, usual] : names)
    note_other(f, f.link(), usual,
               [at = ordered](const record_buffer* order) { return occ_value(order, at, 1); });
}

const typed_field* typed_into(const seed_sale_block& m, field f) {
  const typed_field* typed = find(const_cast<typed_head&>(m.typed), f);
  return typed && *typed->text ? typed : nullptr;
}

bool keep_typed(const seed_sale_block& m, field f) {
  const typed_field* const typed = typed_into(m, f);
  if (!typed || !typed->stays) return false;
  f.put_linked(typed->text, typed->link);
  return true;
}

void forget_replaced_conditions(seed_sale_block& m) {
  for (const field f : {m.at.terms, m.at.salesman, m.at.ship_via})
    if (typed_field* const typed = find(m.typed, f); typed && !typed->stays && typed->text != f.text())
      *typed->text = 0;
}

void take_back(const seed_sale_block& m, field f) {
  const typed_field* typed = typed_into(m, f);
  f.put_linked(typed ? typed->text : "", typed ? typed->link : 0);
}

static void put_turn(typed_head& all, mlDMA document, int turn) {
  auto place = std::ranges::find(all.documents, document, &typed_head::document::address);
  if (place == std::end(all.documents))
    place = std::ranges::min_element(all.documents, {}, &typed_head::document::turn);
  *place = {document, turn};
}

static int turn_of(const typed_head& all, mlDMA document) {
  const auto found = std::ranges::find(all.documents, document, &typed_head::document::address);
  return found == std::end(all.documents) ? 0 : found->turn;
}

void document_comes(seed_sale_block& m, mlDMA document) {
  if (!m.doc_address) put_turn(m.typed, document, ++m.typed.turn);
}

void document_replaces(seed_sale_block& m, mlDMA wrong, mlDMA document) {
  put_turn(m.typed, document, turn_of(m.typed, wrong));
}

bool gives_way(const seed_sale_block& m, field f, mlDMA document) {
  const typed_field* typed = typed_into(m, f);
  return !typed || turn_of(m.typed, document) > typed->turn;
}

/*
 * Keeps notes in m.typed of what stood in fields of the head: the text, its link and the turn at
 * which it was noted. Each arriving document raises that turn, so a note and a document can be put
 * in order later. A note has to be made before a customer or document overwrites the field, since
 * keep_typed and take_back write back what the note holds.
 */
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

void note_typed(seed_sale_block& m, field f) {
  if (!f) return;
  typed_field* typed = find(m.typed, f);
  // Once the table is full, a further field goes unnoted, and typed_into has nothing for it.
  if (!typed && m.typed.count < static_cast<int>(std::size(m.typed.fields)))
    typed = &m.typed.fields[m.typed.count++];
  if (!typed) return;
  *typed = {.prompt = f.prompt, .turn = m.typed.turn, .link = f.link()};
  text_copy_max(typed->text, f.text().c_str(), sizeof typed->text - 1);
}

void note_typed_head(seed_sale_block& m) {
  const field f{current_pws()->input_prompt};  // its functions may have moved the cursor on
  const cursor_scope typed_there(f);
  if (is_in_lines(m)) return;
  note_typed(m, f);
  // This comes after note_typed, which replaces the entry as a whole.
  if (typed_field* const typed = find(m.typed, f)) typed->stays = true;
}

void note_copied_head(seed_sale_block& m) {
  for (const field f : {m.at.terms, m.at.salesman, m.at.ship_via, m.at.ship_to}) note_typed(m, f);
}

void note_filed_head(seed_sale_block& m) {
  m.typed = {};
  for (const field f : typed_beside(m.at.customer)) note_typed(m, f);
  for (typed_field& typed : m.typed.fields) typed.stays = true;
}

const typed_field* typed_into(const seed_sale_block& m, field f) {
  const typed_field* typed = find(const_cast<typed_head&>(m.typed), f);
  // A note whose text is empty counts as none, so forget_replaced_conditions need only blank the
  // text.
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
  // Text noted at turn 0 gives way to a document that comes with turn 1. Text typed after that is
  // noted with turn 1, too, and stays, as 1 > 1 is false.
  return !typed || turn_of(m.typed, document) > typed->turn;
}

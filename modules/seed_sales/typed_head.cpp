#include "typed_head.h"

static typed_field* find(typed_head& all, field f) {
  const auto end = all.fields + all.count;
  const auto found =
      std::find_if(all.fields, end, [f](const typed_field& t) { return t.prompt == f.prompt; });
  return f && found != end ? found : nullptr;
}

void note_typed(seed_sale_block& m, field f) {
  if (m.doc_address || !f) return;
  typed_field* typed = find(m.typed, f);
  if (!typed && m.typed.count < static_cast<int>(std::size(m.typed.fields)))
    typed = &m.typed.fields[m.typed.count++];
  if (!typed) return;
  *typed = {.prompt = f.prompt, .link = f.link()};
  text_copy_max(typed->text, f.text().c_str(), sizeof typed->text - 1);
}

void note_typed_head(seed_sale_block& m) {
  const field f{current_pws()->input_prompt};  // its functions may have moved the cursor on
  const cursor_scope typed_there(f);
  if (!is_in_lines(m)) note_typed(m, f);
}

void note_copied_head(seed_sale_block& m) {
  for (const field f : {m.at.terms, m.at.salesman, m.at.ship_via, m.at.ship_to}) note_typed(m, f);
}

const typed_field* typed_into(const seed_sale_block& m, field f) {
  const typed_field* typed = find(const_cast<typed_head&>(m.typed), f);
  return typed && *typed->text ? typed : nullptr;
}

void forget_replaced_conditions(seed_sale_block& m) {
  for (const field f : {m.at.terms, m.at.salesman, m.at.ship_via})
    if (typed_field* const typed = find(m.typed, f); typed && typed->text != f.text()) *typed->text = 0;
}

void take_back(const seed_sale_block& m, field f) {
  const typed_field* typed = typed_into(m, f);
  f.put_linked(typed ? typed->text : "", typed ? typed->link : 0);
}

void document_comes(seed_sale_block& m, bool for_wrong) {
  for (typed_field& typed : m.typed.fields) typed.gives_way |= !for_wrong;
}

bool gives_way(const seed_sale_block& m, field f) {
  const typed_field* typed = typed_into(m, f);
  return !typed || typed->gives_way;
}

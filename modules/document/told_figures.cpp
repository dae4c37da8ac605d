/*
 * Remembers non-empty figures as plain numbers and, once `choose` has left another currency code
 * selected, puts the same numbers back as money; so note() must come before the change.
 */
#include "told_figures.h"

void told_figures::note(field at, int line) {
  if (!at.empty(line)) figures.push_back({at, line, at.number(line)});
}

void select_typed_currency() { call_export("forex", "fx_select", ""); }

bool told_figures::change_currency(const document_block& b, const std::function<void()>& choose) {
  const std::string former = current_pws()->fx_code;
  choose();
  if (former == current_pws()->fx_code) return false;
  put(b);
  return true;
}

void told_figures::put(const document_block& b) const {
  for (const figure& f : figures) put_money(b, f.at, f.told, f.line);
}

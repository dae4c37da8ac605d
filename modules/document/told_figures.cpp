#include "told_figures.h"

void told_figures::note(field at, int line) {
  if (!at.empty(line)) figures.push_back({at, line, at.number(line)});
}

bool told_figures::select_currency(const document_block& b) {
  const std::string former = current_pws()->fx_code;
  call_export("forex", "fx_select", "");
  if (former == current_pws()->fx_code) return false;
  put(b);
  return true;
}

void told_figures::put(const document_block& b) const {
  for (const figure& f : figures) put_money(b, f.at, f.told, f.line);
}

// What a clerk has typed was told in the document's currency, whichever that turns out to be. What the
// program has proposed is worth the same in each.
#pragma once
#include <functional>
#include <vector>
#include "lines.h"

void select_typed_currency();

class told_figures {
 public:
  void note(field, int line = 1);
  bool change_currency(const document_block&, const std::function<void()>& choose);  // false: it is the same
  void put(const document_block&) const;        // where another one is selected already

 private:
  struct figure {
    field at;
    int line;
    amount told;
  };
  std::vector<figure> figures;
};

// What a clerk has typed was told in the document's currency, whichever that turns out to be. What the
// program has proposed is worth the same in each.
#pragma once
#include <vector>
#include "lines.h"

class told_figures {
 public:
  void note(field, int line = 1);
  bool select_currency(const document_block&);  // the one that was typed. False: it is the same
  void put(const document_block&) const;        // where another one is selected already

 private:
  struct figure {
    field at;
    int line;
    amount told;
  };
  std::vector<figure> figures;
};

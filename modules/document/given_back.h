// What the lines of a stored document have taken from the stock, and give back when it is filed anew. The new
// lines get that first, in their order: so each has what it would have, had all been typed right at once.
// Where a company uses its newest goods first, the components of kits are still the oldest: there kits get
// what kits have had, and single items what those had.
#pragma once
#include "document.h"
#include "get/taken_goods.h"

struct goods_given_back {
  struct part {
    get::marks of;
    bool in_kit;
    get::taken_goods goods;
  };
  bool apart;  // kits and single items
  std::vector<part> parts = {};

  void add(mlDMA item, const get::marks&, const std::string& taken);                 // by a stored line
  std::string for_line(int db, mlDMA item, const get::marks&, bool comes_in) const;  // "": nothing
  void take(const std::string& taken);                                               // by a new one
};
goods_given_back goods_of_stored(const document_block&);  // none yet

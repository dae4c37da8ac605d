// What items cost, and what sets held, when a document was filed first: whatever it moves later, because it
// is put right or one before it was, it moves as it would have then.
#pragma once
#include <map>
#include <set>
#include <utility>
#include <vector>

#include "modules/document/document.h"

// Adds the goods that lie in stock for an item: of a kit, its components.
void add_pieces(int db, mlDMA item, std::set<mlDMA>& all);

// What it costs for now, whatever the item lists (told_costs.h).
void say_cost(int db, mlDMA item, amount);
// While this lives, the items cost what they did when the stored document was filed first.
struct costs_of_then {
  costs_of_then(const filing& stored, const std::set<mlDMA>& items);
  ~costs_of_then();
  costs_of_then(const costs_of_then&) = delete;

  const int db;
  std::map<mlDMA, amount> today = {};
};

// While this lives, a set holds what it did when the stored document moved it, on this line or on another,
// whatever it holds by now.
struct set_of_then {
  set_of_then(mlDMA set, const record_buffer* document, int line);
  ~set_of_then();
  set_of_then(const set_of_then&) = delete;

  using parts = std::vector<std::pair<mlDMA, amount>>;  // and how many of each
  const int db;
  const mlDMA set;
  parts today = {};  // empty: it holds the same
};

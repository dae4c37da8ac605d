// The block that a module has on each screen, and the labels by which it finds its prompts: one table for
// each struct of fields. The build reads them too, and refuses a screen that lacks one which isn't optional.
//
//   constexpr known_label<ko_fields> own[] = {{"QT", &ko_fields::quotation, optional}, ...};
//   constexpr auto all_labels = labels_of(of_sales, own);  for the module's table of exports
//   find_fields(m.own, own);                               when the screen opens
#pragma once
#include <array>

#include "exports.h"
#include "fields.h"
#include "platform/heaps.h"

// The calling task's, made and zeroed at the first call. `slot`: M_KO and the like.
template <class Block>
Block& own_block(int slot) {
  static_assert(std::is_trivially_destructible_v<Block>, "it goes with the task's heap");
  PWS* task = current_pws();
  void*& own = task->module_blocks[slot];
  if (!own) {
    own = heap_alloc(task->private_heap, sizeof(Block));
    if constexpr (requires(Block & b) { b.block_size; }) {
      static_cast<Block*>(own)->block_size = sizeof(Block);
      static_cast<Block*>(own)->block_slot = static_cast<std::uint32_t>(slot);
    }
  }
  return *static_cast<Block*>(own);
}

constexpr bool optional = true;
constexpr int account_values = composite_account::parts - 1, item_values = 3;  // behind such a prompt

template <class Fields>
struct known_label {
  const char* name;
  field Fields::*member;
  bool optional = false;
  int behind = 0;
};

template <class... Fields, std::size_t... counts>
constexpr auto labels_of(const known_label<Fields> (&... tables)[counts]) {
  std::array<module_label, (counts + ...)> all{};
  std::size_t next = 0;
  const auto add = [&](const auto& table) {
    for (const auto& label : table) all[next++] = {label.name, label.behind, label.optional};
  };
  (add(tables), ...);
  return all;
}

template <class Fields, std::size_t count>
void find_fields(Fields& at, const known_label<Fields> (&table)[count]) {
  for (const auto& label : table) at.*label.member = labelled(label.name);
}

// The ten free columns "#0" to "#9".
inline void find_columns(field (&columns)[10]) {
  char label[] = "#0";
  for (field& column : columns) {
    column = labelled(label);
    ++label[1];
  }
}

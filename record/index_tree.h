// The tree of an index, within a look or change of its database (store.h).
//
// An element is a key and, behind it, the address of its record. Equal keys are ordered by address, and no
// element stands there twice: the index is a set. An inner block repeats the largest element of each child.
#pragma once
#include "store.h"

constexpr int most_levels = 16, room_in_block = 4088;

inline int element_bytes(const index_data& index, const index_block* block) {
  return index.key_length + (block->flags & inner_block ? 16 : 8);
}
inline int count_of(const index_data& index, const index_block* block) {
  return (block->used - 4) / element_bytes(index, block);
}
inline const std::uint8_t* element_of(const index_data& index, const index_block* block, int n) {
  return block->elements + n * element_bytes(index, block);
}

struct tree_level {
  DMA at;
  const index_block* block;
  int place;  // an element of the block, from 0
};
struct tree_path {
  tree_level levels[most_levels];
  int depth = 0;                          // 0: the index can't be read, a message has told why
  const std::uint8_t* element = nullptr;  // null: behind the last element of the index
};

inline mlDMA address_in(const index_data& index, const std::uint8_t* element) {
  mlDMA address;
  std::memcpy(&address, element + index.key_length, sizeof address);
  return address;
}

// 0 when they are equal, above 0 when a sorts before b: as key_compare, which leaves the addresses out. Most
// keys begin with a text, and most texts differ within eight letters.
inline int compare_elements(const index_data& index, const std::uint8_t* a, const std::uint8_t* b) {
  const key_order::stretch first = index.order.stretches[0];
  if (first.what == key_order::bytes && first.length >= 8) {
    std::uint64_t x, y;
    std::memcpy(&x, a, 8);
    std::memcpy(&y, b, 8);
    if (x != y) return __builtin_bswap64(x) < __builtin_bswap64(y) ? 1 : -1;
  }
  if (const int order = index.order.compare(a, b)) return order;
  const mlDMA x = address_in(index, a), y = address_in(index, b);
  return x < y ? 1 : -(y < x);
}

// Makes the least or the greatest element of those that begin with the first `given` bytes.
void fill_rest(const index_data&, std::uint8_t* element, int given, bool greatest);

// Searching. find_place gives the first element that isn't below `element`.
tree_path find_place(view&, const mem_block* index, const std::uint8_t* element);
tree_path first_place(view&, const mem_block* index);
tree_path last_place(view&, const mem_block* index);
void step_place(view&, const mem_block* index, tree_path&, int direction);

// About how many elements lie before this one, and the reverse. Both read only the top of the tree.
double rank_of(view&, const mem_block* index, const std::uint8_t* element);
tree_path place_at_rank(view&, const mem_block* index, double rank);

// Changing. False after a message: the caller lets its change fail, and nothing is written to a damaged
// block.
bool insert_element(view&, const mem_block* index, const std::uint8_t* element);
enum class removal { done, not_there, failed };
removal remove_element(view&, const mem_block* index, const std::uint8_t* element);

// A whole tree from sorted elements, none twice, below the root that stands.
bool build_tree(view&, const mem_block* index, const std::vector<std::uint8_t>& elements);

// Reads the whole tree and tells what is wrong with it, without a message.
struct tree_survey {
  const char* wrong = nullptr;  // null: sound
  DMA at = 0;                   // the block in question
  std::vector<DMA> blocks;      // all but the root
};
tree_survey survey_tree(view&, const mem_block* index,
                        const std::function<void(const std::uint8_t* element)>& each = {});

// The keys of a record, and bringing an index up to date when a record changes: the keys that only the old
// one has are deleted, those that only the new one has are inserted. `old` is null for a new record, `now`
// for a deleted one.
struct key_progress {
  int line = 1;          // that the next key is built from
  bool by_line = false;  // the index takes a key for each line of a field ...
  bool by_word = false;  // ... or for each word
  const char* word = nullptr;
  char words[10000];  // each ends with 0xFF, the last with a NUL
};
int bldkey(const record_buffer*, std::uint8_t* element, const mem_block* index, key_progress&);
void keys_of(const record_buffer*, const mem_block* index, std::vector<std::uint8_t>& elements);  // adds them
bool update_index(view&, const mem_block* index, const record_buffer* old, const record_buffer* now);

// False, after a message, for a handle that names no index or none that was built.
bool usable(int db, const mem_block* index);
void report_missing_key(const mem_block* index, const std::uint8_t* element, int table, int number);
void report_index(int db, const mem_block* index, const char* what, DMA at = 0, const char* reason = "");

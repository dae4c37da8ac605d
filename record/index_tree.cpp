// Finding places in the tree of an index.
#include "index_tree.h"

#include "corekit/corekit.h"
#include "databases.h"
#include "dataset/dataset.h"

// Walks the block tree of an index from the root down, checking each block before anything in it
// is used. The searches share one descent and differ only in the function that picks a place in
// each block; the path they return keeps the block and place of every level, so that a step to a
// neighbour can climb and descend again. A block that fails its checks is reported and leaves a
// path of depth 0. The estimates build on the same descents, while the survey visits every block
// by its own recursion and reports nothing.
static DMA child_of(const index_data& index, const std::uint8_t* element) {
  DMA child;
  // An inner element is the key, 8 bytes of record address, then the child's position: with a key
  // of 20 bytes it stands at offset 28, which needn't be aligned, hence the copy.
  std::memcpy(&child, element + index.key_length + 8, sizeof child);
  return child;
}

// Messages -------------------------------------------------------------------------------------------------

void report_index(int db, const mem_block* index, const char* what, DMA at, const char* reason) {
  const index_data* of = is_valid(index) ? &index_of(index) : nullptr;
  const char* table = of && of->table ? dadname(db, of->table, false) : "";
  // The longest text is 6 characters and 20 digits, which fits with its NUL.
  char place[30] = "";
  if (at) std::snprintf(place, sizeof place, ", DMA=%llu", static_cast<unsigned long long>(at));
  report(alert::in_log, "%s file=%s, table=%s, index= %d%s%s", what, database_name(db),
         *table ? table : " unknown", of ? of->index : 0, place, reason);
}

bool usable(int db, const mem_block* index) {
  const char* wrong = nullptr;
  // This test comes first because the others look into the handle.
  if (!is_valid(index))
    wrong = "Index not open";
  else if (!index_of(index).root)
    wrong = "Index doesn't exist";
  else if (!index_of(index).key_length || index_of(index).key_length > most_key_bytes)
    wrong = "Index element size error";
  if (wrong) report_index(db, index, wrong);
  return !wrong;
}

// Reading blocks -------------------------------------------------------------------------------------------

struct fault {
  const char *what = nullptr, *reason = "";
};

// `separator`: the element that the parent holds of the block, null for the root.
static fault wrong_with(const index_data& index, const index_block* block, const std::uint8_t* separator) {
  if (!block) return {"Can't read index block", ", kelin() err"};
  // Apart from the inner bit, the flags repeat the key length. The state of the network only
  // chooses the wording.
  if ((block->flags & ~inner_block) != index.key_length)
    return {"Can't read index block", network_up() ? ", INX header error, index handle damaged"
                                                   : ", INX header error, network connection has failed"};
  // `used` counts 4 bytes more than the elements take. With a key of 20 bytes a leaf element takes
  // 28, so 60 means two elements and 61 is refused.
  const int used = block->used - 4;
  if (used < 0 || used > room_in_block || used % element_bytes(index, block)) return {"Index sort error"};
  // Only a root that is a leaf may be empty. The comparison below relies on this, as it takes the
  // last element.
  if (!used && (separator || block->flags & inner_block)) return {"Index sort error"};
  if (separator &&
      std::memcmp(element_of(index, block, count_of(index, block) - 1), separator, index.key_length + 8))
    return {"Index sort error"};
  return {};
}

// A block's elements are compared with each other when it is read, and again after others have changed it.
static bool in_order(view& v, const index_data& index, DMA at, const index_block* block) {
  bool* known = v.mark(at);
  if (known && *known) return true;
  const int size = element_bytes(index, block), count = count_of(index, block);
  const std::uint8_t* element = block->elements;
  // Equal neighbours count as damage too, since an element may stand only once.
  for (int i = 1; i < count; i++, element += size)
    if (compare_elements(index, element, element + size) <= 0) return false;
  if (known) *known = true;
  return true;
}

static const index_block* block_at(view& v, DMA at) {
  // Positions come from the blocks themselves, so a damaged one must be caught before it is read.
  // The null becomes "Can't read index block".
  if (at < first_position || at > last_position - page_size || at & 1) return nullptr;
  return v.at<index_block>(at);
}

// Descends from below `level` to a leaf. `choose` gives the place in each block.
template <class F>
static void descend(view& v, const mem_block* handle, tree_path& path, int level, F&& choose) {
  const index_data& index = index_of(handle);
  const std::uint8_t* separator = nullptr;
  DMA at = index.root;
  if (level >= 0) {
    separator = element_of(index, path.levels[level].block, path.levels[level].place);
    at = child_of(index, separator);
  }
  for (level++; level < most_levels; level++) {
    const index_block* block = block_at(v, at);
    fault f = wrong_with(index, block, separator);
    // Comparing relies on the element count, so it waits until wrong_with has accepted the block.
    if (!f.what && !in_order(v, index, at, block)) f.what = "Index sort error";
    if (f.what) {
      report_index(v.db, handle, f.what, at, f.reason);
      path = {};
      return;
    }
    const int count = count_of(index, block);
    int place = choose(block, count);
    const bool inner = block->flags & inner_block;
    if (inner && place == count) place--;  // larger than all: it belongs to the last child
    path.levels[level] = {at, block, place};
    path.depth = level + 1;
    // In a leaf the place may equal the count: the path is good, but no element stands there.
    path.element = place < count ? element_of(index, block, place) : nullptr;
    if (!inner) return;
    separator = path.element;
    at = child_of(index, separator);
  }
  report_index(v.db, handle, "Index sort error", at);
  path = {};
}

tree_path find_place(view& v, const mem_block* handle, const std::uint8_t* element) {
  const index_data& index = index_of(handle);
  tree_path path;
  // Halves the range until `low` is the first element not below the wanted one. With 10, 20, 30,
  // 40, 50 and 35 wanted, 30 moves low to 3, then 50 and 40 shrink the count to 0, and 3 is
  // returned.
  descend(v, handle, path, -1, [&](const index_block* block, int count) {
    const int size = element_bytes(index, block);
    int low = 0;
    while (count > 0) {
      const int half = count / 2;
      if (compare_elements(index, block->elements + (low + half) * size, element) > 0) {
        low += half + 1;
        count -= half + 1;
      } else {
        count = half;
      }
    }
    return low;
  });
  return path;
}

tree_path first_place(view& v, const mem_block* handle) {
  tree_path path;
  descend(v, handle, path, -1, [](const index_block*, int) { return 0; });
  return path;
}

tree_path last_place(view& v, const mem_block* handle) {
  tree_path path;
  // An empty root gives place 0, not -1, so that the element becomes null.
  descend(v, handle, path, -1, [](const index_block*, int count) { return std::max(count - 1, 0); });
  return path;
}

// Climbs from the leaf to the first level with a neighbour in this direction, then descends along
// the near edge of that neighbour. `direction` is 1 or -1.
void step_place(view& v, const mem_block* handle, tree_path& path, int direction) {
  const index_data& index = index_of(handle);
  const std::uint8_t* from = path.element;
  for (int level = path.depth - 1; level >= 0; level--) {
    tree_level& here = path.levels[level];
    const int place = here.place + direction;
    if (place < 0 || place >= count_of(index, here.block)) continue;
    here.place = place;
    path.element = element_of(index, here.block, place);
    if (level < path.depth - 1)
      descend(v, handle, path, level,
              [&](const index_block*, int count) { return direction > 0 ? 0 : count - 1; });
    // Whoever steps on and on must come to an end, whatever the blocks hold.
    if (path.element && from && compare_elements(index, from, path.element) * direction <= 0) {
      report_index(v.db, handle, "Index sort error", path.levels[path.depth - 1].at);
      path = {};
    }
    return;
  }
  // No level had a neighbour. The depth stays, which tells the end of the index from a failure.
  path.element = nullptr;
}

// Estimates ------------------------------------------------------------------------------------------------

// The elements under each one of the root. Its children are counted, since the last may be all but empty;
// further down every block is taken to be as full as the first.
static std::vector<double> sizes_under_root(view& v, const mem_block* handle) {
  const index_data& index = index_of(handle);
  const tree_path first = first_place(v, handle);
  if (!first.depth) return {};
  const index_block* const root = first.levels[0].block;
  std::vector<double> sizes(count_of(index, root), 1);
  // Level 1 is left out because each child's own count stands for it. If the first blocks of
  // levels 2 and 3 hold 50 and 100, a child with 30 elements is taken for 150000.
  double further_down = 1;
  for (int level = 2; level < first.depth; level++)
    further_down *= count_of(index, first.levels[level].block);
  for (int n = 0; first.depth > 1 && n < std::ssize(sizes); n++)
    if (const index_block* child = block_at(v, child_of(index, element_of(index, root, n))))
      sizes[n] = std::max(count_of(index, child), 1) * further_down;
  return sizes;
}

double rank_of(view& v, const mem_block* handle, const std::uint8_t* element) {
  const std::vector<double> sizes = sizes_under_root(v, handle);
  const tree_path path = find_place(v, handle, element);
  if (!path.depth) return 0;
  double within = 0, rank = 0;
  // Folds the places from the leaf upward into the share of the root's child that lies before the
  // element. Place 50 of 100 gives 0.5, and place 3 of 10 above it 0.35; of a child with 1000
  // elements, 350 are added.
  for (int level = path.depth - 1; level > 0; level--)
    within = (path.levels[level].place + within) / count_of(index_of(handle), path.levels[level].block);
  for (int n = 0; n <= path.levels[0].place && n < std::ssize(sizes); n++)
    rank += n < path.levels[0].place ? sizes[n] : within * sizes[n];
  return rank;
}

tree_path place_at_rank(view& v, const mem_block* handle, double rank) {
  const std::vector<double> sizes = sizes_under_root(v, handle);
  if (sizes.empty()) return {};
  int child = 0;
  // The last child takes whatever rank is left over, and the clamp below keeps that within it.
  for (; child + 1 < std::ssize(sizes) && rank >= sizes[child]; child++) rank -= sizes[child];
  double within = std::clamp(rank / sizes[child], 0.0, 1.0);
  tree_path path;
  descend(v, handle, path, -1, [&](const index_block*, int count) {
    // descend sets the depth only after choosing, so it is still 0 at the root.
    if (!path.depth) return std::min(child, count);
    const int place = std::min(static_cast<int>(within * count), count - 1);
    // What is left is the share within the chosen child: 0.35 of 10 gives place 3 and leaves 0.5.
    // A share of 1 stays 1 and leads to the last element throughout.
    within = within * count - place;
    return place;
  });
  return path;
}

// The whole tree -------------------------------------------------------------------------------------------

namespace {
struct surveyor {
  view& v;
  const index_data& index;
  const std::function<void(const std::uint8_t*)>& each;
  tree_survey found;
  int leaf_level = -1;
  bool begun = false;
  std::uint8_t last[most_key_bytes + 8];

  void read(DMA at, const std::uint8_t* separator, int level) {
    const index_block* block = block_at(v, at);
    found.at = at;
    if (const fault f = wrong_with(index, block, separator); f.what) return blame(f.what);
    const bool inner = block->flags & inner_block;
    // All leaves must lie at the level of the first one met. The limit also ends a descent that
    // would go on too deep.
    if (level >= most_levels || (!inner && leaf_level >= 0 && leaf_level != level))
      return blame("Index sort error");
    if (level) found.blocks.push_back(at);
    // The recursion works on this copy, so nothing reads the block after the view has let go.
    const index_block copy = *block;
    v.let_go();
    const int count = count_of(index, &copy);
    if (!inner) leaf_level = level;
    // Once something is wrong, every level stops, and `found.at` still names the block in
    // question.
    for (int i = 0; i < count && !found.wrong; i++) {
      const std::uint8_t* element = element_of(index, &copy, i);
      if (inner) {
        read(child_of(index, element), element, level + 1);
        continue;
      }
      if (begun && compare_elements(index, last, element) <= 0) {
        found.at = at;
        return blame("Index sort error");
      }
      begun = true;
      // Kept outside the block, so that the first element of the next leaf is compared with the
      // last of this one. `each` may have had many elements before a fault turns up.
      std::memcpy(last, element, index.key_length + 8);
      if (each) each(element);
    }
  }
  void blame(const char* what) { found.wrong = what; }
};
}

tree_survey survey_tree(view& v, const mem_block* handle,
                        const std::function<void(const std::uint8_t*)>& each) {
  surveyor walk{v, index_of(handle), each};
  walk.read(index_of(handle).root, nullptr, 0);
  return std::move(walk.found);
}

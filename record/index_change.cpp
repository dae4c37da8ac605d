// Inserting into and deleting from the tree of an index.
//
// A change of the database happens whole or not at all, so a tree is never seen half split. What always holds
// between changes: a block below the root isn't empty, its parent repeats its largest element, and the root
// stays where it is, since its position names the index.
#include "index_tree.h"

namespace {

struct tree_change {
  view& v;
  const mem_block* handle;
  const index_data& index;
  tree_path path;

  bool fail(const char* what, DMA at = 0) {
    report_index(v.db, handle, what, at);
    return false;
  }
  const index_block* block(int level) { return v.at<index_block>(path.levels[level].at); }

  // In a block: `removed` bytes at `offset` make way for `added` new ones.
  bool splice(DMA at, int offset, int removed, const std::uint8_t* in, int added) {
    const index_block* b = v.at<index_block>(at);
    if (!b) return fail("Can't read index block", at);
    const int behind = b->used - 4 - offset - removed;
    std::uint8_t bytes[room_in_block];
    std::copy_n(in, added, bytes);
    std::copy_n(b->elements + offset + removed, behind, bytes + added);
    const auto used = static_cast<std::uint16_t>(b->used + added - removed);
    if (!v.put(at, used) || (added + behind && !v.write(at + 4 + offset, added + behind, bytes)))
      return false;
    if (bool* in_order = v.mark(at)) *in_order = true;
    return true;
  }

  bool fill(DMA at, std::uint16_t flags, const std::uint8_t* in, int bytes) {
    const std::uint16_t head[2] = {static_cast<std::uint16_t>(4 + bytes), flags};
    return v.put(at, head) && (!bytes || v.write(at + 4, bytes, in));
  }

  // The block below this place has a new largest element.
  bool repeat_largest(int level, const std::uint8_t* largest) {
    for (;; level--) {
      const tree_level& parent = path.levels[level];
      const index_block* b = block(level);
      if (!b) return fail("Can't read index block", parent.at);
      const int size = element_bytes(index, b), count = count_of(index, b);
      if (!v.write(parent.at + 4 + parent.place * size, index.key_length + 8, largest)) return false;
      if (!level || parent.place < count - 1) return true;
    }
  }

  // What the root holds moves into a block of its own below it.
  bool grow() {
    if (path.depth == most_levels) return fail("Index sort error", index.root);
    const index_block root = *block(0);
    const DMA below = allocate_block(v);
    if (!below) return fail("Can't allocate index block");
    std::uint8_t largest[most_key_bytes + 16];
    std::memcpy(largest, element_of(index, &root, count_of(index, &root) - 1), index.key_length + 8);
    std::memcpy(largest + index.key_length + 8, &below, sizeof below);
    std::move_backward(path.levels, path.levels + path.depth, path.levels + path.depth + 1);
    path.depth++;
    path.levels[0].place = 0;
    path.levels[1].at = below;
    return fill(below, root.flags, root.elements, root.used - 4) &&
           fill(index.root, inner_block | index.key_length, largest, index.key_length + 16);
  }

  // `element` goes in front of the place of `level`. A full block is split there: the elements before the
  // place move to a new block. So keys that come in ascending order leave full blocks behind. At least half
  // of them move: else each key of such a series in front of a full block would get a block of its own.
  bool insert(int level, const std::uint8_t* element) {
    const index_block* b = block(level);
    if (!b) return fail("Can't read index block", path.levels[level].at);
    const int size = element_bytes(index, b);
    if (b->used - 4 + size <= room_in_block) {
      const tree_level& here = path.levels[level];
      const bool largest = here.place == count_of(index, b);
      return splice(here.at, here.place * size, 0, element, size) &&
             (!largest || !level || repeat_largest(level - 1, element));
    }
    if (!level) {
      if (!grow()) return false;
      level = 1;
    }
    const tree_level& here = path.levels[level];
    const index_block old = *block(level);
    const DMA before = allocate_block(v);
    if (!before) return fail("Can't allocate index block");
    const int offset = here.place * size, behind = old.used - 4 - offset;
    std::uint8_t all[room_in_block + most_key_bytes + 16];
    std::memcpy(all, old.elements, offset);
    std::memcpy(all + offset, element, size);
    std::memcpy(all + offset + size, old.elements + offset, behind);
    const int lower_bytes = behind ? std::max(here.place + 1, count_of(index, &old) / 2) * size : offset;
    if (behind) {
      if (!splice(here.at, 0, lower_bytes - size, nullptr, 0)) return false;
    } else if (!fill(here.at, old.flags, element, size) || !repeat_largest(level - 1, element)) {
      return false;
    }
    if (!fill(before, old.flags, all, lower_bytes)) return false;
    std::uint8_t separator[most_key_bytes + 16];
    std::memcpy(separator, all + lower_bytes - size, index.key_length + 8);
    std::memcpy(separator + index.key_length + 8, &before, sizeof before);
    return insert(level - 1, separator);
  }

  bool remove(int level) {
    const tree_level& here = path.levels[level];
    const index_block* b = block(level);
    if (!b) return fail("Can't read index block", here.at);
    const int size = element_bytes(index, b), count = count_of(index, b);
    if (count == 1) {
      if (!level) return fill(index.root, index.key_length, nullptr, 0);
      release_block(v, here.at);
      return remove(level - 1);
    }
    std::uint8_t largest[most_key_bytes + 8];
    const bool was_largest = here.place == count - 1;
    if (was_largest) std::memcpy(largest, element_of(index, b, count - 2), index.key_length + 8);
    return splice(here.at, here.place * size, size, nullptr, 0) &&
           (!was_largest || !level || repeat_largest(level - 1, largest));
  }

  bool count_change() {
    if (index.flags & index_flag::temporary || !index.table) return true;
    const index_block* root = v.at<index_block>(index.root);
    if (!root || !v.put(index.root + offsetof(index_block, changes), root->changes + 1)) return false;
    if (bool* in_order = v.mark(index.root)) *in_order = true;  // the path went through it
    return true;
  }
};

}

bool insert_element(view& v, const mem_block* index, const std::uint8_t* element) {
  tree_change change{v, index, index_of(index), find_place(v, index, element)};
  if (!change.path.depth) return false;
  if (change.path.element && !compare_elements(change.index, change.path.element, element)) return true;
  return change.count_change() && change.insert(change.path.depth - 1, element);
}

removal remove_element(view& v, const mem_block* index, const std::uint8_t* element) {
  tree_change change{v, index, index_of(index), find_place(v, index, element)};
  if (!change.path.depth) return removal::failed;
  if (!change.path.element || compare_elements(change.index, change.path.element, element))
    return removal::not_there;
  return change.count_change() && change.remove(change.path.depth - 1) ? removal::done : removal::failed;
}

bool build_tree(view& v, const mem_block* handle, const std::vector<std::uint8_t>& elements) {
  tree_change change{v, handle, index_of(handle), {}};
  const index_data& index = change.index;
  // Level by level, each block seven eighths full, until what is left fits into the root.
  const std::vector<std::uint8_t>* level = &elements;
  std::vector<std::uint8_t> lower, upper;
  std::size_t size = index.key_length + 8;
  std::uint16_t flags = index.key_length;
  while (level->size() > room_in_block) {
    upper.clear();
    const std::size_t step = room_in_block * 7 / 8 / size * size;
    for (std::size_t at = 0; at < level->size(); at += step) {
      const std::size_t bytes = std::min(step, level->size() - at);
      const DMA block = allocate_block(v);
      if (!block) return change.fail("Can't allocate index block");
      if (!change.fill(block, flags, level->data() + at, static_cast<int>(bytes))) return false;
      v.let_go();
      const std::uint8_t* largest = level->data() + at + bytes - size;
      upper.insert(upper.end(), largest, largest + index.key_length + 8);
      const auto* child = reinterpret_cast<const std::uint8_t*>(&block);
      upper.insert(upper.end(), child, child + sizeof block);
    }
    lower.swap(upper);
    level = &lower;
    size = index.key_length + 16;
    flags = inner_block | index.key_length;
  }
  return change.fill(index.root, flags, level->data(), static_cast<int>(level->size())) &&
         change.count_change();
}

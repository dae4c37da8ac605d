// Building an index from the records of its table, and temporary indexes.
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "keytrees.h"
#include "record/databases.h"
#include "record/index_tree.h"
#include "record/stored_record.h"
#include "slotio/slotio.h"

namespace {

// The keys of all records of a table, in no order.
struct table_keys {
  view& v;
  const mem_block* index;
  std::vector<std::uint8_t> elements;
  int unreadable = 0;

  void collect(int table) {
    const file_header* header = v.header();
    if (!header) return;
    stored_record r;
    std::uint64_t left = header->high_water / sizeof(master_element);  // a damaged chain may run in a circle
    for (mlDMA at = header->table_chain[table]; at && left; left--) {
      const master_element* found = v.at<master_element>(at);
      if (!found) {
        unreadable++;
        break;
      }
      const master_element e = *found;
      if (e.data && r.read(v, e.data, e.size) && r.head().address == at)
        keys_of(r.get(), index, elements);
      else if (e.data)
        unreadable++;
      v.let_go();
      at = e.next;
    }
  }

  std::vector<std::uint8_t> sorted() const {
    const index_data& of = index_of(index);
    const std::size_t size = of.key_length + 8;
    std::vector<const std::uint8_t*> order;
    order.reserve(elements.size() / size);
    for (std::size_t at = 0; at < elements.size(); at += size) order.push_back(&elements[at]);
    std::sort(order.begin(), order.end(), [&](auto a, auto b) { return compare_elements(of, a, b) > 0; });
    std::vector<std::uint8_t> result;
    result.reserve(elements.size());
    for (const std::uint8_t* e : order)
      if (result.empty() || std::memcmp(&*result.end() - size, e, size))
        result.insert(result.end(), e, e + size);
    return result;
  }
};

void give_back_blocks(view& v, const mem_block* index) {
  // Blocks of a damaged tree may belong to somebody else: better lost than given away.
  const tree_survey old = survey_tree(v, index);
  if (!old.wrong)
    for (const DMA block : old.blocks) release_block(v, block);
}

// A damaged definition may name any place: what doesn't look like the index isn't written over.
bool is_root(view& v, const index_data& index) {
  if (index.root < first_position || !v.header() || index.root + page_size > v.header()->high_water)
    return false;
  const index_block* root = v.at<index_block>(index.root);
  return root && (root->flags & ~inner_block) == index.key_length;
}
}

// In one change: stations go on searching the old index until the new one stands, and a failure leaves the
// old. The root stays where it is, since open handles know it.
mem_block* ixbuild(int database, int table, record_buffer* definition, int number, const char* name) {
  database = database_number(database);
  const bool directory = table == 1;
  mem_block* handle = directory ? ixopen(database, 1, number) : ixopen_def(definition, number);
  if (!handle) return nullptr;
  index_data& index = index_of(handle);
  const DMA old_root = index.root;
  int unreadable = 0;
  const bool built = change(database, [&](view& v) {
    table_keys keys{v, handle, {}};
    keys.collect(table);
    unreadable = keys.unreadable;
    if (is_root(v, index))
      give_back_blocks(v, handle);
    else
      index.root = allocate_block(v);
    if (!index.root || !build_tree(v, handle, keys.sorted())) return false;
    if (!directory || index.root == old_root) return true;
    const DMA descriptor = offsetof(file_header, dd) + sizeof(file_header::dd[0]) * (number - 1);
    return v.put(descriptor + offsetof(index_descriptor, root), index.root) &&
           v.put(offsetof(file_header, definitions), v.header()->definitions + 1);
  });
  if (!built) {
    mem_free(handle);
    return nullptr;
  }
  if (directory)
    index_of(get_global_record()->slots[database].dd_index[number]).root = index.root;
  else if (index.root != old_root)
    occ_put_value(definition, 11, number, index.root);
  if (unreadable) report(alert::in_log, "%d records can't be read, table=%s", unreadable, name);
  return handle;
}

// Temporary indexes ----------------------------------------------------------------------------------------

mem_block* ixtemp(const index_segment* segments, int count) {
  const auto is_open = [](view& v) { return v.header() != nullptr; };
  static constinit owner_lock making;
  if (const lock_scope hold(making); !peek(temporary_slot, is_open)) make_tmpidx_lib();
  mem_block* handle = mem_alloc(sizeof(index_data));
  if (!handle) return nullptr;
  index_data& index = index_of(handle);
  std::copy_n(segments, std::min<int>(count, std::size(index.segments)), index.segments);
  index.flags = index_flag::temporary;
  const bool made = settle_index(handle) && change(temporary_slot, [&](view& v) {
                      index.root = allocate_block(v);
                      return index.root && build_tree(v, handle, {});
                    });
  if (made) return handle;
  mem_free(handle);
  return nullptr;
}

void ixtemp_free(mem_block* handle) {
  if (!is_valid(handle)) return;
  change(temporary_slot, [&](view& v) {
    give_back_blocks(v, handle);
    release_block(v, index_of(handle).root);
    return true;
  });
  mem_free(handle);
}

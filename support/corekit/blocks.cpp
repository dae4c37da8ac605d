// Memory blocks.
//
// Every record read makes one and frees it, so both are short: each thread keeps a few free descriptors at
// hand and takes and gives them back in batches. Areas have room to spare, since records grow field by field.
#include "corekit.h"
#include "platform/drawing.h"
#include "platform/locks.h"

std::atomic<void (*)(record_buffer*)> release_record_lock{nullptr};

namespace {
constexpr int table_size = 10000;
constinit mem_block table[table_size]{};

// Free descriptors are linked through stored_copy. Those from `unused` on were never taken.
constinit owner_lock free_lock;
mem_block* free_list = nullptr;
std::atomic<int> unused = 0;

constexpr int batch = 8;
struct free_descriptors {
  mem_block* list;
  int count, most;
};
constinit thread_local free_descriptors at_hand
    __attribute__((tls_model("initial-exec"))) = {nullptr, 0, 2 * batch};

void give_back(int keep) {
  lock_scope hold(free_lock);
  while (at_hand.count > keep) {
    mem_block* b = at_hand.list;
    at_hand.list = b->stored_copy;
    b->stored_copy = free_list;
    free_list = b;
    --at_hand.count;
  }
}

struct at_thread_end {
  ~at_thread_end() {
    at_hand.most = 0;
    give_back(0);
  }
};

void fetch_descriptors() {
  static thread_local at_thread_end leave;
  static_cast<void>(&leave);
  lock_scope hold(free_lock);
  while (at_hand.count < batch) {
    mem_block* b = free_list;
    if (b)
      free_list = b->stored_copy;
    else if (unused < table_size)
      b = &table[unused++];
    else
      return;
    b->stored_copy = at_hand.list;
    at_hand.list = b;
    ++at_hand.count;
  }
}

void keep_descriptor(mem_block* b) {
  b->stored_copy = at_hand.list;
  at_hand.list = b;
  if (++at_hand.count > at_hand.most) give_back(at_hand.most / 2);
}

// The area starts with its header; the data behind it is aligned like the area.
constexpr std::size_t header_size = 32;
static_assert(sizeof(block_header) <= header_size);

// Bytes taken for a capacity: at most a quarter more, so that growing in small steps copies seldom. The
// address sanitizer wants to know the true end.
std::size_t area_size(std::int32_t capacity) {
  const std::size_t bytes = header_size + static_cast<std::size_t>(capacity);
#ifndef __SANITIZE_ADDRESS__
  if (bytes > 64) {
    const std::size_t step = std::size_t{1} << (61 - __builtin_clzll(bytes - 1));
    return (bytes + step - 1) & ~(step - 1);
  }
  return 64;
#endif
  return bytes;
}

// A header is what tells others that a descriptor is in use, and whose: it comes last and goes first.
void put_header(mem_block* b, block_header* header) {
  std::atomic_ref(b->header).store(header, std::memory_order_release);
}
}

mem_block* mem_alloc(std::int32_t bytes) {
  if (bytes < 0) return nullptr;
  if (!at_hand.list) fetch_descriptors();
  mem_block* b = at_hand.list;
  if (!b) return nullptr;
  // Big areas come zeroed from the system, small ones are quicker to clear.
  const std::size_t size = area_size(bytes);
  void* area = size < 65536 ? std::malloc(size) : std::calloc(size, 1);
  if (!area) return nullptr;
  if (size < 65536) std::memset(area, 0, header_size + bytes);
  at_hand.list = b->stored_copy;
  --at_hand.count;

  auto* header = new (area) block_header{b, bytes, 0};
  b->stored_copy = nullptr;
  b->data = static_cast<std::uint8_t*>(area) + header_size;
  b->cache = b->record = nullptr;
  b->flags = 0;
  b->database = 0;
  b->spare = 0;
  b->owner = own_trace.current.load(std::memory_order_relaxed);
  put_header(b, header);
  return b;
}

bool mem_grow(mem_block* b, std::int32_t add) {
  if (!is_valid(b) || add < 0) return false;
  const std::int32_t before = b->header->capacity;
  if (add > INT32_MAX - before) return false;
  if (area_size(before + add) != area_size(before)) {
    const auto from = reinterpret_cast<std::uintptr_t>(b->data);
    void* area = std::realloc(b->header, area_size(before + add));
    if (!area) return false;
    put_header(b, static_cast<block_header*>(area));
    b->data = static_cast<std::uint8_t*>(area) + header_size;
    for (std::uint8_t** inside : {&b->cache, &b->record})
      if (*inside) *inside = b->data + (reinterpret_cast<std::uintptr_t>(*inside) - from);
  }
  std::memset(b->data + before, 0, add);
  b->header->capacity = before + add;
  return true;
}

void mem_free(mem_block* b) {
  if (!is_valid(b)) return;
  mem_block* const copy = b->stored_copy;
  if (b->flags & block_flag::stored_copy) {
    if (copy && copy->stored_copy == b) copy->stored_copy = nullptr;
  } else {
    if (b->flags & block_flag::lock_held || b->header->stored_position & 1)
      if (const auto release = release_record_lock.load()) release(b);
    if (is_valid(copy) && copy->flags & block_flag::stored_copy) mem_free(copy);
  }
  if (b->flags & block_flag::drawing_object) destroy_picture(*reinterpret_cast<picture**>(b->data));
  block_header* const area = b->header;
  put_header(b, nullptr);
  area->guard = nullptr;
  std::free(area);
  keep_descriptor(b);
}

void mem_free_all(PWS* owner) {
  for (mem_block* b = table; b < table + unused; ++b)
    if (std::atomic_ref(b->header).load(std::memory_order_acquire) && b->owner == owner) mem_free(b);
}

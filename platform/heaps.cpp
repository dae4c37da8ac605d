/*
 * Each allocation gets a header that links it into its heap's ring, whose fixed member lies in the
 * heap itself. So a piece is unlinked without a search, and destroying the heap only has to walk
 * the ring. The lock guards the links alone: calloc and free run outside it.
 */
#include "heaps.h"

#include <sys/mman.h>

#include "locks.h"

namespace {

// Stands before each piece of memory and links it into its heap's ring.
struct alignas(16) piece {
  piece *next, *before;
};

}

struct heap {
  owner_lock guard;
  piece ring{&ring, &ring};
};

heap* create_heap() { return new heap; }

void* heap_alloc(heap* h, std::size_t bytes) {
  // Otherwise the sum with the header could wrap round to a small one.
  if (bytes > PTRDIFF_MAX - sizeof(piece)) return nullptr;
  auto* p = static_cast<piece*>(std::calloc(1, sizeof(piece) + bytes));
  if (!p) return nullptr;
  lock_scope hold(h->guard);
  p->next = &h->ring;
  p->before = h->ring.before;
  p->before->next = h->ring.before = p;
  return p + 1;
}

void heap_free(heap* h, void* memory) {
  if (!memory) return;
  piece* p = static_cast<piece*>(memory) - 1;
  {
    lock_scope hold(h->guard);
    p->before->next = p->next;
    p->next->before = p->before;
  }
  std::free(p);
}

// Takes no lock, so no other thread may still use the heap.
void destroy_heap(heap* h) {
  if (!h) return;
  for (piece *p = h->ring.next, *next; p != &h->ring; p = next) {
    next = p->next;
    std::free(p);
  }
  delete h;
}

void* cache_memory(std::size_t bytes) {
  constexpr std::size_t large_page = 2 << 20;
  void* memory = std::aligned_alloc(large_page, (bytes + large_page - 1) / large_page * large_page);
  if (memory) madvise(memory, bytes, MADV_HUGEPAGE);
  return memory;
}

// Private heaps: everything allocated from one is gone when it is destroyed. Memory comes zeroed, aligned
// to 16. Any thread may use any heap.
#pragma once

struct heap;
heap* create_heap();
void* heap_alloc(heap*, std::size_t bytes);  // null when memory is short
void heap_free(heap*, void* memory);         // null does nothing
void destroy_heap(heap*);

// Memory for a cache that fills quickly: in multiples of 2 MB, where the system gives it at one stroke. It
// isn't zeroed and never given back. Null when memory is short.
void* cache_memory(std::size_t bytes);

// Private heaps: everything allocated from one is gone when it is destroyed. Memory comes zeroed, aligned
// to 16. Any thread may use any heap.
#pragma once

struct heap;
heap* create_heap();
void* heap_alloc(heap*, std::size_t bytes);  // null when memory is short
void heap_free(heap*, void* memory);         // null does nothing
void destroy_heap(heap*);

/*
 * Queues a key for the current task, which callers needn't name.
 */
#include "pointerkit.h"
#include "keyin/key_queue.h"

void queue_key(std::uint16_t key) { put_key(current_pws(), {key}); }

// A record as it stands in the file, in the form in which the field layer reads records.
#pragma once
#include "store.h"

struct stored_record {
  bool read(view&, DMA data, int size);  // false: what lies there is no record
  record_buffer* get() { return &block; }
  const record_head& head() { return *head_of(&block); }

  std::vector<std::uint64_t> bytes;
  block_header header{};
  record_buffer block{};
};

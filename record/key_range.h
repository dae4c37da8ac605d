// The elements of an index that fit a pattern, for those who jump about in them: lists. Where idxwld goes
// from the first to the last, this begins anywhere, goes either way, and tells how far along an element is.
// It never looks at the keyboard.
#pragma once
#include <array>
#include "record.h"

class key_range {
 public:
  using element = std::array<std::uint8_t, most_key_bytes + 8>;   // a key and, behind it, an address
  using key_test = std::function<bool(const std::uint8_t* key)>;  // must not read from the database

  // The pattern is one of wildcard_search, for the index's first text. With `behind` the range begins after
  // that element, with `before` it ends there. `number` is what the first segment holds if it's no text; in
  // an index without any text 0 stands for all.
  key_range(int db, index_handle, const char* pattern, key_test = {}, const element* behind = nullptr,
            std::uint64_t number = 0, const element* before = nullptr);
  key_range();  // of no index: nothing may be asked of it
  key_range(key_range&&);
  ~key_range();

  element edge(int way) const;  // from which a walk begins: 1 at the first, -1 at the last
  element just_before(element) const;
  mlDMA address_in(const element&) const;

  // Moves on to the next that fits. So that the caller can do other things meanwhile it passes over a few
  // thousand keys at most: `on_the_way` wants another call.
  enum class step_result { found, on_the_way, at_the_end };
  step_result step(element&, int way) const;

  bool fits(const element&) const;
  bool first_of(const record_buffer*, element* found) const;  // of the record's own that fit; false: none

  // Estimates, from the upper blocks of the tree: how many elements lie between the edges, fitting or not;
  // how far along one is, from 0 to 1; and the reverse.
  double size() const;
  double share_of(const element&) const;
  element near(double share) const;

 private:
  struct inside;
  std::unique_ptr<inside> is;
};

/*
 * Walks the keys of an index and, where the pattern is longer than a key can be, checks each hit
 * against the record's own text.
 */
#include "text_walk.h"

namespace get {

// By a line or, where the index has words, a word of its text.
static bool is_found_by(const record_buffer* r, const index_segment& in, const std::string& pattern) {
  std::string text = in_capitals(occ_text(r, in.field, 0));
  // Has to come before the blanks go: "Miller Farms" is then MILLER and FARMS, otherwise
  // MILLERFARMS.
  if (in.type & segment_type::each_word) std::ranges::replace(text, ' ', '\xFF');
  std::erase(text, ' ');
  return std::ranges::any_of(split(text, '\xFF'), [&](const std::string& part) {
    return !text_match_wild(pattern.c_str(), part.c_str());
  });
}

mlDMA text_walk::next() {
  if (!search.index) return 0;
  const index_segment& in = index_of(search.index).segments[0];
  std::string pattern = search.text;
  std::erase(pattern, ' ');
  // A pattern that fits into the key needs no record read.
  const bool is_cut = static_cast<int>(pattern.size()) > key_bytes(in);
  mlDMA found;
  do found = key_walk::next();
  while (found && is_cut && !is_found_by(record_ptr(rcred(db, found)).get(), in, pattern));
  return found;
}

}

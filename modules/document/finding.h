// Finding records for a field: the keys of an index that begin alike, and a list to choose from.
#pragma once
#include "dataset/dataset.h"
#include "get/common.h"
#include "get/row_list.h"

// The keys that have the same first segment, one after the other.
//
//   for (key_run run(T_ORDER, ko::index::number, typed); const mlDMA address = run.next();) ...
class key_run {
 public:
  key_run(table_slot, int index, const std::string& text);
  key_run(table_slot, int index, std::uint64_t number);
  void start_at(int segment, const std::string& text);
  mlDMA next();  // 0: no more
  bool holds(int segment, const std::string& text) const;
  std::uint64_t number(int segment) const { return get::number_in_key(index, key, segment); }
  int line() const { return index_sub(index, key); }  // of the record, that the key was made from

 private:
  key_run(table_slot, int index);
  char* text() { return reinterpret_cast<char*>(key); }
  index_handle index;
  int compared;
  bool started = false;
  std::uint8_t key[most_key_bytes + 8] = {};
};

// What the user picks; 0: nothing. Tells him when there is none, unless he has stopped the search.
mlDMA choose_or_tell(get::row_list&, const pick_source&, const char* none);
// Those of one customer or vendor, by their first column: his index has them as they happened to be
// filed. Hundreds stay in that order.
mlDMA choose_sorted_or_tell(get::row_list&, const pick_source&, const char* none);

struct offered_line {
  mlDMA order;
  int line;  // 0: all that are offered
};
// Row n of the list stands for `offered[n - 1]`. One that is chosen without any mark is for its whole order.
std::vector<offered_line> choose_lines(get::row_list&, const std::vector<offered_line>& offered);

constexpr char box_title[] = "{{c=_ired}}----------BOX ";  // of a line with which a box of flowers begins
std::string shown_goods(const record_buffer* document,
                        int description);  // for a cell: the first line that is none
std::string short_date(std::int64_t day);  // "07/31/26" for a cell; "" for day 0

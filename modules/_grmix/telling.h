// What one blend tells a finished lot of its seed, and takes back again. finished.cpp knows which blends do
// so, and in which order.
#pragma once
#include "analysis.h"

// A blend as its record tells it.
struct stored_blend {
  int db;
  const record_buffer* sheet;
  std::vector<sheet_line> from = sheet_lines(sheet, sheet_side::from),
                          to = sheet_lines(sheet, sheet_side::to);
  double pounds = 0;  // of seed that went in

  stored_blend(int database, const record_buffer*);
  double pounds_of(const sheet_line&) const;
  double part(int column, int line) const;  // 9000 is 0.9
  seed_tests tests(int line) const;         // of what comes out
};
// Into how many pounds of a lot it went: several lines may fill that, in bags and in bulk.
double pounds_into(const stored_blend&, mlDMA lot);

struct telling {
  given_tests tests;
  std::string told;
};
telling telling_in(const record_buffer* sheet, mlDMA lot);
int line_telling(const record_buffer* sheet,
                 mlDMA lot);  // with which that stands; 0: the blend tells nothing
int first_line_into(const record_buffer* sheet, mlDMA lot);
void take_back(record_buffer* lot, telling&);
// `old_share`: of the seed that the blend has found there. Whatever else the lot was told of weeds since
// stays, unless the blend is the last and has other seed now.
void tell(record_buffer* lot, const stored_blend&, int line, double old_share, telling&, bool may_tell_weeds);

// The lot as the blend has found it: without what this and later ones have told it.
record_ptr lot_found_by(const record_buffer* sheet, mlDMA lot);

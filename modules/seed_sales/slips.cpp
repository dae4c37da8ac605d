/*
 * Keeps the terms of one line while another variety or lot is typed over it, and restores them
 * when its own comes back. The order is note before the change, keep after it, then is_of and, if
 * that holds, put_back.
 */
#include "slips.h"

static seed_terms terms_on(const seed_columns& at, int line) {
  seed_terms t{.variety = at.item.link(line),
               .lot = at.item.behind(1).link(line),
               .live_share = at.live_share.number(line),
               .price = at.price.number(line)};
  // The initializer has zeroed the arrays. Comparing two seed_terms goes over whole arrays, so
  // stray bytes behind a text would make equal terms differ.
  text_copy_max(t.unit, at.unit.text(line).c_str(), sizeof t.unit - 1);
  text_copy_max(t.package, at.package.text(line).c_str(), sizeof t.package - 1);
  text_copy_max(t.location, at.location.text(line).c_str(), sizeof t.location - 1);
  return t;
}

bool typed_over_line::note(const seed_columns& at, int on) {
  const seed_terms there = terms_on(at, on);
  // An untouched slip keeps the older `before`: A typed over by B, then by C, still goes back to
  // A.
  if (!there.variety || (item == at.item && line == on && now == there)) return false;
  *this = {at.item, on, there, there, at.account.account(on), at.offset.account(on)};
  return true;
}

void typed_over_line::keep(const seed_columns& at, int on) {
  if (item == at.item && line == on) now = terms_on(at, on);
}

bool typed_over_line::is_of(const seed_columns& at, int on, mlDMA variety, mlDMA lot) const {
  return item == at.item && line == on && variety == before.variety && lot == before.lot &&
         terms_on(at, on) == now;
}

void typed_over_line::put_back(const seed_columns& at, int on) const {
  at.unit.put(before.unit, on);
  at.package.put(before.package, on);
  at.location.put(before.location, on);
  at.live_share.put_amount(before.live_share, on);
  at.account.put_account(account, on);
  at.offset.put_account(offset, on);
}

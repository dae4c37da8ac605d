/*
 * Finds the tax rate for an address by comparing it with the places kept in one company record. In
 * that record each property of a place is a field of its own, and occurrence n of all these fields
 * belongs to place n; tax_places and put_tax_places turn this into a list and back. sales_tax_rate
 * picks the address, lets place_of choose among the places, and then adds account and exemption
 * from the customer's record. sales_tax_on gives the same rate as a whole number.
 */
#include "levycalc.h"
#include <cmath>

#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "composite_account.h"
#include "fixed_amount.h"
#include "pws.h"
#include "slotio/items.h"
#include "tables/ar.h"
#include "tables/defaults.h"
#include "tables/name.h"
#include "tables/places.h"

std::vector<tax_place> tax_places(int database) {
  current_pws()->raise(flag::want_cache);  // there may be a line for each postal code
  const record_ptr stored(rcone(database, places::record));
  const record_buffer* const r = stored.get();
  std::vector<tax_place> all;
  for (int n = 1, count = occ_count(r, places::text::state); n <= count; ++n) {
    all.push_back({text_in(r, places::text::name, n), text_in(r, places::text::state, n),
                   text_in(r, places::text::city, n), text_in(r, places::text::postal_code, n),
                   day_in(r, places::text::first_day, n)});
    // An empty rate stays unset, which isn't the same as 0: a place with "0" has no tax, one
    // without a rate takes the company's.
    if (!text_in(r, places::text::rate, n).empty()) all.back().rate = number_in(r, places::text::rate, n);
    for (int part = 0; part < composite_account::parts; ++part)
      all.back().account[part] = occ_value(r, places::value::account + part, n);
  }
  return all;
}

bool put_tax_places(int database, const std::vector<tax_place>& all) {
  record_ptr stored = lock_company_record(database, places::record);
  record_buffer* const r = stored.get();
  if (!r) return false;
  // The old list is cleared first, so that a shorter new one leaves no places behind. The loop
  // counts on the field numbers running on from name to rate.
  for (int field = places::text::name; field <= places::text::rate; ++field) occ_put_text(r, field, 0, "");
  for (int part = 0; part < composite_account::parts; ++part)
    occ_put_value(r, places::value::account + part, 0, 0);
  int n = 0;
  for (const tax_place& place : all) {
    // n moves on here, once for each place; the lines below use the same n and have to stay behind
    // this one.
    occ_put_text2(r, places::text::name, ++n, place.name.c_str());
    occ_put_text2(r, places::text::state, n, place.state.c_str());
    occ_put_text2(r, places::text::city, n, place.city.c_str());
    occ_put_text2(r, places::text::postal_code, n, place.postal_code.c_str());
    put_day_in(r, places::text::first_day, n, place.first_day);
    occ_put_text2(r, places::text::rate, n, place.rate ? std::to_string(*place.rate).c_str() : "");
    for (int part = 0; part < composite_account::parts; ++part)
      if (place.account[part]) occ_put_value(r, places::value::account + part, n, place.account[part]);
  }
  return rcwrtd(database, stored) != 0;
}

namespace {

struct address {
  char state[100], city[100], postal_code[100];
  explicit address(const record_buffer* person) {
    text_trim(text_copy_max(state, occ_text(person, name::text::state, 1), sizeof state - 1));
    text_trim(text_copy_max(city, occ_text(person, name::text::city, 1), sizeof city - 1));
    text_trim(
        text_copy_max(postal_code, occ_text(person, name::text::postal_code, 1), sizeof postal_code - 1));
  }
  bool is_empty() const { return !*state && !*city && !*postal_code; }
};

// How precisely the place names the address, -1: it is another one. "97301" holds "97301-1234" and
// "973011234".
int precision(const tax_place& place, const address& a) {
  const auto is = [](const std::string& wanted, const char* text) {
    return wanted.empty() || !text_compare_nocase(wanted.c_str(), text);
  };
  char area[sizeof a.postal_code];
  text_get_token(a.postal_code, '-', 1, area, sizeof area - 1);
  constexpr std::size_t short_code = 5, long_code = 9;
  // Exactly nine digits are a long code written without its hyphen; any other code stays as it is.
  if (std::strspn(area, "0123456789") == long_code) area[short_code] = 0;
  if (!is(place.state, a.state) || !is(place.city, a.city) ||
      !(is(place.postal_code, a.postal_code) || is(place.postal_code, area)))
    return -1;
  // The weights keep a finer property above all coarser ones together: a postal code alone gives
  // 4, city and state only 3. A place that names nothing fits every address with 0.
  return 4 * !place.postal_code.empty() + 2 * !place.city.empty() + !place.state.empty();
}

tax_place place_of(int database, const address& a, std::uint16_t day) {
  tax_place best;
  int best_precision = -1;
  for (const tax_place& place : tax_places(database)) {
    const int p = place.first_day <= day ? precision(place, a) : -1;
    // Compares precision first and the first day second. Of two equally precise places, from day
    // 100 and day 200, day 250 gets the later one, while on day 150 that one is already out with
    // -1. On a full tie the earlier in the list stays.
    if (p < 0 || std::pair(p, place.first_day) <= std::pair(best_precision, best.first_day)) continue;
    best = place;
    best_precision = p;
  }
  // Also serves when no place fitted at all. From here on the rate is set, and sales_tax_rate
  // relies on that when it reads it without a check.
  if (!best.rate) best.rate = text_to_int64(default_text(database, defaults::settings::tax_rate).c_str());
  return best;
}

bool is_exempt(const record_buffer* customer, std::uint16_t day) {
  const std::int64_t until = fixed_int(customer, ar::fixed::exempt_until);
  // The last day itself is still exempt, and a date of 0 means without end. The date counts for
  // nothing when the exemption text is empty.
  return text_length(occ_text(customer, ar::text::tax_exempt, 1)) && (!until || day <= until);
}

}

double sales_tax_rate(int database, std::uint64_t name, std::uint64_t ship_to, std::uint16_t day,
                      composite_account* account_out, std::uint16_t* exempt_out, char* tax_name_out,
                      int tax_name_max) {
  const flag_scope quiet(current_pws(), flag::quiet);
  if (!day) day = today();
  const record_ptr buyer(rcred(database, name)), receiver(rcred(database, ship_to));
  const record_ptr customer(rcred(database, occ_value(buyer.get(), name::value::customer, 1)));
  const address shipped(receiver.get());
  // The buyer's address steps in only as a whole: a ship-to address with nothing but a city is
  // used as it stands.
  const tax_place place = place_of(database, shipped.is_empty() ? address(buyer.get()) : shipped, day);
  // Part 0 decides for all parts, so the place's account is never mixed with the customer's.
  for (int part = 0; account_out && part < composite_account::parts; ++part)
    (*account_out)[part] =
        place.account[0] ? place.account[part] : occ_value(customer.get(), ar::value::tax_account, part + 1);
  if (exempt_out) *exempt_out = is_exempt(customer.get(), day);
  if (tax_name_out) text_copy_max(tax_name_out, place.name.c_str(), tax_name_max);
  return static_cast<double>(*place.rate) / rate_one;
}

tax_of_day sales_tax_on(std::uint16_t day, int database, std::uint64_t name, std::uint64_t ship_to) {
  std::uint16_t exempt = 0;
  const double rate = sales_tax_rate(database, name, ship_to, day, nullptr, &exempt, nullptr, 0);
  // Rounded, since 0.0825 times a million may come out a little below 82500, and cutting it off
  // would lose one.
  return {std::llround(rate * rate_one), exempt != 0};
}

/*
 * Works out what a line is charged beside the variety's price, and only reads records for that.
 * GetTrait settles the trait first and then the agreement, as it takes both to look up a fee in
 * the lists that the variety packs into one text. Treatment and coating need no agreement:
 * fee_of_code finds them by their codes. fee_for_traits adds up the fees of all the variety's
 * traits under one agreement.
 */
#include "line_fees.h"

#include "slotio/accounts.h"
#include "slotio/items.h"
#include "tables/name.h"
#include "tables/seed_customer.h"
#include "tables/variety.h"

namespace {

constexpr char next_list = '\xFE', next_one = '\xFD';

std::string agreement_of(int db, mlDMA who, const std::string& trait) {
  const record_ptr person(who ? rcred(db, who) : nullptr);
  const mlDMA terms = occ_value(person.get(), name::value::customer, 1);
  const record_ptr r(terms ? rcred(db, terms) : nullptr);
  // The first entry for the trait decides, whatever its case. If its agreement is empty, GetTrait
  // goes on to the next name.
  for (int n = 1, traits = occ_count(r.get(), seed_customer::text::trait); n <= traits; ++n)
    if (!text_compare_nocase(text_in(r.get(), seed_customer::text::trait, n).c_str(), trait.c_str()))
      return text_in(r.get(), seed_customer::text::agreement, n);
  return "";
}

std::string part(const std::string& text, char separator, int n) {
  char found[2000];
  return text_get_token(text.c_str(), separator, n, found, sizeof found - 1);
}

// An agreement without a fee of its own, be it 0, costs what the first one does.
amount fee_under(const std::string& packed, const std::string& agreement) {
  const std::string names = part(packed, next_list, 1), fees = part(packed, next_list, 2);
  int own = 0;
  // Item n of the names belongs to item n of the fees, and the first empty name ends the search.
  // With names A and B and only A's fee filled in, at 500, B leaves `own` at 0 and gets the 500; a
  // 0 filled in for B would have held.
  for (int n = 1; !own && !part(names, next_one, n).empty(); ++n)
    if (!text_compare_nocase(part(names, next_one, n).c_str(), agreement.c_str()) &&
        !part(fees, next_one, n).empty())
      own = n;
  return text_to_int64(part(fees, next_one, std::max(own, 1)).c_str());
}

// Of treatments and coatings: a list of codes with two fees each.
line_fee fee_of_code(const record_buffer* r, const std::string& code, int codes, int income, int expense) {
  line_fee f;
  if (code.empty()) return f;
  f.income = line_account_in(r, income, 1);
  f.expense = line_account_in(r, expense, 1);
  for (int n = 1, count = occ_count(r, codes); n <= count; ++n) {
    if (text_in(r, codes, n) != code) continue;
    // Relies on the two fee fields standing directly after the field of codes. A code that isn't
    // listed keeps both fees at 0, though its accounts are already set.
    f.charged = number_in(r, codes + 1, n);
    f.further = number_in(r, codes + 2, n);
    break;
  }
  return f;
}

}

line_fees GetTrait(const record_buffer* r, std::initializer_list<mlDMA> names, const std::string& treatment,
                   const std::string& coating, const std::string& typed_agreement,
                   const std::string& typed_trait) {
  line_fees fees;
  if (!r) return fees;
  using columns = variety::text;
  using links = variety::value;
  fees.trait = typed_trait.empty() ? text_in(r, columns::trait) : typed_trait;
  fees.agreement = typed_agreement;
  if (!fees.trait.empty())
    for (const mlDMA who : names)
      if (fees.agreement.empty()) fees.agreement = agreement_of(r->database, who, fees.trait);
  // Without a trait or an agreement there is neither fee nor account for the trait; treatment and
  // coating are still looked up.
  if (!fees.trait.empty() && !fees.agreement.empty()) {
    fees.for_trait.charged = fee_under(text_in(r, columns::agreements), fees.agreement);
    fees.for_trait.income = line_account_in(r, links::trait_fee, 1);
    fees.for_trait.expense = line_account_in(r, links::trait_fee_2, 1);
  }
  fees.for_treatment =
      fee_of_code(r, treatment, columns::treatment, links::treatment_fees, links::treatment_fees_2);
  fees.for_coating = fee_of_code(r, coating, columns::coating, links::coating_fees, links::coating_fees_2);
  return fees;
}

line_fee fee_for_traits(const record_buffer* r, const std::string& agreement) {
  line_fee fee{.income = line_account_in(r, variety::value::trait_fee, 1),
               .expense = line_account_in(r, variety::value::trait_fee_2, 1)};
  // An agreement that is empty or not listed adds the first fee of each trait.
  for (int n = occ_count(r, variety::text::agreements); n; --n)
    fee.charged += fee_under(text_in(r, variety::text::agreements, n), agreement);
  return fee;
}

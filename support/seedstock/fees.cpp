/*
 * Looks up what a variety charges for a trait, a treatment or a coating. A trait takes two steps:
 * agreement_for finds the agreement of one of the parties, and fees_of_trait the fee under that
 * name. The others are found directly by their code. Case doesn't matter, and what isn't found
 * gives an empty text or empty fees.
 */
#include "fees.h"

#include "slotio/items.h"
#include "tables/name.h"
#include "tables/seed_customer.h"
#include "tables/variety.h"

namespace {
constexpr char next_list = '\xFE', next_one = '\xFD';

std::string part_of(const std::string& text, char separator, int n) {
  std::string part(text.size() + 1, '\0');
  return text_get_token(text.c_str(), separator, n, part.data(), static_cast<int>(text.size()));
}

seed_fees fees_in(const record_buffer* variety, int codes, int first, int second, const std::string& wanted) {
  // Goes from the last entry to the first, so of a code that is listed twice the later one counts.
  // Its position gives both fees.
  for (int n = wanted.empty() ? 0 : occ_count(variety, codes); n; --n)
    if (!text_compare_nocase(occ_text(variety, codes, n), wanted.c_str()))
      return {number_in(variety, first, n), number_in(variety, second, n)};
  return {};
}
}

std::string agreement_for(const std::string& trait, std::initializer_list<mlDMA> parties) {
  using text = seed_customer::text;
  // The order of the parties decides: the first whose customer lists the trait ends the search,
  // even if the agreement there is blank.
  for (const mlDMA party : parties) {
    const record_ptr name(party && !trait.empty() ? rcred(0, party) : nullptr);
    const mlDMA address = occ_value(name.get(), name::value::customer, 1);
    const record_ptr customer(address ? rcred(0, address) : nullptr);
    for (int n = 1; n <= occ_count(customer.get(), text::trait); ++n)
      if (!text_compare_nocase(occ_text(customer.get(), text::trait, n), trait.c_str()))
        return text_in(customer.get(), text::agreement, n);
  }
  return "";
}

// A line of the variety's list has the names of agreements, and behind them the fee under each.
seed_fees fees_of_trait(const record_buffer* variety, const std::string& agreement) {
  for (int line = 1; !agreement.empty() && line <= occ_count(variety, variety::text::agreements); ++line) {
    const std::string stored = text_in(variety, variety::text::agreements, line),
                      names = part_of(stored, next_list, 1), fees = part_of(stored, next_list, 2);
    std::string name;
    // With the names A and B and the fees 300 and 450, B is found at n = 2 and gives 450. An empty
    // name ends the line, so none behind it is found.
    for (int n = 1; !(name = part_of(names, next_one, n).c_str()).empty(); ++n)
      if (!text_compare_nocase(name.c_str(), agreement.c_str()))
        return {text_to_int64(part_of(fees, next_one, n).c_str())};
  }
  return {};
}

seed_fees fees_of_treatment(const record_buffer* variety, const std::string& treatment) {
  using text = variety::text;
  return fees_in(variety, text::treatment, text::treatment_fee, text::treatment_fee_2, treatment);
}

seed_fees fees_of_coating(const record_buffer* variety, const std::string& coating) {
  using text = variety::text;
  return fees_in(variety, text::coating, text::coating_fee, text::coating_fee_2, coating);
}

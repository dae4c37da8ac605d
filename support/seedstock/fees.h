// What seed costs on top of its price: fees for its trait, by the agreement that the buyer has signed, and
// for its treatment and coating.
#pragma once
#include "fixed_amount.h"
#include "record/record.h"

struct seed_fees {
  amount first = 0, second = 0;  // 4 decimals, for a unit; they go to different accounts
};

// The first of the parties that has one for the trait decides: who sows the seed, where it goes, who buys it.
// These are names, 0 where there is none.
std::string agreement_for(const std::string& trait, std::initializer_list<mlDMA> parties);
seed_fees fees_of_trait(const record_buffer* variety, const std::string& agreement);
seed_fees fees_of_treatment(const record_buffer* variety, const std::string& treatment);
seed_fees fees_of_coating(const record_buffer* variety, const std::string& coating);

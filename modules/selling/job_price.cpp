#include "job_price.h"

#include "modules/document/lines.h"
#include "modules/document/records.h"
#include "selling.h"
#include "tables/ar.h"
#include "tables/defaults.h"
#include "tables/inventory.h"

// As on his invoices. Where the item has no price for him, its first code holds.
static std::string price_code(const document_block& b, const column& codes, mlDMA owner) {
  const record_ptr customer = customer_record(read_of(b.database, T_NAME, owner).get());
  for (const std::string& code :
       {text_in(customer.get(), ar::text::price_code), company_text(b, defaults::settings::price_code)})
    if (!code.empty() && std::ranges::count(codes.texts, code)) return code;
  return codes[1];
}

amount job_price(const document_block& b, const record_buffer* item, mlDMA owner, amount quantity) {
  constexpr amount per_break = quantity_one / money_one;
  const column codes(item, inventory::text::price_code), prices(item, inventory::text::price);
  const std::string code = price_code(b, codes, owner);
  const int breaks = occ_count(item, inventory::text::break_quantity);
  amount least = 0;
  for (int n = 1; n <= prices.lines() && (n <= breaks || !least); ++n) {
    const amount price = prices.number(n);
    const bool offered = number_in(item, inventory::text::break_quantity, n) * per_break <= quantity;
    const bool is_his = codes[n].empty() || codes[n] == code;
    if (offered && is_his && price && (!least || price < least)) least = price;
  }
  return least;
}

// An invoice leaves its date, its customer and its amounts to the journal record that it was posted with.
// Programs ask for them as columns of the invoice all the same.
#include <cstring>
#include "bookkit/bookkit.h"
#include "fixed_amount.h"
#include "get/costing.h"
#include "get/costs_since.h"
#include "get/get.h"
#include "program.h"
#include "slotio/items.h"
#include "tables/inventory.h"
#include "tables/nv.h"
#include "tables/seed_invoice.h"
#include "tables/tj.h"
#include "textops/textops.h"

static const record_buffer* journal_of(zex_program& p, const record_buffer* invoice) {
  return linked_record(p, occ_value(invoice, nv::value::journal, 1));
}

// Debits are above 0.
static std::int64_t posted(zex_program& p, const record_buffer* invoice, int field, int occurrence = 1) {
  const int line = num_text_to_short(occ_text(invoice, field, occurrence));
  return line > 0 ? num_text_to_long(occ_text(journal_of(p, invoice), tj::text::amount, line)) : 0;
}

static zex_value date(zex_program& p, const record_buffer* r, int) {
  return fixed_int(journal_of(p, r), tj::fixed::date);
}
static zex_value customer(zex_program& p, const record_buffer* r, int) {
  return occ_value(journal_of(p, r), tj::value::name, 1);
}
static zex_value line_amount(zex_program& p, const record_buffer* r, int line) {
  return -posted(p, r, nv::text::sales_posting, line);
}
static std::uint32_t costing_of(zex_program& p, const record_buffer* item) {
  return get::costing_rule(company_settings(p)) | get::rules_of(item);
}

// A standard stays what it is, and so does a part of the price.
static bool goes_at_own_cost(zex_program& p, const record_buffer* item) {
  constexpr std::uint32_t others =
      stock_rule::standard_cost | stock_rule::standard_removals | stock_rule::markup;
  return item && !(costing_of(p, item) & others) &&
         !(fixed_int(item, inventory::fixed::kind) & inventory::kind::cost_is_percentage);
}

// Once a month is closed, what its sales turn out to have cost is posted later. Their lines tell that, but
// where somebody has typed a cost: "3" stands there among the marks of kits.
static bool was_corrected_later(const record_buffer* invoice, int line) {
  return std::strchr(occ_text(invoice, nv::text::settled, 0), '@') &&
         text_in(invoice, nv::text::kit_code, line).find('3') == std::string::npos;
}

// What was sold before its bill came was posted at its usual cost. The bill has posted the difference, unless
// an average bears it.
static zex_value line_cost(zex_program& p, const record_buffer* r, int line) {
  const zex_value booked = posted(p, r, nv::text::cost_posting, line);
  if (seed_mode() || !booked.whole || occ_value(r, nv::value::billed, line)) return booked;
  const std::string taken = text_in(r, nv::text::taken, line);
  const bool is_corrected = was_corrected_later(r, line);
  if (taken.find('-') == taken.npos && !is_corrected) return booked;  // nearly always
  const get::moved_then then(number_in(r, nv::text::arrived));
  get::value worth = 0;
  amount dearer = 0;
  const get::removal gone = get::removal_in(taken);
  for (const get::taken_goods& sold : gone) {
    const record_buffer* const item = linked_record(p, sold.item);
    if (!goes_at_own_cost(p, item)) return booked;
    for (const get::stock_entry& part : sold.parts) worth += get::value{part.cost} * part.quantity;
    if (!(costing_of(p, item) & stock_rule::average_cost)) dearer += get::dearer_since(item, sold);
  }
  return is_corrected && !gone.empty() ? rounded_quotient(worth, get::cent) + dearer : sum(booked, dearer);
}
// Seed invoices post their lines' value added tax apart.
static zex_value tax(zex_program& p, const record_buffer* r, int) {
  const std::int64_t of_lines = seed_mode() ? posted(p, r, seed_invoice::text::line_tax_posting) : 0;
  return sum(-posted(p, r, nv::text::tax_posting), -of_lines);
}
static zex_value charged(zex_program& p, const record_buffer* r, int) {
  return posted(p, r, nv::text::account_posting);
}
static zex_value cash(zex_program& p, const record_buffer* r, int) {
  return posted(p, r, nv::text::cash_posting);
}
static zex_value total(zex_program& p, const record_buffer* r, int) {
  return sum(charged(p, r, 1), cash(p, r, 1));
}
// What a credit memo has taken off its invoice is paid there, and it is used up.
static zex_value paid(zex_program& p, const record_buffer* r, int) {
  const bool is_memo = fixed_int(r, nv::fixed::flags) & (nv::flags::credit_memo | nv::flags::debit_memo);
  return is_memo && occ_value(r, nv::value::credited, 1) ? total(p, r, 1) : fixed_int(r, nv::fixed::paid);
}
static zex_value owed(zex_program& p, const record_buffer* r, int) {
  return sum(total(p, r, 1), -paid(p, r, 1).whole);
}

// On the face of it: in the currency that it was made in, with the same signs -------------------------------

// Seed invoices have other columns where these are.
static int here(int field) {
  constexpr int moved = seed_invoice::text::currency - nv::text::currency;
  static_assert(seed_invoice::text::foreign_cash - nv::text::foreign_cash == moved);
  return seed_mode() ? field + moved : field;
}

static bool is_foreign(const record_buffer* r) {
  return text_length(occ_text(r, here(nv::text::currency), 1));
}

static std::int64_t foreign(const record_buffer* r, int field, int line = 1) {
  const std::int64_t as_shown = number_in(r, here(field), line);
  const bool credits_above_0 = !seed_mode() && fixed_int(r, nv::fixed::flags) & nv::flags::credit_memo;
  return credits_above_0 ? -as_shown : as_shown;
}

static zex_value face_price(zex_program&, const record_buffer* r, int line) {
  return number_in(r, is_foreign(r) ? here(nv::text::foreign_price) : nv::text::unit_price, line);
}
static zex_value face_amount(zex_program& p, const record_buffer* r, int line) {
  return is_foreign(r) ? foreign(r, nv::text::foreign_amount, line) : line_amount(p, r, line);
}
static zex_value face_tax(zex_program& p, const record_buffer* r, int) {
  return is_foreign(r) ? foreign(r, nv::text::foreign_tax) : tax(p, r, 1);
}
static zex_value face_cash(zex_program& p, const record_buffer* r, int) {
  return is_foreign(r) ? foreign(r, nv::text::foreign_cash) : cash(p, r, 1);
}
// The lines of seed invoices are told without it.
static std::int64_t face_discount(zex_program& p, const record_buffer* r) {
  using seed = seed_invoice::text;
  if (!seed_mode()) return 0;
  if (text_length(occ_text(r, seed::foreign_discount, 1))) return number_in(r, seed::foreign_discount);
  const std::int64_t rate = number_in(r, seed::exchange_rate);
  return rate > 0 ? rounded_product(posted(p, r, seed::discount_posting), rate_one, rate) : 0;
}

static zex_value face_total(zex_program& p, const record_buffer* r, int) {
  if (!is_foreign(r)) return total(p, r, 1);
  zex_value all = face_tax(p, r, 1);
  for (int line = occ_count(r, here(nv::text::foreign_amount)); line; --line)
    all = sum(all, face_amount(p, r, line));
  return sum(all, -face_discount(p, r));
}

// Later payments are booked in the home currency, and count at the invoice's rate.
static zex_value face_paid(zex_program& p, const record_buffer* r, int) {
  const std::int64_t paid = fixed_int(r, nv::fixed::paid), rate = number_in(r, here(nv::text::exchange_rate));
  if (!is_foreign(r) || !paid || rate <= 0) return paid;
  if (paid == total(p, r, 1).whole) return face_total(p, r, 1);
  return sum(face_cash(p, r, 1), rounded_product(paid - cash(p, r, 1).whole, rate_one, rate));
}

std::optional<column> find_invoice_column(const std::string& name) {
  static constexpr struct {
    const char* name;
    zex_type type;
    decltype(column::derive) derive;
    int lines_of = nv::text::number;
  } columns[] = {{"DATE", zex_type::day, date},
                 {"CUSTOMER", zex_type::link, customer},
                 {"AMOUNT", zex_type::doubleint, line_amount, nv::text::sales_posting},
                 {"COST", zex_type::doubleint, line_cost, nv::text::cost_posting},
                 {"TAX", zex_type::doubleint, tax},
                 {"CHARGED", zex_type::doubleint, charged},
                 {"CASH", zex_type::doubleint, cash},
                 {"TOTAL", zex_type::doubleint, total},
                 {"OWED", zex_type::doubleint, owed},
                 {"PAID", zex_type::doubleint, paid},
                 {"FACE_PRICE", zex_type::doubleint, face_price, nv::text::unit_price},
                 {"FACE_AMOUNT", zex_type::doubleint, face_amount, nv::text::sales_posting},
                 {"FACE_TAX", zex_type::doubleint, face_tax},
                 {"FACE_CASH", zex_type::doubleint, face_cash},
                 {"FACE_TOTAL", zex_type::doubleint, face_total},
                 {"FACE_PAID", zex_type::doubleint, face_paid}};
  for (const auto& c : columns)
    if (name == c.name) return column{column::derived, c.lines_of, 0, c.type, true, c.derive};
  return {};
}

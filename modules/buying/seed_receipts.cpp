/*
 * Works out what each line of a stored seed purchase that names an order has brought, and in what
 * quantity. The bill's letters are read first and handed down, because a line's own classes are
 * added to them before its quantity counts. The list has an entry for each line, blank ones too,
 * so that put_taken can write back by position.
 */
#include "seed_receipts.h"

#include "bookkit/bookkit.h"
#include "modules/document/records.h"
#include "tables/seed_purchase.h"

using text = seed_purchase::text;
using value = seed_purchase::value;

bool keeps_stock(const seed_goods& goods) { return !goods.has_class("NDP,OSM"); }

std::uint32_t classes_of(const record_buffer* bill, std::uint32_t letters, int line) {
  return letters | flags_from_text(occ_text(bill, text::line_classes, line));
}

std::uint32_t bill_letters(const record_buffer* bill) {
  // The second field holds the upper sixteen bits: a 1 there becomes 0x10000.
  return static_cast<std::uint32_t>(fixed_int(bill, seed_purchase::fixed::flags) |
                                    fixed_int(bill, seed_purchase::fixed::more_flags) << 16);
}

amount received(const record_buffer* bill, std::uint32_t letters, int line) {
  // One bit of without_quantity is enough, whether it comes from the bill or from the line.
  return classes_of(bill, letters, line) & bill_flag::without_quantity ? 0 : billed(bill, line);
}

std::vector<receipt_line> receipts_of(const record_buffer* bill, std::uint32_t letters) {
  std::vector<receipt_line> lines;
  for (int n = 1; bill && n <= occ_count_values(bill, value::order); ++n) {
    receipt_line& l = lines.emplace_back();
    l.order = occ_value(bill, value::order, n);
    if (!l.order) continue;
    l.taken = text_in(bill, text::taken, n);
    l.wanted.variety = occ_value(bill, value::variety, n);
    l.wanted.lot = occ_value(bill, value::lot, n);
    // A line for commission tax names the order, and takes nothing.
    const bool takes = l.wanted.variety || !text_in(bill, text::received, n).empty();
    // Freight and other services come with their bill, whatever part of the seed's cost they are.
    const bool is_service = !(letters & bill_flag::without_quantity) && !keeps_stock(l.wanted.variety);
    // For a service only the bill's letters bar the quantity, not the line's own classes.
    const amount quantity = is_service ? billed(bill, n) : received(bill, letters, n);
    l.wanted.quantity = takes ? static_cast<double>(quantity) / quantity_one : 0;
    l.wanted.unit = {text_in(bill, text::unit, n)};
    l.wanted.place = text_in(bill, text::package, n);
    l.wanted.description = text_in(bill, text::description, n);
    l.wanted.number = static_cast<int>(number_in(bill, text::order_line, n));
    l.wanted.pure_share = static_cast<double>(number_in(bill, text::pls_share, n)) / quantity_one;
  }
  return lines;
}

void put_taken(record_buffer* document, int field, const std::vector<receipt_line>& lines) {
  column taken;
  for (std::size_t n = 0; n < lines.size(); ++n) taken.put(static_cast<int>(n) + 1, lines[n].taken);
  taken.put_into(document, field);
}

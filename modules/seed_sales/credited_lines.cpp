// Which lines of the credited invoice had what comes back.
#include "credited_lines.h"

#include <algorithm>
#include <cmath>
#include <sstream>
#include "grkit/packages.h"
#include "postings/postings.h"
#include "tables/variety.h"

using text = seed_invoice::text;
using value = seed_invoice::value;

// `quantity` is a copy that the conversion overwrites in place. Where the unit can't be converted
// the result is 0, so the line counts as having none.
double in_own_unit(const seed_goods& goods, double quantity, const seed_unit& unit) {
  const quiet_units quiet;
  return ToLotUOMf(&quantity, unit, goods) ? quantity : 0;
}

// Of a filed invoice, as sold_lines has them on the screen: which of its lines, up to `last`, belong to a mix
// above them.
static std::vector<bool> components_of(const record_buffer* invoice, int last) {
  // The flag of line n stands at n - 1. A mix, two seeds, a line without variety and another seed
  // give false, true, true, false, false.
  std::vector<bool> components;
  bool follows_mix = false;
  for (int n = 1; n <= last; ++n) {
    const seed_goods variety(occ_value(invoice, value::variety, n), invoice->database);
    const bool ends_mix = !variety || variety.has_class("NSD,NDP"),
               is_mix = !ends_mix && variety.has_class("OSM");
    // The mark is cleared before the line is noted and set only after it, so neither the line that
    // ends a mix nor the mix itself counts as a component.
    follows_mix &= !ends_mix;
    components.push_back(follows_mix && !is_mix);
    follows_mix |= is_mix;
  }
  return components;
}

double sold_lines_of::quantity_on(const record_buffer* invoice, int n) const {
  const double shipped = num_text_to_double(occ_text(invoice, text::shipped, n));
  return in_own_unit(
      goods, shipped,
      {text_in(invoice, text::unit, n), SeparateHowpak(text_in(invoice, text::package, n)).package});
}

bool sold_lines_of::is_on(const record_buffer* invoice, int n) const {
  // The last flag is that of line n itself. Being in a mix matters only where the invoice sold the
  // goods both ways; otherwise a memo's line counts wherever it stands.
  return occ_value(invoice, value::variety, n) == variety && occ_value(invoice, value::lot, n) == lot &&
         (!sold_both_ways || components_of(invoice, n).back() == in_mix);
}

void sold_lines_of::read(const record_buffer* sale) {
  std::vector<sold_part> of_variety;
  for (int n = 1; n <= occ_count_values(sale, value::variety); ++n) {
    if (occ_value(sale, value::variety, n) != variety) continue;
    of_variety.push_back({n, quantity_on(sale, n)});
    if (is_on(sale, n)) left.push_back(of_variety.back());
  }
  // No line has this lot, so those with the same variety in other lots have to do.
  if (left.empty()) left = of_variety;
  if (left.size() < 2) return;
  const std::vector<bool> components = components_of(sale, left.back().line);
  const auto is_other = [&](const sold_part& s) { return components[s.line - 1] != in_mix; };
  const auto others = std::ranges::count_if(left, is_other);
  // Only a real choice narrows the lines: with 1 other among 3 that one goes, but with 3 among 3
  // all stay, or nothing would be left to take from.
  sold_both_ways = others && others < std::ssize(left);
  if (sold_both_ways) std::erase_if(left, is_other);
}

bool sold_lines_of::take_as_charged(const record_buffer* sale, const record_buffer* memo, int at,
                                    double quantity) {
  // For one of the lot's unit, so that a memo in another unit compares: 4 bags at 50 that hold 100
  // make 2. On a memo both quantities are below 0 and the signs cancel.
  const auto price_on = [this](const record_buffer* r, int n) {
    return static_cast<double>(number_in(r, text::unit_price, n)) *
           num_text_to_double(occ_text(r, text::shipped, n)) / quantity_on(r, n);
  };
  const double price = price_on(memo, at);
  const auto from = std::ranges::find_if(left, [&](const sold_part& s) {
    constexpr double rounding = 0.001, decimals = 10000;
    return s.quantity > quantity - rounding &&
           number_in(sale, text::discount, s.line) == number_in(memo, text::discount, at) &&
           std::fabs(price_on(sale, s.line) - price) <= std::fabs(price) / decimals;
  });
  if (from == left.end()) return false;
  from->quantity -= quantity;
  return true;
}

// Reads what noted() writes, as "3:20 5:10", and takes all of it or nothing. An empty result sends
// the caller on to another way of finding the lines.
std::vector<sold_part> sold_lines_of::take_noted(const record_buffer* sale, const std::string& note,
                                                 double quantity) {
  constexpr double rounding = 0.001;
  std::vector<sold_part> noted;
  std::istringstream parts(note);
  for (std::string number, part; std::getline(parts, number, ':') && parts >> part; parts >> std::ws) {
    const auto from = std::ranges::find_if(
        left, [&](const sold_part& s) { return text_in(sale, text::line_number, s.line) == number; });
    const double back = num_text_to_double(part.c_str());
    if (from == left.end() || from->quantity < back - rounding) return {};
    noted.push_back({from->line, back});
    quantity -= back;
  }
  // The parts must add up to what comes back: "3:20 5:10" holds for 30, but for 25 it leaves -5
  // and is refused.
  if (std::fabs(quantity) > rounding) return {};
  // `left` is changed only here, after every part was found and the sum agreed, so a refused note
  // leaves it as it was.
  for (const sold_part& part : noted)
    std::ranges::find(left, part.line, &sold_part::line)->quantity -= part.quantity;
  return noted;
}

std::vector<sold_part> sold_lines_of::take(double quantity) {
  constexpr double rounding = 0.001;
  const auto has = [&](auto fits) { return std::ranges::find_if(left, fits); };
  // With 10, 30 and 20 left, 20 comes from the third line, 15 from the second, and 50 from all as
  // 10, 30 and 10.
  auto from = has([&](const sold_part& s) { return std::fabs(s.quantity - quantity) < rounding; });
  if (from == left.end()) from = has([&](const sold_part& s) { return s.quantity > quantity; });
  if (from != left.end()) {
    from->quantity -= quantity;
    return {{from->line, quantity}};
  }
  std::vector<sold_part> taken;
  for (sold_part& s : left) {
    const double part = std::min(s.quantity, quantity);
    if (part < rounding) continue;
    taken.push_back({s.line, part});
    s.quantity -= part;
    quantity -= part;
  }
  // Nothing is left on any line. The first still answers for the quantity, so that there is a line
  // to take a price from.
  if (taken.empty() && !left.empty()) taken.push_back({left[0].line, quantity});
  return taken;
}

std::vector<int> discounts_below(const record_buffer* sale, int item) {
  const record_ptr variety = read_of(sale->database, T_ITEM, occ_value(sale, value::variety, item));
  const std::vector<std::string> names = column(variety.get(), variety::text::discount_name).texts;
  const auto belongs = [&](int n) {
    const std::string group = text_in(sale, text::gr, n), name = text_in(sale, text::description, n);
    if (occ_value(sale, value::variety, n)) return false;
    // A line without a group belongs by its name, which must be one of the variety's discounts.
    // Past the last line both are empty, which ends the loop below.
    return group.empty() ? !name.empty() && std::ranges::count(names, name) > 0
                         : group == text_in(sale, text::gr, item);
  };
  std::vector<int> lines;
  for (int n = item + 1; belongs(n); ++n) lines.push_back(n);
  return lines;
}

record_ptr credited_sale(const seed_sale_block& m) {
  record_ptr sale = read_of(m.database, T_SEED_INVOICE, m.at.credited.link());
  // A link to another memo gives null too, so callers need no test of their own for that.
  return sale && !is_memo(sale.get()) ? std::move(sale) : nullptr;
}

bool credits_sale(const seed_sale_block& m) { return m.at.credited && credited_sale(m); }

std::string noted(const record_buffer* sale, std::span<const sold_part> parts) {
  std::string note;
  for (const sold_part& part : parts) {
    const std::string number = text_in(sale, text::line_number, part.line);
    // One line without a number voids the whole note, as the remaining parts would no longer add
    // up in take_noted.
    if (number.empty()) return "";
    note +=
        (note.empty() ? "" : " ") + number + ":" + quantity_text(std::llround(part.quantity * quantity_one));
  }
  return note;
}

std::vector<sold_part> sold_on(const seed_sale_block& m, const record_buffer* sale, int line) {
  sold_lines_of sold(m, sale, line);
  // With a single line there is nothing to choose, so other memos aren't read. The quantity is
  // then what was sold, not what comes back.
  if (sold.left.size() < 2) return sold.left;
  std::vector<double> from_several;
  for (const record_ptr& memo : other_memos(m, sale))
    for (int at = 1; at <= occ_count_values(memo.get(), value::variety); ++at) {
      const double back = sold.is_on(memo.get(), at) ? -sold.quantity_on(memo.get(), at) : 0;
      // The memo's own note goes first, then a line with the same price and discount. What fits
      // neither waits until all memos are through, lest it use up a line that another one names.
      if (back > 0 && sold.take_noted(sale, text_in(memo.get(), text::credited_lines, at), back).empty() &&
          !sold.take_as_charged(sale, memo.get(), at, back))
        from_several.push_back(back);
    }
  for (const double back : from_several) sold.take(back);
  // Lines above take their part first, in order, so the same goods on two lines don't both get the
  // same quantity. The loop ends at `line` itself, which must have these goods.
  for (int at = 1;; ++at) {
    if (!sold.is_on_screen(m, at)) continue;
    const double back =
        std::max(-in_own_unit(sold.goods, bulk_quantity(m, sold.goods, at), unit_of(m, at)), 0.0);
    std::vector<sold_part> parts = sold.take_noted(sale, m.at.credited_lines.text(at), back);
    // `line` asks even for 0, so that it finds an invoice line before a quantity is typed.
    if (parts.empty() && (at == line || back > 0)) parts = sold.take(back);
    if (at == line) return parts;
  }
}

composite_account account_on(const record_buffer* sale, const record_buffer* journal, int line) {
  composite_account a = posted_account(journal, posting_in(sale, text::sales_posting, line)),
                    head = centres_in(sale, value::centres);
  if (!head.centres[0]) head.centres[0] = get_global_record()->default_centre;
  // Centres are dropped only if all equal those of the invoice's head, with the default filled in
  // first; a single different one keeps them all.
  if (std::ranges::equal(a.centres, head.centres)) std::ranges::fill(a.centres, 0);
  return a;
}

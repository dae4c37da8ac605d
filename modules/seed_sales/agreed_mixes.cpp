// What was agreed on for a mix, where that isn't what its components cost.
//
// The rule: what a clerk has typed holds until a component gets a price of its own. What an order or a filed
// document says holds for these varieties in these shares, whichever lots they come from, however much it is
// and whoever buys it; with another component the mix costs what its components do. Where that was a mistake
// and is put right, it costs again what was agreed last, maybe while the wrong one stood there. The note goes
// by the mark of the mix's line (own_mark), so that lines may move.
#include <cmath>
#include "sums.h"

namespace {

bool has_same_shares(const agreed_mix& a, const agreed_mix& b) {
  const auto whole = [](const agreed_mix& mix) {
    double sum = 0;
    for (const auto& [variety, quantity] : mix.made_of) sum += static_cast<double>(quantity);
    return sum;
  };
  const double scale = whole(a) / whole(b),
               rounding = (1 + std::fabs(scale)) * static_cast<double>(a.made_of.size());
  return std::ranges::equal(a.made_of, b.made_of, [&](auto& in_a, auto& in_b) {
    return in_a.first == in_b.first &&
           std::fabs(static_cast<double>(in_a.second) - scale * static_cast<double>(in_b.second)) <= rounding;
  });
}
}

agreed_mix sold_lines::mix_on(int head) {
  agreed_mix mix{
      .sold_by = unit(head).unit + '|' + packages[head] + '|' + pure[head] + '|' + shown_currency(),
      .quantity = shipped.quantity(head),
      .price = exact_price(m, head),
      .discount = discounts.number(head),
      .vat = m.at.vat.number(head)};
  std::string terms;
  for (int line = head + 1; is_component(line); ++line) {
    if (const amount quantity = shipped.quantity(line, quantity_one))
      mix.made_of[{occ_value(screen, m.at.item, line), unit(line).unit + pure[line]}] += quantity;
    terms += std::to_string(prices.number(line)) + '|' + discounts[line] + '|';
  }
  mix.terms = std::hash<std::string>{}(terms);
  return mix;
}

agreed_mix* sold_lines::agreed_for(int head) {
  const auto noted = m.agreed_mixes->find(m.at.description.link(head));
  if (noted == m.agreed_mixes->end()) return nullptr;
  agreed_mix& agreed = noted->second;
  const agreed_mix now = mix_on(head);
  const bool holds = agreed.sold_by == now.sold_by && (!agreed.is_repriced || agreed.terms == now.terms) &&
                     (is_typed(m.at.price, head) || has_same_shares(agreed, now));
  return holds ? &agreed : nullptr;
}

void sold_lines::note_agreed(seed_sale_block& b) {
  for (int line = 1; line < count; ++line) {
    if (!is_mix(line) || !is_component(line + 1)) continue;
    const bool comes_back = m.at.credited.link() && shipped.quantity(line) < 0;  // as it was charged
    if (shipped.quantity(line) && !prices[line].empty() && !comes_back && !costs_its_parts(line))
      (*b.agreed_mixes)[own_mark(b, line)] = mix_on(line);
    else if (agreed_for(line))
      b.agreed_mixes->erase(m.at.description.link(line));
  }
}

bool sold_lines::has_own_price(int mix) {
  const agreed_mix* const agreed = agreed_for(mix);
  return !agreed || agreed->price == exact_price(m, mix);
}

bool sold_lines::has_agreed_price(int mix) { return mix && agreed_for(mix); }

void sold_lines::keep_agreed_price(int mix) {
  const auto noted = m.agreed_mixes->find(m.at.description.link(mix));
  if (!mix || noted == m.agreed_mixes->end()) return;
  const agreed_mix now = mix_on(mix);
  noted->second.made_of = now.made_of;
  noted->second.terms = now.terms;
}

void sold_lines::note_typed_terms() {
  const int line = current_pws()->curline, head = is_in_lines(m) ? mix_above(line) : 0;
  const auto noted = m.agreed_mixes->find(m.at.description.link(head ? head : line));
  if (!is_in_lines(m) || !was_edited() || noted == m.agreed_mixes->end()) return;
  if (head && (m.at.price.is_current() || m.at.amount.is_current() || m.at.discount.is_current()))
    noted->second.is_repriced = true;
  if (!head && m.at.discount.is_current()) noted->second.discount = discounts.number(line);
}

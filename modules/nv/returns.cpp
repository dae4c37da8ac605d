// What a credit memo gives back of the invoice that it names.
//
// The rule: goods come back at the price that was charged for them, less what the till has taken off. Several
// memos may give back a part each; the last of the goods bring the very cents that are left of their line,
// and the last of all brings what is left of the tax. Likewise they cost what they did when they were sold.
#include <algorithm>
#include <cstring>
#include <map>
#include <utility>

#include "get/taken_goods.h"
#include "jobcost/charges.h"
#include "life.h"
#include "modules/document/centres.h"
#include "modules/document/settling.h"
#include "modules/selling/costs_since.h"
#include "tables/inventory.h"
#include "tables/nv.h"
#include "tables/tj.h"

namespace {

// It tells the shared functions in which field an invoice keeps its currency. The same constant
// goes to all of them here, so one record is read in one currency throughout.
constexpr filed_figures figures{.currency = nv::text::currency};

// A filed invoice or memo read in one currency, chosen when it is made. A memo that is compared
// with its invoice has to be read with the same choice, or their prices and amounts would not
// match.
struct stored_sale : filed_sale {
  stored_sale(const record_buffer* r, bool in_foreign)
      : filed_sale(r, figures, in_foreign), shipped(r, nv::text::shipped) {}

  int lines() const { return occ_count_values(record, nv::value::item); }
  amount tax_rate(int line) const {
    return text_in(record, nv::text::taxable, line).starts_with('Y') ? stored_tax_rate(record) : 0;
  }
  // The sign is put on the second argument as well as on the result, so where that argument comes
  // back unchanged the answer is plus one piece for either sign.
  amount quantity(int line) const { return sign * shipped.quantity(line, sign * quantity_one); }
  amount price(int line) const {
    return number_in(record, foreign ? nv::text::foreign_price : nv::text::unit_price, line);
  }
  mlDMA sales_account(int line) const {
    return posted_account(journal.get(), posting_in(record, nv::text::sales_posting, line)).account;
  }
  // Serial number, lot and location must all agree here. lines_selling is less strict: it leaves
  // out the location and takes the best fit.
  bool sells(mlDMA item, const marks& of, int line) const {
    const auto value = [&](int field) { return occ_value(record, field, line); };
    return value(nv::value::item) == item &&
           marks{value(nv::value::serial), value(nv::value::lot), value(nv::value::location)} == of;
  }

  column shipped;
};

// A line of the invoice, and what nobody has given back of it yet.
struct sold_line {
  int line;
  // `quantity` and `left` shrink as goods come back, while `sold` keeps the quantity the line
  // began with.
  amount price, quantity, left, sold = quantity;
  mlDMA account = 0;
  bool named = false;  // by a line above on this memo

  // Whoever has agreed on another price for a part has changed nothing for the rest.
  void give_back(const nv_block& m, amount back, amount at_price, amount given) {
    // Suppose 10 were sold at 5.00 for 50.00 and a memo took back 4 at 3.00. The prices differ, so
    // 4 × 5.00 = 20.00 is taken off, not 12.00, and the other 6 still have their 30.00. At the
    // same price the very cents given are taken off.
    const amount shown = price_on_screen(m, price);
    quantity -= back;
    left -= shown == at_price ? given : rounded_product(price_in_record(m, shown), back, units_in_cent);
  }
};

// Those for the same goods: best for the same serial number or lot, and no part of a kit, which has no price.
std::vector<sold_line> lines_selling(const stored_sale& sale, mlDMA item, const marks& of) {
  std::vector<sold_line> found;
  int best = 0;
  for (int n = 1, last = sale.lines(); n <= last; ++n) {
    if (occ_value(sale.record, nv::value::item, n) != item) continue;
    const bool same = occ_value(sale.record, nv::value::serial, n) == of.serial &&
                      occ_value(sale.record, nv::value::lot, n) == of.lot;
    // The item alone counts 1, a sales posting adds 1, the same serial number and lot add 2. A
    // better line throws out those found before, and equals are kept together: fits of 2, 4 and 4
    // leave the last two.
    const int fits = 1 + 2 * same + (number_in(sale.record, nv::text::sales_posting, n) != 0);
    if (fits < best) continue;
    if (fits > best) found.clear();
    best = fits;
    const amount quantity = sale.quantity(n), charged = sale.charged(n);
    amount price = sale.price(n);
    // The amount charged is what counts. Where price times quantity does not give it, the price is
    // worked out from it: 3 pieces at 10.00 but charged 27.00 count as 9.00. The test of the
    // quantity also keeps a zero from being divided by.
    if (quantity && rounded_product(price, quantity, units_in_cent) != charged)
      price = rounded_product(charged, units_in_cent, quantity);
    found.push_back(
        {.line = n, .price = price, .quantity = quantity, .left = charged, .account = sale.sales_account(n)});
  }
  return found;
}

// `sold` must not be empty, since the best entry is used without a check; lines_left_of returns
// before that case.
void take_off_memo(const nv_block& m, std::vector<sold_line>& sold, const stored_sale& memo, mlDMA item,
                   const marks& of) {
  for (int n = 1, last = memo.lines(); n <= last; ++n) {
    if (!memo.sells(item, of, n)) continue;
    const amount back = memo.quantity(n), price = price_on_screen(m, memo.price(n));
    const auto likely = [&](const sold_line& s) {
      // A line that still has enough left goes before one with the same price. Among equals the
      // first is taken.
      return 2 * (s.quantity >= back) + (price_on_screen(m, s.price) == price);
    };
    std::ranges::max_element(sold, {}, likely)->give_back(m, back, price, memo.charged(n));
  }
}

// Where several are as good, they come back one after the other.
sold_line& next_of(std::vector<sold_line>& sold) {
  for (const bool named : {false, true})
    for (sold_line& s : sold)
      if (s.quantity > 0 && s.named == named) return s;
  return sold.back();
}

}

record_ptr named_sale(const nv_block& m) {
  // The link may lead to nothing or to another memo; both give null, and callers treat that as no
  // invoice.
  record_ptr sale = read_of(m.database, T_INVOICE, m.own.credited.link());
  return sale && !is_memo(sale.get()) ? std::move(sale) : nullptr;
}

record_ptr credited_sale(const nv_block& m) { return has_memo_terms(m) ? named_sale(m) : nullptr; }

bool credits_untaxed_sale(const nv_block& m) {
  const record_ptr record = credited_sale(m);
  if (!record) return false;
  const stored_sale sale(record.get(), false);
  return !sale.taxable() && !sale.tax();
}

namespace {

// The lines of the invoice that have sold the goods of this one, with what the other memos and the lines
// above have left of them.
std::vector<sold_line> lines_left_of(const nv_block& m, const record_buffer* record, mlDMA item, int line) {
  // The invoice decides the currency for the whole calculation: the other memos are read in it,
  // and figures on the screen are brought into it by in_sale.
  const bool foreign = in_its_currency(record, figures);
  const marks of = marks_of(m, line);
  std::vector<sold_line> sold = lines_selling({record, foreign}, item, of);
  if (sold.empty()) return sold;
  // The other memos are taken off before the lines above, so this memo shares out only what they
  // have left.
  for (const record_ptr& memo : other_memos(m, record))
    take_off_memo(m, sold, {memo.get(), foreign}, item, of);
  const auto in_sale = [&](amount figure) { return foreign ? figure : in_home_currency(m, figure); };
  // The lines above are replayed in their order, so the answer for a line changes when one above
  // it with the same goods does.
  for (int n = 1; n < line; ++n) {
    if (m.at.item.link(n) != item || !(marks_of(m, n) == of)) continue;
    sold_line& above = next_of(sold);
    above.give_back(m, m.at.shipped.quantity(n, quantity_one), in_sale(m.at.price.number(n)),
                    in_sale(m.at.line_amount.number(n)));
    // This mark makes next_of offer an invoice line not yet used to the next line of the memo.
    above.named = true;
  }
  return sold;
}

std::vector<sold_line> lines_left(const nv_block& m, const record_buffer* record, int line) {
  return lines_left_of(m, record, m.at.item.link(line), line);
}

bool was_taxed(const record_buffer* sale, const sold_line& s) {
  return text_in(sale, nv::text::taxable, s.line).starts_with('Y');
}

// An invoice that names a credit memo charges again what that has given back. One that is credited shows its
// own memo there.
record_ptr memo_charged_again(const nv_block& m) {
  if (has_memo_terms(m)) return nullptr;
  record_ptr memo = read_of(m.database, T_INVOICE, m.own.credited.link());
  const bool gives_back =
      memo && is_credit_memo(memo.get()) && !(fixed_int(memo.get(), nv::fixed::flags) & nv::flags::voided);
  // A memo that names this very document was written against it, so it is no memo that this one
  // charges again.
  const bool is_own = m.doc_address && occ_value(memo.get(), nv::value::credited, 1) == m.doc_address;
  return gives_back && !is_own && customer_of(memo.get()) == m.at.customer.link() ? std::move(memo) : nullptr;
}
}

// A memo looks at its invoice; an invoice looks at the memo whose goods it charges again. The
// result is empty for a line without an item, or when the named document has no such goods.
std::optional<former_charge> charged_on_credited(const sale_block& s, int line) {
  const nv_block& m = invoice_of(s);
  record_ptr record = m.at.item.link(line) ? credited_sale(m) : nullptr;
  if (!record && m.at.item.link(line)) record = memo_charged_again(m);
  std::vector<sold_line> sold = record ? lines_left(m, record.get(), line) : std::vector<sold_line>();
  if (sold.empty()) return {};
  const sold_line& own = next_of(sold);
  const bool foreign = in_its_currency(record.get(), figures);
  const auto here = [&](amount figure) { return foreign ? figure : in_document_currency(m, figure); };
  // Figures are turned into the document's currency before they are shaped for the screen. The
  // total is what is left of the line in cents, not price times quantity.
  return former_charge{.price = price_on_screen(m, here(own.price)),
                       .taxed = was_taxed(record.get(), own),
                       .quantity = own.quantity,
                       .total = here(own.left),
                       .account = own.account,
                       .for_more = has_memo_terms(m)};
}

// What other memos took back makes no difference here: the prices first charged are compared. If
// the invoice has no such goods the answer is true, as none_of is true for an empty list.
bool has_former_price_of_credited(const nv_block& m, int line) {
  const record_ptr sale = credited_sale(m);
  if (!sale) return false;
  const bool foreign = in_its_currency(sale.get(), figures);
  const std::vector<sold_line> sold =
      lines_selling({sale.get(), foreign}, m.at.item.link(line), marks_of(m, line));
  return std::ranges::none_of(sold, [&](const sold_line& s) {
    const amount price = foreign ? s.price : in_document_currency(m, s.price);
    return price_on_screen(m, price) == m.at.price.number(line);
  });
}

// What the line was called when the goods were sold: `former`, or what stood there first, if another wrong
// name was tried since, or one was refused. A price that was emptied meanwhile has taken the note of that
// along: then the stored memo tells, unless lines have moved. 0: it is a new line.
static mlDMA wrong_name_of(nv_block& m, const record_buffer* sale, mlDMA former, int line) {
  // A name that is on the invoice is the right one to go by. The older names are tried only when
  // it is not.
  if (!former || occ_locate_value(sale, nv::value::item, former)) return former;
  const mlDMA first = first_item_on(m, line);
  if (first && occ_locate_value(sale, nv::value::item, first)) return first;
  // Only the number of lines is compared. If it has changed, line n of the stored memo need not be
  // line n on the screen, and its item is not used.
  const bool have_lines_moved = last_line(m) != occ_count_values(m.working_record, nv::value::item);
  return have_lines_moved ? 0 : occ_value(m.working_record, nv::value::item, line);
}

// This is for a stored memo whose line named one item of the invoice and now names another that is
// not on it. The new item takes over the terms of the old one. False means that nothing was
// written.
bool charge_as_misnamed(nv_block& m, mlDMA former, int line) {
  const record_ptr sale = m.doc_address ? credited_sale(m) : nullptr;
  const mlDMA item = m.at.item.link(line), wrong = wrong_name_of(m, sale.get(), former, line);
  const bool is_misnamed = sale && wrong && wrong != item && has_one_price(m, line) &&
                           !occ_locate_value(sale.get(), nv::value::item, item);
  std::vector<sold_line> sold =
      is_misnamed ? lines_left_of(m, sale.get(), wrong, line) : std::vector<sold_line>();
  if (sold.empty()) return false;
  const sold_line& own = next_of(sold);
  const std::string typed = text_in(sale.get(), nv::text::lines_typed, own.line);
  // A value is carried over only if it was typed on the invoice and has not been typed on this
  // line.
  const auto holds = [&](const char* label, field here) {
    return tells_typed(typed, label) && !is_typed(here, line);
  };
  // The tax mark is settled before the price is looked at, because a typed price ends the work in
  // the next step.
  if (holds("TX", m.at.taxable)) m.at.taxable.put(text_in(sale.get(), nv::text::taxable, own.line), line);
  if (has_typed_price(m, line)) return true;
  const bool is_told = holds("UP", m.at.price) || holds("AM", m.at.line_amount);
  const auto here = [&](amount figure) {
    return in_its_currency(sale.get(), figures) ? figure : in_document_currency(m, figure);
  };
  // A price typed on the invoice holds for the right item too. Otherwise that item's list price is
  // taken, for the quantity first sold and not for the part that comes back, so that a quantity
  // break is judged by the sale.
  put_money(m, m.at.price, is_told ? price_on_screen(m, here(own.price)) : list_price(m, line, own.sold),
            line);
  // The old amount has to go before calculate_line. It is set again only when the whole rest comes
  // back, so that the line brings the exact cents left.
  clear_money(m, m.at.line_amount, line);
  if (is_told && own.quantity == m.at.shipped.quantity(line, quantity_one))
    put_money(m, m.at.line_amount, here(own.left), line);
  mark_agreed(m.at.price, line, agreed::by_document);
  calculate_line(m, line);
  return true;
}

// Prices that come from amounts in whole cents may differ by as much as half a cent on each line makes.
static bool have_same_price(const nv_block& m, const sold_line& a, const sold_line& b) {
  // Half a cent on a line moves its price by half a cent divided by its quantity, and the two
  // allowances are added. 3 pieces for 10.00 make 3.3333 and 6 for 20.01 make 3.3350: they are
  // 0.0017 apart and 0.0025 is allowed, so they count as the same. The wide type makes room for
  // the products.
  const wide_amount apart = std::abs(a.price - b.price), a_sold = std::abs(a.sold), b_sold = std::abs(b.sold);
  return price_on_screen(m, a.price) == price_on_screen(m, b.price) ||
         2 * apart * a_sold * b_sold < units_in_cent * (a_sold + b_sold);
}

// Whoever has filed the line so was asked then.
bool is_as_filed(const nv_block& m, int line) {
  // The stored rate is coarser than the one in use, so a difference below one stored step is no
  // change. A memo that now names another invoice is a change for its lines.
  if (!m.doc_address || m.own.credited.link() != occ_value(m.working_record, nv::value::credited, 1) ||
      std::abs(m.tax_rate - fixed_int(m.working_record, nv::fixed::tax_rate) * per_stored_rate) >=
          per_stored_rate)
    return false;
  const stored_sale filed(m.working_record, in_its_currency(m.working_record, figures));
  // The comparison goes by position: a line that has moved to another number is held against the
  // stored line of that number.
  return filed.sells(m.at.item.link(line), marks_of(m, line), line) &&
         filed.quantity(line) == m.at.shipped.quantity(line, quantity_one) &&
         price_on_screen(m, filed.price(line)) == m.at.price.number(line) &&
         text_in(m.working_record, nv::text::taxable, line) == m.at.taxable.text(line);
}

// The result is the quantity on this line that was sold at another price or tax than the goods it
// draws on first. If 10 come back from 6 sold at 5.00 and 4 at 4.50, it is 4.
amount charged_otherwise(const nv_block& m, int line) {
  if (is_as_filed(m, line)) return 0;
  const auto charged = charged_on_credited(m, line);
  if (!charged || m.at.price.number(line) != charged->price) return 0;  // another price was agreed
  const record_ptr sale = credited_sale(m);
  std::vector<sold_line> sold = lines_left(m, sale.get(), line);
  // A copy is kept, since the loop takes quantities off the entries themselves.
  const sold_line first = next_of(sold);
  amount others = 0;
  for (amount back = m.at.shipped.quantity(line, quantity_one); back > 0;) {
    sold_line& from = next_of(sold);
    const amount part = std::min(back, from.quantity);
    // When everything is used up, next_of still returns the last entry. This ends the loop then,
    // which would otherwise go on without progress.
    if (part <= 0) break;
    // Without a tax rate on the memo, a difference in the tax marks changes nothing and is passed
    // over.
    const bool is_same = have_same_price(m, from, first) &&
                         (!m.tax_rate || was_taxed(sale.get(), from) == was_taxed(sale.get(), first));
    if (!is_same) others += part;
    from.quantity -= part;
    back -= part;
  }
  return others;
}

// The counterpart for an invoice that charges a memo again. Goods beyond those the memo has left
// are not counted: of 10 charged, with 6 left at the same price and 3 at another, the answer is 3.
amount charged_again_otherwise(const nv_block& m, int line) {
  const record_ptr memo = m.at.item.link(line) && !is_as_filed(m, line) ? memo_charged_again(m) : nullptr;
  if (!memo) return 0;
  const bool foreign = in_its_currency(memo.get(), figures);
  const amount rate = m.at.taxable.text(line) == "Y" ? m.tax_rate : 0;
  const sold_line now{.line = line,
                      .price = price_in_record(m, m.at.price.number(line)),
                      .quantity = m.at.shipped.quantity(line, quantity_one),
                      .left = 0};
  amount others = 0, again = now.quantity;
  for (sold_line& back : lines_left(m, memo.get(), line)) {
    // The floor of 0 covers an entry already overdrawn, as well as the entries after the quantity
    // is used up.
    const amount part = std::max<amount>(std::min(again, back.quantity), 0),
                 former_rate = was_taxed(memo.get(), back) ? stored_tax_rate(memo.get()) : 0;
    if (!foreign) back.price = in_document_currency(m, back.price);
    // A typed price counts as agreed, so then only the tax can differ. Rates closer than one
    // stored step are the same.
    const bool same_price = has_typed_price(m, line) || have_same_price(m, now, back),
               same_tax = std::abs(rate - former_rate) < per_stored_rate;
    if (!same_price || !same_tax) others += part;
    again -= part;
  }
  return others;
}

// The result is indexed by line number, with place 0 unused. It tells how much of a line goes
// beyond what its department has left of the goods while other departments still have some.
std::vector<amount> sold_by_others(const nv_block& m) {
  std::vector<amount> found(last_line(m) + 1);
  const record_ptr sale = credited_sale(m);
  if (!sale) return found;
  credited_parts parts(m, sale.get());
  // A memo whose department is the invoice's own says nothing special, so of_all is 0 and the
  // department is taken from the invoice line. Another one holds for the lines that name none of
  // their own.
  const mlDMA usual = centres_in(m.own.centres).centres[0],
              of_all = usual == department_of(sale.get()).centres[0] ? 0 : usual;
  for (int line = 1; line < std::ssize(found); ++line) {
    const mlDMA shown = m.at.sales_account.account(line).centres[0],
                named = shown && shown != usual ? shown : of_all;
    const marks of = marks_of(m, line);
    const amount back = m.at.shipped.quantity(line, quantity_one);
    // The goods are taken before the test below can skip the line, because lines further down must
    // find them gone.
    const int from = parts.take(m, {.item = m.at.item.link(line),
                                    .serial = of.serial,
                                    .lot = of.lot,
                                    .quantity = back,
                                    .price = in_home_currency(m, m.at.price.number(line)),
                                    .department = named});
    if (!from || back <= 0 || is_as_filed(m, line)) continue;
    const mlDMA department = named ? named : parts.department_of_line(from);
    amount own = 0, others = 0;  // what is left of the same goods
    for (const auto& [n, part] : parts.left) {
      const auto as_from = [&](int field) {
        return occ_value(sale.get(), field, n) == occ_value(sale.get(), field, from);
      };
      if (as_from(nv::value::item) && as_from(nv::value::serial) && as_from(nv::value::lot))
        (parts.department_of_line(n) == department ? own : others) += part.quantity;
    }
    // If the department had 3 left and this line gives back 5, own is -2; with 4 left elsewhere
    // the answer is 2. It cannot exceed the line's own quantity, and the upper bound is above zero
    // here, as clamp needs it not to lie below the lower.
    if (own < 0) found[line] = std::clamp<amount>(others, 0, std::min(-own, back));
  }
  return found;
}

amount put_back_already(const nv_block& m, int line) {
  const mlDMA item = m.at.item.link(line);
  const record_ptr sale = item && !is_as_filed(m, line) ? credited_sale(m) : nullptr;
  return sale ? std::min(put_back(m.database, sale.get(), item), m.at.shipped.quantity(line, quantity_one))
              : 0;
}

// What comes back untaxed, and is not the last of everything, keeps the tax worked out by the
// rate, and the invoice is not read.
amount tax_given_back(const nv_block& m, const coming_back& back, amount by_rate) {
  const record_ptr record = back.taxable || back.all ? credited_sale(m) : nullptr;
  return record ? tax_given_back(m, record.get(), figures, m.tax_rate, back, by_rate) : by_rate;
}

// Total and rest grow together. A quantity of 0 corrects the cost alone, as costs_left does for
// later bills.
void cost_of_sold::sell(amount more, amount cost) {
  quantity += more;
  cents += cost;
  quantity_left += more;
  cents_left += cost;
}

// The totals stay, because cost_of works out shares from them. One typed cost is enough to clear
// is_told for good, and `parts` counts how often rounding may have crept in.
void cost_of_sold::give_back(amount back, amount cost, bool typed) {
  is_told &= !typed;
  quantity_left -= back;
  cents_left -= cost;
  ++parts;
}

// A bill that was corrected between two memos makes the last goods dearer or cheaper, but none absurdly so.
amount cost_of_sold::cost_of(amount back) const {
  // 3 pieces that cost 10.00 give back 3.33, 3.33 and then the 3.34 that is left. The rest is used
  // only for the last goods, and only if it lies between half and twice their share or is off by
  // no more cents than there were parts. `quantity` must not be 0; put_costs_of_credited sees to
  // that.
  const amount share = rounded_product(cents, back, quantity);
  const bool is_likely = is_told && cents_left >= share / 2 && cents_left <= share * 2;
  return back == quantity_left && (is_likely || std::abs(cents_left - share) <= parts) ? cents_left : share;
}

amount cost_of_sold::give_back_at(amount unit_cost, amount back, bool typed) {
  amount cost = cost_of(back);
  // The exact cents are kept while they make the unit cost shown. Multiplying that rounded unit
  // cost again could lose a cent; it is done only for a different one.
  if (unit_cost_of(cost, back) != unit_cost) cost = scaled_product(back, unit_cost, units_in_cent);
  give_back(back, cost, typed);
  return cost;
}

namespace {

// What a job has billed was no cost of the stock's.
template <typename use>
void for_each_cost(const stored_sale& s, const use& each) {
  for (int line = s.lines(); line; --line) {
    const auto value = [&](int field) { return occ_value(s.record, field, line); };
    const int posting = posting_in(s.record, nv::text::cost_posting, line);
    // Lines without a cost posting are left out as well, so goods that have none do not appear
    // among the costs.
    if (posting && !value(nv::value::billed))
      each(sold_goods{value(nv::value::item), value(nv::value::serial), value(nv::value::lot)}, line,
           cost_when_sold(s.record, line, s.sign * posted_amount(s.journal.get(), posting)));
  }
}
}

// A memo that is corrected brings what the goods had cost when it was filed first: what has come since, as
// its own goods have, makes up for nothing then.
static amount time_of_memo(const nv_block& m) {
  const bool is_corrected = m.doc_address && is_credit_memo(m.working_record);
  const amount arrival = is_corrected ? number_in(m.working_record, nv::text::arrived) : 0;
  return arrival ? arrival : get::until_now;
}

// The order matters: first what was posted at the sale, then what later bills changed, then the
// rest settled for an item, and last what other memos gave back. Figures are in home currency.
costs_of_sold costs_left(const nv_block& m, const record_buffer* record) {
  costs_of_sold found;
  const amount until = time_of_memo(m);
  const stored_sale sale(record, false);
  for_each_cost(sale, [&](const sold_goods& g, int line, amount cost) {
    cost_of_sold& own = found[g];
    own.sell(sale.quantity(line), cost);
    for (const get::taken_goods& taken : get::removal_in(text_in(record, nv::text::taken, line))) {
      const record_ptr item = read_of(m.database, T_ITEM, taken.item);
      for (const get::stock_entry& part : taken.parts) {
        const auto since = cost_since(item.get(), part, until);
        if (!since && taken.item != g[0]) continue;  // a kit's component that came so long ago
        // The item's own goods with no later cost were sold before they came. They are counted in
        // sold_early, and their cost no longer counts as told.
        if (!since) {
          own.sold_early += part.quantity;
          own.is_told = false;
        }
        // 5 pieces posted at 2.00 and billed later at 2.20 add 1.00. For goods sold early the new
        // cost is 0, so their posted cost is taken out completely, and put_costs_of_credited puts
        // the issue cost in its place.
        own.sell(0, rounded_product(part.quantity, since.value_or(0) - part.cost, units_in_cent));
      }
    }
  });
  // The settled rest belongs to the item, not to a serial number or lot, so it goes to the first
  // entry of the item. This relies on entries of one item standing next to each other.
  for (mlDMA former = 0; auto& [g, own] : found)
    if (std::exchange(former, g[0]) != g[0])
      own.sell(0, rest_settled_for(record, nv::text::settled, g[0], own.quantity));
  for (const record_ptr& r : other_memos(m, record)) {
    const stored_sale memo(r.get(), false);
    const column kits(r.get(), nv::text::kit_code), prices(r.get(), nv::text::unit_price);
    for_each_cost(memo, [&](const sold_goods& g, int line, amount cost) {
      // Goods that the invoice does not have get an entry here with a quantity of 0, which
      // put_costs_of_credited passes over.
      found[g].give_back(memo.quantity(line), cost, has_typed_cost(kits, prices, line));
    });
  }
  return found;
}

static bool costs_as_credited(const nv_block& m, int line) {
  return !has_typed_cost(m, line) && sells_at_own_cost(m, m.at.item.link(line));
}

// This puts the ordinary issue cost back on the lines that put_costs_of_credited may fill, and
// leaves typed costs alone.
void forget_costs_of_credited(const nv_block& m) {
  if (!has_memo_terms(m)) return;
  for (int line = last_line(m); line; --line)
    if (costs_as_credited(m, line)) put_issue_cost(m, line);
}

void put_costs_of_credited(const nv_block& m) {
  const record_ptr sale = credited_sale(m);
  if (!sale) return;
  costs_of_sold sold = costs_left(m, sale.get());
  const auto cost_shown = [&](int line) { return in_home_currency(m, m.at.cost.number(line)); };
  // The lines go from top to bottom, since each takes its goods and cost off what the next ones
  // find.
  for (int line = 1; line <= last_line(m); ++line) {
    const marks of = marks_of(m, line);
    const auto found = sold.find({m.at.item.link(line), of.serial, of.lot});
    const amount back = m.at.shipped.quantity(line, quantity_one);
    if (found == sold.end() || found->second.quantity <= 0 || back <= 0) continue;
    cost_of_sold& own = found->second;
    if (costs_as_credited(m, line) && !is_as_filed(m, line)) {
      if (own.sold_early) {
        // The issue cost is written first because cost_shown reads it back from the line. The
        // exchange sets sold_early to 0, so a second line with the same goods does not add it
        // again.
        put_issue_cost(m, line);
        own.sell(0, rounded_product(std::exchange(own.sold_early, 0), cost_shown(line), units_in_cent));
      }
      put_home_money(m, m.at.cost, unit_cost_of(own.cost_of(back), back), line);
    }
    // Lines with a typed cost, and those that stand as filed, are not rewritten above, but they
    // still use up their part here.
    own.give_back_at(cost_shown(line), back, has_typed_cost(m, line));
  }
}

// Items are given by number rather than by address. goods_on_screen builds the same list from the
// screen, so the two can be compared.
static std::vector<charged_goods> goods_on(const stored_sale& s) {
  std::vector<charged_goods> goods;
  for (int line = s.lines(); line; --line)
    goods.push_back({get::number_of(T_ITEM, occ_value(s.record, nv::value::item, line)), s.quantity(line),
                     s.charged(line), s.tax_rate(line)});
  return goods;
}

static std::vector<charged_goods> goods_on_screen(const nv_block& m, bool foreign) {
  std::vector<charged_goods> goods;
  for (int line = last_line(m); line; --line) {
    const amount charged = m.at.line_amount.number(line);
    goods.push_back({get::number_of(T_ITEM, m.at.item.link(line)), m.at.shipped.quantity(line, quantity_one),
                     foreign ? charged : in_home_currency(m, charged),
                     m.at.taxable.text(line) == "Y" ? m.tax_rate : 0});
  }
  return goods;
}

// In the currency in which the sale shows them.
static goods_reader goods_beside(const nv_block& m, const record_buffer* sale) {
  const bool foreign = in_its_currency(sale, figures);
  // No record stands for the document on the screen. The reader holds a reference to m and must
  // not outlive it.
  return [&m, foreign](const record_buffer* r) {
    return r ? goods_on({r, foreign}) : goods_on_screen(m, foreign);
  };
}

// A document that credits no invoice has nothing to exceed, so the answer is true.
bool may_credit(const nv_block& m) {
  const record_ptr sale = credited_sale(m);
  return !sale || may_credit(m, sale.get(), figures, m.at.total.number(), goods_beside(m, sale.get()));
}

// Here the stored document is itself the invoice, and its currency is the one in which its memos
// are compared with the screen.
bool memos_still_fit(const nv_block& m) {
  return memos_still_fit(m, m.at.customer.link(), goods_beside(m, m.working_record), m.at.ordered);
}

void give_back_at_home(const filing& f) {
  const nv_block& m = invoice_of(f.notes);
  // The link is read from the screen of the filing, not from the current one. Without memo terms
  // it is 0.
  const record_ptr sale =
      read_of(m.database, T_INVOICE, has_memo_terms(m) ? m.own.credited.in(f.screen.get()).link() : 0);
  if (sale && !is_memo(sale.get()))
    give_back_at_home(f, sale.get(), figures, {m.at.item, m.at.line_amount, {}, m.at.tax});
}

credited_parts::credited_parts(const nv_block& m, const record_buffer* sale) : sold(sale) {
  const record_ptr journal = journal_of(sale);
  std::optional<mlDMA> common;
  // Sales postings go in first. posted_for returns the first that fits, so a search without an
  // account finds the sales account before those of cost and stock.
  for (const int field : {nv::text::sales_posting, nv::text::cost_posting, nv::text::stock_posting}) {
    const column postings(sale, field);
    for (int line = 1; line <= postings.lines(); ++line) {
      const auto n = static_cast<int>(postings.number(line));
      if (!n) continue;
      const posting p{line, occ_value(sale, nv::value::item, line), posted_account(journal.get(), n)};
      posted.push_back(p);
      if (field != nv::text::sales_posting) continue;
      // The job is kept while the sales postings agree. With 7, 7 it is 7; with 7, 8 it becomes
      // the job of the invoice as a whole, and later lines do not change it any more.
      common = common.value_or(p.to.job) == p.to.job ? p.to.job : occ_value(sale, nv::value::job, 1);
    }
  }
  job_of_all = common.value_or(0);
  if (!sale) return;
  const stored_sale lines(sale, false);
  // The quantities sold have to stand here before the memos are gone through, since lines_back
  // takes from them.
  for (int line = 1; line <= lines.lines(); ++line) left[line] = {lines.quantity(line), lines.price(line)};
  for (const record_ptr& memo : other_memos(m, sale)) {
    const record_ptr its_journal = journal_of(memo.get());
    const column postings(memo.get(), nv::text::sales_posting);
    lines_of_memos[head_of(memo.get())->address] = lines_back(m, memo.get(), [&](int line) {
      return posted_account(its_journal.get(), static_cast<int>(postings.number(line))).centres[0];
    });
  }
}

int credited_parts::take(const nv_block& m, const goods_back& back) {
  const auto likely = [&](int line, const sold_part& part) {
    const bool same_marks = occ_value(sold, nv::value::serial, line) == back.serial &&
                            occ_value(sold, nv::value::lot, line) == back.lot;
    const bool same_grower = !back.grower.empty() && text_in(sold, nv::text::column_0, line) == back.grower;
    // Each weight is greater than those after it together, 16 against 8 + 4 + 2 + 1 = 15, so a
    // lesser match cannot outvote a greater one. The same serial number and lot beat everything
    // else, and the price merely breaks ties.
    return 16 * same_marks + 8 * same_grower +
           4 * (back.department && department_of_line(line) == back.department) +
           2 * (part.quantity >= back.quantity) + (price_on_screen(m, part.price) == back.price);
  };
  // Starting at -1 lets a line qualify by its item alone, with a score of 0. Equal scores leave
  // the one met first.
  int best = 0, most = -1;
  for (const auto& [line, part] : left) {
    if (!back.item || occ_value(sold, nv::value::item, line) != back.item) continue;
    const int fits = likely(line, part);
    if (fits <= most) continue;
    most = fits;
    best = line;
  }
  // The rest may fall below zero, and sold_by_others reads that as goods beyond what was sold. A
  // result of 0 means that no line has the item, and then nothing is taken.
  if (best) left[best].quantity -= back.quantity;
  return best;
}

std::vector<int> credited_parts::lines_back(const nv_block& m, const record_buffer* record,
                                            const std::function<mlDMA(int line)>& department) {
  const stored_sale memo(record, false);
  // Place 0 stays unused, so memo line n is found at index n. A value of 0 there means that no
  // invoice line was found for it.
  std::vector<int> found(memo.lines() + 1);
  for (int line = 1; line <= memo.lines(); ++line) {
    const auto in_memo = [&](int field) { return occ_value(record, field, line); };
    found[line] = take(m, {.item = in_memo(nv::value::item),
                           .serial = in_memo(nv::value::serial),
                           .lot = in_memo(nv::value::lot),
                           .quantity = memo.quantity(line),
                           .price = price_on_screen(m, memo.price(line)),
                           .department = department(line),
                           .grower = text_in(record, nv::text::column_0, line)});
  }
  return found;
}

mlDMA credited_parts::department_of_line(int line) const {
  // Without an account the posting of sales comes first, and its first centre is the department.
  // It is 0 if nothing was posted for the item.
  const composite_account* sales = posted_for(occ_value(sold, nv::value::item, line), 0, line);
  return sales ? sales->centres[0] : 0;
}

// The posting of the line itself goes before one of the same item on another line. An account of 0
// fits them all. The pointer leads into `posted` and holds as long as that list is unchanged.
const composite_account* credited_parts::posted_for(mlDMA item, mlDMA account, int line) const {
  const composite_account* found = nullptr;
  for (const posting& p : posted) {
    if (p.item != item || (account && p.to.account != account)) continue;
    if (p.line == line) return &p.to;
    if (!found) found = &p.to;
  }
  return found;
}

const composite_account* credited_parts::sold_for(mlDMA item, mlDMA account, int line) const {
  const composite_account* sold = posted_for(item, account, line);
  // If the item has no posting to that account, one to another account will do. Without an item
  // there is no second try.
  return sold || !item ? sold : posted_for(item, 0, line);
}

mlDMA credited_parts::job_of(mlDMA item, int line) const {
  // A line without an item, or with one that was not posted, falls back on the job common to the
  // invoice.
  const composite_account* sales = item ? posted_for(item, 0, line) : nullptr;
  return sales ? sales->job : job_of_all;
}

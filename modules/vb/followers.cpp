#include "followers.h"

#include <cstring>
#include <map>
#include <set>

#include "costs.h"
#include "get/taken_goods.h"
#include "modules/document/movers.h"
#include "modules/document/settling.h"
#include "modules/document/told_costs.h"
#include "receiving.h"
#include "tables/inventory.h"
#include "tables/nv.h"
#include "tables/tj.h"

namespace {

// An item whose cost the bill tells otherwise.
struct told_item {
  record_ptr before, now;
  bool is_sold_at_standard;

  bool has_changed_at(amount arrival) const {
    return cost_at(before.get(), arrival) != cost_at(now.get(), arrival);
  }
  // With a kit it goes as its own record says, whatever the company's rule.
  bool goes_at_standard(bool in_kit) const {
    return is_sold_at_standard &&
           (!in_kit || fixed_int(now.get(), inventory::fixed::flags) & stock_rule::standard_removals);
  }
};
using told_items = std::map<mlDMA, told_item>;

// Where bills and sales keep what both have.
struct document_fields {
  table_slot table;
  int item, taken, arrived, settled, centres;
};
constexpr document_fields of_bills{
    T_VB, vb::value::item, vb::text::taken, vb::text::arrived, vb::text::settled, vb::value::centres},
    of_sales{T_INVOICE,         nv::value::item,   nv::text::taken,
             nv::text::arrived, nv::text::settled, nv::value::centres};

// A document that came later. Its postings stay, but for their amounts: what else has changed stands behind
// them in the journal record.
struct later_document {
  later_document(const document_block&, const document_fields&, mlDMA address);
  composite_account posted_to(int posting) const;
  void add_to_posted(int posting, amount debit);
  void put_taken(int line, const composite_account& stock, const std::string& now);
  bool write();

  const document_fields& at;
  filing stored;
  amount arrival;
  journal_entry entry = {};
  std::set<mlDMA> moved = {};
};

later_document::later_document(const document_block& b, const document_fields& fields, mlDMA address)
    : at(fields),
      stored{.notes = b,
             .address = address,
             .old_record = read_of(b.database, at.table, address),
             .journal = lock_of(b.database, T_TJ, occ_value(stored.old_record.get(), journal_links, 1)),
             .record = lock_of(b.database, at.table, address)},
      arrival(number_in(stored.record.get(), at.arrived)) {
  for (int n = 1; n < entry.usual.parts; ++n) entry.usual[n] = occ_value(stored.record.get(), at.centres, n);
  if (!entry.usual.centres[0]) entry.usual.centres[0] = get_global_record()->default_centre;
}

composite_account later_document::posted_to(int posting) const {
  composite_account a;
  trnaccount(stored.journal.get(), posting, &a, nullptr, 0);
  return a;
}

void later_document::add_to_posted(int posting, amount debit) {
  record_buffer* const journal = stored.journal.get();
  put_number_in(journal, tj::text::amount, posting, number_in(journal, tj::text::amount, posting) + debit);
}

// A kit's components may lie in other accounts than it is posted to.
void later_document::put_taken(int line, const composite_account& stock, const std::string& now) {
  const mlDMA item = occ_value(stored.record.get(), at.item, line);
  const std::string before = text_in(stored.record.get(), at.taken, line);
  journal_entry former;
  post_components(stored, former, before, item, stock);
  for (posting_line& posting : former.lines) posting.amount = -posting.amount;
  std::ranges::copy(former.lines, std::back_inserter(entry.lines));
  post_components(stored, entry, now, item, stock);
  occ_put_text2(stored.record.get(), at.taken, line, now.c_str());
}

bool later_document::write() {
  record_buffer* const journal = stored.journal.get();
  settle_stored(stored.notes, stored.record.get(), at.settled, day_in(journal, tj::fixed::date), moved,
                entry);
  int posting = occ_count(journal, tj::text::amount);
  for (const posting_line& line : entry.lines) {
    const composite_account a{
        line.account, {line.part[0], line.part[1], line.part[2], line.part[3]}, line.job};
    put_number_in(journal, tj::text::amount, ++posting, line.amount);
    for (int n = 0; n < a.parts; ++n) occ_put_value(journal, tj::value::account + n, posting, a[n]);
  }
  return tj_write(stored.notes.database, journal) && rcwrtd(stored.notes.database, stored.record);
}

// Kits ------------------------------------------------------------------------------------------------------

using pieces = std::map<mlDMA, amount>;

void add_pieces(int db, mlDMA item, amount count, pieces& all, int depth = 0) {
  constexpr int deepest = 20;  // one that holds itself would never end
  const record_ptr r = read_of(db, T_ITEM, item);
  if (!r || depth > deepest) return;
  if (!has_flag(r, inventory::flags::no_stock)) {
    all[item] += count;
    return;
  }
  for (int n = 1; const mlDMA part = occ_value(r.get(), inventory::value::components, n); ++n)
    add_pieces(
        db, part,
        scaled_product(number_in(r.get(), inventory::text::component_quantity, n), count, quantity_one), all,
        depth + 1);
}

// Somebody may have changed what the kit consists of: what lies in stock stays then.
bool has_come_as_it_is_now(const receipt& bill, int line, const get::removal& parts) {
  pieces came, now;
  for (const get::taken_goods& goods : parts)
    for (const get::stock_entry& part : goods.parts) came[goods.item] -= part.quantity;
  const amount count = scaled_product(bill.quantity(line),
                                      pack_of(text_in(bill.invoice, vb::text::came_as, line)), quantity_one);
  add_pieces(bill.invoice->database, occ_value(bill.invoice, vb::value::item, line), count, now);
  return came == now;
}

std::vector<int> kits_to_share(const receipt& bill, amount arrival, const told_items& told) {
  std::vector<int> lines;
  for (int line = 1; line <= bill.lines(); ++line) {
    const get::removal parts = get::removal_in(text_in(bill.invoice, vb::text::taken, line));
    const bool follows = std::ranges::any_of(parts, [&](const get::taken_goods& goods) {
      const auto own = told.find(goods.item);
      return goods.came_in() && own != told.end() && own->second.has_changed_at(arrival - 1);
    });
    if (follows && has_come_as_it_is_now(bill, line, parts)) lines.push_back(line);
  }
  return lines;
}

// The kits are taken back and come again, as when their bill is corrected. What they cost themselves says
// nothing new.
bool share_kits_anew(later_document& later, const told_items& told) {
  const vb_block& m = bill_of(later.stored.notes);
  const receipt bill(later.stored.old_record.get());
  const std::vector<int> lines = kits_to_share(bill, later.arrival, told);
  if (lines.empty()) return true;
  const column cents = posted_cents(later.stored), came_as(bill.invoice, vb::text::came_as);
  const auto move = [&](int line, int direction, std::string& taken) {
    for (const get::taken_goods& goods : get::removal_in(text_in(bill.invoice, vb::text::taken, line)))
      later.moved.insert(goods.item);
    bill.move(m, line, direction, bill.prices.number(line), cents.number(line), later.stored.address, taken,
              came_as[line]);
  };
  for (const int line : lines) {
    std::string taken = text_in(bill.invoice, vb::text::taken, line);
    move(line, -1, taken);
  }
  for (const int line : lines) {
    const mlDMA kit = occ_value(bill.invoice, vb::value::item, line);
    const amount known = fixed_int(read_of(m.database, T_ITEM, kit).get(), inventory::fixed::standard_cost);
    std::string taken = shares_of_kit(later.stored, bill, line, later.arrival);
    move(line, 1, taken);
    change_told_costs(m, kit, &known, [](told_costs&) {});
    const auto posting = static_cast<int>(number_in(bill.invoice, vb::text::line_posting, line));
    later.put_taken(line, later.posted_to(posting), taken);
  }
  return later.write();
}

// Sales at standard cost ------------------------------------------------------------------------------------

// What goods have cost that were sold at the standard of that time; a typed cost stays.
amount cost_by_now(const told_item& item, amount arrival, amount quantity, amount cents) {
  constexpr amount per_cent = quantity_one * quantity_one / money_one;
  const auto at_standard = [&](const record_ptr& told) {
    return scaled_product(quantity, cost_at(told.get(), arrival), per_cent);
  };
  return cents == at_standard(item.before) ? at_standard(item.now) : cents;
}

// What a line has sold. Of a single item that came back it tells only where that lies.
get::removal sold_on(const later_document& sale, int line, amount cost) {
  const record_buffer* const r = sale.stored.old_record.get();
  const std::string taken = text_in(r, nv::text::taken, line);
  if (!get::entry_in(taken)) return get::removal_in(taken);
  const std::string shipped = text_in(r, nv::text::shipped, line),
                    ordered = text_in(r, nv::text::ordered, line);
  const amount quantity = shipped.empty() && ordered.empty()
                              ? quantity_one
                              : quantity_of((shipped.empty() ? ordered : shipped).c_str());
  return {{occ_value(r, nv::value::item, line), cost, {{.quantity = -std::abs(quantity)}}}};
}

// Gives what the goods of a line have cost more. `sold_as`: its item, be it their kit.
amount renew_costs(later_document& sale, mlDMA sold_as, get::removal& sold, const told_items& told) {
  amount more = 0;
  for (get::taken_goods& goods : sold) {
    const auto own = told.find(goods.item);
    if (own == told.end() || !own->second.goes_at_standard(goods.item != sold_as)) continue;
    amount quantity = 0;
    for (const get::stock_entry& part : goods.parts) quantity += part.quantity;
    const amount cost = cost_by_now(own->second, sale.arrival, quantity, goods.cents),
                 difference = cost - goods.cents;
    if (!difference) continue;
    change_worth_of(sale.stored.notes.database, goods.item, -difference);
    sale.moved.insert(goods.item);
    goods.cents = cost;
    more += difference;
  }
  return more;
}

bool sell_anew(later_document& sale, const told_items& told) {
  const record_buffer* const r = sale.stored.old_record.get();
  for (int line = occ_count_values(r, nv::value::item); line; --line) {
    const auto cost_posting = static_cast<int>(number_in(r, nv::text::cost_posting, line)),
               stock_posting = static_cast<int>(number_in(r, nv::text::stock_posting, line));
    if (!cost_posting || !stock_posting) continue;
    const amount posted = number_in(sale.stored.journal.get(), tj::text::amount, cost_posting);
    get::removal sold = sold_on(sale, line, posted);
    const amount more = renew_costs(sale, occ_value(r, nv::value::item, line), sold, told);
    if (!more) continue;
    sale.add_to_posted(cost_posting, more);
    sale.add_to_posted(stock_posting, -more);
    const bool came_back = get::entry_in(text_in(r, nv::text::taken, line));
    if (!came_back) sale.put_taken(line, sale.posted_to(stock_posting), get::text_of(sold));
  }
  return sale.moved.empty() || sale.write();
}

// Which documents -------------------------------------------------------------------------------------------

struct found_document {
  const document_fields* at;
  mlDMA address;
  amount arrival;
};

// By its lines, or as a component of their kits.
bool moves_any(const record_buffer* document, const document_fields& at, const told_items& told) {
  const char* const taken = occ_text(document, at.taken, 0);
  return std::ranges::any_of(told, [&](const auto& of) {
    return occ_locate_value(document, at.item, of.first) ||
           std::strstr(taken, std::to_string(of.first).c_str());
  });
}

// The first one first.
std::vector<found_document> later_documents(const filing& f, const told_items& told) {
  const bool at_standard =
      !bill_of(f.notes).spreads_by_centre &&  // whose departments have got their shares of the cost
      std::ranges::any_of(told, [](const auto& of) { return of.second.is_sold_at_standard; });
  const amount own = number_in(f.old_record.get(), vb::text::arrived);
  std::vector<found_document> all;
  std::uint16_t open_day = 0;
  for_movers_back(f.notes.database, at_standard ? 0 : tj::kind::purchase_invoice, 0, UINT16_MAX,
                  [&](std::uint16_t day, const record_buffer* document) {
                    if (day != open_day && day_of_correction(day) != day) return false;
                    open_day = day;
                    for (const document_fields* at : {&of_bills, &of_sales}) {
                      if (!belongs_to(document, at->table)) continue;
                      const amount arrival = number_in(document, at->arrived);
                      if (arrival > own && moves_any(document, *at, told))
                        all.push_back({at, head_of(document)->address, arrival});
                    }
                    return true;
                  });
  std::ranges::sort(all, {}, &found_document::arrival);
  return all;
}

}

cost_followers::cost_followers(const filing& of) : f(of) {
  if (!f.refiling()) return;
  std::set<mlDMA> seen{0};
  for (const record_buffer* version : {f.old_record.get(), f.record.get()})
    for (int line = occ_count_values(version, vb::value::item); line; --line) {
      const mlDMA address = occ_value(version, vb::value::item, line);
      if (!seen.insert(address).second) continue;
      record_ptr item = read_of(f.notes.database, T_ITEM, address);
      const bool has_followers =
          fixed_int(item.get(), inventory::fixed::component_cost) || is_sold_at_standard(f.notes, item.get());
      if (item && has_followers) items.push_back(std::move(item));
    }
}

bool cost_followers::follow() {
  const int db = f.notes.database;
  told_items told;
  for (record_ptr& before : items) {
    const mlDMA address = head_of(before.get())->address;
    record_ptr now = read_of(db, T_ITEM, address);
    if (!now || tell_the_same(before.get(), now.get())) continue;
    const bool at_standard = is_sold_at_standard(f.notes, now.get());
    told.emplace(address, told_item{std::move(before), std::move(now), at_standard});
  }
  if (told.empty()) return true;
  return std::ranges::all_of(later_documents(f, told), [&](const found_document& found) {
    if (TestLock(db, found.address, 0, nullptr, 0, nullptr)) return true;
    later_document later(f.notes, *found.at, found.address);
    return found.at == &of_bills ? share_kits_anew(later, told) : sell_anew(later, told);
  });
}

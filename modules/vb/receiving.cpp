// Goods come into the stock, and go out again when their invoice is undone: with the cents that it has posted
// for them, neither more nor less.
//
// What is paid where nothing has come, a share of the freight for instance, is a cost of sales.
#include "receiving.h"

#include <array>
#include <map>
#include <set>

#include "alerts/alerts.h"
#include "costs.h"
#include "get/taken_goods.h"
#include "modules/document/arrival.h"
#include "modules/document/finding.h"
#include "modules/document/settling.h"
#include "modules/following/followers.h"
#include "rightskit/rightskit.h"
#include "serials.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/tj.h"

column posted_cents(const filing& f) {
  const column postings(f.old_record.get(), vb::text::line_posting),
      posted(f.journal.get(), tj::text::amount);
  column cents;
  for (int line = 1; line <= postings.lines(); ++line)
    if (const auto n = static_cast<int>(postings.number(line))) cents.put(line, posted[n]);
  return cents;
}

namespace {

// Whether the lines above a kit tell another cost of one of its components than they did.
bool are_parts_told_otherwise(const filing& f, const receipt& before, const receipt& now, int line) {
  return std::ranges::any_of(
      get::removal_in(text_in(before.invoice, vb::text::taken, line)), [&](const get::taken_goods& c) {
        return c.came_in() && told_above(f, before, c.item, line) != told_above(f, now, c.item, line);
      });
}
}

// Of a kit, its components, too.
static std::vector<mlDMA> items_on(const record_buffer* version, int line) {
  const mlDMA item = occ_value(version, vb::value::item, line);
  std::vector<mlDMA> all = goods_of_kit(version->database, item);
  for (const get::taken_goods& came : get::removal_in(text_in(version, vb::text::taken, line)))
    if (!std::ranges::count(all, came.item)) all.push_back(came.item);
  if (!std::ranges::count(all, item)) all.push_back(item);
  std::erase(all, 0);
  return all;
}

using placed_goods = std::array<mlDMA, 4>;  // an item, and the marks with which it came

static void add_goods(std::map<placed_goods, amount>& all, const record_buffer* version, int direction,
                      const std::vector<bool>& staying) {
  const receipt goods(version);
  for (int line = goods.lines(); line; --line) {
    if (line < std::ssize(staying) && staying[line]) continue;
    const auto value = [&](int field) { return occ_value(version, field, line); };
    for (const mlDMA part : items_on(version, line))
      all[{part, value(vb::value::serial), value(vb::value::lot), value(vb::value::location)}] +=
          direction * goods.quantity(line);
  }
}

// Later sales have others when it was only the lot or the place that was wrong, too.
static std::map<mlDMA, amount> by_item(const std::map<placed_goods, amount>& changing) {
  std::map<mlDMA, amount> all;
  for (const auto& [goods, more] : changing) all[goods[0]] += std::abs(more);
  return all;
}

std::map<mlDMA, amount> changing_goods(const filing& f, const std::vector<bool>& staying) {
  std::map<placed_goods, amount> all;
  if (stored_version_stands(f)) add_goods(all, f.old_record.get(), -1, staying);
  add_goods(all, f.record.get(), 1, staying);
  return by_item(all);
}

std::map<mlDMA, amount> leaving_goods(const filing& f) {
  std::map<placed_goods, amount> all;
  if (stored_version_stands(f)) add_goods(all, f.old_record.get(), -1, {});
  return by_item(all);
}

namespace {

// Lines that a refiling leaves as they were keep their goods: handed back and received anew, those might have
// been sold meanwhile from stock of another cost. But where another line of the same goods is put right, all
// make up anew for what was sold before they came, the first line first.
std::vector<bool> staying_lines(const filing& f, const receipt& now, const column& amounts) {
  std::vector<bool> staying(now.lines() + 1);
  if (!stored_version_stands(f)) return staying;
  const receipt before(f.old_record.get());
  const column posted = posted_cents(f);
  for (int line = 1; line < std::ssize(staying); ++line) {
    const auto same = [&](int value) {
      return occ_value(before.invoice, value, line) == occ_value(now.invoice, value, line);
    };
    staying[line] =
        before.quantity(line) == now.quantity(line) && before.missing(line) == now.missing(line) &&
        posted.number(line) == amounts.number(line) && same(vb::value::item) && same(vb::value::serial) &&
        same(vb::value::lot) && same(vb::value::location) && !are_parts_told_otherwise(f, before, now, line);
  }
  std::vector<std::vector<mlDMA>> items(staying.size());
  std::set<mlDMA> moving;
  const auto move = [&](int line) {
    staying[line] = false;
    moving.insert(items[line].begin(), items[line].end());
  };
  for (int line = 1; line < std::ssize(staying); ++line) {
    items[line] = items_on(now.invoice, line);
    if (staying[line]) continue;
    std::ranges::copy(items_on(before.invoice, line), std::back_inserter(items[line]));
    move(line);
  }
  for (std::size_t count = 0; count != moving.size();) {
    count = moving.size();
    for (int line = 1; line < std::ssize(staying); ++line)
      if (staying[line] &&
          std::ranges::any_of(items[line], [&](mlDMA item) { return moving.contains(item); }))
        move(line);
  }
  return staying;
}

bool lies_in_stock(const vb_block& m, const record_ptr& item, const composite_account& a) {
  const mlDMA own = account_of_item(item.get(), inventory::accounts::inventory).account;
  return a.account == (own ? own : m.inventory_account.account);
}

// Lines -----------------------------------------------------------------------------------------------------

// What the invoice keeps of a line to take it back by.
struct received_line {
  received_line() = default;
  received_line(const record_buffer* invoice, int line)
      : taken(text_in(invoice, vb::text::taken, line)),
        came_as(text_in(invoice, vb::text::came_as, line)),
        cheaper(number_in(invoice, vb::text::sold_cheaper, line)) {}
  std::string taken, came_as;
  amount cheaper = 0;
};

// A kit that is un-voided shares its cost as it did.
std::string place_of_goods(const filing& f, const receipt& now, int line, int before,
                           const std::string& came_as, amount arrival, const column& handed_back) {
  if (!arrival) return get::place_of(handed_back[before]);
  std::string shares;
  if (came_as_kit(came_as) && stored_version_stands(f))
    shares = shares_of_kit(f, occ_value(now.invoice, vb::value::item, line), line, arrival, &now);
  else if (came_as_kit(came_as) && before)
    shares = text_in(f.old_record.get(), vb::text::taken, before);
  return shares.empty() ? place_in_stock(arrival, line) : shares;
}

// Its item may have got another pack size since the bill was filed first, which says nothing of those goods.
received_line receive_line(const filing& f, const receipt& now, int line, amount cents,
                           const composite_account& account, item_costs& known, amount arrival,
                           const column& handed_back) {
  received_line l;
  const mlDMA address = occ_value(now.invoice, vb::value::item, line);
  const record_ptr item = read_of(f.notes.database, T_ITEM, address);
  if (!item) return l;
  const int before = stored_line(f, address, line);
  if (before) l.came_as = text_in(f.old_record.get(), vb::text::came_as, before);
  const std::string as_then = l.came_as;
  if (l.came_as.empty()) l.came_as = comes_as(item);
  const amount quantity = now.quantity(line);
  if (quantity > 0) l.taken = place_of_goods(f, now, line, before, l.came_as, arrival, handed_back);
  if (!quantity && lies_in_stock(bill_of(f.notes), item, account)) l.cheaper = -cents;
  if (quantity > 0) known.try_emplace(address, fixed_int(item.get(), inventory::fixed::standard_cost));
  now.move(bill_of(f.notes), line, 1, now.prices.number(line), cents, f.address, l.taken, as_then);
  return l;
}

// New serial numbers ----------------------------------------------------------------------------------------

constexpr struct {
  const char* words;  // in the descriptions of the line and of the mark
  std::int64_t kind;
  int value;
} mark_kinds[] = {{"S/N:", inventoryaux::flags::serial, vb::value::serial},
                  {"Lot:", inventoryaux::flags::lot, vb::value::lot},
                  {"Loc:", inventoryaux::flags::location, vb::value::location}};

mlDMA new_mark(int db, const std::string& number, const std::string& words, mlDMA item, std::int64_t kind) {
  record_ptr r(rcalc(db, get::table_number(T_AUX)));
  occ_put_text(r.get(), inventoryaux::text::number, 1, number.c_str());
  occ_put_text(r.get(), inventoryaux::text::description, 1, (words + " " + number).c_str());
  occ_put_value(r.get(), inventoryaux::value::items, 1, item);
  const record_ptr sold_as = read_of(db, T_ITEM, item);
  const bool by_amount = kind & inventoryaux::flags::lot &&
                         fixed_int(sold_as.get(), inventory::fixed::kind) & inventory::kind::moved_by_amount;
  put_fixed_int(r.get(), inventoryaux::fixed::flags,
                by_amount ? kind | inventoryaux::flags::by_amount : kind);
  return rcwrtd(db, r);
}

// A serial number belongs to one item. Several items may lie in the same lot or location.
mlDMA mark_for(int db, const std::string& number, const char* words, mlDMA item, std::int64_t kind) {
  mlDMA shared = 0;
  for (key_run run(T_AUX, inventoryaux::index::number, number); const mlDMA at = run.next();) {
    const record_ptr r = read_of(db, T_AUX, at);
    if (!(fixed_int(r.get(), inventoryaux::fixed::flags) & kind) || !is_numbered(r.get(), number)) continue;
    if (occ_locate_value(r.get(), inventoryaux::value::items, item)) return at;
    if (!shared && !(kind & inventoryaux::flags::serial)) shared = at;
  }
  if (!shared) return new_mark(db, number, words, item, kind);
  record_ptr r = lock_of(db, T_AUX, shared);
  add_link(r.get(), inventoryaux::value::items, item);
  return rcwrtd(db, r);
}

bool may_add_marks() {
  const flag_scope quiet(current_pws(), flag::quiet);
  return user_has_module(area::serials) && user_has_right(area::inventory, right_to::serials, may::file);
}

}

bool name_new_marks(filing& f) {
  const vb_block& m = bill_of(f.notes);
  record_buffer* invoice = f.record.get();
  const column items(f.screen.get(), m.at.item), texts(invoice, vb::text::description);
  for (int line = 1; line <= items.lines(); ++line) {
    const mlDMA item = occ_value(invoice, vb::value::item, line);
    const std::string number = get::before(get::behind(items[line], '.'), '.'),
                      text = in_capitals(texts[line]);
    if (!item || number.empty()) continue;
    for (const auto& of : mark_kinds) {
      if (text.find(in_capitals(of.words)) == text.npos || occ_value(invoice, of.value, line)) continue;
      if (!may_add_marks()) continue;
      const mlDMA mark = mark_for(m.database, number, of.words, item, of.kind);
      if (!mark) return false;
      occ_put_value(invoice, of.value, line, mark);
    }
  }
  return true;
}

bool receive_goods(const filing& f, const column& amounts, journal_entry& e) {
  const vb_block& m = bill_of(f.notes);
  const receipt now(f.record.get());
  const std::vector<bool> staying = staying_lines(f, now, amounts);
  cost_followers followers(f, changing_goods(f, staying));
  const column handed_back = take_goods_back(f, staying);
  const amount arrival = arrival_of(f, vb::text::arrived);
  column taken, off_sales, came_as;
  item_costs known;
  for (int line = 1; line < std::ssize(staying); ++line) {
    followers.at_line(line);
    const composite_account account = e.completed(m.at.account.in(f.screen.get()).account(line));
    const received_line l = staying[line] ? received_line(f.old_record.get(), line)
                                          : receive_line(f, now, line, amounts.number(line), account, known,
                                                         arrival, handed_back);
    taken.put(line, l.taken);
    came_as.put(line, l.came_as);
    post_components(f, e, l.taken, occ_value(now.invoice, vb::value::item, line), account);
    if (!l.cheaper) continue;
    off_sales.put_number(line, l.cheaper);
    e.add(account, l.cheaper);
    e.add(e.completed({occ_value(f.record.get(), vb::value::job_cost_account, line)}), -l.cheaper);
  }
  taken.put_into(f.record.get(), vb::text::taken);
  came_as.put_into(f.record.get(), vb::text::came_as);
  off_sales.put_into(f.record.get(), vb::text::sold_cheaper);
  if (!settle_stock(f, e, tj::kind::purchase_invoice, vb::text::taken, vb::text::settled)) return false;
  tell_costs(f, known);
  return followers.follow();
}

column take_goods_back(const filing& f, const std::vector<bool>& staying) {
  column from;
  if (!stored_version_stands(f)) return from;
  const vb_block& m = bill_of(f.notes);
  const receipt before(f.old_record.get());
  const column cents = posted_cents(f);
  take_back_settled(f, vb::text::settled);
  for (int line = 1; line <= before.lines(); ++line) {
    if (line < std::ssize(staying) && staying[line]) continue;
    std::string taken = text_in(f.old_record.get(), vb::text::taken, line);
    before.move(m, line, -1, 0, cents.number(line), f.address, taken,
                text_in(f.old_record.get(), vb::text::came_as, line));
    from.put(line, taken);
  }
  return from;
}

// Goods come into the stock, and go out again when their invoice is undone: with the cents that it has posted
// for them, neither more nor less.
//
// What is paid where nothing has come, a share of the freight for instance, is a cost of sales.
#include "receiving.h"

#include <map>
#include <set>

#include "alerts/alerts.h"
#include "costs.h"
#include "get/taken_goods.h"
#include "modules/document/arrival.h"
#include "modules/document/finding.h"
#include "modules/document/settling.h"
#include "modules/following/as_then.h"
#include "modules/following/followers.h"
#include "modules/following/refiled_lines.h"
#include "rightskit/rightskit.h"
#include "serials.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/tj.h"

// What the stored version has posted for its lines, without what it has taken off the cost of sales.
static column posted_cents(const filing& f) {
  const column postings(f.old_record.get(), vb::text::line_posting),
      posted(f.journal.get(), tj::text::amount);
  column cents;
  // A line whose posting number is 0 has no posting, and gets no entry here.
  for (int line = 1; line <= postings.lines(); ++line)
    if (const auto n = static_cast<int>(postings.number(line))) cents.put(line, posted[n]);
  return cents;
}

// Of a kit, its components, too.
static std::set<mlDMA> goods_on(const record_buffer* version, int line) {
  const mlDMA item = occ_value(version, vb::value::item, line);
  std::set<mlDMA> all{item};
  // The parts come from two places: the item's record as it is now, and what this line took from
  // the stock when it was filed. They differ once a kit has got other parts, so both are gathered.
  add_pieces(version->database, item, all);
  for (const get::taken_goods& came : get::removal_in(text_in(version, vb::text::taken, line)))
    all.insert(came.item);
  // A line without an item has put a 0 in the set, which is no address of goods.
  all.erase(0);
  return all;
}

std::set<mlDMA> goods_of_stored(const filing& f) {
  std::set<mlDMA> all;
  for (int line = receipt(f.old_record.get()).lines(); line; --line)
    all.merge(goods_on(f.old_record.get(), line));
  return all;
}

namespace {

// Compares the stored version with the new one line by line, and leaves it to lines_that_move to
// settle which lines can stay, given the goods that each touches. Where there is no stored
// version, no line is unchanged and no goods are named.
refiled_lines lines_of_refiled(const filing& f, const receipt& now, const column& amounts) {
  // Lines count from 1, so place 0 is there but unused.
  std::vector<bool> unchanged(now.lines() + 1);
  if (!f.old_record) return {std::move(unchanged), {}};
  const receipt before(f.old_record.get());
  const column posted = posted_cents(f);
  std::vector<std::set<mlDMA>> goods(std::max(before.lines(), now.lines()) + 1);
  for (int line = 1; line < std::ssize(goods); ++line) {
    goods[line] = goods_on(before.invoice, line);
    if (line > now.lines()) continue;
    goods[line].merge(goods_on(now.invoice, line));
    const auto same = [&](int value) {
      return occ_value(before.invoice, value, line) == occ_value(now.invoice, value, line);
    };
    // All that a line's move depends on must be equal, its posted cents too: a changed share of
    // freight alone gives the goods another cost, though item and quantity are the same.
    unchanged[line] = stored_version_stands(f) && before.quantity(line) == now.quantity(line) &&
                      before.missing(line) == now.missing(line) &&
                      posted.number(line) == amounts.number(line) && same(vb::value::item) &&
                      same(vb::value::serial) && same(vb::value::lot) && same(vb::value::location);
  }
  return lines_that_move(std::move(unchanged), goods);
}

// The item's own inventory account goes before the general one of the block. Only the account
// itself is compared, not the other parts of the composite account.
bool lies_in_stock(const vb_block& m, const record_ptr& item, const composite_account& a) {
  const mlDMA own = account_of_item(item.get(), inventory::accounts::inventory).account;
  return a.account == (own ? own : m.inventory_account.account);
}

// Lines -----------------------------------------------------------------------------------------------------

// What the invoice keeps of a line to take it back by.
struct received_line {
  received_line() = default;
  // Reads a line back from a filed invoice. receive_goods uses it for lines that stay, so that the
  // new version keeps the same record of them.
  received_line(const record_buffer* invoice, int line)
      : taken(text_in(invoice, vb::text::taken, line)),
        came_as(text_in(invoice, vb::text::came_as, line)),
        cheaper(number_in(invoice, vb::text::sold_cheaper, line)) {}
  std::string taken, came_as;
  amount cheaper = 0;
};

// Its item may have got another pack size, or other parts, since the bill was filed first, which says nothing
// of those goods.
received_line receive_line(const filing& f, const receipt& now, int line, amount cents,
                           const composite_account& account, item_costs& known, amount arrival) {
  // Returned empty when the item can't be read: then nothing moves, and nothing is posted for the
  // line here.
  received_line l;
  const mlDMA address = occ_value(now.invoice, vb::value::item, line);
  const record_ptr item = read_of(f.notes.database, T_ITEM, address);
  if (!item) return l;
  const int before = stored_line(f, address, line);
  if (before) l.came_as = text_in(f.old_record.get(), vb::text::came_as, before);
  // Keeps the stored text before the next step may fill in today's, so that the move below can
  // tell a line that was filed before from one that is new, for which this is empty.
  const std::string as_then = l.came_as;
  if (l.came_as.empty()) l.came_as = comes_as(item);
  const amount quantity = now.quantity(line);
  if (quantity > 0) l.taken = place_in_stock(f, arrival, vb::text::taken, line);
  // Cents without goods can't stay in the stock account. With 5000 cents on a line of quantity 0,
  // this is -5000: receive_goods adds -5000 to the stock account and 5000 to the cost account.
  if (!quantity && lies_in_stock(bill_of(f.notes), item, account)) l.cheaper = -cents;
  // Taken from the record that was read before the move, and try_emplace keeps a cost that is
  // there already. So an item on two lines keeps the cost from before the first of them.
  if (quantity > 0) known.try_emplace(address, fixed_int(item.get(), inventory::fixed::standard_cost));
  // Has to live until the move below is done, which is why it has a name though nothing reads it.
  const set_of_then as_came(address, f.old_record.get(), line);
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

// Writes a new mark for one item and gives its address. Its description is the words and the
// number, like "S/N: A7".
mlDMA new_mark(int db, const std::string& number, const std::string& words, mlDMA item, std::int64_t kind) {
  record_ptr r(rcalc(db, get::table_number(T_AUX)));
  occ_put_text(r.get(), inventoryaux::text::number, 1, number.c_str());
  occ_put_text(r.get(), inventoryaux::text::description, 1, (words + " " + number).c_str());
  occ_put_value(r.get(), inventoryaux::value::items, 1, item);
  const record_ptr sold_as = read_of(db, T_ITEM, item);
  // Only a lot can get this extra flag, and only if its item is moved by amount. For serial
  // numbers and locations the item's kind has no say.
  const bool by_amount = kind & inventoryaux::flags::lot &&
                         fixed_int(sold_as.get(), inventory::fixed::kind) & inventory::kind::moved_by_amount;
  put_fixed_int(r.get(), inventoryaux::fixed::flags,
                by_amount ? kind | inventoryaux::flags::by_amount : kind);
  return rcwrtd(db, r);
}

// A serial number belongs to one item. Several items may lie in the same lot or location.
mlDMA mark_for(int db, const std::string& number, const char* words, mlDMA item, std::int64_t kind) {
  // The first mark of this number and kind that lacks the item. It is used only after the whole
  // run has shown none that has the item already.
  mlDMA shared = 0;
  for (key_run run(T_AUX, inventoryaux::index::number, number); const mlDMA at = run.next();) {
    const record_ptr r = read_of(db, T_AUX, at);
    if (!(fixed_int(r.get(), inventoryaux::fixed::flags) & kind) || !is_numbered(r.get(), number)) continue;
    if (occ_locate_value(r.get(), inventoryaux::value::items, item)) return at;
    // Not for serial numbers: if A7 is on file for one item, another item gets a mark A7 of its
    // own, while a lot A7 would get the second item added.
    if (!shared && !(kind & inventoryaux::flags::serial)) shared = at;
  }
  if (!shared) return new_mark(db, number, words, item, kind);
  // Read anew under a lock, since the record is changed and written back.
  record_ptr r = lock_of(db, T_AUX, shared);
  add_link(r.get(), inventoryaux::value::items, item);
  return rcwrtd(db, r);
}

bool may_add_marks() {
  const flag_scope quiet(current_pws(), flag::quiet);
  return user_has_module(area::serials) && user_has_right(area::inventory, right_to::serials, may::file);
}

}

// Files the numbers that were typed behind an item but have no mark yet, and links the lines to
// them. It gives false only when a mark couldn't be written.
bool name_new_marks(filing& f) {
  const vb_block& m = bill_of(f.notes);
  record_buffer* invoice = f.record.get();
  const column items(f.screen.get(), m.at.item), texts(invoice, vb::text::description);
  for (int line = 1; line <= items.lines(); ++line) {
    const mlDMA item = occ_value(invoice, vb::value::item, line);
    // The number stands behind the dot of the item's text, so "PUMP.A7" gives "A7". It is taken
    // from the screen, the words that tell its kind from the description in the record.
    const std::string number = get::before(get::behind(items[line], '.'), '.'),
                      text = in_capitals(texts[line]);
    if (!item || number.empty()) continue;
    for (const auto& of : mark_kinds) {
      // A kind that the description doesn't name is passed over, and so is one whose link is set
      // already.
      if (text.find(in_capitals(of.words)) == text.npos || occ_value(invoice, of.value, line)) continue;
      // Without the right to file marks the line just goes without its link, and the invoice is
      // filed all the same.
      if (!may_add_marks()) continue;
      const mlDMA mark = mark_for(m.database, number, of.words, item, of.kind);
      if (!mark) return false;
      occ_put_value(invoice, of.value, line, mark);
    }
  }
  return true;
}

// Takes back the stored lines that don't stay, then brings in the new ones and adds what they need
// to the journal entry. The order matters: what stays must be known before anything is taken back,
// and the texts must be in the record before settle_stock is told to work with them.
bool receive_goods(const filing& f, const column& amounts, journal_entry& e) {
  const vb_block& m = bill_of(f.notes);
  const receipt now(f.record.get());
  const refiled_lines lines = lines_of_refiled(f, now, amounts);
  cost_followers followers(f, lines.goods);
  take_goods_back(f, lines.staying);
  followers.start_anew();
  const amount arrival = arrival_of(f, vb::text::arrived);
  column taken, off_sales, came_as;
  item_costs known;
  {
    const costs_of_then as_then(f, lines.goods);
    // Copied, because as_then ends with this block while tell_costs needs the costs after it.
    // receive_line adds the items that are missing.
    known = as_then.today;
    for (int line = 1; line <= now.lines(); ++line) {
      followers.at_line(line);
      const composite_account account = e.completed(m.at.account.in(f.screen.get()).account(line));
      const received_line l = lines.stays(line)
                                  ? received_line(f.old_record.get(), line)
                                  : receive_line(f, now, line, amounts.number(line), account, known, arrival);
      taken.put(line, l.taken);
      came_as.put(line, l.came_as);
      // Done for lines that stay, too: their goods don't move, but the entry is made up anew and
      // needs their components.
      post_components(f, e, l.taken, occ_value(now.invoice, vb::value::item, line), account);
      if (!l.cheaper) continue;
      off_sales.put_number(line, l.cheaper);
      // Both sides get the same cents with opposite signs, so the sum of the entry doesn't change.
      e.add(account, l.cheaper);
      e.add(e.completed({occ_value(f.record.get(), vb::value::job_cost_account, line)}), -l.cheaper);
    }
  }
  taken.put_into(f.record.get(), vb::text::taken);
  came_as.put_into(f.record.get(), vb::text::came_as);
  off_sales.put_into(f.record.get(), vb::text::sold_cheaper);
  if (!settle_stock(f, e, tj::kind::purchase_invoice, vb::text::taken, vb::text::settled, lines.goods))
    return false;
  tell_costs(f, known);
  return followers.follow();
}

// Undoes the stored version except for the lines marked as staying. An empty vector takes back
// every line.
void take_goods_back(const filing& f, const std::vector<bool>& staying) {
  if (!stored_version_stands(f)) return;
  const vb_block& m = bill_of(f.notes);
  const receipt before(f.old_record.get());
  const column cents = posted_cents(f);
  take_back_settled(f, vb::text::settled);
  for (int line = 1; line <= before.lines(); ++line) {
    // Lines beyond the end of the vector, which the new version may no longer have, are taken
    // back.
    if (line < std::ssize(staying) && staying[line]) continue;
    std::string taken = text_in(f.old_record.get(), vb::text::taken, line);
    // The same move as in receive_line with -1 for 1, with the cents that were posted then and not
    // those now on the screen.
    before.move(m, line, -1, 0, cents.number(line), f.address, taken,
                text_in(f.old_record.get(), vb::text::came_as, line));
  }
}

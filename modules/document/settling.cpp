/*
 * Posts the cents that wait with an item, because its goods cost something else than was posted,
 * to cost and stock accounts, and keeps in a text field of the document what was settled, for
 * which day and on which accounts. When a document is filed again, take_back_settled first gives
 * the items back what its stored version had settled; settle_stock then works out the parts anew,
 * lets short sales and the last line have theirs, posts them and writes the text. settle_stored
 * does the like for a stored document whose lines cost less now, and posts just the difference.
 */
#include "settling.h"

#include <sstream>

#include "get/costing.h"
#include "get/taken_goods.h"
#include "lines.h"
#include "movers.h"
#include "records.h"
#include "seedstock/lot_entries.h"
#include "short_sales.h"
#include "stock_accounts.h"
#include "tables/defaults.h"
#include "tables/inventory.h"
#include "tables/tj.h"

// As a text: "item cents/for_goods@day=stock=cost", all but the first two only where they say anything. An
// account stands there with its centres and its job.
namespace {
struct settled_item {
  mlDMA item;
  amount cents;
  amount for_goods;  // what goods on hand should have borne of that, and couldn't
  std::uint16_t day;
  settling_accounts of_line = {};  // none: those of the item

  // The cost account alone decides, so accounts without one count as none, and the stock account
  // beside it is ignored.
  bool is_of_line() const { return of_line.cost.account; }
};
}
using settled_items = std::vector<settled_item>;

static composite_account account_in(std::istream& text) {
  composite_account a;
  // Skips the one sign in front of each part, '=' or '.', without looking which it is.
  for (int n = 0; n < a.parts; ++n) text.ignore() >> a[n];
  return a;
}

static void put_account(std::ostream& text, const composite_account& a) {
  for (int n = 0; n < a.parts; ++n) text << (n ? '.' : '=') << a[n];
}

// A document that was corrected in its own period doesn't tell a day: that is its date.
static settled_items settled_in(const record_buffer* document, int settled, std::uint16_t date = 0) {
  std::istringstream text(text_in(document, settled));
  settled_items all;
  // "812 150/30@45000" gives item 812, 150 cents, 30 for goods and day 45000. One variable serves
  // all entries, so what an entry leaves out has to be reset, or it would keep that of the one
  // before.
  for (settled_item of; text >> of.item >> of.cents; all.push_back(of)) {
    of.for_goods = 0;
    if (text.peek() == '/') text.ignore() >> of.for_goods;
    of.day = date;
    if (text.peek() == '@') text.ignore() >> of.day;
    of.of_line = {};
    // Braces evaluate from left to right, so the stock account is read first, as text_of writes
    // it.
    if (text.peek() == '=') of.of_line = {account_in(text), account_in(text)};
  }
  return all;
}

static std::string text_of(const settled_items& all, std::uint16_t date) {
  std::ostringstream text;
  for (const settled_item& of : all) {
    text << of.item << ' ' << of.cents;
    if (of.for_goods) text << '/' << of.for_goods;
    // The day is left out when it is `date`, so whoever reads the text must pass the same date to
    // settled_in, or take day 0 for it.
    if (of.day != date) text << '@' << of.day;
    if (of.is_of_line()) {
      put_account(text, of.of_line.stock);
      put_account(text, of.of_line.cost);
    }
    text << ' ';
  }
  return text.str();
}

static settled_items parts_for(mlDMA item, const settled_items& all) {
  settled_items parts;
  std::ranges::copy_if(all, std::back_inserter(parts), [&](auto& of) { return of.item == item; });
  return parts;
}

// One for each day and its accounts.
static void add_to(settled_items& all, const settled_item& more) {
  const auto same = std::ranges::find_if(all, [&](const settled_item& of) {
    return of.item == more.item && of.day == more.day && of.of_line == more.of_line;
  });
  // Opposite amounts cancel in the same entry and may leave it with 0 cents; the callers erase
  // such entries where they don't want them. A new entry may move the vector, so iterators into it
  // don't outlast this call.
  settled_item& own = same != all.end() ? *same : all.emplace_back(more.item, 0, 0, more.day, more.of_line);
  own.cents += more.cents;
  own.for_goods += more.for_goods;
}

// On all days.
static settled_item total_for(mlDMA item, const settled_items& all) {
  settled_item total{item, 0, 0, 0};
  for (const settled_item& of : parts_for(item, all)) {
    total.cents += of.cents;
    total.for_goods += of.for_goods;
  }
  return total;
}

amount settled_for(const record_buffer* document, int settled, mlDMA item) {
  return total_for(item, settled_in(document, settled)).cents;
}

static bool is_rest_of(amount cents, amount quantity) {
  // One cent, and one more for each full units_in_cent of the quantity: with three times that, up
  // to 4 cents count as a rest from rounding.
  return std::abs(cents) <= 1 + quantity / units_in_cent;
}

amount rest_settled_for(const record_buffer* document, int settled, mlDMA item, amount quantity) {
  amount rest = 0;
  // Read without a date, entries of the document's own day have day 0. Those of later corrections
  // don't count.
  for (const settled_item& of : parts_for(item, settled_in(document, settled))) rest += of.day ? 0 : of.cents;
  return is_rest_of(rest, quantity) ? rest : 0;
}

int last_to_take(const record_buffer* document, int taken, mlDMA item, amount& quantity) {
  const std::string name = std::to_string(item);
  const column lines(document, taken);
  for (int line = lines.lines(); line; --line) {
    // A cheap look before the text is taken apart. Item 12 is also found within 512, so the
    // comparison below decides.
    if (lines[line].find(name) == std::string::npos) continue;  // nearly always
    for (const get::taken_goods& goods : get::removal_in(lines[line])) {
      if (goods.item != item || goods.came_in()) continue;
      // `quantity` is set only when a line is found; with 0 as the result it keeps what the caller
      // had put there.
      quantity = 0;
      for (const get::stock_entry& part : goods.parts) quantity += part.quantity;
      return line;
    }
  }
  return 0;
}

// With the components of kits, and what the stored version has settled: that was just taken back.
static std::set<mlDMA> moved_items(const filing& f, int taken, int settled) {
  const int goods = f.notes.kind->lines.goods[0];
  std::set<mlDMA> items;
  // Both versions count, since an item that was taken off the document has cents to settle as
  // well.
  for (const record_buffer* version : {f.old_record.get(), f.record.get()}) {
    for (int line = occ_count_values(version, goods); line; --line)
      items.insert(occ_value(version, goods, line));
    // The goods taken name the components of a kit, which the lines themselves don't.
    for (int line = occ_count(version, taken); line; --line)
      for (const get::taken_goods& of : get::removal_in(text_in(version, taken, line))) items.insert(of.item);
  }
  for (const settled_item& of : settled_in(f.old_record.get(), settled)) items.insert(of.item);
  items.erase(0);
  return items;
}

static std::uint32_t costing_of(const document_block& b, const record_buffer* item) {
  // A rule holds if either the company or the item sets it.
  return costing_rule(b) | get::rules_of(item);
}

static bool averages(const document_block& b, const record_buffer* item) {
  return costing_of(b, item) & stock_rule::average_cost;
}

// A kit goes at what its components have cost.
bool sells_at_own_cost(const document_block& b, mlDMA address) {
  constexpr std::uint32_t others =
      stock_rule::standard_cost | stock_rule::standard_removals | stock_rule::markup;
  // An item that can't be read gives false, so nothing is charged to a line for it.
  const record_ptr item = read_of(b.database, T_ITEM, address);
  return item && !(costing_of(b, item.get()) & others) &&
         !(fixed_int(item.get(), inventory::fixed::kind) & inventory::kind::cost_is_percentage);
}

bool is_sold_at_standard(const document_block& b, const record_buffer* item) {
  const std::uint32_t rules = costing_of(b, item);
  // Average cost wins where both are set.
  return rules & (stock_rule::standard_cost | stock_rule::standard_removals) &&
         !(rules & stock_rule::average_cost);
}

// The cost of sales, or the account of variances.
std::optional<settling_accounts> accounts_to_settle(const document_block& b, const record_buffer* item,
                                                    const journal_entry& e) {
  const auto account = [&](int own, int companys) {
    // The item's own account goes before the company's; either is then completed from the entry.
    const composite_account a = account_of_item(item, own);
    return e.completed(a.account ? a : company_account(b, companys));
  };
  const composite_account cost = account(inventory::accounts::cost, defaults::accounts::cost_of_sales),
                          stock = account(inventory::accounts::inventory, defaults::accounts::inventory);
  // Without both accounts there is nothing to post to. The callers then drop the parts that would
  // go to the item's accounts, and those cents stay with the item.
  if (!cost.account || cost.account == no_cost_posting || !stock.account) return {};
  const composite_account of_variances =
      is_sold_at_standard(b, item) ? standard_cost_account(b.database) : composite_account{};
  return settling_accounts{stock, of_variances.account ? e.completed(of_variances) : cost};
}

// Those to which the sale was posted. But the goods leave their own account, which isn't that of a set, and
// variances have one of theirs.
static settling_accounts accounts_of_sale(const sale_share& sale, const settling_accounts& of_item, int db) {
  // A share that names no stock account has nothing of its own to tell.
  if (!sale.stock.account) return of_item;
  // Centres and job come from the sale; just the account numbers are replaced below.
  settling_accounts own{sale.stock, sale.cost};
  own.stock.account = of_item.stock.account;
  if (!own.cost.account || of_item.cost.account == standard_cost_account(db).account)
    own.cost.account = of_item.cost.account;
  return own;
}

// What is left to the item's accounts on `day` may be the cost of goods that others had sold before the
// document has brought them. `on_their_days`: those of the sales, where they are later and still open.
// `corrected`: as for shares_of_short_sales.
static void give_to_short_sales(const record_buffer* document, const filing* corrected,
                                const record_buffer* item, const settling_accounts& of_item,
                                std::uint16_t day, bool on_their_days, settled_items& all) {
  const mlDMA address = head_of(item)->address;
  // Shares come out of the part that is still on the item's accounts. What already belongs to a
  // line isn't given away again.
  const auto rest = std::ranges::find_if(
      all, [&](const settled_item& of) { return of.item == address && of.day == day && !of.is_of_line(); });
  if (rest == all.end()) return;
  std::vector<sale_share> shares = shares_of_short_sales(document, item, corrected);
  // With 100 cents left and three shares of 33, `cut` is 1, which isn't above 3, so the last share
  // gets 34. A greater difference is no rounding, and stays with the item.
  amount cut = rest->cents;  // from the shares, which have whole cents
  for (const sale_share& sale : shares) cut -= sale.cents;
  if (!shares.empty() && std::abs(cut) <= std::ssize(shares)) shares.back().cents += cut;
  for (const sale_share& sale : shares) {
    settling_accounts own = accounts_of_sale(sale, of_item, item->database);
    // Accounts equal to the item's are stored as none, or add_to would keep two entries for the
    // same accounts.
    if (own == of_item) own = {};
    const std::uint16_t sold = on_their_days && sale.day > day ? day_of_correction(sale.day) : day;
    // What a share adds is taken off the rest in the next step, so the sum for the item stays the
    // same. If the sale has the item's accounts and the same day, the two cancel. `rest` may point
    // nowhere after the first add_to.
    add_to(all, {address, sale.cents, 0, sold, own});
    add_to(all, {address, -sale.cents, 0, day});
  }
  std::erase_if(all, [](const settled_item& of) { return !of.cents; });
}

// What the unit costs of the last goods couldn't tell is a cost of the line that took them.
static void give_to_last_line(const document_block& b, const record_buffer* document, mlDMA item,
                              const settling_accounts& of_item, std::uint16_t day,
                              const posted_accounts& account_at, settled_items& all) {
  const document_fields* const at = belongs_to(document, T_VB) ? nullptr : fields_of(document);
  amount quantity = 0;
  // 0 for tables that are left out, for documents without such fields, and when no line took the
  // item.
  const int line = at && !all.empty() ? last_to_take(document, at->taken, item, quantity) : 0;
  // Just a part as small as rounding leaves may go to the line; `quantity` is what that line took,
  // and sets the limit.
  const auto rest = std::ranges::find_if(all, [&](const settled_item& of) {
    return of.item == item && of.day == day && is_rest_of(of.cents, quantity);
  });
  if (!line || rest == all.end() || !sells_at_own_cost(b, item)) return;
  const settling_accounts own =
      accounts_of_sale(share_of_line(document, line, day, account_at), of_item, b.database);
  // The part is marked and not split, so its cents don't change.
  rest->of_line = own == of_item ? settling_accounts{} : own;
}

// A correction later than the document's date leaves on its day what was settled before; but what the
// document's own lines, or sales that were short, were given of that is posted anew.
static settled_items by_day(const record_buffer* item, const settled_items& before, std::uint16_t day,
                            std::uint16_t date) {
  const mlDMA address = head_of(item)->address;
  // All that the item has to settle, with what was settled before, since that has been given back
  // to it.
  amount cents = get::unsettled(item);
  settled_items all;
  // Say 100 on the item's accounts and 20 on a line's were settled before, and 130 are due now.
  // The 120 stay on their days, -20 goes to the line's accounts on `day`, and the sum is 100; so
  // 30 more go to the item on `day`, which makes 130. On the document's own date there is one part
  // with the full 130.
  if (day != date) {
    all = parts_for(address, before);
    for (const settled_item& of : parts_for(address, before))
      if (of.is_of_line()) add_to(all, {address, -of.cents, 0, day, of.of_line});
  }
  for (const settled_item& of : all) cents -= of.cents;
  add_to(all, {address, cents, 0, day});
  std::erase_if(all, [](const settled_item& of) { return !of.cents; });
  return all;
}

bool post_later(const filing& f, journal_entry& entry, std::uint16_t source, std::uint16_t day) {
  constexpr int first = 3;  // behind the document's own second posting
  const posting_head head{
      .name = 0, .kind = tj::flags::normal | tj::flags::second, .day = day, .source = source};
  const mlDMA journal = post_entry(f, entry, head, nullptr);
  // The links from place 3 on are these later entries. Place 2 stays free even if the document has
  // no second posting, so that a later entry isn't taken for it.
  if (journal)
    occ_put_value(f.record.get(), journal_links,
                  std::max(first, occ_count_values(f.record.get(), journal_links) + 1), journal);
  return journal;
}

static void post(journal_entry& e, const settled_item& of, const std::optional<settling_accounts>& of_item) {
  // `of_item` may be empty only if the part has accounts of its own, so parts without them must be
  // dropped before this when accounts_to_settle gave none.
  const settling_accounts& accounts = of.is_of_line() ? of.of_line : *of_item;
  // The same cents with opposite signs: the entry stays in balance.
  e.add(accounts.cost, of.cents);
  e.add(accounts.stock, -of.cents);
}

// A document that is filed again, and keeps the goods of an item, has settled what it had to: cents that wait
// with the item now aren't its own.
bool settle_stock(const filing& f, journal_entry& e, std::uint16_t source, int taken, int settled,
                  const std::set<mlDMA>& moved) {
  const document_block& b = f.notes;
  const std::uint16_t date = date_text_to_day(occ_text(f.screen.get(), b.common.date, 1)),
                      correction = f.refiling() ? day_of_correction(date) : date,
                      former_date = f.refiling() ? day_in(f.journal.get(), tj::fixed::date) : 0;
  // Entries without a day belong to the date that the document had then, which needn't be the
  // present one.
  const settled_items before = settled_in(f.old_record.get(), settled, former_date);
  const bool sells = f.refiling() && source == tj::kind::sales_invoice;
  // One entry for each day other than the document's date; those can't go into `e`, which is
  // posted on that date.
  std::map<std::uint16_t, journal_entry> later;
  settled_items all;
  for (const mlDMA address : moved_items(f, taken, settled)) {
    const record_ptr now = read_of(b.database, T_ITEM, address);
    if (!now || is_kind(now, inventory::kind::moved_by_amount)) continue;
    // The date has to be the same too, or the former parts would stay on days that no longer fit.
    const bool keeps_goods = date == former_date && !moved.contains(address),
               varies_by_itself = sells && is_sold_at_standard(b, now.get());
    // Variances of a sales invoice at standard cost go to its own date even when other corrections
    // go to a later day.
    const std::uint16_t day = varies_by_itself ? date : correction;
    settled_items parts = keeps_goods ? parts_for(address, before) : by_day(now.get(), before, day, date);
    if (parts.empty()) continue;
    const auto accounts = accounts_to_settle(b, now.get(), e);
    // Parts with a line's accounts can still be posted when the item has none.
    if (!accounts)
      std::erase_if(parts, [](const settled_item& of) { return !of.is_of_line(); });
    else if (!keeps_goods)
      give_to_short_sales(f.record.get(), nullptr, now.get(), *accounts, day, day == date, parts);
    // Postings count from 1 and e.lines from 0; posting 0 means that the line has none.
    if (accounts)
      give_to_last_line(
          b, f.record.get(), address, *accounts, day,
          [&](int posting) { return posting ? account_of(e.lines[posting - 1]) : composite_account{}; },
          parts);
    if (parts.empty()) continue;
    record_ptr item = lock_of(b.database, T_ITEM, address);
    if (!item) continue;
    // take_back_settled has added these very amounts to the item. Taking them off again leaves the
    // item's worth as it was, and cents from other documents go on waiting.
    if (keeps_goods) {
      for (const settled_item& of : parts) get::change_worth(item.get(), -of.cents, -of.for_goods);
    } else {
      // get::settle gives one figure for the whole item. It stands in the last part, and the
      // others must be 0, since total_for adds them up.
      for (settled_item& of : parts) of.for_goods = 0;
      parts.back().for_goods = get::settle(item.get());
    }
    for (const settled_item& of : parts) {
      // try_emplace makes the day's entry at its first part and gives the same one for the next.
      post(of.day == date ? e : later.try_emplace(of.day, e.usual).first->second, of, accounts);
      all.push_back(of);
    }
    rcwrtd(b.database, item);
  }
  // Written even when nothing was settled, or the text of the stored version might stay and be
  // taken back once more.
  occ_put_text(f.record.get(), settled, 0, text_of(all, date).c_str());
  // Stops at the first entry that can't be posted, and gives false.
  return std::ranges::all_of(later, [&](auto& of) { return post_later(f, of.second, source, of.first); });
}

void settle_stored(const document_block& b, record_buffer* document, int settled, std::uint16_t date,
                   const std::set<mlDMA>& items, const std::vector<kept_posting>& kept,
                   const filing& corrected, journal_entry& e) {
  const std::uint16_t day = day_of_correction(date);
  // The document's lines were posted earlier, so their accounts come from its journal and not from
  // `e`, which holds the correction.
  const auto account_at = [&](int posting) { return posted_account(journal_of(document).get(), posting); };
  settled_items all = settled_in(document, settled, date);
  for (const mlDMA address : items) {
    record_ptr item = lock_of(b.database, T_ITEM, address);
    if (!item) continue;
    const settled_item before = total_for(address, all);
    const settled_items posted = parts_for(address, all);
    // `due` starts as what should stand in all, and becomes the difference when `posted` is taken
    // off below. With 80 unsettled, 10 less on a kept line and 50 posted before, 80 - 10 - 50
    // leaves 20 to post.
    settled_items due{{address, get::unsettled(item.get()), 0, day}};  // for the item in all
    amount less = 0;
    for (const kept_posting& line : kept) {
      if (line.item != address) continue;
      less += line.less;
      // A line whose cost was lowered bears that on its own accounts, if it names any; otherwise
      // this joins the first entry.
      add_to(due, {address, -line.less, 0, day, line.of_line});
    }
    const auto is_nothing = [](const settled_item& of) { return !of.cents; };
    std::erase_if(due, is_nothing);
    if (posted.empty() && !less && due.empty()) continue;
    // For goods on average the same cents also come off what the goods should have borne.
    const amount less_for_goods = averages(b, item.get()) ? less : 0;
    const auto accounts = accounts_to_settle(b, item.get(), e);
    if (accounts) {
      // This must come before `posted` is taken off: the shares are parts of the whole amount, not
      // of the difference.
      give_to_short_sales(document, &corrected, item.get(), *accounts, day, false, due);
      give_to_last_line(b, document, address, *accounts, day, account_at, due);
    }
    // Former parts are reversed on their own accounts, but on `day`; their own entries stay in
    // `all` as they were posted.
    for (const settled_item& of : posted) add_to(due, {address, -of.cents, 0, day, of.of_line});
    std::erase_if(due,
                  [&](const settled_item& of) { return is_nothing(of) || (!accounts && !of.is_of_line()); });
    // With nothing to post, the item just gives up what it was given back and what the lines bear
    // less. Otherwise get::settle clears it, and the last part gets the change in for_goods alone,
    // as `all` still holds the former figure.
    if (due.empty())
      get::change_worth(item.get(), -less - before.cents, -less_for_goods - before.for_goods);
    else
      due.back().for_goods = get::settle(item.get()) - less_for_goods - before.for_goods;
    rcwrtd(b.database, item);
    for (const settled_item& of : due) {
      post(e, of, accounts);
      add_to(all, of);
    }
  }
  // An entry with 0 cents stays if it has for_goods, since that has to be given back when the
  // document is taken back.
  std::erase_if(all, [](const settled_item& of) { return !of.cents && !of.for_goods; });
  occ_put_text(document, settled, 0, text_of(all, date).c_str());
}

static void change_worth_of(int db, mlDMA address, amount cents, amount for_goods = 0) {
  record_ptr item = lock_of(db, T_ITEM, address);
  // An item that is gone has no worth to change, so the call does nothing.
  if (!item) return;
  get::change_worth(item.get(), cents, for_goods);
  rcwrtd(db, item);
}

mlDMA lose_besides(mlDMA item, std::string& taken, amount cents) {
  get::removal gone = get::removal_in(taken);
  if (gone.empty()) return item;
  // The cents join the last goods in the text, and the caller must charge the item that is
  // returned: in a kit that may be a component. Where nothing was taken, the text stays as it is.
  gone.back().cents += cents;
  taken = get::text_of(gone);
  return gone.back().item;
}

void beside_cost::sell_at(std::string& taken, amount posted) {
  const get::removal gone = get::removal_in(taken);
  // If the goods cost 40 and 50 and 100 was posted, 10 is left. The last goods become 60, so the
  // text adds up to what was posted, and `of_items` notes 10 for lose().
  for (const get::taken_goods& goods : gone) posted -= goods.cents;
  if (posted && !gone.empty()) of_items[lose_besides(gone.back().item, taken, posted)] += posted;
}

// Goods on average take in whatever comes back. So they are told now, and again before that, that this isn't
// theirs.
void beside_cost::lose(const document_block& b) const {
  for (const auto& [address, cents] : of_items) {
    const record_ptr item = read_of(b.database, T_ITEM, address);
    change_worth_of(b.database, address, -cents, averages(b, item.get()) ? -cents : 0);
  }
}

void take_back_settled(const filing& f, int settled) {
  // Has to run before settle_stock, which counts on the items having these cents again.
  for (const settled_item& of : settled_in(f.old_record.get(), settled))
    change_worth_of(f.notes.database, of.item, of.cents, of.for_goods);
}

void take_back_settled(int db, const record_buffer* document, int settled, const std::set<mlDMA>& of_items) {
  for (const settled_item& of : settled_in(document, settled))
    if (of_items.contains(of.item)) change_worth_of(db, of.item, of.cents, of.for_goods);
}

void post_components(const filing& f, journal_entry& e, const std::string& taken, mlDMA kit,
                     const composite_account& of_kit) {
  const get::removal all = get::removal_in(taken);
  if (!get::is_of_set(all, kit)) return;
  // If the line wasn't posted to a stock account, there is nothing on it to move to the
  // components' accounts.
  if (!is_account_of_stock(f.notes, read_of(f.notes.database, T_ITEM, kit), of_kit.account)) return;
  std::vector<std::pair<composite_account, amount>> others;
  for (const get::taken_goods& goods : all) {
    const record_ptr component = goods.item == kit ? nullptr : read_of(f.notes.database, T_ITEM, goods.item);
    if (!component || !goods.cents) continue;
    composite_account from = account_of_item(component.get(), inventory::accounts::inventory);
    if (!from.account) from = company_account(f.notes, defaults::accounts::inventory);
    // Compared by number before the centres are filled in; a component on the kit's own account
    // needs no transfer.
    if (!from.account || from.account == of_kit.account) continue;
    from = journal_entry{.usual = of_kit}.completed(from);
    // Components with the same completed account are added up, so each account gets one pair of
    // postings.
    const auto same = std::ranges::find(others, from, &std::pair<composite_account, amount>::first);
    (same != others.end() ? *same : others.emplace_back(from, 0)).second += goods.cents;
  }
  for (const auto& [from, cents] : others) {
    // If the kit took 100 off its account, and a component with another account cost 60, that one
    // bears 60 and the kit's gets 60 back, which leaves 40 there.
    e.add(from, -cents);
    e.add(of_kit, cents);
  }
}

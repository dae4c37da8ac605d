#include "settling.h"

#include <set>
#include <sstream>

#include "get/taken_goods.h"
#include "lines.h"
#include "records.h"
#include "seedstock/lot_entries.h"
#include "stock_accounts.h"
#include "tables/defaults.h"
#include "tables/inventory.h"

using settled_items = std::vector<std::pair<mlDMA, amount>>;  // with their cents

static settled_items settled_in(const record_buffer* document, int settled) {
  std::istringstream text(text_in(document, settled));
  settled_items all;
  for (settled_items::value_type of; text >> of.first >> of.second;) all.push_back(of);
  return all;
}

// With the components of kits, and what the stored version has settled: that was just taken back.
static std::set<mlDMA> moved_items(const filing& f, int taken, int settled) {
  const int goods = f.notes.kind->lines.goods[0];
  std::set<mlDMA> items;
  for (const record_buffer* version : {f.old_record.get(), f.record.get()}) {
    for (int line = occ_count_values(version, goods); line; --line)
      items.insert(occ_value(version, goods, line));
    for (int line = occ_count(version, taken); line; --line)
      for (const get::taken_goods& of : get::removal_in(text_in(version, taken, line))) items.insert(of.item);
  }
  for (const auto& [item, cents] : settled_in(f.old_record.get(), settled)) items.insert(item);
  items.erase(0);
  return items;
}

static bool is_sold_at_standard(const document_block& b, const record_buffer* item) {
  const std::uint32_t rules =
      costing_rule(b) | static_cast<std::uint32_t>(fixed_int(item, inventory::fixed::flags));
  return rules & (stock_rule::standard_cost | stock_rule::standard_removals) &&
         !(rules & stock_rule::average_cost);
}

void settle_stock(const filing& f, journal_entry& e, int taken, int settled) {
  const document_block& b = f.notes;
  const auto account = [&](const record_ptr& item, int own, int companys) {
    const composite_account a = account_of_item(item.get(), own);
    return e.completed(a.account ? a : company_account(b, companys));
  };
  std::ostringstream all;
  for (const mlDMA address : moved_items(f, taken, settled)) {
    const record_ptr now = read_of(b.database, T_ITEM, address);
    if (!now || is_kind(now, inventory::kind::moved_by_amount) || !get::unsettled(now.get())) continue;
    const composite_account cost = account(now, inventory::accounts::cost, defaults::accounts::cost_of_sales),
                            stock =
                                account(now, inventory::accounts::inventory, defaults::accounts::inventory);
    if (!cost.account || cost.account == no_cost_posting || !stock.account) continue;
    record_ptr item = lock_of(b.database, T_ITEM, address);
    if (!item) continue;
    const amount cents = get::unsettled(item.get());
    get::change_worth(item.get(), -cents);
    const composite_account of_variances =
        is_sold_at_standard(b, item.get()) ? standard_cost_account(b.database) : composite_account{};
    e.add(of_variances.account ? e.completed(of_variances) : cost, cents);
    e.add(stock, -cents);
    all << address << ' ' << cents << ' ';
    rcwrtd(b.database, item);
  }
  occ_put_text(f.record.get(), settled, 0, all.str().c_str());
}

void take_back_settled(const filing& f, int settled) {
  for (const auto& [address, cents] : settled_in(f.old_record.get(), settled))
    if (record_ptr item = lock_of(f.notes.database, T_ITEM, address)) {
      get::change_worth(item.get(), cents);
      rcwrtd(f.notes.database, item);
    }
}

void post_components(const filing& f, journal_entry& e, const std::string& taken, mlDMA kit,
                     const composite_account& of_kit) {
  if (!is_account_of_stock(f.notes, read_of(f.notes.database, T_ITEM, kit), of_kit.account)) return;
  std::vector<std::pair<composite_account, amount>> others;
  for (const get::taken_goods& goods : get::removal_in(taken)) {
    const record_ptr component = goods.item == kit ? nullptr : read_of(f.notes.database, T_ITEM, goods.item);
    if (!component || !goods.cents) continue;
    composite_account from = account_of_item(component.get(), inventory::accounts::inventory);
    if (!from.account) from = company_account(f.notes, defaults::accounts::inventory);
    if (!from.account || from.account == of_kit.account) continue;
    from = journal_entry{.usual = of_kit}.completed(from);
    const auto same = std::ranges::find(others, from, &std::pair<composite_account, amount>::first);
    (same != others.end() ? *same : others.emplace_back(from, 0)).second += goods.cents;
  }
  for (const auto& [from, cents] : others) {
    e.add(from, -cents);
    e.add(of_kit, cents);
  }
}

// Holds the counts of serial numbers and lots against the stock entries of their items, and what the stock is
// worth against the inventory accounts.
#include <map>
#include <set>
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "common.h"
#include "record/check.h"
#include "stock_entries.h"
#include "tables/defaults.h"
#include "tables/gl.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"

using namespace get;

namespace {

std::string quantity_text(amount quantity) {
  // Trailing zeros go, so that whole quantities show no decimals; money_text keeps them.
  char text[32];
  return num_text_trim_zeros(num_text_scale_down(int64_to_text(quantity, text, 31), quantity_decimals, 31));
}

std::string money_text(amount cents) {
  char text[32];
  return num_text_scale_down(int64_to_text(cents, text, 31), money_decimals, 31);
}

bool is_whole_column(const record_buffer* item, int field) {
  // Only the characters are looked at: an empty column passes, and so does a minus sign in the
  // middle of a number. \xFF has to be let through, as it may stand in a column beside the
  // numbers.
  const std::string_view column = occ_text(item, field, 0);
  return column.find_first_not_of("-0123456789\xFF") == std::string_view::npos;
}

// The order of calls matters: add_item must have seen every item before compare_mark reads `held`
// and `uncounted`, and before compare_with_accounts reads `worth` and `accounts`.
struct stock_survey {
  std::map<mlDMA, amount> held;  // by mark
  std::set<mlDMA> uncounted;     // items whose marks count something else than their entries
  std::vector<std::string> faults, remarks;
  amount worth = 0;
  std::set<mlDMA> accounts;  // that hold it

  void add_item(const record_buffer* item) {
    if (!is_whole_column(item, inventory::text::stock) || !is_whole_column(item, inventory::text::stock_cost))
      faults.push_back("Item " + text_in(item, inventory::text::number) +
                       " has a stock entry that is no number");
    // Such an item still adds to `worth` and `held` below; only the comparison of its marks is
    // left out.
    if (fixed_int(item, inventory::fixed::flags) & inventory::flags::no_stock ||
        fixed_int(item, inventory::fixed::kind) & inventory::kind::moved_by_amount)
      uncounted.insert(head_of(item)->address);
    worth += stock_value(item);
    if (const mlDMA own = occ_value(item, inventory::value::accounts, inventory::accounts::inventory))
      accounts.insert(own);
    for (const stock_entry& e : stock_of(item)) {
      // The full quantity goes to both marks, so sums in `held` can't be added up across marks.
      // Shortages count as negative: entries of 5 and -2 under one lot hold 3.
      held[e.of.serial] += e.quantity;
      held[e.of.lot] += e.quantity;
    }
  }

  // A location counts kits and labour too.
  void compare_mark(const record_buffer* mark) {
    using is = inventoryaux::flags;
    const std::int64_t kind = fixed_int(mark, inventoryaux::fixed::flags);
    // A mark that no entry names gets 0 here, so a lot that counts 4 without entries is reported
    // too.
    const amount count = mark_count(mark), entries = held[head_of(mark)->address];
    if (kind & (is::location | is::by_amount) || count == entries ||
        uncounted.contains(occ_value(mark, inventoryaux::value::items, 1)))
      return;
    remarks.push_back((kind & is::serial ? "Serial number " : "Lot ") +
                      text_in(mark, inventoryaux::text::number) + " counts " + quantity_text(count) +
                      ", the stock entries hold " + quantity_text(entries));
  }

  // No fault: the accounts also take what is posted by hand, and some ways of costing differ by intent.
  void compare_with_accounts(int db) {
    amount balance = 0;
    const record_ptr company(rcone(db, defaults::record));
    // The set keeps an account once, however many items share it, so its balance isn't added
    // twice.
    accounts.insert(occ_value(company.get(), defaults::value::accounts, defaults::accounts::inventory));
    // 0 stands for no account.
    accounts.erase(0);
    for (const mlDMA account : accounts)
      if (const record_ptr r{rcred(db, account)}) balance += fixed_int(r.get(), gl::fixed::balance);
    // The difference is negative when the accounts hold more: a worth of 1000 cents against 1200
    // gives -200.
    if (balance != worth && !accounts.empty())
      remarks.push_back("The stock is worth " + money_text(worth) + ", the inventory accounts hold " +
                        money_text(balance) + ": " + money_text(worth - balance) + " apart");
  }
};

}

int check_stock(int db, const std::function<void(const char*)>& tell) {
  if (seed_mode() || !has_table(db, inventory::table)) return 0;
  stock_survey survey;
  const bool read = look_undisturbed(db, [&] {
    for_each_record(db, inventory::table, [&](const record_buffer* r) { survey.add_item(r); });
    for_each_record(db, inventoryaux::table, [&](const record_buffer* r) { survey.compare_mark(r); });
    survey.compare_with_accounts(db);
  });
  if (!read) survey.faults.push_back("The stock can't be checked.");
  // Faults are told first. Remarks are told as well but don't count in the result, so 0 can come
  // with lines told.
  for (const auto* told : {&survey.faults, &survey.remarks})
    for (const std::string& line : *told) tell(line.c_str());
  return static_cast<int>(survey.faults.size());
}

// The screen PURGE: closed orders, and contracts that their customers have done with, are deleted. What they
// have moved stays: invoices and purchases are never purged.
#include <set>
#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "batchrun/batchrun.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "keyin/keyin.h"
#include "modules/document/finding.h"
#include "rightskit/rightskit.h"
#include "storing.h"
#include "tables/ee.h"
#include "tables/sales_contract.h"
#include "tables/seed_invoice.h"

using text = seed_order::text;
using value = seed_order::value;

// A line that names a record that is about to go, and what it keeps about it, in the columns beside.
static bool forget_in(record_buffer* document, int links, mlDMA gone, std::initializer_list<int> about) {
  // Tells the caller whether anything changed, so that an untouched document needn't be written.
  // Every line that names the record is cleared, not just the first.
  bool found = false;
  for (int n = occ_count_values(document, links); n; --n) {
    if (occ_value(document, links, n) != gone) continue;
    occ_put_value(document, links, n, 0);
    for (const int field : about) occ_put_text2(document, field, n, "");
    found = true;
  }
  return found;
}

// Runs `change` on each order and invoice that follows this one, under a lock, and writes those
// for which it returns true. The first lock or write that fails ends it with false, and followers
// done before that are already written; purge_order therefore calls it inside all_or_nothing.
bool change_followers(int db, const record_buffer* order,
                      const std::function<bool(record_buffer*, bool is_order)>& change) {
  for (int n = occ_count_values(order, value::followers); n; --n) {
    const mlDMA at = occ_value(order, value::followers, n);
    // Read without a lock first, because the table must be known before the record can be locked.
    // Empty links and records of other tables are passed over.
    const record_ptr seen(at ? rcred(db, at) : nullptr);
    const bool is_order = belongs_to(seen.get(), T_SEED_ORDER);
    if (!is_order && !belongs_to(seen.get(), T_SEED_INVOICE)) continue;
    record_ptr r = lock_of(db, is_order ? T_SEED_ORDER : T_SEED_INVOICE, at);
    if (!r || (change(r.get(), is_order) && !rcwrtd(db, r))) return false;
  }
  return true;
}

// An order keeps the link among its sources, an invoice in its order column, each with two texts
// about the line it came from. Both are emptied along with the link.
bool forget_in_followers(int db, const record_buffer* order) {
  const mlDMA gone = head_of(order)->address;
  return change_followers(db, order, [gone](record_buffer* r, bool is_order) {
    return is_order ? forget_in(r, value::source, gone, {text::source_line, text::drawn})
                    : forget_in(r, seed_invoice::value::order, gone,
                                {seed_invoice::text::order_line, seed_invoice::text::taken});
  });
}

namespace {

// The codes are a list with commas, and one match is enough. Only the first status text is looked
// at.
bool has_status(const record_buffer* r, const char* codes) {
  return list_shares_item(occ_text(r, text::status, 1), codes);
}

// Followers are the orders that draw from it, and the invoices that have shipped it.
bool is_source_of_open_one(int db, const record_buffer* order) {
  for (int n = occ_count_values(order, value::followers); n; --n) {
    const mlDMA at = occ_value(order, value::followers, n);
    const record_ptr follower(at ? rcred(db, at) : nullptr);
    // Invoices don't hold an order back, only orders do. A follower with status 0 or 1 doesn't
    // count as open; one with status 5, for example, keeps its source.
    if (belongs_to(follower.get(), T_SEED_ORDER) && !has_status(follower.get(), "0,1")) return true;
  }
  return false;
}

bool is_done_with(const record_buffer* contract) {
  return fixed_int(contract, sales_contract::fixed::flags) & sales_contract::flags::purgeable;
}

struct purge_list {
  std::vector<mlDMA> orders, contracts;
};

// Only collects, and deletes nothing. Orders come first, because those that stay tell which
// contracts are still needed when the contracts are walked. The last day itself is included.
purge_list old_documents(int db, std::uint16_t last_day) {
  purge_list list;
  std::set<mlDMA> needed;  // contracts that orders name which stay
  index_cursor orders(db, get::index_in(T_SEED_ORDER, seed_order::index::number));
  orders.all();
  for (mlDMA at = orders.first(); at && !ctrlc(); at = orders.next()) {
    const record_ptr order(rcred(db, at));
    const std::uint16_t day = order ? day_in(order.get(), seed_order::fixed::date) : 0;
    // An order without a date is never old. The followers are looked at last, since that reads
    // more records.
    const bool is_old =
        day && day <= last_day && has_status(order.get(), "1") && !is_source_of_open_one(db, order.get());
    if (is_old) list.orders.push_back(at);
    for (int n = is_old ? 0 : occ_count_values(order.get(), value::sales_contracts); n; --n)
      needed.insert(occ_value(order.get(), value::sales_contracts, n));
  }
  index_cursor contracts(db, get::index_in(T_SALES_CONTRACT, sales_contract::index::number));
  contracts.all();
  for (mlDMA at = contracts.first(); at && !ctrlc(); at = contracts.next()) {
    const record_ptr r(rcred(db, at));
    const bool is_old =
        r && day_in(r.get(), sales_contract::fixed::date) <= last_day && is_done_with(r.get());
    if (is_old && !needed.contains(at)) list.contracts.push_back(at);
  }
  return list;
}

// It has drawn for good what it drew: its sources only forget it.
bool forget_in_sources(int db, const record_buffer* order) {
  // A set, because several lines may draw from the same source: three lines from one order lock
  // and change it once.
  std::set<mlDMA> sources;
  for (int n = occ_count_values(order, value::source); n; --n)
    sources.insert(occ_value(order, value::source, n));
  for (const mlDMA source : sources) {
    record_ptr r = lock_of(db, T_SEED_ORDER, source);
    if (r && remove_link(r.get(), value::followers, head_of(order)->address) && !rcwrtd(db, r)) return false;
  }
  return true;
}

// Somebody may have re-opened it, or is looking into it, since the list was made.
bool purge_order(int db, mlDMA at) {
  return all_or_nothing(db, [&] {
    if (TestLock(db, at, 0, nullptr, 0, nullptr)) return false;
    record_ptr order = lock_of(db, T_SEED_ORDER, at);
    // Asked again under the lock: the list was made before the user answered the question, and the
    // order may have changed since.
    if (!order || !has_status(order.get(), "1") || is_source_of_open_one(db, order.get())) return false;
    log_change(order.get(), nullptr, "KO", ee::action::deleted);
    // The order itself is deleted last, because the steps before it read its lists to find the
    // records that name it. Null stands for its new state: it belongs in no list any more. The
    // first step that fails stops the rest, and all_or_nothing gets false.
    return relist_document(db, at, order.get(), nullptr) && forget_in_sources(db, order.get()) &&
           forget_in_followers(db, order.get()) && relist_in_sales_contracts(db, at, order.get(), nullptr) &&
           relist_on_receipts(db, at, order.get(), nullptr) && rcdel(db, order);
  });
}

// It still has orders when one of them stayed, or has come meanwhile.
bool purge_contract(int db, mlDMA at) {
  return all_or_nothing(db, [&] {
    if (TestLock(db, at, 0, nullptr, 0, nullptr)) return false;
    record_ptr r = lock_of(db, T_SALES_CONTRACT, at);
    return r && is_done_with(r.get()) && !occ_count_values(r.get(), sales_contract::value::orders) &&
           rcdel(db, r);
  });
}

// Gives "1 contract", but "0 contracts" and "2 contracts".
std::string counted(std::size_t n, const char* one) {
  return std::to_string(n) + " " + one + (n == 1 ? "" : "s");
}

}

// Lists what is old, asks once with the numbers, then deletes document by document. Without a day
// or without the right to remove sales orders it ends with no message.
int SedPurgeKO() {
  const std::uint16_t day = labelled("DAY").day();
  if (!day || !user_has_right(area::sales, right_to::sales_orders, may::remove_document)) return 0;
  const int db = current_database();
  show_status("Purging sales order records...");
  const purge_list old = old_documents(db, day);
  show_status("");
  if (old.orders.empty() && old.contracts.empty()) {
    show_alert(alert::plain, "No orders or contracts are closed by then.");
    return 0;
  }
  const std::string question = "Delete " + counted(old.orders.size(), "closed order") + " and " +
                               counted(old.contracts.size(), "contract") + " for good";
  if (!ask_yes_no(message::caution | message::loses_work, question.c_str())) return 0;
  std::size_t purged = 0;
  // Each success adds 1. Every document is its own all_or_nothing, so one that fails stays and
  // doesn't bring back those deleted before it.
  for (const mlDMA at : old.orders) purged += purge_order(db, at);
  // Contracts must come after the orders: a purged order takes itself off its contracts, and
  // purge_contract refuses while any order is still listed.
  for (const mlDMA at : old.contracts) purged += purge_contract(db, at);
  // With 12 orders and 3 contracts listed and 13 deleted, 2 are reported as having stayed.
  const std::size_t left = old.orders.size() + old.contracts.size() - purged;
  show_alert(alert::plain, (counted(purged, "document") + (purged == 1 ? " was" : " were") + " deleted." +
                            (left ? "\r" + std::to_string(left) + " stayed, since somebody uses them." : ""))
                               .c_str());
  return 0;
}

/*
 * Keeps what bills have paid in step with what their loads cost by now. pay_loads_anew() starts
 * from a changed receiver and pay_instead_of() from a bill that gives up lots; both compare the
 * records before and after to get the lots and accounts concerned. For each of these a settlement
 * gathers the lot's bills and loads, so find() has to run before its other methods mean anything.
 * A difference goes to one bill that may still be changed, and if there is none the clerk is told
 * the bills' numbers.
 */
#include "paid_loads.h"

#include <algorithm>
#include <map>
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "grkit/packages.h"
#include "inside.h"
#include "postings/postings.h"
#include "recosting.h"
#include "slotio/items.h"
#include "tables/tj.h"

using text = seed_purchase::text;

// Without any quantity a line is for one.
amount billed(const record_buffer* bill, int line) {
  const std::string typed = text_in(bill, text::received, line);
  // A line with an order but nothing received counts as 0. The default of one is only for a line
  // where both fields are empty.
  if (typed.empty()) return text_in(bill, text::ordered, line).empty() ? quantity_one : 0;
  char scaled[48];
  return text_to_int64(num_text_scale_up(text_copy_max(scaled, typed.c_str(), 39), quantity_decimals, 47));
}

seed_unit unit_on(const record_buffer* bill, int line) {
  return {text_in(bill, text::unit, line), SeparateHowpak(text_in(bill, text::package, line)).package};
}

bool pays_for_load(const std::string& codes) {
  const std::uint32_t value_alone_at_own_cost = flags_from_text("7V");
  // Every bit of the mask must be set. A test for non-zero would accept a line that has just some
  // of them.
  return (flags_from_text(codes.c_str()) & value_alone_at_own_cost) == value_alone_at_own_cost;
}

priced_seed paid_for_load(int db, const lot_line& l, mlDMA account) {
  const record_ptr bill = read(db, l.kind == cost_of::purchase ? l.document : 0);
  if (!pays_for_load(text_in(bill.get(), text::line_classes, l.line))) return {};
  const record_ptr journal = read(db, occ_value(bill.get(), seed_purchase::value::journal, 1));
  const int posting = posting_in(bill.get(), text::line_posting, l.line),
            variance = posting_in(bill.get(), text::variance_posting, l.line);
  amount quantity = billed(bill.get(), l.line);
  // Converts in place, so the quantity returned is in the lot's unit, like the loads it is set
  // against. If it can't be converted, the line counts as no payment at all.
  const bool is_counted = to_lot_uom(&quantity, unit_on(bill.get(), l.line), {l.lot, db});
  if (!is_counted || occ_value(journal.get(), tj::value::account, posting) != account) return {};
  return {quantity, posted_amount(journal.get(), posting) - posted_amount(journal.get(), variance)};
}

namespace {

struct owed_at {
  mlDMA lot, account;
  auto operator<=>(const owed_at&) const = default;
};

using loads_in_order = std::vector<priced_seed>;

// The loads that a receiver brought, by lot and credited account. Other sheets and voided ones
// give an empty map, so to the callers a voided receiver looks like one whose loads were all taken
// away.
std::map<owed_at, loads_in_order> loads_on(const record_buffer* sheet) {
  std::map<owed_at, loads_in_order> loads;
  const std::int64_t flags = fixed_int(sheet, process::fixed::flags);
  if (!(flags & process::flags::receiver) || flags & process::flags::voided) return loads;
  for (int n = 1; n <= occ_count_values(sheet, of_to.lot); ++n) {
    const owed_at at{occ_value(sheet, of_to.lot, n), occ_value(sheet, process::value::to_offset, n)};
    const lot_move came = stored_move(0, at.lot, text_in(sheet, of_to.moved, n));
    // Only positive quantities get in, since lacking() takes part of a load's worth in proportion
    // to its quantity.
    if (at.lot && at.account && came.quantity > 0) loads[at].push_back({came.quantity, posted_by(came)});
  }
  return loads;
}

amount worth_of(const loads_in_order& loads) {
  amount worth = 0;
  for (const priced_seed& l : loads) worth += l.worth;
  return worth;
}

// What has come into a lot at the credit of an account, and who has paid for it.
struct settlement {
  int db;
  owed_at at;
  loads_in_order earlier = {}, later = {};  // than those of the receiver
  std::vector<lot_line> bills = {};
  priced_seed paid = {};
  // What the filed document itself pays for. It is kept out of `paid`, but has_come() adds it
  // again to see whether loads are missing.
  amount no_longer_paid = 0;

  // `filed`: the receiver, or a bill that pays no longer
  void find(mlDMA filed) {
    std::set<mlDMA> met;
    // The order of these lines matters: it decides which loads are earlier or later than the
    // receiver's, and which bill is the last.
    for (const lot_line& l : lines_of_lot(db, at.lot)) {
      const priced_seed more = paid_for_load(db, l, at.account);
      if (l.document == filed) {
        no_longer_paid += more.quantity;
      } else if (more.quantity > 0) {
        bills.push_back(l);
        paid.quantity += more.quantity;
        paid.worth += more.worth;
      }
      // loads_on() gives a sheet's loads at once, so a second line of the same sheet would double
      // them. The filed sheet must enter `met` before it is skipped, because its presence there
      // sends the sheets that follow to `later`. Its own loads come from the caller, as they are
      // before or after the change.
      if (l.kind != cost_of::sheet_made || !met.insert(l.document).second || l.document == filed) continue;
      const loads_in_order came = loads_on(read(db, l.document).get())[at];
      loads_in_order& others = met.contains(filed) ? later : earlier;
      others.insert(others.end(), came.begin(), came.end());
    }
  }
  bool has_come(const loads_in_order& of_receiver) const {  // all that was paid for
    amount awaited = paid.quantity + no_longer_paid;
    for (const loads_in_order* loads : {&earlier, &of_receiver, &later})
      for (const priced_seed& l : *loads) awaited -= l.quantity;
    return awaited <= 0;
  }
  // Bills pay for the loads in their order. What they have paid too little for those of the receiver, if any.
  amount lacking(const loads_in_order& of_receiver) const {
    // Say 120 were billed for 600, an earlier load of 100 is worth 500 and the receiver's 50 are
    // worth 300. The earlier load takes 100, the receiver's gets the 20 left, which cost 300 * 20
    // / 50 = 120. Due are 620, so 20 are lacking.
    amount left = paid.quantity, due = 0;
    const auto pay = [&](const loads_in_order& loads) {
      for (const priced_seed& l : loads) {
        const amount part = std::min(left, l.quantity);
        due += rounded_product(l.worth, part, l.quantity);
        left -= part;
      }
    };
    pay(earlier);
    // The earlier loads have used up what was billed, so no bill has paid for the receiver's yet
    // and its cost changes nothing.
    if (!left && !of_receiver.empty()) return 0;
    pay(of_receiver);
    pay(later);
    return due - paid.worth;
  }
  // The last one that may be changed takes the difference.
  const lot_line* payer() const {
    const auto may_change = [&](const lot_line& l) {
      return is_open(l.day) && !TestLock(db, l.document, 0, nullptr, 0, nullptr);
    };
    // The pointer returned goes into `bills`, so it is good only as long as this settlement.
    const auto last = std::find_if(bills.rbegin(), bills.rend(), may_change);
    return last == bills.rend() ? nullptr : &*last;
  }
  void name_bills(std::set<std::string>& numbers) const {
    for (const lot_line& l : bills) numbers.insert(text_in(read(db, l.document).get(), text::number));
  }
};
}

static void tell_bills(const char* what, const std::set<std::string>& numbers) {
  std::string told = what;
  for (const std::string& number : numbers) told += ' ' + number;
  if (!numbers.empty()) show_alert(alert::plain, with_backslashes(told).c_str());
}
constexpr char pay_otherwise[] =
    "Bills have paid something else for their loads than these cost by now.\r"
    "They pay what is owed when you change and file them again:";

bool pay_instead_of(int db, mlDMA address, const record_buffer* before, const record_buffer* now) {
  const record_ptr journal = read(db, occ_value(before, seed_purchase::value::journal, 1));
  std::set<owed_at> left;
  for (int n = occ_count_values(before, of_purchase.lot); n; --n) {
    const mlDMA lot = occ_value(before, of_purchase.lot, n);
    // Lots that the bill still names are passed over. The set holds a lot and account once,
    // however many lines had them, so that no difference is paid twice.
    if (lot && pays_for_load(text_in(before, text::line_classes, n)) &&
        !occ_locate_value(now, of_purchase.lot, lot))
      left.insert({lot, posted_account(journal.get(), posting_in(before, text::line_posting, n)).account});
  }
  std::set<std::string> unchanged;
  for (const owed_at& at : left) {
    settlement s{db, at};
    s.find(address);
    // Where more was billed than has come, the others had found nothing to pay.
    const amount more = s.bills.empty() || s.has_come({}) ? 0 : s.lacking({});
    const lot_line* const bill = more ? s.payer() : nullptr;
    // A failure ends the work before any alert, as the bills named would belong to a change that
    // didn't succeed.
    if (bill && !pay_more_for_load(db, *bill, more)) return false;
    if (more && !bill) s.name_bills(unchanged);
  }
  tell_bills(pay_otherwise, unchanged);
  return true;
}

bool pay_loads_anew(int db, mlDMA receiver, const record_buffer* before, const record_buffer* now) {
  std::map<owed_at, loads_in_order> had = loads_on(before), have = loads_on(now), all = have;
  // Only the keys of `all` are used: each lot and account that had loads before or has them now.
  // Being a map of its own, it isn't touched when the loop adds empty entries to the other two.
  all.insert(had.begin(), had.end());
  const mlDMA of_variances = variance_account(db).account;
  std::set<std::string> at_former_cost, in_former_place;
  for (const auto& [at, loads] : all) {
    if (at.account == of_variances || worth_of(had[at]) == worth_of(have[at])) continue;
    settlement s{db, at};
    s.find(receiver);
    // A load has gone if fewer are here than before and the rest doesn't cover what was paid for.
    // Then no bill is changed, since it has to follow to the other lot or account.
    const bool has_gone = have[at].size() < had[at].size() && !s.has_come(have[at]);
    const amount more = has_gone ? 0 : s.lacking(have[at]);
    const lot_line* const bill = more ? s.payer() : nullptr;
    if (bill && !pay_more_for_load(db, *bill, more)) return false;
    // Left for an alert are bills that couldn't take the difference. Where the receiver had no
    // loads before, nothing is told.
    if (bill || had[at].empty() || (!has_gone && !more)) continue;
    s.name_bills(has_gone ? in_former_place : at_former_cost);
  }
  tell_bills(
      "A load has gone to another lot or account.\rIts bill has to follow, if it names the former one:",
      in_former_place);
  tell_bills(pay_otherwise, at_former_cost);
  return true;
}

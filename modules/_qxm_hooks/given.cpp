// What everybody has been given, as the checks tell it that stand.
#include "get/common.h"
#include "get/get.h"
#include "paying.h"
#include "postings/postings.h"
#include "tables/bq.h"
#include "tables/cd.h"
#include "tables/cr.h"
#include "tables/defaults.h"
#include "tables/ko.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "tables/vb.h"

// The receipt's line holds only the number of a posting, 0 for no discount; the amount stands in
// the receipt's journal. The sign is dropped, so callers get a discount of 0 or more.
amount discount_in(const record_buffer* receipt, int line) {
  const int posting = posting_in(receipt, cr::text::discount_posting, line);
  if (!posting) return 0;
  const record_ptr journal = get::read(T_TJ, occ_value(receipt, cr::value::journal, 1));
  return std::abs(number_in(journal.get(), tj::text::amount, posting));
}

// The payment posting takes money out of the account, so -250 in the journal is a check of 250.
static amount total_of_check(const record_buffer* check, const record_buffer* journal) {
  return -posted_amount(journal, posting_in(check, cd::text::payment_posting));
}

void written_checks::read(const std::string& subject) {
  // Each subject is looked up once per object, whatever its case. Checks filed later under the
  // same subject are not noticed by this object.
  if (subject.empty() || !read_subjects.insert(get::upper(subject)).second) return;
  for (const mlDMA at : checks_for(current_database(), subject)) read_check(at);
}

void written_checks::read_check(mlDMA at) {
  // One check can be noted under several subjects. Remembering its address here keeps add() and
  // add_by_hand() from counting it twice.
  const record_ptr r = read_checks.insert(at).second ? get::read(T_CD, at) : nullptr;
  if (!r || fixed_int(r.get(), cd::fixed::flags) & cd::flags::voided) return;
  // The memo decides the way: a check that names a receipt is shared out by add(), one without is
  // taken as written by hand.
  const std::string receipt = receipt_in(text_in(r.get(), cd::text::memo));
  if (receipt.empty())
    add_by_hand(r.get());
  else
    add(r.get(), receipt);
}

// Null when no check that still stands names the receipt, because only add() creates a share. The
// share is completed with its orders on the first call.
const written_checks::share* written_checks::of_receipt(const std::string& number) {
  read(memo_begins + number);
  const auto found = by_receipt.find(number);
  if (found == by_receipt.end()) return nullptr;
  share& s = found->second;
  // The flag is set before the work, so later calls return the share as it is.
  if (std::exchange(s.is_read, true)) return &s;
  // The marketer alone may have been paid for an order, and his check doesn't tell. The invoices of a voided
  // receipt don't know it any more; of a deleted one only the checks were noted with its orders.
  const record_ptr receipt = get::read(T_CR, get::find_exact(T_CR, cr::index::number, number));
  if (receipt && (s.orders.empty() || fixed_int(receipt.get(), cr::fixed::flags) & cr::flags::voided))
    s.orders.merge(orders_paid_by(receipt.get()));
  // With the receipt gone, the subjects noted for its checks are the source. Those that begin like
  // a receipt or a credit are left out, and the rest are taken for orders.
  if (!receipt)
    for (const mlDMA check : checks_for(current_database(), memo_begins + number))
      for (const std::string& subject : subjects_noted_for(current_database(), check))
        if (!subject.starts_with(memo_begins) && !subject.starts_with(credit_begins))
          s.orders.insert(subject);
  return &s;
}

// That a check is noted under the order isn't enough: the receipt's share must also list it.
// Receipts whose checks are all voided drop out, as of_receipt() gives null for them.
std::set<std::string> written_checks::receipts_for(const std::string& order) {
  std::set<std::string> receipts;
  for (const mlDMA at : checks_for(current_database(), order)) {
    const std::string receipt = receipt_in(text_in(get::read(T_CD, at).get(), cd::text::memo));
    if (const share* s = receipt.empty() ? nullptr : of_receipt(receipt); s && s->orders.contains(order))
      receipts.insert(receipt);
  }
  return receipts;
}

std::set<std::string> written_checks::receipts_with(const std::string& credit) {
  std::set<std::string> receipts;
  for (const mlDMA at : checks_for(current_database(), credit))
    receipts.insert(receipt_in(text_in(get::read(T_CD, at).get(), cd::text::memo)));
  // Checks that name no receipt have put "" into the set.
  receipts.erase("");
  return receipts;
}

// Goes from the order to its purchase orders, their invoices and the checks that paid these. Those
// checks name no receipt, so read() with a receipt's subject would not be the way to find them.
amount written_checks::by_hand_for(const std::string& order) {
  // The dash ends the number: "1234-" finds 1234-AB but not 12345-AB.
  const std::string begins = order + '-';  // and the nursery's code
  amount sum = 0;
  index_cursor purchases(current_database(), get::index_in(T_BQ, bq::index::number));
  for (mlDMA bought = purchases.begins(begins.c_str()).first(); bought; bought = purchases.next()) {
    index_cursor invoices(current_database(), get::index_in(T_VB, vb::index::order));
    for (mlDMA at = invoices.is(bought).first(); at; at = invoices.next())
      if (const record_ptr invoice = get::read(T_VB, at); invoice)
        for (int n = occ_count_values(invoice.get(), vb::value::checks); n > 0; --n)
          read_check(occ_value(invoice.get(), vb::value::checks, n));
    // Only complete once the checks of all this purchase order's invoices are read, since
    // read_check() fills by_hand.
    sum += by_hand[bought];
  }
  return sum;
}

// The line is brought into the form that add() uses as key before it is looked up. A line or payee
// without checks gives an empty given.
written_checks::given written_checks::given_by(const std::string& line, const std::string& payee) {
  const std::string known = known_by(line);
  read(subject_of(known));
  const auto all = by_line.find(known);
  if (all == by_line.end()) return {};
  const auto his = all->second.find(payee);
  return his == all->second.end() ? given() : his->second;
}

// Unlike given_by(), this looks the line up as it stands, so it must already have the form that
// known_by() returns.
std::vector<std::string> written_checks::payees_of(const std::string& line) {
  read(subject_of(line));
  std::vector<std::string> payees;
  if (const auto all = by_line.find(line); all != by_line.end())
    for (const auto& [payee, sum] : all->second) payees.push_back(payee);
  return payees;
}

// True if one of the payees has a check for the order dated on the day since or later. A line of 0
// counts too, because add() notes the day whatever the amount.
bool written_checks::has_paid(const std::set<std::string>& payees, const std::string& order, int since) {
  read(order);
  const auto paid = last_days.find(order);
  return paid != last_days.end() && std::ranges::any_of(paid->second, [&](const auto& his) {
           return his.second >= since && payees.contains(his.first);
         });
}

// Commission stands on a check as a negative line, so its sign is turned to get what was taken;
// the payee's other lines, without costs, are what it is reckoned on.
amount written_checks::commission_beyond(const std::string& receipt, const std::string& payee,
                                         const std::string& line, amount rate) {
  const share* own = of_receipt(receipt);
  if (!own) return 0;
  amount taken = 0, paid = 0;
  for (const auto& [of, cents] : own->lines)
    if (of.first == payee && of.second == line)
      taken -= cents;
    else if (of.first == payee && !of.second.starts_with(costs_begin))  // as in gross()
      paid += cents;
  // The rate is in ten-thousandths. With paid 100000 and rate 1500, 15000 is due; if 18000 was
  // taken, 3000 is beyond. Taking less than is due gives 0, never a negative amount.
  return taken > 0 ? std::max<amount>(taken - scaled_product(paid, rate, 10000), 0) : 0;
}

// Adds to running sums, so it must run once per check, which read_check() sees to. by_line sums
// over all receipts, while the share's own lines hold this receipt alone.
void written_checks::add(const record_buffer* check, const std::string& receipt) {
  const record_ptr journal = get::read(T_TJ, occ_value(check, cd::value::journal, 1));
  const mlDMA who = occ_value(journal.get(), tj::value::name, 1);
  // The payee's code is read from the name file only the first time that his address turns up.
  const auto [code, is_new] = codes.try_emplace(who);
  if (is_new) code->second = get::number_of(T_NAME, who);
  const std::string& payee = code->second;
  share& s = by_receipt[receipt];
  s.total += total_of_check(check, journal.get());
  s.numbers[payee].push_back(text_in(check, cd::text::number));
  s.orders.merge(orders_in(text_in(check, cd::text::memo)));
  const column lines(check, cd::text::description);
  for (int n = 1; n <= lines.lines(); ++n) {
    const std::string line = known_by(lines[n]), order = order_in(line);
    const amount cents = number_in(check, cd::text::applied, n);
    given& sum = by_line[line][payee];
    sum.cents += cents;
    // The latest day is enough for has_paid(), which asks only whether something was paid since a
    // given day.
    int& last_day = last_days[order][payee];
    last_day = std::max<int>(last_day, day_in(journal.get(), tj::fixed::date));
    s.lines[{payee, line}] += cents;
    // A line that comes to 0 doesn't tie its order to the receipt.
    if (cents && !order.empty()) s.orders.insert(order);
    sum.discount -= posted_amount(journal.get(), posting_in(check, cd::text::discount_posting, n));
  }
}

// What the marketer has paid from another account than that which takes the receipts, he gets back from them:
// it isn't taken off his share.
void written_checks::add_by_hand(const record_buffer* check) {
  const record_ptr journal = journal_of(check), settings(rcone(current_database(), defaults::record));
  const mlDMA drawn_on = posted_account(journal.get(), posting_in(check, cd::text::payment_posting)).account;
  if (drawn_on != occ_value(settings.get(), defaults::value::accounts, defaults::accounts::sales_cash))
    return;
  // No more can be credited than was drawn. With a check of 100 and lines of 80 and 50, the last
  // line gets its 50 and the first the 50 that are left.
  amount total = std::abs(total_of_check(check, journal.get()));
  for (int n = occ_count_values(check, cd::value::paid); n > 0 && total > 0; --n) {
    const record_ptr invoice = get::read(T_VB, occ_value(check, cd::value::paid, n));
    const mlDMA bought = occ_value(invoice.get(), vb::value::order, 1);
    // by_hand_for() searches by the same dash, so a purchase order without one would never be
    // asked for. Its amount doesn't reduce the total either.
    if (get::number_of(T_BQ, bought).find('-') == std::string::npos) continue;  // for no order
    const amount cents = std::min(number_in(check, cd::text::applied, n), total);
    by_hand[bought] += cents;
    total -= cents;
  }
}

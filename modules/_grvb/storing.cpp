// A purchase in the books: what its lines take from the orders, what comes into the lots, and its journal
// record.
#include <map>
#include <ranges>
#include <set>
#include <span>
#include "alerts/alerts.h"
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "grvb.h"
#include "modules/document/journal.h"
#include "modules/document/payments.h"
#include "modules/document/stock_accounts.h"
#include "seedstock/following.h"
#include "seedstock/lot_entries.h"
#include "seedstock/receipts.h"
#include "seedstock/recosting.h"
#include "seedstock/when_filed.h"
#include "tables/gl.h"
#include "tables/lot.h"
#include "tables/tj.h"

using text = seed_purchase::text;
using value = seed_purchase::value;

// Files a purchase and takes it back. store_bill writes the typed lines into the record, receives
// them on their orders, moves the seed into its lots and then posts the journal entry; a step that
// fails ends it. What was received and moved is kept as text in the bill, and a later filing or
// void compares against that text through stored_receipts and stored_moves, which give nothing
// when the stored version doesn't stand. The column of variances links the steps: move_goods
// completes it, and fill_entry posts it.
lot_move filed_move(const record_buffer* bill, int line) {
  if (!bill) return {};
  return stored_move(occ_value(bill, value::variety, line), occ_value(bill, value::lot, line),
                     text_in(bill, text::moved, line));
}

// A copy of the lot's stock and worth to calculate with: move changes this copy and leaves the
// lot's record alone.
lot_stock::lot_stock(const seed_goods& goods)
    : quantity(stock_of(goods)),
      cents(worth_of_stock(goods)),
      has_come(occ_count_values(goods.record(), lot::value::arrivals)) {}

void lot_stock::move(const lot_move& m, int sign) {
  quantity += sign * m.quantity;
  for (int c = 0; c < cost_category::count; ++c) cents[c] += sign * m.cents[c];
}

// Takes a quantity below zero and gives cents below zero. From a lot of 100 worth 250.00, -40
// takes -100.00 along. If that line was filed so and is now only -30, it goes by its own filed
// cost instead: -75.00. Nothing is returned where no cost can be told, and the caller then keeps
// the cents it has.
std::optional<cost_split> worth_given_back(const lot_stock& there, amount quantity, const lot_move* filed) {
  const bool is_more = !filed || quantity < filed->quantity;
  const amount left = there.quantity + quantity;
  const bool is_known = left >= 0 && total(there.cents) > 0;
  // A filed line that didn't go by its lot's cost keeps what it has, unless it empties the lot:
  // then the whole worth has to leave with it, or cents would remain on no seed.
  if (filed && !filed->like_lot)
    return is_known && !left ? worth_given_back(there, quantity, nullptr) : std::nullopt;
  // With the lot oversold or worth nothing, its own cost can't be used. A line that gives back no
  // more than was filed may still go by its filed cost, if the lot stays below zero and has had
  // arrivals. This also keeps a stock of zero from becoming the divisor below.
  if (!is_known && (is_more || left >= 0 || !there.has_come)) return std::nullopt;
  const cost_split& known = is_more ? there.cents : filed->cents;
  const amount of = is_more ? there.quantity : filed->quantity;
  cost_split cents;
  for (int c = 0; c < cost_category::count; ++c) cents[c] = rounded_product(known[c], quantity, of);
  return cents;
}

// Lines without a move are left out, so a place in this list is not the line's number on the bill.
// No bill gives an empty list.
std::vector<lot_move> moves_of(const record_buffer* bill) {
  std::vector<lot_move> moves;
  for (int n = 1; n <= (bill ? occ_count(bill, text::moved) : 0); ++n)
    if (!text_in(bill, text::moved, n).empty()) moves.push_back(filed_move(bill, n));
  return moves;
}

namespace {

// store_seed_lines and show_seed_lines get this same table, so a line is read from where it was
// written. The second quantity is the one received.
constexpr seed_line_columns columns{.quantities = {text::ordered, text::received},
                                    .price = text::unit_price,
                                    .pure_price = text::pure_price,
                                    .unit = text::unit,
                                    .package = text::package,
                                    .is_pls = text::is_pls,
                                    .pls_share = text::pls_share,
                                    .lot = value::lot};

// The orders ------------------------------------------------------------------------------------------------

std::vector<receipt_line> stored_receipts(const filing& f) {
  // A stored version that doesn't stand has nothing on the orders any more; to count it would take
  // its receipts off twice.
  return stored_version_stands(f) ? receipts_of(f.old_record.get(), bill_letters(f.old_record.get()))
                                  : std::vector<receipt_line>();
}

// The day is that of the purchase, while the lots go by day_of_goods, which prefers the day of
// receipt.
order_receipt head_of_receipt(const filing& f, std::uint32_t letters) {
  const bill_block& m = bill_of(f.notes);
  return {.db = m.database,
          .document = f.address,
          .day = m.at.date.in(f.screen.get()).day(),
          .is_credit = (letters & bill_flag::value_only) != 0,
          .reopens = m.reopens_orders,
          .is_back = f.unvoiding};
}

bool receive(filing& f, std::uint32_t letters) {
  std::vector<receipt_line> now = receipts_of(f.record.get(), letters);
  if (!receive_on_orders(head_of_receipt(f, letters), stored_receipts(f), now)) return false;
  // Put into the record only once the orders have accepted the lines; order_at_hand later reads
  // from it what each line has taken.
  put_taken(f.record.get(), text::taken, now);
  return true;
}

// The lots --------------------------------------------------------------------------------------------------

// Under which part of a lot's cost a line of such a class counts.
std::string cost_class_of(std::uint32_t classes) {
  // The first match wins, so the sequence matters for a line with several classes: 0x2000000
  // stands before 0x20000, and a line with both counts as PKG. A line with none of them gets an
  // empty text, which cents_of takes as naming no part of the cost.
  constexpr std::pair<std::uint32_t, const char*> known[] = {
      {0x400, "M"},     {0x800, "N"},       {0x1000, "O"},       {0x2000, "P"},      {0x4000, "Q"},
      {0x40000, "CHM"}, {0x8000000, "ROY"}, {0x20000000, "TST"}, {0x2000000, "PKG"}, {0x20000, "HND"}};
  for (const auto& [bit, code] : known)
    if (classes & bit) return code;
  return "";
}

std::vector<lot_move> stored_moves(const filing& f) {
  return moves_of(stored_version_stands(f) ? f.old_record.get() : nullptr);
}

std::uint16_t day_of_goods(const filing& f) {
  const bill_block& m = bill_of(f.notes);
  const std::uint16_t received_on = m.own.received_on.in(f.screen.get()).day();
  // unpost_bill chooses the day by the same rule from the stored records, so that a void uses the
  // day the goods were filed under.
  return received_on ? received_on : m.at.date.in(f.screen.get()).day();
}

moving_document document_of(const filing& f, std::uint16_t day) {
  return {f.address, text_in(f.record.get(), text::number), day, true};
}

// A line that names no part of the cost is made up like the lot was when it came, also when it comes back
// after a void: by now the lot has had this very purchase in it, with its freight.
cost_split cents_of(const filing& f, const lot_move& move, amount sum, const seed_goods& goods,
                    const std::string& cost_class) {
  const record_buffer* const bill = f.old_record.get();
  cost_split like = {};
  for (int n = 1; n <= (bill && cost_class.empty() ? occ_count(bill, text::moved) : 0); ++n) {
    const lot_move before = stored_move(occ_value(bill, value::variety, n), occ_value(bill, value::lot, n),
                                        text_in(bill, text::moved, n));
    // The first line of the same lot and variety serves as the pattern, until one turns up that
    // came to exactly this sum. With old lines of 300.00 and 500.00, a sum of 500.00 is split like
    // the second.
    if (before.lot == move.lot && before.variety == move.variety &&
        (!total(like) || total(before.cents) == sum) &&
        cost_class_of(classes_of(bill, bill_letters(bill), n)).empty())
      like = before.cents;
  }
  return total(like) ? split_like(sum, like) : split_cents(sum, goods, cost_class.c_str(), stored_moves(f));
}

amount paid_into(mlDMA lot, std::span<const lot_move> lines) {
  amount paid = 0;
  // Lines that bring only cost have quantity 0 and count too; what goes back doesn't.
  // settle_returns compares this sum before and now to see whether the purchase has changed the
  // cost of the lot.
  for (const lot_move& l : lines)
    if (l.lot == lot && l.quantity >= 0) paid += posted_by(l);
  return paid;
}

lot_stock stock_when_filed(int db, mlDMA lot, const refiled_moves& r) {
  const seed_goods goods(lot, db);
  const lot_costs then = costs_when_filed(db, goods, r.journal, r.standing);
  // Built from the present lot for the sake of has_come; quantity and worth are then replaced by
  // those at the time of filing.
  lot_stock there(goods);
  there.quantity = then.stock;
  there.cents = then.worth;
  return there;
}

// Seed that goes back leaves its lot at what it has cost there, whatever the vendor pays: also of what comes
// with the same purchase. Put right afterwards, it costs what it would have when the purchase was filed: by
// now there may be other seed. A line that is filed again goes on with one that was filed: with the one of
// the same quantity, if there is one.
void settle_returns(int db, const refiled_moves& r, std::span<lot_move> now) {
  if (std::ranges::none_of(now, &lot_move::like_lot)) return;
  std::vector<lot_move> filed = r.before;
  // Only returns that went by a cost can be carried on. They are taken out of this list as they
  // are matched, so that no filed line serves two new ones.
  std::erase_if(filed, [](const lot_move& l) { return l.quantity >= 0 || l.at_own_cost; });
  std::map<mlDMA, lot_stock> present;  // but for the lines that are still to go back
  for (const lot_move& l : now | std::views::filter(&lot_move::lot)) {
    if (!present.contains(l.lot)) present.emplace(l.lot, stock_when_filed(db, l.lot, r));
    // What comes in with this purchase is added before the first return is valued, wherever it
    // stands on the bill, so the returns share in its cost.
    if (!l.like_lot && !l.at_own_cost) present.at(l.lot).move(l, 1);
  }
  for (lot_move& l : now) {
    if (!l.like_lot) continue;
    // The lot is sure to be there: read_moves sets like_lot only for a line that names one.
    lot_stock& there = present.at(l.lot);
    // With -10 and -25 filed, a new -25 goes on with the second. Only when no quantity agrees is
    // the first one left of that lot taken.
    auto own = std::ranges::find_if(
        filed, [&](const lot_move& f) { return f.lot == l.lot && f.quantity == l.quantity; });
    if (own == filed.end()) own = std::ranges::find(filed, l.lot, &lot_move::lot);
    // The filed cost holds only while the purchase pays the same into the lot. If quantity and sum
    // agree as well, the filed cents are taken over as they are, so filing again without a change
    // can't shift a cent by rounding.
    const bool was_filed = own != filed.end(),
               keeps_cost = was_filed && paid_into(l.lot, r.before) == paid_into(l.lot, now),
               is_same = keeps_cost && own->quantity == l.quantity && total(own->cents) == total(l.cents);
    const auto cents = is_same ? std::optional(own->cents)
                               : worth_given_back(there, l.quantity, keeps_cost ? &*own : nullptr);
    // A line that was filed with another cost than its lot's stays that way until a new cost has
    // been worked out for it.
    l.like_lot = !was_filed || own->like_lot || (!is_same && cents);
    if (cents) l.cents = *cents;
    if (was_filed) filed.erase(own);
    // The next return from this lot must find only what this one has left.
    there.move(l, 1);
  }
}

// What the lines do to their lots, and which lines these are: some are no stock.
struct moving_lines {
  std::vector<lot_move> moves;
  std::vector<int> lines;

  void add(const lot_move& m, int line) {
    moves.push_back(m);
    lines.push_back(line);
  }
};

bool is_charged_to_stock(const filing& f, int line) {
  return is_inventory(bill_of(f.notes).at.account.in(f.screen.get()).link(line));
}

// As the lot counts it.
bool find_quantity(const filing& f, std::uint32_t letters, int line, const seed_goods& goods, lot_move& m) {
  // Needs lot and variety already set in the move. Where a standing line of the same lot and
  // variety shows by is_in_lots_packages that the lot counts in this unit, the quantity received
  // stays as it is; otherwise it is converted in place.
  const record_buffer* const stored = stored_version_stands(f) ? f.old_record.get() : nullptr;
  const seed_unit unit = unit_on(f.record.get(), line);
  m.quantity = received(f.record.get(), letters, line);
  for (int n = stored ? occ_count(stored, text::moved) : 0; n; --n)
    if (const lot_move before = filed_move(stored, n);
        before.lot == m.lot && before.variety == m.variety &&
        is_in_lots_packages({received(stored, bill_letters(stored), n), unit_on(stored, n), before.quantity},
                            unit, goods))
      return true;
  return to_lot_uom(&m.quantity, unit, goods);
}

// False, after a message: a quantity can't be told in the unit of its lot.
bool read_moves(const filing& f, std::uint32_t letters, const column& amounts, const column& variances,
                moving_lines& all) {
  const bill_block& m = bill_of(f.notes);
  const record_buffer* const bill = f.record.get();
  for (int n = 1; n <= occ_count_values(bill, value::variety); ++n) {
    lot_move move{occ_value(bill, value::variety, n), occ_value(bill, value::lot, n)};
    // Seed without a lot of its own is judged by its variety. Lines that keep no stock get no
    // move, but fill_entry still posts them.
    const seed_goods goods(move.lot ? move.lot : move.variety, m.database);
    if (!move.variety || !goods || !keeps_stock(goods)) continue;
    const std::uint32_t classes = classes_of(bill, letters, n);
    const bool is_stock = is_charged_to_stock(f, n);
    move.place = norm_package(text_in(bill, text::package, n));
    if (!find_quantity(f, letters, n, goods, move)) return false;
    move.at_own_cost = classes & bill_flag::no_value && m.has_standard_costs;
    // The cost of the lot and the sum of the vendor may differ, so a return goes by its lot only
    // if there is a variance account to take the difference.
    move.like_lot = move.lot && move.quantity < 0 && !move.at_own_cost && is_stock &&
                    m.variance_account.account && !(classes & bill_flag::part_of_cost);
    // The lot gets what is left after the variance: 500.00 with a variance of 20.00 brings 480.00.
    // A line charged to another account moves its quantity without cents.
    if (!move.at_own_cost && is_stock)
      move.cents = cents_of(f, move, amounts.number(n) - variances.number(n), goods, cost_class_of(classes));
    all.add(move, n);
  }
  return true;
}

// What the line posts to the inventory account is what its lot gains. Where the lot keeps its cost, whatever
// was paid, the rest is a variance: also when nothing was.
bool move_goods(filing& f, std::uint32_t letters, const column& amounts, column& variances) {
  const bill_block& m = bill_of(f.notes);
  moving_lines all;
  // Quantities are all settled before a lot is changed, so a unit that can't be converted stops
  // the filing here.
  if (!read_moves(f, letters, amounts, variances, all)) return false;
  auto& [moves, lines] = all;
  // before is empty when the stored version was voided; former still has its lines, so that a
  // purchase that comes back can go on with the costs it was filed at.
  const std::vector<lot_move> before = stored_moves(f), former = moves_of(f.old_record.get());
  if (m.variance_account.account) {
    std::vector<lot_move*> paid_for;
    // These point into moves, which must not grow or shrink while they are in use.
    for (std::size_t n = 0; n < moves.size(); ++n)
      if (is_charged_to_stock(f, lines[n])) paid_for.push_back(&moves[n]);
    settle_oversold(m.database, f.journal ? head_of(f.journal.get())->address : 0, former, before, paid_for);
  }
  // former and before hold the same kind of list, and the two days are of one type as well, so a
  // mistaken order here would compile. The day of the purchase comes first, then that of the
  // goods.
  const refiled_moves refiled{moved_by::purchase,
                              f.address,
                              f.journal ? head_of(f.journal.get())->address : 0,
                              former,
                              before,
                              moves,
                              m.at.date.in(f.screen.get()).day(),
                              day_of_goods(f)};
  settle_returns(m.database, refiled, moves);
  // Must follow settle_returns, which decides the cents. If the vendor credits 90.00 for seed that
  // cost 100.00, the amount is -90.00, the move -100.00, and the variance 10.00.
  for (std::size_t n = 0; n < moves.size(); ++n)
    if (moves[n].like_lot) variances.put_number(lines[n], amounts.number(lines[n]) - total(moves[n].cents));
  if (!post_lot_move(m.database, document_of(f, day_of_goods(f)), before, moves) ||
      !explain_corrections(m.database, refiled))
    return false;
  tell_of_followers(m.database, refiled, true);
  // The texts are made after settle_returns, since that still changes the cents and like_lot of a
  // move. fill_entry reads them back through keeps_lot_cost, so this has to be done before the
  // entry.
  column moved;
  for (std::size_t n = 0; n < moves.size(); ++n) {
    const int line = lines[n];
    moved.put(line, moves[n].as_text());
    if (moves[n].late.cents) variances.put_number(line, variances.number(line) + moves[n].late.cents);
    if (!moves[n].at_own_cost || pays_for_load(text_in(f.record.get(), text::line_classes, line))) continue;
    // An amount charged elsewhere has paid nothing into stock, so the variance is then the whole
    // cost of the move. Seed of 200.00 that was billed to stock at 180.00 gives -20.00; billed at
    // nothing, it gives -200.00. This replaces what was typed and any late cents added above.
    const amount paid = is_charged_to_stock(f, line) ? amounts.number(line) : 0;
    variances.put_number(line, paid - total(moves[n].cents));
  }
  moved.put_into(f.record.get(), text::moved);
  return true;
}

// The entry -------------------------------------------------------------------------------------------------

bool keeps_lot_cost(const record_buffer* bill, int line) {
  // Lot and variety are passed as 0 because only the mark in the text is wanted.
  return stored_move(0, 0, text_in(bill, text::moved, line)).at_own_cost;
}

// The variance leaves the line's own account. Seed that keeps its lot's cost is stock, whatever account was
// charged, but for the bill of a load that has come.
composite_account varied_account(const filing& f, int line, const composite_account& own) {
  const record_buffer* const bill = f.record.get();
  if (!keeps_lot_cost(bill, line) || is_inventory(own.account) ||
      pays_for_load(text_in(bill, text::line_classes, line)))
    return own;
  // Without a lot, the variety tells the stock account.
  const mlDMA lot = occ_value(bill, value::lot, line);
  return stock_account(bill_of(f.notes),
                       {lot ? lot : occ_value(bill, value::variety, line), f.notes.database});
}

// Gives what is owed.
amount fill_entry(const filing& f, journal_entry& e, const column& amounts, const column& variances) {
  // A line posts its full amount to its own account, then the variance to the variance account and
  // the same sum back out. With 500.00 and a variance of 20.00, the line's account gets 500.00 and
  // -20.00, which is the 480.00 that the lot has gained. As the variance cancels out, only the
  // amounts are added to what is owed.
  const bill_block& m = bill_of(f.notes);
  record_buffer *bill = f.record.get(), *screen = f.screen.get();
  const auto account = [&](field at, int line = 1) { return e.completed(at.in(screen).account(line)); };
  column postings, variance_postings, counter_postings;
  amount owed = 0;
  // The longest of the three columns counts, so that a line with only an account, or only a
  // variance from move_goods, is reached too.
  const int last = std::max({amounts.lines(), variances.lines(), occ_count_values(screen, m.at.account)});
  for (int line = 1; line <= last; ++line) {
    const composite_account a = account(m.at.account, line);
    const amount cost = amounts.number(line), variance = variances.number(line);
    if (!a.account && !cost && !variance) continue;
    postings.put_number(line, e.add(a, cost));
    owed += cost;
    // A lot that keeps its cost has them from the start: the price may be corrected later.
    if (!variance && !keeps_lot_cost(bill, line)) continue;
    const composite_account told = account(m.own.variance_account, line);
    variance_postings.put_number(line,
                                 e.add(told.account ? told : e.completed(m.variance_account), variance));
    counter_postings.put_number(line, e.add(e.completed(varied_account(f, line, a)), -variance));
  }
  postings.put_into(bill, text::line_posting);
  variance_postings.put_into(bill, text::variance_posting);
  counter_postings.put_into(bill, text::variance_posting_2);
  const auto add_sum = [&](amount sum, const composite_account& a, int field) {
    // A sum of zero leaves no posting number, which show_foot has to allow for.
    if (!sum) return;
    put_number_in(bill, field, 1, e.add(a, sum));
    owed += sum;
  };
  add_sum(m.bill.freight.in(screen).number(), account(m.bill.freight_account), text::freight_posting);
  if (m.has_tax) add_sum(m.own.tax_total.in(screen).number(), e.completed(m.tax_account), text::tax_posting);
  // Posted last, when the sum is complete: with the minus, the whole entry comes to zero.
  put_number_in(bill, text::account_posting, 1, e.add(account(m.at.header_account), -owed));
  return owed;
}

// The head --------------------------------------------------------------------------------------------------

std::uint32_t typed_letters(const filing& f) {
  // These flags are set by the program's own steps, so letters typed for them on the screen are
  // dropped.
  constexpr std::uint32_t told_here = bill_flag::voided | bill_flag::refiled | bill_flag::debit_memo |
                                      bill_flag::credit_memo | bill_flag::on_hold;
  return flags_from_text(bill_of(f.notes).bill.flags.in(f.screen.get()).text().c_str()) & ~told_here;
}

// "4711,4712": each can be found.
void store_vendors_numbers(const filing& f) {
  std::string rest = bill_of(f.notes).bill.vendors_number.in(f.screen.get()).text();
  column numbers;
  while (!rest.empty()) {
    // "4711, ,4712," gives two numbers: blanks around them go, and empty parts take no place in
    // the column.
    if (const std::string number = get::trimmed(get::before(rest, ',')); !number.empty())
      numbers.put(numbers.lines() + 1, number);
    rest = get::behind(rest, ',');
  }
  numbers.put_into(f.record.get(), text::vendors_number);
}

}

bool leaves_closed_orders(const filing& f) {
  const std::uint32_t letters = typed_letters(f);
  // receipts_of reads from the record, so the lines have to be written there before the question
  // can be answered. store_bill writes them again.
  store_seed_lines(bill_of(f.notes), f.screen.get(), f.old_record.get(), f.record.get(), columns);
  const std::uint32_t before = bill_letters(f.old_record.get());
  // A voided purchase holds nothing on its orders, so its new version is compared with no receipts
  // at all.
  const record_buffer* const standing = before & bill_flag::voided ? nullptr : f.old_record.get();
  return has_closed_rest(head_of_receipt(f, letters), receipts_of(standing, before),
                         receipts_of(f.record.get(), letters));
}

bool may_receive_again(const bill_block& m) {
  const record_buffer* const bill = m.working_record;
  const std::vector<receipt_line> lines = receipts_of(bill, bill_letters(bill));
  // Stops at the first order that is refused. If no order has been served since, the answer is yes
  // without a question.
  return std::ranges::all_of(
      orders_served_since({m.database, m.doc_address}, lines),
      [](const std::string& order) { return delivers_too_much_again("Order " + order); });
}

// How much of what a stored line has received the lines that are for the same one of the order leave by now.
static double share_given_up(const bill_block& m, const receipt_line& l) {
  // If a stored line was for 100 and the screen now has 60 for the same order line, 0.4 of it is
  // given up. More than 100 gives 0, never less.
  amount stays = 0;
  for (int line = last_line(m); line; --line) {
    const bool is_same = m.own.order.link(line) == l.order &&
                         std::atoi(m.own.order_line.text(line).c_str()) == l.wanted.number;
    if (!is_same) continue;
    // Other units or PLS can't be set against the stored quantity, so nothing counts as given up.
    if (m.seed.unit.text(line) != l.wanted.unit.unit || !m.seed.is_pls.empty(line)) return 0;
    stays += m.seed.second.quantity(line);
  }
  return l.wanted.quantity > 0
             ? std::clamp(1 - static_cast<double>(stays) / quantity_one / l.wanted.quantity, 0.0, 1.0)
             : !stays;
}

record_ptr order_at_hand(const bill_block& m, mlDMA order) {
  const record_buffer* const bill = m.working_record;
  const std::uint32_t letters = bill_letters(bill);
  std::vector<receipt_line> given_up;
  // A new purchase has taken nothing from the order yet, and a voided one no longer has; neither
  // can give anything back.
  if (m.doc_address && !(letters & bill_flag::voided)) given_up = receipts_of(bill, letters);
  for (receipt_line& l : given_up) {
    served s = served_in(l.taken);
    const double share = share_given_up(m, l);
    // Each part that served the order shrinks by the same share, so the text handed on tells only
    // what the screen has let go.
    for (serving& part : s.by) part.quantity *= share;
    l.taken = text_of(s);
  }
  return order_without(m.database, order, given_up);
}

bool store_bill(filing& f) {
  const bill_block& m = bill_of(f.notes);
  record_buffer *bill = f.record.get(), *screen = f.screen.get();
  const column amounts(screen, m.at.amount);
  column variances(screen, m.own.variance_sum);
  const std::uint32_t letters = typed_letters(f);
  store_vendors_numbers(f);
  store_seed_lines(m, screen, f.old_record.get(), bill, columns);
  // receive and move_goods read the lines that were just stored, and each needs the one before it
  // to have succeeded. The payment is replaced only where a standing version had one to replace.
  if (!receive(f, letters) || !move_goods(f, letters, amounts, variances) ||
      (stored_version_stands(f) && !pay_instead_of(m.database, f.address, f.old_record.get(), bill)))
    return false;
  journal_entry e{usual_parts({}, f.journal.get())};
  // fill_entry runs as an argument here and fills e, which move_payments and post_bill need. It
  // also needs the variances as move_goods has left them.
  store_paid(f, letters, bill_flag::on_hold, fill_entry(f, e, amounts, variances));
  store_currency(f, figures_of(m), m.in_stored_currency, false);
  move_payments(f, text::account_posting, e);
  return post_bill(f, e);
}

// What a purchase that is filed again has moved is compared with its new version.
bool unpost_bill(filing& f, undo why) {
  if (why == undo::refile) return true;
  const int db = f.notes.database;
  const record_buffer* const bill = f.old_record.get();
  if (stored_version_stands(f)) {
    const std::uint16_t received_on = day_in(bill, seed_purchase::fixed::received_on),
                        billed_on = day_in(f.journal.get(), tj::fixed::date),
                        day = received_on ? received_on : billed_on;
    // The empty lists take the place of a new version: compared with them, all that the old one
    // received and moved is to be taken back.
    std::vector<receipt_line> no_receipts;
    const std::vector<lot_move> before = stored_moves(f);
    std::vector<lot_move> no_moves;
    const refiled_moves undone{moved_by::purchase, f.address, 0, before, before, no_moves, billed_on, day};
    if (!receive_on_orders({db, f.address}, stored_receipts(f), no_receipts) ||
        !post_lot_move(db, document_of(f, day), before, no_moves) || !explain_corrections(db, undone) ||
        !pay_instead_of(db, f.address, bill, nullptr))
      return false;
    tell_of_followers(db, undone);
  }
  // Only removal releases the payments; after a void they stay with the purchase.
  if (why == undo::remove) release_payments(f);
  return true;
}

// Defined here because the table of columns is local to this file, while show_bill needs it from
// outside.
void show_seed_columns(const bill_block& m) { show_seed_lines(m, m.working_record, columns); }

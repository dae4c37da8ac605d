/*
 * Changes what one line of a document has cost, or what a lot is worth, and carries the change
 * through the document's postings, its journal and the lot. correct_cost is the way in for a user:
 * it reads the document without locks, asks, and then does the work again on locked records inside
 * posting_lot_entries. Lines that follow their lot come in by put_line_worth and put_late_cost
 * without questions. All but the lot's own correction go through `correction`: find must run
 * first, since it sets the postings, the place of the fields and the sign that the other methods
 * read. The journal is written before the document, and the lot gets its gain last.
 */
#include "recosting.h"

#include <cmath>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "bookkit/period.h"
#include "commission.h"
#include "following.h"
#include "get/common.h"
#include "global_record.h"
#include "grkit/packages.h"
#include "inside.h"
#include "lot_entries.h"
#include "paid_loads.h"
#include "postings/postings.h"
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/defaults.h"
#include "tables/ee.h"
#include "tables/gl.h"
#include "tables/lot.h"
#include "tables/process.h"
#include "tables/seed_entry.h"
#include "tables/seed_invoice.h"
#include "tables/seed_purchase.h"
#include "tables/tj.h"
#include "tables/variety.h"

namespace {

// How much more a lot is worth than its lines say: older corrections of its cost have posted nothing. `late`
// is what purchases have posted for seed that was sold before it came: only the costs of those sales can
// explain it.
struct lead_of_lot {
  amount unposted = 0, late = 0;
  std::uint16_t day = 0;  // of the last correction
};
// Takes the worth of the lines off the worth of the stock. A lot that stands at 130.00, with lines
// that make 100.00, leads by 30.00. The quantities are taken off the same way to tell whether the
// lines account for the whole stock. If they don't, the sum that is stored with the lot is used
// instead. The day is that of the last correction in the order of the lines.
lead_of_lot lead_of(int db, mlDMA lot) {
  const seed_goods goods(lot, db);
  const std::vector<lot_line> lines = lines_of_lot(db, lot);
  lead_of_lot lead{.unposted = total(worth_of_stock(goods)), .late = unexplained(lines)};
  amount left = stock_of(goods);
  for (const lot_line& l : lines) {
    lead.unposted -= l.worth;
    left -= l.quantity;
    if (l.kind == cost_of::lot) lead.day = l.day;
  }
  // Where documents are missing, they don't tell its worth either.
  if (left) lead.unposted = number_in(goods.record(), lot::text::corrected);
  return lead;
}

// Zero is stored as empty text, so a lot whose corrections are all posted has nothing in this
// field.
void put_unposted(record_buffer* lot, amount cents) {
  occ_put_text2(lot, lot::text::corrected, 1, cents ? std::to_string(cents).c_str() : "");
}

// What a lot is worth more or less than was paid for it, when nobody has told yet why.
bool post_variance(int db, const lot_move& m, std::uint16_t day, const char* told = entry_of::sold,
                   amount cost = 0) {
  // `cost` goes into the entry as it is; correct_lot gives the cost that the user told, and the
  // others leave it at 0.
  return post_lot_entry(db, {entry_of::cost, day, m, variance_account(db), told, cost});
}

// Address 0 gives a null pointer without a read, so callers test the pointer and not the address.
record_ptr lock(int db, mlDMA address) { return record_ptr(address ? rcredl(db, address) : nullptr); }

// The question, and who may answer it.
struct document_kind {
  int kind;
  const char *name, *log;
  std::uint32_t area;
  int function;
  std::uint32_t right;
};
// correct_cost refuses a kind that has no row here, but apply uses the row it finds without a
// test. A new kind of document therefore needs a row before a correction of it may reach apply.
// FROM and TO lines of sheets have kinds of their own with the same rights.
constexpr document_kind kinds[] = {
    {cost_of::purchase, "purchase", "VB", area::purchases, right_to::purchase_invoices, may::refile},
    {cost_of::sheet, "process", "PROCESS", area::inventory, right_to::processing, may::edit},
    {cost_of::sheet_made, "process", "PROCESS", area::inventory, right_to::processing, may::edit},
    {cost_of::invoice, "sales", "NV", area::sales, right_to::sales_invoices, may::refile},
    {cost_of::entry, "inventory", "JN", area::ledger, right_to::journal, may::refile},
    {cost_of::lot, "lot", "LOT", area::inventory, right_to::items, may::refile},
};

// What is changed together.
struct correction {
  int db;
  // Only a reference is kept, so what was asked must live as long as the correction does.
  const cost_correction& asked;
  // `entry` is set for sheets alone, whose journal is found through it. Elsewhere it stays null,
  // and write and only_moves tell sheets by that.
  record_ptr document = nullptr, entry = nullptr, journal = nullptr;
  // Tells in which fields this kind of document keeps its lot, variety, quantity, cost and move.
  // It is null until find has got the document.
  const line_place* place = nullptr;
  int line = 0;  // in `document`
  // Numbers of postings in `journal`, counted from 1; 0 means that the line has none.
  int stock_posting = 0, counter_posting = 0;
  int sign = 1;  // of the stock's posting
  int journal_flags = 0;
  // correct_cost fills this before anything is changed; the other callers leave it empty.
  lead_of_lot lead;
  bool is_told = false;  // by somebody, and doesn't follow the lot any more
  cost_split like = {};  // how its worth is made up now, when that has changed

  bool find(bool with_locks);
  void find_sheet_line();
  bool may_begin_postings() const;
  bool only_moves() const;
  int begin_posting(int field, composite_account, int of_company);
  void begin_postings();
  seed_goods goods() const;
  record_buffer* told_in() const { return document.get(); }
  std::optional<amount> cost_in_line_unit() const;
  amount new_worth(amount cost) const;
  amount drop_variance();
  void begin_variance(const composite_account& counter);
  void settle_variance(amount paid, const lot_move&);
  bool vary_bill_of_load(amount more);
  void settle_rest(const lot_move&);
  void renew_taxes(amount before, amount now);
  bool keeps_price() const;
  bool was_taken() const;
  void forget_usual_cost(lot_move&) const;
  cost_split change_postings(amount worth);
  cost_split change_move(amount worth);
  bool change_lot(const cost_split&) const;
  bool apply(amount cost, amount worth);
  void forget_currency() const;
  void settle_payment() const;
  void mark_corrected() const;
  bool write();
};

// Line n of the entry has two places there; TO lines stand behind the FROM lines.
void correction::find_sheet_line() {
  const int from = std::max(occ_count_values(document.get(), process::value::from_variety),
                            occ_count_values(document.get(), process::value::from_lot)),
            n = (asked.line + 1) / 2;
  place = n <= from ? &of_from : &of_to;
  line = n <= from ? n : n - from;
  const int first = 2 * n - 1, is_from = n <= from;
  stock_posting = posting_in(entry.get(), seed_entry::text::line_posting, first + is_from);
  counter_posting = posting_in(entry.get(), seed_entry::text::line_posting, first + !is_from);
  sign = is_from ? -1 : 1;
}

// Gives false also after it has filled in most of the fields. Callers may then still ask
// only_moves, which works on what was found up to there. With locks, the document is locked first,
// then the entry of a sheet, then the journal.
bool correction::find(bool with_locks) {
  const auto get = [&](mlDMA at) { return with_locks ? lock(db, at) : read(db, at); };
  document = get(asked.document);
  if (!document) return false;
  const record_buffer* const r = document.get();
  mlDMA journal_at = occ_value(r, 1, 1);
  line = asked.line;
  switch (asked.kind) {
    case cost_of::purchase:
      place = &of_purchase;
      stock_posting = posting_in(r, seed_purchase::text::line_posting, line);
      counter_posting = posting_in(r, seed_purchase::text::account_posting, 1);
      break;
    case cost_of::invoice:
      place = &of_invoice;
      stock_posting = posting_in(r, seed_invoice::text::stock_posting, line);
      counter_posting = posting_in(r, seed_invoice::text::cost_posting, line);
      // A sale credits the stock, so a positive worth is posted there as a negative amount.
      sign = -1;
      break;
    case cost_of::entry:
      place = &of_entry;
      stock_posting = posting_in(r, seed_entry::text::line_posting, line);
      // The two postings of an entry's line stand side by side. When the first is missing this
      // gives 1, which does no harm to the test below, since that wants both.
      counter_posting = stock_posting + 1;
      // A line of an entry can go either way, and only its stored quantity tells which.
      if (stored_move(0, 0, text_in(r, place->moved, line)).quantity < 0) sign = -1;
      break;
    default:
      entry = get(occ_value(r, process::value::entry, 1));
      journal_at = occ_value(entry.get(), seed_entry::value::journal, 1);
      find_sheet_line();
  }
  journal = get(journal_at);
  const mlDMA lot = occ_value(r, place->lot, line);
  // When the caller names a lot, the line must still have just that one, or the document has
  // changed since. Without a name any lot or variety will do.
  const bool is_there = asked.lot ? lot == asked.lot : lot || occ_value(r, place->variety, line);
  return journal && is_there && ((stock_posting && counter_posting) || may_begin_postings());
}

// Seed that was sold before anybody knew its cost has left its lot, and posted nothing for it.
bool correction::may_begin_postings() const {
  return asked.kind == cost_of::invoice && !text_in(told_in(), place->moved, line).empty();
}

// Lines of sheets that are kept out of the accounts take their worth along from lot to lot.
bool correction::only_moves() const {
  // Call it after find, also when that has failed. Without a document there is no entry, and the
  // test of `entry` ends the matter before the document is read.
  const int account = place == &of_from ? process::value::from_offset : process::value::to_account;
  return entry && journal && !stock_posting && !counter_posting && occ_value(told_in(), account, line) &&
         !text_in(told_in(), place->moved, line).empty();
}

// What was sold costs the department that has sold it.
int correction::begin_posting(int field, composite_account a, int of_company) {
  // An account that neither the lot nor the variety has comes from the company's defaults. Centres
  // come from the goods' account first, for a sale then from the invoice, and at last from the
  // global record.
  if (!a.account) a = company_account(db, of_company);
  if (!a.centres[0] && asked.kind == cost_of::invoice)
    for (int n = 0; n < std::ssize(a.centres); ++n)
      a.centres[n] = occ_value(document.get(), seed_invoice::value::centres, n + 1);
  if (!a.centres[0]) a.centres[0] = get_global_record()->default_centre;
  // The new posting stands behind the last one, with 0 until the caller knows its sum. Its number
  // is put into the document's line, where posting_in finds it the next time.
  const int posting = occ_count(journal.get(), tj::text::amount) + 1;
  put_number_in(journal.get(), tj::text::amount, posting, 0);
  occ_put_value(journal.get(), tj::value::account, posting, a.account);
  for (int n = 0; n < std::ssize(a.centres); ++n)
    occ_put_value(journal.get(), tj::value::centre_1 + n, posting, a.centres[n]);
  put_number_in(document.get(), field, line, posting);
  return posting;
}

// Only an invoice gets past find without both postings, so the fields of invoices are enough here.
// For the other kinds this returns at once.
void correction::begin_postings() {
  if (stock_posting && counter_posting) return;
  counter_posting = begin_posting(seed_invoice::text::cost_posting,
                                  account_of(goods(), lot::accounts::cost, variety::accounts::cost),
                                  defaults::accounts::cost_of_sales);
  stock_posting = begin_posting(seed_invoice::text::stock_posting,
                                account_of(goods(), lot::accounts::inventory, variety::accounts::inventory),
                                defaults::accounts::inventory);
}

// The lot goes before the variety, as the account, the unit and the package may be the lot's own.
seed_goods correction::goods() const {
  const mlDMA lot = occ_value(told_in(), place->lot, line);
  return {lot ? lot : occ_value(told_in(), place->variety, line), db};
}

// asked.cost is per unit of the goods in their own package, while the line may have been typed in
// another unit. to_uomf turns `cost` into that in place. Nothing is returned when the two units
// can't be converted, and correct_cost then fails before it has changed anything.
std::optional<amount> correction::cost_in_line_unit() const {
  const seed_goods goods = this->goods();
  const std::string unit = text_in(told_in(), place->unit, line);
  double cost = static_cast<double>(asked.cost) / quantity_one;
  const seed_unit of_line{unit.empty() ? "L" : unit,
                          SeparateHowpak(text_in(told_in(), place->package, line)).package};
  if (!to_uomf(nullptr, {goods.unit(), own_package(goods)}, of_line, goods, &cost)) return std::nullopt;
  return std::llround(cost * quantity_one);
}

// Without any quantity a line is for one.
amount correction::new_worth(amount cost) const {
  // Where the place has a point, the text is a decimal number and must be scaled: 2.5 at a cost of
  // 4.00 gives 10.00. Elsewhere the text is a scaled whole number already, and its sign is
  // dropped, since `sign` tells the direction.
  const std::string typed = text_in(told_in(), place->quantity, line);
  const amount quantity = typed.empty()      ? quantity_one
                          : place->has_point ? std::llround(num_text_to_double(typed.c_str()) * quantity_one)
                                             : std::abs(text_to_int64(typed.c_str()));
  return rounded_product(quantity, cost, units_in_cent);
}

// By how much the price differed from what the variety should cost. The lot gets all that was paid from now
// on.
amount correction::drop_variance() {
  // Both postings are set to 0 and the sum is given back for the lot. If 120.00 was paid and the
  // lot had 100.00, they hold 20.00 and -20.00, and the result is 20.00.
  amount dropped = 0;
  for (const int field : {seed_purchase::text::variance_posting, seed_purchase::text::variance_posting_2})
    if (const int n = posting_in(document.get(), field, line)) {
      dropped = number_in(journal.get(), tj::text::amount, n);
      put_number_in(journal.get(), tj::text::amount, n, 0);
    }
  return -dropped;  // the last one was taken off the stock
}

// Purchases that cost what they should may have no postings for a variance.
void correction::begin_variance(const composite_account& counter) {
  using text = seed_purchase::text;
  // Does nothing when the line has these postings already, or when no account for variances is set
  // up. Callers must therefore look again whether there is a posting before they use it.
  const composite_account of_variances = variance_account(db);
  if (posting_in(document.get(), text::variance_posting, line) || !of_variances.account) return;
  begin_posting(text::variance_posting, of_variances, defaults::accounts::cost_variance);
  begin_posting(text::variance_posting_2, counter, defaults::accounts::inventory);
}

// The lot keeps its cost, whatever was paid.
void correction::settle_variance(amount paid, const lot_move& moved) {
  using text = seed_purchase::text;
  begin_variance(account_of(goods(), lot::accounts::inventory, variety::accounts::inventory));
  if (!posting_in(document.get(), text::variance_posting, line)) return;
  // The sums replace what stood there, so this may run again with the same result. With 120.00
  // paid and 100.00 in the lot, 20.00 goes to the variance and -20.00 to the stock; the two cancel
  // out, and the journal stays in balance.
  const amount variance = paid - total(moved.cents);
  for (const auto& [field, sum] :
       {std::pair{text::variance_posting, variance}, {text::variance_posting_2, -variance}})
    put_number_in(journal.get(), tj::text::amount, posting_in(document.get(), field, line), sum);
}

// The account that owes for a load which came with its cost pays what it owes, whatever the grower bills.
// False: the purchase is no such bill.
bool correction::vary_bill_of_load(amount more) {
  using text = seed_purchase::text;
  const int variance = posting_in(document.get(), text::variance_posting, line),
            counter = posting_in(document.get(), text::variance_posting_2, line);
  const auto account = [&](int n) { return occ_value(journal.get(), tj::value::account, n); };
  const record_ptr charged = read(db, account(stock_posting));
  const bool is_stock = fixed_int(charged.get(), gl::fixed::flags) & gl::flags::inventory;
  // Such a bill is charged to an account that isn't stock, and its second variance posting is on
  // that same account. Without the last test a variance against the inventory would be taken for
  // one.
  if (is_stock || !variance || account(counter) != account(stock_posting)) return false;
  // Adds to what is there. When a bill rises by 30.00, change_postings has charged 30.00 more to
  // the account already; the counter takes 30.00 off again, and the variance bears it.
  for (const auto& [n, sum] : {std::pair{variance, more}, {counter, -more}})
    put_number_in(journal.get(), tj::text::amount, n, number_in(journal.get(), tj::text::amount, n) + sum);
  return true;
}

// Of a sale: what it has cost stays, and the stock is credited with what its lot has lost.
void correction::settle_rest(const lot_move& moved) {
  // A posting for the rest is begun only when there is something late. One that exists is written
  // even with 0, or an old sum would stay.
  if (!posting_in(document.get(), seed_invoice::text::rest_posting, line)) {
    if (!moved.late.cents) return;
    begin_posting(seed_invoice::text::rest_posting, variance_account(db), defaults::accounts::cost_variance);
  }
  const int rest_posting = posting_in(document.get(), seed_invoice::text::rest_posting, line);
  // Cost, stock and rest must come to nothing together: a sale that costs 100.00, of which its lot
  // gave 80.00, has 100.00, -80.00 and -20.00.
  put_number_in(journal.get(), tj::text::amount, stock_posting, total(moved.cents));
  put_number_in(journal.get(), tj::text::amount, rest_posting, moved.late.cents);
}

// Free seed, and what went back to the vendor, follows what its lot costs. He gets or pays what he did.
bool correction::keeps_price() const {
  const lot_move moved = stored_move(0, 0, text_in(told_in(), place->moved, line));
  return asked.kind == cost_of::purchase && !is_told &&
         (moved.at_own_cost || (moved.like_lot && moved.quantity < 0));
}

// Sold, used or given back: such lines explain late costs.
bool correction::was_taken() const {
  return sign < 0 || stored_move(0, 0, text_in(told_in(), place->moved, line)).quantity < 0;
}

// Category by category, as two splits with the same total can still differ.
cost_split difference(const cost_split& now, const cost_split& before) {
  cost_split more;
  for (int c = 0; c < cost_category::count; ++c) more[c] = now[c] - before[c];
  return more;
}

// Somebody has told another cost, or the line follows its lot from now on.
void correction::forget_usual_cost(lot_move& moved) const {
  // The old at_usual_cost decides whether the line follows its lot from now on, so it is read
  // before it is cleared.
  moved.like_lot = !is_told && (moved.like_lot || moved.at_usual_cost);
  moved.at_usual_cost = false;
}

// Gives by how much the line has changed the stock's worth.
cost_split correction::change_postings(amount worth) {
  const auto posted = [&](int n) { return number_in(journal.get(), tj::text::amount, n); };
  const std::string text = text_in(told_in(), place->moved, line);
  lot_move moved =
      stored_move(occ_value(told_in(), place->variety, line), occ_value(told_in(), place->lot, line), text);
  // The flag of the account, not the kind of the document, tells whether the line was charged to
  // stock. A purchase that was charged elsewhere doesn't change the worth of its lot.
  const record_ptr account = read(db, occ_value(journal.get(), tj::value::account, stock_posting));
  const bool is_stock = fixed_int(account.get(), gl::fixed::flags) & gl::flags::inventory,
             is_purchase = asked.kind == cost_of::purchase;
  const cost_split before = moved.cents;
  // The stock posting and the vendor's stay as they are here; the variance takes up the distance
  // to the lot's new cost.
  if (keeps_price()) {
    moved.cents = split_like(worth, total(like) ? like : before);
    settle_variance(is_stock ? posted(stock_posting) : 0, moved);
    occ_put_text2(told_in(), place->moved, line, moved.as_text().c_str());
    return difference(moved.cents, before);
  }
  // The cost is split between the lot and the rest. A sale that took seed leaves its lot's part
  // alone and puts the whole change into the rest: with -80.00 from the lot and a new worth of
  // 100.00, the rest becomes -20.00. Where seed came back, the rest stays and the lot's part
  // changes.
  if (asked.kind == cost_of::invoice && moved.late.is_any()) {
    if (moved.quantity < 0)  // its lot is empty, whatever the seed has cost
      moved.late.cents = -worth - total(before);
    else
      moved.cents = split_like(-worth - moved.late.cents, total(like) ? like : before);
    put_number_in(journal.get(), tj::text::amount, counter_posting, worth);
    settle_rest(moved);
    occ_put_text2(told_in(), place->moved, line, moved.as_text().c_str());
    return difference(moved.cents, before);
  }
  const amount of_variance = is_purchase && !moved.at_own_cost ? drop_variance() : 0;
  // The counter posting of a purchase is the vendor's, one for the whole document, so only the
  // difference may go there. Setting it to the line's worth would wipe out the other lines. For a
  // sale at -80.00 that now costs 100.00 the change is -20.00, and the cost posting rises by
  // 20.00.
  const amount change = sign * worth - posted(stock_posting);
  put_number_in(journal.get(), tj::text::amount, stock_posting, posted(stock_posting) + change);
  put_number_in(journal.get(), tj::text::amount, counter_posting, posted(counter_posting) - change);
  // Seed at its own cost gets this far only when somebody has told its price, as keeps_price has
  // caught the rest. The lot keeps its worth then, and the return below reports no gain.
  if (is_purchase && moved.at_own_cost && !vary_bill_of_load(change))
    settle_variance(is_stock ? posted(stock_posting) : 0, moved);
  if (text.empty() || moved.at_own_cost || !is_stock) return {};
  // A lot with 100.00 from a purchase of 120.00, which now comes to 130.00, gets 10.00 of change
  // and 20.00 of dropped variance, and so 130.00 in all.
  amount more = change + of_variance;
  // The dropped variance holds the late costs too, so they are taken off before late_part divides
  // the true change. With 100.00 in the lot, 20.00 late and a price that is 10.00 higher, `more`
  // is 30.00 and late_part gets 10.00. If 2.00 of that is late, 22.00 is late and the lot has
  // 108.00.
  if (is_purchase && moved.late.is_any()) {
    moved.late.cents += late_part(moved, more - moved.late.cents);
    more -= moved.late.cents;
  }
  moved.cents = split_like(total(before) + more, total(like) ? like : before);
  forget_usual_cost(moved);
  // drop_variance has set both postings to 0, so the late part must be posted again, now against
  // the new sums.
  if (is_purchase && moved.late.is_any()) settle_variance(posted(stock_posting), moved);
  occ_put_text2(told_in(), place->moved, line, moved.as_text().c_str());
  return difference(moved.cents, before);
}

cost_split correction::change_move(amount worth) {
  // There are no postings to change here, so the worth goes into the stored move and into the
  // sheet's entry. Its two places are asked.line and the next one, with opposite sums, so
  // asked.line must be the first of its pair.
  lot_move moved =
      stored_move(occ_value(told_in(), place->variety, line), occ_value(told_in(), place->lot, line),
                  text_in(told_in(), place->moved, line));
  const cost_split before = moved.cents;
  moved.cents = split_like(sign * worth - moved.late.cents, before);
  forget_usual_cost(moved);
  occ_put_text2(told_in(), place->moved, line, moved.as_text().c_str());
  put_number_in(entry.get(), seed_entry::text::amount, asked.line, worth);
  put_number_in(entry.get(), seed_entry::text::amount, asked.line + 1, -worth);
  return difference(moved.cents, before);
}

// Where the user has told the lot's new cost first, it has that already.
bool correction::change_lot(const cost_split& gained) const {
  // `gained` has the sign that the stock sees. Nothing is moved when the journal is voided, or
  // when the line has changed its worth in no category.
  const bool is_voided = fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided;
  if (is_voided || gained == cost_split{}) return true;
  std::vector<lot_move> moves(
      1, {occ_value(told_in(), place->variety, line), occ_value(told_in(), place->lot, line)});
  // Of a gain of 50.00 that the lot has to 30.00 already, 30.00 goes off its unposted sum and
  // 20.00 is moved. Moving all of it would count the 30.00 twice.
  const amount known = known_part(total(gained), lead.unposted), rest = total(gained) - known;
  if (const record_ptr lot = known ? lock(db, moves[0].lot) : nullptr) {
    put_unposted(lot.get(), lead.unposted - known);
    // The lot is written back before post_lot_move, which is told addresses only and can't see
    // this copy.
    if (!rcwrt(db, lot.get())) return false;
  }
  moves[0].cents = known ? split_like(rest, gained) : gained;
  if (!post_lot_move(db, {.address = asked.document}, {}, moves)) return false;
  // A line that took seed may at last explain what purchases have posted late. That part is taken
  // off the lot again by an entry of its own, on the day of the last correction if that is still
  // open, else on the document's.
  const amount explained = was_taken() ? known_part(rest, lead.late) : 0;
  moves[0].cents = split_like(-explained, gained);
  const auto day = static_cast<std::uint16_t>(fixed_int(journal.get(), tj::fixed::date));
  return !explained || post_variance(db, moves[0], is_open(lead.day) ? lead.day : day);
}

// A purchase that was paid isn't any more when it comes to other money. What is paid at once, from a cash
// account, always is.
void correction::settle_payment() const {
  // Must run after renew_taxes, which also changes what the vendor's posting owes. A purchase paid
  // with 100.00 that now comes to 110.00 loses its mark, and gets it back when it comes to 100.00
  // again.
  const amount owed = -number_in(journal.get(), tj::text::amount, counter_posting);
  const record_ptr credited = read(db, occ_value(journal.get(), tj::value::account, counter_posting));
  const bool was_paid =
                 fixed_int(document.get(), seed_purchase::fixed::flags) & seed_purchase::flags::paid_up,
             at_once = was_paid && !(fixed_int(credited.get(), gl::fixed::flags) & gl::flags::payable);
  if (at_once) put_fixed_int(document.get(), seed_purchase::fixed::paid, owed);
  const amount paid = fixed_int(document.get(), seed_purchase::fixed::paid);
  // Zero doesn't count as paid, even when nothing is owed.
  const bool is_paid = paid && paid == owed;
  const auto mark = [&](record_buffer* r, fixed_place place_of_flags, std::int64_t bit) {
    const std::int64_t flags = fixed_int(r, place_of_flags);
    put_fixed_int(r, place_of_flags, is_paid ? flags | bit : flags & ~bit);
  };
  mark(document.get(), seed_purchase::fixed::flags, seed_purchase::flags::paid_up);
  mark(journal.get(), tj::fixed::flags, tj::flags::paid);
}

bool correction::write() {
  // A voided journal is taken back again once it is written, so that the correction doesn't bring
  // it to life. The flag is read before tj_write gets the record. The chain below stops at the
  // first failure, and the caller must then fail as well.
  const std::int64_t was_voided = fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided;
  if (entry)
    occ_put_text2(entry.get(), seed_entry::text::unit_cost, asked.line,
                  occ_text(document.get(), place->cost, line));
  return tj_write(db, journal.get()) && (!was_voided || tj_take_back(db, journal.get())) &&
         (!entry || rcwrt(db, entry.get())) && rcwrt(db, document.get());
}

// What is kept back from the vendor, or comes on top, follows the line's amount, as long as it was what its
// rate makes.
void correction::renew_taxes(amount before, amount now) {
  using text = seed_purchase::text;
  constexpr amount rate_one = 1000000, rounding = 1;
  record_buffer* const r = document.get();
  const auto post = [&](int posting, amount more) {
    for (const auto& [n, sum] : {std::pair{posting, more}, {counter_posting, -more}})
      put_number_in(journal.get(), tj::text::amount, n, number_in(journal.get(), tj::text::amount, n) + sum);
  };
  const amount rate = number_in(r, text::line_tax_rate, line), tax = number_in(r, text::line_tax, line);
  // A tax that somebody has typed differs from what the rate makes, and stays. At a rate of 50000,
  // a line of 200.00 has 10.00 of tax; when it rises to 300.00 the tax becomes 15.00, and the
  // vendor's posting takes the other side of the 5.00.
  if (const int n = posting_in(r, text::tax_posting, 1);
      n && tax && std::abs(tax - rounded_product(before, rate, rate_one)) <= rounding) {
    const amount due = rounded_product(now, rate, rate_one);
    put_number_in(r, text::line_tax, line, due);
    post(n, due - tax);
  }
  // A commission stands on the line right behind the seed and is known by its description. A line
  // with a variety of its own is no commission, whatever it says.
  const std::optional<double> share = commission_share(text_in(r, text::description, line + 1));
  const int n = posting_in(r, text::line_posting, line + 1);
  if (!share || !n || occ_value(r, seed_purchase::value::variety, line + 1)) return;
  const amount kept_back = -number_in(journal.get(), tj::text::amount, n);
  if (std::abs(kept_back - percentage_of(before, *share)) > rounding) return;
  // At 2 percent, 4.00 kept back from 200.00 becomes 6.00 from 300.00: the posting goes from -4.00
  // to -6.00, and the vendor's changes by 2.00 the other way. The price is negative because the
  // line reduces what he gets.
  const amount due = percentage_of(now, *share);
  put_number_in(r, text::unit_price, line + 1, -due * (quantity_one / money_one));
  post(n, kept_back - due);
}

// The vendor's own figures don't hold any more: the purchase is shown as the books have it from now on.
void correction::forget_currency() const {
  using text = seed_purchase::text;
  for (const int field : {text::currency, text::exchange_rate, text::foreign_price, text::foreign_amount,
                          text::foreign_freight})
    occ_put_text(document.get(), field, 0, "");
}

std::uint16_t day_of(const correction& c) {
  return static_cast<std::uint16_t>(fixed_int(c.journal.get(), tj::fixed::date));
}

// An invoice tells that it isn't as it was filed first.
void correction::mark_corrected() const {
  const auto add = [&](fixed_place flags, std::int64_t bit) {
    put_fixed_int(document.get(), flags, fixed_int(document.get(), flags) | bit);
  };
  if (asked.kind == cost_of::invoice) add(seed_invoice::fixed::flags, seed_invoice::flags::refiled);
  if (asked.kind == cost_of::purchase) add(seed_purchase::fixed::flags, seed_purchase::flags::refiled);
}

// `cost`: per unit of the line
bool correction::apply(amount cost, amount worth) {
  // Reads both records afresh, as the copies held here are about to change; the log and
  // pay_loads_anew need the state before.
  const record_ptr document_before = read(db, asked.document),
                   journal_before = read(db, head_of(journal.get())->address);
  // Asked before change_postings, which can turn a line at its usual cost into one that follows
  // its lot. The answer would be another one afterwards.
  const bool is_repriced = !keeps_price();
  if (is_repriced) put_number_in(document.get(), place->cost, line, cost);
  mark_corrected();
  const bool has_postings = !only_moves();
  if (has_postings) begin_postings();
  // Read after begin_postings, which may just have given the line its stock posting, and before
  // change_postings puts another sum there.
  const amount posted_before = posted_amount(journal.get(), stock_posting);
  const cost_split gained = has_postings ? change_postings(worth) : change_move(worth);
  if (asked.kind == cost_of::purchase && is_repriced) {
    forget_currency();
    renew_taxes(posted_before, number_in(journal.get(), tj::text::amount, stock_posting));
    settle_payment();
  }
  // The lot follows only once the documents are written. A TO line may also be what loads were
  // paid by, so those are paid anew at the end. The log is written when all of this has succeeded.
  if (!write() || !change_lot(gained) ||
      (place == &of_to && !pay_loads_anew(db, asked.document, document_before.get(), document.get())))
    return false;
  const char* const log = std::ranges::find(kinds, asked.kind, &document_kind::kind)->log;
  log_change(document_before.get(), document.get(), log, ee::action::cost_corrected);
  log_change(journal_before.get(), journal.get(), (std::string("TJ of ") + log).c_str(),
             ee::action::cost_corrected);
  return true;
}

// The questions ---------------------------------------------------------------------------------------------

bool is_in_period(std::uint16_t day, int kind) {
  // A day outside the period can still be agreed to while periods aren't locked; with the lock it
  // is refused without a question.
  if (is_open(day)) return true;
  if (!period_is_locked())
    return ask_yes_no(message::caution, "Document date is outside current period - change its cost anyway");
  show_alert(alert::refusal, kind == cost_of::invoice
                                 ? "Document date is outside current period.\rYou can't make this adjustment."
                                 : "Document date is outside current period\rYou can't make this adjustment");
  return false;
}

// The one that was asked for, or what the user types in its place.
std::optional<amount> agreed_cost(const document_kind& kind, amount cost) {
  constexpr std::uint32_t digits = 1024;
  char text[40];
  const std::string shown = num_text_scale_down(int64_to_text(cost, text, 31), quantity_decimals, 31);
  if (ask_yes_no(digits, ("Change " + std::string(kind.name) + " cost to " + shown).c_str())) return cost;
  char typed[40] = "";
  if (!ask_text(digits, "Enter new cost or [Esc] without changing", 0, 0, typed, "0123456789.",
                sizeof typed - 1))
    current_pws()->reqevent = field_event::none;  // Esc was for the question, not for the screen
  // Empty input means no change at all, while a typed 0 is a cost of zero and goes on.
  if (trimmed(typed).empty()) return std::nullopt;
  return std::llround(num_text_to_double(typed) * quantity_one);
}

bool correct_lot(int db, mlDMA address, amount cost) {
  // The entry is dated today, so it is today that must lie in the period, whatever days the lot's
  // documents have.
  const std::uint16_t day = today();
  if (!is_in_period(day, cost_of::lot)) return false;
  return posting_lot_entries(db, [&] {
    const record_ptr lot = lock(db, address), before = read(db, address);
    if (!lot) return false;
    const seed_goods goods(lot.get());
    const amount by_documents = worth_when_followed(db, address);
    cost_split worth = worth_of_stock(goods);
    // Takes the worth back to what the entries have brought so far. If the lot shows 130.00 with
    // 30.00 unposted, that is 100.00; a new cost that makes it 150.00 then posts 50.00, and
    // put_unposted below can clear the 30.00.
    worth[cost_category::seed] -= lead_of(db, address).unposted;
    if (!put_lot_cost(lot.get(), static_cast<double>(cost) / quantity_one)) return false;
    // The worth that was told before must go first, or worth_of_stock wouldn't reckon with the new
    // cost.
    occ_put_text(lot.get(), lot::text::worth, 0, "");
    lot_move more{.variety = occ_value(lot.get(), lot::value::variety, 1), .lot = address};
    more.cents = worth_of_stock(seed_goods(lot.get()));
    for (int c = 0; c < cost_category::count; ++c) {
      // The lot keeps what it had before, category by category, and the entry below brings the
      // difference.
      put_number_in(lot.get(), lot::text::worth, c + 1, worth[c]);
      more.cents[c] -= worth[c];
    }
    put_unposted(lot.get(), 0);
    // A lot without stock gets the new cost, but it isn't kept as one that somebody has told, and
    // the entry gets 0 for it.
    const bool has_stock = stock_of(goods) > 0;
    if (has_stock) put_number_in(lot.get(), lot::text::told_cost, 1, cost);
    // The two sums make the new worth. The entry's wording depends on how that compares with what
    // the documents alone would give, not with what the lot had before.
    const bool is_more = total(worth) + total(more.cents) > by_documents;
    const char* const told = is_more ? entry_of::told_more : entry_of::told_less;
    if (!rcwrt(db, lot.get()) ||
        (total(more.cents) && !post_variance(db, more, day, told, has_stock ? cost : 0)))
      return false;
    log_change(before.get(), read(db, address).get(), "LOT", ee::action::cost_corrected);
    return true;
  });
}

}

// Gives false when the user declines or lacks the right as well as when writing fails, so it means
// no more than that nothing was changed for good.
bool correct_cost(int db, const cost_correction& asked) {
  const auto kind = std::ranges::find(kinds, asked.kind, &document_kind::kind);
  if (kind == std::end(kinds) || !user_has_right(kind->area, kind->function, kind->right)) return false;
  if (asked.kind == cost_of::lot) return correct_lot(db, asked.document, asked.cost);
  // Read without locks, so that nobody has to wait while the questions are on the screen.
  correction shown{db, asked};
  if (!shown.find(false)) {
    // The document is tested first, because `place` is null when there is none.
    const bool is_another = asked.lot && (!shown.document || occ_value(shown.told_in(), shown.place->lot,
                                                                       shown.line) != asked.lot);
    show_alert(alert::refusal,
               is_another ? "This document was changed meanwhile" : "This line has posted no cost");
    return false;
  }
  if (!is_in_period(day_of(shown), asked.kind)) return false;
  const std::optional<amount> cost = agreed_cost(*kind, asked.cost);
  if (!cost) return false;
  // Whoever waited for it would keep the numbers of entries from all others.
  if (TestLock(db, asked.document, lock_mode::tell, nullptr, 0, nullptr)) return false;
  const mlDMA lot = occ_value(shown.told_in(), shown.place->lot, shown.line);
  // The correction refers to this copy, which has the cost that was agreed on and lives until the
  // postings are done.
  cost_correction agreed = asked;
  agreed.cost = *cost;
  return posting_lot_entries(db, [&] {
    // Everything is read again, now with locks, and find fails if the line has another lot by now.
    // The lead is worked out before the document changes, since its lines are part of the sum.
    correction c{.db = db, .asked = agreed, .lead = lot ? lead_of(db, lot) : lead_of_lot{}, .is_told = true};
    if (!c.find(true)) return false;
    const std::optional<amount> in_line = c.cost_in_line_unit();
    return in_line && c.apply(*in_line, c.new_worth(*in_line)) &&
           (!lot || keep_told_cost(db, lot, day_of(c)));
  });
}

// Lines that follow -----------------------------------------------------------------------------------------

bool may_change_costs() {
  // Wants the rights for all rows together, while correct_cost asks only for that of the document
  // at hand.
  return std::ranges::all_of(
      kinds, [](const document_kind& k) { return user_has_right(k.area, k.function, k.right); });
}

// A day before the period is never open. One after its end is, as long as periods aren't locked,
// and a last day of 0 means that there is no end.
bool is_open(std::uint16_t day) {
  std::uint16_t last = 0;
  return day >= current_period(&last) && (!last || day <= last || !period_is_locked());
}

// A trial without locks that changes nothing; the cost of 0 isn't looked at. only_moves must stand
// second, since it needs what find has read.
bool may_change_worth(int db, const lot_line& l) {
  const cost_correction asked{l.kind, l.document, l.line, 0, l.lot};
  correction c{db, asked};
  return c.find(false) || c.only_moves();
}

// False also when there is no lot at that address.
bool put_last_cost(int db, mlDMA used_up, double cost) {
  const record_ptr lot = lock(db, used_up);
  return lot && put_lot_cost(lot.get(), cost) && rcwrt(db, lot.get());
}

// The quantity must not be 0. Seed that was taken has both numbers negative, so the cost comes out
// positive: -50.00 for -20 units is 2.50.
double cost_of_part(amount worth, amount quantity) {
  return static_cast<double>(worth) / money_one / (static_cast<double>(quantity) / quantity_one);
}

// What is put into a lot that was used up, or is oversold, costs what the last of it did.
static bool keep_last_cost(int db, const lot_line& l, amount worth) {
  // Concerns only lines that took seed from a lot with nothing left in it. With stock left, the
  // lot's cost follows from that.
  if (l.quantity >= 0 || !l.lot || stock_of(seed_goods(l.lot, db)) > 0) return true;
  return put_last_cost(db, l.lot, cost_of_part(worth, l.quantity));
}

// `worth` has the sign that the lot sees, negative for what was taken; c.sign turns it into the
// positive worth that apply expects. `shown`, when it isn't 0, is used for the price on the line
// only.
bool put_line_worth(int db, const lot_line& l, amount worth, const cost_split& like, amount shown) {
  const cost_correction asked{l.kind, l.document, l.line, 0, l.lot};
  correction c{.db = db, .asked = asked, .like = like};
  if (!c.find(true) && !c.only_moves()) return false;
  const std::string moved = text_in(c.told_in(), c.place->moved, c.line);
  const lot_move m = stored_move(0, 0, moved);
  const bool is_same = m.quantity == l.quantity && posted_by(m) == l.worth;
  if (!moved.empty() && !is_same) return false;  // it was changed meanwhile
  // For a line of 40 units this is 40.00, so a worth of 100.00 gives a cost of 2.50 per unit of
  // the line. A line that comes to nothing gets a cost of 0 and isn't divided by.
  const amount one = c.new_worth(quantity_one);  // what the line comes to at 1.00 a unit
  const amount cost = one ? rounded_product(shown ? shown : worth, quantity_one, one) : 0;
  return c.apply(std::abs(cost), c.sign * worth) && keep_last_cost(db, l, worth);
}

// Sets the lot's part and the late part as they are given, while the line's price stays. The first
// find only tells whether the line can change at all; when the second fails, with locks, that is
// an error.
bool put_late_cost(int db, const lot_line& l, const cost_split& cents, const late_cost& late) {
  const bool is_sale = l.kind == cost_of::invoice;
  const cost_correction asked{l.kind, l.document, l.line, 0, l.lot};
  correction c{.db = db, .asked = asked};
  if (!c.find(false)) return true;  // an old one that can't change
  if (!c.find(true)) return false;
  const record_ptr before = read(db, l.document);
  lot_move m = stored_move(0, l.lot, text_in(c.told_in(), c.place->moved, c.line));
  // Kept before the new split replaces it, as the lot must get just the difference.
  const cost_split had = m.cents;
  m.cents = cents;
  m.late = late;
  c.begin_postings();
  // For a sale the cost posting stays, and the stock and the rest share it anew. For the others
  // the variance takes what was paid beyond the lot's part.
  if (is_sale)
    c.settle_rest(m);
  else
    c.settle_variance(number_in(c.journal.get(), tj::text::amount, c.stock_posting), m);
  occ_put_text2(c.told_in(), c.place->moved, c.line, m.as_text().c_str());
  log_change(before.get(), c.told_in(), is_sale ? "NV" : "VB", ee::action::cost_corrected);
  return c.write() && c.change_lot(difference(m.cents, had));
}

bool pay_more_for_load(int db, const lot_line& bill, amount more) {
  const cost_correction asked{bill.kind, bill.document, bill.line, 0, bill.lot};
  correction c{db, asked};
  if (!c.find(true)) return false;
  const record_ptr before = read(db, bill.document);
  // The counter must be on the account that the bill was charged to, as vary_bill_of_load knows
  // such a bill by that.
  c.begin_variance(posted_account(c.journal.get(), c.stock_posting));
  // The minus turns the direction: the account of the load is charged with `more`, and the
  // variance is credited with it. What the grower is owed stays.
  if (!c.vary_bill_of_load(-more)) return false;
  c.mark_corrected();
  log_change(before.get(), c.told_in(), "VB", ee::action::cost_corrected);
  return c.write();
}

// Nothing to correct counts as done and posts no entry. The sum is spread over the categories as
// the lot's present worth is, and a day that isn't open any more gives way to today.
bool correct_lot_by(int db, mlDMA lot, amount cents, std::uint16_t day, const char* why) {
  if (!cents) return true;
  const seed_goods goods(lot, db);
  lot_move m{.variety = occ_value(goods.record(), lot::value::variety, 1), .lot = lot};
  m.cents = split_like(cents, worth_of_stock(goods));
  return post_variance(db, m, is_open(day) ? day : today(), why);
}

bool clear_empty_lot(int db, mlDMA lot, std::uint16_t day, const refiled_moves* filing) {
  // Asked twice, and it reads the lot anew each time, because correct_followers may have changed
  // it in between. While there is stock, nothing counts as left over.
  const auto left_in_it = [&] {
    const seed_goods goods(lot, db);
    return stock_of(goods) ? 0 : total(worth_of_stock(goods));
  };
  if (!left_in_it()) return true;
  const auto is_filed = [&](const followed_line& l) { return filing && l.line.document == filing->document; };
  const std::vector<followed_line> lines = lines_that_follow(db, lot, filing);
  // Sheets that took from this lot may still change their worth, and that explains part of what is
  // left. What the filing itself corrects is kept apart, as it is on its way already.
  amount of_filed = 0, of_others = 0;
  for (const followed_line& l : lines)
    if (l.line.kind == cost_of::sheet && l.line.lot == lot && !l.is_closed)
      (is_filed(l) ? of_filed : of_others) += l.line.worth - l.worth;
  // The other sheets are corrected at once where that is allowed, and are then in the lot's worth.
  // Where it isn't, their share stays in the sum below and isn't posted as a variance.
  if (of_others && may_follow_now(db, lines, filing)) {
    if (!correct_followers(db, lot, lines, filing)) return false;
    of_others = 0;
  }
  // If 10.00 is left, and a sheet in this filing stands at -100.00 but is due to have -107.00, it
  // will take 7.00 more. Only 3.00 goes to the variance; posting all 10.00 would leave the lot at
  // -7.00 later.
  const amount sold = left_in_it() - of_filed - of_others;
  return !sold || posting_lot_entries(db, [&] { return correct_lot_by(db, lot, -sold, day); });
}

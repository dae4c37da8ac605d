// A sheet in the books: what its lines move, and its entry with the journal record.
#include <cmath>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "grkit/packages.h"
#include "modules/document/journal.h"
#include "seedstock/lot_entries.h"
#include "seedstock/order_links.h"
#include "seedstock/recosting.h"
#include "seedstock/when_filed.h"
#include "tables/gl.h"
#include "tables/lot.h"
#include "tables/seed_entry.h"
#include "tables/tj.h"
#include "worked_lines.h"

using text = process::text;

// Any non-zero result means yes, as the flag is masked out of the account's flags and turned into
// a bool.
bool is_inventory(int db, mlDMA account) {
  return fixed_int(read_of(db, T_GL, account).get(), gl::fixed::flags) & gl::flags::inventory;
}

namespace {

// A day of 0 counts as not given: `rcd` wins when it is set, otherwise `date` is taken, and the
// result is still 0 when both lack one.
std::uint16_t day_of(const record_buffer* sheet) {
  const std::uint16_t own = day_in(sheet, process::fixed::rcd);
  return own ? own : day_in(sheet, process::fixed::date);
}

moving_document document_of(const record_buffer* sheet, mlDMA address) {
  const bool tells_origin = list_shares_item(occ_text(sheet, text::types, 1), "0,6,B");
  return {address, text_in(sheet, text::document) + "/" + text_in(sheet, text::number), day_of(sheet),
          tells_origin};
}

// Takes the moves from the line texts without asking whether the sheet is in the books. That lets
// move_lots read a voided version through it, while stored_moves gives nothing for such a version.
std::vector<lot_move> moves_of(const record_buffer* sheet) {
  std::vector<lot_move> moves;
  for (const sheet_side side : sides)
    for (const sheet_line& l : sheet_lines(sheet, side))
      if (!l.moved.empty()) {
        // Lines with an empty `moved` text are left out, so a position in this list is no line
        // number.
        moves.push_back(stored_move(l.variety, l.lot, l.moved));
        moves.back().tells_origin = side == sheet_side::to;
      }
  return moves;
}

}

std::vector<lot_move> stored_moves(const record_buffer* sheet) {
  return is_in_books(sheet) ? moves_of(sheet) : std::vector<lot_move>();
}

namespace {

// Blends and cleaned seed are often sold before their sheet is filed: those sales get their cost now.
void settle_late_costs(worked_sheet& w, const std::vector<lot_move>& former) {
  // Holds pointers into the worked lines, so that settle_oversold gets the moves themselves and
  // not copies. Lines that are unposted or whose cents come to zero have no cost to hand on.
  std::vector<lot_move*> given;
  for (worked_line& l : w.lines[number_of(sheet_side::to)])
    if (l.has_moved && !l.is_unposted && total(l.move.cents)) given.push_back(&l.move);
  settle_oversold(w.p.db, w.p.journal ? head_of(w.p.journal)->address : 0, former, stored_moves(w.p.stored),
                  given);
}

// `lot`: whose seeds a pound has.
double cost_of_pound(const worked_line& w, const seed_goods& lot) {
  // Costs are kept as whole numbers scaled by quantity_one, so this division gives the cost of one
  // unit before it is converted to pounds. A conversion that fails gives 0.
  double cost = static_cast<double>(w.line.cost) / quantity_one;
  seed_unit unit = w.line.in_unit();
  // A unit that begins with U or E says nothing about its size, so without a package on the line
  // the goods' own package has to stand in before the conversion.
  const bool is_packed = unit.unit.starts_with('U') || unit.unit.starts_with('E');
  if (is_packed && unit.package.empty()) unit.package = own_package(w.goods);
  const quiet_units quiet;
  return to_uomf(nullptr, unit, {"L"}, lot, &cost) ? cost : 0;
}

// A bag of 80,000 seeds is one in each lot, whatever it weighs there.
bool costs_what_went_in(const worked_sheet& w, const worked_line& made) {
  // Two costs rounded to four decimals may differ by one in the last place: 1.2345 and 1.2346
  // agree within 0.00011, 1.2345 and 1.2347 don't. The bit above 0.0001 absorbs the error of
  // doubles.
  constexpr double last_digit = 0.00011;
  return std::ranges::any_of(w.lines[0], [&](const worked_line& from) {
    // For the same variety both costs are converted with the seeds per pound of the lot that was
    // made, so that a difference in seed size between the lots doesn't look like a difference in
    // cost.
    const bool is_same_variety = from.line.variety == made.line.variety;
    return std::abs(cost_of_pound(from, is_same_variety ? made.goods : from.goods) -
                    cost_of_pound(made, made.goods)) <= last_digit;
  });
}

// Nobody has typed a cost on the TO line: it costs what its lot does or, where that has cost nothing, what
// went in. Of a line that was filed before, it counts what was so then, whatever lies in the lot by now,
// unless another process was meant.
bool leans_on_lot(const worked_sheet& w, const worked_line& made) {
  // Without a lot there is nothing to lean on, and a line that takes seed out, moves none or comes
  // back is settled as not leaning.
  if (!made.line.lot || made.move.quantity <= 0 || w.comes_back(made)) return false;
  bool has_leant = false;
  const record_buffer* const former = w.p.former ? w.p.former : w.p.stored;
  // When the kind of process has changed, the loop below gets a null sheet, hence no lines, and
  // the line is judged as if it were new.
  const bool is_same_process = former && has_spreading_type(former) == has_spreading_type(w.p.now);
  for (const sheet_line& l : sheet_lines(is_same_process ? former : nullptr, sheet_side::to)) {
    if (l.lot != made.line.lot || l.moved.empty()) continue;
    // If the lot stands on several former lines, the one with the unchanged cost decides at once;
    // without such a line, the last one read is remembered for the test below.
    has_leant = stored_move(0, 0, l.moved).like_lot;
    if (l.cost == made.line.cost) return has_leant;
  }
  // A lot with a cost decides first. A line that differs from it can still lean if it did so
  // before and costs what went in, since the lot's cost may have moved in the meantime.
  const double due = w.cost_in_lot(made);
  if (due > 0) return comes_to(made, due) || (has_leant && costs_what_went_in(w, made));
  // A line that comes to nothing has no cost of its own that could speak against the lot.
  if (!sheet_amount(made.line)) return true;
  return costs_what_went_in(w, made);
}

// A load at its grower's price that fills its lot alone, or lies there with seed that has cost nothing. Of a
// load that was filed before, it counts what was so then.
bool is_at_usual_cost(const worked_sheet& w, const worked_line& made) {
  if (!made.line.lot || made.move.quantity <= 0 || made.exact_cost == 0) return false;
  // This is read before move_lots posts, so the stock still holds what the version in the books
  // has put there.
  amount others = stock_of(made.goods);
  for (const sheet_line& l : sheet_lines(w.p.former ? w.p.former : w.p.stored, sheet_side::to)) {
    if (l.lot != made.line.lot || l.moved.empty()) continue;
    const lot_move before = stored_move(0, 0, l.moved);
    if (before.at_usual_cost) return true;
    // Takes this sheet's own earlier load off the stock. If 500 lie in the lot and the stored
    // version brought those 500, `others` is 0 and the load fills its lot alone. A voided version
    // has no share in the stock, so nothing is taken off for it.
    if (w.p.stored) others -= before.quantity;
  }
  return others <= 0 || w.cost_in_lot(made) <= 0;
}

// The lots whose seed goes in at another cost than it has there, for a message. Somebody has typed that cost,
// or the lot's own has changed while the sheet was typed.
std::string lots_at_another_cost(const worked_sheet& w) {
  // Looks at FROM lines that really take seed and have some left to take it from. Differences up
  // to rounding_of_cost are passed over, because a cost with few decimals can't give the exact
  // worth.
  std::string names;
  for (const worked_line& l : w.lines[number_of(sheet_side::from)]) {
    const bool takes_seed = l.has_moved && l.move.quantity && !l.is_unposted;
    if (!takes_seed || !l.line.lot || w.left_for(l).quantity <= 0) continue;
    if (std::abs(l.cents - w.own_worth(l)) > rounding_of_cost(l.line.quantity))
      names += (names.empty() ? "" : ", ") + l.goods.number();
  }
  return names;
}

// Moves the seed of both sides through the lots and leaves the posted moves in the worked lines,
// where post_sheet has put_moves pick them up. Both sides must have been worked out before. On
// false, the caller must give up the filing, as lots may have been changed by then.
bool move_lots(worked_sheet& w) {
  // Gathered before anything is posted, since it compares with the worth the lots have now, and
  // told at the end, when the posting has succeeded. A sheet that was filed before gets no such
  // message.
  const std::string at_another_cost = w.p.former || w.p.stored ? "" : lots_at_another_cost(w);
  // Unlike `before` further down, this includes the moves of a voided version. For a sheet that is
  // un-voided, `former` is therefore filled while `before` is empty, and that difference is how
  // the case is recognized below.
  const std::vector<lot_move> former = moves_of(w.p.former ? w.p.former : w.p.stored);
  settle_late_costs(w, former);
  // `moving` and `moves` run in step: moves[n] is the copy that is posted for the line moving[n].
  // Whatever is added to one must be added to the other.
  std::vector<worked_line*> moving;
  std::vector<lot_move> moves;
  for (const sheet_side side : sides)
    for (worked_line& l : w.lines[number_of(side)]) {
      if (!l.has_moved || l.line.is_blank()) continue;
      l.move.tells_origin = side == sheet_side::to;
      // Both questions look at the lot as it lies before post_lot_move, so they have to be
      // answered in this loop.
      l.move.like_lot = side == sheet_side::to && leans_on_lot(w, l);
      l.move.at_usual_cost = side == sheet_side::to && is_at_usual_cost(w, l);
      moving.push_back(&l);
      moves.push_back(l.move);
    }
  // What has to be taken out of the lots again: the moves of the version in the books, and nothing
  // if there is none.
  const std::vector<lot_move> before = stored_moves(w.p.stored);
  if (!post_lot_move(w.p.db, document_of(w.p.now, w.p.address), before, moves)) return false;
  // What lies there now tells nothing about a sheet that is un-voided.
  if (before.empty() && !former.empty())
    for (std::size_t n = 0; n < moves.size(); ++n) moves[n].like_lot = moving[n]->move.like_lot;
  // Built after the posting, so that `moves` has the outcome and not the first guess.
  refiled_moves refiled{moved_by::sheet,
                        w.p.address,
                        w.p.journal ? head_of(w.p.journal)->address : 0,
                        former,
                        before,
                        moves,
                        day_in(w.p.now, process::fixed::date)};
  refiled.is_blend = w.p.is_blend;
  // For a part, neither the corrections nor the followers are dealt with here.
  if (!w.p.is_part) {
    if (!explain_corrections(w.p.db, refiled)) return false;
    tell_of_followers(w.p.db, refiled);
  }
  if (!at_another_cost.empty()) tell_other_cost(at_another_cost, "taken at another cost than it has");
  // enter_line reads the late cents from these moves, so the posted version has to go back into
  // the lines before the entry is filled.
  for (std::size_t n = 0; n < moves.size(); ++n) moving[n]->move = moves[n];
  return true;
}

// The entry -------------------------------------------------------------------------------------------------

struct entry_columns {
  column quantity, posting, unit, package, cost, without_postings;
};

// Gives a line two rows, `at` for its account and at + 1 for its offset. The goods, quantity and
// cost stand in the first. A blank line writes nothing, but its two rows stay reserved.
void enter_line(const sheet_posting& p, const worked_line& w, sheet_side side, int at, entry_columns& c,
                journal_entry& journal) {
  const sheet_line& l = w.line;
  if (l.is_blank()) return;
  occ_put_value(p.entry, seed_entry::value::variety, at, l.variety);
  if (l.lot) occ_put_value(p.entry, seed_entry::value::lot, at, l.lot);
  // Seed that goes in leaves the stock, so 100 on a FROM line are entered as -100.
  c.quantity.put_number(at, side == sheet_side::from ? -l.quantity : l.quantity);
  c.unit.put(at, l.unit);
  c.package.put(at, l.place);
  c.cost.put_number(at, l.cost);
  // A sheet outside the books still shows its goods in the entry, but it gets no postings.
  if (!w.posts || !is_in_books(p.now)) return;
  // Without a value the amounts are kept in the entry as a pair that cancels out, and the journal
  // gets nothing.
  if (!has_value(p.now, l)) {
    c.without_postings.put_number(at, w.cents);
    c.without_postings.put_number(at + 1, -w.cents);
    return;
  }
  // An account that was named is posted even with zero cents, so that the entry can show it. The
  // offset gets the same cents with the other sign, which keeps the journal in balance.
  if (w.cents || l.account.account)
    c.posting.put_number(at, journal.add(journal.completed(l.account), w.cents));
  if (w.cents || l.offset.account)
    c.posting.put_number(at + 1, journal.add(journal.completed(l.offset), -w.cents));
  // The part that came late goes on to the variance account. With 5000 cents of which 300 are
  // late, the account gets 5000 and -300, the offset -5000 and the variance 300: together zero.
  if (!w.move.late.cents) return;
  journal.add(journal.completed(l.account), -w.move.late.cents);
  journal.add(journal.completed(variance_account(p.db)), w.move.late.cents);
}

bool fill_entry(const worked_sheet& w) {
  const sheet_posting& p = w.p;
  journal_entry journal{usual_parts({}, p.journal)};
  entry_columns c;
  int at = 1;
  for (const sheet_side side : sides)
    for (const worked_line& l : w.lines[number_of(side)]) {
      enter_line(p, l, side, at, c, journal);
      // Counts for blank lines too, so the rows follow from the line's place: the third line that
      // is walked has rows 5 and 6.
      at += 2;
    }
  occ_put_text2(p.entry, seed_entry::text::kind, 1, "PROCESS");
  c.quantity.put_into(p.entry, seed_entry::text::quantity);
  c.posting.put_into(p.entry, seed_entry::text::line_posting);
  c.unit.put_into(p.entry, seed_entry::text::unit);
  c.package.put_into(p.entry, seed_entry::text::package);
  c.without_postings.put_into(p.entry, seed_entry::text::amount);
  c.cost.put_into(p.entry, seed_entry::text::unit_cost);
  using is = seed_entry::flags;
  const bool no_value = list_shares_item(occ_text(p.now, text::types, 1), sheet_class::without_value);
  put_fixed_int(p.entry, seed_entry::fixed::flags,
                is::inventory_change | (no_value ? is::without_value : 0) | (p.stored ? is::refiled : 0));
  const std::uint16_t done = day_in(p.now, process::fixed::date),  // a planned blend may have none yet
      day = done ? done : day_in(p.now, process::fixed::started);
  // Journal lines were gathered in enter_line, so this has to follow the loop. An address of 0
  // means that nothing was written and makes the whole filing fail.
  const mlDMA written = post_on_entry(p, journal, p.name, day, p.journal);
  if (written) occ_put_value(p.entry, seed_entry::value::journal, 1, written);
  return written;
}

}

// Gives null for a voided record, so that callers treat the sheet as one that has nothing in the
// books. The pointer still belongs to `f` and is good as long as that keeps its old record.
const record_buffer* standing_version(const filing& f) {
  const bool is_voided = fixed_int(f.old_record.get(), process::fixed::flags) & process::flags::voided;
  return is_voided ? nullptr : f.old_record.get();
}

// Ties the journal to the entry through the address of p.entry, which must therefore exist
// already. `previous` is the journal record that this one follows, or null for a further one, as
// in add_charge.
mlDMA post_on_entry(const sheet_posting& p, journal_entry& journal, mlDMA name, std::uint16_t day,
                    record_buffer* previous) {
  return post_entry(p.db, head_of(p.entry)->address, journal,
                    {.name = name, .kind = tj::flags::normal, .day = day, .source = tj::kind::entry},
                    previous);
}

// As if the sheet had never filled it. `stored`: the version in the books, of which that lot knows nothing
// then.
static bool empty_lot(const sheet_posting& p, mlDMA lot, record_ptr& stored) {
  // Read once and then shared: a second lot of the same sheet has to find the record in which the
  // first one is already cleared.
  if (p.stored && !stored) stored = read_of(p.db, T_PROCESS, p.address);
  std::vector<lot_move> moved = stored_moves(stored.get()), none;
  // Keeps the moves of this lot, so that the sheet's other lots aren't touched by the posting
  // below.
  std::erase_if(moved, [&](const lot_move& m) { return m.lot != lot; });
  if (stored && !post_lot_move(p.db, document_of(stored.get(), p.address), moved, none)) return false;
  for (const sheet_side side : sides) {
    std::vector<sheet_line> lines = sheet_lines(stored.get(), side);
    for (sheet_line& l : lines)
      if (l.lot == lot) l.moved.clear();
    if (stored) put_sheet_lines(stored.get(), side, lines);
  }
  // Locked after post_lot_move and not before, so that the record read here has what the posting
  // wrote.
  record_ptr emptied = lock_of(p.db, T_LOT, lot);
  if (!emptied) return false;
  forget_stock(emptied.get());
  return rcwrtd(p.db, emptied);
}

// A lot that was made with the sheet in a unit which no line has any more was made by a slip: it is kept in
// that of its line, unless another document has moved its seed since.
static bool settle_units(const sheet_posting& p, record_ptr& stored) {
  const std::vector<sheet_line> from = sheet_lines(p.now, sheet_side::from),
                                to = sheet_lines(p.now, sheet_side::to);
  const auto is_counted_in = [&](const std::string& unit) {
    return std::ranges::count(from, unit, &sheet_line::unit) ||
           std::ranges::count(to, unit, &sheet_line::unit);
  };
  const auto is_own = [&](const lot_line& l) { return l.document == p.address; };
  // True from the inner function means that the line is done or needs nothing; the first false
  // stops the walk and fails the filing.
  return std::ranges::all_of(to, [&](const sheet_line& l) {
    if (!p.made || !p.made->has(l.lot)) return true;
    const seed_goods goods = l.goods(p.db);
    const std::string unit = goods.unit();
    // A lot in its variety's usual unit is left alone even if no line counts in it. For blends
    // that is no excuse.
    const bool is_usual = !p.is_blend && unit == variety_unit(goods.variety());
    if (is_usual || is_counted_in(unit)) return true;
    // An empty first_cost is taken as a sign that no seed has come in yet, so the unit can be
    // changed without emptying the lot first.
    const bool was_filled = !text_in(goods.record(), lot::text::first_cost).empty();
    if (was_filled && !std::ranges::all_of(lines_of_lot(p.db, l.lot), is_own)) return true;
    if (was_filled && !empty_lot(p, l.lot, stored)) return false;
    record_ptr lot = lock_of(p.db, T_LOT, l.lot);
    if (!lot) return false;
    // If the lot was made in U and the sheet has nothing but lines in L by now, it becomes a lot
    // in L, and settle_lot works on it under the new unit.
    occ_put_text2(lot.get(), lot::text::unit, 1, l.unit.c_str());
    return rcwrtd(p.db, lot) && settle_lot(p.db, l.lot);
  });
}

// Files the sheet with its lots, contracts, lists and entry, in that order. The steps after a
// failure are skipped, but those before it aren't undone here, so a caller must treat false as a
// failure of the whole.
bool post_sheet(const sheet_posting& posting) {
  sheet_posting p = posting;
  record_ptr stored;
  if (!settle_units(p, stored)) return false;
  // The copy `p` exists for this: it must point to the version without the emptied lots. That
  // record belongs to the local `stored`, so neither `p` nor `w` may outlive this call, and `w`
  // has to be made after this line.
  if (stored) p.stored = p.former = stored.get();
  worked_sheet w(p);
  if (is_in_books(p.now)) {
    // Both sides are needed before move_lots, which compares the cost of what was made with that
    // of what went in.
    if (!w.work_out(sheet_side::from) || !w.work_out(sheet_side::to)) return false;
    w.pass_unposted_on();
    if (!move_lots(w)) return false;
    w.put_moves();
  } else if (!unpost_lots(p.db, p.address, p.stored)) {
    return false;
  }
  return receive_contracts(p) && relist_document(p.db, p.address, p.stored, p.now) && fill_entry(w);
}

// Posts an empty list over the stored moves, which takes them out of the lots. A sheet that isn't
// in the books has nothing there and succeeds at once. With is_part the corrections and followers
// are left out, as in move_lots.
bool unpost_lots(int db, mlDMA address, const record_buffer* stored, bool is_part) {
  if (!is_in_books(stored)) return true;
  std::vector<lot_move> none;
  const std::vector<lot_move> before = stored_moves(stored);
  refiled_moves undone{
      moved_by::sheet, address, 0, before, before, none, day_in(stored, process::fixed::date)};
  undone.is_blend = list_shares_item(occ_text(stored, text::types, 1), "0,B");
  if (!post_lot_move(db, document_of(stored, address), before, none)) return false;
  if (is_part) return true;
  if (!explain_corrections(db, undone)) return false;
  tell_of_followers(db, undone);
  return true;
}

// The counterpart of post_sheet for a sheet that goes away: with no new version, contracts and
// lists lose what the stored one gave them. The entry isn't touched.
bool unpost_sheet(int db, mlDMA address, const record_buffer* stored, bool is_part) {
  return unpost_lots(db, address, stored, is_part) &&
         receive_contracts({.db = db, .address = address, .stored = stored}) &&
         relist_document(db, address, stored, nullptr);
}

bool add_charge(const sheet_posting& p, mlDMA name, std::uint16_t day, std::vector<posting_line> lines) {
  // A part of 0 means that no centre was given, so the default fills it in before the lines move
  // into the journal.
  for (posting_line& l : lines)
    if (!l.part[0]) l.part[0] = get_global_record()->default_centre;
  journal_entry journal{.lines = std::move(lines)};
  const mlDMA written = post_on_entry(p, journal, name, day, nullptr);
  // The first place is kept for the journal that fill_entry writes, even while it is empty: with 0
  // or 1 values the charge goes to place 2, with 2 values to place 3.
  const int next = std::max(occ_count_values(p.entry, seed_entry::value::journal), 1) + 1;
  if (written) occ_put_value(p.entry, seed_entry::value::journal, next, written);
  return written;
}

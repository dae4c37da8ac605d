// Bills of materials: sheets that tell what is to be blended. They hold what is still to do, so each blend
// that is made by one takes its quantities off, and gives them back with its last trace.
#include <cmath>
#include "alerts/alerts.h"
#include "grkit/packages.h"
#include "grmix.h"
#include "modules/document/finding.h"
#include "modules/document/open_orders.h"
#include "seedstock/varieties.h"
#include "tables/name.h"
#include "tables/variety.h"

using text = process::text;
using value = process::value;

namespace {

// A voided bill of materials has both flags and fails this comparison, so it can't be picked for a
// blend. renew_bill asks for the first flag alone.
bool is_bill(const record_buffer* sheet) {
  using is = process::flags;
  return (fixed_int(sheet, process::fixed::flags) & (is::bill_of_materials | is::voided)) ==
         is::bill_of_materials;
}

// What blends take off it -----------------------------------------------------------------------------------

constexpr int billed_text(sheet_side side) {
  return side == sheet_side::from ? text::from_billed : text::to_billed;
}

// By its lot, else by its variety, else by what that is called. -1: none.
std::ptrdiff_t line_on_bill(int db, const std::vector<sheet_line>& bill, const sheet_line& l) {
  // Two varieties of one specie meet here, whatever the case of its letters.
  const auto called = [&](mlDMA variety) {
    return in_capitals(trimmed(text_in(read_of(db, T_ITEM, variety).get(), variety::text::specie)));
  };
  const auto at = [&](const auto& fits) {
    const auto found = std::ranges::find_if(bill, fits);
    return found == bill.end() ? -1 : found - bill.begin();
  };
  // Lots are compared only where the line has one, else it would match the first bill line without
  // a lot. A lot that the bill doesn't name is still looked for by its variety.
  if (l.lot)
    if (const auto n = at([&](const sheet_line& b) { return b.lot == l.lot; }); n >= 0) return n;
  if (const auto n = at([&](const sheet_line& b) { return b.variety == l.variety; }); n >= 0) return n;
  const std::string name = called(l.variety);
  // Without this test, varieties that tell no specie would match one another.
  return name.empty() ? -1 : at([&](const sheet_line& b) { return called(b.variety) == name; });
}

// "4000000 U@50LB BAG": 400 of them. The bill may have been told in another unit since.
std::string taken_text(amount quantity, const seed_unit& in) {
  return std::to_string(quantity) + " " + in.unit + "@" + in.package;
}

// Goes by what take_off has noted on the stored blend, not by the blend's own quantities, so that
// lines which took nothing return nothing. A bill line with 600 left gets "4000000 U@50LB BAG"
// back and has 1000 again, if it is still told in that unit.
void give_back(int db, const record_buffer* blend, sheet_side side, std::vector<sheet_line>& bill) {
  const column taken(blend, billed_text(side));
  int n = 0;
  for (const sheet_line& l : sheet_lines(blend, side)) {
    // Counted before any line is skipped, because the notes stand by line number.
    amount quantity = taken.number(++n);
    const auto at = quantity ? line_on_bill(db, bill, l) : -1;
    if (at < 0) continue;
    // A note that is only a number counts as told in the unit of the bill's line.
    if (const std::string in = get::behind(taken[n], ' '); !in.empty())
      to_uom(&quantity, {get::before(in, '@'), get::behind(in, '@')}, bill[at].in_unit(), l.goods(db));
    bill[at].quantity += quantity;
  }
}

// A bill that is blended in thirds is done when the last one is: their quantities have four decimals.
bool is_rounding(amount rest, amount taken) {
  // Both limits must hold. Of 1000 in thirds of 333.3333 the last leaves 0.0001, which is
  // rounding. After a blend of 0.005 the same 0.0001 is more than a thousandth of it, and stays to
  // be done.
  constexpr amount thousandth = quantity_one / 1000;
  return std::abs(rest) <= thousandth && std::abs(rest) * 1000 <= std::abs(taken);
}

// Each line is taken off the bill in the bill's unit, and the same amount is noted on the blend
// for give_back. A blend may take more than is left: the bill's quantity then falls below zero.
void take_off(int db, record_buffer* blend, sheet_side side, std::vector<sheet_line>& bill) {
  column taken;
  int n = 0;
  for (const sheet_line& l : sheet_lines(blend, side)) {
    ++n;
    if (l.is_blank() || !l.quantity) continue;
    const auto at = line_on_bill(db, bill, l);
    // The blend goes on without that line: it takes nothing off and gets no note.
    if (at < 0) {
      show_alert(alert::plain, ("No match on bill of materials for " + l.goods(db).number()).c_str());
      continue;
    }
    amount quantity = l.quantity;
    if (!to_uom(&quantity, l.in_unit(), bill[at].in_unit(), l.goods(db))) continue;
    // With 333.3334 left and 333.3333 used, all of the 333.3334 is taken, so that the line ends at
    // zero. It is also what gets noted, so giving it back restores the line exactly.
    if (is_rounding(bill[at].quantity - quantity, quantity)) quantity = bill[at].quantity;
    bill[at].quantity -= quantity;
    taken.put(n, taken_text(quantity, bill[at].in_unit()));
  }
  taken.put_into(blend, billed_text(side));
}

// Only quantities change: all else of the bill's lines stays as it lies there.
void put_rest(record_buffer* bill, sheet_side side, const std::vector<sheet_line>& lines) {
  // A line that is used up is written as zero; only blank lines get no number.
  column quantities;
  for (int n = 1; n <= std::ssize(lines); ++n)
    if (!lines[n - 1].is_blank()) quantities.put_number(n, lines[n - 1].quantity);
  quantities.put_into(bill, columns_of(side).quantity);
}

// Either version may be null: without `stored` nothing is given back, without `now` nothing is
// taken. False means that the bill could not be listed or written.
bool renew_bill(int db, mlDMA address, const record_buffer* stored, record_buffer* now) {
  record_ptr bill = lock_of(db, T_PROCESS, address);
  // It is gone, or has been blended itself: what a blend has moved is no longer what there is to do.
  if (!bill || !(fixed_int(bill.get(), process::fixed::flags) & process::flags::bill_of_materials))
    return true;
  // Read while the bill is locked and still unchanged, so that relist_document gets its state
  // before and after.
  const record_ptr before = read_of(db, T_PROCESS, address);
  for (const sheet_side side : {sheet_side::from, sheet_side::to}) {
    std::vector<sheet_line> lines = sheet_lines(bill.get(), side);
    // Giving back comes first, so that a changed blend finds its own share on the bill again. With
    // 600 left after a blend of 400 that now uses 500, the line goes to 1000 and then to 500.
    if (stored) give_back(db, stored, side, lines);
    if (now) take_off(db, now, side, lines);
    put_rest(bill.get(), side, lines);
  }
  return relist_document(db, address, before.get(), bill.get()) && rcwrtd(db, bill);
}

}

// A version that isn't in the books counts as none, so a blend that leaves them gives all back,
// and one that enters them takes all anew.
bool match_bill(int db, const record_buffer* stored, record_buffer* now) {
  if (!is_in_books(stored)) stored = nullptr;
  if (!is_in_books(now)) now = nullptr;
  const mlDMA former = occ_value(stored, value::bill, 1), own = occ_value(now, value::bill, 1);
  // Only a bill that was exchanged is handled here. If it is the same one, a single call gives
  // back and takes off under one lock.
  if (former && former != own && !renew_bill(db, former, stored, nullptr)) return false;
  return !own || renew_bill(db, own, former == own ? stored : nullptr, now);
}

// The field -------------------------------------------------------------------------------------------------

namespace {

// Those of the customer, unless he is there because of the bill that is being replaced.
mlDMA pick_bill(const blend_block& m, const std::string& typed, const record_buffer* former) {
  // Zero lists the bills of all customers.
  const mlDMA wanted = is_brought(m.at.name, owner_of_sheet(former)) ? 0 : m.at.name.link();
  get::row_list list("Bills of materials", "", {{"Number", 100}, {"Customer", 250}, {"Description", 350}});
  index_cursor sheets(m.database, get::index_in(T_PROCESS, process::index::number));
  if (typed.empty())
    sheets.all();
  else
    sheets.begins(typed.c_str());
  for (mlDMA at = sheets.first(); at; at = sheets.next()) {
    const record_ptr r = read_of(m.database, T_PROCESS, at);
    if (!r || !is_bill(r.get())) continue;
    const mlDMA owner = owner_of_sheet(r.get());
    if (wanted && owner != wanted) continue;
    // The variety of the first finished line describes a bill that has no description itself.
    const record_ptr made = read_of(m.database, T_ITEM, occ_value(r.get(), value::to_variety, 1));
    const std::string described = text_in(r.get(), text::description);
    list.add(at, {text_in(r.get(), text::number),
                  text_in(read_of(m.database, T_NAME, owner).get(), name::text::name),
                  described.empty() && made ? SeedBuildDescription(made.get()) : described});
  }
  const mlDMA chosen = list.choose();
  list.tell_if_empty();
  return chosen;
}

// The sheet of that number, else the first bill whose number begins so, else the first sheet.
mlDMA find_bill(int db, const std::string& typed) {
  index_cursor sheets(db, get::index_in(T_PROCESS, process::index::number));
  const mlDMA first = sheets.begins(typed.c_str()).first();
  // An exact number wins even if that sheet is no bill, so that bill_field can say so instead of
  // taking a longer number.
  if (text_in(read_of(db, T_PROCESS, first).get(), text::number) == typed) return first;
  mlDMA at = first;
  while (at && !is_bill(read_of(db, T_PROCESS, at).get())) at = sheets.next();
  return at ? at : first;
}

// Whom and what the wrong bill has brought goes with it.
bool takes_owner(const blend_block& m, mlDMA owner, const record_buffer* former) {
  // The user is asked only about a name that didn't come with the former bill. If he agrees, the
  // bill's customer replaces it; a bill without a customer leaves it standing.
  const mlDMA name = m.at.name.link();
  const bool was_brought = is_brought(m.at.name, owner_of_sheet(former)), differs = name && owner != name;
  if (differs && !was_brought &&
      !ask_yes_no(message::plain, "Customer name doesn't match name on Bill of Materials. Use anyway"))
    return false;
  if (owner)
    put_name(m.at.name, owner);
  else if (was_brought)
    m.at.name.clear();
  return true;
}

// The head is known by the end of the note that take_head puts first among the comments. If
// somebody has changed that, nothing is removed and the result is false.
bool drop_head_of(const blend_block& m, const record_buffer* former) {
  if (!former || !m.at.comments.text().ends_with("from bill of materials " + text_in(former, text::number)))
    return false;
  occ_delete(0, m.at.comments, 1);
  drop_comments(former, m.at.comments);
  if (m.at.description.text() == text_in(former, text::description)) m.at.description.put("");
  return true;
}

void take_head(const blend_block& m, const record_buffer* bill) {
  take_comments(bill, m.at.comments);
  // Empty descriptions leave separators in front, which are cut off: ", Pasture, from bill of
  // materials 12" becomes "Pasture, from bill of materials 12".
  std::string note = m.at.description.text() + ", " + text_in(bill, text::description) +
                     ", from bill of materials " + text_in(bill, text::number);
  while (note.starts_with(", ")) note.erase(0, 2);
  // The note has to stand first, where drop_head_of looks for it.
  const bool is_free = m.at.comments.empty();
  if (is_free)
    m.at.comments.put(note);
  else
    occ_insert(0, m.at.comments, 1, note.c_str());
  m.at.description.put(text_in(bill, text::description));
}

}

int bill_field() {
  blend_block& m = current_blend();
  if (!m.screen || is_abandoned() || (!was_edited() && !star_typed()) || !may_change(m)) return 0;
  const bool listed = star_typed();
  const std::string typed = get::upper(get::trimmed(listed ? current_pws()->edit_text : m.at.bill.text()));
  // The bill that was accepted last, whatever the field says now: its name, head and lines are
  // what may have to go.
  const record_ptr former = read_of(m.database, T_PROCESS, m.begun_by);
  if (typed.empty() && !listed) {
    m.at.bill.put_link(0);
    const bool was_brought = is_brought(m.at.name, owner_of_sheet(former.get()));
    if (drop_head_of(m, former.get()) && was_brought) m.at.name.clear();
    redisplay();
    return 0;
  }
  const mlDMA found = listed ? pick_bill(m, typed, former.get()) : find_bill(m.database, typed);
  if (!found && listed) {
    take_star_back(m);
    return 0;
  }
  const record_ptr bill = read_of(m.database, T_PROCESS, found);
  if (!bill || !is_bill(bill.get())) {
    m.at.bill.put_link(0);
    show_alert(alert::plain, bill ? "That blendsheet isn't a Bill of Materials." : bill_not_found);
    m.at.bill.go();
    return 0;
  }
  if (!takes_owner(m, owner_of_sheet(bill.get()), former.get())) {
    m.at.bill.put(get::number_of(T_PROCESS, m.at.bill.link()));  // what stood there
    return 0;
  }
  m.at.bill.put_linked(text_in(bill.get(), text::number), found);
  const bool is_another = found != m.begun_by;
  // This has to come before the lines are looked for again below: once the former bill's are gone,
  // the new one's can be taken.
  if (is_another && former && has_components(m) && may_bring_lines(m, m.from, m.at.bill.text()))
    drop_brought_lines(m);
  const bool has_lines = has_components(m);
  const bool had_head = (is_another || !has_lines) && drop_head_of(m, former.get());
  if (had_head || !has_lines) take_head(m, bill.get());
  m.begun_by = found;
  // Components that are still there are kept, and the bill's lines aren't mixed with them.
  if (has_lines) return 0;
  m.at.pl.put(text_in(bill.get(), text::blend_pl));
  take_lines(m, bill.get());
  redisplay();
  return 0;
}

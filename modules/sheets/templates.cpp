// Templates: stored sheets by whose names new ones are begun.
#include <set>
#include "grkit/packages.h"
#include "modules/document/finding.h"
#include "modules/document/lines.h"
#include "modules/document/open_orders.h"
#include "modules/document/typed.h"
#include "sheets.h"
#include "tables/name.h"

using text = process::text;

namespace {

using is = process::flags;

// With any, every sheet that has a name.
bool serves(const record_buffer* sheet, bool for_blends, bool any) {
  const auto flags = fixed_int(sheet, process::fixed::flags);
  // Type 0 or B makes it a blend. Blends are offered only where blends are asked for, and other
  // sheets only elsewhere.
  const bool is_blend = list_shares_item(occ_text(sheet, text::types, 1), "0,B");
  // Bills of materials and voided sheets are ruled out first, so /F doesn't bring them back; it
  // only lifts the need for the template flag.
  return !(flags & (is::bill_of_materials | is::voided)) && (any || flags & is::is_template) &&
         is_blend == for_blends;
}

// The only one, or what the user picks. 0: none.
mlDMA pick_template(int db, const std::string& typed, bool listed, bool for_blends, bool any) {
  get::row_list list("Templates", "", {{"Name", 200}, {"Description", 400}});
  index_cursor by_name(db, get::index_in(T_PROCESS, process::index::name));
  if (typed.empty())
    by_name.all();
  else
    by_name.begins(typed.c_str());
  // A sheet can be met under several of its names: typing "CLEAN" finds "CLEAN ALF,CLEAN 2" twice.
  // Counted once, it can still be the only one, which is taken without asking.
  std::set<mlDMA> met;
  mlDMA last = 0;
  for (mlDMA at = by_name.first(); at; at = by_name.next()) {
    const record_ptr r = met.insert(at).second ? read_of(db, T_PROCESS, at) : nullptr;
    if (!r || !serves(r.get(), for_blends, any)) continue;
    const record_ptr whose = read_of(db, T_NAME, owner_of_sheet(r.get()));
    const std::string for_whom = whose ? ", For: " + text_in(whose.get(), name::text::name) : "";
    list.add(at, {names_of_sheet(r.get()), text_in(r.get(), text::description) + for_whom});
    last = at;
  }
  // A typed name that fits nothing gives 0 without a message here; the caller gets null and has to
  // tell.
  if (listed && !list.count()) show_alert(alert::plain, "There are no templates.");
  // Typed text with a single match takes that at once. With a star even a single one is shown, so
  // that the user chooses it himself. Without any match `last` is still 0.
  return list.count() > 1 || (listed && list.count()) ? list.choose() : last;
}

}

std::string names_of_sheet(const record_buffer* sheet) {
  std::string names = occ_text(sheet, text::names, 0);
  // The record parts the names by \xFF, the screen by commas.
  std::ranges::replace(names, '\xFF', ',');
  return names;
}

record_ptr template_in(document_block& m, field names, bool for_blends) {
  const bool listed = star_typed();
  // Only the first name counts: "CLEAN ALF/F, CLEAN 2" becomes "CLEAN ALF/F", and below that sets
  // `any` and leaves "CLEAN ALF" to search for.
  std::string typed = get::trimmed(get::before(names.text(), ','));
  const bool any = get::upper(typed).ends_with("/F");
  if (any) typed = get::trimmed(typed.substr(0, typed.size() - 2));
  // Also reached by "/F" alone, which leaves no name: without a star that finds nothing instead of
  // listing all sheets.
  if (typed.empty() && !listed) return nullptr;
  const int db = current_database();
  record_ptr sheet = read_of(db, T_PROCESS, pick_template(db, typed, listed, for_blends, any));
  if (!sheet && listed) take_star_back(m);
  return sheet;
}

bool has_own_names(const document_block& m, field names, const std::string& called) {
  // Each name in the field is looked up by itself, and the first that is taken refuses the filing.
  // Here the whole name must match, not just its beginning as when a template is picked.
  for (const std::string& part : get::split(names.text(), ',')) {
    const std::string name = get::trimmed(part);
    if (name.empty()) continue;
    index_cursor by_name(m.database, get::index_in(T_PROCESS, process::index::name));
    by_name.is(name.c_str());
    for (mlDMA at = by_name.first(); at; at = by_name.next()) {
      const auto flags = fixed_int(read_of(m.database, T_PROCESS, at).get(), process::fixed::flags);
      // The sheet's own address is passed over, else a template could not be filed again under its
      // name. Sheets that aren't templates, voided ones and bills of materials may have the same
      // name.
      if (at != m.doc_address && flags & is::is_template && !(flags & (is::voided | is::bill_of_materials)))
        return refuse_filing((called + " has been used on another template. Select a unique name.").c_str(),
                             names);
    }
  }
  return true;
}

// Another line of the same variety adds to the one that stands there, unless it is of another lot.
bool adds_to_line(const sheet_fields& at, const sheet_line& l) {
  for (int n = 1; n <= at.lines(); ++n) {
    const mlDMA lot = at.lot().link(n);
    // Two different lots keep their lines apart, but a line without a lot joins the first of its
    // variety, whichever of the two lacks it.
    if (at.item.link(n) != l.variety || (lot && l.lot && lot != l.lot)) continue;
    amount more = l.quantity;
    // The sum is kept in the unit of the line that stands there, so what comes is converted to
    // that first.
    if (to_uom(&more, l.in_unit(), at.in_unit(n), at.goods(n)))
      put_units(at.quantity, at.quantity.quantity(n) + more, n);
    at.extend(n);
    return true;
  }
  return false;
}

bool may_bring_lines(const document_block& m, const sheet_fields& components, const std::string& named) {
  bool may_bring = !m.doc_address;
  // A single line whose item somebody has typed is enough to keep all lines as they are.
  for (int n = components.lines(); n; --n) may_bring &= !is_typed(components.item, n);
  if (!may_bring) tell_lines_stay(named);
  return may_bring;
}

void take_comments(const record_buffer* sheet, field comments) {
  // The field is tested first, since a screen may have none for comments. Lines that stand there
  // already are never overwritten.
  if (comments && !comments.lines()) occ_put_text(0, comments, 0, occ_text(sheet, text::comments, 0));
}

void drop_comments(const record_buffer* sheet, field comments) {
  const std::string brought = occ_text(sheet, text::comments, 0);
  // Compared as a whole: once somebody has changed a word, all of the comments stay.
  if (comments && brought == occ_text(0, comments, 0)) occ_put_text(0, comments, 0, "");
}

// Without an owner the answer is no, else an empty field, whose link is 0 too, would pass as
// brought.
bool is_brought(field name, mlDMA owner) { return owner && name.link() == owner && !is_typed(name); }

void drop_template_head(const record_buffer* sheet, field description, field comments, field name) {
  std::string described = description.text();
  // Taken off from the end, so the order matters: with template 118, "Clover mix", the text "Lot
  // A, Clover mix, from blend template 118" loses its last part, then "Clover mix", and "Lot A" is
  // left. Text that somebody has added behind them keeps them in place.
  for (const std::string& part :
       {"from blend template " + text_in(sheet, text::number), text_in(sheet, text::description)}) {
    // The comma before a removed part goes too, else the next part would no longer stand at the
    // end.
    if (described.ends_with(part)) described.erase(described.size() - part.size());
    while (described.ends_with(", ")) described.erase(described.size() - 2);
  }
  description.put(described);
  drop_comments(sheet, comments);
  if (is_brought(name, owner_of_sheet(sheet))) name.clear();
}

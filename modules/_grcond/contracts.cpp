// Growers' contracts: what they bring onto a sheet, and receivers that wait to be processed.
#include <cmath>
#include <set>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "grcond.h"
#include "grkit/packages.h"
#include "modules/document/finding.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "rightskit/rightskit.h"
#include "seedstock/picking.h"
#include "seedstock/receipts.h"
#include "tables/lot.h"
#include "tables/name.h"
#include "tables/seed_entry.h"
#include "tables/seed_purchase_order.h"
#include "tables/tj.h"
#include "tables/variety.h"

using text = seed_purchase_order::text;
using value = seed_purchase_order::value;

namespace {

// Callers hand over addresses that may be 0, so they test the record for null before they lean on
// it.
record_ptr contract_record(const sheet_block& m, mlDMA address) { return read_of(m.database, T_BQ, address); }

std::string name_of(int db, mlDMA name) { return text_in(read_of(db, T_NAME, name).get(), name::text::name); }

// Choosing --------------------------------------------------------------------------------------------------

std::vector<std::string> contract_row(const sheet_block& m, const record_buffer* r) {
  // The row speaks for the contract's first variety and the amount open on that line; further
  // varieties don't show in the list.
  const record_ptr variety = get::read(T_ITEM, occ_value(r, value::variety, 1));
  // The five cells stand in the order of the headings in pick_contract, so a change to one needs a
  // change to the other.
  return {short_date(fixed_int(r, seed_purchase_order::fixed::date)), text_in(r, text::number),
          name_of(m.database, occ_value(r, value::vendor, 1)),
          text_in(variety.get(), variety::text::variety_name),
          quantity_in_list(num_text_to_double(occ_text(r, text::open, 1)), text_in(r, text::unit))};
}

// Gives the address of the chosen contract, or 0 when there was nothing to list. A grower on the
// sheet narrows the list to his contracts; without one the whole index is walked.
mlDMA pick_contract(const sheet_block& m) {
  using namespace get::shown_as;
  const mlDMA grower = m.at.name.link();
  const index_handle by_grower = get::index_in(T_BQ, seed_purchase_order::index::vendor);
  get::row_list list(
      "Contracts", "",
      {{"Date", 70}, {"Contract", 100}, {"Name", 250}, {"Variety", 200}, {"Qty Remaining", 140, figure}});
  // A contract can have several growers, so the index by grower may give the same address again.
  // The set lets it into the list once and saves reading the record twice.
  std::set<mlDMA> met;
  index_cursor growers(m.database, by_grower);
  if (grower)
    growers.is(grower);
  else
    growers.all();
  for (mlDMA at = growers.first(); at; at = growers.next()) {
    const record_ptr r = met.insert(at).second ? contract_record(m, at) : nullptr;
    const char* const status = occ_text(r.get(), text::status, 1);
    // The status is a list of marks. One with "5" is listed, but "5,1" isn't: warn_about tells
    // that 1 is completed and 0 is voided.
    if (list_shares_item(status, "5") && !list_shares_item(status, "0,1"))
      list.add(at, contract_row(m, r.get()));
  }
  if (!list.count()) show_alert(alert::in_passing, "No open contracts");
  return list.count() ? list.choose() : 0;
}

// The contract on the sheet ---------------------------------------------------------------------------------

bool has_growers_of(const sheet_block& m, mlDMA contract) {
  // Compares the first name on the sheet with the contract's first grower, so a second grower
  // counts as a stranger. The test for a name comes first, or an empty sheet would match a
  // contract without a grower, 0 being equal to 0.
  const mlDMA grower = m.at.name.link();
  return grower && grower == occ_value(contract_record(m, contract).get(), value::vendor, 1);
}

// This tells and doesn't forbid: take_contract goes on with the contract after the alert. A status
// of "0,1" gives both messages.
void warn_about(const record_buffer* contract) {
  const char* const status = occ_text(contract, text::status, 1);
  if (list_shares_item(status, "0")) show_alert(alert::error, "Contract is voided");
  if (list_shares_item(status, "1")) show_alert(alert::error, "Contract is already completed");
}

// Line n of the contract becomes a TO line.
void take_line(const sheet_block& m, const record_buffer* contract, int n, int line) {
  // Variety, lot, unit, package and open amount of a contract run in parallel, so one n has to
  // serve for them all.
  const mlDMA lot = occ_value(contract, value::lot, n);
  // The goods go in first, because the price and the accounts further down are worked out from
  // what the TO line holds. The columns after this are filled where they are empty, so an entry
  // that is there already stands.
  put_goods(m.to, occ_value(contract, value::variety, n), lot, line);
  // Loads are received in "L" whatever unit the contract is written in; on other sheets the
  // contract's unit is taken.
  const bool is_load = m.screen->mode == receiving;
  if (m.to.unit.empty(line)) m.to.unit.put(is_load ? "L" : text_in(contract, text::unit, n), line);
  // The contract keeps package and location in one text, which is split here. Its location is
  // second choice: the main place of the lot goes before it.
  const packing p = SeparateHowpak(text_in(contract, text::package, n));
  if (m.to.package.empty(line)) m.to.package.put(norm_package(p.package), line);
  const std::string place = SeparateHowpak(main_place_of(lot)).location;
  if (m.to.location.empty(line)) m.to.location.put(place.empty() ? p.location : place, line);
  // This has to come after the unit, since grower_price is asked for a price in the unit of the
  // line. Where the contract has no price, the cost stays empty.
  if (m.to.cost.empty(line))
    if (const auto price = grower_price(contract, n, m.to.in_unit(line), m.to.goods(line)))
      m.to.put_cost(*price, line);
  put_accounts(m, m.to, line);
  count_safflower_by_loss(m, m.to.goods(line));
}

// Varieties in `there` stand on the sheet already, each on a line of its own.
void take_open_lines(const sheet_block& m, const record_buffer* contract, int line,
                     std::multiset<mlDMA> there) {
  // Two counters run here: n over the lines of the contract, and line over those of the sheet,
  // which moves past lines that have an item.
  for (int n = 1; n <= occ_count_values(contract, value::variety); ++n) {
    const mlDMA variety = occ_value(contract, value::variety, n);
    if (!awaits_more(contract, n) || !variety) continue;
    // Erasing by iterator takes out one entry, so each line on the sheet answers for one line of
    // the contract. With A in the set and a contract for A, A and B, the first A is passed over,
    // and the second A and B come in.
    if (const auto same = there.find(variety); same != there.end()) {
      there.erase(same);
      continue;
    }
    while (m.to.item.link(line)) ++line;
    take_line(m, contract, n, line);
    // What is still open is proposed, not what was contracted. The line is extended after that, as
    // its worth follows from quantity and cost.
    put_units(m.to.quantity, quantity_of(occ_text(contract, text::open, n)), line);
    m.to.extend(line);
    // Each line gets the link to the contract, by which follow_lines_of later knows what to take
    // away. Counting up afterwards makes the next search begin below this line.
    m.at.contract.put_linked(text_in(contract, text::number), head_of(contract)->address, line++);
  }
}

// `there`: of lines that another contract has brought, which are for this one now. The others of this one
// come, too, but not onto a sheet that makes something of seed that is there.
void take_contract(const sheet_block& m, const record_buffer* contract, int line,
                   const std::multiset<mlDMA>& there) {
  // Whether the filed sheet has this contract on this line already. If so there is no warning: a
  // contract that was completed after the sheet was filed is nothing new to whoever opens it
  // again.
  const bool is_stored = m.working_record && occ_value(m.working_record, process::value::contract, line) ==
                                                 head_of(contract)->address;
  if (!is_stored) warn_about(contract);
  // Growers come with the contract if the sheet has no name yet or begins with the contract's
  // first grower. Another name stays, without the shares and flags of the contract.
  if (!m.at.name.link() || has_growers_of(m, head_of(contract)->address)) show_growers(m, contract);
  m.at.contract.put_linked(text_in(contract, text::number), head_of(contract)->address, line);
  const bool brings_others = !there.empty() && !m.from.lines();
  // On sheets that don't receive, open lines come in if the current TO line is still empty, or if
  // lines of another contract have followed and nothing stands on the FROM side.
  if (m.screen->mode != receiving && (!m.to.item.link(line) || brings_others)) {
    take_open_lines(m, contract, line, there);
  } else if (m.screen->mode == receiving && !m.to.item.link() &&
             occ_count_values(contract, value::variety) == 1) {
    take_line(m, contract, 1, 1);
    (m.to.lot().link() ? m.load.gross : m.to.item).go();
  }
  if (has_type(m, "1")) put_zone_charge(m, contract);
}
}

// A line keeps its cost rounded. This gives the contract's price unrounded if it rounds to just
// that cost. 0 means that the line isn't at the contract's price: the contract lacks the variety,
// has no price for it, or another cost stands there.
double exact_contract_cost(int db, mlDMA contract, const sheet_line& l) {
  const record_ptr r = read_of(db, T_BQ, contract);
  const int n = occ_locate_value(r.get(), value::variety, l.variety);
  const double cost = n ? grower_price(r.get(), n, l.in_unit(), l.goods(db)).value_or(0) : 0;
  return std::llround(cost * quantity_one) == l.cost ? cost : 0;
}

// One load is mostly like the one above.
bool extend_at_contract_cost(const sheet_block& m) {
  // Gives true if the worth of a line was changed. Sheets that don't receive, or have no contract
  // on them, are left as they are.
  if (m.screen->mode != receiving || !m.at.contract.link()) return false;
  const quiet_units quiet;
  bool changed = false;
  sheet_line above;
  double cost = 0;
  for (int n = 1; n <= m.to.lines(); ++n) {
    const seed_unit unit = m.to.in_unit(n);
    const sheet_line l{.variety = m.to.item.link(n),
                       .lot = m.to.lot().link(n),
                       .cost = m.to.cost.number(n),
                       .unit = unit.unit,
                       .place = unit.package};
    // What the price depends on. The tuples hold references, which is enough as both lines outlive
    // the comparison.
    const auto kind = [](const sheet_line& of) {
      return std::tie(of.variety, of.lot, of.cost, of.unit, of.place);
    };
    // The contract is read again when goods, lot, cost, unit or package differ from the line
    // above; otherwise the cost found there still holds. Before the first line, above is blank and
    // the cost 0, so a blank first line is passed over.
    if (kind(l) != kind(above)) cost = exact_contract_cost(m.database, m.at.contract.link(), l);
    above = l;
    // Worked out from the unrounded price, since rounding grows with the quantity. Were a price of
    // 1/3 kept to four places, 30000 units would come to 9999.00 instead of 10000.00.
    const amount cents = cents_for(m.to.quantity.quantity(n), cost);
    // A cost of 0 says that the price isn't the contract's, so the worth stays. An equal worth
    // isn't put again, or the caller would be told of a change that is none.
    if (cost == 0 || cents == m.to.worth.number(n)) continue;
    m.to.worth.put_amount(cents, n);
    changed = true;
  }
  return changed;
}

// Package and location that contract `under` names for a variety. The contract is passed in, so
// that callers can ask for the former one as well as for the new one. The package is normalized as
// in take_line.
packing place_in_contract(const sheet_block& m, mlDMA variety, mlDMA under) {
  const record_ptr contract = contract_record(m, under);
  const int n = contract ? occ_locate_value(contract.get(), value::variety, variety) : 0;
  packing told = SeparateHowpak(n ? text_in(contract.get(), text::package, n) : "");
  told.package = norm_package(told.package);
  return told;
}

// Loads that go where the contract says: they follow when it is another one.
static std::vector<int> loads_placed_by_contract(const sheet_block& m) {
  std::vector<int> lines;
  // On a sheet that doesn't receive n begins at 0, so the list stays empty. The comparison is with
  // last_contract, so this has to run before change_contract sets that to the new one.
  for (int n = m.screen->mode == receiving ? m.to.lines() : 0; n; --n)
    if (m.to.location.text(n) == place_in_contract(m, m.to.item.link(n), m.last_contract).location)
      lines.push_back(n);
  return lines;
}

// So do loads that nobody has told a package: they have the contract's, or came before it was named.
static std::vector<int> loads_packed_as_usual(const sheet_block& m) {
  std::vector<int> lines;
  for (int n = m.screen->mode == receiving ? m.to.lines() : 0; n; --n) {
    // A load in another unit than "L" keeps its package, as does one whose package somebody has
    // told.
    if (!is_told_of_load(m, m.to.package, n) && m.to.unit.text(n) == "L") lines.push_back(n);
  }
  return lines;
}

// Grower n with his share, and what his contract says of him.
void show_growers(const sheet_block& m, const record_buffer* contract) {
  for (int n = 1; n <= occ_count_values(contract, value::vendor); ++n) {
    const mlDMA grower = occ_value(contract, value::vendor, n);
    // A gap among the growers is skipped without closing up, so that grower n of the contract
    // stays on line n of the sheet, beside his share and flags.
    if (!grower) continue;
    // One number holds five yes-or-no answers, a bit for each. 9 is 0x1 and 0x8: "M" for male, "L"
    // for dirt, nothing for costs, "C" for paid and "N" for grown.
    const auto flags = static_cast<int>(number_in(contract, text::grower_flags, n));
    put_name(m.at.name, grower, n);
    m.load.share.put(text_in(contract, text::grower_share, n), n);
    m.load.male.put(flags & 0x1 ? "M" : "", n);
    m.load.dirt.put(flags & 0x2 ? "G" : "L", n);
    m.load.costs.put(flags & 0x4 ? "D" : "", n);
    m.load.paid.put(flags & 0x8 ? "C" : "P", n);
    m.load.grown.put(flags & 0x10 ? "G" : "N", n);
    // Sheets other than receivers show one grower, the first that the contract has.
    if (m.screen->mode != receiving) break;
  }
  // Read back from the sheet after the names are in, so the address belongs to whoever stands
  // first there.
  m.at.address.put(address_line(read_of(m.database, T_NAME, m.at.name.link()).get()));
}

// Cleaning costs by where the seed was grown: "ZONE" in the list of charges becomes "ZONE B".
void put_zone_charge(const sheet_block& m, const record_buffer* contract) {
  // The variety on the first FROM line finds the contract's line. If the contract doesn't have it,
  // the loop below doesn't run and the charges stay; the 1 in the next line merely keeps the index
  // valid.
  const int line = occ_locate_value(contract, value::variety, m.from.item.link());
  const std::string zone = text_in(contract, text::zone, line ? line : 1).substr(0, 1);
  // The first charge that begins with "ZONE", in capitals or not, gets the letter, and the search
  // ends. "ZONE B" still begins that way, so a later contract can turn it into "ZONE C".
  for (int n = 1; line && n <= m.charge.name.lines(); ++n)
    if (get::upper(m.charge.name.text(n)).starts_with("ZONE")) return m.charge.name.put("ZONE " + zone, n);
}

// Where growers are paid out of a reserve, their cleaning is charged by the contract.
void put_contract_of_lot(const sheet_block& m, int line) {
  if (get::setting("RESERVEFORGROWERPAYABLES", -1).empty()) return;
  index_cursor received(m.database, get::index_in(T_PROCESS, process::index::received));
  // Goes through the sheets that are filed under this variety and lot, to find the contract under
  // which the seed came in.
  received.is(m.from.item.link(line)).is(m.from.lot().link(line));
  for (mlDMA at = received.first(); at; at = received.next()) {
    const record_ptr sheet = read_of(m.database, T_PROCESS, at);
    const char* const types = occ_text(sheet.get(), process::text::types, 1);
    // A sheet has to be of all three types to count; one that lacks any of them is passed over.
    if (!list_shares_item(types, "6") || !list_shares_item(types, "G") || !list_shares_item(types, "T"))
      continue;
    const record_ptr contract = contract_record(m, occ_value(sheet.get(), process::value::contract, 1));
    // The search doesn't stop at a match: if the lot came in under several contracts, the last one
    // met stays on the line.
    if (contract && occ_locate_value(contract.get(), value::variety, m.from.item.link(line)))
      m.at.contract.put_linked(text_in(contract.get(), text::number), head_of(contract.get())->address, line);
  }
  // Reads the link back from the line, so a contract that stood there before serves too if the
  // search found none.
  if (const record_ptr contract = contract_record(m, m.at.contract.link(line)))
    put_zone_charge(m, contract.get());
}

// Loads of a day go onto one receiver: those that wait under the contract are offered before a new one
// begins. Once something is weighed it has begun.
static bool continues_receiver(sheet_block& m, const record_buffer* contract) {
  const bool has_begun = m.doc_address || m.load.gross.lines() || m.load.net.lines();
  // The order matters: the list of receivers opens only when the sheet receives and nothing has
  // begun. If no receiver is chosen this is false, and contract_field goes on to put the contract
  // on the new one.
  return m.screen->mode == receiving && !has_begun &&
         continue_receiver(m, pick_receiver(m, head_of(contract)->address, false));
}

// The contract that stood there was the wrong one: its growers go, and come with the right one. A code that
// somebody has typed is that of the load.
static void forget_growers(const sheet_block& m) {
  const field code = labelled("IP");
  m.at.address.put("");
  for (int n = m.at.name.lines(); n; --n) {
    // Some of these columns may be missing on a screen, hence the test before clearing.
    for (const field f :
         {m.at.name, m.load.share, m.load.male, m.load.dirt, m.load.costs, m.load.paid, m.load.grown})
      if (f) f.clear(n);
    if (code && !is_typed(code, n)) code.clear(n);
  }
}

// Whoever isn't the contract's first grower brings his loads alone. 0: it is the contract's own.
void renew_growers(const sheet_block& m, mlDMA grower) {
  // The names are cleared before the grower is put, or he would be wiped out as well. The
  // contract's shares and flags come back if there is no grower or he is its first one. Codes come
  // last, since they depend on names and on the male mark.
  const record_ptr contract = contract_record(m, m.at.contract.link());
  if (m.screen->mode != receiving || !contract) return;
  forget_growers(m);
  if (grower) put_name(m.at.name, grower);
  if (!grower || has_growers_of(m, m.at.contract.link())) show_growers(m, contract.get());
  put_missing_codes(m);
  redisplay();
}

// Line n of the contract has brought the TO line, as much as is open there; another variety may have been
// typed over it. 0: none has.
static int brought_by(const sheet_block& m, const record_buffer* contract, int line) {
  // Goes from the last line to the first. Equal quantity makes a line a candidate, and equal
  // variety too ends the search. With 500 of A, 300 of B and 500 of C open, a TO line with 500 of
  // C gives 3, while 500 of D gives 1, the last candidate met.
  int brought = 0;
  for (int n = occ_count_values(contract, value::variety); n; --n) {
    if (quantity_of(occ_text(contract, text::open, n)) != m.to.quantity.quantity(line)) continue;
    brought = n;
    if (occ_value(contract, value::variety, n) == m.to.item.link(line)) break;
  }
  return brought;
}

// Lines that the wrong contract has brought onto a new sheet go with it. Where somebody has named a lot
// since, as much comes into that as the right one has open, or as he has told. Gives the varieties of these
// lines.
static std::multiset<mlDMA> follow_lines_of(const sheet_block& m, const record_buffer* former,
                                            const record_buffer* now) {
  std::multiset<mlDMA> followed;
  // Filed sheets and receivers are left alone, as n begins at 0 for them.
  for (int n = m.doc_address || m.screen->mode == receiving ? 0 : m.to.lines(); n; --n) {
    const mlDMA variety = m.to.item.link(n);
    const bool is_own = is_typed(m.at.contract, n) && !m.at.contract.is_current();
    if (!variety || is_own || m.at.contract.link(n) != head_of(former)->address) continue;
    const int brought = brought_by(m, former, n),
              same = now ? occ_locate_value(now, value::variety, variety) : 0;
    // Quantity, variety and lot are still as the former contract brought them, so nobody has
    // worked on the line and it can go.
    if (brought && variety == occ_value(former, value::variety, brought) &&
        m.to.lot().link(n) == occ_value(former, value::lot, brought)) {
      clear_other_side(m, n);
      m.at.contract.clear(n);
    } else if (same) {
      // A quantity that equals the former contract's open amount was proposed and is replaced;
      // another was told and stays. With 500 open before and 800 now, 500 becomes 800, but 450
      // stays 450.
      if (brought) put_units(m.to.quantity, quantity_of(occ_text(now, text::open, same)), n);
      m.to.extend(n);
      m.at.contract.put_linked(text_in(now, text::number), head_of(now)->address, n);
      // Remembered so that take_open_lines doesn't bring the same variety a second time.
      followed.insert(variety);
    }
  }
  return followed;
}

// Null: it has none any more. What the former one has brought follows.
static void change_contract(sheet_block& m, const record_buffer* contract, int line) {
  const mlDMA now = contract ? head_of(contract)->address : 0, stood_there = m.at.contract.link(line),
              former = stood_there || line > 1 ? stood_there : m.last_contract;
  // These three lists must be made before anything on the sheet changes: they tell which loads
  // still have what the former contract gave them, and just those are changed below. Made later,
  // they would compare with the new contract.
  const std::vector<int> priced = loads_at_contract_price(m), placed = loads_placed_by_contract(m),
                         packed = loads_packed_as_usual(m);
  std::vector<booked_line> booked;  // what growers will be paid may have an account of its own
  if (m.screen->mode == receiving) {
    // The former link is put back for the moment, so that the bookings are judged by the contract
    // under which they were made. take_contract or the clearing below sets the final one.
    m.at.contract.put_link(former);
    booked = booked_as_usual(m);
  }
  const int screenings = screenings_charge(m);
  if (line == 1 && m.last_contract != now && has_growers_of(m, m.last_contract)) {
    // Holds what was typed among the names while forget_growers clears them, and puts it back
    // afterwards. The address has to be written again, as it was cleared too.
    const typed_cells his({m.at.name});
    forget_growers(m);
    his.put();
    m.at.address.put(address_line(read_of(m.database, T_NAME, m.at.name.link()).get()));
  }
  std::multiset<mlDMA> followed;
  // If the same contract is entered again, its lines stay as they are.
  if (const record_ptr r = former != now ? contract_record(m, former) : nullptr)
    followed = follow_lines_of(m, r.get(), contract);
  // Set after the lines have followed and before the new contract is taken; from here on
  // last_contract is the one that the sheet shows.
  if (line == 1) m.last_contract = now;
  if (contract)
    take_contract(m, contract, line, followed);
  else
    m.at.contract.clear(line);
  // Prices, and the packages further down, are looked up through the contract field, so they have
  // to wait until the new link is in it.
  price_loads(m, priced);
  book_as_usual(m, booked);
  for (const int n : placed) {
    m.to.location.put(place_in_contract(m, m.to.item.link(n), now).location, n);
    offer_place_again(m, m.to, n);
  }
  for (const int n : packed) pack_load(m, n);
  move_screenings(m, screenings);
  put_missing_codes(m);
  redisplay();
}

// Works off an entry in the contract field. A star opens the list, a number has to match exactly,
// and an emptied field takes the contract off the line. Nothing happens unless something was
// entered and the sheet may be changed.
int contract_field() {
  sheet_block& m = current_sheet();
  const int line = current_pws()->curline;
  const field at = m.at.contract;
  if (!m.screen || is_abandoned() || (!was_edited() && !star_typed()) || !may_change(m)) return 0;
  const bool listed = star_typed();
  const std::string typed = get::trimmed(at.text(line));
  const mlDMA found = listed          ? pick_contract(m)
                      : typed.empty() ? 0
                                      : get::find_exact(T_BQ, seed_purchase_order::index::number, typed);
  const record_ptr contract = contract_record(m, found);
  // The sheet now shows the receiver that was chosen, so the contract mustn't be put onto it once
  // more.
  if (contract && continues_receiver(m, contract.get())) return 0;
  // An emptied field is a wish to have no contract, and change_contract gets null for it. A star
  // without a choice isn't, and goes to the next branch.
  if (contract || (typed.empty() && !listed)) {
    change_contract(m, contract.get(), line);
    if (!contract && m.screen->mode == processing) forget_receiving(m);
  } else if (listed) {
    take_star_back(m);
  } else {
    // Without this the line could stay tied to the earlier contract while another number is typed
    // there.
    at.put_link(0, line);
    show_alert(alert::error, "Contract not found");
  }
  return 0;
}

// Receivers -------------------------------------------------------------------------------------------------

mlDMA pick_receiver(const sheet_block& m, mlDMA contract, bool tells_none) {
  // If the sheet still shows the growers of a contract that is about to be replaced, their name
  // must not narrow the list: the new contract's receivers may be from somebody else. A grower of
  // 0 lets anyone's through.
  const bool is_of_another = contract && contract != m.last_contract && has_growers_of(m, m.last_contract);
  const mlDMA grower = is_of_another ? 0 : m.at.name.link();
  get::row_list list("Receivers", "",
                     {{"Date", 70}, {"Receiver", 100}, {"Name", 250}, {"Lot", 150}, {"Variety", 200}});
  std::set<mlDMA> met;
  index_cursor sheets(m.database,
                      get::index_in(T_PROCESS, contract ? process::index::contract : process::index::open));
  if (contract)
    sheets.is(contract);
  else
    sheets.is(0).is(0);
  for (mlDMA at = sheets.first(); at; at = sheets.next()) {
    const record_ptr r = met.insert(at).second ? read_of(m.database, T_PROCESS, at) : nullptr;
    using is = process::flags;
    const char* const types = occ_text(r.get(), process::text::types, 1);
    // Left out are voided sheets, those billed up, and those that aren't of both types, "6" and
    // "G".
    if (!r || fixed_int(r.get(), process::fixed::flags) & (is::voided | is::billed_up) ||
        !list_shares_item(types, "6") || !list_shares_item(types, "G"))
      continue;
    // The grower is found by way of the first entry and its journal. A sheet without a journal is
    // left out, whoever is asked for.
    const record_ptr entry = read_of(m.database, T_JN, occ_value(r.get(), process::value::entry, 1));
    const record_ptr journal =
        read_of(m.database, T_TJ, occ_value(entry.get(), seed_entry::value::journal, 1));
    const mlDMA from = occ_value(journal.get(), tj::value::name, 1);
    if (!journal || (grower && from != grower)) continue;
    const seed_goods lot(occ_value(r.get(), process::value::to_lot, 1), m.database);
    const record_ptr variety = get::read(T_ITEM, occ_value(r.get(), process::value::to_variety, 1));
    list.add(at,
             {short_date(fixed_int(r.get(), process::fixed::date)), text_in(r.get(), process::text::number),
              name_of(m.database, from), text_in(lot.record(), lot::text::number),
              text_in(variety.get(), variety::text::variety_name) + " " +
                  text_in(variety.get(), variety::text::specie)});
  }
  // continues_receiver passes false here: that no receiver waits is usual when a contract is
  // entered, and needs no message.
  if (!list.count() && tells_none) show_alert(alert::in_passing, "No open receivers");
  return list.count() ? list.choose() : 0;
}

bool continue_receiver(sheet_block& m, mlDMA receiver) {
  if (!receiver || !show_found(m, receiver)) return false;
  // The cursor goes below the loads that are there, so the next one gets a line of its own.
  m.to.item.go(m.to.lines() + 1);
  return true;
}

// What it brings onto lines ---------------------------------------------------------------------------------

// Whether the lot's seed had a cost already. For a filed load that is how it was then: the lot may have been
// billed since. One whose price somebody has typed tells nothing.
static bool joins_costly_seed(const sheet_block& m, const sheet_fields& at, int line, double own) {
  // The filed lines of this lot are asked first, and the first that can tell decides: a move
  // marked like_lot means yes, a cost equal to the contract's price means no. If none can, it is
  // yes when the seed has a cost and some of it is in stock.
  const mlDMA lot = at.lot().link(line);
  for (const sheet_line& l : sheet_lines(m.working_record, sheet_side::to)) {
    if (!lot || l.lot != lot || l.moved.empty()) continue;
    if (stored_move(l.variety, lot, l.moved).like_lot) return true;
    const mlDMA filed_under = occ_value(m.working_record, process::value::contract, 1);
    if (exact_contract_cost(m.database, filed_under, l) != 0) return false;
  }
  return own != 0 && stock_of(at.goods(line)) > 0;
}

// Seed that joins a lot with a cost takes that cost; otherwise the contract's price holds. The
// lot's own cost serves again when there is no contract, the variety isn't in it, or it has no
// price.
double cost_from_grower(const sheet_block& m, const sheet_fields& at, int line, mlDMA under) {
  const record_ptr contract = read_of(m.database, T_BQ, under);
  const double own = cost_of_goods(m, at, line);
  if (!contract || joins_costly_seed(m, at, line, own)) return own;
  const int n = occ_locate_value(contract.get(), value::variety, at.item.link(line));
  return n ? grower_price(contract.get(), n, at.in_unit(line), at.goods(line)).value_or(own) : own;
}

std::vector<int> loads_at_contract_price(const sheet_block& m) {
  std::vector<int> lines;
  // The price is rounded as the cost on the line is, or equal ones would seem different. It is
  // that of last_contract, so this belongs before a change of contract, and price_loads after it.
  for (int n = m.screen->mode == receiving ? m.to.lines() : 0; n; --n)
    if (m.to.cost.number(n) == std::llround(cost_from_grower(m, m.to, n, m.last_contract) * quantity_one))
      lines.push_back(n);
  return lines;
}

void price_loads(const sheet_block& m, const std::vector<int>& lines) {
  for (const int n : lines) m.to.put_cost(cost_from_grower(m, m.to, n, m.at.contract.link()), n);
}

void price_loads_anew(const sheet_block& m) {
  std::vector<int> untold;
  // Lines without an item have nothing to price, and a cost that somebody has told stays.
  for (int n = m.screen->mode == receiving ? m.to.lines() : 0; n; --n)
    if (m.to.item.link(n) && !is_told_of_load(m, m.to.cost, n)) untold.push_back(n);
  price_loads(m, untold);
}

std::string package_in_contract(const sheet_block& m, mlDMA variety) {
  const packing told = place_in_contract(m, variety, m.at.contract.link());
  return told_packing(told, {variety, m.database}, "L", false).package;
}

void pack_load(const sheet_block& m, int line) {
  if (!m.to.item.link(line)) return;
  // Replaces whatever package is there, so the choice of lines is up to the caller;
  // loads_packed_as_usual makes it when the contract changes.
  m.to.package.put(package_in_contract(m, m.to.item.link(line)), line);
  offer_package(m.to.package, m.to.location, m.to.goods(line), "", line);
}

// Growers mark their loads with a code that tells lot and line of the parents: 251 for the female one of lot
// A25, 252 for the male.
static std::string ip_code(const sheet_block& m, const seed_goods& goods, int grower) {
  std::string lot = text_in(goods.is_lot() ? goods.record() : nullptr, lot::text::number);
  // Just the digits count, so a lot "A25-3" gives 2531 for the female line and 2532 for the male.
  // A lot without digits has no code.
  std::erase_if(lot, [](char c) { return c < '0' || c > '9'; });
  return lot.empty() ? "" : lot + (m.load.male.text(grower).starts_with('M') ? "2" : "1");
}

void put_ip_codes(const sheet_block& m, bool all, const seed_goods& lot_before, const seed_goods& lot) {
  const field code = labelled("IP");
  if (!code || !m.at.contract.link()) return;
  for (int n = m.at.name.lines(); n; --n) {
    // Unless all are asked for, a code is renewed if it is missing or is the one that the lot
    // before would give. When A25 becomes B31, 251 turns into 311 and 999 stays. A typed code
    // stays in either case.
    const bool is_former = all || !code.number(n) || code.text(n) == ip_code(m, lot_before, n);
    if (m.at.name.link(n) && is_former && !is_typed(code, n)) code.put(ip_code(m, lot, n), n);
  }
}

void put_missing_codes(const sheet_block& m) {
  const field code = labelled("IP");
  // Clearing comes before filling, which passes over lines without a grower and would leave their
  // old codes behind.
  for (int n = code.lines(); n; --n)
    if (!m.at.name.link(n)) code.clear(n);  // of a grower whom only the wrong contract had
  put_ip_codes(m, false, first_load(m), m.to.goods(1));
}

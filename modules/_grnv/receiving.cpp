// Seed that goes straight from a grower to the customer. The invoice sells a lot of which nothing has come
// yet: filing it receives just what it ships, on a sheet, and takes that from the grower's contract.
//
// The questions come before the change, and the block keeps their answers. Voiding or deleting the invoice
// takes the sheet back too, unless the grower's bill has come: what he charges for would be worth its price
// in an empty lot. The seed may stay in stock then.
#include <functional>
#include <map>
#include <set>
#include <string>
#include <utility>
#include "alerts/alerts.h"
#include "billed.h"
#include "dataset/dataset.h"
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "grnv.h"
#include "modules/sheets/sheets.h"
#include "seedstock/line_matching.h"
#include "storing.h"
#include "tables/lot.h"
#include "tables/name.h"
#include "tables/seed_order.h"
#include "tables/seed_purchase.h"
#include "tables/seed_purchase_order.h"
#include "tables/tj.h"
#include "tables/variety.h"

using contract = seed_purchase_order;

namespace {

// What is missing -------------------------------------------------------------------------------------------

// Of the lot where the line takes it from. Without a place only lots that lie somewhere count.
bool has_stock(const seed_goods& lot, const std::string& location) {
  // A lot with neither a place record nor a location counts as stocked even when it holds nothing,
  // so a line without a place raises no question about it.
  const record_buffer* const r = lot.record();
  if (location.empty())
    return stock_of(lot) > 0 ||
           (!occ_value(r, lot::value::place_record, 1) && text_in(r, lot::text::location).empty());
  // The lot's stock is split by place, and more than one place may match the location. Their
  // stocks are added with their signs, so 50 at one and -60 at another make -10, which is no
  // stock.
  amount there = 0;
  for (int n = occ_count(r, lot::text::place); n; --n)
    if (get::holds(text_in(r, lot::text::place, n), location))
      there += number_in(r, lot::text::place_stock, n);
  return there > 0;
}

// The lines of an invoice that is about to be filed, with what they ship.
struct shipped_lines {
  const invoice_block& m;
  record_handle screen;
  // What a line ships, in its own unit and scaled by quantity_one. The questions read it from the
  // field on the screen, filing reads it from the invoice record, and both then go through the
  // same reckoning.
  std::function<amount(int line)> quantity;

  mlDMA lot(int line) const { return occ_value(screen, m.at.lot(), line); }
  amount in_lot_units(int line, const seed_goods& goods) const {
    const std::string unit = text_in(screen, m.at.unit, line);
    amount shipped = quantity(line);
    // The conversion works in place on the local copy. A line without a unit is converted as "L".
    to_lot_uom(&shipped, {unit.empty() ? "L" : unit, text_in(screen, m.at.package, line)}, goods);
    return shipped;
  }
};

// What the stored invoice has taken out of the lot, in the lot's unit. Sales are stored as
// negative moves, so the sign is turned: moves of -300 and -200 give 500. A line that brought seed
// back lowers the sum.
amount taken_of(const record_buffer* stored, mlDMA lot) {
  amount sum = 0;
  for (int n = occ_count(stored, seed_invoice::text::moved); n; --n)
    if (occ_value(stored, seed_invoice::value::lot, n) == lot)
      sum -= stored_move(0, 0, text_in(stored, seed_invoice::text::moved, n)).quantity;
  return sum;
}

// What the stored version has taken of a lot is there for its lines, the first of them first.
amount lacking_on(const shipped_lines& lines, int line, const seed_goods& goods,
                  const record_buffer* stored) {
  // Say the lot has 20 now and the stored version took 80: 100 are there. A line above ships 70,
  // so 30 are left for this one. If it wants 50, it lacks 20, and a line of 5 bags gets 5 * 20 /
  // 50 = 2 bags as missing.
  amount there = stock_of(goods) + taken_of(stored, lines.lot(line));
  for (int above = 1; above < line; ++above)
    if (lines.lot(above) == lines.lot(line)) there -= lines.in_lot_units(above, goods);
  // When the lines above want more than there is, the rest is negative. It counts as zero here,
  // because that shortage was already reported on those lines. With 100 there and lines of 120 and
  // 30, they lack 20 and 30, together the 50 that are short; without the limit the second would
  // report 50 itself.
  const amount wanted = lines.in_lot_units(line, goods), lacking = wanted - std::max<amount>(there, 0);
  return lacking > 0 && wanted ? rounded_product(lines.quantity(line), lacking, wanted) : 0;
}

// In the line's own unit. Only an invoice that was received for receives more for a lot that it has.
amount missing_on(const shipped_lines& lines, int line) {
  const invoice_block& m = lines.m;
  const seed_goods goods(lines.lot(line), m.database);
  // A line without a lot, or one that ships nothing or takes seed back, has nothing to receive.
  if (!lines.lot(line) || !goods || lines.quantity(line) <= 0) return 0;
  constexpr std::uint32_t takes_nothing = invoice_flag::voided | invoice_flag::moves_nothing;
  // A stored version that is voided or moves nothing holds no seed, so its lines are treated like
  // those of a new invoice.
  const record_buffer* const stored =
      m.working_record && !(letters_of(m.working_record) & takes_nothing) ? m.working_record : nullptr;
  // The lot was on the invoice before. Without a receipt the line may ship more than there is and
  // nothing is received for it; with one, just the shortfall is.
  if (stored && occ_locate_value(stored, seed_invoice::value::lot, lines.lot(line)))
    return occ_value(stored, seed_invoice::value::receipt, 1) ? lacking_on(lines, line, goods, stored) : 0;
  // For a lot that is new on the invoice it is all or nothing: with any stock at the location
  // nothing is missing, even if the line ships more than that; with none the whole quantity is.
  return has_stock(goods, text_in(lines.screen, m.at.location, line)) ? 0 : lines.quantity(line);
}

// Contracts -------------------------------------------------------------------------------------------------

bool is_open(const record_buffer* order) {
  // An order that couldn't be read isn't open, so callers may pass the result of a failed read.
  return order && !list_shares_item(occ_text(order, contract::text::status, 1), "0,1");
}

// Trimmed and in upper case, so that species typed with other spacing or case still compare equal.
std::string specie_of(mlDMA variety) {
  return get::upper(get::trimmed(text_in(get::read(T_ITEM, variety).get(), variety::text::specie)));
}

bool has_specie(const record_buffer* order, const std::string& specie) {
  for (int n = occ_count_values(order, contract::value::variety); n; --n)
    if (specie_of(occ_value(order, contract::value::variety, n)) == specie) return true;
  return false;
}

// Those that the line may be received on, the likeliest first.
struct candidates {
  std::vector<mlDMA> contracts;
  // Set when the search had to fall back on the specie. The question to the user then says so.
  bool by_specie = false;  // none has the variety itself
};
// Searches in three steps: the contract named on the line's seed order, then open lines for the
// variety, and the specie when those have given nothing. The order matters, because the user is
// asked in this order and the first yes ends the questions.
candidates contracts_for(const invoice_block& m, int line) {
  candidates all;
  // One contract can turn up by its name and again by several of its lines. It is offered once, at
  // its first and likeliest place, and not at all when it isn't open.
  const auto add = [&](mlDMA address) {
    const record_ptr order = read_of(m.database, T_BQ, address);
    if (is_open(order.get()) && !std::ranges::count(all.contracts, address)) all.contracts.push_back(address);
  };
  const record_ptr sold = read_of(m.database, T_SEED_ORDER, m.at.source.link(line));
  // Its vendor stands behind the number.
  const std::string named = get::before(text_in(sold.get(), seed_order::text::bq), ',');
  if (!named.empty()) add(get::find_exact(T_BQ, contract::index::number, get::upper(named)));
  const mlDMA variety = m.at.item.link(line);
  index_cursor open(m.database, get::index_in(T_BQ, contract::index::open_line));
  // Contract lines for this very lot come before those that name the variety without a lot.
  for (const mlDMA lot : {m.at.lot().link(line), mlDMA{0}}) {
    open.is(0).is(variety).is(lot);
    for (mlDMA at = open.first(); at; at = open.next()) add(at);
  }
  if (!all.contracts.empty()) return all;
  all.by_specie = true;
  const std::string specie = specie_of(variety);
  // With just the first part of the key set, the cursor walks the open lines of all varieties.
  // That reads an order for each line and an item for each of its varieties, so it is left for
  // last.
  open.is(0);
  for (mlDMA at = open.first(); at; at = open.next())
    if (const record_ptr order = read_of(m.database, T_BQ, at); order && has_specie(order.get(), specie))
      add(at);
  return all;
}

// 0: it is received without one.
mlDMA ask_for_contract(const invoice_block& m, int line) {
  const candidates found = contracts_for(m, line);
  for (const mlDMA address : found.contracts) {
    const record_ptr order = read_of(m.database, T_BQ, address),
                     vendor = read_of(m.database, T_NAME, occ_value(order.get(), contract::value::vendor, 1));
    const std::string question =
        std::string(found.by_specie ? "Variety doesn't match any purchase contract, but specie does.\xFE"
                                    : "") +
        "Apply receipt to purchase contract #" + text_in(order.get(), contract::text::number) + " (" +
        text_in(vendor.get(), name::text::name) + ")";
    // One question for each contract until one is accepted. When all are refused, the seed is
    // still received, but no contract is charged with it.
    if (ask_yes_no(message::plain, question.c_str())) return address;
  }
  return 0;
}

}

void ask_about_receiving(invoice_block& m) {
  // The block outlives one filing, so answers given for an earlier attempt have to go first.
  // Otherwise a line could be received on a contract that was chosen for other seed.
  std::ranges::fill(m.received_on, 0);
  m.receives_missing = false;
  if (typed_letters(m) & invoice_flag::moves_nothing) return;
  // received_on is indexed by line number and its element 0 is unused. Lines past its end aren't
  // asked about, and add_missing stops at the same limit.
  const int lines = std::min<int>(last_line(m), std::size(m.received_on) - 1);
  const shipped_lines shipped{m, 0, [&](int line) { return m.at.shipped.quantity(line, quantity_one); }};
  for (int line = 1; line <= lines; ++line) {
    if (!missing_on(shipped, line)) continue;
    // Asked once, for the first line that lacks something; a yes covers the lines below it too. A
    // no leaves receives_missing false, so that filing receives nothing new.
    if (!m.receives_missing) {
      const std::string question =
          "Insufficient quantity of lot #" + get::number_of(T_LOT, m.at.lot().link(line)) +
          " at this\xFElocation. Do you want to receive enough for this drop-shipment";
      if (!ask_yes_no(message::plain, question.c_str())) return;
      m.receives_missing = true;
    }
    // The answer is kept under the line's number, where add_missing looks it up. Lines must not be
    // renumbered between the questions and the filing.
    m.received_on[line] = ask_for_contract(m, line);
  }
}

// The sheet -------------------------------------------------------------------------------------------------

// Another variety of the contract gives no more than it has open.
static bool is_covered(int db, const sheet_line& received, const std::string& taken) {
  // Converting each part to the line's unit leaves small remainders. Up to two and a half of the
  // smallest steps of a quantity don't count as uncovered.
  constexpr double rounding = 2.5 / quantity_one;
  const served given = served_in(taken);
  const matched_line line{
      .variety = received.variety, .lot = received.lot, .unit = {received.unit}, .place = received.place};
  // What the contract's lines have given is taken off one by one, each converted to the unit
  // received. If 100 were to be served and the parts come to 60 and 30, a rest of 10 shows that
  // the contract was too small.
  double rest = given.quantity;
  for (const serving& part : given.by) rest -= exact_quantity_for(db, line, part);
  return rest < rounding;
}

// A contract takes also what it is too small for, and the user is told.
static void tell_excess(int db, mlDMA address, const sheet_line& received, const std::string& taken) {
  const record_ptr order = read_of(db, T_BQ, address);
  // There are two signs of excess: the contract's lines couldn't serve all of it, or the line of
  // this variety is now open for less than zero. The second can be seen only after the sheet has
  // been written.
  bool is_exceeded = !is_covered(db, received, taken);
  for (int n = occ_count_values(order.get(), contract::value::variety); n; --n)
    is_exceeded |= occ_value(order.get(), contract::value::variety, n) == received.variety &&
                   quantity_of(occ_text(order.get(), contract::text::open, n)) < 0;
  if (!is_exceeded) return;
  const std::string what = "Quantity of " + get::number_of(T_ITEM, received.variety);
  show_alert(alert::plain, (what + " on process greater than order").c_str());
}

namespace {

// What the new sheet will bring. Newly missing seed and what is carried over from deleted sheets
// are collected here together, so that a filing writes one sheet at most.
struct receipt {
  std::vector<sheet_line> lines = {};
  std::vector<mlDMA> contracts = {};  // of each line; 0: none

  // Fills both lists at once, since write_receipt uses one index for the two. The quantity is
  // passed separately because a line that is carried over may keep just a part of its own.
  void add(const sheet_line& line, amount quantity, mlDMA contract) {
    lines.push_back({.variety = line.variety,
                     .lot = line.lot,
                     .quantity = quantity,
                     .unit = line.unit,
                     .place = line.place});
    contracts.push_back(contract);
  }
};

// Reckons the missing quantities again from the record that is being filed, and takes just the
// choice of contract from the answers. Numbers past the last line have no lot and add nothing.
void add_missing(const filing& f, receipt& now) {
  const invoice_block& m = invoice_of(f.notes);
  const record_buffer* const invoice = f.record.get();
  const shipped_lines shipped{m, f.screen.get(), [&](int line) { return shipped_quantity(invoice, line); }};
  for (int line = 1; line < std::ssize(m.received_on); ++line)
    if (const amount missing = missing_on(shipped, line))
      now.add({.variety = occ_value(invoice, seed_invoice::value::variety, line),
               .lot = occ_value(invoice, seed_invoice::value::lot, line),
               .unit = text_in(invoice, seed_invoice::text::unit, line),
               .place = text_in(invoice, seed_invoice::text::package, line)},
              missing, m.received_on[line]);
}

// Lines for one lot may be in different units, so they are brought to the lot's unit before they
// are added or compared.
amount in_lot_units(const sheet_line& line, int db) {
  amount quantity = line.quantity;
  to_lot_uom(&quantity, line.in_unit(), line.goods(db));
  return quantity;
}

// Gathers the lines of all sheets that the invoice still links to. A link whose sheet can't be
// read is passed over.
std::vector<sheet_line> received_for(const filing& f) {
  const record_buffer* const invoice = f.record.get();
  std::vector<sheet_line> all;
  for (int n = occ_count_values(invoice, seed_invoice::value::receipt); n; --n)
    if (const record_ptr sheet =
            read_of(f.notes.database, T_PROCESS, occ_value(invoice, seed_invoice::value::receipt, n)))
      std::ranges::copy(sheet_lines(sheet.get(), sheet_side::to), std::back_inserter(all));
  return all;
}

using lot_places = std::set<std::pair<mlDMA, std::string>>;

// Each lot with the locations it was received at. An empty location stands for a sheet line that
// names none; callers look for that pair too and take it to match wherever the line ships from.
lot_places places_of(const std::vector<sheet_line>& received) {
  lot_places came_to;
  for (const sheet_line& line : received) came_to.emplace(line.lot, SeparateHowpak(line.place).location);
  return came_to;
}

// By lot: how what was received is packed, and where it lies, when the invoice ships none of it from where it
// came to, but some from a place that has nothing. A wrong one was named before.
std::map<mlDMA, std::string> corrected_places(const filing& f) {
  const invoice_block& m = invoice_of(f.notes);
  const lot_places came_to = places_of(received_for(f));
  std::map<mlDMA, std::string> corrected;
  if (came_to.empty()) return corrected;
  // Lots that at least one line ships from where they came to, or without naming a place. Their
  // sheets stay as they are.
  std::set<mlDMA> staying;
  for (int line = occ_count_values(f.record.get(), seed_invoice::value::lot); line; --line) {
    const mlDMA lot = occ_value(f.record.get(), seed_invoice::value::lot, line);
    const std::string location = text_in(f.screen.get(), m.at.location, line);
    if (location.empty() || came_to.contains({lot, location}) || came_to.contains({lot, ""}))
      staying.insert(lot);
    else if (!has_stock(seed_goods(lot, m.database), location))
      corrected[lot] = text_in(f.record.get(), seed_invoice::text::package, line);
  }
  // This waits until all lines are seen, because a line visited later may still show that the lot
  // stays. Lot 7 came to A; if one line ships it from B and another from A, it isn't corrected.
  std::erase_if(corrected, [&](const auto& of_lot) { return staying.contains(of_lot.first); });
  return corrected;
}

// By lot: what was received for the invoice, and isn't shipped on it any more. What its stored version hasn't
// shipped either stays in stock.
std::map<mlDMA, amount> surplus_of(const filing& f) {
  const invoice_block& m = invoice_of(f.notes);
  const record_buffer* const invoice = f.record.get();
  const std::vector<sheet_line> all = received_for(f);
  const lot_places came_to = places_of(all);
  std::map<mlDMA, amount> surplus;
  for (const sheet_line& line : all) surplus[line.lot] += in_lot_units(line, m.database);
  // Example: 100 were received, the stored version shipped 90, and the invoice now ships 60. The
  // limit is 90, so 30 are surplus, and the 10 that weren't shipped before remain in stock.
  for (auto& [lot, received] : surplus) received = std::min(received, taken_of(f.old_record.get(), lot));
  // An invoice that no longer moves goods ships none of it, so the loop below is skipped and
  // everything up to the limit is surplus.
  const bool ships_nothing = typed_letters(m, f.screen.get()) & invoice_flag::moves_nothing;
  const shipped_lines shipped{m, f.screen.get(), [&](int line) { return shipped_quantity(invoice, line); }};
  // The wrong place was named first: at the right one the lot has stock of its own.
  const auto is_from_stock = [&](mlDMA lot, const std::string& location) {
    // A line counts as served from stock when it names a location the lot was not received at and
    // that has stock. What it ships then doesn't use up the received seed.
    return !location.empty() && !came_to.contains({lot, location}) && !came_to.contains({lot, ""}) &&
           has_stock(seed_goods(lot, m.database), location);
  };
  for (int line = ships_nothing ? 0 : occ_count_values(invoice, seed_invoice::value::lot); line; --line)
    if (const auto of_lot = surplus.find(shipped.lot(line));
        of_lot != surplus.end() &&
        !is_from_stock(of_lot->first, text_in(f.screen.get(), m.at.location, line)))
      of_lot->second -=
          std::max<amount>(shipped.in_lot_units(line, seed_goods(of_lot->first, m.database)), 0);
  std::erase_if(surplus, [](const auto& of_lot) {
    // Conversions between units leave a few of the smallest steps. Without this margin they would
    // have a sheet deleted and written anew for nothing. Lots that now ship more than was received
    // are negative and drop out here too.
    constexpr amount roundings = 10;
    return of_lot.second <= roundings;
  });
  return surplus;
}

// It came on the day of the invoice, which has another one now.
bool is_redated(const filing& f, const record_buffer* sheet) {
  // The journal still has the day of the last filing. If that was day 100 and the screen now says
  // 103, a sheet of day 100 moves along, while one of day 98 keeps its date.
  const std::int64_t day = fixed_int(f.journal.get(), tj::fixed::date);
  return invoice_of(f.notes).at.date.in(f.screen.get()).day() != day &&
         fixed_int(sheet, process::fixed::date) == day;
}

// The sheets that have brought it go. What else they have brought comes on the new one.
bool take_surplus_back(const filing& f, receipt& now) {
  const int db = f.notes.database;
  record_buffer* const invoice = f.record.get();
  std::map<mlDMA, amount> surplus;
  // When the user keeps the seed, the map stays empty and each lot reads as zero below. Sheets are
  // then replaced just for a new date or a corrected place.
  if (!invoice_of(f.notes).keeps_received) surplus = surplus_of(f);
  const std::map<mlDMA, std::string> corrected = corrected_places(f);
  // Counting down keeps the numbers of the receipts still to be visited right, even if taking out
  // a link closes the gap.
  for (int n = occ_count_values(invoice, seed_invoice::value::receipt); n; --n) {
    const mlDMA address = occ_value(invoice, seed_invoice::value::receipt, n);
    const record_ptr sheet = read_of(db, T_PROCESS, address);
    std::vector<sheet_line> lines = sheet_lines(sheet.get(), sheet_side::to);
    const auto has_changed = [&](const sheet_line& line) {
      return surplus[line.lot] > 0 || corrected.contains(line.lot);
    };
    if (!sheet || (!is_redated(f, sheet.get()) && std::ranges::none_of(lines, has_changed))) continue;
    for (std::size_t at = 0; at < lines.size(); ++at) {
      if (const auto place = corrected.find(lines[at].lot); place != corrected.end())
        lines[at].place = place->second;
      // In the lot's unit. The surplus is used up from sheet to sheet: with 30 surplus and a line
      // that brought 100, 30 go and nothing is left to take from the next. If that line was 10
      // bags, 10 - 10 * 30 / 100 = 7 come again on the new sheet.
      const amount brought = in_lot_units(lines[at], db), less = std::min(surplus[lines[at].lot], brought);
      surplus[lines[at].lot] -= less;
      if (less < brought)
        now.add(lines[at], lines[at].quantity - rounded_product(lines[at].quantity, less, brought),
                occ_value(sheet.get(), process::value::contract, static_cast<int>(at) + 1));
    }
    // The sheet goes as a whole, so its unchanged lines had to be added to the new receipt above
    // as well. On failure the filing must stop, as the new sheet hasn't been written yet.
    if (!delete_sheet(db, address) || !remove_link(invoice, seed_invoice::value::receipt, address))
      return false;
  }
  return true;
}

// Writes one sheet for all collected lines, links it to the invoice record, and then warns about
// contracts that were too small. The warnings don't change the result.
bool write_receipt(const filing& f, const receipt& now) {
  const int db = f.notes.database;
  const record_ptr sheet(rctmp());
  sheet->database = db;
  source_answers answers;
  mlDMA vendor = 0;
  for (std::size_t at = 0; at < now.lines.size(); ++at) {
    const record_ptr order = read_of(db, T_BQ, now.contracts[at]);
    if (!order) continue;
    occ_put_value(sheet.get(), process::value::contract, static_cast<int>(at) + 1, now.contracts[at]);
    // The sheet has one vendor, that of the first line whose contract can be read. It stays 0 when
    // no line has a contract.
    if (!vendor) vendor = occ_value(order.get(), contract::value::vendor, 1);
    // The user has already agreed to the contract, perhaps just by its specie. So the received
    // variety is paired with each variety of that contract as accepted before the sheet is
    // written.
    for (int n = occ_count_values(order.get(), contract::value::variety); n; --n)
      answers.accepted.insert({now.lines[at].variety, occ_value(order.get(), contract::value::variety, n)});
  }
  put_sheet_lines(sheet.get(), sheet_side::to, now.lines);
  occ_put_text2(sheet.get(), process::text::types, 1,
                "6,T");  // received; what it costs comes with the grower's bill
  occ_put_text2(sheet.get(), process::text::description, 1,
                ("Receive product for drop-shipment for NV #" + f.number).c_str());
  put_fixed_int(sheet.get(), process::fixed::date, invoice_of(f.notes).at.date.in(f.screen.get()).day());
  const mlDMA written = write_sheet(db, sheet.get(), vendor, &answers);
  if (!written) return false;
  add_link(f.record.get(), seed_invoice::value::receipt, written);
  // Read again, because what the contracts have given is noted on the sheet as it is stored, not
  // on the one built here.
  const record_ptr receiving = read_of(db, T_PROCESS, written);
  const column taken(receiving.get(), process::text::taken);
  for (std::size_t at = 0; at < now.lines.size(); ++at)
    if (now.contracts[at]) tell_excess(db, now.contracts[at], now.lines[at], taken[static_cast<int>(at) + 1]);
  return true;
}

}

// What is missing must be reckoned while the old sheets still stand. Once they are deleted the
// stock is lower, and seed that take_surplus_back carries over would be counted as missing a
// second time.
bool receive_missing(filing& f) {
  receipt now;
  if (invoice_of(f.notes).receives_missing) add_missing(f, now);
  if (stored_version_stands(f) && !take_surplus_back(f, now)) return false;
  return now.lines.empty() || write_receipt(f, now);
}

// The grower has sent his bill for it.
static bool stays_in_stock(mlDMA lot) {
  const std::string question = "Lot #" + get::number_of(T_LOT, lot) +
                               " was received for this invoice and has been billed.\xFE"
                               "Keep the seed in stock (if not, void the bill, too)";
  return ask_yes_no(message::plain, question.c_str());
}

// Uses the same reckoning as take_surplus_back, on a draft, so the question comes up just when
// filing would take billed seed back. It is asked for the first billed lot, and the answer holds
// for the whole invoice.
void ask_about_surplus(invoice_block& m, const filing& draft) {
  m.keeps_received = false;
  if (!stored_version_stands(draft)) return;
  for (const auto& [lot, surplus] : surplus_of(draft))
    if (is_billed(m.database, lot)) {
      m.keeps_received = stays_in_stock(lot);
      return;
    }
}

// The counterpart for taking back the whole invoice: any billed lot on its sheets raises the
// question, whatever the lines ship now. An invoice that is voided already raises none.
void ask_about_received(invoice_block& m) {
  m.keeps_received = false;
  if (letters_of(m.working_record) & invoice_flag::voided) return;
  for (int n = occ_count_values(m.working_record, seed_invoice::value::receipt); n; --n) {
    const record_ptr sheet =
        read_of(m.database, T_PROCESS, occ_value(m.working_record, seed_invoice::value::receipt, n));
    if (!sheet) continue;
    for (const sheet_line& line : sheet_lines(sheet.get(), sheet_side::to)) {
      if (!is_billed(m.database, line.lot)) continue;
      m.keeps_received = stays_in_stock(line.lot);
      return;
    }
  }
}

bool return_receipt(const filing& f) {
  // The links stay as well as the sheets, so the invoice still shows what was received for it.
  if (invoice_of(f.notes).keeps_received) return true;
  const int db = f.notes.database;
  for (int n = occ_count_values(f.old_record.get(), seed_invoice::value::receipt); n; --n) {
    const mlDMA sheet = occ_value(f.old_record.get(), seed_invoice::value::receipt, n);
    // There is no new record when the invoice is deleted. When there is one, its link is emptied
    // so that it doesn't point to a deleted sheet.
    if (f.record) occ_put_value(f.record.get(), seed_invoice::value::receipt, n, 0);
    // A sheet that is gone already counts as returned; a failed deletion ends the loop and is
    // reported.
    if (read_of(db, T_PROCESS, sheet) && !delete_sheet(db, sheet)) return false;
  }
  return true;
}

// Fields that name a purchase -------------------------------------------------------------------------------

// Only the link is filed: a number that leads nowhere would be lost without a word.
static void refuse_number(field at, int line, const char* why) {
  // An emptied field is no error: its link has been cleared by the caller and the cursor may move
  // on.
  if (at.empty(line)) return;
  // The message quotes what was typed, so it has to come before the field is emptied.
  show_alert(alert::plain, why ? why : ("There is no number " + at.text(line)).c_str());
  at.put("", line);
  at.go(line);
}

int purchase_field() {
  invoice_block& m = current_invoice();
  const int line = current_pws()->curline;
  if (!m.screen || is_abandoned() || !was_edited() || !may_change(m)) return 0;
  // The field is filled below with the number, " - " and the vendor's name. When it is edited
  // again, just the part before the first blank is the number.
  const std::string typed = get::before(m.own.purchases.text(line), ' ');
  const mlDMA found = get::find_exact(T_VB, seed_purchase::index::number, get::upper(typed));
  const record_ptr purchase = read_of(m.database, T_VB, found),
                   journal =
                       read_of(m.database, T_TJ, occ_value(purchase.get(), seed_purchase::value::journal, 1)),
                   vendor = read_of(m.database, T_NAME, occ_value(journal.get(), tj::value::name, 1));
  // A number that isn't found puts 0 here, which removes the link of the earlier entry.
  m.own.purchases.put_link(found, line);
  if (vendor) m.own.purchases.put(typed + " - " + text_in(vendor.get(), name::text::name), line);
  if (!found) refuse_number(m.own.purchases, line, nullptr);
  return 0;
}

// A contract with a grower who buys seed too.
int contract_field() {
  invoice_block& m = current_invoice();
  if (!m.screen || is_abandoned() || !was_edited() || !may_change(m)) return 0;
  const mlDMA found = get::find_exact(T_BQ, contract::index::number, get::upper(m.own.contract.text()));
  const record_ptr order = read_of(m.database, T_BQ, found);
  const bool is_his = order && occ_value(order.get(), contract::value::vendor, 1) == m.at.customer.link();
  m.own.contract.put_link(is_his ? found : 0);
  // There are two reasons to refuse: the contract exists but its vendor isn't this customer, or
  // the number leads to no contract, for which the general message is used.
  if (!is_his)
    refuse_number(m.own.contract, 1, order ? "Vendor on contract doesn't match customer" : nullptr);
  return 0;
}

// A processing sheet into its record, and into the books.
#include <cmath>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "grcond.h"
#include "grkit/packages.h"
#include "linefiles/linefiles.h"
#include "modules/seed_sales/seed_units.h"
#include "rightskit/rightskit.h"
#include "seedstock/paid_loads.h"
#include "seedstock/picking.h"
#include "tables/lot.h"
#include "tables/seed_entry.h"
#include "tables/seed_purchase_order.h"
#include "tables/variety.h"
#include "tables/xref.h"

using text = process::text;
using value = process::value;

namespace {

using is = process::flags;

// The record ------------------------------------------------------------------------------------------------

std::uint32_t stored_flags(const sheet_block& m, const filing& f) {
  // These three are not taken from the letters in the flags field: they are cleared there and set
  // anew from the filing, the screen and the Y/N field. Otherwise a sheet whose growers are no
  // longer charged would keep the flag from its old letters.
  constexpr std::uint32_t told_here = is::refiled | is::receiver | is::grower_charged;
  std::uint32_t flags = sheet_letters(m.at.flags.in(f.screen.get()).text()) & ~told_here;
  if (f.refiling()) flags |= is::refiled;
  if (m.screen->mode == receiving) flags |= is::receiver;
  if (m.charge.to_grower.in(f.screen.get()).text().starts_with('Y')) flags |= is::grower_charged;
  return flags;
}

// A receiver has one contract, which all its loads fill.
void store_contracts(const sheet_block& m, const filing& f) {
  const field contract = m.at.contract.in(f.screen.get());
  // Counts the varieties already in the record, so the to side must have been stored before. Rows
  // without a link write nothing.
  for (int n = occ_count_values(f.record.get(), value::to_variety); n; --n)
    if (const mlDMA link = contract.link(m.screen->mode == receiving ? 1 : n))
      occ_put_value(f.record.get(), value::contract, n, link);
}

void store_charge_accounts(const sheet_block& m, const filing& f) {
  const field account = m.charge.account.in(f.screen.get());
  // A screen may lack this field; the count is then 0 and nothing is stored.
  for (int n = m.charge.account ? occ_count_values(f.screen.get(), m.charge.account) : 0; n; --n)
    put_line_account_in(f.record.get(), value::charge_account, n, account.account(n));
}

// Where growers are charged: also while the sheet is voided, and its charges are gone.
void store_grower_accounts(const sheet_block& m, const filing& f) {
  for (const auto& [at, stored] :
       {std::pair{m.charge.debit, value::owed_on}, {m.charge.credit, value::cleaning_income}})
    for (int part = 0; at && part < composite_account::parts; ++part)
      if (const mlDMA link = at.in(f.screen.get()).account()[part])
        occ_put_value(f.record.get(), stored, part + 1, link);
}

// A tick only stands for the invoice that is about to be made.
void store_billed(const sheet_block& m, const filing& f) {
  // Marks and invoice links share a field on the screen but are stored apart: the texts here, the
  // links in the loop below. Any mark other than "B" is blanked and not removed, so the marks
  // after it keep their rows.
  column billed(f.screen.get(), m.charge.billed);
  for (std::string& mark : billed.texts)
    if (mark != "B") mark = "";
  billed.put_into(f.record.get(), text::billed);
  const field invoices = m.charge.billed.in(f.screen.get());
  for (int n = invoices ? occ_count_values(f.screen.get(), invoices) : 0; n; --n)
    if (const mlDMA invoice = invoices.link(n))
      occ_put_value(f.record.get(), value::charge_invoice, n, invoice);
}

// Bins that were told for the whole receiver hold for loads without one.
void place_loads(const sheet_block& m, record_buffer* screen) {
  const std::string place = m.load.place.in(screen).text();
  // Writes to the screen and not to the record, so it has to run before the to side is stored from
  // there. Loads with a place of their own keep it.
  for (int n = place.empty() ? 0 : occ_count_values(screen, m.to.item); n; --n)
    if (const field own = m.to.location.in(screen); own.empty(n)) own.put(place, n);
}

}

std::string with_own_types(const sheet_block& m, std::string types) {
  // other_composition finds composing sheets by this code, so a sheet stored without it would not
  // be considered there.
  if (m.screen->mode == composing) types = add_codes(types, "CMP");
  if (m.screen->mode != receiving) return types;
  types = add_codes(types, "6,G");
  return setting_is_on("RECEIVERHASCOSTS", -1) ? types : add_codes(types, "T");
}

void fill_record(filing& f) {
  const sheet_block& m = sheet_of(f.notes);
  record_buffer *screen = f.screen.get(), *sheet = f.record.get();
  // The first two steps change the screen that the later ones read, so they stay ahead of
  // store_sheet_side. The contracts in turn need the stored to side, whose varieties they count.
  if (m.screen->mode == receiving) place_loads(m, screen);
  if (f.unvoiding) take_from_present_place(screen, m.from.location, m.from.lot(), m.from.quantity);
  store_sheet_side(m.from, screen, sheet, sheet_side::from);
  store_sheet_side(m.to, screen, sheet, sheet_side::to);
  store_quantities(m.load.gross, screen, sheet, text::gross_weight);
  store_quantities(m.load.tare, screen, sheet, text::tare_weight);
  store_contracts(m, f);
  store_charge_accounts(m, f);
  store_grower_accounts(m, f);
  store_billed(m, f);
  occ_put_text2(sheet, text::types, 1, with_own_types(m, m.at.types.in(screen).text()).c_str());
  std::string names = m.at.template_name.in(screen).text();
  // Names are typed with commas and stored with the byte 0xFF between them: "A,B" is put as A,
  // 0xFF, B.
  std::ranges::replace(names, ',', '\xFF');
  occ_put_text(sheet, text::names, 0, names.c_str());
  // Worked out before the percentage, because by_clean_out decides which of the two fields it is
  // read from. show_percentage_of makes the same choice when the sheet is shown again.
  const std::uint32_t flags = stored_flags(m, f);
  const field percentage = flags & is::by_clean_out ? m.at.clean_out : m.at.yield;
  if (percentage) {
    put_fixed_int(sheet, process::fixed::percentage, percentage.in(screen).number());
    // Tells show_percentage_of that the number has four decimals. Without it, a small percentage
    // would be multiplied by 100 when shown.
    occ_put_text2(sheet, text::percentage_form, 1, "4");
    if (m.undocked_share) put_number_in(sheet, text::undocked_share, 1, m.undocked_share);
    if (m.undocked_before) put_number_in(sheet, text::undocked_before, 1, m.undocked_before);
  }
  put_fixed_int(sheet, process::fixed::flags, flags);
}

namespace {

// Lots ------------------------------------------------------------------------------------------------------

// Begins as a copy of the lot that went in, with its tests, and without its stock and past.
mlDMA lot_like(int db, const seed_goods& source, mlDMA variety) {
  const std::string number = text_in(source.record(), lot::text::number);
  const company_index by_number(db, T_LOT, lot::table, lot::index::number_variety);
  const mlDMA keeper = head_of(seed_goods(variety, db).variety())->address;
  // A lot of the same number under the head variety is used again as it is, so storing a sheet
  // once more makes no second one.
  if (const mlDMA there = index_cursor(db, by_number.handle).is(number.c_str()).is(keeper).first())
    return there;
  const mlDMA made = make_lot(variety, number, "");
  record_ptr r = lock_of(db, T_LOT, made);
  if (!r) return 0;
  // Unit and variety stock belong to the new lot. They are read before rccpy overwrites the record
  // with the source, and put back afterwards.
  const std::string unit = text_in(r.get(), lot::text::unit);
  const std::int64_t stock = fixed_int(r.get(), lot::fixed::variety_stock);
  rccpy(source.record(), r.get());
  forget_stock(r.get());
  // The source's orders, documents, parents and arrivals are not the new lot's. Each list is
  // emptied from its end until its count is 0.
  for (const int list : {lot::value::orders, lot::value::source, lot::value::history_document,
                         lot::value::parent, lot::value::arrivals})
    while (const int last = occ_count_values(r.get(), list)) occ_delete_value(r.get(), list, last);
  occ_put_value(r.get(), lot::value::variety, 1, keeper);
  occ_put_text2(r.get(), lot::text::unit, 1, unit.c_str());
  put_fixed_int(r.get(), lot::fixed::stock, 0);
  put_fixed_int(r.get(), lot::fixed::variety_stock, stock);
  // A failed write gives 0, as a failed lock does; give_lots then returns false and store_sheet
  // stops before anything is posted.
  return rcwrt(db, r.get()) ? made : 0;
}

bool give_lots(const filing& f) {
  const sheet_block& m = sheet_of(f.notes);
  if (!m.makes_lots) return true;
  std::vector<sheet_line> from = sheet_lines(f.record.get(), sheet_side::from),
                          to = sheet_lines(f.record.get(), sheet_side::to);
  // The first lot that goes in, of goods outside class NSD, is the model for the new ones. Without
  // such a lot there is nothing to copy, and that is no failure.
  const auto source = std::ranges::find_if(
      from, [&](const sheet_line& l) { return l.lot && !l.goods(m.database).has_class("NSD"); });
  if (source == from.end()) return true;
  const seed_goods lot = source->goods(m.database);
  for (int n = 1; n <= std::ssize(to); ++n) {
    const sheet_line& l = to[n - 1];
    // Lines that have a lot already, or have no variety or quantity, get none; neither do goods of
    // class NSD or lines of class S.
    if (l.lot || !l.variety || !l.quantity || l.goods(m.database).has_class("NSD") ||
        list_shares_item(l.classes.c_str(), "S"))
      continue;
    const mlDMA made = lot_like(m.database, lot, l.variety);
    if (!made) return false;
    // Goes into the record under the line's own number, and before store_sheet posts, so that the
    // posting finds the lot on the line.
    occ_put_value(f.record.get(), value::to_lot, n, made);
  }
  return true;
}

// Growers ---------------------------------------------------------------------------------------------------

bool charge(const sheet_posting& p, const filing& f, mlDMA grower, amount sum,
            const composite_account& credit) {
  const sheet_block& m = sheet_of(f.notes);
  const std::uint16_t own = m.charge.day.in(f.screen.get()).day();
  const composite_account debit = m.charge.debit.in(f.screen.get()).account();
  // The two postings are equal and opposite, so the entry balances. The day typed for the charge
  // comes first, else the sheet's own date. A negative sum credits the grower by the same path.
  return add_charge(p, grower, own ? own : day_in(p.now, process::fixed::date),
                    {posting_to(debit, sum), posting_to(credit, -sum)});
}

// Each grower of the contract pays his share; who brings it to all pays the rest. Credits go only to those
// who share them, by their shares.
bool charge_by_contract(const sheet_posting& p, const filing& f, const record_buffer* contract) {
  using order = seed_purchase_order;
  constexpr int bears_income = 0x1, shares_credits = 0x2, most = 4;
  // Shares are parts of 10000: 2500 is a quarter.
  constexpr amount all = 10000;
  const sheet_block& m = sheet_of(f.notes);
  const composite_account members = m.charge.credit.in(f.screen.get()).account();
  const composite_account cash = account_in_setting("CASHCLEANINGINCOME", -1);
  amount charges = 0, credits = 0, running = 0, credited = 0;
  const column sums(f.screen.get(), m.charge.sum);
  // Positive rows are charges and the others credits. They are kept apart because they are divided
  // by different shares.
  for (int n = 1; n <= sums.lines(); ++n) (sums.number(n) > 0 ? charges : credits) += sums.number(n);
  struct grower {
    mlDMA name;
    amount share;
    int flags;
  };
  std::vector<grower> growers;
  for (int n = 1; n <= most && running < all; ++n) {
    const mlDMA name = occ_value(contract, order::value::vendor, n);
    if (!name) break;
    // A share that isn't told means all that is left, and no share goes beyond that: 6000 and an
    // empty one give 6000 and 4000. Once 10000 is reached, further vendors are not read.
    const amount told = number_in(contract, order::text::grower_share, n),
                 share = std::min(told ? told : all, all - running);
    growers.push_back({name, share, static_cast<int>(number_in(contract, order::text::grower_flags, n))});
    running += share;
    if (growers.back().flags & shares_credits) credited += share;
  }
  amount rest = charges + credits;
  for (const grower& g : growers) {
    // The last grower takes what the others leave, so rounding never changes the total. With
    // charges of 30000, credits of -3000 and shares of 6000 and 4000, where just the first shares
    // credits, he pays 18000 - 3000 = 15000 and the second 27000 - 15000 = 12000.
    const amount own_credits = g.flags & shares_credits ? rounded_product(credits, g.share, credited) : 0,
                 own = &g == &growers.back() ? rest : rounded_product(charges, g.share, all) + own_credits;
    rest -= own;
    // Income goes to the members' account for growers flagged for it, and for the rest too when no
    // cash account is set. A failure ends the loop and is passed on to store_sheet.
    if (!charge(p, f, g.name, own, g.flags & bears_income || !cash.account ? members : cash)) return false;
  }
  return true;
}

bool charge_growers(const sheet_posting& p, const filing& f) {
  const sheet_block& m = sheet_of(f.notes);
  if (!(fixed_int(p.now, process::fixed::flags) & is::grower_charged) || !is_in_books(p.now)) return true;
  // The contract of the first line stands for the sheet. Without one, the whole total goes to the
  // name on the sheet.
  const record_ptr contract = read_of(p.db, T_BQ, occ_value(p.now, value::contract, 1));
  if (contract) return charge_by_contract(p, f, contract.get());
  return charge(p, f, p.name, m.charge.total.in(f.screen.get()).number(),
                m.charge.credit.in(f.screen.get()).account());
}

// Packets ---------------------------------------------------------------------------------------------------

// What packets are made of: as many as the sheet has, so that a pound of them doesn't round its bag off
struct composition {
  std::vector<mlDMA> components;
  column units, packages, quantities;
  sheet_line packet;

  composition(int db, const record_buffer* sheet, amount packets = 0) {
    const std::vector<sheet_line> all = sheet_lines(sheet, sheet_side::to);
    if (!all.empty()) packet = all[0];
    // Zero packets asks for the sheet's own number, and a sheet without a quantity counts as one
    // packet.
    if (packets || !packet.quantity) packet.quantity = packets ? packets : quantity_one;
    for (const sheet_line& l : sheet_lines(sheet, sheet_side::from)) {
      if (!l.variety) continue;
      components.push_back(l.variety);
      // Counts the components and not the sheet's lines: lines without a variety are skipped, and
      // the columns must stay in step with the list.
      const auto line = static_cast<int>(components.size());
      units.put(line, l.unit);
      packages.put(line, l.place);
      // A ratio of 0 leaves the line's quantity whole: 1200 with a ratio of 0.25 is held as 300,
      // with 0 as 1200.
      const double part = ratio_of_packets(db, {packet}, all, l);
      const amount held = std::llround(static_cast<double>(l.quantity) * (part != 0 ? part : 1));
      quantities.put(line, quantity_text(held));
    }
  }
  bool is_in(const record_buffer* r) const {
    // Compares varieties, their order and the quantity texts. Units and packages are not looked
    // at, so a difference in those alone still counts as the same composition.
    if (occ_count_values(r, xref::value::component) != std::ssize(components)) return false;
    for (int n = std::ssize(components); n; --n)
      if (occ_value(r, xref::value::component, n) != components[n - 1] ||
          text_in(r, xref::text::quantity, n) != quantities[n])
        return false;
    return true;
  }
  void put_into(record_buffer* r) const {
    // Emptied first, so that a shorter list leaves no old components behind.
    while (const int last = occ_count_values(r, xref::value::component))
      occ_delete_value(r, xref::value::component, last);
    for (int n = 1; n <= std::ssize(components); ++n)
      occ_put_value(r, xref::value::component, n, components[n - 1]);
    units.put_into(r, xref::text::unit);
    packages.put_into(r, xref::text::package);
    quantities.put_into(r, xref::text::quantity);
    occ_put_text2(r, xref::text::packet_unit, 1, packet.unit.c_str());
    occ_put_text2(r, xref::text::packet_package, 1, SeparateHowpak(packet.place).package.c_str());
    occ_put_text2(r, xref::text::packet_quantity, 1, quantity_text(packet.quantity).c_str());
  }
};

bool tells_composition(int db, const record_buffer* sheet, const record_buffer* r) {
  // Worked out for the number of packets the record tells, so that a sheet of another size is
  // compared on the record's scale.
  return composition(db, sheet, packets_composed(r)).is_in(r);
}

// Gives 0 for no sheet at all; correct_composition relies on that when a sheet is unposted.
mlDMA packet_of(const record_buffer* sheet) { return sheet ? occ_value(sheet, value::to_variety, 1) : 0; }

// The first of the other sheets that compose the packet. Null: there is none.
record_ptr other_composition(int db, mlDMA packet, mlDMA sheet) {
  const company_index received(db, T_PROCESS, process::table, process::index::received);
  index_cursor sheets(db, received.handle);
  record_ptr first;
  for (mlDMA at = sheets.is(packet).first(); at; at = sheets.next()) {
    record_ptr r = at == sheet ? nullptr : read_of(db, T_PROCESS, at);
    // The index may bring sheets that have the packet on a later line, so the first line is
    // checked again.
    const bool composes = r && packet_of(r.get()) == packet &&
                          list_shares_item(occ_text(r.get(), text::types, 1), "CMP") &&
                          !(fixed_int(r.get(), process::fixed::flags) & is::voided);
    if (composes &&
        (!first || day_in(r.get(), process::fixed::date) < day_in(first.get(), process::fixed::date)))
      first = std::move(r);
  }
  return first;
}

// What the first sheet has told is offered the next time. When that is corrected, or gone, it is what is told
// now: by the sheet itself, else by the first of the others.
bool correct_composition(int db, mlDMA sheet, const record_buffer* stored, const record_buffer* now) {
  const mlDMA packet = packet_of(stored);
  record_ptr r(packet ? xref_find(db, packet, "COMPOSE") : nullptr);
  // A record that doesn't match what this sheet told before was told by something else, and stays.
  // It also stays when another sheet still tells the same.
  if (!r || !tells_composition(db, stored, r.get())) return true;
  const record_ptr other = other_composition(db, packet, sheet);
  if (other && tells_composition(db, other.get(), r.get())) return true;
  r = lock_of(db, T_XREF, head_of(r.get())->address);
  // If the sheet now makes another packet, or is null because it is being unposted, the earliest
  // of the others speaks for the old packet. With no other either, the record is deleted.
  const record_buffer* const teller = packet_of(now) == packet ? now : other.get();
  if (!r) return false;
  if (!teller) return rcdel(db, r);
  composition(db, teller).put_into(r.get());
  return rcwrtd(db, r);
}

bool keep_composition(const sheet_posting& p) {
  const mlDMA packet = packet_of(p.now);
  // Runs before the search below, since it may change or delete the record. A sheet moved to
  // another packet first settles the old one and then, if needed, begins a record for the new.
  if (!correct_composition(p.db, p.address, p.stored, p.now)) return false;
  if (!packet || record_ptr(xref_find(p.db, packet, "COMPOSE"))) return true;
  record_ptr r(rcalc(p.db, get_global_record()->tables[T_XREF][p.db].number));
  if (!r) return false;
  occ_put_text2(r.get(), xref::text::kind, 1, "COMPOSE");
  occ_put_value(r.get(), xref::value::composed, 1, packet);
  composition(p.db, p.now).put_into(r.get());
  return rcwrtd(p.db, r);
}

// One firm keeps on the lot what its sheet tells of it.
bool describe_lot(const sheet_posting& p) {
  if (!is_firm("MIRVAL") || !is_in_books(p.now)) return true;
  record_ptr r = lock_of(p.db, T_LOT, occ_value(p.now, value::to_lot, 2));
  if (!r) return true;
  constexpr std::pair<int, int> told[] = {{lot::text::coating, text::process_type},
                                          {lot::text::treatment, text::treatment},
                                          {lot::text::is_coated, text::ccd},
                                          {lot::text::seed_size, text::sz},
                                          {lot::text::pri, text::pri}};
  for (const auto& [of_lot, of_sheet] : told)
    if (text_in(r.get(), of_lot).empty()) occ_put_text2(r.get(), of_lot, 1, occ_text(p.now, of_sheet, 1));
  // Unlike the texts above, which only fill empty places, the source is written each time.
  occ_put_value(r.get(), lot::value::source, 1, occ_value(p.now, value::from_lot, 1));
  return rcwrtd(p.db, r);
}

// What loads cost that cost what their contract says.
std::vector<double> contract_costs(const filing& f) {
  const int db = f.notes.database;
  std::vector<double> costs;
  if (sheet_of(f.notes).screen->mode != receiving) return costs;
  const quiet_units quiet;
  for (const sheet_line& l : sheet_lines(f.record.get(), sheet_side::to)) {
    // The list's length before the push gives the line number, which ties each load to its
    // contract in the record.
    const int line = static_cast<int>(costs.size()) + 1;
    costs.push_back(exact_contract_cost(db, occ_value(f.record.get(), value::contract, line), l));
  }
  return costs;
}

std::vector<amount> offered_costs(const filing& f) {
  const column offered(f.screen.get(), sheet_of(f.notes).to.offered);
  std::vector<amount> costs;
  for (int n = 1; n <= offered.lines(); ++n) costs.push_back(offered.number(n));
  return costs;
}
}

bool store_sheet(filing& f) {
  const sheet_block& m = sheet_of(f.notes);
  // The record must be complete and its lots given before the posting is put together, because
  // contract_costs reads its lines from there.
  fill_record(f);
  if (!give_lots(f)) return false;
  const sheet_posting p{
      .db = m.database,
      .address = f.address,
      .stored = standing_version(f),
      .former = f.old_record.get(),
      .now = f.record.get(),
      .entry = f.entry.get(),
      .journal = f.journal.release(),
      .name = m.at.name.in(f.screen.get()).link(),
      .made = m.screen->mode == processing ? &m.made : nullptr,
      .no_averaging = list_shares_item(m.at.flags.in(f.screen.get()).text().c_str(), "NOAVG") != 0,
      .contract_answers = m.answers,
      .exact_costs = contract_costs(f),
      .offered_costs = offered_costs(f)};
  // Each step runs only if the one before it succeeded, so growers are not charged for a sheet
  // whose posting failed.
  return post_sheet(p) && pay_loads_anew(p.db, p.address, p.stored, p.now) && charge_growers(p, f) &&
         (m.screen->mode != composing || keep_composition(p)) && describe_lot(p);
}

bool unpost_stored(filing& f, undo why) {
  const int db = f.notes.database;
  const record_buffer* const stored = standing_version(f);
  // Refiling undoes nothing here: store_sheet hands the standing version to post_sheet beside the
  // new one. Otherwise the composition is corrected after unposting, with null for the sheet that
  // no longer tells it.
  return why == undo::refile ||
         (unpost_sheet(db, f.address, stored) && (sheet_of(f.notes).screen->mode != composing ||
                                                  correct_composition(db, f.address, stored, nullptr)));
}

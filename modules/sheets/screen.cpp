// What the screens of all sheets do alike: lines, what their goods bring, hours of work.
#include <algorithm>
#include <cmath>
#include <utility>
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "modules/document/centres.h"
#include "modules/document/finding.h"
#include "modules/document/lines.h"
#include "modules/document/typed.h"
#include "seedstock/following.h"
#include "seedstock/lot_lines.h"
#include "seedstock/picking.h"
#include "seedstock/varieties.h"
#include "seedstock/when_filed.h"
#include "seriesdefs/seriesdefs.h"
#include "sheets_inside.h"
#include "tables/lot.h"
#include "tables/name.h"
#include "tables/seed_entry.h"
#include "tables/seed_invoice.h"
#include "tables/seed_order.h"
#include "tables/tj.h"
#include "tables/variety.h"

using text = process::text;
using value = process::value;

// Lines -----------------------------------------------------------------------------------------------------

void drop_empty_lines(const sheet_fields& at) {
  const cursor_scope list(at.item);
  // Runs from the last line up, so that a deletion doesn't renumber lines still to be looked at.
  // The longest of the three counts is used because the columns may differ in length. Only the
  // link of the item decides: a line with a quantity but no linked item goes, too.
  for (int n = std::max({at.lines(), at.quantity.lines(), at.item.lines()}); n; --n)
    if (!at.item.link(n)) DeleteCoupledLine(list.task, n);
}

// The copy below gets the same variety but no lot (0), and only the part split off as its
// quantity. The upper line keeps its full quantity here, so reducing it is up to the caller.
void split_off(const sheet_fields& at, int line, amount part) {
  DupCoupledLine(cursor_scope(at.item).task, line);
  put_goods(at, at.item.link(line), 0, line + 1);
  put_units(at.quantity, part, line + 1);
  redisplay();
}

// True means the line has goods that may stay. A newly made lot is remembered in m.made before
// anything can be refused, so it is on record on the false paths as well.
bool pick_goods(any_sheet& m, const sheet_fields& at, int line, const seed_pick& how, seed_choice& choice) {
  const bool listed = star_typed();
  pick_seed_item(how, choice);
  if (choice.is_new) m.made.remember(choice.lot);
  if (!choice.variety && listed) {
    take_star_back(m);
    return false;
  }
  // An earlier refusal must go before the new choice is judged: head_accepted looks at
  // item_refused and would otherwise hold up the filing for an item that has since been put right.
  m.item_refused = {};
  if (!get::status_has(lookup_bit::nothing_chosen)) return true;
  refuse(m.item_refused, at.item, line);
  return false;
}

// Number and description both come from the variety's record, while the lot only goes into the
// number and the link. With lot 0 the line stands for the variety itself; without a record the
// description is blanked, so none stays from the goods before.
void put_goods(const sheet_fields& at, mlDMA variety, mlDMA lot, int line) {
  const record_ptr named = get::read(T_ITEM, variety);
  at.item.put_linked(number_on_sheet(named.get(), {lot, current_database()}), variety, line);
  at.lot().put_linked(named ? SeedBuildDescription(named.get()) : "", lot, line);
}

packing place_to_take_from(const packing& told, const seed_goods& lot, const std::string& picked,
                           bool is_bagged) {
  // Goods that aren't a lot keep what was told, as there is no stock by place to compare it with.
  if (!lot.is_lot()) return told;
  const std::string main_place = main_place_of(head_of(lot.record())->address),
                    package = told.package.empty() ? SeparateHowpak(main_place).package : told.package;
  // The told place stays only if seed lies there now and the place picked is the lot's main one. A
  // told place without a package is looked up with the package of the main place. In the other
  // cases the location is emptied, and the package survives for bagged goods only.
  const bool lies_there = stock_at(lot.record(), CombineHowpak(package, told.location)) > 0;
  if (lies_there && picked == main_place) return told;
  return {is_bagged ? told.package : "", ""};
}

// The filed sheet was the first to fill the lot, which costs what it did when it was empty: what has come
// since may have taken over the sheet's cost.
static bool was_first_in(const seed_goods& goods, const record_buffer* filed) {
  return filed && goods.is_lot() &&
         occ_value(goods.record(), lot::value::arrivals, 1) == head_of(filed)->address;
}

// Cost per unit as if the filed sheet had moved nothing: its own moves are taken out of the
// stock's quantity and worth, and the rest is divided. A lot of 100 worth 500.00, into which the
// sheet brought 40 worth 260.00, leaves 60 worth 240.00, which makes 4.00. The result is in the
// goods' own unit, not that of the line.
static double cost_without(const record_buffer* filed, const seed_goods& goods) {
  if (was_first_in(goods, filed))
    return static_cast<double>(number_in(goods.record(), lot::text::cost_before)) / quantity_one;
  amount quantity = stock_of(goods), cents = total(worth_of_stock(goods)), came = 0, went = 0;
  for (const sheet_side side : {sheet_side::from, sheet_side::to})
    for (const sheet_line& l : sheet_lines(is_in_books(filed) ? filed : nullptr, side))
      if (!l.moved.empty() && (l.lot ? l.lot : l.variety) == head_of(goods.record())->address) {
        // Moves carry their sign, so one subtraction serves both sides: what came in lowers the
        // stock, and what was taken out, being negative, is added back.
        const lot_move m = stored_move(l.variety, l.lot, l.moved);
        (side == sheet_side::to ? came : went) += m.quantity;
        quantity -= m.quantity;
        cents -= total(m.cents);
      }
  // The remainder only gives a cost if some seed is left, its worth isn't negative and the sheet
  // has moved any of these goods.
  if (quantity > 0 && cents >= 0 && (came || went))
    return static_cast<double>(cents) / money_one / (static_cast<double>(quantity) / quantity_one);
  // If the sheet brought seed in and no usable remainder is left, there is no cost apart from the
  // sheet's own, hence 0. Otherwise the present unit cost holds.
  return came ? 0 : unit_cost_of(goods);
}

// A FROM line that is corrected takes seed at what it cost when the sheet was filed first, as far as so much
// lay there then and does now. 0: other seed goes in, too.
static double cost_when_filed(const any_sheet& m, const sheet_fields& at, int line, amount quantity) {
  const seed_goods goods = at.goods(line);
  const quiet_units quiet;
  // The conversion stands last because it needs a real lot, and it changes quantity in place: from
  // here on quantity is in the lot's unit, as stock and moves are.
  if (!is_in_books(m.working_record) || !goods.is_lot() || at.item != labelled("IF") ||
      !to_lot_uom(&quantity, at.in_unit(line), goods))
    return 0;
  const mlDMA lot = head_of(goods.record())->address;
  const std::vector<lot_move> own = stored_moves(m.working_record);
  // The sheet's own withdrawals are negative, so subtracting them puts that seed back: with 30 in
  // stock and 50 taken by this sheet, 80 count as available before the new quantity is deducted.
  amount left = stock_of(goods) - quantity;
  for (const lot_move& moved : own)
    if (moved.lot == lot) left -= moved.quantity;
  if (left <= 0) return 0;
  const lot_costs then =
      costs_when_filed(m.database, goods, occ_value(m.stored_entry, seed_entry::value::journal, 1), own);
  return then.stock >= quantity ? then.whole_cost() : 0;
}

// A TO line that gets its right lot finds what lay there when the sheet was filed first. Nothing: it is new,
// or stands in that lot already.
static std::optional<double> cost_when_filled(const any_sheet& m, const sheet_fields& at,
                                              const seed_goods& goods) {
  // An empty result and a cost of 0 differ: cost_of_goods goes on to other sources after the
  // first, but takes the second as the answer.
  if (!is_in_books(m.working_record) || !goods.is_lot() || at.item != labelled("IT")) return std::nullopt;
  const std::vector<lot_move> own = stored_moves(m.working_record);
  if (std::ranges::count(own, head_of(goods.record())->address, &lot_move::lot)) return std::nullopt;
  return costs_when_filed(m.database, goods, occ_value(m.stored_entry, seed_entry::value::journal, 1), own)
      .whole_cost();
}

// What the lot has really cost. What was never bought has its standard cost.
double cost_of_goods(const any_sheet& sheet, const sheet_fields& at, int line) {
  const seed_goods goods = at.goods(line);
  if (!goods) return 0;
  // The sources are asked in turn, and 0 means that one had nothing to say: first the cost at
  // filing, for a TO or a FROM line, then the cost without this sheet, and last the standard cost,
  // which is for a bare variety only. A TO line that got an answer, even 0, skips cost_without.
  const std::optional<double> when_filled = cost_when_filled(sheet, at, goods);
  double cost = when_filled ? *when_filled : cost_when_filed(sheet, at, line, at.quantity.quantity(line));
  if (cost == 0 && !when_filled) cost = cost_without(sheet.working_record, goods);
  if (cost == 0 && !goods.is_lot())
    cost = static_cast<double>(text_to_int64(goods.variety_text(variety::text::standard_cost).c_str())) /
           quantity_one;
  // Up to here the cost is per unit of the goods. It is turned into the cost per unit of the line,
  // with no quantity to convert, hence the nullptr. If the units can't be converted the result is
  // 0, not a cost in the wrong unit.
  return cost != 0 && to_uomf(nullptr, {goods.unit(), own_package(goods)}, at.in_unit(line), goods, &cost)
             ? cost
             : 0;
}

// The two figures differ in unit and source: the line's cost is in the unit of the line, while the
// offered one is cost_without as it comes, per unit of the lot. A line without a lot is offered 0.
void offer_cost(const any_sheet& m, const sheet_fields& at, int line) {
  at.put_cost(cost_of_goods(m, at, line), line);
  if (!at.offered) return;
  const double of_lot = at.lot().link(line) ? cost_without(m.working_record, at.goods(line)) : 0;
  at.offered.put_amount(std::llround(of_lot * offered_one), line);
}

// By the lot's documents the filed FROM line would have cost something else.
static bool was_told_cost(const any_sheet& m, const sheet_line& filed, std::ptrdiff_t line) {
  // In the lot's documents a sheet's FROM lines are matched by odd numbers: the first is 1, the
  // second 3, the third 5.
  return filed.lot && std::ranges::any_of(lines_that_follow(m.database, filed.lot), [&](const auto& f) {
           return f.line.kind == cost_of::sheet && f.line.document == head_of(m.working_record)->address &&
                  f.line.line == 2 * line - 1;
         });
}

// When a filed FROM line is raised, its cost is worked out anew, unless somebody set it by hand.
// True only if the cost on the line was changed. The new quantity must already stand in the field,
// and quantity_before must be the one it replaced; take_quantity keeps that order.
bool renew_cost_of_more(const any_sheet& m, const sheet_fields& at, int line, amount quantity_before) {
  const seed_goods goods = at.goods(line);
  const std::vector<sheet_line> filed =
      sheet_lines(is_in_books(m.working_record) ? m.working_record : nullptr, sheet_side::from);
  // The filed line is found by variety and lot, not by its number, since lines on the screen may
  // have been added or removed. If several match, the first one counts.
  const auto before = std::ranges::find_if(filed, [&](const sheet_line& l) {
    return l.variety == at.item.link(line) && l.lot == at.lot().link(line) && !l.moved.empty();
  });
  if (before == filed.end() || !goods) return false;
  const lot_move taken = stored_move(before->variety, before->lot, before->moved);
  const std::vector<sheet_line> made = sheet_lines(m.working_record, sheet_side::to);
  const bool comes_back = std::ranges::any_of(
      made, [&](const sheet_line& l) { return l.variety == before->variety && l.lot == before->lot; });
  const auto cost_of = [&](amount quantity) {
    amount in_lot = quantity;
    // What was taken is stored as a negative quantity: with -50 filed, 50 or less keeps the filed
    // cost and 60 is worked out anew. A quantity that can't be converted keeps the filed cost as
    // well.
    const bool is_more = to_lot_uom(&in_lot, at.in_unit(line), goods) && in_lot > -taken.quantity;
    if (!is_more) return before->cost;
    const amount at_once = std::llround(cost_of_goods(m, at, line) * quantity_one);
    if (unit_cost_of(goods) == 0) return at_once;  // it was never bought
    if (cost_when_filed(m, at, line, quantity) != 0) return at_once;
    // Worth of the whole new quantity, with the move already filed handed along. If it differs
    // from unit cost times quantity by no more than rounding, the plain unit cost is kept;
    // otherwise the worth is spread over the quantity. The plain cost also stays when the same lot
    // is on a TO line of the sheet.
    const amount worth = -total(worth_of(goods, -in_lot, &taken));
    const bool is_rounding =
        std::abs(worth - rounded_product(at_once, quantity, units_in_cent)) <= rounding_of_cost(quantity);
    return comes_back || is_rounding ? at_once : rounded_product(worth, units_in_cent, quantity);
  };
  const amount cost = cost_of(at.quantity.quantity(line));
  // If the cost on the line isn't what this calculation gives for the former quantity, it was
  // entered some other way and must not be overwritten.
  const bool is_told = at.cost.number(line) != cost_of(quantity_before);
  // was_told_cost wants the line's place among the filed lines, counted from 1, which needn't be
  // its number on the screen.
  if (is_told || cost == at.cost.number(line) || was_told_cost(m, *before, before - filed.begin() + 1))
    return false;
  at.put_cost(static_cast<double>(cost) / quantity_one, line);
  return true;
}

bool take_quantity(const any_sheet& m, const sheet_fields& at, int line, amount quantity) {
  // Has to be read before put_units overwrites it: renew_cost_of_more needs the former quantity to
  // tell a typed cost from a calculated one.
  const amount before = at.quantity.quantity(line);
  put_units(at.quantity, quantity, line);
  return renew_cost_of_more(m, at, line, before);
}

// An account on the lot goes before that of the variety at the same place. Account and centre are
// taken from the same record, so a lot's account is never paired with the variety's centre.
composite_account account_on(const seed_goods& goods, int place) {
  if (goods.is_lot())
    if (const mlDMA own = occ_value(goods.record(), lot::value::accounts, place))
      return {own, {occ_value(goods.record(), lot::value::account_centre, place)}};
  return {occ_value(goods.variety(), variety::value::accounts, place),
          {occ_value(goods.variety(), variety::value::account_centre, place)}};
}

// Goods of these classes are booked to a cost account instead of inventory. own_account_of,
// take_accounts and accounts_fit all go by this list, so a change here affects both what is
// proposed and what may be filed.
constexpr char without_stock[] = "NDP,OSM";

composite_account own_account_of(const seed_goods& goods) {
  return account_on(goods,
                    goods.has_class(without_stock) ? variety::accounts::cost : variety::accounts::inventory);
}

// The sheet's general accounts step in only if neither lot nor variety has one, and they follow
// the same split between cost and stock.
composite_account account_of_goods(const any_sheet& m, const seed_goods& goods) {
  const composite_account own = own_account_of(goods);
  return own.account ? own : goods.has_class(without_stock) ? m.cost_account : m.stock_account;
}

void take_accounts(const any_sheet& m, const sheet_fields& at, sheet_side side, const sheet_line& like,
                   int line) {
  sheet_line l = like;
  // The account of the goods is the offset on the FROM side and the account on the TO side. The
  // reference points into the local copy, so a replacement reaches the fields below while the
  // caller's line stays as it was.
  composite_account& of_goods = side == sheet_side::from ? l.offset : l.account;
  const seed_goods goods = at.goods(line);
  if (goods.has_class(without_stock) && is_inventory(m.database, of_goods.account))
    of_goods = account_of_goods(m, goods);
  // An account that is missing in the model line leaves the field as it is instead of clearing it.
  if (l.account.account) at.account.put_account(l.account, line);
  if (l.offset.account) at.offset.put_account(l.offset, line);
}

bool accounts_fit(const any_sheet& m, const sheet_fields& at, sheet_side side) {
  const field account = side == sheet_side::from ? at.offset : at.account;
  const std::vector<sheet_line> booked =
      sheet_lines(is_in_books(m.working_record) ? m.working_record : nullptr, side);
  // What the filed sheet already has on this side for the same variety and account is let through,
  // so that an old sheet can be filed again without changing its accounts.
  const auto is_booked_so = [&](int n) {
    return std::ranges::any_of(booked, [&](const sheet_line& l) {
      return l.variety == at.item.link(n) &&
             (side == sheet_side::from ? l.offset : l.account).account == account.link(n);
    });
  };
  // Lines with no cost are passed over. The first one that offends is shown and ends the check.
  for (int n = 1; n <= at.lines(); ++n)
    if (at.cost.number(n) && at.goods(n).has_class(without_stock) &&
        is_inventory(m.database, account.link(n)) && !is_booked_so(n))
      return refuse_filing("G/L account can't be INVENTORY", account, n);
  return true;
}

bool weigh_line(document_block& b, const sheet_fields& at, int line, bool in_pounds) {
  const field current{current_pws()->curprompt};
  char weight[20] = "", unit[10] = "";
  if (!scale_weight(weight, unit) || !*weight || !document_edited(b)) return false;
  const seed_unit of_scale{*unit ? unit : "L"};
  // A line without a unit takes that of the scale, and must do so before the conversion, which
  // reads the line's unit. A scale that tells no unit is taken to weigh in L.
  if (at.unit.empty(line)) at.unit.put(of_scale.unit, line);
  double weighed = static_cast<double>(text_to_int64(weight)) / quantity_one;
  if (!to_uomf(&weighed, of_scale, in_pounds ? seed_unit{"L"} : at.in_unit(line), at.goods(line)))
    return false;
  // The weight goes into the field the cursor is in, which needn't be at.quantity. Since nobody
  // typed it, the edit text and the changed flag are set by hand.
  put_units(current, std::llround(weighed * quantity_one), line);
  get::set_edit_text(current_pws(), current.text(line));
  current_pws()->raise(flag::changed);
  return true;
}

// The head --------------------------------------------------------------------------------------------------

std::string add_codes(std::string list, const char* codes) {
  // list_add_item writes into the string's own buffer, so that is made large enough first: both
  // texts, a separator and the closing null. "AB" and "C" need 5. Returning c_str() cuts off the
  // unused nulls at the end.
  const std::size_t room = list.size() + std::strlen(codes) + 2;
  list.resize(room);
  list_add_item(list.data(), static_cast<int>(room) - 1, codes);
  return list.c_str();
}

std::string without_codes(std::string list, const char* codes) {
  // The list is shortened in place while the string keeps its old size; c_str() makes the result
  // end where the list does.
  list_remove_items(list.data(), codes);
  return list.c_str();
}

std::uint32_t sheet_letters(const std::string& flags) {
  // NOAVG is a word among the letters and has to go first, or its characters would be read as
  // flags of their own.
  return flags_from_text(without_codes(flags, "NOAVG").c_str());
}

void put_letters_of_copy(const document_block& m, field flags) {
  using is = process::flags;
  // A sheet made from a memorized one keeps at most by_clean_out. Any other copy keeps all but the
  // three flags that tell what happened to the original. Since the text is rebuilt from the bits,
  // NOAVG isn't carried over either.
  const std::uint32_t kept =
      m.memorized_source ? is::by_clean_out : ~(is::voided | is::billed_up | is::refiled);
  char text[100] = "";
  flags.put(flags_to_text(sheet_letters(flags.text()) & kept, text));
}

static bool was_open(const document_block& m) {
  return fixed_int(m.working_record, process::fixed::flags) & process::flags::unfinished;
}

void take_from_where_it_lies(const document_block& m, const sheet_fields& from) {
  // For a sheet that wasn't unfinished the count starts at 0 and nothing is touched. Locations
  // somebody typed stay; the others are brought up to where the lot lies by now.
  for (int n = was_open(m) ? from.lines() : 0; n; --n)
    if (!is_typed(from.location, n))
      from.location.put(location_by_now(from.location.text(n), from.lot().link(n)), n);
}

void date_as_finished(const document_block& m, field date, field finished) {
  // A date that differs from the stored one was changed on the screen and is left alone. Otherwise
  // the sheet gets the day it was finished, or today's if that field is absent or empty.
  if (!was_open(m) || date.day() != day_in(m.working_record, process::fixed::date)) return;
  const std::uint16_t told = finished ? finished.day() : 0;
  date.put_day(told ? told : today());
}

int take_account(any_sheet& m) {
  composite_account a;
  // An empty account is allowed. What is refused is kept in account_refused, which head_accepted
  // checks before filing.
  if (m.screen && look_up_account(m, m.account_refused, look_up::empty_ok, a, companys_centre()))
    field{current_pws()->curprompt}.put_account(a, current_pws()->curline);
  return 0;
}

record_ptr take_sales_order(any_sheet& m, field at, record_ptr& former) {
  const std::string typed = get::trimmed(at.text());
  const mlDMA found = typed.empty() ? 0 : get::find_exact(T_SEED_ORDER, seed_order::index::number, typed);
  record_ptr order = read_of(m.database, T_SEED_ORDER, found);
  at.put_link(order ? found : 0);
  if (order) at.put(text_in(order.get(), seed_order::text::number));
  // Emptying the field counts as a change to no order: the result is null, but former gets the
  // order that stood there, so the caller can undo it. An unknown number also gives null, yet
  // leaves former and last_order untouched.
  if (order || typed.empty()) {
    former = read_of(m.database, T_SEED_ORDER, std::exchange(m.last_order, found));
  } else {
    show_alert(alert::plain, order_not_found);
    at.go();
  }
  return order;
}

bool head_accepted(const any_sheet& m, field number, field flags) {
  using is = process::flags;
  for (const auto& [refused, why] :
       {std::pair{m.item_refused, "Inventory error"}, {m.account_refused, "G/L error"}})
    if (is_refused(refused, why)) return false;
  if (number.empty()) return refuse_filing("Process number error", number);
  // Two different cases: here the stored sheet is void already, while the last check catches a
  // void letter typed among the flags of a sheet that isn't.
  if (fixed_int(m.working_record, process::fixed::flags) & is::voided)
    return refuse_filing("Can't alter voided document");
  return !(sheet_letters(flags.text()) & is::voided) ||
         refuse_filing("You must use F8 to void a document", flags);
}

// That has charged for the sheet: it has sold out of one of its lots.
static record_ptr invoice_of_sheet(int db, const record_buffer* sheet) {
  // An invoice may have sold from several lots of the sheet; the set has it read only once.
  std::set<mlDMA> seen;
  for (const sheet_line& l : sheet_lines(sheet, sheet_side::to)) {
    if (l.is_blank()) continue;
    for (const lot_line& sold : lines_of_lot(db, l.lot ? l.lot : l.variety)) {
      if (sold.kind != cost_of::invoice || !seen.insert(sold.document).second) continue;
      record_ptr invoice = read_of(db, T_SEED_INVOICE, sold.document);
      // Other invoices may have sold from the same lot, so only one that names this sheet counts.
      if (occ_value(invoice.get(), seed_invoice::value::sheet, 1) == head_of(sheet)->address) return invoice;
    }
  }
  return nullptr;
}

static std::string name_of_invoice(const record_buffer* invoice) {
  // The callers go by the billed flag, so they still need a subject for their sentence when the
  // search found no invoice.
  return invoice ? "Invoice " + text_in(invoice, seed_invoice::text::number) : "An invoice";
}

// " Rusk Farms", when the seed turns out to be somebody else's
static std::string wrongly_charged(const any_sheet& m, const record_buffer* invoice) {
  const mlDMA owner = labelled("NA").link(),
              charged = occ_value(journal_of(invoice).get(), tj::value::name, 1);
  // Three things must hold: the owner on the screen is no longer the stored one, the invoice names
  // somebody, and that isn't the new owner. If a sheet of A, charged to A, is changed to B, the
  // name of A is returned.
  const bool is_another = owner != occ_value(m.stored_tj, tj::value::name, 1) && charged && charged != owner;
  return is_another ? " " + text_in(read_of(m.database, T_NAME, charged).get(), name::text::name) : "";
}

static bool is_billed(const any_sheet& m) {
  return fixed_int(m.working_record, process::fixed::flags) & process::flags::billed_up;
}

bool may_take_back(const any_sheet& m) {
  if (!is_billed(m)) return true;
  const record_ptr invoice = invoice_of_sheet(m.database, m.working_record);
  const std::string question =
      name_of_invoice(invoice.get()) + " has charged for this seed, and stays.\rTake the process back anyway";
  return ask_yes_no(message::plain, question.c_str());
}

void tell_of_invoice(const any_sheet& m) {
  if (!m.changed || !is_billed(m)) return;
  const record_ptr invoice = invoice_of_sheet(m.database, m.working_record);
  const std::string wrong = wrongly_charged(m, invoice.get()),
                    what = wrong.empty() ? "\rIf quantity or price have changed, file that again, too."
                                         : "\rPut that right there, too.";
  show_alert(alert::plain, with_backslashes(name_of_invoice(invoice.get()) + " has charged" + wrong +
                                            " for this seed." + what)
                               .c_str());
}

bool is_found(field typed, const char* error) {
  // An empty field passes. Text that led to no record has no link and is refused.
  return typed.empty() || typed.link() || refuse_filing(error, typed);
}

mlDMA owner_of_sheet(const record_buffer* sheet) {
  if (!sheet) return 0;
  // The whole chain from sheet to entry to journal to name is read in the sheet's own database,
  // which needn't be the current one.
  const int db = sheet->database;
  const record_ptr entry = read_of(db, T_JN, occ_value(sheet, value::entry, 1));
  const record_ptr journal = read_of(db, T_TJ, occ_value(entry.get(), seed_entry::value::journal, 1));
  return occ_value(journal.get(), tj::value::name, 1);
}

// Both were written together: something else has gone wrong with the company.
void tell_missing_entry(const document_block& m) {
  if (fixed_int(m.working_record, process::fixed::flags) & process::flags::voided) return;
  const std::string number = text_in(m.stored_entry, seed_entry::text::number);
  if (!m.stored_entry)
    show_alert(alert::error, "No journal entry for this process record");
  else if (number != text_in(m.working_record, text::number))
    show_alert(alert::error, ("Journal entry \\#" + number + " doesn't match process number").c_str());
}

using is = process::flags;

const char* screen_of_sheet(const record_buffer* sheet) {
  const auto is_of = [&](const char* codes) {
    return list_shares_item(occ_text(sheet, text::types, 1), codes) != 0;
  };
  // The order decides: a blend code wins over the receiver flag, and that over CMP. What fits none
  // of them is shown as PROCESS. Only the first entry of the types counts.
  if (is_of("0,B")) return "BLEND";
  if (fixed_int(sheet, process::fixed::flags) & is::receiver) return "RECEIVER";
  return is_of("CMP") ? "COMPOSE" : "PROCESS";
}

// Null means the sheet belongs on the screen already open; otherwise the result is the name of the
// screen to go to.
const char* other_screen_of(const document_block& b, const record_buffer* sheet) {
  const char* const screen = screen_of_sheet(sheet);
  // One firm looks at its blends among the processing sheets, too.
  const bool looks_at_blends = !text_compare_nocase(b.screen->name, "PROCESS") && is_firm("DALVERSTONE");
  if (looks_at_blends && !text_compare_nocase(screen, "BLEND")) return nullptr;
  return text_compare_nocase(screen, b.screen->name) ? screen : nullptr;
}

std::vector<std::string> sheet_row(const document_block& b, record_buffer* r) {
  const record_ptr entry = read_of(b.database, T_JN, occ_value(r, value::entry, 1));
  const std::string number = text_in(r, text::number);
  const bool is_voided = fixed_int(r, process::fixed::flags) & is::voided;
  // "~" marks a sheet without a journal entry, "*" one whose entry has another number. A voided
  // sheet gets neither, just as tell_missing_entry says nothing about it.
  const char* const mark = is_voided ? "" : !entry ? "~" : text_in(entry.get(), 1) != number ? "*" : "";
  const mlDMA lot = occ_value(r, value::to_lot, 1);
  // Goods that went into no lot are shown by their variety.
  const seed_goods goods(lot ? lot : occ_value(r, value::to_variety, 1), b.database);
  const std::string unit = text_in(r, text::to_unit);
  return {mark + number, short_date(fixed_int(r, process::fixed::date)), text_in(r, text::description),
          goods ? goods.number() : "",
          is_voided ? "**VOID.**"
                    : quantity_in_list(static_cast<double>(number_in(r, text::to_quantity)) / quantity_one,
                                       unit.empty() ? "L" : unit)};
}

int compare_column(document_block& b, const char* lines, int mode) {
  constexpr int whole_field = 1;
  b.seek.candidate_text = lines;
  b.seek.text_kind = whole_field;
  return keys_compare(&b.seek, mode);
}

int compare_units(document_block& b, const record_buffer* r, int text) {
  constexpr int with_point = 16;
  std::string shown;
  const column stored(r, text);
  // The quantities are put into the form they have on the screen and joined by the separator
  // between lines, so the search compares with what the user sees.
  for (int n = 1; n <= stored.lines(); ++n) shown += (n > 1 ? "\xFF" : "") + quantity_text(stored.number(n));
  // compare_column doesn't set this, so it has to be done before the call.
  b.seek.candidate_word = with_point;
  return compare_column(b, shown.c_str(), seek_mode::amount);
}

// Work ------------------------------------------------------------------------------------------------------

namespace {

int duration(const std::string& hhmm) {  // "30" is half an hour
  const int number = std::atoi(hhmm.c_str());
  // The last two digits are minutes, what stands before them hours: 130 gives 60 + 30 = 90.
  // Minutes above 59 count as they are, so 90 is 90 as well.
  return number / 100 * 60 + number % 100;
}

int minutes_between(const work_fields& w, int line) {
  constexpr int day = 24 * 60;
  if (w.start.empty(line) || w.end.empty(line)) return 0;
  const auto minutes = [&](field f) { return static_cast<int>(time_text_to_minutes(f.text(line).c_str())); };
  // From 10 PM (1320) to 2 AM (120) is -1200, and with a day added 240; a pause of 30 leaves 210.
  // Equal times give 0, not a full day, and a pause longer than the work gives 0, too.
  const int there = minutes(w.end) - minutes(w.start);  // below 0: past midnight
  return std::max(there + (there < 0 ? day : 0) - duration(w.pause.text(line)), 0);
}

bool has_half_of_day(const std::string& time) { return time.starts_with('A') || time.starts_with('P'); }

// Hours scaled by money_one, so 90 minutes are one and a half times that. What the division leaves
// over is dropped.
constexpr amount in_hours(amount minutes) { return minutes * money_one / 60; }

}

void offer_work(const work_fields& w) {
  char list[5000] = "";
  get_module_list(current_database(), "process", "TL", 0, nullptr, list, sizeof list - 1);
  int line = 0;
  for (const std::string& entry : get::split(list, '\xFE')) {
    // The line number only moves on for an entry that is used, so empty ones leave no gap. In
    // each, the task stands before the bar and its cost behind it.
    if (entry.empty() || !w.task) continue;
    w.task.put(get::trimmed(get::before(entry, '|')), ++line);
    w.task_cost.put_amount(std::llround(num_text_to_double(get::behind(entry, '|').c_str()) * money_one),
                           line);
  }
}

// Returns the hours worked, without the time told for single tasks. These are added up from the
// lines as shown, so the total agrees with them, whereas task times are summed in minutes and
// converted once. A line that lacks start or end gets 0.
amount renew_hours(const work_fields& w) {
  amount all = 0;
  int task_minutes = 0;
  for (int n = std::max(w.start.lines(), w.end.lines()); n; --n) {
    const amount hours = in_hours(minutes_between(w, n));
    w.hours.put_amount(hours, n);
    all += hours;
  }
  for (int n = w.task_time.lines(); n; --n) task_minutes += duration(w.task_time.text(n));
  w.all_hours.put_amount(all);
  w.all_task_time.put_amount(in_hours(task_minutes));
  return all;
}

bool proposal_typed(const char* signs) {
  PWS* task = current_pws();
  const bool is_typed = std::ranges::any_of(std::string_view(signs), has_ended_with);
  // A sign that asks for a proposal counts as a change to the field, even though no value was
  // typed.
  if (is_typed) task->raise(flag::changed);
  return is_typed;
}

// Without a half of the day it's that of the hours told: 930 is in the morning, 1330 past noon.
bool takes_time(document_block& b) {
  const field current{current_pws()->curprompt};
  const int line = current_pws()->curline;
  const bool is_now = proposal_typed("+-");
  if (is_abandoned() || (!was_edited() && !is_now) || !may_change(b)) return false;
  const bool is_hour = current == labelled("STM") || current == labelled("ETM");
  // Fields other than start and end, and times that were emptied, are accepted as they stand.
  if (!is_hour || (!is_now && current.empty(line))) return true;
  const std::string typed = current.text(line);
  const int minutes = is_now ? time_of_day() : time_text_to_minutes(typed.c_str());
  constexpr int noon = 1200;
  // Midnight is 0 minutes, which would otherwise lead to the alert, so the digits are looked at.
  // The bool serves as an offset past A or P: A1200 leaves 1200, and 1200 % 1200 is 0.
  const bool is_midnight = std::atoi(typed.c_str() + has_half_of_day(typed)) % noon == 0;
  if (!minutes && !is_now && !is_midnight) {
    show_alert(alert::plain, "That is no time of day");
    current.go(line);
    return false;
  }
  // Half of the day first, then the hour from 1 to 12 and the minutes: 810 minutes become P130,
  // and 0 becomes A1200.
  const int hour = minutes / 60, shown = hour % 12 ? hour % 12 : 12;
  current.put((hour < 12 ? "A" : "P") + std::to_string(shown * 100 + minutes % 60), line);
  return true;
}

int turn_sheet_page(int pages) {
  PWS* task = current_pws();
  // Pages run in a circle: of three, page down on the last gives 3 % 3 + 1 = 1, and page up on the
  // first gives 3.
  const int now = screen_page(0);
  if (task->reqevent == field_event::page_down)
    screen_page(now % pages + 1);
  else if (task->reqevent == field_event::page_up)
    screen_page(now > 1 ? now - 1 : pages);
  task->reqevent = field_event::none;
  return 0;
}

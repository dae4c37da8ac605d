// Seed that was cleaned, treated or bagged for a customer: the sheet's TO lines, but for the first, become
// lines of an invoice that has none yet. They go together, under the first of them.
#include "modules/sheets/sheets.h"
#include <cmath>
#include "modules/seed_sales/seed_units.h"

#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "dataset/dataset.h"
#include "grkit/line_worth.h"
#include "grkit/packages.h"
#include "grkit/pure_seed.h"
#include "grnv.h"
#include "keyin/keyin.h"
#include "modules/document/finding.h"
#include "modules/seed_sales/orders.h"
#include "modules/seed_sales/typed_head.h"
#include "modules/selling/selling.h"
#include "screen/screen.h"
#include "storing.h"
#include "tables/name.h"
#include "tables/seed_entry.h"
#include "tables/tj.h"

using text = process::text;
using value = process::value;

namespace {

constexpr int first_billed_line = 2;

// True as soon as one of the given bits is set. A mask of several flags asks for any of them, not
// for all together.
bool has_flags(const record_buffer* sheet, std::int64_t flags) {
  return fixed_int(sheet, process::fixed::flags) & flags;
}

// m.last_sheet isn't touched here, so the next entry still knows the sheet whose lines may stand
// on the invoice.
void forget_sheet(const invoice_block& m) {
  m.own.sheet.clear();
  m.own.sheet.go();
}

// The list --------------------------------------------------------------------------------------------------

std::string described(const record_buffer* sheet) {
  const mlDMA lot = occ_value(sheet, value::to_lot, first_billed_line);
  return text_in(sheet, text::description) + (lot ? ", Lot:" + get::number_of(T_LOT, lot) : "");
}

// 0: none was chosen.
mlDMA pick_sheet(const invoice_block& m) {
  // The list is narrowed to the customer's own sheets, so there is nothing to compare with until
  // he is known.
  if (!m.at.customer.link()) {
    show_alert(alert::plain, "Select a customer first.");
    return 0;
  }
  get::row_list list("Work sheets", "", {{"Process", 90}, {"Date", 100}, {"Description", 400}});
  // The index knows nothing of customers here: the cursor runs through the open sheets of all of
  // them, and each record is read to compare its owner.
  index_cursor sheets(m.database, get::index_in(T_PROCESS, process::index::open));
  sheets.is(0).is(0);  // neither voided nor billed
  for (mlDMA at = sheets.first(); at && !ctrlc(); at = sheets.next()) {
    const record_ptr sheet(rcred(m.database, at));
    if (sheet && owner_of_sheet(sheet.get()) == m.at.customer.link())
      list.add(at, {text_in(sheet.get(), text::number), short_date(day_in(sheet.get(), process::fixed::date)),
                    described(sheet.get())});
  }
  if (!list.count()) show_alert(alert::plain, "Customer has no open processes");
  return list.count() ? list.choose() : 0;
}

// Lines -----------------------------------------------------------------------------------------------------

void put_line(invoice_block& m, const record_buffer* sheet, const sheet_line& from, int n, int line) {
  const seed_sale_fields& at = m.at;
  const mlDMA lot = from.lot;
  const std::string code = get::number_of(T_ITEM, from.variety);
  // The clerk sees variety and lot joined, as in "WH1.204", but the field's link is to the variety
  // alone. The lot has a link of its own, and billed_on() needs both to find the line again.
  at.item.put_linked(lot ? code + "." + get::number_of(T_LOT, lot) : code, from.variety, line);
  at.lot().put_link(lot, line);
  // An empty quantity would be one pound, bag or service on the invoice. The sheet counts it as none.
  for (const field quantity : {at.ordered, at.shipped}) quantity.put(quantity_text(from.quantity), line);
  at.unit.put(from.unit, line);
  const packing p = SeparateHowpak(from.place);
  at.package.put(p.package, line);
  at.location.put(p.location, line);
  // A cost of 0 isn't put as a price.
  if (from.cost) put_home_money(m, at.price, from.cost, line);
  fill_line(m, from.place, line);
  put_usual_account(m, line);
  // Which texts hold the germination and purity depends on the sheet's types: to_germination and
  // to_purity if these share an item with "0,B", otherwise ge and pu.
  const bool is_blend = list_shares_item(occ_text(sheet, text::types, 1), "0,B");
  const std::string germination = text_in(sheet, is_blend ? text::to_germination : text::ge, n),
                    purity = text_in(sheet, is_blend ? text::to_purity : text::pu, n);
  // An empty result on the sheet must not wipe out what the line has already.
  if (!germination.empty()) at.germination.put(germination, line);
  if (!purity.empty()) at.purity.put(purity, line);
  // Goes by the place on the invoice, so a line that follow_corrected_sheet() puts again at its
  // old number gets the mark by the same rule.
  if (line > 1) at.combined.put("+", line);
  renew_fees(m, line);
  put_cost_accounts(m, line);
  renew_line(m, line);
}

void put_lines(invoice_block& m, const record_buffer* sheet) {
  const std::vector<sheet_line> lines = sheet_lines(sheet, sheet_side::to);
  int line = 0;
  for (int n = first_billed_line; n <= std::ssize(lines); ++n) {
    // Tells a quantity entered as zero from one left empty. With "0" the text is there and the
    // number is 0, so the line is dropped. With no text at all the line is still billed, and
    // put_line() writes its zero out.
    const bool is_nothing = !text_in(sheet, text::to_quantity, n).empty() && !lines[n - 1].quantity;
    if (lines[n - 1].is_blank() || is_nothing) continue;
    // Tested before `line` is raised and after blanks are skipped: the last permitted line is
    // still filled, and the alert comes only if another line to bill is left over.
    if (line == m.kind->lines.most) {
      show_alert(alert::error, "Invoice can't have more than 500 lines");
      break;
    }
    put_line(m, sheet, lines[n - 1], n, ++line);
  }
}

// The head --------------------------------------------------------------------------------------------------

void put_head(invoice_block& m, const record_buffer* sheet) {
  // The order date, the customer's order and the ship date are filled only where they are empty,
  // so what a clerk has entered wins over the sheet. The ship via is different: the sheet's
  // replaces what is there, unless the sheet has none.
  ship_to(m, occ_value(sheet, value::grower, 1));
  if (m.own.order_date.empty()) m.own.order_date.put_day(day_in(sheet, process::fixed::date));
  put_if_empty(m.at.customers_order, text_in(sheet, text::document));
  if (const std::uint16_t day = date_text_to_day(occ_text(sheet, text::ship_date, 1));
      day && m.at.ship_date.empty())
    m.at.ship_date.put_day(day);
  if (const std::string via = text_in(sheet, text::sv); !via.empty()) m.at.ship_via.put(via);
  put_customers_comments(m, 0);
}

// Of a sheet that was named by mistake.
void forget_head(invoice_block& m, const record_buffer* wrong) {
  // The counterpart of put_head(). The dates and the order number are taken back only while they
  // still equal what the wrong sheet holds; one that was changed since differs from it and stays.
  leave_place(m, occ_value(wrong, value::grower, 1));
  if (m.own.order_date.day() == day_in(wrong, process::fixed::date)) take_back(m, m.own.order_date);
  if (m.at.customers_order.text() == text_in(wrong, text::document)) take_back(m, m.at.customers_order);
  if (m.at.ship_date.day() == date_text_to_day(occ_text(wrong, text::ship_date, 1)))
    take_back(m, m.at.ship_date);
  leave_ship_via(m, text_in(wrong, text::sv));
}

// The clerk has changed none of them: they go with a sheet that was named by mistake.
bool has_only_lines_of(const invoice_block& m, const record_buffer* wrong) {
  // A line counts as changed if it has no item, if its variety isn't on the wrong sheet, or if one
  // of the told fields was typed. An invoice without lines passes, as there is nothing to lose.
  const seed_sale_fields& at = m.at;
  const auto is_changed = [&](int line) {
    const field told[] = {at.item, at.ordered, at.shipped, at.unit, at.description, at.price, at.amount};
    return !at.item.link(line) || !occ_locate_value(wrong, value::to_variety, at.item.link(line)) ||
           std::ranges::any_of(told, [line](field f) { return is_typed(f, line); });
  };
  for (int line = last_line(m); line; --line)
    if (is_changed(line)) return false;
  return true;
}

// Null: it may be billed. What this invoice has billed itself may come back to it.
const char* why_not_billed(const invoice_block& m, const record_buffer* sheet) {
  // The stored invoice is asked, not the screen, where the sheet's field is being changed at this
  // moment.
  const bool is_own = occ_value(m.working_record, seed_invoice::value::sheet, 1) == head_of(sheet)->address;
  // The order decides what the clerk is told: a sheet that is both unfinished and voided is
  // reported as not finalized.
  if (has_flags(sheet, process::flags::unfinished)) return "Process is not finalized";
  if (has_flags(sheet, process::flags::voided)) return "Process is voided";
  return has_flags(sheet, process::flags::billed_up) && !is_own ? "Process is billed already" : nullptr;
}

// `enters_customer` is 0 if the invoice's customer is to stay. Otherwise he is entered before
// anything else, and if that fails the sheet is forgotten before a line or a head field of it was
// put.
void bill(invoice_block& m, const record_buffer* sheet, mlDMA enters_customer) {
  if (enters_customer && !enter_customer(m, enters_customer)) return forget_sheet(m);
  // sheet_field() reads this back as the sheet that may have been named by mistake. The field's
  // own link can't serve, since it is emptied on each new entry.
  m.last_sheet = head_of(sheet)->address;
  m.own.sheet.put_linked(text_in(sheet, text::number), m.last_sheet);
  put_lines(m, sheet);
  put_head(m, sheet);
  if (!last_line(m))
    show_alert(alert::plain, "Process has no lines to bill: the first one that comes out isn't charged");
  add_up_invoice(m);
  redisplay();
}

// Somebody else's work may be billed to him. A sheet without a customer leaves the invoice's as he is.
void take_sheet(invoice_block& m, const record_buffer* sheet, const record_buffer* wrong, mlDMA billed) {
  // The sheet's owner becomes the customer without a question if the invoice has none yet, or if
  // the present one goes with the wrong sheet. With customer 5 entered by hand and a sheet of
  // customer 7, `enters` is false and takes_anothers() decides.
  const mlDMA customer = m.at.customer.link(), owner = owner_of_sheet(sheet);
  const bool is_open = !customer || (wrong && goes_with_wrong(m, m.at.customer, owner_of_sheet(wrong))),
             enters = owner && owner != customer && is_open;
  const char* const why = why_not_billed(m, sheet);
  if (why) show_alert(alert::plain, why);
  // Both refusals come before anything is removed, so the lines and the head are still as they
  // were and only the sheet's field has to be restored.
  if (why || (!enters && !takes_anothers(m, owner, "Process", "Use"))) {
    m.own.sheet.put_linked(get::number_of(T_PROCESS, billed), billed);  // whose lines stand there
    m.own.sheet.go();
    return;
  }
  // From the last line up, so that removing one doesn't renumber those still to go.
  for (int line = last_line(m); line; --line) remove_line(m, line);
  // Has to come before bill(): put_head() fills several fields only if they are empty, and would
  // leave the wrong sheet's dates and order number standing.
  if (wrong) forget_head(m, wrong);
  bill(m, sheet, enters ? owner : 0);
}
}

// Handles an entry in the sheet's field: a number, a star for the list, or nothing. The result is
// 0 whether or not a sheet was taken.
int sheet_field() {
  invoice_block& m = current_invoice();
  if (!m.screen) return 0;
  const std::string typed = typed_with_star();
  // A star opens the list even if the field wasn't edited.
  if (is_abandoned() || (!was_edited() && !typed.ends_with('*')) || !may_change(m)) return 0;
  // Kept before the link is emptied below. `billed` is what the field named until now and goes
  // back there on a refusal; `wrong` is the sheet last taken, whose lines and head may be
  // replaced.
  const mlDMA billed = m.own.sheet.link();
  const record_ptr wrong = read_of(m.database, T_PROCESS, m.last_sheet);
  m.own.sheet.put_link(0);
  if (typed.empty()) {
    // Emptying the field takes the head back only if no lines are left. With lines, they and the
    // head stay, and the invoice just names no sheet.
    if (wrong && !last_line(m)) forget_head(m, wrong.get());
    return 0;
  }
  // Lines may be replaced only if they all came from the last sheet and are unchanged. One line of
  // other origin, or one typed field, keeps them all.
  if (last_line(m) && !(wrong && has_only_lines_of(m, wrong.get()))) {
    show_alert(alert::plain, "Invoice already has item lines. Can't add a process record.");
    m.own.sheet.put_linked(get::number_of(T_PROCESS, billed), billed);  // whose lines these are
    m.own.sheet.go();
    return 0;
  }
  const bool listed = typed.ends_with('*');
  const mlDMA found =
      listed ? pick_sheet(m) : get::find_exact(T_PROCESS, process::index::number, get::upper(typed));
  const record_ptr sheet = read_of(m.database, T_PROCESS, found);
  if (sheet) {
    take_sheet(m, sheet.get(), wrong.get(), billed);
  } else if (listed) {
    // The list was left without a choice, so the former sheet is named again.
    m.own.sheet.put_linked(get::number_of(T_PROCESS, billed), billed);
    m.own.sheet.go();
  } else {
    show_alert(alert::plain, "Process not found");  // the text stays, to be put right
  }
  return 0;
}

// The sheet's line that was billed there. The same lot may stand on it twice, as in bags of two sizes: on the
// invoice these are in the same order. Blank: there is none.
static sheet_line billed_on(const seed_sale_block& m, const record_buffer* sheet, int line) {
  std::vector<sheet_line> lines = sheet ? sheet_lines(sheet, sheet_side::to) : std::vector<sheet_line>();
  const mlDMA variety = m.at.item.link(line), lot = m.at.lot().link(line);
  // A sheet with fewer than two lines has nothing billed, and the erase below would run past its
  // end.
  if (!variety || std::ssize(lines) < first_billed_line) return {};
  lines.erase(lines.begin(), lines.begin() + first_billed_line - 1);
  // What is left are the lines with this variety and lot, in the sheet's order.
  std::erase_if(lines, [&](const sheet_line& of) { return of.variety != variety || of.lot != lot; });
  if (lines.empty()) return {};
  std::size_t above = 0;
  for (int n = lines.size() > 1 ? line - 1 : 0; n; --n)
    above += m.at.item.link(n) == variety && m.at.lot().link(n) == lot;
  // If the invoice has the seed more often than the sheet, the surplus lines are held against the
  // last candidate.
  return lines[std::min(above, lines.size() - 1)];
}

// As the invoice measures the line. 0: that can't be told.
struct told_on_sheet {
  amount quantity = 0, price = 0;  // with 4 and 10 decimals
};
static told_on_sheet measured(const seed_sale_block& m, const sheet_line& of, int line) {
  // Quantity and price are converted together, from the sheet's unit to that of the invoice's
  // line. 100 pounds at 0.50 become 1 hundredweight at 50.00, so the worth stays the same. Callers
  // take the 0 of a failed conversion as no reason to change the line.
  const quiet_units quiet;
  const seed_goods goods = goods_of(m, line);
  double quantity = static_cast<double>(of.quantity) / quantity_one,
         price = static_cast<double>(of.cost) / quantity_one;
  if (of.is_blank() || !to_uomf(&quantity, of.in_unit(), unit_of(m, line), goods, &price)) return {};
  // A line sold as pure live seed has to be compared in that measure, while the sheet's figures
  // are in bulk.
  if (!m.at.is_pls.empty(line) && !is_by_area(m.at.unit.text(line)))
    bulk_to_pls_f(goods, &quantity, &price, static_cast<double>(m.at.pls_share.number(line)) / quantity_one);
  return {std::llround(quantity * quantity_one), std::llround(price * quantity_one * exact_units)};
}

// The cast isn't checked, so `sale` must really be an invoice_block. The price has 10 decimals and
// is in home currency; 0 means that the line has no counterpart on the sheet, no cost there, or a
// unit that can't be converted.
amount price_on_sheet(const seed_sale_block& sale, int line) {
  const auto& m = static_cast<const invoice_block&>(sale);
  const record_ptr sheet = read_of(m.database, T_PROCESS, m.own.sheet.link());
  return measured(m, billed_on(m, sheet.get(), line), line).price;
}

// The line costs what the sheet said when it was billed, and that is something else by now.
static bool has_former_price(const invoice_block& m, amount by_sheet, int line) {
  // The field holds 4 decimals, so the sheet's price is rounded to as many before they are
  // compared: 0.1234567890 matches 0.1235. Compared exactly, such a line would look corrected each
  // time.
  const bool is_as_billed =
      rounded_quotient(in_document_currency(m, by_sheet), exact_units) == m.at.price.number(line);
  // A price that was typed, that comes from a source document or that stands at list isn't the
  // sheet's to change.
  return by_sheet && !is_as_billed && !is_typed(m.at.price, line) && !m.at.source.link(line) &&
         !std::ranges::count(lines_at_list(m, line), line);
}

void follow_sheet(const invoice_block& m, int line) {
  // `before` must be read ahead of the new price, because follow_price() is given the old one.
  const amount by_sheet = price_on_sheet(m, line), before = exact_price(m, line);
  if (!has_former_price(m, by_sheet, line)) return;
  put_exact_home_price(m, by_sheet, line);
  follow_price(m, line, before);
}

static bool has_former_quantity(const invoice_block& m, amount by_sheet, int line) {
  // Ordered and shipped must both differ from the sheet and both be untyped. If a clerk typed one
  // of them, or one agrees already, the line is left alone.
  const auto is_former = [&](field f) { return f.quantity(line) != by_sheet && !is_typed(f, line); };
  return by_sheet && is_former(m.at.ordered) && is_former(m.at.shipped);
}

// Whoever puts only the unit of 400 pounds right would charge 400 bags.
static bool is_counted_otherwise(const invoice_block& m, amount by_sheet, int line) {
  // If a bag holds 50 pounds and the unit of 400 pounds is changed to bags, the sheet comes to 8
  // while the fields still say 400. That is what has to be asked about.
  return (is_typed(m.at.unit, line) || is_typed(m.at.package, line)) && m.at.is_pls.empty(line) &&
         has_former_quantity(m, by_sheet, line);
}

// Counted in a unit, or in bags, that were put right on the sheet. A price that somebody has typed is for the
// right one.
static bool has_former_unit(const invoice_block& m, const sheet_line& of, int line) {
  // The package counts only if the sheet names one; otherwise an equal unit is enough.
  const field told[] = {m.at.unit, m.at.package, m.at.ordered, m.at.shipped};
  const seed_unit now = of.in_unit();
  const bool is_same = now.unit == m.at.unit.text(line) &&
                       (now.package.empty() || same_package(now.package, m.at.package.text(line)));
  return !of.is_blank() && !is_same && m.at.is_pls.empty(line) &&
         std::ranges::none_of(told, [line](field f) { return is_typed(f, line); });
}

// Whoever sells by the bag what the sheet has by the pound means that.
static bool has_former_bags(const invoice_block& m, const sheet_line& of, int line) {
  // With equal units, only another package can make has_former_unit() true. A different unit alone
  // therefore raises no question, though charge_as_on_sheet() does put it right once the line is
  // asked about for another reason.
  return of.in_unit().unit == m.at.unit.text(line) && has_former_unit(m, of, line);
}

// The line's seed isn't on the sheet any more, nor has a clerk changed the line: number `n` of the sheet's
// lines has the right seed. 0: none has.
static int line_of_right_seed(const invoice_block& m, const record_buffer* sheet, int line) {
  // Pairs by order: the first wrong line of the invoice gets the sheet's first unbilled line, the
  // second gets the second. Variety and lot must both agree, so a corrected lot makes a line wrong
  // too.
  const std::vector<sheet_line> lines = sheet_lines(sheet, sheet_side::to);
  const auto is_there = [&](const sheet_line& of, int n) {
    return of.variety == m.at.item.link(n) && of.lot == m.at.lot().link(n);
  };
  const auto has_wrong_seed = [&](int n) {
    const field told[] = {m.at.item, m.at.ordered, m.at.shipped, m.at.unit, m.at.price, m.at.amount};
    return m.at.item.link(n) && !m.at.source.link(n) &&
           std::ranges::none_of(lines, [&](const sheet_line& of) { return is_there(of, n); }) &&
           std::ranges::none_of(told, [n](field f) { return is_typed(f, n); });
  };
  if (!has_wrong_seed(line)) return 0;
  int above = 0;
  for (int n = 1; n < line; ++n) above += has_wrong_seed(n);
  for (int n = first_billed_line; n <= std::ssize(lines); ++n) {
    // A blank line or one without a quantity is treated as billed, so that it isn't offered as the
    // right seed.
    bool is_billed = lines[n - 1].is_blank() || !lines[n - 1].quantity;
    for (int on = last_line(m); on && !is_billed; --on) is_billed = is_there(lines[n - 1], on);
    if (!is_billed && !above--) return n;
  }
  return 0;
}

// Changes only how the line is counted. The quantity still belongs to the old unit until
// charge_as_on_sheet() has measured it anew.
static void count_as_on_sheet(const invoice_block& m, const sheet_line& of, int line) {
  m.at.unit.put(of.in_unit().unit, line);
  m.at.package.put(of.in_unit().package, line);
  renew_fees(m, line);
  put_cost(m, line);
}

static void charge_as_on_sheet(invoice_block& m, const sheet_line& of, int line) {
  // The unit goes first, since measured() converts to whatever unit the line has at that moment.
  if (has_former_unit(m, of, line)) count_as_on_sheet(m, of, line);
  const amount quantity = measured(m, of, line).quantity;
  // Only the ordered quantity is put here; ordered_typed() is left to carry the change through the
  // line.
  if (has_former_quantity(m, quantity, line)) m.at.ordered.put_quantity(quantity, line);
  ordered_typed(m, line);
}

// Told in the sheet's own unit, not the invoice's, so that the clerk can compare it with the
// sheet: "400 LB WH1.204 at 0.5".
static std::string told(const invoice_block& m, const sheet_line& of, int line) {
  const std::string variety = get::number_of(T_ITEM, of.variety);
  const std::string price = is_typed(m.at.price, line)  // which stays
                                ? ""
                                : " at " + quantity_text(in_document_currency(m, of.cost));
  return quantity_text(of.quantity) + " " + of.in_unit().unit + " " +
         (of.lot ? variety + "." + get::number_of(T_LOT, of.lot) : variety) + price;
}

// What cleaning comes to on its sheet by now. What a clerk has typed on the invoice stays, and the sheet
// follows.
static bool follow_corrected_charges(invoice_block& m) {
  const record_buffer* const stored = m.working_record;
  const record_ptr sheet = read_of(m.database, T_PROCESS, sheet_of_charges(stored));
  const std::vector<int> lines = lines_of_cleaning(stored),
                         charges = charges_billed(sheet.get(), m.doc_address);
  // lines[n] and charges[n] belong together only by position. If their counts differ the pairs
  // can't be trusted, and nothing is changed.
  if (!sheet || lines.size() != charges.size()) return false;
  const auto sum_on_sheet = [&](std::size_t n) { return number_in(sheet.get(), text::charge, charges[n]); };
  // The description must still be the charge's name, which also confirms the pair. The amount must
  // differ from the sheet's, and none of the told fields may have been typed.
  const auto is_former = [&](std::size_t n) {
    const field told[] = {m.at.ordered, m.at.shipped, m.at.price, m.at.amount};
    const int line = lines[n];
    return m.at.description.text(line) == text_in(sheet.get(), text::charge_name, charges[n]) &&
           m.at.amount.number(line) != in_document_currency(m, sum_on_sheet(n)) &&
           std::ranges::none_of(told, [line](field f) { return is_typed(f, line); });
  };
  std::vector<std::size_t> others;
  std::string question = "Process " + text_in(sheet.get(), text::number) + " was put right. It says now";
  for (std::size_t n = 0; n < lines.size(); ++n) {
    if (!is_former(n)) continue;
    others.push_back(n);
    question += "\r" + get::trimmed(get::pictured("###,###,###^##", sum_on_sheet(n))) + " for " +
                with_backslashes(m.at.description.text(lines[n]));
  }
  question += "\rCharge that";
  // The order matters: no question without a difference, and document_edited() is called only
  // after a yes.
  if (others.empty() || !ask_yes_no(message::caution, question.c_str()) || !document_edited(m)) return false;
  for (const std::size_t n : others) {
    const int line = lines[n];
    // A weight of at least 1 keeps the division possible, so a charge without a weight is billed
    // as one unit at its full sum. A charge of 125.00 for a weight of 1000 gives a price of 0.125.
    const amount weight = std::max<amount>(number_in(sheet.get(), text::charge_weight, charges[n]), 1),
                 price = rounded_product(sum_on_sheet(n), quantity_one / money_one * exact_units, weight);
    for (const field quantity : {m.at.ordered, m.at.shipped})
      quantity.put_quantity(weight * quantity_one, line);
    m.at.unit.put(text_in(sheet.get(), text::cm, charges[n]), line);
    put_exact_home_price(m, price, line);
    // The amount is the sheet's own sum rather than weight times price, which could be off by the
    // rounding of the price.
    m.at.amount.put_amount(in_document_currency(m, sum_on_sheet(n)), line);
  }
  add_up_invoice(m);
  redisplay();
  return true;
}

// True only if the clerk agreed and the lines were changed. The differences are first gathered
// from all lines and asked about in one question; until the answer nothing is touched.
bool follow_corrected_sheet(document_block& b) {
  invoice_block& m = invoice_of(b);
  const record_ptr sheet = read_of(m.database, T_PROCESS, m.own.sheet.link());
  if (m.refile_unasked || typed_letters(m) & invoice_flag::voided) return false;
  // An invoice that names no sheet may still bill the charges of one.
  if (!sheet) return m.doc_address && follow_corrected_charges(m);
  std::vector<std::pair<int, sheet_line>> others;
  std::string says;
  bool was_put_right = false;
  std::map<int, int> right_seed;  // by the invoice's line, that of the sheet
  for (int line = 1; line <= last_line(m); ++line) {
    // Without a doc_address no line is checked for a corrected seed; there only a unit or package
    // that was typed without its quantity raises the question.
    const int right = m.doc_address ? line_of_right_seed(m, sheet.get(), line) : 0;
    if (right) right_seed[line] = right;
    const sheet_line of =
        right ? sheet_lines(sheet.get(), sheet_side::to)[right - 1] : billed_on(m, sheet.get(), line);
    const told_on_sheet now = measured(m, of, line);
    const bool is_otherwise = is_counted_otherwise(m, now.quantity, line);
    if (!m.doc_address && !is_otherwise) continue;
    if (!right && !has_former_quantity(m, now.quantity, line) && !has_former_price(m, now.price, line) &&
        !has_former_bags(m, of, line))
      continue;
    others.emplace_back(line, of);
    says += "\r" + told(m, of, line);
    // One line that differs through the sheet itself is enough to say that it was put right. If
    // all differ only because the clerk changed the unit, the question just says what the sheet
    // has.
    was_put_right |= !is_otherwise;
  }
  const std::string question = "Process " + m.own.sheet.text() +
                               (was_put_right ? " was put right. It says now" : " says") + says +
                               "\rCharge that";
  if (others.empty() || !ask_yes_no(message::caution, question.c_str()) || !document_edited(m)) return false;
  for (const auto& [line, of] : others) {
    // Another seed needs a whole new line. It is removed and inserted at the same number, so the
    // numbers gathered in `others` still hold for the lines after it. put_line() needs the sheet's
    // number as well, for germination and purity.
    if (const auto right = right_seed.find(line); right != right_seed.end()) {
      remove_line(m, line);
      insert_line(m, line);
      put_line(m, sheet.get(), of, right->second, line);
      continue;
    }
    charge_as_on_sheet(m, of, line);
  }
  add_up_invoice(m);
  redisplay();
  return true;
}

// Asks only about a changed invoice that still names a sheet though none of the sheet's varieties
// is on it.
void ask_about_sheet(invoice_block& m) {
  const record_ptr sheet = m.changed ? read_of(m.database, T_PROCESS, m.own.sheet.link()) : nullptr;
  if (!sheet) return;
  std::vector<sheet_line> lines = sheet_lines(sheet.get(), sheet_side::to);
  // The smaller of the two counts keeps the erase within a sheet that has no lines at all.
  lines.erase(lines.begin(),
              lines.begin() + std::min<std::ptrdiff_t>(first_billed_line - 1, std::ssize(lines)));
  std::erase_if(lines, [](const sheet_line& l) { return !l.variety; });
  const auto are_on = [&](record_handle invoice, int varieties) {
    return std::ranges::any_of(
        lines, [&](const sheet_line& l) { return occ_locate_value(invoice, varieties, l.variety) != 0; });
  };
  // If the stored invoice had none of the sheet's varieties either, this change didn't remove
  // them, and the question isn't put.
  const bool had_some = !m.doc_address || are_on(m.working_record, seed_invoice::value::variety);
  if (lines.empty() || !had_some || are_on(0, m.at.item)) return;
  const std::string question = "No line is from process " + m.own.sheet.text() + " any more. Bill it anyway";
  if (ask_yes_no(message::plain, question.c_str())) return;
  // A yes leaves everything as it is. After a no, the head goes back only on an invoice without a
  // doc_address; otherwise only the sheet's name is dropped.
  if (!m.doc_address) forget_head(m, sheet.get());
  m.own.sheet.clear();
  add_up_invoice(m);
}

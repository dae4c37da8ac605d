// An order in its record and on the screen.
#include <set>
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "grbq.h"
#include "modules/buying/seed_receipts.h"
#include "modules/document/finding.h"
#include "modules/document/terms.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "modules/sheets/contracts.h"
#include "modules/sheets/sheets.h"
#include "screen/screen.h"
#include "seedstock/order_links.h"
#include "seedstock/receipts.h"
#include "tables/name.h"
#include "tables/process.h"
#include "tables/seed_entry.h"
#include "tables/seed_purchase.h"
#include "tables/tj.h"

using text = seed_purchase_order::text;
using value = seed_purchase_order::value;

namespace {

// One table of fields serves both store_seed_lines and show_seed_lines, so each value is read back
// from the field it was written to.
constexpr seed_line_columns columns{.quantities = {text::ordered, text::open},
                                    .price = text::unit_cost,
                                    .pure_price = text::pure_cost,
                                    .unit = text::unit,
                                    .package = text::package,
                                    .is_pls = text::is_pls,
                                    .pls_share = text::pls_share,
                                    .lot = value::lot};

// A contract's growers -------------------------------------------------------------------------------------

// The only grower whose share nobody has typed gets what the others leave.
bool shares_add_up(const order_block& m) {
  // Lines without a linked vendor count neither as growers nor towards the sum. Shares are amounts
  // in which quantity_one stands for 100 %.
  int growers = 0, untyped = 0, last_untyped = 0;
  amount sum = 0;
  for (int n = 1; n <= m.at.vendor.lines(); ++n) {
    if (!m.at.vendor.link(n)) continue;
    if (++growers > most_growers) return refuse_filing("A contract has four growers at most", m.at.vendor, n);
    sum += m.own.share.number(n);
    if (is_typed(m.own.share, n)) continue;
    ++untyped;
    last_untyped = n;
  }
  // With 50 % and 30 % typed, the others make 80 %, the sum is raised to 100 % and the third
  // grower gets 20 %. With 70 % and 50 % typed he gets 0, the sum stays at 120 % and the test
  // below refuses it. A single untyped grower gets 100 %. When two or more are untyped, none is
  // filled in and their present shares count as they stand.
  if (untyped == 1) {
    const amount others = sum - m.own.share.number(last_untyped);
    sum = std::max(others, quantity_one);
    m.own.share.put_amount(sum - others, last_untyped);
  }
  return sum == quantity_one || refuse_filing("The growers' shares must add up to 100 %", m.own.share);
}

// Compares position by position, so two growers who have merely changed places count as different.
// That matters because the first one has a role of his own in tell_which_loads_name_another.
bool has_same_growers(const record_buffer* a, const record_buffer* b) {
  for (int n = 1; n <= most_growers; ++n)
    if (occ_value(a, value::vendor, n) != occ_value(b, value::vendor, n) ||
        number_in(a, text::grower_share, n) != number_in(b, text::grower_share, n))
      return false;
  return true;
}

// The sheets under the contract, in order, that aren't void and for which `is_meant` holds: " P501 P502"
template <class Meant>
std::string sheets_under(const filing& f, const Meant& is_meant) {
  // The set sorts the numbers as texts and drops repeated ones, so P10 comes before P9.
  std::set<std::string> numbers;
  key_run by_contract(T_PROCESS, process::index::contract, f.address);
  while (const mlDMA at = by_contract.next()) {
    const record_ptr sheet = read_of(f.notes.database, T_PROCESS, at);
    const std::int64_t flags = fixed_int(sheet.get(), process::fixed::flags);
    if (sheet && !(flags & process::flags::voided) && is_meant(sheet.get()))
      numbers.insert(text_in(sheet.get(), process::text::number));
  }
  // Each number brings its own leading space, so callers append the result straight to their
  // sentence. An empty result means that no sheet is concerned, and they show nothing.
  std::string all;
  for (const std::string& number : numbers) all += ' ' + number;
  return all;
}

// Processing sheets have charged the contract's growers for cleaning, each his share. They do so anew when
// they are filed again.
void tell_who_was_charged(const filing& f) {
  // The shares are compared too, so this goes on even when the growers are the same but their
  // percentages have changed.
  if (has_same_growers(f.old_record.get(), f.record.get())) return;
  const std::string sheets = sheets_under(f, [](const record_buffer* sheet) {
    return fixed_int(sheet, process::fixed::flags) & process::flags::grower_charged;
  });
  const std::string told =
      "The former growers were charged for cleaning.\rThese processing sheets charge the right "
      "ones when you file them again:";
  if (!sheets.empty()) show_alert(alert::plain, with_backslashes(told + sheets).c_str());
}

// Loads are booked in the name of the contract's first grower, unless somebody has told who has brought them.
void tell_which_loads_name_another(const filing& f) {
  const int db = f.notes.database;
  // Only the first grower matters here. A change further down the list, or of the shares alone,
  // ends at the next test.
  const mlDMA former = occ_value(f.old_record.get(), value::vendor, 1);
  if (former == occ_value(f.record.get(), value::vendor, 1)) return;
  const std::string receivers = sheets_under(f, [&](const record_buffer* sheet) {
    // The name on a load is found through the sheet's first entry and that entry's journal. A
    // receiver is listed only while that name is still the former grower, so those already
    // corrected drop out.
    const record_ptr entry = read_of(db, T_JN, occ_value(sheet, process::value::entry, 1)),
                     journal = read_of(db, T_TJ, occ_value(entry.get(), seed_entry::value::journal, 1));
    return fixed_int(sheet, process::fixed::flags) & process::flags::receiver &&
           occ_value(journal.get(), tj::value::name, 1) == former;
  });
  const std::string told =
      "Loads have come in the name of the former grower.\rName the right one on these receivers:";
  if (!receivers.empty()) show_alert(alert::plain, with_backslashes(told + receivers).c_str());
}

// What a load costs by the contract: 0 when that lacks its variety. Four decimals.
amount price_of_load(const record_buffer* contract, const sheet_line& load, int db) {
  // A variety on the contract without a price gives 0 as well. Rounding to a whole number lets
  // callers compare prices with == and not stumble over fractions of a double.
  const int n = occ_locate_value(contract, value::variety, load.variety);
  const double price = n ? grower_price(contract, n, load.in_unit(), load.goods(db)).value_or(0) : 0;
  return std::llround(price * quantity_one);
}

// Loads that came with their cost keep it, and with it what their lots are worth.
void tell_which_loads_cost_otherwise(const filing& f) {
  const quiet_units quiet;
  const int db = f.notes.database;
  const auto costs_otherwise = [&](const sheet_line& l) {
    // A load is listed only if its cost is exactly what the old contract gave and the new one
    // gives something else. When the price goes from 5.00 to 5.50, a load at 5.00 is listed, but
    // one at 5.20 was priced otherwise and is left out.
    const amount former = price_of_load(f.old_record.get(), l, db);
    return l.quantity && l.cost == former && former != price_of_load(f.record.get(), l, db) &&
           !stored_move(l.variety, l.lot, l.moved).like_lot;
  };
  const std::string receivers = sheets_under(f, [&](const record_buffer* sheet) {
    // Sheets with the type T are passed over, whatever their lines cost.
    const bool has_costs = !list_shares_item(occ_text(sheet, process::text::types, 1), "T");
    return fixed_int(sheet, process::fixed::flags) & process::flags::receiver && has_costs &&
           std::ranges::any_of(sheet_lines(sheet, sheet_side::to), costs_otherwise);
  });
  const std::string told =
      "Loads have come at the former price.\rEmpty it on these receivers, and they cost what the contract "
      "says now:";
  if (!receivers.empty()) show_alert(alert::plain, with_backslashes(told + receivers).c_str());
}

// What has come ---------------------------------------------------------------------------------------------

std::vector<receipt_line> brought_by(int db, const record_buffer* document) {
  // Bills and sheets keep their receipts differently, so the table decides how they are read. A
  // document of another table has brought nothing.
  if (belongs_to(document, T_VB)) return receipts_of(document, bill_letters(document));
  return belongs_to(document, T_PROCESS) ? receipts_of(db, document) : std::vector<receipt_line>();
}

// Gives those that miss their own line of the order.
std::vector<receipt_line*> lines_in_vain(const record_buffer* order, mlDMA address,
                                         std::vector<receipt_line>& lines) {
  // The pointers lead into the caller's vector, which must neither grow nor go away while they are
  // used. Lines that name another order are left out.
  std::vector<receipt_line*> in_vain;
  for (receipt_line& l : lines)
    if (l.order == address && misses_its_line(order, l)) in_vain.push_back(&l);
  return in_vain;
}

// Purchases, and receiving sheets.
std::vector<mlDMA> brought_in_vain(int db, const record_buffer* order, mlDMA address) {
  std::vector<mlDMA> documents;
  // Runs from the last purchase to the first, and the addresses come out in that order. A document
  // is listed once for each purchase value that leads to it, however many of its lines miss
  // theirs.
  for (int n = occ_count_values(order, value::purchases); n; --n) {
    const record_ptr document(rcred(db, occ_value(order, value::purchases, n)));
    // A purchase that can't be read is passed over, and the search goes on.
    if (!document) continue;
    std::vector<receipt_line> lines = brought_by(db, document.get());
    if (!lines_in_vain(order, address, lines).empty()) documents.push_back(head_of(document.get())->address);
  }
  return documents;
}

// False: somebody has locked one of them.
bool take_what_has_come(const filing& f) {
  const int db = f.notes.database;
  for (const mlDMA address : brought_in_vain(db, f.record.get(), f.address)) {
    // The search above has read without locking. The kind of the document must be known before the
    // lock, because it chooses the table to lock in and, further down, the field to write.
    const bool is_bill = belongs_to(record_ptr(rcred(db, address)).get(), T_VB);
    const record_ptr document(rcredlf(db, address, get::table_number(is_bill ? T_VB : T_PROCESS)));
    if (!document) return false;
    // The receipts are read anew from the locked record, as the earlier ones came from a copy that
    // others could still change. The pointers given to receive_again lead into `lines`, so
    // put_taken then writes the full list, with the lines that were in order as well.
    std::vector<receipt_line> lines = brought_by(db, document.get());
    receive_again(db, f.record.get(), lines_in_vain(f.record.get(), f.address, lines));
    put_taken(document.get(), is_bill ? seed_purchase::text::taken : process::text::taken, lines);
    if (!rcwrt(db, document.get())) return false;
  }
  return true;
}

// Status ----------------------------------------------------------------------------------------------------

// Whoever orders more of what had come whole opens the order again, and who takes the rest off closes it.
std::uint32_t status_of(const filing& f) {
  // The codes on the screen are the start, but two of them aren't the user's to choose: voided is
  // dropped, and contract follows the kind of the block. A new order is done after that.
  const order_block& m = order_of(f.notes);
  std::uint32_t flags = flags_in_codes(*m.kind, m.own.status.in(f.screen.get()).text()) & ~status::voided;
  flags = m.is_contract ? flags | status::contract : flags & ~status::contract;
  if (!f.refiling()) return flags;
  if (!f.unvoiding) flags |= status::refiled;
  // Only a change between the two versions moves the closed flag. With 80 come of 100 ordered,
  // lowering the order to 80 closes it unless it is kept open, and raising it to 120 later opens
  // it again. If both versions are whole, or neither is, the flag stays as on the screen.
  const bool was_whole = has_come_whole(f.old_record.get()), is_whole = has_come_whole(f.record.get());
  if (was_whole && !is_whole) flags &= ~status::closed;
  if (!was_whole && is_whole && !(flags & status::kept_open)) flags |= status::closed;
  return flags;
}

// Accounts --------------------------------------------------------------------------------------------------

void store_accounts(const order_block& m, record_buffer* screen, record_buffer* order) {
  // The count comes from the accounts on the screen, so lines beyond the last account get nothing
  // written.
  const field accounts = m.at.account.in(screen);
  for (int line = occ_count_values(screen, accounts); line; --line)
    put_line_account_in(order, value::line_account, line, accounts.account(line));
}

// Lines without an account are left as they are. One `known` serves all lines of the order.
void show_accounts(const order_block& m, const record_buffer* order) {
  account_texts known;
  for (int line = occ_count_values(order, value::line_account); line; --line)
    if (const composite_account a = line_account_in(order, value::line_account, line); a.account)
      known.put(m.at.account, a, line);
}

}

// Stops at the first thing that is wrong. Entries refused earlier, kept in the name_refused,
// account_refused and item_refused of the block, are tested here again, so they hold up filing
// until they are cleared.
bool check_order(document_block& b) {
  const order_block& m = order_of(b);
  if (ck_required()) return refuse_filing(nullptr);
  if (m.name_refused.where) return refuse_filing("?Name error", m.at.vendor, m.name_refused.line);
  if (!m.at.vendor.link()) return refuse_filing("?Name error", m.at.vendor);
  if (!lines_accepted(m, m.account_refused, m.item_refused, "?")) return false;
  if (!m.at.date.day()) return refuse_filing("?Date error", m.at.date);
  if (m.at.number.empty()) return refuse_filing("?Order number error", m.at.number);
  // The status is read from the stored record and not from the screen, so altering the codes on
  // the screen doesn't get round the refusal.
  if (list_shares_item(occ_text(m.working_record, text::status, 1), "0"))
    return refuse_filing("Can't alter voided document");
  // shares_add_up comes last because it may write a share onto the screen, which shouldn't happen
  // to an order refused for another reason.
  return can_be_alive(m.seed.pls_share) && (!m.is_contract || shares_add_up(m));
}

// Receipts would go on naming an order that is gone.
bool may_remove(document_block& b, deed what) {
  // The first purchase is enough to tell. Other deeds, such as voiding, pass even with receipts,
  // because the record stays and can still be named.
  const bool has_receipts = occ_value(b.working_record, value::purchases, 1);
  return what != deed::remove || !has_receipts ||
         refuse_filing("Seed has been received on this order. Void it instead.");
}

// Makes the same search as filing does later, but on the working record, and it neither locks nor
// changes the purchases.
std::vector<mlDMA> purchases_to_follow(const document_block& b) {
  return brought_in_vain(b.database, b.working_record, b.doc_address);
}

// Fills the new record first: lines, accounts, line numbers. Only then can receipts be matched
// against it and the status be told from what has come. The messages compare it with the old
// record, and relisting closes the work.
bool store_order(filing& f) {
  const order_block& m = order_of(f.notes);
  record_buffer *order = f.record.get(), *screen = f.screen.get();
  store_seed_lines(m, screen, f.old_record.get(), order, columns);
  store_accounts(m, screen, order);
  // The longest of the four fields sets how many lines are numbered, so a line with only a
  // description or a price gets its number too. Three varieties and five descriptions make five
  // lines.
  number_lines(f.old_record.get(), order, text::line_number, text::last_number,
               std::max({occ_count_values(order, value::variety), occ_count(order, text::description),
                         occ_count(order, text::ordered), occ_count(order, text::unit_cost)}));
  // Ends the filing before a status is stored or a message shown, since neither would hold if a
  // purchase couldn't be taken along.
  if (!take_what_has_come(f)) return false;
  store_flags(f, status_of(f));
  // A contract filed for the first time has no former growers or prices to compare with.
  if (m.is_contract && f.refiling()) {
    tell_who_was_charged(f);
    tell_which_loads_name_another(f);
    tell_which_loads_cost_otherwise(f);
  }
  return relist_document(f.notes.database, f.address, f.old_record.get(), order);
}

bool unpost_order(filing& f, undo why) {
  if (why == undo::refile) return true;  // `store` compares both versions
  // When the order isn't voided but goes altogether, there is no new version, and relisting gets
  // null in its place. A voided order is listed with its new status, built from the codes in the
  // record and not from those on the screen.
  record_buffer* now = why == undo::void_it ? f.record.get() : nullptr;
  if (now) store_flags(f, flags_in_codes(*f.notes.kind, text_in(now, text::status)) | status::voided);
  return relist_document(f.notes.database, f.address, f.old_record.get(), now);
}

std::string show_order(document_block& b) {
  order_block& m = order_of(b);
  const record_buffer* order = m.working_record;
  // Refusals belong to the order shown before. Left standing, they would make check_order refuse
  // this one.
  m.name_refused = m.account_refused = m.item_refused = {};
  take_purchase_terms(m, terms_in(order, text::terms, seed_purchase_order::fixed::terms_number));
  show_vendor(m, occ_value(order, value::vendor, 1));
  show_seed_lines(m, order, columns);
  show_accounts(m, order);
  // What has come on the order: bills, by our own numbers and not the vendor's, and receiving sheets.
  const field purchases = labelled("VB");
  // The field links to each purchase, and its text is replaced by that document's number. Bills
  // and sheets keep their number in different fields, hence the choice by table.
  for (int n = purchases.lines(); n; --n) {
    const record_ptr r(rcred(m.database, purchases.link(n)));
    purchases.put(
        text_in(r.get(), belongs_to(r.get(), T_VB) ? seed_purchase::text::number : process::text::number), n);
  }
  // Needs the prices that show_seed_lines has put on the screen. An amount that was typed is kept,
  // other priced lines are multiplied out anew, and only then can add_up_order give the right
  // total.
  const column costs(0, m.at.price);
  for (int line = 1; line <= costs.lines(); ++line)
    if (!costs[line].empty() && !is_typed(m.at.amount, line)) extend_line(m, line);
  add_up_order(m);
  return (m.is_contract ? "Grower Contract (" : "Purch Ord (") + m.at.number.text() + ", " +
         m.at.address.text().substr(0, 40) + ")";
}

// Makes one row of a list: date, number, vendor, description, total. The total isn't stored with
// the order, so it is added up here over the lines that have a cost.
std::vector<std::string> order_row(const document_block& b, record_buffer* order) {
  const record_ptr vendor = read_of(b.database, T_NAME, occ_value(order, value::vendor, 1));
  const column costs(order, text::unit_cost), ordered(order, text::ordered), totals(order, text::line_total);
  amount total = 0;
  // A stored line total goes before price times quantity, since it may have been typed and differ
  // from the product.
  for (int line = 1; line <= costs.lines(); ++line)
    total += totals[line].empty()
                 ? rounded_product(costs.number(line), ordered.quantity(line, quantity_one), units_in_cent)
                 : totals.number(line);
  return {short_date(fixed_int(order, seed_purchase_order::fixed::date)), text_in(order, text::number),
          text_in(vendor.get(), name::text::name), text_in(order, text::description),
          get::trimmed(get::pictured("###,###,###^##", total))};
}

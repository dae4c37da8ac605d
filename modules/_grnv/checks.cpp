// What an invoice must be to be filed or undone, and what the user is asked before.
#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "grkit/line_worth.h"
#include "grkit/prices.h"
#include "modules/document/payments.h"
#include "modules/document/stock_accounts.h"
#include "modules/seed_sales/orders.h"
#include "modules/seed_sales/seed_units.h"
#include "modules/seed_sales/sums.h"
#include "modules/selling/credited_accounts.h"
#include "modules/selling/credits.h"
#include "modules/selling/selling.h"
#include "modules/till/payment_days.h"
#include "screen/screen.h"
#include "storing.h"
#include "tables/defaults.h"
#include "tables/gl.h"
#include "tables/lot.h"
#include "tables/name.h"
#include "tables/process.h"
#include "tables/seed_customer.h"
#include "tables/seed_order.h"
#include "tables/tj.h"
#include "tables/variety.h"

namespace {

// The first failing test ends the check. A sale without a customer on file gets past the second
// one only with a one-time name, and is then held to the rule for cash sales further down.
bool head_accepted(const invoice_block& m) {
  if (is_refused(m.name_refused, "Name error")) return false;
  if (!m.at.customer.link() && m.own.one_time_name.empty())
    return refuse_filing(
        m.opened_at_till ? "Who buys this?\rTo sell without a name, enter a customer with the code CASHSALE."
                         : "Name error",
        m.at.customer);
  if (!names_known({m.at.ship_to, m.at.salesman, m.at.end_user, m.own.broker})) return false;
  // By now the sale has at least a one-time name. Nothing of it may go on account, since there is
  // no customer to owe it.
  if (!m.at.customer.link() && (!m.allows_cash_sales || m.own.on_account.number()))
    return refuse_filing(
        m.allows_cash_sales ? "Name must be a customer" : "Sales to CASH customers not allowed",
        m.at.customer);
  if (!lines_accepted(m, m.account_refused, m.item_refused)) return false;
  if (m.at.number.empty()) return refuse_filing("Invoice number error", m.at.number);
  if (const field wrong = wrong_date(m)) return refuse_filing("Date error", wrong);
  if (!tax_rate_fits(m.at.tax_rate)) return false;
  // This looks at the letters of the stored record. A void letter that has just been typed is
  // turned away later, in check_invoice.
  return !(letters_of(m.working_record) & invoice_flag::voided) ||
         refuse_filing("Can't alter voided document");
}

// Credit ----------------------------------------------------------------------------------------------------

bool within_credit(const invoice_block& m) {
  // A limit of 0 is no limit.
  if (!m.credit_limit) return true;
  const record_ptr customer = customer_record(m.at.customer.link());
  // The customer's balance holds what the stored version has charged only if that went to the same
  // customer. For another one nothing is subtracted.
  const bool same_customer = occ_value(m.stored_tj, tj::value::name, 1) == m.at.customer.link();
  // Goods on open orders count against the limit too, but what a new invoice takes from them would
  // count twice. With a limit of 1000, a balance of 700, 200 charged and 300 on order, of which
  // this invoice takes 200, the sum is 700 + 200 + 300 - 0 - 200 = 1000, which still passes.
  const amount charged = in_home_currency(m, m.own.on_account.number()),
               before = same_customer ? posted_amount(m.working_record, m.stored_tj,
                                                      seed_invoice::text::account_posting)
                                      : 0,
               orders = is_firm("DRUMBAL") ? 0 : GetOpenSalesOrderBalance(m.at.customer.link()),
               counted = m.doc_address || !orders ? 0 : taken_from_open_orders(m, orders),
               balance = fixed_int(customer.get(), seed_customer::fixed::balance);
  // An invoice that puts nothing on account passes, however high the balance is.
  if (charged <= 0 || balance + charged + orders - before - counted <= m.credit_limit) return true;
  // The supervisor is asked only after the user has said yes.
  return ask_yes_no(message::caution, "Sale will exceed customer's credit limit - file anyway") &&
         (!m.asks_supervisor_for_credit || ask_supervisor());
}

// This only warns: filing goes on whatever the order says.
void tell_others_order(const invoice_block& m) {
  const record_ptr order = read_of(m.database, T_SEED_ORDER, m.at.source.link());
  if (order && occ_value(order.get(), seed_order::value::customer, 1) != m.at.customer.link())
    show_alert(alert::plain, "Sales order doesn't belong to customer");
}

// Lines are gone through from the last to the first, and those without an amount are passed over.
// Each yes leads on to the next line in doubt; the first no stops the filing there.
bool comes_back_as_taxed(const invoice_block& m) {
  for (int line = last_line(m); line; --line) {
    const amount others = m.at.amount.number(line) ? taxed_otherwise(m, line) : 0;
    if (!others) continue;
    // Quantities that come back are below 0, so the sign is turned for the question: -40 shipped
    // is told as 40.
    const std::string question = "Of the " + quantity_text(-m.at.shipped.quantity(line)) + " on line " +
                                 std::to_string(line) + ", " + quantity_text(others) +
                                 " had another tax.\xFE" + "That part needs a line of its own - file anyway";
    if (!ask_yes_no(message::caution, question.c_str())) return refuse_filing(nullptr, m.at.ordered, line);
  }
  return true;
}

// What comes back has quantities below 0: a memo that charges is a debit memo. The customer may have been
// changed after the invoice was named.
bool memo_accepted(invoice_block& m) {
  const std::uint32_t letters = typed_letters(m);
  const bool is_any_memo = m.only_memos || letters & invoice_flag::memo;
  // A credited document counts as a sale only if it is no memo itself. Without such a sale the
  // stricter tests below don't apply.
  const record_ptr credited =
      is_any_memo ? read_of(m.database, T_SEED_INVOICE, m.at.credited.link()) : nullptr;
  const bool names_sale = credited && !is_memo(credited.get());
  // This runs for ordinary invoices too, with null for the sale, and so must stand before the
  // return for them.
  take_rate_of_credited(m, names_sale ? credited.get() : nullptr, seed_invoice::text::currency,
                        m.at.unit_cost);
  if (!credited_is_on_file(m, m.at.credited)) return false;
  if (!is_any_memo) return true;
  constexpr char is_below_0[] = "What comes back has quantities below 0";
  // A total above 0 on something marked as a memo, without the letter of a debit memo.
  const bool charges = m.at.total.number() > 0 && !(letters & invoice_flag::debit_memo);
  if (charges && !names_sale) {
    if (!ask_yes_no(message::caution, "This memo charges the customer. File it as a debit memo"))
      return refuse_filing(is_below_0, m.at.ordered);
    char text[64];
    // The credit letter gives way to the debit letter in the field itself. The local letters keep
    // their former value, but nothing below uses them in this case, and check_invoice asks for the
    // letters anew after this call.
    m.own.flags.put(flags_to_text((letters & ~invoice_flag::credit_memo) | invoice_flag::debit_memo, text));
  }
  if (!names_sale) return true;
  if (occ_value(m.working_record, seed_invoice::value::receipts, 1))
    return refuse_filing("The memo is taken off a receipt. Void that first.", m.at.credited);
  // A memo that names its sale isn't offered the change to a debit memo: it must give back.
  if (charges) return refuse_filing(is_below_0, m.at.ordered);
  if (customer_of(credited.get()) != m.at.customer.link())
    return refuse_filing("Invoice doesn't belong to customer", m.at.credited);
  // A debit memo must still agree with what was noted of the sale, but skips the questions about
  // tax and about how much may be credited.
  return credited_is_as_noted(m, m.at.credited, seed_invoice::value::centres, m.credited) &&
         (letters & invoice_flag::debit_memo || (comes_back_as_taxed(m) && may_credit(m)));
}

// Lines -----------------------------------------------------------------------------------------------------

bool lots_given(const invoice_block& m) {
  goods_at_hand known(m.database);
  for (int line = 1; line <= last_line(m); ++line) {
    const mlDMA variety = m.at.item.link(line);
    // A line without a variety or with a quantity of 0 needs no lot, nor does a variety of class
    // OSM or NSD.
    if (variety && !m.at.lot().link(line) && m.at.shipped.quantity(line) &&
        !known[variety].has_class("OSM,NSD"))
      return refuse_filing(
          "Lot number required.\r(Non-seed items without lots\rrequire a variety status of NSD.)", m.at.item,
          line);
  }
  return true;
}

// What leaves a lot is counted in the lot's unit.
bool units_fit(const invoice_block& m) {
  goods_at_hand known(m.database);
  for (int line = 1; line <= last_line(m); ++line) {
    // The lot decides where the line has one, otherwise the variety.
    const seed_goods& goods = known[m.at.lot().link(line) ? m.at.lot().link(line) : m.at.item.link(line)];
    // A copy, because to_lot_uom gets its address: the quantity on the invoice must stay in the
    // unit that was typed.
    amount shipped = m.at.shipped.quantity(line);
    const seed_unit unit{m.at.unit.text(line), m.at.package.text(line)};  // none: the lot's own
    if (goods && shipped && !goods.has_class("NDP,OSM") && !to_lot_uom(&shipped, unit, goods))
      return refuse_filing(nullptr, m.at.unit, line);  // a message has told what is missing
  }
  return true;
}

// Stock belongs to an inventory account, and nothing else does.
bool accounts_fit(const invoice_block& m) {
  constexpr char none_allowed[] = "Can't use INVENTORY G/L on this line";
  // An amount on account needs a receivable account, either on the invoice or the one held in the
  // block.
  if (m.own.on_account.number() && !m.at.receivable_account.link() && !m.receivable_account.account)
    return refuse_without_account(defaults::accounts::receivable, m.at.receivable_account);
  goods_at_hand known(m.database);
  for (int line = 1; line <= last_line(m); ++line) {
    const mlDMA variety = m.at.item.link(line);
    if (m.at.amount.number(line) && !m.at.account.link(line))
      return refuse_without_account(defaults::accounts::sales, m.at.account, line);
    // Without a unit cost the stock and cost accounts of the line aren't looked at, and class OSM
    // is exempt as well.
    if (!m.at.unit_cost.number(line) || (variety && known[variety].has_class("OSM"))) continue;
    const bool keeps_stock = variety && !known[variety].has_class("NDP");
    // Both sides are yes or no, so this refuses either mismatch: stock goods on another account,
    // and a line without stock, such as class NDP or no variety at all, on an inventory account.
    if (is_inventory(m.own.stock_account.link(line)) != keeps_stock)
      return refuse_filing(keeps_stock ? "Must use INVENTORY G/L on this line" : none_allowed, m.at.item,
                           line);
    if (is_inventory(m.at.account.link(line)) || is_inventory(m.own.cost_account.link(line)))
      return refuse_filing(none_allowed, m.at.item, line);
  }
  return true;
}

// A blank quantity and a typed 0 differ here. With an amount of 25, a blank quantity passes and a
// 0 is refused.
bool amounts_fit(const invoice_block& m) {
  if (!can_be_taken_off(m.at.discount)) return false;
  if (const int line = unextended_line(m)) return refuse_filing("Price extension error", m.at.price, line);
  for (int line = 1; line <= last_line(m); ++line)
    if (!m.at.shipped.empty(line) && !m.at.shipped.quantity(line) && m.at.amount.number(line))
      return refuse_filing("Quantity Shipped is zero but line has an extended price", m.at.shipped, line);
  return true;
}

// Seed that nobody has priced yet would be given away, or come back for nothing, unnoticed among other lines.
// A typed 0 does so without a word, and so does a memo that names its invoice: it gives back what that
// has charged.
bool seed_is_priced(const invoice_block& m) {
  // The question is only for a new, changed invoice with a user at the screen.
  if (!m.changed || m.doc_address || m.at.credited.link() || current_pws()->has(flag::driven)) return true;
  const std::vector<int> mixes = mixes_of(m);
  for (int line = 1; line <= last_line(m); ++line) {
    // The list of mixes counts from 0 and may be shorter than the invoice, hence the test of its
    // size before line - 1 is looked up.
    const bool is_component = line <= std::ssize(mixes) && mixes[line - 1];
    const bool is_free =
        !is_component && m.at.price.empty(line) && m.at.amount.empty(line) && m.at.shipped.quantity(line);
    const mlDMA sold = is_free ? m.at.lot().link(line) : 0;
    // A price on file for the lot or the variety is enough to let the line pass. The test of sold
    // comes first, so that nothing is read for lines that are priced or have no lot.
    if (!sold || occ_count(read_of(m.database, T_LOT, sold).get(), lot::text::price) ||
        occ_count(read_of(m.database, T_ITEM, m.at.item.link(line)).get(), variety::text::price))
      continue;
    // The first such line decides for the whole invoice; later ones bring no further question.
    return may_be_unpriced(m.at.item, m.at.price, line, m.at.shipped.quantity(line) < 0);
  }
  return true;
}

bool places_allowed(const invoice_block& m) {
  for (int line = 1; line <= last_line(m); ++line)
    if (refuses_place(m, line)) return refuse_filing(nullptr, m.at.location, line);
  return true;
}

// The stored version sold it to the same names. Their licence may have run out since.
bool was_sold_so(const invoice_block& m, int line) {
  using value = seed_invoice::value;
  // A new invoice has no stored version, so n stays 0 below and the answer is no.
  const record_buffer* const stored = m.doc_address ? m.working_record : nullptr;
  if (occ_value(m.stored_tj, tj::value::name, 1) != m.at.customer.link() ||
      occ_value(stored, value::ship_to, 1) != m.at.ship_to.link())
    return false;
  int n = stored ? occ_count_values(stored, value::variety) : 0;
  // Variety and end user must stand together on one stored line, but its number may differ: lines
  // may have moved since.
  while (n && (occ_value(stored, value::variety, n) != m.at.item.link(line) ||
               occ_value(stored, value::end_user, n) != m.at.end_user.link(line)))
    --n;
  return n;
}

bool buyers_licensed(const invoice_block& m) {
  goods_at_hand known(m.database);
  // Only class ATH is tested. was_sold_so comes first, so a line that was sold the same way before
  // isn't held to today's licence.
  for (int line = 1; line <= last_line(m); ++line)
    if (known[m.at.item.link(line)].has_class("ATH") && !was_sold_so(m, line) && !may_still_buy(m, line))
      return refuse_filing(nullptr, m.at.item, line);
  return true;
}

// Only a blank warehouse is filled, and one of mere spaces counts as blank. What the user has
// typed stays.
void fill_warehouse(const invoice_block& m) {
  if (!get::trimmed(m.at.warehouse.text()).empty()) return;
  const record_ptr customer = customer_record(m.at.customer.link());
  m.at.warehouse.put(text_in(customer.get(), seed_customer::text::warehouse));
}

}

// Gives the first line with a price and a quantity but a blank amount, or 0 if there is none. An
// amount of 0 that was typed counts as extended, and components of a mix are passed over.
int unextended_line(const invoice_block& m) {
  const std::vector<int> mixes = mixes_of(m);
  for (int line = 1; line <= last_line(m); ++line) {
    const bool is_component = line <= std::ssize(mixes) && mixes[line - 1];
    if (!is_component && m.at.price.number(line) && m.at.shipped.quantity(line) && m.at.amount.empty(line))
      return line;
  }
  return 0;
}

// Tests and steps that fill in the screen alternate here, so their order matters: later tests read
// what earlier steps have put. The first refusal ends it, and what was filled in by then stays.
bool check_invoice(document_block& b) {
  invoice_block& m = invoice_of(b);
  follow_order_day(m);
  follow_used_orders(m);
  keep_pallet_tags(m);
  if (!head_accepted(m)) return false;
  ask_about_sheet(m);
  if (m.changed) follow_corrected_sheet(m);
  // No text is given, so the user gets no second message after the question that was answered with
  // no.
  if (!within_credit(m) || !invoice_fits_allocations(m)) return refuse_filing(nullptr);
  if (!memo_accepted(m)) return false;
  tell_others_order(m);
  // Read only after memo_accepted, which may have turned the memo into a debit memo.
  const std::uint32_t letters = typed_letters(m);
  if (letters & invoice_flag::voided) return refuse_filing("You must use F8 to void a document", m.own.flags);
  if (!quantities_are_for_seed(m, "invoice")) return false;
  // An invoice that isn't posted may lack lots, and one that moves nothing needs no units that fit
  // the lot.
  if (!(letters & invoice_flag::not_posted) && !lots_given(m)) return false;
  if (!(letters & invoice_flag::moves_nothing) && !units_fit(m)) return false;
  if (m.needs_order_number && m.at.customers_order && m.at.customers_order.empty())
    return refuse_filing("Customer requires purchase order", m.at.customers_order);
  fill_warehouse(m);
  if (!can_be_alive(m.at.pls_share) || !accounts_fit(m) || !amounts_fit(m) || !seed_is_priced(m))
    return false;
  // A profit center that is typed but has no link wasn't found on file.
  if (!m.own.centres.empty() && !m.own.centres.link())
    return refuse_filing("Default Profit Center invalid", m.own.centres);
  if (!places_allowed(m) || !buyers_licensed(m)) return false;
  if (!m.paying_by_card) forget_card_data(m.own);
  if (!m.opened_at_till && !m.paying_by_card && !follow_cash(m)) return false;
  // Only rows that aren't settled yet are looked at, from the last up. With 3 rows of which 1 is
  // settled, these are 3 and 2. During a card payment the loop starts at 0 and finds none.
  for (int row = m.paying_by_card ? 0 : tender_rows(m.own); row > settled_rows(m.own); --row)
    if (!m.own.payment_result.empty(row))
      return refuse_filing("The card was not accepted. Try again, or choose another way to pay.",
                           m.own.paid_by, row);
  if (!m.paying_by_card && letters & invoice_flag::at_till &&
      !cards_give_no_change(m.own, m.at.total.number()))
    return false;
  // At the till a total other than 0 must be paid somehow: by a pay type, or on account.
  if (letters & invoice_flag::at_till && m.at.total.number() && m.own.paid_by.empty() &&
      m.own.on_account.empty())
    return refuse_filing("Pay Type requires a value", m.own.paid_by);
  if (!may_leave_payments(m, seed_invoice::value::receipts, m.at.customer.link()) ||
      !may_use_deposit(m, m.at.customer.link(), m.at.account, m.at.amount) ||
      !may_leave_memos(m, m.at.customer.link()) || !memos_still_fit(m) || !fees_still_fit(m))
    return false;
  if (!m.opened_at_till && !m.paying_by_card && !may_overpay(m.own, stored_cash(m))) return false;
  if (!may_change_exported(m)) return false;
  if (ck_required()) return refuse_filing(nullptr);
  // Stands last, when nothing can refuse the filing any more.
  tell_memos_at_former_rate(m, seed_invoice::text::currency);
  return true;
}

// Nobody pays for cleaning twice without a word. The growers may have been charged while it was voided.
static bool may_charge_cleaning_again(const invoice_block& m) {
  const record_ptr sheet = read_of(m.database, T_PROCESS, sheet_of_charges(m.working_record));
  return !(fixed_int(sheet.get(), process::fixed::flags) & process::flags::grower_charged) ||
         ask_yes_no(message::plain,
                    "The growers have been charged for this process.\xFE"
                    "Invoice it, too");
}

// Asks what check_invoice doesn't, depending on the deed. False gives the deed up; the answers
// that shape it are kept in the block.
bool ask_about_invoice(document_block& b, deed what) {
  invoice_block& m = invoice_of(b);
  // Answers from an earlier attempt must not carry over into this one.
  m.reopens_orders = false;
  m.typed_over.forget();
  if (what == deed::remove && !may_delete_counted(m)) return false;
  // Voiding and deleting end here, with the question about received goods. All that follows is for
  // filing and unvoiding.
  if (what != deed::file && what != deed::unvoid) {
    ask_about_received(m);
    return true;
  }
  if (what == deed::file && !orders_are_as_noted(m)) return false;
  // To unvoid is to credit, ship and use the deposit once more, so each must still be possible. A
  // debit memo is spared the first of these tests.
  if (what == deed::unvoid && !(typed_letters(m) & invoice_flag::debit_memo) && !may_credit(m)) return false;
  if (what == deed::unvoid && !may_credit_again(m, seed_invoice::text::sold_there)) return false;
  if (what == deed::unvoid && !may_charge_cleaning_again(m)) return false;
  if (what == deed::unvoid && !may_ship_again(m)) return false;
  if (what == deed::unvoid && !may_use_deposit_again(m)) return false;
  // One draft serves both questions below: whether closed orders have lines left, and what to do
  // with a surplus.
  const filing draft = draft_filing(b);
  if (leaves_closed_orders(draft, typed_letters(m)))
    m.reopens_orders = ask_yes_no(
        message::plain, "Closed sales order(s) on this invoice contain unshipped lines. Re-open order(s)");
  if (m.receives_itself) ask_about_receiving(m);
  if (!m.receives_itself && !may_take_seed(m)) return false;
  ask_about_surplus(m, draft);
  return true;
}

// The second test runs only if the first one lets the sale be undone.
bool may_undo_invoice(document_block& b) {
  return may_undo_card_sale(b, invoice_of(b).own) && may_undo_paid_sale(b);
}

// Links on the screen come first, then the lists of the stored record, which may name documents
// that the screen fields don't.
std::vector<mlDMA> linked_documents(const document_block& b) {
  using value = seed_invoice::value;
  const invoice_block& m = invoice_of(b);
  std::vector<mlDMA> linked;
  for (const field f : {m.at.source, m.at.credited, m.own.sheet}) add_links(linked, 0, f);
  for (const int list : {value::order, value::credited, value::sheet, value::cleaned, value::receipts})
    add_links(linked, b.working_record, list);
  return linked;
}

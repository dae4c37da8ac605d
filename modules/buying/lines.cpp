// What an item brings to a line of a purchase, and where the cursor goes from there.
#include "bills.h"
#include "bookkit/order_worth.h"
#include "modules/document/centres.h"
#include "modules/document/line_figures.h"
#include "modules/document/movers.h"
#include "modules/document/told_costs.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/vb.h"

// The invoices whose word on the cost came after the line was typed: a stored invoice itself, or those of a
// stored order.
static std::vector<mlDMA> bills_since(const purchase_block& m, int line) {
  // A document that was never stored has no bills behind it. On a stored order a line with an
  // empty LN was added since, so the order's receipts say nothing of it.
  if (!m.doc_address) return {};
  if (m.is_invoice) return {m.doc_address};
  const bool is_added = labelled("LN").empty(line);
  return is_added ? std::vector<mlDMA>{} : receipts_of(m.working_record);
}

// What these say of the cost may be the mistake that is put right, or the price of another line. Goods that
// are newer have no cost from before, but perhaps one that was told since.
static amount usual_cost(const purchase_block& m, const record_buffer* item, int line) {
  const std::vector<mlDMA> bills = bills_since(m, line);
  // The earliest arrival counts, and 0 means that no bill has one. Arrivals of 0, 15 and 12 leave
  // 12 here, and the cost is then asked for 11, just before the first bill came in.
  amount arrival = 0;
  for (const mlDMA bill : bills) {
    const amount came = arrival_of(read_of(m.database, T_VB, bill).get());
    if (came && (!arrival || came < arrival)) arrival = came;
  }
  return cost_with_parts(item, [&](const record_buffer* goods) {
    const amount before = arrival ? cost_at(goods, arrival - 1) : 0;
    // If one of these bills told the cost and none is known from before it, the answer is 0, not
    // the standard cost. The standard cost stands in only where these bills aren't the tellers.
    const bool is_told_here = arrival && std::ranges::count(bills, teller_of(goods));
    return before || is_told_here ? before : fixed_int(goods, inventory::fixed::standard_cost);
  });
}

// It is bought in packs, but kept by the piece.
static amount usual_price(const purchase_block& m, const record_buffer* item, int line) {
  // The ratio is scaled by quantity_one, which the product divides out again: at 12 pieces to the
  // pack, a cost of 2.00 gives a price of 24.00. A ratio of 0 leaves the cost as it is.
  const amount cost = usual_cost(m, item, line), pieces = fixed_int(item, inventory::fixed::unit_ratio);
  return pieces ? rounded_product(cost, pieces, quantity_one) : cost;
}

// Goods are booked to the inventory account, in the centre of their serial number, lot or location.
static composite_account stock_account(const purchase_block& m, const record_buffer* item, const marks& of) {
  composite_account a = account_of_item(item, inventory::accounts::inventory);
  const mlDMA centre = centre_of(of);
  // This replaces the whole account, centres and job included, so it has to come before the next
  // two steps. The centre of the marks then overrides any other, while the opening job only fills
  // a gap.
  if (!a.account) a = is_kept_in_stock(item) ? m.inventory_account : m.line_account;
  if (centre) a.centres[0] = centre;
  if (!a.job) a.job = opening_job();
  return a;
}

std::vector<int> lines_in_own_centres(const purchase_block& m) {
  std::vector<int> lines;
  for (int line = last_line(m); line > 0; --line) {
    const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
    const composite_account own =
        item ? stock_account(m, item.get(), marks_of(m, line)) : composite_account{};
    // A line whose account was changed from what its item would bring isn't listed, nor is one
    // whose goods have no centre. The lines come out last first.
    if (own.centres[0] && own == m.at.account.account(line)) lines.push_back(line);
  }
  return lines;
}

static std::string description_of(const record_ptr& item, const marks& of) {
  std::string text = get::text_in(item, inventory::text::description);
  // Only the first mark whose record can be read is named: goods described as "Pump" with a mark
  // numbered A17 become "Pump, A17".
  for (const mlDMA mark : of.all())
    if (const record_ptr r = get::read(T_AUX, mark))
      return text + ", " + get::text_in(r, inventoryaux::text::number);
  return text;
}

static composite_account account_before_item(const purchase_block& m, int line) {
  // Without an item the line's own typed account is the answer. With one, that account may have
  // been replaced by the item's, so it comes from the note, provided that this was made for the
  // same document and line.
  if (!m.at.item.link(line))
    return is_typed(m.at.account, line) ? m.at.account.account(line) : composite_account{};
  const former_cost& before = m.typed_over.of(line);
  const bool is_noted = before.document == m.doc_address && before.line == line;
  return is_noted ? before.account : composite_account{};
}

// Whatever was typed stays.
static void forget_account(const purchase_block& m, const record_ptr& former, int line) {
  // The account goes only if it is exactly what the former item brought with its marks. Callers
  // therefore do this while the former item and its marks still stand on the line.
  if (former && m.at.account.account(line) == stock_account(m, former.get(), marks_of(m, line)))
    m.at.account.put_account({}, line);
}

// What is left of the line is bought like anything else, and doesn't lie on the inventory account.
static void take_item_off(const purchase_block& m, int line) {
  current_pws()->lower(flag::jump);
  forget_account(m, get::read(T_ITEM, m.at.item.link(line)), line);
  if (!m.at.account.link(line)) {
    // The item must still be linked here, or account_before_item would look at the line instead of
    // the note. Marked as typed, the account is found again when another item is tried later.
    m.at.account.put_account(account_before_item(m, line), line);
    mark_typed(m.at.account, line);
  }
  put_item(m, 0, {}, line);
  // Only after the item is off does this give the account of a line without one; before, it would
  // propose the item's stock account again.
  if (!is_blank(m, line)) put_default_account(m, line);
}

// By the clerk. A bill from before that was noted has the price that its vendor took.
bool has_told_price(const purchase_block& m, int line) {
  // A stored invoice with an empty @TYH has no notes of what was typed, so each of its prices
  // counts as told and none is cleared when the item changes.
  const bool is_noted = !m.is_invoice || !m.doc_address || !labelled("@TYH").empty();
  return !is_noted || is_typed(m.at.price, line) || is_typed(m.at.amount, line);
}

// Another item takes its place. What was typed is meant for that, too.
static void forget_item(const purchase_block& m, int line) {
  // Works from the item that is still linked, so it has to run before the new one is put there. A
  // line without a readable item loses nothing.
  const purchase_fields& at = m.at;
  const record_ptr former = get::read(T_ITEM, at.item.link(line));
  if (!former) return;
  forget_account(m, former, line);
  if (!is_typed(at.description, line)) at.description.put("", line);
  if (!has_told_price(m, line)) clear_money(m, at.price, line);
}

record_ptr look_up_purchased(purchase_block& m, int line, amount received) {
  constexpr std::uint32_t how = item_look_up::no_unlisted_2 | look_up::empty_ok | look_up::no_rules;
  const purchase_fields& at = m.at;
  // An item that was refused on this line is looked up again even if the field wasn't edited
  // since, so leaving it once more doesn't let it pass.
  const bool was_refused = m.item_refused.where && m.item_refused.line == line, listed = star_typed();
  if (current_pws()->reqevent == field_event::delete_line) {
    if (was_refused) m.item_refused = {};
    return nullptr;
  }
  if (is_abandoned()) {
    note_abandoned(m.item_refused);
    return nullptr;
  }
  if ((!was_edited() && !was_refused && !listed) || !may_change(m) || refuses_line(m, line)) return nullptr;
  // Needed after the look-up: if no item was found, an empty text means that the clerk took the
  // item off, and any other is put back as the refused one.
  const std::string typed = get::trimmed(current_pws()->edit_text);
  mlDMA address = 0;
  marks of;
  amount quantity = -received;
  getinv(how, &address, &of.serial, &of.lot, &of.location, &quantity);
  record_ptr item = get::read(T_ITEM, address);
  if (!item && listed) {
    take_star_back(m);
    return nullptr;
  }
  // Cleared only now, so a search by star that chose nothing leaves an earlier refusal in force.
  m.item_refused = {};
  if (!item && typed.empty()) {
    take_item_off(m, line);
    return nullptr;
  }
  if (!item || get::status_has(lookup_bit::nothing_chosen)) {
    forget_item(m, line);
    // The text stays visible but links to 0, so code that goes by the link finds no item on this
    // line.
    at.item.put_linked(typed, 0, line);
    refuse(m.item_refused, at.item, line);
    return nullptr;
  }
  current_pws()->lower(flag::jump);
  // The same item typed again keeps its price, description and account; only its marks may change.
  if (at.item.link(line) != address) forget_item(m, line);
  put_item(m, address, of, line);
  return item;
}

void take_item(purchase_block& m, const record_ptr& item, int line, bool replaces) {
  const purchase_fields& at = m.at;
  // The marks must be on the line already, as look_up_purchased leaves them, because both the
  // description and the account depend on them.
  const marks of = marks_of(m, line);
  if (replaces || at.description.empty(line)) at.description.put(description_of(item, of), line);
  if (replaces || at.price.empty(line)) {
    put_home_money(m, at.price, usual_price(m, item.get(), line), line);
    // The amount belonged to the former price, so it can't stay beside the new one.
    clear_money(m, at.amount, line);
  }
  if (replaces || !at.account.link(line)) at.account.put_account(stock_account(m, item.get(), of), line);
}

void put_usual_price(const purchase_block& m, int line) {
  const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
  if (item && m.at.price.empty(line)) put_home_money(m, m.at.price, usual_price(m, item.get(), line), line);
}

static std::array<char, sizeof PWS::fx_code> currency_now() {
  // An empty code stands for the home currency, so two told prices can be compared by their codes
  // alone.
  if (!current_pws()->has(flag::foreign_currency)) return {};
  return std::to_array(current_pws()->fx_code);
}

static told_price price_on(const purchase_block& m, int line) {
  const amount price = m.at.price.number(line);
  return {price, in_home_currency(m, price), currency_now()};
}

// The price stays the same on another day. In another currency it is another figure.
static amount price_now(const purchase_block& m, const told_price& told) {
  // A price of 100.00 that was worth 80.00 at home stays 100.00 while the document keeps its
  // currency. In another one the 80.00 is converted, not the 100.00.
  return told.currency == currency_now() ? told.price : in_document_currency(m, told.at_home);
}

static bool is_noted(const purchase_block& m, const former_cost& before, int line) {
  return before.document == m.doc_address && before.line == line && before.item;
}

// Nobody has typed a price for the item that stands there by mistake.
static bool is_mistyped(purchase_block& m, int line) {
  // A mistyped item is either refused, or is the one that cost_again recorded last and still has
  // the price it brought. Once the clerk changes that price, the item is taken as meant.
  const former_cost& before = m.typed_over.of(line);
  if (!is_noted(m, before, line)) return false;
  if (m.item_refused.where && m.item_refused.line == line) return true;
  const mlDMA item = m.at.item.link(line);
  return item && item == before.by && item != before.item &&
         m.at.price.number(line) == price_now(m, before.brought);
}

void note_cost(purchase_block& m, int line, amount quantity, amount goods, bool is_vendors) {
  // Keeps the note through a correction. Item A at 5.00 is typed over with B, which brings 7.00.
  // When A is typed again, B still stands there at 7.00, so the note of A isn't overwritten and
  // cost_again can restore 5.00.
  if (is_mistyped(m, line)) return;
  const bool is_told = last_told_cost(line_figures_of(m), line).by;  // by the clerk: it stays without a note
  former_cost& before = m.typed_over.of(line);
  const mlDMA item = m.at.item.link(line);
  // The right side is worked out in full before the old note is replaced. So account_before_item
  // still reads the old one, and an account typed before the first item passes from note to note.
  before = {.document = m.doc_address,
            .line = line,
            .item = item,
            .by = item,
            .told = is_told ? told_price{} : price_on(m, line),
            .quantity = quantity,
            .goods = goods,
            .is_vendors = is_vendors,
            .brought = {},
            .account = account_before_item(m, line)};
}

amount cost_again(purchase_block& m, int line, amount quantity) {
  former_cost& before = m.typed_over.of(line);
  before.by = m.at.item.link(line);
  // Recorded even when nothing is restored below, since is_mistyped compares with it next time. It
  // has to be the price that take_item has just put there.
  before.brought = price_on(m, line);
  if (!before.told.price || !(before.by == before.item || before.is_vendors)) return 0;
  // The vendor's own figure stays, too, when the bill turns out to be in another currency.
  const amount price = before.is_vendors ? before.told.price : price_now(m, before.told);
  put_money_or_none(m, m.at.price, price, line);
  // The goods' total holds only for the same quantity in the same currency; otherwise 0 leaves the
  // caller to work it out from the price.
  return quantity == before.quantity && before.told.currency == currency_now() ? before.goods : 0;
}

// What a line's total is for: "7000000*14286=", so many at that price.
static std::string counted_goods(const purchase_block& m, int line, amount quantity) {
  return std::to_string(quantity) + '*' + std::to_string(m.at.price.number(line)) + '=';
}

void keep_total(const purchase_block& m, int line, amount quantity, amount goods) {
  // 700 at 1.4286 come to 1000.02, so an agreed 1000.00 has to be kept. A total that the price
  // gives by itself needs no entry.
  if (!quantity || goods == ordered_worth(m.at.price.number(line), quantity)) return;
  m.at.agreed_total.put(counted_goods(m, line, quantity) + std::to_string(goods), line);
}

amount total_again(const purchase_block& m, int line, amount quantity) {
  const std::string kept = m.at.agreed_total.text(line), goods = counted_goods(m, line, quantity);
  // Both quantity and price must match in full, and the "=" keeps 14286 from matching 142860. If
  // either has changed, the agreed total no longer applies and the result is 0.
  return kept.starts_with(goods) ? text_to_int64(kept.c_str() + goods.size()) : 0;
}

line_figures line_figures_of(const purchase_block& m, field received) {
  return {.item = m.at.item,
          .price = m.at.price,
          .amount = m.at.amount,
          .ordered = m.at.ordered,
          .charged = received};
}

composite_account told_account(const purchase_block& m, int line, const composite_account& head) {
  const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
  const bool is_his = is_typed(m.at.account, line),
             is_refused = m.item_refused.where && m.item_refused.line == line,
             had_item = is_refused && is_noted(m, m.typed_over.of(line), line);
  composite_account told = m.at.account.account(line);
  const bool is_job_alone = !told.account;
  // Without an item, a typed account is told only if a refused item has just replaced a noted one,
  // or if a job or centre was typed without an account.
  if (!item) return is_his && (had_item || is_job_alone) ? told : composite_account{};
  const composite_account usual = stock_account(m, item.get(), marks_of(m, line));
  if (is_his && is_posted_to(told, usual, head)) return told;
  // Parts equal to the item's own are blanked, so put_told_account leaves those of the next item
  // alone. If only the job differs from the usual, only the job is carried over.
  for (int n = 0; n < told.parts; ++n)
    if (told[n] == usual[n]) told[n] = 0;
  // An account that nobody typed came from somewhere else and isn't carried over, though a
  // differing centre or job still is.
  if (!is_his) told.account = 0;
  return told;
}

void put_told_account(const purchase_block& m, int line, const composite_account& told) {
  composite_account a = m.at.account.account(line);
  for (int n = 0; n < a.parts; ++n)
    if (told[n]) a[n] = told[n];
  if (a != m.at.account.account(line)) m.at.account.put_account(a, line);
}

void put_default_account(const purchase_block& m, int line) {
  composite_account a = m.at.account.account(line);
  if (a.account) return;
  const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
  const composite_account usual = item ? stock_account(m, item.get(), marks_of(m, line)) : m.line_account;
  if (a == composite_account{}) {
    a = usual;
    if (!a.job) a.job = opening_job();
  } else {
    // Only the account is filled in; the usual centres and job are left out, so they don't mix
    // with what was typed.
    a.account = usual.account;  // a job or a center was typed alone
  }
  m.at.account.put_account(a, line);
}

void put_usual_quantity(const purchase_block& m, field second, int line) {
  // A quantity in either column leaves both as they are.
  if (!m.at.ordered.empty(line) || !second.empty(line)) return;
  for (const field column : {m.at.ordered, second}) column.put("1", line);
}

void place_purchase_cursor(const purchase_block& m, const record_ptr& item, int line) {
  constexpr std::uint32_t cost_required = 0x2000;  // inventory::flags
  const purchase_fields& at = m.at;
  if (!moves_on()) return;
  // Goes to the first thing still missing, in the order price, description, account. A price of 0
  // counts as missing, and some items stop at price or description even when these are filled.
  if (!at.price.number(line) || has_flag(item, cost_required))
    at.price.go(line);
  else if (at.description.empty(line) || is_kind(item, inventory::kind::description_required))
    at.description.go(line);
  else if (!at.account.link(line))
    at.account.go(line);
  else
    at.ordered.go(line + 1);
}

void charge_order_as_told(const purchase_block& m, const line_figures& f, int line,
                          const std::function<void()>& extend) {
  const told_cost told = last_told_cost(f, line);
  if (!told.by) return;
  // A told amount is turned into a unit price, which needs the quantity it was told for. Without
  // one the price is emptied rather than divided by 0.
  const bool by_amount = told.by == m.at.amount;
  if (by_amount && !told.quantity)
    m.at.price.put("", line);
  else
    put_told(m, m.at.price, by_amount ? unit_cost_of(told.figure, told.quantity) : told.figure, line);
  extend();
  // Has to follow `extend`, which works from the rounded price. 1000.00 told for 700 gives 1.4286
  // and extends to 1000.02, so the told 1000.00 is put back. For 800 the extended 1142.88 stays.
  if (by_amount && m.at.ordered.quantity(line, quantity_one) == told.quantity)
    put_told(m, m.at.amount, told.figure, line);
}

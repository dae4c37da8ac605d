// Sales contracts, by which a customer takes a variety for some years at an agreed price. An order's line may
// name one.
#include <cmath>
#include "alerts/alerts.h"
#include "copying.h"
#include "dataset/dataset.h"
#include "grkit/line_worth.h"
#include "grkit/packages.h"
#include "grkit/pure_seed.h"
#include "modules/document/finding.h"
#include "modules/seed_sales/orders.h"
#include "modules/seed_sales/typed_head.h"
#include "modules/selling/selling.h"
#include "seedstock/varieties.h"
#include "tables/name.h"
#include "tables/sales_contract.h"

using value = seed_order::value;

namespace {

mlDMA pick_contract(const order_block& m, int line) {
  get::row_list list("Contracts", "",
                     {{"Contract", 120},
                      {"Customer", 150},
                      {"Date", 70, get::shown_as::picture | pick_format::date},
                      {"Variety", 260}});
  using contract = sales_contract;
  const mlDMA variety = m.at.item.link(line), customer = m.at.customer.link();
  const index_handle by_number = get::index_in(T_SALES_CONTRACT, contract::index::number);
  // With a customer the search runs through that customer's contracts, otherwise through all by
  // number. The variety is checked row by row, and a line without one takes any.
  const pick_run run{
      .index = customer ? get::index_in(T_SALES_CONTRACT, contract::index::customer) : by_number,
      .takes =
          [variety](record_buffer* r) {
            return !variety || occ_value(r, contract::value::variety, 1) == variety;
          },
      .number = customer};
  const auto add_row = [](record_buffer* r, std::vector<pick_row>& rows) {
    const record_ptr buyer = get::read(T_NAME, occ_value(r, contract::value::customer, 1));
    rows.push_back({.value = head_of(r)->address,
                    .cells = {text_in(r, contract::text::number), text_in(buyer.get(), name::text::name),
                              short_date(day_in(r, contract::fixed::date)),
                              SeedBuildDescription(
                                  get::read(T_ITEM, occ_value(r, contract::value::variety, 1)).get())}});
  };
  // The result is the chosen contract's address, or 0 where nothing was chosen, which
  // `CustContract` takes as a reason to put the star back.
  return choose_sorted_or_tell(list, {m.database, {run}, add_row, {by_number}},
                               "Customer has no open contracts for specified variety");
}

// What was agreed, in the line's unit and the company's currency, with 10 decimals. 0: nothing.
amount price_in_contract(const order_block& m, const record_buffer* contract, int line) {
  double price = static_cast<double>(number_in(contract, sales_contract::text::unit_price)) / quantity_one;
  const std::string unit = text_in(contract, sales_contract::text::unit);
  const seed_goods goods = goods_of(m, line), variety(goods.variety());
  // A contract that names no unit means the variety's own. The package comes from the variety as
  // well, because the agreement was made before any lot was chosen.
  const seed_unit per{unit.empty() ? variety.unit() : unit, own_package(variety)};  // the lot may have others
  // A price of 0 and a unit that can't be converted both come out as "nothing agreed". There is no
  // quantity to convert here, so just the price is handed over.
  if (price == 0 || !to_uomf(nullptr, per, unit_of(m, line), goods, &price)) return 0;
  // On a line that is sold as pure seed, the price for bulk becomes one for pure units: at a share
  // of 0.8, 8.00 in bulk correspond to 10.00. An area has no such share.
  if (!m.at.is_pls.empty(line) && !is_by_area(m.at.unit.text(line)))
    bulk_to_pls_f(goods, nullptr, &price, static_cast<double>(m.at.pls_share.number(line)) / quantity_one);
  return std::llround(price * quantity_one * exact_units);
}

void take_agreed_price(const order_block& m, const record_buffer* contract, int line) {
  // The former price has to be read before the new one is put, as `follow_price` is told what it
  // was.
  const amount agreed = price_in_contract(m, contract, line), before = exact_price(m, line);
  // Without an agreed price the line keeps its own, and its discount too.
  if (!agreed) return;
  put_exact_home_price(m, agreed, line);
  // The agreed price doesn't count as typed by the clerk. `take_contract` would otherwise keep it
  // when another contract follows.
  forget_typed(m.at.price, line);
  follow_price(m, line, before);
  m.at.discount.put("", line);  // the customer's own was for the list's price
}

bool names_any(field documents) {
  // Searches from the last line up and ends at 0 when no line has a link, which is what makes the
  // result false.
  int line = documents.lines();
  while (line && !documents.link(line)) --line;
  return line;
}

// The customer's own terms come back. A salesman came from there only where he has none.
void forget_head_of_contract(const order_block& m, const record_buffer* contract) {
  // The terms and the salesman belong to the whole order, so they stay as long as another line
  // names a contract. The caller has to clear its own line first, or that would count here.
  if (names_any(m.own.contract)) return;
  leave_terms(m, text_in(contract, sales_contract::text::terms));
  if (!salesman_of(customer_record(m.at.customer.link()).get()))
    leave_name(m, m.at.salesman, occ_value(contract, sales_contract::value::salesman, 1));
}

// Nobody has typed it: it came with a contract that was named by mistake, and may have been emptied since.
bool has_come_with_contract(const order_block& m, int line) {
  // An order on file, an item typed by hand or a line that comes from another document has its
  // variety for a reason of its own.
  if (m.doc_address || is_typed(m.at.item, line) || m.at.source.link(line)) return false;
  // Looks through the documents that were named on this order for a contract with just the line's
  // variety.
  return std::ranges::any_of(m.typed.documents, [&](const typed_head::document& named) {
    const record_ptr r(named.address ? rcred(m.database, named.address) : nullptr);
    return belongs_to(r.get(), T_SALES_CONTRACT) &&
           occ_value(r.get(), sales_contract::value::variety, 1) == m.at.item.link(line);
  });
}

void take_contract(order_block& m, mlDMA address, mlDMA wrong, int line) {
  using contract = sales_contract;
  const seed_sale_fields& at = m.at;
  const record_ptr r = read_of(m.database, T_SALES_CONTRACT, address);
  const mlDMA variety = occ_value(r.get(), contract::value::variety, 1);
  // Cleared first, so whichever refusal below ends the method, the line names no contract.
  m.own.contract.clear(line);
  if (!takes_customer(m, occ_value(r.get(), contract::value::customer, 1), "Contract")) return;
  // This just tells the clerk; the contract is taken all the same.
  if (occ_value(r.get(), contract::value::made_from, 1))
    show_alert(alert::plain, "You have selected an order which was created from another order.");
  // Has to be known before `sell_variety` changes the item that it is judged by.
  const bool has_come = has_come_with_contract(m, line);
  // An empty line gets the contract's variety, and so does one whose variety came with a contract
  // named by mistake. A variety that the clerk chose is kept, and the contract is refused.
  if (at.item.link(line) != variety) {
    if (at.item.link(line) && !has_come) {
      show_alert(alert::plain, "Contract is for a different variety");
      return;
    }
    if (!sell_variety(m, variety, line)) return;
    take_agreement(m, line);
  }
  // That is meant for the right one, too.
  const bool is_priced_since = (wrong || has_come) && is_typed(at.price, line);
  // A price typed while the wrong contract stood is kept. On a line that had no contract before,
  // the agreed price replaces a typed one.
  if (!is_priced_since) take_agreed_price(m, r.get(), line);
  m.item_refused = {};
  m.own.contract.put_linked(text_in(r.get(), contract::text::number), address, line);
  // A replaced contract is reported along with its successor, so that what the first one brought
  // can give way.
  if (wrong)
    document_replaces(m, wrong, address);
  else
    document_comes(m, address);
  // Terms that the contract leaves out don't empty those of the order, and terms that don't give
  // way stay.
  if (const std::string terms = text_in(r.get(), contract::text::terms);
      !terms.empty() && gives_way(m, at.terms, address))
    at.terms.put(terms_in_words(terms));
  if (!at.salesman.link()) put_name(at.salesman, occ_value(r.get(), contract::value::salesman, 1));
}

}

amount agreed_in_contract(const seed_sale_block& sale, int line) {
  // The cast isn't checked while running: whoever calls this has to hand over an order, not
  // another kind of sale.
  const auto& m = static_cast<const order_block&>(sale);
  const record_ptr contract = read_of(m.database, T_SALES_CONTRACT, m.own.contract.link(line));
  // 0 stands both for a line without a contract and for a contract without a usable price.
  return contract ? price_in_contract(m, contract.get(), line) : 0;
}

static int number_of_line(const order_block& m, int line) {
  // An order that isn't on file gives 0 for every line, so none of its lines is remembered in
  // `left_contracts`.
  return m.doc_address ? std::atoi(m.own.line_number.text(line).c_str()) : 0;
}

void leave_sales_contract(order_block& m, int line) {
  // Read before the link is cleared, since the contract is still needed for its terms and price.
  const record_ptr wrong = read_of(m.database, T_SALES_CONTRACT, m.own.contract.link(line));
  // Remembers the contract under the stored line's number, so that `contract_again` can give it
  // back if the old seed or customer returns.
  if (const int number = number_of_line(m, line); wrong && number)
    (*m.left_contracts)[number] = head_of(wrong.get())->address;
  m.own.contract.clear(line);
  // For an order on file the link alone goes. Its price, terms and salesman stay as they were
  // stored.
  if (!wrong || m.doc_address) return;
  forget_head_of_contract(m, wrong.get());
  const amount stands = exact_price(m, line);  // what was typed instead of the agreed price counts
  // The agreed price leaves with the contract only while it still stands unchanged. If 9.50 was
  // typed over an agreed 10.00, the 9.50 stays.
  if (stands && stands == in_document_currency(m, price_in_contract(m, wrong.get(), line)))
    leave_agreed_price(m, line);
}

void leave_contracts_of_others(order_block& m) {
  for (int line = m.own.contract.lines(); line; --line) {
    const record_ptr contract = read_of(m.database, T_SALES_CONTRACT, m.own.contract.link(line));
    // A contract of the customer that the order has now is kept; the others leave by the usual
    // way, so they are remembered too.
    if (contract && occ_value(contract.get(), sales_contract::value::customer, 1) != m.at.customer.link())
      leave_sales_contract(m, line);
  }
}

// The contract that the line has back; null where it had none, or isn't for the same seed and customer yet.
static record_ptr contract_again(const order_block& m, int line) {
  using contract = sales_contract;
  const auto left = m.left_contracts->find(number_of_line(m, line));
  // Another contract that the line has got meanwhile isn't overwritten.
  if (left == m.left_contracts->end() || m.own.contract.link(line)) return nullptr;
  record_ptr r = read_of(m.database, T_SALES_CONTRACT, left->second);
  const mlDMA customer = m.at.customer.link();
  // The variety has to match. For the customer it is enough that the contract is for that one, or
  // that the order is back at the customer on file.
  if (occ_value(r.get(), contract::value::variety, 1) != m.at.item.link(line) ||
      (occ_value(r.get(), contract::value::customer, 1) != customer &&
       occ_value(m.working_record, value::customer, 1) != customer))
    return nullptr;
  m.own.contract.put_linked(text_in(r.get(), contract::text::number), left->second, line);
  // Given back once. Erasing comes last, because the address is read through this iterator.
  m.left_contracts->erase(left);
  return r;
}

void return_to_sales_contracts(const order_block& m) {
  // Puts back the links and leaves the prices alone, unlike the method below for a single line.
  for (int line = last_line(m); line; --line) contract_again(m, line);
}

void return_to_sales_contract(const order_block& m, int line) {
  if (const record_ptr contract = contract_again(m, line)) take_agreed_price(m, contract.get(), line);
}

void return_to_contract_typed_over(order_block& m, int line) {
  // On file, the remembered contracts serve. A new order remembers none, so the link is read from
  // the screen as it was before the line was typed over.
  if (m.doc_address) return return_to_sales_contracts(m);
  const sold_line_typed_over& over = *typed_over_on(m, line);
  const mlDMA contract = m.own.contract.in(over.screen).link(over.from);
  if (!contract) return;
  // `take_contract` may put the agreed price, so the one that stands is saved and put back
  // afterwards.
  const amount price = exact_price(m, line);
  take_contract(m, contract, 0, line);
  put_exact_price(m, price, line);
}

int CustContract() {
  order_block& m = current_order();
  const int line = current_pws()->curline;
  if (current_pws()->reqevent == field_event::delete_line) return 0;
  const auto typed = document_typed(m);
  if (!typed) return 0;
  // A star asks for the list; anything else is looked up as a number in capitals.
  const bool listed = typed->ends_with('*');
  const mlDMA found =
      listed ? pick_contract(m, line)
             : get::find_exact(T_SALES_CONTRACT, sales_contract::index::number, get::upper(*typed));
  if (!found && listed) {
    take_star_back(m);
    return 0;
  }
  const mlDMA wrong = m.own.contract.link(line);
  if (!found && !typed->empty()) {
    show_alert(alert::plain, "Contract not found");
    // Puts the former contract's number back over the typed one, and the cursor with it. Nothing
    // else has changed by then.
    m.own.contract.put_linked(get::number_of(T_SALES_CONTRACT, wrong), wrong, line);
    m.own.contract.go(line);
    return 0;
  }
  // The former contract leaves before the new one comes, so its price and terms don't mix with
  // those that follow.
  leave_sales_contract(m, line);
  // The step before has just remembered the contract. Without this, typing the variety again would
  // bring back what was taken off on purpose.
  m.left_contracts->erase(number_of_line(m, line));  // whoever takes it off means that
  if (found) take_contract(m, found, wrong, line);
  add_up_order(m);  // without one, or refused, it has left the list's price
  return 0;
}

// What the lines are booked on, and as which part of a lot's cost they count.
#include "bookkit/bookkit.h"
#include "grcond.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "rightskit/rightskit.h"
#include "tables/variety.h"

// Accounts --------------------------------------------------------------------------------------------------

// Some processes have an adjustment account of their own.
static composite_account account_of_process(const sheet_block& m, bool is_from) {
  // The first match wins when a sheet has several types. PD has its account only on the side the
  // goods come from, and on the other side it gives none, without looking at the types below.
  if (has_type(m, "PD")) return is_from ? account_in_setting("PDGL") : composite_account{};
  if (has_type(m, "2")) return account_in_setting("COATGL");
  if (has_type(m, "6") && has_type(m, "G")) return account_in_setting("INDIRTGL");
  if (has_type(m, "7")) return account_in_setting("RELOCATEGL");
  return {};
}

composite_account adjustment_for(const sheet_block& m, const sheet_fields& at, int line) {
  // The side is told by address, so `at` must be the sheet's own `from` or `to`. A copy of `from`
  // would pass for the other side.
  const bool is_from = &at == &m.from;
  // Each later step overrides the earlier ones if it finds an account: the sheet's own or the cost
  // account of the goods, then the growers' reserve, then the account of the process, then the
  // cost account for type F. An empty setting leaves the account found so far.
  composite_account a = m.adjustment_account;
  if (!a.account) a = account_on(at.goods(line), variety::accounts::cost);
  if (m.screen->mode == receiving && m.at.contract.link())
    if (const composite_account reserve = account_in_setting("RESERVEFORGROWERPAYABLES"); reserve.account)
      a = reserve;
  if (const composite_account own = account_of_process(m, is_from); own.account) a = own;
  if (!is_from && has_type(m, "F"))  // a market write-down is a cost of the goods
    if (const composite_account cost = account_on(at.goods(line), variety::accounts::cost); cost.account)
      a = cost;
  return a;
}

void put_accounts(const sheet_block& m, const sheet_fields& at, int line) {
  const bool is_from = &at == &m.from;
  // The sides mirror each other: goods that leave have their stock in `offset`, goods that arrive
  // have it in `account`.
  const field stock = is_from ? at.offset : at.account, adjustment = is_from ? at.account : at.offset;
  if (!stock.link(line)) stock.put_account(account_of_goods(m, at.goods(line)), line);
  // A stock account already there is kept. An adjustment account is kept only if the process has
  // none of its own, which would replace it.
  const bool is_told = adjustment.link(line) && !account_of_process(m, is_from).account;
  if (!is_told) adjustment.put_account(adjustment_for(m, at, line), line);
  if (is_firm("DRUMBAL") && m.screen->mode == processing && !has_type(m, "2,7"))
    adjustment.put_account({}, line);
}

composite_account usual_account(const sheet_block& m, const sheet_fields& at, field account, int line) {
  const bool is_of_stock = account == (&at == &m.from ? at.offset : at.account);
  return is_of_stock ? account_of_goods(m, at.goods(line)) : adjustment_for(m, at, line);
}

// Call it before a change that moves the usual accounts, and give the result to book_as_usual
// afterwards. Lines typed by hand or booked otherwise aren't in it, so they keep their accounts.
// The entries point into the sheet.
std::vector<booked_line> booked_as_usual(const sheet_block& m) {
  std::vector<booked_line> lines;
  for (const sheet_fields* at : {&m.from, &m.to})
    for (int n = at->lines(); n; --n) {
      const field adjustment = at == &m.from ? at->account : at->offset;
      const bool is_usual = adjustment.account(n) == adjustment_for(m, *at, n) && !is_typed(adjustment, n);
      if (at->item.link(n) && is_usual) lines.push_back({at, n});
    }
  return lines;
}

void book_as_usual(const sheet_block& m, const std::vector<booked_line>& lines) {
  for (const auto& [at, n] : lines)
    (at == &m.from ? at->account : at->offset).put_account(adjustment_for(m, *at, n), n);
}

// Parts of the cost -----------------------------------------------------------------------------------------

void propose_class(const sheet_block& m, const sheet_fields& at, int line) {
  if (!at.item.link(line)) return;
  constexpr char cost_classes[] = "L,M,N,O,P,Q,R,ROY,TST,PKG,HND,MCA,Z";
  // The first code of the list that is also a type of the sheet becomes the class, so M and P
  // together give M. A class already there is kept, as the loop doesn't start.
  for (std::string rest = cost_classes; at.classes.empty(line) && !rest.empty();
       rest = get::behind(rest, ','))
    if (const std::string code = get::before(rest, ','); has_type(m, code.c_str()))
      at.classes.put(code, line);
  if (&at == &m.from || list_shares_item(at.classes.text(line).c_str(), cost_classes)) return;
  // Only arriving lines without a cost class get this far. Their other codes stay, and one is
  // added: Z if made here, otherwise PKG for goods of class PAK and L for the rest.
  const bool is_made_here =
      m.at.types.empty() || (has_type(m, "1,H,3,4,D,7,8,A,E,9,Z,K,V,CMP") && m.from.lines());
  const char* const own = is_made_here ? "Z" : at.goods(line).has_class("PAK") ? "PKG" : "L";
  at.classes.put(add_codes(at.classes.text(line), own), line);
}

std::vector<booked_line> classed_as_usual(const sheet_block& m) {
  std::vector<booked_line> lines;
  for (const sheet_fields* at : {&m.from, &m.to})
    for (int n = at->lines(); n; --n) {
      if (is_typed(at->classes, n)) continue;
      const std::string own = at->classes.text(n);
      // The usual class can be learnt only by letting propose_class fill an empty field. The
      // line's own class is put back afterwards, so the sheet looks as before.
      at->classes.put("", n);
      propose_class(m, *at, n);
      if (at->classes.text(n) == own) lines.push_back({at, n});
      at->classes.put(own, n);
    }
  return lines;
}

// Takes the lines that classed_as_usual found before a change. Each is emptied first, because
// propose_class would keep the old class.
void class_as_usual(const sheet_block& m, const std::vector<booked_line>& lines) {
  for (const auto& [at, n] : lines) {
    at->classes.put("", n);
    propose_class(m, *at, n);
  }
}

// Receivers bring seed before its bill comes, or after it. The bill for such a load has a code on its line,
// and brings no seed: else the lot would have that twice.
#include <optional>
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "grvb.h"
#include "modules/buying/seed_receipts.h"
#include "modules/document/finding.h"
#include "modules/document/stock_accounts.h"
#include "modules/sheets/sheets.h"
#include "seedstock/lot_lines.h"
#include "tables/process.h"
#include "tables/seed_purchase.h"
#include "tables/seed_purchase_order.h"

namespace {

constexpr char code_for_load[] = "7", code_for_load_with_cost[] = "7,V";

// What a receiver has brought of a variety or into a lot.
struct received_load {
  std::string receiver;
  composite_account settled = {};  // where its cost is owed, if it has come with that

  received_load(const record_buffer* sheet, mlDMA goods) : receiver(text_in(sheet, process::text::number)) {
    for (const sheet_line& l : sheet_lines(waits_for_cost(sheet) ? nullptr : sheet, sheet_side::to))
      if (l.variety == goods || l.lot == goods) settled = l.offset;
  }
  const char* code_of_bill() const { return settled.account ? code_for_load_with_cost : code_for_load; }
};

std::optional<received_load> last_load_into(const bill_block& m, mlDMA lot) {
  std::optional<received_load> last;
  for (const lot_line& l : lot ? lines_of_lot(m.database, lot) : std::vector<lot_line>())
    if (const record_ptr receiver = receiver_of(m.database, l)) last.emplace(receiver.get(), lot);
  return last;
}

// By a contract, into whatever lot: that may be the wrong one. Without a variety: whatever it was.
std::optional<received_load> load_on_contract(const bill_block& m, mlDMA contract, mlDMA variety) {
  index_cursor sheets(m.database, get::index_in(T_PROCESS, process::index::contract));
  sheets.is(contract);
  for (mlDMA at = sheets.first(); at; at = sheets.next()) {
    const record_ptr sheet = read_of(m.database, T_PROCESS, at);
    const bool is_receiver = fixed_int(sheet.get(), process::fixed::flags) & process::flags::receiver;
    if (is_receiver && is_in_books(sheet.get()) &&
        (!variety || occ_locate_value(sheet.get(), process::value::to_variety, variety)))
      return received_load(sheet.get(), variety);
  }
  return {};
}

std::optional<received_load> load_of_vendor(const bill_block& m, mlDMA variety) {
  key_run contracts(T_BQ, seed_purchase_order::index::vendor, m.at.vendor.link());
  while (const mlDMA contract = contracts.next())
    if (const auto load = load_on_contract(m, contract, variety)) return load;
  return {};
}

// The stored bill has as many lines for the lot with this code, the clerk's answer. When he splits a line, its
// new part has none yet.
bool was_filed_so(const bill_block& m, int line) {
  using filed = seed_purchase;
  const mlDMA lot = m.lot().link(line);
  const std::string code = m.own.classes.text(line);
  int known = 0, now = 0;
  for (int n = occ_count_values(m.working_record, filed::value::lot); n; --n)
    known += occ_value(m.working_record, filed::value::lot, n) == lot &&
             text_in(m.working_record, filed::text::line_classes, n) == code;
  for (int n = line; n; --n) now += m.lot().link(n) == lot && m.own.classes.text(n) == code;
  return now <= known;
}

// A sum for one unit is something extra, as freight.
bool may_be_for_load(const bill_block& m, int line) {
  if (!m.lot().link(line) || m.seed.second.quantity(line) <= 0 || was_filed_so(m, line)) return false;
  const std::string typed = m.own.classes.text(line);
  return typed.empty() || ((typed == code_for_load || typed == code_for_load_with_cost) &&
                           line_quantity(m, line) != quantity_one);
}

bool was_for_load(const bill_block& m) {
  const record_buffer* const filed = m.working_record;
  int n = filed ? occ_count_values(filed, seed_purchase::value::lot) : 0;
  while (n && !last_load_into(m, occ_value(filed, seed_purchase::value::lot, n))) --n;
  return n > 0;
}

bool is_for_load(const bill_block& m, int line, const std::optional<received_load>& came) {
  const std::string lot = m.at.item.text(line);
  const std::string question =
      came ? lot + " has come with receiver " + came->receiver + ".\rIs this the bill for a receiver's load"
           : "No receiver has brought " + lot +
                 ".\rIs this the bill for a load that is in another lot, or still to come";
  return ask_yes_no(message::plain, with_backslashes(question).c_str());
}
}

// The lines above take their part first: the last of several that bill the same lot pays the rest, as the
// last of several bills does.
std::optional<amount> owed_for_load(const bill_block& m, int line) {
  const mlDMA lot = m.lot().link(line), account = m.at.account.link(line);
  const auto pays = [&](int n) {
    return m.lot().link(n) == lot && m.at.account.link(n) == account && pays_for_load(m.own.classes.text(n));
  };
  const bool is_owed =
      lot && pays(line) && m.variance_account.account && account != m.variance_account.account;
  if (!is_owed) return std::nullopt;
  priced_seed owed;  // what loads have brought, and bills haven't paid for yet
  const auto add = [&](amount quantity, amount worth) {
    owed.quantity += quantity;
    owed.worth += worth;
  };
  for (const lot_line& l : lines_of_lot(m.database, lot)) {
    if (const record_ptr receiver = receiver_of(m.database, l)) {
      if (received_load(receiver.get(), lot).settled.account == account) add(l.quantity, l.worth);
    } else if (l.document != m.doc_address) {
      const priced_seed paid = paid_for_load(m.database, l, account);
      add(-paid.quantity, -paid.worth);
    }
  }
  const auto pay = [&](int n) -> std::optional<amount> {
    const std::optional<amount> now = owed.quantity > 0 ? quantity_in_lot(m, n) : std::nullopt;
    if (!now) return std::nullopt;
    const amount due = *now >= owed.quantity ? owed.worth : rounded_product(owed.worth, *now, owed.quantity);
    add(-*now, -due);
    return due;
  };
  for (int above = 1; above < line; ++above)
    if (pays(above)) pay(above);
  return pay(line);
}

void tell_nothing_open(const bill_block& m, mlDMA order) {
  const bool came_in_loads = load_on_contract(m, order, 0).has_value();
  show_alert(alert::plain, came_in_loads
                               ? "Nothing is open on this order.\r"
                                 "To bill a receiver's load, enter its lot, the quantity and the price."
                               : "Nothing is open on this order");
}

// Whether a bill is for a load, or brings seed of its own, only the clerk knows. He is asked once about each
// line for a lot, and the line's code keeps his answer.
void recognise_bills_for_loads(bill_block& m) {
  if (!m.changed || current_pws()->has(flag::driven)) return;
  const auto put_code = [&](int line, const char* code, const composite_account& account) {
    if (account.account) m.at.account.put_account(account, line);
    m.own.classes.put(code, line);
    renew_variance(m, line);
  };
  for (int line = 1, last = last_line(m); line <= last; ++line) {
    const std::string typed = m.own.classes.text(line);
    if (pays_for_load(typed)) renew_variance(m, line);  // the load may have been put right since
    if (!may_be_for_load(m, line)) continue;
    const mlDMA lot = m.lot().link(line);
    if (const auto came = last_load_into(m, lot)) {
      if (typed != came->code_of_bill() && is_for_load(m, line, came))
        put_code(line, came->code_of_bill(), came->settled);
    } else if (typed.empty()) {
      const auto elsewhere = load_of_vendor(m, m.at.item.link(line));
      if (elsewhere && is_for_load(m, line, {}))
        put_code(line, elsewhere->code_of_bill(), elsewhere->settled);
    } else if (was_for_load(m) && !is_for_load(m, line, {})) {
      const bool had_cost = typed == code_for_load_with_cost;
      put_code(line, "", had_cost ? stock_account(m, {lot, m.database}) : composite_account{});
    }
  }
}

bool may_bring_again(const bill_block& m) {
  if (current_pws()->has(flag::driven)) return true;
  for (int line = 1, last = last_line(m); line <= last; ++line) {
    const bool brings_seed = m.seed.second.quantity(line) > 0 && m.own.classes.empty(line);
    const auto came = last_load_into(m, brings_seed ? m.lot().link(line) : 0);
    if (!came) continue;
    const std::string question =
        m.at.item.text(line) + " has come with receiver " + came->receiver +
        ".\rIf this is the bill for it, give its line the code " + came->code_of_bill() +
        " on the page Costs afterwards:\rthe seed counts twice until then. Take the bill up again";
    if (!ask_yes_no(message::caution, with_backslashes(question).c_str())) return false;
  }
  return true;
}

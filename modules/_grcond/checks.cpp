// What must hold before a sheet is filed, and what is asked then.
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "grcond.h"
#include "grkit/packages.h"
#include "modules/document/journal.h"
#include "rightskit/rightskit.h"
#include "seedstock/lot_lines.h"
#include "seedstock/receipts.h"
#include "tables/gl.h"
#include "tables/lot.h"
#include "tables/name.h"
#include "tables/seed_purchase.h"
#include "tables/seed_purchase_order.h"
#include "tables/tj.h"

namespace {

using is = process::flags;

constexpr char not_for_blends[] = "You can't create or edit a mix or blend with the process screen";

bool refuse_lot(const sheet_fields& at, int line) {
  return refuse_filing("Lot number required.\r(Non-seed items require\ra variety status of NSD.)", at.item,
                       line);
}

// Accounts --------------------------------------------------------------------------------------------------

bool has_accounts(const sheet_fields& at) {
  for (int n = 1; n <= at.lines(); ++n) {
    if (!at.item.link(n) || !at.cost.number(n)) continue;
    for (const field account : {at.account, at.offset})
      if (!account.link(n)) return refuse_filing("G/L account must be specified", account, n);
  }
  return true;
}

// Lines -----------------------------------------------------------------------------------------------------

bool needs_lot(const sheet_fields& at, int line) {
  return at.item.link(line) && !at.lot().link(line) && at.quantity.quantity(line) &&
         !seed_goods(at.item.link(line)).has_class("NSD");
}

// A line that was weighed or counted isn't dropped just because nobody has told what it is.
bool names_all_goods(const sheet_block& m) {
  for (const sheet_fields* at : {&m.from, &m.to})
    for (int n = std::max(at->quantity.lines(), m.load.gross.lines()); n; --n) {
      const bool is_load = at == &m.to && (m.load.gross.quantity(n) || m.load.net.quantity(n));
      if (!at->item.link(n) && (at->quantity.quantity(n) || is_load))
        return refuse_filing("Inventory error", at->item, n);
    }
  return true;
}

// Weights were mixed up, or one was mistyped. Seed that goes back is told by its net weight alone.
bool has_weights_in_order(const sheet_block& m) {
  for (int n = m.load.tare.lines(); n; --n) {
    const amount gross = m.load.gross.quantity(n), tare = m.load.tare.quantity(n);
    if (tare > 0 && gross < tare) return refuse_filing("Tare is more than gross weight", m.load.gross, n);
    if (tare < 0 && gross > 0) return refuse_filing("Net is more than gross weight", m.load.net, n);
  }
  return true;
}

// More than all can't be left, nor lost.
bool has_percentage(const sheet_block& m) {
  constexpr amount all = 1000000;
  const char* const refused = "That is more than 100 %";
  for (const field percentage : {m.at.yield, m.at.clean_out})
    if (percentage.number() > all) return refuse_filing(refused, percentage);
  for (const field of_load : {m.load.moisture, m.load.dockage})
    for (int n = of_load.lines(); n; --n)
      if (of_load.quantity(n) > 100 * quantity_one) return refuse_filing(refused, of_load, n);
  return true;
}

// A customer's own seed may be cleaned for him without ever being on stock: then there are only charges.
bool has_work(const sheet_block& m) {
  return m.from.lines() || m.to.lines() || (m.screen->mode == processing && m.charge.total.number());
}

// What is owed for cleaning is owed by somebody.
bool has_debtor(const sheet_block& m) {
  return !m.charge.to_grower.text().starts_with('Y') || !m.charge.total.number() || m.at.contract.link() ||
         m.at.name.link() || refuse_filing("Customer is required", m.at.name);
}

// A customers' account keeps no balance for somebody who is none: nobody would ask him for the money.
bool may_owe(const sheet_block& m) {
  const bool charges = m.charge.to_grower.text().starts_with('Y') && m.charge.total.number() && m.changed;
  const record_ptr account = get::read(T_GL, m.charge.debit.link());
  if (!charges || !(fixed_int(account.get(), gl::fixed::flags) & gl::flags::receivable)) return true;
  const record_ptr contract = read_of(m.database, T_BQ, m.at.contract.link());
  const int growers = contract ? occ_count_values(contract.get(), seed_purchase_order::value::vendor) : 1;
  for (int n = 1; n <= growers; ++n) {
    const mlDMA grower =
        contract ? occ_value(contract.get(), seed_purchase_order::value::vendor, n) : m.at.name.link();
    const record_ptr who = read_of(m.database, T_NAME, grower);
    if (!who || occ_value(who.get(), name::value::customer, 1)) continue;
    const std::string question = text_in(who.get(), name::text::name) +
                                 " is no customer, and will have no balance to pay.\xFE" +
                                 "Charge the growers anyway";
    return ask_yes_no(message::plain, question.c_str()) || refuse_filing(nullptr, m.charge.debit);
  }
  return true;
}

// Growers are charged on a day of their own.
bool may_charge_then(const sheet_block& m) {
  const bool charges = m.charge.to_grower.text().starts_with('Y') && m.changed;
  return !charges || !m.charge.day.day() || !outside_period(m.charge.day.day()) ||
         period_allows(m, "Date of the charges is outside current period", "file", alert::plain) ||
         refuse_filing(nullptr, m.charge.day);
}

bool has_invoice(record_handle r, int marks) { return std::ranges::count(column(r, marks).texts, "B") != 0; }

// Nobody pays for cleaning twice without a word.
bool may_charge_besides(const sheet_block& m) {
  const bool charges = m.charge.to_grower.text().starts_with('Y') && m.charge.total.number() && m.changed,
             did_both = fixed_int(m.working_record, process::fixed::flags) & is::grower_charged &&
                        has_invoice(m.working_record, process::text::billed);
  return !charges || did_both || !has_invoice(0, m.charge.billed) ||
         ask_yes_no(message::plain,
                    "An invoice has charges of this process already.\xFE"
                    "Charge the growers, too") ||
         refuse_filing(nullptr, m.charge.to_grower);
}

// What comes out may keep the number of the lot that went in.
bool find_lots(sheet_block& m) {
  m.makes_lots = false;
  for (int n = 1; n <= m.from.lines(); ++n)
    if (needs_lot(m.from, n)) return refuse_lot(m.from, n);
  for (int n = 1; n <= m.to.lines(); ++n) {
    if (!needs_lot(m.to, n) || list_shares_item(m.to.classes.text(n).c_str(), "S")) continue;
    const std::string number = number_of_source(m);
    const std::string question =
        (m.screen->mode == composing ? "Compose with lot #" : "Move to lot #") + number;
    constexpr std::uint32_t with_hash = 1024;
    if (number.empty() || !ask_yes_no(with_hash, question.c_str())) return refuse_lot(m.to, n);
    m.makes_lots = true;
    spread_costs(m);
  }
  return true;
}

bool is_in_limit(const sheet_block& m) {
  const std::string limit = limited_places(m);
  for (const sheet_fields* at : {&m.from, &m.to})
    for (int n = 1; n <= at->lines(); ++n)
      if (at->lot().link(n) && !is_within_limit(limit, at->location.text(n)))
        return refuse_filing(("You are limited to location(s) " + limit).c_str(), at->location, n);
  return true;
}

}

std::string limited_places(const sheet_block& m) {
  std::string places = m.own_salesman_only ? get::setting("LIMITLOCATION", -1) : "";
  std::ranges::replace(places, ';', ',');
  return places;
}

std::string number_of_source(const sheet_block& m) {
  for (int n = 1; n <= m.from.lines(); ++n) {
    const seed_goods lot(m.from.lot().link(n), m.database);
    if (lot && !lot.has_class("NSD")) return text_in(lot.record(), lot::text::number);
  }
  return "";
}

bool check_sheet(document_block& b) {
  sheet_block& m = sheet_of(b);
  const std::uint32_t letters = letters_of(m);
  const bool is_open = letters & is::unfinished;
  if (!head_accepted(m, m.at.number, m.at.flags) || !is_found(m.at.name, "Name error")) return false;
  if (has_type(m, "0,B")) return refuse_filing(not_for_blends, m.at.types);
  if (!names_all_goods(m) || !has_weights_in_order(m) || !has_percentage(m)) return false;
  empty_needless_rests(m);
  drop_empty_lines(m.from);
  drop_empty_lines(m.to);
  if (!m.doc_address) price_loads_anew(m);
  if (m.changed) renew_figures(m);  // the last field was left by F10
  if (!has_work(m)) return refuse_filing("Sheet has no lines", m.to.item);
  if (!is_open && !has_type(m, "T") &&
      (!has_accounts(m.from) || !has_accounts(m.to) || !accounts_fit(m, m.from, sheet_side::from) ||
       !accounts_fit(m, m.to, sheet_side::to)))
    return false;
  if (!is_open && !has_type(m, "S") && !find_lots(m)) return false;
  if (!is_in_limit(m) ||
      (!is_open && (!has_debtor(m) || !may_charge_besides(m) || !may_owe(m) || !may_charge_then(m))))
    return false;
  if (letters & is::is_template && !has_own_names(m, m.at.template_name, "Template Name")) return false;
  if (!may_change_exported(m)) return false;
  return !ck_required() || refuse_filing(nullptr);
}

// A blend has told its lots more than this screen could take back.
bool may_undo_sheet(document_block& b) {
  if (!has_type(sheet_of(b), "0,B")) return true;
  show_alert(alert::plain, not_for_blends);
  return false;
}

// The last questions ----------------------------------------------------------------------------------------

// Somebody has named what comes out, and not how much of it: all that went in would be lost.
static bool loses_all(const sheet_block& m) {
  const auto has_quantity = [](const sheet_fields& at) {
    for (int n = at.lines(); n; --n)
      if (at.quantity.quantity(n)) return true;
    return false;
  };
  return has_quantity(m.from) && m.to.lines() && !has_quantity(m.to);
}

// The purchase that has brought seed into a lot before any load came, or its cost. "": there is none. One for
// a single unit tells a sum: that is something extra, as freight.
static std::string purchase_before_loads(int db, mlDMA lot, bool with_cost) {
  const auto pays_for_seed = [db](const lot_line& l) {
    const record_ptr bill = read_of(db, T_VB, l.document);
    const std::string billed = text_in(bill.get(), seed_purchase::text::received, l.line);
    return l.worth > 0 && !billed.empty() && quantity_of(billed.c_str()) != quantity_one;
  };
  std::string number;
  for (const lot_line& l : lines_of_lot(db, lot)) {
    if (receiver_of(db, l)) return "";
    if (l.kind == cost_of::purchase && (l.quantity > 0 || (with_cost && pays_for_seed(l))))
      number = get::before(l.number, ',');
  }
  return number;
}

// A grower's bill that was filed before his load, or while that was voided, may have brought the seed
// already: the lot would have it twice. Later bills ask themselves whether they are for a load.
static bool may_bring_more(const sheet_block& m) {
  if (current_pws()->has(flag::driven) || m.screen->mode != receiving) return true;
  const bool has_cost = !list_shares_item(with_own_types(m, "").c_str(), sheet_class::without_value);
  const record_buffer* const stored = is_in_books(m.working_record) ? m.working_record : nullptr;
  std::set<mlDMA> asked;
  for (int n = 1; n <= m.to.lines(); ++n) {
    const mlDMA lot = m.to.lot().link(n);
    if (!lot || m.to.quantity.quantity(n) <= 0 || stock_moved_by(stored, lot) || !asked.insert(lot).second)
      continue;
    const std::string purchase = purchase_before_loads(m.database, lot, has_cost);
    const std::string question = purchase + " has brought " + m.to.item.text(n) +
                                 " already. If it is the bill for this load,\r"
                                 "give its line the code " +
                                 (has_cost ? "7,V" : "7") +
                                 " on its page Costs first: it would count twice.\r"
                                 "Does this load bring more of it";
    if (!purchase.empty() && !ask_yes_no(message::caution, with_backslashes(question).c_str()))
      return refuse_filing(nullptr, m.to.item, n);
  }
  return true;
}

bool ask_about_sheet(document_block& b, deed what) {
  sheet_block& m = sheet_of(b);
  *m.answers = {};
  if (what == deed::void_it || what == deed::remove)
    return may_take_back(m) && (!has_invoice(m.working_record, process::text::billed) ||
                                ask_yes_no(message::plain,
                                           "An invoice has charges of this process, and stays.\xFE"
                                           "Take the process back anyway"));
  const bool is_open = letters_of(m) & is::unfinished;
  if (what == deed::file && !is_open && loses_all(m) &&
      !ask_yes_no(message::plain, "Nothing comes out of this process. File anyway"))
    return refuse_filing(nullptr, m.to.quantity);
  if (!is_open && (!may_bring_more(m) || !may_go_in(m, m.from, going_in(m)))) return false;
  int contract = m.at.contract.lines();
  while (contract && !m.at.contract.link(contract)) --contract;
  if (what == deed::file && !is_open && contract && !has_type(m, "6,U") && m.screen->mode != receiving &&
      ask_yes_no(message::important, "Are you receiving against a contract/order"))
    m.at.types.put(add_codes(m.at.types.text(), "6"));
  filing draft = draft_filing(b);
  fill_record(draft);
  ask_about_contracts(m.database, draft.old_record.get(), draft.record.get(), *m.answers);
  if (what == deed::file) {
    tell_of_invoice(m);
    tell_of_billed_charges(m);
  }
  return true;
}

std::vector<mlDMA> linked_documents(const document_block& b) {
  std::vector<mlDMA> linked;
  add_links(linked, 0, sheet_of(b).at.contract);
  add_links(linked, b.working_record, process::value::contract);
  return linked;
}

/*
 * Turns the TO lines of a receiving sheet into receipts and books them on the growers' contracts
 * and purchase orders. receipts_of builds the list, one receipt for each line, and both the
 * questions and the posting compare the list of the stored version with that of the new one.
 * Questions about another variety are put beforehand by ask_about_contracts; receive_contracts
 * looks up the answers and doesn't ask. What the orders took is then written back to the sheet,
 * where the next filing reads it.
 */
#include "contracts.h"
#include "alerts/alerts.h"
#include "grkit/pure_seed.h"
#include "modules/buying/seed_receipts.h"
#include "sheets.h"
#include "sheets_inside.h"
#include "tables/seed_purchase_order.h"
#include "tables/variety.h"

using text = process::text;
using value = process::value;

namespace {

// Type 6 receives unless U stands beside it. A sheet that is outside the books gives no receipts,
// which is how voiding takes them back.
bool receives(const record_buffer* sheet) {
  const char* const types = occ_text(sheet, text::types, 1);
  return is_in_books(sheet) && list_shares_item(types, "6") && !list_shares_item(types, "U");
}

// Older contracts keep that code as three.
bool is_for_clean_seed(int db, mlDMA contract) {
  const std::string codes = text_in(read_of(db, T_BQ, contract).get(), seed_purchase_order::text::status);
  const auto has = [&](const char* code) { return list_shares_item(codes.c_str(), code) != 0; };
  return has("CLN") || (has("C") && has("L") && has("N"));
}

// How much of what was weighed is left when it is clean: 0.95
double clean_share(const record_buffer* sheet) {
  // Kept in millionths: 950000 is 0.95. With by_clean_out the number is the loss, so 50000 gives
  // the same 0.95.
  const double percentage = static_cast<double>(fixed_int(sheet, process::fixed::percentage)) / 1000000;
  const bool is_lost = fixed_int(sheet, process::fixed::flags) & process::flags::by_clean_out;
  const double share = is_lost ? 1 - percentage : percentage;
  // Falls back to 1 because count_as_delivered divides by this share.
  return share > 0 ? share : 1;
}

// Contracts count what the grower delivers, unless they are for clean seed: a load as it was weighed, with
// its own dirt. One that wasn't weighed has lost as much as all together.
void count_as_delivered(matched_line& load, const record_buffer* sheet, int line) {
  // Gross less tare. Zero counts as not weighed, and the line's clean quantity is then scaled up:
  // 950 at a share of 0.95 were 1000 when delivered.
  const amount net = number_in(sheet, text::gross_weight, line) - number_in(sheet, text::tare_weight, line);
  if (net) {
    load.quantity = static_cast<double>(net) / quantity_one;
    load.unit = {"L"};
  } else {
    load.quantity /= clean_share(sheet);
  }
}

}

std::vector<receipt_line> receipts_of(int db, const record_buffer* sheet, const record_buffer* taker) {
  std::vector<receipt_line> receipts;
  if (!receives(sheet)) return receipts;
  const bool is_receiver = fixed_int(sheet, process::fixed::flags) & process::flags::receiver;
  const column taken(taker ? taker : sheet, text::taken);
  int n = 0;
  for (const sheet_line& l : sheet_lines(sheet, sheet_side::to)) {
    // Added even when the line has no contract, so that receipts stay in step with the lines.
    // put_taken relies on that.
    receipt_line& r = receipts.emplace_back();
    r.order = occ_value(sheet, value::contract, ++n);
    if (!r.order) continue;
    r.taken = taken[n];
    r.wanted.variety = l.variety;
    r.wanted.lot = l.lot;
    r.wanted.quantity = static_cast<double>(l.quantity) / quantity_one;
    r.wanted.unit = {l.unit};
    r.wanted.place = l.place;
    // The share belongs to the lot on the line and not to the sheet.
    r.wanted.pure_share = lot_pls_pct({l.lot, db});
    if (is_receiver && !is_for_clean_seed(db, r.order)) count_as_delivered(r.wanted, sheet, n);
  }
  return receipts;
}

// Asks when the offered variety is of the same species, whatever the case of the letters. Another
// species is refused without a question.
static bool ask_about(const record_buffer* wanted, const record_buffer* offered, source_answers& answers) {
  const std::string specie = text_in(offered, variety::text::specie);
  if (text_compare_nocase(text_in(wanted, variety::text::specie).c_str(), specie.c_str())) return false;
  return answers.ask(wanted, offered,
                     "Attempting to match process lines with purchase order.\xFE{{c=blue}}" +
                         text_in(wanted, variety::text::variety_name) +
                         "{{c=}} not found on order, but\xFESpecie {{c=blue}}" + specie + " (" +
                         text_in(offered, variety::text::variety_name) + "){{c=}} matches. Adjust it");
}

void ask_about_contracts(int db, const record_buffer* stored, const record_buffer* draft,
                         source_answers& answers) {
  const std::vector<receipt_line> now = receipts_of(db, draft);
  const auto ask = [&](const record_buffer* wanted, const record_buffer* offered) {
    return ask_about(wanted, offered, answers);
  };
  if (!now.empty()) try_to_receive({.db = db, .accepts = ask}, receipts_of(db, stored), now);
}

bool receive_contracts(const sheet_posting& p) {
  // The books have nothing of it then, so what its lines had taken must come from the voided
  // version.
  const bool is_back = p.former && !p.stored;  // it was voided
  std::vector<receipt_line> now = receipts_of(p.db, p.now, is_back ? p.former : nullptr);
  const auto agreed = [&](const record_buffer* wanted, const record_buffer* offered) {
    return p.contract_answers && p.contract_answers->accepts(wanted, offered);
  };
  const order_receipt head{.db = p.db,
                           .document = p.address,
                           .day = p.now ? day_in(p.now, process::fixed::date) : std::uint16_t{},
                           .is_back = is_back,
                           .is_silent = true,
                           .accepts = agreed};
  // Takes the stored receipts back and books the new ones in one call. Without a new sheet the
  // second list is empty.
  if (!receive_on_orders(head, receipts_of(p.db, p.stored), now)) return false;
  if (!p.now) return true;
  // Has to come after the posting, which settles what each line has taken.
  put_taken(p.now, text::taken, now);
  return true;
}

#include "later_document.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "get/costing.h"
#include "get/named_marks.h"
#include "jobcost/charges.h"
#include "modules/document/arrival.h"
#include "modules/document/job_bills.h"
#include "modules/document/settling.h"
#include "modules/document/told_costs.h"
#include "modules/document/typed.h"
#include "modules/selling/costs_since.h"
#include "modules/selling/credits.h"
#include "modules/selling/selling.h"
#include "postings/parted.h"
#include "rightskit/rightskit.h"
#include "tables/inventory.h"
#include "tables/jn.h"
#include "tables/nv.h"
#include "tables/tj.h"

struct document_fields {
  const char* called;
  table_slot table;
  int number;
  int item, serial, lot, location, taken, arrived, settled, stock_posting, centres;
};

namespace {

constexpr document_fields kinds[] = {
    {"Sales invoice", T_INVOICE, nv::text::number, nv::value::item, nv::value::serial, nv::value::lot,
     nv::value::location, nv::text::taken, nv::text::arrived, nv::text::settled, nv::text::stock_posting,
     nv::value::centres},
    {"Purchase invoice", T_VB, vb::text::number, vb::value::item, vb::value::serial, vb::value::lot,
     vb::value::location, vb::text::taken, vb::text::arrived, vb::text::settled, vb::text::line_posting,
     vb::value::centres},
    {"Change of stock", T_JN, jn::text::number, jn::value::item, jn::value::serial, jn::value::lot,
     jn::value::location, jn::text::taken, jn::text::arrived, jn::text::settled, jn::text::line_posting, 0}};

// By its lines, or as a component of their kits.
bool moves_any(const record_buffer* document, const document_fields& at, const std::set<mlDMA>& items) {
  const char* const taken = occ_text(document, at.taken, 0);
  return std::ranges::any_of(items, [&](mlDMA item) {
    return occ_locate_value(document, at.item, item) || std::strstr(taken, std::to_string(item).c_str());
  });
}
}

static const document_fields* fields_of(const record_buffer* document) {
  const auto own = std::ranges::find_if(kinds, [&](auto& at) { return belongs_to(document, at.table); });
  return own == std::end(kinds) ? nullptr : own;
}

amount arrival_of(const record_buffer* document) {
  const document_fields* const own = fields_of(document);
  return own ? number_in(document, own->arrived) : 0;
}

// So many of an item, in goods that lie in stock themselves.
static void count_pieces(int db, mlDMA item, amount count, std::map<mlDMA, amount>& all, int depth = 0) {
  constexpr int deepest = 20;  // one that holds itself would never end
  const record_ptr r = read_of(db, T_ITEM, item);
  if (!r || depth > deepest) return;
  if (!has_flag(r, inventory::flags::no_stock)) {
    all[item] += count;
    return;
  }
  for (int n = 1; const mlDMA part = occ_value(r.get(), inventory::value::components, n); ++n)
    count_pieces(
        db, part,
        scaled_product(number_in(r.get(), inventory::text::component_quantity, n), count, quantity_one), all,
        depth + 1);
}

void add_pieces(int db, mlDMA item, std::set<mlDMA>& all) {
  std::map<mlDMA, amount> pieces;
  count_pieces(db, item, quantity_one, pieces);
  for (const auto& [piece, count] : pieces) all.insert(piece);
}

// An entry whose lines all name goods, and that brings some that it hasn't taken out.
static bool turns_goods_into_others(const record_buffer* document) {
  if (!belongs_to(document, T_JN)) return false;
  const column quantities(document, jn::text::quantity), postings(document, jn::text::line_posting);
  std::set<mlDMA> gone, come;
  for (int line = 1; line <= postings.lines(); ++line) {
    const mlDMA item = occ_value(document, jn::value::item, line);
    if (!item && postings.number(line)) return false;
    (quantities.number(line) < 0 ? gone : come).insert(item);
  }
  return !gone.empty() && std::ranges::any_of(come, [&](mlDMA item) { return !gone.contains(item); });
}

// What has moved in a kit with one of the items, or was made of it, goes back with it.
static void add_what_moved_with(std::set<mlDMA>& items, const record_buffer* document,
                                const document_fields& at) {
  const column taken(document, at.taken);
  const bool moves_as_one = turns_goods_into_others(document);
  std::set<mlDMA> all;
  for (int line = occ_count_values(document, at.item); line; --line) {
    std::set<mlDMA> goods{occ_value(document, at.item, line)};
    for (const get::taken_goods& of : get::removal_in(taken[line])) goods.insert(of.item);
    if (moves_as_one || std::ranges::any_of(goods, [&](mlDMA item) { return items.contains(item); }))
      all.merge(goods);
  }
  items.merge(all);
  items.erase(0);
}

// A table has the record first that was made last.
std::vector<found_document> documents_since(int db, amount arrival, std::set<mlDMA>& items) {
  std::vector<found_document> all;
  for (std::size_t known = 0; known < items.size();) {
    known = items.size();
    all.clear();
    for (const document_fields& at : kinds) {
      const int table = get_global_record()->tables[at.table][db].number;
      for (mlDMA address = table ? mlfirst(db, table) : 0; address; address = mlget(db, address, 1)) {
        current_pws()->raise(flag::reuse_buffer);
        const record_buffer* const document = rcred(db, address);
        const amount arrived = number_in(document, at.arrived);
        if (arrived && arrived <= arrival) break;
        if (!arrived || !moves_any(document, at, items)) continue;
        add_what_moved_with(items, document, at);
        all.push_back({&at, address, arrived});
      }
    }
  }
  std::ranges::sort(all, std::greater{}, &found_document::arrival);
  return all;
}

std::string who_edits(int db, const found_document& found) {
  char user[100] = "";
  return TestLock(db, found.address, 0, user, sizeof user, nullptr) ? user : "";
}

void tell_awaited(int db, const found_document& found) {
  const record_ptr document = read_of(db, found.at->table, found.address);
  const std::string why = std::string(found.at->called) + " " + text_in(document.get(), found.at->number) +
                          " has the same goods, and " + found.edited_by +
                          " is changing it.\rWhat they cost there follows from this document: file this one "
                          "when that is done.";
  show_alert(alert::plain, with_backslashes(why).c_str());
}

stored_columns::stored_columns(const record_buffer* r, const document_fields& at)
    : taken(r, at.taken), stock_postings(r, at.stock_posting) {
  if (at.table != T_INVOICE) return;
  shipped = {r, nv::text::shipped};
  ordered = {r, nv::text::ordered};
  kit_codes = {r, nv::text::kit_code};
  prices = {r, nv::text::unit_price};
}

later_document::later_document(const filing& of, const found_document& found,
                               const std::map<mlDMA, record_ptr>& items)
    : corrected(of),
      b(of.notes),
      at(*found.at),
      items_before(items),
      arrival(found.arrival),
      stored{
          .notes = b, .address = found.address, .old_record = read_of(b.database, at.table, found.address)},
      columns(stored.old_record.get(), at) {
  const record_buffer* const record = stored.old_record.get();
  stored.journal = read_of(b.database, T_TJ, occ_value(record, journal_links, 1));
  if (at.table == T_VB) bill.emplace(record);
  if (at.table == T_INVOICE)
    credited = read_of(b.database, T_INVOICE, occ_value(record, nv::value::credited, 1));
  if (!stands()) return;
  made_line = made_of_others();
  for (int line = 1; line <= occ_count_values(record, at.item); ++line) {
    if (!follows(line)) continue;
    lines.push_back(line);
    moved.insert(occ_value(record, at.item, line));
    for (const get::taken_goods& goods : get::removal_in(columns.taken[line])) moved.insert(goods.item);
  }
  // What comes in elsewhere is worth what it was: it moves again behind what has gone out.
  std::ranges::stable_partition(lines, [&](int line) { return quantity(line) < 0 || !goes_both_ways(line); });
  if (!made_line || lines.empty()) return;
  std::erase(lines, made_line);  // it moves again behind its parts, at what those cost then
  lines.push_back(made_line);
  moved.insert(occ_value(record, at.item, made_line));
}

static bool is_void(const record_buffer* journal) {
  return fixed_int(journal, tj::fixed::flags) & tj::flags::voided;
}

static bool is_period_over(const record_buffer* journal) {
  const std::uint16_t day = day_in(journal, tj::fixed::date);
  return day_of_correction(day) != day;
}

// What an entry takes back on a later day is that of its own amounts. Invoices that have billed a job for its
// goods change with it: none may be closed, or open on somebody's screen.
bool later_document::stands() const {
  if (!stored.journal || is_void(stored.journal.get())) return false;
  if (is_period_over(stored.journal.get())) return false;
  if (at.table != T_JN) return true;
  if (number_in(stored.old_record.get(), jn::text::reversing_date)) return false;
  return std::ranges::none_of(invoices_billing(stored.old_record.get()), [&](mlDMA invoice) {
    const record_ptr journal = journal_of(read_of(b.database, T_INVOICE, invoice).get());
    return TestLock(b.database, invoice, 0, nullptr, 0, nullptr) ||
           (journal && is_period_over(journal.get()));
  });
}

bool later_document::goes_at(std::uint32_t rules) const {
  return std::ranges::any_of(moved, [&](mlDMA item) {
    const record_ptr r = read_of(b.database, T_ITEM, item);
    return r && (costing | get::rules_of(r.get())) & rules;
  });
}

std::set<mlDMA> later_document::goods_that_stay(bool goes_back) const {
  std::set<mlDMA> goods;
  if (is_void(stored.journal.get())) return goods;
  for (int line = 1; line <= occ_count_values(stored.old_record.get(), at.item); ++line) {
    if (columns.taken[line].empty() || (goes_back && std::ranges::count(lines, line))) continue;
    goods.insert(occ_value(stored.old_record.get(), at.item, line));
    for (const get::taken_goods& of : get::removal_in(columns.taken[line])) goods.insert(of.item);
  }
  return goods;
}

// Which lines follow ----------------------------------------------------------------------------------------

// On an invoice that has sold them.
bool later_document::is_credited(int line) const {
  return at.table == T_INVOICE && quantity(line) > 0 &&
         occ_value(stored.old_record.get(), nv::value::credited, 1);
}

// What was sold before the corrected document has cost what it did, also when it comes back. But what was
// short then may have cost otherwise since, an average takes all in again, and at standard cost it comes at
// that.
bool later_document::credits_older_sale(int line) const {
  if (!is_credited(line) || costing & stock_rule::average_cost) return false;
  const mlDMA item = occ_value(stored.old_record.get(), at.item, line);
  if (!sells_at_own_cost(b, item) || arrival_of(credited_sale()) >= arrival_of(corrected.old_record.get()))
    return false;
  const int sold = occ_locate_value(credited_sale(), at.item, item);
  const get::removal goods = get::removal_in(text_in(credited_sale(), at.taken, sold));
  return std::ranges::none_of(goods,
                              [](auto& of) { return std::ranges::any_of(of.parts, get::is_shortage); });
}

bool tells_typed_worth(const record_buffer* entry, int line) {
  const std::string typed = text_in(entry, jn::text::lines_typed, line);
  return std::ranges::any_of(std::to_array({"UP", "DR", "CR"}),
                             [&](const char* label) { return tells_typed(typed, label); });
}

bool later_document::has_typed_worth(int line) const {
  const record_buffer* const r = stored.old_record.get();
  return at.table == T_INVOICE ? has_typed_cost(columns.kit_codes, columns.prices, line)
                               : tells_typed_worth(r, line);
}

// Somebody has typed what the goods are worth, or they came for nothing, as a kit that nobody had sold yet,
// or a memo credits older ones.
bool later_document::has_brought_at_own_worth(int line) const {
  if (quantity(line) < 0 || bill) return false;
  return has_typed_worth(line) || (at.table == T_JN ? !worth(line) : credits_older_sale(line));
}

// Of a sale: a job was charged with the goods.
bool later_document::is_billed(int line) const {
  return at.table == T_INVOICE && occ_value(stored.old_record.get(), nv::value::billed, line);
}

bool goes_both_ways(const record_buffer* entry, int line) {
  const mlDMA item = occ_value(entry, jn::value::item, line);
  const bool goes_out = number_in(entry, jn::text::quantity, line) < 0;
  for (int n = occ_count_values(entry, jn::value::item); n; --n)
    if (occ_value(entry, jn::value::item, n) == item &&
        (number_in(entry, jn::text::quantity, n) < 0) != goes_out)
      return true;
  return false;
}

bool later_document::goes_both_ways(int line) const {
  return at.table == T_JN && ::goes_both_ways(stored.old_record.get(), line);
}

bool only_carries(const record_buffer* entry, mlDMA item) {
  amount more = 0;
  for (int n = occ_count_values(entry, jn::value::item); n; --n) {
    if (occ_value(entry, jn::value::item, n) != item) continue;
    if (tells_typed_worth(entry, n)) return false;
    more += number_in(entry, jn::text::quantity, n);
  }
  return !more;
}

std::string place_of_carried(const std::string& place, const record_buffer* entry, int line,
                             const column& taken) {
  const mlDMA item = occ_value(entry, jn::value::item, line);
  const amount quantity = number_in(entry, jn::text::quantity, line);
  amount gone = 0, brought_above = 0;
  get::value worth = 0;
  for (int n = occ_count_values(entry, jn::value::item); n; --n) {
    if (occ_value(entry, jn::value::item, n) != item) continue;
    if (tells_typed_worth(entry, n)) return place;
    if (n < line) brought_above += std::max<amount>(number_in(entry, jn::text::quantity, n), 0);
    for (const get::taken_goods& goods : get::removal_in(taken[n]))
      for (const get::stock_entry& part : goods.parts) {
        if (goods.item != item) continue;
        gone += part.quantity;
        worth += get::value{part.cost} * part.quantity;
      }
  }
  const amount carried = std::clamp<amount>(gone - brought_above, 0, quantity);
  if (!carried) return place;
  const amount usual =
      fixed_int(read_of(entry->database, T_ITEM, item).get(), inventory::fixed::standard_cost);
  const get::value value =
      get::value{rounded_quotient(worth, gone)} * carried + get::value{usual} * (quantity - carried);
  return get::text_of_entry(get::entry_in(place), rounded_quotient(value, quantity));
}

// All that have moved one of the items, but for what a job was billed.
bool later_document::follows(int line) const {
  const mlDMA item = occ_value(stored.old_record.get(), at.item, line);
  const std::string taken = columns.taken[line];
  if (taken.empty() || !stock_posting(line) || is_billed(line)) return false;
  const get::removal goods = get::removal_in(taken);
  const bool moves_any = items_before.contains(item) ||
                         std::ranges::any_of(goods, [&](auto& of) { return items_before.contains(of.item); });
  return moves_any && (bill || other_posting(line) ||
                       (goes_both_ways(line) && only_carries(stored.old_record.get(), item)));
}

// What they have posted -------------------------------------------------------------------------------------

get::marks later_document::named_on(int line) const {
  const auto value = [&](int field) { return occ_value(stored.old_record.get(), field, line); };
  return {value(at.serial), value(at.lot), value(at.location)};
}

// By which the stock has changed.
static amount quantity_on(const record_buffer* r, const stored_columns& columns,
                          const std::optional<receipt>& bill, int line) {
  if (bill)
    return scaled_product(bill->quantity(line), pack_of(text_in(r, vb::text::came_as, line)), quantity_one);
  if (belongs_to(r, T_JN)) return number_in(r, jn::text::quantity, line);
  return -shipped_quantity(columns.shipped, columns.ordered, line);
}

amount later_document::quantity(int line) const {
  return quantity_on(stored.old_record.get(), columns, bill, line);
}

int later_document::stock_posting(int line) const {
  return static_cast<int>(columns.stock_postings.number(line));
}

amount later_document::worth(int line) const {
  return number_in(stored.journal.get(), tj::text::amount, stock_posting(line));
}

// An entry that only makes goods of others, such as bouquets of flowers, has no line without goods. The last
// that it has brought cost what the others did. Gives their line; 0: it does something else.
int later_document::made_of_others() const {
  if (at.table != T_JN) return 0;
  int made = 0, parts = 0;
  for (int line = 1; line <= columns.stock_postings.lines(); ++line) {
    const int posting = stock_posting(line);
    if (!posting) continue;
    if (!occ_value(stored.old_record.get(), at.item, line) || account(posting).job) return 0;
    (quantity(line) > 0 ? made : parts) = line;
  }
  return parts && made && !goes_both_ways(made) ? made : 0;
}

// An entry is balanced by its last line without goods. What is taken for a job stands behind all lines.
int later_document::other_posting(int line) const {
  const record_buffer* const r = stored.old_record.get();
  if (at.table == T_INVOICE) return posting_in(r, nv::text::cost_posting, line);
  if (made_line) return stock_posting(made_line);
  int last = 0;
  for (int n = columns.stock_postings.lines(); n; --n) {
    const int posting = stock_posting(n);
    if (posting && !occ_value(r, at.item, n)) return posting;
    last = std::max(last, posting);
  }
  const mlDMA job = account(stock_posting(line)).job;
  while (++last <= occ_count(stored.journal.get(), tj::text::amount))
    if (job && account(last).job == job) return last;
  return 0;
}

composite_account later_document::account(int posting) const {
  return posted_account(stored.journal.get(), posting);
}

void later_document::post(int posting, amount debit) {
  record_buffer* const journal = stored.journal.get();
  has_posted = true;
  put_number_in(journal, tj::text::amount, posting, number_in(journal, tj::text::amount, posting) + debit);
}

// Where an invoice was shared out among departments, the one that has sold the line bears what it costs. 0:
// there is none, or its account is on the line.
mlDMA later_document::department_of(int line) const {
  const record_buffer* const r = stored.old_record.get();
  const int sold = posting_in(r, nv::text::sales_posting, line);
  if (at.table != T_INVOICE || !sold || !departments_have_shares()) return 0;
  const mlDMA centre = account(sold).centres[0];
  const auto has_share = [&](int n) {
    return occ_value(stored.journal.get(), tj::value::centre_1, n) == centre;
  };
  auto n = static_cast<int>(
      std::max(number_in(r, nv::text::account_posting), number_in(r, nv::text::cash_posting)));
  const int last = occ_count(stored.journal.get(), tj::text::amount);
  while (++n <= last && !has_share(n)) continue;
  return n <= last ? centre : 0;
}

// `more` was posted for the line, and what stands in `entry` from `first` on.
void later_document::give_to_department(int line, amount more, std::size_t first) {
  const bool is_as_before = !more && first == entry.lines.size();
  const mlDMA centre = is_as_before ? 0 : department_of(line);
  if (!centre) return;
  std::vector<posting_line> changed_lines(entry.lines.begin() + static_cast<std::ptrdiff_t>(first),
                                          entry.lines.end());
  for (const auto& [posting, debit] :
       {std::pair(stock_posting(line), more), std::pair(other_posting(line), -more)}) {
    if (!posting) continue;
    const composite_account a = account(posting);
    changed_lines.push_back({debit, a.account, {a.centres[0]}});
  }
  centre_shares shares{entry};
  for (const posting_line& posted : changed_lines)
    if (!posted.part[0]) shares.give(posted.account, centre, posted.amount);
  shares.take_from_none();
}

// Unless an amount was typed for it.
void later_document::renew_job_bill(int line) {
  record_buffer* const r = stored.record.get();
  const std::string told = at.table == T_JN ? text_in(r, jn::text::job_margin, line) : "";
  if (follows_cost(told))
    put_number_in(r, jn::text::job_amount, line, bill_as_told(told, std::abs(worth(line))));
}

// A kit's components may lie in other accounts than it is posted to.
void later_document::put_taken(int line, const std::string& now) {
  if (now == text_in(stored.record.get(), at.taken, line)) return;
  const mlDMA item = occ_value(stored.record.get(), at.item, line);
  const composite_account stock = account(stock_posting(line));
  journal_entry former;
  post_components(stored, former, text_in(stored.record.get(), at.taken, line), item, stock);
  for (posting_line& posting : former.lines) posting.amount = -posting.amount;
  std::ranges::copy(former.lines, std::back_inserter(entry.lines));
  post_components(stored, entry, now, item, stock);
  occ_put_text2(stored.record.get(), at.taken, line, now.c_str());
}

// Back and again --------------------------------------------------------------------------------------------

// What a sale was short of cost what its screen had shown: as much as the line would have cost alone, before
// any of them took goods.
void later_document::note_shown_costs() {
  std::map<mlDMA, amount> left;
  const auto goes = [&](int line) { return at.table == T_INVOICE && quantity(line) < 0; };
  for (const int line : lines)
    for (const get::taken_goods& goods : get::removal_in(goes(line) ? columns.taken[line] : "")) {
      const auto [own, is_first] = left.try_emplace(goods.item, 0);
      if (is_first) own->second = on_hand(read_of(b.database, T_ITEM, goods.item).get());
      for (const get::stock_entry& part : goods.parts) own->second -= part.quantity;
    }
  const flag_scope only_asked(current_pws(), flag::cost_inquiry);
  const flag_scope oldest(current_pws(), flag::first_entry_cost);
  for (const int line : lines) {
    const auto own = left.find(occ_value(stored.old_record.get(), at.item, line));
    std::string nowhere;
    if (goes(line) && own != left.end() && own->second < 0)
      shown_costs[line] = move(line, 1, nullptr, nowhere);
  }
}

// A memo's goods that come back without their sale, or at standard cost, cost what they would if they were
// sold then. 0: what the item is said to cost.
amount later_document::cost_of_issue(int line) const {
  if (!is_credit_memo(stored.old_record.get())) return 0;
  const flag_scope only_asked(current_pws(), flag::cost_inquiry);
  const flag_scope oldest(current_pws(), flag::first_entry_cost);
  mlDMA item = occ_value(stored.old_record.get(), at.item, line);
  auto [serial, lot, location] = named_on(line);
  amount change = -quantity(line), price = columns.prices.number(line), unit_cost = 0;
  std::string then = get::text_of_corrected(arrival, line);  // not of what has come since
  invmod(costing, &item, &serial, &lot, &location, &change, nullptr, nullptr, &unit_cost, nullptr, &price, 0,
         &then);
  return unit_cost;
}

// `cents`: what the goods are worth; null: the stock tells that. Gives the unit cost.
amount later_document::move(int line, int direction, const amount* cents, std::string& taken) {
  const record_buffer* const r = stored.old_record.get();
  const set_of_then as_moved(occ_value(r, at.item, line), r, line);
  if (bill) {
    bill->move(b, line, direction, bill->prices.number(line), *cents, stored.address, taken,
               text_in(r, vb::text::came_as, line));
    return 0;
  }
  mlDMA item = occ_value(r, at.item, line);
  auto [serial, lot, location] = named_on(line);
  amount change = direction * quantity(line), posted = cents ? direction * *cents : 0, unit_cost = 0;
  const bool at_typed_cost = !cents && sells_at_typed_cost(line);
  const std::uint32_t rule = costing | stock_rule::whole_kit |
                             (at_typed_cost ? 0 : stock_rule::books_follow) |
                             (cents ? stock_rule::posted_value : 0);
  const bool is_kit = get::is_of_set(get::removal_in(columns.taken[line]), item);
  if (at_typed_cost)
    unit_cost = unit_cost_of(worth(line), quantity(line));
  else if (at.table == T_INVOICE && !cents && !is_kit)
    unit_cost = change < 0 ? shown_costs[line] : cost_of_issue(line);
  const flag_scope as_typed(current_pws(), flag::keep_caller_cost, at_typed_cost);
  invmod(rule, &item, &serial, &lot, &location, &change, nullptr, nullptr, &unit_cost,
         cents ? &posted : nullptr, nullptr, 0, &taken);
  return unit_cost;
}

// It was filed before, and has moved again. The one that is being corrected isn't written yet.
const record_buffer* later_document::credited_sale() const {
  const bool is_corrected = credited && head_of(credited.get())->address == corrected.address;
  return is_corrected ? corrected.record.get() : credited.get();
}

// All lines of the sale that had these goods share their cost.
amount later_document::worth_when_sold(int line) const {
  const record_buffer *const sale = credited_sale(), *const memo = stored.old_record.get();
  const record_ptr journal = read_of(b.database, T_TJ, occ_value(sale, journal_links, 1));
  const column shipped(sale, nv::text::shipped), ordered(sale, nv::text::ordered);
  const auto sells_them = [&](int sold) {
    return std::ranges::all_of(std::array{at.item, at.serial, at.lot}, [&](int value) {
      return occ_value(sale, value, sold) == occ_value(memo, value, line);
    });
  };
  amount cost = 0, count = 0;
  for (int sold = occ_count_values(sale, at.item); sold; --sold) {
    const int posting = posting_in(sale, at.stock_posting, sold);
    if (!posting || occ_value(sale, nv::value::billed, sold) || !sells_them(sold)) continue;
    cost += dearer_since(b.database, text_in(sale, at.taken, sold)) -
            number_in(journal.get(), tj::text::amount, posting);
    count += shipped_quantity(shipped, ordered, sold);
  }
  if (!count) return worth(line);
  cost += rest_settled_for(sale, at.settled, occ_value(memo, at.item, line), count);
  return rounded_product(cost, quantity(line), count);
}

// What was typed for a sale stays, and at average cost the goods that are left bear the rest.
bool later_document::sells_at_typed_cost(int line) const {
  return at.table == T_INVOICE && quantity(line) < 0 && has_typed_worth(line);
}

// What the document itself says that the goods are worth. None: the stock tells that.
std::optional<amount> later_document::named_worth(int line) {
  if (bill || has_brought_at_own_worth(line) || line == made_line) return worth(line);
  if (is_credited(line) && sells_at_own_cost(b, occ_value(stored.old_record.get(), at.item, line)))
    return worth_when_sold(line);
  if (at.table != T_JN || quantity(line) < 0) return {};
  return worth_brought(line);
}

// As many as the entry takes out on other lines only go elsewhere, and are worth what they were. Others cost
// what is usual.
amount later_document::worth_brought(int line) {
  const record_buffer* const r = stored.old_record.get();
  parted gone{0, 0};
  amount brought_above = 0;
  for (int n = 1; n <= occ_count_values(r, at.item); ++n) {
    if (occ_value(r, at.item, n) != occ_value(r, at.item, line)) continue;
    if (quantity(n) < 0) {
      gone.sum -= worth(n);
      gone.whole -= quantity(n);
    } else if (n < line) {
      brought_above += quantity(n);
    }
  }
  const amount carried = std::clamp<amount>(gone.whole - brought_above, 0, quantity(line)),
               found = quantity(line) - carried;
  amount value = found ? rounded_product(usual_worth(line), found, quantity(line)) : 0;
  if (carried) {
    gone.next(brought_above);
    value += gone.next(carried);
  }
  return value;
}

amount later_document::usual_worth(int line) {
  std::set<mlDMA> pieces;
  add_pieces(b.database, occ_value(stored.old_record.get(), at.item, line), pieces);
  const costs_of_then as_then(stored, pieces);
  const flag_scope only_asked(current_pws(), flag::cost_inquiry);
  std::string nowhere;
  const amount unit_cost = move(line, 1, nullptr, nowhere);
  return unit_cost ? scaled_product(quantity(line), unit_cost, units_in_cent) : worth(line);
}

// Of a credited kit, each at what it had cost. "": it is none.
std::string later_document::components_that_return(int line) const {
  if (!is_credited(line)) return "";
  const record_buffer* const sale = credited_sale();
  const int sold = occ_locate_value(sale, at.item, occ_value(stored.old_record.get(), at.item, line));
  return goods_of_sold(sale, sold, get::entry_in(place_in_stock(arrival, line)));
}

std::string later_document::goods_for(int line) const {
  const std::string components = components_that_return(line);
  if (!components.empty()) return components;
  if (quantity(line) < 0) return get::text_of_corrected(arrival, line);
  const std::string place = place_in_stock(arrival, line);
  const record_buffer* const r = stored.record.get();
  return at.table == T_JN ? place_of_carried(place, r, line, {r, at.taken}) : place;
}

void say_cost(int db, mlDMA address, amount cost) {
  record_ptr item = lock_of(db, T_ITEM, address);
  if (!item || fixed_int(item.get(), inventory::fixed::standard_cost) == cost) return;
  put_fixed_int(item.get(), inventory::fixed::standard_cost, cost);
  rcwrtd(db, item);
}

costs_of_then::costs_of_then(const filing& stored, const std::set<mlDMA>& items) : db(stored.notes.database) {
  const amount arrival = stored.refiling() ? arrival_of(stored.old_record.get()) : 0;
  if (!arrival) return;
  for (const mlDMA address : items) {
    const record_ptr item = read_of(db, T_ITEM, address);
    today[address] = fixed_int(item.get(), inventory::fixed::standard_cost);
    say_cost(db, address, cost_at(item.get(), arrival - 1));
  }
}

costs_of_then::~costs_of_then() {
  for (const auto& [address, cost] : today) say_cost(db, address, cost);
}

static set_of_then::parts parts_of(const record_buffer* set) {
  set_of_then::parts all;
  for (int n = 1; const mlDMA part = occ_value(set, inventory::value::components, n); ++n)
    all.emplace_back(part, number_in(set, inventory::text::component_quantity, n));
  return all;
}

static void put_parts(int db, mlDMA set, const set_of_then::parts& all) {
  record_ptr r = lock_of(db, T_ITEM, set);
  if (!r) return;
  occ_put_value(r.get(), inventory::value::components, 0, 0);
  occ_put_text(r.get(), inventory::text::component_quantity, 0, "");
  for (int n = 1; const auto& [part, count] : all) {
    occ_put_value(r.get(), inventory::value::components, n, part);
    put_number_in(r.get(), inventory::text::component_quantity, n++, count);
  }
  rcwrtd(db, r);
}

// Services among them have moved no stock, and are as they are today.
set_of_then::set_of_then(mlDMA of, const record_buffer* document, int line)
    : db(document ? document->database : 0), set(of) {
  const document_fields* const at = set ? fields_of(document) : nullptr;
  if (!at) return;
  if (occ_value(document, at->item, line) != set) line = occ_locate_value(document, at->item, set);
  const get::removal moved = get::removal_in(line ? text_in(document, at->taken, line) : "");
  if (moved.empty() || std::ranges::count(moved, set, &get::taken_goods::item)) return;
  const auto bill = at->table == T_VB ? std::optional<receipt>(document) : std::nullopt;
  const amount sets = -quantity_on(document, {document, *at}, bill, line);
  std::map<mlDMA, amount> then, now;
  for (const get::taken_goods& goods : moved)
    for (const get::stock_entry& part : goods.parts) then[goods.item] += part.quantity;
  count_pieces(db, set, sets, now);
  if (!sets || then == now) return;
  for (auto& [item, quantity] : then) quantity = scaled_product(quantity, quantity_one, sets);
  today = parts_of(read_of(db, T_ITEM, set).get());
  parts all(then.begin(), then.end());
  std::ranges::copy_if(today, std::back_inserter(all), [&](const auto& part) {
    std::set<mlDMA> pieces;
    add_pieces(db, part.first, pieces);
    return pieces.empty();
  });
  put_parts(db, set, all);
}

set_of_then::~set_of_then() {
  if (!today.empty()) put_parts(db, set, today);
}

bool later_document::leaves_average() const {
  return !bill &&
         std::ranges::none_of(lines, [&](int line) { return quantity(line) > 0 || has_typed_worth(line); });
}

// The stock is worth whole cents: its average may be a little off.
bool later_document::costs_what_it_did() {
  const flag_scope only_asked(current_pws(), flag::cost_inquiry);
  return leaves_average() && std::ranges::all_of(lines, [&](int line) {
           std::string taken = get::text_of_corrected(arrival, line);
           const amount unit_cost = move(line, 1, nullptr, taken);
           return std::abs(scaled_product(quantity(line), unit_cost, units_in_cent) - worth(line)) <= 1;
         });
}

// What the document has settled for its goods stands in its journal record all the while.
void later_document::take_back() {
  take_back_settled(b.database, stored.old_record.get(), at.settled, moved);
  for (const int line : lines) {
    std::string taken = columns.taken[line];
    const amount cents = worth(line);
    move(line, -1, &cents, taken);
  }
}

bool later_document::move_again() {
  stored.journal = lock_of(b.database, T_TJ, occ_value(stored.old_record.get(), journal_links, 1));
  stored.record = lock_of(b.database, at.table, stored.address);
  if (!stored.journal || !stored.record) return false;
  note_shown_costs();
  std::map<mlDMA, amount> told;  // what items cost before a bill says it again, for its lines below
  for (const int line : lines) {
    const get::moved_then behind_those_above(arrival, line);
    const mlDMA item = occ_value(stored.record.get(), at.item, line);
    const amount before = worth(line);
    if (bill)
      told.try_emplace(item,
                       fixed_int(read_of(b.database, T_ITEM, item).get(), inventory::fixed::standard_cost));
    const std::optional<amount> named = named_worth(line);
    std::string taken = goods_for(line);
    const amount unit_cost = move(line, 1, named ? &*named : nullptr, taken);
    amount more = named.value_or(scaled_product(quantity(line), unit_cost, units_in_cent)) - before;
    const bool keeps_worth = quantity(line) < 0 && has_typed_worth(line);  // whatever the goods have cost
    if (keeps_worth) more = 0;
    // An entry's value may be another than that of its goods. So may a set's: a service in it has a cost, but
    // was never in the stock.
    const bool is_set = at.table == T_INVOICE && get::is_of_set(get::removal_in(taken), item);
    if (keeps_worth || is_set || (at.table == T_JN && quantity(line) < 0))
      beside_costs.sell_at(taken, -before - more);
    if (at.table == T_JN && quantity(line) > 0) costs[item] = unit_cost;
    if (more) {
      post(stock_posting(line), more);
      if (const int other = other_posting(line)) post(other, -more);
      renew_job_bill(line);
    }
    const std::size_t first = entry.lines.size();
    put_taken(line, taken);
    give_to_department(line, more, first);
  }
  for (const auto& [item, cost] : told) say_cost(b.database, item, cost);
  beside_costs.lose(b);
  return write();
}

// Mostly nothing has become of it, and whoever has it on the screen isn't disturbed.
bool later_document::write() {
  record_buffer* const journal = stored.journal.get();
  entry.usual =
      usual_parts(at.centres ? centres_in(stored.record.get(), at.centres) : composite_account{}, journal);
  settle_stored(b, stored.record.get(), at.settled, day_in(journal, tj::fixed::date), moved, entry);
  const bool is_as_before = !has_posted && entry.lines.empty();
  if (is_as_before && !rccmp(stored.record.get(), stored.old_record.get())) return true;
  int posting = occ_count(journal, tj::text::amount);
  for (const posting_line& line : entry.lines) {
    const composite_account a = account_of(line);
    put_number_in(journal, tj::text::amount, ++posting, line.amount);
    put_line_account_in(journal, tj::value::account, posting, a);
  }
  return tj_write(b.database, journal) && rcwrtd(b.database, stored.record) &&
         (at.table != T_JN ||
          renew_billed_costs(b.database, read_of(b.database, T_JN, stored.address).get()));
}

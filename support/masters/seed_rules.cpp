#include "seed_rules.h"

#include <cmath>
#include <limits>
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "get/common.h"
#include "grkit/lot_costs.h"
#include "grkit/packages.h"
#include "grkit/units.h"
#include "links.h"
#include "rules.h"
#include "seedstock/allocation_use.h"
#include "seedstock/open_lines.h"
#include "seedstock/order_links.h"
#include "seedstock/recosting.h"
#include "tables/gl.h"
#include "tables/lot.h"
#include "tables/sales_contract.h"
#include "tables/seed_customer.h"
#include "tables/seed_invoice.h"
#include "tables/variety.h"
#include "textops/textops.h"

namespace {

// Texts in the one form in which they are compared.
template <class Form>
void put_into_form(record_buffer* r, int field, Form form) {
  for (int n = occ_count(r, field); n > 0; --n) {
    const std::string text = text_in(r, field, n), stored = form(text);
    if (stored != text) occ_put_text2(r, field, n, stored.c_str());
  }
}

// What the record has from times when any word would do, it may keep.
bool is_unit(const record_buffer* stored, const record_buffer* now, int field, int line = 1) {
  const std::string unit = text_in(now, field, line);
  return unit.empty() || names_unit(unit) || std::ranges::count(lines_of(stored, field), unit);
}

bool differs(const record_buffer* stored, const record_buffer* now, int text) {
  return text_in(stored, text) != text_in(now, text);
}

// Of the lines of a test, the first that can't be. Parts of 100 %, as records keep them: each is rounded.
int impossible_test(const record_buffer* r, std::initializer_list<int> parts) {
  const amount most = quantity_one + std::ssize(parts) / 2;
  int lines = 0;
  for (const int part : parts) lines = std::max(lines, occ_count(r, part));
  for (int n = 1; n <= lines; ++n) {
    amount sum = 0;
    for (const int part : parts) sum += number_in(r, part, n);
    if (sum > most) return n;
  }
  return 0;
}

int unknown_date(const record_buffer* r, int field) {
  for (int n = occ_count(r, field); n > 0; --n)
    if (const std::string date = text_in(r, field, n); !date.empty() && !date_text_to_day(date.c_str())) return n;
  return 0;
}

}

// Customers -------------------------------------------------------------------------------------------------

// What he has taken stays with its variety, on whichever line that stands now, and is told in the line's
// unit.
static void keep_what_was_taken(int db, record_buffer* r, int field) {
  using columns = seed_customer::text;
  constexpr int varieties = seed_customer::value::rule_item;
  const record_ptr before(address_on_file(r) ? rcred(db, address_on_file(r)) : nullptr);
  const auto unit = [](const record_buffer* of, int line) {
    const std::string named = text_in(of, columns::rule_unit, line);
    return named.empty() ? std::string("L") : named;
  };
  card_lines taken;
  for (int n = 1; n <= occ_count_values(r, varieties); ++n) {
    const mlDMA variety = occ_value(r, varieties, n);
    const int was = variety ? occ_locate_value(before.get(), varieties, variety) : 0;
    taken.emplace_back(was && occ_locate_value(r, varieties, variety) == n ? text_in(before.get(), field, was)
                                                                           : "");
    if (taken.back().empty() || unit(before.get(), was) == unit(r, n)) continue;
    double quantity = static_cast<double>(text_to_int64(taken.back().c_str())) / quantity_one;
    if (to_uomf(&quantity, {unit(before.get(), was)}, {unit(r, n)}, seed_goods(variety, db)))
      taken.back() = std::to_string(std::llround(quantity * quantity_one));
  }
  while (!taken.empty() && taken.back().empty()) taken.pop_back();
  if (taken != lines_of(r, field)) put_lines(r, field, taken);
}

// The status stands in the record twice: as bits, and as codes for those who ask for these.
card_result settle_seed_customer(int db, const record_buffer* stored, record_buffer* name, record_buffer* r) {
  using columns = seed_customer::text;
  const int rules = std::max({occ_count(r, columns::rule_price), occ_count(r, columns::allocated),
                              occ_count(r, columns::rule_price_code), occ_count(r, columns::authorised)});
  const record_ptr before(address_on_file(r) ? rcred(db, address_on_file(r)) : nullptr);
  for (int n = 1; n <= rules; ++n) {
    if (!occ_value(r, seed_customer::value::rule_item, n))
      return refusal("Which variety is this line for?", "ITEM", n);
    if (!is_unit(before.get(), r, columns::rule_unit, n))
      return refusal("There is no such unit.", "RULEUNIT", n);
  }
  for (int n = std::max(occ_count(r, columns::trait), occ_count(r, columns::agreement)); n > 0; --n)
    if (text_in(r, columns::trait, n).empty()) return refusal("Which trait is this agreement for?", "TRAIT", n);
  for (const int field : {columns::allocation_used, columns::allocation_used_next})
    keep_what_was_taken(db, r, field);
  count_new_varieties(r, before.get(), address_on_file(name), db);
  char codes[64];
  flags_to_text(static_cast<std::uint32_t>(fixed_int(r, seed_customer::fixed::status)), codes);
  occ_put_text2(r, columns::status_codes, 1, codes);
  return settle_any_customer(db, stored, name, r);
}

// Varieties -------------------------------------------------------------------------------------------------

static void put_class(record_buffer* r, const char* code, bool on) {
  char classes[200];
  text_copy_max(classes, occ_text(r, variety::text::classes, 1), sizeof classes - 1);
  if (on)
    list_add_item(classes, sizeof classes - 1, code);
  else
    list_remove_items(classes, code);
  occ_put_text2(r, variety::text::classes, 1, classes);
}

static bool has_class(const record_buffer* r, const char* code) {
  return list_shares_item(occ_text(r, variety::text::classes, 1), code);
}

// What is never in stock has no place among the accounts that tell what stock is worth.
static card_result check_accounts(int db, const record_buffer* r) {
  if (!has_class(r, "NDP")) return {};
  using own = variety::accounts;
  for (const auto& [part, label] :
       {std::pair{own::inventory, "STOCKACCT"}, {own::cost, "COSTACCT"}, {own::sales, "SALES"}}) {
    const record_ptr account(rcred(db, occ_value(r, variety::value::accounts, part)));
    if (fixed_int(account.get(), gl::fixed::flags) & gl::flags::inventory)
      return refusal(stock_account_without_stock, label);
  }
  return {};
}

// Substitutes are known by their class, and varieties of which a customer may only buy so much.
static card_result settle_classes(const record_buffer* stored, record_buffer* r) {
  using columns = variety::text;
  if (occ_value(r, variety::value::master, 1))
    put_class(r, "ALI", true);
  else if (occ_value(stored, variety::value::master, 1))
    put_class(r, "ALI", false);
  else if (has_class(r, "ALI"))
    return refusal("Substitute varieties require a master variety", "MASTER");
  if (num_text_to_double(occ_text(r, columns::allocation, 1)) > 0) put_class(r, "ALC", true);
  if (text_in(r, columns::unit).empty()) occ_put_text2(r, columns::unit, 1, has_class(r, "NSD") ? "E" : "L");
  return {};
}

// The agreements of a trait are typed in one line. A fee of 1,250.00 would end at its comma.
static card_result check_fees(const record_buffer* stored, const record_buffer* r) {
  const card_lines before = lines_of(stored, variety::text::agreements),
                   now = lines_of(r, variety::text::agreements);
  for (int n = 1; n <= std::ssize(now); ++n) {
    const std::string& line = now[n - 1];
    const auto is_amount = [](const std::string& fee) { return text_is_number(fee.c_str()); };
    if (!line.empty() && !std::ranges::count(before, line) &&
        !std::ranges::all_of(get::split(get::behind(line, '\xFE'), '\xFD'), is_amount))
      return refusal("Each agreement needs its fee, without a comma inside: PLAINS=1250.00, VALLEY=35.00",
                     "AGREEMENT", n);
  }
  return {};
}

// Cents may be left when the last of a lot has gone. They are in the books, so the lot stays until they
// aren't.
static bool is_worth_something(const record_buffer* r) {
  for (int n = occ_count(r, lot::text::worth); n > 0; --n)
    if (number_in(r, lot::text::worth, n)) return true;
  return number_in(r, lot::text::corrected) != 0;
}

// Also where some lots have as much as others lack.
static bool is_in_stock(int db, const record_buffer* variety) {
  if (number_in(variety, variety::text::loose_stock) || number_in(variety, variety::text::loose_worth))
    return true;
  for (int n = occ_count_values(variety, variety::value::lots); n > 0; --n) {
    const record_ptr lot(rcred(db, occ_value(variety, variety::value::lots, n)));
    if (fixed_int(lot.get(), lot::fixed::stock) || is_worth_something(lot.get())) return true;
  }
  return false;
}

// Also when nothing of it is left by now. A count that agreed with the books has moved nothing.
static bool has_moved(int db, mlDMA stock) {
  return std::ranges::any_of(lines_of_lot(db, stock),
                             [](const lot_line& l) { return l.quantity || l.worth; });
}

static bool was_moved(int db, const record_buffer* variety) {
  std::vector<mlDMA> all{head_of(variety)->address};
  for (int n = occ_count_values(variety, variety::value::lots); n > 0; --n)
    all.push_back(occ_value(variety, variety::value::lots, n));
  return std::ranges::any_of(all, [db](mlDMA stock) { return has_moved(db, stock); });
}

// Nothing would move any more what lies there, and the books would keep its worth for good. Nor would
// documents that are corrected or voided move what they did.
static card_result keep_in_stock(int db, const record_buffer* stored, const record_buffer* r) {
  constexpr char without_stock[] = "NDP,OSM";
  if (!stored || !has_class(r, without_stock) || has_class(stored, without_stock)) return {};
  if (is_in_stock(db, r)) return refusal("It has stock. Without any it may have this class.", "CLASSES");
  if (was_moved(db, stored))
    return refusal("Documents have moved it. Once they are voided it may have this class.", "CLASSES");
  return {};
}

// Documents keep what they have moved in the unit of the lot, or of the variety where there is none, also
// when nothing of it is left by now.
static card_result refuse_unit_of_documents(int db, const record_buffer* stored) {
  return has_moved(db, head_of(stored)->address) ? refusal(
                                                       "Its unit can't change: documents have moved "
                                                       "it.\rVoid these first. Afterwards they can be "
                                                       "taken up again.",
                                                       "UNIT")
                                                 : card_result{};
}

card_result settle_variety(int db, const record_buffer* stored, record_buffer* r, record_buffer*) {
  using columns = variety::text;
  if (text_in(r, columns::variety_name).empty()) return refusal("Please enter the name.", "NAME");
  if (const card_result classes = settle_classes(stored, r); !classes.why.empty()) return classes;
  if (const card_result classes = keep_in_stock(db, stored, r); !classes.why.empty()) return classes;
  if (const card_result accounts = check_accounts(db, r); !accounts.why.empty()) return accounts;
  if (const card_result fees = check_fees(stored, r); !fees.why.empty()) return fees;
  if (!text_in(r, columns::price_percentage).empty())
    return refusal("Can't use a percentage on the first line", "PRICEOFF");
  for (const int package : {columns::package, columns::second_package, columns::price_package})
    put_into_form(r, package, norm_package);
  put_into_form(r, columns::seed_count, seedcount_store);
  if (!is_unit(stored, r, columns::unit)) return refusal("There is no such unit.", "UNIT");
  const bool has_other_unit = stored && variety_unit(stored) != variety_unit(r);  // its lots have their own
  if (const card_result moved = has_other_unit ? refuse_unit_of_documents(db, stored) : card_result{};
      !moved.why.empty())
    return moved;

  const record_ptr master(rcred(db, occ_value(r, variety::value::master, 1)));
  if (!master) return {};
  if (fixed_int(r, variety::fixed::stock) || occ_value(r, variety::value::lots, 1))
    return refusal("A substitute has no lots of its own.", "MASTER");
  if (occ_value(r, variety::value::substitutes, 1)) return refusal("It has substitutes itself.", "MASTER");
  if (occ_value(master.get(), variety::value::master, 1) || head_of(master.get())->address == address_on_file(r))
    return refusal("This is a substitute itself.", "MASTER");
  return {};
}

const char* variety_in_use(const record_buffer* r, const record_buffer*) {
  return fixed_int(r, variety::fixed::stock)           ? "it has stock on hand"
         : occ_value(r, variety::value::lots, 1)        ? "it has lots"
         : occ_value(r, variety::value::substitutes, 1) ? "it has substitutes"
         : occ_value(r, variety::value::orders, 1)      ? "it is on order"
                                                        : nullptr;
}

static bool list_substitute(int db, mlDMA master, mlDMA substitute, bool is_one) {
  constexpr int list = variety::value::substitutes;
  if (!master) return true;
  record_ptr r(rcredl(db, master));
  if (!r) return false;
  const int at = occ_locate_value(r.get(), list, substitute);
  if (at && !is_one) occ_delete_value(r.get(), list, at);
  if (!at && is_one) occ_insert_value(r.get(), list, 1, substitute);
  return rcwrtd(db, r) != 0;
}

// An empty lot has only its last cost, maybe for a bag: another one costs as much for a pound.
static bool keep_last_cost(const lot_costs& before, record_buffer* lot) {
  lot_costs now(lot);
  if (!before.known || !now.known || now.per_unit == before.per_unit) return false;
  now.per_unit = before.per_unit;
  now.put_into(lot);
  return true;
}

// The lot with the package that it had while its variety or parent was like `former`.
static record_ptr with_former_package(const record_buffer* r, const record_buffer* former, bool is_parent) {
  record_ptr lot(rcalc(r->database, head_of(r)->file));
  rccpy(r, lot.get());
  const seed_goods goods(r);
  const auto has_own = [&](int field) {
    return !(is_parent ? text_in(r, field) : goods.text(field)).empty();
  };
  if (has_own(lot::text::second_package) || has_own(lot::text::package)) return lot;
  const int first = is_parent ? lot::text::second_package : variety::text::package,
            second = is_parent ? lot::text::package : variety::text::second_package;
  const std::string package = text_in(former, first);
  occ_put_text2(lot.get(), lot::text::second_package, 1,
                (package.empty() ? text_in(former, second) : package).c_str());
  return lot;
}

// A variety's stock is told in its own unit, and package, seed count and the like may be those of the variety
// or of a parent lot. When these change, its lots count as something else there. `former`: that variety or
// parent, as it was.
static bool settle_lots(int db, mlDMA variety, const record_buffer* former, mlDMA parent = 0) {
  const company_index by_variety(db, T_LOT, lot::table, lot::index::variety);
  std::vector<mlDMA> concerned, empty;
  index_cursor lots(db, by_variety.handle);
  for (mlDMA at = lots.is(variety).first(); at; at = lots.next()) {
    const record_ptr lot(rcred(db, at));
    const bool is_concerned = !parent || occ_value(lot.get(), lot::value::parent, 1) == parent;
    const bool has_stock = fixed_int(lot.get(), lot::fixed::stock);
    if (is_concerned && (has_stock || !text_in(lot.get(), lot::text::cost_unit).empty()))
      (has_stock ? concerned : empty).push_back(at);
  }
  const quiet_units quiet;
  return std::ranges::all_of(concerned, [&](mlDMA lot) { return settle_lot(db, lot); }) &&
         std::ranges::all_of(empty, [&](mlDMA at) {
           const record_ptr lot(rcredl(db, at));
           const record_ptr before = lot ? with_former_package(lot.get(), former, parent) : nullptr;
           return lot && (!keep_last_cost(lot_costs(before.get()), lot.get()) || rcwrt(db, lot.get()));
         });
}

static bool differs_in(const record_buffer* stored, const record_buffer* now, std::initializer_list<int> texts) {
  return stored && now && std::ranges::any_of(texts, [&](int text) { return differs(stored, now, text); });
}

bool follow_variety(int db, const record_buffer* stored, mlDMA address) {
  using columns = variety::text;
  const record_ptr r(rcred(db, address));
  const mlDMA former = occ_value(stored, variety::value::master, 1),
              now = occ_value(r.get(), variety::value::master, 1);
  if (differs_in(stored, r.get(),
                 {columns::unit, columns::package, columns::second_package, columns::seed_count,
                  columns::seeding_rate, columns::bushel_weight}) &&
      !settle_lots(db, address, stored))
    return false;
  const mlDMA self = address ? address : head_of(stored)->address;
  if (former != now && (!list_substitute(db, former, self, false) || !list_substitute(db, now, self, true)))
    return false;
  const bool moves =
      former != now || (stored && r && has_class(stored, "NDP,OSM") != has_class(r.get(), "NDP,OSM"));
  return !moves || !stored || !address || relist_documents_of(db, self, former ? former : self);
}

// Lots ------------------------------------------------------------------------------------------------------

// A lot in packages is counted in its further one, while it has that: 640 bags would be half the seed, or
// twice.
static card_result keep_count(const record_buffer* stored, const record_buffer* r) {
  const std::string counted_in = own_package(stored);
  if (!counts_packages(lot_unit(r)) || !differs(stored, r, lot::text::second_package) ||
      same_package(own_package(r), counted_in))
    return {};
  return refusal(
      "Its stock is counted in " + counted_in + ". Another package here would make it more or less seed.",
      "PACKAGE2");
}

// What a lot is worth stands in the books. So its cost is typed only before there is stock; and where
// something else changes what its cost is for, its unit, the seed count or the package, the cost follows.
static card_result keep_worth(const record_buffer* stored, record_buffer* r) {
  using columns = lot::text;
  if (const card_result count = keep_count(stored, r); !count.why.empty()) return count;
  if (differs(stored, r, columns::unit_cost))
    return refusal("While it has stock on hand its cost is that of its documents.", "COST");
  const lot_costs before(stored);
  lot_costs now(r);
  if (!before.known || !now.known) return refusal("Without its seed count its cost can't be told.", "SEEDS");
  if (now.per_unit == before.per_unit) return {};
  now.worth = before.worth;
  now.per_unit = before.per_unit;
  now.put_into(r);
  return {};
}

static card_result keep_unit(int db, const record_buffer* stored, const record_buffer* r) {
  return stored && differs(stored, r, lot::text::unit) ? refuse_unit_of_documents(db, stored) : card_result{};
}

// Whoever has ordered it would get another seed, and a document that is voided would bring back another one
// than it has taken.
static card_result keep_variety(int db, const record_buffer* stored, const record_buffer* r) {
  const bool moves = stored && occ_value(stored, lot::value::variety, 1) != occ_value(r, lot::value::variety, 1);
  if (moves && fixed_int(stored, lot::fixed::stock))
    return refusal("It stays with its variety while it has stock on hand.", "VARIETY");
  if (moves && is_on_order(stored))
    return refusal("It stays with its variety while it is on order.", "VARIETY");
  if (moves && has_moved(db, head_of(stored)->address))
    return refusal("It stays with its variety: there are documents that have moved it.", "VARIETY");
  return {};
}

static amount usual_cost(const record_buffer* variety) {
  const amount standard = number_in(variety, variety::text::standard_cost);
  return standard ? standard : number_in(variety, variety::text::unit_cost);
}

// Until a document tells better.
static void take_usual_cost(record_buffer* lot, const record_buffer* variety) {
  const amount usual = usual_cost(variety);
  if (usual && lot_unit(lot) == variety_unit(variety)) put_number_in(lot, lot::text::unit_cost, 1, usual);
}

// What the lot has from a wrong variety goes with that.
static void drop_unit_and_cost_of(const record_buffer* variety, record_buffer* lot) {
  using columns = lot::text;
  if (!variety || lot_unit(lot) != variety_unit(variety)) return;
  occ_put_text2(lot, columns::unit, 1, "");
  if (number_in(lot, columns::unit_cost) == usual_cost(variety))
    occ_put_text2(lot, columns::unit_cost, 1, "");
}

static card_result check_tests(const record_buffer* r) {
  using columns = lot::text;
  if (const int n = impossible_test(r, {columns::germination, columns::hard_seed}))
    return refusal("No more than 100 % can germinate.", "GERM", n);
  if (const int n = impossible_test(r, {columns::purity, columns::weed_seed, columns::other_crop, columns::inert}))
    return refusal("These parts come to more than 100 %.", "PURE", n);
  for (const auto& [field, label] : {std::pair{columns::germination_date, "GDATE"}, {columns::purity_date, "PDATE"}})
    if (const int n = unknown_date(r, field)) return refusal("This is no date.", label, n);
  return {};
}

// Where none is marked, the test on top counts, and that is the newest. Whoever types a new one below those
// that are there, or puts its date right, means that, too. One without a date goes with the one above it.
static void put_newest_test_on_top(const record_buffer* stored, record_buffer* r,
                                   std::string_view date_label) {
  const std::vector<master_field>& fields = master_kind_of(T_LOT)->fields;
  const master_field& date = *std::ranges::find(fields, date_label, &master_field::label);
  const card_lines dates = lines_of(r, date.field);
  if (dates == lines_of(stored, date.field)) return;

  std::vector<std::pair<int, std::size_t>> order;  // day and line
  int day = std::numeric_limits<int>::max();
  for (std::size_t n = 0; n < dates.size(); ++n) {
    if (!dates[n].empty()) day = date_text_to_day(dates[n].c_str());
    order.emplace_back(day, n);
  }
  std::ranges::stable_sort(order, std::greater(), &std::pair<int, std::size_t>::first);
  for (const master_field& f : fields) {
    if (f.list != date.list) continue;
    card_lines texts = lines_of(r, f.field);
    texts.resize(std::max(texts.size(), order.size()));
    card_lines sorted = texts;
    for (std::size_t n = 0; n < order.size(); ++n) sorted[n] = texts[order[n].second];
    put_lines(r, f.field, sorted);
  }
}

card_result settle_lot_card(int db, const record_buffer* stored, record_buffer* r, record_buffer*) {
  using columns = lot::text;
  const record_ptr variety(rcred(db, occ_value(r, lot::value::variety, 1)));
  if (!variety) return refusal("Which variety is it a lot of?", "VARIETY");
  if (const mlDMA master = occ_value(variety.get(), variety::value::master, 1))
    return refusal("That is a substitute. Its lots are those of " + number_of(db, T_ITEM, master) + ".", "VARIETY");
  if (const card_result moved = keep_variety(db, stored, r); !moved.why.empty()) return moved;
  const mlDMA former = occ_value(stored, lot::value::variety, 1);
  const bool is_new_there = former != head_of(variety.get())->address;
  if (is_new_there) drop_unit_and_cost_of(record_ptr(rcred(db, former)).get(), r);
  if (text_in(r, columns::unit).empty())
    occ_put_text2(r, columns::unit, 1, variety_unit(variety.get()).c_str());
  if (is_new_there && text_in(r, columns::unit_cost).empty()) take_usual_cost(r, variety.get());
  const bool has_stock = stored && fixed_int(stored, lot::fixed::stock);
  if (const card_result unit = keep_unit(db, stored, r); !unit.why.empty()) return unit;
  if (leads_to_itself(db, r, {lot::value::parent})) return refusal("A lot can't come from itself.", "PARENT");

  for (const int package : {columns::package, columns::second_package, columns::price_package})
    put_into_form(r, package, norm_package);
  put_into_form(r, columns::seed_count, seedcount_store);
  if (!is_unit(stored, r, columns::unit)) return refusal("There is no such unit.", "UNIT");
  if (const card_result tests = check_tests(r); !tests.why.empty()) return tests;
  for (const char* date : {"GDATE", "PDATE"}) put_newest_test_on_top(stored, r, date);
  if (has_stock) return keep_worth(stored, r);
  const bool is_told = !stored || differs(stored, r, columns::unit_cost) ||
                       differs(stored, r, columns::cost_unit) || differs(stored, r, columns::unit);
  const quiet_units quiet;
  if (!is_told) keep_last_cost(lot_costs(stored), r);
  return {};
}

const char* lot_in_use(const record_buffer* r, const record_buffer*) {
  return fixed_int(r, lot::fixed::stock) ? "it has stock on hand"
         : is_worth_something(r)         ? "the books still have it at some worth"
         : occ_value(r, lot::value::orders, 1) ? "it is on order"
                                               : nullptr;
}

bool follow_lot(int db, const record_buffer* stored, mlDMA address) {
  const mlDMA former = occ_value(stored, lot::value::variety, 1);
  if (address) {
    using columns = lot::text;
    const record_ptr now(rcred(db, address));
    const bool others_follow =
        differs_in(stored, now.get(),
                   {columns::package, columns::second_package, columns::seed_count, columns::seeding_rate,
                    columns::bushel_weight});
    return settle_lot(db, address, former) &&
           (!others_follow || settle_lots(db, occ_value(now.get(), lot::value::variety, 1), stored, address));
  }
  record_ptr variety(rcredl(db, former));
  if (!variety) return false;
  if (const int listed = occ_locate_value(variety.get(), variety::value::lots, head_of(stored)->address))
    occ_delete_value(variety.get(), variety::value::lots, listed);
  return rcwrtd(db, variety) != 0;
}

// Sales contracts -------------------------------------------------------------------------------------------

card_result settle_contract(int, const record_buffer* stored, record_buffer* r, record_buffer*) {
  using links = sales_contract::value;
  if (!occ_value(r, links::customer, 1)) return refusal("Who has signed it?", "CUSTOMER");
  if (!occ_value(r, links::variety, 1)) return refusal("Which variety is it for?", "VARIETY");
  if (number_in(r, sales_contract::text::quantity) <= 0) return refusal("How much does he take?", "QUANTITY");
  if (!is_unit(stored, r, sales_contract::text::unit)) return refusal("There is no such unit.", "UNIT");
  if (fixed_int(r, sales_contract::fixed::years) < 1) put_fixed_int(r, sales_contract::fixed::years, 1);
  return {};
}

const char* contract_in_use(const record_buffer* r, const record_buffer*) {
  return occ_value(r, sales_contract::value::orders, 1) ? "orders draw from it" : nullptr;
}

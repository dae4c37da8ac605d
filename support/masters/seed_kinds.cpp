// What the company of a seed firm keeps in place of items and serial numbers: varieties and their lots. Its
// customers have prices and allocations by variety.
#include <set>
#include "field_words.h"
#include "get/common.h"
#include "grkit/lot_moves.h"
#include "grkit/seasons.h"
#include "links.h"
#include "rightskit/rightskit.h"
#include "seed_rules.h"
#include "seedstock/allocation_use.h"
#include "tables/lot.h"
#include "tables/sales_contract.h"
#include "tables/seed_customer.h"
#include "tables/variety.h"

using namespace master_words;

namespace {

// Customers -------------------------------------------------------------------------------------------------

field in_part(field f) {
  // The field came in by value, so the one it was copied from keeps its own mark.
  f.in_part = true;
  return f;
}

// The use of an allocation is kept in a column for each crop year, and allocation_used_in tells
// which one belongs to the year asked for. If it answers 0 there is no such column, and the list
// stays empty. The lines stand beside the varieties of the same record, because
// keep_what_was_taken puts each quantity back on the line of its variety when the customer is
// settled.
card_lines taken_this_year(int, const record_buffer* r) {
  const int told_in = allocation_used_in(r, crop_year(0));
  return told_in ? lines_of(r, told_in) : card_lines();
}

// Takes the standard customer fields, leaves out those that a seed customer keeps otherwise or not
// at all, and adds its own behind them. The order of the standard fields that remain is kept.
fields seed_customer_fields(const fields& standard) {
  using columns = seed_customer::text;
  using status = seed_customer::status;
  constexpr fixed_place flags = seed_customer::fixed::status;
  constexpr int rules = 2, traits = 3;
  // ITEM, RULECODE and RULEPRICE come back below with the columns of the seed customer. If they
  // weren't dropped here, the same label would stand twice among the fields and lead to two
  // different places.
  static const std::set<std::string_view> not_here = {"LOCATION", "TAXRATE", "TAX",      "MASK",
                                                      "KIND",     "ITEM",    "PATTERN",  "RULECODE",
                                                      "RULEPRICE", "RULEOFF", "FROM",     "TO"};
  fields all;
  for (const field& f : standard)
    if (!not_here.count(f.label)) all.push_back(f);
  // All of these lie in the customer record and not in the name record, so each goes through
  // in_part before it is added. USED has a function to read it but none to write it: it is counted
  // from documents, not typed.
  for (const field& f : {
           text("SALESMASK", columns::sales_mask),
           text("COSTMASK", columns::cost_mask),
           mark("ORGANIC", flags, status::organic),
           mark("PREBUY", flags, status::prebuy),
           mark("DELIVERY", flags, status::delivery_instructions),
           mark("DIRECT", flags, status::direct_sale),
           names_line(lines(link("ITEM", seed_customer::value::rule_item, T_ITEM), rules)),
           names_line(lines(text("RULECODE", columns::rule_price_code), rules)),
           lines(text("RULEPRICE", columns::rule_price, quantity_decimals), rules),
           lines(text("RULEUNIT", columns::rule_unit), rules),
           lines(text("RULEPLS", columns::price_is_pls), rules),
           lines(text("ALLOWED", columns::allocated, quantity_decimals), rules),
           lines(derived("USED", quantity_decimals, taken_this_year), rules),
           lines(text("MAYBUY", columns::authorised), rules),
           names_line(lines(text("TRAIT", columns::trait), traits)),
           lines(text("AGREEMENT", columns::agreement), traits),
       })
    all.push_back(in_part(f));
  return all;
}

// Varieties -------------------------------------------------------------------------------------------------

// What a trait costs under each agreement: "PLAINS=38.50, VALLEY=35.00". Stored are the names, and behind
// them the amounts in the same order. settle_variety refuses what is no amount.
constexpr char next_part = '\xFE', next_one = '\xFD';

// Turns what is stored into what is typed. A line with the names PLAINS and VALLEY before
// next_part, and their two amounts behind it, becomes "PLAINS=38.50, VALLEY=35.00". The amounts
// are stored without a decimal point: with four decimals, 38.50 would be 385000.
// put_fees_by_agreement goes the other way, and both must keep to the same separators.
card_lines fees_by_agreement(int, const record_buffer* r) {
  card_lines lines;
  for (const std::string& stored : lines_of(r, variety::text::agreements)) {
    const std::vector<std::string> names = get::split(get::before(stored, next_part), next_one);
    std::vector<std::string> fees = get::split(get::behind(stored, next_part), next_one);
    // Names lead. A name without an amount gets an empty one, and amounts beyond the last name are
    // dropped, so fees[n] exists for every n in the loop below.
    fees.resize(names.size());
    std::string line;
    // The loop ends at the first empty name, so a trait without agreements gives an empty text and
    // not a lone "=".
    for (std::size_t n = 0; n < names.size() && !names[n].empty(); ++n) {
      char fee[30];
      // No more than 20 characters are taken into a buffer of 30, because the scaling works in
      // place and needs room for the point and for leading noughts.
      text_copy_max(fee, fees[n].c_str(), 20);
      line += (n ? ", " : "") + names[n] + '=' + num_text_scale_down(fee, quantity_decimals, sizeof fee - 1);
    }
    // An empty line is added, too. Left out, it would move all later agreements up beside the
    // wrong trait.
    lines.push_back(line);
  }
  return lines;
}

// Takes the typed lines apart and stores each as names, next_part and amounts. It refuses nothing
// itself: check_fees looks at the stored form afterwards, when the variety is settled.
void put_fees_by_agreement(record_buffer* r, const card_lines& typed) {
  card_lines lines;
  for (const std::string& line : typed) {
    std::string names, fees;
    for (const std::string& pair : get::split(line, ',')) {
      // A comma at the end, or two in a row, leaves an empty piece, which is no agreement.
      if (get::trimmed(pair).empty()) continue;
      // fees_by_agreement writes a blank after each comma. Without trimming, that blank would
      // become part of the second name as soon as a line is read and saved again.
      const std::string name = get::trimmed(get::before(pair, '=')),
                        cost = get::trimmed(get::behind(pair, '='));
      char fee[30];
      text_copy_max(fee, cost.c_str(), 20);
      // Only numbers are scaled. Any other text is stored as it was typed, so that check_fees
      // still finds it and can refuse the line.
      if (text_is_number(fee)) num_text_scale_up(fee, quantity_decimals, sizeof fee - 1);
      // This is next_one as a text. One test serves both strings, so names and amounts get their
      // separators at the same places and the n-th amount stays that of the n-th name.
      const char* between = names.empty() ? "" : "\xFD";
      names += between + name;
      fees += between + std::string(fee);
    }
    // Without names the line is stored empty, not as a lone next_part, and still holds its place
    // beside its trait.
    lines.push_back(names.empty() ? "" : names + next_part + fees);
  }
  put_lines(r, variety::text::agreements, lines);
}

// A discount line has its account spread over six columns. DISCACCT takes them together as one
// field, so that they are typed and shown as one account.
constexpr account_columns of_discounts{variety::value::discount,
                                       variety::value::discount_centre,
                                       {variety::value::discount_centre_2, variety::value::discount_centre_3,
                                        variety::value::discount_centre_4},
                                       variety::value::discount_job};

// The columns of a variety. SUBST is not typed here: follow_variety enters a substitute in the
// list of its master when the substitute names that one under MASTER. Some of what is typed is
// changed on saving, as settle_variety brings packages and seed counts into one form and may add
// classes.
fields variety_fields() {
  using columns = variety::text;
  using links = variety::value;
  // The first six are list numbers, which tie columns into lines; percent is a number of decimals.
  // TRAIT and AGREEMENT must share a list, since an agreement says nothing of its trait but the
  // line it stands on.
  constexpr int prices = 1, discounts = 2, traits = 3, treatments = 4, coatings = 5, plans = 6, percent = 2;
  return {
      text("CODE", columns::number),
      item("NAME", columns::variety_name, 1),
      text("SPECIE", columns::specie),
      lines(text("COMMENT", columns::comment)),
      text("CATEGORY", columns::category),
      text("CLASSES", columns::classes),
      text("UNIT", columns::unit),
      text("SEEDS", columns::seed_count),
      text("RATE", columns::seeding_rate),
      text("BUSHEL", columns::bushel_weight),
      text("PACKAGE", columns::package),
      text("PACKAGE2", columns::second_package),
      text("STDCOST", columns::standard_cost, quantity_decimals),
      link("MASTER", links::master, T_ITEM),
      shown(lines(link("SUBST", links::substitutes, T_ITEM))),
      account_across("STOCKACCT", links::accounts, variety::accounts::inventory),
      account_across("COSTACCT", links::accounts, variety::accounts::cost),
      account_across("SALES", links::accounts, variety::accounts::sales),
      account_across("COMMACCT", links::commission, 1),
      text("COMMTAX", columns::commission_tax),
      number("TAXRATE", variety::fixed::tax_rate, percent_of_price),
      text("HOLDS", columns::packaging),
      account_across("TRAITACCT", links::trait_fee, 1),
      account_across("TRAITACC2", links::trait_fee_2, 1),
      account_across("TREATACCT", links::treatment_fees, 1),
      account_across("TREATACC2", links::treatment_fees_2, 1),
      account_across("COATACCT", links::coating_fees, 1),
      account_across("COATACC2", links::coating_fees_2, 1),
      lines(text("PRICE", columns::price, quantity_decimals), prices),
      names_line(lines(text("CLASS", columns::price_class), prices)),
      names_line(lines(text("FROMQTY", columns::price_minimum), prices)),
      names_line(lines(text("PRICEPKG", columns::price_package), prices)),
      lines(text("PRICEPLS", columns::price_is_pls), prices),
      lines(text("PRICEOFF", columns::price_percentage, percent), prices),
      lines(text("PRICEHAD", columns::price_before), prices),
      names_line(lines(text("DISCOUNT", columns::discount_name), discounts)),
      lines(text("DISCRATE", columns::discount_rate, percent_of_rate), discounts),
      lines(text("DISCSUM", columns::discount_amount, quantity_decimals), discounts),
      lines(accounts("DISCACCT", of_discounts), discounts),
      names_line(lines(text("TRAIT", columns::trait), traits)),
      lines(derived("AGREEMENT", 0, fees_by_agreement, put_fees_by_agreement), traits),
      names_line(lines(text("TREATMENT", columns::treatment), treatments)),
      lines(text("TREATFEE", columns::treatment_fee, quantity_decimals), treatments),
      lines(text("TREATFEE2", columns::treatment_fee_2, quantity_decimals), treatments),
      names_line(lines(text("COATING", columns::coating), coatings)),
      lines(text("COATFEE", columns::coating_fee, quantity_decimals), coatings),
      lines(text("COATFEE2", columns::coating_fee_2, quantity_decimals), coatings),
      names_line(lines(text("PLANYEAR", columns::plan_year), plans)),
      lines(text("PLAN1", columns::plan_1), plans),
      lines(text("PLAN2", columns::plan_2), plans),
      lines(text("PLAN3", columns::plan_3), plans),
      text("ALLOWED", columns::allocation),
      text("ALLOWYEAR", columns::allocation_years),
      lines(text("PHOTO", columns::photos)),
      shown(number("ONHAND", variety::fixed::stock, quantity_decimals)),
  };
}

// Lots ------------------------------------------------------------------------------------------------------

card_lines value_of_lot(int, const record_buffer* r) { return amount_text(total(worth_of_stock(r))); }

// Both columns of the stock by place come through here, so they leave out the same places and
// their lines match. With 500, 0 and 300 in three places, each column has two lines, and the 300
// stands beside the third place's name.
card_lines of_places(const record_buffer* lot, std::string (*told)(const stocked_place&)) {
  card_lines lines;
  for (const stocked_place& p : stocked_places(lot))
    if (p.stock) lines.push_back(told(p));
  return lines;
}

card_lines places_of_stock(int, const record_buffer* r) {
  // Stock without a place is named as such. An empty text here would leave a quantity with nothing
  // beside it.
  return of_places(r, [](const stocked_place& p) { return p.name.empty() ? "No place named" : p.name; });
}

card_lines stock_by_place(int, const record_buffer* r) {
  // The number goes out unscaled, as it is stored. The field STOCK is declared with
  // quantity_decimals, which sets its point.
  return of_places(r, [](const stocked_place& p) { return std::to_string(p.stock); });
}

// A laboratory tells more of a test than the screen has room for, and blends keep more decimals. Those
// columns are hidden beside the others, so that they keep to their lines when one is inserted or deleted.
void add_hidden(fields& all, int list, std::initializer_list<std::pair<const char*, int>> columns) {
  for (const auto& [label, number] : columns) all.push_back(lines(text(label, number), list));
}

// The columns of a lot. GDATE and PDATE must keep their labels and stay in the lists of their
// tests, because put_newest_test_on_top finds the date columns by these labels. The marks from
// HOLD to DORMANT all lie in the one status column, each under its own code.
fields lot_fields() {
  using columns = lot::text;
  using links = lot::value;
  // Here, too, the first five are list numbers. pair goes to the lot's accounts, and percent is
  // the number of decimals of test results.
  constexpr int prices = 1, germination = 2, purity = 3, weeds = 4, crops = 5, pair = 2, percent = 2;
  fields all = {
      text("CODE", columns::number),
      item("NAME", columns::description, 1),
      link("VARIETY", links::variety, T_ITEM),
      link("PARENT", links::parent, T_LOT),
      text("UNIT", columns::unit),
      text("PACKAGE", columns::package),
      text("PACKAGE2", columns::second_package),
      link("WAREHOUSE", links::place_record, T_NAME),
      text("PLACE", columns::location),
      item("RECEIVED", columns::history_date, 1),
      text("ORIGIN", columns::origin),
      text("SEEDS", columns::seed_count),
      text("SIZE", columns::seed_size),
      text("RATE", columns::seeding_rate),
      text("BUSHEL", columns::bushel_weight),
      text("COST", columns::unit_cost, quantity_decimals),
      text("COSTUNIT", columns::cost_unit),
      text("TREATED", columns::treatment),
      text("COATING", columns::coating),
      account_across("STOCKACCT", links::accounts, lot::accounts::inventory, pair),
      account_across("COSTACCT", links::accounts, lot::accounts::cost, pair),
      account_across("SALES", links::accounts, lot::accounts::sales, pair),
      code("HOLD", columns::status, "HLD"),
      code("TESTING", columns::status, "TST"),
      code("RELEASED", columns::status, "RLS"),
      code("STOPSALE", columns::status, "STP"),
      code("REJECTED", columns::status, "RJT"),
      code("RETURNED", columns::status, "RTN"),
      code("CONSIGNED", columns::status, "CNS"),
      code("SEEDSTOCK", columns::status, "STK"),
      code("GROWING", columns::status, "PRD"),
      code("BREEDER", columns::status, "BRE"),
      code("FOUNDED", columns::status, "FOU"),
      code("REGISTER", columns::status, "REG"),
      code("CERTIFIED", columns::status, "CRT"),
      code("DORMANT", columns::status, "DRM"),
      text("UNTESTED", columns::untested, percent),
      names_line(lines(text("GDATE", columns::germination_date), germination)),
      lines(text("GERM", columns::germination, percent), germination),
      lines(text("HARD", columns::hard_seed, percent), germination),
      lines(text("GTOTAL", columns::germination_total, percent), germination),
      lines(text("GUSED", columns::germination_used), germination),
      names_line(lines(text("PDATE", columns::purity_date), purity)),
      lines(text("PURE", columns::purity, percent), purity),
      lines(text("WEEDSEED", columns::weed_seed, percent), purity),
      lines(text("OTHERCROP", columns::other_crop, percent), purity),
      lines(text("INERT", columns::inert, percent), purity),
      lines(text("PUSED", columns::purity_used), purity),
      names_line(lines(text("WEED", columns::weed), weeds)),
      lines(text("WEEDQTY", columns::weed_amount), weeds),
      lines(text("WEEDSTATE", columns::weed_state), weeds),
      lines(text("WEEDLIMIT", columns::weed_limit), weeds),
      names_line(lines(text("CROP", columns::crop), crops)),
      lines(text("CROPQTY", columns::crop_amount), crops),
      lines(text("PRICE", columns::price, quantity_decimals), prices),
      names_line(lines(text("CLASS", columns::price_class), prices)),
      names_line(lines(text("FROMQTY", columns::price_minimum), prices)),
      names_line(lines(text("PRICEPKG", columns::price_package), prices)),
      lines(text("PRICEPLS", columns::price_is_pls), prices),
      shown(number("ONHAND", lot::fixed::stock, quantity_decimals)),
      derived("VALUE", money_decimals, value_of_lot),
      lines(derived("STOCKAT", 0, places_of_stock)),
      lines(derived("STOCK", quantity_decimals, stock_by_place)),
      shown(lines(text("MOVED", columns::history_date))),
      shown(lines(text("MOVEDBY", columns::history))),
  };
  // Sharing the list has a second use: put_newest_test_on_top sorts every column that has the list
  // of the date. A result left out of the list would stay behind on its old line, beside another
  // test's date.
  add_hidden(all, germination,
             {{"G22", columns::germination_22},   {"G23", columns::germination_23},
              {"G24", columns::germination_24},   {"G25", columns::germination_25},
              {"G54", columns::germination_54},   {"G55", columns::germination_55},
              {"G56", columns::germination_56},   {"G57", columns::germination_57},
              {"G58", columns::germination_58},   {"G59", columns::germination_59},
              {"G83", columns::germination_83},   {"G84", columns::germination_84},
              {"G88", columns::germination_88},   {"G107", columns::germination_107},
              {"G112", columns::germination_112}, {"G134", columns::germination_134},
              {"G136", columns::germination_136}, {"G141", columns::germination_141}});
  add_hidden(all, purity,
             {{"P79", columns::hard_inert},  {"P85", columns::purity_85},   {"P89", columns::purity_89},
              {"P90", columns::purity_90},   {"P93", columns::purity_93},   {"P94", columns::purity_94},
              {"P129", columns::purity_129}, {"P130", columns::purity_130}, {"P131", columns::purity_131},
              {"P132", columns::purity_132}, {"P133", columns::purity_133}, {"P137", columns::purity_137}});
  // One more column for each of four lists. The first entry spells out std::tuple, and the bare
  // braces after it take their type from that.
  for (const auto& [list, label, exact] : {std::tuple{germination, "G166", columns::germination_exact},
                                           {purity, "P167", columns::purity_exact},
                                           {weeds, "W168", columns::weed_exact},
                                           {crops, "C169", columns::crop_exact}})
    add_hidden(all, list, {{label, exact}});
  return all;
}

// Sales contracts -------------------------------------------------------------------------------------------

fields contract_fields() {
  using columns = sales_contract::text;
  using links = sales_contract::value;
  using fixed = sales_contract::fixed;
  // settle_contract asks for CUSTOMER, VARIETY and a QUANTITY above zero, and turns YEARS below 1
  // into 1. ORDER is only shown; while it has an entry, contract_in_use names it as the reason why
  // the contract is in use.
  return {
      text("CODE", columns::number),
      item("NAME", columns::description, 1),
      link("CUSTOMER", links::customer, T_NAME),
      link("SALESMAN", links::salesman, T_NAME),
      day("DATE", fixed::date),
      link("VARIETY", links::variety, T_ITEM),
      text("QUANTITY", columns::quantity, quantity_decimals),
      text("UNIT", columns::unit),
      text("PRICE", columns::unit_price, quantity_decimals),
      text("TERMS", columns::terms),
      text("CROPYEAR", columns::crop_year),
      number("YEARS", fixed::years, 0),
      mark("PURGEABLE", fixed::flags, sales_contract::flags::purgeable),
      shown(lines(link("ORDER", links::orders, T_ORDER))),
  };
}

// Starts from the standard kinds, leaves out two, changes the customers and adds varieties, lots
// and contracts. Everything else, such as vendors and employees, passes through as it is.
std::vector<master_kind> all_kinds() {
  constexpr std::size_t number = 20, lot_number = 30;
  std::vector<master_kind> all;
  // The kind is a copy, as its fields and its rule may be replaced below while the standard table
  // has to stay as it is.
  for (master_kind kind : standard_master_kinds()) {
    // Varieties lie in T_ITEM as well. With the standard items still here, that table would have
    // two kinds, and a search by table could find the wrong one.
    if (kind.table == T_ITEM || kind.table == T_AUX) continue;
    // Several kinds share the name record, so it is the part that tells a customer.
    if (kind.part_table == T_CUSTOMER) {
      kind.fields = seed_customer_fields(kind.fields);
      // This replaces the standard rule but loses nothing of it, because settle_seed_customer
      // passes on to settle_any_customer at its end.
      kind.settle = settle_seed_customer;
    }
    all.push_back(kind);
  }
  // The three functions at the end work at different times. settle_variety checks and completes
  // the buffer, variety_in_use gives a reason against removal or null, and follow_variety reads
  // the record back by its address, so it needs what was written. It then brings lots and masters
  // into line.
  all.push_back({"INVENTORY", "variety", T_ITEM, number, area::inventory, right_to::items, variety_fields(), 0,
                 T_NAME, settle_variety, variety_in_use, follow_variety, "SEED INVENTORY"});
  // follow_lot also serves for a lot that is gone: with address 0 it takes the lot off its
  // variety's list.
  all.push_back({"LOT", "lot", T_LOT, lot_number, area::inventory, right_to::serials, lot_fields(), 0, T_NAME,
                 settle_lot_card, lot_in_use, follow_lot});
  // Contracts have no function to follow a change, so that member keeps its default.
  all.push_back({"SALES CONTRACT", "sales contract", T_SALES_CONTRACT, number, area::sales,
                 right_to::sales_orders, contract_fields(), 0, T_NAME, settle_contract, contract_in_use});
  return all;
}

}

std::span<const master_kind> seed_master_kinds() {
  // Built at the first call and kept until the program ends. The span points into this vector, so
  // it must be static, and being const it can't grow and move its elements.
  static const std::vector<master_kind> all = all_kinds();
  return all;
}

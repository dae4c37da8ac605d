/*
 * Finds the price of a line of seed, and works out what the lines of a stored order come to. A
 * price is looked for in steps, and the first that gives one ends the search: what was agreed, the
 * lot's list, the variety's, one firm's file. Candidates are turned into the line's unit before
 * they are compared, and 0 stands for "no price" all the way. For orders, lines_in turns the
 * record into priced_line values, worth_of_lines values them, and the callers differ in the
 * quantity field they read and in what they leave out. Lots and varieties are looked up in a
 * goods_at_hand that is passed along.
 */
#include "prices.h"

#include <cmath>
#include <numeric>
#include <sstream>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "dataset/dataset.h"
#include "line_worth.h"
#include "linefiles/csv.h"
#include "linefiles/linefiles.h"
#include "packages.h"
#include "pure_seed.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "tables/seed_customer.h"
#include "tables/seed_order.h"
#include "tables/variety.h"

namespace {
constexpr double one = quantity_one;

// By the share that documents show, with two decimals of a percent: there 4.00 for pure live seed is 4.00
// again.
void to_bulk(const seed_goods& of, double* price_of_pure) {
  // The share is rounded to four decimals before it is used: 0.912345 counts as 0.9123, which is
  // 91.23 percent.
  pls_to_bulk_f(of, nullptr, price_of_pure, std::round(lot_pls_pct(of) * one) / one);
}

// A line of a price list.
struct list_price {
  double price = 0, minimum = 0;
  std::string price_class, per;
  bool is_pls = false;
};
using price_list = std::vector<list_price>;

// What a lot's line lacks is taken from that line of its parent.
price_list lot_prices(const seed_goods& lot) {
  price_list list;
  // The longer of the two lists decides, so a lot with one line under a parent with three has
  // three.
  const int lines =
      std::max(occ_count(lot.record(), lot::text::price), occ_count(lot.parent(), lot::text::price));
  // Occurrences count from 1. A price is stored as a whole number of ten-thousandths, 125000 for
  // 12.50, but a minimum as an ordinary number, so only the price is divided.
  for (int n = 1; n <= lines; ++n)
    list.push_back({static_cast<double>(text_to_int64(lot.text(lot::text::price, n).c_str())) / one,
                    num_text_to_double(lot.text(lot::text::price_minimum, n).c_str()),
                    lot.text(lot::text::price_class, n), lot.text(lot::text::price_package, n),
                    !lot.text(lot::text::price_is_pls, n).empty()});
  return list;
}

// Takes a record and not seed_goods, because the list of a substitute is read with it too. There
// is no parent to fill gaps from.
price_list variety_prices(const record_buffer* r) {
  price_list list;
  const int lines = occ_count(r, variety::text::price);
  for (int n = 1; n <= lines; ++n)
    list.push_back({static_cast<double>(number_in(r, variety::text::price, n)) / one,
                    num_text_to_double(occ_text(r, variety::text::price_minimum, n)),
                    text_in(r, variety::text::price_class, n), text_in(r, variety::text::price_package, n),
                    !text_in(r, variety::text::price_is_pls, n).empty()});
  return list;
}

// The quantities at which one firm's price changes. Four bounds make five price columns in its
// file, so a bound added here needs a column there.
constexpr double firms_tiers[] = {100, 500, 1000, 2500};

// Holds references only, so it must not outlive the goods and the request it was made from.
struct pricing {
  const seed_goods& of;
  const price_request& wanted;

  bool by_area() const { return wanted.unit.unit == "A" || wanted.unit.unit == "H"; }

  // Converts a price and no quantity: 40.00 per 50 lb bag is 0.80 for a line in pounds. A price
  // that can't be converted becomes 0 and so drops out like a missing one.
  double in_line_unit(double price, const seed_unit& per) const {
    return to_uomf(nullptr, per, wanted.unit, of, &price) ? price : 0;
  }
  // What is taken back is worth what it was sold for.
  bool is_enough(const list_price& p, const seed_unit& per) const {
    // A copy, since to_uomf changes it in place.
    double minimum = p.minimum;
    // No minimum fits any quantity, but one that can't be converted fits none. A minimum of 10
    // bags of 50 lb is 500 for a line in pounds, which -600, a return, reaches as well.
    return minimum == 0 || (to_uomf(&minimum, per, wanted.unit, of) && minimum <= std::fabs(wanted.quantity));
  }
  double bulk(const list_price& p) const {
    double price = p.price;
    // For a line by area the price of pure seed stays as it is.
    if (p.is_pls && !by_area()) to_bulk(of, &price);
    return price;
  }

  // The cheapest line that may be used, or null. The pointer leads into `list`, which therefore
  // has to stay alive in the caller. With values of 0, 0.80, 0.75 and 0.75 the third is taken: 0
  // is no price, and of equals the first stays.
  template <class Candidate>
  const list_price* lowest(const price_list& list, bool only_class, Candidate value_of) const {
    const list_price* best = nullptr;
    double lowest_value = 0;
    for (const list_price& p : list) {
      // A line of another class never counts. One for all classes counts unless `only_class` is
      // set.
      if (p.price_class != wanted.price_class && (only_class || !p.price_class.empty())) continue;
      const double value = value_of(p);
      if (value == 0 || (best && value >= lowest_value)) continue;
      best = &p;
      lowest_value = value;
    }
    return best;
  }
  bool has_own_class(const price_list& list) const {
    const auto is_own = [&](const list_price& p) { return p.price_class == wanted.price_class; };
    // Without the test for an empty class, the lines for all would pass as the line's own.
    return !wanted.price_class.empty() && std::ranges::any_of(list, is_own);
  }

  // Prices may be for different packages, or for pure live seed, so they are compared as the line's.
  double value_of(const list_price& p, const seed_unit& per) const {
    return is_enough(p, per) ? in_line_unit(bulk(p), per) : 0;
  }

  seed_unit per_of_lot(const list_price& p) const {
    // A line that names no package is priced per unit and package of the lot itself.
    return p.per.empty() ? seed_unit{of.unit(), own_package(of)} : seed_unit{"U", p.per};
  }
  // Goods made from the variety's record alone, so that the package is the variety's and not that
  // of the lot.
  std::string package_of_variety() const { return own_package(seed_goods(of.variety())); }
  // What has no package, as cleaning by the pound, costs the same whatever the line is packed in.
  seed_unit per_of_variety(const list_price& p) const {
    if (!p.per.empty()) return {"U", p.per};
    // The package of the goods decides whether the price is per package at all; which package that
    // is, the variety tells.
    return own_package(of).empty() ? seed_unit{of.unit()} : seed_unit{"U", package_of_variety()};
  }
  price_list of_variety_sold() const {
    price_list list = variety_prices(wanted.sold_as);
    // A substitute without any price lines costs what the variety itself does.
    return list.empty() ? variety_prices(of.variety()) : list;
  }

  // Those for all count where none of the line's class fits.
  double of_lot() const {
    if (!of.is_lot()) return 0;
    const price_list list = lot_prices(of);
    const auto value = [&](const list_price& p) { return value_of(p, per_of_lot(p)); };
    // The line's own class goes first, even if the price for all is lower. When its lines all
    // fail, say at 0.80 from 1000 on for a line of 200, the second pass can still find 0.90 for
    // all.
    const list_price* best = has_own_class(list) ? lowest(list, true, value) : nullptr;
    if (!best) best = lowest(list, false, value);
    // The minimum was tested when the line was chosen, so only the price is worked out again.
    return best ? in_line_unit(bulk(*best), per_of_lot(*best)) : 0;
  }

  // Where a variety has prices of the line's class, those for all don't count, even when too little is
  // bought.
  double of_variety() const {
    const price_list list = of_variety_sold();
    const list_price* best = lowest(list, has_own_class(list),
                                    [&](const list_price& p) { return value_of(p, per_of_variety(p)); });
    return best ? in_line_unit(bulk(*best), per_of_variety(*best)) : 0;
  }

  // The list starts with 0, is not sorted and may have duplicates. Lines of every class are in it,
  // and minimums that can't be converted are left out.
  std::vector<double> breaks() const {
    std::vector<double> all{0};
    const auto add = [&](const list_price& p, const seed_unit& per) {
      if (double minimum = p.minimum; minimum != 0 && to_uomf(&minimum, per, wanted.unit, of))
        all.push_back(minimum);
    };
    if (of.is_lot())
      for (const list_price& p : lot_prices(of)) add(p, per_of_lot(p));
    for (const list_price& p : of_variety_sold()) add(p, per_of_variety(p));
    // Added without conversion, as of_firms_file compares them with the line's quantity as it
    // stands.
    if (is_firm("QIV")) all.insert(all.end(), std::begin(firms_tiers), std::end(firms_tiers));
    return all;
  }

  double of_firms_file() const;
};

std::vector<std::string> cells_of(const std::string& line) {
  std::istringstream in(line);
  csv_row row;
  read_csv_row(in, row);
  return row.cells;
}

// A price file of the company, line by line. Its name stands on a customer's record.
struct price_file {
  // A file that can't be opened leaves a handle below 0. Then `next` returns false at once, and
  // the file reads as an empty one.
  explicit price_file(const std::string& name)
      : handle(seq_open(file_beside_company(current_database(), name).c_str())) {}
  ~price_file() {
    if (handle >= 0) seq_close(handle);
  }
  // A copy would close the same handle a second time.
  price_file(const price_file&) = delete;

  // Gives the next line in capitals, so what is compared with a cell must be in capitals too. At
  // the end it returns false and leaves `cells` as they were, which GetPriceFromTable relies on.
  bool next(std::vector<std::string>& cells) {
    char line[2001];
    if (handle < 0 || seq_read(handle, line, sizeof line - 1) < 0) return false;
    cells = cells_of(in_capitals(trimmed(line)));
    // Even a blank line has one cell, so callers may read cells[0] without a test.
    cells.resize(std::max<std::size_t>(cells.size(), 1));
    return true;
  }

  int handle;
};

// Spreadsheets write prices as they show them: $1,236.00
double cell_number(const std::vector<std::string>& cells, std::size_t n) {
  // The result of starts_with is added as 0 or 1 and so steps over the dagger of a leading dollar
  // sign. A row that is too short gives 0.
  return n < cells.size() ? num_text_to_double(cells[n].c_str() + cells[n].starts_with('$')) : 0;
}

// One firm's list by package: the price falls as the line's quantity grows.
double pricing::of_firms_file() const {
  constexpr std::size_t code_length = 8;
  if (!is_firm("QIV") || of.has_class("NSD,NDP")) return 0;
  const std::string package = in_capitals(wanted.unit.package);
  // The package without its first two characters. It has to equal the first eight of a row's first
  // cell; a package of two characters or fewer has no code and takes the first row that doesn't
  // begin with CONT.
  const std::string code = package.size() > 2 ? package.substr(2) : "";
  price_file file("prices-qiv.csv");
  for (std::vector<std::string> cells; file.next(cells);) {
    if (cells[0].starts_with("CONT") || (!code.empty() && cells[0].substr(0, code_length) != code)) continue;
    std::size_t tier = 1;
    // Each bound that is reached moves one column to the right: 1200 passes 100, 500 and 1000 and
    // reads cell 4, while 50 reads cell 1. Returns are placed by their size.
    for (const double below : firms_tiers) tier += std::fabs(wanted.quantity) >= below;
    return cell_number(cells, tier);
  }
  return 0;
}

// As the order's screen has it. What is sold by pure live seed is kept in bulk.
priced_line line_in(const record_buffer* order, int quantities, const seed_goods& goods, int n) {
  using text = seed_order::text;
  priced_line line{.price = number_in(order, text::unit_price, n),
                   .kept = number_in(order, text::exact_price, n),
                   .discount = number_in(order, text::di, n)};
  // An empty quantity leaves the default. An open one goes through open_on_order, so that an
  // overshipped line counts as 0.
  if (const std::string quantity = text_in(order, quantities, n); !quantity.empty())
    line.quantity = quantities == text::open ? open_on_order(order, n)
                                             : std::llround(num_text_to_double(quantity.c_str()) * one);
  const amount agreed = number_in(order, text::pure_price, n),
               fraction = number_in(order, text::pls_share, n);
  // The agreed price of pure seed is used only if price, share and mark are all there.
  if (!agreed || !fraction || text_in(order, text::is_pls, n).empty()) return line;
  // Quantity and price must change together. 1000 lb in bulk with a share of 90 percent are 900 lb
  // pure, and at 2.00 they come to 1800.00.
  line.quantity = bulk_to_pls(goods, line.quantity, fraction);
  line.price = agreed;
  return line;
}

// With the line above: the same seed for the same price, out of another lot.
bool goes_on(const record_buffer* order, int n) {
  using text = seed_order::text;
  const auto same = [&](int field) { return text_in(order, field, n) == text_in(order, field, n - 1); };
  return n > 1 && list_shares_item(occ_text(order, text::line_codes, n), "+") &&
         occ_value(order, seed_order::value::variety, n) ==
             occ_value(order, seed_order::value::variety, n - 1) &&
         same(text::unit_price) && same(text::di) && same(text::unit) && same(text::is_pls);
}

// `quantities` is the field that has them. `only`: that line, with the components of a mix, or with those
// that go on with it.
std::vector<priced_line> lines_in(const record_buffer* order, int quantities, goods_at_hand& known,
                                  int only = 0) {
  std::vector<priced_line> lines;
  bool in_mix = false;
  // A line may have a price without a quantity or the reverse, so the longer field gives the
  // count.
  const int count = std::max(occ_count(order, seed_order::text::unit_price), occ_count(order, quantities));
  for (int n = std::max(only, 1); n <= count; ++n) {
    const mlDMA lot = occ_value(order, seed_order::value::lot, n);
    const seed_goods& goods = known[lot ? lot : occ_value(order, seed_order::value::variety, n)];
    priced_line line = line_in(order, quantities, goods, n);
    const bool is_head = goods.has_class("OSM");
    // A mix lasts from its head until a line without goods or one of class NSD or NDP. After that
    // line, seed is on its own again until the next head.
    in_mix = is_head || (in_mix && goods && !goods.has_class("NSD,NDP"));
    line.role = is_head ? priced_line::mix : in_mix ? priced_line::component : priced_line::alone;
    line.goes_on = !is_head && goods && goes_on(order, n);
    if (only && n > only && !line.goes_on && line.role != priced_line::component) break;
    lines.push_back(line);
  }
  return lines;
}

// Components add nothing to their mix.
std::vector<amount> worths_on(const std::vector<priced_line>& lines) {
  std::vector<amount> worths = worth_of_lines(lines);
  // Cleared only after worth_of_lines has run. Callers that need the worth of components, as
  // costs_its_parts does, call that function themselves.
  for (std::size_t n = 0; n < lines.size(); ++n)
    if (lines[n].role == priced_line::component) worths[n] = 0;
  return worths;
}

std::vector<amount> worths_in(const record_buffer* order, int quantities, goods_at_hand& known) {
  return worths_on(lines_in(order, quantities, known));
}

amount open_value_of(const record_buffer* order, goods_at_hand& known) {
  const std::vector<amount> worths = worths_in(order, seed_order::text::open, known);
  amount sum = 0;
  // Worths count from 0, lines of the order from 1.
  for (int n = 1; n <= static_cast<int>(worths.size()); ++n)
    if (!is_called_off(order, n)) sum += worths[n - 1];
  return sum;
}

table_price refused(const std::string& what) {
  show_alert(alert::in_passing, (what + " not found in price table").c_str());
  return {};
}
}

double calc_price_line(const seed_goods& of, const price_request& wanted) {
  const pricing p{of, wanted};
  // Neither 0 nor -1 is an agreed price; both lead on to the lists. Any other value ends the
  // search here, even if it can't be converted and the result is 0.
  if (wanted.agreed != 0 && wanted.agreed != -1) {  // for a bag of the variety, whatever this one holds
    const std::string package = p.package_of_variety();
    return p.in_line_unit(wanted.agreed,
                          {wanted.agreed_per, package.empty() ? wanted.unit.package : package});
  }
  if (const double price = p.of_lot(); price != 0) return price;
  if (const double price = p.of_variety(); price != 0) return price;
  return p.of_firms_file();
}

std::vector<double> price_breaks(const seed_goods& of, const price_request& wanted) {
  return pricing{of, wanted}.breaks();
}

customers_price agreed_price(const record_buffer* customer, const seed_goods& of,
                             const record_buffer* sold_as) {
  // For a substitute, the customer's rule for that variety counts and not the one for the seed
  // that is shipped.
  const record_buffer* const variety = sold_as ? sold_as : of.variety();
  const int line =
      variety ? occ_locate_value(customer, seed_customer::value::rule_item, head_of(variety)->address) : 0;
  if (!line) return {text_in(customer, seed_customer::text::price_code), "", 0};
  customers_price agreed{
      text_in(customer, seed_customer::text::rule_price_code, line),
      text_in(customer, seed_customer::text::rule_unit, line),
      static_cast<double>(number_in(customer, seed_customer::text::rule_price, line)) / one};
  // A rule may give just a price; the class is then the customer's general one.
  if (agreed.price_class.empty()) agreed.price_class = text_in(customer, seed_customer::text::price_code);
  // A price for pure seed is lowered by the share of these goods: 2.00 at 90 percent is 1.80 in
  // bulk.
  if (text_in(customer, seed_customer::text::price_is_pls, line).starts_with('Y')) to_bulk(of, &agreed.price);
  return agreed;
}

double GetSeedPrice(const seed_goods& of, const record_buffer* customer, double quantity,
                    const seed_unit& unit) {
  if (!of) return 0;
  const customers_price agreed = agreed_price(customer, of);
  return calc_price_line(of, {unit, quantity, agreed.price_class, agreed.price, agreed.per});
}

table_price GetPriceFromTable(const std::string& table, const seed_goods& of) {
  price_file file(table + ".CSV");
  std::vector<std::string> cells;
  // The first line is read here and has to stay in `cells` until the unit and the column are
  // found.
  if (!of.variety() || !file.next(cells)) return {};
  table_price found;
  if (const std::size_t at = cells[0].find("UM="); at != std::string::npos)
    found.unit = cells[0].substr(at + 3);
  const std::string number = of.variety_text(variety::text::number);
  // The search skips the first cell, which holds the unit. The index is that of the whole row, so
  // it fits the rows below: after UM=M,SOY100,SOY200 the column of SOY200 is 2.
  const std::size_t column =
      static_cast<std::size_t>(std::find(cells.begin() + 1, cells.end(), number) - cells.begin());
  if (column == cells.size()) return refused("Variety " + number);

  // Reads whatever row `cells` holds at the moment, so it must be called before the next one is
  // read.
  const auto price_in = [&] {
    const double own = cell_number(cells, column);
    return own != 0 ? own : cell_number(cells, 1);
  };
  std::string coating = in_capitals(of.is_lot() ? text_in(of.record(), lot::text::coating) : "");
  if (coating.empty()) coating = "NONE";
  bool in_treatments = false;
  while (!in_treatments && file.next(cells) && cells[0] != coating) in_treatments = cells[0] == "TREATMENTS:";
  // The search ends at the coating, at the heading of the treatments or at the end of the file. In
  // the last case `cells` still has the last row, and this comparison tells that it isn't the
  // coating.
  if (in_treatments || cells[0] != coating) return refused("Coating type " + coating);
  found.price = price_in();

  const std::string treatment = in_capitals(of.is_lot() ? text_in(of.record(), lot::text::treatment) : "");
  // Reads on to the end, so a treatment that is listed twice is added twice, and one that is
  // missing adds nothing and gives no message. NONE at 48.50 with TR9 at 3.25 makes 51.75.
  while (!treatment.empty() && file.next(cells)) {
    if (in_treatments && cells[0] == treatment) found.price += price_in();
    in_treatments |= cells[0] == "TREATMENTS:";
  }
  return found;
}

bool is_called_off(const record_buffer* order, int line) {
  return list_shares_item(occ_text(order, seed_order::text::line_codes, line), "C");
}

amount open_on_order(const record_buffer* order, int line) {
  const auto quantity = [&](int field) {
    return std::llround(num_text_to_double(occ_text(order, field, line)) * one);
  };
  const amount open = quantity(seed_order::text::open);
  // Open -5 of 100 ordered is overshipped and gives 0. Open -5 of -5 ordered is a return and stays
  // -5, as does a negative rest where nothing is stored as ordered.
  const bool is_overshipped = open < 0 && !text_in(order, seed_order::text::ordered, line).empty() &&
                              quantity(seed_order::text::ordered) >= 0;
  return is_overshipped ? 0 : open;
}

std::vector<amount> worths_of_order(const record_buffer* order) {
  goods_at_hand known;
  return worths_in(order, seed_order::text::ordered, known);
}

std::vector<amount> worths_in_its_currency(const record_buffer* order) {
  goods_at_hand known;
  std::vector<priced_line> lines = lines_in(order, seed_order::text::ordered, known);
  for (int n = static_cast<int>(lines.size()); n; --n)
    lines[n - 1].price = number_in(order, seed_order::text::foreign_price, n);
  return worths_on(lines);
}

// Filed again in between, it has the price of those that were open then.
bool costs_its_parts(const record_buffer* order, int mix) {
  goods_at_hand known;
  for (const int quantities : {seed_order::text::ordered, seed_order::text::open}) {
    const std::vector<priced_line> lines = lines_in(order, quantities, known, mix);
    const std::vector<amount> worths = worth_of_lines(lines);
    // The size is tested before the first entry is read. A mix without a quantity has no price per
    // unit to compare.
    if (lines.size() < 2 || lines[0].role != priced_line::mix || !lines[0].quantity) continue;
    const amount parts = std::accumulate(worths.begin() + 1, worths.end(), amount{0});
    // Both sides are whole amounts, so they are compared exactly. Parts of 500.00 in a mix of 1000
    // lb match a price of 0.50.
    if (lines[0].price == price_of_mix(parts, lines[0].quantity)) return true;
  }
  return false;
}

amount worth_of_order(const record_buffer* order, int line) {
  goods_at_hand known;
  int first = line;
  while (goes_on(order, first)) --first;
  const std::vector<amount> worths = worth_of_lines(lines_in(order, seed_order::text::ordered, known, first));
  const auto at = static_cast<std::size_t>(line - first);
  // A line beyond the end of the order is worth 0.
  return at < worths.size() ? worths[at] : 0;
}

amount open_worth_of_lots(const record_buffer* order) {
  goods_at_hand known;
  const std::vector<priced_line> lines = lines_in(order, seed_order::text::open, known);
  const std::vector<amount> worths = worth_of_lines(lines);
  amount sum = 0, discounts = 0;
  bool has_lot = false;
  for (int n = static_cast<int>(lines.size()); n; --n) {  // upwards: what decides comes before what is sold
    const amount worth = worths[n - 1];
    if (!occ_value(order, seed_order::value::variety, n)) {
      // Discounts add up until the seed above them is reached. A line without a variety that isn't
      // below 0 drops those gathered so far.
      discounts = worth < 0 ? discounts + worth : 0;
      continue;
    }
    has_lot |= occ_value(order, seed_order::value::lot, n) != 0;
    // A component only passes on whether it has a lot; discounts are kept for the mix above. A mix
    // of 500.00 with one lot among its components and a discount of 20.00 below counts 480.00.
    if (lines[n - 1].role == priced_line::component) continue;
    if (has_lot && !is_called_off(order, n)) sum += worth + discounts;
    // Cleared for seed that isn't counted too, or its discounts would pass to the line above.
    discounts = 0;
    has_lot = false;
  }
  return sum;
}

amount GetOpenSalesOrderBalance(mlDMA customer, mlDMA without_order) {
  company_index by_customer(0, T_SEED_ORDER, seed_order::table, seed_order::index::customer);
  if (!customer || !by_customer.handle) return 0;
  amount sum = 0;
  // One for all orders of the customer, outside the loop.
  goods_at_hand known;
  index_cursor orders(0, by_customer.handle);
  // The two flags of the key: neither voided nor closed.
  for (mlDMA at = orders.is(customer).is(0).is(0).first(); at; at = orders.next()) {
    // The order to leave out becomes a null record and is skipped below, while the cursor moves on
    // as usual.
    const record_ptr order(at == without_order ? nullptr : rcred(0, at));
    if (order && !list_shares_item(occ_text(order.get(), seed_order::text::status, 1), "0,5,A"))
      sum += open_value_of(order.get(), known);
  }
  return sum;
}

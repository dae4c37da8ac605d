// As shared_documents_test, at a seed firm: three clerks work on the same invoices, orders and bills at the
// same time, with mistakes on the way, and now and then one of their stations is switched off. With
// TEST_SECONDS it goes on for that long; TEST_SEED chooses another run.
#include "seedstock/figures.h"
#include "tables/seed_invoice.h"
#include "tables/seed_order.h"
#include "tables/seed_purchase.h"
#include "tests/fixtures/clerks/at_once.h"

namespace {

// As the spacing of the clerks' bill numbers, this has to equal the number of clerks in the test.
constexpr int stations = 3;

struct price {
  const char* lot;
  amount for_farms, for_dealers;  // a unit or pound, in cents
};
// SWG5 and CLV12 cost both kinds of buyers the same, so only corn and soybeans show whether a sale
// was priced again for another customer.
const std::map<std::string, price> price_list = {{"CRN4210", {"4210-F", 26800, 24100}},
                                                 {"SOY24", {"24-01", 6200, 5550}},
                                                 {"SWG5", {"S1", 975, 975}},
                                                 {"CLV12", {"C3", 285, 285}}};
const std::string dealer = "LINDEN";
const std::vector<std::string> buyers = {"RUSK", dealer, "HOLT"};

struct busy_clerk : clerk {
  using clerk::clerk;

  // As they stood when day() began; the day's own documents aren't among them.
  std::vector<std::string> sales = {}, orders = {}, bills = {};  // numbers
  int bought = 0;

  static std::string put(const std::string& field, const std::string& text) {
    return "go " + field + "\nenter " + text + "\n";
  }
  // The lot belongs to the name that is typed: a roll of 0 gives CLV12.C3, and one of 1
  // CRN4210.4210-F.
  std::string seed() {
    const auto& [variety, of] = *std::next(price_list.begin(), roll(std::ssize(price_list)));
    return variety + "." + of.lot;
  }
  std::string quantity() { return std::to_string(1 + roll(12)); }
  // One that the others are likely to have on their screens, too.
  std::string shown(const std::string& screen, const std::string& field,
                    const std::vector<std::string>& numbers) {
    // The field is passed along because orders, bills and invoices are each looked up by another
    // one. An empty list would leave nothing to choose from, hence the opening documents.
    return "open " + screen + "\n" +
           put(field, numbers[roll(std::min(3, static_cast<int>(numbers.size())))]) + "expect @ = Select:\n";
  }
  // What is typed first is a mistake, one time in two.
  std::string customer() { return (roll(2) ? put("NA", one_of(buyers)) : "") + put("NA", one_of(buyers)); }
  std::string quantity_of(const std::string& field) {
    return (roll(2) ? put(field, quantity()) : "") + put(field, quantity());
  }
  // The quantity is in QO on a sale and in OQ on an order, so the caller names the column.
  // Documents have two lines here, and the line is 1 or 2.
  std::string changed_line(const std::string& column) {
    const std::string line = ":" + std::to_string(1 + roll(2));
    return roll(3) ? quantity_of(column + line) : put("IN" + line, seed()) + put("IN" + line, seed());
  }
  std::string new_sale(const std::string& screen, const std::string& column) {
    return "open " + screen + "\n" + put("NA", one_of(buyers)) +
           put(column + ":1", quantity() + " | " + seed()) + put(column + ":2", quantity() + " | " + seed()) +
           changed_line(column) + customer();
  }
  // The multiples of stations keep the clerks apart: place 1 types W4, then W7. These numbers must
  // not repeat, as deed() finds bills again by them.
  std::string new_bill() {
    return "open VB\n" + put("NM", "BASIN | W" + std::to_string(++bought * stations + place)) +
           put("IN:1", seed()) + put("QR:1", quantity()) + put("UP:1", "2.00");
  }
  // Other than a sale, an order that is stored only gets another customer here, and its lines
  // stay. A bill only gets another quantity.
  std::string deed() {
    switch (roll(11)) {
      case 0: return new_sale("NV", "QO");
      case 1: return new_sale("KO", "OQ");
      case 2: return new_bill();
      case 3:
      case 4:
        // The order is named on the first line of the Shipping page, and the clerk has to return
        // to the Sale page before QS can be typed.
        return "open NV\nclick Shipping\n" + put("KO:1", one_of(orders)) + "click Sale\n" +
               (roll(2) ? quantity_of("QS:1") : "");
      case 5: return shown("KO", "ON", orders) + customer();
      case 6: return shown("VB", "VI", bills) + quantity_of("QR:1");
      case 7: return shown("NV", "NV", sales) + "press F8\n";  // voids it, or takes that back
      case 8: return shown("NV", "NV", sales) + customer();
      default: return shown("NV", "NV", sales) + changed_line("QO");
    }
  }
  // Bills are listed by the vendor's number, the one that new_bill has typed, and not by one of
  // the firm's own.
  std::string day(int deeds) {
    sales = numbers(T_SEED_INVOICE, seed_invoice::text::number);
    orders = numbers(T_SEED_ORDER, seed_order::text::number);
    bills = numbers(T_VB, seed_purchase::text::vendors_number);
    std::string steps;
    while (deeds--) steps += deed() + "wait " + std::to_string(1 + roll(200)) + "\npress F10 F9\n";
    // Longer than the wait after any deed, which is 200 at most.
    return steps + "wait 300\n";
  }
};

struct shared_seed_documents : invoice {
  shared_seed_documents() : invoice("seed") {}

  // Asks the program for its own figures of each listed variety, which the recount is then held
  // against. The varieties have to be in the firm already.
  std::map<std::string, variety_figures> stock_of_all() const {
    std::map<std::string, variety_figures> found;
    for (const auto& [name, of] : price_list)
      found[name] = get_inv_consignedf(seed_goods(address_of(T_ITEM, name)));
    return found;
  }
  // Set after the base has made the firm and before the test types anything. The seed firm may
  // have stock and commitments of its own, so only the differences from these are compared.
  std::map<std::string, variety_figures> first = stock_of_all();

  // An empty quantity is 1, but a typed 0 stays 0. Invoices, bills and orders all go through here,
  // so that they agree on this.
  static double typed(const record_buffer* r, int text, int line) {
    const std::string quantity = text_in(r, text, line);
    return quantity.empty() ? 1 : std::atof(quantity.c_str());  // seed without a quantity is one
  }

  // Invoices are counted before orders, as what is left of an order depends on them. The tables
  // are read in turn, so the clerks must have stopped.
  void expect_figures_follow_from_documents() const {
    figures owed;
    std::map<std::string, double> on_shelves, promised, left_open;
    std::map<mlDMA, std::map<std::string, double>> shipped;  // by order
    for (const mlDMA at : all(T_SEED_INVOICE)) {
      const record_ptr r = read_of(db, T_SEED_INVOICE, at);
      // It is still in the table, but counts neither as owed nor as shipped, and doesn't close its
      // order.
      if (fixed_int(r.get(), seed_invoice::fixed::flags) & seed_invoice::flags::voided) continue;
      const std::string who = name_of(T_NAME, occ_value(journal_of(r.get()).get(), tj::value::name, 1));
      for (int line = occ_count_values(r.get(), seed_invoice::value::variety); line; --line) {
        const mlDMA variety = occ_value(r.get(), seed_invoice::value::variety, line);
        if (!variety) continue;
        const std::string name = name_of(T_ITEM, variety);
        const double quantity = typed(r.get(), seed_invoice::text::shipped, line);
        const price& of = price_list.at(name);
        // Each line is rounded to the cent by itself, before the sum. Ten of CRN4210 are 241000
        // for LINDEN and 268000 for the others. No tax is added.
        add(owed, who,
            std::lround(quantity * static_cast<double>(who == dealer ? of.for_dealers : of.for_farms)));
        on_shelves[name] -= quantity;
        // Each line has its own order here, so one invoice may ship from several.
        shipped[occ_value(r.get(), seed_invoice::value::order, line)][name] += quantity;
      }
    }
    for (const mlDMA at : all(T_VB)) {
      const record_ptr r = read_of(db, T_VB, at);
      for (int line = occ_count_values(r.get(), seed_purchase::value::variety); line; --line)
        on_shelves[name_of(T_ITEM, occ_value(r.get(), seed_purchase::value::variety, line))] +=
            typed(r.get(), seed_purchase::text::received, line);
    }
    for (const mlDMA at : all(T_SEED_ORDER)) {
      const record_ptr r = read_of(db, T_SEED_ORDER, at);
      std::map<std::string, double> ordered;
      for (int line = occ_count_values(r.get(), seed_order::value::variety); line; --line)
        if (const mlDMA variety = occ_value(r.get(), seed_order::value::variety, line))
          ordered[name_of(T_ITEM, variety)] += typed(r.get(), seed_order::text::ordered, line);
      // The first invoice closes it, and one that is voided opens it again, also beside others.
      const bool is_shipped = shipped.contains(at);
      // is_shipped is found before this loop because shipped[at] enters the order if it is
      // missing: asked in here, the second variety would take an untouched order for a shipped
      // one. If 9 SWG5 and 8 CLV12 were ordered and an invoice has the 9, the 8 go to left_open.
      for (const auto& [name, quantity] : ordered)
        (is_shipped ? left_open : promised)[name] += std::max(quantity - shipped[at][name], 0.0);
    }
    EXPECT_EQ(customers(), owed);
    // A variety that no document names counts as 0 in these sums, so its figures must not have
    // moved. The 0.001 allows for sums of doubles.
    for (const auto& [name, now] : stock_of_all()) {
      EXPECT_NEAR(now.on_hand - first.at(name).on_hand, on_shelves[name], 0.001) << name;
      const double committed = now.committed - first.at(name).committed;
      // What is left of an order with an invoice may be committed or not, depending on whether it
      // was opened again. So the figure has to lie between promised alone and promised with
      // left_open: with 9 and 8, from 9 to 17.
      EXPECT_GE(committed, promised[name] - 0.001) << name;
      EXPECT_LE(committed, promised[name] + left_open[name] + 0.001) << name;
    }
    EXPECT_EQ(company.check(), "");
  }
};

TEST_F(shared_seed_documents, leave_each_customer_and_variety_with_what_they_say) {
  hire(stations);
  // N to the discount keeps sales at the listed prices, which the recount goes by. V leaves a
  // voided invoice in the table, where a later deed can take that back.
  company.before_sign_on =
      "pass Another user has just changed\npass has this record locked\npass has been used\n"
      "pass since it was taken over | Y\npass has no lines\npass Name error\npass alter voided\n"
      "pass Void or delete | V\npass Un-void or | U\npass refile anyway | Y\npass credit limit | Y\n"
      "pass Abandon | Y\npass waits for less | Y\npass exceed | Y\npass had another | Y\n"
      "pass Calculate a discount | N\npass Customer has Prebuy\npass Re-open | Y\npass greater than\n"
      "pass used at its former cost\npass has a quantity, but | Y\npass belong to customer\npass Nothing is "
      "open\npass below cost\npass special instructions\npass have come back | Y\n"
      "pass An invoice for this order has brought\n";
  // HOLT is new to the firm. He is entered as exempt because the recount knows no tax.
  std::string begun =
      "open AR\nenter HOLT | Holt Farm\nclick Account\ngo PRICECODE\nenter G\ngo EXEMPT\nenter Farm "
      "use\npress F10\n"
      "expect CODE empty\npress F9\n";
  for (const std::string& who : buyers)
    begun +=
        "open NV\nenter " + who + "\ngo QO:1\nenter 9 | CRN4210.4210-F\ngo QO:2\nenter 8 | SOY24.24-01\n" +
        "press F10\nexpect NA empty\npress F9\nopen KO\nenter " + who +
        "\ngo OQ:1\nenter 9 | SWG5.S1\ngo OQ:2\nenter 8 | CLV12.C3\npress F10\nexpect NA empty\npress F9\n";
  // Stops here if a step fails, since the clerks would have nothing to pick from.
  ASSERT_EQ(company.play(begun + "open VB\nenter BASIN | W1\ngo IN:1\nenter SOY24.24-01\ngo QR:1\nenter 40\n"
                                 "go UP:1\nenter 31.00\npress F10\nexpect NM empty"),
            "");
  // Checked once before the clerks begin, so that a wrong price or opening figure isn't taken for
  // a clash between them. EXPECT goes on after a failure, hence the return.
  expect_figures_follow_from_documents();
  if (HasFailure()) return;

  busy_clerk clerks[] = {{*this, 1, 0, stations}, {*this, 1, 1, stations}, {*this, 1, 2, stations}};
  work_at_once(company, clerks, 10, 1.5, [&] { expect_figures_follow_from_documents(); });
}

}

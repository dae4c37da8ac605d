// Three clerks work on the same invoices, orders and bills at the same time, with mistakes on the way, and
// now and then one of their stations is switched off. What customers owe, what lies on the shelves and what
// is promised follows from the documents that stand in the end, at the prices of the list. With TEST_SECONDS
// it goes on for that long; TEST_SEED chooses another run.
#include "get/items.h"
#include "tables/vb.h"
#include "tests/fixtures/clerks/at_once.h"

namespace {

// The clerks' bill numbers are spaced by this in new_bill, so it has to match the number of clerks
// that the test sets up.
constexpr int stations = 3;

struct sold_item {
  amount retail, for_farms;  // cents
  bool is_taxed;
};
// The map is sorted by name, so a roll of 0 picks FEED and one of 4 SHOVEL. The recount looks
// names up with at(), which throws for an item that isn't listed.
const std::map<std::string, sold_item> price_list = {{"SHOVEL", {2500, 2300, true}},
                                                     {"RAKE", {2000, 1850, true}},
                                                     {"GLOVES", {500, 460, true}},
                                                     {"HOSE", {4000, 3700, true}},
                                                     {"FEED", {1600, 1500, false}}};
const std::string farm = "MILLER";  // which pays no tax
const std::vector<std::string> buyers = {"BAKER", farm, "FISCHER"};

struct busy_clerk : clerk {
  using clerk::clerk;

  // Filled once at the start of day(), so what is filed during that day can't be picked from them
  // before the next.
  std::vector<std::string> sales = {}, orders = {}, bills = {};  // numbers
  // day() doesn't set this back, as a further day has to go on with fresh bill numbers.
  int bought = 0;

  static std::string put(const std::string& field, const std::string& text) {
    return "go " + field + "\nenter " + text + "\n";
  }
  std::string item() { return std::next(price_list.begin(), roll(std::ssize(price_list)))->first; }
  std::string quantity() { return std::to_string(1 + roll(12)); }
  // One that the others are likely to have on their screens, too.
  std::string shown(const std::string& screen, const std::vector<std::string>& numbers) {
    // The choice is among the first three numbers, or fewer if there are fewer. The list must not
    // be empty; the documents that the test files before the clerks begin see to that.
    return "open " + screen + "\n" +
           put(screen, numbers[roll(std::min(3, static_cast<int>(numbers.size())))]) + "expect @ = Select:\n";
  }
  // What is typed first is a mistake, one time in two.
  std::string customer() { return (roll(2) ? put("NM", one_of(buyers)) : "") + put("NM", one_of(buyers)); }
  std::string quantity_of(const std::string& field) {
    return (roll(2) ? put(field, quantity()) : "") + put(field, quantity());
  }
  // Two times in three the quantity changes, otherwise the item, which is typed twice so that the
  // second replaces the first. Lines go from 1 to 3, as many as new_sale and the opening documents
  // fill.
  std::string changed_line() {
    const std::string line = ":" + std::to_string(1 + roll(3));
    return roll(3) ? quantity_of("QO" + line) : put("IN" + line, item()) + put("IN" + line, item());
  }
  // The customer is typed again after the lines, so prices that are already there have to follow:
  // a shovel goes from 2500 to 2300 cents when BAKER becomes MILLER.
  std::string new_sale(const std::string& screen) {
    std::string steps = "open " + screen + "\n" + put("NM", one_of(buyers));
    for (const char* line : {":1", ":2", ":3"})
      steps += put(std::string("QO") + line, quantity() + " | " + item());
    return steps + changed_line() + customer();
  }
  // With places 0, 1 and 2 the first bills are W3, W4 and W5 and the next W6, W7 and W8. No two
  // clerks meet, and W1 stays with the opening bill.
  std::string new_bill() {
    return "open VB\n" + put("NM", "IRONWOOD | W" + std::to_string(++bought * stations + place)) +
           put("QO:1", quantity() + " | " + item()) + put("UP:1", "11.00");
  }
  // The rolls go from 0 to 10. Billing an order has two of them, and so has changing a line of a
  // sale, which takes 9 and 10 by default.
  std::string deed() {
    switch (roll(11)) {
      case 0: return new_sale("NV");
      case 1: return new_sale("KO");
      case 2: return new_bill();
      case 3:
      case 4: return "open NV\n" + put("KO", one_of(orders)) + (roll(2) ? quantity_of("QS:1") : "");
      case 5: return shown("KO", orders) + changed_line();
      case 6: return shown("VB", bills) + quantity_of("QR:1");
      case 7: return shown("NV", sales) + "press F8\n";  // voids it, or takes that back
      case 8: return shown("NV", sales) + "go NV\n" + customer();
      default: return shown("NV", sales) + changed_line();
    }
  }
  // The numbers have to be read before the first deed is made up. F10 files each deed, and F9 then
  // clears what was refused, so that the next one starts on an empty screen.
  std::string day(int deeds) {
    sales = numbers(T_INVOICE, nv::text::number);
    orders = numbers(T_ORDER, ko::text::number);
    bills = numbers(T_VB, vb::text::number);
    std::string steps;
    while (deeds--) steps += deed() + "wait " + std::to_string(1 + roll(200)) + "\npress F10 F9\n";
    return steps + "wait 300\n";
  }
};

struct shared_documents : invoice {
  // Here item and quantity are the fields to read, not amounts. Lines count from 1, those without
  // an item are skipped, and two lines of the same item add up.
  void count_goods(figures& sums, const record_buffer* r, int item, int quantity, int sign) const {
    for (int line = occ_count_values(r, item); line; --line)
      if (const mlDMA at = occ_value(r, item, line))
        add(sums, name_of(T_ITEM, at), sign * number_in(r, quantity, line) * quantity_one);
  }
  // Tax is taken once on the sum of the taxed goods, not line by line. For BAKER, 3 shovels and 2
  // of FEED are 7500 + 3200 = 10700 net, and 7% of 7500 is 525, which makes 11225. MILLER owes
  // 6900 + 3000 = 9900.
  static amount total(const std::string& customer, const figures& goods) {
    constexpr amount tax_percent = 7;
    amount net = 0, taxed = 0;
    for (const auto& [name, quantity] : goods) {
      const sold_item& item = price_list.at(name);
      const amount worth = quantity / quantity_one * (customer == farm ? item.for_farms : item.retail);
      net += worth;
      taxed += item.is_taxed && customer != farm ? worth : 0;
    }
    // Adding 50 before the division rounds half a cent up. That matters once a retail price isn't
    // in whole dollars: 2050 gives 143.5, and so 144.
    return net + (taxed * tax_percent + 50) / 100;
  }

  // Counts everything anew from the tables and keeps nothing between calls. Invoices come first,
  // since the orders need what was shipped on them. The tables are read one after the other, so
  // nobody may file anything meanwhile.
  void expect_figures_follow_from_documents() const {
    figures owed, on_shelves, promised, committed;
    std::map<mlDMA, figures> shipped;  // by order
    for (const mlDMA at : all(T_INVOICE)) {
      const record_ptr r = read_of(db, T_INVOICE, at);
      // A voided invoice stays in the table, but nobody owes it and its goods are back on the
      // shelves and on their order.
      if (fixed_int(r.get(), nv::fixed::flags) & nv::flags::voided) continue;
      figures goods;
      count_goods(goods, r.get(), nv::value::item, nv::text::shipped, 1);
      const std::string who = name_of(T_NAME, occ_value(journal_of(r.get()).get(), tj::value::name, 1));
      add(owed, who, total(who, goods));
      for (const auto& [name, quantity] : goods) {
        add(on_shelves, name, -quantity);
        // An invoice has one order for all its lines here. Sales without one gather under address
        // 0, which no order looks up.
        shipped[occ_value(r.get(), nv::value::order, 1)][name] += quantity;
      }
    }
    for (const mlDMA at : all(T_VB))
      count_goods(on_shelves, read_of(db, T_VB, at).get(), vb::value::item, vb::text::received, 1);
    for (const mlDMA at : all(T_ORDER)) {
      figures ordered;
      count_goods(ordered, read_of(db, T_ORDER, at).get(), ko::value::item, ko::text::ordered, 1);
      // Of 12 ordered, 5 and 4 shipped on two invoices leave 3. If 15 were shipped, it is 0 and
      // not -3, as too many on one order must not lessen what another is promised.
      for (const auto& [name, quantity] : ordered)
        add(promised, name, std::max<amount>(quantity - shipped[at][name], 0));
    }
    for (const auto& [name, item] : price_list)
      for (const get::stock_entry& e : get::committed_stock(read(T_ITEM, name).get()))
        add(committed, name, e.quantity);
    EXPECT_EQ(customers(), owed);
    EXPECT_EQ(stock(), on_shelves);
    EXPECT_EQ(committed, promised);
    EXPECT_EQ(company.check(), "");
  }
};

TEST_F(shared_documents, leave_each_customer_and_item_with_what_they_say) {
  hire(stations);
  // These are the messages that clerks in each other's way may get, with the answers to give. V
  // voids an invoice instead of deleting it, and Y to Abandon lets F9 clear a screen that couldn't
  // be filed.
  company.before_sign_on =
      "pass Another user has just changed\npass has this record locked\npass has been used\n"
      "pass since it was taken over | Y\npass has been completed\npass has no lines\npass Name error\npass "
      "alter voided\n"
      "pass Void or delete | V\npass Un-void or | U\npass refile anyway | Y\npass credit limit | Y\n"
      "pass Abandon | Y\npass backordered\npass waits for less | Y\npass Insufficient\npass had another | Y\n"
      "pass brings his own terms\npass belong to customer\npass needs the new customer | N\n"
      "pass An invoice for this order has brought\n";
  std::string first;
  for (const char* screen : {"NV", "KO"})
    for (const std::string& who : buyers)
      first += std::string("open ") + screen + "\nenter " + who + " | | 9 | RAKE | 8 | HOSE | 7 | FEED\n" +
               filed + "press F9\n";
  ASSERT_EQ(company.play(first + "open VB\nenter IRONWOOD | W1\ngo QO:1\nenter 40 | RAKE\n" + filed), "");

  // One clerk for each station, told apart by 0, 1 and 2. Another station needs another entry
  // here.
  busy_clerk clerks[] = {{*this, 1, 0, stations}, {*this, 1, 1, stations}, {*this, 1, 2, stations}};
  work_at_once(company, clerks, 10, 1.5, [&] { expect_figures_follow_from_documents(); });
}

}

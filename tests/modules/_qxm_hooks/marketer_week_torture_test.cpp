// A marketer's weeks by chance: orders, their nurseries' bills, invoices, receipts and checks, with mistakes
// that are put right. Once all is delivered and paid, everybody has what is his.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run.
#include <chrono>
#include <random>
#include <set>

#include "marketer.h"
#include "tables/bq.h"
#include "tables/vb.h"

namespace {

// Plays random weeks of a flower marketer against a company's screens and keeps its own tally of
// what was typed. Each deed draws from one seeded generator, updates the tally in orders, customer
// and credits, and plays the matching steps, so whoever changes a deed has to change both alike.
// After the last deed, end() invoices and pays what is left. Then the tally is priced and compared
// with the bills, payments and stock in the company's records.
const std::map<std::string, std::string> growers = {
    {"ROSE-RED", "01"}, {"ROSE-PNK", "01"}, {"ROSE-YEL", "01"}, {"CASE-SUN", "01"},
    {"CARN-RED", "02"}, {"CARN-WHT", "02"}, {"MUM-WHT", "03"}};
// Chance decides which of these messages come up, so plays() puts the whole list before each
// script. What stands after a bar is the answer to give.
const std::string may_hear =
    "station QX-1\npass Send it again | Y\npass processed locally\npass backorder\npass Fax and/or | N\n"
    "pass credit limit | Y\npass has been used\npass waits for less | Y\n"
    "pass written\npass than it is owed now\npass match purchase order\npass Create disb | Y\n"
    "pass and write another | Y\npass too much for other | Y\npass this receipt leaves him | Y\n"
    "pass more than they do now | Y\n"
    "pass The total of cash\npass Document is paid | Y\npass Void or delete | D\npass put right since\n"
    "pass may not charge on account\npass is over | Y\n";

// Lines on the screen count from 1, so callers add 1 to an index: lines[2] is reached by at("QO",
// 3), which gives "go QO:3".
std::string at(const char* label, int line) {
  return "go " + std::string(label) + ":" + std::to_string(line) + "\n";
}
const std::string files = "press F10\nexpect NM empty\n";

struct order_line {
  std::string item;
  int quantity;
  // Both start at zero, so putting a fresh line() in place of an old one forgets them. That's why
  // new_order() sets them after its correction and not before.
  int freight = 0, commission = 0;  // cents for each
};

struct credit {  // for bad flowers
  std::string order, invoice, nursery;
  int cents;
};

struct week {
  marketer_books firm;
  std::mt19937 dice;
  std::string told = "";
  std::map<std::string, std::string> customer = {};  // by order
  // What each order should hold by now, invoiced or not. shares_of() works out the expected money
  // from this alone, so a change that wasn't played must not stay here.
  std::map<std::string, std::vector<order_line>> orders = {};
  std::map<std::string, credit> credits = {};  // by the memo's number

  static std::string money(int cents) {
    // The last two digits are taken one by one to keep the zeros: 1234 gives "12.34" and 5 gives
    // "0.05". Meant for amounts that aren't negative.
    return std::to_string(cents / 100) + "." + std::to_string(cents / 10 % 10) + std::to_string(cents % 10);
  }
  // Gives 0 to sides - 1. Sides must not be 0, so callers with a list make sure first that it
  // isn't empty.
  int roll(int sides) { return static_cast<int>(dice() % static_cast<unsigned>(sides)); }
  // The 7 is the number of entries in growers and has to follow it. Within braces the item is
  // drawn before the quantity, so a seed means the same with any compiler.
  order_line line() { return {std::next(growers.begin(), roll(7))->first, 1 + roll(25)}; }

  // The steps are noted before they are played, so a failure prints the whole week up to and
  // including the script that was refused. False tells the caller to give up the week.
  bool plays(const std::string& steps) {
    told += "---\n" + steps;
    const std::string refused = firm.company.play(may_hear + steps);
    EXPECT_EQ(refused, "") << told;
    return refused.empty();
  }
  static std::string typed(const order_line& l) {
    return "enter " + std::to_string(l.quantity) + " | " + l.item + "\n";
  }
  // Filing an order brings one popup for each nursery in it, not for each line. ROSE-RED, ROSE-PNK
  // and MUM-WHT come from 01, 01 and 03, so two popups are expected before the screen is empty.
  std::string sends(const std::string& order) {
    std::set<std::string> nurseries;
    for (const order_line& l : orders[order]) nurseries.insert(growers.at(l.item));
    std::string steps = "press F10\n";
    for (std::size_t n = nurseries.size(); n; --n) steps += "expect screen QXF_POPUP_1\npress F7\n";
    return steps + "expect NM empty\n";
  }

  std::vector<std::string> invoices_of(const std::string& order) {
    std::vector<std::string> numbers;
    for (const mlDMA address : firm.all(T_INVOICE)) {
      const record_ptr r = read_of(firm.db, T_INVOICE, address);
      if (firm.name_of(T_ORDER, occ_value(r.get(), nv::value::order, 1)) == order)
        numbers.push_back(text_in(r.get(), nv::text::number));
    }
    return numbers;
  }
  std::vector<std::string> receipts() {
    std::vector<std::string> numbers;
    for (const mlDMA address : firm.all(T_CR)) numbers.push_back(firm.name_of(T_CR, address));
    return numbers;
  }
  // Looks through the lines of all receipts for the invoice's address. One line is enough; the
  // amount isn't compared.
  bool is_paid(const std::string& invoice) {
    for (const mlDMA a : firm.all(T_CR)) {
      const record_ptr r = read_of(firm.db, T_CR, a);
      for (int n = occ_count_values(r.get(), cr::value::paid); n; --n)
        if (occ_value(r.get(), cr::value::paid, n) == firm.address_of(T_INVOICE, invoice)) return true;
    }
    return false;
  }

  bool new_order() {
    // The number isn't typed but foretold: the company has to count its orders from QX100 without
    // gaps. It must be taken before orders[number] adds the entry, or it would be one too high.
    const std::string number = "QX" + std::to_string(100 + orders.size());
    auto& lines = orders[number];
    for (int n = 1 + roll(3); n; --n) lines.push_back(line());
    customer[number] = std::array{"GROVE", "PANTRY", "POSY"}[roll(3)];
    std::string steps = "open KO\nenter " + customer[number] + " | PO\ngo QO:1\n";
    for (const order_line& l : lines) steps += typed(l);
    if (!roll(2)) {  // put right at once
      const int n = roll(static_cast<int>(lines.size()));
      // The tally takes the new line at once, while the script still types the old one first and
      // then goes back to overwrite item and quantity.
      lines[n] = line();
      steps += at("IN", n + 1) + "enter " + lines[n].item + "\n" + at("QO", n + 1) + "enter " +
               std::to_string(lines[n].quantity) + "\n";
    }
    if (!roll(2)) {
      order_line& l = lines[0];
      l.freight = 25 * roll(4);
      l.commission = 15 * roll(2);
      steps += "click Shipping\ngo #4:1\nenter " + money(l.freight) + "\ngo #6:1\nenter " +
               money(l.commission) + "\nclick Order\n";
    }
    return plays(steps + sends(number));
  }
  // Changes the quantity or item of one line or adds a line, first in the tally and then on the
  // screen. A case that needs only a quantity or an item still draws a whole line and drops the
  // rest.
  bool change_order(const std::string& number) {
    auto& lines = orders[number];
    std::string steps = "open KO\ngo KO\nenter " + number + "\nexpect @ = Select:\n";
    const int n = roll(static_cast<int>(lines.size()));
    std::set<std::string> before, after;
    for (const order_line& l : lines) before.insert(growers.at(l.item));
    const auto as_before = lines;
    switch (roll(3)) {
      case 0:
        lines[n].quantity = line().quantity;
        steps += at("QO", n + 1) + "enter " + std::to_string(lines[n].quantity) + "\n";
        break;
      case 1:
        lines[n].item = line().item;
        steps += at("IN", n + 1) + "enter " + lines[n].item + "\n";
        break;
      default:
        lines.push_back(line());
        steps += at("QO", static_cast<int>(lines.size())) + typed(lines.back());
    }
    for (const order_line& l : lines) after.insert(growers.at(l.item));
    // Each nursery that was in the order has to stay in it. With lines from 01 and 03, turning the
    // only 03 line into CARN-RED leaves 01 and 02, so the tally is put back and nothing is played.
    // A nursery that is new to the order does no harm.
    if (!std::ranges::includes(after, before)) {  // its bill would have to be voided by hand
      lines = as_before;
      return true;
    }
    return plays(steps + sends(number));
  }
  // One item line with a quantity still open is enough. An order invoiced in part therefore stays
  // open and can be invoiced again.
  bool is_open(const std::string& order) {
    const record_ptr r = firm.read(T_ORDER, order);
    for (int n = occ_count_values(r.get(), ko::value::item); n; --n)
      if (quantity_of(occ_text(r.get(), ko::text::open, n))) return true;
    return false;
  }
  bool invoice(const std::string& order, bool in_part = false) {
    // In part means that 1 is typed as the shipped quantity of the first line; the others keep
    // what the screen proposes.
    return plays("open NV\nenter " + customer[order] + "\ngo KO\nenter " + order + "\n" +
                 (in_part ? "go QS:1\nenter 1\n" : "") + files);
  }
  // The invoice follows its order when that was changed after it.
  bool invoice_anew(const std::string& order, const std::string& number) {
    return plays("open NV\ngo NV\nenter " + number +
                 "\nexpect @ = Select:\npress F8\nexpect @ = Add:\ngo NM\nenter " + customer[order] +
                 "\ngo KO\nenter " + order + "\n" + files);
  }
  // Corrects the price on one bill of this order to 2.00, 3.00 or 4.00. The tally needs no change,
  // since what nurseries are owed is read from the bills at the end.
  bool bill_price(const std::string& order) {
    for (const mlDMA a : firm.all(T_VB)) {
      const record_ptr r = read_of(firm.db, T_VB, a);
      const std::string bought = firm.name_of(T_BQ, occ_value(r.get(), vb::value::order, 1));
      // Purchase orders are found by the sales order's number at their beginning. A week has at
      // most 14 orders, QX100 to QX113, so no number is the beginning of another. Each bill that
      // fits is passed over half the time, and if all are, nothing is played.
      if (!bought.starts_with(order) || roll(2)) continue;
      return plays("open VB\ngo VB\nenter " + text_in(r.get(), vb::text::number) +
                   "\nexpect @ = Select:\ngo UP:1\nenter " + std::to_string(2 + roll(3)) + ".00\n" + files);
    }
    return true;
  }
  // Puts all the invoices on one receipt, one to a line. They should all be owed by the same
  // customer, as the receipt has one name.
  bool pay(const std::vector<std::string>& invoices, const std::string& who) {
    std::string steps = "open CR\ngo NM\nenter " + who + "\n";
    int n = 0;
    for (const std::string& number : invoices) steps += at("NV", ++n) + "enter " + number + "\n";
    return plays(steps + files + "press F12\nwait 300\n");
  }

  std::string who_owes(const std::string& invoice) {
    // The customer is taken from the first line of the invoice's journal entry, that is, from whom
    // the books hold liable.
    return firm.name_of(
        T_NAME, occ_value(firm.journal_of(firm.read(T_INVOICE, invoice).get()).get(), tj::value::name, 1));
  }
  bool is_memo(mlDMA address) {
    return fixed_int(read_of(firm.db, T_INVOICE, address).get(), nv::fixed::flags) & nv::flags::credit_memo;
  }
  // Credit memos lie among the invoices and have to be left out, or they would be paid like one.
  std::vector<std::string> unpaid_of(const std::string& who) {
    std::vector<std::string> all;
    for (const mlDMA address : firm.all(T_INVOICE))
      if (const std::string number = firm.name_of(T_INVOICE, address);
          !is_memo(address) && !is_paid(number) && who_owes(number) == who)
        all.push_back(number);
    return all;
  }

  // The customer wants more of what an order's nurseries grow, after he has paid for the first flowers.
  bool add_to_order(const std::string& order) {
    auto& lines = orders[order];
    const order_line more = line();
    // Drawn flowers from a nursery that isn't in the order yet are dropped, before the tally is
    // touched.
    if (std::ranges::none_of(
            lines, [&](const order_line& l) { return growers.at(l.item) == growers.at(more.item); }))
      return true;
    lines.push_back(more);
    return plays("open KO\ngo KO\nenter " + order + "\nexpect @ = Select:\n" +
                 at("QO", static_cast<int>(lines.size())) + typed(more) + sends(order));
  }
  // Takes the receipt off the books and enters one for the same invoices. The list has to be read
  // before F8, and it must not be empty, because the customer is found by its first invoice.
  bool type_receipt_again(const std::string& number) {
    const record_ptr r = firm.read(T_CR, number);
    std::vector<std::string> paid;
    for (int n = 1; n <= occ_count_values(r.get(), cr::value::paid); ++n)
      paid.push_back(firm.name_of(T_INVOICE, occ_value(r.get(), cr::value::paid, n)));
    return plays("open CR\ngo NO\nenter " + number + "\nexpect @ = Select:\npress F8\nexpect NM empty\n") &&
           pay(paid, who_owes(paid[0]));
  }

  bool give_credit(const std::string& order, const std::string& invoice) {
    const order_line& bad = orders[order][0];
    // Between 0.25 and 2.00, charged to the nursery that grew the order's first line.
    const credit c{order, invoice, growers.at(bad.item), 25 * (1 + roll(8))};
    if (!plays("open ARMEMO\nenter " + customer[order] + "\ngo DS:1\nenter Bad flowers\ngo UP:1\nenter " +
               money(c.cents) + "\ngo AC:1\nenter 4010\nclick Nurseries\ngo #0:1\nenter " + c.nursery +
               "\nclick Details\ngo TO\nenter " + invoice + "\n" + files))
      return false;
    // The company gives the memo its number, so the new one is found as the only memo that credits
    // doesn't know yet. This works as long as each memo is noted right after it was made.
    for (const mlDMA address : firm.all(T_INVOICE))
      if (const std::string number = firm.name_of(T_INVOICE, address);
          is_memo(address) && !credits.contains(number))
        credits[number] = c;
    return true;
  }
  bool correct_credit() {
    // A reference into the map: the new amount has to land in credits itself, since shares_of()
    // and the nurseries' shares are reckoned from it. The caller makes sure that there is a
    // credit.
    auto& [number, c] = *std::next(credits.begin(), roll(static_cast<int>(credits.size())));
    if (is_paid(c.invoice)) return true;  // the customer would have too much
    c.cents = 25 * (1 + roll(8));
    return plays("open ARMEMO\ngo NV\nenter " + number + "\nexpect @ = Select:\ngo UP:1\nenter " +
                 money(c.cents) + "\n" + files);
  }

  // True means that nothing went wrong, also when there was nothing to do. The first two deeds are
  // always new orders, and later about one in four is.
  bool deed() {
    if (orders.size() < 2 || !roll(4)) return new_order();
    const std::string order = "QX" + std::to_string(100 + roll(static_cast<int>(orders.size())));
    const std::vector<std::string> invoices = invoices_of(order), unpaid = unpaid_of(customer[order]),
                                   paid = receipts();
    if (!credits.empty() && !roll(6)) return correct_credit();
    const bool has_credit =
        std::ranges::any_of(credits, [&](const auto& c) { return c.second.order == order; });
    // An order gets one credit at most: once it has one, five sides give 0 to 4 and case 5 can't
    // come up. Case 4 is the default, which pays all that the customer owes.
    switch (roll(has_credit ? 5 : 6)) {
      case 0:
        if (invoices.empty()) return change_order(order);
        // Only a single unpaid invoice without a credit can be typed anew. In the other cases the
        // order may only grow, so that what was invoiced stays covered.
        if (invoices.size() > 1 || has_credit || is_paid(invoices[0])) return add_to_order(order);
        return change_order(order) && invoice_anew(order, invoices[0]);
      case 1: return !is_open(order) || invoice(order, !roll(3));
      case 2: return bill_price(order);
      case 3: return paid.empty() || type_receipt_again(paid[roll(static_cast<int>(paid.size()))]);
      case 5: return invoices.empty() || is_paid(invoices[0]) || give_credit(order, invoices[0]);
      default: return unpaid.empty() || pay(unpaid, customer[order]);
    }
  }
  // Ships what is still open, then collects from each customer. The order matters, as the invoices
  // made first have to be among those paid.
  bool end() {
    for (const auto& [order, lines] : orders)
      if (is_open(order) && !invoice(order)) return false;
    for (const char* who : {"GROVE", "PANTRY", "POSY"})
      if (const auto unpaid = unpaid_of(who); !unpaid.empty() && !pay(unpaid, who)) return false;
    // A bill that fell after it was paid comes off the next check.
    const std::string last = "QX" + std::to_string(100 + orders.size());
    // One item from each of the nurseries 01, 02 and 03, in large quantities, so that each has a
    // new bill from which an earlier overpayment can be taken.
    orders[last] = {{"CASE-SUN", 60}, {"CARN-RED", 300}, {"MUM-WHT", 300}};
    customer[last] = "GROVE";
    std::string steps = "open KO\nenter GROVE | PO\ngo QO:1\n";
    for (const order_line& l : orders[last]) steps += typed(l);
    if (!plays(steps + sends(last)) || !invoice(last) || !pay(unpaid_of("GROVE"), "GROVE")) return false;
    std::string again = "open CR\n";
    for (const std::string& receipt : receipts())
      again += "go NO\nenter " + receipt + "\nexpect @ = Select:\npress F12\nwait 300\n";
    return plays(again + "press F6\n" + again);
  }
};

// Of what the customers pay for all orders. A: shops, B: chains.
figures shares_of(const week& w) {
  const std::map<std::string, std::array<int, 2>> prices = {
      {"ROSE-RED", {10'00, 9'25}},  {"ROSE-PNK", {9'50, 8'75}}, {"ROSE-YEL", {9'50, 8'75}},
      {"CASE-SUN", {92'00, 84'00}}, {"CARN-RED", {6'00, 5'50}}, {"CARN-WHT", {6'00, 5'50}},
      {"MUM-WHT", {4'50, 4'10}}};
  figures shares;
  for (const auto& [order, lines] : w.orders) {
    const std::string& customer = w.customer.at(order);
    for (const order_line& l : lines) {
      // The price break holds for shops and chains alike: 20 ROSE-RED for GROVE cost 20 * 9.00 =
      // 180.00, while 19 cost 19 * 9.25 = 175.75.
      const bool has_break = l.item == "ROSE-RED" && l.quantity >= 20;
      // Index 1, the chain's price, is for GROVE only. Freight and commission aren't added to
      // "all", because they are paid out of the price.
      add(shares, "all", l.quantity * (has_break ? 9'00 : prices.at(l.item)[customer == "GROVE"]));
      if (customer != "POSY") add(shares, "FASTLANE", l.freight * l.quantity);  // has a truck of her own
      add(shares, "BROKER", l.commission * l.quantity);
    }
  }
  for (const auto& [number, c] : w.credits) add(shares, "all", -c.cents);
  return shares;
}

void expect_all_have_their_shares(const week& w) {
  figures owed, received;  // by nursery, by item
  for (const mlDMA address : w.firm.all(T_VB)) {
    const record_ptr bill = read_of(w.firm.db, T_VB, address);
    const mlDMA nursery = occ_value(w.firm.journal_of(bill.get()).get(), tj::value::name, 1);
    // What is owed stands in the books as a negative amount, so the sign is turned to make it
    // comparable with payments.
    add(owed, w.firm.name_of(T_NAME, nursery), -w.firm.posted(bill.get(), vb::text::account_posting));
    for (int n = occ_count_values(bill.get(), vb::value::item); n; --n)
      add(received, w.firm.name_of(T_ITEM, occ_value(bill.get(), vb::value::item, n)),
          quantity_of(occ_text(bill.get(), vb::text::received, n)));
  }
  // What the nurseries billed as received must be what the customers ordered, item by item, so
  // nothing may remain after subtracting.
  for (const auto& [order, lines] : w.orders)
    for (const order_line& l : lines) add(received, l.item, -l.quantity * quantity_one);
  EXPECT_EQ(received, figures());

  for (const auto& [number, c] : w.credits) add(owed, c.nursery, -c.cents);
  figures paid = w.firm.paid(), shares = shares_of(w);
  amount all = 0;
  // Every cent the customers paid must have gone to somebody. This sum is exact, while the single
  // nurseries below have some room for rounding.
  for (const auto& [who, cents] : paid) all += cents;
  EXPECT_EQ(all, shares["all"]);
  for (const char* who : {"FASTLANE", "BROKER"}) EXPECT_EQ(paid[who], shares[who]) << who;
  constexpr amount rounding = 5, commission = 5;  // cents, percent
  // A nursery gets 95 percent of its bills less its credits: of 200.00 owed, 190.00, give or take
  // 5 cents. The credits must have been taken off before the percentage.
  for (const auto& [nursery, cents] : owed)
    EXPECT_LE(std::abs(paid[nursery] - cents * (100 - commission) / 100), rounding) << nursery;
  EXPECT_EQ(w.firm.customers(), figures());
  EXPECT_EQ(w.firm.stock(), figures());
  EXPECT_EQ(w.firm.company.check(), "");
}

TEST(marketer, has_weeks_after_which_everybody_has_got_his_share) {
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 1));
  // The time is looked at between weeks only, so a week once begun is finished. Each seed gets a
  // new company, and a failure names its seed, with which TEST_SEED repeats that week first.
  for (unsigned seed = from_environment("TEST_SEED", 1); std::chrono::steady_clock::now() < end; ++seed) {
    week w{.dice = std::mt19937(seed)};
    SCOPED_TRACE("TEST_SEED=" + std::to_string(seed));
    // Between 6 and 13 deeds. The count is drawn from the week's own dice, so it belongs to the
    // seed too.
    for (int deeds = 6 + w.roll(8); deeds; --deeds)
      if (!w.deed()) return;
    if (!w.end()) return;
    SCOPED_TRACE(w.told);
    expect_all_have_their_shares(w);
    if (testing::Test::HasFailure()) return;
  }
}

}

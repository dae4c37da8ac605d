// The till, worked by a cashier on the sample company, and what the books say afterwards.
#include <map>
#include <regex>
#include <set>
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "get/common.h"
#include "get/get.h"
#include "rightskit/rightskit.h"
#include "seriesdefs/seriesdefs.h"
#include "slotio/items.h"
#include "tables/card_payment.h"
#include "tables/defaults.h"
#include "tables/ee.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "tests/fixtures/dying_station.h"
#include "tests/fixtures/pole_display.h"
#include "tests/fixtures/print_service.h"
#include "tests/fixtures/session.h"
#include "textops/textops.h"

namespace {

constexpr const char *drawer = "1010", *cards = "1050";

std::string money(amount cents) {
  char text[32];
  std::snprintf(text, sizeof text, "%s%ld.%02ld", cents < 0 ? "-" : "", std::abs(cents) / 100,
                std::abs(cents) % 100);
  return text;
}

struct shop : sample_company {
  explicit shop(const std::string& option = "") {
    const int db = open();
    record_ptr settings(rconel(db, defaults::record));
    char hash[100];
    hash_password("boss", hash, sizeof hash - 1);
    occ_put_text(settings.get(), defaults::text::settings, defaults::settings::supervisor_password, hash);
    if (!option.empty()) occ_insert(settings.get(), defaults::text::options, 1, option.c_str());
    rcwrtd(db, settings);
    close();
  }

  template <class Visit>
  void each(const char* table, Visit visit) {
    const int db = open();
    for (mlDMA at = mlfirst(db, dadfil(db, table)); at; at = mlget(db, at, 1))
      visit(record_ptr(rcred(db, at)).get());
  }

  // What the sales have posted, by account.
  std::map<std::string, amount> posted(const char* since = "") {
    std::map<std::string, amount> sums;
    each(tj::table, [&](record_buffer* r) {
      if (fixed_int(r, tj::fixed::kind) != tj::kind::sales_invoice ||
          fixed_int(r, tj::fixed::flags) & tj::flags::voided ||
          fixed_int(r, tj::fixed::date) < date_text_to_day(since))
        return;
      for (int n = occ_count(r, tj::text::amount); n > 0; --n)
        sums[get::number_of(T_GL, occ_value(r, tj::value::account, n))] += number_in(r, tj::text::amount, n);
    });
    return sums;
  }

  // By account and department, until that day.
  std::map<std::string, amount> posted_to_departments(const char* until) {
    std::map<std::string, amount> sums;
    each(tj::table, [&](record_buffer* r) {
      if (fixed_int(r, tj::fixed::flags) & tj::flags::voided ||
          fixed_int(r, tj::fixed::date) > date_text_to_day(until))
        return;
      for (int n = occ_count(r, tj::text::amount); n > 0; --n)
        sums[get::number_of(T_GL, occ_value(r, tj::value::account, n)) +
             get::number_of(T_GL, occ_value(r, tj::value::centre_1, n))] += number_in(r, tj::text::amount, n);
    });
    std::erase_if(sums, [](const auto& sum) { return !sum.second; });
    return sums;
  }

  amount stock(const char* item) {
    open();
    return on_hand(get::read(T_ITEM, get::find_exact(T_ITEM, 1, item)).get()) / quantity_one;
  }

  void set_devices(const std::string& preferences) const { set_station("POS PREFS T1=" + preferences); }

  std::string log() const { return contents(folder / "quorvald/kelmar.log"); }
};

// A day -----------------------------------------------------------------------------------------------------

struct item {
  const char *name, *code;
  amount price;
  bool taxed;
};
constexpr item items[] = {{"SHOVEL", "420000000372", 2500, true},
                          {"RAKE", "420000000747", 2000, true},
                          {"GLOVES", "420000001119", 500, true},
                          {"FEED", "420000002222", 1600, false}};
constexpr const item &gloves = items[2], &feed = items[3];

// The cashier's keys, and his own count of what they come to.
struct day {
  std::string keys = "open POS\n";
  amount in_drawer = 0, by_cards = 0, tax = 0;
  std::map<std::string, amount> sold;

  void add(const std::string& steps) { keys += steps + "\n"; }
  amount total_of(amount taxed, amount free) {
    const amount due = (taxed * 7 + (taxed < 0 ? -50 : 50)) / 100;
    tax += due;
    add("expect GT = " + money(taxed + free + due));
    return taxed + free + due;
  }
  amount scan(int n) {
    amount sum[2] = {};
    for (const item* it : {&items[n % 4], &gloves, &items[n / 4 % 4]}) {
      add(std::string("enter ^") + it->code);
      sum[it->taxed] += it->price;
      ++sold[it->name];
    }
    return total_of(sum[true], sum[false]);
  }
  amount override_price(amount price) {
    add("enter FEED\ngo UP:1\nenter " + money(price) + "\nmessage supervisor password\nanswer boss");
    ++sold[feed.name];
    return total_of(0, price);
  }
  amount take_back(const item& it) {
    add(std::string("press Shift+Tab\nenter -2 | ") + it.name);
    sold[it.name] -= 2;
    return total_of(-2 * it.price, 0);
  }
  void pay_cash(amount total) {
    add("press F5\nenter 100.00\nexpect CD = " + money(10000 - total) + "\npress F10");
    in_drawer += total;
  }

  void sale(int n) {
    switch (n % 10) {
      case 1:
        in_drawer += scan(n);
        add("press F6\nexpect BY:1 = 1\npress F10");
        break;
      case 2:
      case 3:
        by_cards += scan(n);
        add("press F7");
        break;
      case 4:
        by_cards += scan(n) - 700;
        in_drawer += 700;
        add("press F5\nenter 7.00\npress F7");
        break;
      case 5: pay_cash(override_price(1200 + n)); break;
      case 6:
        if (n % 20 == 6) {
          in_drawer += take_back(items[0]);
          add("press F10");
        } else {
          by_cards += take_back(items[1]);
          add("press Shift+F6");
        }
        break;
      case 7: {  // the card is refused, or the terminal gives no answer, or dies
        const char* const answers[] = {"DECLINED", "TIMEOUT", "ERROR"};
        const amount total = override_price(1501 + n % 3);
        add(std::string("press F7\nexpect AN:1 = ") + answers[n % 3] +
            "\npress F7 F10\nmessage The card was not accepted\nanswer");
        pay_cash(total);
        break;
      }
      default: pay_cash(scan(n));
    }
    add("expect NV = " + std::to_string(1002 + n));
  }
};

TEST(till, ends_its_day_with_drawer_journal_stock_and_cards_in_agreement) {
  constexpr int sales = 200;
  shop s;
  std::map<std::string, amount> left;
  for (const item& it : items) left[it.name] = s.stock(it.name);
  s.close();
  day d;
  for (int n = 0; n < sales; ++n) d.sale(n);
  ASSERT_EQ(s.play(d.keys), "");
  EXPECT_EQ(s.check(), "");

  auto posted = s.posted();
  EXPECT_EQ(posted[drawer], d.in_drawer);
  EXPECT_EQ(posted[cards], d.by_cards);
  EXPECT_EQ(posted["2100"], -d.tax);
  for (const item& it : items) EXPECT_EQ(s.stock(it.name), left[it.name] - d.sold[it.name]) << it.name;

  // Each approval of the terminal stands on exactly one invoice, and no other does.
  std::multiset<std::string> approved, recorded;
  const std::string log = s.log();
  const std::regex approval(R"(Card \w+ (\S+), invoice (\d+): ACCEPT (\w+))");
  for (std::sregex_iterator at(log.begin(), log.end(), approval), end; at != end; ++at)
    approved.insert(at->format("$2 $1 $3"));
  int invoices = 0;
  s.each(nv::table, [&](record_buffer* r) {
    ++invoices;
    for (int n = occ_count(r, nv::text::tendered); n > 0; --n)
      if (text_in(r, nv::text::paid_by, n) == "2")
        recorded.insert(text_in(r, nv::text::number) + " " + money(number_in(r, nv::text::tendered, n)) +
                        " " + text_in(r, nv::text::payment_reference, n));
  });
  EXPECT_EQ(invoices, sales);
  EXPECT_EQ(approved.size(), 70u);
  EXPECT_EQ(approved, recorded);
}

// Single sales ----------------------------------------------------------------------------------------------

TEST(till, keeps_price_discount_and_amount_in_step_and_overrides_for_the_supervisor) {
  shop s;
  EXPECT_EQ(s.play(R"(open POS
press Shift+Tab
enter 4 | SHOVEL
go UP:1
enter 1.00
message supervisor password
answer
expect UP:1 = 25.00
expect AM:1 = 100.00
go DP:1
enter 10
message supervisor password
answer boss
expect UD:1 = 10.00
expect AM:1 = 90.00
go AM:1
enter 80
message supervisor password
answer boss
expect DP:1 = 20.00
expect UP:1 = 25.00
enter ^420000000372
expect QS:1 = 5
expect AM:1 = 100.00
enter ^420000001119
go UP:2
enter 4.00
message supervisor password
answer boss
enter ^420000001119
expect AM:2 = 8.00
press Up
press Ctrl+Del
go DI
enter 50
message supervisor password
answer boss
go IN:2
enter RAKE
go PC:2
enter B
expect AM:1 = 62.50
expect AM:2 = 9.25
expect GT = 76.77
press F10 F2
expect NV = 1001
expect DP:1 = 50.00
expect UD:2 = 9.25
expect TEN:1 = 76.77
expect DN:6 = Terms: CASH
press F11
enter ^999999
message No item has the code
answer
expect IN:1 empty
enter 420000001111
message No item has the code
answer
expect IN:1 empty
enter BEDKIT
go QS:1
enter 2
expect QS:2 = 20
go IN:4
enter | Sharpening | 4
message supervisor password
answer boss
expect at IN:5
go IN:1
press Ctrl+Del
expect UP:1 = 5.00
expect SU = 114.00
press F11
message Abandon your changes
answer Y)"),
            "");
}

// The rake was scanned before he was known.
TEST(till, gives_a_customer_his_discount_once) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n",
                    anew = "press F11\nmessage Abandon\nanswer Y\n",
                    twenty = "go DI\nenter 20\n" + by_supervisor;
  EXPECT_EQ(
      shop().play(
          "open POS\nenter RAKE\ngo NM\nenter OAKS\nexpect AM:1 = 18.00\ngo IN:2\nenter SHOVEL\n"
          "expect AM:2 = 22.50\n" +
          twenty + "expect AM:1 = 16.00\nexpect AM:2 = 20.00\ngo DI\nenter 10\n" + by_supervisor +
          "expect AM:1 = 18.00\nexpect AM:2 = 22.50\n" + anew + twenty +
          "go IN:1\nenter RAKE\nexpect AM:1 = 16.00\ngo NM\nenter OAKS\nexpect AM:1 = 16.00"),  // of all
      "");
}

TEST(till, takes_the_discount_of_a_stored_sale_off_what_is_added_to_it) {
  const std::string filed = "press F10\nexpect NM empty\n";
  EXPECT_EQ(shop().play("pass Cash Amount | N\nopen POS\ngo NM\nenter OAKS\ngo DI\nenter 20\n"
                        "message supervisor password\nanswer boss\ngo IN:1\nenter RAKE\n" +
                        filed + "open NV\ngo NV\nenter 1001\ngo BQ\nenter P-78\n" + filed +
                        "open POS\npress F2\ngo IN:2\nenter SHOVEL\nexpect AM:2 = 20.00\n" + filed +
                        "go NM\nenter OAKS\ngo IN:1\nenter RAKE\n" + filed +
                        "press F2\ngo NM\nenter BAKER\ngo IN:2\nenter SHOVEL\nexpect AM:2 = 25.00"),
            "");
}

// The screen of invoices has his 10 percent in the price.
TEST(till, takes_a_discount_once_off_what_was_sold_on_an_invoice) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n";
  EXPECT_EQ(shop().play("pass Cash Amount | N\nopen NV\nenter OAKS\ngo QO:1\nenter 2 | HOSE | 3 | MULCH\n"
                        "expect UP:1 = 36.00\npress F10\nexpect NM empty\nopen POS\npress F2\n"
                        "expect UP:1 = 40.00\nexpect AM:1 = 72.00\ngo QS:2\nenter 12\nexpect AM:2 = 54.00\n"
                        "go DI\nenter 15\n" +
                        by_supervisor + "expect AM:1 = 68.00\ngo DI\nenter 10\n" + by_supervisor +
                        "expect AM:1 = 72.00"),
            "");
}

TEST(till, leaves_to_be_delivered_what_an_invoice_still_owes) {
  const std::string filed = "press F10\nexpect NM empty\n";
  EXPECT_EQ(
      shop().play(
          "pass backordered\npass Cash Amount | N\nopen NV\nenter OAKS\ngo QO:1\nenter 5 | HOSE\ngo QS:1\n"
          "enter 3\n" +
          filed + "open POS\npress F2\ngo DS:1\nenter , green\n" + filed +
          "open NV\npress F2\nexpect DS:1 = Rubber hose, 75 ft, green\nexpect QO:1 = 5\nexpect QS:1 = 3"),
      "");
}

TEST(till, charges_whoever_is_named_after_the_goods_his_own_prices) {
  shop s;
  ASSERT_EQ(s.play("open POS\npass Cash Amount | N\ngo NM\nenter BAKER\ngo IN:1\nenter SHOVEL\ngo NM\n"
                   "enter GREEN\npress F12\nexpect WG = 23.32\npress F10\nexpect NV = 1002\n"
                   // 31.41 less 10 percent, also on a stored sale
                   "press Shift+Tab\nenter 9 | GLOVES\ngo UP:1\nenter 3.49\nmessage supervisor password\n"
                   "answer boss\npress F10 F2\ngo NM\nenter OAKS\nexpect AM:1 = 28.27"),
            "");
  EXPECT_EQ(s.posted()["1100"], 23'32);
}

TEST(till, takes_the_discount_off_a_stored_sale_that_was_not_his) {
  EXPECT_EQ(
      shop().play("open POS\npass Cash Amount | N\nenter GLOVES\ngo NM\nenter OAKS\nexpect AM:1 = 4.50\n"
                  "press F10 F2\ngo NM\nenter BAKER\nexpect AM:1 = 5.00\ngo NM\nenter OAKS\n"
                  "expect AM:1 = 4.50"),
      "");
}

// Feed costs Valley 14.25 a bag, and Greenway 15.00.
TEST(till, leaves_a_stored_sale_on_account_when_its_goods_or_its_customer_are_corrected) {
  shop s;
  ASSERT_EQ(s.play("open POS\nenter FEED\ngo NM\nenter GREEN\npress F12 F10 F2\ngo QS:1\nenter 2\n"
                   "expect WG = 30.00\ngo NM\nenter VALLEY\nexpect TEN:1 empty\npress F10\nexpect @ = Add:"),
            "");
  EXPECT_EQ(s.posted()["1100"], 28'50);
  EXPECT_EQ(s.posted()[drawer], 0);
  ASSERT_EQ(
      s.play("open POS\nenter FEED\npress F10 F2\ngo NM\nenter GREEN\nmessage move it to A/R\nanswer Y\n"
             "expect WG = 15.00\npress F10\nexpect @ = Add:"),
      "");
  EXPECT_EQ(s.posted()["1100"], 43'50);
}

// Cards have paid no more than they did. The last row takes what the goods cost more, once its change is
// used up. A check that was mistyped as a card stays one when it has been put right.
TEST(till, keeps_the_ways_in_which_a_stored_sale_was_paid_when_its_goods_are_corrected) {
  shop s;
  const std::string corrected = "press F10\nexpect @ = Add:\npress F2\ngo QS:1\nenter ";
  ASSERT_EQ(s.play("open POS\nenter FEED\ngo QS:1\nenter 5\ngo TEN:1\nenter 15.00\ngo BY:1\nenter 2\n"
                   "expect TEN:2 = 65.00\n" +
                   corrected +
                   "1\nexpect TEN:2 = 1.00\ngo QS:1\nenter 6\nexpect TEN:2 = 65.00\nexpect TEN:3 = 16.00\n" +
                   corrected + "5\npress F10\nexpect @ = Add:\n" +
                   "press F2\ngo BY:1\nenter 1\ngo QS:1\nenter 6\nexpect BY:1 = 1\nexpect TEN:2 = 81.00\n" +
                   "go TEN:2\nenter 100.00\nexpect CD = 19.00\ngo QS:1\nenter 5\nexpect CD = 0.00\n"),
            "");
  EXPECT_EQ(s.posted()[cards], 15'00);
  EXPECT_EQ(s.posted()[drawer], 65'00);
}

TEST(till, files_nothing_that_the_cashier_has_not_seen) {
  shop s;
  ASSERT_EQ(s.play(R"(open POS
press Shift+Tab
enter 3 # a quantity, and nothing else
press F10
enter FEED
press F11
message Abandon your changes
answer
go UP:1
type 1.00
press F7 # the card waits until the price is settled
message supervisor password
answer
go DP:1
enter 150
message more than 100 percent
answer
go UD:1
enter 500
message more than 100 percent
answer
press F5
type 10
press F10
expect at TEN:2
type 2
click Finish
expect TEN:3 = 4.00
expect NV = 1001
press F10
press Shift+Tab
enter -1 | RAKE
press F5
enter 30
expect TEN:1 = -21.40
press F10
enter FEED
press Up Ctrl+G # the line is copied
expect TEN:1 = 32.00
press Ctrl+Del F5 Ctrl+G
expect TEN:2 empty
press F7 F2 # paid by card, and taken back for cash
go QS:1
enter 0
press F10
expect NV = 1004)"),
            "");
  auto posted = s.posted();
  EXPECT_EQ(posted[drawer], 1600 - 2140 - 1600);
  EXPECT_EQ(posted[cards], 1600);
}

TEST(till, takes_the_next_number_unasked_when_its_own_has_gone_meanwhile) {
  const std::string ring_up = "open POS\nenter FEED\nexpect NV = 1001\n", pay = "press F10\nexpect NV = ";
  EXPECT_EQ(shop().play(ring_up + ring_up + pay + "1002\npress F9\nexpect GT = 16.00\n" + pay + "1003\n"), "");
}

TEST(till, knows_a_way_to_pay_by_its_word) {
  shop s;
  ASSERT_EQ(s.play("open POS\nenter FEED\ngo BY:1\nenter CC\nexpect BY:1 = 2\npress F10\nexpect NV = 1002"),
            "");
  EXPECT_EQ(s.posted()[cards], 1600);
  EXPECT_EQ(s.play("open POS\nenter HOSE\ngo NM\nenter BAKER\ngo BY:1\nenter 1\nexpect TEN:1 = 42.80\n"
                   "go BY:1\nenter 7\nmessage There is no way to pay \"7\"\nanswer\nexpect BY:1 = 1\n"
                   "go BY:1\nenter CHEKC\nmessage There is no way to pay\nanswer\nexpect BY:1 = 1\n"
                   "expect TEN:1 = 42.80\ngo BY:1\nenter NET 30\nexpect WG = 42.80\n"
                   "expect TEN:1 empty\ngo NM\nenter CASH\ngo BY:1\nenter NET 30\n"
                   "message This is a CASH customer\nanswer\nexpect TEN:1 = 42.80\nexpect BY:1 = 0"),
            "");
}

// The box about the item keeps off the line that it tells of.
TEST(till, takes_a_discount_beside_a_special_price) {
  shop s;
  EXPECT_EQ(s.play("open POS\ngo NM\nenter VALLEY\ngo IN:1\nenter FEED\nmessage Special Price\nanswer\n"
                   "go UD:1\nexpect at UD"),
            "");
}

// Who names himself late, or has an item corrected, buys what was scanned before as well.
TEST(till, what_is_scanned_next_takes_no_others_place) {
  EXPECT_EQ(shop().play("open POS\nenter HOSE | GLOVES\ngo NM\nenter BAKER\nenter 420000000372\ngo IN:2\n"
                        "enter RAKE\nenter FEED\npress F12\nenter 20\nenter MULCH\ngo QS:5\nenter 0\nenter "
                        "DELIVERY\nexpect IN:1 = HOSE\n"
                        "expect IN:2 = RAKE\nexpect IN:3 = SHOVEL\nexpect IN:4 = FEED\nexpect IN:5 = "
                        "MULCH\nexpect IN:6 = DELIVERY"),
            "");
}

TEST(till, takes_no_scanned_item_for_money) {
  EXPECT_EQ(shop().play("open POS\nenter HOSE\npress F5\ntype 420000000372\npress F10\n"
                        "message too much money\nanswer\nexpect TEN:1 = 42.80\ngo NM\nenter BAKER\n"
                        "press F12\nenter 420000000372\nmessage too much money\nanswer\n"
                        "expect WG = 42.80\nenter 420000000372\nexpect IN:2 = SHOVEL"),
            "");
}

TEST(till, keeps_a_typed_amount_when_the_customer_is_corrected) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n";
  EXPECT_EQ(shop().play("open POS\nenter SHOVEL\ngo DI\nenter 5\n" + by_supervisor +
                        "go AM:1\nenter 13.70\n" + by_supervisor + "go NM\nenter GREEN\nexpect AM:1 = 13.70"),
            "");
  EXPECT_EQ(shop().play("open POS\nenter SHOVEL | RAKE\ngo AM:1\nenter 30\n" + by_supervisor +
                        "go NM\nenter OAKS\nexpect AM:1 = 30.00\nexpect AM:2 = 18.00"),
            "");
  EXPECT_EQ(shop().play("open POS\nenter FEED\ngo AM:1\nenter 5.63\n" + by_supervisor +
                        "go NM\nenter DRAPER\nexpect UP:1 = 15.00\nexpect UD:1 = 9.37\nexpect AM:1 = 5.63"),
            "");
}

// The hose costs 40.00, and Oaks has a discount of 10 percent.
TEST(till, takes_nothing_off_an_item_for_what_was_typed_for_another) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n";
  EXPECT_EQ(shop().play("open POS\nenter RAKE\ngo AM:1\nenter 13.70\n" + by_supervisor +
                        "go IN:1\nenter HOSE\nexpect AM:1 = 40.00\ngo AM:1\nenter 30\n" + by_supervisor +
                        "go UP:1\nenter 35\n" + by_supervisor + "expect AM:1 = 35.00"),
            "");
  EXPECT_EQ(shop().play("pass Cash Amount | N\nopen POS\nenter RAKE\ngo AM:1\nenter 13.70\n" + by_supervisor +
                        "press F10\nexpect IN:1 empty\npress F2\nexpect AM:1 = 13.70\n" +
                        "go IN:1\nenter HOSE\nexpect AM:1 = 40.00"),
            "");
}

TEST(till, takes_two_dollars_off_whatever_the_item_and_its_price_turn_out_to_be) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n";
  EXPECT_EQ(shop().play("open POS\nenter HOSE\ngo UD:1\nenter 2.00\n" + by_supervisor +
                        "go IN:1\nenter FD101\nexpect AM:1 = 227.00\ngo QS:1\nenter 3\n"
                        "expect AM:1 = 681.00\ngo QS:1\nenter 1\ngo UP:1\nenter 20.00\n" +
                        by_supervisor + "expect AM:1 = 18.00"),
            "");
}

// 13 rakes were typed for 5, and a hose for the rakes.
TEST(till, charges_the_typed_amount_again_when_quantity_and_item_are_put_right) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n",
                    put_right = "go IN:1\nenter HOSE\nexpect AM:1 = 200.00\ngo IN:1\nenter RAKE\n";
  EXPECT_EQ(shop().play("open POS\ngo QS:1\nenter 13 | RAKE\ngo AM:1\nenter 30\n" + by_supervisor +
                        "go QS:1\nenter 5\nexpect AM:1 = 11.54\n" + put_right +
                        "expect AM:1 = 11.54\nexpect UD:1 = 88.46\npress F10 F2\n" + put_right +
                        "expect AM:1 = 11.54\ngo TX:1\nenter N\nexpect TEN:1 = 11.54\n" + put_right +
                        "expect TX:1 = N\nexpect TEN:1 = 11.54"),
            "");
  EXPECT_EQ(shop().play("open POS\ngo QS:1\nenter 5 | RAKE\ngo TX:1\nenter N\n" + put_right +
                        "expect TX:1 = N\nexpect TEN:1 = 100.00\nopen NV\nenter BAKER | | 5 | RAKE\ngo TX:1\n"
                        "enter N\n" +
                        put_right + "expect TX:1 = N\nexpect GT = 100.00"),
            "");
  // While the hose stood there, 10 percent were taken off all lines, or those of Oaks no longer.
  const std::string agreed = "open POS\ngo QS:1\nenter 5 | RAKE\ngo UP:1\nenter 9.00\n" + by_supervisor;
  EXPECT_EQ(shop().play(agreed + "go IN:1\nenter HOSE\ngo DI\nenter 10\n" + by_supervisor +
                        "go IN:1\nenter RAKE\nexpect UP:1 = 9.00\nexpect AM:1 = 40.50"),
            "");
  EXPECT_EQ(shop().play(agreed + "go NM\nenter OAKS\nexpect AM:1 = 40.50\ngo IN:1\nenter HOSE\n"
                                 "go NM\nenter CASH\ngo IN:1\nenter RAKE\nexpect AM:1 = 45.00"),
            "");
  // The price was typed while the hose stood there.
  EXPECT_EQ(shop().play("open POS\ngo NM\nenter BAKER\ngo QS:1\nenter 5 | RAKE\ngo IN:1\nenter HOSE\n"
                        "go NM\nenter CASH\ngo UP:1\nenter 9.00\n" +
                        by_supervisor + "go NM\nenter BAKER\ngo IN:1\nenter RAKE\nexpect AM:1 = 45.00"),
            "");
}

// Five rakes for 251.37: no price makes that.
TEST(till, charges_the_typed_amount_again_when_the_quantity_of_a_stored_sale_is_put_right) {
  const std::string file = "press F10\nexpect IN:1 empty\npress F2\n";
  EXPECT_EQ(shop().play("pass Cash Amount | N\nopen POS\ngo QS:1\nenter 5 | RAKE\ngo AM:1\nenter 251.37\n"
                        "message supervisor password\nanswer boss\n" +
                        file + "go QS:1\nenter 3\nexpect AM:1 = 150.82\n" + file +
                        "go QS:1\nenter 5\nexpect AM:1 = 251.37"),
            "");
}

// Oaks pays 16.20 for three bags, which 44.00 don't make a price for to the cent.
TEST(till, charges_the_list_price_when_an_amount_that_was_filed_too_high_is_emptied) {
  EXPECT_EQ(
      shop().play("pass Cash Amount | N\nopen POS\ngo NM\nenter OAKS\ngo QS:1\nenter 3 | MULCH\ngo AM:1\n"
                  "enter 44.00\nmessage supervisor password\nanswer boss\npress F12 F10\n"
                  "expect IN:1 empty\npress F2\ngo AM:1\npress Ctrl+A Delete Tab\n"
                  "message supervisor password\nanswer boss\nexpect AM:1 = 16.20"),
      "");
}

// Oaks has 10 percent off.
TEST(till, gives_the_customers_own_discount_again_when_another_one_is_emptied) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n";
  EXPECT_EQ(shop().play("open POS\ngo NM\nenter OAKS\ngo IN:1\nenter RAKE\ngo DP:1\nenter 20\n" +
                        by_supervisor + "expect AM:1 = 16.00\ngo DP:1\npress Ctrl+A Delete Tab\n" +
                        by_supervisor + "expect AM:1 = 18.00"),
            "");
}

// 11 bags of feed are 176.00.
TEST(till, takes_the_typed_cents_off_a_stored_sale_again_when_customer_and_item_are_put_right) {
  EXPECT_EQ(shop().play("pass Cash Amount | N\nopen POS\ngo NM\nenter BAKER\ngo QS:1\nenter 11 | FEED\n"
                        "go UD:1\nenter 3.01\nmessage supervisor password\nanswer boss\n"
                        "press F10\nexpect IN:1 empty\npress F2\ngo IN:1\nenter HOSE\ngo NM\nenter CASH\n"
                        "go IN:1\nenter FEED\nexpect AM:1 = 172.99"),
            "");
}

// 251.37 are more than five rakes cost, 41.37 less. Oaks has a discount of 10 percent.
TEST(till, charges_the_typed_amount_again_when_customer_and_item_are_put_right) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n",
                    agreed = "open POS\ngo NM\nenter OAKS\ngo QS:1\nenter 5 | RAKE\ngo AM:1\nenter ",
                    mistyped = "go IN:1\nenter HOSE\ngo NM\nenter CASH\n",
                    put_right = "go NM\nenter OAKS\ngo IN:1\nenter RAKE\n";
  EXPECT_EQ(shop().play("pass Cash Amount | N\n" + agreed + "251.37\n" + by_supervisor + mistyped +
                        put_right + "expect AM:1 = 251.37\npress F10\nexpect IN:1 empty\n" + agreed +
                        "41.37\n" + by_supervisor + mistyped + put_right + "expect AM:1 = 41.37"),
            "");
  EXPECT_EQ(shop().play("open POS\ngo NM\nenter BAKER\ngo QS:1\nenter 7 | RAKE\ngo AM:1\nenter 251.37\n" +
                        by_supervisor + "go NM\nenter OAKS\ngo QS:1\nenter 3\ngo IN:1\nenter HOSE\n" +
                        "go QS:1\nenter 7\ngo IN:1\nenter RAKE\ngo NM\nenter BAKER\nexpect AM:1 = 251.37"),
            "");
  EXPECT_EQ(shop().play("open POS\ngo QS:1\nenter 5 | RAKE\ngo AM:1\nenter 251.37\n" + by_supervisor +
                        "press F10\nexpect IN:1 empty\npress F2\ngo QS:1\nenter 3\nexpect AM:1 = 150.82"),
            "");
}

// Three rakes were sold for nothing.
TEST(till, charges_what_is_usual_when_a_price_or_an_amount_is_emptied) {
  const std::string allowed = "message supervisor password\nanswer boss\n",
                    emptied = "press Ctrl+A Delete Enter\n" + allowed;
  EXPECT_EQ(shop().play("open POS\ngo QS:1\nenter 3 | RAKE\ngo UP:1\n" + emptied + "expect AM:1 = 60.00\n" +
                        "go AM:1\nenter 50\n" + allowed + "expect UD:1 = 10.00\ngo AM:1\n" + emptied +
                        "expect AM:1 = 60.00\nexpect UD:1 empty\n"),
            "");
}

TEST(till, sells_nothing_at_a_price_that_was_allowed_before_the_item_was_named) {
  EXPECT_EQ(shop().play("open POS\ngo UP:1\nenter 0.50\nmessage supervisor password\nanswer boss\ngo IN:1\n"
                        "enter RAKE\nexpect AM:1 = 20.00"),
            "");
}

// A shovel for 38.53, mistyped as 40.97.
TEST(till, prices_a_line_by_the_right_amount_alone) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n";
  EXPECT_EQ(shop().play("open POS\nenter SHOVEL\ngo AM:1\nenter 40.97\n" + by_supervisor +
                        "go AM:1\nenter 38.53\n" + by_supervisor + "go DI\nenter 10\n" + by_supervisor +
                        "expect AM:1 = 34.68"),
            "");
}

// Each of the gloves costs 17.39 then. Valley is exempt.
TEST(till, charges_the_typed_cents_and_tax_again_when_quantity_and_customer_are_put_right) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n",
                    other_customer = "go NM\nenter BAKER\ngo NM\nenter VALLEY\nexpect TX:1 = Y\n";
  const auto put_right = [](const std::string& quantity) {
    return "go " + quantity + "\nenter 9\nexpect AM:1 = 156.51\ngo " + quantity +
           "\nenter 4\nexpect AM:1 = 69.54\n";
  };
  EXPECT_EQ(shop().play("pass Abandon | Y\nopen POS\ngo NM\nenter VALLEY\ngo QS:1\nenter 4 | GLOVES\ngo "
                        "AM:1\nenter 69.54\n" +
                        by_supervisor + put_right("QS:1") + "go TX:1\nenter Y\n" + other_customer +
                        "close\nopen NV\nenter VALLEY | | 4 | GLOVES\ngo AM:1\nenter 69.54\n" +
                        "go TX:1\nenter Y\n" + put_right("QO:1") + other_customer + "press F10 F2\n" +
                        put_right("QO:1") + other_customer),
            "");
}

// Four rakes are 80.00, for Green 70.00.
TEST(till, takes_the_same_cents_off_for_another_customer_when_they_were_typed) {
  EXPECT_EQ(shop().play("open POS\ngo NM\nenter GREEN\ngo QS:1\nenter 4 | RAKE\ngo UD:1\nenter 2.00\n"
                        "message supervisor password\nanswer boss\nexpect AM:1 = 68.00\n"
                        "go NM\nenter OAKS\nexpect AM:1 = 78.00\ngo NM\nenter GREEN\nexpect AM:1 = 68.00"),
            "");
}

TEST(till, keeps_a_discount_on_all_that_the_customer_would_have_had_himself) {
  const std::string filed = "press F10\nexpect IN:1 empty\n";
  EXPECT_EQ(shop().play("pass Cash Amount | N\nopen POS\nenter RAKE\ngo DI\nenter 10\n"
                        "message supervisor password\nanswer boss\ngo NM\nenter OAKS\n" +
                        filed + "press F2\ngo NM\nenter BAKER\nexpect AM:1 = 18.00\n" + filed +
                        "enter RAKE | SHOVEL\ngo DP:1\nenter 10\nmessage supervisor password\nanswer boss\n"
                        "go NM\nenter OAKS\ngo NM\nenter BAKER\nexpect AM:1 = 18.00\nexpect AM:2 = 25.00"),
            "");
}

// 10 percent of 31.08 are 3.11, which would be 10.01.
TEST(till, takes_the_same_percentage_off_a_stored_line_whose_price_is_corrected) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n";
  EXPECT_EQ(shop().play("pass Cash Amount | N\nopen POS\ngo NM\nenter OAKS\ngo QS:1\nenter 6 | MULCH\ngo "
                        "UP:1\nenter 5.18\n" +
                        by_supervisor + "go QS:2\nenter 1 | RAKE\ngo DP:2\nenter 0\n" + by_supervisor +
                        "go UP:2\nenter 21\n" + by_supervisor + "expect AM:2 = 21.00\n" +
                        "press F10\nexpect IN:1 empty\npress F2\ngo UP:1\nenter 13.32\n" + by_supervisor +
                        "expect AM:1 = 71.93\ngo UP:2\nenter 22\n" + by_supervisor + "expect AM:2 = 22.00"),
            "");
}

// The gloves cost 5.35.
TEST(till, pays_out_what_is_left_on_a_certificate_only_when_the_cashier_agrees) {
  shop s;
  ASSERT_EQ(s.play(R"(open INVENTORYAUX
enter G1 | Certificate 1 | L
go ITEM
enter GIFT
press F10 F9
open NV
enter CASH | | 1 | GIFT.G1 | 25
press F10 F9
open POS
enter GLOVES
press F5
go BY:1
enter 4
go TEN:1
enter 25
press F10
message The gift card is worth $19.65 more
answer N
expect at TEN:1
press F11
message Abandon
answer Y
enter GLOVES | GIFT.G1
go UP:2
enter -25
message supervisor password
answer boss
press F10
message The gift certificate is worth $19.65 more
answer N
expect at AM:2
press F10
message The drawer pays that out
answer Y
expect NV = 1003)"),
            "");
  EXPECT_EQ(s.posted()[drawer], 25'00 - 19'65);
}

// Oaks has a discount of 10 percent, which no certificate is worth less by.
TEST(till, gives_for_a_certificate_what_that_loses) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n",
                    lot = "open INVENTORYAUX\nenter G1";
  EXPECT_EQ(
      shop().play(lot +
                  " | Certificate 1 | L\ngo ITEM\nenter GIFT\npress F10 F9\nopen POS\ngo NM\n"
                  "enter OAKS\nenter GIFT.G1\nenter 50\n" +
                  by_supervisor +
                  "expect GT = 50.00\npress F10\nexpect NM empty\ngo NM\nenter OAKS\nenter HOSE | GIFT.G1\n"
                  "enter -30\n" +
                  by_supervisor + "expect AM:2 = -30.00\ngo AM:2\nenter -20\n" + by_supervisor +
                  "expect GT = 18.52\npress F10\nexpect NM empty\npress F9\n" + lot +
                  "\nexpect ONHAND = 30.0000"),
      "");
}

// Ten bags of mulch for 5.00 and a pair of gloves, without a price of its own. Oaks has 10 percent off.
TEST(till, adds_up_what_the_components_of_a_kit_cost) {
  EXPECT_EQ(shop().play(R"(open INVENTORY
enter BEDKIT
click Prices
go PRICE:1
press Delete Enter F10 F9
pass supervisor password | boss
open POS
go NM
enter OAKS
enter BEDKIT
expect AM:1 = 49.50
go QS:3
enter 3
expect AM:1 = 58.50
go UP:3
enter 6.00
expect AM:1 = 61.20
go AM:3
enter 7.00
expect GT = 65.48
go QS:2
press Ctrl+Delete
expect AM:1 = 16.20
go UP:1
press Delete Enter
expect AM:2 = 13.50)"),
            "");
}

// Oaks has 10 percent off. One of two rakes was put right at the till.
TEST(till, leaves_a_discount_when_the_office_types_the_item_once_more) {
  const std::string sale = "press F10\nexpect NM empty\ngo NV\nenter 1001\n";
  EXPECT_EQ(
      shop().play("pass Cash Amount | N\nopen POS\ngo NM\nenter OAKS\ngo QS:1\nenter 2 | RAKE\n" + sale +
                  "go QS:1\nenter 1\npress F10\nexpect NM empty\npress F9\nopen NV\ngo NV\nenter 1001\n"
                  "go IN:1\nenter SHOVEL\nexpect AM:1 = 22.50\ngo IN:1\nenter RAKE\nexpect AM:1 = 18.00"),
      "");
}

TEST(till, charges_what_is_added_to_a_sale_on_account) {
  const std::string gloves = "go IN:2\nenter GLOVES\n";
  EXPECT_EQ(shop().play("open POS\ngo NM\nenter BAKER\nenter HOSE\npress F12\n" + gloves +
                        "expect WG = 48.15\nexpect TEN:1 empty\npress F10\nexpect NM empty\ngo NM\n"
                        "enter BAKER\nenter HOSE\ngo TEN:1\nenter 10.00\ngo BY:1\nenter LAYAWAY\n" +
                        gloves + "expect TEN:1 = 10.00\nexpect WG = 38.15"),
            "");
}

// The next sale isn't meant: it is paid in cash again.
TEST(till, charges_what_comes_instead_of_a_deleted_line_on_account) {
  const std::string deleted =
      "enter BAKER\nenter HOSE\npress F12\ngo IN:1\npress Ctrl+Delete\nexpect GT = 0.00\n";
  EXPECT_EQ(shop().play("open POS\ngo NM\n" + deleted +
                        "go IN:1\nenter RAKE\nexpect WG = 21.40\nexpect TEN:1 empty\npress F10\n"
                        "expect NM empty\ngo NM\n" +
                        deleted +
                        "press F11\nexpect NM empty\ngo NM\nenter BAKER\nenter RAKE\nexpect TEN:1 = 21.40\n"
                        // Nor is what was put down forgotten.
                        "go TEN:1\nenter 10.00\npress F12\ngo IN:1\npress Ctrl+Delete\ngo IN:1\nenter HOSE\n"
                        "expect TEN:1 = 10.00\nexpect WG = 32.80"),
            "");
}

// 30.00 were put down for 64.20, and the rest charged. He leaves the hose: the rake is 21.40.
TEST(till, gives_change_once_for_what_was_put_down) {
  EXPECT_EQ(shop().play("open POS\ngo NM\nenter BAKER\nenter HOSE | RAKE\ngo TEN:1\nenter 30.00\npress F12\n"
                        "go IN:1\npress Ctrl+Delete\npress F12\nexpect WG empty\npress F10\nexpect NM empty\n"
                        "point Sale 1001: change $8.60\n"
                        "go NV\nenter 1001\ngo DS:1\nenter Red\npress F10\nexpect NM empty\n"
                        "point Sale 1001: $0.00\n"),
            "");
}

TEST(till, charges_only_a_customer_who_has_an_account) {
  shop s;
  ASSERT_EQ(s.play(R"(open POS
enter FEED
press F12
message This is a CASH customer
answer
expect TEN:1 = 16.00
go NM
enter BAKER
press F12
expect WG = 16.00
expect TEN:1 empty
go TEN:1
enter 6
expect WG = 10.00
expect TR = NET 30
go WG
enter 12
expect TEN:1 = 4.00
press F10 F2
expect WG = 12.00
press F7
expect NV = 1002)"),
            "");
  auto posted = s.posted();
  EXPECT_EQ(posted[drawer], 400);
  EXPECT_EQ(posted[cards], 1200);
  EXPECT_EQ(s.check(), "");
}

TEST(till, shows_what_was_paid_for_a_sale_that_was_changed_as_an_invoice) {
  EXPECT_EQ(shop().play(R"(open POS
enter RAKE
go NM
enter BAKER
press F5
enter 50.00
press F10
open NV
press F2
go BQ
enter B-7                         # the 50.00 that he gave stay
press F11
expect TEN:1 = 50.00
go NV
go QO:1
enter 3
press F11
expect TEN:1 = 64.20
go TR
enter NET 30
message move it to A/R
answer Y
press F11
expect TEN:1 empty
expect WG = 64.20)"),
            "");

  shop s;
  EXPECT_EQ(s.play(R"(open POS
enter HOSE
go NM
enter BAKER
press F7
expect IN:1 empty
open NV
press F2
go TR
enter NET 30
expect CA = 42.80
go CA
press Delete Enter
press F10
message Void or adjust the card payment
answer
press F6
press F2
go TR
enter CASH                        # it doesn't lie in the drawer for that
press F11
expect CC = 1050
go IN:1
enter RAKE                        # the card has paid 42.80
press F11
expect TEN:2 = -21.40
go NV
go QS:1
enter 0                           # nothing is sold after all
press F11
expect TEN:2 = -42.80)"),
            "");
  auto posted = s.posted();
  EXPECT_EQ(posted[cards], 4280);
  EXPECT_EQ(posted[drawer], -4280);
}

// Of rakes for 64.20 and mulch he has brought the rakes back. The mulch was typed by mistake.
TEST(till, keeps_the_cash_for_a_sale_that_is_corrected_after_a_memo) {
  EXPECT_EQ(
      shop().play("open POS\ngo NM\nenter BAKER\ngo QS:1\nenter 3 | RAKE | MULCH\npress F10\n"
                  "expect NV = 1002\nopen ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1001\n"
                  "click Sale\ngo QO:1\nenter 3 | RAKE\npress F10\nexpect NM empty\nopen POS\n"
                  "go NV\nenter 1001\ngo QS:2\npress Ctrl+Delete\nexpect TEN:1 = 64.20\nexpect WG empty"),
      "");
}

// Of 21.40 he has paid 3.00 and brought all back. Another rake was forgotten: his account is charged for it,
// as on the screen for invoices.
TEST(till, charges_the_account_for_goods_that_are_added_when_nothing_is_owed_any_more) {
  EXPECT_EQ(shop().play("open POS\ngo NM\nenter BAKER | RAKE\npress F12\ngo TEN:1\nenter 3.00\npress F10\n"
                        "expect NV = 1002\nopen ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1001\n"
                        "click Sale\ngo QO:1\nenter 1 | RAKE\npress F10\nexpect NM empty\nopen POS\n"
                        "go NV\nenter 1001\ngo IN:2\nenter RAKE\nexpect TEN:1 = 3.00\nexpect WG = 39.80"),
            "");
}

// Of 42.80 he has put down 3.00, and brings a bill of 50.00 for the rest. Or he writes a check for that.
TEST(till, gives_change_on_the_rest_of_a_sale_that_was_paid_in_part) {
  EXPECT_EQ(shop().play("open POS\ngo NM\nenter BAKER\ngo QS:1\nenter 2 | RAKE\npress F12\ngo TEN:1\n"
                        "enter 3.00\npress F10\nexpect NV = 1002\ngo NV\nenter 1001\npress F6\n"
                        "expect BY:1 = 0\nexpect TEN:2 = 39.80\nexpect BY:2 = 1\npress F5\n"
                        "expect BY:2 = 0\nenter 50.00\nexpect CD = 10.20\npress F10\nexpect NV = 1002\n"),
            "");
}

// Of 107.00 he pays 30.00 in December, 20.00 by card on 01/05, and the rest on 01/08. The card shows on the
// sale, and a rake less takes its price off what he has paid last.
TEST(till, books_what_is_paid_later_on_the_day_it_is_paid) {
  shop s;
  const auto pay_on = [](const char* day, const std::string& how) {
    return std::string("today ") + day + "\nopen POS\ngo NV\nenter 1001\n" + how +
           "\nexpect NV = 1002\npress F9\n";
  };
  ASSERT_EQ(
      s.play("today 12282026\nopen POS\ngo NM\nenter BAKER\ngo QS:1\nenter 5 | RAKE\npress F12\ngo TEN:1\n"
             "enter 30.00\npress F10\nexpect NV = 1002\npress F9\n" +
             pay_on("01052027", "go TEN:2\nenter 20.00\nexpect WG = 57.00\ngo BY:2\nenter 2\npress F10") +
             pay_on("01082027", "press F5\nenter 60.00\nexpect CD = 3.00\npress F10")),
      "");
  EXPECT_EQ(s.posted()["1100"], 0);
  EXPECT_EQ(s.posted()[drawer], 87'00);
  EXPECT_EQ(s.posted("01012027")["1100"], -77'00);
  EXPECT_EQ(s.posted("01012027")[drawer], 57'00);
  EXPECT_EQ(s.posted("01012027")[cards], 20'00);
  EXPECT_EQ(s.posted("01082027")[drawer], 57'00);
  ASSERT_EQ(
      s.play("today 01092027\nopen NV\ngo NV\nenter 1001\ngo QO:1\nenter 4\npress F10\nexpect NM empty"), "");
  EXPECT_EQ(s.posted("01082027")[drawer], 35'60);
  EXPECT_EQ(s.posted()[cards], 20'00);
  ASSERT_EQ(s.play("open POS\ngo NV\nenter 1001\npress F8\nmessage Document is paid\nanswer Y\nmessage Void\n"
                   "answer V\nexpect NV = 1002"),
            "");
  EXPECT_EQ(s.posted()[drawer], 0);
  EXPECT_EQ(s.check(), "");
}

// December is closed, and 79.00 of 160.50 are paid. What comes in January, 20.00 by card, 1.00 and the rest
// by card, changes nothing of December, in no department; another rake would.
TEST(till, takes_the_rest_of_a_sale_whose_period_is_closed) {
  shop s;
  const int db = s.open();
  put_setting(db, "MODULES", "4294967295,0");  // with area::first_centre_postings
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  ASSERT_TRUE(put_user({"DANA",
                        "",
                        {area::sales},
                        {{area::sales, right_to::point_of_sale, may::open},
                         {area::sales, right_to::sales_invoices, may::edit | may::refile}},
                        true},
                       "secret"));
  s.close();
  ASSERT_EQ(s.play("today 12302026\nopen NV\nenter BAKER | | 5 | RAKE | 2 | SHOVEL\ngo AC:1\nenter 4040.10\n"
                   "go AC:2\nenter 4040.20\ngo CA\nenter 79.00\npress F10\nexpect NM empty"),
            "");
  s.open();
  set_period(db, date_text_to_day("01012027"), 0);
  put_setting(db, "LOCK PERIOD", "Y");
  s.close();
  const auto before = s.posted_to_departments("12312026");
  const std::string sale = "today 01052027\nopen POS\ngo NV\nenter 1001\n";
  ASSERT_EQ(s.play(sale + "go QS:1\nenter 6\npress F5\npress F10\nmessage outside current period\nanswer\n" +
                       "press F9\nmessage Abandon\nanswer Y\n" + sale +
                       "go TEN:2\nenter 20.00\ngo BY:2\nenter 2\npress F10\nexpect NM empty\n" + sale +
                       "go TEN:3\nenter 1.00\npress F10\nexpect NM empty\n" + sale +
                       "go TEN:4\nenter 60.50\ngo BY:4\nenter 2\npress F10\nexpect NM empty",
                   "DANA"),
            "");
  EXPECT_EQ(s.posted_to_departments("12312026"), before);
  auto all = s.posted_to_departments("12312027");
  EXPECT_EQ(all["1010.10"], 53'33);
  EXPECT_EQ(all["1010.20"], 26'67);
  EXPECT_EQ(all["1050.10"], 53'67);
  EXPECT_EQ(all["1050.20"], 26'83);
  EXPECT_EQ(all["1100.10"], 0);
  // Voided, each gives back its own.
  ASSERT_EQ(
      s.play("today 01062027\nopen NV\ngo NV\nenter 1001\npress F8\nmessage Document is paid\nanswer Y\n"
             "message Void\nanswer V\nmessage outside\nanswer Y\nexpect NM empty"),
      "");
  all = s.posted_to_departments("12312027");
  for (const char* emptied : {"1010.10", "1010.20", "1050.10", "1050.20"})
    EXPECT_EQ(all[emptied], 0) << emptied;
  EXPECT_EQ(s.check(), "");
}

// Three rakes on 12/30, paid in cash. A day later one comes back, and gloves for 5.35 go with the others.
TEST(till, leaves_the_drawer_of_another_day_as_it_was_counted) {
  shop s;
  const auto correct = [](const char* day, const std::string& how) {
    return std::string("today ") + day + "\nopen POS\ngo NV\nenter 1001\n" + how +
           "\npress F10\nexpect NV = 1002\npress F9\n";
  };
  ASSERT_EQ(s.play("today 12302026\nopen POS\ngo NM\nenter BAKER\ngo QS:1\nenter 3 | RAKE\npress F10\n"
                   "expect NV = 1002\npress F9\n" +
                   correct("12312026", "go QS:1\nenter 2") + correct("12312026", "go IN:2\nenter GLOVES")),
            "");
  EXPECT_EQ(s.posted()[drawer], 48'15);
  EXPECT_EQ(s.posted("12312026")[drawer], -16'05);
  EXPECT_EQ(s.posted()["1100"], 0);
  // He had a rake charged, which the cashier has taken for paid: no money moves.
  ASSERT_EQ(s.play(correct("01042027", "go WG\nenter 21.40")), "");
  EXPECT_EQ(s.posted()[drawer], 26'75);
  EXPECT_EQ(s.posted("01012027")[drawer], 0);
  EXPECT_EQ(s.check(), "");
}

// A rake was paid in cash. Who takes a hose as well pays that by card, whether the terminal is ours or not,
// or has it charged.
TEST(till, takes_what_is_added_to_a_paid_sale_in_another_way) {
  shop s;
  const std::string sale = "go NM\nenter BAKER\nenter RAKE\npress F10\nexpect NM empty\n";
  std::string steps =
      "today 12282026\nopen POS\n" + sale + sale + sale + "press F9\ntoday 01052027\nopen POS\n";
  int number = 1001;
  for (const char* how : {"press F7", "go BY:2\nenter 2\npress F10", "press F12 F10"})
    steps += "go NV\nenter " + std::to_string(number++) + "\ngo QS:2\nenter 1 | HOSE\n" + how +
             "\nexpect NM empty\n";
  ASSERT_EQ(s.play(steps), "");
  EXPECT_EQ(s.posted()[drawer], 3 * 21'40);
  EXPECT_EQ(s.posted("01012027")[drawer], 0);
  EXPECT_EQ(s.posted("01012027")[cards], 2 * 42'80);
  EXPECT_EQ(s.posted()["1100"], 42'80);
  // The second was no card after all: the drawer had that money on the day when it came.
  ASSERT_EQ(
      s.play("today 01062027\nopen POS\ngo NV\nenter 1002\ngo BY:2\nenter 0\npress F10\nexpect NM empty"),
      "");
  EXPECT_EQ(s.posted()[drawer], 3 * 21'40 + 42'80);
  EXPECT_EQ(s.posted("01012027")[drawer], 42'80);
  EXPECT_EQ(s.posted("01062027")[drawer], 0);
}

// Two rakes each. The office takes one off the first sale, and voids the second, which comes back once more.
TEST(till, leaves_the_drawer_of_another_day_when_the_office_corrects_or_voids_a_sale) {
  shop s;
  const std::string sale = "go NM\nenter BAKER\ngo QS:1\nenter 2 | RAKE\npress F10\nexpect NV = ",
                    second = "go NV\nenter 1002\npress F8\n";
  ASSERT_EQ(s.play("today 12302026\nopen POS\n" + sale + "1002\n" + sale + "1003\npress F9\n" +
                   "today 01052027\nopen NV\ngo NV\nenter 1001\ngo QO:1\nenter 1\npress F10\n"
                   "expect NM empty\n" +
                   second + "message Document is paid\nanswer Y\nmessage Void\nanswer V\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted()[drawer], 21'40);
  EXPECT_EQ(s.posted("01012027")[drawer], -64'20);
  EXPECT_EQ(s.posted()["2300"], 0);
  EXPECT_EQ(s.posted()["1100"], 0);
  EXPECT_EQ(s.check(), "");
  ASSERT_EQ(s.play("open NV\n" + second +
                   "message Document is paid\nanswer Y\nmessage \nanswer U\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted()[drawer], 64'20);
  EXPECT_EQ(s.posted("01012027")[drawer], -21'40);
  EXPECT_EQ(s.check(), "");
}

// A bag of feed for another, one of which has cost 7.77; a hose that was charged; and one that came back.
TEST(till, leaves_the_drawer_of_another_day_though_no_money_lay_there_for_a_sale) {
  shop s;
  const std::string filed = "press F10\nexpect NM empty\n";
  ASSERT_EQ(
      s.play("pass Document is paid | Y\ntoday 12302026\nopen POS\nenter FEED\ngo QS:2\nenter -1 | FEED\n" +
             filed + "go NM\nenter BAKER\nenter HOSE\npress F12\n" + filed + "enter HOSE\n" + filed +
             "press F9\ntoday 12312026\nopen POS\ngo NV\nenter 1003\ngo QS:1\nenter 0\n" + filed +
             "press F9\ntoday 01052027\nopen NV\ngo NV\nenter 1001\ngo UP:1\nenter 7.77\n" + filed +
             "go NV\nenter 1002\ngo TR\nenter CASH\n" + filed +
             "go NV\nenter 1003\npress F8\nmessage Void\nanswer V\nexpect NM empty"),
      "");
  EXPECT_EQ(s.posted()[drawer], 42'80 - 8'23);
  EXPECT_EQ(s.posted("01012027")[drawer], 42'80 - 8'23);
  EXPECT_EQ(s.posted("12312026")[drawer], -8'23);
  EXPECT_EQ(s.check(), "");
}

// 10.00 were put down for a hose in December, and the rest was paid on 01/05, says the till. He owes all of
// it.
TEST(till, takes_what_was_never_paid_off_each_day) {
  shop s;
  ASSERT_EQ(s.play("pass Document is paid | Y\ntoday 12302026\nopen POS\ngo NM\nenter BAKER\nenter HOSE\n"
                   "go TEN:1\nenter 10.00\ngo BY:1\nenter LAYAWAY\npress F10\nexpect NM empty\npress F9\n"
                   "today 01052027\nopen POS\ngo NV\nenter 1001\npress F5 F10\nmessage take them now\n"
                   "answer Y\nexpect NM empty\npress F9\nopen NV\ngo NV\nenter 1001\ngo TR\nenter NET 30\n"
                   "message move it to A/R\nanswer Y\npress F10\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted()[drawer], 0);
  EXPECT_EQ(s.posted("01012027")[drawer], 0);
  // A sale, one rake of which came back: the cashier hears that all of it was charged.
  const std::string filed = "press F10\nexpect NM empty\n", sale = "go NV\nenter 1002\n";
  ASSERT_EQ(s.play("today 12302026\nopen POS\ngo NM\nenter BAKER\ngo QS:1\nenter 2 | RAKE\n" + filed +
                   "today 12312026\n" + sale + "go QS:1\nenter 1\n" + filed + "today 01052027\n" + sale +
                   "press F12\n" + filed),
            "");
  EXPECT_EQ(s.posted()[drawer], 0);
  EXPECT_EQ(s.posted("12312026")[drawer], 0);
}

// 42.80 lie in the drawer, and without the town's tax he would have paid 42.40.
TEST(till, leaves_the_drawer_alone_when_the_office_names_who_has_paid) {
  shop s;
  ASSERT_EQ(s.play("pass may not charge\ntoday 12302026\nopen POS\ngo QS:1\nenter 2 | RAKE\npress F10\n"
                   "expect NM empty\npress F9\ntoday 01052027\nopen NV\ngo NV\nenter 1001\ngo NM\n"
                   "enter PIKE\nexpect WG = -0.40\npress F10\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted("01012027")[drawer], 0);
  EXPECT_EQ(s.posted()["1100"], -40);
  EXPECT_EQ(s.check(), "");
}

// 20.00 were paid in December, and the rest was charged. The office finds that somebody else has bought the
// hose for cash.
TEST(till, leaves_nothing_owed_when_the_office_makes_it_a_cash_sale) {
  shop s;
  ASSERT_EQ(s.play("today 12302026\nopen POS\ngo NM\nenter BAKER\nenter HOSE\ngo TEN:1\nenter 20.00\n"
                   "press F12 F10\nexpect NM empty\npress F9\ntoday 01052027\nopen NV\ngo NV\nenter 1001\n"
                   "go NM\nenter CASH\nexpect CA = 42.80\npress F10\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted()["1100"], 0);
  EXPECT_EQ(s.posted("01012027")[drawer], 22'80);
}

// Of the 50.00 that were paid on two hoses, 7.20 went back with one of them. He still owes the rake.
TEST(till, asks_for_all_that_is_owed_after_change_was_given) {
  EXPECT_EQ(shop().play("open POS\ngo NM\nenter BAKER\ngo QS:1\nenter 2 | HOSE\ngo TEN:1\nenter 50.00\n"
                        "press F12\ngo QS:1\nenter 1\nexpect CD = 7.20\npress F10\nexpect NM empty\n"
                        "go NV\nenter 1001\ngo QS:2\nenter 1 | RAKE\npress F10\nexpect NM empty\n"
                        "go NV\nenter 1001\npress F5\nexpect TEN:2 = 21.40"),
            "");
}

// He has paid 30.00 on two hoses, and the office has found that it was one rake: 8.60 stand on his account.
TEST(till, leaves_on_the_account_what_was_paid_too_much_when_a_quantity_is_mistyped) {
  shop s;
  ASSERT_EQ(
      s.play("pass Document is paid | Y\nopen POS\ngo NM\nenter BAKER\ngo QS:1\nenter 2 | HOSE\ngo TEN:1\n"
             "enter 30.00\npress F12 F10\nexpect NM empty\npress F9\nopen NV\ngo NV\nenter 1001\n"
             "go QO:1\nenter 1 | RAKE\npress F10\nexpect NM empty\npress F9\nopen POS\ngo NV\n"
             "enter 1001\ngo QS:1\nenter 3\ngo QS:1\nenter 1\npress F10\nexpect NM empty"),
      "");
  EXPECT_EQ(s.posted()["1100"], -8'60);
  EXPECT_EQ(s.posted()[drawer], 30'00);
}

// Two rakes were paid by card, and one came back. The till had taken both for cash; then the sale is voided.
TEST(till, takes_a_refund_for_what_its_sale_was_paid_with_and_tells_what_is_given_back) {
  shop s;
  const std::string filed = "press F10\nexpect NM empty\n", sale = "go NV\nenter 1001\n";
  ASSERT_EQ(s.play("today 12302026\nopen POS\ngo QS:1\nenter 2 | RAKE\n" + filed + "today 12312026\n" + sale +
                   "go QS:1\nenter 1\n" + filed + "today 01052027\n" + sale + "go BY:1\nenter 2\n" + filed),
            "");
  EXPECT_EQ(s.posted()[drawer], 0);
  EXPECT_EQ(s.posted("12312026")[drawer], 0);
  EXPECT_EQ(s.posted()[cards], 21'40);
  EXPECT_EQ(s.posted("12312026")[cards], -21'40);
  EXPECT_EQ(
      s.play("open POS\n" + sale + "press F8\nmessage Document is paid\nanswer Y\nmessage Void\nanswer V\n" +
             "point Sale 1001 undone: refund $21.40\n"),
      "");
}

// Other screens use the keys of "Check" and "Drawer" to begin anew and to search.
TEST(till, looks_up_an_item_whichever_way_it_is_paid) {
  EXPECT_EQ(shop().play("pass Abandon | Y\nopen POS\ntype RAKE\npress F6\nexpect TEN:1 = 21.40\nexpect BY:1 "
                        "= 1\npress F10\n"
                        "expect NV = 1002\ntype HOSE\npress F4\nmessage There is no cash drawer\nanswer\n"
                        "expect QS:1 = 1\ngo NV\nenter 1001\ngo QS:1\npress Ctrl+A\ntype 3\npress F4\n"
                        "message There is no cash drawer\nanswer\nexpect AM:1 = 60.00\nexpect @ = Change:"),
            "");
}

TEST(till, tells_before_it_deletes_a_sale_that_a_drawer_was_counted_with) {
  EXPECT_EQ(
      shop().play("today 12302026\nopen POS\nenter HOSE\npress F10\nexpect NM empty\ntoday 01052027\n"
                  "go NV\nenter 1001\npress F8\nmessage Document is paid\nanswer Y\nmessage Void\nanswer D\n"
                  "message counted in the drawer of 12/30/26\nanswer N\nexpect NM = CASH"),
      "");
}

// The second was taken for one that was paid in cash.
TEST(till, takes_what_the_office_corrects_of_a_card_sale_by_card) {
  shop s;
  const std::string filed = "press F10\nexpect NM empty\n";
  ASSERT_EQ(s.play("open POS\nenter HOSE\ngo BY:1\nenter 3\n" + filed + "enter HOSE\n" + filed +
                   "press F9\nopen NV\ngo NV\nenter 1001\ngo QO:1\nenter 2\nexpect WG empty\n" + filed +
                   "go NV\nenter 1002\ngo TR\nenter CC\nmessage supervisor password\nanswer boss\n" + filed +
                   "press F9\nopen POS\ngo NV\nenter 1002\nexpect BY:1 = 2\ngo QS:1\nenter 2\n" + filed),
            "");
  EXPECT_EQ(s.posted()[drawer], 0);
  EXPECT_EQ(s.posted()[cards], 4 * 42'80);
  EXPECT_EQ(s.play("open NV\ngo TR\ntype CC\npress F4 F3\nexpect NV = 1002"), "");
}

// 30.00 in December, 20.00 on 01/05. The rakes are fetched, and the rest paid, on 01/06.
TEST(till, leaves_what_is_put_down_for_a_layaway_on_its_day) {
  shop s;
  const std::string again = "\nopen POS\ngo NV\nenter 1001\n",
                    filed = "\npress F10\nexpect NV = 1002\npress F9\n";
  ASSERT_EQ(
      s.play("today 12282026\nopen NV\nenter BAKER | | 5 | RAKE\ngo TR\nenter LAYAWAY\ngo CA\nenter 30.00" +
             filed + "today 01052027" + again + "go TEN:2\nenter 20.00" + filed +
             "today 01062027\nopen NV\ngo NV\nenter 1001\ngo TR\nenter CASH\nexpect DT = 01062027" + filed),
      "");
  EXPECT_EQ(s.posted()[drawer], 107'00);
  EXPECT_EQ(s.posted("01012027")[drawer], 77'00);
  EXPECT_EQ(s.posted("01062027")[drawer], 57'00);
  EXPECT_EQ(s.posted("01062027")["4040"], -100'00);
  EXPECT_EQ(s.posted()["1100"], 0);
  EXPECT_EQ(s.posted()["2300"], 0);
  EXPECT_EQ(s.check(), "");
}

// A hose for 42.80: 10.00 are put down at the till, and the rest is paid when it is fetched.
TEST(till, lays_goods_away_for_a_deposit_until_they_are_fetched) {
  shop s;
  const std::string lay_away =
                        "go NM\nenter BAKER\nenter HOSE\ngo TEN:1\nenter 10.00\n"
                        "go BY:1\nenter LAYAWAY\nexpect WG = 32.80\npress F10\nexpect NM empty\n",
                    fetched = "message take them now\nanswer Y\nexpect NM empty\n";
  ASSERT_EQ(s.play("today 12282026\nopen POS\n" + lay_away + lay_away + lay_away), "");
  EXPECT_EQ(s.posted()[drawer], 30'00);
  EXPECT_EQ(s.posted()["4040"], 0);
  ASSERT_EQ(s.play("today 01052027\nopen POS\ngo NV\nenter 1001\npress F5 F10\n" + fetched +
                   "go NV\nenter 1002\npress F7\n" + fetched +
                   "press F9\n"
                   // The last one in the office, and a second hose goes with it.
                   "open NV\ngo NV\nenter 1003\ngo TR\nenter CASH\npress F10\nexpect NM empty\npress F9\n"
                   "open POS\ngo NV\nenter 1003\ngo QS:1\nenter 2\npress F10\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted()[drawer], 3 * 42'80 + 10'00);
  EXPECT_EQ(s.posted()[cards], 32'80);
  EXPECT_EQ(s.posted("01042027")[drawer], 3 * 42'80 - 20'00);
  EXPECT_EQ(s.posted()["4040"], -160'00);
  EXPECT_EQ(s.check(), "");
}

// "LAYAWAY" stands beside what was paid, as on sales of former years.
TEST(till, leaves_a_sale_sold_that_was_only_called_a_layaway) {
  shop s;
  ASSERT_EQ(s.play("open POS\ngo NM\nenter BAKER\nenter HOSE\ngo TEN:1\nenter 10.00\npress F12 F10\n"
                   "expect NM empty"),
            "");
  const int db = s.open();
  record_ptr sale(rcred(db, mlfirst(db, dadfil(db, nv::table))));
  occ_put_text(sale.get(), nv::text::paid_by, 1, "LAYAWAY");
  rcwrtd(db, sale);
  s.close();
  ASSERT_EQ(s.play("open POS\ngo NV\nenter 1001\npress F5 F10\nexpect NM empty"), "");
  EXPECT_EQ(s.posted()[drawer], 42'80);
  EXPECT_EQ(s.posted()["4040"], -40'00);
}

// A hose was paid on the day when it was laid away. He takes a rake for 21.40 in its place.
TEST(till, gives_back_what_a_layaway_was_overpaid_on_the_day_when_it_is_fetched) {
  shop s;
  ASSERT_EQ(s.play("today 12282026\nopen POS\ngo NM\nenter BAKER\nenter HOSE\ngo BY:1\nenter LAYAWAY\n"
                   "press F10\nexpect NM empty\ntoday 01052027\ngo NV\nenter 1001\ngo IN:1\nenter RAKE\n"
                   "press F10\nmessage take them now\nanswer Y\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted()[drawer], 21'40);
  EXPECT_EQ(s.posted("01042027")[drawer], -21'40);
}

// From January on the tax is 8 percent, not 7: 40 cents more for the first hose. The second one was paid.
TEST(till, taxes_what_is_open_of_a_layaway_on_the_day_when_it_is_fetched) {
  const std::string lay_away = "go NM\nenter BAKER\nenter HOSE\ngo BY:1\nenter LAYAWAY\n",
                    filed = "press F10\nexpect NM empty\n";
  EXPECT_EQ(shop().play("open TAXES\ngo TAX:4\nenter IA-CEDAR | IA | Cedar Hollow | | 01012027 | 8 | 2100\n"
                        "press F10\nexpect menu\ntoday 12282026\nopen POS\n" +
                        lay_away + "go TEN:1\nenter 10.00\n" + filed + lay_away + filed +
                        "today 01052027\ngo NV\nenter 1001\npress F5\nexpect TEN:2 = 32.80\npress F10\n"
                        "message take them now\nanswer Y\nexpect TEN:2 = 33.20\n" +
                        filed +
                        "go NV\nenter 1002\npress F10\nmessage take them now\nanswer Y\n"
                        "expect NM empty\ngo NV\nenter 1002\nexpect GT = 42.80"),
            "");
}

// Two rakes by card, one back for cash, which the office takes back a day later. The card then pays a third.
TEST(till, leaves_what_was_paid_in_cash_on_its_day_when_a_card_is_charged_more) {
  shop s;
  ASSERT_EQ(
      s.play("today 12302026\nopen POS\ngo QS:1\nenter 2\ngo IN:1\nenter RAKE\npress F7\nexpect NM empty\n"
             "go NV\nenter 1001\ngo QS:1\nenter 1\npress F10\nexpect NM empty\nclose\n"
             "today 12312026\nopen NV\ngo NV\nenter 1001\ngo QO:1\nenter 2\npress F10\nexpect NM empty\n"
             "close\ntoday 01052027\nopen POS\ngo NV\nenter 1001\ngo QS:1\nenter 3\npress Shift+F11\n"
             "expect NM empty"),
      "");
  EXPECT_EQ(s.posted("12312026")[drawer], 21'40);
  EXPECT_EQ(s.posted("12312026")[cards], 21'40);
  EXPECT_EQ(s.posted()[cards], 64'20);
}

// A hose of New Year's Eve that is paid in the new year, with 8 percent of tax for 7.
TEST(till, taxes_a_sale_on_the_day_when_it_is_paid) {
  EXPECT_EQ(shop().play("open TAXES\ngo TAX:4\nenter IA-CEDAR | IA | Cedar Hollow | | 01012027 | 8 | 2100\n"
                        "press F10\nexpect menu\ntoday 12312026\nopen POS\nenter HOSE\nexpect GT = 42.80\n"
                        "today 01012027\npress F5 F10\nexpect GT = 43.20\npress F10\nexpect IN:1 empty\n"
                        "press F2\nexpect GT = 43.20\nexpect DT = 01/01/2027"),
            "");
}

TEST(till, leaves_what_a_card_has_paid_for_a_layaway_on_its_day) {
  shop s;
  ASSERT_EQ(s.play("today 12282026\nopen POS\ngo NM\nenter BAKER\nenter HOSE\ngo TEN:1\nenter 10.00\n"
                   "go BY:1\nenter LAYAWAY\npress F7\nexpect NM empty\ntoday 01052027\ngo NV\nenter 1001\n"
                   "press F10\nmessage take them now\nanswer Y\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted()[cards], 32'80);
  for (const char* account : {drawer, cards}) EXPECT_EQ(s.posted("01042027")[account], 0);
}

// 10.00 were put down in December. The hose is fetched, paid and brought back on 01/05.
TEST(till, leaves_what_was_put_down_on_its_day_when_the_goods_come_back_at_once) {
  shop s;
  ASSERT_EQ(s.play("today 12282026\nopen POS\ngo NM\nenter BAKER\nenter HOSE\ngo BY:1\nenter LAYAWAY\n"
                   "go TEN:1\nenter 10.00\npress F12 F10\nexpect NM empty\ntoday 01052027\ngo NV\n"
                   "enter 1001\npress F5 F10\nmessage take them now\nanswer Y\nexpect NM empty\ngo NV\n"
                   "enter 1001\npress F8\nmessage Document is paid\nanswer Y\nmessage Void\nanswer V\n"
                   "expect NM empty"),
            "");
  EXPECT_EQ(s.posted()[drawer], 0);
  EXPECT_EQ(s.posted("01042027")[drawer], -10'00);
  EXPECT_EQ(s.check(), "");
}

TEST(till, gives_back_by_card_what_the_terminal_voids_on_a_later_day) {
  shop s;
  ASSERT_EQ(s.play("today 12282026\nopen POS\nenter HOSE\ngo TEN:1\nenter 10.00\npress F7\nexpect NM empty\n"
                   "today 01052027\ngo NV\nenter 1001\npress Shift+F8\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted("01042027")[drawer], -10'00);
  EXPECT_EQ(s.posted("01042027")[cards], -32'80);
  EXPECT_EQ(s.check(), "");
}

// Charged in December, paid on 01/05, and voided on 01/06.
TEST(till, leaves_the_day_on_which_a_card_has_paid_when_the_terminal_voids_that) {
  shop s;
  const std::string again = "expect NM empty\ngo NV\nenter 1001\n";
  ASSERT_EQ(s.play("today 12282026\nopen POS\ngo NM\nenter BAKER\nenter HOSE\npress F12 F10\n" + again +
                   "today 01052027\npress F7\n" + again + "today 01062027\npress Shift+F8\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted()[cards], 0);
  EXPECT_EQ(s.posted("01052027")[cards], 0);
  EXPECT_EQ(s.posted("01062027")[cards], -42'80);
  for (const char* since : {"", "01052027", "01062027"}) EXPECT_EQ(s.posted(since)[drawer], 0) << since;
}

// Of two hoses, 50.00 in cash and 35.60 by card, one came back at once. The office charges a third one later.
TEST(till, leaves_the_day_on_which_goods_came_back_when_the_office_adds_others) {
  shop s;
  const std::string again = "expect NM empty\ngo NV\nenter 1001\n";
  ASSERT_EQ(
      s.play("today 12282026\nopen POS\ngo QS:1\nenter 2 | HOSE\ngo TEN:1\nenter 50.00\npress F7\n" + again +
             "go QS:1\nenter 1\npress F10\nexpect NM empty\npress F9\n"
             "today 01052027\nopen NV\n" +
             again + "go QO:1\nenter 3\npress F10\nexpect NM empty"),
      "");
  EXPECT_EQ(s.posted()[cards], 35'60);
  EXPECT_EQ(s.posted("01052027")[cards], 0);
  EXPECT_EQ(s.posted("01052027")[drawer], 85'60);
}

// Half of it was paid in cash, and half by card. One of two hoses comes back.
TEST(till, gives_cash_back_out_of_the_drawer_though_a_card_has_paid_the_rest) {
  shop s;
  ASSERT_EQ(s.play("today 12282026\nopen POS\ngo QS:1\nenter 2 | HOSE\ngo TEN:1\nenter 42.80\npress F7\n"
                   "expect NM empty\ntoday 01052027\ngo NV\nenter 1001\ngo QS:1\nenter 1\npress F10\n"
                   "expect NM empty"),
            "");
  EXPECT_EQ(s.posted("01042027")[drawer], -42'80);
  EXPECT_EQ(s.posted("01042027")[cards], 0);
}

// The hose was paid by somebody who is taxed. Miller is exempt, and gets 2.80 back two days later.
TEST(till, pays_out_a_credit_on_the_day_when_it_is_fetched) {
  shop s;
  ASSERT_EQ(
      s.play("pass move it to | N\ntoday 12282026\nopen POS\ngo NM\nenter BAKER\nenter HOSE\npress F10\n"
             "expect NM empty\npress F9\nopen NV\ngo NV\nenter 1001\ngo NM\nenter MILLER\n"
             "expect WG = -2.80\npress F10\nexpect NM empty\npress F9\ntoday 01052027\nopen POS\n"
             "go NV\nenter 1001\npress F5 F10\nexpect NM empty"),
      "");
  EXPECT_EQ(s.posted("01042027")[drawer], -2'80);
}

// Its amounts stand there without a sign.
TEST(till, takes_no_money_for_a_credit_memo) {
  shop s;
  EXPECT_EQ(s.play("open ARMEMO\nenter BAKER | | 1 | RAKE\npress F10\nexpect NM empty\npress F9\nopen POS\n"
                   "go NV\nenter 1001\nexpect GT = 21.40\npoint Credit memo\npress F5 F10\nexpect NM empty\n"
                   "point Sale 1001: refund $21.40\n"),
            "");
  EXPECT_EQ(s.posted()[drawer], -21'40);
}

// 107.00, of which he has sent 57.00.
TEST(till, collects_only_what_is_still_open_of_an_invoice) {
  shop s;
  const std::string of_invoice = "expect NV = 1004\ngo NV\nenter ", open = "expect GT = 107.00\n";
  std::string steps;
  for (const char* number : {"1001", "1002", "1003"})
    steps +=
        "open NV\nenter BAKER\ngo QO:1\nenter 5 | RAKE\npress F10\nexpect NM empty\nopen CR\nenter BAKER\n"
        "go NV:1\nenter " +
        std::string(number) + "\ngo AM:1\nenter 57.00\npress F10\nexpect NM empty\nclose\nclose\n";
  ASSERT_EQ(
      s.play(steps + "open NV\n" + of_invoice + "1001\n" + open + "press Ctrl+F5\n" + of_invoice +
             "1001\nexpect DS:2 = Paid $50.00 TEST\nexpect PD = 107.00\ngo QO:1\nenter 6\npress F10\n" +
             of_invoice + "1001\nexpect PD = 107.00\npress Shift+F11\n" + of_invoice +
             "1001\nexpect CA = 71.40\nexpect PD = 128.40\npress F9\nopen POS\n" + of_invoice + "1002\n" +
             open + "press F7\n" + of_invoice + "1002\nexpect TEN = 50.00\ngo NV\nenter 1003\n" + open +
             "press F5\nexpect TEN = 50.00\nenter 60.00\nexpect WG = 57.00\ngo QS:1\nenter 6\nexpect TEN = "
             "71.40\n" +
             "expect WG = 57.00\n" +
             "press F10\nexpect NV = 1004\npress F9\n"
             // And one who puts down 20.00 in cash
             "open NV\nenter BAKER\ngo QO:1\nenter 5 | RAKE\ngo CA\nenter 20.00\npress Ctrl+F5\n"
             "expect NV = 1005\n"),
      "");
  auto posted = s.posted();
  EXPECT_EQ(posted[cards], 7140 + 5000 + 8700);
  EXPECT_EQ(posted[drawer], 7140 + 2000);
  EXPECT_EQ(s.check(), "");
}

TEST(till, reserves_adjusts_and_voids_on_cards_and_gives_cash_back) {
  shop s;
  ASSERT_EQ(s.play(R"(open POS
enter FEED
press Shift+F12
message This merchandise is not yet paid for
answer
press F2
expect GT = 0.00
expect TR = CC;PRE-AUTH
press F7
expect NV = 1002
press F2
expect DS:3 = Paid $16.00 TEST
press F7
message Invoice is paid
answer
go IN:4
enter FEED
expect TEN:3 = 16.00
press Shift+F11
expect NV = 1002
enter FEED
click Cards
go CB
enter 20
press Shift+F5
message Cash Back Due
answer
expect at IN
enter RAKE
press F7
expect NV = 1004
go NV
enter 1003
expect AN:1 = ACCEPT
press Shift+F8
expect NV = 1004
press F9
open NV
enter KRAMER
go IN:1
enter FEED
message Redo as CASH sale
answer
press Ctrl+F5
expect NV = 1005)"),
            "");
  auto posted = s.posted();
  EXPECT_EQ(posted[cards], 3200 + 3600 + 1600);
  EXPECT_EQ(posted[drawer], -2000);
  EXPECT_EQ(s.stock("RAKE"), 100);
  for (const char* line : {"FORCE 16.00", "ADJUSTMENT 32.00", "DEBITPURCHASE 16.00", "VOID 21.40"})
    EXPECT_NE(s.log().find(line), std::string::npos) << line;
  EXPECT_EQ(s.check(), "");
}

TEST(till, leaves_no_card_charged_for_an_invoice_that_is_not_filed) {
  shop s;
  const auto offer_last_number = [&] {  // there is none behind it, so its second use fails late
    put_module_setting(s.open(), "nv", "nv", 0, "", std::string(20, '9').c_str());
    s.close();
  };
  offer_last_number();
  ASSERT_EQ(s.play("open POS\nenter FEED\npress F7\nexpect GT = 0.00"), "");
  offer_last_number();
  ASSERT_EQ(s.play(R"(open POS
go NM
enter SCHOOL | RAKE
press F7
message Customer requires purchase order
answer
go NM
enter BAKER
press F7
message Document number has been used
answer
message has not been filed
answer
message The card transaction has been taken back
answer
expect AN:1 empty
expect DS:2 empty
press F9
message Abandon your changes
answer Y)"),
            "");
  std::string asked;
  const std::string log = s.log();
  const std::regex line(R"(Card (\w+ \S+),.*ACCEPT)");
  for (std::sregex_iterator at(log.begin(), log.end(), line), end; at != end; ++at)
    asked += at->format("$1|");
  EXPECT_EQ(asked, "PURCHASE 16.00|PURCHASE 21.40|VOID 21.40|");
  EXPECT_EQ(s.posted()[cards], 1600);
  EXPECT_EQ(s.check(), "");
}

TEST(till, names_the_charge_of_a_station_that_died_until_somebody_has_seen_to_it) {
  shop s;
  ASSERT_EQ(s.play("open POS\nenter FEED\npress F7\nexpect NV = 1002"), "");
  const int db = s.open();
  const std::uint64_t filing = chain_key(dadfil(db, nv::table));
  ASSERT_TRUE(rcdlok(db, filing));
  dying_station station(s, "sign on ANNA secret\nopen POS\nenter RAKE\npress F7\nwait 60000\n");
  for (bool approved = false; !approved; usleep(10'000)) {
    ASSERT_TRUE(station.lives());
    for_each_record(db, card_payment::table, [&](const record_buffer* note) {
      approved = !text_in(note, card_payment::text::reference).empty();
    });
  }
  EXPECT_EQ(s.check(), "") << "its station is still at work";
  station.die();
  rcdunlok(db, filing);

  const std::string asked = "open POS\nmessage PURCHASE $21.40, approved as TEST1\nanswer ";
  ASSERT_EQ(s.play(asked + "N\npress F9\n" + asked + "Y\nmessage supervisor password\nanswer"), "");
  EXPECT_NE(s.check().find("A card payment has no invoice: PURCHASE $21.40"), std::string::npos);
  ASSERT_EQ(s.play(asked + "Y\nmessage supervisor password\nanswer boss\npress F9\nopen POS\nenter"), "");
  EXPECT_EQ(s.check(), "");
}

TEST(till, voids_no_sale_that_two_cards_have_paid) {
  EXPECT_EQ(shop().play(R"(open POS
go NM
enter BAKER | FEED
go WG
enter 6
go BY:1
enter 2
press F7 F2
expect WG = 6.00
press F7 F2 Shift+F8
message several card payments
answer)"),
            "");
}

TEST(till, adjusts_no_card_payment_to_less_than_nothing) {
  EXPECT_EQ(shop().play(R"(open POS
enter HOSE
go NM
enter BAKER
press F7
expect IN:1 empty
open NV
press F2
go QO:1
enter -1
press Shift+F11
message Invoice total must be greater than zero
answer)"),
            "");
}

// Devices, and what is left of a card -----------------------------------------------------------------------

using till_with_devices = print_service;

TEST_F(till_with_devices, opens_a_drawer_on_a_port_and_tells_once_when_its_printer_has_gone) {
  const pole_display port;
  const int kept_open = open(port.port.c_str(), O_RDWR | O_NOCTTY);
  if (!add_serial_printer("till", port.port)) GTEST_SKIP() << "the print service knows no serial ports";
  shop s;
  s.set_devices("PP=till,OD=ESC|112|0|25|250,PD=/dev/no-such-port");
  ASSERT_EQ(s.play("open POS\nenter FEED\npress F7\nenter FEED\npress F10 F4\nexpect NV = 1003"), "");
  const std::string kick("\x1Bp\0\x19\xFA", 5);
  EXPECT_EQ(port.until(kick + kick), kick + kick);
  close(kept_open);

  ASSERT_TRUE(administer("-x till"));
  EXPECT_EQ(s.play(R"(open POS
enter FEED
press F10
message the printer till can't be reached
answer
enter FEED
press F10
expect NV = 1005)"),
            "");
}

TEST_F(till_with_devices, sells_on_while_the_print_service_hangs) {
  shop s("PIM=8");
  s.set_devices("IS=S,PP=office,OD=7");
  ASSERT_EQ(kill(service, SIGSTOP), 0);
  EXPECT_EQ(s.play("open POS\nenter FEED\npress F10\nmessage There are no receipts just now\nanswer\n"
                   "message the printer office can't be reached\nanswer\n"
                   "enter FEED\npress F10\nexpect NV = 1003"),
            "");
  kill(service, SIGCONT);
}

TEST_F(till_with_devices, files_the_sale_whose_receipt_has_no_printer) {
  shop s("PIM=8");
  s.set_devices("IS=S,PP=office");
  setenv("HOME", s.folder.c_str(), 1);  // it becomes a file instead
  ASSERT_TRUE(administer("-x office"));
  EXPECT_EQ(s.play("open POS\nenter FEED\npress F10\nmessage office\nanswer\nexpect NV = 1002\nenter RAKE"),
            "");
  EXPECT_EQ(s.posted()[drawer], 1600);
}

TEST_F(till_with_devices, shows_prints_and_opens_the_drawer_but_keeps_no_card_number) {
  const pole_display pole;
  shop s("PIM=8");
  s.set_devices("IS=S,PP=office,OD=27|112|0,PD=" + pole.port + ",PD1=12,PD7=20,PDI=Welcome");
  ASSERT_EQ(s.play(R"(open POS
enter ^420000000747
click Cards
go CCN
enter 4111111111111111 | 1249 | Jo Doe
press F7
expect NV = 1002
enter FEED
enter %B5555555555554444^DOE/JO^4912101?;5555555555554444=4912101?
expect IN:2 empty
press F7
expect NV = 1003
enter FEED
click Cards
go CCN
enter 378282246310005
press F5 F10
expect NV = 1004
press F2
go QS:1
enter 2
click Cards
go CCN
type 6011111111111117
press F10
expect NV = 1004)"),
            "");
  const std::string shown = pole.until("Total $21.40");
  for (const char* text :
       {"\fWelcome  ", "\fSteel garden rake             1 @ $20.00", "Sales Tax $1.40        Total $21.40"})
    EXPECT_NE(shown.find(text), std::string::npos) << text << " in " << shown;

  std::string left;
  int kicks = 0;
  for (int job = 0; job < 6; ++job) {  // four receipts, two of them for cash
    const std::string bytes = printed();
    kicks += bytes == std::string("\x1Bp\0", 3);
    std::ofstream(folder.file("job.pdf"), std::ios::binary) << bytes;
    left += bytes.starts_with("%PDF") ? text_of_pdf(folder.file("job.pdf")) : bytes;
  }
  EXPECT_EQ(kicks, 2);
  for (const char* text : {"Steel garden rake", "*1111", "*4444"})
    EXPECT_NE(left.find(text), std::string::npos) << text;

  for (const std::filesystem::path& place : {s.folder, std::filesystem::path(folder.file("spool"))})
    for (const auto& file : std::filesystem::recursive_directory_iterator(place))
      if (file.is_regular_file() && file.path().extension() != ".script") left += contents(file.path());
  s.each(ee::table, [&](record_buffer* entry) {  // the change log keeps its copies in another alphabet
    for (const int version : {0, 1})
      if (const record_ptr r{read_change(s.open(), head_of(entry)->address, version)})
        left.append(reinterpret_cast<const char*>(r->record), head_of(r.get())->length);
  });
  left += shown;
  EXPECT_NE(left.find("*1117"), std::string::npos);
  for (const char* secret :
       {"411111111111", "555555555555", "37828224631", "601111111111", "DOE/JO^", "4912101"})
    EXPECT_EQ(left.find(secret), std::string::npos) << secret;
  s.each(nv::table, [](record_buffer* r) {
    // Long numbers may have any four digits.
    for (const int numbers : {nv::text::taken, nv::text::arrived}) occ_put_text(r, numbers, 0, "");
    EXPECT_FALSE(record_holds_text(r, "1249"));
  });
}

}

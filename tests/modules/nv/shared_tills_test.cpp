// Three tills take cards at the same time, change each other's sales, and now and then one of them is
// switched off. Whatever a terminal has charged stands on the invoice that it was told, or is named as a
// payment that has none. With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run.
#include <regex>

#include "cardpay/open_payments.h"
#include "shop.h"
#include "tests/fixtures/clerks/at_once.h"

namespace {

constexpr int tills = 3;

struct shop_kind {
  const char* family;
  table_slot invoices;
  std::vector<std::string> goods;  // the first may have another price
};
const shop_kind garden_shop{"", T_INVOICE, {"FEED", "SHOVEL", "RAKE", "GLOVES"}},
    seed_shop{"seed", T_SEED_INVOICE, {"INOC4.2026", "CRN4210.4210-F", "SOY24.24-01", "CLV12.C3"}};

struct till_clerk : clerk {
  const std::vector<std::string>& sold;

  till_clerk(const invoices& at, const shop_kind& shop, std::size_t till)
      : clerk(at, 1, till, tills), sold(shop.goods) {}

  std::string goods() {
    std::string steps;
    for (int n = 1 + roll(3); n; --n) steps += "enter " + one_of(sold) + "\n";
    return steps;
  }
  std::string sale() {
    switch (roll(7)) {
      case 0: return goods() + "press F5 F10\n";
      case 1: return goods() + "press F5\nenter 3.00\npress F7\n";
      case 2:  // the card is refused, or the terminal gives no answer
        return "enter " + sold[0] + "\ngo UP:1\nenter " + one_of({"15.01", "15.02", "15.03"}) +
               "\npress F7 F5 F10\n";
      case 3: return "go QS:1\nenter -1\ngo IN:1\nenter " + sold[2] + "\npress Shift+F6\n";
      case 4: return "press F2\ngo IN:8\n" + goods() + "press Shift+F11\n";
      case 5: return "press F2 Shift+F8\n";
      default: return goods() + "press F7\n";
    }
  }
  std::string day(int sales) {
    std::string steps = "open POS\n";
    while (sales--) steps += sale() + "wait 100\npress F11\n";
    return steps + "wait 300\n";
  }
};

struct shared_tills : invoice, testing::WithParamInterface<shop_kind> {
  shared_tills() : invoice(GetParam().family) {}

  // Numbers of sales during which a till was switched off, or the terminal's line broke.
  std::set<std::string> given_up;

  void see_to_strays() {
    for (const stray_payment& stray : stray_card_payments(db)) {
      std::smatch sale;
      ASSERT_TRUE(std::regex_search(stray.description, sale, std::regex("sale (\\w+)")));
      given_up.insert(sale.str(1));
      EXPECT_TRUE(dismiss_card_payment(db, stray.note));
    }
  }
  void expect_charged_as_booked() const {
    figures by_terminals = charged(), by_books = paid_by_card();
    for (const std::string& number : given_up) by_terminals.erase(number), by_books.erase(number);
    EXPECT_EQ(by_terminals, by_books);
  }
  figures charged() const {  // by invoice, as the terminals have it
    figures sums;
    std::ifstream in(company.folder / "quorvald/kelmar.log");
    const std::string log{std::istreambuf_iterator<char>(in), {}};
    const std::regex approval(R"(Card (\w+) (\S+), invoice (\w+): ACCEPT)");
    for (std::sregex_iterator at(log.begin(), log.end(), approval), end; at != end; ++at) {
      const std::string what = at->str(1), number = at->str(3);
      const amount cents = std::lround(std::stod(at->str(2)) * 100);
      add(sums, number, what == "VOID" || what == "ADJUSTMENT" ? -sums[number] : 0);
      if (what != "VOID") add(sums, number, cents);
    }
    return sums;
  }
  figures paid_by_card() const {  // by invoice, as the books have it
    figures sums;
    for (const mlDMA at : all(GetParam().invoices)) {
      const record_ptr r = read_of(db, GetParam().invoices, at);
      for (int n = occ_count(r.get(), nv::text::tendered); n; --n)
        if (text_in(r.get(), nv::text::paid_by, n) == "2")
          add(sums, text_in(r.get(), nv::text::number), number_in(r.get(), nv::text::tendered, n));
    }
    return sums;
  }
};

TEST_P(shared_tills, charge_no_card_without_an_invoice) {
  hire(tills);
  char hash[100];
  hash_password("boss", hash, sizeof hash - 1);
  record_ptr settings(rconel(db, defaults::record));
  occ_put_text(settings.get(), defaults::text::settings, defaults::settings::supervisor_password, hash);
  ASSERT_TRUE(rcwrtd(db, settings));
  company.before_sign_on = R"(
    pass Calculate a discount | N
    pass exceed | Y
    pass below cost
    pass are taken | Y
    pass Insufficient
    pass has been paid
    pass several card payments
    pass Document already voided
    pass has been used
    pass Abandon your changes | Y
    pass At beginning of file
    pass paid by credit card
    pass greater than zero
    pass supervisor password | boss
    pass has this record locked
    pass Another user has just changed
    pass Can't alter voided
    pass The card was not accepted
    pass The terminal hasn't told
    pass A card payment has no invoice | N
  )";
  ASSERT_EQ(company.play("open POS\nenter " + GetParam().goods[0] + "\npress F10\nexpect GT = 0.00"), "");
  till_clerk clerks[] = {{*this, GetParam(), 0}, {*this, GetParam(), 1}, {*this, GetParam(), 2}};
  work_at_once(company, clerks, 10, 0.8, [&] {
    see_to_strays();
    expect_charged_as_booked();
    EXPECT_EQ(company.check(), "");
  });
}

INSTANTIATE_TEST_SUITE_P(of, shared_tills, testing::Values(garden_shop, seed_shop));
}

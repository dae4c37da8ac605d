// A shop by chance, with slips that are put right while a document is typed or after it was filed: sales at
// the counter, paid in several ways, and orders that are quoted, shipped in parts and billed. Drawer, cards,
// customers, tax and stock must be what the clerk has reckoned.
//
// With TEST_SECONDS each test goes on for that long; TEST_SEED chooses another run. What a failed day has
// typed stays in the file that is named.
#include <chrono>
#include <random>
#include "bookkit/bookkit.h"
#include "shop.h"
#include "tests/fixtures/invoices.h"

namespace {

// A table row of what can be sold. One unit takes its parts out of stock: two STARTER take 2
// SHOVEL, 2 RAKE and 4 GLOVES. Services have no parts.
struct goods {
  const char* code;
  amount price[3];  // for the levels A, B, C
  bool is_taxed;
  const char* sales;
  std::map<std::string, int> parts;  // that leave the stock
  int rows = 1;                      // on the screen: a kit may show its parts
};
// The order counts, since any_goods(n) draws from the first n rows. Goods that are their own
// single part stand first, and BEDKIT, which fills three rows, must stay behind all that fill one.
const goods all_goods[] = {
    {"SHOVEL", {25'00, 23'00, 22'00}, true, "4040", {{"SHOVEL", 1}}},
    {"RAKE", {20'00, 18'50, 17'50}, true, "4040", {{"RAKE", 1}}},
    {"GLOVES", {5'00, 4'60, 4'40}, true, "4040", {{"GLOVES", 1}}},
    {"HOSE", {40'00, 37'00, 35'00}, true, "4040", {{"HOSE", 1}}},
    {"FEED", {16'00, 15'00, 15'00}, false, "4020", {{"FEED", 1}}},
    {"STARTER", {48'00, 48'00, 48'00}, true, "4040", {{"SHOVEL", 1}, {"RAKE", 1}, {"GLOVES", 2}}},
    {"SHARPEN", {12'00, 12'00, 12'00}, true, "4060", {}},
    {"DELIVERY", {25'00, 25'00, 25'00}, false, "4070", {}},
    {"BEDKIT", {62'00, 62'00, 62'00}, true, "4030", {{"MULCH", 10}, {"GLOVES", 1}}, 3}};
constexpr int single_goods = 5, goods_on_one_row = 8;
// It has no list price, so a line with it needs an agreed amount. It is untaxed and takes nothing
// out of stock.
const goods certificate = {"GIFT", {}, false, "2310", {}};

// The level is the index into goods::price. Customers are told apart by address, not by code.
struct customer {
  const char* code;
  int level, tax, off;  // percent
  bool has_account;
};
const customer cash_sale = {"CASH", 0, 7, 0, false};
const customer buyers[] = {{"BAKER", 0, 7, 0, true},
                           {"MILLER", 1, 0, 0, true},
                           {"GREEN", 2, 6, 0, true},
                           {"OAKS", 0, 7, 10, true},
                           {"PIKE", 0, 6, 0, false}};
// Buyers with an account must come first, because roll(with_account) picks among the first four.
constexpr int with_account = 4, companys_tax = 6;  // by which quotations go

// The amounts exclude each other in worth: agreed comes before price, and price before the list.
// Quantities are negative for goods that come back.
struct line {
  const goods* what;
  int quantity;       // of a certificate: its number
  int off = 0;        // percent
  amount agreed = 0;  // in all; 0: as listed
  amount price = 0;   // of an order
};
struct row {
  bool is_card;
  amount paid;
};
// Once the goods are fetched, the rows and what is owed must add up to the total of the lines.
// Whoever changes a line has to restore that, mostly through pay_more.
struct sale {
  std::string number;
  const customer* who = &cash_sale;
  std::vector<line> lines = {};
  int off = 0;  // percent, of the whole sale
  std::vector<row> rows = {};
  bool is_charged = false;  // whatever the rows don't pay
  amount owed = 0;
  bool is_fetched = true;  // else it is laid away
};

amount share(amount of, int percent) { return rounded_product(of, percent, 100); }

// Percentages replace each other and are never added: the line's own comes first, then the sale's,
// then the customer's. Two SHOVEL for OAKS are 50.00 less 10%, so 45.00; with 25 on the line they
// are 37.50. An agreed amount also holds for a certificate, whose quantity is only its number.
amount worth(const line& l, const sale& s) {
  if (l.agreed) return l.agreed;
  if (l.price) return l.price * l.quantity;
  const amount gross = l.what->price[s.who->level] * l.quantity;
  return gross - share(gross, l.off ? l.off : s.off ? s.off : s.who->off);
}

struct sums {
  amount goods = 0, tax = 0;
  amount total() const { return goods + tax; }
};
// Tax is rounded once on the taxed sum, not line by line. Two SHOVEL and one FEED for CASH make
// 66.00 of goods, 7% of 50.00 is 3.50 of tax, and the total is 69.50.
sums add_up(const sale& s) {
  sums all;
  amount taxed = 0;
  for (const line& l : s.lines) {
    all.goods += worth(l, s);
    if (l.what->is_taxed) taxed += worth(l, s);
  }
  all.tax = share(taxed, s.who->tax);
  return all;
}

// What the goods cost more goes where the rest of the sale went, and what they cost less is given back there.
void pay_more(sale& s, amount more) {
  if (s.is_charged) {
    // A decrease can cancel no more than what is owed. With 20.00 owed and 30.00 less to pay, the
    // debt falls to 0 and the other 10.00 comes out of the rows.
    const amount charged = std::max(more, -s.owed);
    s.owed += charged;
    more -= charged;
  }
  if (more > 0) s.rows.push_back({.is_card = s.rows.back().is_card, .paid = more});
  // Money goes back from the last row upwards. With rows of 10.00, 5.00 and 3.00 and 6.00 to
  // return, the 3.00 row goes and the 5.00 row becomes 2.00. The first row is kept, even if it
  // falls below 0.
  while (more < 0 && s.rows.size() > 1 && s.rows.back().paid <= -more) {
    more += s.rows.back().paid;
    s.rows.pop_back();
  }
  if (more < 0) s.rows.back().paid += more;
}

// Rows on the screen count from 1 and lines from 0. After a BEDKIT in the first line, the second
// line stands in row 4.
int row_of(const sale& s, std::size_t line) {
  int row = 1;
  for (std::size_t n = 0; n < line; ++n) row += s.lines[n].what->rows;
  return row;
}

// The day is reckoned twice: the steps gather in keys as a script, while the sales and figures
// here follow what the clerk means to do. Nothing is played until go_on has the whole script, so
// every choice must rest on this reckoning, never on an answer from the program.
struct shop_day : invoices {
  std::mt19937 dice{static_cast<unsigned>(from_environment("TEST_SEED", 1))};
  std::string keys;
  figures due, on_accounts, taken;  // by account, customer and item
  figures counted;                  // in the drawer, and by cards, on the first evening
  amount left_on_certificate[10];

  // The remainder of a seeded mt19937 is the same with every standard library, which their
  // distributions don't promise. Sides must not be 0.
  int roll(std::size_t sides) { return static_cast<int>(dice() % sides); }
  bool happens(int of) { return !roll(of); }
  const goods& any_goods(int among = std::size(all_goods)) { return all_goods[roll(among)]; }

  void step(const std::string& s) { keys += s + "\n"; }
  void expect(const std::string& field, amount figure) { step("expect " + field + " = " + money(figure)); }
  // One time in `slips` the clerk types something wrong first.
  static constexpr int rarely = 6;
  // A slip goes into the same field just before the right text, so it must leave no trace in the
  // figures. By chance the wrong text can equal the right one. Without a wrong text no die is
  // thrown.
  void enter(const std::string& field, const std::string& text, const std::string& wrong = "",
             int slips = 4) {
    if (!wrong.empty() && happens(slips)) step("go " + field + "\nenter " + wrong);
    step("go " + field + "\nenter " + text);
  }
  void name(const customer& who) { enter("NM", who.code, buyers[roll(std::size(buyers))].code); }
  // The empty fields prove that the document was really filed; otherwise the next one would be
  // typed over it.
  void file() { step("press F10\nexpect NM empty\nexpect IN:1 empty"); }
  void recall(const std::string& number) { step("go NV\nenter " + number + "\nexpect @ = Select:"); }

  line any_line() {
    line l{&any_goods(), 1 + roll(4)};
    if (happens(8)) l.off = 25;
    // This is 1.00 to 1.99 below the price at level C. Even a single pair of GLOVES keeps 2.41, so
    // the amount never becomes 0, which would mean that none was agreed.
    if (happens(10)) l.agreed = l.what->price[2] * l.quantity - 1'00 - roll(1'00);
    return l;
  }
  // Sold, or redeemed for a part of the sale
  line any_certificate(amount total) {
    const int n = roll(10);
    amount& left = left_on_certificate[n];
    // A negative amount redeems, and at most half of the sale, so that something remains to be
    // paid. With 40.00 left and a total of 60.00, 30.00 is redeemed and 10.00 stays. Otherwise
    // 10.00 to 59.00 is sold onto the certificate.
    const amount more = left > 0 && total > 0 && roll(3) ? -std::min(left, total / 2) : 100 * (10 + roll(50));
    left += more;
    return {.what = &certificate, .quantity = n, .agreed = more};
  }
  void type_line(const sale& s, std::size_t n, const char* quantities = "QS") {
    const line& l = s.lines[n];
    const std::string at = ":" + std::to_string(row_of(s, n));
    if (l.what == &certificate) {
      enter("IN" + at, "GIFT.G" + std::to_string(l.quantity),
            "GIFT.G" + std::to_string((l.quantity + 1) % 10));
      return enter("UP" + at, money(l.agreed));
    }
    // Quantity and item may be typed in either order and must give the same line.
    const bool is_item_first = roll(2);
    if (!is_item_first) enter(quantities + at, std::to_string(l.quantity), "12", rarely);
    enter("IN" + at, l.what->code, any_goods(single_goods).code, rarely);
    if (is_item_first) enter(quantities + at, std::to_string(l.quantity), "12", rarely);
    // The percentage is typed before the amount because both can be set on one line, and in worth
    // the agreed amount wins.
    if (l.off) enter("DP" + at, std::to_string(l.off), "10");
    if (l.agreed) enter("AM" + at, money(l.agreed), "7.77");
    // A price is typed only if it differs from what the customer would get anyway. The formula
    // must stay the one in order, or listed prices would be typed too and their calculation would
    // go untested.
    if (l.price && l.price != l.what->price[s.who->level] * (100 - s.who->off) / 100)
      enter("UP" + at, money(l.price), "7.77");
  }
  void add_line(sale& s, const line& l, const char* quantities = "QS") {
    // The line has to be in the sale first, since type_line reads it there and finds its row from
    // the lines above.
    s.lines.push_back(l);
    type_line(s, s.lines.size() - 1, quantities);
  }

  sale begin(int number, int lines);
  void pay(sale&);
  void pay_part(sale&, amount open);
  sale sell(int number);
  sale lay_away(int number);
  sale take_back(int number);
  void correct(sale&);
  void correct_line(sale&);
  void correct_in_office(sale&);
  void name_right_customer(sale&);
  void book(const sale&);

  // Of today: what is corrected later changes nothing of it.
  figures money_of_today() {
    figures money;
    for (const mlDMA at : all(T_TJ)) {
      const record_ptr r = read_of(db, T_TJ, at);
      // Only sales invoices of today that aren't voided count; other records get zero turns in the
      // loop below, which runs from the last occurrence down to 1.
      const bool counts = fixed_int(r.get(), tj::fixed::kind) == tj::kind::sales_invoice &&
                          fixed_int(r.get(), tj::fixed::date) == today() &&
                          !(fixed_int(r.get(), tj::fixed::flags) & tj::flags::voided);
      for (int n = counts ? occ_count(r.get(), tj::text::amount) : 0; n; --n)
        if (const std::string account = name_of(T_GL, occ_value(r.get(), tj::value::account, n));
            account == drawer || account == cards)
          add(money, account, number_in(r.get(), tj::text::amount, n));
    }
    return money;
  }

  void order(int number);
  template <class Day>
  void go_on(Day);
};

// At the counter --------------------------------------------------------------------------------------------

sale shop_day::begin(int number, int lines) {
  sale s{.number = std::to_string(number), .who = happens(3) ? &cash_sale : &buyers[roll(std::size(buyers))]};
  const bool is_named_late = happens(4);
  step("# sale " + s.number);
  if (s.who != &cash_sale && !is_named_late) name(*s.who);
  while (lines--) add_line(s, any_line());
  // If the name comes after the lines, what is already typed must change to this customer's prices
  // and tax. The totals expected later reckon with that.
  if (s.who != &cash_sale && is_named_late) name(*s.who);
  return s;
}

// A part in a way of its own. What is still open stands in the next row.
void shop_day::pay_part(sale& s, amount open) {
  const std::string at = ":" + std::to_string(s.rows.size() + 1);
  const int type = roll(4);
  // Callers make sure that more than 5.00 is open, so a part never pays everything: of 5.01 it is
  // at most 3.49.
  const amount paid = 1'00 + roll(static_cast<std::size_t>(open / 2));
  enter("TEN" + at, money(paid), money(1 + roll(static_cast<std::size_t>(open))));
  enter("BY" + at, std::to_string(type), "1");
  s.rows.push_back({.is_card = type > 1, .paid = paid});
}

void shop_day::pay(sale& s) {
  amount open = add_up(s).total();
  for (int parts = roll(3); parts && open > 5'00; --parts) {
    pay_part(s, open);
    open -= s.rows.back().paid;
    expect("TEN:" + std::to_string(s.rows.size() + 1), open);
  }
  const std::string at = ":" + std::to_string(s.rows.size() + 1);
  // The fifth way, charging the rest, is only for customers with an account. Ways 0 and 3 both
  // count as money in the drawer.
  const int way = roll(s.who->has_account ? 5 : 4);
  if (way == 1) {
    // Only what was open stays in the drawer. With 12.00 open and 8.00 change, 20.00 is typed but
    // 12.00 goes into the row.
    const amount change = roll(30'00);
    enter("TEN" + at, money(open + change));
    expect("CD", change);
  }
  if (way == 2) enter("BY" + at, "2");
  if (way == 3) step("press F6");
  s.is_charged = way == 4;
  if (!s.is_charged) return s.rows.push_back({.is_card = way == 2, .paid = open});
  s.owed = open;
  step("press F12");
  expect("WG", open);
}

sale shop_day::sell(int number) {
  sale s = begin(number, 1 + roll(3));
  if (happens(5)) add_line(s, any_certificate(add_up(s).total()));
  if (happens(6)) {  // in the place of what was taken off single lines
    // OAKS, who have 10 of their own, get 15 here; others get 5 to 20.
    s.off = 5 * (s.who->off ? 3 : 1 + roll(4));
    enter("DI", std::to_string(s.off), "12");
    // Resetting the lines drops their own percentages and agreed amounts, so that worth falls
    // through to the sale's. Certificates keep their amount, as they have no other value.
    for (line& l : s.lines)
      if (l.what != &certificate) l = {l.what, l.quantity};
  }
  expect("GT", add_up(s).total());
  pay(s);
  file();
  return s;
}

sale shop_day::take_back(int number) {
  sale s{.number = std::to_string(number), .who = &buyers[roll(std::size(buyers))]};
  step("# sale " + s.number + " comes back");
  name(*s.who);
  // Negative quantities make the total negative, so the row or the debt is negative too, and book
  // puts the parts back into stock without a special case.
  for (int n = 1 + roll(3); n; --n) add_line(s, {.what = &any_goods(single_goods), .quantity = -1 - roll(3)});
  const amount total = add_up(s).total();
  expect("GT", total);
  s.is_charged = s.who->has_account && roll(2);
  if (s.is_charged) {
    step("press F12");
    s.owed = total;
  } else {
    s.rows.push_back({.is_card = happens(3), .paid = total});
    if (s.rows[0].is_card) enter("BY:1", "2");
  }
  file();
  return s;
}

// Paid in parts, and fetched when all is paid, or not yet
sale shop_day::lay_away(int number) {
  sale s{.number = std::to_string(number), .who = &buyers[roll(with_account)]};
  step("# sale " + s.number + " is laid away");
  name(*s.who);
  // At least 10.00 is needed so that the loop below runs once. Without a first payment nothing
  // would be filed under this number, and the recall at the end would fail.
  do add_line(s, any_line());
  while (add_up(s).total() < 10'00 || roll(2));
  amount paid = 0;
  for (int parts = 1 + roll(3); parts && add_up(s).total() - paid > 5'00; --parts) {
    if (paid) recall(s.number);
    if (paid && happens(3)) add_line(s, any_line());
    pay_part(s, add_up(s).total() - paid);
    if (!paid) {
      // This replaces the way of paying that pay_part has just typed, so the row must count as
      // drawer money whatever was rolled.
      enter("BY:1", "LAYAWAY");
      s.rows[0].is_card = false;
    }
    paid += s.rows.back().paid;
    expect("WG", add_up(s).total() - paid);
    file();
  }
  // Goods left in the shop are booked as a deposit only. Fetching them pays the rest into the
  // drawer and makes it a sale.
  s.is_fetched = roll(2);
  if (!s.is_fetched) return s;
  recall(s.number);
  step("press F5 F10\nmessage take them now\nanswer Y\nexpect NM empty");
  s.rows.push_back({.is_card = false, .paid = add_up(s).total() - paid});
  return s;
}

// Slips that are found later --------------------------------------------------------------------------------

void shop_day::correct_line(sale& s) {
  const std::size_t n = roll(s.lines.size());
  line& l = s.lines[n];
  const std::string at = ":" + std::to_string(row_of(s, n));
  // An agreed amount wouldn't follow a new quantity or item, so such lines stay as they are and
  // another line is added. A slip that doesn't suit the line, such as deleting the only one, ends
  // as a new quantity.
  const int slip = l.what == &certificate || l.agreed ? 0 : roll(5);
  if (slip == 0) {
    // Adding can move the lines in memory, so l must not be used after this.
    add_line(s, any_line());
  } else if (slip == 1 && s.lines.size() > 1 && l.what->rows == 1) {
    step("go IN" + at + "\npress Ctrl+Delete");
    s.lines.erase(s.lines.begin() + static_cast<int>(n));
  } else if (slip == 2 && !l.off && l.what->rows == 1) {
    // The new item also fills one row, so the lines below keep their places.
    l.what = &any_goods(goods_on_one_row);
    enter("IN" + at, l.what->code, any_goods(single_goods).code);
  } else if (slip == 3) {
    l.off = 20;
    enter("DP" + at, "20", "15");
  } else {
    l.quantity = 1 + roll(5);
    enter("QS" + at, std::to_string(l.quantity), "11");
  }
}

// On the screen of invoices, where nobody sees what the till takes off
void shop_day::correct_in_office(sale& s) {
  step("close\nopen NV");
  recall(s.number);
  const std::size_t n = roll(s.lines.size());
  line& l = s.lines[n];
  // Where something was taken off or agreed, nothing is changed or filed, and the sale keeps its
  // figures.
  if (l.what == &certificate || l.agreed || l.off || s.off) {
    step("press F6");
  } else {
    const amount before = add_up(s).total();
    if (roll(2)) {
      l.quantity = 1 + roll(5);
      enter("QO:" + std::to_string(row_of(s, n)), std::to_string(l.quantity), "11");
    } else {
      add_line(s, {.what = &any_goods(single_goods), .quantity = 1 + roll(4)}, "QO");
    }
    const amount more = add_up(s).total() - before;
    expect("GT", add_up(s).total());
    // Here the debt takes the whole difference, while pay_more stops at 0. With 20.00 owed and
    // 30.00 less, the customer ends at -10.00 and no row changes.
    if (s.is_charged)
      s.owed += more;  // below 0, it is a credit
    else
      pay_more(s, more);
    file();
  }
  step("close\nopen POS");
}

// What was paid at once has cost that, whoever has bought it.
void shop_day::name_right_customer(sale& s) {
  const customer& right = buyers[roll(std::size(buyers))];
  // The change is tried only between customers without a percentage of their own, and a debt can
  // move only to someone with an account.
  const bool is_known = &right != s.who && !right.off && !s.who->off && (!s.owed || right.has_account);
  if (!is_known) return;
  recall(s.number);
  const amount before = add_up(s).total();
  // The old worth must be fixed before s.who changes, because worth reads the level from there.
  // After that only tax can differ: 20.00 of taxed goods moved from MILLER to BAKER cost 1.40
  // more. A sale with a debt takes the new customer's prices instead.
  if (!s.owed)
    for (line& l : s.lines) l.agreed = worth(l, s);
  s.who = &right;
  name(right);
  expect("GT", add_up(s).total());
  pay_more(s, add_up(s).total() - before);
  file();
}

void shop_day::correct(sale& s) {
  if (happens(4)) return correct_in_office(s);
  recall(s.number);
  const amount before = add_up(s).total();
  // Checked before anything is changed, this shows that the sale comes back as it was filed.
  expect("GT", before);
  correct_line(s);
  expect("GT", add_up(s).total());
  pay_more(s, add_up(s).total() - before);
  file();
}

// Money and debts are positive, sales and tax negative, so each booking adds up to 0. A SHOVEL for
// CASH gives 26.75 in the drawer, -1.75 on 2100 and -25.00 on 4040. Call it once for each sale,
// after its last correction.
void shop_day::book(const sale& s) {
  amount paid = 0;
  for (const row& r : s.rows) {
    add(due, r.is_card ? cards : drawer, r.paid);
    paid += r.paid;
  }
  // Until the goods are fetched there is no sale, no tax and nothing out of stock, only the
  // deposit.
  if (!s.is_fetched) return add(due, "2300", -paid);
  add(due, "1100", s.owed);
  add(on_accounts, s.who->code, s.owed);
  add(due, "2100", -add_up(s).tax);
  for (const line& l : s.lines) {
    add(due, l.what->sales, -worth(l, s));
    for (const auto& [part, each] : l.what->parts) add(taken, part, -l.quantity * each * quantity_one);
  }
}

// Orders ----------------------------------------------------------------------------------------------------

// Quoted, ordered, and shipped in parts
void shop_day::order(int number) {
  sale ordered{.number = std::to_string(number), .who = &buyers[roll(with_account)]};
  const auto add_any = [&] {
    // Only goods on one row are ordered, because the code below takes line n to stand in row n +
    // 1.
    line l{&any_goods(goods_on_one_row), 1 + roll(9)};
    // The customer's percentage is already in this price, and worth takes nothing more off it: a
    // RAKE for OAKS stays at 18.00.
    l.price = l.what->price[ordered.who->level] * (100 - ordered.who->off) / 100;
    if (happens(4)) l.price -= 1'00 + 5 * roll(20);
    add_line(ordered, l, "QO");
  };
  const auto file_and_leave = [&] {
    expect("GT", add_up(ordered).total());
    file();
    step("close");
  };
  const bool is_quoted = roll(3);
  step(is_quoted ? "open QUOTE\ngo QN\nenter Q" + ordered.number : "open KO\ngo KO\nenter " + ordered.number);
  name(*ordered.who);
  for (int n = 1 + roll(4); n; --n) add_any();
  if (is_quoted) {
    customer as_quoted = *ordered.who;
    // A quotation is reckoned with the company's rate at most: BAKER is quoted 6 instead of 7,
    // MILLER still 0.
    as_quoted.tax = std::min(as_quoted.tax, companys_tax);
    const customer* const who = std::exchange(ordered.who, &as_quoted);
    file_and_leave();
    // The true customer must be back before this block ends, since as_quoted lives only here and
    // the order is taxed at the full rate.
    ordered.who = who;
    step("open KO\ngo KO\nenter " + ordered.number + "\ngo QT\nenter Q" + ordered.number);
  }
  if (happens(3)) add_any();
  file_and_leave();

  // From here on, ordered holds all that was asked for and open what hasn't been shipped. Their
  // lines must stay in step, as they are matched by index.
  sale open = ordered;
  const auto correct_order = [&] {
    step("open KO\ngo KO\nenter " + ordered.number + "\nexpect @ = Select:");
    const std::size_t n = roll(ordered.lines.size());
    int &quantity = ordered.lines[n].quantity, &left = open.lines[n].quantity;
    const int shipped = quantity - left;
    // What was shipped can't be taken back, and a line with nothing shipped keeps at least 1. With
    // 7 ordered and 4 open, 3 are shipped; if 2 are to stay open, the order becomes 5.
    left = std::max(roll(6), shipped ? 0 : 1);
    quantity = shipped + left;
    enter("QO:" + std::to_string(n + 1), std::to_string(quantity), "15");
    file_and_leave();
  };
  const auto any_open = [&] {
    return std::ranges::any_of(open.lines, [](const line& l) { return l.quantity; });
  };
  constexpr int last_part = 4;
  for (int part = 0; part <= last_part && any_open(); ++part) {
    if (happens(4)) correct_order();
    if (!any_open()) break;
    const std::string invoice = ordered.number + std::to_string(part);
    // The bill starts with all that is open, as the screen should after the order's number. Only
    // quantities that are held back get typed.
    sale bill = open;
    std::vector<int> rows(bill.lines.size());
    step("open NV\ngo NV\nenter " + invoice + "\ngo KO\nenter " + ordered.number);
    int row = 0;
    for (std::size_t n = 0; n < rows.size(); ++n) {
      int& shipped = bill.lines[n].quantity;
      // Lines with nothing open get no row on the invoice: with 3, 0 and 2 open, the rows are 1, 0
      // and 2.
      if (shipped) rows[n] = ++row;
      // The last part ships all that is open, and a single piece can't be split.
      if (part == last_part || shipped < 2 || roll(3)) continue;
      shipped = 1 + roll(shipped - 1);
      enter("QS:" + std::to_string(row), std::to_string(shipped), "0");
    }
    expect("GT", add_up(bill).total());
    file();
    // A row means that something is open, so the roll below never gets 0 sides. The open
    // quantities aren't reduced yet, so the correction may reach all that was open before this
    // bill.
    if (const std::size_t n = roll(rows.size()); rows[n] && happens(3)) {
      recall(invoice);
      bill.lines[n].quantity = 1 + roll(open.lines[n].quantity);
      enter("QS:" + std::to_string(rows[n]), std::to_string(bill.lines[n].quantity), "1");
      expect("GT", add_up(bill).total());
      file();
    }
    const bool is_undone = happens(5);
    if (is_undone) {
      recall(invoice);
      step(std::string("press F8\nmessage Void\nanswer ") + (roll(2) ? "V" : "D") + "\nexpect NM empty");
    }
    step("close");
    // A voided bill is neither booked nor taken off the open quantities, so its goods come up
    // again on the next bill, which has a number of its own.
    if (is_undone) continue;
    bill.owed = add_up(bill).total();
    book(bill);
    for (std::size_t n = 0; n < rows.size(); ++n) open.lines[n].quantity -= bill.lines[n].quantity;
  }
}

// Days ------------------------------------------------------------------------------------------------------

template <class Day>
void shop_day::go_on(Day play_day) {
  std::string certificates = "open INVENTORYAUX\n";
  for (int n = 0; n < 10; ++n)
    certificates += "enter G" + std::to_string(n) + " | Certificate | L\ngo ITEM\nenter GIFT\npress F10\n";
  // The company is closed whenever its file is played on or copied, and opened only to read the
  // results.
  company.close();
  ASSERT_EQ(company.play(certificates), "");
  const std::filesystem::path as_before = company.folder / "before.dat";
  std::filesystem::copy_file(company.file, as_before);
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 0));
  // One day is played even if TEST_SECONDS is 0. Books and reckoning start afresh each time, but
  // the dice run on, so every round is a different day.
  do {
    std::filesystem::copy_file(as_before, company.file, std::filesystem::copy_options::overwrite_existing);
    due = on_accounts = taken = counted = {};
    std::ranges::fill(left_on_certificate, 0);
    keys =
        "pass credit limit | Y\npass may not charge\npass move it to | N\npass Document is paid | Y\n"
        "pass drawer pays that out | Y\npass backordered\n";
    play_day();
    const std::string said = company.play(keys);
    company.open();
    figures posted = accounts();
    // Accounts that begin with 5 or 12 are left out, because book reckons nothing for them.
    std::erase_if(posted, [](const auto& f) { return f.first[0] == '5' || f.first.starts_with("12"); });
    EXPECT_EQ(said, "");
    // If the script stopped early, the figures would differ for that reason alone, so only the
    // message is reported.
    if (said.empty()) {
      EXPECT_EQ(posted, due);
      EXPECT_EQ(customers(), on_accounts);
      EXPECT_EQ(stock(), taken);
      EXPECT_EQ(money_of_today(), counted);
    }
    company.close();
    if (!HasFailure()) continue;
    const std::string kept = std::filesystem::temp_directory_path() / "failed_day.script";
    // The sign-on and the certificates are written first, so that the file can be played from the
    // start without this test.
    std::ofstream(kept) << "sign on ANNA secret\n" << certificates << "close\n" << keys;
    FAIL() << "See " << kept;
  } while (std::chrono::steady_clock::now() < end);
}

TEST_F(shop_day, ends_with_the_drawer_as_the_cashier_has_reckoned) {
  go_on([this] {
    std::vector<sale> sales;
    step("open POS");
    for (int number = 1001; number < 1016; ++number) {
      const int kind = roll(12);
      sale s = kind < 9 ? sell(number) : kind < 11 ? lay_away(number) : take_back(number);
      if (kind < 9 && happens(3)) correct(s);
      // The cash is counted after corrections of the same day and before those of the next, which
      // must leave the first day's money as it was.
      for (const row& r : s.rows) add(counted, r.is_card ? cards : drawer, r.paid);
      // Ordinary sales wait for the second day's corrections before they are booked. The others
      // are final and are booked at once.
      if (kind < 9)
        sales.push_back(s);
      else
        book(s);
    }
    step("close\ntoday TODAY+1\nopen POS");
    for (sale& s : sales) {
      if (happens(3)) correct(s);
      if (happens(6)) name_right_customer(s);
      book(s);
    }
  });
}

TEST_F(shop_day, bills_what_was_quoted_and_ordered) {
  go_on([this] {
    // Each order opens and closes its own screens. Bills go to accounts and nothing is paid, so
    // the money counted must stay empty.
    for (int number = 3001; number < 3007; ++number) order(number);
  });
}

}

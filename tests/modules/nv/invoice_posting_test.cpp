// What an invoice does to other records: orders, memos, templates, stock, departments.
#include "tables/job.h"
#include "tables/memorize.h"
#include "tables/timeticket.h"
#include "tables/tj.h"
#include "tests/fixtures/invoices.h"

// The oldest entry comes first.
static void put_in_stock(const invoices& books, const char* item, const get::stock& entries) {
  // Replaces the whole list of the item's stock entries and posts nothing to the ledger. Costs
  // have four decimals here, so 20'0000 is 20.00, while amounts in the ledger have two. Quantities
  // are multiples of quantity_one.
  record_ptr r = lock_of(books.db, T_ITEM, books.address_of(T_ITEM, item));
  get::put_stock(r.get(), entries);
  rcwrtd(books.db, r);
}

// Follows one order through delivery in part, delivery in full, and the voiding and deleting of
// its invoices. What is open, the flags and the item's link to the order have to agree after each
// step.
TEST_F(invoice, delivers_an_order_and_opens_it_again) {
  // The byte FF parts the quantities of the two lines. The literal is split behind it because a
  // hex escape takes as many hex digits as follow, and the 4 would become part of it.
  const mlDMA order = add_order(
      "3\xFF"
      "4");
  ASSERT_EQ(
      company.play("open NV\ngo KO\nenter 500\ngo QS:2\nenter 1\npress F10\n" + told("backordered items")),
      "");
  // The first line went out whole, 3 - 3 = 0. Of the second one piece was shipped, 4 - 1 = 3.
  EXPECT_EQ(order_text(ko::text::open),
            "0\xFF"
            "3");
  EXPECT_EQ(order_flags(), ko::flags::backordered);

  ASSERT_EQ(company.play("open NV\ngo KO\nenter 500\ngo QO:1\nenter 5\n" + filed), "");  // more than is open
  EXPECT_EQ(order_flags(), ko::flags::completed);
  EXPECT_EQ(rakes_order(), 0u);

  // The last invoice again takes 5 where 3 are open. Voiding it has to bring the line back to 3:
  // adding the 5 to an open quantity of 0 would leave more open than was ordered.
  ASSERT_EQ(company.play("open NV\n" + recall("1002") + undone("V") + recall("1001") + undone("D") +
                         "go KO\nenter 500\ngo QO:1\nenter 5\n" + filed + recall("1003") + undone("V") +
                         "expect @ = Add:"),
            "");
  EXPECT_EQ(order_text(ko::text::open),
            "3\xFF"
            "4");
  EXPECT_EQ(order_flags(), 0);
  EXPECT_EQ(rakes_order(), order);
  EXPECT_EQ(fixed_int(read(T_ITEM, "RAKE").get(), inventory::fixed::order_counter_2), 0);
}

// One rake of four has come. The copy is for somebody else.
TEST_F(invoice, is_copied_without_its_order_unless_that_stands) {
  // The pass line stands ahead of the key that may raise the question, whereas told() follows the
  // key. The same steps serve both runs below.
  const std::string copied = "pass backordered items\npress Alt+F10\n" + told("Copy this", "Y");
  add_order(
      "3\xFF"
      "4");
  // The copy asks for 1 on the second line, which is what the original shipped, not the 4 of the
  // order. It is filed for LAKESIDE, and the open quantities still show the first invoice alone.
  ASSERT_EQ(company.play("open NV\ngo KO\nenter 500\ngo QS:2\nenter 1\n" + copied +
                         "expect KO empty\nexpect QO:2 = 1\ngo NM\nenter LAKESIDE\n" + filed),
            "");
  EXPECT_EQ(order_text(ko::text::open),
            "0\xFF"
            "3");

  // Made a standing order on the record itself, the same order 500 now stays on the copy.
  record_ptr order = lock_of(db, T_ORDER, address_of(T_ORDER, "500"));
  occ_put_text(order.get(), ko::text::standing, 0, "M");
  rcwrtd(db, order);
  ASSERT_EQ(company.play("open NV\ngo KO\nenter 500\n" + copied + "expect KO = 500\n" + filed), "");
}

// A standing order counts invoices instead of quantities. It begins with two left, and what is
// open on its lines stays 3 and 4 throughout.
TEST_F(invoice, counts_once_against_a_standing_order) {
  add_order(
      "3\xFF"
      "4",
      0, "2", "M");
  // F11 files the invoice and leaves it on the screen, so it is filed twice here. That must take
  // one off the two that are left, not two.
  ASSERT_EQ(company.play("open NV\ngo KO\nenter 500\npress F11\ngo BQ\nenter X\n" + filed), "");
  EXPECT_EQ(order_text(ko::text::invoices_left), "1");
  ASSERT_EQ(company.play("open NV\ngo KO\nenter 500\n" + filed), "");
  EXPECT_EQ(order_text(ko::text::open),
            "3\xFF"
            "4");
  // The second invoice uses up the last one, and that completes the order although its lines are
  // as open as before.
  EXPECT_EQ(order_flags(), ko::flags::completed);
  // Voiding gives one back and reopens the order; unvoiding below takes it again, from 1 to 0, and
  // completes it once more.
  ASSERT_EQ(company.play("open NV\n" + recall("1001") + undone("V")), "");
  EXPECT_EQ(order_text(ko::text::invoices_left), "1");
  EXPECT_EQ(order_flags(), 0);
  ASSERT_EQ(company.play("open NV\n" + recall("1001") + undone("U")), "");
  EXPECT_EQ(order_text(ko::text::invoices_left), "0");
  EXPECT_EQ(order_flags(), ko::flags::completed);
}

// Filing has to add the completed flag beside the quoted one and link the invoice to the
// quotation. Deleting the invoice has to undo both, or the quotation would point to a record that
// is gone.
TEST_F(invoice, completes_the_quotation_that_it_was_made_from) {
  add_order(
      "3\xFF"
      "4",
      ko::flags::quoted);
  ASSERT_EQ(company.play("open NV\ngo KO\nenter 500\n" + filed), "");
  EXPECT_EQ(order_flags(), ko::flags::quoted | ko::flags::completed);
  EXPECT_EQ(occ_value(read(T_ORDER, "500").get(), ko::value::quotation, 1), address_of(T_INVOICE, "1001"));
  ASSERT_EQ(company.play("open NV\n" + recall("1001") + undone("D")), "");
  EXPECT_EQ(occ_count_values(read(T_ORDER, "500").get(), ko::value::quotation), 0);
  EXPECT_EQ(order_flags(), ko::flags::quoted) << "whoever looks for open ones finds it again";
}

TEST_F(invoice, keeps_its_credit_memo_which_only_its_own_screen_opens) {
  // Each screen turns away the other's documents. At the end the invoice is filed again with its
  // memo against it, and that must not lose the credit.
  ASSERT_EQ(
      company.play(shovels + filed +
                   "open ARMEMO\nenter BAKER | | 1 | SHOVEL\nexpect TR = NET 30,CRMEMO\n"
                   "click Details\ngo TO\nenter 1001\n" +
                   filed + "go NV\nenter 1001\n" + told("Can't select an invoice") +
                   "press F9\nexpect screen NV\ngo NV\nenter 1002\n" +
                   told("Can't select a debit/credit memo") + recall("1001") + "go BQ\nenter X\n" + filed),
      "");
  // One shovel of 25.00 with 1.75 tax makes 26.75. Two were sold and one came back, so the stock
  // is down by one.
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 26'75);
  EXPECT_EQ(stock(), (figures{{"SHOVEL", -1'0000}}));
  // No document number is typed here, only figures from the memo's first line, and yet it is the
  // stored memo that gets changed: the paid amount goes from 26.75 to 53.50. A second memo for two
  // shovels would have made it 80.25.
  ASSERT_EQ(company.play(
                "open ARMEMO\ngo QS:1\ntype 1\npress F4\ngo AM:1\ntype 25.00\npress F4 F3\nexpect QS:1 = 1\n"
                "expect GT = 26.75\ngo QO:1\nenter 2\n" +
                filed),
            "");
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 53'50);
  // Sale and credit now cancel out. An account whose changes add up to zero drops out of the
  // figures, so the result compares equal to an empty one.
  EXPECT_EQ(accounts(), figures{});
  // Voiding the memo has to reverse all three sides: the invoice is unpaid, the customer owes
  // 53.50 again and both shovels are gone from the stock.
  ASSERT_EQ(company.play("open ARMEMO\npress F2 F8\n" + told("Document is paid", "Y") +
                         told("or delete", "V") + "expect @ = Add:"),
            "");
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 0);
  EXPECT_EQ(customers(), (figures{{"BAKER", 53'50}}));
  EXPECT_EQ(stock(), (figures{{"SHOVEL", -2'0000}}));
}

TEST_F(invoice, for_a_layaway_is_posted_when_the_goods_are_fetched) {
  ASSERT_EQ(company.play(shovels + "go TR\nenter LAYAWAY\ngo CA\nenter 10.00\n" + filed), "");
  // While the goods are laid away only the deposit is in the books: 10.00 in the till against what
  // is owed to the customer. Neither sale nor cost nor stock has moved.
  EXPECT_EQ(accounts(), (figures{{"1010", 10'00}, {"2300", -10'00}}));
  EXPECT_EQ(stock(), figures{});
  ASSERT_EQ(company.play("open NV\npress F2\ngo TR\nenter CASH\n" + filed), "");
  // The sale is posted now. The till ends at the full 53.50, not 63.50, and the deposit account is
  // back to zero and so isn't listed. Two shovels cost 30.00.
  EXPECT_EQ(accounts(),
            (figures{{"1010", 53'50}, {"2100", -3'50}, {"4040", -50'00}, {"5040", 30'00}, {"1230", -30'00}}));
  // The goods that were laid away mustn't go on being counted as promised once they are fetched.
  EXPECT_EQ(fixed_int(read(T_ITEM, "SHOVEL").get(), inventory::fixed::order_counter_2), 0);
  EXPECT_EQ(invoice_figure("1001", nv::fixed::flags), nv::flags::refiled | nv::flags::paid_up);
}

TEST_F(invoice, keeps_its_costs_and_its_memos_in_the_profit_center_where_it_is) {
  const std::string memo = "open ARMEMO\nenter BAKER | | 1 | RAKE\nclick Details\ngo TO\nenter 1001\n";
  // The sales account is typed twice, so the costs must follow from .10 to .20. The first memo is
  // filed before the invoice gets its receivable account 1100.10, the second is entered after it
  // and has to take that over.
  ASSERT_EQ(
      company.play("open NV\nenter BAKER | | 2 | RAKE\ngo AC:1\nenter 4040.10\ngo AC:1\nenter 4060.20\n" +
                   filed + memo + filed + "open NV\n" + recall("1001") + "go TN\nenter 1100.10\n" + filed +
                   memo + "expect TN = 1100.10"),
      "");
  // The document holds the number of a posting, not the posting itself. That number picks the line
  // in the journal record, and the value next to the account there names the profit center.
  const auto centre_of = [this](const char* number, int text) {
    const record_ptr document = read(T_INVOICE, number);
    const auto line = static_cast<int>(number_in(document.get(), text));
    return name_of(T_GL, occ_value(journal_of(document.get()).get(), tj::value::account + 1, line));
  };
  EXPECT_EQ(centre_of("1001", nv::text::cost_posting), ".20");
  EXPECT_EQ(centre_of("1001", nv::text::stock_posting), ".20");
  // Nobody opened the memo again: filing the invoice has moved its receivable to .10, while its
  // sales stay in .20.
  EXPECT_EQ(centre_of("1002", nv::text::account_posting), ".10");
  EXPECT_EQ(centre_of("1002", nv::text::sales_posting), ".20");
}

// What the invoice has posted to an account.
static figures by_centre(const invoices& firm, const char* invoice, const std::string& account) {
  // Adds up the postings to one account by department. An account may have several postings in the
  // journal, one for each department, and those to other accounts are passed over.
  figures parts;
  const record_ptr journal = journal_of(firm.read(T_INVOICE, invoice).get());
  // Occurrences are numbered from 1, so the loop counts down and ends at 0.
  for (int n = occ_count(journal.get(), tj::text::amount); n; --n)
    if (firm.name_of(T_GL, occ_value(journal.get(), tj::value::account, n)) == account)
      add(parts, firm.name_of(T_GL, occ_value(journal.get(), tj::value::centre_1, n)),
          number_in(journal.get(), tj::text::amount, n));
  return parts;
}

TEST_F(invoice, is_spread_over_departments_without_changing_a_balance) {
  put_setting(db, "MODULES", "4294967295,0");  // with area::first_centre_postings
  // Three lines go to three departments: two shovels at 50.00, a rake at 20.00 and clover at 3.50
  // without tax. With 4.90 tax on 70.00 that is 78.40, of which 7.84 is paid at once.
  ASSERT_EQ(company.play(shovels + "enter 1 | RAKE | 1 | CLOVER\ngo AC:1\nenter 4040.10\ngo AC:2\n" +
                         "enter 4040.20\ngo AC:3\nenter 4010.30\ngo TX:3\nenter N\ngo BQ\ngo CA\n" +
                         "enter 7.84\n" + filed),
            "");
  // These are the totals that the ledger would show without departments. The split may only divide
  // them.
  EXPECT_EQ(accounts(), (figures{{"1010", 7'84},
                                 {"1100", 70'56},
                                 {"2100", -4'90},
                                 {"4010", -3'50},
                                 {"4040", -70'00},
                                 {"5010", 2'00},
                                 {"5040", 42'00},
                                 {"1200", -2'00},
                                 {"1230", -42'00}}));
  const record_ptr journal =
      read_of(db, T_TJ, occ_value(read(T_INVOICE, "1001").get(), nv::value::journal, 1));
  figures store, sums;
  // Two sums in one pass: for each department over all accounts, and for department .10 by
  // account.
  for (int n = occ_count(journal.get(), tj::text::amount); n; --n) {
    const std::string centre = name_of(T_GL, occ_value(journal.get(), tj::value::centre_1, n));
    const amount posted = number_in(journal.get(), tj::text::amount, n);
    add(sums, centre, posted);
    if (centre == ".10") add(store, name_of(T_GL, occ_value(journal.get(), tj::value::account, n)), posted);
  }
  // Each department has to balance by itself. For .10 that is 5.35 + 48.15 + 30.00 against 3.50 +
  // 50.00 + 30.00.
  EXPECT_EQ(sums, figures{});
  // Its goods are taxed, the clover isn't. A tenth was paid in cash.
  EXPECT_EQ(store, (figures{{"1010", 5'35},
                            {"1100", 48'15},
                            {"2100", -3'50},
                            {"4040", -50'00},
                            {"5040", 30'00},
                            {"1230", -30'00}}));
}

// 100 rakes had cost 12.00, and 25 are from a bill that was mistyped.
TEST_F(invoice, of_a_department_costs_what_its_goods_do_after_their_bill_was_put_right) {
  put_setting(db, "MODULES", "4294967295,0");  // with area::first_centre_postings
  // The sale takes all 125, so the goods of the mistyped bill are already sold when its price goes
  // from 260.00 to 26.00. Filing the bill again has to correct the cost of the invoice.
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD\ngo QO:1\nenter 25 | RAKE\ngo UP:1\nenter 260.00\n" +
                         filed + "open NV\nenter CASH | | 125 | RAKE\ngo AC:1\nenter 4040.10\n" + filed +
                         "open VB\npress F2\ngo UP:1\nenter 26.00\n" + filed),
            "");
  // 100 x 12.00 + 25 x 26.00 = 1,850.00. With the mistyped price it was 7,700.00. The difference
  // must go to .10 as well, or a remainder would stand without a department.
  EXPECT_EQ(by_centre(*this, "1001", "5040"), (figures{{".10", 1'850'00}}));
  EXPECT_EQ(by_centre(*this, "1001", "1230"), (figures{{".10", -1'850'00}}));
}

// The memo is filed once and not touched afterwards. Whatever changes in its postings comes from
// filing the invoice that it credits.
TEST_F(invoice, that_one_department_owes_for_a_while_leaves_its_memo_shared) {
  put_setting(db, "MODULES", "4294967295,0");  // with area::first_centre_postings
  const std::string lines =
      "enter BAKER | | 2 | SHOVEL | 1 | RAKE\ngo AC:1\nenter 4040.10\ngo AC:2\nenter 4040.20\n";
  const auto receivable = [this](const char* number) { return by_centre(*this, number, "1100"); };
  ASSERT_EQ(company.play("open NV\n" + lines + filed + "open ARMEMO\n" + lines +
                         "click Details\ngo TO\nenter 1001\n" + filed),
            "");
  // With tax, the shovels are 53.50 and the rake 21.40, which is 74.90 together.
  const figures shared{{".10", -53'50}, {".20", -21'40}};
  EXPECT_EQ(receivable("1002"), shared);
  ASSERT_EQ(company.play("open NV\n" + recall("1001") + "go TN\nenter 1100.10\n" + filed), "");
  EXPECT_EQ(receivable("1002"), (figures{{".10", -74'90}}));
  // Without a department on the receivable, the shares must be worked out from the lines again.
  // Keeping the 74.90 in .10 from the step before would be the mistake.
  ASSERT_EQ(company.play("open NV\n" + recall("1001") + "go TN\nenter 1100\n" + filed), "");
  EXPECT_EQ(receivable("1002"), shared);
}

TEST_F(invoice, that_gets_its_department_late_takes_the_tax_of_its_memo_along) {
  put_setting(db, "MODULES", "4294967295,0");  // with area::first_centre_postings
  const std::string hose = "enter BAKER | | 1 | HOSE\ngo AC:1\nenter 4020.20\n";
  // The department is entered on the invoice when the memo already stands, so filing the invoice
  // has to rewrite the memo's postings too. The hose is 40.00 with 2.80 tax.
  ASSERT_EQ(company.play("open NV\n" + hose + filed + "open ARMEMO\n" + hose +
                         "click Details\ngo TO\nenter 1001\n" + filed + "open NV\n" + recall("1001") +
                         "click Details\ngo GP\nenter .10\n" + filed),
            "");
  EXPECT_EQ(by_centre(*this, "1002", "2100"), (figures{{".10", 2'80}}));
  EXPECT_EQ(by_centre(*this, "1002", "1100"), (figures{{".10", -42'80}}));
}

// What its memo brings back, with the tax and the debt, leaves the department that has sold it.
TEST_F(invoice, that_other_departments_have_sold_takes_the_shares_of_its_memo_along) {
  put_setting(db, "MODULES", "4294967295,0");  // with area::first_centre_postings
  // Types the departments of both sales lines. An empty string leaves the plain account 4040,
  // which is a line without a department.
  const auto sold_by = [](const std::string& first, const std::string& second) {
    return "go AC:1\nenter 4040" + first + "\ngo AC:2\nenter 4040" + second + "\n";
  };
  // The memo's text stops in the middle of a step, so the invoice number has to be appended. Its
  // lines name no departments: those come from the invoice.
  const std::string goods = "enter BAKER | | 2 | SHOVEL | 1 | RAKE\n",
                    memo = "open ARMEMO\n" + goods + "click Details\ngo TO\nenter ";
  // Covers the debt, the tax, the sales, the cost and the stock, so that a share left behind in
  // one of them shows.
  const auto shares = [this](const char* number) {
    std::map<std::string, figures> all;
    for (const char* account : {"1100", "2100", "4040", "5040", "1230"})
      all[account] = by_centre(*this, number, account);
    return all;
  };
  ASSERT_EQ(company.play("open NV\n" + goods + sold_by(".10", ".20") + filed + memo + "1001\n" + filed), "");
  // The memo as it looks when the invoice had its departments from the start. Each detour below
  // has to end in this state.
  const auto right_at_once = shares("1002");
  EXPECT_EQ(right_at_once.at("1100"), (figures{{".10", -53'50}, {".20", -21'40}}));
  // The pairs put both lines into one department, leave one or both without any, and swap them.
  // The first is written out as a pair because the element type is deduced from it; bare braces
  // have none to offer.
  for (const auto& [first, second] : {std::pair(".10", ".10"), {"", ".20"}, {"", ""}, {".20", ".10"}}) {
    SCOPED_TRACE(std::string(first) + " " + second);
    ASSERT_EQ(company.play("open NV\npress F9\nopen NV\n" + recall("1001") + sold_by(first, second) + filed),
              "");
    // Without this the comparison below would also succeed if the memo didn't follow the invoice
    // at all.
    EXPECT_NE(shares("1002"), right_at_once);
    ASSERT_EQ(company.play("open NV\n" + recall("1001") + sold_by(".10", ".20") + filed), "");
    EXPECT_EQ(shares("1002"), right_at_once);
  }
}

// Filing the same invoice twice counts one use of its template. Voiding takes that use back and
// unvoiding counts it again.
TEST_F(invoice, made_from_a_template_counts_once_while_it_stands) {
  add_order("3");
  // Reads the record in the table, since the screen stops listing the template once it is used up
  // or forgotten.
  const auto uses = [&] {
    return fixed_int(read_of(db, T_MEMORIZE, all(T_MEMORIZE).at(0)).get(), memorize::fixed::times_used);
  };
  // The template is saved from an invoice with an order on it, but what is made from it has the
  // quantity 3 and no order.
  ASSERT_EQ(company.play("open NV\ngo KO\nenter 500\npress Ctrl+F10\nexpect screen MEMDOCSAVE\nenter "
                         "Monthly\ntype 1\npress F10\nexpect screen NV\n"
                         "open MEMORIZED\npress F10\nexpect screen NV\nexpect QO:1 = 3\nexpect KO "
                         "empty\npress F11\ngo BQ\nenter X\n" +
                         filed + "press F9\nexpect screen MEMORIZED\nexpect NA:1 empty"),
            "");
  EXPECT_EQ(uses(), 1);
  // Voiding brings the template back into the list with 0 uses. It is then forgotten, and
  // unvoiding still has to find its record and count the use.
  ASSERT_EQ(company.play("open NV\npress F2\n" + undone("V") +
                         "open MEMORIZED\nexpect US:1 = 0\npress F8\nmessage Forget Monthly\nanswer Y\n"
                         "expect NA:1 empty\npress F9\nexpect screen NV\npress F2\n" +
                         undone("U") + "expect @ = Add:"),
            "");
  EXPECT_EQ(uses(), 1);
}

TEST_F(invoice, filed_again_keeps_the_very_goods_that_it_had_and_where_their_cost_went) {
  ASSERT_EQ(company.play("open NV\nenter BAKER | | 10 | HOSE\nclick Costs\ngo HC\nenter 5050\n"
                         "press F11\ngo BQ\nenter X\n" +
                         filed),
            "");  // all at 22.00
  // 10 x 22.00. The account typed on the costs page has outlived the second filing, which wasn't
  // told about it again.
  EXPECT_EQ(accounts()["5050"], 220'00);
  ASSERT_EQ(company.play("open NV\nenter CASH | | 40 | HOSE\n" + filed), "");
  // The next forty start behind the ten that the first invoice kept.
  EXPECT_EQ(accounts()["1230"], -(10 * 22'00 + 40 * 24'00));
}

TEST_F(invoice, filed_again_books_costs_where_they_belong_when_a_mistyped_account_is_emptied) {
  // An emptied cost account falls back to the 5040 of the item, on the screen already and not just
  // when it is filed.
  ASSERT_EQ(company.play("open NV\nenter BAKER | | 10 | HOSE\nclick Costs\ngo HC\nenter 5050\npress F11\n"
                         "go HC\npress Ctrl+A Delete Enter\nexpect HC = 5040\n" +
                         filed),
            "");
  EXPECT_EQ(accounts()["5040"], 220'00);
}

// Ten cost 22.00, all others 24.00.
TEST_F(invoice, books_what_further_goods_cost_when_it_is_changed_or_unvoided) {
  ASSERT_EQ(company.play("open NV\nenter BAKER | | 5 | HOSE\npress F11\ngo QO:1\nenter 20\n" + filed), "");
  // The five that were on the invoice stay at 22.00. Of the fifteen more, five are the last at
  // 22.00 and ten come at 24.00.
  EXPECT_EQ(accounts()["1230"], -(10 * 22'00 + 10 * 24'00));
  // While the invoice is void, the sale of forty takes the ten at 22.00. Unvoided, it can't have
  // its former goods back and must be costed from what is left.
  ASSERT_EQ(company.play("open NV\npress F2\n" + undone("V") + "enter CASH | | 40 | HOSE\n" + filed +
                         recall("1001") + undone("U") + "expect @ = Add:"),
            "");
  EXPECT_EQ(accounts()["1230"], -(10 * 22'00 + 50 * 24'00)) << "all there were, and ten that are short";
}

// The goods that it keeps are the ten, not the two that have cost 24.00.
TEST_F(invoice, for_fewer_goods_costs_what_those_have_cost_that_it_keeps) {
  ASSERT_EQ(company.play("open NV\nenter BAKER | | 12 | HOSE\npress F11\ngo QO:1\nenter 7\n" + filed), "");
  // 154.00. Twelve had cost 10 x 22.00 + 2 x 24.00, and the five that go back include both of the
  // dearer ones.
  EXPECT_EQ(accounts()["1230"], -7 * 22'00);
}

// The second line keeps no later goods than it would have got behind four.
TEST_F(invoice, corrected_on_one_line_costs_as_if_typed_right_at_once) {
  put_in_stock(*this, "RAKE", {{20'0000, 10 * quantity_one}, {30'0000, 10 * quantity_one}});
  // As first filed, the first line takes the ten at 20.00 and the second gets three at 30.00. With
  // four on the first line, six at 20.00 are free again, and the second line has to move up to
  // them.
  ASSERT_EQ(company.play("open NV\nenter BAKER | | 10 | RAKE | 3 | RAKE\n" + filed + recall("1001") +
                         "go QO:1\nenter 4\n" + filed),
            "");
  // 7 x 20.00 = 140.00. Leaving the second line as it was would give 80.00 + 90.00 = 170.00.
  EXPECT_EQ(accounts()["1230"], -7 * 20'00);
}

// Two of the entries have cost the same: what was sold instead of another item comes from the oldest.
TEST_F(invoice, corrected_to_another_item_takes_the_oldest_of_it) {
  // The oldest and the newest entry have the same cost, so the cost alone doesn't tell from which
  // of them the goods were taken.
  put_in_stock(*this, "RAKE",
               {{4'0000, 2 * quantity_one}, {5'0000, 2 * quantity_one}, {4'0000, 2 * quantity_one}});
  // The second sale shows which entry the corrected invoice took. With the oldest gone, it gets
  // the two at 5.00, for 18.00 in all; had the newest gone instead, it would find the 4.00 ones
  // and the sum would be 16.00.
  ASSERT_EQ(company.play("open NV\nenter BAKER | | 2 | FEED\n" + filed + recall("1001") +
                         "go IN:1\nenter RAKE\n" + filed + "enter BAKER | | 2 | RAKE\n" + filed),
            "");
  EXPECT_EQ(accounts()["1230"], -2 * 4'00 - 2 * 5'00);
}

// The figure is positive because goods come in. Of the four on the memo the two at 4.00 remain, so
// 8.00 is left in the stock account.
TEST_F(invoice, taken_back_for_fewer_goods_brings_them_at_what_those_cost) {
  put_in_stock(*this, "RAKE", {{4'0000, 2 * quantity_one}, {5'0000, 2 * quantity_one}});
  ASSERT_EQ(company.play("open ARMEMO\nenter BAKER | | 4 | RAKE\n" + filed + "go NV\nenter 1001\n" +
                         "expect @ = Select:\ngo QO:1\nenter 2\n" + filed),
            "");
  EXPECT_EQ(accounts()["1230"], 2 * 4'00);
}

// Not those that a bill has brought since at the same cost.
TEST_F(invoice, taken_back_and_then_corrected_takes_its_own_goods_out_again) {
  put_in_stock(*this, "RAKE", {{4'0000, 2 * quantity_one}});
  // Files a bill for five rakes at the given price, under its own number so that two can stand
  // side by side.
  const auto bill = [](const char* number, const char* price) {
    return std::string("open VB\nenter IRONWOOD | ") + number + " | 5 | RAKE\ngo UP:1\nenter " + price +
           "\n" + filed;
  };
  // The second bill brings rakes at 4.00, the same cost as those that came back with the memo.
  // When the memo is changed to FEED, its two must leave from the old entry and not from that
  // bill.
  ASSERT_EQ(
      company.play("open ARMEMO\nenter BAKER | | 2 | RAKE\n" + filed + bill("1", "6.00") + bill("2", "4.00") +
                   "open ARMEMO\ngo NV\nenter 1001\nexpect @ = Select:\n" + "go IN:1\nenter FEED\n" + filed),
      "");
  // The memo and the bills have moved the account as well, so the sale is measured from here.
  const amount before = accounts()["1230"];
  ASSERT_EQ(company.play("open NV\nenter BAKER | | 4 | RAKE\n" + filed), "");
  // Two old ones at 4.00 and then two at 6.00 make 20.00. If the bill's goods had been taken out
  // instead, four at 4.00 would be in front and it would be 16.00.
  EXPECT_EQ(accounts()["1230"] - before, -2 * 4'00 - 2 * 6'00);
}

TEST_F(invoice, that_sells_what_is_short_keeps_its_cost_when_another_line_is_deleted) {
  put_in_stock(*this, "RAKE", {{90'0000, 1 * quantity_one}});
  // One rake is in stock at 90.00 and five are sold, so four are short and have no entry of their
  // own. They go at the 90.00 too. Deleting the first line moves the rakes up a line, and their
  // cost has to move with them.
  ASSERT_EQ(
      company.play("open NV\nenter BAKER | | 2 | RAKE\n" + filed + "enter BAKER | | 1 | FEED | 3 | RAKE\n" +
                   filed + recall("1002") + "go QO:1\npress Ctrl+Delete\n" + filed),
      "");
  EXPECT_EQ(accounts()["1230"], -5 * 90'00);
}

TEST_F(invoice, sells_another_lot_at_what_that_has_cost) {
  // Two of one lot are sold and the line is then changed to the other lot, so the first two must
  // go back and the new two come out of L102.
  ASSERT_EQ(company.play("open NV\nenter MILLER | | 2 | CORN.L101\n" + filed + recall("1001") +
                         "go IN:1\nenter CORN.L102\n" + filed),
            "");
  // Two at 190.00.
  EXPECT_EQ(accounts().at("5010"), 380'00);
  // The first entry is whole again, with nothing missing for the lot that was sold by mistake.
  EXPECT_EQ(get::stock_of(read(T_ITEM, "CORN").get())[0].quantity, 30 * quantity_one);
}

// What comes back comes in at the cost that was typed for it; what is sold leaves at its own.
TEST_F(invoice, with_typed_costs_leaves_the_stock_worth_what_it_was_when_it_is_voided) {
  const amount worth = worth_of_stock();
  // Returns and a sale on one invoice, each with a typed cost. A kit is among the returns, and it
  // doesn't lie in the stock itself, only its components do.
  ASSERT_EQ(company.play("open NV\nenter BAKER | | -2 | SHOVEL | 2 | RAKE | -1 | STARTER\nclick Costs\n"
                         "go UC:1\nenter 1.3579\ngo UC:2\nenter 1.20\ngo UC:3\nenter 5\n" +
                         filed),
            "");
  // Two shovels come in at the typed 1.3579, which is 2.7158 and counts as 2.71. Two rakes leave
  // at their own 12.00 despite the typed 1.20. The kit comes in at the 33.00 of its components,
  // not at the typed 5.00.
  EXPECT_EQ(worth_of_stock(), worth + 2'71 - 2 * 12'00 + 33'00);
  ASSERT_EQ(company.play("open NV\n" + recall("1001") + undone("V") + "expect @ = Add:"), "");
  EXPECT_EQ(worth_of_stock(), worth);
  // The shovels that came in at the typed cost had an entry of their own, which has to be gone.
  EXPECT_EQ(occ_count(read(T_ITEM, "SHOVEL").get(), inventory::text::stock), 1) << "all at 15.00";
}

// A shovel has cost 15.00, and the ledger loses that with it, whatever the clerk says that it has cost.
TEST_F(invoice, with_a_typed_cost_leaves_the_ledger_with_what_the_stock_is_worth) {
  const amount worth = worth_of_stock();
  const std::string costs = "click Costs\ngo UC:1\nenter ";
  // Runs the same history under each rule for costing. The void at the end of a round has to
  // restore stock and ledger, since the next round is measured from the same start.
  for (const std::uint32_t rule : {stock_rule::oldest_first, stock_rule::newest_first,
                                   stock_rule::standard_cost, stock_rule::average_cost}) {
    record_ptr shovel = lock_of(db, T_ITEM, address_of(T_ITEM, "SHOVEL"));
    // Overwrites the flags as a whole, so that the rule of the round before doesn't stay set
    // beside this one.
    put_fixed_int(shovel.get(), inventory::fixed::flags, rule);
    rcwrtd(db, shovel);
    const std::string again = "open NV\npress F2\nexpect @ = Select:\n";
    // The four steps work on one invoice, one after the other: filed with typed costs, fewer
    // shovels, another typed cost, and filed once more with only a remark changed.
    for (const std::string& steps : {"open NV\nenter BAKER | | 3 | SHOVEL | 1 | STARTER\n" + costs +
                                         "14.00\ngo UC:2\nenter 40\n" + filed,
                                     again + "go QO:1\nenter 2\n" + filed, again + costs + "16.50\n" + filed,
                                     again + "go BQ\nenter X" + std::to_string(rule) + "\n" + filed}) {
      ASSERT_EQ(company.play(steps), "");
      // Whatever the typed costs say, the stock account may move only by as much as the goods
      // themselves have lost.
      EXPECT_EQ(worth_of_stock() - worth, accounts()["1230"]) << rule << steps;
    }
    // Two shovels at 15.00 and a kit at 33.00 are 63.00. With average cost just the comparison
    // above is made.
    if (rule != stock_rule::average_cost) {
      EXPECT_EQ(accounts()["1230"], -2 * 15'00 - 33'00) << rule << ", as the others have cost";
    }
    ASSERT_EQ(company.play(again + undone("V") + "expect @ = Add:"), "");
    EXPECT_EQ(worth_of_stock(), worth) << rule;
    EXPECT_EQ(accounts(), figures{}) << rule;
  }
}

// Also those of an invoice from before it kept when it was filed.
TEST_F(invoice, that_is_corrected_leaves_returned_goods_in_their_place) {
  const auto returned = [](const char* cost) {
    return "enter BAKER | | -2 | RAKE\nclick Costs\ngo UC:1\nenter " + std::string(cost) + "\n" + filed;
  };
  // The returns come in with different costs, 3.00 and then 4.00, so the cost of the last entry
  // tells whose goods lie there.
  ASSERT_EQ(company.play("open NV\n" + returned("3.00") + returned("4.00")), "");
  // The first round changes the invoice as it was filed. The second does it after the text about
  // its arrival was emptied below, and its goods still mustn't move behind those of 1002.
  for (const char* quantity : {"-3", "-4"}) {
    ASSERT_EQ(company.play("open NV\n" + recall("1001") + "go QO:1\nenter " + quantity + "\n" + filed), "");
    EXPECT_EQ(get::stock_of(read(T_ITEM, "RAKE").get()).back().cost, 4'0000) << quantity;
    record_ptr first = lock_of(db, T_INVOICE, address_of(T_INVOICE, "1001"));
    occ_put_text(first.get(), nv::text::arrived, 0, "");
    rcwrtd(db, first);
  }
}

TEST_F(invoice, of_a_kit_takes_each_component_off_its_own_inventory_account) {
  record_ptr gloves = lock_of(db, T_ITEM, address_of(T_ITEM, "GLOVES"));
  // Only the gloves get another inventory account. The other goods in the kit stay on 1230, so the
  // two can be told apart.
  occ_put_value(gloves.get(), inventory::value::accounts, inventory::accounts::inventory,
                address_of(T_GL, "1220"));
  rcwrtd(db, gloves);
  ASSERT_EQ(company.play("open NV\nenter CASH | | 2 | STARTER\n" + filed), "");
  figures changes = accounts();
  // A kit costs 27.00 on 1230 and 6.00 on 1220. Two of them are 54.00 and 12.00, and the cost
  // account has the 66.00 together.
  EXPECT_EQ(changes["1230"], -54'00);
  EXPECT_EQ(changes["1220"], -12'00);
  EXPECT_EQ(changes["5040"], 66'00);
  ASSERT_EQ(company.play("open NV\n" + recall("1001") + "go QO:1\nenter -1\n" + filed), "");
  changes = accounts();
  // The correction from 2 to -1 replaces the first posting: one kit has come back and the 54.00
  // and 12.00 are gone.
  EXPECT_EQ(changes["1230"], 27'00);
  EXPECT_EQ(changes["1220"], 6'00);

  // Switched on only here, so that the totals above are those of a firm without such postings.
  put_setting(db, "MODULES", "4294967295,0");  // with area::first_centre_postings
  ASSERT_EQ(company.play("open NV\nenter CASH | | 2 | STARTER\ngo AC:1\nenter 4040.10\n" + filed), "");
  // The component's own account must get the department of the kit's line as well.
  EXPECT_EQ(by_centre(*this, "1002", "1220"), (figures{{".10", -12'00}}));
}

// The bill has booked them as a cost.
TEST_F(invoice, of_bought_services_takes_nothing_out_of_the_stock) {
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW-1 | 10 | REPAIR\ngo UP:1\nenter 30.00\n" + filed), "");
  // Leaves the bill out of the figures that follow.
  count_from_now();
  ASSERT_EQ(
      company.play("open NV\nenter BAKER | | 3 | REPAIR\n" + filed +
                   "open ARMEMO\nenter BAKER | | 1 | REPAIR\nclick Details\ngo TO\nenter 1001\n" + filed),
      "");
  const figures changes = accounts();
  // Neither an amount in the stock nor a cost may turn up. The sale of three less the one credited
  // leaves two at 75.00 in 4060.
  EXPECT_EQ(changes.contains("1230"), false);
  EXPECT_EQ(changes.contains("5060"), false);
  EXPECT_EQ(changes.at("4060"), -150'00);
}

// Others have cost the same.
TEST_F(invoice, that_brings_back_a_kit_and_is_corrected_leaves_its_components_in_their_place) {
  // The oldest and the newest entry cost the same 22.00. Goods that come back by cost alone could
  // end up in either.
  put_in_stock(*this, "HOSE",
               {{22'0000, 3 * quantity_one}, {24'0000, 3 * quantity_one}, {22'0000, 3 * quantity_one}});
  // Plays the steps and tells how many lie in the oldest entry. The checks inside are EXPECT
  // because an ASSERT returns without a value, which a function with a result doesn't allow.
  const auto oldest_hoses = [&](const std::string& steps) {
    EXPECT_EQ(company.play(steps), "");
    const get::stock all = get::stock_of(read(T_ITEM, "HOSE").get());
    // A fourth entry would mean that the hoses came back as new goods.
    EXPECT_EQ(all.size(), 3u);
    return all[0].quantity / quantity_one;
  };
  const std::string again = "pass Document is paid | Y\nopen ARMEMO\n" + recall("1001");
  // One hose goes into each kit, so two kits lift the oldest entry from 3 to 5. Voiding brings it
  // to 3, unvoiding to 5 again, and correcting the memo to one kit to 4.
  EXPECT_EQ(oldest_hoses("open ARMEMO\nenter BAKER | | 2 | YARDKIT\n" + filed), 5);
  EXPECT_EQ(oldest_hoses(again + undone("V")), 3);
  EXPECT_EQ(oldest_hoses(again + undone("U")), 5);
  EXPECT_EQ(oldest_hoses(again + "go QO:1\nenter 1\n" + filed), 4);
}

TEST_F(invoice, ships_later_what_was_on_backorder_or_laid_away_with_all_its_accounts) {
  record_ptr rake = lock_of(db, T_ITEM, address_of(T_ITEM, "RAKE"));
  // Without accounts of its own the item has to take them from elsewhere. They must be there also
  // when the goods go out only with the second filing.
  for (const int own : {inventory::accounts::cost, inventory::accounts::inventory})
    occ_put_value(rake.get(), inventory::value::accounts, own, 0);
  rcwrtd(db, rake);
  ASSERT_EQ(
      company.play(
          "open NV\nenter MILLER | | 1 | RAKE\ngo QS:1\nenter 0\npress F11\ngo QS:1\nenter 1\n" + filed +
          "enter MILLER | | 1 | RAKE\ngo TR\nenter LAYAWAY\npress F11\ngo TR\nenter NET 30\n" + filed),
      "");
  amount costs = 0;
  // Adds up whatever begins with 5, so the test doesn't depend on which cost account stands in for
  // the missing one.
  for (const auto& [number, moved] : accounts()) costs += number.starts_with('5') ? moved : 0;
  EXPECT_EQ(accounts()["4040"], -2 * 18'50);
  // One rake at 12.00 from each invoice. A lost account would leave 12.00 or nothing here.
  EXPECT_EQ(costs, 2 * 12'00);
}

TEST_F(invoice, unvoided_gets_back_only_the_memos_that_still_stand) {
  const std::string memo = "enter BAKER | | 1 | GLOVES\nclick Details\ngo TO\nenter 1001\nclick Sale\n";
  const std::string back = "press F9\nexpect screen NV\n" + recall("1001");
  // Two memos of 5.35 stand against the invoice, for 10.70. It is voided, then the second memo is
  // deleted. Unvoiding must look at which memos are left and bring back 5.35, not the former sum.
  // A copy starts without any.
  ASSERT_EQ(company.play(shovels + filed + "open ARMEMO\n" + memo + filed + memo +
                         "go NM\nenter OAKS\nexpect TO empty\n"  // not against another customer's invoice
                         "go NM\nenter BAKER\nclick Details\ngo TO\nenter 1001\n" +
                         filed + back + "expect PD = 10.70\n" + undone("V") + "open ARMEMO\npress F2 F8\n" +
                         told("or delete", "D") + back + "expect PD empty\n" + undone("U") + recall("1001") +
                         "expect PD = 5.35\nexpect TO = 1002\npress Alt+F10\n" + told("Copy this", "Y") +
                         "expect TO empty"),
            "");
  // The link has to hold from the memo's side too, and not just in what the invoice shows.
  EXPECT_EQ(occ_value(read(T_INVOICE, "1002").get(), nv::value::credited, 1), address_of(T_INVOICE, "1001"));
}

TEST_F(invoice, unvoided_is_credited_again_by_a_memo_that_is_unvoided_after_it) {
  // Opens the memo, does one thing to it and goes back, so the steps on the invoice and on the
  // memo can alternate.
  const auto on_memo = [](const std::string& steps) {
    return "open ARMEMO\n" + recall("1002") + steps + "press F9\n";
  };
  const std::string sale = "open NV\n" + recall("1001");
  // When the invoice is unvoided its memo is still void, so nothing is paid. The credit has to
  // return with the memo, which must still know its invoice.
  EXPECT_EQ(company.play("pass Document is paid | Y\n" + shovels + filed +
                         "open ARMEMO\nenter BAKER | | 1 | GLOVES\nclick Details\ngo TO\nenter 1001\n" +
                         filed + "press F9\n" + sale + undone("V") + "press F9\n" + on_memo(undone("V")) +
                         sale + undone("U") + recall("1001") + "expect PD empty\npress F9\n" +
                         on_memo(undone("U")) + sale + "expect PD = 5.35\nexpect TO = 1002"),
            "");
}

// One that is laid away isn't in the books yet, and cash that goes back to the customer leaves what he owes.
TEST_F(invoice, is_paid_by_a_memo_with_what_that_takes_off_the_customers_account) {
  // Changes one field of the memo, files it and returns to the invoice, whose paid amount then
  // shows the effect.
  const auto changed = [](const std::string& field, const std::string& text) {
    return "open ARMEMO\n" + recall("1002") + "go " + field + "\nenter " + text + "\n" + filed +
           "press F9\nopen NV\n" + recall("1001");
  };
  // The memo is for 26.75. Laid away it pays nothing, on account it pays the whole, and with 10.00
  // handed back in cash 16.75 remain.
  ASSERT_EQ(
      company.play(shovels + filed +
                   "open ARMEMO\nenter BAKER | | 1 | SHOVEL\ngo TR\nenter LAYAWAY\nclick Details\ngo TO\n"
                   "enter 1001\n" +
                   filed + "press F9\nopen NV\n" + recall("1001") + "expect PD empty\npress F9\n" +
                   changed("TR", "NET 30") + "expect PD = 26.75\npress F9\n" + changed("CA", "10.00") +
                   "expect PD = 16.75"),
      "");
  EXPECT_EQ(customers(), (figures{{"BAKER", 53'50 - 16'75}}));
  // With the terms of a memo the document can't be credited by another memo, so the 16.75 must go.
  ASSERT_EQ(company.play("open NV\n" + recall("1001") + "go TR\nenter CRMEMO\n" + filed), "");
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 0) << "a memo itself";
}

TEST_F(invoice, voided_is_to_be_billed_again_by_its_job) {
  ASSERT_EQ(company.play(shovels + filed), "");
  const mlDMA address = address_of(T_INVOICE, "1001");
  // Makes a record that has the invoice in its second place. The first is left empty, so clearing
  // a fixed first place wouldn't pass.
  const auto add = [&](table_slot table, int invoices) {
    record_ptr r(rcalc(db, get_global_record()->tables[table][db].number));
    occ_put_value(r.get(), invoices, 2, address);
    occ_put_text2(r.get(), timeticket::text::job_billing, 2, "01152026");
    return rcwrtd(db, r);
  };
  const mlDMA ticket = add(T_TICKET, timeticket::value::billing_invoice),
              its_job = add(T_JOB, job::value::invoices);
  // The journal's address is read from the invoice, so the invoice has to be locked first.
  record_ptr r = lock_of(db, T_INVOICE, address),
             journal = lock_of(db, T_TJ, occ_value(r.get(), nv::value::journal, 1));
  // The ticket is linked from the invoice and the job only from the journal, so voiding has to
  // follow both ways.
  occ_put_value(r.get(), nv::value::billed, 1, ticket);
  occ_put_value(journal.get(), tj::value::job, 1, its_job);  // as older invoices tell it
  rcwrtd(db, r);
  rcwrtd(db, journal);

  ASSERT_EQ(company.play("open NV\npress F2\n" + undone("V") + "expect @ = Add:"), "");
  // The link and the text beside it go together. A text left without its invoice would still make
  // the ticket look billed.
  EXPECT_EQ(occ_value(read_of(db, T_TICKET, ticket).get(), timeticket::value::billing_invoice, 2), 0u);
  EXPECT_EQ(text_in(read_of(db, T_TICKET, ticket).get(), timeticket::text::job_billing, 2), "");
  // Zero means that the address isn't found in any place.
  EXPECT_EQ(occ_locate_value(read_of(db, T_JOB, its_job).get(), job::value::invoices, address), 0);
}

TEST_F(invoice, gives_back_what_stood_on_a_line_that_is_deleted) {
  // The deletion comes after the first filing, so the two shovels are already posted and have to
  // be given back. The rake is 20.00 with 1.40 tax.
  ASSERT_EQ(
      company.play(shovels + "enter 1 | RAKE\npress F11\ngo QO:1\npress Ctrl+Delete\nexpect GT = 21.40\n" +
                   filed),
      "");
  EXPECT_EQ(stock(), (figures{{"RAKE", -1'0000}}));
  EXPECT_EQ(customers(), (figures{{"BAKER", 21'40}}));
}

TEST_F(invoice, that_lacks_its_journal_record_is_named_by_the_check) {
  ASSERT_EQ(company.play(shovels + filed), "");
  const mlDMA address = address_of(T_INVOICE, "1001");
  // Puts another journal address into the invoice and returns the one it had, so the same helper
  // can cut the link and mend it.
  const auto link_journal = [&](mlDMA journal) {
    record_ptr r = lock_of(db, T_INVOICE, address);
    const mlDMA former = occ_value(r.get(), nv::value::journal, 1);
    occ_put_value(r.get(), nv::value::journal, 1, journal);
    rcwrtd(db, r);
    return former;
  };
  const mlDMA journal = link_journal(0);
  EXPECT_NE(company.check().find("Invoice 1001 has no journal record"), std::string::npos);
  // The books are left whole again.
  link_journal(journal);
}

TEST_F(invoice, that_was_filed_anew_since_it_was_shown_is_changed_as_it_is_now) {
  EXPECT_EQ(
      company.play(shovels +
                   "press F11\nopen ARMEMO\nenter BAKER | | 1 | SHOVEL\nclick Details\ngo TO\nenter 1001\n" +
                   filed +
                   "press F9\nexpect screen NV\nexpect PD empty\ngo QO:1\nenter 4\nexpect PD = 26.75\nexpect "
                   "GT = 107.00\n" +
                   filed),
      "");
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 26'75);
}

// 3.10 at home is 4.13, which is 3.10 again; three of them are 12.39 and 9.29.
TEST_F(invoice, in_a_foreign_currency_charges_what_its_lines_are_worth_at_home) {
  // The figures here fit 0.75 at home for one dollar there. The three lines give 3 x 9.29 = 27.87,
  // while the total converted at once, 37.17 x 0.75, would be 27.88 and wouldn't match the sales.
  ASSERT_EQ(
      company.play("open NV\ngo FX\nenter CAD\ngo NM\nenter MAPLE | | 3 | CLOVER | 3 | CLOVER | 3 | CLOVER\n"
                   "expect GT = 37.17\npress F11\nexpect FX = CAD\ngo BQ\nenter X\n" +
                   filed + "expect FX empty"),
      "");
  EXPECT_EQ(accounts(), (figures{{"1100", 27'87}, {"4010", -27'87}, {"5010", 18'00}, {"1200", -18'00}}));
}

// In Canadian dollars 117.70 is 156.93, and its lines are 156.94.
TEST_F(invoice, takes_no_cent_into_the_till_when_a_paid_one_is_shown_in_another_currency) {
  // The payment converts to a cent less than the lines add up to. With cash terms that cent could
  // pass for money just received, so CA has to show 0.00, and the till must stay at 117.70 after
  // another filing.
  EXPECT_EQ(company.play("open NV\nenter BAKER | | 1 | STARTER | 1 | BEDKIT\nexpect GT = 117.70\n" + filed +
                         "press F9\nopen CR\nenter BAKER | 1001 | 117.70\n" + filed +
                         "press F9\npass refile anyway | Y\npass Document is paid | Y\npass paid by | Y\n"
                         "pass These are the terms of an invoice | Y\n"
                         "open NV\ngo NV\nenter 1001\ngo TR\nenter CASH\n" +
                         filed +
                         "go FX\nenter CAD\ngo NV\nenter 1001\nmessage Abandon\nanswer Y\nexpect GT = "
                         "156.94\nexpect CA = 0.00\n" +
                         "go BQ\nenter X\n" + filed),
            "");
  EXPECT_EQ(accounts()["1010"], 117'70);
}

TEST_F(invoice, stays_foreign_when_it_is_filed_again_as_the_books_have_it) {
  // Hides the recall() that other tests use: the name has to be checked as well, and no currency
  // is chosen before.
  const std::string recall = "go NV\nenter 1001\nexpect NM = MAPLE\n";
  const std::string refile = "go BQ\nenter X\n";
  // The till shows the invoice at home value, 9.29, and files it from there. Back on its own
  // screen it must be 12.39 in CAD again, with the remark that was added.
  EXPECT_EQ(company.play("open NV\ngo FX\nenter CAD\ngo NM\nenter MAPLE | | 3 | CLOVER\n" + filed +
                         "open POS\n" + recall + "expect GT = 9.29\nclick Details\n" + refile +
                         "pass refile anyway | Y\npress F10\nexpect NM empty\n"
                         "open NV\n" +
                         recall + "expect BQ = X\nexpect FX = CAD\nexpect GT = 12.39"),
            "");
}

TEST_F(invoice, stays_foreign_when_its_figures_are_changed_at_the_till) {
  const std::string recall = "go NV\nenter 1001\nexpect NM = MAPLE\n";
  EXPECT_EQ(
      company.play("open NV\ngo FX\nenter CAD\ngo NM\nenter MAPLE | | 3 | CLOVER | 1 | RAKE\n" + filed +
                   "open POS\n" + recall +
                   "go QS:2\nenter 2\npass refile anyway | Y\npress F10\nexpect NM empty\nopen NV\n" +
                   recall + "expect FX = CAD\nexpect AM:1 = 12.39\nexpect AM:2 = 46.67\nexpect GT = 59.06"),
      "");
}

TEST_F(invoice, keeps_its_cents_when_it_is_filed_again_in_another_currency) {
  // Tax and payment are typed, so working them out anew doesn't bring them back. They have to
  // survive the way into the other currency and home again.
  ASSERT_EQ(company.play("open NV\nenter LAKESIDE | | 8 | HOSE | 5 | STARTER | 5 | VS101 | 3 | DELIVERY\ngo "
                         "TA\nenter 39.71\n"
                         "go PD\nenter 361.15\n" +
                         told("Computed Paid Amount is $0.00") + filed),
            "");
  const figures first = accounts();
  ASSERT_EQ(company.play("open NV\ngo FX\nenter CAD\npress F2\n" + told("Abandon", "Y") + "go BQ\nenter X\n" +
                         filed),
            "");
  // Compares all accounts at once, since a cent from rounding could turn up in any of them.
  EXPECT_EQ(accounts(), first);
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 361'15);
}

TEST_F(invoice, asks_before_the_stock_is_worth_something_else_than_its_accounts) {
  // Each wrong account is refused in turn, and N has to lead back to the very field: the stock
  // account of an item in stock, its cost account, its sales account. The last case is a line
  // without an item, where 1230 would gain 3.00 with no goods behind it.
  EXPECT_EQ(
      company.play(
          "open NV\nenter BAKER | | 2 | RAKE\nclick Costs\ngo HI:1\nenter 6500\npress F10\n" +
          told("RAKE lies in the stock, and 6500 isn't", "N") +
          "expect at HI:1\npress Ctrl+A\nenter 1240\ngo HC:1\nenter 1230\npress F10\n" +
          told("1230 is worth what the stock is", "N") +
          "expect at HC:1\npress Ctrl+A\nenter 5040\nclick Sale\ngo AC:1\nenter 1230\npress F10\n" +
          told("1230 is worth what the stock is", "N") + "expect at AC:1\npress Ctrl+A\nenter 4040\n" +
          filed + "enter BAKER\ngo DS:1\nenter Twine\ngo AM:1\nenter 3.00\ngo AC:1\nenter 1230\npress F10\n" +
          told("1230 is worth what the stock is", "N") + "expect at AC:1\n"),
      "");
  // An order may be filed with such an account. The question has to come when an invoice is made
  // from it, though nobody typed the account there.
  EXPECT_EQ(
      company.play("open KO\nenter BAKER | | 2 | RAKE\ngo AC:1\nenter 1230\npress F10\nexpect @ = Add:\n"
                   "press F9\nopen NV\ngo KO\nenter 2001\npress F10\n" +
                   told("1230 is worth what the stock is", "N")),
      "");
  // What was refused has left no trace in the books.
  EXPECT_EQ(company.check(), "");
}

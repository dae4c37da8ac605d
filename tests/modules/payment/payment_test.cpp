// Receipts and checks: what they do to invoices, balances and accounts, and what they refuse.
#include <set>

#include "bookkit/bookkit.h"
#include "postings/postings.h"
#include "tables/ap.h"
#include "tables/cd.h"
#include "tables/cr.h"
#include "tables/defaults.h"
#include "tables/tj.h"
#include "tables/vb.h"
#include "tests/fixtures/at_stations.h"
#include "tests/fixtures/clerks/payments.h"

namespace {

using namespace std::string_literals;

struct payment : invoice {
  void SetUp() override {
    invoice::SetUp();
    ASSERT_EQ(company.play(shovels + filed + "open NV\nenter GREEN | | 1 | SHOVEL\n" + filed), "");
    count_from_now();
  }

  // As a purchase invoice is filed: 10.00 of hardware and more.
  mlDMA add_bill(const char* number, const char* vendors_number, const char* vendor, amount owed,
                 std::int64_t flags = 0) const {
    record_ptr bill(rcalc(db, get_global_record()->tables[T_VB][db].number));
    occ_put_text(bill.get(), vb::text::number, 1, number);
    occ_put_text(bill.get(), vb::text::vendors_number, 1, vendors_number);
    occ_put_text(bill.get(), vb::text::account_posting, 1, "2");
    put_fixed_int(bill.get(), vb::fixed::flags, flags);
    const mlDMA address = rcwrtd(db, bill);
    const posting_line lines[] = {
        {owed, address_of(T_GL, "1230")}, {-owed, address_of(T_GL, "2010")}, {0, end_of_postings}};
    const posting_block block{.account = address_of(T_NAME, vendor),
                              .document = address,
                              .kind = tj::flags::normal,
                              .day = 46000,
                              .source = tj::kind::purchase_invoice,
                              .lines = lines,
                              .previous = nullptr};
    const mlDMA journal = tj_create(db, get_global_record()->tables[T_TJ][db].number, &block);
    record_ptr r = lock_of(db, T_VB, address);
    occ_put_value(r.get(), vb::value::journal, 1, journal);
    return rcwrtd(db, r);
  }
  amount owed_to(const char* vendor) const {
    const record_ptr who = read(T_NAME, vendor);
    return fixed_int(read_of(db, T_VENDOR, occ_value(who.get(), name::value::vendor, 1)).get(),
                     ap::fixed::balance);
  }
  // What counts on these accounts and has a centre: "1100.10".
  figures of_centres(const std::set<std::string>& accounts) const {
    figures centres;
    for (const mlDMA at : all(T_TJ)) {
      const record_ptr journal = read_of(db, T_TJ, at);
      if (fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided) continue;
      for (int n = occ_count(journal.get(), tj::text::amount); n; --n) {
        const mlDMA centre = occ_value(journal.get(), tj::value::centre_1, n);
        const std::string account = name_of(T_GL, occ_value(journal.get(), tj::value::account, n));
        if (centre && accounts.contains(account))
          add(centres, account + name_of(T_GL, centre), number_in(journal.get(), tj::text::amount, n));
      }
    }
    return centres;
  }
  bool is_paid(table_slot table, const char* number, fixed_place flags) const {
    for (const mlDMA at : all(table)) {
      const record_ptr r = read_of(db, table, at);
      if (text_in(r.get(), table == T_VB ? vb::text::number : nv::text::number) != number) continue;
      const record_ptr journal = read_of(db, T_TJ, occ_value(r.get(), 1, 1));
      const bool paid = fixed_int(r.get(), flags) & nv::flags::paid_up;
      EXPECT_EQ(!!(fixed_int(journal.get(), tj::fixed::flags) & tj::flags::paid), paid);
      return paid;
    }
    return false;
  }
};

}

TEST_F(payment, of_an_invoice_stands_in_the_books_until_it_is_voided) {
  ASSERT_EQ(
      company.play("open CR\nenter BAKER | 1001\nexpect AM:1 = 53.50\nexpect AC:1 = 1100\ngo DI:1\nenter 2\n"
                   "expect NE:1 = 52.43\nexpect GT = 52.43\n" +
                   filed),
      "");
  EXPECT_EQ(accounts(), (figures{{"1010", 52'43}, {"1100", -53'50}, {"4900", 1'07}}));
  EXPECT_EQ(customers(), (figures{{"BAKER", -53'50}}));
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 53'50);
  EXPECT_TRUE(is_paid(T_INVOICE, "1001", nv::fixed::flags));
  EXPECT_EQ(occ_value(read(T_INVOICE, "1001").get(), nv::value::receipts, 1), address_of(T_CR, "5001"));

  ASSERT_EQ(
      company.play(
          "open CR\npress F2\nexpect NV:1 = 1001\nexpect DI:1 = 2.00\nexpect NE:1 = 52.43\nexpect BK = 1010\n"
          "go ME\nenter by mail\n" +
          filed),
      "");
  EXPECT_EQ(accounts(), (figures{{"1010", 52'43}, {"1100", -53'50}, {"4900", 1'07}}));
  ASSERT_EQ(company.play("open CR\npress F2\n" + undone("V") + "expect @ = Add:"), "");
  EXPECT_EQ(accounts(), figures{});
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 0);
  EXPECT_FALSE(is_paid(T_INVOICE, "1001", nv::fixed::flags));
  EXPECT_EQ(occ_count_values(read(T_INVOICE, "1001").get(), nv::value::receipts), 0);
  ASSERT_EQ(company.play("open CR\npress F2\n" + undone("U") + "expect @ = Add:"), "");
  EXPECT_TRUE(is_paid(T_INVOICE, "1001", nv::fixed::flags));
}

TEST_F(payment, that_brings_less_leaves_the_rest_owed) {
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001\ngo NE:1\nenter 20.00\nexpect AM:1 = 20.00\n" + filed +
                         "open CR\nenter BAKER | 1001\nexpect AM:1 = 33.50\ngo DI:1\nenter 2 | 9.80\n"
                         "expect AM:1 = 10.00\ngo NE:1\nenter 9.85\n" + filed),
            "");
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 30'00);
  EXPECT_FALSE(is_paid(T_INVOICE, "1001", nv::fixed::flags));
  EXPECT_EQ(accounts(), (figures{{"1010", 29'85}, {"1100", -30'00}, {"4900", 15}}));
}

// Miller owes 250.00, 2 % less within 10 days. Who pays a part, or all of it, has no discount.
TEST_F(payment, in_time_is_offered_the_discount_of_the_terms) {
  ASSERT_EQ(
      company.play("today 03012026\nopen NV\nenter MILLER | | 10 | SHOVEL\ngo UP:1\nenter 25.00\n" + filed +
                   "today 03112026\nopen CR\nenter MILLER | 1003\nexpect DI:1 = 2.00\nexpect GT = 245.00\n"
                   "go AM:1\nenter 100.00\nexpect GT = 100.00\ngo AM:1\nenter 250.00\nexpect GT = 245.00\n"
                   "go AM:1\nenter 100.00\nexpect GT = 100.00\npress F6\nenter MILLER | 1003\ngo NE:1\n"
                   "enter 50.00\nexpect AM:1 = 50.00\npress F6\nenter MILLER | 1003\ngo NE:1\nenter 250.00\n"
                   "expect DI:1 empty\npress F6\nenter MILLER | 1003\ngo DT\nenter 0312\nexpect GT = 250.00\n"
                   "go DT\nenter 0311\nexpect GT = 245.00\ngo DI:1\nenter 0\ngo DT\nenter 0312\ngo DT\n"
                   "enter 0311\nexpect GT = 250.00\ngo DI:1\nenter 2\n" +
                   filed),
      "");
  EXPECT_TRUE(is_paid(T_INVOICE, "1003", nv::fixed::flags));
  // What came in stays when it was for an older invoice, whose discount is over.
  const std::string wrong = "open CR\nenter MILLER | 1005\n", right = "go NV:1\nenter 1004\n";
  ASSERT_EQ(company.play("today 02012026\nopen NV\nenter MILLER | | 20 | SHOVEL\ngo UP:1\nenter 25.00\n" +
                         filed + "today 03052026\nenter MILLER | | 10 | SHOVEL\ngo UP:1\nenter 25.00\n" +
                         filed + wrong + "expect DI:1 = 2.00\ngo AM:1\nenter 250.00\n" + right +
                         "expect AM:1 = 250.00\nexpect GT = 250.00\npress F6\nenter MILLER | 1005\ngo NE:1\n"
                         "enter 245.00\n" +
                         right + "expect GT = 245.00\nexpect AM:1 = 245.00\n"),
            "");
}

// Also when the part was filed, or typed over what was.
TEST_F(payment, of_a_mistyped_part_has_the_discount_again_when_all_of_it_is_typed) {
  const std::string stored = filed + "press F2\n", of_amount = "go AM:1\nenter 25.00\n",
                    of_money = "go NE:1\nenter 24.50\n", right = "expect AM:1 = 250.00\nexpect GT = 245.00\n",
                    all_owed = "go AM:1\nenter 250.00\n" + right,
                    all_money = "go NE:1\nenter 245.00\n" + right;
  EXPECT_EQ(
      company.play("today 03012026\nopen NV\nenter MILLER | | 10 | SHOVEL\ngo UP:1\nenter 25.00\n" + filed +
                   "today 03112026\nopen CR\nenter MILLER | 1003\n" + of_money + all_money + stored +
                   of_money + all_money + of_amount + all_owed + stored + of_amount + stored + all_money +
                   "go DI:1\nenter 0\n" + stored + of_amount + "go AM:1\nenter 250.00\nexpect GT = 250.00\n"),
      "");
}

TEST_F(payment, has_what_is_usual_again_where_a_figure_or_the_bank_is_emptied) {
  const std::string emptied = "press Ctrl+A Delete Tab\n", again = emptied + "expect GT = 245.00\n";
  EXPECT_EQ(company.play("today 03012026\nopen NV\nenter MILLER | | 10 | SHOVEL\ngo UP:1\nenter 25.00\n" +
                         filed + "today 03112026\nopen CR\nenter MILLER | 1003\ngo AM:1\nenter 100.00\n" +
                         "go AM:1\n" + again + "go NE:1\nenter 50.00\ngo NE:1\n" + again +
                         "go DI:1\nenter 5\ngo DI:1\n" + again + "go BK\nenter 1020\ngo BK\n" + emptied +
                         "expect BK = 1010\ngo DI:1\n" + emptied + "expect GT = 250.00\n"),
            "");
  EXPECT_EQ(company.play("open CD\nenter GREEN\ngo AM:1\nenter 25.00\ngo NE:1\nenter 3.00\ngo NE:1\n" +
                         emptied + "expect AM:1 = 25.00\nexpect NE:1 = 25.00\n"),
            "");
}

// 20.00 was taken off what is owed to him, and nobody had said so.
TEST_F(payment, asks_about_an_old_debt_when_its_mistyped_account_is_emptied) {
  const std::string asked = "message without an invoice\n";
  EXPECT_EQ(company.play("open CD\nenter IRONWOOD\ngo AC:1\nenter 6310\ngo AM:1\nenter 20.00\ngo AC:1\n"
                         "press Ctrl+A Delete Tab\n" +
                         asked + "answer N\nexpect AC:1 = 5040\n"),
            "");
}

// 1001 is of 53.50.
TEST_F(payment, is_the_same_however_its_amounts_were_corrected) {
  const std::string less_2 = "go NV:1\nenter 1001\ngo DI:1\nenter 2 | ", settled = "expect AM:1 = 53.50\n";
  const std::string steps[] = {
      less_2 + "53.00\ngo NE:1\nenter 52.43\n" + settled + "expect DI:1 = 2.00",
      less_2 + "53.50\ngo NE:1\nenter 52.43\n" + settled + "expect DI:1 = 2.00",
      less_2 + "53.00\ngo NE:1\nenter 49.00\nexpect AM:1 = 50.00\nexpect DI:1 = 2.00",
      less_2 + "53.50\ngo DI:1\nenter 0 | 52.43\nexpect AM:1 = 52.43",
      "go AM:1\nenter 53.50\ngo DI:1\nenter 2 | 53.48\ngo NV:1\nenter 1001\n" + settled + "expect NE:1 = 53.48",
  };
  for (const std::string& typed : steps)
    EXPECT_EQ(company.play("open CR\nenter BAKER\n" + typed + "\npass Abandon | Y\npress F9\nexpect menu"), "")
        << typed;
}

TEST_F(payment, with_more_than_is_owed_leaves_a_prepayment_that_the_next_invoice_tells_of) {
  put_setting(db, "REPORT PREPAY", "Y");
  ASSERT_EQ(
      company.play(
          "open CR\nenter GREEN | 1002 | 23.32\ngo DS:2\nenter Paid ahead | 50.00\nexpect AC:2 = 2300\n" +
          filed + "open NV\nenter GREEN\n" + told("Customer has prepayments on receipt(s) 5001")),
      "");
  EXPECT_EQ(accounts(), (figures{{"1010", 73'32}, {"1100", -23'32}, {"2300", -50'00}}));
}

TEST_F(payment, in_advance_is_listed_until_invoices_have_used_it_up) {
  put_setting(db, "REPORT PREPAY", "Y");
  const std::string star = "go NV:2\ntype *\npress Enter\nexpect AC:2 = 2300\n";
  ASSERT_EQ(company.play("open CR\nenter BAKER\ngo DS:1\nenter Paid ahead | 80.00\n" + filed +
                         "enter BAKER | 1001\n" + star + "expect AM:2 = -53.50\n" + filed +
                         "open NV\nenter BAKER\n" + told("prepayments on receipt(s) 5001") +
                         "go QO:1\nenter 2 | SHOVEL\n" + filed + "open CR\nenter BAKER | 1003\n" + star +
                         "expect GT = 27.00\n" + filed + "open NV\nenter BAKER"),
            "");
  EXPECT_EQ(accounts()["1010"], 107'00);
  EXPECT_EQ(accounts()["2300"], 0);
  EXPECT_EQ(customers(), (figures{{"BAKER", -53'50}}));
}

// Of 100.00, 20.00 are given back by check, and 50.00 taken off an invoice.
TEST_F(payment, in_advance_can_be_used_once) {
  const std::string star = "open CR\nenter BAKER\ngo NV:1\ntype *\n";
  ASSERT_EQ(company.play("open CR\nenter BAKER\ngo DS:1\nenter Paid ahead | 100.00\n" + filed +
                         "open CD\nenter BAKER\ngo DS:1\nenter Paid back | 20.00\n" +
                         told("BAKER is owed 100.00", "Y") + "expect AC:1 = 2300\n" + filed +
                         "open NV\nenter BAKER | | 5 | RAKE\ngo DS:2\nenter Less deposit\ngo AM:2\n" +
                         "enter -50.00\ngo AC:2\nenter 2300.20\nexpect TA = 7.00\n" + filed + star +
                         "press Down x9 Enter\nexpect AC:1 = 2300\nexpect AM:1 = -30.00\n" + filed),
            "");
  EXPECT_EQ(accounts()["2300"], 0);
}

// Of 50.00, one invoice takes off all, and the next one 10.00 more. What was put down for a hose in the shop
// stays that.
TEST_F(payment, in_advance_is_taken_off_once_by_invoices) {
  put_setting(db, "REPORT PREPAY", "Y");
  const std::string less = "go QO:1\nenter 5 | RAKE\ngo DS:2\nenter Less deposit\ngo AM:2\nenter ",
                    deposit = "\ngo AC:2\nenter 2300\npress F10\n";
  EXPECT_EQ(company.play("open POS\ngo NM\nenter BAKER\nenter HOSE\ngo BY:1\nenter LAYAWAY\ngo TEN:1\n"
                         "enter 10.00\npress F10\nexpect NM empty\npress F9\n"
                         "open CR\nenter BAKER\ngo DS:1\nenter Paid ahead | 50.00\n" +
                         filed + "open NV\nenter BAKER\n" + told("prepayments on receipt(s) 5001") + less +
                         "-50.00" + deposit + "expect NM empty\nenter BAKER\n" + less + "-10.00" + deposit +
                         told("Of what BAKER has paid in advance only 0.00 is left", "N") +
                         "pass Abandon | Y\npress F9\nopen CD\nenter BAKER\ngo NV:1\ntype *\n" +
                         told("There are no unpaid invoices") +
                         // Another one has it while the first is void.
                         "press F9\nopen NV\ngo NV\nenter 1004\npress F8\n" + told("oid or delete", "V") +
                         "expect NM empty\ngo NM\nenter BAKER\n" + told("prepayments on receipt(s) 5001") +
                         less + "-50.00" + deposit + "expect NM empty\ngo NV\nenter 1004\npress F8\n" +
                         told("n-void or delete", "U") + told("only 0.00 is left - unvoid anyway", "N")),
            "");
}

// 50.00 were paid to Old Mill before its bill came, and Baker keeps 10.00 back until the work is done.
TEST_F(payment, counts_what_invoices_take_off_an_account_or_leave_there) {
  const std::string next = "\ntype *\npress Down x9 Enter\nexpect AM:";
  EXPECT_EQ(
      company.play("open CD\nenter OLDMILL\ngo DS:1\nenter Deposit | 50.00\ngo AC:1\nenter 2010\n" + filed +
                   "open VB\nenter OLDMILL | M-1\ngo DS:1\nenter Boards\ngo AM:1\nenter 200.00\n"
                   "go DS:2\nenter Less deposit\ngo AM:2\nenter -50.00\ngo AC:2\nenter 2010\n" +
                   filed + "open CD\nenter OLDMILL\ngo NV:1" + next + "1 = 150.00\n" + filed +
                   "enter OLDMILL\ngo NV:1\ntype *\n" + told("There are no unpaid invoices") +
                   "pass Abandon | Y\npress F9\n"
                   "open NV\nenter BAKER | | 5 | RAKE\ngo DS:2\nenter Less 10% retained\ngo AM:2\n"
                   "enter -10.00\ngo AC:2\nenter 1100\n" +
                   filed +
                   // What he pays before the next job isn't that.
                   "open CR\nenter BAKER\ngo DS:1\nenter Deposit | 8.00\nexpect AC:1 = 2300\ngo AM:1\n"
                   "enter 10.00\nexpect AC:1 = 1100\npress F6\n"
                   "enter BAKER | 1003\nexpect AM:1 = 97.00\ngo NV:2" +
                   next + "2 = 10.00\n" + filed),
      "");
  EXPECT_EQ(accounts()["1100"], 0);
}

TEST_F(payment, of_what_was_kept_back_on_a_bill_is_known_by_its_amount) {
  EXPECT_EQ(
      company.play("open VB\nenter OLDMILL | M-1\ngo DS:1\nenter Fence\ngo AM:1\nenter 200.00\ngo DS:2\n"
                   "enter Less 10% retained\ngo AM:2\nenter -20.00\ngo AC:2\nenter 2010\n" +
                   filed +
                   "open CD\nenter OLDMILL\ngo DS:1\nenter Stamps | 15.00\nexpect AC:1 = 5010\n"
                   "go AM:1\nenter 20.00\nexpect AC:1 = 2010"),
      "");
}

// The first of two jobs is done.
TEST_F(payment, of_what_was_kept_back_on_one_of_two_invoices_is_known_by_its_amount) {
  const auto keep_back = [](const std::string& begun, const std::string& part, const char* account) {
    return begun + "go DS:1\nenter Fence\ngo AM:1\nenter 200.00\ngo DS:2\nenter Retained\ngo AM:2\nenter -" +
           part + "\ngo AC:2\nenter " + account + '\n' + filed;
  };
  EXPECT_EQ(company.play("open NV\n" + keep_back("enter BAKER\n", "10.00", "1100") +
                         keep_back("enter BAKER\n", "20.00", "1100") +
                         "press F9\nopen CR\nenter BAKER\ngo DS:1\nenter Porch | 20.00\nexpect AC:1 = 1100\n"
                         "go AM:1\nenter 15.00\nexpect AC:1 = 2300\npress F6 F9\nopen VB\n" +
                         keep_back("enter OLDMILL | M-1\n", "10.00", "2010") +
                         keep_back("enter OLDMILL | M-2\n", "20.00", "2010") +
                         "press F9\nopen CD\nenter OLDMILL\ngo DS:1\nenter Fence | 20.00\n" +
                         told("is owed 30.00 without an invoice", "Y") +
                         "expect AC:1 = 2010\npress F6\n"
                         // Of what was chosen from the list only a part is paid.
                         "enter OLDMILL\ngo NV:1\ntype *\npress Down x9 Enter\nexpect AM:1 = 30.00\n"
                         "go AM:1\nenter 15.00\nexpect AC:1 = 2010"),
            "");
}

// On two invoices a part is kept back, each in a department of its own.
TEST_F(payment, takes_the_balance_that_was_chosen) {
  const auto keep_back = [](const std::string& part, const std::string& account) {
    return "enter BAKER | | 5 | RAKE\ngo DS:2\nenter Retained\ngo AM:2\nenter -" + part +
           "\ngo AC:2\nenter " + account + '\n' + filed;
  };
  EXPECT_EQ(company.play("open NV\n" + keep_back("10.00", "1100.10") + keep_back("20.00", "1100.20") +
                         "open CR\nenter BAKER\ngo NV:1\ntype *\npress Down x9 Enter\n"
                         "expect AM:1 = 20.00\nexpect AC:1 = 1100.20"),
            "");
}

TEST_F(payment, in_advance_is_listed_for_a_check_that_gives_it_back) {
  const std::string star = "open CD\nenter BAKER\ngo NV:1\ntype *\n";
  EXPECT_EQ(company.play("open CR\nenter BAKER\ngo DS:1\nenter Paid ahead | 100.00\n" + filed + star +
                         "press Enter\nexpect AC:1 = 2300\nexpect GT = 100.00\n" + filed + star +
                         told("There are no unpaid invoices")),
            "");
  EXPECT_EQ(accounts()["2300"], 0);
}

// Two clerks have his money on the screen at once, on a check as on a receipt.
TEST_F(payment, in_advance_that_a_colleague_has_used_meanwhile_is_asked_about) {
  const std::string paid_ahead = "open CR\nenter BAKER\ngo DS:1\nenter Paid ahead | 30.00\n" + filed,
                    by_check = "open CD\nenter BAKER\ngo NV:1\ntype *\npress Enter\nexpect AC:1 = 2300\n",
                    off_invoice =
                        "open CR\nenter BAKER | 1001\ngo NV:2\ntype *\npress Enter\nexpect AC:2 = 2300\n";
  for (const std::string& begun : {by_check, off_invoice}) {
    EXPECT_EQ(company.play(paid_ahead + begun + by_check + filed + "press F9\npress F10\n" +
                           told("Of the 30.00 on account only 0.00 is left by now", "N") +
                           "pass Abandon | Y\npress F9"),
              "");
    EXPECT_EQ(accounts()["2300"], 0);
  }
}

TEST_F(payment, of_what_a_vendor_is_owed_without_an_invoice_is_made_by_one_clerk) {
  const std::string all =
      "open CD\nenter TRICOUNTY\ngo DS:1\nenter Old balance | 9315.20\nexpect AC:1 = 2010\n";
  EXPECT_EQ(company.play(all + all + filed + "press F9\npress F10\n" +
                         told("Of the 9,315.20 on account only 0.00 is left by now", "N") +
                         "pass Abandon | Y\npress F9"),
            "");
  EXPECT_EQ(accounts()["2010"], 9315'20);
}

// One of two rakes that were paid came back.
TEST_F(payment, by_check_gives_back_what_a_credit_memo_has_left) {
  const std::string star = "open CD\nenter BAKER\ngo NV:1\ntype *\n";
  EXPECT_EQ(
      company.play("open NV\nenter BAKER | | 2 | RAKE\n" + filed + "open CR\nenter BAKER\ngo NV:1\n" +
                   "enter 1003\n" + filed + "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1003\n" +
                   "click Sale\ngo QO:1\nenter 1 | RAKE\n" + filed + star +
                   "press Enter\nexpect AC:1 = 1100\nexpect GT = 21.40\n" + filed + star +
                   told("There are no unpaid invoices")),
      "");
  EXPECT_EQ(accounts()["1100"], 0);
}

// 60.00 for one department and 40.00 for another, of which two checks have given back 70.00.
TEST_F(payment, in_advance_by_department_is_given_back_once) {
  const std::string back = "open CD\nenter BAKER\ngo DS:1\nenter Paid back | ";
  ASSERT_EQ(company.play(
                "pass BAKER is owed | Y\n"
                "open CR\nenter BAKER\ngo DS:1\nenter Paid ahead | 60.00\ngo AC:1\nenter 2300.10\n" +
                std::string("go DS:2\nenter Paid ahead | 40.00\ngo AC:2\nenter 2300.20\n") + filed + back +
                "50.00\ngo AC:1\nenter 2300\n" + filed + back + "20.00\ngo AC:1\nenter 2300.20\n" + filed +
                "open CR\nenter BAKER\ngo NV:1\ntype *\npress Down x9 Enter\nexpect AM:1 = -30.00\n" + filed),
            "");
  EXPECT_EQ(accounts()["2300"], 0);
}

// Dunn began the year with 2,185.50 for which there is no invoice, and Tricounty was owed 9,315.20.
TEST_F(payment, goes_to_the_balance_that_the_books_began_with_until_that_is_paid) {
  ASSERT_EQ(
      company.play("open CR\nenter DUNN\ngo DS:1\nenter On account | 2000.00\nexpect AC:1 = 1100\n" + filed +
                   "enter DUNN\ngo DS:1\nenter The rest | 185.50\nexpect AC:1 = 1100\ngo DS:2\n"
                   "enter Paid ahead | 50.00\nexpect AC:2 = 2300\n" +
                   filed +
                   "enter KRAMER\ngo DS:1\nenter More | 1.00\nexpect AC:1 = 1100\ngo NM\nenter DUNN\n"
                   "expect AC:1 = 2300\n" +
                   filed),
      "");
  EXPECT_EQ(customers(), (figures{{"DUNN", -2185'50}}));

  // Both lines were on what Kramer owes, which the second one pays whole. Lakeside owes nothing.
  EXPECT_EQ(company.play(
                "open CR\nenter KRAMER\ngo DS:1\nenter For hay | 11.37\ngo DS:2\n"
                "enter On account | 2000.00\nexpect AC:2 = 1100\n" +
                filed + "open NV\nenter KRAMER | | 1 | SHOVEL\n" + filed +
                "open CR\npress F2\ngo NM\nenter LAKESIDE\nexpect AC:1 = 2300\nexpect AC:2 = 2300\n" + filed),
            "");
  // What pays an invoice after all, or is deleted, leaves the old debt to the line below.
  EXPECT_EQ(company.play("open CR\nenter KRAMER\ngo DS:1\nenter On account | 2000.00\ngo DS:2\n"
                         "enter More | 5.00\nexpect AC:2 = 2300\ngo NV:1\nenter 1003\nexpect AC:2 = 1100\n"
                         "go NV:1\npress Delete Enter\nexpect AC:1 = 1100\nexpect AC:2 = 2300\n"
                         "go DS:1\npress Ctrl+Delete\nexpect AM:1 = 5.00\nexpect AC:1 = 1100\n"),
            "");
  EXPECT_EQ(
      company.play("open CD\nenter TRICOUNTY\ngo DS:1\nenter Stamps | 1.00\n" + told("a part of that", "N") +
                   "expect AC:1 = 5020\ngo NM\npress F9\n" + told("Abandon", "Y") +
                   "open CD\nenter TRICOUNTY\ngo DS:1\nenter On account | 900.00\n" +
                   told("owed 9,315.20 without an invoice. Is this a part of that", "Y") +
                   "expect AC:1 = 2010\n"
                   "go AC:1\nenter 5020\ngo AM:1\nenter 9000.00\nexpect AC:1 = 5020\ngo AC:1\nenter 2010\n"
                   "go DS:2\nenter The rest | 3152.00\nexpect AC:2 = 5020\ngo AM:2\nenter 315.20\n"
                   "expect AC:2 = 2010\ngo DS:3\nenter Stamps | 1.00\nexpect AC:3 = 5020\n" +
                   filed),
      "");
  EXPECT_EQ(accounts()["2010"], 9315'20);
  EXPECT_EQ(
      company.play("open CD\nenter TRICOUNTY\ngo DS:1\nenter Deposit | 50.00\ngo AC:1\nenter 2010\n" + filed +
                   "enter TRICOUNTY\ngo DS:1\nenter Freight | 80.00\nexpect AC:1 = 5020\ngo DS:2\n"
                   "enter Less the deposit | -50.00\nexpect AC:2 = 2010\ngo DS:3\nenter Returns | -5.00\n"
                   "expect AC:3 = 5020\n" +
                   filed),
      "");
  EXPECT_EQ(
      company.play("open CD\nenter OLDMILL\ngo DS:1\nenter Stamps | 1.00\n" + filed +
                   "press F2\ngo NM\nenter IRONWOOD\n" + told("a part of that", "N") +
                   "expect AC:1 = 5040\n" + filed + "press F2\ngo NM\nenter OLDMILL\nexpect AC:1 = 5010"),
      "");

  // An account that was typed stays, also where another vendor isn't owed anything on it.
  EXPECT_EQ(company.play("open CD\nenter IRONWOOD\ngo DS:1\nenter Deposit | 50.00\n" +
                         told("a part of that", "Y") + "go AC:1\npress Home Shift+End\nenter 2010\n" + filed +
                         "press F2\ngo NM\nenter OLDMILL\nexpect AC:1 = 2010\n" + filed),
            "");
}

TEST_F(payment, refuses_what_is_wrong) {
  ASSERT_EQ(company.play("open NV\nenter BAKER | | 1 | RAKE\n" + filed + recall("1003") + undone("V") +
                         "open ARMEMO\nenter BAKER | | 1 | RAKE\n" + filed),
            "");
  count_from_now();
  const std::pair<const char*, const char*> mistakes[] = {
      {"go NV:1\nenter 9999\n", "Invoice not found"},
      {"go NV:1\nenter 1002\n", "Invoice 1002 belongs to another name"},
      {"go NV:1\nenter 1003\n", "Invoice 1003 is voided"},
      {"go NV:1\nenter 1001\ngo AM:1\nenter 60.00\npress F10\n",
       "There is only 53.50 left to pay on invoice 1001"},
      {"go NV:1\nenter 1001\ngo AM:1\nenter 5.00-\npress F10\n",
       "Invoice 1001 has 53.50 left to pay: nothing can be given back"},
      {"go NV:1\nenter 1004\ngo AM:1\nenter 5.00\npress F10\n",
       "Invoice 1004 has 21.40 to give back: nothing is left to pay"},
      {"go NV:1\nenter 1001\ngo NV:2\nenter 1001\n", "Invoice 1001 is paid"},
      {"go NV:1\nenter 1001\ngo NE:1\nenter 60.00\npress F10\n",
       "There is only 53.50 left to pay on invoice 1001"},
      {"press F10\n", "Nothing is paid"},
  };
  for (const auto& [steps, why] : mistakes)
    EXPECT_EQ(company.play("open CR\nenter BAKER\n"s + steps + told(why) +
                           "pass Abandon | Y\npress F9\nexpect menu"),
              "")
        << why;
  EXPECT_EQ(company.play("open CD\nenter IRONWOOD\ngo DS:1\nenter Credit | -5.00\ngo AC:1\nenter 2010\n"
                         "press F10\n" +
                         told("for less than 0", "N") + "pass Abandon | Y\npress F9\nexpect menu"),
            "");
  EXPECT_EQ(accounts(), figures{});
}

TEST_F(payment, keeps_the_amount_that_was_typed_whichever_invoice_it_is_for) {
  ASSERT_EQ(company.play(
                "open NV\nenter BAKER | | 2 | RAKE\n" + filed +
                "open CR\nenter BAKER\npress Enter x2\nenter 20.00\ngo NV:1\nenter 1001\n"
                "expect AM:1 = 20.00\ngo NV:1\nenter 1003\nexpect AM:1 = 20.00\n"
                "go NV:2\nenter 1001\nexpect AM:2 = 53.50\n"
                "go DI:2\nenter 10\ngo NV:2\npress Delete x4\ntype 1003\npress Enter\nexpect AM:2 = 22.80\n"
                "expect NE:2 = 20.52\n"),
            "");
  // Receipts from before typed cells were noted.
  ASSERT_EQ(
      company.play("open CR\nenter BAKER | 1001\ngo DI:1\nenter 2 | 9.80\nexpect AM:1 = 10.00\n" + filed),
      "");
  record_ptr older = lock_of(db, T_CR, address_of(T_CR, "5001"));
  occ_put_text(older.get(), cr::text::lines_typed, 1, "");
  rcwrtd(db, older);
  EXPECT_EQ(company.play("open CR\npress F2\ngo NV:1\nenter 1003\nexpect GT = 9.80\n"), "");
}

TEST_F(payment, whose_invoice_is_taken_off_pays_nothing_for_it) {
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001\ngo NM\nenter MILLER\ngo NV:1\npress Ctrl+Delete\n"
                         "expect GT empty\ngo NM\nenter BAKER\n"
                         "go NV:1\nenter 1001\ngo NV:1\npress Delete x4 Enter\nexpect AM:1 empty\n"
                         "expect DS:1 empty\nexpect GT empty\ngo AM:2\nenter 5.00\n" +
                         filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1010", 5'00}, {"2300", -5'00}}));
}

TEST_F(payment, of_bills_less_a_discount_by_one_check) {
  const mlDMA first = add_bill("801", "IW-77", "IRONWOOD", 200'00),
              second = add_bill("802", "IW-78", "IRONWOOD", 100'00);
  add_bill("803", "IW-79", "IRONWOOD", 10'00, vb::flags::on_hold);
  const amount owed = owed_to("IRONWOOD");
  count_from_now();
  ASSERT_EQ(
      company.play(
          "open CD\nenter IRONWOOD\nenter IW-77\ngo DI:1\nenter 2\ngo NV:2\nenter 802\ngo DI:2\nenter 2\n"
          "expect GT = 294.00\ngo NV:3\nenter 803\n" +
          told("on hold") + "press Delete Enter\n" + "go DS:3\nenter Freight\ngo AM:3\nenter 12.00\n" +
          told("a part of that", "N") + "go AC:3\nenter 5200\n" + filed),
      "");
  EXPECT_EQ(accounts(), (figures{{"1020", -306'00}, {"2010", 300'00}, {"5100", -6'00}, {"5200", 12'00}}));
  EXPECT_EQ(owed_to("IRONWOOD") - owed, 300'00);
  for (const mlDMA bill : {first, second})
    EXPECT_EQ(occ_value(read_of(db, T_VB, bill).get(), vb::value::checks, 1), address_of(T_CD, "7001"));
  EXPECT_TRUE(is_paid(T_VB, "801", vb::fixed::flags));
  ASSERT_EQ(company.play("open CD\nenter IRONWOOD\ngo DS:1\nenter On account | 1.00\n" +
                         told("a part of that", "Y") + filed + "go GT\npress F4\n" +
                         told("Search for", "306.00") + "press F3\nexpect NO = 7001\n" +
                         "press F6\ngo AM:1\npress F4\n" + told("Search for", "200.00") +
                         "press F3\nexpect NO = 7001\n" + undone("D") + "expect @ = Add:"),
            "");
  EXPECT_EQ(accounts(), (figures{{"1020", -1'00}, {"2010", 1'00}}));
  EXPECT_FALSE(is_paid(T_VB, "801", vb::fixed::flags));
}

TEST_F(payment, by_card_goes_into_an_account_of_its_own_and_a_copy_pays_no_invoice_again) {
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001\ngo BL:1\nenter 1050\ngo DS:2\nenter Cash | 10.00\n" +
                         filed + "press F2\nexpect BL:1 = 1050\nexpect BK = 1010\ngo ME\nenter X\n" + filed +
                         "press F2 Alt+F10\n" + told("Copy this", "Y") +
                         "expect DS:1 = Cash\nexpect NV:1 empty\nexpect GT = 10.00"),
            "");
  EXPECT_EQ(accounts(), (figures{{"1010", 10'00}, {"1050", 53'50}, {"1100", -53'50}, {"2300", -10'00}}));
  // It was no card after all.
  ASSERT_EQ(company.play("open CR\nenter BAKER\ngo DS:1\nenter Cash | 5.00\ngo BL:1\nenter 1050\n" + filed +
                         "press F2\ngo BL:1\npress Ctrl+A Delete Tab\n" + filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1010", 15'00}, {"1050", 53'50}, {"1100", -53'50}, {"2300", -15'00}}));
}

TEST_F(payment, that_its_invoice_does_not_name_is_told_by_the_check) {
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001\n" + filed), "");
  const auto link = [&](mlDMA receipt) {
    record_ptr r = lock_of(db, T_INVOICE, address_of(T_INVOICE, "1001"));
    occ_put_value(r.get(), nv::value::receipts, 1, receipt);
    rcwrtd(db, r);
  };
  link(0);
  EXPECT_NE(company.check().find("Receipt 5001 pays an invoice that doesn't name it"), std::string::npos);
  link(address_of(T_CR, "5001"));
  ASSERT_EQ(
      company.play("pass Document is paid | Y\nopen NV\n" + recall("1001") + undone("D") + "expect @ = Add:"),
      "");
}

// Whatever is done to receipts, in any order, an invoice counts as paid what the standing ones say. Two of
// these are owed by departments, none of which owes or is owed a cent when all is paid.
TEST_F(payment, in_any_order_agrees_with_the_receipts_that_stand) {
  constexpr int deeds = 16;
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));  // with area::first_centre_postings
  const std::string of_departments = "go AC:1\nenter 4040.10\ngo AC:2\nenter 4040.20\n" + filed;
  ASSERT_EQ(company.play("open NV\nenter BAKER | | 3 | SHOVEL | 1 | GLOVES\n" + of_departments +
                         "enter BAKER | | 4 | RAKE | 2 | SHOVEL\n" + of_departments),
            "");
  count_from_now();
  const std::vector<std::string> invoices{"1001", "1003", "1004"};
  cashier clerk{*this, 7};
  std::string done;
  for (int n = 0; n < deeds; ++n) {
    clerk.begin_sitting();
    clerk.invoices.clear();
    for (const std::string& number : invoices) clerk.invoices.push_back(address_of(T_INVOICE, number));
    const std::string steps = clerk.deed();
    done += steps;
    ASSERT_EQ(company.play(clerk.may_hear + steps + "press F9\nexpect menu"), "") << done;

    figures paid;
    amount received = 0;
    for (const mlDMA at : all(T_CR)) {
      const record_ptr r = read_of(db, T_CR, at);
      if (fixed_int(r.get(), cr::fixed::flags) & cr::flags::voided) continue;
      paid[text_in(read_of(db, T_INVOICE, occ_value(r.get(), cr::value::paid, 1)).get(), 1)] +=
          number_in(r.get(), cr::text::applied);
      received += number_in(r.get(), cr::text::applied);
    }
    for (const std::string& number : invoices)
      ASSERT_EQ(invoice_figure(number, nv::fixed::paid), paid[number]) << number << done;
    ASSERT_EQ(accounts()["1100"], -received) << done;
    ASSERT_EQ(customers()["BAKER"], -received) << done;
  }
  for (const std::string& number : invoices)
    EXPECT_EQ(company.play("pass is paid\npass Abandon | Y\nopen CR\nenter BAKER | " + number +
                           "\npress F10 F9\nexpect menu"),
              "");
  EXPECT_EQ(of_centres({"1100"}), figures()) << done;
}

TEST_F(payment, of_an_invoice_that_grows_afterwards_leaves_the_rest_to_pay) {
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001\n" + filed + "open NV\n" + recall("1001") +
                         "go QO:1\nenter 3\n" + filed + "open CR\nenter BAKER | 1001\nexpect AM:1 = 26.75"),
            "");
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 53'50);
  EXPECT_FALSE(is_paid(T_INVOICE, "1001", nv::fixed::flags));
}

TEST_F(payment, goes_with_its_invoice_to_another_account) {
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001 | 20.00\n" + filed + "open NV\n" + recall("1001") +
                         "go TN\nenter 1310\n" + told("not accounts receivable") + filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1010", 20'00}, {"1100", -53'50}, {"1310", 33'50}}));
}

// The check was how it was paid. What is void since doesn't leave a bill in cash to be paid once more.
TEST_F(payment, of_a_bill_that_becomes_one_in_cash_is_part_of_that) {
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW1 | 5 | HOSE\n" + filed + "open CD\nenter IRONWOOD | IW1 | 40.00\n" +
                         filed + "open VB\ngo VI\nenter IW1\ngo TR\nenter CASH\npress F10\n" +
                         told("CASH purchase", "Y") + "expect NM empty\nopen CD\npress F2\n" + undone("V") +
                         "expect @ = Add:"),
            "");
  EXPECT_EQ(accounts(), (figures{{"1020", -120'00}, {"1230", 120'00}}));
  EXPECT_TRUE(is_paid(T_VB, "6001", vb::fixed::flags));
}

// It was no bill in cash after all: the rest is still owed.
TEST_F(payment, still_counts_when_a_bill_in_cash_becomes_one_on_account_again) {
  const std::string shown = "open VB\ngo VI\nenter IW1\n";
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW1 | 5 | HOSE\n" + filed +
                         "open CD\nenter IRONWOOD | IW1 | 40.00\n" + filed + shown +
                         "go TR\nenter CASH\npress F10\n" + told("CASH purchase", "Y") + "expect NM empty\n" +
                         shown + "go TR\nenter NET 30\nexpect PD = 40.00\n" + filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1020", -40'00}, {"1230", 120'00}, {"2010", -80'00}}));
  EXPECT_FALSE(is_paid(T_VB, "6001", vb::fixed::flags));
}

// Whoever picks it from the list sees what is still to be paid.
TEST_F(payment, of_an_invoice_can_be_picked_from_those_that_are_unpaid) {
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001 | 20.00\n" + filed +
                         "enter BAKER\ntype *\npress Enter\nexpect NV:1 = 1001\nexpect AM:1 = 33.50\n" + filed +
                         "enter BAKER\ntype *\n" + told("There are no unpaid invoices") +
                         "expect AM:1 empty\npass Abandon | Y\npress F9"),
            "");
}

TEST_F(payment, goes_with_its_invoice_to_another_center) {
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW1 | 1 | HOSE\ngo TN\nenter 2010.10\n" + filed +
                         "open CD\nenter IRONWOOD | IW1\n" + filed + "open VB\ngo VI\nenter IW1\ngo TN\nenter 2010.20\n" +
                         filed + "open NV\n" + recall("1001") + "go TN\nenter 1100.10\n" + filed +
                         "open CR\nenter BAKER | 1001\n" + filed + "open NV\n" + recall("1001") +
                         "go TN\nenter 1100.20\n" + filed),
            "");
  figures centres;
  for (const mlDMA at : all(T_TJ))
    for (const record_ptr journal = read_of(db, T_TJ, at); const int line : {1, 2, 3, 4, 5, 6})
      if (const mlDMA account = occ_value(journal.get(), tj::value::account, line);
          account == address_of(T_GL, "1100") || account == address_of(T_GL, "2010"))
        add(centres, name_of(T_GL, occ_value(journal.get(), tj::value::centre_1, line)),
            number_in(journal.get(), tj::text::amount, line));
  EXPECT_EQ(centres[".10"], 0);
  EXPECT_EQ(centres[".20"], 0);
}

TEST_F(payment, of_a_part_is_told_before_its_invoice_is_undone) {
  const std::string undo = "press F8\n" + told("un-pay", "N") + "expect @ = Select:\n";
  EXPECT_EQ(
      company.play("open CR\nenter GREEN | 1002 | 10.00\n" + filed + "open NV\ngo NV\nenter 1002\n" + undo +
                   "open VB\nenter IRONWOOD | IW1\ngo DS:1\nenter Ads | 60.00\n" + filed +
                   "open CD\nenter IRONWOOD | IW1 | 10.00\n" + filed + "open VB\ngo VI\nenter IW1\n" + undo),
      "");
}

// Two departments owe their parts of it.
static std::string shared_bill(const std::string& number, const std::string& first,
                               const std::string& second) {
  return "open VB\nenter IRONWOOD | " + number + "\ngo TR\nenter NET 30\ngo DS:1\nenter Ads | " + first +
         "\ngo AC:1\nenter 6300.10\ngo DS:2\nenter Ads | " + second + "\ngo AC:2\nenter 6300.20\n" + filed;
}

// Each owes its own part of a bill: 60.00 and 100.00. Whatever happens to that, also when
// a check is replaced, nobody owes a cent when it is paid.
TEST_F(payment, of_several_departments_pays_for_each) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));  // with area::first_centre_postings
  const auto owed = [&] { return of_centres({"1020", "2010"}); };
  const std::string pay = "open CD\nenter IRONWOOD | IW1 | 33.33\n" + filed;
  ASSERT_EQ(company.play(shared_bill("IW1", "60.00", "100.00") + pay + pay + "press F2 F2\n" + undone("V") +
                         "expect @ = Add:\nenter IRONWOOD | IW1\n" + filed),
            "");
  EXPECT_EQ(owed(), (figures{{"1020.10", -60'00}, {"1020.20", -100'00}}));
  ASSERT_EQ(company.play("open VB\ngo VI\nenter IW1\ngo AC:1\nenter 6300.30\n" + filed), "");
  EXPECT_EQ(owed(), (figures{{"1020.20", -100'00}, {"1020.30", -60'00}}));
  ASSERT_EQ(company.play("open VB\ngo VI\nenter IW1\npress F8\n" + told("un-pay", "Y") + told("or delete", "D") +
                         "expect @ = Add:"),
            "");
  EXPECT_EQ(owed(), figures());
}

// Rounded one by one, 6.12, 0.06 and 3.26 miss a cent.
TEST_F(payment, of_a_part_comes_whole_from_the_departments) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW1\ngo TR\nenter NET 30\ngo DS:1\nenter Ads | 10.00\n"
                         "go AC:1\nenter 6300.10\ngo DS:2\nenter Ads | 0.10\ngo AC:2\nenter 6300.20\n"
                         "go DS:3\nenter Ads | 5.33\ngo AC:3\nenter 6300.30\n" +
                         filed + "open CD\nenter IRONWOOD | IW1 | 9.45\n" + filed),
            "");
  EXPECT_EQ(of_centres({"1020"}), (figures{{"1020.10", -6'12}, {"1020.20", -7}, {"1020.30", -3'26}}));
}

TEST_F(payment, of_several_departments_leaves_no_cent_of_its_discount_to_none) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));
  ASSERT_EQ(company.play(shared_bill("IW1", "10.00", "10.10") +
                         "open CD\nenter IRONWOOD | IW1\ngo DI:1\nenter 5\nexpect GT = 19.09\n" + filed),
            "");
  EXPECT_EQ(of_centres({"1020"}), (figures{{"1020.10", -9'50}, {"1020.20", -9'59}}));
}

// A bill that one department owes alone, and stamps of another.
TEST_F(payment, comes_from_the_bank_of_the_department_that_spends_it) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));
  const auto banks = [&] { return of_centres({"1020"}); };
  const std::string shown = "open VB\ngo VI\nenter IW1\n";
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW1\ngo TN\nenter 2010.10\ngo DS:1\nenter Ads | 60.00\n"
                         "go AC:1\nenter 6300.10\n" +
                         filed +
                         "open CD\nenter IRONWOOD | IW1\ngo DI:1\nenter 5\ngo DS:2\n"
                         "enter Stamps | 5.00\n" +
                         told("a part of that", "N") + "go AC:2\nenter 6310.20\n" + filed),
            "");
  EXPECT_EQ(banks(), (figures{{"1020.10", -57'00}, {"1020.20", -5'00}}));
  ASSERT_EQ(company.play(shown + "go TN\nenter 2010.30\n" + filed), "");
  EXPECT_EQ(banks(), (figures{{"1020.20", -5'00}, {"1020.30", -57'00}}));
  ASSERT_EQ(
      company.play(shown + "press F8\n" + told("un-pay", "Y") + told("or delete", "D") + "expect @ = Add:"),
      "");
  EXPECT_EQ(banks(), (figures{{"1020.20", -5'00}, {"1020.30", -57'00}}));
}

// The records of older checks don't tell what each department has paid. Their journal does.
TEST_F(payment, of_an_older_company_has_paid_for_its_departments_too) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));
  ASSERT_EQ(company.play(shared_bill("IW1", "60.00", "100.00") + shared_bill("IW2", "10.00", "0.10") +
                         "open CD\nenter IRONWOOD | IW1 | 33.33\ngo NV:2\nenter IW2 | 5.00\n" + filed),
            "");
  for (const mlDMA at : all(T_CD)) {
    record_ptr check = lock_of(db, T_CD, at);
    for (const int told : {cd::text::share, cd::text::share_line}) occ_put_text(check.get(), told, 0, "");
    occ_put_value(check.get(), cd::value::share_centre, 0, 0);
    ASSERT_TRUE(rcwrtd(db, check));
  }
  ASSERT_EQ(company.play("open CD\nenter IRONWOOD | IW1\n" + filed + "enter IRONWOOD | IW2\n" + filed), "");
  EXPECT_EQ(of_centres({"1020", "2010"}), (figures{{"1020.10", -70'00}, {"1020.20", -100'10}}));
  ASSERT_EQ(company.play("open VB\ngo VI\nenter IW2\npress F8\n" + told("un-pay", "Y") +
                         told("or delete", "D") + "expect @ = Add:"),
            "");
  EXPECT_EQ(of_centres({"1020", "2010"}), (figures{{"1020.10", -60'00}, {"1020.20", -100'00}}));
}

TEST_F(payment, in_a_closed_period_stays_with_its_departments_when_their_bill_is_deleted) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));
  ASSERT_EQ(company.play("open VB\nenter IRONWOOD | IW1\ngo TR\nenter NET 30\ngo DS:1\nenter Ads | 60.00\n"
                         "go AC:1\nenter 6300.10\n" +
                         filed + "open CD\nenter IRONWOOD | IW1\ngo DT\nenter 01152026\n" + filed),
            "");
  ASSERT_TRUE(set_period(db, today(), 0));
  ASSERT_EQ(company.play("open VB\ngo VI\nenter IW1\npress F8\n" + told("un-pay", "Y") +
                         told("or delete", "D") + "expect @ = Add:"),
            "");
  EXPECT_EQ(of_centres({"1020"}), (figures{{"1020.10", -60'00}}));
}

// The rake of one department came back: the customer pays for the other's shovels alone.
TEST_F(payment, doesnt_pay_a_department_what_a_memo_has_credited) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));
  ASSERT_EQ(
      company.play("open NV\nenter GREEN | | 2 | SHOVEL\nenter 1 | RAKE\ngo AC:1\nenter 4040.10\ngo AC:2\n"
                   "enter 4040.20\n" +
                   filed +
                   "open ARMEMO\nenter GREEN | | 1 | RAKE\ngo AC:1\n"
                   "enter 4040.20\nclick Details\ngo TO\nenter 1003\n" +
                   filed + "open CR\nenter GREEN | 1003\n" + filed),
      "");
  EXPECT_EQ(of_centres({"1100"}), figures());
  // One of them owes the invoice alone, and then both owe it on another account.
  ASSERT_EQ(company.play("open NV\n" + recall("1003") + "go TN\nenter 1100.10\n" + filed), "");
  EXPECT_EQ(of_centres({"1100"}), figures());
  ASSERT_EQ(company.play("open NV\n" + recall("1003") + "go TN\nenter 1310\n" +
                         told("not accounts receivable") + filed),
            "");
  EXPECT_EQ(of_centres({"1100", "1310"}), figures());
  EXPECT_EQ(accounts()["1310"], 0);
}

// A part was paid at once. Then the clerk finds the price wrong.
TEST_F(payment, of_a_sale_of_several_departments_leaves_none_of_them_owed_anything) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));  // with area::first_centre_postings
  ASSERT_EQ(company.play("open NV\nenter GREEN | | 2 | SHOVEL\nenter 1 | RAKE\ngo AC:1\nenter 4040.10\ngo AC:2\n"
                         "enter 4040.20\ngo BQ\ngo CA\nenter 14.98\n" + filed +
                         "open CR\nenter GREEN | 1003 | 20.00\n" + filed + "enter GREEN | 1003\n" + filed),
            "");
  EXPECT_EQ(of_centres({"1100"}), figures());
  ASSERT_EQ(company.play("open NV\n" + recall("1003") + "go UP:1\nenter 31.00\n" + filed), "");
  EXPECT_EQ(of_centres({"1100"}), (figures{{"1100.10", 14'88}, {"1100.20", 4'20}}));
}

TEST_F(payment, follows_to_the_departments_that_owe_what_a_credit_memo_has_left) {
  ASSERT_TRUE(put_setting(db, "MODULES", "4294967295,0"));  // with area::first_centre_postings
  ASSERT_EQ(
      company.play("open NV\nenter GREEN | | 2 | SHOVEL | 1 | RAKE\ngo AC:1\nenter 4040.10\ngo AC:2\n"
                   "enter 4040.20\n" +
                   filed + "open ARMEMO\nenter GREEN | | 1 | SHOVEL\nclick Details\ngo TO\nenter 1003\n" +
                   filed + "open CR\nenter GREEN | 1003\n" + filed),
      "");
  EXPECT_EQ(of_centres({"1100"}), figures());
  ASSERT_EQ(company.play("open NV\n" + recall("1003") + "go AC:1\nenter 4040.30\n" + filed), "");
  EXPECT_EQ(of_centres({"1100", "1010"}), (figures{{"1010.20", 18'55}, {"1010.30", 23'32}}));
}

TEST_F(payment, in_a_closed_period_keeps_its_invoice_on_its_account) {
  add_clerk(may::file | may::edit | may::refile);
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001 | 20.00\ngo DT\nenter 01152026\n" + filed), "");
  set_period(db, today(), 0);
  put_setting(db, "LOCK PERIOD", "Y");
  EXPECT_EQ(company.play("open NV\n" + recall("1001") + "go TN\nenter 1310\n" +
                             told("not accounts receivable") + "press F10\n" +
                             told("is outside the current period") + told("has not been filed"),
                         "DANA"),
            "");
  EXPECT_EQ(accounts(), (figures{{"1010", 20'00}, {"1100", -20'00}}));
}

TEST_F(payment, that_is_voided_in_a_closed_period_holds_no_invoice) {
  add_clerk(may::file | may::edit | may::refile);
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001 | 20.00\ngo DT\nenter 01152026\n" + filed + "press F2\n" +
                         undone("V") + "expect @ = Add:"),
            "");
  set_period(db, today(), 0);
  put_setting(db, "LOCK PERIOD", "Y");
  EXPECT_EQ(company.play("open NV\n" + recall("1001") + "go TN\nenter 1310\n" +
                             told("not accounts receivable") + filed,
                         "DANA"),
            "");
  EXPECT_EQ(accounts(), (figures{{"1100", -53'50}, {"1310", 53'50}}));
}

// The money has come, whatever is asked for now.
TEST_F(payment, can_be_put_right_after_its_invoice_was_lowered_or_voided) {
  const std::string changed = "open CR\npress F2\ngo ME\nenter X\n";
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001 | 20.00\ngo NV:2\nenter 1001\n" + filed + "open NV\n" +
                         recall("1001") + "go QO:1\nenter 1\n" + filed +
                         "open CR\nenter BAKER\ngo NV:1\ntype *\npress Enter\nexpect AM:1 = -26.75\n" +
                         "press F6\n" + changed + filed + "press F2\ngo AM:1\nenter 20.01\npress F10\n" +
                         told("left to pay") + "press F6\npass Document is paid | Y\nopen NV\n" +
                         recall("1001") + undone("V") + "open CR\npress F2\ngo BK\nenter 1050\n" + filed),
            "");
  EXPECT_EQ(accounts()["1050"], 53'50);
  EXPECT_EQ(customers(), (figures{{"BAKER", -107'00}}));
  EXPECT_EQ(company.play("open CR\npress F2\n" + undone("V") + "press F2\n" + undone("U") +
                         told("is voided") + told("Nothing was changed")),
            "");
}

// Whoever has paid for what is void or gone by now can pay something else with it.
TEST_F(payment, of_an_invoice_that_is_voided_or_deleted_is_the_customers_credit) {
  const auto pay_next = [](const std::string& choose) {
    return "open CR\nenter BAKER\ngo NV:1\ntype *\npress " + choose +
           "\nexpect AM:1 = -53.50\ngo NV:2\nenter 1003\nexpect GT = 26.75\n" + filed;
  };
  ASSERT_EQ(company.play("pass Document is paid | Y\nopen CR\nenter BAKER | 1001\n" + filed + "open NV\n" +
                         recall("1001") + undone("V") + "open NV\nenter BAKER | | 3 | SHOVEL\n" + filed +
                         pay_next("Enter") + "enter BAKER\ngo NV:1\ntype *\n" +
                         told("There are no unpaid invoices") + "press F6 F2\n" + undone("D") + "open NV\n" +
                         recall("1001") + undone("D") + pay_next("Down Enter")),
            "");
  EXPECT_EQ(accounts()["1010"], 80'25);
  EXPECT_EQ(customers(), (figures{{"BAKER", -53'50}}));
}

// He has paid 245.00 of 250.00 in time, and all of the other 250.00.
TEST_F(payment, that_comes_back_is_less_the_discount_that_was_taken) {
  const std::string sells = "enter MILLER | | 10 | SHOVEL\ngo UP:1\nenter 25.00\n" + filed;
  const std::string asks = "open CR\nenter MILLER\ngo NV:1\n";
  EXPECT_EQ(company.play("today 03012026\npass Document is paid | Y\nopen NV\n" + sells + sells + asks +
                         "enter 1003\nexpect GT = 245.00\ngo NV:2\nenter 1004\ngo DI:2\nenter 0\n" +
                         "expect GT = 495.00\n" + filed + "open NV\n" + recall("1003") + undone("V") +
                         recall("1004") + "go QO:1\nenter 8\n" + filed + asks +
                         "enter 1004\nexpect GT = -50.00\ntoday 05012026\npress F6\n" + asks +
                         "enter 1003\nexpect GT = -245.00\ngo AM:1\nenter -100.00\nexpect GT = -98.00\n" +
                         filed + asks + "enter 1003\nexpect GT = -147.00\n" + filed),
            "");
  EXPECT_EQ(accounts()["4900"], 0);
}

// He has paid 245.00 of 250.00. No invoice is left that the discount was for. Who may still change the month
// in which both stand is asked about the invoice alone.
TEST_F(payment, of_an_invoice_that_is_deleted_is_worth_the_money_that_came) {
  ASSERT_EQ(company.play("today 03012026\nopen NV\nenter MILLER | | 10 | SHOVEL\ngo UP:1\nenter 25.00\n" +
                         filed + "open CR\nenter MILLER\ngo NV:1\nenter 1003\nexpect GT = 245.00\n" + filed),
            "");
  set_period(db, today(), 0);
  ASSERT_EQ(
      company.play("today 03012026\npass Document is paid | Y\npass outside current period | Y\nopen NV\n" +
                   recall("1003") + undone("D") +
                   "open CR\npress F2\nexpect AM:1 = 245.00\nexpect DI:1 empty\ngo ME\nenter X\n" + filed),
      "");
  EXPECT_EQ(customers(), (figures{{"MILLER", -245'00}}));
  EXPECT_EQ(accounts(), (figures{{"1010", 245'00}, {"1100", -245'00}}));
}

// The receipt is older than its invoice, and its month is closed: nothing of that changes.
TEST_F(payment, of_a_closed_month_tells_that_its_discount_stays_when_its_invoice_is_deleted) {
  ASSERT_EQ(
      company.play("today 03012026\nopen NV\nenter MILLER | | 10 | SHOVEL\ngo UP:1\nenter 25.00\n" + filed +
                   "open CR\nenter MILLER\ngo NV:1\nenter 1003\nexpect GT = 245.00\ngo DT\nenter 02282026\n" +
                   filed),
      "");
  set_period(db, date_text_to_day("03012026"), 0);
  EXPECT_EQ(
      company.play("today 03012026\npass Document is paid | Y\nopen NV\n" + recall("1003") + "press F8\n" +
                   told("or delete", "D") + told("discount of 5.00 was for this document")),
      "");
  EXPECT_EQ(customers(), (figures{{"MILLER", -250'00}}));
}

// The drawer gets what was open then, also when the invoice is filed again.
TEST_F(payment, stays_on_its_account_when_the_rest_of_its_invoice_is_paid_in_cash) {
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001 | 20.00\n" + filed + "open NV\n" + recall("1001") +
                         "go TR\nenter CASH\nexpect CA = 33.50\nexpect PD = 53.50\n" + filed + "open NV\n" +
                         recall("1001") + "go BQ\nenter P-78\n" + filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1010", 53'50}, {"1100", -53'50}}));
  ASSERT_EQ(company.play("open CR\npress F2\ngo AM:1\nenter 2.00\n" + filed), "");
  EXPECT_EQ(accounts(), (figures{{"1010", 35'50}, {"1100", -35'50}}));
}

TEST_F(payment, without_invoices_is_typed_line_by_line_and_no_paycheck_has_its_number) {
  put_setting(db, "SHARED CHECK NUMBERS", "Y");
  record_ptr paycheck(rcalc(db, get_global_record()->tables[T_PY][db].number));
  occ_put_text(paycheck.get(), 1, 1, "7001");
  rcwrtd(db, paycheck);
  ASSERT_EQ(company.play("pass a part of that | Y\nopen CD\nenter IRONWOOD\ngo DS:1\nenter Freight | 12.50 | "
                         "Twine | 5.00 | Stamps | 1.00\n"
                         "expect at DS:4\npress Enter\nexpect GT = 18.50\npress F10\n" +
                         told("7001 has been used") + "expect NM empty\npress F2\nexpect NO = 7002"),
            "");
  EXPECT_EQ(accounts()["1020"], -18'50);
}

TEST_F(payment, has_its_account_again_when_a_name_that_was_refused_is_put_right) {
  EXPECT_EQ(company.play("pass a part of that | N\nopen CD\nenter IRONWOOD\ngo DS:1\nenter Freight | 12.50\n"
                         "go NM\npress Ctrl+A\ntype ~~\npress Enter\nmessage add it now\nanswer N\n"
                         "enter IRONWOOD\npress F10\nexpect NM empty"),
            "");
}

TEST_F(payment, takes_off_what_the_customer_has_brought_back) {
  ASSERT_EQ(company.play("open NV\nenter BAKER | | -1 | SHOVEL\n" + filed +
                         "open ARMEMO\nenter BAKER | | 1 | RAKE\n" + filed),
            "");
  count_from_now();
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001\ngo NV:2\nenter 1003\nexpect AM:2 = -26.75\ngo NV:3\n"
                         "type *\npress Enter\nexpect NV:3 = 1004\nexpect AM:3 = -21.40\nexpect GT = 5.35\n" +
                         filed + "enter BAKER | 1004\n" + told("1004 is paid")),
            "");
  EXPECT_EQ(accounts(), (figures{{"1010", 5'35}, {"1100", -5'35}}));
  EXPECT_EQ(invoice_figure("1004", nv::fixed::paid), -21'40);
  EXPECT_EQ(company.play("open ARMEMO\n" + recall("1004") + "click Details\ngo TO\nenter 1001\npress F10\n" +
                         told("taken off a receipt")),
            "");
}

TEST_F(payment, stays_what_it_was_when_its_invoice_becomes_a_credit_memo) {
  ASSERT_EQ(company.play(shovels + filed + "open CR\nenter BAKER | 1003 | 25.00\n" + filed + "open NV\n" +
                         recall("1003") + "go TR\nenter CRMEMO\n" + filed),
            "");
  EXPECT_EQ(invoice_figure("1003", nv::fixed::paid), 25'00);
  EXPECT_EQ(company.play("open CR\nenter BAKER | 1003\nexpect AM:1 = -78.50\npress F10"), "");
}

// The money stays on the account of whoever has paid it.
TEST_F(payment, stands_for_itself_when_its_invoice_is_deleted_or_becomes_another_s) {
  ASSERT_EQ(company.play("open CR\nenter BAKER | 1001\n" + filed + "press F2\n" + undone("V") +
                         "enter BAKER | 1001\n" + filed + "enter GREEN | 1002\n" + filed),
            "");
  count_from_now();
  ASSERT_EQ(company.play("pass Document is paid | Y\nopen NV\n" + recall("1001") + undone("D") +
                         "expect @ = Add:\n" + recall("1002") + "go NM\nenter BAKER\npress F10\n" +
                         told("paid by GREEN", "Y") + "expect NM empty"),
            "");
  EXPECT_EQ(customers(), (figures{{"BAKER", -26'75}, {"GREEN", -23'32}}));  // his price and tax
  EXPECT_EQ(invoice_figure("1002", nv::fixed::paid), 0);
  for (const mlDMA receipt : all(T_CR))
    EXPECT_EQ(occ_value(read_of(db, T_CR, receipt).get(), cr::value::paid, 1), 0);
  ASSERT_EQ(company.play("open CR\ngo NO\nenter 5001\nexpect AM:1 = 53.50\nexpect NV:1 empty\n" +
                         undone("U") + "expect @ = Add:"),
            "");
}

// A bill of 53.50 like the invoice. Each station also pays something on account, so that many numbers are
// given out.
TEST_F(payment, by_several_stations_at_once_pays_an_invoice_only_once) {
  add_bill("801", "IW-77", "IRONWOOD", 53'50);
  put_setting(db, "SHARED CHECK NUMBERS", "Y");
  count_from_now();
  const std::string steps =
      "pass is paid.\npass left to pay\npass has been used\npass Nothing was changed\npass has not been "
      "filed\n"
      "pass has this record locked\npass Abandon | Y\npass a part of that | Y\n";
  std::string receipts = "open CR\n", checks = "open CD\n";
  for (int n = 0; n < 6; ++n) {
    receipts += "enter BAKER | 1001\ngo AM:1\nenter 20.00\npress F10\nwait 50\npress F6\n";
    checks +=
        "enter IRONWOOD | IW-77 | 20.00\npress F10\nwait 50\npress F6\n"
        "enter IRONWOOD\ngo DS:1\nenter On account | 1.00\npress F10\nexpect NM empty\n";
  }
  const auto pay = [&](int) { return company.play(steps + receipts + checks); };
  EXPECT_EQ(at_stations(4, pay), std::vector<std::string>(4));
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 40'00);
  EXPECT_EQ(fixed_int(read(T_VB, "IW-77").get(), vb::fixed::paid), 40'00);
  EXPECT_EQ(accounts(), (figures{{"1010", 40'00}, {"1020", -64'00}, {"1100", -40'00}, {"2010", 64'00}}));
  EXPECT_EQ(all(T_CR).size(), 2);
  std::set<std::string> numbers;
  for (const mlDMA check : all(T_CD))
    numbers.insert(text_in(read_of(db, T_CD, check).get(), cd::text::number));
  EXPECT_EQ(numbers.size(), 2 + 4 * 6);
  EXPECT_EQ(all(T_CD).size(), numbers.size());
}

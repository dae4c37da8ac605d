// Jobs of the sample company: their tree, what they are charged, and the invoices that bill it.

#include "bookkit/bookkit.h"
#include "jobcost/charges.h"
#include "scriptcomp/bindings.h"
#include "scriptcomp/scriptcomp.h"
#include "tables/defaults.h"
#include "tables/jn.h"
#include "tables/tj.h"
#include "tests/fixtures/at_stations.h"
#include "tests/fixtures/clerks/jobs.h"

namespace {

const std::string june = "today 06152026\n", open_job = june + "open JOB\n";
const std::string kept = "press F10\nexpect @ = Add:\nexpect TI empty\n";
std::string job(const std::string& number) {
  return "go TI\ngo NU\nenter " + number + "\nexpect @ = Select:\n";
}
std::string on_nv(const std::string& number) { return june + "open NV\n" + recall(number); }

struct jobs : invoice {
  record_ptr read_job(const std::string& number) const { return read(T_JOB, number); }
  std::string master_of(const std::string& number) const {
    return text_in(read_of(db, T_JOB, occ_value(read_job(number).get(), job::value::master, 1)).get(), 1);
  }
  std::string day() const {
    std::ifstream in(source_folder() / "tests/scripts/sample_company/job_day.script");
    return june + std::string(std::istreambuf_iterator<char>(in), {});
  }
  amount billed(const std::string& number) const {
    amount all = 0;
    for_each_in_tree(db, address_of(T_JOB, number), [&](const record_buffer* r) {
      for_each_charging(db, r, [&](const charging_document& d) {
        for (const job_charge& line : d.lines) all += line.billed;
      });
    });
    return all;
  }
  // What the script has entered: wages, stock and gravel lie in the work in progress, or are sold.
  const figures charged{{"1250", 348'00}, {"1255", 130'00}, {"6010", -104'00},
                        {"6040", -26'00}, {"1230", -48'00}, {"2010", -300'00}},
      sold{{"1100", 850'00},  {"4040", -650'00}, {"4060", -200'00}, {"5040", 348'00}, {"5060", 130'00},
           {"6010", -104'00}, {"6040", -26'00},  {"1230", -48'00},  {"2010", -300'00}};
};

TEST_F(jobs, gather_charges_and_bill_each_of_them_once) {
  ASSERT_EQ(company.play(day()), "");
  EXPECT_EQ(accounts(), sold);
  EXPECT_EQ(billed("J200"), 750'00);
  EXPECT_EQ(company.check(), "");

  // The invoice as it stands, without the rakes, void and back: the charges follow.
  ASSERT_EQ(company.play(on_nv("1001") + "go TX:2\nenter N\npress F10\nexpect @ = Add:\n"), "");
  EXPECT_EQ(accounts(), sold);
  ASSERT_EQ(company.play(on_nv("1001") + undone("V") + "expect @ = Add:"), "");
  EXPECT_EQ(accounts(), charged);
  EXPECT_EQ(billed("J200"), 0);
  ASSERT_EQ(company.play(on_nv("1001") + undone("U") + "expect @ = Add:"), "");
  EXPECT_EQ(accounts(), sold);
  EXPECT_EQ(billed("J200"), 750'00);
  EXPECT_EQ(company.check(), "");
  // A copy was a mistake: it bills the charge when the line above it goes.
  ASSERT_EQ(company.play(on_nv("1001") + "go QO:2\npress Ctrl+G Ctrl+Delete F10\nexpect @ = Add:\n"), "");
  EXPECT_EQ(accounts(), sold);
  EXPECT_EQ(billed("J200"), 750'00);
  ASSERT_EQ(company.play(on_nv("1001") + "go QO:2\npress Ctrl+Delete\npress F10\nexpect @ = Add:\n"), "");
  EXPECT_EQ(billed("J200"), 650'00);
  EXPECT_EQ(company.play(open_job + "go SJ:1\ntype SHELL\npress F4 F3\nexpect NU = J200\n" + job("J200") +
                         "go PC\nenter 45\n" + kept + "go PC\ntype 45\npress F4 F3\nexpect NU = J200\n"),
            "");
  EXPECT_EQ(accounts()["1250"], 48'00);
  EXPECT_EQ(company.check(), "");

  // Gravel stands on another line of its purchase now: it's still the one that is billed.
  ASSERT_EQ(company.play(june +
                         "open VB\npress F2\nexpect @ = Select:\ngo QO:1\npress Ctrl+B\ngo DS:1\n"
                         "enter As agreed\npress F10\nexpect @ = Add:\n" +
                         on_nv("1001") + "go TX:2\nenter N\npress F10\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(billed("J200"), 650'00);
  EXPECT_EQ(company.check(), "");

  // Voided, its charges go onto another one: it can't come back.
  const std::string bill = open_job + job("J200") + "click Billing\n" + told("has open POs") +
                           "go SA\npress F7\n" + told("Selected for this billing") + "expect screen NV\n";
  ASSERT_EQ(company.play(on_nv("1001") + undone("V") + "expect @ = Add:"), "");
  ASSERT_EQ(company.play(bill + "expect GT = 750.00\n"), "");
  ASSERT_EQ(company.play(on_nv("1001") + undone("U") + told("Another invoice has billed these charges") +
                         told("Nothing was changed") + "press F6\n"),
            "");
  EXPECT_EQ(accounts()["1250"], 0);
  ASSERT_EQ(company.play(on_nv("1002") + undone("D") + "expect @ = Add:"), "");
  EXPECT_EQ(accounts(), charged);
  EXPECT_EQ(occ_count_values(read_job("J200").get(), job::value::invoices), 0);
}

// A 0 is meant, an agreed amount pays for all.
TEST_F(jobs, bill_nothing_for_free_just_because_its_price_was_forgotten) {
  const std::string bill = open_job + job("J1") + "click Billing\n";
  ASSERT_EQ(company.play(open_job + "enter J1 | Shed\ngo OW\nenter BAKER\npress F10\nexpect @ = Add:\n" +
                         "open EMP\nenter TOM | Tom Reed\nclick Pay\ngo RATE\nenter 20\npress F10\n" +
                         "expect NAME empty\nopen TIMETICKET\nenter TOM | 06012026 | 06142026\n"
                         "enter 06012026 | 6010+J1 | | | 3\nenter 06022026 | 6010+J1 | | | 2\n"
                         "enter 06032026 | 6010+J1 | | | 1\n"
                         "click Jobs\ngo JAM:2\nenter 0\npress F10\nexpect @ = Add:\n" +
                         bill + "go SA\npress F7\n" + told("Enter new billing amount") +
                         told("lines have no price", "N") + "expect screen JOB\nexpect BBL:1 = X\n"),
            "");
  EXPECT_EQ(company.play(bill + "go BBL:2\npress F7\n" + told("Enter new billing amount") +
                         "expect screen NV\nexpect GT = 0.00\n" + bill +
                         "go SA\npress F7\nmessage Enter new billing amount\ntype 90\npress Enter\n"
                         "expect screen NV\nexpect GT = 90.00\n"),
            "");
}

// And back. Only voiding that gives the charges back.
TEST_F(jobs, keep_a_bill_that_was_turned_into_a_credit_memo) {
  ASSERT_EQ(company.play(day()), "");
  const std::string to_memo = on_nv("1001") + "go TR\nenter CRMEMO\npress F10\nexpect @ = Add:\n";
  ASSERT_EQ(company.play(to_memo), "");
  EXPECT_EQ(company.check(), "");
  ASSERT_EQ(company.play(june + "pass un-pay it first | Y\nopen ARMEMO\n" + recall("1001") +
                         "go TR\nenter NET 30\n" + told("terms of an invoice", "Y") +
                         "go DS:2\nenter Rakes\npress F10\nexpect @ = Add:\n" + on_nv("1001") +
                         "expect TR = NET 30\nexpect GT = 850.00\n"),
            "");
  EXPECT_EQ(accounts(), sold);
  EXPECT_EQ(company.check(), "");
  ASSERT_EQ(company.play(to_memo), "");
  ASSERT_EQ(company.play(june + "pass un-pay it first | Y\nopen ARMEMO\n" + recall("1001") + undone("V") +
                         "expect @ = Add:"),
            "");
  EXPECT_EQ(accounts(), charged);
  EXPECT_EQ(billed("J200"), 0);
  EXPECT_EQ(company.check(), "");
}

// Rakes for 100.00, and the 100.00 beyond what was charged.
TEST_F(jobs, are_billed_for_what_they_were_charged_whatever_account_has_it) {
  ASSERT_EQ(company.play(day()), "");
  EXPECT_EQ(company.play(on_nv("1001") + "expect DS:5 = Contract amount\ngo AC:2\nenter 4040+J100\n" +
                         told("billed for job J200") + "expect AC:2 = 4040+J200\ngo AC:5\nenter 4040+J100\n" +
                         told("billed for job J200") + "press F10\nexpect @ = Add:\n" + on_nv("1001") +
                         "expect AC:2 = 4040+J200\nexpect AC:5 = 4040+J200\n" + open_job + job("J200") +
                         "expect AP = 850.00\n" + job("J100") + "expect AP empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Miller is exempt, and Baker isn't.
TEST_F(jobs, are_billed_without_tax_whoever_is_to_pay_and_whatever_account_has_it) {
  EXPECT_EQ(company.play(june +
                         "open JOB\nenter J1\ngo OW\nenter MILLER\npress F10\nexpect @ = Add:\nopen INVJOB\n"
                         "enter 4 | RAKE | 1230+J1\nclick Billing\ngo JAM:1\nenter 100.00\npress F10\n"
                         "expect @ = Add:\n" +
                         open_job + job("J1") + "click Billing\ngo SA\npress F7\n" +
                         told("Selected for this billing") +
                         "expect screen NV\nexpect GT = 100.00\ngo AC:2\nenter 4070\nexpect GT = 100.00\n"
                         "go NM\nenter BAKER\nexpect GT = 100.00\npress F10\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(customers(), (figures{{"BAKER", 100'00}}));
}

TEST_F(jobs, of_a_department_are_owed_to_it) {
  put_setting(db, "MODULES", "4294967295,0");  // with area::first_centre_postings
  ASSERT_EQ(company.play(june +
                         "open JOB\nenter J1\ngo OW\nenter BAKER\ngo GP\nenter .10\npress F10\n"
                         "expect @ = Add:\nopen INVJOB\nenter 4 | RAKE | 1230+J1\nclick Billing\ngo JAM:1\n"
                         "enter 100.00\npress F10\nexpect @ = Add:\n" +
                         open_job + job("J1") + "click Billing\ngo SA\npress F7\n" +
                         told("Selected for this billing") +
                         "expect screen NV\nopen CR\nenter BAKER | 1001\nexpect AM:1 = 100.00\n"
                         "press F10\nexpect @ = Add:\n"),
            "");
  for (const mlDMA document : {all(T_INVOICE).front(), all(T_CR).front()}) {
    const record_ptr journal =
        read_of(db, T_TJ, occ_value(record_ptr(rcred(db, document)).get(), nv::value::journal, 1));
    figures sums;
    for (int n = occ_count(journal.get(), tj::text::amount); n; --n)
      add(sums, name_of(T_GL, occ_value(journal.get(), tj::value::centre_1, n)),
          number_in(journal.get(), tj::text::amount, n));
    EXPECT_EQ(sums, figures{});
  }
}

// Pike pays cash, and has a receivable account of his own.
TEST_F(jobs, are_owed_by_whoever_buys_for_cash_until_a_receipt_settles_it) {
  ASSERT_EQ(company.play(june +
                         "open GL\nenter 1110 | Contractors\ngo RECEIVE\npress F10\nexpect CODE empty\n"
                         "open AR\nenter PIKE\nclick Account\ngo ACCOUNT\nenter 1110\npress F10\n"
                         "expect CODE empty\nopen JOB\nenter J1\ngo OW\nenter PIKE\n" +
                         told("This will be a CASH sale") +
                         "press F10\nexpect @ = Add:\nopen INVJOB\nenter 4 | RAKE | 1230+J1\n"
                         "click Billing\ngo JAM:1\nenter 100.00\npress F10\nexpect @ = Add:\n" +
                         open_job + job("J1") + "click Billing\ngo SA\npress F7\n" +
                         told("Selected for this billing") + "expect screen NV\nexpect CA empty\n"),
            "");
  const figures owed{{"1110", 100'00}, {"4040", -100'00}, {"5040", 48'00}, {"1230", -48'00}};
  EXPECT_EQ(accounts(), owed);
  ASSERT_EQ(company.play(on_nv("1001") + "go OO\nenter Barn\npress F10\nexpect @ = Add:\nopen CR\n"
                                         "enter PIKE | 1001\nexpect AM:1 = 100.00\n"),
            "");
  EXPECT_EQ(accounts(), owed);
  EXPECT_EQ(company.check(), "");

  // Stored bills may have his own terms.
  record_ptr bill = lock_of(db, T_INVOICE, address_of(T_INVOICE, "1001"));
  occ_put_text(bill.get(), nv::text::terms, 0, "CASH");
  rcwrtd(db, bill);
  ASSERT_EQ(company.play(on_nv("1001") +
                         "expect CA empty\npass CASH sale\ngo NM\nenter BAKER\ngo NM\nenter PIKE\n"
                         "expect TR = DUE ON RECEIPT\ngo OO\nenter Shed\npress F10\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(accounts(), owed);
  EXPECT_EQ(company.check(), "");
}

// A job that is typed alone belongs to the usual account, whatever is told after it.
TEST_F(jobs, keep_a_line_that_names_just_its_job) {
  ASSERT_EQ(company.play(day()), "");
  const auto shown = [&](const std::string& head, const std::string& told_after, const std::string& account) {
    return company.play(june + "pass Abandon | Y\nopen " + head + "\ngo AC:1\nenter +J100\n" + told_after +
                        "\nexpect AC:1 = " + account + "+J100\npress F9\n");
  };
  for (const std::string sale : {"NV\ngo NM\nenter BAKER", "KO\ngo NM\nenter BAKER"}) {
    SCOPED_TRACE(sale);
    EXPECT_EQ(shown(sale + "\ngo DS:1\nenter Advice", "go UP:1\nenter 10.00", "4040"), "");
    EXPECT_EQ(shown(sale + "\ngo DS:1\nenter Advice", "go UP:1\nenter 10.00\ngo IN:1\nenter FEED", "4020"),
              "");
    EXPECT_EQ(shown(sale, "go IN:1\nenter FEED\ngo IN:1\nenter MULCH", "4030"), "");
    EXPECT_EQ(shown(sale + "\ngo IN:1\nenter FEED", "go IN:1\nenter MULCH", "4030"), "");
  }
  EXPECT_EQ(shown("VB\nenter BARNYARD", "go IN:1\nenter GLOVES", "1230"), "");
  for (const std::string head : {"VB\nenter BARNYARD", "BQ\nenter BARNYARD", "INVJOB"})
    EXPECT_EQ(shown(head + "\ngo IN:1\nenter FEED", "", "1210"), "") << head;
}

// An account that was typed stays when the goods are put right, and emptied it is that of the goods.
TEST_F(jobs, are_billed_to_the_accounts_of_their_goods_unless_others_are_typed) {
  const auto shown = [&](const std::string& head, const std::string& sales) {
    const std::string at = "go " + sales + ":1\npress Home Shift+End ";
    return company.play(june + "pass Abandon | Y\nopen " + head + at +
                        "\nenter 4060\ngo IN:1\nenter MULCH\n" + "expect " + sales + ":1 = 4060\n" + at +
                        "Delete Enter\nexpect " + sales + ":1 = 4030\npress F9\n");
  };
  EXPECT_EQ(shown("INVJOB\nenter 4 | RAKE | +J100\nclick Billing\n", "JSA"), "");
  EXPECT_EQ(shown("VB\nenter IRONWOOD\ngo IN:1\nenter RAKE\nclick Jobs\n", "PSA"), "");
}

// Twelve hoses cost 267.99, and 288.00 when twelve others had gone before. The first entry had named gloves.
TEST_F(jobs, are_billed_the_margin_on_what_goods_have_cost_after_all) {
  const std::string filed = "press F10\nexpect @ = Add:\n", number = june + "open INVJOB\ngo NO\nenter ";
  const auto to_bill = [&] { return number_in(read(T_JN, "E2").get(), jn::text::job_amount); };
  ASSERT_EQ(company.play(number + "E1\ngo QO:1\nenter 12 | GLOVES | +J100\n" + filed + number +
                         "E2\ngo QO:1\nenter 12 | HOSE | +J100\nclick Billing\ngo JAM:1\nenter 20\n" + filed),
            "");
  EXPECT_EQ(to_bill(), 334'99);
  ASSERT_EQ(company.play(number + "E1\nexpect @ = Select:\ngo IN:1\nenter HOSE\n" + filed), "");
  EXPECT_EQ(to_bill(), 360'00);
}

// What goods cost is charged to the job that pays for them, also when they were mistyped.
TEST_F(jobs, are_charged_what_the_right_goods_cost) {
  ASSERT_EQ(company.play(day()), "");
  for (const std::string line : {"go IN:1\nenter FEED\ngo AC:1\nenter 4060+J100\ngo IN:1\nenter MULCH\n",
                                 "go AC:1\nenter 4060+J100\ngo IN:1\nenter MULCH\n"})
    EXPECT_EQ(company.play(june + "pass Abandon | Y\nopen NV\ngo NM\nenter BAKER\n" + line +
                           "expect AC:1 = 4060+J100\nexpect HC:1 = 5030+J100\npress F9\n"),
              "")
        << line;
  EXPECT_EQ(company.play(june + "pass Abandon | Y\nopen NV\ngo NM\nenter BAKER\ngo IN:1\nenter RAKE\n"
                                "go IN:2\nenter MULCH\ngo AC:2\nenter 4060+J100\ngo IN:1\nenter FEED\n"
                                "expect AC:1 = 4020\npress F9\n"),
            "");
}

// So are the parts of a kit, also where the job was told on an order, or before any goods were there.
TEST_F(jobs, are_charged_what_the_parts_of_their_kits_cost) {
  const std::string package = "go NM\nenter BAKER\ngo IN:1\nenter BEDKIT\ngo AC:1\nenter 4060+J100\n",
                    charged = "expect AC:1 = 4060+J100\nexpect HC:2 = 5030+J100\nexpect HC:3 = 5040+J100\n";
  EXPECT_EQ(company.play(june + "pass backordered\nopen NV\n" + package + charged +
                         "go QS:1\nenter 0\npress F10\nexpect NM empty\npress F2\ngo QS:1\nenter 1\n" +
                         charged + "press F10\nexpect NM empty\npress F2\n" + charged +
                         "go AC:1\nenter 4060\nexpect HC:2 = 5030\npress F10\nexpect NM empty\n"),
            "");
  EXPECT_EQ(company.play(june + "open KO\n" + package + "press F10\nexpect NM empty\nopen NV\ngo NM\n" +
                         "enter BAKER\ngo KO\nenter 2001\n" + charged),
            "");
}

TEST_F(jobs, are_not_charged_for_the_next_customers_goods) {
  for (const std::string head : {"NV", "KO"})
    EXPECT_EQ(company.play(june + "pass Abandon | Y\nopen " + head +
                           "\ngo NM\nenter MILLER\ngo QO:1\nenter 2 | HOSE\ngo AC:1\nenter 4060+J100\n"
                           "press F10\nexpect NM empty\nenter BAKER\ngo QO:1\nenter 2 | HOSE\n"
                           "expect AC:1 = 4040\npress F9\n"),
              "")
        << head;
}

// The barn's customer has paid for them.
TEST_F(jobs, leave_no_charge_that_was_billed_to_another_job) {
  ASSERT_EQ(company.play(day()), "");
  const std::string moved = "+J100\npress F10\n" + told("billed this to a job") +
                            told("Nothing was changed") + "pass Abandon | Y\npress F9\n";
  EXPECT_EQ(company.play(june + "open VB\npress F2\ngo AC:1\nenter 1250" + moved +
                         "open INVJOB\npress F2\ngo AC:1\nenter 1230" + moved +
                         "open TIMETICKET\npress F2\ngo GL:1\nenter 6010" + moved),
            "");
  EXPECT_EQ(accounts(), sold);
}

TEST_F(jobs, charge_no_copy_of_a_line_and_no_line_that_has_changed_while_the_invoice_was_void) {
  ASSERT_EQ(company.play(day()), "");

  // The customer gets three rakes, and once more three: of the four that were charged, three are billed.
  ASSERT_EQ(company.play(on_nv("1001") +
                         "go QO:2\nenter 3\ngo QO:2\npress Ctrl+G\nexpect AM:3 = 75.00\nexpect GT = 900.00\n"
                         "press F10\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(accounts()["1250"], 0);
  EXPECT_EQ(billed("J200"), 725'00);
  EXPECT_EQ(company.check(), "");

  // The copy of the whole invoice is a sale that costs nothing.
  ASSERT_EQ(company.play(on_nv("1001") + "press Alt+F10\n" + told("Copy this record", "Y") +
                         "expect @ = Add:\npress F10\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(accounts()["5060"], 130'00);
  EXPECT_EQ(accounts()["1250"], 0);
  ASSERT_EQ(company.play(on_nv("1002") + undone("D") + "expect @ = Add:"), "");

  // Another line stands where the gravel was.
  ASSERT_EQ(company.play(on_nv("1001") + undone("V") +
                         "expect @ = Add:\nopen VB\npress F2\n"
                         "expect @ = Select:\ngo QO:1\npress Ctrl+B\ngo DS:1\n"
                         "enter As agreed\npress F10\nexpect @ = Add:\n" +
                         on_nv("1001") + undone("U") + told("have changed since the invoice was voided") +
                         told("Nothing was changed") + "press F6\n"),
            "");
  EXPECT_EQ(billed("J200"), 0);
  EXPECT_EQ(accounts(), charged);
}

TEST_F(jobs, keep_what_was_billed_on_the_documents_that_have_charged_it) {
  ASSERT_EQ(company.play(day()), "");
  const std::string purchase = june + "open VB\npress F2\nexpect @ = Select:\n",
                    refused = told("has billed this to a job");

  // A second load, and a fifth rake, would be charged to nobody.
  ASSERT_EQ(company.play(purchase + "go QO:1\nenter 2\npress F10\n" + refused + told("Nothing was changed") +
                         "press F6\nopen INVJOB\npress F2\nexpect @ = Select:\nexpect at QO\nenter 5\n" +
                         "press F10\n" + refused + told("Nothing was changed") + "press F6\n"),
            "");

  // A copied line is a charge of its own.
  ASSERT_EQ(company.play(purchase + "go QO:1\npress Ctrl+G\n" + told("as much again", "Y") +
                         "press F10\nexpect @ = Add:\n"
                         "open TIMETICKET\npress F2\nexpect @ = Select:\ngo GL:1\npress Ctrl+G\n" +
                         told("as much again", "Y") + "press F10\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(billed("J200"), 750'00);
  EXPECT_EQ(accounts()["1250"], 300'00);
  EXPECT_EQ(accounts()["1255"], 130'00);
  EXPECT_EQ(company.check(), "");

  // The job doesn't pay for the first of two equal lines any longer.
  ASSERT_EQ(company.play(june + "open TIMETICKET\npress F2\nexpect @ = Select:\ngo GL:1\nenter 6010\n"
                                "press F10\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(accounts()["1255"], 130'00);

  ASSERT_EQ(company.play(purchase + "go QO:1\npress Ctrl+Delete\npress F10\n" + refused +
                         told("Nothing was changed") + "press F6\n"),
            "");
  ASSERT_EQ(company.play(purchase + undone("D") + refused + told("Nothing was changed")), "");
  EXPECT_EQ(accounts()["1250"], 300'00);

  // No bill makes up what is typed above the amount that was billed.
  ASSERT_EQ(company.play(purchase + "click Jobs\ngo JAM:1\nenter 600.00\npress F10\n" +
                         told("Un-bill the line") + "expect @ = Add:\n"),
            "");
  EXPECT_EQ(billed("J200"), 550'00);
}

// Ruth has brought a rake back, and pays less for another one.
TEST_F(jobs, have_the_credit_memos_of_their_invoices) {
  ASSERT_EQ(company.play(day()), "");
  const std::string memo = june + "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1001\nclick Sale\n",
                    on_job = "expect @ = Add:\npress F2\nexpect AC:1 = 4040+J200\n";
  ASSERT_EQ(company.play(memo + "go DS:1\nenter Scratched\ngo UP:1\nenter 20.00\npress F10\n" + on_job +
                         june + "open INVJOB\npress F2\nexpect at QO\nenter 3\npress F10\n" +
                         told("may be due a credit memo") + "expect @ = Add:\n" + memo +
                         "go QO:1\nenter 1 | RAKE\ngo UP:1\nenter 25.00\npress F10\n" +
                         told("came back from the job already", "N") +
                         "go IN:1\npress Delete Enter\npress F10\n" + on_job + open_job + job("J200") +
                         "expect AP = 805.00\nclick Activity\nexpect BA:2 = -20.00\nexpect BA:3 = -25.00\n"),
            "");
  EXPECT_EQ(accounts()["1230"], -36'00);
  EXPECT_EQ(accounts()["1100"], 805'00);
  EXPECT_EQ(company.check(), "");

  // None of the rakes is left there: 0 is no 1.
  ASSERT_EQ(
      company.play(june + "open INVJOB\npress F2\nexpect at QO\nenter 0\ngo CR:1\nenter 5.00\npress F10\n" +
                   told("quantity of 0 has no value") + "go CR:1\nenter 0\npress F10\n" +
                   told("may be due a credit memo") + "expect @ = Add:\n"),
      "");
  EXPECT_EQ(accounts()["1230"], 0);
  EXPECT_EQ(company.check(), "");

  // Nor has all of the gravel come. A lower price of the vendor's is no reason to give anything back.
  ASSERT_EQ(company.play(june +
                         "open VB\npress F2\nexpect @ = Select:\ngo UP:1\nenter 280.00\n"
                         "press F10\nexpect @ = Add:\npress F2\nexpect @ = Select:\n"
                         "go QO:1\nenter 0.5\npress F10\n" +
                         told("may be due a credit memo") + "expect @ = Add:\n"),
            "");

  // Void, and named for an invoice that is no job's: the job has it no longer.
  ASSERT_EQ(company.play(june + "open ARMEMO\n" + recall("1003") + "press F8\n" +
                         told("un-pay it first", "Y") + told("or delete", "V") + "expect @ = Add:\n"),
            "");
  EXPECT_EQ(occ_count_values(read_job("J200").get(), job::value::invoices), 2);
  ASSERT_EQ(company.play(june + "open ARMEMO\n" + recall("1002") +
                         "click Details\ngo TO\npress Delete Enter\nclick Sale\n"
                         "expect AC:1 = 4040\npress F10\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(occ_count_values(read_job("J200").get(), job::value::invoices), 1);
}

// A rake of 12.00 is back on the shelf.
TEST_F(jobs, cost_less_when_goods_come_back_with_a_credit_memo) {
  EXPECT_EQ(company.play(day() + june + "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1001\n" +
                         "click Sale\ngo QO:1\nenter 1 | RAKE\npress F10\nexpect @ = Add:\n" + open_job +
                         job("J200") + "expect AS = 466.00\nexpect AP = 830.00\n"),
            "");
}

TEST_F(jobs, are_relieved_of_what_a_billed_line_costs_now) {
  ASSERT_EQ(company.play(day()), "");
  ASSERT_EQ(company.play(june +
                         "open VB\npress F2\nexpect @ = Select:\ngo QO:1\npress Ctrl+B\ngo DS:1\n"
                         "enter As agreed\ngo UP:2\nenter 320.00\npress F10\nexpect @ = Add:\n"
                         "open INVJOB\npress F2\nexpect @ = Select:\nexpect at QO\nenter 3\npress F10\n" +
                         told("may be due a credit memo") +
                         "expect @ = Add:\n"
                         "open TIMETICKET\npress F2\nexpect @ = Select:\nclick Jobs\ngo JCS:1\nenter 0\n"
                         "press F10\nexpect @ = Add:\n"),
            "");
  figures now{{"1100", 850'00}, {"4040", -650'00}, {"4060", -200'00},
              {"5040", 356'00}, {"1230", -36'00},  {"2010", -320'00}};
  EXPECT_EQ(accounts(), now);
  EXPECT_EQ(billed("J200"), 750'00);
  EXPECT_EQ(company.check(), "");

  // Its wages cost the job something again, and the rakes were repairs. Then goods from the shelf take their
  // place.
  ASSERT_EQ(
      company.play(
          june + "open TIMETICKET\npress F2\nexpect @ = Select:\nclick Jobs\ngo JCS:1\n"
                 "enter 130.00\npress F10\nexpect @ = Add:\nopen INVJOB\npress F2\n"
                 "expect @ = Select:\nclick Billing\ngo JCS:1\nenter 5060\ngo JSA:1\nenter 4060\npress F10\n"
                 "expect @ = Add:\n"),
      "");
  EXPECT_EQ(accounts()["5060"], 166'00);
  EXPECT_EQ(accounts()["4060"], -300'00);
  EXPECT_EQ(accounts()["1255"], 0);
  ASSERT_EQ(company.play(on_nv("1001") + "go IN:2\nenter RAKE\npress F10\nexpect @ = Add:\n"), "");
  EXPECT_EQ(accounts()["1250"], 36'00);
  EXPECT_EQ(billed("J200"), 650'00);
  EXPECT_EQ(company.check(), "");
}

// Wade was in the shop that day, too: the overtime is there, and nobody is billed for his hours twice.
TEST_F(jobs, have_no_billed_hours_split_by_the_overtime_of_others) {
  ASSERT_EQ(company.play(day()), "");
  EXPECT_EQ(company.play(june +
                         "open TIMETICKET\npress F2\nexpect @ = Select:\ngo DT:1\npress Ctrl+B\n"
                         "go DT:1\nenter 06012026 | 6010 | | | 6\n" +
                         told("Overtime this date", "Y") +
                         "expect UN:1 = 4.00\nexpect UN:2 = 2.00\nexpect UN:3 = 4.00\nexpect UN:4 empty\n"
                         "press F10\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(accounts()["1255"], 0);
}

// Wade's Saturday was billed as 2 hours and 2 of overtime. His Monday had been entered too long: Saturday has
// no overtime, and its customer the same bill.
TEST_F(jobs, keep_billed_overtime_as_a_line_when_it_is_regular_after_all) {
  std::string week = open_job + "enter J1 | Shed\ngo OW\nenter BAKER\npress F10\nexpect @ = Add:\n" +
                     "open TIMETICKET\nenter WADE | 06012026 | 06142026\nenter 06012026 | 6010 | | | 8\n";
  for (int day = 2; day <= 5; ++day) week += "enter 060" + std::to_string(day) + "2026 | | | | 8\n";
  ASSERT_EQ(company.play(week + "go UN:5\npress Home Delete x9\nenter 6\ngo DT:6\n" +
                         "enter 06062026 | 6010+J1 | | | 4\n" + told("Overtime this week", "Y") +
                         "click Jobs\ngo JAM:7\nenter 80.00\npress F10\nexpect @ = Add:\n" + open_job +
                         job("J1") + "click Billing\ngo SA\npress F7\n" + told("Selected for this billing") +
                         "expect screen NV\nexpect GT = 230.00\n"),
            "");
  EXPECT_EQ(accounts()["5060"], 156'00);
  EXPECT_EQ(company.play(june + "open TIMETICKET\npress F2\nexpect @ = Select:\ngo UN:1\n"
                                "press Home Delete x9\nenter 6\nexpect TW = 1,040.00\n"
                                "press F10\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(accounts()["5060"], 130'00);
  EXPECT_EQ(billed("J1"), 230'00);
  EXPECT_EQ(company.check(), "");
}

// All of Saturday had been overtime when it was billed; two of its hours are regular now. They and the others
// are two lines, and the second one only costs the job something, however often its hours and their category
// are typed, also while the invoice is void. Then an hour more is told.
TEST_F(jobs, bill_no_hours_twice_when_some_of_them_are_paid_otherwise) {
  const std::string always = june + "pass make O/T line | Y\npass [Enter] without changing\n",
                    filed = "press F10\nexpect @ = Add:\n";
  std::string week = open_job + "enter J1 | Shed\ngo OW\nenter BAKER\n" + filed +
                     "open TIMETICKET\nenter WADE | 06012026 | 06142026\nenter 06012026 | 6010 | | | 8\n";
  for (int day = 2; day <= 5; ++day) week += "enter 060" + std::to_string(day) + "2026 | | | | 8\n";
  const std::string bill = open_job + job("J1") + "click Billing\ngo SA\npress F7\nexpect screen NV\n",
                    change = always + "open TIMETICKET\npress F2\nexpect @ = Select:\n";
  ASSERT_EQ(company.play(always + week + "enter 06062026 | 6010+J1 | | | 4\n" + filed + bill +
                         "expect GT = 300.00\npress F10\n"),
            "");
  std::string corrections;
  for (const char* typed : {"1\npress Home Delete x9\nenter 6", "6\npress Home Delete x9\nenter 4",
                            "7\npress Home Delete x9\nenter 1", "7\npress Home Delete x9\nenter 2"})
    corrections += change + "go UN:" + typed + "\n" + filed;
  corrections += on_nv("1001") + undone("V") + "expect @ = Add:\n";
  for (const char* typed : {"go UN:7\npress Home Delete x9\nenter 3",
                            "go UN:7\npress Home Delete x9\nenter 2", "click Jobs\ngo CA:7\nenter REPAIR"})
    corrections += change + typed + "\n" + filed;
  corrections += on_nv("1001") + undone("U") + "expect @ = Add:\n";
  ASSERT_EQ(
      company.play("pass be due a credit memo\n" + corrections + bill + "expect GT = 0.00\npress F10\n"), "");
  EXPECT_EQ(accounts()["5060"], 156'00);
  EXPECT_EQ(accounts()["1255"], 0);
  EXPECT_EQ(company.play(change + "go DT:8\nenter 06062026 | 6010+J1 | | | 1\n" + filed + bill +
                         "expect GT = 75.00\n"),
            "");
  EXPECT_EQ(billed("J1"), 375'00);
}

// Ten hours were billed, two of them overtime. What comes on top of them gets a line of its own, and is on
// the next bill; what was taken off by mistake comes back.
TEST_F(jobs, have_no_hours_added_to_those_that_were_billed) {
  const std::string always = june + "pass make O/T line | Y\npass [Enter] without changing\n",
                    filed = "press F10\nexpect @ = Add:\n",
                    change = always + "open TIMETICKET\npress F2\nexpect @ = Select:\n",
                    hours = change + "go UN:1\npress Home Delete x9\nenter ",
                    bill = open_job + job("J1") + "click Billing\ngo SA\npress F7\nexpect screen NV\n";
  ASSERT_EQ(
      company.play(always + open_job + "enter J1 | Shed\ngo OW\nenter BAKER\n" + filed +
                   "open TIMETICKET\nenter WADE | 06012026 | 06142026\n" +
                   "enter 06012026 | 6010+J1 | | | 10\n" + filed + bill + "expect GT = 750.00\npress F10\n"),
      "");
  EXPECT_EQ(company.play(hours + "12\npress F10\n" + told("Un-bill it first") + told("Nothing was changed") +
                         "press F6\n" + hours + "9\npress F10\n" + told("be due a credit memo") +
                         "expect @ = Add:\n"),
            "");
  EXPECT_EQ(billed("J1"), 750'00);  // as the invoice says
  EXPECT_EQ(company.play(hours + "10\n" + filed), "");
  EXPECT_EQ(billed("J1"), 750'00);
  EXPECT_EQ(company.play(change + "go DT:3\nenter 06012026 | 6010+J1 | | | 2\n" + filed + bill +
                         "expect GT = 150.00\n"),
            "");
  EXPECT_EQ(billed("J1"), 900'00);

  // Of the next day six hours were billed. Two more are overtime, until the shop's two hours of that day go.
  ASSERT_EQ(
      company.play(change + "go DT:4\nenter 06022026 | 6010 | | | 2\nenter 06022026 | 6010+J1 | | | 6\n" +
                   filed + bill + "expect GT = 450.00\n" + change +
                   "go UN:5\npress Home Delete x9\nenter 8\n" + filed),
      "");
  EXPECT_EQ(company.play(change + "go UN:4\npress Ctrl+Delete\n" + filed + bill + "expect GT = 150.00\n"),
            "");
  EXPECT_EQ(billed("J1"), 1'500'00);
  EXPECT_EQ(company.check(), "");
}

// Nothing was billed yet. What was agreed for the first hours is no reason to charge less for the others.
TEST_F(jobs, are_charged_as_usual_for_hours_that_are_corrected_beside_an_agreed_price) {
  EXPECT_EQ(company.play(open_job + "enter J1 | Shed\ngo OW\nenter BAKER\npress F10\nexpect @ = Add:\n" +
                         "open TIMETICKET\nenter WADE | 06012026 | 06142026\n" +
                         "enter 06012026 | 6010+J1 | | | 3\ngo DT:2\nenter 06012026 | 6010+J1 | | | 3\n" +
                         "click Jobs\ngo JAM:1\nenter 500\ngo JAM:2\nenter 0\n" +
                         "go UN:2\npress Home Delete x9\nenter 4\nexpect JAM:2 = 300.00\n"),
            "");
}

// One of three billed rakes has a line of its own, and its item is typed again. Then that line has three.
TEST_F(jobs, bill_goods_that_are_added_to_those_that_left_a_billed_line) {
  const std::string filed = "press F10\nexpect @ = Add:\n",
                    bill = open_job + job("J1") + "click Billing\ngo SA\npress F7\n" +
                           told("Selected for this billing") + "expect screen NV\n",
                    change = june + "open INVJOB\npress F2\nexpect @ = Select:\n";
  EXPECT_EQ(company.play(open_job + "enter J1 | Shed\ngo OW\nenter BAKER\n" + filed +
                         "open INVJOB\nenter 3 | RAKE | 1230+J1\n" + filed + bill +
                         "expect GT = 60.00\npress F10\n" + change +
                         "go QO:1\nenter 2\ngo QO:1\npress Ctrl+G\ngo QO:2\nenter 1\n" + filed + change +
                         "go IN:2\npress Home Shift+End\nenter RAKE\ngo QO:2\nenter 3\n" + filed + bill +
                         "expect GT = 40.00\n"),
            "");
  EXPECT_EQ(billed("J1"), 100'00);
  EXPECT_EQ(company.check(), "");
}

// Their customer reads what he has got. Words that were typed on the bill stay.
TEST_F(jobs, are_billed_in_the_words_of_their_charges_when_those_are_put_right_later) {
  const std::string filed = "press F10\nexpect @ = Add:\n";
  EXPECT_EQ(
      company.play(
          open_job + "enter J1 | Shed\ngo OW\nenter BAKER\n" + filed +
          "open INVJOB\nenter 3 | RAKE | 1230+J1\nenter 1 | SHOVEL | 1230+J1\nenter 2 | MULCH | 1230+J1\n" +
          "go DS:3\npress Home Shift+End Delete Enter\nexpect DS:3 empty\n" + filed + open_job + job("J1") +
          "click Billing\ngo SA\npress F7\n" + told("Selected for this billing") +
          "expect screen NV\ngo DS:3\npress Home Shift+End\nenter As agreed\n" + filed + june +
          "open INVJOB\npress F2\nexpect @ = Select:\ngo IN:1\nenter HOSE\ngo IN:2\n"
          "enter GLOVES\ngo DS:3\nenter For the beds\npress F10\n" +
          told("has billed another amount") +
          "expect @ = Add:\nopen NV\npress F2\nexpect DS:2 = Rubber hose, 75 ft\nexpect DS:3 = As agreed\n"
          "expect DS:4 = For the beds\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Four hours and five loads were billed, and divided. Of the seven hours and eight loads that are told then,
// three of each are on the next bill. While the first one is void, that bill doesn't charge for the others.
TEST_F(jobs, are_billed_what_is_added_to_the_parts_of_a_billed_line) {
  const std::string filed = "press F10\nexpect @ = Add:\n",
                    bill = "pass [Enter] without changing\n" + open_job + job("J1") +
                           "click Billing\ngo SA\npress F7\nexpect screen NV\n",
                    ticket = june + "open TIMETICKET\npress F2\nexpect @ = Select:\n",
                    purchase = june + "open VB\npress F2\nexpect @ = Select:\n",
                    again = "\npress Home Shift+End\nenter ";
  ASSERT_EQ(company.play(open_job + "enter J1 | Shed\ngo OW\nenter BAKER\n" + filed +
                         "open TIMETICKET\nenter WADE | 06012026 | 06142026\n" +
                         "enter 06012026 | 6010+J1 | | | 4\n" + filed +
                         "open VB\nenter IRONWOOD | IW-9 | 5\ngo DS:1\nenter Gravel | 30.00\ngo AC:1\n" +
                         "enter 5100+J1\nclick Jobs\ngo JAM:1\nenter 25\n" + filed + bill +
                         "expect GT = 500.00\npress F10\n"),
            "");
  ASSERT_EQ(company.play(ticket + "go UN:1" + again + "2\ngo UN:1\npress Ctrl+G\n" + filed + purchase +
                         "go QO:1" + again + "3\ngo QO:1\npress Ctrl+G\ngo QO:2" + again + "2\n" + filed +
                         ticket + "go UN:1" + again + "3\ngo UN:2" + again + "4\n" + filed + purchase +
                         "go QO:2" + again + "5\n" + filed + bill + "expect GT = 345.00\npress F10\n"),
            "");
  EXPECT_EQ(billed("J1"), 845'00);
  EXPECT_EQ(accounts()["1250"], 0);
  EXPECT_EQ(company.check(), "");
  EXPECT_EQ(company.play(on_nv("1001") + undone("V") + "expect @ = Add:\n" + bill + "expect GT = 500.00\n"),
            "");
}

// The vendor's bill of 3,000.00 was for two phases, and then he has corrected the second by 500.00. While the
// first sales invoice is void, somebody bills that phase: the whole isn't charged once more.
TEST_F(jobs, are_billed_once_for_a_purchase_whose_amount_is_divided) {
  const std::string filed = "press F10\nexpect @ = Add:\n",
                    page = "pass [Enter] without changing\n" + open_job + job("J1") + "click Billing\n",
                    bill = page + "go SA\npress F7\nexpect screen NV\n",
                    purchase = june + "open VB\npress F2\nexpect @ = Select:\n",
                    again = "\npress Home Shift+End\nenter ";
  ASSERT_EQ(company.play(open_job + "enter J1 | Shed\ngo OW\nenter BAKER\n" + filed +
                         "open VB\nenter IRONWOOD | IW-9 | 1\ngo DS:1\nenter Roofing | 3000.00\ngo AC:1\n" +
                         "enter 5100+J1\nclick Jobs\ngo JAM:1\nenter 25\n" + filed + bill +
                         "expect GT = 4000.00\npress F10\n" + purchase + "go UP:1" + again +
                         "2000\ngo QO:1\npress Ctrl+G\ngo UP:2" + again + "1000\n" + filed + page +
                         "expect BBA:2 = 0.00\n" + purchase + "go UP:2" + again + "1500\n" + filed + bill +
                         "expect GT = 666.67\n"),
            "");
  EXPECT_EQ(billed("J1"), 4666'67);
  EXPECT_EQ(accounts()["1250"], 0);
  EXPECT_EQ(company.check(), "");
  EXPECT_EQ(company.play(on_nv("1002") + undone("D") + "expect @ = Add:\n" + on_nv("1001") + undone("V") +
                         "expect @ = Add:\n" + page +
                         "go BBL:2\npress F7\nexpect screen NV\nexpect GT = 2000.00\n" + on_nv("1001") +
                         undone("U") + told("have changed since the invoice was voided") +
                         told("Nothing was changed")),
            "");
}

// Their customer owes what was agreed, though the vendor's price was typed wrong, and has fallen. Marco's
// hours have no price either: three of them cost what was agreed for four.
TEST_F(jobs, are_billed_anew_as_agreed_for_what_was_corrected) {
  const std::string filed = "press F10\nexpect @ = Add:\n", again = "press Home Shift+End\nenter ",
                    bill = "pass [Enter] without changing\n" + open_job + job("J1") +
                           "click Billing\ngo SA\npress F7\nexpect screen NV\nexpect GT = 4500.00\n",
                    price = june + "open VB\npress F2\nexpect @ = Select:\ngo UP:1\n" + again;
  EXPECT_EQ(company.play(open_job + "enter J1 | Shed\ngo OW\nenter BAKER\n" + filed +
                         "open VB\nenter IRONWOOD | IW-9 | 1\ngo DS:1\nenter Roofing | 3000.00\ngo AC:1\n" +
                         "enter 5100+J1\nclick Jobs\ngo JAM:1\nenter 4000.00\n" + filed +
                         "open TIMETICKET\nenter MARCO | 06012026 | 06142026\n" +
                         "enter 06012026 | 6010+J1 | | | 4\nclick Jobs\ngo JAM:1\nenter 500.00\n" + filed +
                         bill + "press F10\n" + price + "30000\n" + filed + price + "2900\n" + filed + june +
                         "open TIMETICKET\npress F2\nexpect @ = Select:\ngo UN:1\n" + again + "3\n" + filed +
                         on_nv("1001") + undone("V") + "expect @ = Add:\n" + bill),
            "");
}

// What part of the agreed price would each have? A copy of the whole line is a charge of its own, and stays
// one when the vendor's price falls.
TEST_F(jobs, have_no_line_divided_that_was_billed_at_an_agreed_price) {
  const std::string filed = "press F10\nexpect @ = Add:\n", again = "\npress Home Shift+End\nenter ",
                    bill = "pass [Enter] without changing\n" + open_job + job("J1") +
                           "click Billing\ngo SA\npress F7\nexpect screen NV\nexpect GT = ",
                    purchase = june + "open VB\npress F2\nexpect @ = Select:\n",
                    copied = "go UP:1" + again + "2000\ngo QO:1\npress Ctrl+G\n",
                    costs = "go UP:2" + again + "1000\n",
                    divided = copied + told("pays 4,000.00 for this line", "Y") + costs,
                    ticket = june + "open TIMETICKET\npress F2\nexpect @ = Select:\n",
                    refused =
                        "press F10\n" + told("can't be divided") + told("Nothing was changed") + "press F6\n";
  ASSERT_EQ(company.play(open_job + "enter J1 | Shed\ngo OW\nenter BAKER\n" + filed + "enter J2 | Barn\n" +
                         "go OW\nenter BAKER\n" + filed +
                         "open VB\nenter IRONWOOD | IW-9 | 1\ngo DS:1\nenter Roofing | 3000.00\ngo AC:1\n" +
                         "enter 5100+J1\nclick Jobs\ngo JAM:1\nenter 4000.00\n" + filed +
                         "open TIMETICKET\nenter MARCO | 06012026 | 06142026\n" +
                         "enter 06012026 | 6010+J1 | | | 4\nclick Jobs\ngo JAM:1\nenter 500.00\n" + filed +
                         bill + "4500.00\npress F10\n"),
            "");
  EXPECT_EQ(company.play(purchase + divided + refused + purchase + divided + "go AC:2" + again +
                         "5100+J2\ngo QO:1\n" + refused + ticket + "go UN:1" + again +
                         "3\ngo UN:1\npress Ctrl+G\n" + told("as much again", "Y") + "go UN:2" + again +
                         "1\n" + refused),
            "");
  EXPECT_EQ(
      company.play(purchase + "go QO:1\npress Ctrl+G\n" + told("as much again", "Y") + filed + purchase +
                   "go UP:1" + again + "2900\n" + filed + bill + "4000.00\npress F10\n" + on_nv("1002") +
                   undone("D") + "expect @ = Add:\n" + purchase + "go QO:2\npress Ctrl+Delete\n" + filed),
      "");
  // Without its bill the line may be divided. Its customer pays what was agreed once.
  EXPECT_EQ(company.play(on_nv("1001") + undone("V") + "expect @ = Add:\n" + purchase + copied +
                         told("as much again", "N") + costs + filed + bill + "4500.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// At a margin the customer would pay more for what the vendor's bill comes to in truth: the clerk is told.
TEST_F(jobs, tell_that_a_purchase_was_billed_before_its_price_was_corrected) {
  const std::string filed = "press F10\nexpect @ = Add:\n",
                    bill = "pass [Enter] without changing\n" + open_job + job("J1") +
                           "click Billing\ngo SA\npress F7\nexpect screen NV\nexpect GT = ";
  EXPECT_EQ(company.play(open_job + "enter J1 | Shed\ngo OW\nenter BAKER\n" + filed +
                         "open VB\nenter IRONWOOD | IW-9 | 1\ngo DS:1\nenter Roofing | 3000.00\ngo AC:1\n" +
                         "enter 5100+J1\nclick Jobs\ngo JAM:1\nenter 25\n" + filed + bill +
                         "4000.00\npress F10\n" + june + "open VB\npress F2\nexpect @ = Select:\ngo UP:1\n" +
                         "press Home Shift+End\nenter 3300\npress F10\n" + told("Un-bill the line") +
                         "expect @ = Add:\n" + on_nv("1001") + undone("V") + "expect @ = Add:\n" + bill +
                         "4400.00\n"),
            "");
}

// Four loads were billed. Two of them have a line of their own, which had four by mistake when that was
// billed.
TEST_F(jobs, bill_no_load_again_of_which_another_bill_had_too_many) {
  const std::string filed = "press F10\nexpect @ = Add:\n", again = "press Home Shift+End\nenter ",
                    bill = "pass [Enter] without changing\n" + open_job + job("J1") +
                           "click Billing\ngo SA\npress F7\nexpect screen NV\nexpect GT = ",
                    purchase = june + "open VB\npress F2\nexpect @ = Select:\ngo QO:";
  EXPECT_EQ(company.play(open_job + "enter J1 | Shed\ngo OW\nenter BAKER\n" + filed +
                         "open VB\nenter IRONWOOD | IW-9 | 4\ngo DS:1\nenter Gravel | 750.00\ngo AC:1\n" +
                         "enter 5100+J1\nclick Jobs\ngo JAM:1\nenter 25\n" + filed + bill +
                         "4000.00\npress F10\n" + purchase + "1\n" + again + "2\ngo QO:1\npress Ctrl+G\n" +
                         filed + purchase + "2\n" + again + "1\npress F10\n" +
                         told("may be due a credit memo") + "expect @ = Add:\n" + purchase + "2\n" + again +
                         "4\n" + filed + bill + "2000.00\npress F10\n" + purchase + "2\n" + again + "2\n" +
                         "press F10\n" + told("may be due a credit memo") + "expect @ = Add:\n" +
                         on_nv("1002") + undone("V") + "expect @ = Add:\n" + bill + "0.00\npress F10\n" +
                         on_nv("1001") + undone("V") + "expect @ = Add:\n" + bill + "4000.00\n"),
            "");
}

// An hour too many was billed, which a memo or a corrected invoice gives back. No other bill does so again,
// and the job shows that more is billed than its lines are worth.
TEST_F(jobs, are_billed_again_in_full_beside_hours_that_were_taken_off) {
  const std::string filed = "press F10\nexpect @ = Add:\n",
                    bill = "pass [Enter] without changing\n" + open_job + job("J1") +
                           "click Billing\ngo SA\npress F7\nexpect screen NV\n",
                    ticket = june + "open TIMETICKET\npress F2\nexpect @ = Select:\n";
  EXPECT_EQ(
      company.play(open_job + "enter J1 | Shed\ngo OW\nenter BAKER\n" + filed +
                   "open TIMETICKET\nenter WADE | 06012026 | 06142026\n" +
                   "enter 06012026 | 6010+J1 | | | 4\n" + filed + bill + "expect GT = 300.00\n" + ticket +
                   "go DT:2\nenter 06022026 | 6010+J1 | | | 3\n" + filed + bill + "expect GT = 225.00\n" +
                   ticket + "go UN:1\npress Home Shift+End\nenter 3\npress F10\n" +
                   told("be due a credit memo") + "expect @ = Add:\n" + on_nv("1002") + undone("V") +
                   "expect @ = Add:\n" + bill + "expect GT = 225.00\n" + open_job + job("J1") +
                   "expect AC = 450.00\nexpect AP = 525.00\n"),
      "");
}

TEST_F(jobs, are_relieved_of_labor_only_while_its_entry_stands) {
  ASSERT_EQ(company.play(foreman::first_day()), "");
  const std::string entry = june + "open JN\npress F2\nexpect @ = Select:\n";
  ASSERT_EQ(company.play(entry + undone("V") + "expect @ = Add:\n" + open_job + job("J200") +
                         "click Billing\n" + told("has open POs") + "go BBL:3\npress F7\n" +
                         told("Selected for this billing") + "expect screen NV\nexpect GT = 200.00\n"),
            "");
  EXPECT_EQ(accounts()["1255"], 0);
  EXPECT_EQ(accounts()["5060"], 0);
  ASSERT_EQ(company.play(entry + undone("U") + "expect @ = Add:"), "");
  EXPECT_EQ(accounts()["1255"], 0);
  EXPECT_EQ(accounts()["5060"], 130'00);
  ASSERT_EQ(company.play(entry + undone("V") + told("has billed this to a job") +
                         told("Nothing was changed") + "press F6\n"),
            "");
  EXPECT_EQ(accounts()["5060"], 130'00);
  EXPECT_EQ(company.check(), "");
}

// Gravel that is paid by check is no cost of the job, and Ruth Baker would never be billed for it.
TEST_F(jobs, are_not_charged_by_checks_and_entries_as_the_clerk_is_told) {
  const std::string why = "isn't charged to job J1", no = "press F10\n" + told(why, "N"),
                    yes = "press F10\n" + told(why, "Y"), check_filed = "expect NM empty\n",
                    entry_filed = "expect DR:1 empty\n";
  EXPECT_EQ(
      company.play(open_job + "enter J1 | Shed\ngo OW\nenter BAKER\npress F10\nexpect @ = Add:\n" +
                   "open CD\nenter OLDMILL\ngo DS:1\nenter Gravel | 50.00\ngo AC:1\n" +
                   "press Home Shift+End\nenter 5100+J1\n" + no + "expect at AC:1\n" + yes + check_filed +
                   "press F2\nexpect @ = Select:\ngo ME\nenter For the shed\npress F10\n" + check_filed +
                   "open JN\nenter 5100+J1 | 40.00 | Gravel | 5100\n" + yes + entry_filed +
                   "enter 5040+J1 | 9.00 | Written off | 1250+J1\npress F10\n" + entry_filed),
      "");
}

// The purchase is in the open period, and the invoice that has billed it isn't.
TEST_F(jobs, keep_what_was_billed_in_a_closed_period) {
  ASSERT_EQ(company.play(day()), "");
  ASSERT_EQ(company.play(on_nv("1001") +
                         "go DT\npress Home Shift+End\nenter 07012026\npress F10\nexpect @ = Add:\n"),
            "");
  ASSERT_TRUE(put_user({"DANA",
                        "",
                        {area::purchases | area::inventory | area::jobs},
                        {{area::purchases, right_to::purchase_invoices, may::open | may::edit | may::refile}},
                        true,
                        address_of(T_NAME, "DANA")},
                       "secret"));
  set_period(db, date_text_to_day("06012026"), date_text_to_day("06302026"));
  put_setting(db, "LOCK PERIOD", "Y");
  EXPECT_EQ(company.play(june + "open VB\npress F2\nexpect @ = Select:\ngo UP:1\nenter 320.00\npress F10\n" +
                             told("Invoice 1001, which has billed this") + told("has not been filed"),
                         "DANA"),
            "");
  EXPECT_EQ(accounts(), sold);
}

// Rakes came at 260.00 by mistake, and some went to the job since. Their invoice can't change any more, or
// somebody has it open: who puts the bill right needn't wait for him.
TEST_F(jobs, leave_an_invoice_as_it_is_when_goods_it_has_billed_cost_less) {
  record_ptr settings(rconel(db, defaults::record));
  occ_put_text(settings.get(), defaults::text::settings, defaults::settings::costing, "3");
  ASSERT_TRUE(rcwrtd(db, settings));
  const std::string bill = june + "open VB\n", done = "press F10\nexpect @ = Add:\n";
  ASSERT_EQ(
      company.play(bill + "enter IRONWOOD\ngo QO:1\nenter 10 | RAKE\ngo UP:1\nenter 260.00\n" + done +
                   open_job + "enter J1 | Shed\ngo OW\nenter BAKER\n" + done +
                   "open INVJOB\nenter 4 | RAKE | 1230+J1\nclick Billing\ngo JAM:1\nenter 100.00\n" + done +
                   open_job + job("J1") + "click Billing\ngo SA\npress F7\n" +
                   told("Selected for this billing") + "expect screen NV\ngo DT\nenter 05312026\n" + done),
      "");
  const amount cost = accounts()["5040"];
  const auto put_right = [&](const char* price) {
    return company.play(bill + "go VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter " + price + "\n" +
                        done);
  };
  {
    const record_ptr open = lock_of(db, T_INVOICE, address_of(T_INVOICE, "1001"));
    EXPECT_EQ(put_right("100.00"), "");
  }
  EXPECT_EQ(accounts()["5040"], cost);
  set_period(db, date_text_to_day("06012026"), date_text_to_day("06302026"));
  EXPECT_EQ(put_right("26.00"), "");
  EXPECT_EQ(accounts()["5040"], cost);
  EXPECT_EQ(company.check(), "");
}

TEST_F(jobs, release_a_line_by_hand_and_close_only_when_all_is_settled) {
  ASSERT_EQ(company.play(day()), "");
  ASSERT_EQ(
      company.play(open_job + job("J200") + "click Billing\n" + told("has open POs") + "go BBL:1\n" +
                   told("Do you want to un-bill this line", "Y") +
                   told("will be un-billed immediately", "Y") + "expect BBL:1 empty\nexpect BBL:2 = B\n"),
      "");
  EXPECT_EQ(billed("J200"), 650'00);
  EXPECT_EQ(accounts()["1250"], 48'00);
  EXPECT_EQ(company.check(), "");

  // Billed again, the rakes leave the work in progress once, whatever happens to the first invoice.
  ASSERT_EQ(company.play(on_nv("1001") + "go TX:2\nenter N\npress F10\nexpect @ = Add:\n" + open_job +
                         job("J200") + "click Billing\n" + told("has open POs") + "go SA\npress F7\n" +
                         told("Selected for this billing: $100.00") + "expect screen NV\n"),
            "");
  EXPECT_EQ(accounts()["1250"], 0);
  ASSERT_EQ(company.play(on_nv("1002") + undone("D") + "expect @ = Add:"), "");
  EXPECT_EQ(accounts()["1250"], 48'00);
  const std::string close = "go FL\nenter 1\n";
  ASSERT_EQ(
      company.play(open_job + job("J200") + close + told("This job has open sub-jobs. It can't be closed.") +
                   "expect FL empty\n" + job("J200-1-1") + close + kept + job("J200-1") + close + kept +
                   job("J200") + close + told("This job has un-billed items. Close anyway", "Y") + kept +
                   job("J200") + "go TI\nenter Shed\n" + told("Job is closed. Re-open to edit.") +
                   "expect TI = Barn for Baker\ngo FL\npress Backspace\npress F10\nexpect @ = Add:\n" +
                   job("J200") + "go FL\nenter Closed\npress F10\n" + told("CLOSED means nothing here") +
                   "press Ctrl+A Delete F10\nexpect @ = Add:\n"),
      "");
  EXPECT_EQ(fixed_int(read_job("J200").get(), job::fixed::flags), 0);

  EXPECT_EQ(company.play(open_job + job("J200") + "press F8\n" + told("This job has activity", "Y") +
                         told("Delete all sub-jobs too", "Y") +
                         told("$48.00 of its costs aren't billed", "N") + "expect TI = Barn for Baker\n"),
            "");
  EXPECT_TRUE(read_job("J200"));
}

TEST_F(jobs, are_estimated_at_their_customers_prices_without_the_lines_that_were_deleted) {
  EXPECT_EQ(company.play("open JOB\nenter J1\nenter Barn\nclick Estimate\ngo QO:1\nenter 2 | RAKE\ngo QO:2\n"
                         "enter 1 | HOSE\nexpect EST = 80.00\ngo QO:1\npress Ctrl+G\nexpect EST = 120.00\n"
                         "press Ctrl+Delete Ctrl+Delete\nexpect EST = 40.00\n"
                         "click Job\ngo OW\nenter VALLEY\nclick Estimate\ngo IN:1\nenter RAKE\n"
                         "expect UP:1 = 18.50\ngo IN:1\nenter HOSE\nexpect EST = 37.00\n"),
            "");
  // A typed price and text stay when a mistyped item is put right, also on a filed job. The usual price
  // follows the quantity.
  const std::string mistyped = "go IN:1\nenter HOSE\ngo IN:1\nenter RAKE\n";
  EXPECT_EQ(company.play("open JOB\nenter J2\nenter Barn\nclick Estimate\ngo QO:1\nenter 2 | RAKE\n" +
                         mistyped + "expect UP:1 = 20.00\ngo UP:1\nenter 15.21\ngo DS:1\nenter For leaves\n" +
                         kept + open_job + job("J2") + "click Estimate\n" + mistyped +
                         "expect EST = 30.42\nexpect DS:1 = For leaves\n"),
            "");
  // Several are put right one after the other. Where nothing was found, the next item has its own price.
  EXPECT_EQ(
      company.play(open_job +
                   "enter J3\nenter Barn\nclick Estimate\ngo QO:1\nenter 1 | RAKE\ngo UP:1\n"
                   "enter 15.21\ngo QO:2\nenter 1 | SHOVEL\ngo UP:2\nenter 17.17\ngo IN:1\nenter HOSE\n"
                   "go IN:2\nenter HOSE\ngo IN:1\nenter RAKE\ngo IN:2\nenter SHOVEL\n"
                   "expect EST = 32.38\ngo QO:3\nenter 1 | SHOVEL\ngo IN:3\ntype XXYY\npress Enter Esc\n" +
                   told("add it now", "N") + "go IN:3\nenter GLOVES\nexpect UP:3 = 5.00\n"),
      "");
}

// Greenway has a price of its own for mulch, Valley View 5% off its price of all feed, and gloves are on
// sale.
TEST_F(jobs, are_for_the_prices_that_their_customers_invoices_have) {
  ASSERT_EQ(company.play(june + "open INVENTORY\nenter GLOVES\nclick Prices\ngo PROMO\nenter 3.99\n"
                                "go FROM\nenter 06012026\ngo TO\nenter 06302026\npress F10\n"),
            "");
  EXPECT_EQ(company.play(open_job +
                         "enter J1 | Garden\ngo OW\nenter GREEN\nclick Estimate\ngo QO:1\n"
                         "enter 10 | MULCH\nexpect UP:1 = 4.25\ngo QO:2\nenter 1 | GLOVES\n"
                         "expect UP:2 = 3.99\n" +
                         kept +
                         "enter J2 | Stable\ngo OW\nenter VALLEY\nclick Estimate\ngo QO:1\n"
                         "enter 40 | FEED\nexpect UP:1 = 13.30\n" +
                         kept + "enter J3 | Beds\ngo OW\nenter OAKS\n" + kept +
                         "open INVJOB\nenter 10 | MULCH | 1220+J1\nexpect JAM:1 = 42.50\n"
                         "enter 40 | FEED | 1210+J2\nexpect JAM:2 = 532.00\n"
                         "enter 2 | GLOVES | 1230+J2\nexpect JAM:3 = 7.98\ngo DT\nenter 07012026\n"
                         "expect JAM:3 = 9.20\ngo QO:4\nenter 15 | VS101 | 1200+J3\nexpect JAM:4 = 42.60\n"),
            "");
}

TEST_F(jobs, that_are_made_from_a_class_are_estimated_at_their_customers_prices) {
  EXPECT_EQ(company.play("open JOB\nenter K1 | Patio\ngo FL\nenter 5\nclick Estimate\ngo QO:1\n"
                         "enter 10 | MULCH\nexpect UP:1 = 5.00\ngo QO:2\nenter 2 | MULCH\ngo UP:2\n"
                         "enter 5.50\npress F10\nexpect @ = Add:\nclose\n"
                         "open JOB\nenter J1 | Garden\ngo OW\nenter GREEN\ngo SJ:1\nenter K1\npress F10\n"
                         "expect @ = Add:\ngo NU\nenter J1-1\nexpect @ = Select:\nclick Estimate\n"
                         "expect UP:1 = 4.25\nexpect UP:2 = 5.50\n"),
            "");
}

TEST_F(jobs, that_are_copied_are_estimated_at_the_prices_of_the_next_customer) {
  const std::string copy = open_job + job("J1") + "press Alt+F10\n" + told("Copy this record", "Y") +
                           "expect OW empty\nexpect TP empty\nexpect EST = 70.42\ngo OW\n";
  EXPECT_EQ(company.play(open_job +
                         "enter J1 | Garden\ngo OW\nenter VALLEY\nclick Estimate\ngo QO:1\n"
                         "enter 2 | RAKE\nexpect UP:1 = 18.50\ngo QO:2\nenter 2 | RAKE\ngo UP:2\n"
                         "enter 15.21\nexpect EST = 67.42\n" +
                         kept + copy + "enter BAKER\nexpect UP:1 = 20.00\nexpect UP:2 = 15.21\n" +
                         "expect EST = 70.42\n" + kept + copy +
                         "enter VALLEY\nexpect UP:1 = 18.50\nexpect UP:2 = 15.21\n" + kept + open_job +
                         job("J1") + "expect OW = VALLEY\nexpect EST = 67.42\n"),
            "");
}

TEST_F(jobs, are_for_customers_and_a_copy_begins_with_nothing_charged) {
  ASSERT_EQ(company.play(open_job + "enter J1 | Barn | IRONWOOD\n" + told("Name is not a customer") +
                         "expect at OW\nenter VAL\npress Enter\nexpect OW = VALLEY\ngo OW\nenter PIKE\n" +
                         told("may not charge on account") + "go OW\nenter DUNN\n" +
                         told("hold on all activity", "Y") + kept + day() + open_job + job("J200") +
                         "press Alt+F10\n" + told("Copy this record", "Y") +
                         "expect VBC:1 empty\nexpect WGC:1 empty\ngo TI\nenter Another barn\n" + kept),
            "");
  EXPECT_EQ(company.check(), "");
}

// J2 has neither a sub-job nor a department.
TEST_F(jobs, are_found_by_their_sub_jobs_and_departments_beside_other_keys) {
  const auto by_owner = [](const std::string& job) {
    return "\npress F4\ngo OW\ntype BAKER\npress F4 F3\nexpect NU = " + job + "\npress F3\n" +
           told("At end of file") + open_job;
  };
  EXPECT_EQ(company.play(open_job + "enter J1A\n" + kept +
                         "enter J1\ngo OW\nenter BAKER\ngo GP\nenter .10\ngo SJ:1\nenter J1A\n" + kept +
                         "enter J2\ngo OW\nenter BAKER\n" + kept + "go GP\ntype .10" + by_owner("J1") +
                         "go SJ:1\ntype J1A" + by_owner("J1") + "go SJ:1\ntype <>J1A" +
                         by_owner("J1A\npress F3\nexpect NU = J2")),
            "");
}

TEST_F(jobs, are_scheduled_for_employees) {
  EXPECT_EQ(company.play(open_job + R"(enter J300 | Shed
click Estimate
go SDT:1
enter 06162026
go SEM:1
press Ctrl+Down
expect screen JOBEMP
enter WADE
type GREEN
press F10
message Must be an employee
answer
type GUS
press F10
expect screen JOB
press F10
expect @ = Add:)"),
            "");
  EXPECT_EQ(occ_count_values(read_job("J300").get(), job::value::workers), 2);
}

TEST_F(jobs, form_a_tree_in_which_nobody_is_above_himself) {
  ASSERT_EQ(company.play(open_job + "enter K1 | Pattern\ngo FL\nenter 5\n" + kept +
                         "enter K | Patterns\ngo FL\n"
                         "enter 5\ngo SJ:1\nenter K1\n" +
                         kept + "enter A | House\ngo OW\nenter BAKER\ngo SJ:1\nenter K\n" + kept +
                         "enter B | Garage\ngo OW\nenter MILLER\ngo MJ\nenter A\n"
                         "expect OW = BAKER\nexpect TP = NET 30\n" +
                         kept),
            "");
  EXPECT_EQ(master_of("A-1-1"), "A-1");
  EXPECT_EQ(master_of("B"), "A");
  EXPECT_EQ(fixed_int(read_job("K").get(), job::fixed::bd), 0);

  // A clerk's mistakes
  ASSERT_EQ(company.play(open_job + job("A") + "go MJ\nenter B\n" +
                         told("You can't reference this job. Select a different job number") +
                         "expect MJ empty\ngo SJ:3\nenter A\n" + told("can't be a sub-job to itself") +
                         "expect SJ:3 empty\npress F6\n" + "enter 12+3\n" +
                         told("Plus is not allowed in the job number") + "enter 1.2\n" +
                         told("Dot is not allowed in the job number") + "enter C | Shed\ngo SJ:1\nenter B\n" +
                         told("This is already a sub-job of another job") +
                         "go FL\nenter 1\ngo SJ:1\nenter J100\npress F10\n" +
                         told("This job has open sub-jobs. It can't be closed.") +
                         "press Delete x9\ngo SJ:1\npress Delete x9\npress F10\nexpect @ = Add:\n" +
                         job("C") + "go TI\ngo NU\ntype A\npress Enter\nexpect TI = House\n"),
            "");

  // B leaves, and the house goes with what lies below it; the patterns stay.
  ASSERT_EQ(company.play(open_job + job("A") + "double-click SJ:1\nexpect NU = A-1\npress F9\n" +
                         "expect NU = A\ngo SJ:2\npress Ctrl+Delete\npress F10\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(master_of("B"), "");
  ASSERT_EQ(company.play(open_job + job("A") + "press F8\n" + told("Delete this record", "Y") +
                         told("This job has sub-jobs. Delete all sub-jobs too", "Y") + "expect @ = Add:\n"),
            "");
  EXPECT_EQ(all(T_JOB).size(), 8u) << "K1, K, B and C beside the four of the company";
}

TEST_F(jobs, have_the_customer_of_their_master_or_their_own_where_that_has_none) {
  EXPECT_EQ(
      company.play(open_job + "enter A | Estate\n" + kept + "enter B | Barn\ngo OW\nenter BAKER\ngo MJ\n" +
                   "enter A\n" + kept + job("A") + "go TI\nenter Whole estate\n" + kept + job("B") +
                   "expect MJ = A\nexpect OW = BAKER\nexpect TP = NET 30\n" + job("A") +
                   "go OW\nenter MILLER\n" + kept + job("B") + "expect OW = MILLER\ngo OW\nenter BAKER\n" +
                   told("Its customer is that of the master job: MILLER") + "expect OW = MILLER\n" + kept),
      "");
}

// Else the barn would be billed to Baker.
TEST_F(jobs, have_their_own_customer_again_without_a_wrong_master) {
  const std::string as_before = "expect OW = MILLER\nexpect TP = 2%10,NET 30\n";
  ASSERT_EQ(company.play(open_job + "enter A | Estate\ngo OW\nenter BAKER\n" + kept +
                         "enter B | Barn\ngo OW\nenter MILLER\ngo MJ\nenter A\nexpect OW = BAKER\ngo MJ\n" +
                         "press Delete x9 Tab\n" + as_before + "go MJ\nenter A\n" + kept +
                         "enter C | Wall of the barn\ngo MJ\nenter B\nexpect OW = BAKER\n" + kept + job("B") +
                         "go MJ\npress Delete x9 Tab\n" + as_before + kept + job("C") + as_before),
            "");
  EXPECT_EQ(company.play(open_job + job("A") + "go SJ:1\nenter B\n" + kept + job("C") +
                         "expect OW = BAKER\n" + job("A") + "go SJ:1\npress Ctrl+Delete\n" + kept + job("B") +
                         as_before + job("C") + as_before),
            "");
}

// They would wait for him, without a word, as long as he has the job open.
TEST_F(jobs, that_a_colleague_is_changing_are_named_to_whoever_buys_for_them_or_bills_them) {
  ASSERT_EQ(company.play(open_job + "go NU\nenter J900\ngo TI\nenter Barn\ngo OW\nenter BAKER\n" + kept), "");
  record_buffer* editing = nullptr;
  ASSERT_EQ(TestLock(db, address_of(T_JOB, "J900"), lock_mode::edit, nullptr, 0, &editing), 0);
  const std::string held = told("User ANNA has this record locked");
  for (const auto& [screen, price] : {std::pair{"VB", "UP"}, {"BQ", "UC"}})
    EXPECT_EQ(
        company.play(june + "open " + screen + "\ngo NM\nenter IRONWOOD\ngo QO:1\nenter 1\ngo DS:1\n" +
                     "enter Gravel\ngo " + price + ":1\nenter 30.00\ngo AC:1\nenter 1250+J900\npress F10\n" +
                     held + "expect DS:1 = Gravel"),
        "");
  EXPECT_EQ(company.play(open_job + job("J900") + "click Billing\npress F7\n" +
                         told("You haven't selected anything", "Y") +
                         told("Enter new billing amount", "100") + held + "expect NU = J900"),
            "");
  rcdmp(editing);
}

// A center of the accounts that was used as a job: what was charged to it comes along.
TEST_F(jobs, are_made_from_the_account_of_an_order) {
  put_setting(db, "FIRM CODE", "GRELMOOR");
  record_ptr centre(rcalc(db, get_global_record()->tables[T_GL][db].number));
  occ_put_text(centre.get(), gl::text::number, 0, ".2001");
  put_fixed_int(centre.get(), gl::fixed::flags, gl::flags::centre);
  rcwrtd(db, centre);
  ASSERT_EQ(company.play(june + "open KO\nenter BAKER\ngo QO:1\nenter 1 | RAKE\ngo SD\nenter 06302026\n"
                                "press F10\nexpect @ = Add:\n"
                                "open TIMETICKET\nenter WADE | 06012026 | 06142026\n"
                                "enter 06012026 | 6010.2001 | 8 | 12\npress Enter F10\nexpect @ = Add:\n"
                                "open VB\nenter IRONWOOD\ngo QO:1\nenter 1\ngo DS:1\nenter Gravel\ngo UP:1\n"
                                "enter 300.00\ngo AC:1\nenter 5100.2001\npress F10\nexpect @ = Add:\n"
                                "open BQ\nenter IRONWOOD\ngo QO:1\nenter 2 | RAKE\ngo AC:1\n"
                                "enter 1230.2001\npress F10\nexpect @ = Add:\n"),
            "");
  ASSERT_EQ(company.play(open_job + "enter .3000\n" + told("Can't find the job") +
                         "enter .2001\nexpect @ = Select:\nexpect NU = 2001\nexpect OW = BAKER\n"
                         "expect WGC:1 = 104.00\nexpect VBC:1 = 300.00\n"
                         "expect BQ:1 = 3001-Ironwood Tool Works\n"),
            "");
  const figures moved{{"1255", 104'00}, {"6010", -104'00}, {"5100", 300'00}, {"2010", -300'00}};
  EXPECT_EQ(accounts(), moved);
}

TEST_F(jobs, open_their_drawings_with_the_reader_that_is_set) {
  const std::string reader = company.folder / "reader";
  std::ofstream(reader) << "#!/bin/sh\necho \"$1\" > \"$(dirname \"$0\")/opened\"\n";
  std::filesystem::permissions(reader, std::filesystem::perms::owner_all);
  std::ofstream(company.folder / "plan.PDF") << "%PDF";
  put_setting(db, "PDF READER", reader.c_str());
  put_setting(db, "PDF FOLDER", company.folder.c_str());
  ASSERT_EQ(
      company.play(open_job + "go PDF\ntype plan\npress F1\nwait 700\ngo PDF\ntype gone.jpg\npress F1\n" +
                   told("PDF file not found")),
      "");
  std::string opened;
  std::getline(std::ifstream(company.folder / "opened"), opened);
  EXPECT_EQ(opened, company.folder / "plan.PDF");
}

// A job is in a report what it is on its screen, also when that was never filed since.
TEST_F(jobs, are_told_to_reports_as_they_stand) {
  ASSERT_EQ(company.play(day()), "");
  static std::vector<std::int64_t> told;
  zex_bind(
      "tell", +[](std::int64_t figure) { told.push_back(figure); });
  char cause[300] = "";
  zex_program* const p = zex_compile(
      "word h\nh = open_select(JOB by NUMBER)\nrestart(h >= \"J200\")\nselect(h)\n"
      "tell(job_cost(find_dma($NUMBER OF JOB$))): tell(job_billed(find_dma($NUMBER OF JOB$)))",
      cause, sizeof cause - 1);
  ASSERT_TRUE(p) << cause;
  zex_run_main(p);
  zex_free(p);
  EXPECT_EQ(told, (std::vector<std::int64_t>{478'00, 850'00}));
}

// Four stations bill lines of the same job and void some of the invoices. Whatever is billed has left the
// work in progress, and nothing else has.
TEST_F(jobs, are_billed_once_by_stations_that_do_so_together) {
  ASSERT_EQ(company.play(foreman::first_day()), "");
  const auto station = [&](int n) {
    foreman clerk{*this, n};
    std::string said;
    for (int turn = 0; turn < 3; ++turn)
      said += company.play(june + clerk.may_hear + "pass Void or delete | V\n" + clerk.bill() +
                           (clerk.roll(2) ? "press F8\n" : ""));
    return said;
  };
  EXPECT_EQ(at_stations(4, station), std::vector<std::string>(4));
  amount open = 0;
  for_each_charging(db, read_job("J200").get(), [&](const charging_document& d) {
    for (const job_charge& line : d.lines) open += line.invoice ? 0 : line.booked;
  });
  EXPECT_EQ(accounts()["1250"] + accounts()["1255"], open);
  EXPECT_FALSE(all(T_INVOICE).empty());
}

}

// Which charges of a job are billed, by which invoice, and when something is put right since.
#include "bookkit/bookkit.h"
#include "jobs.h"
#include "tables/defaults.h"
#include "tables/jn.h"
#include "tests/fixtures/at_stations.h"

namespace {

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

// As any sale that isn't taxed. Their customer lies in Cedar Hollow.
TEST_F(jobs, are_billed_in_the_place_of_their_customer) {
  ASSERT_EQ(company.play(day()), "");
  const auto sale = [&] {
    const record_ptr bill = read(T_INVOICE, "1001");
    return std::tuple(text_in(bill.get(), nv::text::tax_name), fixed_int(bill.get(), nv::fixed::tax_rate),
                      occ_count(journal_of(bill.get()).get(), tj::text::amount));
  };
  const auto filed = sale();
  EXPECT_EQ(std::get<0>(filed), "IA-CEDAR");
  ASSERT_EQ(company.play(on_nv("1001") + undone("V") + "expect @ = Add:\n" + on_nv("1001") + undone("U") +
                         "expect @ = Add:"),
            "");
  EXPECT_EQ(sale(), filed);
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

// A rake is 18.00 for Twin Oaks, and 20.00 for Baker; an hour is 67.50 or 75.00. Whatever was typed stays.
TEST_F(jobs, bill_goods_at_the_prices_of_the_right_customer) {
  const std::string filed = "press F10\nexpect @ = Add:\n";
  EXPECT_EQ(
      company.play(open_job + "enter J1 | Barn | OAKS\n" + filed + "enter J2 | Roof\ngo MJ\nenter J1\n" +
                   "click Estimate\nenter 1 | RAKE\nexpect UP:1 = 18.00\n" + filed +
                   "open INVJOB\nenter 4 | RAKE | +J1\nenter 4 | RAKE | +J2\n" +
                   "enter 4 | RAKE | +J1\nclick Billing\nexpect JAM:1 = 72.00\ngo JAM:3\nenter 100.00\n" +
                   filed + june + "open TIMETICKET\nenter WADE | 06012026 | 06142026\n" +
                   "enter 06012026 | 6010+J1 | | | 9.5\n" + told("Overtime this date", "Y") +
                   "click Jobs\nexpect JAM:1 = 540.00\nexpect JAM:2 = 101.25\n" + filed + open_job +
                   job("J1") + "go OW\nenter BAKER\n" + filed +
                   "open TIMETICKET\npress F2\nexpect @ = Select:\nclick Jobs\n" +
                   "expect JAM:1 = 600.00\nexpect JAM:2 = 112.50\n" +
                   "open INVJOB\npress F2\nexpect @ = Select:\nclick Billing\nexpect JAM:1 = 80.00\n" +
                   "expect JAM:2 = 80.00\nexpect JAM:3 = 100.00\n" + open_job + job("J2") +
                   "click Estimate\nexpect UP:1 = 20.00\n"),
      "");
}

// The mistake is noticed when the bill has gone out.
TEST_F(jobs, bill_the_right_customer_at_his_prices_once_the_wrong_one_s_invoice_is_void) {
  const std::string filed = "press F10\nexpect @ = Add:\n", bill = "click Billing\ngo SA\npress F7\n";
  EXPECT_EQ(
      company.play(open_job + "enter J1 | Barn | OAKS\n" + filed + "open INVJOB\nenter 4 | RAKE | +J1\n" +
                   filed + "open TIMETICKET\nenter WADE | 06012026 | 06142026\n" +
                   "enter 06012026 | 6010+J1 | | | 8\n" + filed + open_job + job("J1") + bill +
                   told("Selected for this billing: $612.00") + "expect screen NV\n" + open_job + job("J1") +
                   "go OW\nenter BAKER\npress F10\n" + told("to its former customer") + "expect @ = Add:\n" +
                   on_nv("1001") + "expect GT = 612.00\n" + undone("V") + "expect @ = Add:\n" + open_job +
                   job("J1") + bill + told("Selected for this billing: $680.00") +
                   "expect screen NV\nexpect NM = BAKER\n"),
      "");
  // Whoever names the wrong one once more, and the right one again, hears nothing untrue of the new invoice.
  EXPECT_EQ(
      company.play(open_job + job("J1") + "go OW\nenter OAKS\npress F10\n" + told("to its former customer") +
                   "expect @ = Add:\n" + open_job + job("J1") + "go OW\nenter BAKER\n" + filed),
      "");
  EXPECT_EQ(company.check(), "");
}

// The roof was begun for Baker, and is named under the barn of Twin Oaks until somebody deletes that.
TEST_F(jobs, bill_goods_at_the_prices_of_their_master_s_customer) {
  const std::string filed = "press F10\nexpect @ = Add:\n";
  EXPECT_EQ(company.play(
                open_job + "enter J1 | Barn | OAKS\n" + filed + "enter J2 | Roof\ngo OW\nenter BAKER\n" +
                "click Estimate\nenter 1 | RAKE\nexpect UP:1 = 20.00\n" + filed +
                "open INVJOB\nenter 4 | RAKE | +J2\nclick Billing\nexpect JAM:1 = 80.00\n" + filed +
                open_job + job("J1") + "go SJ:1\nenter J2\n" + filed +
                "open INVJOB\npress F2\nexpect @ = Select:\nclick Billing\nexpect JAM:1 = 72.00\n" +
                open_job + job("J2") + "click Estimate\nexpect UP:1 = 18.00\n" + "press F9\n" + open_job +
                job("J1") + "press F8\n" + told("Delete anyway", "Y") + told("Delete all sub-jobs too", "N") +
                told("Continue deleting", "Y") + "expect @ = Add:\n" + job("J2") +
                "expect OW = BAKER\nclick Estimate\nexpect UP:1 = 20.00\n" +
                "open INVJOB\npress F2\nexpect @ = Select:\nclick Billing\nexpect JAM:1 = 80.00\n"),
            "");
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

// The second day, and the second load, had been for the hay barn itself, not for its footings. And that load
// was part of a repair.
TEST_F(jobs, have_sales_and_costs_on_the_right_one_when_a_billed_line_was_for_another) {
  const auto jobs_sold = [this] {
    std::multiset<std::string> sold;
    const record_ptr journal = journal_of(read(T_INVOICE, "1001").get());
    for (int n = occ_count(journal.get(), tj::text::amount); n; --n)
      if (const std::string account = name_of(T_GL, occ_value(journal.get(), tj::value::account, n));
          account[0] == '4' || account[0] == '5')
        sold.insert(name_of(T_JOB, occ_value(journal.get(), tj::value::job, n)));
    return sold;
  };
  const std::string filed = "press F10\nexpect @ = Add:\n";
  ASSERT_EQ(company.play(june +
                         "open TIMETICKET\nenter WADE | 06012026 | 06142026\ngo DT\n"
                         "enter 06012026 | +J100 | 8 | 12 |\nenter 06022026 | +J100-1 | 8 | 12 |\n" +
                         filed +
                         "open VB\nenter IRONWOOD\ngo QO:1\nenter 1\ngo DS:1\nenter Gravel\ngo UP:1\n"
                         "enter 100.00\ngo AC:1\nenter 1250+J100-1\ngo QO:2\nenter 1\ngo DS:2\nenter Sand\n"
                         "go UP:2\nenter 50.00\ngo AC:2\nenter 1250+J100-1\nclick Jobs\ngo JAM:1\n"
                         "enter 150.00\ngo JAM:2\nenter 150.00\n" +
                         filed + open_job + job("J100") + "click Billing\ngo IS\ngo SA\npress F7\n" +
                         told("Selected for this billing") + "expect screen NV\n"),
            "");
  EXPECT_EQ(jobs_sold().count("J100-1"), 6u);
  const amount repairs = accounts()["4060"];
  EXPECT_EQ(company.play(june + "open TIMETICKET\nenter WADE\ngo GL:2\npress Home Delete x12\nenter +J100\n" +
                         filed +
                         "open VB\npress F2\nexpect @ = Select:\ngo AC:2\npress Home Delete x12\n"
                         "enter 1250+J100\nclick Jobs\ngo PSA:2\nenter 4060\n" +
                         filed),
            "");
  EXPECT_EQ(accounts()["4060"], repairs - 150'00);
  EXPECT_EQ(jobs_sold().count("J100-1"), 2u);
  EXPECT_EQ(jobs_sold().count("J100"), 6u);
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

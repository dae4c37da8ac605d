// Jobs: what they are charged, estimated and scheduled for.
#include "jobs.h"
#include "tables/tj.h"

namespace {

// Both the invoice and its receipt must balance within a department and not merely as a whole. A
// receivable posted without the job's centre would still bring the document's total to zero, but
// would leave two centres open by the same amount.
TEST_F(jobs, of_a_department_are_owed_to_it) {
  put_setting(db, "MODULES", "4294967295,0");  // with area::first_centre_postings
  // The receipt is filed last because it needs the invoice: F7 on SA selects what is billable and
  // opens NV with it, and CR then finds 1001 with the 100.00 that was agreed as JAM:1.
  ASSERT_EQ(company.play(june +
                         "open JOB\nenter J1\ngo OW\nenter BAKER\ngo GP\nenter .10\npress F10\n"
                         "expect @ = Add:\nopen INVJOB\nenter 4 | RAKE | 1230+J1\nclick Billing\ngo JAM:1\n"
                         "enter 100.00\npress F10\nexpect @ = Add:\n" +
                         open_job + job("J1") + "click Billing\ngo SA\npress F7\n" +
                         told("Selected for this billing") +
                         "expect screen NV\nopen CR\nenter BAKER | 1001\nexpect AM:1 = 100.00\n"
                         "press F10\nexpect @ = Add:\n"),
            "");
  // front() needs a record in each table, so the play above is an ASSERT: had it failed, the test
  // would have ended there and not read from an empty list.
  for (const mlDMA document : {all(T_INVOICE).front(), all(T_CR).front()}) {
    // The place of the journal in an invoice is used for the receipt as well, so both tables have
    // to keep it at the same index. The document itself is a temporary and lives just long enough
    // for the address of its journal to be read.
    const record_ptr journal =
        read_of(db, T_TJ, occ_value(record_ptr(rcred(db, document)).get(), nv::value::journal, 1));
    // Amounts are gathered by the name of their centre. The comparison with empty figures holds
    // only if add() drops a name whose sum has come back to zero, so a centre with 100.00 and
    // -100.00 must leave no entry.
    figures sums;
    // Occurrences of a repeated field count from 1, so the loop runs from the count down to 1 and
    // stops at 0. Index 0 is what this file uses for fields that don't repeat.
    for (int n = occ_count(journal.get(), tj::text::amount); n; --n)
      add(sums, name_of(T_GL, occ_value(journal.get(), tj::value::centre_1, n)),
          number_in(journal.get(), tj::text::amount, n));
    EXPECT_EQ(sums, figures{});
  }
}

// Pike pays cash, and has a receivable account of his own.
TEST_F(jobs, are_owed_by_whoever_buys_for_cash_until_a_receipt_settles_it) {
  // The account is entered first, as PIKE can name 1110 only when it is there. What matters at the
  // end is that CA stays empty on the billed invoice: a cash account there would make the sale
  // paid at once, with nothing left for a receipt to settle.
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
  // Debits are positive, credits negative, and the four sum to zero. The sale is 100.00 from 4040
  // to PIKE's own 1110; the cost is four rakes at 12.00, so 48.00 goes from 1230 to 5040.
  const figures owed{{"1110", 100'00}, {"4040", -100'00}, {"5040", 48'00}, {"1230", -48'00}};
  EXPECT_EQ(accounts(), owed);
  // An invoice that is recalled, changed in a field without money and filed again must not turn
  // into a cash sale on the way. CR still offers the full 100.00, which shows that it is open.
  ASSERT_EQ(company.play(on_nv("1001") + "go OO\nenter Barn\npress F10\nexpect @ = Add:\nopen CR\n"
                                         "enter PIKE | 1001\nexpect AM:1 = 100.00\n"),
            "");
  // Filing again replaces the postings of the invoice. Were they added a second time, each figure
  // would have doubled.
  EXPECT_EQ(accounts(), owed);
  EXPECT_EQ(company.check(), "");

  // Stored bills may have his own terms.
  record_ptr bill = lock_of(db, T_INVOICE, address_of(T_INVOICE, "1001"));
  // The terms are written straight into the stored record, past the screen and whatever it would
  // put there. The record has to be fetched with lock_of because it is written back.
  occ_put_text(bill.get(), nv::text::terms, 0, "CASH");
  rcwrtd(db, bill);
  // Naming BAKER and then PIKE again makes the screen take the terms of the customer anew. They
  // have to come out as DUE ON RECEIPT, so that the stored CASH is gone and the bill remains a
  // receivable.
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
  // Types "+J100" with no account before it, then whatever is told after it, and looks at what
  // AC:1 has become. F9 leaves without filing and the question about abandoning is answered with
  // Y, so one call leaves nothing behind for the next.
  const auto shown = [&](const std::string& head, const std::string& told_after, const std::string& account) {
    return company.play(june + "pass Abandon | Y\nopen " + head + "\ngo AC:1\nenter +J100\n" + told_after +
                        "\nexpect AC:1 = " + account + "+J100\npress F9\n");
  };
  // Invoices and orders have to agree, and SCOPED_TRACE names the screen in a failure, as the four
  // expectations below are the same for both.
  for (const std::string sale : {"NV\ngo NM\nenter BAKER", "KO\ngo NM\nenter BAKER"}) {
    SCOPED_TRACE(sale);
    // With text and a price but no item, the usual account is the general one for sales, 4040.
    EXPECT_EQ(shown(sale + "\ngo DS:1\nenter Advice", "go UP:1\nenter 10.00", "4040"), "");
    // An item that comes after the price moves the line from 4040 to the item's own sales account,
    // 4020 for FEED. The job must survive that change.
    EXPECT_EQ(shown(sale + "\ngo DS:1\nenter Advice", "go UP:1\nenter 10.00\ngo IN:1\nenter FEED", "4020"),
              "");
    // Here the account follows a correction: FEED would give 4020, MULCH gives 4030. An account
    // that was worked out is replaced, unlike one that was typed, such as the 4060 in the next
    // test.
    EXPECT_EQ(shown(sale, "go IN:1\nenter FEED\ngo IN:1\nenter MULCH", "4030"), "");
    // The same correction with the job typed between the two items, so the 4020 was already on the
    // line when "+J100" came.
    EXPECT_EQ(shown(sale + "\ngo IN:1\nenter FEED", "go IN:1\nenter MULCH", "4030"), "");
  }
  // What is bought goes to the stock account of the item and not to its sales account, hence 1230
  // for GLOVES.
  EXPECT_EQ(shown("VB\nenter BARNYARD", "go IN:1\nenter GLOVES", "1230"), "");
  // These have the item before the job, so nothing is told afterwards. INVJOB has no name to
  // enter, which is why its head is the bare screen.
  for (const std::string head : {"VB\nenter BARNYARD", "BQ\nenter BARNYARD", "INVJOB"})
    EXPECT_EQ(shown(head + "\ngo IN:1\nenter FEED", "", "1210"), "") << head;
}

// What goods cost is charged to the job that pays for them, also when they were mistyped.
TEST_F(jobs, are_charged_what_the_right_goods_cost) {
  ASSERT_EQ(company.play(day()), "");
  // HC:1 is the cost side of the line. It has to take the job from AC:1 but the account from the
  // goods: MULCH costs go to 5030. The second case has no goods yet when the job is typed, so
  // there is no cost account that could have received it at that moment.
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
  // The invoice is filed with nothing shipped, recalled and shipped, then recalled once more, and
  // the parts must have the job each time. The last step types 4060 without a job, which has to
  // take the job from the parts as well: HC:2 falls back to 5030.
  EXPECT_EQ(company.play(june + "pass backordered\nopen NV\n" + package + charged +
                         "go QS:1\nenter 0\npress F10\nexpect NM empty\npress F2\ngo QS:1\nenter 1\n" +
                         charged + "press F10\nexpect NM empty\npress F2\n" + charged +
                         "go AC:1\nenter 4060\nexpect HC:2 = 5030\npress F10\nexpect NM empty\n"),
            "");
  // The job is typed on order 2001 alone. The invoice that takes over the order has to bring it to
  // the kit's line and to the costs of the parts.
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

// Each part of this test changes what stands between a job's charges and the invoice that bills
// them. A charge may be relieved from work in progress once, by the line that really bills it.
TEST_F(jobs, charge_no_copy_of_a_line_and_no_line_that_has_changed_while_the_invoice_was_void) {
  ASSERT_EQ(company.play(day()), "");

  // The customer gets three rakes, and once more three: of the four that were charged, three are billed.
  ASSERT_EQ(company.play(on_nv("1001") +
                         "go QO:2\nenter 3\ngo QO:2\npress Ctrl+G\nexpect AM:3 = 75.00\nexpect GT = 900.00\n"
                         "press F10\nexpect @ = Add:\n"),
            "");
  // The whole 48.00 of the four rakes stays relieved, though one rake fewer is billed. Work in
  // progress would be left with 12.00 if only the billed three were counted, and would go below
  // zero if the copied line relieved them again.
  EXPECT_EQ(accounts()["1250"], 0);
  // The four rakes were billed at 100.00 and now stand at 75.00, which brings the job from 750.00
  // to 725.00. The copied line raises the total of the invoice by another 75.00 but isn't the
  // job's: with it the figure would be 800.00.
  EXPECT_EQ(billed("J200"), 725'00);
  EXPECT_EQ(company.check(), "");

  // The copy of the whole invoice is a sale that costs nothing.
  ASSERT_EQ(company.play(on_nv("1001") + "press Alt+F10\n" + told("Copy this record", "Y") +
                         "expect @ = Add:\npress F10\nexpect @ = Add:\n"),
            "");
  // Same as before the copy. An invoice copied together with its ties to the job would have moved
  // the cost of the labor to 5060 a second time.
  EXPECT_EQ(accounts()["5060"], 130'00);
  EXPECT_EQ(accounts()["1250"], 0);
  // The copy goes before the last part, so that 1001 is the only invoice left that could bill the
  // job.
  ASSERT_EQ(company.play(on_nv("1002") + undone("D") + "expect @ = Add:"), "");

  // Another line stands where the gravel was.
  ASSERT_EQ(company.play(on_nv("1001") + undone("V") +
                         "expect @ = Add:\nopen VB\npress F2\n"
                         "expect @ = Select:\ngo QO:1\npress Ctrl+B\ngo DS:1\n"
                         "enter As agreed\npress F10\nexpect @ = Add:\n" +
                         on_nv("1001") + undone("U") + told("have changed since the invoice was voided") +
                         told("Nothing was changed") + "press F6\n"),
            "");
  // Voiding took the billing back. Since one of the charges is no longer what was billed, the
  // invoice can't be restored, and the refusal has to come before anything is posted: neither a
  // part of the 725.00 nor any posting may have returned.
  EXPECT_EQ(billed("J200"), 0);
  EXPECT_EQ(accounts(), charged);
}

// Ruth has brought a rake back, and pays less for another one.
TEST_F(jobs, have_the_credit_memos_of_their_invoices) {
  ASSERT_EQ(company.play(day()), "");
  // No job is typed on these memos. It comes from the invoice that is named in TO, which is why
  // on_job recalls the filed memo and looks for +J200 behind the account.
  const std::string memo = june + "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1001\nclick Sale\n",
                    on_job = "expect @ = Add:\npress F2\nexpect AC:1 = 4040+J200\n";
  // The first memo is text and 20.00, with no goods. Then the rakes on the job go from 4 to 3,
  // which already puts one back into stock; a memo with 1 RAKE would return it twice, so the clerk
  // is asked, declines, and clears the item while the price of 25.00 stays. The job is left with
  // 850.00 - 20.00 - 25.00 = 805.00.
  ASSERT_EQ(company.play(memo + "go DS:1\nenter Scratched\ngo UP:1\nenter 20.00\npress F10\n" + on_job +
                         june + "open INVJOB\npress F2\nexpect at QO\nenter 3\npress F10\n" +
                         told("may be due a credit memo") + "expect @ = Add:\n" + memo +
                         "go QO:1\nenter 1 | RAKE\ngo UP:1\nenter 25.00\npress F10\n" +
                         told("came back from the job already", "N") +
                         "go IN:1\npress Delete Enter\npress F10\n" + on_job + open_job + job("J200") +
                         "expect AP = 805.00\nclick Activity\nexpect BA:2 = -20.00\nexpect BA:3 = -25.00\n"),
            "");
  // Three rakes at 12.00 are still out. -24.00 would mean that the memo had returned the same rake
  // again.
  EXPECT_EQ(accounts()["1230"], -36'00);
  EXPECT_EQ(accounts()["1100"], 805'00);
  EXPECT_EQ(company.check(), "");

  // None of the rakes is left there: 0 is no 1.
  ASSERT_EQ(
      company.play(june + "open INVJOB\npress F2\nexpect at QO\nenter 0\ngo CR:1\nenter 5.00\npress F10\n" +
                   told("quantity of 0 has no value") + "go CR:1\nenter 0\npress F10\n" +
                   told("may be due a credit memo") + "expect @ = Add:\n"),
      "");
  // The job gave back the last three. A quantity of 0 is accepted only after the price of 5.00
  // beside it is cleared, since a price for no goods can't be charged.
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
  // The invoice 1001 and the memo 1002 remain. The voided 1003 must be off the job's list, or its
  // 25.00 would go on being deducted.
  EXPECT_EQ(occ_count_values(read_job("J200").get(), job::value::invoices), 2);
  // Clearing TO cuts the tie through which the memo got its job, so the line falls back to plain
  // 4040 as soon as the invoice is gone, and filing takes the memo off the job.
  ASSERT_EQ(company.play(june + "open ARMEMO\n" + recall("1002") +
                         "click Details\ngo TO\npress Delete Enter\nclick Sale\n"
                         "expect AC:1 = 4040\npress F10\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(occ_count_values(read_job("J200").get(), job::value::invoices), 1);
}

// A rake of 12.00 is back on the shelf.
TEST_F(jobs, cost_less_when_goods_come_back_with_a_credit_memo) {
  // Here the memo itself brings the goods, so both sides fall: the cost from 478.00 to 466.00 by
  // the 12.00 of one rake, the billed amount from 850.00 to 830.00 by its usual price of 20.00.
  EXPECT_EQ(company.play(day() + june + "open ARMEMO\nenter BAKER\nclick Details\ngo TO\nenter 1001\n" +
                         "click Sale\ngo QO:1\nenter 1 | RAKE\npress F10\nexpect @ = Add:\n" + open_job +
                         job("J200") + "expect AS = 466.00\nexpect AP = 830.00\n"),
            "");
}

// Nothing was billed yet. What was agreed for the first hours is no reason to charge less for the others.
TEST_F(jobs, are_charged_as_usual_for_hours_that_are_corrected_beside_an_agreed_price) {
  // An hour is 75.00 for BAKER. The second line was agreed at 0, but when its hours go from 3 to 4
  // it is priced afresh: 4 x 75.00 = 300.00. Neither the 0 nor the 500.00 for the first three
  // hours may serve as a rate.
  EXPECT_EQ(company.play(open_job + "enter J1 | Shed\ngo OW\nenter BAKER\npress F10\nexpect @ = Add:\n" +
                         "open TIMETICKET\nenter WADE | 06012026 | 06142026\n" +
                         "enter 06012026 | 6010+J1 | | | 3\ngo DT:2\nenter 06012026 | 6010+J1 | | | 3\n" +
                         "click Jobs\ngo JAM:1\nenter 500\ngo JAM:2\nenter 0\n" +
                         "go UN:2\npress Home Delete x9\nenter 4\nexpect JAM:2 = 300.00\n"),
            "");
}

// The entry and the invoice can come and go in either order. Cost of sales may show the 130.00 of
// labor only while both stand.
TEST_F(jobs, are_relieved_of_labor_only_while_its_entry_stands) {
  ASSERT_EQ(company.play(foreman::first_day()), "");
  const std::string entry = june + "open JN\npress F2\nexpect @ = Select:\n";
  ASSERT_EQ(company.play(entry + undone("V") + "expect @ = Add:\n" + open_job + job("J200") +
                         "click Billing\n" + told("has open POs") + "go BBL:3\npress F7\n" +
                         told("Selected for this billing") + "expect screen NV\nexpect GT = 200.00\n"),
            "");
  // With the entry void there is no labor in 1255 to take out. Relieving it regardless would leave
  // 1255 at -130.00 and 5060 at 130.00.
  EXPECT_EQ(accounts()["1255"], 0);
  EXPECT_EQ(accounts()["5060"], 0);
  ASSERT_EQ(company.play(entry + undone("U") + "expect @ = Add:"), "");
  // Restoring the entry has to do what the billing couldn't: the 130.00 enters 1255 and leaves it
  // at once for 5060, because the line is billed already.
  EXPECT_EQ(accounts()["1255"], 0);
  EXPECT_EQ(accounts()["5060"], 130'00);
  // Now the same entry can't be voided any more, since an invoice rests on it. The figure below
  // shows that the refusal left the cost where it was.
  ASSERT_EQ(company.play(entry + undone("V") + told("has billed this to a job") +
                         told("Nothing was changed") + "press F6\n"),
            "");
  EXPECT_EQ(accounts()["5060"], 130'00);
  EXPECT_EQ(company.check(), "");
}

// Gravel that is paid by check is no cost of the job, and Ruth Baker would never be billed for it.
TEST_F(jobs, are_not_charged_by_checks_and_entries_as_the_clerk_is_told) {
  // Each script presses F10 and expects the question. N has to bring the clerk back to the line in
  // doubt, Y files the record as it is, and the empty first field shows that it was filed.
  const std::string why = "isn't charged to job J1", no = "press F10\n" + told(why, "N"),
                    yes = "press F10\n" + told(why, "Y"), check_filed = "expect NM empty\n",
                    entry_filed = "expect DR:1 empty\n";
  // A check that was filed with Y isn't asked about again when only its memo changes. The last
  // entry is filed without the question too: it has the job on both sides, 5040+J1 against
  // 1250+J1, and so writes off a cost the job already had.
  EXPECT_EQ(
      company.play(open_job + "enter J1 | Shed\ngo OW\nenter BAKER\npress F10\nexpect @ = Add:\n" +
                   "open CD\nenter OLDMILL\ngo DS:1\nenter Gravel | 50.00\ngo AC:1\n" +
                   "press Home Shift+End\nenter 5100+J1\n" + no + "expect at AC:1\n" + yes + check_filed +
                   "press F2\nexpect @ = Select:\ngo ME\nenter For the shed\npress F10\n" + check_filed +
                   "open JN\nenter 5100+J1 | 40.00 | Gravel | 5100\n" + yes + entry_filed +
                   "enter 5040+J1 | 9.00 | Written off | 1250+J1\npress F10\n" + entry_filed),
      "");
}

TEST_F(jobs, release_a_line_by_hand_and_close_only_when_all_is_settled) {
  ASSERT_EQ(company.play(day()), "");
  // One line is released while the invoice stays: BBL:1 loses its mark and BBL:2 keeps its B.
  ASSERT_EQ(
      company.play(open_job + job("J200") + "click Billing\n" + told("has open POs") + "go BBL:1\n" +
                   told("Do you want to un-bill this line", "Y") +
                   told("will be un-billed immediately", "Y") + "expect BBL:1 empty\nexpect BBL:2 = B\n"),
      "");
  // 750.00 less the 100.00 of the rakes. Their cost, 4 x 12.00, has to return to 1250 at the same
  // time, or the job would carry goods that are neither billed nor in progress.
  EXPECT_EQ(billed("J200"), 650'00);
  EXPECT_EQ(accounts()["1250"], 48'00);
  EXPECT_EQ(company.check(), "");

  // Billed again, the rakes leave the work in progress once, whatever happens to the first invoice.
  ASSERT_EQ(company.play(on_nv("1001") + "go TX:2\nenter N\npress F10\nexpect @ = Add:\n" + open_job +
                         job("J200") + "click Billing\n" + told("has open POs") + "go SA\npress F7\n" +
                         told("Selected for this billing: $100.00") + "expect screen NV\n"),
            "");
  // The first invoice was filed again after the line was released, and the second one bills it. If
  // both relieved the rakes, this would be -48.00.
  EXPECT_EQ(accounts()["1250"], 0);
  ASSERT_EQ(company.play(on_nv("1002") + undone("D") + "expect @ = Add:"), "");
  // Deleting the second invoice puts the 48.00 back. The first one, still there, has no claim on
  // it.
  EXPECT_EQ(accounts()["1250"], 48'00);
  const std::string close = "go FL\nenter 1\n";
  // Jobs are closed from the bottom up: J200 is refused until J200-1-1 and then J200-1 are closed,
  // and its un-billed rakes need a Y. A closed job turns down the new title and keeps the old one
  // until FL is cleared. A word in FL is refused too, so a job can't seem closed without being so.
  ASSERT_EQ(
      company.play(open_job + job("J200") + close + told("This job has open sub-jobs. It can't be closed.") +
                   "expect FL empty\n" + job("J200-1-1") + close + kept + job("J200-1") + close + kept +
                   job("J200") + close + told("This job has un-billed items. Close anyway", "Y") + kept +
                   job("J200") + "go TI\nenter Shed\n" + told("Job is closed. Re-open to edit.") +
                   "expect TI = Barn for Baker\ngo FL\npress Backspace\npress F10\nexpect @ = Add:\n" +
                   job("J200") + "go FL\nenter Closed\npress F10\n" + told("CLOSED means nothing here") +
                   "press Ctrl+A Delete F10\nexpect @ = Add:\n"),
      "");
  // Zero is the flag of an open job: the closing was undone and the refused word left nothing
  // behind.
  EXPECT_EQ(fixed_int(read_job("J200").get(), job::fixed::flags), 0);

  // Three questions come one after the other, and the N to the last one has to stop everything.
  // Nothing may be deleted on the strength of the first two answers, not even the sub-jobs. The
  // 48.00 is the cost of the released rakes.
  EXPECT_EQ(company.play(open_job + job("J200") + "press F8\n" + told("This job has activity", "Y") +
                         told("Delete all sub-jobs too", "Y") +
                         told("$48.00 of its costs aren't billed", "N") + "expect TI = Barn for Baker\n"),
            "");
  EXPECT_TRUE(read_job("J200"));
}

TEST_F(jobs, are_estimated_at_their_customers_prices_without_the_lines_that_were_deleted) {
  EXPECT_EQ(company.play(
                "open JOB\nenter J1\nenter Barn\nclick Estimate\ngo QO:1\n"
                "enter 2 | RAKE | 1 | HOSE\nexpect EST = 80.00\ngo QO:1\npress Ctrl+G\nexpect EST = 120.00\n"
                "press Ctrl+Delete Ctrl+Delete\nexpect EST = 40.00\n"
                "click Job\ngo OW\nenter VALLEY\nclick Estimate\ngo IN:1\nenter RAKE\n"
                "expect UP:1 = 18.50\ngo IN:1\nenter HOSE\nexpect EST = 37.00\n"
                "go DS:1\npress Home Shift+End\nenter Hoe\ngo DS:1\npress Home Shift+End Delete Enter\n"
                "expect DS:1 = Rubber hose, 75 ft\ngo UP:1\npress Home Shift+End\nenter 9.99\ngo UP:1\n"
                "press Home Shift+End Delete Enter\nexpect EST = 37.00\n"),
            "");
  // A typed price and text stay when a mistyped item is put right, also on a filed job. The usual price
  // follows the quantity.
  const std::string mistyped = "go IN:1\nenter HOSE\ngo IN:1\nenter RAKE\n";
  // Two rakes at the typed 15.21 are 30.42. The mistake is made twice, before and after filing,
  // because a filed job has to know as well that this price was typed and wasn't the usual one.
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
  // The sale price is good through 06302026, so the date of a document decides whether it applies.
  ASSERT_EQ(company.play(june + "open INVENTORY\nenter GLOVES\nclick Prices\ngo PROMO\nenter 3.99\n"
                                "go FROM\nenter 06012026\ngo TO\nenter 06302026\npress F10\n"),
            "");
  // Estimates and charges must agree: 10 x 4.25 = 42.50, 40 x 13.30 = 532.00 and 2 x 3.99 = 7.98,
  // the last with nothing more off for VALLEY. Moving DT to 07012026, a day past the sale, has to
  // reprice a line that is already there, to 9.20. The 42.60 is 15 at 2.84.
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

// Twin Oaks has 10% off. The hours of the second day were for Baker, though.
TEST_F(jobs, are_estimated_at_the_price_at_which_their_hours_are_billed) {
  EXPECT_EQ(company.play(open_job +
                         "enter J1 | Shed | OAKS\nclick Estimate\ngo QO:1\nenter 8 | REPAIR\n"
                         "expect XP:1 = 540.00\ngo QO:2\nenter 1 | RAKE\nexpect XP:2 = 18.00\n" +
                         kept + "enter J2 | Barn | BAKER\n" + kept +
                         "open TIMETICKET\nenter WADE | 06012026 | 06142026\n" +
                         "enter 06012026 | 6010+J1 | | | 8\ngo DT:2\nenter 06022026 | | | | 8\n" +
                         "go GL:2\npress Home Shift+End\nenter 6010+J2\nclick Jobs\n" +
                         "expect JAM:1 = 540.00\nexpect JAM:2 = 600.00\n" +
                         "open INVJOB\nenter 8 | REPAIR | +J1\nexpect JAM:1 = 540.00\n"),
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
  // A copy starts without a customer, so its first line is back at the usual price: 2 x 20.00 + 2
  // x 15.21 = 70.42, where the original has 2 x 18.50 + 2 x 15.21 = 67.42.
  const std::string copy = open_job + job("J1") + "press Alt+F10\n" + told("Copy this record", "Y") +
                           "expect OW empty\nexpect TP empty\nexpect EST = 70.42\ngo OW\n";
  // Both copies are followed by a look at J1 itself: repricing a copy must leave the customer and
  // the estimate of the original alone.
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
  // A refusal and a warning differ here: IRONWOOD and PIKE have to be replaced by another name,
  // while DUNN, who is on hold, may stay after a Y. The copy of J200 must have empty lists of
  // bills and wages, or the same costs would count for two jobs.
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
  // Adds the owner BAKER to the key already typed and searches: the job given must be found, and
  // the next F3 must reach the end of the file. Several results are checked by handing in script
  // text with a further F3, as the last call does.
  const auto by_owner = [](const std::string& job) {
    return "\npress F4\ngo OW\ntype BAKER\npress F4 F3\nexpect NU = " + job + "\npress F3\n" +
           told("At end of file") + open_job;
  };
  // J1A has no owner typed and is found under BAKER because J1, its master, has that customer. The
  // search for <>J1A has to leave out J1 and still find J2, whose list of sub-jobs is empty: a job
  // with no sub-job at all also differs from J1A.
  EXPECT_EQ(company.play(open_job + "enter J1A\n" + kept +
                         "enter J1\ngo OW\nenter BAKER\ngo GP\nenter .10\ngo SJ:1\nenter J1A\n" + kept +
                         "enter J2\ngo OW\nenter BAKER\n" + kept + "go GP\ntype .10" + by_owner("J1") +
                         "go SJ:1\ntype J1A" + by_owner("J1") + "go SJ:1\ntype <>J1A" +
                         by_owner("J1A\npress F3\nexpect NU = J2")),
            "");
}

TEST_F(jobs, are_scheduled_for_employees) {
  // SEM:1 shows one employee, and Ctrl+Down opens JOBEMP for more. GREEN is a customer and is
  // refused there, then GUS takes that place.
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
  // WADE and GUS. The refused GREEN must not have been stored beside them.
  EXPECT_EQ(occ_count_values(read_job("J300").get(), job::value::workers), 2);
}

TEST_F(jobs, form_a_tree_in_which_nobody_is_above_himself) {
  // FL 5 makes K1 and K patterns. Naming K as a sub-job of A makes new jobs from the whole
  // pattern, A-1 and below it A-1-1. B is an existing job that joins from its own side through MJ,
  // and takes customer and terms from A in place of MILLER.
  ASSERT_EQ(company.play(open_job + "enter K1 | Pattern\ngo FL\nenter 5\n" + kept +
                         "enter K | Patterns\ngo FL\n"
                         "enter 5\ngo SJ:1\nenter K1\n" +
                         kept + "enter A | House\ngo OW\nenter BAKER\ngo SJ:1\nenter K\n" + kept +
                         "enter B | Garage\ngo OW\nenter MILLER\ngo MJ\nenter A\n"
                         "expect OW = BAKER\nexpect TP = NET 30\n" +
                         kept),
            "");
  // The new jobs are tied to each other and not to the patterns: the one made from K1 lies under
  // the one made from K.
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
  // Removing the row on A has to clear the master on B too. Otherwise B would be deleted with the
  // house in the next step.
  EXPECT_EQ(master_of("B"), "");
  ASSERT_EQ(company.play(open_job + job("A") + "press F8\n" + told("Delete this record", "Y") +
                         told("This job has sub-jobs. Delete all sub-jobs too", "Y") + "expect @ = Add:\n"),
            "");
  EXPECT_EQ(all(T_JOB).size(), 8u) << "K1, K, B and C beside the four of the company";
}

// The fence was to be a shed. What was made of its class can go, but not when it has cost something.
TEST_F(jobs, lose_what_a_wrong_class_has_made_when_the_right_one_is_named) {
  // Leaves out opening the screen, so JOB must be open already. Filing leaves it ready for the
  // next number.
  const auto pattern = [](const char* number) {
    return std::string("enter ") + number + " | Pattern\ngo FL\nenter 5\n" + kept;
  };
  // SJ:1 holds the number of the job that was made, and typing a class over it asks for another
  // one in its place.
  const std::string other_class = job("A") + "go SJ:1\npress Home Delete x9\nenter SHEDS\npress F10\n",
                    added = "expect @ = Add:\n";
  ASSERT_EQ(company.play(open_job + pattern("FENCES") + pattern("SHEDS") +
                         "enter A | Yard\ngo SJ:1\nenter FENCES\n" + kept + other_class +
                         told("no longer named on it: A-1", "Y") + added),
            "");
  // The new job has the same number, A-1, so only its class tells that it was really made from
  // SHEDS and isn't the old one renamed.
  EXPECT_EQ(occ_value(read_job("A-1").get(), job::value::job_class, 1), address_of(T_JOB, "SHEDS"));
  // With a rake charged to it A-1 can't simply vanish. Taking it off the list brings no question
  // this time and only releases it from its master.
  ASSERT_EQ(company.play(june + "open INVJOB\nenter 1 | RAKE | 1230+A-1\npress F10\n" + added + "close\n" +
                         open_job + job("A") + "go SJ:1\npress Ctrl+Delete\npress F10\n" + added),
            "");
  EXPECT_EQ(master_of("A-1"), "");
}

TEST_F(jobs, have_the_customer_of_their_master_or_their_own_where_that_has_none) {
  // While A has no customer, filing it again must not blank the BAKER of B. Once A has MILLER,
  // that customer passes down to B, and from then on B can't have another of its own.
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
  // Terms are looked at as well, since they change with the customer and have to come back with
  // it.
  const std::string as_before = "expect OW = MILLER\nexpect TP = 2%10,NET 30\n";
  // B is taken from its master twice, before and after filing, so its own customer must be kept in
  // the record and not only on the screen. C took its customer through B and has to change with
  // it, though C itself isn't opened in between.
  ASSERT_EQ(company.play(open_job + "enter A | Estate\ngo OW\nenter BAKER\n" + kept +
                         "enter B | Barn\ngo OW\nenter MILLER\ngo MJ\nenter A\nexpect OW = BAKER\ngo MJ\n" +
                         "press Delete x9 Tab\n" + as_before + "go MJ\nenter A\n" + kept +
                         "enter C | Wall of the barn\ngo MJ\nenter B\nexpect OW = BAKER\n" + kept + job("B") +
                         "go MJ\npress Delete x9 Tab\n" + as_before + kept + job("C") + as_before),
            "");
  // The same separation done from the other side, by deleting the row on A. B and C are corrected
  // without being filed by the clerk.
  EXPECT_EQ(company.play(open_job + job("A") + "go SJ:1\nenter B\n" + kept + job("C") +
                         "expect OW = BAKER\n" + job("A") + "go SJ:1\npress Ctrl+Delete\n" + kept + job("B") +
                         as_before + job("C") + as_before),
            "");
  // D and A both had BAKER. That D had him on its own account must be remembered even so, or D
  // would keep the MILLER of B when it leaves.
  EXPECT_EQ(company.play(open_job + "enter D | Roof\ngo OW\nenter BAKER\n" + kept + job("A") +
                         "go SJ:1\nenter D\n" + kept + job("D") + "go MJ\npress Home Shift+End\nenter B\n" +
                         "expect OW = MILLER\n" + kept + job("D") + "go MJ\npress Delete x9 Tab\n" +
                         "expect OW = BAKER\n" + kept),
            "")
      << "also when its first master had the same one";
}

// A center of the accounts that was used as a job: what was charged to it comes along.
TEST_F(jobs, are_made_from_the_account_of_an_order) {
  put_setting(db, "FIRM CODE", "GRELMOOR");
  // The centre is written directly as a record of the GL table. Its number is that of the order
  // entered next, which gets 2001, and the flag is what makes it a centre and not an account.
  record_ptr centre(rcalc(db, get_global_record()->tables[T_GL][db].number));
  occ_put_text(centre.get(), gl::text::number, 0, ".2001");
  put_fixed_int(centre.get(), gl::fixed::flags, gl::flags::centre);
  rcwrtd(db, centre);
  // These charges name the centre with a dot, as in 6010.2001, where a job would have a plus. No
  // job exists yet, so they can reach it only when it is made.
  ASSERT_EQ(company.play(june + "open KO\nenter BAKER\ngo QO:1\nenter 1 | RAKE\ngo SD\nenter 06302026\n"
                                "press F10\nexpect @ = Add:\n"
                                "open TIMETICKET\nenter WADE | 06012026 | 06142026\n"
                                "enter 06012026 | 6010.2001 | 8 | 12\npress Enter F10\nexpect @ = Add:\n"
                                "open VB\nenter IRONWOOD\ngo QO:1\nenter 1\ngo DS:1\nenter Gravel\ngo UP:1\n"
                                "enter 300.00\ngo AC:1\nenter 5100.2001\npress F10\nexpect @ = Add:\n"
                                "open BQ\nenter IRONWOOD\ngo QO:1\nenter 2 | RAKE\ngo AC:1\n"
                                "enter 1230.2001\npress F10\nexpect @ = Add:\n"),
            "");
  // Without a centre or order behind it, .3000 is refused. For .2001 the job takes its customer
  // from the order and collects the labor, the vendor's bill and the purchase order that were
  // charged to the centre.
  ASSERT_EQ(company.play(open_job + "enter .3000\n" + told("Can't find the job") +
                         "enter .2001\nexpect @ = Select:\nexpect NU = 2001\nexpect OW = BAKER\n"
                         "expect WGC:1 = 104.00\nexpect VBC:1 = 300.00\n"
                         "expect BQ:1 = 3001-Ironwood Tool Works\n"),
            "");
  // The labor has moved from 6010 to work in progress, 1255. The gravel stands in 5100 against the
  // payable in 2010. Neither the customer's order nor the purchase order has posted anything.
  const figures moved{{"1255", 104'00}, {"6010", -104'00}, {"5100", 300'00}, {"2010", -300'00}};
  EXPECT_EQ(accounts(), moved);
}

TEST_F(jobs, open_their_drawings_with_the_reader_that_is_set) {
  const std::string reader = company.folder / "reader";
  // The reader is a small script that writes its first argument into a file beside itself, so the
  // test can see which path it was started with. As a temporary, the stream is closed at the end
  // of the statement and the script is complete before it is run.
  std::ofstream(reader) << "#!/bin/sh\necho \"$1\" > \"$(dirname \"$0\")/opened\"\n";
  // A file made by a stream isn't executable, so the permission has to be given separately.
  std::filesystem::permissions(reader, std::filesystem::perms::owner_all);
  // The ending is in capitals and the clerk types just "plan": the screen has to find the file and
  // pass on its name as it is on the disk.
  std::ofstream(company.folder / "plan.PDF") << "%PDF";
  put_setting(db, "PDF READER", reader.c_str());
  put_setting(db, "PDF FOLDER", company.folder.c_str());
  // The reader runs as a program of its own, and the wait gives it time to write its file before
  // the test looks for it.
  ASSERT_EQ(
      company.play(open_job + "go PDF\ntype plan\npress F1\nwait 700\ngo PDF\ntype gone.jpg\npress F1\n" +
                   told("PDF file not found")),
      "");
  // Stays empty if the reader was never started, so the comparison fails then as well.
  std::string opened;
  std::getline(std::ifstream(company.folder / "opened"), opened);
  EXPECT_EQ(opened, company.folder / "plan.PDF");
}

// A job is in a report what it is on its screen, also when that was never filed since.
TEST_F(jobs, are_told_to_reports_as_they_stand) {
  ASSERT_EQ(company.play(day()), "");
  // Static, because the function that fills it is handed over as a plain pointer: a lambda can
  // become one only without captures, and it may use a static variable without capturing it.
  static std::vector<std::int64_t> told;
  zex_bind(
      "tell", +[](std::int64_t figure) { told.push_back(figure); });
  char cause[300] = "";
  // Goes to the first job from J200 on and tells its cost, then what was billed. Both are worked
  // out from the record that was found, without opening the JOB screen.
  zex_program* const p = zex_compile(
      "word h\nh = open_select(JOB by NUMBER)\nrestart(h >= \"J200\")\nselect(h)\n"
      "tell(job_cost(find_dma($NUMBER OF JOB$))): tell(job_billed(find_dma($NUMBER OF JOB$)))",
      cause, sizeof cause - 1);
  // On a failure the reason from the compiler is shown, and the program isn't run with a null
  // pointer.
  ASSERT_TRUE(p) << cause;
  zex_run_main(p);
  zex_free(p);
  // The order is that of the two calls: cost first, then billed. They are the figures from which
  // the credit memo above goes down to 466.00 and 830.00.
  EXPECT_EQ(told, (std::vector<std::int64_t>{478'00, 850'00}));
}

}

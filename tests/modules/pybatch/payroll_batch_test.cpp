// The bookkeeper pays all employees of the sample company at once.
#include <gtest/gtest.h>

#include <future>
#include <map>
#include <set>

#include "bookkit/bookkit.h"
#include "payroll/paycheck.h"
#include "rightskit/rightskit.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/cd.h"
#include "tables/timeticket.h"
#include "tables/tj.h"
#include "tests/fixtures/dying_station.h"
#include "tests/fixtures/print_service.h"
#include "tests/fixtures/session.h"
#include "tests/fixtures/staff.h"

namespace {

// `batch` repeats the date line, so a script that needs a command between the date and the batch
// takes `june` first and then `batch.substr(june.size())`. Without the cut the commands would come
// after a second date line.
const std::string june = "today 06152026\n", batch = june + "open PYBATCH\npress F4\n";
// It stops right after YES, for the scripts that expect something other than the usual message
// about the numbers, such as an employee who is refused.
const std::string file = "press F10\nmessage File now\nanswer YES\n";
// An ordinary filing to its end: the numbers are reported and the list is empty again. A script
// that goes on after this starts from an empty list and needs another F4 or a name.
const std::string filed = file + "message numbers were assigned\nanswer\nexpect CN empty\n";
// Deposited checks get an account of their own here, 1020, while 1030 is what the batch proposes
// for the others. It begins with `june`, so it can stand at the head of a script.
const std::string deposits_from_1020 =
    june + "open PY\nclick Details\nclick Deposit account\nmessage Enter Direct\nanswer 1020\npress F9\n";

// Each test gets a new sample company with nine employees who are due. The scripts work the
// screens through play(), and the helpers then read the records themselves, so a test compares
// what was filed and not only what was shown. Every helper opens the database and closes it again.
// A record number is good only while the database it was read from is open.
struct payroll_batch : testing::Test {
  sample_company company;

  // What each check has added to its employee and to the ledger, to the cent, by his code.
  static std::multimap<std::string, std::multiset<std::string>> paid_at(sample_company& firm) {
    // Check numbers are left out on purpose: two companies that paid the same under different
    // numbers must compare equal. An employee may have several checks, hence the multimap. A check
    // may hold the same line twice and in any order, hence the multiset.
    std::multimap<std::string, std::multiset<std::string>> all;
    const int db = firm.open();
    // From the check the way leads to its employee for the key and to its journal entry for the
    // postings. Occurrences count from 1, so both loops run up to and including the count.
    for_each_record(db, py::table, [&](const record_buffer* check) {
      const record_ptr employee(rcred(db, occ_value(check, py::value::employee, 1)));
      std::multiset<std::string> added;
      for (int n = 1; n <= occ_count(check, py::text::added); ++n)
        added.insert(text_in(check, py::text::added, n));
      // A check refers to a single journal entry, in occurrence 1, and all of its postings are
      // occurrences in that one record.
      const record_ptr journal(rcred(db, occ_value(check, py::value::journal, 1)));
      for (int n = 1; n <= occ_count(journal.get(), tj::text::amount); ++n) {
        std::string posted = text_in(journal.get(), tj::text::amount, n);
        // The same amount on another account, centre or job has to count as a difference, so all
        // three are written behind it. They are compared as stored numbers, which works between
        // two companies only because both are set up alike.
        for (const int part : {tj::value::account, tj::value::centre_1, tj::value::job})
          posted += " " + std::to_string(occ_value(journal.get(), part, n));
        // Ledger lines share the set with the check's own lines. They start with the amount, so a
        // caller can still pick out the others by their prefix, as the ticket test does with "T-24
        // ".
        added.insert(posted);
      }
      all.emplace(text_in(employee.get(), emp::text::code), added);
    });
    firm.close();
    return all;
  }

  // By number; each stands once, and nobody is paid twice.
  std::map<std::string, std::string> checks() {
    // Keys are texts and sort as such: 9002 comes before 9010, but 10007 comes before 9002, and
    // C101 and D101 come last. Only numbers of equal length stand in their numeric order.
    std::map<std::string, std::string> all;
    std::set<std::string> paid;
    const int db = company.open();
    for_each_record(db, py::table, [&](const record_buffer* check) {
      const record_ptr employee(rcred(db, occ_value(check, py::value::employee, 1)));
      const std::string code = text_in(employee.get(), emp::text::code),
                        number = text_in(check, py::text::number);
      // insert() and emplace() give false in `second` when the key is there already. EXPECT rather
      // than ASSERT lets the walk go on, so every duplicate is named and the database is still
      // closed. Tests in which someone rightly gets two checks must not use this helper.
      EXPECT_TRUE(paid.insert(code).second) << code;
      EXPECT_TRUE(all.emplace(number, code).second) << number;
    });
    company.close();
    return all;
  }

  // Gives the record number of the first entry with exactly this code. The caller must have the
  // database open and reads the record with it.
  static mlDMA employee(int db, const char* code) {
    return index_cursor(db, emp::table, emp::index::code).is(code).first();
  }

  // Hours and rate are given in hundredths without a point: "4000" and "2000" are 40 hours at
  // 20.00. It returns void because ASSERT_TRUE demands that, and a failed write ends only this
  // helper and not the test that called it.
  void hand_in_ticket(const char* code, const char* hours, const char* rate) {
    const int db = company.open();
    const record_ptr paid(rcred(db, employee(db, code)));
    record_ptr ticket(rcalc(db, dadfil(db, timeticket::table)));
    // The ticket refers to what stands in the employee's name field, not to the number of the
    // employee record itself.
    occ_put_value(ticket.get(), timeticket::value::employee, 1, occ_value(paid.get(), emp::value::name, 1));
    occ_put_text(ticket.get(), timeticket::text::hours, 1, hours);
    occ_put_text(ticket.get(), timeticket::text::rate, 1, rate);
    ASSERT_TRUE(rcwrtd(db, ticket));
    company.close();
  }
};

TEST_F(payroll_batch, pays_everybody_what_the_paycheck_screen_pays_him) {
  // One company pays by batch, a second one check by check, with the same deposit account. The
  // expected 9 makes sure that nobody is missing before anything is filed.
  ASSERT_EQ(company.play(deposits_from_1020 + batch + "expect CN = 9\n" + filed), "");
  sample_company other;
  std::string one_by_one = deposits_from_1020 + "open PY\n";
  for (const char* code : {"DANA", "ELI", "GUS", "JUNE", "LUCY", "MARCO", "OMAR", "PETRA", "TESS"})
    one_by_one += std::string("enter ") + code + "\npress F10\nexpect @ = Add:\n";
  ASSERT_EQ(other.play(one_by_one), "");
  const auto paid = paid_at(company);
  // Needed beside the comparison below, since two empty results would also be equal.
  EXPECT_EQ(paid.size(), 9u);
  EXPECT_EQ(paid, paid_at(other));

  // Opens four of the filed checks, types only a remark and files them again. This must not post
  // anything twice or compute anything differently, so the first result is compared once more.
  // D101 is a deposited check and C101 is Gus's, both outside the series that starts at 9001.
  std::string once_more = june + "open PY\n";
  for (const char* number : {"D101", "C101", "9002", "9004"})
    once_more += std::string("go NO\npress Delete x9\nenter ") + number +
                 "\nexpect @ = Select:\nclick Details\ngo MO\nenter For June\npress F10\nexpect @ = Add:\n";
  ASSERT_EQ(company.play(once_more), "");
  EXPECT_EQ(paid_at(company), paid) << "filed again unchanged";
  EXPECT_EQ(company.check(), "");
}

// Deposits come from 1020, unless an account is typed for all checks, be it the one that is proposed.
TEST_F(payroll_batch, is_paid_from_the_account_that_is_typed_for_all) {
  // `empty` wipes the account and confirms it, `look` opens the deposited check afterwards to see
  // which account it kept.
  const std::string empty = "go NA\npress Home Delete x9 Enter\n",
                    look = "close\nopen PY\ngo NO\nenter D101\n";
  // Wiping the field brings back the proposed 1030, which doesn't yet count as typed. Entering the
  // very same 1030 does, and so D101 leaves 1020 for it.
  ASSERT_EQ(
      company.play(deposits_from_1020 + batch + empty + "expect NA = 1030\ngo NA\npress Home Delete x9\n" +
                   "enter 1030\n" + filed + look + "expect NA = 1030"),
      "");
  const sample_company other;
  // Here 1010 is typed and then wiped again. That takes the choice back altogether: D101 is paid
  // from 1020, neither from 1010 nor from the proposed 1030.
  EXPECT_EQ(other.play(deposits_from_1020 + batch + "go NA\npress Home Delete x9\nenter 1010\n" + empty +
                       filed + look + "expect NA = 1020"),
            "");
}

// Marco's 76 hours at 21.50 are 1,634.00. Typed over his federal tax, 100.00 takes 60.45 more than the 39.55.
TEST_F(payroll_batch, is_corrected_in_its_list_and_checked_on_paper) {
  // Down x5 leads from Dana in row 1 to Marco in row 6. June is taken off the list, which leaves
  // 8, and Wade is added with 10 hours at 26.00, which makes 9 again. June wasn't paid, so the
  // last F4 must offer her, and only her.
  ASSERT_EQ(company.play(batch + R"(press Down x5
expect NM = MARCO
press Return
enter 76.00
expect GW = 1,634.00
click Taxes
go FI
press Delete x9
enter 100.00
expect L3:6 = 100.00
expect NP = 1,334.91
press F5
press Shift+F3
expect L1:7 = Marco Reyes
press Ctrl+Home
press Down x2
expect NM = GUS
click TE
press F5
press Down
expect NM = JUNE
press F8
expect CN = 8
press Shift+F2
expect at NM
enter GUS
message already paid
answer
enter WADE
enter 10.00
expect GW = 260.00
press F7
expect screen PAYREGISTER
expect CN = 9
press F2
press F9 x2
expect screen PYBATCH
press F10
message File now
answer YES
message Final paycheck for Gus
answer Y
message Starting: C101          Ending: C101
answer
press F4
expect CN = 1
expect NM = JUNE)"),
            "");
  EXPECT_EQ(company.check(), "");
  const std::map<std::string, std::string> all = checks();
  // Still nine, with Wade in June's place.
  EXPECT_EQ(all.size(), 9u);
  EXPECT_EQ(all.at("D101"), "DANA");
  EXPECT_EQ(all.at("C101"), "GUS");
  const int db = company.open();
  const record_ptr gus(rcred(db, employee(db, "GUS")));
  // Ticking Gus's last paycheck and confirming it must also reach his own record, with the date of
  // the check as the day he left.
  EXPECT_EQ(fixed_int(gus.get(), emp::fixed::terminated), date_text_to_day("06152026"));
}

// Gus is paid 50 hours at 18.00 instead of his 40, and all of them for a period that ends with the check
// date.
TEST_F(payroll_batch, takes_what_was_typed_also_when_a_key_for_the_list_follows_at_once) {
  // `type` leaves the text in the field without Enter, so the F4 or Shift+F3 behind it has to take
  // it over first. If it were dropped, the period would not end on 06/12/2026 and Gus would show
  // 720.00 for 40 hours instead of 900.00.
  EXPECT_EQ(
      company.play("today 06152026\nopen PYBATCH\ngo DT\npress Home Shift+End\ntype 06122026\npress F4\n"
                   "expect ED = 06/12/2026\nclick L1:3\nexpect NM = GUS\npress F5 Home Shift+End\n"
                   "type 50\npress Shift+F3\nexpect NM = JUNE\nexpect L2:4 = 900.00\n" +
                   filed),
      "");
}

// Whoever leaves a page from the list comes back to the list. June's check is at hand by then, not Omar's.
TEST_F(payroll_batch, goes_on_with_the_same_check_when_another_page_is_turned_to) {
  // The days off go into June's sixth line. Marco's first line must still say 80.00 afterwards,
  // which it wouldn't if the line had been put on whichever check came next.
  EXPECT_EQ(company.play(batch + R"(press Down x6
expect NM = OMAR
click Deductions
click L1:7
click Pay
click L1:4
expect NM = JUNE
go UN:6
enter 8.00 | 20.00 | 5 | Days off | X | 4.00
click Deductions
expect NM = JUNE
click L1:6
expect NM = MARCO
click Pay
go UN:1
expect UN:1 = 80.00
)"),
            "");
}

// A field is made compulsory on the FIELDS screen first. F10 must then stop at the empty field,
// before the question whether to file is asked.
TEST_F(payroll_batch, is_filed_with_what_the_company_requires) {
  EXPECT_EQ(company.play("open FIELDS\nenter PYBATCH\nclick REQUIRED:5\npress F10\nexpect @ = PYBATCH is "
                         "filed. It opens like this from now on.\n"
                         "press F9\n" +
                         batch + "press F10\nmessage require data\nexpect at ODP"),
            "");
}

// With shared numbers, a vendor's check 9500 blocks that number for payroll too. The message has
// to come twice: when the number is typed, and again at F10, because having answered it once
// doesn't make the number free.
TEST_F(payroll_batch, begins_with_no_number_that_a_vendors_check_has) {
  const int db = company.open();
  ASSERT_TRUE(put_setting(db, "SHARED CHECK NUMBERS", "Y"));
  record_ptr check(rcalc(db, dadfil(db, cd::table)));
  occ_put_text(check.get(), cd::text::number, 1, "9500");
  ASSERT_TRUE(rcwrtd(db, check));
  company.close();
  const std::string used = "message Check number has been used\nanswer\n";
  EXPECT_EQ(company.play(batch + "go NO\npress Ctrl+A\nenter 9500\n" + used + "press F10\n" + used), "");
}

// 60 hired and the 9 of the sample make 69. Worker E10060 shows that the register reaches the last
// one hired, Page 2 that it went on beyond the first page.
TEST_F(payroll_batch, is_listed_on_as_many_pages_as_it_needs) {
  hire(company.open(), 60);
  company.close();
  ASSERT_EQ(company.play(batch + "expect CN = 69\npress F7\nexpect screen PAYREGISTER\npress F7 F10\n"
                                 "expect screen PAYREGISTER\npress F9\nexpect screen PYBATCH"),
            "");
  const std::string register_of_all = contents(company.folder / "Documents/REPORT.TXT");
  for (const char* text : {"Worker E10060", "Page 2", "69 paychecks"})
    EXPECT_NE(register_of_all.find(text), std::string::npos) << text;
}

// An account that is taken off leaves its wages to another one. The last one stays.
TEST_F(payroll_batch, is_computed_anew_for_another_day_and_charged_to_accounts) {
  // Of Eli's 2,100.00, typing 1,000.00 leaves 1,100.00 for the second account, and deleting that
  // gives the first all of it back. The typed tax of 100.00 stands from July 1 to July 2. Going
  // back to June 30 computes it anew, with a message, and the net pay goes from 1,778.55 to
  // 1,710.40. The deduction of 5.00 has no account, so F10 refuses and goes to Eli's check.
  ASSERT_EQ(company.play(june + R"(open PYBATCH
press Enter x8
message You must press
answer
press F4
expect CN = 9
go NO
press Tab
enter 4010
message must be CASH
answer
enter 1030
go DT
type 07012026
press Enter
click L4:2
expect NM = ELI
click Accounts
go GP:1
press Home Delete x9
enter 1000.00
expect GP:2 = 1,100.00
go GA:2
press Ctrl+Delete
expect GP:1 = 2,100.00
expect at GA:1
press Ctrl+Delete
expect GA:1 = 6010
expect GW = 2,100.00
click Taxes
go FI:1
press Home Delete x9
enter 100.00
go DT
press Home Delete x10
enter 07022026
expect NP = 1,778.55
go DT
press Home Delete x10
enter 06302026
message Taxes that were typed
answer
expect NP = 1,710.40
go DT
press Home Delete x10
enter 07012026
click Deductions
go OD:1
enter 5.00
press F5 Ctrl+Home
press F10
message Eli Sorensen: No account is set
answer
expect NM = ELI
go OD:1
press Ctrl+Delete
)" + filed),
            "");
  EXPECT_EQ(company.check(), "");
  const int db = company.open();
  // The date moved several times before filing. The employee's record must show the one that stood
  // at the end.
  EXPECT_EQ(fixed_int(record_ptr(rcred(db, employee(db, "ELI"))).get(), emp::fixed::last_check),
            date_text_to_day("07012026"));
}

// Wade hands in two tickets, Marco too, beside his usual hours. Of Marco's loan only 60.00 are left to
// pay: 50.00 and 10.00, until the first check is to bear 45.00.
TEST_F(payroll_batch, pays_each_open_ticket_with_a_check_and_the_usual_hours_once) {
  // Only the first pair names its type, the others follow it. Each turn opens and closes the
  // database, so none may be open around the loop.
  for (const auto& [code, hours] :
       {std::pair{"WADE", "4000"}, {"WADE", "3000"}, {"MARCO", "1000"}, {"MARCO", "500"}})
    hand_in_ticket(code, hours, "2000");
  {
    const int db = company.open();
    // Read with rcredl and not with rcred, as is done here for a record that is going to be
    // written back. The block around it lets go of the record before the batch runs.
    record_ptr marco(rcredl(db, employee(db, "MARCO")));
    occ_put_text(marco.get(), emp::text::deduction_limit, 1, "6000");
    ASSERT_TRUE(rcwrtd(db, marco));
    company.close();
  }
  // The 12 are the nine, one more for Marco's second ticket and two for Wade. Typing 45.00 on
  // Marco's first check leaves 15.00 of the 60.00 for his second, and 44.00 leaves 16.00, which
  // also replaces the typed tax there. Once 11.00 is typed on the second it stays, even when the
  // first goes down to 43.00.
  ASSERT_EQ(company.play(june + "pass BOTH a timeticket\n" + batch.substr(june.size()) + R"(expect CN = 12
press Down x5
expect NM = MARCO
click Deductions
go OD:1
press Delete x9
enter 45.00
press F5 Down
expect NM = MARCO
expect OD:1 = 15.00
click Taxes
go FI:1
press Home Delete x9
enter 77.00
press F5 Up
click Deductions
go OD:1
press Delete x9
enter 44.00
message Taxes that were typed
answer
press F5 Down
expect OD:1 = 16.00
go OD:1
press Delete x9
enter 11.00
press F5 Up
go OD:1
press Delete x9
enter 43.00
press F5 Down
expect OD:1 = 11.00
)" + filed + "press F4\nmessage Nobody is due\nanswer"),
            "");
  EXPECT_EQ(company.check(), "");
  // A missing entry starts at zero, so the checks of one person add up under his code. Lines that
  // begin with "T-24 " carry the gross pay in cents behind those five characters.
  std::map<std::string, amount> gross;
  for (const auto& [code, added] : paid_at(company))
    for (const std::string& line : added)
      if (line.starts_with("T-24 ")) gross[code] += std::stoll(line.substr(5));
  const int db = company.open();
  // 43.00 and 11.00, as they stood last. The employee's record must hold the sum of both checks.
  EXPECT_EQ(text_in(record_ptr(rcred(db, employee(db, "MARCO"))).get(), emp::text::deduction_taken, 1),
            "5400");
  // 70 hours on two tickets at 20.00 are 1,400.00.
  EXPECT_EQ(gross["WADE"], 140000);
  // Marco's usual 1,720.00 may be in it only once, beside 15 ticket hours at 20.00. Were they paid
  // with each ticket, another 172000 would show up.
  EXPECT_EQ(gross["MARCO"], 172000 + 30000);
}

// An hour less while the batch is on the screen: his taxes are those of the new pay, whatever is typed then.
TEST_F(payroll_batch, takes_a_time_ticket_that_is_corrected_meanwhile_with_its_taxes) {
  const std::string ticket =
      june +
      "open TIMETICKET\nenter WADE | 06012026 | 06142026\ngo DT:1\npress Enter\ngo UN:1\nenter 8\n"
      "press F10\nexpect @ = Add:\npress F9\n";
  // 8 hours at 26.00 are 208.00, 7 are 182.00. The remark is typed right after coming back, so
  // that the new hours and their taxes must come through although the check itself is being
  // edited. 11.28 belongs to 182.00.
  ASSERT_EQ(company.play(ticket + batch + R"(press Ctrl+End
expect NM = WADE
expect GW = 208.00
open TIMETICKET
press F2
expect @ = Select:
go UN:1
enter 7
press F10
expect @ = Add:
press F9
expect screen PYBATCH
go MO
enter Thank you
expect GW = 182.00
click Taxes
expect FC:1 = 11.28
)" + filed),
            "");
}

// 72 hours have other taxes than 80, and so has Petra: the 200.00 don't go without a word.
TEST_F(payroll_batch, tells_that_a_typed_tax_is_computed_anew) {
  // Going from 80 to 72 hours replaces the typed 200.00 and says so. From 72 to 71 no message is
  // due, because the tax is a computed one by then. Typed again, the 200.00 is lost to the change
  // of name, which has to be told as well.
  EXPECT_EQ(company.play(june +
                         "open PYBATCH\ngo NM\nenter OMAR\nclick Taxes\ngo FI:1\n"
                         "press Home Shift+End\nenter 200.00\nclick Pay\ngo UN:1\npress Home Shift+End\n"
                         "enter 72\nmessage computed anew\nanswer\ngo UN:1\npress Home Shift+End\n"
                         "enter 71\nexpect GW = 1,366.75\nclick Taxes\ngo FI:1\npress Home Shift+End\n"
                         "enter 200.00\ngo NM\npress Home Shift+End\nenter PETRA\nmessage computed anew\n"
                         "answer\nexpect NM = PETRA\n" +
                         filed),
            "");
}

TEST_F(payroll_batch, of_a_date_pays_nobody_once_more_when_a_later_one_has_been_paid) {
  // After June 15 and June 29 have been paid, going back to June 15 must find nobody, although the
  // last check of each is of another date.
  EXPECT_EQ(company.play(batch + filed + "press F9\ntoday 06292026\nopen PYBATCH\npress F4\n" + filed +
                         "go DT\npress Home Delete x10\nenter 06152026\npress F4\n"
                         "message Nobody is due\nanswer\nexpect CN empty\n"),
            "");
  // This time the list is made for July 15 and only then dated back. F10 has to refuse it and
  // leave all nine on the list, so that putting the date right is enough to file them.
  EXPECT_EQ(
      company.play(
          "today 07152026\nopen PYBATCH\npress F4\nexpect CN = 9\ngo DT\n"
          "press Home Delete x10\nenter 06152026\nexpect ED = 06152026\npress F10\nmessage "
          "Whitcomb: Employee already paid for this period\n"
          "answer\nexpect CN = 9\ngo DT\npress Home Delete x10\nenter 07152026\nexpect ED = 07152026\n" +
          filed),
      "")
      << "the date was corrected afterwards";
}

// The clerk corrects the same lines on both screens. His first number is that of a new box of forms.
TEST_F(payroll_batch, pays_what_the_paycheck_screen_pays_after_the_same_corrections) {
  // `pay` is typed on the page that lists the hours, `deductions` on the page that has them, which
  // is called Deductions in the batch and Taxes on the paycheck screen. An empty text means that
  // this page isn't opened at all.
  const struct {
    const char *code, *pay, *deductions;
  } staff[] = {
      {"DANA", "go UN:3\nenter | 1234.56 | 7\n", ""},
      {"ELI", "go UN:2\nenter 3.33 | 31.27\n", "go BT:1\nenter 77.77 | 0 | 2240\n"},
      {"GUS", "go UN:2\nenter 2.75\n", "go OD:1\nenter 25.25 | 2240\n"},
      {"JUNE", "go UN:3\nenter | 500.01 | 9\n", ""},
      {"LUCY", "go UN:3\nenter 8 | 20.00 | 4\n", "go BT:1\nenter 33.33 | A | 2240\n"},
      {"MARCO", "go UN:2\nenter 5.13\n", "go OD:1\npress Home Delete x9\nenter 45.00\n"},
      {"OMAR", "go UN:3\nenter 3.5 | 19.25 | D\n", ""},
      {"PETRA", "go UN:3\nenter | 50.00 | B\n", "go BT:1\nenter 10.00 | B | 2240\n"},
      {"TESS", "go UN:3\nenter 2.22 | 31.11 | A\n",
       "go OD:1\nenter 5.55 | 2240\ngo OD:2\nenter 6.66 | 2230\n"},
  };
  std::string listed = "pass If your locality\n" + june +
                       "open PYBATCH\ngo NO\npress Home Delete x9\nenter 9800\npass You must press\ngo "
                       "ODD\ntype N\npress Enter\ngo ODD\ntype A\npress Enter F4\n",
              one_by_one = "pass If your locality\n" + june + "open PY\n";
  // Both scripts grow from the same rows, so the corrections can't differ. The rows must stand in
  // the order of the list, since the batch goes on with Down and expects each name in turn.
  for (const auto& [code, pay, deductions] : staff) {
    // It goes back to Pay before Down, because the next employee's corrections begin there.
    listed += std::string("expect NM = ") + code + "\n" + pay + (*deductions ? "click Deductions\n" : "") +
              deductions + "click Pay\npress F5\npress Down\n";
    one_by_one += std::string("enter ") + code + "\n" + pay + (*deductions ? "click Taxes\n" : "") +
                  deductions + "press F10\nexpect @ = Add:\n";
  }
  sample_company other;
  // Nine checks from 9800 on, but Dana's and Gus's have numbers of their own. Seven are used, 9800
  // to 9806, and 9807 is next.
  ASSERT_EQ(company.play(listed + filed + "expect NO = 9807\n"), "");
  ASSERT_EQ(other.play(one_by_one), "");
  EXPECT_EQ(paid_at(company), paid_at(other));
  EXPECT_EQ(company.check(), "");
}

TEST_F(payroll_batch, leaves_an_allowance_with_its_own_account_when_a_check_is_corrected_or_copied) {
  // Marco's allowance of 100.00 is charged to 6100. When the filed check 9004 is cut to 79 hours,
  // his wages become 79 x 21.50 = 1,698.50, but the second line must keep both its account and its
  // amount, and so must a copy of the check.
  EXPECT_EQ(company.play(june + R"(open EMP
enter MARCO
click Deductions
go DEDTYPE:3
enter W | Car allowance | 100
click Accounts
go DEDCOST:3
enter 6100
press F10
expect CODE empty
close
)" + batch + filed + R"(open PY
go NO
enter 9004
expect NM = MARCO
expect GA:2 = 6100
go UN:1
enter 79
message Recompute
answer Y
expect GP:1 = 1,698.50
expect GA:2 = 6100
expect GP:2 = 100.00
press Alt+F10
message Copy this record
answer Y
expect @ = Add:
expect GA:2 = 6100)"),
            "");
}

// Tess works in the yard this time, and gets her boots back, which the store pays as ever.
TEST_F(payroll_batch, leaves_what_an_employee_gets_back_where_it_was_charged_when_a_check_is_corrected) {
  // Her wages are moved to 6040 while the 73.32 stays on 6010. Computing the filed check anew for
  // 40 hours may change only the first line. If the refund followed the wages, GA:2 would no
  // longer be 6010.
  EXPECT_EQ(company.play(batch + R"(press Down x8
expect NM = TESS
click Accounts
go GA:1
press End Shift+Home
enter 6040
click Pay
go UN:3
enter 1.00 | 73.32 | 8
)" + filed + R"(open PY
go NO
enter 9007
expect NM = TESS
expect GP:2 = 73.32
go UN:1
enter 40
message Recompute
answer Y
expect GP:1 = 620.00
expect GA:2 = 6010
expect GP:2 = 73.32)"),
            "");
}

// 50 hours, his thanks and 25.00 for the tools were meant for Wade, who gets 26.00 an hour. So is the 20.00
// that Marco pays back this time his own when he was named after all.
TEST_F(payroll_batch, keeps_what_was_typed_when_a_wrong_name_is_put_right) {
  // 50 hours at Wade's 26.00 are 1,300.00: the hours are kept, the rate is his own. Wade has no
  // tool loan, so Marco's 20.00 disappears with a message and returns with Marco's name. At the
  // end 80.00 and 21.50 are typed although they equal Marco's usual figures. Being typed, they
  // must stay for Wade too.
  EXPECT_EQ(company.play(june + R"(open PYBATCH
go NM
enter GUS
go UN:1
enter 50
go MO
enter Thanks
click Accounts
go GA:1
enter 6100
click Deductions
go OD:1
enter 25.00 | 2240
go NM
enter WADE
expect GW = 1,300.00
expect MO = Thanks
expect GA:1 = 6100
expect OD:1 = 25.00
press F8 F4
click L4:6
expect NM = MARCO
click Deductions
go OD:1
enter 20.00
go NM
enter WADE
message WADE has no Tool loan on file: the 20.00 typed
answer
expect OD:1 empty
go NM
enter MARCO
expect OD:1 = 20.00
expect GW = 1,720.00
click Pay
go UN:1
press Home Delete x9
enter 80.00
go RT:1
press Home Delete x9
enter 21.50
press F5 Down Up F5
go NM
enter WADE
message WADE has no Tool loan
answer
expect UN:1 = 80.00
expect RT:1 = 21.50)"),
            "");
}

// Marco pays back 20.00 of his loan this time, whatever his hours turn out to be.
TEST_F(payroll_batch, keeps_a_typed_deduction_when_the_hours_are_corrected) {
  // The list is left for Eli and returned to before the hours change, so that the 20.00 must still
  // be known as typed after another check was at hand.
  EXPECT_EQ(company.play(batch + R"(click L4:6
expect NM = MARCO
click Deductions
go OD:1
enter 20.00
click L4:2
expect NM = ELI
click L4:6
expect NM = MARCO
click Pay
go UN:1
enter 79
click Deductions
expect OD:1 = 20.00)"),
            "");
}

// Eli's salary stands for his usual hours where none but overtime are told, and other pay for one. 300.00
// were paid to him before.
TEST_F(payroll_batch, counts_pay_without_hours_and_shows_what_was_paid_before) {
  // The formula gives 80 usual hours plus 1 x 100 for the 50.00 without hours, 180.00 in all, and
  // five hours more make it 185.00. The 300.00 paid before raises the gross to 2,450.00 but not
  // what is paid out or charged now: the list says 2,150.00, and 1,000.00 on the first account
  // leaves 1,150.00.
  EXPECT_EQ(company.play(june + R"(open EMP
enter ELI
click Deductions
go DEDTYPE:1
enter A | Parking | HOURS+OTHERHOURS*100
click Accounts
go DEDOWED:1
enter 2240
press F10
expect CODE empty
close
)" + batch + R"(click L4:2
expect NM = ELI
expect GW = 2,100.00
go UN:1
press Home Shift+End Delete
go UN:2
enter | 50.00 | 9
expect GW = 2,150.00
go UN:3
enter | 300.00 | B
expect GW = 2,450.00
expect L1:2 = Eli Sorensen
expect L2:2 = 2,150.00
click Deductions
expect OD:1 = 180.00
click Accounts
go GP:1
press Home Delete x9
enter 1000.00
expect GP:2 = 1,150.00
click Pay
go UN:4
enter 5 | 10.00 | 1
click Deductions
expect OD:1 = 185.00)"),
            "");
}

// 500.00 of Gus's 720.00 stay where they are, and 6100 bears the rest.
TEST_F(payroll_batch, charges_the_rest_of_the_wages_to_its_account_when_hours_are_corrected) {
  // At 18.00 an hour, 40 hours leave 220.00 for 6100, 50 hours 400.00 and 30 hours 40.00. The
  // remainder goes into the line that is there, so a third must never appear.
  EXPECT_EQ(company.play(june + R"(open PYBATCH
go NM
enter GUS
click Accounts
go GP:1
enter 500.00
go GA:2
enter 6100
expect GP:2 = 220.00
click Pay
go UN:1
enter 50
click Accounts
expect GP:2 = 400.00
click Pay
go UN:1
enter 30
click Accounts
expect GP:1 = 500.00
expect GA:2 = 6100
expect GP:2 = 40.00
expect GP:3 empty)"),
            "");
}

// Overtime is charged to the usual account, whether it is told after that or before.
TEST_F(payroll_batch, charges_only_the_first_wages_to_an_account_that_is_typed_for_them) {
  put_setting(company.open(), "PY DISB DETAIL", "Y");
  company.close();
  const std::string overtime = "click Pay\ngo UN:2\nenter 5\n",
                    account = "click Accounts\ngo GA:1\nenter 6100\n";
  // The first script tells overtime before the account and corrects it from 4 to 5 hours after it,
  // the second tells it only afterwards. Both must end alike: 40 x 18.00 = 720.00 on 6100 and 5 x
  // 27.00 = 135.00 on 6010. Neither files anything, so one company serves for both.
  for (const std::string& typed : {"go UN:2\nenter 4\n" + account + overtime, account + overtime})
    EXPECT_EQ(company.play(june + "open PYBATCH\ngo NM\nenter GUS\n" + typed +
                           "click Accounts\nexpect GA:1 = 6100\nexpect GP:1 = 720.00\nexpect GA:2 = 6010\n"
                           "expect GP:2 = 135.00\n"),
              "")
        << typed;
}

// F4 is pressed the second time without touching the department. The seven others must come, so
// OFFICE may not go on limiting the list once it is filed.
TEST_F(payroll_batch, goes_on_with_everybody_when_one_department_is_paid) {
  EXPECT_EQ(company.play(june + "open PYBATCH\ngo ODP\nenter OFFICE\npress F4\nexpect CN = 2\n" + filed +
                         "press F4\nexpect CN = 7\n"),
            "");
}

// Each for a department, under numbers of one series. Then both have everybody on their lists.
TEST_F(payroll_batch, of_two_at_once_uses_no_number_and_pays_nobody_twice) {
  hire(company.open(), 100);
  company.close();
  // This sign-on has to be over before the two clerks start, or they would race for being the
  // first.
  ASSERT_EQ(company.play(""), "") << "the first to sign on becomes the administrator";
  const auto pay = [&](const std::string& department) {
    return company.play(june + "open PYBATCH\ngo ODP\nenter " + department + "\npress F4\n" + filed);
  };
  // std::launch::async makes it run on a thread of its own at once. Without it the call might be
  // put off until get(), and the two would file one after the other.
  auto other = std::async(std::launch::async, pay, "YARD");
  EXPECT_EQ(pay("STORE"), "");
  // get() waits for the other clerk, so the checks are counted only when both are done.
  EXPECT_EQ(other.get(), "");
  const std::map<std::string, std::string> filed_together = checks();
  // 109 employees without the two of the OFFICE, whom neither clerk pays.
  EXPECT_EQ(filed_together.size(), 107u);
  // An odd last digit stands for the store, an even one for the yard, and a letter is added only
  // where the department changes. Two letters therefore mean two unbroken blocks, SY or YS. The
  // numbers here all have four digits, so the order of the texts is that of the numbers.
  std::string by_department;  // each clerk prints his from the first number to the last
  for (const auto& [number, code] : filed_together)
    if (const char of = (code.back() - '0') % 2 ? 'S' : 'Y'; code.starts_with("E1"))
      if (!by_department.ends_with(of)) by_department += of;
  EXPECT_EQ(by_department.size(), 2u) << by_department;

  const std::string both = batch + "expect CN = 2\n";
  // Two batches are opened one over the other, both with the same two people. The upper one files
  // and is closed, the lower one still lists them. A fresh number, 9500, doesn't help it: the
  // employee himself must be refused.
  EXPECT_EQ(company.play(both + both + filed + "close\nexpect CN = 2\ngo NO\npress Delete x9\nenter 9500\n" +
                         file + "message Lucy Tran: has been paid\nanswer"),
            "");
  EXPECT_EQ(checks().size(), 109u);
  EXPECT_EQ(company.check(), "");
}

// The clerk has seen in the list what Omar gets, and has put his rate right. Wade has worked 7 hours, and
// Lucy one of those that stood on Gus's ticket. What was typed for Omar isn't lost.
TEST_F(payroll_batch, follows_records_and_time_tickets_that_are_put_right_while_it_is_on_the_screen) {
  // Three scraps for the scripts below: the raise to 20.00, the first F10 with its notice of new
  // amounts, and the head of a ticket up to its hours.
  const std::string raise =
                        "open EMP\nenter OMAR\nclick Pay\ngo RATE\npress Home Shift+End\nenter 20.00\n"
                        "press F10\nexpect CODE empty\nclose\n",
                    told = "press F10\nmessage These checks have new amounts:",
                    day = " | 06012026 | 06142026\nenter 06012026 | | | | ";
  // The first F10 only reports the changes, the next one files. Gus is back at 40 x 18.00 = 720.00
  // without the ticket hour, Omar has 80 x 20.00 = 1,600.00 and Wade 7 x 26.00 = 182.00.
  EXPECT_EQ(company.play(june + "pass BOTH a timeticket\nopen TIMETICKET\nenter GUS" + day +
                         "1\npress F10\nexpect NM empty\nenter WADE" + day +
                         "8\npress F10\nexpect NM empty\npress F9\n" + batch.substr(june.size()) +
                         "expect CN = 10\n" + raise +
                         "open TIMETICKET\npress F2\nexpect NM = WADE\ngo UN:1\nenter 7\npress F10\n"
                         "expect NM empty\npress F2\nexpect NM = WADE\npress F2\nexpect NM = GUS\ngo NM\n"
                         "press Home Shift+End\nenter LUCY\npress F10\nexpect NM empty\nclose\n" +
                         told + "\nanswer\ngo L1:3\nexpect GW = 720.00\ngo L1:7\nexpect GW = 1,600.00\n" +
                         "press Ctrl+End\nexpect GW = 182.00\n" + filed),
            "");
  EXPECT_EQ(company.check(), "");
  const sample_company other;
  // Here Omar's hours were typed before his rate was changed. The others are filed, he is held
  // back with a message, and a new F4 lists him alone with 80 hours at 20.00.
  EXPECT_EQ(other.play(batch + "go L1:7\nexpect NM = OMAR\ngo UN:1\nenter 72\n" + raise + file +
                       "message numbers were assigned\nanswer\nmessage Omar Haddad: the employee's record "
                       "has been changed\nanswer\npress F4\nexpect CN = 1\nexpect GW = 1,600.00\n"),
            "");
}

// Dana, Eli and June have a salary. The others get nothing without a ticket.
// Eli also has a rate for single hours: those of his salary are his usual ones all the same.
TEST_F(payroll_batch, of_a_firm_that_pays_time_tickets_asks_whether_a_salary_needs_one) {
  const int db = company.open();
  put_setting(db, "PYBATCH ONLY TIMETICKETS", "Y");
  record_ptr eli(rcredl(db, employee(db, "ELI")));
  // 30.00 an hour. Counted beside the salary, 80 hours of it would raise his gross far above the
  // 2,100.00 expected below.
  put_fixed_int(eli.get(), emp::fixed::hourly_rate, 3000);
  rcwrtd(db, eli);
  company.close();
  const std::string asked = "message has salary but no timeticket. Pay by salary\nanswer ";
  // A with N for everybody leaves nobody to pay. The second time Dana is declined, Eli accepted,
  // and A with Y takes in whoever is left, which is June: two on the list.
  EXPECT_EQ(company.play(batch + asked +
                         "A\nmessage Select Yes to include all\nanswer N\n"
                         "message Nobody is due\nanswer\n"
                         "press F4\n" +
                         asked + "N\n" + asked + "Y\n" + asked +
                         "A\n"
                         "message Select Yes to include all\nanswer Y\nexpect CN = 2\n"
                         "expect NM = ELI\nexpect GW = 2,100.00\nexpect UN:3 = 80.00\n" +
                         filed),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(payroll_batch, tells_once_why_nobody_can_be_paid) {
  // Nobody can be computed for a year without rates. The reason is to come in one message that
  // counts the others, not in one message for each employee, and the list stays empty.
  EXPECT_EQ(company.play("today 06152048\nopen PYBATCH\npress F4\n"
                         "message and 4 more: Payroll tax table FED has no rates\nanswer\nexpect CN empty"),
            "");
}

TEST_F(payroll_batch, tells_which_taxes_of_the_firm_have_no_account) {
  // A missing account for the employer's share is only reported: the question whether to file
  // still follows. A missing one for a tax that is withheld stops the filing, as the next test
  // shows.
  EXPECT_EQ(company.play("open DEFAULTS\ngo AC:23\npress Down x4\npress Delete x9\npress F10\n"
                         "wait 300\npress F9\n" +
                         batch +
                         "press F10\nmessage employer's share isn't posted, since no account is set for "
                         "Medicare\nanswer\nmessage File now\nanswer NO"),
            "");
}

TEST_F(payroll_batch, is_filed_as_it_stands_once_missing_accounts_are_entered) {
  const auto default_accounts = [](const std::string& typed) {
    return "open DEFAULTS\ngo AC:19\n" + typed + "\npress F10\n";
  };
  // DEFAULTS is opened once from the menu and once on top of the waiting batch, and each time it
  // goes back to where it came from. The batch is then filed without another F4, so the accounts
  // must be looked up anew at F10.
  EXPECT_EQ(company.play(default_accounts("press Delete x9 Down Delete x9") + "expect menu\n" + batch +
                         "press F10\nmessage No account is set for federal income tax\nanswer\n" +
                         default_accounts("enter 6010 | 2200") + "expect screen PYBATCH\n" + filed),
            "");
  EXPECT_EQ(company.check(), "");
}

// Eli's hourly rate may be there for overtime alone, and Marco's ticket have all of his hours.
TEST_F(payroll_batch, tells_who_may_be_paid_twice) {
  // 80 hours at 26.25 are another 2,100.00 beside the salary, which makes 4,200.00. With the hours
  // set to 0 the salary alone is left.
  EXPECT_EQ(company.play("open EMP\nenter ELI\nclick Pay\ngo RATE\nenter 26.25\npress F10\n"
                         "expect CODE empty\nclose\n" +
                         batch + "message have BOTH a salary AND usual hours\nanswer\npress Down\n" +
                         "expect GW = 4,200.00\ngo UN:1\nenter 0\nexpect GW = 2,100.00\n"),
            "");
  hand_in_ticket("MARCO", "1000", "2000");
  // His usual 1,720.00 and the ticket's 10 x 20.00 make 1,920.00. The message only warns and takes
  // nothing off.
  EXPECT_EQ(company.play(june + "open PYBATCH\ngo NM\nenter MARCO\nmessage BOTH a timeticket\nanswer\n" +
                         "expect GW = 1,920.00\n"),
            "");
}

TEST_F(payroll_batch, goes_back_to_whom_hours_without_a_rate_would_pay_nothing) {
  EXPECT_EQ(
      company.play(batch + "press Down x5\nexpect NM = MARCO\npress F5\nenter 72\ngo UN:4\nenter 8 | | 4\n"
                           "go L1:1\npress F10\nmessage File now\nanswer YES\n"
                           "message Marco Reyes: 8.00 hours have no rate\nanswer N\nexpect NM = MARCO\n"
                           "expect CN = 9\n"),
      "");
}

// Eli's salary is 2,100.00.
TEST_F(payroll_batch, has_taxes_whose_formulas_ask_for_amounts_of_the_check) {
  const std::filesystem::path own = company.folder / "company.taxes";
  std::filesystem::create_directories(own);
  // The company's own file is the library's with one more tax added at its end: 1% of 2,100.00 is
  // 21.00. The stream is a temporary and closes at the end of this statement, so the file is
  // complete when the batch reads it.
  std::ofstream(own / "IA.tax") << std::ifstream(source_folder() / "library/taxes/IA.tax").rdbuf()
                                << "\nkind LI\nformula SLOT(31)*1%\n";
  EXPECT_EQ(company.play(batch + "press Down\nclick Taxes\nexpect LI:1 = 21.00\n" + filed), "");
  EXPECT_EQ(company.check(), "");
}

// 9003 to 9005 were set aside for it. Where other checks have gone on behind them they are left over.
TEST_F(payroll_batch, gives_back_or_tells_the_numbers_of_one_that_broke_off) {
  const std::string opened = june + "open PYBATCH\n";
  // Leaves the settings as a batch does that reserved 9003 to 9005 and never finished. `next` is
  // the number at which the series goes on.
  const auto break_off = [&](const char* next) {
    const int db = company.open();
    put_module_setting(db, "py", "no", 1, nullptr, next);
    put_module_setting(db, "pybatch", "reserved", 1, nullptr, "py|1|OFFICE|9003|9005");
    company.close();
  };
  // 9006 follows directly on 9005, so nothing was issued behind the reserved numbers and they can
  // be used again from 9003.
  break_off("9006");
  EXPECT_EQ(company.play(opened + "expect NO = 9003\n"), "");
  // 9006 to 9009 are gone by now, so the series can't be set back. The three numbers are reported
  // once, and the second opening must be silent.
  break_off("9010");
  EXPECT_EQ(company.play(opened + "message 9003 to 9005\nanswer\nexpect NO = 9010\npress F9\n" + opened +
                         "expect NO = 9010\n"),
            "");
}

TEST_F(payroll_batch, of_a_new_company_begins_with_check_1) {
  const int db = company.open();
  // With every stored next number wiped, all nine checks draw on one series: 1 to 9 are used and
  // 10 comes next.
  for (const char* module : {"py", "cd"})
    for (const int kind : {0, 2, 3}) put_module_setting(db, module, "no", kind, nullptr, "");
  company.close();
  EXPECT_EQ(company.play(batch + "expect NO = 1\nexpect CN = 9\n" + filed + "expect NO = 10\n"), "");
}

TEST_F(payroll_batch, of_a_station_that_dies_leaves_whole_checks_and_the_next_pays_the_rest) {
  constexpr int staff = 1000;
  const int db = company.open();
  hire(db, staff);
  // Signs on once beforehand, as in the test with two clerks, before another station is started.
  ASSERT_EQ(company.play(""), "");
  // The long wait at the end keeps the station alive after YES, so that it is ended from here and
  // not by reaching the end of its script.
  dying_station station(company, "sign on ANNA secret\n" + batch + file + "wait 9000");
  index_cursor numbers(db, py::table, py::index::number);
  // Number 9002 in the index shows that filing is under way. The pause is only 50 microseconds,
  // since a slower look could miss the moment. If the station ends by itself, the test fails here
  // instead of looping for ever.
  while (!numbers.is("9002").first()) {
    ASSERT_TRUE(station.lives()) << "it was never seen filing";
    usleep(50);
  }
  station.die();
  company.close();
  const std::size_t first = checks().size();
  // Proves that it really died in the middle. Had it filed everything, the rest of the test would
  // show nothing.
  EXPECT_LT(first, staff);
  EXPECT_EQ(company.check(), "");
  // Whoever has no check yet is still due: with 12 filed, 1009 - 12 = 997 must be listed.
  const std::string rest = "expect CN = " + std::to_string(staff + 9 - first) + "\n";
  EXPECT_EQ(company.play("pass Filing broke off\n" + batch + rest + filed), "");
  const std::map<std::string, std::string> all = checks();
  EXPECT_EQ(all.size(), staff + 9u);
  // Of 1009 checks, Dana's and Gus's are outside the series. The other 1007 start at 9001, so the
  // last is 10007 exactly when no number was skipped.
  EXPECT_TRUE(all.contains(std::to_string(9000 + staff + 7))) << "no number was left out";
  EXPECT_EQ(company.check(), "");
}

// Eight hours of Petra's June 1 check were vacation.
TEST_F(payroll_batch, pays_whoever_has_had_leave_put_right_while_it_was_on_the_screen) {
  // The earlier check is split into 72 hours and 8 of leave while the batch holds Petra's new one.
  // The usual filing follows directly, with no notice of new amounts between, so this change must
  // neither hold her back nor raise a question.
  EXPECT_EQ(
      company.play("pass Recompute | Y\ntoday 06012026\nopen PY\nenter PETRA\npress F10\nexpect NM empty\n"
                   "close\n" +
                   june +
                   "open PYBATCH\ngo NM\nenter PETRA\nopen PY\npress F2\ngo UN:1\nenter 72\n"
                   "go UN:4\nenter 8 | 17.75 | 5\npress F10\nexpect NM empty\npress F9\n"
                   "expect screen PYBATCH\n" +
                   filed),
      "");
}

// He owes 80.00, of which June 1 took 50.00. The batch takes what is left, and June 1 is put right meanwhile.
TEST_F(payroll_batch, takes_what_the_limit_leaves_when_an_earlier_check_is_put_right_meanwhile) {
  // Changes the June 1 deduction while the batch waits. The first F10 must report new amounts and
  // the second one files. `left` is 80.00 less `amount`: 45.00 leaves 35.00 and 70.00 leaves
  // 10.00.
  const auto with_june_1 = [](const std::string& amount, const std::string& left) {
    return june + "open PYBATCH\ngo NM\nenter MARCO\nopen PY\npress F2\nclick Taxes\ngo OD:1\nenter " +
           amount + "\npress F10\nexpect NM empty\npress F9\nexpect screen PYBATCH\npress F10\n" +
           "message These checks have new amounts\nanswer\n" + filed +
           "close\nopen PY\npress F2\nclick Taxes\nexpect OD:1 = " + left + "\n";
  };
  ASSERT_EQ(company.play("open EMP\nenter MARCO\nclick Deductions\ngo DEDLIMIT:1\nenter 80.00\npress F10\n"
                         "expect CODE empty\nclose\ntoday 06012026\nopen PY\nenter MARCO\npress F10\n"
                         "expect NM empty"),
            "");
  // The June 15 check is deleted between the two rounds. Otherwise Marco would count as paid, and
  // its 35.00 would still use up part of the limit.
  EXPECT_EQ(company.play(with_june_1("45.00", "35.00") + "press F8\nmessage Void or delete\nanswer D\n" +
                         "expect NM empty\nclose\n" + with_june_1("70.00", "10.00")),
            "");
}

TEST_F(payroll_batch, goes_on_when_the_company_has_been_given_other_settings) {
  // The batch is already open when the account is changed, and it isn't opened anew. It must still
  // take a name and file with the settings as they are now.
  EXPECT_EQ(company.play(june +
                         "open PYBATCH\nopen DEFAULTS\ngo AC:5\nenter 1020\npress F10\n"
                         "expect screen PYBATCH\ngo NM\nenter MARCO\nexpect CN = 1\n" +
                         filed),
            "");
}

TEST_F(payroll_batch, selects_employees_by_the_settings_that_hold_now) {
  // The setting is switched on while the batch is open, and the very next F4 has to obey it:
  // whoever has a salary is declined by the standing answer N, the others have no ticket. The row
  // is reached by counting, 25 + 18 = 43, and the expected keyword catches it if the settings ever
  // shift.
  EXPECT_EQ(company.play("pass Pay by salary | N\n" + june +
                         "open PYBATCH\nopen SETTINGS\ngo VALUE:25\npress Down x18\n"
                         "expect KEYWORD:43 = PYBATCH ONLY TIMETICKETS\npress Home Shift+End\nenter Y\n"
                         "press F10\nexpect screen PYBATCH\npress F4\n"
                         "message Nobody is due a paycheck\nanswer"),
            "");
}
}

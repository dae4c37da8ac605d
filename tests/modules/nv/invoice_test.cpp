// The life of an invoice beyond the ordinary day: refusals, rights, other stations, searching, printing.
#include <future>
#include <set>

#include "bookkit/bookkit.h"
#include "tables/ee.h"
#include "tables/tj.h"
#include "tests/fixtures/invoices.h"

using namespace std::chrono_literals;

// Each refusal is cured before the next one is provoked, so only one thing is wrong at a time and
// the message and the cursor can be tied to it.
TEST_F(invoice, is_refused_with_the_cursor_on_what_is_wrong) {
  // The order of the steps follows from that: the missing name is filled in before the number is
  // deleted, and the number comes back before the tax rate of 70 is tried. At the end the answer N
  // must keep what was typed, and only Y leads to the menu.
  EXPECT_EQ(
      company.play("open NV\ngo QO:1\nenter 1 | SHOVEL\npress F10\n" + told("Name error") +
                   "expect at NM\nenter BAKER\ngo NV\npress Delete F10\n" + told("Invoice number error") +
                   "expect at NV\nenter 7\ngo XR\nenter 70\npress F10\n" + told("Tax rate error") +
                   "expect at XR\nenter 7\nclick Details\ngo FL\nenter 0\n" + told("must use F8") +
                   "expect FL empty\ngo FL\nenter 5\n" + told("Invc to CR") + "go TO\nenter 77\n" +
                   told("Invoice not found") + "press F10\n" + told("Which invoice of the customer") +
                   "expect at TO\npress Escape\n" + told("Abandon your changes", "N") +
                   "expect NM = BAKER\npress F9\n" + told("Abandon your changes", "Y") + "expect menu"),
      "");
  // F10 was pressed four times on the way, and none of them may have left a record behind.
  EXPECT_TRUE(all(T_INVOICE).empty());
}

TEST_F(invoice, like_other_documents_is_not_filed_before_it_has_a_line) {
  // The script doesn't insist on being asked about abandoning. Where a screen does ask, this line
  // answers for it, so the same steps fit all five screens.
  std::string steps = "pass Abandon your changes | Y\n";
  // Only the first pair is spelled out. It fixes the element type of the list, and the plain
  // braces after it are converted to that type. A quantity of 3 without an item doesn't make a
  // line either, so the second refusal has to leave the cursor at IN.
  for (const auto& [screen, name] :
       {std::pair{"NV", "BAKER"}, {"KO", "BAKER"}, {"QUOTE", "BAKER"}, {"BQ", "OLDMILL"}, {"VB", "OLDMILL"}})
    steps += std::string("open ") + screen + "\nenter " + name + "\npress F10\n" + told("has no lines") +
             "go QO:1\nenter 3\npress F10\n" + told("has no lines") + "expect at IN\npress F9\nexpect menu\n";
  EXPECT_EQ(company.play(steps), "");
  EXPECT_TRUE(all(T_INVOICE).empty());
}

// A number typed by hand moves the series when it lies a little ahead of it, and leaves it alone
// when it lies far ahead or behind. A number that has been taken is replaced at filing by the next
// free one.
TEST_F(invoice, takes_the_next_free_number_and_moves_the_series_only_when_near) {
  // The number is typed before the name, and the one rake is there because a document without a
  // line isn't filed.
  const auto numbered = [](const std::string& number) {
    return "go NV\nenter " + number + "\ngo NM\nenter BAKER | | 1 | RAKE\n";
  };
  // 1007 is near, so the series goes on with 1008. From there 1200 is 192 ahead and changes
  // nothing, and the third invoice gets the 1008 that was proposed.
  ASSERT_EQ(company.play("open NV\n" + numbered("1007") + filed + "expect NV = 1008\n" + numbered("1200") +
                         filed + "expect NV = 1008\nenter BAKER | | 1 | RAKE\n" + filed),
            "");
  // Sets the series back onto a number that is taken. 1007 and 1008 are both on file by now, so
  // filing has to pass over two numbers to reach 1009.
  put_module_setting(db, "nv", "nv", 0, "", "1007");
  EXPECT_EQ(company.play(shovels + "press F10\n" + told("Assigning 1009 instead") + "expect NV = 1010"), "");
  // The first screen is opened while the series stands at 1010. On a second screen 1050, which is
  // 40 ahead, moves the series to 1051, and 1010 is then used up without moving it back. The first
  // screen finds its number gone and must take 1051, not 1011.
  EXPECT_EQ(company.play(shovels + "open NV\n" + numbered("1050") + filed + numbered("1010") + filed +
                         "close\npress F10\n" + told("Assigning 1051 instead") + "expect NV = 1052"),
            "")
      << "the series has gone on while the invoice was typed";
}

// With no series to compare with, the first number typed starts one. Its digits are counted up and
// letters before them are kept, as in R700 and R701. A number without digits, such as OPENING,
// starts the series at 1.
TEST_F(invoice, begins_a_series_that_is_empty) {
  for (const auto& [first, next] :
       {std::pair{"OPENING", " = 1"}, {"5001", " = 5002"}, {"R700", " = R701"}}) {
    // The setting is emptied in each round, since the filing of the round before has begun a
    // series there.
    put_module_setting(db, "nv", "nv", 0, "", "");
    EXPECT_EQ(company.play(std::string("open NV\ngo NV\nenter ") + first +
                           "\ngo NM\nenter BAKER | | 1 | RAKE\n" + filed + "expect NV" + next),
              "");
  }
}

// The clerk gets every right that these steps need, so only the lock can be what stops her.
TEST_F(invoice, that_another_station_holds_is_left_alone_and_its_holder_named) {
  add_clerk(may::file | may::edit | may::refile | may::void_document);
  ASSERT_EQ(company.play(shovels + filed), "");
  const std::string held = told("User ANNA has this record locked");
  record_buffer* editing = nullptr;
  // The test takes the lock itself, through its own connection, and keeps the buffer while the
  // other clerk works. Zero means that the lock was obtained. Without it the refusals below would
  // have no cause.
  ASSERT_EQ(TestLock(db, address_of(T_INVOICE, "1001"), 3, nullptr, 0, &editing), 0);
  // Three ways of touching the held invoice are tried: a change, F8, and a new document that names
  // it under TO. After the refused change the screen shows the filed figures again, 2 and 53.50.
  // The new document keeps what was typed, with its own total of 26.75.
  EXPECT_EQ(
      company.play("open NV\npress F2\ngo QO:1\nenter 9\n" + held +
                       "expect QO:1 = 2\nexpect GT = 53.50\nexpect @ = Select:\npress F8\n" + held +
                       "press F6\nenter BAKER | | 1 | SHOVEL\nclick Details\ngo TO\nenter 1001\npress F10\n" +
                       held + "expect GT = 26.75",
                   "DANA"),
      "");
  // The lock has to last until the play is over, so the buffer is given back only here.
  rcdmp(editing);
  // BAKER owes the two shovels of the first invoice and nothing of the 26.75 that was refused.
  EXPECT_EQ(customers(), (figures{{"BAKER", 53'50}}));
}

// The screen has accepted the item and the customer before they disappear, so filing has to look
// for both again.
TEST_F(invoice, is_not_filed_with_an_item_or_a_customer_deleted_meanwhile) {
  // Works on a second screen above the invoice, comes back with F9 and files at once. The deletion
  // thus falls between typing and filing.
  const auto deleted = [](const std::string& screen, const std::string& number) {
    return "open " + screen + "\nenter " + number + "\npress F8\n" + told("Delete", "Y") +
           "press F9\nexpect screen NV\npress F10\n";
  };
  // The deleted item is replaced by RAKE before the customer is deleted. Otherwise the second
  // refusal could still be due to the item.
  EXPECT_EQ(company.play("open NV\nenter OAKS | | 1 | SHARPEN\n" + deleted("INVENTORY", "SHARPEN") +
                         told("SHARPEN is no longer on file") + told("not been filed") +
                         "go IN:1\nenter RAKE\n" + deleted("AR", "OAKS") +
                         told("name of this document is no longer on file") + told("not been filed")),
            "");
  EXPECT_TRUE(all(T_INVOICE).empty());
  // A filing that is refused must not have moved stock for its lines first.
  EXPECT_EQ(stock(), figures{});
}

// Another one of the same customer has got its place in the file.
TEST_F(invoice, deleted_while_a_memo_names_it_is_missed_before_that_is_filed) {
  // This becomes invoice 1001, the one that the memo names below.
  ASSERT_EQ(company.play(shovels + filed), "");
  // The memo is left open with 1001 under TO while a second screen deletes 1001 and files 1005 for
  // the same customer. At the place the memo remembers there is an invoice again, even one of
  // BAKER, so neither the place nor the customer is enough to recognise it by.
  EXPECT_EQ(company.play("open ARMEMO\nenter BAKER | | 1 | SHOVEL\nclick Details\ngo TO\nenter 1001\n"
                         "open NV\ngo NV\nenter 1001\npress F8\n" +
                         told("Void or delete", "D") + "go NV\nenter 1005\ngo NM\nenter BAKER | | 3 | RAKE\n" +
                         filed + "press F9\nexpect screen ARMEMO\npress F10\n" +
                         told("The invoice is no longer on file") + "expect at TO"),
            "");
  // The one that is left is 1005: 1001 was deleted, and the memo was refused.
  EXPECT_EQ(all(T_INVOICE).size(), 1u);
}

TEST_F(invoice, is_not_filed_while_its_order_is_being_changed) {
  add_clerk(may::file);
  record_buffer* editing = nullptr;
  // The quantities 3 and 4 are parted by the byte FF. The literal is broken in two because a hex
  // escape takes in every hex digit that follows, so the 4 would become part of the escape.
  ASSERT_EQ(TestLock(db,
                     add_order("3\xFF"
                               "4"),
                     3, nullptr, 0, &editing),
            0);
  // Order 500 can be brought onto the invoice while it is held, and the refusal comes only at F10.
  // The invoice stays on the screen with its order number, so it can be filed later.
  EXPECT_EQ(company.play("open NV\ngo KO\nenter 500\npress F10\n" + told("User ANNA has this record locked") +
                             "expect KO = 500",
                         "DANA"),
            "");
  rcdmp(editing);
  EXPECT_TRUE(all(T_INVOICE).empty());
}

// Going to another field without changing it must not count as an edit. If it did, leaving 1001
// for 1002 would run into the missing right.
TEST_F(invoice, can_be_looked_at_one_after_another_without_the_right_to_edit) {
  add_clerk(0);
  ASSERT_EQ(company.play(shovels + filed + "enter OAKS | | 1 | RAKE\n" + filed), "");
  EXPECT_EQ(
      company.play("open NV\n" + recall("1001") + "go DT\n" + recall("1002") + "expect NM = OAKS", "DANA"),
      "");
}

// Without the right to file, F10 costs the clerk nothing that was typed: name and total are still
// there.
TEST_F(invoice, stays_on_the_screen_of_who_may_not_file_it) {
  add_clerk(0);
  EXPECT_EQ(
      company.play(shovels + "press F10\n" + told("right") + "expect NM = BAKER\nexpect GT = 53.50", "DANA"),
      "");
}

// An invoice made today is turned into an old one by writing to its records, because the screen
// files its terms as text.
TEST_F(invoice, of_older_days_shows_its_packed_terms_and_asks_when_it_was_exported) {
  ASSERT_EQ(company.play("open NV\nenter CASH | | 2 | SHOVEL\n" + filed), "");
  // The journal record is found through the invoice, which holds its address. Both are locked
  // since both are rewritten.
  record_ptr r = lock_of(db, T_INVOICE, address_of(T_INVOICE, "1001")),
             journal = lock_of(db, T_TJ, occ_value(r.get(), nv::value::journal, 1));
  // The text has to be emptied, or the screen could show CASH from there and the packed number
  // would go untested.
  occ_put_text(r.get(), nv::text::terms, 0, "");
  // Four letters are packed into one integer with the first letter in the lowest byte: C is 43, A
  // 41, S 53 and H 48 in hex, which gives 48534143.
  put_fixed_int(r.get(), nv::fixed::terms_number, 'C' | 'A' << 8 | 'S' << 16 | 'H' << 24);
  // The mark of the export is set on the journal record, and the question has to come up when the
  // invoice is changed.
  put_flags(journal.get(), tj::fixed::flags, tj::flags::exported, true);
  rcwrtd(db, r);
  rcwrtd(db, journal);
  // Answering N leaves the invoice in change with 3 still typed, so the second F10 files that same
  // change.
  EXPECT_EQ(company.play("open NV\npress F2\nexpect TR = CASH\ngo QO:1\nenter 3\npress F10\n" +
                         told("has been exported", "N") + "expect @ = Change:\npress F10\n" +
                         told("has been exported", "Y") + "expect NM empty"),
            "");
  // Three shovels at 25.00 with 7 percent tax make 80.25. The new posting has replaced the one for
  // two shovels, otherwise the account would hold both.
  EXPECT_EQ(accounts()["1010"], 80'25);
}

// The clerk may file, but may neither edit nor void, and sees only invoices of her own salesman.
// Each of these limits is met in turn within one play.
TEST_F(invoice, needs_the_right_for_each_step) {
  add_clerk(may::file | may::own_salesman_only);
  put_setting(db, "LSV", "Y");
  record_ptr salesman = lock_of(db, T_NAME, address_of(T_NAME, "DANA"));
  occ_put_text(salesman.get(), name::text::search_names, 2, "DANA");
  rcwrtd(db, salesman);
  // Filed by the other clerk as 1001, this is the invoice that DANA must not get to see.
  ASSERT_EQ(company.play("open NV\nenter GREEN | | 1 | RAKE\n" + filed), "");
  // Her own invoice is 1002. F2 from there tells her that she is at the beginning of the file,
  // since 1001 is passed over, and typing 1001 is refused openly. The sale to KRAMER, which
  // exceeds his credit limit, can be filed once its terms are CASH.
  EXPECT_EQ(company.play(shovels + filed + "press F2\ngo QO:1\nenter 3\n" +
                             told("insufficient privileges to edit") + "expect QO:1 = 2\npress F8\n" +
                             told("right") + "press F2\n" + told("At beginning of file") +
                             "go NV\nenter 1001\n" + told("belongs to another") +
                             "expect NM empty\nenter KRAMER | | 1 | RAKE\n" + told("exceeds credit limit") +
                             "press F10\n" + told("Redo as CASH sale") + "go TR\nenter CASH\n" + filed,
                         "DANA"),
            "");
  // KRAMER is missing here because a cash sale leaves nothing owing. GREEN has one rake at 17.50
  // with 6 percent tax, 18.55.
  EXPECT_EQ(customers(), (figures{{"BAKER", 53'50}, {"GREEN", 18'55}}));
}

// The clerk has all rights over documents, so what she is refused is due to the period alone. The
// other clerk is merely asked and may file anyway.
TEST_F(invoice, outside_the_period_is_questioned_or_refused) {
  add_clerk(may::file | may::edit | may::refile | may::void_document);
  // The period begins today and has no end, as the zero says.
  set_period(db, today(), 0);
  put_setting(db, "LOCK PERIOD", "Y");
  const std::string long_ago = "go DT\nenter 01152020\npress F10\n";
  ASSERT_EQ(company.play(shovels + long_ago + told("outside current period - file anyway", "Y") +
                         "expect NV = 1002"),
            "");
  char day[12];
  // The old invoice can't be moved into the period by giving it today's date, because its original
  // date counts as well. Voiding is refused too, and the invoice stays in change, where an old
  // date is refused for its own sake.
  EXPECT_EQ(
      company.play("open NV\npress F2\ngo DT\nenter " + std::string(date_day_to_mmddyyyy(today(), day)) +
                       "\npress F10\n" + told("Original document date is outside") + undone("V") +
                       told("Date is outside current period") + "expect @ = Change:\n" + long_ago +
                       told("Document date is outside current period"),
                   "DANA"),
      "");
  // No flag is set, so the refused voiding has left no mark on the invoice.
  EXPECT_EQ(invoice_figure("1001", nv::fixed::flags), 0);

  // With both ends at zero there is no period, and 1002 can be filed with today's date.
  set_period(db, 0, 0);
  ASSERT_EQ(company.play(shovels + filed), "");
  // The period ended yesterday, which puts today's invoice outside it.
  set_period(db, 0, today() - 1);  // an end without a beginning
  EXPECT_EQ(company.play("open NV\npress F2\nexpect NV = 1002\n" + undone("V") +
                             told("Date is outside current period") + "expect @ = Select:",
                         "DANA"),
            "");
}

// Dana's screen stays open all day.
TEST_F(invoice, outside_the_period_is_refused_as_soon_as_another_station_has_locked_that) {
  add_clerk(may::file);
  set_period(db, today(), 0);
  // The launch policy matters: the play has to run at once in a thread of its own. A deferred one
  // would not start before get, and the setting would be changed before she had filed anything.
  auto dana = std::async(std::launch::async, [&] {
    return company.play(shovels + filed + "wait 2000\nenter BAKER | | 2 | SHOVEL\ngo DT\nenter 01152020\n" +
                            "press F10\n" + told("Document date is outside current period", "Y") +
                            "expect NM = BAKER",
                        "DANA");
  });
  // Waits until her first invoice is on file, which shows that her screen was open before the
  // setting changes. The second condition is both the pause between two looks and the way out if
  // her play ends without filing.
  while (!address_of(T_INVOICE, "1001") && dana.wait_for(20ms) == std::future_status::timeout) {
  }
  // This falls into the two seconds that her script waits. She answers Y to the message, and the
  // invoice is still not filed.
  put_setting(db, "LOCK PERIOD", "Y");
  EXPECT_EQ(dana.get(), "");
}

// An invoice is refiled, voided, restored, voided again and deleted, and the books are compared
// after each half of the way.
TEST_F(invoice, comes_back_to_the_cent_and_leaves_a_trail_of_its_changes) {
  put_setting(db, "CONFIRM REFILE", "Y");
  ASSERT_EQ(company.play("open NV\nenter BAKER | | 3 | SHOVEL\ngo DS:2\nenter Handle with care\ngo "
                         "QO:3\nenter 0.7 | VS101\n" +
                         filed),
            "");
  // These are the figures to return to. They are taken before the change of BQ, which moves
  // neither money nor goods.
  const figures first = accounts(), taken = stock();
  // While the invoice is voided, BQ can't be changed to Y. After it is restored it still has the X
  // of the change that was filed.
  ASSERT_EQ(company.play("open NV\npress F2\ngo BQ\nenter X\npress F10\n" + told("refile anyway", "Y") +
                         recall("1001") + undone("V") + recall("1001") + "go BQ\nenter Y\npress F10\n" +
                         told("Can't alter voided") + undone("U") + recall("1001") + "expect BQ = X"),
            "");
  EXPECT_EQ(accounts(), first);
  EXPECT_EQ(stock(), taken);
  // The address is kept now, because the trail is asked for by address after the invoice has been
  // deleted and can't be found by number.
  const mlDMA address = address_of(T_INVOICE, "1001");
  const std::size_t journal_records = all(T_TJ).size();
  ASSERT_EQ(company.play("open NV\n" + recall("1001") + undone("V") + recall("1001") + undone("D") +
                         "expect @ = Add:"),
            "");
  EXPECT_EQ(accounts(), figures{});
  EXPECT_EQ(stock(), figures{});
  // Voiding keeps the journal record, and deleting takes away exactly the one that belonged to
  // this invoice.
  EXPECT_EQ(all(T_TJ).size(), journal_records - 1);

  // There is room for more than the five entries expected, so that a surplus one would show up.
  mlDMA entries[9];
  // A multiset fits because voiding happens twice and the order of the entries isn't tested.
  std::multiset<amount> actions;
  for (int n = list_changes(db, address, entries, 9); n--;)
    actions.insert(fixed_int(record_ptr(rcred(db, entries[n])).get(), ee::fixed::action));
  using a = ee::action;
  // The first filing leaves no entry. The trail begins with the refiling.
  EXPECT_EQ(actions, (std::multiset<amount>{a::refiled, a::voided, a::unvoided, a::voided, a::deleted}));
}

// Three invoices that differ in customer, items, tax and terms are enough for each key to pick out
// one of them.
TEST_F(invoice, is_found_by_what_it_holds) {
  ASSERT_EQ(company.play(shovels + filed + "enter GREEN | | 3 | RAKE | 1 | FEED\n" + filed +
                         "enter CASH | | 1 | HOSE\n" + filed),
            "");
  // The field names a column and not a single line: FEED stands on the second line of 1002 and is
  // found from DS:1. GREEN pays 17.50 for a rake, so three make the 52.50. The hose at 40.00 with
  // 2.80 tax makes 42.80.
  const struct {
    const char *field, *key, *found;
  } keys[] = {{"NV", ">1002", "1003"},   {"DS:1", "*feed*", "1002"}, {"QO:1", "3", "1002"},
              {"UP:1", "40.00", "1003"}, {"AM:1", "52.50", "1002"},  {"IN:1", "RAKE", "1002"},
              {"AC:1", "4020", "1002"},  {"TA", "2.80", "1003"},     {"CA", "42.80", "1003"},
              {"SM", "ELI", "1002"},     {"XR", "6.0000", "1002"},   {"TR", "CASH", "1003"}};
  std::string steps = "open NV\n";
  // The second F3 must reach the end of the file, which shows that no later invoice matches. F6
  // then drops the key before the next one is typed.
  for (const auto& k : keys)
    steps += std::string("go ") + k.field + "\ntype " + k.key + "\npress F4 F3\nexpect NV = " + k.found +
             "\npress F3\n" + told("At end of file") + "press F6\n";
  steps +=
      "press Shift+F3 Down Enter\nexpect NV = 1002\npress Shift+F3 End Enter\nexpect NV = 1003\npress "
      "F2\nexpect NV = 1002\n";
  // Also when one from their middle has just been filed
  steps += "go QO:1\nenter 4\n" + filed + "press Shift+F3 Enter\nexpect NV = 1001\npress F6\n";
  // A key that is typed over what stands there
  steps += "type BAKER\npress F4 F2\nexpect NV = 1001\npress F6\n";
  // The four digits are deleted first, so that 2110 is the whole key. After F4 the field shows its
  // own 2100 again, and the search finds no invoice with the other account.
  steps += "go TC\npress Home Delete x4\ntype 2110\npress F4\nexpect TC = 2100\npress F3\n" +
           told("At end of file");
  // Nothing happens to what is typed for it: no invoice is voided, none becomes a credit memo.
  steps += "press F6\ngo NV\nenter 1002\npress F8\n" + told("Void", "V") +
           "click Details\ngo FL\ntype 0\npress F4 F3\nexpect NV = 1002\npress F6\nclick Details\ngo "
           "TO\ntype 1001\n"
           "press F4\nexpect NM empty\ngo T1\ntype Blue\npress F4\n" +
           told("Nothing is found by this field");
  EXPECT_EQ(company.play(steps), "");
}

// Five rakes cost 100.00, not 250.00.
TEST_F(invoice, counts_what_was_typed_once_when_the_user_stays_after_all) {
  // A rake costs 20.00, so the amounts to follow are 40.00 for two and 100.00 for five.
  std::string steps = "open NV\nenter BAKER | | 2 | RAKE\n";
  // Each key is pressed while the 5 is still in the field and not yet entered, and each makes the
  // screen ask about abandoning. After the answer N the 5 must count once. Then the quantity goes
  // back to 2, so every round starts alike.
  for (const char* key : {"F9", "Esc", "F2", "F3", "Shift+F3"})
    steps += std::string("go QS:1\npress Ctrl+A\ntype 5\npress ") + key + "\n" + told("Abandon", "N") +
             "press Enter\nexpect AM:1 = 100.00\ngo QS:1\npress Ctrl+A\nenter 2\nexpect AM:1 = 40.00\n";
  // The same is tried with the search key and with a filing that is turned down: 500 rakes come to
  // 10,000.00, which exceeds the credit limit.
  steps +=
      "go QS:1\npress Ctrl+A\ntype 5\npress F4 Enter\nexpect AM:1 = 100.00\n"
      "go QS:1\npress Ctrl+A\ntype 500\npress F10\n" +
      told("Redo as CASH") + told("exceeds credit limit - file anyway", "N") +
      "press Enter\nexpect AM:1 = 10,000.00\ngo QS:1\npress Ctrl+A\nenter 5\nexpect AM:1 = 100.00\n";
  // The last quantity is 2, which leaves an invoice that can be filed without a question about
  // credit.
  steps += "go QS:1\npress Ctrl+A\ntype 2\npress F7 F7 Enter\nexpect AM:1 = 40.00\n";
  EXPECT_EQ(company.play(steps + filed), "");
}

// Find by gives back what stood there, and "Name error" was told all the same.
TEST_F(invoice, is_filed_after_something_was_typed_over_to_search_by) {
  // The same invoice is typed twice. On the first its name is overwritten for the search and on
  // the second its item, and each must be filed as it was begun.
  const std::string begun = "enter BAKER | | 2 | RAKE\n";
  EXPECT_EQ(company.play("open NV\n" + begun + "go NM\ntype GREEN\npress F4\n" + filed + begun +
                         "go IN:1\ntype HOSE\npress F4\n" + filed),
            "");
}

// A click leads on from the name that was to search by. Whoever only looks at it, or quits, isn't asked about
// it.
TEST_F(invoice, begins_with_the_name_that_was_typed_to_search_by) {
  // Shift+F4 shows what is searched for: the typed beginning with a star, so MILL stands for every
  // name that begins so.
  EXPECT_EQ(company.play("open NV\ntype BAKER\npress F4\ngo QO:1\nenter 2 | RAKE\n" + filed +
                         "type MILL\npress F4 Shift+F4\nmessage Customer = MILL*\nanswer\n"
                         "press F6\ngo SM\ntype D\npress F4 Shift+F4\nmessage Salesman = D*\nanswer\n"
                         "press F9\nexpect menu"),
            "");
}

TEST_F(invoice, comes_by_the_value_of_its_number) {
  // They stand in the order in which the screen must step through them. 9999 comes before 10000,
  // where a comparison as text would turn them round, and 1001-A follows directly on 1001. 55 and
  // QX9 come behind 1000000.
  const std::vector<std::string> numbers{"998",   "1001",    "1001-A", "9999", "10000",
                                         "10010", "1000000", "55",     "QX9"};
  std::string steps = "open NV\n", there, back;
  // They are filed in a mixed order, each once, so that the order of filing can't pass for the
  // order of the numbers.
  for (const std::size_t n : {4, 1, 8, 0, 6, 3, 7, 2, 5})
    steps += "go NV\nenter " + numbers[n] + "\ngo NM\nenter CASH | | 1 | RAKE\n" + filed;
  ASSERT_EQ(company.play(steps), "");
  // One pass builds both ways: the steps forward are appended and the steps back are put in front,
  // which turns the second list round.
  for (const std::string& number : numbers) {
    there += "press F3\nexpect NV = " + number + "\n";
    back.insert(0, "press F2\nexpect NV = " + number + "\n");
  }
  const std::string open = "pass Abandon your changes | Y\nopen NV\n";
  // The way back starts from QX99, which no invoice has and which lies behind the last one, so the
  // first F2 must arrive at QX9.
  EXPECT_EQ(company.play(open + there + "press F3\n" + told("At end of file") + "go NV\nenter QX99\n" + back +
                         "press F2\n" + told("At beginning of file")),
            "");
  // In the list, and from a number that no invoice has
  EXPECT_EQ(
      company.play(open + "press Shift+F3 Enter\nexpect NV = 998\npress Shift+F3 Down x4 Enter\n"
                          "expect NV = 10000\npress Shift+F3 End Up Up Enter\nexpect NV = 1000000\npress F6\n"
                          "go NV\nenter 5000\npress F3\nexpect NV = 9999\npress F6\n"
                          "go NV\nenter 5000\npress F2\nexpect NV = 1001-A\npress F6\n"
                          "go NV\nenter 5000\npress Shift+F3\npress Down Enter\nexpect NV = 10000\n"),
      "");
}

// A pallet holds goods of two lots, and selling it has to take from both and voiding has to give
// back to both.
TEST_F(invoice, sells_a_pallet_and_takes_it_back) {
  // Only the item's own screen keeps the pallets behind a button that must be clicked first. The
  // other steps are the same for the item and its lots.
  const auto tagged = [](const std::string& screen, const std::string& code, const char* quantity) {
    return "open " + screen + "\ngo CODE\nenter " + code + "\nexpect CODE = " + code + "\n" +
           (screen == "INVENTORY" ? "click Pallets\n" : "") +
           "go PALLET\nenter PAL100\ngo PALLETQTY\nenter " + quantity +
           "\npress F10\nexpect CODE empty\nclose\n";
  };
  // The tag stands for 10, made up of 6 from L101 and 4 from L102. Of the 12 wanted, 2 remain on a
  // third line without a lot, and the invoice can't be filed until that line is deleted.
  ASSERT_EQ(company.play(tagged("INVENTORY", "CORN", "10") + tagged("INVENTORYAUX", "L101", "6") +
                         tagged("INVENTORYAUX", "L102", "4") +
                         "open NV\nenter MILLER | | 12\nclick Costs\ngo #0\nenter PAL100\nexpect QS:3 = 2\n"
                         "press F10\n" +
                         told("Auxiliary record required") + "expect at IN:3\npress Ctrl+Delete\n" + filed),
            "");
  const amount corn = quantity_one;
  // The goods of both lots, 6 and 4, have left the stock of the item.
  EXPECT_EQ(stock()["CORN"], -10 * corn);
  // The second line goes down from 4 to 1, so less than the ten stays sold.
  ASSERT_EQ(company.play("open NV\n" + recall("1001") +
                         "click Costs\nexpect #0:2 = PAL100\ngo QO:2\nenter 1\n" + filed),
            "");
  EXPECT_GT(stock()["CORN"], -10 * corn);
  ASSERT_EQ(company.play("open NV\n" + recall("1001") + undone("V")), "");
  EXPECT_EQ(stock(), figures{});
  EXPECT_EQ(accounts(), figures{});
}

// The invoices of one customer lie at both ends of a long row of others, and the search has to
// cross that row in both directions.
TEST_F(invoice, of_a_customer_is_found_behind_hundreds_of_others) {
  ASSERT_EQ(company.play(shovels + filed + "enter GREEN | | 3 | RAKE\n" + filed +
                         "enter BAKER | | 1 | HOSE\n" + filed),
            "");
  std::vector<mlDMA> copies;
  // Writes a changed copy into the same file as its model and remembers its address, for the link
  // between the copies and for deleting them later.
  const auto copy_of = [&](const record_ptr& from, auto change) {
    record_ptr copy(rcalc(db, head_of(from.get())->file));
    rccpy(from.get(), copy.get());
    change(copy.get());
    copies.push_back(rcwrtd(db, copy));
    return copies.back();
  };
  const record_ptr green = read(T_INVOICE, "1002"), journal = journal_of(green.get());
  // All copies are written in one transaction, which the true at the end confirms.
  ASSERT_TRUE(all_or_nothing(db, [&] {
    for (int n = 0; n < 700; ++n) {
      // The numbers run from 1002-0 to 1002-699 and so lie between the two invoices of BAKER, 1001
      // and 1003.
      const mlDMA invoice = copy_of(green, [&](record_buffer* r) {
        occ_put_text(r, nv::text::number, 1, ("1002-" + std::to_string(n)).c_str());
      });
      // The invoice and its journal record point at each other. The journal copy needs the address
      // of the invoice, which exists only after writing, so the invoice is read again and
      // completed afterwards.
      const mlDMA posted =
          copy_of(journal, [&](record_buffer* r) { occ_put_value(r, tj::value::document, 1, invoice); });
      record_ptr r(rcredl(db, invoice));
      occ_put_value(r.get(), nv::value::journal, 1, posted);
      rcwrtd(db, r);
    }
    return true;
  }));
  EXPECT_EQ(company.play("open NV\ntype BAKER\npress F4 F3\nexpect NV = 1001\npress F3\nexpect NV = 1003\n"
                         "press F2\nexpect NV = 1001\npress Shift+F3 Down Enter\nexpect NV = 1003\n"
                         "press F3 F3 F3\n" +
                         told("At end of file")),
            "");
  EXPECT_TRUE(all_or_nothing(db, [&] {
    // The list holds invoices and journal copies alike, 1,400 records, because both were made by
    // the same function.
    for (const mlDMA copy : copies) {
      record_ptr r(rcredl(db, copy));
      rcdel(db, r);
    }
    return true;
  }));
}

TEST_F(invoice, is_printed_after_filing_as_the_company_wants) {
  const std::filesystem::path forms = company.folder / "forms";
  std::filesystem::create_directory(forms);
  put_setting(db, "PDF FOLDER", forms.c_str());
  put_setting(db, "PIM", "89A");
  add_order(
      "3\xFF"
      "4");
  // Counts the files in the folder. The empty braces make the iterator that marks the end.
  const auto printed = [&] { return std::distance(std::filesystem::directory_iterator(forms), {}); };
  // Printing is refused before filing. After F10 the screen stays and offers the next number.
  ASSERT_EQ(company.play(shovels + "press Shift+F10\n" + told("File the invoice first") +
                         "press F10\nexpect screen NV\nexpect NV = 1002"),
            "");
  EXPECT_EQ(printed(), 1) << "it has no order";
  ASSERT_EQ(company.play("open NV\ngo KO\nenter 500\npress F10\nexpect screen NV\nexpect NV = 1003"), "");
  // The invoice from an order adds three files to the one that was there, since forms of the order
  // are printed with it.
  EXPECT_EQ(printed(), 4);
  // The text of every file is searched. The pipe ends with grep, whose status is 0 when the words
  // were found, and that is what system returns.
  const std::string find_picking_list =
      "for f in " + forms.string() + "/*; do pdftotext -layout \"$f\" -; done | grep -q 'Picking List'";
  EXPECT_EQ(std::system(find_picking_list.c_str()), 0) << "the keys for the second order form";
}

TEST_F(invoice, goes_back_to_the_field_that_asked_for_it) {
  // F1 in TO opens the invoice screen from the memo. There F10 does more than file: it closes the
  // screen and puts the new number 1001 into the field.
  EXPECT_EQ(company.play("open ARMEMO\nenter BAKER\nclick Details\ngo TO\npress F1\nexpect screen NV\n"
                         "enter BAKER | | 2 | SHOVEL\npress F10\nexpect screen ARMEMO\nexpect TO = 1001"),
            "");
}

TEST_F(invoice, shows_prices_with_the_decimals_that_are_set_and_stores_four) {
  put_setting(db, "UNIT PRICE DECIMALS", "4");
  ASSERT_EQ(
      company.play("open NV\nenter BAKER | | 100 | GLOVES\ngo UP:1\nenter 4.1250\nexpect AM:1 = 412.50\n" +
                   filed),
      "");
  // Prices are stored in ten-thousandths, so 4.1250 is 41250.
  EXPECT_EQ(number_in(read(T_INVOICE, "1001").get(), nv::text::unit_price), 4'1250);
  put_setting(db, "UNIT PRICE DECIMALS", "2");
  // Two decimals change only what is shown. The amount stays at 412.50, whereas 100 times the 4.13
  // shown would be 413.00.
  EXPECT_EQ(company.play("open NV\npress F2\nexpect UP:1 = 4.13\nexpect AM:1 = 412.50"), "");
}

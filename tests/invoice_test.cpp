// The life of an invoice beyond the ordinary day: refusals, other stations, orders, memos, departments.
#include <set>

#include "bookkit/bookkit.h"
#include "invoices.h"
#include "rightskit/rightskit.h"
#include "tables/ee.h"
#include "tables/ko.h"
#include "tables/memorize.h"
#include "tables/tj.h"

namespace {

// It stops before filing, so a test can add more fields, expect a refusal or append filed. One
// shovel alone comes to 26.75 with tax, two to 53.50.
const std::string shovels = "open NV\nenter BAKER | | 2 | SHOVEL\n";  // 50.00 and 3.50 tax
// After filing, the screen must be back at Add with no customer, so the next invoice can be
// entered in the same script.
const std::string filed = "press F10\nexpect @ = Add:\nexpect NM empty\n";

std::string told(const std::string& text, const std::string& answer = "") {
  return "message " + text + "\nanswer " + answer + "\n";
}
// The letter answers the question that F8 asks: V voids, U takes the voiding back, D deletes.
std::string undone(const std::string& letter) { return "press F8\n" + told("or delete", letter); }
std::string recall(const std::string& number) { return "go NV\nenter " + number + "\nexpect @ = Select:\n"; }

struct invoice : invoices {
  // The test process itself is signed on as ANNA, so the locks it takes are hers. Scripts played
  // with "DANA" need add_clerk first.
  void SetUp() override {
    ASSERT_TRUE(create_administrator("ANNA", "secret"));
    ASSERT_TRUE(sign_on("ANNA", "secret"));
  }
  // The right to open invoices is always included; a test names only the rights beyond it. The
  // user is tied to the name record DANA, which the company must already hold.
  void add_clerk(std::uint32_t rights) {
    ASSERT_TRUE(put_user({"DANA",
                          "",
                          {area::sales | area::inventory},
                          {{area::sales, right_to::sales_invoices, may::open | rights}},
                          true,
                          address_of(T_NAME, "DANA")},
                         "secret"));
  }
  // The order has two lines of rakes for BAKER at 20.0000, with nothing delivered yet: ordered and
  // open start out equal. Both quantities come in one text parted by \xFF. Callers split the
  // literal there, because a digit right after it would be read as part of the hex escape.
  mlDMA add_order(const char* ordered, int flags = 0, const char* invoices_left = "-1",
                  const char* cycle = "") {
    record_ptr order(rcalc(db, get_global_record()->tables[T_ORDER][db].number));
    const std::pair<int, const char*> texts[] = {{ko::text::number, "500"},
                                                 {ko::text::ordered, ordered},
                                                 {ko::text::open, ordered},
                                                 {ko::text::description, "Rake\xFFRake"},
                                                 {ko::text::unit_price,
                                                  "200000\xFF"
                                                  "200000"},
                                                 {ko::text::invoices_left, invoices_left},
                                                 {ko::text::standing, cycle}};
    for (const auto& [field, text] : texts) occ_put_text(order.get(), field, 0, text);
    occ_put_value(order.get(), ko::value::customer, 1, address_of(T_NAME, "BAKER"));
    for (int line : {1, 2}) occ_put_value(order.get(), ko::value::item, line, address_of(T_ITEM, "RAKE"));
    put_fixed_int(order.get(), ko::fixed::flags, flags);
    const mlDMA address = rcwrtd(db, order);
    // The item points back to its order, and this can be written only now that the order has an
    // address. rakes_order reads this link, so tests can see it go when the order is completed and
    // return when it is reopened.
    record_ptr rake = lock_of(db, T_ITEM, address_of(T_ITEM, "RAKE"));
    occ_put_value(rake.get(), inventory::value::orders, 1, address);
    rcwrtd(db, rake);
    return address;
  }
  std::string order_text(int field) const { return occ_text(read(T_ORDER, "500").get(), field, 0); }
  amount order_flags() const { return fixed_int(read(T_ORDER, "500").get(), ko::fixed::flags); }
  mlDMA rakes_order() const { return occ_value(read(T_ITEM, "RAKE").get(), inventory::value::orders, 1); }
};

}

// One entry is refused again and again, and each message is followed by a look at where the cursor
// went or what became of the field. Answering N keeps the entry on the screen, answering Y gives
// it up and leaves for the menu.
TEST_F(invoice, is_refused_with_the_cursor_on_what_is_wrong) {
  EXPECT_EQ(
      company.play("open NV\ngo QO:1\nenter 1 | SHOVEL\npress F10\n" + told("Name error") +
                   "expect at NM\nenter BAKER\ngo NV\npress Delete F10\n" + told("Invoice number error") +
                   "expect at NV\nenter 7\nclick Details\ngo FL\nenter 0\n" + told("must use F8") +
                   "expect FL empty\ngo FL\nenter 5\n" + told("Invc to CR") + "go TO\nenter 77\n" +
                   told("Invoice not found") + "press Escape\n" + told("Abandon your changes", "N") +
                   "expect NM = BAKER\npress F9\n" + told("Abandon your changes", "Y") + "expect menu"),
      "");
  EXPECT_TRUE(all(T_INVOICE).empty());
}

TEST_F(invoice, takes_the_next_free_number_and_moves_the_series_only_when_near) {
  const auto numbered = [](const std::string& number) {
    return "go NV\nenter " + number + "\ngo NM\nenter BAKER | | 1 | RAKE\n";
  };
  // Filing 1007 moves the series to 1008, but 1200 is too far off to move it, so 1008 is still
  // offered and taken by the third invoice.
  ASSERT_EQ(company.play("open NV\n" + numbered("1007") + filed + "expect NV = 1008\n" + numbered("1200") +
                         filed + "expect NV = 1008\nenter BAKER | | 1 | RAKE\n" + filed),
            "");
  // The series is set back to a number in use. As 1007 and 1008 are both taken, filing assigns
  // 1009 and offers 1010 next.
  put_module_setting(db, "nv", "nv", 0, "", "1007");
  EXPECT_EQ(company.play(shovels + "press F10\n" + told("Assigning 1009 instead") + "expect NV = 1010"), "");
}

TEST_F(invoice, that_another_station_holds_is_left_alone_and_its_holder_named) {
  add_clerk(may::file | may::edit | may::refile | may::void_document);
  ASSERT_EQ(company.play(shovels + filed), "");
  const std::string held = told("User ANNA has this record locked");
  record_buffer* editing = nullptr;
  // ANNA holds the invoice through this buffer while DANA works at the other station; it has to be
  // kept until the script is over and then released with rcdmp.
  ASSERT_EQ(TestLock(db, address_of(T_INVOICE, "1001"), 3, nullptr, 0, &editing), 0);
  // An edit and F8 are both refused, and the screen keeps the old 2 and 53.50. The new invoice is
  // refused as well, because it is applied to 1001 and that record is held; its entry of 26.75
  // stays on the screen.
  EXPECT_EQ(
      company.play("open NV\npress F2\ngo QO:1\nenter 9\n" + held +
                       "expect QO:1 = 2\nexpect GT = 53.50\nexpect @ = Select:\npress F8\n" + held +
                       "press F6\nenter BAKER | | 1 | SHOVEL\nclick Details\ngo TO\nenter 1001\npress F10\n" +
                       held + "expect GT = 26.75",
                   "DANA"),
      "");
  rcdmp(editing);
  // Still the first 53.50 alone: neither the edit nor the second invoice has reached the customer.
  EXPECT_EQ(customers(), (figures{{"BAKER", 53'50}}));
}

TEST_F(invoice, needs_the_right_for_each_step) {
  add_clerk(may::file | may::own_salesman_only);
  put_setting(db, "LSV", "Y");
  record_ptr salesman = lock_of(db, T_NAME, address_of(T_NAME, "DANA"));
  occ_put_text(salesman.get(), name::text::search_names, 2, "DANA");
  rcwrtd(db, salesman);
  // ANNA files 1001 for GREEN, which belongs to another salesman. DANA's own invoice is then 1002,
  // and going back from it must end at the beginning of the file instead of showing 1001.
  ASSERT_EQ(company.play("open NV\nenter GREEN | | 1 | RAKE\n" + filed), "");
  EXPECT_EQ(company.play(shovels + filed + "press F2\ngo QO:1\nenter 3\n" +
                             told("insufficient privileges to edit") + "expect QO:1 = 2\npress F8\n" +
                             told("right") + "press F2\n" + told("At beginning of file") +
                             "go NV\nenter 1001\n" + told("belongs to another") +
                             "expect NM empty\nenter KRAMER | | 1 | RAKE\n" + told("exceeds credit limit") +
                             "press F10\n" + told("Redo as CASH sale") + "go TR\nenter CASH\n" + filed,
                         "DANA"),
            "");
  // GREEN owes 17.50 and 1.05 tax for ANNA's rake. KRAMER is missing because his sale was redone
  // as CASH and leaves nothing owing.
  EXPECT_EQ(customers(), (figures{{"BAKER", 53'50}, {"GREEN", 18'55}}));
}

TEST_F(invoice, outside_the_period_is_questioned_or_refused) {
  add_clerk(may::file | may::edit | may::refile | may::void_document);
  set_period(db, today(), 0);
  put_setting(db, "LOCK PERIOD", "Y");
  const std::string long_ago = "go DT\nenter 01152020\npress F10\n";
  // ANNA is asked and may file the old date anyway; the same date is refused to DANA below, with
  // the period locked.
  ASSERT_EQ(company.play(shovels + long_ago + told("outside current period - file anyway", "Y") +
                         "expect NV = 1002"),
            "");
  char day[12];
  // Moving the invoice to today is refused too, because its original date lies outside, and so is
  // voiding it. The last step enters the old date and gets the refusal for the document date.
  EXPECT_EQ(
      company.play("open NV\npress F2\ngo DT\nenter " + std::string(date_day_to_mmddyyyy(today(), day)) +
                       "\npress F10\n" + told("Original document date is outside") + undone("V") +
                       told("Date is outside current period") + "expect @ = Change:\n" + long_ago +
                       told("Document date is outside current period"),
                   "DANA"),
      "");
  // No flag is set, so none of DANA's attempts has refiled or voided the invoice.
  EXPECT_EQ(invoice_figure("1001", nv::fixed::flags), 0);
}

TEST_F(invoice, comes_back_to_the_cent_and_leaves_a_trail_of_its_changes) {
  put_setting(db, "CONFIRM REFILE", "Y");
  // The 0.7 gives a broken quantity, where reversing and posting again could lose a cent.
  ASSERT_EQ(company.play("open NV\nenter BAKER | | 3 | SHOVEL\ngo DS:2\nenter Handle with care\ngo "
                         "QO:3\nenter 0.7 | VS101\n" +
                         filed),
            "");
  const figures first = accounts(), taken = stock();
  // Refiled, voided, refused a change while voided, and unvoided: afterwards accounts and stock
  // must equal the figures taken right after the first filing. BQ is still X, so the refused Y was
  // not kept.
  ASSERT_EQ(company.play("open NV\npress F2\ngo BQ\nenter X\npress F10\n" + told("refile anyway", "Y") +
                         recall("1001") + undone("V") + recall("1001") + "go BQ\nenter Y\npress F10\n" +
                         told("Can't alter voided") + undone("U") + recall("1001") + "expect BQ = X"),
            "");
  EXPECT_EQ(accounts(), first);
  EXPECT_EQ(stock(), taken);
  const mlDMA address = address_of(T_INVOICE, "1001");
  const std::size_t journal_records = all(T_TJ).size();
  ASSERT_EQ(company.play("open NV\n" + recall("1001") + undone("V") + recall("1001") + undone("D") +
                         "expect @ = Add:"),
            "");
  EXPECT_EQ(accounts(), figures{});
  EXPECT_EQ(stock(), figures{});
  // Deleting the invoice removes its journal record as well, leaving one fewer than before.
  EXPECT_EQ(all(T_TJ).size(), journal_records - 1);

  // There is room for more than the five changes expected, so a surplus entry would show up in the
  // comparison. The multiset disregards their order but counts voided twice.
  mlDMA entries[9];
  std::multiset<amount> actions;
  for (int n = list_changes(db, address, entries, 9); n--;)
    actions.insert(fixed_int(record_ptr(rcred(db, entries[n])).get(), ee::fixed::action));
  using a = ee::action;
  EXPECT_EQ(actions, (std::multiset<amount>{a::refiled, a::voided, a::unvoided, a::voided, a::deleted}));
}

TEST_F(invoice, delivers_an_order_and_opens_it_again) {
  const mlDMA order = add_order(
      "3\xFF"
      "4");
  // Of 3 and 4 ordered, the first invoice delivers 3 and 1, which leaves 0 and 3 open and the
  // order backordered.
  ASSERT_EQ(
      company.play("open NV\ngo KO\nenter 500\ngo QS:2\nenter 1\npress F10\n" + told("backordered items")),
      "");
  EXPECT_EQ(order_text(ko::text::open),
            "0\xFF"
            "3");
  EXPECT_EQ(order_flags(), ko::flags::backordered);

  ASSERT_EQ(company.play("open NV\ngo KO\nenter 500\ngo QO:1\nenter 5\n" + filed), "");  // more than is open
  EXPECT_EQ(order_flags(), ko::flags::completed);
  EXPECT_EQ(rakes_order(), 0u);

  ASSERT_EQ(company.play("open NV\n" + recall("1002") + undone("V") + recall("1001") + undone("D") +
                         "expect @ = Add:"),
            "");
  EXPECT_EQ(order_text(ko::text::open),
            "3\xFF"
            "4");
  EXPECT_EQ(order_flags(), 0);
  EXPECT_EQ(rakes_order(), order);
  EXPECT_EQ(fixed_int(read(T_ITEM, "RAKE").get(), inventory::fixed::order_counter_2), 0);
}

TEST_F(invoice, counts_once_against_a_standing_order) {
  add_order(
      "3\xFF"
      "4",
      0, "2", "M");
  // F11 files and keeps the invoice on the screen, so F10 then files the same one again. The
  // invoices left go from 2 to 1, not to 0.
  ASSERT_EQ(company.play("open NV\ngo KO\nenter 500\npress F11\ngo BQ\nenter X\n" + filed), "");
  EXPECT_EQ(order_text(ko::text::invoices_left), "1");
  ASSERT_EQ(company.play("open NV\ngo KO\nenter 500\n" + filed), "");
  // A standing order keeps its open quantities of 3 and 4; it is completed by the second invoice,
  // which uses up the last one left.
  EXPECT_EQ(order_text(ko::text::open),
            "3\xFF"
            "4");
  EXPECT_EQ(order_flags(), ko::flags::completed);
}

TEST_F(invoice, completes_the_quotation_that_it_was_made_from) {
  add_order(
      "3\xFF"
      "4",
      ko::flags::quoted);
  ASSERT_EQ(company.play("open NV\ngo KO\nenter 500\n" + filed), "");
  EXPECT_EQ(order_flags(), ko::flags::quoted | ko::flags::completed);
  // The order's link leads to the invoice made from it, besides the completed flag joining the
  // quoted one.
  EXPECT_EQ(occ_value(read(T_ORDER, "500").get(), ko::value::quotation, 1), address_of(T_INVOICE, "1001"));
}

TEST_F(invoice, keeps_its_credit_memo_which_only_its_own_screen_opens) {
  // The memo takes 1002 from the same series, yet each screen refuses the other's documents by
  // number. Refiling 1001 at the end must not lose the 26.75 that the memo has paid on it.
  ASSERT_EQ(
      company.play(shovels + filed +
                   "open ARMEMO\nenter BAKER | | 1 | SHOVEL\nexpect TR = NET 30,CRMEMO\n"
                   "click Details\ngo TO\nenter 1001\n" +
                   filed + "go NV\nenter 1001\n" + told("Can't select an invoice") +
                   "press F9\nexpect screen NV\ngo NV\nenter 1002\n" +
                   told("Can't select a debit/credit memo") + recall("1001") + "go BQ\nenter X\n" + filed),
      "");
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 26'75);
  // Quantities have four decimals: two shovels went out and one came back, so the stock is down by
  // 1.0000.
  EXPECT_EQ(stock(), (figures{{"SHOVEL", -1'0000}}));
  // With the memo raised to two shovels it cancels the invoice in full, so no account keeps a
  // balance.
  ASSERT_EQ(
      company.play("open ARMEMO\npress F2\nexpect QS:1 = 1\nexpect GT = 26.75\ngo QO:1\nenter 2\n" + filed),
      "");
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 53'50);
  EXPECT_EQ(accounts(), figures{});
  // Voiding the memo takes its payment off the invoice, so BAKER owes 53.50 again and both shovels
  // are out.
  ASSERT_EQ(company.play("open ARMEMO\npress F2 F8\n" + told("Document is paid", "Y") +
                         told("or delete", "V") + "expect @ = Add:"),
            "");
  EXPECT_EQ(invoice_figure("1001", nv::fixed::paid), 0);
  EXPECT_EQ(customers(), (figures{{"BAKER", 53'50}}));
  EXPECT_EQ(stock(), (figures{{"SHOVEL", -2'0000}}));
}

TEST_F(invoice, for_a_layaway_is_posted_when_the_goods_are_fetched) {
  ASSERT_EQ(company.play(shovels + "go TR\nenter LAYAWAY\ngo CA\nenter 10.00\n" + filed), "");
  // Only the deposit is posted so far, as cash against 1020; sale, tax, cost and stock wait until
  // the goods are fetched.
  EXPECT_EQ(accounts(), (figures{{"1010", 10'00}, {"1020", -10'00}}));
  EXPECT_EQ(stock(), figures{});
  ASSERT_EQ(company.play("open NV\npress F2\ngo TR\nenter CASH\n" + filed), "");
  // The whole sale is posted now. The deposit has left 1020, which is back at zero and so not
  // among the figures, and cash stands at the full 53.50.
  EXPECT_EQ(accounts(),
            (figures{{"1010", 53'50}, {"2100", -3'50}, {"4040", -50'00}, {"5040", 30'00}, {"1230", -30'00}}));
  EXPECT_EQ(fixed_int(read(T_ITEM, "SHOVEL").get(), inventory::fixed::order_counter_2), 0);
  EXPECT_EQ(invoice_figure("1001", nv::fixed::flags), nv::flags::refiled | nv::flags::paid_up);
}

TEST_F(invoice, is_spread_over_departments_without_changing_a_balance) {
  put_setting(db, "MODULES", "4294967295,0");  // with area::first_centre_postings
  // Two shovels and a rake make 70.00 and 4.90 tax. Of the 74.90, 14.98 is paid in cash and 59.92
  // is owed; the two sales lines go to departments .10 and .20.
  ASSERT_EQ(
      company.play(
          shovels +
          "enter 1 | RAKE\ngo AC:1\nenter 4040.10\ngo AC:2\nenter 4040.20\ngo BQ\ngo CA\nenter 14.98\n" +
          filed),
      "");
  EXPECT_EQ(accounts(), (figures{{"1010", 14'98},
                                 {"1100", 59'92},
                                 {"2100", -4'90},
                                 {"4040", -70'00},
                                 {"5040", 42'00},
                                 {"1230", -42'00}}));
  const record_ptr journal =
      read_of(db, T_TJ, occ_value(read(T_INVOICE, "1001").get(), nv::value::journal, 1));
  // The journal lines of department .10 are added up by account number, since one account may have
  // several lines. They must come to the shovels' share of 53.50: 10.70 in cash and 42.80 owed.
  figures store;
  for (int n = occ_count(journal.get(), tj::text::amount); n; --n)
    if (occ_value(journal.get(), tj::value::centre_1, n) == address_of(T_GL, ".10"))
      store[text_in(read_of(db, T_GL, occ_value(journal.get(), tj::value::account, n)).get(), 1)] +=
          number_in(journal.get(), tj::text::amount, n);
  // A fifth of 74.90 was paid in cash.
  EXPECT_EQ(store, (figures{{"1010", 10'70},
                            {"1100", 42'80},
                            {"2100", -3'50},
                            {"4040", -50'00},
                            {"5040", 30'00},
                            {"1230", -30'00}}));
}

TEST_F(invoice, made_from_a_template_counts_once_while_it_stands) {
  // The template is read anew at each call, because the scripts in between change its count.
  const auto uses = [&] {
    return fixed_int(read_of(db, T_MEMORIZE, all(T_MEMORIZE).at(0)).get(), memorize::fixed::times_used);
  };
  // The invoice from the template is filed with F11 and again with F10, which must count as one
  // use. F9 then leads back to the list it was opened from.
  ASSERT_EQ(
      company.play(
          shovels +
          "press Ctrl+F10\nexpect screen MEMDOCSAVE\nenter Monthly\ntype 1\npress F10\nexpect screen NV\n"
          "open MEMORIZED\npress F10\nexpect screen NV\npress F11\ngo BQ\nenter X\n" +
          filed + "press F9\nexpect screen MEMORIZED\nexpect NA:1 empty"),
      "");
  EXPECT_EQ(uses(), 1);
  // Voiding the invoice brings the count down to 0 in the list, and unvoiding raises it to 1
  // again.
  ASSERT_EQ(company.play("open NV\npress F2\n" + undone("V") +
                         "open MEMORIZED\nexpect US:1 = 0\npress F9\nexpect screen NV\npress F2\n" +
                         undone("U") + "expect @ = Add:"),
            "");
  EXPECT_EQ(uses(), 1);
}

TEST_F(invoice, is_found_by_what_it_holds) {
  ASSERT_EQ(company.play(shovels + filed + "enter GREEN | | 3 | RAKE | 1 | FEED\n" + filed +
                         "enter CASH | | 1 | HOSE\n" + filed),
            "");
  // Each key fits just one of the three invoices, so a second F3 must reach the end of the file.
  // For example, CA finds 1003 by its 40.00 and 2.80 tax, paid in full as a cash sale.
  const struct {
    const char *field, *key, *found;
  } keys[] = {{"NV", ">1002", "1003"},   {"DS:1", "*feed*", "1002"}, {"QO:1", "3", "1002"},
              {"UP:1", "40.00", "1003"}, {"AM:1", "52.50", "1002"},  {"IN:1", "RAKE", "1002"},
              {"AC:1", "4020", "1002"},  {"TA", "2.80", "1003"},     {"CA", "42.80", "1003"},
              {"SM", "ELI", "1002"},     {"XR", "6.0000", "1002"},   {"TR", "CASH", "1003"}};
  std::string steps = "open NV\n";
  for (const auto& k : keys)
    steps += std::string("go ") + k.field + "\ntype " + k.key + "\npress F4 F3\nexpect NV = " + k.found +
             "\npress F3\n" + told("At end of file") + "press F6\n";
  steps +=
      "press Shift+F3 Down Enter\nexpect NV = 1002\npress Shift+F3 End Enter\nexpect NV = 1003\npress "
      "F2\nexpect NV = 1002";
  EXPECT_EQ(company.play(steps), "");
}

TEST_F(invoice, is_printed_after_filing_as_the_company_wants) {
  const std::filesystem::path forms = company.folder / "forms";
  std::filesystem::create_directory(forms);
  put_setting(db, "PDF FOLDER", forms.c_str());
  put_setting(db, "PIM", "89A");
  add_order(
      "3\xFF"
      "4");
  // The files in the folder are counted; they add up over both invoices. The first, without an
  // order, makes one, and the second, made from order 500, adds three for a total of 4.
  const auto printed = [&] { return std::distance(std::filesystem::directory_iterator(forms), {}); };
  ASSERT_EQ(company.play(shovels + "press F10\nexpect screen NV\nexpect NV = 1002"), "");
  EXPECT_EQ(printed(), 1) << "it has no order";
  ASSERT_EQ(company.play("open NV\ngo KO\nenter 500\npress F10\nexpect screen NV\nexpect NV = 1003"), "");
  EXPECT_EQ(printed(), 4);
}

TEST_F(invoice, goes_back_to_the_field_that_asked_for_it) {
  // F1 in TO opens the invoice screen on top of the memo. Filing there returns to the memo with
  // the new number already in the field.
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
  EXPECT_EQ(number_in(read(T_INVOICE, "1001").get(), nv::text::unit_price), 4'1250);
  put_setting(db, "UNIT PRICE DECIMALS", "2");
  // The price is shown rounded as 4.13, but the amount still comes from the stored 4.1250: 100
  // gloves make 412.50, not 413.00.
  EXPECT_EQ(company.play("open NV\npress F2\nexpect UP:1 = 4.13\nexpect AM:1 = 412.50"), "");
}

TEST_F(invoice, filed_again_keeps_the_very_goods_that_it_had) {
  // F11 and then F10 file the same ten hoses twice. The second filing must keep the goods at 22.00
  // and not draw others.
  ASSERT_EQ(company.play("open NV\nenter BAKER | | 10 | HOSE\npress F11\ngo BQ\nenter X\n" + filed),
            "");  // all at 22.00
  ASSERT_EQ(company.play("open NV\nenter CASH | | 40 | HOSE\n" + filed), "");
  // The next 40 hoses cost 24.00 each, so the account is down by 220.00 and 960.00, or 1180.00
  // together.
  EXPECT_EQ(accounts()["1230"], -(10 * 22'00 + 40 * 24'00));
}

TEST_F(invoice, that_lacks_its_journal_record_is_named_by_the_check) {
  ASSERT_EQ(company.play(shovels + filed), "");
  const mlDMA address = address_of(T_INVOICE, "1001");
  // It writes the new link and returns the former one, so that the test can cut the link with 0
  // and put it back after the check.
  const auto link_journal = [&](mlDMA journal) {
    record_ptr r = lock_of(db, T_INVOICE, address);
    const mlDMA former = occ_value(r.get(), nv::value::journal, 1);
    occ_put_value(r.get(), nv::value::journal, 1, journal);
    return rcwrtd(db, r), former;
  };
  const mlDMA journal = link_journal(0);
  EXPECT_NE(company.check().find("Invoice 1001 has no journal record"), std::string::npos);
  link_journal(journal);
}

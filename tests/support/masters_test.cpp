// Master records: their cards, their screens, and the sample company that is made of them.
#include "masters/masters.h"
#include <gtest/gtest.h>
#include "bookkit/bookkit.h"
#include "get/get.h"
#include "postings/postings.h"
#include "rightskit/rightskit.h"
#include "station/sample_company.h"
#include "tables/defaults.h"
#include "tables/ee.h"
#include "tables/emp.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/name.h"
#include "tables/py.h"
#include "tables/tj.h"
#include "tests/fixtures/session.h"
#include "wagelevy/wagelevy.h"

namespace {

// The company is declared before db because members are made in that order, and db is what opening
// the company returns. Each test gets a new company, so what one test files or deletes isn't seen
// by the next.
struct masters : testing::Test {
  explicit masters(const char* family = "") : company(family) {}
  sample_company company;
  const int db = company.open();

  // The screen's name chooses the kind, and the key is looked up within that kind. A key that
  // isn't on file still gives a card, with no address or not complete, which the tests use to see
  // that something is gone.
  card of(const char* screen, const std::string& key) const {
    const master_kind& kind = *master_kind_named(screen);
    return read_card(db, kind, find_master(db, kind, key));
  }
  // Files a change as a screen would: the card as it was read goes along with the changed one, so
  // that file_card can tell what was changed here. CODE is set first, which lets a key that isn't
  // on file yet make a new record, and a CODE among the changes comes after it and renames the
  // record.
  card_result change(const char* screen, const std::string& key,
                     std::initializer_list<std::pair<const char*, card_lines>> changes) const {
    const card before = of(screen, key);
    card now = before;
    now["CODE"] = {key};
    for (const auto& [label, lines] : changes) now[label] = lines;
    return file_card(db, before, now);
  }
  // The answer is the reason for a refusal, and an empty one means that the record was deleted.
  std::string remove(const char* screen, const char* key) const {
    const card c = of(screen, key);
    return delete_master(db, *c.kind, c.address).why;
  }
  // Walks from address 0 forward until step_master returns 0, which ends the loop before n is
  // raised for it.
  int count(const char* screen) const {
    int n = 0;
    for (mlDMA at = 0; (at = step_master(db, *master_kind_named(screen), at, "", 1));) ++n;
    return n;
  }
};

TEST_F(masters, the_sample_company_is_whole_and_its_stock_is_in_its_books) {
  EXPECT_EQ(count("NAME"), 206);
  EXPECT_EQ(count("EMP"), 10);
  EXPECT_EQ(count("INVENTORY"), 301);
  const master_kind& items = *master_kind_named("INVENTORY");
  amount stock = 0, booked = 0;
  // This walk goes backward, count() goes forward, so both directions are used on the whole file.
  // The card is held by the inner loop's first part and so outlives the list of values that the
  // loop reads from it.
  for (mlDMA at = 0; (at = step_master(db, items, at, "", -1));)
    for (card item = read_card(db, items, at); const std::string& value : item["VALUE"])
      stock += std::stoll(value);
  // These are the accounts that the stock is booked to. Their balances and the value lines of the
  // items are both in cents, so the sums can be compared as they are, without rounding.
  for (const char* account : {"1200", "1210", "1220", "1230", "1240"})
    booked += std::stoll(of("GL", account)["BALANCE"].at(0));
  EXPECT_EQ(stock, booked);
  EXPECT_EQ(of("AP", "IRONWOOD")["BALANCE"], card_lines{"274000"});
  EXPECT_EQ(company.check(), "");
}

TEST_F(masters, a_bad_line_of_a_company_is_named) {
  const struct {
    const char *text, *said;
  } cases[] = {
      {"[AR]\nCODE | NAME | LIMIT\n\nX | Y | lots", "a.txt:4: lots is no number"},
      {"[AR]\nCODE | NAME | SALESMAN\nX | Y | NOBODY", "a.txt:3: SALESMAN: NOBODY isn't on file."},
      {"[AR]\nCODE | COLOR\nX | red", "a.txt:3: a customer has no COLOR"},
      {"[stock]\nITEM | QUANTITY | COST\nRAKE | 1 | 1.23456", "a.txt:3: 1.23456 has more than 4 decimals"},
      {"# Goats\n[goats]", "a.txt:2: there are no [goats]"},
  };
  for (const auto& c : cases) {
    // The stream is a temporary that closes the file at the end of this statement, so fill_company
    // reads the complete text. Each case overwrites the file of the one before.
    std::ofstream(company.folder / "a.txt") << c.text;
    EXPECT_EQ(fill_company(company.folder), c.said);
  }
}

TEST_F(masters, filing_keeps_what_others_have_changed_meanwhile) {
  // Both cards are read before anything else happens and are out of date from here on. They stand
  // for the screens of a clerk who has had them open all the while.
  const card customer = of("AR", "BAKER"), item = of("INVENTORY", "RAKE");
  // The lines of a posting add up to zero, 50.00 to the receivables against 50.00 of sales, and
  // end_of_postings closes the list.
  const posting_line lines[] = {
      {5000, of("GL", "1100").address}, {-5000, of("GL", "4040").address}, {0, end_of_postings}};
  const posting_block sale{customer.address, 0, tj::flags::normal, 46000, tj::kind::entry, 0, lines};
  ASSERT_TRUE(tj_create(db, dadfil(db, "tj"), &sale));
  ASSERT_TRUE(change("AR", "BAKER", {{"TERMS", {"CASH"}}, {"HOLD", {"Y"}}}).address);
  mlDMA rake = item.address, none[3] = {};
  // Quantities have four decimals: -30000 takes 3 rakes out of stock, which leaves 97 of 100, or
  // 970000.
  amount sold = -30000;
  ASSERT_TRUE(
      invmod(0, &rake, none, none + 1, none + 2, &sold, nullptr, nullptr, nullptr, nullptr, nullptr, 0));

  // The new card is made from the old one, so its balance, terms and hold are those of before.
  // Only the limit and CASHONLY differ from what was read, and nothing else may be written over.
  card now = customer;
  now["LIMIT"] = {"300000"};
  now["CASHONLY"] = {"Y"};
  ASSERT_EQ(file_card(db, customer, now).address, customer.address);
  // These are what the others did meanwhile, put in by hand to make the card that is expected: the
  // sale of 50.00, and the terms and hold that were filed after the card was read.
  now["BALANCE"] = {"5000"};
  now["TERMS"] = {"CASH"};
  now["HOLD"] = {"Y"};
  EXPECT_EQ(of("AR", "BAKER").fields, now.fields);

  now = item;
  now["PRICE"] = {"210000"};
  ASSERT_TRUE(file_card(db, item, now).address);
  EXPECT_EQ(of("INVENTORY", "RAKE")["ONHAND"], card_lines{"970000"});
  EXPECT_EQ(of("INVENTORY", "RAKE")["PRICE"], card_lines{"210000"});
  // Here the old card is used once more, though the filing above has changed the price to 21.00
  // already. Both changes are to the same list, so the second is refused.
  now["PRICE"] = {"220000"};
  EXPECT_NE(file_card(db, item, now).why.find("Somebody else has changed this list"), std::string::npos);
}

TEST_F(masters, what_would_do_harm_is_refused_and_changes_nothing) {
  // Each case changes one field of one record, and the reason need only contain the given words.
  // The code miller meets MILLER though it is in small letters. STARTER can't take YARDKIT as a
  // part because YARDKIT holds STARTER already, a circle that is seen through the kit between
  // them.
  const struct {
    const char *screen, *key, *label;
    card_lines lines;
    const char* why;
  } cases[] = {
      {"AR", "BAKER", "CODE", {"miller"}, "is on file already"},
      {"AR", "BAKER", "CODE", {"BA*"}, "can't hold *"},
      {"AR", "BAKER", "NAME", {}, "enter the name"},
      {"AR", "BAKER", "SALES", {"4040.99"}, "no account 4040.99"},
      {"AR", "BAKER", "RULEPRICE", {"10000"}, "Which item"},
      {"AR", "BAKER", "SALES", {"4000"}, "non-postable"},
      {"AR", "BAKER", "ACCOUNT", {"1020"}, "no receivable account"},
      {"AP", "IRONWOOD", "ACCOUNT", {"1100"}, "no payable account"},
      {"INVENTORY", "RAKE", "COLCENTER", {"4040"}, "no profit center"},
      {"AR", "NEW", "CITY", {"Marlow"}, "enter the name"},
      {"EMP", "ELI", "SALARY", {"99999999999"}, "too large"},
      {"INVENTORY", "RAKE", "NOSTOCK", {"Y"}, "stock on hand"},
      {"INVENTORY", "RAKE", "SALES", {"4040.10.20"}, "one profit center"},
      {"INVENTORY", "STARTER", "PART", {"SHOVEL", "RAKE", "YARDKIT"}, "part of itself"},
      {"INVENTORYAUX", "M1001", "KIND", {"L"}, "can't change"},
      {"INVENTORYAUX", "M1001", "CODE", {"M1002"}, "is on file already"},
      {"GL", "1100", "RECEIVE", {}, "has been posted to"},
      {"GL", "1000", "PARENT", {"1010"}, "part of itself"},
      {"GL", "4040", "CENTERS", {".10", "4050"}, "no profit center"},
  };
  for (const auto& c : cases) {
    const card before = of(c.screen, c.key);
    const card_result result = change(c.screen, c.key, {{c.label, c.lines}});
    EXPECT_FALSE(result.address) << c.why;
    EXPECT_NE(result.why.find(c.why), std::string::npos) << result.why;
    // The card is read anew, so a refusal that came after a part of the change had been written
    // would show here. For the customer NEW, both cards are those of a key that isn't on file.
    EXPECT_EQ(of(c.screen, c.key).fields, before.fields) << c.why;
  }
}

TEST_F(masters, a_name_is_one_record_whatever_it_is) {
  const mlDMA employee = of("EMP", "GUS").address;
  // GUS is an employee already. Filing a customer under his code adds to the same record, which is
  // why the address must be the employee's, and the new code and name then hold for him in both
  // roles.
  ASSERT_EQ(change("AR", "GUS", {{"CODE", {"GUSP"}}, {"NAME", {"Gus P."}}}).address, employee);
  const record_ptr gus(rcred(db, of("NAME", "GUSP").address));
  EXPECT_EQ(fixed_int(gus.get(), name::fixed::flags), name::flags::customer | name::flags::employee);
  EXPECT_EQ(text_in(gus.get(), name::text::search_names), "Gus P.");
  // The employee's own record keeps a copy of the code, and renaming the customer must reach it
  // through the link in the name.
  EXPECT_EQ(
      text_in(record_ptr(rcred(db, occ_value(gus.get(), name::value::employee, 1))).get(), emp::text::code),
      "GUSP");
  // Deleting the customer takes away that role alone and leaves the employee. When the employee
  // goes too, nothing is left that needs the name, and its record is gone.
  EXPECT_EQ(remove("AR", "GUSP"), "");
  EXPECT_FALSE(of("AR", "GUSP").complete);
  EXPECT_EQ(remove("EMP", "GUSP"), "");
  EXPECT_FALSE(of("NAME", "GUSP").address);
}

TEST_F(masters, a_name_that_becomes_a_customer_begins_with_what_it_owes) {
  const posting_line lines[] = {
      {5000, of("GL", "1100").address}, {-5000, of("GL", "4040").address}, {0, end_of_postings}};
  // The sale is posted to the receivables under a name that isn't a customer yet. When the
  // customer is made, his balance must begin with these 50.00, or the customers' balances would no
  // longer add up to their account.
  const posting_block sale{
      of("EMP", "GUS").address, 0, tj::flags::normal, 46000, tj::kind::sales_invoice, 0, lines};
  ASSERT_TRUE(tj_create(db, dadfil(db, "tj"), &sale));
  ASSERT_TRUE(change("AR", "GUS", {}).address && change("AP", "GUS", {}).address);
  EXPECT_EQ(of("AR", "GUS")["BALANCE"], card_lines{"5000"});
  EXPECT_EQ(company.check(), "");
}

TEST_F(masters, only_what_nothing_refers_to_is_deleted) {
  record_ptr paycheck(rcalc(db, dadfil(db, "py")));
  // The paycheck has just a number and a link to the employee's record. That link is what the
  // search must find, and the number 500 is what the refusal names.
  occ_put_text(paycheck.get(), 1, 1, "500");
  occ_put_value(paycheck.get(), py::value::employee, 1,
                occ_value(record_ptr(rcred(db, of("EMP", "GUS").address)).get(), name::value::employee, 1));
  ASSERT_TRUE(rcwrtd(db, paycheck));
  const struct {
    const char *screen, *key, *why;
  } cases[] = {{"AR", "KRAMER", "has a balance"},
               {"EMP", "GUS", "document 500"},
               {"NAME", "BAKER", "is a customer"},
               {"NAME", "MILLER-N", "customer MILLER"},
               {"INVENTORY", "RAKE", "stock on hand"},
               {"INVENTORY", "STARTER", "item YARDKIT"},
               {"INVENTORY", "REPAIR", "an employee's line code"},
               {"GL", "4900", "System Defaults"},
               {"GL", "2110", "a tax place"},
               {"GL", "6000", "account 6"}};
  for (const auto& c : cases) {
    EXPECT_NE(remove(c.screen, c.key).find(c.why), std::string::npos) << c.key;
    // A refused deletion must leave the whole card, not just the record.
    EXPECT_TRUE(of(c.screen, c.key).complete);
  }
  // The order matters: YARDKIT has STARTER among its parts, so STARTER can be deleted after it but
  // not before, as the cases above show. Of 301 items, 299 are left.
  for (const char* kit : {"YARDKIT", "STARTER"}) EXPECT_EQ(remove("INVENTORY", kit), "");
  EXPECT_EQ(count("INVENTORY"), 299);
  EXPECT_EQ(company.check(), "");
}

// The long search has passed the document, or the other item, already.
TEST_F(masters, one_that_an_old_record_is_changed_to_name_meanwhile_stays) {
  // The hook below is a function without captures, so what it needs is passed to it in statics,
  // which remove_while sets anew for each try.
  static mlDMA changed, item;
  static int asked, field;
  // A copy of the kind, not a reference to it, so that the hook set below stays within this test
  // and doesn't reach the table that others use.
  master_kind items = *master_kind_named("INVENTORY");
  item = find_master(db, items, "SHARPEN");
  items.in_use = [](const record_buffer* r, const record_buffer*) -> const char* {
    // The first call lets the search go on. From the second on, the hook writes a link to the item
    // into the other record, as somebody else would do during a long search.
    if (++asked < 2) return nullptr;
    record_ptr now(rcredl(r->database, changed));
    const record_ptr before(rcred(r->database, changed));
    occ_put_value(now.get(), field, 1, item);
    // For the document the change is also logged, with the record before and after it. For an item
    // no log is written, so the deletion has to notice that link in another way.
    if (field == ko::value::item) log_change(before.get(), now.get(), "KO", ee::action::refiled);
    rcwrtd(r->database, now);
    return nullptr;
  };
  const auto remove_while = [&](mlDMA record, int names_it_in) {
    changed = record;
    field = names_it_in;
    asked = 0;
    return delete_master(db, items, item).why;
  };
  // An order that names no item yet, so that the search finds nothing in it until the hook has
  // changed it.
  const mlDMA order = rcwrtd(db, record_ptr(rcalc(db, dadfil(db, ko::table))).release());
  EXPECT_NE(remove_while(order, ko::value::item).find("it is used by document"), std::string::npos);
  EXPECT_NE(remove_while(find_master(db, items, "RAKE"), inventory::value::components).find("item RAKE"),
            std::string::npos);
  EXPECT_TRUE(record_ptr(rcred(db, item)));
}

TEST_F(masters, settings_follow_the_numbers_that_they_name) {
  // The values are written the way people enter them: with a blank in front, in small letters, and
  // with a customer's code as part of the keyword. Each must still be recognized when its record
  // gets another number.
  const std::pair<const char*, const char*> set[] = {
      {"VATGL", " 1255.10"}, {"BROKER ID", "eli"}, {"BAKERcommission", "300"}};
  for (const auto& [keyword, value] : set) ASSERT_TRUE(put_setting(db, keyword, value));
  const std::string taxes = "valid 2026-01-01 2026-12-31\nkind OT1\naccount 1 ";
  // The table is put together with the text that it replaces. Its remark after the semicolon must
  // still be there when the account in front of it has been changed.
  ASSERT_EQ(put_tax_table(db, "IL", tax_table_text(db, "IL"), taxes + "2110.10 ; withheld\n"), "");
  ASSERT_EQ(change("AR", "GREEN", {{"MASK", {"4060"}}}).why, "");
  // Both refusals are asked for before the renaming below, while the settings and the tax table
  // still name 1255 and 2110.
  EXPECT_NE(remove("GL", "1255").find("the settings"), std::string::npos);
  EXPECT_NE(remove("GL", "2110").find("a payroll tax table"), std::string::npos);
  const struct {
    const char *screen, *former, *now;
  } cases[] = {{"GL", "1255", "1256"},
               {"GL", "2110", "2115"},
               {"GL", ".10", ".11"},
               {"GL", "4060", "4065"},
               {"EMP", "ELI", "ELIAS"},
               {"AR", "BAKER", "BAKERY"},
               {"INVENTORY", "REPAIR", "MENDING"},
               {"NAME", "HOME", "HQ"}};
  // Accounts and profit centers change separately, and a number can hold both: 1255.10 becomes
  // 1256.10 with the account and 1256.11 with the center, and the tax table's 2110.10 becomes
  // 2115.11.
  for (const auto& c : cases) ASSERT_EQ(change(c.screen, c.former, {{"CODE", {c.now}}}).why, "");
  std::string all = default_text(db, defaults::settings::own_name);
  for (const char* keyword : {"WIP G/L", "WIP LABOR G/L", "VATGL", "BROKER ID", "BAKERYcommission"}) {
    // The value is emptied in each round, so a keyword that is no longer found adds a blank alone
    // instead of repeating the value before it. The setting of BAKER is asked for by its new
    // keyword.
    char value[100] = "";
    get_setting(nullptr, -1, keyword, value);
    all += std::string(" ") + value;
  }
  EXPECT_EQ(all, "HQ 1250 1256 1256.11 ELIAS 300");
  EXPECT_EQ(of("EMP", "WADE")["LINECODE"], card_lines{"MENDING"});
  EXPECT_EQ(of("AR", "GREEN")["MASK"], card_lines{"4065"});
  EXPECT_EQ(tax_table_text(db, "IL"), taxes + "2115.11 ; withheld\n");
}

TEST_F(masters, statements_follow_an_account_that_they_name) {
  // The lists mix single accounts, one in angle brackets, a range and a mask. When 4010 becomes
  // 4011, it is changed where it stands by itself or in brackets. The range and the mask stay as
  // they are, and so does the plain 10 among the accounts, which is no profit center there.
  ASSERT_EQ(change("FORMS", "SALES",
                   {{"HEADING", {"Account"}},
                    {"ACCOUNTS", {"4010, 4020<4010>, 10", "4010 TO 4020", "40*"}},
                    {"LCENTERS", {"10", ".10,20"}}})
                .why,
            "");
  ASSERT_EQ(change("GL", "4010", {{"CODE", {"4011"}}}).why + change("GL", ".10", {{"CODE", {".15"}}}).why,
            "");
  // Among the centers, 10 and .10 mean the same one and both follow it to 15, each written as it
  // was before.
  EXPECT_EQ(of("FORMS", "SALES")["ACCOUNTS"], (card_lines{"4011, 4020<4011>, 10", "4010 TO 4020", "40*"}));
  EXPECT_EQ(of("FORMS", "SALES")["LCENTERS"], (card_lines{"15", ".15,20"}));
}

TEST_F(masters, an_item_that_prices_its_category_stays_under_its_number) {
  // This tries the renaming in earnest. If it weren't refused, GLOVES would be MITTENS afterwards
  // and the later steps would look for an item that is gone.
  const auto is_refused = [&] {
    return change("INVENTORY", "GLOVES", {{"CODE", {"MITTENS"}}}).why.find("prices from it") !=
           std::string::npos;
  };
  ASSERT_EQ(change("INVENTORY", "RAKE", {{"CATEGORY", {"GLOVES"}}, {"BYCAT", {"Y"}}}).why, "");
  EXPECT_TRUE(is_refused());
  // Pricing by category can be wanted by an item or by the company's setting, and either is enough
  // to hold the number. Each is tried alone, and once both are off the renaming goes through.
  ASSERT_EQ(change("INVENTORY", "RAKE", {{"BYCAT", {}}}).why, "");
  ASSERT_TRUE(put_setting(db, "CATEGORY PRICING", "Y"));
  EXPECT_TRUE(is_refused());
  ASSERT_TRUE(put_setting(db, "CATEGORY PRICING", ""));
  EXPECT_EQ(change("INVENTORY", "GLOVES", {{"CODE", {"MITTENS"}}}).why, "");
}

// The same fixture with a company of another family, whose items include ROSES.
struct florists_masters : masters {
  florists_masters() : masters("marketer") {}
};

// What is ordered as ROSES is shared out over the roses, and leaves their stock.
TEST_F(florists_masters, an_item_that_stands_for_its_category_stays_under_its_number) {
  // Both renaming and deleting are refused for ROSES, while MEADOW, which doesn't stand for a
  // category, can be renamed.
  EXPECT_EQ(change("INVENTORY", "ROSES", {{"CODE", {"ROSE-ASST"}}}).why,
            "The items of this category are sold by its number.");
  EXPECT_NE(remove("INVENTORY", "ROSES").find("are sold by its number"), std::string::npos);
  EXPECT_EQ(change("INVENTORY", "MEADOW", {{"CODE", {"PRAIRIE"}}}).why, "");
}

// A clerk finds that an item was set up wrongly when it has been bought and sold already.
TEST_F(masters, what_was_bought_and_sold_is_taken_back_as_it_was) {
  const std::string sells = "open NV\nenter VALLEY | | 100 | ",
                    buys = "open VB\nenter IRONWOOD\ngo QR:1\nenter 5 | ",
                    files = "\npress F10\nexpect NM empty\n",
                    voids = "press F8\nmessage or delete\nanswer V\nexpect NM empty\n",
                    unvoids = "press F8\nmessage or delete\nanswer U\nexpect NM empty\n";
  // Each case files a document, then changes the item, then voids the document and in some cases
  // restores it. The documents are numbered as they are filed, purchases 6001 and 6002 and
  // invoices 1001 and 1002, and the scripts ask for those numbers, so the order of the cases can't
  // be changed freely.
  const struct {
    std::string item, filed;
    std::pair<const char*, card_lines> change;
    std::string then;
    card_lines on_hand;
  } cases[] = {
      {"SHOVEL",
       buys + "SHOVEL\ngo VI\nenter A1" + files,
       {"RATIO", {"120000"}},
       "open VB\ngo VB\nenter 6001\n" + voids,
       {"1000000"}},
      {"HOSE",
       buys + "HOSE\ngo VI\nenter A2" + files,
       {"RATIO", {"120000"}},
       "open VB\ngo VB\nenter 6002\ngo UP:1\nenter 25.00\ngo QR:1\npress Ctrl+B\nexpect IN:2 = HOSE" + files +
           "go VB\nenter 6002\n" + voids + "go VB\nenter 6002\n" + unvoids,
       {"550000"}},
      {"DELIVERY", sells + "DELIVERY" + files, {"NOSTOCK", {}}, "open NV\ngo NV\nenter 1001\n" + voids, {}},
      {"RAKE",
       sells + "RAKE" + files,
       {"NOSTOCK", {"Y"}},
       "open NV\ngo NV\nenter 1002\n" + voids + "go NV\nenter 1002\n" + unvoids,
       {}},
  };
  for (const auto& c : cases) {
    ASSERT_EQ(company.play(c.filed), "") << c.item;
    ASSERT_EQ(change("INVENTORY", c.item, {c.change}).why, "");
    ASSERT_EQ(company.play(c.then), "") << c.item;
    // Voiding must go by what the document did when it was filed. SHOVEL is back at 100 though its
    // RATIO has become 12 since the purchase of 5, and HOSE ends at 55 with its purchase in force
    // again. What isn't kept in stock at the end, or had no stock when sold, shows no quantity.
    EXPECT_EQ(of("INVENTORY", c.item)["ONHAND"], c.on_hand) << c.item;
  }
  EXPECT_EQ(company.check(), "");
}

// Shovels come back that were sold before their item became a kit.
TEST_F(masters, a_kit_that_lies_in_stock_itself_moves_only_its_parts) {
  const std::string sells = "open NV\nenter VALLEY | | ", files = " | SHOVEL\npress F10\nexpect NM empty\n";
  // All 100 shovels are sold, so none is left when the item becomes a kit of one rake each.
  ASSERT_EQ(company.play("pass stock\n" + sells + "100" + files), "");
  ASSERT_EQ(change("INVENTORY", "SHOVEL",
                   {{"NOSTOCK", {"Y"}}, {"OPENKIT", {"Y"}}, {"PART", {"RAKE"}}, {"PARTQTY", {"10000"}}})
                .why,
            "");
  ASSERT_EQ(company.play("open NV\npress F2 F8\nmessage or delete\nanswer V\nexpect NM empty\n" + sells +
                         "2" + files),
            "");
  // The voided invoice puts the 100 shovels back as shovels. The 2 sold after that are sold as a
  // kit and take 2 rakes, 98 of 100, without touching the shovels that lie in stock.
  EXPECT_EQ(of("INVENTORY", "SHOVEL")["ONHAND"], card_lines{"1000000"});
  EXPECT_EQ(of("INVENTORY", "RAKE")["ONHAND"], card_lines{"980000"});
}

TEST_F(masters, secrets_are_not_shown_again) {
  ASSERT_TRUE(
      change("EMP", "GUS", {{"SSN", {"123-45-6789"}}, {"EMAIL", {"FTP://host,in,gus,sesame"}}}).address);
  // Just the last four digits of the number are shown, and the password is replaced by a remark.
  // It is kept as a secret under host and user, where the program can still get it.
  EXPECT_EQ(of("EMP", "GUS")["SSN"], card_lines{"***-**-6789"});
  EXPECT_EQ(of("EMP", "GUS")["EMAIL"], card_lines{"FTP://host,in,gus,(kept apart)"});
  char password[20];
  // The size given is one less than the array's, which leaves a place for the closing zero.
  get_secret("FTP host,gus", password, sizeof password - 1);
  EXPECT_STREQ(password, "sesame");
}

TEST_F(masters, a_clerk_enters_finds_changes_and_deletes) {
  // The script is played as if a clerk typed it, and play returns an empty string when each
  // expected screen, field and message came. What lies between bars goes into one field after
  // another. A message has to be answered before the next step, so a message too many or too few
  // stops the script.
  ASSERT_EQ(company.play(R"(open AR
type qqq*
message QQQ isn't on file
answer
enter NOLAN | Nolan Farms | 12 Mill St | Marlow | Iowa
click Account
go TERMS
enter CSAH
message paid right away is CASH
go TERMS
enter 2% 10TH, NET 30
message gives no discount
go TERMS
enter NETT 30
message NETT 30 is due at once
enter NET 30
go EXEMPT
enter No
go LIMIT
enter 1500
go SALESMAN
enter zzz
message ZZZ isn't on file
answer
enter nobody
press Esc                     # closes the list of those that begin so
enter dan
expect SALESMAN = DANA
click HOLD
press F10
message A state has two letters
answer
enter IA
press F10
message Whoever pays sales tax
answer
press Delete Enter F10
expect CODE empty
press F3
expect CODE = ABBOTT
press F2
expect CODE = ABBOTT
press F6
enter OLDMILL
expect @ = Also a vendor. Add:
press F6
type NOL
press F3
expect NAME = Nolan Farms
click Account
go LIMIT
press Home Shift+End
enter 1
press F3
message Abandon your changes
answer N
expect CODE = NOLAN
press F9
message Abandon your changes
answer Y
open AR
enter NOLAN
click Address
go PHONE
enter 3195550002
go PHONE
enter 3195550001
click Account
go SHIPTO
enter MILLER
go SHIPTO
enter BAKER                   # what is typed over it takes its place
press F10
open INVENTORY
type YARD*
press Enter
expect NAME = Starter set with hose
press F8
message Delete item YARDKIT
answer Y
expect CODE empty
enter RAKE
go CODE
press Home Shift+End
enter HARROW
message Change RAKE to HARROW
answer Y
press F3
message Abandon your changes
answer N
press F10
expect CODE empty
enter SHOVEL
go STOCKACCT
enter 1250
press F10
message stays on the former account
answer N
expect CODE = SHOVEL)"),
            "");
  // The screens have been checked by the script; this reads what was really filed. The limit is
  // 1,500.00, not the 1 that was typed later and abandoned, and of two entries in the same phone
  // or ship-to field the second one counts.
  card nolan = of("AR", "NOLAN");
  EXPECT_EQ(nolan["STREET"], card_lines{"12 Mill St"});
  EXPECT_EQ(nolan["LIMIT"], card_lines{"150000"});
  EXPECT_EQ(nolan["SALESMAN"], card_lines{"DANA"});
  EXPECT_EQ(nolan["HOLD"], card_lines{"Y"});
  EXPECT_EQ(nolan["PHONE"], card_lines{"3195550001"});
  EXPECT_EQ(nolan["SHIPTO"], card_lines{"BAKER"});
  EXPECT_FALSE(of("INVENTORY", "YARDKIT").address);
  // The starter set names HARROW now without having been edited, since RAKE was renamed and not
  // replaced.
  EXPECT_EQ(of("INVENTORY", "STARTER")["PART"], (card_lines{"SHOVEL", "HARROW", "GLOVES"}));
}

TEST_F(masters, two_who_change_the_same_field_are_told_and_the_later_one_decides) {
  // The second card is opened over the first, which has 7,000 typed in but not filed. The inner
  // one files 6,000, and F9 goes back to the outer one, whose F10 then meets the other's change.
  // The script ends before the answer, so that both answers can be added to it.
  const std::string two = R"(open AR
enter BAKER
click Account
go LIMIT
enter 7000
go TERMS
press Home Shift+End
enter CASH
open AR
enter BAKER
click Account
go LIMIT
enter 6000
go DISCOUNT
enter 5
press F10
expect @ = Filed. Add:
press F9
expect at PRICECODE
press F10
message Somebody else has changed "Credit limit" to 6000.00 meanwhile.
answer )";
  EXPECT_EQ(company.play(two + "N\nexpect @ = Filed. Add:\n"), "");
  card baker = of("AR", "BAKER");
  // N leaves the other's limit, but decides about that field alone: the outer card's terms and the
  // inner card's discount are both filed.
  EXPECT_EQ(baker["LIMIT"], card_lines{"600000"});
  EXPECT_EQ(baker["TERMS"], card_lines{"CASH"});
  EXPECT_EQ(baker["DISCOUNT"], card_lines{"50000"});
  // The fields are emptied again, or the second round would find its own values on file and have
  // nothing to disagree about.
  ASSERT_TRUE(change("AR", "BAKER", {{"LIMIT", {}}, {"TERMS", {}}}).address);
  EXPECT_EQ(company.play(two + "Y\nexpect @ = Filed. Add:\n"), "");
  EXPECT_EQ(of("AR", "BAKER")["LIMIT"], card_lines{"700000"});
}

TEST_F(masters, two_who_change_a_list_both_get_their_lines_or_the_later_one_decides) {
  EXPECT_EQ(company.play(R"(open AR
enter BAKER
go NOTES
enter Likes roses
open AR
enter BAKER
go NOTES
enter Call first
press F10
expect @ = Filed. Add:
press F9
expect at NOTES:2
press F10
expect @ = Filed. Add:)"),
            "");
  // Both lines were added to an empty list, so neither replaces the other. The one that was filed
  // first stands first.
  EXPECT_EQ(of("AR", "BAKER")["NOTES"], (card_lines{"Call first", "Likes roses"}));

  const std::string two = R"(open INVENTORY
enter RAKE
click Prices
go PRICE:1
enter 22
open INVENTORY
enter RAKE
click Prices
go PRICE:1
enter 21
press F10
expect @ = Filed. Add:
press F9
press F10
message Somebody else has changed
answer )";
  EXPECT_EQ(company.play(two + "N\nexpect @ = Filed. Add:\n"), "");
  EXPECT_EQ(of("INVENTORY", "RAKE")["PRICE"], (card_lines{"210000", "185000", "175000"}));
  // The first price goes back to 20.00, so that 21 and 22 are both changes again when the script
  // is played with Y.
  ASSERT_TRUE(change("INVENTORY", "RAKE", {{"PRICE", {"200000", "185000", "175000"}}}).address);
  EXPECT_EQ(company.play(two + "Y\nexpect @ = Filed. Add:\n"), "");
  EXPECT_EQ(of("INVENTORY", "RAKE")["PRICE"], (card_lines{"220000", "185000", "175000"}));

  // He decides only on the line that both have changed: what else the other did stays.
  EXPECT_EQ(company.play(R"(open INVENTORY
enter RAKE
click Prices
go PRICE:1
enter 23
go PRICECODE:4
enter A | 100 | 15
open INVENTORY
enter RAKE
click Prices
go PRICE:1
enter 24
go PRICECODE:2
press Ctrl+Delete
go PRICECODE:3
enter A | 10 | 19
press F10
expect @ = Filed. Add:
press F9
press F10
message 24
answer Y
expect @ = Filed. Add:)"),
            "");
  // The list was 22, 18.50 and 17.50. The inner card made the first 24, deleted the second and
  // added 19 from 10 on; the outer one made the first 23 and added 15 from 100 on. Y chooses 23
  // and keeps all else that either did: 23, 17.50, 19 and 15.
  card rake = of("INVENTORY", "RAKE");
  EXPECT_EQ(rake["PRICE"], (card_lines{"230000", "175000", "190000", "150000"}));
  // The breaks must move along with their prices. They have two decimals, so 10 is 1000 and 100 is
  // 10000.
  EXPECT_EQ(rake["BREAK"], (card_lines{"", "", "1000", "10000"}));
}

TEST_F(masters, every_kind_of_link_leads_to_its_screen_and_back) {
  EXPECT_EQ(company.play(R"(open AR
enter GREEN
click Account
go SALESMAN
press F1
expect screen NAME
expect NAME = Eli Sorensen
press F9
expect screen AR
go SALES
press F1
expect screen GL
enter 4045 | Sales - rentals
press F10
expect screen AR
expect SALES = 4045
go LOCATION
press F1
expect screen INVENTORYAUX
enter YARD | The yard | P
press F10
expect screen AR
expect LOCATION = YARD
click Prices
go ITEM
press F1
expect screen INVENTORY
expect CODE = MULCH
press F9
expect screen AR
press F10
expect CODE empty)"),
            "");
  // The account and the location were added on the way, on screens opened from their fields. Their
  // codes came back into those fields and were filed with the customer.
  EXPECT_EQ(of("AR", "GREEN")["SALES"], card_lines{"4045"});
  EXPECT_EQ(of("AR", "GREEN")["LOCATION"], card_lines{"YARD"});
}

TEST_F(masters, rights_are_asked_where_something_is_done) {
  // The steps are joined so that each one needs the success of the one before: the administrator
  // is made, signs on, and then gives PETRA her password. She is signed off again because the
  // script is played as PETRA.
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret") &&
              set_password("PETRA", "secret"));
  sign_off();
  // The rights are asked at three moments: when a customer is deleted, when a vendor's new address
  // is filed, and when the employees are opened. The vendor's card can be opened and typed into,
  // and is refused at F10.
  EXPECT_EQ(company.play(R"(open AR
enter BAKER
press F8
message You don't have the right
answer
press F6
enter IRONWOOD
go STREET
enter 1 Petra's Lane
press F10
message change the name and address of this vendor
answer
press F9
message Abandon your changes
answer Y
expect menu
enter Employees
message You don't have the right
answer
expect menu)",
                         "PETRA"),
            "");
}

}

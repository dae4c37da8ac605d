// The report designer without its screen: definition files, references, selections, pages.
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/name.h"
#include "tables/tj.h"
#include "tests/fixtures/designed_reports.h"

namespace {

// The mask comes from the field's own entry in the lookup, so a change there shows up here. Ten
// figures get brackets and a dash, a number that opens with "+" stays as typed, and the filter
// matches bare figures. The filter picks the record and not its lines: only the first phone is
// 3195550138, yet both are printed.
TEST_F(designer, phone_numbers_are_printed_as_people_write_them) {
  record_ptr r(rcredl(db, bert));
  occ_put_text2(r.get(), name::text::phones, 1, "3195550138");
  occ_put_text2(r.get(), name::text::phones, 2, "+49 30 1234567");
  ASSERT_TRUE(rcwrt(db, r.get()));
  report_definition d;
  add_column(d, 1, "CODE OF NAME", "'      '");
  add_column(d, 10, "PHONES OF NAME", lookup.find("NAME", "PHONES")->mask.c_str());
  d.put(filter_data, 1, "PHONES OF NAME");
  d.put(filter_operator, 1, "=");
  d.put(filter_target, 1, "3195550138");
  EXPECT_EQ(printed(d), "T1       T2\nBERT     (319) 555-0138\n         +49 30 1234567\n");
}

// Commands are for whoever designs the report: a name has none, wherever it comes in.
TEST_F(designer, names_are_printed_as_they_were_typed) {
  // Braces enclose commands such as {{b=dot_green}}, and a backslash breaks a heading into lines.
  // In a name both are plain letters, and so they must come out unchanged in the report below.
  const std::string name = "Ash{{r9}};\\";
  put_invoice(db, "1005", put_name(db, "ASH", name.c_str()), date_text_to_day("05152026"), {100});
  report_definition d = sales_by_customer();
  d.put(mask, 3, "~");
  d.put(hot_spot, 3, "Y");
  // The 100 has no decimals and is compared with the amount as stored, in cents. The invoice was
  // put with {100} and prints as 1.00, so the condition holds and the fifth column shows the name.
  add_column(d, 60, "IF TOTAL OF NV = 100 DATA = NAME OF NAME", "~");
  d.pages[0].put(item_mask, 1, "~");
  d.put(filter_data, 1, "NAME OF NAME");
  d.put(filter_operator, 1, "=");
  // The quotes make the target one text, so nothing in the name is read as part of the condition.
  d.put(filter_target, 1, '"' + name + '"');
  EXPECT_EQ(printed(d),
            "T1         T2          T3              T4                  T5\n"
            "1005       05/15/2026  Ash{{r9}};\\             1.00        Ash{{r9}};\\\n"
            "                       Ash{{r9}};\\             1.00\n"
            "                       All                     1.00\n");
}

TEST_F(designer, a_text_that_opens_its_record_goes_on_below_itself) {
  report_definition d;
  // The shape is six letters wide and "bert Birch" has ten, so the text breaks at its blank and
  // the rest stands under the same column.
  add_column(d, 3, "NAME OF NAME", "/----/");
  add_column(d, 14, "NUMBER OF NV", "~");
  d.put(hot_spot, 1, "Y");
  EXPECT_TRUE(printed(d).starts_with("  T1         T2\n  bert       1001\n  Birch\n")) << printed(d);
}

TEST_F(designer, in_a_narrow_column_a_code_goes_on_below_and_a_figure_does_not) {
  report_definition d;
  add_column(d, 1, "NUMBER OF NV", "~");
  // Columns 1, 5 and 9 leave four places each, of which one stays blank before the next column. So
  // "1001" is cut to "100" with "1" below it, while 1234 in three places becomes "***": half a
  // figure would read as another figure.
  add_column(d, 5, "TOTAL OF NV / 100", "~");
  add_column(d, 9, "DATE OF NV", "' /  /   '");
  // Numbers go by value, so 1.01 comes before 1001 and its row is the first one checked below.
  put_invoice(db, "1.01", bert, date_text_to_day("05152026"), {100});
  EXPECT_TRUE(printed(d).starts_with(
      "T1  T2  T3\n1.0 1   05/15/2026\n1\n100 125 01/15/2026\n1\n100 *** 02/15/2026\n2\n"))
      << printed(d);
}

// As a clerk writes it: "on ~" and "###^##", which are for texts and for cents.
TEST_F(designer, dates_and_quantities_are_right_in_any_mask) {
  // The first record here is the invoice dated 04/15/2026, as the row looked for below shows. Its
  // quantity is put as the text "10.5", and the mask must fill it up to 10.50.
  edit(mlfirst(db, dadfil(db, nv::table)),
       [](record_buffer* r) { occ_put_text(r, nv::text::shipped, 1, "10.5"); });
  report_definition d;
  add_column(d, 1, "DATE OF NV", "on ~");
  // QTY is the name under which this column is added up. The item of the last page prints the sum
  // by that name.
  add_column(d, 20, "SHIPPED OF NV", "###^##", "QTY");
  subtotal_page& of_all = d.pages.emplace_back();
  // A page with the control "2" is printed once, after the last record.
  of_all.put(controls, 1, "2");
  add_item(of_all, 1, 20, "QTY", "###^##");
  const std::string all = printed(d);
  EXPECT_NE(all.find("\non 04/15/2026       10.50\n"), std::string::npos) << all;
  // The changed 10.50 and the quantities of the other lines, 9.00 together, make 19.50.
  EXPECT_TRUE(all.ends_with("\n                    19.50\n")) << all;
}

TEST_F(designer, what_was_asked_is_printed_as_it_was_typed) {
  report_definition d;
  for (const char* words : {"1 OF SCREEN", "2 OF SCREEN", "3 OF SCREEN"}) add_column(d, 1, words, "~");
  // Each prompt lends its shape to the column that prints its answer: "##/##/####" becomes a date
  // shape, ">##,###.##" becomes a figure shape with room for millions, and "~" stays. The order
  // here must be that of the prompt numbers in the columns above.
  d.items[field_mask] = {"##/##/####", ">##,###.##", "~"};
  print_asked_as_typed(d);
  EXPECT_EQ(joined(d.items[mask], '|'), "' /  /   '|#,###,###^##|~");
}

// Words ----------------------------------------------------------------------------------------------------

TEST_F(designer, words_become_references) {
  // Gives the reference, or the first message if there is one, so that good and bad words can
  // share one table. The data_words are made anew for each text, since messages left from one
  // would hide the result of the next.
  const auto from_invoices = [&](const char* text, translate_mode mode = translate_mode::plain) {
    data_words words{lookup, db, "NV"};
    const std::string made = translate(words, text, mode).text;
    return words.messages.empty() ? made : words.messages[0];
  };
  // Words are read from NV: a bare NUMBER is its own field, and a field of another file gets the
  // path that leads there. A sum of money with decimals turns into cents beside an amount, 500.00
  // into 50000, but the factor 1.5 stays. VOIDED is one bit of FLAGS, and gets parentheses in a
  // product so that the multiplication doesn't take FLAGS alone. Words within quotes aren't
  // touched. The last five rows are faults, each with its own message.
  const std::pair<const char*, const char*> examples[] = {
      {"SHIP VIA OF NV", "$SHIP VIA OF NV$"},
      {"$ship_via of nv$", "$SHIP VIA OF NV$"},
      {"NUMBER", "$NUMBER OF NV$"},
      {"NAME OF NAME", "$CUSTOMER OF NV->NAME OF NAME$"},
      {"SALESMAN OF NV->NAME OF NAME", "$SALESMAN OF NV->NAME OF NAME$"},
      {"CREDIT LIMIT OF AR", "$CUSTOMER OF NV->CUSTOMER OF NAME->CREDIT LIMIT OF AR$"},
      {"TOTAL OF NV - PAID OF NV * 2", "$TOTAL OF NV$ - $PAID OF NV$ * 2"},
      {"AMOUNT OF NV", "$AMOUNT(MULTI) OF NV$"},
      {"AMOUNT(MULTI*2) OF NV", "$AMOUNT(MULTI*2) OF NV$"},
      {"NUMBER(3) OF NV", "$NUMBER OF NV$"},
      {"DESCRIPTION OF INVENTORY", "$ITEM(MULTI) OF NV->DESCRIPTION OF INVENTORY$"},
      {"IF TOTAL OF NV > 5 AND PAID OF NV = 0 DATA = \"A OF B\" ELSE DATA = SHIP VIA OF NV",
       "IF $TOTAL OF NV$ > 5 AND $PAID OF NV$ = 0 DATA = \"A OF B\" ELSE DATA = $SHIP VIA OF NV$"},
      {"IF TOTAL OF NV >= 500.00 DATA = 1.5 * TAX OF NV",
       "IF $TOTAL OF NV$ >= 50000 DATA = 1.5 * $TAX OF NV$"},
      {"TOTAL OF NV > 1.5 * TAX OF NV", "$TOTAL OF NV$ > 1.5 * $TAX OF NV$"},
      {"TOTAL OF NV + 5.00", "$TOTAL OF NV$ + 500"},
      {"5 OF SCREEN", "$$prompt 05 of rg_report$ of screen$"},
      {"12 OF SCREEN + 1", "$$prompt 12 of rg_report$ of screen$ + 1"},
      {"COMPANY OF SYSTEM", "$SETTINGS(18) OF SYSTEM$"},
      {"VOIDED OF NV", "$FLAGS OF NV$ & 1"},
      {"TOTAL OF NV * VOIDED OF NV", "$TOTAL OF NV$ * ($FLAGS OF NV$ & 1)"},
      {"OLD(VOIDED OF NV)", "OLD($FLAGS OF NV$ & 1)"},
      {"COLOUR OF NV", "Field not found; $COLOUR OF NV$."},
      {"NUMBER OF NV->NAME OF NAME", "Not a Relation; $NUMBER OF NV$."},
      {"OWNER OF NV->NAME OF NAME", "Relation not found; $OWNER OF NV$."},
      {"CUSTOMER OF NV->NUMBER OF GL", "$CUSTOMER OF NV$ doesn't point to GL."},
      {"$NUMBER OF NV", "Missing ending '$'."}};
  for (const auto& [text, made] : examples) EXPECT_EQ(from_invoices(text), made) << text;
  // For a hot spot the file of the field is added behind a comma.
  EXPECT_EQ(from_invoices("NAME OF NAME", translate_mode::hot_spot), "$CUSTOMER OF NV->NAME OF NAME$,NAME");
  // Whoever names a record means its name.
  const std::pair<const char*, const char*> records[] = {
      {"CUSTOMER OF NV", "CUSTOMER OF NV->NAME OF NAME"},
      {"OLD(ACCOUNT OF TJ)", "OLD(ACCOUNT OF TJ->NAME OF GL)"},
      {"EMPLOYEE OF PY", "EMPLOYEE OF PY->NAME OF EMP->NAME OF NAME"},
      {"NUMBER OF NV", "NUMBER OF NV"}};
  // A relation is followed until a name is reached. EMPLOYEE OF PY takes two steps, because the
  // NAME of EMP is itself a relation to NAME. NUMBER OF NV is no relation and stays as it is.
  for (const auto& [text, made] : records) EXPECT_EQ(with_field_behind(lookup, text), made);
  // Both spellings of a prompt are moved, and the one in dollar signs keeps its two figures: 02
  // becomes 03. "2 OF NV" isn't a prompt, and the last "2 OF SCREEN" is a text in quotes, so
  // neither may change.
  EXPECT_EQ(with_launch_fields_moved(
                "9 OF SCREEN + $$prompt 02 of rg_report$ of screen$ + 2 OF NV + \"2 OF SCREEN\"",
                [](int place) { return place + 1; }),
            "10 OF SCREEN + $$prompt 03 of rg_report$ of screen$ + 2 OF NV + \"2 OF SCREEN\"");
  // Only a field behind a relation needs a test, and it is made on the relation itself. NUMBER OF
  // NV is in the record being read, so its test is empty.
  EXPECT_EQ(get_eof_test({lookup, db, "NV"}, "DESCRIPTION OF INVENTORY"), "#eor($ITEM(MULTI) OF NV$)");
  EXPECT_EQ(get_eof_test({lookup, db, "NV"}, "NUMBER OF NV"), "");
  // A path runs only the way the relations point. Where a relation has several values the path
  // names one of them, as SALES_ACCOUNT(1) does, and where nothing leads to the other file it is
  // empty.
  EXPECT_EQ(lookup.path_between("NV", "TJ"), "JOURNAL OF NV");
  EXPECT_EQ(lookup.path_between("KO", "NAME"), "CUSTOMER OF KO");
  EXPECT_EQ(lookup.path_between("BQ", "NAME"), "VENDOR OF BQ");
  EXPECT_EQ(lookup.path_between("AR", "GL"), "SALES_ACCOUNT(1) OF AR");
  EXPECT_EQ(lookup.path_between("GL", "NV"), "");
}

TEST_F(designer, the_file_to_go_through_is_found) {
  report_definition d = sales_by_customer();
  // No file was chosen, so resolving picks one that reaches all columns and puts it into
  // auto_select.
  resolve_definition(d, lookup, db);
  EXPECT_EQ(d.text(auto_select), "NV");
  // A file chosen by hand is kept even if it doesn't suit. From NAME no relation leads to an
  // invoice, so NUMBER OF NV can't be resolved and the last message says so.
  d.put(select_file, 1, "NAME");
  const std::vector<std::string> told = resolve_definition(d, lookup, db);
  ASSERT_FALSE(told.empty());
  EXPECT_EQ(told.back(), "Can't resolve:\xFE{NUMBER OF NV}\xFEwhen selecting from file: {NAME}");
  // The limits of customers, by their codes: vendors have none.
  report_definition limits;
  add_column(limits, 1, "NAME OF NAME", "~");
  add_column(limits, 40, "CREDIT LIMIT OF AR", "#,###,###^##");
  EXPECT_EQ(resolve_definition(limits, lookup, db), std::vector<std::string>());
  // AR has the limit and points to the customer, so both columns can be had from it. No order was
  // asked for either: resolving fills in the code of the customer.
  EXPECT_EQ(limits.text(auto_select) + ", " + limits.text(sort_data), "AR, CODE OF NAME");
  // The lines of orders tell their items: going through these would show the first line of each open order.
  for (const char* of_order : {"ORDERED OF KO", "SUBTOTAL OF KO"}) {
    report_definition by_item;
    add_column(by_item, 1, "NUMBER OF INVENTORY", "'        '");
    add_column(by_item, 12, of_order, "######.##");
    resolve_definition(by_item, lookup, db);
    EXPECT_EQ(by_item.text(auto_select), "KO");
  }
  // Without a chosen file the index alone decides, and index_fault gives an empty text where
  // nothing is wrong with it.
  d.put(select_file, 1, "");
  d.put(select_index, 1, "COLOUR OF NV");
  EXPECT_EQ(index_fault(d, lookup, db), "Index COLOUR of file NV Doesn't exist.");
  d.put(from_data, 1, "\"1002\"");
  d.put(select_index, 1, "NUMBER OF NV");
  EXPECT_EQ(index_fault(d, lookup, db), "");
  // Its paid invoices stand behind all others.
  d.put(select_index, 1, "CUSTOMERS ORDER OF NV");
  // This index is a good one as long as it is read from end to end. Only a From or To makes it a
  // fault, which is why the same index passes once From is empty again. Just the opening of the
  // message is compared.
  EXPECT_EQ(index_fault(d, lookup, db).substr(0, 23), "From and To don't work ");
  d.put(from_data, 1, "");
  EXPECT_EQ(index_fault(d, lookup, db), "");
}

// Files ----------------------------------------------------------------------------------------------------

TEST_F(designer, a_file_keeps_the_definition) {
  report_definition d = sales_by_customer();
  d.put(author, 1, "Anna");
  d.put(author, 2, "Bert");
  d.put(comments, 2, "12\" pots {OR} '");
  d.put(written, 1, "02032026");
  d.put(mask, 7, "far down");
  d.put(code, 1, "x = 1");
  d.put(code, 3, "y = 2");
  d.put(code_bits, 1, "192");
  // 70000 letters are more than a length of 16 bits can tell, which ends at 65535.
  d.put(break_data, 1, std::string(70000, 'x'));
  // A whole file is the definition followed by its program. Some of the checks below take one
  // without the other.
  const std::string text = definition_text(d), whole = text + program_text({"end"});
  report_definition read;
  std::string told;
  ASSERT_TRUE(read_definition(whole, read, &told)) << told;
  // Writing again what was read must give the same bytes. This covers each field that is written,
  // also those not looked at one by one.
  EXPECT_EQ(definition_text(read), text);
  EXPECT_EQ(read.text(codes), "REQ,DTE");
  EXPECT_EQ(read.text(mask, 7), "far down");
  EXPECT_EQ(read.text(listing, 5), "{CODE    } end");
  EXPECT_NE(text.find("{B5      }! Written: 02/03/2026\r\n"), std::string::npos);
  // The values of a field share one line with the byte 4 between them, in the order of the
  // columns.
  EXPECT_NE(text.find("{D2-1    }! NUMBER OF NV\4DATE OF NV\4NAME OF NAME\4TOTAL OF NV\r\n"),
            std::string::npos);

  // A file cut off after 900 letters, a definition without its program and a program without its
  // definition are all refused.
  EXPECT_FALSE(read_definition(whole.substr(0, 900), read, &told));
  EXPECT_FALSE(read_definition(text, read, &told));
  EXPECT_FALSE(read_definition("{        }! *** Report code begins here. ***\r\n", read, &told));
  std::string damaged = whole;
  // Breaks one line in two just where its tag stood, so that what follows begins with no tag at
  // all.
  damaged.replace(damaged.find("{M2-1"), 5, "\r\nxyz");
  EXPECT_FALSE(read_definition(damaged, read, &told));
  EXPECT_TRUE(told.ends_with("is damaged")) << told;
  // The same definition was used for the good reading above. After a failed one it has no title,
  // so nobody goes on with half a report.
  EXPECT_TRUE(read.text(title).empty());

  subtotal_page page;  // as the screen keeps it: with every letter
  // The byte \xFE also stands between the parts of the "Can't resolve" message above. Here it is a
  // letter, and must come back from packing as one.
  page.put(item_data, 2, "\"V\xFDroba \xFE\xF3r\"");
  EXPECT_EQ(unpacked_page(packed_page(page)).text(item_data, 2), page.text(item_data, 2));
}

TEST_F(designer, an_older_program_is_made_anew_unless_somebody_has_changed_it) {
  report_definition d = sales_by_customer();
  resolve_definition(d, lookup, db);
  const std::string older =
      definition_text(d) + program_text({"! Made by the report designer, version 1", "x = 1"});
  // The changed file differs from the older one by a single figure in its program, and that is
  // enough to count as somebody's work.
  std::string without_returns = older, changed = older;
  // A file may lose its carriage returns on the way without anybody having edited it. That must
  // not pass for a change, or such a program would never be renewed.
  std::erase(without_returns, '\r');
  changed.replace(changed.find("x = 1"), 5, "x = 2");
  for (const std::string& unchanged : {older, without_returns})
    EXPECT_EQ(with_current_program(unchanged, db).find("x = 1"), std::string::npos);
  // A changed program comes back byte for byte, together with its definition.
  EXPECT_EQ(with_current_program(changed, db), changed);
}

// Programs -------------------------------------------------------------------------------------------------

TEST_F(designer, records_are_selected_and_sorted) {
  // Prints two columns, takes out the blanks and turns line ends into "|", so a whole report fits
  // on one line. The number of an invoice runs into its first amount: "1001100.00|25.50|" is
  // invoice 1001 with 100.00 and then 25.50, and "10047.00|0.00|0.01|" is 1004 with three lines.
  const auto numbers = [&](const std::function<void(report_definition&)>& change) {
    report_definition d;
    add_column(d, 1, "NUMBER OF NV", "'    '");
    add_column(d, 10, "AMOUNT OF NV", "######^##");
    // Without headings the report begins with its first record.
    d.put(heading, 1, "");
    d.put(heading, 2, "");
    change(d);
    std::string text = printed(d);
    std::replace(text.begin(), text.end(), '\n', '|');
    std::erase(text, ' ');
    return text;
  };
  // The link stands behind its condition and joins it to the next one. An empty link ends the
  // group.
  const auto filter = [](report_definition& d, int n, const char* words, const char* sign, const char* target,
                         const char* link = "") {
    d.put(filter_data, n, words);
    d.put(filter_operator, n, sign);
    d.put(filter_target, n, target);
    d.put(filter_link, n, link);
  };
  EXPECT_EQ(numbers([](auto&) {}), "1001100.00|25.50|10021234.56|1003-5.00|10047.00|0.00|0.01|");
  EXPECT_EQ(numbers([](auto& d) { d.put(sort_order, 1, "Descending"); }),
            "10047.00|0.00|0.01|1003-5.00|10021234.56|1001100.00|25.50|");
  // Both ends of a range belong to it.
  EXPECT_EQ(numbers([](auto& d) {
              d.put(from_data, 1, "\"1002\"");
              d.put(to_data, 1, "\"1003\"");
            }),
            "10021234.56|1003-5.00|");
  // Sorting by a field of the lines takes the records apart. Each line becomes a row with its
  // number again: 1003 with -5.00, then 1004 with 0.00, 0.01 and 7.00, then 1001 with 25.50 and
  // 100.00, and 1002 last.
  EXPECT_EQ(numbers([](auto& d) { d.put(sort_data, 1, "AMOUNT OF NV"); }),
            "1003-5.00|10040.00|10040.01|10047.00|100125.50|1001100.00|10021234.56|");
  // The "D" of the first field turns the whole order round. The invoices of bert come before the
  // one of Anna, and among his the dates fall as well: 1004, 1002, 1001.
  EXPECT_EQ(numbers([](auto& d) {
              d.put(sort_data, 1, "NAME OF NAME");
              d.put(sort_data, 2, "DATE OF NV");
              d.put(sort_order, 1, "D");
            }),
            "10047.00|0.00|0.01|10021234.56|1001100.00|25.50|1003-5.00|");
  // Invoice 1001 comes to exactly 125.50 and is left out, as ">" means more than that.
  EXPECT_EQ(numbers([&](auto& d) { filter(d, 1, "TOTAL OF NV", ">", "125.50"); }), "10021234.56|");
  // A condition without an operator asks whether there is anything at all. Each invoice has a
  // customer's name, and in the next check none is voided.
  EXPECT_EQ(numbers([&](auto& d) { filter(d, 1, "NAME OF NAME", "", ""); }),
            "1001100.00|25.50|10021234.56|1003-5.00|10047.00|0.00|0.01|");
  EXPECT_EQ(numbers([&](auto& d) { filter(d, 1, "VOIDED OF NV", "", ""); }), "");
  // Neither "=" nor "$" minds capitals, and "$" finds its text anywhere within the other: "ASH" is
  // in "Anna Ash".
  EXPECT_EQ(numbers([&](auto& d) {
              filter(d, 1, "CODE OF NAME", "=", "\"anna\"", "AND");
              filter(d, 2, "NAME OF NAME", "$", "\"ASH\"");
            }),
            "1003-5.00|");
  // Two groups: a record must pass both. A text within texts joins nothing.
  EXPECT_EQ(numbers([&](auto& d) {
              filter(d, 1, "NUMBER OF NV", "=", "\"1002\"", "OR");
              filter(d, 2, "NUMBER OF NV", "=", "\"1004\"");
              filter(d, 3, "NAME OF NAME", "#", "\"BLACK OR WHITE AND ALL\"");
            }),
            "10021234.56|10047.00|0.00|0.01|");
  // AND binds closer than OR. Invoice 1001 isn't below zero, so the first pair fails, but 1004
  // passes by its date alone. If OR bound closer, 1004 would fail for its number and nothing would
  // be printed. The OR behind the last condition joins nothing and does no harm.
  EXPECT_EQ(numbers([&](auto& d) {
              filter(d, 1, "NUMBER OF NV", "=", "\"1001\"", "AND");
              filter(d, 2, "TOTAL OF NV", "<", "0", "OR");
              filter(d, 3, "DATE OF NV", ">", "\"04/01/2026\"", "OR");
            }),
            "10047.00|0.00|0.01|");
  // One of its lines must fit, or none may.
  for (const char* sorted : {"", "NUMBER OF NV"}) {
    // Each of these is asked with and without a sort field, and both ways must choose the same
    // records. The target 1 is one cent: 1004 has a line of 0.01, and is then printed with all its
    // lines.
    EXPECT_EQ(numbers([&](auto& d) {
                d.put(sort_data, 1, sorted);
                filter(d, 1, "AMOUNT OF NV", "=", "1");
              }),
              "10047.00|0.00|0.01|");
    // The opposite of the check before: 1004 goes because one of its lines is 0.01, though its
    // other two aren't.
    EXPECT_EQ(numbers([&](auto& d) {
                d.put(sort_data, 1, sorted);
                filter(d, 1, "AMOUNT OF NV", "#", "1");
              }),
              "1001100.00|25.50|10021234.56|1003-5.00|");
    // Only invoices with a second line have "ine 2" in a description, which leaves out 1002 and
    // 1003.
    EXPECT_EQ(numbers([&](auto& d) {
                d.put(sort_data, 1, sorted);
                filter(d, 1, "DESCRIPTION OF NV", "$", "\"ine 2\"");
              }),
              "1001100.00|25.50|10047.00|0.00|0.01|");
    // What isn't told of lines decides nothing about how many of them must fit.
    EXPECT_EQ(numbers([&](auto& d) {
                d.put(sort_data, 1, sorted);
                filter(d, 1, "AMOUNT OF NV", "=", "1");
                filter(d, 2, "NAME OF NAME", "#", "\"Anna Ash\"");
              }),
              "10047.00|0.00|0.01|");
    // A "#" that asks for nothing of the lines leaves it at one that fits.
    EXPECT_EQ(numbers([&](auto& d) {
                d.put(sort_data, 1, sorted);
                filter(d, 1, "AMOUNT OF NV", "=", "1", "AND");
                filter(d, 2, "NUMBER OF NV", "#", "\"1002\"");
              }),
              "10047.00|0.00|0.01|");
  }
  // "=" is asked of one line, "#" of all: an invoice without lines has none that's excluded.
  put_invoice(db, "1005", anna, date_text_to_day("05152026"), {});
  for (const char* sorted : {"", "NUMBER OF NV"}) {
    EXPECT_EQ(numbers([&](auto& d) {
                d.put(sort_data, 1, sorted);
                filter(d, 1, "AMOUNT OF NV", "#", "1");
              }),
              "1001100.00|25.50|10021234.56|1003-5.00|10050.00|");
    for (const char* link : {"", "AND"})
      EXPECT_EQ(numbers([&](auto& d) {
                  d.put(sort_data, 1, sorted);
                  filter(d, 1, "AMOUNT OF NV", "<", "30.00", link);
                  filter(d, 2, "DESCRIPTION OF NV", "#", "\"Line 3\"");
                }),
                "1001100.00|25.50|1003-5.00|10050.00|");
  }
  // The index may be another file's.
  report_definition customers;
  add_column(customers, 1, "NAME OF NAME", "'          '");
  customers.put(heading, 1, "");
  customers.put(select_file, 1, "NAME");
  // The report goes through customers in the order of their invoices. From 1003 on there are two,
  // 1003 of Anna and 1004 of bert, so each customer is printed once.
  customers.put(select_index, 1, "NUMBER OF NV");
  customers.put(from_data, 1, "\"1003\"");
  EXPECT_EQ(printed(customers), "Anna Ash\nbert Birch\n");
  EXPECT_EQ(printed_as_form(customers, "BERT"), "bert Birch\n");
}

// A firm that has come to its ten thousandth invoice goes on finding those before it.
TEST_F(designer, numbers_of_documents_go_by_their_value) {
  // As texts these would be out of order: "10000" comes before "1001", and "999" after them all.
  // M-10 isn't a figure, and stands behind the figures.
  for (const char* number : {"999", "9999", "10000", "10001", "M-10"})
    put_invoice(db, number, anna, date_text_to_day("05152026"), {100});
  const auto numbers = [&](std::initializer_list<std::pair<int, const char*>> fields) {
    report_definition d;
    add_column(d, 1, "NUMBER OF NV", "'     '");
    d.put(heading, 1, "");
    for (const auto& [field, text] : fields) d.put(field, 1, text);
    std::string text = printed(d);
    std::ranges::replace(text, '\n', ' ');
    return text;
  };
  EXPECT_EQ(numbers({}), "999 1001 1002 1003 1004 9999 10000 10001 M-10 ");
  EXPECT_EQ(numbers({{sort_order, "D"}}), "M-10 10001 10000 9999 1004 1003 1002 1001 999 ");
  EXPECT_EQ(numbers({{sort_data, "NUMBER OF NV"}}), "999 1001 1002 1003 1004 9999 10000 10001 M-10 ");
  // Compared as texts this range would be empty, as "999" is greater than "1002".
  EXPECT_EQ(numbers({{from_data, "999"}, {to_data, "1002"}}), "999 1001 1002 ");
  EXPECT_EQ(numbers({{from_data, "9999"}, {to_data, "10000"}}), "9999 10000 ");
  // A filter must go by value as well. By letters "10000" and "10001" would be below "1002", and
  // 999 wouldn't.
  EXPECT_EQ(numbers({{filter_data, "NUMBER OF NV"}, {filter_operator, "<"}, {filter_target, "\"1002\""}}),
            "999 1001 ");
}

// What a posting belongs to may be any document, and is known by its number.
TEST_F(designer, no_document_is_none_whatever_its_number) {
  // The number M-10 doesn't begin with a figure, so whoever took its value for that of the
  // document could find 0 and think there was none.
  const record_ptr invoice(rcred(db, put_invoice(db, "M-10", anna, date_text_to_day("05152026"), {4200})));
  record_ptr journal(rcredl(db, occ_value(invoice.get(), nv::value::journal, 1)));
  // The posting holds the address of the invoice. It is this that makes the document more than
  // none.
  occ_put_value(journal.get(), tj::value::document, 1, head_of(invoice.get())->address);
  rcwrtd(db, journal);
  report_definition d;
  add_column(d, 1, "AMOUNT OF TJ", "######^##");
  d.put(filter_data, 1, "DOCUMENT OF TJ");
  d.put(filter_operator, 1, "=");
  d.put(filter_target, 1, "0");
  const std::string report = printed(d);
  // Postings without a document must still be there. Otherwise the next check would pass on an
  // empty report.
  EXPECT_NE(report.find("7.00"), std::string::npos) << report;
  EXPECT_EQ(report.find("42.00"), std::string::npos) << report;
}

TEST_F(designer, a_record_that_goes_on_is_named_again_on_the_next_page) {
  const mlDMA apple = add(inventory::table, {"APPLE"});
  edit(apple, [](record_buffer* r) {
    // Occurrence 0 takes all lines of the field at once, with \xFF between them. The text is
    // written in pieces because a hex escape swallows the hex figures behind it: "\xFF2" would be
    // read as one number. The stock is in ten-thousandths, so 10000 prints as 1.0000.
    occ_put_text(r, inventory::text::stock, 0,
                 "10000\xFF"
                 "20000\xFF"
                 "30000");
  });
  report_definition d;
  add_column(d, 1, "NUMBER OF INVENTORY", "'     '");
  add_column(d, 8, "STOCK OF INVENTORY", "###^####");
  // Rows for records end above the footer line. With 4 that leaves the headings and two lines, so
  // the third line of APPLE goes to a new page and its number is printed there again.
  d.put(footer_line, 1, "4");
  EXPECT_EQ(printed(d), "T1     T2\nAPPLE    1.0000\n         2.0000\nT1     T2\nAPPLE    3.0000\n");
  // This column is the constant 1, added up as ITEMS. It counts records, so it may not be repeated
  // with the number on the second page: that would look like two.
  add_column(d, 20, "1", "##", "ITEMS");
  EXPECT_TRUE(printed(d).ends_with("T3\nAPPLE    3.0000\n")) << "what is added up stands there once:\n"
                                                             << printed(d);
  d.put(page_length, 1, "3");  // a spreadsheet is one page, whatever that says
  // This opens nothing and says that it has.
  report_desktop.open_file = [](const char*) { return true; };
  // The name changes next, so the file under the old one has to go first.
  disk_remove(printed_file.c_str());
  printed_file = file + ".csv";
  EXPECT_EQ(printed(d, "X;"),
            "\"T1\",\"T2\",\"T3\"\n\"APPLE\",\"1.0000\",\"1\"\n\"\",\"2.0000\"\n\"\",\"3.0000\"\n");
}

TEST_F(designer, a_group_heading_stands_on_the_page_of_its_first_record) {
  report_definition d = sales_by_customer();
  // Keeps one page of the ready-made report and empties it below, so nothing of its subtotal is
  // left in the group heading.
  d.pages.resize(1);
  d.pages[0] = {};
  // A page with the control "7" is printed before the first record of a group instead of after the
  // last.
  d.pages[0].put(controls, 1, "7");
  d.pages[0].put(break_data, 1, "CHANGED(NAME OF NAME)");
  add_item(d.pages[0], 1, 1, "NAME OF NAME", "'          '");
  // Rows 1 to 4 are for records. After Anna's invoice only row 4 is free, and a heading with its
  // first record needs two, so bert begins a new page. Invoice 1004 has a page of its own without
  // the heading, since no group begins there.
  d.put(footer_line, 1, "5");
  EXPECT_EQ(printed(d),
            "T1         T2          T3              T4\n"
            "Anna Ash\n"
            "1003       03/15/2026  Anna Ash               -5.00\n"
            "T1         T2          T3              T4\n"
            "bert Birch\n"
            "1001       01/15/2026  bert Birch            125.50\n"
            "1002       02/15/2026  bert Birch          1,234.56\n"
            "T1         T2          T3              T4\n"
            "1004       04/15/2026  bert Birch              7.01\n");
  d.pages[0].put(item_mask, 1, "/---/");  // the names go on below
  // Now there are six rows. Headings, a name on two lines and one invoice take four, and the next
  // group needs three at once, so it moves on as a whole.
  d.put(footer_line, 1, "7");
  EXPECT_TRUE(
      printed(d).ends_with("T1         T2          T3              T4\n"
                           "bert\n"
                           "Birch\n"
                           "1001       01/15/2026  bert Birch            125.50\n"
                           "1002       02/15/2026  bert Birch          1,234.56\n"
                           "1004       04/15/2026  bert Birch              7.01\n"))
      << printed(d);
}

TEST_F(designer, a_name_that_goes_on_below_stands_on_one_page) {
  report_definition d;
  add_column(d, 1, "NAME OF NAME", "/---/");
  add_column(d, 8, "TOTAL OF NV", "#,###^##", "TOT");
  subtotal_page& of_customer = d.pages.emplace_back();
  of_customer.put(break_data, 1, "CHANGED(NAME OF NAME)");
  // When the break is noticed the record at hand is already that of the next customer. OLD gives
  // the one whose total this is.
  add_item(of_customer, 1, 1, "OLD(NAME OF NAME)", "/---/");
  add_item(of_customer, 1, 8, "TOT", "#,###^##");
  d.put(sort_data, 1, "NAME OF NAME");
  // Four rows are left on a page. Headings and a name on two lines take three, and the last row
  // can't hold another such name, so each record and each total has a page to itself.
  d.put(footer_line, 1, "5");
  EXPECT_EQ(printed(d),
            "T1     T2\nAnna      -5.00\nAsh\n"
            "T1     T2\nAnna      -5.00\nAsh\n"
            "T1     T2\nbert     125.50\nBirch\n"
            "T1     T2\nbert   1,234.56\nBirch\n"
            "T1     T2\nbert       7.01\nBirch\n"
            "T1     T2\nbert   1,367.07\nBirch\n");
}

TEST_F(designer, a_short_page_has_its_foot) {
  report_definition d = sales_by_customer();
  d.pages.resize(1);
  d.pages[0] = {};
  d.pages[0].put(controls, 1, "1");
  // An item without data prints its mask as it stands.
  add_item(d.pages[0], 2, 1, "", "Foot");
  // The foot has its item in its second row, so headings, two records and the foot come to 1 + 2 +
  // 2 = 5 rows.
  d.put(page_length, 1, "5");
  EXPECT_EQ(printed(d),
            "T1         T2          T3              T4\n"
            "1003       03/15/2026  Anna Ash               -5.00\n"
            "1001       01/15/2026  bert Birch            125.50\n"
            "Foot\n"
            "T1         T2          T3              T4\n"
            "1002       02/15/2026  bert Birch          1,234.56\n"
            "1004       04/15/2026  bert Birch              7.01\n"
            "Foot\n");
}

TEST_F(designer, a_page_without_room_for_a_record_has_the_usual_rows) {
  report_definition d = sales_by_customer();
  const std::string usual = printed(d);
  for (const char* rows : {"0", "1"}) {
    // Taken at their word, 0 or 1 would leave no row below the headings, and no record could ever
    // be placed. Both count as if nothing had been told.
    for (const int field : {page_length, footer_line}) d.put(field, 1, rows);
    EXPECT_EQ(printed(d), usual) << rows;
  }
}

// Of an index with an entry for each line a range takes the lines within it. An open one takes all.
TEST_F(designer, an_index_of_lines_gives_each_record_once) {
  const mlDMA apple = add(inventory::table, {"APPLE"}), pear = add(inventory::table, {"PEAR"});
  // Each line is described by the order and its place, "A1" for the first of A, so the report
  // shows which lines were taken. An item of 0 is a line without one.
  const auto put_order = [&](const char* number, const std::vector<mlDMA>& items) {
    record_buffer* r = rcalc(db, dadfil(db, ko::table));
    occ_put_text(r, ko::text::number, 1, number);
    for (int n = 1; n <= static_cast<int>(items.size()); ++n) {
      occ_put_text(r, ko::text::description, n, (number + std::to_string(n)).c_str());
      occ_put_value(r, ko::value::item, n, items[n - 1]);
    }
    rcwrtd(db, r);
  };
  put_order("A", {0, apple, pear});
  put_order("B", {pear, pear});
  put_order("C", {0});
  // Gives the report on one line with "|" for line ends. The range is always one of the index on
  // ITEM, whatever the sort field.
  const auto lines = [&](const char* from, const char* to, const char* sorted = "",
                         bool descriptions = true) {
    report_definition d;
    add_column(d, 1, "NUMBER OF KO", "' '");
    if (descriptions) add_column(d, 3, "DESCRIPTION OF KO", "'  '");
    d.put(heading, 1, "");
    d.put(heading, 2, "");
    d.put(select_index, 1, "ITEM OF KO");
    d.put(from_data, 1, from);
    d.put(to_data, 1, to);
    d.put(sort_data, 1, sorted);
    std::string text = printed(d);
    std::replace(text.begin(), text.end(), '\n', '|');
    return text;
  };
  // The index goes by the address of the item, so a range of one item is its address written as a
  // number.
  const std::string only_pears = std::to_string(pear);
  // C has no line with an item and comes in none of these. B has two lines with the pear and is
  // still printed once, with both lines.
  EXPECT_EQ(lines("", ""), "A A1|  A2|  A3|B B1|  B2|");
  EXPECT_EQ(lines("", "", "NUMBER OF KO"), "A A1|  A2|  A3|B B1|  B2|");
  // With a range each line that fits is a row of its own and names its order: the third of A and
  // both of B.
  EXPECT_EQ(lines(only_pears.c_str(), only_pears.c_str(), "NUMBER OF KO"), "A A3|B B1|B B2|");
  EXPECT_EQ(lines(only_pears.c_str(), "", "DESCRIPTION OF KO"), "A A3|B B1|B B2|");
  // A range told in words is a range too. It reaches from the first entry to the last, so the
  // lines are the same as without one, but each names its order.
  EXPECT_EQ(lines("\"(FIRST)\"", "\"(LAST)\"", "NUMBER OF KO"), "A A1|A A2|A A3|B B1|B B2|");
  // Without a column that goes by lines there is nothing to tell the two pears of B apart, so B is
  // printed once.
  EXPECT_EQ(lines(only_pears.c_str(), only_pears.c_str(), "", false), "B|A|");  // as the index has them
}

TEST_F(designer, a_date_is_printed_as_people_write_its_shape) {
  report_definition d;
  // The columns stand at 1, 13, 25 and 37, as the number of columns so far gives the place of the
  // next.
  for (const char* shape : {"##/##/####", "##/##/##", "########", "######"})
    add_column(d, d.lines(data) * 12 + 1, "DATE OF NV", shape);
  const std::string report = printed(d);
  EXPECT_NE(report.find("\n01/15/2026  01/15/26    01152026    011526\n"), report.npos) << report;
}

TEST_F(designer, exports_keep_each_value) {
  record_buffer* r = rcredl(db, put_invoice(db, "1005", anna, date_text_to_day("05152026"), {100, 200}));
  // Holds what an export could stumble over: quotes, braces and a comma.
  occ_put_text2(r, nv::text::ship_via, 1, "\"Red\" {truck}, 12\"");
  rcwrtd(db, r);
  const auto exported = [&](const char* type) {
    report_definition d;
    d.put(exports, 1, "Y");
    d.put(export_type, 1, type);
    add_column(d, 1, "NUMBER OF NV", "'      '");
    add_column(d, 9, "SHIP VIA OF NV", *type == 'F' ? "~" : "/--/");
    add_column(d, 29, "AMOUNT OF NV", "#,###,###^##");
    // The command in this mask is for print alone. None of the exports below may show it.
    add_column(d, 45, "TOTAL OF NV", "<<a0>>#,###,###^##");
    add_column(d, 60, "IF TOTAL OF NV > 5000 DATA = \"much\"", "~");
    d.put(filter_data, 1, "NUMBER OF NV");
    d.put(filter_operator, 1, "#");
    d.put(filter_target, 1, "\"1003\"");
    return printed(d);
  };
  // Type C puts quotes only around what needs them and doubles those within. Figures lose the
  // comma between thousands, and the lines of a field are joined by ";". The last column is empty
  // where the condition fails: 5000 is 50.00, which 7.01 doesn't reach.
  EXPECT_EQ(exported("C"),
            "1001,,100.00;25.50,125.50,much\n1002,,1234.56,1234.56,much\n1004,,7.00;0.00;0.01,7.01,\n"
            "1005,\"\"\"Red\"\" {truck}, 12\"\"\",1.00;2.00,3.00,\n");
  // Type Q quotes each value, the empty ones too, and so can keep the comma in 1,234.56.
  EXPECT_EQ(
      exported("Q"),
      "\"1001\",\"\",\"100.00;25.50\",\"125.50\",\"much\"\n\"1002\",\"\",\"1,234.56\",\"1,234.56\",\"much\"\n"
      "\"1004\",\"\",\"7.00;0.00;0.01\",\"7.01\",\"\"\n"
      "\"1005\",\"\"\"Red\"\" {truck}, 12\"\"\",\"1.00;2.00\",\"3.00\",\"\"\n");
  // Type F has no delimiter. Each value begins at the place of its column, filled up with blanks.
  EXPECT_EQ(exported("F"),
            "1001                        100.00;25.50    125.50         much\n"
            "1002                        1,234.56        1,234.56       much\n"
            "1004                        7.00;0.00;0.01  7.01\n"
            "1005    \"Red\" {truck}, 12\"  1.00;2.00       3.00\n");
  // What has no room for all lines has the first ones, whole.
  report_definition narrow;
  narrow.put(exports, 1, "Y");
  add_column(narrow, 1, "AMOUNT OF NV", "#,###,###^##");
  // The first column has ten places and "100.00;25.50" needs twelve. Cutting it there would leave
  // "25", a wrong amount, so the second line is left out as a whole.
  add_column(narrow, 11, "TOTAL OF NV", "#,###,###^##");
  EXPECT_EQ(printed(narrow).substr(0, 17), "100.00    125.50\n");
  // A text ends where the next column begins.
  report_definition tight;
  tight.put(exports, 1, "Y");
  add_column(tight, 1, "SHIP VIA OF NV", "~");
  // Seven places are left before column 8, and the text fills them to the last without a blank.
  add_column(tight, 8, "NUMBER OF NV", "'      '");
  EXPECT_TRUE(printed(tight).ends_with("\n\"Red\" {1005\n")) << printed(tight);
  // What is decided of a line is decided for each. A delimiter may be told by its code.
  report_definition d;
  // 9 is the code of the tab.
  d.put(delimiter, 1, "9");
  d.put(exports, 1, "Y");
  d.put(export_type, 1, "C");
  add_column(d, 1, "AMOUNT OF NV", "#,###,###^##");
  // The condition is met line by line, so it has as many answers as there are amounts: 100.00 is
  // above 50.00 and "big", 25.50 is "small".
  add_column(d, 20, "IF AMOUNT OF NV > 5000 DATA = \"big\" ELSE DATA = \"small\"", "~");
  add_column(d, 40, "SHIP VIA OF NV", "/--/");
  EXPECT_EQ(printed(d),
            "100.00;25.50\tbig;small\t\n1234.56\tbig\t\n-5.00\tsmall\t\n"
            "7.00;0.00;0.01\tsmall;small;small\t\n"
            "1.00;2.00\tsmall;small\t\"\"\"Red\"\" {truck}, 12\"\"\"\n");
}

// A second company lies beside the own one, and is named like its file.
TEST_F(designer, a_report_goes_through_several_companies) {
  // The number of the process keeps two runs at the same time from using one file.
  const std::string other = temporary_folder() + "other" + std::to_string(getpid()) + ".dat";
  kelclose(db);  // while it is open its file isn't whole at every moment
  std::filesystem::copy_file(file, other);
  ASSERT_TRUE(open_books(file));
  for (const char* sorted : {"", "NAME OF NAME"}) {
    report_definition d;
    add_column(d, 1, "NUMBER OF NV", "'      '");
    add_column(d, 20, "TOTAL OF NV", "#,###,###^##", "TOT");
    d.put(sort_data, 1, sorted);
    d.put(company, 1, database_name(db));
    d.put(company, 2, "other" + std::to_string(getpid()));
    // There is no file of this name, and its dot is gray. It adds nothing to the report, while the
    // two with green dots are gone through.
    d.put(company, 3, "nobody");
    d.put(dot, 1, "{{b=dot_green}}");
    d.put(dot, 2, "{{b=dot_green}}");
    d.put(dot, 3, "{{b=dot_gray}}");
    subtotal_page& of_all = d.pages.emplace_back();
    of_all.put(controls, 1, "2");
    add_item(of_all, 1, 1, "TOT", "All #,###,###^##");
    // The same sum in whole units, rounded: 1,234.56 becomes 1,235 in the form below.
    add_item(of_all, 1, 20, "TOT", "#,###");
    const std::string text = printed(d);
    // Both companies have the same four invoices at this point, so the total is twice 1,362.07.
    EXPECT_TRUE(text.ends_with("All     2,724.14   2,724\n")) << text << program_of(d);
    // The headings, four invoices of each company and the total make ten lines.
    EXPECT_EQ(std::ranges::count(text, '\n'), 10) << text;
    // A form is for one record. Though both companies have an invoice 1002, only one is printed
    // and added up.
    EXPECT_EQ(printed_as_form(d, "1002"),
              "T1                 T2\n1002                   1,234.56\nAll     1,234.56   1,235\n");
  }

  // This invoice is only in the own company, and its customer has another code but the same name
  // as ANNA. The two may not be put together: ANNA has -5.00 in each company, which makes -10.00,
  // and ANNA2 has 10.00 by itself.
  put_invoice(db, "1005", put_name(db, "ANNA2", "Anna Ash"), date_text_to_day("02202026"), {1000});
  report_definition by_customer = sales_by_customer();
  by_customer.put(report_field::detail, 1, "S");
  by_customer.put(company, 1, database_name(db));
  by_customer.put(company, 2, "other" + std::to_string(getpid()));
  by_customer.put(dot, 1, "{{b=dot_green}}");
  by_customer.put(dot, 2, "{{b=dot_green}}");
  EXPECT_EQ(printed(by_customer),
            "T1         T2          T3              T4\n"
            "                       Anna Ash              -10.00\n"
            "                       Anna Ash               10.00\n"
            "                       bert Birch          2,734.14\n"
            "                       All                 2,734.14\n");

  // A link without its company would open another record, which has the same address here.
  report_definition linked = by_customer;
  linked.put(report_field::detail, 1, "");
  linked.put(hot_spot, 1, "Y");
  add_column(linked, 56, "AMOUNT OF NV", "#,###,###^##");
  linked.put(hot_spot, 5, "Y");
  linked.pages[0].put(item_hot_spot, 1, "Y");
  EXPECT_TRUE(printed(linked).ends_with("All                 2,734.14\n")) << printed(linked);
  // The printed text doesn't show its links, so they are looked for in the program.
  EXPECT_EQ(program_of(linked).find("get_hotspot(hot_var"), std::string::npos) << program_of(linked);
  std::filesystem::remove(other);
}

// Header, wrapped texts, a group heading, a footer, links and a page that only one kind of print shows.
TEST_F(designer, pages_are_laid_out) {
  report_definition d = sales_by_customer();
  record_buffer* r = rcredl(db, put_invoice(db, "1005", anna, date_text_to_day("05152026"), {100}));
  occ_put_text2(r, nv::text::ship_via, 1, "Over the hills and far away");
  rcwrtd(db, r);
  // Puts one item of the page header. The row and the column are texts, as the column may also be
  // "C" for centred or "R" for the right edge.
  const auto head = [&](int n, const char* row, const char* at, const char* words, const char* shape) {
    d.put(head_row, n, row);
    d.put(head_column, n, at);
    d.put(head_data, n, words);
    d.put(head_mask, n, shape);
  };
  head(1, "1", "C", "COMPANY OF SYSTEM", "-- ~ --");
  head(2, "1", "R", "PAGE OF SYSTEM", "Page ###");
  head(3, "2", "1", "", "BLACK OR WHITE, 12\" pots");
  // Marks the row where the headings of the columns go, here below the two rows of the header.
  head(4, "3", "1", "TITLE BAR", "");
  add_column(d, 54, "SHIP VIA OF NV", "/--------/");
  // The backslash breaks the heading, which makes the headings two rows high.
  d.put(heading, 5, "Ship\\via");
  subtotal_page& heading_page = d.pages.emplace_back();
  heading_page.put(controls, 1, "7");
  heading_page.put(break_data, 1, "CHANGED(NAME OF NAME)");
  add_item(heading_page, 1, 1, "NAME OF NAME", "For ~:");
  // Adding a page may move those before it, so heading_page isn't used from here on.
  subtotal_page& foot = d.pages.emplace_back();
  foot.put(controls, 1, "1");
  add_item(foot, 1, 1, "", "Continued");
  // This is the page with the total of all, which the ready-made report brings along. The sum is
  // -5.00 + 1.00 = -4.00, so the first of the two texts is chosen.
  add_item(d.pages[1], 2, 24, "IF TOT < 0 DATA = \"owed to us\" ELSE DATA = \"sold\"", "We are ~");
  d.put(footer_line, 1, "12");
  d.put(select_file, 1, "NV");
  d.put(filter_data, 1, "NAME OF NAME");
  d.put(filter_operator, 1, "=");
  d.put(filter_target, 1, "\"Anna Ash\"");
  EXPECT_EQ(printed(d),
            "                                  -- Test --                            Page   1\n"
            "BLACK OR WHITE, 12\" pots\n"
            "T1         T2          T3              T4            Ship\n"
            "                                                     via\n"
            "For Anna Ash:\n"
            "1003       03/15/2026  Anna Ash               -5.00\n"
            "1005       05/15/2026  Anna Ash                1.00  Over the\n"
            "                                                     hills and\n"
            "                                                     far away\n"
            "                       Anna Ash               -4.00\n"
            "Continued\n"
            "                       All                    -4.00\n"
            "                       We are owed to us\n");
  report_desktop.open_file = [](const char*) { return true; };
  printed_file = file + ".csv";
  // A cell has no width to keep to, so the text that takes three lines on paper stands there
  // whole.
  EXPECT_NE(printed(d, "X;").find("\"1.00\",\"Over the hills and far away\"\n"), std::string::npos)
      << printed(d, "X;");
  disk_remove(printed_file.c_str());
  printed_file = file + ".txt";
  // "S" leaves out the records but keeps the group headings, the subtotals and the foot.
  d.put(detail, 1, "S");
  EXPECT_TRUE(
      printed(d).ends_with("     via\n"
                           "For Anna Ash:\n"
                           "                       Anna Ash               -4.00\n"
                           "Continued\n"
                           "                       All                    -4.00\n"
                           "                       We are owed to us\n"))
      << printed(d);
  // "T" leaves the total alone: no group heading, no subtotal and no foot.
  d.put(detail, 1, "T");
  EXPECT_TRUE(
      printed(d).ends_with("Ship\n                                                     via\n"
                           "                       All                    -4.00\n"
                           "                       We are owed to us\n"));
  head(5, "5", "1", "", "<<hl80>><<vl2,.3>>");
  // A size that isn't told is filled in, as the .05 behind hl80. The .3 that was told stays.
  EXPECT_NE(program_of(d).find("{{hl80,.05}}{{vl2,.3}}"), std::string::npos);
}

// What stands in a text is never carried out: not behind a quote, and not where a name or a number is meant.
TEST_F(designer, no_text_becomes_program_text) {
  // Static, because only a lambda that captures nothing can be turned into a plain function
  // pointer, and such a lambda can still reach a static variable.
  static int carried_out;
  // A static variable keeps its value if the test is run again in the same process.
  carried_out = 0;
  // Gives the programs of reports a function they can call by name. It does nothing but count, so
  // a count above 0 shows that text from a field was run.
  zex_bind(
      "carry_out", +[] { ++carried_out; });
  report_definition d = sales_by_customer();
  d.put(label_row, 1, "1");
  for (const int field :
       {title,           printer_setup, printer_exit,  company,       head_mask, mask,
        heading,         total,         column,        sort_order,    sort_type, select_index,
        filter_operator, filter_link,   variable_type, variable_name, label_row, label,
        field_mask,      allowed,       help,          module,        detail,    export_type,
        delimiter,       page_width,    page_length,   footer_line}) {
    // Each text tries another way out: closing the quote and the call, beginning a new line,
    // hiding the quote behind a backslash, and following a number where a number is expected.
    for (const char* attack :
         {"\"): carry_out()", "x\r\ncarry_out()", "\\\"): carry_out() !", "1: carry_out()"}) {
      // A fresh copy each time, so that just one field is spoiled and a failure names the right
      // one.
      report_definition attacked = d;
      attacked.put(field, 1, attack);
      // What is printed doesn't matter here, only that the program has been made and run.
      printed(attacked);
      // The count isn't set back in between, so after one hit all later checks fail as well. The
      // first failure told is the one to look at.
      EXPECT_EQ(carried_out, 0) << "field " << field << ": " << attack;
    }
  }
  take_shown();
}

}

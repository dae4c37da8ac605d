// Orders by a dealer's program, in another language, over its socket.
#include "station/dealers.h"
#include "conduit/conduit.h"
#include "get/common.h"
#include "rightskit/rightskit.h"
#include "scriptcomp/bindings.h"
#include "scriptcomp/scriptcomp.h"
#include "tables/name.h"
#include "tables/seed_invoice.h"
#include "tables/seed_order.h"
#include "tests/fixtures/in_station.h"

namespace {

// These tests put orders to answer_dealer_call, once over its socket from a Python program and
// otherwise directly, and compare the answers with what clerks file through scripts. A call is its
// name and then lines of four fields parted by tabs: what is told, the line of the order, a 0 and
// the value. So 3 carries the customer, 12 a quantity, 14 a variety, 17 a price and 24 the total
// in cents. The company is begun once for the whole suite, so orders, users and settings of one
// test are still there in the next.
struct dealers : in_station {
  static void SetUpTestSuite() { begin_on("--sample-company ", "seed"); }
};

TEST_F(dealers, order_as_clerks_do_and_disturb_nobody) {
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  const std::string socket = home->file("dealers"), said = home->file("said");
  ASSERT_TRUE(open_dealer_socket(socket.c_str(), answer_dealer_call));
  const std::string day = (source_folder() / "tests/modules/_grko/dealers_day.py").string();
  // Until the program has ended this is -1, which the loop below waits on. It is atomic because
  // the other thread writes it.
  std::atomic<int> status{-1};
  std::jthread portal([&] {
    // The limit of 100 seconds ends the program before the loop below gives up at 110, so a
    // program that hangs is reported by its status: timeout exits with 124, which arrives here as
    // 31744. With -B Python leaves no compiled files among the sources.
    status = std::system(("timeout 100 python3 -B " + day + " " + socket + " >" + said + " 2>&1").c_str());
  });
  // Calls are served on this thread while the program runs on the other. Waiting for the program
  // without serve_events would leave both waiting for each other.
  for (const std::uint32_t start = clock_ms(); status == -1 && clock_ms() - start < 110'000;) serve_events(2);
  std::ifstream in(said);
  // The program is silent when all is as it expects. Anything it prints, errors included, shows up
  // in this comparison.
  EXPECT_EQ(std::string(std::istreambuf_iterator<char>(in), {}), "");
  EXPECT_EQ(status, 0);
  EXPECT_TRUE(get::find_exact(T_SEED_INVOICE, seed_invoice::index::number, "26004"))
      << "invoices bear their order's number";
  // Messages may be shown meanwhile, but none that waits for an answer, since nobody sits at this
  // station to give one.
  for (const shown_text& shown : take_shown()) EXPECT_EQ(shown.awaits, answer_kind::none) << shown.text;
  close_conduit();
}

// What a report asks: 40,000 pounds of clover at 2.85, and 5 of brome at 3.58.
TEST_F(dealers, have_their_orders_added_up_by_programs) {
  // Static, because the function bound below has to be a plain pointer and so can't capture
  // anything.
  static std::vector<std::int64_t> figures;
  zex_bind(
      "tell", +[](std::int64_t figure) { figures.push_back(figure); });
  static std::atomic<bool> done{false};
  const auto report = [](void*) {
    // The thread chooses its database itself before the search, which isn't told of any.
    select_database(get_global_record()->main_database);
    const mlDMA order = get::find_exact(T_SEED_ORDER, seed_order::index::number, "26003");
    // The order's address goes into the program's text as a number. The first figure told is what
    // get_grko_total returns, and the other three are the variables that it has filled.
    const std::string program = "doubleint pounds, price, total\ntell(get_grko_total(" +
                                std::to_string(order) +
                                ", pounds, price, total))\ntell(pounds): tell(price): tell(total)";
    char cause[300] = "";
    if (zex_program* const p = zex_compile(program.c_str(), cause, sizeof cause - 1)) {
      zex_run_main(p);
      zex_free(p);
    }
    // This is set even if the program didn't compile. Then the figures stay empty and the
    // comparison fails, instead of the test waiting for a thread that has ended.
    done = true;
  };
  ASSERT_TRUE(start_thread("report", report, nullptr));
  // The figures are only read once done is set, after the last of them was added. Nothing else
  // keeps the two threads apart.
  await([] { return done.load(); });
  // 114,000.00 and 17.90 make 114,017.90, told in cents. Divided by 40,005 pounds that is 2.85009,
  // told as 28501 with four decimals.
  EXPECT_EQ(figures, (std::vector<std::int64_t>{1, 40005, 28501, 11401790}));
}

// A line that is shared out to two lots pushes others down, with the prices that were agreed for pure live seed. What
// programs are told is in the company's currency: an order of 3,213.33 Canadian dollars and 35.80.
TEST_F(dealers, leave_each_line_the_price_that_was_agreed) {
  const std::string steps = home->file("clerk.script");
  // The stream is a temporary that closes at the end of this statement, so the script is complete
  // on the disk before the other process reads it.
  std::ofstream(steps) << "sign on ANNA secret\npass Redo as CASH\npass file anyway | Y\npass Calculate | N\nopen KO\n"
                          "enter LINDEN\ngo ON\nenter P1\ngo OQ:1\n"
                          "enter 25000 | ALF301.A26 | 300 | BRM40.B7 | 50000 | CLV12\n"
                          "go OQ:2\npress Ctrl+G\nclick Seed\ngo PL:2\ngo PL:3\nclick Order\ngo UP:2\nenter 4.5\n"
                          "go UP:3\nenter 5.5\npress F10\nexpect NA empty\ngo FX\nenter CAD\ngo NA\nenter LINDEN\n"
                          "go ON\nenter P2\ngo OQ:1\nenter 10 | CRN4210.4210-F\npress F10\nexpect NA empty\n";
  const std::string play = built("kelmar") + " --script " + steps + " " + home->file("c/company.dat");
  // The result isn't looked at, because an earlier test may have made this user already. What
  // counts is that she can sign on.
  create_administrator("ANNA", "secret");
  ASSERT_TRUE(sign_on("ANNA", "secret"));
  // The script is played by a process of its own on the same company file. It has ended, with its
  // orders filed, before the first call is made.
  ASSERT_EQ(std::system(play.c_str()), 0);
  const auto total = [](const std::string& answer) {
    const std::size_t at = answer.find("\n24\t1\t0\t");
    // The mark that is looked for has 8 characters, so the value begins at + 8 and goes on to the
    // next line break, or to the end if there is none. An answer without a total is returned
    // whole, so that a failure shows what was said instead.
    return at == answer.npos ? answer : answer.substr(at + 8, answer.find('\n', at + 1) - at - 8);
  };
  const std::string before = total(answer_dealer_call("dealer_get_salesorder\n1\t1\t0\tP1"));
  EXPECT_EQ(answer_dealer_call("AddLotsToWebSalesorder\n1\t1\t0\tP1").substr(0, 1), "1");
  // A price that slid to the line beside it would alter this total, since 300 at 4.5 and 50000 at
  // 5.5 don't come to the same when they are exchanged.
  EXPECT_EQ(total(answer_dealer_call("dealer_get_salesorder\n1\t1\t0\tP1")), before);
  // The 3,213.33 Canadian dollars are 2,410.00 in the company's currency, at 0.75. With 35.80 for
  // the brome that makes 2,445.80.
  EXPECT_EQ(total(answer_dealer_call("dealer_add_line_items\n1\t1\t0\tP2\n12\t1\t0\t10\n14\t1\t0\tBRM40")), "244580");
}

// 1,000 bags less 5 % and 2 %: the lots have 630 and 275 left. Then a clerk changes the second part.
// Each part of a discount is rounded to the cent.
TEST_F(dealers, leave_each_part_of_a_line_its_discounts) {
  const std::string
      steps = home->file("discounts.script"),
      changed = home->file("changed.script"),
      begin = "sign on ANNA secret\npass Redo as CASH\npass file anyway | Y\nopen KO\n";
  // At 241.00 a bag these are 241,000.00. Less 5 % that leaves 228,950.00, and less 2 % of the
  // rest 224,371.00.
  std::ofstream(steps) << begin
                       << "enter LINDEN\ngo ON\nenter D1\ngo OQ:1\nenter 1000 | CRN4210\n"
                          "message Calculate a discount\nanswer Y\npress Enter\npress Enter\n"
                          "expect GT = 224,371.00\npress F10\nexpect NA empty\n";
  std::ofstream(changed) << begin
                         << "pass Calculate | N\ngo ON\nenter D1\nexpect GT = 224,370.99\n"
                            "expect OQ:2 = 630\nexpect OQ:9 = 95\ngo OQ:4\nenter 50\nexpect OQ:5 = 50\n"
                            "expect OQ:3 = 630\nexpect OQ:9 = 95\n";
  const auto play = [&](const std::string& script) {
    return std::system((built("kelmar") + " --script " + script + " " + home->file("c/company.dat")).c_str());
  };
  create_administrator("ANNA", "secret");
  ASSERT_TRUE(sign_on("ANNA", "secret"));
  ASSERT_EQ(play(steps), 0);
  // This has to come between the two scripts, because the second expects the lines that sharing
  // out the lots has made.
  EXPECT_EQ(answer_dealer_call("AddLotsToWebSalesorder\n1\t1\t0\tD1")[0], '1');
  EXPECT_EQ(play(changed), 0);
}

// A clerk has tied the order to a contract for 100 bags. Then it is for 12 instead of 10, below another line.
TEST_F(dealers, leave_an_order_tied_to_its_contract) {
  const std::string steps = home->file("contract.script");
  std::ofstream(steps)
      << "sign on ANNA secret\npass file anyway | Y\npass Redo as CASH\npass Calculate | "
         "N\nopen KO\n"
         "enter LINDEN\ngo ON\nenter C1\ngo FL\nenter 3\ngo OQ:1\nenter 100 | CRN4210\npress F10\n"
         "expect NA empty\nenter LINDEN\ngo ON\nenter C2\nclick Shipping\ngo CS:1\nenter C1\n"
         "go OQ:1\nenter 10\npress F10\nexpect NA empty\n";
  create_administrator("ANNA", "secret");
  ASSERT_TRUE(sign_on("ANNA", "secret"));
  ASSERT_EQ(std::system((built("kelmar") + " --script " + steps + " " + home->file("c/company.dat")).c_str()),
            0);
  EXPECT_EQ(answer_dealer_call("dealer_update_salesorder\n1\t1\t0\tC2\n12\t1\t0\t5\n14\t1\t0\tBRM40\n"
                               "12\t2\t0\t12\n14\t2\t0\tCRN4210")[0],
            '1');
  // The contract is read from the file anew each time, so this sees what the last call has filed.
  // The text is copied before the record is released at the end of the statement.
  const auto open_on_contract = [] {
    const mlDMA contract = get::find_exact(T_SEED_ORDER, seed_order::index::number, "C1");
    return std::string(
        occ_text(record_ptr(rcred(current_database(), contract)).get(), seed_order::text::open, 1));
  };
  // 100 bags less the 12 that are ordered now, not less the former 10 as well.
  EXPECT_EQ(open_on_contract(), "88");
  // The order goes to another customer than the contract's, so it draws nothing from it any more
  // and all 100 bags are open again.
  EXPECT_EQ(answer_dealer_call("dealer_update_salesorder\n1\t1\t0\tC2\n3\t1\t0\tRUSK\n12\t1\t0\t12\n"
                               "14\t1\t0\tCRN4210")[0],
            '1');
  EXPECT_EQ(open_on_contract(), "100");
}

// The clover was called off. The program sends all back as it has read it, and then wants some after all.
TEST_F(dealers, send_back_what_a_clerk_has_called_off) {
  // The text stops before the pounds of clover, which each call adds. That is why 14 comes before
  // 12 on the second line.
  const std::string
      steps = home->file("off.script"),
      order =
          "\n1\t1\t0\tX1\n3\t1\t0\tRUSK\n12\t1\t0\t500\n14\t1\t0\tALF301.A26\n14\t2\t0\tCLV12.C3\n"
          "12\t2\t0\t";
  create_administrator("ANNA", "secret");
  ASSERT_TRUE(sign_on("ANNA", "secret"));
  ASSERT_EQ(answer_dealer_call("dealer_create_salesorder2" + order + "100")[0], '1');
  std::ofstream(steps)
      << "sign on ANNA secret\npass file anyway | Y\nopen KO\ngo ON\nenter X1\n"
         "expect @ = Select:\nclick Shipping\ngo LC:2\nenter C\npress F10\nexpect NA empty\n";
  ASSERT_EQ(std::system((built("kelmar") + " --script " + steps + " " + home->file("c/company.dat")).c_str()),
            0);
  const auto codes = [] {
    const mlDMA address = get::find_exact(T_SEED_ORDER, seed_order::index::number, "X1");
    return std::string(
        occ_text(record_ptr(rcred(current_database(), address)).get(), seed_order::text::line_codes, 2));
  };
  // The same 100 pounds as before are no wish for clover, so the clerk's code has to stay.
  ASSERT_EQ(answer_dealer_call("dealer_update_salesorder" + order + "100")[0], '1');
  EXPECT_EQ(codes(), "C");
  // 80 is another quantity than the one on file. That counts as a new order for the line and takes
  // the code off.
  ASSERT_EQ(answer_dealer_call("dealer_update_salesorder" + order + "80")[0], '1');
  EXPECT_EQ(codes(), "");
}

// 300 pounds of alfalfa and 200 of clover are sold as a mix. What a program adds is no part of that.
TEST_F(dealers, add_seed_beside_a_mix) {
  const std::string steps = home->file("mix.script");
  std::ofstream(steps)
      << "sign on ANNA secret\npass file anyway | Y\npass Redo as CASH\n"
         "pass Calculate | N\nopen KO\nenter LINDEN\ngo ON\nenter M1\ngo IN:1\nenter PASTMIX\n"
         "go OQ:2\nenter 300 | ALF301.A26 | 200 | CLV12.C3\nexpect OQ:1 = 500\n"
         "expect GT = 1,614.00\npress F10\nexpect NA empty\n";
  create_administrator("ANNA", "secret");
  ASSERT_TRUE(sign_on("ANNA", "secret"));
  ASSERT_EQ(std::system((built("kelmar") + " --script " + steps + " " + home->file("c/company.dat")).c_str()),
            0);
  const std::string answer =
      answer_dealer_call("dealer_add_line_items\n1\t1\t0\tM1\n12\t1\t0\t10\n14\t1\t0\tBRM40");
  // 1,614.00 for the mix and 35.80 for the brome are 1,649.80.
  EXPECT_NE(answer.find("\n24\t1\t0\t164980"), answer.npos) << answer;
  EXPECT_NE(answer.find("\n12\t1\t0\t500\n"), answer.npos) << answer;
  const std::string again = answer_dealer_call(
      "dealer_update_salesorder\n1\t1\t0\tM1\n12\t1\t0\t500\n14\t1\t0\tPASTMIX\n"
      "12\t2\t0\t300\n14\t2\t0\tALF301.A26\n12\t3\t0\t200\n14\t3\t0\tCLV12.C3\n"
      "12\t5\t0\t10\n14\t5\t0\tBRM40");
  EXPECT_NE(again.find("\n24\t1\t0\t164980"), again.npos) << again;
  EXPECT_NE(again.find("\n12\t1\t0\t500\n"), again.npos) << again;
  EXPECT_EQ(again.find("come to"), again.npos) << again;
  // The clerk agrees on 2.50 a pound. What a program sends back of that holds; what the parts cost follows
  // them.
  const auto update = [](const std::string& price, const char* clover) {
    return answer_dealer_call(
        "dealer_update_salesorder\n1\t1\t0\tM1\n12\t1\t0\t500\n14\t1\t0\tPASTMIX\n17\t1\t0\t" + price +
        "\n12\t2\t0\t300\n14\t2\t0\tALF301.A26\n17\t2\t0\t3.50\n12\t3\t0\t" + clover +
        "\n14\t3\t0\tCLV12.C3");
  };
  // 3.228 is merely 1,614.00 divided by 500, so it isn't taken for an agreed price. The total
  // falls by 279.00 for 100 pounds of clover, or 2.79 a pound. The alfalfa keeps 1,056.00, which
  // is 3.52 a pound and not the 3.50 that was sent. The brome is gone, as it wasn't sent again.
  EXPECT_NE(update("3.228", "100").find("\n24\t1\t0\t133500"), std::string::npos);
  // 2.50 differs from the price on file and so holds for all 500 pounds, whatever the parts would
  // cost.
  EXPECT_NE(update("2.50", "200").find("\n24\t1\t0\t125000"), std::string::npos);
  const std::string unparted = answer_dealer_call(
      "dealer_create_salesorder2\n3\t1\t0\tLINDEN\n12\t1\t0\t500\n14\t1\t0\tPASTMIX\n"
      "12\t2\t0\t100\n14\t2\t0\tBRM40");
  EXPECT_NE(unparted.find("Line 1: the parts of this mix come to 100, not 500."), unparted.npos) << unparted;
}

// A clerk makes both lines brome, of which a pound is 3.84. What the program has agreed on holds, and what it
// has merely read of the order doesn't: 500 pounds at 3.25, and 100 at 3.84.
TEST_F(dealers, have_their_agreed_price_also_for_the_right_variety) {
  create_administrator("ANNA", "secret");
  ASSERT_TRUE(sign_on("ANNA", "secret"));
  const std::string lines =
      "\n1\t1\t0\tV1\n3\t1\t0\tRUSK\n12\t1\t0\t500\n14\t1\t0\tALF301.A26\n12\t2\t0\t100\n14\t2\t0\tCLV12.C3";
  ASSERT_EQ(answer_dealer_call("dealer_create_salesorder2" + lines)[0], '1');
  // The first line gets a price of the program's own. The second gets only what the order says
  // already, with its unit and name, and none of that may stick when the variety changes.
  ASSERT_EQ(answer_dealer_call("dealer_update_salesorder" + lines +
                               "\n17\t1\t0\t3.25\n13\t2\t0\tL\n16\t2\t0\tRED CLOVER, 12\n17\t2\t0\t2.85")[0],
            '1');
  const std::string steps = home->file("variety.script");
  // 1,625.00 and 384.00 make 2,009.00. Had the 2.85 been kept for the second line, it would be
  // 1,910.00.
  std::ofstream(steps)
      << "sign on ANNA secret\npass file anyway | Y\npass prohibited\nopen KO\n"
         "go ON\nenter V1\ngo IN:1\nenter BRM40.B7\ngo IN:2\nenter BRM40.B7\n"
         "expect UP:1 = 3.2500\nexpect UP:2 = 3.8400\nexpect GT = 2,009.00\n";
  ASSERT_EQ(std::system((built("kelmar") + " --script " + steps + " " + home->file("c/company.dat")).c_str()),
            0);
}

// Until 2020 Fremont Bay has taken 5.5 %: 1.97 of 35.80.
TEST_F(dealers, pay_taxes_of_the_day_of_their_order) {
  const std::string steps = home->file("taxes.script");
  std::ofstream(steps) << "sign on ANNA secret\nopen TAXES\ngo TAX:3\n"
                          "enter FB | NE | Fremont Bay | | 01012020 | 6.0 | 2100\npress F10\nexpect menu\n";
  create_administrator("ANNA", "secret");
  ASSERT_TRUE(sign_on("ANNA", "secret"));
  ASSERT_EQ(std::system((built("kelmar") + " --script " + steps + " " + home->file("c/company.dat")).c_str()),
            0);
  // The order's day is in 2015, before the 6.0 % entered above begin. So the tax is 5.5 %, and the
  // total 37.77; at 6 % it would be 37.95.
  const std::string answer = answer_dealer_call(
      "dealer_create_salesorder2\n1\t1\t0\tT1\n2\t1\t0\t01/05/15\n3\t1\t0\tOTTO\n"
      "12\t1\t0\t10\n14\t1\t0\tBRM40");
  EXPECT_NE(answer.find("\n24\t1\t0\t3777"), answer.npos) << answer;
  EXPECT_EQ(answer_dealer_call("AddLotsToWebSalesorder\n1\t1\t0\tT1")[0], '0');
  const mlDMA invoice = get::find_exact(T_SEED_INVOICE, seed_invoice::index::number, "T1");
  // The invoice counts as paid in full, tax included.
  EXPECT_EQ(fixed_int(record_ptr(rcred(current_database(), invoice)).get(), seed_invoice::fixed::paid), 3777);
}

// Clerks of this company type what is shipped of an order. A portal's is delivered whole: 10 pounds at 3.84.
TEST_F(dealers, get_all_that_they_have_paid_for) {
  create_administrator("ANNA", "secret");
  ASSERT_TRUE(sign_on("ANNA", "secret") && put_setting(current_database(), "ZEROSHIPPEDFROMKO", "Y"));
  answer_dealer_call("dealer_create_salesorder2\n1\t1\t0\tW1\n3\t1\t0\tRUSK\n12\t1\t0\t10\n14\t1\t0\tBRM40");
  EXPECT_EQ(answer_dealer_call("AddLotsToWebSalesorder\n1\t1\t0\tW1")[0], '0');
  const mlDMA invoice = get::find_exact(T_SEED_INVOICE, seed_invoice::index::number, "W1");
  EXPECT_EQ(fixed_int(record_ptr(rcred(current_database(), invoice)).get(), seed_invoice::fixed::paid), 3840);
  // The company is shared by the suite, so the setting is taken back for the tests that follow.
  put_setting(current_database(), "ZEROSHIPPEDFROMKO", "");
}

// Linden is Walt's customer. Nora sees only her own orders, and the trainee changes none.
TEST_F(dealers, get_and_do_only_what_the_user_may) {
  const auto clerk = [](const char* name, std::uint32_t rights, mlDMA salesman) {
    const user_right orders{area::sales, right_to::sales_orders, rights};
    return put_user({name, "", {area::sales | area::inventory, area::seed}, {orders}, true, salesman},
                    "secret");
  };
  const mlDMA nora = get::find_exact(T_NAME, name::index::code, "NORA");
  ASSERT_TRUE(put_setting(current_database(), "LSV", "Y"));
  ASSERT_TRUE(clerk("NORA", may::open | may::file | may::edit | may::refile | may::own_salesman_only, nora));
  ASSERT_TRUE(clerk("TRAINEE", may::open, 0));
  // Each case has the first line of the answer that either user must get. The cases build on each
  // other: N1 is created by one and named by the two after it.
  const struct {
    const char *call, *noras, *trainees;
  } cases[] = {
      {"dealer_get_salesorder\n1\t1\t0\t26003", "0", "1"},
      {"dealer_add_line_items\n1\t1\t0\t26003\n14\t1\t0\tBRM40", "0", "0"},
      {"dealer_update_salesorder\n1\t1\t0\t26003\n14\t1\t0\tBRM40", "0", "0"},
      {"dealer_finalize_salesorder\n1\t1\t0\t26003", "0", "0"},
      {"AddLotsToWebSalesorder\n1\t1\t0\t26003", "4", "4"},
      {"dealer_create_salesorder2\n1\t1\t0\tN1\n3\t1\t0\tRUSK\n12\t1\t0\t5\n14\t1\t0\tBRM40", "1", "0"},
      {"AddLotsToWebSalesorder\n1\t1\t0\tN1", "4", "4"},  // invoices are another right
      {"dealer_finalize_salesorder\n1\t1\t0\tN1\n1\t2\t1\t", "0", "0"}};
  // NORA has to come first, because the order N1 that she creates is also named in the trainee's
  // calls.
  for (const char* user : {"NORA", "TRAINEE"}) {
    sign_off();
    ASSERT_TRUE(sign_on(user, "secret"));
    for (const auto& c : cases) {
      const std::string answer = answer_dealer_call(c.call);
      EXPECT_EQ(answer.substr(0, answer.find('\n')), *user == 'N' ? c.noras : c.trainees)
          << user << c.call << answer;
    }
  }
  // The trainee is still signed on here. He may open orders and isn't bound to those of one
  // salesman, so he is shown Linden's.
  EXPECT_EQ(answer_dealer_call("dealer_list_salesorders\n1\t1\t0\tLINDEN").substr(0, 4), "1\n1\t");
}

// Tests of a suite run in the order they are written unless told otherwise, so this one checks the
// company with all that the others have filed. Only the exit status counts.
TEST_F(dealers, leave_sound_books) {
  const std::string check = built("kelmar") + " --check " + home->file("c/company.dat") + " >/dev/null";
  EXPECT_EQ(std::system(check.c_str()), 0);
}

}

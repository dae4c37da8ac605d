// Open documents of a seed company: what they commit, and what they draw from each other.
#include "bookkit/bookkit.h"
#include "grkit/seasons.h"
#include "seedstock/bookings.h"
#include "seedstock/figures.h"
#include "seedstock/moved_after.h"
#include "seedstock/picking.h"
#include "seedstock/varieties.h"
#include "tables/defaults.h"
#include "tables/process.h"
#include "tables/seed_customer.h"
#include "tables/seed_entry.h"
#include "tables/seed_invoice.h"
#include "tables/seed_order.h"
#include "tables/seed_purchase.h"
#include "tables/seed_purchase_order.h"
#include "tables/tj.h"
#include "tests/fixtures/seed_orders.h"

namespace {

// An order_line reads variety, lot, quantity, unit, place, ship date, contract and contract line;
// L counts pounds and U packages. file_order makes an order when given 0 and otherwise replaces
// the lines of the one named. Status "3" marks the contracts that other orders draw from.
struct seed_documents : seed_books {
  using text = seed_order::text;
  using value = seed_order::value;
  mlDMA soy = 0, corn = 0, a = 0, b = 0;

  void SetUp() override {
    seed_books::SetUp();
    soy = add_variety("SOY", {{variety::text::specie, "SOYBEAN"},
                              {variety::text::variety_name, "GOLD"},
                              {variety::text::package, "50LB BAG"}});
    corn = add_variety("CORN");
    a = add_lot("A", soy);
    b = add_lot("B", soy);
  }

  // The number is edited in afterwards, as file_order takes none.
  static mlDMA file_numbered(const char* number, const std::vector<order_line>& lines) {
    const mlDMA order = file_order(0, "", lines);
    edit(order, [&](record_buffer* r) { occ_put_text2(r, text::number, 1, number); });
    return order;
  }
  static std::string open_of(mlDMA order) {
    std::string all;
    for (int n = 1; n <= 3; ++n) all += text_of(order, text::open, n) + " ";
    return all + text_of(order, text::status);
  }
};

TEST_F(seed_documents, commit_what_their_open_lines_say) {
  // A ship date two crop years ahead keeps the 900 pounds out of what lot A has committed now.
  const std::string next_year = "0415" + std::to_string(crop_year(0) + 2);
  file_order(0, "",
             {{soy, a, "100"}, {soy, 0, "3", "U"}, {corn, 0, "7"}, {soy, a, "900", "L", "", next_year}});
  file_order(0, "3", {{soy, b, "2", "U", "60LB BAG:WH2"}});
  // None of these statuses commits stock, so the four times 1000 pounds must not appear in any
  // figure below.
  for (const char* status : {"0", "1", "5", "A"}) file_order(0, status, {{soy, a, "1000"}});
  EXPECT_EQ(get_lot_committedf(a).committed, 100);
  // 2 packages of 60 pounds: the package named in the line's place counts here, not the variety's
  // usual 50.
  EXPECT_EQ(get_lot_committedf(b).committed, 120);
  // Places match in either case, and "*" stands for any package.
  EXPECT_EQ(get_lot_committedf(b, "", "60lb bag:wh2").committed, 120);
  EXPECT_EQ(get_lot_committedf(b, "", "*:WH2").committed, 120);
  EXPECT_EQ(get_lot_committedf(b, "", "60LB BAG:WH1").committed, 0);
  EXPECT_EQ(get_lot_committedf(b).committed_in[0].place, "60LB BAG:WH2");
  const variety_figures f = get_inv_consignedf(soy);
  // 100 of lot A, 3 * 50 without a lot and 2 * 60 of lot B. Only the 150 without a lot are loose.
  EXPECT_EQ(f.committed, 370);
  EXPECT_EQ(f.committed_loose, 150);
  // Nothing is in stock, so what is available is the committed quantity below zero.
  EXPECT_EQ(GetVarietyAvailable("soy"), -370);
  EXPECT_EQ(GetVarietyAvailable("RYE"), no_such_variety);
  lots_popup(soy);
  EXPECT_NE(shown_texts().find("0 Lb-100 Lb\n"), std::string::npos) << "of lot A";
}

TEST_F(seed_documents, are_listed_by_their_ship_date) {
  const std::string year = std::to_string(crop_year(0)), later = std::to_string(crop_year(0) + 2);
  file_numbered("7", {{soy, a, "100", "L", "", "MAY " + year},
                      {soy, b, "20", "L", "", "MAY " + year},
                      {soy, 0, "1", "U", "", "APRIL " + year}});
  file_numbered("8", {{soy, 0, "9", "L", "", "JUNE " + later}, {soy, 0, "5", "L", "", "0301" + year}});
  const booking_list list = bookings_of(soy, stock_role::commits);
  std::string rows;
  for (const booking& b : list.rows)
    rows +=
        b.number + " " + b.date.substr(0, 3) + " " + quantity_text(b.quantity) + (b.is_apart ? "*\n" : "\n");
  // Rows follow the calendar although the dates are typed in different forms. The two May lines of
  // order 7 are joined into 100 + 20, and its one package counts as 50 pounds. The star marks the
  // later crop year.
  EXPECT_EQ(rows, "8 030 5\n7 APR 50\n7 MAY 120\n8 JUN 9*\n");
  // 5 + 50 + 120; the row that stands apart isn't added.
  EXPECT_EQ(list.total, 175);
}

TEST_F(seed_documents, stand_once_in_the_lists_of_what_they_commit) {
  const mlDMA cheap = add_variety("CHEAP");
  edit(cheap, [&](record_buffer* r) { occ_put_value(r, variety::value::master, 1, soy); });
  // Reads the record anew each time, so it counts what is stored after the last filing.
  const auto listed = [&](mlDMA record, int field) {
    return occ_count_values(record_ptr(rcred(db, record)).get(), field);
  };
  const mlDMA order = file_order(0, "", {{soy, a, "5"}, {soy, a, "6"}, {cheap, 0, "7"}});
  // Three lines lead to this variety, one of them through its substitute, yet the order is entered
  // once.
  EXPECT_EQ(listed(soy, variety::value::orders), 1);
  EXPECT_EQ(get_inv_consignedf(soy).committed, 18) << "a substitute's lines are its master's";
  // Moving the line to lot B must take the order out of A's list as well as put it into B's.
  file_order(order, "", {{soy, b, "5"}});
  EXPECT_EQ(listed(a, lot::value::orders), 0);
  EXPECT_EQ(listed(b, lot::value::orders), 1);
  // Filing without lines withdraws the order, and it must vanish from each list it stood in.
  file_order(order, "", {});
  EXPECT_EQ(listed(soy, variety::value::orders) + listed(b, lot::value::orders), 0);
}

TEST_F(seed_documents, draw_from_contracts_and_give_back_what_they_took) {
  const mlDMA contract = file_order(0, "3", {{soy, 0, "6"}, {corn, 0, "9"}, {soy, 0, "50"}});
  const mlDMA order = file_order(0, "", {{soy, a, "10", "L", "", "", contract, 1}});
  EXPECT_EQ(open_of(contract), "0 9 46 3") << "the named line first, then the next that fits";
  EXPECT_EQ(text_of(order, text::drawn), "10=1:6L 3:4L");
  const mlDMA second = file_order(0, "", {{soy, 0, "1", "U", "", "", contract}});
  EXPECT_EQ(open_of(contract), "-4 9 0 3");
  EXPECT_EQ(shown_texts(), "Quantity of SOY on order greater than contract");
  // An order gives back what it holds before it draws again, so filing it unchanged must neither
  // take twice nor warn.
  file_order(order, "", {{soy, a, "10", "L", "", "", contract, 1}});
  EXPECT_EQ(open_of(contract), "-4 9 0 3") << "filed again unchanged";
  file_order(second, "", {});
  file_order(order, "", {{soy, a, "8", "L", "", "", contract, 1}});
  EXPECT_EQ(open_of(contract), "0 9 48 3");
  file_order(order, "", {});
  EXPECT_EQ(open_of(contract), "6 9 50 3");
  // Once no order draws on the contract, its list of followers is empty too.
  EXPECT_EQ(link(contract, value::followers), 0u);
  // 56 pounds are just the 6 and 50 of the two soybean lines, and 9 is all the corn, so the
  // contract gets its closing status.
  file_order(order, "", {{soy, 0, "56", "L", "", "", contract}, {corn, 0, "9", "L", "", "", contract}});
  EXPECT_EQ(open_of(contract), "0 0 0 3,1") << "used up: closed";
  EXPECT_EQ(get_inv_consignedf(soy).committed, 56);
}

TEST_F(seed_documents, keep_what_they_took_for_delivered_goods) {
  const mlDMA contract = file_order(0, "3", {{soy, 0, "50"}}),
              order = file_order(0, "", {{soy, 0, "10", "L", "", "", contract}});
  // The order was for 10 and has 4 open, so 6 count as delivered from here on.
  edit(order, [](record_buffer* r) { occ_put_text2(r, text::open, 1, "4"); });  // an invoice has come
  file_order(order, "", {{soy, 0, "6", "L", "", "", contract}});
  // The 6 delivered stay taken and the 6 now typed are added: 50 - 12 = 38.
  EXPECT_EQ(open_of(contract), "38   3");
  file_order(order, "0", {{soy, 0, "6", "L", "", "", contract}});
  // Status "0" gives back only the open 6. The delivered 6 remain with the contract's account, and
  // reopening takes the open ones again.
  EXPECT_EQ(open_of(contract), "44   3");
  file_order(order, "", {{soy, 0, "6", "L", "", "", contract}});
  EXPECT_EQ(open_of(contract), "38   3");
}

// 20 bags of corn were delivered before soybeans were typed over them.
TEST_F(seed_documents, keep_the_measure_of_what_they_took_under_another_seed) {
  const mlDMA contract = file_order(0, "3", {{corn, 0, "60", "U", "80LB BAG"}, {soy, 0, "50"}}),
              order = file_order(0, "", {{corn, 0, "28", "U", "80LB BAG", "", contract}});
  edit(order, [](record_buffer* r) { occ_put_text2(r, text::open, 1, "8"); });
  file_order(order, "", {{soy, a, "8", "L", "", "", contract}});
  // Corn keeps the 20 bags delivered, 60 - 20 = 40, and the soybeans take 50 - 8 = 42.
  EXPECT_EQ(open_of(contract), "40 42  3");
  // The part for corn carries its own unit and package, because the line itself now speaks of
  // soybeans in pounds and couldn't tell how to count it.
  EXPECT_EQ(text_of(order, text::drawn), "28=1:20U/80LB_BAG 2:8L");
  file_order(order, "", {{corn, 0, "8", "U", "80LB BAG", "", contract}});
  // The 8 pounds of soybeans go back, and 8 bags of corn join the 20 delivered: 60 - 28 = 32.
  EXPECT_EQ(open_of(contract), "32 50  3");
  file_order(order, "0", {{corn, 0, "8", "U", "80LB BAG", "", contract}});
  EXPECT_EQ(open_of(contract), "40 50  3");
}

// 6 of 10 were delivered before the right contract was named.
TEST_F(seed_documents, take_all_that_they_are_for_from_the_right_contract) {
  const mlDMA wrong = file_order(0, "3", {{soy, 0, "50"}}), right = file_order(0, "3", {{soy, 0, "40"}}),
              order = file_order(0, "", {{soy, 0, "10", "L", "", "", wrong}});
  edit(order, [](record_buffer* r) { occ_put_text2(r, text::open, 1, "4"); });
  file_order(order, "", {{soy, 0, "4", "L", "", "", right}});
  // Two results joined: the wrong contract is back at 50, and the right one gave all 10, delivered
  // ones included, so it has 30.
  EXPECT_EQ(open_of(wrong) + open_of(right), "50   330   3");
  file_order(order, "0", {{soy, 0, "4", "L", "", "", right}});
  // Withdrawing returns the 4 still open; the 6 delivered stay charged to the right contract.
  EXPECT_EQ(open_of(right), "34   3");
}

// Each of the nine orders is 333.3333 bags.
TEST_F(seed_documents, leave_nothing_of_a_contract_in_bags_when_all_its_pounds_are_ordered) {
  // 3000 bags of 60 pounds are 180000 pounds, nine times 20000. Nine rounded parts make only
  // 2999.9997 bags, and the last 0.0003 must not keep the contract open.
  const mlDMA contract = file_order(0, "3", {{corn, 0, "3000", "U", "60LB BAG"}});
  for (int n = 0; n < 9; ++n) file_order(0, "", {{corn, 0, "20000", "L", "", "", contract}});
  EXPECT_EQ(open_of(contract), "0   3,1");
  const mlDMA other = file_order(0, "3", {{corn, 0, "3000", "U", "60LB BAG"}});
  // The same remainder must vanish when the parts are drawn within a single filing.
  file_order(0, "", std::vector<order_line>(9, {corn, 0, "20000", "L", "", "", other}));
  EXPECT_EQ(open_of(other), "0   3,1") << "nine lines of one order";
}

// 50000 pounds are 833.3333 bags, also when 30000 were delivered before the others were ordered.
TEST_F(seed_documents, take_as_much_when_they_grow_as_if_they_had_been_typed_at_once) {
  const mlDMA contract = file_order(0, "3", {{corn, 0, "1000", "U", "60LB BAG"}}),
              order = file_order(0, "", {{corn, 0, "30000", "L", "", "", contract}});
  // All 30000 pounds are delivered, so the 20000 typed next come on top of the 500 bags already
  // taken.
  edit(order, [](record_buffer* r) { occ_put_text2(r, text::open, 1, "0"); });
  file_order(order, "", {{corn, 0, "20000", "L", "", "", contract}});
  EXPECT_EQ(open_of(contract), "166.6667   3");
  file_order(0, "", {{corn, 0, "5000", "L", "", "", contract}});
  // After 50000 pounds, 10000 of the contract's 60000 are left: 5000 went to the order before, and
  // this one takes 2500 twice. The contract must end at exactly 0 and close, whatever the
  // roundings in between.
  const mlDMA last = file_order(0, "", {{corn, 0, "2500", "L", "", "", contract}});
  edit(last, [](record_buffer* r) { occ_put_text2(r, text::open, 1, "0"); });
  file_order(last, "", {{corn, 0, "2500", "L", "", "", contract}});
  EXPECT_EQ(open_of(contract), "0   3,1");
}

// 5 of 10 were delivered. Half of each part would be 0.0001 too much together.
TEST_F(seed_documents, give_back_first_what_they_took_last) {
  const mlDMA contract = file_order(0, "3", {{soy, 0, "3.3333"}, {soy, 0, "10"}}),
              order = file_order(0, "", {{soy, 0, "10", "L", "", "", contract}});
  edit(order, [](record_buffer* r) { occ_put_text2(r, text::open, 1, "5"); });
  file_order(order, "", {});
  EXPECT_EQ(open_of(contract), "0 8.3333  3");
}

// Another order has 4 of 10 by the time that their contract is named, and then no longer.
TEST_F(seed_documents, take_what_was_delivered_before_their_contract_was_named) {
  const mlDMA contract = file_order(0, "3", {{soy, 0, "50"}}), order = file_order(0, "3", {{soy, 0, "10"}});
  // This order is itself a contract, so being drawn from lowers its open quantity to 6 just as a
  // delivery would.
  file_order(0, "", {{soy, 0, "4", "L", "", "", order}});
  file_order(order, "3", {{soy, 0, "6", "L", "", "", contract}});
  // Takes the full 10 and not only the open 6; dropping the contract's name then gives all 10
  // back.
  EXPECT_EQ(open_of(contract), "40   3");
  file_order(order, "3", {{soy, 0, "6"}});
  EXPECT_EQ(open_of(contract), "50   3");
}

TEST_F(seed_documents, bring_back_to_contracts_only_what_was_not_delivered) {
  const mlDMA contract = file_order(0, "3", {{soy, 0, "50"}}),
              returned = file_order(0, "", {{soy, 0, "-10", "L", "", "", contract}});
  // A negative line raises what the contract has open: 50 + 10.
  EXPECT_EQ(open_of(contract), "60   3");
  edit(returned, [](record_buffer* r) { occ_put_text2(r, text::open, 1, "-4"); });
  file_order(returned, "", {});
  // 6 of the 10 have come back and stay counted. Only the 4 still expected are cancelled: 60 - 4.
  EXPECT_EQ(open_of(contract), "56   3");
}

TEST_F(seed_documents, take_another_variety_of_the_specie_only_when_told) {
  const mlDMA other = add_variety(
                  "SOY2", {{variety::text::specie, "soybean"}, {variety::text::variety_name, "SILVER"}}),
              contract = file_order(0, "3", {{other, 0, "50"}});
  const std::vector<order_line> lines{{soy, 0, "10", "L", "", "", contract}};
  // The question is put about a draft that is never filed, so the contract must still have its 50
  // afterwards. The answer is kept in answers and takes effect only when passed to file_order.
  const record_ptr draft(rctmp());
  write_order(draft.get(), "", lines);
  source_answers answers;
  answer_next("Y");
  ask_about_sources(db, nullptr, draft.get(), answers);
  // The species match although one is typed in small letters.
  EXPECT_NE(shown_texts().find("Specie soybean (SILVER) matches"), std::string::npos);
  EXPECT_EQ(open_of(contract), "50   3");
  const mlDMA order = file_order(0, "", lines, answers);
  EXPECT_EQ(open_of(contract), "40   3");
  file_order(order, "", {{soy, 0, "60", "L", "", "", contract}}, answers);
  // The agreed variety may overdraw like the contract's own: 50 - 60 = -10, with the same warning
  // and the closed status.
  EXPECT_EQ(open_of(contract), "-10   3,1") << "too much of it, as of the contract's own variety";
  EXPECT_EQ(shown_texts(), "Quantity of SOY on order greater than contract");
  // Going back to 10 pounds also opens the contract again.
  file_order(order, "", lines, answers);
  EXPECT_EQ(open_of(contract), "40   3");
}

TEST_F(seed_documents, are_held_against_a_customers_allocation) {
  const mlDMA baker = add_partner("BAKER"), other = add_partner("OTHER");
  edit(link(baker, name::value::customer), [&](record_buffer* r) {
    occ_put_value(r, seed_customer::value::rule_item, 1, soy);
    // The rule holds its quantity in ten-thousandths, so this is the 500 expected below.
    occ_put_text2(r, seed_customer::text::allocated, 1, "5000000");
  });
  for (const mlDMA customer : {baker, other}) {
    const mlDMA order = file_order(0, "", {{soy, a, "100"}, {corn, 0, "30"}, {soy, 0, "2", "U"}});
    edit(order, [&](record_buffer* r) { occ_put_value(r, value::customer, 1, customer); });
  }
  // Both records are added empty first, as each needs the other's address.
  const mlDMA journal = add(tj::table, texts{}), invoice = add(seed_invoice::table, texts{});
  edit(journal, [&](record_buffer* r) {
    put_fixed_int(r, tj::fixed::date, today());
    put_fixed_int(r, tj::fixed::kind, tj::kind::sales_invoice);
    occ_put_value(r, tj::value::document, 1, invoice);
    occ_put_value(r, tj::value::name, 1, baker);
  });
  edit(invoice, [&](record_buffer* r) {
    occ_put_value(r, seed_invoice::value::journal, 1, journal);
    occ_put_value(r, seed_invoice::value::variety, 2, soy);
    occ_put_value(r, seed_invoice::value::lot, 2, a);
    occ_put_text2(r, seed_invoice::text::shipped, 2, "1");
    occ_put_text2(r, seed_invoice::text::unit, 2, "U");
    occ_put_text2(r, seed_invoice::text::moved, 2,
                  lot_move{soy, a, -50 * one, {}, "50LB BAG:WH1"}.as_text().c_str());
  });
  const allocation is = GetAllocation(soy, baker);
  EXPECT_EQ(is.allocated, 500);
  // 100 pounds and 2 packages of 50; corn doesn't count against an allocation for soybeans.
  EXPECT_EQ(is.ordered, 200);
  EXPECT_EQ(is.invoiced, 50);
  // -1 says that the customer has no allocation, as distinct from one of 0.
  EXPECT_EQ(GetAllocation(soy, other).allocated, -1);
  const mlDMA cheap = add_variety("CHEAP");
  // The link is made on both sides, from the substitute to its master and from the master to its
  // substitutes.
  edit(cheap, [&](record_buffer* r) { occ_put_value(r, variety::value::master, 1, soy); });
  edit(soy, [&](record_buffer* r) { occ_put_value(r, variety::value::substitutes, 1, cheap); });
  edit(invoice, [&](record_buffer* r) { occ_put_value(r, seed_invoice::value::variety, 2, cheap); });
  EXPECT_EQ(GetAllocation(soy, baker).invoiced, 50) << "what is sold as a substitute counts as well";

  const auto yesterday = static_cast<std::uint16_t>(today() - 1);
  EXPECT_EQ(quantity_moved_after(yesterday, a), -50);
  // The same 50 pounds, asked for by warehouse alone and told in packages, make -1.
  EXPECT_EQ(quantity_moved_after(yesterday, soy, ":WH1", "U"), -1);
  EXPECT_EQ(quantity_moved_after(yesterday, soy, ":WH2"), 0);
  // Only later days count, so a sale made today is not after today.
  EXPECT_EQ(quantity_moved_after(today(), a), 0);

  // Billed in the autumn, delivered in the spring
  const mlDMA billed = add(tj::table, texts{}), purchase = add(seed_purchase::table, texts{});
  edit(billed, [&](record_buffer* r) {
    put_fixed_int(r, tj::fixed::date, today() - 200);
    put_fixed_int(r, tj::fixed::kind, tj::kind::purchase_invoice);
    occ_put_value(r, tj::value::document, 1, purchase);
  });
  edit(purchase, [&](record_buffer* r) {
    occ_put_value(r, seed_purchase::value::journal, 1, billed);
    put_fixed_int(r, seed_purchase::fixed::received_on, today());
    occ_put_value(r, seed_purchase::value::variety, 1, soy);
    occ_put_value(r, seed_purchase::value::lot, 1, a);
    occ_put_text2(r, seed_purchase::text::moved, 1, lot_move{soy, a, 70 * one}.as_text().c_str());
  });
  stock_moved_after(0);
  // The 70 received today count by their day of receipt, not by the bill of 200 days ago: 70 - 50
  // = 20.
  EXPECT_EQ(quantity_moved_after(yesterday, a), 20);
}

TEST_F(seed_documents, name_varieties_as_the_company_wants) {
  const record_ptr r(rctmp());
  // Each field holds its own label, so the expected names show directly which part stands where.
  occ_put_text(r.get(), variety::text::specie, 1, "SPECIE");
  occ_put_text(r.get(), variety::text::variety_name, 1, "VARIETY");
  occ_put_text(r.get(), variety::text::category, 1, "CATEGORY");
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  const struct {
    std::vector<std::pair<const char*, const char*>> settings;
    const char* name;
  } cases[] = {{{}, "CATEGORY SPECIE, VARIETY"},
               {{{"VARIETYFIRST", "Y"}, {"CATEGORYLAST", "Y"}}, "VARIETY SPECIE CATEGORY"},
               {{{"VARIETYFIRST", "Y"}}, "VARIETY CATEGORY SPECIE"},
               {{{"CATEGORYLAST", "Y"}}, "SPECIE, CATEGORY, VARIETY"},
               {{{"SHOWCATEGORY", "N"}}, "SPECIE, VARIETY"}};
  for (const auto& c : cases) {
    for (const auto& [keyword, v] : c.settings) put_setting(db, keyword, v);
    EXPECT_EQ(SeedBuildDescription(r.get()), c.name);
    // Emptied again, so each case starts from the defaults that the first case shows.
    for (const auto& [keyword, v] : c.settings) put_setting(db, keyword, "");
  }
}

TEST_F(seed_documents, are_checked_with_the_company) {
  const mlDMA count = add("jn", texts{{seed_entry::text::number, "1"}});
  // The same move is posted to the stock and then written on the sheet; check() compares the two.
  std::vector<lot_move> now{{soy, a, 100 * one, split_cents(5000, a), "50LB BAG:WH1"}};
  ASSERT_TRUE(post_lot_move(db, {count, "1", today()}, {}, now));
  edit(count, [&](record_buffer* r) {
    occ_put_value(r, seed_entry::value::variety, 1, soy);
    occ_put_value(r, seed_entry::value::lot, 1, a);
    occ_put_text2(r, seed_entry::text::moved, 1, now[0].as_text().c_str());
  });
  const mlDMA order = file_numbered("7", {{soy, a, "60"}, {soy, 0, "5"}});
  // The books must be without faults first, or the messages below couldn't be put down to the
  // damage done next.
  EXPECT_EQ(check(), "No faults.\n");

  // One changed figure gives two faults: the lot has 90 where its documents moved 100, and its
  // variety still counts 100 for it.
  edit(a, [](record_buffer* r) { put_fixed_int(r, lot::fixed::stock, 90 * one); });
  // Takes lot B out of the variety's list and enters the order a second time.
  edit(soy, [&](record_buffer* r) {
    occ_delete_value(r, variety::value::lots, occ_locate_value(r, variety::value::lots, b));
    occ_put_value(r, variety::value::orders, 2, order);
  });
  // The order has lines for lot A and for no lot, so B has no reason to list it.
  edit(b, [&](record_buffer* r) { occ_put_value(r, lot::value::orders, 1, order); });
  EXPECT_EQ(check(),
            "Lot SOY.B lists document 7, which has no open line for it\n"
            "Lot SOY.A counts as other stock in its variety than it has\n"
            "Lot SOY.A has other stock than its documents have moved\n"
            "Variety SOY doesn't list exactly its lots\n"
            "Variety SOY lists document 7 twice\n"
            "5 faults that must be mended on the screens, where the documents are.\n");
}

TEST_F(seed_documents, offer_treatments_and_warn_of_weeds) {
  // The literal is split after each \xFE that precedes A, B or D, because these are hexadecimal
  // digits and would otherwise be read as part of the escape.
  const std::string list =
      "SOYBEAN|||||A,B\xFE;note\xFESOYBEAN||SOY|||-B\xFE;end\xFE"
      "A|Captan, red\xFE"
      "B|Thiram\xFE"
      "D|None";
  const auto offered = [&](mlDMA variety) {
    return BuildTreatmentDropBox(record_ptr(rcred(db, variety)).get(), list);
  };
  // The line for SOYBEAN offers A and B, and the one for the variety SOY takes B away, which
  // leaves the text of A.
  EXPECT_EQ(offered(soy), std::vector<std::string>{"Captan, red"});
  // CORN was added without a specie, and no line fits it.
  EXPECT_TRUE(offered(corn).empty());

  // Three parallel lists, joined by \xFF and matched by position: Dock is prohibited in IA,
  // Thistle only restricted in IL.
  edit(a, [](record_buffer* r) {
    occ_put_text(r, lot::text::weed, 0, "Dock\xFFThistle");
    occ_put_text(r, lot::text::weed_state, 0, "IA\xFFIL");
    occ_put_text(r, lot::text::weed_limit, 0, "PROHIBITED\xFFRESTRICTED");
  });
  const mlDMA baker = add_partner("BAKER");
  EXPECT_TRUE(CheckProhibited(a, baker));
  EXPECT_EQ(shown_texts(), "Lot contains the following weed(s), prohibited in...\nDock,IA");
  // For IL only the Thistle applies, and a restriction alone isn't a prohibition.
  edit(baker, [](record_buffer* r) { occ_put_text(r, name::text::state, 1, "IL"); });
  EXPECT_FALSE(CheckProhibited(a, baker));
}

}

// Packets that are composed of several seeds.
#include "seed_plant.h"

namespace {

// 1250 pounds for 50 packets: 350 of them are to come from another lot, and 600 when there turn out to be 60.
// What one packet holds is offered again.
TEST_F(seed_plant, composes_packets_of_what_was_in_the_first) {
  EXPECT_EQ(company.play(R"(pass add it now | Y
open COMPOSE
enter PLOT1.KIT
go QT:1
enter 50
go IF:1
enter PLOT1.P1
go IF:2
enter INOC4.2026
go QF:1
enter 900
expect IF:2 = PLOT1
expect QF:2 = 350
expect AF:2 empty
expect at IF:2
enter PLOT1.P1
expect AT:1 = 34.7500
go QT:1
enter 60
expect QF:1 = 900
expect QF:2 = 600
expect QF:3 = 60
click Work
go SW
enter 30
message Sample weight is too high
answer
go STM:1
enter 800 | 1000 | 30
expect ELT:1 = 1.50
expect PM = 40.0000
press F10
expect DE empty
go IT:1
enter PLOT1.KIT
expect QT:1 = 1
expect QF:1 = 15
enter 10
expect QF:2 = 100
expect QF:3 = 10
go IT:1
enter BRM40.B7
expect IF:1 empty
go PN
enter P501
message Abandon
answer Y
expect @ = Select:
go QF:3
enter 120
press F10
expect DE empty
go IT:1
enter PLOT1.KIT
expect QF:3 = 2)"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 310 pounds of clover were the wrong seed: not as many bushels of wheat go in. Nor do as many as of the rye
// of which the first packets were made.
TEST_F(seed_plant, finds_how_much_of_the_right_component_goes_into_packets) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter PLOT1.K1\ngo QT:1\nenter 31\n"
                         "go IF:1\nenter CLV12.C3\nexpect QF:1 = 310\ngo IF:1\nenter WHT88.W2\n"
                         "expect QF:1 = 38.75\ngo IF:1\nenter RYE7.R9\n" +
                         filed +
                         "go IT:1\nenter PLOT1.K2\ngo QT:1\nenter 20\nexpect QF:1 = 32.1429\ngo IF:1\n"
                         "enter WHT88.W2\nexpect QF:1 = 25\n"),
            "");
}

TEST_F(seed_plant, splits_off_no_more_of_a_component_than_its_lot_lacks) {
  // 3000 of 300 pounds were a slip.
  EXPECT_EQ(company.play("open COMPOSE\nenter PLOT1.P1 | 300 | CLV12.C3 | 3000\ngo QF:1\nenter 300\n"
                         "expect IF:2 empty\ngo QF:1\nenter 60\nexpect QF:2 = 240\ngo QF:1\nenter 30\n"
                         "expect QF:2 = 270\nexpect IF:3 empty\ngo QF:1\nenter 200\nexpect QF:2 = 100\n"
                         "go QF:1\nenter 300\nexpect IF:2 empty\n"),
            "");
  // 40 bags were counted for 60 packets. These turn out to be 40: so the next 40 take no others, either. Nor
  // does the filed sheet when it was 38 bags.
  EXPECT_EQ(company.play("pass add it now | Y\npass Abandon | Y\nopen COMPOSE\n"
                         "enter PLOT1.K1 | 60 | CLV12.C3\ngo IF:2\nenter BAG50.24 | 40\nexpect QF:3 = 20\n"
                         "go QT:1\nenter 4\ngo QT:1\nenter 60\nexpect QF:3 = 20\ngo QT:1\nenter 40\n" +
                         filed +
                         "enter PLOT1.K2 | 40\nexpect QF:2 = 40\nexpect IF:3 empty\ngo PN\n"
                         "enter P501\nexpect @ = Select:\ngo QF:2\nenter 38\nexpect IF:3 empty\n"),
            "");
  // 6000 bags were a slip. Filed with 20 of no lot, all 60 turn out to be of the first.
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\nenter PLOT1.K3 | 60 | CLV12.C3\ngo IF:2\n"
                         "enter BAG50.24 | 6000\ngo QF:2\nenter 60\nexpect IF:3 empty\n" +
                         filed +
                         "enter PLOT1.K4 | 60 | CLV12.C3\ngo IF:2\nenter BAG50.24 | 40\nexpect QF:3 = 20\n" +
                         filed + "press F2\ngo QF:2\nenter 60\nexpect IF:3 empty\n"),
            "");
}

// Packets of two kinds, for an acre and in bags of 25 pounds, are all made of the components: also when some
// of them turn out to be a mistake, before or after the sheet was filed. The next ones hold as much.
TEST_F(seed_plant, takes_what_all_packets_hold) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter PLOT1.K1\ngo QT:1\nenter 56\n"
                         "go IF:1\nenter CLV12.C3\nexpect QF:1 = 560\ngo IT:2\nenter PLOT1.K3\ngo QT:2\n"
                         "enter 39\nexpect QF:1 = 950\ngo IT:3\nenter PLOT1.K4\ngo U2:3\nenter U\n"
                         "go QT:3\nenter 8\nexpect QF:1 = 1150\ngo IF:2\nenter INOC4.2026\n"
                         "expect QF:2 = 103\ngo IT:1\npress Ctrl+Delete\nexpect QT:1 = 39\n"
                         "expect QF:1 = 590\nexpect QF:2 = 47\n" +
                         filed +
                         "go IT:1\nenter PLOT1.K1\nexpect QF:1 = 10\nexpect QF:2 = 1\npress F6\n"
                         "go PN\nenter P501\nexpect @ = Select:\ngo IT:1\npress Ctrl+Delete\n"
                         "expect QT:1 = 8\nexpect QF:1 = 200\nexpect QF:2 = 8\n" +
                         filed +
                         // Somebody has weighed the clover for both kinds before he names the second.
                         "go IT:1\nenter PLOT1.K2\ngo U2:1\nenter A\ngo QT:1\nenter 56\ngo IF:1\n"
                         "enter CLV12.C3\ngo QF:1\n"
                         "enter 400\ngo IF:2\nenter CLV12.C3\ngo QF:2\nenter 550\ngo IF:3\n"
                         "press Ctrl+Delete\ngo IT:2\nenter PLOT1.K3\ngo QT:2\nenter 39\n"
                         "expect QF:1 = 400\nexpect QF:2 = 550\ngo QT:2\nenter 58\nexpect QF:1 = 400\n"
                         "expect QF:2 = 550\n" +
                         filed +
                         // Further packets of a filed sheet cost what all do, in the same classes.
                         "go PN\nenter P501\nexpect @ = Select:\ngo IT:2\nenter PLOT1.K5\nclick Accounts\n"
                         "expect CT:1 = Z\nexpect CT:2 = Z\npress F6\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Packets for an acre turn out to be bags of 25 pounds, then of 10. Then the packet itself was the wrong one:
// the right one holds 50.
TEST_F(seed_plant, follows_the_packet_that_is_the_right_one) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter PLOT1.K1\ngo QT:1\nenter 56\n"
                         "go IF:1\nenter CLV12.C3\nexpect QF:1 = 560\ngo U2:1\nenter U\n"
                         "expect QF:1 = 1400\ngo TH:1\n"
                         "enter 10LB BAG\nexpect QF:1 = 560\nexpect AT:1 = 17.9000\ngo IT:1\n"
                         "enter BRM40.B7\nexpect QF:1 = 2800\nexpect AT:1 = 89.5000\n"
                         // What was weighed is right for the larger bag that is named afterwards.
                         "go QF:1\nenter 5600\ngo TH:1\nenter 100LB BAG\nexpect QF:1 = 5600\n"),
            "");
  // Only the number of their lot was wrong: they are as large as before.
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter PLOT1.K1\ngo U2:1\nenter U\n"
                         "go TH:1\nenter 10LB BAG\ngo QT:1\nenter 56\ngo IF:1\nenter CLV12.C3\ngo IT:1\n"
                         "enter PLOT1.K2\nexpect TH:1 = 10LB BAG\nexpect QF:1 = 560\n"),
            "");
}

// The lot that was typed by mistake lies in a warehouse. Nobody has put the new one there.
TEST_F(seed_plant, puts_new_packets_nowhere_because_of_a_slip) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter BRM40.B7\nexpect TLO:1 = WH1\n"
                         "go IT:1\nenter PLOT1.K1\nexpect TLO:1 empty\n"),
            "");
}

// 100 pounds fill 4 bags of 25. They turn out to be 100 bags.
TEST_F(seed_plant, takes_one_bag_for_each_packet_also_when_packets_are_weighed) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter PLOT1.K1\ngo U2:1\nenter L\n"
                         "go QT:1\nenter 100\ngo IF:1\nenter CLV12.C3\ngo IF:2\nenter BAG50.24\n"
                         "expect QF:2 = 4\ngo U2:1\nenter U\nexpect QT:1 = 100\nexpect QF:1 = 2500\n"
                         "expect QF:2 = 100\ngo U2:1\nenter L\nexpect QT:1 = 2500\nexpect QF:2 = 100\n"),
            "");
  // In place of the 1900 pounds that are to come from another lot
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter PLOT1.K2\ngo U2:1\nenter U\n"
                         "go QT:1\nenter 100\ngo IF:1\nenter CLV12.C3 | 600\nexpect QF:2 = 1900\n"
                         "enter BAG50.24\nexpect QF:2 = 100\n"
                         // Somebody has counted the spare ones, too, before he names the right bag.
                         "go IF:3\nenter INDIAN.G1\ngo QF:3\nenter 120\ngo IF:3\nenter BAG50.24\n"
                         "expect QF:3 = 120\n"),
            "");
}

TEST_F(seed_plant, keeps_what_was_weighed_before_somebody_tells_how_many_packets_it_fills) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter PLOT1.K1\ngo U2:1\nenter U\n"
                         "go IF:1\nenter CLV12.C3\ngo QF:1\nenter 300\ngo IF:2\nenter ALF301.A26\n"
                         "go QF:2\nenter 260\ngo TH:1\nenter 10LB BAG\nexpect QF:1 = 300\n"
                         "go QT:1\nenter 56\nexpect QF:1 = 300\nexpect QF:2 = 260\n"),
            "");
  // 500 pounds were typed as 50, into the wrong packet. The 20 bags were counted, too.
  EXPECT_EQ(company.play("open COMPOSE\ngo IT:1\nenter ALF301.A27 | 50\ngo IF:1\nenter CLV12.C3\ngo QF:1\n"
                         "enter 200\ngo IF:2\nenter ALF301.A26\ngo QF:2\nenter 300\ngo IF:3\n"
                         "enter BAG50.24\ngo QF:3\nenter 20\ngo QT:1\nenter 500\nexpect QF:1 = 200\n"
                         "expect QF:3 = 20\ngo IT:1\nenter PLOT1.P1\nexpect QF:2 = 300\nexpect QF:3 = 20\n"),
            "");
}

// 100 pounds were put into packets before dearer seed came into their lot. 900 more are made of that, too.
TEST_F(seed_plant, takes_more_components_at_what_they_cost_by_then) {
  const auto moved = [](const char* lot, const char* types, const char* pounds) {
    return std::string("open PROCESS\nenter ") + types + "\ngo IF:1\nenter " + lot + " | " + pounds +
           "\ngo IT:1\nenter ALF301.N1\ngo QT:1\nenter " + pounds + "\n" + filed + "press F9\n";
  };
  EXPECT_EQ(company.play("pass add it now | Y\n" + moved("ALF301.A25", "H", "200") +
                         "open COMPOSE\ngo IT:1\nenter PLOT1.K1\ngo U2:1\nenter L\ngo QT:1\nenter 100\n"
                         "go IF:1\nenter ALF301.N1\n" +
                         filed + "press F9\n" + moved("ALF301.A27", "H,K", "900") +
                         "open COMPOSE\ngo PN\nenter P502\nexpect @ = Select:\ngo QT:1\nenter 1000\n"
                         "expect AF:1 = 1.6972\ngo QT:1\nenter 100\nexpect AF:1 = 1.6000\n"),
            "");
}

// 10 bags of 50 pounds are made after 56 of them: neither 10 pounds nor 25,000.
TEST_F(seed_plant, counts_the_next_packets_as_the_first_ones) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter CLV12.N1\ngo U2:1\nenter U\n"
                         "go QT:1\nenter 56\ngo IF:1\nenter CLV12.C3\nexpect QF:1 = 2800\n" +
                         filed +
                         "go IT:1\nenter CLV12.N1\nexpect U2:1 = U\nexpect QF:1 = 50\ngo QT:1\nenter 10\n"
                         "expect QF:1 = 500\ngo IT:1\nenter CLV12.N2\nexpect U2:1 = U\n"
                         "expect QF:1 = 500\npress F6\n"),
            "");
}

// 4,100 pounds fill 100 bags of 41 the next time, too: neither 99.63 nor 100.04.
TEST_F(seed_plant, offers_as_many_bags_as_weighed_packets_took_the_last_time) {
  const std::string packets = "go IT:1\nenter PLOT1.K1\ngo U2:1\nenter L\ngo TH:1\nenter 41LB BAG\n";
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\n" + packets +
                         "go QT:1\nenter 4100\ngo IF:1\nenter CLV12.C3\ngo IF:2\nenter BAG50.24\n"
                         "expect QF:2 = 100\n" +
                         filed + packets + "go QT:1\nenter 4100\nexpect QF:1 = 4100\nexpect QF:2 = 100\n"),
            "");
}

// Packets that were composed by mistake tell nothing any more: what the next ones were made of does.
TEST_F(seed_plant, offers_no_composition_of_a_packet_that_was_a_mistake) {
  const auto composed = [](const char* component) {
    return std::string("go IT:1\nenter PLOT1.KIT\ngo QT:1\nenter 10\ngo IF:1\nenter ") + component + "\n" +
           filed;
  };
  const std::string packet = "go IT:1\nenter PLOT1.KIT\n", sheet = "press F6\ngo PN\nenter P50";
  EXPECT_EQ(company.play("pass add it now | Y\npass Abandon | Y\npass used at its former cost\n"
                         "open COMPOSE\n" +
                         composed("ALF301.A25") + sheet + "1\nexpect @ = Select:\ngo IT:1\nenter BRM40.B7\n" +
                         filed + packet + "expect IF:1 empty\npress F6\n" + composed("CLV12.C3") + packet +
                         "expect IF:1 = CLV12\nexpect QF:1 = 10\n" + sheet + "2\nexpect @ = Select:\n" +
                         undone("V") + packet + "expect IF:1 empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

}

// Stations of a marketer and his nursery that are killed while an order travels, or that both want it.
#include "tests/fixtures/flower_trade.h"

#include <random>
#include <thread>

#include "exchange/exchange.h"
#include "modules/document/records.h"
#include "tests/fixtures/reports.h"

namespace {

// Whoever is killed, and whenever: the order arrives once, with one purchase invoice for it.
struct killed_trade : testing::Test {
  flower_trade firms;
  std::mt19937 random{22};

  // Up to so long after the shell's `begun` has become true.
  void play_and_kill(const sample_company& at, const std::string& steps, const char* begun, int most_ms) {
    std::ofstream(at.folder / "killed.script") << "sign on ANNA secret\n" << steps << '\n';
    char after[20];
    std::snprintf(after, sizeof after, "%.2f", static_cast<int>(random() % most_ms) / 1000.0);
    (void)!std::system(
        ("cd '" + at.folder.string() +
         "' && export HOME=\"$PWD\" XDG_CONFIG_HOME=\"$PWD\" XDG_RUNTIME_DIR=\"$PWD\"; '" + built("kelmar") +
         "' --script killed.script company.dat >/dev/null 2>&1 & station=$!; " + "tries=0; until " + begun +
         " || [ $tries = 300 ]; do sleep .02; tries=$((tries+1)); done; " + "sleep " + after +
         "; kill -9 $station; wait $station 2>/dev/null")
            .c_str());
  }
  // A station ends with the popup of the conversion open, perhaps before the turn of all files has come.
  void take_all_that_arrives(const std::string& steps) {
    std::ofstream(firms.nursery.folder / "last.script") << steps;
    const std::filesystem::path updates = firms.to_nursery / "updates";
    constexpr int most_tries = 60;
    for (int tries = 0; tries < most_tries && (!tries || files_in(updates).size() > 1); ++tries)
      firms.nursery.run("--script last.script company.dat");
  }
  static int count(sample_company& at, table_slot table) {
    const int db = at.open();
    index_cursor all(db, get::index_in(table, 1));
    int records = 0;
    for (mlDMA found = all.all().first(); found; found = all.next()) ++records;
    at.close();
    return records;
  }
};

TEST_F(killed_trade, an_order_arrives_once) {
  const std::string passing = "pass Update and order | \npass sent again later\npass has been sent | Y\n";
  for (int n = 0; n < 4; ++n) {
    std::error_code not_empty;
    std::filesystem::remove(firms.marketer.folder / "outbox", not_empty);
    play_and_kill(firms.marketer,
                  passing + "open KO\n" +
                      (count(firms.marketer, T_ORDER) ? "go KO\nenter QX100\n"
                                                      : "go NM\nenter GROVE | PO-77 | 2 | CASE-SUN\n") +
                      "press F10\nexpect screen QXF_POPUP_1\npress F10\nwait 3000",
                  "[ -e outbox ]", 300);
  }
  const std::string port = firms.at_nursery->address.substr(firms.at_nursery->address.find(':') + 1);
  firms.at_nursery->stop();
  EXPECT_EQ(firms.marketer.play(passing + "open KO\ngo KO\nenter QX100\npress F10\nexpect screen "
                                          "QXF_POPUP_1\npress F10\nexpect @ = Add:\nwait 1500\nwait 10\n"),
            "");
  firms.at_nursery = std::make_unique<ftp_server>(firms.to_nursery, "petal", port);
  const std::filesystem::path updates = firms.to_nursery / "updates";
  // All is sent anew that waits in the outbox, and replaces what a killed station had half sent.
  std::ofstream(updates / "~A100I.KEL.TMP") << "half";
  const std::string folder = firms.marketer.folder.string() + "/";
  for (int tries = 0; tries < 60 && !outbox_partners(folder).empty(); ++tries)
    ASSERT_EQ(firms.marketer.play("wait 1000"), "");
  EXPECT_EQ(count(firms.marketer, T_BQ), 1);
  EXPECT_EQ(count(firms.marketer, T_VB), 1);
  EXPECT_EQ(firms.marketer.check(), "");

  // The nursery files the order and is killed before its file has gone; or the marketer sends it once more.
  const std::string order = contents(updates / "B100P.KEL");
  ASSERT_FALSE(order.empty());
  for (int n = 0; n < 6; ++n) {
    std::filesystem::remove(updates / "taken/B100P.KEL");
    std::ofstream(updates / "B100P.KEL") << order;
    play_and_kill(firms.nursery, accepts_it, "[ -e ftp/updates/taken/B100P.KEL ]", 250);
  }
  std::string steps;
  for (int n = 0; n < 10; ++n) steps += "wait 200\n";
  take_all_that_arrives("pass An order is | A\nsign on ANNA secret\n" + steps);
  EXPECT_EQ(count(firms.nursery, T_ORDER), 1);
  EXPECT_EQ(firms.nursery.check(), "");
  EXPECT_TRUE(std::filesystem::is_empty(firms.to_nursery / "photos"));
  EXPECT_EQ(files_in(firms.to_nursery / "updates"), std::vector<std::string>{"taken"});
}

// It has been sent twice, under two names.
TEST_F(killed_trade, two_stations_of_a_nursery_take_an_order_once) {
  ASSERT_EQ(firms.marketer.play(sends_an_order), "");
  const std::filesystem::path updates = firms.to_nursery / "updates";
  std::filesystem::copy(updates / "B100P.KEL", updates / "B200P.KEL");
  std::string steps = "pass An order is | A\npass Main Menu to receive\nsign on ANNA secret\n";
  for (int n = 0; n < 20; ++n) steps += "wait 200\n";
  std::ofstream(firms.nursery.folder / "both.script") << steps;
  const auto station = [&] { firms.nursery.run("--script both.script company.dat"); };
  std::thread other(station);
  station();
  other.join();
  take_all_that_arrives(steps);
  EXPECT_EQ(count(firms.nursery, T_ORDER), 1);
  EXPECT_EQ(firms.nursery.check(), "");
  EXPECT_EQ(files_in(updates), std::vector<std::string>{"taken"});
  EXPECT_EQ(files_in(updates / "taken"), std::vector<std::string>{"claims"});
}

}

// A day of invoices on one station and on four, and stations that die while they file.
#include <set>

#include "tests/fixtures/at_stations.h"
#include "tests/fixtures/dying_station.h"
#include "tests/fixtures/invoices.h"

namespace {

// Cuts the script into one string for each "# shift" line, which itself stays at the head of its
// string. Text in front of the first such line is dropped, and a script that can't be read gives
// no shifts at all.
std::vector<std::string> shifts() {
  std::ifstream in(source_folder() / "tests/scripts/sample_company/clerks_day.script");
  std::vector<std::string> all;
  for (std::string line; std::getline(in, line);) {
    if (line.starts_with("# shift")) all.emplace_back();
    if (!all.empty()) all.back() += line + '\n';
  }
  return all;
}

struct clerks_day : invoices {
  // Added up by hand from the script's invoices.
  void expect_the_days_figures() {
    // Debits are positive and credits negative, so the list adds up to zero, and the costs of
    // 2268.00 equal what leaves the four stock accounts. The whole map is compared: a posting to
    // another account fails, too.
    const figures ledger{{"1010", 339'57},   {"2300", -100'00}, {"1050", 42'80},
                         {"1100", 3381'27},                    // cash, deposit, card, owed
                         {"2100", -106'70},  {"2110", -6'20},  // tax
                         {"4010", -528'75},  {"4020", -925'00}, {"4030", -547'00},
                         {"4040", -1374'99}, {"4060", -150'00}, {"4070", -25'00},
                         {"5010", 375'00},   {"5020", 650'00},  {"5030", 366'00},
                         {"5040", 877'00},   {"1200", -375'00}, {"1210", -650'00},
                         {"1220", -366'00},  {"1230", -877'00}};
    // These nine add up to 3381.27, the balance of 1100 above. Whoever changes one invoice in the
    // script must change both.
    const figures owed{{"BAKER", 582'47}, {"MILLER", 1264'00},  {"GREEN", 758'60},
                       {"OAKS", 130'01},  {"LAKESIDE", 176'20}, {"DUNN", 26'50},
                       {"MAPLE", 65'99},  {"SCHOOL", 92'50},    {"VALLEY", 285'00}};
    const figures sold{{"SHOVEL", -21'0000}, {"RAKE", -12'0000}, {"GLOVES", -50'0000}, {"HOSE", -12'0000},
                       {"MULCH", -122'0000}, {"FEED", -65'0000}, {"CLOVER", -2'5000},  {"CORN", -2'0000}};
    EXPECT_EQ(accounts(), ledger);
    EXPECT_EQ(customers(), owed);
    EXPECT_EQ(stock(), sold);
    EXPECT_EQ(fixed_int(read(T_ITEM, "SHOVEL").get(), inventory::fixed::order_counter_2), 2'0000);
    EXPECT_EQ(fixed_int(read(T_ITEM, "TILLER").get(), inventory::fixed::order_counter_2), 1'0000);

    // A set keeps equal numbers once, so 29 entries for 29 invoices prove that no two stations
    // have filed under the same number.
    std::set<amount> numbers;
    for (const mlDMA at : all(T_INVOICE)) numbers.insert(number_in(read_of(db, T_INVOICE, at).get(), 1));
    ASSERT_EQ(all(T_INVOICE).size(), 29u) << "thirty, and one of them deleted";
    EXPECT_EQ(numbers.size(), 29u);
    EXPECT_GT(std::stoi(next_number()), *numbers.rbegin());
  }
};

}

TEST_F(clerks_day, ends_with_the_figures_worked_out_beforehand) {
  std::string day;
  for (const std::string& shift : shifts()) day += shift;
  ASSERT_EQ(company.play(day), "");
  expect_the_days_figures();
  // Numbers begin at 1001, so 29 invoices end at 1029. With four stations at once only a next
  // number above the highest one is asked for.
  EXPECT_EQ(next_number(), "1030");
}

TEST_F(clerks_day, ends_the_same_on_four_stations_at_once) {
  ASSERT_EQ(company.play(""), "");
  const std::vector<std::string> all = shifts();
  ASSERT_EQ(all.size(), 4u);
  // Stations count from 1, the shifts from 0. Another station may file under a number first, so
  // that message has to be let pass.
  const auto work = [&](int n) { return company.play("pass has been used\n" + all[n - 1]); };
  EXPECT_EQ(at_stations(4, work), std::vector<std::string>(4));
  expect_the_days_figures();
}

// It is killed at the moment at which it is seen to hold the table's lock: in the midst of a filing.
TEST_F(clerks_day, a_station_that_dies_while_filing_leaves_whole_invoices_only) {
  constexpr amount lines = 20;
  std::string first = "open NV\nenter MILLER |\n",
              copies = "sign on ANNA secret\npass Filing broke off\nopen NV\npress F2\n";
  // Ten lines of each kind at 0.1 make exactly one whole unit of CLOVER and one of FEED per
  // invoice.
  for (int n = 0; n < lines; ++n) first += n % 2 ? "enter 0.1 | FEED\n" : "enter 0.1 | CLOVER\n";
  ASSERT_EQ(company.play(first + "expect GT = 18.20\npress F10\nexpect NV = 1002"), "");
  for (int n = 0; n < 200; ++n) copies += "press Alt+F10\nmessage Copy this record\nanswer Y\n";

  const std::uint64_t table_lock = chain_key(get_global_record()->tables[T_INVOICE][db].number);
  for (int round = 0; round < 5; ++round) {
    ASSERT_TRUE(dies_filing(company, copies, table_lock, round * 100)) << "it was never seen filing";

    // Invoices pile up over the rounds, so they are counted anew, and all else must follow from
    // that count. Three filed would mean 54.60 owed, three units of each gone and 1004 as the next
    // number.
    const auto filed = static_cast<amount>(all(T_INVOICE).size());
    EXPECT_EQ(customers(), (figures{{"MILLER", filed * 18'20}}));
    EXPECT_EQ(stock(), (figures{{"CLOVER", -filed * quantity_one}, {"FEED", -filed * quantity_one}}));
    EXPECT_EQ(next_number(), std::to_string(1001 + filed));
  }
}

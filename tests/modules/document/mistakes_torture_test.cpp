// A document that is typed right at once and one that is typed with a mistake, which is put right later, come
// to the same: what is stored, the journal, the stock, all balances. What is typed comes by chance from the
// tables below, a row for each cell.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run, and TEST_STEPS are played first:
// steps that give the company other settings. A document that fails is made as short as possible, and told as
// a script.
#include <gtest/gtest.h>

#include <climits>
#include <regex>

#include "tests/fixtures/compared_documents.h"

namespace {

const std::string ticked = "(tick)";

struct cell {
  std::string label;
  std::vector<std::string> texts;  // what may be typed there; # at its end is the document's number
  enum { always, at_times } typed = at_times;
  // A filed document keeps some of what a mistake has brought (what was paid at the till). So only the first
  // ones count there, which bring the same. 0: all.
  std::size_t alike_once_filed = 0;
  const char* page = "";  // to turn to; "": the first
};

struct kind_of_document {
  const char *name, *family, *screen;
  const char* number;  // the label of the document's own
  std::vector<cell> head, line;
  const char* may_hear = "";  // messages: `pass` in tests/scripts/README.md
  const char* page = "";      // the first, for those who come back
  bool can_be_voided = true;
  std::string prepared = "";  // steps for what each document names
  std::size_t most_lines = 2;
  const char* office = nullptr;  // the screen on which a filed one is put right; null: the same
  const char* shown_for = "Select:";  // what its mode says then
};

void PrintTo(const kind_of_document& kind, std::ostream* out) { *out << kind.name; }

const std::vector<std::string> goods = {"HOSE", "RAKE", "GLOVES", "SHOVEL", "FEED", "MULCH", "STARTER"};
// A filed document keeps its price when only the lot is corrected: so no two of these differ in price alone.
const std::vector<std::string> seed = {"ALF301.A27",     "BRM40.B7",    "CLV12.C3",   "CRN4210.4210-F",
                                       "CRN4210.4210-R", "SOY24.24-01", "BIGBLUE.N1", "INDIAN.G1"};
constexpr char seed_messages[] =
    "pass Customer has Prebuy\npass Calculate a discount | N\npass below cost\n"
    "pass exceed | Y\npass prohibited\npass ORGANIC\npass are taken | Y\n";
const std::string credit_messages = std::string(seed_messages) +
                                    "pass has been paid\npass un-pay it first | Y\n"
                                    "pass Credit is more | Y\npass have come back | Y\n";
// Whoever has told another cost for some of a lot leaves the rest at another one.
const std::string pure_live_messages = std::string(seed_messages) + "pass used at its former cost\n";
const std::vector<std::string> flowers = {"ROSE-RED", "CARN-WHT", "SUNRISE", "MUM-WHT", "MEADOW", "CASE-SUN"};
const std::vector<std::string> quantities = {"1", "3", "5", "12", "0.5"};
const std::vector<std::string> prices = {"11.37", "2.05", "40.00"};
// A job that is typed with its account goes on to the next line, and stays there when the first is corrected.
const std::vector<std::string> accounts = {"4010", "4060", "+J100", "+J100-1"};
// The sample companies' stock is counted on the first of January.
const std::string this_year = [] {
  const auto today = std::chrono::floor<std::chrono::days>(std::chrono::system_clock::now());
  return std::to_string(static_cast<int>(std::chrono::year_month_day(today).year()));
}();
const std::vector<std::string> dates = {"0611" + this_year, "0614" + this_year};
const std::vector<std::string> places = {"CITY-PARK", "GREEN-YD"};

// Orders or invoices that a document may name: A#, B# and C#.
using three_orders = std::array<std::pair<const char*, const char*>, 3>;
constexpr three_orders garden_orders = {
    {{"A#", "5 | HOSE"}, {"B#", "3 | RAKE | 12 | MULCH"}, {"C#", "7 | GLOVES"}}};
constexpr three_orders sold_on_other_accounts = {{{"A#", "5 | HOSE\ngo AC:1\nenter 4060"},
                                                  {"B#", "3 | RAKE | 2 | HOSE\ngo AC:2\nenter 4010"},
                                                  {"C#", "7 | GLOVES | 3 | RAKE"}}};
constexpr three_orders flower_orders = {
    {{"A#", "5 | ROSE-RED"}, {"B#", "3 | SUNRISE | 12 | MUM-WHT"}, {"C#", "2 | CASE-SUN"}}};
std::string three(const std::string& screen, const std::string& name,
                  const three_orders& orders = garden_orders) {
  std::string steps = "open " + screen + '\n';
  for (const auto& [number, ordered] : orders)
    steps += "go " + screen + "\nenter " + number + "\ngo NM\nenter " + name + " | " + number +
             "\ngo QO\nenter " + ordered + "\npress F10\nexpect @ = Add:\n";
  return steps + "press F9\n";
}

// Likewise of seed. `head` leads to the first quantity.
std::string three_of_seed(const std::string& screen, const std::string& number, const std::string& head,
                          const three_orders& orders) {
  std::string steps = "open " + screen + '\n';
  for (const auto& [own_number, ordered] : orders)
    steps += "go " + number + "\nenter " + own_number + "\n" + head + "\nenter " + ordered +
             "\npress F10\nexpect @ = Add:\n";
  return steps + "press F9\n";
}

// Which lot of the alfalfa has come is told with its bill. That keeps what was received on a wrong order once
// it is filed: so all have the same lines.
std::string three_seed_purchases() {
  return three_of_seed("BQ", "BQ", "go NM\nenter BASIN\ngo QO:1",
                       {{{"A#", "70 | ALF301 | 300 | CLV12.C3"},
                         {"B#", "70 | ALF301 | 300 | CLV12.C3\nclick Details\ngo OB\nenter Iris"},
                         {"C#", "70 | ALF301 | 300 | CLV12.C3\nclick Details\ngo ST\nenter HOLM"}}});
}

constexpr three_orders sold_seed = {{{"A#", "70 | ALF301.A27 | 30 | CLV12.C3"},
                                     {"B#", "50 | ALF301.A27"},
                                     {"C#", "20 | CRN4210.4210-F | 40 | CLV12.C3 | 100 | BRM40.B7"}}};

constexpr three_orders seed_to_ship = {{{"A#", "70 | ALF301 | 30 | CLV12.C3"},
                                        {"B#", "50 | ALF301"},
                                        {"C#", "20 | ALF301 | 40 | CLV12.C3 | 100 | BRM40.B7"}}};

// No two have cost the same.
std::string three_single_pieces() {
  std::string steps = "open VB\n";
  for (const auto& [number, item, cost] :
       {std::array{"R#", "MOWER", "290.00"}, {"S#", "MOWER", "305.50"}, {"T#", "TILLER", "611.00"}})
    steps += std::string("enter IRONWOOD | ") + number + "\nenter 1 | " + item +
             "\nexpect screen VB SERIAL\nenter " + number + "\npress F10\ngo UP:1\nenter " + cost +
             "\npress F10\nexpect @ = Add:\n";
  return steps + "press F9\n";
}

// Sales orders and templates, A# and B# of each.
std::string what_to_blend() {
  const auto order = [](const std::string& number, const std::string& whom) {
    return "go ON\nenter " + number + "#\ngo NA\nenter " + whom +
           "\ngo OQ\nenter 100 | CRN4210\npress F10\nexpect @ = Add:\n";
  };
  const auto seed_template = [](const std::string& name, const std::string& seed) {
    return "go FL\nenter 5\ngo BN\nenter " + name + "#\ngo DE\nenter For " + name + "\ngo IF:1\nenter " +
           seed + "\ngo IT:1\nenter PLOT1\npress F10\nexpect @ = Add:\n";
  };
  return "open KO\n" + order("A", "RUSK") + order("B", "LINDEN") + "press F9\nopen BLEND\n" +
         seed_template("A", "ALF301 | 60 | CLV12 | 40\ngo LP") + seed_template("B", "BRM40 | 30") +
         "press F9\n";
}

// Templates A# and B#
std::string ways_to_clean() {
  const auto way = [](const char* name, const char* types, const char* seed) {
    return std::string("go PR\nenter ") + types + "\ngo FL\nenter 3,5\ngo TN\nenter " + name +
           "#\ngo IF:1\nenter " + seed + "\ngo IT:1\nenter PLOT1\npress F10\nexpect @ = Add:\n";
  };
  return "open PROCESS\n" + way("A", "1", "ALF301.A26 | 60") + way("B", "1,K", "BRM40.B7 | 30") +
         "press F9\n";
}

// How much clean seed was found in some lots. Cleaning proposes its share of what goes in.
const std::string samples = [] {
  std::string steps = "open LOT\n";
  for (const char* found :
       {"ALF301.A25\nclick Tests\ngo G88:1\nenter 17000", "ALF301.A26\nclick Tests\ngo G88:1\nenter 20,000",
        "ALF301.A27\nclick Tests\ngo G88:1\nenter 9100"})
    steps += std::string("enter ") + found + "\npress F10\nexpect @ = Filed. Add:\n";
  return steps + "press F9\n";
}();

// Contracts A# and B# of Rusk, for corn at other prices, and C# of Linden for another corn.
std::string sales_contracts() {
  const auto contract = [](const char* number, const char* customer, const char* variety, const char* price) {
    return std::string("enter ") + number + "\ngo CUSTOMER\nenter " + customer + "\ngo VARIETY\nenter " +
           variety + "\ngo QUANTITY\nenter 400\ngo UNIT\nenter U\ngo PRICE\nenter " + price +
           "\npress F10\nexpect CODE empty\n";
  };
  return "open SALES CONTRACT\n" + contract("A#", "RUSK", "CRN4210", "240.00") +
         contract("B#", "RUSK", "CRN4210", "250.00") +
         contract("C#", "LINDEN", "CRN5518", "260.00\ngo TERMS\nenter NET 60") + "press F9\n";
}

// Contracts A# and B#, of two growers, for two kinds of grain at other prices.
std::string two_grower_contracts() {
  const auto contract = [](const char* number, const char* grower, const char* prices) {
    return std::string("go BQ\nenter ") + number + "\ngo NM\nenter " + grower +
           "\ngo QO:1\nenter 50000 | WHT88 | 30000 | RYE7\n" + prices + "press F10\nexpect @ = Add:\n";
  };
  return "open GROWERCONTRACT\n" + contract("A#", "HOLM", "go UC:1\nenter 6.20\ngo UC:2\nenter 5.10\n") +
         contract("B#", "MERCER", "go UC:1\nenter 6.45\ngo UC:2\nenter 4.95\n") + "press F9\n";
}

const kind_of_document kinds[] = {
    {.name = "sale",
     .family = "",
     .screen = "NV",
     .number = "NV",
     .head = {{"NM", {"BAKER", "LAKESIDE", "OAKS", "MILLER", "GREEN", "VALLEY"}, cell::always},
              {"DT", dates, cell::always},
              {"ST", places},
              {"BQ", {"P#", "Q#"}},
              {"SM", {"DANA", "ELI"}},
              {"TR", {"NET 10", "NET 30", "NET 60"}},
              {"XR", {"5", "6.5"}},
              {"FX", {"CAD", "EUR"}},
              {"TC", {"2100", "2110"}},
              {"SV", {"Truck", "Parcel"}, cell::at_times, 0, "Details"},
              {"OB", {"Jim", "Ann"}, cell::at_times, 0, "Details"},
              {"GP", {".10", ".20"}, cell::at_times, 0, "Details"}},
     .line = {{"QO", quantities, cell::always},
              {"IN", goods, cell::always},
              {"DS", {"As agreed", "Blue"}},
              {"UP", prices},
              {"TX", {"N", "Y"}},
              {"AC", accounts}},
     .page = "Sale"},
    {.name = "sale_of_a_package",  // whose parts stand below it
     .family = "",
     .screen = "NV",
     .number = "NV",
     .head = {{"NM", {"BAKER", "LAKESIDE", "OAKS", "MILLER"}, cell::always},
              {"QO:1", {"1", "2", "4"}, cell::always},
              {"IN:1", {"BEDKIT", "HOSE", "STARTER"}, cell::always},
              {"UP:1", prices},
              {"AC:1", {"4010", "4060", "+J100", "4060+J100"}}},
     .line = {}},
    {.name = "sale_of_single_pieces",  // with serial numbers, beside goods in lots
     .family = "",
     .screen = "NV",
     .number = "NV",
     .head = {{"NM", {"MILLER"}, cell::always},
              {"QO:1", {"1"}, cell::always},
              {"IN:1", {"MOWER.R#", "MOWER.S#", "TILLER.T#", "HOSE", "CORN.L101"}, cell::always},
              {"UP:1", prices},
              {"DS:1", {"As agreed", "Blue"}},
              {"QO:2", {"1", "3", "5"}, cell::always},
              {"IN:2", {"CORN.L101", "CORN.L102", "GLOVES"}, cell::always},
              {"UP:2", prices}},
     .line = {},
     .prepared = three_single_pieces()},
    {.name = "sale_of_an_order",
     .family = "",
     .screen = "NV",
     .number = "NV",
     .head = {{"KO", {"A#", "B#", "C#"}, cell::always},
              {"SM", {"DANA", "ELI"}},
              {"TR", {"NET 10", "NET 60"}}},
     .line = {},
     .may_hear = "pass contains backordered\n",
     .prepared = three("KO", "MILLER")},
    {.name = "credit_memo",
     .family = "",
     .screen = "ARMEMO",
     .number = "NV",
     .head = {{"NM", {"BAKER", "LAKESIDE", "OAKS", "MILLER", "GREEN", "VALLEY"}, cell::always},
              {"DT", dates, cell::always},
              {"SM", {"DANA", "ELI"}}},
     .line = {{"QO", {"1", "3", "5"}, cell::always},
              {"IN", goods, cell::always},
              {"DS", {"As agreed", "Blue"}},
              {"UP", prices},
              {"TX", {"N", "Y"}},
              {"AC", {"4010", "4060"}}},
     .may_hear = "pass un-pay it first | Y\npass Credit is more | Y\npass have come back | Y\n",
     .page = "Sale"},
    {.name = "credit_memo_of_a_sale",
     .family = "",
     .screen = "ARMEMO",
     .number = "NV",
     .head = {{"NM", {"MILLER"}, cell::always},
              {"TO", {"A#", "B#", "C#"}, cell::always, 0, "Details"},
              {"SM", {"DANA", "ELI"}}},
     .line = {{"QO", {"1", "3"}, cell::always}, {"IN", {"HOSE", "RAKE", "GLOVES"}, cell::always}},
     .may_hear = "pass un-pay it first | Y\npass Credit is more | Y\npass have come back | Y\n",
     .page = "Sale",
     .prepared = three("NV", "MILLER", sold_on_other_accounts)},
    {.name = "florists_credit_memo",
     .family = "marketer",
     .screen = "ARMEMO",
     .number = "NV",
     .head = {{"NM", {"POSY", "PANTRY", "GROVE"}, cell::always}},
     .line = {{"IN", flowers, cell::always},
              {"QO", {"3", "12", "25"}, cell::always},
              {"UP", prices},
              {"AC", {"4020", "4040"}},
              {"#0", {"02", "03"}, cell::at_times, 0, "Nurseries"}},
     .may_hear = "pass un-pay it first | Y\npass Credit is more | Y\npass have come back | Y\n",
     .page = "Sale"},
    {.name = "till_sale",
     .family = "",
     .screen = "POS",
     .number = "NV",
     .head = {{"NM", {"BAKER", "LAKESIDE", "OAKS", "MILLER", "GREEN", "VALLEY"}, cell::always, 2}},
     .line = {{"QS", quantities, cell::always},
              {"IN", goods, cell::always},
              {"DS", {"As agreed", "Blue"}},
              {"TX", {"N", "Y"}}},
     .may_hear = "pass un-pay it first | Y\npass move it to | N\n"},
    {.name = "till_sale_in_the_office",
     .family = "",
     .screen = "POS",
     .number = "NV",
     .head = {{"NM", {"OAKS"}, cell::always},
              {"QS:1", quantities, cell::always},
              {"IN:1", goods, cell::always},
              {"DP:1", {"25"}},
              {"TX:1", {"N", "Y"}},
              {"QS:2", quantities, cell::always},
              {"IN:2", goods, cell::always},
              {"DP:2", {"10"}}},
     .line = {},
     .may_hear = "pass move it to | N\n",
     .can_be_voided = false,
     .office = "NV"},
    {.name = "florists_till_sale",
     .family = "marketer",
     .screen = "POS",
     .number = "NV",
     .head = {{"NM", {"POSY", "PANTRY", "GROVE"}, cell::always, 2}},
     .line = {{"QS", {"3", "12", "25"}, cell::always},
              {"IN", flowers, cell::always},
              {"DS", {"As agreed", "Blue"}}},
     .may_hear = "pass un-pay it first | Y\npass move it to | N\npass credit limit | Y\n"},
    {.name = "seed_till_sale",
     .family = "seed",
     .screen = "POS",
     .number = "NV",
     .head = {{"NA", {"RUSK"}, cell::always},
              {"QS:1", {"5", "12", "20"}, cell::always},
              {"IN:1", seed, cell::always},
              {"DE:1", {"As agreed", "Blue"}},
              {"UP:1", prices},
              {"DS:1", {"10"}},
              {"TA:1", {"N", "Y"}},
              {"QS:2", {"5", "12", "20"}, cell::always},
              {"IN:2", seed, cell::always}},
     .line = {},
     .may_hear = credit_messages.c_str(),
     .office = "NV"},
    {.name = "purchase",
     .family = "",
     .screen = "VB",
     .number = "VB",
     .head = {{"FX", {"CAD", "EUR"}},
              {"NM", {"IRONWOOD", "HOLLIS", "BADGER", "BARNYARD"}, cell::always},
              {"ST", places},
              {"VI", {"A#", "B#"}, cell::always},
              {"DT", dates, cell::always},
              {"TR", {"NET 10", "NET 30", "CASH"}},
              {"FA", {"12.00", "7.77"}},
              {"PC", {".10", ".20"}, cell::at_times, 0, "Details"}},
     .line = {{"QO", {"1", "3", "5", "12", "0.5", "-2"}, cell::always},
              {"IN", goods, cell::always},
              {"DS", {"As agreed", "Blue"}},
              {"UP", prices},
              {"AD", {"1.00", "3.33"}},
              {"AC", {"1200", "1230", "1240"}}},
     .may_hear = "pass CASH purchase | Y\npass un-pay it first | Y\n",
     .page = "Goods"},
    {.name = "purchase_for_a_job",
     .family = "",
     .screen = "VB",
     .number = "VB",
     .head = {{"NM", {"IRONWOOD", "HOLLIS"}, cell::always},
              {"VI", {"A#", "B#"}, cell::always},
              {"FA", {"12.00", "7.77"}}},
     .line = {{"QO", {"1", "3", "5"}, cell::always},
              {"DS", {"Planks", "Rent"}, cell::always},
              {"UP", prices, cell::always},
              {"AD", {"1.00", "3.33"}},
              {"AC", {"+J100", "+J100-1"}, cell::always},
              {"JAM", {"25.00", "10.00+"}, cell::at_times, 0, "Jobs"},
              {"PSA", {"4060", "4070"}, cell::at_times, 0, "Jobs"}},
     .page = "Goods"},
    {.name = "purchase_of_an_order",
     .family = "",
     .screen = "VB",
     .number = "VB",
     .head = {{"BQ", {"A#", "B#", "C#"}, cell::always},
              {"VI", {"D#", "E#"}, cell::always},
              {"TR", {"NET 10", "NET 60"}},
              {"FA", {"5.00", "3.33"}}},
     .line = {},
     .page = "Goods",
     .prepared = three("BQ", "IRONWOOD")},
    {.name = "purchase_order",
     .family = "",
     .screen = "BQ",
     .number = "BQ",
     .head = {{"NM", {"IRONWOOD", "HOLLIS", "BADGER", "BARNYARD"}, cell::always},
              {"DT", dates, cell::always},
              {"TR", {"NET 10", "NET 30", "NET 60"}},
              {"SV", {"Truck", "Parcel"}}},
     .line = {{"QO", quantities, cell::always},
              {"IN", goods, cell::always},
              {"DS", {"As agreed", "Blue"}},
              {"UC", prices},
              {"AC", {"1200", "1230", "1240"}}},
     .can_be_voided = false},
    {.name = "order",
     .family = "",
     .screen = "KO",
     .number = "KO",
     .head = {{"NM", {"BAKER", "LAKESIDE", "OAKS", "MILLER", "GREEN", "VALLEY"}, cell::always},
              {"DT", dates, cell::always},
              {"ST", places},
              {"SM", {"DANA", "ELI"}},
              {"TR", {"NET 10", "NET 30", "NET 60"}},
              {"SV", {"Truck", "Parcel"}, cell::at_times, 0, "Details"}},
     .line = {{"QO", quantities, cell::always},
              {"IN", goods, cell::always},
              {"DS", {"As agreed", "Blue"}},
              {"UP", prices},
              {"TX", {"N", "Y"}},
              {"AC", accounts}},
     .page = "Order",
     .can_be_voided = false},
    {.name = "quotation",
     .family = "",
     .screen = "QUOTE",
     .number = "QN",
     .head = {{"NM", {"BAKER", "LAKESIDE", "OAKS", "MILLER", "GREEN", "VALLEY"}, cell::always},
              {"DT", dates, cell::always}},
     .line = {{"QO", quantities, cell::always},
              {"IN", goods, cell::always},
              {"DS", {"As agreed", "Blue"}},
              {"PC", {"B", "C"}},
              {"TX", {"N", "Y"}}},
     .can_be_voided = false},
    {.name = "paid_invoice",
     .family = "",
     .screen = "CR",
     .number = "NO",
     .head = {{"NM", {"MILLER"}, cell::always},
              {"DT", dates, cell::always},
              {"ME", {"By mail", "At the counter"}},
              {"NV:1", {"A#", "B#", "C#"}, cell::always},
              {"AM:1", {"20.00", "5.55"}},
              {"CK:1", {"771", "772"}}},
     .line = {},
     .prepared = three("NV", "MILLER")},
    {.name = "paid_bill",
     .family = "",
     .screen = "CD",
     .number = "NO",
     .head = {{"NM", {"IRONWOOD"}, cell::always},
              {"DT", dates, cell::always},
              {"ME", {"By mail", "At the counter"}},
              {"NV:1", {"A#", "B#", "C#"}, cell::always},
              {"DI:1", {"2", "3.5"}}},
     .line = {},
     .prepared = three("VB", "IRONWOOD")},
    {.name = "goods_on_a_job",
     .family = "",
     .screen = "INVJOB",
     .number = "NO",
     .head = {{"CM", {"For the barn", "For its roof"}}, {"DT", dates, cell::always}},
     .line = {{"QO", {"1", "3", "5", "12"}, cell::always},
              {"IN", {"HOSE", "HOSE", "GLOVES", "YARDKIT", "STARTER"}, cell::always},
              {"AC", {"1230+J100", "1230+J100-1"}, cell::always},
              {"DS", {"As agreed", "Blue"}},
              {"UP", prices},
              {"JAM", {"55.00", "80.00", "20.00", "10.00+"}, cell::at_times, 0, "Billing"},
              {"JCS", {"5040", "5060"}, cell::at_times, 0, "Billing"},
              {"JSA", {"4060", "4070"}, cell::at_times, 0, "Billing"}},
     .page = "Entry",
     .most_lines = 4},
    {.name = "change_of_stock",
     .family = "",
     .screen = "IC",
     .number = "NO",
     .head = {{"DT", dates, cell::always},
              {"QO:1", {"1", "3", "5", "12"}, cell::always},
              {"IN:1", {"HOSE", "RAKE", "GLOVES", "SHOVEL"}, cell::always},
              {"QU:2", {"1", "3", "5", "12"}, cell::always},
              {"IN:2", {"HOSE", "RAKE", "GLOVES", "SHOVEL"}, cell::always},
              {"UP:2", prices},
              {"DS:2", {"As agreed", "Blue"}},
              {"QO:3", {"1", "3", "5", "12"}, cell::always},
              {"IN:3", {"HOSE", "RAKE", "GLOVES", "YARDKIT"}, cell::always},
              {"AC:4", {"5300", "6320"}, cell::always}},
     .line = {},
     .page = "Entry"},
    {.name = "entry",
     .family = "",
     .screen = "JN",
     .number = "NO",
     .head = {{"DT", dates, cell::always},
              {"RE", {"0701" + this_year, "0715" + this_year}},
              {"NM", {"BAKER", "IRONWOOD"}},
              {"AC:1", {"6320", "6310", "6300.20"}, cell::always},
              {"DR:1", prices, cell::always},
              {"DS:1", {"Power", "Water"}},
              {"AC:2", {"6110", "6120"}, cell::always},
              {"DR:2", prices, cell::always},
              {"AC:3", {"1020", "1030"}, cell::always}},
     .line = {},
     .page = "Entry"},
    {.name = "job",
     .family = "",
     .screen = "JOB",
     .number = "NU",
     .head = {{"TI", {"Fence", "Shed"}, cell::always},
              {"OW", {"BAKER", "LAKESIDE", "MILLER", "GREEN", "VALLEY"}, cell::always}},
     .line = {{"QO", quantities, cell::always, 0, "Estimate"},
              {"IN", goods, cell::always, 0, "Estimate"},
              {"DS", {"As agreed", "Blue"}, cell::at_times, 0, "Estimate"},
              {"UP", prices, cell::at_times, 0, "Estimate"}},
     .page = "Job",
     .can_be_voided = false},
    {.name = "terms_of_a_job",
     .family = "",
     .screen = "JOB",
     .number = "NU",
     .head = {{"TI", {"Fence", "Shed"}, cell::always},
              {"OW", {"BAKER", "LAKESIDE", "MILLER"}, cell::always},
              {"PA", {"1200.00", "80.00"}},
              {"CA", {"50.00", "-20.00"}},
              {"SD", dates},
              {"GL", {"1250", "1255"}},
              {"GP", {".10", ".20"}},
              {"LO", {"OAKS", "GREEN"}},
              {"MJ", {"J100", "J100-1"}}},
     .line = {},
     .may_hear = "pass Its customer is that of the master job\n",
     .can_be_voided = false},
    {.name = "paycheck",
     .family = "",
     .screen = "PY",
     .number = "NO",
     .head = {{"NM", {"MARCO", "LUCY", "TESS", "OMAR"}, cell::always},
              {"NA", {"1020", "1030"}},
              {"UN:1", {"80", "64", "12.5"}},
              {"RT:1", {"19.00", "20.00"}},
              {"GA:1", {"6040", "6030"}},
              {"DT", {"0619" + this_year, "0626" + this_year}},
              {"ED", dates},
              {"DP", {"STORE", "YARD"}, cell::at_times, 0, "Details"},
              {"MO", {"By hand", "Thanks"}, cell::at_times, 0, "Details"}},
     .may_hear = "pass already paid\npass has been used\npass Recompute | Y\n",
     .page = "Pay"},
    {.name = "paycheck_with_deductions",
     .family = "",
     .screen = "PY",
     .number = "NO",
     .head = {{"NM", {"PETRA", "OMAR", "LUCY"}, cell::always},
              {"UN:1", {"80", "64", "12.5"}},
              {"UN:3", {"8", "4"}, cell::always},
              {"RT:3", {"15.00", "18.00"}, cell::always},
              {"CD:3", {"1", "4", "5", "7", "9", "1D"}},
              {"CM:3", {"REPAIR", "SALES"}},
              {"DT", {"0619" + this_year, "0626" + this_year}},
              {"PE", {"W", "M", "S"}, cell::at_times, 0, "Details"},
              {"BT:1", {"25.00", "40.00"}, cell::always, 0, "Taxes"},
              {"PC:1", {"0", "A", "B", "1"}, cell::at_times, 0, "Taxes"},
              {"BA:1", {"2240", "2230"}, cell::always, 0, "Taxes"},
              {"OD:1", {"5.00", "7.00"}, cell::always, 0, "Taxes"},
              {"OA:1", {"2240", "1310"}, cell::always, 0, "Taxes"},
              {"EA:1", {"11.00", "12.00"}, cell::always, 0, "Employer"},
              {"ES:1", {"Boots", "Lunch"}, cell::at_times, 0, "Employer"},
              {"EG:1", {"6030", "6040"}, cell::always, 0, "Employer"},
              {"EC:1", {"2240", "2230"}, cell::always, 0, "Employer"}},
     .line = {},
     .may_hear = "pass already paid\npass has been used\npass Recompute | Y\npass If your locality\n",
     .page = "Pay"},
    {.name = "paycheck_with_wage_codes",
     .family = "",
     .screen = "PY",
     .number = "NO",
     .head = {{"NM", {"PETRA", "LUCY", "OMAR"}, cell::always},
              {"UN:2", {"8", "4"}},
              {"UN:3", {"8", "4"}, cell::always},
              {"WC:3", {"LOADER", "SPRAY"}, cell::always},
              {"RT:3", {"31.10", "25.10"}},
              {"UD:3", {"Night", "Yard"}}},
     .line = {},
     .may_hear = "pass already paid\npass has been used\npass Recompute | Y\n",
     .page = "Pay"},
    {.name = "time_ticket",  // of an employee whose code is its number: who names him goes on with it
     .family = "",
     .screen = "TIMETICKET",
     .number = "NM",
     .head = {{"SD", {"0601" + this_year}, cell::always}, {"ED", {"0630" + this_year}, cell::always}},
     .line = {{"DT", dates, cell::always},
              {"GL", {"6010+J100", "6040+J100", "6010+J100-1"}, cell::always},
              {"UN", {"1", "2.5", "2"}, cell::always},
              {"CD", {"4", "5", "6"}},
              {"CW", {"LOADER", "SPRAY"}},
              {"DS", {"Night", "Roof"}},
              {"CA", {"REPAIR"}, cell::always, 0, "Jobs"},
              {"JCS", {"95.00", "111.00"}, cell::at_times, 0, "Jobs"},
              {"JAM", {"222.00", "45.00"}, cell::at_times, 0, "Jobs"}},
     .page = "Hours",
     .can_be_voided = false,
     .prepared = "open EMP\nenter #\nenter Somebody\nclick Pay\ngo RATE\nenter 20.00\npress F10\n"
                 "expect CODE empty\npress F9\n",
     .shown_for = "Change:"},
    {.name = "receipt",
     .family = "",
     .screen = "CR",
     .number = "NO",
     .head = {{"NM",
               {"BAKER", "LAKESIDE", "OAKS", "MILLER", "GREEN", "VALLEY", "DUNN", "KRAMER"},
               cell::always},
              {"BK", {"1020", "1030"}},
              {"ME", {"By mail", "Cash"}}},
     .line = {{"DS", {"On account", "For hay"}, cell::always},
              {"AM", {"11.37", "2.05", "40.00", "2000.00"}, cell::always},
              {"AC", {"2300", "4060"}}}},
    {.name = "check",
     .family = "",
     .screen = "CD",
     .number = "NO",
     .head = {{"NM", {"IRONWOOD", "HOLLIS", "BADGER", "BARNYARD", "TRICOUNTY", "OLDMILL"}, cell::always},
              {"BK", {"1020", "1030"}},
              {"ME", {"By mail", "Cash"}}},
     .line = {{"DS", {"Stamps", "Freight"}, cell::always},
              {"AM", {"11.37", "2.05", "40.00", "900.00"}, cell::always},
              {"AC", {"2010", "5040"}}},
     .may_hear = "pass a part of that | N\n"},
    {.name = "seed_sale",
     .family = "seed",
     .screen = "NV",
     .number = "NV",
     .head = {{"NA", {"RUSK", "PINE", "LINDEN", "OTTO"}, cell::always},
              {"DT", dates, cell::always},
              {"SA", {"NORA", "WALT"}},
              {"ST", {"HOLM", "OTTO"}},
              {"XR", {"5", "6.5"}},
              {"SV", {"Truck", "Rail"}, cell::at_times, 0, "Details"},
              {"OB", {"Jim", "Ann"}, cell::at_times, 0, "Details"},
              {"TE", {"NET 10", "NET 45"}}},
     .line = {{"QO", {"50", "100", "7", "250"}, cell::always},
              {"IN", seed, cell::always},
              {"DE", {"As agreed", "Blue"}},
              {"UP", prices},
              {"TA", {"Y", "N"}},
              {"LG", {"4010", "4030"}},
              {"LOC", {"WH1", "WH2"}, cell::at_times, 0, "Shipping"},
              {"EU", {"RUSK-E", "OTTO"}, cell::at_times, 0, "Shipping"},
              {"DS", {"5", "7.5"}, cell::at_times, 0, "Fees"},
              {"TFP", {"3.00", "1.25"}, cell::at_times, 0, "Fees"},
              {"TR", {"FS", "FSI"}, cell::at_times, 0, "Seed"},
              {"HC", {"5010", "5030"}, cell::at_times, 0, "Costs"}},
     .may_hear = seed_messages,
     .page = "Sale"},
    {.name = "seed_order",
     .family = "seed",
     .screen = "KO",
     .number = "ON",
     .head = {{"NA", {"RUSK", "PINE", "LINDEN", "OTTO"}, cell::always},
              {"OD", dates, cell::always},
              {"SA", {"NORA", "WALT"}},
              {"ST", {"HOLM", "OTTO"}},
              {"STX", {"5", "6.5"}, cell::at_times, 0, "Details"},
              {"SV", {"Truck", "Rail"}, cell::at_times, 0, "Details"},
              {"OB", {"Jim", "Ann"}, cell::at_times, 0, "Details"},
              {"TE", {"NET 10", "NET 45"}}},
     .line = {{"OQ", {"5", "12", "20"}, cell::always},  // from 50 on a price that stands would stay
              {"IN", seed, cell::always},
              {"DE", {"As agreed", "Blue"}},
              {"UP", prices},
              {"TX", {"Y", "N"}},
              {"LOC", {"WH1", "WH2"}, cell::at_times, 0, "Shipping"},
              {"DS", {"APRIL", "MAY"}, cell::at_times, 0, "Shipping"},
              // Whoever visits the column gets that of the line above.
              {"EU", {"RUSK-E", "OTTO"}, cell::always, 0, "Shipping"},
              {"DI", {"5", "7.5"}, cell::at_times, 0, "Fees"},
              {"TR", {"FS", "FSI"}, cell::at_times, 0, "Fees"},
              {"PRO", {"1", "2"}, cell::at_times, 0, "Labels"}},
     .may_hear = seed_messages,
     .page = "Order"},
    {.name = "seed_credit_memo",
     .family = "seed",
     .screen = "ARMEMO",
     .number = "NV",
     .head = {{"NA", {"LINDEN"}, cell::always},
              {"TO", {"A#", "B#", "C#"}, cell::always, 0, "Details"},
              {"SA", {"NORA", "WALT"}},
              {"QO:1", {"-5", "-12"}, cell::always},
              {"IN:1", {"ALF301.A27", "CLV12.C3"}, cell::always},
              {"UP:1", prices},
              {"TA:1", {"Y", "N"}}},
     .line = {},
     .may_hear = credit_messages.c_str(),
     .page = "Sale",
     .prepared = credit_messages + three_of_seed("NV", "NV", "go NA\nenter LINDEN\ngo QO:1", sold_seed)},
    {.name = "sale_of_a_seed_order",
     .family = "seed",
     .screen = "NV",
     .number = "NV",
     .head = {{"NA", {"LINDEN"}, cell::always},
              {"KO:1", {"A#", "B#", "C#"}, cell::always, 0, "Shipping"},
              {"SA", {"NORA", "WALT"}},
              {"TE", {"NET 10", "NET 45"}}},
     .line = {},
     .may_hear = seed_messages,
     .page = "Sale",
     .prepared = three_of_seed("KO", "ON", "go NA\nenter LINDEN\ngo OQ:1", sold_seed)},
    {.name = "seed_shipped_from_an_order",  // whose lots are chosen now
     .family = "seed",
     .screen = "NV",
     .number = "NV",
     .head = {{"NA", {"LINDEN"}, cell::always},
              {"KO:1", {"A#", "B#", "C#"}, cell::always, 0, "Shipping"},
              {"IN:1", {"ALF301.A27", "ALF301.A26"}, cell::always},
              {"QS:1", {"10", "15"}},
              {"UP:1", prices},
              {"EU:1", {"RUSK", "OTTO"}, cell::at_times, 0, "Shipping"},
              {"SA", {"NORA", "WALT"}}},
     .line = {},
     .may_hear = seed_messages,
     .page = "Sale",
     .prepared = three_of_seed("KO", "ON", "go NA\nenter LINDEN\ngo OQ:1", seed_to_ship)},
    {.name = "seed_order_from_a_contract",
     .family = "seed",
     .screen = "KO",
     .number = "ON",
     .head = {{"NA", {"LINDEN"}, cell::always},
              {"CS:1", {"A#", "B#", "C#"}, cell::always, 1, "Shipping"},
              {"OQ:1", {"10", "15"}, cell::always},
              {"UP:1", prices},
              {"EU:1", {"RUSK", "OTTO"}, cell::at_times, 0, "Shipping"},
              {"SA", {"NORA", "WALT"}}},
     .line = {},
     .may_hear = seed_messages,
     .page = "Order",
     .prepared = three_of_seed("KO", "ON", "go NA\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1", seed_to_ship)},
    {.name = "seed_order_under_a_sales_contract",
     .family = "seed",
     .screen = "KO",
     .number = "ON",
     .head = {{"CC:1", {"A#", "B#", "C#"}, cell::always, 2, "Shipping"},
              {"OQ:1", {"10", "15"}, cell::always},
              {"UP:1", prices},
              {"DE:1", {"As agreed", "Blue"}},
              {"TE", {"NET 10", "NET 45"}},
              {"SA", {"NORA", "WALT"}}},
     .line = {},
     .may_hear = seed_messages,
     .page = "Order",
     .prepared = sales_contracts()},
    {.name = "pure_live_seed_sale",
     .family = "seed",
     .screen = "NV",
     .number = "NV",
     .head = {{"NA", {"LINDEN"}, cell::always}, {"FX", {"CAD"}}},
     .line = {{"IN", {"BIGBLUE.N1", "INDIAN.G1", "BRM40.B7", "BIGBLUE.N2"}, cell::always},
              {"PL", {ticked}, cell::at_times, 0, "Seed"},
              {"QO", {"50", "100", "7", "250"}, cell::always},
              {"UP", prices},
              {"DS", {"5", "7.5"}, cell::at_times, 0, "Fees"},
              {"UC", {"1.10", "2.05"}, cell::at_times, 0, "Costs"}},
     .may_hear = pure_live_messages.c_str(),
     .page = "Sale"},
    {.name = "sale_of_a_seed_mix",
     .family = "seed",
     .screen = "NV",
     .number = "NV",
     .head = {{"NA", {"RUSK", "LINDEN", "OTTO"}, cell::always},
              {"IN:1", {"PASTMIX"}, cell::always},
              {"QO:2", {"50", "100", "7"}, cell::always},
              {"IN:2", {"ALF301.A27", "CLV12.C3"}, cell::always},
              {"QO:3", {"20", "30", "11"}, cell::always},
              {"IN:3", {"BRM40.B7", "BIGBLUE.N1", "INDIAN.G1"}, cell::always},
              {"UP:1", prices},
              {"DE:1", {"As agreed", "Blue"}}},
     .line = {},
     .may_hear = seed_messages,
     .page = "Sale"},
    {.name = "seed_purchase",
     .family = "seed",
     .screen = "VB",
     .number = "VB",
     .head = {{"NM", {"BASIN", "HOLM", "MERCER"}, cell::always},
              {"VI", {"A#", "B#"}, cell::always},
              {"DT", dates, cell::always},
              {"RD", dates},
              {"TR", {"NET 10", "NET 30", "NET 45"}},
              {"FX", {"CAD"}},
              {"BD", dates, cell::at_times, 0, "Details"},
              {"FA", {"12.00", "7.77"}}},
     .line = {{"IN", seed, cell::always},
              {"PL", {ticked}, cell::at_times, 0, "Receiving"},
              {"QO", {"50", "100", "7", "250", "-20"}, cell::always},
              {"DS", {"As agreed", "Blue"}},
              {"AC", {"1200", "1220"}, cell::at_times, 0, "Costs"},
              {"UP", prices},
              {"RA", {"5", "2.5"}, cell::at_times, 0, "Costs"},
              {"LOC", {"WH1", "WH2"}, cell::at_times, 0, "Receiving"},
              {"QU", {"Certified", "Foundation"}, cell::at_times, 0, "Receiving"},
              {"LC", {"7", "F"}, cell::at_times, 0, "Costs"}},
     // In a new year the stock was counted after these bills.
     .may_hear = "pass used at its former cost\npass INVENTORY\n",
     .page = "Invoice"},
    {.name = "purchase_of_a_seed_order",
     .family = "seed",
     .screen = "VB",
     .number = "VB",
     .head = {{"NM", {"BASIN"}, cell::always},
              {"VI", {"A#"}, cell::always},
              {"BQ:1", {"A#", "B#", "C#"}, cell::always, 0, "Receiving"},
              {"IN:1", {"ALF301.A26", "ALF301.A27"}, cell::always, 0, "Receiving"},
              {"QR:1", {"30", "45"}, cell::at_times, 0, "Receiving"},
              {"UP:1", prices},
              {"TR", {"NET 10", "NET 30", "NET 45"}},
              {"FA", {"12.00", "7.77"}},
              {"SV", {"Truck", "Rail"}, cell::at_times, 0, "Details"}},
     .line = {},
     .may_hear = "pass used at its former cost\npass The lines stay\n",
     .page = "Invoice",
     .prepared = three_seed_purchases()},
    {.name = "sale_in_boxes",
     .family = "nursery",
     .screen = "NV",
     .number = "NV",
     .head = {{"NM", {"DESMOTEK"}, cell::always},
              {"IN:1", {"BOX-Q", "BOX-H", "BOX-F"}, cell::always},
              {"QO:1", {"2", "3"}},
              {"UP:1", {"3.50", "4.50"}},
              {"IN:2", flowers, cell::always},
              {"QO:2", {"3", "12", "25"}, cell::always},
              {"UP:2", prices},
              {"AC:2", {"4020", "4040"}},
              {"IN:3", {"BOX-Q", "BOX-H", "BOX-F"}, cell::always},
              {"IN:4", flowers, cell::always},
              {"QO:4", {"3", "12", "25"}, cell::always},
              {"DS:4", {"As agreed", "Blue"}}},
     .line = {},
     .may_hear = "pass credit limit | Y\n",
     .page = "Sale"},
    {.name = "sale_of_a_floral_order",
     .family = "nursery",
     .screen = "NV",
     .number = "NV",
     .head = {{"KO", {"A#", "B#", "C#"}, cell::always},
              {"SM", {"ROSA", "ANA"}},
              {"TR", {"NET 10", "NET 60"}}},
     .line = {},
     .may_hear = "pass credit limit | Y\n",
     .page = "Sale",
     .prepared = three("KO", "DESMOTEK", flower_orders)},
    {.name = "marketers_sale",
     .family = "marketer",
     .screen = "NV",
     .number = "NV",
     .head = {{"NM", {"POSY", "PANTRY", "GROVE"}, cell::always}, {"SM", {"MARA", "JOEL"}}},
     .line = {{"IN", flowers, cell::always},
              {"QO", {"3", "12", "25"}, cell::always},
              {"DS", {"As agreed", "Blue"}},
              {"UP", prices},
              {"AC", {"4020", "4040"}},
              {"#0", {"02", "03"}, cell::at_times, 0, "Nurseries"},
              {"#4", {"1.50", "2.25"}, cell::at_times, 0, "Nurseries"},
              {"SF", {"02", "03"}, cell::at_times, 0, "Nurseries"},
              {"S2", {"FASTLANE", "COOLHAUL"}, cell::at_times, 0, "Nurseries"},
              {"HC", {"5010", "5030"}, cell::at_times, 0, "Costs"}},
     .may_hear = "pass credit limit | Y\n",
     .page = "Sale"},
    {.name = "floral_order",
     .family = "marketer",
     .screen = "KO",
     .number = "KO",
     .head = {{"NM", {"POSY", "PANTRY", "GROVE"}, cell::always}, {"SM", {"MARA", "JOEL"}}},
     .line = {{"QO", {"3", "12", "25"}, cell::always},
              {"IN", flowers, cell::always},
              {"DS", {"As agreed", "Blue"}},
              {"UP", prices},
              {"NU", {"02", "03"}, cell::at_times, 0, "Nurseries"},
              {"SF", {"02", "03"}, cell::at_times, 0, "Nurseries"},
              {"TK", {"FASTLANE", "COOLHAUL"}, cell::at_times, 0, "Nurseries"},
              {"#5", {"3.00", "4.10"}, cell::at_times, 0, "Nurseries"},
              {"#4", {"1.50", "2.25"}, cell::at_times, 0, "Shipping"},
              {"#6", {"0.50", "0.75"}, cell::at_times, 0, "Shipping"}},
     .may_hear = "pass credit limit | Y\npass sends no orders\n",
     .page = "Order",
     .can_be_voided = false},
    {.name = "floral_purchase_order",
     .family = "marketer",
     .screen = "BQ",
     .number = "BQ",
     .head = {{"NM", {"01", "02", "PACKCO"}, cell::always}, {"SV", {"FASTLANE", "COOLHAUL"}, cell::always}},
     .line = {{"#2", {"3", "5"}, cell::always},
              {"#3", {"10", "12"}, cell::always},
              {"IN", flowers, cell::always},
              {"DS", {"As agreed", "Blue"}},
              {"UC", prices},
              {"#6", {"40X16X12", "BUCKET"}}},
     .page = "Order",
     .can_be_voided = false},
    {.name = "floral_purchase",
     .family = "marketer",
     .screen = "VB",
     .number = "VB",
     .head = {{"NM", {"01", "02", "PACKCO"}, cell::always}, {"VI", {"A#", "B#"}, cell::always}},
     .line = {{"#2", {"3", "5"}, cell::always},
              {"#3", {"10", "12"}, cell::always},
              {"IN", flowers, cell::always},
              {"DS", {"As agreed", "Blue"}},
              {"UP", prices},
              {"AD", {"5.00", "7.50"}},
              {"AC", {"1210", "1220"}}},
     .page = "Goods"},
    {.name = "purchase_of_a_floral_order",
     .family = "marketer",
     .screen = "VB",
     .number = "VB",
     .head = {{"BQ", {"A#", "B#", "C#"}, cell::always},
              {"VI", {"D#", "E#"}, cell::always},
              {"#5", {"12.00", "7.77"}},
              {"FA", {"5.00", "3.33"}}},
     .line = {},
     .page = "Goods",
     .prepared = three("BQ", "01", flower_orders)},
    {.name = "recommendation",
     .family = "",
     .screen = "AGRONOTE",
     .number = "IN",
     .head = {{"CR", {"M-CORN"}, cell::always},
              {"DI", {"25", "30"}, cell::always},
              {"AM", {"C", "A", "H"}},
              {"NA", {"13", "25.5"}},
              {"AA", {"2", "-1.5"}},
              {"CV", {"75", "60"}},
              {"CS", {"BAKER", "HOME", "IRONWOOD"}, cell::at_times, 0, "People"},
              {"AP", {"BAKER", "SPRAYER", "FLYER"}, cell::at_times, 0, "People"},
              {"FS", {"OAKS", "ADVISER"}, cell::at_times, 0, "People"},
              {"PC", {"BAKER", "ADVISER"}, cell::at_times, 0, "People"},
              {"AD", dates},
              {"AN", {"MIND THE HEDGE"}, cell::at_times, 0, "Notes"},  // typed anew, it lacks the NIGHT
              {"CD", dates, cell::at_times, 0, "Notes"},
              {"CN", {"Wind", "Rain"}, cell::at_times, 0, "Notes"},
              {"DN:2", dates, cell::at_times, 0, "People"},
              {"PN:1", {"Ruth", "Tom"}, cell::at_times, 0, "People"},
              {"BL", {"Y", "N"}}},
     .line = {{"LA", {"A-CORN", "B-CORN", "D-ANY"}, cell::always},
              {"PE", {"WEEVIL", "APHID"}},
              {"TQ", {"7.1", "12", "80"}, cell::always},
              {"UC", {"20.00", "3.25"}}},
     .may_hear = "pass nformation\npass exceed | Y\npass Apply anyway | Y\n",
     .page = "Labels",
     .can_be_voided = false},
    {.name = "recommendation_for_another_field",
     .family = "",
     .screen = "AGRONOTE",
     .number = "IN",
     .head = {{"CR", {"M-CORN", "V-ALFALFA"}, cell::always},
              {"DI", {"25", "30"}, cell::always},
              {"AM", {"G", "A", "H"}, cell::always}},
     .line = {{"LA", {"D-ANY"}, cell::always},
              {"RA", {"0.5", "1.25", "9"}, cell::always},
              {"UC", {"20.00", "3.25"}}},
     .may_hear = "pass nformation\npass exceed | Y\npass Apply anyway | Y\n",
     .page = "Labels",
     .can_be_voided = false},
    {.name = "seed_purchase_order",
     .family = "seed",
     .screen = "BQ",
     .number = "BQ",
     .head = {{"NM", {"BASIN", "HOLM", "MERCER"}, cell::always},
              {"DT", dates, cell::always},
              {"TR", {"NET 10", "NET 30", "NET 45"}}},
     .line = {{"IN", seed, cell::always},
              {"PL", {ticked}, cell::at_times, 0, "Receiving"},
              {"QO", {"50", "100", "7", "250"}, cell::always},
              {"DS", {"As agreed", "Blue"}},
              {"AC", {"1200", "1220"}, cell::at_times, 0, "Receiving"},
              {"UC", prices},
              {"LOC", {"WH1", "WH2"}, cell::at_times, 0, "Receiving"}},
     .page = "Order"},
    {.name = "blend",
     .family = "seed",
     .screen = "BLEND",
     .number = "PN",
     .head = {{"IF:1", {"ALF301.A27", "BRM40.B7", "CLV12.C3"}, cell::always},
              {"FS:1", {ticked}},
              {"QF:1", {"300", "500", "70"}, cell::always},
              {"IF:2", {"BIGBLUE.N2", "INDIAN.G1"}, cell::always},
              {"FS:2", {ticked}},
              {"QF:2", {"100", "200"}, cell::always},
              {"UF:1", {"2.25", "3.10"}},
              {"RF:2", {"90", "92.5"}, cell::at_times, 0, "Analysis"},
              {"IT:1", {"PLOT1.X#"}, cell::always},
              {"UT:1", {"4.00", "5.00"}},
              {"GT:1", {"80", "85.5"}, cell::at_times, 0, "Analysis"}},
     .line = {},
     .may_hear = "pass are taken | Y\npass add it now | Y\npass was taken at another cost\npass Split this "
                 "line | N\npass prohibited\n",
     .page = "Blend"},
    {.name = "blend_of_a_template",
     .family = "seed",
     .screen = "BLEND",
     .number = "PN",
     .head = {{"FL", {"3"}, cell::always},
              {"BN", {"A#", "B#"}, cell::always, 1},
              {"KO", {"A#", "B#"}, cell::always},
              {"NA", {"RUSK", "LINDEN", "SANDHILL"}},
              {"ST", {"KS", "NE"}, cell::at_times, 0, "Work"},
              {"IT:1", {"PLOT1.X#"}},
              {"QT:1", {"50", "200"}}},
     .line = {},
     .may_hear = "pass are taken | Y\npass add it now | Y\npass prohibited\npass Prebuy\n"
                 "pass Calculate a discount | N\n",
     .page = "Blend",
     .can_be_voided = false,
     .prepared = what_to_blend()},
    {.name = "moved_seed",
     .family = "seed",
     .screen = "PROCESS",
     .number = "PN",
     .head = {{"PR", {"7", "8", "4"}, cell::always},
              {"IF:1", {"ALF301.A26", "ALF301.A27", "BRM40.B7"}, cell::always},
              {"QF:1", {"300", "500", "70"}, cell::always},
              {"IF:2", {"CLV12.C3", "INDIAN.G1"}, cell::always},
              {"QF:2", {"200", "150"}, cell::always},
              {"IT:1", {"ALF301.A28", "CLV12.C1"}},
              {"U2:1", {"U", "L"}},
              {"TLO:2", {"DOCK", "YARD"}}},
     .line = {},
     .may_hear =
         "pass are taken | Y\npass add it now | Y\npass was taken at another cost\npass Adjust cost | Y\n",
     .page = "Seed"},
    {.name = "processing",
     .family = "seed",
     .screen = "PROCESS",
     .number = "PN",
     .head = {{"PR", {"1", "8", "D"}, cell::always},
              {"NA", {"RUSK", "LINDEN"}},
              {"IF:1", {"ALF301.A25", "ALF301.A26", "BRM40.B7"}, cell::always},
              {"QF:1", {"300", "500", "70"}, cell::always},
              {"IF:2", {"ALF301.A27", "CLV12.C3"}, cell::always},
              {"QF:2", {"20", "35"}, cell::always},
              {"IT:1", {"PLOT1.X#"}},
              {"QT:1", {"60", "50"}, cell::always},
              {"AT:1", {"4.00", "5.55"}}},
     .line = {},
     .may_hear = "pass are taken | Y\npass add it now | Y\npass was taken at another cost\npass Split this "
                 "line | N\npass prohibited\n",
     .page = "Seed"},
    {.name = "seed_cleaned_by_a_template",
     .family = "seed",
     .screen = "PROCESS",
     .number = "PN",
     .head = {{"TN", {"A#", "B#"}, cell::always, 1},
              {"NA", {"RUSK", "LINDEN", "SANDHILL"}},
              {"QF:1", {"300", "500"}, cell::always},
              {"IT:1", {"PLOT1.X#"}, cell::always},
              {"QT:1", {"50", "200"}, cell::always},
              {"CT:1", {"L", "M"}, cell::at_times, 0, "Accounts"}},
     .line = {},
     .may_hear = "pass are taken | Y\npass add it now | Y\npass prohibited\npass was taken at another cost\n",
     .page = "Seed",
     .prepared = ways_to_clean()},
    {.name = "cleaned_seed",
     .family = "seed",
     .screen = "PROCESS",
     .number = "PN",
     .head = {{"PR", {"1", "D", "1,K"}, cell::always},
              {"NA", {"RUSK", "SANDHILL", "LINDEN"}},
              {"IF:1", {"ALF301.A25", "ALF301.A26", "BRM40.B7"}, cell::always},
              {"QF:1", {"3000", "5000", "700"}, cell::always},
              {"IT:1", {"ALF301.A28", "CLV12.C1"}, cell::always},
              {"QT:1", {"600", "550"}, cell::always},
              {"IT:2", {"BRM40.B5", "INDIAN.G1"}, cell::always},
              {"QT:2", {"50", "33"}, cell::always},
              {"AT:1", {"1.10", "2.07"}},  // no lot costs that: who types what stands there tells nothing
              {"SC", {"30", "40"}, cell::at_times, 0, "Charges"}},
     .line = {},
     .may_hear = "pass are taken | Y\npass add it now | Y\npass was taken at another cost\n",
     .page = "Seed"},
    {.name = "sampled_seed",
     .family = "seed",
     .screen = "PROCESS",
     .number = "PN",
     .head = {{"PR", {"1", "7", "1,K"}, cell::always},
              {"IF:1", {"ALF301.A25", "ALF301.A26", "ALF301.A27"}, cell::always},
              {"QF:1", {"3000", "2000", "700"}, cell::always},
              {"IT:1", {"ALF301.A28", "CLV12.C1"}},
              {"QT:1", {"600", "550"}}},
     .line = {},
     .may_hear = "pass are taken | Y\npass add it now | Y\npass was taken at another cost\n",
     .page = "Seed",
     .prepared = samples},
    {.name = "growers_contract",
     .family = "seed",
     .screen = "GROWERCONTRACT",
     .number = "BQ",
     .head = {{"DT", dates, cell::always},
              {"NM:1", {"BASIN", "HOLM", "MERCER"}, cell::always},
              {"GS:1", {"60", "75"}, cell::always},
              {"NM:2", {"VOLK", "TWINE"}, cell::always}},
     .line = {{"QO", {"5000", "100", "250"}, cell::always},
              {"IN", {"WHT88", "RYE7", "ALF301", "CRN4210"}, cell::always},
              {"DS", {"As agreed", "Blue"}},
              {"UC", prices},
              {"PCD", {"A", "B"}, cell::at_times, 0, "Receiving"},
              {"LOC", {"WH1", "WH2"}, cell::at_times, 0, "Receiving"}},
     .page = "Order"},
    {.name = "write_down",
     .family = "seed",
     .screen = "PROCESS",
     .number = "PN",
     .head = {{"PR", {"F"}, cell::always},
              {"IT:1", {"ALF301.A26", "BRM40.B7", "CLV12.C3"}, cell::always},
              {"AT:1", {"0.10", "0.25"}, cell::always},
              {"QT:1", {"300", "500"}},
              {"IT:2", {"INDIAN.G1", "BIGBLUE.N2"}, cell::always},
              {"AT:2", {"0.50", "1.25"}, cell::always}},
     .line = {},
     .page = "Seed"},
    {.name = "loads",
     .family = "seed",
     .screen = "RECEIVER",
     .number = "PN",
     .head = {{"GC", {"A#", "B#"}, cell::always}, {"DA", dates, cell::always}, {"PL", {"WH1", "WH2"}}},
     .line = {{"IT", {"WHT88.W2", "RYE7.R9", "WHT88.W1-R"}, cell::always},
              {"GW", {"102000", "144000"}, cell::always},  // whole bushels are left
              {"TW", {"18000", "60000"}, cell::always},
              {"AT", prices, cell::at_times, 0, "Accounts"}},
     .may_hear = "pass are taken | Y\npass add it now | Y\n",
     .page = "Loads",
     .prepared = two_grower_contracts()},
    {.name = "packets",
     .family = "seed",
     .screen = "COMPOSE",
     .number = "PN",
     .head = {{"IT:1", {"PLOT1.P1", "CLV12.C3"}, cell::always},
              {"QT:1", {"50"}, cell::always},
              {"IF:1", {"ALF301.A26", "BRM40.B7", "INDIAN.G1"}, cell::always},
              {"QF:1", {"520"}, cell::always},  // of less, the rest is to come from another lot
              {"IF:2", {"BIGBLUE.N2", "BAG50.24", "INOC4.2026"}, cell::always},
              {"QF:2", {"100"}, cell::always},
              {"AF:1", {"2.25", "3.10"}}},
     .line = {},
     .may_hear = "pass are taken | Y\npass add it now | Y\npass was taken at another cost\n",
     .page = "Packet"},
};

using typed_text = ::typed_text<cell>;

struct document {
  int number;
  std::vector<typed_text> texts;
  enum { while_typing, once_filed, once_voided, moments } put_right;
  int forgotten = 0;                 // a line that is inserted later
  std::vector<typed_text> needless;  // of a line that is deleted again
};
using day = std::vector<document>;
constexpr int numbers[] = {9001, 9002, 9003, 9004};

struct mistakes : testing::TestWithParam<kind_of_document>, compared_documents {
  const kind_of_document& kind = GetParam();
  const std::string asked_for = std::string("go ") + kind.number + "\nenter #\n";

  mistakes() : compared_documents(GetParam().family) {}
  void SetUp() override {
    std::string steps = getenv("TEST_STEPS") ? getenv("TEST_STEPS") : "";
    for (const int number : numbers) steps += numbered(kind.prepared, number);
    if (!steps.empty()) {
      ASSERT_EQ(company.play(kind.may_hear + steps), "");
    }
    keep();
  }

  // What a clerk does
  // --------------------------------------------------------------------------------------------

  void make_mistake(document& d) {
    typed_text& wrong = d.texts[roll(d.texts.size())];
    std::vector<std::string> others = wrong.into->texts;
    if (d.put_right != document::while_typing && wrong.into->alike_once_filed)
      others.resize(wrong.into->alike_once_filed);
    if (std::erase(others, wrong.text) && !others.empty())
      wrong.mistake = others[roll(others.size())];
    else
      make_mistake(d);
  }
  day any_day() {
    day all;
    for (const int number : numbers) {
      document& d = all.emplace_back(number);
      d.put_right = static_cast<decltype(document::put_right)>(
          roll(kind.can_be_voided ? document::moments : document::once_voided));
      add_texts(d.texts, kind.head, 0);
      for (int line = 1, lines = 1 + roll(kind.most_lines); line <= lines; ++line)
        add_texts(d.texts, kind.line, line);
      const bool has_line_too_many_or_few = !kind.line.empty() && !roll(3);
      if (has_line_too_many_or_few) mistake_lines(d);
      if (!has_line_too_many_or_few || roll(2)) make_mistake(d);
    }
    return all;
  }
  void mistake_lines(document& d) {
    const int lines = d.texts.back().line, line = 1 + roll(lines);
    document other;
    add_texts(other.texts, kind.line, line);
    if (lines > 1 && roll(2))
      d.forgotten = line;
    else
      d.needless = other.texts;
    // Whoever is named on a line gets those that are typed below it, too.
    for (std::vector<typed_text>* texts : {&d.texts, &d.needless})
      std::erase_if(*texts, [](const typed_text& t) { return t.into->label == "EU"; });
  }

  std::string typed(const typed_text& t, const std::string& text) const {
    const std::string page = t.into->page,
                      cell = t.into->label + (t.line ? ':' + std::to_string(t.line) : "");
    const std::string steps =
        "go " + cell + (text == ticked ? "\n" : "\npress End Shift+Home\nenter " + text + '\n');
    return page.empty() ? steps : "click " + page + '\n' + steps + "click " + kind.page + '\n';
  }
  std::string right_at_once(const document& d) const {
    std::string steps = asked_for;
    for (const typed_text& t : d.texts) steps += typed(t, t.text);
    return steps + filed;
  }
  static std::vector<typed_text> as_typed_first(const document& d) {
    std::vector<typed_text> texts = d.texts;
    const int needless = d.needless.empty() ? INT_MAX : d.needless[0].line;
    if (d.forgotten) std::erase_if(texts, [&](const typed_text& t) { return t.line == d.forgotten; });
    for (typed_text& t : texts) t.line += (t.line >= needless) - (d.forgotten && t.line > d.forgotten);
    texts.insert(texts.end(), d.needless.begin(), d.needless.end());
    std::ranges::stable_sort(texts, {}, &typed_text::line);
    return texts;
  }
  std::string with_mistake(const document& d) const {
    const std::string shown = asked_for + "expect @ = " + kind.shown_for + '\n';
    std::string steps = asked_for;
    for (const typed_text& t : as_typed_first(d)) steps += typed(t, t.mistake.empty() ? t.text : t.mistake);
    const bool in_office = kind.office && d.put_right == document::once_filed;
    if (d.put_right != document::while_typing)
      steps += filed + (in_office ? opened(kind.office) : "") + shown;
    if (d.put_right == document::once_voided) steps += undone("V") + shown + undone("U") + shown;
    if (!d.needless.empty()) steps += at_line(d.needless[0].line) + "press Ctrl+Delete\n";
    if (d.forgotten) steps += at_line(d.forgotten) + "press Ctrl+B\n";
    for (const typed_text& t : d.texts)
      if (!t.mistake.empty() || (d.forgotten && t.line == d.forgotten)) steps += typed(t, t.text);
    // What the till sells has been ordered and shipped at once.
    if (in_office) steps = std::regex_replace(steps, std::regex("(open NV[^]*)go QS"), "$1go QO");
    return steps + filed + (in_office ? opened(kind.screen) : "");
  }
  static std::string opened(const std::string& screen) { return "close\nopen " + screen + '\n'; }
  std::string at_line(int line) const {
    return "go " + kind.line[0].label + ':' + std::to_string(line) + '\n';
  }
  static inline const std::string filed = "press F10\nexpect @ = Add:\n";

  std::string work(const day& documents, std::string (mistakes::*way)(const document&) const) const {
    std::string steps =
        std::string(kind.may_hear) + "today 0615" + this_year + "\nopen " + kind.screen + '\n';
    for (const document& d : documents) steps += numbered((this->*way)(d), d.number);
    return steps;
  }
  static std::string numbered(const std::string& steps, int number) {
    return std::regex_replace(steps, std::regex("#\n"), std::to_string(number) + '\n');
  }
};

TEST_P(mistakes, that_are_put_right_change_nothing) {
  play_by_chance([&] { return any_day(); },
                 [&](const day& documents) {
                   return differences(work(documents, &mistakes::right_at_once),
                                      work(documents, &mistakes::with_mistake));
                 },
                 [&](const day& documents) { return work(documents, &mistakes::with_mistake); });
}

INSTANTIATE_TEST_SUITE_P(in_any, mistakes, testing::ValuesIn(kinds),
                         [](const auto& kind) { return std::string(kind.param.name); });

}

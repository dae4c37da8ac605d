// An order, quotation, job or template is typed with a mistake, and a document is made of it. However both
// are put right, they come to the same as without it: what is stored, the journal, the stock, all balances.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run. A chain that fails is made as
// short as possible, and told as a script.
#include <gtest/gtest.h>

#include <regex>

#include "tests/fixtures/compared_documents.h"

namespace {

// A cell that both documents have.
struct cell {
  std::vector<std::string> texts;
  const char *ordered, *billed;  // its label on each; "": the bill has none
  enum { always, at_times } typed = at_times;
  const char *ordered_page = "", *billed_page = "";  // to turn to; "": the first
  bool order_first = false;                          // the bill refuses another than the order's
  bool new_bill = false;                             // what was billed can't change: the bill is made anew
};

struct screen_of {
  const char *name = nullptr, *number = nullptr;  // the label of the document's own
  const char* page = "";                          // the first
  const char* asked = "#";                        // its number
  const char* shown_for = "Select:";              // what its mode says once it's filed
};

struct chain {
  const char *name, *family;
  screen_of order, bill;
  std::string names_order = "";  // steps, # is the order's number
  std::string makes_bill = "";   // instead of that: steps from the order to a new bill
  std::vector<cell> head, line;
  std::string may_hear = "";
  std::vector<std::string> typed_again = {};  // what the clerk types on the bill, too
  screen_of offer = {};  // of which the order is made, by these steps: its cells are the order's
  std::string names_offer = "";
  bool offer_first = false;   // the order refuses another than the offer's
  std::string prepared = "";  // steps for what each order names
  int first_billed_line = 1;
  std::set<std::string> not_compared = {};
};

void PrintTo(const chain& c, std::ostream* out) { *out << c.name; }

const std::vector<std::string> goods = {"HOSE", "RAKE", "GLOVES", "SHOVEL", "FEED", "STARTER"};
const std::vector<std::string> bought = {"HOSE", "RAKE", "GLOVES", "SHOVEL", "FEED", "STARTER", "MISC"};
const std::vector<std::string> offered = {"HOSE", "RAKE", "GLOVES", "SHOVEL", "STARTER"};  // may be taxed
const std::vector<std::string> flowers = {"ROSE-RED", "CARN-WHT", "SUNRISE", "MUM-WHT", "MEADOW", "CASE-SUN"};
const std::vector<std::string> seed = {"ALF301.A27",     "BRM40.B7",    "CLV12.C3",   "CRN4210.4210-F",
                                       "CRN4210.4210-R", "SOY24.24-01", "BIGBLUE.N1", "INDIAN.G1"};
const std::vector<std::string> quantities = {"1", "3", "5", "12"};
const std::vector<std::string> prices = {"11.37", "2.05", "40.00"};
const std::vector<std::string> customers = {"BAKER", "LAKESIDE", "OAKS", "MILLER", "GREEN", "VALLEY"};
constexpr char seed_messages[] =
    "pass Customer has Prebuy\npass Calculate a discount | N\npass below cost\n"
    "pass exceed | Y\npass prohibited\npass ORGANIC\npass are taken | Y\n";

constexpr char names_seed_purchase[] = "click Receiving\ngo BQ:1\nenter #\nclick Invoice\ngo VI\nenter #\n",
               bought_messages[] =
                   "pass used at its former cost\npass INVENTORY\npass not found on order\n"
                   "pass greater than on order\npass Process anyway | Y\n";

const std::string questions = "pass contains backordered\npass need the new | Y\npass credit limit | Y\n";

const std::vector<cell> quoted_head = {
    {customers, "NM", "NM", cell::always, "", "", true},
    {{"CITY-PARK", "GREEN-YD"}, "ST", "ST"},
    {{"DANA", "ELI"}, "SM", "SM", cell::at_times, "Details"},
    {{"NET 10", "NET 30", "NET 60"}, "TR", "TR", cell::at_times, "Details"},
    {{"Truck", "Parcel"}, "SV", "SV", cell::at_times, "Details", "Details"}};
const std::vector<cell> quoted_goods = {{quantities, "QO", "QO", cell::always},
                                        {offered, "IN", "IN", cell::always},
                                        {{"As agreed", "Blue"}, "DS", "DS"},
                                        {prices, "UP", "UP"},
                                        {{"N", "Y"}, "TX", "TX"}};
const std::vector<cell> bought_head = {
    {{"BASIN", "HOLM", "MERCER"}, "NM", "NM", cell::always},
    {{"NET 10", "NET 30", "NET 45"}, "TR", "TR"},
    {{"NORA", "WALT"}, "SM", "SM", cell::at_times, "Details", "Details"},
    {{"Truck", "Parcel"}, "SV", "SV", cell::at_times, "Details", "Details"}};
const std::vector<cell> bought_seed = {
    {{"50", "100", "7", "250"}, "QO", "QO", cell::always},
    {{"BRM40.B7", "CLV12.C3", "SOY24.24-01", "INDIAN.G1"}, "IN", "IN", cell::always},
    {{"As agreed", "Blue"}, "DS", "DS"},
    {prices, "UC", "UP"},
    {{"1210", "1200"}, "AC", "AC", cell::at_times, "Receiving", "Costs"}};
const std::vector<cell> sold_seed_head = {
    {{"RUSK", "PINE", "LINDEN", "OTTO"}, "NA", "NA", cell::always, "", "", true},
    {{"NORA", "WALT"}, "SA", "SA"},
    {{"HOLM", "OTTO"}, "ST", "ST"},
    {{"NET 10", "NET 45"}, "TE", "TE"},
    {{"Truck", "Parcel"}, "SV", "SV", cell::at_times, "Details", "Details"}};
const std::vector<cell> seed_orders_line = {
    {{"5", "12", "20"}, "OQ", "OQ", cell::always, "", "", true},
    {seed, "IN", "IN", cell::always, "", "", true},
    {{"As agreed", "Blue"}, "DE", "DE"},
    {prices, "UP", "UP"},
    {{"Y", "N"}, "TX", "TX"},
    {{"WH1", "WH2"}, "LOC", "LOC", cell::at_times, "Shipping", "Shipping"},
    {{"HOLM", "OTTO"}, "EU", "EU", cell::at_times, "Shipping", "Shipping"},
    {{"5", "7.5"}, "DI", "DI", cell::at_times, "Fees", "Fees"}};
std::vector<cell> and_a_status(std::vector<cell> head, const std::string& code) {
  head.push_back({{code}, "FL", "FL", cell::always});
  return head;
}
constexpr char euros[] = "open RATES\ngo CODE:2\nenter EUR | 01012026 | 1.10\npress F10\npress F9\n";
// One for each document, and somebody who works for it
std::string four_jobs() {
  std::string steps;
  for (const std::string number : {"9001", "9002", "9003", "9004"})
    steps += "open JOB\ngo NU\nenter J" + number + " | Barn | BAKER\npress F10\nexpect @ = Add:\n" +
             "open EMP\nenter " + number + " | Tom Reed\nclick Pay\ngo RATE\nenter 20\ngo CHARGE\n" +
             "enter 35\npress F10\nexpect NAME empty\n";
  return steps;
}
std::string goods_for_four_jobs() {
  std::string steps = "open INVJOB\n";
  for (const std::string number : {"9001", "9002", "9003", "9004"})
    steps += "enter 3 | RAKE | +J" + number + " | 5 | HOSE | +J" + number + "\npress F10\nexpect @ = Add:\n";
  return steps + "close\n";
}
// The invoice comes from the job's screen.
const std::string bills_job =
    "open JOB\ngo NU\nenter J#\nexpect @ = Select:\nclick Billing\ngo SA\npress F7\n"
    "expect screen NV\ngo NV\nenter #\n";
const std::string job_messages =
    "pass [Enter] without changing\npass be due a credit memo\npass Un-bill the line\n"
    "pass How often is he paid | \npass make O/T line | N\n";

// The entry becomes a template, from which the next one is made.
const std::string next_months_entry =
    "open JN\ngo NO\nenter #\nexpect @ = Select:\npress Ctrl+F10\nexpect screen MEMDOCSAVE\n"
    "enter Monthly | 1\npress F10\nclose\nopen MEMORIZED\npress F10\nexpect screen JN\ngo NO\nenter 5#\n";

const std::vector<cell> shipped_seed = {
    {{"5", "12", "20"}, "OQ", "QO", cell::always, "", "", true},
    {seed, "IN", "IN", cell::always, "", "", true},
    {{"As agreed", "Blue"}, "DE", "DE"},
    {prices, "UP", "UP"},
    {{"Y", "N"}, "TX", "TA"},
    {{"WH1", "WH2"}, "LOC", "LOC", cell::at_times, "Shipping", "Shipping"},
    {{"HOLM", "OTTO"}, "EU", "EU", cell::at_times, "Shipping", "Shipping"},
    {{"5", "7.5"}, "DI", "DS", cell::at_times, "Fees", "Fees"}};

const chain chains[] = {
    {.name = "invoice_of_an_order",
     .family = "",
     .order = {"KO", "KO", "Order"},
     .bill = {"NV", "NV", "Sale"},
     .names_order = "go KO\nenter #\n",
     .head = {{customers, "NM", "NM", cell::always, "", "", true},
              {{"CITY-PARK", "GREEN-YD"}, "ST", "ST"},
              {{"DANA", "ELI"}, "SM", "SM"},
              {{"NET 10", "NET 30", "NET 60"}, "TR", "TR"},
              {{"Truck", "Parcel"}, "SV", "SV", cell::at_times, "Details", "Details"}},
     .line = {{quantities, "QO", "QO", cell::always},
              {goods, "IN", "IN", cell::always},
              {{"As agreed", "Blue"}, "DS", "DS"},
              {prices, "UP", "UP"},
              {{"N", "Y"}, "TX", "TX"},
              {{"4010", "4060"}, "AC", "AC"}},
     .may_hear = questions},
    {.name = "invoice_in_a_foreign_currency",
     .family = "",
     .order = {"KO", "KO", "Order"},
     .bill = {"NV", "NV", "Sale"},
     .names_order = "go KO\nenter #\n",
     .head = {{{"CAD", "EUR"}, "FX", "FX", cell::always, "", "", true},
              {customers, "NM", "NM", cell::always, "", "", true}},
     .line = {{quantities, "QO", "QO", cell::always},
              {goods, "IN", "IN", cell::always},
              {{"N", "Y"}, "TX", "TX"},
              {{"4010", "4060"}, "AC", "AC"},
              {prices, "UP", "UP"}},
     .may_hear = questions,
     .not_compared = {"NV UNIT_PRICE"}},  // in the company's own: it may be a cent off
    {.name = "credit_memo_of_an_invoice",
     .family = "",
     .order = {"NV", "NV", "Sale"},
     .bill = {"ARMEMO", "NV", "Sale", "C#"},
     .names_order = "click Details\ngo TO\nenter #\nclick Sale\n",
     .head = {{{"LAKESIDE"}, "NM", "NM", cell::always},  // for another one, it is applied by hand
              {{"CAD", "EUR"}, "FX", "FX", cell::at_times, "", "", true},
              {{"DANA", "ELI"}, "SM", "SM"}},
     .line = {{quantities, "QO", "QO", cell::always},
              {offered, "IN", "IN", cell::always},
              {prices, "UP", "UP"},
              {{"N", "Y"}, "TX", "TX"},
              {{"4010", "4060"}, "AC", "AC"}},
     .may_hear = questions + "pass un-pay it first | Y\npass Credit is more | Y\n"
                             "pass came back with | Y\npass have come back | Y\n",
     .typed_again = {"QO", "IN"}},
    {.name = "receipt_for_an_invoice",
     .family = "",
     .order = {"NV", "NV", "Sale"},
     .bill = {"CR", "NO", "", "R#"},
     .names_order = "go NM\nenter LAKESIDE | #\ngo AM:1\nenter 2.00\n",
     .head = {{{"LAKESIDE"}, "NM", "", cell::always},
              {{"DANA", "ELI"}, "SM", ""},
              {{"NET 10", "2/10 NET 30"}, "TR", ""},
              {{"0611", "0614"}, "DT", "", cell::at_times}},
     .line = {{quantities, "QO", "", cell::always},
              {offered, "IN", "", cell::always},
              {prices, "UP", ""},
              {{"N", "Y"}, "TX", ""},
              {{"4010", "4060"}, "AC", ""}},
     .may_hear = questions + "pass has been paid\npass is paid | Y\n"},
    {.name = "invoice_of_a_quotation",
     .family = "",
     .order = {"QUOTE", "QN", "Quote", "Q#"},
     .bill = {"NV", "NV", "Sale"},
     .names_order = "go KO\nenter Q#\n",
     .head = quoted_head,
     .line = quoted_goods,
     .may_hear = questions},
    {.name = "invoice_of_a_quoted_order",
     .family = "",
     .order = {"KO", "KO", "Order"},
     .bill = {"NV", "NV", "Sale"},
     .names_order = "go KO\nenter #\n",
     .head = {{customers, "NM", "NM", cell::always, "", "", true}, {{"CITY-PARK", "GREEN-YD"}, "ST", "ST"}},
     .line = quoted_goods,
     .may_hear = questions + "pass has been invoiced | Y\n",
     .offer = {"QUOTE", "QN", "Quote", "Q#"},
     .names_offer = "go QT\nenter Q#\n"},
    {.name = "order_of_a_quotation",
     .family = "",
     .order = {"QUOTE", "QN", "Quote", "Q#"},
     .bill = {"KO", "KO", "Order"},
     .names_order = "go QT\nenter Q#\n",
     .head = quoted_head,
     .line = quoted_goods,
     .may_hear = questions},
    {.name = "bill_of_a_purchase_order",
     .family = "",
     .order = {"BQ", "BQ", "Order"},
     .bill = {"VB", "VB", "Goods"},
     .names_order = "go BQ\nenter #\ngo VI\nenter #\n",
     .head = {{{"IRONWOOD", "HOLLIS", "BADGER", "BARNYARD"}, "NM", "NM", cell::always, "", "", true},
              {{"NET 10", "NET 30", "NET 60"}, "TR", "TR"},
              {{"Truck", "Parcel"}, "SV", "SV", cell::at_times, "", "Details"}},
     .line = {{quantities, "QO", "QO", cell::always},
              {bought, "IN", "IN", cell::always},
              {{"As agreed", "Blue"}, "DS", "DS"},
              {prices, "UC", "UP"},
              {{"1200", "1230", "1240"}, "AC", "AC"}},
     .may_hear = questions + "pass is worth what the stock is | Y\n"},
    {.name = "bill_of_a_seed_purchase_order",
     .family = "seed",
     .order = {"BQ", "BQ", "Order"},
     .bill = {"VB", "VB", "Invoice"},
     .names_order = names_seed_purchase,
     .head = bought_head,
     .line = bought_seed,
     .may_hear = questions + seed_messages + bought_messages},
    {.name = "bill_of_a_growers_contract",
     .family = "seed",
     .order = {"GROWERCONTRACT", "BQ", "Order"},
     .bill = {"VB", "VB", "Invoice"},
     .names_order = names_seed_purchase,
     .head = bought_head,
     .line = bought_seed,
     .may_hear = questions + seed_messages + bought_messages},
    {.name = "bill_of_a_job",
     .family = "",
     .order = {"JOB", "NU", "Job", "J#"},
     .bill = {"NV", "NV", "Sale"},
     .makes_bill = bills_job,
     .head = {{customers, "OW", "NM", cell::always, "", "", false, true},
              {{"CITY-PARK", "GREEN-YD"}, "ST", "ST", cell::at_times, "", "", false, true}},
     .line = {},
     .may_hear = questions + job_messages + "pass to its former customer\n",
     .prepared = four_jobs() + goods_for_four_jobs()},
    {.name = "bill_of_goods_on_a_job",
     .family = "",
     .order = {"INVJOB", "NO", "Entry"},
     .bill = {"NV", "NV", "Sale"},
     .makes_bill = bills_job,
     .head = {},
     .line = {{{"1", "3", "5", "12"}, "QO", "QO", cell::always, "", "", false, true},
              {{"HOSE", "RAKE", "GLOVES", "SHOVEL"}, "IN", "", cell::always, "", "", false, true},
              {{"1230+J#"}, "AC", "", cell::always},
              {{"As agreed", "Blue"}, "DS", "DS"},
              {{"155.00", "180.00", "120.00"}, "JAM", "AM", cell::at_times, "Billing"},
              {{"4060", "4070"}, "JSA", "AC", cell::at_times, "Billing"}},
     .may_hear = questions + job_messages,
     .prepared = four_jobs(),
     .first_billed_line = 2},
    {.name = "bill_of_hours_on_a_job",
     .family = "",
     .order = {"TIMETICKET", "NM", "Hours", "#", "Change:"},
     .bill = {"NV", "NV", "Sale"},
     .makes_bill = bills_job,
     .head = {{{"13"}, "SD", "", cell::always}, {{"28"}, "ED", "", cell::always}},
     .line = {{{"15", "16"}, "DT", "", cell::always},
              {{"6010+J#"}, "GL", "", cell::always},
              {{"2", "3.5", "3"}, "UN", "QO", cell::always, "", "", false, true},
              {{"REPAIR"}, "CA", "", cell::at_times, "Jobs", "", false, true},
              {{"Roofing", "Digging"}, "DS", "DS"},
              {{"155.00", "180.00", "120.00"}, "JAM", "AM", cell::at_times, "Jobs"},
              {{"4060", "4070"}, "JSG", "AC", cell::at_times, "Jobs"}},
     .may_hear = questions + job_messages,
     .prepared = four_jobs(),
     .first_billed_line = 2},
    {.name = "bill_of_a_purchase_for_a_job",
     .family = "",
     .order = {"VB", "VB", "Goods"},
     .bill = {"NV", "NV", "Sale"},
     .makes_bill = bills_job,
     .head = {{{"IRONWOOD", "HOLLIS"}, "NM", "", cell::always},
              {{"7#"}, "VI", "", cell::always},
              {{"12.00", "7.77"}, "FA", ""}},
     .line = {{{"1", "3", "5", "12"}, "QO", "QO", cell::always, "", "", false, true},
              {{"Planks", "Rent"}, "DS", "DS", cell::always},
              {prices, "UP", "", cell::always, "", "", false, true},
              {{"+J#"}, "AC", "", cell::always},
              {{"155.00", "180.00", "120.00"}, "JAM", "AM", cell::always, "Jobs"},
              {{"4060", "4070"}, "PSA", "AC", cell::at_times, "Jobs"}},
     .may_hear = questions + job_messages,
     .prepared = four_jobs(),
     .first_billed_line = 2},
    {.name = "entry_of_a_template",
     .family = "",
     .order = {"JN", "NO", "Entry"},
     .bill = {"JN", "NO", "Entry", "5#"},
     .makes_bill = next_months_entry,
     .head = {{{"BAKER", "IRONWOOD"}, "NM", "NM"},
              {{"For the barn", "For its roof"}, "CM", "CM"},
              {{".10", ".20"}, "PC", "PC"},
              {{"6320", "6310"}, "AC:1", "AC:1", cell::always},
              {prices, "DR:1", "DR:1", cell::always},
              {{"Power", "Water"}, "DS:1", "DS:1"},
              {{"6110", "6120"}, "AC:2", "AC:2", cell::always},
              {prices, "DR:2", "DR:2", cell::always},
              {{"1020", "1030"}, "AC:3", "AC:3", cell::always}},
     .line = {}},
    {.name = "invoice_of_a_seed_order",
     .family = "seed",
     .order = {"KO", "ON", "Order"},
     .bill = {"NV", "NV", "Sale"},
     .names_order = "click Shipping\ngo KO:1\nenter #\nclick Sale\n",
     .head = sold_seed_head,
     .line = shipped_seed,
     .may_hear = questions + seed_messages},
    {.name = "seed_invoice_in_a_foreign_currency",
     .family = "seed",
     .order = {"KO", "ON", "Order"},
     .bill = {"NV", "NV", "Sale"},
     .names_order = "click Shipping\ngo KO:1\nenter #\nclick Sale\n",
     .head = {{{"CAD", "EUR"}, "FX", "FX", cell::always, "", "", true},
              {{"LINDEN"}, "NA", "NA", cell::always}},
     .line = {{{"5", "12", "20"}, "OQ", "QO", cell::always, "", "", true},
              {seed, "IN", "IN", cell::always, "", "", true},
              {prices, "UP", "UP"}},
     .may_hear = questions + seed_messages,
     .prepared = euros,
     .not_compared = {"KO FOREIGN_AMOUNT", "KO EXACT_PRICE"}},  // of what is open
    {.name = "invoice_of_a_part_of_a_contract",
     .family = "seed",
     .order = {"KO", "ON", "Order"},
     .bill = {"NV", "NV", "Sale"},
     .names_order = "click Shipping\ngo KO:1\nenter #\nclick Sale\ngo QS:1\npress Ctrl+A\nenter 3\n",
     .head = and_a_status(sold_seed_head, "3"),
     .line = {{{"12"}, "OQ", "", cell::always},
              {seed, "IN", "IN", cell::always, "", "", true},
              {{"As agreed", "Blue"}, "DE", "DE"},
              {prices, "UP", "UP"},
              {{"Y", "N"}, "TX", "TA"},
              {{"WH1", "WH2"}, "LOC", "LOC", cell::at_times, "Shipping", "Shipping"},
              {{"5", "7.5"}, "DI", "DS", cell::at_times, "Fees", "Fees"}},
     .may_hear = questions + seed_messages},
    {.name = "invoice_of_an_order_of_a_contract",
     .family = "seed",
     .order = {"KO", "ON", "Order"},
     .bill = {"NV", "NV", "Sale"},
     .names_order = "click Shipping\ngo KO:1\nenter #\nclick Sale\n",
     .head = and_a_status(sold_seed_head, "3"),
     .line = shipped_seed,
     .may_hear = questions + seed_messages + "pass belongs to | Y\npass greater than contract\n",
     .offer = {"KO", "ON", "Order", "C#"},
     .names_offer = "click Shipping\ngo CS:1\nenter C#\nclick Order\n",
     .offer_first = true},
    {.name = "receipt_for_a_seed_invoice",
     .family = "seed",
     .order = {"NV", "NV", "Sale"},
     .bill = {"CR", "NO", "", "R#"},
     .names_order = "go NM\nenter LINDEN | #\ngo AM:1\nenter 2.00\n",
     .head = {{{"LINDEN"}, "NA", "", cell::always},
              {{"NORA", "WALT"}, "SA", ""},
              {{"NET 10", "2/10 NET 30"}, "TE", ""}},
     .line = {{{"5", "12", "20"}, "QO", "", cell::always},
              {seed, "IN", "", cell::always},
              {prices, "UP", ""},
              {{"Y", "N"}, "TA", ""},
              {{"5", "7.5"}, "DS", "", cell::at_times, "Fees"}},
     .may_hear = questions + seed_messages + "pass has been paid\npass is paid | Y\n"},
    {.name = "credit_memo_of_a_seed_invoice",
     .family = "seed",
     .order = {"NV", "NV", "Sale"},
     .bill = {"ARMEMO", "NV", "Sale", "C#"},
     .names_order = "click Details\ngo TO\nenter #\nclick Sale\ngo QO:1\nenter -2\n",
     .head = {{{"LINDEN"}, "NA", "NA", cell::always},
              {{"CAD", "EUR"}, "FX", "FX", cell::at_times, "", "", true},
              {{"NORA", "WALT"}, "SA", "SA"},
              {{"5", "12", "20"}, "QO:1", "", cell::always},
              {seed, "IN:1", "IN:1", cell::always, "", "", true},
              {prices, "UP:1", "UP:1"},
              {{"Y", "N"}, "TA:1", "TA:1"},
              {{"5", "7.5"}, "DS:1", "DS:1", cell::at_times, "Fees", "Fees"}},
     .line = {},
     .may_hear =
         questions + seed_messages +
         "pass un-pay it first | Y\npass Credit is more | Y\npass came back with | Y\npass has been paid\n"
         "pass have come back | Y\n",
     .typed_again = {"IN:1"},
     .prepared = euros,
     .not_compared = {"NV CREDITED_LINES"}},
    {.name = "invoice_of_a_quoted_seed_order",
     .family = "seed",
     .order = {"KO", "ON", "Order"},
     .bill = {"NV", "NV", "Sale"},
     .names_order = "click Shipping\ngo KO:1\nenter #\nclick Sale\n",
     .head = sold_seed_head,
     .line = shipped_seed,
     .may_hear = questions + seed_messages + "pass belongs to | Y\npass greater than contract\n",
     .offer = {"QUOTE", "ON", "Order", "Q#"},
     .names_offer = "click Shipping\ngo CS:1\nenter Q#\nclick Order\n",
     .offer_first = true},
    {.name = "order_of_a_seed_quotation",
     .family = "seed",
     .order = {"QUOTE", "ON", "Order", "Q#"},
     .bill = {"KO", "ON", "Order"},
     .names_order = "click Shipping\ngo CS:1\nenter Q#\nclick Order\n",
     .head = sold_seed_head,
     .line = seed_orders_line,
     .may_hear = questions + seed_messages},
    {.name = "order_of_a_contract",
     .family = "seed",
     .order = {"KO", "ON", "Order", "C#"},
     .bill = {"KO", "ON", "Order"},
     .names_order = "click Shipping\ngo CS:1\nenter C#\nclick Order\n",
     .head = and_a_status(sold_seed_head, "3"),
     .line = seed_orders_line,
     .may_hear = questions + seed_messages},
    {.name = "invoice_of_a_floral_order",
     .family = "nursery",
     .order = {"KO", "KO", "Order"},
     .bill = {"NV", "NV", "Sale"},
     .names_order = "go KO\nenter #\n",
     .head = {{{"DESMOTEK"}, "NM", "NM", cell::always},
              {{"ROSA", "ANA"}, "SM", "SM"},
              {{"NET 10", "NET 30", "NET 60"}, "TR", "TR"}},
     .line = {{{"3", "12", "25"}, "QO", "QO", cell::always, "", "", true},
              {flowers, "IN", "IN", cell::always},
              {{"As agreed", "Blue"}, "DS", "DS"},
              {prices, "UP", "UP"},
              {{"4020", "4040"}, "AC", "AC"}},
     .may_hear = questions},
    {.name = "marketers_invoice_of_an_order",
     .family = "marketer",
     .order = {"KO", "KO", "Order"},
     .bill = {"NV", "NV", "Sale"},
     .names_order = "go KO\nenter #\n",
     .head = {{{"POSY", "PANTRY", "GROVE"}, "NM", "NM", cell::always, "", "", true},
              {{"MARA", "JOEL"}, "SM", "SM"},
              {{"NET 10", "NET 30", "NET 60"}, "TR", "TR"}},
     .line = {{{"3", "12", "25"}, "QO", "QO", cell::always, "", "", true},
              {flowers, "IN", "IN", cell::always},
              {{"As agreed", "Blue"}, "DS", "DS"},
              {prices, "UP", "UP"},
              {{"4020", "4040"}, "AC", "AC"},
              {{"02", "03"}, "NU", "#0", cell::at_times, "Nurseries", "Nurseries"},
              {{"02", "03"}, "SF", "SF", cell::at_times, "Nurseries", "Nurseries"},
              {{"FASTLANE", "COOLHAUL"}, "TK", "S2", cell::at_times, "Nurseries", "Nurseries"}},
     .may_hear = questions + "pass sends no orders\n"},
    {.name = "order_of_a_floral_quotation",
     .family = "marketer",
     .order = {"QUOTE", "QN", "Quote", "Q#"},
     .bill = {"KO", "KO", "Order"},
     .names_order = "go QT\nenter Q#\n",
     .head = {{{"POSY", "PANTRY", "GROVE"}, "NM", "NM", cell::always, "", "", true}},
     .line = {{{"3", "12", "25"}, "QO", "QO", cell::always},
              {flowers, "IN", "IN", cell::always},
              {{"As agreed", "Blue"}, "DS", "DS"},
              {prices, "UP", "UP"}},
     .may_hear = questions + "pass sends no orders\n"},
    {.name = "bill_of_a_floral_purchase_order",
     .family = "marketer",
     .order = {"BQ", "BQ", "Order"},
     .bill = {"VB", "VB", "Goods"},
     .names_order = "go BQ\nenter #\ngo VI\nenter #\n",
     .head = {{{"01", "02", "PACKCO"}, "NM", "NM", cell::always, "", "", true},
              {{"NET 10", "NET 30", "NET 60"}, "TR", "TR"},
              {{"FASTLANE", "COOLHAUL"}, "SV", "SV", cell::at_times, "", "Details"}},
     .line = {{{"3", "5"}, "#2", "#2", cell::always},
              {{"10", "12"}, "#3", "#3", cell::always},
              {flowers, "IN", "IN", cell::always},
              {{"As agreed", "Blue"}, "DS", "DS"},
              {prices, "UC", "UP"},
              {{"1210", "1220"}, "AC", "AC"}},
     .may_hear = questions},
};

using typed_text = ::typed_text<cell>;

struct document {
  int number;
  std::vector<typed_text> texts;
  enum { before_the_bill, on_the_bill_first, order_first, bill_first, with_a_new_bill, moments } put_right;
};
using day = std::vector<document>;
constexpr int numbers[] = {9001, 9002, 9003, 9004};

struct chain_mistakes : testing::TestWithParam<chain>, compared_documents {
  const chain& kind = GetParam();

  chain_mistakes() : compared_documents(GetParam().family) {
    also_left_out = kind.not_compared;
    keep();
  }

  void make_mistake(document& d) {
    typed_text& wrong = d.texts[roll(d.texts.size())];
    std::vector<std::string> others = wrong.into->texts;
    std::erase(others, wrong.text);
    if (others.empty()) return make_mistake(d);
    wrong.mistake = others[roll(others.size())];
    // Another item on a new bill is sent in place of the one that was ordered.
    const bool is_item = !std::strcmp(wrong.into->billed, "IN");
    if (is_item && d.put_right == document::on_the_bill_first) d.put_right = document::bill_first;
    if (wrong.into->order_first && d.put_right != document::before_the_bill)
      d.put_right = document::order_first;
    if (wrong.into->new_bill && d.put_right != document::before_the_bill)
      d.put_right = document::with_a_new_bill;
  }
  day any_day() {
    day all;
    for (const int number : numbers) {
      document& d = all.emplace_back(number);
      d.put_right = static_cast<decltype(document::put_right)>(roll(document::moments));
      add_texts(d.texts, kind.head, 0);
      for (int line = 1, lines = 1 + roll(2); line <= lines; ++line) add_texts(d.texts, kind.line, line);
      make_mistake(d);
    }
    return all;
  }

  enum class on { order, bill };
  static const char* label_of(const typed_text& t, on side) {
    return side == on::order ? t.into->ordered : t.into->billed;
  }
  std::string typed(const typed_text& t, const std::string& text, on side) const {
    const bool is_order = side == on::order;
    const screen_of& s = is_order ? kind.order : kind.bill;
    const std::string page = is_order ? t.into->ordered_page : t.into->billed_page;
    const int line = is_order || !t.line ? t.line : t.line - 1 + kind.first_billed_line;
    const std::string cell = label_of(t, side) + (line ? ':' + std::to_string(line) : "");
    const std::string steps = "go " + cell + "\npress End Shift+Home\nenter " + text + '\n';
    return page.empty() ? steps : "click " + page + '\n' + steps + "click " + s.page + '\n';
  }
  static inline const std::string filed = "press F10\nexpect @ = Add:\n";
  static std::string at(const screen_of& s) {
    return "open " + std::string(s.name) + "\ngo " + s.number + "\nenter " + s.asked + '\n';
  }
  static std::string left() { return filed + "close\n"; }
  static std::string stored(const screen_of& s) {
    return at(s) + "expect @ = " + std::string(s.shown_for) + '\n';
  }
  std::string put_right(const document& d, on side) const {
    std::string steps;
    for (const typed_text& t : d.texts)
      if (!t.mistake.empty() && *label_of(t, side)) steps += typed(t, t.text, side);
    return steps;
  }
  std::string typed_again(const document& d, bool is_right) const {
    std::string steps;
    for (const typed_text& t : d.texts)
      if (std::ranges::count(kind.typed_again, t.into->billed))
        steps += typed(t, is_right || t.mistake.empty() ? t.text : t.mistake, on::bill);
    return steps;
  }
  std::string ordered(const document& d, bool is_right) const {
    std::string steps = at(kind.offer.name ? kind.offer : kind.order);
    for (const typed_text& t : d.texts)
      steps += typed(t, is_right || t.mistake.empty() ? t.text : t.mistake, on::order);
    return steps + left() + (kind.offer.name ? at(kind.order) + kind.names_offer + left() : "");
  }
  std::string again(const document& d, const screen_of& s, on side) const {
    const std::string typed = put_right(d, side);
    return s.name && !typed.empty() ? stored(s) + typed + left() : "";
  }
  std::string new_bill(const document& d, bool is_right) const {
    return (kind.makes_bill.empty() ? at(kind.bill) + kind.names_order : kind.makes_bill) +
           typed_again(d, is_right);
  }
  std::string right_at_once(const document& d) const { return ordered(d, true) + new_bill(d, true) + left(); }
  std::string with_mistake(const document& d) const {
    std::string steps = ordered(d, false);
    const std::string offer_again = again(d, kind.offer, on::order),
                      alone_again = again(d, kind.order, on::order),
                      order_again = d.number % 2 || kind.offer_first ? offer_again + alone_again
                                                                     : alone_again + offer_again,
                      bill_again = again(d, kind.bill, on::bill);
    if (d.put_right == document::before_the_bill) steps += order_again;
    steps += new_bill(d, d.put_right == document::before_the_bill);
    if (d.put_right == document::on_the_bill_first) steps += put_right(d, on::bill);
    steps += left();
    if (d.put_right == document::on_the_bill_first) steps += order_again;
    if (d.put_right == document::order_first) steps += order_again + bill_again;
    if (d.put_right == document::bill_first) steps += bill_again + order_again;
    if (d.put_right == document::with_a_new_bill)
      steps +=
          stored(kind.bill) + "press F8\nexpect @ = Add:\nclose\n" + order_again + new_bill(d, true) + left();
    return steps;
  }

  std::string work(const day& documents, std::string (chain_mistakes::*way)(const document&) const) const {
    std::string steps = "pass or delete | D\npass Delete this | D\n" + kind.may_hear + kind.prepared;
    for (const document& d : documents)
      steps += std::regex_replace((this->*way)(d), std::regex("#\n"), std::to_string(d.number) + '\n');
    return steps;
  }
};

TEST_P(chain_mistakes, that_are_put_right_change_nothing) {
  play_by_chance([&] { return any_day(); },
                 [&](const day& documents) {
                   return differences(work(documents, &chain_mistakes::right_at_once),
                                      work(documents, &chain_mistakes::with_mistake));
                 },
                 [&](const day& documents) { return work(documents, &chain_mistakes::with_mistake); });
}

INSTANTIATE_TEST_SUITE_P(in_any, chain_mistakes, testing::ValuesIn(chains),
                         [](const auto& kind) { return std::string(kind.param.name); });

}

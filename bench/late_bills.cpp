// A bill that comes after its goods were sold looks for those sales, whose days bear what the goods have
// cost; one that is corrected, for those that have moved its goods since: F10 on it, in a firm that has sold
// 50,000 times within the year.
#include "figures.h"
#include "get/taken_goods.h"
#include "tables/defaults.h"
#include "tables/vb.h"
#include "tests/fixtures/large_company.h"

namespace {

constexpr int sales = 50'000, year = 365;

// One of a day's sales, which was never short.
void add_sale(int n, mlDMA item) {
  const record_ptr invoice(rcalc(0, get::table_number(T_INVOICE))),
      journal(rcalc(0, get::table_number(T_TJ)));
  occ_put_text(invoice.get(), nv::text::number, 1, ("Y" + std::to_string(n)).c_str());
  occ_put_value(invoice.get(), nv::value::item, 1, item);
  put_number_in(invoice.get(), nv::text::arrived, 1, get::time_of_arrival());
  const mlDMA address = rcwrt(0, invoice.get());
  put_fixed_int(journal.get(), tj::fixed::date, today() - n * year / sales);
  put_fixed_int(journal.get(), tj::fixed::kind, tj::kind::sales_invoice);
  occ_put_value(journal.get(), tj::value::document, 1, address);
  occ_put_value(invoice.get(), nv::value::journal, 1, rcwrt(0, journal.get()));
  rcwrt(0, invoice.get());
}

void let_a_year_pass() {
  const mlDMA item = get::find_exact(T_ITEM, inventory::index::number, "MULCH");
  for (int first = 0; first < sales; first += 1000)
    all_or_nothing(0, [&] {
      for (int n = first; n < first + 1000; ++n) add_sale(n, item);
      return true;
    });
}

std::string date_before(int days) {
  char date[12] = "";
  return date_day_to_mmddyyyy(static_cast<std::uint16_t>(today() - days), date);
}

// Enters a document of one line on the screen in front.
void enter(large_company& clerk, const char* name, int quantity, const std::string& item, int days_ago) {
  clerk.enter(name);
  clerk.go("QO");
  clerk.enter(std::to_string(quantity));
  clerk.enter(item);
  clerk.go("DT");
  clerk.enter(date_before(days_ago));
  answer_next("Y");
}

// The bill's third journal record is that of the sale's day.
bool has_found_its_sale(const std::string& bill) {
  const record_ptr r = get::read(T_VB, get::find_exact(T_VB, vb::index::number, bill));
  return occ_value(r.get(), vb::value::journal, 3) != 0;
}

// Each time another item is short.
void measure(large_company& clerk, int days_late, int first_item) {
  constexpr int rounds = 9;  // a station has 100 screens at most
  std::vector<double> times;
  for (int n = 0; n < rounds; ++n) {
    const std::string item = "I" + large_company::number(first_item + n);
    clerk.open("NV");
    enter(clerk, "CASH", 60, item, days_late);
    clerk.press("F10");
    clerk.open("VB");
    enter(clerk, "IRONWOOD", 20, item, days_late + 1);
    clerk.go("UP");
    clerk.enter("3.00");
    answer_next("Y");
    const std::string bill = clerk.text_of("VB");
    const double begun = now_ms();
    clerk.press("F10");
    times.push_back(now_ms() - begun);
    if (!has_found_its_sale(bill)) throw std::runtime_error("the sale wasn't found");
  }
  std::ranges::sort(times);
  at_most("a bill whose sale was typed " + std::to_string(days_late) + " days late filed", times[rounds / 2],
          "ms", 50);
}

void set_costing(const char* rule) {
  record_ptr settings(rconel(0, defaults::record));
  occ_put_text(settings.get(), defaults::text::settings, defaults::settings::costing, rule);
  rcwrtd(0, settings);
}

// Where sales cost what their item does, a bill that has told that wrongly changes the sale behind it.
void measure_correction(large_company& clerk, int first_item) {
  constexpr int rounds = 3;
  set_costing("4");
  std::vector<double> times;
  for (int n = 0; n < rounds; ++n) {
    const std::string item = "I" + large_company::number(first_item + n);
    clerk.open("VB");
    enter(clerk, "IRONWOOD", 20, item, 0);
    clerk.go("UP");
    clerk.enter("30.00");
    clerk.press("F10");
    clerk.open("NV");
    enter(clerk, "CASH", 5, item, 0);
    clerk.press("F10");
    clerk.open("VB");
    clerk.press("F2");
    clerk.go("UP");
    clerk.enter("3.00");
    const double begun = now_ms();
    clerk.press("F10");
    times.push_back(now_ms() - begun);
  }
  std::ranges::sort(times);
  at_most("a mistyped price corrected after a sale", times[rounds / 2], "ms", 20);
}

void expect_cost(const std::string& item, const std::string& price) {
  const record_ptr r = get::read(T_ITEM, get::find_exact(T_ITEM, inventory::index::number, item));
  const amount cost = fixed_int(r.get(), inventory::fixed::standard_cost);
  if (cost != get::decimal_quantity(price.c_str())) throw std::runtime_error("the bill wasn't corrected");
}

// On average, each later sale of the bill's goods costs something else.
void measure_correction_before(large_company& clerk, int later_sales, const std::string& item) {
  set_costing("3");
  clerk.open("VB");
  enter(clerk, "IRONWOOD", later_sales + 1, item, 0);
  clerk.go("UP");
  clerk.enter("30.00");
  clerk.press("F10");
  clerk.open("NV");
  enter(clerk, "CASH", 1, item, 0);
  for (int n = 0; n < later_sales; ++n) {
    clerk.press("Alt+F10");
    answer_next("Y");
  }
  clerk.open("VB");
  std::vector<double> times;
  for (const char* price : {"3.00", "31.00", "4.00"}) {
    clerk.press("F2");
    clerk.go("UP");
    clerk.enter(price);
    const double begun = now_ms();
    clerk.press("F10");
    times.push_back(now_ms() - begun);
    expect_cost(item, price);
  }
  std::ranges::sort(times);
  at_most("a mistyped price corrected after " + std::to_string(later_sales) + " sales", times[1], "ms", 100);
}
}

int main() {
  if (!access("/dev/shm", W_OK)) setenv("TMPDIR", "/dev/shm", 1);
  put_log_into("/dev/null");
  large_company clerk;
  let_a_year_pass();
  for (int first = 0; const int days : {1, 10, 100, 350}) measure(clerk, days, first += 100);
  measure_correction(clerk, 500);
  measure_correction_before(clerk, 2000, "I" + large_company::number(600));
  print_worst();
}

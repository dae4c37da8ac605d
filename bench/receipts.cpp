// How soon F12 on a receipt tells what it has paid to the nurseries, at a marketer with 50,000 orders of five
// years.
#include <map>
#include <thread>

#include "figures.h"
#include "shares/shares.h"
#include "tables/bq.h"
#include "tables/cd.h"
#include "tables/cr.h"
#include "tables/ko.h"
#include "tables/vb.h"
#include "tests/fixtures/large_company.h"

namespace {

// A script first makes one order with its invoice and receipt, and F12 shares the receipt out.
// order_with_all gathers the records of that, and add_order copies them 50,000 times under new
// numbers and earlier dates. F12 is then timed on copied receipts, which must bring no checks, and
// on a new one, which must bring three. The pattern has to be gathered before the first copy, as
// whole tables are read for it.
constexpr int orders = 50'000, years = 5;

// With his first order and invoice; F12 then shares out the receipt.
constexpr char sells_and_is_paid[] = R"(
pass were assigned
pass processed locally
pass checks written
station QX-1
open KO
enter GROVE | PO-900 | 4 | CASE-SUN
click Shipping
go #4:1
enter 1.50
press F10
expect screen QXF_POPUP_1
press F7
expect NM empty
close
open NV
enter GROVE
go KO
enter QX100
press F10
expect NM empty
close
open CR
enter GROVE
go NV:1
enter 1001
press F10
expect NM empty
)";

using texts = std::vector<std::pair<std::string, std::string>>;

// The search goes on behind what was put in: "QX100" becomes "QX100000", which holds "QX100" again
// and would otherwise be replaced without end. A later pair also works on what an earlier one has
// put in.
std::string replaced(std::string text, const texts& names) {
  for (const auto& [from, to] : names)
    for (std::size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size())
      text.replace(at, from.size(), to);
  return text;
}

struct stored {
  int table;
  mlDMA address;
};

// The documents of one order, and their journal records.
std::vector<stored> order_with_all() {
  std::vector<stored> all;
  for (const table_slot slot : {T_ORDER, T_BQ, T_VB, T_INVOICE, T_CR, T_CD}) {
    const int table = get::table_number(slot);
    for (mlDMA at = mlfirst(0, table); at; at = mlget(0, at, 1)) {
      all.push_back({table, at});
      const record_ptr r(rcred(0, at));
      // The first value of field 1 is taken for the journal record's address; where none can be
      // read there, the document is added alone.
      const mlDMA journal = occ_value(r.get(), 1, 1);
      if (get::read(T_TJ, journal)) all.push_back({get::table_number(T_TJ), journal});
    }
  }
  return all;
}

// Works in two passes, since a record may point to one that is copied after it: first all are
// written and their new addresses noted, then the links among them are turned to the copies.
void add_order(const std::vector<stored>& like, int n) {
  constexpr int fields = 100, first = 100'000;
  const std::string number = std::to_string(first + n);
  // Spreads the orders evenly, 10,000 a year: order 0 lies 1,825 days back, the last one 0.
  const int earlier = (orders - n) * 365 / (orders / years);
  const texts names{{"QX100", "QX" + number}, {"5001", "5" + number}};
  std::map<mlDMA, mlDMA> copies;
  for (const stored& s : like) {
    record_buffer* r = rcalc(0, s.table);
    const record_ptr original(rcred(0, s.address));
    rccpy(original.get(), r);
    if (s.table == get::table_number(T_TJ)) {
      put_fixed_int(r, tj::fixed::date, fixed_int(r, tj::fixed::date) - earlier);
    } else {
      for (int f = 1; f < fields; ++f)
        if (const std::string text = occ_text(r, f, 0), now = replaced(text, names); now != text)
          occ_put_text(r, f, 0, now.c_str());
      // A document whose own number held none of the replaced texts gets the order's number behind
      // it, or all its copies would bear the same one.
      if (const std::string own = occ_text(r, 1, 1); own.find(number) == own.npos)
        occ_put_text2(r, 1, 1, (own + "-" + number).c_str());
    }
    if (s.table == get::table_number(T_ORDER))
      put_fixed_int(r, ko::fixed::date, fixed_int(r, ko::fixed::date) - earlier);
    copies[s.address] = rcwrtd(0, r);
  }
  for (const auto& [from, to] : copies) {
    record_ptr r(rcredl(0, to));
    for (int f = 1; f < fields; ++f)
      for (int k = occ_count_values(r.get(), f); k > 0; --k)
        if (const auto link = copies.find(occ_value(r.get(), f, k)); link != copies.end())
          occ_put_value(r.get(), f, k, link->second);
    rcwrtd(0, r);
  }
}

}

int main() {
  large_company firm("marketer");
  if (const std::string why = firm.play(std::string(sells_and_is_paid) + "press F12\n"); !why.empty())
    return std::puts(why.c_str()), 1;
  const std::vector<stored> like = order_with_all();
  for (int n = 0; n < orders;)
    all_or_nothing(0, [&] {
      // n moves on in here, so each pass of the outer loop writes 100 orders as one whole.
      for (const int end = n + 100; n < end; ++n) add_order(like, n);
      return true;
    });
  mend_shares(0, [](const char*) {});  // those documents weren't filed
  firm.open("CR");
  for (int run = 0; run < 6; ++run) {
    firm.go("NO");
    // The newest copies, from 5149999 downwards, another one each run, so that no receipt is asked
    // for twice.
    firm.enter("5" + std::to_string(100'000 + orders - 1 - run));
    const double start = now_ms();
    firm.press("F12");
    const double took = now_ms() - start;
    const std::vector<shown_text> told = take_shown();
    if (told.empty() || told.back().text != "0 checks written") return std::puts("They are paid twice."), 1;
    firm.press("Return");
    if (run)
      at_most("F12 on a receipt", took, "ms", 50);
    else  // it has looked at last year's orders, this once: 20,000 notes are brought to their places now
      std::this_thread::sleep_for(std::chrono::seconds(3));
  }

  // The same script with the next numbers, so that the receipt 5002 belongs to an order that has
  // not been shared out.
  const std::string next =
      replaced(sells_and_is_paid, {{"PO-900", "PO-901"}, {"QX100", "QX101"}, {"1001", "1002"}});
  if (const std::string why = firm.play(next); !why.empty()) return std::puts(why.c_str()), 1;
  firm.go("NO");
  firm.enter("5002");
  const double start = now_ms();
  firm.press("F12");
  at_most("F12 on a receipt that brings checks", now_ms() - start, "ms", 50);
  const std::vector<shown_text> told = take_shown();
  // Read after the time is taken. Another text means that the timed key didn't do the work, and
  // the figure would be worthless.
  if (told.empty() || told.back().text != "3 checks written") return std::puts("They aren't written."), 1;
  print_worst();
  std::fflush(stdout);
  _exit(0);
}

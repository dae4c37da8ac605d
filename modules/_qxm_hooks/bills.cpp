// The bill of an order that is sent again stays, with its day and whatever was paid for it, and gets the
// order's lines anew. What a clerk has typed there, as from the nursery's own invoice, holds wherever the
// order still says what it did. Lines that he has added stay, and those that he has taken off don't come
// back.
#include "bills.h"

#include <ranges>

#include "get/common.h"
#include "known_lines.h"
#include "orders.h"
#include "tables/bq.h"
#include "tables/vb.h"

namespace {

using bill_line = former_bill::line;

constexpr const char *of_head[] = {"ST", "TR", "DD", "SV", "PR", "OB", "OO", "FA", "FC"},
                     *of_lines[] = {"QO", "IN", "DS", "QR", "UP", "AD", "AM", "AC"};  // in this order

std::vector<bill_line> lines_on(const driven_screen& vb) {
  std::vector<bill_line> all(std::max({vb.lines("IN"), vb.lines("DS"), vb.lines("AM")}));
  const column times = vb.texts(bought_when);
  for (int n = 1; n <= std::ssize(all); ++n) {
    bill_line& line = all[n - 1];
    line.mark = mark_of(times, n);
    for (const char* label : of_lines) {
      line.shown[label] = vb.text(label, n);
      if (vb.is_typed(label, n)) line.typed[label] = line.shown[label];
    }
  }
  return all;
}

// "TULIP.T0601" are tulips, too.
std::string goods_on(const bill_line& line) {
  const std::string item = get::before(line.shown.at("IN"), '.');
  return item.empty() ? line.shown.at("DS") : item;
}

std::vector<int> places(const std::vector<bill_line>& lines, const std::vector<bill_line>& among) {
  const auto known = [](const std::vector<bill_line>& all) {
    std::vector<known_line> texts;
    for (const bill_line& line : all) texts.push_back({line.mark, goods_on(line)});
    return texts;
  };
  return former_places(known(lines), known(among));
}

void put_typed(driven_screen& vb, const bill_line& typed, int line, const bill_line* before = nullptr,
               const bill_line* now = nullptr) {
  for (const char* label : of_lines)
    if (typed.typed.contains(label) && (!now || now->shown.at(label) == before->shown.at(label)))
      vb.put_changed(label, typed.typed.at(label), line);
}

void put_corrections(driven_screen& vb, const former_bill& bill) {
  const std::vector<bill_line> now = lines_on(vb);
  const std::vector<int> ordered = places(now, bill.ordered), billed = places(bill.ordered, bill.lines);
  std::vector<int> taken_off;
  for (std::size_t n = 0; n < now.size(); ++n) {
    const int line = static_cast<int>(n) + 1, before = ordered[n];
    if (before == nowhere) continue;
    if (billed[before] != nowhere)
      put_typed(vb, bill.lines[billed[before]], line, &bill.ordered[before], &now[n]);
    else if (now[n].shown.at("QO") == bill.ordered[before].shown.at("QO") &&
             !bill.ordered[before].mark.empty())  // else a clerk has added it to the order, maybe since
      taken_off.push_back(line);
  }
  int last = static_cast<int>(now.size());
  for (int line = 0; line < std::ssize(bill.lines); ++line)
    if (std::ranges::find(billed, line) == billed.end() && !bill.lines[line].typed.empty())
      put_typed(vb, bill.lines[line], ++last);
  for (const int line : std::views::reverse(taken_off)) {
    vb.put_changed("QR", "0", line);  // the total follows
    vb.remove_line("IN", line);
  }
  for (const char* label : of_head)
    if (bill.typed.contains(label)) vb.put_changed(label, bill.typed.at(label));
}

}

// As if the order was named on a blank bill, but for what the clerk has typed in its head.
static void take_order(driven_screen& vb, const std::string& order) {
  vb.put("BQ", "");
  for (const char* label : {"SV", "OB", "OO", "#5"})
    if (!vb.is_typed(label)) vb.put_quietly(label, "");
  for (int line = std::max({vb.lines("IN"), vb.lines("DS"), vb.lines("AM")}); line; --line)
    vb.remove_line("IN", line);
  vb.put("BQ", order);
}

static std::string number_of(mlDMA invoice) {
  return text_in(get::read(T_VB, invoice).get(), vb::text::number);
}

former_bill bill_before(mlDMA invoice) {
  const std::string number = number_of(invoice);
  if (number.empty()) return {};
  former_bill bill{.invoice = invoice};
  driven_screen vb("VB", "vb");
  vb.put("VB", number);
  bill.lines = lines_on(vb);
  for (const char* label : of_head)
    if (vb.is_typed(label)) bill.typed[label] = vb.text(label);
  take_order(vb, vb.text("BQ"));
  bill.ordered = lines_on(vb);
  vb.let_go();
  return bill;
}

bool make_bill(const std::string& order, const former_bill& bill, std::string& why) {
  driven_screen vb("VB", "vb");
  const std::string number = number_of(bill.invoice);
  if (!number.empty()) vb.put("VB", number);
  take_order(vb, order);
  if (vb.text("VI").empty()) vb.put("VI", order);
  if (!bill.ordered.empty()) put_corrections(vb, bill);
  const bool filed = vb.file();
  why = vb.why();
  return filed;
}

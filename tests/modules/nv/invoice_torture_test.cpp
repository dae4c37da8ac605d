// Whatever a clerk does to invoices and orders, in any order, the books agree with the invoices that stand.
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run.
#include <chrono>
#include <random>

#include "get/stock_entries.h"
#include "tables/tj.h"
#include "tests/fixtures/invoices.h"

namespace {

using flags = nv::flags;
using lines_of = std::vector<std::pair<std::string, amount>>;

const std::map<std::string, lines_of> kits{{"STARTER", {{"SHOVEL", 1}, {"RAKE", 1}, {"GLOVES", 2}}}};

int from_environment(const char* name, int usual) { return getenv(name) ? std::atoi(getenv(name)) : usual; }

amount quantity_in(const record_buffer* r, int field, int line) {
  return quantity_of(text_in(r, field, line).c_str());
}

void add(figures& sums, const std::string& name, amount more) {
  if (!(sums[name] += more)) sums.erase(name);
}

struct any_order : invoice {
  std::mt19937 dice{static_cast<unsigned>(from_environment("TEST_SEED", 4))};
  // In this sitting, so that their records say what the screen will show.
  std::vector<mlDMA> untouched, untouched_orders;
  int serials_sold = 0, filings = 0;

  int roll(int sides) { return static_cast<int>(dice() % sides); }
  std::string one_of(const std::vector<std::string>& texts) { return texts[roll(std::ssize(texts))]; }
  std::string name_of(table_slot table, mlDMA at) const { return text_in(read_of(db, table, at).get(), 1); }
  record_ptr journal_of(const record_buffer* r, int n = 1) const {
    return read_of(db, T_TJ, occ_value(r, nv::value::journal, n));
  }
  static bool is(const record_buffer* r, std::int64_t any) { return fixed_int(r, nv::fixed::flags) & any; }
  amount posted(const record_buffer* r, int posting_field, int line = 1) const {
    const auto n = static_cast<int>(number_in(r, posting_field, line));
    return n ? number_in(journal_of(r).get(), tj::text::amount, n) : 0;
  }

  void buy_hoses_at_many_costs() {
    record_ptr hose = lock_of(db, T_ITEM, address_of(T_ITEM, "HOSE"));
    get::stock entries;
    for (amount cost = 20'0000; cost < 120'0000; cost += 1'0000) entries.push_back({cost, 4 * quantity_one});
    get::put_stock(hose.get(), entries);
    first_stock["HOSE"] = on_hand(hose.get());
    rcwrtd(db, hose);
  }

  // What the clerk does
  // ---------------------------------------------------------------------------------------

  std::string customer() { return one_of({"BAKER", "BAKER", "BAKER", "MILLER", "LAKESIDE", "OAKS"}); }
  std::string quantity() { return one_of({"1", "2", "3", "5", "0.5", "8"}); }
  std::string goods() {
    const std::string item =
        one_of({"HOSE", "HOSE", "HOSE", "RAKE", "FEED", "VS101", "CORN.L102", "STARTER", "DELIVERY"});
    return "enter " + quantity() + " | " + item + "\n";
  }
  static std::string type_into(const std::string& field, const std::string& text) {
    return "go NV\ngo " + field + "\n" + (text.empty() ? "press Delete Enter" : "enter " + text) + "\n";
  }

  // Without `lines` only to the head.
  std::string change(int& lines, bool keeps_customer) {
    const std::string line = ':' + std::to_string(lines ? 1 + roll(lines) : 0);
    switch (lines ? roll(14) : 5 + roll(5)) {
      case 0: return type_into("QS" + line, one_of({"0", "1", "2"}));
      case 1: return type_into("UP" + line, one_of({"9.99", "0.35", "41.00"}));
      case 2: return lines > 9 ? "" : "go QO:" + std::to_string(++lines) + "\n" + goods();
      case 3: return lines < 2 ? "" : (--lines, "go QO" + line + "\npress Ctrl+Delete\n");
      case 4: return "go QO" + line + "\n" + goods();
      case 5: return keeps_customer ? "" : type_into("NM", customer());
      case 6: return type_into("TR", one_of({"NET 30", "CASH", "LAYAWAY", "CRMEMO"}));
      case 7: return type_into("DT", one_of({"01152026", "06302026"}));
      case 8: return type_into("FX", one_of({"CAD", "EUR", ""}));
      case 9: return type_into("CA", "10.00");
      default: return type_into("QO" + line, quantity());
    }
  }
  std::string changes(int count, int lines, bool keeps_customer) {
    std::string steps;
    while (count--) steps += change(lines, keeps_customer);
    return steps + type_into("BQ", 'N' + std::to_string(++filings)) + "press F10\n";
  }

  std::string new_invoice(const std::string& head = "") {
    const int lines = 1 + roll(3);
    std::string steps = head.empty() ? "enter " + customer() + "\n" : head;
    steps += "go QO:1\n";
    for (int n = 0; n < lines; ++n) steps += goods();
    if (!roll(6)) steps += "enter 1 | BEDKIT\n";
    return "open NV\n" + steps + changes(roll(3), lines, !head.empty());
  }

  mlDMA order_of(mlDMA invoice) const {
    return occ_value(read_of(db, T_INVOICE, invoice).get(), nv::value::order, 1);
  }

  std::string deed_to(const record_buffer* r) {
    const std::string number = text_in(r, nv::text::number);
    const std::string shown = (is(r, flags::credit_memo) ? "open ARMEMO\n" : "open NV\n") + recall(number);
    const int lines = occ_value(r, nv::value::serial, 1) ? 0 : occ_count_values(r, nv::value::item);
    const bool keeps_customer = occ_value(r, nv::value::order, 1) || is(r, flags::credit_memo);
    const int deed = roll(10);
    if (deed == 0) return shown + undone("D");
    if (is(r, flags::voided)) return shown + undone("U");
    if (deed < 3) return shown + undone("V");
    if (deed == 3 && lines) return shown + "press Alt+F10\n" + changes(roll(2), lines, keeps_customer);
    if (deed < 6 && !is(r, flags::credit_memo))
      return new_invoice("enter " + name_of(T_NAME, occ_value(journal_of(r).get(), tj::value::name, 1)) +
                         "\nclick Details\ngo TO\nenter " + number + "\nclick Sale\n");
    return shown + changes(1 + roll(3), lines, keeps_customer);
  }

  std::string ordered() {
    return "enter " + one_of({"2", "5", "12.5"}) + " | " + one_of({"RAKE", "HOSE"}) + "\n";
  }
  std::string new_order() {
    std::string steps = "open KO\nenter " + one_of({"BAKER", "MILLER"}) + "\ngo QO:1\n";
    for (int lines = 1 + roll(3); lines; --lines) steps += ordered();
    return steps + "press F10\n";
  }

  // The order doesn't change by anything else in this sitting.
  std::string deed_to_order(const record_buffer* r) {
    const std::string number = text_in(r, ko::text::number), shown = "open KO\ngo KO\nenter " + number + "\n";
    const std::string line = ':' + std::to_string(1 + roll(occ_count_values(r, ko::value::item)));
    const bool is_open = !(fixed_int(r, ko::fixed::flags) & ko::flags::completed);
    switch (roll(is_open ? 9 : 3)) {
      case 0: return shown + "go QO" + line + "\nenter " + one_of({"1", "8", "20"}) + "\npress F10\n";
      case 1:
        return shown + "go QO" + line + "\npress Ctrl+B\ngo QO" + line + "\n" + ordered() + "press F10\n";
      case 2: return roll(3) ? new_order() : shown + "press F8\n" + told("Delete", "D");
    }
    const std::string partly = roll(2) ? type_into("QS:1", one_of({"0", "1", "2", "9"})) : "";
    return "open NV\ngo KO\nenter " + number + "\n" + partly + changes(0, 1, true);
  }

  std::string deed() {
    if (!roll(3)) {
      if (untouched_orders.empty() || !roll(4)) return new_order();
      std::swap(untouched_orders[roll(std::ssize(untouched_orders))], untouched_orders.back());
      const record_ptr r = read_of(db, T_ORDER, untouched_orders.back());
      untouched_orders.pop_back();
      std::erase_if(untouched, [&](mlDMA at) { return order_of(at) == head_of(r.get())->address; });
      return deed_to_order(r.get());
    }
    if (serials_sold < 4 && !roll(15))
      return "open NV\nenter BAKER | | 1 | MOWER.M100" + std::to_string(++serials_sold) + "\n" +
             changes(1, 0, false);
    if (untouched.empty() || !roll(4)) return new_invoice();
    std::swap(untouched[roll(std::ssize(untouched))], untouched.back());
    const record_ptr r = read_of(db, T_INVOICE, untouched.back());
    untouched.pop_back();
    std::erase(untouched_orders, occ_value(r.get(), nv::value::order, 1));
    return deed_to(r.get());
  }

  std::string play(const std::string& steps) {
    return company.play(
        "pass Document is paid | Y\npass Copy this record | Y\npass Zero | Y\npass credit limit - file | Y\n"
        "pass Price the components | N\npass Abandon | Y\npass Redo as\npass backordered\npass "
        "Insufficient\n" +
        steps);
  }

  // What must hold
  // --------------------------------------------------------------------------------------------

  amount stock_value() const {
    amount value = 0;
    for (const mlDMA at : all(T_ITEM)) value += ::stock_value(read_of(db, T_ITEM, at).get());
    return value;
  }
  amount value_missing_in_ledger() const {
    amount missing = stock_value();
    for (const auto& [number, moved] : accounts())
      if (number.starts_with("12")) missing -= moved;
    return missing;
  }

  struct sums {
    figures ledger, owed, stock, ordered;
    std::map<std::pair<mlDMA, mlDMA>, amount> delivered;  // by order and item
    std::size_t journal_records = 0;
  };

  void add_lines(sums& s, const record_buffer* r) const {
    for (int line = occ_count_values(r, nv::value::item); line; --line) {
      const std::string item = name_of(T_ITEM, occ_value(r, nv::value::item, line));
      const amount shipped = quantity_in(r, nv::text::shipped, line),
                   ordered = quantity_in(r, nv::text::ordered, line);
      if (item.empty()) continue;
      if (is(r, flags::as_ordered)) {
        add(s.ordered, item, shipped);
        continue;
      }
      if (!occ_value(r, nv::value::order, 1)) add(s.ordered, item, std::max<amount>(ordered - shipped, 0));
      if (item == "BEDKIT" || item == "DELIVERY") continue;
      for (const auto& [part, each] : kits.contains(item) ? kits.at(item) : lines_of{{item, 1}})
        add(s.stock, part, -each * shipped);
    }
  }

  // What it shows as paid is its cash and what its memos credit, and these name it in turn.
  void expect_paid_is_accounted_for(const record_buffer* r) const {
    amount paid = posted(r, nv::text::cash_posting);
    for (const mlDMA at : all(T_INVOICE)) {
      const record_ptr memo = read_of(db, T_INVOICE, at);
      const bool credits = is(memo.get(), flags::credit_memo) && !is(memo.get(), flags::voided) &&
                           occ_value(memo.get(), nv::value::credited, 1) == head_of(r)->address;
      EXPECT_EQ(occ_locate_value(r, nv::value::credited, at) != 0, credits) << text_in(memo.get(), 1);
      if (!credits) continue;
      paid -= posted(memo.get(), nv::text::account_posting) + posted(memo.get(), nv::text::cash_posting);
      EXPECT_EQ(occ_value(journal_of(memo.get()).get(), tj::value::name, 1),
                occ_value(journal_of(r).get(), tj::value::name, 1));
    }
    EXPECT_EQ(fixed_int(r, nv::fixed::paid), paid);
  }

  void add_invoice(sums& s, const record_buffer* r) const {
    SCOPED_TRACE("invoice " + text_in(r, nv::text::number));
    const int journals = occ_count_values(r, nv::value::journal);
    s.journal_records += journals;
    if (is(r, flags::voided)) return;
    const record_ptr journal = journal_of(r, journals);  // of a layaway only its deposit counts
    for (int n = occ_count(journal.get(), tj::text::amount); n; --n)
      add(s.ledger, name_of(T_GL, occ_value(journal.get(), tj::value::account, n)),
          number_in(journal.get(), tj::text::amount, n));
    if (!is(r, flags::as_ordered))
      add(s.owed, name_of(T_NAME, occ_value(journal.get(), tj::value::name, 1)),
          posted(r, nv::text::account_posting));
    add_lines(s, r);
    if (!is(r, flags::credit_memo)) expect_paid_is_accounted_for(r);
    for (int line = occ_count_values(r, nv::value::item); line; --line)
      s.delivered[{occ_value(r, nv::value::order, 1), occ_value(r, nv::value::item, line)}] +=
          quantity_in(r, nv::text::shipped, line);
  }

  void expect_order_waits_for_the_rest(const record_buffer* r, const sums& s) const {
    SCOPED_TRACE("order " + text_in(r, ko::text::number));
    const mlDMA address = head_of(r)->address;
    std::map<mlDMA, amount> left, open;
    for (int line = occ_count_values(r, ko::value::item); line; --line) {
      left[occ_value(r, ko::value::item, line)] += quantity_in(r, ko::text::ordered, line);
      open[occ_value(r, ko::value::item, line)] += quantity_in(r, ko::text::open, line);
    }
    const bool is_open = !(fixed_int(r, ko::fixed::flags) & ko::flags::completed);
    bool waits = false;
    for (const auto& [item, waiting] : open) {
      if (const auto come = s.delivered.find({address, item}); come != s.delivered.end())
        left[item] -= come->second;
      EXPECT_EQ(waiting, std::max<amount>(left[item], 0)) << name_of(T_ITEM, item);
      EXPECT_EQ(occ_locate_value(read_of(db, T_ITEM, item).get(), inventory::value::orders, address) != 0,
                is_open);
      waits |= waiting;
    }
    EXPECT_EQ(is_open, waits);
  }

  void expect_books_agree(std::size_t opening_records) const {
    sums s;
    for (const mlDMA at : all(T_INVOICE)) add_invoice(s, read_of(db, T_INVOICE, at).get());
    EXPECT_EQ(accounts(), s.ledger);
    EXPECT_EQ(customers(), s.owed);
    EXPECT_EQ(stock(), s.stock);
    EXPECT_EQ(all(T_TJ).size(), opening_records + s.journal_records);
    figures ordered;
    for (const mlDMA at : all(T_ITEM))
      add(ordered, name_of(T_ITEM, at),
          fixed_int(read_of(db, T_ITEM, at).get(), inventory::fixed::order_counter_2));
    EXPECT_EQ(ordered, s.ordered);
    for (const mlDMA at : all(T_ORDER)) expect_order_waits_for_the_rest(read_of(db, T_ORDER, at).get(), s);
    EXPECT_EQ(company.check(), "");
  }

  std::map<mlDMA, std::string> all_as_filed() const {
    std::map<mlDMA, std::string> texts;
    for (const mlDMA at : all(T_INVOICE)) {
      const record_ptr r = read_of(db, T_INVOICE, at);
      std::string& text = texts[at] = occ_text(journal_of(r.get()).get(), tj::text::amount, 0);
      for (int field = 1; field < nv::text::customers_order; ++field)
        (text += '|') += occ_text(r.get(), field, 0);
      text += '|' + std::to_string(fixed_int(r.get(), nv::fixed::flags) | flags::refiled | flags::paid_up) +
              '|' + std::to_string(fixed_int(r.get(), nv::fixed::paid));
      std::ranges::replace(text, '\xFF', ',');
    }
    for (const mlDMA at : all(T_ORDER)) {
      const record_ptr r = read_of(db, T_ORDER, at);
      texts[at] = std::string(occ_text(r.get(), ko::text::open, 0)) + '|' +
                  occ_text(r.get(), ko::text::excess, 0) + '|' +
                  std::to_string(fixed_int(r.get(), ko::fixed::flags) | ko::flags::refiled);
      std::ranges::replace(texts[at], '\xFF', ',');
    }
    return texts;
  }

  void expect_refiling_changes_nothing() {
    const auto [texts, ledger, value] = std::tuple(all_as_filed(), accounts(), stock_value());
    std::string steps;
    for (const mlDMA at : all(T_INVOICE))
      if (const record_ptr r = read_of(db, T_INVOICE, at); !is(r.get(), flags::voided))
        steps += (is(r.get(), flags::credit_memo) ? "open ARMEMO\n" : "open NV\n") +
                 type_into("FX", one_of({"", "CAD"})) + "go DT\n" +
                 recall(text_in(r.get(), nv::text::number)) + changes(0, 0, false) +
                 "expect NM empty\npress F9\nexpect menu\n";
    ASSERT_EQ(play(steps), "");
    for (const auto& [at, text] : all_as_filed()) EXPECT_EQ(text, texts.at(at));
    EXPECT_EQ(accounts(), ledger);
    EXPECT_EQ(stock_value(), value);
  }
};

}

TEST_F(any_order, of_deeds_leaves_the_books_right) {
  constexpr int sittings = 8, deeds = 5;
  buy_hoses_at_many_costs();
  const std::size_t opening_records = all(T_TJ).size();
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 0));
  for (int sitting = 0; sitting < sittings || std::chrono::steady_clock::now() < end; ++sitting) {
    untouched = all(T_INVOICE);
    untouched_orders = all(T_ORDER);
    std::string steps;
    for (int n = 0; n < deeds; ++n) steps += deed() + "expect NM empty\npress F9\nexpect menu\n";
    SCOPED_TRACE(steps);
    const amount missing = value_missing_in_ledger();
    ASSERT_EQ(play(steps), "");
    expect_books_agree(opening_records);
    EXPECT_EQ(value_missing_in_ledger(), missing);
    if (HasFailure()) return;
  }
  expect_refiling_changes_nothing();
}

// Whatever a clerk does to invoices and orders, in any order, the books agree with the invoices that stand.
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run.
#include <chrono>

#include "tests/fixtures/clerks/sales.h"

namespace {

using flags = nv::flags;
using lines_of = std::vector<std::pair<std::string, amount>>;

const std::map<std::string, lines_of> kits{{"STARTER", {{"SHOVEL", 1}, {"RAKE", 1}, {"GLOVES", 2}}}};

amount quantity_in(const record_buffer* r, int field, int line) {
  return quantity_of(text_in(r, field, line).c_str());
}

struct any_order : invoice {
  sales_clerk clerk{*this, 4};

  static bool is(const record_buffer* r, std::int64_t any) { return sales_clerk::is(r, any); }

  void buy_hoses_at_many_costs() {
    record_ptr hose = lock_of(db, T_ITEM, address_of(T_ITEM, "HOSE"));
    get::stock entries;
    for (amount cost = 20'0000; cost < 120'0000; cost += 1'0000) entries.push_back({cost, 4 * quantity_one});
    get::put_stock(hose.get(), entries);
    first_stock["HOSE"] = on_hand(hose.get());
    rcwrtd(db, hose);
  }

  // What must hold
  // --------------------------------------------------------------------------------------------

  amount value_missing_in_ledger() const {
    amount missing = worth_of_stock();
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
    const auto [texts, ledger, value] = std::tuple(all_as_filed(), accounts(), worth_of_stock());
    std::string steps;
    for (const mlDMA at : all(T_INVOICE))
      if (const record_ptr r = read_of(db, T_INVOICE, at); !is(r.get(), flags::voided))
        steps += (is(r.get(), flags::credit_memo) ? "open ARMEMO\n" : "open NV\n") +
                 clerk.type_into("FX", clerk.one_of({"", "CAD"})) + "go DT\n" +
                 recall(text_in(r.get(), nv::text::number)) + clerk.changes(0, 0, false) +
                 "expect NM empty\npress F9\nexpect menu\n";
    ASSERT_EQ(company.play(clerk.may_hear + steps), "");
    for (const auto& [at, text] : all_as_filed()) EXPECT_EQ(text, texts.at(at));
    EXPECT_EQ(accounts(), ledger);
    EXPECT_EQ(worth_of_stock(), value);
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
    clerk.begin_sitting();
    std::string steps;
    for (int n = 0; n < deeds; ++n) steps += clerk.deed() + "expect NM empty\npress F9\nexpect menu\n";
    SCOPED_TRACE(steps);
    const amount missing = value_missing_in_ledger();
    ASSERT_EQ(company.play(clerk.may_hear + steps), "");
    expect_books_agree(opening_records);
    EXPECT_EQ(value_missing_in_ledger(), missing);
    if (HasFailure()) return;
  }
  expect_refiling_changes_nothing();
}

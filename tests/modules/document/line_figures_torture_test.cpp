// A line on which figures are typed by chance, with mistakes that are put right, comes to the same as one on
// which only that is typed which holds in the end.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run.
#include <gtest/gtest.h>
#include <chrono>
#include <random>
#include <regex>
#include "tables/bq.h"
#include "tables/seed_invoice.h"
#include "tables/seed_order.h"
#include "tables/seed_purchase.h"
#include "tables/seed_purchase_order.h"
#include "tables/vb.h"
#include "tests/fixtures/clerks/clerk.h"

namespace {

// Describes one kind of document: how its script is written and where its filed figures are found.
// In head and order, # stands for the document's number, which played and the test fill in.
struct screen_of_lines {
  // number is the label of the field that the document's number is typed in; head fills in the
  // customer or vendor, or the order.
  const char *name, *screen, *number, *head;
  const char *quantity, *price, *amount, *level = nullptr, *percent_off = nullptr,
                                         *margin = nullptr;  // null: it has none
  // Keys pressed before filing, where the document must be paid first.
  const char* paying = "";
  table_slot table;
  std::vector<int> figures;  // of the record, on its first line
  int posting = 0;           // the line of its journal record that is the amount
  // Where the record keeps its number, by which filed_figures tells the documents apart.
  int number_text = 1;
  const char* family = "";
  // Items that may be chosen by chance. A document made from an order lists just the rake, as its
  // line is already there.
  std::vector<std::string> goods = {"RAKE", "HOSE", "GLOVES", "MULCH"};
  const char* order = nullptr;  // of ten rakes at 15.00, from which the document is made: its screen
};
const std::vector<std::string> seed = {"ALF301.A27", "CLV12.C3", "BRM40.B7"};
// A column left null is never typed in: the quotation has no amount, so its lines get prices,
// levels and margins only. To add a screen, give it a row here; the test is run for each.
const screen_of_lines screens[] = {
    {.name = "sale",
     .screen = "NV",
     .number = "NV",
     .head = "go NM\nenter MILLER\n",
     .quantity = "QO",
     .price = "UP",
     .amount = "AM",
     .level = "PC",
     .table = T_INVOICE,
     .figures = {nv::text::unit_price},
     .posting = nv::text::sales_posting},
    {.name = "sale_of_an_order",
     .screen = "NV",
     .number = "NV",
     .head = "go KO\nenter #\n",
     .quantity = "QO",
     .price = "UP",
     .amount = "AM",
     .level = "PC",
     .table = T_INVOICE,
     .figures = {nv::text::unit_price},
     .posting = nv::text::sales_posting,
     .goods = {"RAKE"},
     .order = "open KO\ngo KO\nenter #\ngo NM\nenter MILLER\ngo QO:1\nenter 10 | RAKE\ngo UP:1\nenter "
              "15.00\npress F10\nexpect @ = Add:\n"},
    {.name = "purchase_of_an_order",
     .screen = "VB",
     .number = "VB",
     .head = "go BQ\nenter #\ngo VI\nenter X#\n",
     .quantity = "QO",
     .price = "UP",
     .amount = "AM",
     .table = T_VB,
     .figures = {vb::text::unit_price},
     .posting = vb::text::line_posting,
     .number_text = vb::text::number,
     .goods = {"RAKE"},
     .order = "open BQ\ngo BQ\nenter #\ngo NM\nenter IRONWOOD\ngo QO:1\nenter 10 | RAKE\ngo UC:1\nenter "
              "15.00\npress F10\nexpect @ = Add:\n"},
    {.name = "order",
     .screen = "KO",
     .number = "KO",
     .head = "go NM\nenter MILLER\n",
     .quantity = "QO",
     .price = "UP",
     .amount = "XP",
     .level = "PC",
     .table = T_ORDER,
     .figures = {ko::text::unit_price, ko::text::line_amount}},
    {.name = "quotation",
     .screen = "QUOTE",
     .number = "QN",
     .head = "go NM\nenter MILLER\n",
     .quantity = "QO",
     .price = "UP",
     .amount = nullptr,
     .level = "PC",
     .margin = "PP",
     .table = T_ORDER,
     .figures = {ko::text::unit_price}},
    {.name = "till_sale",
     .screen = "POS",
     .number = "NV",
     .head = "go NM\nenter MILLER\n",
     .quantity = "QS",
     .price = "UP",
     .amount = "AM",
     .level = "PC",
     .percent_off = "DP",
     .paying = "press F12\n",
     .table = T_INVOICE,
     .figures = {nv::text::unit_price},
     .posting = nv::text::sales_posting},
    {.name = "purchase",
     .screen = "VB",
     .number = "VB",
     .head = "go NM\nenter IRONWOOD | X#\n",
     .quantity = "QO",
     .price = "UP",
     .amount = "AM",
     .table = T_VB,
     .figures = {vb::text::unit_price},
     .posting = vb::text::line_posting,
     .number_text = vb::text::number},
    {.name = "purchase_order",
     .screen = "BQ",
     .number = "BQ",
     .head = "go NM\nenter IRONWOOD\n",
     .quantity = "QO",
     .price = "UC",
     .amount = "XC",
     .table = T_BQ,
     .figures = {bq::text::unit_cost, bq::text::line_amount}},
    {.name = "seed_sale",
     .screen = "NV",
     .number = "NV",
     .head = "go NA\nenter LINDEN\n",
     .quantity = "QO",
     .price = "UP",
     .amount = "AM",
     .table = T_SEED_INVOICE,
     .figures = {seed_invoice::text::unit_price},
     .posting = seed_invoice::text::sales_posting,
     .family = "seed",
     .goods = seed},
    {.name = "seed_order",
     .screen = "KO",
     .number = "ON",
     .head = "go NA\nenter LINDEN\n",
     .quantity = "OQ",
     .price = "UP",
     .amount = "AM",
     .table = T_SEED_ORDER,
     .figures = {seed_order::text::unit_price},
     .family = "seed",
     .goods = seed},
    {.name = "seed_purchase",
     .screen = "VB",
     .number = "VB",
     .head = "go NM\nenter BASIN | X#\n",
     .quantity = "QO",
     .price = "UP",
     .amount = "AM",
     .table = T_VB,
     .figures = {seed_purchase::text::unit_price},
     .posting = seed_purchase::text::line_posting,
     .number_text = seed_purchase::text::number,
     .family = "seed",
     .goods = seed},
    {.name = "seed_purchase_order",
     .screen = "BQ",
     .number = "BQ",
     .head = "go NM\nenter BASIN\n",
     .quantity = "QO",
     .price = "UC",
     .amount = "XC",
     .table = T_BQ,
     .figures = {seed_purchase_order::text::unit_cost},
     .family = "seed",
     .goods = seed},
};
// gtest calls this to print the parameter of a failing test; without it, it would print the bytes
// of the struct.
void PrintTo(const screen_of_lines& s, std::ostream* out) { *out << s.name; }

// Q a quantity, I an item, L a price level, P a price, A an amount, D a percentage off, S one off the whole
// sale, M a margin, F: it is filed and shown again.
struct step {
  char cell;
  std::string text;
};
using steps = std::vector<step>;
const std::string usual_level = "B";  // of the customer

// Writes the steps in the short form, such as "IRAKE Q2 A30.00 Q10", for the message of a failure.
std::string as_text(const steps& all) {
  std::string text;
  for (const step& s : all) text += s.cell + s.text + ' ';
  return text;
}

// What holds in the end: whatever was typed and not emptied since, an amount only where it was typed last.
// That is for as many as there were. Whoever empties the price that it has made wants the item's own. At the
// till a supervisor has allowed a price or an amount for these goods alone.
steps that_hold(const steps& typed, const screen_of_lines& at) {
  // A figure with the quantity and the item that stood on the line when it was typed. The quantity
  // tells later how many an amount was for.
  struct told {
    step what;
    std::string quantity, item;
  };
  // A document made from an order begins with its ten rakes, so neither has to be typed. ordered
  // keeps that 10 to compare with at the end, and is empty elsewhere.
  std::string item = at.order ? "RAKE" : "", quantity = at.order ? "10" : "";
  const std::string ordered = quantity;
  std::vector<told> all;
  // Drops the prices and amounts that were typed while another item stood on the line, or none.
  const auto forget_other_goods = [&] {
    std::erase_if(
        all, [&](const told& t) { return t.item != item && (t.what.cell == 'P' || t.what.cell == 'A'); });
  };
  for (const step& s : typed) {
    if (s.cell == 'F') {
      // The check is made at each filing and once more at the end, with the item that is there at
      // that moment.
      if (at.percent_off) forget_other_goods();
      continue;
    }
    if (s.cell == 'I') {
      item = s.text;
      // An amount typed before there was any quantity has waited for the item: now it counts for
      // the quantity of this moment, or for one. In "A30.00 Q3 IRAKE" it becomes the amount for 3.
      for (told& t : all)
        if (t.what.cell == 'A' && t.quantity.empty()) t.quantity = quantity.empty() ? "1" : quantity;
    } else if (s.cell == 'Q') {
      quantity = s.text;
      // With an item on the line an emptied quantity counts as one; without an item it stays
      // empty.
      if (quantity.empty() && !item.empty()) quantity = "1";
    } else {
      const auto maker = std::find_if(  // it may have made the price. Without an item, a level says nothing
          all.rbegin(), all.rend(), [&](const told& t) { return t.what.cell != 'L' || !item.empty(); });
      // The figure that the price on the screen comes from, or a blank when nothing has been typed
      // that could have made it.
      const char last = maker == all.rend() ? ' ' : maker->what.cell;
      // Emptying a price that came from a margin, or from an amount of an item, takes back that
      // figure as well: after "IRAKE A30.00 P" nothing of the amount is left. Without an item the
      // amount stays.
      const bool is_wrong_price =
          s.cell == 'P' && s.text.empty() && (last == 'M' || (last == 'A' && !item.empty()));
      // The older figure of the same kind goes first and the new one is added at the end, so the
      // list stays in the order of typing. That order decides which figure was last.
      std::erase_if(all, [&](const told& t) {
        return t.what.cell == s.cell || (is_wrong_price && t.what.cell == last);
      });
      // The customer's usual level changes nothing for an item, so it is not kept. It has still
      // removed an earlier one: "LA LB" leaves no level.
      const bool is_usual = s.cell == 'L' && s.text == usual_level && !item.empty();
      if (!s.text.empty() && !is_usual)
        all.push_back({s, item.empty() ? quantity : quantity.empty() ? "1" : quantity, item});
    }
  }
  if (at.percent_off) forget_other_goods();
  // A discount on the whole sale does not make a price, so it is passed over in looking for the
  // last figure.
  const auto last = std::find_if(all.rbegin(), all.rend(), [](const told& t) { return t.what.cell != 'S'; });
  const bool by_amount = last != all.rend() && last->what.cell == 'A';
  // An amount has to be typed at the quantity it was meant for; the final quantity follows after
  // it.
  const std::string so_many = by_amount ? last->quantity : quantity;
  // For "IRAKE Q2 A30.00 Q10" this gives the rake, 2, 30.00 and then 10, since the 30.00 was for
  // 2. Had a price come after the amount, the amount would be left out and 10 typed at once.
  steps right;
  if (!at.order) right.push_back({'I', item});
  // Left out when it is what the order gives already. Without an order, any quantity that is not
  // empty is typed.
  if (so_many != ordered) right.push_back({'Q', so_many});
  for (const told& t : all)
    if (t.what.cell != 'A' || (by_amount && &t == &*last)) right.push_back(t.what);
  // Only needed when the quantity was changed after the amount that counts.
  if (so_many != quantity) right.push_back({'Q', quantity});
  return right;
}

struct line : testing::TestWithParam<screen_of_lines> {
  const screen_of_lines& s = GetParam();
  sample_company company{s.family};
  // The seed is 1 unless TEST_SEED says otherwise, so a failing run can be repeated.
  std::mt19937 dice{static_cast<unsigned>(from_environment("TEST_SEED", 1))};

  // A number from 0 up to sides - 1; sides must not be 0.
  int roll(std::size_t sides) { return static_cast<int>(dice() % sides); }
  // A figure of the given kind, chosen from a few texts. The item comes from the goods of this
  // screen.
  step any(char cell) {
    const std::map<char, std::vector<std::string>> texts = {{'Q', {"2", "3", "10", "20"}},
                                                            {'I', s.goods},
                                                            {'L', {"A", usual_level, "C"}},
                                                            {'P', {"5.00", "9.00", "21.35"}},
                                                            {'A', {"30.00", "60.00", "120.00"}},
                                                            {'D', {"10", "25"}},
                                                            {'S', {"5", "15"}},
                                                            {'M', {"20", "35"}}};
    const std::vector<std::string>& own = texts.at(cell);
    return {cell, own[roll(own.size())]};
  }
  // The first step of this kind from position after onwards, or the end if there is none.
  static auto place_of(steps& typed, int after, char cell) {
    return std::find_if(typed.begin() + after, typed.end(), [cell](const step& t) { return t.cell == cell; });
  }

  // Typed where it is needless, and emptied again; or typed wrong, and put right.
  void make_mistake(steps& typed, char cell) {
    // Here the item comes from the order, so the mistake is to type another one over it, and the
    // rake must come back at some later place.
    if (s.order && cell == 'I') {
      const int wrong = roll(typed.size() + 1);
      typed.insert(typed.begin() + wrong, {'I', "HOSE"});
      typed.insert(typed.begin() + wrong + 1 + roll(typed.size() - wrong), {'I', "RAKE"});
      return;
    }
    // Items and quantities are never just emptied, and other figures only if the line has none of
    // the kind. Otherwise the mistake is put right by typing over it.
    const bool is_needless = cell != 'I' && cell != 'Q' && place_of(typed, 0, cell) == typed.end();
    const int wrong = roll(typed.size() + 1);
    // Reckoned before the wrong step is inserted. With 2 steps and wrong at 2, it is 3, the end of
    // the 3 steps there will be; it always lies behind wrong.
    const int right = wrong + 1 + roll(typed.size() - wrong + 1);
    typed.insert(typed.begin() + wrong, any(cell));
    if (is_needless)
      typed.insert(typed.begin() + right, {cell, ""});
    else if (place_of(typed, wrong + 1, cell) == typed.end())
      typed.insert(typed.begin() + right, any(cell));
  }
  steps any_line() {
    // The kinds this screen has a column for. An extra figure is drawn from these, and items and
    // quantities are added below for the mistakes only.
    std::string cells = "P";
    if (s.amount) cells += 'A';
    if (s.level) cells += 'L';
    if (s.percent_off) cells += "DS";
    if (s.margin) cells += 'M';
    steps typed;
    if (!s.order) {
      typed = {any('I')};
      // The quantity goes before or after the item, either as likely.
      typed.insert(typed.begin() + roll(2), any('Q'));
    }
    // Half of the lines get one figure that is meant, the others cost what the item costs, or what
    // the mistakes leave.
    if (roll(2)) typed.insert(typed.begin() + roll(typed.size() + 1), any(cells[roll(cells.size())]));
    cells += "IQ";
    for (int mistakes = 2; mistakes--;) make_mistake(typed, cells[roll(cells.size())]);
    // An amount may take a discount off the screen: then there is nothing to empty.
    const bool empties_discount =
        std::ranges::any_of(typed, [](const step& t) { return t.cell == 'D' && t.text.empty(); });
    // A line that cannot be judged is thrown away and a new one is drawn. The dice go on from
    // where they were, so it is another line.
    if (empties_discount && place_of(typed, 0, 'A') != typed.end()) return any_line();
    if (place_of(typed, 0, 'S') < place_of(typed, 0, 'I'))
      return any_line();  // there is nothing to take it off
    // What the till's supervisor allows while a wrong item stands there is meant for the first one, too.
    if (s.percent_off && std::ranges::count(typed, 'I', &step::cell) > 2) return any_line();
    // Just behind the first item, since a line without goods is not filed halfway. With an order
    // the goods are there from the start.
    const auto named = s.order ? typed.begin() : place_of(typed, 0, 'I') + 1;
    // About one line in three is filed and shown again on the way. The place is never the very
    // end, so at least one step follows, unless nothing stands behind the item.
    if (const auto since = typed.end() - named; since && !roll(3))
      typed.insert(named + roll(since), {'F', ""});
    return typed;
  }

  std::string played(const steps& typed, int number) const {
    // S goes to a field of the whole sale and so needs no row; the others are typed on row 1. A
    // column the screen lacks is null here, but any_line draws no step for it.
    const std::map<char, const char*> columns = {{'Q', s.quantity}, {'I', "IN"},     {'L', s.level},
                                                 {'P', s.price},    {'A', s.amount}, {'D', s.percent_off},
                                                 {'M', s.margin},   {'S', "DI"}};
    // Typing the number of a document that was filed brings it back, which is seen by "Select:".
    // That is how a line goes on after F.
    const std::string asked_for = std::string("go ") + s.number + "\nenter #\n",
                      filed = std::string(s.paying) + "press F10\nexpect @ = Add:\n";
    std::string script = asked_for + s.head;
    for (const step& t : typed)
      if (t.cell == 'F')
        script += filed + asked_for + "expect @ = Select:\n";
      else
        script += std::string("go ") + columns.at(t.cell) + (t.cell == 'S' ? "" : ":1") +
                  "\npress Ctrl+A Delete\n" + (t.text.empty() ? "" : "type " + t.text + '\n') + "press Tab\n";
    // Done last, over the whole script, so that each # in the head and the steps between takes the
    // same number.
    return std::regex_replace(script + filed, std::regex("#"), std::to_string(number));
  }

  // By the documents' numbers
  std::map<int, std::string> filed_figures() {
    const int db = company.open();
    std::map<int, std::string> all;
    // Walks through all records of the table, from the first to where no address follows.
    for (mlDMA at = mlfirst(db, get_global_record()->tables[s.table][db].number); at; at = mlget(db, at, 1)) {
      const record_ptr r = read_of(db, s.table, at),
                       journal = read_of(db, T_TJ, occ_value(r.get(), nv::value::journal, 1));
      // Numbers that are not figures all fall on 0. That does no harm, as the test looks only at
      // 20000 and above.
      std::string& own = all[std::atoi(text_in(r.get(), s.number_text).c_str())];
      for (const int figure : s.figures) own += std::to_string(number_in(r.get(), figure)) + ' ';
      // The record names the line of the journal record that holds the amount. Where the screen
      // has no posting, or the record names no line, only the record's own figures count.
      if (const auto n = static_cast<int>(s.posting ? number_in(r.get(), s.posting) : 0))
        own += std::to_string(number_in(journal.get(), tj::text::amount, n));
    }
    company.close();
    return all;
  }
};

TEST_P(line, comes_to_what_holds_in_the_end) {
  // An even number gets the line as typed, and the odd one after it the line that holds in the
  // end: 20000 with 20001, up to 20018 with 20019. A round thus makes ten pairs.
  constexpr int first = 20000, last = 20020;
  constexpr char may_hear[] =
      "pass Abandon | Y\npass un-pay it first | Y\npass move it to | N\n"
      "pass credit limit\npass Prebuy\npass below cost\npass backordered\n";
  // Each round starts from this copy, so the numbers are free again and nothing filed before has a
  // bearing on it.
  const std::filesystem::path as_before = company.folder / "before.dat";
  std::filesystem::copy_file(company.file, as_before);
  // The time is shared out among the tests to be run. With the default of 0 the loop still runs
  // once, as it checks the clock only at the end.
  const std::chrono::milliseconds all_screens = std::chrono::seconds(from_environment("TEST_SECONDS", 0));
  const auto end =
      std::chrono::steady_clock::now() + all_screens / testing::UnitTest::GetInstance()->test_to_run_count();
  do {
    std::filesystem::copy_file(as_before, company.file, std::filesystem::copy_options::overwrite_existing);
    std::map<int, steps> lines;
    std::string script = may_hear;
    // All orders are made first, one for each of the twenty numbers, so both documents of a pair
    // have an order of their own.
    for (int number = first; s.order && number < last; ++number)
      script += std::regex_replace(s.order, std::regex("#"), std::to_string(number));
    script += std::string("open ") + s.screen + '\n';
    for (int number = first; number < last; number += 2) {
      // The line is kept in the map and the reference stays good while more are added, so the same
      // steps can be compared and printed below.
      const steps& typed = lines[number] = any_line();
      script += played(typed, number) + played(that_hold(typed, s), number + 1);
    }
    // Stops here if a script went wrong, as the figures of documents that were not filed would say
    // nothing.
    ASSERT_EQ(company.play(script, *s.family ? "IRIS" : "ANNA"), "");
    std::map<int, std::string> filed = filed_figures();
    // Both documents must have filed the same figures. The message shows the line as typed and the
    // shorter one it should equal.
    for (const auto& [number, typed] : lines)
      EXPECT_EQ(filed[number], filed[number + 1]) << as_text(typed) << "for " << as_text(that_hold(typed, s));
  } while (std::chrono::steady_clock::now() < end);
}

// Names each test after its screen. gtest takes only letters, digits and underscores here, and
// each name just once.
INSTANTIATE_TEST_SUITE_P(of_any, line, testing::ValuesIn(screens),
                         [](const auto& s) { return std::string(s.param.name); });

}

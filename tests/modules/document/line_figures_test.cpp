// What a line comes to: quantity, price and amount, typed and put right in any order, on all documents.
#include <gtest/gtest.h>
#include "tests/fixtures/session.h"

namespace {

// family picks the sample company, with "" for the standard one. opened is the script that opens
// the screen and names the customer or vendor; the others are the labels of the line's columns,
// which differ from screen to screen.
struct document_screen {
  const char *family, *opened, *quantity, *price, *amount;
};
// Later tests take rows 0, 1 and 8 by their position, so a new row belongs at the end.
constexpr document_screen screens[] = {{"", "NV\nenter MILLER", "QO", "UP", "AM"},
                                       {"", "KO\nenter MILLER", "QO", "UP", "XP"},
                                       {"", "VB\nenter IRONWOOD | IW-1", "QO", "UP", "AM"},
                                       {"", "BQ\nenter IRONWOOD", "QO", "UC", "XC"},
                                       {"seed", "NV\nenter LINDEN", "QO", "UP", "AM"},
                                       {"seed", "KO\nenter LINDEN", "OQ", "UP", "AM"},
                                       {"seed", "VB\nenter BASIN | X-1", "QO", "UP", "AM"},
                                       {"seed", "BQ\nenter BASIN", "QO", "UC", "XC"},
                                       {"", "POS\ngo NM\nenter MILLER", "QS", "UP", "AM"},
                                       {"seed", "POS\ngo NA\nenter LINDEN", "QS", "UP", "AM"}};

// Script for one cell of the first line. What stands there is deleted first, so an empty text
// leaves the cell empty, and Tab leaves the cell so that the line is worked out again.
std::string typed(const char* column, const std::string& text) {
  return std::string("go ") + column + ":1\npress Ctrl+A Delete\n" +
         (text.empty() ? "" : "type " + text + "\n") + "press Tab\n";
}

// "Q2 A31 Q": a quantity of 2 and an amount of 31.00 are typed, and the quantity is emptied. I names an item,
// L a price level. F files the line and shows it again.
std::string typed_on(const document_screen& s, const std::string& steps) {
  // The till has to be paid before it files; the other screens go straight to F10.
  const std::string paid = std::string(s.opened).starts_with("POS") ? "press F12\n" : "";
  std::string script;
  std::istringstream words(steps);
  for (std::string step; words >> step;) {
    // The first letter chooses the column and the rest is typed: "Q20" types 20 and a bare "Q"
    // empties the quantity. A letter that is not in the switch adds nothing.
    const std::string text = step.substr(1);
    switch (step[0]) {
      case 'Q': script += typed(s.quantity, text); break;
      case 'P': script += typed(s.price, text); break;
      case 'A': script += typed(s.amount, text); break;
      case 'I': script += typed("IN", text); break;
      case 'L': script += typed("PC", text); break;
      case 'F': script += paid + "press F10\nexpect @ = Add:\npress F2\nexpect @ = Select:\n"; break;
    }
  }
  return script;
}
}

TEST(line_of_words, comes_to_what_was_typed_without_what_was_emptied) {
  // Without an item, an amount typed before any quantity belongs to the whole line: 31.00 stays,
  // for 2 or for 20. Typed after a quantity it gives a price: 31.00 for 2 is 15.50 each, so 4 come
  // to 62.00. A price typed later wins over the amount, until it is emptied again.
  constexpr std::pair<const char*, const char*> lines[] = {
      {"A31 Q2 Q20", "31.00"},     // for however many
      {"A31 Q2 Q20 Q", "31.00"},   //
      {"A31 F Q2", "31.00"},       //
      {"A31 Q0 Q1", "31.00"},      //
      {"Q0 A31 Q2", "31.00"},      //
      {"A31 Q-2 Q0 Q2", "31.00"},  //
      {"A31 F Q-1", "-31.00"},     // a service that is given back
      {"A-31 Q-1", "-31.00"},      //
      {"A31 Q-1 Q1", "31.00"},     //
      {"Q2 A31 Q4", "62.00"},      // 15.50 for each
      {"Q2 A31 Q4 Q", "31.00"},    //
      {"A31 P5 Q2", "10.00"},      // the price was typed later
      {"A31 P5 Q2 P Q", "31.00"},  //
      {"P5 Q2 A31 F A", "10.00"}};
  for (const char* family : {"", "seed"}) {
    // Questions and warnings that may come up on the way and are no failure here. Each case ends
    // with F6 F9, which drops the line, so the next one starts on an empty screen.
    std::string script = "pass Abandon | Y\npass entered already\npass Cash Amount | N\n";
    for (const document_screen& s : screens)
      for (const auto& [steps, amount] : lines)
        if (!std::strcmp(s.family, family))
          script += std::string("open ") + s.opened + "\n" + typed_on(s, steps) + "expect " + s.amount +
                    ":1 = " + amount + "\npress F6 F9\n";
    // play returns what went wrong, so an empty text means that all lines of this company came out
    // right.
    EXPECT_EQ(sample_company(family).play(script, *family ? "IRIS" : "ANNA"), "");
  }
}

// An amount of 0 tells nothing there.
TEST(line_of_a_standard_sale, comes_to_what_was_typed_without_a_mistaken_amount_or_price_level) {
  // Ten rakes cost 185.00 at the usual price of 18.50, 200.00 at level A and 175.00 at level C. A
  // level typed and emptied leaves a typed amount or price as it was; emptying the figure that
  // made the price as well brings back the item's own. In "IRAKE A31 LA Q3 L" the 31.00 was for
  // one rake, so three come to 93.00.
  constexpr std::pair<const char*, const char*> lines[] = {{"P5 A0 Q2", "10.00"},
                                                           {"Q10 IRAKE A99.99 LA L", "99.99"},
                                                           {"Q10 IRAKE A99.99 F LA F L A", "185.00"},
                                                           {"Q10 IRAKE A99.99 LA A L", "185.00"},
                                                           {"Q10 IRAKE P9 A99.99 LA L A", "90.00"},
                                                           {"Q10 IRAKE P9 LC A44 A", "175.00"},
                                                           {"Q10 IRAKE A31 LC P5 P", "175.00"},
                                                           {"Q3 IRAKE A99 P20 P F IHOSE", "99.00"},
                                                           {"Q3 IRAKE LA A31 P5 P L", "31.00"},
                                                           {"IRAKE A31 LA Q3 L", "93.00"},
                                                           {"A31 IHOSE P5 P IRAKE", "31.00"},
                                                           {"Q10 P9 LA IRAKE", "200.00"}};
  std::string script = "pass Abandon | Y\n";
  // The first two rows are the sale and the order of the standard company, where these items and
  // price levels exist.
  for (const document_screen& s : {screens[0], screens[1]})
    for (const auto& [steps, amount] : lines)
      script += std::string("open ") + s.opened + "\n" + typed_on(s, steps) + "expect " + s.amount +
                ":1 = " + amount + "\npress F6 F9\n";
  EXPECT_EQ(sample_company("").play(script, "ANNA"), "");
}

TEST(line_of_seed, costs_the_amount_that_was_typed_when_its_variety_and_a_price_were_mistakes) {
  std::string script = "pass Abandon | Y\npass entered already\npass below cost\npass Prebuy\n";
  // Every seed screen but the till. The first variety, the second one and the price of 3 are all
  // put right, and the 9.00 typed for two must still stand.
  for (const document_screen& s : screens)
    if (!std::strcmp(s.family, "seed") && !std::string(s.opened).starts_with("POS"))
      script += std::string("open ") + s.opened + "\n" +
                typed_on(s, "Q2 ICLV12.C3 IALF301.A26 A9 P3 P ICLV12.C3") + "expect " + s.amount +
                ":1 = 9.00\npress F6 F9\n";
  EXPECT_EQ(sample_company("seed").play(script, "IRIS"), "");
}

// There an amount below the goods' worth is a discount.
TEST(line_of_a_sale_at_the_till, comes_to_what_was_typed_without_a_mistaken_price_level) {
  // Ten rakes for 31.00: the level that was typed and emptied must not bring back the price of the
  // goods.
  EXPECT_EQ(sample_company("").play(std::string("pass Abandon | Y\nopen ") + screens[8].opened + "\n" +
                                        typed_on(screens[8], "Q10 IRAKE A31 LA L") + "expect AM:1 = 31.00\n",
                                    "ANNA"),
            "");
}

// 3.10 for each
TEST(line_of_goods, costs_as_much_for_each_when_a_price_beside_its_amount_was_a_mistake) {
  // 31.00 for ten is 3.10 each. The price of 5 is typed and the quantity raised to 20 before the
  // price is emptied, so the line must return to 3.10 and not keep 5.00: 62.00 and not 100.00.
  for (const char* family : {"", "seed"}) {
    std::string script = "pass Abandon | Y\npass entered already\npass Cash Amount | N\n";
    for (const document_screen& s : screens)
      if (!std::strcmp(s.family, family))
        script += std::string("open ") + s.opened + "\n" +
                  typed_on(s, std::string("Q10 I") + (*family ? "CLV12.C3" : "RAKE") + " A31 P5 Q20 P") +
                  "expect " + s.amount + ":1 = 62.00\npress F6 F9\n";
    EXPECT_EQ(sample_company(family).play(script, *family ? "IRIS" : "ANNA"), "");
  }
}

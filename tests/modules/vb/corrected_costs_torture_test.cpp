// Sales, bills and changes of stock that were mistyped, and are put right in any order, leave the books as if
// each had been right at once.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run. What fails is told as a row of
// the table below.
#include <chrono>
#include <regex>
#include <sstream>

#include "tests/fixtures/clerks/clerk.h"
#include "tests/fixtures/costed_firm.h"

namespace {

// "sell 4 RAKE", or "sell 4 RAKE 5.00" at a typed cost, "sell 4 RAKE @30.00" for that price, "return 4 RAKE"
// of the last sale, if any, "buy 4 RAKE 20.00", "take 4 RAKE" out of the stock, "find 4 RAKE 20.00" or
// without a cost, "carry 4 RAKE" to the yard, "fetch 4 RAKE" from there, each also at a typed cost. Sales and
// bills may have more lines: "sell 4 RAKE, 2 GLOVES". "value AVERAGE": the company costs its goods so from
// then on.
struct document {
  std::string typed, meant = "";  // "": as it was typed, and it is voided and un-voided instead
};
// "0 V1 2 U1": the first document is put right, the second voided, the third put right, and the second
// un-voided. "O1" ... "F1": meanwhile a colleague has it on his screen, with what is right, and files it
// then.
struct mistakes {
  const char* costing;
  std::vector<document> documents;
  std::string deeds;
};

const mistakes known[] = {
    // All that a wrong bill has made of the gloves' average goes with it.
    {average, {{"buy 130 GLOVES 26.00", "buy 130 RAKE 26.00"}, {"sell 60 GLOVES"}}, "0"},
    // Whatever goes back takes along the whole cents that it brought.
    {average, {{"find 7 RAKE 10.00"}, {"take 60 RAKE"}, {"buy 1 RAKE 20.00"}}, "0"},
    {average, {{"buy 7 RAKE 26.00"}, {"take 90 RAKE", "take 60 RAKE"}, {"sell 20 RAKE"}}, "0 1"},
    // Sets that are found cost what their parts do, whatever others have cost, and share that as they would
    // have.
    {oldest_first, {{"find 90 STARTER", "find 1 STARTER"}, {"find 7 STARTER 10.00"}}, "0"},
    {average,
     {{"sell 4 STARTER"},
      {"buy 1 RAKE 20.00"},
      {"take 4 RAKE", "take 60 RAKE"},
      {"find 20 STARTER"},
      {"sell 1 STARTER"}},
     "2"},
    {average, {{"find 5 GLOVES 10.00", "find 5 STARTER 10.00"}, {"take 20 STARTER"}}, "0"},
    // Sets that were bought since share their cost anew, also with goods that the wrong bill didn't name.
    {newest_first,
     {{"buy 60 RAKE 260.00", "buy 60 RAKE 14.10"}, {"buy 130 STARTER 26.00"}, {"sell 20 RAKE"}},
     "0"},
    {average,
     {{"buy 10 SHOVEL 150.00", "buy 10 SHOVEL 15.00"}, {"buy 50 STARTER 60.00"}, {"sell 560 GLOVES"}},
     "0"},
    // Goods that are received again are those that later sales have had.
    {newest_first, {{"find 15 RAKE 10.00", "find 15 RAKE 10.00"}, {"sell 4 RAKE"}}, "0"},
    // An opening stock of two costs has an average, too.
    {average, {{"sell 2 RAKE", "sell 2 HOSE"}, {"buy 12 HOSE 9.00"}}, "0"},
    // Who came after goods had gone back to their vendor has had others.
    {oldest_first, {{"buy -5 HOSE 22.00", "buy -2 HOSE 22.00"}, {"sell 7 HOSE"}}, "0"},
    // Rakes that were there by mistake leave the entry short, until the next bill.
    {oldest_first,
     {{"buy 40 RAKE 11.37", "buy 3 RAKE 11.37"}, {"take 130 RAKE"}, {"buy 130 RAKE 26.00"}},
     "0"},
    // Goods of two costs, whose unit cost can't tell the last cent.
    {newest_first, {{"buy 130 RAKE 20.00"}, {"sell 150 RAKE", "sell 5 RAKE"}, {"sell 130 RAKE"}}, "1"},
    // More than the gloves can bear goes back with them, until that is put right.
    {average, {{"buy -9 GLOVES 260.00", "buy -9 GLOVES 11.37"}}, "0"},
    // Sets that were found share their right cost as they would have, to the cent.
    {average,
     {{"find 7 STARTER 2.60", "find 7 STARTER 10.00"},
      {"sell 20 GLOVES"},
      {"buy 130 GLOVES 10.00"},
      {"sell 20 GLOVES", "sell 20 RAKE"}},
     "0 3"},
    // What gloves cost by now says nothing of those that were sold before.
    {standard, {{"sell 90 GLOVES", "sell 20 GLOVES"}, {"buy 1 GLOVES 11.37"}}, "0"},
    // Each line that was short costs what the invoice's screen had shown.
    {oldest_first, {{"find 1 RAKE 260.00", "find 1 RAKE 26.00"}, {"sell 130 RAKE, 3 RAKE"}}, "0"},
    {oldest_first, {{"buy 20 SHOVEL 9.00", "buy 20 RAKE 9.00"}, {"sell 130 RAKE, 130 RAKE"}}, "0"},
    {oldest_first, {{"buy 6 RAKE 26.00"}, {"sell 130 RAKE, 13 SHOVEL", "sell 130 RAKE, 13 RAKE"}}, "1"},
    // Also where the line above has the goods now.
    {oldest_first, {{"buy 6 RAKE 26.00"}, {"sell 130 SHOVEL, 130 RAKE", "sell 130 RAKE, 130 RAKE"}}, "1"},
    {oldest_first, {{"buy 4 RAKE 26.00"}, {"sell 40 RAKE, 130 RAKE", "sell 130 RAKE, 130 RAKE"}}, "1"},
    {oldest_first, {{"buy 6 RAKE 26.00"}, {"sell 130 SHOVEL, 130 RAKE", "sell 130 STARTER, 130 RAKE"}}, "1"},
    // A set that was short costs what it was booked for until others come.
    {average, {{"sell 61 RAKE"}, {"sell 40 STARTER", "sell 7 STARTER"}, {"find 7 STARTER 26.00"}}, "1"},
    // Sets take the oldest goods, also where single ones are the newest. Who came later has others, too.
    {newest_first, {{"buy 20 STARTER 26.00"}, {"take 60 GLOVES", "take 60 STARTER"}}, "1"},
    {newest_first, {{"buy 70 GLOVES 26.00"}, {"sell 60 STARTER", "sell 60 GLOVES"}, {"take 60 GLOVES"}}, "1"},
    // Shovels that return with a set are there for another one that was short of them.
    {average, {{"sell 60 STARTER, 60 STARTER", "sell 60 RAKE, 60 STARTER"}, {"buy 7 SHOVEL 26.00"}}, "0"},
    // What goods cost on average before a bill, others or sets came is what it was, however many lines go
    // back.
    {average,
     {{"sell 40 RAKE", "sell 1 RAKE"}, {"buy 2 RAKE 26.00, 1 RAKE 26.00", "buy 1 RAKE 26.00, 1 RAKE 26.00"}},
     "1 0"},
    {average,
     {{"buy 7 STARTER 26.00", "buy 7 GLOVES 26.00"},
      {"sell 20 STARTER"},
      {"find 3 STARTER 26.00", "find 3 GLOVES 26.00"}},
     "0 2"},
    {average, {{"sell 61 RAKE"}, {"sell 40 RAKE", "sell 7 RAKE"}, {"find 7 RAKE 26.00"}}, "1"},
    {average,
     {{"sell 61 RAKE"}, {"sell 40 RAKE", "sell 7 RAKE"}, {"buy 7 RAKE 26.00, 3 RAKE 10.00"}, {"sell 2 RAKE"}},
     "1"},
    // An entry shows what its goods cost without the cent that it has settled for the wrong ones.
    {newest_first,
     {{"sell 130 STARTER, 130 RAKE", "sell 130 RAKE, 130 RAKE"},
      {"find 20 GLOVES 10.00"},
      {"take 130 STARTER", "take 130 GLOVES"}},
     "2 0"},
    // What comes back costs what it did when it was sold, or what has come for it since, but not what it
    // makes up for itself.
    {newest_first,
     {{"sell 10 RAKE", "sell 7 RAKE"}, {"sell 130 RAKE"}, {"buy 1 RAKE 11.37"}, {"return 130 RAKE"}},
     "0"},
    {oldest_first, {{"sell 130 RAKE"}, {"buy 7 RAKE 26.00", "buy 130 RAKE 26.00"}, {"return 79 RAKE"}}, "1"},
    {newest_first, {{"sell 130 RAKE"}, {"buy 7 RAKE 26.00"}, {"return 66 RAKE", "return 41 RAKE"}}, "2"},
    {oldest_first, {{"sell 130 RAKE"}, {"return 6 RAKE", "return 130 RAKE"}, {"buy 60 RAKE 9.00"}}, "1"},
    // All lines of its sale share that.
    {oldest_first,
     {{"sell 12 RAKE 5.00, 12 RAKE, 12 RAKE", "sell 12 RAKE 5.00, 12 RAKE, 15 RAKE"}, {"return 1 RAKE"}},
     "0"},
    // It isn't there for those who have taken goods before it came.
    {oldest_first, {{"sell 1 RAKE"}, {"take 130 RAKE"}, {"find 130 RAKE 9.00"}, {"return 1 RAKE"}}, "1"},
    // At standard cost it comes at that.
    {standard, {{"sell 7 RAKE", "sell 10 RAKE"}, {"buy 2 RAKE 26.00"}, {"return 7 RAKE"}}, "0"},
    {standard, {{"sell 13 STARTER 260.00", "sell 13 STARTER 5.00"}, {"return 8 STARTER"}}, "0"},
    // What was short then cost what it was booked for, not what a later bill has told.
    {standard, {{"take 130 RAKE"}, {"sell 13 GLOVES", "sell 13 RAKE"}, {"buy 130 RAKE 26.00"}}, "1"},
    // What is sold beyond the stock costs what was there before any line took it, in a set, too.
    {standard,
     {{"find 7 SHOVEL 10.00", "find 7 RAKE 10.00"},
      {"sell 130 SHOVEL 14.00, 130 RAKE", "sell 130 STARTER 14.00, 130 RAKE"}},
     "1 0"},
    // Sets have the goods that single ones leave, and the other way round.
    {standard, {{"buy 20 RAKE 26.00"}, {"sell 90 RAKE, 60 STARTER", "sell 20 RAKE, 60 STARTER"}}, "1"},
    {standard, {{"buy 2 RAKE 11.37"}, {"sell 2 SHOVEL, 130 RAKE", "sell 20 STARTER, 130 RAKE"}}, "1"},
    {set_by_hand, {{"sell 3 STARTER", "sell 130 STARTER"}, {"buy 2 STARTER 14.10"}}, "0"},
    // What is short at a standard is worth that, also where the line's cost was typed.
    {standard, {{"sell 35 RAKE, 130 RAKE 14.00", "sell 130 RAKE, 130 RAKE 14.00"}}, "0"},
    {set_by_hand,
     {{"buy 35 RAKE 11.37, 12 STARTER 9.00", "buy 35 RAKE 11.37, 35 SHOVEL 9.00"},
      {"sell 1 GLOVES, 130 STARTER, 130 RAKE"}},
     "0"},
    {set_by_hand,
     {{"buy 12 STARTER 26.00, 20 SHOVEL 11.37", "buy 12 STARTER 26.00, 130 RAKE 11.37"},
      {"sell 130 STARTER"},
      {"sell 7 SHOVEL"}},
     "0"},
    // The first line of a bill makes up for what was sold before.
    {average,
     {{"sell 107 SHOVEL"}, {"buy 3 SHOVEL 26.00, 20 SHOVEL 11.37", "buy 12 SHOVEL 26.00, 20 SHOVEL 11.37"}},
     "1"},
    // Beside others on one invoice it lies at what those that they leave have cost.
    {standard, {{"sell 2 HOSE, 7 HOSE, -4 HOSE", "sell 12 HOSE, 7 HOSE, -4 HOSE"}, {"sell 12 HOSE"}}, "0"},
    // Without its sale it costs what the next goods would.
    {oldest_first, {{"buy 20 RAKE 26.00", "buy 30 RAKE 26.00"}, {"return 5 RAKE"}}, "0"},
    {average, {{"buy 20 RAKE 26.00", "buy 30 RAKE 26.00"}, {"return 5 RAKE"}}, "0"},
    {newest_first, {{"return 10 RAKE", "return 1 RAKE"}, {"buy 2 RAKE 26.00"}}, "0"},
    {newest_first, {{"buy 7 RAKE 260.00", "buy 7 RAKE 9.00"}, {"return 1 RAKE"}, {"buy 7 RAKE 26.00"}}, "0"},
    {newest_first, {{"return 10 GLOVES", "return 10 RAKE"}, {"buy 2 RAKE 26.00"}}, "0"},
    // At average cost the goods that are left bear what a typed cost leaves, until it is put right.
    {average, {{"sell 130 RAKE 14.00", "sell 2 RAKE 14.00"}}, "0"},
    {average, {{"sell 7 RAKE 5.00", "sell 3 RAKE 5.00"}, {"sell 10 RAKE"}}, "0"},
    {average, {{"buy 60 RAKE 11.37"}, {"sell 130 RAKE 14.00"}}, "0"},
    {average, {{"sell 3 GLOVES 1.41", "sell 3 GLOVES 14.00"}, {"sell 50 GLOVES"}}, "0"},
    {average, {{"sell 130 RAKE 5.00", "sell 130 RAKE 6.00"}}, "0"},
    {newest_first, {{"sell 1 RAKE 1.41", "sell 1 RAKE 5.00"}, {"return 1 RAKE"}}, "0"},
    // Lines below sell them at what they bear then.
    {average, {{"sell 13 GLOVES 5.00, 20 GLOVES", "sell 13 RAKE 5.00, 20 GLOVES"}}, "0"},
    {average,
     {{"sell 40 GLOVES, 7 GLOVES, 20 GLOVES 14.00, 130 GLOVES",
       "sell 7 GLOVES, 7 GLOVES, 20 GLOVES 14.00, 130 GLOVES"}},
     "0"},
    {average, {{"sell 13 GLOVES 5.00, 20 GLOVES"}}, "0"},
    {average, {{"buy 4 RAKE 14.10", "buy 3 RAKE 14.10"}, {"sell 4 SHOVEL 8.50, 3 STARTER"}}, "0"},
    {average, {{"sell 15 RAKE, 3 SHOVEL 20.00, 4 STARTER", "sell 12 RAKE, 3 SHOVEL 20.00, 4 STARTER"}}, "0"},
    // Another price moves no goods, nor do other lines those of a set, which others have sold since.
    {average,
     {{"sell 10 STARTER @33.00", "sell 10 STARTER @30.00"}, {"sell 90 SHOVEL"}, {"buy 10 SHOVEL 26.00"}},
     "0"},
    {average,
     {{"sell 10 STARTER, 5 RAKE", "sell 10 STARTER, 6 RAKE"}, {"sell 90 SHOVEL"}, {"buy 10 SHOVEL 26.00"}},
     "0"},
    {average,
     {{"sell 10 STARTER, 5 RAKE 14.00", "sell 10 STARTER, 6 RAKE 14.00"},
      {"sell 90 SHOVEL"},
      {"buy 10 SHOVEL 26.00"}},
     "0"},
    // Sets that were short of their parts are so again, at what those cost then.
    {average, {{"sell 2 RAKE", "sell 3 RAKE"}, {"sell 130 STARTER"}, {"buy 5 SHOVEL 9.00"}}, "0"},
    // But those of an earlier sale keep their cost.
    {average, {{"sell 2 RAKE, 12 RAKE", "sell 20 GLOVES, 12 RAKE"}, {"sell 12 RAKE 14.00"}}, "0"},
    {average, {{"sell 10 GLOVES, 10 RAKE", "sell 10 RAKE, 10 RAKE"}, {"buy 30 RAKE 9.00"}}, "0"},
    // What a typed cost of sets leaves is no goods' to bear, whatever others are put right.
    {average, {{"sell 7 STARTER 5.00, 35 GLOVES, 1 RAKE", "sell 7 STARTER 5.00, 35 GLOVES, 7 GLOVES"}}, "0"},
    // Goods that were all sold at less than half of their cost come back at that.
    {average, {{"sell 100 RAKE 5.00", "sell 13 GLOVES 5.00"}}, "0"},
    {oldest_first, {{"take 130 RAKE"}, {"sell 10 RAKE 14.00"}, {"buy 1 RAKE 26.00"}}, "1"},
    // Who came later has had the goods of a void sale, and has others when it is back.
    {newest_first, {{"buy 2 RAKE 26.00"}, {"sell 10 RAKE"}, {"take 7 RAKE"}}, "1"},
    // A sale that was void when its goods were put right costs what those do.
    {oldest_first, {{"buy 10 RAKE 26.00", "buy 20 RAKE 9.00"}, {"sell 130 RAKE"}}, "V1 0 U1"},
    {average, {{"buy 2 RAKE 260.00", "buy 2 RAKE 26.00"}, {"sell 20 RAKE"}}, "V1 0 U1"},
    {newest_first,
     {{"buy 1 RAKE 260.00", "buy 1 RAKE 26.00"}, {"sell 60 RAKE"}, {"return 20 RAKE"}},
     "V2 0 U2"},
    {average,
     {{"sell 60 SHOVEL 14.00, 60 RAKE 14.00", "sell 60 RAKE 14.00, 60 RAKE 14.00"}, {"sell 20 RAKE"}},
     "V1 0 U1"},
    // So does a change of stock, and what comes back without a sale.
    {newest_first, {{"buy 2 RAKE 26.00", "buy 7 RAKE 26.00"}, {"take 10 RAKE"}}, "V1 0 U1"},
    {average, {{"buy 1 RAKE 20.00", "buy 1 RAKE 9.00"}, {"find 20 RAKE"}}, "V1 0 U1"},
    {newest_first, {{"buy 20 RAKE 9.00", "buy 2 RAKE 9.00"}, {"return 130 RAKE"}}, "V1 0 U1"},
    // Sets that go back to their vendor cost what the bill's lines above have told of their parts.
    {average, {{"buy 3 GLOVES 14.10, -12 STARTER 40.00"}}, "0"},
    // However much was oversold, and on however many lines, the stock is what it was before all move again.
    {standard,
     {{"buy 20 GLOVES 11.37", "buy 20 STARTER 11.37"},
      {"sell 90 STARTER, 60 STARTER, 60 STARTER", "sell 60 STARTER, 60 STARTER, 60 STARTER"}},
     "0 1"},
    {standard, {{"take 60 GLOVES"}, {"find 20 RAKE 10.00"}, {"sell 130 STARTER, 12 RAKE"}}, "0"},
    {average,
     {{"buy 2 GLOVES 9.00, 60 GLOVES 9.00", "buy 60 GLOVES 9.00, 60 GLOVES 9.00"},
      {"sell 130 SHOVEL", "sell 130 STARTER"},
      {"buy 130 RAKE 1.41", "buy 130 RAKE 9.00"}},
     "2 1 0"},
    {average, {{"sell 130 SHOVEL 14.00, 7 STARTER", "sell 130 RAKE 14.00, 7 STARTER"}}, "0"},
    {average, {{"sell 90 RAKE 5.00", "sell 7 RAKE 5.00"}, {"sell 60 RAKE 14.00, 60 RAKE"}}, "V1 0 U1"},
    {average,
     {{"take 90 STARTER", "take 3 STARTER"},
      {"sell 60 SHOVEL, 1 STARTER 14.00, 130 RAKE 14.00, 60 RAKE",
       "sell 60 RAKE, 1 STARTER 14.00, 130 RAKE 14.00, 60 RAKE"}},
     "0 1"},
    {newest_first,
     {{"sell 10 RAKE", "sell 130 RAKE, 5 RAKE 14.00"}, {"sell 60 RAKE"}, {"buy 1 RAKE 9.00"}},
     "0"},
    // A bill for sets shares its cost by what their parts cost then.
    {oldest_first, {{"buy 10 GLOVES 9.00", "buy 10 GLOVES 2.00"}, {"buy 7 STARTER 40.00"}}, "V1 0 U1"},
    // What was filed before the company chose another method goes on by the former one.
    {average,
     {{"find 90 RAKE 26.00", "find 130 RAKE 26.00"}, {"value OLDEST"}, {"take 2 RAKE", "take 20 RAKE"}},
     "0 2"},
    {oldest_first, {{"buy 1 RAKE 9.00", "buy 2 RAKE 9.00"}, {"sell 130 RAKE"}, {"value REMOVALS"}}, "0"},
    // What a colleague has on his screen meanwhile follows as soon as he is done with it.
    {average, {{"buy 20 RAKE 260.00", "buy 20 RAKE 26.00"}, {"sell 3 RAKE"}, {"sell 5 RAKE"}}, "O2 0 F2"},
    {average,
     {{"sell 60 GLOVES 5.00", "sell 60 RAKE 5.00"}, {"sell 90 RAKE, 3 RAKE", "sell 3 RAKE, 3 RAKE"}},
     "O1 0 F1"},
    {average,
     {{"find 40 GLOVES 10.00", "find 7 GLOVES 10.00"}, {"value NEWEST"}, {"sell 20 GLOVES"}},
     "O2 0 F2"},
    {average,
     {{"take 7 SHOVEL", "take 7 RAKE"}, {"fetch 2 RAKE", "fetch 3 RAKE"}, {"buy 130 RAKE 11.37"}},
     "O2 1 0 F2"},
    {oldest_first,
     {{"find 3 GLOVES 260.00", "find 3 GLOVES 26.00"}, {"value AVERAGE"}, {"sell 60 GLOVES", "sell 60 RAKE"}},
     "O2 0 F2"},
    {oldest_first,
     {{"find 20 SHOVEL 10.00", "find 20 GLOVES 10.00"}, {"value AVERAGE"}, {"sell 7 SHOVEL", "sell 7 RAKE"}},
     "O2 0 F2"},
    {oldest_first,
     {{"buy 3 RAKE 11.37", "buy 3 RAKE 113.70"},
      {"value AVERAGE"},
      {"buy 9 RAKE 13.00", "buy 60 RAKE 13.00"},
      {"sell 3 RAKE"}},
     "O2 0 F2"},
    {average, {{"carry 130 RAKE"}, {"find 90 RAKE 26.00", "find 130 RAKE 26.00"}}, "O1 V0 U0 F1"},
    {set_by_hand,
     {{"fetch 60 RAKE"},
      {"value NEWEST"},
      {"take 130 RAKE"},
      {"find 7 RAKE 26.00"},
      {"carry 90 RAKE", "carry 1 RAKE"},
      {"sell 20 SHOVEL, 1 RAKE", "sell 20 GLOVES, 1 RAKE"}},
     "V0 O4 U0 F4 5"},
    // What was typed for goods that only go elsewhere stays, whatever they have cost.
    {oldest_first, {{"carry 90 RAKE 20.00", "carry 3 RAKE 20.00"}, {"fetch 7 RAKE 20.00"}}, "0"},
    {average, {{"buy 1 GLOVES 26.00", "buy 1 STARTER 26.00"}, {"fetch 3 RAKE 9.00"}}, "0"},
    // A closed year's sales and changes of stock keep what they have posted, and this year bears the rest.
    {oldest_first, {{"buy 20 RAKE 26.00", "buy 20 GLOVES 26.00"}, {"sell 110 RAKE"}}, "Y0 0"},
    {oldest_first, {{"sell 20 RAKE", "sell 10 RAKE"}, {"buy 20 RAKE 26.00"}, {"sell 100 RAKE"}}, "Y0 0"},
    {oldest_first,
     {{"buy 20 RAKE 260.00", "buy 20 RAKE 26.00"}, {"sell 112 RAKE"}, {"return 4 RAKE"}},
     "Y0 V0 U0 0"},
    {newest_first, {{"find 90 RAKE 26.00", "find 3 RAKE 26.00"}, {"carry 60 RAKE"}}, "Y0 0"},
    {oldest_first, {{"buy 20 RAKE 260.00", "buy 20 RAKE 26.00"}, {"take 112 RAKE"}}, "Y0 0"},
    {average, {{"buy 20 RAKE 260.00", "buy 20 RAKE 24.00"}, {"sell 60 STARTER"}}, "Y0 0"},
    {average, {{"buy 3 SHOVEL 9.00", "buy 3 STARTER 9.00"}, {"sell 1 RAKE"}}, "Y0 0"},
    {oldest_first,
     {{"sell 60 RAKE 260.00", "sell 60 RAKE 14.00"},
      {"return 3 RAKE", "return 20 RAKE"},
      {"return 26 RAKE", "return 30 RAKE"}},
     "Y0 2 0 1"},
};

// How a screen is told: "sell" and "return" are for BAKER, and so on.
struct deed {
  std::string verb, screen, number;  // where its number stands
  std::string begins, cost;          // a new one; where a cost or price is typed
};
const deed deeds[] = {{"sell", "NV", "NV", "enter BAKER\n", "click Costs\ngo UC"},
                      {"return", "ARMEMO", "NV", "enter BAKER\n", ""},
                      {"buy", "VB", "VB", "enter IRONWOOD\n", "go UP"},
                      {"take", "IC", "NO", "", "go UP"},
                      {"find", "IC", "NO", "", "go UP"},
                      {"carry", "IC", "NO", "", ""},
                      {"fetch", "IC", "NO", "", ""}};
const deed& deed_of(const std::string& document) {
  return *std::ranges::find(deeds, document.substr(0, document.find(' ')), &deed::verb);
}

std::string find_stored(const std::string& document, const std::string& number) {
  const deed& d = deed_of(document);
  return "open " + d.screen + "\ngo " + d.number + "\nenter " + number + "\nexpect @ = Select:\n";
}

bool is_carried(const std::string& document) {
  return document.starts_with("carry") || document.starts_with("fetch");
}

// `credited`: the number of the sale whose goods come back.
std::string steps_of(const std::string& document, const std::string& number = "",
                     const std::string& credited = "") {
  const deed& d = deed_of(document);
  std::string steps = number.empty() ? "open " + d.screen + '\n' + d.begins : find_stored(document, number);
  if (is_carried(document)) {
    const std::string goods = document.substr(d.verb.size() + 1), count = goods.substr(0, goods.find(' ')),
                      places[] = {" | RAKE", " | RAKE.YARD"};
    const bool is_back = d.verb == "fetch";
    const std::size_t cost = goods.find("RAKE ");
    return steps + "go QO:1\nenter " + count + places[is_back] + "\ngo QU:2\nenter " + count +
           places[!is_back] + '\n' +
           (cost == std::string::npos ? "" : "go UP:1\nenter " + goods.substr(cost + 5) + '\n');
  }
  static const std::regex parts(R"( ?(-?\d+) (\w+) ?(.*))");
  std::istringstream lines(document.substr(d.verb.size()));
  std::string line;
  for (int n = 1; std::getline(lines, line, ','); ++n) {
    std::smatch part;
    if (!std::regex_match(line, part, parts)) throw std::runtime_error(document);
    const std::string at = ":" + std::to_string(n) + "\nenter ", cost = part[3];
    steps += (d.verb == "find" ? "go QU" : "go QO") + at + part[1].str() + " | " + part[2].str() + '\n';
    if (cost.starts_with('@'))
      steps += "go UP" + at + cost.substr(1) + '\n';
    else if (!cost.empty())
      steps += d.cost + at + cost + '\n';
  }
  if (d.screen == "IC") steps += "go AC:2\nenter 5300\n";
  if (!credited.empty()) steps += "click Details\ngo TO\nenter " + credited + '\n';
  return steps;
}
const std::string done = filed + "press F9\n";

bool changes_method(const document& d) { return d.typed.starts_with("value"); }
std::string choose_method(const std::string& method) {
  return "open DEFAULTS\ngo COSTING\nenter " + method.substr(method.find(' ') + 1) +
         "\npress F10\nexpect menu\n";
}

std::string undo(const char* letter, const std::string& document, const std::string& number) {
  return find_stored(document, number) + undone(letter) + "press F9\n";
}

struct outcomes {
  outcome put_right, right_at_once;
  bool agree() const { return put_right == right_at_once; }
};

std::string correction(const document& d, const std::string& number, char deed) {
  const bool is_right = d.meant.empty();
  switch (deed) {
    case 'Y':
      return "today 01022027\nopen PERIOD\nenter 01012027\npress F10\nexpect menu\npass outside current "
             "period | Y\n";
    case 'V':
    case 'U': return undo(std::string(1, deed).c_str(), d.typed, number);
    case 'O':
      return is_right ? find_stored(d.typed, number) + "go DS:1\nenter Changed\n" : steps_of(d.meant, number);
    case 'F': return is_right ? "press F9\n" + told("Abandon", "Y") : done;
    default: return correction(d, number, is_right ? 'V' : 'O') + correction(d, number, is_right ? 'U' : 'F');
  }
}

struct written {
  std::string typed, meant;
  std::vector<std::string> numbers = {};
};
written written_by(const mistakes& m) {
  const std::string begins =
      "today 12302026\n"
      "pass have come back | Y\n"
      "pass Document is paid | Y\npass Credit is more | Y\npass came back with a credit memo | Y\n"
      "pass has a negative cost\n"
      "open INVENTORYAUX\nenter YARD | Behind the shop | Place\ngo ITEM:1\nenter RAKE\npress F10 F9\n";
  written all{begins, begins};
  std::string last_sale;
  std::map<std::string, int> next = {{"NV", 1001}, {"VB", 6001}, {"NO", 8501}};
  for (const document& d : m.documents) {
    if (changes_method(d)) {
      all.typed += choose_method(d.typed);
      all.meant += choose_method(d.typed);
      all.numbers.emplace_back();
      continue;
    }
    const std::string verb = deed_of(d.typed).verb, credited = verb == "return" ? last_sale : "";
    all.typed += steps_of(d.typed, "", credited) + done;
    all.meant += steps_of(d.meant.empty() ? d.typed : d.meant, "", credited) + done;
    all.numbers.push_back(std::to_string(next[deed_of(d.typed).number]++));
    if (verb == "sell") last_sale = all.numbers.back();
  }
  return all;
}

struct deed_on {
  char deed;  // '0': it is put right
  std::size_t document;
};
std::vector<deed_on> deeds_in(const std::string& text) {
  std::istringstream in(text);
  std::vector<deed_on> all;
  for (std::string word; in >> word;) {
    const bool has_letter = !std::isdigit(word[0]);
    all.push_back({has_letter ? word[0] : '0', std::stoul(word.substr(has_letter))});
  }
  return all;
}

outcomes played(const mistakes& m) {
  const written all = written_by(m);
  std::string corrected = all.typed;
  for (const auto& [deed, n] : deeds_in(m.deeds))
    corrected += correction(m.documents[n], all.numbers[n], deed);
  return {after(m.costing, corrected), after(m.costing, all.meant)};
}

void PrintTo(const mistakes& m, std::ostream* out) {
  *out << "{\"" << m.costing << "\", {";
  for (const document& d : m.documents) {
    *out << "{\"" << d.typed;
    if (!d.meant.empty()) *out << "\", \"" << d.meant;
    *out << "\"}, ";
  }
  *out << "}, \"" << m.deeds << "\"}";
}

struct choices {
  std::mt19937 dice;
  bool one_in(unsigned n) { return dice() % n == 0; }
  std::string one_of(const std::vector<std::string>& all) { return all[dice() % all.size()]; }
};

document of_one_line(choices& c, bool is_mistyped) {
  const std::string deed = c.one_of({"sell ", "sell ", "buy ", "take ", "find ", "carry ", "fetch "}),
                    item = is_carried(deed) ? "RAKE" : c.one_of({"RAKE", "RAKE", "GLOVES", "STARTER"}),
                    quantity = c.one_of({"1 ", "3 ", "7 ", "20 ", "60 ", "130 "});
  std::string price;
  if (is_carried(deed) && c.one_in(3)) price = c.one_of({" 9.00", " 20.00"});
  if (deed == "buy ") price = c.one_of({" 9.00", " 11.37", " 26.00"});
  if (deed == "find ") price = c.one_of({"", " 10.00", " 26.00"});
  if (deed == "sell " && c.one_in(6)) price = c.one_of({" 5.00", " 14.00"});
  const std::string meant = deed + quantity + item + price;
  if (!is_mistyped) return {meant};
  const std::string typed =
      !price.empty() && c.one_in(3)     ? deed + quantity + item + c.one_of({" 1.41", " 260.00"})
      : c.one_in(2) || is_carried(deed) ? deed + c.one_of({"2 ", "40 ", "90 "}) + item + price
                                        : deed + quantity + c.one_of({"GLOVES", "SHOVEL"}) + price;
  return typed == meant ? document{meant} : document{typed, meant};
}

// The other lines are right, and often for the same goods.
document document_by_chance(choices& c, bool is_mistyped) {
  document d = of_one_line(c, is_mistyped);
  const std::string right = d.meant.empty() ? d.typed : d.meant;
  const bool may_have_more = right.starts_with("buy") || right.starts_with("sell");
  while (may_have_more && c.one_in(3)) {
    std::string other = right;
    while (!c.one_in(2) || other.substr(0, 3) != right.substr(0, 3)) other = of_one_line(c, false).typed;
    const std::string line = "," + other.substr(other.find(' '));
    d.typed += line;
    if (!d.meant.empty()) d.meant += line;
  }
  return d;
}

// Some of what the last sale has sold. Nothing: there is none of one line, or another item was typed for it.
std::optional<document> memo_by_chance(choices& c, const std::vector<document>& documents) {
  static const std::regex one_line(R"(sell (\d+) (\w+)[ .\d]*)");
  const auto sale = std::find_if(documents.rbegin(), documents.rend(),
                                 [](const document& d) { return d.typed.starts_with("sell"); });
  std::smatch typed, meant;
  if (sale == documents.rend() || !std::regex_match(sale->typed, typed, one_line)) return {};
  if (!std::regex_match(sale->meant.empty() ? sale->typed : sale->meant, meant, one_line)) return {};
  if (typed[2] != meant[2]) return {};
  const int most = std::min(std::stoi(typed[1]), std::stoi(meant[1]));
  const auto some = [&] { return "return " + std::to_string(1 + c.dice() % most) + " " + typed[2].str(); };
  return document{some(), some()};
}

std::string method_by_chance(choices& c) {
  return c.one_of({"value OLDEST", "value NEWEST", "value AVERAGE", "value REMOVALS", "value STANDARD"});
}

// One after the other, but for a document that is void or on somebody's screen meanwhile. Nobody changes a
// sale while its memo is on one.
std::string deeds_by_chance(choices& c, const std::vector<document>& documents) {
  std::vector<std::size_t> left, voided, open;
  for (std::size_t n = 0; n < documents.size(); ++n)
    if (!changes_method(documents[n]) && (!documents[n].meant.empty() || c.one_in(2))) left.push_back(n);
  std::ranges::shuffle(left, c.dice);
  const bool has_memo =
      std::ranges::any_of(documents, [](const document& d) { return d.typed.starts_with("return"); });
  std::string deeds = c.one_in(4) ? "Y0" : "";
  const auto add = [&](const char* deed, std::vector<std::size_t>& from) {
    const std::size_t n = from.back();
    from.pop_back();
    deeds += (deeds.empty() ? "" : " ") + (deed + std::to_string(n));
    return n;
  };
  while (!left.empty() || !voided.empty() || !open.empty()) {
    std::ranges::shuffle(voided, c.dice);
    if (!open.empty() && (left.empty() || c.one_in(4)))
      add("F", open);
    else if (!voided.empty() && (left.empty() || c.one_in(4)))
      add("U", voided);
    else if (left.empty())
      continue;
    else if (!has_memo && open.empty() && c.one_in(4))
      open.push_back(add("O", left));
    else if (documents[left.back()].meant.empty())
      voided.push_back(add("V", left));
    else
      add("", left);
  }
  return deeds;
}

mistakes mistakes_by_chance(choices& c) {
  static const char* const rules[] = {oldest_first, newest_first, average, standard, set_by_hand};
  mistakes m{rules[c.dice() % std::size(rules)], {}, ""};
  const bool changes = c.one_in(2);
  for (std::size_t count = 2 + c.dice() % 5; m.documents.size() < count;) {
    const bool is_first = m.documents.empty();
    const auto memo = c.one_in(3) ? memo_by_chance(c, m.documents) : std::nullopt;
    if (changes && !is_first && c.one_in(4))
      m.documents.push_back({method_by_chance(c)});
    else
      m.documents.push_back(memo ? *memo : document_by_chance(c, is_first || c.one_in(2)));
  }
  m.deeds = deeds_by_chance(c, m.documents);
  return m;
}

// Without the documents that it fails without.
mistakes shortest(mistakes m) {
  for (std::size_t n = 0; n < m.documents.size();) {
    mistakes less{m.costing, m.documents, ""};
    less.documents.erase(less.documents.begin() + static_cast<std::ptrdiff_t>(n));
    for (const auto& [deed, document] : deeds_in(m.deeds))
      if (document != n)
        less.deeds +=
            (deed == '0' ? " " : std::string(" ") + deed) + std::to_string(document - (document > n));
    if (!less.deeds.empty() && !played(less).agree())
      m = less;
    else
      ++n;
  }
  return m;
}
}

TEST(mistyped_documents, leave_what_right_ones_would) {
  for (const mistakes& m : known) {
    const outcomes of = played(m);
    EXPECT_EQ(of.put_right, of.right_at_once) << testing::PrintToString(m);
  }
}

TEST(mistyped_documents, leave_what_right_ones_would_by_chance) {
  choices c{std::mt19937(static_cast<unsigned>(from_environment("TEST_SEED", 1)))};
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 0));
  do {
    const mistakes m = mistakes_by_chance(c);
    if (played(m).agree()) continue;
    const mistakes least = shortest(m);
    const outcomes of = played(least);
    EXPECT_EQ(of.put_right, of.right_at_once) << testing::PrintToString(least);
  } while (std::chrono::steady_clock::now() < end);
}

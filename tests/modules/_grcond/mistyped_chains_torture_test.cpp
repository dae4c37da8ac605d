// Seed is received, cleaned, blended and sold, one after the other, and something was mistyped that is put
// right later, on all documents that tell it by then. It comes to the same as without the mistake: what is
// stored, the journal, the lots and what they have cost.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run. What fails is told as a script.
#include <gtest/gtest.h>

#include "tests/fixtures/compared_documents.h"

namespace {

// What a clerk has in mind. Several documents may tell it, as the lot into which one puts seed that the next
// takes out.
struct told {
  std::string as;  // "lot": the chain's documents have a cell with that name
  std::vector<std::string> texts;
  enum { always, at_times } typed = always;
};

struct cell {
  std::string label, tells;
  const char* page = "";  // to turn to; "": the first
};

struct document {
  const char *screen, *number, *page;  // its number's label; the first page
  char letter;                         // of its number
  std::string begins = "";             // steps that are always right
  std::vector<cell> cells;
  bool follows = false;  // it is filed again when what it was made from was put right
};

struct chain {
  const char* name;
  std::vector<told> facts;
  std::vector<document> documents;
};

void PrintTo(const chain& c, std::ostream* out) { *out << c.name; }

// Lots that never had any seed
const std::pair<std::string, std::string> own_lots[] = {{"K1", "ALF301"},
                                                        {"K2", "ALF301"},
                                                        {"K3", "ALF301"},
                                                        {"K4", "WHT88"},
                                                        {"K5", "WHT88"},
                                                        {"K6", "PLOT1\ngo UNIT\nenter L"},
                                                        {"K7", "PLOT1\ngo UNIT\nenter L"}};

// Of what their chain's facts don't tell, nothing is typed.
const document receiving = {
    .screen = "RECEIVER",
    .number = "PN",
    .page = "Loads",
    .letter = 'R',
    .cells = {{"GC", "contract"}, {"IT:1", "raw lot"}, {"PL", "bin"}, {"NW:1", "net"}}};
const document paying = {
    .screen = "VB",
    .number = "VB",
    .page = "Invoice",
    .letter = 'B',
    .begins = "go NM\nenter HOLM | 1\n",
    .cells = {
        {"QO:1", "net"}, {"IN:1", "raw lot"}, {"UP:1", "grower's price"}, {"LOC:1", "bin", "Receiving"}}};
const document cleaning = {.screen = "PROCESS",
                           .number = "PN",
                           .page = "Seed",
                           .letter = 'P',
                           .cells = {{"PR", "process"},
                                     {"NA", "owner"},
                                     {"IF:1", "raw lot"},
                                     {"U1:1", "raw unit"},
                                     {"QF:1", "raw quantity"},
                                     {"FLO:1", "bin"},
                                     {"AF:1", "raw cost"},
                                     {"IT:1", "clean lot"},
                                     {"U2:1", "clean unit"},
                                     {"QT:1", "clean quantity"},
                                     {"TLO:1", "place"},
                                     {"AT:1", "clean cost"},
                                     {"TH:1", "clean package"},
                                     {"G3:1", "clean account", "Accounts"}}};
const document blending = {.screen = "BLEND",
                           .number = "PN",
                           .page = "Blend",
                           .letter = 'M',
                           .cells = {{"IF:1", "clean lot"},
                                     {"QF:1", "blended quantity"},
                                     {"FP:1", "clean package"},
                                     {"FLO:1", "place"},
                                     {"IF:2", "other lot"},
                                     {"QF:2", "other quantity"},
                                     {"IT:1", "blend"},
                                     {"QT:1", "finished quantity"},
                                     {"TP:1", "blend package"},
                                     {"TLO:1", "blend place"}}};
const document composing = {.screen = "COMPOSE",
                            .number = "PN",
                            .page = "Packet",
                            .letter = 'K',
                            .cells = {{"IT:1", "packet"},
                                      {"QT:1", "packets"},
                                      {"IF:1", "clean lot"},
                                      {"QF:1", "packed quantity"},
                                      {"FH:1", "clean package"},
                                      {"FLO:1", "place"},
                                      {"IF:2", "beside"},
                                      {"QF:2", "pieces"},
                                      {"TH:1", "packet package"},
                                      {"TLO:1", "packet place"}}};
document sale_of(const std::string& lot, const std::string& package, const std::string& place) {
  return {.screen = "NV",
          .number = "NV",
          .page = "Sale",
          .letter = 'S',
          .cells = {{"NA", "customer"},
                    {"QO:1", "sold quantity"},
                    {"IN:1", lot},
                    {"UP:1", "price"},
                    {"DE:1", "words"},
                    {"PK:1", package, "Shipping"},
                    {"LOC:1", place, "Shipping"}}};
}

// The first line that comes out isn't charged.
const document cleaning_for_customer = {.screen = "PROCESS",
                                        .number = "PN",
                                        .page = "Seed",
                                        .letter = 'P',
                                        .begins = "go PR\nenter 1,K\ngo IT:1\nenter ALF301.K3 | 50\n",
                                        .cells = {{"NA", "owner"},
                                                  {"IF:1", "raw lot"},
                                                  {"QF:1", "raw quantity"},
                                                  {"AF:1", "raw cost"},
                                                  {"IT:2", "clean lot"},
                                                  {"U2:2", "clean unit"},
                                                  {"QT:2", "clean quantity"}}};
const document charging = {
    .screen = "NV",
    .number = "NV",
    .page = "Sale",
    .letter = 'S',
    .begins = "click Details\ngo PRO\nenter P1\nclick Sale\n",
    .cells = {{"NA", "owner"}, {"IN:1", "clean lot"}, {"UP:1", "price"}, {"DE:1", "words"}},
    .follows = true};

const std::vector<told> of_sale = {{"customer", {"RUSK", "PINE"}},
                                   {"sold quantity", {"4", "2"}},
                                   {"price", {"4.00", "5.50"}, told::at_times},
                                   {"words", {"As agreed", "Blue"}, told::at_times}};
const std::vector<told> of_cleaning = {{"process", {"1,K", "1", "D"}},
                                       {"owner", {"RUSK", "LINDEN"}, told::at_times},
                                       {"raw quantity", {"500", "800"}},
                                       {"raw cost", {"1.90", "2.20"}, told::at_times},
                                       {"clean lot", {"ALF301.K1", "ALF301.K2"}},
                                       {"clean quantity", {"400", "500"}},
                                       {"clean package", {"50LB BAG", "25LB BAG"}, told::at_times},
                                       {"clean cost", {"2.50", "3.00"}, told::at_times},
                                       {"clean account", {"1220", "1200"}, told::at_times},
                                       {"place", {"WH1", "WH2"}, told::at_times}};
std::vector<told> all_of(std::vector<told> facts, const std::vector<std::vector<told>>& more) {
  for (const std::vector<told>& m : more) facts.insert(facts.end(), m.begin(), m.end());
  return facts;
}

const chain chains[] = {
    {"load_that_is_paid_and_cleaned",
     all_of({{"contract", {"3001", "3002"}},
             {"raw lot", {"ALF301.K3"}},
             {"bin", {"WH1", "WH2"}, told::at_times},
             {"net", {"5000", "8000"}},
             {"grower's price", {"1.50", "2.50"}}},
            {of_cleaning}),
     {receiving, paying, cleaning}},
    {"cleaned_and_sold",
     all_of({{"raw lot", {"ALF301.A25", "ALF301.A26"}}}, {of_cleaning, of_sale}),
     {cleaning, sale_of("clean lot", "clean package", "place")}},
    {"cleaned_and_charged",
     {{"owner", {"RUSK", "LINDEN"}},
      {"raw lot", {"CLV12.C3", "BRM40.B7"}},
      {"raw quantity", {"500", "800"}},
      {"raw cost", {"1.90", "2.20"}, told::at_times},
      {"clean lot", {"ALF301.A25", "ALF301.A26"}},
      {"clean quantity", {"400", "300"}},
      {"clean unit", {"L", "B"}, told::at_times},
      {"price", {"4.00", "5.50"}, told::at_times},
      {"words", {"As agreed", "Blue"}, told::at_times}},
     {cleaning_for_customer, charging}},
    {"wheat_cleaned_and_sold",
     all_of({{"process", {"1,K", "1", "D"}},
             {"raw lot", {"WHT88.W1-R", "WHT88.W2"}},
             {"raw quantity", {"500", "800"}},
             {"raw unit", {"L", "B"}, told::at_times},
             {"clean lot", {"WHT88.K4", "WHT88.K5"}},
             {"clean quantity", {"400", "500"}},
             {"clean unit", {"L", "B"}, told::at_times}},
            {of_sale}),
     {cleaning, sale_of("clean lot", "clean package", "place")}},
    {"cleaned_packed_and_sold",
     all_of({{"raw lot", {"ALF301.A25", "ALF301.A26"}},
             {"packet", {"PLOT1.K6", "PLOT1.K7"}},
             {"packets", {"50", "40"}},
             {"packed quantity", {"200"}},
             {"beside", {"BAG50.24", "INOC4.2026"}},
             {"pieces", {"50", "100"}},
             {"packet place", {"WH1", "WH2"}, told::at_times}},
            {of_cleaning, of_sale}),
     {cleaning, composing, sale_of("packet", "packet package", "packet place")}},
    {"cleaned_blended_and_sold",
     all_of({{"raw lot", {"ALF301.A25", "ALF301.A26"}},
             {"blended quantity", {"300", "200"}},
             {"other lot", {"CLV12.C3", "BRM40.B7"}},
             {"other quantity", {"100", "200"}},
             {"blend", {"PLOT1.K6", "PLOT1.K7"}},
             {"finished quantity", {"390", "290"}, told::at_times},
             {"blend package", {"50LB BAG", "25LB BAG"}, told::at_times},
             {"blend place", {"WH1", "WH2"}, told::at_times}},
            {of_cleaning, of_sale}),
     {cleaning, blending, sale_of("blend", "blend package", "blend place")}},
};

constexpr char may_hear[] =
    "pass Customer has Prebuy\npass Calculate a discount | N\npass below cost\npass exceed | Y\n"
    "pass prohibited\npass ORGANIC\npass more of\npass was taken at another cost\npass at its former cost\n"
    "pass are taken | Y\npass Split this line | N\npass Correct them | Y\npass has cost what it should\npass "
    "for a receiver's load | Y\npass for this seed\npass was put right | Y\n";

struct work {
  std::vector<typed_text<told>> texts;
  std::size_t put_right;  // when so many documents are filed
};

struct mistyped_chains : testing::TestWithParam<chain>, compared_documents {
  const chain& kind = GetParam();

  mistyped_chains() : compared_documents("seed") {
    std::string steps = "pass exceed | Y\nopen GROWERCONTRACT\n";
    for (const char* price : {"1.50", "2.50"})
      steps += std::string("enter HOLM\ngo QO:1\nenter 1000000 | ALF301\ngo UC:1\nenter ") + price +
               "\npress F10\nexpect NM empty\n";
    steps += "press F9\nopen LOT\n";
    for (const auto& [lot, variety] : own_lots)
      steps += "enter " + lot + " | " + variety + "\npress F10\nexpect @ = Filed. Add:\n";
    EXPECT_EQ(company.play(steps + "press F9\n"), "");
    // An emptied lot keeps its last cost, and an invoice the analysis that the customer was told.
    also_left_out = {"LOT COST_BEFORE", "LOT FIRST_COST", "LOT OTHER_COST", "NV GERMINATION",
                     "NV PURITY",       "NV PLS_SHARE",   "NV UNIT_COST"};
    keep();
  }

  static std::string find(const document& d) {
    return std::string("open ") + d.screen + "\ngo " + d.number + "\nenter " + d.letter + "1\n";
  }
  static std::string left() { return "press F10\nexpect @ = Add:\nclose\n"; }
  static std::string typed_at(const document& d, const cell& c, const std::string& text) {
    const std::string steps = "go " + c.label + "\npress End Shift+Home\nenter " + text + '\n';
    return *c.page ? std::string("click ") + c.page + '\n' + steps + "click " + d.page + '\n' : steps;
  }
  enum class telling { right, wrong, what_was_wrong };
  static std::string told_on(const document& d, const work& w, telling how) {
    std::string steps;
    for (const cell& c : d.cells)
      for (const typed_text<told>& t : w.texts) {
        const bool is_mistyped = !t.mistake.empty();
        if (t.into->as == c.tells && (is_mistyped || how != telling::what_was_wrong))
          steps += typed_at(d, c, is_mistyped && how == telling::wrong ? t.mistake : t.text);
      }
    return steps;
  }
  static std::string put_right(const document& d, const work& w) {
    const std::string steps = told_on(d, w, telling::what_was_wrong);
    return steps.empty() && !d.follows ? "" : find(d) + "expect @ = Select:\n" + steps + left();
  }
  // All that was made or sold costs what its seed did.
  static std::string followed() {
    std::string steps = "open LOTCOST\n";
    for (int round = 0; round < 2; ++round) {
      for (const auto& [lot, variety] : own_lots) steps += "go LOT\nenter " + lot + "\npress F7\n";
      steps += "go LOT\nenter A25\npress F7\ngo LOT\nenter A26\npress F7\n";
    }
    return steps + "press F9\n";
  }
  std::string done(const work& w, std::size_t wrong_ones) const {
    std::string steps = may_hear;
    for (std::size_t n = 0; n < kind.documents.size(); ++n) {
      const document& d = kind.documents[n];
      steps += find(d) + d.begins + told_on(d, w, n < wrong_ones ? telling::wrong : telling::right) + left();
      for (std::size_t wrong = 0; n + 1 == wrong_ones && wrong <= n; ++wrong)
        steps += put_right(kind.documents[wrong], w);
    }
    return steps + followed();
  }

  std::vector<work> any_work() {
    work w{{}, 1 + static_cast<std::size_t>(roll(kind.documents.size()))};
    for (const told& t : kind.facts)
      if (t.typed == told::always || !roll(3)) w.texts.push_back({&t, 0, t.texts[roll(t.texts.size())], ""});
    typed_text<told>& wrong = w.texts[roll(w.texts.size())];
    std::vector<std::string> others = wrong.into->texts;
    std::erase(others, wrong.text);
    if (others.empty()) return any_work();
    wrong.mistake = others[roll(others.size())];
    return {w};
  }
};

TEST_P(mistyped_chains, that_are_put_right_change_nothing) {
  play_by_chance([&] { return any_work(); },
                 [&](const std::vector<work>& all) {
                   return differences(done(all[0], 0), done(all[0], all[0].put_right));
                 },
                 [&](const std::vector<work>& all) { return done(all[0], all[0].put_right); });
}

INSTANTIATE_TEST_SUITE_P(in_any, mistyped_chains, testing::ValuesIn(chains),
                         [](const auto& kind) { return std::string(kind.param.name); });

}

// Goods that three stations buy, sell, count and carry from place to place at once lie where the documents
// say that stand in the end. With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run.
#include <chrono>

#include "tests/fixtures/at_stations.h"
#include "tests/fixtures/clerks/clerk.h"

namespace {

struct deed {
  const char *screen, *number, *whom;  // labels of the first two, and a vendor or customer
  int sign;                            // of what it does to its place
  bool carries;                        // to the other place
};
constexpr deed deeds[] = {{"NV", "NV", "CASH", -1, false},
                          {"VB", "VB", "IRONWOOD", 1, false},
                          {"IC", "NO", nullptr, -1, false},
                          {"IC", "NO", nullptr, -1, true}};

struct places : invoice {
  std::mt19937 dice{static_cast<unsigned>(from_environment("TEST_SEED", 1))};
  figures expected;  // "RAKE.YARD"
  int last_number = 9000;

  int roll(int sides) { return static_cast<int>(dice() % static_cast<unsigned>(sides)); }

  void put_goods_there() {
    ASSERT_EQ(company.play("open INVENTORYAUX\nenter YARD | Yard | Place\ngo ITEM:1\nenter RAKE | GLOVES\n"
                           "press F10\nexpect CODE empty\nenter HALL | Hall | Place\ngo ITEM:1\n"
                           "enter RAKE | GLOVES\npress F10\nexpect CODE empty\npress F9\nopen IC\n"
                           "go QU:1\nenter 90000 | RAKE.YARD\ngo QU:2\nenter 90000 | RAKE.HALL\ngo QU:3\n"
                           "enter 90000 | GLOVES.YARD\ngo QU:4\nenter 90000 | GLOVES.HALL\ngo AC:5\n"
                           "enter 5300\n" +
                           filed),
              "");
    for (const char* name : {"RAKE.YARD", "RAKE.HALL", "GLOVES.YARD", "GLOVES.HALL"})
      expected[name] = 90000 * quantity_one;
  }

  // Filed, and then put right, voided, or voided and brought back.
  std::string document() {
    const deed& d = deeds[roll(std::size(deeds))];
    const std::string item = roll(2) ? "RAKE" : "GLOVES", place = roll(2) ? ".YARD" : ".HALL",
                      other = place == ".YARD" ? ".HALL" : ".YARD",
                      asked_for = std::string("open ") + d.screen + "\ngo " + d.number + "\nenter " +
                                  std::to_string(++last_number) + "\n",
                      shown = asked_for + "expect @ = Select:\n", done = "expect @ = Add:\npress F9\n";
    const auto typed = [&](int quantity) {
      const std::string many = std::to_string(quantity) + " | " + item;
      std::string steps = "go QO:1\nenter " + many + place + "\n";
      if (d.carries) steps += "go QU:2\nenter " + many + other + "\n";
      if (!d.whom && !d.carries) steps += "go AC:2\nenter 5300\n";
      return steps + filed + "press F9\n";
    };
    const int mistyped = 1 + roll(9), right = 1 + roll(9);
    std::string steps = asked_for;
    if (d.whom) steps += std::string("go NM\nenter ") + d.whom + "\n";
    steps += typed(mistyped);
    amount counts = mistyped;
    switch (roll(4)) {
      case 0: break;
      case 1:
        steps += shown + typed(right);
        counts = right;
        break;
      case 2:
        steps += shown + undone("V") + done;
        counts = 0;
        break;
      default: steps += shown + undone("V") + done + shown + undone("U") + done;
    }
    expected[item + place] += d.sign * counts * quantity_one;
    if (d.carries) expected[item + other] += counts * quantity_one;
    return steps;
  }

  void expect_goods_where_documents_say() const {
    figures lies, held, counted;
    for (const char* number : {"RAKE", "GLOVES"})
      for (const get::stock_entry& e : get::stock_of(read(T_ITEM, number).get()))
        if (e.of.location) {
          add(lies, std::string(number) + "." + name_of(T_AUX, e.of.location), e.quantity);
          add(held, name_of(T_AUX, e.of.location), e.quantity);
        }
    for (const char* place : {"YARD", "HALL"}) counted[place] = mark_count(read(T_AUX, place).get());
    EXPECT_EQ(lies, expected);
    EXPECT_EQ(counted, held);
  }
};

}

TEST_F(places, have_what_documents_of_three_stations_have_left_there) {
  constexpr int stations = 3, documents = 5;
  const std::string may_hear = "pass Document is paid | Y\n";
  put_goods_there();
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(from_environment("TEST_SECONDS", 0));
  do {
    std::string steps[stations];
    for (std::string& all : steps)
      for (int n = 0; n < documents; ++n) all += document();
    EXPECT_EQ(at_stations(stations, [&](int n) { return company.play(may_hear + steps[n - 1]); }),
              std::vector<std::string>(stations));
    expect_goods_where_documents_say();
    if (HasFailure()) std::cout << steps[0] << "---\n" << steps[1] << "---\n" << steps[2];
  } while (!HasFailure() && std::chrono::steady_clock::now() < end);
}

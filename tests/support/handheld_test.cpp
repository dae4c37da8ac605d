// The terminals' dialogue, on a few boxes.
#include "handheld/handheld.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

namespace {

struct few_boxes : box_books {
  std::map<std::string, box_document> documents;
  std::map<int, std::string> packers;

  few_boxes() {
    documents["O100"] = {true, "100", "FASTLANE", std::vector<bool>(3), std::vector<bool>(3)};
    documents["I200"] = {false, "200", "COOLHAUL", std::vector<bool>(1), std::vector<bool>(1)};
  }
  std::string language_of(const std::string& login) override {
    return login == "KIM" ? "E" : login == "ANA" ? "S" : "";
  }
  std::optional<box_document> find(bool order, const std::string& number) override {
    const auto found = documents.find((order ? "O" : "I") + number);
    return found == documents.end() ? std::nullopt : std::optional(found->second);
  }
  bool mark(const box_document& d, int box, box_mark what) override {
    box_document& own = documents[d.is_order ? "O100" : "I200"];
    own.packed[box - 1] = true;
    if (what == box_mark::loaded) own.loaded[box - 1] = true;
    return true;
  }
  bool put_packer(const box_document&, int box, const std::string& who) override {
    packers[box] = who;
    return true;
  }
};

struct handhelds : testing::Test {
  few_boxes books;
  handheld_dialogue terminals;

  // Each step is what a worker types or scans, and a part of what he then sees.
  void play(char id, std::initializer_list<std::pair<std::string, const char*>> steps) {
    for (const auto& [typed, seen] : steps)
      EXPECT_NE(terminals.answer(id + typed + "\r", books).find(seen), std::string::npos) << typed;
  }
};

TEST_F(handhelds, boxes_are_scanned_packed_loaded_and_looked_for) {
  play('3', {{"", "Enter Login"},
             {"", "Enter Login"},
             {"BOB", "Login Error"},
             {"KIM", "MAKE A SELECTION"},
             {"9", "@V22"},
             {"1", "SCAN BOXES"},
             {box_code(true, "100", 2), "Scan Packer"},
             {"P11", "Scan Box"},
             {box_code(true, "100", 2), "already scanned"},
             {box_code(true, "100", 4), "Not order/invoice"},
             {box_code(true, "100", 0), "Not order/invoice"},
             {"*X-100:1", "Not order/invoice"},
             {"", "MAKE A SELECTION"},
             {"1", "SCAN BOXES"},
             {box_code(true, "100", 3), "Scan Packer"},
             {box_code(true, "100", 3), "already scanned"},
             {"", "MAKE A SELECTION"},
             {"3", "CHECK LABEL"},
             {box_code(true, "100", 1), "Pack:1@3,1,0,Ship: All Are Missing"},
             {"", "MAKE A SELECTION"},
             {"2", "SCAN PALLET"},
             {box_code(true, "100", 1), "SCAN PALLET"},
             {box_code(false, "200", 1), "@V26"}});
  EXPECT_EQ(books.packers[2], "P11");
  EXPECT_TRUE(books.documents["I200"].loaded[0]);
}

TEST_F(handhelds, warn_of_a_truckers_box_on_a_pallet_that_was_begun_without_one) {
  books.documents["O100"].reference = "";
  play('3', {{"", "Login"},
             {"KIM", "SELECTION"},
             {"2", "SCAN PALLET"},
             {box_code(true, "100", 1), "SCAN PALLET"},
             {box_code(false, "200", 1), "@V26"}});
}

TEST_F(handhelds, each_has_its_own_worker_and_language_and_half_a_message_waits_for_its_rest) {
  play('0', {{"", "Login"}, {"ANA", "OPCIONES"}});
  play('G', {{"", "Login"}, {"KIM", "SELECTION"}});
  EXPECT_EQ(terminals.answer("01\rG", books).substr(0, 4), "0@C2");
  EXPECT_EQ(terminals.answer("3\r", books)[0], 'G');
  EXPECT_EQ(terminals.answer("H1\r" + std::string(500, '1') + "\r", books), "");
}

TEST_F(handhelds, noise_on_the_line_does_no_harm) {
  std::mt19937 random(106);
  const char usual[] = "0123\r\r:*O-I100KIM\x0E\x0F\x16\x1B";
  for (int n = 0; n < 20000; ++n) {
    std::string noise;
    for (int length = random() % 30; length > 0; --length)
      noise += random() % 8 ? usual[random() % (sizeof usual - 1)] : static_cast<char>(random());
    terminals.answer(noise, books);
  }
}

}

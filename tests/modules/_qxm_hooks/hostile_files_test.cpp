// The folder in which partners put their files is open to whoever has that log-in.
#include <random>

#include "exchange/exchange.h"
#include "tables/inventory.h"
#include "tests/fixtures/flower_trade.h"
#include "tests/fixtures/reports.h"

namespace {

// Each test puts files where a partner's would arrive, lets the nursery's station run, and then
// looks at its messages, its folders and its books. The path is taken from the nursery, so that
// member has to stay in front of it.
struct updates_folder : testing::Test {
  sample_company nursery{"nursery"};
  std::filesystem::path updates = nursery.folder / "ftp/updates";
  updates_folder() { flower_trade::set_station(nursery, "NUR FAX"); }
  // The stream is a temporary, closed at the end of the statement, so the file is complete before
  // a station plays.
  void put(const char* name, const std::string& bytes) const { std::ofstream(updates / name) << bytes; }
};

TEST_F(updates_folder, what_cannot_be_used_is_told_once_and_put_aside_and_the_rest_arrives) {
  exchange_file items{exchange_kind::inventory};
  items.record.put(1, 1, "NEW");
  // The escape character must vanish and the braces must become round ones, as the description
  // read at the end shows.
  items.record.put(2, 1, "Strange\x1B {{b=/etc/passwd}}");
  items.record.put(1, 2, "LOOP");
  items.record.put(14, 2, "LOOP^ROSE-RED");  // a component of itself
  items.record.put(13, 2, "../../../../etc/passwd");
  put("A1I.KEL", exchange_bytes(items));
  put("B2P.KEL", exchange_bytes(items).substr(0, 60));
  // A file cut short could still be arriving. An hour without a change makes it one that won't be
  // completed, so it is refused and not waited for.
  std::filesystem::last_write_time(updates / "B2P.KEL",
                                   std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
  put("C3.KEL", exchange_bytes({exchange_kind::shipped}));  // for the marketer alone
  // 13 characters and 47 zeros make 60 bytes, as many as in the shortened file above, but with
  // nothing of an exchange file in them.
  put("F4.KEL", std::string("/bin/sh -c ls").append(47, '\0'));
  exchange_file price{exchange_kind::inventory};
  price.record.put(1, 1, "ROSE-RED");
  price.record.put(5, 1, "12.50");  // it would cost less than a cent
  put("G5I.KEL", exchange_bytes(price));
  exchange_file order{exchange_kind::order};
  for (const auto& [field, text] : {std::pair{1, "QX7-01"}, {10, "ROSE-RED"}, {11, "2O"}})  // a letter
    order.record.put(field, 1, text);
  put("B8P.KEL", exchange_bytes(order));
  // The same order is used again, with the former mistake put right each time, so that every file
  // is refused for a single reason.
  order.record.put(11, 1, "20");
  order.record.put(4, 1, "13022027");  // a month too many
  put("B9P.KEL", exchange_bytes(order));
  order.record.put(4, 1, "");
  order.record.put(11, 2, "5");  // of what?
  put("BAP.KEL", exchange_bytes(order));
  EXPECT_EQ(nursery.play("message 7 files have arrived that can't be used\nanswer\nwait 1500"), "");
  // A second run without any message: what was refused has been moved away and isn't told again.
  EXPECT_EQ(nursery.play("wait 1500"), "");
  EXPECT_EQ(files_in(updates), (std::vector<std::string>{"refused", "taken"}));
  EXPECT_EQ(
      files_in(updates / "refused"),
      (std::vector<std::string>{"B2P.KEL", "B8P.KEL", "B9P.KEL", "BAP.KEL", "C3.KEL", "F4.KEL", "G5I.KEL"}));
  EXPECT_EQ(nursery.check(), "");
  nursery.open();
  const auto item = [](const char* number) {
    return get::read(T_ITEM, get::find_exact(T_ITEM, inventory::index::number, number));
  };
  EXPECT_STREQ(occ_text(item("NEW").get(), inventory::text::description, 1), "Strange ((b=/etc/passwd))");
  // LOOP itself has been filed. Only the component that named its own item was left out.
  EXPECT_EQ(occ_count_values(item("LOOP").get(), inventory::value::components), 0);
}

// Another program than ours writes it in its place, over a slow line.
TEST_F(updates_folder, a_file_whose_end_is_still_to_come_is_waited_for) {
  exchange_file items{exchange_kind::inventory};
  items.record.put(1, 1, "NEW");
  items.record.put(2, 1, "Fern");
  std::ofstream slow(updates / "A1I.KEL");
  // Without the flush the 30 bytes could stay in the stream's buffer, and the station would see an
  // empty file.
  slow << exchange_bytes(items).substr(0, 30) << std::flush;
  EXPECT_EQ(nursery.play("wait 2500"), "");
  // The stream is still open when the item is expected, so it is the contents that tell that the
  // file is complete.
  slow << exchange_bytes(items).substr(30) << std::flush;
  EXPECT_EQ(nursery.play("wait 1500\nopen INVENTORY\nenter NEW\nexpect NAME = Fern"), "");
}

// A star asks for a list where a clerk types it, and braces are markup.
TEST_F(updates_folder, the_texts_of_an_order_are_only_texts) {
  exchange_file order{exchange_kind::order};
  const std::pair<int, const char*> fields[] = {{1, "QX7-01"}, {6, "*"},         {7, "*"},         {8, "*"},
                                                {9, "*"},      {10, "ROSE-RED"}, {11, "2"},        {13, "*"},
                                                {14, "*"},     {17, "*"},        {18, "{{b=a}}*"}, {19, "*"},
                                                {22, "*"},     {24, "900"},      {25, "*"}};
  for (const auto& [field, text] : fields) order.record.put(field, 1, text);
  ASSERT_EQ(nursery.play("open KO\ngo NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN\npress F10"),
            "");  // to be listed
  put("B7P.KEL", exchange_bytes(order));
  EXPECT_EQ(nursery.play(R"(
message An order is pending
answer A
message FTP: An error
answer
expect screen QXF_POPUP_2
press F9
open KO
go KO
enter QX7-01
expect IN:1 = ROSE-RED
expect DS:1 = ((b=a))*
expect UP:1 = 9.00
expect IN:2 empty
)"),
            "");
}

// The nursery's own customers keep their orders, whatever number one arrives with.
TEST_F(updates_folder, an_order_never_takes_the_place_of_another_customers) {
  exchange_file order{exchange_kind::order};
  for (const auto& [field, text] : {std::pair{1, "2001"}, {10, "ROSE-RED"}, {11, "2"}})
    order.record.put(field, 1, text);
  // The nursery's own order comes first and gets the number 2001, the very one that the file
  // carries.
  ASSERT_EQ(nursery.play("open KO\ngo NM\nenter FARMSTND | PO-5 | 2 | CASE-SUN\npress F10"), "");
  put("B7P.KEL", exchange_bytes(order));
  EXPECT_EQ(nursery.play("message that of an order of FARMSTND\nanswer\nopen KO\ngo KO\nenter 2001\n"
                         "expect NM = FARMSTND\nexpect IN:1 = CASE-SUN"),
            "");
}

// Nor would it be the marketer's order without some of its lines.
TEST_F(updates_folder, an_order_with_more_lines_than_the_screen_takes_is_not_filed) {
  exchange_file order{exchange_kind::order};
  order.record.put(1, 1, "QX7-01");
  for (int line = 1; line <= 501; ++line) {
    order.record.put(10, line, "ROSE-RED");
    order.record.put(11, line, "1");
    order.record.put(19, line, "01");
  }
  put("B7P.KEL", exchange_bytes(order));
  EXPECT_EQ(nursery.play("message and 481 more\nanswer A\nmessage Line 501 can't be taken\nanswer\n"
                         "open KO\ngo KO\nenter QX7-01\nexpect NM empty"),
            "");
}

// Each run ends as it should, whatever the files hold.
TEST_F(updates_folder, damaged_files_harm_no_station) {
  // The fixed seed gives the same damage in every run, so that a failure can be repeated.
  std::mt19937 random(22104);
  exchange_file order{exchange_kind::order};
  for (int field = 1; field <= 25; ++field) order.record.put(field, 1, std::to_string(field * 1000));
  for (int n = 0; n < 12; ++n) {
    std::string bytes = exchange_bytes(order);
    // Over the 12 files this byte takes each value from 1 to 6 twice.
    bytes[6] = static_cast<char>(1 + n % 6);
    // Up to 7 bytes are changed, from byte 32 on, so that the damage is in what follows the
    // beginning of the file. The bytes must be more than 32, or the remainder would be taken by
    // zero.
    for (int changes = random() % 8; changes > 0; --changes)
      bytes[32 + random() % (bytes.size() - 32)] = static_cast<char>(random());
    put(("A" + std::to_string(n) + ".KEL").c_str(), bytes);
  }
  // Which messages come depends on the damage, so each of them may come or stay away.
  std::string steps =
      "pass can't be used\npass can't be taken\npass can't be filed\npass An order is | W\n"
      "pass Name a label\nsign on ANNA secret\n";
  for (int n = 0; n < 20; ++n) steps += "wait 200\n";  // a message is closed between two steps
  std::ofstream(nursery.folder / "damaged.script") << steps;
  EXPECT_EQ(nursery.run("--script damaged.script company.dat"), "");
  EXPECT_EQ(nursery.check(), "");
}

}

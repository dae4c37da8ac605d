// Files from partners are somebody else's: whatever they hold, reading them ends with texts or with nothing.
#include "exchange/exchange.h"

#include <random>

#include "tests/fixtures/ftp_server.h"
#include "tests/fixtures/print_service.h"

namespace {

exchange_file order() {
  exchange_file f{exchange_kind::order};
  f.record.put(1, 1, "QX100-01");
  f.record.put(10, 1, "ROSE-RED");
  f.record.put(10, 3, "CASE-SUN");
  return f;
}

TEST(exchange, a_file_reads_back_as_it_was_written) {
  const std::string bytes = exchange_bytes(order());
  const auto read = read_exchange(bytes);
  ASSERT_TRUE(read);
  EXPECT_EQ(read->kind, exchange_kind::order);
  EXPECT_EQ(read->record.text(1), "QX100-01");
  EXPECT_EQ(read->record.whole(10, ','), "ROSE-RED,,CASE-SUN");
  exchange_file answer{exchange_kind::answer};
  answer.order = "QX100-01";
  answer.answer = 'A';
  const std::string fixed = exchange_bytes(answer);
  // An answer has a fixed length of 32 bytes, yet its order number must come back as the bare 8
  // characters, without filling.
  EXPECT_EQ(fixed.size(), 32u);
  EXPECT_EQ(read_exchange(fixed)->order + read_exchange(fixed)->answer, "QX100-01A");
}

TEST(exchange, received_texts_carry_no_markup_and_no_keys) {
  exchange_file f = order();
  // Double braces turn into double parentheses, the escape and the carriage return vanish, and a
  // space parts the two opening brackets. Dropping the control characters mustn't leave a "[["
  // behind.
  f.record.put(2, 1, "{{c=red}}Rose\x1B\r[[hidden]]");
  EXPECT_EQ(read_exchange(exchange_bytes(f))->record.text(2), "((c=red))Rose[ [hidden]]");
}

TEST(exchange, damaged_files_are_refused_or_read_within_their_bounds) {
  // The fixed seed gives the same damage on each run, so a failure can be repeated.
  std::mt19937 random(22);
  const std::string sound = exchange_bytes(order());
  // Odd rounds damage only the first 40 bytes, even rounds any place, with one to six changes
  // each. About a third of the files are then cut short, possibly to nothing.
  for (int n = 0; n < 20000; ++n) {
    std::string bytes = sound;
    for (int changes = 1 + random() % 6; changes > 0; --changes)
      bytes[random() % (n % 2 ? 40 : bytes.size())] = static_cast<char>(random());
    if (random() % 3 == 0) bytes.resize(random() % bytes.size());
    const std::string exact(bytes);  // no spare byte behind it
    const auto read = read_exchange(exact);
    // A refused file skips this loop, as either outcome is accepted. The bound is twice the file
    // because reading can lengthen a text: "[[" comes back as "[ [".
    for (int field = 1; read && field <= 40; ++field)
      ASSERT_LE(read->record.whole(field).size(), 2 * exact.size());
  }
}

TEST(exchange, numbers_become_names_that_lead_nowhere_else) {
  // Each dot and slash becomes an underscore, so "../../" gives six of them and no path is left.
  EXPECT_EQ(file_name_of("../../etc/passwd"), "______etc_passwd");
  EXPECT_EQ(site_of("ftp://flowers.example:2121,box,carvosta").host, "flowers.example:2121");
}

// Two stations look at the same folder. What one of them has claimed the other passes over, also when a newer
// file of that name arrives meanwhile.
TEST(exchange, a_file_is_taken_by_one_station_and_only_what_it_has_read_goes) {
  const own_folder home;
  const std::string folder = home.path + "/";
  const auto all = [](const std::string&) { return false; };
  write_whole(folder + "B100P.KEL", "old");
  write_whole(folder + "A100I.KEL", "items");
  {
    // Declared in this order, first claims before second does. A100I.KEL comes first although it
    // was written last.
    auto first = take_arrived(folder, all), second = take_arrived(folder, all);
    ASSERT_TRUE(first && second);
    EXPECT_EQ(first->name + " " + second->name, "A100I.KEL B100P.KEL");
    EXPECT_FALSE(take_arrived(folder, all));
    // This puts a new file under a name that second has already claimed, so its done() may remove
    // only the "old" one it read.
    write_whole(folder + "B100P.KEL", "new");
    first->done();
    second->done();
  }
  auto next = take_arrived(folder, all);
  ASSERT_TRUE(next);
  EXPECT_EQ(next->bytes, "new");
  next.reset();  // as when the station is killed
  // The claim is a temporary that ends with this statement without done(), so the next line can
  // take the same file again.
  EXPECT_EQ(take_arrived(folder, all)->bytes, "new");
  take_arrived(folder, all)->refuse();
  EXPECT_FALSE(take_arrived(folder, all));
  EXPECT_TRUE(disk_exists((folder + "refused/B100P.KEL").c_str()));
}

TEST(exchange, an_upload_has_its_name_when_all_of_it_is_there_or_tells_why_not) {
  const own_folder home, partner;
  std::filesystem::create_directory(partner.file("updates"));
  const std::string local = home.file("B100P.KEL"), large(300'000, 'x');
  write_whole(local, large);
  ftp_server server(partner.path);
  ASSERT_NE(server.address, "");
  const ftp_site site{server.address, "box", "petal"};
  // The second round finds a file of that name already there and has to replace it.
  for (int twice = 0; twice < 2; ++twice) EXPECT_EQ(ftp_upload(site, local, "updates/B100P.KEL"), "");
  EXPECT_EQ(contents(partner.file("updates/B100P.KEL")), large);
  EXPECT_FALSE(std::filesystem::exists(partner.file("updates/~B100P.KEL.TMP")));

  // The password is wrong here, and the message must not repeat it.
  const std::string refused = ftp_upload({server.address, "box", "thorn"}, local, "updates/X.KEL");
  EXPECT_TRUE(!refused.empty() && refused.find("thorn") == refused.npos) << refused;
  // FTP commands end at a line break, so this user name would carry a second command that deletes
  // the uploaded file. The last check shows that it is still there.
  EXPECT_NE(ftp_upload({server.address, "box\r\nDELE updates/B100P.KEL", "petal"}, local, "updates/X.KEL"),
            "");
  server.stop();
  EXPECT_NE(ftp_upload(site, local, "updates/X.KEL"), "");
  EXPECT_EQ(contents(partner.file("updates/B100P.KEL")), large);
}

}

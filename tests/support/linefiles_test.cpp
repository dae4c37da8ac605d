/*
 * Writes small files of chosen bytes, opens them, reads them to the end and compares the lines
 * with what is expected. A handle lives in the task of the thread that opened it, so destroying
 * that task ends the file for other readers too. What isn't open reads as ended and leaves an
 * empty line.
 */
#include "linefiles/linefiles.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>
#include <thread>

#include "screen/workspace.h"

namespace {
// A file of the given bytes for one test.
struct text_on_disk {
  std::string name = testing::TempDir() + "linefiles" + std::to_string(getpid()) + ".txt";
  explicit text_on_disk(std::string_view bytes) { std::ofstream(name, std::ios::binary) << bytes; }
  ~text_on_disk() { std::remove(name.c_str()); }
};

std::vector<std::string> lines_of(int handle, int max) {
  std::vector<std::string> lines;
  // max counts the characters alone, so the buffer has one more for the closing zero.
  const std::unique_ptr<char[]> line(new char[max + 1]);
  while (seq_read(handle, line.get(), max) >= 0) lines.push_back(line.get());
  EXPECT_EQ(line[0], 0);
  return lines;
}
}

TEST(linefiles, every_kind_of_line_is_read_once) {
  using std::string;
  // Lines are read with a limit of 10: what is longer is cut and its rest dropped, not returned as
  // another line. The 32,767 x's make the CR byte 32,768 and leave its LF to the next 32 KB.
  struct {
    string bytes;
    std::vector<string> lines;
  } cases[] = {
      {"one\r\ntwo\nthree\rfour", {"one", "two", "three", "four"}},
      {"\n\r\n\r", {"", "", ""}},
      {"", {}},
      {"an over-long line\nnext", {"an over-lo", "next"}},
      {string("a\0b\xFF"
              "c\xFE"
              "d\n\x1A"
              "e",
              11),
       {"a b c\xFE"
        "d"}},
      {"\xEF\xBB\xBFM\xC3\xBCller\xC3\xBF", {"M\xFCllery"}},
      {"M\xFCller", {"M\xFCller"}},
      {"M\xC3\xBCller\nM\xFCller", {"M\xFCller", "M\xFCller"}},
      {string(32767, 'x').append("\r\nacross two buffers"), {string(10, 'x'), "across two"}},
  };
  for (auto& c : cases) {
    const text_on_disk file(c.bytes);
    const int handle = seq_open(file.name.c_str());
    ASSERT_GE(handle, 0);
    EXPECT_EQ(lines_of(handle, 10), c.lines);
    EXPECT_TRUE(seq_close(handle));
  }
}

TEST(linefiles, go_with_the_task_that_opened_them) {
  const text_on_disk file("one\ntwo");
  PWS* task = nullptr;
  int handle = -1;
  // The thread gets a task of its own, whose address is kept to destroy it later.
  std::thread([&] {
    task = current_pws();
    handle = seq_open(file.name.c_str());
  }).join();
  char line[5];
  EXPECT_EQ(seq_read(handle, line, 4), 3);
  DestroyPWS(task);
  EXPECT_EQ(seq_read(handle, line, 4), -1);
}

TEST(linefiles, what_is_not_open_reads_as_ended) {
  char line[5] = "old";
  EXPECT_EQ(seq_open("no such file"), -1);
  EXPECT_EQ(seq_open(testing::TempDir().c_str()), -1);
  EXPECT_FALSE(file_exists(testing::TempDir().c_str()));
  for (int handle : {-1, 0, 999, 1000}) {
    EXPECT_EQ(seq_read(handle, line, 4), -1);
    EXPECT_STREQ(line, "");
    EXPECT_FALSE(seq_close(handle));
  }
}

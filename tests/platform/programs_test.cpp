/*
 * Tries the platform layer on the real system, with touch, rm and sh as programs, a
 * pseudo-terminal as the far end of a serial line, and scratch folders under /tmp. Programs
 * started with true give their exit status as the result, while the removal started with false is
 * watched from outside. In the serial test a second thread writes while the port is being read.
 */
#include <fcntl.h>
#include <gtest/gtest.h>
#include <termios.h>
#include <unistd.h>

#include <thread>

#include "platform/files.h"
#include "platform/programs.h"
#include "platform/threads.h"

TEST(programs, run_with_their_arguments_as_they_are) {
  char folder[] = "/tmp/programs_XXXXXX";
  ASSERT_TRUE(mkdtemp(folder));
  // A shell would split, expand or run parts of this name; the file is found under it if the
  // argument reached touch unchanged.
  const std::string name = std::string(folder) + "/a b; $HOME `x` *'\"";
  EXPECT_EQ(start_program_file("touch", {name}, true), 0);
  EXPECT_EQ(access(name.c_str(), F_OK), 0);
  EXPECT_EQ(start_program_file("rm", {"-r", folder}, false), 0);
  // The start didn't wait for rm, so this polls for up to 1000 times 10 ms, 10 seconds.
  for (int i = 0; i < 1000 && access(folder, F_OK) == 0; ++i) thread_sleep(10);
  EXPECT_NE(access(folder, F_OK), 0);
}

TEST(programs, tell_how_they_ended) {
  EXPECT_EQ(start_program_file("\\BIN\\SH", {"-c", "exit 7"}, true), 7);
  // An end by a signal is told as 128 plus its number, here 137.
  EXPECT_EQ(start_program_file("sh", {"-c", "kill -9 $$"}, true), 128 + 9);
  EXPECT_EQ(start_program_file("no-such-program", {}, false), -1);
}

TEST(serial_ports, carry_bytes_both_ways_and_keep_their_time) {
  int other_end = posix_openpt(O_RDWR | O_NOCTTY);
  ASSERT_TRUE(grantpt(other_end) == 0 && unlockpt(other_end) == 0);
  serial_port* port = open_serial(ptsname(other_end), {.baud = 57600, .stop_bits = 2});
  ASSERT_TRUE(port);
  termios line;
  ASSERT_EQ(tcgetattr(other_end, &line), 0);
  EXPECT_EQ(cfgetospeed(&line), speed_t(B57600));
  EXPECT_TRUE(line.c_cflag & CSTOPB);

  char bytes[100] = "";
  EXPECT_EQ(serial_read(port, bytes, 100, 0), 0);
  EXPECT_EQ(serial_read(port, bytes, 100, 10), 0);
  std::thread handheld([&] {
    thread_sleep(5);
    // On a terminal in its usual mode byte 3 would interrupt and \r become \n; five unchanged
    // bytes show a raw line.
    EXPECT_EQ(write(other_end, "3\x03\r\n\xFF", 5), 5);
  });
  EXPECT_EQ(serial_read(port, bytes, 100, 10000), 5);
  handheld.join();
  EXPECT_STREQ(bytes, "3\x03\r\n\xFF");

  EXPECT_EQ(serial_write(port, "\x1B@\n", 3, 1000), 3);
  EXPECT_EQ(read(other_end, bytes, 100), 3);
  const std::string much(1 << 20, 'x');  // nobody takes it: the time ends the attempt
  const int taken = serial_write(port, much.data(), static_cast<int>(much.size()), 20);
  EXPECT_GT(taken, 0);
  EXPECT_LT(taken, 1 << 20);

  close(other_end);
  // With the other end closed the answer is -1, unlike the 0 of a time that ran out.
  EXPECT_EQ(serial_read(port, bytes, 100, 1000), -1);
  close_serial(port);
  EXPECT_FALSE(open_serial("/dev/null", {}));
}

TEST(folders, are_made_and_end_in_a_slash) {
  char home[] = "/tmp/home_XXXXXX";
  ASSERT_TRUE(mkdtemp(home));
  setenv("XDG_CONFIG_HOME", (std::string(home) + "/config").c_str(), 1);
  EXPECT_EQ(configuration_folder(), std::string(home) + "/config/quorvald/");
  EXPECT_EQ(access(configuration_folder().c_str(), W_OK), 0);
  EXPECT_EQ(temporary_folder().back(), '/');
  start_program_file("rm", {"-r", home}, true);
}

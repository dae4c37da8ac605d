// Reports that go to a real print service, and to a terminal in place of a port.
#include <pty.h>
#include <sched.h>
#include <sys/mount.h>
#include <thread>
#include "printers/printers.h"
#include "tests/fixtures/pole_display.h"
#include "tests/fixtures/reports.h"
#include "tests/fixtures/with_main_thread.h"

namespace {

// Sends reports to devices: to a print service through the queue "office", and to a pseudo
// terminal that stands in for a port. The printer test runs its statements inside a started
// program, while the port tests call begin on a report area directly. They check what arrives,
// when callbacks for printed pages run, and what is told when the device fails.
struct on_paper : print_service, test_program {};

TEST_F(on_paper, a_report_reaches_the_printer_and_tells_when_it_has_gone) {
  int checks_on_paper = 0;
  const auto print_check = [&] {
    print("A check");
    // Called when the report has gone to the printer and not when the line is printed, so a failed
    // report must leave the count at 1.
    once_on_paper([&] { ++checks_on_paper; });
  };
  run([&](report_area& area) {
    begin(area, "P;office");
    EXPECT_EQ(current_pws()->print_margins[print_margin::left], 25) << "no driver tells how far it reaches";
    print_customers(70);
    print_check();
    EXPECT_EQ(checks_on_paper, 0);
    rm_rprint(print_kind::report_end);
    EXPECT_EQ(checks_on_paper, 1);
    EXPECT_NE(squeezed(printed_text()).find("Customer 70 12/31/2024 70.50|A check|#"),
              std::string::npos);

    ini_report();
    print_customers(200);
    print_check();
    // With the queue removed after the pages were printed, the failure shows at the end of the
    // report.
    ASSERT_TRUE(administer("-x office"));
    take_shown();
    rm_rprint(print_kind::report_end);
    EXPECT_EQ(area.abort, report_abort::failed);
    EXPECT_EQ(take_shown().size(), 1u);
    EXPECT_EQ(checks_on_paper, 1);
  });
}

struct at_port : testing::Test, test_program {
  int ours, theirs;
  char name[100];

  void SetUp() override {
    ASSERT_EQ(openpty(&ours, &theirs, name, nullptr, nullptr), 0);
    begin(*make_report_area(), std::string("F;") + name);
  }
  void TearDown() override {
    close(ours);
    close(theirs);
  }
};

TEST_F(at_port, the_bytes_arrive_as_they_are) {
  print("M\xFCller");
  // Ends the output here, so that the rest of the page doesn't follow as empty lines.
  end_here();
  rm_rprint(print_kind::report_end);
  ASSERT_EQ(shown_texts(), "");
  char bytes[40] = "";
  EXPECT_GT(read(ours, bytes, sizeof bytes - 1), 0);
  // The byte FC goes out unchanged, where a text file would get it as UTF-8.
  EXPECT_STREQ(bytes, "M\xFCller\r\n");
}

// The terminal takes the ports' places in a folder of devices that only this thread sees.
TEST_F(at_port, a_digit_names_a_port_of_the_machine) {
  const pole_display terminal;
  const int device = open(terminal.port.c_str(), O_RDWR | O_NOCTTY);
  // unshare changes the mounts of the calling thread alone, so the other tests keep their /dev.
  // The terminal is opened before, since its name is hidden from here on.
  std::thread([&] {
    if (unshare(CLONE_NEWNS) || mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) ||
        mount("none", "/dev", "tmpfs", 0, nullptr))
      GTEST_SKIP() << "that isn't allowed here";
    char digit = '1';
    make_report_area()->port_output = true;
    for (const char* port : {"/dev/lp0", "/dev/lp1", "/dev/lp2", "/dev/ttyS0", "/dev/ttyS1"}) {
      std::filesystem::create_symlink("/proc/self/fd/" + std::to_string(device), port);
      // Digits 1 to 3 mean the parallel ports, 4 and 5 the serial ones.
      begin(*make_report_area(), {digit++});
      print(port);
      end_here();
      rm_rprint(print_kind::report_end);
      EXPECT_EQ(terminal.until("\n"), std::string(port) + "\r\n");
      std::filesystem::remove(port);
    }
    EXPECT_EQ(shown_texts(), "");
  }).join();
  close(device);
}

TEST_F(at_port, one_that_stops_listening_is_given_up) {
  // Far more than the terminal holds while nobody reads from it, so writing comes to a halt.
  print_customers(10000);
  rm_rprint(print_kind::report_end);
  EXPECT_EQ(shown_texts(),
            "The report could not be written to " + std::string(name) + "\nNothing is listening there.");
}

}

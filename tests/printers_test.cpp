/*
 * Tests the printing layer against real files and a real print service, with all its helpers in
 * one place. The document tests write PDFs into a temporary folder and read them back with
 * pdftotext. The service tests start a private cupsd whose only queue sends its jobs to a socket
 * of the test, so that the bytes sent to the printer can be compared. Tests that need a program
 * which isn't installed are skipped. CUPS_SERVER steers the calls to the private service and is
 * unset afterwards.
 */
#include "platform/printers.h"
#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>
#include "platform/main_thread.h"

namespace {

// A folder that lives as long as the object, so that whatever a test leaves in it goes away with
// it.
struct own_folder {
  own_folder() {
    // mkdtemp writes the chosen letters over the six X, so the name has to be an array that can be
    // changed and not a literal.
    char name[] = "/tmp/printers_test.XXXXXX";
    path = mkdtemp(name);
  }
  ~own_folder() { std::filesystem::remove_all(path); }
  std::string file(const char* name) const { return path + "/" + name; }
  std::string path;
};

// Starts the main thread once before the first test and stops it after the last, around the whole
// run and not around each test.
struct with_main_thread : testing::Environment {
  void SetUp() override { start_main_thread(true); }
  void TearDown() override { stop_main_thread(); }
};
// Registered while globals are initialised, so before the tests run. GoogleTest owns the object
// from then on and deletes it, so nothing here may.
[[maybe_unused]] testing::Environment* const environment =
    testing::AddGlobalTestEnvironment(new with_main_thread);

// A file that can't be opened gives an empty string, not an error.
std::string contents(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// The shell does the searching, so the answer depends on PATH at the time of the call.
// print_service::SetUp therefore extends PATH before it asks.
bool installed(const char* program) {
  return std::system(("command -v " + std::string(program) + " >/dev/null").c_str()) == 0;
}

// The text is written beside the PDF, as a.pdf.txt for a.pdf, and each call overwrites the one
// before. Path names go to the shell unquoted, so they must have no spaces.
std::string text_in(const std::string& pdf) {
  const std::string text = pdf + ".txt";
  EXPECT_EQ(std::system(("pdftotext -layout " + pdf + " " + text).c_str()), 0);
  return contents(text);
}

void print_page(device_context* dc, const char* text) {
  ASSERT_TRUE(start_page(dc));
  style_of(dc).face = find_font({.height = size_of(dc).per_inch_y / 5});
  put_text(dc, 0, 0, text);
  ASSERT_TRUE(end_page(dc));
}

// Landscape swaps the sides of the paper: the 1169 hundredths of an inch become the width, 3507
// dots at 300 per inch, while page_of still tells it in hundredths.
TEST(documents, have_the_size_that_the_settings_ask_for) {
  own_folder folder;
  const std::string file = folder.file("a.pdf");
  device_context* dc = create_pdf_context(
      file.c_str(), {.paper_width = 827, .paper_length = 1169, .landscape = true, .per_inch = 300});
  const device_size size = size_of(dc);
  EXPECT_EQ(size.per_inch_x, 300);
  EXPECT_NEAR(size.width, 3507, 3);
  EXPECT_NEAR(size.depth, 2481, 3);
  EXPECT_EQ(page_of(dc).width, 1169);
  close_printer(dc);
}

// One context serves three documents in turn. The aborted one in the middle must leave the file
// exactly as the first made it, and the third must replace it.
TEST(documents, become_files_of_real_text_one_after_the_other) {
  if (!installed("pdftotext")) GTEST_SKIP() << "pdftotext isn't installed";
  own_folder folder;
  const std::string file = folder.file("a.pdf");
  device_context* dc = create_pdf_context(file.c_str(), {});
  ASSERT_TRUE(start_document(dc, "First"));
  print_page(dc, "M\xFCller, 1,234.50");
  print_page(dc, "Page two");
  EXPECT_FALSE(std::filesystem::exists(file)) << "half a document";
  ASSERT_TRUE(end_document(dc));
  const std::string text = text_in(file);
  EXPECT_NE(text.find("M\u00FCller, 1,234.50"), text.npos);
  // Each page's text ends with a form feed, so the count is the number of pages.
  EXPECT_EQ(std::count(text.begin(), text.end(), '\f'), 2);

  ASSERT_TRUE(start_document(dc, "Dropped"));
  print_page(dc, "Dropped");
  abort_document(dc);
  EXPECT_FALSE(end_document(dc));
  EXPECT_EQ(text_in(file), text);

  ASSERT_TRUE(start_document(dc, "Second"));
  print_page(dc, "Second");
  ASSERT_TRUE(end_document(dc));
  EXPECT_EQ(text_in(file).find("Second"), 0u);
  close_printer(dc);
}

// Two ways to fail: a folder that doesn't exist and a file that may not grow. In both,
// end_document has to report it, whatever the page calls said before.
TEST(documents, tell_why_a_file_could_not_be_written) {
  device_context* dc = create_pdf_context("/no/such/folder/a.pdf", {});
  ASSERT_TRUE(start_document(dc, "Lost"));
  EXPECT_FALSE(start_document(dc, "Again"));
  EXPECT_FALSE(end_page(dc));
  print_page(dc, "Lost");
  EXPECT_FALSE(end_document(dc));
  EXPECT_NE(print_error().text, "");
  close_printer(dc);

  own_folder folder;
  const std::string file = folder.file("a.pdf");
  dc = create_pdf_context(file.c_str(), {});
  ASSERT_TRUE(start_document(dc, "Disk full"));
  // Without this the first write beyond the limit would end the process by signal instead of
  // failing.
  std::signal(SIGXFSZ, SIG_IGN);
  const rlimit small{4096, RLIM_INFINITY}, any{RLIM_INFINITY, RLIM_INFINITY};
  setrlimit(RLIMIT_FSIZE, &small);
  for (int page = 0; page < 400 && start_page(dc); page++) {
    put_text(dc, 0, 0, "Disk full");
    end_page(dc);
  }
  // Kept in a variable so that the limit can be lifted before the checks.
  const bool done = end_document(dc);
  setrlimit(RLIMIT_FSIZE, &any);
  EXPECT_FALSE(done);
  EXPECT_FALSE(std::filesystem::exists(file));
  close_printer(dc);
}

// A print service of our own, whose one printer is a socket that we listen to.
struct print_service : testing::Test {
  own_folder folder;
  // 0 means that no service was started. TearDown has to look at it, since kill with 0 would
  // signal the test's own process group.
  pid_t service = 0;
  int printer = -1;

  // The order matters: the settings are written before cupsd starts, and the socket listens before
  // the queue that points to it is added. A skip or a failed ASSERT in here keeps the test's body
  // from running, but TearDown still runs.
  void SetUp() override {
    setenv("CUPS_SERVER", folder.file("socket").c_str(), 1);
    setenv("PATH", (std::string(getenv("PATH")) + ":/usr/sbin").c_str(), 1);
    if (!installed("cupsd") || !installed("lpadmin")) GTEST_SKIP() << "there is no print service";

    for (const char* name : {"etc", "spool", "cache", "state", "tmp"})
      std::filesystem::create_directory(folder.file(name));
    // mkdtemp makes a folder that only its owner can enter. Others may now pass through to names
    // they know, still without listing it, because parts of the print service can run as another
    // user.
    std::filesystem::permissions(folder.path, std::filesystem::perms::others_exec,
                                 std::filesystem::perm_options::add);
    // The stream is a temporary, so the file is complete and closed at the end of the statement.
    // The one for files.conf has a name and needs its close() before cupsd reads it.
    std::ofstream(folder.file("cupsd.conf"))
        << "Listen " << folder.file("socket") << "\nBrowsing No\nWebInterface No\nDefaultAuthType None\n"
        << "<Location />\nAllow all\n</Location>\n<Location /admin>\nAllow all\n</Location>\n"
        << "<Policy default>\n<Limit All>\nOrder deny,allow\n</Limit>\n</Policy>\n";
    std::ofstream files(folder.file("files.conf"));
    const char* const folders[][2] = {
        {"ServerRoot", "etc"}, {"RequestRoot", "spool"}, {"CacheDir", "cache"},  {"StateDir", "state"},
        {"TempDir", "tmp"},    {"AccessLog", "access"},  {"ErrorLog", "errors"}, {"PageLog", "pages"}};
    for (const auto& f : folders) files << f[0] << ' ' << folder.file(f[1]) << '\n';
    files.close();

    const std::string configuration = folder.file("cupsd.conf"), more = folder.file("files.conf");
    // With -f cupsd stays in the foreground, so the pid from posix_spawnp remains the service's
    // own, and TearDown can signal it and wait for it.
    const char* const arguments[] = {"cupsd", "-f", "-c", configuration.c_str(), "-s", more.c_str(), nullptr};
    ASSERT_EQ(posix_spawnp(&service, "cupsd", nullptr, nullptr, const_cast<char**>(arguments), environ), 0);

    // Port 0 lets the system choose a free one, so that runs side by side don't collide.
    // getsockname then tells which it was, for the queue's address.
    sockaddr_in address{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t length = sizeof address;
    printer = socket(AF_INET, SOCK_STREAM, 0);
    ASSERT_EQ(bind(printer, reinterpret_cast<sockaddr*>(&address), length), 0);
    // The system completes a connection to a listening socket before accept is called. A test can
    // therefore send its job first and fetch the bytes later, on the same thread.
    ASSERT_EQ(listen(printer, 1), 0);
    getsockname(printer, reinterpret_cast<sockaddr*>(&address), &length);
    std::ostringstream add;
    // A raw queue passes the bytes on unfiltered. waiteof=false keeps the service from waiting for
    // the printer to close the connection.
    add << "lpadmin -p office -E -D 'Front office' -m raw -v 'socket://127.0.0.1:" << ntohs(address.sin_port)
        << "/?waiteof=false' 2>/dev/null";
    // lpadmin fails until cupsd listens, so it is tried up to 50 times with 0.1 seconds between,
    // about 5 seconds in all. The count reaches 0 only after the fiftieth failure, and that is
    // what the next line tests.
    int tries = 50;
    while (std::system(add.str().c_str()) != 0 && --tries) usleep(100'000);
    if (!tries) GTEST_SKIP() << "the print service doesn't start for this user";
  }
  // waitpid comes before the fixture's members are destroyed, so the service has ended when its
  // folder is removed.
  void TearDown() override {
    if (service) {
      kill(service, SIGTERM);
      waitpid(service, nullptr, 0);
    }
    close(printer);
    unsetenv("CUPS_SERVER");
  }
  // Takes one connection and reads until the other end closes it. accept has no time limit, so
  // call this only after a job was sent, and once for each job, in their order.
  std::string printed() {
    const int from = accept(printer, nullptr, nullptr);
    std::string all;
    char part[4096];
    for (ssize_t count; (count = read(from, part, sizeof part)) > 0;)
      all.append(part, static_cast<std::size_t>(count));
    close(from);
    return all;
  }
};

TEST_F(print_service, lists_its_printers_and_prints_documents_and_raw_bytes) {
  const auto printers = list_printers();
  ASSERT_EQ(printers.size(), 1u);
  EXPECT_EQ(printers[0].name, "office");
  EXPECT_EQ(printers[0].description, "Front office");

  const char drawer[] = {27, 'p', 0, 25, '\xFA'};
  ASSERT_TRUE(print_raw("office", drawer, sizeof drawer)) << print_error().text;
  // The drawer's bytes are fetched before the next job is sent, so that the second call of
  // printed() gets the document.
  EXPECT_EQ(printed(), std::string(drawer, sizeof drawer));

  device_context* dc =
      create_printer_context("office", {.paper_width = 850, .paper_length = 1100, .copies = 2});
  ASSERT_TRUE(dc) << print_error().text;
  ASSERT_TRUE(start_document(dc, "Invoice 1001"));
  print_page(dc, "Invoice");
  ASSERT_TRUE(end_document(dc)) << print_error().text;
  EXPECT_EQ(printed().substr(0, 5), "%PDF-");
  close_printer(dc);

  // SetUp added no queue named cellar, so there is no context, and print_error has to say why.
  EXPECT_EQ(create_printer_context("cellar", {}), nullptr);
  EXPECT_NE(print_error().text, "");
}

// Without a service the lists are empty and the calls fail. The variable is unset at the end
// because the environment is shared with the tests that follow.
TEST(print_service_missing, is_no_printer) {
  setenv("CUPS_SERVER", "/no/such/socket", 1);
  EXPECT_TRUE(list_printers().empty());
  EXPECT_EQ(default_printer(), "");
  EXPECT_EQ(create_printer_context("office", {}), nullptr);
  EXPECT_FALSE(print_raw("office", "x", 1));
  unsetenv("CUPS_SERVER");
}

}

// For tests that print on a real print service: one of their own, with the printer "office".
#pragma once
#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <sstream>

struct own_folder {
  own_folder() {
    // A writable array, as mkdtemp puts the final name in place of the X's.
    char name[] = "/tmp/printers_test.XXXXXX";
    path = mkdtemp(name);
  }
  ~own_folder() { std::filesystem::remove_all(path); }
  std::string file(const char* name) const { return path + "/" + name; }
  std::string path;
};

// Reads the bytes unchanged; a file that can't be opened gives an empty string.
inline std::string contents(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

inline bool installed(const char* program) {
  return std::system(("command -v " + std::string(program) + " >/dev/null").c_str()) == 0;
}

// Writes the text beside the PDF file and reads it back. The path goes to a shell unquoted, so it
// must be free of blanks and special characters.
inline std::string text_of_pdf(const std::string& pdf) {
  const std::string text = pdf + ".txt";
  EXPECT_EQ(std::system(("pdftotext -layout " + pdf + " " + text).c_str()), 0);
  return contents(text);
}

// A print service of our own, whose one printer is a socket that we listen to.
struct print_service : testing::Test {
  own_folder folder;
  // A process remembers where its print service is: all tests of a program use the same place.
  const std::string address_of_service = "/tmp/print_service." + std::to_string(getpid());
  pid_t service = 0;
  int printer = -1;

  void SetUp() override {
    // Must be set before the first request to the print service, since the process then keeps the
    // address.
    setenv("CUPS_SERVER", address_of_service.c_str(), 1);
    // The programs of the service often lie in /usr/sbin, which a user's path may lack;
    // installed() searches this path.
    setenv("PATH", (std::string(getenv("PATH")) + ":/usr/sbin").c_str(), 1);
    if (!installed("cupsd") || !installed("lpadmin")) GTEST_SKIP() << "there is no print service";

    for (const char* name : {"etc", "spool", "cache", "state", "tmp"})
      std::filesystem::create_directory(folder.file(name));
    // mkdtemp lets the owner alone in, but the service runs some of its work as another user, who
    // has to pass through this folder.
    std::filesystem::permissions(folder.path, std::filesystem::perms::others_exec,
                                 std::filesystem::perm_options::add);
    // The temporary stream closes at the end of the statement, so the file is complete before
    // cupsd reads it. The second file stays open for the loop and is closed by hand for the same
    // reason.
    std::ofstream(folder.file("cupsd.conf"))
        << "Listen " << address_of_service << "\nBrowsing No\nWebInterface No\nDefaultAuthType None\n"
        << "<Location />\nAllow all\n</Location>\n<Location /admin>\nAllow all\n</Location>\n"
        << "<Policy default>\n<Limit All>\nOrder deny,allow\n</Limit>\n</Policy>\n";
    std::ofstream files(folder.file("files.conf"));
    const char* const folders[][2] = {
        {"ServerRoot", "etc"}, {"RequestRoot", "spool"}, {"CacheDir", "cache"},  {"StateDir", "state"},
        {"TempDir", "tmp"},    {"AccessLog", "access"},  {"ErrorLog", "errors"}, {"PageLog", "pages"}};
    for (const auto& f : folders) files << f[0] << ' ' << folder.file(f[1]) << '\n';
    files.close();

    const std::string configuration = folder.file("cupsd.conf"), more = folder.file("files.conf");
    const char* const arguments[] = {"cupsd", "-f", "-c", configuration.c_str(), "-s", more.c_str(), nullptr};
    // With -f cupsd stays in the foreground, so this process number is that of the service itself,
    // and TearDown can end it.
    ASSERT_EQ(posix_spawnp(&service, "cupsd", nullptr, nullptr, const_cast<char**>(arguments), environ), 0);

    // Port 0 lets the system pick a free one, which getsockname reads back for the printer's
    // address. Listening starts before the printer is added, so a job can connect before printed()
    // accepts it.
    sockaddr_in address{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t length = sizeof address;
    printer = socket(AF_INET, SOCK_STREAM, 0);
    ASSERT_EQ(bind(printer, reinterpret_cast<sockaddr*>(&address), length), 0);
    ASSERT_EQ(listen(printer, 1), 0);
    getsockname(printer, reinterpret_cast<sockaddr*>(&address), &length);
    std::ostringstream add;
    // The raw model passes the data on unfiltered, and waiteof=false spares the service from
    // waiting for the printer to close the connection.
    add << "lpadmin -p office -E -D 'Front office' -m raw -v 'socket://127.0.0.1:" << ntohs(address.sin_port)
        << "/?waiteof=false' 2>/dev/null";
    // The service needs a moment to start: 50 tries with 0.1 seconds between them make about 5
    // seconds. At zero the test is skipped, not failed.
    int tries = 50;
    while (std::system(add.str().c_str()) != 0 && --tries) usleep(100'000);
    if (!tries) GTEST_SKIP() << "the print service doesn't start for this user";
  }
  void TearDown() override {
    // Zero if SetUp skipped before the start; kill with 0 would signal the whole process group,
    // the tests included. Waiting for the end frees the address for the next test.
    if (service) {
      kill(service, SIGTERM);
      waitpid(service, nullptr, 0);
    }
    close(printer);
    unlink(address_of_service.c_str());
    unsetenv("CUPS_SERVER");
  }
  static bool administer(const std::string& arguments) {
    return std::system(("lpadmin " + arguments + " 2>/dev/null").c_str()) == 0;
  }
  // A further printer, on a serial port. False: the service has nothing to drive one with.
  static bool add_serial_printer(const std::string& name, const std::string& port) {
    std::filesystem::permissions(port, std::filesystem::perms::all);  // the service prints as another user
    return administer("-p " + name + " -E -m raw -v 'serial:" + port + "?baud=9600'");
  }
  std::string printed_text() {
    std::ofstream(folder.file("printed.pdf"), std::ios::binary) << printed();
    return text_of_pdf(folder.file("printed.pdf"));
  }
  // Takes one connection, which is one job, and reads until the sender closes it. After 20 seconds
  // without a connection the result is empty.
  std::string printed() {
    pollfd waiting{printer, POLLIN, 0};
    if (poll(&waiting, 1, 20'000) <= 0) return "";
    const int from = accept(printer, nullptr, nullptr);
    std::string all;
    char part[4096];
    for (ssize_t count; (count = read(from, part, sizeof part)) > 0;)
      all.append(part, static_cast<std::size_t>(count));
    close(from);
    return all;
  }
};

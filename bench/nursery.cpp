// How fast a nursery's station answers beside its menu: the handheld scanners on their line, files that
// partners put into its folder, and what watching them costs while nothing happens.
#include <pty.h>
#include <termios.h>

#include <sstream>
#include <thread>

#include "exchange/exchange.h"
#include "figures.h"
#include "rightskit/rightskit.h"
#include "tests/fixtures/flower_trade.h"

// A thread keeps the nursery's station running while main plays its surroundings. Scans go through
// a pseudo-terminal whose far end is set as the station's radio link port; files are put into its
// folder and watched until they are gone; at last nothing is done, and the processor time of the
// station's process is read from /proc. The port has to be stored and the company closed before
// the station starts.
static double ask(int line, const std::string& typed) {
  const double start = now_ms();
  if (write(line, typed.data(), typed.size()) < 0) std::exit(1);
  std::string answer;
  // An answer may come in several pieces; the byte 4 ends it.
  for (char some[300]; answer.find('\x04') == answer.npos;) {
    const ssize_t bytes = read(line, some, sizeof some);
    if (bytes <= 0) std::exit(1);
    answer.append(some, bytes);
  }
  return now_ms() - start;
}

// A file that can't be opened gives an empty text, so a process that ends during the search just
// doesn't match.
static std::string contents(const std::filesystem::path& path) {
  std::ifstream in(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(in), {}};
}

// Of the station that works on the company.
static double processor_seconds(const std::string& company) {
  for (const auto& process : std::filesystem::directory_iterator("/proc")) {
    const std::string arguments = contents(process.path() / "cmdline");
    if (!arguments.starts_with(built("kelmar")) || arguments.find(company) == arguments.npos) continue;
    std::istringstream in(contents(process.path() / "stat"));
    std::string word;
    // Skips 13 words, as user and system time are the 14th and 15th, in clock ticks: 250 and 50 at
    // 100 a second make 3 seconds.
    for (int n = 1; n <= 13; ++n) in >> word;
    double user = 0, system = 0;
    in >> user >> system;
    return (user + system) / static_cast<double>(sysconf(_SC_CLK_TCK));
  }
  return 0;
}

int main() {
  constexpr int scans = 200, files = 10, idle_s = 20;
  sample_company nursery("nursery");
  flower_trade::set_station(nursery, "NUR RL");
  int ours, theirs;
  char device[100];
  termios plain{};
  cfmakeraw(&plain);  // a line, not a terminal that echoes
  if (openpty(&ours, &theirs, device, &plain, nullptr)) return 1;
  nursery.open();
  put_setting(company_slot, "RADIO LINK PORT", device);
  nursery.close();
  // Waits 40,000 ms: the idle time and 20 seconds more for the scans and files before it.
  std::thread station([&] { nursery.play("wait " + std::to_string((idle_s + 20) * 1000)); });

  ask(ours, "1\r");
  ask(ours, "1KIM\r");
  ask(ours, "13\r");
  double slowest = 0;
  for (int n = 0; n < scans; ++n) slowest = std::max(slowest, ask(ours, "1*O-1001:1\r"));
  at_most("the slowest answer to " + std::to_string(scans) + " scans", slowest, "ms", 50);

  double longest = 0;
  const std::filesystem::path folder = nursery.folder / "ftp/updates";
  for (int n = 0; n < files; ++n) {
    exchange_file items{exchange_kind::inventory};
    items.record.put(1, 1, "BENCH");
    const std::filesystem::path file = folder / ("A" + std::to_string(n) + ".KEL");
    write_whole(file, exchange_bytes(items));
    const double start = now_ms();
    // Asked in this order, a file that moves into "taken" between the two questions is still seen
    // by the second.
    while (std::filesystem::exists(file) || std::filesystem::exists(folder / "taken" / file.filename()))
      usleep(1000);
    longest = std::max(longest, now_ms() - start);
  }
  at_most("until an arrived file is in the books", longest, "ms", 2000);

  const double before = processor_seconds(nursery.file);
  sleep(idle_s);
  at_most("the station beside its menu, of a core", 100 * (processor_seconds(nursery.file) - before) / idle_s,
          "%", 1);
  print_worst();
  std::fflush(stdout);
  // The station's thread still runs and is never joined; leaving main normally would destroy it in
  // that state and abort the program.
  _exit(0);
}

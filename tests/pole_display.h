// A pseudo-terminal in place of a pole display, or of any other device on a serial port.
#pragma once
#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

struct pole_display {
  int device = posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC);
  std::string port = !grantpt(device) && !unlockpt(device) ? ptsname(device) : "";
  ~pole_display() { close(device); }

  // What has come until this text has, or nothing more comes.
  std::string until(const std::string& last) const {
    std::string all;
    char c;
    for (pollfd waiting{device, POLLIN, 0};
         !all.ends_with(last) && poll(&waiting, 1, 5000) > 0 && read(device, &c, 1) == 1;)
      all += c;
    return all;
  }
};

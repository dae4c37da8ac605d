/*
 * Opens and configures a serial device and moves bytes over it within a time limit. The descriptor
 * doesn't block: the waiting is done by poll in `ready`, which reading and writing call before
 * they touch the device and again after EAGAIN or EINTR. open_serial hands out a port on the heap
 * that close_serial closes and frees.
 */
#include <errno.h>
#include <fcntl.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

#include "files.h"
#include "programs.h"
#include "threads.h"

struct serial_port {
  int device;
};

static bool configure(int device, const serial_settings& s) {
  termios line;
  if (tcgetattr(device, &line)) return false;
  cfmakeraw(&line);
  line.c_cflag &= ~(CSIZE | CSTOPB | PARENB | PARODD | CMSPAR | CRTSCTS);
  line.c_cflag |= CLOCAL | CREAD;
  line.c_cflag |= s.data_bits == 5 ? CS5 : s.data_bits == 6 ? CS6 : s.data_bits == 7 ? CS7 : CS8;
  if (s.stop_bits > 1) line.c_cflag |= CSTOPB;  // with 5 data bits the device makes it one and a half
  if (s.hardware_flow) line.c_cflag |= CRTSCTS;
  // A letter other than these leaves parity off, as PARENB was cleared above. CMSPAR makes the
  // parity bit constant: 1 with PARODD, 0 without.
  switch (s.parity) {
    case 'E': line.c_cflag |= PARENB; break;
    case 'O': line.c_cflag |= PARENB | PARODD; break;
    case 'M': line.c_cflag |= PARENB | PARODD | CMSPAR; break;
    case 'S': line.c_cflag |= PARENB | CMSPAR; break;
  }
  line.c_cc[VMIN] = line.c_cc[VTIME] = 0;
  return cfsetspeed(&line, static_cast<speed_t>(s.baud)) == 0 && tcsetattr(device, TCSANOW, &line) == 0;
}

serial_port* open_serial(const char* device, const serial_settings& settings) {
  int f = open(host_path(device).c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
  if (f < 0) return nullptr;
  if (configure(f, settings) && ioctl(f, TIOCEXCL) == 0) return new serial_port{f};
  int why = errno;
  close(f);
  errno = why;
  return nullptr;
}

// Waits until the port is ready for one of `events`: 1 ready, 0 the time is up, -1 the device has gone.
static int ready(serial_port* port, short events, std::uint32_t start, int ms) {
  for (;;) {
    pollfd device{port->device, events, 0};
    // The unsigned difference survives the wrap of clock_ms: from 0xFFFFFFF0 to 0x10 are 32 ms.
    // It's taken anew after EINTR, so signals don't lengthen the wait.
    int left = ms < 0 ? -1 : std::max(0, ms - static_cast<int>(clock_ms() - start));
    int count = poll(&device, 1, left);
    if (count < 0 && errno == EINTR) continue;
    // POLLHUP alone gives -1, but together with the wanted POLLIN it gives 1, so the last input
    // can still be read.
    return count > 0 && !(device.revents & events) ? -1 : count;
  }
}

int serial_write(serial_port* port, const void* from, int bytes, int ms) {
  const std::uint32_t start = clock_ms();
  int done = 0;
  // `ms` covers all the bytes together, not each write. When the time is up or the device fails,
  // the count so far is returned.
  while (port && done < bytes && ready(port, POLLOUT, start, ms) > 0) {
    ssize_t now = write(port->device, static_cast<const char*>(from) + done, bytes - done);
    if (now >= 0)
      done += static_cast<int>(now);
    else if (errno != EAGAIN && errno != EINTR)
      break;
  }
  return done;
}

int serial_read(serial_port* port, void* to, int bytes, int ms) {
  if (!port) return -1;
  const std::uint32_t start = clock_ms();
  for (;;) {
    if (int state = ready(port, POLLIN, start, ms); state <= 0) return state;
    ssize_t now = read(port->device, to, bytes);
    if (now > 0) return static_cast<int>(now);
    if (now == 0 || (errno != EAGAIN && errno != EINTR)) return -1;
  }
}

void close_serial(serial_port* port) {
  if (!port) return;
  close(port->device);
  delete port;
}

// Starting other programs, and serial ports.
#pragma once

// Runs a program with its arguments as they are: no shell ever reads them. They go out unchanged, so whatever
// isn't plain ASCII must be UTF-8 by now (host_path for files, to_utf8 for texts). A program named without a
// folder is looked for where the system's programs lie. Waits for the end when asked.
// -1 when it can't be started, else the exit code (0 without waiting; 128 and more: ended by a signal).
int start_program_file(const char* program, const std::vector<std::string>& arguments, bool wait);

// The same for a program that the user goes on with. False also when it gives up within its first moment, as
// the desktop's helpers do that find nothing to hand a file or a mail to. `goes_on` may end that moment.
bool start_for_user(const char* program, const std::vector<std::string>& arguments, int moment_ms = 500,
                    const std::function<bool()>& goes_on = {});

// Opens a file or an address ("https://...", "mailto:...") with the desktop's program for it.
bool open_with_desktop(const char* name);
bool open_with(const char* program, const char* name);  // a file; "": the desktop's program for it

// Serial ports: "COM1" is the machine's first, other names are those of its devices. A port belongs to
// whoever opened it; all threads of the process may use it.
struct serial_port;
struct serial_settings {
  int baud = 9600, data_bits = 8;
  float stop_bits = 1;  // 1, 1.5, 2
  char parity = 'N';    // None, Even, Odd, Mark, Space
  bool hardware_flow = false;
};
serial_port* open_serial(const char* device, const serial_settings&);  // null: errno tells why

// Bytes written within that time.
int serial_write(serial_port*, const void* from, int bytes, int ms);

// What is there; waits for the first byte. 0 when the time is up, -1 when the device has gone.
int serial_read(serial_port*, void* to, int bytes, int ms);
void close_serial(serial_port*);

// Starting other programs, and serial ports.
#pragma once

// Runs a program with its arguments as they are: no shell ever reads them. Waits for the end when asked.
// -1 when it can't be started, else the exit code (0 without waiting).
int start_program_file(const char* program, const std::vector<std::string>& arguments, bool wait);

// Opens a file or address with the desktop's program for it.
bool open_with_desktop(const char* name);

struct serial_port;
struct serial_settings {
  int baud = 9600, data_bits = 8, stop_bits = 1;
  char parity = 'N';  // N, E, O
  bool hardware_flow = false;
};
serial_port* open_serial(const char* device, const serial_settings&);
int serial_write(serial_port*, const void* from, int bytes, int ms);  // bytes written
int serial_read(serial_port*, void* to, int bytes, int ms);  // bytes read, at least one unless time is up
void close_serial(serial_port*);

// How the library writes its log. Nothing here but open_log takes memory or a lock, so that a report can be
// written whatever has happened to the process.
#pragma once
#include <cstdarg>

void open_log();
void write_log(const char* text);  // the log is open

struct report {
  char text[7000] = "";
  int length = 0;

  [[gnu::format(printf, 2, 3)]] void add(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int room = sizeof text - length;
    length += std::clamp(std::vsnprintf(text + length, room, format, arguments), 0, room - 1);
    va_end(arguments);
  }
};

void add_place(report&);               // screen, module and database of the calling thread's task
void add_calls(report&, bool popped);  // its trace; popped: an exception came out of those calls

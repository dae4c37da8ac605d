// Outlets that may not take what they are given: ports, and files that other programs work with.
#pragma once
#include "files.h"

bool is_device(const char* name);  // a port, a terminal or a pipe; "COM1" and "LPT1" also where there is none

// For writing, without ever waiting for the other end. no_file: errno tells why. Closed with disk_close.
disk_file device_open(const char* name);

// Waits at most `ms` for the device to take something. Bytes taken; -1 when it has failed, and errno tells
// why.
std::int64_t device_write(disk_file, const void* from, std::size_t bytes, int ms);

// Bytes that a port has taken and not yet sent. Those that are dropped don't hold up its closing.
int device_backlog(disk_file);
void device_drop(disk_file);

// Some program has the file open, as far as the system or an office program's mark beside it tells.
bool is_open_elsewhere(const char* name);

// The bytes of an open file as memory, so that a read costs no call of the operating system. It shows at once
// what any process of this machine writes with disk_write. A file that lies on another machine has no view:
// read it with disk_read.
#pragma once
#include "platform/files.h"

struct file_view {
  const std::uint8_t* bytes = nullptr;
  std::uint64_t room = 0;              // the size the file may ever reach
  std::atomic<std::uint64_t> size{0};  // as last measured; the file may have grown since
  disk_file file = no_file;
};

bool open_view(file_view&, disk_file, std::uint64_t room);
void close_view(file_view&);  // before the file is closed, when no thread reads any more

// False when the bytes aren't all there (the file is shorter, or was cut a moment ago), when the device fails
// and when there's no view: disk_read then tells why.
bool view_read(file_view&, std::uint64_t at, void* to, std::size_t bytes);

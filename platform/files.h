// Files with 64-bit positions, and byte ranges of them that stations lock against each other.
//
// Names come as the system's own texts write them: Windows-1252, '\' or '/', in any letter case. host_path
// finds what is meant; the functions below take such names too.
#pragma once

using file_handle = int;
constexpr file_handle no_file = -1;

namespace file_mode {
constexpr unsigned read_only = 1, create = 2, must_be_new = 4, truncate = 8, append = 0x10,
                   delete_on_close = 0x20, exclusive = 0x40;
}

std::string host_path(const char* name);  // UTF-8, for the operating system
file_handle disk_open(const char* name, unsigned mode);
void disk_close(file_handle);

// Bytes moved; -1 on an error. A read is short only at the end of the file, a write only on a full disk.
std::int64_t disk_read(file_handle, std::uint64_t at, void* to, std::size_t bytes);
std::int64_t disk_write(file_handle, std::uint64_t at, const void* from, std::size_t bytes);
std::int64_t disk_size(file_handle);
bool disk_resize(file_handle, std::uint64_t size);
bool disk_flush(file_handle);  // until the device has it

bool disk_remove(const char* name);
bool disk_rename(const char* from, const char* to);
bool disk_exists(const char* name);  // a file, not a folder
bool disk_make_folder(const char* name);
std::int64_t disk_free_space(const char* folder);
std::string temporary_folder();
std::string documents_folder();
std::string configuration_folder();

// Byte ranges. Two holders exclude each other exactly as two stations do, also two tasks of one process; a
// killed process leaves nothing behind. `holder` tells apart who locks within the process (0: the calling
// thread). Positions above the signed range drop their top bit. A release frees exactly one range, the one
// that was taken.
bool try_lock_range(file_handle, std::uint64_t at, std::uint64_t length, std::uint32_t holder = 0);
bool lock_range(file_handle, std::uint64_t at, std::uint64_t length, int ms, std::uint32_t holder = 0);
bool unlock_range(file_handle, std::uint64_t at, std::uint64_t length, std::uint32_t holder = 0);

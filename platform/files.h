// Files with 64-bit positions, and byte ranges of them that stations lock against each other.
//
// Names come as the system's own texts write them: Windows-1252, '\' or '/', in any letter case. host_path
// finds what is meant; the functions below take such names too.
#pragma once

using disk_file = int;
constexpr disk_file no_file = -1;

namespace file_mode {
constexpr unsigned read_only = 1, create = 2, must_be_new = 4, truncate = 8, append = 0x10,
                   delete_on_close = 0x20, exclusive = 0x40;
}

std::string host_path(const char* name);  // UTF-8, for the operating system
disk_file disk_open(const char* name, unsigned mode);
void disk_close(disk_file);

// Bytes moved; -1 on an error. A read is short only at the end of the file, a write only on a full disk.
std::int64_t disk_read(disk_file, std::uint64_t at, void* to, std::size_t bytes);
std::int64_t disk_write(disk_file, std::uint64_t at, const void* from, std::size_t bytes);
std::int64_t disk_size(disk_file);
bool disk_resize(disk_file, std::uint64_t size);
bool disk_flush(disk_file);  // until the device has it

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
bool try_lock_range(disk_file, std::uint64_t at, std::uint64_t length, std::uint32_t holder = 0);
bool lock_range(disk_file, std::uint64_t at, std::uint64_t length, int ms, std::uint32_t holder = 0);
bool unlock_range(disk_file, std::uint64_t at, std::uint64_t length, std::uint32_t holder = 0);

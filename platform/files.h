// Files with 64-bit positions, and byte ranges of them that stations lock against each other.
//
// Names come as the system's own texts write them: Windows-1252, '\' or '/', in any letter case, a drive
// letter standing for the root folder, "COM1" and "LPT1" for the machine's ports. Every function below finds
// the file that is meant; a name that is written like the file on the disk costs no search. After a failure
// errno tells why.
#pragma once

using disk_file = int;
constexpr disk_file no_file = -1;

namespace file_mode {
constexpr unsigned read_only = 1;    // else for reading and writing
constexpr unsigned create = 2;       // when there is no such file yet
constexpr unsigned must_be_new = 4;  // with create: fails when there is one
constexpr unsigned truncate = 8;
constexpr unsigned append = 0x10;           // every write goes to the end
constexpr unsigned delete_on_close = 0x20;  // the name is gone at once, the bytes when the last handle closes
constexpr unsigned exclusive = 0x40;        // fails while somebody else has it open exclusively
}

disk_file disk_open(const char* name, unsigned mode);
disk_file disk_duplicate(disk_file);  // the same open file under a second handle
void disk_close(disk_file);

// Bytes moved; -1 on an error. A read is short only at the end of the file, a write only on a full disk.
std::int64_t disk_read(disk_file, std::uint64_t at, void* to, std::size_t bytes);
std::int64_t disk_write(disk_file, std::uint64_t at, const void* from, std::size_t bytes);
std::int64_t disk_size(disk_file);
bool disk_resize(disk_file, std::uint64_t size);
bool disk_reserve(disk_file, std::uint64_t size);  // real space: no later write finds the disk full
bool disk_flush(disk_file);                        // until the device has it
void disk_begin_flush(disk_file);                  // the device is given it, and nobody waits

bool disk_remove(const char* name);
bool disk_rename(const char* from, const char* to);  // replaces `to` in one step
bool disk_exists(const char* name);                  // a file, not a folder
std::int64_t disk_changed_at(const char* name);      // seconds since 1970, -1 when there is no such file
std::int64_t disk_state(const char* name);           // another one after each change
bool disk_make_folder(const char* name);             // true also when it is there already
bool is_closed_to_user(const char* name);            // there is such a file or folder, but he may not read it
std::int64_t disk_free_space(const char* folder);
std::vector<std::string> disk_list(const char* pattern);  // files that fit '*' and '?', without their folder
std::string host_path(const char* name);                  // UTF-8, for whoever talks to the operating system

// The user's folders, made when missing; they end in '/'.
std::string temporary_folder();
std::string documents_folder();
std::string configuration_folder();

// Byte ranges. Whoever holds one excludes all others: another station exactly as another task of this process
// or another handle on the same file; a task that asks again for what it holds itself is refused too. A
// release frees exactly the range that was taken, by whichever thread. A closed handle and a killed process
// leave nothing behind. Positions above the signed range drop their top bit.
bool try_lock_range(disk_file, std::uint64_t at, std::uint64_t length);
bool unlock_range(disk_file, std::uint64_t at, std::uint64_t length);  // false: not held by this handle

// Waits at most `ms` for it, or as long as it takes (forever).
bool lock_range(disk_file, std::uint64_t at, std::uint64_t length, int ms);
// The same without taking it, and never for ever: true as soon as nobody holds any of it.
bool wait_for_range(disk_file, std::uint64_t at, std::uint64_t length, int ms);

// Not 0 while nobody else has the file open. The number stays the same for as long as that is so: what was
// read from the file under it still stands, and needn't be read again.
std::uint32_t sole_use(disk_file);

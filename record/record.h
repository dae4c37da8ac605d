// The record manager: database files that several stations read and write at once.
#pragma once
#include "keytrees/keytrees.h"
#include "mem_block.h"
#include "platform/files.h"

struct wildcard_search;

// Records. `db` is a database slot, 0 the task's current one.
record_buffer* rcalc(int db, int table);
record_buffer* rctmp();
bool rcclr(record_ref);
void rccpy(record_ref from, record_ref to);
int rcsize(record_ref);
void rcdmp(record_buffer*);
record_buffer* rcone(int db, int n);
record_buffer* rconel(int db, int n);
record_buffer* rcred(int db, mlDMA);
record_buffer* rcredl(int db, mlDMA);
record_buffer* rcredf(int db, mlDMA, int table);
record_buffer* rcredlf(int db, mlDMA, int table);
mlDMA rcwrt(int db, record_buffer*);
mlDMA rcwrtd(int db, record_buffer*);
mlDMA rcwrt_fast(int db, record_buffer*);
void rcwrtd_fast(int db, record_buffer*);
bool rcdel(int db, record_buffer*);
int rccmp(const record_buffer*, const record_buffer*);
std::uint8_t* rcxpd(std::uint32_t flags, record_buffer*, std::uint8_t* at, int count, std::uint8_t** keep);

// Locks. `db` -1 is the task's current database.
int rcdlok(int db, std::uint64_t key);
bool rcdunlok(int db, std::uint64_t key);
int lock_database(int db, const char* why);
void unlock_database(int db);
int TestLock(int db, mlDMA, int mode, char* holder, int size, record_buffer** rec);
bool WeBrokeLock(int db, mlDMA);
bool WarnPWSLockSet();
constexpr std::uint64_t chain_key(int table) { return 1016 + 8 * static_cast<std::uint64_t>(table); }

// Searching an index. `key` is the key followed by a record's 8-byte address.
mlDMA ixbest(int db, index_handle, std::uint8_t* key);
mlDMA ixexac(int db, index_handle, std::uint8_t* key);
mlDMA ixstep(int db, index_handle, std::uint8_t* key, int direction);
mlDMA idxwld(int db, wildcard_search*);
bool ixela(int db, index_handle, const std::uint8_t* element);
bool ixeld(int db, index_handle, const std::uint8_t* element, int table, int index);
int index_sig(index_handle);
int index_sub(index_handle, const std::uint8_t* key);

// Databases and raw access
int kelopen(const char* path);
void kelclose(int db);
int dadfil(int db, const char* table);
void keldad(int db);
void* kelin(int db, std::uint64_t at, int count, void* out);
bool kelout(int db, std::uint64_t at, int count, const void* in);

// Other files
namespace open_mode {
constexpr int read_only = 2, create = 4, temporary = 0x10, exclusive = 0x20, delete_on_close = 0x40,
              append = 0x80;
}
disk_file open_file(const char* path, int mode);
int read_file(disk_file, void* to, int bytes);
int write_file(disk_file, const void* from, int bytes);
std::int64_t lseek_file(disk_file, std::int64_t offset, int origin);
bool truncate_file(disk_file);
void close_handle(disk_file);
bool delete_file(const char* path);
bool find_file(const char* pattern, char* name);
bool next_file(char* name);

int ststs(char* text);
void ini_G_record();

// Where a file lies, and what the stations that share it may rely on there.
#pragma once
#include "files.h"

enum class drive_kind {
  unknown,
  here,    // a disk of this machine: all its writers go through this machine's memory of the file
  server,  // NFS or SMB: stations see each other's locks, and the bytes too with file_mode::database
  loose,   // mounted in another way: stations may see neither
};
drive_kind drive_of(disk_file);
bool is_deleted(disk_file);  // or another file has taken its name: what it gets now is lost

// A Linux server that starts anew leaves a file on NFS to the first station that returns, which then locks
// without asking what others still hold. It doesn't when the file bears a mark. Only the owner can give it
// that, and whoever writes without being in the file's group takes it away.
void forbid_leases(disk_file);

// Asks a drive again that has refused to unlock something, as when a network breaks. False: it still refuses,
// and others may find that locked until this handle is closed.
bool unlock_refused(disk_file);

// Whatever is made in a folder that a group shares is the group's, too, though its user's umask keeps others
// out. files.h sees to that; this is for what was made otherwise. It takes a host_path.
void share_with_group(const std::string& path);

// Byte ranges (files.h) for a change that takes many of them. On a server each would be two requests, so they
// are taken together, at the end. Only for whoever keeps all other stations from changing what the ranges
// guard, and can undo what he has done.
//
// A promised range excludes the tasks of this station at once; unlock_range leaves it for end_promises.
// `unknown`: what it guards is made only now, so that no other station can want it.
bool promise_range(disk_file, std::uint64_t at, bool unknown);
bool keep_promise(disk_file, std::uint64_t at);  // of a range that stays locked afterwards, like any other
// All that are left, with as few locks as the other stations' own leave room for. 0: done; else it's undone,
// and another station holds the range at this position.
std::uint64_t keep_promises(disk_file);
void end_promises(disk_file);

namespace file_mode {
// For disk_open, of a file that several stations change at once. This machine keeps nothing in memory of one
// that lies on a server: each read and write is a request. Of one that lies here, EWOULDBLOCK means that a
// station which was alone with it has yet to let others in.
constexpr unsigned database = 0x80;
}

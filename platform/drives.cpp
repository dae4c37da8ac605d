#include "drives.h"

#include <limits.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <string>

#include "long_waits.h"

constexpr std::uint32_t nfs = 0x6969;

drive_kind drive_of(disk_file file) {
  struct statfs where;
  struct stat is;
  if (ask_drive(file, [&] { return fstatfs(file, &where) || fstat(file, &is); })) return drive_kind::unknown;
  switch (static_cast<std::uint32_t>(where.f_type)) {
    case nfs:
    case 0x517B:      // SMB
    case 0xFF534D42:  // CIFS
    case 0xFE534D42:  // SMB 2 and 3
      return drive_kind::server;
    case 0x9123683E:  // btrfs
    case 0x2FC12FC1:  // ZFS
    case 0x01021994:  // memory
    case 0x794C7630:  // overlay
      return drive_kind::here;
    case 0x01021997:  // 9P
    case 0x00C36400:  // Ceph
    case 0x5346414F:  // AFS
    case 0x6B414653:  // AFS, the kernel's own
    case 0x786F4256:  // a virtual machine's shared folder
      return drive_kind::loose;
    case 0x65735546:  // FUSE: a desktop's network mounts, and foreign disks
      return major(is.st_dev) ? drive_kind::here : drive_kind::loose;
  }
  return major(is.st_dev) ? drive_kind::here : drive_kind::unknown;  // a device of its own
}

// The mark stays only where the group can't run the file as a program, and means nothing else there.
void forbid_leases(disk_file file) {
  struct statfs where;
  struct stat is;
  if (fstatfs(file, &where) || where.f_type != nfs || fstat(file, &is)) return;
  const mode_t marked = (is.st_mode & ALLPERMS & ~S_IXGRP) | S_ISGID;
  if (marked != (is.st_mode & ALLPERMS)) fchmod(file, marked);
}

// Some drives count no names at all: the system's word that it has gone is needed, too.
bool is_deleted(disk_file file) {
  struct stat is;
  if (ask_drive(file, [&] { return fstat(file, &is); }) || is.st_nlink) return false;
  char name[PATH_MAX];
  const ssize_t length = readlink(("/proc/self/fd/" + std::to_string(file)).c_str(), name, sizeof name);
  return length > 0 && std::string_view(name, static_cast<std::size_t>(length)).ends_with(" (deleted)");
}

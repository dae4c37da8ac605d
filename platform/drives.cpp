#include "drives.h"

#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>

drive_kind drive_of(disk_file file) {
  struct statfs where;
  struct stat is;
  if (fstatfs(file, &where) || fstat(file, &is)) return drive_kind::unknown;
  switch (static_cast<std::uint32_t>(where.f_type)) {
    case 0x6969:      // NFS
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

/*
 * Opens Unix stream sockets and moves whole blocks through them. Listening and connecting share
 * one helper, and a listener first connects to its own path to learn whether somebody still serves
 * it. An accepted socket is passed on only when the kernel names the same user at the other end;
 * reading and writing share one loop that goes on after partial transfers.
 */
#include "local_sockets.h"

#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>
#include <cerrno>

static int socket_for(const char* path, int (*attach)(int, const sockaddr*, socklen_t)) {
  sockaddr_un address{AF_UNIX};
  // The terminating zero must fit too, since strcpy doesn't check.
  if (std::strlen(path) >= sizeof address.sun_path) return -1;
  std::strcpy(address.sun_path, path);
  const int s = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
  if (s < 0 || !attach(s, reinterpret_cast<sockaddr*>(&address), sizeof address)) return s;
  close(s);
  return -1;
}

int connect_to(const char* path) { return socket_for(path, connect); }

int listen_at(const char* path) {
  if (struct stat file; !lstat(path, &file)) {
    const int living = connect_to(path);
    close_socket(living);
    if (living >= 0 || !S_ISSOCK(file.st_mode) || unlink(path)) return -1;
  }
  const int s = socket_for(path, bind);
  // The mode is set before listen, as nobody can connect until then.
  if (s < 0 || (!chmod(path, S_IRUSR | S_IWUSR) && !listen(s, 4))) return s;
  close(s);
  return -1;
}

int accept_own_user(int listener) {
  for (;;) {
    const int s = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
    if (s < 0 && errno != EINTR && errno != ECONNABORTED) return -1;
    ucred partner{};
    socklen_t size = sizeof partner;
    const timeval patience{.tv_sec = 5};
    // An interrupted or aborted accept comes here with -1, fails the first test and goes round
    // again.
    if (s >= 0 && !getsockopt(s, SOL_SOCKET, SO_PEERCRED, &partner, &size) && partner.uid == geteuid() &&
        !setsockopt(s, SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience))
      return s;
    close_socket(s);
  }
}

template <class Move>
static bool move_all(std::size_t bytes, Move move) {
  for (std::size_t done = 0; done < bytes;) {
    const ssize_t moved = move(done);
    if (moved < 0 && errno == EINTR) continue;
    // 0 from recv means that the partner has closed; the send timeout of an accepted socket
    // arrives as -1 with EAGAIN.
    if (moved <= 0) return false;
    done += moved;
  }
  return true;
}

bool socket_read(int s, void* to, std::size_t bytes) {
  return move_all(bytes, [&](std::size_t at) { return recv(s, static_cast<char*>(to) + at, bytes - at, 0); });
}

bool socket_write(int s, const void* from, std::size_t bytes) {
  return move_all(bytes, [&](std::size_t at) {
    return send(s, static_cast<const char*>(from) + at, bytes - at, MSG_NOSIGNAL);
  });
}

void end_socket(int s) {
  if (s >= 0) shutdown(s, SHUT_RDWR);
}

void close_socket(int s) {
  if (s >= 0) close(s);
}

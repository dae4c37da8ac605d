// Stream sockets between programs of the same user on this machine. A socket is a number, -1 none.
#pragma once

int listen_at(const char* path);    // in place of one that a dead program has left, never of another file
int accept_own_user(int listener);  // waits; programs of other users are turned away
int connect_to(const char* path);

// All the bytes, or false. A partner who takes none for some seconds counts as gone.
bool socket_read(int socket, void* to, std::size_t bytes);
bool socket_write(int socket, const void* from, std::size_t bytes);

void end_socket(int socket);  // whoever waits on it returns
void close_socket(int socket);

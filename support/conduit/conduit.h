// Programs outside that ask this station for its items, and that it asks for theirs; and programs of dealers,
// which order seed.
//
// Both connect to a local stream socket, only as the station's own user, one program at a time on each
// socket. Each message is a 32-bit kind, a 32-bit length and so many bytes. The setting SOCKET names that for
// items:
//
//   kind 3   a directory request: a text with its NUL, "MAIN,TERM,!TERM"
//   kind 4   its reply: a record image (mem_block.h) with the list's columns in fields 1 to 6, a row for each
//            occurrence; no bytes: the request was taken, and there is nothing to show
//
// DEALER SOCKET names that for dealers, whose calls (kind 5) and answers (kind 6) README.md describes.
#pragma once

namespace conduit_kind {
constexpr std::uint16_t directory_request = 3, directory_reply = 4, dealer_call = 5, dealer_answer = 6;
}

struct conduit_block {
  std::uint16_t kind;
  const char* text;
  std::uint32_t length;  // with the NUL
  void* connection;      // conduit_handle of the global record
};

// Not 0: no reply has come. 0: the block holds it, a sound record image on shared_heap, which the caller
// frees.
std::int16_t send_block(conduit_block*);

// Listen until close_conduit, which closes both. `answer` gives the reply, on the socket's own thread.
bool open_conduit(const char* path, std::string (*answer)(const char* request));
bool open_dealer_socket(const char* path, std::string (*answer)(const std::string& call));
void close_conduit();

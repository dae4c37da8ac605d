// What a long run shows and tells of itself.
#pragma once
#include <cstdint>

// The status line of the calling task's screen: its prompt "@L", else "@"; the page count goes to "@P". An
// empty text clears. They never wait for the user, and may be called with or without the drawing lock.
void show_status(const char* text);
void show_count(const char* text);

// Never null; empty for what isn't known.
namespace run_fact {
constexpr int program_file = 23, user = 37;
}
const char* run_info(int what);

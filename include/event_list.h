// What a screen and its prompts do when something happens: five lists side by side. Entry k of each list
// makes one binding: module number, function number, numeric argument, argument text, and the mask that says
// when.
#pragma once

struct event_lists {
  char* modules;
  char* functions;
  char* arguments;
  char* argument_texts;
  char* masks;
};

// The most characters that a task takes over of each list, for a prompt and for the whole screen.
struct event_list_room {
  int modules, functions, arguments, argument_texts, masks;
};
constexpr event_list_room prompt_list_room{39, 49, 59, 99, 159}, screen_list_room{499, 799, 1199, 999, 1399};

inline bool has_functions(const event_lists& l) { return l.modules && *l.modules && *l.modules < 0x80; }

// Function numbers that don't name an export.
constexpr int open_screen_function = -1, open_screen_function_2 = -2, run_report_function = -3;

namespace event_mask {
constexpr std::uint32_t event(int n) { return 1u << (n - 1); }  // events 1 to 13
constexpr std::uint32_t key_coded = 0x2000;                     // the key is 311 + the top seven bits
constexpr std::uint32_t key(unsigned code) { return key_coded | (code - 311) << 25; }
constexpr unsigned key_of(std::uint32_t mask) { return 311 + (mask >> 25); }
// The entry runs for further events when ...
constexpr std::uint32_t when_changed = 0x4000, when_unchanged = 0x8000, when_filled = 0x10000,
                        when_empty = 0x20000;
// The entry runs only if ...
constexpr std::uint32_t if_changed = 0x40000, if_unchanged = 0x80000, if_filled = 0x100000,
                        if_empty = 0x200000;
constexpr std::uint32_t screen_start = 0x400000, screen_end = 0x800000, entry = 0x1000000;
}

// The attribute words of a prompt's boxes: how they are framed and filled. Edges are four bits, one for each
// side: box_look::edge(box_look::plain, side::left).
#pragma once

namespace side {
enum : std::uint8_t { top, bottom, left, right, count };
}

namespace box_look {
// Shapes
constexpr std::uint64_t raised = 0x40000000;       // a button
constexpr std::uint64_t twofold = 0x4000000;       // with it: as the small buttons of bars and lists
constexpr std::uint64_t deep = 0x10;               // with it: the second ring further inside
constexpr std::uint64_t shaded = 0x8000ull << 32;  // from the upper to the lower colour
constexpr std::uint64_t darker = 0x4000ull << 32;
constexpr std::uint64_t hot = 0x40000ull << 32;                      // answers to the mouse
constexpr std::uint64_t unseen = 0x8000001, no_ground = 1ull << 32;  // paint nothing
constexpr std::uint64_t no_outline = 0x8000000;                      // without a frame when it's current

// Lines inside the frame
constexpr std::uint64_t inner_line = 8 | 2ull << 32, inner_thick = 2, inner_light = 4;

// Edges, by the bit of the upper one
constexpr std::uint64_t bevelled = 0x20, bevelled_black = 0x200, sunken = 0x2000, plain = 0x20000,
                        bevelled_black_2 = 4ull << 32, black = 0x40ull << 32, white = 0x400ull << 32;
constexpr std::uint64_t edge(std::uint64_t kind, int side) { return kind << side; }
constexpr std::uint64_t all_edges(std::uint64_t kind) { return kind * 15; }
constexpr std::uint64_t single_lines = 0x20000000;  // bevelled edges without their second line

// Lines of a list
constexpr std::uint64_t one_separator = 0xA00000, two_separators = 0x3000000;
}

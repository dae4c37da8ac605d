// How the box of a label or a field is filled and framed: the bits of a prompt_descriptor's normal_look, and
// of the current_look that it has with the cursor in it. Without any, its frame has the `fill` of its colour
// block (colours.h); inside that it has `lower`, with an outline of `upper`.
//
//   box.normal_look = box_look::shaded | box_look::edge(box_look::plain, side::bottom);
//   DisplayPrompt(paint::label, &box, &task->colours[task_look::display], "Totals", 0, 0);
//
// A field paints all inside its frame anew at each key: lines around it need a frame as wide as they are.
#pragma once

namespace side {
enum : std::uint8_t { top, bottom, left, right, count };
}

namespace box_look {
// Grounds
constexpr std::uint64_t shaded = 0x8000ull << 32;  // as the headings of lists are, from top to bottom
constexpr std::uint64_t darker = 0x4000ull << 32;  // its frame, by a quarter
constexpr std::uint64_t hot = 0x40000ull << 32;    // shaded, and of another colour under the mouse
// Either of the two: no box. A field's text stands on what lies under it; a label takes its prompt off the
// screen. With `hot` the box shows all the same, for no_ground without its edges.
constexpr std::uint64_t unseen = 0x8000001, no_ground = 1ull << 32;
constexpr std::uint64_t no_outline =
    0x8000000;  // no frame follows the mouse, or the cursor through its lines

// Buttons, in the colours of look::button
constexpr std::uint64_t raised = 0x40000000;
constexpr std::uint64_t twofold = 0x4000000;         // with it: a shadow below and on the right
constexpr std::uint64_t deep = 0x10;                 // with it: paint::second_ring lies further inside
constexpr std::uint64_t picture_moves = 0x80000000;  // in current_look: its picture gives way by a pixel

// A line around the inside: dark, of one pixel or two; with inner_light it is light.
constexpr std::uint64_t inner_line = 8 | 2ull << 32, inner_thick = 2, inner_light = 4;

// Edges. Each kind has four bits, one for each side; these are the upper ones.
constexpr std::uint64_t plain = 0x20000;  // as the lines of lists are
constexpr std::uint64_t black = 0x40ull << 32, white = 0x400ull << 32;
// Bevels lie inside those: light above and on the left, dark or black on the other sides; sunken the reverse.
constexpr std::uint64_t bevelled = 0x20, bevelled_black = 0x200, bevelled_black_2 = 4ull << 32,
                        sunken = 0x2000;
constexpr std::uint64_t single_lines = 0x20000000;  // the last three without their second line,
constexpr std::uint64_t keeps_lines = 0x10000000;   // unless this is there too
constexpr std::uint64_t edge(std::uint64_t kind, int side) { return kind << side; }
constexpr std::uint64_t all_edges(std::uint64_t kind) { return kind * 15; }

// Between the lines of a list: a rule, or a light and a dark line. Any bit of a kind counts.
constexpr std::uint64_t one_separator = 0xA00000;
constexpr std::uint64_t ridges = 0x2000000, grooves = 0x1000000, two_separators = ridges | grooves;
}

// The colours that the suite comes with: the palette, the plain look that is always there, and the two
// schemes that every new company finds in its list.
#include "global_record.h"
#include "kelhue/kelhue.h"
#include "record/record.h"
#include "schemes.h"
#include "screen.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

// Puts the built-in colours into the global record and the current task at start, and writes two
// named schemes into a company's record. load_looks lays the palette down first, because
// plain_tone reads global.palette while put_plain_look turns its table of codes into colours. The
// table `stored` serves twice: load_looks translates its daylight column for the running program,
// and store_color_schemes writes both columns as texts. color_scheme puts the plain look back for
// a task that has no colours yet.
static global_record& global = *get_global_record();

namespace {

// In the order of `tone`. All that texts are written in can be read on white and on light gray.
constexpr colour palette[tone::count] = {
    rgb(0, 0, 0),       rgb(120, 127, 136), rgb(168, 175, 184), rgb(224, 228, 233), rgb(255, 255, 255),
    rgb(16, 42, 92),    rgb(24, 72, 150),   rgb(28, 90, 190),   rgb(98, 44, 140),   rgb(112, 52, 164),
    rgb(16, 92, 46),    rgb(46, 160, 84),   rgb(120, 16, 24),   rgb(164, 24, 30),   rgb(200, 24, 32),
    rgb(150, 20, 76),   rgb(112, 68, 32),   rgb(232, 132, 28),  rgb(246, 206, 72),  rgb(255, 246, 204),
    rgb(150, 190, 60),  rgb(8, 92, 108),    rgb(92, 200, 216),  rgb(148, 32, 120),  rgb(214, 76, 176),
    rgb(204, 228, 248), rgb(212, 168, 48),  rgb(108, 76, 4),    rgb(184, 104, 56),  rgb(128, 64, 28),
    rgb(80, 84, 18),    rgb(62, 80, 102)};

// The plain look, a row for each colour block with its first twelve colours: places in the palette, or one of
// these.
enum : std::uint8_t { as_it_is = 100, lighter, darker, pale, pale_blue, cream };
using namespace tone;
// Codes below 100 index the palette and those from 100 on are special, so the palette can't grow
// past 100 tones. A row's place is its block's number, a column's place the position of the colour
// inside colour_block. as_it_is keeps what the block held before.
constexpr std::uint8_t plain_look[look::count][12] = {
    {light_gray, white, dark_gray, black, red, white, dark_gray, dark_gray, black, bright_magenta, lighter,
     darker},
    {light_gray, light_gray, light_gray, black, red, white, dark_gray, dark_gray, black, bright_magenta,
     lighter, darker},
    {light_gray, light_gray, light_gray, black, red, white, dark_gray, dark_gray, black, bright_magenta,
     lighter, darker},
    {light_gray, light_gray, light_gray, black, blue, white, dark_gray, dark_gray, black, bright_magenta,
     as_it_is, as_it_is},
    {light_gray, pale_blue, light_gray, black, blue, white, dark_gray, blue, black, bright_magenta, as_it_is,
     as_it_is},
    {dark_gray, light_gray, light_gray, as_it_is, as_it_is, white, dark_gray, dark_gray, black, as_it_is,
     lighter, darker},
    {pale, pale, pale, black, dark_gray, white, dark_gray, dark_gray, black, as_it_is, lighter, darker},
    {pale, pale, pale, as_it_is, dark_gray, white, dark_gray, dark_gray, black, as_it_is, lighter, darker},
    {light_gray, dark_gray, white, black, red, white, dark_gray, dark_gray, black, bright_magenta, lighter,
     darker},
    {as_it_is, as_it_is, as_it_is, as_it_is, as_it_is, as_it_is, as_it_is, as_it_is, as_it_is, as_it_is,
     as_it_is, as_it_is},
    {light_gray, dark_gray, white, black, red, white, dark_gray, bright_red, black, bright_magenta, lighter,
     darker},
    {light_gray, dark_gray, white, blue, purple, white, dark_gray, dark_gray, black, pale, lighter, darker},
    {as_it_is, as_it_is, as_it_is, as_it_is, as_it_is, as_it_is, as_it_is, as_it_is, as_it_is, as_it_is,
     as_it_is, as_it_is},
    {light_gray, white, bright_green, red, purple, white, dark_gray, bright_red, black, pale, lighter,
     darker},
    {light_gray, pale, pale, blue, purple, white, dark_gray, dark_gray, black, pale, lighter, darker},
    {black, cream, white, black, bright_red, white, dark_gray, dark_gray, black, white, lighter, darker}};

// The gray is read at the time of the call, so lighter and darker follow the global palette. The
// caller has to sort out as_it_is: it would fall to the default and index the palette with 100.
colour plain_tone(std::uint8_t which) {
  const colour gray = global.palette[light_gray];
  // Takes a seventh off, rounded down: 224 becomes 224 - 2240 / 70 = 192.
  const auto part = [](unsigned c) { return c - 10 * c / 70; };
  switch (which) {
    case lighter: return rgb_adjust(gray, 40);
    case darker: return rgb(part(red_of(gray)), part(green_of(gray)), part(blue_of(gray)));
    case pale: return rgb(0xDC, 0xDC, 0xDC);
    case pale_blue: return rgb(0xC1, 0xD2, 0xEE);
    case cream: return rgb(0xFF, 0xFF, 0xE1);
    default: return global.palette[which];
  }
}

void put_plain_look() {
  for (int b = 0; b < look::count; ++b) {
    colour words[16];
    colour_block& block = global.colour_blocks[b];
    // The block is handled as a row of sixteen colours, so the order of its members has to match
    // the columns of plain_look. The last four words go back as they came.
    std::memcpy(words, &block, sizeof words);
    for (int w = 0; w < 12; ++w)
      if (plain_look[b][w] != as_it_is) words[w] = plain_tone(plain_look[b][w]);
    std::memcpy(&block, words, sizeof words);
  }
  // A reference to the array, not a copy: the assignments land in the global block itself.
  colour(&lines)[4] = global.colour_blocks[look::line].alternatives;
  lines[0] = lines[2] = global.palette[white];
  lines[1] = lines[3] = global.palette[light_gray];
  // Just the first two alternatives are set here; the loop above doesn't reach them by name.
  colour(&current)[4] = global.colour_blocks[look::global_current_line].alternatives;
  current[0] = current[1] = plain_tone(pale);
}

// The stored schemes, element by element. Daylight is what new companies begin with: a quiet ground, white
// fields, and one warm field where the cursor stands, framed in blue like its label. Classic has
// blue data on gray, and red ones in a green frame at the cursor.
struct element_colours {
  // The colours are kept as texts, a name or rgb(...), because that is the form in which they go
  // into the company's record.
  const char *name, *daylight, *classic;
};
// A row's place decides its field in the record: index 0 goes to field 3, "Mouse touchline" at
// index 10 to field 13. Moving a row would give records already stored another meaning.
constexpr element_colours stored[scheme_elements] = {
    {"Display patch top", "rgb(250,251,252)", "White"},
    {"Display patch bottom", "rgb(238,241,244)", "LtGray"},
    {"Prompt patch top", "rgb(220,236,252)", "White"},
    {"Prompt patch bottom", "rgb(178,210,244)", "rgb(196,226,204)"},
    {"Display mask", "rgb(255,255,255)", "White"},
    {"Prompt mask", "rgb(255,248,212)", "White"},
    {"Display patch text", "rgb(28,38,50)", "Black"},
    {"Prompt patch text", "rgb(8,26,56)", "Black"},
    {"Display mask text", "rgb(20,28,40)", "Blue"},
    {"Prompt mask text", "rgb(10,20,44)", "Red"},
    {"Mouse touchline", "rgb(36,112,192)", "IGreen"},
    {"Scrollbar button top", "rgb(244,247,250)", "White"},
    {"Scrollbar button bottom", "rgb(214,222,230)", "LtGray"},
    {"Scrollbar track", "rgb(228,232,237)", "rgb(200,206,213)"},
    {"Button top", "rgb(252,253,255)", "White"},
    {"Button bottom", "rgb(222,230,238)", "LtGray"},
    {"Button text", "rgb(16,38,68)", "Black"},
    {"Background border top", "rgb(204,212,221)", "rgb(200,206,213)"},
    {"Background border bottom", "rgb(214,220,227)", "LtGray"},
    {"Background center", "rgb(238,241,244)", "LtGray"},
    {"Background border text", "rgb(20,28,40)", "Black"},
    {"Background center text", "rgb(20,28,40)", "Black"},
    {"Veneer top", "rgb(218,225,232)", "rgb(220,220,220)"},
    {"Veneer bottom", "rgb(204,213,222)", "rgb(220,220,220)"},
    {"Veneer text", "rgb(14,30,54)", "Black"},
    {"Multiline separator", "rgb(214,220,227)", "rgb(200,206,213)"}};

}

// The plain look, unless the task has its colours already.
void color_scheme() {
  trace_scope trace(365);
  const PWS* task = current_pws();
  // A display look without a fill is the sign that the task has no colours. What gets written are
  // the global blocks, not the task's own.
  if (!task->scheme_busy && !task->colours[task_look::display].fill) put_plain_look();
}

// Before the first window opens.
void load_looks() {
  // Has to come before put_plain_look, which looks its tones up in the global palette.
  std::copy(std::begin(palette), std::end(palette), global.palette);
  palette_reset();
  global.text_colour[0] = palette[black];
  global.text_colour[1] = palette[white];
  global.highlight_norm = palette[light_yellow];
  global.highlight_alt = palette[crystal];
  put_plain_look();
  PWS* task = current_pws();
  // Replaces the task's blocks as a whole, so it has to follow put_plain_look and precede the
  // single elements below.
  for (int n = 0; n < task_look::count; ++n) task->colours[n] = global.colour_blocks[shared_looks[n]];
  for (const element_colours& e : stored) put_element(e.name, trans_color(e.daylight));
  share_task_colours();
  set_system_colors("", 0);
}

// Enters the schemes that a company lacks.
bool store_color_schemes(int db) {
  // The first name gets the daylight column, any other the classic one.
  constexpr const char* names[] = {usual_scheme, "Classic"};
  record_ptr record(rconel(db, 9));
  if (!record) return false;
  for (const char* name : names) {
    const int count = occ_count(record.get(), 1);
    int n = 1;
    while (n <= count && text_compare(occ_text(record.get(), 1, n), name)) ++n;
    // A scheme of that name stays as it is, with whatever the company has changed in it, so
    // repeated calls add no duplicates.
    if (n <= count) continue;
    occ_put_text(record.get(), 1, n, name);
    occ_put_text(record.get(), 2, n, "V2");
    for (int e = 0; e < scheme_elements; ++e)
      occ_put_text(record.get(), e + 3, n, name == names[0] ? stored[e].daylight : stored[e].classic);
  }
  // The record is written even if no scheme was missing; the result tells whether writing
  // succeeded.
  return rcwrtd(db, record) != 0;
}

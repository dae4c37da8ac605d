// Colours as texts: "Blue", "PAL(7)", "RGB(0,80,160)", or the name of a part of the colour scheme.
#include "global_record.h"
#include "kelhue/kelhue.h"
#include "screen.h"

static global_record& global = *get_global_record();

namespace {

// Where a colour stands, and what `which` says of it.
enum source : std::uint8_t {
  gray,       // nowhere: how bright it is, 0 to 255
  named,      // in the palette: its tone
  of_look,    // in the colour scheme: the part of a screen
  of_screen,  // in the screen's own colours: likewise
};

// What a text means, told by its first two letters and, where `at` isn't 0, by `letters` from that place on.
// The first row that fits counts.
struct meaning {
  const char* first;
  int at;  // from 1
  const char* letters;
  source from;
  std::uint8_t which;
  colour colour_block::*word = nullptr;  // which colour of that part
};

constexpr colour colour_block::*fill = &colour_block::fill, colour_block::*lower = &colour_block::lower,
                 colour_block::*text = &colour_block::text, colour_block::*lit = &colour_block::lit_text;
constexpr std::uint8_t pale = 0xDC;

constexpr meaning meanings[] = {
    {"BA", 5, "_F", of_look, look::patch_3d, fill},
    {"BA", 5, "_C", of_look, look::mask_3d, lower},
    {"BA", 5, "_M", of_look, look::mask_3d, text},
    {"BA", 0, "", of_look, look::patch_3d, text},
    {"BG", 3, "C", of_look, look::patch_3d, text},
    {"BG", 0, "", of_look, look::mask_3d, text},
    {"BL", 3, "AC", named, tone::black},
    {"BL", 5, "GR", named, tone::blue_gray},
    {"BL", 0, "", named, tone::blue},
    {"BR", 0, "", named, tone::brown},
    {"BU", 7, "_P", of_look, look::button, lower},
    {"BU", 7, "_M", of_look, look::button, lower},
    {"BU", 7, "_F", of_look, look::button, fill},
    {"BU", 0, "", of_look, look::button, text},
    {"CO", 0, "", named, tone::copper},
    {"CR", 0, "", named, tone::crystal},
    {"CY", 0, "", named, tone::cyan},
    {"DK", 3, "BL", named, tone::dark_blue},
    {"DK", 3, "RE", named, tone::dark_red},
    {"DK", 3, "CO", named, tone::dark_copper},
    {"DK", 3, "GO", named, tone::dark_gold},
    {"DK", 5, "AY", named, tone::dark_gray},
    {"DK", 0, "", gray, 0},
    {"GO", 0, "", named, tone::gold},
    {"GR", 3, "EE", named, tone::green},
    {"GR", 3, "AY", named, tone::gray},
    {"GR", 0, "", gray, 0},
    {"IB", 0, "", named, tone::bright_blue},
    {"IC", 0, "", named, tone::bright_cyan},
    {"IG", 0, "", named, tone::bright_green},
    {"IM", 0, "", named, tone::bright_magenta},
    {"IR", 0, "", named, tone::bright_red},
    {"IW", 0, "", named, tone::white},
    {"IY", 0, "", named, tone::light_yellow},
    {"LT", 3, "YE", named, tone::light_yellow},
    {"LT", 0, "", named, tone::light_gray},
    {"MA", 3, "SK", of_screen, task_look::line, text},
    {"MA", 0, "", named, tone::magenta},
    {"OL", 0, "", named, tone::olive},
    {"OR", 0, "", named, tone::orange},
    {"PA", 5, "GRAY", gray, pale},
    {"PA", 0, "", of_screen, task_look::display, text},
    {"PR", 0, "", of_screen, task_look::display, lit},
    {"PU", 0, "", named, tone::purple},
    {"RE", 0, "", named, tone::red},
    {"RU", 0, "", named, tone::ruby},
    {"VE", 7, "_P", of_look, look::label_patch, lower},
    {"VE", 7, "_M", of_look, look::label_mask, lower},
    {"VE", 7, "_F", of_look, look::label_patch, fill},
    {"VE", 0, "", of_look, look::label_patch, lit},
    {"VI", 0, "", named, tone::violet},
    {"WH", 0, "", named, tone::white},
    {"YE", 7, "GR", named, tone::yellow_green},
    {"YE", 0, "", named, tone::yellow},
};

// Up to four numbers with commas between them. Where some are missing, the last one counts for them.
int read_numbers(const char* at, unsigned (&numbers)[4]) {
  int commas = 0;
  for (unsigned& n : numbers) {
    n = 0;
    at += std::strspn(at, " ");
    for (const char* p = at; *p >= '0' && *p <= '9'; ++p) n = (n * 10 + (*p - '0')) & 0xFFFF;
    if (const char* comma = std::strchr(at, ',')) {
      at = comma + 1;
      ++commas;
    }
  }
  return commas;
}

}

colour trans_color(const char* told) {
  trace_scope trace(347);
  char upper[64] = {};  // all zeros behind the text: a row's `at` may lie past its end
  if (*told == '_') ++told;
  for (int n = 0; told[n] && n < 59; ++n)
    upper[n] = static_cast<char>(told[n] >= 'a' && told[n] <= 'z' ? told[n] - 32 : told[n]);

  unsigned n[4];
  if (!std::strncmp(upper, "PAL(", 4)) {
    if (!read_numbers(upper + 4, n)) return palette_index(n[0]);
    if (global.palette_mode != 1) return rgb(n[1], n[2], n[3]);
    palette_slot(n[0], n[1], n[2], n[3]);
    return palette_index(n[0]);
  }
  if (!std::strncmp(upper, "RGB(", 4)) {
    read_numbers(upper + 4, n);
    return 0x02000000 | rgb(n[0], n[1], n[2]);
  }
  for (const meaning& m : meanings) {
    if (std::strncmp(upper, m.first, 2)) continue;
    if (m.at && std::strncmp(upper + m.at - 1, m.letters, std::strlen(m.letters))) continue;
    switch (m.from) {
      case gray: return rgb(m.which, m.which, m.which);
      case named: return global.palette[m.which];
      case of_look: return global.colour_blocks[m.which].*m.word;
      case of_screen: return current_pws()->colours[m.which].*m.word;
    }
  }
  return global.palette[tone::black];
}

// Lighter by so many percent of the way to white, or darker for a percentage below 0.
colour rgb_adjust(colour c, int percent) {
  const auto adjusted = [percent](int part) {
    return percent > 0 ? part + (255 - part) * percent / 100 : part * (100 + percent) / 100;
  };
  return rgb(adjusted(red_of(c)), adjusted(green_of(c)), adjusted(blue_of(c)));
}

// A text that trans_color turns into the colour again. The palette's names are those that users see.
std::string color_name(colour c) {
  static constexpr const char* names[] = {
      "Black",    "DkGray",  "Gray",   "LtGray",   "White",       "DkBlue",  "Blue",  "IBlue",
      "Purple",   "Violet",  "Green",  "IGreen",   "DkRed",       "Red",     "IRed",  "Ruby",
      "Brown",    "Orange",  "Yellow", "LtYellow", "YellowGreen", "Cyan",    "Icyan", "Magenta",
      "IMagenta", "Crystal", "Gold",   "DkGold",   "Copper",      "DkCopper"};
  for (std::size_t n = 0; n < std::size(names); ++n)
    if (global.palette[n] == c) return names[n];
  char text[40];
  std::snprintf(text, sizeof text, "rgb(%u,%u,%u)", red_of(c), green_of(c), blue_of(c));
  return text;
}

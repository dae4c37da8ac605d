// Fonts: from a request to widths and images of characters.
//
// We read the font files ourselves, since the desktop's settings for smoothing and hinting would make texts
// measure and look different from one machine to the next.
#include "glyphs.h"

#include <ft2build.h>

#include <cmath>

#include "bars.h"
#include "platform/braces.h"
#include "platform/code_page.h"
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_OUTLINE_H

enum { sans, serif, fixed, families };  // from here on, those of barcodes

struct face_file {
  const char* name;
  FT_Face face;
  FT_UInt number[256];  // of each character
};

static face_file files[families][4] = {  // regular, bold, italic, both
    {{"LiberationSans-Regular.ttf"},
     {"LiberationSans-Bold.ttf"},
     {"LiberationSans-Italic.ttf"},
     {"LiberationSans-BoldItalic.ttf"}},
    {{"LiberationSerif-Regular.ttf"},
     {"LiberationSerif-Bold.ttf"},
     {"LiberationSerif-Italic.ttf"},
     {"LiberationSerif-BoldItalic.ttf"}},
    {{"LiberationMono-Regular.ttf"},
     {"LiberationMono-Bold.ttf"},
     {"LiberationMono-Italic.ttf"},
     {"LiberationMono-BoldItalic.ttf"}}};

static FT_Library library;
static std::mutex reading;  // guards the font files; everything made from them never changes again

static std::string path_of(const char* name) {
  for (const char* folder :
       {"/usr/share/fonts/truetype/liberation2/", "/usr/share/fonts/truetype/liberation/",
        "/usr/share/fonts/liberation-fonts/", "/usr/share/fonts/liberation/"}) {
    const std::string path = std::string(folder) + name;
    if (FILE* found = std::fopen(path.c_str(), "rb")) {
      std::fclose(found);
      return path;
    }
  }
  std::fprintf(stderr, "The font %s is missing: install the package fonts-liberation2.\n", name);
  std::_Exit(1);
}

static face_file& opened(const font& f) {
  face_file& file = files[f.family][f.bold + 2 * f.italic];
  if (file.face) return file;
  if ((!library && FT_Init_FreeType(&library)) ||
      FT_New_Face(library, path_of(file.name).c_str(), 0, &file.face)) {
    std::fprintf(stderr, "The font %s can't be read.\n", file.name);
    std::_Exit(1);
  }
  for (int c = 32; c < 256; c++)
    file.number[c] =
        FT_Get_Char_Index(file.face, unicode_of[static_cast<unsigned char>(shown_as(static_cast<char>(c)))]);
  return file;
}

static int rounded(double v) { return static_cast<int>(std::lround(v)); }

// The average width that callers usually ask for is 0.40 of the height, cut to whole pixels: it means the
// face as it is. Another one makes the letters narrower or wider in proportion, so that a caller who fits a
// text by asking for narrower and narrower ones gets there step by step.
static double stretch_for(const font& f, double natural) {
  if (f.fixed_pitch && f.width) return f.width / natural;
  if (!f.width || f.width == f.height * 40 / 100) return 1;
  return f.width / (0.4 * f.height);
}

int bars_of(const font& f) { return std::max(f.family - families, 0); }

static void measure(font& f) {
  if (const int bars = bars_of(f)) return measure_bars(bars, f);
  std::lock_guard hold(reading);
  const face_file& file = opened(f);
  const FT_Face face = file.face;
  const double cell = face->ascender - face->descender;
  const double unit = f.height / cell;  // pixels for each unit of the design
  const auto advance = [&](int c) {
    FT_Fixed units = 0;
    if (file.number[c]) FT_Get_Advance(face, file.number[c], FT_LOAD_NO_SCALE, &units);
    return units * unit;
  };
  f.em = face->units_per_EM * unit;
  f.stretch = stretch_for(f, advance('0')) * f.percent_wide / 100;
  font_metrics& m = f.metrics;
  m.height = f.height;
  m.ascent = rounded(face->ascender * unit);
  m.descent = m.height - m.ascent;
  m.internal_leading = m.height - rounded(f.em);
  m.external_leading = rounded((face->height - cell) * unit);
  // How often blank and letters from a to z come in a thousand characters of plain text.
  static constexpr int often[27] = {166, 64, 14, 27, 35, 100, 20, 14, 42, 63, 3, 6,  35, 20,
                                    56,  56, 17, 4,  49, 56,  71, 31, 10, 18, 3, 18, 2};
  double average = 0;
  for (int i = 0; i < 27; i++) average += often[i] * advance(i ? 'a' + i - 1 : ' ') / 1000;
  m.average_width = std::max(rounded(average * f.stretch), 1);
  m.widest = 0;
  for (int c = 0; c < 256; c++) {
    const int width = f.fixed_pitch && f.width && file.number[c] ? rounded(f.width * f.percent_wide / 100.0)
                                                                 : rounded(advance(c) * f.stretch);
    m.advance[c] = static_cast<std::uint16_t>(std::min(width, 0xFFFF));
    m.widest = std::max(m.widest, width);
  }
  f.underline_depth = std::max(rounded(face->underline_thickness * unit), 1);
  f.underline_top = std::min(m.ascent + std::max(rounded(-face->underline_position * unit), 1),
                             m.height - f.underline_depth);
}

// The families that names stand for, by a part of the name. What isn't here is sans.
static int family_of(const char* face) {
  static constexpr struct {
    const char* part;
    int family;
  } names[] = {{"COURIER", fixed},  {"MONO", fixed},     {"CONSOLE", fixed},    {"CONSOLAS", fixed},
               {"TERMINAL", fixed}, {"FIXED", fixed},    {"TYPEWRITER", fixed}, {"SANS", sans},
               {"TIMES", serif},    {"SERIF", serif},    {"ROMAN", serif},      {"GEORGIA", serif},
               {"GARAMOND", serif}, {"PALATINO", serif}, {"BOOK", serif},       {"CAMBRIA", serif}};
  char upper[40];
  int length = 0;
  for (; face && face[length] && length < 39; length++)
    upper[length] = upper_case[static_cast<unsigned char>(face[length])];
  upper[length] = 0;
  if (!std::strncmp(upper, "ARIAL", 5)) return sans;
  if (const int bars = bar_face(upper)) return families + bars;
  for (const auto& name : names)
    if (std::strstr(upper, name.part)) return name.family;
  return sans;
}

font* find_font(const font_request& told) {
  static shelf<font> fonts;
  font_request r = told;
  int family = family_of(r.face);
  if (family > families)  // bars have no other shapes
    r = {.height = r.height, .escapement = r.escapement, .percent_wide = r.percent_wide};
  else if (r.fixed_pitch)
    family = fixed;
  const int height = std::clamp(r.height ? std::abs(r.height) : 16, 2, 8000);
  const int width = std::clamp(r.width, 0, 8000), escapement = (r.escapement % 3600 + 3600) % 3600;
  const int percent = std::clamp(r.percent_wide, 1, 2000);
  const bool bold = r.weight >= 600;
  const auto same = [&](const font& f) {
    return f.family == family && f.height == height && f.width == width && f.escapement == escapement &&
           f.bold == bold && f.italic == r.italic && f.underline == r.underline &&
           f.fixed_pitch == r.fixed_pitch && f.percent_wide == percent;
  };
  return fonts.find(
      height * 31 + width * 7 + escapement + percent * 3 + family * 64 + bold * 128 + r.italic * 200, same,
      [&] {
        auto* f =
            new font{family, height, width, escapement, bold, r.italic, r.underline, r.fixed_pitch, percent};
        measure(*f);
        return f;
      });
}

const font& standard_font() {
  static const font* standard = find_font({});
  return *standard;
}

const font_metrics& metrics_of(const font* f) { return (f ? *f : standard_font()).metrics; }

font_request request_of(const font* told) {
  const font& f = told ? *told : standard_font();
  return {.face = bars_of(f) ? name_of_bar_face(bars_of(f)) : family_name(f),
          .height = f.height,
          .width = f.width,
          .weight = f.bold ? 700 : 400,
          .escapement = f.escapement,
          .italic = f.italic,
          .underline = f.underline,
          .fixed_pitch = f.fixed_pitch,
          .percent_wide = f.percent_wide};
}

std::vector<std::string> font_faces() {
  return {"Arial", "Courier New", "Times New Roman", "Barcode 128", "Barcode 39", "Barcode UPC"};
}

const char* family_name(const font& f) {
  static constexpr const char* names[families] = {"Liberation Sans", "Liberation Serif", "Liberation Mono"};
  return names[f.family];
}

unsigned glyph_number(const font& f, unsigned char c) {
  std::lock_guard hold(reading);
  return opened(f).number[c];
}

// The image of an outline moved right by `shift` 64ths of a pixel.
static glyph* image_of(FT_Outline outline, int shift) {
  FT_Outline_Translate(&outline, shift, 0);
  FT_BBox around;
  FT_Outline_Get_CBox(&outline, &around);
  const int left = static_cast<int>(around.xMin >> 6), right = static_cast<int>((around.xMax + 63) >> 6);
  const int bottom = static_cast<int>(around.yMin >> 6), top = static_cast<int>((around.yMax + 63) >> 6);
  const int width = right - left, depth = top - bottom;
  auto* made = static_cast<glyph*>(std::calloc(1, sizeof(glyph) + std::size_t(width) * depth));
  if (!made) return nullptr;
  *made = {left, top, width, depth};
  FT_Bitmap image{};
  image.rows = depth;
  image.width = width;
  image.pitch = width;
  image.buffer = made->cover;
  image.num_grays = 256;
  image.pixel_mode = FT_PIXEL_MODE_GRAY;
  FT_Outline_Translate(&outline, -left * 64, -bottom * 64);
  FT_Outline_Get_Bitmap(library, &outline, &image);
  FT_Outline_Translate(&outline, left * 64 - shift, bottom * 64);
  return made;
}

// Letters stand on whole pixels, so each is moved within the room that rounding its width left, to where its
// stems fall on pixels rather than between them: that makes small texts crisp and evenly spaced.
static const glyph* sharpest(const FT_Outline& outline, int middle) {
  glyph* best = nullptr;
  double best_score = -1;
  for (int move : {0, -8, 8, -16, 16, -24, 24}) {
    glyph* made = image_of(outline, middle + move);
    if (!made) continue;
    double score = 0;
    for (int i = 0; i < made->width * made->depth; i++) score += made->cover[i] * made->cover[i];
    score *= move < 0 ? 0.94 + move / 400.0 : 1 - move / 400.0;
    if (score > best_score) {
      std::swap(best, made);
      best_score = score;
    }
    std::free(made);
  }
  return best;
}

static const glyph* draw_glyph(const font& f, unsigned char c) {
  const face_file& file = opened(f);
  const FT_Face face = file.face;
  FT_Size_RequestRec size{FT_SIZE_REQUEST_TYPE_NOMINAL, std::lround(f.em * f.stretch * 64),
                          std::lround(f.em * 64), 0, 0};
  FT_Request_Size(face, &size);
  const int flags = f.escapement ? FT_LOAD_NO_HINTING : FT_LOAD_TARGET_LIGHT;
  static constexpr glyph nothing{};
  if (!file.number[c] || FT_Load_Glyph(face, file.number[c], flags | FT_LOAD_NO_BITMAP)) return &nothing;
  FT_Outline& outline = face->glyph->outline;
  const glyph* made;
  if (f.escapement) {
    const double angle = f.escapement * M_PI / 1800;
    const FT_Fixed cosine = std::lround(std::cos(angle) * 0x10000),
                   sine = std::lround(std::sin(angle) * 0x10000);
    FT_Matrix turn{cosine, -sine, sine, cosine};
    FT_Outline_Transform(&outline, &turn);
    made = image_of(outline, 0);
  } else {
    const int room = f.metrics.advance[c] * 64 - static_cast<int>(face->glyph->linearHoriAdvance >> 10);
    made = sharpest(outline, room / 2);
  }
  return made ? made : &nothing;
}

const glyph& glyph_of(const font& f, unsigned char c) {
  std::atomic<const glyph*>& place = const_cast<font&>(f).glyphs[c];
  if (const glyph* made = place.load(std::memory_order_acquire)) return *made;
  std::lock_guard hold(reading);
  const glyph* made = place.load(std::memory_order_relaxed);
  if (!made) place.store(made = draw_glyph(f, c), std::memory_order_release);
  return *made;
}

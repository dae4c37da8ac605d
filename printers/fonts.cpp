// The screen FONTS: the company's two faces for screens, and the one for reports.
#include "dataset/dataset.h"
#include "global_record.h"
#include "platform/drawing.h"
#include "printers.h"
#include "record/record.h"
#include "rptout/rptout.h"
#include "screens.h"
#include "tables/defaults.h"
#include "textops/textops.h"

// Bound while the program's statics are set up, so get_global_record has to work that early.
static global_record& global = *get_global_record();

namespace {

using settings = defaults::settings;
constexpr int column = defaults::text::settings, screen_size = 16, report_points = 12;

// Ties the three fields of a font on the form to the place of its face in the settings. The sizes
// aren't here because they are filed differently: the first two share one item, the report's has
// its own.
struct font_fields {
  const char *face, *size, *sample;
  int face_place;
};
constexpr font_fields fonts[] = {{"FACE1", "SIZE1", "SAMPLE1", settings::face_1},
                                 {"FACE2", "SIZE2", "SAMPLE2", settings::face_2},
                                 {"FACE3", "SIZE3", "SAMPLE3", settings::report_face}};
// A reference into the array and not a copy: show_sample tells the report's font from the others
// by its address.
constexpr const font_fields& report_font = fonts[2];

// The form as it stood once display_fonts had filled it. It is taken last, so that our own filling
// doesn't count as a change when leave_fonts asks.
thread_local const record_buffer* shown;

// Whoever files a slip of the finger must still be able to read the screen on which he puts it right.
std::uint16_t readable(int size) {
  // 8 becomes 10 and 40 becomes 24, while 0, which is also what a text without a number gives,
  // becomes 16.
  constexpr int least = 10, most = 24;
  return static_cast<std::uint16_t>(size > 0 ? std::clamp(size, least, most) : screen_size);
}

bool has_letters(const std::string& face) {  // and not bars
  constexpr char bars[] = "Barcode";
  // Compares the first seven letters without regard to case, so "BARCODE 39" is refused as well.
  return text_compare_n_nocase(face.c_str(), bars, sizeof bars - 1) != 0;
}

int size_of(const font_fields& font, int usual) {
  const int size = std::atoi(shown_text_of(font.size).c_str());
  return size > 0 ? size : usual;
}

std::string face_of(const font_fields& font) {
  const std::string face = shown_text_of(font.face);
  return face.empty() ? "ARIAL" : face;
}

void show_sample(const font_fields& font) {
  const device_context* dc = current_pws()->output_dc;
  // Screen sizes are shown as they will be used, within the limits of readable. The report's
  // points are turned into dots of the output: 12 points at 96 dots to the inch give 96 * 100 / 72
  // = 133, then 12 * 133 / 100 = 15. Without the factor of 100 the whole-number division would
  // make the ratio 1.
  const int size = &font != &report_font ? readable(size_of(font, 0))
                                         : size_of(font, report_points) *
                                               ((dc ? ::size_of(dc).per_inch_y : 96) * 100 / 72) / 100;
  show_text(font.sample, "{{s=" + std::to_string(size) + ",f=" + face_of(font) +
                             "}}0123,AaBbCcDdEeFfGgHhIiJjKkLlMmNnOoPp");
}

}

void take_screen_fonts(const record_buffer* r) {
  const std::string sizes = item_text(r, column, settings::face_sizes);
  // Serves both faces: n picks the place of the face, and the item n + 1 of the common sizes, as
  // in "14,12". A face that is missing or holds bars gives way to ARIAL.
  const auto take = [&](int n, char(&face)[32], std::uint16_t& size) {
    const std::string stored = item_text(r, column, fonts[n].face_place);
    char text[20];
    text_copy_max(face, stored.empty() || !has_letters(stored) ? "ARIAL" : stored.c_str(), sizeof face - 1);
    size = readable(std::atoi(text_get_token(sizes.c_str(), ',', n + 1, text, sizeof text - 1)));
  };
  take(0, global.default_face, global.default_font_size);
  take(1, global.second_face, global.second_font_size);
}

void list_faces(const char* label) {
  std::vector<std::string> faces = font_faces();
  std::ranges::sort(faces);
  droplist_add(drop_list::first, ";{The usual one}", pmtlbl(label));
  for (const std::string& face : faces)
    if (has_letters(face)) droplist_add(drop_list::entry, face.c_str(), pmtlbl(label));
}

int display_fonts() {
  for (const font_fields& font : fonts) list_faces(font.face);
  const record_ptr r(rcone(0, defaults::record));
  const std::string sizes = item_text(r.get(), column, settings::face_sizes);
  // "14,12" is split into "14" and "12". Without a comma the whole text is the first size and the
  // second field stays empty.
  const std::size_t comma = sizes.find(',');
  show_text(fonts[0].size, sizes.substr(0, comma));
  show_text(fonts[1].size, comma == sizes.npos ? "" : sizes.substr(comma + 1));
  show_text(report_font.size, item_text(r.get(), column, settings::report_face_size));
  for (const font_fields& font : fonts) show_text(font.face, item_text(r.get(), column, font.face_place));
  // The samples are built from what the fields show, so this has to come after they are filled.
  show_font();
  shown = form_as_shown();
  return 0;
}

int leave_fonts() { return popscreen_if(may_abandon_form(shown)); }

int show_font() {
  for (const font_fields& font : fonts) show_sample(font);
  return 0;
}

int file_fonts() {
  if (!may_save_settings()) return 0;
  record_ptr r(rconel(0, defaults::record));
  if (!r) return 0;
  const auto put = [&](int place, const std::string& text) {
    occ_put_text2(r.get(), column, place, text.c_str());
  };
  const std::string second_size = shown_text_of(fonts[1].size);
  for (const font_fields& font : fonts) put(font.face_place, shown_text_of(font.face));
  // An empty second size leaves out the comma too, which display_fonts reads back as an empty
  // field.
  put(settings::face_sizes, shown_text_of(fonts[0].size) + (second_size.empty() ? "" : "," + second_size));
  put(settings::report_face_size, shown_text_of(report_font.size));
  // The running session takes the new fonts after the record is written. When that fails, the old
  // ones stay in use and the screen stays open.
  if (!rcwrt(0, r.get())) return 0;
  take_screen_fonts(r.get());
  // An empty face or size is filed as empty, but the report gets ARIAL and 12 points for it.
  set_report_font(face_of(report_font).c_str(), size_of(report_font, report_points),
                  task_printer_block().device_name);
  return popscreen();
}

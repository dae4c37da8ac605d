// Measuring and printing texts outside of prompts.
#include <utility>

#include "keyin.h"
#include "prompt_entry.h"
#include "renderer.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

namespace {

// Whoever measures a text while another is being drawn leaves the tools as they were.
struct kept_letters {
  explicit kept_letters(device_context* dc)
      : dc(dc),
        style(style_of(dc)),
        letters(task->current_font),
        ink(task->cur_text_colour),
        height(task->font_height) {}
  ~kept_letters() {
    style_of(dc) = style;
    task->current_font = letters;
    task->cur_text_colour = ink;
    task->font_height = height;
  }
  kept_letters(const kept_letters&) = delete;
  kept_letters& operator=(const kept_letters&) = delete;

  PWS* const task = current_pws();
  device_context* const dc;
  const text_style style;
  const chosen_font letters;
  const colour ink;
  const std::uint16_t height;
};

}

enum output { as_task, to_screen, to_printer };

static bool for_printer(const PWS* task, int mode) {
  return mode == to_printer || (mode == as_task && task->output_dc && task->output_dc == task->printer_dc);
}

// The context whose pixels count, which is best one that nobody sees.
static device_context* context_for(const PWS* task, int mode) {
  const bool direct = task->has(flag::measure_direct);
  device_context* dc = nullptr;
  if (for_printer(task, mode))
    dc = direct || !task->printer_measure_dc ? task->printer_dc : task->printer_measure_dc;
  if (!dc) dc = direct || !task->measure_dc ? task->output_dc : task->measure_dc;
  if (!dc && task->parent_pws) dc = task->parent_pws.load()->output_dc;
  return dc ? dc : task->printer_dc;
}

// A text longer than a line is measured piece by piece.
static int measure(PWS* task, int mode, const char* text, const prompt_descriptor& place, bool height) {
  device_context* dc = context_for(task, mode);
  if (!dc || !text) return 0;
  kept_letters keep(dc);
  flag_scope quiet(task, flag::measuring);
  flag_scope as_printed(task, flag::printer_metrics,
                        for_printer(task, mode) || task->has(flag::printer_metrics));
  inp_vals field;
  field.prompt_desc = &place;
  field.measuring = true;
  field.dc = dc;
  const line_box line{};
  int width = 0;
  do {
    width += render_markup(&field, text, line);
    text += strnlen(text, longest_line);
  } while (*text);
  return height ? field.text_height : width;
}

static const prompt_descriptor* current_box(const PWS* task) {
  const prompt_entry* entry = task->entry(task->curprompt);
  return entry ? &entry->mask : nullptr;
}

static const char* face_meant(const PWS* task, int number) {
  switch (number) {
    case font_number::kept: return task->kept_font.face;
    case font_number::another_size: return task->current_font.face;
    case font_number::standard: return *global.default_face ? global.default_face : "ARIAL";
    default: return "";
  }
}

// A face that is only measured never becomes that of all texts without one.
static int number_of_face(const PWS* task, const char* face) {
  if (!*task->face_table[0]) add_font(face_meant(task, font_number::standard));
  return add_font(face);
}

int measure_text(int mode, const char* text, const char* face, int font, int size, std::uint32_t style) {
  trace_scope trace(415);
  PWS* task = current_pws();
  lock_scope hold(task->dc_lock);
  if (font == font_number::kept) {
    size = task->kept_font.size;
    style |= task->kept_font.style & 0xFFFF;
  }
  if (!face || !*face) face = face_meant(task, font);
  if (*face) font = number_of_face(task, face);
  const prompt_descriptor* current = current_box(task);
  if (!size && !font) font = font_number::as_it_is;
  if (!size) size = current ? current->font_size : global.default_font_size;
  if (!(style & 0xFFFF) && current) style |= current->further[0] & 0xFFFF;
  prompt_descriptor place{};
  place.font = static_cast<std::uint8_t>(font);
  place.font_size = static_cast<std::uint8_t>(std::min(size, 255));
  place.further[0] = static_cast<std::int32_t>(style);
  return measure(task, mode, text, place, style & style_bit::height);
}

int measure_text_xyz(int mode, const char* text, const prompt_descriptor* place) {
  trace_scope trace(416);
  PWS* task = current_pws();
  lock_scope hold(task->dc_lock);
  return measure(task, mode, text, *place, false);
}

int print_text_xyz(const char* text, colour ink, colour paper, const prompt_descriptor* place) {
  trace_scope trace(417);
  PWS* task = current_pws();
  lock_scope hold(task->dc_lock);
  if (!task->output_dc) return 0;
  kept_letters keep(task->output_dc);
  flag_scope report(task, flag::report_rendering,
                    task->has(flag::report_view) || task->has(flag::report_rendering));
  const std::uint16_t selected = std::exchange(task->sel_start, 0);
  const colour_block colours{.fill = paper, .lower = paper, .upper = paper, .text = ink, .lit_text = ink};
  char shown[longest_line + 2];
  inp_vals field;
  field.picture = "~";
  field.text = text_copy_max(shown, text, longest_line);
  field.field_flags = field_flag::display_only;
  field.prompt_desc = place;
  field.colours = &colours;
  field.dc = task->output_dc;
  keyin(&field);
  task->sel_start = selected;
  return field.render_pos;
}

int print_text(const char* text, int x, int y) {
  trace_scope trace(418);
  prompt_descriptor place{};
  place.x = static_cast<std::int16_t>(x);
  place.y = static_cast<std::int16_t>(y);
  place.width = static_cast<std::int16_t>(measure_text(0, text, "", 0, 12, 0) + 3);
  place.depth = 14;
  place.font_size = 12;
  return print_text_xyz(text, global.text_colour[0], global.text_colour[1], &place);
}

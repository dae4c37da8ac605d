// The pens, brushes and fonts that a task draws with. Whoever draws asks for a tool first; it stays the
// current one until the next is asked for. The tools themselves live in platform/drawing.h for good.
#include "alerts/alerts.h"
#include "global_record.h"
#include "kelhue/kelhue.h"
#include "platform/drawing.h"
#include "printers/printers.h"
#include "screen.h"

static global_record& global = *get_global_record();

// Pens and brushes -----------------------------------------------------------------------------------------

// Width 0 asks for a tone of fine vertical lines. That is a brush, and becomes the current one.
pen* want_pen(colour c, int width) {
  trace_scope trace(341);
  PWS* task = current_pws();
  lock_scope hold(task->dc_lock);
  if (width == 0) task->cur_brush = hatched_brush(plain_colour(c));
  return task->cur_pen = find_pen(plain_colour(c), width);
}

// Nearly black (1, 1, 1) paints nothing. A negative colour is mixed with white, pixel by pixel.
brush* want_brush(colour c) {
  trace_scope trace(342);
  PWS* task = current_pws();
  lock_scope hold(task->dc_lock);
  if ((c & 0xFFFFFF) == rgb(1, 1, 1)) return task->cur_brush = hollow_brush();
  if (c & 0x80000000)
    return task->cur_brush = checked_brush(plain_colour(-c), plain_colour(global.palette[tone::white]));
  return task->cur_brush = find_brush(plain_colour(c));
}

// Sizes of fonts -------------------------------------------------------------------------------------------

static bool printer_sizes(const PWS* task, const device_context* dc, int number) {
  if (task->output_dc && task->output_dc == task->printer_dc) return true;
  if (dc == task->printer_measure_dc || task->has(flag::printer_metrics)) return true;
  return task->has(flag::report_rendering) && number != font_number::kept && task->curprompt &&
         (task->curprompt == task->report_prompts[0] || task->curprompt == task->report_prompts[1]);
}

static void size_for_screen(const PWS* task, chosen_font& f, int size, int zoom) {
  const int shown = !size ? 0 : zoom ? size * zoom / 100 : size - task->size_offset;
  int height = shown * task->height_pct / 100, width = shown * 40 / 100;
  if (!height) height = 4;
  width = width * task->width_pct / 100;
  if (!width) width = 2;
  if (task->height_pct) height = height * task->height_pct / 100;
  f.height = static_cast<std::uint16_t>(std::max(height, 1));
  f.width = static_cast<std::uint16_t>(std::max(width, 0));
}

// Letters in columns, a whole number of them and of lines to the inch.
static void size_for_grid(const PWS* task, chosen_font& f, int dots_x, int dots_y) {
  const std::uint32_t flags = task->print_flags;
  const int lines = flags & print_flag::lines_8    ? 8
                    : flags & print_flag::lines_10 ? 10
                                                   : std::max<int>(task->lines_per_inch, 6);
  const int chars = flags & print_flag::chars_12   ? 12
                    : flags & print_flag::chars_15 ? 15
                    : flags & print_flag::chars_17 ? 17
                    : task->chars_per_inch         ? task->chars_per_inch
                                                   : 10;
  f.height = static_cast<std::uint16_t>(dots_y / lines);
  f.width = static_cast<std::uint16_t>(dots_x / chars);
}

static int step_of_width(int width, int step) {
  if (step < 5) return width * (15 * step + 25) / 100;
  return step == 5 ? width : width * (25 * step - 25) / 100;
}

static void size_for_printer(PWS* task, chosen_font& f, const device_context* dc, int size) {
  const device_size device = size_of(dc);
  const int dots_x = device.per_inch_x, dots_y = device.per_inch_y;
  const std::uint32_t flags = task->print_flags;
  if (flags & print_flag::plain) {
    f.height = static_cast<std::uint16_t>(dots_y / 6);
    f.width = 0;
    return;
  }
  f.style |= flags & (font_style::bold | font_style::underline | font_style::italic);
  if (flags & print_flag::grid && size == 12) return size_for_grid(task, f, dots_x, dots_y);

  int height = dots_y * 100 / 72 * size / 100, width = dots_x * 100 / 72 * size / 400;
  if (flags & print_flag::lines_8)
    height = height * 6 / 8;
  else if (flags & print_flag::lines_10)
    height = height * 6 / 10;
  else if (task->lines_per_inch > 6)
    height = height * 6 / task->lines_per_inch;

  if (flags & print_flag::chars_12)
    width = dots_x / 12;
  else if (flags & print_flag::chars_15)
    width = dots_x / 15;
  else if (flags & print_flag::chars_17)
    width = dots_x / 17;
  else if (task->chars_per_inch && task->chars_per_inch != 10)
    width = dots_x * 8 / task->chars_per_inch / 10;
  else
    width = std::max(width, dots_x / 10);

  if (task->print_width_pct && task->print_width_pct != 100)
    width = std::max(width * 100 / task->print_width_pct, 2);
  if (!task->print_width_pct) width = std::min(width, height * 40 / 100);
  if (task->print_height_pct && task->print_height_pct != 100)
    height = std::max(height * 100 / task->print_height_pct, 1);

  if (!task->printers_block) ini_G_printers();
  if (printers_block* settings = task->printers_block) {
    if (!settings->width_step) settings->width_step = settings->weight_step = 5;
    width = step_of_width(width, settings->width_step);
    f.weight = settings->weight_step;
  }
  f.height = static_cast<std::uint16_t>(height);
  f.width = static_cast<std::uint16_t>(width);
}

// Fonts ----------------------------------------------------------------------------------------------------

static void put_face(chosen_font& f, const char* face) {
  int n = 0;
  for (; face[n] && n < 39; ++n)
    f.face[n] = static_cast<char>(face[n] >= 'a' && face[n] <= 'z' ? face[n] - 32 : face[n]);
  f.face[n] = 0;
}

static void make_font(const PWS* task, const device_context* dc, chosen_font& f) {
  static constexpr std::uint16_t weights[] = {0, 100, 200, 300, 400, 0, 500, 700, 800, 900};
  const int step = f.weight < std::size(weights) ? weights[f.weight] : 0;
  const bool on_printer = dc == task->printer_dc || dc == task->printer_measure_dc;
  f.escapement = task->escapement;
  f.made = find_font(
      {.face = f.face,
       .height = f.height,
       .width = f.width,
       .weight = step                         ? step
                 : f.style & font_style::bold ? 700
                                              : 400,
       .escapement = f.escapement,
       .italic = (f.style & font_style::italic) != 0,
       .underline = (f.style & font_style::underline) != 0,
       .fixed_pitch = task->has(flag::fixed_pitch_all) || (on_printer && f.style & font_style::fixed_pitch)});
}

// The font that the user chose for all screens.
static chosen_font standard_font(const PWS* task) {
  chosen_font f;
  put_face(f, *global.default_face ? global.default_face : "ARIAL");
  f.size = f.height = global.default_font_size ? global.default_font_size : 16;
  f.width = static_cast<std::uint16_t>(f.height * 40 / 100);
  make_font(task, task->window_dc, f);
  return f;
}

static void select_font(PWS* task, device_context* dc, const chosen_font& f, colour ink) {
  const auto select = [&](device_context* on) {
    text_style& style = style_of(on);
    style.face = f.made;
    style.ink = plain_colour(ink);
    style.character_extra = task->char_extra;
  };
  select(dc);
  if (dc == task->window_dc && task->buffer_dc && task->buffer_dc != dc) select(task->buffer_dc);
  const device_context* const classes[] = {task->window_dc, task->printer_dc, task->measure_dc,
                                           task->printer_measure_dc};
  for (int n = 0; n < 4; ++n)
    if (dc == classes[n] || (n == 0 && dc == task->buffer_dc)) task->cur_font[n] = f.made;
}

// Its size, and its style. A width or height of 0 is the face's own.
static chosen_font sized_font(PWS* task, device_context* dc, int number, std::uint32_t style, int size) {
  chosen_font f;
  f.size = static_cast<std::uint16_t>(size);
  if (printer_sizes(task, dc, number))
    size_for_printer(task, f, dc, size);
  else
    size_for_screen(task, f, size, style & font_style::without_zoom ? 100 : task->zoom_pct);

  if (!size || task->has(flag::own_font_shape) || task->has(flag::natural_width)) f.width = 0;
  if (!size && task->has(flag::own_font_shape)) f.height = 0;
  if (task->has(flag::quarter_height)) f.height = std::max<std::uint16_t>(f.height / 4, 1);
  if (number != font_number::standard) f.style |= style & 0x800F;
  return f;
}

static void take_face(PWS* task, chosen_font& f, int number) {
  if (number == font_number::kept && task->kept_font.made) {
    const std::uint16_t told = f.size;
    f = task->kept_font;
    f.size = told;
  } else if (number == font_number::another_size && task->current_font.made) {
    put_face(f, task->current_font.face);
  } else if (number < 64) {
    // Left empty, the first place would go to whichever face a text names next.
    if (!*task->face_table[0]) std::memcpy(task->face_table[0], standard_font(task).face, 31);
    if (!*task->face_table[number]) std::memcpy(task->face_table[number], task->face_table[0], 32);
    put_face(f, task->face_table[number]);
  } else {
    const chosen_font usual = standard_font(task);
    put_face(f, usual.face);
    if (!f.height) f.height = usual.height;
  }
}

int want_font(device_context* dc, colour text, int number, std::uint32_t style, int size, int metric_key) {
  trace_scope trace(343);
  PWS* task = current_pws();
  lock_scope hold(task->dc_lock);
  if (!task->width_pct) task->width_pct = task->height_pct = task->zoom_pct = 100;
  if (!dc) dc = task->output_dc;
  if (!dc) return 0;

  chosen_font f = sized_font(task, dc, number, style, size);
  if (number == font_number::as_it_is && task->current_font.made) {
    f = task->current_font;
  } else if (number == font_number::standard && !f.height && !style) {
    f = standard_font(task);
  } else {
    take_face(task, f, number);
    make_font(task, dc, f);
  }

  const font_metrics& m = metrics_of(f.made);
  if (!f.height) f.height = static_cast<std::uint16_t>(m.height);
  if (!task->text_rise || (metric_key > 0 && metric_key != task->metric_key &&
                           !task->has(flag::report_rendering) && !task->has(flag::metric_hold))) {
    task->metric_key = static_cast<std::int16_t>(metric_key);
    task->text_rise = static_cast<std::int16_t>(m.ascent - m.internal_leading - m.external_leading + 2);
  }
  task->cur_text_colour = task->forced_text_colour ? task->forced_text_colour : text;
  select_font(task, dc, f, task->cur_text_colour);
  task->current_font = f;
  return task->font_height = f.height;
}

// Faces are numbered as they are first asked for. 0 is the one that texts without a face have.
int add_font(const char* face) {
  trace_scope trace(344);
  PWS* task = current_pws();
  if (task->take(flag::reload_faces)) {
    const bool two = *global.second_face && std::strcmp(global.second_face, global.default_face) != 0;
    if (*global.default_face) {
      *task->face_table[0] = 0;
      add_font(global.default_face);
    }
    if (two) {
      *task->face_table[1] = 0;
      add_font(global.second_face);
    }
  }
  if (!face || !*face) return 0;
  chosen_font wanted;
  put_face(wanted, face);
  wanted.face[31] = 0;
  for (int n = 0; n < 64; ++n) {
    char* known = task->face_table[n];
    if (!*known) std::memcpy(known, wanted.face, 32);
    if (!std::strcmp(known, wanted.face)) return n;
  }
  show_alert(alert::plain, "Only 64 fonts may be used at once.");
  return 0;
}

// Keeping and restoring ------------------------------------------------------------------------------------

void save_font() {
  trace_scope trace(345);
  PWS* task = current_pws();
  if (!task->current_font.made)
    want_font(task->output_dc, global.palette[tone::black], 0, 0, global.default_font_size, 0);
  task->kept_font = task->current_font;
  task->kept_font_colour = task->cur_text_colour;
  task->escapement = task->current_font.escapement;
}

int restore_font() {
  const PWS* task = current_pws();
  return want_font(task->output_dc, task->kept_font_colour, font_number::kept, task->kept_font.style,
                   task->kept_font.size, 0);
}

int save_current_pen(int restore) {
  trace_scope trace(349);
  PWS* task = current_pws();
  auto& tools = task->kept_tools;
  if (!restore) {
    tools = {task->cur_pen, task->cur_brush, task->current_font, task->cur_text_colour, task->metric_key};
    return 0;
  }
  if (tools.line) task->cur_pen = tools.line;
  if (tools.ground) task->cur_brush = tools.ground;
  if (!tools.letters.made) return 0;
  task->current_font = tools.letters;
  return want_font(task->output_dc, tools.text, font_number::as_it_is, 0, 0, tools.metric_key);
}

// Forgets what is current after somebody else has drawn. Tools are chosen anew at each request, so only the
// text colour matters.
void zap_current_pen() {
  trace_scope trace(348);
  PWS* task = current_pws();
  task->cur_font[0] = nullptr;
  task->cur_text_colour = 1;
}

void get_font_info(char* face, std::uint32_t* style, std::uint16_t* size, colour* text) {
  trace_scope trace(346);
  const PWS* task = current_pws();
  std::memcpy(face, task->current_font.face, sizeof task->current_font.face);
  *style = task->current_font.style;
  *size = task->current_font.size;
  *text = task->cur_text_colour;
}

void test_font_size() { current_pws(); }

font* set_outtrm_font() { return global.terminal_font = current_pws()->cur_font[0]; }

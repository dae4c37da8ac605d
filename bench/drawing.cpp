// How fast a full screen paints: 100 prompts, each with a marked-up label and a marked-up value, one thread.

#include "platform/drawing.h"
#include "figures.h"
#include "global_record.h"
#include "keyin/markup.h"
#include "screen/screen.h"

static global_record& global = *get_global_record();

static const colour_block colours{.fill = rgb(255, 255, 255),
                                  .lower = rgb(225, 230, 238),
                                  .upper = rgb(250, 250, 252),
                                  .text = rgb(20, 30, 50),
                                  .lit_text = rgb(0, 80, 170)};

static void paint(device_context* dc, int x, int y, int width, const char* text) {
  // Braced initializers don't allow narrowing from int, so the coordinates are cast. They have to
  // fit in 16 bits.
  const auto at = [](int v) { return static_cast<std::int16_t>(v); };
  const prompt_descriptor place{.x = at(x), .y = at(y), .width = at(width), .depth = 22, .font_size = 16};
  // The text lies inside the outline: a box 160 wide and 22 deep leaves it 156 by 20.
  const line_box line{.x = at(x + 2), .y = at(y + 1), .width = at(width - 4), .depth = 20};
  shade_box(dc, {x, y, width, 22}, colours.upper, colours.lower);
  outline_box(dc, {x, y, width, 22}, find_pen(rgb(120, 130, 150)));
  inp_vals field;
  field.prompt_desc = &place;
  field.colours = &colours;
  field.dc = dc;
  render_markup(&field, text, line);
}

static void paint_screen(device_context* dc) {
  static constexpr const char* labels[] = {"{{a0}}Customer{{a=}} {F4}", "Ship to",
                                           "{{c=blue}}Terms{{c=}} of {payment}",
                                           "{{s14}}Sales tax, {{a2}}exempt"};
  static constexpr const char* values[] = {
      "1200 Harbour Wharf Avenue 17", "{{x10}}2,400{{r120}}12.50{{r180,c=red}}-7.25",
      "{{dd=NV,4711}}{Invoice 1001;4711} of March", "{{d90}}1,204.75{{x120,a0}}USD"};
  paint_scope together(dc);
  fill_box(dc, {0, 0, 1600, 1000}, find_brush(rgb(240, 242, 246)));
  for (int i = 0; i < 100; i++) {
    // Four prompts to a row, 25 rows. Prompt 5 stands at x = 405, y = 48; the last one ends at
    // 1577 and 944, within the 1600 by 1000 of the context.
    const int x = 10 + i % 4 * 395, y = 10 + i / 4 * 38;
    paint(dc, x, y, 160, labels[i * 7 % 4]);
    // The values shift by one with every row, so the prompts below each other show different ones:
    // i = 0 takes the first, i = 4 the second.
    paint(dc, x + 162, y, 220, values[(i + i / 4) % 4]);
  }
}

int main(int count, char** words) {
  // The two colours that the marked-up texts name, set before the first painting.
  global.palette[tone::blue] = rgb(0, 0, 180);
  global.palette[tone::red] = rgb(180, 0, 0);
  PWS* task = CreatePWS(nullptr);
  std::strcpy(task->face_table[0], "ARIAL");
  device_context* dc = task->window_dc = task->output_dc = create_context(1600, 1000);
  // An untimed painting, which also supplies the picture for the file.
  paint_screen(dc);
  if (count > 1) {  // a file that takes the picture
    picture* seen = take_picture(dc, {0, 0, 1600, 1000});
    const std::string png = png_of(seen);
    if (FILE* file = std::fopen(words[1], "wb")) {
      std::fwrite(png.data(), 1, png.size(), file);
      std::fclose(file);
    }
    destroy_picture(seen);
  }
  // The fastest round counts, since other work on the machine can only add time.
  double best = 1e9;
  for (int round = 0; round < 200; round++) {
    const double start = now_ms();
    paint_screen(dc);
    best = std::min(best, now_ms() - start);
  }
  at_most("a screen of 100 prompts with marked-up texts", best, "ms", 8);
  print_worst();
}

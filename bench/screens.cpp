// How fast screens appear: painted whole, and while the cursor goes through them.

#include "figures.h"
#include "global_record.h"
#include "platform/drawing.h"
#include "record/record.h"
#include "screen/painter.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
#include "tables/screen.h"

using columns = ::screen::text;

// Takes the fastest of 40 rounds, so the slower first one and disturbances by other programs don't
// count.
static void figure(const char* what, double goal, const std::function<void()>& work) {
  double best = 1e9;
  for (int round = 0; round < 40; ++round) {
    const double start = now_ms();
    work();
    best = std::min(best, now_ms() - start);
  }
  at_most(what, best, "ms", goal);
}

// Four columns of fields, the last of them with lists of twelve lines.
static void put_prompts(PWS* task, int count) {
  // Puts the values of all prompts into one field, with \xFF between them, and writes them as a
  // whole under occurrence 0. For patch_x that begins 10, 400, 790, 1180 and then 10 again for the
  // next row.
  const auto put = [&](int field, const std::function<std::string(int)>& item) {
    std::string all;
    for (int n = 0; n < count; ++n) all += (n ? "\xFF" : "") + item(n);
    occ_put_text(task->screen_record, field, 0, all.c_str());
  };
  // n counts from 0: with 100 prompts the lists are 96 to 99, which fill the last row. Prompt
  // numbers count from 1, so group_head names 97, the first of them.
  const auto in_list = [=](int n) { return n >= count - 4; };
  const auto number = [&](int field, const std::function<int(int)>& of) {
    put(field, [&](int n) { return std::to_string(of(n)); });
  };
  put(columns::patch_text, [](int) { return std::string("Customer"); });
  put(columns::picture, [](int n) { return std::string(n % 2 ? "~" : ">###,###.##"); });
  number(columns::patch_x, [](int n) { return 10 + n % 4 * 390; });
  number(columns::patch_y, [](int n) { return 10 + n / 4 * 28; });
  number(columns::patch_width, [](int) { return 120; });
  number(columns::patch_depth, [](int) { return 24; });
  number(columns::mask_x, [&](int n) { return (in_list(n) ? 10 : 130) + n % 4 * 390; });
  // A list stands below its label and not beside it. For n = 96 the label is at 682 and the list
  // at 706; with its depth of 240 it ends at 946, within the 1000 of the context.
  number(columns::mask_y, [&](int n) { return 10 + n / 4 * 28 + 24 * in_list(n); });
  number(columns::mask_width, [](int) { return 240; });
  number(columns::mask_depth, [&](int n) { return in_list(n) ? 240 : 24; });
  for (int frame = 0; frame < 4; ++frame) number(columns::mask_frame + frame, [](int) { return 2; });
  number(columns::lines_shown, [&](int n) { return in_list(n) ? 12 : 1; });
  number(columns::group_head, [&](int n) { return in_list(n) ? count - 3 : 0; });
  for (int n = 1; n <= count; ++n)
    for (int line = 1; line <= (in_list(n - 1) ? 12 : 1); ++line)
      occ_put_text(task->work_record, n, line, n % 2 ? "1234567" : "1200 Harbour Wharf Avenue");
}

int main() {
  global_record& global = *get_global_record();
  global.default_font_size = global.second_font_size = 16;
  std::strcpy(global.default_face, "ARIAL");
  load_looks();
  PWS* task = CreatePWS(nullptr);
  task->screen_record = rctmp();
  task->work_record = rctmp();
  task->output_dc = task->window_dc = create_context(1600, 1000);
  put_prompts(task, 100);
  // Comes after put_prompts, as it is given the record filled there.
  loadscrfuncs(task->screen_record);

  figure("a screen of 100 prompts", 8, [] { scr_disply(paint::label | paint::data); });
  const auto show = [&](int prompt, int line, int mode) {
    // display_prompt is told only the mode; which prompt and line it paints comes from the task.
    task->curprompt = static_cast<std::uint16_t>(prompt);
    task->curline = static_cast<std::int16_t>(line);
    display_prompt(paint::label | paint::data | mode);
  };
  // Two paintings a move: the field that is left, without the mark, and the one that is entered,
  // with it.
  figure("the cursor goes to the next field", 1, [&] {
    show(6, 1, 0);
    show(7, 1, paint::current);
  });
  int line = 1;
  // Prompt 98 is the second list. The line goes 2, 3 up to 12 and then back to 1.
  figure("the cursor goes down a list", 1, [&] { show(98, line = line % 12 + 1, paint::current); });
  print_worst();
  PutPWS(nullptr);
  return 0;
}

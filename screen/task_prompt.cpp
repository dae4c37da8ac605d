// The "Task:" prompt: a line over the screen, into which the user types the name of what shall run.
#include <utility>
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/company.h"
#include "calltable/calltable.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "dispatch.h"
#include "global_record.h"
#include "keyin/keyin.h"
#include "keyin/keyin_block.h"
#include "mouse.h"
#include "painter.h"
#include "screen.h"
#include "slotio/slotio.h"
#include "station/start.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

namespace {

constexpr const char* help_text =
    "{{s24,v3}}{TASK:}\xFE[line]\xFE"
    "The {Task} allows you to execute any screen,\xFE"
    "report or function in [QUORVALD]. To execute a\xFE"
    "screen, type the screen name and {[Enter]}.\xFE"
    "To execute a report, type '{run}' and the\xFE"
    "report name and {[Enter]}. To execute a global\xFE"
    "function, type the function name and {[Enter]}.\xFE"
    "To excute an entry function, type the program\xFE"
    "name, a comma, the entry function name, and\xFE"
    "{[Enter]}. For a directory of Task names, type\xFE"
    "part of the name, and press {*}.";

constexpr int longest_name = 199;

// The line -------------------------------------------------------------------------------------------------

// While it stands, the screen's own field and functions rest.
class task_line {
 public:
  task_line(PWS* t, int y, int x, int width)
      : task(t),
        asked{x, y, width},
        typing(t, flag::task_prompt),
        waits(t, flag::task_prompt_waits),
        no_functions(t, flag::no_functions),
        no_report(t, flag::report_view, false),
        no_pages(t, flag::report_rendering, false),
        unchanged(t, flag::changed, false),
        prompt(std::exchange(t->curprompt, 0)) {}
  ~task_line();

  bool ask();  // false: the user wants nothing
  char text[2050] = "";

 private:
  void paint();
  void show_help();

  PWS* const task;
  const box asked;
  const flag_scope typing, waits, no_functions, no_report, no_pages, unchanged;
  const std::uint16_t prompt;
  prompt_descriptor label{}, field{};
  box covered{};
};

// At the lower edge of the window, unless it's told otherwise: over a row of buttons, whatever the window's
// size leaves below them.
void task_line::paint() {
  const lock_scope hold(task->dc_lock);
  const auto scaled = [this](int length) { return length * std::max<int>(task->scale_y, 1) / 100; };
  const device_size window = size_of(task->output_dc);
  const int depth = scaled(asked.y ? 34 : 48), frame = scaled(4), label_width = scaled(56);
  const int x = scaled(asked.x), y = asked.y ? scaled(asked.y) : window.depth - depth;
  covered = {x, y, asked.width ? std::min(scaled(asked.width), window.width - x) : window.width - x, depth};
  const auto place = [&](int left, int width) {
    prompt_descriptor d{.font_size = 18};
    d.x = left;
    d.y = y;
    d.width = width;
    d.depth = depth;
    d.frame_top = d.frame_bottom = d.frame_right = (depth - scaled(26)) / 2;
    d.text_x = frame;
    return d;
  };
  label = place(x + frame, label_width);
  field = place(x + label_width, covered.width - label_width);
  const colour_block& colours = task->colours[task_look::current_line];
  const paint_scope together(task->output_dc);
  set_clip(task->output_dc, nullptr);
  fill_box(task->output_dc, covered, want_brush(colours.fill));
  print_text_xyz("Task:", task->colours[task_look::prompt].text, colours.fill, &label);
}

task_line::~task_line() {
  const lock_scope hold(task->dc_lock);
  if (task->help_popup) unhelp();
  task->curprompt = prompt;
  const clip_scope clip(task->output_dc);
  clip_to(task->output_dc, covered);
  scr_disply(paint::label | paint::data);
}

void task_line::show_help() {
  show_message(message::about_record, help_text, 10, 25, "", "");
  while (wait_for_key() == key::mouse_up) {
  }
  unhelp();
}

bool task_line::ask() {
  const std::uint8_t mouse = std::exchange(task->mouse_mode, 1);
  const bool passed_f1 = task->pass_f1.exchange(true);
  const bool passed_esc = task->pass_esc.exchange(true);  // the box that may stand there is another field's
  inp_vals& in = task->paint_input = {};
  in.picture = "~";
  in.text = text;
  in.exit_chars = "*";
  in.prompt_desc = &field;
  in.colours = &task->colours[task_look::current_line];
  in.rows = in.row = 1;
  in.caret = static_cast<std::uint16_t>(std::strlen(text) + 1);
  bool wanted = task->star_exit = false;
  for (bool open = true; open && !task->has(flag::closed);) {
    if (in.action_code != field_event::pointer_move) paint();
    const std::string before = text;
    keyin(&in);
    // In other fields a star that is typed first replaces the text.
    if (task->star_exit.exchange(false)) text_copy_max(text, before.c_str(), longest_name);
    const int event = in.action_code, key = event == field_event::special_key ? in.exit_key : 0;
    if (key == key::f1) show_help();
    if (event == field_event::exit_char) text_append_max(text, "*", longest_name);
    wanted = (event == field_event::exit_char || event == field_event::enter) && *text_trim(text);
    const bool beside = event == field_event::release &&
                        (task->mousey < covered.y || task->mousey > covered.y + covered.depth);
    open = !wanted && !beside && event != field_event::none && event != field_event::enter &&
           event != field_event::esc && key != key::f9;
  }
  task->pass_f1 = passed_f1;
  task->pass_esc = passed_esc;
  task->mouse_mode = mouse;
  text[longest_name] = 0;
  return wanted;
}

// What it knows by itself ----------------------------------------------------------------------------------

// Screens with unsaved work ask, as whenever a user signs off. 0: this one is being closed.
int restart(PWS* task) {
  task->reqevent = task->curevent = screen_event::restart;
  task->stop_word = 0;
  const bool open = screen_pass() && global_pass();
  if (task->has(flag::no_restart))
    show_message(message::error, "!Restart is not allowed.", 0, 0, "", "");
  else
    sign_off_station();
  return open;
}

// A name alone is that of a library in the folder of the data.
std::string path_of_library(std::string name) {
  const bool has_drive = name.size() > 1 && name[1] == ':';
  const std::size_t slash = name.find_last_of("\\/");
  if (name.find('.', slash + 1) == std::string::npos) name += ".LIB";
  if (has_drive || slash != std::string::npos) return name;
  return (*global.base_folder ? global.base_folder : company_folder(company_slot)) + name;
}

void use_library(const std::string& name) {
  const std::string path = path_of_library(name.substr(name.find_first_not_of(' ')));
  if (!find_database(path.c_str()) && !kelopen(path.c_str())) return;
  show_message(message::about_record, ("Opening {" + with_backslashes(path) + "} for use...").c_str(), 15, 20,
               "", "");
  delay_ms(100);
  unhelp();
}

// All else -------------------------------------------------------------------------------------------------

struct call {
  std::int16_t module = 0, function = 0;
  std::uint32_t argument = 0, mask = 0;
  char text[100] = "";
};

bool find_call(const char* name, call* c) {
  return resolve_call_name(name, &c->module, &c->function, &c->argument, &c->mask, c->text) &&
         (c->function < 0 || works_here(c->module, c->function));
}

int run(PWS* task, call& c, int type) {
  std::string module = std::to_string(c.module), function = std::to_string(c.function),
              argument = std::to_string(c.argument & 0x3FFF), mask;
  task->handover = global.global_handover = 0;
  task->input.exit_key = key::enter;
  task->reqevent = task->curevent = field_event::enter;
  task->stop_word = 0;
  task->lower(flag::jump);
  return pmtfunc({module.data(), function.data(), argument.data(), c.text, mask.data()}, type);
}

enum class wish { nothing, restart, use, call };

wish ask_for_wish(task_line& line, call* c) {
  while (line.ask()) {
    if (!text_compare_nocase(line.text, "GO") || !text_compare_nocase(line.text, "LOGIN"))
      return wish::restart;
    if (!text_compare_n_nocase(line.text, "USE ", 4)) return wish::use;
    if (find_call(line.text, c)) return wish::call;
    if (*text_last_char(line.text) == '*')
      line.text[*line.text == '*' ? 0 : std::strlen(line.text) - 1] = 0;
    else
      beep(1);
  }
  return wish::nothing;
}

}

int jmpscreen(int y, int x, int width, int type) {
  PWS* const task = current_pws();
  if (!task->output_dc || !task->task_window || task->has(flag::task_prompt_waits)) return 1;
  shrink_big_prompt();
  mouse_highlight(0);
  task->dragprompt = task->sel_start = 0;
  const std::uint16_t event = task->reqevent;
  call c;
  wish wanted;
  std::string typed;
  {
    task_line line(task, y, x, width);
    static std::atomic<int> standing;  // each window may have its own
    if (!standing++) global.global_flags |= state_bit::task_prompt;
    wanted = ask_for_wish(line, &c);
    if (!--standing) global.global_flags &= ~state_bit::task_prompt;
    typed = line.text;
  }
  if (wanted == wish::use) use_library(typed.substr(std::strlen("USE ")));
  const int open = wanted == wish::restart ? restart(task) : wanted == wish::call ? run(task, c, type) : 1;
  task->reqevent = event;  // the cursor stays where it was
  return open;
}

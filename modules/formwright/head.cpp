// The first page: the report's file, and the companies that it goes through.
#include "alerts/alerts.h"
#include "designer.h"
#include "keyin/keyin.h"
#include "platform/files.h"
#include "reportgen/definition_file.h"
#include "screen/screen.h"
#include "slotio/items.h"
#include "textops/textops.h"

using namespace report_field;

constexpr const char *green = "{{b=dot_green,h1,v1,w=.115}}", *gray = "{{b=dot_gray,h1,v1,w=.115}}";

// A name that there is already brings its report.
int filename() {
  designer_state& s = state();
  std::string name = trimmed(screen_text(report_field::file));
  name.resize(std::min(name.find('.'), name.size()));
  if (name.empty()) return 0;
  put_screen_text(report_field::file, 1, name);
  const std::string path = report_path(report_extension);
  if (!disk_exists(path.c_str())) {
    if (ask_yes_no(message::plain, "File does not exist - Create it") != 1) return 0;
    unhelp();
    put_screen_text(kept_text, 1, s.kept_text);
    put_screen_text(mode, 1, "Add:");
    s.loaded = false;
    return 0;
  }
  if (s.changed && ask_yes_no(message::plain, "That file exists. Retrieve it") != 1) {
    show_message(message::error, "This report will replace existing one.", 0, 0, nullptr, nullptr);
    note_known_file(path);
    return 0;
  }
  formwright2_display(path);
  scrndspl(3);
  return 0;
}

// The dot tells whether a company takes part. A click turns it, and a name that is typed lights it.
int green_dot() {
  PWS* const task = current_pws();
  const bool on_dot = task->hot_prompt == dot || task->curprompt == dot;
  const int line = std::max<int>(on_dot && task->hot_line ? task->hot_line : task->curline, 1);
  if (!on_dot) {
    put_screen_text(dot, line, screen_text(company, line).empty() ? "" : green);
    return 0;
  }
  const bool was_green = in_capitals(screen_text(dot, line)).find("GREEN") != std::string::npos;
  put_screen_text(dot, line, was_green ? gray : green);
  note_change();
  go_to(company, line);
  return 0;
}

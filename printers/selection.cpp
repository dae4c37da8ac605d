// The key field of the screen PRINTERS: a letter or an arrow selects something, the blank carries it out, and
// a digit begins to type into it. Most of the screen is set without leaving this one field.
#include "keyin/keyin.h"
#include "screens.h"

namespace {

enum class kind { field, box, steps, button };

// In the order of the arrows. Where two have the same letter, it goes from one to the other.
// clang-format off
constexpr struct target {
  const char *label, *caption;  // of a button: what button_release is told
  kind is;
  char letter = 0;
} targets[] = {
    {"OURDIR", "List", kind::button},                 {"WINDIR", "Prints on", kind::button, 'P'},
    {"TOP", "Top margin", kind::field, 'T'},          {"BOTTOM", "Bottom margin", kind::field},
    {"LEFT", "Left margin", kind::field},             {"RIGHT", "Right margin", kind::field},
    {"DEFAULT", "Default", kind::box},                {"COPIES", "Copies", kind::field},
    {"PORTRAIT", "Portrait", kind::box, 'P'},         {"LANDSCAPE", "Landscape", kind::box},
    {"CPI", "Pitch", kind::steps, 'C'},               {"LPI", "Lines", kind::steps, 'L'},
    {"BOLD", "Bold", kind::box, 'B'},                 {"UNDER", "Underlined", kind::box, 'U'},
    {"ITALIC", "Italic", kind::box, 'I'},             {"FIT", "Fit to page", kind::box, 'F'},
    {"WIDE", "Wide carriage", kind::box, 'T'},        {"ENDLESS", "Continuous", kind::box},
    {"OTHER", "Properties", kind::button, 'O'},       {"SAVE", "Save", kind::button, 'S'},
    {"QUIT", "Quit", kind::button, 'O'},              {"RESET", "New", kind::button, 'R'},
    {"DELETE", "Delete", kind::button, 'D'},
};
// clang-format on
constexpr int count = std::size(targets);

// The screen itself remembers it, in the field that shows it. -1: nothing.
int selected() {
  const std::string caption = shown_text_of("CHOSEN");
  for (int n = 0; n < count; ++n)
    if (caption == targets[n].caption) return n;
  return -1;
}

void select(int n) { show_text("CHOSEN", n < 0 ? "" : targets[n].caption); }

void go_to(const char* label) {
  PWS* const task = current_pws();
  task->curprompt = static_cast<std::uint16_t>(pmtlbl(label));
  task->raise(flag::jump);
}

void step_value(const char* label) {
  constexpr const char* next[][3] = {
      {"CPI", "10", "12"}, {"CPI", "12", "15"}, {"CPI", "15", "17"}, {"LPI", "6", "8"}, {"LPI", "8", "10"}};
  for (const auto& [field, from, to] : next)
    if (!std::strcmp(field, label) && shown_text_of(label) == from) return show_text(label, to);
  show_text(label, !std::strcmp(label, "CPI") ? "10" : "6");
}

}

int set_x() {
  if (selected() < 0) return 0;
  const target& t = targets[selected()];
  if (t.is == kind::field) {
    go_to(t.label);
    return 0;
  }
  if (t.is == kind::steps) step_value(t.label);
  if (t.is == kind::box) show_check(t.label, !is_checked(t.label));
  press_button(t.label);
  return 0;
}

int paint_button_down() {
  const char key = static_cast<char>(current_pws()->input.exit_key), typed[] = {key, 0};
  const int now = selected();
  go_to("KEY");
  if (key == ' ') return set_x();
  if (key >= '0' && key <= '9' && now >= 0 && targets[now].is == kind::field) {
    go_to(targets[now].label);
    put_auto_data(nullptr, typed);
  }
  const int letter = std::toupper(key);
  if (letter == 'N') select(-1);
  for (int step = count; step > 0; --step)  // the nearest behind the selection comes last
    if (const int n = (now + step) % count; letter && targets[n].letter == letter) select(n);
  return 0;
}

int arrows() {
  const int now = selected();
  select(current_pws()->reqevent == field_event::down ? (now + 1) % count
                                                      : (std::max(now, 0) + count - 1) % count);
  go_to("KEY");
  return 0;
}

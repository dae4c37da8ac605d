// From a key press to the painted field, in fields as clerks have them.

#include "figures.h"
#include "keyin/keyin.h"
#include "platform/drawing.h"
#include "pws.h"

// Runs the field editor on a prepared string of keys and measures how long it is busy with each.
// keyin asks getachar for its input, and getachar notes the time since the key before. The two
// share the variables here: figure sets them up before it calls keyin and reads took afterwards.
// The caret functions do nothing, so the caret has no part in the figures.
static std::string keys;
static std::size_t next_key;
static double pressed;
static std::vector<double> took;  // ms

// Keys come as fast as the editor takes them.
int getachar(inp_vals*) {
  // The time between two calls is what the editor spent on the earlier key. The first call has
  // none before it, and the closing Return isn't timed.
  if (next_key) took.push_back(now_ms() - pressed);
  pressed = now_ms();
  return current_pws()->last_key = static_cast<std::uint8_t>(keys[next_key++]);
}
int keypress_when() { return 0; }
void SetCaretPosKeyin() {}
void ShowCaretKeyin(int) {}

static void figure(const char* what, const char* picture, const char* before, const std::string& typed,
                   std::uint32_t flags = 0) {
  constexpr double goal = 5;
  // Holds the longest text typed, 1900 characters.
  static char text[2050];
  std::strcpy(text, before);
  const prompt_descriptor box{.x = 300, .y = 200, .width = 400, .depth = 24, .font_size = 14};
  const colour_block colours{.fill = 0xFFFFFF, .lower = 0xFFFFFF, .upper = 0xFFFFFF};
  inp_vals in{
      .picture = picture, .text = text, .field_flags = flags, .prompt_desc = &box, .colours = &colours};
  // The Return has to end the entry, as there is no key after it.
  keys = typed + "\r";
  next_key = 0;
  took.clear();
  keyin(&in);
  std::sort(took.begin(), took.end());
  // With 1900 times this is the one at 1881. With the nine of the amount it is index 8, the
  // slowest.
  at_most(what, took[took.size() * 99 / 100], "ms", goal);
}

int main() {
  PWS* const task = current_pws();
  task->output_dc = create_context(1920, 1080);
  task->curprompt = 1;
  std::string long_text;
  while (long_text.size() < 1900) long_text += "Seed corn, treated, ";
  std::string words;
  // Nine characters typed and eight taken back leave one, so the text grows slowly while letters
  // and backspaces are both timed: 17 keys a round, 1700 in all.
  for (int n = 0; n < 100; ++n) words += "Jane Doe " + std::string(8, '\b');
  figure("name", "", "", words);
  figure("amount", ">###,###,###.##", "", "123456.78", field_flag::numeric | field_flag::two_decimals);
  figure("end of a text that scrolls", "", "", long_text);
  figure("text with markup", "", "{{c=blue}}Total{{x200}}", words);
  print_worst();
}

// What the system tells the user and asks, the log, and reports of crashes.
//
// Texts have markup. A line ends at 0xFE, CR, LF or CR LF, and but for show_alert at a single backslash:
// double those of a path. A text that begins with '?' or '!' looks like a warning. Boxes stand over the
// task's window; over the main window when it has none, or when a thread that works for it in the background
// waits for an answer. Without a window, and for a task with flag::quiet, nothing is shown and questions get
// No, or Esc. `row` and `column` count characters, above 60 and 120 pixels; both 0 is the middle.
#pragma once
#include "mem_block.h"

struct PWS;

// A box that waits until the user has closed it. Never call it, or ask, while a table's lock is held.
namespace alert {
constexpr std::uint32_t plain = 0, warning = 0x30, error = 4;  // the last two are orange and red
constexpr std::uint32_t stops_keys = 0x40;             // what was typed ahead, or by a program, is dropped
constexpr std::uint32_t refusal = error | stops_keys;  // what the user wants can't be done
constexpr std::uint32_t once_here = 0x4000 | error;    // not again while the cursor and its text stay
constexpr std::uint32_t in_passing = 2;                // doesn't wait; together with in_log it is only logged
constexpr std::uint32_t in_log = 0x800000;         // also for a quiet task, and with the calls that led there
constexpr std::uint32_t failure = error | in_log;  // of the disk, the memory or a program
}
int show_alert(std::uint32_t flags, const char* text);

// For work that others wait for: the thread's show_alert only notes its texts until the scope ends.
struct held_alerts {
  held_alerts();
  ~held_alerts();
  held_alerts(const held_alerts&) = delete;
  std::vector<std::pair<std::uint32_t, std::string>> texts;  // each once; clear what is no longer true
  held_alerts* const outer;
};

// The flags of all that follows.
namespace message {
constexpr std::uint32_t plain = 0;
constexpr std::uint32_t error = 0x10;           // red, and rings
constexpr std::uint32_t caution = 0x20;         // orange; Enter answers No
constexpr std::uint32_t important = 0x1000000;  // rings; even a quiet task asks
constexpr std::uint32_t about_record = 0xC00;   // both bits: it stands clear of the field, and isn't logged
constexpr std::uint32_t close_box = 0x8000, help = 0x20000000;  // show_message without a text
constexpr std::uint32_t third_answer = 0x40000000;              // ask_yes_no2
constexpr std::uint32_t masked = 2, own_buttons = 0x1000, proposal_selected = 0x80000;  // ask_text
}

// A box that stays while the work goes on: until unhelp (keyin.h), the next one, or another page. An error
// outlasts the unhelp of the function that has shown it, until the next key. Not 0: the box stands.
int show_message(std::uint32_t flags, const char* text, int row, int column, const char* text2,
                 const char* text3);
namespace notice_kind {
constexpr int stays = 0, brief = 1, above_all = 3;  // brief: returns after a key, or a second and a half
}
int show_notice(const char* text, int row, int column, int kind);
// An error under a field (0: the current one, in the current line), until the next key.
int show_prompt_message(std::uint32_t flags, int row, int column, const char* text, int prompt = 0,
                        int line = 0);

// Questions; they get their '?' here. 1 yes, 0 no or Esc, 3 the third answer.
int ask_yes_no(std::uint32_t flags, const char* question, int row = 0, int column = 0);
int ask_yes_no2(std::uint32_t flags, const char* question, int row = 0, int column = 0);

// Asks for a text. `answer` comes in as the proposal and has room for answer_max characters and a NUL. With
// `allowed`, only these characters are taken. 0 after Esc: the answer is empty, the requested event Esc.
//
//   "Copies: ~   "      at most as long as the '~' and its blanks
//   "Send it to: *"     one letter, which ends the question; "**" too
//   "Password: ****"    shown as dots
//
// With message::own_buttons, PWS::box_buttons is called to make buttons (button, screen.h), and again with
// box_dismiss set to kill them. They stand in the box, and their values count as typed. Set it anew each
// time.
int ask_text(std::uint32_t flags, const char* question, int row, int column, char* answer,
             const char* allowed, std::size_t answer_max = 2048);

// For the framework.
void close_message(PWS*);        // the one that stands, pinned or not
bool message_is_unread(PWS*);    // unhelp leaves it to the next key
void follow_message_link(PWS*);  // shows the record whose link in that box the mouse is on, if any
void function_has_ended(PWS*);
void cursor_has_moved(PWS*);

// For scripts and tests: answers for the next questions, which then don't appear, as they would be typed:
// "Y", "12.50", "" for Enter, "\x1B" for Esc; and what was shown since the last look, at most 100 texts,
// without markup.
void answer_next(const char* typed);
enum class answer_kind : std::uint8_t { none, any_key, choice, text };
struct shown_text {
  std::uint32_t flags;
  std::string text;                        // its lines end with '\n' but for the last
  answer_kind awaits = answer_kind::none;  // of the user, in a box
};
std::vector<shown_text> take_shown();

std::string as_plain_text(const char* text);  // without markup, its lines end with '\n' but for the last

// The log of this workstation, kelmar.log in the configuration folder. Never give it a secret.
void log_line(const char* text);
void put_log_into(const char* path);  // from now on

// The modules in use with their versions, for reports and for the user.
void register_version(const char* version, const char* module);
std::string version_list();  // "GET 14.2(D), SCREEN 14.2(D)"

// Runs what may end in a C++ exception: it is reported, and false comes back. A thread's body runs in one.
bool run_guarded(const std::function<void()>& body);
int crash_filter(std::uint32_t code, void* details);  // reports an exception (code 0, its text) or a signal
void report_faults();  // hardware faults of any thread from now on; they end the process

void ini_G_alerts();

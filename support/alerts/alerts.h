// What the system tells the user and asks, the log, and reports of crashes.
//
// Texts have markup. A line ends at 0xFE, CR, LF or CR LF, and but for show_alert at a single backslash.
// Boxes stand over the task's window, or over the main window when it has none. Without either, messages only
// go to the log, and a question without an answer from answer_next is answered with No, or Esc.
#pragma once
#include "mem_block.h"

struct PWS;

// Message boxes.
namespace alert {
constexpr std::uint32_t in_log = 0x800000;  // shown or not
}
int show_alert(std::uint32_t flags, const char* text);  // waits until the user has closed it

// For work that others wait for: the thread's show_alert only notes its texts until the scope ends.
struct held_alerts {
  held_alerts();
  ~held_alerts();
  held_alerts(const held_alerts&) = delete;
  std::vector<std::pair<std::uint32_t, std::string>> texts;  // each once; clear what is no longer true
  held_alerts* const outer;
};

// Boxes that stay while the work goes on. Not 0: the box stands.
namespace message {
constexpr std::uint32_t caution = 0x20,  // the answer to a question is No unless the user chooses
    close_box = 0x8000, important = 0x1000000, third_answer = 0x40000000;
// Both bits: what a look-up has found. It stands clear of the field, and stays out of the log.
constexpr std::uint32_t about_record = 0xC00;
}
int show_message(std::uint32_t flags, const char* text, int row, int column, const char* text2,
                 const char* text3);
int show_notice(const char* text, int row, int column, int kind);
int show_prompt_message(std::uint32_t flags, int row, int column, const char* text, int prompt = 0,
                        int line = 0);
int alert_state(int choice_clicked = 0);  // not 0: a message stands over the task's window
void close_message(PWS*);                 // the one that stands, pinned or not (unhelp)
void follow_message_link(PWS*);           // shows the record whose link in that box the mouse is on, if any

// Questions. 1 yes, 0 no, 3 the third answer.
int ask_yes_no(std::uint32_t flags, const char* question, int row = 0, int column = 0);
int ask_yes_no2(std::uint32_t flags, const char* question, int row = 0, int column = 0);

// Asks for a text, or for one letter where the question holds '*'. `answer` comes in as the proposal. With
// `allowed`, only these characters are taken. 0 after Esc: the answer is empty, the requested event 6.
int ask_text(std::uint32_t flags, const char* question, int row, int column, char* answer,
             const char* allowed, std::size_t answer_max = 2048);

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

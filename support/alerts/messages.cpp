#include <deque>
#include <utility>
#include "alerts.h"
#include "global_record.h"
#include "log.h"
#include "platform/code_page.h"
#include "task_blocks.h"
#include "textops/textops.h"

struct alerts_block {
  std::uint32_t standing;  // hash of the text that show_message shows; lock waits show theirs again and again
};

void ini_G_alerts() { make_task_block<&PWS::alerts_block>(); }
[[maybe_unused]] static const bool entered =
    enter_task_block<&PWS::alerts_block>(task_block_order::alerts, ini_G_alerts);

// Texts as they are read
// ---------------------------------------------------------------------------------------

// The end of a group that opens at `at` with `depth` braces; npos when the braces don't balance.
static std::size_t group_end(const std::string& text, std::size_t at, int depth) {
  for (at += depth; at < text.size(); ++at) {
    if (text[at] == '{') ++depth;
    if (text[at] == '}' && !--depth) return at;
  }
  return std::string::npos;
}

static std::string without_markup(const std::string& text) {
  std::string plain;
  for (std::size_t at = 0; at < text.size(); ++at) {
    const bool escaped = at && text[at - 1] == '\\';
    if (text.compare(at, 2, "[[") == 0 && text.find("]]", at) != std::string::npos) {
      at = text.find("]]", at) + 1;
    } else if (text.compare(at, 2, "{{") == 0 && !escaped && group_end(text, at, 2) != std::string::npos) {
      at = text.find('}', at) + 1;
    } else if (const std::size_t end =
                   text[at] == '{' && !escaped ? group_end(text, at, 1) : std::string::npos;
               end != std::string::npos) {
      const std::string words = text.substr(at + 1, end - at - 1);
      plain += words.substr(0, words.find(";dd="));
      at = end;
    } else {
      plain += text[at];
    }
  }
  return plain;
}

static std::string as_read(const char* text, bool backslash_ends_line = true) {
  std::string lines;
  for (; text && *text && lines.size() < 4000; ++text) {
    if (*text == '\r' || *text == '\n' || *text == 0xFE) {
      if (*text == '\r' && text[1] == '\n') ++text;
      lines += '\n';
    } else if (*text == '\\' && backslash_ends_line) {
      const bool doubled = text[1] == '\\';
      text += doubled;
      lines += doubled ? '\\' : '\n';
    } else {
      lines += *text;
    }
  }
  return without_markup(lines);
}

// What was shown, and the answers to come
// --------------------------------------------------------------------

static owner_lock script_lock;
static std::deque<std::string> answers;
static std::vector<shown_text> shown;

void answer_next(const char* typed) {
  lock_scope hold(script_lock);
  answers.emplace_back(typed);
}

std::vector<shown_text> take_shown() {
  lock_scope hold(script_lock);
  return std::exchange(shown, {});
}

static std::string next_answer() {
  lock_scope hold(script_lock);
  if (answers.empty()) return "\x1B";
  std::string typed = std::move(answers.front());
  answers.pop_front();
  return typed;
}

static void log_message(std::uint32_t flags, const std::string& text) {
  report line;
  line.add("%s  (", text.c_str());
  add_place(line);
  if (flags & alert::in_log) add_calls(line, false);
  line.add(")");
  log_line(line.text);
}

// Without a window the log is all there is.
static void show(std::uint32_t flags, const std::string& text) {
  log_message(flags, text);
  lock_scope hold(script_lock);
  if (shown.size() == 100) shown.erase(shown.begin());
  shown.push_back({flags, text});
}

// Messages may come before there is a task, so none is made for them here.
static bool quiet() { return own_trace.task && own_trace.task.load()->has(flag::quiet); }

// Messages
// -----------------------------------------------------------------------------------------------------

int show_alert(std::uint32_t flags, const char* text) {
  const std::string read = as_read(text, false);
  if (!quiet())
    show(flags, read);
  else if (flags & alert::in_log)
    log_message(flags, read);
  return 0;
}

int show_message(std::uint32_t flags, const char* text, int, int, const char* text2, const char* text3) {
  if (quiet()) return 0;
  ini_G_alerts();
  std::uint32_t& standing = current_pws()->alerts_block->standing;
  std::string read = as_read(text);
  for (const char* more : {text2, text3})
    if (more && *more) read += '\n' + as_read(more);
  const std::uint32_t hash = flags & message::close_box ? 0 : text_hash(read.c_str());
  if (hash && hash != standing) show(flags, read);
  standing = hash;
  return 0;
}

int show_notice(const char* text, int, int, int) {
  if (!quiet()) show(0, as_read(text));
  return 0;
}

int show_prompt_message(std::uint32_t flags, int, int, const char* text, int, int) {
  if (!quiet() && text && *text) show(flags, as_read(text));
  return 1;
}

int alert_state(int) { return 0; }  // no message waits without a window

// Questions
// ----------------------------------------------------------------------------------------------------

// A task that shall be quiet asks only what is important; a system that shuts down asks nothing.
static bool may_ask(std::uint32_t flags) {
  return !get_global_record()->shutdown_state && (!quiet() || flags & message::important);
}

int ask_yes_no2(std::uint32_t flags, const char* question, int, int) {
  if (!may_ask(flags)) return 0;
  std::string read = as_read(question);
  if (!read.ends_with('?')) read += '?';
  show(flags, read);
  for (const char key : next_answer()) {
    if (upper_case[key] == 'Y') return 1;
    if (upper_case[key] == 'N' || key == '\x1B') return 0;
    if (upper_case[key] == 'A' && flags & message::third_answer) return 3;
  }
  return flags & message::caution ? 0 : 1;
}

int ask_yes_no(std::uint32_t flags, const char* question, int row, int column) {
  return ask_yes_no2(flags & ~message::third_answer, question, row, column);
}

// One or two '*' stand for a letter, a longer row for a text that nobody shall read.
static bool asks_one_letter(const std::string& question) {
  return question.find('~') == std::string::npos && question.find('*') != std::string::npos &&
         question.find("***") == std::string::npos;
}

int ask_text(std::uint32_t flags, const char* question, int, int, char* answer, const char* allowed,
             std::size_t answer_max) {
  const std::string read = as_read(question);
  std::string typed = "\x1B";
  if (may_ask(flags)) {
    show(flags, read);
    typed = next_answer();
  }
  if (typed.find('\x1B') != std::string::npos) {
    *answer = 0;
    current_pws()->reqevent = 6;
    return 0;
  }
  std::string taken;
  for (char key : typed) {
    if (allowed && *allowed) {
      const char* same = allowed;
      while (*same && upper_case[*same] != upper_case[key]) ++same;
      if (!*same) continue;
      key = *same;
    }
    taken += key;
    if (asks_one_letter(read)) break;
  }
  if (!taken.empty()) text_copy_max(answer, taken.c_str(), static_cast<int>(answer_max));
  return 1;
}

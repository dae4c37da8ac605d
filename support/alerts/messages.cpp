#include <deque>
#include <utility>
#include "alerts.h"
#include "boxes.h"
#include "choices.h"
#include "global_record.h"
#include "keyin/key_source.h"
#include "log.h"
#include "platform/code_page.h"
#include "prompt_entry.h"
#include "screen/links.h"
#include "slotio/slotio.h"
#include "tables/screen.h"
#include "task_blocks.h"
#include "textops/textops.h"

struct alerts_block {
  std::uint32_t standing;  // hash of the text that show_message shows; lock waits show theirs again and again
};

void ini_G_alerts() { make_task_block<&PWS::alerts_block>(); }
[[maybe_unused]] static const bool entered =
    enter_task_block<&PWS::alerts_block>(task_block_order::alerts, ini_G_alerts, {.copied = false});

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

static std::string with_lines(const char* text, bool backslash_ends_line = true) {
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
  return lines;
}

std::string as_plain_text(const char* text) { return without_markup(with_lines(text, false)); }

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

static void note(std::uint32_t flags, const std::string& lines, answer_kind awaits = answer_kind::none) {
  const std::string text = without_markup(lines);
  if ((flags & message::about_record) != message::about_record) log_message(flags, text);
  lock_scope hold(script_lock);
  if (shown.size() == 100) shown.erase(shown.begin());
  shown.push_back({flags, text, awaits});
}

// Messages may come before there is a task, so none is made for them here.
static bool quiet() { return own_trace.task && own_trace.task.load()->has(flag::quiet); }

static bool has_answer() {
  lock_scope hold(script_lock);
  return !answers.empty();
}

// Boxes ----------------------------------------------------------------------------------------------------

constexpr std::uint32_t failed = 0x10;

static bool can_show() { return window_for_messages(current_pws()); }

static box_text in_box(std::uint32_t flags, const std::string& lines, int row = 0, int column = 0) {
  box_text t{lines};
  const bool doubtful = lines.starts_with('?') || lines.starts_with('!');
  t.kind = flags & 0x10 || (flags & 7) == 4 ? box_kind::failure
           : flags & 0x20 || doubtful       ? box_kind::warning
                                            : box_kind::plain;
  t.aside = (flags & message::about_record) == message::about_record && !row && !column;
  if (!row && !column) return t;
  const PWS* task = current_pws();
  const int across = task->scale_x ? task->scale_x : 100, down = task->scale_y ? task->scale_y : 100;
  const bool pixels = row > 60 || column > 120;
  t.x = pixels ? column : column * 8 * across / 100;
  t.y = pixels ? row : row * 16 * down / 100;
  return t;
}

void close_message(PWS* task) {
  if (task->alerts_block) task->alerts_block->standing = 0;
  const std::unique_ptr<popup_record> message(std::exchange(task->help_popup, nullptr));
  if (!message) return;
  std::fill(std::begin(task->help_rect), std::end(task->help_rect), 0);
  close_box(*message);
}

// It stands until somebody closes it.
static void open_message(const box_text& t) {
  PWS* task = current_pws();
  close_message(task);
  task->lower(flag::close_box_on_move);
  task->help_popup = new popup_record(open_box(task, t));
  const box& place = task->help_popup->place;
  const std::int32_t covered[] = {place.x, place.y, place.width, place.depth};
  std::copy(std::begin(covered), std::end(covered), task->help_rect);
}

// Messages -------------------------------------------------------------------------------------------------

static thread_local held_alerts* holding = nullptr;

held_alerts::held_alerts() : outer(std::exchange(holding, this)) {}

held_alerts::~held_alerts() {
  holding = outer;
  for (const auto& [flags, text] : texts) show_alert(flags, text.c_str());
}

int show_alert(std::uint32_t flags, const char* text) {
  constexpr std::uint32_t refusal = 0x40;
  if (holding && !quiet()) {
    const std::pair<std::uint32_t, std::string> held{flags, text ? text : ""};
    if (!std::count(holding->texts.begin(), holding->texts.end(), held)) holding->texts.push_back(held);
    return 0;
  }
  const std::string lines = with_lines(text, false);
  if (quiet()) {
    if (flags & alert::in_log) log_message(flags, without_markup(lines));
    return 0;
  }
  const std::uint32_t kind = flags & 7;
  const bool only_logged = flags & alert::in_log && (kind == 2 || kind == 6);
  const bool boxed = !only_logged && get_global_record()->main_window && can_show(),
             waits = boxed && flags != 2;
  note(flags, lines, waits ? answer_kind::any_key : answer_kind::none);
  if (boxed && !waits) open_message(in_box(flags, lines));
  if (!waits) return 0;
  if (flags & refusal) drop_keys(current_pws()), end_script(current_pws());
  if (flags & message::important) ring_bell();
  choose_in_box(current_pws(), in_box(flags, lines), {{"OK", 'O'}}, 0);
  return 0;
}

// The help text of the field with the cursor.
static std::string help_text() {
  const PWS* task = current_pws();
  const char* const text = occ_text(task->screen_record, screen::text::help, task->curprompt);
  return with_lines(std::string(text, text_length(text)).c_str());
}

// Below the field, or the line of a list, so that the user sees what he types.
static box_text help_box(const PWS* task, const std::string& lines) {
  box_text t{lines};
  const prompt_entry* field = task->entry(task->curprompt);
  if (!field) return t;
  const int rows = std::max<int>(field->lines_shown, 1);
  const int row = std::clamp(task->curline - task->window_start + 1, 1, rows);
  t.x = field->mask.x;
  t.y = field->mask.y + field->mask.depth * row / rows + 4;
  return t;
}

int show_message(std::uint32_t flags, const char* text, int row, int column, const char* text2,
                 const char* text3) {
  constexpr std::uint32_t help = 0x20000000;
  if (quiet()) return 0;
  ini_G_alerts();
  PWS* task = current_pws();
  if (flags & message::close_box) return close_message(task), 0;
  const bool is_help = flags & help && !(text && *text);
  std::string lines = is_help ? help_text() : with_lines(text);
  for (const char* more : {text2, text3})
    if (more && *more) lines += '\n' + with_lines(more);
  if (lines.empty()) return task->help_popup != nullptr;
  const std::uint32_t hash = text_hash(lines.c_str());
  if (hash == task->alerts_block->standing && (task->help_popup || !can_show())) return 1;
  if (!is_help) note(flags, lines);
  if (can_show() && flags & (failed | message::important)) ring_bell();
  if (can_show()) open_message(is_help ? help_box(task, lines) : in_box(flags, lines, row, column));
  task->alerts_block->standing = hash;
  return can_show();
}

int show_notice(const char* text, int row, int column, int kind) {
  constexpr int short_one = 1, shown_for = 1500;
  if (quiet()) return 0;
  const std::string lines = with_lines(text);
  note(0, lines);
  if (!can_show()) return 0;
  PWS* task = current_pws();
  open_message(in_box(0, lines, row, column));
  if (kind != short_one) return 1;
  wait_until(
      &task->key_event.signalled, [&] { return task->key_count > 0; }, shown_for);
  close_message(task);
  return 1;
}

int show_prompt_message(std::uint32_t flags, int row, int column, const char* text, int prompt, int) {
  if (quiet() || !text || !*text) return 1;
  const std::string lines = with_lines(text);
  note(flags, lines);
  if (!can_show()) return 1;
  const PWS* task = current_pws();
  box_text t = in_box(flags | failed, lines, row, column);
  if (const prompt_entry* field = task->entry(prompt ? prompt : task->curprompt); field && t.x < 0) {
    t.x = field->mask.x;
    t.y = field->mask.y + field->mask.depth + 4;
  }
  open_message(t);
  current_pws()->raise(flag::close_box_on_move);
  return 1;
}

void follow_message_link(PWS* task) {
  if (!task->help_popup) return;
  for (const std::vector<popup_link> links = task->help_popup->links; const popup_link& link : links) {
    const int x = task->mousex - link.place.x, y = task->mousey - link.place.y;
    if (x < 0 || x >= link.place.width || y < 0 || y >= link.place.depth) continue;
    const dc_yield rest(task->dc_lock);
    close_message(task);
    return follow_link(link.leads_to);
  }
}

int alert_state(int) { return current_pws()->help_popup && current_pws()->alerts_block->standing; }

// Questions ------------------------------------------------------------------------------------------------

// A task that shall be quiet asks only what is important; nobody is asked at the very end.
static bool may_ask(std::uint32_t flags) {
  constexpr int at_the_end = 3;
  return get_global_record()->shutdown_state != at_the_end && (!quiet() || flags & message::important);
}

static int meaning_of(const std::string& typed, std::uint32_t flags) {
  for (const char key : typed) {
    if (upper_case[key] == 'Y') return 1;
    if (upper_case[key] == 'N' || key == '\x1B') return 0;
    if (upper_case[key] == 'A' && flags & message::third_answer) return 3;
  }
  return flags & message::caution ? 0 : 1;
}

int ask_yes_no2(std::uint32_t flags, const char* question, int row, int column) {
  if (!may_ask(flags)) return 0;
  std::string lines = with_lines(question);
  if (!lines.ends_with('?')) lines += '?';
  const bool boxed = !has_answer() && can_show();
  note(flags, lines, boxed ? answer_kind::choice : answer_kind::none);
  if (!boxed) return meaning_of(next_answer(), flags);
  if (flags & (failed | message::important)) ring_bell();
  std::vector<box_button> buttons{{"Yes", 'Y'}, {"No", 'N'}};
  if (flags & message::third_answer) buttons.push_back({"All", 'A'});
  const char key = choose_in_box(current_pws(), in_box(flags, lines, row, column), buttons,
                                 flags & message::caution ? 1 : 0);
  return key == 'Y' ? 1 : key == 'A' ? 3 : 0;
}

int ask_yes_no(std::uint32_t flags, const char* question, int row, int column) {
  return ask_yes_no2(flags & ~message::third_answer, question, row, column);
}

char ask_which(const char* question, const std::vector<named_choice>& choices, int row, int column,
               int proposed) {
  if (!may_ask(0)) return 0;
  const std::string lines = with_lines(question);
  const bool boxed = !has_answer() && can_show();
  note(0, lines, boxed ? answer_kind::choice : answer_kind::none);
  std::vector<box_button> buttons;
  for (const named_choice& c : choices) buttons.push_back({c.caption.c_str(), c.key});
  if (boxed) return choose_in_box(current_pws(), in_box(0, lines, row, column), buttons, proposed);
  for (const char typed : next_answer())
    for (const named_choice& c : choices)
      if (upper_case[typed] == upper_case[c.key]) return c.key;
  return 0;
}

// One or two '*' stand for a letter, a longer row for a text that nobody shall read.
static bool asks_one_letter(const std::string& question) {
  return question.find('~') == std::string::npos && question.find('*') != std::string::npos &&
         question.find("***") == std::string::npos;
}

// What can be typed, where it's allowed; one letter ends a question for a letter.
static std::string accepted(const std::string& typed, const char* allowed, bool one_letter) {
  std::string taken;
  for (char key : typed) {
    if (allowed && *allowed) {
      const char* same = allowed;
      while (*same && upper_case[*same] != upper_case[key]) ++same;
      if (!*same) continue;
      key = *same;
    }
    taken += key;
    if (one_letter) break;
  }
  return taken;
}

int ask_text(std::uint32_t flags, const char* question, int row, int column, char* answer,
             const char* allowed, std::size_t answer_max) {
  constexpr std::uint32_t hidden = 2, proposal_selected = 0x80000;
  const std::string lines = with_lines(question);
  const bool one_letter = asks_one_letter(lines);
  const auto refused = [&] {
    *answer = 0;
    current_pws()->reqevent = 6;
    return 0;
  };
  if (!may_ask(flags)) return refused();
  const bool boxed = !has_answer() && can_show();
  note(flags, lines, !boxed ? answer_kind::none : one_letter ? answer_kind::choice : answer_kind::text);
  if (!boxed) {
    const std::string typed = next_answer();
    if (typed.find('\x1B') != std::string::npos) return refused();
    const std::string taken = accepted(typed, allowed, one_letter);
    if (!taken.empty()) text_copy_max(answer, taken.c_str(), static_cast<int>(answer_max));
    return 1;
  }
  std::string asked = lines;
  std::erase_if(asked, [](char c) { return c == '~' || c == '*'; });
  box_field field{.text = answer,
                  .allowed = allowed,
                  .longest = answer_max,
                  .one_letter = one_letter,
                  .masked = (flags & hidden && !one_letter) || lines.find("***") != std::string::npos,
                  .selected = (flags & proposal_selected) != 0};
  const bool answered = type_in_box(current_pws(), in_box(flags & ~hidden, asked, row, column), field);
  if (answered) text_copy_max(answer, field.text.c_str(), static_cast<int>(answer_max));
  std::fill(field.text.begin(), field.text.end(), '\0');
  return answered ? 1 : refused();
}

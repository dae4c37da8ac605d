/*
 * Shows messages, alerts and notices in boxes, and asks questions that are answered by the user or
 * by a queue of prepared answers. A text usually meets the test for a quiet task first, where
 * listeners may take it; then note() records it, and in_box turns it into a box. Messages that
 * stand hang on the task's help_popup, one at a time, while alerts and questions wait in
 * choose_in_box or type_in_box. The prepared answers, the record of what was shown and the
 * listeners to other screens share script_lock. The chains of held_alerts and overheard_alerts
 * belong to a thread, so their objects must end in the reverse order of their making.
 */
#include <string.h>
#include <algorithm>
#include <deque>
#include <utility>
#include "alerts.h"
#include "boxes.h"
#include "button_entry.h"
#include "choices.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "keyin/key_queue.h"
#include "keyin/key_source.h"
#include "log.h"
#include "overheard.h"
#include "picformat/picformat.h"
#include "platform/code_page.h"
#include "platform/main_thread.h"
#include "prompt_entry.h"
#include "screen/links.h"
#include "slotio/slotio.h"
#include "tables/screen.h"
#include "task_blocks.h"
#include "textops/textops.h"
#include "texts.h"

struct alerts_block {
  std::uint32_t standing;  // hash of the text that show_message shows; lock waits show theirs again and again
  std::uint32_t
      told_here;  // hash of the last notice of a look-up and its field's text, while the cursor stays
};

void ini_G_alerts() { make_task_block<&PWS::alerts_block>(); }
[[maybe_unused]] static const bool entered =
    enter_task_block<&PWS::alerts_block>(task_block_order::alerts, ini_G_alerts, {.copied = false});

// What was shown, and the answers to come ------------------------------------------------------------------

static owner_lock script_lock;
// One entry serves one question, however many keys it holds. While an entry waits, questions take
// it and open no box.
static std::deque<std::string> answers;
static std::vector<shown_text> shown;

void answer_next(const char* typed) {
  lock_scope hold(script_lock);
  answers.emplace_back(typed);
}

// Hands over the record and leaves it empty, so a text is returned by one call only.
std::vector<shown_text> take_shown() {
  lock_scope hold(script_lock);
  return std::exchange(shown, {});
}

// Without a prepared answer it is Esc: a question that can't be shown ends as declined, and
// doesn't wait for ever.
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

// Called before a box opens, so that the text is on record even while the box still waits.
// `awaits` tells whoever reads the record what kind of answer the box wants.
static void note(std::uint32_t flags, const std::string& lines, answer_kind awaits = answer_kind::none) {
  const std::string text = without_markup(lines);
  // The mask is compared as a whole, here and in in_box: a text that has only some of its bits is
  // still logged.
  if ((flags & message::about_record) != message::about_record) log_message(flags, text);
  lock_scope hold(script_lock);
  // Keeps the latest 100 texts, and drops the oldest where nobody takes them.
  if (shown.size() == 100) shown.erase(shown.begin());
  shown.push_back({flags, text, awaits});
}

// The innermost listener of this thread. Others stand behind it in `outer` and hear nothing until
// it ends.
static thread_local overheard_alerts* overhearing = nullptr;
static std::vector<overheard_alerts*> overhearing_others;  // under script_lock

overheard_alerts::overheard_alerts() : outer(std::exchange(overhearing, this)) {}

overheard_alerts::overheard_alerts(PWS* other) : screen(other) {
  const lock_scope hold(script_lock);
  overhearing_others.push_back(this);
}

// `screen` tells which constructor ran: a listener to another screen leaves the shared list, one
// of this thread gives its place back to the one before it.
overheard_alerts::~overheard_alerts() {
  const lock_scope hold(script_lock);
  if (screen)
    std::erase(overhearing_others, this);
  else
    overhearing = outer;
}

// Messages may come before there is a task, so none is made for them here.
static bool quiet(const char* text = nullptr) {
  // With a text this does more than ask: it also hands the text to the listeners. Call it once for
  // each text, and without one where only the state is wanted.
  const PWS* const task = own_trace.task;
  if (!task || !task->has(flag::quiet)) return false;
  if (!text || !*text) return true;
  const auto hear = [text](overheard_alerts* l) {
    if (!std::count(l->texts.begin(), l->texts.end(), text)) l->texts.emplace_back(text);
  };
  if (overhearing) hear(overhearing);
  // Listeners in this list may belong to other threads, so the lock is held while their texts are
  // changed, too.
  const lock_scope hold(script_lock);
  for (overheard_alerts* l : overhearing_others)
    if (l->screen == task) hear(l);
  return true;
}

static bool has_answer() {
  lock_scope hold(script_lock);
  return !answers.empty();
}

// Boxes ----------------------------------------------------------------------------------------------------

static bool can_show() { return window_for_messages(current_pws()); }

// Row and column both 0 leave the place to the box itself.
static box_text in_box(std::uint32_t flags, const std::string& lines, int row = 0, int column = 0) {
  const bool doubtful = lines.size() > 1 && (lines[0] == '?' || lines[0] == '!');
  // "?Not found" loses its mark and becomes a warning. "!!! Attention" keeps its text but is a
  // warning as well, and a lone "?" is plain text.
  const bool is_mark = doubtful && lines[1] != lines[0];  // the box's color says it; "!!! Attention" is text
  box_text t{without_padding(lines.substr(is_mark))};
  t.kind = flags & message::error                 ? box_kind::failure
           : flags & message::caution || doubtful ? box_kind::warning
                                                  : box_kind::plain;
  t.aside = (flags & message::about_record) == message::about_record && !row && !column;
  t.must_be_read = flags & message::loses_work;
  t.expected = flags & message::expected;
  if (!row && !column) return t;
  const PWS* task = current_pws();
  // A scale of 0 counts as 100 percent.
  const int across = task->scale_x ? task->scale_x : 100, down = task->scale_y ? task->scale_y : 100;
  // Small numbers are cells of 8 by 16 pixels. Row 5, column 20 at a scale of 150 gives x = 20 * 8
  // * 150 / 100 = 240 and y = 5 * 16 * 150 / 100 = 120. If either number is beyond its limit, both
  // are taken as pixels, unscaled.
  const bool pixels = row > 60 || column > 120;
  t.x = pixels ? column : column * 8 * across / 100;
  t.y = pixels ? row : row * 16 * down / 100;
  return t;
}

// Also forgets the hash, or show_message would take the same text for one that still stands. The
// pointer is taken out of the task before the box closes, and the record is freed at the end.
void close_message(PWS* task) {
  if (task->alerts_block) task->alerts_block->standing = 0;
  const std::unique_ptr<popup_record> message(std::exchange(task->help_popup, nullptr));
  if (!message) return;
  std::fill(std::begin(task->help_rect), std::end(task->help_rect), 0);
  close_box(*message);
}

// Where the box must stay for now, the flag is raised so that it can go at a later move.
bool message_is_unread(PWS* task) {
  if (!task->help_popup || !task->help_popup->unread) return false;
  task->raise(flag::close_box_on_move);
  return true;
}

void function_has_ended(PWS* task) {
  if (task->help_popup) task->help_popup->unread = false;
}

// Lets a notice with once_here appear again, even with the same text in the same field.
void cursor_has_moved(PWS* task) {
  if (task->alerts_block) task->alerts_block->told_here = 0;
}

// It stands until somebody closes it.
static void open_message(const box_text& t) {
  // Closing first keeps it to one box for each task and frees the old record. It also zeroes
  // `standing` and lowers the flag for moves, so callers that want either set must do that after
  // this call.
  PWS* task = current_pws();
  close_message(task);
  task->lower(flag::close_box_on_move);
  task->help_popup = new popup_record(open_box(task, t));
  // The place covered is kept in help_rect until close_message zeroes it; a box on top leaves an
  // empty one there.
  const box place = t.on_top ? box{} : task->help_popup->place;
  const std::int32_t covered[] = {place.x, place.y, place.width, place.depth};
  std::copy(std::begin(covered), std::end(covered), task->help_rect);
}

// Messages -------------------------------------------------------------------------------------------------

static thread_local held_alerts* holding = nullptr;

// From here until its end, show_alert on this thread collects instead of showing, unless the task
// is quiet. With several of them the innermost collects.
held_alerts::held_alerts() : outer(std::exchange(holding, this)) {}

// Faults are told one by one, so that nobody reads over them. A '?' or '!' colours the whole box.
static bool shares_box(std::uint32_t flags, const std::string& text) {
  constexpr std::uint32_t kinds = 7;
  // Any of the three low bits makes a text stand alone, as does in_log.
  return !(flags & (kinds | alert::in_log)) && !text.starts_with('?') && !text.starts_with('!');
}

// An estimate from the length: 170 characters with one '\r' count as 1 + 2 + 1 = 4 lines.
static std::size_t lines_in_box(const std::string& text) {
  constexpr std::size_t usual_line = 80;
  return 1 + text.size() / usual_line + std::ranges::count(text, '\r');
}

// What else is told in the same manner comes in one box, a line for each. Whoever overhears a quiet task gets
// each text.
held_alerts::~held_alerts() {
  // Must come first: the calls of show_alert below would otherwise add to the very list that is
  // being emptied. With an outer holder they land there.
  holding = outer;
  constexpr std::size_t most_lines = 12;  // what a small window has no room for would be cut
  struct common_box {
    std::uint32_t flags;
    std::string text;
    std::size_t lines;
    bool is_shared = false;
  };
  std::vector<common_box> boxes;
  // For an outer holder the texts stay apart, since it joins them itself when it ends, and joined
  // ones would carry other flags.
  const bool in_boxes = !holding && !quiet();
  for (const auto& [flags, text] : texts) {
    const std::size_t lines = lines_in_box(text);
    // Only the last box is looked at, so the order of the texts is kept. After 7 lines a text of 5
    // still fits, one of 6 begins a new box.
    const bool goes_on = in_boxes && !boxes.empty() && boxes.back().flags == flags &&
                         shares_box(flags, boxes.back().text) && shares_box(flags, text) &&
                         boxes.back().lines + lines <= most_lines;
    if (!goes_on) {
      boxes.push_back({flags, text, lines});
      continue;
    }
    boxes.back().text += '\n' + text;
    boxes.back().lines += lines;
    boxes.back().is_shared = true;
  }
  // Nobody has read several notes before they appear: an Enter that was typed ahead leaves them there.
  for (const common_box& b : boxes)
    show_alert(b.is_shared ? b.flags | message::loses_work : b.flags, b.text.c_str());
}

// The field's text tells which record is meant.
static bool was_told_here(const std::string& lines) {
  // The block may not exist yet when the first notice comes.
  ini_G_alerts();
  PWS* const task = current_pws();
  const std::uint32_t hash = text_hash((lines + '\n' + task->edit_text).c_str());
  // The new hash is stored whatever the result. So only a direct repetition counts: after another
  // notice, or with another text in the field, the first one is told again.
  return std::exchange(task->alerts_block->told_here, hash) == hash;
}

// Translates the alert's flags into those that in_box reads, and passes no others on, as the two
// sets give bits their own meanings. Errors and warnings must always be read; a plain alert only
// if its caller says so.
static box_text in_alert_box(std::uint32_t flags, const std::string& lines) {
  const std::uint32_t look = (flags & 7) == alert::error ? message::error
                             : flags & alert::warning    ? message::caution
                                                         : 0;
  return in_box(look | (look ? message::loses_work : flags & message::loses_work), lines);
}

// Always returns 0, on which may_ask relies. Depending on flags and task the text is held,
// overheard, only logged, left standing in a box, or shown until the user answers.
int show_alert(std::uint32_t flags, const char* text) {
  if (holding && !quiet()) {
    const std::pair<std::uint32_t, std::string> held{flags, text ? text : ""};
    // A text that comes again with the same flags is held once, however often a loop tells it.
    if (!std::count(holding->texts.begin(), holding->texts.end(), held)) holding->texts.push_back(held);
    return 0;
  }
  const std::string lines = with_lines(text, false);
  if (quiet(text)) {
    // A quiet task hides the box, but what was meant for the log still gets there.
    if (flags & alert::in_log) log_message(flags, without_markup(lines));
    return 0;
  }
  if ((flags & alert::once_here) == alert::once_here && was_told_here(lines)) return 0;
  const std::uint32_t kind = flags & 7;
  const bool only_logged = flags & alert::in_log && (kind == 2 || kind == 6);
  // The comparison is with all the flags: in_passing together with any other flag makes a box that
  // waits.
  const bool boxed = !only_logged && get_global_record()->main_window && can_show(),
             waits = boxed && flags != alert::in_passing;
  note(flags, lines, waits ? answer_kind::any_key : answer_kind::none);
  if (boxed && !waits) open_message(in_alert_box(flags, lines));
  if (!waits) return 0;
  // Done before the box opens, so that keys typed ahead and the rest of a script can't answer it
  // or run on behind it. A background task leaves them alone.
  if (flags & alert::stops_keys && !works_in_background(current_pws())) {
    drop_keys(current_pws());
    end_script(current_pws());
  }
  if (flags & message::important) ring_bell();
  choose_in_box(current_pws(), in_alert_box(flags, lines), {{"OK", 'O'}}, 0);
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
  // Without a field the box keeps its usual place.
  box_text t{lines};
  const prompt_entry* field = task->entry(task->curprompt);
  if (!field) return t;
  const int rows = std::max<int>(field->lines_shown, 1);
  // The cursor's line within the visible part. With 5 lines shown, window_start 11 and curline 13
  // it is 3; a field 100 pixels deep then puts the box 100 * 3 / 5 + 4 = 64 below the field's top.
  const int row = std::clamp(task->curline - task->window_start + 1, 1, rows);
  t.x = field->mask.x;
  t.y = field->mask.y + field->mask.depth * row / rows + 4;
  return t;
}

// Doesn't wait. The result tells whether the message can be seen, except that an unchanged text
// also gives 1 where no box is possible.
int show_message(std::uint32_t flags, const char* text, int row, int column, const char* text2,
                 const char* text3) {
  if (flags & message::close_box) {
    close_message(current_pws());
    return 0;
  }
  // Listeners get only errors; other messages of a quiet task are dropped.
  if (quiet(flags & message::error ? text : nullptr)) return 0;
  ini_G_alerts();
  PWS* task = current_pws();
  // A text from the caller goes before the field's own help, even with the help flag.
  const bool is_help = flags & message::help && !(text && *text);
  std::string lines = is_help ? help_text() : with_lines(text);
  for (const char* more : {text2, text3})
    if (more && *more) lines += '\n' + with_lines(more);
  // Nothing to say leaves an open box as it is, and tells whether there is one.
  if (lines.empty()) return task->help_popup != nullptr;
  const std::uint32_t hash = text_hash(lines.c_str());
  // The same text again is neither noted nor drawn anew. Without this, each round of a wait would
  // add a line to the log and make the box flicker.
  if (hash == task->alerts_block->standing && (task->help_popup || !can_show())) return 1;
  if (!is_help) note(flags, lines);
  if (can_show() && flags & (message::error | message::important)) ring_bell();
  if (can_show()) open_message(is_help ? help_box(task, lines) : in_box(flags, lines, row, column));
  // An error from a running function counts as unread until function_has_ended, so
  // message_is_unread can keep the box from closing before that.
  if (task->help_popup) task->help_popup->unread = flags & message::error && task->dispatch_busy;
  // Only now, since open_message has just set it to 0 by way of close_message.
  task->alerts_block->standing = hash;
  return can_show();
}

int show_notice(const char* text, int row, int column, int kind) {
  constexpr int shown_for_ms = 1500;
  // Asked without the text: listeners don't hear of notices.
  if (quiet()) return 0;
  const std::string lines = with_lines(text);
  note(0, lines);
  if (!can_show()) return 0;
  PWS* task = current_pws();
  box_text t = in_box(0, lines, row, column);
  t.on_top = kind == notice_kind::above_all;
  open_message(t);
  // Other kinds stand until something closes them; a brief one holds the caller for at most 1500
  // ms and is closed here.
  if (kind != notice_kind::brief) return 1;
  const dc_yield rest(task->dc_lock);
  // Another thread may stop early, as soon as user_goes_on says so; the main thread takes the full
  // time.
  if (on_main_thread())
    delay_ms(shown_for_ms);
  else
    wait_until(
        &task->key_event.signalled, [&] { return user_goes_on(task); }, shown_for_ms);
  close_message(task);
  return 1;
}

// The result is 1 in every case and doesn't tell whether a box was shown. The bell rings even
// without a text.
int show_prompt_message(std::uint32_t flags, int row, int column, const char* text, int prompt, int line) {
  if (quiet(text)) return 1;
  if (can_show()) ring_bell();
  if (!text || !*text) return 1;
  const std::string lines = with_lines(text);
  note(flags, lines);
  if (!can_show()) return 1;
  PWS* const task = current_pws();
  box_text t = in_box(flags | message::error, lines, row, column);
  const prompt_entry* field = task->entry(prompt ? prompt : task->curprompt);
  if (field && t.x < 0) {
    const int lines_shown = std::max<int>(field->lines_shown, 1);
    const int in_sight = (line ? line : task->curline) - std::max<int>(field->top_line, 1) + 1;
    t.aside = false;
    t.x = field->mask.x;
    t.y = field->mask.y + field->mask.depth * std::clamp(in_sight, 1, lines_shown) / lines_shown + 4;
  }
  open_message(t);
  // After open_message, which lowers this flag.
  task->raise(flag::close_box_on_move);
  return 1;
}

void follow_message_link(PWS* task) {
  if (!task->help_popup) return;
  // A copy of the links, because close_message frees the record they are in while `link` is still
  // needed.
  for (const std::vector<popup_link> links = task->help_popup->links; const popup_link& link : links) {
    const int x = task->mousex - link.place.x, y = task->mousey - link.place.y;
    if (x < 0 || x >= link.place.width || y < 0 || y >= link.place.depth) continue;
    const dc_yield rest(task->dc_lock);
    close_message(task);
    return follow_link(link.leads_to);
  }
}

// Questions ------------------------------------------------------------------------------------------------

// A task that shall be quiet asks only what is important, and nothing at all where somebody overhears it:
// nobody sees its screen. Nobody is asked at the very end. Where nobody would answer, the question is told
// like a message: it says why the work doesn't go on.
static bool may_ask(std::uint32_t flags, const char* question) {
  constexpr int at_the_end = 3;
  // show_alert returns 0, so this tells the question as an alert and means "don't ask".
  if (current_pws()->has(flag::no_warnings)) return show_alert(alert::plain, question);
  // The call of quiet also hands the question to the listeners. An important question of a quiet
  // task is still asked, unless this thread overhears.
  if ((overhearing || !(flags & message::important)) && quiet(question)) return false;
  return get_global_record()->shutdown_state != at_the_end;
}

// The first key that means something decides: "xn" is No. If none does, the answer is the one that
// Enter would give, No with caution and Yes otherwise. 'A' is passed over where there is no third
// answer.
static int meaning_of(const std::string& typed, std::uint32_t flags) {
  for (const char key : typed) {
    if (upper_case[key] == 'Y') return 1;
    if (upper_case[key] == 'N' || key == '\x1B') return 0;
    if (upper_case[key] == 'A' && flags & message::third_answer) return 3;
  }
  return flags & message::caution ? 0 : 1;
}

// Compares the question as the caller wrote it, before its line breaks and end are changed, so
// `agreed` must hold exactly that text. A question that isn't there is kept in `declined`.
static bool is_agreed(const std::string& question) {
  if (!overhearing || !quiet()) return false;
  if (std::count(overhearing->agreed.begin(), overhearing->agreed.end(), question)) return true;
  overhearing->declined = question;
  return false;
}

// Gives 1 for Yes, 0 for No or Esc, and 3 for All. Where nobody may be asked, only a listener's
// `agreed` can make it 1.
int ask_yes_no2(std::uint32_t flags, const char* question, int row, int column) {
  if (!may_ask(flags, question)) return is_agreed(question);
  std::string lines = with_lines(question);
  // "Delete it." is shown as "Delete it?".
  if (lines.ends_with('.')) lines.pop_back();
  if (!lines.ends_with('?')) lines += '?';
  // A prepared answer goes before the box, even where one could be shown.
  const bool boxed = !has_answer() && can_show();
  note(flags, lines, boxed ? answer_kind::choice : answer_kind::none);
  if (!boxed) return meaning_of(next_answer(), flags);
  if (flags & (message::error | message::important)) ring_bell();
  std::vector<box_button> buttons{{"Yes", 'Y'}, {"No", 'N'}};
  if (flags & message::third_answer) buttons.push_back({"All", 'A'});
  // Enter proposes the second button, No, where caution is wanted.
  const int key = choose_in_box(current_pws(), in_box(flags, lines, row, column), buttons,
                                flags & message::caution ? 1 : 0);
  return key == 'Y' ? 1 : key == 'A' ? 3 : 0;
}

int ask_yes_no(std::uint32_t flags, const char* question, int row, int column) {
  return ask_yes_no2(flags & ~message::third_answer, question, row, column);
}

char ask_which(const char* question, const std::vector<named_choice>& choices, int row, int column,
               int proposed, std::uint32_t flags) {
  // The listener's choice is returned as it is, without a look at whether `choices` has it.
  if (quiet() && overhearing) return overhearing->choice;
  if (!may_ask(flags, question)) return 0;
  const std::string lines = with_lines(question);
  const bool boxed = !has_answer() && can_show();
  note(flags, lines, boxed ? answer_kind::choice : answer_kind::none);
  std::vector<box_button> buttons;
  for (const named_choice& c : choices) buttons.push_back({c.caption, upper_case[c.key]});
  const auto ask = [&] {
    return choose_in_box(current_pws(), in_box(flags, lines, row, column), buttons, proposed);
  };
  // A box gives one key, a prepared answer perhaps several, of which the first that fits counts.
  // The key is returned as the caller wrote it, whatever its case; Esc fits none and ends in 0.
  for (const char typed : boxed ? std::string(1, static_cast<char>(ask())) : next_answer())
    for (const named_choice& c : choices)
      if (upper_case[typed] == upper_case[c.key]) return c.key;
  return 0;
}

// Questions for a text -------------------------------------------------------------------------------------

namespace {

// The last '~' or row of '*' in a question stands for its answer; others belong to its words.
struct typed_question {
  // "Password ***" becomes the words "Password " and a masked field, since it takes three stars
  // for that; one or two ask for a single letter. Spaces after a '~' give the field's length along
  // with it: '~' and six spaces make room for 7. Without them `room` sets no limit.
  std::string words;
  bool one_letter = false, masked = false;
  std::size_t room = SIZE_MAX;

  explicit typed_question(const std::string& lines) : words(lines) {
    const std::size_t last = lines.find_last_of("~*");
    if (last == std::string::npos) return;
    const bool stars = lines[last] == '*';
    const std::size_t first = stars ? lines.find_last_not_of('*', last) + 1 : last;
    const std::size_t end = std::min(lines.find_first_not_of(' ', last + 1), lines.size());
    masked = last - first >= 2;
    one_letter = stars && !masked;
    if (!stars && end > last + 1) room = end - last;
    words.erase(first, end - first);
  }
};

// What the task's callback puts on the screen for a question goes into the box's own row of buttons: the
// places that it tells know nothing of the box. It serves one question. `proposed` gets the one for Enter.
std::vector<box_button> callers_buttons(PWS* task, int* proposed) {
  std::vector<box_button> buttons;
  if (!task->box_buttons) return buttons;
  // The callback doesn't say which buttons it makes, so they are found by comparing the slots
  // before and after.
  const std::vector<button_entry*> before(std::begin(task->buttons), std::end(task->buttons));
  const flag_scope not_painted(task, flag::question_waits);
  task->box_buttons();
  for (int slot = 0; slot < button_count; ++slot) {
    const button_entry* b = task->buttons[slot];
    if (!b || b == before[slot]) continue;
    if (b->style & button_style::takes_enter) *proposed = static_cast<int>(buttons.size());
    buttons.push_back({as_plain_text(b->captions[0]), b->value < 256 ? upper_case[b->value] : b->value});
    std::erase_if(buttons.back().caption, [](char c) { return c == '[' || c == ']'; });  // around its letter
  }
  // The second call, with box_dismiss set, lets the callback take its buttons away again. Clearing
  // box_buttons afterwards keeps the next question from getting them.
  task->box_dismiss = 1;
  task->box_buttons();
  task->box_dismiss = 0;
  task->box_buttons = nullptr;
  return buttons;
}

// Keys that the field doesn't allow are skipped, and those beyond its length, too. If none is
// left, the proposed text stays. An Esc anywhere makes the result false, whatever else was typed.
bool take_answer_given(box_field& field) {
  const std::string typed = next_answer();
  std::string taken;
  for (const char key : typed)
    if (const char c = as_allowed(field.allowed, key);
        c && taken.size() < (field.one_letter ? 1 : field.longest))
      taken += c;
  if (!taken.empty()) field.text = taken;
  return typed.find('\x1B') == std::string::npos;
}

// Where buttons offer the letters there is no need of a field.
bool take_answer_typed(const box_text& t, box_field& field, int proposed) {
  if (!field.one_letter || field.buttons.empty()) return type_in_box(current_pws(), t, field);
  const int key = choose_in_box(current_pws(), t, field.buttons, proposed, field.allowed);
  // Enter, or a key that isn't allowed, gives no letter. With Enter the proposed text then stands
  // as the answer.
  const char letter = key >= ' ' && key < 256 ? as_allowed(field.allowed, static_cast<char>(key)) : 0;
  if (letter) field.text = letter;
  return letter || key == key::enter;
}
}

// `answer` brings the proposal and takes the result, and is emptied if there is none. A refused or
// forbidden question also sets the Esc event, so the caller's field logic sees it as given up.
int ask_text(std::uint32_t flags, const char* question, int row, int column, char* answer,
             const char* allowed, std::size_t answer_max) {
  PWS* const task = current_pws();
  std::string taken = allowed ? allowed : "";
  // A number field in a box also takes commas, to part thousands. Prepared answers don't get this,
  // as nobody could correct them.
  const bool may_have_comma = taken.find("0123456789.") != std::string::npos && !has_answer() && can_show();
  // Must stay ahead of `field`, which keeps a pointer into this string.
  if (may_have_comma) taken += ',';
  const std::string lines = with_lines(question);
  const typed_question asked(lines);
  box_field field{.text = answer,
                  .allowed = taken.c_str(),
                  .longest = std::min(answer_max, asked.room),
                  .one_letter = asked.one_letter,
                  .masked = asked.masked || (flags & message::masked && !asked.one_letter),
                  .selected = (flags & message::proposal_selected) != 0};
  int proposed = 0;
  if (flags & message::own_buttons) field.buttons = callers_buttons(task, &proposed);
  bool answered = false;
  if (may_ask(flags, question)) {
    const bool boxed = !has_answer() && can_show();
    note(flags, lines,
         !boxed             ? answer_kind::none
         : field.one_letter ? answer_kind::choice
                            : answer_kind::text);
    if (boxed && flags & message::important) ring_bell();
    answered = boxed ? take_answer_typed(in_box(flags, asked.words, row, column), field, proposed)
                     : take_answer_given(field);
  }
  const bool asks_again = answered && may_have_comma && !commas_part_thousands(field.text);
  // The commas go out once they are accepted, so that 1,234 reaches the caller as 1234. Before
  // another round they stay, and the user sees what he typed.
  if (may_have_comma && !asks_again) std::erase(field.text, ',');
  text_copy_max(answer, answered ? field.text.c_str() : "", static_cast<int>(answer_max));
  // The text may be a masked one. Unlike memset, explicit_bzero isn't optimized away just before
  // the string is freed.
  explicit_bzero(field.text.data(), field.text.size());
  if (!answered) task->reqevent = field_event::esc;
  if (!asks_again) return answered;
  show_alert(alert::plain, "Decimals stand behind a point, not behind a comma");
  // The refused text is in `answer` by now and comes back as the selected proposal. The caller's
  // buttons don't come back, as callers_buttons has used them up.
  return ask_text(flags | message::proposal_selected, question, row, column, answer, allowed, answer_max);
}

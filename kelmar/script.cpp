/*
 * Plays a script against the running station, as a user at the keyboard would. start_script reads
 * the file into `steps` and starts a thread; there play gives one line after the other to
 * play_step, which finds its word in `known` and runs the function beside it. These send keys and
 * mouse events to the window in front, or look until `patience` is over for what should have come.
 * A step that goes wrong throws a failure, which play catches and tells. Messages pass through
 * `shown`, `awaited` and `passed`, which the steps share.
 */
#include "script.h"
#include <cctype>
#include <fstream>
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "kelmar/fumbling.h"
#include "platform/code_page.h"
#include "platform/main_thread.h"
#include "platform/process_end.h"
#include "prompt_entry.h"
#include "record/kept_files.h"
#include "record/threads_at_work.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "slotio/items.h"
#include "station/start.h"
#include "station/station.h"
#include "tables/screen.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

namespace {

constexpr std::uint32_t patience = 60'000;  // also on a machine that does much else

std::string script_name;
std::vector<std::string> steps;

// Texts of the script are UTF-8, those of the system Windows-1252.
struct failure {
  std::string why;
};
[[noreturn]] void fail(const std::string& why) { throw failure{why}; }

// Gives the parts trimmed, empty ones too: "BAKER | | 5" has three, and an empty text has one. The
// loop runs to text.size() itself, so a separator at the end still gives a last, empty part.
std::vector<std::string> parted(const std::string& text, const std::string& by) {
  std::vector<std::string> parts;
  for (std::size_t at = 0; at <= text.size();) {
    const std::size_t end = std::min(text.find(by, at), text.size());
    parts.push_back(trimmed(text.substr(at, end - at)));
    at = end + by.size();
  }
  return parts;
}

bool same(const std::string& a, const std::string& b) { return !text_compare_nocase(a.c_str(), b.c_str()); }

// Where the user is ----------------------------------------------------------------------------------------

// Works for the task in front while it waits for keys; nothing of it changes meanwhile.
struct front {
  PWS* task = front_task();
  window* shown = task ? task->task_window.load() : global.main_window;
  bool ready() const {
    const lock_scope stays(global.use_count_lock);
    if (task) return waits_for_keys(typed_into(task));
    // Without a task it is the main window that takes keys, for its menu or for a message of its
    // own.
    return global.global_flags & state_bit::menu_running || global.message_pws;
  }
};

front wait_for_front() {
  const std::uint32_t start = clock_ms();
  for (;;) {
    // Taken anew each round, since another task may have come to the front.
    const front f;
    if (f.ready()) return f;
    if (clock_ms() - start > patience)
      fail(f.task ? std::string("the screen ") + f.task->screen_name + " doesn't wait for keys"
                  : "there is no window");
    thread_sleep(2);
  }
}

// Declared up here because wait_until_seen calls it, while it needs the messages that are kept
// further down.
void close_passed_messages();

// What is looked at may need its time, and messages may come meanwhile. `look` gives "" when all is well,
// else what was there instead.
void wait_until_seen(const std::function<std::string(const front&)>& look) {
  // `look` may run many times, so it must change nothing. Its last answer is the reason given when
  // patience is over; a failure that it throws itself ends the waiting at once.
  const std::uint32_t start = clock_ms();
  for (;;) {
    const std::string instead = look(wait_for_front());
    if (instead.empty()) return;
    if (clock_ms() - start > patience) fail(instead);
    close_passed_messages();
    thread_sleep(5);
  }
}

// Messages -------------------------------------------------------------------------------------------------

std::vector<shown_text> shown;  // and not yet mentioned

// Also called for its effect alone: what take_shown hands over is moved to `shown`, behind what
// was there.
const std::vector<shown_text>& messages() {
  for (shown_text& s : take_shown()) shown.push_back(std::move(s));
  return shown;
}

answer_kind awaited = answer_kind::none;  // by the message that was mentioned last

void expect_message(const std::string& text) {
  const std::string wanted = from_utf8(text);
  const std::uint32_t start = clock_ms();
  for (;;) {
    const auto& all = messages();
    for (std::size_t n = 0; n < all.size(); ++n) {
      if (!text_find_nocase(all[n].text.c_str(), wanted.c_str())) continue;
      awaited = all[n].awaits;
      // Those before it go as well, so messages have to be mentioned in the order they came: after
      // B of A, B, C only C is left.
      shown.erase(shown.begin(), shown.begin() + static_cast<long>(n) + 1);
      return;
    }
    if (clock_ms() - start > patience)
      fail(all.empty() ? "there was no message" : "the message was: " + to_utf8(all.back().text));
    thread_sleep(5);
  }
}

// The main window takes keys at any time: its menu must get none that is meant for a box over it.
void answer(const std::string& text) {
  wait_until_seen([](const front& f) {
    return f.task || global.message_pws || awaited == answer_kind::none ? ""
                                                                        : "no message waits for an answer";
  });
  const front f = wait_for_front();
  // Set only when no task is in front: the message is then the main window's, and the next key
  // could reach its menu.
  const PWS* const asker = f.task ? nullptr : global.message_pws.load();
  if (!text.empty()) send_text(f.shown, text.c_str());
  // A question that wants a letter takes it without Enter; one that wants a text needs it, and so
  // does an empty answer.
  if (text.empty() || awaited == answer_kind::text) send_key(f.shown, "Return");
  awaited = answer_kind::none;
  if (asker)
    wait_until_seen([&](const front&) {
      // A further message is enough as well, even if the same task shows it.
      return global.message_pws != asker || !messages().empty() ? "" : "the message stays";
    });
}

// What comes or not, as other stations work: "TEXT", or "QUESTION | LETTER".
std::vector<std::vector<std::string>> passed;
// Counts what close_passed_messages has closed; lost_to_message compares it before and after.
int passed_by = 0;
void pass(const std::string& text) { passed.push_back(parted(text, "|")); }

// Of a person who types without a look at the screen: so many ms from key to key. Negative: the screen is
// waited for before each.
int pace = -1;

// Enter belongs to the text that the message has got just before, and to who typed that without a look.
// `told`: as many messages as there were others.
void close_for_certain(const front& f, std::size_t told) {
  constexpr std::uint32_t looks_up_after = 1000;
  // The question still stands while the same task is in front with it and nothing new was shown.
  // After a new message, Enter would answer that one instead.
  const auto stands = [&] {
    return f.task && wait_for_front().task == f.task && f.task->has(flag::question_waits) &&
           messages().size() == told;
  };
  for (int tries = 3; tries && stands(); --tries) {
    thread_sleep(looks_up_after);
    send_key(f.shown, "Return");
  }
}

void close_passed_messages() {
  // One closed message may make room for the next, so the search starts over until none fits.
  while (!passed.empty()) {
    const front f = wait_for_front();
    messages();
    auto awaits = answer_kind::none;
    // erase_if gives how many it erased, so the first of `passed` that fits a waiting message ends
    // the search, and that message is already out of `shown`.
    const auto come = std::ranges::find_if(passed, [&](const std::vector<std::string>& p) {
      const std::string text = from_utf8(p[0]);
      return std::erase_if(shown, [&](auto& s) {  // notes go by themselves
        const bool fits = s.awaits != answer_kind::none && text_find_nocase(s.text.c_str(), text.c_str());
        if (fits) awaits = s.awaits;
        return fits;
      });
    });
    if (come == passed.end()) return;
    // Counted without what was just taken out, so that close_for_certain can see whether another
    // has come.
    const std::size_t others = shown.size();
    const bool answers = come->size() > 1 && awaits != answer_kind::any_key;  // which a letter doesn't close
    if (answers) send_text(f.shown, come->back().c_str());
    if (!answers || awaits == answer_kind::text) send_key(f.shown, "Return");
    if (awaits == answer_kind::any_key) close_for_certain(f, others);
    ++passed_by;
  }
}

// What is filed in the background may tell something in the midst of a step: that message takes what was
// meant for the screen. Gives how many keys and clicks of the mouse those were, once it is closed.
int lost_to_message(const std::function<void(window*)>& send) {
  const front f = wait_for_front();
  const std::uint16_t before = f.task ? f.task->questions_asked.load() : 0;
  send(f.shown);
  // Nothing is looked for when typing without a look, or while a mentioned message awaits its
  // answer: the keys were meant for that.
  if (!f.task || pace >= 0 || passed.empty() || awaited != answer_kind::none) return 0;
  if (wait_for_front().task != f.task) return 0;
  // The cast keeps the difference right when the counter wraps: from 65535 to 2 makes 3.
  const auto taken = static_cast<std::uint16_t>(f.task->questions_asked - before);
  const int closed = passed_by;
  if (taken) close_passed_messages();
  // If no message was closed, the questions came from the step itself, and nothing is to be sent
  // again.
  return passed_by == closed ? 0 : taken;
}

// One that comes after this look is the next step's.
void no_message_waits() {
  messages();
  close_passed_messages();
  // Mere notes may stay; a later step can still mention them.
  for (const shown_text& s : shown)
    if (s.awaits != answer_kind::none) fail("a message is there: " + to_utf8(s.text));
}

// Places ---------------------------------------------------------------------------------------------------

struct field_place {
  int prompt, line;
};

// "QO:2". For the calling task, which is bound to the front one.
field_place find_field(const std::string& name) {
  const std::size_t colon = name.find(':');
  const int prompt = find_label(name.substr(0, colon).c_str());
  if (!prompt) fail("the screen has no field " + name);
  return {prompt, colon == std::string::npos ? 1 : std::max(std::atoi(name.c_str() + colon + 1), 1)};
}

int find_caption(const std::string& caption) {
  const record_buffer* definition = current_pws()->screen_record;
  const int count = occ_count(definition, screen::text::patch_text);
  for (int n = 1; n <= count; ++n) {
    const std::string shown = text_in(definition, screen::text::patch_text, n);
    // "Save {F10}" is found as "Save" too. Where there is no " {", rfind gives npos and both texts
    // are the same.
    for (const std::string& text : {shown, shown.substr(0, shown.rfind(" {"))})  // a button without its key
      if (current_pws()->entry(n)->hidden != 1 &&
          same(as_plain_text(text.c_str()).substr(0, 100), from_utf8(caption)))
        return n;
  }
  return 0;
}

struct point {
  int x, y;
};

point middle(const prompt_descriptor& d) { return {d.x + d.width / 2, d.y + d.depth / 2}; }

// What stands on another page can't be clicked. That page may be on its way.
void wait_until_shown(const std::string& field) {
  wait_until_seen([&](const front& f) -> std::string {
    if (!f.task) return "no screen is open";
    const pws_scope as(f.task);
    // find_field throws for a name that the screen doesn't have, so a wrong name fails at once and
    // isn't waited for.
    const bool hidden = as.task->entry(find_field(field).prompt)->hidden == 1;
    return hidden ? field + " isn't shown: its page must be turned to first" : "";
  });
}

point place_named(const std::string& name) {
  // "120,45" is taken as a point of the window. Otherwise a name without small letters that is a
  // label means the field, and any other is looked for among the captions first.
  if (int x, y; std::sscanf(name.c_str(), "%d,%d", &x, &y) == 2) return {x, y};
  const front f = wait_for_front();
  if (!f.task) fail("no screen is open");
  {
    const pws_scope as(f.task);
    const bool label =
        name.find_first_of("abcdefghijklmnopqrstuvwxyz") == name.npos && find_label(name.c_str());
    if (const int button = label ? 0 : find_caption(name)) return middle(as.task->entry(button)->patch);
  }
  wait_until_shown(name);
  // Bound anew, as another task may be in front after the wait.
  const pws_scope as(wait_for_front().task);
  const field_place field = find_field(name);
  const prompt_entry& p = *as.task->entry(field.prompt);
  if (!p.mask.width) return middle(p.patch);
  const int lines = std::max<int>(p.lines_shown, 1), row = field.line - get_topline(field.prompt);
  if (row < 0 || row >= lines)
    fail("line " + std::to_string(field.line) + " of " + name + " isn't on the screen");
  const int inner = p.mask.depth - p.mask.frame_top - p.mask.frame_bottom;
  return {p.mask.x + p.mask.width / 2, p.mask.y + p.mask.frame_top + inner * (2 * row + 1) / (2 * lines)};
}

void click(const std::string& place) {
  const point at = place_named(place);
  const auto send = [&](window* w) {
    rest_mouse();
    for (const std::uint16_t code : {key::mouse_move, key::mouse_down, key::mouse_up})
      send_mouse(w, code, at.x, at.y);
  };
  while (lost_to_message(send) > 1) continue;  // one alone: what the mouse went down on has asked
}

void drag(const std::string& places) {
  const auto ends = parted(places, " to ");
  if (ends.size() != 2) fail("drag PLACE to PLACE");
  const point from = place_named(ends[0]), to = place_named(ends[1]);
  window* w = wait_for_front().shown;
  send_mouse(w, key::mouse_down, from.x, from.y);
  // From 100 to 200 it goes over 120, 140, 160 and 180. Multiplying before dividing makes the last
  // step end exactly on `to`.
  for (int step = 1; step <= 5; ++step)
    send_mouse(w, key::mouse_move, from.x + (to.x - from.x) * step / 5, from.y + (to.y - from.y) * step / 5);
  send_mouse(w, key::mouse_up, to.x, to.y);
}

void double_click(const std::string& place) {
  const point at = place_named(place);
  window* w = wait_for_front().shown;
  rest_mouse();
  for (int n = 0; n < 2; ++n)
    for (const std::uint16_t code : {key::mouse_down, key::mouse_up}) send_mouse(w, code, at.x, at.y);
}

void right_click(const std::string& place) {
  const point at = place_named(place);
  send_mouse(wait_for_front().shown, key::mouse_right, at.x, at.y);
}

void turn_wheel(const std::string& how) {
  const bool up = how.starts_with("up ");
  if (!up && !how.starts_with("down ")) fail("wheel up PLACE, or wheel down PLACE");
  const point at = place_named(how.substr(up ? 3 : 5));
  send_mouse(wait_for_front().shown, up ? key::wheel_up : key::wheel_down, at.x, at.y);
}

// Keys. No more than the queue of a task takes -------------------------------------------------------------

window* next_to_be_typed_in() {
  if (pace < 0) return wait_for_front().shown;
  // With a pace it takes whatever window is in front after the pause, ready or not.
  thread_sleep(static_cast<std::uint32_t>(pace));
  return front().shown;
}

void set_pace(const std::string& ms) {
  pace = ms.empty() ? -1 : std::atoi(ms.c_str());
  if (pace >= 0) return;
  const PWS* const asks = wait_for_front().task;
  messages();
  // What came during the blind typing needn't be mentioned, unless a question still waits.
  if (!asks || !asks->has(flag::question_waits)) shown.clear();
}

void type_blind(const std::string& text) {
  for (const char c : text) {
    // "Ab c" becomes Shift+A, b, Space, c, each with its own pause.
    const bool capital = std::isupper(static_cast<unsigned char>(c));
    const std::string key = c == ' ' ? "Space" : std::string(capital ? "Shift+" : "") + c;
    send_key(next_to_be_typed_in(), key.c_str(), true);
  }
}

void type(const std::string& text) {
  if (pace >= 0) return type_blind(text);
  // In bytes, not letters. A part may get longer than this, so that it doesn't end within a UTF-8
  // letter.
  constexpr std::size_t at_once = 8;
  for (std::size_t at = 0; at < text.size();) {
    std::size_t end = std::min(at + at_once, text.size());
    while (end < text.size() && (text[end] & 0xC0) == 0x80) ++end;  // a letter stays whole
    const std::size_t start = at;
    const std::string part = text.substr(start, end - start);
    int lost = lost_to_message([&](window* w) { send_text(w, part.c_str()); });
    // Goes back one letter for each that was lost, over the following bytes of UTF-8 too: with 3
    // of the first 8 lost, the next part begins at 5.
    for (at = end; lost > 0 && at > start; --lost)
      while ((text[--at] & 0xC0) == 0x80) continue;
  }
}

void press_one(const std::string& name) {
  send_key(next_to_be_typed_in(), name == "Enter" ? "Return" : name.c_str(), pace >= 0);
}

// Enter and Esc close a message, and are typed once more with the next step.
void press_first(const std::string& name) {
  if (pace >= 0 || name == "Enter" || name == "Esc") return press_one(name);
  while (lost_to_message([&](window* w) { send_key(w, name.c_str()); })) continue;
}

void press(const std::string& keys) {
  std::string last;
  for (const std::string& name : parted(keys, " ")) {
    if (name.empty()) continue;
    if (name[0] == 'x' && name.size() > 1 && std::isdigit(name[1])) {
      // The key was pressed once already: "Down x3" presses it twice more.
      for (int n = std::atoi(name.c_str() + 1); n > 1; --n) press_one(last);
    } else {
      (last.empty() ? press_first : press_one)(name);
      last = name;
    }
  }
}

void enter(const std::string& texts) {
  // An empty part types nothing and only presses Enter: "BAKER | | 5" is BAKER, Enter, Enter, 5,
  // Enter.
  for (const std::string& text : parted(texts, "|")) {
    if (pace < 0) close_passed_messages();  // one that came with the text before would swallow this one
    type(text);
    press_one("Enter");
  }
}

// Looks ----------------------------------------------------------------------------------------------------

std::string text_of(PWS* task, const field_place& f) {
  // The line being edited is read from edit_text, as typed so far; others are read up to the 0xFF
  // that ends them.
  if (task->curprompt == f.prompt && std::max<int>(task->curline, 1) == f.line) return task->edit_text;
  const char* text = occ_text(0, f.prompt, f.line);
  return std::string(text, std::strcspn(text, "\xFF"));
}

// "1,250.00" is the same as 125000: amounts and dates are kept without their signs.
std::string digits_of(const std::string& text) {
  std::string digits;
  for (const char c : text) {
    // Zeros before the first other digit are dropped: "-05" gives "-5", "0.50" gives "50", and
    // "0.00" gives the same empty text as "0".
    const bool leading_zero = c == '0' && digits.find_first_not_of('-') == std::string::npos;
    if ((std::isdigit(c) && !leading_zero) || c == '-')
      digits += c;
    else if (!leading_zero && !std::strchr(",./ ", c))
      return text;
  }
  return digits;
}

void expect_text(const std::string& name, const std::string& wanted) {
  wait_until_seen([&](const front& f) -> std::string {
    if (!f.task) return "no screen is open";
    const pws_scope as(f.task);
    const std::string there = trimmed(text_of(as.task, find_field(name))), text = from_utf8(wanted);
    // Empty texts must match exactly: the digits of "0" are empty too, and it would pass for an
    // empty field.
    if (there == text || (!text.empty() && !there.empty() && digits_of(there) == digits_of(text))) return "";
    // What is hidden on the screen isn't printed either.
    if (as.task->entry(find_field(name).prompt)->flags & field_flag::hidden_text)
      return name + " holds something else";
    return name + (there.empty() ? " is empty" : " is " + to_utf8(there));
  });
}

void expect(const std::string& what) {
  // The sign is looked for first, so a wanted text may itself end in " empty".
  if (const std::size_t sign = what.find('='); sign != std::string::npos)
    return expect_text(trimmed(what.substr(0, sign)), trimmed(what.substr(sign + 1)));
  if (what.ends_with(" empty")) return expect_text(trimmed(what.substr(0, what.size() - 6)), "");
  if (what == "menu")
    return wait_until_seen([](const front& f) -> std::string {
      return f.task ? std::string("the screen is ") + f.task->screen_name : "";
    });
  if (what.starts_with("screen "))
    return wait_until_seen([&](const front& f) -> std::string {
      if (!f.task) return "no screen is open";
      return same(f.task->screen_name, trimmed(what.substr(7)))
                 ? ""
                 : std::string("the screen is ") + f.task->screen_name;
    });
  if (what.starts_with("at "))
    return wait_until_seen([&](const front& f) -> std::string {
      if (!f.task) return "no screen is open";
      const pws_scope as(f.task);
      const field_place place = find_field(trimmed(what.substr(3)));
      if (as.task->curprompt == place.prompt && std::max<int>(as.task->curline, 1) == place.line) return "";
      const std::string label = occ_text(as.task->screen_record, screen::text::label, as.task->curprompt);
      return "the cursor is at " + label.substr(0, label.find('\xFF')) + ":" +
             std::to_string(as.task->curline);
    });
  fail("expect FIELD = TEXT, FIELD empty, at FIELD, screen NAME, or menu");
}

// The rest -------------------------------------------------------------------------------------------------

void sign_on_as(const std::string& words) {
  const auto parts = parted(words, " ");
  if (parts.size() != 2) fail("sign on NAME PASSWORD");
  expect("screen LOGIN");
  // Asked before anything is typed. While there are no users, the password is entered twice.
  const bool first = !has_users();
  enter(parts[0] + " | " + parts[1] + (first ? " | " + parts[1] : ""));
  expect("menu");
}

void open(const std::string& name) {
  const PWS* const before = wait_for_front().task;  // what the last key began is done first
  post_to_main([name = from_utf8(name)] { call_export("screen", "launch", name.c_str()); });
  wait_until_seen([&](const front& f) -> std::string {
    // A message over the menu ends the waiting too, and a later step can mention it. Otherwise
    // only a task other than `before` counts, as that one may have the same screen open.
    const bool refused = !f.task && global.message_pws;
    if (refused || (f.task && f.task != before && same(f.task->screen_name, name))) return "";
    return f.task ? std::string("the screen is ") + f.task->screen_name : "no screen is open";
  });
}

void set_today(const std::string& date) {
  const std::uint16_t day = date_keyword_to_day(date.c_str());
  if (!day) fail("today MMDDYYYY, or from the present day: TODAY+14, BNM");
  call_on_main([=] { set_station_day(day); });
}

void set_station(const std::string& code) {
  // The final zero needs one place of the buffer.
  if (code.size() >= sizeof global.station_code) fail("station CODE");
  call_on_main(
      [=] { text_copy_max(global.station_code, from_utf8(code).c_str(), sizeof global.station_code - 1); });
}

void resize(const std::string& size) {
  int width = 0, depth = 0;
  if (std::sscanf(size.c_str(), "%dx%d", &width, &depth) != 2) fail("size WIDTHxDEPTH");
  window* w = wait_for_front().shown;
  resize_window(w, width, depth);
  wait_until_seen([&](const front&) -> std::string {
    const box place = place_of(w);
    return place.width == width && place.depth == depth ? "" : "the window keeps its size";
  });
  call_on_main([] {});  // by then the screen knows: the next step finds its fields in their new places
}

// Where files could be written he only wants out.
void fumble(const std::string& words) {
  // "ORDER ENTRY 200 7" is 200 rounds with seed 7 on the screen ORDER ENTRY. With fewer than two
  // blanks `times` is npos.
  const std::size_t seed = words.rfind(' '), times = words.rfind(' ', seed - 1);
  if (times == std::string::npos) fail("fumble SCREEN TIMES SEED");
  const std::string screen = words.substr(0, times);  // its name may have blanks
  std::mt19937 chance(std::atoi(words.c_str() + seed));
  for (int left = std::atoi(words.c_str() + times); left-- > 0;) {
    const front f = wait_for_front();
    // Messages are thrown away, except that one in which the program reports a fault in itself
    // ends the script.
    for (const shown_text& shown : take_shown())
      if (shown.text.find("fault in itself") != std::string::npos) fail(shown.text);
    // Back at the menu, this round goes to opening the screen again.
    if (!f.task && !global.message_pws)
      open(screen);
    else if (!f.task || same(f.task->screen_name, "CHOOSEFILE") ||
             !text_compare_n(f.task->screen_name, "PRINTTO", 7))
      send_key(f.shown, "Esc");
    else
      fumble_in(f.shown, chance);
  }
  wait_for_front();
  // Else what the last round brought up would be taken for a message of the next step.
  take_shown();
}

void screenshot(const std::string& file) {
  if (is_kept_file(file.c_str())) fail(file + " holds data of the company");
  const front f = wait_for_front();
  picture* taken = nullptr;
  // This waits for the main thread, as `taken` is read right after.
  call_on_main([&] { taken = take_window_picture(f.shown); });
  if (!taken) fail("there's no window to be seen");
  const std::string bytes = png_of(taken);
  destroy_picture(taken);
  std::ofstream out(file, std::ios::binary);
  if (!out.write(bytes.data(), static_cast<std::streamsize>(bytes.size()))) fail(file + " can't be written");
}

void wait(const std::string& ms) { thread_sleep(static_cast<std::uint32_t>(std::atoi(ms.c_str()))); }
void close(const std::string& which) {
  const front f = wait_for_front();
  send_close(which == "all" ? global.main_window : f.shown);
}

void point_at(const std::string& place) {
  const point at = place_named(place);
  send_mouse(wait_for_front().shown, key::mouse_move, at.x, at.y);
}

constexpr struct {
  const char* word;
  void (*run)(const std::string& rest);
  bool by_message = false;  // allowed while a message waits
} known[] = {{"sign on", sign_on_as},
             {"open", open},
             {"today", set_today},
             {"station", set_station},
             {"type", type},
             {"enter", enter},
             {"press", press},
             {"go", click},
             {"click", click},
             {"double-click", double_click},
             {"right-click", right_click},
             {"drag", drag},
             {"point", point_at},
             {"wheel", turn_wheel},
             {"pace", set_pace, true},
             {"expect", expect},
             {"message", expect_message, true},
             {"answer", answer, true},
             {"pass", pass},
             {"size", resize},
             {"fumble", fumble},
             {"close", close},
             {"wait", wait, true},
             {"screenshot", screenshot, true}};

void play_step(const std::string& step) {
  for (const auto& k : known) {
    const std::size_t length = std::strlen(k.word);
    // The word must end there: "typed" isn't `type`.
    if (step.compare(0, length, k.word) || (step.size() > length && step[length] != ' ')) continue;
    // A step without by_message fails here when a message waits that no step has mentioned. With a
    // pace there is no look at all.
    if (pace < 0) k.by_message ? close_passed_messages() : no_message_waits();
    return k.run(trimmed(step.substr(length)));
  }
  fail("there's no such step");
}

// A comment begins with a '#' at the start of the line or between blanks.
std::string without_comment(const std::string& line) {
  if (line.starts_with('#')) return "";
  // The added blank lets a lone '#' at the end count as a comment as well, while "F#1" stays
  // whole.
  return trimmed(line.substr(0, (line + ' ').find(" # ")));
}

// What a step types may be a password, and so may anything behind a word that is no step.
std::string without_typed_text(const std::string& step) {
  for (const auto& k : known)
    if (step.starts_with(k.word))
      return k.run == sign_on_as || k.run == type || k.run == enter || k.run == answer ? k.word : step;
  return step.substr(0, step.find(' '));
}

// A filing for instance, which would break off with the station.
void finish_last_step() {
  const std::uint32_t start = clock_ms();
  // Both waits share one patience. When it is over, the script goes on to its end without a
  // failure from here.
  wait_until(
      &threads_at_work, [] { return threads_at_work == 0; }, patience);
  for (front f; f.task && !f.ready() && clock_ms() - start < patience; f = front()) thread_sleep(2);
}

// Written by the thread of the script and read by script_result too, hence atomic. When a step
// fails, it stays at that step.
std::atomic<std::size_t> played = 0;  // steps
std::atomic<bool> has_failed = false;

void tell_failure(const std::string& why) {
  // Only the first failure is told, whichever caller has it.
  if (has_failed.exchange(true)) return;
  const std::size_t n = played;
  // After the last step there is no text of a step to show, only the reason.
  const std::string line = n < steps.size() ? ": " + without_typed_text(trimmed(steps[n])) : "";
  std::printf("%s:%zu%s\n  %s\n", script_name.c_str(), n + 1, line.c_str(), why.c_str());
  std::fflush(stdout);
}

void play(void*) {
  stay_to_the_end();
  try {
    for (; played < steps.size(); ++played)
      if (const std::string step = without_comment(steps[played]); !step.empty()) play_step(step);
    finish_last_step();
    // A message that no step has mentioned fails the script even after its last step.
    no_message_waits();
  } catch (const failure& f) {
    tell_failure(f.why);
  }
  // Also done after a failure, or the station would go on without its script.
  leave_station(true);
}

}

bool start_script(const char* file) {
  std::ifstream in(file);
  if (!in) {
    std::printf("%s can't be read.\n", file);
    return false;
  }
  script_name = file;
  for (std::string line; std::getline(in, line);) {
    // Steps are parted and compared by blanks alone.
    std::replace(line.begin(), line.end(), '\t', ' ');
    if (line.ends_with('\r')) line.pop_back();
    // Empty lines and comments are kept, so that n + 1 in tell_failure is the number of the line
    // in the file.
    steps.push_back(line);
  }
  return start_thread("script", play, nullptr);
}

// A step may have closed the main window, or the sign-on.
int script_result() {
  // After a failed step `played` is short of the end too, but tell_failure tells no second
  // failure.
  if (played < steps.size()) tell_failure("the program has ended");
  return has_failed;
}

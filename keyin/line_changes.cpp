// A paste or a deletion that goes over several lines.
//
// No cell of a list changes behind the back of its functions: a quantity that is pasted gets its amount, an
// item code its item, and what would be refused when typed is refused. So the cursor visits each line, puts
// the new text there and leaves it as by Enter; at last it comes back. As long as it stays there, Ctrl+Z
// gives all of them what they held before. Lines that a paste has begun go again, with all that has come
// there, as the parts of a kit.
#include "field.h"
#include "platform/windows.h"
#include "prompt_entry.h"
#include "screen/interpreter.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

// Of the task whose keyin_block says `walking`.
static thread_local struct {
  std::map<int, std::string> lines, before;  // still to be visited; what they held at the start
  int prompt, home_line, home_caret;
  int left_line;  // where the cursor was sent away from; 0: from another prompt
  int tries;      // to reach the next one
  int first_begun, last_begun = 0;        // lines that held nothing at the start; the last one still to go
  bool takes_back = false;                // what another walk has done
  const keyin_block* ended_in = nullptr;  // whose cursor is still where it has ended
  std::string column;                     // as it was then
} walk;

static std::string column_of(const editing& e) {
  std::string column;
  for (int line = 1, last = occ_count(0, e.task->curprompt); line <= last; ++line)
    column += text_of_line(e, line) + '\n';
  return column;
}

bool line_draft::change(int line, const std::function<bool(editing&)>& how) {
  const bool current = line == line_of(e.task, e.in);
  const auto drafted = lines.find(line);
  char text[longest_text + 2];
  text_copy_max(text, (drafted != lines.end() ? drafted->second : text_of_line(e, line)).c_str(),
                longest_text);
  inp_vals in = e.in;
  in.text = text;
  const bool first_key = e.first_key && drafted == lines.end();
  editing other{e.task, in, e.block, e.picture, first_key, current && behind_point, current && typed_point};
  other.put_caret(current ? caret : 0);
  const bool done = how(other);
  lines[line] = text;
  if (current) {
    caret = other.caret();
    behind_point = other.behind_point;
    typed_point = other.typed_point;
  }
  return done;
}

void line_draft::make() {
  PWS* const task = e.task;
  const int current = line_of(task, e.in);
  const std::string text_here = e.in.text;
  if (const auto own = lines.extract(current)) std::strcpy(e.in.text, own.mapped().c_str());
  e.put_caret(caret);
  e.behind_point = behind_point;
  e.typed_point = typed_point;
  drop_selection(task);
  std::erase_if(lines, [&](const auto& line) { return line.second == text_of_line(e, line.first); });
  if (lines.empty()) return;

  const prompt_entry* entry = task->entry(task->curprompt);
  if (entry && entry->group_head && &e.in == &task->input) {
    std::map<int, std::string> before{{current, text_here}};
    for (const auto& line : lines) before[line.first] = text_of_line(e, line.first);
    const int first_begun = filled_lines(task, task->curprompt) + 1;
    walk = {std::move(lines), std::move(before), task->curprompt, current, caret, 0, 0, first_begun};
    e.block.walking = true;
    return;
  }
  occ_put_text2(0, task->curprompt, current, e.in.text);
  for (const auto& [line, text] : lines) occ_put_text2(0, task->curprompt, line, text.c_str());
  did_it_change();
}

// Not when a line was put in or taken out since, or when another document stands there.
bool knows_former_lines(const editing& e) { return walk.ended_in == &e.block && walk.column == column_of(e); }

int take_lines_back(editing& e) {
  if (walk.takes_back) return outcome::refused;
  const int first_begun = walk.first_begun;
  const bool has_begun_lines = walk.before.rbegin()->first >= first_begun;
  line_draft former(e);
  former.lines = {walk.before.begin(), walk.before.lower_bound(first_begun)};
  former.make();
  walk.takes_back = e.block.walking = true;
  walk.first_begun = first_begun;
  walk.last_begun = has_begun_lines ? filled_lines(e.task, e.task->curprompt) : 0;
  walk.home_line = std::min(walk.home_line, first_begun);
  return line_of(e.task, e.in) < first_begun ? +field_event::changed : +outcome::done;
}

void forget_former_lines(const editing& e) {
  if (walk.ended_in == &e.block) walk.ended_in = nullptr;
}

static bool stands_in(const PWS* task, int line) {
  return task->curprompt == walk.prompt && task->curline == line;
}

static bool deletes_lines() { return walk.lines.empty() && walk.last_begun >= walk.first_begun; }

static int next_stop() {
  if (!walk.lines.empty()) return walk.lines.begin()->first;
  return deletes_lines() ? walk.last_begun : walk.home_line;
}

// A function that keeps the cursor has refused the text. One that has filled the next line, as with the parts
// of a kit, would lose it. One that sends the cursor to another field only costs a second try.
static bool is_stopped(const editing& e, bool arrived) {
  if (!arrived) return stands_in(e.task, walk.left_line) || walk.tries == 2;
  return !walk.lines.empty() && walk.before[next_stop()] != e.in.text;
}

static void end_walk(const editing& e) {
  e.block.walking = false;
  for (const auto& [line, text] : walk.lines) walk.before.erase(line);  // it hasn't come there
  walk.lines.clear();
  walk.tries = walk.left_line = 0;
  walk.ended_in = &e.block;
  walk.column = column_of(e);
}

int walk_on(editing& e) {
  PWS* const task = e.task;
  if (!e.block.walking || &e.in != &task->input || task->has(flag::one_prompt)) return 0;
  walk.last_begun = std::min(walk.last_begun, filled_lines(task, walk.prompt));  // parts go with their kit
  const bool arrived = stands_in(task, next_stop());
  if (is_stopped(e, arrived)) {
    end_walk(e);
    ring_bell();
    if (arrived) tell(task, "?From here on nothing was pasted: this line has been filled meanwhile");
    return 0;
  }
  if (arrived && deletes_lines()) {
    --walk.last_begun;
    walk.tries = walk.left_line = 0;
    task->raise(flag::changed);
    return field_event::delete_line;
  }
  if (arrived && walk.lines.empty()) {
    end_walk(e);
    drop_selection(task);
    e.put_caret(std::min(walk.home_caret, e.length()));
    show_edited(e);
    return 0;
  }
  if (arrived) {
    std::strcpy(e.in.text, walk.lines.extract(walk.lines.begin()).mapped().c_str());
    e.put_caret(0);
    drop_selection(task);
    show_edited(e);  // a function may have a question about it
    task->raise(flag::changed);
    walk.tries = 0;
  }
  ++walk.tries;
  walk.left_line = task->curprompt == walk.prompt ? task->curline : 0;
  task->last_key_shift = 0;
  task->goto_prompt = static_cast<std::uint16_t>(walk.prompt);
  task->goto_line = static_cast<std::uint16_t>(next_stop());
  return field_event::enter;
}

#include "closing.h"
#include <utility>
#include "station.h"
#include "task_windows.h"

// A screen that works is given a moment before the next one is asked, and longer before it's given up.
constexpr std::uint32_t passed_over_ms = 1000, stuck_ms = 5000;
// F9 may first close a list or a mode. A screen that doesn't care for it has nothing to ask: it's closed.
constexpr int most_tries = 3;

static bool waits_for_other_screen(const PWS* task) {
  const PWS* child = task->child_pws;
  return task->waiting_for_child && child && child->task_window;
}

void closing_screens::ask(PWS* task, request& r) {
  if (++r.tries > most_tries) task->raise(flag::closed);
  r.questions = task->questions_asked;
  task->quit_requested = true;
  signal_event(task->key_event);
}

closing_screens::state closing_screens::go_on() {
  const std::vector<PWS*> tasks = tasks_with_windows();
  std::erase_if(requests, [&](auto& r) { return !std::count(tasks.begin(), tasks.end(), r.first); });
  const std::uint32_t now = clock_ms();
  bool all_stuck = true;
  for (auto next = tasks.rbegin(); next != tasks.rend(); ++next) {
    PWS* const task = *next;
    if (waits_for_other_screen(task)) continue;
    request& r = requests.try_emplace(task, request{.since = now}).first->second;
    if (!waits_for_keys(task)) {
      if (now - r.since < passed_over_ms) return state::asking;
      all_stuck = all_stuck && now - r.since >= stuck_ms;
      continue;
    }
    r.since = now;
    if (!std::exchange(r.shown, true)) post_window_command(task, window_command::activate);
    // The user has all the time that he needs for an answer.
    if (task->has(flag::question_waits)) return state::asking;
    const bool untaken = task->quit_requested;
    if (r.tries && !untaken && task->questions_asked != r.questions) return state::called_off;
    if (!untaken) ask(task, r);
    return state::asking;
  }
  return tasks.empty() ? state::all_closed : all_stuck ? state::stuck : state::asking;
}

std::string closing_screens::stuck_screens() const {
  std::string names;
  for (const task_caption& w : task_captions()) names += "{" + w.caption + "}\n";
  return names;
}

/*
 * Plays a prepared text into a task as if it came from the keyboard. start_feeder reads the text
 * and hands it to a thread, where feed cuts it into characters, keys and pauses. Both sides go by
 * the task's script_mode: it must be script::fed before the thread starts, feed goes on only while
 * it stays so, and at the end it becomes script::typing unless it was changed meanwhile.
 */
#include "keyscript.h"
#include <fstream>
#include <iterator>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "global_record.h"
#include "key_codes.h"
#include "keyin/key_source.h"
#include "keyin/keyin.h"
#include "platform/code_page.h"
#include "platform/files.h"
#include "screen/workspace.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

namespace {

struct feeder {
  PWS* task;
  std::string keys;
  int pause;  // ms between keys
  in_use keep;
  feeder(PWS* t, std::string k, int p) : task(t), keys(std::move(k)), pause(p), keep(t) {}
};

// n is the number behind the first blank: "prompt 12" gives go_to_prompt + 12. Without a blank,
// min turns npos into the word's end, so n is 0. For an unknown word the result is 0, and feed
// then puts no key.
int key_named(const std::string& word) {
  const int n = std::atoi(word.c_str() + std::min(word.find(' '), word.size()));
  const auto is = [&](const char* name) { return !text_compare_nocase(word.c_str(), name); };
  if (is("Enter")) return key::enter;
  if (is("Esc")) return key::esc;
  if (is("Tab")) return key::tab;
  if (word.starts_with("prompt ")) return key::go_to_prompt + n;
  if (word.starts_with("line ")) return key::go_to_line + n;
  if (word.starts_with("key ")) return n;
  if (word.size() > 1 && (word[0] == 'F' || word[0] == 'f')) return 310 + std::atoi(word.c_str() + 1);
  return 0;
}

bool goes_on(const feeder& f) {
  return f.task->script_mode == script::fed && !f.task->has(flag::ended) && global.shutdown_state != 3;
}

void pause(const feeder& f, int ms) {
  if (ms <= 0) return;
  wait_until(
      {&f.task->script_buffer, &f.task->task_window, &global.shutdown_state}, [&] { return !goes_on(f); },
      ms);
}

// The user's Esc ends it: then the task isn't in scripted mode any more.
void feed(const feeder& f) {
  for (std::size_t at = 0; at < f.keys.size() && goes_on(f);) {
    const char c = f.keys[at];
    const bool named = c == '{' && f.keys[at + 1] != '{';
    if (!named) {
      put_auto_spec_key(f.task, c);  // as a text each would replace the one before
      at += c == '{' ? 2 : 1;
    } else {
      // Without a closing brace the rest of the text is the word, and `at` lands behind the end,
      // which ends the loop.
      const std::size_t end = std::min(f.keys.find('}', at), f.keys.size());
      const std::string word = f.keys.substr(at + 1, end - at - 1);
      at = end + 1;
      if (word.starts_with("wait "))
        pause(f, std::atoi(word.c_str() + 5));
      else if (const int k = key_named(word))
        put_auto_spec_key(f.task, k);
    }
    pause(f, f.pause);
  }
}

void run_feeder(void* argument) {
  // The thread owns the feeder from here on; start_feeder mustn't touch it any more.
  const std::unique_ptr<feeder> f(static_cast<feeder*>(argument));
  run_guarded([&] { feed(*f); });
  std::uint8_t own = script::fed;  // after Esc another script may have begun
  f->task->script_mode.compare_exchange_strong(own, script::typing);
  signal_event(f->task->key_event);
}

std::string prepared_keys() {
  char path[260];
  if (!get_station_setting("KEY SCRIPT", path, sizeof path)) return "";
  std::ifstream file(host_path(path));
  std::string text{std::istreambuf_iterator<char>(file), {}};
  std::erase_if(text, [](char c) { return c == '\n' || c == '\r'; });
  return from_utf8(text);
}

}

void start_feeder() {
  PWS* task = current_pws();
  std::string keys = prepared_keys();
  // Until now script_mode holds the speed, so it is read before script::fed takes its place: 3
  // gives 30 ms between keys.
  const int speed = task->script_mode;
  auto* f =
      keys.empty() ? nullptr : new feeder(task, std::move(keys), speed == script::typing ? 0 : speed * 10);
  task->script_mode = script::fed;
  if (f && start_thread("key feeder", run_feeder, f)) return;
  // Reached with f null when there are no keys, or when no thread has taken the feeder over.
  delete f;
  task->script_mode = 0;
}

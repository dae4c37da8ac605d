/*
 * Starts a program in stepping mode and asks the user, line by line, whether to step, run on or
 * stop; the reply goes back as a zex_watch value.
 */
#include "stepper.h"

#include "alerts/alerts.h"
#include "pws.h"
#include "runner/runner.h"
#include "textops/textops.h"

// Both changes to the name are made in the task's own request_text, so they must come before
// start_program.
void debug_program() {
  PWS* const task = current_pws();
  char* const name = task->request_text;
  if (const int at = text_find_nocase(name, ".S$G")) name[at] = 'R';
  text_append_max(name, "/D", sizeof task->request_text - 1);
  task->popup_word = 1;
  start_program();
}

zex_watch ask_next_step(int line, const char* text) {
  // The line is shown, not obeyed: nothing in it may count as markup, a line's end or the answer's place.
  constexpr std::string_view special = "{}[]\\*~", harmless = "()()/\xD7-";
  std::string shown = text;
  for (char& c : shown)
    if (const std::size_t at = special.find(c); at != special.npos) c = harmless[at];
  const std::string question =
      "Line " + std::to_string(line) + ": " + shown + "\r{S}tep, {C}ontinue or {Q}uit? *";
  // Enter leaves the "S" in place and steps. A question that ask_text reports as failed stops the
  // program.
  char answer[4] = "S";
  if (!ask_text(message::plain, question.c_str(), 0, 0, answer, "SCQ", sizeof answer - 1))
    return zex_watch::stop;
  text_upper(answer);
  return *answer == 'Q' ? zex_watch::stop : *answer == 'C' ? zex_watch::run_on : zex_watch::step;
}

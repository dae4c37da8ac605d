// The form of a document: its print screen is worked as the user would, but unseen. So whatever he types
// meanwhile is meant for the document, and reaches that.
#include "alerts/alerts.h"
#include "inside.h"
#include "keyin/keyin.h"
#include "platform/main_thread.h"
#include "printers/printers.h"
#include "runner/runner.h"
#include "screen/workspace.h"
#include "station/station.h"
#include "station/task_windows.h"
#include "unseen_form.h"

constexpr int patience = 20'000;  // ms for each step

static bool is_gone(const PWS* form) { return form->has(flag::ended) || form->has(flag::closed); }

// It has taken all that was typed and waits for more, or has ended.
static bool waits_or_ends(PWS* form) {
  put_auto_wait(form);
  const dc_yield painting(current_pws()->dc_lock);
  return wait_until(
      {&form->open_flags, &form->state_flags, &form->repaint_flags},
      [form] { return is_gone(form) || (form->has(flag::waiting_for_keys) && !form->script_mode); },
      patience);
}

// A message, such as that the printer fails, is for the user. It stands in the main window, which is in front
// until he has read it.
bool comes_to_rest(PWS* form) {
  while (waits_or_ends(form)) {
    if (is_gone(form) || !form->has(flag::question_waits)) return true;
    post_to_main(activate_main_window);
    wait_until({&form->open_flags, &form->state_flags},
               [form] { return is_gone(form) || !form->has(flag::question_waits); });
    post_window_command(current_pws(), window_command::activate);
  }
  return false;
}

namespace {

bool type_into(PWS* form, int key) {
  if (!comes_to_rest(form)) return false;
  if (is_gone(form)) return true;
  const char letter[] = {static_cast<char>(key), 0};
  if (key < 256)
    put_auto_data(form, letter);
  else
    put_auto_spec_key(form, key);
  return true;
}

bool work(PWS* form, const document_print& print, const std::string& letters) {
  for (const std::uint16_t key : print.keys)
    if (key && !type_into(form, key)) return false;
  if (!letters.empty()) put_auto_data(form, letters.c_str());  // at one go: together they name a choice
  if (!type_into(form, key::f3) || !waits_or_ends(form)) return false;
  if (form->has(flag::question_waits)) put_auto_spec_key(form, 'Y');
  return type_into(form, key::f9) && wait_until(
                                         &form->state_flags, [form] { return is_gone(form); }, patience);
}

}

bool run_print(const document_print& print, const std::string& letters) {
  PWS* task = current_pws();
  const PWS* const last_child = task->child_pws;
  const bool at_till = print.at_till && task_printer_block().pos.receipt_program;
  text_copy_max(task->request_text, at_till ? print.at_till : print.program, sizeof task->request_text - 1);
  task->popup_word = !at_till;
  {
    const flag_scope unseen(task, flag::driven, !at_till || task->has(flag::driven));
    if (!start_program()) return false;
  }
  PWS* form = task->child_pws;
  if (at_till || !form || form == last_child) return at_till;
  const in_use kept(form);
  show_notice("Printing...", 0, 0, notice_kind::stays);
  const bool done = work(form, print, letters);
  unhelp();
  if (!done)
    show_alert(alert::plain,
               "The print screen doesn't answer. The document is filed; please print it from there.");
  return done;
}

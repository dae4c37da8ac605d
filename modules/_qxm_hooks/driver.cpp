/*
 * Works other screens of the program from code, as a user would at the keyboard. A driven_screen
 * opens a document's screen as a child of the current task, fills its fields with the functions
 * run that Enter would run, and files or removes the document through the screen's module. Its
 * methods step into the screen's task for the length of a call, and find nothing to do where no
 * screen has opened. Reasons for a failure gather in `told` until why() hands them out; a question
 * that was declined there can be put to the user, and his consent brings another attempt.
 * run_print_program does the like for a print screen: start it, fill it in, press its key, wait,
 * close it.
 */
#include "driver.h"

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "get/common.h"
#include "key_codes.h"
#include "keyin/keyin.h"
#include "modules/document/lines.h"
#include "modules/document/typed.h"
#include "modules/document/unseen_form.h"
#include "record/keeping.h"
#include "rightskit/rightskit.h"
#include "rptout/rptout.h"
#include "runner/runner.h"
#include "screen/screen.h"

// The longest wait for a screen to end or to finish printing. Reading a preview isn't bound by it.
static constexpr int patience_ms = 20'000;

static bool is_gone(const PWS* form) { return form->has(flag::ended) || form->has(flag::closed); }

// The flag is raised before the signal, so that the screen's task finds it on waking. The wait
// ends after patience_ms even if the screen hasn't.
static void close_form(PWS* form) {
  form->raise(flag::closed);
  signal_event(form->key_event);
  form->await(flag::ended, true, patience_ms);
}

// Documents -------------------------------------------------------------------------------------------------

driven_screen::driven_screen(const char* name, const char* module) : name(name), module(module) { open(); }

driven_screen::~driven_screen() { close(); }

void driven_screen::open() {
  PWS* const task = current_pws();
  // An unchanged child afterwards means that no screen has opened. Without this comparison an
  // older child would be taken for the new one, and closed in the end.
  const PWS* const before = task->child_pws;
  screen(opened::by_name | opened::functions_only, 1, 0, name);
  PWS* const opened = task->child_pws;
  if (!opened || opened == before) return;
  comes_to_rest(opened);  // it may end again: the user has no right to it
  if (is_gone(opened)) return;
  kept.emplace(opened);
  form = opened;
  form->raise(flag::quiet);
  form->raise(flag::no_add_question);
}

void driven_screen::close() {
  // `form` is emptied first, so closing twice does no harm, as when the destructor follows a
  // failed reopening. `kept` goes last, because close_form still waits on the form's flags.
  if (form) close_form(std::exchange(form, nullptr));
  kept.reset();
}

// The document on it is free at once. What a closed screen had locked may be a moment later.
void driven_screen::let_go() {
  if (const pws_scope as(form); as.task) call_export(module, "clear", "");
}

static void enter_field(PWS* task, int prompt, int line) {
  task->curprompt = task->input_prompt = static_cast<std::uint16_t>(prompt);
  task->curline = static_cast<std::int16_t>(line);
  task->input_line = static_cast<std::uint16_t>(line);
  task->stop_word = 0;
  task->lower(flag::jump);
  // The old text must be saved before put() writes the new one over it.
  text_copy_max(task->before_text, occ_text(0, prompt, line), sizeof task->before_text - 1);
}

// As after Enter: first the functions of the field, then those of the screen.
static bool leave_field(PWS* task, int prompt, int line) {
  task->last_key = key::enter;
  task->reqevent = field_event::enter;
  task->raise(flag::changed);
  pmt_exec(prompt, line, 0);
  const bool refused = task->take(flag::jump) && task->curprompt == prompt && task->curline == line;
  // The field's functions may have altered these, so they are set again for those of the screen.
  task->stop_word = 0;
  task->reqevent = field_event::enter;
  task->raise(flag::changed);
  scr_exec(field_event::enter);
  task->lower(flag::changed);
  task->lower(flag::jump);
  task->reqevent = 0;
  return !refused;
}

// False stands for three things: no screen, no field of that label, or a refusal. A refused text
// isn't taken back here.
bool driven_screen::put(const char* label, const std::string& text, int line) {
  const pws_scope as(form);
  const field at = as.task ? labelled(label) : field{};
  if (!at) return false;
  enter_field(as.task, at, line);
  at.put(text, line);
  text_copy_max(as.task->edit_text, text.c_str(), sizeof as.task->edit_text - 1);
  return leave_field(as.task, at, line);
}

bool driven_screen::put_as_agreed(const char* label, const std::string& text) {
  told.declined.clear();
  // Inside a change the user isn't asked, since the change would stay open while he thinks.
  while (!put(label, text))
    if (is_in_change() || !agrees()) return false;
  return true;
}

void driven_screen::put_changed(const char* label, const std::string& changed, int line) {
  // Putting the same text again would run the functions of the field for nothing.
  if (text(label, line) != changed) put(label, changed, line);
}

bool driven_screen::put_price(const char* label, amount price, int line) {
  const auto has_two = [&] {
    const pws_scope as(form);
    return as.task && action(labelled(label)) & field_flag::two_decimals;
  };
  // The price comes in parts of quantity_one. A field with two decimals wants it in parts of
  // money_one, so it is divided by the ratio of the two and rounded.
  return put(label, std::to_string(has_two() ? rounded_quotient(price, quantity_one / money_one) : price),
             line);
}

void driven_screen::put_quietly(const char* label, const std::string& text, int line) {
  // The field is written without being entered or left, so its functions don't run.
  if (const pws_scope as(form); as.task) labelled(label).put(text, line);
}

void driven_screen::put_whole(const char* label, const std::string& lines) {
  const pws_scope as(form);
  if (const field at = as.task ? labelled(label) : field{}; at) occ_put_text(0, at, 0, lines.c_str());
}

void driven_screen::put_linked(const char* label, const std::string& text, mlDMA record, int line) {
  if (const pws_scope as(form); as.task) labelled(label).put_linked(text, record, line);
}

void driven_screen::reorder(const char* column, const std::vector<int>& lines) {
  if (const pws_scope as(form); as.task) reorder_lines(labelled(column), lines);
}

void driven_screen::remove_line(const char* column, int line) {
  if (const pws_scope as(form); as.task) DeleteCoupledLine(cursor_scope(labelled(column), line).task, line);
}

std::string driven_screen::text(const char* label, int line) const {
  const pws_scope as(form);
  return as.task ? labelled(label).text(line) : "";
}

bool driven_screen::is_typed(const char* label, int line) const {
  const pws_scope as(form);
  return as.task && ::is_typed(labelled(label), line);
}

int driven_screen::lines(const char* label) const {
  const pws_scope as(form);
  return as.task ? labelled(label).lines() : 0;
}

column driven_screen::texts(const char* label) const {
  const pws_scope as(form);
  return as.task ? column(0, labelled(label)) : column();
}

// A document that was filed has left its number, and a blank one stands on the screen.
bool driven_screen::file_once() {
  const pws_scope as(form);
  if (!as.task) return false;
  *as.task->filed_number[0] = 0;
  as.task->last_key = key::f10;
  as.task->call_argument = 0;
  as.task->lower(flag::changed);
  call_export(module, "file", "");
  // After filing, a blank document with "Add" in its caption stands there. Any other caption
  // leaves the number empty, and that is what makes the result false.
  number = labelled("@").text().starts_with("Add") ? as.task->filed_number[0] : "";
  return !number.empty();
}

bool driven_screen::agrees() {
  // Taking the question out keeps it from being asked again for the same refusal. Once agreed to,
  // it also leaves the reasons, so why() won't tell it as one; after a no it stays among them.
  const std::string question = std::exchange(told.declined, "");
  if (question.empty() || !ask_yes_no(message::caution, question.c_str())) return false;
  std::erase(told.texts, question);
  told.agreed.push_back(question);
  return true;
}

// A screen that didn't open, as without the right to it, has told the user why. Whoever asks is to learn that
// it failed, all the same. Inside a change another one may have heard the reason.
bool driven_screen::failed() {
  if (told.texts.empty() && !is_in_change())
    told.texts.push_back(form ? "Please try again." : "The screen " + std::string(name) + " didn't open.");
  return false;
}

bool driven_screen::file() {
  told.declined.clear();
  while (!file_once())
    if (is_in_change() || !agrees()) return failed();
  return true;
}

bool driven_screen::file(const std::function<bool()>& fill, driven_screen* other,
                         const std::function<bool()>& keep) {
  for (;;) {
    int tries =
        0;  // the second one comes when somebody had a record, and finds the screen as the first left it
    const bool done = all_or_nothing(current_database(), [&] {
      // Cleared here and once more after fill(), so that agrees() asks about the step that failed
      // and not about something declined on the way to a successful fill.
      told.declined.clear();
      if (++tries > 1 || !fill()) return false;
      told.declined.clear();
      // keep() runs inside the same change, so its refusal undoes the filing as well.
      return file_once() && (!keep || keep());
    });
    if (done) return true;
    // After a failed first try `tries` is 1, and another round needs the user's consent to a
    // question of either screen. When somebody had a record it is 2, and the round begins without
    // asking.
    if (tries < 2 && !agrees() && !(other && other->agrees())) return failed();
    // What was undone in the records still stands on the screens, so both are opened afresh.
    // fill() must therefore be able to start again from blank ones.
    for (driven_screen* begun_anew : {this, other}) {
      if (!begun_anew) continue;
      begun_anew->let_go();
      begun_anew->close();
      begun_anew->open();
    }
  }
}

bool driven_screen::remove_once(char how) {
  const pws_scope as(form);
  if (!as.task) return false;
  as.task->lower(flag::changed);
  overheard_alerts heard;  // another driven screen may be listening
  heard.choice = how;
  heard.agreed = told.agreed;
  call_export(module, "delet", "");
  told.texts.insert(told.texts.end(), heard.texts.begin(), heard.texts.end());
  // What was overheard ends with this call, so it is handed on to `told`, where agrees() and why()
  // look for it.
  told.declined = heard.declined;
  return labelled("@").text().starts_with("Add");
}

bool driven_screen::remove(char how) {
  told.declined.clear();
  while (!remove_once(how))
    if (is_in_change() || !agrees()) return failed();
  return true;
}

std::string driven_screen::why() {
  std::string all;
  // Telling the reasons empties them: a second call gives "" until something new has failed.
  for (const std::string& text : std::exchange(told.texts, {})) all += (all.empty() ? "" : "\n") + text;
  return all;
}

// Print programs --------------------------------------------------------------------------------------------

// False: there is nothing to print on, and the user has been told.
static bool fill_launch_screen(PWS* form, const std::vector<launch_field>& fields,
                               const std::string& destination) {
  const pws_scope as(form);
  if (!as.task) return false;
  for (const launch_field& f : fields) labelled(f.label).put(f.text, f.line);
  // Without a destination, the one on the launch screen stands.
  if (destination.empty()) return true;
  rpt_setup(destination.c_str());
  return !as.task->report_area->abort;
}

// The preview goes with the screen that has printed.
static void await_reader(PWS* preview) {
  if (!preview) return;
  const in_use kept(preview);
  // The lock is given up while waiting, so that the preview can be painted.
  const dc_yield painting(current_pws()->dc_lock);
  wait_until(
      {&preview->open_flags, &preview->state_flags}, [=] { return is_gone(preview); }, forever);
}

// False: it doesn't answer.
static bool work_launch_screen(PWS* form, bool to_screen) {
  // A flag left from before would end the wait below at once.
  form->lower(flag::print_done);
  if (to_screen) {  // the preview is seen
    form->lower(flag::driven);
    form->lower(flag::quiet);
  }
  put_auto_spec_key(form, to_screen ? key::f2 : key::f3);
  form->await(flag::print_done, true, patience_ms);
  comes_to_rest(form);
  if (to_screen) {
    await_reader(form->child_pws);
    form->await(flag::print_done, true, patience_ms);  // it comes when he has read, however long that took
  }
  return form->has(flag::print_done);
}

bool run_print_program(const char* program, const std::vector<launch_field>& fields,
                       const std::string& destination) {
  PWS* const task = current_pws();
  const PWS* const before = task->child_pws;
  text_copy_max(task->request_text, program, sizeof task->request_text - 1);
  task->popup_word = 1;
  {
    // The task counts as driven just while the program starts; the end of the block puts the flag
    // back.
    const flag_scope unseen(task, flag::driven);
    if (!start_program()) return false;
  }
  PWS* const form = task->child_pws;
  if (!form || form == before) return false;
  const in_use kept(form);
  const overheard_alerts told(form);
  form->raise(flag::quiet);  // a box of its own would stand where nobody looks
  // A destination that begins with "F;" goes past the preview, whatever the setting says.
  const bool to_screen = !destination.starts_with("F;") && setting_is_on("PRINT TO SCREEN");
  bool answers = comes_to_rest(form) && !is_gone(form), printed = false;
  if (answers && fill_launch_screen(form, fields, destination)) {
    answers = work_launch_screen(form, to_screen);
    // On the screen an answer is enough. Otherwise the report must have a status too, which is
    // read before the form is closed.
    printed = answers && (to_screen || form->report_area->report_status);
  }
  close_form(form);
  for (const std::string& text : told.texts) show_alert(alert::plain, text.c_str());
  // This is told when nothing better was heard. If filling in the screen failed, `answers` is
  // still true and the alert stays away, as the user knows already.
  if (!answers && told.texts.empty())
    show_alert(alert::plain, (std::string("The print screen ") + program + " doesn't answer.").c_str());
  return printed;
}

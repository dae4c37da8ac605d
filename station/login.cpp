// The sign-on. On a company without users, whoever comes first becomes its administrator and gives his
// password twice.
#include <string.h>
#include "alerts/alerts.h"
#include "exports.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
#include "station/colours.h"
#include "station/start.h"
#include "textops/textops.h"

namespace {

// Without the closing zero, for which typed_text adds one.
constexpr std::size_t longest = 99;

struct login_prompts {
  int name = pmtlbl("NM"), password = pmtlbl("PW"), again = pmtlbl("PA");
};

// The field being edited may hold text that the record doesn't have yet, so the current prompt is
// read from `edit_text` and the others from the record. The copy is wiped when it goes out of
// scope.
struct typed_text {
  char text[longest + 1];
  explicit typed_text(int prompt) {
    const PWS* task = current_pws();
    text_copy_max(text, task->curprompt == prompt ? task->edit_text : occ_text(0, prompt, 1), longest);
  }
  ~typed_text() { explicit_bzero(text, sizeof text); }
};

void go_to(int prompt) {
  PWS* task = current_pws();
  task->curprompt = static_cast<std::uint16_t>(prompt);
  task->curline = 1;
  task->raise(flag::jump);
}

// Both the record and the task's edit buffers are emptied, since the password typed last may still
// stand in `edit_text`.
void forget_passwords(const login_prompts& p) {
  PWS* task = current_pws();
  occ_put_text(0, p.password, 1, "");
  occ_put_text(0, p.again, 1, "");
  explicit_bzero(task->edit_text, sizeof task->edit_text);
  explicit_bzero(task->before_text, sizeof task->before_text);
}

int begin() {
  const login_prompts p;
  current_pws()->raise(flag::no_task_key);  // nothing is opened from here
  if (has_users()) return 0;
  show_prompt(p.again);
  PutPatch(pmtlbl("NOTE"), "The first name becomes the administrator.");
  return 0;
}

// The fields are emptied before the alert, so both passwords must be typed again, whatever was
// wrong.
int refuse(const login_prompts& p, const char* why, int next) {
  forget_passwords(p);
  show_alert(alert::plain, why);
  go_to(next);
  return 0;
}

// On a company without users the first call, at the password field, only lets the user go on; the
// administrator is created once the second password has been typed.
int enter() {
  const login_prompts p;
  const bool first_user = !has_users();
  if (first_user && current_pws()->curprompt == p.password) return 0;  // once more, in the next field
  const typed_text name(p.name), password(p.password), again(p.again);
  if (!*name.text) {
    go_to(p.name);
    return 0;
  }
  if (first_user) {
    if (!*password.text) return refuse(p, "Please choose a password.", p.password);
    if (strcmp(password.text, again.text))
      return refuse(p, "The passwords are not the same. Please type them again.", p.password);
    const bool is_first = create_administrator(name.text, password.text);
    if (!is_first && !has_users())  // another station may have been first
      return refuse(p, "This name can't be used. Please choose one of at most 30 characters.", p.name);
  }
  // Also reached when another station created the first user meanwhile: `is_first` is false but
  // has_users is true, and the name typed here is checked like any other.
  if (!sign_on(name.text, password.text)) return refuse(p, "The name or the password is wrong.", p.password);
  forget_passwords(p);
  popscreen();
  return 0;
}

// Leaves without signing on, but what was typed must not stay in the record or the edit buffers.
int leave() {
  forget_passwords({});
  popscreen();
  return 0;
}

int sign_off_user() {
  sign_off_station();
  return 0;
}

// The last five belong to the colour screen, which shares this table with the sign-on.
constexpr module_export exports[] = {{1, "login_start", begin},
                                     {2, "login", enter},
                                     {3, "login_quit", leave},
                                     {4, "sign_off", sign_off_user},
                                     {5, "colours_start", colours_start},
                                     {6, "colours_choose", colours_choose},
                                     {7, "colours_change", colours_change},
                                     {8, "colours_use", colours_use},
                                     {9, "colours_quit", colours_quit}};
constexpr module_label labels[] = {{"NM"}, {"PW"}, {"PA"}};
constexpr module_table table{"station", exports, std::size(exports), labels, std::size(labels)};

}

extern "C" const module_table* station_exports() { return &table; }

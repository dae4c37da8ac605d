#include "forms.h"
#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "record/record.h"
#include "slotio/items.h"

record_buffer* form_as_shown() {
  record_buffer* const copy = rctmp();
  rccpy(0, copy);
  return copy;
}

bool may_abandon_form(const record_buffer* shown, std::initializer_list<const char*> but) {
  for (int n = current_pws()->maxprompt; n > 0; --n) {
    if (std::ranges::any_of(but, [n](const char* label) { return find_label(label) == n; })) continue;
    for (int line = std::max(occ_count(0, n), occ_count(shown, n)); line > 0; --line)
      if (text_in(0, n, line) != text_in(shown, n, line))
        return ask_yes_no(message::caution | message::loses_work, "Abandon your changes") == 1;
  }
  return true;
}

int popscreen_if(bool may_end) {
  if (may_end) return popscreen();
  PWS* const task = current_pws();
  task->reqevent = field_event::none;
  task->raise(flag::jump);
  return 0;
}

#include "station/colours.h"
#include "bookkit/bookkit.h"
#include "screen/forms.h"
#include "screen/schemes.h"
#include "slotio/items.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

static constexpr const char* setting = "COLOR SCHEME";
static thread_local const record_buffer* shown;  // with the colours of the scheme that was chosen last

static std::string station_scheme() {
  char name[100];
  return get_station_setting(setting, name, sizeof name) ? name : usual_scheme;
}

void use_station_colours() {
  current_pws()->input.exit_key = 0;
  set_system_colors(station_scheme().c_str(), 0);
}

int colours_start() {
  load_screen_features(current_pws()->work_record, pmtlbl("EL"));
  load_current_colors();
  occ_put_text2(0, pmtlbl("SC"), 1, station_scheme().c_str());
  shown = form_as_shown();
  return 0;
}

// A name that isn't stored leaves the colours as they are. A stored scheme takes the place of those that were
// typed, when the user wants that.
int colours_choose() {
  PWS* const task = current_pws();
  if (task->reqevent != field_event::exit_char) task->input.exit_key = 0;
  getcolor();
  task->input.exit_key = 0;
  if (is_stored_scheme(task->edit_text) && !may_abandon_form(shown, {"SC"})) {
    const std::string former = text_in(shown, pmtlbl("SC"));
    text_copy_max(task->edit_text, former.c_str(), sizeof task->edit_text - 1);
    occ_put_text2(0, pmtlbl("SC"), 1, former.c_str());
    return 0;
  }
  if (set_system_colors(std::string(task->edit_text).c_str(), 1)) return 0;
  shown = form_as_shown();
  prompt(prompt_op::whole_screen, 0);
  return 0;
}

int colours_change() {
  put_color(current_pws()->curline, nullptr);
  load_current_colors();
  return 0;
}

int colours_use() {
  char name[100];
  if (!*text_trim(text_copy_max(name, occ_text(0, pmtlbl("SC"), 1), sizeof name - 1))) return 0;
  if (store_shown_scheme(name) && put_station_setting(setting, name)) popscreen();
  return 0;
}

int colours_quit() {
  const bool ends = may_abandon_form(shown, {"SC"});
  if (ends) use_station_colours();
  return popscreen_if(ends);
}

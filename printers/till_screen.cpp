// The screen TILL: the devices of this station's point of sale, as a form over the text of its preferences.
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "choice.h"
#include "platform/braces.h"
#include "record/record.h"
#include "screens.h"
#include "tables/defaults.h"
#include "till_preferences.h"

namespace {

// Each field has its key as its label. Lists are typed with commas: "27,112,0".
constexpr const char* plain_keys[] = {"PP", "PD", "PD6", "PD7", "WL"};
// The items of these are separated by item_separator in the preferences and by commas on the
// screen.
constexpr const char* list_keys[] = {"PDS", "PD1", "PD4", "PD5", "OD"};

// The form as show_till filled it, by which leave_till judges whether it may be abandoned.
thread_local const record_buffer* shown;

std::string replaced(std::string text, char from, char to) {
  std::replace(text.begin(), text.end(), from, to);
  return text;
}

preferences stored_preferences() {
  const record_ptr settings(rcone(0, defaults::record));
  return station_preferences(settings.get());
}

std::string preferences_on_screen() {
  // This entry is there even when it is empty, so each one after it can begin with a comma.
  std::string text = is_checked("IS") ? "IS=S" : "IS=";
  const auto add = [&](const std::string& key, const std::string& value) {
    if (!value.empty()) text += "," + key + "=" + value;
  };
  // A comma would end the entry, so one that was typed inside a value is kept as another
  // character.
  const auto without_commas = [](const char* label) {
    return replaced(shown_text_of(label), ',', comma_in_text);
  };
  for (const char* key : plain_keys) add(key, without_commas(key));
  for (const char* key : list_keys) {
    std::string list = shown_text_of(key);
    // Lists may be typed with blanks: "27, 112, 0" and "27,112,0" give the same three items.
    std::erase(list, ' ');
    add(key, replaced(list, ',', item_separator));
  }
  // The separator alone makes this value not empty, so PDI is written even if both lines are
  // blank.
  add("PDI", without_commas("IDLE1") + item_separator + without_commas("IDLE2"));
  return text;
}

}

int show_till() {
  const preferences prefs = stored_preferences();
  show_check("IS", prefs["IS"].value_or("").starts_with('S'));
  for (const char* key : plain_keys) show_text(key, replaced(prefs[key].value_or(""), comma_in_text, ','));
  for (const char* key : list_keys) show_text(key, replaced(prefs[key].value_or(""), item_separator, ','));
  show_text("IDLE1", prefs.idle_line(1));
  show_text("IDLE2", prefs.idle_line(2));
  char id[10];
  get_station_setting("CASH REGISTER ID", id, sizeof id);
  show_text("REGISTER", id);
  // Has to come last, or the values filled in above would count as changes by the user.
  shown = form_as_shown();
  return 0;
}

int leave_till() { return popscreen_if(may_abandon_form(shown)); }

static void tell_missing_printer() {
  const std::string name = shown_text_of("PP");
  // Read anew, so that a printer added since the last look is found.
  rebuild_printer_table();
  if (name.empty() || printer_named(printer_table(), name)) return;
  show_alert(alert::plain, ("There is no printer " + with_backslashes(name) +
                            " yet.\nUntil there is, receipts go to another one.")
                               .c_str());
}

int save_till() {
  // Only the first character matters, and an empty field is allowed.
  const std::string lead = shown_text_of("WL");
  if (!lead.empty() && std::isalnum(static_cast<unsigned char>(lead[0])))
    return show_alert(alert::plain, "Scans can't begin with a letter or a digit:\nnobody could type it any more.");
  if (!may_save_settings()) return 0;
  std::string text = preferences_on_screen();
  // One exchange for each character, so a typed bar and a separator that becomes a bar stay
  // distinct in the file.
  for (char& c : text) c = exchanged(c, in_preferences, in_station_file);
  if (!put_station_setting(preferences_key().c_str(), text.c_str()) ||
      !put_station_setting("CASH REGISTER ID", shown_text_of("REGISTER").c_str()))
    return 0;
  // Comes after saving, as it only informs, and before popscreen, as it reads the name from the
  // screen.
  tell_missing_printer();
  return popscreen();
}

int try_till() {
  pos_settings& pos = task_printer_block().pos;
  // Takes what is on the screen into the task's own settings without storing it. The text still
  // has the separators of the preferences, so it needs no exchange here.
  take_devices(pos, {preferences_on_screen()});
  const bool shown = show_on_pole(pos.idle_lines[0], pos.idle_lines[1]);
  const std::string port = shown_text_of("PD");
  // The first case that applies is told: no port, then a port that didn't open, then a missing
  // width. Only after these does the result of sending count.
  const std::string pole = port.empty()      ? "There is no pole display."
                           : !pos.pole_open  ? "The pole display's port " + port + " can't be opened."
                           : !pos.pole_width ? "The pole display needs its number of characters."
                           : shown           ? "The pole display was sent its two lines."
                                             : "Nothing is listening at " + port + ".";
  // The drawer is tried whatever became of the pole display, and one message tells both results.
  const std::string failure = kick_drawer();
  return show_alert(
      alert::refusal,
      (pole + "\r" + (failure.empty() ? "The cash drawer was told to open." : failure)).c_str());
}

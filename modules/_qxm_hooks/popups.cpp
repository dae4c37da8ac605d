/*
 * Lets a flow stop and ask the clerk something in a popup, and hands the answers back in the
 * record that the flow supplied. ask_in_popup files that record under the calling task and opens
 * the screen. While it is open, the popup's own functions fill its fields from the record, and on
 * leaving write the fields back, with a letter for the outcome. Both sides meet in one map under a
 * lock, where the popup finds its record through its parent task.
 */
#include "popups.h"

#include <map>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "hooks.h"
#include "keyin/keyin.h"
#include "labels.h"
#include "screen/screen.h"
#include "tables/inventory.h"
#include "tables/ko.h"

// What each opener asks -------------------------------------------------------------------------------------

namespace {

struct open_popups {
  owner_lock lock;
  // Bare pointers: the record_ptr that ask_in_popup holds keeps each record alive until its entry
  // is erased.
  std::map<const PWS*, record_buffer*> asked;  // by the task that has opened the popup
};
open_popups& popups() {
  static open_popups all;
  return all;
}

record_buffer* asked() {
  const lock_scope hold(popups().lock);
  const auto own = popups().asked.find(current_pws()->parent_pws);
  return own == popups().asked.end() ? nullptr : own->second;
}

std::string whole(int prompt) { return occ_text(0, prompt, 0); }

// The letter has to be in the record before the popup closes, because the opener reads it as soon
// as it resumes. Without a record the popup just closes.
int answer(const char* letter) {
  if (record_buffer* r = asked()) occ_put_text(r, 1, 0, letter);
  return popscreen();
}

}

record_ptr ask_in_popup(const char* name, record_ptr asked) {
  PWS* const task = current_pws();
  {
    // Filed before the screen opens, since the popup looks for it while filling its fields. The
    // lock isn't kept while the screen waits, so that other tasks can reach their own entries.
    const lock_scope hold(popups().lock);
    popups().asked[task] = asked.get();
  }
  {
    const flag_scope seen(task, flag::driven, false);
    screen(opened::by_name | opened::waits, 1, 0, name);
  }
  const lock_scope hold(popups().lock);
  popups().asked.erase(task);
  return asked;
}

int quit_popup() {
  reset_ctrlc();
  return answer("R");
}

// Sending a purchase order ----------------------------------------------------------------------------------

constexpr std::pair<const char*, int> send_fields[] = {{"NOTES", send_popup::notes},
                                                       {"UPC", send_popup::prints_upc_labels},
                                                       {"BOX", send_popup::prints_box_labels},
                                                       {"TEXT", send_popup::label_text}};

// Emptied fields are written too, so a proposal that the clerk deletes is gone from the record as
// well.
static void take_send_answers() {
  record_buffer* const r = asked();
  if (!r) return;
  for (const auto& [label, to] : send_fields) occ_put_text(r, to, 0, whole(labelled(label)).c_str());
}

int ini_popup_1() {
  occ_put_text(0, labelled("WHAT"), 0, occ_text(asked(), send_popup::summary, 0));
  // An empty proposal is skipped and leaves what the popup's field already shows.
  for (const auto& [label, from] : send_fields)
    if (const char* proposed = occ_text(asked(), from, 0); *proposed)
      occ_put_text(0, labelled(label), 0, proposed);
  return 0;
}
int accept_popup_1() {
  take_send_answers();
  return answer("A");
}
int partial_popup_1() {
  take_send_answers();
  return answer("P");
}

// The steps of a conversion ---------------------------------------------------------------------------------

namespace {

constexpr int steps = 10, usual_steps = 8;  // the last two stand alone

field step(int n) { return labelled(("STEP" + std::to_string(n)).c_str()); }
void choose(field f, bool on) { f.put(on ? "X" : ""); }

// What has been printed for the order once needs no second copy, unless its goods go out again and again.
constexpr struct {
  // As flags_to_text writes it. '9' takes the mark off step 3, while '7' and '8' belong to the
  // steps of the same number.
  char flag;
  int step;
} done_once[] = {{'7', 7}, {'8', 8}, {'9', 3}};

}

int ini_popup_2() {
  const std::string number = text_in(asked(), steps_popup::number);
  labelled("NU").put(number);
  const std::string proposed = get::setting("INI KO NV POPUP");
  // A setting of "137" marks steps 1, 3 and 7; an empty one marks the first eight. Steps 9 and 10
  // start blank whatever it says, and 10 would have no single digit to look for.
  for (int n = 1; n <= steps; ++n)
    choose(step(n), n <= usual_steps && (proposed.empty() || proposed.find('0' + n) != std::string::npos));
  const record_ptr order = get::read(T_ORDER, get::find_exact(T_ORDER, ko::index::number, number));
  if (!order || !text_in(order.get(), ko::text::standing).empty()) return 0;
  char letters[64];
  const std::string flags =
      flags_to_text(static_cast<std::uint32_t>(fixed_int(order.get(), ko::fixed::flags)), letters);
  for (const auto& d : done_once)
    if (flags.find(d.flag) != std::string::npos) choose(step(d.step), false);
  return 0;
}

// The last two print again what was chosen then, without the rest.
int popup_2_dots() {
  const field changed{current_pws()->curprompt};
  // Only marking 9 or 10 clears the others; blanking one brings nothing back.
  if ((changed == step(9) || changed == step(10)) && !changed.empty())
    for (int n = 1; n <= usual_steps; ++n) choose(step(n), false);
  return 0;
}

int accept_popup_2() {
  // Step 1 goes to field 2 and step 10 to field 11, so more steps must stay below `number` at 20.
  // Blank steps overwrite older marks.
  for (int n = 1; n <= steps; ++n)
    if (record_buffer* r = asked())
      occ_put_text(r, steps_popup::first_step + n - 1, 0, step(n).text().c_str());
  return answer("A");
}

// Labels ----------------------------------------------------------------------------------------------------

constexpr std::pair<const char*, int> typed_for_labels[] = {{"HOW", labels_popup::counts},
                                                            {"LABEL", labels_popup::formats}};

int show_labels() {
  labelled("NU").put(text_in(asked(), labels_popup::number));
  occ_put_text(0, labelled("WHAT"), 0, occ_text(asked(), labels_popup::texts, 0));
  // A popup may lack one of these fields; it is then passed over here, and take_labels leaves its
  // entry in the record untouched.
  for (const auto& [label, from] : typed_for_labels)
    if (const field shown = labelled(label)) occ_put_text(0, shown, 0, occ_text(asked(), from, 0));
  if (const field format = labelled("LABEL")) list_formats(format);
  return 0;
}

int take_labels() {
  if (record_buffer* r = asked())
    for (const auto& [label, to] : typed_for_labels)
      if (const field shown = labelled(label)) occ_put_text(r, to, 0, whole(shown).c_str());
  return answer("A");
}

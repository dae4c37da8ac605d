// While a drive doesn't answer, whoever needs it stands still in the middle of a call of the system, and can
// neither paint nor hear a key. So another thread tells the user, and touches no drive.
#include "lost_drive.h"
#include <utility>
#include "alerts.h"
#include "boxes.h"
#include "global_record.h"
#include "platform/long_waits.h"
#include "station/task_windows.h"

static void tell(bool stands_still) {
  static std::vector<popup_record> boxes;
  for (popup_record& b : std::exchange(boxes, {})) close_box(b);
  if (!stands_still) return;
  window* const main = get_global_record()->main_window;
  const box_text text{
      .text = main ? "The drive doesn't answer.\n"
                     "What you have typed is kept. The work goes on when the drive is back."
                   : "Quorvald can't open the company yet: the drive doesn't answer.\nIt goes on by itself.",
      .kind = box_kind::warning,
      .y = 0};
  std::vector<window*> all{main};
  for (const task_caption& w : task_captions()) all.push_back(w.shown);
  for (window* w : all) boxes.push_back(open_box_over(w, text));
}

void tell_of_lost_drives() {
  watch_drives([](bool stands_still) { run_guarded([=] { tell(stands_still); }); });
}

// While a drive doesn't answer, whoever needs it stands still in the middle of a call of the system, and can
// neither paint nor hear a key. So another thread tells the user, and touches no drive.
#include "lost_drive.h"
#include <utility>
#include "alerts.h"
#include "boxes.h"
#include "global_record.h"
#include "platform/long_waits.h"
#include "platform/main_thread.h"
#include "platform/process_end.h"
#include "station/task_windows.h"

// The menu needs the drive, too, and can't ask whether the program shall end. On the main thread.
static std::vector<popup_record> last_words;
static bool close_without_drive(window* w) {
  static std::uint32_t told_at = 0;
  constexpr std::uint32_t time_to_read = 1000;  // a double click is no answer
  if (w != get_global_record()->main_window) return false;
  if (!last_words.empty()) {
    if (clock_ms() - told_at >= time_to_read) end_process(1);
    return true;
  }
  told_at = clock_ms();
  last_words.push_back(open_box_over(w, {.text = "Close this window once more to end Quorvald now.\n"
                                                 "What you haven't filed is lost then.",
                                         .kind = box_kind::warning}));
  return true;
}

static void tell(bool stands_still) {
  static std::vector<popup_record> boxes;
  for (popup_record& b : std::exchange(boxes, {})) close_box(b);
  on_close_while_waiting(stands_still ? close_without_drive : nullptr);
  if (!stands_still) {
    post_to_main([] {
      for (popup_record& b : std::exchange(last_words, {})) close_box(b);
    });
    return;
  }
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

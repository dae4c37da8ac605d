// A print service that hangs, or whose machine is away, holds each call up for minutes, deaf to all keys. So
// whoever needs it waits for a sign of life first.
#include <utility>
#include "alerts/alerts.h"
#include "choice.h"
#include "keyin/keyin.h"
#include "platform/printers.h"
#include "pws.h"

namespace {

constexpr std::uint32_t patience_ms = 1500, unseen_ms = 3000, unattended_ms = 120'000;
std::atomic<bool> was_silent = false;
std::atomic<std::uint32_t> given_up_at = 0;

bool must_end(const PWS* task) {
  constexpr int at_the_end = 3;
  return ctrlc() || task->has(flag::closed) || task->quit_requested ||
         get_global_record()->shutdown_state == at_the_end;
}

bool tell_silence() {
  return show_message(message::about_record,
                      "The print service doesn't answer. Please wait,\xFE"
                      "or press F9 or Esc to stop trying.",
                      0, 0, "", "");
}

}

// A report that can't have its printer tries another one: the user has answered for both. While a document is
// printed, its user sees no more of that than a failure.
bool reach_print_service() {
  constexpr std::uint32_t same_report_ms = 1000;
  if (const std::uint32_t at = given_up_at; at && clock_ms() - at < same_report_ms) return false;
  PWS* const task = current_pws();
  const bool unseen = task->has(flag::driven);
  const std::uint32_t since = clock_ms(), most_ms = unseen ? unseen_ms : unattended_ms;
  bool waits = false, told = false, seen = false;
  const dc_yield rest(task->dc_lock);
  const bool answers = print_service_answers([&] {
    if (!std::exchange(waits, true)) reset_ctrlc();
    const std::uint32_t waited = clock_ms() - since;
    if (waited >= patience_ms && !unseen && !std::exchange(told, true))
      seen = tell_silence() && !task->script_mode;
    const bool user_leaves = told && get_global_record()->shutdown_state;
    return !must_end(task) && !user_leaves && (seen || waited < most_ms);
  });
  if (told) unhelp();
  was_silent = !answers;
  given_up_at = answers ? 0 : clock_ms();
  return answers;
}

bool print_service_is_quick() {
  const std::uint32_t since = clock_ms(), most_ms = was_silent ? 0 : patience_ms;
  const bool answers = print_service_answers([&] { return clock_ms() - since < most_ms; });
  was_silent = !answers;
  return answers;
}

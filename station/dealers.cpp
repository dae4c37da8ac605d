/*
 * Answers a dealer's call by running one of the listed exports on a thread of its own.
 * answer_dealer_call reads the text, checks the name and the sign-on, starts the thread and waits;
 * there the function runs in that thread's workspace, and its result, the record and the alerts
 * held back become the answer. Both threads share one running_call on the caller's stack, and
 * `done` tells when the answer can be read.
 */
#include "dealers.h"

#include "alerts/alerts.h"
#include "conduit/calls.h"
#include "dataset/dataset.h"
#include "exports.h"
#include "global_record.h"
#include "rightskit/rightskit.h"
#include "task_flags.h"

namespace {

global_record& global = *get_global_record();

// No other export can be reached from outside.
constexpr const char* served[] = {"dealer_create_salesorder",
                                  "dealer_create_salesorder2",
                                  "dealer_update_salesorder",
                                  "dealer_add_line_items",
                                  "dealer_list_salesorders",
                                  "dealer_get_salesorder",
                                  "dealer_void_salesorder",
                                  "dealer_finalize_salesorder",
                                  "web_add_lots",
                                  "AddLotsToWebSalesorder",
                                  "WebOrderSeed"};

std::string refused(const std::string& why) { return write_answer("refused", nullptr, {why}); }

struct running_call {
  const module_export& function;
  record_ptr request;
  // Begins as a refusal, which stands if the thread can't start or the function breaks off before
  // an answer is written.
  std::string answer = refused("The call has failed.");
  std::atomic<bool> done{false};
};

// On a thread, and so in a task, of its own, which inherits nothing from earlier calls. The function finds
// the request in the task's record, and answers there.
void run_in_own_task(running_call& call) {
  PWS* const task = current_pws();
  task->raise(flag::driven);
  task->raise(flag::no_warnings);
  task->set(flag::hide_amounts, !user_has_module(area::balances));
  select_database(global.main_database);
  task->work_record = call.request.get();
  held_alerts told;
  const int result = call.function.function();
  std::vector<std::string> messages;
  for (const auto& [flags, text] : told.texts) messages.push_back(text);
  told.texts.clear();
  // The record belongs to the running_call, so the workspace must not keep a pointer to it.
  task->work_record = nullptr;
  call.answer = write_answer(std::to_string(result), call.request.get(), messages);
}

void run_call(void* argument) {
  running_call& call = *static_cast<running_call*>(argument);
  run_guarded([&call] { run_in_own_task(call); });
  // Set after the guard and not inside it, so that a function that breaks off doesn't leave the
  // caller waiting.
  call.done = true;
  wake(&call.done);
}

}

std::string answer_dealer_call(const std::string& text) {
  dealer_call call = read_call(text);
  if (!call.request) return refused(call.fault);
  const auto is_called = [&](const char* name) { return call.function == name; };
  const module_export* const function =
      std::ranges::any_of(served, is_called) ? find_export("_grko", call.function.c_str()) : nullptr;
  if (!function) return refused("There is no such function.");
  if (!*global.user_name || global.shutdown_state) return refused("Nobody is signed on at this workstation.");
  // Lives until this function returns, while the thread holds only a pointer to it; hence the wait
  // has no time limit.
  running_call running{*function, std::move(call.request)};
  if (start_thread("dealer call", run_call, &running))
    wait_until(&running.done, [&] { return running.done.load(); });
  return running.answer;
}

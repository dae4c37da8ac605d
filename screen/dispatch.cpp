// Matches events with the entries of event lists and calls the functions that they name.
#include "dispatch.h"

#include <optional>
#include "bookkit/bookkit.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "inp_vals.h"
#include "mouse.h"
#include "prompt_entry.h"
#include "screen.h"
#include "slotio/slotio.h"
#include "tables/screen.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

// Entries --------------------------------------------------------------------------------------------------

struct binding {
  int module, function, argument;
  std::uint32_t mask;
  std::string text;
};

// Numeric arguments come without their sign; below -8192 they are a pattern of bits.
static int argument_of(const char* item) {
  const int n = num_text_to_short(item);
  return (n < -8192 ? n & 0x7FFF : std::abs(n)) & ~0x4000;
}

static std::uint32_t mask_of(const char* item) {
  const auto mask = static_cast<std::uint32_t>(num_text_to_long(item));
  return mask == 0xFFFFFFFF ? 0 : mask;
}

// A copy, since the functions that run may load the lists anew.
static std::vector<binding> entries_of(const event_lists& lists) {
  std::vector<binding> entries;
  if (!has_functions(lists)) return entries;
  const char* at[] = {lists.modules, lists.functions, lists.arguments, lists.argument_texts, lists.masks};
  for (; at[0] && *at[0] && *at[0] < 0x80;) {
    char text[100];
    text_copy_max(text, at[3] ? at[3] : "", 99);
    const auto item = [&](int n) { return at[n] ? at[n] : ""; };
    entries.push_back({num_text_to_short(item(0)), num_text_to_short(item(1)), argument_of(item(2)),
                       mask_of(item(4)), text_replace_char(text, '/', 0xFF)});
    for (const char*& next : at)
      if (next) next = list_next(next);
  }
  return entries;
}

// What an entry answers to ---------------------------------------------------------------------------------

static bool is_hot_spot_prompt(const PWS* task, int prompt) {
  const prompt_entry* p = task->entry(prompt);
  return p && p->flags & prompt_flag::hot_spot;
}

static bool one_of(int event, std::initializer_list<int> events) {
  return std::find(events.begin(), events.end(), event) != events.end();
}

// An entry without a mask answers to whatever the user does, but not to what happens by itself.
static bool runs_without_mask(const PWS* task, int type) {
  using namespace screen_event;
  if (one_of(task->curevent, {idle, restart, key_pressed, screen_event::opened, field_event::move,
                              field_event::pointer_move}))
    return false;
  if (!one_of(type, {all_entries, first_entry, other_entries})) return false;
  if (task->has(flag::changed)) return true;
  if (task->has(flag::page_keys) || task->curevent == field_event::release) return false;
  return task->curevent != field_event::press ||
         !(is_hot_spot_prompt(task, task->curprompt) || is_hot_spot_prompt(task, task->goto_prompt));
}

static bool has_key(std::uint32_t mask, unsigned key) {
  return mask & event_mask::key_coded && event_mask::key_of(mask) == key;
}

static bool triggered(PWS* task, std::uint32_t mask) {
  using namespace event_mask;
  const bool changed = task->has(flag::changed), filled = *task->edit_text;
  if (mask & (changed ? when_changed : when_unchanged) || mask & (filled ? when_filled : when_empty))
    return true;
  return (has_key(mask, event_key::back_from_child) && task->has(flag::refresh_pass)) ||
         (has_key(mask, event_key::marked) && task->has(flag::key_403_pass));
}

// Events beyond the thirteen that have a bit of their own are selected by keys that no keyboard gives. Some
// also run entries by what has become of the text.
enum trigger_rule : std::uint8_t { never, always, when_edited, when_edited_by_jump, when_other_list };
struct event_rule {
  std::uint16_t first, last, key;  // last 0: the first alone
  trigger_rule triggers;
};
static constexpr event_rule event_rules[] = {
    {field_event::none, 0, 0, always},
    {field_event::help, field_event::copy_text, 0, always},
    {field_event::next_page, field_event::previous_page, event_key::page, always},
    {screen_event::idle, 0, event_key::idle, never},
    {screen_event::restart, 0, event_key::restart, never},
    {field_event::press, 0, event_key::click, when_edited},
    {field_event::release, 0, event_key::release, never},
    {field_event::changed, 0, event_key::right_click, never},
    {field_event::caret_moved, 0, 339, never},
    {field_event::pointer_523, 0, 340, never},
    {field_event::pointer_524, 0, 341, never},
    {field_event::double_click, 0, event_key::double_click, when_edited_by_jump},
    {field_event::pointer_509, 0, 326, never},
    {field_event::pointer_525, 0, 376, never},
    {field_event::pointer_526, 0, 377, never},
    {field_event::pointer_527, 0, 378, never},
    {field_event::pointer_528, 0, 379, never},
    {field_event::refresh, 0, 0, always},
    {bar_event::dragged, bar_event::put_back, event_key::scroll, never},
    {screen_event::key_pressed, 0, event_key::any_key, never},
    {field_event::move, 0, event_key::move, never},
    {field_event::open_list, 0, event_key::list, when_other_list},
    {screen_event::list_closed, 0, event_key::list_closed, never},
    {field_event::pointer_move, 0, event_key::pointer, never},
    {screen_event::opened, 0, event_key::opened, never},
    {field_event::wheel_up, 0, event_key::wheel_up, never},
    {field_event::wheel_down, 0, event_key::wheel_down, never},
    {field_event::find, field_event::asked_59, 0, always},
    {60, 0, event_key::hover, never},
};

static const event_rule* rule_of(int event) {
  for (const event_rule& rule : event_rules)
    if (event == rule.first || (event > rule.first && event <= rule.last)) return &rule;
  return nullptr;
}

unsigned key_of_event(int event) {
  const event_rule* rule = rule_of(event);
  return rule ? rule->key : 0;
}

bool binds_key(const PWS* task, int prompt, unsigned key) {
  const char* masks =
      prompt ? occ_text(task->screen_record, ::screen::text::prompt_masks, prompt) : task->screen_lists.masks;
  if (!masks) return false;
  // In the definition all of a prompt's masks are one item.
  const std::string_view all(masks, prompt ? text_length(masks) : std::strlen(masks));
  for (std::size_t at = 0; at < all.size(); at = std::min(all.find_first_of("\xFE\xFF", at), all.size()) + 1)
    if (has_key(static_cast<std::uint32_t>(std::strtoll(masks + at, nullptr, 10)), key)) return true;
  return false;
}

static bool may_trigger(const PWS* task, trigger_rule rule) {
  switch (rule) {
    case always: return true;
    case when_edited: return task->has(flag::changed);
    case when_edited_by_jump: return task->has(flag::changed) && task->has(flag::jump);
    case when_other_list: return task->lbxprompt != task->curprompt;
    default: return false;
  }
}

// A click on another prompt takes the focus along, so that its own functions find themselves current.
static void follow_pointer(PWS* task) {
  if (task->curevent == field_event::press) {
    if (!task->goto_prompt || is_hot_spot_prompt(task, task->goto_prompt)) return;
    task->last_prompt = task->curprompt;
    task->last_line = task->curline;
    task->curprompt = task->goto_prompt;
    task->curline = task->goto_line;
  } else if (task->curevent == field_event::double_click) {
    if (task->goto_prompt) task->curprompt = task->goto_prompt;
    if (task->goto_line) task->curline = task->goto_line;
  }
}

// `key` has begun the pass; a popup of an earlier entry may have taken others since.
static bool answers(PWS* task, std::uint32_t mask, int type, int key) {
  const int event = task->curevent;
  if (!mask) return runs_without_mask(task, type);
  if (type == exit_entries) return has_key(mask, event_key::leave);
  if (type == requested_entries) return has_key(mask, event_key::asked);
  if (type == entry_mode_entries) return has_key(mask, event_key::hover);
  if (type == own_entries) return has_key(mask, key_of_event(event));
  if (task->has(flag::goto_functions) && event != field_event::changed && event != field_event::caret_moved)
    return false;

  if (event >= field_event::enter && event <= field_event::exit_char)
    return mask & event_mask::event(event) || triggered(task, mask);
  if (event == field_event::special_key)
    return has_key(mask, key) || has_key(mask, event_key::any_key) || triggered(task, mask);
  if (event == field_event::refresh && task->has(flag::back_from_child))
    return has_key(mask, event_key::back_from_child);
  if (event == field_event::wheel_up || event == field_event::wheel_down) {
    const std::uint32_t bits =
        event_mask::key(event == field_event::wheel_up ? event_key::wheel_up : event_key::wheel_down);
    return (mask & bits) == bits;
  }
  const event_rule* rule = rule_of(event);
  if (!rule) return false;
  if (type != other_entries && has_key(mask, rule->key)) {
    follow_pointer(task);
    return true;
  }
  return may_trigger(task, rule->triggers) && triggered(task, mask);
}

static bool conditions_hold(const PWS* task, std::uint32_t mask) {
  using namespace event_mask;
  const std::uint32_t asked = mask & (if_changed | if_unchanged | if_filled | if_empty);
  if (!asked) return true;
  return asked & (task->has(flag::changed) ? if_changed : if_unchanged) ||
         asked & (*task->edit_text ? if_filled : if_empty);
}

// Calling --------------------------------------------------------------------------------------------------

// One function of a task runs at a time. The thread that runs it may bring about the next; another one that
// works the task waits until the function has returned. dispatch_busy counts what isn't over.
struct turn_to_run {
  explicit turn_to_run(PWS* t) : task(t), outer(innermost) {
    if (runs_here(t))
      ++t->dispatch_busy;
    else
      wait_until(&t->dispatch_busy, [t] {
        std::uint16_t nobody = 0;
        return t->dispatch_busy.compare_exchange_strong(nobody, 1);
      });
    innermost = this;
  }
  ~turn_to_run() {
    innermost = outer;
    --task->dispatch_busy;
    wake(&task->dispatch_busy);
  }
  turn_to_run(const turn_to_run&) = delete;

 private:
  static bool runs_here(const PWS* task) {
    const turn_to_run* run = innermost;
    while (run && run->task != task) run = run->outer;
    return run;
  }
  static inline thread_local turn_to_run* innermost = nullptr;
  PWS* const task;
  turn_to_run* const outer;
};

// What a running function was told lies in the workspace. It may bring about the next dispatch before it
// returns, and reads its own argument afterwards.
struct call_block {
  call_block(PWS* task, bool nested)
      : task(task),
        module(task->call_module),
        function(task->call_function),
        argument(task->call_argument),
        event(task->curevent),
        text(task->request_text),
        nested(nested) {}
  ~call_block() {
    task->call_module = module;
    task->call_function = function;
    task->call_argument = argument;
    task->curevent = event;
    // A screen to be opened after this one is named there too.
    if (!task->has(flag::reopen)) text_copy_list(task->request_text, nested ? text.c_str() : "", 99);
  }
  PWS* task;
  std::uint16_t module, function, argument, event;
  std::string text;
  bool nested;
};

static void call_function(PWS* task, const binding& entry) {
  const module_export* run = entry.function == run_report_function ? find_export("runner", "basic") : nullptr;
  task->call_module = run ? module_number("runner") : entry.module;
  task->call_function = run ? run->number : entry.function;
  task->call_argument = entry.argument;
  task->popup_word = 0;
  ++task->dispatch_busy;  // until the function returns
  if (exec_prompt_entry(task) && task->reqevent == screen_event::idle) task->idle_goes_on = true;
}

static void open_bound_screen(PWS* task, const binding& entry) {
  const bool grid_keys = task->take(flag::grid_keys), guarded = task->has(flag::hide_amounts);
  constexpr int second_kind = 8;
  screen(opened::by_number | (entry.function == open_screen_function ? 0 : second_kind), 1, entry.argument,
         "");
  PutPWS(task);
  if (grid_keys) task->raise(flag::grid_keys);
  if (guarded) task->raise(flag::hide_amounts);
}

static void run_entry(PWS* task, const binding& entry) {
  const bool opens_screen =
      entry.function == open_screen_function || entry.function == open_screen_function_2;
  {
    const dc_yield rest(task->dc_lock);
    std::optional<turn_to_run> own;  // a screen may stay open for long: nobody waits for that
    if (!opens_screen) own.emplace(task);
    const call_block outer(task, task->dispatch_busy > (own ? 1 : 0));
    const pass_scope its_own(task, all_entries);  // what the function brings about is of the usual kind
    if (!entry.text.empty() || outer.nested) text_copy_list(task->request_text, entry.text.c_str(), 99);
    if (opens_screen)
      open_bound_screen(task, entry);
    else
      call_function(task, entry);
  }
  if (opens_screen && !task->has(flag::closed)) loadpmtfuncs(task->screen_record);
}

// Passes ---------------------------------------------------------------------------------------------------

// A program that fills a screen has nobody who could answer.
static bool user_has_changed(const PWS* task) {
  return task->has(flag::changed) && task->reqevent != screen_event::key_pressed &&
         !task->has(flag::entry_mode) && !task->has(flag::driven);
}

// Some fields may only be changed with the supervisor's password, which is asked for once. Refused, the text
// is as it was.
static bool change_allowed(PWS* task) {
  static thread_local bool asking = false;
  const prompt_entry* p = task->entry(task->curprompt);
  const bool is_guarded = p && p->flags2 & prompt_flag2::needs_supervisor;
  if (!is_guarded || asking || task->change_granted || !user_has_changed(task)) return true;
  const std::uint16_t asked = task->reqevent, event = task->curevent, key = task->last_key;
  asking = true;
  task->change_granted = ask_supervisor();
  asking = false;
  task->reqevent = asked;
  task->curevent = event;
  task->last_key = key;
  if (task->change_granted) {
    task->raise(flag::changed);
    return true;
  }
  take_back_text(task);
  task->lower(flag::changed);
  task->stop_word = 1;
  task->reqevent = field_event::enter;
  return false;
}

// These are dispatched as they are asked for, also while keys turn pages.
static void take_event(PWS* task) {
  const int event = task->reqevent;
  using namespace field_event;
  if (one_of(event,
             {none, screen_event::restart, press, release, changed, caret_moved, pointer_525, pointer_526,
              pointer_527, refresh, move, screen_event::list_closed, pointer_move, screen_event::opened}) ||
      (event == enter && !task->curevent))
    task->curevent = event;
}

static bool selects(PWS* task, const binding& entry, int type, int first_event, int key) {
  for (;;) {
    if (task->reqevent && task->curevent && !task->has(flag::page_keys)) task->curevent = task->reqevent;
    if (answers(task, entry.mask, type, key) && conditions_hold(task, entry.mask)) return true;
    if (!task->has(flag::page_keys)) return false;
    if (task->curevent == task->reqevent) break;
    task->curevent = task->reqevent;
  }
  task->curevent = first_event;
  return false;
}

static int run_entries(PWS* task, const std::vector<binding>& entries, int type, bool& nothing_ran) {
  nothing_ran = true;
  if (task->has(flag::no_functions)) return 1;
  if (task->has(flag::hold)) {
    const dc_yield rest(task->dc_lock);
    wait_until(&task->repaint_flags, [&] { return !task->has(flag::hold) || global.shutdown_state; });
  }
  if (task->reqevent == screen_event::idle)
    task->curevent = screen_event::idle;
  else if (!change_allowed(task))
    return 1;
  else
    take_event(task);
  if (task->stop_word || (task->curevent == field_event::refresh && !task->has(flag::refresh_pass) &&
                          !task->has(flag::back_from_child)))
    return 1;

  const int first_event = task->curevent, key = task->input.exit_key;
  bool last_ran = false;
  for (const binding& entry : entries) {
    if (task->stop_word) break;
    last_ran = entry.function && selects(task, entry, type, first_event, key);
    if (last_ran) {
      do {
        run_entry(task, entry);
        nothing_ran = false;
        if (task->has(flag::closed)) return 0;
      } while (task->take(flag::repeat_entry));
      if (task->take(flag::end_pass)) {
        task->pass_stopped = true;
        return 1;
      }
    }
    if (type == first_entry) break;
  }
  if (task->reqevent == field_event::pointer_move && !last_ran)
    if (prompt_entry* p = task->entry(task->has(flag::idle_on_first) ? 1 : std::max<int>(task->curprompt, 1)))
      p->notice |= 1;
  return 1;
}

bool binds_key(const event_lists& lists, unsigned code) {
  for (const char* item = lists.masks; item; item = list_next(item)) {
    const auto mask = static_cast<std::uint32_t>(num_text_to_long(item));
    if (mask & event_mask::key_coded && event_mask::key_of(mask) == code) return true;
  }
  return false;
}

int pmtfunc(const event_lists& lists, int type, bool* nothing_ran) {
  bool none;
  return run_entries(current_pws(), entries_of(lists), type, nothing_ran ? *nothing_ran : none);
}

int prompt_pass(bool* nothing_ran) {
  const PWS* task = current_pws();
  return pmtfunc(task->prompt_lists, task->dispatch_type, nothing_ran);
}

int screen_pass(bool* nothing_ran) {
  const PWS* task = current_pws();
  return pmtfunc(task->screen_lists, task->dispatch_type, nothing_ran);
}

int global_pass(bool* nothing_ran) {
  return pmtfunc({global.global_modules, global.global_functions, global.global_arguments,
                  global.global_argument_texts, global.global_masks},
                 all_entries, nothing_ran);
}

// The entries that carry a mark run whatever the event is, but for those that happen by themselves.
template <class Selects>
static int marked_entries(PWS* task, const event_lists& lists, Selects marked) {
  for (binding& entry : entries_of(lists)) {
    if (!marked(entry.mask)) continue;
    entry.mask = 0;
    bool none;
    if (!run_entries(task, {entry}, all_entries, none)) return 0;
  }
  return 1;
}

static int marked_entries(const event_lists& lists, std::uint32_t bit) {
  return marked_entries(current_pws(), lists, [bit](std::uint32_t mask) { return mask & bit; });
}

int start_pass() { return marked_entries(current_pws()->screen_lists, event_mask::screen_start); }
int end_pass() { return marked_entries(current_pws()->screen_lists, event_mask::screen_end); }
int entry_pass() {
  const PWS* task = current_pws();
  return marked_entries(task->prompt_lists, event_mask::entry) &&
         marked_entries(task->screen_lists, event_mask::entry);
}

int sreentryfnc(PWS* task) {
  const flag_scope pass(task, flag::refresh_pass);
  return marked_entries(task, task->screen_lists,
                        [](std::uint32_t mask) { return has_key(mask, event_key::back_from_child); });
}

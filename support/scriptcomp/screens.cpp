// What programs do with screens and with the user: rights, messages, prompts, other screens.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "calltable/calltable.h"
#include "corekit/corekit.h"
#include "keyin/keyin.h"
#include "launch_screen.h"
#include "program.h"
#include "prompt_entry.h"
#include "rightskit/rightskit.h"
#include "runner/runner.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
#include "station/station.h"
#include "textops/textops.h"

// What waits for the user ----------------------------------------------------------------------------------

// After a cancel nothing keeps the user any longer.
static bool may_wait(zex_program& p) {
  look_for_cancel(p);
  return !p.halted && !p.cancelled;
}

static zex_value msg_window(zex_program& p, const node& n) {
  const std::string text = text_of(p, n.parts[0]).substr(0, zex_text_room);
  if (may_wait(p)) show_alert(alert::plain, text.c_str());
  return 0;
}

static zex_value wait_a_while(zex_program& p, const node& n) {
  constexpr int longest_ms = 3'600'000, between_looks = 50;
  for (int left = clamped(p, n.parts[0], 0, longest_ms); left > 0 && may_wait(p); left -= between_looks)
    if ((p.steps_left -= between_looks * 1000) > 0) delay_ms(std::min(left, between_looks));
  return 0;
}

// Another screen has the keys meanwhile. Ctrl+Break there is meant for the program too.
static void hand_over(zex_program& p, const std::function<void()>& to_others) {
  const int breaks = breaks_pressed();
  if (may_wait(p)) to_others();
  if (breaks_pressed() != breaks) cancel(p);
}

// screen(mode, all databases, number, name). Screens are opened by name or number, never by an address.
static zex_value open_screen(zex_program& p, const node& n) {
  const bool by_name = whole_of(p, n.parts[0]) & opened::by_name;
  const int all = whole_of(p, n.parts[1]) != 0, number = clamped(p, n.parts[2], 0, UINT16_MAX);
  const std::string name = text_of(p, n.parts[3]);
  hand_over(p, [&] { screen_zex(by_name ? opened::by_name : opened::by_number, all, number, name.c_str()); });
  return 0;
}

// Screens that it doesn't wait for take the keys, and with them the means to cancel it.
static bool may_leave_open(zex_program& p) {
  constexpr int most_screens = 10;
  if (++p.screens_left_open > most_screens) halt(p, "too many screens are opened");
  return !p.halted;
}

static zex_value launch_other(zex_program& p, const node& n) {
  const std::string name = text_of(p, n.parts[0]);
  const int report = whole_of(p, n.parts[1]) != 0, wait = whole_of(p, n.parts[2]) != 0;
  if (!wait && !may_leave_open(p)) return 0;
  hand_over(p, [&] { launch(name.c_str(), report, wait); });
  return 0;
}

static zex_value call_by_name(zex_program& p, const node& n) {
  const std::string module = text_of(p, n.parts[0]), name = text_of(p, n.parts[1]),
                    text = as_typed(text_of(p, n.parts[2]));
  const module_export* wanted = find_export(module.c_str(), name.c_str());
  if (!wanted || !works_here(module_number(module.c_str()), wanted->number)) return 1;
  if (!text_compare_nocase(wanted->name, "launch") || !text_compare_nocase(wanted->name, "basic"))
    if (!may_leave_open(p)) return 1;
  int failed = 1;
  hand_over(p, [&] { failed = call_export(module.c_str(), name.c_str(), text.c_str()); });
  return failed;
}

// Prompts --------------------------------------------------------------------------------------------------

static const prompt_entry* prompt_here(int number) {
  const PWS* task = current_pws();
  return task->work_record && is_valid(task->screen_record) ? task->entry(number) : nullptr;
}

static void repaint(int number) {
  if (prompt_here(number) && current_pws()->output_dc) prompt(prompt_op::all_data, number);
}

// Whoever types nothing on a launch screen, or one of these, wants no record left out by it.
static int left_open(const std::string& typed) {
  constexpr const char* words[] = {"", "(ALL)", "(FIRST)", "(LAST)"};
  return std::ranges::count(words, in_capitals(trimmed(typed))) != 0;
}

// Only on screens that are made for programs. A module's screen has its own rules of who may change what.
static const prompt_entry* own_prompt(int number) {
  for (const char* item = current_pws()->screen_lists.modules; item && *item; item = list_next(item))
    if (num_text_to_short(item) == module_number("runner")) return prompt_here(number);
  return nullptr;
}

static void put_prompt(int number, const char* text) {
  if (own_prompt(number)) show_progress(number, text);
}

// A date prompt takes a day number too.
static void fdput(std::int64_t, int number, int occurrence, const std::string& text) {
  constexpr int most_lines = 1000;
  const prompt_entry* entry = own_prompt(number);
  if (!entry || occurrence < 0 || occurrence > most_lines) return;
  const auto day = entry->flags & prompt_flag::date ? day_number_in(text) : std::nullopt;
  char date[20];
  occ_put_text(0, number, occurrence, !day ? text.c_str() : *day ? date_day_to_mmddyyyy(*day, date) : "");
}

template <void (*change)(int)>
static void change_line(int line) {
  if (own_prompt(current_pws()->curprompt) && line > 0 && line <= INT16_MAX) change(line);
}

static zex_value put_scr_pmt(zex_program& p, const node& n) {
  const int number = clamped(p, n.parts[0], -INT16_MAX, INT16_MAX);
  std::array<std::string, launch_prompt_texts> texts;
  for (std::size_t k = 0; k < texts.size(); ++k) texts[k] = text_of(p, n.parts[k + 1]);
  const bool names_record = n.parts.size() > texts.size() + 1;
  if (!put_launch_prompt(std::abs(number), texts, names_record ? text_of(p, n.parts.back()) : "")) {
    fault(p, "this screen takes no such prompt");
    return 0;
  }
  if (number < 0) finish_launch_screen(-number);
  return 0;
}

// Documents ------------------------------------------------------------------------------------------------

static const char* filed_number(int which) { return current_pws()->filed_number[which == 2]; }

// Whoever is limited to his own documents sees those of a salesman who lists him among his search names.
static int may_see(std::uint32_t areas, int function, mlDMA salesman) {
  const flag_scope quiet(current_pws(), flag::quiet);
  return !user_has_right(areas, function, may::own_salesman_only) || lists_user(0, salesman);
}

// Purchase orders of seed and floral firms do. Standard ones name where their vendor is paid.
static int orders_name_place() { return seed_mode() || floral_mode(); }

static int sells_flowers() { return floral_mode(); }

static std::uint16_t day_due(const std::string& terms_code, std::uint16_t day) {
  terms_block terms{};
  char text[100], date[20];
  terms_text(0, terms_code.substr(0, 99).c_str(), &terms, text, sizeof text);
  due_date(&terms, date_day_to_mmddyyyy(day, date));
  return date_text_to_day(date);
}

[[maybe_unused]] static const bool bound[] = {
    zex_bind("mod_ok", user_has_module),
    zex_bind("priv_ok", user_has_right),
    zex_bind("unhelp", unhelp),
    zex_bind("repaint", repaint),
    zex_bind("fdput", fdput),
    zex_bind("put_prompt", put_prompt),
    zex_bind("put_scr_title", put_launch_title),
    zex_bind("pop_ovl_screen", pop_ovl_screen),
    zex_bind("CreateCoupledZEX", change_line<CreateCoupledZEX>),
    zex_bind("DupCoupledZEX", change_line<DupCoupledZEX>),
    zex_bind("filed_number", filed_number),
    zex_bind("left_open", left_open),
    zex_bind("may_see", may_see),
    zex_bind("orders_name_place", orders_name_place),
    zex_bind("sells_flowers", sells_flowers),
    zex_bind("day_due", day_due),
};

const std::vector<own_function> screen_functions = {
    {"MSG_WINDOW", zex_type::none, 1, 1, msg_window},
    {"PAUSE", zex_type::none, 1, 1, wait_a_while},
    {"SCREEN", zex_type::none, 4, 4, open_screen},
    {"SCREEN_ZEX", zex_type::none, 4, 4, open_screen},
    {"LAUNCH", zex_type::none, 3, 3, launch_other},
    {"CALL_EXPORT", zex_type::word, 3, 3, call_by_name},
    {"PUT_SCR_PMT", zex_type::none, launch_prompt_texts + 1, launch_prompt_texts + 2, put_scr_pmt},
};

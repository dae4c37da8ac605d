// What all forms do alike: opening, filing, leaving, and their look-ups.
#include "setup.h"
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "exports.h"
#include "get/common.h"
#include "get/named_accounts.h"
#include "global_record.h"
#include "levycalc/levycalc.h"
#include "platform/heaps.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "screen/forms.h"
#include "tables/gl.h"
#include "textops/textops.h"

namespace {

// Runs whichever form belongs to the task's screen: opening, filing, leaving and the look-ups in
// its fields. ini finds the form by the screen's name and keeps it in this block, together with an
// empty record. show_form fills the screen and copies it into that record, and as_shown,
// is_changed and may_abandon compare with the copy later. So none of them may be called before ini
// has set the block. The checks further down return false after a message, which lets a form's
// filing end with them.
struct setup_block {
  const form* is;
  record_buffer* shown;  // the screen's record as it was put up
};

setup_block& block() { return *static_cast<setup_block*>(current_pws()->module_blocks[M_SETUP]); }

int ini() {
  PWS* const task = current_pws();
  for (const form* f :
       {&users_form, &password_form, &defaults_form, &settings_form, &period_form, &series_form, &rates_form,
        &taxes_form, &station_form, &preferences_form, &pay_taxes_form, &wage_codes_form, &treatments_form,
        &codes_form, &card_accounts_form, &commission_form, &seed_lists_form, &fields_form, &own_menu_form}) {
    // The comparison gives 0 for equal names, so this passes over forms of other names and the one
    // that isn't allowed. When none is left, the screen closes.
    if (text_compare_nocase(f->screen, task->screen_name) || !f->allowed()) continue;
    task->module_blocks[M_SETUP] = heap_alloc(task->private_heap, sizeof(setup_block));
    // Has to come before show_form, which copies the screen into the record that is made here.
    block() = {f, rctmp()};
    show_form(f->show);
    return 0;
  }
  return popscreen();
}

// The right is asked for again, as it may have been taken away while the screen stood open. A form
// that returns false keeps its screen.
int file() {
  const form& f = *block().is;
  return f.allowed() && !ck_required() && f.file() ? popscreen() : 0;
}

int quit() { return popscreen_if(may_abandon()); }

// For lists whose lines have their titles: none is inserted, copied or deleted.
int keep_lines() {
  std::uint16_t& event = current_pws()->reqevent;
  for (const std::uint16_t e :
       {field_event::insert_line, field_event::delete_line, field_event::copy_line, field_event::copy_text})
    if (event == e) {
      event = field_event::none;
      current_pws()->raise(flag::jump);
    }
  return 0;
}

// What the look-up refuses leaves the field without a record.
void look_up_in_field(const std::function<mlDMA()>& find) {
  PWS* const task = current_pws();
  const field here{task->curprompt};
  if (task->reqevent == field_event::esc) return;
  const bool listed = get::star_typed(task, 0);
  // An emptied field isn't looked up and loses its link below. A star from which nothing was
  // picked is taken back instead, and the link stays.
  const mlDMA found = *task->edit_text || listed ? find() : 0;
  if (!found && listed) return get::take_star_back(task);
  here.put_link(found, std::max<int>(task->curline, 1));
}

int account() {
  const PWS* const task = current_pws();
  const field here{task->curprompt}, name{static_cast<std::uint16_t>(find_label("ACNAME"))};
  const int line = std::max<int>(task->curline, 1);
  look_up_in_field([] { return getgl(look_up::empty_ok | look_up::no_box, nullptr); });
  name.put(name_of_account(here.link(line)), line);
  return 0;
}

int name() {
  look_up_in_field([] { return getnam(look_up::empty_ok | look_up::no_box, name_kind::any); });
  return 0;
}

constexpr module_export exports[] = {
    {1, "ini", ini},
    {2, "file", file},
    {3, "quit", quit},
    {4, "account", account},
    {5, "name", name},
    {6, "user", take_user},
    {7, "step_user", step_user},
    {8, "new_user", new_user},
    {9, "delete_user", delete_user},
    {10, "right", take_right},
    {11, "whole_line", whole_line},
    {12, "option", explain_option},
    {13, "next_month", next_month},
    {14, "try_scale", try_scale},
    {15, "keep_lines", keep_lines},
    {16, "tax_table", take_tax_table},
    {17, "next_tax_year", next_tax_year},
    {18, "take_screen", take_screen},
    {19, "restore_screen", restore_screen},
};
constexpr module_table table{"setup", exports, std::size(exports)};

}

extern "C" [[gnu::visibility("default")]] const module_table* module_exports() { return &table; }

bool is_administrator() { return user_has_right(area::administrator, 0, may::special); }

void warn_of_missing_password() {
  if (!supervisor_password_set(0))
    show_alert(alert::plain,
               "There is no supervisor password yet, so nobody will be asked for it.\n"
               "F7 in System Defaults sets it.");
}

std::string trimmed_text(field f, int line) { return trimmed(f.text(line)); }

int lines_of(std::initializer_list<const char*> labels) {
  int most = 0;
  for (const char* label : labels) most = std::max(most, at(label).lines());
  return most;
}

// The copy is made after the filling, so what the program put there itself is no change. A filling
// may call this again, as show_user does: the outer copy then comes last and holds the same
// screen.
void show_form(const std::function<void()>& fill) {
  rcclr(0);
  fill();
  rccpy(0, block().shown);
  current_pws()->lower(flag::changed);
}

field as_shown(field f) { return f.in(block().shown); }

// Compares the texts just as they stand. Another record linked under the same text is not noticed.
bool is_changed(field f, int line) { return f.text(line) != as_shown(f).text(line); }

bool may_abandon() {
  return may_abandon_form(block().shown, {"USER", "TABLE", "SCREEN"});  // a name alone is nothing to lose
}

bool refuse(const std::string& why, field where, int line) {
  show_alert(alert::plain, why.c_str());
  where.go(line);
  return false;
}

bool typed_account(field f, int line, composite_account* out) {
  *out = {};
  const std::string text = trimmed_text(f, line);
  if (text.empty()) return true;
  const std::string why = get::why_not_postable(text, out);
  return why.empty() || refuse(why, f, line);
}

// The record is held until the whole expression is worked out, so the pointer from get() is good
// while the flags are read.
bool is_account_with(mlDMA account, std::uint32_t flag) {
  return fixed_int(record_ptr(rcred(0, account)).get(), gl::fixed::flags) & flag;
}

std::string name_of_account(mlDMA account) {
  return text_in(record_ptr(rcred(0, account)).get(), gl::text::name);
}

// Only a changed state is measured, so a longer one that was there before doesn't keep the rest
// from being filed.
bool is_short_state(field f, int line) {
  constexpr std::size_t longest = 3;  // as some countries have it
  return !is_changed(f, line) || trimmed_text(f, line).size() <= longest ||
         refuse("A state has two letters, such as IA.", f, line);
}

bool is_sales_tax_rate(field f, int line) {
  constexpr amount least_tax_rate = 1000;  // 0.1: hardly any is below, but "0.06" is typed for six percent
  const amount rate = f.number(line);
  // With 1000 for 0.1, a typed 0.06 is 600 and is refused, while 6 is 60000 and passes. Zero
  // passes too, and so does a small rate that was there already.
  if (rate > 0 && rate < least_tax_rate && is_changed(f, line))
    return refuse("Six percent are typed as 6, not as 0.06.", f, line);
  return (rate >= 0 && rate <= highest_tax_rate) ||
         refuse("A tax rate lies between 0 and 65 percent: no invoice takes more.", f, line);
}

bool is_date_or_empty(field f, int line) {
  return f.empty(line) || day_in(0, f, line) || refuse("This is no date.", f, line);
}

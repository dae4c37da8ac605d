// What modules do with the prompts of the screen that they run on.
#include <utility>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "keyin/keyin.h"
#include "painter.h"
#include "platform/code_page.h"
#include "platform/drawing.h"
#include "prompt_entry.h"
#include "prompt_table.h"
#include "screen.h"
#include "tables/screen.h"
#include "textops/textops.h"
#include "workspace.h"

using columns = ::screen::text;
static global_record& global = *get_global_record();

// Where the cursor and the highlight bar are, put back at the end of the scope.
struct kept_place {
  // Pages, flags and contents aren't kept: a page turned within the scope stays turned.
  explicit kept_place(PWS* task)
      : task(task),
        prompt(task->curprompt),
        bar_prompt(task->bar_prompt),
        bar_line(task->bar_line),
        line(task->curline) {}
  ~kept_place() {
    task->curprompt = prompt;
    task->curline = line;
    task->bar_prompt = bar_prompt;
    task->bar_line = bar_line;
  }
  PWS* task;
  std::uint16_t prompt, bar_prompt, bar_line;
  std::int16_t line;
};

// Painting -------------------------------------------------------------------------------------------------

constexpr int whole_prompt = paint::label | paint::data;
constexpr int current_line = paint::data | paint::current | paint::one_line | paint::group_pass;

// Data goes before label if both are asked for, and an operation that names neither paints both.
static int parts_of(std::uint32_t operation) {
  return operation & prompt_op::data    ? paint::data
         : operation & prompt_op::label ? paint::label
                                        : whole_prompt;
}

static void paint_screen(PWS* task, std::uint32_t operation) {
  int mode = parts_of(operation);
  if (operation & prompt_op::normal) mode |= paint::group_pass;
  // Together with whole_screen, hide doesn't hide anything; it asks for the defaults to be
  // painted.
  if (task->take(flag::defaults_wanted) || operation & prompt_op::hide) mode |= paint::defaults;
  scrndspl(mode);
}

static void paint_all_data(PWS* task) {
  if (!task->output_dc) return;
  scrndspl(paint::data);
  const prompt_entry* current = task->entry(task->curprompt);
  if (!current || !current->group_head || task->has(flag::group_repaint)) return;
  task->shown_group = 0;
  display_prompt(current_line);
}

// Paints the data of the other columns in the list, leaving out the prompt itself and the bars.
// Each pass puts the cursor back before the next. A prompt outside a list has head 0, and the loop
// doesn't run.
static void paint_group(PWS* task, int prompt) {
  const int head = task->entry(prompt)->group_head;
  for (int n = head; head && n <= task->maxprompt && task->entry(n)->group_head == head; ++n) {
    if (n == prompt || is_scroll_bar(*task->entry(n))) continue;
    const kept_place place(task);
    task->curprompt = n;
    task->curline = 0;
    display_prompt(paint::data | paint::group_pass);
  }
}

static void paint_prompt(PWS* task, std::uint32_t operation, int prompt) {
  using namespace prompt_op;
  const prompt_entry& target = *task->entry(prompt);
  const prompt_entry* current = task->entry(task->curprompt);
  int mode = parts_of(operation);
  if (operation & current_look) mode |= paint::current;
  if (operation & hot_look) mode |= paint::lines_only;
  // bar_prompt holds the head of the list that has the bar. If both the cursor and the target are
  // in that list, the target is painted in its current look before the bar is taken away below.
  if (operation & without_bar && task->bar_prompt && current && current->group_head == task->bar_prompt &&
      target.group_head == task->bar_prompt)
    mode |= paint::current;
  if (operation & group_pass) mode |= paint::group_pass | paint::one_line;
  if (operation & with_group) paint_group(task, prompt);
  {
    const kept_place place(task);
    // The cursor's line belongs to another prompt and may not exist in this one, so the first is
    // used. In a group pass the line is the same across the columns and is kept.
    if (prompt != task->curprompt && task->curline && !(operation & group_pass)) task->curline = 1;
    task->curprompt = prompt;
    display_prompt(mode);
    // Within the scope, so that the bar is drawn with the target as the current prompt. The call
    // after the scope works from the cursor's own place again.
    if (operation & with_group) hi_lo_bar(1, 0);
  }
  if (operation & without_bar) hi_lo_bar(0, 0);
}

// Changing a prompt ----------------------------------------------------------------------------------------

static void change_flag(PWS* task, int prompt, std::uint64_t bit, bool on) {
  // Flags are kept in the definition as a decimal number in text, so a change reads, alters and
  // writes it: bit 2 added to "5" gives "7". The table entry still has the old flags until
  // read_again runs or the caller sets them.
  const std::uint64_t before = text_to_int64(occ_text(task->screen_record, columns::flags, prompt));
  char text[24];
  int64_to_text(on ? before | bit : before & ~bit, text, 23);
  occ_put_text2(task->screen_record, columns::flags, prompt, text);
}

static void read_again(PWS* task, int prompt) {
  const std::uint16_t current = std::exchange(task->curprompt, prompt);
  prompt_entry& p = *task->entry(prompt);
  // A copy is needed, because p refers to the live entry that is about to be read anew.
  // keep_presence then has the state from before to work with.
  const prompt_entry was = p;
  pokescreenarrays(task->screen_record);
  task->curprompt = current;
  keep_presence(p, was);
}

static bool change_flags(PWS* task, std::uint32_t operation, int prompt) {
  static constexpr struct {
    std::uint32_t set, clear, bit;
  } changes[] = {
      {prompt_op::display_only, prompt_op::editable, prompt_flag::display_only},
      {prompt_op::only_by_jump, prompt_op::by_steps, prompt_flag::only_by_jump},
      {prompt_op::highlight, prompt_op::no_highlight, prompt_flag::highlight},
  };
  bool any = false;
  for (const auto& change : changes) {
    // If an operation carries both bits of a pair, the one that sets wins.
    if (!(operation & (change.set | change.clear))) continue;
    change_flag(task, prompt, change.bit, operation & change.set);
    any = true;
  }
  // Reading again once after all changes is enough, as each is already in the definition.
  if (any) read_again(task, prompt);
  return any;
}

static void show(PWS* task, int prompt) {
  if (task->bar_state) hi_lo_bar(0, 0);
  prompt_entry& p = *task->entry(prompt);
  p.flags &= ~prompt_flag::hidden;
  // The hidden flag is cleared before this test, so a prompt on another page is ready when that
  // page comes. Page 0 isn't held back, and a page_byte of 0 counts as the first page.
  const int page = ck_whichpage(prompt);
  if (page && page != std::max<int>(task->page_byte, 1)) return;  // it shows with its page
  if (p.hidden) p.hidden = 255;
  const kept_place place(task);
  task->curprompt = prompt;
  task->curline = 1;
  display_prompt(whole_prompt | paint::show);
}

static void hide(PWS* task, int prompt) {
  prompt_entry& p = *task->entry(prompt);
  p.flags |= prompt_flag::hidden;
  // The exchange lets only the first hiding wipe the area; hiding a prompt that is already at 1
  // paints nothing.
  if (std::exchange(p.hidden, 1) != 1) VanishPrompt(prompt);
}

// The common way in for painting and changing prompts. Whole screen and all data are dealt with
// first and need no single prompt. For one prompt, flags change first, then hiding and showing,
// and painting comes last, so that it shows the new state.
void prompt(std::uint32_t operation, int prompt) {
  using namespace prompt_op;
  PWS* task = current_pws();
  if (!(operation & known) || !task->maxprompt || prompt > task->maxprompt) return;
  // Callers such as set_thumb_position and VanishPrompt already hold this lock when they come
  // here, so it must allow the same thread in again.
  const lock_scope painting(task->dc_lock);
  const flag_scope metric(task, flag::metric_hold);
  if (operation & whole_screen) return paint_screen(task, operation);
  if (operation & all_data && !(operation & (data | label))) return paint_all_data(task);
  if (!task->entry(prompt)) return;

  bool done = change_flags(task, operation, prompt);
  if (operation & prompt_op::hide) {
    done = true;
    ::hide(task, prompt);
  }
  if (operation & prompt_op::show) {
    done = true;
    ::show(task, prompt);
  }
  // Changes above are made even without anything to paint on, so they aren't lost.
  if (!task->output_dc) return;  // the screen will be painted as it is then
  if (operation & (current_look | normal | data | label))
    paint_prompt(task, operation, prompt);
  else if (!done)
    redisplay();
}

void show_prompt(int n) { prompt(prompt_op::show, n); }
void hide_prompt(int n) { prompt(prompt_op::hide, n); }

// State 1 hides and other values show. Whichever way it goes, the caller gets its own state back,
// also when the prompt doesn't exist or is already as wanted.
int vanish(int n, int state) {
  PWS* task = current_pws();
  prompt_entry* p = n <= task->maxprompt ? task->entry(n) : nullptr;
  if (!p) return state;
  const bool hidden = state == 1;
  if (hidden == is_hidden_for_good(*p)) return state;
  // The definition is changed along with the table, so a later reading of it doesn't bring the old
  // state back.
  occ_put_text2(task->screen_record, columns::hidden, n, hidden ? "1" : "0");
  change_flag(task, n, prompt_flag::hidden, hidden);
  prompt(hidden ? prompt_op::hide : prompt_op::show, n);
  return state;
}

// The smallest box around label and data: a label at x 10, 30 wide, and data at x 50, 40 wide,
// give x 10 and a width of 80. An empty box is left out, as it would stretch the area to its
// corner.
static box covered_by(const PWS* task, const prompt_entry& p) {
  const prompt_descriptor &a = p.patch, &b = p.mask;
  const auto whole = [](const prompt_descriptor& d) { return box{d.x, d.y, d.width, d.depth}; };
  if (task->has(flag::vanish_mask) || !a.width || !a.depth) return whole(b);
  if (task->has(flag::vanish_patch) || !b.width || !b.depth) return whole(a);
  const int left = std::min(a.x, b.x), top = std::min(a.y, b.y);
  return {left, top, std::max(a.x + a.width, b.x + b.width) - left,
          std::max(a.y + a.depth, b.y + b.depth) - top};
}

// What lies under a prompt is whatever the rest of the screen paints there.
void VanishPrompt(int n) {
  PWS* task = current_pws();
  prompt_entry* p = task->entry(n);
  // The whole screen is painted below, and the vanishing flag keeps that from starting another
  // wipe inside this one.
  if (!p || !task->task_window || !task->output_dc || task->has(flag::vanishing)) return;
  const flag_scope running(task, flag::vanishing);
  const lock_scope painting(task->dc_lock);
  const bool data_only = task->has(flag::vanish_mask);
  // Marked as hidden before the painting, so that the screen is drawn without this prompt.
  p->flags |= prompt_flag::hidden;
  p->hidden = 1;
  const box area = covered_by(task, *p);
  if (area.width > 0 && area.depth > 0 && !task->has(flag::painting_stopped)) {
    // Painting the whole screen may alter the repaint marks, though only the clipped area is
    // really drawn. Putting them back keeps repaints that are still due elsewhere.
    std::vector<std::uint32_t> marks(std::begin(task->repaint_bitmap), std::end(task->repaint_bitmap));
    const clip_scope clip(task->output_dc);
    set_clip(task->output_dc, nullptr);
    clip_to(task->output_dc, area);
    prompt(prompt_op::whole_screen, 0);
    std::copy(marks.begin(), marks.end(), task->repaint_bitmap);
  }
  if (!data_only) return;
  // With vanish_mask only the data was to go from the picture; the prompt itself stays in use and
  // isn't left hidden.
  p->flags &= ~prompt_flag::hidden;
  p->hidden = 0;
}

static void paint_line(int mode, int prompt, int line) {
  PWS* task = current_pws();
  const lock_scope painting(task->dc_lock);
  // Only the cursor's prompt and line are put back. Unlike kept_place, this leaves the place of
  // the bar as the painting has set it.
  const std::uint16_t current = std::exchange(task->curprompt, prompt);
  const std::int16_t before = std::exchange(task->curline, line);
  display_prompt(mode);
  task->curprompt = current;
  task->curline = before;
}

void hilite(int prompt, int line) {
  current_pws()->bar_line = 0;
  paint_line(current_line, prompt, line);
}

void lolite(int prompt, int line) { paint_line(current_line | paint::lit, prompt, line); }

void blankscreen() { current_pws()->blank_next = true; }

// Meanwhile VanishPrompt still marks a prompt as hidden but leaves the picture as it is.
void stop_painting() { current_pws()->raise(flag::painting_stopped); }

void start_painting() { current_pws()->lower(flag::painting_stopped); }

void paint_invalid() {}  // a window always has its whole picture

int force_paint_invalid() {
  PWS* task = current_pws();
  if (task->has(flag::end_screen)) return 1;
  if (task->has(flag::system_closing) || global.shutdown_state == 3) return 1;
  // Stale tables are renewed before the painting that reads them. A result of 1 means that the
  // screen or the system is ending and nothing was painted.
  if (task->take(flag::prompts_stale)) nullscreenarrays(task->screen_record);
  prompt(prompt_op::whole_screen, 0);
  return 0;
}

// Moving ---------------------------------------------------------------------------------------------------

void to_last_prompt() {
  PWS* task = current_pws();
  if (!task->last_prompt) return;
  // Going back to the prompt where the cursor already is would lead nowhere, so it goes to the
  // first, and a jump that was pending is dropped.
  if (task->last_prompt == task->curprompt) {
    task->curprompt = 1;
    task->goto_prompt = 0;
    task->lower(flag::jump);
    return;
  }
  task->curprompt = task->last_prompt;
  task->curline = task->last_line;
  task->raise(flag::jump);
  // Raised with the jump so that last_line counts too, not just the prompt.
  task->raise(flag::keep_line);
}

int popscreen() {
  PWS* task = current_pws();
  task->raise(flag::end_screen);
  task->label_colours = 0;
  task->pressed_keys = 0;  // what was typed ahead stays, for the screen behind
  return task->buttondown;
}

// The letter by which a menu entry is chosen: the first that can be typed.
static char hot_letter(const char* text) {
  // Signs and blanks before the first letter or digit are passed over: "- file" gives F. Without a
  // usable character the result is 0, which can't match a typed letter in menu().
  for (; *text && *text != 0xFF; ++text) {
    const unsigned char c = *text;
    if ((c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c >= 0xC0)
      return upper_case[c];
  }
  return 0;
}

void menu() {
  PWS* task = current_pws();
  const char letter = upper_case[static_cast<unsigned char>(*task->edit_text)];
  // An entry can name a further letter in braces: "E{x}it" answers to both E and X.
  const char braced[] = {'{', letter, '}', 0};
  const int from = task->curprompt, count = task->maxprompt;
  // The typed letter is only a choice, not contents, so it is taken out before the cursor leaves.
  occ_put_text(0, from, 0, "");
  *task->edit_text = 0;
  task->raise(flag::jump);
  for (int step = 1; letter && step <= count; ++step) {
    // The search starts behind the current entry and comes round to it last: from 3 of 5 it goes
    // 4, 5, 1, 2, 3. Typing the same letter again thus steps through all entries that share it.
    const int n = (from + step - 1) % count + 1;
    const prompt_entry& p = *task->entry(n);
    constexpr std::uint32_t passed_over =
        prompt_flag::highlight | prompt_flag::hot_spot | prompt_flag::display_only;
    if (p.hidden == 1 || p.flags & (prompt_flag::hidden | passed_over)) continue;
    const char* text = occ_text(task->screen_record, columns::patch_text, n);
    if (hot_letter(text) != letter && !text_find_nocase(text, braced)) continue;
    task->curprompt = n;
    task->curline = 1;
    prompt(prompt_op::current_look, n);
    return;
  }
}

// Contents -------------------------------------------------------------------------------------------------

static bool has_default(const char* text) { return *text && *text < 0xFE; }

// Texts in square brackets of one letter, and those that begin with [#, are told to the modules.
static bool for_modules(const char* text) {
  return (text[0] == '[' && text[1] == '#') || (text_length(text) > 2 && text[2] == ']');
}

static void put_default(int prompt, const char* text) {
  // The text belongs to the definition, so the separators are changed in a copy. Each 0xFE becomes
  // 0xFF, which lets one default fill several lines.
  std::string list(text, text_length(text));
  occ_put_text(0, prompt, 0, text_replace_char(list.data(), 0xFE, 0xFF));
}

void resolve_dates(int prompt) {
  for (int line = occ_count(0, prompt); line > 0; --line) {
    const char* text = occ_text(0, prompt, line);
    const std::uint16_t day = date_keyword_to_day(text);
    // A line is replaced if it has a bracket, or if it starts with a letter and is a known
    // keyword. A date already written in digits begins below 'A' and stays.
    if (!text_find_char(text, '[') && (*text < 'A' || !day)) continue;
    char date[10];
    occ_put_text2(0, prompt, line, date_day_to_mmddyyyy(day, date));
  }
}

static void fill_empty_ones(PWS* task) {
  int n = 1;
  // The list of defaults and the prompts run side by side, so n has to advance for skipped prompts
  // as well.
  for (const char* text = occ_text(task->screen_record, columns::default_text, 0); text;
       text = list_next(text), ++n) {
    if (for_modules(text)) return;
    const prompt_entry* p = n <= task->maxprompt ? task->entry(n) : nullptr;
    if (!p || p->flags & (prompt_flag::list_button | prompt_flag::opens_list)) continue;
    // Whatever the prompt already holds is kept. Dates are resolved afterwards even then, since a
    // keyword may have been there before.
    if (has_default(text) && !*occ_text(0, n, 0)) put_default(n, text);
    if (p->flags & prompt_flag::date) resolve_dates(n);
  }
}

void load_defaults(int n) {
  PWS* task = current_pws();
  // Number 0 fills the empty prompts only, while a single prompt gets its default even over
  // existing contents.
  if (!n) return fill_empty_ones(task);
  const prompt_entry* p = n <= task->maxprompt ? task->entry(n) : nullptr;
  const char* text = occ_text(task->screen_record, columns::default_text, n);
  if (p && !(p->flags & prompt_flag::list_button) && has_default(text) && !for_modules(text))
    put_default(n, text);
}

void store_defaults(int n, const char* text) {
  PWS* task = current_pws();
  const prompt_entry* p = n <= task->maxprompt ? task->entry(n) : nullptr;
  if (!p || p->flags & prompt_flag::list_button || !*text) return;
  // A default that is already in the definition stays; only a missing one is added.
  if (!has_default(occ_text(task->screen_record, columns::default_text, n)))
    occ_put_text2(task->screen_record, columns::default_text, n, text);
}

static void make_current(PWS* task, int prompt) {
  task->curprompt = prompt;
  task->curline = 1;
  // The page is turned before painting, because the prompt must appear on its own page.
  if (const int page = ck_whichpage(prompt); page && page != std::max<int>(task->page_byte, 1))
    screen_page(page);
  display_prompt(whole_prompt | paint::current);
}

// A column of empty lines is only separators.
static bool has_text(int prompt) {
  const char* const text = occ_text(0, prompt, 0);
  // Skips leading separators and looks at what follows: two bare separators end at the terminator
  // and count as empty, while a text in the second line is found.
  return text[std::strspn(text, "\xFF")];
}

int ck_required() {
  PWS* task = current_pws();
  if (!task->has_required) return 0;
  int first = 0;
  for (int n = 2; n <= task->maxprompt; ++n) {
    const std::uint32_t flags = task->entry(n)->flags;
    const bool can_be_filled = !(flags & prompt_flag::hidden);
    if (!(flags & prompt_flag::required) || !can_be_filled || has_text(n)) continue;
    if (!first) first = n;
    // Each missing prompt is painted as current, so that all of them stand out, and the cursor
    // goes back after each.
    const kept_place place(task);
    make_current(task, n);
  }
  if (!first) return 0;
  task->raise(flag::jump);
  task->lower(flag::close_box_on_move);
  // The scan may have turned to the page of a later prompt, so the first one is made current
  // again, this time without putting the cursor back.
  make_current(task, first);
  show_message(message::plain, "Highlighted field(s) require data", 0, 0, nullptr, nullptr);
  return first;
}

// Other screens and single prompts -------------------------------------------------------------------------

const char* get_screen_name(int which) {
  const PWS* task = current_pws();
  // Negative numbers climb: -1 is the opener and -2 the opener's opener. 1 is the child, and 0 or
  // anything above 1 is this screen. If the chain ends too soon, the name is empty.
  for (; task && which < 0; ++which) task = task->parent_pws;
  if (task && which == 1) task = task->child_pws;
  return task ? occ_text(task->screen_record, columns::name, 1) : "";
}

char* get_keyin(int n) {
  PWS* task = current_pws();
  const in_use busy(task);
  // The function that asks goes on afterwards with its own event.
  const flag_scope one(task, flag::one_prompt), jump(task, flag::jump, false),
      changed(task, flag::changed, false);
  // The cursor stays on this prompt after the call; only the flags held by the scopes above are
  // put back.
  task->curprompt = n;
  task->single_prompt = 1;
  task->same_group = 0;
  char name[160] = {};
  load_screen_mods(text_copy_max(name, task->screen_name, 79));
  scrnexec();
  task->single_prompt = 0;
  // Points to the task's own text, not to a copy, so take what is needed before the next input.
  return task->edit_text;
}

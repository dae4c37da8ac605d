// A document screen from its opening to its end, with the blank document and the fields that every kind has.
#include <ctime>
#include <utility>

#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "background.h"
#include "bookkit/bookkit.h"
#include "captions/captions.h"
#include "forex/forex.h"
#include "inside.h"
#include "keyin/keyin.h"
#include "lines.h"
#include "postings/postings.h"
#include "prompt_entry.h"
#include "record/keeping.h"
#include "records.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/memorize.h"
#include "tables/screen.h"

static global_record& global = *get_global_record();

bool has_right(const document_block& b, std::uint32_t right) {
  return user_has_right(b.screen->area, b.screen->function, right);
}

void show_mode(const document_block& b, const char* text) { prompt_field(b.common.mode).put(text); }

// Each pointer is nulled as its record is freed, so none is left to a freed one. doc_address
// stays: whoever calls this decides whether the screen still stands for that document.
void forget_stored(document_block& b) {
  rcdmp(std::exchange(b.working_record, nullptr));
  rcdmp(std::exchange(b.stored_entry, nullptr));
  rcdmp(std::exchange(b.stored_tj, nullptr));
  b.stored_loaded = b.changed = b.as_memorized = false;
  b.edited_prompt = 0;
  b.sought = {};
}

// Others' documents may have waited for this one to follow a correction: nobody is changing it now. If
// somebody has just begun with another, they wait for that, and the user hears nothing of it.
void end_change(document_block& b) {
  // Read first, because forget_stored lowers stored_loaded. 0 means that no stored document was in
  // change, and then nobody can have waited.
  const mlDMA address = b.stored_loaded ? b.doc_address : 0;
  forget_stored(b);
  if (!address || !b.kind->costs_anew || is_in_change()) return;
  held_alerts told;
  all_or_nothing(b.database, [&] {
    filing f{b};
    f.record = read_of(b.database, b.kind->table, address);
    // A record that can't be read ends the work without costing anything and counts as done.
    return !f.record || b.kind->costs_anew(f);
  });
  std::erase_if(told.texts, [](const auto& text) { return !(text.first & alert::in_log); });
}

bool wants_to_abandon(const char* question) {
  return ask_yes_no(message::caution | message::loses_work, question ? question : "Abandon your changes");
}

bool may_abandon(const document_block& b, const char* question) {
  // A blank document, or one begun from a memorized one and not edited since, goes without a
  // question. A stored one that is held for change is asked about even if nothing in it was
  // edited.
  return (!b.stored_loaded && (!b.changed || b.as_memorized)) || wants_to_abandon(question);
}

// Print programs take it as the first and the last of their range.
void note_filed_number(const std::string& number) {
  PWS* task = current_pws();
  for (char* text : task->filed_number) text_copy_max(text, number.c_str(), sizeof task->filed_number[0] - 1);
  // An empty number marks that nothing was filed.
  task->filed_state = !number.empty();
}

// The blank document ----------------------------------------------------------------------------------------

void to_first_lines() {
  const PWS* task = current_pws();
  for (int n = 1; n <= task->maxprompt; ++n) {
    const prompt_entry* p = task->entry(n);
    // Columns of a group are skipped, since they move with their head; setting the head's top line
    // is enough.
    const bool scrolls = p && (!p->group_head || p->group_head == n);  // by itself, or with its columns
    if (scrolls && p->top_line > 1) put_topline(n, 1);
  }
}

static void to_first_field() {
  // The screen record names the first prompt; 0 there means prompt 1.
  const auto first = static_cast<int>(fixed_int(current_pws()->screen_record, screen::fixed::first_prompt));
  prompt_field(first ? first : 1).go();
  to_first_lines();
}

static void note_rights(document_block& b) {
  PWS* task = current_pws();
  const flag_scope quiet(task, flag::quiet);
  if (user_has_right(b.screen->area, b.screen->opening, may::special)) task->raise(flag::special_right);
  b.period_override = user_has_right(area::ledger, right_to::periods, may::special);
  b.own_salesman_only = user_has_right(b.screen->area, b.screen->opening, may::own_salesman_only);
}

constexpr int settings_record = 10;

void renew_settings(document_block& b) {
  if (is_filing(b)) return;  // by those that it has begun with
  const record_ptr now(rcone(b.database, settings_record));
  // Equal settings leave the buffer and the flag alone, so that modules aren't restarted for
  // nothing.
  if (!now || !rccmp(now.get(), b.system_defaults)) return;
  rccpy(now.get(), b.system_defaults);  // into the same buffer: modules keep where it is
  take_settings(b.system_defaults);
  // Stays up until follow_settings has restarted the kind, so a change that is noticed at a bad
  // moment isn't lost.
  b.has_new_settings = true;
}

// The screen may have been open for days. What the company has set differently since, such as its taxes,
// accounts and the way in which goods are costed, holds for the next document. False: all is as it was.
static bool follow_settings(document_block& b) {
  if (!b.screen) return false;  // a payroll batch is no document, and goes by those that it has begun with
  renew_settings(b);
  // During a filing the flag is left up, and a later call acts on it.
  if (is_filing(b) || !b.has_new_settings) return false;
  note_rights(b);
  // The kind is closed and started again as if the screen had just been opened, after the settings
  // were replaced, so that `started` works with the new ones.
  if (b.kind->closing) b.kind->closing(b);
  b.kind->started(b);
  b.has_new_settings = false;
  return true;
}

// The blank document that stood there already: its accounts and terms are the company's new ones, too. What
// is being typed into it stays.
static void offer_defaults_anew(document_block& b) {
  const PWS* task = current_pws();
  const field typed = prompt_field(task->curprompt);
  // blanked and load_defaults may overwrite the cell under the cursor and turn the page, so both
  // are remembered here and put back below only if they differ.
  const std::string text = typed.text(task->curline);
  const int page = screen_page(0);
  b.kind->blanked(b);
  load_defaults(0);
  if (typed.text(task->curline) != text) typed.put(text, task->curline);
  if (screen_page(0) != page) screen_page(page);
  redisplay();
}

static std::uint32_t number_in_short(const document_block& b) {
  return text_hash(prompt_field(b.common.number).text().c_str());
}

// Remembers the typed date, the day of typing and a hash of the number. is_last_entered and
// day_of_next go by these, and both stop doing so when the day of typing is over.
void note_day(document_block& b) {
  b.entered_day = prompt_field(b.common.date).day();
  b.entered_on = b.today_day;
  b.entered_number = number_in_short(b);
}

bool is_last_entered(const document_block& b) {
  return b.entered_on == today() && b.entered_number && b.entered_number == number_in_short(b);
}

std::uint16_t day_of_next(const document_block& b) {
  // Someone who types a document dated 97 on day 100 gets 97 for the next one too. On day 101, or
  // if the date was the day of typing itself, this gives 0, which blank_document takes as today.
  return b.entered_on == today() && b.entered_day != b.entered_on ? b.entered_day : 0;
}

void blank_document(document_block& b) {
  PWS* task = current_pws();
  unhelp();
  // Must come before the addresses are cleared: end_change needs doc_address to cost the document
  // anew.
  end_change(b);
  b.doc_address = b.tj_address = b.memorized_source = 0;
  b.is_copy = false;
  b.memorize_key = b.stay_key = b.copy_key = b.number_typed = false;
  rcclr(0);
  if (task->has(flag::foreign_currency)) fx_select("");
  // new_count is still 0 while the screen opens, when open_document has just read the settings and
  // started the kind.
  if (b.new_count) follow_settings(b);

  // The old day is kept for the comparison below, which tells the kind when midnight has passed
  // since the last blank document.
  const std::uint16_t day_before = std::exchange(b.today_day, today());
  const std::uint16_t day = day_of_next(b);
  date_day_to_mmddyyyy(day ? day : b.today_day, b.today_text);
  prompt_field(b.common.bang).put(b.bang_text);
  prompt_field(b.common.date).put(b.today_text);
  prompt_field(b.common.begun_day).put_day(b.today_day);
  prompt_field(b.common.begun_time).put(time_text());
  prompt_field(b.common.page).put_number(screen_page(0));
  prompt_field(b.common.message).put(task->message_text);
  prompt_field(b.common.number).put(next_number(b));
  show_void_stamp(b, false);
  // Runs after the common fields are filled, so the kind can build on the number and the date, and
  // before the user's defaults are loaded.
  b.kind->blanked(b);
  if (b.new_count && day_before != b.today_day && b.kind->day_changed) b.kind->day_changed(b);
  if (b.new_count++) load_defaults(0);  // the first painting does it for the first

  // Lowered after all the filling, so that what the program put into the fields doesn't pass for
  // the user's change.
  task->lower(flag::changed);
  task->lower(flag::no_stock_choice);
  to_first_field();
  show_mode(b, "Add:");
  set_caption(b.screen->caption);
  bring_back_unfiled(b);
}

// Turns the document on the screen into a new one: its lines stay, while its addresses, its number
// and the fields that the kind marks as not copied go. It counts as changed from the start.
void make_new_of_it(document_block& b, mlDMA memorized, std::uint16_t day) {
  forget_stored(b);
  b.doc_address = b.tj_address = 0;
  b.memorized_source = memorized;
  b.is_copy = true;
  b.number_typed = false;
  b.changed = true;
  // As if several prompts had been edited, which document_edited marks with -1.
  b.edited_prompt = -1;
  for (std::size_t n = 0; n < b.kind->fields.size(); ++n) {
    // A prompt of 0 means that this screen lacks the field.
    if (!b.kind->fields[n].not_copied || !b.prompts[n]) continue;
    occ_put_text(0, b.prompts[n], 0, "");
    occ_put_value(0, b.prompts[n], 0, 0);
  }
  // Without a next number, what stands in the field is left there.
  if (const std::string number = next_number(b); !number.empty()) prompt_field(b.common.number).put(number);
  prompt_field(b.common.date).put_day(day ? day : today());
  fx_keep_rate(0);
  show_void_stamp(b, false);
  // Called when number, date and rate are settled, so the kind sees the new document and not the
  // original.
  if (b.kind->copied) b.kind->copied(b);
  to_first_field();
  show_mode(b, "Add:");
  set_caption(b.screen->caption);
}

// Opening and closing ---------------------------------------------------------------------------------------

static bool may_open(const document_screen& s) {
  // A screen that names no modules needs none; the right to open it is required in either case.
  if (s.modules_2 && !user_has_module2(1, s.modules_2)) return false;
  return (!s.modules || user_has_module(s.modules)) && user_has_right(s.area, s.opening, may::open) &&
         record_of_handle(0, 0);
}

static void find_prompts(document_block& b) {
  // A kind may leave a label null, which gives prompt 0, the same as no prompt.
  const auto find = [](const char* label) { return label ? find_label(label) : 0; };
  for (std::size_t n = 0; n < b.kind->fields.size(); ++n)
    b.prompts[n] = static_cast<std::uint16_t>(find(b.kind->fields[n].label));
  b.common = {.mode = find_label("@"),
              .bang = find_label("!"),
              .begun_day = find_label("@D"),
              .begun_time = find_label("@T"),
              .page = find_label("%"),
              .message = find_label("#M"),
              .stamp = find_label("BV"),
              .currency = find_label("FX"),
              .number = find(b.kind->number),
              .date = find(b.kind->date),
              .flags = find(b.kind->flag_letters),
              .item = find(b.kind->lines.item)};
  // The list ends at the first null label or when it is full.
  for (int n = 0; n < most_line_columns && b.kind->lines.columns[n]; ++n)
    b.common.line_columns[n] = static_cast<std::uint16_t>(find_label(b.kind->lines.columns[n]));
  for (std::size_t n = 0; n < b.kind->fields.size(); ++n)
    if (b.common.number && b.prompts[n] == b.common.number) b.number_text = b.kind->fields[n].text;
  current_pws()->date_prompt = static_cast<std::uint16_t>(b.common.date);
}

// show_document and make_new_of_it both overwrite number and date, so what stood in the blank
// document is read before and put back after them, along with whether the number was typed. If the
// original can't be shown, nothing is put back.
static bool begin_as_copy(document_block& b, mlDMA original, mlDMA memorized = 0) {
  const field number = prompt_field(b.common.number), date = prompt_field(b.common.date);
  const std::string own_number = number.text(), own_date = date.text();
  const bool typed = b.number_typed;
  if (!show_document(b, original)) return false;
  make_new_of_it(b, memorized);
  number.put(own_number);
  date.put(own_date);
  b.number_typed = typed;
  return true;
}

bool begin_from(document_block& b, mlDMA original) {
  // Raised for this one showing only, and lowered again when it fails, too.
  b.takes_any = true;
  const bool begun = begin_as_copy(b, original);
  b.takes_any = false;
  return begun;
}

static void begin_from_template(document_block& b, mlDMA address) {
  const record_ptr memorized(rcred(b.database, address));
  const mlDMA original = occ_value(memorized.get(), memorize::value::document, 1);
  // The memorized entry may point to a document that is gone or of another kind; then the blank
  // one stays. as_memorized lets the user leave without a question until the first edit.
  if (record_is_kind(original, nullptr, b.kind->code)) b.as_memorized = begin_as_copy(b, original, address);
}

static void take_handed_over(document_block& b) {
  PWS* task = current_pws();
  // Reading it also empties it, so the next screen doesn't open the same record again.
  const mlDMA address = task->handover.exchange(0);
  if (record_is_kind(address, nullptr, b.kind->code)) {
    // Saved before the document is shown. close_document puts it back, so the number noted for
    // print programs outlasts a visit to a single document.
    std::memcpy(b.saved_filed_number, task->filed_number, sizeof b.saved_filed_number);
    b.saved_filed_state = task->filed_state;
    show_document(b, address);
  } else if (b.kind->memorized && record_is_kind(address, nullptr, memorize::table)) {
    begin_from_template(b, address);
  }
}

bool open_document(document_block& b, const document& kind) {
  constexpr std::uint32_t journal_keeps_state = 0x2000000;
  PWS* task = current_pws();
  task->module_code = kind.code;
  register_version(kind.version, kind.code);
  // One kind may serve several screens; the one that is open decides on rights, caption and
  // modules.
  const auto own = std::ranges::find_if(kind.screens, [](auto& s) { return is_screen(s.name); });
  if (own == kind.screens.end()) return false;
  if (!may_open(*own)) {
    // b.screen isn't set yet, and by that close_document knows that there is nothing to ask about
    // or to free.
    task->raise(flag::end_screen);
    return false;
  }
  b.kind = &kind;
  b.screen = &*own;
  b.database = task->task_database;
  note_rights(b);
  find_prompts(b);
  b.system_defaults = rcone(b.database, settings_record);
  take_settings(b.system_defaults);
  // Read from the screen as it was painted, since blank_document clears the fields and puts this
  // text back each time.
  text_copy_max(b.bang_text, prompt_field(b.common.bang).text().c_str(), sizeof b.bang_text - 1);
  b.seek.key_record = rctmp();
  b.seek.at_prompt = static_cast<std::uint16_t>(b.common.mode);
  b.seek.bang_prompt = static_cast<std::uint16_t>(b.common.bang);
  keys_init(&b.seek);

  // The order matters: the kind starts with the settings in place, the blank document needs a
  // started kind, and a record that was handed over comes last because it replaces the blank.
  kind.started(b);
  blank_document(b);
  if (kind.journal && global.company_flags & journal_keeps_state) tj_begin(b.database);
  take_handed_over(b);
  return true;
}

constexpr std::uint16_t tasks_end = 3;  // of global.shutdown_state: nobody answers any more

// The user is asked even when the whole station is being closed, and his No calls that off; but nobody
// answers when it ends without questions.
static bool may_close(const document_block& b) {
  constexpr std::uint16_t asked_to_end = 1;
  PWS* task = current_pws();
  {
    // While the question stands, the task doesn't count as closing; both flags return to what they
    // were at the end of this block.
    const flag_scope asking(task, flag::asking), not_yet(task, flag::system_closing, false);
    unhelp();
    const char* question = b.stored_loaded ? b.kind->asks_to_quit_changed : b.kind->asks_to_quit_new;
    if (global.shutdown_state == tasks_end || may_abandon(b, question)) return true;
  }
  std::uint16_t state = asked_to_end;
  // A No turns 1 back into 0 and the screen stays. If the state has become 3 meanwhile, the
  // exchange fails and loads that 3 into `state`, so the answer no longer counts and the screen
  // closes.
  global.shutdown_state.compare_exchange_strong(state, 0);
  return state == tasks_end;
}

static void stay_open() {
  PWS* task = current_pws();
  task->lower(flag::system_closing);
  task->reqevent = field_event::enter;  // Esc would end the screen by itself
  task->raise(flag::jump);
}

void close_document(document_block* b) {
  PWS* task = current_pws();
  if (b && b->screen) {
    // Questions and the wait for a running filing come before anything is freed, since each of
    // them can still end in staying open with the document intact.
    if (!may_close(*b)) return stay_open();
    await_filing(*b, "The record is still filing...");
    // A document that comes back unfiled keeps the screen open, except when nobody is left to deal
    // with it.
    if (global.shutdown_state != tasks_end && bring_back_unfiled(*b)) return stay_open();
    end_background(*b);
    end_change(*b);
    rcdmp(std::exchange(b->seek.key_record, nullptr));
    rcdmp(std::exchange(b->system_defaults, nullptr));
    b->has_new_settings = false;  // nothing goes on with those
    // Here system_defaults is already null, unlike in follow_settings, so a kind's closing can't
    // count on it.
    if (b->kind->closing) b->kind->closing(*b);
    WarnPWSLockSet();
    if (b->kind->journal) *tj_state() = 0;
    std::memcpy(task->filed_number, b->saved_filed_number, sizeof task->filed_number);
    task->filed_state = b->saved_filed_state;
  }
  task->raise(flag::end_screen);
  if (PWS* parent = task->parent_pws) parent->return_prompt = parent->return_line = 0;
}

void show_journal(const document_block& b) {
  constexpr std::uint64_t showing = 4;
  // Both addresses are needed: a new document has no journal record to show.
  if (!b.doc_address || !b.tj_address) return;
  // Must be set before the screen opens, which is when a screen takes what was handed over.
  current_pws()->handover = b.tj_address;
  global.global_handover = showing;
  screen(opened::by_name, 1, 0, "TJ");
}

// Fields ----------------------------------------------------------------------------------------------------

static bool begin_change(document_block& b) {
  const bool by_user = !b.refile_unasked;
  // Only a caution, and only where the kind can tell that a document is paid; a refiling that the
  // program began itself isn't warned about. Whether the change may begin is up to
  // hold_for_change.
  if (by_user && b.kind->is_paid && b.kind->is_paid(b))
    show_alert(alert::plain, "This invoice has been paid. Use caution when editing.");
  return hold_for_change(b);
}

bool is_sought(const document_block& b) {
  const PWS* task = current_pws();
  // Holds only while the cursor is at the same prompt with the same text, compared by hash. Typing
  // on makes it an edit again.
  return b.sought.prompt == task->curprompt && b.sought.text == text_hash(task->edit_text);
}

// Goes before each edit and refuses it by giving false. The first edit of a stored document takes
// hold of it for change; the first in an untouched blank one picks up new settings before anything
// is marked as changed.
bool document_edited(document_block& b) {
  PWS* task = current_pws();
  const bool searches = task->last_key == key::f4 && !task->has(flag::search_on_keys);
  if (task->last_key == key::f2 || task->last_key == key::f3 || searches) return true;  // away from it
  if (is_sought(b)) return true;
  if (b.doc_address && !b.stored_loaded && !begin_change(b)) return false;
  if (!b.changed && !b.doc_address && !b.sought.prompt && follow_settings(b)) offer_defaults_anew(b);
  follow_day(b);
  // 0 stands for no edited prompt, a number for a single one, -1 for several. Editing prompt 5
  // gives 5, editing it again keeps 5, and prompt 7 then gives -1, which further edits leave.
  b.edited_prompt = !b.edited_prompt || b.edited_prompt == task->curprompt ? task->curprompt : -1;
  b.changed = true;
  b.as_memorized = false;
  return true;
}

// A second list, as sheets have one for what goes in, begins with its goods.
static field goods_beside_cursor(const document_block& b) {
  const PWS* task = current_pws();
  // The head of the cursor's group is taken to be the goods column of such a list.
  return prompt_field(is_in_lines(b) ? b.common.item : task->entry(task->curprompt)->group_head);
}

// An amount that was typed is one in the document's currency, also where its own functions don't convert it.
static void keep_typed_money(const document_block& b) {
  const PWS* const task = current_pws();
  const field typed = prompt_field(task->input_prompt);
  // Outside of lines input_line may be 0, but values are counted from 1.
  const int line = std::max<int>(task->input_line, 1);
  // Only an empty value behind the field is filled, so one that the field's own function has set
  // isn't replaced.
  if (was_edited() && typed.behind(1).empty(line)) keep_twin(b, typed, line);
}

bool cell_edited(document_block& b) {
  if (!document_edited(b)) return false;
  const PWS* task = current_pws();
  // Noted before the cell can be left as abandoned, because copying a line needn't mean typing in
  // it.
  if (task->reqevent == field_event::copy_line && b.common.item)
    note_copying(goods_beside_cursor(b), task->curline);
  if (is_abandoned()) return true;
  note_typed_cell(b.doc_address);
  keep_typed_money(b);
  return true;
}

void date_entered(document_block& b) {
  // A copy, because document_edited may offer the defaults anew and repaint before the text is
  // used again below.
  const std::string typed = current_pws()->edit_text;
  if (!date_accepted(typed.c_str())) return;
  // Correcting a stored document's date doesn't change which day the next new one gets.
  if (!b.doc_address) {
    document_edited(b);  // a blank one may get the company's new settings first
    note_day(b);
  }
  text_copy_max(b.today_text, typed.c_str(), sizeof b.today_text - 1);
}

void show_void_stamp(document_block& b, bool voided) {
  // The state is kept even on a screen without a stamp, and the prompt is touched only when it
  // changes.
  if (std::exchange(b.void_stamp, voided) != voided && b.common.stamp)
    vanish(b.common.stamp, voided ? -1 : 1);
}

void repaint_void_stamp(document_block& b) {
  if (b.void_stamp && b.common.stamp) prompt(prompt_op::show, b.common.stamp);
}
